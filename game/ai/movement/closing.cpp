// Where somebody got stuck, the walkable area leads through something that he doesn't fit through: a house without a
// hole, a gap between two. For a while ways go round it.
#include <algorithm>

#include "engine/physics/character_move.h"
#include "engine/physics/level_faces.h"
#include "game/ai/agent.h"
#include "game/ai/navigation/outline.h"
#include "game/characters/player.h"

void c_GM_pl_ai_move::s_Closed::Add(const c_Vector3& from, const c_Vector3& to, const c_Vector3& depth) {
  constexpr size_t MOST = 8;
  const c_Vector3 corners[] = {from, to, to + depth, from + depth};
  if (areas.size() == MOST) areas.erase(areas.begin());
  areas.push_back(std::make_unique<s_GM_AiObstaclePoly>(corners));
  areas.back()->AddToDynamic();
}

static bool IsBlocked(const c_Vector3& from, const c_Vector3& way) {
  return COL_GetLineCollision(&from, &way, nullptr, nullptr, nullptr);
}

// Closes the wall that he stands before, to one side and on round the corners of a room, as far as a door or an outer
// edge: else he would try it piece by piece. False: there is none.
static bool CloseWall(c_GM_pl_ai_move::s_Closed* closed, const c_Vector3& feet, c_Vector3 way, float side) {
  constexpr float REACH = 0.8f, STEEP = 0.5f, INTO = 0.1f, STEP = 0.1f, LONGEST = 8, CLOSE = 0.25f;
  constexpr float DEPTH = 1.3f;  // of a thick wall, or he would look for a place inside it from all sides
  constexpr int MOST_CORNERS = 2;
  constexpr c_Vector3 KNEE{0, 0, 0.6f};
  c_Vector3 at = feet + KNEE;
  bool ends_in_corner = true;
  for (int corners = 0; corners <= MOST_CORNERS && ends_in_corner; corners++) {
    const c_Vector3 ahead = way * REACH;
    const c_cface* face;
    float t;
    if (!COL_GetLineCollision(&at, &ahead, nullptr, &t, &face) || std::fabs(face->n.z) > STEEP) return corners > 0;
    c_Vector3 inwards = outline::Flat(face->n);
    inwards.Normalize();
    if (inwards.Dot(way) < 0) inwards = -inwards;
    way = c_Vector3{inwards.y, -inwards.x, 0} * side;

    const float distance = t * inwards.Dot(ahead);
    const c_Vector3 wall = inwards * (distance + INTO), body = way * COL_BODY_RADIUS, begin = at - body;
    ends_in_corner = false;
    for (float length = 0; length < LONGEST && !ends_in_corner && IsBlocked(at, wall); length += STEP) {
      at += way * STEP;
      ends_in_corner = IsBlocked(at, body);
    }
    const c_Vector3 near = inwards * (distance - CLOSE) - KNEE;
    closed->Add(begin + near, at + body + near, inwards * DEPTH);
  }
  return true;
}

void c_GM_pl_ai_move::CloseAhead() {
  constexpr float SMALLEST = 0.5f, LARGEST = 2, BEFORE_HIM = 0.4f, A_WHILE = 15;
  if (Player().state_flags & PL_CONTACT || owner->door.active) return;  // comrades and doors give way
  closed.time = A_WHILE;
  const c_Vector3 feet = Player().pos;
  c_Vector3 ahead = outline::Flat(direct_target - feet);
  ahead.Normalize();
  const bool has_wall = CloseWall(&closed, feet, ahead, 1);
  if (CloseWall(&closed, feet, ahead, -1) || has_wall) return;

  // Something low or a gap: a larger circle each time that he gets stuck again.
  const float size = std::min(SMALLEST * static_cast<float>(closed.areas.size() + 1), LARGEST);
  const c_Vector3 near = feet + ahead * BEFORE_HIM, side = c_Vector3{ahead.y, -ahead.x, 0} * size;
  closed.Add(near - side, near + side, ahead * (2 * size));
}

void c_GM_pl_ai_move::TickClosed(float dt) {
  if ((closed.time -= dt) < 0) closed.areas.clear();
}
