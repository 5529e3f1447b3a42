/*
 * Holds the lookups behind the editor's tools: a table that loads each named model once, the item
 * groups parsed from a text file, a recursive folder walk and a reader of hexadecimal endings. The
 * model table and the group list are globals that keep their content between calls. Indices from
 * FindOrLoad stay valid until Release empties the table.
 */
#include "game/editor/dialogs/editor_files.h"

#include <charconv>
#include <cstring>
#include <sstream>

#include "base/format.h"
#include "engine/core/text_helpers.h"
#include "engine/desktop/system.h"
#include "engine/files/paths.h"
#include "engine/scene/model_file.h"
#include "engine/scene/node.h"

c_ED_NamedModelTable ED_preview_models;
std::vector<s_ED_ItemGroup> ED_item_groups;

// Searches linearly by name before it loads. A failed load leaves no entry, so the next call with
// that name tries the file again.
i32 c_ED_NamedModelTable::FindOrLoad(const char* name) {
  for (size_t i = 0; i < models.size(); i++)
    if (COM_TXT_strings_same(models[i].name.c_str(), name)) return static_cast<i32>(i);
  s_NOD* loaded = BES_Load(name, 0);
  if (!loaded) return -1;
  models.push_back({loaded, BES_NOD_Duplicate(loaded, nullptr, false, 0), name});
  return static_cast<i32>(models.size() - 1);
}

void c_ED_NamedModelTable::Release() {
  for (const s_ED_NamedModel& model : models) {
    BES_ReleaseNOD(model.copy);
    BES_ReleaseNOD(model.loaded);
  }
  models.clear();
}

// A line: the name, a count, that many pairs of numbers.
bool ED_ITEMGRP_Load() {
  constexpr i32 MOST_ITEMS = 10000;
  ED_item_groups.clear();
  std::vector<u8> bytes;
  if (!FS_ReadAll("dev\\editor\\itemgrps.ini", &bytes)) return false;
  std::istringstream text(std::string(bytes.begin(), bytes.end()));
  // Fields are split at white space, so a name cannot contain any. "trees 2 5 1 7 3" gives the
  // group trees with the pairs (5, 1) and (7, 3). A group is added only after its last pair was
  // read.
  for (s_ED_ItemGroup group; text >> group.name;) {
    i32 count = 0;
    // Checked before the resize, so a damaged count cannot ask for a huge or negative size.
    if (!(text >> count) || count < 1 || count > MOST_ITEMS) return false;
    group.items.resize(static_cast<size_t>(count));
    for (auto& [first, second] : group.items)
      if (!(text >> first >> second)) return false;
    ED_item_groups.push_back(group);
  }
  return true;
}

void ED_WalkFilesByExtension(const char* folder, const char* pattern,
                             const std::function<void(const char* folder, const s_FINDDATA&)>& found) {
  for (const s_FINDDATA& file : FindFiles(FMT_Text("%s\\*.*", folder).c_str())) {
    // The leading dot covers "." and "..", which would make the recursion endless; a linked folder
    // could lead back to one above it.
    if (file.name[0] == '.' || file.attributes & FILE_LINKED_FOLDER) continue;
    if (file.attributes & FILE_FOLDER)
      ED_WalkFilesByExtension(FMT_Text("%s\\%s", folder, file.name).c_str(), pattern, found);
    else if (COM_TXT_strings_same(strrchr(file.name, '.'), strrchr(pattern, '.')))
      found(folder, file);
  }
}

bool ED_ParseTrailingHex64(const char* text, u64* out) {
  constexpr size_t MOST_DIGITS = 16;
  std::string_view digits = text;
  // Where every char is a digit, find_last_not_of gives npos and adding 1 wraps to 0, so the whole
  // text stays. In "tex_1A2B" the underscore is at 3, four chars go and 1A2B is left, which is
  // 6699.
  digits.remove_prefix(digits.find_last_not_of("0123456789abcdefABCDEF") + 1);
  // Keeps the last 16 digits, which is what fits into 64 bits.
  if (digits.size() > MOST_DIGITS) digits.remove_prefix(digits.size() - MOST_DIGITS);
  *out = 0;
  std::from_chars(digits.data(), digits.data() + digits.size(), *out, 16);
  return !digits.empty();
}
