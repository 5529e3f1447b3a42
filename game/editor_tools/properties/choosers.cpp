#include "game/editor_tools/properties/choosers.h"

#include "engine/core/text_helpers.h"
#include "engine/files/paths.h"
#include "game/core/level_folder.h"
#include "game/editor/dialog_fields.h"
#include "game/editor/small_dialogs.h"
#include "game/frame/developer/particle_editor.h"

std::optional<u32> ED_PROPTAB_ChooseTextEffect() {
  const s_GAM_ParticleEditor before = GAM_particle_editor;  // the dialog is the particle editor's
  const bool chosen = ED_RunDialog("IDD_CHOOSETEFF", ED_TEFF_ChooserDlgProc) == 1;
  const u32 effect = GAM_particle_editor.effect;
  GAM_particle_editor = before;
  return chosen ? std::optional(effect) : std::nullopt;
}

std::string ED_ChooseScriptFile(const std::string& preset) {
  const std::string folder = FMT_Text("%s\\scripts", GAM_GetLevelSubDir());
  return ED_ChooseOpenFile(
      {.filter = ED_SCRIPT_FILTER, .dir = folder.c_str(), .def_ext = "c", .flags = OFN_FILEMUSTEXIST}, preset);
}

std::string ED_PathBelow(std::string path, const std::string& folder) {
  COM_TXT_ReleativeToDir(path.data(), FS_GetCurrent());
  if (!folder.empty()) COM_TXT_ReleativeToDir(path.data(), folder.c_str());
  return path.c_str();
}
