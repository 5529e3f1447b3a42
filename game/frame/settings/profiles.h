// Players' profiles: a folder each, with settings, saved games and a name.
#pragma once

#include <list>
#include <string>

#include "game/frame/system/time.h"

class c_FS_BF;

constexpr u32 PROFILE_NAME_LENGTH = 24;

struct s_OPT_Profile {
  std::string name, folder;
  s_W_Time created;
};

struct s_OPT_ProfileList {
  std::list<s_OPT_Profile> profiles;  // stay where they are
  c_FS_BF* files = nullptr;

  void Load(c_FS_BF* file_system);
  void Release();
  s_OPT_Profile* Create(const char* name);  // null: refused, or it cannot be written
  int Delete(s_OPT_Profile* profile);       // with its folder
  s_OPT_Profile* FindByName(const char* name);
  static std::string GetFolderPath(const s_OPT_Profile& profile);
};

class c_OPT_CurrentProfile {
 public:
  void Init();
  void Release();
  int Select(const s_OPT_Profile& profile);
  int LoadCurrentName();
  int SaveCurrentName() const;

  std::string name;
  std::string folder;  // "profiles\NAME", without a backslash at its end
  s_OPT_ProfileList list;
  c_FS_BF* files = nullptr;
};

std::string GAM_PROFILES_FolderName(const char* name);
int GAM_PROFILES_CanCreate(const char* name);  // a usable name that no profile has
int GAM_PROFILES_SwitchTo(const s_OPT_Profile& profile);
int GAM_PROFILES_WriteProfileIni(const s_OPT_Profile& profile);
int GAM_PROFILES_DeleteFolder(const char* folder);
