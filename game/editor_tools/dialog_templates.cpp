// The dialogs of the editor's tools, and the panel's pages that belong to them.
#include "engine/desktop/templates.h"

// clang-format off
static const s_DialogRows rows{
    {"IDD_ED_TAB_LM", R"(
      group     0 light of all that stands still
      button 1037 compute all
     +button 1036 compute the selection
      button 1040 delete all
     +button 1039 delete that of the selection
      button 1045 select the object of a light file
      group     0 shadow maps for plants and objects
      button 1043 compute all
     +button 1044 compute the selection
      group     0 plants
      button 1038 light the plants; a test game must have sown them
      group     0 generator
      button 1041 delete its cache
     +button 1042 save the selection as obstacles)"},

    // The controls of every kind of node at once; the page shows the groups that fit the selection.
    {"IDD_ED_TAB_PROPS", R"(
      group          1089 entity
      edit-utf8      1088 name; by which scripts find it

      group          1108 node
      number         1071 seen up to; metres, 0 = always drawn
     +button         1037 from the camera; takes the distance at which the camera is now
      edit           8943 script
     +button         7277 choose
      text           8944 the script that lies beside its model

      group          1109 lighting
      combo          1060 kind of lighting
      check          1061 casts a shadow; without effect here
      number         1072 0..100 strength of that shadow; percent, without effect here
      check          1126 casts a shadow into the shadow map; without effect here
      check          1136 takes shadows from the shadow map; without effect here
      check          1064 is dynamic
      check          1115 no smoothing; without effect here
      check          1127 only there for computing lightmaps; without effect here
      number         1070 lightmap density: 1; each at least the one before, without effect here
     +number         1073 2
     +number         1074 3
      number         1076 light of the sun; a factor
      number         1123 ambient light; a factor

      group          1117 reflection, without effect here; closed
      combo          1118 its part in reflections
      number         1119 number of the reflection

      group          1120 box, without effect here; closed
      combo          1121 how it is kept

      group          1080 colour of the light
      picture-button 1036 colour: choose it; with Shift from the view
     +number         1052 0..255 r
     +number         1053 0..255 g
     +number         1054 0..255 b

      group          1084 range of the light
      number         1055 radius; metres
      number         1056 constant falloff
      number         1057 linear falloff

      group          1085 spot light
      number         1058 0..180 inner cone; degrees
      number         1059 0..180 outer cone; degrees

      group          1110 lightmap switches, without effect here; closed
      check          1062 first
      check          1063 second
      check          1125 third

      group          9822 renderer's switches, without effect here; closed
      check          8050 first
      check          8051 second
      check          9821 third

      group          1092 ambient light of the sector
      check          8052 on; the World's always is
      picture-button 1046 colour: choose it; with Shift from the view
     +number         1143 0..255 r
     +number         1145 0..255 g
     +number         1147 0..255 b

      group          1144 sun of the sector
      check          8053 on
      picture-button 1047 colour: choose it; with Shift from the view
     +number         1148 0..255 r
     +number         1149 0..255 g
     +number         1150 0..255 b
      number         1153 direction: x
     +number         1152 y
     +number         1151 z
      button         1272 where the camera looks
     +button         1273 reverse

      group          1155 fog of the sector
      check          8054 on
      picture-button 1048 colour: choose it; with Shift from the view
     +number         1157 0..255 r
     +number         1158 0..255 g
     +number         1159 0..255 b
      number         1160 begins at; metres
      number         1161 hides all at; metres

      group          7654 extra values, without effect here; closed
      number         7651 first
      number         7648 second

      group          4371 shadows of characters
      combo          4373 shape
      number         4374 darkness
      number         4376 length

      button         1180 load light and fog
     +button         1181 save light and fog

      group          1091 levels of detail
      list           1090 shown up to; a double click on a level changes its distance
      check          1049 show the chosen level whatever the distance
      check          5678 no fading between levels; without effect here

      group          1166 auxiliary colour, without effect here; closed
      picture-button 1959 colour: choose it; with Shift from the view
     +number         1168 0..255 r
     +number         1169 0..255 g
     +number         1170 0..255 b

      group          1171 fog of the background
      picture-button 1051 colour: choose it; with Shift from the view
     +number         1173 0..255 r
     +number         1174 0..255 g
     +number         1175 0..255 b
      check          8056 second fog switch; without effect here
      number         1176 auxiliary values: 1; without effect here
     +number         1177 2

      group          1165 activation volume
      combo          1346 shape
      number         1164 radius; metres
     +updown         1274 step or drag the radius
      number         1184 size: x; metres
     +number         1185 y
     +number         1186 z
      edit           1347 script | none
     +button         1348 choose

      group          1095 effect event
      number         1099 effect
     +button         1253 choose
      number         1101 parameter; without effect here

      group          1102 the effect starts
      radio          1067 by itself
      radio          1068 on each impulse
      radio          1069 repeatedly after the first impulse

      group          1189 sound event
      number         1097 sound
     +button         1257 choose
      edit           4521 runs along the camera path | none
     +button         4522 choose

      group          1190 pauses of the sound
      number         1103 shortest; seconds
      number         1106 at most so much longer; seconds

      group          1111 waypoint
      check          1065 is a circle; round a tree or a rock: soldiers hide on its far side. Else only this spot hides them, close to a wall
      number         1122 radius; metres
      combo          1138 stances allowed

      group          1112 model
      check-three    1066 is background
      check-three    1075 turns to the camera
      check-three    1135 turns to the camera about z
      check-three    1137 switch for the renderer; without effect here
      check-three    1142 no distance limit
      combo          1338 group of level items | for a level item
      combo          1340 level item | choose one, for a level item

      group          1114 player
      button         1038 choose his script
     +button         1039 remove it

      group          1194 fauna, without effect here; closed
      list-multi     1195 animals; *name*: only in some of the selected | None yet: "Add kinds" chooses some
      button         1040 add kinds
     +button         1041 remove the marked kinds
      number         1197 how many
      number         1196 radius; metres
      number         1232 greatest height; metres
      number         1219 flee from people within; metres
      number         1221 flee from shots within; metres
      number         1201 factor of the radius when alerted
      number         1223 seconds until they come back
      check          9050 only in the upper half of the sphere
      check          1200 they collide
      check          1231 the AI's soldiers alert them, too

      group          1203 portal
      check          1214 closed
      check          1509 drawn; without effect here
      number         1208 closes beyond; metres
     +button         1042 from the camera; takes the distance at which the camera is now
      number         1209 for items beyond; metres, without effect here
     +button         1043 from the camera; takes the distance at which the camera is now
      number         1210 begins to fade at; metres, without effect here
     +button         1044 from the camera; takes the distance at which the camera is now
      number         7747 0..90 fourth distance; without effect here
      picture-button 1045 colour: when closed; with Shift from the view, without effect here
     +number         1204 0..255 r
     +number         1205 0..255 g
     +number         1206 0..255 b
      button         1237 copy the values of its doubler

      group          1224 doubler, the same opening in the next sector
      text           1225 its name
      button         1226 select it instead
     +button         1227 select it as well

      group          1322 multiplayer helper
      combo          1315 group
      combo          1314 becomes

      group          1323 respawn point
      combo          1316 group
      text           1324 points in the group, and the most
      button         1326 select all points of the group

      group          1328 spectator camera
      combo          1327 class
      number         1331 caption; the number of its text, 0 = not offered to spectators
      text           1329 that text

      group          1182 corner for the AI
      check          8055 only for crouching

      group          1183 expected danger
      combo          1342 begins in a
      combo          1343 ends in a

      group          1187 AI polygon
      check          1243 ways lead only down its slope; of a walkable one
      check          1245 blocks only when a script says so; of a hole

      group          1398 sound sector; a place sounds like the room of the nearest marker, or of the includer that it is in
      text           1431 counts
      combo          1409 preset
      combo          1410 reverberation | none
      combo          1411 background loop
      combo          1412 sounds while it is calm
      combo          1414 usual sounds
      combo          1415 sounds during a fight
      check          3213 is indoors
      check          3728 holds whatever lies in no other sector

      group          1417 sound portal; half of an opening, linked to its room. The other half stands at the same place, turned round and linked to the other room
      text           1430 counts
      combo          1427 preset
      number         1422 radius of its sound; metres
      number         1423 0..100 damping when open; percent
      number         1424 0..100 damping when closed; percent
      number         1425 radius of the damping; metres
      check          2331 modifies sounds; without effect here
      check          1351 switch for the sound system; without effect here
      button         3231 select its twin instead
     +button         4232 as well
      button         4423 select all portals of its sector

      group          7123 sound occluder; its box muffles what comes from and goes to other rooms
      number         7127 share of the sound that gets through
      number         7125 value for the sound system; without effect here

      group          1439 rain
      number         2261 density
      number         2260 falls; metres a second
      number         2262 length of a drop; metres
      number         2263 half width of a drop; metres
      number         2259 scatter of the direction
      number         2240 size of a cell; metres
      number         2256 metres between landing places
      number         2257 starts above the camera; metres
      number         2258 greatest step in the ground; between landing places
      picture-button 2241 colour: choose it; with Shift from the view
     +number         2264 0..255 r
     +number         2265 0..255 g
     +number         2266 0..255 b
      number         2267 0..255 opacity
      button         2227 load these values
     +button         2242 save them

      group          1215 sectors that it belongs to
      list-multi     1216 sectors; *name*: only some of the selected | None
      button         1217 choose sectors
     +button         1218 leave the marked ones
      check          9738 it and its parts are inside a sector; without effect here)"},

    {"IDD_ED_TAB_SCENE", R"(
      group             0 ambient light
      picture-button 1036 colour: choose it; with Shift from the view
     +number         1129 0..255 r
     +number         1130 0..255 g
     +number         1134 0..255 b
      group             0 sun
      picture-button 1038 colour: choose it; with Shift from the view
     +number         1135 0..255 r
     +number         1136 0..255 g
     +number         1137 0..255 b
      number         1138 direction: x
     +number         1139 y
     +number         1140 z
      button         1040 where the camera looks
     +button         1042 reverse
      group             0 fog and sight
      check          1049 fog
      number         1057 begins at; metres
     +updown         1121 step it
      number         1058 hides all at; metres
     +updown         1132 step it
      picture-button 1039 colour: choose it; with Shift from the view
     +number         1142 0..255 r
     +number         1143 0..255 g
     +number         1144 0..255 b
      number         1059 the game's camera sees; metres
     +updown         1133 step it
      button         1041 save this lighting
     +button         1043 load a lighting
      group             0 without effect here; closed
      check          1050 second fog switch
      number         1060 auxiliary value 1
     +updown         1125 step it
      number         1061 auxiliary value 2
     +updown         1141 step it
      picture-button 1037 auxiliary colour: choose it; with Shift from the view
     +number         1122 0..255 r
     +number         1123 0..255 g
     +number         1124 0..255 b)"},

    {"IDD_ED_TAB_SCN_PROPS", R"(
      edit-utf8 1056 name in the game's menus; there from the next saving on, under "Single mission", "Own levels"
      edit-utf8 1054 description
      edit      1053 sub-level; names the data folder
      number 1052 the game's camera sees; metres
      number 1055 scale of the level's map
      group     0 until the editor ends
      check  1049 plants are darker in the shade
      group     0 without effect here; closed
      combo  1373 detail level
      number 1129 0..255 IML: r
     +number 1130 0..255 g
     +number 1131 0..255 b
     +number 1132 value)"},

    {"IDD_ED_TAB_AIARRAY", R"(
      group     0 drawing
      check  1049 walkable polygons; click the corners, then the first again; Esc discards
      check  1050 holes in them; likewise
      check  1053 insert vertices; click near an edge
      number 1123 how near; metres
      group     0 vertices
      check  1052 move the selected ones onto the one clicked next
      check  1051 weld the selected ones
      number 1122 at most so far apart; metres
      check  1059 a click also selects those at the same place
      number 1124 the same place is within; metres
      group     0 selecting
      check  1054 the polygons of the selected vertices
      check  1055 the vertices of the selected polygons
      check  1056 keep vertices whose polygons are selected
      group     0 drawn up to
      number 1125 distance; metres, 0 = always drawn
      check  1057 give all polygons that distance)"},

    {"IDD_ED_TAB_WATTER", R"(
      note                Water is a model of this material: "water" in the folder objects, to be scaled
      combo          1445 water material
      button         1464 list what the scene uses
      group             0 under water
      picture-button 1451 colour: choose it; with Shift from the view
     +number         1448 0..255 r
     +number         1449 0..255 g
     +number         1450 0..255 b
      number         1459 fog begins at; metres
      number         1460 hides all at; metres
      number         1463 reaches down; metres below its surface
      button         1452 save these values
     +button         1453 load them
      group             0 kept, but without effect here; closed
      number         1461 material: 1
     +number         1462 2
     +number         1465 3
     +number         1466 4
      check          1478 hand these values to the renderer
      number         1469 renderer: 1
     +number         1470 2
     +number         1471 3
      number         1472 renderer: 4
     +number         1473 5
     +number         1476 6
      number         1477 renderer: 7
     +number         1474 8
     +number         1475 9)"},

    {"IDD_ED_LODEDIT", R"(
      title       Level of detail
      number 1091 shown up to; metres, 0 = no limit
     +button    3 take it from the camera
      button    1 OK
     +button    2 cancel)"},

    {"IDD_ED_SCENEPROPS", R"(
      title       Scene
      edit   1052 sub-level name
      button    1 OK
     +button    2 cancel)"},

    {"IDD_ED_SCENELIGHT", R"(
      title       Lighting
      note        Light and fog are set on the page "Scene: sun, light and fog" of the menu Window
      button    1 OK
     +button    2 cancel)"},

    {"IDD_ED_COLLECTOR", R"(
      title       Collect files
      check  1049 copy models and their scripts into the folder "Collect"
      check  1051 copy the models' sources
      check  1050 copy textures
      check  1052 of each only the first file that is found
      check  1055 copy the textures' sources
      check  1053 only what the selection uses
      check  1054 keep their folders
      button    1 OK
     +button    2 cancel)"},

    {"IDD_ED_EVENTSELECTATOR", R"(
      title       Select events
      edit   1052 sound number; only events that have it | any
      edit   1053 effect number; only events that have it | any
      button    1 OK
     +button    2 cancel)"},

    {"IDD_ED_ANIMEDITOR", R"(
      title       Animations
      note        Plays the game's animations. What can be changed are events: steps and impacts, their sounds and their dust
      list   1124 animations; number of events, *: no events file, !: changed since that was saved | None yet: "Add" takes some from the game's files
      text   1433 path of the animation
      button 1041 add
     +button 1050 add all
     +button 1040 remove
     +button 1056 empty the list
      list   1125 about the animation | None is chosen
      group     0 playing
      track  1092 time
      button 1043 |<; to the start
     +button 1039 <; step back
     +button 1038 back; plays backwards
     +button 1037 stop
     +button 1036 play
     +button 1044 >; step forward
     +button 1045 >|; to the end
      number 1052 seconds; while stopped
      number 1053 speed; of the usual one
      check  1049 loop
      group     0 events
      list   1126 events; ground, sound and bone, saved at each change | None
      button 1046 add
     +button 1048 edit
     +button 1047 delete
     +button 1055 take back; all changes since the animation was chosen
     +button 1060 the game's own; also in place of what was changed before
      check  1051 the event moves with the time
      group     0 who moves; closed
      combo  1122 material of the ground
      button 1054 look at the character
      button 1042 load a body
     +button 1058 what it wears; cancelling takes it off
      text   1434 that file
      button 1057 load a head
     +button 1059 what it wears; cancelling takes it off
      text   1435 that file
      number 1127 weapon; its number, 0 = none
      combo  1397 level of detail
      button 1074 face expressions
     +button 1075 let him speak
     +button    2 close)"},

    {"IDD_ED_ANIMED_EVENTPROPS", R"(
      title       Event
      combo  1056 what the ground does
      combo  1055 sound
      combo  1133 bone at which it happens
      number 1053 seconds
     +button    3 take the current time
      button    1 OK
     +button    2 cancel)"},

    // Grass editor, page "Global Fce".
    {"#102", R"(
      group     0 group 1
      number 1024 first: count
     +number 1038 from
     +number 1042 to
      number 1026 second: count
     +number 1040 from
     +number 1044 to
      button 1075 random ranges
      group     0 group 2
      number 1020 first: count
     +number 1030 from
     +number 1034 to
      number 1022 second: count
     +number 1032 from
     +number 1036 to
      button 1074 random ranges
      group     0 group 3
      number 1088 first: count
     +number 1092 from
     +number 1096 to
      number 1090 second: count
     +number 1094 from
     +number 1098 to
      button 1100 random ranges
      group     0 group 4
      number 1114 first: count
     +number 1118 from
     +number 1122 to
      number 1116 second: count
     +number 1120 from
     +number 1124 to
      button 1126 random ranges
      group     0 group 5
      number 1366 first: count
     +number 1368 from
     +number 1370 to
      number 1367 second: count
     +number 1369 from
     +number 1371 to
      button 1372 random ranges)"},

    // Grass editor, page "Models".
    {"#103", R"(
      list-multi 1004 models of the type | None yet: mark some below and add them
      list-multi 1005 models in the folder | The sub-level's data has no models in a folder "grass"
      button     1023 add marked models
      button     1024 remove marked models)"},

    // Grass editor.
    {"#104", R"(
      title        Grass
      note         To try values out: nothing outlasts this window
      combo   1010 grass type
      edit    1048 name of the type
     +button     7 remove it
      number  1028 global value
      tabs    1327 pages
      picture 1036 empty preview
      button     1 OK
     +button     2 cancel)"},

    // Camera editor.
    {"#166", R"(
      title           Camera paths
      edit       1052 new animation
     +button     1036 make it; where the view stands
      radio      1069 it looks where its keys look
      radio      1070 it looks at a target; which has keys of its own
      list-multi 1171 animations; the marked ones play, a double click renames | None yet: type a name above and make one
      button     1037 delete it
     +button     1044 save
     +button     1045 load
     +button     1175 settings
      frame-bar  1173 frames; a click on a mark chooses the key, a drag moves it, Del removes it
      button     1039 |<; first frame
     +button     1041 <; previous frame
     +button     1043 play or stop
     +button     1042 >; next frame
     +button     1040 >|; last frame
     +check      1060 by keys; the four buttons beside it go from key to key
      check      1049 animate; the mouse moves keys, else the whole animation
      tabs       1327 pages)"},

    // Camera editor: settings.
    {"#168", R"(
      title       Settings of the camera paths
      number 1052 first frame
     +updown 1003 step it
      number 1122 last frame
     +updown 1006 step it
      number 1124 number of frames
     +updown 1007 step it
      number 1123 frames per second
      number 1129 flown for each frame; metres, while it follows the view
      check  1049 loop
      check  1059 Space adds a key
      check  1060 show keys
      check  1061 show paths
      track  1092 mouse speed
      group     0 kept, but without effect here; closed
      radio  1053 option 1
     +radio  1054 option 2
      check  1050 switch 1
     +check  1062 switch 2
      group     0
      button 1179 OK
     +button 1180 cancel)"},

    // Contour lines.
    {"#177", R"(
      title       Contour lines
      number 1052 a line every; metres
      button    1 OK
     +button    2 cancel)"},

    // Camera editor: moving many animation files.
    {"#178", R"(
      title       Move camera paths
      list   1000 animation files | None yet
      button 1001 add files
     +button 1007 remove the file from the list
      number 1003 by: x; metres
     +number 1004 y
     +number 1005 z
      button 1037 take them from a centred scene; its file "scenemove.txt"
      button 1006 move the cameras; targets stay
     +button 1180 close)"},

    // Selecting by lightmap numbers.
    {"#179", R"(
      title       Select by lightmap
      edit   1052 entity's number; the first hexadecimal one in the name of the lightmap's file
      edit   1122 node's number; the second one
      button    1 OK
     +button    2 cancel)"},

    // Model information.
    {"#195", R"(
      title       Model
      edit-lines 1052 report
      button        1 OK)"},

    // Camera editor: renaming.
    {"#198", R"(
      title       Rename
      edit   1004 new name
      button    1 OK
     +button    2 cancel)"},

    // Camera editor, page "Keys".
    {"#199", R"(
      button 1047 key from the view; puts the camera of the chosen frame where you have flown to
     +button 1038 key on the path; where it leads through at the chosen frame
     +button 1046 remove the key
      button 1182 pass it smoothly
     +button 1184 as a corner
      track  1092 ease on the way to it; -100 starts fast, 100 starts slowly
      track  1241 ease on the way from it; -100 starts fast, 100 starts slowly)"},

    // Camera editor, page "Edit".
    {"#201", R"(
      number 1052 camera key: x; of the key at this frame, Enter sets it
     +number 1053 y
     +number 1054 z
      number 1122 length of its tangent
      number 1129 field of view; degrees)"},

    // Camera editor, page "Tools".
    {"#202", R"(
      radio  1059 dragging moves; level, Shift along x, Ctrl along y, both up and down
      radio  1054 dragging turns; rolls, Shift to the side, Ctrl up and down
      check  1062 turn all keys around their middle; once turning is chosen the next time
      check  1050 view through the camera
      check  1051 follow the view; keys come from it, frames from the distance flown
      button 1036 look at the camera
      button 1188 load a model that rides on it
      check  1049 hide that model
      button 1242 move stored animations)"},

    // Sound editor.
    {"#205", R"(
      title                  Sounds of the level
      group                0 sounds
      list-sorted       1244 sounds | None yet: "New" makes one of a recording
      button            1040 new
     +button            1032 delete
     +button            1036 play or stop
      edit              1052 name
      edit              1122 file
     +button               3 choose; below the sub-level's folder "snd"
      number            1123 heard up to; metres
     +track             1092 the same
      number            1124 volume; percent
     +track             1241 the same
      combo             1011 what a fight does to it
      check             1049 is a loop
      group                0 multisounds, which play one of their members
      list-sorted       1033 multisounds | None yet
      button            1041 new
     +button            1035 delete
     +button            1037 play or stop
      edit              1129 name
      list-sorted-multi 1038 members; loops can't be | None
      button            1039 mark all
     +button            1017 none
     +button            1042 invert
      group                0
      button               1 OK
     +button               2 cancel)"},

    // Choosing a sound file.
    {"#208", R"(
      title       Sound file
      list-sorted 1244 recordings in the folder "snd" of the sub-level | None: copy .wav files there
      button         1 OK
     +button         2 cancel)"},

    // Textures in archives.
    {"#209", R"(
      title       Textures in archives
      tree    1276 textures; a double click chooses one | The game has no archives with textures
      list    1340 chosen for the folder "ddsfromcbf"; a double click drops one | None yet
      picture 1036 preview
      text    1341 title of the preview
      button     1 OK
     +button     2 cancel)"},

    // Multiplayer game name and types.
    {"#211", R"(
      title            Multiplayer mission
      note             The scene only keeps all this: which modes a map has, servers read in its usermap.ini
      edit        1004 name; without blanks
      picture     1036 "thumb.bmp" of the sub-level's data folder
      list-sorted 1244 game types | None yet: "Add" makes one
      button      1037 add
     +button      1039 edit
     +button      1038 delete
      button         1 OK
     +button         2 cancel)"},

    // One multiplayer game type.
    {"#212", R"(
      title       Game type
      edit   1004 name
      edit   1122 description
      edit   1123 second line
      edit   1124 third line
      number 1126 most players
      combo  1342 script | choose one
     +edit   1136 its file
      group     0 it ends; by lowest, highest and usual values
      check  1049 first condition
      number 1127 its value: from
     +number 1128 to
     +number 1129 usual
      check  1050 second condition
      number 1130 its value: from
     +number 1131 to
     +number 1132 usual
      check  1051 third condition
      number 1133 its value: from
     +number 1134 to
     +number 1135 usual
      group     0
      button    1 OK
     +button    2 cancel)"},

    // Choosing a game type's script.
    {"#213", R"(
      title       Script of the game type
      list   1244 scripts | The sub-level's data has none in a folder "scripts"
      button    1 OK
     +button    2 cancel)"},

    // Duplicating a scene.
    {"#218", R"(
      title        Duplicate a scene
      picture 1343 picture
      list    1244 level
      list    1203 sub-level to copy
      edit    1052 name of the copy
      button     1 OK
     +button     2 cancel)"},

    // Choosing a sound from a group.
    {"#220", R"(
      title       Sound
      list   1244 groups
      list   1245 sounds; choosing one plays it
      text   1434 id of the sound
      button    1 OK
     +button    2 cancel)"},

    // Damage.
    {"#233", R"(
      title       Damage
      note        The game doesn't use these values
      group     0 kept, but without effect here
      check  1050 on
      track  7888 factor 1; 333 is as usual, 1000 three times that
      track  1093 factor 2
      track  1094 factor 3
      track  1096 further setting
      button    6 none
     +button    7 usual
     +button    8 double
     +button    9 triple
      group     0
      button    1 OK
     +button    2 cancel)"},

    // Choosing a node's script.
    {"#234", R"(
      title       Script
      find   1344 search
     +button 1036 find
      tree   1205 scripts
      button    1 OK
     +button    2 cancel)"},

    // Respawn groups.
    {"#236", R"(
      title       Respawn groups
      list   1244 groups | None yet: "Add" makes one
      button 1017 add
     +button 1019 edit
     +button 1384 delete
      button    1 OK
     +button    2 cancel)"},

    // One respawn group.
    {"#237", R"(
      title               Respawn group
      edit-utf8      1385 name
      number         1386 most respawn points; 0 lets it have none
      picture-button 1387 colour
      button            1 OK
     +button            2 cancel)"},

    // Placement export, inside the file dialog.
    {"#238", R"(
      check 1049 only the selection)"},

    // Face expressions.
    {"#244", R"(
      title       Face
      list   1011 expressions of the face
      edit   1134 name
      button 1485 add; what is shown, by that name
     +button 1012 store; in the chosen expression
     +button 1014 delete; the expression of that name
      track  1006 left brow up
     +text   1492 its weight
     +button 1506 0; set it to 0
      track  1007 right brow up
     +text   1494 its weight
     +button 1042 0; set it to 0
      track  1008 brows slant
     +text   1495 its weight
     +button 1074 0; set it to 0
      track  1001 eyes to his right
     +text   1487 its weight
     +button 1501 0; set it to 0
      track  1002 eyes up
     +text   1488 its weight
     +button 1502 0; set it to 0
      track  1003 smile
     +text   1489 its weight
     +button 1503 0; set it to 0
      track  1004 mouth wide
     +text   1490 its weight
     +button 1504 0; set it to 0
      track  1005 mouth open
     +text   1491 its weight
     +button 1505 0; set it to 0
      track  1009 left lid down
     +text   1496 its weight
     +button 1100 0; set it to 0
      track  1010 right lid down
     +text   1497 its weight
     +button 1045 0; set it to 0
      button 1486 set all to 0
      group     0 switches, only kept in the file; closed
      check  1017 1
     +check  1018 2
     +check  1019 3
     +check  1020 4
      group     0
      button 1015 save
     +button 1508 save as
     +button 1016 load again
     +button 1507 load from a file)"},

    // Texture scaler.
    {"#245", R"(
      title       Texture scaler
      group     0 kept for other renderers, without effect here
      track  1092 scale of class 1
      track  1093 scale of class 2
      track  1097 scale of class 3
      track  1096 scale of class 4
      track  1094 scale of class 5
      track  1098 scale of class 6
      track  1095 scale of class 7
      group     0
      button    1 OK
     +button    2 cancel)"},
};
// clang-format on
