// One life of a character. Scripts may take him out of play or give him another life at every event: whoever raises one
// in the middle of something that concerns him asks here afterwards whether to go on with it.
#pragma once

#include "game/characters/player.h"

class c_GM_pl_life {
 public:
  c_GM_pl_life() = default;
  explicit c_GM_pl_life(c_GM_player* whose) : character(whose), number(whose ? whose->life : 0) {}

  bool GoesOn() const { return character && character->life == number; }  // also while he lies there dead
  c_GM_player* Get() const { return GoesOn() ? character : nullptr; }

 private:
  c_GM_player* character = nullptr;  // keeps its memory until the frame ends, and so must this
  u32 number = 0;
};
