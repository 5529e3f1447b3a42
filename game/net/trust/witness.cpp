#include "game/net/trust/witness.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <span>
#include <utility>

#include "engine/physics/carrier.h"
#include "engine/physics/level_search.h"
#include "game/characters/damage/impact.h"
#include "game/characters/player.h"
#include "game/level/physics/line_collide.h"
#include "game/net/trust/passage.h"
#include "game/players/player.h"
#include "game/players/snapshot.h"
#include "game/weapons/items.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/moving_parts.h"
#include "game/weapons/vehicles/vehicle.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_system.h"

constexpr float LONGEST_FLIGHT = 4;  // seconds from a blow to what he is thrown against
constexpr float HURRY = 1.2f;        // seconds of his for one of the server's: clocks and measures differ a little
constexpr float ON_THE_WAY = 0.7f;   // seconds that a word of the server may need to him and his answer back

// ---- what is seen ----

void c_GNT_Trail::Tick(float dt, const c_Vector3& place) {
  constexpr float INTERVAL = 0.1f;
  pause -= dt;
  if (pause > 0) return;
  pause = INTERVAL;
  places[next] = place;
  next = (next + 1) % places.size();
}

float c_GNT_Trail::GetDistance(const c_Vector3& point) const {
  float nearest2 = 1e30f;
  for (const c_Vector3& place : places) nearest2 = std::min(nearest2, place.Dist2(point));
  return std::sqrt(nearest2);
}

void c_GNT_Witness::Restart(const c_Vector3& place) {
  std::optional<c_GNT_Rounds> left;
  if (age > 0) left = rounds;
  *this = {};
  rounds_before = left;
  trail.Restart(place);
  told = place;
  floor = place.z;
}

void c_GNT_Witness::OnPut(const c_Vector3& place) {
  put = place;
  put_time = 0;
  at_put = true;
  floor = place.z;
  air_time = 0;
}

void c_GNT_Witness::OnSentThere() {
  constexpr float FAR = 2;  // metres: he may walk as far before he tells anything
  sent_there = put.Dist2(told) > FAR * FAR;
  set_back = ON_THE_WAY;
}

bool c_GNT_Witness::HasHeard(const s_GNT_PlayerSnapshot& now) {
  if (now.mask & GNT_CHG_POSITION && put.Dist2(now.position) <= told.Dist2(now.position)) sent_there = false;
  return !sent_there;
}

void c_GNT_Witness::Tick(float dt, const c_GM_player& character) {
  constexpr float LOOK = 0.1f, SLOWING = 4;  // seconds, m/s2
  trail.Tick(dt, character.pos);
  age += dt;
  put_time += dt;
  blow.age += dt;
  air_time += dt;
  silence += dt;
  settling -= dt;
  set_back -= dt;
  thrown = std::max(thrown - SLOWING * dt, 0.0f);
  out_of_action = character.GetPhase() == e_GM_pl_phase::alive ? 0 : out_of_action + dt;
  for (s_GNT_Budget* const budget : {&walking, &firing, &loading, &healing}) budget->Tick(HURRY * dt);
  arms_time += dt;
  if (arms_time > LOOK) SeeArms(std::exchange(arms_time, 0.0f), character);
}

void c_GNT_Witness::SeeArms(float dt, const c_GM_player& character) {
  u32 now[PL_SLOTS * PL_SLOT_SIZE + 1];
  u32 count = character.inventory.ListWeaponIds(now, PL_SLOTS * PL_SLOT_SIZE);
  const s_GM_veh_seat* const seat = character.link.GetSeat();
  gun.gone += dt;
  if (const c_GM_mwp* const served = seat ? seat->gun : character.link.gun) {
    now[count++] = served->weapon_type;
    gun = {served->weapon_type};
  }
  for (s_Arm& arm : arms) arm.gone += dt;
  for (const u32 weapon : std::span(now, count)) {
    auto known = std::ranges::find(arms, weapon, &s_Arm::weapon);
    if (known == arms.end()) {
      known = arms.insert(known, {weapon});
      if (const c_tweap* const type = GM_weapons.GetTweap(weapon)) rounds.GiveMagazines(*type);
    }
    known->gone = 0;
  }
}

void c_GNT_Witness::OnView(const c_Vector3& direction) {
  views[0] = views[1];
  views[1] = direction;
}

void c_GNT_Witness::OnHeard() {
  constexpr float DEAD = 0.35f, UNTIL_HE_KNOWS = 3;  // seconds
  if (silence > DEAD) settling = UNTIL_HE_KNOWS;
  silence = 0;
}

bool c_GNT_Witness::MayBeSetBack() {
  if (set_back > 0) return false;
  set_back = ON_THE_WAY;
  return true;
}

void c_GNT_Witness::OnPushed(const c_Vector3& push, u32 by) {
  const float speed = push.Length();
  thrown = std::max(thrown, speed);
  if (by && (blow.age > LONGEST_FLIGHT || speed >= blow.speed)) blow = {by, speed};
}

void c_GNT_Witness::OnSetDown(u32 weapon) {
  std::erase_if(arms, [=](const s_Arm& a) { return a.weapon == weapon; });
  if (const c_tweap* const type = GM_weapons.GetTweap(weapon)) rounds.GiveMagazines(*type);
}

bool c_GNT_Witness::HasCarried(u32 weapon, const c_GM_player& character) const {
  return character.inventory.HasWeapon(weapon) ||
         std::ranges::any_of(arms, [=](const s_Arm& arm) { return arm.weapon == weapon && arm.gone <= GNT_LATE; });
}

// ---- where he goes ----

// His own speed plus that of what he stands on. `down`: seconds that he has lain there; after a fall he only slides.
static float GetFastest(const c_GM_player& character, float down) {
  constexpr float ABOARD = 10, BELOW_REACH = 3;         // metres
  constexpr float SLIDING = 0.5f, LONGEST_FALL = 1.5f;  // m/s, seconds
  const float size = character.gnt_player ? character.gnt_player->info.speed : 1;
  float speed = std::max(character.move_props.speed[PL_STAND][PL_SPEED_RUN] * size, 1.0f), carried = 0;
  if (down > GNT_LATE + LONGEST_FALL) speed = SLIDING;
  for (u32 i = 0; const c_GM_vehicle* const vehicle = GM_vehicles.Get(i); i++)
    if (vehicle->root && GM_PartPos(vehicle->root).Dist2(character.pos) < ABOARD * ABOARD)
      carried = std::max(carried, vehicle->GetVelocity().Length());
  const s_sphere below{character.pos, BELOW_REACH};
  return speed + std::max(carried, COL_GetCarrierSpeed(&below));
}

// However fast his clock runs, he takes his time on the server's. Others may push his body here before he hears of it:
// he goes on from there or from where he was. Out of a seat he comes where the server has put him.
bool c_GNT_Witness::CanMove(const s_GNT_PlayerSnapshot& before, const s_GNT_PlayerSnapshot& now,
                            const c_GM_player& character) {
  constexpr float MOST = 2, LONGEST_RIDE = 1;  // seconds
  const c_GNT_Passage left(before), entered(now);
  const c_Vector3 &from = before.position, &to = now.position;
  if (entered.IsSame(left)) {
    told = to;
    at_put = false;
    return true;
  }
  const bool from_put = before.mode == PL_MODE_SEAT ||
                        ((at_put || put_time < GNT_LATE) && put.Dist2(to) <= std::min(from.Dist2(to), told.Dist2(to)));
  c_Vector3 start = from_put ? put : told.Dist2(to) < from.Dist2(to) ? told : from;
  float followed = from_put ? GNT_LOW_HEIGHT : height, ride = 0;
  const float speed = GetFastest(character, out_of_action) + thrown;
  if (left.Exists() && !from_put) {
    const c_Vector3 end = left.GetNearestEnd(to);
    ride = std::min(GNT_GetEffort(start, end) / speed, LONGEST_RIDE);
    start = end;
    followed = GNT_LOW_HEIGHT;
  }
  const float way = GNT_FindWayByFoot(start, entered.Exists() ? entered.GetNearestEnd(start) : to, &followed);
  if (left.Exists() || entered.Exists() || from_put) {
    floor = to.z;
    air_time = 0;
  }
  if (way < 0 || !IsHeld(now, character) || !walking.Take(way / speed + ride, MOST)) return false;
  height = followed;
  if (from_put) put_time = GNT_LATE;
  told = to;
  at_put = false;
  return true;
}

// The height of what is below his feet, at most a jump away. Water holds as well.
static bool FindFloor(const c_Vector3& feet, const c_GM_player& character, float* height) {
  constexpr float KNEE = 0.5f, RADIUS = 0.3f, BELOW = 1.2f;
  const c_Vector3 from = feet + c_Vector3(0, 0, KNEE), way(0, 0, -KNEE - BELOW);
  s_SweepHit hit;
  SweepLevel({from, RADIUS}, RADIUS, way, &hit);  // no wall beside him
  if (hit.t < 1) {
    *height = std::min(from.z + way.z * hit.t - RADIUS, feet.z);
    return true;
  }
  s_COM_COL_info_col hits[4];
  s_GAM_COL_LineCollide line;
  line.flags = COLF_PHYSICS | COLF_PHYSICS_SYNC | COLF_PLAYERS | COLF_REMOTE_HUMANS;
  line.start = &from;
  line.segment = &way;
  line.ignore = &character;
  line.results = hits;
  line.capacity = std::size(hits);
  if (!(character.state_flags & PL_SWIMMING) && !GAM_COL_GetLineCollide(&line)) return false;
  *height = feet.z;
  return true;
}

bool c_GNT_Witness::IsHeld(const s_GNT_PlayerSnapshot& now, const c_GM_player& character) {
  constexpr float LONGEST_JUMP = 2, LATE = 1, DROP = 4, DROP_LYING = 0.4f;  // metres, seconds, m/s2
  constexpr float OFTEN = 0.5f;                                             // seconds; to look below him takes time
  if (air_time < OFTEN && now.position.z <= floor + LONGEST_JUMP) return true;
  const c_Vector3 chest = now.position + c_Vector3(0, 0, 1);
  float lift;  // the lift on his machine may be elsewhere
  if (COL_GetMovingFloor(&chest, 2, &lift)) {
    floor = now.position.z;
    air_time = 0;
    return true;
  }
  if (thrown > 0 || FindFloor(now.position, character, &floor)) {
    air_time = 0;
    return true;
  }
  const float falling = std::max(air_time - LATE, 0.0f);
  return now.position.z <= floor + LONGEST_JUMP - (now.mode == PL_MODE_PRONE ? DROP_LYING : DROP) * falling * falling;
}

bool c_GNT_Witness::HasWayTo(const c_Vector3& place) const {
  float followed = height, from_put = GNT_LOW_HEIGHT;
  return GNT_FindWayByFoot(told, place, &followed) >= 0 ||
         ((at_put || put_time < GNT_LATE) && GNT_FindWayByFoot(put, place, &from_put) >= 0);
}

// ---- what he does to others ----

static bool Flies(const s_GM_ShotEvent& shot) {
  const s_GM_MissileType* const missile = GM_weapons.GetMissileType(shot.missile);
  return missile && missile->speed != 0;
}
static size_t CountFlying(const s_GM_WeapBatch& batch) { return size_t(std::ranges::count_if(batch.shots, Flies)); }

// Only thrown weapons go off by a client's word: their script knows where they have landed.
bool c_GNT_Witness::CanBlast(u32 weapon, const c_GM_player& thrower) {
  const c_tweap* const type = HasCarried(weapon, thrower) ? GM_weapons.GetTweap(weapon) : nullptr;
  return type && Use(*type, c_GNT_Rounds::BLOWN_UP, thrower);
}

bool c_GNT_Witness::Use(const c_tweap& thrown, c_GNT_Rounds::e_Use use, const c_GM_player& character) {
  for (const s_GM_WeapBatch& batch : thrown.batches) {
    const s_GNT_Cost cost = GNT_GetCost(thrown, batch, CountFlying(batch), character);
    if (CountFlying(batch) && Has(cost, use, character)) {
      Spend(cost, use, character);
      return true;
    }
  }
  return false;
}

// The arm's script may send it upwards a little faster.
static bool Throws(const c_tweap& type, float speed) {
  constexpr float UPWARDS = 5;  // m/s
  return std::ranges::any_of(type.batches, [=](const s_GM_WeapBatch& batch) {
    return std::ranges::any_of(batch.shots, [=](const s_GM_ShotEvent& shot) {
      return Flies(shot) && speed <= GM_weapons.GetMissileType(shot.missile)->speed + UPWARDS;
    });
  });
}

bool c_GNT_Witness::Throw(float speed, const c_GM_player& character) {
  return std::ranges::any_of(arms, [&](const s_Arm& arm) {
    const c_tweap* const type = arm.gone <= GNT_LATE ? GM_weapons.GetTweap(arm.weapon) : nullptr;
    return type && Throws(*type, speed) && Use(*type, c_GNT_Rounds::THROWN, character);
  });
}

// What has a script of its own and gives nothing is thrown. All else falls, and holds no more rounds than he had.
bool c_GNT_Witness::CanLeave(const s_GM_itemcreate& item, const c_GM_player& character) {
  constexpr float FASTEST_FALL = 10;  // m/s
  const s_GM_itemtype& type = *GM_items.GetType(item.type);
  const c_tweap* const weapon = type.weapon ? GM_weapons.GetTweap(type.weapon) : nullptr;
  const float speed = item.velocity.Length();
  if (type.model_file.empty()) return false;
  if (!weapon && !type.ammo && !type.script_file.empty()) return Throw(speed, character);
  if (speed > FASTEST_FALL) return false;
  if (!weapon && !type.ammo) return true;
  const auto leave = [&](u32 ammo, u32 count) { return !ammo || rounds.Leave(ammo, count, character) == count; };
  if (type.ammo && !leave(type.ammo, type.ammo_count)) return false;
  s_GM_item_state state;
  if (!weapon || item.data.size() < sizeof state) return true;
  memcpy(&state, item.data.data(), sizeof state);
  for (u32 i = 0; i < WEAP_MAGAZINES; i++)
    if (!leave(weapon->magazines[i].ammo, state.rounds[i])) return false;
  return true;
}

// ---- his ammunition ----

bool c_GNT_Witness::HasBefore(const s_GNT_Cost& cost, c_GNT_Rounds::e_Use use, const c_GM_player& character) const {
  constexpr float LONGEST_FUSE = 10;  // seconds
  return rounds_before && age < (use == c_GNT_Rounds::BLOWN_UP ? LONGEST_FUSE : GNT_LATE) &&
         rounds_before->Has(cost, use, character);
}

bool c_GNT_Witness::Has(const s_GNT_Cost& cost, c_GNT_Rounds::e_Use use, const c_GM_player& character) const {
  return HasBefore(cost, use, character) || rounds.Has(cost, use, character);
}

void c_GNT_Witness::Spend(const s_GNT_Cost& cost, c_GNT_Rounds::e_Use use, const c_GM_player& character) {
  (HasBefore(cost, use, character) ? *rounds_before : rounds).Spend(cost, use);
}

// What the blow does by itself counts, and that he may have run towards what he struck.
bool c_GNT_Witness::CanBlame(u32 player, float damage, const c_GM_player& victim) const {
  constexpr float RUNNING = 6;  // m/s
  const auto harm = [&](float speed) { return GM_GetImpactDamage({speed, 0, 0}) * victim.health.Full(); };
  return player && player == blow.by && blow.age < LONGEST_FLIGHT + GNT_LATE && harm(blow.speed) > 0 &&
         damage <= harm(blow.speed + RUNNING);
}

bool c_GNT_Witness::CanHeal() {
  constexpr float SECONDS = 1.5f;  // that both are busy with it
  return CanAct() && healing.Take(SECONDS, SECONDS + GNT_LATE);
}
