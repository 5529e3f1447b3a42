// Builds the game's data from its sources: whatever changed since the last time, and nothing else.
#include <algorithm>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <map>
#include <set>
#include <sstream>

#include "base/codepage.h"
#include "engine/core/utf8.h"
#include "engine/files/folder_cache.h"
#include "engine/files/user_folder.h"
#include "tools/mkdata/make.h"
#include "tools/mkdata/numbers.h"
#include "tools/mkdata/references.h"

namespace fs = std::filesystem;

namespace {

constexpr char HELP[] =
    "mkdata SOURCES GAME [WRITTEN | --user]\n"
    "\n"
    "Makes the folder GAME from the sources: texts and models are copied or written out, pictures drawn, scenes,\n"
    "key frames and scripts compiled. What GAME holds besides is removed. When a level or model changes, the level\n"
    "caches in WRITTEN, the folder that the game writes to, go too, and what the editor has saved there is named.\n"
    "\n"
    "  --user   WRITTEN is the user's data folder, as for the game without --write\n"
    "  --help   this text\n";

struct s_Rule {
  const char* end;              // of the source's path; the first that fits holds
  bool (*make)(c_Making*);      // null: the file is for readers, or part of others
  const char* parts = nullptr;  // files with this ending belong to it: when one changes, it is made anew
};
constexpr s_Rule RULES[] = {
    {".md", nullptr},
    {".inc", nullptr},
    {".scr", nullptr},  // compiled by hand, beside its source
    {".h", MAKE_Link},
    {"ini/txt/texts.txt", MAKE_Texts},
    {".c", MAKE_Script, ".h"},
    {"ini/weapons.txt", MAKE_Weapons},
    {"ini/mp/vip.txt", MAKE_WindowsText},
    {".faces", MAKE_Faces},
    {".bes", MAKE_Model, ".inc"},
    {".keys", MAKE_Keys},
    {".moves", MAKE_Moves},
    {"pictures.txt", MAKE_Pictures},
    {"recordings.txt", MAKE_Recordings, ".xtl"},
    {"lengths.txt", MAKE_Lengths},
    {".scene", MAKE_Scene},
    {".calibration", MAKE_Calibration},
    {"", MAKE_Copy},
};

const s_Rule& RuleFor(const std::string& path) {
  for (const s_Rule& rule : RULES)
    if (path.ends_with(rule.end)) return rule;
  return RULES[0];
}

u64 TimeOf(const fs::path& file) {
  std::error_code error;
  const auto time = fs::last_write_time(file, error);
  return error ? 0 : static_cast<u64>(time.time_since_epoch().count());
}

std::string ReadFile(const fs::path& file) {
  std::ifstream in(file, std::ios::binary);
  return {std::istreambuf_iterator<char>(in), {}};
}

// What was made of each source, and from which state of it: a text file beside the game's folder.
struct s_Record {
  u64 stamp = 0;
  std::vector<std::string> made;
};
using t_Records = std::map<std::string, s_Record>;

t_Records ReadRecords(const fs::path& file) {
  t_Records records;
  std::ifstream in(file);
  for (std::string line; std::getline(in, line);) {
    std::istringstream words(line);
    std::string source, made;
    s_Record record;
    std::getline(words, source, '\t');
    words >> record.stamp;
    words.ignore();
    while (std::getline(words, made, '\t')) record.made.push_back(made);
    records[source] = record;
  }
  return records;
}

bool WriteRecords(const fs::path& file, const t_Records& records) {
  std::ofstream out(file);
  for (const auto& [source, record] : records) {
    out << source << '\t' << record.stamp;
    for (const std::string& made : record.made) out << '\t' << made;
    out << '\n';
  }
  return static_cast<bool>(out.flush());
}

class c_Builder {
 public:
  c_Builder(fs::path sources, fs::path game, fs::path written)
      : sources_(std::move(sources)), game_(std::move(game)), written_(std::move(written)) {}

  bool Run() {
    std::error_code error;
    fs::create_directories(game_, error);
    if (!fs::is_directory(sources_) || !fs::is_directory(game_)) return Tell("no such folder");
    const fs::path list = game_.string() + ".made";
    const t_Records before = ReadRecords(list);
    FindSources();
    for (const std::string& source : found_) Make(source, before);
    if (good_ || only_scenes_fail_)  // nothing is named that a scene makes
      for (const std::string& lost : FindLostNames(sources_.string(), found_, kept_)) Tell(lost);
    for (const std::string& lost : FindLostNumbers(sources_.string(), found_))
      fprintf(stderr, "mkdata: %s\n", TXT_AsUtf8(lost).c_str());
    if (good_) RemoveStrangers();
    if (level_changed_) RemoveCaches();
    if ((changed_ || removed_) && !WriteRecords(list, records_)) TellUnwritten(list);
    if (changed_) printf("game data: %u of %zu files made\n", changed_, records_.size());
    TellHidden();
    return good_;
  }

 private:
  bool Tell(const std::string& why) {
    fprintf(stderr, "mkdata: %s\n", TXT_AsUtf8(why).c_str());
    good_ = false;
    return false;
  }

  // Half a file would count as made the next time.
  void TellUnwritten(const fs::path& file) {
    std::error_code error;
    fs::remove(file, error);
    Tell(file.string() + " cannot be written");
  }

  void FindSources() {
    std::set<std::string> all;
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(sources_)) {
      const std::string path = entry.path().lexically_relative(sources_).generic_string();
      if (!entry.is_regular_file() || entry.path().filename().string().starts_with('.')) continue;
      all.insert(path);
      times_[entry.path().extension().string()] += TimeOf(entry.path());
    }
    for (const std::string& path : all)
      if (const std::string why = WhyPassedOver(path, all); why.empty())
        found_.push_back(path);
      else
        fprintf(stderr, "mkdata: passed over: %s\n", why.c_str());
  }

  // Nobody can name such a file: it may be a forgotten copy. One that a level wants is told where it is named.
  static std::string WhyPassedOver(const std::string& path, const std::set<std::string>& all) {
    const s_Rule& rule = RuleFor(path);
    std::string name;
    if (!rule.make) return "";
    const std::string why = FS_FromHostName(path, &name);
    if (!why.empty()) return rule.make == MAKE_Copy ? "" : why;  // copies may be for readers alone
    const bool has_namesake = FS_ToHostName(name) != path && all.contains(FS_ToHostName(name));
    return has_namesake ? path + ": another file of that name has its accents in the usual form" : "";
  }

  u64 StampOf(const std::string& source, const s_Rule& rule) {
    const u64 parts = rule.parts ? times_[rule.parts] : 0;
    const u64 own = rule.make == MAKE_Script ? times_[".c"] : TimeOf(sources_ / source);  // one may include another
    return own + 31 * (parts + 31 * tool_);
  }

  void Make(const std::string& source, const t_Records& before) {
    const s_Rule& rule = RuleFor(source);
    if (!rule.make) return;
    s_Record& record = records_[source];
    const u64 stamp = StampOf(source, rule);
    const auto old = before.find(source);
    if (old != before.end() && old->second.stamp == stamp && AllThere(old->second.made) && StillFits(old->second)) {
      record = old->second;
      kept_.insert(record.made.begin(), record.made.end());
      return;
    }
    c_Making making(sources_.string(), source, ReadFile(sources_ / source));
    if (!rule.make(&making)) {
      if (old != before.end()) kept_.insert(old->second.made.begin(), old->second.made.end());
      records_.erase(source);
      only_scenes_fail_ &= source.ends_with(".scene");
      Tell(making.error);
      return;
    }
    record.stamp = stamp;
    for (s_MadeFile& file : making.made) {
      file.path = ComposeAccents(file.path);
      if (!kept_.insert(file.path).second) Tell(source + ": " + file.path + " is made twice");
      record.made.push_back(file.path);
      Write(file);
    }
    changed_++;
  }

  bool AllThere(const std::vector<std::string>& made) const {
    return std::all_of(made.begin(), made.end(), [this](const std::string& path) { return fs::exists(game_ / path); });
  }

  // Compiled scripts are made of the game's functions and records, too.
  bool StillFits(const s_Record& record) const {
    return std::all_of(record.made.begin(), record.made.end(), [this](const std::string& path) {
      return !path.ends_with(".scr") || MAKE_IsScriptUpToDate(ReadFile(game_ / path));
    });
  }

  void Link(const fs::path& place, const fs::path& source) {
    std::error_code error;
    const fs::path target = fs::relative(source, place.parent_path(), error);  // they may move together
    if (fs::read_symlink(place, error) == target) return;
    fs::create_directories(place.parent_path(), error);
    fs::remove(place, error);
    fs::create_symlink(target, place, error);
    if (error) Tell(place.string() + " cannot be written");
  }

  // What the editor has compiled of an earlier state of the same source would come before this one.
  void RemoveOlderProgram(const std::string& path) {
    const fs::path older = written_ / path;
    std::error_code error;
    if (!written_.empty() && path.ends_with(".scr") && !fs::exists(fs::path(older).replace_extension(".c"), error))
      fs::remove(older, error);
  }

  void Write(const s_MadeFile& file) {
    const fs::path place = game_ / file.path;
    if (!file.source.empty()) return Link(place, file.source);
    RemoveOlderProgram(file.path);
    const std::string bytes(file.bytes.begin(), file.bytes.end());
    std::error_code error;
    if (fs::is_symlink(place, error)) fs::remove(place, error);  // else its source would be written over
    if (fs::exists(place) && ReadFile(place) == bytes) return;
    fs::create_directories(place.parent_path(), error);
    std::ofstream out(place, std::ios::binary);
    out << bytes;
    if (!out.flush()) TellUnwritten(place);
    level_changed_ |= file.path.ends_with(".sco") || file.path.ends_with(".bes");
  }

  void RemoveStrangers() {
    std::vector<fs::path> strangers;
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(game_))
      if (!entry.is_directory() && !kept_.contains(entry.path().lexically_relative(game_).generic_string()))
        strangers.push_back(entry.path());
    std::error_code error;
    for (const fs::path& file : strangers) {
      fs::remove(file, error);
      removed_ = true;
    }
  }

  // Files of the levels that the game has written. Its names may differ from the sources' in their letters' size.
  std::vector<fs::path> ListWrittenLevels() const {
    std::vector<fs::path> files;
    std::error_code error;
    for (fs::directory_iterator folder(written_, error), end; !error && folder != end; folder.increment(error))
      if (folder->is_directory() && TXT_Lower(folder->path().filename().string()) == "levels")
        for (const fs::directory_entry& entry : fs::recursive_directory_iterator(folder->path()))
          if (entry.is_regular_file()) files.push_back(entry.path());
    return files;
  }

  // The game makes them from scene and models, and looks only whether the level's faces are still the same.
  void RemoveCaches() {
    static const std::set<std::string> names = {"col.oct", "wat.oct", "tesmor.mss", "hos.dat", "grow.dat"};
    std::error_code error;
    for (const fs::path& file : ListWrittenLevels())
      if (names.contains(file.filename().string())) fs::remove(file, error);
  }

  // What the editor has saved comes before what is made here, whatever its source says by now.
  void TellHidden() const {
    std::set<std::string> made;
    for (const std::string& path : kept_) made.insert(TXT_Lower(path));
    for (const fs::path& file : ListWrittenLevels()) {
      const std::string path = TXT_Lower(file.lexically_relative(written_).generic_string());
      const bool is_made_of_text = path.ends_with(".sco") || path.ends_with(".ced") || path.ends_with(".manm");
      if (is_made_of_text && made.contains(path))
        printf("%s: the game takes what the editor has saved, not the level's text. To go back to that, delete %s\n",
               path.c_str(), file.c_str());
    }
  }

  fs::path sources_, game_, written_;
  std::vector<std::string> found_;
  std::map<std::string, u64> times_;  // by ending, all together: an old file may come, and any may go
  std::set<std::string> kept_;
  t_Records records_;
  const u64 tool_ = TimeOf("/proc/self/exe");
  u32 changed_ = 0;
  bool good_ = true, only_scenes_fail_ = true, removed_ = false, level_changed_ = false;
};

}  // namespace

int main(int count, char** words) {
  for (int i = 1; i < count; i++)
    if (strcmp(words[i], "--help") == 0) {
      fputs(HELP, stdout);
      return 0;
    }
  if (count != 3 && count != 4) {
    fputs(HELP, stderr);
    return 2;
  }
  const std::string written = count < 4 ? "" : strcmp(words[3], "--user") == 0 ? FS_UserFolder() : words[3];
  return c_Builder(words[1], words[2], written).Run() ? 0 : 1;
}
