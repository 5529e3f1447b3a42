// Adding, removing and changing the keys of a camera animation.
#include <algorithm>

#include "game/scene/camera_paths/camera_paths.h"

namespace {

// One kind of keys with their path.
template <class t_Key>
struct s_Track {
  std::vector<t_Key>& keys;
  c_CAM_KeyList& path;
  bool eased;

  // Gives segment `index` the ease of the key it starts from. The index is unsigned: index - 1 for
  // the first key wraps to the largest u32 and fails the size test, so callers need no check.
  void Ease(u32 index) {
    if (eased && index < keys.size()) path.SetSegmentEase(index, keys[index].ease);
  }

  i32 Add(const t_Key& key, const c_Vector3* tangent) {
    // The first key not before the new frame, so inserting there keeps the array sorted, as the
    // binary searches need. With keys at 0, 10 and 20, frame 15 goes to index 2 and frame 10 is
    // refused.
    const auto place = std::ranges::lower_bound(keys, key.frame, {}, &t_Key::frame);
    if (place != keys.end() && place->frame == key.frame) return CAM_BAD_FRAME;
    const u32 index = static_cast<u32>(place - keys.begin());
    keys.insert(place, key);
    path.InsertKey(index, key.pos, tangent);
    // A new key changes the course of the one before it, so both get tangents; with a given
    // tangent neither is computed.
    if (!tangent) {
      path.AutoTangent(index - 1);
      path.AutoTangent(index);
    }
    // An inner key splits a segment in two; each half needs the ease of the key it now starts
    // from.
    Ease(index - 1);
    Ease(index);
    return static_cast<i32>(index);
  }

  i32 Remove(u32 index) {
    // The path checks the index before the array is touched, so the two stay in step. A negative
    // result of IndexOf arrives here as a huge index and is refused.
    if (!path.RemoveKey(index)) return CAM_BAD_INDEX;
    keys.erase(keys.begin() + index);
    Ease(index - 1);
    Ease(index);
    return static_cast<i32>(keys.size());
  }
};

template <class t_Key>
i32 IndexOf(const std::vector<t_Key>& keys, i32 frame) {
  const auto place = std::ranges::lower_bound(keys, frame, {}, &t_Key::frame);
  return place != keys.end() && place->frame == frame ? static_cast<i32>(place - keys.begin()) : CAM_BAD_FRAME;
}

s_Track<s_CAM_PosKey> CameraTrack(c_CAM_Anim* anim) { return {anim->pos_keys, anim->pos_path, true}; }
s_Track<s_CAM_TargetKey> TargetTrack(c_CAM_Anim* anim) {
  return {anim->target_keys, anim->target_path, anim->eases_target};
}

// All keys are lifted before any is put down: one may go where another of them stood.
template <class t_Key>
int Move(s_Track<t_Key> track, std::span<const s_CAM_KeyMove> moves) {
  std::vector<std::pair<t_Key, c_Vector3>> lifted;
  for (const s_CAM_KeyMove& move : moves) {
    const i32 index = IndexOf(track.keys, move.from);
    // A key already lifted is not found again, so of two moves from one frame the first counts.
    if (index < 0 || move.from == move.to) continue;
    auto& [key, tangent] = lifted.emplace_back(track.keys[index], c_Vector3());
    key.frame = move.to;
    // Must come before Remove, which takes the tangent away with the path's key.
    track.path.GetKeyTangent(index, tangent);
    track.Remove(index);
  }
  bool replaced = false;
  for (const auto& [key, tangent] : lifted) {
    // A free frame gives CAM_BAD_FRAME, which as an index lies past all keys, so Remove fails and
    // nothing counts as replaced. Moving 10 to 20 and 20 to 30 replaces neither; of two moves to
    // one frame the later stays.
    replaced |= track.Remove(IndexOf(track.keys, key.frame)) >= 0;
    track.Add(key, &tangent);
  }
  return replaced || lifted.empty();
}

}  // namespace

void c_CAM_Anim::Init(const std::string& new_name, const s_CAM_PosKey& placement, e_CAM_AnimMode new_mode) {
  *this = {};
  name = new_name;
  mode = new_mode;
  base = placement;
  base.frame = start_frame;
  current = base;
  // The first target lies one length of dir in front of the camera.
  if (mode == CAM_MODE_TARGET) target_base = current_target = {start_frame, placement.pos + placement.dir};
}

u32 c_CAM_Anim::GetKeyCount(e_CAM_KeySet set) const { return (set == CAM_SET_CAMERA ? pos_path : target_path).Count(); }

i32 c_CAM_Anim::GetKeyFrame(u32 index, e_CAM_KeySet set) const {
  if (index >= GetKeyCount(set)) return CAM_BAD_INDEX;
  return set == CAM_SET_CAMERA ? pos_keys[index].frame : target_keys[index].frame;
}

i32 c_CAM_Anim::FindKeyIndex(i32 frame, e_CAM_KeySet set) const {
  return set == CAM_SET_CAMERA ? IndexOf(pos_keys, frame) : IndexOf(target_keys, frame);
}

// Frame and ease are not relative and pass through. With base.fov 0.8 a stored 0.1 gives 0.9.
s_CAM_PosKey c_CAM_Anim::Absolute(s_CAM_PosKey key) const {
  key.pos += base.pos;
  key.dir += base.dir;
  key.up += base.up;
  key.fov += base.fov;
  return key;
}

s_CAM_PosKey c_CAM_Anim::Relative(s_CAM_PosKey key) const {
  key.pos -= base.pos;
  key.dir -= base.dir;
  key.up -= base.up;
  key.fov -= base.fov;
  return key;
}

s_CAM_TargetKey c_CAM_Anim::Absolute(s_CAM_TargetKey key) const {
  key.pos += target_base.pos;
  return key;
}

e_CAM_Result c_CAM_Anim::GetPosKey(i32 frame, s_CAM_PosKey* out) const {
  const i32 index = IndexOf(pos_keys, frame);
  if (index < 0) return CAM_BAD_FRAME;
  *out = Absolute(pos_keys[index]);
  return CAM_DONE;
}

e_CAM_Result c_CAM_Anim::SetPosKey(i32 frame, const s_CAM_PosKey& key) {
  const i32 index = IndexOf(pos_keys, frame);
  if (index < 0) return CAM_BAD_FRAME;
  pos_keys[index] = Relative(key);
  // The caller's key may carry another frame, which would break the sorted order.
  pos_keys[index].frame = frame;
  pos_path.SetKeyPoint(index, pos_keys[index].pos);
  return CAM_DONE;
}

e_CAM_Result c_CAM_Anim::GetTargetKey(i32 frame, s_CAM_TargetKey* out) const {
  const i32 index = IndexOf(target_keys, frame);
  if (index < 0) return CAM_BAD_FRAME;
  *out = Absolute(target_keys[index]);
  return CAM_DONE;
}

e_CAM_Result c_CAM_Anim::SetTargetKey(i32 frame, const s_CAM_TargetKey& key) {
  const i32 index = IndexOf(target_keys, frame);
  if (index < 0) return CAM_BAD_FRAME;
  target_keys[index].pos = key.pos - target_base.pos;
  target_path.SetKeyPoint(index, target_keys[index].pos);
  return CAM_DONE;
}

e_CAM_Result c_CAM_Anim::SetFovAtFrame(i32 frame, float fov) {
  const i32 index = IndexOf(pos_keys, frame);
  if (index < 0) return CAM_BAD_FRAME;
  pos_keys[index].fov = fov - base.fov;
  return CAM_DONE;
}

c_Vector3 c_CAM_Anim::GetPathTangent(u32 index, e_CAM_KeySet set) const {
  c_Vector3 tangent;
  (set == CAM_SET_CAMERA ? pos_path : target_path).GetKeyTangent(index, tangent);
  return tangent;
}

bool c_CAM_Anim::SetPathTangent(u32 index, const c_Vector3& tangent, e_CAM_KeySet set) {
  return Path(set).SetKeyTangent(index, tangent);
}

float c_CAM_Anim::GetKeyEase(u32 index, e_CAM_KeySet set) const {
  return set == CAM_SET_CAMERA ? pos_keys[index].ease : target_keys[index].ease;
}

void c_CAM_Anim::SetKeyEase(u32 index, float ease, e_CAM_KeySet set) {
  if (index >= GetKeyCount(set)) return;
  if (set == CAM_SET_CAMERA)
    pos_keys[index].ease = ease;
  else
    target_keys[index].ease = ease;
  // The last of several keys starts no segment, so this changes nothing for it; a camera key's
  // stored ease is applied by Ease once a key is added behind it.
  Path(set).SetSegmentEase(index, ease);
}

i32 c_CAM_Anim::AddPosKey(const s_CAM_PosKey& key, const c_Vector3* tangent) {
  return CameraTrack(this).Add(key, tangent);
}

i32 c_CAM_Anim::AddTargetKey(const s_CAM_TargetKey& key, const c_Vector3* tangent) {
  return mode == CAM_MODE_TARGET ? TargetTrack(this).Add(key, tangent) : CAM_REFUSED;
}

i32 c_CAM_Anim::RemoveKeyAt(u32 index, e_CAM_KeySet set) {
  return set == CAM_SET_CAMERA ? CameraTrack(this).Remove(index) : TargetTrack(this).Remove(index);
}

i32 c_CAM_Anim::RemoveKeyAtFrame(i32 frame, e_CAM_KeySet set) {
  const i32 index = FindKeyIndex(frame, set);
  return index < 0 ? 0 : RemoveKeyAt(index, set);
}

int c_CAM_Anim::MoveKeys(std::span<const s_CAM_KeyMove> moves) {
  // Checks the whole batch first, so a refusal leaves the keys as they were.
  for (const s_CAM_KeyMove& move : moves)
    if (FindKeyIndex(move.from, edit_set) < 0 || move.to < start_frame || move.to > end_frame) return CAM_REFUSED;
  return edit_set == CAM_SET_CAMERA ? Move(CameraTrack(this), moves) : Move(TargetTrack(this), moves);
}

// No key at the frame gives a negative index, which the path sees as one past its end and ignores.
void c_CAM_Anim::AutoTangentAtFrame(i32 frame, e_CAM_KeySet set) { Path(set).AutoTangent(FindKeyIndex(frame, set)); }

void c_CAM_Anim::ZeroTangentAtFrame(i32 frame, e_CAM_KeySet set) { SetPathTangent(FindKeyIndex(frame, set), {}, set); }

// The middle of the box around the keys, not their average: keys at x 0, 1 and 10 give 5. Without
// keys low and high cancel out and base.pos remains.
c_Vector3 c_CAM_Anim::GetKeysCenter() const {
  c_Vector3 low{1e8f, 1e8f, 1e8f}, high = -low;
  for (const s_CAM_PosKey& key : pos_keys)
    for (int axis = 0; axis < 3; axis++) {
      low[axis] = std::min(low[axis], key.pos[axis]);
      high[axis] = std::max(high[axis], key.pos[axis]);
    }
  return (low + high) * 0.5f + base.pos;
}
