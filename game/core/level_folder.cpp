/*
 * Keeps the names of the current level, its sub-level and the scene opened last as three global
 * strings, and builds from them the paths and names that other code asks for. Beside them stands a
 * list of recently opened scenes, kept in memory and in a small file of fixed size. The list is
 * read from that file again before each change and written back after it, so the file's content
 * counts, not what memory held before.
 */
#include "game/core/level_folder.h"

#include <algorithm>
#include <cstring>

#include "base/codepage.h"
#include "engine/core/text_helpers.h"
#include "engine/files/folders.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "engine/render/i3d_driver.h"
#include "game/core/system/strings.h"

std::string GAM_level_dir, GAM_sub_level, GAM_loaded_file;

namespace {

constexpr const char* LAST_FILES = "cfg\\files.cfg";
// Each entry is a path filled up with zeros, so the longest that fits has 249 characters and the
// whole file has 9 x 250 = 2250 bytes.
constexpr size_t ENTRY_SIZE = 250;

std::array<std::string, GAM_LAST_FILES> last_files;

// A file that can't be read or has another size leaves the list empty.
void ReadLastFiles() {
  std::vector<u8> bytes;
  last_files.fill("");
  if (!FS_ReadAll(LAST_FILES, &bytes) || bytes.size() != GAM_LAST_FILES * ENTRY_SIZE) return;
  for (size_t i = 0; i < last_files.size(); i++) {
    const char* const entry = reinterpret_cast<const char*>(bytes.data()) + i * ENTRY_SIZE;
    // The bound ends an entry at 249 characters even if no zero stands in it.
    last_files[i].assign(entry, strnlen(entry, ENTRY_SIZE - 1));
  }
}

void WriteLastFiles() {
  std::array<char, GAM_LAST_FILES * ENTRY_SIZE> bytes{};
  // The names are shorter than ENTRY_SIZE, by the bound in ReadLastFiles and the test in
  // GAM_LF_Add, so the zeroed array keeps a zero behind each.
  for (size_t i = 0; i < last_files.size(); i++)
    memcpy(bytes.data() + i * ENTRY_SIZE, last_files[i].data(), last_files[i].size());
  FS_SetWritable(LAST_FILES);
  COM_CreateDirForFile(LAST_FILES);
  FILE* const file = fopen_safe(LAST_FILES, "wb");
  if (!file) return;
  fwrite_safe(bytes.data(), bytes.size(), file);
  fclose_safe(file);
}

}  // namespace

void GAM_SetLevelDir(const char* text) { GAM_level_dir = text ? text : ""; }

void GAM_UseSubLevel(const std::string& name) {
  GAM_sub_level = name;
  if (I3D_driver) I3D_driver->SetSubLevel(name.c_str());
}

// Changes the string alone; GAM_UseSubLevel also tells the renderer.
void GAM_SetSubLevel(const char* text) { GAM_sub_level = text ? text : ""; }
void GAM_Set_LoadedFilename(const char* text) { GAM_loaded_file = std::string(text ? text : ""); }
void GAM_GetLevelDir(char* out) { strcpy(out, GAM_level_dir.c_str()); }
void GAM_GetSubLevel(char* out) { strcpy(out, GAM_sub_level.c_str()); }
void GAM_Get_LoadedFilename(char* out) { strcpy(out, GAM_loaded_file.c_str()); }

std::string GAM_SAV_GetCurrentLevel() {
  std::string name = GAM_loaded_file;
  COM_TXT_ReleativeToDir(name.data(), FS_GetCurrent());
  // The call above edits the characters in place and the string's length doesn't follow. Going
  // through c_str() builds the result only up to the new zero.
  return name.c_str();
}
std::string GAM_GetLevelPath() { return TXT_Lower(GAM_SAV_GetCurrentLevel()); }

// The pointer leads into a static string and holds until the next call. With "levels\NAME" and
// sub-level "A" it reads "levels\NAME\data\A".
const char* GAM_GetLevelSubDir() {
  static std::string folder;
  folder = GAM_level_dir + "\\data\\" + GAM_sub_level;
  return folder.c_str();
}
void GAM_GetLevelSubDir(char* out) { strcpy(out, GAM_GetLevelSubDir()); }

// Without a level or sub-level the answer is false and `out` stays untouched.
bool GAM_GetLevelNameForVobra(char* out) {
  if (GAM_level_dir.empty() || GAM_sub_level.empty()) return false;
  strcpy(out, (GAM_level_dir + "_" + GAM_sub_level).c_str());
  return true;
}

const std::array<std::string, GAM_LAST_FILES>& GAM_LF_Get() { return last_files; }

// Null, empty or too long paths add nothing, but the list is still read and written back. Lower
// case lets one file, spelled in two ways, count once.
void GAM_LF_Add(const char* path) {
  ReadLastFiles();
  std::string file = path ? path : "";
  W_STR_Lower(file.data());
  if (!file.empty() && file.size() < ENTRY_SIZE) {
    // A new path takes the last place and so pushes out the oldest entry. A known one at place 3
    // moves to the front, places 0 to 2 become 1 to 3, and the rest stay.
    const auto place = std::min(std::find(last_files.begin(), last_files.end(), file), last_files.end() - 1);
    std::rotate(last_files.begin(), place, place + 1);
    last_files[0] = file;
  }
  WriteLastFiles();
}
