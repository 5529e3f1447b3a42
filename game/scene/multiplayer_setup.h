// What a level says of its multiplayer use: game types and groups of respawn points.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "base/types.h"

struct s_COM_IFB;
struct s_COM_IFB_Key;
struct s_GAM_MpHelperNod;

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
// Names are unique whatever their letter case; a new group gets the smallest id that is free.
struct c_ED_NamedIdList : std::vector<s_ED_RespawnGroup> {
  using vector::vector;
  using vector::operator=;
  bool Add(const char* name, u32 colour, i32 limit);          // false = the name is taken
  bool Remove(const char* name);                              // false = no such name
  bool Set(i32 id, const char* name, u32 colour, i32 limit);  // false = no such id, or the name is empty or another's
  const s_ED_RespawnGroup* Find(const char* name) const;
};
extern c_ED_NamedIdList ED_respawn_groups;
bool ED_RESPAWN_FindGroup(const char* name, i32* id);
bool ED_RESPAWN_HasPoints(const char* group);  // null: any

// What a level's helpers stand for is real during a game.
void ED_MPHELPERS_ToGame();
void ED_MPHELPERS_RemoveGameObjects();

constexpr const char* ED_MP_HELPERS_FILE = "dev\\editor\\mp_helpers.ini";
enum e_MPHLP_Value : u32 { MPHLP_MODEL, MPHLP_NAME, MPHLP_LIMIT, MPHLP_VALUES };    // of a row of the helpers' file
const s_COM_IFB_Key* ED_MPHLP_FindRow(const s_COM_IFB&, const s_GAM_MpHelperNod&);  // null = none
bool ED_MPHLP_IsPlainDummy(const std::string& model);
