#include "game/editor/test_game.h"

#include <unordered_map>
#include <utility>

#include "engine/render/i3d_driver.h"
#include "game/characters/camera/camera.h"
#include "game/editor/selection/journal.h"
#include "game/editor/unsaved.h"
#include "game/scene/entity_list.h"
#include "game/scene/nodes.h"

namespace {

struct s_KeptNode {
  const s_NOD* parent;  // only compared
  s_ED_Stand stand;
  u32 not_rendered;
};
struct s_KeptScene {
  std::unordered_map<s_NOD*, s_KeptNode> nodes;
  I3D_CameraProp camera;
  s_GAM_FreeCamera eye;  // which flies in a game, too
};
s_KeptScene kept;  // no nodes: nobody plays with the editor's scene

}  // namespace

void ED_TESTGAME_KeepScene() {
  ED_scene.RecordSettings();
  kept = {};
  ED_NOD_ForTree(ED_ent_list.root_nod, [](s_NOD* nod) {
    kept.nodes[nod] = {nod->parent, ED_NOD_GetStand(nod), nod->flags & NF_NOT_RENDERED};
  });
  if (I3D_driver) I3D_driver->GetCamera(&kept.camera);
  kept.eye = GAM_free_camera;
}

void ED_TESTGAME_RestoreScene() {
  if (kept.nodes.empty()) return;
  const s_KeptScene scene = std::exchange(kept, {});
  for (const auto& [nod, was] : scene.nodes) {
    nod->flags = (nod->flags & ~NF_NOT_RENDERED) | was.not_rendered;
    if (nod->parent == was.parent) ED_NOD_SetStand(nod, was.stand);
  }
  if (I3D_driver) I3D_driver->SetCamera(&scene.camera);
  GAM_free_camera = scene.eye;
  ED_scene.ForgetSettings();
}

void ED_TESTGAME_Abandon() {
  if (ED_TESTGAME_PlaysScene()) ED_UNSAVED_Keep();
}

void ED_TESTGAME_Forget(s_NOD* nod) { kept.nodes.erase(nod); }

bool ED_TESTGAME_PlaysScene() { return !kept.nodes.empty(); }
