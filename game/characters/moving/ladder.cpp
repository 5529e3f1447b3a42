// Getting on ladders, climbing, and getting off at their ends, to the side or by a jump.
#include <algorithm>

#include "base/numbers.h"
#include "engine/scene/ladders.h"
#include "game/ai/agent.h"
#include "game/characters/player.h"
#include "game/characters/record/input.h"
#include "game/weapons/weapon.h"

namespace {

constexpr float LADDER_PITCH_LIMIT = 1.4f, LADDER_HEADING_LIMIT = 2.5f;
constexpr float LOOKS_DOWN = 0.5f;  // only such a look makes the forward key lead down

void StartPhase(c_GM_player* player, u32 phase) {
  player->ladder.phase = phase;
  player->ladder.time = 0;
  player->ladder.SetLadderPhaseDuration(player->anims);
}

void GetOn(c_GM_player* player, c_BES_Ladder* ladder, u32 phase, u32 rung) {
  // Settle ends whatever held him before, a ladder included, so it has to run before the new
  // ladder is stored.
  player->Settle();
  player->ladder.ladder = ladder;
  player->ladder.rung = rung;
  player->ladder.pitch = player->view.pitch;
  // Whoever walks over the edge, forwards or backwards, goes on with the same key: he looks to where that leads down.
  const bool from_above = phase == PL_LADDER_ON_TOP || phase == PL_LADDER_ON_EXIT;
  if (from_above && player->IsLocalHuman()) {
    const bool backwards = std::cos(player->view.yaw - ladder->heading) < 0;
    float& pitch = player->ladder.pitch;
    // The 0.1 puts the pitch clearly on one side of LOOKS_DOWN. At 0.4 or less the backward key
    // leads down, at 0.6 or more the forward key does.
    pitch = backwards ? std::min(pitch, LOOKS_DOWN - 0.1f) : std::max(pitch, LOOKS_DOWN + 0.1f);
  }
  StartPhase(player, phase);
  player->collision.EndCollisions();
}

// +1 up, -1 down.
int GetClimbDirection(const c_GM_player& player, const s_GM_pl_input& input) {
  if (input.forward == input.backward) return 0;
  const int forward = input.forward ? 1 : -1;
  return input.ladder_absolute || player.ladder.pitch < LOOKS_DOWN ? forward : -forward;
}

// Only starts the phase: the rung changes when that phase has run out, in DoTick_Ladder. Without
// room at the end of the ladder no phase starts, and he stays idle on the last rung.
void Climb(c_GM_player* player, int direction) {
  const s_GM_pl_ladder& climb = player->ladder;
  const c_BES_Ladder& ladder = *climb.ladder;
  // He gets off also where others stand.
  const auto has_room = [&](const c_Vector3& at) { return player->CanStandAt(at, 0, PL_STAND, PL_STAND_BODIES); };
  if (direction > 0) {
    if (climb.rung < ladder.top_rung) return StartPhase(player, PL_LADDER_UP);
    if (has_room(ladder.top)) StartPhase(player, ladder.top_exit ? PL_LADDER_OFF_EXIT : PL_LADDER_OFF_TOP);
  } else {
    if (climb.rung > 0) return StartPhase(player, PL_LADDER_DOWN);
    if (has_room(ladder.bottom)) StartPhase(player, PL_LADDER_OFF_BOTTOM);
  }
}

void Idle(c_GM_player* player, u32 rung) {
  player->ladder.rung = rung;
  StartPhase(player, PL_LADDER_IDLE);
}

}  // namespace

void c_GM_player::AttachLadder(c_BES_Ladder* to, bool at_top) {
  if (at_top)
    GetOn(this, to, to->top_exit ? PL_LADDER_ON_EXIT : PL_LADDER_ON_TOP, to->top_rung);
  else
    GetOn(this, to, PL_LADDER_ON_BOTTOM, 0);
}

void c_GM_player::AttachLadderAt(c_BES_Ladder* to, float rung) {
  // Rounds to the nearest rung, 3.6 to 4, and not past the top one. Negative values are caught
  // first because converting them to u32 is undefined.
  GetOn(this, to, PL_LADDER_IDLE, rung < 0 ? 0 : std::min(u32(rung + 0.5f), to->top_rung));
}

void c_GM_player::DoTick_LadderEnter(const s_GM_pl_input& input, const c_Vector3& before) {
  if (ai) return ai->FindLadder();
  const c_weap* const weapon = GetCurWeapon();
  // A human needs free hands for it: nobody gets on while his weapon is being reloaded.
  if (!IsLocalHuman() || (weapon && weapon->reload_left > 0)) return;
  c_Vector3 eye, angles, view;
  GetWorldViewPos(&eye, &angles);
  GetDirFromAngles(angles, &view);
  bool at_top = false;
  float rung = 0;
  c_BES_Ladder* const reached = COM_LADDER_Get(&before, &pos, input.forward ? &view : nullptr, &at_top);
  // Who has come down with the forward key still stands before the ladder, and looks down.
  if (reached && (at_top || angles.x < LOOKS_DOWN))
    AttachLadder(reached, at_top);
  else if (c_BES_Ladder* const jumped_on = COM_LADDER_GetJumpOn(&before, &pos, &view, &rung))
    AttachLadderAt(jumped_on, rung);
}

// Returns whether he is still on the ladder. Without input only the time runs on, and it stops at
// the end of the phase: neither the rung nor the phase changes until a tick with input comes.
bool c_GM_player::DoTick_Ladder(float dt, const s_GM_pl_input* input) {
  if (!ladder.ladder) return false;
  if (input && !ladder.ladder->enabled) {
    // A ladder that has been disabled lets go of him at once: he jumps off if he can, else he is
    // put at its bottom.
    if (!TryLadderExit()) LeaveLadderAt(ladder.ladder->bottom, nullptr);
    return false;
  }
  if (input && input->jump_pressed && TryLadderExit()) return false;

  ladder.time += dt;
  if (ladder.time >= ladder.length) {
    if (!input) {
      ladder.time = ladder.length;
      return true;
    }
    switch (ladder.phase) {
      case PL_LADDER_OFF_BOTTOM:
        LeaveLadderAt(ladder.ladder->bottom, nullptr);
        return false;
      case PL_LADDER_OFF_TOP:
      case PL_LADDER_OFF_EXIT:
        LeaveLadderAt(ladder.ladder->top, nullptr);
        return false;
      case PL_LADDER_IDLE:
        ladder.time = Wrap(ladder.time, ladder.length);
        break;
      case PL_LADDER_UP:
        // The rung counts only when the step is complete. Until then `rung` is the one he left,
        // and TryLadderExit adds the part already climbed.
        Idle(this, ladder.rung + 1);
        break;
      case PL_LADDER_DOWN:
        Idle(this, ladder.rung - 1);
        break;
      // The phases of getting on end here, on the rung that GetOn has set.
      default:
        Idle(this, ladder.rung);
        break;
    }
  }
  if (!input) return true;

  // Asked after the switch, so a held key starts the next step in the same tick in which the last
  // one ended.
  if (ladder.phase == PL_LADDER_IDLE)
    if (const int direction = GetClimbDirection(*this, *input)) Climb(this, direction);
  const float rate = 0.01f * input->look_rate;
  ladder.pitch =
      std::clamp(ladder.pitch + (input->look_down - input->look_up) * rate, -LADDER_PITCH_LIMIT, LADDER_PITCH_LIMIT);
  ladder.heading = std::clamp(ladder.heading + (input->turn_right - input->turn_left) * rate, -LADDER_HEADING_LIMIT,
                              LADDER_HEADING_LIMIT);
  return true;
}

// Looks for a free place off the wall and throws him there. It refuses while the phase is numbered
// below PL_LADDER_IDLE, and changes nothing when it returns false.
bool c_GM_player::TryLadderExit() {
  if (!ladder.ladder || ladder.phase < PL_LADDER_IDLE) return false;
  const c_BES_Ladder& from = *ladder.ladder;
  const float part = Ratio(ladder.time, ladder.length, 0);
  float rung = float(ladder.rung) + 0.9f / LADDER_RUNG;
  if (ladder.phase == PL_LADDER_UP) rung += part;
  if (ladder.phase == PL_LADDER_DOWN) rung -= part;
  const c_Vector3 climber = from.bottom + from.step * rung;
  // Tries 0.45, 0.7, 0.95 and 1.2 out from the ladder and takes the nearest with room, counting
  // characters and bodies as obstacles, unlike the exits in Climb.
  for (float out = 0.45f; out < 1.3f; out += 0.25f) {
    const c_Vector3 at = climber + from.normal * out;
    if (!CanStandAt(at, 0, PL_STAND, PL_STAND_CHARACTERS | PL_STAND_BODIES)) continue;
    c_Vector3 eye, angles, view;
    GetWorldViewPos(&eye, &angles);
    GetDirFromAngles(angles, &view);
    // He jumps where he looks if that is away from the wall, else just off it.
    const c_Vector3 jump = view.Dot(from.normal) > 0.1f ? view * 4 : from.normal;
    LeaveLadderAt(at, &jump);
    return true;
  }
  return false;
}

// Settle takes him off the ladder. The velocity is written after it, so that the jump is what
// remains; null leaves the speed as Settle left it.
void c_GM_player::LeaveLadderAt(const c_Vector3& point, const c_Vector3* velocity) {
  pos = point;
  Settle();
  if (velocity) vel = move_dir = *velocity;
}
