/*
 * Computes small disturbances of a character's view and draws the flash over its screen. Shake and
 * punch are started with a size and a duration, and their Tick counts the seconds down; what is
 * left of the time scales the strength, so they fade evenly. The sway needs no start and drifts
 * towards one random target after another.
 */
#include "game/characters/view/view_effects.h"

#include <algorithm>

#include "base/numbers.h"
#include "base/random.h"
#include "game/characters/hud/hud.h"
#include "game/characters/hud/quads.h"
#include "game/characters/player.h"

void s_GM_pl_viewshake::Start(const c_Vector3& size, float seconds, float kick_period) {
  amplitude = size;
  time = length = seconds;
  period = kick_period;
  next_kick = 0;
}

void s_GM_pl_viewshake::StartKick(const c_Vector3& offset, float seconds) {
  kick = offset;
  kick_time = kick_length = seconds;
}

// The kick counts down even when the shake is over, so the last one fades out. Each is made for
// four periods but replaced after about one, at some three quarters of its strength.
void s_GM_pl_viewshake::Tick(float dt) {
  kick_time -= dt;
  if (!(time > 0)) return;
  time -= dt;
  next_kick -= dt;
  if (next_kick > 0) return;
  next_kick = period;
  const float share = Ratio(time, length, 0);
  StartKick({GAM_FRandSym(1) * amplitude.x * share, GAM_FRandSym(1) * amplitude.y * share,
             GAM_FRandSym(1) * amplitude.z * share},
            4 * period);
}

bool s_GM_pl_viewshake::GetOffset(c_Vector3* out) const {
  *out = {};
  if (!(kick_time > 0)) return false;
  *out = kick * Ratio(kick_time, kick_length, 0);
  return true;
}

// A size of 0.5 lasts half a second, with each offset within 0.2 either way.
void s_GM_pl_viewpunch::Start(float size) {
  length = time = size;
  for (float& value : offset) value = GAM_FRandSym(0.4f * size);
}

void s_GM_pl_viewpunch::Tick(float dt) {
  time = std::max(time - dt, 0.0f);
  for (u32 i = 0; i < 2; i++) now[i] = Ratio(time, length, 0) * offset[i];
}

void s_GM_pl_idlesway::Tick(float dt, const c_GM_player* player) {
  static constexpr struct { float amplitude, period; } SWAYS[] = {{0.01f, 0.4f}, {0.008f, 0.6f}, {0.005f, 0.8f}};
  const auto& sway = SWAYS[std::min<u32>(player->stance.now, PL_PRONE)];
  next_target -= dt;
  if (next_target <= 0) {
    next_target = sway.period;
    for (float& value : target) value = GAM_FRandSym(sway.amplitude);
  }
  const float way[2] = {target[0] - pos[0], target[1] - pos[1]};
  const float distance = std::hypot(way[0], way[1]);
  // The power makes the damping independent of the frame rate: two ticks of 0.05 keep as much
  // speed as one of 0.1.
  const float kept = std::pow(0.8f, dt);
  for (u32 i = 0; i < 2; i++) {
    speed[i] = (1 - kept) * 3 * sway.amplitude / sway.period * Ratio(way[i], distance, 0) + kept * speed[i];
    pos[i] += dt * speed[i];
  }
}

void s_GM_pl_screenflash::DrawScreenFlash() const {
  if (!(time > 0)) return;
  GM_hud.DrawScreenFlash(x, y, scale_x, scale_y, GAM_HUD_Colour(HUD_WHITE, Ratio(time, length, 0) * alpha));
}
