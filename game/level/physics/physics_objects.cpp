/*
 * Keeps three lists of nodes: those with a noted start place, those that characters may pass
 * through for a while, and those that break glass on their way. Tick serves the two timed lists,
 * while start places are noted when the scene is registered and put back at a restart and on
 * release. All three lists hold bare node pointers, so Forget has to strike a node from each of
 * them when it goes. Restoring moves the node first and derives the body's state from it, so that
 * both agree.
 */
#include "game/level/physics/physics_objects.h"

#include <algorithm>
#include <ranges>

#include "engine/files/block_fields.h"
#include "engine/physics/bodies.h"
#include "engine/scene/node.h"
#include "engine/scene/node_geometry.h"
#include "engine/scene/search.h"
#include "game/characters/player.h"
#include "game/core/forget.h"
#include "game/level/level.h"
#include "game/level/node_fields.h"
#include "game/level/physics/destruction.h"
#include "game/level/physics/doors.h"
#include "game/level/physics/glass.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"
#include "game/scene/entity_list.h"

c_GAM_PhsObjects GAM_phs_objects;

constexpr float PASSABLE_TIME = 2;  // seconds
constexpr float SLOW = 0.25f;       // seconds until also a slow breaker breaks glass

// Subscribes Forget to the notices about things that go. The lambda captures nothing and reaches
// the lists through the global, so it serves GAM_phs_objects and no other instance.
static void KeepUp() {
  GM_OnForget([](e_GM_Gone kind, const void* gone) {
    if (kind == e_GM_Gone::node) GAM_phs_objects.Forget(static_cast<const s_NOD*>(gone));
  });
}

void c_GAM_PhsObjects::Forget(const s_NOD* nod) {
  std::erase_if(start_states, [nod](const s_GAM_PhsStartState& s) { return s.nod == nod; });
  std::erase_if(sleepers, [nod](const s_Sleeper& s) { return s.nod == nod; });
  std::erase_if(breakers, [nod](const s_GlassBreaker& b) { return b.nod == nod; });
}

void c_GAM_PhsObjects::Tick(float dt) {
  TickSleepers(dt);
  TickGlassBreakers(dt);
}

// ---- objects that let characters through ----

void c_GAM_PhsObjects::AddSleeper(s_NOD* nod) {
  // A node that is already listed only gets its time anew. A second entry would note flags from
  // which TM_PUSHABLE is already gone, and the object would never become pushable again.
  for (s_Sleeper& sleeper : sleepers) {
    if (sleeper.nod != nod) continue;
    sleeper.time = PASSABLE_TIME;
    return;
  }
  // A locked door stays solid, else one could walk through it.
  const c_GNT_Door* door = GNT_doors.FindDoor(nod);
  if (door && door->state == DOOR_LOCKED) return;
  s_Tesmor_obj_state state;
  if (!COM_Tesmor_GetState(nod, &state)) return;
  // The flags are copied before the bit is cleared, because TickSleepers writes them back whole.
  // The entry is kept only if the engine took the new state, so there is nothing to undo
  // otherwise.
  const s_Sleeper sleeper{nod, PASSABLE_TIME, state.flags};
  state.flags &= ~TM_PUSHABLE;
  if (COM_Tesmor_SetState(nod, &state, true)) sleepers.push_back(sleeper);
}

// An object that became solid inside somebody would be thrown about, and crush him.
static bool TouchesSomebody(s_NOD* nod) {
  const auto touches = [nod](const s_sphere& s) { return COM_Tesmor_IsObjectColliding(nod, &s); };
  // Tests the spheres of each character's collision shape against the object. Players out of play,
  // dead characters and those linked to something do not count, so they cannot keep an object
  // passable.
  return std::ranges::any_of(GNT_players->players, [&](const c_GNT_player* player) {
    const c_GM_player* const character = player->IsInPlay() ? player->character : nullptr;
    if (!character || character->GetPhase() == e_GM_pl_phase::dead || character->link.type != PL_LINK_NONE)
      return false;
    const s_COM_COL_sphdo* const body = character->collision.shape;
    return body && std::any_of(body->sph, body->sph + body->count, touches);
  });
}

void c_GAM_PhsObjects::TickSleepers(float dt) {
  // The index advances only past entries that stay. A finished one is overwritten by the last
  // entry, which has not been ticked in this round and is therefore looked at next under the same
  // index.
  for (size_t i = 0; i < sleepers.size();) {
    s_Sleeper& sleeper = sleepers[i];
    sleeper.time -= dt;
    // Time goes on falling below zero while somebody stands in the object, so it becomes solid in
    // the first tick in which nobody touches it.
    if (sleeper.time > 0 || TouchesSomebody(sleeper.nod)) {
      i++;
      continue;
    }
    const s_Sleeper done = sleeper;
    sleeper = sleepers.back();
    sleepers.pop_back();
    s_Tesmor_obj_state state;
    // Asked before the state is set, so that a body at rest can be sent back to sleep afterwards
    // and does not start moving merely because its flags changed.
    const bool slept = COM_Tesmor_IsSleeping(done.nod);
    if (!COM_Tesmor_GetState(done.nod, &state)) continue;
    state.flags = done.flags;
    COM_Tesmor_SetState(done.nod, &state, true);
    if (slept) COM_Tesmor_GoSleep(done.nod);
  }
}

c_Vector3 GAM_PHS_WorldPos(const s_NOD* nod) {
  c_Vector3 at;
  if (nod->pos) nod->pos->GetWorldPos(&at);
  return at;
}

// ---- objects that break glass ----

void c_GAM_PhsObjects::AddGlassBreaker(s_NOD* nod) {
  // Adding a node twice changes nothing: the first entry keeps its time and its last place.
  KeepUp();
  if (std::ranges::find(breakers, nod, &s_GlassBreaker::nod) == breakers.end())
    breakers.push_back({nod, 0, GAM_PHS_WorldPos(nod)});
}

void c_GAM_PhsObjects::RemoveGlassBreaker(s_NOD* nod) {
  for (s_GlassBreaker& breaker : breakers) {
    if (breaker.nod != nod) continue;
    // Order does not matter in this list, so the last entry fills the gap. The return is needed,
    // as the loop's range no longer holds after pop_back.
    breaker = breakers.back();
    breakers.pop_back();
    return;
  }
}

// Tests the way since the last test once it is longer than 0.5 or older than SLOW. Moving 0.2 in
// each tick of 0.1 s, an object is tested in the third tick: 0.6 squared is 0.36, above 0.25.
// Moving 0.05 a tick, it is tested in the third as well, because 0.3 s have passed.
void c_GAM_PhsObjects::TickGlassBreakers(float dt) {
  for (s_GlassBreaker& breaker : breakers) {
    const c_Vector3 here = GAM_PHS_WorldPos(breaker.nod);
    const float dist2 = here.Dist2(breaker.last);
    if (dist2 <= 0.25f) {
      breaker.time += dt;
      if (breaker.time <= SLOW) continue;
      breaker.time = 0;
      // Less than 0.01 of movement counts as standing still. The last place is left as it is, so
      // that very slow creeping adds up until it is tested.
      if (dist2 <= 0.0001f) continue;
    }
    breaker.time = 0;
    BreakGlass(breaker.last, here);
    breaker.last = here;
  }
}

void c_GAM_PhsObjects::BreakGlass(const c_Vector3& from, const c_Vector3& to) {
  if (!GM_level.destructibles) return;
  const c_Vector3 segment = to - from;
  // The smallest sphere around the whole way: from (0,0,0) to (4,0,0) it has its centre at (2,0,0)
  // and a radius of 2. It only gathers candidates, 64 at most; the shot along the segment decides
  // which are hit.
  const s_sphere sphere{(from + to) * 0.5f, segment.Length() * 0.5f};
  s_NOD* found[64];
  const u32 n = COM_Tesmor_EnumerateObjectsInSphere(&sphere, found, std::size(found));
  for (u32 i = 0; i < n; i++) {
    if (!found[i]->phs || !(found[i]->phs->flags & PHS_FRAGMENT)) continue;
    if (!COM_Tesmor_FireToObject(found[i], &from, &segment, nullptr)) continue;
    s_GAM_DSTR_Event event;
    float factor = 0;
    // Reads the result of the shot just fired, so no other shot may come between. The factor is
    // the share of the segment up to the hit: 0.25 on a way of 4 puts the point 1 from its
    // beginning.
    COM_Tesmor_GetShot(0, nullptr, &factor, nullptr, nullptr);
    COM_Tesmor_GetState(found[i], &event.state);
    event.kind = DSTR_HIT;
    event.fragment = found[i];
    event.point = from + segment * factor;
    event.push = segment;
    event.push.Normalize();
    GM_level.destructibles->AddEvent(event);
  }
}

// ---- start places ----

void c_GAM_PhsObjects::AddStartState(s_NOD* nod) {
  KeepUp();
  // Notes the place relative to the parent, as the node's transform has it. Nodes without a
  // transform get no entry, and HasStartState is then false for them.
  if (nod->pos && nod->pos->transform)
    start_states.push_back({nod, nod->pos->transform->position, nod->pos->transform->rotation});
}

const s_GAM_PhsStartState* c_GAM_PhsObjects::Find(const s_NOD* nod) const {
  for (const s_GAM_PhsStartState& state : start_states)
    if (state.nod == nod) return &state;
  return nullptr;
}

bool c_GAM_PhsObjects::HasStartState(const s_NOD* nod) const { return Find(nod) != nullptr; }

void c_GAM_PhsObjects::Restore(const s_GAM_PhsStartState& start) {
  s_NOD* nod = start.nod;
  if (!nod->pos || !nod->pos->transform) return;
  nod->pos->SetPos(start.position);
  nod->pos->SetRot(start.rotation);
  s_Tesmor_obj_state state;
  // A node without a body ends here: there is no state to set, and only one with a mass has its
  // sections updated.
  if (!COM_Tesmor_GetState(nod, &state)) {
    if (nod->phs && nod->phs->mass > 0) BES_UpdateSecList(nod);
    return;
  }
  // Takes place and rotation from the node, which must therefore have been moved already. The
  // velocities and momenta are cleared as well, else the object would fly on from its start place
  // with the speed it had.
  COM_Tesmor_ConvertNodPosIntoPQ(nod, &state.pos, state.rot, nod->phs);
  state.lin_vel = state.ang_vel = state.lin_mom = state.ang_mom = {};
  COM_Tesmor_SetState(nod, &state, true);
  GAM_NOD_UpdateEventFlags(nod);
}

void c_GAM_PhsObjects::RestoreNod(s_NOD* nod) {
  if (const s_GAM_PhsStartState* state = Find(nod)) Restore(*state);
}

void c_GAM_PhsObjects::RestoreAll() {
  for (const s_GAM_PhsStartState& state : start_states) Restore(state);
}

// Multiplies the noted local places up through the parents. A node without a start state gives its
// present world matrix, which ends the climb, and the identity if it has no place at all.
void c_GAM_PhsObjects::GetStartWorldMatrix(s_NOD* nod, c_Matrix* out) const {
  const s_GAM_PhsStartState* start = Find(nod);
  if (!start) {
    out->SetIdentity();
    if (nod->pos) nod->pos->CopyWorldMatrix(out);
    return;
  }
  const c_Vector3 r = start->rotation, p = start->position;
  GAM_MAT_FromEulerPos(out, r.x, r.y, r.z, p.x, p.y, p.z);
  if (!nod->parent || !nod->parent->pos) return;
  c_Matrix above;
  GetStartWorldMatrix(nod->parent, &above);
  // A copy, because out is both a factor and the result.
  const c_Matrix local = *out;
  local.Mul(above, out);
}

// ---- saved games ----

void c_GAM_PhsObjects::Save(const s_SAV_Writer& out) {
  // Only sleepers whose entity has an index above 0 are written, since the node must be found
  // again on loading.
  const auto saved = [](const s_Sleeper& s) { return ED_GetEntityIndexOfNod(s.nod) > 0; };
  const s_SAV_NodWriter io{out};
  io.Each("sleepers", sleepers | std::views::filter(saved), [&](const s_Sleeper& sleeper) {
    io.Nod(NAMED(sleeper.nod));
    io(NAMED(sleeper.flags, sleeper.time));
  });
  io.Each(NAMED(breakers), [&](const s_GlassBreaker& breaker) { io.Nod(NAMED(breaker.nod)); });
}

void c_GAM_PhsObjects::Load(const s_SAV_Reader& in) {
  KeepUp();
  const s_SAV_NodReader io{in};
  sleepers.clear();
  io.Each(NAMED(sleepers), [&](s_Sleeper& sleeper) {
    io.Nod(NAMED(sleeper.nod));
    io(NAMED(sleeper.flags, sleeper.time));
    // Gives each loaded sleeper half a second more: 1.2 becomes 1.7. A time below zero, left by an
    // object that was waiting for somebody to step out, becomes 0.5.
    sleeper.time = sleeper.time >= 0 ? sleeper.time + 0.5f : 0.5f;
  });
  // Nodes that were not found again come back as null and would be dereferenced in the next tick.
  std::erase_if(sleepers, [](const s_Sleeper& sleeper) { return !sleeper.nod; });
  io.Each("breakers", [&] {
    s_NOD* nod = nullptr;
    io.Nod(NAMED(nod));
    if (nod) AddGlassBreaker(nod);
  });
}

void c_GAM_PhsObjects::Release() {
  // Must come first, as the assignment below empties the list of start places.
  RestoreAll();
  *this = {};
}
