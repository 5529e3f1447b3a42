// The dialogs of the editor: its panel, the panel's pages and what they ask.
#include "engine/desktop/templates.h"

// clang-format off
static const s_DialogRows rows{
    {"IDD_ED_MAIN", R"(
      panel       Editor
      text   1046 what is selected | Nothing is selected
      tabs   1034 pages; the right mouse button closes one, the menu Window brings it back
      button    1 OK
      button    2 cancel)"},

    {"IDD_ED_TAB_TRANSFORM", R"(
      text    1044 whether values are absolute or relative | Select something that can be moved to place it by numbers
      number  1037 position: x; metres
     +number  1038 y
     +number  1039 z
      number  1040 rotation: x; degrees
     +number  1041 y
     +number  1042 z
      number  1043 scale: x; percent
     +number  1045 y
     +number  1046 z
      check   1049 all axes alike; scales by the one factor below
      number  1050 factor; percent
      group      0 without effect here; closed
      radio   1047 first choice
     +radio   1048 second choice)"},

    {"IDD_ED_TAB_HISTORY", R"(
      list 1050 steps to undo and redo | Nothing has been done yet)"},

    {"IDD_ED_TAB_LIB", R"(
      combo      1065 library
      button     1036 new library
     +button     1044 delete library
      list-multi 1066 models; each click in the view places one of the marked ones, in turn | Empty: "Add models" fills it
      button     1037 add models
     +button     1038 remove marked
     +button     1039 mark all
     +button     1040 none
     +button     1041 invert
      picture    1072 preview
      group         0 kept, but without effect here; closed
      text       1154 which object properties are used
      button     1042 default properties
     +button     1043 from the selection
      check      1049 turn: x
     +edit       1052 angle about x
      check      1050 turn: y
     +edit       1053 angle about y
      check      1051 turn: z
     +edit       1054 angle about z
      button     1073 reset angles
      check      1056 size: x
     +edit       1055 size along x in percent
      check      1058 size: y
     +edit       1057 size along y in percent
      check      1060 size: z
     +edit       1059 size along z in percent
      check      1068 size: all
     +edit       1064 size along all axes in percent
      button     1074 reset sizes
      check      1062 distance: on
     +edit       1061 distance in metres
      button     1075 reset distance
      radio      1067 first way of placing
      radio      1069 second way of placing
      combo      1312 selection group
      check      1063 scene switch
      edit       1124 scene values: first
     +edit       1123 second
     +edit       1125 third
     +edit       1126 fourth
     +edit       1122 fifth)"},

    {"IDD_ED_TAB_HELP", R"(
      group     0 selection groups
      list   1155 groups; a double click selects one | None yet: "New group" keeps what is selected
      button 1036 new group
     +button 1037 delete
     +button 1038 select
     +button 1039 select as well
     +button 1040 update; to what is selected now
      combo  1362 detail level
      group     0 ruler
      note        The mode Ruler of the toolbar measures: a click sets the pin, the mouse shows the distance from it
      text   1156 distance from the pin
      text   1157 along x
     +text   1158 along y
     +text   1159 along z
      text   1160 measured x
     +text   1161 measured y
     +text   1162 measured z
      text   1163 sum of distances
      button 1041 clear the sum
      group     0 most lights on a selected object
      text   1250 static ones
     +text   1251 dynamic ones
      button 1042 select lights; those that shine on the selection
      group     0 without effect here; closed
      check  1049 switch of this page)"},

    {"IDD_ED_TAB_LOG", R"(
      radio 1053 all
     +radio 1054 errors
     +radio 1055 warnings
     +radio 1056 information
      list-log 1244 log | Nothing of that kind
      check 1049 follow new lines
      number 1052 look every; milliseconds)"},

    {"IDD_ED_TAB_BES_DATABASE", R"(
      find    1122 search
     +button  1039 find
      tree    1270 models
      picture 1037 preview
      value   1330 triangles
      text    1329 model information 1
     +text    1052 model information 2
      button  1036 scan again
     +button  1038 texture database)"},

    // Its toolbar is made when it opens.
    {"IDD_ED_TOOLBAR", ""},

    {"IDD_SELECT", R"(
      title           Select
      find-utf8  1052 search; only names that hold this
      list-multi 1244 entities; or the nodes in them while those are selected | Nothing has such a name
      button     1039 mark all
     +button     1040 mark none
     +button     1041 invert marks
      button        1 select
     +button        2 cancel)"},

    {"IDD_HIDE", R"(
      title           Hide and show
      list-multi 1244 kinds that show
      list-multi 1245 entities that are hidden | The scene is empty
      button        1 OK
     +button        2 cancel)"},

    {"IDD_ED_NEWLIB", R"(
      edit-utf8 1052 name
      button       1 OK
     +button       2 cancel)"},

    {"IDD_ED_CREATELIGHT", R"(
      title       New light
      radio  1053 point light
      radio  1054 spot light
      group     0 without effect here; closed
      check  1049 switch
      group     0
      button    1 OK
     +button    2 cancel)"},

    {"IDD_ED_OPENBES", R"(
      picture 1036 preview)"},

    {"IDD_ED_OPENSCENE", R"(
      picture 1036 preview
      text    1044 who saved it and when)"},

    {"IDD_ED_PROPS", R"(
      title               Editor properties
      group             0 what may be changed
      check          1059 everything
      check          1049 scenery
     +check          1050 gameplay objects
     +check          1051 sounds
     +check          1058 scripts
      group             0 test game (F8)
      check          1052 creates players
      check          1054 runs scripts; always, where it creates players
      combo          1189 difficulty
      group             0 grid
      number         1003 unit; metres
      number         1013 units in a block
      number         1129 blocks in the field
      number         1130 level above the ground
      picture-button 1036 colour
      group             0 view
      picture-button 1038 background colour
      check          1053 low detail; can be changed only while the scene is empty
      group             0 without effect here; closed
      check          1055 collision option
      check          1056 third start switch
      check          1060 level option
      check          1057 switch that is kept with two numbers
      number         1122 minutes
      number         1124 count
      group             0
      button            1 OK
     +button            2 cancel)"},

    // Aligning the selection to a target.
    {"#115", R"(
      title             Align
      check        1003 position: x
     +check        1004 y
     +check        1005 z
      check        1006 rotation: x
     +check        1007 y
     +check        1008 z
      check        1009 scale: x
     +check        1010 y
     +check        1011 z
      radio        1083 selection by its: low; the corner where x, y and z are least
     +radio        1084 centre
     +radio        1085 pivot
     +radio        1086 high; the corner where x, y and z are greatest
      radio-second 1087 to the target's: low; the corner where x, y and z are least
     +radio-second 1088 centre
     +radio-second 1089 pivot
     +radio-second 1090 high; the corner where x, y and z are greatest
      button          3 keep this and go on
     +button          1 OK
     +button          2 cancel)"},

    // Choosing fauna types.
    {"#172", R"(
      title           Animals
      list-multi 1201 kinds
      button        1 OK
     +button        2 cancel)"},

    // Choosing sectors to link.
    {"#175", R"(
      title           Sectors
      list-multi 1219 sectors | The scene has no sectors
      button        3 these as well
     +button     1218 only these
     +button        5 cancel)"},

    // Dropping the selection.
    {"#196", R"(
      title       Drop to the ground
      combo  1313 onto the selection group
      number 1052 above it; metres
      button    1 OK
     +button    2 cancel)"},

    // Browsing the model database.
    {"#197", R"(
      title        Models
      tree    1276 models; a double click chooses one
      picture 1334 preview
      value   1332 triangles
      text    1331 model information 1
     +text    1333 model information 2
      list    1244 chosen files | None yet: a double click on a model chooses it
      button     3 scan again
     +button  1328 done
     +button     2 cancel)"},

    // New scene, page 1.
    {"#215", R"(
      title        New scene
      picture 1343 picture
      list    1244 level
      list    1203 scenes that it has | None yet
      edit    1344 name of the new one
      button     1 go on
     +button     2 cancel)"},

    // New scene, page 2.
    {"#216", R"(
      title        New scene
      picture 1343 picture
      list    1203 sky
      list    1204 ground
      button     1 OK
     +button     2 cancel)"},

    // New scene, progress.
    {"#217", R"(
      title        New scene
      picture 1343 picture
      text    1346 current step)"},

    // Asking for a number.
    {"#228", R"(
      title       Number
      number 1363 number
      button    1 OK
     +button    2 cancel)"},

    // Snapping.
    {"#229", R"(
      title               Snap
      picture-button 1004 to: grid
     +picture-button 1006 points
     +picture-button 1007 edges
     +picture-button 1008 faces
      number         1001 distance; pixels within which it is drawn there
      check          1010 Ctrl and Shift keep it on an axis
      button            2 close)"},
};
// clang-format on
