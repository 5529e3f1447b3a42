// Quick saves: the keys for them, and what a mission saves by itself.
#pragma once

#include "base/types.h"

void GAM_QuickSaveKeys(float dt);
u32 GAM_WhyNoQuickSave();        // a text; 0: it can be saved
void GAM_QuickSave(bool stays);  // in a moment. stays: until the player deletes it; else three take turns
u32 GAM_WriteDueSave();          // before the game that asked for it stands still or ends; a text: why it isn't written
