// Waters of the scene, one for each water material in use.
#pragma once

#include <vector>

#include "base/types.h"

constexpr u32 ED_MAX_WATER_TYPES = 50;

struct s_ED_WaterType {
  u32 material = 0;                     // code of the collision material in the lower half
  float values[5] = {3, 10, 3, 10, 5};  // see c_COM_ColMat::water
  u8 colour[3] = {190, 190, 190};
  float value6 = 0, value7 = 0;
};
extern std::vector<s_ED_WaterType> ED_water_types;
