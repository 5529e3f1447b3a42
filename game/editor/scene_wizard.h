// Builds and saves the first state of a new level from what its designer chose.
#pragma once

void ED_SCN_RunWizard();
