// A changed scene also lies in a file of its own beside the saved one: whatever ends the program, only the last minute
// is lost.
#pragma once

#include <string>

void ED_UNSAVED_Tick();                         // in each frame of the editor: keeps that file fresh
std::string ED_UNSAVED_Write();                 // at once. Empty: nothing is unsaved, or it can't be written
void ED_UNSAVED_Drop();                         // the scene is saved, or given up
void ED_UNSAVED_Keep();                         // the scene goes before its designer can be asked: its file stays
void ED_UNSAVED_GoOn(const std::string& file);  // the open scene is the one that lies there; empty: in none

std::string ED_UNSAVED_TakeNews();  // the files that were kept since the last call, also by earlier runs; one a line
bool ED_UNSAVED_Open(const std::string& file);  // as the scene that it belongs to, with its changes still unsaved
