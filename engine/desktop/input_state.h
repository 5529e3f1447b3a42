// What the user's hands hold right now.
#pragma once

#include "engine/desktop/windows.h"

struct s_HANDS {
  POINT cursor;
  int modifiers_then = -1;  // while an input message runs: the modifiers at its time
  int buttons = 0;          // 1 left, 2 right, 4 middle
};
extern s_HANDS hands;
