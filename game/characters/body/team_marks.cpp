// The marks in the world that show where a team command or a call for support points.
#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "engine/render/scene_draw.h"
#include "engine/scene/node.h"
#include "engine/scene/node_geometry.h"
#include "engine/scene/search.h"
#include "game/characters/anim/manm.h"
#include "game/characters/body/radio_call.h"
#include "game/characters/body/team_commands.h"
#include "game/net/rules/rules.h"
#include "game/scene/level/level.h"

namespace {
constexpr u32 k_hidden_kinds = 0xCFFADC;

// The first track stands for the whole. An empty animation has length 0 and so ends at once.
float GetLength(const c_MANM_Animation& animation) { return animation.GetCount() ? animation.GetLength(0) : 0; }

void Pose(s_NOD* model, c_MANM_Animation* animation, float time) {
  for (u32 track = 0; track < animation->GetCount(); track++) {
    s_NOD* part = BES_GetNod(model, animation->GetTrackName(track));
    c_Matrix place;
    float fov;
    // Parts that the model lacks are skipped.
    if (part && part->pos && animation->SetMatrixAtTime(track, time, &place, &fov, MANM_MATRIX_ALL))
      BES_POS_FillMoveFromMatrix(part->pos, &place);
  }
}
// It faces the camera.
void DrawMark(s_NOD* model, c_MANM_Animation* animation, float time, const c_Vector3& place) {
  if (!model || !model->pos) return;
  if (animation) Pose(model, animation, time);
  const c_Vector3 to_camera = REN_Get_REN_camera()->pos - place;
  model->pos->SetPos(place);
  // Only the yaw follows the camera, so the mark stays upright when seen from above.
  model->pos->SetRot(0, 0, std::atan2(to_camera.x, to_camera.y));
  BES_UpdateSecList(model);
  BES_RenderNOD(model, k_hidden_kinds);
}

}  // namespace

float c_GM_player_pc_teamcmd::GetTurnFactor() const {
  // After 0.3 s of holding, the factor falls within a third of a second from 1 to 0.6. Halfway, at
  // about 0.47 s, it is 0.8.
  return holdTime <= 0.3f ? 1 : 1 - std::min((holdTime - 0.3f) * 3, 1.0f) * 0.4f;
}

void c_GM_player_pc_teamcmd::AdvanceGesture(float dt) {
  markerTime += dt;
  if (markerKind) {
    // A given command plays its animation once and then clears the marker, which lets the pointing
    // mark show again from its start.
    const c_MANM_Animation* given = GM_level.icon_anims[markerKind == 1 ? 1 : 3];
    if (!given || markerTime >= GetLength(*given)) markerKind = 0, markerTime = 0;
  } else if (targetKind == TEAMTARGET_PLACE || targetKind == TEAMTARGET_ENEMY) {
    const c_MANM_Animation* pointing = GM_level.icon_anims[targetKind == TEAMTARGET_PLACE ? 0 : 2];
    // Pointing has no end, so its time runs in a circle. Without an animation it stays at 0.
    markerTime = pointing ? Wrap(markerTime, GetLength(*pointing)) : 0;
  }
}

void c_GM_player_pc_teamcmd::RenderGesture() {
  // A command just given hides the mark of what is pointed at now.
  const u32 kind = markerKind ? markerKind : targetKind;
  if (kind == TEAMTARGET_NONE) return;
  const u32 attack = kind == TEAMTARGET_ENEMY;
  // The animations lie in pairs, place then enemy, each with pointing before given: pointing at an
  // enemy is 2, a place given is 1. AdvanceGesture picks by the same layout, and the two must
  // agree.
  c_MANM_Animation* const animation = GM_level.icon_anims[attack * 2 + (markerKind != 0)];
  // An unreachable place shows the model without moving it, in whatever pose it was last left.
  DrawMark(GM_level.icon_nodes[attack], kind == TEAMTARGET_UNREACHABLE ? nullptr : animation, markerTime,
           markerKind == 1 ? movePoint : hitPoint);
}

void s_GM_pl_radiocall::RenderMark() const {
  const c_GM_MP_Airstrike& support = GM_MP_main.airstrike;
  // Mode 0 shows nothing, so the animations are counted from mode 1.
  if (iconMode && targetValid) DrawMark(support.hud_model, support.hud_animation[iconMode - 1], iconTime, target);
}
