/*
 * Builds the main window with its menu bar and turns window messages into actions of the editor
 * and the game. Keys go through EditorKey first, and what it does not use reaches the game; menu
 * commands go to RunCommand, which sorts them by ranges of ids and then searches ITEMS. Commands
 * that would replace the edited scene first ask whether it may be closed. OpenMainWindow has to
 * run first, as it sets the window and the `edits` flag on which the handlers rely. Some requests
 * are only noted here, such as a screenshot, and carried out by a later call from outside.
 */
#include "host/main_window.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <map>
#include <string>
#include <utility>

#include "base/codepage.h"
#include "engine/core/messages.h"
#include "engine/desktop/choosers.h"
#include "engine/desktop/keys.h"
#include "engine/desktop/loop.h"
#include "engine/desktop/menus.h"
#include "engine/files/paths.h"
#include "engine/input/input.h"
#include "engine/render/i3d_driver.h"
#include "engine/sound/players.h"
#include "game/characters/camera/camera.h"
#include "game/core/frame_time.h"
#include "game/core/host_menu.h"
#include "game/core/level_folder.h"
#include "game/core/module.h"
#include "game/core/settings/known_settings.h"
#include "game/editor/dialogs/dialog_fields.h"
#include "game/editor/dialogs/file_dialogs.h"
#include "game/editor/dialogs/new_scene_wizard.h"
#include "game/editor/dialogs/small_dialogs.h"
#include "game/editor/panel/insertable.h"
#include "game/editor/save_as.h"
#include "game/editor/selection/align.h"
#include "game/editor/selection/clipboard.h"
#include "game/editor/selection/selection_properties.h"
#include "game/editor/test_game.h"
#include "game/editor/toolbar.h"
#include "game/editor/view/modes.h"
#include "game/editor_tools/ai_array_commands.h"
#include "game/editor_tools/face_editor.h"
#include "game/editor_tools/properties/choosers.h"
#include "game/export_table.h"
#include "game/exports.h"
#include "game/frame/developer/testers.h"
#include "game/frame/menu_slots.h"
#include "game/scene/entity_list.h"
#include "host/entity_windows.h"

namespace {

// Set by OpenMainWindow. The handlers use this window, and WindowProc ignores the one it is given.
s_WND *window = nullptr, *status = nullptr;

// The module looks for commands in the whole bar, but for some by the place of their menu: state of the editor in the
// first, Undo and Redo on top of the second, cameras in the first sub-menu of the third, detail levels in the fifth.
enum e_TOP { FILE, EDIT, VIEW, CREATE, DISPLAY, DEBUG, TOOLS, WINDOW };
// In the order of e_TOP, whose values serve as places in the bar.
constexpr const char* TOPS[] = {"File", "Edit", "View", "Create", "Display", "Debug", "Tools", "Window"};

// These count up from 50000 to 50031 and must stay below LOCATE. RunCommand tells some commands by
// range, so ranges must not overlap, and no id may pass 65535, because WindowProc takes it from
// the low word.
enum e_OWN : u32 {
  UNDO = 50000,
  REDO,
  NEW_SCENE,
  QUIT,
  FREE_CAMERA,
  NEW_SCENE_WIZARD,
  RELOAD_MODELS,
  RELOAD_GEOMETRY,
  REPLACE_MODELS,
  REPLACE_TYPES,
  CONTOUR_LINES,
  SAVE_AS,
  RELOAD_MODELS_PLAIN,
  RELOAD_GEOMETRY_IN_PLACE,
  LEVEL_MAP,
  LEVEL_MAP_SCALE,
  INSERT_MODEL,
  TEST_PLAYER,
  TEST_FRIEND,
  TEST_ENEMY,
  VIEW_MODEL,
  SOUND_TEST,
  CUT,
  COPY,
  PASTE,
  DELETE_SELECTED,
  GAME_MENUS,
  MULTIPLAYER,
  SAVE_GAME,
  LOAD_GAME,
  LARGER_LETTERS,
  SMALLER_LETTERS,
  FIRST_TOOL = 51000
};
// One id for each of the GAM_LAST_FILES places, which must end before FIRST_TOOL.
constexpr u32 FIRST_LAST_SCENE = 50300;
// Counted from 0, so it lies after the two "New scene" items and "Open scene". An item put before
// them in ITEMS moves what stands at this place.
constexpr int LAST_SCENES_PLACE = 3;  // in the first menu
constexpr u32 LOCATE = 50100;         // + the way of ED_LocateSelected
constexpr u32 CREATE_KIND = 50200;    // + e_ED_CreateEnt
constexpr u32 CAMERAS = 200;

// The module knows which of its own commands belong to the editor; ours go by one of those.
bool MayEdit() { return GAM_CommandEnabled(HOST_OPEN_SCENE); }

// "levels\hill\hill.sco" gives "hill". Without a backslash, rfind yields npos, and adding 1 makes
// that 0, the start of the text. Without a dot in the file's name the length becomes huge, and
// substr stops at the end.
std::string NameOf(const std::string& file) {
  const size_t begin = file.rfind('\\') + 1;
  return file.substr(begin, file.rfind('.') - begin);
}

std::string InGameFolder(const std::string& file) { return ED_PathBelow(file, FS_GetCurrent()); }

// Each level has a folder among the levels: "levels\hill.sco" is meant as "levels\hill\hill.sco".
std::string InOwnFolder(const std::string& file) {
  // The backslash put in front lets a bare "levels\" match while "mylevels\" does not. For
  // "levels\hill.sco", `begin` is 7 and the parts join to "levels\hill\hill.sco"; that result has
  // "\levels\hill\" above it and would come back unchanged.
  const size_t begin = file.rfind('\\') + 1;
  const std::string above = TXT_Lower("\\" + file.substr(0, begin));
  return above.ends_with("\\levels\\") ? file.substr(0, begin) + NameOf(file) + "\\" + file.substr(begin) : file;
}

std::string SceneFile() {  // "": it was never saved
  char file[4096] = "";
  GAM_Get_LoadedFilename(file);
  return file;
}

// A scene alone in its folder is begun anew from the levels: another name then gives a level of its own.
std::string NameToBeginWith() {
  // "levels\hill\hill.sco" is offered as "hill.sco", since InOwnFolder leads from there back to
  // the same file. "levels\hill\night.sco" does not pass that test and is offered whole.
  const std::string file = SceneFile(), name = file.substr(file.rfind('\\') + 1);
  return InOwnFolder("levels\\" + name) == file ? name : file;
}

void SaveSceneAs(u32 = 0) {
  if (!MayEdit()) return;
  const std::string chosen = ED_ChooseSaveFile(
      {.title = "Save scene", .filter = "Scenes\0*.sco;*.scn\0", .dir = "levels", .def_ext = "sco"}, NameToBeginWith());
  if (chosen.empty()) return;
  // From here on the final path counts, no longer the chosen one: both the check of the place and
  // the question about overwriting must look at the file that will really be written.
  const std::string file = InOwnFolder(InGameFolder(chosen));
  if (!FS_CheckForeign(file.c_str(), "levels"))
    return ED_ErrorBox(window,
                       FMT_Text("%s is no place for a scene.\nPossible is a name alone, such as hill, or a place "
                                "among the levels, such as levels\\hill\\hill.sco.",
                                file)
                           .c_str(),
                       "Save scene");
  if (FS_FileExists(file.c_str()) && !ED_AskYesNo(window, "That scene exists. Overwrite it?", "Editor")) return;
  ED_SCN_SaveAs(file);
}

// False: the designer stays with the open scene.
bool AskToSave() {
  ED_TESTGAME_RestoreScene();  // he may have closed the window while a level took its place
  return ED_MayLeaveScene("The scene was changed. Save it?");
}
// MayEdit comes first, so where editing is off nobody is asked. A yes may have saved the scene on
// the way, which can reorder the list of last scenes.
bool MayCloseScene() { return MayEdit() && AskToSave(); }

// The last answer of MayGiveUpScene, kept for GivesUpScene.
bool gives_up_scene = false;

// Outside the editor that is asked when the editor is back.
void Quit(u32 = 0) {
  if (GAM_state == GAM_STATE_EDITOR && !MayGiveUpScene()) return;
  PostQuitMessage();
}

// The question about the open scene comes before the chooser, so the scene may get saved even if
// no other is chosen afterwards.
void OpenScene(u32) {
  if (!MayCloseScene()) return;
  const std::string file = InGameFolder(ED_ChooseScene());
  if (!file.empty()) ED_SCN_Open(file.c_str());
}

// Serves two menu items; the id tells whether the wizard is wanted.
void NewScene(u32 id) {
  if (MayCloseScene()) ED_SCN_New(id == NEW_SCENE_WIZARD);
}

void StartMultiplayer(u32) {
  if (MayCloseScene()) GM_MP_DebugStart(true);
}

void LoadGame(u32) {
  // While the game mode runs, the question is skipped and the loading starts at once.
  if (GAM_IsGameMode() || MayCloseScene()) GAM_SAV_DoLoad();
}

// The model replaces the scene, whose file it must never be saved over.
void ViewModel(u32) {
  // A refusal to close the scene and a chooser left without a file both end as an empty name.
  const std::string file = MayCloseScene() ? ED_SelectBESFileDialog(nullptr) : "";
  if (file.empty()) return;
  ED_SCN_New(false);
  GAM_ResetCamera();
  GAM_free_camera.position = {0, -10, 2};  // before it, unless it has cameras of its own
  // If the model does not load, a new scene is begun once more, so that a failed attempt is not
  // what stays open.
  if (!GAM_LoadScene(file.c_str())) ED_SCN_New(false);
}

// Runs each time the menus are entered, so the old items are removed first. It finds its menu by
// the place that MakeMenuBar gave it.
void ListLastScenes() {
  s_MENU* const menu = GetSubMenu(GetSubMenu(GetMenu(window), FILE), LAST_SCENES_PLACE);
  while (GetMenuItemCount(menu) > 0) DeleteMenuItem(menu, 0);
  for (u32 id = FIRST_LAST_SCENE; const std::string& file : GAM_LF_Get())
    if (!file.empty()) InsertMenuItem(menu, -1, id++, file.c_str());
}

void OpenLastScene(u32 index) {
  // A copy, because the question below may save the scene and so change the list. If saving moved
  // c to the front of a, b, c, the chosen b would no longer be number 1 but number 2, hence the
  // search by name.
  const std::string file = GAM_LF_Get()[index];
  if (file.empty() || !MayCloseScene()) return;
  const auto& files = GAM_LF_Get();  // saving has changed their order
  GAM_LF_LoadScene(static_cast<int>(std::ranges::find(files, file) - files.begin()));
}

void InsertModel(u32) {
  const std::string file = ED_SelectBESFileDialog(nullptr);
  if (!file.empty()) ED_InsertModel(file.c_str());
}

void TellToStartGame() { COM_message("Start the test game first (F8)"); }

// Creates the character where the camera is.
void CreateTestCharacter(u32 id) {
  if (!GAM_IsGameMode()) return TellToStartGame();
  // A second local player is refused, while friends and enemies may be added repeatedly. The two
  // flags are true, false for the player, false, false for a friend and false, true for an enemy.
  if (id != TEST_PLAYER || !GAM_HasLocalPlayer()) GM_CreateDefaultPlayer(id == TEST_PLAYER, id == TEST_ENEMY);
}

// Switched by F10 or the menu and read by WantsMenus; it outlasts a single test game.
bool has_game_menus = false;
void SwitchGameMenus(u32) { has_game_menus = !has_game_menus; }

void Create(u32 id) { ED_ENT_Create(id - CREATE_KIND); }
// The id 50102, "Go to the selection", gives way 2, the same that the key G passes directly.
void Locate(u32 id) { ED_LocateSelected(id - LOCATE); }
void ChangeLetters(u32 id) {
  s_OPT_Setting* const setting = OPT_Find("opt.gfx.editorletters");
  if (!setting) return;
  const s_OPT_Param& now = setting->params[0];
  const t_OPT_Value wanted{.i = now.value.i + (id == LARGER_LETTERS ? 1 : -1)};
  // Moves by one choice and stops at both ends: with three choices, going up from 2 gives 3, which
  // is not below 3, and going down from 0 gives -1. In both cases the setting stays as it is.
  if (wanted.i >= 0 && wanted.u < now.choices.size()) setting->SetValues(&wanted);
}

// Each plane has its own bit: ground 1, wall along x 2, wall along y 4, axes 8.
void SwitchGridPlane(u32 id) { GAM_ED_OnGridPlaneChange(1u << (id - HOST_FIRST_GRID_PLANE)); }

// The first number that earlier runs have left free.
std::string NewScreenshotFile() {
  const bool as_bitmap = OPT_GetInt("opt.gen.screenshotformat") != 0;
  for (u32 number = 1;; number++) {
    // The search begins at 1 each time, so gaps are filled: with 1 and 3 taken, the next is 2.
    // Numbers are counted for each format apart, as the ending is part of the name tested.
    const std::string file = FMT_Text("screens\\screen_%d.%s", number, as_bitmap ? "bmp" : "jpg");
    if (!FS_FileExists(file.c_str())) return file;
  }
}

// The menu item just raises this; SaveWantedScreenshot takes the picture and lowers it again.
bool screenshot_wanted = false;

// The keys A to Z and 0 to 9 play the sounds from a chosen number on.
void SwitchSoundTest(u32) {
  // Kept between calls, so the next test offers the number chosen last.
  static u32 first = 4001;  // the sample game's weapons
  // The same command ends a running test, which is also how LeaveTool uses it.
  if (GAM_state == GAM_STATE_SOUND_TEST) {
    COM_SndExt_EndOwner(&GAM_controls);  // an engine would run for ever
    GAM_state = GAM_STATE_EDITOR;
    return;
  }
  if (!MayEdit() || !COM_WIN_ChangeDword(&first)) return;
  // The numbers go into a copy, which is then handed over as a whole. With 4001 as the first, the
  // sounds become 4001, 4002, 4003 and so on, in the order of `test_sound`.
  s_GAM_Controls controls = GAM_controls;
  for (u32 next = first; i32 & sound : controls.test_sound) sound = static_cast<i32>(next++);
  GAM_set_Controls_Properties(&controls);
  GAM_InitSoundTest();
  OSI_Set("The keys A to Z and 0 to 9 play sounds from number %d on, Esc ends that", first);
}

// One line of a menu. `run` gets the id, so one function can serve several items; it is null for
// separators, which RunCommand therefore skips.
struct s_ITEM {
  e_TOP top;
  u32 id;
  const char* text;
  void (*run)(u32 id);
};
// Items with the same `top` appear in the order given here. FREE_CAMERA is listed so that
// RunCommand finds it, but MakeMenuBar puts it into the camera sub-menu instead.
constexpr s_ITEM ITEMS[] = {
    {FILE, NEW_SCENE, "New scene", NewScene},
    {FILE, NEW_SCENE_WIZARD, "New scene with ground and sky...", NewScene},
    {FILE, HOST_OPEN_SCENE, "Open scene...\tCtrl+O", OpenScene},
    {FILE, HOST_SAVE_SCENE, "Save scene\tCtrl+S", [](u32) { SaveScene(); }},
    {FILE, SAVE_AS, "Save scene as...", SaveSceneAs},
    {FILE, MENU_SEPARATOR, "", nullptr},
    {FILE, HOST_EDITOR_STATE, "Editor / test game\tF8", [](u32) { GAM_Manager_F8pressed(); }},
    {FILE, MULTIPLAYER, "Multiplayer game...", StartMultiplayer},
    {FILE, SAVE_GAME, "Save the test game...", [](u32) { GAM_SAV_DoSave(); }},
    {FILE, LOAD_GAME, "Load a saved game...", LoadGame},
    {FILE, VIEW_MODEL, "View a model...", ViewModel},
    {FILE, MENU_SEPARATOR, "", nullptr},
    {FILE, QUIT, "Quit", Quit},
    {EDIT, UNDO, "Undo", [](u32) { ED_Undo(); }},
    {EDIT, REDO, "Redo", [](u32) { ED_Redo(); }},
    {EDIT, MENU_SEPARATOR, "", nullptr},
    {EDIT, CUT, "Cut\tCtrl+X", [](u32) { ED_Cut(); }},
    {EDIT, COPY, "Copy\tCtrl+C", [](u32) { ED_Copy(); }},
    {EDIT, PASTE, "Paste\tCtrl+V", [](u32) { ED_Paste(); }},
    {EDIT, DELETE_SELECTED, "Delete\tDel", [](u32) { ED_selection.DeleteSelected(); }},
    {EDIT, MENU_SEPARATOR, "", nullptr},
    {EDIT, HOST_SELECT_WINDOW, "Select...\tHome", [](u32) { RunSelectWindow(); }},
    {EDIT, HOST_HIDE_WINDOW, "Hide / show...\tCtrl+H", [](u32) { RunHideWindow(); }},
    {EDIT, MENU_SEPARATOR, "", nullptr},
    {EDIT, RELOAD_MODELS, "Reload the selected models", [](u32) { ED_SelectBESTypesReload(false); }},
    {EDIT, RELOAD_MODELS_PLAIN, "Reload them with their files' settings", [](u32) { ED_SelectBESTypesReload(true); }},
    {EDIT, RELOAD_GEOMETRY, "Reload only their geometry", [](u32) { GAM_ED_ReloadSelectedTypesGeometry(0); }},
    {EDIT, RELOAD_GEOMETRY_IN_PLACE, "Reload their geometry, keep the parts' places",
     [](u32) { GAM_ED_ReloadSelectedTypesGeometry(1); }},
    {EDIT, REPLACE_MODELS, "Replace the selected models...", [](u32) { ED_SelectBESesReplace(false, nullptr); }},
    {EDIT, REPLACE_TYPES, "Replace them everywhere...", [](u32) { ED_SelectBESesReplace(true, nullptr); }},
    {VIEW, LOCATE + 1, "Look at the selection", Locate},
    {VIEW, LOCATE + 2, "Go to the selection\tG", Locate},
    {VIEW, LOCATE + 3, "Selection from above", Locate},
    {VIEW, LEVEL_MAP, "Map of the level", [](u32) { GAM_SwitchToLevelBitmap(false); }},
    {VIEW, LEVEL_MAP_SCALE, "Fit the map to the level", [](u32) { GAM_SCN_PROP_Set_LBM_scale(); }},
    {VIEW, CONTOUR_LINES, "Contour lines...", [](u32) { GAM_ED_MAP_ContourLinesManager(true); }},
    {VIEW, FREE_CAMERA, "Reset the free camera", [](u32) { GAM_ResetCamera(); }},
    {CREATE, INSERT_MODEL, "Model...", InsertModel},
    {CREATE, CREATE_KIND + ENT_BES, "Empty model", Create},
    {CREATE, CREATE_KIND + ENT_DUMMY, "Dummy\ta place for scripts", Create},
    {CREATE, CREATE_KIND + ENT_HIERARCHY_DUMMY, "Parent of the selection\tmoves it as one", Create},
    {CREATE, CREATE_KIND + ENT_LIGHT, "Light...", Create},
    {CREATE, CREATE_KIND + ENT_EVENT, "Effect\tsmoke, fire", Create},
    {CREATE, CREATE_KIND + ENT_SOUND_EVENT, "Sound", Create},
    {CREATE, CREATE_KIND + ENT_WAYPOINT, "Hideout\tcover for soldiers", Create},
    {CREATE, CREATE_KIND + ENT_PLAYER, "Player\ta person; without script you", Create},
    {CREATE, CREATE_KIND + ENT_FAUNA, "Fauna\tanimals, without effect here", Create},
    {CREATE, CREATE_KIND + ENT_SCRIPT_HELPER, "Scripting helper\tan area with a script", Create},
    {CREATE, CREATE_KIND + ENT_MP_HELPER, "MP helper\tflags of several players", Create},
    {CREATE, CREATE_KIND + ENT_RESPAWN_POINT, "Respawn point\twhere one of several enters", Create},
    {CREATE, CREATE_KIND + ENT_SPECTATOR_CAMERA, "Spectator camera\tfor who looks on", Create},
    {CREATE, CREATE_KIND + ENT_VARIANT, "Level item\tto pick up",
     [](u32) { ED_InsertBuiltIn(*ED_FindInsertable("level item")); }},
    {CREATE, CREATE_KIND + ENT_NORTHSTAR, "Northstar\tof the compass", Create},
    {TOOLS, HOST_CAMERA_EDITOR, "Camera editor", [](u32) { GAM_CameraAnimation(); }},
    {WINDOW, HOST_PANEL, "Panel", [](u32) { ED_WIN_OpenClose(); }},
    {WINDOW, HOST_TOOLBAR, "Toolbar", [](u32) { ED_TB_OpenClose(); }},
    {WINDOW, LARGER_LETTERS, "Larger letters", ChangeLetters},
    {WINDOW, SMALLER_LETTERS, "Smaller letters", ChangeLetters},
    {WINDOW, GAME_MENUS, "Menus in the test game\tF10", SwitchGameMenus},
    {WINDOW, HOST_PAGE_TRANSFORM, "Page: Transform", ED_WIN_TAB_ShowHide},
    {WINDOW, HOST_PAGE_PROPERTIES, "Page: Properties", ED_WIN_TAB_ShowHide},
    {WINDOW, HOST_PAGE_HISTORY, "Page: History", ED_WIN_TAB_ShowHide},
    {WINDOW, HOST_PAGE_PLACE, "Page: Place many", ED_WIN_TAB_ShowHide},
    {WINDOW, HOST_PAGE_LIGHTMAPS, "Page: Lightmaps", ED_WIN_TAB_ShowHide},
    {WINDOW, HOST_PAGE_SCENE, "Page: Scene: sun, light and fog", ED_WIN_TAB_ShowHide},
    {WINDOW, HOST_PAGE_HELP, "Page: Help: groups of things, ruler", ED_WIN_TAB_ShowHide},
    {WINDOW, HOST_PAGE_LOG, "Page: Log", ED_WIN_TAB_ShowHide},
    {WINDOW, HOST_PAGE_DATABASE, "Page: Database", ED_WIN_TAB_ShowHide},
    {WINDOW, HOST_PAGE_SCENE_PROPS, "Page: Scene properties", ED_WIN_TAB_ShowHide},
    {WINDOW, HOST_PAGE_AI_ARRAY, "Page: AI array: where soldiers walk", ED_WIN_TAB_ShowHide},
    {WINDOW, HOST_PAGE_WATER, "Page: Water", ED_WIN_TAB_ShowHide},
    {DISPLAY, HOST_USED_LODS, "Detail levels", [](u32) { ED_SwitchUsedLods(); }},
    {DISPLAY, HOST_MIPMAPS, "Mipmaps", ED_Menu_Pressed},
    {DISPLAY, HOST_FOG, "Fog", ED_Menu_Pressed},
    {DISPLAY, HOST_TEXTURES, "Textures", ED_Menu_Pressed},
    {DISPLAY, HOST_ALL_SECTORS, "All sectors", [](u32) { GAM_ED_SwitchSectorOptimisationState(GetMenu(window)); }},
    {DISPLAY, HOST_SECTORS_BY_HAND, "Sectors by hand", [](u32) { GAM_ED_SwitchSectorAutomatUsage(GetMenu(window)); }},
    {DISPLAY, HOST_FIRST_GRID_PLANE, "Grid: ground", SwitchGridPlane},
    {DISPLAY, HOST_FIRST_GRID_PLANE + 1, "Grid: wall along x", SwitchGridPlane},
    {DISPLAY, HOST_FIRST_GRID_PLANE + 2, "Grid: wall along y", SwitchGridPlane},
    {DISPLAY, HOST_FIRST_GRID_PLANE + 3, "Grid: axes", SwitchGridPlane},
    {DEBUG, HOST_HIERARCHY, "Hierarchy", ED_Menu_Pressed},
    {DEBUG, HOST_WIRE_FRAME, "Wire frame", ED_Menu_Pressed},
    {DEBUG, HOST_WAY_PATHS, "Way paths", ED_Menu_Pressed},
    {DEBUG, HOST_DEBUG_TEXTS, "Debug texts", ED_Menu_Pressed},
    {DEBUG, HOST_SELECT_SECTOR, "Select a sector", ED_Menu_Pressed},
    {DEBUG, HOST_LEVEL_ITEMS, "Level items", ED_Menu_Pressed},
    {DEBUG, HOST_HIDEOUTS, "Hideouts", ED_Menu_Pressed},
    {DEBUG, TEST_PLAYER, "Test game: a player", CreateTestCharacter},
    {DEBUG, TEST_FRIEND, "Test game: a friend", CreateTestCharacter},
    {DEBUG, TEST_ENEMY, "Test game: an enemy", CreateTestCharacter},
    {DEBUG, HOST_TEXTURE_DATABASE, "Rebuild the texture list", [](u32) { GAM_TEXDB_Reload(); }},
    {DEBUG, SOUND_TEST, "Sound test...", SwitchSoundTest},
    {DEBUG, HOST_SCREENSHOT, "Screenshot", [](u32) { screenshot_wanted = true; }},
};

// GetKeyState sets the top bit for a key that is down, which makes the value negative.
bool IsHeld(int vk) { return GetKeyState(vk) < 0; }

// `ctrl` must match exactly: S alone selects, Ctrl+S saves. Shift is not compared; the entry for
// Ctrl+Z asks for it itself to tell redo from undo.
struct s_KEY {
  u32 vk;
  bool ctrl;
  void (*run)(u32);
  u32 argument;
};
// EditorKey runs the first entry that fits, so a pair of key and Ctrl must not occur twice.
constexpr s_KEY KEYS[] = {
    {'O', true, ED_TB_IconPressed, TOOL_OPEN},
    {'S', true, ED_TB_IconPressed, TOOL_SAVE},
    {'S', false, ED_TB_IconPressed, TOOL_SELECT},
    {'M', false, ED_TB_IconPressed, TOOL_MOVE},
    {'R', false, ED_TB_IconPressed, TOOL_ROTATE},
    {'C', false, ED_TB_IconPressed, TOOL_SCALE},
    {'D', false, ED_TB_IconPressed, TOOL_DUPLICATE},
    {'O', false, ED_TB_IconPressed, TOOL_PLACEATOR},
    {'A', false, ED_TB_IconPressed, TOOL_ASSOCIATE},
    {'P', false, ED_TB_IconPressed, TOOL_LINK},
    {'T', false, ED_TB_IconPressed, TOOL_PARACHUTE},
    {'A', true, ED_TB_IconPressed, TOOL_ALIGN},
    {'Q', false, ED_TB_IconPressed, TOOL_SUB_SELECT},
    {'N', false, ED_TB_IconPressed, TOOL_SNAP},
    {'U', false, ED_TB_IconPressed, TOOL_UNIFORM},
    {'L', false, ED_TB_IconPressed, TOOL_HELP_LIGHT},
    {VK_F7, true, ED_TB_IconPressed, TOOL_FOG},
    {'V', false, ED_TB_IconPressed, TOOL_FAR_VIEW},
    {VK_DELETE, false, ED_TB_IconPressed, TOOL_DELETE},
    {VK_HOME, false, ED_TB_IconPressed, TOOL_SELECT_WINDOW},
    {'H', true, ED_TB_IconPressed, TOOL_HIDE_WINDOW},
    {'X', false, ED_TB_IconPressed, TOOL_AXIS_X},
    {'Y', false, ED_TB_IconPressed, TOOL_AXIS_Y},
    {'Z', false, ED_TB_IconPressed, TOOL_AXIS_Z},
    {'C', true, [](u32) { ED_Copy(); }, 0},
    {'X', true, [](u32) { ED_Cut(); }, 0},
    {'V', true, [](u32) { ED_Paste(); }, 0},
    {'G', false, ED_LocateSelected, 2},
    {'Z', true, [](u32) { IsHeld(VK_SHIFT) ? ED_Redo() : ED_Undo(); }, 0},
    {'Y', true, [](u32) { ED_Redo(); }, 0},
};

bool edits = false;  // the editor belongs to this run
bool HasToolKeys() { return edits && (GAM_state == GAM_STATE_PARTICLE_EDITOR || GAM_state == GAM_STATE_SOUND_TEST); }
// The gate for editing by keys and mouse: a run with the editor, no test game, no tool that wants
// the keys, and no game menu open.
bool InEditor() { return edits && !GAM_IsGameMode() && !HasToolKeys() && !GM_menus.IsAnyOpen(); }

// Each call belongs to its own state. SwitchSoundTest in particular is a switch: called outside
// the sound test it would ask for a number and begin one.
void LeaveTool() {
  if (GAM_state == GAM_STATE_SOUND_TEST) SwitchSoundTest(0);
  if (GAM_state == GAM_STATE_PARTICLE_EDITOR) GAM_InitParticleEditor();
  if (GAM_state == GAM_STATE_ANIM_EDITOR) GAM_SwitchToAnimEditor();
}

// Esc calls off what a tool has begun, then the mode, then the selection. The game's menu belongs to the test game.
void StepBack() {
  if (ED_MOUSE_CallOff()) return;
  // While a polygon is being drawn, Esc drops just the polygon; the next Esc ends the mode.
  if (ED_mode.mode == MODE_AI_MODIFIER)
    GAM_ED_AIARRAY_Manager(ED_AIARRAY_IsDrawing() ? AIA_COMMAND_CANCEL_POLY : AIA_COMMAND_FINISH, nullptr, nullptr);
  else if (ED_mode.mode == MODE_ALIGN)
    ED_ALIGN_Run(ALIGN_FINISH, nullptr);
  else if (ED_mode.mode == MODE_PIPETA)
    ED_PICK_Cancel();
  else if (ED_mode.mode != MODE_SELECT)
    ED_ChangeMode(MODE_SELECT, true);
  else
    ED_selection.DeselectAll();
}

// The speed is that of the camera that the right button turns.
void ChangeSpeed(int wheel) {
  constexpr float STEP = 1.25f, SLOWEST = 0.5f, FASTEST = 500;
  // A wheel value of 120 is one notch and multiplies the speed by 1.25: from 10 m/s up to 12.5, or
  // down to 8. As a power, notches up and down cancel out, as long as the limits below are not
  // met.
  const float faster = std::pow(STEP, static_cast<float>(wheel) / 120);
  GAM_free_camera.speed = std::clamp(GAM_free_camera.speed * faster, SLOWEST, FASTEST);
  OSI_Set("Speed: %.1f m/s", GAM_free_camera.speed);
}

// True means that the key is used up and GAM_KeyDown does not get it. The order matters: F8 and
// F10 must work during the test game too, so they stand before the InEditor test, and so do the
// ways out of a running speed test and of the tools.
bool EditorKey(u32 vk) {
  if (edits && vk == VK_F8) {
    GAM_Manager_F8pressed();
    return true;
  }
  if (edits && vk == VK_F10) {
    SwitchGameMenus(0);
    return true;
  }
  if (GAM_FPSTEST_IsRunning() && vk == VK_ESCAPE) {
    // KeepEscapeForEditor clears Esc just for the editor and its tools, so it is cleared here for
    // the other states.
    INP_ClearKey(KEY_ESCAPE);
    GAM_FPSTEST_Stop();
    return true;
  }
  if (HasToolKeys() && vk == VK_ESCAPE) {
    LeaveTool();
    return true;
  }
  // In a tool, keys other than those above leave here and go on to the game.
  if (!InEditor()) return false;
  if (vk == VK_ESCAPE) {
    StepBack();
    return true;
  }
  // Without this, steering with S or A would also switch tools. Shortcuts with Ctrl still get
  // through.
  if (IsHeld(VK_RBUTTON) && !IsHeld(VK_CONTROL)) return true;  // the keys steer the camera
  // Alt with a letter opens a menu. With Ctrl held as well, the key is looked up in KEYS as a Ctrl
  // key.
  if (IsHeld(VK_MENU) && !IsHeld(VK_CONTROL)) return OpenMenuOfKey(GetMenu(window), vk);
  for (const s_KEY& k : KEYS)
    if (k.vk == vk && k.ctrl == IsHeld(VK_CONTROL)) {
      k.run(k.argument);
      return true;
    }
  return false;
}

// Tries the ranges of ids first and ITEMS last; an id that fits nowhere does nothing. The handlers
// reached through ITEMS may ask further questions of their own.
void RunCommand(u32 id) {
  if (id != HOST_SCREENSHOT && !GAM_CommandEnabled(id)) return;  // the game has a key for that one
  if (InEditor()) SetFocus(window);  // a page takes what was typed into it when it loses the keys
  if (id >= HOST_FIRST_CAMERA && id < HOST_FIRST_CAMERA + CAMERAS)
    return GAM_SetUserCamera(static_cast<int>(id - HOST_FIRST_CAMERA));
  if (id >= FIRST_LAST_SCENE && id < FIRST_LAST_SCENE + GAM_LAST_FILES) return OpenLastScene(id - FIRST_LAST_SCENE);
  // The lower bound is tested first, as the unsigned subtraction would wrap for smaller ids.
  if (id >= FIRST_TOOL && id - FIRST_TOOL < GAM_Exports().size()) {
    const s_EXPORT& tool = GAM_Exports()[id - FIRST_TOOL];
    // The menu may still show a tool that cannot run now, so its conditions are checked at the
    // moment of the call.
    if (!tool.menu || (tool.edits && !MayEdit())) return;
    if (std::string_view(tool.menu).starts_with("Test game|") && !GAM_IsGameMode()) return TellToStartGame();
    s_EXPORT_CALL call;
    tool.call(&call);
    return;
  }
  for (const s_ITEM& item : ITEMS)
    if (item.run && item.id == id && ((item.top != EDIT && item.top != CREATE) || MayEdit())) return item.run(id);
}

void MouseEvent(int what, iptr l) {
  // Both halves are read as signed, because a captured mouse can be left of or above the window:
  // 0xFFFF means -1. The last argument below holds Shift as 1 and Ctrl as 2, so both together give
  // 3.
  const int x = static_cast<i16>(l & 0xFFFF), y = static_cast<i16>(l >> 16 & 0xFFFF);
  if (InEditor()) ED_MOUSE_Event(what, x, y, IsHeld(VK_SHIFT) | IsHeld(VK_CONTROL) << 1);
}

iptr WindowProc(s_WND*, u32 msg, uptr w, iptr l) {
  switch (msg) {
    case WM_KEYDOWN:
      if (!EditorKey(static_cast<u32>(w))) GAM_KeyDown(static_cast<int>(w));
      break;
    case WM_CHAR:
      GAM_WM_Char(static_cast<int>(w));
      break;
    case WM_INITMENU:
      // Done just before the menus are seen, so their content fits the current state.
      ED_EnterMenu();
      ListLastScenes();
      break;
    case WM_COMMAND:
      RunCommand(LoWord(w));
      break;
    case WM_MOUSEMOVE:
      MouseEvent(0, l);
      break;
    case WM_LBUTTONDOWN:
      // Taken outside the editor as well; WM_LBUTTONUP releases it under no condition either, so
      // the two stay paired.
      SetCapture(window);  // a drag may end outside
      if (InEditor()) SetFocus(window);
      MouseEvent(1, l);
      break;
    case WM_LBUTTONUP:
      ReleaseCapture();
      MouseEvent(2, l);
      break;
    case WM_MOUSEWHEEL:
      // The cast keeps the direction: one notch down arrives as 65416 and must be read as -120.
      if (InEditor()) ChangeSpeed(static_cast<i16>(HiWord(w)));
      break;
    case WM_CLOSE:
      // Closing the window is merely a request here, and Quit may turn it down.
      Quit();
      break;
  }
  return 0;
}

// A tool's text may begin with its sub-menu; these stand above the others.
void FillTools(s_MENU* tools) {
  std::map<std::string, s_MENU*> groups;
  for (u32 id = FIRST_TOOL; const s_EXPORT& e : GAM_Exports()) {
    // "Test game|Add" splits into the group "Test game|" and the item "Add". Without a bar, find
    // gives npos, plus 1 is 0, and the group is empty.
    const std::string text = e.menu ? e.menu : "", group = text.substr(0, text.find('|') + 1);
    // A reference into the map, so the menu made below is remembered for later tools of the group.
    // The lookup itself already adds the group, which the place below counts on.
    s_MENU*& menu = groups[group];
    if (!menu && group.empty()) menu = tools;
    if (!menu) {
      menu = CreatePopupMenu();
      // The size counts the new group and the empty one. Once the empty group is in the map, the
      // first sub-menu made after it lands at place 0, the next at 1.
      InsertSubMenu(tools, static_cast<int>(groups.size()) - 2, group.substr(0, group.size() - 1).c_str(), menu);
    }
    if (e.menu) InsertMenuItem(menu, -1, id, text.c_str() + group.size());
    // Counts tools without a menu text too, since RunCommand uses the distance from FIRST_TOOL as
    // the index into GAM_Exports.
    id++;
  }
}

s_MENU* MakeMenuBar() {
  s_MENU* bar = CreatePopupMenu();
  // All top menus are made empty first, so that e_TOP values find them below.
  for (const char* top : TOPS) InsertSubMenu(bar, -1, top, CreatePopupMenu());
  s_MENU* cameras = CreatePopupMenu();
  InsertMenuItem(cameras, -1, FREE_CAMERA, "Reset the free camera");  // those of a loaded model follow it
  // Goes in before the items of ITEMS, which makes it the first sub-menu of View, where the module
  // looks for cameras.
  InsertSubMenu(GetSubMenu(bar, VIEW), -1, "Camera", cameras);
  for (const s_ITEM& item : ITEMS)
    if (item.id != FREE_CAMERA) InsertMenuItem(GetSubMenu(bar, item.top), -1, item.id, item.text);
  // Must follow the loop over ITEMS, as its place lies behind items that have to be there already.
  InsertSubMenu(GetSubMenu(bar, FILE), LAST_SCENES_PLACE, "Last scenes", CreatePopupMenu());
  FillTools(GetSubMenu(bar, TOOLS));
  return bar;
}

}  // namespace

s_WND* OpenMainWindow(u32 width, u32 height, bool with_editor) {
  gives_up_scene = false;
  constexpr int STATUS_PARTS = 3;  // mode, selection, progress
  // Set before the window exists, so that its messages are handled with the right value from the
  // start.
  edits = with_editor;
  window = CreateFrame("", static_cast<int>(width), static_cast<int>(height), WindowProc);
  SetMenu(window, MakeMenuBar());
  status = CreateStatusWindow(window, STATUS_PARTS);
  return window;
}

s_WND* StatusWindow() { return status; }
bool GivesUpScene() { return gives_up_scene; }
bool MayGiveUpScene() {
  LeaveTool();  // in which no scene can be saved
  // A refusal at the first question skips the second. The scene is given up just when both agree,
  // and the result is kept for GivesUpScene.
  gives_up_scene = ED_XICHT_OfferToSave() && AskToSave();
  return gives_up_scene;
}

// Outside the game mode the menus are wanted in any case; within it F10 decides.
bool WantsMenus() { return !GAM_IsGameMode() || has_game_menus; }

void SaveScene() {
  if (!MayEdit()) return;  // the test game moves the scene's things
  const std::string file = SceneFile();
  // A scene that was never saved has no file yet, so the user is asked for one.
  if (file.empty())
    SaveSceneAs();
  else
    ED_SCN_Save(file.c_str(), false);
}

// Esc is the editor's wherever the keys are: the module would open the game's menu.
void KeepEscapeForEditor() {
  // The window still receives the key as a message, so EditorKey can act on it.
  if (InEditor() || HasToolKeys()) INP_ClearKey(KEY_ESCAPE);
}

// Two of the editor's modes are tools of their own that want a call each frame.
void RunEditorTools() {
  // Whether snapping was on at the last call. The comparison below then opens or closes the tool
  // once per change, while the tick comes on each call as long as the mode lasts.
  static bool snapping = false;
  GAM_FPSTEST_Tick();
  // A change of mode is not lost by leaving here: `snapping` keeps its old value, and the tool is
  // opened or closed at the next call that gets past this line.
  if (!InEditor() || !IsWindow(window)) return;
  // `snapping` still holds the old state here, so true means that the mode has just been left.
  if ((ED_mode.mode == MODE_SNAP) != snapping) GAM_ED_SnapManager(snapping ? SNAP_CLOSE : SNAP_OPEN, nullptr);
  snapping = ED_mode.mode == MODE_SNAP;
  if (snapping) GAM_ED_SnapManager(SNAP_TICK, nullptr);
  if (ED_mode.mode == MODE_AI_MODIFIER) GAM_ED_AIARRAY_Manager(AIA_COMMAND_MOUSE, nullptr, nullptr);
  GAM_ED_MAP_ContourLinesManager(false);  // draws while the lines are switched on
}

// A picture of the level's map goes to the level's data.
void SaveWantedScreenshot() {
  // Reads and clears the request in one go, so one command gives one picture, even if saving it
  // fails.
  if (!std::exchange(screenshot_wanted, false)) return;
  char map[4096];
  // `map` is read just when the call reports true; otherwise the picture gets the next free
  // number.
  const std::string file = GAM_GetSaveLevelBitmapStatus(map) ? map : NewScreenshotFile();
  const bool saved = I3D_driver->SaveScreenshot(file.c_str());
  char host[4096];
  // The message names the place on the host if it can be found, otherwise the game's own path.
  const bool is_known = FS_Resolve(file.c_str(), FS_WRITE, host, sizeof host);
  GAM_Tell(FMT_Text("%s: %s", saved ? "Saved" : "Cannot save", is_known ? host : file).c_str());
}
