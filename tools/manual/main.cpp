// Writes the page for authors of scripts, docs/scripts.md, from the tables and headers of the script functions, the
// records and the sample's scripts, and the same as a C++ text for scrc: manual PROJECT TEXT.
#include <filesystem>
#include <fstream>
#include <iterator>
#include <map>
#include <sstream>
#include <stdexcept>
#include <string>
#include <vector>

#include "engine/script/binding.h"
#include "engine/script/compiler/own_types.h"
#include "game/core/script/sc_records.h"
#include "tools/manual/records.h"

namespace {

namespace fs = std::filesystem;

// Gives the file's bytes unchanged, since binary mode leaves line ends alone; main compares the
// result with a fresh page byte for byte. A file that can't be opened gives an empty string and no
// error, so a wrong path among the examples or headers leaves an empty code block on the page.
std::string Read(const fs::path& file) {
  std::ifstream in(file, std::ios::binary);
  return {std::istreambuf_iterator<char>(in), {}};
}

// Each name is the stem of a .cpp and a .h in game/script/functions, save that the header of
// `globals` is the one in game/core/script. The order here is the order of the sections on the
// page, so a new pair of files needs its stem here to be shown.
constexpr const char* FAMILIES[] = {"mission", "players", "player_control", "player_weapons", "ai",    "nodes",
                                    "objects", "physics", "weapons",        "sounds",         "world", "display",
                                    "general", "math",    "multiplayer",    "globals"};

// Each kind of script with a short one of the sample that works wherever it is copied to.
constexpr const char* EXAMPLES[][3] = {
    {"A level", "`data/NAME/scripts/level.c` in the level's folder; this one has nothing to do in a mission",
     "levels/lakeside/data/lakeside/scripts/level.c"},
    {"An object",
     "beside its model, with the model's name; or beside `level.c`, and the scene says `model NAME FILE script SCRIPT`",
     "levels/bunker/data/bunker/scripts/door.c"},
    {"A person", "beside `level.c`; the scene says `player NAME script SCRIPT`",
     "levels/range/data/range/scripts/trainee.c"},
    {"An area", "beside `level.c`; the scene says `area NAME SX SY SZ script SCRIPT`", "scripts/goal.c"},
    {"A weapon", "beside its model, as `NAME_script_3pv.c`", "g/weapons/rifle/rifle_script_3pv.c"},
    {"A game mode",
     "in `ini/mp/modes/`; each map that has it needs a group in its file, as `ini/mp/maps/ford.ini` shows",
     "ini/mp/modes/dm.c"},
};

// What scripts share, for those of maps too.
constexpr const char* INCLUDES[][3] = {
    {"Events", "events.h", ""},
    {"Soldiers", "soldiers.h", ", which the sample's soldiers share"},
    {"Soldiers with a task", "tasks.h", ", which they share too"},
    {"Game modes", "mode.h", ", which all modes share"},
    {"Game modes of two sides", "teams.h", ", which has `mode.h` in it"},
    {"Vehicles", "vehicle.h", ", which all vehicles share"},
};

// Turns a packed word of a signature into C by peeling off one mark in front and recursing on what
// it points to. `*constchar` becomes `const char *`; `**float` first gives `float *` for the inner
// word and then gets a second star without a space. An array such as `[3]float` becomes `float *`,
// its size dropped; the bracket has to be closed, as the rest starts behind it.
std::string TypeOf(std::string_view word) {
  if (word.starts_with("*")) return TypeOf(word.substr(1)) + (word.starts_with("**") ? "*" : " *");
  if (word.starts_with("[")) return TypeOf(word.substr(word.find(']') + 1)) + " *";
  if (word.starts_with("unsigned")) return "unsigned " + std::string(word.substr(8));
  if (word.starts_with("const")) return "const " + std::string(word.substr(5));
  return std::string(word);
}

struct s_Declared {
  std::vector<std::string> names;  // of the parameters
  std::string remark;
  // Stays npos when the header doesn't declare the function; as the largest key it puts such a
  // line behind those with a place.
  size_t place = std::string::npos;  // in its header
};

// How the game itself declares the function behind a script function.
s_Declared Find(const std::string& text, const std::string& function) {
  s_Declared found;
  size_t at = text.find(function + "(");
  // A hit counts only behind a space or a star, where a function's own name stands. Without this,
  // a search for `Move(` would stop within `SC_Move(`. A hit at offset 0 is passed over too, as
  // there is no letter before it to look at.
  while (at != text.npos && (!at || (text[at - 1] != ' ' && text[at - 1] != '*')))
    at = text.find(function + "(", at + 1);
  if (at == text.npos) return found;
  found.place = at;
  // The first `)` ends the list, so a parameter must not have parentheses of its own.
  const size_t open = at + function.size() + 1, close = text.find(')', open);
  std::string name;
  // The loop runs up to and including the closing parenthesis, because that is what stores the
  // last name.
  for (size_t i = open; i <= close; i++) {
    if (isalnum(static_cast<u8>(text[i])) || text[i] == '_') {
      name += text[i];
    } else if (text[i] == ',' || text[i] == ')') {
      // For `()` no name has been gathered, and nothing is stored.
      if (!name.empty()) found.names.push_back(name);
      name.clear();
    } else if (text[i] != '[') {
      // What comes before a space or a star was part of the type and is forgotten, so the last
      // word wins: `const char *text` drops `const` and `char` and keeps `text`.
      name.clear();
    }
  }
  // The search starts at the closing parenthesis, so a declaration over several lines gets the
  // remark behind its last one. A remark counts only if it comes before the line's end; a later
  // one belongs to something else. With none found, npos is less than no line end, and the lines
  // above are tried.
  const size_t line_end = text.find('\n', close), remark = text.find("// ", close);
  if (remark < line_end) {
    found.remark = text.substr(remark + 3, line_end - remark - 3);
  } else {
    // Climbs from the declaration's line over the comment lines right above it. `start` is the
    // beginning of the line last taken and becomes 0 at the top of the file, which ends the loop.
    size_t start = text.rfind('\n', at) + 1;
    for (size_t above = start; start; start = above) {
      // The letter at `start - 1` is the line break that ends the line above; the search has to
      // begin before it to find that line's beginning.
      above = text.rfind('\n', start - 2) + 1;
      // A blank line, code, a bare `//` or a ruler such as `// ---` ends the remark.
      if (text.compare(above, 3, "// ") != 0 || text.compare(above, 4, "// -") == 0) break;
      // Lines are met from the bottom up, so each goes in front of what is there. The 4 taken off
      // are the three letters of `// ` and the line break.
      found.remark = text.substr(above + 3, start - above - 4) + (found.remark.empty() ? "" : " " + found.remark);
    }
  }
  return found;
}

// Builds a prototype from two sources: types come from the signature that scripts are compiled
// against, names and remark from the game's header. They are matched by position alone, so both
// must have their parameters in the same order. If the header has no such function, the types
// stand without names.
std::string FunctionLine(const std::string& sig, const s_Declared& declared) {
  std::string line = TypeOf(SCR_SigResult(sig));
  if (!line.ends_with("*")) line += ' ';
  line += sig.substr(0, sig.find('(')) + "(";
  for (u32 i = 0; i < SCR_SigCount(sig); i++) {
    std::string part = TypeOf(SCR_SigWord(sig, i));
    // `...` takes no name, and a type that ends in a star takes its name without a space: `float
    // time`, but `char *text`.
    if (part != "..." && i < declared.names.size()) part += (part.ends_with("*") ? "" : " ") + declared.names[i];
    line += (i ? ", " : "") + part;
  }
  return line + ")" + (declared.remark.empty() ? "" : "  // " + declared.remark) + "\n";
}

// Makes one section: title and notes from the comment at the header's top, then a prototype for
// each SCR_ROW in the source. The header has to begin with `// ` and have a line starting with `#`
// behind that comment; an empty one makes substr throw, which ends the program.
std::string Family(const fs::path& project, const std::string& name) {
  const fs::path folder = project / "game/script/functions";
  const std::string source = Read(folder / (name + ".cpp"));
  const std::string header = Read(name == "globals" ? project / "game/core/script/globals.h" : folder / (name + ".h"));
  std::string title = header.substr(3, header.find("\n#") - 3), notes;
  if (const size_t end = title.find("\n//\n"); end != title.npos) {  // then come words about all of them
    // Skips the break and the bare `//` but keeps the break behind them, so that the first line of
    // the notes also begins with `\n// ` and loses its marks in the loop below.
    notes = title.substr(end + 3) + "\n";
    title.resize(end);
    for (size_t line = notes.find("\n// "); line != notes.npos; line = notes.find("\n// ")) notes.erase(line + 1, 3);
  }
  // Joins the title into one line, as a Markdown heading must be. Only the break and the slashes
  // go; the space behind them stays between the words.
  for (size_t line = title.find("\n//"); line != title.npos; line = title.find("\n//")) title.erase(line, 3);
  // Several keys may be equal: two script functions can share one function of the game, and those
  // without a declaration share npos. Equal ones keep the order of the source.
  std::multimap<size_t, std::string> lines;  // in the header's order: remarks look back to the one before
  constexpr std::string_view ROW = "SCR_ROW(";
  for (size_t at = source.find(ROW); at != source.npos; at = source.find(ROW, at + 1)) {
    std::string sig;
    size_t c = at + ROW.size();
    // Commas within quotes belong to the signature; the first one outside ends it. `"SC_A(float,"
    // "int)void", Run` gives `SC_A(float,int)void`.
    for (bool quoted = false; quoted || source[c] != ','; c++) {  // one text, perhaps in several lines
      if (source[c] == '"')
        quoted = !quoted;
      else if (quoted)
        sig += source[c];
    }
    // The function must be the row's last argument, since its name is read up to the next `)`.
    const size_t function = source.find_first_not_of(" \n", c + 1);
    const std::string called = source.substr(function, source.find(')', function) - function);
    const s_Declared declared = Find(header, called);
    lines.emplace(declared.place, FunctionLine(sig, declared));
  }
  std::string page = "### " + title + "\n" + notes + "\n```c\n";
  for (const auto& [place, line] : lines) page += line;
  return page + "```\n\n";
}

// In lines of 120 letters.
std::string Comment(const char* remark) {
  std::istringstream words(remark);
  std::string out = "//", word;
  for (size_t line = 0; words >> word; out += " " + word) {
    // `line` is where the current line begins in `out`. The space before the word isn't counted,
    // hence the `<`: 112 letters and a word of 7 make exactly 120 and stay together, while a word
    // of 8 would make 121 and goes to a new line.
    if (out.size() - line + word.size() < 120) continue;
    line = out.size() + 1;
    out += "\n//";
  }
  return out + "\n";
}

// Spreads the compact text of the records out and puts the remarks above them. `struct a {int
// x;int y;};` gets a break after the brace, a space between the fields and a break before the
// closing brace.
std::string Records() {
  std::string page;
  for (const char* c = GAM_SCR_records; *c; c++) {
    page += *c;
    if (*c == '{') page += "\n  ";
    if (*c == ';' && c[1] != '\n') page += c[1] == '}' ? "\n" : " ";
  }
  for (const auto& [record, remark] : RECORD_REMARKS) {
    // The ` {` behind the name keeps a longer name with the same beginning from matching. A remark
    // for a record that has been renamed or removed stops the program, so that the table can't
    // fall behind unnoticed.
    const size_t at = page.find(std::string("struct ") + record + " {");
    if (at == page.npos) throw std::runtime_error(std::string("there is no record ") + record + " to remark on");
    page.insert(at, Comment(remark));
  }
  return page;
}

// Puts the page together in memory from fixed words, files of the sample, the function tables and
// the records. The fixed words are a raw string without a delimiter of its own, so a closing
// parenthesis right before a double quote would end it early.
std::string Page(const fs::path& project) {
  std::string page = R"(# Scripts

Made from the game's own tables by the build; `scrc --functions WORD` finds lines of this page.

Scripts are C with one entry, `int OnEvent(RECORD *e)`, which the game calls for each event; the kind of script decides
the record. `e->interval` is the time in seconds between ticks and stays until you change it; before, a level ticks in
each frame, a person every 0.1 s, an area each second, an object never. Objects, people and sounds are numbers of the
type `unsigned long`, 0 when there is none. Global variables are saved with the game unless they are `const`, and the
numbers of objects, people, scripts, items, key frames, emitters and all else in them stay good.

Each person, object and area has variables of its own, also where they share a script or a header: ten guards who count
their dead there count to 1 each. What others have to know goes by a message or `SC_sgi`.

When you change a script, saved games go on: variables come back by name and type, arrays and records with what they
still have. A new variable has its start value and a pointer begins anew; the `..._RESTORED` events are the place to fill
them. What a renamed variable held is lost. Where a script of the level, a person or an area has lost values and also has
variables that the save doesn't know, the player is asked whether he begins the mission anew; he has to when the script
finds less than half of its variables.

`./play` compiles the scripts with all other data and tells mistakes with file, line and column;
`build/play/bin/scrc FILE.c` does it for one alone, wherever you stand. The game itself compiles a script that has changed
since when it is loaded.

An event may work for about half a second and make some thousand things; then it ends with "ran too long". Searches,
files and models count as what they are, alike on every machine. All scripts together have the time of two such events,
and then a fifth of it in each frame: whoever goes on taking most of it, with the short events that he raises, is stopped
until the next level. A level or mode whose own script is stopped is over: the game names the line, and a server goes on
with its next map. A level holds 2000 models that scripts have inserted, 2000 items, 500 people and 200 vehicles; the log
names the line that wants more.

Where the functions want a number or a name, these files of `data/` have it: `ini/weapons.txt` weapons and ammunition,
`ini/items.txt` items, `snd2/core.txt` sounds, `ini/txt/texts.txt` texts, `ini/teff.ini` particles; of a person,
`definition` is a file of `ini/players/` and `head` a folder of `g/characters/_heads/`. An array's length is the
argument before it or behind it. Texts that players read are of wide letters: `L"Press it"`; Latin (Vietnamese too),
Greek and Cyrillic ones are drawn, all others as boxes. In other texts, such as names of things, a letter with an accent
takes two bytes or more: compare them with `strcmp`, not letter by letter. All variables begin as 0, those within
functions too.

## One of each kind

)";
  for (const auto& [kind, place, file] : EXAMPLES)
    page += std::string("### ") + kind + "\n\n" + "Its place: " + place + ".\n\n```c\n" +
            Read(project / "data" / file) + "```\n\n";
  for (const auto& [title, file, remark] : INCLUDES)
    page += std::string("## ") + title + "\n\n`#include \"" + file + "\"`" + remark + "\n\n```c\n" +
            Read(project / "data/dev/compiler" / file) + "```\n\n";
  page += "## Functions\n\n";
  for (const char* family : FAMILIES) page += Family(project, family);
  // There is no line break behind the opening fence here, so SCR_OWN_TYPES has to begin with one.
  return page + "## Records\n\n`a | b` are two names for one place.\n\n```c" + SCR_OWN_TYPES + "\n" + Records() +
         "```\n";
}

// The flush comes before the answer, so that a full disk or a file that didn't open gives false
// instead of going unnoticed when the stream closes.
bool Write(const fs::path& file, const std::string& text) {
  fs::create_directories(file.parent_path());
  std::ofstream out(file, std::ios::binary);
  out << text;
  return static_cast<bool>(out.flush());
}

}  // namespace

int main(int count, char** words) {
  if (count != 3) {
    fputs("manual PROJECT TEXT\n", stderr);
    return 2;
  }
  // The page is complete before either file is touched; if making it throws, both stay as they
  // were.
  const std::string page = Page(words[1]);
  const fs::path shown = fs::path(words[1]) / "docs/scripts.md";
  // The page in docs is written only when it differs, which leaves its time stamp alone otherwise.
  // The text for scrc is written each time, unless writing the page has failed. Its delimiter PAGE
  // lets the page contain a parenthesis before a quote, as code often does; only `)PAGE"` must not
  // occur in it.
  return (Read(shown) == page || Write(shown, page)) && Write(words[2], "R\"PAGE(" + page + ")PAGE\"\n") ? 0 : 1;
}
