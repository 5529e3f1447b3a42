// What the module got from its host and keeps for everybody.
#pragma once

#include "game/core/host_settings.h"

constexpr u32 GAM_NET_VERSION = 1000;

extern void* GAM_instance;                         // owner of the module's dialogs
extern float GAM_screen_width, GAM_screen_height;  // pixels, read anew each frame
extern s_GAM_Properties GAM_properties;            // the host's view settings
extern s_GAM_Controls GAM_controls;                // the player's key bindings
extern s_GUI_OPT_GENERAL_Settings GAM_general_options;
extern float g_GAM_AudioQuality;  // 0..1

const char* GAM_GetAppWindowName();
void GAM_set_Controls_Properties(const s_GAM_Controls* controls);
void GAM_Gvar_Init();    // the scripts' global variables
bool GAM_AlwaysFalse();  // "physics are off at the start", which no build of the game has
