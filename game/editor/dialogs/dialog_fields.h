// Numbers, files and pictures in the dialogs of the editor's tools.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/format.h"
#include "engine/desktop/choosers.h"

// What an edit begins with; text reads as 0.
float ED_GetItemFloat(s_WND* dlg, int id);
i32 ED_GetItemInt(s_WND* dlg, int id);
void ED_SetItemNumber(s_WND* dlg, int id, const char* format, s_FMT_Arg number);
void ED_EnableItem(s_WND* dlg, int id, bool on);
std::string ED_ListText(s_WND* list, int row);       // empty for no row
std::string ED_ListChoice(s_WND* dlg, int id);       // the selected row's
void ED_FillGroupChooser(s_WND* combo, i32 chosen);  // "None", which is -1, and the selection groups

void ED_DrawItemPicture(iptr draw_item, const char* picture);  // for WM_DRAWITEM; a file of dev\editor
void ED_ErrorBox(s_WND* owner, const char* text, const char* caption = "ERROR");
bool ED_AskYesNo(s_WND* owner, const char* text, const char* caption);

// The whole path that the user chose, empty = cancelled. The host's window owns the chooser.
std::string ED_ChooseOpenFile(s_OPENFILE, const std::string& preset = "");
std::vector<std::string> ED_ChooseOpenFiles(s_OPENFILE);
std::string ED_ChooseSaveFile(s_OPENFILE, const std::string& preset = "");
