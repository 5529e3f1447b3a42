/*
 * Wraps the window calls that the editor's tools repeat: field text to numbers and back, rows of
 * lists, message boxes and the system's file choosers. A chooser is described by an s_OPENFILE
 * passed by value; the functions here add owner, buffer and size to their own copy, run it and
 * call INP_Clear before they look at the outcome. Results come back as strings, so no caller
 * handles the buffer.
 */
#include "game/editor/dialogs/dialog_fields.h"

#include <cstring>

#include "engine/desktop/controls.h"
#include "engine/files/images.h"
#include "engine/input/input.h"
#include "game/editor/dialogs/small_dialogs.h"
#include "game/editor/panel/panel.h"
#include "game/editor_tools/property_page.h"
#include "game/scene/selection_groups.h"

float ED_GetItemFloat(s_WND* dlg, int id) { return ED_TextToFloat(ED_GetItemText(dlg, id)); }
i32 ED_GetItemInt(s_WND* dlg, int id) { return ED_TextToInt(ED_GetItemText(dlg, id)); }

void ED_SetItemNumber(s_WND* dlg, int id, const char* format, s_FMT_Arg number) {
  SetDlgItemText(dlg, id, FMT_TextV(format, &number, 1).c_str());
}

void ED_EnableItem(s_WND* dlg, int id, bool on) { EnableWindow(GetDlgItem(dlg, id), on); }

std::string ED_ListText(s_WND* list, int row) {
  char text[1024] = {};
  LST_Text(list, row, text, sizeof text);
  return text;
}

std::string ED_ListChoice(s_WND* dlg, int id) { return ED_ListText(GetDlgItem(dlg, id), LST_Sel(GetDlgItem(dlg, id))); }

// Row 0 is "None", so group i stands in row i + 1: chosen -1 selects row 0, chosen 2 selects row
// 3. Code that reads the row back has to subtract 1.
void ED_FillGroupChooser(s_WND* combo, i32 chosen) {
  LST_Clear(combo);
  LST_Add(combo, "None");
  for (const s_ED_SelGroup& group : ED_sel_groups.groups) LST_Add(combo, group.name.c_str());
  LST_SetSel(combo, chosen + 1);
}

void ED_DrawItemPicture(iptr draw_item, const char* picture) {
  COM_DrawImageHDC(reinterpret_cast<const s_DRAWITEM*>(draw_item)->dc, FMT_Text("dev\\editor\\%s", picture).c_str(), 0,
                   0);
}

void ED_ErrorBox(s_WND* owner, const char* text, const char* caption) {
  MessageBox(owner, text, caption, MB_ICONERROR);
}

bool ED_AskYesNo(s_WND* owner, const char* text, const char* caption) {
  return MessageBox(owner, text, caption, MB_YESNO | MB_ICONQUESTION) == IDYES;
}

static std::string ChooseFile(bool (*chooser)(s_OPENFILE*), s_OPENFILE what, const std::string& preset) {
  // Works both ways: the preset goes in as the suggested name and the chosen path comes back in
  // the same buffer.
  char path[260];
  FMT_8(path, sizeof path, "%s", preset);
  what.owner = ED_MainWindow();
  what.file = path;
  what.file_size = sizeof path;
  const bool chosen = chooser(&what);
  INP_Clear();
  return chosen ? path : "";
}

std::string ED_ChooseOpenFile(s_OPENFILE what, const std::string& preset) {
  return ChooseFile(GetOpenFileName, what, preset);
}
std::string ED_ChooseSaveFile(s_OPENFILE what, const std::string& preset) {
  return ChooseFile(GetSaveFileName, what, preset);
}

std::vector<std::string> ED_ChooseOpenFiles(s_OPENFILE what) {
  constexpr u32 ROOM = 131332;  // a thousand long names
  // The extra char lies beyond the size told to the chooser and stays zero, so the walk over the
  // names ends even when the buffer is full.
  std::vector<char> names(ROOM + 1);
  what.owner = ED_MainWindow();
  what.flags |= OFN_ALLOWMULTISELECT;
  what.file = names.data();
  what.file_size = ROOM;
  const bool chosen = GetOpenFileName(&what);
  INP_Clear();
  if (!chosen) return {};
  // Several files arrive as folder, zero, name, zero, name and a double zero; a single file
  // arrives as one whole path. The char before file_offset is the zero or the backslash, so
  // dropping it leaves the folder in both cases: for g\anims the offset is 8 and the folder 7
  // chars long.
  const std::string folder = std::string(names.data(), what.file_offset - 1u) + '\\';
  std::vector<std::string> paths;
  for (const char* name = &names[what.file_offset]; *name; name += strlen(name) + 1) paths.push_back(folder + name);
  return paths;
}
