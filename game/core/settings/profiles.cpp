/*
 * Manages the players' profiles, each a folder below "profiles" with a profile.ini that holds its
 * name and date. Init loads the list and picks the current profile from the name in a small file
 * of its own, falling back to the hidden profile. GAM_PROFILES_SwitchTo moves the menus' store and
 * the remembered name to another profile, and GAM_Manager_InitProfileFolder then passes the folder
 * to the game. What is listed comes from the folders found on disk, so new profiles join the list
 * after their file is written.
 */
#include "game/core/settings/profiles.h"

#include <algorithm>
#include <memory>
#include <vector>

#include "base/format.h"
#include "engine/core/messages.h"
#include "engine/core/text_helpers.h"
#include "engine/files/archive.h"
#include "engine/files/folders.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "engine/files/text_lines.h"
#include "game/core/game_flow.h"
#include "game/core/settings/profile_store.h"
#include "game/core/system/config_tree.h"
#include "game/core/system/strings.h"

namespace {

constexpr const char* GROUP = "PROFILE";
constexpr const char* CURRENT_NAME_FILE = "cfg\\current-profile.ini";

// Null before GAM_PROFILES_Init and after GAM_PROFILES_Exit, so users have to check it.
std::unique_ptr<c_OPT_CurrentProfile> current;

std::string IniPath(const s_OPT_Profile& profile) {
  return s_OPT_ProfileList::GetFolderPath(profile) + "\\profile.ini";
}

bool WriteWhole(const char* path, const std::string& text) {
  // Write protection and a missing folder are dealt with first, as either would make the opening
  // fail. The result of closing counts as the result of the whole writing.
  FS_SetWritable(path);
  COM_CreateDirForFile(path);
  FILE* const file = fopen_safe(path, "wb");
  if (!file) return false;
  fwrite_safe(text.data(), static_cast<u32>(text.size()), file);
  return fclose_safe(file);
}

// year-month-day; anything else leaves the date alone.
void ReadDate(const char* text, s_W_Time* date) {
  constexpr u32 PARTS = 3;
  // The pieces stand one after another, each closed by a zero, and an empty one ends the loop
  // below. The room suits the 127 characters that ReadProfile can pass.
  char parts[130] = {};
  if (W_STR_Split(parts, text, "-/ ") > PARTS) return;
  i32 words[PARTS] = {};
  const char* part = parts;
  for (i32& word : words) {
    if (!*part) break;
    if (W_STR_ToInt(&word, part)) word = 0;
    part += W_STR_Length(part) + 1;
  }
  *date = {static_cast<u32>(words[0]), static_cast<u32>(words[1]), static_cast<u32>(words[2])};
}

// A file without a name must not take the saved games beside it from the menus.
void ReadProfile(const std::string& path, s_OPT_Profile* out) {
  std::vector<u8> bytes;
  s_W_CfgTree ini;
  char text[128];
  u32 size = sizeof text;
  // The defaults come first: the folder's name and the present time hold unless the file says
  // better. The caller must have set folder.
  out->name = out->folder;
  W_GetLocalTime(&out->created);
  // The result isn't needed: without bytes there is no group to find, and the next check reports
  // it.
  FS_ReadAll(path.c_str(), &bytes);
  W_CFG_Parse(&ini, reinterpret_cast<const char*>(bytes.data()), static_cast<u32>(bytes.size()));
  // These W_CFG calls return nonzero on failure.
  if (W_CFG_FindGroup(&ini, GROUP) || W_CFG_GetString(&ini, "Name", text, &size, 0))
    return LOG_BadFile(path.c_str(), "no profile with a name of at most 127 characters; its folder's name is taken");
  // A profile that took that folder along may have been killed before it got its own.
  if ((out->folder == PROFILE_HIDDEN) == !strcmp(text, PROFILE_HIDDEN)) out->name = text;
  // The size goes in and out by pointer, so it must be the full room again before the second call.
  size = sizeof text;
  if (!W_CFG_GetString(&ini, "CreationDate", text, &size, 0)) ReadDate(text, &out->created);
}

// Commas and the like end a value, unless it stands in quotes.
std::string Quoted(const std::string& name) {
  // A comma in "a,b" would cut the name at "a" when read back. Quotes inside a name need no care
  // here, since CanCreate refuses them.
  const bool plain = name.find_first_of(",;") == name.npos && !name.starts_with(' ') && !name.ends_with(' ');
  return plain ? name : "\"" + name + "\"";
}

}  // namespace

std::string GAM_PROFILES_FolderName(const char* name) {
  // The two strings match by position: "My Game?" becomes "my-game2". Different names can share a
  // folder, as "a b" and "a-b" do, which is why CanCreate compares folders too.
  constexpr char FROM[] = " */?\\|", TO[] = "-x]2[I";
  std::string folder = name ? name : "";
  W_STR_Lower(folder.data());
  for (char& c : folder)
    if (const char* const found = strchr(FROM, c)) c = TO[found - FROM];
  return folder;
}

std::string s_OPT_ProfileList::GetFolderPath(const s_OPT_Profile& profile) { return "profiles\\" + profile.folder; }

void s_OPT_ProfileList::Load() {
  profiles.clear();
  s_BF_FindFile find;
  for (const char* path = BF_FindFirstFile("profiles\\profile.ini", true, &find); path; path = BF_FindNextFile(&find)) {
    const std::string file = path;
    // In "profiles\one\profile.ini" begin is 9 and end is 12, which gives "one". For a profile.ini
    // directly in "profiles" end lies before begin, and the empty folder is skipped.
    const size_t begin = file.find('\\') + 1, end = file.rfind('\\');
    s_OPT_Profile profile;
    profile.folder = end > begin ? file.substr(begin, end - begin) : "";
    if (profile.folder.empty() || profile.folder.find('\\') != std::string::npos) continue;  // deeper copies
    ReadProfile(file, &profile);
    profiles.push_back(profile);
  }
}

bool s_OPT_ProfileList::CanCreate(const char* name) const {
  const std::string folder = GAM_PROFILES_FolderName(name);
  // The shortened name is what the profile will keep, so that is compared with the others, while
  // the folder is made from the full one. name must not be null.
  const std::string stored = std::string(name).substr(0, PROFILE_NAME_LENGTH);
  if (!FS_IsSafeName(folder.c_str()) || stored.find('"') != std::string::npos) return false;
  // Keeps other names that would turn into the hidden profile's folder from taking it over.
  if (folder == PROFILE_HIDDEN && stored != PROFILE_HIDDEN) return false;
  return std::none_of(profiles.begin(), profiles.end(), [&](const s_OPT_Profile& p) {
    return p.name == stored || COM_TXT_strings_same(p.folder.c_str(), folder.c_str());
  });
}

s_OPT_Profile* s_OPT_ProfileList::Create(const char* name) {
  if (!name || !CanCreate(name)) return nullptr;
  s_OPT_Profile profile{std::string(name).substr(0, PROFILE_NAME_LENGTH), GAM_PROFILES_FolderName(name), {}};
  W_GetLocalTime(&profile.created);
  // Joins the list only once its file is on disk, so a failure leaves the list as it was.
  if (!GAM_PROFILES_WriteProfileIni(profile)) return nullptr;
  return &profiles.emplace_back(std::move(profile));
}

// The folder gets its new name last: until then it belongs to nobody, whatever its file says.
s_OPT_Profile* s_OPT_ProfileList::CreateFromHidden(const char* name) {
  if (!CanCreate(name)) return nullptr;
  // Starts with the hidden folder so that the file with the new name is written there, before the
  // renaming.
  s_OPT_Profile profile{std::string(name).substr(0, PROFILE_NAME_LENGTH), PROFILE_HIDDEN, {}};
  W_GetLocalTime(&profile.created);
  const std::string old_folder = GetFolderPath(profile);
  if (!GAM_PROFILES_WriteProfileIni(profile)) return nullptr;
  profile.folder = GAM_PROFILES_FolderName(name);
  // If this fails, the hidden folder keeps a file with a foreign name, which ReadProfile ignores
  // in favour of the folder's name.
  if (!COM_Rename(old_folder.c_str(), GetFolderPath(profile).c_str())) return nullptr;
  // The hidden folder has gone to the new profile, so its entry must go too, and pointers to it
  // end here. GetHidden makes another when it is needed.
  profiles.remove_if([](const s_OPT_Profile& p) { return p.folder == PROFILE_HIDDEN; });
  return &profiles.emplace_back(std::move(profile));
}

bool s_OPT_ProfileList::IsHiddenUsed() {
  const std::string folder = GetFolderPath({.name = PROFILE_HIDDEN, .folder = PROFILE_HIDDEN, .created = {}});
  // A store of its own that reads the file on disk, so changes which the menus' store hasn't
  // written yet don't count.
  c_GMENU_FileSystem store;
  store.SetDirectory(folder.c_str());
  s_BF_FindFile find;
  return store.HasTexts("player") || BF_FileExist((folder + "\\cfg\\host.srv").c_str()) ||
         BF_FindFirstFile((folder + "\\saves\\*.*").c_str(), true, &find);
}

bool s_OPT_ProfileList::Delete(s_OPT_Profile* profile) {
  const bool deleted = GAM_PROFILES_DeleteFolder(GetFolderPath(*profile).c_str());
  // The entry goes even when the folder could not be deleted. The comparison is by address, so
  // profile must point into this list, and it is invalid afterwards.
  profiles.remove_if([&](const s_OPT_Profile& p) { return &p == profile; });
  return deleted;
}

s_OPT_Profile* s_OPT_ProfileList::FindByName(const char* name) {
  const auto found = std::ranges::find(profiles, name, &s_OPT_Profile::name);
  return found == profiles.end() ? nullptr : &*found;
}

// Compares exactly, so the folder should come from GAM_PROFILES_FolderName, which has lowered and
// replaced its letters.
s_OPT_Profile* s_OPT_ProfileList::FindByFolder(const std::string& folder) {
  const auto found = std::ranges::find(profiles, folder, &s_OPT_Profile::folder);
  return found == profiles.end() ? nullptr : &*found;
}

bool GAM_PROFILES_WriteProfileIni(const s_OPT_Profile& profile) {
  const s_W_Time& t = profile.created;
  // The padding writes month 3 as 03; ReadDate splits the date at the dashes.
  return WriteWhole(IniPath(profile).c_str(), FMT_Text("[%s]\n%s = %s\n%s = %04d-%02d-%02d\n", GROUP, "Name",
                                                       Quoted(profile.name), "CreationDate", t.year, t.month, t.day));
}

bool GAM_PROFILES_DeleteFolder(const char* folder) { return COM_RemoveDirectory(folder); }

void c_OPT_CurrentProfile::Init() {
  list.Load();
  // Tried in turn: the remembered name, the folder that this name would have, the hidden profile.
  // With no remembered name the folder is empty too, and as Load lists no profile with an empty
  // folder, the search ends at the hidden one.
  const s_OPT_Profile* profile = LoadCurrentName() ? list.FindByName(name.c_str()) : nullptr;
  if (!profile) profile = list.FindByFolder(GAM_PROFILES_FolderName(name.c_str()));  // its own file has lost the name
  if (!profile) profile = GetHidden();
  // If even the hidden profile is missing, name and folder stay empty, and
  // GAM_Manager_InitProfileFolder does nothing.
  name.clear();
  if (profile) Select(*profile);
}

s_OPT_Profile* c_OPT_CurrentProfile::GetHidden() {
  s_OPT_Profile* hidden = list.FindByName(PROFILE_HIDDEN);
  if (!hidden) hidden = list.Create(PROFILE_HIDDEN);
  if (!hidden) COM_message("%s - cannot create hidden profile", PROFILE_HIDDEN);
  return hidden;
}

// Changes what counts as current but tells neither the game nor the store. False means that the
// choice wasn't saved; it holds for this run all the same.
bool c_OPT_CurrentProfile::Select(const s_OPT_Profile& profile) {
  name = profile.name;
  folder = s_OPT_ProfileList::GetFolderPath(profile);
  return SaveCurrentName();
}

bool c_OPT_CurrentProfile::Delete(s_OPT_Profile* profile) {
  if (profile->name == name) {  // what it has not written yet goes with its folder
    // The switch must come before the deletion: it writes the old store into the old folder, and
    // doing so later would bring the deleted folder back.
    if (const s_OPT_Profile* const hidden = GetHidden()) GAM_PROFILES_SwitchTo(*hidden);
    GAM_Manager_InitProfileFolder();
  }
  return list.Delete(profile);
}

bool c_OPT_CurrentProfile::LoadCurrentName() {
  std::vector<u8> bytes;
  // An empty file counts as none, and name is left as it was.
  if (!FS_ReadAll(CURRENT_NAME_FILE, &bytes) || bytes.empty()) return false;
  name.assign(bytes.begin(), bytes.end());
  return true;
}

bool c_OPT_CurrentProfile::SaveCurrentName() const { return WriteWhole(CURRENT_NAME_FILE, name); }

bool GAM_PROFILES_SwitchTo(const s_OPT_Profile& profile) {
  if (!current || current->name == profile.name) return false;
  // GMENU_GetFileSystem follows the current profile, which is still the old one here. SetDirectory
  // then writes the old store and loads the new one. The game itself learns of the change through
  // GAM_Manager_InitProfileFolder, which callers have to run afterwards.
  if (c_GMENU_FileSystem* const store = GMENU_GetFileSystem())
    store->SetDirectory(s_OPT_ProfileList::GetFolderPath(profile).c_str());
  current->Select(profile);
  return true;
}

void GAM_Manager_InitProfileFolder() {
  if (!current || current->folder.empty()) return;
  // The folder is set first, so that the update after it works with the new profile.
  GM_flow->SetProfileFolder(current->folder.c_str());
  GM_flow->UpdateSettingAfterProfileChange();
}

void GAM_PROFILES_Init() {
  // A second call keeps the current profile and doesn't load the list again.
  if (current) return;
  current = std::make_unique<c_OPT_CurrentProfile>();
  current->Init();
}

// Doesn't write the menus' store; GMENU_ReleaseFileSystem does that. Pointers to the profile or
// into its list are invalid from here on.
void GAM_PROFILES_Exit() { current.reset(); }
c_OPT_CurrentProfile* GAM_PROFILES_CurrentProfile() { return current.get(); }
