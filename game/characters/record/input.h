// What steers a character for one frame. The local player's controls and the AI fill the same record, so nothing that
// moves, aims, fires or uses things asks who is behind it.
#pragma once

#include "base/math.h"
#include "base/types.h"

class c_GNT_player;

constexpr u32 PL_SLOT_KEYS = 11;

// Flags are 0 or 1: "pressed" went down in this frame, "held" is down now. The four look amounts count hundredths of a
// radian and are still to be multiplied by look_rate.
struct s_GM_pl_input {
  float look_rate = 0;  // 1 = normal; 0 in a record that nobody filled
  float turn_left = 0, turn_right = 0;
  float look_up = 0, look_down = 0;
  u32 centre_view = 0;  // pressed
  u32 forward = 0, backward = 0, strafe_left = 0, strafe_right = 0;
  u32 jump_pressed = 0, jump_held = 0;
  u32 climb_over = 0;  // AI: cross the barrier ahead, never jump
  u32 crouch_held = 0, crouch_toggle = 0;
  u32 prone_held = 0, prone_toggle = 0;
  u32 lean_left = 0, lean_right = 0;
  u32 sprint = 0;
  u32 aim_held = 0, aim_toggle = 0;
  u32 cmd_aim = 0;  // the aim key while the team-command key is held
  u32 use_pressed = 0, use_held = 0;
  u32 drop_weapon = 0;               // pressed; the weapon's script gets it as well
  u32 bayonet = 0, butt_stroke = 0;  // pressed
  u32 fire_held = 0, fire_pressed = 0;
  u32 fire_mode_held = 0, fire_mode_pressed = 0;
  u32 reload = 0;  // pressed
  u32 weapon_menu_next = 0, weapon_menu_prev = 0, last_weapon = 0;
  u32 slot_key[PL_SLOT_KEYS] = {};  // pressed
  u32 command_menu = 0, call_medic = 0, call_ammo = 0;
  c_Vector3 move_dir;                        // AI: world direction to walk in while `forward` is set; any length
  u32 ladder_absolute = 0;                   // AI: `forward` climbs up wherever it looks
  c_GNT_player* use_target = nullptr;        // AI: whom `fire_pressed` heals or gives ammunition
  u32 aim_held_raw = 0, aim_toggle_raw = 0;  // as they were before the weapon in hand cleared them
  u32 team_cmd_pressed = 0, team_cmd_held = 0;
  u32 binoc_toggle = 0, binoc_hold = 0;

  u32 IsMoving() const { return forward | backward | strafe_left | strafe_right; }
  // Menus call this when they take the buttons for themselves.
  void ClearTriggers() { fire_held = fire_pressed = fire_mode_held = fire_mode_pressed = aim_held = aim_toggle = 0; }
};
