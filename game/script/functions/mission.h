// The flow of a mission, the scripts of objects, and messages between scripts.
#pragma once

#include "game/core/script/sc_records.h"

// Saves the game in a second under its `number`, which is not 0; not among several players, at the hardest difficulty,
// nor when the mission was chosen in the menu.
void SC_MissionSave(const s_SC_MissionSave* request);
// Ends the mission: 1 failed, 2 completed, 3 completed with a short fade, 4 completed at once.
void SC_MissionEnd(u32 kind);
// Ends the mission. 2 completed: with the film `movie`. 1 failed: with `text` and what the camera shows.
void SC_MissionEndEx(const s_SC_MissionEnd* end);
// Sets whether the player may save by key.
void SC_QuickSaveEnable(int enable);
// Plays a film over the whole screen. Among several players the game goes on behind it.
void SC_PlayBinkMovie(const char* file);
// The next press of space or "use" tells the level script LEVEL_SKIP, and does nothing else. When a film has ended by
// itself, take this back with 0, or the player's next press is lost.
void SC_MovieSkipEnable(int enable);

// Gives an object another script, named by its whole path, such as "levels\\hill\\data\\hill\\scripts\\gate.scr"; null
// only takes the old one away.
void SC_SetObjectScript(s_NOD* nod, const char* name);
// Tells what the object's script wants to hear of: WANTS_...
u32 SC_ObjScript_GetFlags(s_NOD* nod);
// Sets what the object's script wants to hear of: WANTS_...
void SC_ObjScript_SetFlags(s_NOD* nod, u32 flags);
// Adds a model below `parent`, an object of the scene (0 makes nothing), as `name`. It is only seen: people and shots
// go through it. With `no_entity` a saved game puts it where the file says. What a game mode adds stays in later
// rounds, where the same once more takes its place. 1: done.
int SC_Scene_InsertBES(s_NOD* parent, const char* file, int no_entity, const char* name);
// Runs a further script of a person, named by its whole path, which has no place in the scene. 1: done.
int SC_PlScr_Add(const char* path);
// Tells the script's name and its place in the scene.
void SC_PlScr_GetInfo(c_GM_PL_script* script, s_SC_Plscr_info* out);

// Tells the shape of an area of the scene: 0 no such area, 1 a sphere, 2 a box.
u32 SC_GetScriptHelper(const char* name, s_sphere* sphere, c_BoxOriented* box);

// Sends a message to the script of the area `name`: HELPER_MESSAGE.
void SC_ScriptHelperMsg(const char* name, u32 p1, u32 p2);
// Sends a longer message to the script of the area `name`: HELPER_MESSAGE.
void SC_ScriptHelperMsgEx(const char* name, u32 p1, u32 p2, u32 p3, const c_Vector3* vector);
// Sends a message to the level's script, which gets it at its next tick: LEVEL_MESSAGE.
void SC_LevelScriptMsg(u32 p1, u32 p2);
// Sends a longer message to the level's script, which gets it at its next tick: LEVEL_MESSAGE.
void SC_LevelScriptMsgEx(u32 p1, u32 p2, u32 p3, const c_Vector3* vector);
// Sends a message to the script of an object: OBJECT_MESSAGE.
void SC_ObjectScriptMessage(s_NOD* nod, u32 p1, u32 p2);
// Sends a longer message to the script of an object: OBJECT_MESSAGE.
void SC_ObjectScriptMessageEx(s_NOD* nod, u32 p1, u32 p2, u32 p3, const c_Vector3* vector);
// Sends a message to the script of the same item on the server, 126 bytes at most: OBJECT_ITEM_FROM_CLIENT.
void SC_ObjectScriptMessage_toSRV(s_GM_item* item, const void* data, u32 bytes);
// Sends a message to the script of the same object on the server, 126 bytes at most: OBJECT_FROM_CLIENT.
void SC_ObjectScriptMessage_NodToSRV(s_NOD* nod, const void* data, u32 bytes);
// The server sends a message to the script of the same object on the other machines, 126 bytes at most:
// OBJECT_FROM_SERVER.
void SC_ObjectScriptMessage_NodToCLNs(s_NOD* nod, const void* data, u32 bytes);
