#include "engine/core/calling_off.h"

#include <utility>

#include "base/clock.h"

static std::function<bool()> asks;
static u64 asked_at;
static bool called_off;

void COM_CALLOFF_Ask(std::function<bool()> who) {
  asks = std::move(who);
  called_off = false;
}

bool COM_IsCalledOff() {
  constexpr u64 PAUSE = clk::SECOND / 20;
  const u64 now = asks ? clk::Real() : 0;
  if (now - asked_at < PAUSE || !asks) return called_off;
  asked_at = now;
  return called_off = asks();
}
