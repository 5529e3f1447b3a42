/*
 * Gathers everything a line meets into the caller's results array, then plays a missile along it.
 * The level comes first because it can shorten `cut`, the fraction of the segment that still
 * counts, and water and characters are searched with that limit. Order then sorts the hits of all
 * sources together, spends the missile's budget on them and drops those it doesn't reach. If the
 * last hit makes it ricochet, Reflect works out the new direction.
 */
#include "game/level/physics/line_collide.h"

#include <algorithm>
#include <cmath>

#include "base/random.h"
#include "engine/core/messages.h"
#include "engine/physics/bodies.h"
#include "engine/physics/water.h"
#include "engine/skeleton/hit_volumes.h"
#include "game/characters/player.h"
#include "game/players/who_plays.h"

namespace {

constexpr u32 FIRST_GROUP = 1;
constexpr u32 PLAYERS_NEAR = 512;
constexpr float PLAYER_REACH2 = 25;

struct s_Query {
  s_GAM_COL_LineCollide& q;
  u32 group = FIRST_GROUP;
  float cut = 1;

  explicit s_Query(s_GAM_COL_LineCollide& query) : q(query) {
    if (q.missile_group >= 0 && q.missile_group < static_cast<i32>(COLMAT_GROUPS))
      group = static_cast<u32>(q.missile_group);
  }

  void Mark(u32 from, e_GAM_COL_HitKind kind) {
    for (u32 i = from; i < q.count; i++) q.results[i].kind = kind;
  }

  void AddLevel() {
    // Faces may fill half the list and spheres a quarter, so that later sources find room. With a
    // capacity of 64 that is 32 and 16; water then gets at most half of the rest, 8 if both were
    // full.
    q.count = COL_GetMissileCollisions(q.start, q.segment, q.results, q.capacity / 2, &cut, group);
    Mark(0, GAM_COL_HIT_GEOMETRY);
    const u32 first = q.count;
    float sphere_cut = 1;
    q.count += COL_GetMissileSphCollisions(q.start, q.segment, q.results + first, q.capacity / 4, &sphere_cut, group);
    Mark(first, GAM_COL_HIT_SPHERE);
    if (q.count > first) cut = std::min(cut, sphere_cut);
  }

  void AddWater() {
    const u32 first = q.count;
    q.count += WAT_GetMissileCollisions(q.start, q.segment, q.results + first, (q.capacity - first) / 2, &cut, group);
    Mark(first, GAM_COL_HIT_WATER);
  }

  bool AddPlayers();  // false: the list is full
  void AddObjects();
  bool Ricochets(s_COM_COL_info_col* hit, const c_Vector3& direction) const;
  void Order();
  void Reflect();
};

bool s_Query::AddPlayers() {
  const c_Vector3 segment = *q.segment * cut;
  c_GM_player* near[PLAYERS_NEAR];
  const u32 filter = GNT_F_IN_PLAY | GNT_F_COMA | (q.flags & COLF_REMOTE_HUMANS ? u32{GNT_F_DEAD} : 0);
  const u32 n = GNT_players->GetPlayersNearLine(near, PLAYERS_NEAR, filter, q.start, &segment, PLAYER_REACH2);
  for (u32 i = 0; i < n; i++) {
    c_GM_player* player = near[i];
    if (player == q.ignore) continue;
    s_ISKE_LineQuery line;
    line.start = q.start;
    line.seg = &segment;
    line.tolerance = q.player_tolerance;
    if (!player->LineCollide(&line)) continue;
    // One part of the body takes the damage: the one that weighs most.
    u32 chosen = 0;
    float heaviest = 0;
    for (u32 k = 0; k < line.count && line.count > 1; k++) {
      const u32 part = static_cast<u32>(line.hit[k].part);
      const float weight = part < PL_PARTS ? player->health.GetPartFactor(part) : 0;
      if (line.hit[k].t < 1 && weight > heaviest) {
        chosen = k;
        heaviest = weight;
      }
    }
    for (u32 k = 0; k < line.count; k++) {
      if (!(line.hit[k].t < 1)) continue;
      if (q.count >= q.capacity) {
        COM_message("GAM_COL_GetLineCollide() failed 001");
        return false;
      }
      s_COM_COL_info_col& result = q.results[q.count++] = {};
      result.kind = GAM_COL_HIT_PLAYER;
      // The characters were tested against the shortened segment, so t is scaled back to the whole
      // one: t = 0.5 with a cut of 0.6 is stored as 0.3.
      result.factor = line.hit[k].t * cut;
      result.player = player;
      result.part = k == 0 ? line.hit[chosen].part : -1;  // where it enters: it may get no further
      result.passes = true;
      result.cost = -GAM_COL_PLAYER_COST;
    }
  }
  return true;
}

void s_Query::AddObjects() {
  u32 mode = 0;
  if (q.flags & COLF_PHYSICS) mode |= FIRE_OTHERS;
  if (q.flags & COLF_PHYSICS_SYNC) mode |= FIRE_SYNC;
  if (q.flags & COLF_PHYSICS_SHAPE) mode |= FIRE_SHAPE;
  COM_Tesmor_Fire(q.start, q.segment, static_cast<const s_NOD*>(q.ignore), nullptr, mode);
  const u32 shots = COM_Tesmor_GetNumShots();
  for (u32 i = 0; i < shots && q.count < q.capacity; i++) {
    s_COM_COL_info_col result;
    if (!COM_Tesmor_GetShot(i, &result.normal, &result.factor, &result.groups, &result.nod)) continue;
    result.kind = GAM_COL_HIT_PHYSICS;
    result.passes = true;
    // A cost of 0 is not negative, so Order lets such an object stop the missile.
    result.cost = result.groups ? result.groups[group].cost : 0;
    q.results[q.count++] = result;
  }
}

bool s_Query::Ricochets(s_COM_COL_info_col* hit, const c_Vector3& direction) const {
  const s_COM_ColMat_MissileGroup* groups = hit->kind == GAM_COL_HIT_PHYSICS ? hit->groups
                                            : hit->face && hit->face->mat    ? hit->face->mat->group
                                                                             : nullptr;
  if (q.missile_group < 0 || !groups || groups[group].ric_chance < crt_rand() % 100) return false;
  // Only shallow hits qualify: the cosine is 1 for a head-on hit and nears 0 for a grazing one.
  return (-direction).Dot(hit->normal) < groups[group].ric_cos;
}

// Puts the hits in order along the line, until the missile's strength is used up.
void s_Query::Order() {
  const float length = q.segment->Length();
  const c_Vector3 direction = length > 0 ? *q.segment * (1 / length) : c_Vector3();
  u32 done = 0;
  while (done < q.count && !q.ricochet && q.budget > 0) {
    i64 nearest = -1;
    for (u32 i = done; i < q.count; i++)
      if (q.results[i].factor <= (nearest < 0 ? cut : q.results[nearest].factor)) nearest = i;
    if (nearest < 0) break;
    std::swap(q.results[done], q.results[nearest]);
    s_COM_COL_info_col& hit = q.results[done++];
    hit.budget = q.budget;
    // The sign of a cost tells whether the missile gets through, its size how much strength that
    // takes. From a budget of 10, a first character at -6 leaves 4 and is passed; a second leaves
    // -2 and ends the loop.
    q.budget -= std::fabs(hit.cost);
    hit.passes = q.budget > 0 && hit.cost < 0;
    if (!(q.budget > 0) || hit.cost < 0 || hit.kind == GAM_COL_HIT_PLAYER || hit.kind == GAM_COL_HIT_SPHERE) continue;
    if (Ricochets(&hit, direction)) {
      // Pulls the hit back by 0.01 units, so that it lies just before the surface. On a segment of
      // length 10, a factor of 0.5 becomes 0.499.
      hit.factor = std::max(hit.factor - 0.01f / length, 0.0f);
      q.ricochet = 1;
    } else {
      q.budget = -1;
    }
  }
  q.count = done;
}

void s_Query::Reflect() {
  // Order ends its loop as soon as it sets the ricochet, so the surface concerned is the last hit
  // kept.
  const s_COM_COL_info_col& hit = q.results[q.count - 1];
  const s_COM_ColMat_MissileGroup& surface =
      hit.kind == GAM_COL_HIT_PHYSICS ? hit.groups[group] : hit.face->mat->group[group];
  c_Vector3 d = *q.segment;
  d.Normalize();
  d = d - hit.normal * (2 * hit.normal.Dot(d));
  if (surface.ric_spread > 0.03f) {
    for (int i = 0; i < 3; i++) d[i] += GAM_FRandSym(surface.ric_spread);
    d.Normalize();
    // The random spread can turn the direction into the surface; the missile then counts as
    // stopped.
    if (d.Dot(hit.normal) <= 0) {
      q.ricochet = 0;
      q.budget = -1;
    }
  }
  q.ricochet_direction = d;
}

}  // namespace

bool GAM_COL_GetLineCollide(s_GAM_COL_LineCollide* q) {
  q->count = 0;
  q->ricochet = 0;
  if (!(q->budget > 0) || !(q->segment->Length2() > 0)) return false;
  s_Query query(*q);
  if (q->flags & COLF_GEOMETRY) query.AddLevel();
  if (q->flags & COLF_WATER) query.AddWater();
  const bool room = !(q->flags & COLF_PLAYERS) || query.AddPlayers();
  // A list filled up by characters skips the objects, but the hits gathered so far are still put
  // in order.
  if (room && q->flags & (COLF_PHYSICS | COLF_PHYSICS_SYNC)) query.AddObjects();
  query.Order();
  if (q->ricochet && q->budget > 0) query.Reflect();
  return q->count != 0;
}
