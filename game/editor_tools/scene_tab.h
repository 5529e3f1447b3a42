// The panel's page for the scene's light.
#pragma once

#include <string>

void ED_SCENETAB_Fill();  // from the set in force; nothing while the page is closed

// Whole paths; empty = cancelled.
std::string ED_SCS_ChooseOpenFile();
std::string ED_SCS_ChooseSaveFile();
