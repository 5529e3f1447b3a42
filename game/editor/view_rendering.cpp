// What the editor's view draws of the scene; the game shows the same scene without its helper figures.
#include "engine/physics/bodies.h"
#include "engine/render/scene_draw.h"
#include "game/editor/frame_calls.h"
#include "game/frame/frame.h"
#include "game/scene/entity_list.h"

void ED_SCN_RenderEditorView(int scene_pass) {
  constexpr u32 HIDE_HELPERS = 0x1CFFADC;
  if (!scene_pass || !ED_ent_list.root_nod) return;
  const bool editor = GAM_state == GAM_STATE_EDITOR;
  if (editor || COM_Tesmor_SNCRender()) BES_RenderNOD(ED_ent_list.root_nod, editor ? 0 : HIDE_HELPERS);
}
