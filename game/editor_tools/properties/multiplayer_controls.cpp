// Properties of helpers, respawn points and spectator cameras: their classes, within the level's limits.
#include <algorithm>
#include <utility>

#include "engine/core/log.h"
#include "engine/core/text_helpers.h"
#include "engine/core/texts.h"
#include "engine/files/ini.h"
#include "game/editor_tools/mp_limits.h"
#include "game/editor_tools/mp_setup.h"
#include "game/editor_tools/properties/controls.h"
#include "game/scene/node_kinds.h"

namespace prop {

namespace {

constexpr i32 NONE = -1;

s_COM_IFB ReadIni(const char* path) {
  s_COM_IFB ini;
  ED_OpenIni(&ini, path);
  return ini;
}

// ---- helpers ----

s_GAM_MpHelperNod& Helper() { return DataOf<s_GAM_MpHelperNod>(First()); }
s_GAM_MpHelperNod counted;  // the class that was chosen last, also when it was full

t_Rows NumberedFromOne(const auto& named) {
  t_Rows rows;
  for (const auto& row : named) rows.push_back({row.name, static_cast<i32>(rows.size()) + 1});
  return rows;
}

t_Rows HelperKeys() {
  const s_COM_IFB ini = ReadIni(ED_MP_HELPERS_FILE);
  const size_t group = static_cast<size_t>(Helper().group) - 1;
  return group < ini.groups.size() ? NumberedFromOne(ini.groups[group].keys) : t_Rows();
}

void SetHelperClass(i32 group, i32 key) {
  counted = Helper() = {group, key};
  if (!ED_MPHLP_CheckCount(First()->entity, nullptr, nullptr)) Helper().key = NONE;
}

void SetHelperGroup(i32 group) {
  if (group != Helper().group) SetHelperClass(group, 1);
}

void SetHelperKey(i32 key) {
  if (key != Helper().key) SetHelperClass(Helper().group, key);
}

s_Control HelperKeyCombo(int id) {
  s_Control combo = Combo(
      id, HelperKeys, [] { return Helper().key; }, SetHelperKey);
  combo.value = [] { return FMT_Text("%d %d", Helper().group, Helper().key); };
  return combo;
}

std::string HelperCaption() {
  i32 count = 0, limit = 0;
  ED_MPHLP_CountInIni(Helper().key == NONE ? counted : Helper(), ReadIni(ED_MP_HELPERS_FILE), &count, &limit);
  return count < 0 || limit < 0 ? "MP helper" : FMT_Text("MP helper (%d / %d)", count, limit);
}

// ---- respawn points ----

i32 GroupOf(const s_NOD* point) { return static_cast<i32>(point->value); }

t_Rows RespawnGroups() {
  t_Rows rows;
  for (const s_ED_RespawnGroup& group : ED_respawn_groups) rows.push_back({group.name, group.id});
  return rows;
}

void SetRespawnGroup(i32 group) {
  if (group == GroupOf(First())) return;
  First()->value = static_cast<u32>(group);
  if (!ED_RESPGRP_ShowCount(group, nullptr)) First()->value = static_cast<u32>(NONE);
}

s_Control RespawnCount(int id) {
  return {.id = id,
          .value = [] { return FMT_Text("%d %d", GroupOf(First()), ED_RESPGRP_CountPoints(GroupOf(First()))); },
          .show = [id](const std::string&) { ED_RESPGRP_ShowCount(GroupOf(First()), page.Control(id)); }};
}

void SelectRespawnGroup() {
  const i32 group = GroupOf(First());
  ED_ent_list.DeselectAll();
  for (u32 i = 1; i < ED_ent_list.ent.size(); i++)
    if (const s_NOD* nod = ED_ent_list.GetNod(i); nod && nod->kind == UDK_RESPAWN_POINT && GroupOf(nod) == group)
      ED_ent_list.Select({i, nullptr});
}

// ---- spectator cameras ----

s_GAM_CameraNod& Camera() { return DataOf<s_GAM_CameraNod>(First()); }

t_Rows CameraClasses() {
  const s_COM_IFB ini = ReadIni(ED_SPEC_CAMERA_FILE);
  t_Rows rows;
  for (size_t i = 0; i < ini.groups.size() && ED_SPECCAM_GetCode(ini, i) != NONE; i++)
    rows.push_back({ini.groups[i].name, ED_SPECCAM_GetCode(ini, i)});
  return rows;
}

void SetCameraClass(i32 code) {
  const i32 before = std::exchange(Camera().character, code);
  if (code == before || ED_SPECCAM_CheckEntity(First()->entity)) return;
  Camera().character = before;
  LG(LOG_ERROR, "ERROR: level camera count overflow.\nDisgarding changes.");
}

s_Control CameraCount(int id) {
  const auto show = [id](const std::string&) {
    SetDlgItemText(page.window, id, "Spectator camera");
    ED_SPECCAM_CheckCount(Camera().character, ReadIni(ED_SPEC_CAMERA_FILE), page.Control(id));
  };
  return {.id = id, .value = [] { return std::to_string(Camera().character); }, .show = show};
}

std::string CameraCaption() {
  char text[256];
  return UNI_UniToAnsi(WTXT_Get(Camera().value), text, sizeof text);
}

}  // namespace

t_Controls MultiplayerControls() {
  counted = {};
  const auto helper_groups = [] { return NumberedFromOne(ReadIni(ED_MP_HELPERS_FILE).groups); };
  return {
      Combo(
          1315, helper_groups, [] { return Helper().group; }, SetHelperGroup),
      HelperKeyCombo(1314),
      Label(1322, HelperCaption),

      Combo(
          1316, RespawnGroups, [] { return GroupOf(First()); }, SetRespawnGroup),
      RespawnCount(1324),
      Button(1326, SelectRespawnGroup),

      Combo(
          1327, CameraClasses, [] { return Camera().character; }, SetCameraClass),
      CameraCount(1328),
      Whole(
          1331, [] { return static_cast<i32>(Camera().value); },
          [](i32 text) { Camera().value = static_cast<u32>(std::max(text, 0)); }),
      Label(1329, CameraCaption),
  };
}

}  // namespace prop
