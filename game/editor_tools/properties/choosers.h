// Dialogs in which the properties page lets the user choose an effect, a sound or a script.
#pragma once

#include <optional>
#include <string>

#include "game/scene/sound/sound_presets.h"

struct s_WND;

// Nothing, or an empty text: cancelled.
std::optional<u32> ED_PROPTAB_ChooseTextEffect();
std::optional<s_ED_NumberedName> ED_PROPTAB_ChooseSoundGroup();
std::string ED_ChooseNodeScript(const char* model_folder);   // as a node names its script; the folder may be empty
std::string ED_ChooseScriptFile(const std::string& preset);  // whole path

constexpr const char* ED_SCRIPT_FILTER = "Kestr-Engine-II Scripts (*.c)\0*.c;*.scr\0";

// A chooser's path as seen from that folder; of a file that lies elsewhere, from the game's.
std::string ED_PathBelow(std::string path, const std::string& folder);

// True = found, and only then is the last argument written. Letter case does not count.
bool ED_CB_FindString(s_WND* combo, const std::string& text, int* row);
bool ED_SNDSEC_SelectGroupById(i32 id, s_WND* combo, const char* file, int* row);
bool ED_SNDSEC_GetChosenGroupId(int row, s_WND* combo, const char* file, i32* id);
