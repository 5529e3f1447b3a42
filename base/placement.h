// Where a scene node is: position, rotation, scale and parent, with a world matrix that is brought up to date on
// demand.
#pragma once
#include <memory>
#include <vector>

#include "base/math.h"
#include "base/types.h"

struct s_POS_Transform {
  c_Vector3 position;
  c_Vector3 rotation;  // radians about x, y and z
  c_Vector3 scale{1, 1, 1};
};

enum e_POS_Flag : u32 {
  POS_FLAG_MATRIX = 1,  // the local placement is an explicit matrix
  POS_FLAG_FROZEN = 2,  // the world matrix is set from outside and never computed
  POS_FLAG_DIRTY = 4,
  POS_FLAG_SCALE_DIRTY = 8,
};

// Reference counted: made with `new` and Init, freed by its last ReleaseChild. Each child holds its parent.
class c_POS {
 public:
  c_POS* parent = nullptr;
  std::vector<c_POS*> children;
  c_Matrix world_matrix;
  c_Vector3 world_scale{1, 1, 1};
  float largest_world_scale = 1;
  std::unique_ptr<s_POS_Transform> transform;  // null in matrix mode
  i32 references = 0;
  u32 flags = 0;
  std::unique_ptr<c_Matrix> local_matrix;  // null in transform mode

  c_POS() = default;
  c_POS(const c_POS&) = delete;
  c_POS& operator=(const c_POS&) = delete;

  void Init(c_POS* new_parent, u32 new_flags);
  // The setters need transform mode.
  void SetPos(float x, float y, float z);
  void SetRot(float ax, float ay, float az);
  void SetScale(float sx, float sy, float sz);
  void SetPos(c_Vector3 v) { SetPos(v.x, v.y, v.z); }
  void SetRot(c_Vector3 v) { SetRot(v.x, v.y, v.z); }
  void GetRot(c_Vector3* out) const { *out = transform->rotation; }
  void GetScale(c_Vector3* out) const { *out = transform->scale; }
  bool IsDirtyUp() const;
  bool IsScaleDirtyUp() const;
  void ComputeWorldMatrix(c_Matrix* out) { *out = *GetWorldMatrixPtr(); }
  const c_Matrix* GetWorldMatrixPtr();
  void CopyWorldMatrix(c_Matrix* out) { *out = *GetWorldMatrixPtr(); }
  c_Vector3* GetWorldPos(c_Vector3* out) { return GAM_MAT_GetPos(out, GetWorldMatrixPtr()); }
  c_Vector3* LocalToWorld(c_Vector3* out, const c_Vector3& p) {
    return GAM_MAT_TransformPointSafe(out, p, GetWorldMatrixPtr());
  }
  c_Vector3* GetWorldScale(c_Vector3* out);
  u32 InvalidateChildren();
  void SetParent(c_POS* new_parent);
  void AddRefChild(c_POS* child);
  // Gives up one reference, of `child` or (null) of an owner; the last one deletes the placement.
  void ReleaseChild(c_POS* child);

 private:
  ~c_POS() = default;
};
