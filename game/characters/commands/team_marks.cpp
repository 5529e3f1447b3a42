// The marks in the world that show where a team command points.
#include <algorithm>

#include "base/numbers.h"
#include "game/characters/anim/manm.h"
#include "game/characters/body/posed_model.h"
#include "game/characters/commands/team_commands.h"
#include "game/level/level.h"

// An empty animation has length 0, so a mark for a given order that uses it ends at once.
static float GetLength(const c_MANM_Animation& animation) { return animation.GetCount() ? animation.GetLength(0) : 0; }

float c_GM_player_pc_teamcmd::GetTurnFactor() const {
  // Full speed up to 0.3 s, then down to 0.6 within a third of a second; at 0.5 s it is 0.76.
  return hold_time <= 0.3f ? 1 : 1 - std::min((hold_time - 0.3f) * 3, 1.0f) * 0.4f;
}

void c_GM_player_pc_teamcmd::AdvanceGesture(float dt) {
  marker_time += dt;
  if (marker_kind) {
    // icon_anims holds pairs: 0 and 1 for pointing at a place and a move given, 2 and 3 for an
    // enemy and an attack given. A given order's mark plays once and goes before pointing, which
    // loops.
    const c_MANM_Animation* given = GM_level.icon_anims[marker_kind == 1 ? 1 : 3];
    if (!given || marker_time >= GetLength(*given)) {
      marker_kind = 0;
      marker_time = 0;
    }
  } else if (target_kind == TEAMTARGET_PLACE || target_kind == TEAMTARGET_ENEMY) {
    const c_MANM_Animation* pointing = GM_level.icon_anims[target_kind == TEAMTARGET_PLACE ? 0 : 2];
    marker_time = pointing ? Wrap(marker_time, GetLength(*pointing)) : 0;
  }
}

void c_GM_player_pc_teamcmd::RenderGesture() {
  const u32 kind = marker_kind ? marker_kind : target_kind;
  if (kind == TEAMTARGET_NONE) return;
  const u32 attack = kind == TEAMTARGET_ENEMY;
  const s_GM_PreviewRec shown{kind == TEAMTARGET_UNREACHABLE ? 0u : marker_kind ? 2u : 1u, marker_time};
  // An enemy's pair of animations starts at index 2.
  GAM_PL_RenderPreview(shown, GM_level.icon_nodes[attack], &GM_level.icon_anims[attack * 2],
                       marker_kind == 1 ? move_point : hit_point);
}
