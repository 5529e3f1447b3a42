#include "game/script/functions/weapons.h"

#include "game/script/functions/rows.h"

t_SC_Rows SC_WeaponRows() {
  static const s_SCR_Row rows[] = {
      SCR_ROW("SC_FPV_SetUserDefAnim(unsignedlong,unsignedlong,*char,*char,*char)void", SC_FPV_SetUserDefAnim),
      SCR_ROW("SC_FPV_SetAction(unsignedlong,unsignedlong,unsignedlong)float", SC_FPV_SetAction),
      SCR_ROW("SC_FPV_GetAction(unsignedlong)unsignedlong", SC_FPV_GetAction),
      SCR_ROW("SC_FPV_InitExtAnimSystem(unsignedlong,unsignedlong,*char)void", SC_FPV_InitExtAnimSystem),
      SCR_ROW("SC_FPV_DoPreload(unsignedlong)void", SC_FPV_DoPreload),
      SCR_ROW("SC_WEAP_GetExtData(unsignedlong,*unsignedchar,*unsignedlong)int", SC_WEAP_GetExtData),
      SCR_ROW("SC_WEAP_SetExtData(unsignedlong,*unsignedchar,unsignedlong)void", SC_WEAP_SetExtData),
      SCR_ROW("SC_WEAP_GetAmmo(unsignedlong,*unsignedlong)void", SC_WEAP_GetAmmo),
      SCR_ROW("SC_WEAP_SetAmmo(unsignedlong,*unsignedlong)void", SC_WEAP_SetAmmo),
      SCR_ROW("SC_WEAP_SendMpChange(unsignedlong,unsignedlong)void", SC_WEAP_SendMpChange),
      SCR_ROW("SC_WEAP_SetSelectedBatch(unsignedlong,unsignedlong)void", SC_WEAP_SetSelectedBatch),
      SCR_ROW("SC_WEAP_SetNextShotValForHud(unsignedlong,float)void", SC_WEAP_SetNextShotValForHud),
      SCR_ROW("SC_WEAP_MpStats_AddShot(unsignedlong)void", SC_WEAP_MpStats_AddShot),
      SCR_ROW("SC_WEAP_MWP_GetInfo(unsignedlong,*s_SC_MwpInfo)void", SC_WEAP_MWP_GetInfo),
      SCR_ROW("SC_WEAP_MWP_JustShot(unsignedlong)void", SC_WEAP_MWP_JustShot),
      SCR_ROW("SC_TWEAP_GetInfo(unsignedlong,*s_SC_TweapInfo)void", SC_TWEAP_GetInfo),
      SCR_ROW("SC_AMMO_Get(unsignedlong,unsignedlong)unsignedlong", SC_AMMO_Get),
      SCR_ROW("SC_AMMO_Set(unsignedlong,unsignedlong,unsignedlong)void", SC_AMMO_Set),
      SCR_ROW("SC_AMMO_GetMax(unsignedlong,unsignedlong)unsignedlong", SC_AMMO_GetMax),
      SCR_ROW("SC_AMMO_GetUserName(unsignedlong)*unsignedshort", SC_AMMO_GetUserName),
      SCR_ROW("SC_3PV_SetUserDefAnim(unsignedlong,unsignedlong,*char)void", SC_3PV_SetUserDefAnim),
      SCR_ROW("SC_3PV_PlayUserDefAnim(unsignedlong,unsignedlong,unsignedlong,float,float)float",
              SC_3PV_PlayUserDefAnim),
      SCR_ROW("SC_3PV_StopUserDefAnim(unsignedlong,unsignedlong,unsignedlong)void", SC_3PV_StopUserDefAnim),
      SCR_ROW("SC_FPV_FlyOffCartridge(*s_SC_FlyOffCartridge)void", SC_FPV_FlyOffCartridge),
  };
  return rows;
}
