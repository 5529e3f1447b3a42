// Which run is being played. It begins where a game starts and lies in its saved games; whoever saves, loads, begins
// anew, goes on or ends asks it.
#pragma once

#include <string>

#include "game/core/spans.h"
#include "game/core/system/time.h"

enum e_GM_RunKind : u32 {  // as saved games hold it
  GM_RUN_TEST = 0,         // the editor's open scene, as it stands there
  GM_RUN_CAMPAIGN = 1,     // mission after mission
  GM_RUN_MISSION = 2,      // one alone, chosen in the menu
  GM_RUN_LEVEL = 3,        // one alone, its file named on the command line
  GM_RUN_NONE = 4,         // menus, editor, a game of several players
};

struct s_GM_Run {
  e_GM_RunKind kind = GM_RUN_NONE;
  std::string campaign;  // the definition that its missions stand in; empty: in none
  s_W_Time begun;  // tells it from others of that campaign. A test game has none: the scene's saves are all its own

  s_W_Time saved{};  // in a saved game: its place in the order of all, whatever the clock said
  u32 position = 0;  // in a saved game: of its mission in the campaign

  // An earlier version did not write it into its saves: what was saved since this run has begun is its own.
  bool Owns(const s_GM_Run& save) const {
    if (save.kind == GM_RUN_NONE) return W_TIME_Compare(save.saved, begun) >= 0;
    return save.campaign == campaign && save.begun == begun;
  }
};

struct s_GM_CurrentRun : GM_OfGame<s_GM_Run, GM_SavedIn<SAV_RUN>> {
  using GM_OfGame<s_GM_Run, GM_SavedIn<SAV_RUN>>::operator=;
  // The program was started to edit: whatever is played, also with others, the editor gets its scene back in the end.
  // Else the main menu opens.
  bool ends_in_editor = false;
};
inline s_GM_CurrentRun GM_run;

// Neither a campaign nor others are played.
inline bool GAM_PlaysScene() { return GM_run.kind == GM_RUN_LEVEL || GM_run.kind == GM_RUN_TEST; }
