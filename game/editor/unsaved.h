// A changed scene also lies in a file of its own beside the saved one: whatever ends the program, only the last minute
// is lost.
#pragma once

#include <string>

#include "engine/files/held_file.h"

struct s_ED_UnsavedFile {
  std::string name;  // empty: none
  c_FS_HeldFile held;
  bool IsThere() const;
};

void ED_UNSAVED_Tick();          // in each frame of the editor: keeps that file fresh
std::string ED_UNSAVED_Write();  // at once; its name. Empty: nothing is unsaved, or it can't be written
void ED_UNSAVED_Drop();          // nothing is unsaved any more, or the scene is given up
void ED_UNSAVED_DropSaved();     // the scene is saved: also what it was opened from, if that was such a file
void ED_UNSAVED_Keep();          // the scene goes before its designer can be asked: its file stays

s_ED_UnsavedFile ED_UNSAVED_SetAside();  // another scene takes the place of this one, which comes back with its file
void ED_UNSAVED_GoOn(s_ED_UnsavedFile);

// The files that were kept and that no editor has open, also those of earlier runs; one a line. They are offered at
// each start until the designer has answered.
std::string ED_UNSAVED_GetNews();
void ED_UNSAVED_ForgetNews();
bool ED_UNSAVED_Open(const std::string& file);  // as the scene that it belongs to, with its changes still unsaved
