// Message boxes and the choosers for files and colours. They never wait for a person: the driver's queued answers are
// taken in order; without one the answer is the one that changes least.
#pragma once

#include "engine/desktop/windows.h"

enum e_MB : u32 {
  MB_OK = 0,
  MB_OKCANCEL = 1,
  MB_YESNOCANCEL = 3,
  MB_YESNO = 4,
  MB_ICONERROR = 0x10,
  MB_ICONQUESTION = 0x20,
};
int MessageBox(s_WND* owner, const char* text, const char* caption, u32 type);  // IDOK, IDCANCEL, IDYES, IDNO

enum e_OFN : u32 { OFN_OVERWRITEPROMPT = 2, OFN_ALLOWMULTISELECT = 0x200, OFN_FILEMUSTEXIST = 0x1000 };
struct s_OPENFILE {
  s_WND* owner = nullptr;
  const char *title = nullptr, *filter = nullptr;  // filter: "name\0*.ext\0...\0"
  const char *dir = nullptr, *def_ext = nullptr;
  const char* other_dir = nullptr;  // where a name to open may lie, too
  u32 flags = 0;
  // In: the name to begin with. Out: the whole game path; of several files the folder and the names, each with its zero
  // byte, and one more at the end. file_offset: where the name begins, behind the folder.
  char* file = nullptr;
  u32 file_size = 0;
  u16 file_offset = 0;
  DLGPROC hook = nullptr;  // runs the controls of `templ` inside the chooser
  const char* templ = nullptr;
};
bool GetOpenFileName(s_OPENFILE* what);  // true = chosen, false = cancelled
bool GetSaveFileName(s_OPENFILE* what);

bool ChooseColor(s_WND* owner, u32* colour, u32 custom[16]);  // 0x00BBGGRR; true = chosen
