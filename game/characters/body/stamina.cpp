// Strength for running and jumping, and what carrying weapons takes of it.
#include <algorithm>

#include "base/numbers.h"
#include "game/characters/player.h"
#include "game/players/player.h"
#include "game/weapons/weapon.h"

namespace {
constexpr float k_exhausted = -30;
constexpr float k_most_charges = 2.1f, k_charge_time = 6;
constexpr float k_jump_cost = 20, k_jump_height = 0.4f;
constexpr u32 k_long_weapons = 2;  // slot of rifles and machine guns

void Drain(float* stamina, float by) {
  const bool was_left = *stamina >= 0;
  *stamina -= by;
  // Whoever runs himself empty falls at once to -30 and needs 6 s of walking, or 3 s of rest, to
  // get back to zero.
  if (was_left && *stamina < 0) *stamina = k_exhausted;
}
}  // namespace

void c_GM_player::UpdateLoad() {
  // Summed anew each time, so picking up or dropping a weapon needs no bookkeeping.
  carriedWeight = 0;
  if (plFlags & PL_WEIGHT_COUNTS)
    for (u32 slot = 0; slot < PL_SLOTS; slot++)
      for (u32 i = 0; i < weapCount[slot]; i++) carriedWeight += weapons[slot][i]->type->stamina;
  staminaMax = gntPlayer ? std::max(gntPlayer->info.stamina - carriedWeight, 0.0f) : 0;
}

void c_GM_player::TickStamina(float dt) {
  UpdateLoad();
  // A jump counts when it leads up: over an obstacle, onto a step.
  if (jumpClock > 0) {
    // A landing at least 0.1 s after the jump and more than 40 cm higher gives a charge back.
    // After 0.7 s the jump no longer counts.
    const bool climbed = jumpClock > 0.1f && stateFlags & PL_ON_GROUND && pos.z > jumpHeight + k_jump_height;
    if (climbed) climbCharges += 1;
    jumpClock = climbed || jumpClock > 0.7f ? 0 : jumpClock + dt;
  }
  climbCharges = std::min(climbCharges + dt / k_charge_time, k_most_charges);
  if (sprintWeight > 0)
    Drain(&stamina, dt * (gntPlayer ? gntPlayer->info.sprint_cost : 1) * 10);
  else
    stamina += dt * (moveWeight > 0 ? 5 : 10);
  stamina = std::min(stamina, staminaMax);
}

void c_GM_player::DrainStamina(float damage) {
  // A hit for 10 of 100 points takes 30 percent of the most there can be.
  stamina = std::max(stamina - Ratio(damage * 3, TotalHP, 0) * staminaMax, k_exhausted);
}

int c_GM_player::UseJumpStamina() {
  // Charges go before strength. From the full 2.1 two jumps are free, leaving 1.1 and then 0.1.
  if (climbCharges > 1) {
    climbCharges -= 1;
  } else if (stamina > k_jump_cost) {
    stamina -= k_jump_cost;
  } else {
    return 0;
  }
  return 1;
}

int c_GM_player::CanCarry(const c_tweap* type) const {
  // staminaMax has already lost the carried weapons, so only the new one is subtracted.
  return !(plFlags & PL_WEIGHT_COUNTS) || type->slot != k_long_weapons || staminaMax - type->stamina > 0;
}
