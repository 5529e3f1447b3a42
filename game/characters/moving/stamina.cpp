// Strength for running and jumping, and what carrying weapons takes of it.
#include <algorithm>

#include "base/numbers.h"
#include "game/characters/player.h"
#include "game/players/player.h"
#include "game/weapons/weapon.h"

namespace {
// Keeps a store of strength that sprinting, jumps and damage empty and time refills, up to a limit
// that the carried weapons lower. Each tick weighs the load anew, judges the last jump, adds to
// the free jumps, and only then spends or restores strength and cuts it to the limit.
constexpr float EXHAUSTED = -30;
constexpr float MOST_CHARGES = 2.1f, CHARGE_TIME = 6;
constexpr float JUMP_COST = 20, JUMP_HEIGHT = 0.4f;

// Crossing 0 has a price: 0.1 less 0.3 becomes -30, which takes 3 s of standing or 6 s of walking
// to make good.
void Drain(float* stamina, float by) {
  const bool was_left = *stamina >= 0;
  *stamina -= by;
  if (was_left && *stamina < 0) *stamina = EXHAUSTED;
}
}  // namespace

void c_GM_player::UpdateLoad() {
  stamina.load = 0;
  if (pl_flags & PL_WEIGHT_COUNTS)
    for (u32 slot = 0; slot < PL_SLOTS; slot++)
      for (u32 i = 0; i < inventory.count[slot]; i++) stamina.load += inventory.weapons[slot][i]->type->stamina;
  stamina.most = gnt_player ? std::max(gnt_player->info.stamina - stamina.load, 0.0f) : 0;
}

void c_GM_player::TickStamina(float dt) {
  UpdateLoad();
  // A jump counts when it leads up: over an obstacle, onto a step.
  if (stamina.jump_clock > 0) {
    const bool climbed =
        stamina.jump_clock > 0.1f && state_flags & PL_ON_GROUND && pos.z > stamina.jump_height + JUMP_HEIGHT;
    if (climbed) stamina.jumps += 1;
    stamina.jump_clock = climbed || stamina.jump_clock > 0.7f ? 0 : stamina.jump_clock + dt;
  }
  stamina.jumps = std::min(stamina.jumps + dt / CHARGE_TIME, MOST_CHARGES);
  if (gait.sprinting > 0)
    Drain(&stamina.left, dt * (gnt_player ? gnt_player->info.sprint_cost : 1) * 10);
  else
    stamina.left += dt * (gait.moving > 0 ? 5 : 10);
  stamina.left = std::min(stamina.left, stamina.most);
}

void c_GM_pl_stamina::DrainStamina(float damage, float full_health) {
  // Losing 20 of 100 health takes 60% of the most.
  left = std::max(left - Ratio(damage * 3, full_health, 0) * most, EXHAUSTED);
}

bool c_GM_pl_stamina::UseJumpStamina() {
  // From the full 2.1 two jumps are free, leaving 1.1 and then 0.1; the next free one is some 5.4
  // s away.
  if (jumps > 1) {
    jumps -= 1;
  } else if (left > JUMP_COST) {
    left -= JUMP_COST;
  } else {
    return false;
  }
  return true;
}
