// What the level designer set once and for all scenes: "cfg\edit.cfg".
#pragma once

#include <string>

#include "base/types.h"

using s_ED_Rights = u32[10];  // the first four allow classes of nodes

struct s_ED_EditorSettings {
  s_ED_Rights rights = {1, 1, 1, 1, 1, 1, 1, 1, 1, 1};
  u32 all_rights = 0;
  u32 create_players = 1;      // the test game has the scene's characters
  u32 low_detail = 0;          // scenes can't be saved
  u32 use_scripts = 1;         // the test game runs the level script
  u32 use_object_scripts = 1;  // follows the one above, not stored
  u32 difficulty = 1;          // 0 to 3
  u32 third_switch = 1;
  u32 collision_option = 1;  // see COL_BuildOCT_from_NOD_2
  u32 level_option = 1;
  // Shown by the properties dialog and kept in the file; nothing acts on them.
  u32 stored_switch = 0;
  float stored_seconds = 300;
  u32 stored_count = 9;

  int HasRights(u32 classes) const;
  int HasClassRights(u32 classes) const;  // the master switch does not count
};
extern s_ED_EditorSettings ED_settings;

void ED_CFG_Load();
void ED_CFG_Save();
void ED_BESDIR_Set(const char* model_file);  // its folder is where the model chooser starts
std::string ED_BESDIR_Get();

void GAM_ED_InitSaveLoadOptions(u32 id);
