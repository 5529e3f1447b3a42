/*
 * Keeps a balance for each type of ammunition, spent less given, once for each use. Giving changes
 * all three balances, but spending only one, so that a grenade thrown and then blown up is not
 * paid for twice from the same balance. Has books nothing; Spend must follow it.
 */
#include "game/net/trust/rounds.h"

#include <algorithm>

#include "game/characters/player.h"
#include "game/weapons/weapon_system.h"

s_GNT_Cost GNT_GetCost(const c_tweap& weapon, const s_GM_WeapBatch& batch, size_t missiles,
                       const c_GM_player& character) {
  const s_GM_Magazine& magazine = weapon.magazines[batch.magazine < WEAP_MAGAZINES ? batch.magazine : 0];
  const bool endless = !magazine.capacity && !GM_weapons.GetAmmoMax(magazine.ammo, character.gnt_player);
  if (!magazine.ammo || !batch.rounds || !missiles || endless) return {};
  // A round of 8 pellets costs 0.125 for each, so all eight together use up one.
  return {magazine.ammo, static_cast<float>(batch.rounds) / static_cast<float>(missiles)};
}

void c_GNT_Rounds::Give(u32 ammo, float count) {
  static_assert(TYPES == WEAP_AMMO_TYPES);
  if (ammo >= TYPES) return;
  for (auto& use : spent) use[ammo] -= count;
}

void c_GNT_Rounds::GiveMagazines(const c_tweap& weapon) {
  for (const s_GM_Magazine& magazine : weapon.magazines) Give(magazine.ammo, static_cast<float>(magazine.capacity));
}

void c_GNT_Rounds::Refill(const c_GM_player& character) {
  // Adds a whole maximum to what is left: with a maximum of 100 and 30 left, he then has 130.
  for (u32 ammo = 0; ammo < TYPES; ammo++)
    if (GM_weapons.GetAmmoType(ammo)->refill)
      Give(ammo, static_cast<float>(GM_weapons.GetAmmoMax(ammo, character.gnt_player)));
}

float c_GNT_Rounds::GetLeft(u32 ammo, e_Use use, const c_GM_player& character) const {
  return ammo < TYPES ? static_cast<float>(GM_weapons.GetAmmoMax(ammo, character.gnt_player)) - spent[use][ammo] : 0;
}

bool c_GNT_Rounds::Has(const s_GNT_Cost& cost, e_Use use, const c_GM_player& character) const {
  constexpr float ROUNDING = 0.1f;  // of the shares that pellets have in a round
  return !cost.ammo || GetLeft(cost.ammo, use, character) + ROUNDING >= cost.rounds;
}

void c_GNT_Rounds::Spend(const s_GNT_Cost& cost, e_Use use) {
  if (cost.ammo && cost.ammo < TYPES) spent[use][cost.ammo] += cost.rounds;
}

u32 c_GNT_Rounds::Leave(u32 ammo, u32 count, const c_GM_player& character) {
  // What was fired or thrown can't be left lying, so the smaller rest counts: with 5 and 3 left, a
  // count of 4 gives 3, which are then taken from all three balances.
  const float left = std::min(GetLeft(ammo, FIRED, character), GetLeft(ammo, THROWN, character));
  const u32 had = std::min(count, static_cast<u32>(std::max(left, 0.f)));
  Give(ammo, -static_cast<float>(had));
  return had;
}
