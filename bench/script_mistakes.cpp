// Makes single mistakes in the sample's scripts, as people do while they type, and counts how many of them the compiler
// answers with exactly one error: bench_script_mistakes SOURCES [MISTAKES [shown]]
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <map>
#include <random>
#include <sstream>

#include "engine/files/paths.h"
#include "engine/script/script.h"
#include "game/script/api.h"

namespace {

namespace fs = std::filesystem;

// Measures how well the script compiler copes with typing mistakes. Split cuts a script into
// pieces, Mistaken spoils one of them, and main writes the result to a temporary folder, compiles
// it and lets Errors read the answer. Mistakes that still compile are dropped and replaced by new
// ones, so the total counts only those that the compiler noticed. The random numbers start from a
// fixed seed and the scripts are sorted, so the same sources give the same mistakes in each run.
struct s_Piece {
  size_t at, length;
  char kind;  // n: name, 0: number, ": text, else the sign's first character
};

// Comments, blanks and lines from a # onwards yield no pieces, so no mistake is ever made in them.
std::vector<s_Piece> Split(const std::string& t) {
  const auto name = [&](size_t i) { return i < t.size() && (isalnum(static_cast<u8>(t[i])) || t[i] == '_'); };
  std::vector<s_Piece> pieces;
  for (size_t i = 0; i < t.size();) {
    const size_t start = i;
    if (isspace(static_cast<u8>(t[i]))) {
      ++i;
    } else if (t.compare(i, 2, "//") == 0 || t[i] == '#') {
      i = std::min(t.find('\n', i), t.size());
    } else if (t.compare(i, 2, "/*") == 0) {
      // When the comment is never closed, find gives a huge number and the minimum leads exactly
      // to the end of the text.
      i = std::min(t.find("*/", i), t.size() - 2) + 2;
    } else if (t[i] == '"' || t[i] == '\'') {
      while (++i < t.size() && t[i] != t[start]) i += t[i] == '\\';
      // The loop stops on the closing quote, having stepped over any character after a backslash;
      // ++i takes the quote into the piece.
      pieces.push_back({start, ++i - start, '"'});
    } else if (name(i)) {
      while (name(i) || (isdigit(static_cast<u8>(t[start])) && t[i] == '.')) ++i;
      // A dot belongs to the piece only after a leading digit: 0.5f is one piece, a.b is three.
      pieces.push_back({start, i - start, isdigit(static_cast<u8>(t[start])) ? '0' : 'n'});
    } else {
      // Pairs that are not in the list fall apart into single signs, so << becomes two pieces.
      const std::string two = t.substr(i, 2);
      for (const char* sign : {"->", "++", "--", "==", "!=", "<=", ">=", "&&", "||", "+=", "-=", "*="}) {
        if (two == sign) i = start + 2;
      }
      if (i == start) ++i;
      pieces.push_back({start, i - start, t[start]});
    }
  }
  return pieces;
}

// The position in this list is the kind that Mistaken tests for, so both must change together.
// Kind 0 has no branch there: the new text stays empty and the piece vanishes.
const char* const KINDS[] = {"left out", "twice", "misspelt", "wrong sign", "wrong case"};

// Empty when this mistake cannot be made there.
std::string Mistaken(std::string t, const s_Piece& p, u32 kind, std::mt19937& random) {
  const std::string was = t.substr(p.at, p.length);
  std::string now;
  if (kind == 1) {
    now = was + " " + was;
  } else if (kind == 2) {
    if (p.kind != 'n' || p.length < 3) return {};
    // Never picks the first or the last letter, so now[i + 1] exists. For "count" i is 1 to 3;
    // swapping gives "cuont" for 1.
    const size_t i = 1 + random() % (p.length - 2);
    now = was;
    if (random() % 2)
      std::swap(now[i], now[i + 1]);
    else
      now.erase(i, 1);
  } else if (kind == 3) {
    const std::pair<const char*, const char*> slips[] = {{";", ":"}, {";", ","},  {",", "."},  {",", ";"},  {")", "}"},
                                                         {")", "]"}, {"]", ")"},  {"}", ")"},  {"{", "("},  {"(", "{"},
                                                         {".", ","}, {"->", "."}, {".", "->"}, {"->", "-"}, {":", ";"}};
    // Starting at a random row and going round gives signs with several slips a choice. A ";" with
    // start 14 passes the ":" row, wraps to row 0 and becomes ":".
    const size_t first = random();
    for (size_t i = 0; i < std::size(slips) && now.empty(); ++i) {
      const auto& [right, wrong] = slips[(first + i) % std::size(slips)];
      if (was == right) now = wrong;
    }
    if (now.empty()) return {};
  } else if (kind == 4) {
    if (p.kind != 'n') return {};
    now = was;
    // Flips between upper and lower case in ASCII. A leading underscore would turn into another
    // sign, so it is refused below.
    now[0] ^= 0x20;
    if (!isalpha(static_cast<u8>(was[0]))) return {};
  }
  // Catches changes without effect, such as swapping the two o in "door".
  if (now == was) return {};
  return t.replace(p.at, p.length, now);
}

// How many errors, and whether the first names this line.
u32 Errors(const char* text, const std::string& line_wanted, bool* there) {
  u32 count = 0;
  *there = text && std::string_view(text).substr(0, strcspn(text, ",")).ends_with("(" + line_wanted);
  std::istringstream lines(text ? text : "");
  // An error line holds "): " and does not start with a blank; indented lines are taken as
  // belonging to the error before them. Null text gives no lines and so 0.
  for (std::string line; std::getline(lines, line);) count += line[0] != ' ' && line.find("): ") != line.npos;
  return count;
}

}  // namespace

int main(int count, char** words) {
  if (count < 2) {
    fputs("bench_script_mistakes SOURCES [MISTAKES [shown]]\n", stderr);
    return 2;
  }
  const u32 wanted = count > 2 ? static_cast<u32>(atoi(words[2])) : 800;
  const fs::path place = fs::temp_directory_path() / ("mistakes" + std::to_string(getpid()));
  fs::create_directories(place);
  FS_Init(words[1], place.c_str());
  GAM_SCR_DeclareApi();

  std::vector<std::pair<std::string, std::string>> scripts;  // name for the game, text
  for (const auto& entry : fs::recursive_directory_iterator(words[1])) {
    if (entry.path().extension() != ".c") continue;
    std::ostringstream text;
    text << std::ifstream(entry.path()).rdbuf();
    scripts.emplace_back(fs::relative(entry.path(), words[1]).string(), text.str());
  }
  // Folders are listed in no fixed order, and the random picks below go by position.
  std::sort(scripts.begin(), scripts.end());

  std::mt19937 random(1);
  std::map<std::string, std::pair<u32, u32>> kinds;
  u32 good = 0, in_line = 0;
  for (u32 made = 0; made < wanted;) {
    const auto& [name, text] = scripts[random() % scripts.size()];
    const std::vector<s_Piece> pieces = Split(text);
    if (pieces.empty()) continue;
    const u32 kind = random() % std::size(KINDS);
    const s_Piece& piece = pieces[random() % pieces.size()];
    const std::string wrong = Mistaken(text, piece, kind, random);
    if (wrong.empty()) continue;
    fs::create_directories((place / name).parent_path());
    // The unnamed stream is closed at the end of this statement, so the file is complete before
    // the compiler opens it.
    std::ofstream(place / name) << wrong;
    const char* errors = SCR_CompileScript("dev\\compiler", name.c_str(), "out.scr");
    // Counted in the unspoilt text, which is the same up to the piece, so the number holds for the
    // spoilt one too.
    const auto line = std::count(text.begin(), text.begin() + static_cast<std::ptrdiff_t>(piece.at), '\n') + 1;
    bool there = false;
    const u32 found = Errors(errors, std::to_string(line), &there);
    if (found) {  // else it still means something
      ++made;
      good += found == 1;
      in_line += there;
      auto& [all, right] = kinds[KINDS[kind]];
      ++all;
      right += found == 1;
      if ((found != 1 || !there) && count > 3)
        printf("---- %s: '%s' %s\n%s", name.c_str(), text.substr(piece.at, piece.length).c_str(), KINDS[kind], errors);
    }
    // Otherwise this spoilt script would still be there when a later round compiles another one.
    fs::remove(place / name);
  }
  fs::remove_all(place);
  for (const auto& [kind, result] : kinds) printf("%-12s %4u of %4u\n", kind.c_str(), result.second, result.first);
  printf("one error each for %u of %u mistakes: %.1f %%\n", good, wanted, 100.0 * good / wanted);
  printf("in the mistake's own line: %u\n", in_line);
}
