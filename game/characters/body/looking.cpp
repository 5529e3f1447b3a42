// From the input record to the view and to the weights that animation, weapon and camera use.
#include <algorithm>

#include "base/numbers.h"
#include "engine/core/messages.h"
#include "engine/physics/character_move.h"
#include "game/characters/camera/third_person.h"
#include "game/characters/hud/hud.h"
#include "game/characters/player.h"
#include "game/characters/record/input.h"
#include "game/core/game_flow.h"
#include "game/core/view_modes.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/vehicles/seat.h"
#include "game/weapons/weapon.h"

namespace {
constexpr float k_look_unit = 0.01f;  // radians in one unit of the input

// Lands exactly on the target instead of overshooting, so weights really reach 0 and 1. The step
// must not be negative.
void MoveTowards(float* value, float target, float step) { *value += std::clamp(target - *value, -step, step); }

// There is room for a head at that height above the feet.
int IsRoomAbove(const c_GM_player& player, float height) {
  // The height is that of the centre, so a probe at 1.04 needs free space up to 1.32 above the
  // feet.
  s_sphere head{{}, 0.28f};
  s_COL_obj probe;
  probe.count = 1, probe.sph = &head;
  probe.pos = player.pos + c_Vector3(0, 0, height);
  return COL_OBJ_NoCollideStatic(&probe, 0, COL_MASK_STATIC, player.colData);
}

// Holding the key reverses the toggle: with the toggle on, it lowers the weapon.
int IsAimWished(const s_GM_pl_input& input, u32 toggle) { return (input.aimHeld != 0) != (toggle != 0); }

int IsSprintWished(const c_GM_player& player, const s_GM_pl_input& input) {
  if (!input.sprint) return 0;
  if (!player.ai) return input.forward && !input.backward;
  c_Vector3 dir = input.moveDir;
  dir.Normalize();
  // The dot product with the heading: an AI sprints only within about 37 degrees of where it
  // faces.
  return dir.x * std::sin(player.yaw) + dir.y * std::cos(player.yaw) >= 0.8f;
}

const s_GM_BatchAccuracy& GetAccuracy(const s_GM_WeapBatch& batch, const c_GM_player& player) {
  const u32 stance = std::min<u32>(player.stance, PL_PRONE);
  const int aiming = player.aimWeight > 0.9f;
  // Standing still is judged first and depends on stance; on the move, aiming takes precedence
  // over running.
  if (player.moveWeight < 0.1f) return aiming ? batch.aim_still[stance] : batch.still[stance];
  if (aiming) return batch.aim_move;
  return player.sprintWeight < 0.1f ? batch.walk : batch.run;
}
}  // namespace

void c_GM_player::TickLook(float dt, const s_GM_pl_input& input) {
  // The shock factor is squared, so at 0.5 the view turns at a quarter of its rate.
  const float rate = speedFactor * speedFactor * input.lookRate * k_look_unit;
  if (input.centreView)
    pitch = 0;
  else
    ClampPitch(pitch + rate * (input.lookDown - input.lookUp));
  const float turned = rate * (input.turnRight - input.turnLeft);
  yaw += turned;
  // Old sway fades to 5 percent within a second whatever the frame rate, and half of the new turn
  // is added.
  turnSway = std::clamp(std::pow(0.05f, dt) * turnSway + 0.5f * turned, -1.0f, 1.0f);
  FollowViewYaw(dt, moveKeys != 0);
}

void c_GM_player::TickAimAndLean(float dt, const s_GM_pl_input& input) {
  if (input.aimToggle) aimToggle = !aimToggle;
  const c_weap* weapon = GetCurWeapon();
  const int aims = IsAimWished(input, aimToggle) && weapon && !weapon->IsBusy();
  // A blocked gun lowers the weapon only; the posture below still follows the wish to aim. A full
  // change takes a quarter of a second.
  MoveTowards(&aimWeight, aims && !gunBlocked, 4 * dt);

  // Aiming straightens a crouching body, so it needs headroom; other stances skip the probe.
  const int rises = aims && (stance != PL_CROUCH || IsRoomAbove(*this, 1.04f));
  MoveTowards(&aimPosture, static_cast<float>(rises), 4 * dt);
  stateFlags = rises ? stateFlags | PL_AIM_RISING : stateFlags & ~PL_AIM_RISING;

  TickSprintWeights(dt, input.sprint || input.IsMoving(), IsSprintWished(*this, input));
  MoveTowards(&viewLean, input.leanRight ? 1.0f : input.leanLeft ? -1.0f : 0.0f, 4 * dt);
}

void c_GM_player::TickSprintWeights(float dt, int moving, int sprinting) {
  // Sprinting raises a crouching body too, and a low ceiling cancels it before weight and flag are
  // set.
  if (sprinting && stance == PL_CROUCH && !IsRoomAbove(*this, 1.14f)) sprinting = 0;
  MoveTowards(&sprintWeight, static_cast<float>(sprinting != 0), 4 * dt);
  stateFlags = sprinting ? stateFlags | PL_SPRINTING : stateFlags & ~PL_SPRINTING;
  MoveTowards(&moveWeight, static_cast<float>(moving != 0), (moving ? 3 : 4) * dt);
}

void c_GM_player::SetAnimRequest(const s_GM_pl_input& input) {
  // Cleared before the link test, so a linked character asks for no animation of its own.
  netState = {};
  if (link.type != PL_LINK_NONE) return;
  const c_weap* weapon = GetCurWeapon();
  netState.aiming = IsAimWished(input, aimToggle) && !binoculars.up && !(weapon && weapon->IsBusy());
  if (sprintWeight > 0.5f) {
    netState.moving = netState.sprinting = 1;
  } else if (input.IsMoving()) {
    netState.moving = 1;
    netState.direction = input.forward ? 0 : input.backward ? 1 : input.strafeLeft ? 2 : 3;
  }
  netState.prone = stance == PL_PRONE;
  // Aiming turns a sprint into plain movement, since `moving` stays set.
  if (netState.aiming) netState.sprinting = 0;
}

void c_GM_player::TickSpread(float dt) {
  const c_weap* weapon = GetCurWeapon();
  const s_GM_WeapBatch* batch = weapon ? weapon->GetCurBatch() : nullptr;
  if (!batch) {
    spread = 0;
    return;
  }
  const s_GM_BatchAccuracy& accuracy = GetAccuracy(*batch, *this);
  // Spread above the limit is cut at once, for instance when he stops running; below it, it
  // shrinks steadily towards the least value.
  if (spread > accuracy.most)
    spread = accuracy.most;
  else
    MoveTowards(&spread, accuracy.least, dt * batch->spread_change);
}

float c_GM_player::GetSpread() const { return spread; }

float c_GM_player::GetViewZoom() const {
  // Binoculars come before a held command, and both before any weapon. A gun or seat replaces the
  // weapon in his hands.
  if (binoculars.up) return 0.15f;
  if (teamCmd.IsHoldingCommand()) return teamCmd.GetTurnFactor();
  const c_weap* weapon = GetCurWeapon();
  if (link.type == PL_LINK_GUN) weapon = link.gun ? link.gun->weapon : nullptr;
  if (const s_GM_veh_seat* seat = link.GetSeat()) {
    if (seat->kind == SEAT_PLAIN || seat->kind == SEAT_DRIVER) return 1;
    if (seat->kind == SEAT_GUN) weapon = seat->gun ? seat->gun->weapon : nullptr;
  }
  // Blends from 1 to the weapon's zoom: an aim_zoom of 0.6 at half weight gives 0.8.
  return 1 + aimWeight * ((weapon ? weapon->type->aim_zoom : 1) - 1);
}

float c_GM_player::GetHandsViewFactor() const {
  const c_weap* weapon = GetCurWeapon();
  return weapon ? (1 - aimWeight) * weapon->type->hands_zoom + aimWeight * weapon->type->hands_aim_zoom : 1;
}

void c_GM_player::GetAimSwayOffset(c_Vector3* out) const {
  *out = {};
  if (binoculars.up) {
    *out = {sway.pos[0], 0, sway.pos[1]};
    return;
  }
  const c_weap* weapon = GetCurWeapon();
  if (!weapon || aimWeight == 0) return;
  const float limit = weapon->type->aim_hold_limit;
  // Sway grows with the time he has aimed: 1 s of a limit of 4 gives a quarter. A limit near zero
  // gives full sway and avoids the division.
  const float tired = limit > 0.01f ? weapon->aim_hold / limit : 1;
  *out = {tired * weapon->sway.x, 0, tired * weapon->sway.y};
}

void c_GM_player::StartWeaponKick(const s_GM_RecoilForce* kick) {
  // Also clears the applied part, so a new kick starts from the present view and the rest of the
  // old one is dropped.
  upforce = {};
  upforce.pitch = GAM_WEAP_DrawKick(kick->pitch);
  upforce.yaw = GAM_WEAP_DrawKick(kick->yaw);
  upforce.progress = 0;
  upforce.rate = kick->rate;
}

void c_GM_player::DoTickUpforce(float dt) {
  if (upforce.rate == 0) return;
  upforce.progress += upforce.rate * dt;
  if (upforce.progress > 1) upforce.progress = 1, upforce.rate = 0;
  // The fourth root makes the kick sharp at first: half of it is reached after a sixteenth of the
  // time.
  const float done = std::pow(upforce.progress, 0.25f);
  // Only the part not yet applied is added, so the player's own turning in between is kept.
  const float up = done * upforce.pitch - upforce.appliedPitch, aside = done * upforce.yaw - upforce.appliedYaw;
  upforce.appliedPitch += up, upforce.appliedYaw += aside;
  switch (link.type) {
    case PL_LINK_NONE:
      ClampPitch(pitch + up);
      (stance == PL_PRONE ? proneYaw : yaw) += aside;
      return;
    case PL_LINK_GUN:
      return;
    case PL_LINK_VEHICLE:
      link.SetGunPitch(link.pitch + up);
      link.SetGunYaw(link.yaw + aside);
      return;
    default:
      COM_message("DoTickUpforce() undef link: %d", link.type);
  }
}

void c_GM_player::AddShotKick() {
  shotKick = std::min(shotKick + 0.15f, 0.4f);
  if (IsLocalHuman()) GM_hud.actionHint.shot = 1;
}

void c_GM_player::StartLookShock(float strength) {
  // Strength 5 gives share 0, a factor of 0.9 for 0.2 s; 100 and above give share 1, a factor of
  // 0.3 for a full second.
  const float share = (std::min(strength, 100.0f) - 5) * 0.010526316f;
  const float slowest = 0.9f - 0.6f * share;
  // A shock weaker than the one still felt is ignored.
  if (slowest > speedFactor) return;
  speedFactor = stunFactor = slowest;
  stunTime = stunLen = 0.8f * share + 0.2f;
  if (IsLocalHuman()) GM_flow->SetShockTime(0.01f);
}

void c_GM_player::TickLookShock(float dt) {
  if (!(stunTime > 0)) return;
  stunTime -= dt;
  if (stunTime <= 0) {
    speedFactor = 1;
    return;
  }
  const float share = Ratio(stunTime, stunLen, 0);
  // Recovers evenly: from 0.3, half the time left gives 0.65.
  speedFactor = share * stunFactor + 1 - share;
  if (stunTime > 0.2f && IsLocalHuman()) GM_flow->SetShockTime(0.02f);
}

float c_GM_player::GetLadderWeight() const {
  if (ladder.phase != PL_LADDER_ON_BOTTOM && ladder.phase != PL_LADDER_ON_TOP && ladder.phase != PL_LADDER_ON_EXIT)
    return 1;
  // Full weight is reached halfway through the phase; a quarter of the way gives 0.5.
  return std::min(1.0f, 2 * Ratio(ladder.time, ladder.length, 1));
}

float c_GM_player::GetWeaponPoseWeight() const {
  if (link.type == PL_LINK_GUN || link.type == PL_LINK_VEHICLE) return 0;
  if (link.type != PL_LINK_NONE) return 1;
  const float climbing = ladder.ladder ? GetLadderWeight() : 0;
  // The strongest of overlay, ladder and way decides, so none can be hidden by a weaker one.
  return std::min({1 - anims.overlayWeight, 1 - climbing, 1 - wayBlend});
}

void c_GM_player::ToggleSeatView() {
  const s_GM_veh_seat* seat = link.GetSeat();
  if (!seat) return;
  if (GAM_options.GetViewMode() == GAM_VIEW_THIRD_PERSON) {
    // A seat that can only be seen from outside keeps the third-person view.
    if (!(seat->flags & SEAT_ONLY_OUTSIDE)) GAM_options.SetViewMode(GAM_VIEW_FIRST_PERSON);
  } else if (seat->camera) {
    GAM_options.SetViewMode(GAM_VIEW_THIRD_PERSON);
    GAM_camera_snap = 1;
  } else {
    GAM_options.SetViewMode(GAM_VIEW_FIRST_PERSON);
  }
}

void c_GM_player::DriveVehicleGun(float dt, const s_GM_pl_input& input) {
  if (input.jumpPressed) ToggleSeatView();
  const s_GM_veh_seat* seat = link.GetSeat();
  if (!seat) return;
  // A mounted gun takes over all the input, so the seat's own angles stay as they are.
  if (seat->gun) return DriveMountedWeapon(seat->gun, dt, input);
  if (seat->kind == SEAT_GUNNER)
    MoveTowards(&aimWeight, static_cast<float>(input.aimHeld != 0), 3 * dt);
  else
    aimWeight = 0;
  aimPosture = aimWeight;
  link.SetGunPitch(link.pitch - k_look_unit * (input.lookUp - input.lookDown));
  link.SetGunYaw(link.yaw - k_look_unit * (input.turnLeft - input.turnRight));
}

void s_GM_pl_link::SetGunPitch(float angle) {
  const s_GM_veh_seat* held = GetSeat();
  pitch = held ? std::max(held->pitch_min, std::min(angle, held->pitch_max)) : angle;
}

void s_GM_pl_link::SetGunYaw(float angle) {
  const s_GM_veh_seat* held = GetSeat();
  // Wrapping comes before the limits, so a full turn carries on at the other end: with yaw_min at
  // -3.14, an angle of 3.5 becomes about -2.78.
  if (held && held->flags & SEAT_FULL_CIRCLE) angle = held->yaw_min + Wrap(angle - held->yaw_min, k_two_pi);
  yaw = held ? std::max(held->yaw_min, std::min(angle, held->yaw_max)) : angle;
}

void c_GM_player::DriveMountedWeapon(c_GM_mwp* gun, float dt, const s_GM_pl_input& input) {
  MoveTowards(&aimWeight, static_cast<float>(input.aimHeld != 0), 3 * dt);
  aimPosture = aimWeight;
  const float turn_by = k_look_unit * (input.turnLeft - input.turnRight);
  const float lift_by = k_look_unit * (input.lookUp - input.lookDown);
  // A leftover against the new direction is dropped, so reversing takes effect at once: 0.3 left
  // over and -0.1 asked gives -0.1.
  if (link.gunTurn[0] * turn_by < 0) link.gunTurn[0] = 0;
  if (link.gunTurn[1] * lift_by < 0) link.gunTurn[1] = 0;
  // What the gun could not follow is left over for the next frames.
  gun->TurnByInput(dt, turn_by + link.gunTurn[0], lift_by + link.gunTurn[1], &link.gunTurn[0], &link.gunTurn[1]);
  if (input.fireHeld) gun->RequestFire();
  // Relies on both input fields being 0 or 1, as they are multiplied by the key bits.
  const u32 keys = input.fireModeHeld * WKEY_HELD | input.fireModePressed * WKEY_PRESSED;
  if (keys && gun->weapon) gun->weapon->SwitchBatch(keys);
}
