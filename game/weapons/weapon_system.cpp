#include "game/weapons/weapon_system.h"

c_GM_WeapSystem GM_weapons;
