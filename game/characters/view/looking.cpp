// Turns the input record into the view and into the weights that animation, weapon and camera use.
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
constexpr float LOOK_UNIT = 0.01f;  // radians in one unit of the input

// Stops exactly at the target: from 0.9 towards 1 with a step of 0.25 it adds just 0.1. The step
// must not be negative, or the bounds of the clamp would cross.
void MoveTowards(float* value, float target, float step) { *value += std::clamp(target - *value, -step, step); }

// There is room for a head at that height above the feet.
bool IsRoomAbove(const c_GM_player& player, float height) {
  // The height given is that of the sphere's centre, so a probe at 1.04 needs room up to 1.32.
  s_sphere head{{}, 0.28f};
  s_COL_obj probe;
  probe.count = 1;
  probe.sph = &head;
  probe.pos = player.pos + c_Vector3(0, 0, height);
  return COL_OBJ_NoCollideStatic(&probe, 0, COL_MASK_STATIC, player.collision.shape);
}

// The held key reverses the toggle: while aiming is toggled on, holding the key lowers the weapon.
bool IsAimWished(const s_GM_pl_input& input, u32 toggle) { return (input.aim_held != 0) != (toggle != 0); }

// In a seat or at a gun.
void AimSeated(c_GM_player* player, float dt, const s_GM_pl_input& input) {
  s_GM_pl_aim& aim = player->aim;
  if (input.aim_toggle) aim.toggle = !aim.toggle;
  MoveTowards(&aim.weight, static_cast<float>(IsAimWished(input, aim.toggle)), 3 * dt);
}

// A human sprints by keys, and forward must be among them. An AI gives a direction instead, which
// has to lie within about 37 degrees of its view (cosine 0.8), so it does not sprint sideways or
// backwards.
bool IsSprintWished(const c_GM_player& player, const s_GM_pl_input& input) {
  if (!input.sprint) return false;
  if (!player.ai) return input.forward && !input.backward;
  c_Vector3 dir = input.move_dir;
  dir.Normalize();
  return dir.x * std::sin(player.view.yaw) + dir.y * std::cos(player.view.yaw) >= 0.8f;
}

// The weights choose the entry, not the keys, so accuracy changes once the movement has really
// faded in or out. Stance matters only while standing still; when moving, aiming goes before
// running. The limit on the stance keeps the index inside the tables.
const s_GM_BatchAccuracy& GetAccuracy(const s_GM_WeapBatch& batch, const c_GM_player& player) {
  const u32 stance = std::min<u32>(player.stance.now, PL_PRONE);
  const bool aiming = player.aim.weight > 0.9f;
  if (player.gait.moving < 0.1f) return aiming ? batch.aim_still[stance] : batch.still[stance];
  if (aiming) return batch.aim_move;
  return player.gait.sprinting < 0.1f ? batch.walk : batch.run;
}
}  // namespace

// Returns the change of yaw, which TickLook turns into sway. The stun factor counts squared: at
// 0.5 the view turns at a quarter of its speed. Centring the view overrides looking up and down in
// the same tick.
float c_GM_player::Turn(const s_GM_pl_input& input) {
  const float rate = stun.speed_factor * stun.speed_factor * input.look_rate * LOOK_UNIT;
  if (input.centre_view)
    view.pitch = 0;
  else
    ClampPitch(view.pitch + rate * (input.look_down - input.look_up));
  const float turned = rate * (input.turn_right - input.turn_left);
  view.yaw += turned;
  return turned;
}

void c_GM_player::TickLook(float dt, const s_GM_pl_input& input) {
  const float turned = Turn(input);
  // The power makes the decay independent of the frame rate: after a second without turning 5
  // percent of the sway is left, however many ticks it took.
  view.turn_sway = std::clamp(std::pow(0.05f, dt) * view.turn_sway + 0.5f * turned, -1.0f, 1.0f);
  FollowViewYaw(dt, gait.keys != 0);
}

// Keeps two weights for aiming: weight is for the weapon and drops when the gun is blocked, while
// posture is for the body and stays up. At 4 per second a full change takes a quarter of a second.
void c_GM_player::TickAimAndLean(float dt, const s_GM_pl_input& input) {
  if (input.aim_toggle) aim.toggle = !aim.toggle;
  const c_weap* weapon = GetCurWeapon();
  const bool aims = IsAimWished(input, aim.toggle) && weapon && !weapon->IsBusy();
  MoveTowards(&aim.weight, aims && !gun_block.IsBlocked(), 4 * dt);

  // Who crouches rises to aim, so a low ceiling keeps the posture down although the weapon may
  // still aim.
  const bool rises = aims && (stance.now != PL_CROUCH || IsRoomAbove(*this, 1.04f));
  MoveTowards(&aim.posture, static_cast<float>(rises), 4 * dt);
  state_flags = rises ? state_flags | PL_AIM_RISING : state_flags & ~PL_AIM_RISING;

  TickSprintWeights(dt, input.sprint || input.IsMoving(), IsSprintWished(*this, input));
  // With both lean keys held, right wins.
  MoveTowards(&aim.lean, input.lean_right ? 1.0f : input.lean_left ? -1.0f : 0.0f, 4 * dt);
}

// Sprinting out of a crouch also needs headroom, and without it the wish is dropped before both
// the weight and the flag are set, so the two agree. Walking fades in over a third of a second and
// out over a quarter.
void c_GM_player::TickSprintWeights(float dt, bool moving, bool sprinting) {
  if (sprinting && stance.now == PL_CROUCH && !IsRoomAbove(*this, 1.14f)) sprinting = false;
  MoveTowards(&gait.sprinting, static_cast<float>(sprinting), 4 * dt);
  state_flags = sprinting ? state_flags | PL_SPRINTING : state_flags & ~PL_SPRINTING;
  MoveTowards(&gait.moving, static_cast<float>(moving), (moving ? 3 : 4) * dt);
}

void c_GM_player::SetAnimRequest(const s_GM_pl_input& input) {
  const c_weap* weapon = GetCurWeapon();
  // The assignment replaces the whole record, so what the last tick requested is gone. A linked
  // character leaves right after this with nothing but its aiming set.
  net_state = {.aiming = IsAimWished(input, aim.toggle) && !binoculars.up && !(weapon && weapon->IsBusy())};
  if (link.type != PL_LINK_NONE) return;  // a passenger aims, too
  // The weight is asked and not the key, so the request follows the sprint as it is seen and
  // outlasts the key until the weight has sunk to a half.
  if (gait.sprinting > 0.5f) {
    net_state.moving = net_state.sprinting = true;
  } else if (input.IsMoving()) {
    net_state.moving = true;
    // Forward and backward go before the sideways keys, so a diagonal run forward counts as 0.
    net_state.direction = input.forward ? 0 : input.backward ? 1 : input.strafe_left ? 2 : 3;
  }
  net_state.prone = stance.now == PL_PRONE;
  // Aiming cancels the sprint but leaves moving set.
  if (net_state.aiming) net_state.sprinting = false;
}

void c_GM_player::TickSpread(float dt) {
  const c_weap* weapon = GetCurWeapon();
  const s_GM_WeapBatch* batch = weapon ? weapon->GetCurBatch() : nullptr;
  if (!batch) {
    recoil.spread = recoil.shot_kick = 0;
    return;
  }
  // What a shot has added goes with its kick, but not quite: fast fire scatters more and more.
  constexpr float LEFT_AFTER_KICK = 0.2f;
  // The number of kick lengths that pass in this tick. At a rate of 10 and a tick of 0.05 it is
  // 0.5, and the power below keeps about 45 percent of shot_kick. Without shots or with a rate of
  // 0 the kick is cleared at once.
  const float kicks = batch->shots.empty() ? 0 : dt * batch->shots[0].recoil[RECOIL_STAND].rate;
  recoil.shot_kick = kicks > 0 && recoil.shot_kick > 0.001f ? recoil.shot_kick * std::pow(LEFT_AFTER_KICK, kicks) : 0;
  const s_GM_BatchAccuracy& accuracy = GetAccuracy(*batch, *this);
  // A spread above the present limit is cut at once, as when a runner stops and aims; below the
  // limit it moves gradually towards the least value, up or down.
  if (recoil.spread > accuracy.most)
    recoil.spread = accuracy.most;
  else
    MoveTowards(&recoil.spread, accuracy.least, dt * batch->spread_change);
}

float s_GM_pl_recoil::GetSpread() const { return spread + 0.4f * shot_kick; }

// Returns a factor of the view, where 1 is no zoom. Binoculars go before a held team command, and
// that before any weapon. An aim_zoom of 0.5 at half the aim weight gives 0.75; without a weapon
// the result stays 1.
float c_GM_player::GetViewZoom() const {
  if (binoculars.up) return 0.15f;
  if (team_cmd.IsHoldingCommand()) return team_cmd.GetTurnFactor();
  const c_weap* weapon = GetCurWeapon();
  if (link.type == PL_LINK_GUN) weapon = link.gun ? link.gun->weapon : nullptr;
  if (const s_GM_veh_seat* seat = link.GetSeat()) {
    // These seats return before the weapon in the hands could zoom the view.
    if (seat->kind == SEAT_PLAIN || seat->kind == SEAT_DRIVER) return 1;
    if (seat->kind == SEAT_GUN) weapon = seat->gun ? seat->gun->weapon : nullptr;
  }
  return 1 + aim.weight * ((weapon ? weapon->type->aim_zoom : 1) - 1);
}

void c_GM_player::GetAimSwayOffset(c_Vector3* out) const {
  *out = {};
  if (binoculars.up) {
    *out = {sway.pos[0], 0, sway.pos[1]};
    return;
  }
  const c_weap* weapon = GetCurWeapon();
  if (!weapon || aim.weight == 0) return;
  const float limit = weapon->type->aim_hold_limit;
  // The sway grows with the time the aim is held: 1.5 seconds at a limit of 6 give a quarter of
  // it. A limit near 0 gives the full sway and avoids the division.
  const float tired = limit > 0.01f ? weapon->aim_hold / limit : 1;
  *out = {tired * weapon->sway.x, 0, tired * weapon->sway.y};
}

void s_GM_pl_recoil::StartWeaponKick(const s_GM_RecoilForce* kick) {
  // Clearing also forgets how much of the last kick was applied. What was left of that kick is
  // dropped, and the new one starts from the present view.
  climb = {};
  climb.pitch = GAM_WEAP_DrawKick(kick->pitch);
  climb.yaw = GAM_WEAP_DrawKick(kick->yaw);
  climb.progress = 0;
  climb.rate = kick->rate;
}

void c_GM_player::DoTickUpforce(float dt) {
  if (recoil.climb.rate == 0) return;
  recoil.climb.progress += recoil.climb.rate * dt;
  if (recoil.climb.progress > 1) {
    recoil.climb.progress = 1;
    recoil.climb.rate = 0;
  }
  // The fourth root makes the kick start hard and ease out: at a progress of 0.0625 half of it is
  // done. Only the difference to what was already applied is added, so the player's own turning in
  // between is kept.
  const float done = std::pow(recoil.climb.progress, 0.25f);
  const float up = done * recoil.climb.pitch - recoil.climb.applied_pitch;
  const float aside = done * recoil.climb.yaw - recoil.climb.applied_yaw;
  recoil.climb.applied_pitch += up;
  recoil.climb.applied_yaw += aside;
  switch (link.type) {
    case PL_LINK_NONE:
      ClampPitch(view.pitch + up);
      (stance.now == PL_PRONE ? lying.yaw : view.yaw) += aside;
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
  // Three quick shots take it to 0.15, 0.3 and then the limit of 0.4. TickSpread lets it fade, and
  // GetSpread adds 0.4 of it, at most 0.16.
  recoil.shot_kick = std::min(recoil.shot_kick + 0.15f, 0.4f);
  anims.ShowShot();
  if (IsLocalHuman()) GM_hud.action_hint.shot = true;
}

void c_GM_player::StartLookShock(float strength) {
  // Maps a strength of 5 to 0 and of 100 to 1. A strength of 52.5 gives 0.5, which means a slowest
  // factor of 0.6 for 0.6 seconds.
  const float share = (std::min(strength, 100.0f) - 5) * 0.010526316f;
  const float slowest = 0.9f - 0.6f * share;
  // A shock weaker than the slowness still in force changes nothing, so it cannot speed the player
  // up.
  if (slowest > stun.speed_factor) return;
  stun.speed_factor = stun.slowest = slowest;
  stun.time = stun.length = 0.8f * share + 0.2f;
  if (IsLocalHuman()) GM_flow->SetShockTime(0.01f);
}

void c_GM_player::TickLookShock(float dt) {
  if (!(stun.time > 0)) return;
  stun.time -= dt;
  if (stun.time <= 0) {
    stun.speed_factor = 1;
    return;
  }
  const float share = Ratio(stun.time, stun.length, 0);
  // Goes back to 1 in a straight line: with a slowest factor of 0.6 and half the time left, it is
  // 0.8.
  stun.speed_factor = share * stun.slowest + 1 - share;
  if (stun.time > 0.2f && IsLocalHuman()) GM_flow->SetShockTime(0.02f);
}

static void ToggleSeatView(const c_GM_player& p) {
  const s_GM_veh_seat* seat = p.link.GetSeat();
  if (!seat) return;
  if (GAM_options.GetViewMode() == GAM_VIEW_THIRD_PERSON) {
    // A seat that allows only the outside view keeps it.
    if (!(seat->flags & SEAT_ONLY_OUTSIDE)) GAM_options.SetViewMode(GAM_VIEW_FIRST_PERSON);
  } else if (seat->camera) {
    GAM_options.SetViewMode(GAM_VIEW_THIRD_PERSON);
    // The camera has to jump to its new place instead of gliding there from the old one.
    GAM_camera_snap = true;
  } else {
    GAM_options.SetViewMode(GAM_VIEW_FIRST_PERSON);
  }
}

void c_GM_player::DriveVehicleGun(float dt, const s_GM_pl_input& input) {
  // This comes before the branches, so the view can be switched in every kind of seat.
  if (input.jump_pressed) ToggleSeatView(*this);
  const s_GM_veh_seat* seat = link.GetSeat();
  if (!seat) return;
  if (seat->gun) return DriveMountedWeapon(seat->gun, dt, input);
  if (seat->kind == SEAT_GUNNER) {
    AimSeated(this, dt, input);
  } else {
    aim.weight = 0;
    aim.toggle = false;  // or he would aim by himself once he sits elsewhere
  }
  aim.posture = aim.weight;
  link.SetGunPitch(link.pitch - LOOK_UNIT * (input.look_up - input.look_down));
  link.SetGunYaw(link.yaw - LOOK_UNIT * (input.turn_left - input.turn_right));
}

void s_GM_pl_link::SetGunPitch(float angle) {
  const s_GM_veh_seat* held = GetSeat();
  pitch = held ? std::max(held->pitch_min, std::min(angle, held->pitch_max)) : angle;
}

void s_GM_pl_link::SetGunYaw(float angle) {
  const s_GM_veh_seat* held = GetSeat();
  // Counting whole turns from yaw_min lets the gun pass the end of its range and come in on the
  // other side, where the clamp below would otherwise stop it.
  if (held && held->flags & SEAT_FULL_CIRCLE) angle = held->yaw_min + Wrap(angle - held->yaw_min, TWO_PI);
  yaw = held ? std::max(held->yaw_min, std::min(angle, held->yaw_max)) : angle;
}

void c_GM_player::DriveMountedWeapon(c_GM_mwp* gun, float dt, const s_GM_pl_input& input) {
  AimSeated(this, dt, input);
  aim.posture = aim.weight;
  // Left and up are positive here, the reverse of the signs in Turn.
  const float turn_by = LOOK_UNIT * (input.turn_left - input.turn_right);
  const float lift_by = LOOK_UNIT * (input.look_up - input.look_down);
  // A remainder against the new input is dropped, so that the gun reacts at once when the player
  // reverses. With 0.3 left over and an input of -0.02 it is asked for -0.02 and not for 0.28.
  if (link.gun_turn[0] * turn_by < 0) link.gun_turn[0] = 0;
  if (link.gun_turn[1] * lift_by < 0) link.gun_turn[1] = 0;
  // What the gun could not follow is left over for the next frames.
  gun->TurnByInput(dt, turn_by + link.gun_turn[0], lift_by + link.gun_turn[1], &link.gun_turn[0], &link.gun_turn[1]);
  if (input.fire_held) gun->RequestFire();
  const u32 keys = input.fire_mode_held * WKEY_HELD | input.fire_mode_pressed * WKEY_PRESSED;
  if (keys && gun->weapon) gun->weapon->SwitchBatch(keys);
}
