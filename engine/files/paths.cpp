/*
 * Turns game paths into host paths and opens, reads, lists, copies up or deletes what lies there.
 * Most calls start in Clean, which normalizes the path, waits for a file still being placed and
 * refreshes the folder cache. Reading then goes through FindLooseFile, which walks the cached
 * listings of both roots, and falls back on the mounted archives. Writing goes through
 * ResolveForWriting, which ends in the write root. The roots, the folder cache and the generation
 * counter are shared by all of this and set by FS_Init, which has to come first.
 */
#include "engine/files/paths.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <map>

#include "base/codepage.h"
#include "engine/files/folder_cache.h"
#include "engine/files/folders.h"
#include "engine/files/mounts.h"
#include "engine/files/placing.h"
#include "engine/script/spend.h"

namespace {

using e_kind = s_HostEntry::e_kind;

// An empty root is a valid state: Walk then gives a place without a folder, so lookups that try
// both roots simply find nothing there.
struct s_Roots {
  std::string write;
  std::string data;             // empty when it is the write folder
  std::string shipped_first{};  // see FS_ReadShippedFirst; lower case, with its last separator
};

// The roots are never destroyed: files are closed and logged until the very end of the process.
s_Roots& g_roots = *new s_Roots;
c_FolderCache& g_cache = *new c_FolderCache;
u32 g_root_generation = 0;

// realpath fails for a folder that doesn't exist, which gives an empty root. Its canonical result
// also lets FS_Init tell by comparing strings whether both roots are one folder.
std::string HostRoot(const char* folder) {
  char full[PATH_MAX];
  return folder && realpath(folder, full) ? full : "";
}

// Cuts the first component off: "a\b" gives "a" and leaves "b", then gives "b" and leaves nothing.
// Walk takes the empty rest as the sign that it holds the last component.
bool NextCleanComponent(std::string_view* path, std::string_view* component) {
  if (path->empty()) return false;
  const size_t end = std::min(path->find('\\'), path->size());
  *component = path->substr(0, end);
  path->remove_prefix(std::min(end + 1, path->size()));
  return true;
}

// Paths of the developer tools may begin with "..": they start at a host folder above the root.
s_HostFolder* StartFolder(std::string root, std::string_view* path) {
  // Each ".." takes one folder off the root: "/srv/game" with "..\other" becomes "/srv" with
  // "other" left. The third character is checked so that a name like "..x" isn't taken for a
  // climb, and the length never falls below 1, which keeps "/".
  while (path->substr(0, 2) == ".." && (path->size() == 2 || (*path)[2] == '\\')) {
    path->remove_prefix(std::min<size_t>(3, path->size()));
    root.resize(std::max<size_t>(root.rfind('/'), 1));
  }
  return g_cache.Root(root);
}

struct s_Place {
  s_HostFolder* folder = nullptr;  // the deepest folder that exists
  s_HostEntry* entry = nullptr;    // null: nothing has that path
  std::string_view missing;        // what of the path `folder` does not hold
};

// Ends in one of three ways: `entry` is set when the last component exists; it is null with
// something in `missing` when the path breaks off; it is null with nothing missing when the path
// is the starting folder itself. `missing` views the caller's string, so it must not be used after
// that string is gone.
s_Place Walk(const std::string& root, std::string_view path) {
  s_Place place;
  if (root.empty()) return place;
  place.folder = path.substr(0, 2) == ".." ? StartFolder(root, &path) : g_cache.Root(root);
  place.missing = path;
  for (std::string_view component; NextCleanComponent(&path, &component);) {
    place.entry = g_cache.Find(place.folder, component);
    if (!place.entry || path.empty()) return place;
    s_HostFolder* const inner = g_cache.Enter(place.folder, place.entry);
    place.entry = nullptr;
    // A component in the middle that can't be entered counts as missing, and `missing` still
    // begins with it.
    if (!inner) return place;
    place.folder = inner;
    place.missing = path;
  }
  return place;
}

// Needs a place with a folder. What exists keeps its spelling on the disk; only the missing
// components are converted from game names.
std::string HostPath(const s_Place& place) {
  if (place.entry) return place.folder->host + "/" + place.entry->host_name;
  std::string host = place.folder->host;
  std::string_view rest = place.missing;
  for (std::string_view component; NextCleanComponent(&rest, &component);) host += "/" + FS_ToHostName(component);
  return host;
}

bool IsFolder(const std::string& root, const std::string& path) {
  const s_Place place = Walk(root, path);
  // Without an entry only the starting folder can be meant, and it counts if it could be listed.
  if (!place.entry) return place.folder && place.missing.empty() && place.folder->listed;
  return g_cache.Kind(place.folder, place.entry) == e_kind::folder;
}

bool IsFile(const s_Place& place) { return place.entry && g_cache.Kind(place.folder, place.entry) == e_kind::file; }

// The loose file that reading finds. One's own changes to a level aren't in the map that is played.
bool FindLooseFile(const std::string& path, std::string* host) {
  // The archives themselves are asked for before either root, so a mounted one is found at the
  // file it was mounted from.
  if (MNT_FindArchive(path, host)) return true;
  const std::string *first = &g_roots.write, *second = &g_roots.data;
  const std::string lower = g_roots.shipped_first.empty() ? "" : TXT_Lower(path);
  // The prefix ends in a separator, so "mp\" covers "mp\a.scr" but not "mp2\a.scr".
  const bool shipped_first = !lower.empty() && lower.starts_with(g_roots.shipped_first);
  const bool is_script = shipped_first && (lower.ends_with(".scr") || lower.ends_with(".c"));
  if (shipped_first) std::swap(first, second);
  for (const std::string* root : {first, second}) {
    // The write folder is left out altogether for the played map's files and for scripts in the
    // shipped-first folder, even if the data folder lacks them. Other files there only have the
    // order of the roots swapped.
    if (root == &g_roots.write && (MNT_IsOfPlayedMap(path) || is_script)) continue;
    const s_Place place = Walk(*root, path);
    if (!IsFile(place)) continue;
    if (host) *host = HostPath(place);
    return true;
  }
  return false;
}

// A file that can't be examined, such as one that doesn't exist yet, doesn't count as read-only,
// so new files can be created.
bool IsReadOnly(const std::string& host) {
  struct stat info;
  return stat(host.c_str(), &info) == 0 && !(info.st_mode & S_IWUSR);
}

// What is written anew is spelled as the shipped file or folder is, for the tools that look for it.
std::string SpelledAsShipped(const std::string& path) {
  std::string spelled;
  std::string_view rest = path, component;
  // Without a separate data folder, or for a path that climbs, every component keeps the spelling
  // it came with.
  s_HostFolder* folder = g_roots.data.empty() || path.starts_with("..") ? nullptr : g_cache.Root(g_roots.data);
  while (NextCleanComponent(&rest, &component)) {
    s_HostEntry* const entry = folder ? g_cache.Find(folder, component) : nullptr;
    spelled += (spelled.empty() ? "" : "\\") + (entry ? entry->name : std::string(component));
    // After the first component that didn't ship, the rest is copied as it is: "MAPS\New.txt"
    // becomes "maps\New.txt" if only "maps" ships.
    folder = entry ? g_cache.Enter(folder, entry) : nullptr;
  }
  return spelled;
}

// Where to create or change a file; its folder is made when the game has that folder elsewhere.
std::string PlaceForWriting(const std::string& wanted) {
  const std::string path = SpelledAsShipped(wanted);
  const s_Place place = Walk(g_roots.write, path);
  if (!place.folder) return "";
  const std::string host = HostPath(place);
  const size_t cut = path.rfind('\\');
  // If at most the last component is missing, the folder above exists and nothing has to be made.
  if (place.entry || cut == std::string::npos || place.missing.find('\\') == std::string_view::npos) return host;
  const std::string above = path.substr(0, cut);
  // A folder that neither the data folder nor an archive knows isn't created. The host path is
  // returned all the same, and opening a file there fails.
  if (!IsFolder(g_roots.data, above) && !MNT_HasFolder(above)) return host;
  std::error_code error;
  std::filesystem::create_directories(host.substr(0, host.rfind('/')), error);
  return host;
}

// For the scripts that cause it. Whoever reads a file also makes something of its text.
constexpr u32 LOOKING = 4 << 10, OPENING = 16 << 10, READING = 16;  // the last for each byte
// A file of 1000 bytes costs 16384 + 16000 = 32384. The sum is formed in 64 bits and capped, since
// a huge file would otherwise wrap around to a small price.
void PayForReading(u64 size) { SCR_Spend(static_cast<u32>(std::min<u64>(OPENING + size * READING, UINT32_MAX))); }

bool ReadLoose(const std::string& host, std::vector<u8>* out) {
  FILE* const file = fopen(host.c_str(), "rbe");
  if (!file) return false;
  struct stat info;
  if (fstat(fileno(file), &info) == 0) out->resize(static_cast<size_t>(info.st_size));
  PayForReading(out->size());
  const size_t got = fread(out->data(), 1, out->size(), file);
  // The size is asked for once. A file that has become shorter since then counts as unreadable and
  // leaves `out` empty; bytes added later aren't read.
  const bool complete = got == out->size() && !ferror(file);
  fclose(file);
  if (!complete) out->clear();
  return complete;
}

// Refuses the root itself, whose path is empty, so callers that accept it have to normalize on
// their own. The price is paid even for a refused path.
bool Clean(const char* path, u32 how, std::string* out) {
  SCR_Spend(LOOKING);
  if (FS_Normalize(path, how, out) && !out->empty()) {
    // Waiting comes before the update, so that the cache can take in the file that has just been
    // renamed.
    FS_AwaitPlaced(*out);
    g_cache.Update();
    return true;
  }
  errno = ENOENT;
  return false;
}

bool ResolveForWriting(const std::string& path, u32 how, std::string* host) {
  // Changing a file that the write folder lacks first copies the one that reading finds. Source
  // and target have the same game path, as reading and writing resolve it differently. A file that
  // exists nowhere is not an error here; it just gets a place.
  if (how & FS_UPDATE && !Walk(g_roots.write, path).entry) {
    s_PackedFile packed;
    const std::string full = "c:\\game\\" + path;
    if ((FindLooseFile(path, nullptr) || MNT_Find(path, &packed)) && !COM_CopyFile(full.c_str(), full.c_str()))
      return false;
    g_cache.Update();
  }
  *host = PlaceForWriting(path);
  return !host->empty();
}

}  // namespace

bool FS_Init(const char* data_root, const char* write_root) {
  // Entries and folders of the old roots must not be used beyond this point.
  MNT_Reset();
  g_cache.Reset();
  g_root_generation++;
  std::error_code error;
  // The write folder has to exist before HostRoot, which can't resolve a missing one.
  if (write_root) std::filesystem::create_directories(write_root, error);
  g_roots.data = HostRoot(data_root);
  g_roots.write = HostRoot(write_root);
  // Decided before the data root is cleared, as a single folder serving as both roots is usable
  // too.
  const bool usable = !g_roots.data.empty() && !g_roots.write.empty();
  if (g_roots.data == g_roots.write) g_roots.data.clear();
  FS_ReadShippedFirst(nullptr);
  FS_SetCurrent("c:\\game");
  return usable;
}

// Compared with lower-case paths later, hence the conversion: "c:\game\MP" is kept as "mp\". Null,
// a refused folder or the lack of a separate data folder turns the rule off.
void FS_ReadShippedFirst(const char* folder) {
  std::string path;
  const bool shipped = folder && !g_roots.data.empty() && FS_Normalize(folder, FS_READ, &path);
  g_roots.shipped_first = shipped ? TXT_Lower(path) + '\\' : "";
}

const std::string& FS_GetWriteRoot() { return g_roots.write; }
u32 FS_Generation() { return g_root_generation; }

bool FS_Resolve(const char* game_path, u32 how, char* host, u32 cap) {
  std::string path, found;
  if (!host || !Clean(game_path, how, &path)) return false;
  if (how & FS_WRITE) {
    if (!ResolveForWriting(path, how, &found)) return false;
  } else if (!FindLooseFile(path, &found)) {
    // Only when no file has the path is a folder looked for, and the write folder's wins.
    for (const std::string* root : {&g_roots.write, &g_roots.data})
      if (found.empty() && IsFolder(*root, path)) found = HostPath(Walk(*root, path));
    if (found.empty()) {
      errno = ENOENT;
      return false;
    }
  }
  // An equal length is refused as well, because the final zero needs a byte: a `cap` of 10 holds 9
  // characters.
  if (found.size() >= cap) {
    errno = ENAMETOOLONG;
    return false;
  }
  memcpy(host, found.c_str(), found.size() + 1);
  return true;
}

bool FS_FileExists(const char* game_path) {
  std::string path;
  s_PackedFile packed;
  return Clean(game_path, FS_READ, &path) && (FindLooseFile(path, nullptr) || MNT_Find(path, &packed));
}

bool FS_IsForeign(const char* game_path) {
  std::string path;
  s_PackedFile packed;
  // A loose file hides a packed one of the same path, so the packed one's origin no longer
  // matters.
  return Clean(game_path, FS_READ, &path) && !FindLooseFile(path, nullptr) && MNT_Find(path, &packed) &&
         packed.is_foreign;
}

e_FS_Place FS_Find(const char* game_path) {
  std::string path, host;
  s_PackedFile packed;
  if (!Clean(game_path, FS_READ, &path)) return FS_NOWHERE;
  if (!FindLooseFile(path, &host)) return MNT_Find(path, &packed) ? FS_PACKED : FS_NOWHERE;
  // The slash keeps a write root "/srv/game" from matching "/srv/game2/a".
  return !g_roots.data.empty() && host.starts_with(g_roots.write + "/") ? FS_OWN : FS_SHIPPED;
}

std::string FS_FindFirst(const std::vector<std::string>& paths) {
  std::string foreign;
  for (const std::string& path : paths) {
    if (!FS_FileExists(path.c_str())) continue;
    if (!FS_IsForeign(path.c_str())) return path;
    // Remembered only as a fallback: if the first path is a user map's and the second the game's,
    // the second is returned.
    if (foreign.empty()) foreign = path;
  }
  return foreign;
}

FILE* FS_fopen(const char* game_path, const char* mode) {
  std::string path, host;
  // strchr also finds the final zero of its string, so an empty mode needs its own test.
  if (!mode || !strchr("rwa", *mode) || !*mode) {
    errno = EINVAL;
    return nullptr;
  }
  if (!Clean(game_path, FS_READ, &path)) return nullptr;
  SCR_Spend(OPENING);
  const bool update = strchr(mode, '+') != nullptr;
  if (*mode == 'r' && !update) {
    if (FindLooseFile(path, &host)) return fopen(host.c_str(), "rbe");
    s_PackedFile packed;
    if (MNT_Find(path, &packed)) return MNT_Open(packed);
    errno = ENOENT;
    return nullptr;
  }
  // "w" empties the file anyway and needs no copy of the shipped one; "a" and "r+" build on the
  // old content and do.
  if (!ResolveForWriting(path, *mode == 'w' ? FS_WRITE : FS_WRITE | FS_UPDATE, &host)) return nullptr;
  if (IsReadOnly(host)) {
    errno = EACCES;
    return nullptr;
  }
  // "r+t" becomes "rbe+". Without a plus the string ends after the "e", which closes the file in
  // programs started from here.
  const char host_mode[] = {*mode, 'b', 'e', update ? '+' : '\0', '\0'};
  return fopen(host.c_str(), host_mode);
}

bool FS_ReadAll(const char* game_path, std::vector<u8>* out) {
  std::string path, host;
  s_PackedFile packed;
  out->clear();
  if (!Clean(game_path, FS_READ, &path)) return false;
  if (!FindLooseFile(path, &host)) {
    if (!MNT_Find(path, &packed)) {
      errno = ENOENT;
      return false;
    }
    PayForReading(packed.size);
    out->resize(packed.size);
    return MNT_Read(packed, out->data());
  }
  return ReadLoose(host, out);
}

std::vector<s_FS_Copy> FS_ReadEach(const char* game_path) {
  std::vector<s_FS_Copy> copies;
  std::string path;
  if (!Clean(game_path, FS_READ, &path)) return copies;
  // The order of the copies matters to callers that let later ones add to earlier ones. A copy
  // that can't be read is left out without failing the rest.
  for (const s_PackedFile& packed : MNT_FindEach(path)) {
    PayForReading(packed.size);
    s_FS_Copy copy{(packed.is_foreign ? "a user map's " : "") + path, std::vector<u8>(packed.size), packed.is_foreign};
    if (MNT_Read(packed, copy.bytes.data())) copies.push_back(std::move(copy));
  }
  const std::string spare = path + FS_SPARE_END;
  for (const std::string* root : {&g_roots.data, &g_roots.write}) {
    s_Place place = Walk(*root, path);
    // The spare is tried only where the path itself leads to no file in that root.
    if (!IsFile(place)) place = Walk(*root, spare);
    if (!IsFile(place)) continue;
    s_FS_Copy copy{root == &g_roots.data ? path : HostPath(place), {}};
    if (ReadLoose(HostPath(place), &copy.bytes)) copies.push_back(std::move(copy));
  }
  return copies;
}

// False: the write folder has no such thing.
static bool FindWritten(const char* game_path, s_Place* place) {
  std::string path;
  if (!Clean(game_path, FS_READ, &path)) return false;
  *place = Walk(g_roots.write, path);
  if (!place->entry) errno = ENOENT;
  // Callers can go on with the folder and the entry, but not with `missing`, which views the local
  // path.
  return place->entry;
}

bool FS_Delete(const char* game_path) {
  s_Place place;
  if (!FindWritten(game_path, &place)) return false;
  const std::string host = HostPath(place);
  // unlink asks for rights to the folder, not to the file, so the read-only mark has to be checked
  // here. Once one's own file is gone, reading finds the shipped one again.
  if (g_cache.Kind(place.folder, place.entry) == e_kind::folder || IsReadOnly(host)) {
    errno = EACCES;
    return false;
  }
  return unlink(host.c_str()) == 0;
}

bool FS_SetWritable(const char* game_path) {
  s_Place place;
  if (!FindWritten(game_path, &place)) return false;
  const std::string host = HostPath(place);
  struct stat info;
  // The mask drops the file type from the mode: 0100444 becomes 0644.
  return stat(host.c_str(), &info) == 0 && chmod(host.c_str(), (info.st_mode | S_IWUSR) & 07777) == 0;
}

bool FS_List(const char* folder, std::vector<s_FS_Entry>* out) {
  out->clear();
  std::string path;
  // Clean isn't used because it refuses the empty path, which is the root here.
  if (!FS_Normalize(folder, FS_READ, &path)) return false;
  FS_AwaitPlaced(path);
  g_cache.Update();
  std::map<std::string, s_FS_Entry> merged;
  bool exists = path.empty() || MNT_HasFolder(path);
  for (const std::string* root : {&g_roots.write, &g_roots.data}) {
    if (!IsFolder(*root, path) || (root == &g_roots.write && MNT_IsOfPlayedMap(path))) continue;
    exists = true;
    const s_Place place = Walk(*root, path);
    s_HostFolder* const inside = place.entry ? g_cache.Enter(place.folder, place.entry) : place.folder;
    for (auto& [lower, spellings] : inside->entries) {
      // Names that differ only in case are one entry to the game, and the first spelling stands
      // for them.
      s_HostEntry& entry = spellings.front();
      const e_kind kind = g_cache.Kind(inside, &entry);
      if (kind == e_kind::other) continue;
      // try_emplace keeps what is already there, so the write folder's entry wins over the data
      // folder's, and both over a packed one.
      merged.try_emplace(lower, s_FS_Entry{.name = entry.name,
                                           .host = inside->host + "/" + entry.host_name,
                                           .folder = kind == e_kind::folder,
                                           .link = entry.link});
    }
  }
  std::vector<s_FS_Entry> packed;
  MNT_List(path, &packed);
  for (s_FS_Entry& entry : packed) {
    std::string lower = TXT_Lower(entry.name);
    merged.try_emplace(std::move(lower), std::move(entry));
  }
  for (auto& [lower, entry] : merged) out->push_back(std::move(entry));
  // An existing folder with nothing in it gives true and an empty list.
  return exists;
}

std::vector<std::string> FS_ListNameless(const char* folder,
                                         const std::function<bool(const std::string&, bool)>& counts) {
  std::vector<std::string> nameless;
  std::string path, name;
  if (!FS_Normalize(folder, FS_READ, &path)) return nameless;
  g_cache.Update();
  for (const std::string* root : {&g_roots.write, &g_roots.data}) {
    std::error_code error;
    if (!IsFolder(*root, path)) continue;
    // Reads the disk instead of the cache, since it is after host names that don't convert to game
    // names. With `error` given, a folder that can't be opened yields no entries instead of
    // throwing.
    for (const auto& entry : std::filesystem::directory_iterator(HostPath(Walk(*root, path)), error)) {
      const std::string host_name = entry.path().filename().string();
      std::string why = FS_FromHostName(host_name, &name);
      if (why.empty() || std::ranges::count(nameless, why)) continue;  // both folders may have it
      if (!counts || counts(host_name, entry.is_directory(error))) nameless.push_back(std::move(why));
    }
  }
  return nameless;
}
