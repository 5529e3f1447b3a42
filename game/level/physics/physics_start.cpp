// The physics world of a level: its space, who collides with whom, and every movable object of the scene.
#include <array>
#include <cstring>

#include "engine/core/log.h"
#include "engine/physics/bodies.h"
#include "engine/physics/level_faces.h"
#include "engine/render/i3d_driver.h"
#include "engine/scene/node.h"
#include "engine/scene/search.h"
#include "engine/skeleton/ragdoll.h"
#include "engine/sound/players.h"
#include "game/ai/navigation/level_arrays.h"
#include "game/core/running_game.h"
#include "game/level/physics/destruction.h"
#include "game/level/physics/physics_objects.h"
#include "game/level/physics/tesmor.h"
#include "game/scene/entity_list.h"
#include "game/scene/preparation.h"
#include "game/weapons/items.h"
#include "game/weapons/vehicles/vehicle.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_system.h"

// ---- groups ----

constexpr u32 GROUPS = 32;
// Bit j of entry i tells whether groups i and j collide. All entries are 0 until
// GAM_PHS_InitCollisionGroups has run.
static std::array<u32, GROUPS> group_masks;

// Fragments of glass (odd groups) ignore each other, characters (0x10) meet only what has bit 2, moving doors (4) only
// vehicles and characters.
static bool Collide(u32 i, u32 j) {
  // Both groups must be odd: 1 and 3 ignore each other, 1 and 2 collide.
  if (i & j & 1) return false;
  // Each group may refuse the other, and one refusal is enough. Groups 4 and 16 do not meet,
  // because 16 asks for bit 2; groups 6 and 16 do, since 6 has that bit and 16 is among what a
  // door accepts.
  const auto one_way = [](u32 a, u32 b) { return (a & 0x10 && !(b & 2)) || (a & 4 && !(b & 0x18)); };
  return !one_way(i, j) && !one_way(j, i);
}

void GAM_PHS_InitCollisionGroups() {
  // The bits are only ever added below, so the table of an earlier level has to be cleared.
  group_masks = {};
  u32 stops_characters = 0, found_by_shots = 0;
  for (u32 i = 0; i < GROUPS; i++) {
    for (u32 j = 0; j < GROUPS; j++) {
      const bool collide = Collide(i, j);
      group_masks[i] |= u32{collide} << j;
      COM_Tesmor_SetCollisionGroupsTableItem(i, j, collide);
    }
    stops_characters |= u32{(i & 2) != 0} << i;
    found_by_shots |= u32{(i & 0x10) == 0} << i;
  }
  // Hands the engine three sets of groups, one bit for each: those with bit 2 (2, 3, 6, 7 and so
  // on), those without 0x10 (0 to 15), and what group 1 collides with, which comes to 0, 2, 8 and
  // 10.
  COM_ProTesmor_SetGroupHelperValue(0, stops_characters);
  COM_ProTesmor_SetGroupHelperValue(1, found_by_shots);
  COM_ProTesmor_SetGroupHelperValue(2, group_masks[1]);
}

// Returns a group's number and not a bit mask: PHS_GROUP_1 with PHS_GROUP_4 gives 1 + 8 = 9. Bits
// 4 and 0x10 never come from here, so the result is at most 11.
u32 GAM_PHS_GroupFlagsToMask(u32 flags) {
  return (flags & PHS_GROUP_1 ? 1 : 0) | (flags & PHS_GROUP_2 ? 2 : 0) | (flags & PHS_GROUP_4 ? 8 : 0);
}

u32 GAM_PHS_GetGroupCollideMask(u32 group) { return group < GROUPS ? group_masks[group] : 0; }

// ---- objects of the scene ----

static void AddItem(s_NOD* nod, s_NOD* entity) {
  s_GM_itemcreate record;
  record.flags = ITEM_C_SLEEPS | ITEM_C_NO_LIFETIME;
  record.type = entity->item_type;
  record.nod = entity;
  const s_GM_itemtype* type = GM_items.GetType(record.type);
  if (!type->model_physics) {
    record.net.flags = ITEM_NET_GROUP;
    record.net.group = PHS_GROUP_1 | PHS_SYNC;
  }
  // A weapon starts with the rounds its item type sets, or with full magazines if the type sets
  // none. The state travels as raw bytes, so the reader of the data must use the same struct.
  if (const c_tweap* weapon = type->weapon ? GM_weapons.GetTweap(type->weapon) : nullptr) {
    s_GM_item_state state;
    for (u32 i = 0; i < WEAP_MAGAZINES; i++)
      state.rounds[i] = type->weapon_ammo ? type->weapon_rounds[i] : static_cast<u16>(weapon->magazines[i].capacity);
    record.data.resize(sizeof state);
    memcpy(record.data.data(), &state, sizeof state);
  }
  GM_items.Create(record, false);
  // A node that has a body by now must not get a second one.
  if (nod->phs->body) return;
  const s_Tesmor_insert insert{nod,
                               nod,
                               GAM_PHS_GroupFlagsToMask(PHS_GROUP_1),
                               0,
                               GM_AIGA_OnTesmorState,
                               COM_Tesmor_GetFreeSoundID(),
                               TM_GRAVITY | TM_PUSHABLE};
  COM_Tesmor_Add(&insert);
}

static void AddBody(s_NOD* nod) {
  s_BES_PHS_init& phs = *nod->phs;
  if (!phs.glass.empty()) {
    // Written into the node's own record before anything reads it: the group number, the test for
    // synchronising and TM_PUSHABLE below all depend on these values. Glass thus is always
    // pushable and never synchronised.
    phs.mass = 0.1f;
    phs.flags &= ~(PHS_GROUP_2 | PHS_SYNC);
  }
  s_Tesmor_insert insert{
      nod, nod, GAM_PHS_GroupFlagsToMask(phs.flags), 0, GM_AIGA_OnTesmorState, COM_Tesmor_GetFreeSoundID(), 0};
  // Marks the node and asks for its events of rest and of leaving the bounds. A body that nobody
  // follows keeps event_flags at 0.
  const auto follow = [&](u32 game_flag) {
    nod->gflags |= game_flag;
    insert.event_flags = TE_REST | TE_BOUNDS;
  };
  if (phs.ai_obstacle) {
    GM_ai_dyn_obstacles.AddNod(nod);
    follow(NG_AI_OBSTACLE);
  }
  if (phs.door) follow(NG_DOOR);
  // Only the server of a multiplayer game numbers the objects here; a client takes its list from
  // the server.
  if (phs.flags & PHS_SYNC && GNT_game.IsMpServer()) {
    GNT_tesmor.Add(nod, nullptr);
    follow(NG_SYNCHRONISED);
  }
  insert.mode = TM_GRAVITY;
  if (phs.mass > 0) insert.mode |= TM_PUSHABLE;
  if (phs.door) insert.mode |= TM_DOOR;
  COM_Tesmor_Add(&insert);
}

static void Register(s_NOD* nod) {
  // Leaves out the whole branch, children included.
  if (nod->flags & NF_HIERARCHY_OFF) return;
  if (nod->kind == NK_OBJECT && nod->obj && nod->obj->flags & I3D_OBJ_DYNAMIC) {
    s_NOD* entity = BES_GetParentEntity(nod);
    if (!nod->phs || !nod->phs->design) {
      LG(LOG_ERROR, "dynamic object with missing phs_init: %s", nod->dev_name);
    } else {
      // Noted before a body exists that could move the node, and for items as well as for plain
      // bodies.
      GAM_phs_objects.AddStartState(nod);
      if (!entity || !(entity->flags & NF_VARIANT))
        AddBody(nod);
      else if (!GNT_game.IsMpClient())
        AddItem(nod, entity);
    }
  }
  // Goes by index and asks for the size each time, so children appended during the walk do no
  // harm.
  for (size_t i = 0; i < nod->children.size(); i++) Register(nod->children[i]);
}

// The order matters: the engine is started first, then its space and the table of groups are set,
// and only then are bodies added. The constraints follow when the walk has registered all objects.
void GAM_PHS_Start(t_TesmorCb on_round) {
  constexpr float MARGIN = 1000, DEPTH = 300;
  COM_Tesmor_Init(COM_SndExt_GetPlayer(SND_PHYSICS), on_round);
  s_bound space;
  COL_CFaces_GetAllSceneBoundFromCfaceList(&space);
  // Widens the bounds of the level's faces, so that objects may leave them a little before they
  // are out of the space. A lowest z of -20 becomes -320, a lowest x of -50 becomes -1050.
  space.min_x -= MARGIN;
  space.max_x += MARGIN;
  space.min_y -= MARGIN;
  space.max_y += MARGIN;
  space.min_z -= DEPTH;
  space.max_z += MARGIN;
  COM_Tesmor_SetSimulationSpaceBound(&space);
  GAM_PHS_InitCollisionGroups();
  Register(ED_ent_list.root_nod);
  GAM_PREP_AddConstraints(ED_ent_list.root_nod);
  COM_SIK_Initialize();
}
