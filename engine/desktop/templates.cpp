#include "engine/desktop/templates.h"

#include <strings.h>

#include <algorithm>
#include <charconv>

#include "engine/desktop/menus.h"

namespace {

// One line a control, in the order in which they stand in the dialog: its kind (see KINDS), its id and what it is for.
// Plain labels, and controls that nothing gives a meaning, have no words.
// clang-format off
constexpr s_TEMPLATE DIALOGS[] = {
    // ---- the editor panel and its pages ----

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

    {"IDD_ED_TAB_LM", R"(
      button 1036 compute lightmaps of the selection
      button 1037 compute all lightmaps
      button 1038 update plants
      button 1039 delete lightmaps of the selection
      button 1040 delete all lightmaps
      button 1041 delete cache
      button 1042 save obstacles
      button 1043 compute all shadow maps
      button 1044 compute shadow maps of the selection
      button 1045 select by lightmap numbers)"},

    // The controls of every kind of node at once; the page shows those that fit the selection.
    {"IDD_ED_TAB_PROPS", R"(
      edit           1052 light: red
      edit           1053 light: green
      edit           1054 light: blue
      edit           1055 light: radius
      edit           1056 light: constant falloff
      edit           1057 light: linear falloff
      edit           1058 light: inner cone angle
      edit           1059 light: outer cone angle
      edit           1070 object: lightmap density 1
      edit           1071 node: clip distance
      edit           1072 object: intensity of cast shadows
      edit           1073 object: lightmap density 2
      edit           1074 object: lightmap density 3
      edit           1076 object: directional light factor
      edit           1088 name of the entity
      edit           1097 event: sound
      edit           1099 event: effect
      edit           1101 event: effect parameter
      edit           1103 event: shortest pause
      edit           1106 event: random extra pause
      edit           1119 reflection: id
      edit           1122 waypoint: radius
      edit           1123 object: ambient light factor
      edit           1143 sector: ambient red
      edit           1145 sector: ambient green
      edit           1147 sector: ambient blue
      edit           1148 sector: sun red
      edit           1149 sector: sun green
      edit           1150 sector: sun blue
      edit           1151 sector: sun direction z
      edit           1152 sector: sun direction y
      edit           1153 sector: sun direction x
      edit           1157 sector: fog red
      edit           1158 sector: fog green
      edit           1159 sector: fog blue
      edit           1160 sector: fog start
      edit           1161 sector: fog end
      edit           1164 volume: radius
      edit           1168 scene: auxiliary red
      edit           1169 scene: auxiliary green
      edit           1170 scene: auxiliary blue
      edit           1173 scene: background fog red
      edit           1174 scene: background fog green
      edit           1175 scene: background fog blue
      edit           1176 scene: auxiliary value 1
      edit           1177 scene: auxiliary value 2
      edit           1184 volume: size x
      edit           1185 volume: size y
      edit           1186 volume: size z
      edit           1196 fauna: radius
      edit           1197 fauna: count
      edit           1201 fauna: alert radius factor
      edit           1204 portal: red
      edit           1205 portal: green
      edit           1206 portal: blue
      edit           1208 portal: closing distance
      edit           1209 portal: closing distance for items
      edit           1210 portal: distance where fading starts
      edit           1219 fauna: predator radius
      edit           1221 fauna: shot radius
      edit           1223 fauna: respawn time
      edit           1232 fauna: greatest height
      edit           1331 spectator camera: number of its caption
      edit           1347 volume: script
      edit           1422 sound portal: sound radius
      edit           1423 sound portal: damping when open
      edit           1424 sound portal: damping when closed
      edit           1425 sound portal: damping radius
      edit           2240 rain: value 1
      edit           2256 rain: value 2
      edit           2257 rain: value 3
      edit           2258 rain: value 4
      edit           2259 rain: value 5
      edit           2260 rain: value 6
      edit           2261 rain: value 7
      edit           2262 rain: value 8
      edit           2263 rain: value 9
      edit           2264 rain: red
      edit           2265 rain: green
      edit           2266 rain: blue
      edit           2267 rain: alpha
      edit           4374 sector: shadow value
      edit           4376 sector: shadow length
      edit           4521 event: animation file
      edit           7125 sound occluder: value
      edit           7127 sound occluder: factor
      edit           7648 sector: extra value 2
      edit           7651 sector: extra value 1
      edit           7747 portal: fourth distance
      edit           8943 node: script
      check          1049 LOD: force the chosen level
      check          1061 object: shadow
      check          1062 light: lightmap switch 1
      check          1063 light: lightmap switch 2
      check          1064 object: dynamic lighting
      check          1065 waypoint: is a circle
      check          1115
      check          1125 light: lightmap switch 3
      check          1126 object: shadow in lightmaps
      check          1127 object: only lightmaps
      check          1136 object: apply shadow map
      check          1200 fauna: collides
      check          1214 portal: closed
      check          1231 fauna: alerted by AI
      check          1243 AI polygon: switch of a walkable one
      check          1245 AI polygon: switch of a hole
      check          1351 sound portal: switch
      check          1509 portal: drawn
      check          2331 sound portal: modifies sounds
      check          3213 sound sector: inside
      check          3728 sound sector: holds what lies in no other
      check          5678
      check          8050 light: renderer switch 1
      check          8051 light: renderer switch 2
      check          8052 sector: ambient light on
      check          8053 sector: sun on
      check          8054 sector: fog on
      check          8055 corner: AI switch
      check          8056 scene: second fog switch
      check          9050 fauna: hemisphere
      check          9738 sector link mark
      check          9821 light: renderer switch 3
      check-three    1066 model: background
      check-three    1075 model: billboard
      check-three    1135 model: billboard about z
      check-three    1137
      check-three    1142 model: no distance limit
      button         1037 node: clip distance from the camera
      button         1038 player: choose script
      button         1039 player: remove script
      button         1040 fauna: add types
      button         1041 fauna: remove marked types
      button         1042 portal: closing distance from the camera
      button         1043 portal: items distance from the camera
      button         1044 portal: fading distance from the camera
      button         1180 sector: load lighting
      button         1181 sector: save lighting
      button         1217 link sectors
      button         1218 unlink marked sectors
      button         1226 portal: select its doubler
      button         1227 portal: add its doubler to the selection
      button         1237 portal: copy from its doubler
      button         1253 event: choose effect
      button         1257 event: choose sound
      button         1272 sector: sun direction from the camera
      button         1273 sector: reverse sun direction
      button         1326 respawn point: select all of the group
      button         1348 volume: choose script
      button         2227 rain: import
      button         2242 rain: export
      button         3231 sound portal: select its twin
      button         4232 sound portal: add its twin to the selection
      button         4423 sound portal: select all of its sector
      button         4522 event: choose animation file
      button         7277 node: choose script
      combo          1060 object: kind of lighting
      combo          1118 reflection: type
      combo          1121 object: DB type
      combo          1138 waypoint: stances allowed
      combo          1314 multiplayer helper: key
      combo          1315 multiplayer helper: group
      combo          1316 respawn point: group
      combo          1327 spectator camera: class
      combo          1338 model: group of level items
      combo          1340 model: level item
      combo          1342 danger: shape that starts it
      combo          1343 danger: shape that ends it
      combo          1346 volume: shape
      combo          1409 sound sector: preset
      combo          1410 sound sector: reverberation
      combo          1411 sound sector: loop
      combo          1412 sound sector: calm sounds
      combo          1414 sound sector: normal sounds
      combo          1415 sound sector: alarm sounds
      combo          1427 sound portal: preset
      combo          4373 sector: kind of shadow
      picture-button 1036 light: choose colour
      picture-button 1045 portal: choose colour
      picture-button 1046 sector: choose ambient colour
      picture-button 1047 sector: choose sun colour
      picture-button 1048 sector: choose fog colour
      picture-button 1051 scene: choose background fog colour
      picture-button 1959 scene: choose auxiliary colour
      picture-button 2241 rain: choose colour
      list           1090 LOD: distances; a double click edits one
      list-multi     1195 fauna: types
      list-multi     1216 linked sectors
      radio          1067 event: starts by itself
      radio          1068 event: starts on an impulse
      radio          1069
      updown         1274 volume: step or drag the radius
      updown         1275
      updown         1276
      updown         1277
      updown         1278
      group          1080 light colour
      group          1084 light range
      group          1085 spot light
      group          1089 name
      group          1091 levels of detail
      group          1092 ambient light of the sector
      group          1095 effect event
      group          1102 start of the effect
      group          1108 node
      group          1109 object lighting
      group          1110 light in lightmaps
      group          1111 waypoint
      group          1112 model
      group          1114 player
      group          1117 reflection
      group          1120 DB type
      group          1144 sun of the sector
      group          1155 fog of the sector
      group          1165 activation volume
      group          1166 auxiliary colour of the scene
      group          1171 background fog
      group          1182 corner
      group          1183 expected danger
      group          1187 AI polygon
      group          1189 sound event
      group          1190 pauses of the sound
      group          1194 fauna
      group          1203 portal
      group          1215 sector links
      group          1224 doubler of the portal
      group          1322 multiplayer helper
      group          1323 respawn point
      group          1328 spectator camera
      group          1398 sound sector
      group          1417 sound portal
      group          1439 rain
      group          4371 shadows in the sector
      group          7123 sound occluder
      group          7654 extra values of the sector
      group          9822 light in the renderer
      text           1077
      text           1078
      text           1079
      text           1081
      text           1082
      text           1083
      text           1086
      text           1087
      text           1093
      text           1094
      text           1096
      text           1098
      text           1100
      text           1104
      text           1105
      text           1107
      text           1113
      text           1116
      text           1124
      text           1146
      text           1154
      text           1156
      text           1162
      text           1163
      text           1167
      text           1172
      text           1178
      text           1179
      text           1198
      text           1199
      text           1202
      text           1207
      text           1211
      text           1212
      text           1213
      text           1220
      text           1222
      text           1225 portal: name of its doubler
      text           1228
      text           1229
      text           1230
      text           1233
      text           1234
      text           1235
      text           1236
      text           1238
      text           1239
      text           1240
      text           1241
      text           1242
      text           1244
      text           1254
      text           1255
      text           1256
      text           1310
      text           1317
      text           1318
      text           1324 respawn point: count in the group
      text           1329 spectator camera: caption
      text           1339
      text           1341
      text           1344
      text           1345
      text           1380
      text           1400
      text           1402
      text           1404
      text           1406
      text           1408
      text           1413
      text           1416
      text           1418
      text           1419
      text           1420
      text           1421
      text           1426
      text           1428
      text           1429
      text           1430 sound portal: counts
      text           1431 sound sector: counts
      text           2211
      text           2243
      text           2282
      text           2283
      text           2284
      text           2285
      text           2286
      text           2287
      text           2288
      text           2289
      text           4372
      text           4375
      text           4378
      text           4523
      text           6639
      text           7124
      text           7126
      text           7647
      text           7650
      text           7748
      text           8944 node: automatic script)"},

    {"IDD_ED_TAB_SCENE", R"(
      edit           1057 fog start
      edit           1058 fog end
      edit           1059 far clip distance
      edit           1060 auxiliary value 1
      edit           1061 auxiliary value 2
      edit           1122 auxiliary red
      edit           1123 auxiliary green
      edit           1124 auxiliary blue
      edit           1129 ambient red
      edit           1130 ambient green
      edit           1134 ambient blue
      edit           1135 sun red
      edit           1136 sun green
      edit           1137 sun blue
      edit           1138 sun direction x
      edit           1139 sun direction y
      edit           1140 sun direction z
      edit           1142 fog red
      edit           1143 fog green
      edit           1144 fog blue
      check          1049 fog on
      check          1050 second fog switch
      picture-button 1036 choose ambient colour
      picture-button 1037 choose auxiliary colour
      picture-button 1038 choose sun colour
      picture-button 1039 choose fog colour
      button         1040 sun direction from the camera
      button         1041 save lighting
      button         1042 reverse sun direction
      button         1043 load lighting
      updown         1121
      updown         1125
      updown         1132
      updown         1133
      updown         1141)"},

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

    {"IDD_ED_TAB_SCN_PROPS", R"(
      edit  1052 far clip distance
      edit  1053 sub-level name
      edit  1054 scene text
      edit  1055 LBM scale
      combo 1373 level setting: low, medium or high)"},

    {"IDD_ED_TAB_AIARRAY", R"(
      check 1049 draw a walkable polygon
      check 1050 draw a hole
      check 1051 weld selected vertices
      check 1052 weld to a target vertex
      check 1053 insert a vertex
      check 1054 select polygons of the selected vertices
      check 1055 select vertices of the selected polygons
      check 1056 keep only vertices of the selected polygons
      check 1057 give all polygons the clip distance
      check 1059 select near vertices
      edit  1122 weld distance
      edit  1123 edge snap distance
      edit  1124 pick radius
      edit  1125 clip distance)"},

    {"IDD_ED_TAB_WATTER", R"(
      combo          1445 water material
      edit           1448 red
      edit           1449 green
      edit           1450 blue
      edit           1459 fog start below the surface
      edit           1460 fog end below the surface
      edit           1461 value 3
      edit           1462 value 4
      edit           1463 depth
      edit           1465 value 6
      edit           1466 value 7
      edit           1469 renderer value 1
      edit           1470 renderer value 2
      edit           1471 renderer value 3
      edit           1472 renderer value 4
      edit           1473 renderer value 5
      edit           1474 renderer value 8
      edit           1475 renderer value 9
      edit           1476 renderer value 6
      edit           1477 renderer value 7
      picture-button 1451 choose colour
      button         1452 export
      button         1453 import
      button         1464 drop unused materials
      check          1478 renderer values act at once)"},

    // ---- other dialogs of the editor ----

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

    {"IDD_ED_LODEDIT", R"(
      edit   1091 distance
      button    3 show the old distance again
      button    1 OK
      button    2 cancel)"},

    {"IDD_ED_SCENEPROPS", R"(
      edit   1052 sub-level name
      button    1 OK
      button    2 cancel)"},

    {"IDD_ED_SCENELIGHT", R"(
      button    1 OK
      button    2 cancel)"},

    {"IDD_ED_COLLECTOR", R"(
      check  1049 collect models
      check  1050 collect textures
      check  1051 collect model sources
      check  1052 only the first valid texture
      check  1053 only the selection
      check  1054 build the folder tree
      check  1055 collect texture sources
      button    1 OK
      button    2 cancel)"},

    {"IDD_ED_EVENTSELECTATOR", R"(
      edit   1052 sound to look for
      edit   1053 effect to look for
      button    1 OK
      button    2 cancel)"},

    {"IDD_ED_ANIMEDITOR", R"(
      list   1124 animations
      list   1125 about the animation
      list   1126 events
      text   1433 path of the animation
      text   1434 name of equipment 1
      text   1435 name of equipment 2
      track  1092 time
      check  1049 loop
      check  1051 chosen event follows the time
      edit   1052 time
      edit   1053 speed
      edit   1127 weapon
      combo  1122 material
      combo  1397 level of detail
      button 1036 play
      button 1037 stop
      button 1038 play backwards
      button 1039 step back
      button 1040 remove animation
      button 1041 add animations
      button 1042 load body
      button 1043 to the start
      button 1044 step forward
      button 1045 to the end
      button 1046 add event
      button 1047 delete event
      button 1048 edit event
      button 1050 add all animations
      button 1054 look at the model
      button 1055 revert events
      button 1056 remove all animations
      button 1057 load head
      button 1058 choose equipment 1
      button 1059 choose equipment 2
      button 1074 face expressions
      button 1075 test lips
      button    2 cancel)"},

    {"IDD_ED_ANIMED_EVENTPROPS", R"(
      combo  1055 sound
      combo  1056 event
      combo  1133 bone
      edit   1053 time
      button    3 take the current time
      button    1 OK
      button    2 cancel)"},

    // ---- dialogs of the game and for developers ----

    {"IDD_CHOOSETEFF", R"(
      list   1014 effects
      list   1015 sub-effects
      button    1 OK
      button    2 cancel)"},

    {"IDD_RELOAD_WIZARD", R"(
      check  1033 reload sounds
      check  1034 reload weapons
      check  1035 reload materials
      check  1036 reload animations
      button    1 OK
      button    2 cancel)"},

    {"IDD_GAM_TEXOPTIM", R"(
      check  1185 delete sources
      check  1186 delete misplaced textures
      button 1187 run
      button    2 cancel)"},

    {"IDD_PATCHER", R"(
      edit   1057 folder for the patch
      edit   1193 folder of the new version
      text   1191 file in work
      text   1192 number of files
      text   1194 number of bytes
      button    1 OK
      button    2 cancel)"},

    {"IDD_GAM_WPTEST", R"(
      check  1051
      check  1053
      check  1054
      button 1036 test the AI array
      button 1038 test barrier animations (unsupported)
      button 1039 test respawn points
      text   1181 status
      text   1182 counts
      text   1183 hint
      button    2 cancel)"},

    {"IDD_GAM_FPSTEST", R"(
      edit   1122 metres between points
      edit   1123 critical frame rate
      edit   1124 good frame rate
      edit   1125 optimal frame rate
      edit   1126
      check  1049 draw the results
      button 1465 measure
      button 1466 keep the settings
      button 1467 show the report
      button    2 cancel)"},

    {"IDD_GAM_FPSRESULT", R"(
      edit-lines 1468 report
      button     1467 close
      button        2 cancel)"},

    {"IDD_WEAPONS", R"(
      list   1013 weapons
      button    1 OK
      button    2 cancel)"},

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

    // ---- dialogs by number ----

    // Grass editor, page "Global Fce".
    {"#102", R"(
      edit   1020 group 2: first count
      edit   1022 group 2: second count
      edit   1024 group 1: first count
      edit   1026 group 1: second count
      edit   1030 group 2: first minimum
      edit   1032 group 2: second minimum
      edit   1034 group 2: first maximum
      edit   1036 group 2: second maximum
      edit   1038 group 1: first minimum
      edit   1040 group 1: second minimum
      edit   1042 group 1: first maximum
      edit   1044 group 1: second maximum
      edit   1088 group 3: first count
      edit   1090 group 3: second count
      edit   1092 group 3: first minimum
      edit   1094 group 3: second minimum
      edit   1096 group 3: first maximum
      edit   1098 group 3: second maximum
      edit   1114 group 4: first count
      edit   1116 group 4: second count
      edit   1118 group 4: first minimum
      edit   1120 group 4: second minimum
      edit   1122 group 4: first maximum
      edit   1124 group 4: second maximum
      edit   1366 group 5: first count
      edit   1367 group 5: second count
      edit   1368 group 5: first minimum
      edit   1369 group 5: second minimum
      edit   1370 group 5: first maximum
      edit   1371 group 5: second maximum
      button 1074 group 2: random ranges
      button 1075 group 1: random ranges
      button 1100 group 3: random ranges
      button 1126 group 4: random ranges
      button 1372 group 5: random ranges)"},

    // Grass editor, page "Models".
    {"#103", R"(
      list-multi 1004 models of the type
      list-multi 1005 models in the folder
      button     1023 add marked models
      button     1024 remove marked models)"},

    // Grass editor.
    {"#104", R"(
      combo   1010 grass type
      edit    1028 global value
      edit    1048 name of the type
      tabs    1327 pages
      button     7 remove the type
      picture 1036
      button     1 OK
      button     2 cancel)"},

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

    // Camera editor.
    {"#166", R"(
      edit       1052 name of a new animation
      radio      1069 new animation has key frames
      radio      1070 new animation has a target
      check      1049 animate
      check      1060 step by keys
      tabs       1327 pages
      list-multi 1171 animations
      frame-bar  1173 frames and keys
      button     1036 new animation
      button     1037 delete animation
      button     1039 first frame
      button     1040 last frame
      button     1041 previous frame
      button     1042 next frame
      button     1043 play
      button     1044 save
      button     1045 load
      button     1175 settings)"},

    // Camera editor: settings.
    {"#168", R"(
      edit   1052 start frame
      edit   1122 end frame
      edit   1123 frames per second
      edit   1124 number of frames
      edit   1129 distance
      updown 1003 start frame
      updown 1006 end frame
      updown 1007 number of frames
      check  1049 loop
      check  1050
      check  1059 Space adds a key
      check  1060 show keys
      check  1061 show paths
      check  1062
      radio  1053
      radio  1054
      track  1092 mouse speed
      button 1179 OK
      button 1180 cancel)"},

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

    // Contour lines.
    {"#177", R"(
      edit   1052 metres between lines
      button    1 OK
      button    2 cancel)"},

    // Camera editor: moving many animation files.
    {"#178", R"(
      list   1000 files
      edit   1003 offset x
      edit   1004 offset y
      edit   1005 offset z
      button 1001 add files
      button 1006 move
      button 1007 remove file
      button 1037 read the offset from a file
      button 1180 close)"},

    // Selecting by lightmap numbers.
    {"#179", R"(
      edit   1052 index
      edit   1122 id
      button    1 OK
      button    2 cancel)"},

    // Player information.
    {"#184", R"(
      list   1244 players
      list   1265 about the player
      button 1036 view the player
      button 1038 debug the player
      button 1264 view and debug the player
      button    1 OK
      button    2 cancel)"},

    // Model information.
    {"#195", R"(
      edit-lines 1052 report
      button        1 OK)"},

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

    // Camera editor: renaming.
    {"#198", R"(
      edit   1004 new name
      button    1 OK
      button    2 cancel)"},

    // Camera editor, page "Keys".
    {"#199", R"(
      track  1092 ease before the key
      track  1241 ease after the key
      button 1038 add key
      button 1046 remove key
      button 1182 automatic tangent
      button 1184 zero tangent)"},

    // Camera editor, page "Edit".
    {"#201", R"(
      edit 1052 position x
      edit 1053 position y
      edit 1054 position z
      edit 1122 tangent length
      edit 1129 field of view in degrees)"},

    // Camera editor, page "Tools".
    {"#202", R"(
      check  1049 hide the preview object
      check  1050 view through the camera
      check  1051 follow the view
      check  1062 rotate all keys
      radio  1054 the mouse rotates
      radio  1059 the mouse moves
      button 1036 look at the camera
      button 1188 load a preview object
      button 1242 move many files)"},

    // Sound editor.
    {"#205", R"(
      list-sorted       1033 multisounds
      list-sorted       1244 sounds
      list-sorted-multi 1038 members of the multisound
      combo             1011 reaction
      track             1092 hearing distance
      track             1241 volume
      edit              1052 name of the sound
      edit              1122 file
      edit              1123 hearing distance
      edit              1124 volume
      edit              1129 name of the multisound
      check             1049 loop
      button               3 choose file
      button            1017 no members
      button            1032 delete sound
      button            1035 delete multisound
      button            1036 play or stop the sound
      button            1037 play or stop the multisound
      button            1039 all sounds as members
      button            1040 new sound
      button            1041 new multisound
      button            1042 invert members
      button               1 OK
      button               2 cancel)"},

    // Choosing a sound file.
    {"#208", R"(
      list-sorted 1244 files
      button         1 OK
      button         2 cancel)"},

    // Textures in archives.
    {"#209", R"(
      tree    1276 textures
      list    1340 chosen textures
      picture 1036 preview
      text    1341 title of the preview
      button     1 OK
      button     2 cancel)"},

    // Multiplayer game name and types.
    {"#211", R"(
      edit        1004 game name
      list-sorted 1244 game types
      button      1037 add type
      button      1038 delete type
      button      1039 edit type
      picture     1036 preview
      button         1 OK
      button         2 cancel)"},

    // One multiplayer game type.
    {"#212", R"(
      edit   1004 name
      edit   1122 text 1
      edit   1123 text 2
      edit   1124 text 3
      edit   1126 number
      edit   1127 ending 1: value 1
      edit   1128 ending 1: value 2
      edit   1129 ending 1: value 3
      edit   1130 ending 2: value 1
      edit   1131 ending 2: value 2
      edit   1132 ending 2: value 3
      edit   1133 ending 3: value 1
      edit   1134 ending 3: value 2
      edit   1135 ending 3: value 3
      edit   1136 script file
      check  1049 use ending 1
      check  1050 use ending 2
      check  1051 use ending 3
      combo  1342 choose script
      button    1 OK
      button    2 cancel)"},

    // Choosing a game type's script.
    {"#213", R"(
      list   1244 scripts
      button    1 OK
      button    2 cancel)"},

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

    // Duplicating a scene.
    {"#218", R"(
      list    1203 scenes of the level
      list    1244 levels
      edit    1052 new name
      picture 1343 picture
      button     1 OK
      button     2 cancel)"},

    // Choosing a sound from a group.
    {"#220", R"(
      list   1244 groups
      list   1245 sounds; choosing one plays it
      text   1434 id of the sound
      button    1 OK
      button    2 cancel)"},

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

    // Damage.
    {"#233", R"(
      track  1093 damage 2
      track  1094 damage 3
      track  1096
      track  7888 damage 1
      check  1050 damage on
      button    6 set all to none
      button    7 set all to a third
      button    8 set all to two thirds
      button    9 set all to full
      button    1 OK
      button    2 cancel)"},

    // Choosing a node's script.
    {"#234", R"(
      tree   1205 scripts
      edit   1344 text to find
      button 1036 find
      button    1 OK
      button    2 cancel)"},

    // Respawn groups.
    {"#236", R"(
      list   1244 groups
      button 1017 add
      button 1019 edit
      button 1384 delete
      button    1 OK
      button    2 cancel)"},

    // One respawn group.
    {"#237", R"(
      edit           1385 name
      edit           1386 most respawn points
      picture-button 1387 choose colour
      button            1 OK
      button            2 cancel)"},

    // Placement export, inside the file dialog.
    {"#238", R"(
      check 1049 only the selection)"},

    // Choosing a vehicle.
    {"#240", R"(
      list   1432 vehicles
      button    1 OK
      button    2 cancel)"},

    // Face expressions.
    {"#244", R"(
      track  1001 weight 4
      track  1002 weight 5
      track  1003 weight 6
      track  1004 weight 7
      track  1005 weight 8
      track  1006 weight 1
      track  1007 weight 2
      track  1008 weight 3
      track  1009 weight 9
      track  1010 weight 10
      edit   1134 name
      text   1487 value of weight 4
      text   1488 value of weight 5
      text   1489 value of weight 6
      text   1490 value of weight 7
      text   1491 value of weight 8
      text   1492 value of weight 1
      text   1494 value of weight 2
      text   1495 value of weight 3
      text   1496 value of weight 9
      text   1497 value of weight 10
      list   1011 expressions
      check  1017 switch 1
      check  1018 switch 2
      check  1019 switch 3
      check  1020 switch 4
      button 1012 store in the chosen expression
      button 1014 delete
      button 1015 save
      button 1016 load again
      button 1042 zero weight 2
      button 1045 zero weight 10
      button 1074 zero weight 3
      button 1100 zero weight 9
      button 1485 add
      button 1486 zero all weights
      button 1501 zero weight 4
      button 1502 zero weight 5
      button 1503 zero weight 6
      button 1504 zero weight 7
      button 1505 zero weight 8
      button 1506 zero weight 1
      button 1507 load from a file
      button 1508 save as)"},

    // Texture scaler.
    {"#245", R"(
      track  1092 scale of texture class 1
      track  1093 scale of texture class 2
      track  1094 scale of texture class 5
      track  1095 scale of texture class 7
      track  1096 scale of texture class 4
      track  1097 scale of texture class 3
      track  1098 scale of texture class 6
      button    1 OK
      button    2 cancel)"},
};
// clang-format on

struct s_KIND {
  const char* word;
  s_CTL_DEF def;
};
constexpr s_KIND KINDS[] = {
    {"text", {.kind = e_CTL::text}},
    {"group", {.kind = e_CTL::group}},
    {"edit", {.kind = e_CTL::edit}},
    {"edit-lines", {.kind = e_CTL::edit, .lines = true}},
    {"button", {.kind = e_CTL::button}},
    {"check", {.kind = e_CTL::check}},
    {"check-three", {.kind = e_CTL::check, .three = true}},
    {"radio", {.kind = e_CTL::radio, .radio_group = 1}},
    {"radio-second", {.kind = e_CTL::radio, .radio_group = 2}},
    {"list", {.kind = e_CTL::list}},
    {"list-sorted", {.kind = e_CTL::list, .sorted = true}},
    {"list-multi", {.kind = e_CTL::list, .multiple = true}},
    {"list-sorted-multi", {.kind = e_CTL::list, .sorted = true, .multiple = true}},
    {"combo", {.kind = e_CTL::combo}},
    {"picture", {.kind = e_CTL::picture}},
    {"picture-button", {.kind = e_CTL::picture, .is_button = true}},
    {"track", {.kind = e_CTL::track}},
    {"updown", {.kind = e_CTL::updown}},
    {"tree", {.kind = e_CTL::tree}},
    {"tabs", {.kind = e_CTL::tab}},
    {"frame-bar", {.kind = e_CTL::frame_bar}},
};

// Takes from `text` what stands before the next `end`, without the blanks in front.
std::string_view TakeUntil(std::string_view& text, char end) {
  text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
  const std::string_view taken = text.substr(0, text.find(end));
  text.remove_prefix(std::min(taken.size() + 1, text.size()));
  return taken;
}

s_CTL_DEF ParseControl(std::string_view line) {
  const std::string_view kind = TakeUntil(line, ' '), id = TakeUntil(line, ' ');
  s_CTL_DEF def;
  for (const s_KIND& k : KINDS)
    if (kind == k.word) def = k.def;
  std::from_chars(id.data(), id.data() + id.size(), def.id);
  def.purpose = line;
  return def;
}

}  // namespace

std::span<const s_TEMPLATE> AllDialogs() { return DIALOGS; }

const s_TEMPLATE* FindDialog(const char* templ) {
  for (const s_TEMPLATE& t : DIALOGS)
    if (templ && !strcasecmp(t.name, templ)) return &t;
  return nullptr;
}

std::vector<s_CTL_DEF> ParseTemplate(const char* controls) {
  std::vector<s_CTL_DEF> made;
  for (std::string_view rest = controls; !rest.empty();)
    if (const std::string_view line = TakeUntil(rest, '\n'); !line.empty()) made.push_back(ParseControl(line));
  return made;
}

s_MENU* LoadMenu(const char* name) {
  if (!name || strcasecmp(name, "#181")) return nullptr;
  s_MENU* tray = CreatePopupMenu();
  InsertMenuItem(tray, -1, 40434, "Restore");
  InsertMenuItem(tray, -1, 40435, "Close");
  s_MENU* menu = CreatePopupMenu();
  InsertSubMenu(menu, 0, "Tray", tray);
  return menu;
}
