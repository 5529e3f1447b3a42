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

// Walks a character straight to one point and reports the outcome to a callback. GoDirect starts
// the move, and DoTick_Direct watches for arrival and lack of progress. Fill_UserInput turns the
// target into keys and a heading, and GetSpeedLimit brakes before turns and the end. The callback
// is asked for the parameters anew through AskParams, and it may end the move while answering.
void c_GM_pl_ai_move::GoDirect(const c_Vector3& target, const s_GM_pl_ai_moveparams* params,
                               t_GM_MoveCallback callback) {
  direct_state = 1;
  direct_target = target;
  direct_callback = callback;
  // A position from an earlier move would give HasArrived a step that does not belong to this one.
  have_prev_pos = false;
  no_progress_time = 0;
  best_dist2 = FLT_MAX;
  have_direct_params = params != nullptr;
  if (params) direct_params = *params;
}

bool c_GM_pl_ai_move::GetDirToTarget(c_Vector3* out) const {
  if (direct_state) *out = direct_target - Player().pos;
  return direct_state != 0;
}

s_GM_pl_ai_moveparams c_GM_pl_ai_move::AskParams() const {
  s_GM_pl_ai_moveparams params = have_direct_params ? direct_params : s_GM_pl_ai_moveparams{};
  Tell(direct_callback, AI_MOVE_PARAMS, {.params = &params});
  return params;
}

// The character has arrived also when its last, long step led past the point.
bool c_GM_pl_ai_move::HasArrived(float radius2) const {
  constexpr float LONG_STEP2 = 0.16f;  // of the squared radius
  const c_Vector3 target = Flat(direct_target), before = Flat(prev_pos), step = Flat(Player().pos) - before;
  if (outline::Dist2(Player().pos, target) < radius2) return true;
  // Only a step longer than 0.4 of the radius is examined: with a radius of 0.5 it must exceed
  // 0.2.
  if (!have_prev_pos || step.Length2() <= LONG_STEP2 * radius2) return false;
  c_Vector3 nearest;
  const float t = CALC_NearestPointLineSegment(&target, &before, &step, &nearest);
  // Here t tells how far along the step the nearest point lies. Near 1 it is the present position,
  // which has failed the test above. If the point was passed in the first half, twice the radius
  // is allowed: 1 instead of 0.5.
  return t < 0.99f && nearest.Dist2(target) < (t < 0.5f ? 4 * radius2 : radius2);
}

void c_GM_pl_ai_move::DoTick_Direct(float dt) {
  constexpr float CHECK_AFTER = 0.5f, STUCK_AFTER = 3, PROGRESS = 0.03f;
  const bool has_arrived = HasArrived(AskParams().arrive_radius2);
  if (!direct_state) return;  // the callback that was asked has ended the move
  prev_pos = Player().pos;
  have_prev_pos = true;
  if (has_arrived) {
    // Cleared before the callback runs, so that a new move started in there is not switched off
    // afterwards.
    direct_state = 0;
    Tell(direct_callback, AI_MOVE_FINISHED);
    return;
  }

  // On a ladder the position stays where the character got on, however far it has climbed.
  const s_GM_pl_ladder& climb = Player().ladder;
  if (climb.ladder && climb.phase != PL_LADDER_IDLE) return;
  no_progress_time += dt;
  if (no_progress_time <= CHECK_AFTER) return;
  if (prev_pos.Dist2(direct_target) < best_dist2) {
    // The next check counts as progress only if the character is 0.03 nearer than now: from a
    // distance of 2 it must get below 1.97. Until then the timer runs on, and after 3 seconds the
    // move fails as stuck.
    const float next_goal = std::max(0.0f, prev_pos.Dist(direct_target) - PROGRESS);
    best_dist2 = next_goal * next_goal;
    no_progress_time = 0;
  } else if (no_progress_time > STUCK_AFTER) {
    direct_state = 0;
    Tell(direct_callback, AI_MOVE_FAILED, {.failure = AI_MOVE_STUCK});
  }
}

// ---- speed ----

static float GetBrakingSpeed(float distance, float least) {
  constexpr float BRAKING_WAY = 3;
  // With least at 0.7 the limit is 3.7 at a distance of 1 and 5.2 at 2.25; from 3 on there is
  // none.
  return distance < BRAKING_WAY ? 3 * std::sqrt(distance) + least : FLT_MAX;
}

// The way's next turn slows the character down in the last metre before it, the more the sharper it is.
static float GetTurningSpeed(const c_Vector3& pos, std::span<const s_GM_pl_ai_waypoint> ahead, float max_speed) {
  constexpr float SHOWS_DIRECTION2 = 0.09f, NO_TURN = 0.85f;
  // Needs at least one point, so way_index must lie inside way_points while a way is followed.
  const c_Vector3 turn = ahead[0].pos;
  const float distance = pos.Dist(turn);
  if (distance >= 1 || distance == 0) return FLT_MAX;
  // Points within 0.3 of the turn are skipped, as they tell too little about the direction after
  // it.
  const auto after = std::ranges::find_if(ahead, [&](const auto& p) { return p.pos.Dist2(turn) >= SHOWS_DIRECTION2; });
  if (after == ahead.end()) return FLT_MAX;
  const float cosine = (turn - pos).Dot(after->pos - turn) / (distance * after->pos.Dist(turn));
  if (cosine >= NO_TURN) return FLT_MAX;
  const float straightness = 0.5f * cosine + 0.5f;
  // A right angle has straightness 0.5 and so 1.3125 at the turn itself. The limit grows evenly to
  // max_speed at a distance of 1: with a maximum of 4 it is about 2.66 halfway.
  return (5 * std::pow(straightness, 4.0f) + 1) * (1 - distance) + distance * max_speed;
}

float c_GM_pl_ai_move::GetSpeedLimit(float max_speed, bool* at_end) const {
  constexpr float AT_END = 0.4f, CREEP = 0.2f, WALK = 0.7f;
  const c_Vector3& pos = Player().pos;
  *at_end = false;
  if (way_state != AI_WAY_FOLLOW)
    return direct_state ? std::min(max_speed, GetBrakingSpeed(pos.Dist(direct_target), WALK)) : max_speed;
  const float distance = pos.Dist(way_target);
  *at_end = distance < AT_END;
  return std::min({max_speed, GetBrakingSpeed(distance, *at_end ? CREEP : WALK),
                   GetTurningSpeed(pos, std::span(way_points).subspan(way_index), max_speed)});
}

// ---- keys ----

bool c_GM_pl_ai_move::Fill_UserInput(s_GM_pl_input* input, c_GM_pl_ai* ai) {
  constexpr float FACES_THE_WAY = PI / 10;
  if (!direct_state) return false;
  const s_GM_pl_ai_moveparams params = AskParams();
  // A stance of -1 leaves the wish as it is, and so does a pace outside the range below.
  if (params.stance != -1) ai->wish.stance = static_cast<u32>(params.stance);
  if (params.pace >= AI_PACE_NORMAL && params.pace <= AI_PACE_AIM) {
    ai->wish.sprint = params.pace == AI_PACE_SPRINT;
    ai->wish.aim = params.pace == AI_PACE_AIM;
  }
  ai->wish.lean = 0;
  input->move_dir = Flat(direct_target - Player().pos);

  // The character walks in any direction while something else turns its head; otherwise it turns first.
  const bool runs_for_his_life = ai->move_peril.IsRunning();
  const int order = runs_for_his_life ? int{AI_ORDER_IDLE} : ai->_Fill_WatchShoot();
  input->forward = true;
  if (order == AI_ORDER_REQUESTED) return true;
  if (order != AI_ORDER_HIDDEN && !runs_for_his_life) {
    if (ai->watch_places.FindLooking() >= 0 && !ai->IsScriptMode()) return true;
    if (watch.on && watch.status != AI_WATCH_NOTHING) {
      Fill_Watch();
      return true;
    }
  }
  ai->wish.yaw = COM_hlp_SetZero2Pi(std::atan2(input->move_dir.x, input->move_dir.y));
  ai->wish.pitch = 0;
  const float off = COM_hlp_GetAnglesDiff(COM_hlp_SetZero2Pi(Player().view.yaw), ai->wish.yaw);
  // Until the view is within 18 degrees of the way, the character turns without pressing forward;
  // a hidden order skips this wait.
  input->forward = order == AI_ORDER_HIDDEN || std::fabs(off) < FACES_THE_WAY;
  return true;
}
