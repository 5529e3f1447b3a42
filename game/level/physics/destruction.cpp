/*
 * Swaps what a node shows and simulates: its dstr points to the present stage, which may be the
 * node itself (whole), another node, or null for nothing. ED_BES_NOD_ChangeDSTR makes the new
 * stage visible, reads the old body's motion, removes the old object and body, writes dstr and
 * then adds the new body with that motion. The order matters, because motion can't be read from a
 * deleted body and later steps look at dstr. Flags in gflags record who follows a body, and from
 * them and the script above it the physics events it reports are worked out.
 */
#include "game/level/physics/destruction.h"

#include <string>

#include "engine/physics/bodies.h"
#include "engine/render/i3d_driver.h"
#include "engine/scene/node.h"
#include "engine/scene/search.h"
#include "game/ai/navigation/level_arrays.h"
#include "game/core/level_folder.h"
#include "game/core/running_game.h"
#include "game/level/object_scripts.h"
#include "game/level/physics/doors.h"
#include "game/level/physics/physics_objects.h"
#include "game/level/physics/tesmor.h"
#include "game/scene/entity_list.h"
#include "game/weapons/vehicles/vehicle.h"
#include "game/weapons/weapon_system.h"

namespace {

// Somebody has to hear when such a body wakes or rests.
constexpr u32 FOLLOWED = NG_AI_OBSTACLE | NG_PHYSICS_EVENTS | NG_SYNCHRONISED | NG_DOOR;

// ---- what is seen ----

// Levels of detail are a chain of first children.
s_NOD* LowerLevel(const s_NOD* nod) {
  s_NOD* child = nod->children.empty() ? nullptr : nod->children.front();
  return child && child->flags & NF_LOD_MEMBER ? child : nullptr;
}

void ShowStage(s_NOD* stage) {
  // A stage that already has its object is left alone, so its levels are not entered in the list
  // twice.
  if (stage->kind != NK_OBJECT || stage->obj) return;
  stage->obj = BES_CreateI3DObject_Instance(stage->obj_tpl, stage);
  if (!stage->obj || !stage->obj->lod) return;
  s_I3D_LodRec& lod = *stage->obj->lod;
  lod.alpha = 1;
  // Stops at the record's capacity, even if the chain of nodes is longer.
  for (s_NOD* level = LowerLevel(stage); level && lod.nmember < lod.count; level = LowerLevel(level)) {
    if (!level->obj) level->obj = BES_CreateI3DObject_Instance(level->obj_tpl, level);
    lod.member[lod.nmember++] = level->obj;
  }
}

void HideStage(s_NOD* stage) {
  if (!stage->obj) return;
  // Marks go first, while the object they were made on still exists.
  if (stage->gflags & NG_HIT_MARKS) GM_weapons.ReleaseNodMarks(stage);
  for (s_NOD* level = LowerLevel(stage); level; level = LowerLevel(level)) BES_ReleaseObject(level->obj);
  BES_ReleaseObject(stage->obj);
}

// ---- what is solid ----

void AddBody(s_NOD* owner, s_NOD* stage) {
  const bool synchronised = stage->phs->flags & PHS_SYNC;
  s_Tesmor_insert insert{stage,
                         owner,
                         GAM_PHS_GroupFlagsToMask(stage->phs->flags),
                         0,
                         GM_AIGA_OnTesmorState,
                         COM_Tesmor_GetFreeSoundID(),
                         TM_GRAVITY | TM_PUSHABLE};
  // Kept for the owner and added once, so later stages don't replace it.
  if (!GAM_phs_objects.HasStartState(owner)) GAM_phs_objects.AddStartState(owner);
  if (stage->phs->ai_obstacle) {
    GM_ai_dyn_obstacles.AddNod(stage);
    stage->gflags |= NG_AI_OBSTACLE;
  }
  // The same setting acts differently by role: a server follows the body to report it, a client
  // inserts it in client mode, and a game that is neither does nothing with it.
  if (synchronised && GNT_game.IsMpServer()) stage->gflags |= NG_SYNCHRONISED;
  if (synchronised && GNT_game.IsMpClient()) insert.mode |= TM_CLIENT;
  // Only the whole door hangs on its hinge; a broken stage of it is an ordinary body.
  if (stage == owner && stage->phs->door) {
    GAM_phs_objects.RestoreNod(stage);  // its hinge begins where it is shut
    insert.mode |= TM_DOOR;
  }
  if (stage->gflags & FOLLOWED) insert.event_flags = TE_REST | TE_BOUNDS;  // also where no script asks
  COM_Tesmor_Add(&insert);
  // Has to follow the insertion, as it reads the body's event flags back. Without a script above
  // the stage it changes nothing, and the flags given at insertion stay.
  GAM_NOD_UpdateEventFlags(stage);
}

// The tensor is stored row by row.
c_Vector3 Transform(const float tensor[9], const c_Vector3& v) {
  return {tensor[0] * v.x + tensor[1] * v.y + tensor[2] * v.z, tensor[3] * v.x + tensor[4] * v.y + tensor[5] * v.z,
          tensor[6] * v.x + tensor[7] * v.y + tensor[8] * v.z};
}

// The new stage goes on as the old one moved.
void HandOnMotion(const s_Tesmor_obj_state& old, s_NOD* stage) {
  s_Tesmor_obj_state state;
  if (!COM_Tesmor_GetState(stage, &state)) return;
  // Velocity is kept and momentum fitted to the new mass: at 4 units of speed, a stage of mass 50
  // gets 200. The spin below is handed on as the angular momentum the old body had.
  state.lin_mom = old.lin_vel * state.mass;
  state.ang_mom = Transform(old.inertia, old.ang_vel);
  state.mode = 2;
  COM_Tesmor_SetState(stage, &state, true);
}

// A new body is awake from the start, so no waking would make the server follow it.
void TellClients(s_NOD* stage) {
  if (!(stage->gflags & NG_SYNCHRONISED)) return;
  GNT_tesmor.MarkChanged(stage);
  // A stage that starts asleep won't report coming to rest, so its end state is passed on here.
  if (COM_Tesmor_IsSleeping(stage)) GNT_tesmor.OnSleep(stage);
}

void ReloadLight(s_NOD* nod) {
  if (!nod->obj) return;
  const i32 entity = ED_GetEntityIndexOfNod(nod);
  const std::string folder = std::string(GAM_GetLevelSubDir()) + "\\ldt";
  s_I3D_LightFolder where{folder.c_str(), entity > 0 ? static_cast<u32>(entity) : 0};
  nod->obj->Prop(I3D_PROP_RELOAD_LIGHT, &where);
}

}  // namespace

// `net`: null = look for the network's object; -1 = tell nobody.
void ED_BES_NOD_ChangeDSTR(s_NOD* nod, s_NOD* stage, void* net, u32 a, u32 b) {
  s_NOD* old = nod->dstr;
  if (stage == old) return;
  auto* object = static_cast<c_GNT_TesmorObj*>(net);
  // For -1, object holds that value as a pointer that must not be followed; hence each use below
  // tests silent as well. Being non-null, it also skips the search by node.
  const bool silent = reinterpret_cast<iptr>(net) == -1;
  if (!object && GNT_game.IsMpServer()) object = GNT_tesmor.FindByNod(nod);
  if (stage) ShowStage(stage);
  c_GM_vehicle* vehicle = GM_vehicles.FindByNod(nod);
  // The node is leaving its whole state. Its links are saved now and restored at the end of the
  // call that makes it whole again.
  if (old == nod) {
    ED_sec_link_store.Save(nod);
    if (vehicle) vehicle->Destroy(a, b);
  }

  s_Tesmor_obj_state motion;
  bool moved = false;
  if (old) {
    HideStage(old);
    if (old->phs) {
      // Stays false if the old stage had no body, and the new one then starts without inherited
      // motion.
      moved = COM_Tesmor_GetState(old, &motion);
      COM_Tesmor_Del(old);
      if (old->gflags & NG_AI_OBSTACLE) GM_ai_dyn_obstacles.RemoveNod(old);
    }
  }
  // True on leaving the whole state, false on returning to it; a change between two broken stages
  // leaves both flags as they were.
  if (vehicle && (old == nod || stage == nod)) vehicle->disabled = vehicle->destroyed = old == nod;
  nod->dstr = stage;
  if (object && !silent) object->OnStageChanged(nod);
  if (!stage) return;

  // Without a dynamic object and a physics design, the stage is merely shown.
  if (stage->kind == NK_OBJECT && stage->obj && stage->obj->flags & I3D_OBJ_DYNAMIC && stage->phs &&
      stage->phs->design) {
    AddBody(nod, stage);
    if (moved) HandOnMotion(motion, stage);
    if (object && !silent) TellClients(stage);
  }
  if (vehicle && stage == nod) vehicle->Rebuild();
  ED_sec_link_store.CopyTo(nod, stage);
  if (stage != nod) return;
  ReloadLight(nod);
  ED_sec_link_store.Restore(nod);
}

// Goes through the whole tree below the node, including nodes whose stage is null. Clearing comes
// after the change, so flags set while the body was added again are dropped too.
void GAM_NOD_ResetDSTR(s_NOD* nod, bool clear_flags) {
  nod->flags &= ~NF_HIERARCHY_OFF;
  if (nod->dstr != nod) ED_BES_NOD_ChangeDSTR(nod, nod, nullptr, 0, 0);
  if (clear_flags) nod->gflags = 0;
  for (s_NOD* child : nod->children) GAM_NOD_ResetDSTR(child, clear_flags);
}

// Leaves dstr and the visible object as they are.
void GAM_NOD_DeleteBody(s_NOD* nod) {
  if (!nod->dstr || !nod->dstr->phs) return;
  COM_Tesmor_Del(nod->dstr);
  if (nod->dstr->phs->ai_obstacle) GM_ai_dyn_obstacles.RemoveNod(nod->dstr);
}

// The given root is passed on with move_node false, everything below it with true. A door is told
// only if its body did follow; a node without a design is skipped, but its children are still
// visited.
static void MoveBodies(s_NOD* nod, bool move_node) {
  if (nod->phs && nod->phs->design && COM_Tesmor_FollowNode(nod, move_node) && nod->phs->door) GNT_doors.OnPut(nod);
  for (s_NOD* child : nod->children) MoveBodies(child, true);
}
void GAM_NOD_MoveBodies(s_NOD* nod) { MoveBodies(nod, false); }

// False if no script stands above the node or it has no body. The node's own flags are set first
// because the body's events are derived from them: contacts are reported if the script wants them
// or if it is a character's body, so a script that loses interest can't silence a character.
bool GAM_NOD_UpdateEventFlags(s_NOD* nod) {
  u32 events = 0;
  const s_NOD* scripted = BES_NOD_FindParentScript(nod);
  if (!scripted || !COM_Tesmor_GetObjectEventFlags(nod, &events)) return false;
  const u32 wants = scripted->obj_script->flags;
  const auto set = [](u32* word, u32 bits, bool on) { *word = on ? *word | bits : *word & ~bits; };
  set(&nod->gflags, NG_CONTACT_EVENTS, wants & OSF_CONTACTS);
  set(&nod->gflags, NG_PHYSICS_EVENTS, wants & OSF_PHYSICS_EVENTS);
  set(&events, TE_CONTACT, nod->gflags & (NG_CONTACT_EVENTS | NG_CHARACTER_BODY));
  set(&events, TE_REST | TE_BOUNDS, nod->gflags & FOLLOWED);
  return COM_Tesmor_SetObjectEventFlags(nod, events);
}
