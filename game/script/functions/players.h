// Players: finding, making, placing and asking them, and what they are linked to.
#pragma once

#include "game/core/script/sc_records.h"

// Finds whom the person at this machine plays. 0 at LEVEL_START and perhaps still at LEVEL_SHOWS: ask again at
// LEVEL_TICK, or let his own script tell you at PERSON_RESPAWNED.
c_GNT_player* SC_PC_Get();
// Finds who has this number in this group of this side.
c_GNT_player* SC_P_Get(u32 side, u32 group, u32 member);
// Tells his number, which is the same on all machines: the `player` of the functions for multiplayer games.
u32 SC_P_GetHandle(c_GNT_player* player);
// Finds who has this number.
c_GNT_player* SC_P_GetByHandle(u32 id);
// Finds who has this name. The log tells names that the scene doesn't have.
c_GNT_player* SC_P_GetByEntityName(const char* name);
// Lists a side's group, -1 = all. `flags`: 1 in play (5 dead, 9 living), 2 not in play, 16 only AI, 32 only people.
u32 SC_EnumPlayers(u32 side, u32 group, u32* out, u32 capacity, u32 flags);
// Lists those of a side's group, -1 = all, who are in play inside the area. `flags` as for SC_EnumPlayers.
u32 SC_EnumPlayersArea(u32 side, u32 group, u32* out, u32 capacity, u32 flags, const s_SC_Area* area);
// Finds who in the sphere is nearest to its middle. `flags`: 4 the dead, 8 the living, 16 only AI, 32 only people.
c_GNT_player* SC_GetNearestPlayer(const s_sphere* sphere, u32 flags, float* distance);
// Finds who is nearest like SC_GetNearestPlayer, leaving one out.
c_GNT_player* SC_GetNearestPlayerEx(const s_sphere* sphere, u32 flags, float* distance, c_GNT_player* excluded);

// Makes somebody. `kind`: 1 the player, 2 an AI, 3 a figure nobody steers. 1: done. Among several
// players only the server's scripts can, and no player.
int SC_P_Create(const s_SC_P_Create* info);
// Removes him for good; among several players only whom the server's scripts have made.
void SC_P_Release(c_GNT_player* player);
// Puts him into play at this place, alive; not from a client of a server.
void SC_P_Respawn(c_GNT_player* player, const s_SC_P_RespawnPos* pos);
// Takes a soldier out of play until he respawns, not from a client of a server; people leave it by
// SC_MP_DerespawnAllPlayers.
void SC_P_Derespawn(c_GNT_player* player);

// Hurts him, whatever protects him; not in multiplayer games.
void SC_P_MakeDamage(c_GNT_player* player, float amount);
// Sets the health of somebody in play, at most what healing can give him; in multiplayer games only the server does.
// 1: done.
int SC_P_SetHp(c_GNT_player* player, float health);
// Moves somebody in play; what is null stays. `stance`: 0 stands, 1 crouches; nobody lies down by it.
int SC_P_SetPos(c_GNT_player* player, const c_Vector3* pos, const u32* stance, const float* heading);
// Sets whether people and things bump into him.
void SC_P_CollisionsEnable(c_GNT_player* player, int enable);
// Keeps his eyes closed.
void SC_P_SetForceClosedEyes(c_GNT_player* player, int closed);
// Sets two numbers that his script keeps with him.
void SC_P_SetScriptProps(c_GNT_player* player, const s_SC_P_ScriptProps* props);
// Reads the two numbers that his script keeps with him.
void SC_P_GetScriptProps(c_GNT_player* player, s_SC_P_ScriptProps* out);
// Moves a soldier to another side and group. People on a server choose theirs themselves.
void SC_P_ChangeSideGroupMemberId(c_GNT_player* player, u32 side, u32 group, u32 member);
// Reads his side, group and number in it; what is null is left out.
void SC_P_GetSideGroupMemberId(c_GNT_player* player, u32* side, u32* group, u32* member);

// 1 when no person plays him.
int SC_P_IsAi(c_GNT_player* player);
// 1 when the two are no enemies.
int SC_P_IsAlly(c_GNT_player* a, c_GNT_player* b);
// 1 when he is played at this machine; `own_view` is 1 when the camera looks through his eyes.
int SC_P_IsActiveOne(c_GNT_player* player, int* own_view);
// Copies his name; what is null is left out.
void SC_P_GetName(c_GNT_player* player, char* name, char16_t* wide_name);
// Tells where he is, how he stands, looks and moves, and his health. 0: he is not there.
int SC_P_GetStatus(c_GNT_player* player, s_SC_P_status* out);
// Tells three spheres around his body, a moment ago and now. 0: he has not moved.
u32 SC_P_GetMovingState(c_GNT_player* player, s_sphere* before, s_sphere* now);
// Tells where his head is. 0: he is not in play.
int SC_P_GetHeadPos(c_GNT_player* player, c_Vector3* out);
// Tells where his eyes are and look; what is null is left out.
void SC_P_GetView(c_GNT_player* player, c_Vector3* pos, c_Vector3* direction, c_Vector3* up);
// The distance from him to a place; 3.4e38 when he is not in play.
float SC_P_GetDistancePos(c_GNT_player* player, const c_Vector3* point);
// The distance between two who are in play, else 3.4e38.
float SC_P_GetDistancePl(c_GNT_player* a, c_GNT_player* b);
// 1 when nothing hides the place from him. `flags`: 1 also behind him, 2 through walls.
int SC_P_CanSeePos(c_GNT_player* player, const c_Vector3* point, float range, u32 flags);

// Shakes the picture; 1 is a strong blow.
void SC_PC_MakeViewShake(float strength);
// Finds the vehicle in the middle of the player's view, and tells how far away it is.
s_NOD* SC_PC_IsWatchingVehicle(float* distance);

// Puts him behind a mounted gun at once.
void SC_P_Mwp_Link(c_GNT_player* player, s_NOD* gun);
// Takes him away from his mounted gun.
void SC_P_Mwp_Unlink(c_GNT_player* player);
// Finds the mounted gun that he uses, else 0.
s_NOD* SC_P_IsUsingMwp(c_GNT_player* player);
// Puts him into a seat at once, also into one that nobody can walk to.
void SC_P_Vehicle_Link(c_GNT_player* player, s_NOD* vehicle, u32 seat);
// Takes him out of his vehicle at once: he stands beside it.
void SC_P_Vehicle_Unlink(c_GNT_player* player);
// Lets him climb out of his vehicle.
void SC_P_Vehicle_Leave(c_GNT_player* player);
// Finds the vehicle that he sits in, else 0, and his seat.
s_NOD* SC_P_IsUsingVehicle(c_GNT_player* player, u32* seat);

// Puts a model on his body. `slot`: 0 to 7, `model`: of SC_PreloadBES, `name`: the .eqp file that says where.
void SC_P_Eqp3pv_Add(c_GNT_player* player, u32 slot, u32 model, const char* name);
// Takes the model in this slot off his body.
void SC_P_Eqp3pv_Remove(c_GNT_player* player, u32 slot);
// Tells where the model in this slot is, and its three angles in radians. 0: nothing is worn there.
int SC_P_Eqp3pv_GetWorldPos(c_GNT_player* player, u32 slot, c_Vector3* pos, c_Vector3* angles);
