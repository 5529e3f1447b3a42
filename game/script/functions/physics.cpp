/*
 * Lets scripts push, move, query and delete physics bodies by node, mostly by testing the
 * arguments and handing the work to the engine's COM_Tesmor calls. A missing node or record
 * usually ends in nothing done or in a 0. The two calls that put a body elsewhere,
 * SC_Tesmor_SetState and SC_Tesmor_SetRelativePlacement2, finish with SC_TellPlace, which on a
 * multiplayer server sends out the new place. Placement arithmetic turns script records into
 * engine ones and the result back again. SC_PhysicsRows pairs the functions with their script
 * signatures.
 */
#include "game/script/functions/physics.h"

#include <algorithm>
#include <vector>

#include "engine/physics/bodies.h"
#include "engine/scene/node.h"
#include "engine/skeleton/ragdoll.h"
#include "game/ai/navigation/level_arrays.h"
#include "game/characters/player.h"
#include "game/core/running_game.h"
#include "game/level/physics/destruction.h"
#include "game/level/physics/physics_objects.h"
#include "game/level/physics/tesmor.h"
#include "game/players/objects.h"
#include "game/script/functions/rows.h"

// ---- pushing ----

void SC_Tesmor_Impuls(s_NOD* nod, const c_Vector3* impulse, const c_Vector3* point) {
  if (nod && impulse && point) COM_Tesmor_ApplyExternalImpulse(nod, impulse, point);
}
void SC_Tesmor_FallAsleep(s_NOD* nod) {
  if (nod) COM_Tesmor_GoSleep(nod);
}
void SC_Tesmor_WakeUp(s_NOD* nod) {
  if (nod) COM_Tesmor_WakeUp(nod);
}
void SC_Tesmor_MakeStatic(s_NOD* nod) {
  if (nod) COM_Tesmor_MakeItStatic(nod);
}
void SC_Tesmor_MakeDynamic(s_NOD* nod) {
  if (nod) COM_Tesmor_MakeItDynamic(nod);
}

// Goes from the player to his character, its skeleton and the body of that joint, and gives up
// quietly where a link is missing.
void SC_P_IK_Impulse(c_GNT_player* player, u32 joint, const c_Vector3* impulse) {
  const c_GM_player* const character = GM_CharacterOf(player);
  if (!character || !character->model.skel || !character->model.skel->skelet || !impulse) return;
  s_NOD* const body = COM_SIK_GetIKObjectByIndex(character->model.skel->skelet->sik, joint);
  if (!body || !body->pos) return;
  c_Vector3 place;
  body->pos->GetWorldPos(&place);
  // The push acts at the body's own world position, so unlike SC_Tesmor_Impuls the caller names no
  // point.
  COM_Tesmor_ApplyExternalImpulse(body, impulse, &place);
}

// ---- state ----

int SC_Tesmor_IsValid(s_NOD* nod) {
  // Only the success of the read counts; the state itself is dropped.
  s_Tesmor_obj_state state;
  return nod && COM_Tesmor_GetState(nod, &state);
}
int SC_Tesmor_IsMpSynchro(s_NOD* nod) { return nod && nod->phs && nod->phs->flags & PHS_SYNC; }

void SC_Tesmor_GetState(s_NOD* nod, s_SC_TesmorObjState* out) {
  // The record is zeroed before the node is looked up, so a script reads zeros and not old values
  // when the read fails.
  if (!out) return;
  *out = {};
  s_Tesmor_obj_state state;
  if (!nod || !COM_Tesmor_GetState(nod, &state)) return;
  out->pos = state.pos;
  std::copy_n(state.rot, 4, out->rot);
  out->lin_momentum = state.lin_mom;
  out->ang_momentum = state.ang_mom;
}

void SC_TellPlace(s_NOD* nod) {
  // The order matters: SC_Tesmor_IsMpSynchro also proves that `nod` and `nod->phs` are there, and
  // only then is the mass read. Mass 0 marks a body that the physics never moves.
  if (!GNT_game.IsMpServer() || !SC_Tesmor_IsMpSynchro(nod) || nod->phs->mass != 0) return;
  c_GNT_TesmorObj* object = GNT_tesmor.FindByNod(nod);
  // The second search runs only when the first finds no object under this node.
  if (!object) object = GNT_tesmor.FindByCurrentNod(nod);
  if (object) GNT_tesmor.SendPlaced(object);
}

// Reads the present state first and replaces only place and turn. The momentum in `wanted` is
// ignored: a body with `lin_mom` (2,0,0) is handed on with (2,0,0) even if the script filled in
// zeros.
void SC_Tesmor_SetState(s_NOD* nod, const s_SC_TesmorObjState* wanted) {
  s_Tesmor_obj_state state;
  if (!nod || !wanted || !COM_Tesmor_GetState(nod, &state)) return;
  state.pos = wanted->pos;
  std::copy_n(wanted->rot, 4, state.rot);
  COM_Tesmor_SetState(nod, &state, true);
  SC_TellPlace(nod);
}

// ---- taking away and putting back ----

void SC_Tesmor_Delete(s_NOD* nod) {
  if (!nod) return;
  GAM_NOD_DeleteBody(nod);
  // Goes down through all children, entities too, where CollectBodies stops at them. The index is
  // checked against the current size on each pass, so no iterator is held while bodies are
  // deleted.
  for (size_t i = 0; i < nod->children.size(); i++) SC_Tesmor_Delete(nod->children[i]);
}

// Gathers the `dstr` nodes that have physics, not the visited nodes themselves. A child with
// NF_ENTITY is left out with everything below it, but the flag of the starting node is not looked
// at. `nod` must not be null.
static void CollectBodies(s_NOD* nod, std::vector<s_NOD*>* out) {
  if (nod->dstr && nod->dstr->phs) out->push_back(nod->dstr);
  for (s_NOD* child : nod->children) {
    if (!(child->flags & NF_ENTITY)) CollectBodies(child, out);
  }
}

// Whether `reference` would have room at the place where it stood at first, as far as the bodies of `nod` go.
int SC_Tesmor_CanBeRestored(s_NOD* nod, s_NOD* reference) {
  if (!nod || !reference || !reference->phs || !reference->phs->design) return 0;
  // The start matrix is used, so it does not matter where `reference` is now.
  c_Matrix place;
  GAM_phs_objects.GetStartWorldMatrix(reference, &place);
  std::vector<s_NOD*> bodies;
  CollectBodies(nod, &bodies);
  if (bodies.empty()) return 1;  // without a list the test would be against the whole level
  // The flags of `reference` become its group, and the group becomes the set of groups it collides
  // with; bodies outside that set do not take up its room.
  const u32 mask = GAM_PHS_GetGroupCollideMask(GAM_PHS_GroupFlagsToMask(reference->phs->flags));
  return !COM_Tesmor_TestObjectColliding(reference->phs->design, &place, mask, bodies.data(),
                                         static_cast<u32>(bodies.size()));
}

void SC_Tesmor_GlassBreaker_Add(s_NOD* nod) {
  if (nod) GAM_phs_objects.AddGlassBreaker(nod);
}
void SC_Tesmor_GlassBreaker_Remove(s_NOD* nod) { GAM_phs_objects.RemoveGlassBreaker(nod); }

// ---- placements ----

static s_Tesmor_Placement ToEngine(const s_SC_Tesmor_Placement& p) {
  // The four numbers of the turn keep their order, here and in ToScript.
  return {p.pos, {p.rot[0], p.rot[1], p.rot[2], p.rot[3]}};
}
static s_SC_Tesmor_Placement ToScript(const s_Tesmor_Placement& p) {
  return {p.pos, {p.rot[0], p.rot[1], p.rot[2], p.rot[3]}};
}

void SC_Tesmor_SetRelativePlacement(const s_SC_Tesmor_Placement* a, s_SC_Tesmor_Placement* b,
                                    const s_SC_Tesmor_Placement* relative) {
  if (!a || !b || !relative) return;
  // Both inputs are copied before `*b` is written, so `b` may be the same record as `a` or
  // `relative`. The old value of `b` is not read.
  const s_Tesmor_Placement from = ToEngine(*a), by = ToEngine(*relative);
  s_Tesmor_Placement result;
  COM_Tesmor_SetRelativePlacement(&from, &result, &by);
  *b = ToScript(result);
}
// The reverse of SC_Tesmor_SetRelativePlacement: with `a` unturned at (10,0,0) and `b` at
// (12,0,0), `relative` gets the place (2,0,0), and setting with that leads back to `b`.
void SC_Tesmor_GetRelativePlacement(const s_SC_Tesmor_Placement* a, const s_SC_Tesmor_Placement* b,
                                    s_SC_Tesmor_Placement* relative) {
  if (!a || !b || !relative) return;
  const s_Tesmor_Placement from = ToEngine(*a), to = ToEngine(*b);
  s_Tesmor_Placement result;
  COM_Tesmor_GetRelativePlacement(&from, &to, &result);
  *relative = ToScript(result);
}
void SC_Tesmor_SetRelativePlacement2(s_NOD* a, s_NOD* b, const s_SC_Tesmor_Placement* relative) {
  if (!a || !b || !relative) return;
  const s_Tesmor_Placement by = ToEngine(*relative);
  COM_Tesmor_SetRelativePlacement(a, b, &by);
  // Only `b` has moved, so only `b` is told to the others.
  SC_TellPlace(b);
}
void SC_Tesmor_GetRelativePlacement2(s_NOD* a, s_NOD* b, s_SC_Tesmor_Placement* relative) {
  if (!a || !b || !relative) return;
  s_Tesmor_Placement result;
  COM_Tesmor_GetRelativePlacement(a, b, &result);
  *relative = ToScript(result);
}
void SC_Tesmor_InterpolatePlacements(const s_SC_Tesmor_Placement* a, const s_SC_Tesmor_Placement* b, float weight,
                                     s_SC_Tesmor_Placement* out) {
  if (!a || !b || !out) return;
  const s_Tesmor_Placement from = ToEngine(*a), to = ToEngine(*b);
  s_Tesmor_Placement result;
  // `weight` goes on as given, with no clamp here.
  COM_Tesmor_InterpolatePlacements(&from, &to, weight, &result);
  *out = ToScript(result);
}

// ---- joints ----

void SC_Tesmor_IkJoint_Add(s_NOD* nod) {
  if (nod) COM_Tesmor_AddConstraint(nod);
}
// A null node answers 0, just like a joint that was not there.
int SC_Tesmor_IkJoint_Remove(s_NOD* nod) { return nod && COM_Tesmor_DelConstraint(nod); }
int SC_Tesmor_IkJoint_IsInserted(s_NOD* nod) { return nod && COM_Tesmor_IsConstraintInserted(nod); }

// The text of a row has to agree with the function beside it in order and kind of parameters;
// nodes appear there as unsignedlong. SC_TellPlace has no row, as it serves C++ callers. The table
// is static and so outlives the call.
t_SC_Rows SC_PhysicsRows() {
  static const s_SCR_Row rows[] = {
      SCR_ROW("SC_Tesmor_Impuls(unsignedlong,*c_Vector3,*c_Vector3)void", SC_Tesmor_Impuls),
      SCR_ROW("SC_Tesmor_FallAsleep(unsignedlong)void", SC_Tesmor_FallAsleep),
      SCR_ROW("SC_Tesmor_WakeUp(unsignedlong)void", SC_Tesmor_WakeUp),
      SCR_ROW("SC_Tesmor_GetState(unsignedlong,*s_SC_TesmorObjState)void", SC_Tesmor_GetState),
      SCR_ROW("SC_Tesmor_SetState(unsignedlong,*s_SC_TesmorObjState)void", SC_Tesmor_SetState),
      SCR_ROW("SC_Tesmor_IsValid(unsignedlong)int", SC_Tesmor_IsValid),
      SCR_ROW(
          "SC_Tesmor_SetRelativePlacement(*s_SC_Tesmor_Placement,*s_SC_Tesmor_Placement,*s_SC_Tesmor_Placement)void",
          SC_Tesmor_SetRelativePlacement),
      SCR_ROW(
          "SC_Tesmor_GetRelativePlacement(*s_SC_Tesmor_Placement,*s_SC_Tesmor_Placement,*s_SC_Tesmor_Placement)void",
          SC_Tesmor_GetRelativePlacement),
      SCR_ROW("SC_Tesmor_SetRelativePlacement2(unsignedlong,unsignedlong,*s_SC_Tesmor_Placement)void",
              SC_Tesmor_SetRelativePlacement2),
      SCR_ROW("SC_Tesmor_GetRelativePlacement2(unsignedlong,unsignedlong,*s_SC_Tesmor_Placement)void",
              SC_Tesmor_GetRelativePlacement2),
      SCR_ROW("SC_Tesmor_InterpolatePlacements(*s_SC_Tesmor_Placement,*s_SC_Tesmor_Placement,float,*s_SC_Tesmor_"
              "Placement)void",
              SC_Tesmor_InterpolatePlacements),
      SCR_ROW("SC_Tesmor_IsMpSynchro(unsignedlong)int", SC_Tesmor_IsMpSynchro),
      SCR_ROW("SC_Tesmor_MakeStatic(unsignedlong)void", SC_Tesmor_MakeStatic),
      SCR_ROW("SC_Tesmor_MakeDynamic(unsignedlong)void", SC_Tesmor_MakeDynamic),
      SCR_ROW("SC_Tesmor_IkJoint_Add(unsignedlong)void", SC_Tesmor_IkJoint_Add),
      SCR_ROW("SC_Tesmor_IkJoint_Remove(unsignedlong)int", SC_Tesmor_IkJoint_Remove),
      SCR_ROW("SC_Tesmor_IkJoint_IsInserted(unsignedlong)int", SC_Tesmor_IkJoint_IsInserted),
      SCR_ROW("SC_P_IK_Impulse(unsignedlong,unsignedlong,*c_Vector3)void", SC_P_IK_Impulse),
      SCR_ROW("SC_Tesmor_Delete(unsignedlong)void", SC_Tesmor_Delete),
      SCR_ROW("SC_Tesmor_CanBeRestored(unsignedlong,unsignedlong)int", SC_Tesmor_CanBeRestored),
      SCR_ROW("SC_Tesmor_GlassBreaker_Add(unsignedlong)void", SC_Tesmor_GlassBreaker_Add),
      SCR_ROW("SC_Tesmor_GlassBreaker_Remove(unsignedlong)void", SC_Tesmor_GlassBreaker_Remove),
  };
  return rows;
}
