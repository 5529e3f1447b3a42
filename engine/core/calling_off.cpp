#include "engine/core/calling_off.h"

#include <utility>

#include "base/clock.h"

static std::function<bool(e_COM_WayOut)> wants_stop;
static u64 asked_at;
static bool called_off;
static int leavable;  // pieces of work, one in the other
static e_COM_WayOut way_out, first_way_out;

void COM_OnLongWork(std::function<bool(e_COM_WayOut)> ask) {
  wants_stop = std::move(ask);
  called_off = false;
}

bool COM_IsCalledOff() {
  constexpr u64 PAUSE = clk::SECOND / 20;
  if (called_off || !wants_stop || clk::Real() - asked_at < PAUSE) return called_off;
  called_off = wants_stop(way_out);
  asked_at = clk::Real();
  return called_off;
}

c_COM_Leavable::c_COM_Leavable(e_COM_WayOut way) {
  if (leavable++) return;
  way_out = first_way_out = way;
  asked_at = 0;
}
c_COM_Leavable::~c_COM_Leavable() {
  if (--leavable) return;
  // Pressed too late, or once more, it is not meant for what comes next; where it leaves nothing, it is.
  if (wants_stop && first_way_out == COM_BY_ESCAPE) wants_stop(COM_BY_ESCAPE);
  way_out = COM_STAYS;
  called_off = false;  // who has only left goes on elsewhere
}
void COM_StayFromNowOn() { way_out = COM_STAYS; }
