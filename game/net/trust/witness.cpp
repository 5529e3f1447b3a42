#include "game/net/trust/witness.h"

#include <cmath>
#include <span>
#include <utility>

#include "game/characters/player.h"
#include "game/players/player.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/moving_parts.h"
#include "game/weapons/vehicles/vehicle.h"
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
  *this = {};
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
  if (const c_GM_mwp* const gun = seat ? seat->gun : character.link.gun) now[count++] = gun->weapon_type;
  for (s_Arm& arm : arms) arm.gone += dt;
  for (const u32 weapon : std::span(now, count)) {
    const auto known = std::ranges::find(arms, weapon, &s_Arm::weapon);
    (known != arms.end() ? *known : arms.emplace_back(weapon)).gone = 0;
  }
}

void c_GNT_Witness::OnView(const c_Vector3& direction) { views[0] = views[1], views[1] = direction; }
void c_GNT_Witness::OnPushed(const c_Vector3& push) { thrown = std::max(thrown, push.Length()); }

int c_GNT_Witness::HasCarried(u32 weapon, const c_GM_player& character) const {
  return character.HasWeapon(weapon) ||
         std::ranges::any_of(arms, [=](const s_Arm& arm) { return arm.weapon == weapon && arm.gone <= GNT_LATE; });
}

// ---- where he goes ----

// By his own feet, or by what he stands on.
static float GetFastest(const c_GM_player& character) {
  constexpr float aboard = 10;  // metres
  const float size = character.gntPlayer ? character.gntPlayer->info.speed : 1;
  float speed = std::max(character.moveProps.speed[PL_STAND][PL_SPEED_RUN] * size, 1.0f), carried = 0;
  for (u32 i = 0; const c_GM_vehicle* const vehicle = GM_vehicles.Get(i); i++)
    if (vehicle->root && GM_PartPos(vehicle->root).Dist2(character.pos) < aboard * aboard)
      carried = std::max(carried, vehicle->GetVelocity().Length());
  return speed + carried;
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

// Only what is thrown goes off by a client's word: its script knows where it has landed.
int c_GNT_Witness::CanBlast(const s_GM_explosion& explosion, const c_GM_player& thrower) const {
  constexpr float widest = 30, strongest = 1000, on_the_way = 10;  // metres, points, metres that he has run meanwhile
  const c_tweap* const type = HasCarried(explosion.weapon, thrower) ? GM_weapons.GetTweap(explosion.weapon) : nullptr;
  if (!type || explosion.radius > widest || explosion.damage > strongest) return 0;
  for (const s_GM_WeapBatch& batch : type->batches)
    for (const s_GM_ShotEvent& shot : batch.shots)
      if (const s_GM_MissileType* const missile = GM_weapons.GetMissileType(shot.missile))
        if (missile->speed != 0 && IsNear(explosion.center, missile->range + on_the_way)) return 1;
  return 0;
}

int c_GNT_Witness::CanHeal() {
  constexpr float seconds = 1.5f;  // that both are busy with it
  return CanAct() && healing.Take(seconds, seconds + GNT_LATE);
}
