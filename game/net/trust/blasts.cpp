/*
 * Learns from the server's explosions how strong the blast of a weapon may be. OnBlast merges them
 * into one entry for the weapon, which IsUsual then holds another blast against; without an entry,
 * fixed limits apply.
 */
#include "game/net/trust/blasts.h"

#include <algorithm>

constexpr float s_GM_explosion::*POWERS[] = {&s_GM_explosion::radius, &s_GM_explosion::damage, &s_GM_explosion::impulse,
                                             &s_GM_explosion::budget};

void c_GNT_Blasts::OnBlast(const s_GM_explosion& explosion) {
  const auto known = std::ranges::find(strongest, explosion.weapon, &s_GM_explosion::weapon);
  if (known == strongest.end()) return strongest.push_back(explosion);
  // Each power keeps its own maximum, so the entry may exceed every single blast: radius 5 with
  // damage 100, then radius 3 with damage 200, leaves 5 and 200.
  known->flags |= explosion.flags;
  for (float s_GM_explosion::*const power : POWERS) (*known).*power = std::max((*known).*power, explosion.*power);
}

// A weapon that has not gone off here yet may do no more than what a hand throws.
bool c_GNT_Blasts::IsUsual(const s_GM_explosion& explosion) const {
  constexpr float PACKED = 1.05f;
  constexpr u32 HARMLESS = EXPL_NO_IMPULSES | EXPL_NO_SCORCH;
  s_GM_explosion most;
  most.radius = 10;
  most.damage = 250;
  most.impulse = 1000;
  most.budget = 10;
  const auto known = std::ranges::find(strongest, explosion.weapon, &s_GM_explosion::weapon);
  if (known != strongest.end()) most = *known;
  // One flag beyond the recorded ones refuses the blast, however weak it is.
  return !(explosion.flags & ~(most.flags | HARMLESS)) &&
         std::ranges::all_of(POWERS,
                             [&](float s_GM_explosion::*power) { return explosion.*power <= most.*power * PACKED; });
}
