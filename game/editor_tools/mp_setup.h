// What a level says of its multiplayer use: game types and groups of respawn points.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "base/types.h"

using t_ED_Text = std::optional<std::string>;  // none differs from empty in files

struct s_ED_MpGameType {
  t_ED_Text name, text1, text2, text3, script;
  u32 number = 64;
  u32 end1_on = 0;
  float end1_values[3] = {1, 60, 20};
  u32 end2_on = 0;
  float end2_values[3] = {1, 100, 20};
  u32 end3_on = 0;
  float end3_values[3] = {1, 30, 10};
};
struct s_ED_MpGameTypes {
  t_ED_Text game_name, folder, preview;
  std::vector<s_ED_MpGameType> types;
};
extern std::unique_ptr<s_ED_MpGameTypes> ED_mp_game_types;  // null = the scene has none
void ED_MP_FreeGameTypes();                                 // the scene's

struct s_ED_RespawnGroup {
  i32 id = 0;
  u32 colour = 0xFFFFFF;  // RRGGBB
  i32 limit = 64;         // most respawn points
  std::string name;
};
extern std::vector<s_ED_RespawnGroup> ED_respawn_groups;
int ED_RESPAWN_FindGroup(const char* name, i32* id);

void ED_MPHELPERS_ToGame();
void ED_MPHELPERS_RemoveGameObjects();
void ED_MPHELPERS_RenderPreviews();
