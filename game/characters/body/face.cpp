#include "game/characters/body/face.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/random.h"
#include "engine/skeleton/faces.h"
#include "game/characters/player.h"

namespace {
constexpr float LOOK_SPEED = 4, IDLE_SPEED = 0.4f;  // of the eyes' texture, per second
constexpr float FORCED_LID = 0.1f;
}  // namespace

void s_GM_pl_face::Init(c_GM_player* player) {
  *this = {};
  owner = player && player->skel ? player : nullptr;
  if (!owner) return;
  eyes.Init(owner);
  holdTime = 0.5f;
  COM_XICHT_SetXicht(owner->skel->xic, GAM_PL_ExpressionName(PL_FACE_NORMAL), 0, 0.1f);
  COM_MSHDEF_SetEyeTexShift(owner->skel, nullptr);
  COM_XICHT_SetEyes(owner->skel->xic, 0, 0);
}

void s_GM_pl_face::SetExpression(u32 expression, float hold, float blend) {
  if (!owner) return;
  holdTime = hold;
  COM_XICHT_SetXicht(owner->skel->xic, GAM_PL_ExpressionName(expression), 0, blend);
}

void s_GM_pl_face::DoTick(float dt) {
  if (!owner) return;
  const e_GM_pl_phase phase = owner->GetPhase();
  if (phase != e_GM_pl_phase::dead) {
    blink.Tick(dt);
    eyes.DoTick(dt);
  }
  if (phase == e_GM_pl_phase::alive && owner->aimWeight > 0.99f) {
    SetExpression(PL_FACE_AIM, 0.1f, 0.1f);
    aggressiveTime = 0;
  }
  if (aggressiveTime > 0) {
    if (aggressiveTime > 0.25f) SetExpression(PL_FACE_AGGRESSIVE, 0.3f, 0.05f);
    aggressiveTime = std::max(aggressiveTime - dt, 0.0f);
  }
  if (!(holdTime > 0)) return;
  holdTime -= dt;
  if (holdTime <= 0) SetExpression(PL_FACE_NORMAL, 0, 0.1f);
}

void s_GM_pl_face::UpdateEyelids() {
  if (!owner) return;
  COM_MSHDEF_SetEyeTexShift(owner->skel, eyes.shift);
  // Looking down lowers the lids.
  float open = eyes.shift[1] > 0 ? 1 : 1 - Ratio(std::fabs(eyes.shift[1]), eyes.upper[1], 0) * 0.3f;
  open = std::min(open, blink.lid);
  if (owner->stateFlags & PL_EYES_CLOSED) open = FORCED_LID;
  COM_XICHT_SetEyes(owner->skel->xic, 1 - open, 1 - open);
}

void s_GM_pl_eyes::DoTick(float dt) {
  nextSearch -= dt;
  if (lookTime > 0) {
    lookTime -= dt;
    if (lookAt && !COM_MSHDEF_GetEyeWorldPos(lookAt->skel, &lookPos)) {
      lookTime = 0;
      return;
    }
    float wanted[2];
    if (COM_MSHDEF_GetEyeTexShift(owner->skel, &lookPos, wanted)) MoveTowards(dt, wanted, LOOK_SPEED);
  } else if (targetTime > 0) {
    targetTime -= dt;
    MoveTowards(dt, target, IDLE_SPEED);
  } else if (crt_rand() & 1 && nextSearch <= 0) {
    SeekEyeContact();
  } else {
    PickRandomTarget();
  }
}
