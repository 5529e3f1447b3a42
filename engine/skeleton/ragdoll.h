// Bodies that fall by physics.
#pragma once

#include "engine/skeleton/skeleton.h"

struct s_COL_Carrier;

void COM_SIK_Initialize();  // level start, after the physics world
void COM_SIK_Release();     // level end, before it
// `push` may be null. A running ragdoll is only pushed.
bool SKE_DieNow(c_ske_skelet*, const c_Vector3* push);
void SKE_ReleaseSIK(c_ske_skelet*);    // back to animation; none is fine
bool SKE_SIK_IsMoving(c_ske_skelet*);  // false without ragdoll
// For each frame: at rest it rides on what it lies on, and falls on once that tips or goes away. Answers how far it has
// been taken; `turn`: to the right.
c_Vector3 SKE_RideLimp(c_ske_skelet*, s_COL_Carrier*, float* turn);
void SKE_LoosenLimp(c_ske_skelet*);                              // what has settled falls on
u32 SKE_SIK_Save(c_ske_skelet*, u8* buf, u32 size);              // bytes, 0 = no ragdoll
bool SKE_SIK_Load(c_ske_skelet*, const u8* data, u32 size);      // makes the ragdoll
s_NOD* COM_SIK_GetIKObjectByIndex(c_SIK_Interface*, u32 index);  // null for an unknown body or no interface

// One hand or the chest of a lying ragdoll rises that far off the ground.
void SKE_LiftLimb(c_ske_skelet*, u32 bone, float height);

// The joints that a lying body meets walls with.
inline constexpr u32 SKE_BODY_ENDS[] = {SKE_HEAD_NUB, SKE_L_FOREARM, SKE_L_HAND, SKE_R_FOREARM, SKE_R_HAND,
                                        SKE_L_CALF,   SKE_R_CALF,    SKE_L_TOE,  SKE_R_TOE};
// The level move that brings a joint, and the flesh around it, back to the side of a wall that `from` is on; 0 = none.
c_Vector3 SKE_GetWayOutOfWall(const c_Vector3& from, const c_Vector3& joint);
