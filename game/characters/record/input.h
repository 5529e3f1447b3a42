// What steers a character for one frame. The local player's controls and the AI fill the same record, so nothing that
// moves, aims, fires or uses things asks who is behind it.
#pragma once

#include "base/math.h"
#include "base/types.h"

class c_GNT_player;

constexpr u32 PL_SLOT_KEYS = 11;

// Flags are 0 or 1: "pressed" went down in this frame, "held" is down now. The four look amounts count hundredths of a
// radian and are still to be multiplied by lookRate.
struct s_GM_pl_input {
  float lookRate = 0;  // 1 = normal; 0 in a record that nobody filled
  float turnLeft = 0, turnRight = 0;
  float lookUp = 0, lookDown = 0;
  u32 centreView = 0;  // pressed
  u32 forward = 0, backward = 0, strafeLeft = 0, strafeRight = 0;
  u32 jumpPressed = 0, jumpHeld = 0;
  u32 climbOver = 0;  // AI: cross the barrier ahead, never jump
  u32 crouchHeld = 0, crouchToggle = 0;
  u32 proneHeld = 0, proneToggle = 0;
  u32 leanLeft = 0, leanRight = 0;
  u32 sprint = 0;
  u32 aimHeld = 0, aimToggle = 0;
  u32 cmdAim = 0;  // the aim key while the team-command key is held
  u32 usePressed = 0, useHeld = 0;
  u32 dropWeapon = 0;               // pressed; the weapon's script gets it as well
  u32 bayonet = 0, buttStroke = 0;  // pressed
  u32 fireHeld = 0, firePressed = 0;
  u32 fireModeHeld = 0, fireModePressed = 0;
  u32 reload = 0;  // pressed
  u32 weaponMenuNext = 0, weaponMenuPrev = 0, lastWeapon = 0;
  u32 slotKey[PL_SLOT_KEYS] = {};  // pressed
  u32 commandMenu = 0, callMedic = 0, callAmmo = 0;
  c_Vector3 moveDir;                     // AI: world direction to walk in while `forward` is set; any length
  u32 ladderAbsolute = 0;                // AI: `forward` climbs up wherever it looks
  c_GNT_player* useTarget = nullptr;     // AI: whom `firePressed` heals or gives ammunition
  u32 aimHeldRaw = 0, aimToggleRaw = 0;  // as they were before the weapon in hand cleared them
  u32 teamCmdPressed = 0, teamCmdHeld = 0;
  u32 binocToggle = 0, binocHold = 0;

  u32 IsMoving() const { return forward | backward | strafeLeft | strafeRight; }
  // For menus that take the buttons for themselves.
  void ClearTriggers() { fireHeld = firePressed = fireModeHeld = fireModePressed = aimHeld = aimToggle = 0; }
};
