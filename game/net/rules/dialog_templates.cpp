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
      combo  1379 map
      combo  1396 preset
      list   1244 servers found
      button 1036 join fixed server 1
      button 1037 join fixed server 2
      button 1038 join fixed server 3
      button 1039 join fixed server 4
      button 1040 join fixed server 5
      button 1041 join fixed server 6
      button 1042 start the preset
      button 1074 join the chosen server
      button 1075 search again
      button    1 OK
      button    2 cancel)"},
};
// clang-format on
