#include "game/editor/selection/clipboard.h"

#include <algorithm>
#include <map>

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
// Of those that hang on something that was not copied: where each stands in the world.
static std::map<size_t, s_ED_Stand> hanging;

// The middle of the selection at the height where it touches the ground.
static c_Vector3 Foot() {
  c_Vector3 foot = ED_SEL_GetPivot();
  for (const s_ED_SelItem& entry : ED_selection.entries) {
    const c_ED_entity& entity = *ED_ent_list.Get(entry.entity);
    if (entity.nod->kind != NK_MODEL || !entity.bounds || entity.bounds->min_x > entity.bounds->max_x) continue;
    c_Vector3 corners[8];
    ED_ENT_GetBoxCorners(entity.bounds.get(), entity.nod, corners);
    for (const c_Vector3& corner : corners) foot.z = std::min(foot.z, corner.z);
  }
  return foot;
}

// Where it stands in the world, for a scene without the thing that it hangs on.
static s_ED_Stand StandAlone(u32 index) {
  const s_ED_Unrecorded unrecorded;
  c_ED_entity& original = *ED_ent_list.Get(index);
  s_NOD* const parent = original.nod->parent;
  const s_ED_Stand before = ED_NOD_GetStand(original.nod);
  original.Command(EC_SET_PARENT, nullptr, ED_ent_list.root_nod);
  const s_ED_Stand alone = ED_NOD_GetStand(original.nod);
  original.Command(EC_SET_PARENT, nullptr, parent);
  ED_NOD_SetStand(original.nod, before);
  return alone;
}

void ED_ForgetHolder(u32 number) {
  std::erase_if(hanging, [number](const auto& one) {
    s_ED_Parcel::s_Entity& entity = clipboard.entities[one.first];
    if (number && entity.parent.entity != number) return false;
    entity.parent = {}, entity.stand = one.second;
    return true;
  });
}

void ED_Copy() {
  std::vector<u32> entities;
  for (const s_ED_SelItem& entry : ED_selection.entries)
    if (!entry.nod) entities.push_back(entry.entity);
  s_ED_Parcel parcel = ED_PARCEL_Pack(entities);
  if (parcel.entities.empty()) return OSI_Set("Select what shall be copied");
  hanging.clear();
  for (size_t i = 0; i < parcel.entities.size(); i++) {
    s_ED_Parcel::s_Entity& entity = parcel.entities[i];
    entity.below.clear();  // these stay with the original
    if (entity.parent.entity && !std::ranges::count(entities, entity.parent.entity))
      hanging[i] = StandAlone(entity.index);
  }
  clipboard = std::move(parcel);
  OSI_Set("Copied: %d", static_cast<int>(clipboard.entities.size()));
}

void ED_Cut() {
  ED_Copy();
  ED_selection.DeleteSelected();
}

void ED_Paste() {
  for (const s_ED_Parcel::s_Entity& entity : clipboard.entities)
    if (entity.parent.entity && !ED_ent_list.GetNod(entity.parent.entity)) ED_ForgetHolder(entity.parent.entity);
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
