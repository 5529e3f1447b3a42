// Skeleton instances and their pose: from the blend list to the place of every bone.
#pragma once

#include "engine/skeleton/skeleton.h"

c_ISKE* ISKE_Create();
void ISKE_Release(c_ISKE*);                          // frees skeleton, ragdoll, volumes, face; null allowed
c_ISKE* PLT_SKE_LoadForModel(const char* ske_path);  // instance for a model file; the built-in human when missing
c_ske_skelet* SKE_DuplicateSkeleton(c_ske_skelet*);  // without ragdoll, not ready
void ISKE_Init(c_ISKE*, const char* head);           // `head` names the head whose face is shown
void ISKE_InitLod(c_ISKE*, u32 count, const float* dist);
void ISKE_Skelet_Set(c_ISKE*);                                    // poses the skeleton
bool SKE_GetBoneEndLoc(c_ske_skelet*, u32 bone, c_Vector3* out);  // true; false = null, not ready or no such bone
int PLT_SKE_FindBone(const c_ske_skelet*, const char* name);      // index by name or number; -1 = unknown
