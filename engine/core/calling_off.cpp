#include "engine/core/calling_off.h"

#include <utility>

#include "base/clock.h"

static std::function<bool(bool)> wants_stop;
static u64 asked_at;
static bool called_off;
static int leavable;  // pieces of work, one in the other

void COM_OnLongWork(std::function<bool(bool)> ask) {
  wants_stop = std::move(ask);
  called_off = false;
}

bool COM_IsCalledOff() {
  constexpr u64 PAUSE = clk::SECOND / 20;
  if (called_off || !wants_stop || clk::Real() - asked_at < PAUSE) return called_off;
  called_off = wants_stop(leavable > 0);
  asked_at = clk::Real();
  return called_off;
}

c_COM_Leavable::c_COM_Leavable() { leavable++; }
c_COM_Leavable::~c_COM_Leavable() {
  if (--leavable) return;
  called_off = false;  // who has only left goes on elsewhere
  asked_at = 0;
}
