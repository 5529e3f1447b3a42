#include "game/weapons/mounted_weapon.h"

c_GM_mwp_list GM_mwps;
