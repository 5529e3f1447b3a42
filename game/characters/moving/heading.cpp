// How the body follows the view: upper body, legs, steps on the spot, leaning.
#include <algorithm>

#include "base/numbers.h"
#include "game/characters/player.h"

namespace {
constexpr float UPRIGHT_NECK_LIMIT = 0.6108652f;  // the body follows when the view is turned further
constexpr float UPRIGHT_PITCH = 1.55f;
constexpr float TURN_HOLD = 0.1f;

// The same heading, within half a turn of `view`.
float Unwrap(float angle, float view) { return view + std::remainder(angle - view, TWO_PI); }
float KeepNear(float angle, float view) {
  return std::clamp(angle, view - UPRIGHT_NECK_LIMIT, view + UPRIGHT_NECK_LIMIT);
}
}  // namespace

// The legs stay behind until the view is more than UPRIGHT_NECK_LIMIT away, then are dragged
// along. How far they were dragged in this tick drives the steps on the spot. `before` is taken
// after unwrapping, so that a jump by whole turns doesn't count as a step.
void c_GM_player::FollowViewYaw(float dt, bool moving) {
  gait.leg_yaw = Unwrap(gait.leg_yaw, view.yaw);
  gait.body_yaw = Unwrap(gait.body_yaw, view.yaw);
  const float before = gait.leg_yaw;
  gait.leg_yaw = KeepNear(gait.leg_yaw, view.yaw);
  if (moving) {
    gait.leg_yaw += std::min(4 * dt, 1.0f) * (view.yaw - gait.leg_yaw);
    gait.turn = {};
  } else {
    TurnOnTheSpot(dt, gait.leg_yaw - before);
  }
  gait.body_yaw = KeepNear(gait.body_yaw, view.yaw);
  if (aim.weight > 0.1f || binoculars.up || team_cmd.IsHoldingCommand())
    gait.body_yaw += std::min(10 * dt, 1.0f) * (view.yaw - gait.body_yaw);
}

// Turns an angle into a part of the step animation: 0.157 of a cycle of PI / 2 adds 0.1 to the
// phase. A change of direction starts the phase afresh.
void c_GM_player::TurnOnTheSpot(float dt, float angle) {
  const float cycle = stance.now == PL_PRONE && aim.weight > 0.5f ? PI / 4 : PI / 2;
  const u32 direction = std::fabs(angle) < 0.005f ? 0 : angle > 0 ? 1 : 2;
  const float step = Wrap(std::fabs(angle) / cycle, 1);
  if (!direction) {
    if (!gait.turn.direction) return;
    // The steps outlast the last turn by TURN_HOLD, so a short pause in turning doesn't restart
    // them.
    gait.turn.hold -= dt;
    if (gait.turn.hold <= 0) gait.turn = {};
    return;
  }
  gait.turn.phase = direction == gait.turn.direction ? Wrap(gait.turn.phase + step, 1) : step;
  gait.turn.direction = direction;
  gait.turn.hold = TURN_HOLD;
}

void c_GM_player::UpdateLean(float dt, u32 keys) {
  constexpr u32 FORWARD_LEFT = PL_KEY_FORWARD | PL_KEY_LEFT, BACK_RIGHT = PL_KEY_BACK | PL_KEY_RIGHT,
                FORWARD_RIGHT = PL_KEY_FORWARD | PL_KEY_RIGHT, BACK_LEFT = PL_KEY_BACK | PL_KEY_LEFT;
  float target = 0;
  if (keys == FORWARD_LEFT || keys == BACK_RIGHT) target = 1;
  if (keys == FORWARD_RIGHT || keys == BACK_LEFT) target = -1;
  // At most 5 per second, so from -1 to 1 takes 0.4 s; the clamp also stops it exactly at the
  // target.
  gait.lean += std::clamp(target - gait.lean, -5 * dt, 5 * dt);
}

void c_GM_player::ClampPitch(float new_pitch) {
  // 0 upright, 1 lying, and the limits are blended between. Halfway and not aiming they are -0.125
  // - 0.775 = -0.9 and 0.075 + 0.775 = 0.85.
  const float lying = std::clamp(stance._Get_CurPhaseFloat() - 1, 0.0f, 1.0f);
  const float upright = (1 - lying) * UPRIGHT_PITCH;
  const float lowest = lying * ((1 - aim.weight) * -0.25f + aim.weight * -0.45f) - upright;
  const float highest = lying * ((1 - aim.weight) * 0.15f + aim.weight * 0.6f) + upright;
  view.pitch = std::clamp(new_pitch, lowest, highest);
}
