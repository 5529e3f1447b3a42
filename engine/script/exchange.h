// The records that scripts and the game exchange. A script goes on seeing them as they were when it was compiled: what
// they have got, lost or moved since is settled wherever one passes over.
#pragma once

#include <cstring>
#include <string>
#include <vector>

#include "engine/script/variables.h"

struct s_SCR_Exchanged {
  std::string name;
  u32 type = 0;
};

struct s_SCR_Records {
  s_SCR_Types types;
  std::vector<s_SCR_Exchanged> all;
};

// A record that has changed. Fields that only one side knows are 0 on the other one.
struct s_SCR_View {
  struct s_Move {
    u32 script = 0, game = 0, bytes = 0;
  };
  std::string name;
  u32 script_size = 0, game_size = 0;
  std::vector<s_Move> moves;

  void ToScript(const u8* game, u8* script) const {
    for (const s_Move& m : moves) memcpy(script + m.script, game + m.game, m.bytes);
  }
  void ToGame(const u8* script, u8* game) const {
    for (const s_Move& m : moves) memcpy(game + m.game, script + m.script, m.bytes);
  }
};

// Those of a script that the game has otherwise by now. One that the game has no more is in no function either.
std::vector<s_SCR_View> SCR_FindChanged(const s_SCR_Types& types, const std::vector<s_SCR_Exchanged>& records,
                                        const s_SCR_Records& game);
