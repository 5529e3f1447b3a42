// Plants that cover the ground: scattered once, drawn around the camera.
#pragma once

#include "base/math.h"
#include "base/types.h"

struct s_COM_EffSph;
struct s_GRASS;
struct s_REN_Special;

constexpr u32 GROW_TYPES = 132;    // kinds of plants in a level, the table refuses more
constexpr u32 GROW_MODELS = 64;    // of one kind
constexpr u32 GROW_SPHERES = 256;  // that dim the view near the camera

extern s_GRASS* GAM_level_grass;  // around the camera; null = none
extern bool GAM_grow_shadows;     // plants are darker where the sun does not reach them

void GAM_GROW_InitLevel();
void GAM_GROW_UpdateFile();  // the editor's: light of every plant anew
void GAM_GROW_ReleaseAll();
void GAM_GROW_Tick(float dt);
void GAM_GROW_Render();
void GAM_GROW_DrawInstance(const s_REN_Special*);
// Spheres of near plants that the line meets, at most `cap`; returns how many.
u32 GAM_GROW_CollectSpheres(const c_Vector3& origin, const c_Vector3& vector, s_COM_EffSph** out, u32 cap);
