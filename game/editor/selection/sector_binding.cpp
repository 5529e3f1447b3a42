/*
 * Links objects with the sectors whose boxes they overlap. A c_ED_SectorList is filled first, with
 * the world box of each sector measured once, and then the binding functions walk a subtree and
 * test each suitable object against that list. Sectors without a mesh are asked through the
 * engine, by the object's centre.
 */
#include "game/editor/selection/sector_binding.h"

#include <algorithm>

#include "engine/render/i3d_driver.h"
#include "engine/render/sectors.h"
#include "game/editor/selection/journal.h"
#include "game/editor/selection/selection_properties.h"
#include "game/scene/entity_list.h"
#include "game/scene/placements.h"
#include "game/scene/scene_queries.h"

// Boxes that merely touch count as overlapping.
static bool Overlap(const s_bound& a, const s_bound& b) {
  return a.max_x >= b.min_x && a.min_x <= b.max_x && a.max_y >= b.min_y && a.min_y <= b.max_y && a.max_z >= b.min_z &&
         a.min_z <= b.max_z;
}

// Null and repeated sectors are ignored. The box is grown from the mesh's vertices in world space,
// so it is a snapshot: a sector moved later needs a new list.
void c_ED_SectorList::Add(c_SPO_Sector* sector) {
  if (!sector || std::ranges::count(items, sector, &s_ED_SectorBox::sector)) return;
  const s_NOD* nod = COM_SPO_GetSPOSectorNOD(sector);
  items.push_back({sector, ED_NO_BOX, nod && nod->mesh});
  if (!items.back().has_box) return;
  for (const s_I3D_Item& item : nod->mesh->items)
    for (const c_Vector3& vertex : item.pos) ED_BOX_Grow(&items.back().box, ED_NOD_ToWorld(nod, vertex));
}

void c_ED_SectorList::Collect(const s_NOD* nod) {
  if (nod->kind == NK_SECTOR && nod->data) Add(static_cast<const s_BES_Sector*>(nod->data)->spo);
  for (const s_NOD* child : nod->children)
    if (!(child->flags & NF_ENTITY)) Collect(child);
}

static void ED_BindObjectToSectors(bool clear_first, const c_ED_SectorList& sectors, s_NOD* object) {
  if (clear_first) SPO_LinkObject(object->obj);  // as opening the scene does: a house is seen from outside, too
  s_bound own, box = ED_NO_BOX;
  c_Vector3 corners[8];
  ED_NOD_GetOwnBox(object, &own);
  // The own box is turned into the world by its eight corners and then boxed again, so a rotated
  // object gets a box somewhat larger than itself.
  ED_ENT_GetBoxCorners(&own, object, corners);
  for (const c_Vector3& corner : corners) ED_BOX_Grow(&box, corner);
  const c_Vector3 centre = ED_NOD_ToWorld(object, (object->mesh->min + object->mesh->max) * 0.5f);
  // Links are appended, and the sector that is listed last has to come first.
  for (auto item = sectors.items.rbegin(); item != sectors.items.rend(); item++)
    if (item->has_box ? Overlap(box, item->box) : COM_SPO_FindSectorFromPoint(&centre) == item->sector)
      ED_NOD_LinkSectorAlone(object, item->sector);
}

void ED_BindSubtreeToSectors(s_NOD* nod, bool clear_first, const c_ED_SectorList& sectors) {
  // A background node ends the walk for everything below it, while an object that merely fails the
  // next test still has its children visited.
  if (nod->flags & NF_BACKGROUND) return;
  if (nod->kind == NK_OBJECT && nod->obj && nod->mesh && !(nod->flags & NF_NO_SECTORS) &&
      nod->obj->kind != I3D_OBJ_MEMBER)
    ED_BindObjectToSectors(clear_first, sectors, nod);
  for (s_NOD* child : nod->children) ED_BindSubtreeToSectors(child, clear_first, sectors);
}

void ED_BindAllToSectors(bool clear_first, const c_ED_SectorList& sectors) {
  ED_BindSubtreeToSectors(ED_ent_list.root_nod, clear_first, sectors);
}

void GAM_ED_BindSelectionToGraphicsSectors() {
  for (const s_ED_SelItem& entry : ED_selection.entries) {
    // With an empty list only the relinking by SPO_LinkObject takes place, and no sector is added.
    ED_BindSubtreeToSectors(entry.Node(), true, {});
    ED_scene.MarkChanged();
  }
}
