// How the running game is played: what the menus, a server or a saved game chose.
#pragma once

#include "base/types.h"
#include "game/core/spans.h"

enum e_GM_Difficulty : u32 { GM_EASY, GM_NORMAL, GM_HARD, GM_REALISTIC };

struct s_GM_GameRules {
  bool force_subtitles = false;  // the campaign shows them whatever the options say
  bool quick_saves_enabled = true;
  bool has_ranks = false;  // srv.rpg: players earn their classes
};
struct s_GM_PlayRules : GM_OfGame<s_GM_GameRules, GM_SavedIn<SAV_MANAGER>> {
  u32 difficulty = GM_EASY;
  bool god_mode = false;  // the single player cannot die
};
inline s_GM_PlayRules GM_rules;

inline u32 GAM_impact_explosions = 0;  // single-player cheat: non-zero = on
