/*
 * Protects the editor's scene while a game is played from the editor. Either the game borrows the
 * scene, and KeepScene notes the view, the begun area and the journal's flags, or SetAside puts
 * the scene away with its journal so that another level can be loaded. ED_TESTGAME_RestoreScene
 * ends both states. At most one of them holds at a time: KeepScene does nothing while a scene is
 * aside, and SetAside restores a borrowed one first.
 */
#include "game/editor/test_game.h"

#include <optional>
#include <string>
#include <utility>

#include "base/format.h"
#include "engine/render/i3d_driver.h"
#include "game/characters/camera/camera.h"
#include "game/core/level_folder.h"
#include "game/core/run.h"
#include "game/editor/dialogs/dialog_fields.h"
#include "game/editor/dialogs/new_scene_wizard.h"
#include "game/editor/menu_entry.h"
#include "game/editor/panel/panel.h"
#include "game/editor/selection/journal.h"
#include "game/editor/unsaved.h"
#include "game/editor/view/modes.h"
#include "game/editor_tools/ai_array_commands.h"
#include "game/level/physics/level_archive.h"
#include "game/scene/kept_scene.h"
#include "game/scene/scenes.h"

namespace {

struct s_View {
  I3D_CameraProp camera;
  s_GAM_FreeCamera eye;  // which flies in a game, too
};
struct s_Borrowed {
  s_View view;
  std::vector<c_Vector3> begun_area;
  u32 journal_flags = 0;
};
std::optional<s_Borrowed> borrowed;  // a game plays with the editor's scene

struct s_SceneAside {
  std::string file;          // its own; empty: it has none yet
  s_ED_UnsavedFile unsaved;  // where it lies with its changes; none: as its file has it
  std::string menu_name;
  c_ED_scene journal;
  s_View view;
  std::vector<c_Vector3> begun_area;
};
std::optional<s_SceneAside> aside;

// Without a driver the camera keeps its initial values; SetView skips it in the same case.
s_View GetView() {
  s_View view;
  if (I3D_driver) I3D_driver->GetCamera(&view.camera);
  view.eye = GAM_free_camera;
  return view;
}

void SetView(const s_View& view) {
  if (I3D_driver) I3D_driver->SetCamera(&view.camera);
  GAM_free_camera = view.eye;
  ED_scene_state.camera_waits = false;
}

// The played level must not be taken for the scene.
void OpenWhatIsLeft(const std::string& file, const std::string& lost) {
  // The file's last saved state is tried first; without a file, or if that fails too, an empty
  // scene is made.
  const bool is_saved = !file.empty() && ED_SCN_Open(file.c_str());
  if (!is_saved) ED_SCN_New(false);
  ED_ErrorBox(ED_MainWindow(),
              FMT_Text("%s can't be opened any more.\n%s", lost,
                       is_saved ? "The scene is as it was saved last." : "The scene begins anew.")
                  .c_str(),
              "Editor");
}

void Reopen() {
  // Moved out and cleared before anything is opened, so no scene counts as aside while the files
  // load.
  s_SceneAside scene = std::move(*aside);
  aside.reset();
  GAM_SwitchLevelBF(nullptr);  // that of a map
  // The copy with unsaved changes goes before the scene's own file. The scene keeps the name of
  // its own file either way, as that is passed along to ED_SCN_OpenAs.
  const std::string& lies_in = scene.unsaved.name.empty() ? scene.file : scene.unsaved.name;
  if (lies_in.empty())
    ED_SCN_New(false);
  else if (!ED_SCN_OpenAs(lies_in.c_str(), scene.file.c_str()))
    return OpenWhatIsLeft(scene.file, lies_in);
  // Reached only when the scene is back as it was left. After a fallback the kept journal would
  // not fit the scene, so it is not put back.
  ED_AIARRAY_GoOn(scene.begun_area);
  ED_menu_name = scene.menu_name;
  // Follows the opening, so that the kept journal replaces whatever the opening left in this one.
  ED_scene = std::move(scene.journal);
  ED_scene.ForgetSettings();
  ED_UNSAVED_GoOn(std::move(scene.unsaved));
  SetView(scene.view);
}

}  // namespace

void ED_TESTGAME_KeepScene() {
  // A second call changes nothing; the view noted first must not be overwritten by that of the
  // game.
  if (ED_TESTGAME_PlaysScene() || aside) return;
  ED_MODE_LetGo();
  ED_scene.RecordSettings();
  if (GM_run.ends_in_editor) ED_UNSAVED_Write();  // a game may end the program
  // The flags are taken after the settings are recorded, since recording can change them.
  borrowed = {GetView(), ED_AIARRAY_TakeBegun(), ED_scene.flags};
}

void ED_TESTGAME_RestoreScene() {
  if (aside) return Reopen();
  if (!borrowed) return;
  // Clears the state before restoring, so nothing called from here on takes the scene for a
  // borrowed one.
  const s_Borrowed scene = *std::exchange(borrowed, std::nullopt);
  GAM_RestoreScene();
  ED_scene.TakeBack();
  ED_AIARRAY_GoOn(scene.begun_area);
  // Overwrites what playing did to the flags, so a test game alone does not make the scene count
  // as modified.
  ED_scene.flags = scene.journal_flags | JF_UI_CHANGED;
  SetView(scene.view);
  ED_WIN_RefreshPage();  // what was set there meanwhile is gone
}

// False means that the changes could not be written and the scene is still open; the caller must
// not load another level over it.
bool ED_TESTGAME_SetAside() {
  if (aside || !GM_run.ends_in_editor) return true;
  ED_MODE_LetGo();
  // Comes before everything is noted, or the state of a running game would be put away as the
  // scene.
  ED_TESTGAME_RestoreScene();
  const std::vector<c_Vector3> begun_area = ED_AIARRAY_TakeBegun();
  ED_scene.RecordSettings();
  // Asked after the settings are recorded, as those may be the only change.
  const bool is_changed = ED_SCN_ChangedFromSave();
  if (!is_changed) ED_UNSAVED_Drop();
  if (is_changed && ED_UNSAVED_Write().empty()) {
    ED_AIARRAY_GoOn(begun_area);
    return false;
  }
  // A scene without changes needs no copy and will be reopened from its own file.
  aside = s_SceneAside{GAM_SAV_GetCurrentLevel(), ED_UNSAVED_SetAside(), ED_menu_name, ED_scene, GetView(), begun_area};
  return true;
}

bool ED_TESTGAME_PlaysScene() { return borrowed.has_value(); }
bool ED_TESTGAME_IsAside() { return aside.has_value(); }
bool ED_TESTGAME_HasUnsaved() { return aside && !aside->unsaved.name.empty(); }
// Drops both states without bringing a scene back.
void ED_TESTGAME_Release() {
  borrowed.reset();
  aside.reset();
}
