// Players: finding, making, placing and asking them, and what they are linked to.
#pragma once

#include "game/core/script/sc_records.h"

c_GNT_player* SC_PC_Get();
c_GNT_player* SC_P_Get(u32 side, u32 group, u32 member);
u32 SC_P_GetHandle(c_GNT_player* player);  // its id, the same on all machines
c_GNT_player* SC_P_GetByHandle(u32 id);
c_GNT_player* SC_P_GetByEntityName(const char* name);
u32 SC_EnumPlayers(u32 side, u32 group, u32* out, u32 capacity, u32 flags);
u32 SC_EnumPlayersArea(u32 side, u32 group, u32* out, u32 capacity, u32 flags, const s_SC_Area* area);
c_GNT_player* SC_GetNearestPlayer(const s_sphere* sphere, u32 flags, float* distance);
c_GNT_player* SC_GetNearestPlayerEx(const s_sphere* sphere, u32 flags, float* distance, c_GNT_player* excluded);

int SC_P_Create(const s_SC_P_Create* info);
void SC_P_Release(c_GNT_player* player);
void SC_P_Respawn(c_GNT_player* player, const s_SC_P_RespawnPos* pos);
void SC_P_Derespawn(c_GNT_player* player);

void SC_P_MakeDamage(c_GNT_player* player, float amount);
int SC_P_SetHp(c_GNT_player* player, float health);
int SC_P_SetPos(c_GNT_player* player, const c_Vector3* pos, const u32* stance, const float* heading);
void SC_P_CollisionsEnable(c_GNT_player* player, int enable);
void SC_P_SetForceClosedEyes(c_GNT_player* player, int closed);
void SC_P_SetScriptProps(c_GNT_player* player, const s_SC_P_ScriptProps* props);
void SC_P_GetScriptProps(c_GNT_player* player, s_SC_P_ScriptProps* out);
void SC_P_ChangeSideGroupMemberId(c_GNT_player* player, u32 side, u32 group, u32 member);
void SC_P_GetSideGroupMemberId(c_GNT_player* player, u32* side, u32* group, u32* member);

int SC_P_IsAi(c_GNT_player* player);
int SC_P_IsAlly(c_GNT_player* a, c_GNT_player* b);
int SC_P_IsActiveOne(c_GNT_player* player, int* own_view);
void SC_P_GetName(c_GNT_player* player, char* name, char16_t* wide_name);
int SC_P_GetStatus(c_GNT_player* player, s_SC_P_status* out);
u32 SC_P_GetMovingState(c_GNT_player* player, s_sphere* before, s_sphere* now);
int SC_P_GetHeadPos(c_GNT_player* player, c_Vector3* out);
void SC_P_GetView(c_GNT_player* player, c_Vector3* pos, c_Vector3* direction, c_Vector3* up);
float SC_P_GetDistancePos(c_GNT_player* player, const c_Vector3* point);
float SC_P_GetDistancePl(c_GNT_player* a, c_GNT_player* b);
int SC_P_CanSeePos(c_GNT_player* player, const c_Vector3* point, float range, u32 flags);

void SC_PC_MakeViewShake(float strength);
s_NOD* SC_PC_IsWatchingVehicle(float* distance);

void SC_P_Mwp_Link(c_GNT_player* player, s_NOD* gun);
void SC_P_Mwp_Unlink(c_GNT_player* player);
s_NOD* SC_P_IsUsingMwp(c_GNT_player* player);
void SC_P_Vehicle_Link(c_GNT_player* player, s_NOD* vehicle, u32 seat);
void SC_P_Vehicle_Unlink(c_GNT_player* player);
void SC_P_Vehicle_Leave(c_GNT_player* player);
s_NOD* SC_P_IsUsingVehicle(c_GNT_player* player, u32* seat);

void SC_P_Eqp3pv_Add(c_GNT_player* player, u32 slot, u32 model, const char* name);
void SC_P_Eqp3pv_Remove(c_GNT_player* player, u32 slot);
int SC_P_Eqp3pv_GetWorldPos(c_GNT_player* player, u32 slot, c_Vector3* pos, c_Vector3* direction);
