// Directs the AI: of the level, of groups (by side and number), and of single players.
#pragma once

#include "game/core/script/sc_records.h"

// Reads how often in a second all soldiers together look around and decide.
void SC_AI_GetProps(s_SC_AI_props* out);
// Sets how often in a second all soldiers together look around and decide; more is smarter and slower.
void SC_AI_SetProps(const s_SC_AI_props* props);

// The group watches a `danger` of the scene; answers its number, 0 = no such place.
u32 SC_AI_FakeDanger_Add(u32 side, u32 group, const s_SC_AI_FakeDanger* danger);
// The group no longer watches this danger. 0: it did not.
int SC_AI_FakeDanger_Remove(u32 side, u32 group, u32 id);
// The group no longer watches any danger.
void SC_AI_FakeDanger_ReleaseAll(u32 side, u32 group);
// Sets how far away a group's members tell each other of enemies: `shareDist` 0 = any distance; `flags` 1: not at all.
void SC_AI_SetGroupProps(u32 side, u32 group, const s_SC_AI_GroupProps* props);
// Reads how far away a group's members tell each other of enemies.
void SC_AI_GetGroupProps(u32 side, u32 group, s_SC_AI_GroupProps* out);
// The group holds its fire until a loud shot falls.
void SC_AI_SetGroupStealthMode(u32 side, u32 group, int on);
// 1 while the group holds its fire until a loud shot falls.
int SC_AI_GetGroupStealthMode(u32 side, u32 group);
// The group hides from the `point`, leaves the `area`, and takes no cover and charges at nobody through it; answers the
// peril's number. A task waits before an `area`: only a closed gate leads ways around (SC_AI_Blocker_Add).
u32 SC_AI_Peril_Add(u32 side, u32 group, const s_SC_AI_Peril* peril);
// The group no longer keeps out of this place.
void SC_AI_Peril_Remove(u32 side, u32 group, u32 id);
// The group no longer keeps out of any place.
void SC_AI_Peril_ReleaseAll(u32 side, u32 group);
// Soldiers get out of the way of something that moves; answers its number, 0 = 128 are there already.
u32 SC_AI_MovingPeril_Create(const s_SC_AI_MovingPeril* peril);
// Tells where the moving peril is now and where it goes.
void SC_AI_MovingPeril_Update(u32 id, const s_SC_AI_MovingPeril* peril);
// The moving peril is gone.
void SC_AI_MovingPeril_Remove(u32 id);
// Closes a `gate` of the scene to soldiers, moved by `offset` if given; answers its number, 0 = no such gate.
u32 SC_AI_Blocker_Add(const char* name, const c_Vector3* offset);
// Opens a closed gate again. 0: there is none.
int SC_AI_Blocker_Remove(u32 id);
// Opens all closed gates.
void SC_AI_Blocker_ReleaseAll();

// Gives him a task: where to go or whom to follow, and how far he leaves it to fight. Not in script mode. Who follows a
// `player` has done it when that one is in the `area`, without an area never. Like all orders it needs his body, which
// he has from PERSON_RESPAWNED on. Who sits in a vehicle or mans a gun begins it once he is out.
void SC_P_Ai_SetMainTask(c_GNT_player* player, const s_SC_P_Ai_MainTask* task);
// Reads how he sees, hears, remembers, aims and takes cover.
void SC_P_Ai_GetProps(c_GNT_player* player, s_SC_P_AI_props* out);
// Sets how he sees, hears, remembers, aims and takes cover: read it first and change single values.
void SC_P_Ai_SetProps(c_GNT_player* player, const s_SC_P_AI_props* props);
// Sets whether he obeys the player: 0 no, 1 when his script agrees (PERSON_MAY_FOLLOW), 2 yes.
void SC_P_Ai_TeamCmds_Set(c_GNT_player* player, u32 mode);
// Reads whether he obeys the player: 0 no, 1 when his script agrees (PERSON_MAY_FOLLOW), 2 yes.
u32 SC_P_Ai_TeamCmds_Get(c_GNT_player* player);
// Lets him follow the player whom he obeys.
void SC_P_Ai_TeamCmd_SetModeFollow(c_GNT_player* player);
// Sets how he moves in peace, danger, alarm and battle. Only the chances count that `flags` names.
void SC_P_Ai_SetMoveStyle(c_GNT_player* player, const s_SC_P_AI_MoveStyle* style);
// Reads how he moves in peace, danger, alarm and battle.
void SC_P_Ai_GetMoveStyle(c_GNT_player* player, s_SC_P_AI_MoveStyle* out);
// Sets how he stands while he has nothing to do. Only the fields count that `flags` names.
void SC_P_Ai_SetStandStyle(c_GNT_player* player, const s_SC_P_AI_StandStyle* style);
// Reads how he stands while he has nothing to do.
void SC_P_Ai_GetStandStyle(c_GNT_player* player, s_SC_P_AI_StandStyle* out);
// In script mode he does only what the script says with the functions below. It doesn't go with a task.
void SC_P_Ai_SetScriptMode(c_GNT_player* player, int on);
// 1 while he does only what the script says.
int SC_P_Ai_GetScriptMode(c_GNT_player* player);
// Sets how he stands, aims and moves in script mode.
void SC_P_Ai_SetScriptModeProps(c_GNT_player* player, const s_SC_P_AI_ScriptModeProps* props);
// Reads how he stands, aims and moves in script mode.
void SC_P_Ai_GetScriptModeProps(c_GNT_player* player, s_SC_P_AI_ScriptModeProps* out);
// He stops.
void SC_P_Ai_StopMoving(c_GNT_player* player);
// Sends him to a place, or into a hideout there. `callback`: the number of his PERSON_ARRIVED, 0 = none.
void SC_P_Ai_MoveAt(c_GNT_player* player, const c_Vector3* target, c_GM_Hideout* hideout, u32 callback);
// He takes the free hideout where he stands.
void SC_P_Ai_OccupyHideout(c_GNT_player* player, c_GM_Hideout* hideout);
// Lets him watch somebody or a place, or with `flags` 1 shoot there; null ends it. Of a person he watches the feet: for
// his face give the place of his head.
void SC_P_Ai_SetWatchShoot(c_GNT_player* player, const s_SC_P_AI_WatchShoot* order);
// Tells how alarmed he is, of how many enemies he knows, and whether shots hold him down. 0: he is not in play.
int SC_P_Ai_GetStatus(c_GNT_player* player, s_SC_P_AI_status* out);
// He forgets enemies: 1 known, 2 suspected, 4 glimpsed, 8 reported ones, 15 all.
void SC_P_Ai_Situation_Forget(c_GNT_player* player, u32 tables);
// Tells what he knows of an enemy: 0 nothing, 1 known, 2 suspected, 3 glimpsed, 4 reported.
u32 SC_P_Ai_Situation_KnowsAbout(c_GNT_player* player, c_GNT_player* enemy);
// Finds the nearest enemy within `range` that he knows (1), suspects (2), glimpsed (3) or heard of (4), else 0.
c_GNT_player* SC_P_Ai_Situation_GetNearest(c_GNT_player* player, u32 table, float range, float* distance);
// Tells him where an enemy is now.
void SC_P_Ai_Situation_UpdateEnemy(c_GNT_player* player, c_GNT_player* enemy);
// 1 when he sees the other one within `range`.
int SC_P_Ai_CanSeePlayer(c_GNT_player* player, c_GNT_player* other, float range);
// He goes to a vehicle and gets in. If he finds no way he gives up: SC_P_Ai_GetSpecTask is 0, and he sits nowhere.
void SC_P_Ai_EnterVehicle(c_GNT_player* player, s_NOD* vehicle, u32 seat);
// He goes to a mounted gun and uses it, or gives up in the same way. 0: somebody else has it.
int SC_P_Ai_EnterMwp(c_GNT_player* player, s_NOD* gun);
// Reads how far he goes to heal others.
void SC_P_Ai_Medik_GetProps(c_GNT_player* player, s_SC_P_Ai_Medik* out);
// Sets how far he goes to heal others.
void SC_P_Ai_Medik_SetProps(c_GNT_player* player, const s_SC_P_Ai_Medik* props);
// He goes and heals somebody.
void SC_P_Ai_GotoHeal(c_GNT_player* player, c_GNT_player* patient);
// He goes and gives somebody ammunition.
void SC_P_Ai_GiveAmmo(c_GNT_player* player, c_GNT_player* receiver);
// Tells what he does besides his task: 0 nothing, 1 he heals, 2 he gives ammunition, 255 something else.
u32 SC_P_Ai_GetSpecTask(c_GNT_player* player);
