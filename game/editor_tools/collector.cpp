// Copies the files that the scene uses into the folder "Collect", so that a level can be handed over whole.
#include <algorithm>

#include "engine/core/loader.h"
#include "engine/core/messages.h"
#include "engine/core/text_helpers.h"
#include "engine/files/paths.h"
#include "engine/files/registry.h"
#include "engine/render/i3d_driver.h"
#include "engine/scene/node.h"
#include "game/editor/dialogs/dialog_fields.h"
#include "game/editor/dialogs/small_dialogs.h"
#include "game/editor/selection/selection_properties.h"
#include "game/editor_tools/tool_files.h"
#include "game/editor_tools/tool_windows.h"
#include "game/scene/entity_list.h"

namespace {

// Filled by the dialog from the registry, and read by the copying functions after it has closed.
struct {
  u32 models, textures, first_valid, model_sources, texture_sources, selected_only, build_tree;
} options;

enum : int { TEXTURES = 1050, FIRST_VALID = 1052 };
const struct {
  int id;
  const char* name;
  u32 usual;
  u32* value;
} OPTIONS[] = {
    {1049, "ED_COLLECTOR_BES", 1, &options.models},
    {TEXTURES, "ED_COLLECTOR_TEX", 1, &options.textures},
    {FIRST_VALID, "ED_COLLECTOR_TEXFIRSTVALID", 0, &options.first_valid},
    {1051, "ED_COLLECTOR_MAX", 0, &options.model_sources},
    {1055, "ED_COLLECTOR_PSD", 0, &options.texture_sources},
    {1053, "ED_COLLECTOR_SELECTED", 0, &options.selected_only},
    {1054, "ED_COLLECTOR_BUILDTREE", 1, &options.build_tree},
};

// One loop over OPTIONS serves both ends: WM_INITDIALOG loads and shows each option, and IDOK
// reads and stores it. Cancel stores nothing.
iptr ED_COLLECTOR_DlgProc(s_WND* dlg, u32 msg, uptr w, iptr) {
  const u32 command = msg == WM_COMMAND ? LoWord(w) : 0;
  for (const auto& option : OPTIONS) {
    if (msg == WM_INITDIALOG) {
      COM_REG_GetDword(option.name, option.value, option.usual);
      CheckDlgButton(dlg, option.id, *option.value != 0);
    }
    if (command == IDOK) {
      *option.value = IsDlgButtonChecked(dlg, option.id);
      COM_REG_SetDword(option.name, *option.value);
    }
  }
  // Comes after the loop, because on WM_INITDIALOG the box it reads is ticked there.
  if (msg == WM_INITDIALOG || command == TEXTURES) ED_EnableItem(dlg, FIRST_VALID, IsDlgButtonChecked(dlg, TEXTURES));
  // The result for IDOK is 1, the value of IDOK itself, which ED_RunCollector compares with.
  if (command == IDOK || command == IDCANCEL) EndDialog(dlg, command == IDOK);
  return msg == WM_INITDIALOG;
}

void CollectTextures(bool sources) {
  // Marks, by texture slot, what the selected models use. The marks are passed on only with
  // selected_only; otherwise the driver gets null in their place.
  std::vector<u8> used(I3D_driver->TextureCount() + 1);
  for (const s_ED_SelItem& entry : ED_selection.entries)
    if (entry.Root()->kind == NK_MODEL)
      ED_NOD_MarkMaterialSlots(entry.Node(), used.data(), static_cast<u32>(used.size()), !entry.nod);
  I3D_driver->CollectTextures(options.selected_only ? used.data() : nullptr, options.first_valid && !sources,
                              options.build_tree, sources);
}

bool IsSelected(const std::string& model) {
  return std::ranges::any_of(ED_selection.entries, [&](const s_ED_SelItem& entry) {
    return COM_TXT_strings_same(ED_ent_list.Get(entry.entity)->bes.c_str(), model.c_str());
  });
}

// The names come from a scene file, which anybody may have written.
bool Copy(const std::string& source, const std::string& target) {
  // The check must come before the copy; a target it refuses counts as a failed copy, which
  // ED_COLLECTOR_Copy reports.
  return FS_CheckForeign(target.c_str(), "Collect") && ED_CopyFile(source, target);
}

void ED_COLLECTOR_Copy(bool sources) {
  COM_INFW_Create();
  std::string report;
  for (const c_ED_ent_list::s_LoadedBES& model : ED_ent_list.loaded) {
    if (options.selected_only && !IsSelected(model.name)) continue;
    const std::string source = sources ? ED_WithExtension(model.name, ".max") : model.name;
    if (!FS_FileExists(source.c_str())) {
      report += FMT_Text("Not found: %s\n", source);
      continue;
    }
    // With build_tree, a\b\c.bes goes to Collect\a\b\c.bes; without it, to Collect\c.bes. A name
    // without a separator stays whole, since npos + 1 is 0.
    const std::string target = "Collect\\" + source.substr(options.build_tree ? 0 : source.find_last_of("\\/") + 1);
    // Written before the copy, so the report also lists what could not be saved.
    report += FMT_Text("%s   ->  %s\n", source, target);
    COM_INFW_SetText("%s", target);
    // The .c file of the same name follows a copied file; its own result is ignored, so a model
    // without one gives no message.
    if (Copy(source, target))
      Copy(ED_WithExtension(source, ".c"), ED_WithExtension(target, ".c"));
    else
      COM_message("Cannot save: %s", target);
  }
  COM_INFW_Release();
  // Two names, so that a run for sources does not overwrite the report on models.
  ED_WriteTextFile(sources ? "Collect\\max_collect_info.txt" : "Collect\\bes_collect_info.txt", report);
}

}  // namespace

void ED_RunCollector() {
  if (ED_RunDialog("IDD_ED_COLLECTOR", ED_COLLECTOR_DlgProc) != IDOK) return;
  if (options.textures) CollectTextures(false);
  if (options.texture_sources) CollectTextures(true);
  if (options.models) ED_COLLECTOR_Copy(false);
  if (options.model_sources) ED_COLLECTOR_Copy(true);
}
