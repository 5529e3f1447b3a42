// A changed scene that goes before its designer can be asked lies in a file of its own beside the saved one.
#pragma once

#include <string>

void ED_UNSAVED_Keep();             // of the open scene, also while a test game plays with it; nothing when it is saved
std::string ED_UNSAVED_TakeNews();  // the files that were kept since the last call, also by earlier runs; one a line
