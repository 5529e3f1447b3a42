// World items, vehicles and mounted guns. Vehicles and guns go by their nodes.
#pragma once

#include "game/core/script/sc_records.h"

void SC_ItemType_Preload(u32 type);
s_GM_item* SC_Item_Create(const s_SC_ItemCreate* info);
void SC_Item_Release(s_GM_item* item);
int SC_Item_IsValid(s_GM_item* item);
void SC_Item_GetData(s_GM_item* item, u8* out, u32* size);
void SC_Item_SetData(s_GM_item* item, const u8* data);
void SC_Item_InitData(s_GM_item* item, const u8* data, u32 size);
void SC_Item_SynchroData(s_GM_item* item, u32 offset, u32 length);
s_NOD* SC_Item_GetTesmorNod(s_GM_item* item);
s_NOD* SC_Item_GetScriptNod(s_GM_item* item);
void SC_Item_PickupEnable(s_GM_item* item, int enable);
int SC_Item_PickupIsEnabled(s_GM_item* item);
s_GM_item* SC_Item_Find(u32 type, const void* data, u32 size);
int SC_Item_IsAlreadyInitialized(s_GM_item* item);
void SC_Item_EnableRendering(s_GM_item* item, int enable);
void SC_Items_RemoveAll(u32 type, const s_SC_Area* area);

int SC_VEH_Create(const s_SC_VehicleInit* info);
int SC_VEH_Remove(s_NOD* vehicle);
int SC_VEH_AddSeat(s_NOD* vehicle, const s_SC_VehicleSeatInit* seat);
void SC_VEH_EnableSeatForPC(s_NOD* vehicle, u32 seat, int enable);
float SC_VEH_ChangeStativAnimation(s_NOD* vehicle, u32 seat, const char* name, int flag);
void SC_VEH_WheelControlInit(s_SC_Vehicle_WheelControl* control);
void SC_VEH_AddTrack(const s_SC_Vehicle_TrackDefinition* track);
float SC_VEH_StartAnim(s_NOD* vehicle, const char* file);
void SC_VEH_StopAnim(s_NOD* vehicle);
float SC_VEH_GetAnimCurTime(s_NOD* vehicle);
int SC_VEH_SetAnimCurTime(s_NOD* vehicle, float time);
void SC_VEH_SetAtEndAndStopAnim(s_NOD* vehicle);
void SC_VEH_SetHealthInfo(s_NOD* vehicle, float health);
float SC_VEH_GetHealthInfo(s_NOD* vehicle);
void SC_VEH_DoRepair(s_NOD* vehicle, float amount);
const char16_t* SC_VEH_GetName(s_NOD* vehicle);

void SC_MWP_Create(s_SC_MWP_Create* info);
void SC_MWP_Remove(s_NOD* gun);
int SC_MWP_GetEntryPoint(s_NOD* gun, c_Vector3* out);
c_GNT_player* SC_MWP_GetUsing(s_NOD* gun);
void SC_MWP_PlaceIngame(const char* name, const c_Vector3* pos, float heading, c_GNT_player* player, u32 weapon);
