// Turns a character's wishes into keys: each frame one behaviour has its way with the body.
#include "game/characters/record/input.h"

#include "base/numbers.h"
#include "engine/core/angles.h"
#include "game/ai/agent.h"
#include "game/ai/agent/measures.h"
#include "game/characters/moving/headings.h"
#include "game/characters/moving/water.h"
#include "game/characters/player.h"
#include "game/characters/speech/speech.h"
#include "game/players/objects.h"
#include "game/weapons/vehicles/seat.h"
#include "game/weapons/weapon.h"

// Presses the key that turns by `angle`, or by `most` of it.
static void Turn(float angle, float most, float* negative, float* positive) {
  // The keys carry hundredths of a radian: an angle of -0.3 with a `most` of 0.1 puts 10 into
  // `negative` and leaves `positive` as it was.
  constexpr float PER_RADIAN = 100;
  if (std::fabs(angle) > 0.001f) angle = std::clamp(angle, -most, most);
  *(angle < 0 ? negative : positive) = std::fabs(angle) * PER_RADIAN;
}

// Starts from an empty record, so a key not set this frame is released, while `wish` carries over
// from earlier frames. A link or a ladder takes the whole frame: no wishes are chosen then.
void c_GM_pl_ai::Fill_UserInput(s_GM_pl_input* input, float dt) {
  *input = {};
  input->look_rate = 1;
  shoot_req.kind = AI_REQ_NONE;
  watch_places.rate = 1;
  if (player->link.type != PL_LINK_NONE) return _Fill_Linked(input, dt);
  if (player->ladder.ladder) {
    input->forward = ladder_dir == AI_LADDER_UP;
    input->backward = ladder_dir == AI_LADDER_DOWN;
    input->ladder_absolute = input->forward | input->backward;
    return;
  }
  if (ChooseWishes(input, dt)) PressKeys(input, dt);
}

// False: an animation has the body.
bool c_GM_pl_ai::ChooseWishes(s_GM_pl_input* input, float dt) {
  if (door.IsPushing()) {
    wish.yaw = door.value;
    return true;
  }
  // Asked before `spec_move`, so that healing and handing over ammunition keep their keys while
  // such a move is active.
  if (_Fill_SpecTask(input)) return true;
  if (player->spec_move.active) return false;

  if (!move.Fill_UserInput(input, this)) {
    const int order = _Fill_WatchShoot();
    // Ends before the shot and the watch places, which could undo the posture he waits in.
    if (order == AI_ORDER_HIDDEN) return true;
    if (order == AI_ORDER_IDLE && move.IsIdle()) _Fill_Standing();  // at a corner of his way he keeps his stance
  }
  if (!_Fill_Shoot(input, dt)) _Fill_WatchPlace();
  return true;
}

// Later calls overrule earlier ones: a listener replaces the downward look of reloading, and a
// look point then replaces the yaw alone. In script mode the look points and the behaviours of the
// other modes are skipped.
void c_GM_pl_ai::_Fill_Standing() {
  const c_weap* const weapon = player->GetCurWeapon();
  if (weapon && weapon->reload_left > 0) wish.pitch = 0.2f;
  _Fill_SpeechLook();
  peril.GetForcedStance(&wish.stance);
  if (IsScriptMode()) return _Fill_Script();
  _Fill_LookPoint();
  if (IsFighting())
    _Fill_Battle();
  else if (mode == AI_DANGER)
    _Fill_Danger();
  else
    _Fill_Peace();
}

// Who would duck under water stays as upright as it takes; where even that does not help, he does as he wished.
static u32 KeepHeadOut(const c_GM_player& player, u32 wished) {
  const auto is_under = [&](u32 stance) {
    return GM_GetWaterDepth(player.pos + c_Vector3(0, 0, player.move_props.eye[stance][PL_EYE_STILL])) >= 0;
  };
  if (wished != PL_CROUCH && wished != PL_PRONE) return wished;
  // Counts on the stance numbers falling towards PL_STAND as the eye rises. With the prone eye
  // under water and the crouched one above it, prone becomes crouch.
  u32 stance = wished;
  while (is_under(stance))
    if (stance-- == PL_STAND) return wished;
  return stance;
}

// Compares with the stance that KeepHeadOut allows, as PressKeys does: in deep water the wished
// one may be out of reach, and a test for it would keep failing. Aim and lean must match exactly.
bool HasPosture(const c_GM_player& player, u32 parts, u32 stance, float aim, float lean) {
  return !(parts & AI_REQ_STANCE && (player.stance.now != KeepHeadOut(player, stance) || player.stance.change)) &&
         !(parts & AI_REQ_AIM && player.aim.posture != aim) && !(parts & AI_REQ_LEAN && player.aim.lean != lean);
}

void c_GM_pl_ai::PressKeys(s_GM_pl_input* input, float dt) {
  // The forced stance comes first, so that KeepHeadOut can still raise it.
  if (!move.direct_state) peril.GetForcedStance(&wish.stance);
  wish.stance = KeepHeadOut(*player, wish.stance);
  if (hide_pose.hideout) {
    wish.yaw = hide_pose.hideout->Extended()->headings[hide_pose.end];
    wish.pitch = watch_places.rate = 0;
  }

  // At a rate of 8 and a `dt` of 0.02 he turns by at most 0.16 in this frame. `turn` itself stays
  // whole, since the turning animation is chosen by the full angle.
  const float most = GetMaxTurnRate() * dt;
  const float turn = COM_hlp_GetAnglesDiff(player->view.yaw, wish.yaw);
  if (!move_peril.IsRunning()) turn_anim.Start(player, turn);
  Turn(turn, most, &input->turn_left, &input->turn_right);
  const float pitch = player->view.pitch + player->lying.GetPitch();
  Turn(COM_hlp_GetAnglesDiff(pitch, wish.pitch), most, &input->look_up, &input->look_down);

  // A beam ahead presses crouch without touching the wish, which holds again once `duck` is
  // cleared.
  input->crouch_held = wish.stance == PL_CROUCH || barrier.duck;
  input->prone_held = wish.stance == PL_PRONE;
  input->sprint = wish.sprint != 0;
  input->aim_held = wish.aim != 0;
  input->lean_left = wish.lean < 0;
  input->lean_right = wish.lean > 0;
  input->climb_over = barrier.climb;

  // While the animation runs, its DoTick sets the heading, and turn keys would work against it. It
  // is made for standing in place, so steps and crouching are held back too.
  if (!turn_anim.id) return;
  input->turn_left = input->turn_right = 0;
  input->forward = input->backward = input->strafe_left = input->strafe_right = false;
  input->sprint = input->crouch_held = false;
}

float c_GM_pl_ai::GetMaxTurnRate() const {
  return IsFighting() || move_peril.IsRunning() ? 8 : mode == AI_DANGER ? 4 : IsScriptMode() ? 3 : 2;
}

void s_GM_pl_ai_wish::Face(const c_Vector3& from, const c_Vector3& point) {
  yaw = AI_Heading(point - from);
  pitch = AI_Pitch(point - from);
}

void s_GM_pl_ai_wish::TakePose(const s_GM_pl_ai_firepose& pose) {
  stance = pose.stance;
  aim = pose.aim == 1;
  lean = pose.lean;
}

// ---- the stages ----

bool c_GM_pl_ai::_Fill_SpecTask(s_GM_pl_input* input) {
  if (errand.task == AI_TASK_SEARCH_BODY && errand.stage == AI_STAGE_ARRIVED) {
    wish.aim = 0;
    wish.pitch = wish.lean = 0;
    c_Vector3 hips = errand.target->pos;
    errand.target->GetWorldHipsPos(&hips);  // the search begins once it faces them
    wish.yaw = AI_Heading(hips - player->pos);
    // False although wishes are set: the later stages still run, and a special move, once active,
    // gets the body without keys from here.
    return false;
  }
  if (errand.task != AI_TASK_HEAL && errand.task != AI_TASK_GIVE_AMMO) return false;
  if (errand.stage != AI_STAGE_PREPARING && errand.stage != AI_STAGE_ACTING) return false;
  // The fire key does the work and `use_target` tells on whom; while preparing, he only turns and
  // takes the pose.
  if (errand.stage == AI_STAGE_ACTING) {
    input->fire_held = input->fire_pressed = true;
    input->use_target = errand.target->gnt_player;
  }
  if (errand.target != player) wish.yaw = AI_Heading(errand.target->pos - player->pos);
  if (errand.target->GetPhase() != e_GM_pl_phase::alive) {  // the comrade lies there
    wish.stance = PL_CROUCH;
    wish.pitch = 0.9f;
  }
  return true;
}

void c_GM_pl_ai::_Fill_Linked(s_GM_pl_input* input, float dt) {
  constexpr float ON_TARGET = 0.17453292f, TURN_RATE = 8;
  const s_GM_pl_link& link = player->link;
  const s_GM_veh_seat* const seat = link.GetSeat();
  if (link.type == PL_LINK_VEHICLE && (!seat || link.state != PL_SEAT_SEATED)) return;
  const bool wants_fire = MayFire() && (gunner.target || gunner.fire);
  // At a mounted gun, or linked without a seat, he only fires here; the turning below is for a
  // weapon in hand.
  if (!seat || seat->gun) {
    input->fire_held = wants_fire;
    return;
  }
  const float yaw = COM_hlp_GetAnglesDiff(link.yaw, gunner.wish_yaw), pitch = gunner.wish_pitch - link.pitch;
  // Both errors must be within ten degrees: with 0.1 in yaw and 0.2 in pitch he doesn't fire yet,
  // but keeps turning.
  input->fire_held = wants_fire && std::fabs(yaw) <= ON_TARGET && std::fabs(pitch) <= ON_TARGET;
  input->fire_pressed = input->fire_held;  // not every weapon in hand repeats by itself
  Turn(yaw, TURN_RATE * dt, &input->turn_left, &input->turn_right);
  Turn(pitch, TURN_RATE * dt, &input->look_up, &input->look_down);
}

int c_GM_pl_ai::_Fill_WatchShoot() {
  const s_SC_P_AI_WatchShoot& order = watch_shoot;
  c_GM_player* const target = GM_CharacterInPlay(order.player);
  // An order against a character who is out of play lapses; it doesn't fall back on the point.
  if (order.time <= 0 || (order.player && !target)) return AI_ORDER_IDLE;

  s_GM_pl_ai_shootreq request{target ? AI_REQ_PLAYER : AI_REQ_POINT, AI_REQ_POSTURE, target,
                              target ? target->pos : order.point};
  if (!(order.flags & AI_ORDER_SHOOT))
    request.flags |= AI_REQ_LOOK_ONLY;
  else if (target)
    target->GetSightPos(&request.point);
  // Four lines outrank the single check; with neither flag the shot is blind.
  if (order.flags & AI_ORDER_FOUR_LINES)
    request.flags |= AI_REQ_FOUR_LINES;
  else if (!(order.flags & AI_ORDER_CHECK_LINE))
    request.flags |= AI_REQ_BLIND;
  request.aim = static_cast<float>(order.aim);
  request.lean = static_cast<float>(order.lean);
  request.stance = order.stance;

  // With the line blocked he takes the posture but makes no request, so he is ready when it
  // clears.
  if (order.flags & AI_ORDER_IN_SIGHT && !AI_IsLineFree(GetEye(), request.point)) {
    wish.stance = order.stance;
    wish.aim = order.aim;
    wish.lean = request.lean;
    return AI_ORDER_HIDDEN;
  }
  SetShootReq(request);
  return AI_ORDER_REQUESTED;
}

void c_GM_pl_ai::_Fill_SpeechLook() {
  const s_GM_SpeechItem* const line = GM_Speech.FindPlaying(s_GM_speech_author::Of(player));
  c_Vector3 listener;
  if (line && GM_Speech.GetSayToPos(*line, &listener)) wish.Face(GetEye(), listener);
}

void c_GM_pl_ai::_Fill_LookPoint() {
  c_Vector3 point;
  float offset = 0;
  if (situation.GetActiveLookPoint(&point, &offset)) wish.yaw = AI_Heading(point - player->pos) + offset;
}

// Parts without a flag keep the last wish: flags of 5 set stance and lean and leave the aim.
void c_GM_pl_ai::_Fill_Peace() {
  enum : u32 { STANCE = 1, AIM = 2, LEAN = 4 };
  if (stand_style.flags & STANCE) wish.stance = static_cast<u32>(stand_style.stance);
  if (stand_style.flags & AIM) wish.aim = static_cast<u32>(stand_style.aim);
  if (stand_style.flags & LEAN) wish.lean = static_cast<float>(stand_style.lean);
}

// Overwrites the forced stance from _Fill_Standing; PressKeys applies it again unless
// `direct_state` is set.
void c_GM_pl_ai::_Fill_Script() {
  wish.stance = script_mode_props.stance;
  wish.aim = script_mode_props.aim;
  wish.lean = static_cast<float>(script_mode_props.lean);
}

void c_GM_pl_ai::_Fill_Danger() {
  // Returns early, because the end of this method would clear the aim and lean of the pose.
  if (IsDangerWatchPose()) {
    wish.TakePose(danger.watch_pose);
    watch_places.rate = 0.1f;
    return wish.Face(GetEye(), danger.point);
  }
  if (!danger.HasView() && !danger.IsBlind()) return;
  // Blind in the open he crouches. Otherwise the stance of the hiding pose applies, with a view
  // only while hiding, without one only if no peril forces a stance.
  if (danger.kind == AI_DANGER_OPEN_BLIND)
    wish.stance = PL_CROUCH;
  else if (danger.HasView() ? danger.sub_kind == AI_DANGER_HIDING : !peril.GetForcedStance())
    wish.stance = danger.hiding_pose.stance;
  wish.aim = 0;
  wish.lean = 0;
}

void c_GM_pl_ai::_Fill_Battle() {
  if (battle.state == AI_BATTLE_MOVING) watch_places.rate = 4;
  if (!battle.IsInPlace()) return;
  const s_GM_pl_ai_shooting& shot = battle.shooting;
  if (shot.HasTarget()) {
    // The posture is asked for in every phase, so that it can be ready before AI_FIRE_FIRING drops
    // the look-only flag.
    const u32 flags = AI_REQ_POSTURE | (shot.fire_phase == AI_FIRE_FIRING ? 0u : AI_REQ_LOOK_ONLY);
    const s_GM_pl_ai_firepose& pose = shot.fire_pose;
    SetShootReq({AI_REQ_PLAYER, flags, shot.shoot_player, shot.shoot_pos, pose.aim, pose.lean, pose.stance});
    watch_places.rate = 0.1f;
  } else if (shot.shoot_state == AI_SHOOT_CHOOSING) {
    watch_places.rate = 2;
    wish.lean = 0;
    if (battle.state == AI_BATTLE_OPEN) {
      wish.stance = PL_CROUCH;
      return;
    }
    if (!peril.GetForcedStance()) wish.stance = battle.pose.stance;
    wish.aim = 0;
  }
}

bool c_GM_pl_ai::_Fill_WatchPlace() {
  const int index = watch_places.FindLooking();
  if (index < 0) return false;
  const s_GM_pl_ai_watchplace& place = watch_places.places[static_cast<u32>(index)];
  last_target = {5, place.point, place.player};
  wish.Face(GetEye(), place.point);
  // Without a pose only the lean is reset; stance and aim stay.
  if (place.flags & AI_PLACE_POSE)
    wish.TakePose(place.pose);
  else
    wish.lean = 0;
  return true;
}

// ---- turning in place ----

void s_GM_pl_ai_turnanim::Start(c_GM_player* player, float angle) {
  // In degrees: turns below 112.5 are left to the keys, those up to 157.5 get the animation of
  // 135, larger ones the half turn.
  constexpr float LEAST = 1.9634954f, ABOUT_FACE = 2.7488936f, THREE_EIGHTHS = 2.3561945f;
  if (player->stance.now != PL_STAND) return;
  if (player->pl_flags & PL_LOOK_LOCKED) id = 0;
  if (player->pl_flags & PL_LOOK_LOCKED || id || std::fabs(angle) < LEAST) return;

  const bool half = std::fabs(angle) > ABOUT_FACE;
  const u32 number = half ? (angle > 0 ? ANIM_ABOUT_FACE_RIGHT : ANIM_ABOUT_FACE_LEFT)
                          : (angle > 0 ? ANIM_FACE_RIGHT : ANIM_FACE_LEFT);
  const c_ske_stream* const anim = player->anims.FindAnim(number);
  if (!anim) return;
  // A turn of 2.0 shows 2.36 and leaves a rest of -0.36; one of -3.0 shows the half turn and
  // leaves 0.14.
  const float shown = std::copysign(half ? PI : THREE_EIGHTHS, angle);
  *this = {number, player->view.yaw, player->view.yaw + angle, angle - shown, 0, GAM_ANIM_PlayLength(anim)};
}

void s_GM_pl_ai_turnanim::DoTick(c_GM_player* player, float dt) {
  if (!id) return;
  elapsed += dt;
  const float done = std::min(Ratio(elapsed, length, 1), 1.0f);
  // Clearing `id` gives the keys back, yet this last call still sets the final heading.
  if (done == 1) id = 0;
  // What stood aside when he began comes along, and not at once.
  s_GM_pl_gait& gait = player->gait;
  // Measured before the heading changes and added back after it. A `dt` of 0.02 keeps 0.9 of the
  // offset; from 0.2 on nothing is kept, where a negative factor would swing it to the other side.
  const float kept = std::max(1 - 5 * dt, 0.0f), legs = kept * COM_hlp_GetAnglesDiff(player->view.yaw, gait.leg_yaw),
              body = kept * COM_hlp_GetAnglesDiff(player->view.yaw, gait.body_yaw);
  // `end_yaw` may lie beyond a full circle, which keeps the direction of the blend: from 6.0 by
  // 2.5 it ends at 8.5, wrapped to 2.22.
  SetHeadings(player, COM_hlp_SetZero2Pi(std::lerp(start_yaw, end_yaw, done)));
  gait.leg_yaw += legs;
  gait.body_yaw += body;
}
