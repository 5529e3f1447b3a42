// Tells the online services which game this is and asks whether they answer.
#pragma once

void GAM_GS_SetUp();
