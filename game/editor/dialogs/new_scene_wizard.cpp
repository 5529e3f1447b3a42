/*
 * Asks on two pages for a level folder, a sub-level name, a terrain and a sky, and shows the steps
 * while the scene is built. Both pages write into one s_ED_NewSceneChoice that belongs to the
 * caller; each window keeps its address as user data. The first page clears it and runs the second
 * as a dialog of its own. A confirmed second page ends the first with IDOK too, while a cancelled
 * one leads back to the name.
 */
#include "game/editor/dialogs/new_scene_wizard.h"

#include <algorithm>

#include "engine/core/text_helpers.h"
#include "engine/desktop/controls.h"
#include "engine/desktop/system.h"
#include "engine/files/paths.h"
#include "game/editor/dialogs/dialog_fields.h"
#include "game/editor/dialogs/small_dialogs.h"

namespace {

// SCENES and SKIES can share 1203 because the first is looked up on page one and the second on
// page two.
enum : int { LEVELS = 1244, SCENES = 1203, NAME = 1344, SKIES = 1203, TERRAINS = 1204, PICTURE = 1343 };

s_ED_NewSceneChoice& Choice(s_WND* dlg) { return *reinterpret_cast<s_ED_NewSceneChoice*>(GetUserData(dlg)); }

// False for a text that is empty or too long: a cut name could be another file's.
template <size_t SIZE>
bool Take(char (&field)[SIZE], const std::string& text) {
  // A field of 100 takes 99 characters and the closing zero; a text of 100 empties the field and
  // gives false.
  FMT_8(field, SIZE, "%s", text.size() < SIZE ? text : "");
  return *field;
}

// Skipping names that begin with a dot also drops "." and "..", which a search for folders finds.
// A linked folder counts as a folder.
std::vector<std::string> Names(const std::string& mask, bool folders) {
  std::vector<std::string> names;
  for (const s_FINDDATA& entry : FindFiles(mask.c_str()))
    if (entry.name[0] != '.' && bool(entry.attributes & (FILE_FOLDER | FILE_LINKED_FOLDER)) == folders)
      names.push_back(entry.name);
  return names;
}

void ListScenes(s_WND* dlg) {
  // The level is stored first, because the search below builds its path from the field and not
  // from the list.
  Take(Choice(dlg).level, ED_ListChoice(dlg, LEVELS));
  LST_Clear(GetDlgItem(dlg, SCENES));
  for (const std::string& file : Names(FMT_Text("Levels\\%s\\*.sco", Choice(dlg).level), false))
    LST_Add(GetDlgItem(dlg, SCENES), file.substr(0, file.rfind('.')).c_str());
}

void ListModels(s_WND* dlg, int id, const std::string& prefix, const char* chosen) {
  s_WND* list = GetDlgItem(dlg, id);
  for (const std::string& file : Names(FMT_Text("Levels\\%s\\*.bes", Choice(dlg).level), false))
    if (COM_TXT_strings_same_len(file.c_str(), prefix.c_str(), static_cast<u32>(prefix.size())))
      LST_Add(list, file.c_str());
  // A name that isn't in the list selects the first row instead.
  LST_SetSel(list, std::max(LST_Find(list, chosen), 0));
}

bool MayOverwrite(s_WND* dlg) {
  const std::string file = FMT_Text("Levels\\%s\\%s.sco", Choice(dlg).level, Choice(dlg).sub_level);
  return !FS_FileExists(file.c_str()) ||
         ED_AskYesNo(dlg, FMT_Text("File named '%s' already exists.\n\nOverwite ?", file).c_str(),
                     "This is a serious question!");
}

void LeaveModels(s_WND* dlg, bool confirmed) {
  // Both choices are stored before any check and on cancel too, so ListModels can select them
  // again when the designer comes back to this page.
  const bool terrain = Take(Choice(dlg).terrain, ED_ListChoice(dlg, TERRAINS));
  const bool sky = Take(Choice(dlg).sky, ED_ListChoice(dlg, SKIES));
  if (confirmed && !terrain) return ED_ErrorBox(dlg, "No terain BES file selected.");
  if (confirmed && !sky) return ED_ErrorBox(dlg, "No sky BES file selected.");
  if (confirmed && !MayOverwrite(dlg)) return;
  EndDialog(dlg, confirmed);
  // This page hid its parent when it opened. After a cancel the designer goes on there, so it has
  // to be visible again.
  ShowWindow(GetParent(dlg), SW_SHOW);
}

iptr ED_WIZARD_Page2DlgProc(s_WND* dlg, u32 msg, uptr w, iptr l) {
  if (msg == WM_INITDIALOG) {
    SetUserData(dlg, l);
    ShowWindow(GetParent(dlg), SW_HIDE);
    ListModels(dlg, TERRAINS, "TERRAIN_", Choice(dlg).terrain);
    ListModels(dlg, SKIES, "SKY_", Choice(dlg).sky);
    SetFocus(GetDlgItem(dlg, TERRAINS));
  }
  if (msg == WM_DRAWITEM) ED_DrawItemPicture(l, "new_scene_wizard2.tga");
  if (msg == WM_COMMAND && (LoWord(w) == IDOK || LoWord(w) == IDCANCEL)) LeaveModels(dlg, LoWord(w) == IDOK);
  return 0;
}

void GoOnToModels(s_WND* dlg) {
  // FS_IsSafeName reads the field that Take has just filled, so the order of the two tests
  // matters.
  if (!Take(Choice(dlg).sub_level, ED_GetItemText(dlg, NAME)) || !FS_IsSafeName(Choice(dlg).sub_level))
    return ED_ErrorBox(dlg, "Sub-level name expected.");
  if (ED_RunDialog("#216", ED_WIZARD_Page2DlgProc, &Choice(dlg), dlg) == IDOK) return EndDialog(dlg, IDOK);
  SetFocus(GetDlgItem(dlg, NAME));
}

}  // namespace

iptr ED_WIZARD_Page1DlgProc(s_WND* dlg, u32 msg, uptr w, iptr l) {
  if (msg == WM_INITDIALOG) {
    SetUserData(dlg, l);
    // Choice reads the user data, so this has to follow SetUserData.
    Choice(dlg) = {};
    s_WND* levels = GetDlgItem(dlg, LEVELS);
    for (const std::string& folder : Names("Levels\\*.*", true)) LST_Add(levels, folder.c_str());
    LST_SetSel(levels, 0);
    ListScenes(dlg);
    SetFocus(levels);
  }
  if (msg == WM_DRAWITEM) ED_DrawItemPicture(l, "new_scene_wizard1.tga");
  if (msg != WM_COMMAND) return 0;
  if (LoWord(w) == LEVELS && HiWord(w) == LBN_SELCHANGE) ListScenes(dlg);
  if (LoWord(w) == IDOK) GoOnToModels(dlg);
  if (LoWord(w) == IDCANCEL) EndDialog(dlg, 0);
  return 0;
}

iptr ED_WIZARD_ProgressDlgProc(s_WND* dlg, u32 msg, uptr w, iptr l) {
  if (msg == WM_DRAWITEM) ED_DrawItemPicture(l, "new_scene_wizard3.tga");
  // The number serves both as the command and as the id of the control that shows the text.
  if (msg != WM_COMMAND || LoWord(w) != ED_WIZARD_STEP) return 0;
  SetDlgItemText(dlg, ED_WIZARD_STEP, reinterpret_cast<const char*>(l));
  InvalidateRect(GetDlgItem(dlg, PICTURE), nullptr, 0);
  UpdateWindow(dlg);  // no message loop runs while the scene is built
  return 1;
}
