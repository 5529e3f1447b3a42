// The dialogs for developers.
#include "engine/desktop/templates.h"

// clang-format off
static const s_DialogRows rows{
    {"IDD_CHOOSETEFF", R"(
      title       Effect
      list   1014 effects
      list   1015 sub-effects
      button    1 OK
     +button    2 cancel)"},

    {"IDD_RELOAD_WIZARD", R"(
      title       Reload files
      check  1033 reload sounds
      check  1034 reload weapons
      check  1035 reload materials
      check  1036 reload animations
      button    1 OK
     +button    2 cancel)"},

    {"IDD_GAM_TEXOPTIM", R"(
      title       Optimise textures
      note        Lists pictures that a .dds file replaces, and textures outside the folders for them
      check  1185 delete the replaced ones
      check  1186 delete the misplaced ones
      button 1187 run
     +button    2 cancel)"},

    {"IDD_PATCHER", R"(
      title       Patch
      edit   1057 folder for the patch
      edit   1193 folder of the new version
      value  1191 file in work
      value  1192 files
      value  1194 bytes
      button    1 OK
     +button    2 cancel)"},

    {"IDD_GAM_WPTEST", R"(
      title       Ways of the AI
      note        The array wants one soldier alone: "creates players" off (Editor properties), Debug > a friend
      check  1051
      check  1053
      check  1054
      button 1036 test the AI array
     +button 1039 test respawn points
      text   1181 status
      text   1182 counts
      text   1183 hint
      group     0 without effect here; closed
      button 1038 test barrier animations
      group     0
      button    2 cancel)"},

    {"IDD_GAM_FPSTEST", R"(
      title       Frame rates
      note        Measured where soldiers walk, in the test game: F8, then F10 for its menus
      number 1122 measured every; metres
      number 1123 critical below; pictures a second
      number 1124 good from; pictures a second
      number 1125 optimal from; pictures a second
      check  1049 draw the results into the view
      group     0 kept, but without effect here; closed
      number 1126 value
      group     0
      button 1465 measure
     +button 1467 show the report
     +button 1466 keep the settings
     +button    2 cancel)"},

    {"IDD_GAM_FPSRESULT", R"(
      title       Frame rates
      edit-lines 1468 report
      button     1467 close
      button        2)"},

    {"IDD_WEAPONS", R"(
      title       Weapon
      list   1013 weapons
      button    1 OK
     +button    2 cancel)"},

    // Player information.
    {"#184", R"(
      title       Players
      list   1244 players
      list   1265 about the player | Choose one above
      button 1036 view him
     +button 1038 debug him
     +button 1264 both
      button    1 OK
     +button    2 cancel)"},

    // Choosing a vehicle.
    {"#240", R"(
      title       Vehicle
      list   1432 vehicles
      button    1 OK
     +button    2 cancel)"},
};
// clang-format on
