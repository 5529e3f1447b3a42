// The functions that the host, the command line and the Tools menu call by one list; game/export_table.h gives them by
// name. What the host asks of a single topic it finds in that topic's header.
#pragma once

#include <string>

#include "base/types.h"
#include "engine/desktop/windows.h"
#include "game/core/host_settings.h"

// The four types declared here occur below only behind pointers, so naming them is enough and
// their headers need not be included. A function that took one of them by value in a call would
// need the full type.
class I3D_Driver;
class c_OPT_CurrentProfile;
struct s_NOD;
struct s_SNDS_InitData;
// An enum can be declared ahead of its values only with its underlying type fixed. The full
// definitions must also say i32, or a file that sees both does not compile. The known size is what
// lets GAM_ED_AIARRAY_Manager take and return them by value.
enum e_AIA_command : i32;
enum e_AIA_retval : i32;

// Life, frame, input. GAM_InitI3D comes before GAM_Init, GAM_ReleaseI3D after GAM_Release.
bool GAM_InitI3D(I3D_Driver* driver, u32 width, u32 height);
bool GAM_Init(const s_GAM_Init* init);  // false: failed; nothing is undone, so GAM_Release must not follow
bool GAM_Release();                     // false: the particle system refused, the settings were not saved
bool GAM_ReleaseI3D();
void GAM_SetReleasing();
u32 W_Init(void* init);
void W_Exit();
// A tool may drive the game by itself: the collision calculator calls this in a loop with true and
// a null `unused`, without the host's own frame loop.
bool GAM_DoTick(bool active, int* unused);           // true drawn, false only simulated
bool GAM_DoTickMP(float* pause, float cpu_percent);  // a dedicated server's frame; false = end
void GAM_CNS_Process();
void GAM_KeyDown(int key);  // virtual key
void GAM_WM_Char(int ch);
void GAM_ReturnedFromPause();
void GAM_Tell(const char* text);  // UTF-8; a line on the screen, for some seconds
// Whoever drives GAM_DoTick in a loop asks this before each tick, as CalculateCollisions does. A
// false answer ends the loop without another tick.
bool GAM_IsGameMode();

// Options.
void GAM_set_I3D_Properties(s_GAM_Properties* properties);
void GAM_set_Controls_Properties(const s_GAM_Controls* controls);
bool GAM_GetOptGenItemData(const char* name, u32* out);
bool GUI_OPT_AUDIO_GetSettings(s_GUI_OPT_AUDIO_Settings* out);
bool GUI_OPT_GRAPHICS_GetSettings(s_GUI_OPT_GRAPHICS_Settings* out);
bool GUI_OPT_GENERAL_GetSettings(s_GUI_OPT_GENERAL_Settings* out);
bool GUI_OPT_AUDIO_GetSNDSInitData(int quality, s_SNDS_InitData* out, u32* flag);
bool OPT_AUDIO_SaveCompatibilitySettings();
void GAM_PROFILES_Init();
void GAM_PROFILES_Exit();
c_OPT_CurrentProfile* GAM_PROFILES_CurrentProfile();
void GAM_Manager_InitProfileFolder();

// Program flow, levels, views.
void GAM_MainMenu_Init(int kind);
void GAM_MENUS_Profiles();
void GAM_MENUS_DbgTest();
void GAM_ChangeEditor_Game(bool level_start, bool single, int unused, bool from_save);
bool GAM_PlayLevel(const char* file);  // alone; false: it does not start
void GAM_Manager_F8pressed();
void GAM_DBG_StartCampaign();
void GAM_VERSION_StartSingle();
void GAM_PlayBinkMovie(const char* file);
bool GAM_BinkMovie_IsPlayed();
bool GAM_SAV_Load(const char* file);
void GAM_SAV_DoSave();
void GAM_SAV_DoLoad();
void GAM_CmdLineJoin(u32 ip, u32 port, const char* password);  // the address in host order
// `query` is 1 to ask for -dedicated and 2 for -addon; another value gives false. For 2 the word
// that follows the option goes to `out`: `-dedicated -addon MyMod` gives true and "MyMod". For 1
// `out` is not touched and may be null.
bool GAM_DED_CheckCmdLine(const char* line, int query, char* out, int size);
// Blocks in a message loop of its own until the host dialog has a result; true means that the
// server runs. After a failed start it tells why and, if there is a main window, opens the dialog
// again, so one call can cover several tries.
bool GM_MPDED_StartWindow();
// False if the name is null, the file is missing or does not load, or the manager is still idle
// after the first tick. Unlike GM_MPDED_StartWindow it opens no dialog for the settings and does
// not try again.
bool GM_MPDED_ReleaseStart(const char* settings_file);
void GAM_SetLevelDir(const char* text);
void GAM_SetSubLevel(const char* text);
void GAM_Set_LoadedFilename(const char* text);
// No size is passed, so the caller must bring a buffer that holds the longest path; the texture
// tool gives 4096 bytes. The same care is due with the other getters here that take only `out`.
void GAM_GetLevelDir(char* out);
void GAM_GetSubLevel(char* out);
void GAM_Get_LoadedFilename(char* out);
void GAM_GetLevelSubDir(char* out);
// The overload without an argument hands back the text itself, which suits a format call: the
// collision calculator builds the mask for its cache files from it after a scene has been opened.
const char* GAM_GetLevelSubDir();
bool GAM_GetLevelNameForVobra(char* out);
bool GAM_GetSaveLevelBitmapStatus(char* out);
void GAM_LF_Add(const char* path);
void GAM_LF_LoadScene(int index);
bool GAM_LoadScene(const char* path);
// Gives no result. A caller whose next step depends on the scene being loaded needs GAM_LoadScene,
// which returns a bool.
void GAM_TryToLoadScene(const char* path);
// Serves as the title of message boxes and as the caption that the script compiler puts back after
// it has shown its progress there.
const char* GAM_GetAppWindowName();
void GAM_ResetCamera();
void GAM_SetUserCamera(int index);
void GAM_SwitchToLevelBitmap(bool overlay);
void GAM_SCN_PROP_Set_LBM_scale();
void GAM_SwitchToAnimEditor();
void GAM_CameraAnimation();
u32 GAM_KSE_RUNS_Is();
void GAM_KSE_RUNS_Set(u32 value);
void GAM_EnableCapture();
void GAM_ProfileSounds();
void GAM_CryptDefinitions();
int GAM_LGS_Init(GAM_LGS_init_info* info);
bool GAM_LGS_DoTick(float seconds);
int GAM_LGS_SetBreak(float seconds);
bool GAM_LGS_Render();
bool GAM_LGS_WholeDone();
bool GAM_LGS_Release();

// Scenes.
bool ED_SCN_Init(const char* path, bool single, bool from_save);
// The result has to be looked at before a game is started on the scene: after false the collision
// calculator skips to the next one.
bool ED_SCN_Open(const char* path);
bool ED_SCN2_Open(const char* path);
// The collision calculator passes false to end on a new scene, since it has cleared the last one
// that it computed.
void ED_SCN_New(bool wizard);
bool ED_SCN_Save(const char* path, bool old_groups);   // true = done
bool ED_SCN2_Save(const char* path, bool old_groups);  // true = complete and in place
bool GAM_SCO_OPEN_ReadInfo(const char* path, s_GAM_SCO_OPEN_info* out);
u32 GAM_ED_GetNumEntities();
u32 GAM_ED_GetNumBESes();
void ED_BES_NOD_ChangeDSTR(s_NOD* node, s_NOD* stage, void* net, u32 a, u32 b);
void GAM_TEXDB_Reload();
void GAM_ED_ReloadSndsecPresets();
void GAM_ED_UpdatePresetsOfSndSecScene();
void GAM_ED_SetAllPortalModifiesOfSndSecScene();

// Developer tools and multiplayer.
void GAM_InitParticleEditor();
void GAM_InitSoundTest();
void GAM_ReloadFiles();
void GM_PLSINFO_SelectPlayerProps();
void GM_PlayersDamageSettings();
bool GAM_HasLocalPlayer();
// 0 a soldier, 1 the player, both where the camera is; others: GM_PLAYER_*.
void GM_CreateDefaultPlayer(int player, u32 side);
void GAM_VAR_Start();
void GAM_VAR_Run(float dt);
void GAM_VAR_Stop();
void GAM_VAR_Destroy();
void GAM_VAP_Start();
// Opens a dialog first. Pictures are deleted only if one of its boxes was ticked and the question
// at the end is answered with Yes; otherwise the run just writes two reports.
void GAM_TexOptim();
// Takes the .bvh files below g\anims and g\weapons, subfolders included, and names each .stg after
// its source in the same folder.
void GAM_ConvertBVHtoSTG();
// Starts at once, asks nothing and goes through subfolders. It also takes *.inc and *.cmp, which
// its name does not tell. The *.c files it removes are the sources that GAM_RecompileAllScripts
// looks for, so compile before this, not after.
void GAM_DeleteAll_SCC_MAX_PSD_C_SDB();
void GAM_RecompileAllScripts();
void GAM_PatchDataCreate();
// Works through the scenes that collist.txt names. A No to its question keeps the scene being
// edited; a Yes ends with a new one.
void GAM_CollisionsCalculator();
void GAM_AiArrayTester();
void GAM_FPS_Tester();
void GM_ChoosePlayerWeapon();
bool GM_MP_DebugStart(bool joining);
void GM_ShowMpServerWindow();
s_WND* GAM_DEDSRV_GetWindowHandle();
void GAM_MpPublic_SetNickName(const char* nick, const char* second);
// Editor core.
bool GAM_CommandEnabled(u32 id);
void GAM_ED_ReadProps();
void GAM_ED_InitSaveLoadOptions(u32 id);
void GAM_ED_SwitchSaveLoadOptions(u32 id);
u32 GAM_ED_GetSaveLoadOptions();
void ED_HIDEWIN_CreateNextTime();
void ED_LISTWIN_CreateNextTime(int on);
bool ED_SCN_ChangedFromSave();
void ED_ENT_Create(u32 kind);
u32 ED_OBJ_Insert(const char* file, u32 slot, bool ahead);
void ED_HideSelected();
void ED_UnhideSelected();
void ED_Undo();
void ED_Redo();
void ED_WIN_OpenClose();
void ED_WIN_TAB_ShowHide(u32 id);
s_WND* ED_GetDialogHwnd();
void GAM_ED_GetClientRect(RECT* out);
void GAM_ED_AdjustClientRect(RECT* rc);
void GAM_ED_UpdateClientRectChangeMessage(u32 msg, uptr w, iptr l);
void ED_ChangeMode(u32 mode, bool press);
void ED_SHOWHIDE_NiceCursors(u32 on);
void ED_STBAR_SetWindow(s_WND* status);  // the host's status window
// what: 0 move, 1 press, 2 release; keys: 1 Shift, 2 Ctrl. For the 3D view in the editor state.
void ED_MOUSE_Event(int what, int x, int y, u32 keys);
void ED_Menu_Pressed(u32 id);
void ED_EnterMenu();
void GAM_ED_SwitchMenuItemCheckState(u32 id);
void GAM_ED_InitEditorMenuItemStates(s_MENU* menu);
void GAM_ED_SwitchSectorOptimisationState(s_MENU* menu);
void GAM_ED_SwitchSectorAutomatUsage(s_MENU* menu);
void ED_SwitchUsedLods();
void ED_SwitchStbarInfo();
bool GAM_ED_ToogleDisablePhsStartup();
void ED_LocateSelected(u32 how);
void ED_SelectObjForLM();
void ED_SelectObjWithLM();
void ED_SelectObj_SubDynFlNoPHS();
void ED_SelectObj_BESesMovePhs();
void GAM_ED_SelectSndsecEntities();
void GAM_ED_SelectObjectsOfSelectedSector();
void GAM_ED_SelectAllDynamicObjects();
void GAM_ED_SelectAllWithSameProps();
void GAM_ED_SelectCameraSector();
void GAM_ED_DoRandomSelection();
void Sel_mode(bool update_toolbar);
void ED_ChangeAxis(u32 kind);
void ED_TB_OpenClose();
void ED_TB_IconPressed(u32 n);
void GAM_ED_TB_SwitchIconSize();
void GAM_ED_TB_SwitchOrientation();
void GAM_ED_TB_ReadProps();
void GAM_ED_OnGridPlaneChange(u32 bits);
// `data` is untyped, so the compiler cannot tell whether it suits the command; the caller must
// match the two by hand.
int GAM_ED_SnapManager(u32 command, void* data);
void ED_SelectBESTypesReload(bool keep);
void GAM_ED_ReloadSelectedTypesGeometry(int all);
void ED_SelectBESesReplace(bool all, const char* file);
void GAM_ED_BindSelectionToGraphicsSectors();
bool GAM_ED_SCN2_Export();
bool GAM_ED_SCN2_Import();
void ED_EditorProperties();

// Editor panels and sub-editors.
void ED_SceneProperties();
void ED_SceneLighting();
void ED_LookAtSun();
void ED_SceneProps_SetIML(u32 colour, float value);
void ED_SceneProps_SetShmOnGrow(bool on);
void GAM_ED_StartSoundEditor();
void GAM_CheckMaterialSoundIDs();
// What `a` and `b` point to is not checked by the compiler either. Look up the command before
// changing a call.
e_AIA_retval GAM_ED_AIARRAY_Manager(e_AIA_command command, void* a, void* b);
void GAM_ED_StartMpEditor();
void GAM_ED_StartRespawnPointGroupsEditor();
void GAM_CAM_Init();
void GAM_CAM_Release();
void GAM_CAM_DoTick(float dt);
s_WND* CAM_GetHwnd();
void GAM_ED_GrassEditor();
bool GAM_ED_MAP_ContourLinesManager(bool command);
void ED_RunCollector();
void GAM_DuplicateScene();
void ED_LogSceneInfo();
void GAM_ED_ShowBESinfo();
void ED_SearchForHvezdickaCollisions();
void GAM_ED_CheckDDSfiles();
void ED_EventsSelectator();
void ED_SceneCentrator();
void ED_FillDirMultFromSHM();
void GAM_ED_ResetPropsForSceneObjects();
void ED_WPS_Export();
void ED_WPS_Import();
bool GAM_ED_ExportBst();
void GAM_ED_CBFDDS_Export();
bool GAM_ED_DamageDialog(s_ED_DamageDialogData* data);
void GAM_ED_SysmemTexScaler();
bool GAM_ED_SaveSysmemTexScaler();
bool GAM_ED_LoadSysmemTexScaler();
void GAM_ED_PlayTestBink();
