// Compiles scripts of the game: every .c file that is named, or lies below a named folder, becomes a .scr file.
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <sstream>
#include <string>

#include "base/codepage.h"
#include "engine/core/utf8.h"
#include "engine/files/folder_cache.h"
#include "engine/files/paths.h"
#include "engine/script/api.h"
#include "engine/script/script.h"
#include "game/script/api.h"

namespace {

namespace fs = std::filesystem;

// Turns C scripts into .scr files, or searches the built-in page for functions. The arguments are
// read into s_Options, and where no source folder was given, one is worked out from the scripts'
// own paths, which are then rewritten to count from it. Only after that is the file layer started
// with the source and target folders and the game's script functions declared, since compiling
// comes last and works with paths inside those folders. A named folder is walked for sources
// first, a named file goes straight to the compiler. One failed script does not stop the others,
// but it decides the exit code.
constexpr const char* HELP =
    R"(scrc - compiles scripts of levels, objects, characters, weapons and game modes

  scrc [options] FILE.c | FOLDER ...

  --from FOLDER     where the sources and their includes are (the game's data around the first one, or for scripts
                    elsewhere the includes of this game); FILE and FOLDER are then counted from there, else from
                    where you stand
  --to FOLDER       where the .scr files go, in the same subfolders (like --from)
  --include FOLDER  second place for #include files, below --from (dev\compiler)
  --force           compiles also what has not changed
  --functions WORD  tells which functions of the game have WORD in their name, else in parameters and remarks

A script is C with one entry that the game calls for each event:

  #include "events.h"
  unsigned long g_door;
  int OnEvent(s_GAM_LevelScriptEvent *e) {
    switch (e->code) {
    case LEVEL_START: g_door = SC_NOD_Get(0, "door_main"); break;
    case LEVEL_DETECTOR: SC_Door_SetState(g_door, 1); break;  // somebody came near: lock it
    }
    return 1;
  }

Of C these are missing: goto, union, bit fields, pointers to functions, static variables inside of functions,
#if and macros with arguments. Numbers have at most 32 bits, so double is float. Global variables are saved
with the game unless they are const. docs/scripts.md has all functions, records, events and an example of each
kind of script. Answers 0 when every script could be compiled.
)";

// Filled by ReadArguments and completed by FindData and main. An empty `from` or `to` means that
// the user did not give it, and the later steps depend on telling this apart.
struct s_Options {
  std::string from;
  std::string to;
  std::string include = "dev\\compiler";
  std::string below;  // of what a folder holds, only this host folder's files; empty: all
  bool force = false;
  std::vector<std::string> scripts;
};

// The page is compiled in as a string literal, so --functions works without any game folder.
constexpr char PAGE[] =
#include "scripts_page.inc"
    ;

// Lines of the page for authors whose function has the word in its name; none: lines that hold it anywhere.
int ListFunctions(const char* word) {
  const std::string wanted = TXT_Lower(word);
  std::string named, others;
  // Reading starts at this heading, so text before it gives no hits.
  std::istringstream lines(std::string(strstr(PAGE, "\n## Functions")));
  for (std::string line; std::getline(lines, line);) {
    const std::string small = TXT_Lower(line);
    if (small.find(wanted) == small.npos) continue;
    const size_t open = small.find('(');
    // A line counts as a function when a space comes somewhere before its first bracket and it
    // does not end in a full stop, which marks prose.
    const bool function = open != small.npos && small.rfind(' ', open) != small.npos && small.back() != '.';
    // Searches only from the last space before the bracket. In "int sc_nod_get(int a)" the word
    // "nod" is in the name, while "int" is not and goes to the others.
    const bool in_name = function && small.substr(0, open).find(wanted, small.rfind(' ', open)) != small.npos;
    (in_name ? named : others) += line + "\n";
  }
  const std::string& found = named.empty() ? others : named;
  fputs(found.empty() ? "nothing has this word in its name or description\n" : found.c_str(),
        found.empty() ? stderr : stdout);
  // Becomes the exit code: 1 when nothing was found, else 0.
  return found.empty();
}

bool EndsWithC(const std::string& name) {
  // Setting bit 0x20 makes 'C' (0x43) into 'c' (0x63), so both cases pass. A bare ".c" without a
  // name does not.
  return name.size() > 2 && name[name.size() - 2] == '.' && (name.back() | 0x20) == 'c';
}

bool CompileOne(const s_Options& options, const std::string& source) {
  // Relies on the caller having checked the ending: two characters are cut, so "levels\door.c"
  // gives "levels\door.scr".
  const std::string target = source.substr(0, source.size() - 2) + ".scr";
  if (!options.force && SCR_IsScriptCompiled(target.c_str())) return true;
  const char* errors = SCR_CompileScript(options.include.c_str(), source.c_str(), target.c_str());
  if (errors) fputs(TXT_AsUtf8(errors).c_str(), stderr);
  const char* warnings = SCR_ReturnWarnings();
  if (errors) return false;
  if (warnings) fprintf(stderr, "Warnings:\n%s", TXT_AsUtf8(warnings).c_str());
  // Only newly compiled files are listed on stdout; messages go to stderr, and skipped scripts
  // print nothing.
  printf("%s\n", TXT_AsUtf8(target).c_str());
  return true;
}

// Collects sources depth first. False means that the folder itself could not be listed, which
// Compile reports; failures in subfolders are ignored.
bool FindSources(const s_Options& options, const std::string& folder, std::vector<std::string>* sources) {
  std::vector<s_FS_Entry> entries;
  if (!FS_List(folder.c_str(), &entries)) return false;
  for (const std::string& why : FS_ListNameless(folder.c_str())) fprintf(stderr, "%s\n", why.c_str());
  for (const s_FS_Entry& entry : entries) {
    // "." is the starting folder itself, so its entries keep their plain names.
    const std::string path = folder == "." ? entry.name : folder + "\\" + entry.name;
    // Skipping links also keeps the walk from following one back to a folder above and going round
    // forever.
    if (entry.link || !entry.host.starts_with(options.below)) continue;
    if (entry.folder) FindSources(options, path, sources);
    if (!entry.folder && EndsWithC(path)) sources->push_back(path);
  }
  return true;
}

bool Compile(const s_Options& options, const std::string& host_path) {
  std::string path;
  if (const std::string why = FS_FromHostName(host_path, &path); !why.empty()) {
    fprintf(stderr, "%s\n", why.c_str());
    return false;
  }
  if (EndsWithC(path)) return CompileOne(options, path);
  std::vector<std::string> sources;
  if (!FindSources(options, path, &sources)) {
    fprintf(stderr, "%s: neither a .c file nor a folder\n", host_path.c_str());
    return false;
  }
  bool good = true;
  // Only sources found in a folder go through this selection; a file named directly is compiled
  // regardless. `&=` does not short-circuit, so the rest still compile after a failure.
  for (const std::string& source : SCR_LeaveOutParts(options.include.c_str(), sources))
    good &= CompileOne(options, source);
  return good;
}

// The nearest folder around the path that has `wanted` below it; else empty.
fs::path FindAround(fs::path path, const char* wanted) {
  // Begins with the parent, so the path itself is not tried. The root is the last folder tried, as
  // it has no relative part left.
  while (path.has_relative_path()) {
    path = path.parent_path();
    if (fs::is_directory(path / wanted)) return path;
  }
  return {};
}

void CountFrom(const fs::path& folder, std::vector<std::string>* scripts) {
  // Works on the text alone: "/g/data/levels/a.c" counted from "/g/data" is "levels/a.c", and the
  // folder itself becomes ".".
  for (std::string& script : *scripts) script = fs::path(script).lexically_relative(folder).string();
}

// Scripts are named from the folder that has the includes for all of them, wherever their author stands. For those
// outside of the game's data it is the one that this program belongs to.
void FindData(s_Options* options) {
  std::vector<std::string>& scripts = options->scripts;
  for (std::string& script : scripts) script = fs::absolute(script).lexically_normal().string();
  // The first script decides for all of them. Needs at least one, which ReadArguments ensures.
  const fs::path data = FindAround(scripts[0], "dev/compiler");
  if (!data.empty()) {
    options->from = data.string();
    return CountFrom(data, &scripts);
  }
  // Climbs until the folder starts every script's path: "/m/a/x.c" and "/m/b/y.c" begin with
  // "/m/a" and end with "/m". The root ends the climb at the latest.
  fs::path folder = fs::is_directory(scripts[0]) ? fs::path(scripts[0]) : fs::path(scripts[0]).parent_path();
  for (const std::string& script : scripts)
    while (script.compare(0, folder.string().size(), folder.string()) != 0) folder = folder.parent_path();
  const fs::path game = FindAround(fs::read_symlink("/proc/self/exe"), "data/dev/compiler");
  // With a target given, or no game around the program, the scripts' own folder is the source
  // folder.
  options->from = game.empty() || !options->to.empty() ? folder.string() : (game / "data").string();
  std::error_code error;
  // Without a target the results land beside the scripts, and `below` keeps a folder walk from
  // taking up the game's own sources.
  if (options->to.empty()) options->to = options->below = fs::weakly_canonical(folder, error).string();
  CountFrom(folder, &scripts);
}

// False when the arguments make no sense.
bool ReadArguments(int count, char** words, s_Options* options) {
  for (int i = 1; i < count; i++) {
    const std::string word = words[i];
    std::string* value = word == "--from"      ? &options->from
                         : word == "--to"      ? &options->to
                         : word == "--include" ? &options->include
                                               : nullptr;
    // An option at the very end has no value left, so it drops to the refusal below. Otherwise the
    // next word is taken as it is, even if it starts with a dash.
    if (value && ++i < count) {
      *value = words[i];
    } else if (word == "--force") {
      options->force = true;
    } else if (value || word[0] == '-') {
      return false;
    } else {
      options->scripts.push_back(word);
    }
  }
  return !options->scripts.empty();
}

}  // namespace

int main(int count, char** words) {
  if (count == 3 && !strcmp(words[1], "--functions")) return ListFunctions(words[2]);
  const bool help = count == 2 && (!strcmp(words[1], "--help") || !strcmp(words[1], "-h"));
  s_Options options;
  if (help || !ReadArguments(count, words, &options)) {
    fputs(HELP, help ? stdout : stderr);
    // 2 stands for wrong arguments, 1 for a missing folder or a failed script.
    return help ? 0 : 2;
  }
  if (options.from.empty()) FindData(&options);
  // Has to follow FindData, which may have chosen another target already.
  if (options.to.empty()) options.to = options.from;
  if (!FS_Init(options.from.c_str(), options.to.c_str())) {
    fprintf(stderr, "%s or %s: no such folder\n", options.from.c_str(), options.to.c_str());
    return 1;
  }
  GAM_SCR_DeclareApi();
  bool good = true;
  for (const std::string& script : options.scripts) good &= Compile(options, script);
  return good ? 0 : 1;
}
