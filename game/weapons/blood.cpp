/*
 * Decides whether a blood mark may be made at a place, and starts the pause before the next one if
 * it may.
 */
#include "game/weapons/blood.h"

#include "engine/render/scene_draw.h"
#include "game/core/running_game.h"
#include "game/level/level.h"

bool GAM_BLOOD_CanAdd(const c_Vector3& position) {
  if (!GNT_game.IsRunning() || GM_level.blood_pause > 0) return false;
  const s_REN_VideoOpt* const options = REN_GetVideoOpt();
  if (REN_Get_REN_camera()->pos.Dist2(position) >= options->blood_dist2) return false;
  // Only a granted mark starts the pause; one refused for its distance does not.
  GM_level.blood_pause = options->blood_cooldown;
  return true;
}
