#include "engine/scene/ladders.h"

#include <algorithm>
#include <memory>
#include <vector>

#include "engine/physics/geometry.h"
#include "engine/scene/model_file.h"
#include "engine/scene/node.h"
#include "engine/scene/search.h"

constexpr float BEFORE_RUNGS = 0.4f, BEHIND_RUNGS = 0.5f;  // where a body has room at the two ends
constexpr float END_REACH = 0.5f;                          // how near a move passes an end
constexpr float JUMP_REACH = 0.7f;                         // how near a jump passes the axis
constexpr float LEAVING = 1e-4f;                           // a move that leads further outwards than this
constexpr float AI_REACH = 1.5f;                           // how far from an end characters without a player start
constexpr float ABOVE_TOP_RUNG = 0.9f;                     // the climber's height above the rung under his feet

// Callers keep pointers over frames, so ladders don't move when one of them goes.
static std::vector<std::unique_ptr<c_BES_Ladder>> ladders;

static void ForgetLadder(s_NOD* nod) {
  if (!nod->extra || ladders.empty()) return;
  std::erase_if(ladders, [=](const auto& ladder) { return ladder->nod == nod; });
}

static void Collect(s_NOD* nod) {
  if (nod->extra && nod->extra->ladder.height > 0 && nod->pos) {
    const s_BES_LadderDef& def = nod->extra->ladder;
    const c_Matrix& world = *nod->pos->GetWorldMatrixPtr();
    auto ladder = std::make_unique<c_BES_Ladder>();
    ladder->nod = nod;
    ladder->top_exit = def.top_exit;
    c_Vector3 axis = world.Row(2);
    const float height = def.height * axis.Length();
    axis.Normalize();
    ladder->step = axis * LADDER_RUNG;
    ladder->normal = world.Row(1);
    ladder->normal.Normalize();
    ladder->bottom = world.Row(3) + ladder->normal * BEFORE_RUNGS;
    ladder->top = world.Row(3) + axis * height - ladder->normal * BEHIND_RUNGS;
    ladder->heading = std::atan2(ladder->normal.x, ladder->normal.y);
    ladder->top_rung = static_cast<u32>(std::max(0.0f, (height - ABOVE_TOP_RUNG) / LADDER_RUNG));
    ladders.push_back(std::move(ladder));
  }
  for (s_NOD* child : nod->children) Collect(child);
}

void COM_LADDER_Tree_Create(s_NOD* root) {
  BES_AddReleaseListener(ForgetLadder);
  ladders.clear();
  if (root) Collect(root);
}

void COM_LADDER_Tree_Release() { ladders.clear(); }

int COM_LADDER_GetNumber() { return static_cast<int>(ladders.size()); }

c_BES_Ladder* COM_LADDER_Get(int i) {
  return i >= 0 && static_cast<size_t>(i) < ladders.size() ? ladders[i].get() : nullptr;
}

template <class Fits>
static c_BES_Ladder* Find(const Fits& fits) {
  for (const auto& ladder : ladders)
    if (fits(*ladder)) return ladder.get();
  return nullptr;
}

c_BES_Ladder* COM_LADDER_Get(u32 entity, u64 id) {
  return Find([=](const c_BES_Ladder& l) {
    const s_NOD* top = l.nod->id == id ? BES_GetParentEntity(l.nod) : nullptr;
    return top && top->entity == entity;
  });
}

c_BES_Ladder* COM_LADDER_Get(s_NOD* nod) {
  return Find([=](const c_BES_Ladder& l) { return l.nod == nod; });
}

static float Distance(const c_Vector3& from, const c_Vector3& to, const c_Vector3& point) {
  const c_Vector3 way = to - from;
  c_Vector3 nearest;
  CALC_NearestPointLineSegment(&point, &from, &way, &nearest);
  return point.Dist(nearest);
}

c_BES_Ladder* COM_LADDER_Get(const c_Vector3* from, const c_Vector3* to, const c_Vector3* view, bool* is_top) {
  for (const auto& l : ladders) {
    if (!l->enabled) continue;
    const float bottom = Distance(*from, *to, l->bottom), top = Distance(*from, *to, l->top);
    const bool at_top = top < bottom;
    if (std::min(bottom, top) > END_REACH) continue;
    // Who gets on at the bottom looks at the ladder, who gets on at the top looks away from the wall behind it. Without
    // a view the way tells, and must clearly lead there, or one who has just got off and steps aside would get on
    // again.
    const c_Vector3 way = *to - *from;
    const float outwards = (view ? *view : way).Dot(l->normal);
    const float least = view ? 0 : way.Length() / 2;
    if (at_top ? outwards <= least : outwards >= -least) continue;
    if (is_top) *is_top = at_top;
    return l.get();
  }
  return nullptr;
}

c_BES_Ladder* COM_LADDER_GetJumpOn(const c_Vector3* from, const c_Vector3* to, const c_Vector3* view, float* rung) {
  for (const auto& l : ladders) {
    if (!l->enabled || (view && view->Dot(l->normal) >= 0)) continue;
    // Who has just let go is still within reach, and must not be caught again.
    if (c_Vector3(to->x - from->x, to->y - from->y, 0).Dot(l->normal) > LEAVING) continue;
    c_Vector3 axis = l->step;
    axis.Normalize();
    const float height = (*to - l->bottom).Dot(axis), length = (l->top - l->bottom).Dot(axis);
    if (height < LADDER_RUNG || height > length) continue;
    if (Distance(*from, *to, l->bottom + axis * height) > JUMP_REACH) continue;
    if (rung) *rung = height / LADDER_RUNG;
    return l.get();
  }
  return nullptr;
}

c_BES_Ladder* COM_LADDER_GetForAI(const c_Vector3* pos, const c_Vector3* target, bool* from_below) {
  for (const auto& l : ladders) {
    if (!l->enabled) continue;
    const float bottom = pos->Dist(l->bottom), top = pos->Dist(l->top);
    if (std::min(bottom, top) > AI_REACH) continue;
    const bool below = bottom <= top;
    const c_Vector3 here = below ? l->bottom : l->top, there = below ? l->top : l->bottom;
    if (std::fabs(there.z - target->z) >= std::fabs(here.z - target->z)) continue;
    if (from_below) *from_below = below;
    return l.get();
  }
  return nullptr;
}
