// The commands that change where entities and their nodes stand.
#include <cmath>

#include "base/numbers.h"
#include "engine/core/messages.h"
#include "engine/physics/rotation.h"
#include "engine/render/lighting.h"
#include "engine/render/sectors.h"
#include "engine/scene/node.h"
#include "engine/scene/node_geometry.h"
#include "engine/scene/search.h"
#include "game/scene/entity_commands.h"
#include "game/scene/entity_list.h"
#include "game/scene/file/node_chunks.h"
#include "game/scene/file/scene_file.h"
#include "game/scene/nodes.h"
#include "game/scene/placements.h"
#include "game/scene/scene_watcher.h"
#include "game/scene/special_objects.h"

// Carries out the commands that turn, move, scale or re-parent entities. Command handles deletion
// and parents itself and passes the rest, brought into one form by ValuesOf, to PlaceBy. That
// checks locks and numbers, lets Place change the transform and puts the old stand back when the
// result is impossible; only a change that holds reaches the watcher and the bounds. Turns are
// worked out in the parent's frame without its scale. While ED_SCE_Busy is not 0, locks don't stop
// commands.
u32 ED_SCE_Busy;

namespace {

// Relies on the order of the command numbers: a new command inside either range counts as a
// placing one.
bool Places(u32 command) {
  return (command >= EC_ROTATE_X && command <= EC_SET_SCALE) || (command >= EC_MULT_SCALE && command <= EC_LOCAL_ROT);
}

bool HasPivot(u32 command) { return command == EC_ROTATE_AROUND || command == EC_ROTATE_AROUND_LOCAL; }

// Whatever a placing command takes, in one form.
s_ED_Turn ValuesOf(u32 command, const void* argument) {
  // The command alone decides how the untyped argument is read: s_ED_Turn with a pivot, one float
  // for a single axis, otherwise c_Vector3. A float of 0.5 for the axis after x becomes the turn
  // (0, 0.5, 0).
  if (HasPivot(command)) return *static_cast<const s_ED_Turn*>(argument);
  if (command > EC_ROTATE_Z) return {{}, *static_cast<const c_Vector3*>(argument)};
  s_ED_Turn values;
  values.turn[static_cast<int>(command - EC_ROTATE_X)] = *static_cast<const float*>(argument);
  return values;
}

// Keeps an angle off the values at which a matrix does not give its angles back.
float Nudged(float angle) {
  constexpr float MARGIN = 0.00017453292f;
  // The step of two margins always ends at least one margin beyond the awkward angle: 0 becomes
  // about 0.00035.
  for (float awkward : {0.0f, 1.5707964f, 3.1415927f, 2.3561945f})
    if (std::fabs(angle - awkward) < MARGIN) return angle + 2 * MARGIN;
  return angle;
}

// A scale of 0 could never be taken back.
void SetScale(c_POS* pos, c_Vector3 scale) {
  // Zero, denormal, infinite and NaN factors keep the present value of their axis: (2, 0, 1) set
  // over (1, 3, 1) gives (2, 3, 1).
  for (int axis = 0; axis < 3; axis++)
    if (!std::isnormal(scale[axis])) scale[axis] = pos->transform->scale[axis];
  pos->SetScale(scale.x, scale.y, scale.z);
}

struct s_Frame {  // a parent's place and axes, without its scale
  c_Vector3 origin;
  s_Axes axes;
};
// Keeps the direction of y, takes from z its share along y and gets x from the cross product. The
// axes are thus perpendicular and of length 1 even under a skewed parent, which ToBody needs to
// undo ToWorld.
s_Frame ParentFrame(const c_POS* pos) {
  if (!pos || !pos->parent) return {};
  const c_Matrix& world = *pos->parent->GetWorldMatrixPtr();
  c_Vector3 y = world.Row(1);
  y.Normalize();
  c_Vector3 z = world.Row(2) - y * y.Dot(world.Row(2));
  z.Normalize();
  return {world.Row(3), {y.Cross(z), y, z}};
}

void Turn(c_POS* pos, u32 command, const s_ED_Turn& values) {
  const s_Frame parent = ParentFrame(pos);
  const auto& [position, angles, scale] = *pos->transform;
  c_Matrix local;
  // Built with scale 1, so that the rows are pure axes.
  GAM_MAT_FromPosRotScale(&local, angles.x, angles.y, angles.z, 1, 1, 1, 0, 0, 0);
  s_Axes own{parent.axes.ToWorld(local.Row(0)), parent.axes.ToWorld(local.Row(1)), parent.axes.ToWorld(local.Row(2))};
  c_Vector3 from_pivot = parent.origin + parent.axes.ToWorld(position) - values.pivot;
  // Turns the axes and the offset from the pivot together, so the node circles the pivot while it
  // rotates. The offset is used only by commands with a pivot.
  const auto about = [&](c_Vector3 axis, float angle) {
    if (angle == 0) return;
    const s_Axes turn(TurnAbout(axis, angle));
    own = {turn.ToWorld(own.x), turn.ToWorld(own.y), turn.ToWorld(own.z)};
    from_pivot = turn.ToWorld(from_pivot);
  };

  if (command == EC_ROTATE_AROUND) {
    // Here the vector's direction is the axis and its length the angle in radians. Length 0 has no
    // axis to divide out.
    if (const float angle = values.turn.Length(); angle > 0) about(values.turn.DivBy(angle), angle);
  } else {
    // Runs in the order x, y, z. A local turn reads own[i] after the earlier turns and so follows
    // the axes already moved; EC_WORLD_ROT uses fixed ones.
    for (int i = 0; i < 3; i++) about(command == EC_WORLD_ROT ? s_Axes()[i] : own[i], values.turn[i]);
  }

  for (int i = 0; i < 3; i++) local.SetRow(i, parent.axes.ToBody(own[i]));
  c_Vector3 turned, unit, origin;
  // Only the angles are used; SetRot leaves the node's own scale as it was.
  GAM_MAT_Decompose(local, &turned.x, &turned.y, &turned.z, &unit.x, &unit.y, &unit.z, &origin.x, &origin.y, &origin.z);
  pos->SetRot(turned);
  if (HasPivot(command)) pos->SetPos(parent.axes.ToBody(values.pivot + from_pivot - parent.origin));
}

s_lig_light* LightOf(const s_NOD* nod) {
  return nod->kind == NK_LIGHT ? static_cast<s_lig_light*>(nod->data) : nullptr;
}

void AimLight(s_NOD* root, c_POS* pos) {
  c_Vector3 direction = pos->GetWorldMatrixPtr()->Row(0);
  // The world matrix carries scale, and a direction needs length 1.
  direction.Normalize();
  if (s_lig_light* light = LightOf(root)) LIG_LIGHT_SetDirection(light, &direction);
}

void Place(s_NOD* root, s_NOD* target, u32 command, s_ED_Turn values) {
  c_POS* pos = target->pos;
  c_Vector3& v = values.turn;
  // `v` refers to this function's own copy of the values, so a constraint can alter it without
  // touching the caller's.
  if (!pos || !pos->transform || ED_SpecialObj_ConstrainScale(target, command, &v)) return;
  const s_POS_Transform now = *pos->transform;
  switch (command) {
    case EC_ROTATE_X:
    case EC_ROTATE_Y:
    case EC_ROTATE_Z: {
      const int axis = static_cast<int>(command - EC_ROTATE_X);
      c_Vector3 angles = now.rotation + v;
      angles[axis] = Nudged(angles[axis]);
      return pos->SetRot(angles);
    }
    case EC_ROTATE_BY:
      return pos->SetRot(now.rotation + v);
    case EC_SET_ROT:
      return pos->SetRot(Nudged(v.x), Nudged(v.y), Nudged(v.z));
    case EC_MOVE_BY:
      // The offset is given along world axes, while the position is stored along the parent's.
      return pos->SetPos(now.position + ED_NOD_OffsetInParent(target, v));
    case EC_SET_POS:
      return pos->SetPos(v);
    case EC_SET_SCALE:
      return SetScale(pos, v);
    case EC_MULT_SCALE:
      return SetScale(pos, Times(now.scale, v));
    default:
      Turn(pos, command, values);
      AimLight(root, pos);
  }
}

void Link(s_NOD* root, s_NOD* parent) {
  // A parent from the entity's own subtree would close a loop in the tree.
  if (!parent || parent == root || (root->pos && parent->pos == root->pos) || BES_NOD_Is_Child(root, parent)) return;
  const bool is_world = root->kind == NK_SECTOR && root->parent == ED_ent_list.root_nod;  // known by this place
  if (parent == root->parent || is_world) return;
  BES_NOD_SetParent(root, parent);
  if (!root->pos) return;
  // Copied before the transform gets its new parent, as it must hold the old world place. That
  // times the inverse of the parent's matrix is the new local one; with a parent that has no
  // transform the world matrix serves as it is.
  c_Matrix local = *root->pos->GetWorldMatrixPtr();
  if (parent->pos) {
    c_Matrix to_parent;
    GAM_MAT_Inverse(*parent->pos->GetWorldMatrixPtr(), &to_parent);
    local.MulAssign(to_parent);
  }
  root->pos->SetParent(parent->pos);
  BES_POS_FillMoveFromMatrix(root->pos, &local);
}

}  // namespace

c_Vector3 ED_NOD_OffsetInParent(const s_NOD* nod, c_Vector3 world_offset) {
  return ParentFrame(nod->pos).axes.ToBody(world_offset);
}

c_Vector3 ED_NOD_OffsetInWorld(const s_NOD* nod, c_Vector3 local_offset) {
  return ParentFrame(nod->pos).axes.ToWorld(local_offset);
}

// Includes the light's direction because turning can change it, and PlaceBy must be able to put
// everything back.
s_ED_Stand ED_NOD_GetStand(const s_NOD* nod) {
  const s_POS_Transform place = ED_NOD_HasTransform(nod) ? *nod->pos->transform : s_POS_Transform();
  return {place.position, place.rotation, place.scale, LightOf(nod) ? LightOf(nod)->direction : c_Vector3()};
}

void ED_NOD_SetStand(s_NOD* nod, const s_ED_Stand& stand) {
  ED_NOD_SetTransform(nod, {stand.position, stand.rotation, stand.scale});
  s_lig_light* light = LightOf(nod);
  if (light && light->direction != stand.light_direction) LIG_LIGHT_SetDirection(light, &stand.light_direction);
}

bool c_ED_entity::TakesCommands(s_NOD* sub) const {
  return nod && nod->kind != NK_BACKGROUND && (ED_SCE_Busy || !IsLocked(sub));
}

void c_ED_entity::Command(u32 command, s_NOD* sub, void* argument) {
  // Comes before the lock test, so locked entities can be deleted too. Nothing may touch this
  // object after DeleteEntity.
  if (command == EC_DELETE) {
    if (!argument) ED_ent_list.DeleteEntity(ED_ent_list.GetEntityID(this));
    return;
  }
  if (!TakesCommands(sub)) return;
  if (command == EC_SET_PARENT) {
    Link(nod, static_cast<s_NOD*>(argument));
    return ED_scene_watcher->OnChanged();
  }
  // Must come before ValuesOf, which casts the argument by the command's number.
  if (!Places(command)) return COM_message("c_ED_entity::Command: unknown type");
  PlaceBy(command, sub, ValuesOf(command, argument));
}

void c_ED_entity::PlaceBy(u32 command, s_NOD* sub, const s_ED_Turn& values) {
  if (!TakesCommands(sub) || !IsFinite(values.turn) || !IsFinite(values.pivot)) return;
  s_NOD* target = sub ? sub : nod;
  const s_ED_Stand before = ED_NOD_GetStand(target);
  Place(nod, target, command, values);
  // Checked after placing, since finite values can still add up or multiply to an impossible
  // place. The early return keeps the watcher from hearing of it.
  if (ED_NOD_HasTransform(target) && !IsPossible(*target->pos->transform)) {
    OSI_Set("Too far or too large for a scene.");
    return ED_NOD_SetStand(target, before);
  }
  ED_scene_watcher->OnPlaced(nod->entity, sub, command, values);
  UpdateBounds();
}

bool c_ED_entity::IsLocked(s_NOD* sub) const {
  constexpr u32 LOCKS = NF_LOCKED | NF_INACTIVE_SHAPE;
  if (!nod) return false;
  // A part is locked by its own state or by its entity's, which the last line tests in either
  // case.
  if (sub && (sub->flags & LOCKS || ED_IsNodeKindHidden(sub) || !ED_SCN2_KeepsPart(sub->kind))) return true;
  return nod->flags & LOCKS || !ED_NOD_HasVisibleKind(nod);
}

// Spheres add up over several calls until Update, so the place a node leaves and the one it
// reaches can be handled together.
void c_ED_SectorChanges::Collect(s_NOD* nod) {
  if (nod) ED_NOD_CollectSectorSpheres(nod, &centres, &radii);
}

void c_ED_SectorChanges::Update() {
  if (centres.empty()) return;
  const u32 count = static_cast<u32>(centres.size());
  COM_SPO_UpdateSectorItemsDependences(ED_ent_list.root_nod, centres.data(), radii.data(), count);
  COM_SPO_UpdatePortalDependances(ED_ent_list.root_nod, centres.data(), radii.data(), count);
  centres.clear();
  radii.clear();
}

void c_ED_ent_list::UnparentChildrenOf(s_NOD* nod) {
  // Loops over a copy, because Link takes the child out of nod->children. Entities are moved
  // whole, with all that hangs on them; only plain parts are searched further.
  for (s_NOD* child : std::vector(nod->children))
    if (child->flags & NF_ENTITY)
      Link(child, root_nod);
    else
      UnparentChildrenOf(child);
}
