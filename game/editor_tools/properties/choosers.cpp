/*
 * Runs the dialogs that choose a text effect or a script, and translates between the rows of a
 * combo and the ids of sound groups. The effect dialog works on the particle editor's global
 * state, which is borrowed for the call and put back. Script paths come whole from the file
 * dialog; ED_PathBelow shortens them for callers that store a relative one.
 */
#include "game/editor_tools/properties/choosers.h"

#include "engine/core/text_helpers.h"
#include "engine/desktop/controls.h"
#include "engine/files/paths.h"
#include "game/core/level_folder.h"
#include "game/editor/dialogs/dialog_fields.h"
#include "game/editor/dialogs/small_dialogs.h"
#include "game/editor/panel/database.h"
#include "game/editor_tools/particle_editor.h"

std::optional<u32> ED_PROPTAB_ChooseTextEffect() {
  const s_GAM_ParticleEditor before = GAM_particle_editor;  // the dialog is the particle editor's
  const bool chosen = ED_RunDialog("IDD_CHOOSETEFF", ED_TEFF_ChooserDlgProc) == 1;
  const u32 effect = GAM_particle_editor.effect;
  // The effect has to be read before this line. Without the line, the page's chooser would change
  // the particle editor's own effect and sub-effect.
  GAM_particle_editor = before;
  return chosen ? std::optional(effect) : std::nullopt;
}

std::string ED_ChooseScriptFile(const std::string& preset) {
  constexpr const char* FOR_ALL_LEVELS = "scripts";
  std::string folder = FMT_Text("%s\\scripts", GAM_GetLevelSubDir());
  if (ED_DB_ScanFolder(folder.c_str(), "*.*", "").empty()) folder = FOR_ALL_LEVELS;
  return ED_ChooseOpenFile({.filter = ED_SCRIPT_FILTER,
                            .dir = folder.c_str(),
                            .def_ext = "c",
                            .other_dir = FOR_ALL_LEVELS,
                            .flags = OFN_FILEMUSTEXIST},
                           preset);
}

std::string ED_PathBelow(std::string path, const std::string& folder) {
  // Both calls shorten the text inside the string's buffer, which leaves its size as it was;
  // returning c_str() builds a new string that ends at the zero.
  COM_TXT_ReleativeToDir(path.data(), FS_GetCurrent());
  if (!folder.empty()) COM_TXT_ReleativeToDir(path.data(), folder.c_str());
  return path.c_str();
}

bool ED_CB_FindString(s_WND* combo, const std::string& text, int* row) {
  const int found = LST_Find(combo, text.c_str());
  if (found >= 0) *row = found;
  return found >= 0;
}

bool ED_SNDSEC_SelectGroupById(i32 id, s_WND* combo, const char* file, int* row) {
  std::string name;
  return ED_SNDSEC_FindGroupById(file, id, &name) && ED_CB_FindString(combo, name, row);
}

bool ED_SNDSEC_GetChosenGroupId(int row, s_WND* combo, const char* file, i32* id) {
  return ED_SNDSEC_FindGroupByName(file, ED_ListText(combo, row), id);
}
