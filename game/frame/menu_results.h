// What a finished menu screen starts.
#pragma once

#include "game/frame/menu_slots.h"

void GM_HandleMenuResult(e_GM_MenuSlot slot, c_GM_CommonMenu* menu);
