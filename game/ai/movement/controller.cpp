// Starting and ending moves, the tick, and the way layer.
#include "game/ai/movement/controller.h"

#include <algorithm>
#include <utility>

#include "base/codepage.h"
#include "base/numbers.h"
#include "base/random.h"
#include "engine/console/console.h"
#include "engine/core/log.h"
#include "engine/physics/geometry.h"
#include "game/ai/agent.h"
#include "game/ai/navigation/array.h"
#include "game/ai/navigation/outline.h"
#include "game/ai/navigation/way_ends.h"
#include "game/ai/navigation/way_queries.h"
#include "game/characters/hud/notices.h"
#include "game/characters/moving/contacts.h"
#include "game/characters/player.h"
#include "game/core/run.h"

// Runs a character's moves in two layers. Go ends the old move, records the new order and leaves
// the planning to a later DoTick, which searches the navigation arrays; further ticks hand the way
// points one by one to the direct layer. That layer answers through DirectEventCallback, which
// goes on to the next point, plans again when he is stuck, or ends the move. Finish and Fail clear
// way_state before they tell the callback, because it may order the next move at once.
struct s_ToldDesigner {
  bool lacks_ground = false, lacks_hole = false;
};
static GM_OfLevel<s_ToldDesigner, GM_NotSaved<"a test game tells it anew">> told_designer;

// Release overwrites the whole record, owner included, so the owner is set after it.
void c_GM_pl_ai_move::Init(c_GM_pl_ai* ai) {
  Release();
  owner = ai;
}

c_GM_player& c_GM_pl_ai_move::Player() const { return *owner->player; }

// Without a callback the answer is false, the same as from one that declines.
bool c_GM_pl_ai_move::Tell(t_GM_MoveCallback callback, u32 event, const s_GM_pl_ai_movedata& data) const {
  return callback && callback(owner, event, data);
}

// ---- orders ----

void c_GM_pl_ai_move::Go(const char* move_name, const c_Vector3& target, const s_GM_pl_ai_moveorder& order) {
  constexpr size_t MAX_NAME = 120;
  constexpr u32 ALWAYS_CAREFUL = 6;  // with so many enemies
  // The arguments may lie in this record or in one that the old callback changes.
  const c_Vector3 destination = target;
  const s_GM_pl_ai_moveparams wanted = order.params ? *order.params : s_GM_pl_ai_moveparams{};
  // A longer name is cut to 120 bytes. The name must not be null.
  const std::string new_name(std::string_view(move_name).substr(0, MAX_NAME));

  // Comes before the state is looked at: it puts the move that waited for a door back into this
  // record, so that the lines below tell the right callback. The door's own moves skip it, or they
  // would end the door behaviour that ordered them.
  if (order.callback != s_GM_pl_ai_door::DoorMoveCallback) AbandonDoor();
  if (way_state != AI_WAY_NONE) {
    OccHO_MoveStopped();
    if (!(order.quiet & AI_MOVE_QUIET)) Tell(way_callback, AI_MOVE_STOPPED, {.reason = ("Go - " + new_name).c_str()});
  }
  OccHO_New(order.hideout, destination);
  name = new_name;
  way_target = destination;
  way_flags = order.flags;
  way_callback = order.callback;
  user_value = order.on_arm;
  way_params = wanted;
  have_way_params = order.params != nullptr;
  // The chance grows with the enemies he knows of: with two of them 0 and 1 out of 0 to 5 pass, a
  // third of all draws; from six on it is certain, with none it never happens.
  careful = order.careful && static_cast<u32>(crt_rand()) % ALWAYS_CAREFUL < owner->situation.CountEnemies();
  stuck_count = 0;
  watch.on = 0;
  PlanAgain();
}

// A slide outlasts its move, so it is cancelled even when no way is active. In that case a direct
// move that runs by itself goes on, because the return comes before direct_state is cleared.
void c_GM_pl_ai_move::Halt() {
  blend_left = 0;
  if (way_state == AI_WAY_NONE) return;
  way_state = AI_WAY_NONE;
  direct_state = 0;
  OccHO_MoveStopped();
}

// AbandonDoor may bring back a waiting move, so whether there is somebody to tell is decided after
// it, but before Halt clears way_state. Halt leaves way_callback in place for the last line.
bool c_GM_pl_ai_move::Stop(u32 quiet, const char* reason) {
  AbandonDoor();
  const bool tells = way_state != AI_WAY_NONE && !(quiet & AI_MOVE_QUIET);
  Halt();
  return tells && Tell(way_callback, AI_MOVE_STOPPED, {.reason = reason});
}

// A move that has ended was told so; its callback must not hear of a special move that a script ordered later.
void c_GM_pl_ai_move::Finish() {
  if (way_state == AI_WAY_NONE) return;
  way_state = AI_WAY_NONE;
  direct_state = 0;
  Tell(way_callback, AI_MOVE_FINISHED);
}

// The failure is an index into WHY, so it must stay within 0 to 4; AI_MOVE_STUCK lies beyond the
// table and has to be turned into another failure first.
void c_GM_pl_ai_move::Fail(u32 failure) {
  constexpr const char* WHY[] = {"", "he stands off the ground", "it leads off the ground", "there is no way", "stuck"};
  owner->debug_log.Add(AI_LOG_WARNING, FMT_Text("%s fails: %s", name, WHY[failure]));
  way_state = AI_WAY_NONE;
  Tell(way_callback, AI_MOVE_FAILED, {.failure = failure});
}

// Keeps the target, the callback and stuck_count, so planning anew doesn't give him fresh tries.
// The start position serves IsLedOverEdge as the beginning of the first leg.
void c_GM_pl_ai_move::PlanAgain() {
  way_state = AI_WAY_SEARCH;
  direct_state = 0;
  start_pos = Player().pos;
  check_timer = 0;
}

// On a way this is the final destination, not the next point. While the way is still searched and
// no direct move runs, the answer is false and the output stays untouched.
bool c_GM_pl_ai_move::GetTarget(c_Vector3* out) const {
  if (way_state != AI_WAY_FOLLOW && !direct_state) return false;
  *out = way_state == AI_WAY_FOLLOW ? way_target : direct_target;
  return true;
}

// ---- each frame ----

void c_GM_pl_ai_move::DoTick(float dt) {
  OccHO_DoTick();
  owner->door.ignore_time = std::max(0.0f, owner->door.ignore_time - dt);
  // A special move or a door takes over the rest of this tick.
  if (direct_state && (DoTick_SpecialMove() || LookAheadForDoor())) return;

  if (way_state == AI_WAY_NONE) {
    DoTick_PosBlend(dt);
  } else {
    blend_left = 0;
    way_state == AI_WAY_SEARCH ? SearchWay() : FollowWay(dt);
  }
  // Asked again, since the lines above may have begun a direct move or dropped it by planning
  // anew.
  if (direct_state) DoTick_Direct(dt);
}

// Slides in a straight line from blend_start to blend_target; with 0.1 of 0.3 seconds left he has
// done two thirds of it. The tick in which the time runs out puts him right on the target, and the
// next one returns at once.
void c_GM_pl_ai_move::DoTick_PosBlend(float dt) {
  constexpr float PUSHED_AWAY = 0.8f;
  c_GM_player& player = Player();
  if (blend_left <= 0) return;
  if (!player.IsFreeToMove()) return CancelPosBlend();
  const float rest = blend_left -= dt;
  if (player.pos.DistXY(blend_target) > PUSHED_AWAY) return CancelPosBlend();
  const float left = rest > 0 ? Ratio(rest, blend_time, 0) : 0;
  const c_Vector3 at = blend_target - (blend_target - blend_start) * left;
  if (player.stance.now != PL_PRONE) return player.SetPos_FromScript(&at, nullptr, nullptr, true);
  // He stays down, unless somebody lies there by now.
  if (!player.CanStandAt(at, player.view.yaw, PL_PRONE, 0)) return CancelPosBlend();
  player.SetPosKeepBody(at, true);
  blend_left = rest;  // which was to end by that
}

// ---- planning ----

// Answers why there is no way, or 0.
u32 c_GM_pl_ai_move::SearchOn(c_GM_AiArray* array, float bound) {
  // PlaceEnd gets the address of way_target and so can shift the destination; a second search, on
  // the other array, goes on from the shifted one.
  if (!GM_AIGA_PlaceStart(array, Player().pos)) return AI_MOVE_NO_START;
  if (!GM_AIGA_PlaceEnd(array, &way_target)) return AI_MOVE_NO_END;
  if (!GM_AIGA_FindWay(array, Player().pos, bound)) return AI_MOVE_NO_WAY;
  TakeWay(*array);
  return 0;
}

// A designer would wonder why his guard stands still. One of them is enough.
static void TellDesigner(bool* is_told, const std::string& text) {
  constexpr float SECONDS = 15;
  // Sets the flag and reads its old value in one step, so each of the two complaints appears once
  // in a level.
  if (std::exchange(*is_told, true)) return;
  LG(LOG_WARNING, "%s", text);
  GM_notices.AddMessage(HUD_LIST_MESSAGES, TXT_WidenText(text).c_str(), SECONDS, 0xFFFFFFFF);
}

static void TellWhoLacksGround(const c_GM_player& player) {
  // Only if the static array has no place for him either is the level itself at fault, and not
  // somebody who stands about.
  if (GM_run.kind != GM_RUN_TEST || !AIGA_StaticArray || GM_AIGA_PlaceStart(AIGA_StaticArray, player.pos)) return;
  TellDesigner(&told_designer.lacks_ground,
               FMT_Text("%s can't walk: there is no walkable area under him, or it is too narrow", player.GetName()));
}

static void TellWhoIsStuck(const c_GM_player& player) {
  // In contact with other characters he may be held up by them, which no hole would cure.
  if (GM_run.kind != GM_RUN_TEST || player.state_flags & PL_CONTACT) return;
  TellDesigner(&told_designer.lacks_hole,
               FMT_Text("%s can't get on: the walkable area needs a hole for what he runs against", player.GetName()));
}

void c_GM_pl_ai_move::SearchWay() {
  // His own obstacle would otherwise cover the ground on which his way starts.
  if (Player().blocker) Player().blocker->RemoveFromArray();
  u32 failure = SearchOn(AIGA_DynamicArray, GM_AIGA_GetUsualBound(Player().pos, way_target));
  // Others who stand about may close the way, or the very ground under him.
  if (failure == AI_MOVE_NO_WAY || failure == AI_MOVE_NO_START) failure = SearchOn(AIGA_StaticArray, AIA_UNBOUNDED);
  if (!failure) return;
  if (failure == AI_MOVE_NO_START) TellWhoLacksGround(Player());
  // The hideout is dealt with before Fail, whose callback may already order a move to another one.
  OccHO_SearchWayFailed();
  Fail(failure);
}

// It leads first to the place onto which its start was moved.
void c_GM_pl_ai_move::TakeWay(const c_GM_AiArray& array) {
  // Leaves out points less than 0.2 m from the last one kept. Measuring from the kept point means
  // that short steps add up: of points 0.15 and 0.3 m along a line the first is dropped and the
  // second stays. The very last point is kept however near it is, as it is the destination.
  constexpr float APART2 = 0.04f;
  c_Vector3 before = Player().pos;
  way_points.clear();
  for (u32 section = 0; section < array.GetWayCount(); section++) {
    s_GM_AiArrayPoly* const polygon = array.GetWayPolygon(section);
    const u32 count = array.GetWayPointCount(section);
    for (u32 i = section ? 1 : 0; i < count; i++) {
      const c_Vector3& point = array.GetWayPoint(section, i);
      const bool is_last = section + 1 == array.GetWayCount() && i + 1 == count;
      if (!is_last && point.Dist2(before) < APART2) continue;
      // The change count at planning time marks the stretch as clear; CheckWayAhead tests it again
      // only once the polygon has changed.
      way_points.push_back({polygon, polygon->change_count, point});
      before = point;
    }
  }
  way_state = AI_WAY_FOLLOW;
  way_index = 0;
}

// ---- following ----

// Comrades have shoved him off his way: straight on to its next point he would walk over the corner of a bridge.
static bool IsLedOverEdge(const c_GM_player& player, const c_Vector3& from, const c_Vector3& to) {
  constexpr float SHOVED2 = 0.16f;  // farther than where he counts as arrived, or he would plan for ever
  constexpr float AHEAD = 1, OUTWARDS = 0.4f;
  const c_Vector3 at = outline::Flat(player.pos), begin = outline::Flat(from), leg = outline::Flat(to - from);
  c_Vector3 nearest;
  // Measures on the ground plane how far he is from the leg. Only beyond 0.4 m is the edge looked
  // for, a metre ahead and bent outwards to the side on which he was pushed.
  CALC_NearestPointLineSegment(&at, &begin, &leg, &nearest);
  c_Vector3 off = at - nearest, ahead = outline::Flat(to) - at;
  if (off.Length2() <= SHOVED2 || !player.IsFreeToMove()) return false;
  off.Normalize();
  ahead.Normalize();
  return GM_PL_IsAtEdge(player.pos, ahead + off * OUTWARDS, AHEAD);
}

void c_GM_pl_ai_move::FollowWay(float dt) {
  constexpr float CHECK_PERIOD = 0.2f, CHECK_REACH = 5;
  // No direct move means that the current point still has to be handed over. The last point gets
  // the end radius, by default 0.3 m instead of 0.4, so that he passes corners loosely but ends
  // closely.
  if (!direct_state) {
    s_GM_pl_ai_moveparams params = way_params;
    if (way_index + 1 == way_points.size()) params.arrive_radius2 = params.end_radius2;
    GoDirect(way_points[way_index].pos, have_way_params ? &params : nullptr, DirectEventCallback);
  } else if ((check_timer += dt) > CHECK_PERIOD) {
    check_timer = 0;
    // The first leg has no point before it and begins at start_pos.
    if (!CheckWayAhead(CHECK_REACH) ||
        IsLedOverEdge(Player(), way_index ? way_points[way_index - 1].pos : start_pos, way_points[way_index].pos))
      PlanAgain();
  }
  if (watch.on) DoTick_Watch(dt);
}

// Tests the way from where he stands, up to max_dist metres, and skips stretches whose polygon
// hasn't changed since they were found clear. With 5 m to look, a first leg of 3 m and a second of
// 4 m, the second is tested for its first half and keeps its old stamp.
bool c_GM_pl_ai_move::CheckWayAhead(float max_dist) {
  constexpr float NO_LENGTH = 0.01f;
  c_Vector3 from = Player().pos;
  for (size_t i = way_index; i < way_points.size() && max_dist > 0; i++) {
    s_GM_pl_ai_waypoint& point = way_points[i];
    const float length = from.Dist(point.pos);
    if (length > NO_LENGTH && point.stamp != point.poly->change_count) {
      const c_Vector3 to = from + (point.pos - from) * std::min(1.0f, max_dist / length);
      if (!c_GM_AiArray::IsSegmentClear(point.poly, from, to)) return false;
      if (length <= max_dist) point.stamp = point.poly->change_count;  // else its far part is still to be looked at
    }
    max_dist -= length;
    from = point.pos;
  }
  return true;
}

void c_GM_pl_ai_move::OnPointReached() {
  constexpr float BLEND_TIME = 0.3f;
  if (++way_index < way_points.size()) return;
  OccHO_MoveFinished();
  c_GM_player& player = Player();
  // The slide covers the rest of the arrival radius, and only if there is room for him at the
  // destination. His collision body goes there at once, which holds the place while he himself
  // follows within 0.3 seconds.
  if (way_flags & AI_MOVE_EXACT && player.CanStandAt(way_target, player.view.yaw, player.stance.now, PL_STAND_BODIES)) {
    blend_left = blend_time = BLEND_TIME;
    blend_target = way_target;
    blend_start = player.pos;
    player.collision.MoveColBody(way_target, player.stance.now);
    player.phys_body.Update(&way_target, player.stance.now);
  }
  // Remembered because Finish runs the callback, which may move him or order something new; the
  // hide pose starts only if neither happened and no door is being dealt with.
  const c_Vector3 arrived = player.pos;
  Finish();
  if (player.pos != arrived)
    owner->hide_pose.hideout = nullptr;  // the script that heard of it has put him elsewhere
  else if (way_state == AI_WAY_NONE && !owner->door.active)
    owner->hide_pose.StartAfterMove(&player, hideout, user_value);
}

bool c_GM_pl_ai_move::DirectEventCallback(c_GM_pl_ai* ai, u32 event, const s_GM_pl_ai_movedata& data) {
  // The first time he only plans again, the second time the spot before him is closed as well, the
  // third time he gives up. If closed areas are left from before, the first time closes too. Only
  // Go resets the count, so it holds for the whole move and not for one point.
  constexpr u32 MAX_STUCK = 3;
  c_GM_pl_ai_move& move = ai->move;
  if (event == AI_MOVE_FINISHED) {
    move.OnPointReached();
  } else if (event == AI_MOVE_PARAMS) {
    move.Tell(move.way_callback, event, data);
  } else if (event != AI_MOVE_FAILED) {
    move.OccHO_MoveStopped();
    CNS_AddTxt("CallBck_L2_L0task FAILED undef");
  } else if (++move.stuck_count < MAX_STUCK) {
    // What can be climbed takes him a moment.
    if (move.stuck_count > 1 || !move.closed.areas.empty()) move.CloseAhead();
    move.PlanAgain();
  } else {
    TellWhoIsStuck(*ai->player);
    // As in SearchWay, the hideout comes before Fail and its callback.
    move.OccHO_MoveStopped();
    move.Fail(AI_MOVE_GAVE_UP);
  }
  return true;
}
