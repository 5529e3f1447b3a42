// What the options pages keep of the player's choices, besides the settings.
#pragma once

#include "base/types.h"

struct s_OPT_Item;

// Key bindings and mouse of the last or the default preset. count: room in, number out; 0 = there was no room.
int GAM_OPT_GetControlsSettings(s_OPT_Item* items, u32* count);

// Order of the weapon categories in the player's list. count: room in, number out; 0 = never stored.
int GAM_OPT_GetInventorySettings(u32* categories, u32* count);
