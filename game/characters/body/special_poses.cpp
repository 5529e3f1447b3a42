// How a body looks that climbs a ladder, crosses a barrier or makes an ordered move.
#include <algorithm>

#include "base/numbers.h"
#include "engine/scene/ladders.h"
#include "game/characters/player.h"
#include "game/players/snapshot.h"

namespace {
// The direction to the ladder, where the climber looks.
c_Vector3 GetDirection(const c_BES_Ladder& ladder) { return ladder.normal * -1; }
}  // namespace

// ---- ladders ----

u32 s_GM_pl_ladder::GetLadderAnimId() const {
  // The phase is the index, so this order has to follow the phase numbers. Anything beyond the
  // table gives 0.
  static constexpr u32 NUMBERS[] = {
      ANIM_STAND,         ANIM_LADDER_FROM_GROUND, ANIM_LADDER_TO_GROUND, ANIM_LADDER_FROM_TOP,
      ANIM_LADDER_TO_TOP, ANIM_LADDER_FROM_ROOF,   ANIM_LADDER_TO_ROOF,   ANIM_LADDER,
      ANIM_LADDER_UP,     ANIM_LADDER_DOWN};
  return phase < std::size(NUMBERS) ? NUMBERS[phase] : 0;
}

void s_GM_pl_ladder::SetLadderPhaseDuration(const c_GM_pl_anims& anims) {
  // Asks for the animation of the current phase, so the phase must be set first. Pose and weight
  // both divide by this length.
  length = GAM_ANIM_PlayLength(anims.GetAnim(0, GetLadderAnimId()));
}

void s_GM_pl_ladder::GetLadderPose(c_Vector3* out, c_Vector3* angles) const {
  *out = *angles = {};
  if (!ladder || phase < PL_LADDER_ON_BOTTOM || phase > PL_LADDER_DOWN) return;
  const c_BES_Ladder& at = *ladder;
  const float done = Ratio(time, length, 1);
  float weight = 1;
  // On the ladder the place is counted in rungs from the bottom: rung 4 with steps of 0.3 m lies
  // 1.2 m along it. Getting on or off is played from the end of the ladder instead.
  if (phase >= PL_LADDER_IDLE) {
    *out = at.bottom + at.step * static_cast<float>(rung);
  } else {
    *out = phase <= PL_LADDER_OFF_BOTTOM ? at.bottom : at.top;
    // Odd phases get on, even ones get off. A quarter through, the tilt weighs 0.25 in an odd
    // phase and 0.75 in an even one.
    weight = phase % 2 ? done : 1 - done;
  }
  // The tilt of a slanting ladder comes in with the weight, while the turn towards it holds in
  // full from the first moment.
  const c_Vector3 dir = GetDirection(at);
  *angles = {-weight * std::atan2(dir.z, std::hypot(dir.x, dir.y)), 0, std::atan2(dir.x, dir.y)};
}

float s_GM_pl_ladder::GetLadderWeight() const {
  if (phase != PL_LADDER_ON_BOTTOM && phase != PL_LADDER_ON_TOP && phase != PL_LADDER_ON_EXIT) return 1;
  // Getting on reaches full weight at half time: a quarter through gives 0.5. The upper body gives
  // up following the view at the same pace.
  return std::min(1.0f, 2 * Ratio(time, length, 1));
}

void s_GM_pl_ladder::GetLadderRecord(s_GNT_LadderState* out) const {
  out->ladder = ladder ? static_cast<u32>(ladder->list_index) : 0;
  out->rung = rung;
  out->phase = phase;
  out->pitch = pitch;
  out->yaw = heading;
}

// Starts a state of a single animation at full weight. The flags promise place, turn and time,
// which the caller still has to fill in.
static s_GM_pl_animitem& StartState(s_GM_pl_animstate* out, u32 kind) {
  out->count = 1;
  out->blend_speed = 5;
  s_GM_pl_animitem& item = out->items[0];
  item.flags = PL_ITEM_POS | PL_ITEM_ROT | PL_ITEM_TIME;
  item.ref.kind = kind;
  item.weight = 1;
  return item;
}

void c_GM_pl_anims::FillLadderAnimState(s_GM_pl_animstate* out) const {
  s_GM_pl_animitem& item = StartState(out, PL_ANIM_INDEX);
  // Must be set before the stream, which is looked up by it.
  item.ref.a = owner->ladder.GetLadderAnimId();
  item.stream = GetAnim(0, item.ref.a);
  item.phase = owner->ladder.time;
  owner->ladder.GetLadderPose(&item.place_pos, &item.place_rot);
}

// ---- barriers and ordered moves ----

bool c_GM_pl_anims::FillBarrierAnimState(s_GM_pl_animstate* out) const {
  // On false the state is left as it was, for another source to fill.
  if (!owner->bar_move.active) return false;
  s_GM_pl_animitem& item = StartState(out, PL_ANIM_BARRIER);
  item.ref.a = owner->bar_move.type;
  item.ref.b = owner->bar_move.variant;
  item.stream = owner->bar_move.stream;
  item.phase = owner->bar_move.time;
  item.place_pos = owner->pos;
  item.place_rot = {0, 0, owner->view.yaw};
  return true;
}

void s_GM_pl_specmove::CopyNetWords(s_GNT_SpecialMove* out) const {
  // Seven bits travel: in place of a crouched move, others show the upright one.
  constexpr u32 CROUCHED = 200;
  *out = {start, anim % CROUCHED, heading, time, target, way};
}
