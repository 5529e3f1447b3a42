/*
 * Loads the animations of links by folder and name, and releases them only after each character
 * that still shows one has had its animation state reset.
 */
#include "game/weapons/link_animations.h"

#include <algorithm>

#include "base/format.h"
#include "engine/files/archive.h"
#include "engine/skeleton/animation_file.h"
#include "game/characters/anim/animation_events.h"
#include "game/characters/player.h"
#include "game/players/who_plays.h"

c_ske_stream* GM_LoadLinkAnim(const std::string& folder, const std::string& name) {
  const std::string path = FMT_Text("g\\anims\\link\\%s\\%s.stg", folder, name);
  return BF_FileExist(path.c_str()) ? SKE_LoadAnimData(path.c_str()) : nullptr;
}

static bool Shows(const c_GM_pl_anims& anims, const c_ske_stream* stream) {
  const auto has_it = [stream](const s_GM_pl_animstate& state) {
    // Only the first `count` entries are in use; the blend stack is likewise searched up to
    // stack_count.
    return std::any_of(state.items, state.items + state.count, [stream](const auto& i) { return i.stream == stream; });
  };
  return has_it(anims.cur_state) || std::any_of(anims.blend_stack, anims.blend_stack + anims.stack_count, has_it);
}

void GM_ReleaseLinkAnim(c_ske_stream** stream) {
  // An empty slot is passed over, and the slot is cleared at the end, so a second call does
  // nothing.
  if (!*stream) return;
  GNT_players->ForEachGMPlayer([stream](c_GM_player* character) {
    if (Shows(character->anims, *stream)) character->anims.ResetState();
  });
  GAM_ANM_Release(*stream);
  *stream = nullptr;
}
