/*
 * Makes, removes, copies and moves folders and files that are named by game paths. FS_Normalize
 * tells whether a path means the game's root, and FS_Resolve turns it into a host path for the
 * system calls. Copying a folder takes two ways: what the game can name is listed by Collect and
 * copied file by file, the rest is copied on the host by CopyNameless. Failures come back as false
 * or an empty text.
 */
#include "engine/files/folders.h"

#include <sys/stat.h>

#include <climits>
#include <cstdio>
#include <filesystem>
#include <string>
#include <vector>

#include "engine/files/folder_cache.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"

namespace {

namespace fs = std::filesystem;

// Game folders below `folder` and files in them, as paths relative to it; linked folders are left out.
void Collect(const std::string& folder, const std::string& below, bool subfolders, std::vector<std::string>* folders,
             std::vector<std::string>* files) {
  // `below` is empty at the top and otherwise starts with a backslash, so that `folder + below` is
  // a whole path: "\b", then "\b\c.txt". A folder is pushed before its contents are walked, so
  // COM_CopyFolder creates parents before their children.
  std::vector<s_FS_Entry> entries;
  FS_List((folder + below).c_str(), &entries);
  for (const s_FS_Entry& entry : entries) {
    const std::string path = below + "\\" + entry.name;
    if (!entry.folder) files->push_back(path);
    if (!entry.folder || entry.link || !subfolders) continue;
    folders->push_back(path);
    Collect(folder, path, subfolders, folders, files);
  }
}

// Files whose names have letters that the game lacks. It never reads them, but they are somebody's work, too.
bool CopyNameless(const std::string& from, const std::string& to) {
  char from_host[PATH_MAX], to_host[PATH_MAX];
  if (!FS_Resolve(from.c_str(), FS_READ, from_host, sizeof from_host)) return true;  // all is packed
  if (!FS_Resolve(to.c_str(), FS_WRITE, to_host, sizeof to_host)) return false;
  std::error_code error;
  std::string name;
  for (const fs::directory_entry& entry : fs::directory_iterator(from_host, error)) {
    const fs::path file = entry.path().filename();
    // After the first error nothing more is copied: a later copy that succeeds would clear
    // `error`, and the failure would go unreported.
    if (!error && !FS_FromHostName(file.string(), &name).empty())
      fs::copy(entry, to_host / file,
               fs::copy_options::recursive | fs::copy_options::overwrite_existing | fs::copy_options::copy_symlinks,
               error);
  }
  return !error;
}

}  // namespace

bool COM_CreateDirectory(const char* dir) {
  std::string path;
  if (!FS_Normalize(dir, FS_READ, &path)) return false;
  // An empty path is the game's root, which counts as present.
  if (path.empty()) return true;
  char host[PATH_MAX];
  if (!FS_Resolve(dir, FS_WRITE, host, sizeof host)) return false;
  std::error_code error;
  fs::create_directories(host, error);
  // create_directories also answers false for a folder that was there already, so the disk is
  // asked instead. A file of that name gives false.
  return fs::is_directory(host, error);
}

bool COM_CreateDirForFile(const char* file) {
  const std::string path = file ? file : "";
  const size_t cut = path.find_last_of("\\/");
  return cut == std::string::npos || COM_CreateDirectory(path.substr(0, cut).c_str());
}

bool COM_RemoveDirectory(const char* dir) {
  std::string path;
  if (!FS_Normalize(dir, FS_READ, &path) || path.empty()) return false;
  char host[PATH_MAX];
  if (!FS_Resolve(dir, FS_WRITE, host, sizeof host)) return false;
  std::error_code error;
  // The link itself is examined here, not its target: a link that leads nowhere is not taken for a
  // missing folder and fails at the next check.
  const fs::file_status status = fs::symlink_status(host, error);
  if (status.type() == fs::file_type::not_found) return true;
  if (!fs::is_directory(host, error)) return false;
  fs::remove_all(host, error);  // of a link only the link
  return !error;
}

bool COM_CopyFile(const char* from, const char* to) {
  FILE* const in = FS_fopen(from, "rb");
  FILE* const out = in ? fopen_safe(to, "wb") : nullptr;
  std::vector<u8> block(1'000'000);
  bool good = out != nullptr;
  // `got` starts at 1 only to enter the loop; the round that reads 0 bytes ends it. A read error
  // shows in ferror, since a short count alone may just be the end of the file.
  for (size_t got = 1; good && got > 0;) {
    got = fread(block.data(), 1, block.size(), in);
    good = !ferror(in) && fwrite_safe(block.data(), static_cast<u32>(got), out);
  }
  if (in) fclose(in);
  if (!good) {
    fcancel_safe(out);
    return false;
  }
  // Buffered data may fail to reach the disk as late as this, so the result of closing decides.
  return fclose_safe(out);
}

bool COM_CopyFolder(const char* from, const char* to, bool subfolders) {
  std::vector<s_FS_Entry> entries;
  if (!from || !to || !FS_List(from, &entries) || !COM_CreateDirectory(to)) return false;
  // Everything is collected first: the copy may lie inside the copied folder.
  std::vector<std::string> folders, files;
  Collect(from, "", subfolders, &folders, &files);
  // From here on a failure is noted, but the remaining folders and files are still copied.
  bool good = CopyNameless(from, to);
  for (const std::string& folder : folders)
    good &= COM_CreateDirectory((to + folder).c_str()) && CopyNameless(from + folder, to + folder);
  for (const std::string& file : files) good &= COM_CopyFile((from + file).c_str(), (to + file).c_str());
  return good;
}

bool COM_Rename(const char* from, const char* to) {
  char old_host[PATH_MAX], new_host[PATH_MAX];
  return FS_Resolve(from, FS_WRITE, old_host, sizeof old_host) && FS_Resolve(to, FS_WRITE, new_host, sizeof new_host) &&
         rename(old_host, new_host) == 0;
}

std::string FS_PutAside(const char* file) {
  const std::string path = file;
  const size_t name = path.find_last_of("\\/") + 1, dot = path.rfind('.');
  // A dot counts only within the name itself: "saves.v1\ranks" becomes "saves.v1\ranks.old", with
  // the folder's part untouched.
  const size_t end = dot != std::string::npos && dot >= name ? dot : path.size();
  std::string aside;
  for (int number = 1; aside.empty() || FS_FileExists(aside.c_str()); number++)
    aside = path.substr(0, end) + ".old" + (number > 1 ? std::to_string(number) : "") + path.substr(end);
  return COM_Rename(file, aside.c_str()) ? aside : "";
}
