// Soft shadows below a character: one for each foot, one for a body that lies.
#pragma once

#include <vector>

#include "base/math.h"
#include "engine/render/i3d_driver.h"

class c_GM_player;
struct s_TEXPROJ;

struct s_GM_pl_shadow {  // below a foot, away from the light
  std::vector<s_I3D_VtxWT> vertices;
  c_Vector3 light, pos;  // of the last projection
  s_TEXPROJ* projector = nullptr;

  // Null light or position: no shadow. Projects anew only when the light has changed or the position has moved by
  // `threshold` (squared).
  void Update(const c_Vector3* new_light, const c_Vector3* new_pos, float threshold, float intensity, float height);
  void SetIntensity(float intensity);
};

struct s_GM_pl_shadow2 {  // below a lying body, straight down
  std::vector<s_I3D_VtxWT> vertices;
  s_TEXPROJ* projector = nullptr;

  void Update(const c_Vector3& pos, const c_Vector3& dir, float intensity);
  void SetIntensity(float intensity);
};

struct s_GM_pl_shadows {
  c_GM_player* owner = nullptr;
  s_GM_pl_shadow foot[2];  // left, right
  s_GM_pl_shadow2 body;
  I3D_TEX blob = 0, foot_texture = 0;
  float intensity = -1000;  // drawn last

  void Init(c_GM_player* player);
  void Draw(float new_intensity, float max_distance, float height);
  void DrawProne(float new_intensity, float max_distance);
  void Release();
};
