// Scene nodes: finding, placing, hiding and breaking them.
#pragma once

#include "game/core/script/sc_records.h"

// Its name in the scene.
const char* SC_NOD_GetName(s_NOD* nod);
// The object of this name, below another one or, with 0, in the scene. The log tells names that are not there.
s_NOD* SC_NOD_Get(s_NOD* below, const char* name);
// The same without a word when there is none.
s_NOD* SC_NOD_GetNoMessage(s_NOD* below, const char* name);
// Only among what the scene itself lists, not inside of models.
s_NOD* SC_NOD_GetNoMessage_Entity(const char* name);
// Names an object so that a saved game finds it again.
void SC_Get_NodHandle(s_NOD* nod, s_SC_NodHandle* out);
// The object of such a name, else 0.
s_NOD* SC_Get_NodByHandle(const s_SC_NodHandle* handle);

// The object `name` below `nod` shows its `stage` of destruction; null hides it.
void SC_NOD_SetDSTR(s_NOD* nod, const char* name, const char* stage);
// The same; the game's other machines get `a` and `b` with it.
void SC_NOD_SetDSTR2(s_NOD* nod, const char* name, const char* stage, u32 a, u32 b);
// The stage that it shows.
s_NOD* SC_NOD_GetDSTR(s_NOD* nod);
// Whole again, with all below it.
void SC_NOD_Restore(s_NOD* nod);

// Where it is in the world.
void SC_NOD_GetWorldPos(s_NOD* nod, c_Vector3* out);
// A point that moves with the object, as a place in the world.
void SC_NOD_TransformToWorldSpace(s_NOD* nod, const c_Vector3* point, c_Vector3* out);
// A place in the world as the object sees it.
void SC_NOD_TransformToObjectSpace(s_NOD* nod, const c_Vector3* point, c_Vector3* out);
// Where `nod` is as `space` sees it.
void SC_NOD_GetPosInOtherSpace(s_NOD* space, s_NOD* nod, c_Vector3* out);
// The sphere of the dummy `name` below an object.
void SC_NOD_GetDummySph(s_NOD* nod, const char* name, s_sphere* out);
// Where it looks: 0 north, a quarter turn (1.57) east.
float SC_NOD_GetWorldRotZ(s_NOD* nod);
// Its place, turn and size as its parent sees it.
void SC_NOD_GetTransform(s_NOD* nod, s_SC_NOD_transform* out);
// Sets them.
void SC_NOD_SetTransform(s_NOD* nod, const s_SC_NOD_transform* transform);
// A place to respawn: the object's own, or one below it by lot.
void SC_NOD_FillRespawnPos(s_NOD* nod, s_SC_P_RespawnPos* out);

// Hides the object, but not what is below it.
void SC_NOD_Hide(s_NOD* nod, int hide);
// Hides the object `name` with all below it.
void SC_DUMMY_Set_DoNotRenHier(const char* name, int hide);
// The same by the object.
void SC_DUMMY_Set_DoNotRenHier2(s_NOD* nod, int hide);

// Puts the object where a recorded camera path (.anm) is at that time.
void SC_NOD_SetFromANM(const char* file, float time, s_NOD* nod);
// At which second of the path a frame comes.
float SC_ANM_GetFrameTime(const char* file, int frame);
// Where the path is at that time. 0: there is no such path.
int SC_NOD_GetPosFromANM(const char* file, float time, c_Vector3* out);
