// Light and fog of the scene, the lights in it and those that shine for a moment.
#pragma once

#include <vector>

#include "base/math.h"
#include "base/types.h"

struct c_SPO_Sector;
struct s_lig_light;

struct s_lig_scene_lighting {
  c_Vector3 colour1{0, 0, 0};  // ambient
  c_Vector3 dir{0, 0, 0};      // the way the sunlight goes
  c_Vector3 colour2{0, 0, 0};  // sun
};
struct s_COM_SceneLightFog {
  u32 on = 0, switch2 = 0;
  u32 colour = 0;  // RRGGBB
  float start = 0, end = 0;
};

void COM_REN_SetSceneLighting(const s_lig_scene_lighting*);
void COM_REN_GetSceneLighting(s_lig_scene_lighting*);
void COM_REN_SetSceneLightFog(const s_COM_SceneLightFog*);
void COM_REN_GetSceneLightFog(s_COM_SceneLightFog*);
void COM_REN_SetBackgroudFogColor(u32);
u32 COM_REN_GetBackgroudFogColor();
u32* COM_REN_GetBackgroudFogColorPtr();
void COM_REN_SetHelpLight(bool on);             // a light at the camera
void COM_REN_DisableSectorOptimalizatin(bool);  // true = draw all sectors
bool COM_REN_GetDisableSectorOptimalizatin();
u32 COM_REN_GetLightIndex(const s_lig_light*);  // 0 point, 1 spot

float LIG_LIGHT_GetColorR(const s_lig_light*);
float LIG_LIGHT_GetColorG(const s_lig_light*);
float LIG_LIGHT_GetColorB(const s_lig_light*);
float LIG_LIGHT_GetRadius(const s_lig_light*);
float LIG_LIGHT_GetConstF(const s_lig_light*);
float LIG_LIGHT_GetLinearF(const s_lig_light*);
float LIG_LIGHT_GetCosTheta(const s_lig_light*);
float LIG_LIGHT_GetCosPhi(const s_lig_light*);
float* LIG_LIGHT_GetColor(s_lig_light*);  // three floats, written in place
void LIG_LIGHT_SetRadius(s_lig_light*, float);
void LIG_LIGHT_SetConstF(s_lig_light*, float);
void LIG_LIGHT_SetLinearF(s_lig_light*, float);
void LIG_LIGHT_SetCosTheta(s_lig_light*, float);
void LIG_LIGHT_SetCosPhi(s_lig_light*, float);
void LIG_LIGHT_SetDirection(s_lig_light*, const c_Vector3*);

// Lights that shine for `time` seconds, by number; 0 = none, an unknown number does nothing.
u32 COM_ExLight_Add(const s_lig_light*, float time);
void COM_ExLight_Update(u32 id, const s_lig_light*, float time);
void COM_ExLights_DoTick(float dt);
void COM_ExLights_Release();

// What the renderer keeps beside a light.
struct s_I3D_LightExt {
  const s_lig_light* light = nullptr;  // whose it is; null = free place
  float p1 = 1;
  u32 sector_mode = 0;                 // 1 = `sectors` were chosen by hand
  std::vector<c_SPO_Sector*> sectors;  // where it shines; none = everywhere, unless chosen so
};
const s_I3D_LightExt& LIG_GetExt(const s_lig_light*);  // defaults for a light that has none
s_I3D_LightExt* LIG_MakeExt(s_lig_light*);
void LIG_ForgetSector(const c_SPO_Sector*);
