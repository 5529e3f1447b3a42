// Tells the online services which game this is and asks whether they answer.
#pragma once

#include "base/types.h"

enum e_GSAV_Result : int { GSAV_WAITING, GSAV_AVAILABLE, GSAV_UNAVAILABLE, GSAV_TEMPORARILY_UNAVAILABLE };

void GAM_GS_SetUp();
void GSAV_Init(const char* game, const char* secret);  // keeps both and sends the question

// The first result stays. A service that cannot be asked, or not yet, or stays silent counts as available.
e_GSAV_Result GSAV_Think();
bool GSAV_Poll();                   // true: there is a result
bool GAM_GS_WaitAvailable(u32 ms);  // polls that long at most; true: the services answer
