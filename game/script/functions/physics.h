// Physics objects of the scene, by their nodes.
#pragma once

#include "game/core/script/sc_records.h"

void SC_Tesmor_Impuls(s_NOD* nod, const c_Vector3* impulse, const c_Vector3* point);
void SC_Tesmor_FallAsleep(s_NOD* nod);
void SC_Tesmor_WakeUp(s_NOD* nod);
void SC_Tesmor_GetState(s_NOD* nod, s_SC_TesmorObjState* out);
void SC_Tesmor_SetState(s_NOD* nod, const s_SC_TesmorObjState* state);
int SC_Tesmor_IsValid(s_NOD* nod);
int SC_Tesmor_IsMpSynchro(s_NOD* nod);
void SC_Tesmor_MakeStatic(s_NOD* nod);
void SC_Tesmor_MakeDynamic(s_NOD* nod);
void SC_Tesmor_Delete(s_NOD* nod);
int SC_Tesmor_CanBeRestored(s_NOD* nod, s_NOD* reference);
void SC_Tesmor_GlassBreaker_Add(s_NOD* nod);
void SC_Tesmor_GlassBreaker_Remove(s_NOD* nod);

// `relative` is where b lies as a sees it.
void SC_Tesmor_SetRelativePlacement(const s_SC_Tesmor_Placement* a, s_SC_Tesmor_Placement* b,
                                    const s_SC_Tesmor_Placement* relative);
void SC_Tesmor_GetRelativePlacement(const s_SC_Tesmor_Placement* a, const s_SC_Tesmor_Placement* b,
                                    s_SC_Tesmor_Placement* relative);
void SC_Tesmor_SetRelativePlacement2(s_NOD* a, s_NOD* b, const s_SC_Tesmor_Placement* relative);
void SC_Tesmor_GetRelativePlacement2(s_NOD* a, s_NOD* b, s_SC_Tesmor_Placement* relative);
void SC_Tesmor_InterpolatePlacements(const s_SC_Tesmor_Placement* a, const s_SC_Tesmor_Placement* b, float weight,
                                     s_SC_Tesmor_Placement* out);

void SC_Tesmor_IkJoint_Add(s_NOD* nod);
int SC_Tesmor_IkJoint_Remove(s_NOD* nod);
int SC_Tesmor_IkJoint_IsInserted(s_NOD* nod);
void SC_P_IK_Impulse(c_GNT_player* player, u32 joint, const c_Vector3* impulse);
