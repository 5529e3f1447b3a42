// The objects that the helpers of a multiplayer level stand for, during a game.
#include <map>

#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/core/text_helpers.h"
#include "engine/files/ini.h"
#include "engine/scene/node_geometry.h"
#include "engine/scene/search.h"
#include "game/scene/entity_commands.h"
#include "game/scene/entity_list.h"
#include "game/scene/multiplayer_setup.h"
#include "game/scene/node_kinds.h"

namespace {

std::vector<s_NOD*> game_objects;  // only these go again: the designer may hang entities below a helper, too

// Null and a log line when the file lacks the helper's row or one of its values.
const s_COM_IFB_Key* FindCompleteRow(const s_COM_IFB& ini, const s_GAM_MpHelperNod& helper) {
  // ED_MPHLP_FindRow refuses a bad group too; testing it here first lets the log tell a bad group
  // from a bad key.
  if (helper.group < 1 || helper.group > COM_IFB_GetNumGroups(&ini)) {
    LG(LOG_INFO, "MP helper TOGAME: FALSE == COM_IFB_GetNthGroup(%d)", i64{helper.group} - 1);
    return nullptr;
  }
  const s_COM_IFB_Key* const row = ED_MPHLP_FindRow(ini, helper);
  if (!row) {
    LG(LOG_INFO, "MP helper TOGAME: FALSE == COM_IFB_GetGroupNthKey(%d)", i64{helper.key} - 1);
    return nullptr;
  }
  // The callers index the values up to MPHLP_LIMIT without a test of their own, so a row with
  // fewer than three must not get through.
  if (row->values.size() >= MPHLP_VALUES) return row;
  LG(LOG_INFO, "MP helper TOGAME: FALSE == COM_IFB_GetGroupKeyNthParam(%s,%s,%d)",
     ini.groups[static_cast<size_t>(helper.group - 1)].name, row->name, row->values.size());
  return nullptr;
}

u32 CreateObject(const std::string& model) {
  if (ED_MPHLP_IsPlainDummy(model)) {
    const u32 index = ED_ENT_Make(ENT_DUMMY, 0, nullptr, 0);
    LG(LOG_INFO, "MP helper TOGAME: ED_CreateEntity(ED_CREATEENT_DUM,0,0)==%d", index);
    return index;
  }
  const u32 index = ED_ENT_MakeFromFile(ENT_BES, 0, model.c_str());
  if (index) ED_UpdateSectorItemsOfNod(ED_ent_list.GetNod(index));
  LG(LOG_INFO, "MP helper TOGAME: ED_OBJ_Insert(%s,0,TRUE)==%d", model, index);
  return index;
}

// With a limit below 2 the name is used as it stands, otherwise the counter is appended: "crate"
// with limit 3 gives crate0, crate1, crate2. A fourth object is logged as 4 / 3 but still made and
// named crate3.
void NameObject(s_NOD* object, const s_COM_IFB_Key& row, i32 counter) {
  i32 limit = 0;
  FMT_ReadInt(row.values[MPHLP_LIMIT].c_str(), &limit);
  if (counter >= limit) LG(LOG_ERROR, "MP helper TOGAME: Max items count overflow (%d / %d) !!!", counter + 1, limit);
  NOD_SetName(object, FMT_Text(limit < 2 ? "%s" : "%s%d", row.values[MPHLP_NAME], counter).c_str());
  LG(LOG_INFO, "MP helper TOGAME: ED_ent_list.ent[id]->nod->dev_name=='%s'", object->dev_name);
}

// The object hangs below the helper in the tree, but its placement is its own, in the world.
void PlaceObject(s_NOD* object, s_NOD* helper) {
  if (helper->pos) BES_POS_FillMoveFromMatrix(object->pos, helper->pos->GetWorldMatrixPtr());
  // The helper's world matrix may carry a scale, which the object must not take over.
  object->pos->SetScale(1, 1, 1);
  BES_NOD_SetParent(object, helper);
  BES_UpdateSecList(object);
  const auto& [at, turn, scale] = *object->pos->transform;
  LG(LOG_INFO, "MP helper TOGAME: LOC(%.2f,%.2f,%.2f),ROT(%.2f,%.2f,%.2f),SCA(%.2f,%.2f,%.2f)", at.x, at.y, at.z,
     turn.x, turn.y, turn.z, scale.x, scale.y, scale.z);
}

void Remember(s_NOD* object) {
  // A static initialiser runs once, so the listener is registered with the first object and not
  // again. It drops released nodes from the list, which would otherwise keep dangling pointers for
  // ED_MPHELPERS_RemoveGameObjects.
  [[maybe_unused]] static const bool listens =
      (BES_AddReleaseListener([](s_NOD* gone) { std::erase(game_objects, gone); }), true);
  game_objects.push_back(object);
}

}  // namespace

// Both places count from 1: group 2, key 3 is groups[1].keys[2]. The -1 of a fresh helper finds
// nothing. The result points into the ini and is valid only while that stays alive and unchanged.
const s_COM_IFB_Key* ED_MPHLP_FindRow(const s_COM_IFB& ini, const s_GAM_MpHelperNod& helper) {
  if (helper.group < 1 || helper.group > std::ssize(ini.groups)) return nullptr;
  const std::vector<s_COM_IFB_Key>& keys = ini.groups[static_cast<size_t>(helper.group - 1)].keys;
  return helper.key < 1 || helper.key > std::ssize(keys) ? nullptr : &keys[static_cast<size_t>(helper.key - 1)];
}

bool ED_MPHLP_IsPlainDummy(const std::string& model) { return COM_TXT_strings_same(model.c_str(), "null"); }

void ED_MPHELPERS_ToGame() {
  s_COM_IFB ini;
  if (!COM_IFB_InitOptional(&ini, ED_MP_HELPERS_FILE)) return;
  if (ini.groups.empty()) return LG(LOG_INFO, "MP helper TOGAME: COM_IFB_GetNumGroups()==%d <= 0", 0);
  // Keyed by the row's address, so helpers that name the same row share one numbering and other
  // rows count for themselves.
  std::map<const s_COM_IFB_Key*, i32> counters;
  // The objects made in this loop become entities of the same list, so it goes by index and reads
  // the size anew on each pass.
  for (u32 i = 1; i < ED_ent_list.ent.size(); i++) {
    s_NOD* const helper = ED_ent_list.GetNod(i);
    if (!helper || helper->kind != UDK_MP_HELPER || !helper->data) continue;
    const s_COM_IFB_Key* const row = FindCompleteRow(ini, *static_cast<s_GAM_MpHelperNod*>(helper->data));
    if (!row) continue;
    s_NOD* const object = ED_ent_list.GetNod(CreateObject(row->values[MPHLP_MODEL]));
    if (!object) {
      COM_message("MPhelper initialization failed: %s\nFailed to create: %s", helper->dev_name,
                  row->values[MPHLP_MODEL]);
      continue;
    }
    // Counts only objects that were really created; a failed one leaves no gap in the numbers.
    NameObject(object, *row, counters[row]++);
    PlaceObject(object, helper);
    Remember(object);
  }
}

void ED_MPHELPERS_RemoveGameObjects() {
  while (!game_objects.empty()) {
    const i32 index = ED_ent_list.FindEntityOfNod(game_objects.back());
    // Taken off before the deletion, because the release listener erases the node as well and a
    // later pop_back would then lose another object. Deleting one object may also release others
    // of the list, hence the fresh test for empty on each pass.
    game_objects.pop_back();
    if (index > 0) ED_ent_list.DeleteEntity(static_cast<u32>(index));
  }
}
