// How entities and sectors know of each other.
#include "engine/physics/bodies.h"
#include "engine/render/i3d_driver.h"
#include "engine/render/sectors.h"
#include "engine/scene/node.h"
#include "engine/scene/node_geometry.h"
#include "game/core/forget.h"
#include "game/scene/entity_list.h"

c_ED_SecLinkStore ED_sec_link_store;

// Both lists grow in step, so one index means the same sector in each. The count returned is the
// whole length of the lists, including whatever the caller had in them before. A sector without a
// bounding sphere is left out, but its children are still visited.
u32 ED_NOD_CollectSectorSpheres(s_NOD* nod, std::vector<c_Vector3>* centres, std::vector<float>* radii) {
  c_Vector3 centre;
  float radius = 0;
  if (nod->kind == NK_SECTOR && COM_SPO_GetSectorBoundingSphere(nod, &centre, &radius)) {
    centres->push_back(centre);
    radii->push_back(radius);
  }
  for (s_NOD* child : nod->children) ED_NOD_CollectSectorSpheres(child, centres, radii);
  return static_cast<u32>(centres->size());
}

// The spheres come from this subtree, while the update runs from the scene's root node. A subtree
// without sector spheres costs no update at all.
void ED_UpdateSectorItemsOfNod(s_NOD* nod) {
  std::vector<c_Vector3> centres;
  std::vector<float> radii;
  if (const u32 n = ED_NOD_CollectSectorSpheres(nod, &centres, &radii))
    COM_SPO_UpdateSectorItemsDependences(ED_ent_list.root_nod, centres.data(), radii.data(), n);
}

// ---- links of objects ----

static s_I3D_obj_seclink** FindLink(s_I3D_obj_seclink** link, const c_SPO_Sector* sector) {
  while (*link && (*link)->sector != sector) link = &(*link)->next;
  // The address of the pointer that leads to the match, or of the null at the list's end. Callers
  // can therefore cut out or append through it without treating the head of the list apart.
  return link;
}

static void AddLink(s_I3D_obj_seclink** list, c_SPO_Sector* sector) {
  s_I3D_obj_seclink** end = FindLink(list, sector);
  // A sector that is in the list already gets no second link, so one removal is enough to undo it.
  if (*end) return;
  *end = COM_Alloc_seclistlink();
  (*end)->sector = sector;
}

// The link is held on both sides, in the object's list and among the sector's items; UnlinkObject
// has to undo both.
static void LinkObject(I3D_obj* obj, c_SPO_Sector* sector) {
  AddLink(&obj->sectors, sector);
  COM_SPO_InsertItem(sector, obj);
}

static void UnlinkObject(I3D_obj* obj, c_SPO_Sector* sector) {
  s_I3D_obj_seclink** link = FindLink(&obj->sectors, sector);
  if (s_I3D_obj_seclink* gone = *link) {
    *link = gone->next;
    COM_Free_seclistlink(gone);
  }
  COM_SPO_RemoveItem(sector, obj);
}

// Lights keep their sectors through the driver, which is told of the change before it is made,
// here and when unlinking. Without a driver nothing happens to them.
void ED_NOD_LinkSectorAlone(s_NOD* nod, c_SPO_Sector* sector) {
  if (nod->kind == NK_OBJECT && nod->obj) LinkObject(nod->obj, sector);
  if (nod->kind != NK_LIGHT || !nod->data || !I3D_driver) return;
  auto* light = static_cast<s_lig_light*>(nod->data);
  I3D_driver->LightSectorsChanged(light);
  I3D_driver->AddLightSector(light, sector);
}

void ED_NOD_LinkSector(s_NOD* nod, c_SPO_Sector* sector) {
  ED_NOD_LinkSectorAlone(nod, sector);
  for (s_NOD* child : nod->children) ED_NOD_LinkSector(child, sector);
}

void ED_NOD_UnlinkSector(s_NOD* nod, c_SPO_Sector* sector) {
  if (nod->kind == NK_OBJECT && nod->obj) UnlinkObject(nod->obj, sector);
  if (nod->kind == NK_LIGHT && nod->data && I3D_driver) {
    auto* light = static_cast<s_lig_light*>(nod->data);
    I3D_driver->LightSectorsChanged(light);
    I3D_driver->RemoveLightSector(light, sector);
  }
  for (s_NOD* child : nod->children) ED_NOD_UnlinkSector(child, sector);
}

// Marks are added and none is cleared, so one mask can gather several nodes. With a size of 4,
// texture 7 is passed over. Children that are entities themselves are left out, but the node that
// the call starts with is not tested for that.
void ED_NOD_MarkMaterialSlots(s_NOD* nod, u8* mask, u32 size, bool recurse) {
  if (nod->kind == NK_OBJECT && nod->obj) {
    s_I3D_Item* items = nullptr;
    const u32 n = nod->obj->Items(&items);
    for (u32 i = 0; i < n; i++)
      if (items[i].mat)
        for (u32 tex : items[i].mat->tex)
          if (tex < size) mask[tex] = 1;
  }
  if (!recurse) return;
  for (s_NOD* child : nod->children)
    if (!(child->flags & NF_ENTITY)) ED_NOD_MarkMaterialSlots(child, mask, size, recurse);
}

// ---- links of nodes that something else stands in for ----

static std::vector<c_SPO_Sector*> TakeLinks(I3D_obj* obj, s_I3D_obj_seclink** list) {
  std::vector<c_SPO_Sector*> sectors;
  while (s_I3D_obj_seclink* link = *list) {
    *list = link->next;
    sectors.push_back(link->sector);
    COM_SPO_RemoveItem(link->sector, obj);
    COM_Free_seclistlink(link);
  }
  return sectors;
}

// The pointer leads into the vector and holds until an entry is added or erased.
c_ED_SecLinkStore::s_Entry* c_ED_SecLinkStore::Find(const s_NOD* nod) {
  for (s_Entry& entry : entries)
    if (entry.nod == nod) return &entry;
  return nullptr;
}

// Leaves the object without links and walker. A second call for the same node is refused, as it
// would record the emptied lists in place of the real ones.
bool c_ED_SecLinkStore::Save(s_NOD* nod) {
  if (!nod->obj || Find(nod)) return false;
  // Entries are found by the node's address, so one that outlived its node could be taken for that
  // of a new node at the same place.
  GM_OnForget([](e_GM_Gone kind, const void* gone) {
    if (kind == e_GM_Gone::node) ED_sec_link_store.Forget(static_cast<const s_NOD*>(gone));
  });
  I3D_obj* obj = nod->obj;
  // The order counts here: lgt_b comes before lgt_a. Of the walker just its presence is noted,
  // since Apply asks for a new one.
  s_Entry entry{nod, obj->lgt_b, obj->lgt_a, obj->lgt_c, obj->lgt_d, {}, {}, obj->walker != nullptr};
  entry.sectors = TakeLinks(obj, &obj->sectors);
  entry.pending = TakeLinks(obj, &obj->pending_sectors);
  obj->walker = nullptr;
  entries.push_back(std::move(entry));
  return true;
}

void c_ED_SecLinkStore::Apply(const s_Entry& entry, s_NOD* nod) {
  I3D_obj* obj = nod->obj;
  if (!obj) return;
  // Old links go first, so that the node ends up with the saved sectors and no others.
  TakeLinks(obj, &obj->sectors);
  TakeLinks(obj, &obj->pending_sectors);
  obj->lgt_b = entry.ambient;
  obj->lgt_a = entry.directional;
  obj->lgt_c = entry.word_c;
  obj->lgt_d = entry.word_d;
  for (c_SPO_Sector* sector : entry.sectors) LinkObject(obj, sector);
  for (c_SPO_Sector* sector : entry.pending) AddLink(&obj->pending_sectors, sector);
  // Walkers belong to bodies. A version that does not move stays in the sectors that it touches.
  if (!entry.walks) return;
  obj->walker = COM_Tesmor_GetObjectSPOWalker(nod);
  if (!obj->walker) SPO_LinkObject(obj);
}

// The entry stays, so several nodes can be given the same links. True says that there was an
// entry, even if the target has no object to take it.
bool c_ED_SecLinkStore::CopyTo(s_NOD* from, s_NOD* to) {
  const s_Entry* entry = Find(from);
  if (entry) Apply(*entry, to);
  return entry != nullptr;
}

bool c_ED_SecLinkStore::Restore(s_NOD* nod) {
  s_Entry* entry = Find(nod);
  if (!entry) return false;
  Apply(*entry, nod);
  // Comes after Apply, which still reads the entry through a reference into this vector.
  entries.erase(entries.begin() + (entry - entries.data()));
  return true;
}

// A sector's node has to leave the other entries too, or Apply would link objects to a sector that
// is gone. The node's data is read here, so it must still exist at the time of the call.
void c_ED_SecLinkStore::Forget(const s_NOD* nod) {
  std::erase_if(entries, [nod](const s_Entry& entry) { return entry.nod == nod; });
  if (nod->kind != NK_SECTOR || !nod->data) return;
  const c_SPO_Sector* gone = static_cast<const s_BES_Sector*>(nod->data)->spo;
  for (s_Entry& entry : entries) {
    std::erase(entry.sectors, gone);
    std::erase(entry.pending, gone);
  }
}
