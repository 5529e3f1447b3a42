// The dialogs of the editor's tools, and the panel's pages that belong to them.
#include "engine/desktop/templates.h"

// clang-format off
static const s_DialogRows rows{
    {"IDD_ED_TAB_LM", R"(
      button 1037 compute the light of all that stands still
      button 1036 compute it for the selection
      button 1040 delete all computed light
      button 1039 delete that of the selection
      button 1043 compute shadow maps, by which plants and objects find the shade
      button 1044 the same for the selection
      button 1038 light the plants; a test game must have sown them
      button 1041 delete the generator's cache
      button 1042 save the selection as obstacles for the generator
      button 1045 select the object of a light file)"},

    // The controls of every kind of node at once; the page shows the groups that fit the selection.
    {"IDD_ED_TAB_PROPS", R"(
      group          1089 entity
      edit           1088 name, by which scripts find it

      group          1108 node
      edit           1071 metres beyond which it is not drawn; 0 = always drawn
      button         1037 take that distance from the camera
      edit           8943 script
      button         7277 choose the script
      text           8944 the script that lies beside its model
      text           1107
      text           6639

      group          1109 lighting of the object
      combo          1060 kind of lighting
      check          1061 casts a shadow
      edit           1072 strength of that shadow in percent
      check          1064 is dynamic
      check          1126 casts a shadow into the shadow map
      check          1136 takes shadows from the shadow map
      check          1115 no smoothing
      check          1127 only there for computing lightmaps
      edit           1070 lightmap density 1
      edit           1073 lightmap density 2, at least the first
      edit           1074 lightmap density 3, at least the second
      edit           1076 factor of the sun's light
      edit           1123 factor of the ambient light
      text           1094
      text           1113
      text           1116
      text           1124
      text           1310
      text           1429

      group          1117 reflection
      combo          1118 its part in reflections
      edit           1119 number of the reflection

      group          1120 DB type
      combo          1121 how its box is kept

      group          9822 light in the renderer
      check          8051 second switch
      check          9821 third switch

      group          1080 colour of the light
      edit           1052 red, 0 to 255
      edit           1053 green
      edit           1054 blue
      picture-button 1036 choose it; with Shift from the view
      text           1077
      text           1078
      text           1079

      group          1084 range of the light
      edit           1055 radius in metres
      edit           1056 constant falloff
      edit           1057 linear falloff
      text           1081
      text           1082
      text           1083

      group          1085 spot light
      edit           1058 inner cone in degrees
      edit           1059 outer cone in degrees
      text           1086
      text           1087

      group          1110 light in lightmaps
      check          1062 first switch
      check          1063 second switch
      check          1125 third switch

      check          8050 first switch of the light in the renderer

      group          1092 ambient light of the sector
      check          8052 on
      edit           1143 red, 0 to 255
      edit           1145 green
      edit           1147 blue
      picture-button 1046 choose the colour; with Shift from the view
      text           1093

      group          1144 sun of the sector
      check          8053 on
      edit           1148 red, 0 to 255
      edit           1149 green
      edit           1150 blue
      picture-button 1047 choose the colour; with Shift from the view
      edit           1153 direction x
      edit           1152 direction y
      edit           1151 direction z
      button         1272 shine where the camera looks
      button         1273 reverse the direction
      text           1146
      text           1154

      group          1155 fog of the sector
      check          8054 on
      edit           1157 red, 0 to 255
      edit           1158 green
      edit           1159 blue
      picture-button 1048 choose the colour; with Shift from the view
      edit           1160 begins at, metres
      edit           1161 hides all at, metres
      text           1156
      text           1162
      text           1163

      group          7654 extra values of the sector
      edit           7651 first
      edit           7648 second
      text           7647
      text           7650

      group          4371 shadows of characters in the sector
      combo          4373 shape
      edit           4374 darkness
      edit           4376 length
      text           4372
      text           4375
      text           4378

      button         1180 load the sector's light and fog
      button         1181 save the sector's light and fog

      group          1091 levels of detail
      list           1090 up to which distance each is shown; a double click edits it
      check          1049 show the chosen level whatever the distance
      check          5678 no fading between levels

      group          1166 auxiliary colour of the scene
      edit           1168 red, 0 to 255
      edit           1169 green
      edit           1170 blue
      picture-button 1959 choose it; with Shift from the view
      text           1167

      group          1171 fog of the background
      check          8056 second fog switch
      edit           1176 auxiliary value 1
      edit           1177 auxiliary value 2
      edit           1173 red, 0 to 255
      edit           1174 green
      edit           1175 blue
      picture-button 1051 choose the colour; with Shift from the view
      text           1172
      text           1178
      text           1179

      group          1165 activation volume
      combo          1346 shape
      edit           1164 radius of the sphere in metres
      updown         1274 step or drag the radius
      edit           1184 size x of the box in metres
      edit           1185 size y
      edit           1186 size z
      updown         1277 arrows beside size x
      updown         1276 arrows beside size y
      updown         1275 arrows beside size z
      edit           1347 script
      button         1348 choose the script
      text           1241
      text           1242
      text           1244

      group          1095 effect event
      edit           1099 number of the effect
      button         1253 choose the effect
      edit           1101 parameter of the effect
      text           1098
      text           1100

      group          1102 start of the effect
      radio          1067 by itself
      radio          1068 on each impulse
      radio          1069 repeatedly after the first impulse

      group          1189 sound event
      edit           1097 number of the sound
      button         1257 choose the sound
      edit           4521 camera path that the sound runs along
      button         4522 choose the path
      text           1096
      text           4523

      group          1190 pauses of the sound
      edit           1103 shortest, seconds
      edit           1106 at most so much longer
      text           1104
      text           1105

      group          1111 waypoint
      check          1065 is a circle
      edit           1122 radius of the circle in metres
      updown         1278 arrows beside the radius
      combo          1138 stances allowed
      text           1207

      group          1112 model
      check-three    1066 is background
      check-three    1075 turns to the camera
      check-three    1135 turns to the camera about z
      check-three    1137 switch for the renderer
      check-three    1142 no distance limit
      combo          1338 group of level items
      combo          1340 level item
      text           1339
      text           1341
      text           1380

      group          1114 player
      button         1038 choose his script
      button         1039 remove his script

      group          1194 fauna
      list-multi     1195 kinds of animals; *name*: only in some of the selected
      button         1040 add kinds
      button         1041 remove the marked kinds
      edit           1197 number of animals
      edit           1196 radius in metres
      edit           1232 greatest height in metres
      edit           1219 they flee from people within, metres
      edit           1221 they flee from shots within, metres
      edit           1201 factor of the radius when alerted
      edit           1223 seconds until they come back
      check          9050 only in the upper half of the sphere
      check          1200 they collide
      check          1231 the AI's soldiers alert them, too
      text           1198
      text           1199
      text           1202
      text           1220
      text           1222
      text           1228
      text           1229
      text           1230
      text           1233
      text           1234
      text           1235

      group          1203 portal
      check          1214 closed
      check          1509 drawn
      edit           1208 closes beyond, metres
      button         1042 take that distance from the camera
      edit           1209 closes for items beyond, metres
      button         1043 take that distance from the camera
      edit           1210 begins to fade at, metres
      button         1044 take that distance from the camera
      edit           7747 fourth distance, 0 to 90
      edit           1204 red when closed, 0 to 255
      edit           1205 green
      edit           1206 blue
      picture-button 1045 choose the colour; with Shift from the view
      button         1237 copy the values of its doubler
      text           1211
      text           1212
      text           1213
      text           1254
      text           1255
      text           1256
      text           7748

      group          1224 doubler: the same opening in the next sector
      text           1225 its name
      button         1226 select it instead
      button         1227 select it as well

      group          1322 multiplayer helper
      combo          1315 group
      combo          1314 what it becomes in the game
      text           1317
      text           1318

      group          1323 respawn point
      combo          1316 group
      text           1324 points in the group, and the most
      button         1326 select all points of the group
      text           1236
      text           1238

      group          1328 spectator camera
      combo          1327 class
      edit           1331 number of its caption's text; 0 = not offered to spectators
      text           1329 that text
      text           1239
      text           1240

      group          1182 corner for the AI
      check          8055 only for crouching

      group          1183 expected danger
      combo          1342 shape of the area where it begins
      combo          1343 shape of the area where it ends
      text           1344
      text           1345

      group          1187 AI polygon
      check          1243 walkable one: ways lead only down its slope
      check          1245 hole: blocks only when a script says so

      group          1398 sound sector
      combo          1409 preset
      combo          1410 reverberation
      combo          1411 background loop
      combo          1412 sounds while it is calm
      combo          1414 usual sounds
      combo          1415 sounds during a fight
      check          3213 is indoors
      check          3728 holds whatever lies in no other sector
      text           1431 counts
      text           1400
      text           1402
      text           1404
      text           1406
      text           1408
      text           1413
      text           1416

      group          1417 sound portal
      combo          1427 preset
      edit           1422 radius of its sound in metres
      edit           1423 damping when open, percent
      edit           1424 damping when closed, percent
      edit           1425 radius of the damping in metres
      check          1351 switch for the sound system
      check          2331 modifies sounds
      button         3231 select its twin instead
      button         4232 select its twin as well
      button         4423 select all portals of its sector
      text           1430 counts
      text           1418
      text           1419
      text           1420
      text           1421
      text           1426
      text           1428

      group          7123 sound occluder
      edit           7125 value for the sound system
      edit           7127 share of the sound that gets through
      text           7124
      text           7126

      group          1439 rain
      edit           2240 size of a cell in metres
      edit           2256 metres between landing places
      edit           2257 drops start so high above the camera
      edit           2258 greatest step in the ground between landing places
      edit           2259 scatter of the direction
      edit           2260 metres that a drop falls in a second
      edit           2261 density
      edit           2262 length of a drop in metres
      edit           2263 half width of a drop in metres
      edit           2264 red, 0 to 255
      edit           2265 green
      edit           2266 blue
      edit           2267 opacity
      picture-button 2241 choose the colour; with Shift from the view
      button         2227 load these values
      button         2242 save these values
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

      group          1215 sectors that it belongs to
      list-multi     1216 their names; *name*: only some of the selected
      button         1217 choose sectors
      button         1218 leave the marked sectors
      check          9738 mark it and its parts as inside a sector)"},

    {"IDD_ED_TAB_SCENE", R"(
      picture-button 1036 choose the ambient colour; with Shift from the view
      edit           1129 ambient red, 0 to 255
      edit           1130 ambient green
      edit           1134 ambient blue
      picture-button 1038 choose the sun's colour; with Shift from the view
      edit           1135 sun red, 0 to 255
      edit           1136 sun green
      edit           1137 sun blue
      edit           1138 sun direction x
      edit           1139 sun direction y
      edit           1140 sun direction z
      button         1040 shine where the camera looks
      button         1042 reverse the sun's direction
      check          1049 fog on
      check          1050 second fog switch
      edit           1057 fog begins at, metres
      updown         1121 step it
      edit           1058 fog hides all at, metres
      updown         1132 step it
      picture-button 1039 choose the fog's colour; with Shift from the view
      edit           1142 fog red, 0 to 255
      edit           1143 fog green
      edit           1144 fog blue
      edit           1059 the game's camera sees so far, metres
      updown         1133 step it
      edit           1060 auxiliary value 1
      updown         1125 step it
      edit           1061 auxiliary value 2
      updown         1141 step it
      picture-button 1037 choose the auxiliary colour; with Shift from the view
      edit           1122 auxiliary red, 0 to 255
      edit           1123 auxiliary green
      edit           1124 auxiliary blue
      button         1041 save this lighting
      button         1043 load a lighting)"},

    {"IDD_ED_TAB_SCN_PROPS", R"(
      edit  1052 the game's camera sees so far, metres; Enter sets it
      edit  1053 sub-level, which names the data folder; Enter sets it
      edit  1054 description of the scene
      edit  1055 scale of the level's map picture
      combo 1373 detail level of the scene)"},

    {"IDD_ED_TAB_AIARRAY", R"(
      check 1049 draw walkable polygons: click the corners, then the first again; Esc discards
      check 1050 draw holes in them, likewise
      check 1053 insert vertices: click near an edge
      edit  1123 how near, metres
      check 1052 move the selected vertices onto the one clicked next
      check 1051 weld the selected vertices
      edit  1122 that are at most so far apart, metres
      check 1059 a click on a vertex also selects those at its place
      edit  1124 the same place is within, metres
      check 1054 select the polygons of the selected vertices
      check 1055 select the vertices of the selected polygons
      check 1056 keep only the vertices whose polygons are selected
      edit  1125 metres beyond which polygons are not drawn; 0 = always drawn
      check 1057 give all polygons that distance)"},

    {"IDD_ED_TAB_WATTER", R"(
      combo          1445 water material
      button         1464 list the materials that the scene uses now
      picture-button 1451 choose the colour under water; with Shift from the view
      edit           1448 red, 0 to 255
      edit           1449 green
      edit           1450 blue
      edit           1459 fog under water begins at, metres
      edit           1460 it hides all at, metres
      edit           1463 the water reaches so far below its surface, metres
      edit           1461 spare value 1 of the material
      edit           1462 spare value 2
      edit           1465 spare value 3
      edit           1466 spare value 4
      button         1452 save these values
      button         1453 load these values
      check          1478 hand the values below to the renderer
      edit           1469 water value 1 of the renderer
      edit           1470 water value 2 of the renderer
      edit           1471 water value 3 of the renderer
      edit           1472 water value 4 of the renderer
      edit           1473 water value 5 of the renderer
      edit           1476 water value 6 of the renderer
      edit           1477 water value 7 of the renderer
      edit           1474 water value 8 of the renderer
      edit           1475 water value 9 of the renderer)"},

    {"IDD_ED_LODEDIT", R"(
      edit   1091 metres; 0 = no limit
      button    3 take it from the camera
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
      check  1049 copy models and their scripts into the folder "Collect"
      check  1051 copy the models' sources
      check  1050 copy textures
      check  1052 of each only the first file that is found
      check  1055 copy the textures' sources
      check  1053 only what the selection uses
      check  1054 keep their folders
      button    1 OK
      button    2 cancel)"},

    {"IDD_ED_EVENTSELECTATOR", R"(
      edit   1052 select the events with this sound number; empty = any
      edit   1053 and this effect number; empty = any
      button    1 OK
      button    2 cancel)"},

    {"IDD_ED_ANIMEDITOR", R"(
      list   1124 animations, number of events; *: no events file, !: changed since that was saved
      text   1433 path of the animation
      list   1125 about the animation
      button 1041 add animations
      button 1050 add all animations
      button 1040 remove it from the list
      button 1056 empty the list
      track  1092 time, 0 to 1000
      edit   1052 time in seconds, while stopped
      edit   1053 speed in percent
      check  1049 loop
      button 1036 play
      button 1037 stop
      button 1038 play backwards
      button 1043 to the start
      button 1039 step back
      button 1044 step forward
      button 1045 to the end
      list   1126 events: what the ground does | sound | bone; saved at each change
      button 1046 add an event
      button 1048 edit the event
      button 1047 delete the event
      check  1051 the event moves with the time
      button 1055 take back all changes since the animation was chosen
      combo  1122 material of the ground
      button 1054 look at the character
      button 1042 load a body
      button 1057 load a head
      button 1058 choose what the body wears; cancelling takes it off
      text   1434 that file
      button 1059 choose what the head wears
      text   1435 that file
      edit   1127 number of the weapon; 0 = none
      combo  1397 level of detail
      button 1074 face expressions
      button 1075 let him speak
      button    2 close)"},

    {"IDD_ED_ANIMED_EVENTPROPS", R"(
      combo  1056 what the ground does
      combo  1055 sound
      combo  1133 bone at which it happens
      edit   1053 time in seconds
      button    3 take the current time
      button    1 OK
      button    2 cancel)"},

    // Grass editor, page "Global Fce".
    {"#102", R"(
      edit   1024 group 1: first count
      edit   1038 group 1: first minimum
      edit   1042 group 1: first maximum
      edit   1026 group 1: second count
      edit   1040 group 1: second minimum
      edit   1044 group 1: second maximum
      button 1075 group 1: random ranges
      edit   1020 group 2: first count
      edit   1030 group 2: first minimum
      edit   1034 group 2: first maximum
      edit   1022 group 2: second count
      edit   1032 group 2: second minimum
      edit   1036 group 2: second maximum
      button 1074 group 2: random ranges
      edit   1088 group 3: first count
      edit   1092 group 3: first minimum
      edit   1096 group 3: first maximum
      edit   1090 group 3: second count
      edit   1094 group 3: second minimum
      edit   1098 group 3: second maximum
      button 1100 group 3: random ranges
      edit   1114 group 4: first count
      edit   1118 group 4: first minimum
      edit   1122 group 4: first maximum
      edit   1116 group 4: second count
      edit   1120 group 4: second minimum
      edit   1124 group 4: second maximum
      button 1126 group 4: random ranges
      edit   1366 group 5: first count
      edit   1368 group 5: first minimum
      edit   1370 group 5: first maximum
      edit   1367 group 5: second count
      edit   1369 group 5: second minimum
      edit   1371 group 5: second maximum
      button 1372 group 5: random ranges)"},

    // Grass editor, page "Models".
    {"#103", R"(
      list-multi 1004 models of the type
      list-multi 1005 models in the folder
      button     1023 add marked models
      button     1024 remove marked models)"},

    // Grass editor.
    {"#104", R"(
      combo   1010 grass type; nothing here outlasts the dialog
      edit    1048 name of the type
      button     7 remove the type
      edit    1028 global value
      tabs    1327 pages
      picture 1036 empty preview
      button     1 OK
      button     2 cancel)"},

    // Camera editor.
    {"#166", R"(
      edit       1052 name of a new animation
      radio      1069 it looks where its keys look
      radio      1070 it looks at a target, which has keys of its own
      button     1036 make it, where the view stands
      list-multi 1171 animations; the marked ones play, a double click renames
      button     1175 settings
      button     1044 save
      button     1045 load
      button     1037 delete the animation
      frame-bar  1173 frame; "choose" marks a key, "step" drags the marked ones, Del removes one
      check      1060 the four buttons below go by keys
      button     1039 first frame
      button     1041 previous frame
      button     1042 next frame
      button     1040 last frame
      button     1043 play or stop
      check      1049 animate: the mouse moves keys, else the whole animation
      tabs       1327 pages)"},

    // Camera editor: settings.
    {"#168", R"(
      edit   1052 start frame
      updown 1003 step it
      edit   1122 end frame
      updown 1006 step it
      edit   1124 number of frames
      updown 1007 step it
      edit   1123 frames per second
      edit   1129 metres flown for each frame, when following the view
      check  1049 loop
      radio  1053 option 1, which is only kept in the file
      radio  1054 option 2
      check  1059 Space adds a key
      check  1060 show keys
      check  1061 show paths
      track  1092 mouse speed, 1 to 1000
      check  1050 spare switch 1
      check  1062 spare switch 2
      button 1179 OK
      button 1180 cancel)"},

    // Contour lines.
    {"#177", R"(
      edit   1052 metres between lines
      button    1 OK
      button    2 cancel)"},

    // Camera editor: moving many animation files.
    {"#178", R"(
      list   1000 animation files
      button 1001 add files
      button 1007 remove the file from the list
      edit   1003 metres along x
      edit   1004 metres along y
      edit   1005 metres along z
      button 1037 take them from the "scenemove.txt" of a centred scene
      button 1006 move their cameras; targets stay
      button 1180 close)"},

    // Selecting by lightmap numbers.
    {"#179", R"(
      edit   1052 entity: first hexadecimal number of the file's name
      edit   1122 node: second number
      button    1 OK
      button    2 cancel)"},

    // Model information.
    {"#195", R"(
      edit-lines 1052 report
      button        1 OK)"},

    // Camera editor: renaming.
    {"#198", R"(
      edit   1004 new name
      button    1 OK
      button    2 cancel)"},

    // Camera editor, page "Keys".
    {"#199", R"(
      button 1038 add a key at this frame
      button 1046 remove the key
      button 1182 pass it smoothly
      button 1184 pass it as a corner
      track  1092 ease on the way to the key: -100 starts fast, 100 starts slowly
      track  1241 ease on the way from the key)"},

    // Camera editor, page "Edit".
    {"#201", R"(
      edit 1052 x of the camera key at this frame; Enter sets it
      edit 1053 y
      edit 1054 z
      edit 1122 length of its tangent
      edit 1129 field of view in degrees)"},

    // Camera editor, page "Tools".
    {"#202", R"(
      radio  1059 dragging moves: level; Shift along x, Ctrl along y, both up and down
      radio  1054 dragging turns: rolls; Shift to the side, Ctrl up and down
      check  1062 turning, when chosen next, takes all keys around their middle
      check  1050 view through the camera
      check  1051 follow the view: keys come from it, frames from the distance flown
      button 1036 look at the camera
      button 1188 load a model that rides on the camera
      check  1049 hide that model
      button 1242 move stored animations)"},

    // Sound editor.
    {"#205", R"(
      list-sorted       1244 sounds
      button            1040 new sound
      button            1032 delete the sound
      edit              1052 name of the sound
      edit              1122 its file
      button               3 choose the file, below the sub-level's folder "snd"
      edit              1123 heard up to, metres
      track             1092 the same
      edit              1124 volume in percent
      track             1241 the same
      combo             1011 what a fight does to it
      check             1049 is a loop
      button            1036 play or stop the sound
      list-sorted       1033 multisounds, which play one of their members
      button            1041 new multisound
      button            1035 delete the multisound
      edit              1129 name of the multisound
      list-sorted-multi 1038 its members are marked; loops can't be
      button            1039 mark all
      button            1017 mark none
      button            1042 invert the marks
      button            1037 play or stop the multisound
      button               1 OK
      button               2 cancel)"},

    // Choosing a sound file.
    {"#208", R"(
      list-sorted 1244 files
      button         1 OK
      button         2 cancel)"},

    // Textures in archives.
    {"#209", R"(
      tree    1276 textures; a double click chooses one
      list    1340 chosen for the folder "ddsfromcbf"; a double click drops one
      picture 1036 preview
      text    1341 title of the preview
      button     1 OK
      button     2 cancel)"},

    // Multiplayer game name and types.
    {"#211", R"(
      edit        1004 name of the mission, without blanks
      list-sorted 1244 its game types
      button      1037 add a type
      button      1039 edit the type
      button      1038 delete the type
      picture     1036 "thumb.bmp" of the sub-level's data folder
      button         1 OK
      button         2 cancel)"},

    // One multiplayer game type.
    {"#212", R"(
      edit   1004 name of the game type
      edit   1122 description 1
      edit   1123 description 2
      edit   1124 description 3
      edit   1126 most players
      combo  1342 choose its script
      edit   1136 its script
      check  1049 first ending condition
      edit   1127 its lowest value
      edit   1128 its highest value
      edit   1129 its usual value
      check  1050 second ending condition
      edit   1130 its lowest value
      edit   1131 its highest value
      edit   1132 its usual value
      check  1051 third ending condition
      edit   1133 its lowest value
      edit   1134 its highest value
      edit   1135 its usual value
      button    1 OK
      button    2 cancel)"},

    // Choosing a game type's script.
    {"#213", R"(
      list   1244 scripts
      button    1 OK
      button    2 cancel)"},

    // Duplicating a scene.
    {"#218", R"(
      list    1244 levels
      list    1203 sub-level to copy
      edit    1052 name of the copy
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

    // Damage.
    {"#233", R"(
      check  1050 on; these settings are only kept
      track  7888 damage factor 1: 333 is as usual, 1000 three times that
      track  1093 damage factor 2
      track  1094 damage factor 3
      track  1096 spare setting, 1 to 4
      button    6 set all to none
      button    7 set all as usual
      button    8 set all to double
      button    9 set all to triple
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

    // Face expressions.
    {"#244", R"(
      list   1011 expressions
      edit   1134 name
      button 1485 add what is shown by that name
      button 1012 store it in the chosen expression
      button 1014 delete the expression of that name
      track  1006 left brow up, -2000 to 2000
      text   1492 its weight
      button 1506 set it to 0
      track  1007 right brow up
      text   1494 its weight
      button 1042 set it to 0
      track  1008 brows slant
      text   1495 its weight
      button 1074 set it to 0
      track  1001 eyes to his right
      text   1487 its weight
      button 1501 set it to 0
      track  1002 eyes up
      text   1488 its weight
      button 1502 set it to 0
      track  1003 smile
      text   1489 its weight
      button 1503 set it to 0
      track  1004 mouth wide
      text   1490 its weight
      button 1504 set it to 0
      track  1005 mouth open
      text   1491 its weight
      button 1505 set it to 0
      track  1009 left lid down
      text   1496 its weight
      button 1100 set it to 0
      track  1010 right lid down
      text   1497 its weight
      button 1045 set it to 0
      button 1486 set all to 0
      check  1017 switch 1, which is only kept in the file
      check  1018 switch 2
      check  1019 switch 3
      check  1020 switch 4
      button 1015 save
      button 1508 save as
      button 1016 load again
      button 1507 load from a file)"},

    // Texture scaler.
    {"#245", R"(
      track  1092 scale of texture class 1, 0 to 2
      track  1093 scale of texture class 2
      track  1097 scale of texture class 3
      track  1096 scale of texture class 4
      track  1094 scale of texture class 5
      track  1098 scale of texture class 6
      track  1095 scale of texture class 7
      button    1 OK
      button    2 cancel)"},
};
// clang-format on
