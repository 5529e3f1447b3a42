#include "game/script/functions/player_weapons.h"

#include "game/script/functions/rows.h"

t_SC_Rows SC_PlayerWeaponRows() {
  static const s_SCR_Row rows[] = {
      SCR_ROW("SC_P_GetSelectedWeapon(unsignedlong)unsignedlong", SC_P_GetSelectedWeapon),
      SCR_ROW("SC_P_SetSelectedWeapon(unsignedlong,unsignedlong,int)int", SC_P_SetSelectedWeapon),
      SCR_ROW("SC_P_UnselectCurWeapon(unsignedlong,int,int)void", SC_P_UnselectCurWeapon),
      SCR_ROW("SC_P_SelectBestWeapon(unsignedlong,int,int)void", SC_P_SelectBestWeapon),
      SCR_ROW("SC_P_SelectLastUsedWeapon(unsignedlong,int,int)void", SC_P_SelectLastUsedWeapon),
      SCR_ROW("SC_P_CurWeapon_Release(unsignedlong)void", SC_P_CurWeapon_Release),
      SCR_ROW("SC_P_CurWeapon_ReleaseEx(unsignedlong,int)void", SC_P_CurWeapon_ReleaseEx),
      SCR_ROW("SC_P_GetWeapons(unsignedlong,*unsignedlong,unsignedlong)unsignedlong", SC_P_GetWeapons),
      SCR_ROW("SC_P_SetWeapons(unsignedlong,*unsignedlong,unsignedlong,unsignedlong)void", SC_P_SetWeapons),
      SCR_ROW("SC_P_AddAllAmmo(unsignedlong,int)void", SC_P_AddAllAmmo),
      SCR_ROW("SC_P_CanPickupWeapon(unsignedlong,unsignedlong,*unsignedlong)unsignedlong", SC_P_CanPickupWeapon),
      SCR_ROW("SC_P_CanPickupAmmo(unsignedlong,unsignedlong)int", SC_P_CanPickupAmmo),
      SCR_ROW("SC_P_PickupWeapon(unsignedlong,unsignedlong,unsignedlong)void", SC_P_PickupWeapon),
      SCR_ROW("SC_P_PickupWeaponEx(unsignedlong,unsignedlong,unsignedlong,int)void", SC_P_PickupWeaponEx),
      SCR_ROW("SC_P_PickupAmmo(unsignedlong,unsignedlong,unsignedlong)void", SC_P_PickupAmmo),
      SCR_ROW("SC_P_AddWeapon(unsignedlong,unsignedlong)void", SC_P_AddWeapon),
      SCR_ROW("SC_P_AddAmmo(unsignedlong,unsignedlong,unsignedlong)void", SC_P_AddAmmo),
      SCR_ROW("SC_P_AmmoRedefine_Add(unsignedlong,*s_SC_P_AmmoRedefine)void", SC_P_AmmoRedefine_Add),
      SCR_ROW("SC_P_AmmoRedefine_Remove(unsignedlong,unsignedlong)void", SC_P_AmmoRedefine_Remove),
      SCR_ROW("SC_P_Healing(unsignedlong,unsignedlong,int)void", SC_P_Healing),
      SCR_ROW("SC_P_GiveMedkit(unsignedlong,unsignedlong)void", SC_P_GiveMedkit),
      SCR_ROW("SC_P_GetLookingAt(unsignedlong,float)unsignedlong", SC_P_GetLookingAt),
      SCR_ROW("SC_P_CouldAmmoBeRefilled(unsignedlong)int", SC_P_CouldAmmoBeRefilled),
      SCR_ROW("SC_P_AmmoRefill(unsignedlong,unsignedlong)void", SC_P_AmmoRefill),
  };
  return rows;
}
