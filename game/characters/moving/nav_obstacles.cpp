/*
 * Keeps two kinds of areas in the AI's navigation arrays. A blocker lays a square round a
 * character who stands and takes it out once he has moved away; its tick checks this a few times a
 * second, and loading restores it from saved corners. The fire line lays two widening strips ahead
 * of the owner's aim when allies are near it; its tick counts down their time and asks comrades
 * near the line to step aside.
 */
#include "game/characters/moving/nav_obstacles.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "engine/files/block_fields.h"
#include "game/ai/agent.h"
#include "game/ai/navigation/array.h"
#include "game/characters/player.h"
#include "game/players/who_plays.h"

// --- the body ---

namespace {

constexpr float CHECK_PAUSE = 0.2f;
constexpr float STEP2 = 0.03f * 0.03f;  // who moves further gives up his place
constexpr float LIFT = 0.05f;

void Insert(s_GM_pl_blocker* blocker) {
  blocker->polygon.points.assign(std::begin(blocker->corners), std::end(blocker->corners));
  blocker->polygon.AddToDynamic();
  blocker->in_array = 1;
}

template <class IO, class T>
void Layout(const IO& io, T& blocker) {
  io(NAMED(blocker.in_array, blocker.size, blocker.timer, blocker.pos, blocker.corners));
}

}  // namespace

void s_GM_pl_blocker::SetPos(const c_Vector3& centre) {
  constexpr float SIDES[4][2] = {{1, 1}, {-1, 1}, {-1, -1}, {1, -1}};
  pos = centre;
  // Goes round the square corner by corner: size 0.4 at (10, 20, 0) gives (10.4, 20.4), (9.6,
  // 20.4), (9.6, 19.6) and (10.4, 19.6), at height 0.05.
  for (u32 i = 0; i < 4; i++) corners[i] = centre + c_Vector3{SIDES[i][0] * size, SIDES[i][1] * size, LIFT};
}

void s_GM_pl_blocker::Add() {
  if (in_array) return;
  SetPos(owner->pos);
  Insert(this);
}

void s_GM_pl_blocker::RemoveFromArray() {
  polygon.Remove();
  in_array = 0;
}

void s_GM_pl_blocker::ReleaseIfNear(const c_Vector3& point) {
  const c_Vector3 way = point - pos;
  if (in_array && std::hypot(way.x, way.y) < 1.5f * size && std::fabs(way.z) < 1) RemoveFromArray();
}

void s_GM_pl_blocker::DoTick(float dt, bool standing) {
  timer -= dt;
  if (timer >= 0) return;
  timer = CHECK_PAUSE;
  // Taking out comes before adding, so one who has shifted and stands again gets a square at his
  // new place in the same check. A shift of 2 cm, 0.0004 against 0.0009, leaves the old one.
  if (in_array && owner->pos.Dist2(pos) > STEP2) RemoveFromArray();
  if (standing) Add();
}

void s_GM_pl_blocker::Save(const s_SAV_Writer& out) const { Layout(out, *this); }

void s_GM_pl_blocker::Load(const s_SAV_Reader& in) {
  // Must come before the read, which overwrites in_array. The polygon itself isn't saved: Insert
  // builds it from the loaded corners.
  RemoveFromArray();
  Layout(in, *this);
  if (in_array) Insert(this);
}

// --- the line of fire ---

namespace {

constexpr float PLACE_PAUSE = 0.5f, HOLD = 1.3f;
constexpr float REACH = 9;

constexpr struct {
  float near_width, far_width, length;  // widths to each side
} AREAS[2] = {{0.6f, 1.4f, 5}, {0.7f, 1.8f, REACH}};

float GetEyeHeight(const c_GM_player& player) {
  constexpr float HEIGHTS[3] = {1.4f, 0.9f, 0.3f};
  return HEIGHTS[player.IsFreeToMove() ? std::min<u32>(player.stance.now, PL_PRONE) : u32{PL_STAND}];
}

// The computer's soldiers near the line.
u32 FindAllies(const c_GM_player& shooter, std::span<c_GM_player*> out, const c_Vector3& start, c_Vector3 dir) {
  const c_Vector3 from = start - c_Vector3{0, 0, 1};
  dir.Normalize();
  dir *= REACH;
  const u32 filter = GNT_FilterSide(shooter.GetSide()) | GNT_F_IN_PLAY | GNT_F_LOCAL_AI | GNT_F_NOT_ENEMIES;
  return GNT_players->GetPlayersNearLine(out.data(), static_cast<u32>(out.size()), filter, &from, &dir, 3 * 3);
}

}  // namespace

void s_GM_pl_fireline::Init(c_GM_player* player) {
  Release();
  owner = player;
}

void s_GM_pl_fireline::Release() {
  owner = nullptr;
  // With hold_time at zero RemoveIfExpired takes the areas out, however long they had left.
  place_time = hold_time = 0;
  RemoveIfExpired();
}

bool s_GM_pl_fireline::IsAllyInLine(const c_Vector3& start, const c_Vector3& dir) const {
  c_GM_player* near[1];
  return FindAllies(*owner, near, start, dir) != 0;
}

// Comrades who stand before his muzzle step aside.
void s_GM_pl_fireline::AskAside() {
  constexpr float PAUSE = 0.3f;
  ask_time = PAUSE;
  c_Vector3 eye, aim;
  owner->GetWorldViewPos(&eye);
  owner->GetViewDir(&aim);
  c_GM_player* near[8];
  for (c_GM_player* const comrade : std::span(near, FindAllies(*owner, near, eye, aim)))
    comrade->ai->OnAimedPast(eye, aim * REACH);
}

void s_GM_pl_fireline::Set(const c_Vector3& eye, const c_Vector3& aim) {
  if (!owner || place_time > 0 || !IsAllyInLine(eye, aim)) return;
  // The old areas have to leave the arrays before their points are overwritten below.
  hold_time = 0;
  RemoveIfExpired();
  const c_Vector3 base = eye - c_Vector3{0, 0, GetEyeHeight(*owner)};
  c_Vector3 side{aim.y, -aim.x, 0}, ahead = aim;
  side.Normalize();
  ahead.Normalize();
  c_GM_AiArray* const arrays[2] = {AIGA_StaticArray, AIGA_DynamicArray};
  for (u32 i = 0; i < 2; i++) {
    const c_Vector3 end = base + ahead * AREAS[i].length;
    const c_Vector3 near = side * AREAS[i].near_width, far = side * AREAS[i].far_width;
    // With aim (0, 1, 0) and base at the origin the first area runs (0.6, 0), (-0.6, 0), (-1.4,
    // 5), (1.4, 5).
    polygon[i].points = {base + near, base - near, end - far, end + far};
    if (arrays[i]) arrays[i]->AddObstacle(&polygon[i]);
  }
  place_time = PLACE_PAUSE;
  hold_time = HOLD;
}

void s_GM_pl_fireline::RemoveIfExpired() {
  if (hold_time > 0) return;
  for (s_GM_AiObstaclePoly& area : polygon) area.Remove();
}

void s_GM_pl_fireline::DoTick(float dt) {
  if (!owner) return;  // a script that he has asked in this frame has taken him away
  if ((ask_time -= dt) < 0 && (owner->aim.posture > 0 || owner->gun_block.IsBlocked() || hold_time > 0)) AskAside();
  // place_time runs down only while an area stands. That is enough because HOLD is longer than
  // PLACE_PAUSE: the 0.5 s are over before the 1.3 s end.
  if (!(hold_time > 0)) return;
  place_time -= dt;
  hold_time -= dt;
  RemoveIfExpired();
}
