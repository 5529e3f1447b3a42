// The editor's start, frames and end.
#include <algorithm>
#include <optional>
#include <utility>

#include "base/format.h"
#include "engine/files/archive.h"
#include "engine/files/folders.h"
#include "engine/render/lightmaps.h"
#include "engine/scene/waypoints.h"
#include "game/characters/camera/camera.h"
#include "game/core/frame_time.h"
#include "game/core/host_menu.h"
#include "game/core/level_folder.h"
#include "game/core/module.h"
#include "game/core/run.h"
#include "game/editor/dialogs/editor_files.h"
#include "game/editor/dialogs/file_dialogs.h"
#include "game/editor/dialogs/new_scene_wizard.h"
#include "game/editor/frame_calls.h"
#include "game/editor/menu_entry.h"
#include "game/editor/panel/object_library.h"
#include "game/editor/panel/panel.h"
#include "game/editor/selection/clipboard.h"
#include "game/editor/selection/entity_commands.h"
#include "game/editor/selection/journal.h"
#include "game/editor/selection/selection.h"
#include "game/editor/selection/selection_properties.h"
#include "game/editor/settings.h"
#include "game/editor/test_game.h"
#include "game/editor/toolbar.h"
#include "game/editor/unsaved.h"
#include "game/editor/view/grid.h"
#include "game/editor/view/host_views.h"
#include "game/editor/view/menu_switches.h"
#include "game/editor/view/modes.h"
#include "game/editor/view/orbit.h"
#include "game/editor/view/view_rendering.h"
#include "game/editor_tools/ai_array_commands.h"
#include "game/editor_tools/camera_editor/editor.h"
#include "game/editor_tools/lightmaps_page.h"
#include "game/editor_tools/mp_helpers.h"
#include "game/editor_tools/tool_windows.h"
#include "game/scene/entity_list.h"
#include "game/scene/level_bitmap.h"
#include "game/scene/lighting.h"
#include "game/scene/multiplayer_setup.h"
#include "game/scene/scene_watcher.h"
#include "game/scene/scenes.h"
#include "game/scene/selection_groups.h"

// Loads the lighting stored in ED_OWN_LIGHTING when the editor starts. The file is looked for
// before it is opened, so without one ED_SCS_Load is not called and the lighting stays as ED_Init
// has set it up so far.
static void LoadOwnLighting() {
  s_BF_File* file = BF_FileExist(ED_OWN_LIGHTING) ? BF_FileOpen(ED_OWN_LIGHTING) : nullptr;
  if (file) ED_SCS_Load(file, nullptr, 0, nullptr);
  BF_FileClose(file);
}

namespace {

void ShowTitle() {
  if (!I3D_driver || !I3D_driver->HasEditorWindow() || !GM_run.ends_in_editor) return;  // who plays edits no scene
  // Without a backslash rfind gives npos, and npos + 1 wraps to 0, so the whole name is kept. The
  // empty name that ED_SCN_Clear leaves shows as "new scene".
  const std::string file = GAM_loaded_file.substr(GAM_loaded_file.rfind('\\') + 1);
  I3D_driver->SetCaption(FMT_Text("%s%s - %s", file.empty() ? "new scene" : file, ED_SCN_ChangedFromSave() ? " *" : "",
                                  GAM_GetAppWindowName())
                             .c_str());
}

// Journal, selection and panel stand on the scene, and follow what becomes of it.
class c_FollowScene final : public c_ED_SceneWatcher {
  void OnEmptied() override {
    ED_UNSAVED_Drop();
    // Needs the journal's light folder and saved light, so it runs before Reset. It is skipped
    // while a test game has the scene aside.
    if (!ED_TESTGAME_IsAside()) ED_LM_LeaveLight(ED_scene.light_folder, ED_scene.saved_light);
    ED_scene.Reset();
    ED_menu_name.clear();
    ED_SEL_ForgetScene();
    ED_MAP_ForgetContourLines();
    ED_ruler = {};
    ED_ForgetHolder(0);
  }
  void OnOpened() override {
    if (GAM_level_bitmap.shown) GAM_SwitchToLevelBitmap(false);  // it lies above the scene before
    ED_MENUENTRY_Read();
    ED_scene.ClearUiChanged();
    ED_scene.MarkSaved();
    // Has to follow MarkSaved: a scene with a `copy` counts as changed although it was opened just
    // now.
    if (!ED_scene_state.copy.empty()) ED_scene.MarkChanged();
    ED_scene.ForgetSettings();
    // The list is emptied directly, so SelectionChanged must be called by hand for others to
    // notice.
    ED_selection.entries.clear();
    ED_selection.SelectionChanged();  // rain and sounds show how far they reach only while they are selected
    CAM_ShowLines();
    ED_WIN_RefreshPage();
  }
  void OnSaving() override { ED_DrawPlainView(); }  // the file holds a picture of the scene
  bool IsBegun(const s_NOD* nod) override { return nod->flags & NF_ENTITY && ED_AIARRAY_IsBeingDrawn(nod->entity); }
  void OnSaved(const char* path) override {
    ED_MENUENTRY_Write(path);
    ED_scene.MarkSaved();
    if (ED_AIARRAY_IsDrawing()) ED_scene.MarkChanged();  // its file lacks that area
    ED_UNSAVED_DropSaved();
    ED_WIN_RefreshSceneProps();
  }
  void OnChanged() override { ED_scene.MarkChanged(); }
  bool HasChanged() override { return ED_scene.ChangedFromSave(); }
  void OnNumberFreed(u32 index) override {
    ED_selection.RemoveEntityFromSelection(index);
    ED_ForgetHolder(index);
  }
  // Called with false to begin a remake and with true when it is done. In between `kept` holds a
  // keeper whose constructor and destructor do the work. A second false without a true destroys
  // the first keeper before making another.
  void OnRemake(bool done) override {
    if (done)
      kept.reset();
    else
      kept.emplace();
  }
  void OnPlaced(u32 index, s_NOD* sub, u32 command, const s_ED_Turn& values) override {
    ED_ENT_RecordCommand(index, sub, command, values);
  }
  bool ChooseModel(const std::string& missing, std::string* chosen) override {
    *chosen = ED_SelectBESFileDialog(missing.c_str());
    return !chosen->empty();
  }

  std::optional<c_ED_KeepSelection> kept;
};
// Lives as long as the program, because ED_scene_watcher keeps a plain pointer to it.
c_FollowScene follow_scene;

}  // namespace

static bool runs = false;  // a dedicated server has no editor

// The watcher, the camera functions and the release listener are set before ED_SCN_New, so
// whatever that call reports or releases already reaches them. MarkSaved stands last, so that the
// defaults and stored settings applied here don't make the new scene count as changed.
void ED_Init() {
  runs = true;
  ED_scene_watcher = &follow_scene;
  GAM_editor_view = {ED_OrbitView, CAM_GetViewCamera};
  BES_AddReleaseListener(ED_SEL_ForgetNode);
  ED_MODE_Reset();
  ED_sub_select = false;
  ED_scene_state.camera_waits = false;
  ED_scene_state.links_sectors = true;
  ED_SCN_New(false);
  ED_SCN_ResetSceneState();
  ED_CFG_Load();
  LoadOwnLighting();
  ED_FocusView();
  ED_LIB_ResetCreationProps();
  ED_MVQ_Init();
  ED_MVD_Init();
  ED_SceneProps_SetIML(0x00FFFFFF, 0.15f);
  ED_SceneProps_SetShmOnGrow(true);
  ED_GRID_Init();
  GAM_ED_InitSaveLoadOptions(HOST_SAVE_LOAD_OPTIONS);
  ED_scene.MarkSaved();
}

void ED_BeginFrame() {
  ED_TESTGAME_RestoreScene();
  // Nothing is recorded while the mouse is held in the view, so a drag is recorded by its result
  // after the release and not frame by frame.
  if (!ED_MOUSE_IsHeldInView()) ED_scene.RecordSettings();
  if (GM_run.ends_in_editor) ED_UNSAVED_Tick();
  ED_MODE_BeginFrame();
  ED_TakeSceneView();
  // Counts down by real time and stops at 0: 0.01 left and a frame of 0.016 give 0, not -0.006.
  ED_selection.marked_weight = std::max(ED_selection.marked_weight - GAM_time.real_dt, 0.0f);
  ShowTitle();  // tools tell there how far they are
  // The panel is refreshed only if the selection's serial differs from the one it last followed,
  // or if the journal asks for it by JF_UI_CHANGED.
  if (ED_win.followed_selection == ED_selection_serial && !(ED_scene.flags & JF_UI_CHANGED)) return;
  // Cleared before the panel follows, so a change flagged during that work survives and is handled
  // in the next frame.
  ED_scene.ClearUiChanged();
  ED_WIN_FollowScene();
}

void ED_SCN_Clear() {
  GAM_Set_LoadedFilename("");
  COM_SHM_Release();
  ED_ent_list.Release();
  COM_WpsClear();
  ED_MPHELPERS_ReleasePreviews();
}

void ED_Release() {
  // Only the first call after ED_Init does the work. A call without a start, or a second one,
  // returns here.
  if (!std::exchange(runs, false)) return;
  ED_TESTGAME_Release();
  ED_GRID_Release();
  ED_sel_groups.Clear();
  ED_ANIMED_Close();
  COM_CreateDirectory("cfg");
  // Lighting and settings are written while the panel and the scene still exist; both go away
  // below. The folder has to be there first.
  ED_OnExit_SaveSCS();
  ED_CFG_Save();
  // SendMessage returns only after the panel has handled the cancel command, so its handler still
  // finds ED_win filled. Resetting ED_win first would lose the handle.
  if (ED_win.panel) SendMessage(ED_win.panel, WM_COMMAND, IDCANCEL, 0);
  ED_win = {};
  ED_SCN_Clear();
  ED_LIB_Release();
  ED_MP_FreeGameTypes();
  ED_TB_Release();
  ED_preview_models.Release();
  ED_respawn_groups.clear();
  GAM_ED_SnapManager(SNAP_CLOSE, nullptr);
  ED_MODE_Reset();
}
