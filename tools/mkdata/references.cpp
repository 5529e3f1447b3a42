/*
 * Checks the names that scene and model texts use against the set of the game's files and gathers
 * a message for each one that leads nowhere. FindLostNames fills one c_Search with that set and
 * hands it the sources one after another; Look cuts a text into lines of words, and Scene or Model
 * picks the names out of them. The game's files and the names looked up both go through Plain, so
 * neither case nor the kind of slash makes a difference. Messages collect in `lost` in the order
 * of sources and lines.
 */
#include "tools/mkdata/references.h"

#include <fstream>
#include <iterator>

#include "base/nearest.h"
#include "engine/files/folder_cache.h"
#include "engine/scene/model_text.h"

namespace {

std::string Plain(const std::string& path) {  // as the game compares paths
  std::string plain = ComposeAccents(path);
  for (char& c : plain) c = c == '\\' ? '/' : static_cast<char>(tolower(static_cast<unsigned char>(c)));
  return plain;
}

std::string WithoutEnding(const std::string& path) {
  const size_t dot = path.rfind('.');
  return dot == path.npos || path.find_first_of("/\\", dot) != path.npos ? path : path.substr(0, dot);
}

class c_Search {
 public:
  explicit c_Search(const std::set<std::string>& made) {
    for (const std::string& path : made) {
      const std::string plain = Plain(path);
      files_.insert(plain);
      // "maps/wall.tga" splits into "maps/wall" and ".tga", and both the whole path and the stem
      // go into the set. A file without an ending gives an empty one here.
      const std::string stem = WithoutEnding(plain), ending = plain.substr(stem.size());
      if (ending == ".tga" || ending == ".bmp" || ending == ".dds") files_.insert(stem);  // as textures are named
    }
  }

  std::vector<std::string> lost;

  void Look(const std::string& source, const std::string& text) {
    source_ = source;
    // The level name belongs to one source; kept over, it would put the next scene's scripts in
    // the wrong folder.
    level_.clear();
    c_ModelText lines(text);
    while (lines.NextStatement()) {
      line_ = lines.Line();
      std::vector<std::string> words;
      while (lines.More()) words.emplace_back(lines.Word());
      if (source.ends_with(".scene"))
        Scene(words);
      else
        Model(words);
    }
  }

 private:
  void Model(const std::vector<std::string>& words) {
    if (words[0] != "material" || words.size() < 3 || words[2].empty()) return;
    const std::string name = WithoutEnding(words[2]);
    if (!HasLetters(name)) return;
    // The set is sorted, so the first entry not below "wall." is "wall.png" if that is there. The
    // dot keeps "wall2.png" from counting as the same name.
    const auto other = files_.lower_bound(Plain(name) + ".");
    if (!files_.contains(Plain(name)) && other != files_.end() && other->starts_with(Plain(name) + "."))
      Lose(*other + " is no texture: the game reads tga, bmp and dds");
    else
      Need("texture", name, "");
  }

  void Scene(const std::vector<std::string>& words) {
    if (words.size() < 2) return;
    if (words[0] == "scene") level_ = words[1];
    const bool model = words[0] == "model" || words[0] == "cover" || words[0] == "scatter" || words[0] == "border";
    if (model && words.size() > 2) Need("model", words[2], words[2].ends_with(".bes") ? "" : ".bes");
    const std::string folder = source_.substr(0, source_.rfind('/') + 1);
    const std::string scripts = folder + "data/" + level_ + "/scripts/";
    for (size_t i = 2; i + 1 < words.size(); i++) {
      const std::string& script = words[i + 1];
      const bool is_name = words[i] == "script" && script.find('\\') == script.npos;
      // The folder for all levels is tried first; only if the script is not there must the level's
      // own folder have it, and the message then names that one.
      if (is_name && !files_.contains(Plain("scripts/" + script + ".scr"))) Need("script", scripts + script, ".scr");
    }
  }

  void Need(const char* kind, const std::string& name, const char* ending) {
    const std::string wanted = Plain(name) + ending;
    if (!HasLetters(name) || files_.contains(wanted)) return;
    const size_t folder = wanted.rfind('/') + 1;
    c_Nearest nearest(wanted.substr(folder));
    // Files of one folder stand together in the sorted set, so the walk starts at the folder's
    // name and ends at the first path outside it. Files in folders below are passed over.
    for (auto at = files_.lower_bound(wanted.substr(0, folder)); at != files_.end(); at++) {
      if (!at->starts_with(wanted.substr(0, folder))) break;
      if (at->find('/', folder) == at->npos && at->ends_with(ending)) nearest.Look(at->substr(folder));
    }
    Lose(std::string("there is no ") + kind + " " + name + nearest.Question());
  }
  // Records its own message on failure, so callers just return and the name is not reported twice.
  bool HasLetters(const std::string& file) {
    std::string name;
    const std::string why = FS_FromHostName(file, &name);
    if (!why.empty()) Lose(why);
    return why.empty();
  }
  void Lose(const std::string& why) { lost.push_back(source_ + "(" + std::to_string(line_) + "): " + why); }

  std::set<std::string> files_;
  std::string source_, level_;
  unsigned line_ = 0;
};

}  // namespace

std::string ComposeAccents(const std::string& path) {
  std::string name;
  return FS_FromHostName(path, &name).empty() ? FS_ToHostName(name) : path;
}

std::vector<std::string> FindLostNames(const std::string& sources, const std::vector<std::string>& found,
                                       const std::set<std::string>& made) {
  c_Search search(made);
  for (const std::string& source : found) {
    if (!source.ends_with(".scene") && !source.ends_with(".bes")) continue;
    std::ifstream in(sources + "/" + source, std::ios::binary);
    search.Look(source, {std::istreambuf_iterator<char>(in), {}});
  }
  // A member is not moved out by a plain return; without std::move the list would be copied.
  return std::move(search.lost);
}
