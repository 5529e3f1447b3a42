#include "game/weapons/items.h"

c_GM_items GM_items;
