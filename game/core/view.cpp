/*
 * Answers the camera's far distance, or the largest float if that is not positive or the game is
 * dedicated.
 */
#include "game/core/view.h"

#include <limits>

#include "engine/render/scene_draw.h"
#include "game/core/running_game.h"

float GAM_GetViewLimit() {
  const float far_distance = REN_Get_REN_camera()->far_;
  return GNT_game.dedicated || far_distance <= 0 ? std::numeric_limits<float>::max() : far_distance;
}
