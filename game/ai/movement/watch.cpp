// What a character keeps an eye on while it moves.
#include "base/random.h"
#include "engine/console/console.h"
#include "game/ai/agent.h"
#include "game/ai/agent/measures.h"
#include "game/ai/level/dangers.h"
#include "game/characters/player.h"
#include "game/weapons/weapon.h"

// Picks what a moving character looks at and turns the choice into a view or a shooting request.
// DoTick_Watch runs the timer down and calls Watch_Repick, which asks Watch_Danger or Watch_Battle
// according to the owner's mode. Both store their choice in watch through SetWatch, and Fill_Watch
// acts on it later.
constexpr float LONG_LOOK = 1.4f, SHORT_LOOK = 1.2f, LOOK_SPREAD = 0.3f;  // seconds
constexpr float TARGET_VALIDITY = 5;
constexpr u32 UPRIGHT = 0, CROUCHED = 1;  // s_GM_pl_ai_watch::mode

bool c_GM_pl_ai_move::IsNearTarget() const {
  constexpr float NEAR2 = 2.25f;
  return Player().pos.Dist2(way_target) <= NEAR2;
}

void c_GM_pl_ai_move::SetWatch(c_GM_player* who, const c_Vector3& pos, float seconds, bool aim, bool alert) {
  watch.on = 1;
  watch.status = who ? AI_WATCH_PLAYER : AI_WATCH_POINT;
  watch.player = who;
  watch.pos = pos;
  watch.timer = seconds + GAM_FRandSym(LOOK_SPREAD);
  watch.aim = aim;
  watch.alert = alert;
}

void c_GM_pl_ai_move::DoTick_Watch(float dt) {
  constexpr float UNARMED_PAUSE = 0.3f;
  const c_weap* const weapon = Player().GetCurWeapon();
  // While this holds, the timer is set back on each tick, so a new look is picked 0.3 seconds
  // after the weapon can shoot again. Near the target the watch goes on even unarmed.
  if (watch.alert && (!weapon || weapon->CanShoot() == WEAP_CANNOT) && !IsNearTarget()) {
    watch.status = AI_WATCH_NOTHING;
    watch.timer = UNARMED_PAUSE;
    return;
  }
  watch.timer -= dt;
  // With init false the 0 is not used and watch.mode stays. A search that finds nothing leaves the
  // timer run out, so the next tick tries again.
  if (watch.timer <= 0) Watch_Repick(0, false);
}

void c_GM_pl_ai_move::Watch_Repick(u32 mode, bool init) {
  if (Player().spec_move.active) return;
  if (owner->mode == AI_DANGER) Watch_Danger(mode, init);
  if (owner->IsFighting()) Watch_Battle(mode, init);
}

void c_GM_pl_ai_move::Watch_Danger(u32 mode, bool init) {
  if (Player().fake_danger) owner->danger.watched = Player().fake_danger;
  if (!owner->danger.watched) return;
  const c_Vector3 danger = owner->danger.watched->pos;
  if (init) {
    watch.mode = mode;
    watch.on = 1;
    watch.status = AI_WATCH_NOTHING;
    // Close to the target there is no search for a line of fire; the character simply faces the
    // danger.
    if (IsNearTarget()) return SetWatch(nullptr, danger, SHORT_LOOK, true, false);
  }
  if (GAM_FRand() > owner->props.dangerWatchChance || watch.mode > CROUCHED) return;

  s_GM_pl_ai_spottest test;
  test.flags = AI_COVER_NO_HIDING;
  if (watch.mode == UPRIGHT) test.flags |= AI_COVER_UPRIGHT;
  if (crt_rand() & 1) test.flags |= AI_COVER_FROM_HIP;
  // The mode serves as a bit number: upright gives 1 and crouched 2. Higher modes have returned
  // above.
  test.stances = 1u << watch.mode;
  test.pos = Player().pos;
  test.targets = {&danger, 1};
  // The danger is watched only if it could be shot at from here; otherwise the former watch stays.
  if (!owner->spots.IsInHideout(&test, nullptr) || !test.can_shoot) return;
  owner->last_target = {TARGET_VALIDITY, danger, nullptr};
  SetWatch(nullptr, danger, LONG_LOOK, test.flags & AI_COVER_FROM_HIP, false);
}

// A moving character raises its weapon only at middling distances.
static bool LookAimFilter(c_GM_pl_ai* ai, const c_Vector3& point, u32* aim) {
  const float distance = ai->player->pos.Dist(point);
  *aim = (distance >= AI_About(4, 1) && distance < AI_About(9, 2)) || ai->player->aim.posture == 1;
  // No point is turned down here; the filter just decides on aiming.
  return true;
}

void c_GM_pl_ai_move::Watch_Battle(u32 mode, bool init) {
  if (init) watch.mode = mode;
  if (watch.mode > CROUCHED) return;
  s_GM_pl_ai_targetreq request;
  // Alarms count as targets in about two of three searches, and in every one while no enemy is
  // known.
  if (crt_rand() % 3 != 0 || !owner->situation.known.count) request.flags |= AI_TARGET_ALARMS;
  if (watch.mode == UPRIGHT) request.flags |= AI_TARGET_UPRIGHT;
  request.stances = 1u << watch.mode;
  request.max_targets = 3;
  request.filter = LookAimFilter;
  request.max_dist = 17 + GAM_FRandSym(3);
  watch.on = 1;
  watch.status = AI_WATCH_NOTHING;
  if (owner->spots.FindShootTarget(&request)) {
    owner->last_target = {TARGET_VALIDITY, request.pos, request.player};
    // A suspect gives a watch without alert, which Fill_Watch turns into a request that only
    // looks.
    return SetWatch(request.player, request.pos, LONG_LOOK, request.fire_pose.aim == 1, !request.is_suspect);
  }
  if (!init || !IsNearTarget()) return;

  // For a step or two the character keeps facing whom it faced.
  const bool aims = Player().aim.weight == 1;
  const s_GM_pl_ai_lasttarget& last = owner->last_target;
  // The last target comes first while it is still valid, then the nearest known enemy.
  if (last.valid > 0)
    SetWatch(last.player, last.pos, SHORT_LOOK, aims, true);
  else if (const s_GM_pl_ai_knownenemy* const nearest = owner->situation.NearestKnown())
    SetWatch(nearest->player, nearest->pos, SHORT_LOOK, aims, true);
}

void c_GM_pl_ai_move::Fill_Watch() {
  if (watch.status == AI_WATCH_PLAYER) {
    s_GM_pl_ai_shootreq request{AI_REQ_PLAYER, AI_REQ_AIM | AI_REQ_LEAN, watch.player, watch.pos, watch.aim ? 1.0f : 0};
    if (!watch.alert) request.flags |= AI_REQ_LOOK_ONLY;
    owner->SetShootReq(request);
  } else if (watch.status == AI_WATCH_POINT) {
    c_Vector3 eye;
    Player().GetWorldViewPos(&eye, nullptr, true);
    // A point needs no shooting request: the wished view is just turned from the eye towards it.
    owner->wish.Face(eye, watch.pos);
  } else {
    CNS_AddTxt("c_GM_pl_ai_move::Fill_UserInput() - unsolved this->watch.status");
  }
}
