// Weapon types by their number, weapons in hand, and ammunition.
//
// A `weapon` is the number of a type in ini/weapons.txt; for what begins with SC_WEAP_ it is that of one weapon, which
// its script gets as `weap`.
#pragma once

#include "game/core/script/sc_records.h"

// Sets own animations (1 to 6) of the hands with a weapon: upright, lying, at a wall.
void SC_FPV_SetUserDefAnim(u32 weapon, u32 slot, const char* normal, const char* prone, const char* wall);
// Lets the player's hands do something: 1 reload, 2 hide, 3 take, 4 shoot, 5 and 6 change the fire mode, 7 and 8 fix
// and take off the bayonet, 9 stab, 11 drop, 20 to 25 the weapon's own. Answers its length in seconds. `flags` 1: the
// hands stay as they end, 2: answers for others too.
float SC_FPV_SetAction(c_GNT_player* player, u32 action, u32 flags);
// Tells what the player's hands do now, by the numbers of SC_FPV_SetAction; 0 nothing.
u32 SC_FPV_GetAction(c_GNT_player* player);
// Loads a second or third whole set of the hands' animations, whose files end with `name`.
void SC_FPV_InitExtAnimSystem(u32 weapon, u32 set, const char* name);
// Loads the weapon's models and animations before they are needed.
void SC_FPV_DoPreload(u32 weapon);
// Lets an empty case fly off.
void SC_FPV_FlyOffCartridge(const s_SC_FlyOffCartridge* cartridge);
// Sets own animations (0 to 31) of the body with a weapon.
void SC_3PV_SetUserDefAnim(u32 weapon, u32 slot, const char* file);
// Plays an own animation of the body with a weapon; answers its length in seconds.
float SC_3PV_PlayUserDefAnim(c_GNT_player* player, u32 weapon, u32 slot, float hold, float fade_in);
// Ends an own animation of the body with a weapon.
void SC_3PV_StopUserDefAnim(c_GNT_player* player, u32 weapon, u32 slot);
// Tells the type's name, and which items of ini/items.txt it and its ammunition are.
void SC_TWEAP_GetInfo(u32 weapon, s_SC_TweapInfo* out);

// Copies the bytes that scripts keep with the weapon; `size`: how many `out` holds, then how many. 0: it holds too few.
int SC_WEAP_GetExtData(c_weap* weapon, u8* out, u32* size);
// Sets the bytes that scripts keep with the weapon.
void SC_WEAP_SetExtData(c_weap* weapon, const u8* data, u32 size);
// Reads the rounds in the weapon's two magazines.
void SC_WEAP_GetAmmo(c_weap* weapon, u32* counts);
// Sets the rounds in the weapon's two magazines.
void SC_WEAP_SetAmmo(c_weap* weapon, const u32* counts);
// Sends a value to the weapon's script on the other machines: WEAPON_CHANGED.
void SC_WEAP_SendMpChange(c_weap* weapon, u32 value);
// Chooses a fire mode.
void SC_WEAP_SetSelectedBatch(c_weap* weapon, u32 batch);
// Shows on the display how far a slow gun is with its next shot: 0 to 1.
void SC_WEAP_SetNextShotValForHud(c_weap* weapon, float value);
// Counts a shot for the player's statistics.
void SC_WEAP_MpStats_AddShot(c_weap* weapon);
// Tells a mounted gun's muzzle, where it points, and what it stands on.
void SC_WEAP_MWP_GetInfo(c_weap* weapon, s_SC_MwpInfo* out);
// The next shot comes from the next barrel.
void SC_WEAP_MWP_JustShot(c_weap* weapon);

// Tells how much of a kind of ammunition he has in his pockets.
u32 SC_AMMO_Get(c_GNT_player* player, u32 ammo);
// Sets how much of a kind of ammunition he has in his pockets.
void SC_AMMO_Set(c_GNT_player* player, u32 ammo, u32 count);
// Tells the most that he may carry of a kind of ammunition.
u32 SC_AMMO_GetMax(c_GNT_player* player, u32 ammo);
// Tells the name of a kind of ammunition in the player's language.
const char16_t* SC_AMMO_GetUserName(u32 ammo);
