// Saving scenes, with the generations before them as backups.
#include <cerrno>
#include <cmath>
#include <cstring>
#include <regex>
#include <utility>

#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/core/text_helpers.h"
#include "engine/desktop/choosers.h"
#include "engine/desktop/system.h"
#include "engine/files/archive.h"
#include "engine/files/folders.h"
#include "engine/files/paths.h"
#include "engine/files/registry.h"
#include "engine/files/safe_file.h"
#include "engine/render/i3d_driver.h"
#include "engine/scene/node.h"
#include "game/core/frame_time.h"
#include "game/core/level_folder.h"
#include "game/scene/entity_list.h"
#include "game/scene/file/scene_file.h"
#include "game/scene/level_bitmap.h"
#include "game/scene/lighting.h"
#include "game/scene/multiplayer_setup.h"
#include "game/scene/scene_watcher.h"
#include "game/scene/scenes.h"

constexpr int BACKUPS = 3;
constexpr u32 SCN_VERSION = 2;

// ---- header ----

// Turning the editor's angles into a direction and back loses the last bits: a view that nobody moved stays the same.
static float Keep(float opened, float now) { return std::fabs(opened - now) < 1e-5f ? opened : now; }

static s_SCO_Header MakeHeader() {
  s_SCO_Header header;
  GetSystemTime(&header.saved);
  if (!I3D_driver) return header;
  I3D_CameraProp camera;
  I3D_driver->GetCamera(&camera);
  if (GAM_level_bitmap.shown) camera = GAM_level_bitmap.view;  // else the scene would open far above the ground
  const c_Vector3 d = camera.dir;
  header.camera = camera.pos;
  header.yaw = Keep(ED_scene_state.yaw, -std::atan2(d.x, d.y));
  header.pitch = Keep(ED_scene_state.pitch, -std::atan2(d.z, std::sqrt(d.x * d.x + d.y * d.y)));
  return header;
}

static void WriteHeader(const s_SCO_Header& header, FILE* file) {
  s_ByteWriter out;
  Layout(out, header);
  out.bytes.resize(SCO_HEADER_SIZE);
  SCO_Write(out, file);
}

// ---- the file ----

// Whoever has worked for an hour must not take this for the small line that tells success.
static bool TellFailure(const char* path) {
  const std::string why = errno ? FMT_Text(": %s", strerror(errno)) : "";
  LG(LOG_ERROR, "Cannot save scene %s%s", path, why);
  MessageBox(I3D_driver ? I3D_driver->MainWindow() : nullptr,
             FMT_Text("Cannot save scene %s%s\nIt stays open as it is.", path, why).c_str(), "Editor",
             MB_OK | MB_ICONERROR);
  return false;
}

static FILE* Create(const char* path) {
  FS_SetWritable(path);
  COM_CreateDirForFile(path);
  errno = 0;
  return fopen_safe(path, "wb");
}

static bool WriteSco(const char* path, bool old_groups, s_SCO_Header header) {
  u32 option = 0;
  COM_REG_GetDword("KSE_ED_PROP_SAVELOAD_OPT", &option, 0);
  header.flags = SCO_PATHS_ROOTED | (option ? u32{SCO_SAVELOAD_OPTION} : 0);
  FILE* file = Create(path);
  if (!file) return TellFailure(path);
  const bool in_game = GAM_IsGameMode();
  if (in_game) ED_MPHELPERS_RemoveGameObjects();
  WriteHeader(header, file);
  ED_scene_watcher->OnSaving();
  ED_SCN2_Save_Entities(file);
  ED_SCN2_Save_Nod(ED_ent_list.root_nod, file);
  s_ByteWriter end;
  end.U32(CH_END);
  SCO_Write(end, file);
  ED_SCS_Write(file);
  ED_SCN2_Save_LevelBlock(file);
  ED_SCN2_Save_ShowSwitches(file);
  ED_SCN2_Save_SelGroups(file, old_groups);
  ED_SCN2_Save_SoundAreas(file);
  ED_SCN2_Save_MpGameTypes(ED_mp_game_types.get(), file);
  ED_SCN2_Save_RespawnGroups(file);
  ED_SCN2_Save_Water(file);
  ED_SCN2_Save_CameraPaths(file);
  ED_SCN2_Save_Info(path, file);
  if (in_game) ED_MPHELPERS_ToGame();
  return fclose_safe(file) || TellFailure(path);
}

bool ED_SCN2_Save(const char* path, bool old_groups) {
  const s_SCO_Header header = MakeHeader();
  if (!WriteSco(path, old_groups, header)) return false;
  ED_scene_state.saved = header.saved;
  ED_scene_watcher->OnSaved(path);
  return true;
}

// It tells which state of its scene it goes on from: whoever opens it learns of a later one when he saves.
bool ED_SCN_SaveCopy(const char* path) {
  s_SCO_Header header = MakeHeader();
  header.saved = ED_scene_state.saved;
  return WriteSco(path, false, header);
}

// Light and settings alone: whoever keeps a scene under this name must not think that its objects are in it.
static bool SaveScn(const char* path) {
  s_SCO_Header header = MakeHeader();
  header.version = SCN_VERSION;
  FILE* file = Create(path);
  if (!file) return TellFailure(path);
  WriteHeader(header, file);
  ED_SCS_Write(file);
  ED_SCN2_Save_LevelBlock(file);
  if (!fclose_safe(file)) return TellFailure(path);
  ED_scene_state.saved = header.saved;
  return true;
}

// ---- backups ----

static std::string BackupPath(const std::string& sub_level, int number, const char* extension) {
  return FMT_Text("%s\\backup\\%s\\ks2_save_backup%d.%s", GAM_level_dir, sub_level, number, extension);
}

// Scenes that share a folder of data have their backups in one, too. Copies of an earlier version know only when their
// scene was first saved. Empty: that scene is gone; `by_name` when nothing speaks against it.
static std::string FindOriginal(const char* backup, const std::string& by_name) {
  if (const std::string named = ED_SCN2_ReadSceneOfCopy(backup); !named.empty())
    return by_name.substr(0, by_name.rfind('\\') + 1) + named;
  const u64 created = ED_SCN2_ReadCreation(backup), others = ED_SCN2_ReadCreation(by_name.c_str());
  if (!created || created == others) return by_name;
  s_BF_FindFile find;
  const std::string mask = by_name.substr(0, by_name.rfind('\\') + 1) + "*.sco";
  for (const char* path = BF_FindFirstFile(mask.c_str(), false, &find); path; path = BF_FindNextFile(&find))
    if (ED_SCN2_ReadCreation(path) == created) return path;
  return others ? "" : by_name;
}

std::string ED_SCN_FindBackup(const char* path) {
  const std::string file = path, name = file.substr(file.rfind('\\') + 1);
  for (int k = 1; k <= BACKUPS; k++)
    for (const std::string& sub_level : {GAM_sub_level, name.substr(0, name.rfind('.'))})
      if (const std::string backup = BackupPath(sub_level, k, "sco");
          FS_FileExists(backup.c_str()) && COM_TXT_strings_same(FindOriginal(backup.c_str(), path).c_str(), path))
        return backup;
  return "";
}

std::string ED_SCN_SceneOfCopy(const char* path) {
  static const std::regex backup(R"(\\backup\\([^\\]+)\\ks2_save_backup\d)", std::regex::icase);
  static const std::regex unsaved(R"(_unsaved\d*(?=\.))", std::regex::icase);
  const std::string of_backup = std::regex_replace(std::string(path), backup, "\\$1");
  const std::string scene =
      of_backup == path ? std::regex_replace(of_backup, unsaved, "") : FindOriginal(path, of_backup);
  return BF_FileExist(scene.c_str()) ? scene : path;
}

static bool WriteFile(const std::string& path, const std::vector<u8>& bytes) {
  return fwriteall_safe(path.c_str(), bytes.data(), bytes.size());
}

static bool ShiftBackups(std::vector<u8> old_scene, const char* path) {
  const char* const extension = path + strlen(path) - 3;
  COM_CreateDirectory(FMT_Text("%s\\backup\\%s", GAM_level_dir, GAM_sub_level).c_str());
  bool written = true;
  std::vector<u8> bytes;
  for (int k = BACKUPS - 1; k > 0; k--)
    if (FS_ReadAll(BackupPath(GAM_sub_level, k, extension).c_str(), &bytes))
      written &= WriteFile(BackupPath(GAM_sub_level, k + 1, extension), bytes);
  ED_SCN2_NameCopy(strrchr(path, '\\') ? strrchr(path, '\\') + 1 : path, &old_scene);
  written &= WriteFile(BackupPath(GAM_sub_level, 1, extension), old_scene);
  if (!written) COM_message("Save backuping failed");
  return written;
}

// Another program may have saved it since.
static bool IsLatestState(const std::vector<u8>& scene) { return SCO_ReadHeader(scene).saved == ED_scene_state.saved; }

// Two windows may have the same scene open, and the third save from now on takes the last copy of the other's work.
static void TellReplaced(const char* path) {
  const std::string backup = BackupPath(GAM_sub_level, 1, path + strlen(path) - 3);
  MessageBox(
      I3D_driver ? I3D_driver->MainWindow() : nullptr,
      FMT_Text("%s had been saved elsewhere since it was opened here.\nThat state is replaced now, and kept as %s.",
               path, backup)
          .c_str(),
      "Editor", MB_OK);
}

bool ED_SCN_Save(const char* path, bool old_groups) {
  if (ED_scene_state.low_detail) {
    COM_message("Cannot save scene in LowDetail mode");
    return false;
  }
  const int format = ED_SCN_GetFormat(path);
  if (format == SCENE_UNKNOWN) {
    COM_message("ED_SCN_Save: Unknown filename extension: %s", path);
    return false;
  }
  std::vector<u8> old_scene;
  const bool is_there = FS_ReadAll(path, &old_scene), is_unknown = is_there && !IsLatestState(old_scene);
  const bool needs_backup = is_there && (ED_scene_watcher->HasChanged() || is_unknown);
  // Who saves under another name knows that he replaces something.
  const bool surprises = is_unknown && COM_TXT_strings_same(path, GAM_loaded_file.c_str());
  const std::string folder = GAM_level_dir;
  ED_SCN_SetLevelDirFromFile(path);
  if (!(format == SCENE_SCO ? ED_SCN2_Save(path, old_groups) : SaveScn(path))) {
    GAM_SetLevelDir(folder.c_str());
    if (I3D_driver) I3D_driver->SetLevelFolder(folder.c_str());
    return false;
  }
  GAM_LF_Add(path);
  const bool is_kept = needs_backup && ShiftBackups(std::move(old_scene), path);
  OSI_Set(format == SCENE_SCO ? "Scene saved ..."
                              : "Scene saved without its entities: this form has no place for them");
  if (surprises && is_kept) TellReplaced(path);
  return true;
}
