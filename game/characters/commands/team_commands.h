// Orders of the local player to the AI members of his group.
#pragma once

#include <vector>

#include "base/math.h"
#include "base/types.h"

class c_GM_player;
struct s_GM_pl_input;

// Their order counts: those behind FOLLOW mean a place, those from COVER_FIRE on that of an enemy. Each has a row in
// COMMANDS (team_commands.cpp), a picture in hud/squad.cpp, what soldiers do of it in game/ai/tasks/team_commands.cpp,
// and its name for scripts in data/dev/compiler/events.h.
enum e_GM_teamcmd : u32 {
  TEAMCMD_HOLD = 0,
  TEAMCMD_FOLLOW = 1,
  TEAMCMD_MOVE = 2,
  TEAMCMD_SPRINT = 3,
  TEAMCMD_COVER_FIRE = 4,
  TEAMCMD_CHARGE = 5,
};
enum e_GM_teamtarget : u32 { TEAMTARGET_NONE, TEAMTARGET_PLACE, TEAMTARGET_ENEMY, TEAMTARGET_UNREACHABLE };

class c_GM_player_pc_teamcmd {
 public:
  c_GM_player* owner = nullptr;
  float since_press = 10;  // seconds
  float hold_time = 0;     // seconds the key is held; above 0.3 the player points
  u32 target_kind = TEAMTARGET_NONE;
  c_Vector3 hit_point, move_point;
  c_GM_player* target_char = nullptr;
  u32 serial = 0xFFFF0000;  // counts the commands
  u32 stored_weapon = 0;    // put away for pointing; 0 = none
  float gesture_time = 0;
  u32 marker_kind = 0;  // 0 pointing, 1 move command given, 2 attack command given
  float marker_time = 0;
  bool cmd_aim_guard = false;  // the aim key was down before the command key: it has to be released first
  float overlay_time = 0;

  void Reset(c_GM_player* player);
  void DoTick(float dt, const s_GM_pl_input& input);
  void _Cmd(u32 type, const c_Vector3* pos, c_GM_player* target);
  // Members that take commands. `confirm`: those who have not decided yet are asked, and joined when they agree.
  u32 GetSquad(bool confirm, std::vector<c_GM_player*>* out);
  void PickTarget();
  void RestoreWeapon();

  bool IsHoldingCommand() const { return hold_time > 0.3f; }
  float GetTurnFactor() const;  // of the look speed
  void AdvanceGesture(float dt);
  void RenderGesture();
};
