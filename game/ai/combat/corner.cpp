// Standing with the back to a wall, next to its corner, and leaning around it.
#include "game/ai/combat/corner.h"
#include "engine/core/messages.h"
#include "game/ai/agent.h"
#include "game/ai/agent/measures.h"
#include "game/characters/player.h"

namespace {
constexpr float LEAN_REACH = 0.9f;  // of the eye, along the wall
constexpr float FULLY_OUT = 1.34f;  // seconds into the animation of looking out
constexpr u32 OTHER_ARM = 10;       // from a movement to the same one at the other end

// The place must hold a hideout, and that must be a corner: neither pointer is tested here.
const s_GM_HideExtended& CornerOf(const s_GM_pl_ai_cornerref& place) { return *place.hideout->Extended(); }
// The directions of the arms lie in `units` by end: end 0 has its own arm at 2 and the other at 0,
// end 1 at 3 and 1.
const c_Vector3& OwnArm(const s_GM_pl_ai_cornerref& place) { return CornerOf(place).units[2 + place.end]; }
const c_Vector3& OtherArm(const s_GM_pl_ai_cornerref& place) { return CornerOf(place).units[place.end]; }

c_Vector3 DirectionTo(const s_GM_pl_ai_cornerref& place, const c_Vector3& target) {
  return AI_Unit(AI_Flat(target - CornerOf(place).pos));
}
}  // namespace

// Measured flat, from the corner itself: the target must lie at least about 87 degrees away from
// the own arm and within about 75 of the other one.
bool s_GM_pl_ai_hidepose::IsAroundCorner(const c_Vector3& target) const {
  const c_Vector3 direction = DirectionTo(*this, target);
  return direction.Dot(OwnArm(*this)) < 0.05f && direction.Dot(OtherArm(*this)) > 0.25f;
}

// A target straight along the other arm gives 1, one at right angles to it 0, and one at 60
// degrees 1 - 60/90, a third. The clamp keeps rounding from handing acos a value above 1, which
// would give NaN.
float s_GM_pl_ai_hidepose::GetPeekAmount(const c_Vector3& target) const {
  return 1 - std::acos(std::clamp(DirectionTo(*this, target).Dot(OtherArm(*this)), 0.0f, 1.0f)) / (PI / 2);
}

void s_GM_pl_ai_hidepose::StartAfterMove(c_GM_player* player, c_GM_Hideout* reached, float wanted) {
  constexpr float NEAR_ENOUGH = 0.2f;  // metres from the place that it was sent to
  const s_GM_HideExtended* const corner = reached && wanted >= 0 ? reached->Extended() : nullptr;
  if (!corner || !corner->FindNearestEnd(player->pos, &end, &param)) {
    hideout = nullptr;
    return;
  }
  // The difference along the arm is a fraction, so the length turns it into metres: on an arm of 2
  // metres, 0.5 and 0.55 are 0.1 apart, and the wanted place is taken.
  if (std::fabs(param - wanted) * corner->lengths[end] < NEAR_ENOUGH) param = wanted;
  hideout = reached;
  phase = AI_CORNER_REST;
  progress = uncovered_time = 0;
  // The eye is worked out from end and param, but the body is drawn at the player's position, so
  // he is put exactly on that place.
  c_Vector3 place;
  corner->GetEndPos(end, param, &place);
  player->SetPos_FromScript(&place, nullptr, nullptr, true);  // it is no new place that he is to hold
  player->ai->move.Stop(0, "StartAfterMove");
}

float s_GM_pl_ai_hidepose::StartPeek(float hold) {
  if (phase != AI_CORNER_REST) return static_cast<float>(phase) - 1;
  phase = AI_CORNER_LEAN_OUT;
  // Other phases use these two fields in other units, so what they left must not leak into the
  // aim.
  progress = tilt = 0;
  return hold_timer = hold;
}

// While still leaning out this does nothing: the peek follows all the same and lasts until its
// hold timer runs out.
void s_GM_pl_ai_hidepose::EndPeek() {
  if (phase == AI_CORNER_PEEK) {
    phase = AI_CORNER_LEAN_BACK;
    progress = 0;
  }
}

void s_GM_pl_ai_hidepose::CountUncovered(float dt) {
  if (uncovered_time > 0.2f)
    hideout = nullptr;
  else
    uncovered_time += dt;
}

// True when a script or a push has moved the character: its eye, its shots and what others see would stay behind.
static bool WasTakenAway(const c_GM_player& player, const c_GM_Hideout& corner) {
  constexpr float FROM_ARM = 1;
  return player.link.type != PL_LINK_NONE || corner.PointDistance2(player.pos) > AI_Square(FROM_ARM);
}

void s_GM_pl_ai_hidepose::DoTick(const c_GM_player& player, float dt) {
  // This goes first because the phases below, and the eye and the pose, rely on a hideout that
  // still fits the character.
  if (hideout && WasTakenAway(player, *hideout)) hideout = nullptr;
  if (!hideout) return;
  const auto rest_after = [&](float length) {
    if (progress > length) {
      phase = AI_CORNER_REST;
      progress = 0;
    }
  };
  switch (phase) {
    case AI_CORNER_LEAN_OUT:
      if ((progress += 2.5f * dt) > 1) {
        phase = AI_CORNER_PEEK;
        // From here progress is the sideways aim. One half turns the view by 135 degrees, just
        // where the lean out has ended, so the view doesn't jump.
        progress = 0.5f;
      }
      return;
    case AI_CORNER_PEEK:
      if ((hold_timer -= dt) < 0) EndPeek();
      return;
    case AI_CORNER_LEAN_BACK:
      // Multiplying by 5 first keeps this in floats; 5 / 3 alone would be the integer 1. Leaning
      // back takes 0.6 seconds.
      progress += dt * 5 / 3;
      return rest_after(1);
    case AI_CORNER_LOOK_OUT:
      progress += 1.5f * dt;
      // Holds the animation at its farthest point until the seconds in tilt are used up; then
      // progress runs on and the head comes back.
      if (progress > FULLY_OUT && tilt > 0) {
        progress = FULLY_OUT;
        tilt -= dt;
      }
      return rest_after(GAM_ANIM_PlayLength(player.anims.FindAnim(ANIM_CORNER_LOOK - OTHER_ARM)));
    case AI_CORNER_STEP_IN:
    case AI_CORNER_STEP_OUT:
      progress += 2 * dt;
      return rest_after(1);
  }
}

// ---- the eye ----

void s_GM_pl_ai_hidepose::GetWorldViewPos(c_Vector3* eye, c_Vector3* angles) const {
  const s_GM_HideExtended& corner = CornerOf(*this);
  const c_Vector3 resting = -OtherArm(*this);
  corner.GetEndPos(end, param, eye);
  *eye = AI_Raised(*eye, 1.65f) - resting * 0.2f;
  if (angles) *angles = {AI_Pitch(resting), 0, AI_Heading(resting)};
  // `out` runs from 0 at rest to 1 at full reach. The eye moves against the own arm, past the
  // corner, and the sign of the end turns the view to the proper side.
  const auto lean = [&](float out, float off_wall, float down, float turn, float pitch) {
    *eye = AI_Raised(*eye, -down) - OwnArm(*this) * (LEAN_REACH * out) + resting * off_wall;
    if (angles) *angles = {pitch, 0, corner.headings[end] + corner.signs[end] * turn};
  };
  switch (phase) {
    case AI_CORNER_REST:
    case AI_CORNER_STEP_IN:
    case AI_CORNER_STEP_OUT:
      return;
    case AI_CORNER_LEAN_OUT:
    case AI_CORNER_LEAN_BACK: {
      // Leaning back is the same path in reverse: a progress of 0.25 leaves the head three
      // quarters out.
      const float out = phase == AI_CORNER_LEAN_OUT ? progress : 1 - progress;
      return lean(out, 0, 0.5f * out, out * 3 * PI / 4, 0);
    }
    case AI_CORNER_PEEK:
      return lean(1, 0.15f, 0.5f, (progress + 1) * PI / 2, tilt * PI / 2);
    case AI_CORNER_LOOK_OUT: {
      // Rises to 1 at FULLY_OUT and falls again: 0.67 seconds give one half, and from 2.68 on it
      // stays 0.
      const float out = std::max(1 - std::fabs(progress / FULLY_OUT - 1), 0.0f);
      return lean(out, 0.15f, 0.2f, out * PI, 0);
    }
    default:
      COM_message("c_GM_pl_ai::Corner_GetWorldViewPos, unsolved phase: %d", phase);
  }
}

// The head goes out with the eye and takes the chest along; hips and feet stay behind the wall.
u32 s_GM_pl_ai_hidepose::GetCornerPoints(const c_GM_player& player, c_Vector3* out) const {
  if (!hideout) return 0;
  GetWorldViewPos(&out[0], nullptr);
  out[1] = AI_Raised(player.pos, 0.9f);
  out[2] = (out[0] + out[1]) * 0.5f;
  out[3] = AI_Raised(player.pos, 0.2f);
  return 4;
}

// ---- the body ----

bool s_GM_pl_ai_hidepose::GetHidePoseAnim(const c_GM_player& player, s_GM_pl_animstate* out) const {
  // Indexed by the phase, so a new phase needs its entry at the same position. Entry 0 is not
  // reached, as phase 0 is turned away below.
  constexpr u32 BY_PHASE[] = {ANIM_STAND,       ANIM_CORNER_REST, ANIM_CORNER_OUT,      ANIM_CORNER_BACK,
                              ANIM_CORNER_PEEK, ANIM_CORNER_LOOK, ANIM_CORNER_STEP_127, ANIM_CORNER_STEP_126};
  if (!hideout || !phase || phase >= std::size(BY_PHASE)) return false;
  s_GM_pl_animstate state;
  const float at = phase == AI_CORNER_REST ? 0 : progress * (IsPeeking() ? 0.94f : 1);
  const auto add = [&](u32 number, float weight) {
    u32 anim_class = player.anims.GetWeaponAnimClass();
    // The movements of the other end have numbers lower by OTHER_ARM.
    if (end) number -= OTHER_ARM;
    if (!player.anims.HasAnim(&anim_class, number)) return;
    s_GM_pl_animitem& item = state.items[state.count++];
    // Looking out counts progress in seconds, the other phases as a fraction, so the item must say
    // which it carries.
    item.flags = PL_ITEM_POS | PL_ITEM_ROT | (phase == AI_CORNER_LOOK_OUT ? PL_ITEM_TIME : PL_ITEM_POSED);
    item.stream = player.anims.GetAnim(anim_class, number);
    item.ref.kind = PL_ANIM_DATABASE;
    item.ref.a = anim_class;
    item.ref.b = number;
    item.phase = at;
    item.weight = weight;
    item.place_pos = player.pos;
    item.place_rot = {0, 0, CornerOf(*this).headings[end]};
  };
  add(BY_PHASE[phase], 1);
  // With no item at all, `out` stays untouched.
  if (!state.count) return false;
  if (IsPeeking()) {
    // The upward or downward pose is blended over the peek: a tilt of 0.25 gives it a weight of
    // 0.5, and from 0.5 on it has the full 1.
    add(tilt > 0 ? ANIM_CORNER_DOWN : ANIM_CORNER_UP, std::min(2 * std::fabs(tilt), 1.0f));
    state.blend_speed = 10;
  }
  *out = std::move(state);
  return true;
}
