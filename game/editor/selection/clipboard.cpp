#include "game/editor/selection/clipboard.h"

#include <algorithm>
#include <utility>

#include "engine/core/messages.h"
#include "game/editor/selection/entity_commands.h"
#include "game/editor/selection/journal.h"
#include "game/editor/selection/selection.h"
#include "game/editor/selection/selection_file.h"
#include "game/editor/selection/selection_properties.h"
#include "game/editor/view/grid.h"
#include "game/scene/entity_list.h"
#include "game/scene/scene_queries.h"

static s_ED_Parcel clipboard;

// The middle of the selection at the height where it touches the ground.
static c_Vector3 Foot() {
  c_Vector3 foot = ED_SEL_GetPivot();
  for (const s_ED_SelItem& entry : ED_selection.entries) {
    const c_ED_entity& entity = *ED_ent_list.Get(entry.entity);
    if (entity.nod->kind != NK_MODEL || !entity.bounds) continue;
    c_Vector3 corners[8];
    ED_ENT_GetBoxCorners(entity.bounds.get(), entity.nod, corners);
    for (const c_Vector3& corner : corners) foot.z = std::min(foot.z, corner.z);
  }
  return foot;
}

// In the next scene there is nothing to hang on.
static void Loosen(s_ED_Parcel::s_Entity* entity) {
  if (!std::exchange(entity->parent, {}).entity) return;
  c_ED_entity& original = *ED_ent_list.Get(entity->index);
  s_NOD* const parent = original.nod->parent;
  original.Command(EC_SET_PARENT, nullptr, ED_ent_list.root_nod);
  const s_ED_Stand before = std::exchange(entity->stand, ED_NOD_GetStand(original.nod));
  original.Command(EC_SET_PARENT, nullptr, parent);
  ED_NOD_SetStand(original.nod, before);
}

void ED_Copy() {
  std::vector<u32> entities;
  for (const s_ED_SelItem& entry : ED_selection.entries)
    if (!entry.nod) entities.push_back(entry.entity);
  s_ED_Parcel parcel = ED_PARCEL_Pack(entities);
  if (parcel.entities.empty()) return OSI_Set("Select what shall be copied");
  for (s_ED_Parcel::s_Entity& entity : parcel.entities) {
    entity.below.clear();  // these stay with the original
    if (!std::ranges::count(entities, entity.parent.entity)) Loosen(&entity);
  }
  clipboard = std::move(parcel);
  OSI_Set("Copied: %d", static_cast<int>(clipboard.entities.size()));
}

void ED_Cut() {
  ED_Copy();
  ED_selection.DeleteSelected();
}

void ED_Paste() {
  const std::vector<u32> made = ED_PARCEL_Unpack(clipboard);
  if (made.empty()) return OSI_Set("Nothing was copied yet");
  ED_ENT_RecordMade(made);
  {
    const c_ED_SelectingMany many;
    ED_selection.DeselectAll();
    for (const u32 index : made) ED_selection.Select({index, nullptr});
  }
  const s_ED_View view = ED_GetView();
  const float x = view.width / 2 + view.cursor.x, y = view.height / 2 - view.cursor.y;
  const bool in_view = x >= 0 && y >= 0 && x < view.width && y < view.height;
  c_Vector3 point;
  if (!in_view || !ED_selection.PickScreenPoint(x, y, &point, nullptr, PICK_UNSELECTED)) return;
  const s_ED_Unrecorded unrecorded;
  ED_selection.SelMoveBy(point - Foot());
}
