/*
 * Checks references by number across the source files in two steps. Readers chosen by path feed
 * one c_Numbers, which keeps the numbers each kind gives and a list of the places that use one.
 * Only when every file is read are the two compared, so a definition may stand in a later file
 * than its use. Weapons and items both give and use numbers, texts and sounds only give them, and
 * scenes only use them.
 */
#include "tools/mkdata/numbers.h"

#include <algorithm>
#include <fstream>
#include <iterator>
#include <map>
#include <set>
#include <utility>

#include "base/format.h"
#include "engine/core/text_table.h"
#include "engine/core/utf8.h"
#include "engine/files/ini.h"
#include "engine/scene/model_text.h"
#include "tools/mkdata/weapons.h"

namespace {

constexpr char WEAPON[] = "weapon", MISSILE[] = "missile", AMMUNITION[] = "ammunition", ITEM[] = "item",
               TEXT[] = "text", SOUND[] = "sound";

// Which value of a command or key is a number of that kind.
struct s_Place {
  std::string_view word;
  // Counted from 0 behind the word, so in "w_new 5 12 13" value 0 is the weapon's own number and
  // values 1 and 2 are texts.
  size_t value;
  const char* kind;
};
constexpr std::pair<std::string_view, const char*> GIVERS[] = {
    {"w_new", WEAPON}, {"m_new", MISSILE}, {"a_ammotype", AMMUNITION}};
constexpr s_Place USED[] = {
    // of weapons
    {"w_new", 1, TEXT},
    {"w_new", 2, TEXT},
    {"w_magazine", 1, AMMUNITION},
    {"w_b_new", 1, TEXT},
    {"w_b_shot", 1, MISSILE},
    {"w_b_shot_snd", 0, SOUND},
    {"w_b_shot_snd", 1, SOUND},
    {"w_b_shot_snd", 2, SOUND},
    {"w_b_snd", 0, SOUND},
    {"w_b_snd", 1, SOUND},
    {"w_b_snd", 2, SOUND},
    {"a_ammotype", 1, TEXT},
    {"a_ammotype_isweap", 0, AMMUNITION},
    {"a_ammotype_isweap", 1, WEAPON},
    // of items
    {"weap", 0, WEAPON},
    {"ammo", 0, AMMUNITION},
    {"ammo", 2, WEAPON},
    {"name", 0, TEXT},  // or the name itself
};

class c_Numbers {
 public:
  void Give(const char* kind, std::string_view number) {
    i32 value = 0;
    if (FMT_ReadInt(std::string(number).c_str(), &value)) given_[kind].insert(value);
  }
  // Zero stands for "none" and is not looked up. What does not read as a number is passed over
  // too, which lets "name" hold the name itself.
  void Use(const std::string& source, u32 line, const char* kind, std::string_view number) {
    i32 value = 0;  // none
    if (FMT_ReadInt(std::string(number).c_str(), &value) && value) used_.push_back({source, line, kind, value});
  }
  // What stands behind a command or key.
  template <class T>
  void UseAll(const std::string& source, u32 line, std::string_view word, const std::vector<T>& values) {
    for (const s_Place& place : USED)
      if (place.word == word && place.value < values.size()) {
        const std::string_view value = values[place.value];
        // Cuts off a comment that sticks to the value: "12;old" and "12//old" both become "12".
        // Without either mark both finds answer npos, and substr keeps all of it.
        Use(source, line, place.kind, value.substr(0, std::min(value.find(';'), value.find("//"))));
      }
  }
  std::vector<std::string> FindLost() {
    std::vector<std::string> lost;
    for (const s_Use& use : used_)
      if (!given_[use.kind].contains(use.number))
        lost.push_back(FMT_Text("%s(%d): there is no %s %d", use.source, use.line, use.kind, use.number));
    return lost;
  }

 private:
  struct s_Use {
    std::string source;
    u32 line;
    const char* kind;
    i32 number;
  };
  // The keys are views, compared by their letters; they stay valid because the kinds passed in are
  // constants of this file.
  std::map<std::string_view, std::set<i32>> given_;
  std::vector<s_Use> used_;
};

void ReadWeapons(const std::string& source, const std::string& text, c_Numbers* numbers) {
  for (const s_WeaponCommand& command : SplitWeapons(text)) {
    for (const auto& [word, kind] : GIVERS)
      if (word == command.name && !command.values.empty()) numbers->Give(kind, command.values[0]);
    numbers->UseAll(source, command.line, command.name, command.values);
  }
}

void ReadItems(const std::string& source, const std::string& text, c_Numbers* numbers) {
  s_COM_IFB ini;
  COM_IFB_InitText(&ini, text.data(), text.size());
  for (const s_COM_IFB_Group& group : ini.groups) {
    // The group's name is the item's number; a name that is no number gives nothing.
    numbers->Give(ITEM, group.name);
    for (const s_COM_IFB_Key& key : group.keys)
      numbers->UseAll(source, static_cast<u32>(key.line), key.name, key.values);
  }
}

void ReadFirstWords(std::string_view text, const char* kind, c_Numbers* numbers) {
  // Each round drops one line with its line end. For "5 a\n7 b" that is 4 characters, then the
  // last 3: without a line end the min picks size() - 1, plus 1. The test for empty text must come
  // first, or size() - 1 would wrap around.
  for (text = TXT_SkipMark(text); !text.empty(); text.remove_prefix(std::min(text.find('\n'), text.size() - 1) + 1))
    numbers->Give(kind, text.substr(0, text.find_first_of(" \t@\r\n")));
}

void ReadScene(const std::string& source, const std::string& text, c_Numbers* numbers) {
  c_ModelText lines(text);
  while (lines.NextStatement()) {
    std::vector<std::string> words;
    while (lines.More()) words.emplace_back(lines.Word());
    // The size is tested before words[0], so a statement without words is not touched. "item"
    // counts from the fourth word on, and only with a word behind it.
    for (size_t i = 3; i + 1 < words.size() && words[0] == "model"; i++)
      if (words[i] == "item") numbers->Use(source, lines.Line(), ITEM, words[i + 1]);
  }
}

}  // namespace

std::vector<std::string> FindLostNumbers(const std::string& sources, const std::vector<std::string>& found) {
  c_Numbers numbers;
  // Built-in texts count as given, so texts.txt need not repeat them.
  for (const s_TXT_Row& row : TXT_BuiltIn()) numbers.Give(TEXT, std::to_string(row.number));
  for (const std::string& source : found) {
    const bool is_sounds = source.starts_with("snd2/") && source.ends_with(".txt");
    const bool is_scene = source.ends_with(".scene");
    if (!is_scene && !is_sounds && !source.starts_with("ini/")) continue;
    std::ifstream in(sources + "/" + source, std::ios::binary);
    const std::string text(std::istreambuf_iterator<char>(in), {});
    if (source == "ini/weapons.txt") ReadWeapons(source, text, &numbers);
    if (source == "ini/items.txt") ReadItems(source, text, &numbers);
    if (source == "ini/txt/texts.txt") ReadFirstWords(text, TEXT, &numbers);
    if (is_sounds) ReadFirstWords(text, SOUND, &numbers);
    if (is_scene) ReadScene(source, text, &numbers);
  }
  return numbers.FindLost();
}
