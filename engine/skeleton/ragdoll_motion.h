// What pose and ragdoll know of each other.
#pragma once

#include "engine/skeleton/animation_keys.h"
#include "engine/skeleton/bones.h"

// Bone matrices: local -y is the front, while turns keep the model's axes.
void SKE_StoreBone(const s_Quat& turn, const c_Vector3& joint, c_Matrix* out);
s_Quat SKE_GetBoneTurn(const c_Matrix& bone);
// Turns and joints of all bones when `place` turns the first one. `extra` has more angles for each bone, or is null.
void SKE_TurnBones(const s_SKE_Bones&, const s_SKE_Pose&, const s_Quat& place, const c_Vector3* extra, s_Quat* turn,
                   c_Vector3* joint);
bool RAG_PoseSkeleton(c_ske_skelet*);  // false without a ragdoll
