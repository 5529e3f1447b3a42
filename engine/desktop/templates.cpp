#include "engine/desktop/templates.h"

#include <strings.h>

#include <cctype>
#include <cstdlib>
#include <string>

#include "engine/desktop/menus.h"

namespace {

// One dialog a row: its controls by kind, then their ids; "1052-1055" stands for all between.
//   T text          E edit, Em with several lines    L list, Ls sorted, Lm several rows marked, Lsm both
//   G group box     C check box, C3 three states     W picture drawn by the dialog, Wb the same as a button
//   B button        R radio buttons of one group     O drop-down list   V tree   A tabs
//                   K track bar    U up-down         F frame bar
// Each dialog also has OK (1) and Cancel (2), unless "no" takes them away.
// clang-format off
constexpr s_TEMPLATE DIALOGS[] = {
    // The editor panel and its pages.
    {"IDD_ED_MAIN", "A 1034; T 1046"},
    {"IDD_ED_TAB_TRANSFORM", R"(
      E 1037-1043 1045 1046 1050
      T 1044
      R 1047 1048
      C 1049
      no 1, 2)"},
    {"IDD_ED_TAB_HISTORY", "L 1050; no 1, 2"},
    {"IDD_ED_TAB_LIB", R"(
      O 1065 1312
      Lm 1066
      W 1072
      B 1036-1044 1073-1075
      T 1154
      E 1052-1055 1057 1059 1061 1064 1122-1126
      C 1049-1051 1056 1058 1060 1062 1063 1068
      R 1067 1069
      no 1, 2)"},
    {"IDD_ED_TAB_LM", "B 1036-1045; no 1, 2"},
    // the controls of every kind of node at once
    {"IDD_ED_TAB_PROPS", R"(
      E 1052-1059 1070-1074 1076 1088 1097 1099 1101 1103 1106 1119 1122 1123 1143 1145 1147-1153 1157-1161 1164
        1168-1170 1173-1177 1184-1186 1196 1197 1201 1204-1206 1208-1210 1219 1221 1223 1232 1331 1347 1422-1425
        2240 2256-2267 4374 4376 4521 7125 7127 7648 7651 7747 8943
      C 1049 1061-1065 1115 1125-1127 1136 1200 1214 1231 1243 1245 1351 1509 2331 3213 3728 5678 8050-8056 9050
        9738 9821
      C3 1066 1075 1135 1137 1142
      B 1037-1044 1180 1181 1217 1218 1226 1227 1237 1253 1257 1272 1273 1326 1348 2227 2242 3231 4232 4423 4522
        7277
      O 1060 1118 1121 1138 1314-1316 1327 1338 1340 1342 1343 1346 1409-1412 1414 1415 1427 4373
      Wb 1036 1045-1048 1051 1959 2241
      L 1090
      Lm 1195 1216
      R 1067-1069
      U 1274-1278
      G 1080 1084 1085 1089 1091 1092 1095 1102 1108-1112 1114 1117 1120 1144 1155 1165 1166 1171 1182 1183 1187
        1189 1190 1194 1203 1215 1224 1322 1323 1328 1398 1417 1439 4371 7123 7654 9822
      T 1077-1079 1081-1083 1086 1087 1093 1094 1096 1098 1100 1104 1105 1107 1113 1116 1124 1146 1154 1156 1162
        1163 1167 1172 1178 1179 1198 1199 1202 1207 1211-1213 1220 1222 1225 1228-1230 1233-1236 1238-1242 1244
        1254-1256 1310 1317 1318 1324 1329 1339 1341 1344 1345 1380 1400 1402 1404 1406 1408 1413 1416 1418-1421
        1426 1428-1431 2211 2243 2282-2289 4372 4375 4378 4523 6639 7124 7126 7647 7650 7748 8944
      no 1, 2)"},
    {"IDD_ED_TAB_SCENE", R"(
      E 1057-1061 1122-1124 1129 1130 1134-1140 1142-1144
      C 1049 1050
      Wb 1036-1039
      B 1040-1043
      U 1121 1125 1132 1133 1141
      no 1, 2)"},
    {"IDD_ED_TAB_HELP", R"(
      L 1155
      O 1362
      C 1049
      T 1156-1163 1250 1251
      B 1036-1042
      no 1, 2)"},
    {"IDD_ED_TAB_LOG", R"(
      L 1244
      C 1049
      E 1052
      R 1053-1056
      no 1, 2)"},
    {"IDD_ED_TAB_BES_DATABASE", R"(
      V 1270
      W 1037
      T 1052 1329 1330
      E 1122
      B 1036 1038 1039
      no 1, 2)"},
    {"IDD_ED_TAB_SCN_PROPS", "E 1052-1055; O 1373; no 1, 2"},
    {"IDD_ED_TAB_AIARRAY", "C 1049-1057 1059; E 1122-1125; no 1, 2"},
    {"IDD_ED_TAB_WATTER", R"(
      O 1445
      E 1448-1450 1459-1463 1465 1466 1469-1477
      Wb 1451
      B 1452 1453 1464
      C 1478
      no 1, 2)"},

    // Other dialogs of the editor.
    {"IDD_ED_TOOLBAR", "no 1, 2"},
    {"IDD_ED_NEWLIB", "E 1052"},
    {"IDD_ED_CREATELIGHT", "R 1053 1054; C 1049"},
    {"IDD_ED_OPENBES", "W 1036; no 1, 2"},
    {"IDD_ED_PROPS", "C 1049-1060; E 1003 1013 1122 1124 1129 1130; O 1189; Wb 1036 1038"},
    {"IDD_ED_LODEDIT", "E 1091; B 3"},
    {"IDD_ED_SCENEPROPS", "E 1052"},
    {"IDD_ED_SCENELIGHT", ""},
    {"IDD_ED_COLLECTOR", "C 1049-1055"},
    {"IDD_ED_EVENTSELECTATOR", "E 1052 1053"},
    {"IDD_ED_ANIMEDITOR", R"(
      L 1124-1126
      T 1433-1435
      K 1092
      C 1049 1051
      E 1052 1053 1127
      O 1122 1397
      B 1036-1048 1050 1054-1059 1074 1075
      no 1)"},
    {"IDD_ED_ANIMED_EVENTPROPS", "O 1055 1056 1133; E 1053; B 3"},

    // Dialogs of the game and for developers.
    {"IDD_CHOOSETEFF", "L 1014 1015"},
    {"IDD_RELOAD_WIZARD", "C 1033-1036"},
    {"IDD_GAM_TEXOPTIM", "C 1185 1186; B 1187; no 1"},
    {"IDD_PATCHER", "E 1057 1193; T 1191 1192 1194"},
    {"IDD_GAM_WPTEST", "C 1051 1053 1054; B 1036 1038 1039; T 1181-1183; no 1"},
    {"IDD_GAM_FPSTEST", "E 1122-1126; C 1049; B 1465-1467; no 1"},
    {"IDD_GAM_FPSRESULT", "Em 1468; B 1467; no 1"},
    {"IDD_WEAPONS", "L 1013"},
    {"IDD_GAM_DEDICATED", "L 1004 1244; E 1052; T 1382-1384; B 1017"},
    {"IDD_GM_MP2", "O 1379 1396; L 1244; B 1036-1042 1074 1075"},

    // Dialogs by number.
    // grass page "Global Fce"
    {"#102", R"(
      E 1020 1022 1024 1026 1030 1032 1034 1036 1038 1040 1042 1044 1088 1090 1092 1094 1096 1098 1114 1116 1118
        1120 1122 1124 1366-1371
      B 1074 1075 1100 1126 1372
      no 1, 2)"},
    {"#103", "Lm 1004 1005; B 1023 1024; no 1, 2"},  // grass page "Models"
    // grass editor
    {"#104", R"(
      O 1010
      E 1028 1048
      A 1327
      B 7
      W 1036)"},
    {"#115", "C 1003-1011; R 1083-1086; R 1087-1090; B 3"},  // align
    // camera editor
    {"#166", R"(
      E 1052
      R 1069 1070
      C 1049 1060
      A 1327
      Lm 1171
      F 1173
      B 1036 1037 1039-1045 1175
      no 1, 2)"},
    // camera settings
    {"#168", R"(
      E 1052 1122-1124 1129
      U 1003 1006 1007
      C 1049 1050 1059-1062
      R 1053 1054
      K 1092
      B 1179 1180
      no 1, 2)"},
    {"#172", "Lm 1201"},  // fauna types
    {"#175", "Lm 1219; B 3 5 1218; no 1, 2"},  // sectors
    {"#177", "E 1052"},  // contour step
    {"#178", "L 1000; E 1003-1005; B 1001 1006 1007 1037 1180; no 1, 2"},  // camera batch move
    {"#179", "E 1052 1122"},  // select by numbers
    {"#184", "L 1244 1265; B 1036 1038 1264"},  // player info
    {"#195", "Em 1052; no 2"},  // model info
    {"#196", "O 1313; E 1052"},  // drop
    // database browse
    {"#197", R"(
      V 1276
      L 1244
      W 1334
      T 1331-1333
      B 3 1328
      no 1)"},
    {"#198", "E 1004"},  // camera rename
    {"#199", "K 1092 1241; B 1038 1046 1182 1184; no 1, 2"},  // camera page "Keys"
    {"#201", "E 1052-1054 1122 1129; no 1, 2"},  // camera page "Edit"
    {"#202", "C 1049-1051 1062; R 1054 1059; B 1036 1188 1242; no 1, 2"},  // camera page "Tools"
    // sound editor
    {"#205", R"(
      Ls 1033 1244
      Lsm 1038
      O 1011
      K 1092 1241
      E 1052 1122-1124 1129
      C 1049
      B 3 1017 1032 1035-1037 1039-1042)"},
    {"#208", "Ls 1244"},  // sound file
    {"#209", "V 1276; L 1340; W 1036; T 1341"},  // archive textures
    {"#211", "E 1004; Ls 1244; B 1037-1039; W 1036"},  // game name
    {"#212", "E 1004 1122-1124 1126-1136; C 1049-1051; O 1342"},  // game type
    {"#213", "L 1244"},  // script list
    {"#215", "L 1203 1244; E 1344; W 1343"},  // new scene, page 1
    {"#216", "L 1203 1204; W 1343"},  // new scene, page 2
    {"#217", "W 1343; T 1346; no 1, 2"},  // new scene, progress
    {"#218", "L 1203 1244; E 1052; W 1343"},  // duplicate scene
    {"#220", "L 1244 1245; T 1434"},  // sound group
    {"#228", "E 1363"},  // number
    {"#229", "Wb 1004 1006-1008; C 1010; E 1001; no 1"},  // snap
    {"#233", "K 1093 1094 1096 7888; C 1050; B 6-9"},  // damage
    {"#234", "V 1205; E 1344; B 1036"},  // node script
    {"#236", "L 1244; B 1017 1019 1384"},  // respawn groups
    {"#237", "E 1385 1386; Wb 1387"},  // respawn group
    {"#238", "C 1049; no 1, 2"},  // placement export, inside the file dialog
    {"#240", "L 1432"},  // vehicle
    // face expressions
    {"#244", R"(
      K 1001-1010
      E 1134
      T 1487-1492 1494-1497
      L 1011
      C 1017-1020
      B 1012 1014-1016 1042 1045 1074 1100 1485 1486 1501-1508
      no 1, 2)"},
    {"#245", "K 1092-1098"},  // texture scaler
};
// clang-format on

struct s_KIND {
  const char* word;
  s_CTL_DEF def;
};
const s_KIND KINDS[] = {
    {"T", {.kind = e_CTL::text}},
    {"G", {.kind = e_CTL::group}},
    {"E", {.kind = e_CTL::edit}},
    {"Em", {.kind = e_CTL::edit, .lines = true}},
    {"B", {.kind = e_CTL::button}},
    {"C", {.kind = e_CTL::check}},
    {"C3", {.kind = e_CTL::check, .three = true}},
    {"R", {.kind = e_CTL::radio}},
    {"L", {.kind = e_CTL::list}},
    {"Ls", {.kind = e_CTL::list, .sorted = true}},
    {"Lm", {.kind = e_CTL::list, .multiple = true}},
    {"Lsm", {.kind = e_CTL::list, .sorted = true, .multiple = true}},
    {"O", {.kind = e_CTL::combo}},
    {"W", {.kind = e_CTL::picture}},
    {"Wb", {.kind = e_CTL::picture, .is_button = true}},
    {"K", {.kind = e_CTL::track}},
    {"U", {.kind = e_CTL::updown}},
    {"V", {.kind = e_CTL::tree}},
    {"A", {.kind = e_CTL::tab}},
    {"F", {.kind = e_CTL::frame_bar}},
};

// The next word of a template, without the marks between words.
std::string NextWord(const char*& at) {
  while (*at && !isalnum(static_cast<u8>(*at))) at++;
  const char* begin = at;
  while (isalnum(static_cast<u8>(*at)) || *at == '-') at++;
  return {begin, at};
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
  bool has[3] = {false, true, true};
  bool taking_away = false;
  s_CTL_DEF def;
  int groups = 0;
  for (std::string word = NextWord(controls); !word.empty(); word = NextWord(controls)) {
    if (isalpha(static_cast<u8>(word[0]))) {
      taking_away = word == "no";
      for (const s_KIND& k : KINDS)
        if (word == k.word) def = k.def;
      if (def.kind == e_CTL::radio) def.radio_group = ++groups;
      continue;
    }
    const int first = atoi(word.c_str());
    const size_t dash = word.find('-');
    const int last = dash == std::string::npos ? first : atoi(word.c_str() + dash + 1);
    for (def.id = first; def.id <= last; def.id++) {
      if (!taking_away)
        made.push_back(def);
      else if (def.id <= 2)
        has[def.id] = false;
    }
  }
  for (int id = IDOK; id <= IDCANCEL; id++)
    if (has[id]) made.push_back({.kind = e_CTL::button, .id = id});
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
