// Tells the online services which game this is and asks whether they answer.
#pragma once

#include "base/types.h"

constexpr i32 GS_PRODUCT = 10578;  // by which the presence service knows the game

enum e_GSAV_Result : int { GSAV_WAITING, GSAV_AVAILABLE, GSAV_UNAVAILABLE, GSAV_TEMPORARILY_UNAVAILABLE };

void GAM_GS_SetUp();
// The first result stays. A service that cannot be asked or stays silent counts as available.
e_GSAV_Result GSAV_Think();
int GAM_GS_WaitAvailable(u32 ms);  // polls that long at most; 1: the services answer
