// Links the settings with those who live by them: options pages, renderer, sound, key bindings, host registry.
#pragma once

#include <string>

#include "base/types.h"
#include "engine/input/input.h"
#include "game/core/host_settings.h"

struct s_OPT_Table;
struct s_SNDS_InitData;

enum e_OPT_Page : u32 { OPT_PAGE_VIDEO = 0, OPT_PAGE_GENERAL = 1 };

struct s_OPT_ItemState {
  bool enabled = true;
  bool special = false;  // others depend on it
  bool applied_at_once = false;
};

void GAM_OPT_LoadPageDefinitions(e_OPT_Page page, s_OPT_Table* table);
void GAM_OPT_CopyPageValues(e_OPT_Page page, s_OPT_Table* table);
void GAM_OPT_StorePageValues(e_OPT_Page page, s_OPT_Table* table);
s_OPT_ItemState GAM_OPT_GetItemState(e_OPT_Page page, const s_OPT_Table& table, u32 item);
void GAM_OPT_ApplyItemAtOnce(e_OPT_Page page, const s_OPT_Table& table, u32 item);
// Both live tables and their files in a profile; its folder ends with a backslash. Loading applies the video settings.
void GAM_OPT_LoadProfileValues(const std::string& folder);
bool GAM_OPT_SaveProfileValues(const std::string& folder);  // false: some can't be written
void GAM_OPT_LimitAnisotropy(s_OPT_Table* table);
void GAM_OPT_ApplyVideo();

struct s_OPT_Item {  // a value of the controls page
  u32 id = 0;
  union {
    s_INP_UniControl control;
    i32 number;
    float amount;
  };
  s_OPT_Item() : number(0) {}
};
constexpr u32 OPT_CONTROLS_ITEMS = 59;

bool GAM_OPT_GetControlSchemes(u32* ids, u32* count);  // false: `count` was too small
const char16_t* GAM_OPT_GetControlSchemeName(u32 id);
void GAM_OPT_ApplyControls(const s_OPT_Item* items, u32 count);
void GAM_OPT_ApplyStoredControls();
// What the menus keep of the options, for a new profile; the folder of the one before ends with a backslash.
void GAM_OPT_TakeOverStored(const std::string& profile_folder);

bool GAM_OPT_ApplyAudio(const s_GUI_OPT_AUDIO_Settings& audio);  // false: the sound system refuses them

// The host's options in the registry. Each is read once.
std::string GAM_REG_GetKeyPath(const char* section);
void GAM_REG_ReadAudioSettings();
void GAM_REG_StoreAudioSettings(const s_GUI_OPT_AUDIO_Settings& audio);  // the volumes hold at once
void GAM_REG_ReadGraphicsSettings();
void GAM_REG_ReadGeneralSettings();

// Others read the settings here. The answer is always true.
bool GUI_OPT_AUDIO_GetSettings(s_GUI_OPT_AUDIO_Settings* out);
bool GUI_OPT_GRAPHICS_GetSettings(s_GUI_OPT_GRAPHICS_Settings* out);
bool GUI_OPT_GENERAL_GetSettings(s_GUI_OPT_GENERAL_Settings* out);
bool GUI_OPT_AUDIO_GetSNDSInitData(int quality, s_SNDS_InitData* out, u32* flag);
