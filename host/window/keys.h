// Keys as the game knows them.
#pragma once

#include <SDL.h>

#include "base/types.h"

u32 KeyPlace(SDL_Scancode);           // e_INP_KEY; 0: the game has no such key
u32 KeyName(SDL_Keycode, u32 place);  // the virtual key: letters and digits by the layout, all else by place
