// Makes a new sub-level of a level from one that exists: its scene file and its data folder.
#include <cstring>

#include "engine/desktop/controls.h"
#include "engine/files/archive.h"
#include "engine/files/folders.h"
#include "engine/files/paths.h"
#include "engine/render/i3d_driver.h"
#include "game/core/level_folder.h"
#include "game/editor/dialogs/dialog_fields.h"
#include "game/editor/dialogs/new_scene_wizard.h"
#include "game/editor/dialogs/small_dialogs.h"
#include "game/editor/panel/database.h"
#include "game/editor/panel/panel.h"
#include "game/editor_tools/tool_files.h"
#include "game/scene/scenes.h"

namespace {

enum : int { NEW_NAME = 1052, SCENES = 1203, LEVELS = 1244 };
constexpr size_t LONGEST_NAME = 56;  // a sub-level's name has 63 characters, and a number may be added

// The level includes its "Levels\" folder. For level "Levels\harbour" and sub-level "night", the
// scene is "Levels\harbour\night.sco" and its data lie in "Levels\harbour\data\night".
struct s_Choice {
  std::string level, source, name;

  std::string Scene(const std::string& sub_level) const { return level + "\\" + sub_level + ".sco"; }
  std::string Data(const std::string& sub_level) const { return level + "\\data\\" + sub_level; }
};

// Shows names without extension, cut at the last dot: "night.old.sco" is listed as "night.old".
void ListScenes(s_WND* dlg) {
  s_WND* list = GetDlgItem(dlg, SCENES);
  LST_Clear(list);
  for (const s_ED_DbFileNode& node :
       ED_DB_BuildFileTree(("Levels\\" + ED_ListChoice(dlg, LEVELS)).c_str(), "*.sco", true))
    if (!node.folder) LST_Add(list, node.name.substr(0, node.name.rfind('.')).c_str());
}

// Hands the choice to the caller only after every check has passed. A refusal leaves the dialog
// open with the focus on the control to correct.
void Confirm(s_WND* dlg) {
  const s_Choice choice{"Levels\\" + ED_ListChoice(dlg, LEVELS), ED_ListChoice(dlg, SCENES),
                        ED_GetItemText(dlg, NEW_NAME)};
  const auto refuse = [dlg](const char* text, int id) {
    if (text) ED_ErrorBox(dlg, text);
    SetFocus(GetDlgItem(dlg, id));
  };
  // Asks the list again, because choice.level already begins with "Levels\" and is never empty.
  if (ED_ListChoice(dlg, LEVELS).empty()) return refuse("No level name specified.", LEVELS);
  if (choice.source.empty()) return refuse("No sub-level name specified.", SCENES);
  if (!FS_IsSafeName(choice.name.c_str()) || choice.name.size() > LONGEST_NAME)
    return refuse("No destination name specified.", NEW_NAME);
  if (LST_Find(GetDlgItem(dlg, SCENES), choice.name.c_str()) >= 0) return refuse("Name conflict detected.", NEW_NAME);
  // Names in the list were refused above, so this question concerns a file that the list doesn't
  // show.
  if (FS_FileExists(choice.Scene(choice.name).c_str()) &&
      !ED_AskYesNo(dlg, "Destination sub-level already exists.\n\nOverwrite ?", "That is the serious question !"))
    return refuse(nullptr, NEW_NAME);
  *reinterpret_cast<s_Choice*>(GetUserData(dlg)) = choice;
  EndDialog(dlg, IDOK);
}

iptr ED_DUPSCN_DlgProc(s_WND* dlg, u32 msg, uptr w, iptr l) {
  if (msg == WM_INITDIALOG) {
    // Keeps the caller's s_Choice, into which Confirm writes later.
    SetUserData(dlg, l);
    s_WND* levels = GetDlgItem(dlg, LEVELS);
    for (const s_ED_DbFileNode& node : ED_DB_BuildFileTree("Levels", "*.sco", true))
      if (node.folder) LST_Add(levels, node.name.c_str());
    // A level must be selected before ListScenes, which reads the choice to know which folder to
    // list.
    LST_SetSel(levels, 0);
    ListScenes(dlg);
    SetFocus(levels);
  }
  if (msg == WM_DRAWITEM) ED_DrawItemPicture(l, "duplicate_scene.tga");
  if (msg != WM_COMMAND) return 0;
  if (LoWord(w) == LEVELS && HiWord(w) == LBN_SELCHANGE) ListScenes(dlg);
  if (LoWord(w) == IDOK) Confirm(dlg);
  if (LoWord(w) == IDCANCEL) EndDialog(dlg, 0);
  return 0;
}

bool FolderExists(const std::string& folder) {
  std::vector<s_FS_Entry> entries;
  return FS_List(folder.c_str(), &entries);
}

// Only the data folder gets a number; the scene file keeps the chosen name. If "night" and
// "night1" exist, the result is "night2".
std::string FreeDataName(const s_Choice& choice) {
  std::string name = choice.name;
  for (int number = 1; FolderExists(choice.Data(name)); number++) name = FMT_Text("%s%d", choice.name, number);
  return name;
}

void CopyData(const std::string& from, const std::string& to) {
  // The folder must exist before the single files below are copied into it.
  COM_CreateDirectory(to.c_str());
  for (const char* folder : {"\\grow", "\\grass", "\\ldt", "\\mapfpv", "\\snd", "\\scripts"})
    if (FolderExists(from + folder)) COM_CopyFolder((from + folder).c_str(), (to + folder).c_str(), true);
  for (const char* file : {"\\level.ini", "\\level.tga", "\\snd.dat"}) ED_CopyFile(from + file, to + file);
  s_BF_FindFile find;  // sound events name their camera paths from the data folder
  // The found paths start with the source folder, so cutting off that many characters leaves
  // "\name.anm" to append to the target. The min keeps substr in range should a path be shorter.
  for (const char* file = BF_FindFirstFile((from + "\\*.anm").c_str(), 1, &find); file; file = BF_FindNextFile(&find))
    ED_CopyFile(file, to + std::string(file).substr(std::min(from.size(), strlen(file))));
  BF_FindFileStop(&find);
}

}  // namespace

void GAM_DuplicateScene() {
  s_Choice choice;
  // The offer to save comes after the dialog, so a cancelled dialog never bothers the user with
  // it, and before the source scene replaces the open one.
  if (ED_RunDialog("#218", ED_DUPSCN_DlgProc, &choice) != IDOK ||
      !ED_MayLeaveScene("Save changes before begin scene duplication process?", "Serious question!"))
    return;
  const std::string source = choice.Scene(choice.source), target = choice.Scene(choice.name);
  if (!FS_FileExists(source.c_str()) || !ED_SCN_Open(source.c_str()))
    return ED_ErrorBox(ED_MainWindow(), "Cannot open source file.", "FAILED");

  // Read after opening, when it is the source scene's own data name. That may differ from its file
  // name, as FreeDataName can add a number.
  const std::string old_data = GAM_sub_level, new_data = FreeDataName(choice);
  // Must come before the save, so that the copy is saved with the new data folder in force and not
  // that of the source.
  GAM_UseSubLevel(new_data);
  if (!ED_SCN2_Save(target.c_str(), false)) {
    // The open scene would otherwise be the source's content under the new sub-level name, so an
    // empty scene takes its place.
    ED_SCN_New(false);
    return ED_ErrorBox(ED_MainWindow(), "Cannot open destination file.", "FAILED");
  }
  // Copied only after the save has worked, so a failure leaves no data folder behind, and before
  // the target is opened, so that its data are there.
  CopyData(choice.Data(old_data), choice.Data(new_data));
  ED_SCN_Open(target.c_str());
}
