#include "game/editor/settings.h"

s_ED_EditorSettings ED_settings;
