// Opening scenes, and the empty scene.
#include <algorithm>
#include <cstring>
#include <utility>

#include "base/numbers.h"
#include "engine/core/breadcrumbs.h"
#include "engine/core/calling_off.h"
#include "engine/core/game_link.h"
#include "engine/core/loader.h"
#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/core/text_helpers.h"
#include "engine/core/utf8.h"
#include "engine/desktop/choosers.h"
#include "engine/desktop/pictures.h"
#include "engine/desktop/system.h"
#include "engine/files/archive.h"
#include "engine/files/paths.h"
#include "engine/files/text_lines.h"
#include "engine/render/i3d_driver.h"
#include "engine/render/lightmaps.h"
#include "engine/render/particles.h"
#include "engine/render/sectors.h"
#include "engine/scene/node.h"
#include "engine/scene/waypoints.h"
#include "engine/sound/music.h"
#include "engine/sound/players.h"
#include "game/core/frame_time.h"
#include "game/core/host_settings.h"
#include "game/core/level_folder.h"
#include "game/core/module.h"
#include "game/core/retire.h"
#include "game/core/running_game.h"
#include "game/scene/camera_paths/scene_paths.h"
#include "game/scene/colours.h"
#include "game/scene/entity_list.h"
#include "game/scene/file/scene_file.h"
#include "game/scene/lighting.h"
#include "game/scene/multiplayer_setup.h"
#include "game/scene/preparation.h"
#include "game/scene/scene_watcher.h"
#include "game/scene/scenes.h"
#include "game/scene/selection_groups.h"
#include "game/scene/sound/sound_database.h"
#include "game/scene/water_types.h"

s_ED_SceneState ED_scene_state;
double GAM_SceneClock;

constexpr size_t LONGEST_NAME = 256;  // from the game's root, as saved games hold it

// Goes by the last three characters; null and shorter paths are unknown.
int ED_SCN_GetFormat(const char* path) {
  const size_t length = path ? strlen(path) : 0;
  if (length < 3) return SCENE_UNKNOWN;
  const char* end = path + length - 3;
  return COM_TXT_strings_same(end, "scn") ? SCENE_SCN : COM_TXT_strings_same(end, "sco") ? SCENE_SCO : SCENE_UNKNOWN;
}

static std::string FromRoot(const char* path) {
  std::string name = path;
  COM_TXT_ReleativeToDir(name.data(), FS_GetCurrent());
  // The call above shortens the text in place, but the string keeps its old length. Copying from
  // c_str() cuts it at the new terminator.
  return name.c_str();
}

void ED_SCN_SetLevelDirFromFile(const char* path) {
  std::string folder = FromRoot(path);
  // Cut in place as well, so the folder is handed on through c_str() from here.
  COM_TXT_CutFilename(folder.data());
  GAM_SetLevelDir(folder.c_str());
  if (I3D_driver) I3D_driver->SetLevelFolder(folder.c_str());
  LG(LOG_INFO, "New level directory set: %s", folder.c_str());
}

bool GAM_I3D_SuspendScene() { return I3D_driver->ShowScene(false); }

static void Silence() {
  COM_SndExt_PlayerFade_ZeroAll();
  COM_SndExt_StopPlayers();
}

static void KeepCamera(const s_SCO_Header& header) {
  // One value that is NaN or infinite refuses the whole view; the camera is then left where it is
  // and nothing waits to be applied.
  if (!IsFinite(header.camera) || !IsFinite(header.yaw) || !IsFinite(header.pitch)) return;
  ED_scene_state.camera = header.camera;
  ED_scene_state.yaw = header.yaw;
  ED_scene_state.pitch = header.pitch;
  ED_scene_state.camera_waits = true;
}

// ---- the older form ----

constexpr u32 SCN_VERSION = 2;

static void SkipHistory(s_ByteReader& in) {
  // Each record begins with its size. Files of our own have none: the version of the lighting stands there at once.
  constexpr u32 SMALLEST = 8;
  while (in.Left() >= SMALLEST) {
    // A copy of the reader looks ahead, so the real one still stands at the start of the record.
    // The size counts its own 8 bytes: with size 20 and type 5 the reader moves on by 20.
    s_ByteReader look = in;
    const u32 size = look.U32(), type = look.U32();
    // Less than 8 is no record but the data behind the history, and nothing of it is consumed. It
    // also keeps a size of 0 from looping forever.
    if (size < SMALLEST) return;
    in.Skip(size);
    // The closing record has type 0 and is skipped too.
    if (type == 0) return;
  }
}

static void ReadLighting(s_ByteReader& in) {
  // The loader works on plain memory and returns how many bytes it took; the reader has to be
  // moved by that much or the next block would be read from the wrong place.
  in.Skip(ED_SCS_Load(nullptr, in.data + in.position, static_cast<u32>(in.Left()), nullptr));
}

static bool ReadScn(const char* path) {
  std::vector<u8> bytes;
  if (!FS_ReadAll(path, &bytes) || bytes.size() < SCO_HEADER_SIZE) return false;
  const s_SCO_Header header = SCO_ReadHeader(bytes);
  // Another version gets a message and is loaded all the same.
  if (header.version != SCN_VERSION) COM_message("Old version of SCN format but trying to load...");
  KeepCamera(header);
  ED_scene_state.saved = header.saved;
  s_ByteReader in(bytes);
  in.position = SCO_HEADER_SIZE;
  SkipHistory(in);
  // The blocks follow each other without a directory, so their order here is that of the file. One
  // that ends early is still a scene: what is missing stays as ED_SCN_Begin left it.
  if (in.Left()) ReadLighting(in);
  if (in.Left()) ED_SCN2_Load_LevelBlock(in);
  if (in.Left()) ED_SAREA_Load(in);
  return true;
}

static bool OpenScn(const char* path, bool to_play) {
  // The old scene is given up before the file is read, so a failure leaves an empty one.
  ED_SCN_Begin();
  COM_SHM_Release();
  // ED_SCN_Begin has cleared the name of the loaded file, so it is set here and not earlier.
  GAM_Set_LoadedFilename(path);
  COM_INFW_Create();
  COM_INFW_SetText("Loading scene");
  const bool read = ReadScn(path);
  if (read) {
    COM_INFW_SetText("Executing History");
    GAM_PREP_ClearMarks(ED_ent_list.root_nod);
    ED_ent_list.LoadAllLM(to_play);
    COM_SHM_Load(FMT_Text("%s\\ldt", GAM_GetLevelSubDir()).c_str());
  }
  COM_INFW_Release();
  ED_scene_watcher->OnOpened();
  return read;
}

// ---- opening ----

// What a scene has besides its entities is as in a new one.
static void ForgetSettings() {
  // Leaves ED_scene_state.copy alone: Open has already set it when OpenSco comes here.
  ED_SCN_ResetSceneState();
  ED_scene_state.detail_level = 0;
  // Taken from a fresh state, so that the default is written down in one place.
  ED_scene_state.bitmap_scale = s_ED_SceneState().bitmap_scale;
  ED_scene_state.description.clear();
  ED_sel_groups.Clear();
  ED_MP_FreeGameTypes();
  ED_respawn_groups.clear();
  ED_water_types.clear();
  CAM_lines.clear();
}

// Who goes on must know what he would save.
static void TellLoss(const char* path, const std::string& what) {
  const std::string backup = ED_SCN_FindBackup(path);
  const std::string text =
      FMT_Text("%s is damaged: %s.\n%s", path, what,
               backup.empty() ? "There is no backup of it." : "The state before it is in " + backup);
  LG(LOG_ERROR, "%s", text);
  MessageBox(I3D_driver ? I3D_driver->MainWindow() : nullptr, text.c_str(), "Editor", MB_OK | MB_ICONERROR);
}

// Tells the user when the file is no scene.
static bool ReadSceneFile(const char* path, std::vector<u8>* bytes, s_SCO_Header* header) {
  if (!FS_ReadAll(path, bytes)) return false;
  *header = SCO_ReadHeader(*bytes);
  // The upper three bytes must be those of the base, the low byte is free: base + 5 passes, and
  // OpenSco takes it as version 5. The name may have 255 characters at most.
  if (bytes->size() >= SCO_HEADER_SIZE && (header->version & 0xFFFFFF00) == SCO_VERSION_BASE &&
      FromRoot(path).size() < LONGEST_NAME)
    return true;
  COM_message("%s is no scene file that can be opened", path);
  return false;
}

static bool OpenSco(const char* path, const std::vector<u8>& bytes, const s_SCO_Header&, bool to_play);

// `scene`: the file to which the scene belongs from now on; empty: none.
static bool Open(const char* path, bool to_play, const std::string& scene) {
  const int format = ED_SCN_GetFormat(path);
  if (format == SCENE_UNKNOWN) {
    COM_message("ED_SCN_Open: Unknown filename extension: %s", path);
    return false;
  }
  if (!BF_FileExist(path)) {
    COM_message("Cannot open scene '%s': there is no such file", path);
    return false;
  }
  // The open scene must not take the name of a file that is then refused.
  std::vector<u8> bytes;
  s_SCO_Header header;
  // Bytes and header stay unused for the older form, which OpenScn reads by itself.
  if (format == SCENE_SCO && !ReadSceneFile(path, &bytes, &header)) return false;
  GAM_I3D_SuspendScene();
  // Compared as text: the path is kept as a copy when the scene belongs to another file or to
  // none.
  ED_scene_state.copy = scene == path ? "" : path;
  if (!scene.empty()) GAM_LF_Add(scene.c_str());
  // Folder and name follow the scene and not the copy, so a backup is opened with the sounds of
  // its level. OpenSco needs the folder set by now.
  ED_SCN_SetLevelDirFromFile(scene.c_str());
  GAM_Set_LoadedFilename(scene.c_str());
  COM_EXCP_SetTxtProc(CRUMB_LEVEL, path);
  Silence();
  SNDS_Music_StopAll();
  return format == SCENE_SCO ? OpenSco(path, bytes, header, to_play) : OpenScn(path, to_play);
}

// Whoever opens a backup wants that state back: it takes the place of its scene, with all that belongs to it, as a
// change that is not saved yet.
bool ED_SCN_Open(const char* path) {
  // An ordinary file is its own scene, and then nothing more is to be done after opening.
  const std::string scene = ED_SCN_SceneOfCopy(path);
  if (!Open(path, false, scene)) return false;
  if (scene == path) return true;
  COM_message("This is %s. Saving it replaces %s", path, scene);
  std::vector<u8> replaced;
  FS_ReadAll(scene.c_str(), &replaced);
  // Opening has set this from the backup. It must be the value of the file that saving will
  // replace.
  ED_scene_state.saved = SCO_ReadHeader(replaced).saved;
  return true;
}
// The path is its own scene here, even if it names a backup, and OpenSco shows no box about losses
// when playing.
bool ED_SCN_OpenLevel(const char* path) { return Open(path, true, path); }
// The scene may be empty but not null, as it becomes a std::string.
bool ED_SCN_OpenAs(const char* copy, const char* scene) { return Open(copy, false, scene); }

// Does not touch the settings; ED_SCN_Begin and OpenSco call ForgetSettings before it.
void ED_SCN_Empty() {
  ED_ent_list.Init();
  // The scene must not be saved over the file, nor be taken for its level by a saved game.
  GAM_SetLevelDir("");
  GAM_Set_LoadedFilename("");
}

static void RemoveNiGMarks() {
  if (ED_ent_list.root_nod) GAM_PREP_ClearMarks(ED_ent_list.root_nod);
}

// Everything behind the entity table. False = the file is damaged.
static bool ReadScene(s_ByteReader& in, u32 version, bool to_play) {
  ED_scene_state.background_fog_set = false;
  s_NOD* root = ED_SCN2_Load_Nod(in, version);
  if (!root || in.failed) {
    // A load that was called off ends here too, but that is no damage and needs no message.
    if (!COM_IsCalledOff()) COM_message("Scene file is damaged: nodes");
    // What was made hangs in the tree; the list releases it with its entities.
    if (root) ED_ent_list.root_nod = root;
    return false;
  }
  ED_ent_list.root_nod = root;
  // Each block begins where the one before it ended, so these calls can't change places.
  ReadLighting(in);
  ED_SCN2_Load_LevelBlock(in);
  ED_SCN2_Load_ShowSwitches(in, version);
  if (version >= 3)
    ED_SCN2_Load_SelGroups(in);
  else
    ED_sel_groups.Clear();
  // The game types stand before the sound areas or behind them.
  bool has_types = ED_SCN2_Load_MpGameTypes(in);
  // Files before version 5 have no sound areas, and reading just goes on. If the areas are there
  // but their loader returns false, nothing behind them is read.
  const bool goes_on = version < 5 || ED_SAREA_Load(in);
  if (in.failed) {
    COM_message("Scene file is damaged: settings");
    return false;
  }
  // Must come before LoadAllLM, which then meets the remaining entities alone.
  ED_SCN2_DeleteFailedEntities();
  ED_ent_list.LoadAllLM(to_play);
  COM_SHM_Load(FMT_Text("%s\\ldt", GAM_GetLevelSubDir()).c_str());
  // Moving to the end leaves nothing for the blocks below.
  if (!goes_on) in.position = in.size;
  // The second try. In a version 5 file with the types behind the areas, the first call returns
  // false and this one finds them.
  if (!has_types && in.Left()) has_types = ED_SCN2_Load_MpGameTypes(in);
  ED_SCN2_Load_RespawnGroups(in);
  ED_SCN2_Load_Water(in);
  ED_SCN2_Load_CameraPaths(in);
  // By now much of the scene is loaded; OpenSco throws all of it away on false.
  if (in.failed) {
    COM_message("Scene file is damaged: game types, respawn groups or water");
    return false;
  }
  return true;
}

static bool HasBackground() {
  // Entry 0 is passed over, here as in LightWorld, and an entry may have no node.
  for (u32 i = 1; i < ED_ent_list.ent.size(); i++)
    if (const s_NOD* nod = ED_ent_list.GetNod(i); nod && nod->kind == NK_BACKGROUND) return true;
  return false;
}

static void ReadDescription(const char* path) {
  auto info = std::make_unique<s_GAM_SCO_OPEN_info>();
  ED_scene_state.description = GAM_SCO_OPEN_ReadInfo(path, info.get()) ? TXT_AsUtf8(info->description) : "";
  // The bitmap belongs to the caller; without this a GDI handle would be lost with every scene
  // opened.
  if (info->thumbnail) DeleteObject(info->thumbnail);
}

static void LightWorld() {
  for (u32 i = 1; i < ED_ent_list.ent.size(); i++) {
    s_NOD* nod = ED_ent_list.GetNod(i);
    if (!nod || nod->kind != NK_SECTOR || nod->parent != ED_ent_list.root_nod) continue;
    // Looks at the first sector right below the root and at no other. Data the world sector
    // already has is kept. This must precede ED_SCN_ApplySectorLightFog, which does nothing while
    // there is none.
    if (!SPO_GetSectorUserData(ED_GetWorldSector())) BES_NOD_SetWorldSectorDefaultUserData(nod);
    break;
  }
  ED_SCN_ApplySectorLightFog();
  COM_SPO_LinkLights(ED_ent_list.root_nod);
}

static void LoadLevelSounds() {
  const std::string folder = FMT_Text("%s\\snd", GAM_GetLevelSubDir());
  s_ED_SndDb sounds;
  const std::string file = folder + "\\snd.dat";
  // A level without sounds of its own is normal and gets no message; a damaged file is logged, and
  // the level is opened nevertheless.
  if (!FS_FileExists(file.c_str())) return;
  if (!ED_SND_LoadDb(file.c_str(), &sounds))
    return LOG_BadFile(file.c_str(), "damaged, the level goes without its own sounds");
  if (!ED_SCN_ImportSoundDatabase(sounds, folder.c_str(), ED_SND_LEVEL_SLOT)) COM_message("");
}

// Skips what Open does around the reading: level folder and file name are not set from the path.
bool ED_SCN2_Open(const char* path) {
  std::vector<u8> bytes;
  s_SCO_Header header;
  return ReadSceneFile(path, &bytes, &header) && OpenSco(path, bytes, header, false);
}

static bool OpenSco(const char* path, const std::vector<u8>& bytes, const s_SCO_Header& header, bool to_play) {
  s_ByteReader in(bytes);
  COM_EXCP_SetTxtProc(CRUMB_LEVEL, path);
  GAM_time.countdown = GAM_START_COUNTDOWN;
  COM_INFW_Create();
  COM_SHM_Release();
  // No way back from here: the old scene goes before the new one is read, and a failure ends in
  // the empty scene.
  ED_ent_list.Release();
  GM_FreeRetired();  // what comes now needs the room of what was there
  PTC_Release(false);
  COM_WpsClear();
  ForgetSettings();
  KeepCamera(header);
  ED_scene_state.saved = header.saved;
  ED_scene_state.incomplete = false;
  // Must be zero before the entities are read, as the count decides below whether the user is
  // told.
  ED_scene_state.lost = 0;

  // The other bytes were compared in ReadSceneFile.
  const u32 version = header.version & 0xFF;
  in.position = SCO_HEADER_SIZE;
  bool result = ED_SCN2_Load_Entities(in, version, header.flags);
  if (result) result = ReadScene(in, version, to_play);
  // A scene can open and still have lost something: with 3 lost, the text says that 3 of its
  // things can't be read. Playing or calling off shows no box.
  if (!to_play && !COM_IsCalledOff() && (!result || ED_scene_state.lost))
    TellLoss(path, result ? FMT_Text("%u of its things can't be read", ED_scene_state.lost) : "it can't be opened");
  if (!result) {
    // Settings may have been half read, so they are reset a second time.
    ForgetSettings();
    ED_SCN_Empty();
  }

  // From here on a failed load goes the same way as a good one, since the empty scene needs its
  // background and light too.
  COM_INFW_Release();
  RemoveNiGMarks();
  if (!HasBackground()) ED_SCN_CreateBackground();
  ReadDescription(path);
  LightWorld();
  GAM_ED_UpdatePresetsOfSndSecScene();
  LoadLevelSounds();
  ED_scene_watcher->OnOpened();
  return result;
}

// ---- lighting and sounds ----

s_GAM_SectorUserData* ED_SCN_ApplySectorLightFog() {
  s_GAM_SectorUserData* user = SPO_GetSectorUserData(ED_GetWorldSector());
  // Without data the lighting stays as it was, and null tells the caller so.
  if (!user) return nullptr;
  ED_scene_light.light = {user->colour1, user->dir, user->colour2};
  ED_scene_light.fog.on = user->fog_on;
  // The top byte becomes 0xFF whatever the conversion gives.
  ED_scene_light.fog.colour = 0xFF000000 | ED_SwapRedBlue(ED_ColourToBGR(user->fog_colour));
  ED_scene_light.fog.start = user->fog_start;
  ED_scene_light.fog.end = user->fog_end;
  ED_SCS_Apply();
  return user;
}

bool ED_SCN_ImportSoundDatabase(const s_ED_SndDb& db, const char* folder, u32 id) {
  // Indexed by the reaction stored in the database: 3 gives 0x20, and a looped sound has
  // SNDS_LOOPED added. Numbers from 10 on give 0 instead of reading past the table.
  static constexpr u32 REACTIONS[] = {0, 0x10, 0x08, 0x20, 0x80, 0x40, 0x100, 0x200, 0, 0x04};
  std::vector<s_SNDS_ImportSingle> singles;
  for (const s_ED_SndSingle& sound : db.singles) {
    const u32 reaction = sound.reaction < std::size(REACTIONS) ? REACTIONS[sound.reaction] : 0;
    // File names here and member lists below are borrowed from db, which must stay unchanged until
    // the import has returned.
    singles.push_back({sound.id, reaction | (sound.loop ? SNDS_LOOPED : 0u), sound.setting1, sound.frequency,
                       sound.setting2, sound.file.c_str(), 2, 2, 10, 1.0f});
  }
  std::vector<s_SNDS_ImportMulti> multis;
  for (const s_ED_SndMulti& sound : db.multis)
    multis.push_back({sound.id, static_cast<u32>(sound.members.size()), sound.members.data(), 1});
  return SNDS_ImportSoundDatabase(singles.data(), static_cast<u32>(singles.size()), multis.data(),
                                  static_cast<u32>(multis.size()), folder, id);
}

// ---- the empty scene ----

void ED_SCN_ResetSceneState() {
  ED_show_switches.now.fill(1);
  GAM_UseSubLevel("");
  ED_SCS_ResetDefaults(&ED_scene_light);
  c_Vector3 sun(1, 1, -1);
  // Brings the direction to length 1, about (0.577, 0.577, -0.577).
  sun.Normalize();
  ED_scene_light.light = {{0.3f, 0.3f, 0.3f}, sun, {0.6f, 0.6f, 0.6f}};
  ED_scene_light.fog.start = 1000;
  ED_scene_light.fog.end = 2000;
  ED_scene_light.aux1 = 1000;
  ED_scene_light.aux2 = 2000;
  ED_scene_light.aux_colour = 0xFFFFFFFF;
  // The values set above override those of ED_SCS_ResetDefaults, so they are applied after the
  // last of them.
  ED_SCS_Apply();
  COM_REN_SetBackgroudFogColor(0);
}

void ED_SCN_Begin() {
  // ForgetSettings does not clear this.
  ED_scene_state.copy.clear();
  COM_INFW_Create();
  COM_INFW_SetText("Releasing scene");
  ForgetSettings();
  ED_SCN_Empty();
  PTC_Release(false);
  if (I3D_driver) I3D_driver->SetCaption(GAM_GetAppWindowName());
  // After ED_SCN_Empty, which sets up the list anew.
  ED_SCN_CreateBackground();
  COM_INFW_Release();
  // The world sector's own light, if it has any, replaces the one ForgetSettings has just applied.
  if (const s_GAM_SectorUserData* user = SPO_GetSectorUserData(ED_GetWorldSector())) {
    const s_lig_scene_lighting light{user->colour1, user->dir, user->colour2};
    COM_REN_SetSceneLighting(&light);
  }
  ED_scene_watcher->OnOpened();
}
