// Weapons, ammunition and healing of players.
#pragma once

#include "game/core/script/sc_records.h"

u32 SC_P_GetSelectedWeapon(c_GNT_player* player);
int SC_P_SetSelectedWeapon(c_GNT_player* player, u32 weapon, int at_once);
void SC_P_UnselectCurWeapon(c_GNT_player* player, int no_animation, int only_idle);
void SC_P_SelectBestWeapon(c_GNT_player* player, int no_animation, int only_idle);
void SC_P_SelectLastUsedWeapon(c_GNT_player* player, int no_animation, int only_idle);
void SC_P_CurWeapon_Release(c_GNT_player* player);
void SC_P_CurWeapon_ReleaseEx(c_GNT_player* player, int tell_server);
u32 SC_P_GetWeapons(c_GNT_player* player, u32* out, u32 capacity);
void SC_P_SetWeapons(c_GNT_player* player, const u32* weapons, u32 count, u32 selected);
void SC_P_AddWeapon(c_GNT_player* player, u32 weapon);
u32 SC_P_CanPickupWeapon(c_GNT_player* player, u32 weapon, u32* exchange);
void SC_P_PickupWeapon(c_GNT_player* player, u32 weapon, u32 dropped);
void SC_P_PickupWeaponEx(c_GNT_player* player, u32 weapon, u32 dropped, int take);

void SC_P_AddAllAmmo(c_GNT_player* player, int mode);
int SC_P_CanPickupAmmo(c_GNT_player* player, u32 ammo);
void SC_P_PickupAmmo(c_GNT_player* player, u32 ammo, u32 count);
void SC_P_AddAmmo(c_GNT_player* player, u32 ammo, u32 count);
void SC_P_AmmoRedefine_Add(c_GNT_player* player, const s_SC_P_AmmoRedefine* entry);
void SC_P_AmmoRedefine_Remove(c_GNT_player* player, u32 ammo);
int SC_P_CouldAmmoBeRefilled(c_GNT_player* player);
void SC_P_AmmoRefill(c_GNT_player* giver, c_GNT_player* receiver);

void SC_P_Healing(c_GNT_player* healer, c_GNT_player* patient, int flag);
void SC_P_GiveMedkit(c_GNT_player* giver, c_GNT_player* patient);
c_GNT_player* SC_P_GetLookingAt(c_GNT_player* player, float range);
