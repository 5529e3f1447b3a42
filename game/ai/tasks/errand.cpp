// Errands that interrupt everything else: what they share, and getting into a seat or behind a gun.
#include "game/ai/agent.h"
#include "game/ai/agent/measures.h"
#include "game/characters/player.h"
#include "game/players/who_plays.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/vehicles/vehicle.h"

// Keeps one errand at a time for its owner and carries out those that lead into a vehicle or
// behind a gun. Start resets the shared fields, so callers fill in vehicle, gun or target after
// it. Walk sets the stage to walking, SpecTaskMoveCallback turns that into arrived or back into
// start, and DoTick lets the errand in `task` react on its next tick. An errand is over when
// `task` is AI_TASK_NONE.
void s_GM_pl_ai_errand::Start(u32 what) {
  task = what;
  stage = AI_STAGE_START;
  timer = delay = 0;
  tries = IsEntering() ? WAYS_IN : 3;
  vehicle = nullptr;
  gun = nullptr;
  target = nullptr;
}

void s_GM_pl_ai_errand::Walk(const char* name, const c_Vector3& to, const s_GM_pl_ai_moveparams* params) {
  const u32 left = tries;  // a walk of its own that this one replaces has not failed
  owner->MoveTo(name, to, {.params = params, .callback = SpecTaskMoveCallback});
  tries = left;
  goal = to;
  // Set after MoveTo: the callback of a walk that this one replaces may just have put the stage
  // back to start.
  stage = AI_STAGE_WALKING;
}

void s_GM_pl_ai_errand::Abort(const char* reason) {
  // The stop comes first, so whatever its callback makes of the errand is overruled by clearing
  // the task.
  owner->move.Stop(0, reason);
  task = AI_TASK_NONE;
}

void s_GM_pl_ai_errand::EndEntering() {
  const s_GM_pl_link& link = owner->player->link;
  // The null checks matter: an errand without a vehicle would otherwise match a link without one.
  if (task && ((vehicle && vehicle == link.vehicle) || (gun && gun == link.gun))) Abort("entered");
  owner->main_task.StayHere();  // where he will get out
}

void s_GM_pl_ai_errand::CallOffEntering() {
  if (IsEntering()) Abort("called off");
}

bool s_GM_pl_ai_errand::SpecTaskMoveCallback(c_GM_pl_ai* ai, u32 event, const s_GM_pl_ai_movedata&) {
  // An event that comes when no walk is expected must not move the stage of an errand that has
  // gone on or ended.
  if (event == AI_MOVE_PARAMS || !ai->errand.task || ai->errand.stage != AI_STAGE_WALKING) return true;
  ai->errand.stage = event == AI_MOVE_FINISHED ? AI_STAGE_ARRIVED : AI_STAGE_START;
  if (event == AI_MOVE_FINISHED) return true;
  ai->errand.timer = 3;
  // Five failed walks end it: `tries` goes 5, 4, 3, 2, and at 1 the task is cleared. A walk that
  // was merely stopped costs nothing here.
  if (ai->errand.IsEntering() && event == AI_MOVE_FAILED && ai->errand.tries-- <= 1) ai->errand.task = AI_TASK_NONE;
  // Leaves WalkToBody no further walk, so a search that something else has stopped is given up.
  if (ai->errand.task == AI_TASK_SEARCH_BODY && event == AI_MOVE_STOPPED) ai->errand.tries = 1;
  return true;
}

// ---- vehicles and guns ----

static constexpr float ENTRY_MOVED = 0.2f, DRIVEN = 1;

void s_GM_pl_ai_errand::SpecTask_EnterVehicle(c_GM_vehicle* to_enter, u32 on_seat) {
  if (!to_enter || !to_enter->GetSeat(on_seat)) return;
  Start(AI_TASK_ENTER_VEHICLE);
  vehicle = to_enter;
  seat = on_seat;
}

void s_GM_pl_ai_errand::SpecTask_EnterMwp(c_GM_mwp* to_enter) {
  if (!to_enter) return;
  Start(AI_TASK_ENTER_GUN);
  gun = to_enter;
}

bool s_GM_pl_ai_errand::IsMwpClaimed(const c_GM_mwp* claimed) {
  s_sphere around{{}, 30};
  float heading = 0;
  // A gun without an entry point counts as claimed, so the search for guns passes over it.
  if (!claimed->GetEntryPoint(&around.center, &heading)) return true;
  c_GM_player* near[64];
  const u32 count = GNT_players->GetPlayersInSphere(near, std::size(near), GNT_F_IN_PLAY | GNT_F_LOCAL_AI, &around);
  return std::any_of(near, near + count, [claimed](const c_GM_player* other) {
    return other->ai && other->ai->errand.task == AI_TASK_ENTER_GUN && other->ai->errand.gun == claimed;
  });
}

void s_GM_pl_ai_errand::EnterVehicle(float dt) {
  const s_GM_veh_seat* const place = vehicle ? vehicle->GetSeat(seat) : nullptr;
  if (!place) return Abort("EnterVehicle gone");
  // Who has arrived doesn't wait for the timer. Otherwise it spaces out new starts and the looks
  // at whether the entry has moved.
  if (stage != AI_STAGE_ARRIVED && (timer -= dt) > 0) return;
  c_Vector3 entry;
  place->GetExitNodePos(&entry);
  if (stage == AI_STAGE_START) {
    if (entry.Dist(goal) > DRIVEN) tries = WAYS_IN;  // it may be on its way to where he can get in
    Walk("EnterVehicle start", entry, nullptr);
    timer = 1;
  } else if (entry.Dist(goal) > ENTRY_MOVED) {
    Walk(stage == AI_STAGE_WALKING ? "EnterVehicle repeat1" : "EnterVehicle repeat2", entry, nullptr);
    timer = AI_About(1, 0.2f);
  } else if (stage == AI_STAGE_ARRIVED) {
    // Cleared before he gets in, so that EndEntering finds no errand left to abort.
    task = AI_TASK_NONE;
    owner->player->link.EnterVehicle(vehicle, seat, true);
  }
}

void s_GM_pl_ai_errand::EnterGun(float dt) {
  c_Vector3 entry;
  float heading = 0;
  if (!gun || gun->GetUser() || !gun->GetEntryPoint(&entry, &heading)) return Abort("_DoTick_SpecTask_EnterMwp A");
  if (stage == AI_STAGE_START && (timer -= dt) <= 0) {
    const s_GM_pl_ai_moveparams params{static_cast<i32>(AI_Pick(2)), static_cast<i32>(AI_Pick(2))};
    return Walk("EnterMpw start", entry, &params);
  }
  if (stage != AI_STAGE_ARRIVED) return;
  // The gun's entry has moved by more than 0.2 m since the walk began, so he follows it before he
  // takes the gun.
  if (entry.Dist(goal) > ENTRY_MOVED) return Walk("EnterMpw repeat", entry, nullptr);
  // With a mwpRange of 0 or less _DoTick_OnMwp leaves him at the gun whatever the enemy does, so
  // there is nothing to ask.
  if (owner->props.mwpRange > 0 && !owner->gunner.CanMwpCoverEnemies(gun, 0, false))
    return Abort("the enemy has gone round the gun");  // he would get up again at once
  task = AI_TASK_NONE;
  owner->player->link.LinkMwp(gun, true);
}

// True also on the tick in which the errand ends; the next call is the first to return false.
bool s_GM_pl_ai_errand::DoTick(float dt) {
  switch (task) {
    case AI_TASK_ENTER_VEHICLE:
      EnterVehicle(dt);
      return true;
    case AI_TASK_ENTER_GUN:
      EnterGun(dt);
      return true;
    case AI_TASK_HEAL:
    case AI_TASK_GIVE_AMMO:
      DoTick_Supply(dt);
      return true;
    case AI_TASK_SEARCH_BODY:
      DoTick_SearchKilled(dt);
      return true;
    default:
      return false;
  }
}
