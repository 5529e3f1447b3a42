/*
 * Runs a character's face in two stages: ticks advance blinking, gaze and the time left for an
 * expression, and drawing then hands the eye shift and lid opening to the skeleton. Init has to
 * come first, since it accepts an owner only with a skeleton and the face does nothing without
 * one. The eyes serve a requested look first, then an idle target, and choose anew when both have
 * run out. Lip movements bypass this state and go straight to the skeleton.
 */
#include "game/characters/body/face.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "base/numbers.h"
#include "base/random.h"
#include "engine/skeleton/faces.h"
#include "game/characters/player.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"

namespace {
constexpr float LOOK_SPEED = 4, IDLE_SPEED = 0.4f;  // of the eyes' texture, per second
constexpr float FORCED_LID = 0.1f;
}  // namespace

// The names follow the order of e_GM_pl_expression and are what the skeleton's face is asked for,
// so their spelling matters. An unknown number gives "normal".
const char* GAM_PL_ExpressionName(u32 expression) {
  static constexpr const char* NAMES[] = {"normal", "happy",     "unhappy", "death",
                                          "aim",    "aggresive", "pain",    "surprise"};
  return NAMES[expression < std::size(NAMES) ? expression : u32{PL_FACE_NORMAL}];
}

// A null point keeps the previous one; with a character given, DoTick replaces the point by that
// character's eyes.
void s_GM_pl_face::SetLookRequest(c_GM_player* at, const c_Vector3* point, float seconds, u32 looking) {
  if (!owner) return;
  eyes.look_at = at;
  if (point) eyes.look_pos = *point;
  eyes.look_time = seconds;
  eyes.looking = looking;
}

void s_GM_pl_face::Init(c_GM_player* player) {
  *this = {};
  owner = player && player->model.skel ? player : nullptr;
  if (!owner) return;
  eyes.Init(owner);
  hold_time = 0.5f;
  COM_XICHT_SetXicht(owner->model.skel->xic, GAM_PL_ExpressionName(PL_FACE_NORMAL), 0.1f);
  COM_MSHDEF_SetEyeTexShift(owner->model.skel, nullptr);
  COM_XICHT_SetEyes(owner->model.skel->xic, 0, 0);
}

// With a hold of 0 the expression stays until another is set, because DoTick counts down only
// positive times.
void s_GM_pl_face::SetExpression(u32 expression, float hold, float blend) {
  if (!owner) return;
  hold_time = hold;
  COM_XICHT_SetXicht(owner->model.skel->xic, GAM_PL_ExpressionName(expression), blend);
}

bool s_GM_pl_face::SetExpression(const char* expression, float hold, float blend) {
  if (!owner) return true;
  hold_time = hold;
  return COM_XICHT_SetXicht(owner->model.skel->xic, expression, blend);
}

void s_GM_pl_face::DoTick(float dt) {
  if (!owner) return;
  const e_GM_pl_phase phase = owner->GetPhase();
  if (phase != e_GM_pl_phase::dead) {
    blink.Tick(dt);
    eyes.DoTick(dt);
  }
  // Renewed each tick with a short hold, so the aiming face fades about 0.1 s after the weapon is
  // lowered.
  if (phase == e_GM_pl_phase::alive && owner->aim.weight > 0.99f) {
    SetExpression(PL_FACE_AIM, 0.1f, 0.1f);
    aggressive_time = 0;
  }
  if (aggressive_time > 0) {
    // Renewal stops in the last 0.25 s; the hold of 0.3 s then outlasts aggressive_time slightly.
    if (aggressive_time > 0.25f) SetExpression(PL_FACE_AGGRESSIVE, 0.3f, 0.05f);
    aggressive_time = std::max(aggressive_time - dt, 0.0f);
  }
  if (!(hold_time > 0)) return;
  hold_time -= dt;
  if (hold_time <= 0) SetExpression(PL_FACE_NORMAL, 0, 0.1f);
}

void s_GM_pl_face::UpdateEyelids() {
  if (!owner) return;
  COM_MSHDEF_SetEyeTexShift(owner->model.skel, eyes.shift);
  // Looking down lowers the lids.
  float open = eyes.shift[1] > 0 ? 1 : 1 - Ratio(std::fabs(eyes.shift[1]), eyes.upper[1], 0) * 0.3f;
  // The more closed of gaze and blink wins: eyes halfway down allow 0.85, a blink may go to 0.
  // PL_EYES_CLOSED overrides both.
  open = std::min(open, blink.lid);
  if (owner->state_flags & PL_EYES_CLOSED) open = FORCED_LID;
  COM_XICHT_SetEyes(owner->model.skel->xic, 1 - open, 1 - open);
}

// --- lids and eyes ---

void s_GM_pl_blink::Tick(float dt) {
  enum : u32 { OPEN, CLOSING, CLOSED, OPENING };
  constexpr float SECONDS[] = {4, 0.08f, 0.04f, 0.09f};
  time -= dt;
  // At most one state passes per tick, so a long frame can't skip the blink. Time starts at 0, so
  // the first tick begins closing the lids.
  if (time <= 0) {
    state = (state + 1) % std::size(SECONDS);
    time = SECONDS[state] + (state == OPEN ? GAM_FRandSym(1) : 0);
  }
  const float left = time / SECONDS[state];
  lid = state == OPEN ? 1 : state == CLOSING ? left : state == CLOSED ? 0 : 1 - left;
}

void s_GM_pl_eyes::Init(c_GM_player* player) {
  *this = {};
  owner = player;
  COM_MSHDEF_GetEyeTexShiftRanges(lower, upper);
  for (u32 i = 0; i < 2; i++) shift[i] = (lower[i] + upper[i]) / 2;
}

void s_GM_pl_eyes::MoveTowards(float dt, const float to[2], float speed) {
  const float distance = std::hypot(to[0] - shift[0], to[1] - shift[1]);
  if (distance < 0.001f) return;
  // The share is capped at 1 so the eyes land on the target: 0.02 s at speed 4 covers 0.08, a
  // fifth of a distance of 0.4.
  const float share = std::min(dt * speed / distance, 1.0f);
  for (u32 i = 0; i < 2; i++) shift[i] += (to[i] - shift[i]) * share;
}

void s_GM_pl_eyes::PickRandomTarget() {
  for (u32 i = 0; i < 2; i++) target[i] = lower[i] + (0.5f + GAM_FRandSym(0.2f)) * (upper[i] - lower[i]);
  target_time = 2.4f + GAM_FRandSym(0.5f);
}

// The eyes meet his only where the player could notice it.
void s_GM_pl_eyes::SeekEyeContact() {
  // Set before the search, so a failed one also has to wait 8 seconds.
  next_search = 8;
  const c_GNT_player* const own = GNT_players->GetLocalNetPlayer();
  if (!own || !own->character) return;
  s_sphere around{{}, 6};
  c_Vector3 watcher;
  owner->GetBodyPos(&around.center);
  own->character->GetBodyPos(&watcher);
  if (watcher.Dist2(around.center) > 8 * 8) return;
  c_GM_player* near[8];
  const u32 count = GNT_players->GetPlayersInSphere(near, std::size(near), GNT_F_IN_PLAY, &around);
  for (c_GM_player* other : std::span(near, count)) {
    c_Vector3 at;
    float wanted[2];
    if (other == owner || !other->model.skel || !COM_MSHDEF_GetEyeWorldPos(other->model.skel, &at) ||
        !COM_MSHDEF_GetEyeTexShift(owner->model.skel, &at, wanted))
      continue;
    // Only the middle half of the range counts: from -1 to 1, the wanted shift must lie between
    // -0.5 and 0.5.
    const auto is_easy = [&](u32 i) {
      const float margin = (upper[i] - lower[i]) / 4;
      return wanted[i] > lower[i] + margin && wanted[i] < upper[i] - margin;
    };
    if (!is_easy(0) || !is_easy(1)) continue;
    // Takes the first suitable character in the list, not the nearest.
    look_at = other;
    looking = 1;
    look_time = 3 + GAM_FRandSym(0.4f);
    return;
  }
}

void s_GM_pl_eyes::DoTick(float dt) {
  next_search -= dt;
  if (look_time > 0) {
    look_time -= dt;
    // Follows the other's eyes afresh each tick, so look_at must stay valid while look_time runs.
    // If they can't be located, the look ends.
    if (look_at && !COM_MSHDEF_GetEyeWorldPos(look_at->model.skel, &look_pos)) {
      look_time = 0;
      return;
    }
    float wanted[2];
    if (COM_MSHDEF_GetEyeTexShift(owner->model.skel, &look_pos, wanted)) MoveTowards(dt, wanted, LOOK_SPEED);
  } else if (target_time > 0) {
    target_time -= dt;
    MoveTowards(dt, target, IDLE_SPEED);
  } else if (crt_rand() & 1 && next_search <= 0) {
    SeekEyeContact();
  } else {
    PickRandomTarget();
  }
}

// --- lips ---

void s_GM_pl_model::LoadFaceXtl(int number) const {
  if (skel) ISKE_LoadXTL(skel, number);
}

void s_GM_pl_model::LoadFaceXtl(const char* file) const {
  if (skel) ISKE_LoadXTL(skel, file);
}

void s_GM_pl_model::ResetFaceXtl() const { LoadFaceXtl(-1); }
