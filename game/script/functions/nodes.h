// Scene nodes: finding, placing, hiding and breaking them.
#pragma once

#include "game/core/script/sc_records.h"

// Tells the object's name in the scene.
const char* SC_NOD_GetName(s_NOD* nod);
// Finds the object of this name, below another one or, with 0, in the scene. The log tells names that are not there.
s_NOD* SC_NOD_Get(s_NOD* below, const char* name);
// Finds the object of this name like SC_NOD_Get, without a word in the log when there is none.
s_NOD* SC_NOD_GetNoMessage(s_NOD* below, const char* name);
// Finds an object of this name only among what the scene itself lists, not inside of models.
s_NOD* SC_NOD_GetNoMessage_Entity(const char* name);
// Names an object the same on all machines.
void SC_Get_NodHandle(s_NOD* nod, s_SC_NodHandle* out);
// Finds the object that SC_Get_NodHandle has named, else 0.
s_NOD* SC_Get_NodByHandle(const s_SC_NodHandle* handle);

// The object `name` below `nod` shows its `stage` of destruction; null hides it. What is no body (`phs` in its model)
// goes on stopping people.
void SC_NOD_SetDSTR(s_NOD* nod, const char* name, const char* stage);
// Does the same as SC_NOD_SetDSTR; the other machines get `a` and `b` with it. In a vehicle that breaks by it, all die
// by the player (SC_P_GetHandle) `a` and the weapon `b`.
void SC_NOD_SetDSTR2(s_NOD* nod, const char* name, const char* stage, u32 a, u32 b);
// Tells the stage of destruction that the object shows.
s_NOD* SC_NOD_GetDSTR(s_NOD* nod);
// Makes the object whole again, with all below it.
void SC_NOD_Restore(s_NOD* nod);

// Tells where the object is in the world.
void SC_NOD_GetWorldPos(s_NOD* nod, c_Vector3* out);
// Takes a point that moves with the object to its place in the world.
void SC_NOD_TransformToWorldSpace(s_NOD* nod, const c_Vector3* point, c_Vector3* out);
// Takes a place in the world to where the object sees it.
void SC_NOD_TransformToObjectSpace(s_NOD* nod, const c_Vector3* point, c_Vector3* out);
// Tells where `nod` is as `space` sees it.
void SC_NOD_GetPosInOtherSpace(s_NOD* space, s_NOD* nod, c_Vector3* out);
// Tells the sphere of the dummy `name` below an object.
void SC_NOD_GetDummySph(s_NOD* nod, const char* name, s_sphere* out);
// Tells where the object looks: 0 north, a quarter turn (1.57) east.
float SC_NOD_GetWorldRotZ(s_NOD* nod);
// Reads the object's place, turn and size as its parent sees it.
void SC_NOD_GetTransform(s_NOD* nod, s_SC_NOD_transform* out);
// Sets the object's place, turn (radians) and size as its parent sees it. Its bodies and doors go along; what is no
// body (`phs` in its model) goes on stopping people where it stood.
void SC_NOD_SetTransform(s_NOD* nod, const s_SC_NOD_transform* transform);
// Makes a place to respawn of an object, or of one below it by lot.
void SC_NOD_FillRespawnPos(s_NOD* nod, s_SC_P_RespawnPos* out);

// Hides the object, but not what is below it.
void SC_NOD_Hide(s_NOD* nod, int hide);
// Hides the object `name` with all below it.
void SC_DUMMY_Set_DoNotRenHier(const char* name, int hide);
// Hides an object with all below it.
void SC_DUMMY_Set_DoNotRenHier2(s_NOD* nod, int hide);

// Puts the object where a recorded camera path (.anm) is at that time.
void SC_NOD_SetFromANM(const char* file, float time, s_NOD* nod);
// Tells at which second of a recorded camera path a frame comes.
float SC_ANM_GetFrameTime(const char* file, int frame);
// Tells where a recorded camera path is at that time. 0: there is no such path.
int SC_NOD_GetPosFromANM(const char* file, float time, c_Vector3* out);
