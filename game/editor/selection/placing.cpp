// The commands that change where the selection stands, and their records.
#include "game/editor/panel/panel.h"
#include "game/editor/selection/entity_commands.h"
#include "game/editor/selection/journal.h"
#include "game/editor/selection/selection.h"
#include "game/editor/settings.h"
#include "game/scene/entity_list.h"
#include "game/scene/nodes.h"

// Turns a placing command into a journal record. The table is indexed by the distance from
// EC_ROTATE_X, so its ten entries must keep the order of the commands, and no command below
// EC_ROTATE_X may come in, as the unsigned difference would wrap.
void ED_ENT_RecordCommand(u32 index, const s_NOD* sub, u32 command, const s_ED_Turn& values) {
  static constexpr u32 TYPES[] = {
      JT_ROTATE, JT_ROTATE,  JT_ROTATE,   JT_ROTATE, JT_SET_ROT, JT_ROTATE_AROUND, JT_ROTATE_AROUND_LOCAL,
      JT_MOVE,   JT_SET_POS, JT_SET_SCALE};  // of the commands from EC_ROTATE_X on
  // While the journal replays, the change is already one of its own records; adding it again would
  // make undoing grow the journal.
  if (ED_ReplayDepth) return;
  if (command > EC_MULT_SCALE) return ED_scene.MarkChanged();
  const u32 type = command == EC_MULT_SCALE ? JT_MULT_SCALE : TYPES[command - EC_ROTATE_X];
  // The record type for a part has to follow directly after the one for the whole entity, since it
  // is reached by adding 1. Id 0 names the whole entity.
  ED_scene.Add({sub ? type + 1 : type, values.turn, values.pivot, {index, sub ? sub->id : 0}});
}

void ED_ENT_CommandAll(const std::vector<s_ED_SelItem>& entries, u32 command, const s_ED_Turn& values) {
  c_ED_SectorChanges sectors;
  for (const s_ED_SelItem& entry : entries) {
    // Rooms are collected before and after the placing, because an entity can leave one room and
    // enter another, and both need the update that follows once at the end.
    sectors.Collect(entry.Root());
    ED_ent_list.Get(entry.entity)->PlaceBy(command, entry.nod, values);
    sectors.Collect(entry.Root());
  }
  sectors.Update();
}

// The drops really deselect entries, whereas ED_SEL_GetMovable only leaves some out of its copy.
static void CommandSelection(u32 command, const s_ED_Turn& values) {
  ED_SEL_DropUnplaceable();
  if (command == EC_MULT_SCALE) ED_SEL_DropVariantEntries();
  ED_ENT_CommandAll(ED_SEL_GetMovable(), command, values);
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
  // A negative index means the scene itself, which needs no permission to edit.
  s_NOD* parent = index < 0 ? ED_ent_list.root_nod : ED_ent_list.GetNod(static_cast<u32>(index));
  if (!parent || (index >= 0 && !ED_NOD_MayEdit(parent)) || ED_GetNodeKindMask(parent) & (KM_AIA_VERTEX | KM_AIA_POLY))
    return;
  bool any = false;
  for (const s_ED_SelItem& entry : entries) {
    s_NOD* root = entry.Root();
    if (entry.nod || !ED_NOD_MayEdit(root) || ED_GetNodeKindMask(root) & KM_AIA_VERTEX) continue;
    const s_NOD* before = root->parent;
    ED_ent_list.Get(entry.entity)->Command(EC_SET_PARENT, nullptr, parent);
    // The command may leave the parent as it was, so success is read from the node. Only then do
    // the old parent's bounds need work; the new parent's follow once after the loop.
    if (root->parent == before) continue;
    UpdateBoundsOf(before);
    any = true;
  }
  if (any) {
    UpdateBoundsOf(parent);
    ED_scene.MarkChanged();
  }
  marked_weight = 1;
}
