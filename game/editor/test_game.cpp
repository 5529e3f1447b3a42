#include "game/editor/test_game.h"

#include <utility>

#include "engine/render/i3d_driver.h"
#include "game/characters/camera/camera.h"
#include "game/editor/selection/journal.h"
#include "game/editor/unsaved.h"
#include "game/scene/kept_scene.h"

namespace {

struct s_KeptView {
  bool plays = false;  // somebody plays with the editor's scene
  I3D_CameraProp camera;
  s_GAM_FreeCamera eye;  // which flies in a game, too
};
s_KeptView kept;

}  // namespace

void ED_TESTGAME_KeepScene() {
  ED_scene.RecordSettings();
  kept = {};
  kept.plays = true;
  if (I3D_driver) I3D_driver->GetCamera(&kept.camera);
  kept.eye = GAM_free_camera;
}

void ED_TESTGAME_RestoreScene() {
  if (!kept.plays) return;
  GAM_RestoreScene();
  const s_KeptView view = std::exchange(kept, {});
  if (I3D_driver) I3D_driver->SetCamera(&view.camera);
  GAM_free_camera = view.eye;
  ED_scene.ForgetSettings();
}

void ED_TESTGAME_Abandon() {
  if (kept.plays) ED_UNSAVED_Keep();
  kept.plays = false;
}

bool ED_TESTGAME_PlaysScene() { return kept.plays; }
