// Standing, crouching, lying, and the way from one to the other.
#include <algorithm>

#include "base/numbers.h"
#include "engine/physics/level_faces.h"
#include "game/characters/player.h"
#include "game/characters/record/input.h"
#include "game/core/script/sc_records.h"
#include "game/level/level.h"

namespace {

constexpr float PRONE_RATE = 5;  // per second

// A short press keeps the stance, holding the key is for as long as it is held - or undoes what the press had kept.
u32 GetWantedStance(c_GM_player* player, s_GM_pl_input* input) {
  // A reference: the changes below outlast this tick.
  u32& kept = player->stanceWanted;
  if (input->crouchToggle) kept = kept == PL_CROUCH ? PL_STAND : PL_CROUCH;
  if (input->proneToggle) kept = kept == PL_PRONE ? PL_STAND : PL_PRONE;
  if (player->stance == PL_PRONE && input->jumpPressed) {
    // The press is used up by getting up, so it cannot also start a jump.
    input->jumpPressed = 0;
    return kept = PL_STAND;
  }
  const u32 held = input->crouchHeld ? PL_CROUCH : input->proneHeld ? PL_PRONE : PL_STAND;
  // Relies on standing being 0.
  if (!held) return kept;
  // Holding the key of the kept stance stands up for as long as it is held. Any other held key
  // ends what was kept.
  if (kept == held) return PL_STAND;
  kept = PL_STAND;
  return held;
}

}  // namespace

int c_GM_player::CanStandAt(const c_Vector3& at, float heading, u32 in_stance, u32 flags) {
  const bool keeps_body = flags & PL_STAND_KEEP_BODY;
  if (in_stance >= PL_PRONE) {
    // Lying is tested by making the body itself. A mere test removes it again unless the character
    // lay there before, while PL_STAND_KEEP_BODY leaves it for the move that follows.
    const bool lay_before = crawlBody != nullptr;
    CreateCrawlBody(at, heading, !keeps_body);
    const int fits = crawlBody != nullptr;
    if (!keeps_body && !lay_before) ReleaseCrawlBody(1);
    return fits;
  }
  u32 mask = COL_MASK_STATIC;
  if (flags & PL_STAND_CHARACTERS) mask |= COL_MASK_CHARACTERS;
  if (flags & PL_STAND_BODIES) mask |= COL_MASK_BODIES;
  LoadColSpheres(in_stance);
  COL_OBJ_SetPos(&colObj, &at);
  const int fits = COL_OBJ_NoCollideStatic(&colObj, flags & PL_STAND_ANY_GROUP ? 0 : in_stance + 1, mask, colData);
  // The test borrowed the character's own collision object, which needs the spheres of his real
  // stance back.
  LoadColSpheres(stance);
  return fits;
}

void c_GM_player::DoTick_StanceInput(float dt, s_GM_pl_input* input) {
  ChangeStance(dt, GetWantedStance(this, input), 0);
}

void c_GM_player::ChangeStance(float dt, u32 wanted, int forced) {
  const s_SC_PC_Control* const switches = GM_level.GetPcControl();
  // A script that locks the stance also halts a change under way, but only for the human at this
  // machine.
  if (IsLocalHuman() && switches && !switches->allowed[1]) return;
  if (stanceChange) {
    // The low half holds the stance it leaves, the high half the one it goes to.
    const u32 from = stanceChange & 0xFFFF, to = stanceChange >> 16;
    if (wanted == from && from != PL_PRONE && to != PL_PRONE) {
      stanceChange = to | from << 16;
      const float length = _PhaseChangeGetTime(stanceChange);
      // Turning back keeps the posture: 0.1 s into a change of 0.4 s, the way back starts at 0.3
      // and has 0.1 left.
      stanceTime = length * (1 - Ratio(stanceTime, stanceLen, 1));
      stanceLen = length;
    }
    stanceTime += dt;
    if (stanceTime >= stanceLen) stance = stanceChange >> 16, stanceChange = 0;
  } else if (wanted != stance && (forced || CanStandAt(pos, yaw, wanted, PL_STAND_KEEP_BODY | PL_STAND_CHARACTERS))) {
    stanceChange = stance | wanted << 16;
    stanceLen = _PhaseChangeGetTime(stanceChange);
    stanceTime = dt;
    // The test above may have made a body for lying, and no other stance may keep one.
    if (wanted != PL_PRONE) ReleaseCrawlBody(0);
    // Whoever ducks keeps his height until he is down.
    if (wanted == PL_PRONE || wanted < stance) stance = wanted;
  }
  const float target = stance == PL_PRONE ? 1 : 0;
  // A full change of the blend takes 0.2 s, and the clamp stops it from overshooting.
  proneBlend += std::clamp(target - proneBlend, -PRONE_RATE * dt, PRONE_RATE * dt);
}

void c_GM_player::LimitLean() {
  if (viewLean == 0) return;
  const float lean = viewLean, side = lean < 0 ? -1 : 1;
  s_sphere eye{{}, 0.2f};
  c_Vector3 leaned;
  // GetWorldViewPos reads viewLean, so it is set to none and then to a full lean just to get both
  // eye positions. The last line puts a valid lean back.
  viewLean = 0, GetWorldViewPos(&eye.center);
  viewLean = side, GetWorldViewPos(&leaned);
  const c_Vector3 way = leaned - eye.center;
  float free;
  const int hit = COL_MoveSphere(&eye, &way, &free, nullptr);
  // The free part of a full lean is the limit: a lean of -0.7 with 0.4 free becomes -0.4.
  viewLean = hit ? side * std::min(std::fabs(lean), std::max(free, 0.0f)) : lean;
}
