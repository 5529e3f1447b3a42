// The dialogs of the editor: its panel, the panel's pages and what they ask.
#include "engine/desktop/templates.h"

// clang-format off
static const s_DialogRows rows{
    {"IDD_ED_MAIN", R"(
      tabs   1034 pages
      text   1046 what is selected
      button    1 OK
      button    2 cancel)"},

    {"IDD_ED_TAB_TRANSFORM", R"(
      edit  1037 position x
      edit  1038 position y
      edit  1039 position z
      edit  1040 rotation x
      edit  1041 rotation y
      edit  1042 rotation z
      edit  1043 scale x
      edit  1045 scale y
      edit  1046 scale z
      edit  1050 scale of all axes
      text  1044 whether values are absolute or relative
      radio 1047
      radio 1048
      check 1049 scale all axes alike)"},

    {"IDD_ED_TAB_HISTORY", R"(
      list 1050 steps to undo and redo)"},

    {"IDD_ED_TAB_LIB", R"(
      combo      1065 library
      combo      1312 selection group
      list-multi 1066 models of the library
      picture    1072 preview
      button     1036 new library
      button     1037 add models
      button     1038 remove marked models
      button     1039 mark all
      button     1040 mark none
      button     1041 invert marks
      button     1042 default object properties
      button     1043 object properties from the selection
      button     1044 delete library
      button     1073 reset angles
      button     1074 reset sizes
      button     1075 reset distance
      text       1154 which object properties are used
      edit       1052 angle 1
      edit       1053 angle 2
      edit       1054 angle 3
      edit       1055 size 1 in percent
      edit       1057 size 2 in percent
      edit       1059 size 3 in percent
      edit       1061 distance in metres
      edit       1064 size 4 in percent
      edit       1122
      edit       1123
      edit       1124
      edit       1125
      edit       1126
      check      1049 use angle 1
      check      1050 use angle 2
      check      1051 use angle 3
      check      1056 use size 1
      check      1058 use size 2
      check      1060 use size 3
      check      1062 use distance
      check      1063
      check      1068 use size 4
      radio      1067
      radio      1069)"},

    {"IDD_ED_TAB_HELP", R"(
      list   1155 selection groups
      combo  1362 detail level of the group
      check  1049
      text   1156 ruler: distance from the pin
      text   1157 ruler: distance along x
      text   1158 ruler: distance along y
      text   1159 ruler: distance along z
      text   1160 ruler: measured x
      text   1161 ruler: measured y
      text   1162 ruler: measured z
      text   1163 ruler: sum of distances
      text   1250 most static lights on a selected object
      text   1251 most dynamic lights on a selected object
      button 1036 new group
      button 1037 delete group
      button 1038 select group
      button 1039 add group to the selection
      button 1040 update group from the selection
      button 1041 ruler: clear the sum
      button 1042 select lights)"},

    {"IDD_ED_TAB_LOG", R"(
      list  1244 log lines
      check 1049 follow new lines
      edit  1052 refresh period in milliseconds
      radio 1053 show all
      radio 1054 show errors
      radio 1055 show warnings
      radio 1056 show information)"},

    {"IDD_ED_TAB_BES_DATABASE", R"(
      tree    1270 models
      picture 1037 preview
      text    1052 model information 3
      text    1329 model information 1
      text    1330 model information 2
      edit    1122 text to find
      button  1036 scan again
      button  1038 texture database
      button  1039 find)"},

    // Its toolbar is made when it opens.
    {"IDD_ED_TOOLBAR", ""},

    {"IDD_SELECT", R"(
      edit       1052 only names that hold this
      list-multi 1244 entities, or the nodes in them while those are selected
      button     1039 mark all
      button     1040 mark none
      button     1041 invert marks
      button        1 select the marked ones
      button        2 cancel)"},

    {"IDD_HIDE", R"(
      list-multi 1244 kinds that show
      list-multi 1245 entities that are hidden
      button        1 OK
      button        2 cancel)"},

    {"IDD_ED_NEWLIB", R"(
      edit   1052 name
      button    1 OK
      button    2 cancel)"},

    {"IDD_ED_CREATELIGHT", R"(
      radio  1053 point light
      radio  1054 spot light
      check  1049
      button    1 OK
      button    2 cancel)"},

    {"IDD_ED_OPENBES", R"(
      picture 1036 preview)"},

    {"IDD_ED_PROPS", R"(
      check          1049 may edit scenery
      check          1050 may edit gameplay objects
      check          1051 may edit sounds
      check          1052 test game creates players
      check          1053 low detail
      check          1054 test game runs scripts
      check          1055 collision option
      check          1056
      check          1057
      check          1058 may edit scripts
      check          1059 all rights
      check          1060
      edit           1003 grid unit
      edit           1013 grid block
      edit           1122
      edit           1124
      edit           1129 grid field
      edit           1130 grid level
      combo          1189 difficulty
      picture-button 1036 choose grid colour
      picture-button 1038 choose background colour
      button            1 OK
      button            2 cancel)"},

    // Aligning the selection to a target.
    {"#115", R"(
      check        1003 position x
      check        1004 position y
      check        1005 position z
      check        1006 rotation x
      check        1007 rotation y
      check        1008 rotation z
      check        1009 scale x
      check        1010 scale y
      check        1011 scale z
      radio        1083 selection: low corner
      radio        1084 selection: centre
      radio        1085 selection: pivot
      radio        1086 selection: high corner
      radio-second 1087 target: low corner
      radio-second 1088 target: centre
      radio-second 1089 target: pivot
      radio-second 1090 target: high corner
      button          3 keep this and go on
      button          1 OK
      button          2 cancel)"},

    // Choosing fauna types.
    {"#172", R"(
      list-multi 1201 types
      button        1 OK
      button        2 cancel)"},

    // Choosing sectors to link.
    {"#175", R"(
      list-multi 1219 sectors
      button        3 link these as well
      button        5 cancel
      button     1218 link only these)"},

    // Dropping the selection.
    {"#196", R"(
      combo  1313 selection group
      edit   1052 offset
      button    1 OK
      button    2 cancel)"},

    // Browsing the model database.
    {"#197", R"(
      tree    1276 models
      list    1244 chosen files
      picture 1334 preview
      text    1331 model information 1
      text    1332 model information 2
      text    1333 model information 3
      button     3 scan again
      button  1328 done
      button     2 cancel)"},

    // New scene, page 1.
    {"#215", R"(
      list    1203 scenes of the level
      list    1244 levels
      edit    1344 name
      picture 1343 picture
      button     1 OK
      button     2 cancel)"},

    // New scene, page 2.
    {"#216", R"(
      list    1203 skies
      list    1204 terrains
      picture 1343 picture
      button     1 OK
      button     2 cancel)"},

    // New scene, progress.
    {"#217", R"(
      picture 1343 picture
      text    1346 current step)"},

    // Asking for a number.
    {"#228", R"(
      edit   1363 number
      button    1 OK
      button    2 cancel)"},

    // Snapping.
    {"#229", R"(
      picture-button 1004 snap to the grid
      picture-button 1006 snap to vertices
      picture-button 1007 snap to edges
      picture-button 1008 snap to faces
      check          1010 axis keys
      edit           1001 snap distance
      button            2 cancel)"},
};
// clang-format on
