// The game's own console commands.
#pragma once

#include "engine/console/console.h"
#include "game/core/settings/console_command.h"

bool GAM_CNS_Init(bool only_maps);  // only_maps: the user's maps changed
void GAM_CNS_Release();
void GAM_CNS_RegisterKeywordList();
void GAM_CNS_RegisterDebugCommands();
void GAM_CNS_RegisterServerCommands();
void GAM_CNS_RegisterAdminCommands();
bool GAM_CNS_Callback(const s_CNS_exec* command, uptr level);
bool GAM_CNS_Execute(const s_CNS_exec* command, u32 level);
