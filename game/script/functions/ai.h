// Directs the AI: of the level, of groups (by side and number), and of single players.
#pragma once

#include "game/core/script/sc_records.h"

void SC_AI_GetProps(s_SC_AI_props* out);
void SC_AI_SetProps(const s_SC_AI_props* props);

u32 SC_AI_FakeDanger_Add(u32 side, u32 group, const s_SC_AI_FakeDanger* danger);
int SC_AI_FakeDanger_Remove(u32 side, u32 group, u32 id);
void SC_AI_FakeDanger_ReleaseAll(u32 side, u32 group);
void SC_AI_SetGroupProps(u32 side, u32 group, const s_SC_AI_GroupProps* props);
void SC_AI_GetGroupProps(u32 side, u32 group, s_SC_AI_GroupProps* out);
void SC_AI_SetGroupStealthMode(u32 side, u32 group, int on);
int SC_AI_GetGroupStealthMode(u32 side, u32 group);
u32 SC_AI_Peril_Add(u32 side, u32 group, const s_SC_AI_Peril* peril);
void SC_AI_Peril_Remove(u32 side, u32 group, u32 id);
void SC_AI_Peril_ReleaseAll(u32 side, u32 group);
u32 SC_AI_MovingPeril_Create(const s_SC_AI_MovingPeril* peril);
void SC_AI_MovingPeril_Update(u32 id, const s_SC_AI_MovingPeril* peril);
void SC_AI_MovingPeril_Remove(u32 id);
u32 SC_AI_Blocker_Add(const char* name, const c_Vector3* offset);
int SC_AI_Blocker_Remove(u32 id);
void SC_AI_Blocker_ReleaseAll();

void SC_P_Ai_SetMainTask(c_GNT_player* player, const s_SC_P_Ai_MainTask* task);
void SC_P_Ai_GetProps(c_GNT_player* player, s_SC_P_AI_props* out);
void SC_P_Ai_SetProps(c_GNT_player* player, const s_SC_P_AI_props* props);
void SC_P_Ai_TeamCmds_Set(c_GNT_player* player, u32 mode);
u32 SC_P_Ai_TeamCmds_Get(c_GNT_player* player);
void SC_P_Ai_TeamCmd_SetModeFollow(c_GNT_player* player);
void SC_P_Ai_SetMoveStyle(c_GNT_player* player, const s_SC_P_AI_MoveStyle* style);
void SC_P_Ai_GetMoveStyle(c_GNT_player* player, s_SC_P_AI_MoveStyle* out);
void SC_P_Ai_SetStandStyle(c_GNT_player* player, const s_SC_P_AI_StandStyle* style);
void SC_P_Ai_GetStandStyle(c_GNT_player* player, s_SC_P_AI_StandStyle* out);
void SC_P_Ai_SetScriptMode(c_GNT_player* player, int on);
int SC_P_Ai_GetScriptMode(c_GNT_player* player);
void SC_P_Ai_SetScriptModeProps(c_GNT_player* player, const s_SC_P_AI_ScriptModeProps* props);
void SC_P_Ai_GetScriptModeProps(c_GNT_player* player, s_SC_P_AI_ScriptModeProps* out);
void SC_P_Ai_StopMoving(c_GNT_player* player);
void SC_P_Ai_MoveAt(c_GNT_player* player, const c_Vector3* target, c_GM_Hideout* hideout, u32 callback);
void SC_P_Ai_OccupyHideout(c_GNT_player* player, c_GM_Hideout* hideout);
void SC_P_Ai_SetWatchShoot(c_GNT_player* player, const s_SC_P_AI_WatchShoot* order);
int SC_P_Ai_GetStatus(c_GNT_player* player, s_SC_P_AI_status* out);
void SC_P_Ai_Situation_Forget(c_GNT_player* player, u32 tables);
u32 SC_P_Ai_Situation_KnowsAbout(c_GNT_player* player, c_GNT_player* enemy);
c_GNT_player* SC_P_Ai_Situation_GetNearest(c_GNT_player* player, u32 table, float range, float* distance);
void SC_P_Ai_Situation_UpdateEnemy(c_GNT_player* player, c_GNT_player* enemy);
int SC_P_Ai_CanSeePlayer(c_GNT_player* player, c_GNT_player* other, float range);
void SC_P_Ai_EnterVehicle(c_GNT_player* player, s_NOD* vehicle, u32 seat);
int SC_P_Ai_EnterMwp(c_GNT_player* player, s_NOD* gun);
void SC_P_Ai_Medik_GetProps(c_GNT_player* player, s_SC_P_Ai_Medik* out);
void SC_P_Ai_Medik_SetProps(c_GNT_player* player, const s_SC_P_Ai_Medik* props);
void SC_P_Ai_GotoHeal(c_GNT_player* player, c_GNT_player* patient);
void SC_P_Ai_GiveAmmo(c_GNT_player* player, c_GNT_player* receiver);
u32 SC_P_Ai_GetSpecTask(c_GNT_player* player);
