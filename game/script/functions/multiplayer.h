// Modes of multiplayer games: sides, classes, respawning, scores, messages between machines, shared data, the map.
//
// `player` is the number that SC_P_GetHandle answers, not what SC_PC_Get does. What begins with "Server:" does
// something there alone.
#pragma once

#include "engine/script/binding.h"
#include "game/core/script/sc_records.h"

// Sets the sides of the mode.
void SC_MP_InitSides(t_SCR_Arr<s_SC_MP_SideInfo> sides, u32 count);
// Server: sets a side's points.
void SC_MP_Side_SetPoints(u32 side, int points);
// Reads a side's points.
int SC_MP_Side_GetPoints(u32 side);
// Names the file with the classes that players choose from.
void SC_MP_Classes_Init(const char* file);
// Server: sets how many players may have a class, 255 at most. Guests read it as they join and as each map begins.
void SC_MP_Class_SetLimit(const char* name, u32 limit);
// Names the file with the points for each rank.
void SC_MP_RPG_Init(const char* file);

// Server: makes a group of places to respawn of the scene's `respawn` places.
void SC_MP_RespawnGroup_Create(const s_SC_MP_RespawnGroupCreate* info);
// Server: gives a group to a side; its players go to the default group of the side that had it.
void SC_MP_RespawnGroup_SetSide(u32 group, u32 side);
// Server: removes a group; its players go to the default group of the side that had it.
void SC_MP_RespawnGroup_Remove(u32 group);
// Server: gives a group to a side as SC_MP_RespawnGroup_SetSide does. Whoever joins the side from now on respawns in it
// unless he chooses another.
void SC_MP_RespawnGroup_SetAsDefaultForSide(u32 group, u32 side);
// Server: all people of the side respawn in this group.
void SC_MP_RespawnGroup_SetForSide(u32 group, u32 side);
// Server: the player respawns in this group.
void SC_MP_RespawnGroup_SetForPlayer(u32 group, u32 player);
// Server: tells in which group the player respawns.
u32 SC_MP_RespawnGroup_GetFromPlayer(u32 player);
// Server: brings him into play at one of the group's places. Whoever is just dying follows in the same frame, once all
// have heard of his death.
void SC_MP_RespawnPlayer(u32 player, u32 group);
// Server: brings him into play in a vehicle. 0: the seat is taken, or the vehicle a wreck or on its roof, and he stays
// out until you bring him in or ask him anew to press fire.
int SC_MP_RespawnPlayer_Vehicle(u32 player, s_NOD* vehicle, u32 seat);
// Server: takes everybody out of play.
void SC_MP_DerespawnAllPlayers();
// Starts the scripts of the people in the scene, who come without it only when one plays alone.
void SC_MP_ActivateScenePlayersScripts();

// Server: goes on with the next map.
void SC_MP_SwitchToNextMap();
// Server: the round begins anew, as soon as no script runs any more and if MODE_RESTART_ROUND is answered so. A wish
// made while one begins doesn't count. What the mode's and the level's scripts have made stays, but not items, nor what
// the mode's shows players, such as hints and radar signs; all others begin anew. What any script has set stays, such as
// a hidden object or a shut ladder: OBJECT_INIT may set it back.
void SC_MP_RestartRound();
// Server: everybody is shown the best player; what is given does not matter.
void SC_MP_EnableResultsMode(const s_SC_MP_ResultsMode* unused);
// Tells the mode's name as the map's file has it.
const char* SC_MP_GetModeName();
// Reads whether the wounded fall into a coma, and whether sides play together.
void SC_MP_GetProps(s_SC_MP_Props* out);
// Sets whether the wounded fall into a coma, and whether sides play together.
void SC_MP_SetProps(const s_SC_MP_Props* props);
// Sets whether what one carries slows one down, and how many long weapons one may have.
void SC_SetWeaponsPickup(const s_SC_WeapPickupLimits* limits);
// Adds the file with the mode's settings; at MODE_SETTINGS, whose w1 is the table.
void SC_MP_ModeSettings_Add(s_OPT_Table* table, const char* file);
// Sets one of the mode's settings, a word for each of its values.
void SC_MP_ModeSettings_SetItem(const char* name, const u32* value);
// Reads one of the mode's settings, a word for each of its values.
void SC_MP_ModeSettings_GetItem(const char* name, u32* out);

// Sends a message to the mode's script on the server, 255 bytes at most: MODE_MESSAGE_TO_SERVER.
void SC_MP_MsgToSrv(u32 player, const void* data, u32 bytes);
// Server: sends a message to the mode's script on the player's machine, 0xFFFF for all, 255 bytes at most:
// MODE_MESSAGE.
void SC_MP_MsgToCln(u32 player, const void* data, u32 bytes);
// Sends a message to the mode's script on this machine: MODE_LOCAL_MESSAGE.
void SC_MP_ModeScriptLocalMsg(u32 p1, u32 p2, u32 p3, u32 p4);
// Keeps a global variable of the script, 256 bytes at most, alike on all machines, under a number.
void SC_MP_Synch_Create(u32 id, void* data, u32 bytes);
// The variable with this number is no longer kept alike on all machines.
void SC_MP_Synch_Remove(u32 id);
// Server: sends what has changed in such a variable, or with `all` the whole of it.
void SC_MP_Synch_SendChanges(u32 id, int all);
// Makes two numbers that together nobody else in the game gets.
void SC_MP_GetUniqueId(u32* client, u32* number);

// Server: gives a player points, or takes them.
void SC_MP_P_ChangePoint(u32 player, int amount);
// Server: gives a player parts of points, which add up.
void SC_MP_P_AddPointFloat(u32 player, float amount);
// Reads a player's points.
int SC_MP_P_GetPoints(u32 player);
// Tells who has most points, and how many. 0: nobody is there.
int SC_MP_GetHighestPointsPlayer(u32* player, int* points);
// Tells how often he has killed and died, his points for ranks and his rank.
void SC_MP_P_GetPlayStats(u32 player, s_SC_MP_P_PlayStats* out);
// Tells a player's place among his side, from 1.
u32 SC_MP_P_GetCurrentRanking(u32 player);
// Server: waits until the player presses fire, 0 no longer: MODE_FIRE_PRESSED. He is heard once: whom you let wait
// then, bring in later, or ask him anew by 0 and 1.
void SC_MP_P_PressFireRequest(u32 player, int request);
// Adds a line to those that say who killed whom, on this machine, in the colour of the player's side.
void SC_MP_AddMsgToKillList(const char16_t* text, u32 player, float seconds);

// Sets the map's picture, its calibration and its legend.
void SC_MP_Map_Init(const s_SC_MP_Map_Init* info);
// Adds a mark to the map; answers its number.
u32 SC_MP_Map_AddItem(const s_SC_MP_Map_Item* item);
// Removes a mark from the map.
void SC_MP_Map_RemoveItem(u32 id);
// Adds something that is to be done on this map.
void SC_MP_Map_AddObjective(const s_SC_MP_Map_Objective* objective);
// Sets whether something that is to be done is done: 0 or 1; the server tells all.
void SC_MP_Map_ChangeObjectiveStatus(u32 id, int status);
// Sets how something that is to be done is shown.
void SC_MP_Map_ChangeObjectiveTextsPictures(const s_SC_MP_Map_Objective* objective);
