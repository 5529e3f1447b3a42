/*
 * Looks up the ladder or barrier that a snapshot tells of and keeps the points where one gets on
 * or off. A failed check returns before count is set, so that Exists answers false.
 */
#include "game/net/trust/passage.h"

#include <algorithm>
#include <span>

#include "engine/scene/barriers.h"
#include "engine/scene/ladders.h"
#include "game/level/ladders.h"
#include "game/players/snapshot.h"

constexpr float REACH = 2;  // metres that the body may be away from it

c_GNT_Passage::c_GNT_Passage(const s_GNT_PlayerSnapshot& state) {
  if (state.mode == PL_MODE_LADDER) AddLadder(state);
  if (state.mode == PL_MODE_BARRIER) AddBarrier(state);
}

c_Vector3 c_GNT_Passage::GetNearestEnd(const c_Vector3& to) const {
  // Needs a passage that exists: with a count of 0 the range is empty and there is no element to
  // dereference.
  return *std::ranges::min_element(std::span(ends).first(count), {}, [&](const c_Vector3& e) { return e.Dist2(to); });
}

// A climber's place is told as the one where he got on, however high he is. One can jump on and off everywhere.
void c_GNT_Passage::AddLadder(const s_GNT_PlayerSnapshot& state) {
  const c_BES_Ladder* const ladder = GNT_ladders.Find(state.ladder.ladder);
  if (!ladder) return;
  const float length2 = ladder->step.Length2();
  // Measured in rungs from the bottom: with steps of 0.5 m, 2 m along the ladder give 1 / 0.25 =
  // 4.
  const float got_on = length2 > 0 ? (state.position - ladder->bottom).Dot(ladder->step) / length2 : 0;
  const c_Vector3 beside = ladder->bottom + ladder->step * std::clamp(got_on, 0.0f, float(ladder->top_rung) + 1);
  if (std::min(beside.Dist(state.position), ladder->top.Dist(state.position)) > REACH) return;
  ends = {ladder->bottom, ladder->top, ladder->bottom + ladder->step * (float(state.ladder.rung) + 0.75f)};
  count = 3;
  number = state.ladder.ladder;
}

void c_GNT_Passage::AddBarrier(const s_GNT_PlayerSnapshot& state) {
  constexpr float PACKED = 0.3f;  // metres that numbers lose on the way
  const s_GM_pl_barcopy& told = state.barrier;
  const s_sphere near{told.target, PACKED};
  const c_BARANIM* const barrier = COM_BARANIM_Get(&near, told.barrier);
  // The point serves as an index, and 1 - point as that of the other side, so anything above 1
  // must be turned away first.
  if (!barrier || told.point > 1) return;
  const s_BARANIM_Point &from = barrier->point[told.point], &to = barrier->point[1 - told.point];
  // The told target is projected onto the line of its side, and the same share is used on the
  // other side. The ends kept are thus computed from the level's barrier, and the told ones are
  // only compared with them.
  const float part = from.dir.Length2() > 0 ? (told.target - from.pos).Dot(from.dir) / from.dir.Length2() : 0;
  const c_Vector3 target = from.pos + from.dir * part, end = to.pos + to.dir * part, way = end - target;
  if (target.Dist(told.target) > PACKED || end.Dist(told.end) > PACKED) return;
  if (told.correction.Length() > 2 * way.Length() + PACKED) return;
  if (std::min(target.Dist(state.position), end.Dist(state.position)) > REACH + way.Length()) return;
  ends = {target, end};
  count = 2;
  number = told.barrier;
}
