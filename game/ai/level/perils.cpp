// The places that a group keeps out of, and the dangers that fly.
#include <bit>

#include "base/numbers.h"
#include "engine/physics/bodies.h"
#include "game/ai/agent.h"
#include "game/ai/groups.h"
#include "game/ai/navigation/way_queries.h"
#include "game/ai/script_area.h"
#include "game/characters/player.h"
#include "game/level/level.h"

bool s_GM_AiPeril::Threatens(c_GM_player* character, const c_Vector3& pos, u32 stance,
                             const s_GM_pl_ai_cornerref* corner) const {
  if (!point || pos.Dist2(*point) > radius2) return false;
  return corner ? character->IsVisibleFromPoint(*point, corner, false)
                : character->IsVisibleFromPointEx(*point, pos, stance, false);
}

u32 c_GM_AiGroup::Peril_Add(const s_SC_AI_Peril* record) {
  s_GM_AiPeril& peril = perils.emplace_back();
  peril.id = ++peril_id;
  if (record->point && IsFinite(*record->point)) {
    peril.point = *record->point;
    peril.radius2 = record->radius * record->radius;
  }
  if (record->area) peril.area = SC_CopyArea(record->area);
  peril.time = record->time;
  peril_version++;
  return peril.id;
}

bool c_GM_AiGroup::Peril_Remove(u32 id) {
  if (!std::erase_if(perils, [id](const s_GM_AiPeril& peril) { return peril.id == id; })) return false;
  peril_version++;
  return true;
}

void c_GM_AiGroup::Peril_ReleaseAll() {
  peril_version += !perils.empty();  // those who duck look up only when it changes
  perils.clear();
}

void c_GM_AiGroup::DoTick_Perils(float dt) {
  for (size_t i = perils.size(); i--;)
    if (perils[i].time > 0 && (perils[i].time -= dt) <= 0) Peril_Remove(perils[i].id);
}

bool c_GM_AiGroup::IsPointInPeril(c_GM_player* character, c_Vector3 point, u32 stance) const {
  const s_GM_pl_ai_cornerref* const corner = character->ai ? character->ai->hide_pose.Place() : nullptr;
  if (corner) corner->hideout->Extended()->GetEndPos(corner->end, corner->param, &point);
  return std::ranges::any_of(perils, [&](const s_GM_AiPeril& peril) {
    return (peril.area && peril.area->IsInside(point)) || peril.Threatens(character, point, stance, corner);
  });
}

bool c_GM_AiGroup::IsWayInPeril(const c_Vector3& from, const c_Vector3& to, c_GM_player* character,
                                bool allow_static) const {
  t_GM_AiTable<const s_GM_area*, 32> areas;
  for (const s_GM_AiPeril& peril : perils)
    if (peril.area && !peril.area->IsInside(from)) areas.Add(&*peril.area);  // who stands in one may leave it
  if (!areas.count) return false;
  c_Vector3 way[256];
  u32 count = 0;
  if (!GM_AIGA_FindWayPoints(from, to, way, &count, std::size(way), character, allow_static, 0)) return true;
  for (u32 i = 1; i < count; i++)
    for (const s_GM_area* const area : areas)
      if (area->IntersectsSegment(way[i - 1], way[i] - way[i - 1])) return true;
  return false;
}

void c_GM_AiGroup::ForgetEndedScripts() {
  for (size_t i = perils.size(); i--;)
    if (perils[i].maker.HasEnded()) Peril_Remove(perils[i].id);
  for (size_t i = fake_dangers.size(); i--;)
    if (fake_dangers[i]->maker.HasEnded()) FakeDanger_Remove(fake_dangers[i]->id);
}

// ---- moving perils ----

static s_GM_AiMovingPeril MakeMovingPeril(u32 id, const s_SC_AI_MovingPeril& r) {
  return {.id = id,
          .flags = r.flags,
          .side = r.side,
          .nod = r.nod,
          .start = r.start,
          .velocity = r.velocity,
          .radius = r.radius,
          .path = {r.path[0], r.path[1], r.path[2]},
          .reach2 = {r.reach[0] * r.reach[0], r.reach[1] * r.reach[1]},
          .life = std::bit_cast<float>(r.values[0]),
          .speech_group = r.values[1],
          .speech_friendly = r.values[2],
          .friendly = r.value};
}

u32 c_GM_Level::MovingPeril_Create(const s_SC_AI_MovingPeril* record) {
  if (moving_perils.size() >= GM_MOVING_PERILS) return 0;
  moving_perils.push_back(MakeMovingPeril(++moving_peril_id, *record));
  return moving_peril_id;
}

bool c_GM_Level::MovingPeril_Update(u32 id, const s_SC_AI_MovingPeril* record) {
  s_GM_AiMovingPeril* const peril = MovingPeril_Find(id);
  if (peril) *peril = MakeMovingPeril(id, *record);
  return peril != nullptr;
}

bool c_GM_Level::MovingPeril_Remove(u32 id) {
  s_GM_AiMovingPeril* const peril = MovingPeril_Find(id);
  if (!peril) return false;
  *peril = moving_perils.back();
  moving_perils.pop_back();
  return true;
}

s_GM_AiMovingPeril* c_GM_Level::MovingPeril_Find(u32 id) {
  const auto found = std::ranges::find(moving_perils, id, &s_GM_AiMovingPeril::id);
  return found == moving_perils.end() ? nullptr : &*found;
}

void s_GM_AiMovingPeril::GetTrajectory(c_Vector3* out, u32* count) const {
  if (!IsFinite(start) || !IsFinite(velocity) || !(radius > 0)) *count = 0;
  const float speed = velocity.Length();
  if (*count)
    COM_Tesmor_CountTrajectory(&start, &velocity, path[0], path[1], speed > 0.001f ? radius * 0.5f / speed : 10, count,
                               out, path[2]);
}
