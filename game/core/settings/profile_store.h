// The menus' store: small named files of a profile, kept in memory and in its cfg\menu.cbf.
#pragma once
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>

#include "game/core/system/config_tree.h"

using s_GMENU_SaveFile = std::string;  // its bytes; a zero follows them

class c_GMENU_FileSystem {
 public:
  // Writes the old store when it changed and loads the profile's. False: the old one could not be written.
  bool SetDirectory(const char* profile_folder);
  const std::string& GetDirectory() const { return folder; }
  // Writes what was changed here; all else stays as the file has it, which another program may have written.
  bool Flush();  // false: not written; the player was told

  void Write(const char* dir, const char* name, std::string bytes);
  std::optional<s_GMENU_SaveFile> Read(const char* dir, const char* name) const;
  bool HasTexts(const char* dir) const;  // in it or below it, other than empty ones

 private:
  std::string GetPath() const { return folder + "\\cfg\\menu.cbf"; }

  std::string folder;
  std::map<std::string, std::string> files;  // "save\DIR\NAME"
  std::set<std::string> changed;             // of those, since the last writing
};

c_GMENU_FileSystem* GMENU_GetFileSystem();  // of the current profile; never null
void GMENU_ReleaseFileSystem();             // writes and forgets it

bool GMENU_SaveDir_Write(const char* dir, const char* name, const void* data, u32 length);
bool GMENU_SaveDir_WriteText(const char* dir, const char* name, const std::string& text);
bool GMENU_SaveDir_WriteInt(const char* dir, const char* name, i32 value);
std::optional<s_GMENU_SaveFile> GMENU_SaveDir_Open(const char* dir, const char* name);
std::string GMENU_SaveDir_ReadText(const char* dir, const char* name);        // "" when missing
std::optional<i32> GMENU_SaveDir_ReadInt(const char* dir, const char* name);  // of a file of exactly 4 bytes

// Files that hold 32-bit words.
std::vector<u32> GMENU_SaveDir_ReadWords(const char* dir, const char* name);
void GMENU_SaveDir_WriteWords(const char* dir, const char* name, const std::vector<u32>& words);

// Order of the weapon categories in the player's list. count: room in, number out; false = never stored.
bool GAM_OPT_GetInventorySettings(u32* categories, u32* count);
void GAM_OPT_StoreInventorySettings(const std::vector<u32>& categories);

// Base of those who keep values in one directory of the store.
class c_GMENU_OPT_FileAccess {
 public:
  explicit c_GMENU_OPT_FileAccess(std::string store_directory) : directory(std::move(store_directory)) {}

 protected:
  std::string directory;
};

std::unique_ptr<s_W_CfgTree> GMENU_ReadConfigFile(const char* path);  // null: it cannot be read
