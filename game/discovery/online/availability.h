// Tells the online services which game this is and asks whether they answer.
#pragma once

#include "base/types.h"

void GAM_GS_SetUp();
int GAM_GS_WaitAvailable(u32 ms);  // polls that long at most; 1: the services answer
