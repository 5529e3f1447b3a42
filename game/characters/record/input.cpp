/*
 * Turns the state of the controls into a player's input for one frame and then takes away what he
 * may not do. FillInputFromControls gathers the wishes; ApplyPcControl removes what the given
 * switches forbid, and FilterInput what his body, his tasks or his weapon prevent. ReadLook
 * fetches the look alone. The latches, the aim toggle and the binoculars live in the character and
 * last from frame to frame, so some steps change these as well as the input.
 */
#include "game/characters/record/input.h"

#include <algorithm>

#include "game/characters/hud/hud.h"
#include "game/characters/player.h"
#include "game/characters/player_script.h"
#include "game/core/frame_time.h"
#include "game/core/game_flow.h"
#include "game/core/module.h"
#include "game/core/script/sc_records.h"
#include "game/core/settings/known_settings.h"
#include "game/level/level.h"
#include "game/level/script_camera.h"
#include "game/players/player.h"
#include "game/weapons/weapon.h"

namespace {
const s_INP_UniControl* Ctl(u32 n) { return &GAM_controls.ctl[n]; }
// Asks for a full 1, while the latches below open only at exactly 0: a value in between counts
// neither as held nor as let go.
bool Held(u32 n) { return INP_UC_GetStatus(Ctl(n)) == 1; }
bool Pressed(u32 n) { return INP_UC_GetStatusJustPressed(Ctl(n)); }
bool Tapped(u32 n) { return INP_UC_GetStatusShort(Ctl(n)); }
bool HeldLong(u32 n) { return INP_UC_GetStatusLong(Ctl(n)); }

void ClearMovement(s_GM_pl_input* input) {
  input->forward = input->backward = input->strafe_left = input->strafe_right = false;
}
void ClearJumps(s_GM_pl_input* input) { input->jump_pressed = input->jump_held = false; }
void ClearLook(s_GM_pl_input* input) {
  input->turn_left = input->turn_right = input->look_up = input->look_down = 0;
  input->centre_view = false;
}
// Takes reloading, dropping and the close blows along with the shots, but leaves aiming to the
// callers.
void ClearFire(s_GM_pl_input* input) {
  input->fire_held = input->fire_pressed = false;
  input->fire_mode_held = input->fire_mode_pressed = false;
  input->drop_weapon = input->reload = false;
  input->bayonet = input->butt_stroke = false;
}
void ClearUse(s_GM_pl_input* input) { input->use_pressed = input->use_held = false; }
void ClearWeaponChoice(s_GM_pl_input* input) {
  input->weapon_menu_next = input->weapon_menu_prev = input->last_weapon = false;
  std::ranges::fill(input->slot_key, false);
}

// The mouse tells how far it has moved since the last frame, a key only that it is held.
void FillLook(s_GM_pl_input* input) {
  constexpr float USUAL_RATE = 60;  // frames a second, at which keys turn as fast as the option says
  // At 60 frames a second the factor is just look_factor; at 30 it is twice that for half as many
  // frames, so the turn per second stays the same.
  const float factor = GAM_controls.look_factor * USUAL_RATE * GAM_time.dt;
  input->turn_left = INP_UC_GetStatus(Ctl(CTL_KEY_YAW_MINUS)) * factor;
  input->turn_right = INP_UC_GetStatus(Ctl(CTL_KEY_YAW_PLUS)) * factor;
  input->look_up = INP_UC_GetStatus(Ctl(CTL_KEY_PITCH_MINUS)) * factor;
  input->look_down = INP_UC_GetStatus(Ctl(CTL_KEY_PITCH_PLUS)) * factor;
  if (GAM_controls.mouse_look) {
    // Added without the frame time, because the distance moved already grows with the length of
    // the frame.
    input->turn_left += INP_UC_GetStatus(Ctl(CTL_YAW_MINUS));
    input->turn_right += INP_UC_GetStatus(Ctl(CTL_YAW_PLUS));
    input->look_up += INP_UC_GetStatus(Ctl(CTL_PITCH_MINUS));
    input->look_down += INP_UC_GetStatus(Ctl(CTL_PITCH_PLUS));
  }
  input->centre_view = Pressed(CTL_CENTRE_VIEW);
}

void FillBody(s_GM_pl_input* input) {
  input->forward = Held(CTL_FORWARD);
  input->backward = Held(CTL_BACK);
  input->strafe_left = Held(CTL_LEFT);
  input->strafe_right = Held(CTL_RIGHT);
  // Opposite keys cancel each other. This has to come before the test for leaning, which asks
  // whether he moves.
  if (input->forward && input->backward) input->forward = input->backward = false;
  if (input->strafe_left && input->strafe_right) input->strafe_left = input->strafe_right = false;
  input->crouch_toggle = Tapped(CTL_CROUCH);
  input->crouch_held = HeldLong(CTL_CROUCH);
  input->prone_toggle = Tapped(CTL_PRONE);
  input->prone_held = HeldLong(CTL_PRONE);
  input->jump_pressed = Pressed(CTL_JUMP);
  input->jump_held = Held(CTL_JUMP);
  if (!input->IsMoving()) {
    input->lean_left = Held(CTL_LEAN_LEFT);
    input->lean_right = Held(CTL_LEAN_RIGHT);
  }
  input->sprint = HeldLong(CTL_SPRINT);
}

// The fire key counts again once it was let go.
void FillFire(s_GM_pl_input* input, u32* latches) {
  input->fire_mode_held = Held(CTL_FIRE_MODE);
  input->fire_mode_pressed = Pressed(CTL_FIRE_MODE);
  input->reload = Pressed(CTL_RELOAD);
  // While the latch is set both fire fields stay false. The frame in which the key is found
  // released only opens the latch; a press counts from the next frame on.
  if (!(*latches & PL_FIRE_LATCH)) {
    input->fire_held = Held(CTL_FIRE);
    input->fire_pressed = Pressed(CTL_FIRE);
  } else if (INP_UC_GetStatus(Ctl(CTL_FIRE)) == 0) {
    *latches &= ~PL_FIRE_LATCH;
  }
  if (GM_hud.double_click > 0) input->fire_held = input->fire_pressed = false;
}

void FillAim(s_GM_pl_input* input, u32* latches, bool* toggle) {
  // The aim latch works like that of the fire key: nothing is read until the key has been let go.
  if (*latches & PL_AIM_LATCH) {
    if (INP_UC_GetStatus(Ctl(CTL_AIM)) == 0) *latches &= ~PL_AIM_LATCH;
  } else if (OPT_IsOn("opt.gen.aimswitch")) {
    // With the option on, one key does both: a short tap toggles the aim and a long press holds
    // it.
    input->aim_held = HeldLong(CTL_AIM);
    input->aim_toggle = Tapped(CTL_AIM);
  } else {
    input->aim_held = Held(CTL_AIM);
    *toggle = false;  // the option may have been switched off while he aimed
  }
}

void FillKeys(s_GM_pl_input* input) {
  input->use_pressed = Pressed(CTL_USE);
  input->use_held = Held(CTL_USE);
  input->drop_weapon = Pressed(CTL_WEAPON_SPECIAL);
  input->bayonet = Pressed(CTL_BAYONET);
  input->butt_stroke = Pressed(CTL_BUTT_STROKE);
  input->last_weapon = Pressed(CTL_WEAPON_LAST);
  input->weapon_menu_next = Pressed(CTL_WEAPON_NEXT);
  input->weapon_menu_prev = Pressed(CTL_WEAPON_PREV);
  for (u32 n = 0; n < PL_SLOT_KEYS; n++) input->slot_key[n] = Pressed(CTL_WEAPON_SLOT + n);
  input->command_menu = Pressed(CTL_COMMAND_MENU);
  input->call_medic = Pressed(CTL_MEDIC);
  input->call_ammo = Pressed(CTL_AMMO);
  input->team_cmd_pressed = Pressed(CTL_TEAM_COMMAND);
  input->team_cmd_held = Held(CTL_TEAM_COMMAND);
}

float GetLookRate(const c_GM_player& player) {
  // The first case that applies wins: binoculars, then a held team command, then the aimed weapon.
  if (player.binoculars.up) return 0.13f;
  if (player.team_cmd.IsHoldingCommand()) return player.team_cmd.GetTurnFactor();
  const c_weap* weapon = player.GetCurWeapon();
  if (!(player.aim.weight > 0) || !weapon) return 1;
  // Blends from the full rate to the weapon's own as the aim comes up: with a weight of 0.5 and a
  // weapon rate of 0.6 it is 0.3 + 1 - 0.5 = 0.8. The stance is capped at prone to stay inside the
  // table.
  return player.aim.weight * weapon->type->aim_turn[static_cast<int>(std::min<u32>(player.stance.now, PL_PRONE))] + 1 -
         player.aim.weight;
}
}  // namespace

void c_GM_player::FillInputFromControls(s_GM_pl_input* input) {
  *input = {};
  // An open menu leaves the input empty and the latches and binoculars as they are.
  if (GM_flow->IsMenuOpen()) return;
  FillLook(input);
  FillBody(input);
  FillFire(input, &pl_flags);
  FillAim(input, &pl_flags, &aim.toggle);
  FillKeys(input);
  const s_SC_PC_Control* switches = GM_level.GetPcControl();
  // Without switches there are no binoculars at all. The changed flag is asked last, so it is only
  // taken when the other conditions hold.
  if (switches && switches->allowed[PC_BINOCULARS] && GM_hud.borders < 0.01f && !GAM_TakeControlsChangedFlag()) {
    input->binoc_toggle = Tapped(CTL_BINOCULARS);
    input->binoc_hold = HeldLong(CTL_BINOCULARS);
  } else {
    // Lowers them at once and forgets the toggle, so they don't come back up by themselves.
    binoculars = {};
  }
  input->look_rate = GetLookRate(*this);
}

bool c_GM_player::ReadLook(s_GM_pl_input* input) const {
  const s_SC_PC_Control* const switches = GM_level.GetPcControl();
  // Missing switches don't hold the look here, unlike the binoculars above.
  const bool held = (switches && !switches->allowed[PC_LOOK]) || pl_flags & PL_LOOK_LOCKED || busy.Blocks(PL_BUSY_LOOK);
  // On false the input has not been touched.
  if (held || lying.body || fallen.stand_up_time > 0 || !IsFreeToMove()) return false;
  FillLook(input);
  input->look_rate = GetLookRate(*this);
  return true;
}

void c_GM_player::ApplyPcControl(s_GM_pl_input* input, const s_SC_PC_Control* switches) {
  const u32* allowed = switches->allowed;
  if (!allowed[PC_MOVE]) {
    ClearMovement(input);
    ClearJumps(input);
  }
  if (!allowed[PC_STANCE]) input->crouch_held = input->crouch_toggle = input->prone_held = input->prone_toggle = false;
  if (!allowed[PC_LOOK]) {
    ClearLook(input);
    input->lean_left = input->lean_right = false;
  }
  if (!allowed[PC_WEAPONS] || !allowed[PC_WEAPON_SCRIPTS]) {
    // The script has to hear of the press before ClearFire wipes it out.
    if (input->fire_pressed && gnt_player && gnt_player->info.script) gnt_player->info.script->_Call_Interaction();
    ClearFire(input);
    ClearWeaponChoice(input);
    input->team_cmd_pressed = input->team_cmd_held = false;
    // Only PC_WEAPONS forbids aiming; with PC_WEAPON_SCRIPTS alone switched off he can still aim.
    // The lasting toggle goes too, or the aim would return with the permission.
    if (!allowed[PC_WEAPONS]) input->aim_held = input->aim_toggle = aim.toggle = 0;
  }
  if (!allowed[PC_USE]) ClearUse(input);
  if (team_cmd.IsHoldingCommand()) {
    ClearWeaponChoice(input);
    input->command_menu = false;
  }
}

void c_GM_player::FilterInput(s_GM_pl_input* input) {
  if (fallen.stand_up_time > 0) *input = {};
  // Must stand before the next line, which clears a toggle that PressesAim may need to see.
  if (input->team_cmd_held) input->cmd_aim = input->PressesAim();
  if (team_cmd.IsHoldingCommand()) input->aim_toggle = false;  // the click is an order
  if (pl_flags & PL_LOOK_LOCKED) ClearLook(input);
  // Sprinting takes a forward key that wasn't cancelled, some stamina left and no swimming.
  if (!input->forward || input->backward || !(stamina.left > 0) || water.swim_time > 0) input->sprint = false;
  if (busy.IsMoveLocked()) {
    ClearMovement(input);
    ClearJumps(input);
  }
  if (busy.Blocks(PL_BUSY_MOVE)) {
    ClearMovement(input);
    ClearJumps(input);
    input->climb_over = false;
  }
  if (busy.Blocks(PL_BUSY_LOOK)) ClearLook(input);
  if (busy.Blocks(PL_BUSY_WEAPONS)) {
    ClearUse(input);
    ClearFire(input);
  }
  // Keeps the wish to aim as it was before the weapon has its say. It stands before the return
  // below, so it is also set for empty hands.
  input->aim_held_raw = input->aim_held;
  input->aim_toggle_raw = input->aim_toggle;
  const c_weap* weapon = GetCurWeapon();
  if (!weapon) return;
  if (weapon->flags & WF_NO_AIM) input->aim_held = input->aim_toggle = aim.toggle = 0;
  // Lying down, he can't crawl while he reloads; in other stances he may walk on.
  if (weapon->reload_left > 0 && stance.now == PL_PRONE) ClearMovement(input);
}

void c_GM_player::UpdateBinoculars(float dt, s_GM_pl_input* input) {
  if (!IsFreeToMove()) {
    binoculars = {};
    return;
  }
  // The toggle and the held key work against each other: either one alone raises the binoculars,
  // and holding the key while they are toggled on lowers them.
  if (input->binoc_toggle) binoculars.toggle = !binoculars.toggle;
  if (binoculars.time > 0) {
    binoculars.time -= dt;
  } else if (const bool wanted = input->binoc_hold != binoculars.toggle; wanted != binoculars.up) {
    binoculars.up = wanted;
    // For 0.3 seconds they can't change again. A tap in that time still flips the toggle and takes
    // effect once the time has run out.
    binoculars.time = 0.3f;
  }
  if (!binoculars.up) return;
  // The hands are full while they are up. The weight goes to 0 so that the weapon doesn't stay
  // aimed behind them.
  ClearFire(input);
  ClearWeaponChoice(input);
  aim.weight = 0;
}

// True only when he is neither linked to something, nor in a barrier move, on a ladder or in a
// special move. ReadLook and UpdateBinoculars both depend on it.
bool c_GM_player::IsFreeToMove() const {
  return link.type == PL_LINK_NONE && !bar_move.active && !ladder.ladder && !spec_move.active;
}
