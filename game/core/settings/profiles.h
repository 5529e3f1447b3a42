// Players' profiles: a folder each, with settings, saved games and a name.
#pragma once

#include <list>
#include <string>

#include "game/core/system/time.h"

constexpr u32 PROFILE_NAME_LENGTH = 24;
constexpr const char* PROFILE_HIDDEN = "hidden";  // also its folder, which no other profile gets

struct s_OPT_Profile {
  std::string name, folder;
  s_W_Time created;
};

struct s_OPT_ProfileList {
  std::list<s_OPT_Profile> profiles;  // stay where they are

  void Load();
  bool CanCreate(const char* name) const;   // a usable name that no profile has
  s_OPT_Profile* Create(const char* name);  // null: refused, or it cannot be written
  // The new profile takes along all that was played without one, which begins anew when somebody does so again.
  s_OPT_Profile* CreateFromHidden(const char* name);
  static bool IsHiddenUsed();           // saves, an account, a server's set-up, a chosen name or look lie there
  bool Delete(s_OPT_Profile* profile);  // with its folder
  s_OPT_Profile* FindByName(const char* name);
  s_OPT_Profile* FindByFolder(const std::string& folder);
  static std::string GetFolderPath(const s_OPT_Profile& profile);
};

class c_OPT_CurrentProfile {
 public:
  void Init();
  bool Delete(s_OPT_Profile* profile);  // of the current one: "hidden" takes its place
  bool Select(const s_OPT_Profile& profile);
  bool LoadCurrentName();
  bool SaveCurrentName() const;
  s_OPT_Profile* GetHidden();  // the one without a player, made when it is missing

  std::string name;
  std::string folder;  // "profiles\NAME", without a backslash at its end
  s_OPT_ProfileList list;
};

std::string GAM_PROFILES_FolderName(const char* name);
bool GAM_PROFILES_SwitchTo(const s_OPT_Profile& profile);
bool GAM_PROFILES_WriteProfileIni(const s_OPT_Profile& profile);
bool GAM_PROFILES_DeleteFolder(const char* folder);

// The current profile, for the whole run.
void GAM_PROFILES_Init();
void GAM_PROFILES_Exit();
c_OPT_CurrentProfile* GAM_PROFILES_CurrentProfile();  // null before the first and after the last of them
void GAM_Manager_InitProfileFolder();                 // the manager and the settings follow the current profile
