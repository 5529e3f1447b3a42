// Weapons, ammunition and healing of players.
#pragma once

#include <cstddef>

#include "game/core/script/sc_records.h"

void SC_TellUnknownWeapons(const u32* types, size_t count);  // to the script's author; 0 is none

// Tells the type that he holds, 0 = none; out of play the one that he will hold.
u32 SC_P_GetSelectedWeapon(c_GNT_player* player);
// Takes a weapon into his hands. 0: he has none like that.
int SC_P_SetSelectedWeapon(c_GNT_player* player, u32 weapon, int at_once);
// Empties his hands. `only_idle`: not while they do something else.
void SC_P_UnselectCurWeapon(c_GNT_player* player, int no_animation, int only_idle);
// Takes the best weapon that he has. `only_idle`: not while his hands do something else.
void SC_P_SelectBestWeapon(c_GNT_player* player, int no_animation, int only_idle);
// Takes the weapon that he had before. `only_idle`: not while his hands do something else.
void SC_P_SelectLastUsedWeapon(c_GNT_player* player, int no_animation, int only_idle);
// Takes the weapon in his hands away for good. The player draws the best one that he has left.
void SC_P_CurWeapon_Release(c_GNT_player* player);
// Takes the weapon in his hands away for good, on this machine alone unless the server is told.
void SC_P_CurWeapon_ReleaseEx(c_GNT_player* player, int tell_server);
// Lists the types that he carries; answers how many.
u32 SC_P_GetWeapons(c_GNT_player* player, u32* out, u32 capacity);
// Replaces all that he carries, also in later lives until he changes his class or side; on this machine alone.
void SC_P_SetWeapons(c_GNT_player* player, const u32* weapons, u32 count, u32 selected);
// Gives him a weapon without ammunition.
void SC_P_AddWeapon(c_GNT_player* player, u32 weapon);
// 1 he has room for it, 2 if he drops `exchange`, else 0.
u32 SC_P_CanPickupWeapon(c_GNT_player* player, u32 weapon, u32* exchange);
// Gives him a loaded weapon into his hands; `dropped` goes first, 0 = none. Not among several players: SC_P_AddWeapon.
void SC_P_PickupWeapon(c_GNT_player* player, u32 weapon, u32 dropped);
// Does the same as SC_P_PickupWeapon; without `take` his hands keep what they hold.
void SC_P_PickupWeaponEx(c_GNT_player* player, u32 weapon, u32 dropped, int take);

// Fills his pockets, on this machine alone: with `mode` 0 all ammunition there is, else what his weapons need.
void SC_P_AddAllAmmo(c_GNT_player* player, int mode);
// 1 when he has a weapon for this ammunition and room for it.
int SC_P_CanPickupAmmo(c_GNT_player* player, u32 ammo);
// Gives him ammunition and shows it to him.
void SC_P_PickupAmmo(c_GNT_player* player, u32 ammo, u32 count);
// Gives him ammunition.
void SC_P_AddAmmo(c_GNT_player* player, u32 ammo, u32 count);
// Sets the most that he may carry of one kind of ammunition, in place of what holds for all.
void SC_P_AmmoRedefine_Add(c_GNT_player* player, const s_SC_P_AmmoRedefine* entry);
// He may carry as much of this ammunition as all others again.
void SC_P_AmmoRedefine_Remove(c_GNT_player* player, u32 ammo);
// 1 when he lacks ammunition for one of his weapons.
int SC_P_CouldAmmoBeRefilled(c_GNT_player* player);
// Fills up his ammunition. Without a giver it is a present of the game itself.
void SC_P_AmmoRefill(c_GNT_player* giver, c_GNT_player* receiver);

// Lets the healer treat the patient, or himself. `ends_coma`: wholly, and also who lies in coma.
void SC_P_Healing(c_GNT_player* healer, c_GNT_player* patient, int ends_coma);
// Gives the patient a medkit. Without a giver it is a present of the game itself.
void SC_P_GiveMedkit(c_GNT_player* giver, c_GNT_player* patient);
// Finds who stands in the middle of his view within `range` metres, else 0.
c_GNT_player* SC_P_GetLookingAt(c_GNT_player* player, float range);
