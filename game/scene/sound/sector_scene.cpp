// The rooms, openings and obstacles of a level's sound, collected from its marker objects.
#include "base/format.h"
#include "engine/core/messages.h"
#include "engine/files/ini.h"
#include "engine/render/i3d_driver.h"
#include "engine/scene/node.h"
#include "engine/scene/search.h"
#include "engine/sound/sectors.h"
#include "game/scene/entity_list.h"
#include "game/scene/scenes.h"
#include "game/scene/sound/sector_sounds.h"
#include "game/scene/sound/sound_presets.h"
#include "game/scene/special_objects.h"

namespace {

// A node without a position leaves the point as it is. Passing a zero point gives the node's own
// origin.
c_Vector3 ToWorld(const s_NOD* nod, const c_Vector3& p) {
  c_Vector3 out = p;
  if (nod->pos) nod->pos->LocalToWorld(&out, p);
  return out;
}

template <class F>
void ForEachSpecial(F f) {
  // Starts at 1, so entity 0 is not visited. Only the entities' own nodes are looked at, not their
  // children.
  for (u32 i = 1; i < ED_ent_list.ent.size(); i++)
    if (s_NOD* nod = ED_ent_list.GetNod(i); nod && nod->special) f(nod, *nod->special);
}

// The array is taken by reference so that sizeof gives its 64 bytes; for a plain pointer it would
// give the pointer's size.
void SetName(char (&out)[64], const s_NOD* nod) { FMT_8(out, sizeof out, "%s", nod->dev_name); }

void AddPoint(s_ISNDSEC_scene* scene, u32 sector, const c_Vector3& at) {
  s_ISNDSEC_Collider collider;
  collider.owner = sector;
  collider.count = 1;
  collider.pt[0] = at;
  COM_ISNDSEC_insert_collider(scene, &collider);
}

// The opening's face: two triangles of the marker's first child.
bool GetFace(const s_NOD* portal, c_Vector3 corner[6]) {
  const s_NOD* face = portal->children.empty() ? nullptr : portal->children.front();
  if (!face || !face->mesh || face->mesh->items.empty()) return false;
  const s_I3D_Item& item = face->mesh->items.front();
  // Two triangles need six indices; further ones are ignored.
  if (item.idx.size() < 6) return false;
  for (u32 i = 0; i < 6; i++) {
    // On this way out some corners may be written already, so the caller must not use them after
    // false.
    if (item.idx[i] >= item.pos.size()) return false;
    // The mesh belongs to the child, so its positions go through the child's transform and not
    // through the portal's.
    corner[i] = ToWorld(face, item.pos[item.idx[i]]);
  }
  return true;
}

// The twin must exist and its parent must be a sound sector; each failure has its own message.
bool HasOtherHalf(const s_NOD* portal, const s_NOD* sector) {
  const s_NOD* twin = ED_SNDSEC_FindTwinPortal(portal);
  if (twin && ED_SpecialObj_GetOwn(twin->parent, ED_SOT_SOUND_SECTOR)) return true;
  COM_message(twin ? "SNDSEC ERROR: Portal '%s' of sector '%s' has doubler, which is not linked to any sector."
                   : "SNDSEC ERROR: Portal '%s' of sector '%s' has no doubler.",
              portal->dev_name, sector->dev_name);
  return false;
}

void AddPortal(s_ISNDSEC_scene* scene, u32 sector, const s_NOD* nod) {
  const s_ED_SoundPortalData& data = nod->special->portal;
  s_ISNDSEC_Portal portal;
  portal.sector = sector;
  portal.radius = data.sound_radius;
  // Damping is in percent and turned into the share that passes: 30 gives (100 - 30) * 0.01 = 0.7,
  // and 100 gives 0.
  portal.open_pass = static_cast<float>(100 - data.open_damping) * 0.01f;
  portal.close_pass = static_cast<float>(100 - data.close_damping) * 0.01f;
  portal.damp_radius = data.damping_radius;
  portal.centre = ToWorld(nod, {});
  // The difference of two transformed points leaves the position out and keeps turning and scale.
  // A marker scaled by 4 along x and 2 along z gets half vectors of length 2 and 1, and the size
  // below becomes 2 * 2 * 1 = 4.
  portal.half[0] = (ToWorld(nod, {1, 0, 0}) - portal.centre) * 0.5f;
  portal.half[1] = (ToWorld(nod, {0, 0, 1}) - portal.centre) * 0.5f;
  portal.size = 2 * portal.half[0].Cross(portal.half[1]).Length();
  SetName(portal.name, nod);
  // Inserted before its face, because the face's collider needs the portal's number.
  const u32 number = COM_ISNDSEC_insert_portal(scene, &portal);

  s_ISNDSEC_Collider face{1, number, 6, {}};
  // Without a usable face the portal itself stays in the scene, but gets neither its collider nor
  // the extra point.
  if (!GetFace(nod, face.pt)) return;
  c_Vector3 normal = (face.pt[1] - face.pt[0]).Cross(face.pt[2] - face.pt[0]);
  normal.Normalize();
  // The sector's point lies just off the face, against the normal. The winding of the first
  // triangle thus decides on which side it ends up.
  AddPoint(scene, sector, portal.centre - normal * 0.01f);
  COM_ISNDSEC_insert_collider(scene, &face);
}

void AddOccluder(s_ISNDSEC_scene* scene, u32 sector, const s_NOD* nod) {
  s_ISNDSEC_Occluder box;
  box.centre = ToWorld(nod, {});
  for (int i = 0; i < 3; i++) {
    c_Vector3 unit;
    unit[i] = 1;
    box.axis[i] = ToWorld(nod, unit) - box.centre;
    // Measured before the axis is normalized, as its length is 1 afterwards. A marker scaled by 3
    // along x gives an axis of length 1 and a len of 3.
    box.len[i] = box.axis[i].Length();
    box.axis[i].Normalize();
  }
  box.value = nod->special->occluder_value;
  box.factor = nod->special->occluder_factor;
  COM_ISNDSEC_insert_sector_occluder(scene, sector, &box);
}

void AddIncluder(s_ISNDSEC_scene* scene, u32 sector, s_NOD* nod) {
  // A node whose name begins with "sphere" gives the shape; failing that the marker does so
  // itself.
  const s_NOD* shape = BES_FindNodNameBegin(nod, "sphere", 6, false);
  if (!shape) shape = nod;
  s_sphere sphere{ToWorld(shape, {}), 0};
  // The x axis alone sets the radius: a shape scaled by 2, 5 and 5 gives 2.
  sphere.radius = (ToWorld(shape, {1, 0, 0}) - sphere.center).Length();
  COM_ISNDSEC_insert_sector_includer(scene, sector, &sphere);
}

// The number returned is what portals, points, occluders and includers are attached to, so the
// sector has to be inserted before its children are handled.
u32 AddSector(s_ISNDSEC_scene* scene, const s_NOD* nod) {
  const s_ED_SoundSectorData& data = nod->special->sector;
  s_ISNDSEC_Sector sector;
  sector.env = static_cast<u32>(data.eax_id);
  sector.loop = static_cast<u32>(data.loop_id);
  sector.calm = static_cast<u32>(data.calm_preset);
  sector.normal = static_cast<u32>(data.normal_preset);
  sector.alarm = static_cast<u32>(data.alarm_preset);
  sector.inside = data.inside;
  sector.pos = ToWorld(nod, {});
  SetName(sector.name, nod);
  const u32 number = COM_ISNDSEC_insert_sector(scene, &sector, data.sector_switch != 0);
  AddPoint(scene, number, sector.pos);
  return number;
}

}  // namespace

bool GAM_SNDSEC_CheckWorldSectorsCount() {
  const s_NOD *first = nullptr, *second = nullptr;
  ForEachSpecial([&](const s_NOD* nod, const s_ED_SpecialObjData& data) {
    // The first world sector found fills first and the next fills second; from then on the test on
    // second keeps further ones out, as the message names just two.
    if (data.type == ED_SOT_SOUND_SECTOR && data.sector.sector_switch && !second) (first ? second : first) = nod;
  });
  if (!second) return true;
  COM_message(
      "GAM_SNDSEC_CheckWorldSectorsCount()\nERROR: Sound sectored scene has more then one world sector:\nws_1: "
      "%s\nws_2: %s",
      first->dev_name, second->dev_name);
  return false;
}

bool GAM_SNDSEC_CheckUnlinkedCount() {
  u32 unlinked = 0;
  ForEachSpecial([&](const s_NOD* nod, const s_ED_SpecialObjData& data) {
    // Relies on the enum's order: the types that belong in a sector must lie together from portal
    // to includer.
    if (data.type < ED_SOT_SOUND_PORTAL || data.type > ED_SOT_SOUND_INCLUDER) return;
    unlinked += !ED_SpecialObj_GetOwn(nod->parent, ED_SOT_SOUND_SECTOR);
  });
  if (!unlinked) return true;
  COM_message("GAM_SNDSEC_CheckUnlinkedCount()\nERROR: Sound scene has %d unlinked entities.", unlinked);
  return false;
}

int GAM_SNDSEC_BuildScene(s_ISNDSEC_scene* scene) {
  // Both checks merely report here. Their results are dropped and the scene is built all the same.
  GAM_SNDSEC_CheckWorldSectorsCount();
  GAM_SNDSEC_CheckUnlinkedCount();
  int result = 1;
  ForEachSpecial([&](s_NOD* nod, const s_ED_SpecialObjData& data) {
    if (data.type != ED_SOT_SOUND_SECTOR) return;
    const u32 sector = AddSector(scene, nod);
    // Only direct children are taken, so a marker that hangs deeper or in no sector adds nothing
    // to the scene.
    for (s_NOD* child : nod->children) {
      if (!child->special) continue;
      switch (child->special->type) {
        case ED_SOT_SOUND_PORTAL:
          // A missing half makes the result 0, but the portal is still added and the remaining
          // sectors are still built.
          if (!HasOtherHalf(child, nod)) result = 0;
          AddPortal(scene, sector, child);
          break;
        case ED_SOT_SOUND_DUMMY:
          AddPoint(scene, sector, ToWorld(child, {}));
          break;
        case ED_SOT_SOUND_OCCLUDER:
          AddOccluder(scene, sector, child);
          break;
        case ED_SOT_SOUND_INCLUDER:
          AddIncluder(scene, sector, child);
          break;
        default:
          break;
      }
    }
  });
  return result;
}

// ---- presets ----

void GAM_ED_ReloadSndsecPresets() {
  ForEachSpecial([](s_NOD*, s_ED_SpecialObjData& data) {
    if (data.type == ED_SOT_SOUND_PORTAL) ED_SNDSEC_ReadPreset(&data.portal);
    // Includers keep their preset in the sector data, so both types share one reader.
    if (data.type == ED_SOT_SOUND_SECTOR || data.type == ED_SOT_SOUND_INCLUDER)
      ED_SNDSEC_ReadPreset(&data.sector, false);
  });
}

// Dummies and occluders are passed over.
void GAM_ED_UpdatePresetsOfSndSecScene() {
  ForEachSpecial([](s_NOD* nod, const s_ED_SpecialObjData& data) {
    if (data.type == ED_SOT_SOUND_SECTOR) ED_SNDSEC_ApplySectorPreset(nod);
    if (data.type == ED_SOT_SOUND_PORTAL) ED_SNDSEC_ApplyPortalPreset(nod);
    if (data.type == ED_SOT_SOUND_INCLUDER) ED_SNDSEC_ApplyIncluderPreset(nod);
  });
}

void GAM_ED_SetAllPortalModifiesOfSndSecScene() {
  ForEachSpecial([](s_NOD* nod, const s_ED_SpecialObjData& data) {
    if (data.type == ED_SOT_SOUND_PORTAL) ED_SNDSEC_SetPortalModifies(nod);
  });
}
