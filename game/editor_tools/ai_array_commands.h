// What GAM_ED_AIARRAY_Manager is told, with its two arguments.
#pragma once

#include "base/math.h"
#include "base/types.h"

struct s_AIA_PolyData;

enum e_AIA_command : i32 {
  AIA_COMMAND_RENDER = 2,  // polygon node or null
  AIA_COMMAND_FINISH = 100,
  AIA_COMMAND_RAY_TEST = 400,        // s_AIA_RayTest
  AIA_COMMAND_DRAW_OUTLINE = 500,    // polygon node, the colour as a number
  AIA_COMMAND_GET_POLY_COLOR = 501,  // vertex node, u32 out
};

constexpr float AIA_NO_HIT = 1e20f;
struct s_AIA_RayTest {
  c_Vector3 origin, direction;
  const s_AIA_PolyData* polygon = nullptr;
  float result = AIA_NO_HIT;  // in lengths of `direction`
  c_Vector3 normal{};
};
