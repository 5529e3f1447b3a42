// Places given as spheres and oriented boxes. A copy owns all it has.
#pragma once

#include <vector>

#include "base/box.h"

struct s_SAV_Reader;
struct s_SAV_Writer;

struct s_GM_area {
  std::vector<s_sphere> spheres;
  std::vector<c_BoxOriented> boxes;

  bool IsInside(const c_Vector3& point) const;
  bool IntersectsSegment(const c_Vector3& start, const c_Vector3& delta) const;
  bool IntersectsSphere(const s_sphere& sphere) const;
  void GetBoundingSphere(s_sphere* out) const;  // the corners of boxes stick out of it
  s_sphere GetEnclosingSphere() const;          // holds them too
  void Save(const s_SAV_Writer& out) const;
  void Load(const s_SAV_Reader& in);
};
