// Scripts change the scene's light and fog, at once or over some seconds; the level's own come back at its end.
#pragma once

#include "base/math.h"
#include "base/types.h"

// A scene's lighting set as scripts switch and saves keep it: 88 bytes.
struct s_GAM_SceneLight {
  c_Vector3 colour1;  // ambient
  c_Vector3 dir;
  c_Vector3 colour2;  // sun
  u32 fog_on = 0, fog_switch2 = 0;
  u32 fog_colour = 0;
  float fog_start = 0, fog_end = 0;
  float aux1 = 0, aux2 = 0;
  u32 aux_colour = 0;
  float far_clip = 1000;
  u32 spare[4] = {};  // lightmap values and two unused words
};
static_assert(sizeof(s_GAM_SceneLight) == 88);

class c_GAM_SceneLightSwitch {
 public:
  void SaveLevelLighting();
  void RestoreLevelLighting();
  void Start(const s_GAM_SceneLight&, float seconds);
  void Tick(float dt);
  void Save();  // save block 29
  void Load(const u8* data, u32* position);

 private:
  float elapsed = 0;
  float duration = 0;  // 0 = nothing changes now
  s_GAM_SceneLight from, to, saved;
  u32 is_saved = 0;
};
extern c_GAM_SceneLightSwitch GAM_light_switch;
