// The scene's lighting set: light, fog and what belongs to them. One is in force; scene files, ".scs" files and scripts
// bring others.
#pragma once

#include <cstdio>

#include "engine/render/lighting.h"

struct s_BF_File;

struct s_ED_SceneLight {
  s_lig_scene_lighting light;
  s_COM_SceneLightFog fog;
  float aux1 = 0, aux2 = 0;
  u32 aux_colour = 0;      // AARRGGBB
  float far_clip = 1000;   // metres that the game's camera sees in this light
  float lm1 = 1, lm2 = 1;  // of the lightmap generator
  u32 spare[2] = {};
};
extern s_ED_SceneLight ED_scene_light;

struct s_ED_SceneIML {
  u32 colour = 0xFFFFFF;
  float value = 0.15f;
};
extern s_ED_SceneIML ED_scene_iml;

constexpr u32 ED_SCS_SIZE_1 = 76, ED_SCS_SIZE_2 = 84;  // of a block, by its version

constexpr const char* ED_OWN_LIGHTING = "cfg\\editor.scs";  // for scenes that bring none
void ED_SCS_ResetDefaults(s_ED_SceneLight*);
bool ED_SCS_IsOfScene(s_BF_File*);  // the light of a sector is kept under the same extension
// Reads an open file, or a block: then it answers the bytes taken, 4 for an unknown version. Null: the set in force.
u32 ED_SCS_Load(s_BF_File* file, const u8* block, u32 size, s_ED_SceneLight* target);
void ED_SCS_Write(FILE*);  // the set in force
void ED_OnExit_SaveSCS();
void ED_SCS_Apply();  // hands the set in force to the renderer
