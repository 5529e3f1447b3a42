// The windows of the dedicated server and of the multiplayer test start.
#include "engine/desktop/templates.h"

// clang-format off
static const s_DialogRows rows{
    {"IDD_GAM_DEDICATED", R"(
      list   1004 suggested commands
      list   1244 console output
      edit   1052 command line
      text   1382 counts
      text   1383 rates
      text   1384 map
      button 1017 refresh
      button    1 OK
      button    2 cancel)"},

    {"IDD_GM_MP2", R"(
      title       Multiplayer game
      group     0 start a server
      combo  1379 map and mode | choose one
     +button    1 start
      combo  1396 preset; a file of the folder "ini\\mp" | choose one
     +button 1042 start
      group     0 join a server
      list   1244 in the local network | None has answered yet
      button 1074 join the chosen one
     +button 1075 search again
      button 1036
     +button 1037
     +button 1038
     +button 1039
     +button 1040
     +button 1041
      group     0
      button    2 cancel)"},
};
// clang-format on
