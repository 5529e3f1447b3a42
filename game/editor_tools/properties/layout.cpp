/*
 * Picks from a table the groups of controls that fit a mask of node kinds, stacks them from top to
 * bottom and hides the rest. The rectangles are measured first, then the controls are parked out
 * of sight, and the chosen groups are moved back as blocks. The ids returned tell the caller which
 * controls are in use. As the measuring relies on the designed places, the page must not have been
 * laid out before.
 */
#include "game/editor_tools/properties/layout.h"

#include <algorithm>
#include <map>

#include "game/scene/nodes.h"

namespace {

struct s_ED_PropGroup {
  u32 kinds;
  std::vector<int> controls;  // the first is the box; the others keep their distance from it
};

// The order here is the order on the page. An id may stand in several groups, as 1215 does for
// objects, lights, models and rain, but it is one window: when two such groups are shown, the
// later one takes the control.
const s_ED_PropGroup ED_PropCtrlTable[] = {
    {KM_ENTITY, {1089, 1088}},
    {KM_COMMON, {1108, 1107, 1037, 1071, 6639, 8943, 7277, 8944}},
    {KM_OBJECT, {1109, 1123, 1124, 1076, 1116, 1074, 1073, 1070, 1094, 1127,
                 1064, 1126, 1136, 1072, 1113, 1061, 1115, 1060, 1429, 1310}},
    {KM_OBJECT, {1117, 1119, 1118}},
    {KM_OBJECT, {1120, 1121}},
    {KM_OBJECT, {1215, 1216, 1217, 1218, 9738}},
    {KM_LIGHT, {9822, 8051, 9821}},
    {KM_LIGHT, {1080, 1054, 1053, 1052, 1036, 1077, 1078, 1079}},
    {KM_LIGHT, {1084, 1057, 1083, 1056, 1082, 1055, 1081}},
    {KM_SPOT_LIGHT, {1085, 1087, 1059, 1086, 1058}},
    {KM_LIGHT, {1110, 1063, 1062, 1125}},
    {KM_LIGHT, {8050}},
    {KM_LIGHT, {1215, 1216, 1217, 1218}},
    {KM_SECTOR, {1092, 8052, 1046, 1147, 1145, 1143, 1093}},
    {KM_SECTOR, {1144, 8053, 1272, 1273, 1153, 1152, 1151, 1047, 1150, 1149, 1148, 1146, 1154}},
    {KM_SECTOR, {1155, 8054, 1160, 1161, 1048, 1159, 1158, 1157, 1156, 1162, 1163}},
    {KM_SECTOR, {7654, 7651, 7648, 7650, 7647}},
    {KM_SECTOR, {4371, 4372, 4373, 4375, 4374, 4378, 4376}},
    {KM_SECTOR, {1180}},
    {KM_SECTOR, {1181}},
    {KM_OBJECT_LODS, {1091, 1090, 1049, 5678}},
    {KM_BACKGROUND, {1166, 1170, 1169, 1168, 1959, 1167}},
    {KM_BACKGROUND, {1171, 8056, 1176, 1177, 1175, 1174, 1173, 1051, 1172, 1178, 1179}},
    {KM_SCRIPT_HELPER, {1165, 1346, 1186, 1185, 1184, 1164, 1274, 1347, 1348, 1242, 1241, 1244}},
    {KM_EFFECT_EVENT, {1095, 1100, 1101, 1253, 1098, 1099}},
    {KM_EFFECT_EVENT, {1102, 1069, 1068, 1067}},
    {KM_SOUND_EVENT, {1189, 1257, 1097, 1096, 4523, 4521, 4522}},
    {KM_SOUND_EVENT, {1190, 1105, 1106, 1104, 1103}},
    {KM_WAYPOINT, {1111, 1065, 1138, 1122, 1207}},
    {KM_MODEL, {1112, 1142, 1135, 1075, 1066, 1137, 1380, 1339, 1341, 1338, 1340}},
    {KM_MODEL, {1215, 1216, 1217, 1218, 9738}},
    {KM_PLAYER, {1114, 1039, 1038}},
    {KM_FAUNA, {1194, 1233, 1202, 1220, 1222, 1230, 1198, 1199, 1195, 1229, 1228, 1234, 1235,
                1231, 1223, 1221, 1219, 1201, 1232, 1200, 9050, 1197, 1196, 1041, 1040}},
    {KM_PORTAL, {1203, 1256, 1255, 1254, 1213, 1212, 1211, 1237, 1214, 1045, 1206,
                 1205, 1204, 1509, 7747, 7748, 1044, 1210, 1043, 1209, 1042, 1208}},
    {KM_PORTAL, {1224, 1225, 1226, 1227}},
    {KM_MP_HELPER, {1322, 1317, 1314, 1318, 1315}},
    {KM_RESPAWN_POINT, {1323, 1316, 1324, 1326, 1236, 1238}},
    {KM_SPECTATOR_CAMERA, {1328, 1327, 1331, 1329, 1239, 1240}},
    {KM_LOD, {1091, 1090, 1049, 5678}},
    {KM_CORNER, {1182, 8055}},
    {KM_EXPECT_DANGER, {1183, 1343, 1342, 1345, 1344}},
    {KM_AIA_POLY, {1187, 1243, 1245}},
    {KM_SOUND_SECTOR,
     {1398, 1400, 1402, 1404, 1406, 1408, 1413, 1431, 1416, 1409, 3213, 3728, 1415, 1414, 1412, 1411, 1410}},
    {KM_SOUND_PORTAL,
     {1417, 1418, 1419, 1420, 1421, 1426, 1430, 1428, 1427, 4423, 4232, 3231, 2331, 1351, 1425, 1424, 1423, 1422}},
    {KM_SOUND_OCCLUDER, {7123, 7125, 7127, 7124, 7126}},
    {KM_RAIN, {1439, 2243, 2282, 2283, 2284, 2285, 2286, 2287, 2288, 2289, 2211, 2240, 2256, 2257,
               2258, 2259, 2260, 2261, 2262, 2263, 2264, 2265, 2266, 2267, 2241, 2242, 2227}},
    {KM_RAIN, {1215, 1216, 1217, 1218, 9738}},
};

}  // namespace

std::vector<int> ED_PROPTAB_LayoutPage(s_WND* page, u32 kinds) {
  constexpr i32 OUT_OF_SIGHT = 2000, MARGIN = 4, GAP = 6;
  std::map<int, RECT> designed;
  // The rectangles are read before anything moves, as a moved control would no longer tell its
  // designed place.
  for (const s_ED_PropGroup& group : ED_PropCtrlTable)
    for (int id : group.controls) GetWindowRect(GetDlgItem(page, id), &designed[id]);
  const auto move = [&](int id, i32 x, i32 y) {
    const RECT& rc = designed[id];
    MoveWindow(GetDlgItem(page, id), x, y, rc.right - rc.left, rc.bottom - rc.top);
  };
  for (const auto& control : designed) move(control.first, OUT_OF_SIGHT, OUT_OF_SIGHT);

  std::vector<int> in_sight;
  i32 y = 0;
  for (const s_ED_PropGroup& group : ED_PropCtrlTable) {
    if (!(group.kinds & kinds)) continue;
    const RECT box = designed[group.controls.front()];
    i32 bottom = box.bottom;
    for (int id : group.controls) {
      // Both rectangles are in screen coordinates, so their difference does not depend on where
      // the page lies. With a box at 500, 300, a control at 510, 320 and y at 100, the control
      // goes to 14, 120.
      move(id, MARGIN + designed[id].left - box.left, y + designed[id].top - box.top);
      // A control may reach below its box. With y at 100 and a box from 300 to 360, a control that
      // ends at 372 puts the next group at 178.
      bottom = std::max(bottom, designed[id].bottom);
    }
    in_sight.insert(in_sight.end(), group.controls.begin(), group.controls.end());
    y += bottom - box.top + GAP;
  }
  // `designed` holds an id once, so a control listed in both a shown and an unused group is
  // decided once and stays visible. Hiding also keeps the Tab key from reaching the parked
  // controls.
  for (const auto& [id, rc] : designed)
    ShowWindow(GetDlgItem(page, id), std::ranges::count(in_sight, id) ? SW_SHOW : SW_HIDE);
  return in_sight;
}
