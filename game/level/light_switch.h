// Scripts change the scene's light and fog, at once or over some seconds; the level's own come back at its end.
#pragma once

#include "game/scene/lighting.h"

struct s_SAV_Reader;
struct s_SAV_Writer;

class c_GAM_SceneLightSwitch {
 public:
  void SaveLevelLighting();
  void RestoreLevelLighting();
  void Start(const s_ED_SceneLight&, float seconds);
  void Tick(float dt);
  void Save(const s_SAV_Writer& out);  // save block 29
  void Load(const s_SAV_Reader& in);

 private:
  void Stop() { duration = 0; }
  void Layout(const auto& io);

  float elapsed = 0;
  float duration = 0;  // 0 = nothing changes now
  s_ED_SceneLight from, to, saved;
  u32 from_sky = 0, saved_sky = 0;  // what one sees where the level has no model of it
  u32 is_saved = 0;
};
extern c_GAM_SceneLightSwitch GAM_light_switch;
