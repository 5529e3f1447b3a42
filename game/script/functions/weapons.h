// Weapon types by their number, weapons in hand, and ammunition.
#pragma once

#include "game/core/script/sc_records.h"

void SC_FPV_SetUserDefAnim(u32 weapon, u32 slot, const char* normal, const char* prone, const char* wall);
float SC_FPV_SetAction(c_GNT_player* player, u32 action, u32 flags);  // its length
u32 SC_FPV_GetAction(c_GNT_player* player);
void SC_FPV_InitExtAnimSystem(u32 weapon, u32 set, const char* name);
void SC_FPV_DoPreload(u32 weapon);
void SC_FPV_FlyOffCartridge(const s_SC_FlyOffCartridge* cartridge);
void SC_3PV_SetUserDefAnim(u32 weapon, u32 slot, const char* file);
float SC_3PV_PlayUserDefAnim(c_GNT_player* player, u32 weapon, u32 slot, float hold, float fade_in);
void SC_3PV_StopUserDefAnim(c_GNT_player* player, u32 weapon, u32 slot);
void SC_TWEAP_GetInfo(u32 weapon, s_SC_TweapInfo* out);

int SC_WEAP_GetExtData(c_weap* weapon, u8* out, u32* size);
void SC_WEAP_SetExtData(c_weap* weapon, const u8* data, u32 size);
void SC_WEAP_GetAmmo(c_weap* weapon, u32* counts);
void SC_WEAP_SetAmmo(c_weap* weapon, const u32* counts);
void SC_WEAP_SendMpChange(c_weap* weapon, u32 value);
void SC_WEAP_SetSelectedBatch(c_weap* weapon, u32 batch);
void SC_WEAP_SetNextShotValForHud(c_weap* weapon, float value);
void SC_WEAP_MpStats_AddShot(c_weap* weapon);
void SC_WEAP_MWP_GetInfo(c_weap* weapon, s_SC_MwpInfo* out);
void SC_WEAP_MWP_JustShot(c_weap* weapon);

u32 SC_AMMO_Get(c_GNT_player* player, u32 ammo);
void SC_AMMO_Set(c_GNT_player* player, u32 ammo, u32 count);
u32 SC_AMMO_GetMax(c_GNT_player* player, u32 ammo);
const char16_t* SC_AMMO_GetUserName(u32 ammo);
