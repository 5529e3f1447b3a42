// Camera animations (".anm"): keys at numbered frames, played by scripts, scene nodes and sounds.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "game/scene/camera_paths/camera_key_list.h"

struct s_CAM_PosKey {
  i32 frame = 0;
  c_Vector3 pos, dir, up;
  float fov = 0;   // radians
  float ease = 1;  // of the path from here to the next key

  void GetMatrix(c_Matrix* out, bool with_translation) const;
  void LookAt(const c_Vector3& target);
};

struct s_CAM_TargetKey {
  i32 frame = 0;
  c_Vector3 pos;
  float ease = 1;
};

struct s_CAM_AnmSample {
  c_Vector3 pos, dir, up;
  float fov = 0;
};

struct s_CAM_KeyMove {
  i32 from = 0, to = 0;  // frames
};

enum e_CAM_AnimMode : u32 { CAM_MODE_KEYS = 1, CAM_MODE_TARGET = 2 };  // where the view direction comes from
enum e_CAM_KeySet : u32 { CAM_SET_CAMERA = 1, CAM_SET_TARGET = 2 };
enum e_CAM_Search : u32 { CAM_BACKWARDS = 1, CAM_FORWARDS = 2 };
enum e_CAM_Result : i32 {
  CAM_DONE = 0,
  CAM_REFUSED = -1,
  CAM_BAD_INDEX = -6,
  CAM_NO_ANIMATION = -8,
  CAM_BAD_FRAME = INT32_MIN + 1,  // no key there, or one already
  CAM_NOT_FOUND = INT32_MIN + 2,
};
constexpr i32 CAM_FIRST_FRAME = -32768, CAM_LAST_FRAME = 32767;

struct c_CAM_Anim {
  std::string name;
  s_CAM_PosKey base;     // stored keys are differences from it, so moving it moves them all
  s_CAM_PosKey current;  // what the editor shows, absolute
  s_CAM_TargetKey target_base, current_target;
  i32 start_frame = 0, end_frame = 100;
  i32 ref_frame = 0;  // where the editor begins to count frames by the distance flown
  u32 loop = 0;
  float dist_per_frame = 1, fps = 30;
  u32 option = 1;
  e_CAM_AnimMode mode = CAM_MODE_KEYS;
  e_CAM_KeySet edit_set = CAM_SET_CAMERA;
  bool eases_target = false;  // only in the editor; stored animations rely on the game not doing it

  // Sorted by frame; key i of a path is key i of its array.
  std::vector<s_CAM_PosKey> pos_keys;
  std::vector<s_CAM_TargetKey> target_keys;
  c_CAM_KeyList pos_path, target_path;

  void Init(const std::string& new_name, const s_CAM_PosKey& placement, e_CAM_AnimMode);
  void SetName(const std::string& text) { name = text; }
  void SetFps(float value) { fps = value > 0 ? value : fps; }
  float GetLength() const;  // seconds

  // --- keys; indices and results below 0 are e_CAM_Result ---
  c_CAM_KeyList& Path(e_CAM_KeySet set) { return set == CAM_SET_CAMERA ? pos_path : target_path; }
  u32 GetKeyCount(e_CAM_KeySet) const;
  i32 GetKeyFrame(u32 index, e_CAM_KeySet) const;
  i32 FindKeyIndex(i32 frame, e_CAM_KeySet) const;
  s_CAM_PosKey Absolute(s_CAM_PosKey) const;
  s_CAM_PosKey Relative(s_CAM_PosKey) const;
  s_CAM_TargetKey Absolute(s_CAM_TargetKey) const;
  // Absolute keys. Setting one moves its point of the path along.
  e_CAM_Result GetPosKey(i32 frame, s_CAM_PosKey* out) const;
  e_CAM_Result SetPosKey(i32 frame, const s_CAM_PosKey&);
  e_CAM_Result GetTargetKey(i32 frame, s_CAM_TargetKey* out) const;
  e_CAM_Result SetTargetKey(i32 frame, const s_CAM_TargetKey&);
  e_CAM_Result SetFovAtFrame(i32 frame, float fov);
  c_Vector3 GetPathTangent(u32 index, e_CAM_KeySet) const;  // zero for no key
  bool SetPathTangent(u32 index, const c_Vector3&, e_CAM_KeySet set);
  float GetKeyEase(u32 index, e_CAM_KeySet) const;  // the key must exist
  void SetKeyEase(u32 index, float ease, e_CAM_KeySet);
  // Relative keys; without a tangent the key and the one before it get automatic ones. The new index.
  i32 AddPosKey(const s_CAM_PosKey&, const c_Vector3* tangent);
  i32 AddTargetKey(const s_CAM_TargetKey&, const c_Vector3* tangent);
  i32 RemoveKeyAt(u32 index, e_CAM_KeySet);  // how many are left
  i32 RemoveKeyAtFrame(i32 frame, e_CAM_KeySet);
  int MoveKeys(std::span<const s_CAM_KeyMove>);  // of edit_set, all at once; 1 when they replaced others or none moved
  void AutoTangentAtFrame(i32 frame, e_CAM_KeySet);
  void ZeroTangentAtFrame(i32 frame, e_CAM_KeySet);
  c_Vector3 GetKeysCenter() const;

  // --- playing ---
  i32 FindPosKey(i32 frame, s_CAM_PosKey* out, e_CAM_Search) const;        // its frame; forwards skips `frame` itself
  i32 FindTargetKey(i32 frame, s_CAM_TargetKey* out, e_CAM_Search) const;  // only between start and end
  s_CAM_PosKey GetPosAtFrame(i32 frame);
  s_CAM_PosKey GetPosAtTime(float time);  // counted from frame 0
  s_CAM_TargetKey InterpolateTarget(const s_CAM_TargetKey& a, const s_CAM_TargetKey& b, i32 frame);
  e_CAM_Result GetFrameWithTarget(i32 frame, s_CAM_PosKey* camera, s_CAM_TargetKey* target);
  void SetFrame(i32 frame);
  void SetTime(float time);
  bool NearestPathPoint(const c_Vector3& position, c_Vector3* out, e_CAM_KeySet = CAM_SET_CAMERA) const;

 private:
  s_CAM_PosKey PosBetweenKeys(i32 frame, float exact_frame);
};

c_CAM_Anim* CAM_ANM_Load(const char* path);  // null = missing or damaged
void CAM_ANM_Free(c_CAM_Anim*);
// `time` counts from the start frame; callers wrap it into the length. `target` may be null.
bool CAM_ANM_Eval(c_CAM_Anim*, float time, s_CAM_AnmSample* out, c_Vector3* target);
