// Errands that interrupt everything else: what they share, and getting into a seat or behind a gun.
#include "game/ai/agent.h"
#include "game/ai/agent/measures.h"
#include "game/characters/player.h"
#include "game/players/who_plays.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/vehicles/vehicle.h"

// An errand starts in AI_STAGE_START with an expired timer, so its first tick can act at once.
// SpecTask_Walk moves it on to walking, and SpecTaskMoveCallback to arrived or, after a broken
// walk, back to the start. Vehicle, gun and target are cleared here, so callers set theirs after
// this call.
void c_GM_pl_ai::StartSpecTask(u32 task) {
  errand.task = task;
  errand.stage = AI_STAGE_START;
  errand.timer = errand.delay = 0;
  errand.tries = 3;
  errand.vehicle = nullptr;
  errand.gun = nullptr;
  errand.target = nullptr;
}

void c_GM_pl_ai::SpecTask_Walk(const char* name, const c_Vector3& goal, const s_GM_pl_ai_moveparams* params) {
  // Stage and goal are written after MoveTo for the same reason: the callback of the replaced walk
  // could otherwise leave the new one in AI_STAGE_START. It may also put 3 in the timer, so a
  // caller that wants another value sets it afterwards.
  const u32 tries = errand.tries;  // a walk of its own that this one replaces has not failed
  MoveTo(name, goal, 0, params, SpecTaskMoveCallback, nullptr, false, -1, 0);
  errand.tries = tries;
  errand.goal = goal;
  errand.stage = AI_STAGE_WALKING;
}

void c_GM_pl_ai::SpecTask_Abort(const char* reason) {
  move.Stop(0, reason);
  errand.task = AI_TASK_NONE;
}

// The pointers outlive a finished errand, so the task is tested too. The null checks keep someone
// with no vehicle and no gun from matching an errand that has neither.
void c_GM_pl_ai::EndEntering() {
  const bool is_in_vehicle = errand.vehicle && errand.vehicle == player->link.vehicle;
  const bool is_at_gun = errand.gun && errand.gun == player->link.gun;
  if (HasSpecialTask() && (is_in_vehicle || is_at_gun)) SpecTask_Abort("entered");
}

bool c_GM_pl_ai::SpecTaskMoveCallback(c_GM_pl_ai* ai, u32 event, const s_GM_pl_ai_movedata&) {
  if (event == AI_MOVE_PARAMS || !ai->HasSpecialTask() || ai->errand.stage != AI_STAGE_WALKING) return true;
  ai->errand.stage = event == AI_MOVE_FINISHED ? AI_STAGE_ARRIVED : AI_STAGE_START;
  if (event == AI_MOVE_FINISHED) return true;
  // A walk that ended early is tried again from the start after 3 seconds.
  ai->errand.timer = 3;
  if (ai->errand.task == AI_TASK_SEARCH_BODY && event == AI_MOVE_STOPPED) ai->errand.tries = 1;
  return true;
}

// AI_ITEM_TAKEN means that a change of weapon has been ordered; with the other two results the
// hands stay as they are.
u32 c_GM_pl_ai::TakeItemInHand(u32 type) {
  s_GM_pl_weapsel place;
  if (!player->inventory.FindWeaponSlot(type, &place.slot, &place.index)) return AI_ITEM_MISSING;
  if (place.Equals({player->inventory.held.slot, player->inventory.held.index})) return AI_ITEM_HELD;
  player->inventory.ChangeWeapon(&place, true, true, 0);
  return AI_ITEM_TAKEN;
}

// ---- vehicles and guns ----

static constexpr float ENTRY_MOVED = 0.2f;

void c_GM_pl_ai::SpecTask_EnterVehicle(c_GM_vehicle* to_enter, u32 seat) {
  // A null vehicle or a seat it does not have leaves the current errand running.
  if (!to_enter || !to_enter->GetSeat(seat)) return;
  StartSpecTask(AI_TASK_ENTER_VEHICLE);
  errand.vehicle = to_enter;
  errand.seat = seat;
}

void c_GM_pl_ai::SpecTask_EnterMwp(c_GM_mwp* gun) {
  if (!gun) return;
  StartSpecTask(AI_TASK_ENTER_GUN);
  errand.gun = gun;
}

// Tells whether someone is heading for the gun, not whether someone is using it; EnterGun tests
// that. It looks at 64 characters at most, within 30 of the entry point.
bool c_GM_pl_ai::IsMwpClaimed(const c_GM_mwp* gun) const {
  s_sphere around{{}, 30};
  float heading = 0;
  if (!gun->GetEntryPoint(&around.center, &heading)) return true;
  c_GM_player* near[64];
  const u32 count = GNT_players->GetPlayersInSphere(near, std::size(near), GNT_F_IN_PLAY | GNT_F_LOCAL_AI, &around);
  return std::any_of(near, near + count, [gun](const c_GM_player* other) {
    return other->ai && other->ai->errand.task == AI_TASK_ENTER_GUN && other->ai->errand.gun == gun;
  });
}

static void EnterVehicle(c_GM_pl_ai* ai, float dt) {
  const s_GM_veh_seat* const seat = ai->errand.vehicle ? ai->errand.vehicle->GetSeat(ai->errand.seat) : nullptr;
  if (!seat) return ai->SpecTask_Abort("EnterVehicle gone");
  // On arrival the timer no longer matters. Before that it spaces out the checks, and holds back
  // the new start after a failed walk.
  if (ai->errand.stage != AI_STAGE_ARRIVED && (ai->errand.timer -= dt) > 0) return;
  c_Vector3 entry;
  // The spot for getting out is also where he gets in. It is read anew because the vehicle may
  // move: a shift of 0.15 keeps the current walk, one of 0.3 starts another, even if he had
  // already arrived.
  seat->GetExitNodePos(&entry);
  if (ai->errand.stage == AI_STAGE_START) {
    ai->SpecTask_Walk("EnterVehicle start", entry, nullptr);
    ai->errand.timer = 1;
  } else if (entry.Dist(ai->errand.goal) > ENTRY_MOVED) {
    ai->SpecTask_Walk(ai->errand.stage == AI_STAGE_WALKING ? "EnterVehicle repeat1" : "EnterVehicle repeat2", entry,
                      nullptr);
    ai->errand.timer = AI_About(1, 0.2f);
  } else if (ai->errand.stage == AI_STAGE_ARRIVED) {
    // Cleared before he gets in, so that EndEntering finds no errand left to abort.
    ai->errand.task = AI_TASK_NONE;
    ai->player->link.EnterVehicle(ai->errand.vehicle, ai->errand.seat, true);
  }
}

static void EnterGun(c_GM_pl_ai* ai, float dt) {
  c_GM_mwp* const gun = ai->errand.gun;
  c_Vector3 entry;
  float heading = 0;
  // Tested each tick, so he gives up as soon as someone else has the gun.
  if (!gun || gun->GetUser() || !gun->GetEntryPoint(&entry, &heading))
    return ai->SpecTask_Abort("_DoTick_SpecTask_EnterMwp A");
  if (ai->errand.stage == AI_STAGE_START && (ai->errand.timer -= dt) <= 0) {
    const s_GM_pl_ai_moveparams params{static_cast<i32>(AI_Pick(2)), static_cast<i32>(AI_Pick(2))};
    return ai->SpecTask_Walk("EnterMpw start", entry, &params);
  }
  // While he walks, a shifted entry point goes unnoticed; it is compared with the goal once he
  // arrives.
  if (ai->errand.stage != AI_STAGE_ARRIVED) return;
  if (entry.Dist(ai->errand.goal) > ENTRY_MOVED) return ai->SpecTask_Walk("EnterMpw repeat", entry, nullptr);
  ai->errand.task = AI_TASK_NONE;
  ai->player->link.LinkMwp(gun, true);
}

// True means that an errand had this tick, even if it ended in it.
bool c_GM_pl_ai::_DoTick_SpecTask(float dt) {
  switch (errand.task) {
    case AI_TASK_ENTER_VEHICLE:
      EnterVehicle(this, dt);
      return true;
    case AI_TASK_ENTER_GUN:
      EnterGun(this, dt);
      return true;
    case AI_TASK_HEAL:
    case AI_TASK_GIVE_AMMO:
      _DoTick_SpecTask_Supply(dt);
      return true;
    case AI_TASK_SEARCH_BODY:
      _DoTick_SpecTask_SearchKilled(dt);
      return true;
    default:
      return false;
  }
}
