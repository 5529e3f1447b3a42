// Dialogs and reports for those who build levels.
#pragma once

#include <string>
#include <vector>

#include "base/types.h"

class c_GM_player;

struct s_GM_DBG_Player {
  std::string title, info;
  c_GM_player* player = nullptr;
};
constexpr u32 GM_DBG_MAX_PLAYERS = 256;
bool GM_DBG_PLSINFO_Get(std::vector<s_GM_DBG_Player>* out);  // false: more than the list takes

extern c_GM_player* GM_debug_player;  // chosen in the dialog of players

// Somebody to play a level with that has nobody yet; `player` 0: another soldier, 1: the player at the camera.
constexpr int GM_PLAYER_AT_MARK = 2, GM_PLAYER_OF_TEST_GAME = 3;
bool GAM_HasLocalPlayer();
bool GAM_HasScriptedMarksOnly();  // one of these Players may be whom the level is played with
void GM_CreateDefaultPlayer(int player, u32 side);

struct s_GM_DamageSettings {
  u32 on = 0;
  float factor[3] = {1, 1, 1};
};
extern s_GM_DamageSettings GM_damage_settings;

bool GAM_DBG_WriteStateLog(std::string* file);  // false: it cannot be created

void GAM_VAR_Run(float dt);
void GAM_VAR_Destroy();
void GAM_VAR_End();  // with the game; what was recorded can be saved
