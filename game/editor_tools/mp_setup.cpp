/*
 * Keeps the scene's game types and respawn groups, and looks up a group's id by name, where the
 * first match wins.
 */
#include "game/editor_tools/mp_setup.h"

#include "engine/core/text_helpers.h"

std::unique_ptr<s_ED_MpGameTypes> ED_mp_game_types;
c_ED_NamedIdList ED_respawn_groups;

void ED_MP_FreeGameTypes() { ED_mp_game_types = nullptr; }

int ED_RESPAWN_FindGroup(const char* name, i32* id) {
  for (const s_ED_RespawnGroup& group : ED_respawn_groups) {
    if (!COM_TXT_strings_same(group.name.c_str(), name)) continue;
    if (id) *id = group.id;
    return 1;
  }
  return 0;
}
