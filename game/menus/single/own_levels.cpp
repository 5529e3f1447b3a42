/*
 * Keeps the list of the editor's levels in one ini file, where a level is known by its scene.
 * Nothing is held in memory between calls: the functions read the whole file afresh, and
 * GMENU_SetOwnLevel writes it anew as a whole. Changes made by hand to its comments or extra keys
 * are therefore lost at the next save.
 */
#include "game/menus/single/own_levels.h"

#include <algorithm>
#include <array>
#include <vector>

#include "engine/core/text_helpers.h"
#include "engine/core/utf8.h"
#include "engine/files/ini.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"

namespace {

constexpr const char* CAMPAIGN_GROUP = "Campaign";
// The limit applies to adding; levels already listed can still be changed or removed when it is
// reached.
constexpr int MOST = 256;
// The order is that of the values on a line of the file; VALUES is their number.
enum e_Value { NAME, DESCRIPTION, SCENE, SHOWN, PICTURE, VALUES };
using t_Level = std::array<std::string, VALUES>;

std::vector<t_Level> Read() {
  std::vector<t_Level> levels;
  s_COM_IFB ini;
  if (!FS_FileExists(GMENU_OWN_LEVELS) || !COM_IFB_Init(&ini, GMENU_OWN_LEVELS)) return levels;
  // Exactly five values make a level. This passes over the keys "name" and "own" in the same
  // group, and the copy can't overrun the array.
  for (const s_COM_IFB_Group& group : ini.groups)
    for (const s_COM_IFB_Key& key : group.keys)
      if (group.name == CAMPAIGN_GROUP && key.values.size() == VALUES)
        std::ranges::copy(key.values, levels.emplace_back().begin());
  for (t_Level& level : levels)  // an earlier version has written them as 8-bit texts
    for (const e_Value value : {NAME, DESCRIPTION}) level[value] = TXT_AsUtf8(level[value]);
  return levels;
}

std::string OnOneLine(std::string text) {
  // A line break in a description would split the entry, so control characters become spaces.
  // Without the cast, the bytes of UTF-8 letters would be negative where char is signed and be
  // replaced, too.
  std::ranges::replace_if(
      text, [](char letter) { return static_cast<unsigned char>(letter) < ' '; }, ' ');
  return COM_IFB_Escape(text);
}

auto Find(std::vector<t_Level>& levels, const std::string& scene) {
  return std::ranges::find_if(
      levels, [&](const t_Level& level) { return COM_TXT_strings_same(level[SCENE].c_str(), scene.c_str()); });
}

// What a name can end with: the file alone, or with its folders.
std::array<std::string, 2> InBrackets(const std::string& scene) {
  // For levels\one\a.sco these are " (a)" and " (levels\one\a)". Without a folder both are the
  // same, as rfind then gives npos and npos + 1 is 0.
  const std::string file = TXT_AsUtf8(scene.substr(0, scene.rfind('.')));
  return {" (" + file.substr(file.rfind('\\') + 1) + ")", " (" + file + ")"};
}

}  // namespace

s_GMENU_OwnLevel GMENU_FindOwnLevel(const std::string& scene) {
  std::vector<t_Level> levels = Read();
  const auto found = Find(levels, scene);
  if (found == levels.end()) return {};
  return {(*found)[NAME], (*found)[DESCRIPTION], (*found)[PICTURE]};
}

// A copy's name says which file it is.
std::string GMENU_FreeOwnName(const std::string& scene, const std::string& name) {
  const std::vector<t_Level> levels = Read();
  // Looks for another scene with exactly this name; the scene's own entry doesn't count, so saving
  // it again keeps its name.
  const auto owner_of = [&](const std::string& wanted) {
    return std::ranges::find_if(levels, [&](const t_Level& level) {
      return level[NAME] == wanted && !COM_TXT_strings_same(level[SCENE].c_str(), scene.c_str());
    });
  };
  const auto owner = owner_of(name);
  if (owner == levels.end()) return name;
  // A copy shouldn't gather brackets. If scene b brings "Cave (a)" and a owns that, the bracket
  // goes and "Cave" is tried: b gets it if it is free, else "Cave (b)". The name gets shorter each
  // time, so the recursion ends.
  for (const std::string& bracket : InBrackets((*owner)[SCENE]))
    if (name.ends_with(bracket)) return GMENU_FreeOwnName(scene, name.substr(0, name.size() - bracket.size()));
  const auto [short_file, whole_file] = InBrackets(scene);
  // The file name alone is enough unless another level has that name as well; then the folders are
  // added.
  return name + (owner_of(name + short_file) == levels.end() ? short_file : whole_file);
}

bool GMENU_SetOwnLevel(const std::string& scene, const s_GMENU_OwnLevel& level) {
  std::vector<t_Level> levels = Read();
  auto found = Find(levels, scene);
  // An empty name asks for removal, and here there is nothing to remove.
  if (level.name.empty() && found == levels.end()) return true;
  if (found == levels.end()) {
    if (levels.size() == MOST) return false;
    found = levels.insert(levels.end(), t_Level());
  }
  *found = {level.name, level.description, scene, "1", level.picture};
  if (level.name.empty()) levels.erase(found);
  // Without levels the file goes too, so that the menus no longer find a campaign definition
  // there.
  if (levels.empty()) return FS_Delete(GMENU_OWN_LEVELS);
  std::string text =
      "; Levels of the editor's scenes; it writes this file when they are saved.\n"
      "; number = name, description, scene, shown in the menus, picture\n[Campaign]\nname = own\nown = 1\n";
  for (size_t i = 0; i < levels.size(); i++) {
    // Keys are counted anew: when 1 is removed, the former 2 takes its number.
    text += std::to_string(i) + " = ";
    for (int value = 0; value < VALUES; value++) text += (value ? ", " : "") + OnOneLine(levels[i][value]);
    text += '\n';
  }
  return fwriteall_safe(GMENU_OWN_LEVELS, text.data(), text.size());
}
