// Short animated models: splashes, dust, rings. Played once and gone.
#pragma once

#include <vector>

#include "base/math.h"
#include "base/types.h"

class c_MANM_Animation;
class c_POS;
struct s_NOD;

constexpr u32 GEFF_TYPES = 32;

class c_GAM_Geff {
 public:
  bool Init(const char* model, const char* animation, float fade);
  void Release();     // with its model
  void ReleaseAll();  // only what plays now
  // Rotation and scale may be null. How many of the type play now; 0 = the type has no model.
  u32 Make(const c_Vector3& position, const c_Vector3* rotation, const c_Vector3* scale);
  size_t Count() const { return instances.size(); }
  void Tick(float dt);
  void Render(u32 type);
  void DrawInstance(u32 index);

 private:
  struct s_Instance {
    float time = 0;
    c_POS* pos = nullptr;
  };
  c_MANM_Animation* anim = nullptr;
  s_NOD* nod = nullptr;
  float fade = 0, length = 0;  // seconds
  std::vector<s_Instance> instances;
};
extern c_GAM_Geff GAM_geff[GEFF_TYPES];

void GAM_GEFF_Init();
void GAM_GEFF_Tick(float dt);
void GAM_GEFF_Render();
void GAM_GEFF_ReleaseAll(bool with_models);
