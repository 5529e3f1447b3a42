// Game paths as texts: cleaning them and judging those that come from outside.
#include <algorithm>
#include <string_view>

#include "engine/core/text_helpers.h"
#include "engine/files/folder_cache.h"
#include "engine/files/paths.h"

namespace {

// CutRoot relies on this form: two characters, a separator at index 2, then the folder's name.
constexpr std::string_view ROOT = "c:\\game";

// Either ROOT alone or ROOT, a backslash and a path cleaned by FS_Normalize, which cuts
// ROOT.size() + 1 characters off to get the relative part.
std::string g_current = std::string(ROOT);

// These are objects, not functions, so that the compiler builds them into the searches over each path.
constexpr auto IsSeparator = [](char c) { return c == '\\' || c == '/'; };
// Without the cast, accented letters from 0x80 up would be negative where char is signed, and
// would count as control characters.
constexpr auto IsControl = [](char c) { return static_cast<u8>(c) < 0x20 || c == 0x7F; };

// Cuts the next component off; false at the end. Runs of separators count as one.
bool NextComponent(std::string_view* path, std::string_view* component) {
  while (!path->empty() && IsSeparator(path->front())) path->remove_prefix(1);
  const auto end = std::find_if(path->begin(), path->end(), IsSeparator);
  *component = path->substr(0, static_cast<size_t>(end - path->begin()));
  path->remove_prefix(component->size());
  return !component->empty();
}

// The root is compared in two pieces so that either slash may stand between them. "c:/game/maps"
// leaves "/maps", while "c:\gamedata" is not cut, as no separator follows the seventh character.
bool CutRoot(std::string_view* path) {
  if (path->size() < ROOT.size()) return false;
  if (path->size() > ROOT.size() && !IsSeparator((*path)[ROOT.size()])) return false;
  if (!IsSeparator((*path)[2])) return false;
  if (!COM_TXT_strings_same_len(path->data(), ROOT.data(), 2)) return false;
  if (!COM_TXT_strings_same_len(path->data() + 3, ROOT.data() + 3, ROOT.size() - 3)) return false;
  path->remove_prefix(ROOT.size());
  return true;
}

// Scripts, models and other files that people write by hand name files as the host does.
void Append(std::string_view component, std::string* path) {
  if (!path->empty()) *path += '\\';
  std::string name;
  *path += FS_FromHostName(component, &name).empty() ? name : component;
}

// Takes the last component away: "a\b" becomes "a", then "". Above the root only FS_HOST may go
// on, and there each step adds a "..". Such a ".." must not be taken away by the next one, or two
// steps up would cancel out.
bool ClimbOne(std::string* path, u32 how) {
  if (how & FS_FOREIGN) return false;
  const size_t cut = path->rfind('\\');
  const std::string_view last =
      cut == std::string::npos ? std::string_view(*path) : std::string_view(*path).substr(cut + 1);
  if (!path->empty() && last != "..") {
    path->resize(cut == std::string::npos ? 0 : cut);
    return true;
  }
  if (!(how & FS_HOST)) return false;
  *path += path->empty() ? ".." : "\\..";
  return true;
}

}  // namespace

// The result is relative to the root, with backslashes, and empty for the root itself. With
// "c:\game\maps" as the current folder, "../data/./a.txt" starts from "maps", climbs to "" and
// ends as "data\a.txt". After false, `out` may hold a part of the path.
bool FS_Normalize(const char* path, u32 how, std::string* out) {
  out->clear();
  if (!path) return false;
  std::string_view rest = path;
  out->reserve(rest.size());
  if (!CutRoot(&rest)) {
    if (!rest.empty() && IsSeparator(rest[0])) return false;
    // This also refuses "c:maps", which names a drive without a separator.
    if (rest.size() > 1 && rest[1] == ':') return false;
    if (g_current.size() > ROOT.size()) *out = g_current.substr(ROOT.size() + 1);
  }
  for (std::string_view component; NextComponent(&rest, &component);) {
    if (component == ".") continue;
    if (component == "..") {
      if (!ClimbOne(out, how)) return false;
      continue;
    }
    // 255 is also the longest name that c_FolderCache::Find looks up.
    if (component.size() > 255 || std::any_of(component.begin(), component.end(), IsControl)) return false;
    Append(component, out);
  }
  return true;
}

bool FS_SetCurrent(const char* dir) {
  std::string path;
  std::vector<s_FS_Entry> entries;
  if (!FS_Normalize(dir, FS_READ, &path)) return false;
  if (!FS_List((std::string(ROOT) + "\\" + path).c_str(), &entries)) return false;
  // Set only once the folder could be listed, so a failed change leaves the former one in force.
  g_current = path.empty() ? std::string(ROOT) : std::string(ROOT) + "\\" + path;
  return true;
}

const char* FS_GetCurrent() { return g_current.c_str(); }

bool FS_IsSafeName(const char* name) {
  if (!name || !*name) return false;
  const std::string_view text = name;
  // Refusing a dot at the end also rules out "." and "..", on which FS_CheckForeign relies.
  if (text.size() > 255 || text.back() == ' ' || text.back() == '.') return false;
  return text.find_first_of("\\/:*?\"<>|") == text.npos && std::none_of(text.begin(), text.end(), IsControl);
}

bool FS_CheckForeign(const char* path, const char* allowed_dir) {
  if (!path || !*path || IsSeparator(*path)) return false;
  std::string_view rest = path;
  std::string_view allowed = allowed_dir ? allowed_dir : "";
  std::string_view component, wanted;
  while (NextComponent(&allowed, &wanted)) {
    if (!NextComponent(&rest, &component) || component.size() != wanted.size()) return false;
    if (!COM_TXT_strings_same_len(component.data(), wanted.data(), static_cast<u32>(wanted.size()))) return false;
  }
  bool has_name = false;
  while (NextComponent(&rest, &component)) {
    if (!FS_IsSafeName(std::string(component).c_str())) return false;
    has_name = true;
  }
  // The allowed folder alone is not enough; at least one name must follow it.
  return has_name;
}
