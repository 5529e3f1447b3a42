// Archive that a map brings along, and the renderer's texture database, which depends on the archives in use.
#pragma once

bool GAM_SwitchLevelBF(const char* archive);  // null = none; false = it can't be used
