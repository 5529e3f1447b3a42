// The commands that change where entities and their nodes stand.
#include <cmath>

#include "base/numbers.h"
#include "engine/core/messages.h"
#include "engine/physics/rotation.h"
#include "engine/render/lighting.h"
#include "engine/render/scene_draw.h"
#include "engine/render/sectors.h"
#include "engine/scene/node.h"
#include "engine/scene/node_geometry.h"
#include "engine/scene/search.h"
#include "game/editor/entity_commands.h"
#include "game/editor/journal.h"
#include "game/editor/nodes.h"
#include "game/editor/panel.h"
#include "game/editor/picking.h"
#include "game/editor/placements.h"
#include "game/editor/selection.h"
#include "game/editor/test_game.h"
#include "game/editor/view_rendering.h"
#include "game/scene/entity_list.h"
#include "game/scene/node_chunks.h"
#include "game/scene/special_objects.h"

// Carries out the commands that move, turn, scale and reparent entities and the nodes inside them.
// The selection's methods pass through CommandSelection to ED_ENT_CommandAll, which sends the
// command to each entry's entity and updates the sectors once at the end. c_ED_entity::Command
// brings the argument into one form, lets Place change the transform, puts the node back if the
// result is impossible, and otherwise records the step with the stand from before. Changes of
// parent go through Link, which keeps the node's place in the world. While ED_SCE_Busy is set,
// commands reach locked entities too.
u32 ED_SCE_Busy;

namespace {

// Relies on the order of the command values: both ranges must hold placing commands only, since
// Command reads the argument of whatever passes here as numbers.
bool Places(u32 command) {
  return (command >= EC_ROTATE_X && command <= EC_SET_SCALE) || (command >= EC_MULT_SCALE && command <= EC_LOCAL_ROT);
}

bool HasPivot(u32 command) { return command == EC_ROTATE_AROUND || command == EC_ROTATE_AROUND_LOCAL; }

// Whatever a placing command takes, in one form.
s_ED_Turn ValuesOf(u32 command, const void* argument) {
  // The pivot commands must be tested first, because their values lie above EC_ROTATE_Z as well.
  // After that a higher command brings a vector, and the three single-axis ones bring one float
  // that goes to their own axis. The argument must not be null.
  if (HasPivot(command)) return *static_cast<const s_ED_Turn*>(argument);
  if (command > EC_ROTATE_Z) return {{}, *static_cast<const c_Vector3*>(argument)};
  s_ED_Turn values;
  values.turn[static_cast<int>(command - EC_ROTATE_X)] = *static_cast<const float*>(argument);
  return values;
}

// Keeps an angle off the values at which a matrix does not give its angles back.
float Nudged(float angle) {
  constexpr float MARGIN = 0.00017453292f;
  // The angles are 0, 90, 180 and 135 degrees, the margin a hundredth of a degree. The step of two
  // margins leaves the band from either side: 0 becomes about 0.00035, and -0.0001 becomes about
  // 0.00025.
  for (float awkward : {0.0f, 1.5707964f, 3.1415927f, 2.3561945f})
    if (std::fabs(angle - awkward) < MARGIN) return angle + 2 * MARGIN;
  return angle;
}

// A scale of 0 could never be taken back.
void SetScale(c_POS* pos, c_Vector3 scale) {
  for (int axis = 0; axis < 3; axis++)
    if (!std::isnormal(scale[axis])) scale[axis] = pos->transform->scale[axis];
  pos->SetScale(scale.x, scale.y, scale.z);
}

struct s_Frame {  // a parent's place and axes, without its scale
  c_Vector3 origin;
  s_Axes axes;
};
// Builds right-angled unit axes from the parent's y and z rows: z loses its share along y, and x
// is their cross product. So neither the parent's scale nor a skew gets into offsets and turns.
// Without a parent the default frame stands for the world.
s_Frame ParentFrame(const c_POS* pos) {
  if (!pos || !pos->parent) return {};
  const c_Matrix& world = *pos->parent->GetWorldMatrixPtr();
  c_Vector3 y = world.Row(1);
  y.Normalize();
  c_Vector3 z = world.Row(2) - y * y.Dot(world.Row(2));
  z.Normalize();
  return {world.Row(3), {y.Cross(z), y, z}};
}

// Works in world axes: takes the node's own axes and its distance from the pivot there, turns them
// together, and converts both back into the parent's frame. The node's scale is left out
// throughout and stays as it was.
void Turn(c_POS* pos, u32 command, const s_ED_Turn& values) {
  const s_Frame parent = ParentFrame(pos);
  const auto& [position, angles, scale] = *pos->transform;
  c_Matrix local;
  GAM_MAT_FromPosRotScale(&local, angles.x, angles.y, angles.z, 1, 1, 1, 0, 0, 0);
  s_Axes own{parent.axes.ToWorld(local.Row(0)), parent.axes.ToWorld(local.Row(1)), parent.axes.ToWorld(local.Row(2))};
  c_Vector3 from_pivot = parent.origin + parent.axes.ToWorld(position) - values.pivot;
  const auto about = [&](c_Vector3 axis, float angle) {
    if (angle == 0) return;
    const s_Axes turn(TurnAbout(axis, angle));
    own = {turn.ToWorld(own.x), turn.ToWorld(own.y), turn.ToWorld(own.z)};
    from_pivot = turn.ToWorld(from_pivot);
  };

  if (command == EC_ROTATE_AROUND) {
    // Here the vector is an axis times an angle, so (0, 1.57, 0) is a quarter turn about y. A
    // length of 0 has no axis to divide out.
    if (const float angle = values.turn.Length(); angle > 0) about(values.turn.DivBy(angle), angle);
  } else {
    // World axes stay fixed, but own[i] is read anew in each round, so a turn about the node's y
    // uses the y that its x turn has already moved.
    for (int i = 0; i < 3; i++) about(command == EC_WORLD_ROT ? s_Axes()[i] : own[i], values.turn[i]);
  }

  for (int i = 0; i < 3; i++) local.SetRow(i, parent.axes.ToBody(own[i]));
  c_Vector3 turned, unit, origin;
  GAM_MAT_Decompose(local, &turned.x, &turned.y, &turned.z, &unit.x, &unit.y, &unit.z, &origin.x, &origin.y, &origin.z);
  pos->SetRot(turned);
  // Only a turn about a pivot moves the node; the other commands turn it in place.
  if (HasPivot(command)) pos->SetPos(parent.axes.ToBody(values.pivot + from_pivot - parent.origin));
}

s_lig_light* LightOf(const s_NOD* nod) {
  return nod->kind == NK_LIGHT ? static_cast<s_lig_light*>(nod->data) : nullptr;
}

void AimLight(s_NOD* root, c_POS* pos) {
  // The first row of the world matrix is the direction the light shines in. It may carry a scale,
  // hence the normalizing, and it must be read after the node has been turned.
  c_Vector3 direction = pos->GetWorldMatrixPtr()->Row(0);
  direction.Normalize();
  if (s_lig_light* light = LightOf(root)) LIG_LIGHT_SetDirection(light, &direction);
}

void Place(s_NOD* root, s_NOD* target, u32 command, s_ED_Turn values) {
  c_POS* pos = target->pos;
  c_Vector3& v = values.turn;
  // The constraint gets a pointer to v and may change it. The values came in by value, so the
  // caller's copy, and with it the journal's step, is unaffected.
  if (!pos || !pos->transform || ED_SpecialObj_ConstrainScale(target, command, &v)) return;
  const s_POS_Transform now = *pos->transform;
  switch (command) {
    case EC_ROTATE_X:
    case EC_ROTATE_Y:
    case EC_ROTATE_Z: {
      const int axis = static_cast<int>(command - EC_ROTATE_X);
      c_Vector3 angles = now.rotation + v;
      // Only the axis that the command turns is nudged; the other two components of v are 0 and
      // keep their angles.
      angles[axis] = Nudged(angles[axis]);
      return pos->SetRot(angles);
    }
    case EC_ROTATE_BY:
      return pos->SetRot(now.rotation + v);
    case EC_SET_ROT:
      return pos->SetRot(Nudged(v.x), Nudged(v.y), Nudged(v.z));
    case EC_MOVE_BY:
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
  // Refuses a link to nothing, to itself, to a node that shares its position, or to one below it,
  // which would close a loop.
  if (!parent || parent == root || (root->pos && parent->pos == root->pos) || BES_NOD_Is_Child(root, parent)) return;
  const bool is_world = root->kind == NK_SECTOR && root->parent == ED_ent_list.root_nod;  // known by this place
  if (parent == root->parent || is_world) return;
  BES_NOD_SetParent(root, parent);
  if (!root->pos) return;
  // Copied before the position gets its new parent, since it says where the node stands in the
  // world. Multiplied by the inverse of the new parent's matrix, it becomes the local placement
  // that leaves the node there; without a position on the parent, the world matrix is the local
  // one.
  c_Matrix local = *root->pos->GetWorldMatrixPtr();
  if (parent->pos) {
    c_Matrix to_parent;
    GAM_MAT_Inverse(*parent->pos->GetWorldMatrixPtr(), &to_parent);
    local.MulAssign(to_parent);
  }
  root->pos->SetParent(parent->pos);
  BES_POS_FillMoveFromMatrix(root->pos, &local);
}

void CommandSelection(u32 command, const s_ED_Turn& values) {
  ED_SEL_DropUnplaceable();
  if (command == EC_MULT_SCALE) ED_SEL_DropVariantEntries();
  ED_ENT_CommandAll(ED_SEL_GetMovable(), command, values);
}

}  // namespace

// ED_NOD_OffsetInWorld is the reverse. An offset between two local positions can be turned into
// world axes by that one, sent as EC_MOVE_BY, and comes back here as the same local offset.
c_Vector3 ED_NOD_OffsetInParent(const s_NOD* nod, c_Vector3 world_offset) {
  return ParentFrame(nod->pos).axes.ToBody(world_offset);
}

c_Vector3 ED_NOD_OffsetInWorld(const s_NOD* nod, c_Vector3 local_offset) {
  return ParentFrame(nod->pos).axes.ToWorld(local_offset);
}

s_ED_Stand ED_NOD_GetStand(const s_NOD* nod) {
  const s_POS_Transform place = ED_NOD_HasTransform(nod) ? *nod->pos->transform : s_POS_Transform();
  return {place.position, place.rotation, place.scale, LightOf(nod) ? LightOf(nod)->direction : c_Vector3()};
}

void ED_NOD_SetStand(s_NOD* nod, const s_ED_Stand& stand) {
  ED_NOD_SetTransform(nod, {stand.position, stand.rotation, stand.scale});
  s_lig_light* light = LightOf(nod);
  // Set last and apart, because the direction is stored in the light and not in the transform.
  if (light && light->direction != stand.light_direction) LIG_LIGHT_SetDirection(light, &stand.light_direction);
}

void ED_ENT_RecordCommand(u32 index, u32 command, const s_NOD* sub, const void* argument, const s_ED_Stand& before) {
  // Indexed by the distance from EC_ROTATE_X, so the entries must keep the order of the commands.
  static constexpr u32 types[] = {
      JT_ROTATE, JT_ROTATE,  JT_ROTATE,   JT_ROTATE, JT_SET_ROT, JT_ROTATE_AROUND, JT_ROTATE_AROUND_LOCAL,
      JT_MOVE,   JT_SET_POS, JT_SET_SCALE};  // of the commands from EC_ROTATE_X on
  if (!Places(command)) return;
  // The placing commands beyond EC_MULT_SCALE have no entry in the journal; they only mark the
  // scene as changed.
  if (command > EC_MULT_SCALE) return ED_scene.MarkChanged();
  const u32 type = command == EC_MULT_SCALE ? JT_MULT_SCALE : types[command - EC_ROTATE_X];
  const s_ED_Turn values = ValuesOf(command, argument);
  const s_NodRef name{index, sub ? sub->id : 0};
  // The type for a node inside an entity must directly follow the one for the whole entity.
  ED_scene.Add({sub ? type + 1 : type, values.turn, values.pivot, name, std::vector<s_ED_Change>{{name, before}}});
}

void c_ED_entity::Command(u32 command, s_NOD* sub, void* argument) {
  // Comes before the checks below, so locks do not stop a deletion. Nothing may touch the entity
  // after it, hence the return.
  if (command == EC_DELETE) {
    if (!argument) ED_ent_list.DeleteEntity(ED_ent_list.GetEntityID(this));
    return;
  }
  if (!nod || nod->kind == NK_BACKGROUND || (!ED_SCE_Busy && IsLocked(sub))) return;
  s_NOD* target = sub ? sub : nod;
  if (Places(command)) {
    const s_ED_Turn values = ValuesOf(command, argument);
    // Tested before anything is written, so infinite or undefined numbers never reach a transform.
    if (!IsFinite(values.turn) || !IsFinite(values.pivot)) return;
    // Serves twice: to put the node back when the result is impossible, and as the journal's state
    // to return to.
    const s_ED_Stand before = ED_NOD_GetStand(target);
    Place(nod, target, command, values);
    if (ED_NOD_HasTransform(target) && !IsPossible(*target->pos->transform)) {
      OSI_Set("Too far or too large for a scene.");
      return ED_NOD_SetStand(target, before);
    }
    ED_TESTGAME_Forget(target);
    // A step that is being replayed is in the journal already and must not be added again.
    if (!ED_ReplayDepth) ED_ENT_RecordCommand(nod->entity, command, sub, argument, before);
    return UpdateBounds();
  }
  switch (command) {
    case EC_DRAW_HIERARCHY:
      return BES_RenderNOD_HIE(target);
    case EC_DRAW_SELECTED:
      return ED_ENT_DrawSelected(*this, sub);
    case EC_SET_PARENT:
      return Link(nod, static_cast<s_NOD*>(argument));
    case EC_DRAW_BOX:
      return ED_ENT_DrawBox(*this, sub, *static_cast<const u32*>(argument));
    case EC_RAY_PICK:
      return ED_SEL_RayPickTree(nod, static_cast<s_ED_RayPick*>(argument));
    case EC_RECT_PICK:
      return ED_SEL_RectPickTree(nod, static_cast<s_ED_RectPick*>(argument));
    default:
      COM_message("c_ED_entity::Command: unknown type");
      if (command < EC_DRAW_HIERARCHY) UpdateBounds();
  }
}

int c_ED_entity::IsLocked(s_NOD* sub) const {
  constexpr u32 LOCKS = NF_LOCKED | NF_INACTIVE_SHAPE;
  if (!nod) return 0;
  // Hidden kinds count as locked, so what the show switches hide can't be changed by accident.
  return nod->flags & LOCKS || (sub && (sub->flags & LOCKS || ED_IsNodeKindHidden(sub))) || !ED_NOD_HasVisibleKind(nod);
}

// ---- many at once ----

void c_ED_SectorChanges::Collect(s_NOD* nod) {
  if (nod) ED_NOD_CollectSectorSpheres(nod, &centres, &radii);
}

// Emptied at the end, so the object can collect the next change; without anything collected, the
// scene is not searched.
void c_ED_SectorChanges::Update() {
  if (centres.empty()) return;
  const u32 count = static_cast<u32>(centres.size());
  COM_SPO_UpdateSectorItemsDependences(ED_ent_list.root_nod, centres.data(), radii.data(), count);
  COM_SPO_UpdatePortalDependances(ED_ent_list.root_nod, centres.data(), radii.data(), count);
  centres.clear();
  radii.clear();
}

void ED_ENT_CommandAll(const std::vector<s_ED_SelItem>& entries, u32 command, const s_ED_Turn& values) {
  c_ED_SectorChanges sectors;
  for (const s_ED_SelItem& entry : entries) {
    s_ED_Turn copy = values;
    // Collected before and after the command, because the sectors both at the old and at the new
    // place have to be updated.
    sectors.Collect(entry.Root());
    ED_ent_list.Get(entry.entity)
        ->Command(command, entry.nod, HasPivot(command) ? static_cast<void*>(&copy) : &copy.turn);
    sectors.Collect(entry.Root());
  }
  sectors.Update();
}

void c_ED_Selection::SelRotateBy(c_Vector3 angles) { CommandSelection(EC_ROTATE_BY, {{}, angles}); }
void c_ED_Selection::SelChangeWorldRot(c_Vector3 angles) { CommandSelection(EC_WORLD_ROT, {{}, angles}); }
void c_ED_Selection::SelChangeLocalRot(c_Vector3 angles) { CommandSelection(EC_LOCAL_ROT, {{}, angles}); }
void c_ED_Selection::SelRotateAround(const s_ED_Turn& turn) { CommandSelection(EC_ROTATE_AROUND, turn); }
void c_ED_Selection::SelRotateAroundLocal(const s_ED_Turn& turn) { CommandSelection(EC_ROTATE_AROUND_LOCAL, turn); }
void c_ED_Selection::SelMultScale(c_Vector3 factors) { CommandSelection(EC_MULT_SCALE, {{}, factors}); }

void c_ED_Selection::SelMoveBy(c_Vector3 offset) {
  CommandSelection(EC_MOVE_BY, {{}, offset});
  ED_WIN_FollowScene();
}

// ---- parents ----

static void UpdateBoundsOf(const s_NOD* nod) {
  const i32 index = ED_GetEntityIndexOfNod(nod);
  if (c_ED_entity* entity = index > 0 ? ED_ent_list.Get(static_cast<u32>(index)) : nullptr) entity->UpdateBounds();
}

void c_ED_Selection::SetParentOfSelected(i32 index) {
  // A negative index stands for the root of the scene.
  s_NOD* parent = index < 0 ? ED_ent_list.root_nod : ED_ent_list.GetNod(static_cast<u32>(index));
  if (!parent || (index >= 0 && !ED_NOD_MayEdit(parent)) || ED_GetNodeKindMask(parent) & (KM_AIA_VERTEX | KM_AIA_POLY))
    return;
  for (const s_ED_SelItem& entry : selection) {
    s_NOD* root = entry.Root();
    if (entry.nod || !ED_NOD_MayEdit(root) || ED_GetNodeKindMask(root) & KM_AIA_VERTEX) continue;
    const s_NOD* before = root->parent;
    ED_ent_list.Get(entry.entity)->Command(EC_SET_PARENT, nullptr, parent);
    // Link refuses without a word, so only a changed parent shows that something has happened.
    if (root->parent == before) continue;
    UpdateBoundsOf(before);
    ED_scene.MarkChanged();
  }
  UpdateBoundsOf(parent);
  marked_weight = 1;
}

void c_ED_ent_list::UnparentChildrenOf(s_NOD* nod) {
  // Goes through a copy, because Link changes the list of children. Nodes that are no entities are
  // searched further down; an entity found keeps its own children.
  for (s_NOD* child : std::vector(nod->children))
    child->flags& NF_ENTITY ? Link(child, root_nod) : UnparentChildrenOf(child);
}
