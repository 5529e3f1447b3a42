// Turns a whole character at once.
#pragma once

#include "game/characters/player.h"

inline void SetHeadings(c_GM_player* player, float heading) {
  player->view.yaw = player->gait.body_yaw = player->gait.leg_yaw = heading;
}
