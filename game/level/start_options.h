// What a game that is tried out from the editor may leave out; any other has it all.
#pragma once

#include "base/types.h"

struct s_GAM_StartOptions {
  u32 create_players = 1;  // the scene's characters
  u32 use_scripts = 1;     // the level script
  u32 use_object_scripts = 1;
  u32 collision_option = 1;  // e_COL_Files
};
extern s_GAM_StartOptions GAM_start_options;
