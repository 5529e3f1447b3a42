// A closed door on the way: the move waits while the character steps beside the door and pushes it open.
#include <algorithm>
#include <optional>
#include <utility>

#include "base/numbers.h"
#include "base/random.h"
#include "engine/files/block_fields.h"
#include "engine/physics/doors.h"
#include "engine/scene/node.h"
#include "game/ai/agent.h"
#include "game/ai/navigation/array.h"
#include "game/ai/navigation/outline.h"
#include "game/ai/navigation/way_queries.h"
#include "game/characters/player.h"
#include "game/level/physics/doors.h"
#include "game/level/save_format.h"
#include "game/players/who_plays.h"

// Lets a character open closed doors that lie on his way. LookAheadForDoor finds one, saves the
// current move and starts the door behaviour, whose DoTick then steps through its states: find a
// place, walk there, push, done, or wait while somebody else opens it. The walk is an ordinary
// move that reports back through DoorMoveCallback. However the behaviour ends, the saved move must
// be restored or, if it never stopped, its copy dropped.
constexpr float WIDE_OPEN = 0.85f;

// ---- noticing it ----

static bool IsSomebodyOpening(const c_GNT_Door* closed, const c_GM_player* besides) {
  // Considers up to 64 characters within 8 m of the handle; one who comes from farther off isn't
  // noticed.
  const s_sphere around{closed->GetHandlePos(), 8};
  c_GM_player* near[64];
  const u32 count = GNT_players->GetPlayersInSphere(near, std::size(near), GNT_F_IN_PLAY | GNT_F_LOCAL_AI, &around);
  // Who only waits opens nothing: two of them would wait for each other.
  return std::ranges::any_of(std::span(near, count), [&](const c_GM_player* other) {
    const s_GM_pl_ai_door* const his = other->ai && other != besides ? &other->ai->door : nullptr;
    return his && his->active && his->door_rec == closed && his->state != AI_DOOR_WAIT;
  });
}

// Who waits before the door, on the side to which it swings, would hold it or take the place from which it is pushed.
static void ClearDoor(c_GM_pl_ai* ai, const c_GNT_Door& closed) {
  constexpr float ROOM = 1.9f;
  const s_Tesmor_door& joint = *closed.nod->phs->door;
  // The normal of the door on the side to which it swings. Somebody 0.5 m in front of the hinge on
  // that side is sent another 1.4 m along it; a sliding door needs no such room.
  const c_Vector3 pos = ai->player->pos, opening = joint.axis.Cross(joint.leaf);
  const float ahead = opening.Dot(pos - joint.hinge);
  if (joint.kind == DOOR_SLIDING || ahead < 0 || ahead > ROOM) return;
  // With this callback Go keeps the door behaviour alive, and because the state is AI_DOOR_WAIT
  // the callback ignores how the step aside ends.
  ai->MoveTo("ClearDoor", pos + opening * (ROOM - ahead),
             {.callback = s_GM_pl_ai_door::DoorMoveCallback, .quiet = AI_MOVE_QUIET});
}

// Also called again by DoTick when the waiting time is over, to see whether the other one is still
// busy. If nobody is, the old move runs on until a place to stand is found.
static void StartDoor(c_GM_pl_ai* ai, c_GNT_Door* closed) {
  s_GM_pl_ai_door& door = ai->door;
  door.active = 1;
  door.door_rec = closed;
  door.state = AI_DOOR_FIND_PLACE;
  if (!IsSomebodyOpening(closed, ai->player)) return;
  door.state = AI_DOOR_WAIT;
  // The random share keeps several who wait from all trying again at the same moment.
  door.timer = 6 + GAM_FRandSym(2);
  // Not Stop, which would abandon the door and bring back the saved move.
  ai->move.Halt();
  ClearDoor(ai, *closed);
}

// Looks two metres ahead along the bends of the way. The leg to the last point isn't scanned by
// the loop; it is looked at once that point is the direct target. True ends the tick of the move.
bool c_GM_pl_ai_move::LookAheadForDoor() {
  constexpr float REACH = 2, NO_LENGTH = 0.01f;
  if (owner->door.active) return false;
  c_GNT_Door* found = nullptr;
  float left = REACH;
  const auto scan = [&](const c_Vector3& from, const c_Vector3& to) {
    const float length = from.Dist(to);
    if (length <= NO_LENGTH) return;
    // Only the part of the leg within the remaining reach counts: with 0.5 m left, a leg of 2 m is
    // scanned for its first quarter.
    found = GNT_doors.FindDoorOnSegment(from, outline::Lerp(from, to, std::min(1.0f, left / length)));
    left -= length;
  };
  scan(Player().pos, direct_target);
  for (size_t i = way_index; i + 2 < way_points.size() && !found && left > 0; i++)
    scan(way_points[i].pos, way_points[i + 1].pos);
  if (!found || (found == owner->door.ignored && owner->door.ignore_time > 0)) return false;
  // Must come before StartDoor, which may halt the move or replace it by a step aside.
  PushState();
  StartDoor(owner, found);
  return true;
}

// Another order has come: it meets the move that waited, as if there had been no door.
void c_GM_pl_ai_move::AbandonDoor() {
  if (!owner->door.active) return;
  owner->door = {};
  PopState();
}

// ---- where to stand ----

namespace {

class c_StandSearch {
 public:
  // Needs a door whose node has physics with a door joint, as the joint is bound by reference
  // right here.
  c_StandSearch(c_GM_player* who, const c_GNT_Door* closed)
      : player(who), door(closed), joint(*closed->nod->phs->door), handle(closed->GetHandlePos() - c_Vector3(0, 0, 1)) {
    COM_Tesmor_GetDoorsOpenningDirection(door->nod, &opening);
  }

  // Looks on rings around the handle for the free place nearest to the line on which the character comes.
  std::optional<c_Vector3> Find() {
    // Steps of 18 degrees fan out from the direction of his approach: i = 1 gives 0, then come
    // +18, -18, +36 and so on up to 162 on both sides. The smallest ring is tried in full first,
    // so a place near the handle wins over a better angle farther out.
    constexpr int STEPS = 10;  // of half a turn
    if (!FindApproach()) return std::nullopt;
    const float base = std::atan2(approach.x - handle.x, approach.y - handle.y);
    for (const float radius : {1.0f, 1.3f, 1.6f, 1.9f})
      for (int i = 1; i < 2 * STEPS; i++) {
        const float heading = base + static_cast<float>(i % 2 ? -(i / 2) : i / 2) * PI / STEPS;
        const c_Vector3 place = handle + c_Vector3(std::sin(heading), std::cos(heading), 0) * radius;
        // The cheap geometry goes first, as the second test may search for a way.
        if (IsClearOfDoor(place) && IsCloseBy(place)) return place;
      }
    return std::nullopt;
  }

 private:
  // Every search overwrites the same buffer and count, so what is needed of a way has to be taken
  // out before the next one.
  bool FindWay(const c_Vector3& from, const c_Vector3& to) {
    return GM_AIGA_FindWayPoints(from, to, way, &count, std::size(way), player, true, 0);
  }

  // The point of the way to the handle that lies a metre before it.
  bool FindApproach() {
    if (!FindWay(player->pos, handle)) return false;
    // Turned round, the way begins at the handle, and one metre along it is the point sought. If
    // the way has no such point, he is near already and his own position serves.
    std::reverse(way, way + count);
    if (!GM_AIGA_PointAlongWay(way, count, 1, &approach)) approach = player->pos;
    return true;
  }

  // On the side to which the door swings, the place must not touch the door. On either side it
  // must keep off the hinge, and it must not lie across the leaf from where he comes; a product of
  // zero, right on the line, still passes.
  bool IsClearOfDoor(const c_Vector3& place) const {
    constexpr float FROM_HINGE = 0.34f;
    const auto side = [&](const c_Vector3& point) {
      return outline::Turn(joint.hinge, joint.hinge + joint.leaf, point);
    };
    if (opening.Dot(handle - place) <= 0 && door->IsNearSphere({place, COL_BODY_RADIUS})) return false;
    return place.DistXY(joint.hinge) > FROM_HINGE && side(place) * side(approach) >= 0;
  }

  bool IsCloseBy(const c_Vector3& place) {
    constexpr float A_STEP = 0.3f, DETOUR = 1.2f;
    // Otherwise his own obstacle could make a place beside him look taken.
    if (player->blocker) player->blocker->ReleaseIfNear(place);
    if (!AIGA_DynamicArray->SetStart(place)) return false;
    const float distance = place.Dist(approach);
    if (distance < A_STEP) return true;
    // A place 2 m from the approach must be reached in less than 2.4 m, which rules out those that
    // lie close by but behind a wall.
    return FindWay(approach, place) && GM_AIGA_RemainingWayLength(way[0], way, count) < DETOUR * distance;
  }

  c_GM_player* player;
  const c_GNT_Door* door;
  const s_Tesmor_door& joint;
  c_Vector3 handle;  // the ground below it
  c_Vector3 opening, approach;
  c_Vector3 way[64];
  u32 count = 0;
};

}  // namespace

// A failed or stopped walk leads back to the search for a place. Events that come when he isn't
// walking to the door change nothing.
bool s_GM_pl_ai_door::DoorMoveCallback(c_GM_pl_ai* ai, u32 event, const s_GM_pl_ai_movedata&) {
  s_GM_pl_ai_door& door = ai->door;
  if (door.active && door.state == AI_DOOR_WALK && event != AI_MOVE_PARAMS)
    door.state = event == AI_MOVE_FINISHED ? AI_DOOR_ARRIVED : AI_DOOR_FIND_PLACE;
  return true;
}

// ---- opening it ----

// Without a place to open the door from, the character goes on against it until it is stuck or one is free.
static void IgnoreDoor(c_GM_pl_ai* ai) {
  constexpr float FOR_A_WHILE = 1;
  ai->door = {.ignored = ai->door.door_rec, .ignore_time = FOR_A_WHILE};
  // If the original move was never replaced, restoring the copy would throw it back to an older
  // state, so the copy is just dropped. If he was halted or on his way to the door, the copy is
  // restored.
  const bool still_runs = ai->move.IsFollowingWay() && ai->move.way_callback != s_GM_pl_ai_door::DoorMoveCallback;
  still_runs ? ai->move.pushed.clear() : ai->move.PopState();
}

static void WalkToDoor(c_GM_pl_ai* ai) {
  constexpr s_GM_pl_ai_moveparams PRECISELY{.end_radius2 = 0.0064f};
  const std::optional<c_Vector3> place = c_StandSearch(ai->player, ai->door.door_rec).Find();
  if (!place) return IgnoreDoor(ai);
  // State and value are set before the move is ordered, so that its callback finds him walking.
  // The value keeps how far the door was open, for the comparison on arrival.
  ai->door.state = AI_DOOR_WALK;
  ai->door.value = ai->door.door_rec->open;
  ai->MoveTo("OpenDoor", *place,
             {.params = &PRECISELY, .callback = s_GM_pl_ai_door::DoorMoveCallback, .quiet = AI_MOVE_QUIET});
}

constexpr float FIRST_PUSH = 2, SECOND_PUSH = 5;

// From here on value is the heading towards the handle and no longer how far the door was open.
// The timer starts anew with each push.
static void BeginPush(c_GM_pl_ai* ai, float strength) {
  const c_Vector3 to_door = ai->door.door_rec->GetHandlePos() - ai->player->pos;
  ai->door.state = AI_DOOR_PUSH;
  ai->door.push = strength;
  ai->door.timer = 0;
  ai->door.value = std::atan2(to_door.x, to_door.y);
}

static void PlayPushGesture(c_GM_player* player) {
  constexpr float FADE = 0.1f;
  const u32 number = player->stance.now == PL_STAND ? ANIM_PUSH_DOOR : ANIM_CROUCH_PUSH_DOOR;
  // A character without this animation pushes without a gesture.
  if (c_ske_stream* const gesture = player->anims.FindAnim(number))
    player->anims.PlayUserAnim(gesture, FADE, FADE, 1, 0, nullptr, 0, 0, 0);
}

// A push, a harder one, leaning against it, and in the end it simply is open.
static void Push(c_GM_pl_ai* ai, float dt) {
  constexpr float GESTURE_AT = 0.2f, PUSH_AT = 0.5f, STANDS_STILL_AT = 1.2f, TOO_SLOW_AT = 3, FORCE_AT = 5;
  constexpr float FAST_ENOUGH = 0.4f, LEANING = 40, FORCED_OPEN = 0.99f;
  s_GM_pl_ai_door& task = ai->door;
  c_GNT_Door& door = *task.door_rec;
  // Comparing the time before and after the frame lets gesture and impulse happen once per push at
  // any frame rate; a long frame from 0.1 to 0.6 seconds sets off both.
  const float before = std::exchange(task.timer, task.timer + dt);
  if (before < GESTURE_AT && task.timer >= GESTURE_AT) PlayPushGesture(ai->player);
  if (before < PUSH_AT && task.timer >= PUSH_AT) door.Impulse(task.push);
  if (door.open > WIDE_OPEN) {
    task.state = AI_DOOR_DONE;
    return;
  }
  // A door that stands still is given up on after 1.2 seconds, one that moves gets 3.
  if (task.timer <= (door.rate <= 0 ? STANDS_STILL_AT : TOO_SLOW_AT)) return;
  if (task.push < SECOND_PUSH) return BeginPush(ai, SECOND_PUSH);
  // Five seconds count from the second push, since BeginPush has reset the timer. The value lies
  // above WIDE_OPEN, so that a following tick can finish.
  if (task.timer >= FORCE_AT) return door.SetOpenState(FORCED_OPEN);
  // Leans harder the slower the door turns: at a rate of 0.1 with three quarters of the strength,
  // from 0.4 on not at all. Scaling by dt keeps the sum the same at any frame rate.
  if (door.rate < FAST_ENOUGH) door.Impulse(dt * (1 - std::max(door.rate, 0.0f) / FAST_ENOUGH) * LEANING);
}

void s_GM_pl_ai_door::DoTick(c_GM_pl_ai* ai, float dt) {
  constexpr float HAS_MOVED = 0.05f, REACH = 1.9f;
  // The state is asked first because Load may leave a finished task without a door.
  if (state != AI_DOOR_DONE && !door_rec->CanBeOpened()) return IgnoreDoor(ai);  // a script has done that meanwhile
  switch (state) {
    case AI_DOOR_FIND_PLACE:
      return WalkToDoor(ai);
    case AI_DOOR_WALK:
      // Others may stand in his place, and wait for him.
      if (!ai->move.stuck_count || ai->player->pos.DistXY(door_rec->GetHandlePos()) > REACH) return;
      // Blocked within reach of the handle, he pushes from where he is. Halt keeps the door
      // behaviour, which Stop would end.
      ai->move.Halt();
      state = AI_DOOR_ARRIVED;
      return;
    case AI_DOOR_ARRIVED:
      // If the door has moved by more than 0.05 since he set out, the place was chosen for another
      // position of it and is looked for again.
      if (std::fabs(door_rec->open - value) <= HAS_MOVED) return BeginPush(ai, FIRST_PUSH);
      state = AI_DOOR_FIND_PLACE;
      return;
    case AI_DOOR_PUSH:
      return Push(ai, dt);
    case AI_DOOR_DONE:
      *this = {};
      return ai->move.PopState();
    case AI_DOOR_WAIT:
      // Waiting ends in two ways: time runs out and StartDoor decides anew, perhaps to wait again,
      // or the door stands wide open and the saved move goes on.
      timer -= dt;
      if (timer < 0)
        StartDoor(ai, door_rec);
      else if (door_rec->open > WIDE_OPEN)
        state = AI_DOOR_DONE;
      return;
  }
}

// ---- saved games ----

void s_GM_pl_ai_door::Save(const s_SAV_Writer& out) const {
  // An idle behaviour writes just this one field, so Load has to stop at the same place. Which
  // door is being ignored, and for how long, isn't kept.
  out(NAMED(active));
  if (!active) return;
  out(NAMED(state, value, timer));
  out.Field("door", [&] { GAM_SAV_ExtendNod(out, door_rec ? door_rec->nod : nullptr); });
  out(NAMED(push));
}

void s_GM_pl_ai_door::Load(const s_SAV_Reader& in) {
  *this = {};
  in(NAMED(active));
  active = active == 1;
  if (!active) return;
  in(NAMED(state, value, timer));
  in.Field("door", [&] { door_rec = GNT_doors.FindDoor(GAM_SAV_GetNod(in)); });
  in(NAMED(push));
  // A record without its door, with an unknown state or with a number that isn't finite becomes a
  // finished task, so the next tick simply restores the saved move. One bad number spoils the sum,
  // so a single test covers all three.
  if (!door_rec || state > AI_DOOR_WAIT || !IsFinite(value + timer + push)) state = AI_DOOR_DONE;
}
