// The frame of a weapon: timers, scripts, the fire cycle and the shots that leave in it.
#include <algorithm>
#include <utility>

#include "base/numbers.h"
#include "base/random.h"
#include "engine/core/messages.h"
#include "engine/render/lighting.h"
#include "engine/render/scene_draw.h"
#include "engine/scene/node.h"
#include "engine/sound/controls.h"
#include "engine/sound/sounds.h"
#include "game/ai/agent.h"
#include "game/ai/alerts.h"
#include "game/ai/level_ai.h"
#include "game/characters/first_person_hands.h"
#include "game/characters/player.h"
#include "game/core/game_flow.h"
#include "game/core/measured.h"
#include "game/core/retire.h"
#include "game/core/running_game.h"
#include "game/core/script/sc_records.h"
#include "game/core/settings/known_settings.h"
#include "game/level/level.h"
#include "game/players/who_plays.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/vehicles/vehicle.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_system.h"

namespace {

constexpr float PUT_AWAY_HELD = 0.000001f;  // the weapon stays away, but not for ever running out of time
constexpr float SCOPE_ZOOM = 0.2f;          // below: a shot shakes the picture
constexpr u32 SOUND_FLAGS_SHOT = SNDS_PLACED | SNDS_PRIO_SHOT, SOUND_FLAGS_OWN = SOUND_FLAGS_SHOT | SNDS_AT_LISTENER;

// With no control record from the level there is no limit; with one, both the weapons flag and the
// weapon scripts flag must be set.
bool AreOwnScriptsAllowed() {
  const s_SC_PC_Control* const allowed = GM_level.GetPcControl();
  return !allowed || (allowed->allowed[PC_WEAPONS] && allowed->allowed[PC_WEAPON_SCRIPTS]);
}

float RandomShare() { return GAM_FRandSym(1); }

}  // namespace

// The steps have a fixed order, and several end the frame early: being put away, a reload in
// progress and a mode switch each keep the fire cycle from advancing. Scripts run early and can
// retire the weapon, so that is tested right after them and again after the shots.
void c_weap::DoTick(float dt, bool in_hand, const s_GM_pl_input* input) {
  if (burst_time > 0) burst_time -= dt;
  TickCamShock(dt);
  TickScripts(dt, in_hand, input);
  if (GM_IsRetired(this) || TickPutAway(dt)) return;
  TickSway(dt);
  const c_GM_player* const shooter = GetUser();
  if (!shooter) return;
  if (GetCurBatch() && input) TickAutoReload(in_hand);
  flash.Tick(dt);
  if (reload_signal > 0) reload_signal -= dt;
  if (TickReload(dt, in_hand)) return;
  if (switch_time > 0) {
    switch_time -= dt;
    return;
  }
  // A new batch is taken over only between shots. Changing it in mid-cycle would measure the
  // running readiness against the shot times of another batch.
  if (readiness >= 1) batch = wanted_batch;  // whose magazine the HUD shows and the next reload fills
  TickBayonet(dt);
  bool special = false;
  if (const s_GM_WeapBatch* const fired = ChooseFireBatch(dt, shooter, &special)) TickFireCycle(dt, *fired, special);
  if (GM_IsRetired(this) || readiness < 1) return;
  // The exchange clears the request before in_hand is looked at, so a reload asked for while the
  // weapon is not in hand is dropped, not kept for later.
  if (std::exchange(reload_asked, false) && in_hand) Reload(true, true);
}

// ---- timers ----

void c_weap::TickCamShock(float dt) {
  if (shock.state == shock.RISES) {
    shock.time += dt;
    if (shock.time >= shock.record->rise) {
      shock.state = shock.FALLS;
      // The falling phase counts down from its full length, so time over length gives the strength
      // in both phases. With a rise of 0.1 and a fall of 0.4, time 0.05 on the way up and 0.2 on
      // the way down both give half the shock.
      shock.time = shock.record->fall;
    }
  } else if (shock.state == shock.FALLS) {
    shock.time -= dt;
    if (shock.time <= 0) shock.state = shock.IDLE;
  }
}

void c_weap::GetCamShock(c_Vector3* out) const {
  *out = {};
  if (shock.state == shock.IDLE) return;
  const float length = shock.state == shock.RISES ? shock.record->rise : shock.record->fall;
  *out = (shock.record->base + shock.random) * Ratio(shock.time, length, 0);
}

void c_weap::TickScripts(float dt, bool in_hand, const s_GM_pl_input* input) {
  const c_PROF3_Scope measured(PROF_WEAPON_SCRIPTS);
  // The weapon's own script still ticks when the weapon is not in hand, but then sees null as
  // input. The script for a mounted weapon gets the input unfiltered.
  const s_GM_pl_input* const seen = in_hand ? input : nullptr;
  if (weap_script && (!owner || !owner->IsLocalHuman() || AreOwnScriptsAllowed()))
    ScrWeap_DoTick(dt, in_hand, seen, in_hand && owner && owner->gun_block.IsBlocked());
  if (mwp_script) ScrWeap_DoTick(dt, in_hand, input, false);
  if (in_hand && !IsInOwnView()) Scr3pv_Tick(dt);
}

// Returns true as long as the weapon is away, including the frame in which the time runs out, so
// DoTick does nothing more with it.
bool c_weap::TickPutAway(float dt) {
  if (!(put_away > 0)) return false;
  put_away -= dt;
  if (put_away > 0) return true;
  if (put_away_hold) {
    // The tiny positive rest makes the first test succeed again next frame, which repeats this
    // branch and keeps the weapon away while the hold flag stays set.
    put_away = PUT_AWAY_HELD;
  } else if (owner) {
    owner->inventory.RemoveWeapon(type->id);
  }
  return true;
}

void c_weap::TickSway(float dt) {
  const u32 stance = owner ? std::min<u32>(owner->stance.now, 2) : 0;
  const float period = type->swing_period[stance], amplitude = type->swing[stance];
  // Sway exists only while the owner aims at least partly. Clearing the whole state also zeroes
  // the timer, so the next aiming draws a new target at once.
  if (!owner || owner->aim.weight == 0 || !(period > 0)) {
    sway = {};
    return;
  }
  sway.timer -= dt;
  if (sway.timer <= 0) {
    sway.timer = period;
    sway.target_x = amplitude * RandomShare();
    sway.target_y = amplitude * RandomShare();
  }
  // Raising to the power of dt makes the smoothing independent of the frame rate: two steps of 0.5
  // keep the same 0.8 of the old velocity as one step of 1.
  const float kept = std::pow(0.8f, dt);
  c_Vector3 way(sway.target_x - sway.x, sway.target_y - sway.y, 0);
  way.Normalize();
  // The speed covers the full amplitude in a third of the period: amplitude 0.2 and period 3 give
  // 0.2 per unit of time.
  way *= amplitude / period * 3;
  sway.vx = (1 - kept) * way.x + kept * sway.vx;
  sway.vy = (1 - kept) * way.y + kept * sway.vy;
  sway.x += dt * sway.vx;
  sway.y += dt * sway.vy;
}

// The caller must have checked that there is a current batch, as it is dereferenced here without a
// test.
void c_weap::TickAutoReload(bool in_hand) {
  const s_GM_WeapBatch& current = *GetCurBatch();
  const s_GM_Magazine& magazine = type->magazines[current.magazine];
  u32& loaded = rounds[current.magazine];
  // The count is unsigned, so one that was taken below zero becomes huge; any count above the
  // capacity is treated as an empty magazine.
  if (loaded > magazine.capacity) loaded = 0;
  // Compares with what one cycle of the batch needs, not with zero: a batch of 3 rounds reloads
  // with 2 left. Magazines of zero capacity are not reloaded here.
  if (owner && in_hand && magazine.capacity && !IsOwnerChanging() && readiness >= 1 && reload_left <= 0 &&
      loaded < current.rounds && owner->inventory.GetAmmo(magazine.ammo))
    Reload(true, true);
}

bool c_weap::TickReload(float dt, bool in_hand) {
  if (!(reload_left > 0)) return false;
  // Losing the weapon from the hands or starting a change cancels the reload. Readiness goes back
  // to 1 so that the weapon is not left in the middle of a cycle, and false lets the frame
  // continue. Rounds already filled by earlier steps stay.
  if (!in_hand || IsOwnerChanging()) {
    reload_left = 0;
    readiness = 1;
    return false;
  }
  const u32 index = GetHudMagazineId();
  reload_left -= dt;
  if (reload_left <= 0) {
    readiness = 1;
    FillMagazine(index, 0, true);
    return true;
  }
  const float before = reload_time;
  reload_time += dt;
  const s_GM_Magazine& magazine = type->magazines[index];
  // Each step belongs to the one frame whose interval contains its time. The interval includes its
  // start and not its end, so a step on a frame boundary is filled exactly once.
  for (u32 i = 0; i < magazine.step_count; i++)
    if (magazine.step_rounds[i] && before <= magazine.step_time[i] && magazine.step_time[i] < reload_time)
      FillMagazine(index, magazine.step_rounds[i], true);
  return true;
}

void c_weap::TickBayonet(float dt) {
  // The outer test makes the script call happen once, in the frame where the signal crosses zero.
  if (bayonet_signal > 0) {
    bayonet_signal -= dt;
    if (bayonet_signal <= 0) Scr3pv_SetBayonet();
  }
  if (toggle_time > 0) toggle_time -= dt;
}

void c_weap::TickAimHold(float dt, const c_GM_player* shooter) {
  if (shooter->aim.weight > 0.9f) {
    aim_hold = std::min(aim_hold + dt, type->aim_hold_limit);
  } else {
    // Recovery is scaled by the limit, so going from full to empty takes about 3 units of time for
    // every weapon: with a limit of 6 it falls by 1.98 per unit.
    aim_hold = std::max(aim_hold - dt * type->aim_hold_limit * 0.33f, 0.0f);
  }
}

// ---- the fire cycle ----

const s_GM_WeapBatch* c_weap::ChooseFireBatch(float dt, const c_GM_player* shooter, bool* special) {
  *special = true;
  // A bayonet thrust goes before a butt stroke, and both before the normal batch. While either
  // runs, its own timer falls and the aim hold is left as it was.
  if (thrust_time > 0 && type->bayonet) {
    thrust_time -= dt;
    return &type->bayonet->thrust;
  }
  if (stroke_time > 0 && type->butt_hit) {
    stroke_time -= dt;
    return type->butt_hit.get();
  }
  *special = false;
  TickAimHold(dt, shooter);
  // A full readiness means that no cycle is running, and null tells DoTick to skip the fire cycle.
  return readiness >= 1 ? nullptr : GetCurBatch();
}

void c_weap::TickFireCycle(float dt, const s_GM_WeapBatch& fired, bool special) {
  const float before = readiness;
  readiness += dt * fired.GetRate();
  // One aim is shared by the events of this frame, so pellets leaving together start from the same
  // point and direction. The next frame aims afresh.
  s_Aim aim;
  for (const s_GM_ShotEvent& event : fired.shots) {
    // An event fires in the frame whose interval reaches past its time. From 0.2 with rate 5 and
    // dt 0.05 readiness becomes 0.45: an event at 0.2 fires now, one at 0.45 waits for the next
    // frame.
    if (before <= event.time && event.time < readiness) FireEvent(event, fired, special, &aim);
    if (GM_IsRetired(this)) return;
  }
  // Clamped only after the loop, so that the overshoot past 1 can still release events at the very
  // end of the cycle.
  readiness = std::min(readiness, 1.0f);
}

void c_weap::FireEvent(const s_GM_ShotEvent& event, const s_GM_WeapBatch& fired, bool special, s_Aim* aim) {
  c_GM_player* const shooter = GetUser();
  if (!shooter) return;
  if (!special) {
    if (mwp) {
      mwp->OnShot(shooter, event.flash_time);
    } else {
      flash.Start(event.flash_time, type->flash_turn);
    }
  }
  const bool first = !aim->known;
  if (first) {
    // A failed aim leaves known unset, so the next event of the frame tries again as the first
    // one.
    if (!Aim(shooter, aim)) return;
    if (!special) shooter->AddShotKick();  // this shot has its aim, only the next one suffers
    if (!special) GAM_Measured(PROF_WEAPON_SCRIPTS, [&] { IsInOwnView() ? type->SCR_Shot(this) : Scr3pv_Shot(); });
    GAM_Measured(PROF_WEAPON_ALERTS, [&] { AlertByShot(aim->start, fired.hear_distance, shooter); });
  }
  AddMuzzleLight(event, aim->start, &aim->direction);
  c_Vector3 direction = aim->direction;
  // The spread is drawn anew for each event on a copy, so the shared aim stays exact for the
  // light, the fire line and later events.
  if (event.spread != 0)
    for (int axis = 0; axis < 3; axis++) direction[axis] += GAM_FRandSym(event.spread);
  if (GM_weapons.GetMissileType(event.missile)) {
    s_GM_ShotRequest request{event.missile, shooter, aim->start, direction};
    // The tracer share is in percent: with 20, the values 0 to 19 out of 100 give a tracer.
    // Thrusts and strokes leave none.
    request.tracer = !special && crt_rand() % 100 < fired.tracers;
    request.first_event = first;
    request.has_sound = event.sounds.normal != 0;
    GM_weapons.SendShot(request);
  }
  // From here on the shooter is used again, so the weapon must still have the same user as before
  // the missile was sent.
  if (GetUser() != shooter) return;  // the scripts of those who were hit may do anything
  PlayShotSound(event, shooter, aim->start);
  if (first && !special && owner && owner->IsLocalPlayer()) GM_fpv.SetAction(owner, FPV_SHOOT, nullptr, 0);
  if (fired.flags & WBF_LOUD) GM_AI_OnLoudShot(aim->start, shooter, 0);
  if (first && !special && owner) Play3pvShotAnim();
  if (shooter->IsLocalHuman()) shooter->fire_line.Set(aim->start, aim->direction);
  if (owner) ApplyRecoil(event, fired);
}

// ---- aiming ----

bool c_weap::Aim(const c_GM_player* shooter, s_Aim* aim) {
  if (type->aim_zoom < SCOPE_ZOOM && IsInOwnView() && shooter->aim.weight > 0.1f) GM_flow->SetShockTime(0.2f);
  if (shooter->ai) shooter->ai->situation.fire_started = true;
  if (owner) {
    if (!AimByLink(aim)) return false;
  } else {
    aim->start = mwp->GetMuzzlePos();
    aim->direction = mwp->GetAimDir();
  }
  aim->known = true;
  return true;
}

bool c_weap::AimByLink(s_Aim* aim) const {
  // Half of the recoil spread is used: 0.1 gives 0.05, which the option below turns into 0.2 for a
  // local human in multiplayer who is not fully aimed.
  float spread = owner->recoil.GetSpread() * 0.5f;
  if (GNT_game.IsMultiplayer() && owner->IsLocalHuman() && owner->aim.weight < 1 && OPT_IsOn("srv.vietnammode"))
    spread *= 4;
  const float pitch = spread > 0 ? GAM_FRandSym(spread) : 0, yaw = spread > 0 ? GAM_FRandSym(spread) : 0;
  if (owner->link.type == PL_LINK_NONE) {
    c_Vector3 angles, sway_offset;
    owner->GetWorldViewPos(&aim->start, &angles);
    if (!owner->ai) owner->GetAimSwayOffset(&sway_offset);
    c_GM_player::GetDirFromAngles({angles.x + sway_offset.x + pitch, 0, angles.z + sway_offset.z + yaw},
                                  &aim->direction);
    return true;
  }
  if (const s_GM_veh_seat* const seat = owner->link.type == PL_LINK_VEHICLE ? owner->link.GetSeat() : nullptr) {
    c_Vector3 up;
    if (seat->gun) {
      // The gun of a seat points where it is turned, so pitch and yaw from the recoil are not
      // applied to it, unlike to a shot along the seat's camera.
      aim->start = seat->gun->GetMuzzlePos();
      aim->direction = seat->gun->GetAimDir();
    } else {
      seat->GetCameraVectors(owner, &aim->start, &aim->direction, &up, false, yaw, pitch);
    }
    return true;
  }
  // Reached for other links and for a vehicle link without a seat. False makes FireEvent give up
  // the event before a missile, sound or light comes of it.
  COM_message("this->pl->GetLinkType() unsupported");
  return false;
}

// ---- what a shot shows and sounds like ----

bool c_weap::IsBurstHeard(c_GM_player* shooter) const {
  // A computer-controlled shooter keeps the timer itself; for others the weapon's own burst_time
  // counts, which DoTick runs down.
  return (shooter->ai ? shooter->ai->burst_sound_timer : burst_time) > 0;
}

void c_weap::PlayShotSound(const s_GM_ShotEvent& event, c_GM_player* shooter, const c_Vector3& at) const {
  if (!event.sounds.normal || (shooter->ai && IsBurstHeard(shooter))) return;
  const c_PROF3_Scope measured(PROF_WEAPON_SOUNDS);
  const u32 sound = event.ChooseSound(at);
  if (IsInOwnView()) {
    SNDS_PlaySound(nullptr, sound, COM_SndCtrl_Create(nullptr, SND_CTRL_CAMERA, 0), SND_CTRL_CAMERA, nullptr,
                   SOUND_FLAGS_OWN, nullptr, 0);
  } else {
    GAM_WEAP_PlaySound(sound, at, SOUND_FLAGS_SHOT);
  }
}

void c_weap::AddMuzzleLight(const s_GM_ShotEvent& event, const c_Vector3& start, const c_Vector3* direction) const {
  // A base radius of zero marks an event without a light, whatever its random part is.
  if (event.light_radius.base == 0 || !REN_GetVideoOpt()->muzzle_lights) return;
  const auto value = [](const s_GM_ShotEvent::s_Range& range) { return range.base + GAM_FRandSym(range.random); };
  s_lig_light light;
  light.colour = event.light_colour;
  light.radius = value(event.light_radius);
  light.const_f = value(event.light_const);
  light.linear_f = value(event.light_linear);
  light.flags = LF_OWN_POSITION;
  light.position = start;
  // Moves a carried weapon's light forward along the shot. A mounted weapon already starts at its
  // muzzle, and ApplyShotEvent has no direction to give.
  if (owner && direction) light.position += *direction;
  for (int axis = 0; axis < 3; axis++) light.position[axis] += GAM_FRandSym(0.1f);
  COM_ExLight_Add(&light, value(event.light_time));
}

void c_weap::ApplyRecoil(const s_GM_ShotEvent& event, const s_GM_WeapBatch& fired) {
  const bool moves = owner->stance.now != PL_PRONE && owner->vel.Length2() > 0.5f * 0.5f;
  const u32 stance = moves ? u32{RECOIL_MOVE} : std::min<u32>(owner->stance.now, PL_PRONE) * 2;
  // The kicks come in pairs for each stance, not aimed and then fully aimed, so stance 1 with full
  // aim takes entry 1 * 2 + 1 = 3.
  owner->recoil.StartWeaponKick(&event.recoil[stance + (owner->aim.weight >= 1)]);
  owner->recoil.spread += fired.shot_spread;
}

void c_weap::Play3pvShotAnim() {
  if (owner->link.type != PL_LINK_NONE || owner->anims.HasBlockingOverlay() || owner->IsAIOnWayObject()) return;
  const bool aimed = owner->aim.weight == 1;
  if (GetCurBatch()->flags & WBF_STANCE_ANIM) {
    if (owner->stance.now > PL_CROUCH) return;
    // Relies on each not-aimed slot directly following its aimed one.
    const u32 slot = (owner->stance.now ? W3PV_CROUCH_AIM_SHOOT : W3PV_STAND_AIM_SHOOT) + !aimed;
    if (c_ske_stream* const stream = type->anims_3pv[slot])
      owner->anims.PlayUserAnim(stream, 0.001f, 0.001f, 1, 0, nullptr, 0, PL_OVERLAY_BODY, 0);
    return;
  }
  // A body halfway between the two poses plays nothing, as the list below covers only fully aimed
  // and not aimed at all.
  if (!aimed && owner->aim.weight != 0) return;
  // Numbers of the body's animations over which each of them plays: aimed and not, standing and crouching.
  static constexpr u32 BODIES[4][12] = {{8, 60, 61, 62, 63, 1000},
                                        {0, 30, 31, 32, 33, 34, 38, 70, 1000},
                                        {208, 260, 261, 262, 263, 1000},
                                        {200, 230, 231, 232, 233, 270, 380, 381, 382, 383, 1000}};
  s_GM_pl_animaction action;
  u32 count = 0;
  for (u32 i = 0; i < std::size(BODIES); i++) {
    c_ske_stream* const stream = type->anims_3pv[W3PV_STAND_AIM_SHOOT + i];
    if (!stream) continue;  // a missing one would end the list
    action.groups[count].stream = stream;
    std::copy_n(BODIES[i], std::size(BODIES[i]), action.groups[count++].numbers);
  }
  action.fade_in = 0.001f;
  action.fade_out = 0.1f;
  if (count) owner->anims.AddAction(action);
}

// Shows a shot known only by its missile and whether it has a sound: flash, light, sound, script
// and body animation, but no missile, alert or recoil. If no event matches, it returns false and
// changes nothing.
bool c_weap::ApplyShotEvent(u32 missile, c_GM_player* shooter, const c_Vector3& start, bool has_sound) {
  const s_GM_ShotEvent* const event = type->FindShotEvent(missile, has_sound);
  if (!event) return false;
  if (mwp) {
    mwp->OnShot(shooter, event->flash_time);
    mwp->NextBarrel();
  } else {
    flash.Start(event->flash_time, type->flash_turn);
  }
  c_Vector3 neck;
  if (event->sounds.normal) {
    // Done only for events with a sound, so silent events of the same shot do not repeat it.
    Shoot(true);
    if (!IsBurstHeard(shooter) && shooter->GetWorldNeckPos(&neck))
      GAM_WEAP_PlaySound(event->ChooseSound(neck), neck, SOUND_FLAGS_SHOT);
  }
  AddMuzzleLight(*event, start, nullptr);
  if (IsInOwnView()) {
    type->SCR_Shot(this);
  } else {
    Scr3pv_Shot();
    if (owner) Play3pvShotAnim();
  }
  return true;
}
