// The marks in the world that show where a team command points.
#include <algorithm>

#include "base/numbers.h"
#include "game/characters/anim/manm.h"
#include "game/characters/body/posed_model.h"
#include "game/characters/commands/team_commands.h"
#include "game/level/level.h"

static float GetLength(const c_MANM_Animation& animation) { return animation.GetCount() ? animation.GetLength(0) : 0; }

float c_GM_player_pc_teamcmd::GetTurnFactor() const {
  return holdTime <= 0.3f ? 1 : 1 - std::min((holdTime - 0.3f) * 3, 1.0f) * 0.4f;
}

void c_GM_player_pc_teamcmd::AdvanceGesture(float dt) {
  markerTime += dt;
  if (markerKind) {
    const c_MANM_Animation* given = GM_level.icon_anims[markerKind == 1 ? 1 : 3];
    if (!given || markerTime >= GetLength(*given)) markerKind = 0, markerTime = 0;
  } else if (targetKind == TEAMTARGET_PLACE || targetKind == TEAMTARGET_ENEMY) {
    const c_MANM_Animation* pointing = GM_level.icon_anims[targetKind == TEAMTARGET_PLACE ? 0 : 2];
    markerTime = pointing ? Wrap(markerTime, GetLength(*pointing)) : 0;
  }
}

void c_GM_player_pc_teamcmd::RenderGesture() {
  const u32 kind = markerKind ? markerKind : targetKind;
  if (kind == TEAMTARGET_NONE) return;
  const u32 attack = kind == TEAMTARGET_ENEMY;
  const s_GM_PreviewRec shown{kind == TEAMTARGET_UNREACHABLE ? 0u : markerKind ? 2u : 1u, markerTime};
  GAM_PL_RenderPreview(shown, GM_level.icon_nodes[attack], &GM_level.icon_anims[attack * 2],
                       markerKind == 1 ? movePoint : hitPoint);
}
