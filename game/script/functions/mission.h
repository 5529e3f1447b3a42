// The flow of a mission, the scripts of objects, and messages between scripts.
#pragma once

#include "game/core/script/sc_records.h"

void SC_MissionSave(const s_SC_MissionSave* request);
void SC_MissionEnd(u32 kind);
void SC_MissionEndEx(const s_SC_MissionEnd* end);
void SC_QuickSaveEnable(int enable);
void SC_PlayBinkMovie(const char* file);
void SC_MovieSkipEnable(int enable);

void SC_SetObjectScript(s_NOD* nod, const char* name);  // null only takes the old one away
u32 SC_ObjScript_GetFlags(s_NOD* nod);
void SC_ObjScript_SetFlags(s_NOD* nod, u32 flags);
int SC_Scene_InsertBES(s_NOD* parent, const char* file, int no_entity, const char* name);
int SC_PlScr_Add(const char* path);
void SC_PlScr_GetInfo(c_GM_PL_script* script, s_SC_Plscr_info* out);

// 0 = no such helper, 1 = a sphere, 2 = a box.
u32 SC_GetScriptHelper(const char* name, s_sphere* sphere, c_BoxOriented* box);

void SC_ScriptHelperMsg(const char* name, u32 p1, u32 p2);
void SC_ScriptHelperMsgEx(const char* name, u32 p1, u32 p2, u32 p3, const c_Vector3* vector);
void SC_LevelScriptMsg(u32 p1, u32 p2);
void SC_LevelScriptMsgEx(u32 p1, u32 p2, u32 p3, const c_Vector3* vector);
void SC_ObjectScriptMessage(s_NOD* nod, u32 p1, u32 p2);
void SC_ObjectScriptMessageEx(s_NOD* nod, u32 p1, u32 p2, u32 p3, const c_Vector3* vector);
// To the script of the same object on the other machines.
void SC_ObjectScriptMessage_toSRV(s_GM_item* item, const void* data, u32 bytes);
void SC_ObjectScriptMessage_NodToSRV(s_NOD* nod, const void* data, u32 bytes);
void SC_ObjectScriptMessage_NodToCLNs(s_NOD* nod, const void* data, u32 bytes);
