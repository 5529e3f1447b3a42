// Settings of a level ("level.ini") and the maps painted into its bitmap: rain, visibility, values for the AI.
#pragma once

#include <vector>

#include "base/types.h"

struct c_COM_ColMat;

enum e_GAM_LevelMap : u32 { LMAP_RAIN = 1, LMAP_VISIBILITY = 2, LMAP_AI = 4 };

class c_GAM_LevelInfo {
 public:
  void Load(u32 requested);  // e_GAM_LevelMap
  void Release(u32 which);
  float LookupVisibility(float x, float y, float height);  // 0 nothing to see .. 1 clear
  void Remember(c_COM_ColMat* water);                      // before it is changed: the level's end puts it back
  float GetVisibility() const { return visibility; }
  float GetVisibilityIfEnabled() const { return use_everywhere ? visibility : 1.0f; }

  u32 flags = 0;  // maps that are loaded
  u32 width = 0, height = 0;
  i32 zero_x = -1, zero_y = -1;  // pixel of the level's origin, -1 = none
  u32 knife_marks_stay = 0;
  std::vector<u8> rain_map, visibility_map, ai_map;

 private:
  struct s_Overwritten;
  void LoadWater(const char* path);
  void LoadMaps(const char* path, u32 wanted);

  float visibility = 1;
  float lower = 0, upper = 0;  // heights between which the visibility map holds; none when upper is not above lower
  u32 use_everywhere = 0;
  std::vector<s_Overwritten> overwritten;  // materials live longer than a level

 public:
  c_GAM_LevelInfo();
  ~c_GAM_LevelInfo();
};
extern c_GAM_LevelInfo GAM_level_info;
extern float GAM_LevelWaterDepth;  // greatest depth of the level's waters, metres
