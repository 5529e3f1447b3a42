#include "game/net/trust/witness.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <span>
#include <utility>

#include "engine/physics/carrier.h"
#include "game/characters/player.h"
#include "game/players/player.h"
#include "game/weapons/items.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/moving_parts.h"
#include "game/weapons/vehicles/vehicle.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_system.h"

constexpr float HURRY = 1.2f;  // seconds of his for one of the server's: clocks and measures differ a little

// ---- what is seen ----

void c_GNT_Trail::Tick(float dt, const c_Vector3& place) {
  constexpr float interval = 0.1f;
  pause -= dt;
  if (pause > 0) return;
  pause = interval;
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
}

void c_GNT_Witness::Tick(float dt, const c_GM_player& character) {
  constexpr float look = 0.1f, slowing = 4;  // seconds, m/s2
  trail.Tick(dt, character.pos);
  age += dt, put_time += dt;
  thrown = std::max(thrown - slowing * dt, 0.0f);
  out_of_action = character.GetPhase() == e_GM_pl_phase::alive ? 0 : out_of_action + dt;
  for (s_GNT_Budget* const budget : {&walking, &firing, &loading, &healing}) budget->Tick(HURRY * dt);
  arms_time += dt;
  if (arms_time > look) SeeArms(std::exchange(arms_time, 0.0f), character);
}

void c_GNT_Witness::SeeArms(float dt, const c_GM_player& character) {
  u32 now[PL_SLOTS * PL_SLOT_SIZE + 1];
  u32 count = character.ListWeaponIds(now, PL_SLOTS * PL_SLOT_SIZE);
  const s_GM_veh_seat* const seat = character.link.GetSeat();
  gun.gone += dt;
  if (const c_GM_mwp* const served = seat ? seat->gun : character.link.gun)
    now[count++] = served->weapon_type, gun = {served->weapon_type};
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

void c_GNT_Witness::OnView(const c_Vector3& direction) { views[0] = views[1], views[1] = direction; }
void c_GNT_Witness::OnPushed(const c_Vector3& push) { thrown = std::max(thrown, push.Length()); }

void c_GNT_Witness::OnSetDown(u32 weapon) {
  std::erase_if(arms, [=](const s_Arm& a) { return a.weapon == weapon; });
  if (const c_tweap* const type = GM_weapons.GetTweap(weapon)) rounds.GiveMagazines(*type);
}

int c_GNT_Witness::HasCarried(u32 weapon, const c_GM_player& character) const {
  return character.HasWeapon(weapon) ||
         std::ranges::any_of(arms, [=](const s_Arm& arm) { return arm.weapon == weapon && arm.gone <= GNT_LATE; });
}

// ---- where he goes ----

// By his own feet, or by what he stands on.
static float GetFastest(const c_GM_player& character) {
  constexpr float aboard = 10, below_reach = 3;  // metres
  const float size = character.gntPlayer ? character.gntPlayer->info.speed : 1;
  float speed = std::max(character.moveProps.speed[PL_STAND][PL_SPEED_RUN] * size, 1.0f), carried = 0;
  for (u32 i = 0; const c_GM_vehicle* const vehicle = GM_vehicles.Get(i); i++)
    if (vehicle->root && GM_PartPos(vehicle->root).Dist2(character.pos) < aboard * aboard)
      carried = std::max(carried, vehicle->GetVelocity().Length());
  const s_sphere below{character.pos, below_reach};
  return speed + std::max(carried, COL_GetCarrierSpeed(&below));
}

// However fast his clock runs, he takes his time on the server's. Others may push his body here before he hears of it:
// he goes on from there or from where he was.
int c_GNT_Witness::CanMove(const c_Vector3& from, const c_Vector3& to, int by_foot, const c_GM_player& character) {
  constexpr float most = 2;  // seconds
  const bool from_put = put_time < GNT_LATE && put.Dist2(to) < std::min(from.Dist2(to), told.Dist2(to));
  const c_Vector3& start = from_put ? put : told.Dist2(to) < from.Dist2(to) ? told : from;
  float followed = from_put || !by_foot ? GNT_LOW_HEIGHT : height;
  const float way = by_foot ? GNT_FindWayByFoot(start, to, &followed) : GNT_GetEffort(start, to);
  if (way < 0 || !walking.Take(way / (GetFastest(character) + thrown), most)) return 0;
  height = followed;
  if (from_put) put_time = GNT_LATE;
  told = to;
  return 1;
}

// ---- what he does to others ----

static bool Flies(const s_GM_ShotEvent& shot) {
  const s_GM_MissileType* const missile = GM_weapons.GetMissileType(shot.missile);
  return missile && missile->speed != 0;
}
static size_t CountFlying(const s_GM_WeapBatch& batch) { return size_t(std::ranges::count_if(batch.shots, Flies)); }

// Only what is thrown goes off by a client's word: its script knows where it has landed.
int c_GNT_Witness::CanBlast(const s_GM_explosion& explosion, const c_GM_player& thrower) {
  constexpr float widest = 30, strongest = 1000, on_the_way = 10;  // metres, points, metres that he has run meanwhile
  const c_tweap* const type = HasCarried(explosion.weapon, thrower) ? GM_weapons.GetTweap(explosion.weapon) : nullptr;
  if (!type || explosion.radius > widest || explosion.damage > strongest) return 0;
  for (const s_GM_WeapBatch& batch : type->batches)
    for (const s_GM_ShotEvent& shot : batch.shots) {
      if (!Flies(shot) || !IsNear(explosion.center, GM_weapons.GetMissileType(shot.missile)->range + on_the_way))
        continue;
      const s_GNT_Cost cost = GNT_GetCost(*type, batch, CountFlying(batch), thrower);
      if (!Has(cost, c_GNT_Rounds::BLOWN_UP, thrower)) continue;
      return Spend(cost, c_GNT_Rounds::BLOWN_UP, thrower), 1;
    }
  return 0;
}

int c_GNT_Witness::Throw(const c_GM_player& character) {
  for (const s_Arm& arm : arms) {
    const c_tweap* const type = arm.gone <= GNT_LATE ? GM_weapons.GetTweap(arm.weapon) : nullptr;
    if (!type) continue;
    for (const s_GM_WeapBatch& batch : type->batches) {
      const s_GNT_Cost cost = GNT_GetCost(*type, batch, CountFlying(batch), character);
      if (CountFlying(batch) && Has(cost, c_GNT_Rounds::THROWN, character))
        return Spend(cost, c_GNT_Rounds::THROWN, character), 1;
    }
  }
  return 0;
}

// What has a script of its own and gives nothing is thrown. All else holds no more rounds than he had.
int c_GNT_Witness::CanLeave(const s_GM_itemcreate& item, const c_GM_player& character) {
  const s_GM_itemtype& type = *GM_items.GetType(item.type);
  const c_tweap* const weapon = type.weapon ? GM_weapons.GetTweap(type.weapon) : nullptr;
  if (!weapon && !type.ammo) return type.script_file.empty() || Throw(character);
  const auto leave = [&](u32 ammo, u32 count) { return !ammo || rounds.Leave(ammo, count, character) == count; };
  if (type.ammo && !leave(type.ammo, type.ammo_count)) return 0;
  s_GM_item_state state;
  if (!weapon || item.data.size() < sizeof state) return 1;
  memcpy(&state, item.data.data(), sizeof state);
  for (u32 i = 0; i < WEAP_MAGAZINES; i++)
    if (!leave(weapon->magazines[i].ammo, state.rounds[i])) return 0;
  return 1;
}

// ---- his ammunition ----

int c_GNT_Witness::HasBefore(const s_GNT_Cost& cost, c_GNT_Rounds::e_Use use, const c_GM_player& character) const {
  constexpr float longest_fuse = 10;  // seconds
  return rounds_before && age < (use == c_GNT_Rounds::BLOWN_UP ? longest_fuse : GNT_LATE) &&
         rounds_before->Has(cost, use, character);
}

int c_GNT_Witness::Has(const s_GNT_Cost& cost, c_GNT_Rounds::e_Use use, const c_GM_player& character) const {
  return HasBefore(cost, use, character) || rounds.Has(cost, use, character);
}

void c_GNT_Witness::Spend(const s_GNT_Cost& cost, c_GNT_Rounds::e_Use use, const c_GM_player& character) {
  (HasBefore(cost, use, character) ? *rounds_before : rounds).Spend(cost, use);
}

int c_GNT_Witness::CanHeal() {
  constexpr float seconds = 1.5f;  // that both are busy with it
  return CanAct() && healing.Take(seconds, seconds + GNT_LATE);
}
