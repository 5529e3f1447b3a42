/*
 * Counts the entities of a class in the editor's scene and compares the number with the most that
 * are allowed. Helpers and spectator cameras take their limits from ini files, respawn points from
 * the groups in memory. One walk over the entity list serves all three, and each check brings its
 * own test of what belongs to the class. Nothing is cached, so a result holds just until the scene
 * changes.
 */
#include "game/editor_tools/mp_limits.h"

#include <algorithm>

#include "engine/core/log.h"
#include "engine/desktop/windows.h"
#include "engine/files/ini.h"
#include "game/editor_tools/property_page.h"
#include "game/scene/entity_list.h"
#include "game/scene/multiplayer_setup.h"
#include "game/scene/node_kinds.h"

namespace {

// The test's true or false is added as 1 or 0. It runs on nodes of the right kind alone, so it may
// cast their data; the walk begins at entity 1.
template <class F>
i32 CountEntities(u32 kind, F matches) {
  i32 count = 0;
  for (u32 i = 1; i < ED_ent_list.ent.size(); i++)
    if (const s_NOD* nod = ED_ent_list.GetNod(i); nod && nod->kind == kind) count += matches(*nod);
  return count;
}

// The kind is compared before the cast, since the data has a different type for each kind. Null
// means no such node, another kind or a node without data.
template <class T>
const T* EntityData(u32 entity, u32 kind) {
  const s_NOD* const nod = ED_ent_list.GetNod(entity);
  return nod && nod->kind == kind ? static_cast<const T*>(nod->data) : nullptr;
}

// -1 without a complete row.
i32 LimitOf(const s_GAM_MpHelperNod& helper, const s_COM_IFB& ini) {
  const s_COM_IFB_Key* const row = ED_MPHLP_FindRow(ini, helper);
  // The row must be complete before the limit is read from it by its place.
  return row && row->values.size() >= MPHLP_VALUES ? ED_TextToInt(row->values[MPHLP_LIMIT]) : -1;
}

// The first two keys of the first group share one count, if they have one limit.
bool IsSameClass(const s_GAM_MpHelperNod& a, const s_GAM_MpHelperNod& b, const s_COM_IFB& ini) {
  // If keys 1 and 2 of group 1 both have limit 8, helpers of either key add up to one count. With
  // limits of 8 and 4 each key is counted alone.
  const auto shares = [](const s_GAM_MpHelperNod& h) { return h.group == 1 && (h.key == 1 || h.key == 2); };
  return a.group == b.group && (a.key == b.key || (shares(a) && shares(b) && LimitOf(a, ini) == LimitOf(b, ini)));
}

}  // namespace

bool ED_OpenIni(s_COM_IFB* ini, const char* path) {
  if (COM_IFB_Init(ini, path)) return true;
  // Gives the place of the error as line and column.
  LG(LOG_ERROR, "ERROR('%s') - [%d][%d]: %s\n", path, ini->error_line, ini->error_column, ini->error);
  return false;
}

// ---- helpers ----

bool ED_MPHLP_CountInIni(const s_GAM_MpHelperNod& helper, const s_COM_IFB& ini, i32* count, i32* limit) {
  *count = *limit = -1;
  *limit = LimitOf(helper, ini);
  // Without a limit there is nothing to compare, so the count stays -1 and the scene is not
  // walked.
  if (*limit < 0) return false;
  *count = CountEntities(UDK_MP_HELPER, [&](const s_NOD& nod) {
    return nod.data && IsSameClass(helper, *static_cast<const s_GAM_MpHelperNod*>(nod.data), ini);
  });
  // Reaching the limit still fits: 8 of 8 is true, 9 of 8 is false.
  return *count <= *limit;
}

// The results go through local values, so a caller may pass null for either. They stay -1 when the
// entity is no helper or the file can't be read.
bool ED_MPHLP_CheckCount(u32 entity, i32* count, i32* limit) {
  const auto* const helper = EntityData<s_GAM_MpHelperNod>(entity, UDK_MP_HELPER);
  s_COM_IFB ini;
  i32 found = -1, most = -1;
  const bool fits =
      helper && COM_IFB_Init(&ini, ED_MP_HELPERS_FILE) && ED_MPHLP_CountInIni(*helper, ini, &found, &most);
  if (count) *count = found;
  if (limit) *limit = most;
  return fits;
}

// ---- respawn points ----

bool ED_RESPGRP_ShowCount(i32 id, s_WND* text) {
  // Cleared first, so an old count does not stay on view when the function leaves before it writes
  // a new one.
  SetWindowText(text, "");
  const auto group = std::ranges::find(ED_respawn_groups, id, &s_ED_RespawnGroup::id);
  if (group == ED_respawn_groups.end()) return true;
  const i32 count = ED_RESPGRP_CountPoints(id);
  if (count > group->limit) return false;
  SetWindowText(text, FMT_Text("%d / %d", count, group->limit).c_str());
  return true;
}

// The group's id is in the node's value itself, so points need no data to be counted.
i32 ED_RESPGRP_CountPoints(i32 id) {
  return CountEntities(UDK_RESPAWN_POINT, [&](const s_NOD& nod) { return static_cast<i32>(nod.value) == id; });
}

// ---- spectator cameras ----

i32 ED_SPECCAM_GetCode(const s_COM_IFB& ini, size_t group) {
  // The code is the first character of the "char" entry: "A" gives 65.
  char text[8];
  return COM_IFB_GetGroupKeyNthParam(&ini, ini.groups[group].name.c_str(), "char", 0, text, sizeof text) ? text[0] : -1;
}

bool ED_SPECCAM_CheckCount(i32 code, const s_COM_IFB& ini, s_WND* caption) {
  for (size_t group = 0; group < ini.groups.size(); group++) {
    const i32 its_code = ED_SPECCAM_GetCode(ini, group);
    if (its_code == -1) return false;
    if (its_code != code) continue;
    char text[50];
    if (!COM_IFB_GetGroupKeyNthParam(&ini, ini.groups[group].name.c_str(), "count", 0, text, sizeof text)) return false;
    const i32 limit = ED_TextToInt(text);
    const i32 count = CountEntities(UDK_SPECTATOR_CAMERA, [&](const s_NOD& nod) {
      return nod.data && static_cast<const s_GAM_CameraNod*>(nod.data)->character == code;
    });
    // The caption is written after this test, so above the limit it keeps its former text.
    if (count > limit) return false;
    SetWindowText(caption, FMT_Text("Spectator camera (%d / %d)", count, limit).c_str());
    return true;
  }
  return false;
}

// Runs the same check for a camera already in the scene, with no caption to write.
bool ED_SPECCAM_CheckEntity(u32 entity) {
  const auto* const camera = EntityData<s_GAM_CameraNod>(entity, UDK_SPECTATOR_CAMERA);
  s_COM_IFB ini;
  return camera && COM_IFB_Init(&ini, ED_SPEC_CAMERA_FILE) && ED_SPECCAM_CheckCount(camera->character, ini, nullptr);
}
