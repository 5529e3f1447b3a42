// What the user's hands and the tray hold right now.
#pragma once

#include "engine/desktop/loop.h"

struct s_HANDS {
  POINT cursor;
  int buttons = 0;  // 1 left, 2 right, 4 middle
  s_TRAY tray;
};
extern s_HANDS hands;
