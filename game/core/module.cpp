/*
 * Holds the module's shared settings for all its parts. Replacing the key bindings also passes the
 * mouse sensitivity on to the input engine, which keeps mouse settings of its own.
 */
#include "game/core/module.h"

#include "engine/input/input.h"
#include "game/core/script/globals.h"

void* GAM_instance = nullptr;
float GAM_screen_width = 0, GAM_screen_height = 0;
s_GAM_Properties GAM_properties;
s_GAM_Controls GAM_controls;
s_GUI_OPT_GENERAL_Settings GAM_general_options;

void GAM_Gvar_Init() { GAM_script_globals.BeginAnew(); }
bool GAM_AlwaysFalse() { return false; }

const char* GAM_GetAppWindowName() { return "Kestr-Engine-3 : Juntrava 2"; }

// `controls` must not be null. The mouse record starts at zero, so each call passes zero for
// everything in it but the sensitivity.
void GAM_set_Controls_Properties(const s_GAM_Controls* controls) {
  GAM_controls = *controls;
  s_INP_MouseProp mouse = {};
  mouse.sensitivity = GAM_controls.mouse_sens;
  INP_SetMouseProp(&mouse);
}
