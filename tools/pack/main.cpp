// Packs a folder into an archive that the game mounts.
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <iterator>

#include "base/codepage.h"
#include "engine/core/utf8.h"
#include "engine/files/archive.h"
#include "engine/files/folder_cache.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "tools/pack/user_map.h"

namespace fs = std::filesystem;

static constexpr char HELP[] =
    "pack [--map] ARCHIVE FOLDER...\n"
    "\n"
    "Writes every file below the folders into one archive. A file FOLDER/g/a.bes gets the game path g\\a.bes.\n"
    "Names are stored in small letters; a name that comes twice is an error and leaves an old archive as it is.\n"
    "Hidden files, linked folders and what the editor keeps beside its scenes are left out.\n"
    "\n"
    "  --map    makes a user map: the folder has a usermap.ini and all that the game lacks; the archive is only "
    "written\n"
    "           when a server could run it. docs/servers.md says more\n"
    "  --help   this text\n";

static int Fail(const std::string& why) {
  fprintf(stderr, "pack: %s\n", TXT_AsUtf8(why).c_str());
  return 1;
}

// Backups, and scenes that were not saved, are nobody else's.
static bool IsDraft(const fs::path& path) {
  // Digits at the end are cut first, so "wood_unsaved12.sco" is a draft like "wood_unsaved.sco". A
  // name of digits alone becomes empty and is none.
  const std::string name = TXT_Lower(path.stem().string());
  const bool is_unsaved =
      std::string_view(name).substr(0, name.find_last_not_of("0123456789") + 1).ends_with("_unsaved");
  return path.filename() == "backup" || (is_unsaved && TXT_Lower(path.extension().string()) == ".sco");
}

// Adds to `entries`, so several folders can be read into one list. After a failure the list holds
// what was read so far.
static bool ReadFolder(const fs::path& folder, std::vector<s_BF_PackEntry>* entries, std::string* error) {
  std::error_code code;
  fs::recursive_directory_iterator walk(folder, code);
  for (; !code && walk != fs::recursive_directory_iterator(); walk.increment(code)) {
    if (walk->path().filename().string().starts_with('.') || IsDraft(walk->path())) {
      // `continue` alone would pass over the folder itself but still walk into it.
      walk.disable_recursion_pending();
      continue;
    }
    // Folders are no entries; a linked file counts as the file it points to.
    if (!walk->is_regular_file()) continue;
    s_BF_PackEntry entry;
    *error = FS_FromHostName(walk->path().lexically_relative(folder).string(), &entry.name);
    if (!error->empty()) return false;
    std::ifstream file(walk->path(), std::ios::binary);
    entry.data.assign(std::istreambuf_iterator<char>(file), {});
    // A file that did not open has failed and gives no bytes; without this test it would be packed
    // as an empty one.
    if (!file.good() && !file.eof()) {
      *error = walk->path().string() + " cannot be read";
      return false;
    }
    entries->push_back(std::move(entry));
  }
  // The loop ends at the first error of the walk as well as at its end; only `code` tells them
  // apart.
  if (code) *error = folder.string() + ": " + code.message();
  return !code;
}

// Answers why it could not.
static std::string Write(const fs::path& archive, const std::vector<u8>& bytes) {
  // A bare "a.bf" has no parent path until it is made absolute.
  const fs::path folder = fs::absolute(archive).parent_path();
  std::string name;
  if (std::string why = FS_FromHostName(archive.filename().string(), &name); !why.empty()) return why;
  // The archive's own folder becomes both folders of `FS_Init`, so that `name` alone opens it
  // there.
  FILE* const file =
      fs::is_directory(folder) && FS_Init(folder.c_str(), folder.c_str()) ? fopen_safe(name.c_str(), "wb") : nullptr;
  if (file) fwrite(bytes.data(), 1, bytes.size(), file);
  return fclose_safe(file) ? "" : archive.string() + " cannot be written";
}

int main(int count, char** words) {
  for (int i = 1; i < count; i++)
    if (strcmp(words[i], "--help") == 0) {
      fputs(HELP, stdout);
      return 0;
    }
  const bool is_map = count > 1 && strcmp(words[1], "--map") == 0;
  // Steps over --map by one, so that from here on words[1] is the archive and words[2] the first
  // folder in both cases.
  words += is_map;
  count -= is_map;
  if (count < 3) {
    fputs(HELP, stderr);
    return 2;
  }
  std::vector<s_BF_PackEntry> entries;
  std::vector<u8> bytes;
  std::string error;
  for (int i = 2; i < count; i++)
    if (!ReadFolder(words[i], &entries, &error)) return Fail(error);
  if (is_map)
    error = PackMap(&entries, &bytes);
  else
    BF_Pack(entries, &bytes, &error);
  if (!error.empty()) return Fail(error);
  // Comes last, so an error in reading or packing leaves an old archive untouched.
  if (error = Write(words[1], bytes); !error.empty()) return Fail(error);
  printf("%zu files, %zu bytes\n", entries.size(), bytes.size());
}
