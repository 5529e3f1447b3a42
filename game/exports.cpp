/*
 * Lets a caller run a function by its name, with words as arguments, and get the result back as
 * text. Each row of EXPORTS holds a name, an address, the number of words and, if it may be
 * called, a pointer to a wrapper around Invoke. Invoke checks the number of words, has one s_Arg
 * per parameter turn them into typed values, calls the function and writes the answer. The type of
 * a parameter decides at compile time how it is filled, so a new function usually needs only a
 * row.
 */
#include "game/exports.h"

#include <strings.h>

#include <tuple>
#include <type_traits>

#include "base/format.h"
#include "engine/desktop/menus.h"
#include "engine/desktop/pictures.h"
#include "engine/render/i3d_driver.h"
#include "game/discovery/game_identity.h"
#include "game/export_table.h"

// These declare some of the functions as well: here the compiler sees both.
#include "game/core/frame_time.h"
#include "game/core/level_folder.h"
#include "game/core/module.h"
#include "game/core/settings/profiles.h"
#include "game/core/system/start.h"
#include "game/editor/dialogs/new_scene_wizard.h"
#include "game/editor/panel/database.h"
#include "game/editor/selection/entity_commands.h"
#include "game/editor/selection/journal.h"
#include "game/editor/selection/selection.h"
#include "game/editor/settings.h"
#include "game/editor/toolbar.h"
#include "game/editor/view/grid.h"
#include "game/editor/view/host_views.h"
#include "game/editor/view/menu_switches.h"
#include "game/editor/view/modes.h"
#include "game/editor_tools/ai_array_commands.h"
#include "game/editor_tools/tool_windows.h"
#include "game/frame/developer/tools.h"
#include "game/frame/frame.h"
#include "game/frame/level_start.h"
#include "game/frame/manager.h"
#include "game/frame/menu_slots.h"
#include "game/frame/save_and_load.h"
#include "game/level/physics/destruction.h"
#include "game/menus/options/applied.h"
#include "game/scene/scenes.h"

namespace {

// One argument of a function, made from the caller's words. Records and rooms for answers are made here.
template <class T>
struct s_Arg {
  // The general form serves pointers to records. GIVEN counts the words that a parameter takes
  // from the caller; a record takes none, because the function gets an empty one made here.
  static constexpr size_t GIVEN = 0;
  using t_Record = std::remove_const_t<std::remove_pointer_t<T>>;
  // Value-initialised, so a plain record starts as zeros.
  t_Record record{};
  T Make(const std::string*) { return &record; }
};
// Whole numbers, bool and enums all go through an i32. A word of -1 for a u32 parameter therefore
// arrives as 4294967295, and for a bool each number other than 0 is true.
template <class T>
requires std::is_integral_v<T> || std::is_enum_v<T>
struct s_Arg<T> {
  static constexpr size_t GIVEN = 1;
  T Make(const std::string* word) {
    i32 value = 0;
    FMT_ReadInt(word->c_str(), &value);
    return static_cast<T>(value);
  }
};
template <>
struct s_Arg<float> {
  static constexpr size_t GIVEN = 1;
  float Make(const std::string* word) {
    float value = 0;
    FMT_ReadFloat(word->c_str(), &value);
    return value;
  }
};
template <>
struct s_Arg<const char*> {
  static constexpr size_t GIVEN = 1;
  // An empty word is the way to pass null. Other text is not copied: the pointer leads into the
  // caller's args, which must stay unchanged during the call.
  const char* Make(const std::string* word) { return word->empty() ? nullptr : word->c_str(); }
};
// A parameter of type char* is taken for a buffer that the function fills, and its text becomes
// the answer in Invoke.
template <>
struct s_Arg<char*> {
  static constexpr size_t GIVEN = 0;
  // The function is not told this size, so what it writes must fit into 4096 bytes with the
  // closing zero.
  char room[4096] = "";
  char* Make(const std::string*) { return room; }
};
template <>
struct s_Arg<u32*> {  // the words of a setting
  static constexpr size_t GIVEN = 0;
  // Zeroed, so that the first word, the one shown as the answer, is 0 if the function writes
  // nothing.
  u32 words[256] = {};
  u32* Make(const std::string*) { return words; }
};
template <>
struct s_Arg<s_MENU*> {
  static constexpr size_t GIVEN = 0;
  s_MENU* Make(const std::string*) { return I3D_driver ? GetMenu(I3D_driver->MainWindow()) : nullptr; }
};
template <>
struct s_Arg<void*> {
  static constexpr size_t GIVEN = 0;
  // No word is turned into an address; a function with such a parameter has to accept null.
  void* Make(const std::string*) { return nullptr; }
};
// Null: the module's own values.
template <>
struct s_Arg<s_ED_DamageDialogData*> {
  static constexpr size_t GIVEN = 0;
  s_ED_DamageDialogData* Make(const std::string*) { return nullptr; }
};
template <>
struct s_Arg<s_GAM_SCO_OPEN_info*> {
  static constexpr size_t GIVEN = 0;
  s_GAM_SCO_OPEN_info info;
  // The thumbnail belongs to this record and is freed when Invoke's tuple goes, after the call. An
  // s_Arg of this kind must not be copied, or the same picture would be freed twice.
  ~s_Arg() { DeleteObject(info.thumbnail); }
  s_GAM_SCO_OPEN_info* Make(const std::string*) { return &info; }
};

// Only text is shown as it is, with null as an empty answer. Any other pointer becomes yes or
// none, and the rest goes through %d, which makes true a 1.
template <class T>
std::string Show(const T& value) {
  if constexpr (std::is_same_v<T, const char*>)
    return value ? value : "";
  else if constexpr (std::is_pointer_v<T>)
    return value ? "yes" : "none";
  else
    return FMT_Text("%d", value);
}

// Adds up the words for a whole parameter list: (const char*, char*, int) needs 1 + 0 + 1 = 2.
template <class... A>
constexpr size_t GIVEN = (0 + ... + s_Arg<A>::GIVEN);

template <class R, class... A>
void Invoke(R (*function)(A...), s_EXPORT_CALL* call) {
  // The number must fit exactly. A wrong one leaves the function uncalled, with the reason in
  // error; after this check the words can be taken without testing for the end.
  if (call->args.size() != GIVEN<A...>) {
    call->error = FMT_Text("it takes %d arguments", GIVEN<A...>);
    return;
  }
  // Holds the records and buffers that the function gets pointers to, so it has to outlive both
  // the call and the reading of the answer below.
  std::tuple<s_Arg<A>...> made;
  const std::string* word = call->args.data();
  std::apply(
      [&](auto&... arg) {
        // Hands each parameter the current word and moves on by what it takes. For (const char*,
        // char*, int) and the words a and 5, the first takes a, the buffer takes none and the int
        // reads 5. A parameter that takes none may be handed the end of the list, which it does
        // not read.
        [[maybe_unused]] const auto next = [&](auto& a) {
          const std::string* mine = word;
          word += std::remove_reference_t<decltype(a)>::GIVEN;
          return a.Make(mine);
        };
        // The braces are needed for that order: in the parentheses of a call the arguments may be
        // evaluated in any order, and words would go to the wrong parameters.
        std::tuple<A...> values{next(arg)...};  // from left to right
        if constexpr (std::is_void_v<R>)
          std::apply(function, values);
        else
          call->answer = Show<std::remove_cv_t<R>>(std::apply(function, values));
      },
      made);
  // A filled buffer replaces the returned value, and with several of them the last one counts.
  // Parameters without room or words change nothing.
  [[maybe_unused]] const auto text = [&](auto& arg) {
    if constexpr (requires { arg.room; }) call->answer = arg.room;
    if constexpr (requires { arg.words; }) call->answer = FMT_Text("%d", arg.words[0]);
  };
  std::apply([&](auto&... arg) { (text(arg), ...); }, made);
}

// Makes one plain function per export, each with the same signature, so that functions with
// different parameters fit into one table.
template <auto F>
void Call(s_EXPORT_CALL* call) {
  Invoke(F, call);
}
// Counts by the same rule that Invoke checks, so the number in a macro's row cannot differ from
// it.
template <class R, class... A>
constexpr size_t Given(R (*)(A...)) {
  return GIVEN<A...>;
}
template <class F>
const void* Address(F* function) {
  return reinterpret_cast<const void*>(function);
}

// For a function that can be called by name but is in no menu. The name must not be overloaded,
// since the parameters are deduced from it.
#define ROW(f) \
  { #f, Call < f>, Address(f), Given(f), nullptr }
#define TOOL(f, text) \
  { #f, Call < f>, Address(f), Given(f), text }
// Sets the last field, edits, which the other forms leave at false.
#define EDIT(f, text) \
  { #f, Call < f>, Address(f), Given(f), text, true }
// The number of words is 0 whatever the function takes, because no wrapper is made; its parameter
// types therefore need no s_Arg.
#define OWN(f) \
  { #f, nullptr, Address(f), 0, nullptr }

// The names are the macro arguments as written, so renaming a function also changes what callers
// must ask for. GAM_GetLevelSubDir is written out because it is overloaded: the row calls the form
// that returns text, and its address is that of the form that fills a buffer.
const s_EXPORT EXPORTS[] = {
    OWN(GAM_InitI3D),
    OWN(GAM_Init),
    OWN(GAM_Release),
    OWN(GAM_ReleaseI3D),
    OWN(GAM_SetReleasing),
    OWN(W_Init),
    OWN(W_Exit),
    OWN(GAM_DoTick),
    OWN(GAM_DoTickMP),
    ROW(GAM_CNS_Process),
    ROW(GAM_KeyDown),
    ROW(GAM_WM_Char),
    ROW(GAM_ReturnedFromPause),
    ROW(GAM_Tell),
    ROW(GAM_IsGameMode),
    OWN(GAM_set_I3D_Properties),
    OWN(GAM_set_Controls_Properties),
    ROW(GAM_GetOptGenItemData),
    ROW(GUI_OPT_AUDIO_GetSettings),
    ROW(GUI_OPT_GRAPHICS_GetSettings),
    ROW(GUI_OPT_GENERAL_GetSettings),
    OWN(GUI_OPT_AUDIO_GetSNDSInitData),
    ROW(OPT_AUDIO_SaveCompatibilitySettings),
    OWN(GAM_PROFILES_Init),
    OWN(GAM_PROFILES_Exit),
    OWN(GAM_PROFILES_CurrentProfile),
    ROW(GAM_Manager_InitProfileFolder),
    ROW(GAM_MainMenu_Init),
    ROW(GAM_MENUS_Profiles),
    ROW(GAM_MENUS_DbgTest),
    ROW(GAM_ChangeEditor_Game),
    ROW(GAM_PlayLevel),
    ROW(GAM_Manager_F8pressed),
    ROW(GAM_DBG_StartCampaign),
    ROW(GAM_VERSION_StartSingle),
    ROW(GAM_PlayBinkMovie),
    ROW(GAM_BinkMovie_IsPlayed),
    ROW(GAM_SAV_Load),
    ROW(GAM_SAV_DoSave),
    ROW(GAM_SAV_DoLoad),
    ROW(GAM_CmdLineJoin),
    ROW(GAM_DED_CheckCmdLine),
    OWN(GM_MPDED_StartWindow),
    ROW(GM_MPDED_ReleaseStart),
    ROW(GAM_SetLevelDir),
    ROW(GAM_SetSubLevel),
    ROW(GAM_Set_LoadedFilename),
    ROW(GAM_GetLevelDir),
    ROW(GAM_GetSubLevel),
    ROW(GAM_Get_LoadedFilename),
    {"GAM_GetLevelSubDir", Call<static_cast<const char* (*)()>(GAM_GetLevelSubDir)>,
     Address(static_cast<void (*)(char*)>(GAM_GetLevelSubDir)), 0, nullptr},
    ROW(GAM_GetLevelNameForVobra),
    ROW(GAM_GetSaveLevelBitmapStatus),
    ROW(GAM_LF_Add),
    ROW(GAM_LF_LoadScene),
    ROW(GAM_LoadScene),
    ROW(GAM_TryToLoadScene),
    ROW(GAM_GetAppWindowName),
    ROW(GAM_ResetCamera),
    ROW(GAM_SetUserCamera),
    ROW(GAM_SwitchToLevelBitmap),
    ROW(GAM_SCN_PROP_Set_LBM_scale),
    TOOL(GAM_SwitchToAnimEditor, "Animation editor"),
    ROW(GAM_CameraAnimation),
    ROW(GAM_KSE_RUNS_Is),
    ROW(GAM_KSE_RUNS_Set),
    ROW(GAM_EnableCapture),
    ROW(GAM_ProfileSounds),
    ROW(GAM_CryptDefinitions),
    OWN(GAM_LGS_Init),
    ROW(GAM_LGS_DoTick),
    ROW(GAM_LGS_SetBreak),
    ROW(GAM_LGS_Render),
    ROW(GAM_LGS_WholeDone),
    ROW(GAM_LGS_Release),
    ROW(ED_SCN_Init),
    ROW(ED_SCN_Open),
    ROW(ED_SCN2_Open),
    ROW(ED_SCN_New),
    ROW(ED_SCN_Save),
    ROW(ED_SCN2_Save),
    ROW(GAM_SCO_OPEN_ReadInfo),
    ROW(GAM_ED_GetNumEntities),
    ROW(GAM_ED_GetNumBESes),
    OWN(ED_BES_NOD_ChangeDSTR),
    ROW(GAM_TEXDB_Reload),
    EDIT(GAM_ED_ReloadSndsecPresets, "Sound sectors|Sound sectors: read the presets again"),
    EDIT(GAM_ED_UpdatePresetsOfSndSecScene, "Sound sectors|Sound sectors: apply the presets"),
    EDIT(GAM_ED_SetAllPortalModifiesOfSndSecScene, "Sound sectors|Sound sectors: set what portals modify"),
    TOOL(GAM_InitParticleEditor, "Particle editor"),
    ROW(GAM_InitSoundTest),
    TOOL(GAM_ReloadFiles, "Reload files..."),
    TOOL(GM_PLSINFO_SelectPlayerProps, "Test game|Player information..."),
    TOOL(GM_PlayersDamageSettings, "Damage settings, without effect..."),
    ROW(GAM_HasLocalPlayer),
    ROW(GM_CreateDefaultPlayer),
    TOOL(GAM_VAR_Start, "Test game|Record a vehicle"),
    ROW(GAM_VAR_Run),
    TOOL(GAM_VAR_Stop, "Test game|Stop recording"),
    ROW(GAM_VAR_Destroy),
    TOOL(GAM_VAP_Start, "Test game|Play a vehicle recording"),
    EDIT(GAM_TexOptim, "Textures|Optimise textures..."),
    ROW(GAM_ConvertBVHtoSTG),
    ROW(GAM_DeleteAll_SCC_MAX_PSD_C_SDB),
    EDIT(GAM_RecompileAllScripts, "Compile all scripts"),
    ROW(GAM_PatchDataCreate),
    EDIT(GAM_CollisionsCalculator, "Whole scene|Calculate collisions"),
    TOOL(GAM_AiArrayTester, "Check|AI array tester..."),
    TOOL(GAM_FPS_Tester, "Check|Frame rate tester..."),
    TOOL(GM_ChoosePlayerWeapon, "Test game|Choose a weapon..."),
    ROW(GM_MP_DebugStart),
    ROW(GM_ShowMpServerWindow),
    ROW(GAM_DEDSRV_GetWindowHandle),
    ROW(GAM_MpPublic_SetNickName),
    OWN(Gridseek::GameName),
    OWN(Gridseek::SecretKey),
    ROW(GAM_CommandEnabled),
    ROW(GAM_ED_ReadProps),
    ROW(GAM_ED_InitSaveLoadOptions),
    ROW(GAM_ED_SwitchSaveLoadOptions),
    ROW(GAM_ED_GetSaveLoadOptions),
    ROW(ED_HIDEWIN_CreateNextTime),
    ROW(ED_LISTWIN_CreateNextTime),
    ROW(ED_SCN_ChangedFromSave),
    ROW(ED_ENT_Create),
    ROW(ED_OBJ_Insert),
    EDIT(ED_HideSelected, "Select|Hide selected"),
    EDIT(ED_UnhideSelected, "Select|Show all"),
    ROW(ED_Undo),
    ROW(ED_Redo),
    ROW(ED_WIN_OpenClose),
    ROW(ED_WIN_TAB_ShowHide),
    ROW(ED_GetDialogHwnd),
    ROW(GAM_ED_GetClientRect),
    ROW(GAM_ED_AdjustClientRect),
    OWN(GAM_ED_UpdateClientRectChangeMessage),
    ROW(ED_ChangeMode),
    ROW(ED_SHOWHIDE_NiceCursors),
    OWN(ED_STBAR_SetWindow),
    ROW(ED_MOUSE_Event),
    ROW(ED_Menu_Pressed),
    ROW(ED_EnterMenu),
    ROW(GAM_ED_SwitchMenuItemCheckState),
    ROW(GAM_ED_InitEditorMenuItemStates),
    ROW(GAM_ED_SwitchSectorOptimisationState),
    ROW(GAM_ED_SwitchSectorAutomatUsage),
    ROW(ED_SwitchUsedLods),
    ROW(ED_SwitchStbarInfo),
    ROW(GAM_ED_ToogleDisablePhsStartup),
    ROW(ED_LocateSelected),
    EDIT(ED_SelectObjForLM, "Select|Select objects for lightmaps"),
    EDIT(ED_SelectObjWithLM, "Select|Select objects with lightmaps"),
    EDIT(ED_SelectObj_SubDynFlNoPHS, "Select|Select dynamic parts without physics"),
    EDIT(ED_SelectObj_BESesMovePhs, "Select|Select models with moving physics"),
    EDIT(GAM_ED_SelectSndsecEntities, "Select|Select sound sectors"),
    EDIT(GAM_ED_SelectObjectsOfSelectedSector, "Select|Select objects of the sector"),
    EDIT(GAM_ED_SelectAllDynamicObjects, "Select|Select dynamic objects"),
    EDIT(GAM_ED_SelectAllWithSameProps, "Select|Select objects with the same properties"),
    EDIT(GAM_ED_SelectCameraSector, "Select|Select the camera's sector"),
    EDIT(GAM_ED_DoRandomSelection, "Select|Random selection"),
    ROW(Sel_mode),
    ROW(ED_ChangeAxis),
    ROW(ED_TB_OpenClose),
    ROW(ED_TB_IconPressed),
    TOOL(GAM_ED_TB_SwitchIconSize, "Toolbar|Toolbar: icon size"),
    TOOL(GAM_ED_TB_SwitchOrientation, "Toolbar|Toolbar: orientation"),
    ROW(GAM_ED_TB_ReadProps),
    ROW(GAM_ED_OnGridPlaneChange),
    ROW(GAM_ED_SnapManager),
    ROW(ED_SelectBESTypesReload),
    ROW(GAM_ED_ReloadSelectedTypesGeometry),
    ROW(ED_SelectBESesReplace),
    EDIT(GAM_ED_BindSelectionToGraphicsSectors, "Select|Bind selection to sectors"),
    EDIT(GAM_ED_SCN2_Export, "Import and export|Export selection..."),
    EDIT(GAM_ED_SCN2_Import, "Import and export|Import selection..."),
    TOOL(ED_EditorProperties, "Editor properties..."),
    EDIT(ED_SceneProperties, "Scene properties..."),
    ROW(ED_SceneLighting),
    TOOL(ED_LookAtSun, "Look at the sun"),
    ROW(ED_SceneProps_SetIML),
    ROW(ED_SceneProps_SetShmOnGrow),
    EDIT(GAM_ED_StartSoundEditor, "Sounds..."),
    TOOL(GAM_CheckMaterialSoundIDs, "Check|Check sounds of materials"),
    ROW(GAM_ED_AIARRAY_Manager),
    EDIT(GAM_ED_StartMpEditor, "Multiplayer set-up..."),
    EDIT(GAM_ED_StartRespawnPointGroupsEditor, "Respawn groups..."),
    ROW(GAM_CAM_Init),
    ROW(GAM_CAM_Release),
    ROW(GAM_CAM_DoTick),
    ROW(CAM_GetHwnd),
    EDIT(GAM_ED_GrassEditor, "Grass..."),
    ROW(GAM_ED_MAP_ContourLinesManager),
    EDIT(ED_RunCollector, "Import and export|Collect files..."),
    EDIT(GAM_DuplicateScene, "Import and export|Duplicate scene..."),
    TOOL(ED_LogSceneInfo, "Check|Scene information"),
    EDIT(GAM_ED_ShowBESinfo, "Check|Model information..."),
    EDIT(ED_SearchForHvezdickaCollisions, "Check|Search for collision marks"),
    EDIT(GAM_ED_CheckDDSfiles, "Check|Check textures"),
    EDIT(ED_EventsSelectator, "Select|Select events..."),
    EDIT(ED_SceneCentrator, "Whole scene|Centre the scene"),
    EDIT(ED_FillDirMultFromSHM, "Whole scene|Light multipliers from the shadow map"),
    EDIT(GAM_ED_ResetPropsForSceneObjects, "Whole scene|Reset object properties"),
    EDIT(ED_WPS_Export, "Import and export|Export waypoints..."),
    EDIT(ED_WPS_Import, "Import and export|Import waypoints..."),
    EDIT(GAM_ED_ExportBst, "Import and export|Export placements..."),
    EDIT(GAM_ED_CBFDDS_Export, "Import and export|Export archive textures..."),
    ROW(GAM_ED_DamageDialog),
    TOOL(GAM_ED_SysmemTexScaler, "Textures|Texture scaler..."),
    ROW(GAM_ED_SaveSysmemTexScaler),
    ROW(GAM_ED_LoadSysmemTexScaler),
    TOOL(GAM_ED_PlayTestBink, "Check|Play the test movie"),
};

}  // namespace

std::span<const s_EXPORT> GAM_Exports() { return EXPORTS; }

// A row can be found and still have a null call, so test that before using it. A null or unknown
// name gives null.
const s_EXPORT* GAM_FindExport(const char* name) {
  for (const s_EXPORT& e : EXPORTS)
    if (name && !strcasecmp(e.name, name)) return &e;
  return nullptr;
}
