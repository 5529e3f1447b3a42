// The level around the characters: particles, light, explosions, emitters, flares, ladders, doors, sides, hideouts,
// detectors, usable objects.
#pragma once

#include "game/core/script/sc_records.h"

// Makes one puff of smoke, fire or water: `type` of ini/teff.ini.
void SC_CreatePtc(u32 type, const c_Vector3* pos);
// Makes a puff every `interval` seconds for `duration`, where the object is.
void SC_CreatePtc_Ext(u32 type, s_NOD* nod, float duration, float interval, float size, float factor);
// Makes a puff every `interval` seconds for `duration` at a place.
void SC_CreatePtcVec_Ext(u32 type, const c_Vector3* pos, float duration, float interval, float size, float factor);
// Does the same as SC_CreatePtc_Ext, and each puff leaves along the object's front.
void SC_CreatePtcInNodSpace_Ext(u32 type, s_NOD* nod, float duration, float interval, float size, float factor);
// Does the same as SC_CreatePtcInNodSpace_Ext for the weapon in the player's view.
void SC_CreateFpvPtcInNodSpace_Ext(u32 type, s_NOD* nod, float duration, float interval, float size, float factor);
// Makes a blast that hurts, pushes and breaks. It is silent: play its sound beside it. A person is hit at six points of
// his body, so that `damage` 60 takes some 200 from who stands in the middle.
void SC_Explosion_Make(const s_SC_Expl_CreateInfo* info);
// Makes a short effect of ini/geff.txt; turn and size may be null.
void SC_Geff_Make(u32 kind, const c_Vector3* pos, const c_Vector3* rotation, const c_Vector3* scale);
// Loads a model under a number from 1 to 64, by which other functions use it. A number that is taken keeps its model.
void SC_PreloadBES(u32 slot, const char* file);

// Sets factors for how far one sees, where the fog begins, and where it hides all. 1 = as the scene says.
void SC_SetSceneVisibilityMult(float sight, float fog_start, float fog_end);
// Blends light and fog into those of an .scs file, which the editor's page "Scene: sun, light and fog" saves. The sky
// is a model and stays as it is: hide it at night with SC_DUMMY_Set_DoNotRenHier, and there is the fog's colour.
void SC_SwitchSceneSCS(const char* file, float seconds);
// Makes a lamp; answers its number.
u32 SC_CreateLight(const s_SC_light* light);
// Changes a lamp.
void SC_UpdateLight(u32 id, const s_SC_light* light);
// Makes the glare of a strong light; answers its number.
u32 SC_Flare_Create(const s_SC_FlareInfo* info);
// Removes the glare of a light.
void SC_Flare_Remove(u32 id);
// Makes an emitter, a place that sounds come from; answers its number.
u32 SC_Emitor_Create(const s_SC_Emitor_Create* info);
// Moves an emitter of sounds.
void SC_Emitor_Update(u32 id, const c_Vector3* pos);
// Removes an emitter of sounds.
void SC_Emitor_Remove(u32 id);

// Sets whether a ladder can be climbed.
void SC_Ladder_Enable(s_NOD* ladder, int enable);
// Sets how a door behaves: 0 opens and latches, 1 locked, 2 never latches, 3 only things move it. When scripts begin
// there are no doors yet: their first tick can do it.
void SC_Door_SetState(s_NOD* door, u32 state);
// Reads how a door behaves: 0 opens and latches, 1 locked, 2 never latches, 3 only things move it.
u32 SC_Door_GetState(s_NOD* door);
// Tells how far a door is open, 0 shut to 1 wide open, and how fast it moves.
float SC_Door_GetOpenState(s_NOD* door, float* speed);
// Pushes a door open, also a locked one, below 0 shut; 4 throws it.
void SC_Door_Impulse(s_NOD* door, float impulse);
// Opens a door so far at once: 0 shut to 1 wide open.
void SC_Door_SetOpenState(s_NOD* door, float state);

// Makes room for a side's groups. It has no enemies then: SC_SetSideAlly comes after it.
void SC_InitSide(const s_SC_InitSide* side);
// Sets whether two sides are enemies: 1 enemies, 0 friends. Sides 0 and 1 are from the start, among several players all
// (SC_MP_SetProps).
void SC_SetSideAlly(u32 a, u32 b, int value);
// Chooses a hideout inside the area by lot, and a place in it; else 0. `flags` 1: only free ones.
c_GM_Hideout* SC_GetRndHideout(const s_SC_Area* area, u32 flags, c_Vector3* pos);
// The first loud shot or blast inside the area tells the level script LEVEL_SHOT_HEARD with `value`, once.
void SC_LoudShot_Add(const s_SC_Area* area, u32 value);
// Does the same as SC_LoudShot_Add. `flags`: 1 only shots of the player, 2 each shot.
void SC_LoudShot_AddEx(const s_SC_Area* area, u32 value, u32 flags);
// Takes back the first SC_LoudShot_Add with this `value`. 0: there is none.
int SC_LoudShot_Remove(u32 value);
// The level script hears no more of any shots.
void SC_LoudShot_ReleaseAll();
// When he comes into the area, the level script gets LEVEL_DETECTOR with `value`, once; answers a number. He has to be
// there already: see SC_PC_Get.
u32 SC_PlDet_Create(c_GNT_player* player, const s_SC_Area* area, u32 value);
// The level script no longer hears that he comes into the area.
void SC_PlDet_Remove(u32 id);
// The level script no longer hears that anybody comes into an area.
void SP_PlDet_ReleaseAll();
// Offers the player to use a body (`phs` in its model) that is within `range` of his eyes, with this text: OBJECT_USED.
// What lies at his feet is 1.7 m away. Documents that he shall take are such a body: then hide it, and call
// SC_ActiveObj_Remove.
void SC_ActiveObj_Create(s_NOD* nod, float range, u32 text);
// The player is no longer offered this body to use.
void SC_ActiveObj_Remove(s_NOD* nod);
