/*
 * Gives scene nodes the record their kind needs and sets up what hangs on it: event list entries,
 * waypoints, light extensions and the objects behind `spo`. Each switch picks the record's type by
 * `kind`, which must therefore stay the same from creation to release. For a new node the `spo`
 * objects need a later call, while a copy gets them at once. NOD_RemapData comes after
 * NOD_CopyData, as a copied record still names the source's nodes.
 */
#include "engine/scene/kind_data.h"

#include "engine/physics/shapes.h"
#include "engine/render/lighting.h"
#include "engine/render/sectors.h"
#include "engine/scene/node.h"
#include "engine/scene/scene_events.h"
#include "engine/scene/waypoints.h"

template <class T>
static T* Data(const s_NOD* nod) {
  return static_cast<T*>(nod->data);
}

// Members are copied as they stand, so plain pointers in the new record still lead to what the
// source uses; the callers below replace those that must not be shared. A source without data
// gives null.
template <class T>
static void Copy(s_NOD* copy, const s_NOD* src) {
  copy->data = src->data ? new T(*Data<T>(src)) : nullptr;
}

template <class T>
static void Delete(s_NOD* nod) {
  delete Data<T>(nod);
}

s_lig_light* BES_CreateLight(c_POS* pos, u32 type) {
  auto* light = new s_lig_light;
  light->pos = pos;
  // Only the lowest bit counts: types 1 and 3 give a spot light, 0 and 2 leave the record's
  // defaults.
  if (type & 1) {
    light->flags = LF_SPOT;
    light->cos_phi = 0.7071f;  // 45 and 30 degrees
    light->cos_theta = 0.8660f;
  }
  return light;
}

s_BES_Event* BES_CreateEvent(s_NOD* nod, u32 type) {
  auto* event = new s_BES_Event;
  event->nod = nod;
  if (type) event->type = type;
  COM_EVLIST_Add(event);
  return event;
}

// Does nothing without a record or when `spo` is already set, so a repeated call makes no second
// object.
void BES_NOD_CreateWorldSectorNodData(s_NOD* nod) {
  auto* sector = Data<s_BES_Sector>(nod);
  if (sector && !sector->spo) sector->spo = SPO_SECTOR_Create(nod, sector);
}

void BES_NOD_CreateWorldSectorPortalNodData(s_NOD* nod) {
  auto* portal = Data<s_BES_Portal>(nod);
  if (portal && !portal->spo) portal->spo = SPO_PORTAL_Create(nod, portal);
}

void BES_NOD_CreateWorldSectorOccluderNodData(s_NOD* nod) {
  auto* occluder = Data<s_BES_Occluder>(nod);
  if (occluder && !occluder->spo) occluder->spo = SPO_OCCLUDER_Create(nod);
}

void BES_NOD_SetWorldSectorDefaultUserData(s_NOD* nod) {
  if (!nod || nod->kind != NK_SECTOR || !nod->data || !Data<s_BES_Sector>(nod)->spo) return;
  s_lig_scene_lighting lighting;
  COM_REN_GetSceneLighting(&lighting);
  s_COM_SceneLightFog fog;
  COM_REN_GetSceneLightFog(&fog);

  auto* user = new s_GAM_SectorUserData;
  user->sector = Data<s_BES_Sector>(nod)->spo;
  user->light_on = 1;
  user->dir_on = 1;
  user->fog_on = 1;
  user->colour1 = lighting.colour1;
  user->dir = lighting.dir;
  user->colour2 = lighting.colour2;
  // Red is the highest of the three bytes: 0xFF8000 gives 1, 128 / 255 = 0.502 and 0.
  user->fog_colour = c_Vector3(fog.colour >> 16 & 0xFF, fog.colour >> 8 & 0xFF, fog.colour & 0xFF) * (1 / 255.0f);
  user->fog_start = fog.start;
  user->fog_end = fog.end;
  SPO_SetSectorUserData(user->sector, user);
}

void NOD_CreateData(s_NOD* nod, u32 type) {
  switch (nod->kind) {
    case NK_LIGHT:
      nod->data = BES_CreateLight(nod->pos, type);
      break;
    case NK_EVENT:
      nod->data = BES_CreateEvent(nod, type);
      break;
    case NK_SECTOR:
      nod->data = new s_BES_Sector;
      break;
    case NK_PORTAL:
      nod->data = new s_BES_Portal;
      break;
    case NK_OCCLUDER:
      nod->data = new s_BES_Occluder;
      break;
    case NK_SCRIPT_HELPER:
      nod->data = new s_BES_ScrHelper;
      break;
    case NK_LOD:
      nod->data = new s_BES_LodNod;
      break;
    case NK_ITEM:
      nod->data = new u32(0);
      break;
    case NK_CONSTRAINT:
      nod->data = new s_BES_Constraint;
      break;
    default:
      // Kinds from NK_USER up are left to the hook; others without a case keep `data` as it was.
      if (nod->kind < NK_USER) break;
      BES_Hook(nod, UD_CREATE, nullptr);
      BES_Hook(nod, UD_FILL_CFACES, nullptr);
  }
}

static void CopyLight(s_NOD* copy, const s_NOD* src, bool links) {
  Copy<s_lig_light>(copy, src);
  auto* light = Data<s_lig_light>(copy);
  if (!light) return;
  light->pos = copy->pos;
  light->intern = 0;
  const s_I3D_LightExt& from = LIG_GetExt(Data<s_lig_light>(src));
  if (!from.light) return;
  s_I3D_LightExt* own = LIG_MakeExt(light);
  *own = from;
  // Must follow the assignment, which has just brought over the source's light.
  own->light = light;
  // Without `links` the copy is tied to no sectors: mode 1 with three sectors becomes mode 0 with
  // an empty list.
  if (!links || !own->sector_mode) {
    own->sector_mode = 0;
    own->sectors.clear();
  }
}

static void CopyEvent(s_NOD* copy, const s_NOD* src) {
  Copy<s_BES_Event>(copy, src);
  auto* event = Data<s_BES_Event>(copy);
  if (!event) return;
  event->nod = copy;
  // DeleteEvent has the path freed when `anim` is set, so a shared one would be given back twice.
  event->anim = nullptr;  // loaded again when it plays
  event->playing = 0;
  event->fired = 0;
  COM_EVLIST_Add(event);
}

static void CopyWaypoint(s_NOD* copy, const s_NOD* src) {
  copy->value = WAY_WP_FindFree();
  const c_COM_WP* from = COM_WP_Get(static_cast<u32>(src->value));
  // Creation runs first, so the copy can get a waypoint even when the source's isn't found; flags
  // and radius then stay as created.
  if (!WAY_WP_Create(static_cast<u32>(copy->value), copy) || !from) return;
  COM_WP_SetFlags(static_cast<u32>(copy->value), from->flags);
  COM_WP_SetRadius(static_cast<u32>(copy->value), from->radius);
}

static void CopySector(s_NOD* copy, const s_NOD* src) {
  Copy<s_BES_Sector>(copy, src);
  if (!copy->data) return;
  // The copied `spo` is the source's. Left in place, it would stop the next call from making a new
  // one and be released with both nodes.
  Data<s_BES_Sector>(copy)->spo = nullptr;
  BES_NOD_CreateWorldSectorNodData(copy);
  const s_GAM_SectorUserData* from = SPO_GetSectorUserData(Data<s_BES_Sector>(src)->spo);
  if (!from || !Data<s_BES_Sector>(copy)->spo) return;
  auto* user = new s_GAM_SectorUserData(*from);
  user->sector = Data<s_BES_Sector>(copy)->spo;
  SPO_SetSectorUserData(user->sector, user);
}

static void CopyPortal(s_NOD* copy, const s_NOD* src) {
  Copy<s_BES_Portal>(copy, src);
  if (!copy->data) return;
  Data<s_BES_Portal>(copy)->spo = nullptr;
  // The copy starts without a twin, as the source's twin does not point back at it.
  Data<s_BES_Portal>(copy)->twin = nullptr;
  BES_NOD_CreateWorldSectorPortalNodData(copy);
}

static void CopyOccluder(s_NOD* copy, const s_NOD* src) {
  Copy<s_BES_Occluder>(copy, src);
  if (!copy->data) return;
  Data<s_BES_Occluder>(copy)->spo = nullptr;
  BES_NOD_CreateWorldSectorOccluderNodData(copy);
}

void NOD_CopyData(s_NOD* copy, const s_NOD* src, bool links) {
  switch (src->kind) {
    case NK_LIGHT:
      CopyLight(copy, src, links);
      break;
    case NK_EVENT:
      CopyEvent(copy, src);
      break;
    case NK_WAYPOINT:
      CopyWaypoint(copy, src);
      break;
    case NK_SECTOR:
      CopySector(copy, src);
      break;
    case NK_PORTAL:
      CopyPortal(copy, src);
      break;
    case NK_OCCLUDER:
      CopyOccluder(copy, src);
      break;
    case NK_SCRIPT_HELPER:
      Copy<s_BES_ScrHelper>(copy, src);
      break;
    case NK_LOD:
      Copy<s_BES_LodNod>(copy, src);
      break;
    case NK_ITEM:
      Copy<u32>(copy, src);
      break;
    case NK_CONSTRAINT:
      Copy<s_BES_Constraint>(copy, src);
      break;
    default:
      break;  // the hook copies the game's kinds
  }
}

// The pointers go to `copied` unchecked, so it has to accept whatever the record holds, null
// included.
void NOD_RemapData(s_NOD* copy, s_NOD* (*copied)(s_NOD*)) {
  if (!copy->data) return;
  if (copy->kind == NK_LOD) {
    auto* lod = Data<s_BES_LodNod>(copy);
    lod->current = copied(lod->current);
  } else if (copy->kind == NK_CONSTRAINT) {
    auto* constraint = Data<s_BES_Constraint>(copy);
    constraint->a = copied(constraint->a);
    constraint->b = copied(constraint->b);
  }
}

static void DeleteEvent(s_NOD* nod) {
  auto* event = Data<s_BES_Event>(nod);
  if (!event) return;
  // The event leaves the list before its memory goes, and the hook below is handed the event
  // itself, so it too must run before the delete.
  COM_EVLIST_Remove(event);
  if (event->anim) BES_Hook(nod, UD_FREE_PATH, event);
  delete event;
}

static void DeletePortal(s_NOD* nod) {
  auto* portal = Data<s_BES_Portal>(nod);
  if (!portal) return;
  // A twin that is now joined to another portal keeps that link: with A to B and B to C, deleting
  // A leaves B alone.
  if (portal->twin && portal->twin->twin == portal) portal->twin->twin = nullptr;
  if (portal->spo) SPO_PORTAL_Release(portal->spo);
  delete portal;
}

void NOD_ReleaseData(s_NOD* nod) {
  if (nod->kind >= NK_USER) BES_Hook(nod, UD_RELEASE, nullptr);  // also for values in place, which may be 0
  if (!nod->data) return;
  switch (nod->kind) {
    case NK_LIGHT:
      Delete<s_lig_light>(nod);
      break;
    case NK_EVENT:
      DeleteEvent(nod);
      break;
    case NK_WAYPOINT:
      WAY_WP_Release(nod);
      break;
    case NK_SECTOR:
      // The sector object was made with a pointer to this record, so it goes first.
      if (auto* sector = Data<s_BES_Sector>(nod); sector->spo) SPO_SECTOR_Release(sector->spo);
      Delete<s_BES_Sector>(nod);
      break;
    case NK_PORTAL:
      DeletePortal(nod);
      break;
    case NK_OCCLUDER:
      if (auto* occluder = Data<s_BES_Occluder>(nod); occluder->spo) SPO_OCCLUDER_Release(occluder->spo);
      Delete<s_BES_Occluder>(nod);
      break;
    case NK_SCRIPT_HELPER:
      Delete<s_BES_ScrHelper>(nod);
      break;
    case NK_LOD:
      Delete<s_BES_LodNod>(nod);
      break;
    case NK_ITEM:
      Delete<u32>(nod);
      break;
    case NK_CONSTRAINT:
      Delete<s_BES_Constraint>(nod);
      break;
    default:
      break;
  }
  // A second release then stops at the null test above, though kinds from NK_USER up still get
  // their hook call.
  nod->data = nullptr;
}
