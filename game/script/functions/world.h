// The level around the characters: particles, light, explosions, emitters, flares, ladders, doors, sides, hideouts,
// detectors, usable objects.
#pragma once

#include "game/core/script/sc_records.h"

void SC_CreatePtc(u32 type, const c_Vector3* pos);
void SC_CreatePtc_Ext(u32 type, s_NOD* nod, float duration, float interval, float size, float factor);
void SC_CreatePtcVec_Ext(u32 type, const c_Vector3* pos, float duration, float interval, float size, float factor);
void SC_CreatePtcInNodSpace_Ext(u32 type, s_NOD* nod, float duration, float interval, float size, float factor);
void SC_CreateFpvPtcInNodSpace_Ext(u32 type, s_NOD* nod, float duration, float interval, float size, float factor);
void SC_Explosion_Make(const s_SC_Expl_CreateInfo* info);
void SC_Geff_Make(u32 kind, const c_Vector3* pos, const c_Vector3* rotation, const c_Vector3* scale);
void SC_PreloadBES(u32 slot, const char* file);

void SC_SetSceneVisibilityMult(float a, float b, float c);
void SC_SwitchSceneSCS(const char* file, float seconds);
u32 SC_CreateLight(const s_SC_light* light);
void SC_UpdateLight(u32 id, const s_SC_light* light);
u32 SC_Flare_Create(const s_SC_FlareInfo* info);
void SC_Flare_Remove(u32 id);
u32 SC_Emitor_Create(const s_SC_Emitor_Create* info);
void SC_Emitor_Update(u32 id, const c_Vector3* pos);
void SC_Emitor_Remove(u32 id);

void SC_Ladder_Enable(s_NOD* ladder, int enable);
void SC_Door_SetState(s_NOD* door, u32 state);
u32 SC_Door_GetState(s_NOD* door);
float SC_Door_GetOpenState(s_NOD* door, float* speed);
void SC_Door_Impulse(s_NOD* door, float impulse);
void SC_Door_SetOpenState(s_NOD* door, float state);

void SC_InitSide(const s_SC_InitSide* side);
void SC_SetSideAlly(u32 a, u32 b, int value);
c_GM_Hideout* SC_GetRndHideout(const s_SC_Area* area, u32 flags, c_Vector3* pos);
void SC_LoudShot_Add(const s_SC_Area* area, u32 value);
void SC_LoudShot_AddEx(const s_SC_Area* area, u32 value, u32 flags);
int SC_LoudShot_Remove(u32 value);
void SC_LoudShot_ReleaseAll();
u32 SC_PlDet_Create(c_GNT_player* player, const s_SC_Area* area, u32 value);
void SC_PlDet_Remove(u32 id);
void SP_PlDet_ReleaseAll();
void SC_ActiveObj_Create(s_NOD* nod, float range, u32 text);
void SC_ActiveObj_Remove(s_NOD* nod);
