/*
 * Parses a text line by line into groups, each with its keys and their values, and then answers
 * queries about one group at a time. Parsing leaves no group selected, so a successful
 * W_CFG_FindGroup has to come before the getters, which share FindValue for the search. Names
 * compare without regard to case, and values stay strings until a getter converts them.
 */
#include "game/core/system/config_tree.h"

#include <cstring>
#include <string_view>

#include "game/core/system/strings.h"

namespace {

constexpr std::string_view BLANKS = " \t\r";

std::string_view WithoutStart(std::string_view text) {
  const size_t start = text.find_first_not_of(BLANKS);
  return start == text.npos ? std::string_view() : text.substr(start);
}
// Text of blanks alone gives npos, and npos + 1 wraps to 0, so the result is empty.
std::string_view WithoutEnd(std::string_view text) { return text.substr(0, text.find_last_not_of(BLANKS) + 1); }

bool SameName(const std::string& a, const char* b) { return W_STR_CompareNoCaseN(a.c_str(), b, -1) == 0; }

// False: a quote that does not end.
bool ReadValues(std::string_view text, std::vector<std::string>* values) {
  // Each round takes one value and stops at the end or at a semicolon. From "a;b" x, 3 ; note come
  // a;b and 3: the quote protects its semicolon, and what stands between it and the comma is
  // dropped. Nothing behind the equals sign still gives one empty value.
  for (;;) {
    text = WithoutStart(text);
    size_t end;
    if (!text.empty() && text[0] == '"') {
      end = text.find('"', 1);
      if (end == text.npos) return false;
      values->emplace_back(text.substr(1, end - 1));
      end = text.find(',', end);  // a note behind the quote does not count
    } else {
      end = text.find_first_of(",;");
      values->emplace_back(WithoutEnd(text.substr(0, end)));
    }
    if (end == text.npos || text[end] == ';') return true;
    text.remove_prefix(end + 1);
  }
}

bool ReadGroup(std::string_view line, std::vector<s_W_CfgGroup>* groups) {
  const size_t end = line.find(']');
  if (end == line.npos) return false;
  const std::string_view name = WithoutEnd(line.substr(1, end - 1));
  if (name.empty()) return false;
  groups->push_back({std::string(name), {}});
  return true;
}

bool ReadLine(std::string_view line, std::vector<s_W_CfgGroup>* groups) {
  line = WithoutStart(line);
  if (line.empty() || line[0] == ';') return true;
  if (line[0] == '=') return false;
  if (line[0] == '[') return ReadGroup(line, groups);
  const size_t equals = line.find('=');
  if (equals == line.npos) return false;
  s_W_CfgKey key{std::string(WithoutEnd(line.substr(0, equals))), {}};
  if (!ReadValues(line.substr(equals + 1), &key.values)) return false;
  if (!groups->empty()) groups->back().keys.push_back(std::move(key));  // a key before the first group is nobody's
  return true;
}

u32 FindValue(const s_W_CfgTree* tree, const char* name, u32 index, const std::string** value) {
  if (tree->selected < 0 || !name) return W_NO_GROUP;
  const s_W_CfgGroup& group = tree->groups[static_cast<size_t>(tree->selected)];
  if (group.keys.empty()) return W_EMPTY;
  // Of several keys with the same name the first one answers.
  for (const s_W_CfgKey& key : group.keys) {
    if (!SameName(key.name, name)) continue;
    if (index >= key.values.size()) return W_OUT_OF_RANGE;
    *value = &key.values[index];
    return W_SUCCESS;
  }
  return W_NOT_FOUND;
}

}  // namespace

// length is an upper bound, since a zero byte ends the text earlier. Lines count from 1, which
// keeps 0 free for success.
u32 W_CFG_Parse(s_W_CfgTree* tree, const char* text, u32 length) {
  *tree = {};
  if (!text) return 0;
  std::string_view rest(text, strnlen(text, length));
  for (u32 line = 1; !rest.empty(); line++) {
    const size_t end = rest.find('\n');
    if (!ReadLine(rest.substr(0, end), &tree->groups)) {
      W_CFG_Release(tree);
      return line;
    }
    if (end == rest.npos) break;
    rest.remove_prefix(end + 1);
  }
  return 0;
}

u32 W_CFG_FindGroup(s_W_CfgTree* tree, const char* group) {
  // A null or unknown name leaves the earlier selection as it was.
  for (size_t i = 0; group && i < tree->groups.size(); i++) {
    if (!SameName(tree->groups[i].name, group)) continue;
    tree->selected = static_cast<i32>(i);
    return W_SUCCESS;
  }
  return W_NOT_FOUND;
}

u32 W_CFG_GetString(const s_W_CfgTree* tree, const char* key, char* buffer, u32* size, u32 index) {
  const std::string* value = nullptr;
  if (const u32 error = FindValue(tree, key, index, &value)) return error;
  // The terminating zero counts: abc needs 4 bytes. The size is written before the check, so a
  // caller who gets W_TOO_SMALL knows what to allocate, and the buffer is untouched.
  const u32 needed = static_cast<u32>(value->size()) + 1, room = *size;
  *size = needed;
  if (room < needed) return W_TOO_SMALL;
  memcpy(buffer, value->c_str(), needed);
  return W_SUCCESS;
}

u32 W_CFG_GetInt(const s_W_CfgTree* tree, const char* key, i32* out, u32 index) {
  const std::string* value = nullptr;
  if (const u32 error = FindValue(tree, key, index, &value)) return error;
  return W_STR_ToInt(out, value->c_str());
}

u32 W_CFG_GetFloat(const s_W_CfgTree* tree, const char* key, float* out, u32 index) {
  const std::string* value = nullptr;
  if (const u32 error = FindValue(tree, key, index, &value)) return error;
  return W_STR_ToFloat(out, value->c_str());
}

void W_CFG_Release(s_W_CfgTree* tree) { *tree = {}; }
