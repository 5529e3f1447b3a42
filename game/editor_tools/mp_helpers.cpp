// What the helpers of a multiplayer level stand for: real objects during a game, previews in the editor.
#include <algorithm>
#include <array>
#include <map>
#include <utility>

#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/core/text_helpers.h"
#include "engine/files/ini.h"
#include "engine/render/scene_draw.h"
#include "engine/scene/node_geometry.h"
#include "game/core/frame_time.h"
#include "game/editor/editor_files.h"
#include "game/editor/entity_commands.h"
#include "game/editor/journal.h"
#include "game/editor/menu_switches.h"
#include "game/editor_tools/ai_array_commands.h"
#include "game/editor_tools/mp_limits.h"
#include "game/scene/entity_list.h"
#include "game/scene/multiplayer_setup.h"
#include "game/scene/node_kinds.h"
#include "game/weapons/items.h"

namespace {

constexpr i32 NO_PREVIEW = -999;

std::vector<s_NOD*> game_objects;  // only these go again: the designer may hang entities below a helper, too
std::array<s_NOD*, ITEM_TYPES> item_previews;

bool IsPlainDummy(const std::string& model) { return COM_TXT_strings_same(model.c_str(), "null"); }

// ---- game objects ----

// Null and a log line when the file lacks the helper's row or one of its values.
const s_COM_IFB_Key* FindCompleteRow(const s_COM_IFB& ini, const s_GAM_MpHelperNod& helper) {
  if (helper.group < 1 || helper.group > COM_IFB_GetNumGroups(&ini))
    return LG(LOG_INFO, "MP helper TOGAME: FALSE == COM_IFB_GetNthGroup(%d)", i64{helper.group} - 1), nullptr;
  const s_COM_IFB_Key* const row = ED_MPHLP_FindRow(ini, helper);
  if (!row) return LG(LOG_INFO, "MP helper TOGAME: FALSE == COM_IFB_GetGroupNthKey(%d)", i64{helper.key} - 1), nullptr;
  if (row->values.size() >= MPHLP_VALUES) return row;
  LG(LOG_INFO, "MP helper TOGAME: FALSE == COM_IFB_GetGroupKeyNthParam(%s,%s,%d)",
     ini.groups[static_cast<size_t>(helper.group - 1)].name, row->name, row->values.size());
  return nullptr;
}

u32 CreateObject(const std::string& model) {
  const bool dummy = IsPlainDummy(model);
  const u32 index = dummy ? ED_CreateEntity(ENT_DUMMY, 0, 0) : ED_OBJ_Insert(model.c_str(), 0, 1);
  if (dummy)
    LG(LOG_INFO, "MP helper TOGAME: ED_CreateEntity(ED_CREATEENT_DUM,0,0)==%d", index);
  else
    LG(LOG_INFO, "MP helper TOGAME: ED_OBJ_Insert(%s,0,TRUE)==%d", model, index);
  return index;
}

void NameObject(s_NOD* object, const s_COM_IFB_Key& row, i32 counter) {
  i32 limit = 0;
  FMT_ReadInt(row.values[MPHLP_LIMIT].c_str(), &limit);
  if (counter >= limit) LG(LOG_ERROR, "MP helper TOGAME: Max items count overflow (%d / %d) !!!", counter + 1, limit);
  FMT_8(object->dev_name, sizeof object->dev_name, limit < 2 ? "%s" : "%s%d", row.values[MPHLP_NAME], counter);
  LG(LOG_INFO, "MP helper TOGAME: ED_ent_list.ent[id]->nod->dev_name=='%s'", object->dev_name);
}

// The object hangs below the helper in the tree, but its placement is its own, in the world.
void PlaceObject(s_NOD* object, s_NOD* helper) {
  if (helper->pos) BES_POS_FillMoveFromMatrix(object->pos, helper->pos->GetWorldMatrixPtr());
  object->pos->SetScale(1, 1, 1);
  BES_NOD_SetParent(object, helper);
  BES_UpdateSecList(object);
  const auto& [at, turn, scale] = *object->pos->transform;
  LG(LOG_INFO, "MP helper TOGAME: LOC(%.2f,%.2f,%.2f),ROT(%.2f,%.2f,%.2f),SCA(%.2f,%.2f,%.2f)", at.x, at.y, at.z,
     turn.x, turn.y, turn.z, scale.x, scale.y, scale.z);
}

void Remember(s_NOD* object) {
  [[maybe_unused]] static const bool listens =
      (BES_AddReleaseListener([](s_NOD* gone) { std::erase(game_objects, gone); }), true);
  game_objects.push_back(object);
}

// ---- previews ----

bool IsTooFar(const s_NOD* nod) {
  const I3D_CameraProp& camera = *REN_Get_REN_camera();
  c_Vector3 at;
  return nod->clip2 > 0 && nod->pos->GetWorldPos(&at)->Dist2(camera.pos) * camera.dist_scale > nod->clip2;
}

void DrawUnder(s_NOD* model, c_POS* place) {
  if (!model || !model->pos) return;
  model->pos->SetParent(place);
  GAM_UDNOD_RenderVisible(model);
  model->pos->SetParent(nullptr);
}

void DrawItem(const s_NOD* nod) {
  const u32 number = *static_cast<const u32*>(nod->data);
  if (number >= ITEM_TYPES) return;
  s_GM_itemtype* const type = GM_items.GetType(number);
  if (!item_previews[number] && !type->model_file.empty()) {
    type->Preload();
    item_previews[number] = BES_NOD_Duplicate(type->model, nullptr, nullptr, 0, 0);
  }
  DrawUnder(item_previews[number], nod->pos);
}

i32 LoadPreview(const s_GAM_MpHelperNod& helper) {
  s_COM_IFB ini;
  const s_COM_IFB_Key* const row =
      COM_IFB_InitOptional(&ini, ED_MP_HELPERS_FILE) ? ED_MPHLP_FindRow(ini, helper) : nullptr;
  if (!row || row->values.empty() || IsPlainDummy(row->values[MPHLP_MODEL])) return NO_PREVIEW;
  const i32 index = ED_preview_models.FindOrLoad(row->values[MPHLP_MODEL].c_str());
  return index < 0 ? NO_PREVIEW : index;
}

void DrawHelper(const s_NOD* nod) {
  auto& helper = *static_cast<s_GAM_MpHelperNod*>(nod->data);
  if (helper.preview < 0 && helper.preview != NO_PREVIEW) helper.preview = LoadPreview(helper);
  ED_MPHELPERS_DrawPreviewAt(helper.preview, nod->pos);
}

}  // namespace

void ED_MPHELPERS_ToGame() {
  s_COM_IFB ini;
  if (!COM_IFB_InitOptional(&ini, ED_MP_HELPERS_FILE)) return;
  if (ini.groups.empty()) return LG(LOG_INFO, "MP helper TOGAME: COM_IFB_GetNumGroups()==%d <= 0", 0);
  const s_ED_Unrecorded unrecorded;
  std::map<const s_COM_IFB_Key*, i32> counters;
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
    NameObject(object, *row, counters[row]++);
    PlaceObject(object, helper);
    Remember(object);
  }
}

void ED_MPHELPERS_RemoveGameObjects() {
  const s_ED_Unrecorded unrecorded;
  while (!game_objects.empty()) {
    const i32 index = ED_ent_list.FindEntityOfNod(game_objects.back());
    game_objects.pop_back();
    if (index > 0) ED_ent_list.DeleteEntity(static_cast<u32>(index));
  }
}

void ED_MPHELPERS_RenderPreviews() {
  if (GAM_state != GAM_STATE_EDITOR) return;
  const bool items = ED_show_switches.now[SHOW_VARIANT] && ED_view_debug[ED_MVD_LEVELITEM].state;
  for (u32 i = 1; i < ED_ent_list.ent.size(); i++) {
    const s_NOD* const nod = ED_ent_list.GetNod(i);
    if (!nod || !nod->data || !nod->pos) continue;
    if (nod->kind == NK_ITEM && items && !IsTooFar(nod)) DrawItem(nod);
    if (nod->kind == UDK_MP_HELPER && ED_show_switches.now[SHOW_MP_HELPER] && !IsTooFar(nod)) DrawHelper(nod);
  }
  GAM_ED_AIARRAY_Manager(AIA_COMMAND_RENDER, nullptr, nullptr);
}

void ED_MPHELPERS_ReleasePreviews() {
  for (s_NOD*& model : item_previews) BES_ReleaseNOD(std::exchange(model, nullptr));
}

void ED_MPHELPERS_DrawPreviewAt(i32 index, c_POS* place) {
  if (index >= 0 && index < std::ssize(ED_preview_models.models))
    DrawUnder(ED_preview_models.models[static_cast<size_t>(index)].copy, place);
}

void GAM_UDNOD_RenderVisible(s_NOD* nod) {
  constexpr u32 ALL_PLANES = 6;
  if (nod->kind == NK_OBJECT && nod->obj && nod->mesh && nod->pos) {
    s_sphere sphere;
    c_Vector3 scale;
    nod->pos->LocalToWorld(&sphere.center, nod->mesh->centre);
    nod->pos->GetWorldScale(&scale);
    sphere.radius = nod->mesh->radius * std::max({scale.x, scale.y, scale.z});
    if (REN_sphere_visible_planes(&sphere, ALL_PLANES)) nod->obj->Render();
  }
  for (s_NOD* child : nod->children) GAM_UDNOD_RenderVisible(child);
}
