#include "game/characters/moving/walls.h"

#include <algorithm>

#include "base/numbers.h"
#include "game/characters/player.h"

// What the last move lost, it lost to something steeper than any ground to walk on.
static bool IsAgainstWall(const c_GM_player& player) {
  const c_Vector3 lost = player.vel - player.move_dir;
  const float aside = std::hypot(lost.x, lost.y);
  return aside > 0.001f && aside > std::fabs(lost.z);
}

float GM_PL_KeptAtWall(const c_GM_player& player, float gain, float limit) {
  return player.IsLocalHuman() && IsAgainstWall(player) ? std::max(1 - Ratio(gain, limit, 1), 0.0f) : 1;
}
