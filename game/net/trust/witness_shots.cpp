// Whether a shot can have gone as the client that fired it tells: his weapon, where he stood and looked, the way to
// those he has hit, and where they were.
#include <algorithm>
#include <cmath>
#include <iterator>
#include <span>

#include "game/characters/player.h"
#include "game/level/physics/line_collide.h"
#include "game/net/core/network_game.h"
#include "game/net/trust/way_of_shot.h"
#include "game/net/trust/witness.h"
#include "game/players/who_plays.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/moving_parts.h"
#include "game/weapons/vehicles/seat.h"
#include "game/weapons/vehicles/vehicle.h"
#include "game/weapons/weapon_system.h"

namespace {

constexpr float SAME = 1.05f;  // numbers travel packed

// ---- the weapon ----

struct s_Rhythm {
  // A pause of 1e9 means that the type does not fire the missile; FindRounds and CanHit test for
  // the same number.
  float pause = 1e9f, loading = 0;  // seconds for each missile
};

// Keeps the shortest pause over several calls. A batch at rate 10 with two shots of the missile
// gives 1 / (10 * 2) = 0.05 seconds; one without the missile changes nothing.
void Compare(const c_tweap& type, const s_GM_WeapBatch& batch, u32 missile, s_Rhythm* fastest) {
  const float count = float(std::ranges::count(batch.shots, missile, &s_GM_ShotEvent::missile));
  const float pause = count > 0 ? 1 / (batch.GetRate() * count) : fastest->pause;
  if (pause >= fastest->pause) return;
  *fastest = {pause};
  const s_GM_Magazine& magazine = type.magazines[batch.magazine < WEAP_MAGAZINES ? batch.magazine : 0];
  // The reload is shared out among the missiles of a magazine: 3 seconds, 30 rounds, and one round
  // and one missile a batch make 0.1 seconds each. Without a capacity loading stays 0.
  if (magazine.capacity) fastest->loading = magazine.reload_time * batch.rounds / (float(magazine.capacity) * count);
}

s_Rhythm GetRhythm(const c_tweap& type, u32 missile) {
  s_Rhythm fastest;
  for (const s_GM_WeapBatch& batch : type.batches) Compare(type, batch, missile, &fastest);
  if (type.bayonet) Compare(type, type.bayonet->thrust, missile, &fastest);
  if (type.butt_hit) Compare(type, *type.butt_hit, missile, &fastest);
  return fastest;
}

const s_GM_WeapBatch* FindBatch(const c_tweap& type, u32 missile) {  // null: only a thrust or a stroke has it
  for (const s_GM_WeapBatch& batch : type.batches)
    if (std::ranges::count(batch.shots, missile, &s_GM_ShotEvent::missile)) return &batch;
  return nullptr;
}

// ---- the way ----

constexpr float MARGIN = 0.3f;  // metres

// How much of the way such a missile gets, as far as what stands still is concerned.
float GetFreePart(const c_Vector3& from, const c_Vector3& way, const s_GM_MissileType& missile) {
  s_COM_COL_info_col hits[32];
  s_GAM_COL_LineCollide line;
  line.flags = COLF_GEOMETRY;
  line.start = &from;
  line.segment = &way;
  line.missile_group = missile.group;
  line.budget = missile.piercing + missile.piercing_range;
  line.results = hits;
  line.capacity = std::size(hits);
  // The last result alone decides. If the missile passes it, or nothing was met, the whole way is
  // free; otherwise its factor is the part that the missile gets.
  if (!GAM_COL_GetLineCollide(&line) || hits[line.count - 1].passes) return 1;
  return std::min(hits[line.count - 1].factor, 1.0f);
}

bool IsFree(const c_Vector3& from, const c_Vector3& to, const s_GM_MissileType& missile) {
  const c_Vector3 way = to - from;
  const float length = way.Length();
  // The last 0.3 metres are left out, so that what stands at the end does not block its own way:
  // 10 metres are tested over 9.7. The first test also keeps zero out of the division.
  return length <= MARGIN || GetFreePart(from, way * ((length - MARGIN) / length), missile) == 1;
}

// Where a shot changes its way there is something that it glances off.
bool TurnsThere(const c_Vector3& at, const c_Vector3& before, const c_Vector3& after) {
  constexpr float STRAIGHT = 0.999f, SHARPEST = 0.3f;  // cosines
  // Both have to be unit vectors for this to be a cosine. Above 0.999, about 2.6 degrees, the way
  // is straight; from about 73 degrees on no surface can explain the turn.
  const float turn = before.Dot(after);
  if (turn > STRAIGHT) return true;
  const c_Vector3 from = at - before * MARGIN, way = before * (2 * MARGIN);
  s_COM_COL_info_col hits[8];
  s_GAM_COL_LineCollide line;
  line.flags = COLF_GEOMETRY | COLF_WATER | COLF_PHYSICS | COLF_PHYSICS_SYNC;
  line.start = &from;
  line.segment = &way;
  line.results = hits;
  line.capacity = std::size(hits);
  return turn > SHARPEST && GAM_COL_GetLineCollide(&line);
}

c_Vector3 GetAimAboard(const s_GM_pl_link& link) {
  if (link.gun) return link.gun->GetAimDir();
  c_Vector3 eye, ahead, up;
  if (const s_GM_veh_seat* const seat = link.GetSeat(); seat && seat->gun)
    ahead = seat->gun->GetAimDir();
  else if (seat)
    seat->GetCameraVectors(link.owner, &eye, &ahead, &up, false, 0, 0);
  return ahead;
}

// Where the gunner looks over his gun, or the passenger out of the window.
c_Vector3 GetEyeAboard(const s_GM_pl_link& link) {
  c_Vector3 eye, ahead, up;
  const s_GM_veh_seat* const seat = link.GetSeat();
  const c_GM_mwp* const gun = seat ? seat->gun : link.gun;
  if (gun) return GM_PartPos(gun->camera_nod ? gun->camera_nod : gun->nod);
  if (seat) seat->GetCameraVectors(link.owner, &eye, &ahead, &up, false, 0, 0);
  return eye;
}

c_Vector3 GetFirstWay(const s_GM_shot& shot) {
  for (const s_GM_ShotItem& item : shot.items)
    if (item.tag == SHOT_POINT || item.tag == SHOT_END) return item.to.point - shot.head.start;
  return {};
}

bool IsHit(const s_GM_ShotItem& item) { return item.tag == SHOT_HIT || item.tag == SHOT_LAST_HIT; }
bool Matters(const s_GM_ShotItem& item) { return IsHit(item) || item.tag == SHOT_OBJECT; }

}  // namespace

// Follows each way from the point before it. At the first one that is blocked, or that turns with
// nothing to glance off, the item becomes the end of the shot and those after it are dropped.
void GNT_EndAtWalls(s_GM_shot* shot) {
  const s_GM_MissileType& missile = *GM_weapons.GetMissileType(shot->head.missile);
  if (std::ranges::any_of(shot->items, [](const s_GM_ShotItem& item) { return item.tag == SHOT_OBJECT; })) return;
  c_Vector3 at = shot->head.start, direction;
  for (s_GM_ShotItem& item : shot->items) {
    if (item.tag == SHOT_ENERGY || item.tag == SHOT_CLOSED) continue;
    c_Vector3 way = (IsHit(item) ? item.hit.point : item.to.point) - at;
    const float length = way.Length();
    way.Normalize();
    // The direction stays zero until a way longer than 0.3 metres has been followed, so the first
    // such way is no turn.
    const bool turns = length > MARGIN && direction.Length2() > 0 && !TurnsThere(at, direction, way);
    // Ways to a hit count as free here; CanHit tests those against the walls. For others, 20
    // metres with a free part of 0.5 leave 10, and the shot ends there.
    const float free = IsHit(item) ? length : turns ? 0 : length * GetFreePart(at, way * length, missile);
    if (free < length - MARGIN || turns) {
      item.tag = SHOT_END;
      item.to.point = at + way * free;
      while (&shot->items.back() != &item) shot->items.pop_back();
      return;
    }
    at += way * length;
    if (length > MARGIN) direction = way;
  }
}

// Where several weapons fire it, the one that has most left counts.
bool c_GNT_Witness::FindRounds(u32 missile, const c_GM_player& shooter, s_GNT_Cost* cost) const {
  const auto fires = [=](const c_tweap* type) { return type && GetRhythm(*type, missile).pause < 1e9f; };
  // A mounted gun that he serves or has just left needs no rounds, so the cost stays as the caller
  // passed it.
  if (gun.gone < GNT_LATE && fires(GM_weapons.GetTweap(gun.weapon))) return true;
  // Far below zero, so that a weapon with nothing left still sets the cost and Has can judge it.
  float most = -1e9f;
  for (const s_Arm& arm : arms) {
    const c_tweap* const type = arm.gone <= GNT_LATE ? GM_weapons.GetTweap(arm.weapon) : nullptr;
    if (!fires(type)) continue;
    const s_GM_WeapBatch* const batch = FindBatch(*type, missile);
    // A thrust or stroke has no batch in the list, so its cost is empty and the search ends at
    // once with true.
    const s_GNT_Cost wanted = batch ? GNT_GetCost(*type, *batch, batch->shots.size(), shooter) : s_GNT_Cost{};
    if (!wanted.ammo) {
      *cost = {};
      return true;
    }
    const float left = rounds.GetLeft(wanted.ammo, c_GNT_Rounds::FIRED, shooter);
    if (left > most) {
      most = left;
      *cost = wanted;
    }
  }
  return Has(*cost, c_GNT_Rounds::FIRED, shooter);
}

bool c_GNT_Witness::CanFire(const s_GM_shot& shot, const c_GM_player& shooter) {
  SeeArms(0, shooter);
  s_Rhythm fastest;
  float reloads = 0;  // of all his weapons: they may all be full
  for (const s_Arm& arm : arms) {
    const c_tweap* const type = arm.gone <= GNT_LATE ? GM_weapons.GetTweap(arm.weapon) : nullptr;
    if (!type) continue;
    reloads += type->magazines[0].reload_time + type->magazines[1].reload_time;
    if (const s_Rhythm rhythm = GetRhythm(*type, shot.head.missile); rhythm.pause < fastest.pause) fastest = rhythm;
  }
  s_GNT_Cost cost;
  // The order matters: without rounds neither time budget is asked, and rounds are spent only
  // after all three agree. With reload times of 3 and 2 seconds, loading gets 1.5 + 5 = 6.5 as its
  // second number.
  if (!FindRounds(shot.head.missile, shooter, &cost) || !firing.Take(fastest.pause, GNT_LATE) ||
      !loading.Take(fastest.pause + fastest.loading, GNT_LATE + reloads))
    return false;
  Spend(cost, c_GNT_Rounds::FIRED, shooter);
  return true;
}

// He may have turned between the last two views that he told. Guns and vehicles turn here as well.
bool c_GNT_Witness::IsAimed(const c_Vector3& way, const c_GM_player& shooter) const {
  constexpr float ROOM = 0.4f, ROOM_ABOARD = 1;  // radians
  const auto angle = [](const c_Vector3& a, const c_Vector3& b) { return std::acos(std::clamp(a.Dot(b), -1.f, 1.f)); };
  if (shooter.link.type != PL_LINK_NONE) return angle(GetAimAboard(shooter.link), way) <= ROOM_ABOARD;
  // A way between the two views adds up to the angle between them; one outside adds twice what it
  // lies beyond. With views 1 radian apart, a way 0.4 past the last gives 1.4 + 0.4 = 1.8, just
  // allowed.
  return angle(views[0], way) + angle(way, views[1]) <= angle(views[0], views[1]) + 2 * ROOM;
}

// Follows the told ways up to the last hit or object, adding up distance and using up energy, and
// refuses at the first thing that does not fit. Rate and rounds are left to CanFire.
bool c_GNT_Witness::CanHit(const s_GM_shot& shot, const c_GM_player& shooter, const c_Vector3& eye) const {
  constexpr float REACH = 3, REACH_ABOARD = 5, BESIDE = 3, BESIDE_ABOARD = 8;  // metres
  // The search runs backwards. base() points one past the item found, so it ends the span below,
  // and it equals begin() when nothing was found.
  const auto last = std::find_if(std::make_reverse_iterator(shot.items.end()),
                                 std::make_reverse_iterator(shot.items.begin()), Matters);
  const bool on_foot = shooter.link.type == PL_LINK_NONE;
  const s_GM_MissileType& missile = *GM_weapons.GetMissileType(shot.head.missile);
  const c_Vector3 from = on_foot ? eye : GetEyeAboard(shooter.link);
  const float speed = shooter.link.GetSeat() ? shooter.link.vehicle->GetVelocity().Length() : 0;
  // Aboard, the start may be farther off by what the vehicle drives in 1.5 seconds: at 20 m/s, 5 +
  // 30 = 35 metres.
  if (shot.head.start.Dist(from) > (on_foot ? REACH : REACH_ABOARD + speed * GNT_LATE)) return false;
  if (last.base() == shot.items.begin()) {  // it has met nobody, but what else it meets is for the server to find out
    const c_Vector3 way = GetFirstWay(shot);
    return !on_foot || way.Length() <= MARGIN || IsAimed(way * (1 / way.Length()), shooter);
  }
  if (speed < 1 && !IsFree(from, shot.head.start, missile)) return false;  // one that drives has gone on
  c_Vector3 at = shot.head.start, direction;
  float distance = 0, energy = missile.piercing + missile.piercing_range;
  if (last->tag == SHOT_OBJECT && shot.items.begin()->tag != SHOT_ENERGY)
    return false;  // the server has to go on with it
  for (const s_GM_ShotItem& item : std::span(shot.items.begin(), last.base())) {
    if (item.tag == SHOT_ENERGY) {
      if (item.energy > energy * SAME || item.range > missile.range * SAME) return false;
      continue;
    }
    const c_Vector3& to = IsHit(item) ? item.hit.point : item.to.point;
    c_Vector3 way = to - at;
    const float length = way.Length();
    way.Normalize();
    if (length > MARGIN) {
      // The first way longer than 0.3 metres has to fit his view; each later one has to go
      // straight on or glance off something.
      if (!(direction.Length2() > 0 ? TurnsThere(at, direction, way) : IsAimed(way, shooter))) return false;
      if (!IsFree(at, to, missile)) return false;
      direction = way;
    }
    at = to;
    distance += length;
    if (distance > missile.range * SAME + MARGIN) return false;
    if (!IsHit(item)) continue;

    const s_GM_ShotHit& hit = item.hit;
    const c_tweap* const weapon = HasCarried(hit.weapon, shooter) ? GM_weapons.GetTweap(hit.weapon) : nullptr;
    if (!weapon || GetRhythm(*weapon, hit.missile).pause >= 1e9f || hit.missile != shot.head.missile) return false;
    // Damage is taken 0.3 metres nearer, to allow for rounded points. Written as negations, both
    // tests also refuse a value that is not a number.
    if (!(hit.damage <= missile.GetDamage(distance - MARGIN, 1) * SAME) || !(energy > 0)) return false;
    // Each body uses up some energy: if it were 10 and the cost 4, hits would pass at 10, 6 and 2,
    // and a fourth be refused at -2.
    energy -= GAM_COL_PLAYER_COST;
    const s_GNT_SrvPlayer* const victim = GNT_main.server->FindSrvPlayer(hit.victim);
    const c_GM_player* const body = GNT_players->FindGMPlayer(hit.victim);
    if (!victim || !body) continue;  // the victim has just left
    if (!victim->witness.IsNear(hit.point, body->link.type == PL_LINK_NONE ? BESIDE : BESIDE_ABOARD)) return false;
  }
  return true;
}
