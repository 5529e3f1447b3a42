// Archive that a map brings along, and the renderer's texture database, which depends on the archives in use.
#pragma once

// Null = none; false = it can't be used. One's own changes to levels count again.
bool GAM_SwitchLevelBF(const char* archive);
