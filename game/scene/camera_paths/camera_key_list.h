// A smooth path through key points: cubic Hermite segments that can be travelled at even or eased speed.
#pragma once

#include <vector>

#include "base/math.h"
#include "base/types.h"

struct s_CAM_Segment {
  static constexpr u32 SAMPLES = 64;

  c_Vector3 p0{}, t0{}, p1{}, t1{};  // start point and tangent, end point and tangent
  float ease = 1;                    // exponent; below 0 it counts from the end
  std::vector<float> arc{};          // curve parameters at equal steps of length; emptied by whoever changes the curve

  c_Vector3 Eval(float t) const;
  c_Vector3 EvalSecondDerivative(float t) const;
  void BuildArcTable();
  float EaseToParam(float fraction);
};

// An inner key is stored twice: as the end of one segment and the start of the next.
enum e_CAM_KeySide : u32 {
  CAM_SIDE_INCOMING = 2,
  CAM_SIDE_OUTGOING = 3,
  CAM_SIDE_BOTH = 4,  // for writing
  CAM_SIDE_OWN = 5,   // for reading: incoming, of the first key outgoing
};

// Operations answer 0 and change nothing for a key, side or time that is not there. A path time is a segment's index
// plus the fraction of that segment.
class c_CAM_KeyList {
 public:
  u32 Count() const { return count; }
  u32 AddKey(const c_Vector3& point, const c_Vector3& tangent);  // its index
  bool InsertKey(u32 index, const c_Vector3& point, const c_Vector3* tangent);
  bool RemoveKey(u32 index);
  bool SetKeyPoint(u32 index, const c_Vector3& point, e_CAM_KeySide = CAM_SIDE_BOTH);
  bool SetKeyTangent(u32 index, const c_Vector3& tangent, e_CAM_KeySide = CAM_SIDE_BOTH);
  bool GetKeyPoint(u32 index, c_Vector3& out, e_CAM_KeySide = CAM_SIDE_OWN) const;
  bool GetKeyTangent(u32 index, c_Vector3& out, e_CAM_KeySide = CAM_SIDE_OWN) const;
  bool AutoTangent(u32 index);
  bool SetSegmentEase(u32 index, float ease);
  bool Eval(float time, c_Vector3& out, bool eased);
  bool EvalSecondDerivative(float time, c_Vector3& out) const;
  bool NearestPoint(const c_Vector3& point, c_Vector3& out) const;  // on the straight lines between the keys

 private:
  using t_Field = c_Vector3 s_CAM_Segment::*;
  bool Write(u32 index, t_Field outgoing, t_Field incoming, const c_Vector3& value, e_CAM_KeySide);
  bool Read(u32 index, t_Field outgoing, t_Field incoming, c_Vector3& out, e_CAM_KeySide) const;
  bool Covers(float time) const { return time >= 0 && time < static_cast<float>(segs.size()); }

  u32 count = 0;
  std::vector<s_CAM_Segment> segs;  // a single key is the start of one segment
};
