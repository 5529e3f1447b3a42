/*
 * Keeps scene nodes in a tree and computes world matrices and scales only on request. A setter
 * marks just its own node; a query looks for marks all the way up to the root, computes through
 * the parent and marks the direct children before it clears its own mark. Children and owners both
 * count as references, and a node that loses the last one leaves its parent and deletes itself.
 */
#include "base/placement.h"

#include <algorithm>

void c_POS::Init(c_POS* new_parent, u32 new_flags) {
  if (new_parent) new_parent->AddRefChild(this);
  parent = new_parent;
  children.clear();
  references = 1;
  flags = new_flags | POS_FLAG_DIRTY | POS_FLAG_SCALE_DIRTY;
  transform.reset();
  local_matrix.reset();
  if (new_flags & POS_FLAG_MATRIX) {
    local_matrix = std::make_unique<c_Matrix>();
    local_matrix->SetIdentity();
  } else {
    transform = std::make_unique<s_POS_Transform>();
  }
  world_matrix.SetIdentity();
}

void c_POS::SetPos(float x, float y, float z) {
  transform->position = {x, y, z};
  flags |= POS_FLAG_DIRTY;
}

void c_POS::SetRot(float ax, float ay, float az) {
  transform->rotation = {ax, ay, az};
  flags |= POS_FLAG_DIRTY;
}

void c_POS::SetScale(float sx, float sy, float sz) {
  transform->scale = {sx, sy, sz};
  flags |= POS_FLAG_DIRTY | POS_FLAG_SCALE_DIRTY;
}

static bool HasFlagUp(const c_POS* p, u32 flag) {
  for (; p; p = p->parent)
    if (p->flags & flag) return true;
  return false;
}

bool c_POS::IsDirtyUp() const { return HasFlagUp(this, POS_FLAG_DIRTY); }
bool c_POS::IsScaleDirtyUp() const { return HasFlagUp(this, POS_FLAG_SCALE_DIRTY); }

const c_Matrix* c_POS::GetWorldMatrixPtr() {
  // A node that is frozen from Init on keeps its dirty mark, so its unfrozen descendants compute
  // anew at each query and pick up a matrix written from outside.
  if (flags & POS_FLAG_FROZEN || !IsDirtyUp()) return &world_matrix;
  const c_Matrix* const above = parent ? parent->GetWorldMatrixPtr() : nullptr;  // marks this one, too
  InvalidateChildren();
  // Cleared only after the parent's update, which sets this mark again; in the other order the
  // next query would compute everything once more.
  flags &= ~POS_FLAG_DIRTY;
  if (transform) {
    const auto& [p, r, s] = *transform;
    GAM_MAT_FromPosRotScale(&world_matrix, r.x, r.y, r.z, s.x, s.y, s.z, p.x, p.y, p.z);
  } else {
    world_matrix = *local_matrix;
  }
  if (above) world_matrix.MulAssign(*above);
  return &world_matrix;
}

c_Vector3* c_POS::GetWorldScale(c_Vector3* out) {
  if (IsScaleDirtyUp()) {
    for (c_POS* child : children) child->flags |= POS_FLAG_SCALE_DIRTY;
    flags &= ~POS_FLAG_SCALE_DIRTY;
    world_scale = transform ? transform->scale : c_Vector3(1, 1, 1);
    if (parent) {
      c_Vector3 above;
      parent->GetWorldScale(&above);
      // Axis by axis, without regard to rotation: (1, 3, 1) under a parent of (2, 2, 2) gives (2,
      // 6, 2), and 6 as the largest.
      for (int i = 0; i < 3; i++) world_scale[i] *= above[i];
    }
    largest_world_scale = std::max({world_scale.x, world_scale.y, world_scale.z});
  }
  if (out) *out = world_scale;
  return out;
}

u32 c_POS::InvalidateChildren() {
  for (c_POS* child : children) child->flags |= POS_FLAG_DIRTY;
  return static_cast<u32>(children.size());
}

void c_POS::SetParent(c_POS* new_parent) {
  // The new reference comes first: the old parent may be what keeps the new one.
  if (new_parent) new_parent->AddRefChild(this);
  if (parent) parent->ReleaseChild(this);
  parent = new_parent;
}

void c_POS::AddRefChild(c_POS* child) {
  if (child) children.push_back(child);
  references++;
}

void c_POS::ReleaseChild(c_POS* child) {
  if (child) {
    const auto it = std::find(children.begin(), children.end(), child);
    if (it == children.end()) return;
    *it = children.back();
    children.pop_back();
  }
  // With one owner and one child the count is 2: the owner's release leaves 1, and the node lives
  // on until the child goes as well.
  if (--references > 0) return;
  if (parent) parent->ReleaseChild(this);
  delete this;
}
