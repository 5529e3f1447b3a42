// The direct layer: walking straight to one point, and the keys and the speed that it takes.
#include <algorithm>
#include <cfloat>

#include "engine/core/angles.h"
#include "engine/physics/geometry.h"
#include "game/ai/agent.h"
#include "game/ai/navigation/outline.h"
#include "game/characters/player.h"
#include "game/characters/record/input.h"

using outline::Flat;

void c_GM_pl_ai_move::GoDirect(const c_Vector3& target, const s_GM_pl_ai_moveparams* params,
                               t_GM_MoveCallback callback) {
  directState = 1, directTarget = target, directCallback = callback;
  havePrevPos = 0, noProgressTime = 0, bestDist2 = FLT_MAX;
  haveDirectParams = params != nullptr;
  if (params) directParams = *params;
}

int c_GM_pl_ai_move::GetDirToTarget(c_Vector3* out) const {
  if (directState) *out = directTarget - Player().pos;
  return directState != 0;
}

s_GM_pl_ai_moveparams c_GM_pl_ai_move::AskParams() const {
  s_GM_pl_ai_moveparams params = haveDirectParams ? directParams : s_GM_pl_ai_moveparams{};
  Tell(directCallback, AI_MOVE_PARAMS, {.params = &params});
  return params;
}

// Also when the last step, a long one, led past the point.
bool c_GM_pl_ai_move::HasArrived(float radius2) const {
  constexpr float LONG_STEP2 = 0.16f;  // of the squared radius
  const c_Vector3 target = Flat(directTarget), before = Flat(prevPos), step = Flat(Player().pos) - before;
  if (outline::Dist2(Player().pos, target) < radius2) return true;
  if (!havePrevPos || step.Length2() <= LONG_STEP2 * radius2) return false;
  c_Vector3 nearest;
  const float t = CALC_NearestPointLineSegment(&target, &before, &step, &nearest);
  return t < 0.99f && nearest.Dist2(target) < (t < 0.5f ? 4 * radius2 : radius2);
}

void c_GM_pl_ai_move::DoTick_Direct(float dt) {
  constexpr float CHECK_AFTER = 0.5f, STUCK_AFTER = 3, PROGRESS = 0.03f;
  const bool has_arrived = HasArrived(AskParams().arriveRadius2);
  if (!directState) return;  // the callback that was asked has ended the move
  prevPos = Player().pos, havePrevPos = 1;
  if (has_arrived) {
    directState = 0;
    Tell(directCallback, AI_MOVE_FINISHED);
    return;
  }

  // On a ladder the position stays where the character got on, however far it has climbed.
  const s_GM_pl_ladder& climb = Player().ladder;
  if (climb.ladder && climb.phase != PL_LADDER_IDLE) return;
  noProgressTime += dt;
  if (noProgressTime <= CHECK_AFTER) return;
  if (prevPos.Dist2(directTarget) < bestDist2) {
    const float next_goal = std::max(0.0f, prevPos.Dist(directTarget) - PROGRESS);
    bestDist2 = next_goal * next_goal, noProgressTime = 0;
  } else if (noProgressTime > STUCK_AFTER) {
    directState = 0;
    Tell(directCallback, AI_MOVE_FAILED, {.failure = AI_MOVE_STUCK});
  }
}

// ---- speed ----

static float GetBrakingSpeed(float distance, float least) {
  constexpr float BRAKING_WAY = 3;
  return distance < BRAKING_WAY ? 3 * std::sqrt(distance) + least : FLT_MAX;
}

// In the last metre before the first of these points, by how sharply the way turns there.
static float GetTurningSpeed(const c_Vector3& pos, std::span<const s_GM_pl_ai_waypoint> ahead, float max_speed) {
  constexpr float SHOWS_DIRECTION2 = 0.09f, NO_TURN = 0.85f;
  const c_Vector3 turn = ahead[0].pos;
  const float distance = pos.Dist(turn);
  if (distance >= 1 || distance == 0) return FLT_MAX;
  const auto after = std::ranges::find_if(ahead, [&](const auto& p) { return p.pos.Dist2(turn) >= SHOWS_DIRECTION2; });
  if (after == ahead.end()) return FLT_MAX;
  const float cosine = (turn - pos).Dot(after->pos - turn) / (distance * after->pos.Dist(turn));
  if (cosine >= NO_TURN) return FLT_MAX;
  const float straightness = 0.5f * cosine + 0.5f;
  return (5 * std::pow(straightness, 4.0f) + 1) * (1 - distance) + distance * max_speed;
}

float c_GM_pl_ai_move::GetSpeedLimit(float max_speed, int* at_end) const {
  constexpr float AT_END = 0.4f, CREEP = 0.2f, WALK = 0.7f;
  const c_Vector3& pos = Player().pos;
  *at_end = 0;
  if (wayState != AI_WAY_FOLLOW)
    return directState ? std::min(max_speed, GetBrakingSpeed(pos.Dist(directTarget), WALK)) : max_speed;
  const float distance = pos.Dist(wayTarget);
  *at_end = distance < AT_END;
  return std::min({max_speed, GetBrakingSpeed(distance, *at_end ? CREEP : WALK),
                   GetTurningSpeed(pos, std::span(wayPoints).subspan(wayIndex), max_speed)});
}

// ---- keys ----

int c_GM_pl_ai_move::Fill_UserInput(s_GM_pl_input* input, c_GM_pl_ai* ai) {
  constexpr float FACES_THE_WAY = k_pi / 10;
  if (!directState) return 0;
  const s_GM_pl_ai_moveparams params = AskParams();
  if (params.stance != -1) ai->wish.stance = static_cast<u32>(params.stance);
  if (params.pace >= AI_PACE_NORMAL && params.pace <= AI_PACE_AIM)
    ai->wish.sprint = params.pace == AI_PACE_SPRINT, ai->wish.aim = params.pace == AI_PACE_AIM;
  ai->wish.lean = 0;
  input->moveDir = Flat(directTarget - Player().pos);

  // While something else turns its head it walks in any direction; else it turns first.
  const int order = ai->_Fill_WatchShoot();
  input->forward = 1;
  if (order == AI_ORDER_REQUESTED) return 1;
  if (order != AI_ORDER_HIDDEN) {
    if (ai->watchPlaces.FindLooking() >= 0 && !ai->IsScriptMode()) return 1;
    if (watch.on && watch.status != AI_WATCH_NOTHING) return Fill_Watch(), 1;
  }
  ai->wish.yaw = COM_hlp_SetZero2Pi(std::atan2(input->moveDir.x, input->moveDir.y));
  ai->wish.pitch = 0;
  const float off = COM_hlp_GetAnglesDiff(COM_hlp_SetZero2Pi(Player().view.yaw), ai->wish.yaw);
  input->forward = order == AI_ORDER_HIDDEN || std::fabs(off) < FACES_THE_WAY;
  return 1;
}
