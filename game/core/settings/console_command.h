// A row of a table of console commands.
#pragma once

#include "engine/console/console.h"

enum e_GAM_CNS_Level : u32 {
  CNS_LEVEL_LOCAL = 0,   // runs where it is typed
  CNS_LEVEL_ADMIN = 1,   // on the server, for administrators
  CNS_LEVEL_SERVER = 2,  // on the server, for everybody
};

struct s_GAM_Command {
  u32 id;  // any: the name tells two with the same one apart
  const char* name;
  e_GAM_CNS_Level level;
  const char* params;  // a letter each: n number, t text
  const char* help;    // their names :: what it does
  void (*run)(const s_CNS_exec* command);
  u32 flags = 0;
};
