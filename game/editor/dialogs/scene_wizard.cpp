// New scenes: empty ones, and those that the wizard builds.
#include <algorithm>

#include "engine/core/messages.h"
#include "engine/desktop/windows.h"
#include "engine/files/folders.h"
#include "engine/files/paths.h"
#include "engine/render/i3d_driver.h"
#include "engine/render/sectors.h"
#include "engine/scene/node.h"
#include "game/characters/camera/camera.h"
#include "game/core/host_menu.h"
#include "game/core/level_folder.h"
#include "game/core/module.h"
#include "game/editor/dialogs/new_scene_wizard.h"
#include "game/editor/panel/object_library.h"
#include "game/editor/panel/panel.h"
#include "game/editor/selection/entity_commands.h"
#include "game/editor/selection/journal.h"
#include "game/editor/selection/picking.h"
#include "game/editor/selection/selection_properties.h"
#include "game/scene/entity_list.h"
#include "game/scene/scene_queries.h"
#include "game/scene/scenes.h"

constexpr int WIZARD_DIALOG = 215, PROGRESS_DIALOG = 217;

// SendMessage returns after the window has handled the command and painted itself, so the text
// needs to live no longer than this call.
static void Tell(s_WND* progress, const char* text) {
  SendMessage(progress, WM_COMMAND, ED_WIZARD_STEP, reinterpret_cast<iptr>(text));
}

// Puts the camera above the middle of the terrain, looking down over it.
static void PlaceCamera() {
  constexpr float LEAST_HEIGHT = 10;  // flat ground can't be seen from its own top
  s_bound box;
  ED_ENT_GetSceneBBox(&box);
  // The current camera is read first, so that the fields not set below keep their values.
  I3D_CameraProp camera;
  I3D_driver->GetCamera(&camera);
  // The camera stands over the middle at the height of the terrain's top, but at least 10 above
  // its bottom: a box from 0 to 40 gives 40, one from 0 to 3 gives 10.
  camera.pos = {(box.min_x + box.max_x) / 2, (box.min_y + box.max_y) / 2,
                std::max(box.max_z, box.min_z + LEAST_HEIGHT)};
  c_Matrix down, aside;
  GAM_MAT_FromEuler(&down, 0, -PI / 4, 0);
  GAM_MAT_FromEuler(&aside, 0, 0, PI / 4);
  const c_Matrix turn = c_Matrix::Product(aside, down);
  // Direction and up vector go through the same turn, which keeps them at right angles.
  camera.dir = GAM_MAT_TransformVector({1, 0, 0}, turn);
  camera.up = GAM_MAT_TransformVector({0, 0, 1}, turn);
  I3D_driver->SetCamera(&camera);
}

// A failed insertion comes back as a null node, which BuildScene tests. The model is first placed
// ahead of the camera, so the caller has to move it to the origin.
static s_NOD* Insert(const s_ED_NewSceneChoice& choice, const char* model) {
  const std::string path = FMT_Text("Levels\\%s\\%s", choice.level, model);
  return ED_ent_list.GetNod(ED_OBJ_Insert(path.c_str(), 0, true));
}

// False = a model could not be inserted.
static bool BuildScene(const s_ED_NewSceneChoice& choice, s_WND* progress) {
  Tell(progress, "Loading terain ...");
  s_NOD* terrain = Insert(choice, choice.terrain);
  if (!terrain) return false;
  Tell(progress, "Updating terain position ...");
  terrain->pos->SetPos(0, 0, 0);
  Tell(progress, "Updating camera position ...");
  // This measures the scene's box, so the terrain must already be at the origin. The sky is loaded
  // afterwards, or its box could shift the middle and the height.
  PlaceCamera();
  Tell(progress, "Loading sky ...");
  s_NOD* sky = Insert(choice, choice.sky);
  if (!sky) return false;
  sky->pos->SetPos(0, 0, 0);
  Tell(progress, "Setting sky as background object ...");
  sky->flags |= NF_BACKGROUND;
  Tell(progress, "Clearing selection ...");
  // Inserting a model also selects it, so the sky would otherwise still be selected.
  ED_selection.DeselectAll();
  return true;
}

// False: the designer has thought better of it, and the open scene stays.
static bool AskWizard(s_ED_NewSceneChoice* choice) {
  if (DialogBoxParam(GAM_instance, WIZARD_DIALOG, ED_MainWindow(), ED_WIZARD_Page1DlgProc,
                     reinterpret_cast<iptr>(choice)) != IDOK)
    return false;
  // Both names become parts of paths, so they are checked before ED_SCN_New begins a new scene. A
  // refusal leaves the open scene as it is.
  if (FS_IsSafeName(choice->level) && FS_IsSafeName(choice->sub_level)) return true;
  COM_message("'%s' and '%s' cannot be names of folders", choice->level, choice->sub_level);
  return false;
}

static void MakeChosenScene(const s_ED_NewSceneChoice& choice) {
  s_WND* progress = CreateDialogParam(GAM_instance, PROGRESS_DIALOG, ED_MainWindow(), ED_WIZARD_ProgressDlgProc, 0);
  ShowWindow(progress, SW_SHOW);
  if (BuildScene(choice, progress)) {
    Tell(progress, "Creating sublevel directory ...");
    // The sub-level's folder is made before GAM_UseSubLevel switches to it and before the scene is
    // saved.
    COM_CreateDirectory(FMT_Text("Levels\\%s\\data\\%s", choice.level, choice.sub_level).c_str());
    GAM_UseSubLevel(choice.sub_level);
    Tell(progress, "Saving the scene ...");
    const std::string path = FMT_Text("Levels\\%s\\%s.sco", choice.level, choice.sub_level);
    const bool saved = ED_SCN_Save(path.c_str(), false);
    Tell(progress, "Rebuilding texture database ...");
    SendMessage(ED_MainWindow(), WM_COMMAND, HOST_TEXTURE_DATABASE, 0);
    Tell(progress, "Openning the scene ...");
    // The scene is opened again from its new file. If saving failed, the built scene simply stays
    // open.
    if (saved) ED_SCN_Open(path.c_str());
  } else {
    // A half-built scene is replaced by an empty one. The call can't come back here, because
    // without the wizard ED_SCN_New doesn't reach this function.
    ED_SCN_New(false);
  }
  DestroyWindow(progress);
}

static void LetSunShine() {
  s_GAM_SectorUserData* const world = SPO_GetSectorUserData(ED_GetWorldSector());
  s_BES_Sector* const shadows = COM_SPO_GetBESSector(ED_GetWorldSector());
  // Without the data of the world sector nothing is set, and the scene isn't marked as saved
  // either.
  if (!world || !shadows) return;
  world->colour1 = {0.5f, 0.53f, 0.57f};
  world->colour2 = {0.94f, 0.86f, 0.7f};
  world->fog_colour = {0.72f, 0.78f, 0.8f};  // when it is switched on
  world->fog_start = 150;
  world->fog_end = 600;
  shadows->shadow_kind = 2;  // of people, with their legs
  shadows->shadow_value = 0.8f;
  shadows->shadow_len = 1;
  ED_SCN_ApplySectorLightFog();
  ED_scene.MarkSaved();  // nobody has done anything yet
}

// The designer begins as one who stands on a roof and looks down at the place to build on.
static void LookAtMiddle() {
  const c_Vector3 offset{0, -20, 8};
  // The ray runs straight down from height 1000 to -1000 at the camera's own place, to find the
  // ground there.
  const s_ED_RayPick below = ED_SEL_RayPickScene({.start = {offset.x, offset.y, 1000}, .segment = {0, 0, -2000}});
  // Ground at height 30 puts the camera at (0, -20, 38); with nothing below it stands at 8.
  // Looking along (0, 20, -8) then aims at the middle of the scene at the height of that ground.
  GAM_free_camera.position = offset + c_Vector3(0, 0, below.nod ? below.point.z : 0);
  GAM_FreeCam_LookAlong(-offset);
  ED_scene_state.camera_waits = false;
}

// The wizard asks before anything is reset, so a cancel costs nothing. Light and fog are set
// before MakeChosenScene, which saves the scene and so needs them in place. The camera comes last,
// since its ray needs the terrain.
void ED_SCN_New(bool wizard) {
  s_ED_NewSceneChoice choice;
  if (wizard && !AskWizard(&choice)) return;
  ED_LIB_ResetSceneValues();
  ED_SCN_Begin();
  LetSunShine();
  if (wizard) MakeChosenScene(choice);
  LookAtMiddle();
}
