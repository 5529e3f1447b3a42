// How long it takes from one stance to another, and how far a character has come.
#include "base/numbers.h"
#include "engine/core/messages.h"
#include "game/characters/moving/stance.h"

namespace {
// Times a change of stance and tells how far it has come, both by finding the packed pair of from
// and to in one table, where each direction has its own time.
constexpr struct {
  u32 change;
  float seconds;
} CHANGES[] = {
    {PL_CROUCH | PL_STAND << 16, 0.5f}, {PL_PRONE | PL_STAND << 16, 0.9f}, {PL_STAND | PL_CROUCH << 16, 0.2f},
    {PL_PRONE | PL_CROUCH << 16, 0.8f}, {PL_STAND | PL_PRONE << 16, 0.4f}, {PL_CROUCH | PL_PRONE << 16, 0.4f},
};

float FindSeconds(u32 change) {
  for (const auto& known : CHANGES)
    if (known.change == change) return known.seconds;
  return 0;
}
}  // namespace

float s_GM_pl_stance::_PhaseChangeGetTime(u32 change) {
  // A pair that is not in the table gets 0.1 s instead of 0, so the change still has a length.
  if (const float seconds = FindSeconds(change); seconds > 0) return seconds;
  COM_message("c_GM_player::_PhaseChangeGetTime() err");
  return 0.1f;
}

float s_GM_pl_stance::_Get_CurPhaseFloat() const {
  if (!change) return static_cast<float>(now);
  const float done = Ratio(time, length, 1);
  if (FindSeconds(change) == 0) {
    COM_message("c_GM_player::_Get_CurPhaseFloat() err");
    return done;
  }
  const float from = static_cast<float>(change & 0xffff), to = static_cast<float>(change >> 16);
  // Half way from crouching to standing: 1 + (0 - 1) * 0.5 = 0.5.
  return from + (to - from) * done;
}
