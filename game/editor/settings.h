// What the level designer set once and for all scenes: "cfg\edit.cfg".
#pragma once

#include <string>

#include "base/types.h"
#include "game/core/play_rules.h"

struct s_NOD;

using s_ED_Rights = u32[10];  // the first four allow classes of nodes

struct s_ED_EditorSettings {
  s_ED_Rights rights = {1, 1, 1, 1, 1, 1, 1, 1, 1, 1};
  u32 all_rights = 0;
  u32 difficulty = GM_NORMAL;
  u32 third_switch = 1;
  u32 level_option = 1;
  // Shown by the properties dialog and kept in the file; nothing acts on them.
  bool stored_switch = false;
  float stored_seconds = 300;
  u32 stored_count = 9;

  bool HasRights(u32 classes) const;
  bool HasClassRights(u32 classes) const;  // the master switch does not count
};
extern s_ED_EditorSettings ED_settings;

bool ED_NOD_MayEdit(const s_NOD* root);    // the settings allow one of its classes; false for null
bool ED_NOD_MayChoose(const s_NOD* root);  // that, or the master switch is on

void ED_CFG_Load();
void ED_CFG_Save();
void ED_BESDIR_Set(const char* model_file);  // its folder is where the model chooser starts
std::string ED_BESDIR_Get();

void GAM_ED_InitSaveLoadOptions(u32 id);
