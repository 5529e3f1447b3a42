// Physics objects of the scene, by their nodes.
#pragma once

#include "game/core/script/sc_records.h"

// Pushes the body at a point, in newton seconds.
void SC_Tesmor_Impuls(s_NOD* nod, const c_Vector3* impulse, const c_Vector3* point);
// The body rests until something touches it.
void SC_Tesmor_FallAsleep(s_NOD* nod);
// The body moves again.
void SC_Tesmor_WakeUp(s_NOD* nod);
// Reads the body's place, turn and movement; all 0 when physics do not know it.
void SC_Tesmor_GetState(s_NOD* nod, s_SC_TesmorObjState* out);
// Sets the body's place and turn.
void SC_Tesmor_SetState(s_NOD* nod, const s_SC_TesmorObjState* state);
// On a server, once a script has put the body elsewhere: others are told of those that the physics never moves; moving
// ones are followed anyway.
void SC_TellPlace(s_NOD* nod);
// 1 when physics know the body.
int SC_Tesmor_IsValid(s_NOD* nod);
// 1 when the server moves the body for all.
int SC_Tesmor_IsMpSynchro(s_NOD* nod);
// Nothing moves the body any more.
void SC_Tesmor_MakeStatic(s_NOD* nod);
// The body falls and rolls again.
void SC_Tesmor_MakeDynamic(s_NOD* nod);
// Takes the bodies of the object, and of all below it, out of the physics.
void SC_Tesmor_Delete(s_NOD* nod);
// 1 when `reference` has room where it stood first, as far as the bodies of `nod` go.
int SC_Tesmor_CanBeRestored(s_NOD* nod, s_NOD* reference);
// The body breaks the pieces of broken panes that it touches; a whole pane stops it.
void SC_Tesmor_GlassBreaker_Add(s_NOD* nod);
// The body no longer breaks the pieces of panes.
void SC_Tesmor_GlassBreaker_Remove(s_NOD* nod);

// Makes b the placement that lies at `relative` as a sees it.
void SC_Tesmor_SetRelativePlacement(const s_SC_Tesmor_Placement* a, s_SC_Tesmor_Placement* b,
                                    const s_SC_Tesmor_Placement* relative);
// Tells where b lies as a sees it.
void SC_Tesmor_GetRelativePlacement(const s_SC_Tesmor_Placement* a, const s_SC_Tesmor_Placement* b,
                                    s_SC_Tesmor_Placement* relative);
// Puts the object b where `relative` lies as the object a sees it.
void SC_Tesmor_SetRelativePlacement2(s_NOD* a, s_NOD* b, const s_SC_Tesmor_Placement* relative);
// Tells where the object b lies as the object a sees it.
void SC_Tesmor_GetRelativePlacement2(s_NOD* a, s_NOD* b, s_SC_Tesmor_Placement* relative);
// Makes a placement between a (`weight` 0) and b (1).
void SC_Tesmor_InterpolatePlacements(const s_SC_Tesmor_Placement* a, const s_SC_Tesmor_Placement* b, float weight,
                                     s_SC_Tesmor_Placement* out);

// Hangs the `constraint` of a model up again.
void SC_Tesmor_IkJoint_Add(s_NOD* nod);
// Cuts the `constraint` of a model. 0: it was not there.
int SC_Tesmor_IkJoint_Remove(s_NOD* nod);
// 1 while the `constraint` of a model holds.
int SC_Tesmor_IkJoint_IsInserted(s_NOD* nod);
// Pushes a part of a falling body: `joint` 0 the pelvis, 1 the chest, 2 the head, 3 and 4 the left arm, 5 and 6 the
// right one, 7 and 8 the left leg, 9 and 10 the right one.
void SC_P_IK_Impulse(c_GNT_player* player, u32 joint, const c_Vector3* impulse);
