// Standing, crouching, lying, and the way from one to the other.
#include <algorithm>

#include "base/numbers.h"
#include "engine/physics/level_faces.h"
#include "engine/physics/prone_body.h"
#include "game/characters/player.h"
#include "game/characters/record/input.h"
#include "game/core/script/sc_records.h"
#include "game/level/level.h"

namespace {

constexpr float PRONE_RATE = 5;  // per second
constexpr float PATIENCE = 1;    // seconds

// A short press keeps the stance, holding the key is for as long as it is held - or undoes what the press had kept.
u32 GetWantedStance(c_GM_player* player, s_GM_pl_input* input) {
  u32& kept = player->stance.wanted;
  if (input->crouch_toggle) kept = kept == PL_CROUCH ? PL_STAND : PL_CROUCH;
  if (input->prone_toggle) kept = kept == PL_PRONE ? PL_STAND : PL_PRONE;
  if (player->stance.now == PL_PRONE && input->jump_pressed) {
    input->jump_pressed = false;
    return kept = PL_STAND;
  }
  const u32 held = input->crouch_held ? PL_CROUCH : input->prone_held ? PL_PRONE : PL_STAND;
  if (!held) return kept;
  if (kept == held) return PL_STAND;
  kept = PL_STAND;
  return held;
}

}  // namespace

bool c_GM_player::CanStandAt(const c_Vector3& at, float heading, u32 in_stance, u32 flags) {
  if (in_stance >= PL_PRONE) {
    c_Vector3 up;
    c_SNEAK2* const body = GM_PL_CreateLyingBody(at, heading, collision.shape, &up);
    if (body) COM_SNEAK2_Release(body);
    return body;
  }
  u32 mask = COL_MASK_STATIC;
  if (flags & PL_STAND_CHARACTERS) mask |= COL_MASK_CHARACTERS;
  if (flags & PL_STAND_BODIES) mask |= COL_MASK_BODIES;
  collision.LoadColSpheres(in_stance);
  COL_OBJ_SetPos(&collision.mover, &at);
  const bool fits = COL_OBJ_NoCollideStatic(&collision.mover, in_stance + 1, mask, collision.shape);
  collision.LoadColSpheres(stance.now);
  return fits;
}

void c_GM_player::DoTick_StanceInput(float dt, s_GM_pl_input* input) {
  ChangeStance(dt, GetWantedStance(this, input), false);
}

void c_GM_player::ChangeStance(float dt, u32 wanted, bool forced) {
  const s_SC_PC_Control* const switches = GM_level.GetPcControl();
  if (IsLocalHuman() && switches && !switches->allowed[PC_STANCE] && !stance.change) return;  // else he ends it
  const u32 before = stance.now;
  if (stance.change) {
    const u32 from = stance.change & 0xFFFF, to = stance.change >> 16;
    if (wanted == from && from != PL_PRONE && to != PL_PRONE) {
      stance.change = to | from << 16;
      const float length = stance._PhaseChangeGetTime(stance.change);
      stance.time = length * (1 - Ratio(stance.time, stance.length, 1));
      stance.length = length;
    }
    stance.time += dt;
    if (stance.time >= stance.length) {
      stance.now = stance.change >> 16;
      stance.change = 0;
    }
  } else if (wanted != stance.now &&
             (forced || (wanted == PL_PRONE ? CreateCrawlBody(pos, view.yaw, false)
                                            : CanStandAt(pos, view.yaw, wanted, PL_STAND_CHARACTERS)))) {
    stance.change = stance.now | wanted << 16;
    stance.length = stance._PhaseChangeGetTime(stance.change);
    stance.time = dt;
    if (wanted != PL_PRONE) ReleaseCrawlBody(false);
    // Whoever ducks keeps his height until he is down.
    if (wanted == PL_PRONE || wanted < stance.now) stance.now = wanted;
  }
  // Who finds no room to lie down has soon given it up, or he would drop wherever he comes to later.
  stance.lacks_room = wanted == PL_PRONE && stance.now != PL_PRONE ? stance.lacks_room + dt : 0;
  if (stance.lacks_room > PATIENCE && stance.wanted == PL_PRONE) stance.wanted = stance.now;
  if (stance.now != before) collision.UpdateColObject();  // who stays where he is has no other reason to
  const float target = stance.now == PL_PRONE ? 1 : 0;
  stance.prone_blend += std::clamp(target - stance.prone_blend, -PRONE_RATE * dt, PRONE_RATE * dt);
}

void c_GM_player::LimitLean() {
  if (aim.lean == 0) return;
  const float lean = aim.lean, side = lean < 0 ? -1 : 1;
  s_sphere eye{{}, 0.2f};
  c_Vector3 leaned;
  aim.lean = 0;
  GetWorldViewPos(&eye.center);
  aim.lean = side;
  GetWorldViewPos(&leaned);
  const c_Vector3 way = leaned - eye.center;
  float free;
  const bool hit = COL_MoveSphere(&eye, &way, &free, nullptr);
  aim.lean = hit ? side * std::min(std::fabs(lean), std::max(free, 0.0f)) : lean;
}
