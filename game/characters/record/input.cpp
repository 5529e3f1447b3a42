#include "game/characters/record/input.h"

#include <algorithm>

#include "game/characters/hud/hud.h"
#include "game/characters/player.h"
#include "game/characters/player_script.h"
#include "game/core/game_flow.h"
#include "game/core/module.h"
#include "game/core/script/sc_records.h"
#include "game/core/settings/settings.h"
#include "game/level/level.h"
#include "game/level/script_camera.h"
#include "game/players/player.h"
#include "game/weapons/weapon.h"

namespace {
const s_INP_UniControl* Ctl(u32 n) { return &GAM_controls.ctl[n]; }
u32 Held(u32 n) { return INP_UC_GetStatus(Ctl(n), 0) == 1; }
u32 Pressed(u32 n) { return INP_UC_GetStatusJustPressed(Ctl(n)) != 0; }
u32 Tapped(u32 n) { return INP_UC_GetStatusShort(Ctl(n)) != 0; }
u32 HeldLong(u32 n) { return INP_UC_GetStatusLong(Ctl(n)) != 0; }

void ClearMovement(s_GM_pl_input* input) {
  input->forward = input->backward = input->strafeLeft = input->strafeRight = 0;
}
void ClearJumps(s_GM_pl_input* input) { input->jumpPressed = input->jumpHeld = 0; }
void ClearLook(s_GM_pl_input* input) {
  input->turnLeft = input->turnRight = input->lookUp = input->lookDown = 0;
  input->centreView = 0;
}
void ClearFire(s_GM_pl_input* input) {
  input->fireHeld = input->firePressed = 0;
  input->fireModeHeld = input->fireModePressed = 0;
  input->dropWeapon = input->reload = 0;
  input->bayonet = input->buttStroke = 0;
}
void ClearUse(s_GM_pl_input* input) { input->usePressed = input->useHeld = 0; }
void ClearWeaponChoice(s_GM_pl_input* input) {
  input->weaponMenuNext = input->weaponMenuPrev = input->lastWeapon = 0;
  std::fill(std::begin(input->slotKey), std::end(input->slotKey), 0u);
}

void FillLook(s_GM_pl_input* input, int lying) {
  const float factor = GAM_controls.look_factor;
  input->turnLeft = INP_UC_GetStatus(Ctl(CTL_KEY_YAW_MINUS), 0) * factor;
  input->turnRight = INP_UC_GetStatus(Ctl(CTL_KEY_YAW_PLUS), 0) * factor;
  input->lookUp = INP_UC_GetStatus(Ctl(CTL_KEY_PITCH_MINUS), 0) * factor;
  input->lookDown = INP_UC_GetStatus(Ctl(CTL_KEY_PITCH_PLUS), 0) * factor;
  if (GAM_controls.mouse_look) {
    input->turnLeft += INP_UC_GetStatus(Ctl(CTL_YAW_MINUS), lying);
    input->turnRight += INP_UC_GetStatus(Ctl(CTL_YAW_PLUS), lying);
    input->lookUp += INP_UC_GetStatus(Ctl(CTL_PITCH_MINUS), lying);
    input->lookDown += INP_UC_GetStatus(Ctl(CTL_PITCH_PLUS), lying);
  }
  input->centreView = Pressed(CTL_CENTRE_VIEW);
}

void FillBody(s_GM_pl_input* input) {
  input->forward = Held(CTL_FORWARD), input->backward = Held(CTL_BACK);
  input->strafeLeft = Held(CTL_LEFT), input->strafeRight = Held(CTL_RIGHT);
  if (input->forward && input->backward) input->forward = input->backward = 0;
  if (input->strafeLeft && input->strafeRight) input->strafeLeft = input->strafeRight = 0;
  input->crouchToggle = Tapped(CTL_CROUCH), input->crouchHeld = HeldLong(CTL_CROUCH);
  input->proneToggle = Tapped(CTL_PRONE), input->proneHeld = HeldLong(CTL_PRONE);
  input->jumpPressed = Pressed(CTL_JUMP), input->jumpHeld = Held(CTL_JUMP);
  if (!input->IsMoving()) input->leanLeft = Held(CTL_LEAN_LEFT), input->leanRight = Held(CTL_LEAN_RIGHT);
  input->sprint = HeldLong(CTL_SPRINT);
}

// The fire key counts again once it was let go.
void FillFire(s_GM_pl_input* input, u32* latches) {
  input->fireModeHeld = Held(CTL_FIRE_MODE), input->fireModePressed = Pressed(CTL_FIRE_MODE);
  input->reload = Pressed(CTL_RELOAD);
  if (!(*latches & PL_FIRE_LATCH)) {
    input->fireHeld = Held(CTL_FIRE), input->firePressed = Pressed(CTL_FIRE);
  } else if (INP_UC_GetStatus(Ctl(CTL_FIRE), 0) == 0) {
    *latches &= ~PL_FIRE_LATCH;
  }
}

void FillAim(s_GM_pl_input* input, u32* latches) {
  if (*latches & PL_AIM_LATCH) {
    if (INP_UC_GetStatus(Ctl(CTL_AIM), 0) == 0) *latches &= ~PL_AIM_LATCH;
  } else if (g_OPT_GeneralSettings.GetFirstValue("opt.gen.aimswitch", 0)) {
    input->aimHeld = HeldLong(CTL_AIM), input->aimToggle = Tapped(CTL_AIM);
  } else {
    input->aimHeld = Held(CTL_AIM);
  }
}

void FillKeys(s_GM_pl_input* input) {
  input->usePressed = Pressed(CTL_USE), input->useHeld = Held(CTL_USE);
  input->dropWeapon = Pressed(CTL_WEAPON_SPECIAL);
  input->bayonet = Pressed(CTL_BAYONET), input->buttStroke = Pressed(CTL_BUTT_STROKE);
  input->lastWeapon = Pressed(CTL_WEAPON_LAST);
  input->weaponMenuNext = Pressed(CTL_WEAPON_NEXT), input->weaponMenuPrev = Pressed(CTL_WEAPON_PREV);
  for (u32 n = 0; n < PL_SLOT_KEYS; n++) input->slotKey[n] = Pressed(CTL_WEAPON_SLOT + n);
  input->commandMenu = Pressed(CTL_COMMAND_MENU);
  input->callMedic = Pressed(CTL_MEDIC), input->callAmmo = Pressed(CTL_AMMO);
  input->teamCmdPressed = Pressed(CTL_TEAM_COMMAND), input->teamCmdHeld = Held(CTL_TEAM_COMMAND);
}

float GetLookRate(const c_GM_player& player) {
  if (player.binoculars.up) return 0.13f;
  if (player.teamCmd.IsHoldingCommand()) return player.teamCmd.GetTurnFactor();
  const c_weap* weapon = player.GetCurWeapon();
  if (!(player.aim.weight > 0) || !weapon) return 1;
  return player.aim.weight * weapon->type->aim_turn[static_cast<int>(std::min<u32>(player.stance.now, PL_PRONE))] + 1 -
         player.aim.weight;
}
}  // namespace

void c_GM_player::FillInputFromControls(s_GM_pl_input* input) {
  *input = {};
  if (GM_flow->IsMenuOpen()) return;
  FillLook(input, lying.body != nullptr);
  FillBody(input);
  FillFire(input, &plFlags);
  FillAim(input, &plFlags);
  FillKeys(input);
  const s_SC_PC_Control* switches = GM_level.GetPcControl();
  if (switches && switches->allowed[11] && GM_hud.borders < 0.01f && !GAM_TakeControlsChangedFlag()) {
    input->binocToggle = Tapped(CTL_BINOCULARS), input->binocHold = HeldLong(CTL_BINOCULARS);
  } else {
    binoculars = {};
  }
  input->lookRate = GetLookRate(*this);
}

int c_GM_player::ReadLook(s_GM_pl_input* input) const {
  const s_SC_PC_Control* const switches = GM_level.GetPcControl();
  const bool held = (switches && !switches->allowed[2]) || plFlags & PL_LOOK_LOCKED || busy.Blocks(PL_BUSY_LOOK);
  if (held || lying.body || fallen.standUpTime > 0 || !IsFreeToMove()) return 0;
  FillLook(input, 0);
  input->lookRate = GetLookRate(*this);
  return 1;
}

void c_GM_player::ApplyPcControl(s_GM_pl_input* input, const s_SC_PC_Control* switches) {
  const u32* allowed = switches->allowed;
  if (!allowed[0]) ClearMovement(input), ClearJumps(input);
  if (!allowed[1]) input->crouchHeld = input->crouchToggle = input->proneHeld = input->proneToggle = 0;
  if (!allowed[2]) ClearLook(input), input->leanLeft = input->leanRight = 0;
  if (!allowed[3] || !allowed[12]) {
    if (input->firePressed && gntPlayer && gntPlayer->info.script) gntPlayer->info.script->_Call_Interaction();
    ClearFire(input);
    ClearWeaponChoice(input);
    input->teamCmdPressed = input->teamCmdHeld = 0;
    if (!allowed[3]) input->aimHeld = input->aimToggle = aim.toggle = 0;
  }
  if (!allowed[4]) ClearUse(input);
  if (teamCmd.IsHoldingCommand()) {
    ClearWeaponChoice(input);
    input->commandMenu = 0;
  }
}

void c_GM_player::FilterInput(s_GM_pl_input* input) {
  if (fallen.standUpTime > 0) *input = {};
  if (input->teamCmdHeld) input->cmdAim = input->aimHeld;
  if (plFlags & PL_LOOK_LOCKED) ClearLook(input);
  if (!input->forward || input->backward || !(stamina.left > 0) || water.swimTime > 0) input->sprint = 0;
  if (busy.IsMoveLocked()) ClearMovement(input), ClearJumps(input);
  if (busy.Blocks(PL_BUSY_MOVE)) ClearMovement(input), ClearJumps(input), input->climbOver = 0;
  if (busy.Blocks(PL_BUSY_LOOK)) ClearLook(input);
  if (busy.Blocks(PL_BUSY_WEAPONS)) ClearUse(input), ClearFire(input);
  input->aimHeldRaw = input->aimHeld, input->aimToggleRaw = input->aimToggle;
  const c_weap* weapon = GetCurWeapon();
  if (!weapon) return;
  if (weapon->flags & WF_NO_AIM) input->aimHeld = input->aimToggle = aim.toggle = 0;
  if (weapon->reload_left > 0 && stance.now == PL_PRONE) ClearMovement(input);
}

void c_GM_player::UpdateBinoculars(float dt, s_GM_pl_input* input) {
  if (!IsFreeToMove()) {
    binoculars = {};
    return;
  }
  if (input->binocToggle) binoculars.toggle = !binoculars.toggle;
  if (binoculars.time > 0) {
    binoculars.time -= dt;
  } else if (const u32 wanted = (input->binocHold != 0) ^ (binoculars.toggle != 0); wanted != binoculars.up) {
    binoculars.up = wanted;
    binoculars.time = 0.3f;
  }
  if (!binoculars.up) return;
  ClearFire(input);
  ClearWeaponChoice(input);
  aim.weight = 0;
}

void c_GM_player::SetBusyAction(u32 kind, float seconds) { busy.Start(kind, seconds); }

int c_GM_player::IsFreeToMove() const {
  return link.type == PL_LINK_NONE && !barMove.active && !ladder.ladder && !specMove.active;
}
