// What steers a character for one frame. The local player's controls and the AI fill the same record, so nothing that
// moves, aims, fires or uses things asks who is behind it.
#pragma once

#include "base/math.h"
#include "base/types.h"

class c_GNT_player;

constexpr u32 PL_SLOT_KEYS = 11;

// "Pressed" went down in this frame, "held" is down now. The four look amounts count hundredths of a radian and are
// still to be multiplied by look_rate.
struct s_GM_pl_input {
  float look_rate = 0;  // 1 = normal; 0 in a record that nobody filled
  float turn_left = 0, turn_right = 0;
  float look_up = 0, look_down = 0;
  bool centre_view = false;  // pressed
  bool forward = false, backward = false, strafe_left = false, strafe_right = false;
  bool jump_pressed = false, jump_held = false;
  bool climb_over = false;  // AI: cross the barrier ahead, never jump
  bool crouch_held = false, crouch_toggle = false;
  bool prone_held = false, prone_toggle = false;
  bool lean_left = false, lean_right = false;
  bool sprint = false;
  bool aim_held = false, aim_toggle = false;
  bool cmd_aim = false;  // the aim key while the team-command key is held
  bool use_pressed = false, use_held = false;
  bool drop_weapon = false;                   // pressed; the weapon's script gets it as well
  bool bayonet = false, butt_stroke = false;  // pressed
  bool fire_held = false, fire_pressed = false;
  bool fire_mode_held = false, fire_mode_pressed = false;
  bool reload = false;  // pressed
  bool weapon_menu_next = false, weapon_menu_prev = false, last_weapon = false;
  bool slot_key[PL_SLOT_KEYS] = {};  // pressed
  bool command_menu = false, call_medic = false, call_ammo = false;
  c_Vector3 move_dir;                  // AI: world direction to walk in while `forward` is set; any length
  bool ladder_absolute = false;        // AI: `forward` climbs up wherever it looks
  c_GNT_player* use_target = nullptr;  // AI: whom `fire_pressed` heals or gives ammunition
  bool aim_held_raw = false, aim_toggle_raw = false;  // as they were before the weapon in hand cleared them
  bool team_cmd_pressed = false, team_cmd_held = false;
  bool binoc_toggle = false, binoc_hold = false;

  // A short click counts, too, where the key toggles.
  bool PressesAim() const { return aim_held || aim_toggle; }
  bool IsMoving() const { return forward || backward || strafe_left || strafe_right; }
  // Menus call this when they take the buttons for themselves.
  void ClearTriggers() {
    fire_held = fire_pressed = fire_mode_held = fire_mode_pressed = aim_held = aim_toggle = false;
  }
};
