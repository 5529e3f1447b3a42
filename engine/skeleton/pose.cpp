/*
 * Turns a character's animation entries into one world matrix for each bone, and creates, copies
 * and frees the objects that hold them. ISKE_Skelet_Set drives it: either the ragdoll poses the
 * skeleton, or Compose blends the entries, SKE_TurnBones works from parents to children in model
 * space and StoreBones moves the result into the world. Bounds and attached objects follow from
 * those matrices. SKE_GetBoneEndLoc refuses to answer until a skeleton has been posed once.
 */
#include "engine/skeleton/pose.h"

#include <algorithm>

#include "base/numbers.h"
#include "engine/core/angles.h"
#include "engine/skeleton/animation_keys.h"
#include "engine/skeleton/attached_nodes.h"
#include "engine/skeleton/attachments.h"
#include "engine/skeleton/bones.h"
#include "engine/skeleton/quaternion.h"
#include "engine/skeleton/ragdoll.h"
#include "engine/skeleton/ragdoll_motion.h"

namespace {

struct s_Place {  // where the model stands: its axes and origin in the world
  s_Quat turn;
  c_Vector3 pos;
};

// The last entry that covers everything before it: what is older no longer shows.
u32 FindStart(const c_ISKE& iske, u32 count) {
  // Goes from the newest entry down to number 1; entry 0 is the answer when none of them covers. A
  // partial entry cannot cover, as the bones it leaves alone still show what lies below.
  for (u32 i = count; i-- > 1;)
    if (iske.phase[i].factor >= 1 && !SKE_IsPartial(iske.phase[i].stream)) return i;
  return 0;
}

void BlendOver(const s_SKE_Pose& over, u64 bones, float factor, u32 count, s_SKE_Pose* pose) {
  // Bit i of bones stands for bone i. Bit 0 is the root, which also brings the position of the
  // whole body.
  for (u32 i = 0; i < count; i++)
    if (bones >> i & 1) pose->turn[i] = QUAT_Blend(pose->turn[i], over.turn[i], factor);
  if (bones & 1) pose->root += (over.root - pose->root) * factor;
}

// An entry without a placement of its own stands where the character stands, so leaving a placed move is as smooth as
// entering it.
void BlendPlace(const c_ISKE& iske, const s_ISKE_Phase& phase, float factor, c_Vector3* pos, c_Vector3* rot) {
  const c_Vector3& to_pos = phase.place & ISKE_TAKE_POS ? phase.pos : iske.pos;
  const c_Vector3& to_rot = phase.place & ISKE_TAKE_ROT ? phase.rot : iske.rot;
  *pos += (to_pos - *pos) * factor;
  if (*rot == to_rot) return;
  for (int axis = 0; axis < 3; axis++) (*rot)[axis] += COM_hlp_GetAnglesDiff((*rot)[axis], to_rot[axis]) * factor;
}

// NaN comes out as 0, so it switches an entry off.
float Clamp01(float v) { return v > 0 ? std::min(v, 1.0f) : 0; }

void Compose(const c_ISKE& iske, s_SKE_Pose* pose, s_Place* place) {
  const s_SKE_Bones& bones = *iske.skelet->bones;
  const float scale = iske.skelet->scale;
  const c_Vector3 rest_root = bones.bone[0].rest;
  const u32 count = std::min(iske.phase_count, SKE_MAX_PHASES);
  // With factors 1, 0.5, 1 and 0.25 on full entries, start is 2: entry 2 is taken whole, then
  // entry 3 is blended in by a quarter.
  const u32 start = FindStart(iske, count);
  c_Vector3 pos = iske.pos, rot = iske.rot;
  SKE_Sample(count ? iske.phase[start].stream : nullptr, count ? iske.phase[start].time : 0, rest_root, scale, pose);
  // The first entry counts in full whatever its factor, because nothing lies below it.
  if (count) BlendPlace(iske, iske.phase[start], 1, &pos, &rot);
  for (u32 i = start + 1; i < count; i++) {
    const s_ISKE_Phase& phase = iske.phase[i];
    const float factor = Clamp01(phase.factor);
    if (factor == 0) continue;
    s_SKE_Pose over;
    SKE_Sample(phase.stream, phase.time, rest_root, scale, &over);
    // A partial entry touches the bones it has keys for; a full one touches them all.
    const u64 moved = SKE_IsPartial(phase.stream) ? phase.stream->data->keys->bones : ~0ull;
    BlendOver(over, moved, factor, iske.skelet->bone_count, pose);
    // An entry that leaves the root alone, such as one for an arm, must not pull the character to
    // another place.
    if (moved & 1) BlendPlace(iske, phase, factor, &pos, &rot);
  }
  *place = {QUAT_FromEuler(rot), pos};
}

// A crawling body lies along its spheres, on the ground below them.
s_Place LieOnSpheres(const c_ISKE& iske) {
  c_Vector3 up = iske.ground;
  up.Normalize();
  // A normal has length 1, so less than 0.5 means that no direction was left. The ground then
  // counts as level.
  if (up.Length2() < 0.5f || !IsFinite(up)) up = {0, 0, 1};
  c_Vector3 front = iske.body[1].center - iske.body[2].center;
  // Removes the part along the normal, which lays the front into the plane of the ground.
  front -= up * front.Dot(up);
  front.Normalize();
  // The two spheres stand above each other, so the character's heading decides; angle 0 looks
  // along y.
  if (front.Length2() < 0.5f) front = {std::sin(iske.rot.z), std::cos(iske.rot.z), 0};
  c_Vector3 right = front.Cross(up);
  right.Normalize();
  c_Matrix axes;
  GAM_MAT_FromAxes(right, front, right.Cross(front), &axes);
  // The model's origin is the lowest point of the first sphere, measured along the normal.
  return {QUAT_FromMatrix(axes), iske.body[0].center - up * iske.body[0].radius};
}

// Turns and joints arrive in model space. The place is applied here, after the parent chain is
// done.
void StoreBones(const s_Place& place, const s_Quat* turn, const c_Vector3* joint, c_ske_skelet* skelet) {
  c_Matrix axes;
  QUAT_ToMatrix(place.turn, &axes);
  for (u32 i = 0; i < skelet->bone_count; i++)
    SKE_StoreBone(turn[i] * place.turn, GAM_MAT_TransformVector(joint[i], axes) + place.pos, &skelet->world[i]);
}

// The sphere goes around the box of the joints: a box of 0.6 by 0.3 by 1.8 has a diagonal of 1.92,
// so the radius is 0.96. It holds the joints, not the flesh around them, so line tests add a
// thickness.
void ComputeBound(c_ISKE* iske) {
  const c_Matrix* world = iske->skelet->world;
  c_Vector3 low = world[0].Row(3), high = low;
  for (u32 i = 1; i < iske->skelet->bone_count; i++) {
    const c_Vector3 p = world[i].Row(3);
    low = {std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)};
    high = {std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z)};
  }
  iske->bound_centre = (low + high) * 0.5f;
  iske->bound_radius = high.Dist(low) * 0.5f;
}

c_ske_skelet* MakeSkeleton(std::shared_ptr<const s_SKE_Bones> bones) {
  auto* skelet = new c_ske_skelet;
  // Must be read before bones is moved away below.
  skelet->bone_count = static_cast<u32>(bones->bone.size());
  skelet->scale = bones->scale;
  skelet->bones = std::move(bones);
  return skelet;
}

}  // namespace

c_ISKE::c_ISKE() = default;
c_ISKE::~c_ISKE() = default;

// Stores x and y reversed. Two reversed axes still make a proper rotation, so SKE_GetBoneTurn can
// undo it; whoever reads the rows directly has to negate them as well.
void SKE_StoreBone(const s_Quat& turn, const c_Vector3& joint, c_Matrix* out) {
  c_Matrix axes;
  QUAT_ToMatrix(turn, &axes);
  out->SetRow(0, -axes.Row(0));
  out->SetRow(1, -axes.Row(1));
  out->SetRow(2, axes.Row(2));
  out->SetRow(3, joint);
  out->m[0][3] = out->m[1][3] = out->m[2][3] = 0;
  out->m[3][3] = 1;
}

s_Quat SKE_GetBoneTurn(const c_Matrix& bone) {
  c_Matrix axes;
  GAM_MAT_FromAxes(-bone.Row(0), -bone.Row(1), bone.Row(2), &axes);
  return QUAT_FromMatrix(axes);
}

// One pass is enough because a parent has a smaller number than its children, so its turn, joint
// and axes are ready. The arrays need room for each bone. The place turns the bones, while the
// root's joint is taken from the pose as it is.
void SKE_TurnBones(const s_SKE_Bones& bones, const s_SKE_Pose& pose, const s_Quat& place, const c_Vector3* extra,
                   s_Quat* turn, c_Vector3* joint) {
  c_Matrix axes[SKE_MAX_BONES];
  for (size_t i = 0; i < bones.bone.size(); i++) {
    const s_SKE_Bone& bone = bones.bone[i];
    if (bone.parent < 0) {
      turn[i] = pose.turn[i] * place;
      joint[i] = pose.root;
    } else {
      turn[i] = pose.turn[i] * turn[bone.parent];
      joint[i] = joint[bone.parent] + GAM_MAT_TransformVector(bone.offset, axes[bone.parent]);
    }
    // Multiplied on the right, so it acts after the bone's own turn and about the axes of the
    // model. It comes before the matrix is made, and the children therefore follow.
    if (extra && extra[i] != c_Vector3()) turn[i] = turn[i] * QUAT_FromEuler(extra[i]);
    QUAT_ToMatrix(turn[i], &axes[i]);
  }
}

c_ISKE* ISKE_Create() { return new c_ISKE; }

void ISKE_Release(c_ISKE* iske) {
  if (!iske) return;
  // Attachments and SIK data go first, while the character and its skeleton still exist.
  ATT_ReleaseAll(iske);
  SKE_ReleaseSIK(iske->skelet);
  delete iske->skelet;
  delete iske->col;
  delete iske->xic;
  delete iske;
}

c_ISKE* PLT_SKE_LoadForModel(const char* ske_path) {
  c_ISKE* iske = ISKE_Create();
  // The loader falls back to the built-in human, so a bad path still gives a usable skeleton.
  iske->skelet = MakeSkeleton(SKE_LoadBones(ske_path));
  iske->xic = new c_xic_interface;
  return iske;
}

// The copy shares the bone table and takes over the scale. Flags and matrices are not copied, so
// it needs a pose of its own.
c_ske_skelet* SKE_DuplicateSkeleton(c_ske_skelet* skelet) {
  if (!skelet) return nullptr;
  c_ske_skelet* copy = MakeSkeleton(skelet->bones ? skelet->bones : SKE_GetHuman());
  copy->scale = skelet->scale;
  return copy;
}

// Drops the running entries but keeps a face that already exists, with its expression.
void ISKE_Init(c_ISKE* iske, const char* head) {
  if (!iske) return;
  iske->phase_count = 0;
  iske->head = head ? head : "";
  if (!iske->xic) iske->xic = new c_xic_interface;
}

void ISKE_InitLod(c_ISKE* iske, u32 count, const float* dist) {
  if (!iske || !dist) return;
  iske->lod_count = std::min<u32>(count, std::size(iske->lod_dist));
  std::copy_n(dist, iske->lod_count, iske->lod_dist);
}

void ISKE_Skelet_Set(c_ISKE* iske) {
  if (!iske || !iske->skelet || !iske->skelet->bones) return;
  c_ske_skelet* skelet = iske->skelet;
  // If the ragdoll cannot pose the skeleton, the animation takes over for this call.
  if (!(skelet->flags & SKE_PHYSICS) || !RAG_PoseSkeleton(skelet)) {
    s_SKE_Pose pose;
    s_Place place;
    Compose(*iske, &pose, &place);
    // LieOnSpheres reads spheres 0 to 2. It replaces the blended place, while the turns of the
    // bones stay.
    if (iske->body_spheres >= 3) place = LieOnSpheres(*iske);
    s_Quat turn[SKE_MAX_BONES];
    c_Vector3 joint[SKE_MAX_BONES];
    SKE_TurnBones(*skelet->bones, pose, {}, iske->bone_angles, turn, joint);
    StoreBones(place, turn, joint, skelet);
  }
  skelet->ready = true;
  ComputeBound(iske);
  PLT_SKE_PlaceAttObjs(iske);
}

// On false, out is left untouched.
bool SKE_GetBoneEndLoc(c_ske_skelet* skelet, u32 bone, c_Vector3* out) {
  if (!skelet || !skelet->ready || bone >= skelet->bone_count || !out) return false;
  *out = skelet->world[bone].Row(3);
  return true;
}

// A missing skeleton or name answers -1 like an unknown bone, so callers need one check.
int PLT_SKE_FindBone(const c_ske_skelet* skelet, const char* name) {
  return skelet && skelet->bones && name ? SKE_FindBone(*skelet->bones, name) : -1;
}
