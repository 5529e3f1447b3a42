/*
 * Sorts scene nodes by kind for masks, show switches and rights, and carries out the work on node
 * trees that depends on the kind. A table gives the usual answer for a kind; the functions around
 * it handle the exceptions first and pass models on to the special objects. Object settings are
 * saved as plain values with ids in place of pointers, so that they can be put back on a tree
 * whose nodes were made anew. Changes of sectors have to be made on both sides, in the object's
 * list of links and in the sector's items.
 */
#include "game/scene/nodes.h"

#include <algorithm>
#include <cstring>
#include <tuple>

#include "engine/core/log.h"
#include "engine/physics/shapes.h"
#include "engine/render/i3d_driver.h"
#include "engine/render/sectors.h"
#include "engine/scene/node.h"
#include "engine/scene/node_geometry.h"
#include "engine/scene/search.h"
#include "game/scene/entity_list.h"
#include "game/scene/node_kinds.h"
#include "game/scene/special_objects.h"

// ---- kinds ----

namespace {

// ALWAYS_SHOWN stands for no switch at all and must be tested for before the value is used as an
// index.
constexpr u32 ALWAYS_SHOWN = SHOW_SWITCHES, SHOW_OBJECT_14 = 14, SHOW_OBJECT_16 = 16;
constexpr u32 SCENERY = 1, GAMEPLAY = 2, SOUND = 4, SCRIPTS = 8;  // classes of rights

struct s_Kind {
  u32 kind, mask, show, rights;
};
// A mask of 0 means no bit of its own, and rights of 0 send the question on to the special
// objects. NK_MODEL has no row because the functions below answer for it before they look here.
constexpr s_Kind KINDS[] = {
    {NK_OBJECT, KM_OBJECT, SHOW_BES, SCENERY},
    {NK_COLLISION, 0, SHOW_COLLISION, 0},
    {NK_SECTOR_HELPER, 0, SHOW_SECTOR, 0},
    {NK_DUMMY, 0, SHOW_DUMMY, SCENERY | GAMEPLAY | SOUND | SCRIPTS},
    {NK_LIGHT, KM_LIGHT, SHOW_LIGHT, SCENERY},
    {NK_EVENT, KM_EFFECT_EVENT, SHOW_EVENT, SCENERY | GAMEPLAY},
    {NK_WAYPOINT, KM_WAYPOINT, SHOW_WAYPOINT, GAMEPLAY | SCRIPTS},
    {NK_WALK_COLLISION, 0, SHOW_WALK_COLLISION, 0},
    {NK_MISSILE_COLLISION, 0, SHOW_MISSILE_COLLISION, 0},
    {NK_SECTOR, KM_SECTOR, SHOW_SECTOR, SCENERY},
    {NK_PORTAL, KM_PORTAL, SHOW_SECTOR, SCENERY},
    {NK_OCCLUDER, 0, SHOW_OCCLUDER, SCENERY},
    {NK_SCRIPT_HELPER, KM_SCRIPT_HELPER, SHOW_SCRIPT_HELPER, SCRIPTS},
    {NK_BACKGROUND, KM_BACKGROUND, ALWAYS_SHOWN, SCENERY},
    {NK_LOD, KM_LOD, ALWAYS_SHOWN, 0},
    {NK_ITEM, KM_ITEM, SHOW_VARIANT, GAMEPLAY | SCRIPTS},
    {UDK_PLAYER, KM_PLAYER, SHOW_PLAYER, GAMEPLAY | SCRIPTS},
    {UDK_FAUNA, KM_FAUNA, SHOW_FAUNA, SCENERY},
    {UDK_MP_HELPER, KM_MP_HELPER, SHOW_MP_HELPER, GAMEPLAY | SCRIPTS},
    {UDK_RESPAWN_POINT, KM_RESPAWN_POINT, SHOW_RESPAWN_POINT, GAMEPLAY | SCRIPTS},
    {UDK_SPECTATOR_CAMERA, KM_SPECTATOR_CAMERA, SHOW_SPECTATOR_CAMERA, GAMEPLAY | SCRIPTS},
    {UDK_NORTHSTAR, KM_NORTHSTAR, SHOW_NORTHSTAR, GAMEPLAY | SCRIPTS},
    {UDK_AIA_VERTEX, KM_AIA_VERTEX, SHOW_AI_ARRAY, GAMEPLAY | SCRIPTS},
    {UDK_AIA_POLY, KM_AIA_POLY, SHOW_AI_ARRAY, GAMEPLAY | SCRIPTS},
    {UDK_MISSING_PART, 0, ALWAYS_SHOWN, SCENERY},
};

// A kind without a row gets no mask and no rights and is always shown, so callers need no test for
// a missing row.
s_Kind KindOf(u32 kind) {
  const s_Kind* row = std::ranges::find(KINDS, kind, &s_Kind::kind);
  return row == std::end(KINDS) ? s_Kind{kind, 0, ALWAYS_SHOWN, 0} : *row;
}

// Events without data count as effects, and null is allowed because rights may be asked for a kind
// without a node.
bool IsSoundEvent(const s_NOD* nod) {
  return nod && nod->kind == NK_EVENT && nod->data && static_cast<const s_BES_Event*>(nod->data)->type != EV_EFFECT;
}

// The order matters: a part of a special object gets 0 even when it has levels of detail, and a
// sound event must be caught before the table calls it an effect.
u32 OwnMask(const s_NOD* nod) {
  if (nod->kind == NK_MODEL) return ED_SpecialObj_GetKindMaskBit(nod);
  if (IsSoundEvent(nod)) return KM_SOUND_EVENT;
  if (nod->kind == NK_OBJECT && nod->flags & NF_SPECIAL_OBJECT) return 0;
  if (nod->kind == NK_OBJECT && nod->obj && nod->obj->lod && nod->obj->lod->count) return KM_OBJECT | KM_OBJECT_LODS;
  if (nod->kind == NK_LIGHT && nod->data && static_cast<const s_lig_light*>(nod->data)->flags & LF_SPOT)
    return KM_LIGHT | KM_SPOT_LIGHT;
  return KindOf(nod->kind).mask;
}

u32 ShowSwitchOf(const s_NOD* nod) {
  constexpr std::pair<u32, u32> OF_OBJECTS[] = {{NF_OCCLUDER_SHAPE, SHOW_OCCLUDER},
                                                {NF_SECTOR_SHAPE, SHOW_SECTOR},
                                                {NF_SHOW_14, SHOW_OBJECT_14},
                                                {NF_SHOW_16, SHOW_OBJECT_16}};
  // The first matching flag wins, so an object marked as both occluder and sector shape follows
  // the occluder switch.
  for (const auto& [flag, show] : OF_OBJECTS)
    if (nod->kind == NK_OBJECT && nod->flags & flag) return show;
  if (nod->kind == NK_DUMMY && nod->dev_name[0] == '@') return SHOW_EFFECT_SPHERE;
  return IsSoundEvent(nod) ? SHOW_SOUND_EVENT : KindOf(nod->kind).show;
}

}  // namespace

u32 ED_GetNodeKindMask(const s_NOD* nod) {
  constexpr u32 WITHOUT_COMMON = KM_WAYPOINT | KM_PLAYER | KM_SOUND_EVENT | KM_PORTAL | KM_SECTOR | KM_SCRIPT_HELPER |
                                 KM_BACKGROUND | KM_RESPAWN_POINT | KM_SPECTATOR_CAMERA;
  if (!nod || nod->kind == NK_OCCLUDER) return 0;
  u32 mask = OwnMask(nod);
  if (nod->flags & NF_ENTITY) mask |= KM_ENTITY;
  if (nod->flags & NF_ENTITY && nod->kind == NK_MODEL && !(nod->flags & NF_SPECIAL_OBJECT)) mask |= KM_MODEL;
  // KM_COMMON is added only when none of the listed bits is set. A light that is an entity gets
  // KM_LIGHT, KM_ENTITY and KM_COMMON, while a waypoint gets KM_WAYPOINT and KM_ENTITY alone.
  return mask & WITHOUT_COMMON ? mask : mask | KM_COMMON;
}

// The node may be null when only the kind is known; an event then has the rights of an effect and
// a model those of scenery. With a node, a sound event needs SOUND instead. The error is logged
// only after both the table and the special objects gave 0.
u32 ED_GetNodeTypeRights(u32 kind, const s_NOD* nod) {
  if (kind == NK_MODEL) return nod && nod->special ? ED_SpecialObj_GetNodeRights(nod) : SCENERY;
  if (kind == NK_EVENT && IsSoundEvent(nod)) return SOUND;
  if (const u32 rights = KindOf(kind).rights) return rights;
  if (const u32 rights = ED_SpecialObj_GetTypeRights(kind)) return rights;
  LG(LOG_ERROR, "ED_GetNodeTypeRights() - unknown node type: %d", kind);
  return 0;
}

// ---- shown and hidden ----

bool ED_IsNodeKindHidden(const s_NOD* nod) {
  if (nod->kind == NK_MODEL) return ED_SpecialObj_IsKindHidden(nod);
  // A part of a special object follows the switch of the entity it belongs to, not that of
  // objects. Without such an entity it counts as shown.
  if (nod->kind == NK_OBJECT && nod->flags & NF_SPECIAL_OBJECT) {
    const s_NOD* root = BES_GetParentEntity(const_cast<s_NOD*>(nod));
    return root && ED_SpecialObj_IsKindHidden(root);
  }
  const u32 show = ShowSwitchOf(nod);
  return show != ALWAYS_SHOWN && !ED_show_switches.now[show];
}

// A node of a hidden kind still counts when something below it is shown, such as a light under a
// hidden dummy.
bool ED_NOD_HasVisibleKind(const s_NOD* nod) {
  return !ED_IsNodeKindHidden(nod) || std::ranges::any_of(nod->children, ED_NOD_HasVisibleKind);
}

u32 ED_GetShowHideMask() {
  u32 mask = 0;
  // Bit i stands for switch i. The comparison makes each nonzero value exactly 1, so that a switch
  // cannot spill into its neighbours' bits.
  for (u32 i = 0; i < 32; i++) mask |= u32{ED_show_switches.now[i] != 0} << i;
  return mask;
}

// Hiding is kept in NF_LOCKED. Children that are entities themselves are passed over together with
// what hangs below them, so they keep their own state.
void ED_NOD_Hide(s_NOD* nod, bool only_this) {
  nod->flags |= NF_LOCKED;
  if (only_this) return;
  for (s_NOD* child : nod->children)
    if (!(child->flags & NF_ENTITY)) ED_NOD_Hide(child, false);
}

void ED_NOD_Unhide(s_NOD* nod) {
  ED_NOD_ForTree(nod, [](s_NOD* below) { below->flags &= ~NF_LOCKED; });
}

c_Vector3 ED_NOD_WorldPos(const s_NOD* nod) { return nod->pos ? nod->pos->GetWorldMatrixPtr()->Row(3) : c_Vector3(); }

// ---- settings ----

static auto PortalProps(s_NOD* nod) {
  // The tuple holds references, so one list serves both for comparing two portals and for
  // assigning one to the other. A property missing here would be neither compared nor copied.
  auto& p = *static_cast<s_BES_Portal*>(nod->data);
  return std::tie(p.closing, p.items_closing, p.start_fading, p.dist4, p.r, p.g, p.b, p.flags);
}

bool ED_NOD_SamePortalProps(const s_NOD* a, const s_NOD* b) {
  if (a == b) return true;
  return a->kind == NK_PORTAL && b->kind == NK_PORTAL && a->data && b->data &&
         PortalProps(const_cast<s_NOD*>(a)) == PortalProps(const_cast<s_NOD*>(b));
}

// When both sides have a transform and agree on having a parent, the local numbers are copied.
// Otherwise the source's world matrix is brought into the space of the target's parent: a source
// at world x = 10 under a parent at x = 4, neither turned nor scaled, gives a local x of 6.
static void CopyPlacement(c_POS* target, c_POS* source) {
  // Inside one model the parents are alike, and the numbers can stay as the designer typed them.
  if (target->transform && source->transform && !target->parent == !source->parent) {
    *target->transform = *source->transform;
    // The transform was written directly, so the flags must mark what was computed from it as out
    // of date.
    target->flags |= POS_FLAG_DIRTY | POS_FLAG_SCALE_DIRTY;
    return;
  }
  c_Matrix local = *source->GetWorldMatrixPtr(), to_parent;
  if (target->parent) local.MulAssign(*GAM_MAT_Inverse(*target->parent->GetWorldMatrixPtr(), &to_parent));
  BES_POS_FillMoveFromMatrix(target, &local);
}

static void CopyKindData(s_NOD* target, s_NOD* source) {
  if (target->kind != source->kind) return;
  if (target->obj && source->obj) target->obj->Prop(I3D_PROP_COPY, source->obj);
  if (!target->data || !source->data) return;
  if (target->kind == NK_PORTAL) {
    PortalProps(target) = PortalProps(source);
    // The assignment changed only the node's data; the portal's counterpart in the sector system
    // has to be told.
    COM_SPO_UpdatePortalProperties(static_cast<s_BES_Portal*>(target->data));
  } else if (target->kind == NK_LOD) {
    auto &to = *static_cast<s_BES_LodNod*>(target->data), &from = *static_cast<s_BES_LodNod*>(source->data);
    // Only the distances both have are copied. With two in the source and three in the target, the
    // target's third stays.
    std::copy_n(from.dist.begin(), std::min(from.dist.size(), to.dist.size()), to.dist.begin());
    to.sw = from.sw;
  }
}

// Children are paired by their position, not by name or id, so both trees should have the same
// structure; surplus children on either side are left alone. Child entities of the source are
// skipped. The flags are replaced as a whole, including the hidden state.
void ED_NOD_CopySettings(s_NOD* target, s_NOD* source) {
  if (target->pos && source->pos) CopyPlacement(target->pos, source->pos);
  target->clip2 = source->clip2;
  target->flags = source->flags;
  memcpy(target->dev_name, source->dev_name, sizeof target->dev_name);
  CopyKindData(target, source);
  for (size_t i = 0; i < std::min(target->children.size(), source->children.size()); i++)
    if (!(source->children[i]->flags & NF_ENTITY)) ED_NOD_CopySettings(target->children[i], source->children[i]);
}

// The bits in I3D_OBJ_MODEL_FLAGS stay as the object has them, whatever the caller passes; all
// others are replaced. The object must have its obj. For a part with a body inside a variant,
// I3D_OBJ_DYNAMIC is added to the flags asked for.
void ED_NOD_SetObjectFlags(s_NOD* object, u32 flags) {
  const s_NOD* const entity = BES_GetParentEntity(object);
  if (object->phs && entity && entity->flags & NF_VARIANT) flags |= I3D_OBJ_DYNAMIC;
  object->obj->flags = (object->obj->flags & I3D_OBJ_MODEL_FLAGS) | (flags & ~I3D_OBJ_MODEL_FLAGS);
}

static void SaveObjectSettings(const s_NOD* nod, std::vector<s_ED_ObjectSettings>* saved) {
  // The values are given by position and must keep the order of the struct's members. The empty
  // list at the end is filled by the loop below with entity index and node id, as a sector pointer
  // might not outlive the sector.
  if (const I3D_obj* obj = nod->kind == NK_OBJECT ? nod->obj : nullptr) {
    saved->push_back({nod->id,
                      obj->lgt_b,
                      obj->lgt_a,
                      obj->lgt_c,
                      obj->lgt_d,
                      obj->flags,
                      std::to_array(obj->density),
                      nod->phs != nullptr,
                      (nod->flags & NF_CHOSEN_SECTORS) != 0,
                      {}});
    for (const s_I3D_obj_seclink* link = obj->sectors; link; link = link->next)
      if (const s_NOD* sector = link->sector ? COM_SPO_GetSPOSectorNOD(link->sector) : nullptr)
        saved->back().sectors.push_back({static_cast<u32>(ED_GetEntityIndexOfNod(sector)), sector->id});
  }
  for (const s_NOD* child : nod->children)
    if (!(child->flags & NF_ENTITY)) SaveObjectSettings(child, saved);
}

std::vector<s_ED_ObjectSettings> ED_NOD_SaveObjectSettings(const s_NOD* nod) {
  std::vector<s_ED_ObjectSettings> saved;
  SaveObjectSettings(nod, &saved);
  return saved;
}

void ED_NOD_UnlinkAllSectors(s_NOD* object) {
  I3D_obj* obj = object->obj;
  while (s_I3D_obj_seclink* link = obj->sectors) {
    // The head moves on before the link is freed, since the next pointer lies inside it. The
    // sector must drop the object as well, or it would keep an item that no longer links back.
    obj->sectors = link->next;
    if (link->sector) COM_SPO_RemoveItem(link->sector, obj);
    COM_Free_seclistlink(link);
  }
}

void ED_NOD_RestoreObjectSettings(s_NOD* root, const std::vector<s_ED_ObjectSettings>& settings) {
  for (const s_ED_ObjectSettings& saved : settings) {
    s_NOD* nod = BES_GetSubEntity(root, saved.id);
    // Settings of a part that the tree no longer has, or that is no longer an object, are dropped
    // silently.
    if (!nod || nod->kind != NK_OBJECT || !nod->obj) continue;
    I3D_obj* obj = nod->obj;
    obj->lgt_b = std::max(saved.ambient, 0.0f);
    obj->lgt_a = std::max(saved.directional, 0.0f);
    obj->lgt_c = saved.light_c;
    obj->lgt_d = saved.light_d;
    std::ranges::copy(saved.density, obj->density);
    // The saved dynamic bit counts only if the object had a body when saved and has one now. If
    // the body is new or gone, by_model holds the bit and the object's present value is kept.
    const u32 by_model = saved.has_body && nod->phs ? 0 : u32{I3D_OBJ_DYNAMIC};  // else there was nothing to choose
    ED_NOD_SetObjectFlags(nod, (saved.flags & ~by_model) | (obj->flags & by_model));
    // The old links must go before the saved ones are added, or the object would stay in sectors
    // it was not saved with. A saved sector that no longer exists gives null below and is passed
    // over.
    ED_NOD_UnlinkAllSectors(nod);
    if (saved.chosen_sectors) nod->flags |= NF_CHOSEN_SECTORS;
    for (const s_NodRef& name : saved.sectors)
      if (c_SPO_Sector* sector = ED_NOD_GetSector(ED_ent_list.GetSubEntity(name.entity, name.id)))
        ED_NOD_LinkSectorAlone(nod, sector);
  }
}

// ---- sectors ----

c_SPO_Sector* ED_NOD_GetSector(const s_NOD* nod) {
  // Accepts null and nodes of any kind, so the result of a lookup can be passed in untested; null
  // means no sector.
  return nod && nod->kind == NK_SECTOR && nod->data ? static_cast<const s_BES_Sector*>(nod->data)->spo : nullptr;
}

// Null collects from the whole scene. The list comes out in the reverse of the order in which the
// tree is walked.
std::vector<s_ED_SectorMark> ED_NOD_CollectSectors(s_NOD* nod) {
  std::vector<s_ED_SectorMark> sectors;
  ED_NOD_ForTree(nod ? nod : ED_ent_list.root_nod, [&](s_NOD* below) {
    if (below->kind == NK_SECTOR) sectors.push_back({below});
  });
  std::ranges::reverse(sectors);
  return sectors;
}

void ED_NOD_FreeSectorLinks(s_NOD* nod) {
  ED_NOD_ForTree(nod, [](s_NOD* below) {
    if (below->kind == NK_OBJECT && below->obj) ED_NOD_UnlinkAllSectors(below);
  });
}

void ED_NOD_UpdateSectors(s_NOD* nod) {
  std::vector<c_Vector3> centres;
  std::vector<float> radii;
  ED_NOD_CollectSectorSpheres(nod, &centres, &radii);
  for (const s_ED_SectorMark& sector : ED_NOD_CollectSectors(nod)) COM_SPO_UpdateSectorDependances(sector.nod);
  // The spheres are gathered again because the sectors have just been updated, and this second
  // count goes to the calls below. Those start at the root, as objects and lights outside the
  // node's own tree may be affected too. Without any sphere that work is skipped.
  if (const u32 count = ED_NOD_CollectSectorSpheres(nod, &centres, &radii)) {
    COM_SPO_UpdateSectorItemsDependences(ED_ent_list.root_nod, centres.data(), radii.data(), count);
    COM_SPO_ClearLightsSectors(ED_ent_list.root_nod, centres.data(), radii.data(), count);
  }
  BES_UpdateSecList(nod);
}

// ---- lights and bodies ----

void ED_NOD_CollectLights(const s_NOD* nod, std::vector<s_lig_light*>* lights) {
  // Limits the whole list, including lights it held on entry, and also the buffer for a single
  // object. With 499 in the list and three new ones reaching an object, only one is added. A light
  // that reaches several objects is listed once.
  constexpr size_t MOST = 500;
  ED_NOD_ForTree(nod, [lights](const s_NOD* below) {
    if (!below->obj || lights->size() >= MOST) return;
    s_lig_light* reaching[MOST];
    const u32 count = below->obj->Lights(1, reaching, MOST);
    for (u32 i = 0; i < count && lights->size() < MOST; i++)
      if (std::ranges::find(*lights, reaching[i]) == lights->end()) lights->push_back(reaching[i]);
  });
}

bool ED_NOD_HasPhysics(const s_NOD* nod) { return nod->phs || std::ranges::any_of(nod->children, ED_NOD_HasPhysics); }

// A body of mass 0 does not move: it counts for ED_NOD_HasPhysics but not here.
bool ED_NOD_HasMovingPhysics(const s_NOD* nod) {
  return (nod->phs && nod->phs->mass > 0) || std::ranges::any_of(nod->children, ED_NOD_HasMovingPhysics);
}
