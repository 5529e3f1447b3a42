/*
 * Loads and saves the editor's settings and answers which classes of nodes they allow. ED_CFG_Load
 * resets everything to defaults and then lays the file over them; ED_CFG_Save writes the newest
 * layout. Both take the order of the numbers from WordsOf, so reading and writing can't drift
 * apart. The folder of models is kept in the same file, while a few options live in the registry.
 */
#include "game/editor/settings.h"

#include <algorithm>
#include <vector>

#include "base/bytes.h"
#include "engine/core/messages.h"
#include "engine/files/paths.h"
#include "engine/files/registry.h"
#include "engine/files/safe_file.h"
#include "game/core/module.h"
#include "game/core/play_rules.h"
#include "game/editor/panel/panel.h"
#include "game/level/start_options.h"
#include "game/scene/entity_list.h"
#include "game/scene/nodes.h"
#include "game/scene/scenes.h"

s_ED_EditorSettings ED_settings;

// Bit i of `classes` belongs to rights[i]. One match is enough: 5, with bits 0 and 2, passes if
// rights[0] or rights[2] is set. No bits give false.
bool s_ED_EditorSettings::HasClassRights(u32 classes) const {
  constexpr u32 CLASSES = 4;
  for (u32 i = 0; i < CLASSES; i++)
    if (classes >> i & 1 && rights[i]) return true;
  return false;
}

// The master switch counts at exactly 1; another value from the file does not turn it on.
bool s_ED_EditorSettings::HasRights(u32 classes) const { return all_rights == 1 || HasClassRights(classes); }

bool ED_NOD_MayEdit(const s_NOD* root) {
  return root && ED_settings.HasClassRights(ED_GetNodeTypeRights(root->kind, root));
}

bool ED_NOD_MayChoose(const s_NOD* root) {
  return root && ED_settings.HasRights(ED_GetNodeTypeRights(root->kind, root));
}

// ---- the file ----

namespace {

constexpr const char *PATH = "cfg\\edit.cfg", *DEFAULT_BES_DIR = "gfx\\scenes";
constexpr u32 VERSION = 9, DIR_SIZE = 256;

std::string bes_dir = DEFAULT_BES_DIR;

// The initial values are converted from the current settings, so a number that the file lacks
// converts back to what was there.
struct s_FileOnly {  // values in the form that the file has
  u32 shown = ~0u;
  u32 switch_off = !ED_settings.stored_switch;
  // Whole minutes, so 330 seconds are saved as 5 and come back as 300. The clamp keeps the cast
  // within the range of u32.
  u32 minutes = static_cast<u32>(std::clamp(ED_settings.stored_seconds / 60, 0.0f, 4e9f));
};

// The numbers that follow the folder in the file.
std::vector<u32*> WordsOf(u32 version, s_FileOnly* own) {
  s_ED_EditorSettings& s = ED_settings;
  // The order is the layout of the file, and a new number needs a condition on the version.
  // Version 6 has both the collision and the level option, 7 neither, 8 the first, 9 both again.
  // Version 1 has 12 numbers with the rights, version 9 has 22.
  const std::pair<bool, u32*> optional[] = {
      {version >= 8, &s.all_rights},
      {true, &GAM_start_options.create_players},
      {version >= 3, &GAM_start_options.use_scripts},
      {version >= 2, &ED_scene_state.low_detail},
      {version >= 4, &s.difficulty},
      {version >= 5, &s.third_switch},
      {version == 6 || version >= 8, &GAM_start_options.collision_option},
      {version == 6 || version >= 9, &s.level_option},
      {true, &own->shown},
      {version >= 7, &own->switch_off},
      {version >= 7, &own->minutes},
      {version >= 7, &s.stored_count},
  };
  std::vector<u32*> words;
  for (u32& right : s.rights) words.push_back(&right);
  for (const auto& [present, word] : optional)
    if (present) words.push_back(word);
  return words;
}

void Read(s_ByteReader& in, u32 version) {
  if (in.Left() >= DIR_SIZE)
    in.Text(bes_dir, DIR_SIZE);
  else
    in.Skip(DIR_SIZE);
  // At most 255 characters, which leaves room for the terminator when the field of 256 is written.
  bes_dir.resize(std::min<size_t>(bes_dir.size(), DIR_SIZE - 1));
  s_FileOnly own;
  // Each number is read only if enough bytes are left; a file that breaks off leaves the rest at
  // their defaults.
  for (u32* word : WordsOf(version, &own))
    if (in.Left() >= sizeof *word) *word = in.U32();
  ED_SetShowHideTypes(own.shown);
  // Not a number of its own in the file; it follows the general switch for scripts.
  GAM_start_options.use_object_scripts = GAM_start_options.use_scripts;
  ED_settings.stored_switch = !own.switch_off;
  ED_settings.stored_seconds = static_cast<float>(own.minutes) * 60;
  // A value beyond the last difficulty falls back to the default.
  if (ED_settings.difficulty > GM_REALISTIC) ED_settings.difficulty = s_ED_EditorSettings().difficulty;
}

}  // namespace

void ED_CFG_Load() {
  // Resets first, so a missing file or an unknown version leaves plain defaults and nothing of an
  // earlier load.
  ED_settings = {};
  GAM_start_options = {};
  bes_dir = DEFAULT_BES_DIR;
  GM_rules.difficulty = ED_settings.difficulty;
  std::vector<u8> bytes;
  if (!FS_ReadAll(PATH, &bytes)) return;
  s_ByteReader in(bytes);
  if (const u32 version = in.U32(); version >= 1 && version <= VERSION) Read(in, version);
  GM_rules.difficulty = ED_settings.difficulty;
  // The number is read to keep the place of those behind it, but its value is not taken over.
  ED_scene_state.low_detail = 0;
}

void ED_CFG_Save() {
  s_FileOnly own;
  // Replaces the initial "all shown" by what is shown now.
  own.shown = ED_GetShowHideMask();
  s_ByteWriter out;
  out.U32(VERSION);
  out.Text(bes_dir, DIR_SIZE);
  for (const u32* word : WordsOf(VERSION, &own)) out.U32(*word);
  if (!fwriteall_safe(PATH, out.bytes.data(), out.bytes.size())) COM_message("Cannot save editor settings");
}

// ---- the folder of models ----

void ED_BESDIR_Set(const char* model_file) {
  const std::string path = model_file;
  // A longer path is ignored and the former folder stays, because the folder has to fit its field
  // in the file.
  if (path.size() >= DIR_SIZE) return;
  const size_t end = path.rfind('\\');
  bes_dir = path.substr(0, end == std::string::npos ? 0 : end);
}

std::string ED_BESDIR_Get() {
  const std::string current = FS_GetCurrent();
  // Entering the folder is the test whether it exists. If that fails the default replaces it for
  // good, and the next save writes the default.
  if (!FS_SetCurrent(bes_dir.c_str())) bes_dir = DEFAULT_BES_DIR;
  FS_SetCurrent(current.c_str());
  return bes_dir;
}

// ---- in the registry ----

constexpr const char* SAVELOAD_OPTIONS = "KSE_ED_PROP_SAVELOAD_OPT";

void GAM_ED_ReadProps() { COM_REG_GetDword("KSE_ED_PROP_BKCOLOR", &GAM_properties.ed_background, 0); }

u32 GAM_ED_GetSaveLoadOptions() {
  u32 value = 0;
  COM_REG_GetDword(SAVELOAD_OPTIONS, &value, 0);
  return value;
}

void GAM_ED_InitSaveLoadOptions(u32 id) { ED_MENU_Check(id, GAM_ED_GetSaveLoadOptions() != 0); }

void GAM_ED_SwitchSaveLoadOptions(u32 id) {
  // Any value other than zero becomes 0, and zero becomes 1.
  COM_REG_SetDword(SAVELOAD_OPTIONS, !GAM_ED_GetSaveLoadOptions());
  // Reads the registry again, so the menu shows what was really stored.
  GAM_ED_InitSaveLoadOptions(id);
}
