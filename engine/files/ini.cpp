/*
 * Parses ini text into groups, keys and values and answers searches by name or number. ForEachLine
 * cuts the text, ReadLine sorts each line, and AddNamed stores groups and keys in file order
 * beside a map from lower-case name to list index. FindNamed searches these maps and logs a
 * repeated name when it is asked for. A syntax error empties the result and leaves only its place
 * and words. INI_read_file uses the same line reader, but packs the matching lines into flat
 * records.
 */
#include "engine/files/ini.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "base/codepage.h"
#include "base/format.h"
#include "engine/core/messages.h"
#include "engine/core/text_helpers.h"
#include "engine/core/utf8.h"
#include "engine/files/paths.h"
#include "engine/files/text_lines.h"

namespace {

// "\r" is among them, so lines that end in "\r\n" lose it; "\n" is not, as it parts the lines.
constexpr std::string_view BLANKS = " \t\r\v\f";

std::string_view Trim(std::string_view text) {
  const size_t first = text.find_first_not_of(BLANKS);
  if (first == text.npos) return {};
  return text.substr(first, text.find_last_not_of(BLANKS) - first + 1);
}

// A backslash outside of a value's first or last blanks keeps them.
std::string KeptBlanks(std::string value) {
  const size_t first = value.find_first_not_of('\\'), last = value.find_last_not_of('\\');
  if (first == value.npos) return value;
  if (last + 1 < value.size() && value[last] == ' ') value.pop_back();
  if (first > 0 && value[first] == ' ') value.erase(0, 1);
  return value;
}

// "\," is a comma inside a value, any other backslash is itself.
std::vector<std::string> SplitValues(std::string_view text) {
  std::vector<std::string> values;
  std::string value;
  // Runs one step past the end to store the last value, so even an empty text gives one value.
  // "a\,b, c" gives "a,b" and "c".
  for (size_t i = 0; i <= text.size(); i++) {
    if (i == text.size() || text[i] == ',') {
      // Trimmed before the backslashes go, else the blanks they keep would be lost too.
      values.push_back(KeptBlanks(std::string(Trim(value))));
      value.clear();
    } else {
      if (text[i] == '\\' && i + 1 < text.size() && text[i + 1] == ',') i++;
      value += text[i];
    }
  }
  return values;
}

struct s_Line {
  enum class e_kind { nothing, group, key, error } kind = e_kind::nothing;
  // A view into the caller's text; it must be copied before that text goes.
  std::string_view name;
  std::string_view values;
  const char* error = "";
  size_t column = 0;
};

s_Line ReadLine(std::string_view line) {
  using enum s_Line::e_kind;
  const std::string_view text = Trim(line);
  // An empty result of Trim does not point into the line, so no distance is taken from it.
  const size_t start = text.empty() ? 0 : static_cast<size_t>(text.data() - line.data());
  if (text.empty() || text[0] == ';' || text.starts_with("//")) return {};
  if (text[0] == '[') {
    const size_t end = text.find(']');
    if (end == text.npos) return {error, {}, {}, "\"]\" is missing", start + text.size()};
    // Whatever follows the bracket is ignored.
    return {group, Trim(text.substr(1, end - 1)), {}, "", start};
  }
  const size_t equals = text.find('=');
  if (equals == text.npos) return {error, {}, {}, "\"=\" is missing", start + text.size()};
  // Only the first "=" parts name and values; later ones belong to the values.
  return {key, Trim(text.substr(0, equals)), text.substr(equals + 1), "", start};
}

// Calls `take` for each line until it answers false.
template <class F>
void ForEachLine(std::string_view text, F take) {
  text = TXT_SkipMark(text);
  for (int number = 1; !text.empty(); number++) {
    const size_t end = std::min(text.find('\n'), text.size());
    if (!take(number, ReadLine(text.substr(0, end)))) return;
    text.remove_prefix(std::min(end + 1, text.size()));
  }
}

template <class T>
void AddNamed(std::vector<T>* list, t_COM_IFB_Places* places, T named) {
  // The map keeps the place of the first of a name and the line of the second; all of them still
  // go into the list. An index, unlike a pointer, stays right while the list grows.
  const auto [place, is_new] = places->try_emplace(TXT_Lower(named.name.c_str()), list->size());
  if (!is_new && !place->second.again) place->second.again = named.line;
  list->push_back(std::move(named));
}

void Complain(const std::string& path, int line, const std::string& why) {
  LOG_BadFile(FMT_Text("%s, line %d", path, line).c_str(), why);
}

std::string Shown(const s_COM_IFB_Group& group) { return "[" + group.name + "]"; }
std::string Shown(const s_COM_IFB_Key& key) { return key.name; }

template <class T>
const T* FindNamed(const s_COM_IFB* ifb, const std::vector<T>& list, const t_COM_IFB_Places& places, const char* name) {
  const auto found = name ? places.find(TXT_Lower(name)) : places.end();
  if (found == places.end()) return nullptr;
  const auto [place, again] = found->second;
  // Text read from memory has no path to complain with, so its repeats go untold.
  if (again && !ifb->path.empty())
    Complain(ifb->path, again, FMT_Text("%s stands in line %d already", Shown(list[place]), list[place].line));
  return &list[place];
}

const s_COM_IFB_Group* FindGroup(const s_COM_IFB* ifb, const char* group) {
  return FindNamed(ifb, ifb->groups, ifb->places, group);
}

// Searches the first group of that name only, so keys under a repeated heading are not found by
// name.
const s_COM_IFB_Key* FindKey(const s_COM_IFB* ifb, const char* group, const char* key) {
  const s_COM_IFB_Group* const found = FindGroup(ifb, group);
  return found ? FindNamed(ifb, found->keys, found->places, key) : nullptr;
}

template <class T>
bool ReadNumber(const std::string& path, const s_COM_IFB_Key& key, size_t n, T* out) {
  if (n >= key.values.size()) return false;
  const std::string& value = key.values[n];
  // Comments behind a value are cut here, not in the parser: "12;old" is read as 12, while the
  // getters for text give the whole value.
  const std::string text = value.substr(0, std::min(value.find(';'), value.find("//")));
  constexpr bool WHOLE = std::is_integral_v<T>;
  bool good;
  if constexpr (WHOLE)
    good = FMT_ReadInt(text.c_str(), reinterpret_cast<i32*>(out));
  else
    good = FMT_ReadFloat(text.c_str(), out);
  // An empty text counts as missing and is not complained of.
  if (good || text.empty()) return good;
  Complain(path, key.line, FMT_Text("%s: \"%.40s\" is no %snumber", key.name, text, WHOLE ? "whole " : ""));
  return false;
}

// The format "isf" makes 4 + 64 + 4 = 72 bytes, with fields at 0, 4 and 68.
u32 FieldSize(char kind) { return kind == 's' ? 64 : 4; }

void PackRecord(const char* path, const char* format, const s_COM_IFB_Key& record, u8* out) {
  // The caller hands over zeroed bytes: fields without a value stay 0, and the 64th byte ends a
  // text that was cut at 63.
  for (size_t i = 0; format[i] && i < record.values.size(); out += FieldSize(format[i++])) {
    if (format[i] == 's') strncpy(reinterpret_cast<char*>(out), record.values[i].c_str(), 63);
    if (format[i] == 'i') ReadNumber(path, record, i, reinterpret_cast<i32*>(out));
    if (format[i] == 'f') ReadNumber(path, record, i, reinterpret_cast<float*>(out));
  }
}

}  // namespace

bool COM_IFB_InitText(s_COM_IFB* ifb, const char* text, size_t size) {
  COM_IFB_Release(ifb);
  ForEachLine({text, size}, [&](int number, const s_Line& line) {
    s_Line::e_kind kind = line.kind;
    const char* error = line.error;
    // Also keeps groups.back() below from meeting an empty list.
    if (kind == s_Line::e_kind::key && ifb->groups.empty()) {
      kind = s_Line::e_kind::error;
      error = "A key stands before the first group";
    }
    if (kind == s_Line::e_kind::error) {
      ifb->error = error;
      ifb->error_line = number;
      ifb->error_column = static_cast<int>(line.column) + 1;
      // A file with an error gives no groups at all, not even those before it.
      ifb->groups.clear();
      ifb->places.clear();
      return false;
    }
    if (kind == s_Line::e_kind::group) AddNamed(&ifb->groups, &ifb->places, {std::string(line.name), {}, number});
    if (kind == s_Line::e_kind::key) {
      s_COM_IFB_Group& group = ifb->groups.back();
      AddNamed(&group.keys, &group.places, {std::string(line.name), SplitValues(line.values), number});
    }
    return true;
  });
  return ifb->error.empty();
}

bool COM_IFB_Init(s_COM_IFB* ifb, const char* path) {
  COM_IFB_Release(ifb);
  std::vector<u8> bytes;
  if (!FS_ReadAll(path, &bytes)) return false;
  const bool read = COM_IFB_InitText(ifb, reinterpret_cast<const char*>(bytes.data()), bytes.size());
  // Set last, because COM_IFB_InitText releases the old contents and the path with them. A missing
  // file returns above and leaves `error` empty, by which callers tell it from a syntax error.
  ifb->path = path;
  return read;
}

bool COM_IFB_InitOptional(s_COM_IFB* ifb, const char* path) {
  const bool read = COM_IFB_Init(ifb, path);
  if (!ifb->error.empty()) Complain(path, ifb->error_line, ifb->error);
  return read;
}

std::string COM_IFB_Escape(const std::string& text) {
  std::string escaped;
  for (const char c : text) {
    if (c == ',') escaped += '\\';
    escaped += c;
  }
  const size_t first = text.find_first_not_of('\\'), last = text.find_last_not_of('\\');
  if (first != text.npos && text[first] == ' ') escaped.insert(0, 1, '\\');
  if (first != text.npos && text[last] == ' ') escaped += '\\';
  if (escaped.ends_with('\\')) escaped += ' ';  // else it would belong to the comma that follows
  return escaped;
}

bool COM_IFB_GetError(const s_COM_IFB* ifb, int* line, int* column, char* text, u32 size) {
  if (ifb->error.empty()) return false;
  if (line) *line = ifb->error_line;
  if (column) *column = ifb->error_column;
  return !text || COM_TXT_CopyOut(ifb->error, text, size);
}

void COM_IFB_ShowError(const s_COM_IFB* ifb, const char* path) {
  // Without a syntax error there is no line to show, as when the file is missing.
  if (ifb->error.empty()) return COM_message("Error reading '%s'\nUndefined error", path);
  COM_message("Error reading '%s'\nLine: %d  Column: %d\n%s", path, ifb->error_line, ifb->error_column, ifb->error);
}

int COM_IFB_GetNumGroups(const s_COM_IFB* ifb) { return static_cast<int>(ifb->groups.size()); }

// Counts by place in the file, so a repeated group shows up here, while a search by its name gives
// the first.
bool COM_IFB_GetNthGroup(const s_COM_IFB* ifb, int n, char* name, u32 size) {
  if (n < 0 || n >= COM_IFB_GetNumGroups(ifb)) return false;
  return COM_TXT_CopyOut(ifb->groups[static_cast<size_t>(n)].name, name, size);
}

bool COM_IFB_GroupExists(const s_COM_IFB* ifb, const char* group) { return FindGroup(ifb, group) != nullptr; }

bool COM_IFB_GetGroupNthKey(const s_COM_IFB* ifb, const char* group, int n, char* key, u32 size) {
  const s_COM_IFB_Group* const found = FindGroup(ifb, group);
  if (!found || n < 0 || static_cast<size_t>(n) >= found->keys.size()) return false;
  return COM_TXT_CopyOut(found->keys[static_cast<size_t>(n)].name, key, size);
}

int COM_IFB_GetGroupKeyNumParams(const s_COM_IFB* ifb, const char* group, const char* key) {
  const s_COM_IFB_Key* const found = FindKey(ifb, group, key);
  return found ? static_cast<int>(found->values.size()) : 0;
}

bool COM_IFB_GetGroupKeyNthParam(const s_COM_IFB* ifb, const char* group, const char* key, int n, char* text,
                                 u32 size) {
  const s_COM_IFB_Key* const found = FindKey(ifb, group, key);
  if (!found || n < 0 || static_cast<size_t>(n) >= found->values.size()) return false;
  return COM_TXT_CopyOut(found->values[static_cast<size_t>(n)], text, size);
}

void COM_IFB_Release(s_COM_IFB* ifb) { *ifb = {}; }

void COM_IFB_Complain(const s_COM_IFB* ifb, const char* group, const char* key, const std::string& why) {
  const s_COM_IFB_Group* const found = FindGroup(ifb, group);
  // Without a group there is no line to name, so only the file is logged.
  if (!found) return LOG_BadFile(ifb->path.c_str(), why);
  const s_COM_IFB_Key* const at = FindKey(ifb, group, key);
  Complain(ifb->path, at ? at->line : found->line, why);
}

bool COM_IFB_WantFile(const s_COM_IFB* ifb, const char* group, const char* key, const std::string& file) {
  if (FS_FileExists(file.c_str())) return true;
  COM_IFB_Complain(ifb, group, key, FMT_Text("wants %s, which is missing", file));
  return false;
}

void COM_IFB_TellRepeated(const s_COM_IFB* ifb) {
  // The search is made for its side effect: FindNamed logs the repeat. Repeated keys are not
  // looked for.
  for (const s_COM_IFB_Group& group : ifb->groups) FindGroup(ifb, group.name.c_str());
}

template <class T>
bool COM_IFB_GetNumber(const s_COM_IFB* ifb, const s_COM_IFB_Key& key, int n, T* out) {
  // A negative n turns into a huge size_t and fails as past the end.
  return ReadNumber(ifb->path, key, static_cast<size_t>(n), out);
}
// The template's body is not in the header, so callers can link only the types named here; a new
// type needs its own line.
template bool COM_IFB_GetNumber(const s_COM_IFB*, const s_COM_IFB_Key&, int, i32*);
template bool COM_IFB_GetNumber(const s_COM_IFB*, const s_COM_IFB_Key&, int, u32*);
template bool COM_IFB_GetNumber(const s_COM_IFB*, const s_COM_IFB_Key&, int, float*);

template <class T>
bool COM_IFB_GetNumber(const s_COM_IFB* ifb, const char* group, const char* key, int n, T* out) {
  const s_COM_IFB_Key* const found = FindKey(ifb, group, key);
  return found && COM_IFB_GetNumber(ifb, *found, n, out);
}
template bool COM_IFB_GetNumber(const s_COM_IFB*, const char*, const char*, int, i32*);
template bool COM_IFB_GetNumber(const s_COM_IFB*, const char*, const char*, int, u32*);
template bool COM_IFB_GetNumber(const s_COM_IFB*, const char*, const char*, int, float*);

bool INI_read_file(const char* path, const char* record, const char* format, void** out, u32* count) {
  *out = nullptr;
  *count = 0;
  u32 record_size = 0;
  for (const char* kind = format; *kind; kind++) record_size += FieldSize(*kind);
  std::vector<u8> bytes, records;
  if (!FS_ReadAll(path, &bytes)) return false;
  // Groups are not told apart, and a bad line is logged and passed over, where COM_IFB_InitText
  // would stop.
  ForEachLine({reinterpret_cast<const char*>(bytes.data()), bytes.size()}, [&](int number, const s_Line& line) {
    if (line.kind == s_Line::e_kind::error) Complain(path, number, line.error);
    if (line.kind != s_Line::e_kind::key || !COM_TXT_strings_same(std::string(line.name).c_str(), record)) return true;
    records.resize(records.size() + record_size);
    // The pointer is taken after the resize, which may move the records and fills the new bytes
    // with zeros.
    PackRecord(path, format, {record, SplitValues(line.values), number}, records.data() + records.size() - record_size);
    ++*count;
    return true;
  });
  if (*count == 0) return false;
  *out = malloc(records.size());
  // Copied out of the vector, since INI_release gives the block to free.
  memcpy(*out, records.data(), records.size());
  return true;
}

void INI_release(void* records) { free(records); }
