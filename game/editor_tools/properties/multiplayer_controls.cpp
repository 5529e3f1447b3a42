// Properties of helpers, respawn points and spectator cameras: their classes, within the level's limits.
#include <algorithm>
#include <utility>

#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/core/texts.h"
#include "engine/core/utf8.h"
#include "engine/desktop/controls.h"
#include "engine/files/ini.h"
#include "game/editor/dialogs/dialog_fields.h"
#include "game/editor/selection/selection_properties.h"
#include "game/editor_tools/mp_limits.h"
#include "game/editor_tools/properties/controls.h"
#include "game/scene/multiplayer_setup.h"
#include "game/scene/node_kinds.h"

namespace prop {

namespace {

// Used for a helper without a key, for a respawn point without a group, and as the code that ends
// the list of camera classes.
constexpr i32 NONE = -1;
enum : int { COMBO_HELPER_KEY = 1314, COMBO_HELPER_GROUP = 1315, TEXT_RESPAWN_COUNT = 1324, BOX_CAMERA = 1328 };

// The file is opened again at each call, so lists and limits follow changes made to it while the
// page is open.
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
  // The size is read before the row is added, so the first row gets 1, the second 2. Helpers store
  // these numbers, not names.
  for (const auto& row : named) rows.push_back({row.name, static_cast<i32>(rows.size()) + 1});
  return rows;
}

void ED_MPHLP_FillCombos(const s_GAM_MpHelperNod& helper, const s_COM_IFB& ini, s_WND* groups, s_WND* keys) {
  // A group of 0 wraps round to a huge index, which fails the bounds test below and leaves the
  // list of keys empty.
  const size_t group = static_cast<size_t>(helper.group) - 1;
  ShowRows(groups, NumberedFromOne(ini.groups), helper.group);
  ShowRows(keys, group < ini.groups.size() ? NumberedFromOne(ini.groups[group].keys) : t_Rows(), helper.key);
}

void SetHelperClass(i32 group, i32 key) {
  // The new class is written before the check, so that the check meets the helper already in it.
  // If the class is full the helper keeps its group but loses its key, while `counted` remembers
  // both for the caption.
  counted = Helper() = {group, key};
  if (!ED_MPHLP_CheckCount(First()->entity, nullptr, nullptr)) Helper().key = NONE;
}

void SetHelperGroup(i32 group) {
  // Keys are numbered within their group, so an old key means nothing in a new group and the first
  // one is taken.
  if (group != Helper().group) SetHelperClass(group, 1);
}

void SetHelperKey(i32 key) {
  if (key != Helper().key) SetHelperClass(Helper().group, key);
}

s_Control HelperCombo(int id, void (*set)(i32)) {
  // Both combos are filled whichever one asks, since the keys on offer depend on the group. For
  // the same reason both report the same text of group and key.
  const auto fill = [](s_WND*) {
    ED_MPHLP_FillCombos(Helper(), ReadIni(ED_MP_HELPERS_FILE), page.Control(COMBO_HELPER_GROUP),
                        page.Control(COMBO_HELPER_KEY));
  };
  return Choice(
      id, [] { return FMT_Text("%d %d", Helper().group, Helper().key); }, fill, [=](s_WND*) { set(*ChosenRow(id)); });
}

std::string HelperCaption() {
  i32 count = 0, limit = 0;
  // A refused helper has no key to count by, so the class that was refused is counted instead and
  // the caption shows why it was full.
  ED_MPHLP_CountInIni(Helper().key == NONE ? counted : Helper(), ReadIni(ED_MP_HELPERS_FILE), &count, &limit);
  return count < 0 || limit < 0 ? "MP helper" : FMT_Text("MP helper (%d / %d)", count, limit);
}

// ---- respawn points ----

i32 GroupOf(const s_NOD* point) { return static_cast<i32>(point->value); }

// Rows are added in the order of ED_respawn_groups; ED_RESPGRP_SelectGroup uses a group's position
// there as its row.
void ED_RESPGRP_FillCombo(s_WND* combo) {
  LST_Clear(combo);
  for (const s_ED_RespawnGroup& group : ED_respawn_groups) LST_Add(combo, group.name.c_str());
}

void ED_RESPGRP_SelectGroup(i32 id, s_WND* combo, s_WND* count) {
  ED_RESPGRP_FillCombo(combo);
  const auto group = std::ranges::find(ED_respawn_groups, id, &s_ED_RespawnGroup::id);
  // Without a matching group, as for a point in none, -1 leaves no row selected.
  LST_SetSel(combo, group == ED_respawn_groups.end() ? -1 : static_cast<int>(group - ED_respawn_groups.begin()));
  ED_RESPGRP_ShowCount(id, count);
}

// False = the chosen group is gone, or it is full; then the point is in none.
bool ED_RESPGRP_ReadCombo(s_NOD* point, s_WND* combo, s_WND* count) {
  const s_ED_RespawnGroup* const group = ED_respawn_groups.Find(ED_ListText(combo, LST_Sel(combo)).c_str());
  if (!group) return false;
  // A point that is already in the group isn't counted again, so it stays there even if the limit
  // has since been lowered.
  if (group->id == GroupOf(point)) return true;
  // The point joins before the count is taken, so the limit is compared with the number that
  // includes it.
  point->value = static_cast<u32>(group->id);
  if (ED_RESPGRP_ShowCount(group->id, count)) return true;
  // Stored unsigned, but GroupOf casts it back to -1.
  point->value = static_cast<u32>(NONE);
  OSI_Set("%s may have no more than %d respawn points", group->name, group->limit);
  return false;
}

// The groups can be edited while the page is open.
std::string RespawnState() {
  // Group and number of points come first, then a line for each group with its limit, such as "2
  // 5" followed by "Red 10". A renamed group or a changed limit therefore alters the text as well.
  std::string state = FMT_Text("%d %d", GroupOf(First()), ED_RESPGRP_CountPoints(GroupOf(First())));
  for (const s_ED_RespawnGroup& group : ED_respawn_groups) state += FMT_Text("\n%s %d", group.name, group.limit);
  return state;
}

s_Control RespawnCombo(int id) {
  const auto count = [] { return page.Control(TEXT_RESPAWN_COUNT); };
  return Choice(
      id, RespawnState, [=](s_WND* combo) { ED_RESPGRP_SelectGroup(GroupOf(First()), combo, count()); },
      [=](s_WND* combo) { ED_RESPGRP_ReadCombo(First(), combo, count()); });
}

void SelectRespawnGroup() {
  // Must be read before the selection is emptied, because First() depends on it.
  const i32 group = GroupOf(First());
  ED_selection.DeselectAll();
  // Starts at 1, so entry 0 is never selected. The kind is tested before the group because other
  // kinds of nodes keep other things in `value`.
  for (u32 i = 1; i < ED_ent_list.ent.size(); i++)
    if (const s_NOD* nod = ED_ent_list.GetNod(i); nod && nod->kind == UDK_RESPAWN_POINT && GroupOf(nod) == group)
      ED_selection.Select({i, nullptr});
}

// ---- spectator cameras ----

s_GAM_CameraNod& Camera() { return DataOf<s_GAM_CameraNod>(First()); }

void ED_SPECCAM_FillCombo(i32 code, const s_COM_IFB& ini, s_WND* combo) {
  t_Rows rows;
  // Stops at the first class without a code; any classes after it aren't offered. The code travels
  // as the row's data and is read back in ED_SPECCAM_ReadCombo.
  for (size_t i = 0; i < ini.groups.size() && ED_SPECCAM_GetCode(ini, i) != NONE; i++)
    rows.push_back({ini.groups[i].name, ED_SPECCAM_GetCode(ini, i)});
  ShowRows(combo, rows, code);
}

// `code` is the camera's own, so that it is counted. False = the chosen class is full, and the old one stays.
bool ED_SPECCAM_ReadCombo(i32* code, s_WND* combo, s_WND* caption) {
  // The new code goes in first, so the count includes this camera; the old one is kept in case it
  // must be put back.
  const i32 before = std::exchange(*code, static_cast<i32>(LST_Data(combo, LST_Sel(combo))));
  if (*code == before || ED_SPECCAM_CheckCount(*code, ReadIni(ED_SPEC_CAMERA_FILE), caption)) return true;
  *code = before;
  return false;
}

s_Control CameraCombo(int id) {
  const auto fill = [](s_WND* combo) {
    const s_COM_IFB ini = ReadIni(ED_SPEC_CAMERA_FILE);
    ED_SPECCAM_FillCombo(Camera().character, ini, combo);
    // The plain caption goes in before the count is checked, because the check is given the same
    // box.
    SetDlgItemText(page.window, BOX_CAMERA, "Spectator camera");
    ED_SPECCAM_CheckCount(Camera().character, ini, page.Control(BOX_CAMERA));
  };
  const auto read = [](s_WND* combo) {
    if (!ED_SPECCAM_ReadCombo(&Camera().character, combo, page.Control(BOX_CAMERA)))
      LG(LOG_ERROR, "ERROR: level camera count overflow.\nDisgarding changes.");
  };
  return Choice(
      id, [] { return std::to_string(Camera().character); }, fill, read);
}

// The camera's value is the number of a text, so this label shows the wording for the number typed
// in the field beside it.
std::string CameraCaption() { return TXT_ToUtf8(WTXT_Get(Camera().value)); }

}  // namespace

t_Controls MultiplayerControls() {
  // Forgets the class refused in an earlier use of the page, so it can't show up in the caption
  // for another helper.
  counted = {};
  return {
      HelperCombo(COMBO_HELPER_GROUP, SetHelperGroup),
      HelperCombo(COMBO_HELPER_KEY, SetHelperKey),
      Label(1322, HelperCaption),

      RespawnCombo(1316),
      Button(1326, SelectRespawnGroup),

      CameraCombo(1327),
      Whole(
          1331, [] { return static_cast<i32>(Camera().value); },
          [](i32 text) { Camera().value = static_cast<u32>(std::max(text, 0)); }),
      Label(1329, CameraCaption),
  };
}

}  // namespace prop
