// Modes of multiplayer games: sides, classes, respawning, scores, messages between machines, shared data, the map.
#pragma once

#include "engine/script/binding.h"
#include "game/core/script/sc_records.h"

void SC_MP_InitSides(t_SCR_Arr<s_SC_MP_SideInfo> sides, u32 count);
void SC_MP_Side_SetPoints(u32 side, int points);
int SC_MP_Side_GetPoints(u32 side);
void SC_MP_Classes_Init(const char* file);
void SC_MP_Class_SetLimit(const char* name, u32 limit);
void SC_MP_RPG_Init(const char* file);

void SC_MP_RespawnGroup_Create(const s_SC_MP_RespawnGroupCreate* info);
void SC_MP_RespawnGroup_SetSide(u32 group, u32 side);
void SC_MP_RespawnGroup_Remove(u32 group);
void SC_MP_RespawnGroup_SetAsDefaultForSide(u32 group, u32 side);
void SC_MP_RespawnGroup_SetForSide(u32 group, u32 side);
void SC_MP_RespawnGroup_SetForPlayer(u32 group, u32 player);
u32 SC_MP_RespawnGroup_GetFromPlayer(u32 player);
void SC_MP_RespawnPlayer(u32 player, u32 group);
int SC_MP_RespawnPlayer_Vehicle(u32 player, s_NOD* vehicle, u32 seat);
void SC_MP_DerespawnAllPlayers();
void SC_MP_ActivateScenePlayersScripts();

void SC_MP_SwitchToNextMap();
void SC_MP_RestartRound();
void SC_MP_EnableResultsMode(const s_SC_MP_ResultsMode* unused);
const char* SC_MP_GetModeName();
void SC_MP_GetProps(s_SC_MP_Props* out);
void SC_MP_SetProps(const s_SC_MP_Props* props);
void SC_SetWeaponsPickup(const s_SC_WeapPickupLimits* limits);
void SC_MP_ModeSettings_Add(s_OPT_Table* table, const char* file);
void SC_MP_ModeSettings_SetItem(const char* name, const u32* value);
void SC_MP_ModeSettings_GetItem(const char* name, u32* out);

void SC_MP_MsgToSrv(u32 player, const void* data, u32 bytes);
void SC_MP_MsgToCln(u32 player, const void* data, u32 bytes);
void SC_MP_ModeScriptLocalMsg(u32 p1, u32 p2, u32 p3, u32 p4);
void SC_MP_Synch_Create(u32 id, void* data, u32 bytes);
void SC_MP_Synch_Remove(u32 id);
void SC_MP_Synch_SendChanges(u32 id, int flag);
void SC_MP_GetUniqueId(u32* client, u32* number);

void SC_MP_P_ChangePoint(u32 player, int amount);
void SC_MP_P_AddPointFloat(u32 player, float amount);
int SC_MP_P_GetPoints(u32 player);
int SC_MP_GetHighestPointsPlayer(u32* player, int* points);
void SC_MP_P_GetPlayStats(u32 player, s_SC_MP_P_PlayStats* out);
u32 SC_MP_P_GetCurrentRanking(u32 player);
void SC_MP_P_PressFireRequest(u32 player, int request);
void SC_MP_AddMsgToKillList(const char16_t* text, u32 player, float seconds);

void SC_MP_Map_Init(const s_SC_MP_Map_Init* info);
u32 SC_MP_Map_AddItem(const s_SC_MP_Map_Item* item);
void SC_MP_Map_RemoveItem(u32 id);
void SC_MP_Map_AddObjective(const s_SC_MP_Map_Objective* objective);
void SC_MP_Map_ChangeObjectiveStatus(u32 id, int status);
void SC_MP_Map_ChangeObjectiveTextsPictures(const s_SC_MP_Map_Objective* objective);
