// The file: "[key]" lines, below them "kind<tab>name<tab>data" with \t, \n, \r and \\ for what would break a line.
#include "engine/files/registry.h"

#include <sys/stat.h>

#include <charconv>
#include <cstdlib>
#include <cstring>
#include <map>
#include <string>
#include <vector>

#include "base/codepage.h"
#include "base/format.h"
#include "engine/core/log.h"
#include "engine/files/folders.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"

// Keeps keys and their values in one map in memory and mirrors it to a text file. Calls that read
// or set named values start with Load, which reads the file again once FS_Generation() has
// changed. Changes end in SetValue, which opens the file for update, merges what is on disk, puts
// in the one value and writes the whole map back. The window places are a single binary value,
// held as a struct that callers edit through a pointer; COM_WPOS_Store saves it when it differs
// from the last stored copy.
struct s_REGKEY {
  std::string path;  // lower case
};

namespace {

constexpr char FILE_PATH[] = "c:\\game\\cfg\\registry.txt";
constexpr char ROOT_KEY[] = "Software\\Game";
constexpr char LOG_KEY[] = "Software\\Game\\Log";
constexpr char WINDOWS[] = "Windows";

struct s_Value {
  std::string name;
  int kind = REG_DWORD;
  std::vector<u8> data;
};
struct s_Key {
  std::string path;
  std::map<std::string, s_Value> values;  // by lower-case name
};

std::map<std::string, s_Key> g_keys;  // by lower-case path
// The FS_Generation() that g_keys was read under; Load does nothing while the two agree.
u32 g_generation = 0;
s_COM_WPOS g_windows;
// The places as last loaded or stored, which tells COM_WPOS_Store whether anything changed.
s_COM_WPOS g_stored_windows;

// Drops trailing backslashes, so that a path with and without them is one key; null gives an empty
// path.
std::string KeyPath(const char* path) {
  std::string clean = path ? path : "";
  while (!clean.empty() && clean.back() == '\\') clean.pop_back();
  return clean;
}

constexpr std::string_view ESCAPED = "\\\t\n\r";
// Letter i stands for character i of ESCAPED, so both strings need the same order and length: the
// tab, at 1, is written as a backslash and t.
constexpr std::string_view LETTERS = "\\tnr";

std::string Escape(std::string_view text) {
  std::string out;
  for (const char c : text) {
    const size_t at = ESCAPED.find(c);
    if (at != ESCAPED.npos) out += '\\';
    out += at == ESCAPED.npos ? c : LETTERS[at];
  }
  return out;
}

std::string Unescape(std::string_view text) {
  std::string out;
  for (size_t i = 0; i < text.size(); i++) {
    // A backslash before an unknown letter or at the very end stays as it is. A known pair is
    // taken whole, so a doubled backslash followed by n gives a backslash and n, not a line break.
    const size_t letter = text[i] == '\\' && i + 1 < text.size() ? LETTERS.find(text[i + 1]) : LETTERS.npos;
    out += letter == LETTERS.npos ? text[i] : ESCAPED[letter];
    if (letter != LETTERS.npos) i++;
  }
  return out;
}

// Indexed by the REG_ number; the empty names fill 0 and 2, which are no kinds.
constexpr const char* KIND_NAMES[] = {"", "text", "", "binary", "dword"};

std::string DataText(const s_Value& value) {
  if (value.kind == REG_TEXT) return Escape(reinterpret_cast<const char*>(value.data.data()));
  if (value.kind == REG_DWORD) {
    u32 number = 0;
    memcpy(&number, value.data.data(), sizeof number);
    return FMT_Text("%u", number);
  }
  std::string out;
  for (const u8 byte : value.data) out += FMT_Text("%02x", byte);
  return out;
}

bool ParseData(int kind, std::string_view text, std::vector<u8>* out) {
  const char* const end = text.data() + text.size();
  if (kind == REG_TEXT) {
    const std::string plain = Unescape(text);
    // The terminating zero belongs to the data: "abc" is kept as 4 bytes.
    out->assign(plain.c_str(), plain.c_str() + plain.size() + 1);
    return true;
  }
  if (kind == REG_DWORD) {
    u32 number = 0;
    const auto result = std::from_chars(text.data(), end, number);
    out->resize(sizeof number);
    memcpy(out->data(), &number, sizeof number);
    // Fails for a number above 4294967295 and for anything left behind the digits, as in "12x".
    return result.ec == std::errc() && result.ptr == end;
  }
  for (size_t i = 0; i + 1 < text.size(); i += 2) {
    u8 byte = 0;
    // Both characters must be used up: "0aff" gives 0x0a and 0xff, while "0g" stops after one
    // digit and fails.
    if (std::from_chars(text.data() + i, text.data() + i + 2, byte, 16).ptr != text.data() + i + 2) return false;
    out->push_back(byte);
  }
  return text.size() % 2 == 0;
}

bool ParseValue(std::string_view line, s_Value* value) {
  const size_t first = line.find('\t');
  // In "dword<tab>runs<tab>12" the tabs are at 5 and 10, so the name is the 4 characters from 6 on
  // and the data starts at 11.
  const size_t second = first == line.npos ? first : line.find('\t', first + 1);
  if (second == line.npos) return false;
  for (const int kind : {REG_TEXT, REG_BINARY, REG_DWORD}) {
    if (line.substr(0, first) != KIND_NAMES[kind]) continue;
    value->kind = kind;
    value->name = Unescape(line.substr(first + 1, second - first - 1));
    return ParseData(kind, line.substr(second + 1), &value->data);
  }
  return false;
}

void ParseFile(std::string_view text) {
  // Stays valid while keys are added, since a std::map does not move its entries.
  s_Key* key = nullptr;
  for (int number = 1; !text.empty(); number++) {
    std::string_view line = text.substr(0, text.find('\n'));
    // The last line may lack its line break; without the min the prefix would be one longer than
    // the text.
    text.remove_prefix(std::min(line.size() + 1, text.size()));
    if (line.ends_with('\r')) line.remove_suffix(1);
    if (line.empty()) continue;
    s_Value value;
    if (line.front() == '[' && line.back() == ']') {
      const std::string path = Unescape(line.substr(1, line.size() - 2));
      key = &g_keys[TXT_Lower(path)];
      key->path = path;
    } else if (key && ParseValue(line, &value)) {
      // A name that comes twice keeps its last value. Nothing is cleared here, so entries of
      // g_keys that the text lacks stay.
      key->values[TXT_Lower(value.name)] = std::move(value);
    } else {
      LG(LOG_WARNING, "cfg\\registry.txt, line %d is no value", number);
    }
  }
}

// Expects the path in lower case already but lowers the name itself. The pointer leads into g_keys
// and dies when Load clears the map.
const s_Value* FindValue(const std::string& path, const char* name) {
  const auto key = g_keys.find(path);
  if (key == g_keys.end()) return nullptr;
  const auto value = key->second.values.find(TXT_Lower(name ? name : ""));
  return value == key->second.values.end() ? nullptr : &value->second;
}

void ReadFile() {
  std::vector<u8> bytes;
  if (FS_ReadAll(FILE_PATH, &bytes)) ParseFile({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
}

void Load() {
  if (g_generation == FS_Generation()) return;
  g_generation = FS_Generation();
  g_keys.clear();
  ReadFile();
  g_windows = {};
  const s_Value* const windows = FindValue(TXT_Lower(ROOT_KEY), WINDOWS);
  // The size must match exactly (7 slots of 20 bytes and two words make 148); otherwise the places
  // stay zero.
  if (windows && windows->data.size() == sizeof g_windows) memcpy(&g_windows, windows->data.data(), sizeof g_windows);
  g_stored_windows = g_windows;
}

bool Store(FILE* file) {
  std::string text;
  for (const auto& [lower, key] : g_keys) {
    text += "[" + Escape(key.path) + "]\n";
    for (const auto& [name, value] : key.values)
      text += std::string(KIND_NAMES[value.kind]) + "\t" + Escape(value.name) + "\t" + DataText(value) + "\n";
  }
  // The result can be dropped: a failed write sets the stream's error flag, for which fclose_safe
  // gives false. It gives false for a null file, too.
  if (file) fwrite_safe(text.data(), static_cast<u32>(text.size()), file);
  if (fclose_safe(file)) return true;
  LG(LOG_ERROR, "cfg\\registry.txt cannot be written");
  return false;
}

bool SetValue(const std::string& path, const char* name, int kind, const void* data, u32 size) {
  const auto* bytes = static_cast<const u8*>(data);
  s_Value wanted = {name, kind, {bytes, bytes + size}};
  // Text is stored with a terminating zero. The size is tested first, as empty data has no last
  // byte.
  if (kind == REG_TEXT && (size == 0 || bytes[size - 1] != 0)) wanted.data.push_back(0);
  const s_Value* const old = FindValue(TXT_Lower(path), name);
  // An unchanged value costs no write.
  if (old && old->kind == kind && old->data == wanted.data) return true;
  if (old) wanted.name = old->name;

  // Opening comes before reading because it takes the lock: no other program can replace the file
  // through fopen_update between our read and our write. The old content stays readable, as the
  // new one goes to a neighbour file.
  FILE* const file = COM_CreateDirForFile(FILE_PATH) ? fopen_update(FILE_PATH) : nullptr;
  if (file) ReadFile();  // other programs may have changed other values
  // Must follow ReadFile, which would put the value on disk over the new one.
  s_Key& key = g_keys[TXT_Lower(path)];
  if (key.path.empty()) key.path = path;
  key.values[TXT_Lower(name)] = std::move(wanted);
  return Store(file);
}

// Callers also change the record through its pointer, some of them last of all.
void StoreWindowsAtExit() {
  struct stat info;
  // After a change of generation g_windows still holds places from before it, so they are not
  // written.
  if (g_generation == FS_Generation() && stat(FS_GetWriteRoot().c_str(), &info) == 0) COM_WPOS_Store();
}

}  // namespace

s_REGKEY* REG_Open(const char* path, bool create) {
  Load();
  const std::string clean = KeyPath(path);
  const std::string lower = TXT_Lower(clean);
  if (clean.empty()) return nullptr;
  const auto next = g_keys.lower_bound(lower);
  const bool exists = next != g_keys.end() && (next->first == lower || next->first.starts_with(lower + "\\"));
  if (!exists && !create) return nullptr;
  // In memory only; the empty key reaches the file with the next Store.
  if (!exists) g_keys[lower].path = clean;
  // The handle keeps the caller's spelling, which becomes the heading when SetValue has to add the
  // key; lookups lower it themselves. Each call makes a new handle, which REG_Close deletes.
  return new s_REGKEY{clean};
}

void REG_Close(s_REGKEY* key) { delete key; }

bool REG_Get(s_REGKEY* key, const char* name, void* out, u32* size, int* kind) {
  Load();
  const s_Value* const value = key ? FindValue(TXT_Lower(key->path), name) : nullptr;
  if (!value) return false;
  const u32 room = size ? *size : 0;
  const u32 needed = static_cast<u32>(value->data.size());
  if (size) *size = needed;
  if (kind) *kind = value->kind;
  if (!out) return true;
  // For the text "abc" and a room of 3 this is false, with 4 already in `size` and nothing copied.
  if (needed > room) return false;
  if (needed) memcpy(out, value->data.data(), needed);
  return true;
}

bool REG_Set(s_REGKEY* key, const char* name, int kind, const void* data, u32 size) {
  if (!key || !name || !*name || (!data && size)) return false;
  // A REG_DWORD must have 4 bytes, since DataText and COM_REG_GetDword copy that many without
  // looking at the size.
  if (kind != REG_TEXT && kind != REG_BINARY && (kind != REG_DWORD || size != sizeof(u32))) return false;
  Load();
  return SetValue(key->path, name, kind, data, size);
}

bool COM_REG_GetDword(const char* name, u32* out, u32 def) {
  Load();
  const s_Value* const value = FindValue(TXT_Lower(ROOT_KEY), name);
  const bool found = value && value->kind == REG_DWORD;
  *out = def;
  if (found) memcpy(out, value->data.data(), sizeof *out);
  return found;
}

bool COM_REG_SetDword(const char* name, u32 value) {
  if (!name || !*name) return false;
  Load();
  return SetValue(ROOT_KEY, name, REG_DWORD, &value, sizeof value);
}

void VER_GetVersionInfo(s_VER_Info* out) { *out = {.version = 1000}; }
const char* VER_GetRegistryRoot() { return ROOT_KEY; }
const char* LOG_GetRegistryRoot() { return LOG_KEY; }

s_COM_WPOS* COM_WPOS_GetPtr() {
  Load();
  // The static registers the handler once, at the first call. Exit handlers run in reverse order,
  // so this one still finds g_keys, which was built earlier, alive.
  static const int at_exit = std::atexit(StoreWindowsAtExit);
  (void)at_exit;
  return &g_windows;
}

bool COM_WPOS_Get(u32 slot, i32 rect[4], u32* value) {
  const s_COM_WPOS* const windows = COM_WPOS_GetPtr();
  if (slot >= std::size(windows->slot)) return false;
  const auto& from = windows->slot[slot];
  const i32 edges[4] = {from.l, from.t, from.r, from.b};
  memcpy(rect, edges, sizeof edges);
  if (value) *value = from.value;
  return true;
}

void COM_WPOS_Set(u32 slot, const i32 rect[4], u32 value) {
  s_COM_WPOS* const windows = COM_WPOS_GetPtr();
  if (slot >= std::size(windows->slot)) return;
  windows->slot[slot] = {rect[0], rect[1], rect[2], rect[3], value};
  COM_WPOS_Store();
}

// Does not call Load, which could replace the edited places by those on file.
void COM_WPOS_Store() {
  if (memcmp(&g_windows, &g_stored_windows, sizeof g_windows) == 0) return;
  if (SetValue(ROOT_KEY, WINDOWS, REG_BINARY, &g_windows, sizeof g_windows)) g_stored_windows = g_windows;
}
