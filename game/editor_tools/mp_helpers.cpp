// The editor shows what the helpers of a multiplayer level stand for.
#include "game/editor_tools/mp_helpers.h"

#include <algorithm>
#include <array>
#include <utility>

#include "engine/files/ini.h"
#include "engine/render/scene_draw.h"
#include "game/core/frame_time.h"
#include "game/editor/dialogs/editor_files.h"
#include "game/editor/view/menu_switches.h"
#include "game/editor/view/view_rendering.h"
#include "game/editor_tools/ai_array_commands.h"
#include "game/scene/entity_list.h"
#include "game/scene/multiplayer_setup.h"
#include "game/scene/node_kinds.h"
#include "game/weapons/items.h"

namespace {

// Marks a helper whose model was looked for in vain. Other negative values mean that nobody has
// looked yet, and zero or more is a place in ED_preview_models.
constexpr i32 NO_PREVIEW = -999;

// One copy for each item number, made when an item of that number is first drawn and kept until
// ED_MPHELPERS_ReleasePreviews.
std::array<s_NOD*, ITEM_TYPES> item_previews;

// ---- previews ----

bool IsTooFar(const s_NOD* nod) {
  const I3D_CameraProp& camera = *REN_Get_REN_camera();
  c_Vector3 at;
  // Compares squares, which saves the root. With a scale of 1 and clip2 of 100, a node 11 away
  // gives 121 and is too far. A clip2 of zero means no limit.
  return nod->clip2 > 0 && nod->pos->GetWorldPos(&at)->Dist2(camera.pos) * camera.dist_scale > nod->clip2;
}

// Hangs the model under the place, draws it and takes it off again. That lets one copy serve many
// nodes in the same frame, and leaves it without a tie to a node that may be deleted later.
void DrawUnder(s_NOD* model, c_POS* place) {
  if (!model || !model->pos) return;
  model->pos->SetParent(place);
  model->pos->flags |= POS_FLAG_DIRTY | POS_FLAG_SCALE_DIRTY;  // it was drawn elsewhere before
  GAM_UDNOD_RenderVisible(model);
  model->pos->SetParent(nullptr);
}

void DrawItem(const s_NOD* nod) {
  const u32 number = *static_cast<const u32*>(nod->data);
  // The number comes from the node's data and is used as an index, so it is checked before the
  // array is touched.
  if (number >= ITEM_TYPES) return;
  s_GM_itemtype* const type = GM_items.GetType(number);
  if (!item_previews[number] && !type->model_file.empty()) {
    type->Preload();
    item_previews[number] = BES_NOD_Duplicate(type->model, nullptr, false, 0);
  }
  DrawUnder(item_previews[number], nod->pos);
}

// A missing file, row, value or model ends in NO_PREVIEW. DrawHelper stores the result, so the ini
// file is read once for a helper and not in each frame.
i32 LoadPreview(const s_GAM_MpHelperNod& helper) {
  s_COM_IFB ini;
  const s_COM_IFB_Key* const row =
      COM_IFB_InitOptional(&ini, ED_MP_HELPERS_FILE) ? ED_MPHLP_FindRow(ini, helper) : nullptr;
  if (!row || row->values.empty() || ED_MPHLP_IsPlainDummy(row->values[MPHLP_MODEL])) return NO_PREVIEW;
  const i32 index = ED_preview_models.FindOrLoad(row->values[MPHLP_MODEL].c_str());
  return index < 0 ? NO_PREVIEW : index;
}

void DrawHelper(const s_NOD* nod) {
  auto& helper = *static_cast<s_GAM_MpHelperNod*>(nod->data);
  if (helper.preview < 0 && helper.preview != NO_PREVIEW) helper.preview = LoadPreview(helper);
  ED_MPHELPERS_DrawPreviewAt(helper.preview, nod->pos);
}

}  // namespace

// Draws previews for the items and helpers whose switches are on and that are near enough, then
// has the AI arrays drawn.
void ED_MPHELPERS_RenderPreviews() {
  if (GAM_state != GAM_STATE_EDITOR || ED_view_is_plain) return;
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
  // Emptying each slot as its model is released lets DrawItem load the model again later.
  for (s_NOD*& model : item_previews) BES_ReleaseNOD(std::exchange(model, nullptr));
}

void ED_MPHELPERS_DrawPreviewAt(i32 index, c_POS* place) {
  // NO_PREVIEW fails this test, so helpers without a model draw nothing.
  if (index >= 0 && index < std::ssize(ED_preview_models.models))
    DrawUnder(ED_preview_models.models[static_cast<size_t>(index)].copy, place);
}

// The view test covers a node's own mesh and not its children, so the walk goes on below a node
// that is out of view.
void GAM_UDNOD_RenderVisible(s_NOD* nod) {
  constexpr u32 ALL_PLANES = 6;
  if (nod->kind == NK_OBJECT && nod->obj && nod->mesh && nod->pos) {
    s_sphere sphere;
    c_Vector3 scale;
    nod->pos->LocalToWorld(&sphere.center, nod->mesh->centre);
    nod->pos->GetWorldScale(&scale);
    // The largest scale keeps the sphere around a mesh stretched along one axis: radius 2 with
    // scales 1, 3 and 1 gives 6.
    sphere.radius = nod->mesh->radius * std::max({scale.x, scale.y, scale.z});
    if (REN_sphere_visible_planes(&sphere, ALL_PLANES)) nod->obj->Render();
  }
  for (s_NOD* child : nod->children) GAM_UDNOD_RenderVisible(child);
}
