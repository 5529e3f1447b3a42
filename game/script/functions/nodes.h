// Scene nodes: finding, placing, hiding and breaking them.
#pragma once

#include "game/core/script/sc_records.h"

const char* SC_NOD_GetName(s_NOD* nod);
s_NOD* SC_NOD_Get(s_NOD* below, const char* name);  // below the scene's root when null, like the next
s_NOD* SC_NOD_GetNoMessage(s_NOD* below, const char* name);
s_NOD* SC_NOD_GetNoMessage_Entity(const char* name);
void SC_Get_NodHandle(s_NOD* nod, s_SC_NodHandle* out);  // names it also in a saved game
s_NOD* SC_Get_NodByHandle(const s_SC_NodHandle* handle);

void SC_NOD_SetDSTR(s_NOD* nod, const char* name, const char* stage);
void SC_NOD_SetDSTR2(s_NOD* nod, const char* name, const char* stage, u32 a, u32 b);
s_NOD* SC_NOD_GetDSTR(s_NOD* nod);
void SC_NOD_Restore(s_NOD* nod);

void SC_NOD_GetWorldPos(s_NOD* nod, c_Vector3* out);
void SC_NOD_TransformToWorldSpace(s_NOD* nod, const c_Vector3* point, c_Vector3* out);
void SC_NOD_TransformToObjectSpace(s_NOD* nod, const c_Vector3* point, c_Vector3* out);
void SC_NOD_GetPosInOtherSpace(s_NOD* space, s_NOD* nod, c_Vector3* out);
void SC_NOD_GetDummySph(s_NOD* nod, const char* name, s_sphere* out);
float SC_NOD_GetWorldRotZ(s_NOD* nod);
void SC_NOD_GetTransform(s_NOD* nod, s_SC_NOD_transform* out);
void SC_NOD_SetTransform(s_NOD* nod, const s_SC_NOD_transform* transform);
void SC_NOD_FillRespawnPos(s_NOD* nod, s_SC_P_RespawnPos* out);

void SC_NOD_Hide(s_NOD* nod, int hide);
void SC_DUMMY_Set_DoNotRenHier(const char* name, int hide);
void SC_DUMMY_Set_DoNotRenHier2(s_NOD* nod, int hide);

// By a recorded camera path.
void SC_NOD_SetFromANM(const char* file, float time, s_NOD* nod);
float SC_ANM_GetFrameTime(const char* file, int frame);
int SC_NOD_GetPosFromANM(const char* file, float time, c_Vector3* out);
