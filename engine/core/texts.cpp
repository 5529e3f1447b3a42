/*
 * Finds texts by number, in the built-in table and in text files that add to it or replace it.
 * Lookups go through Find, which loads when needed: the first time, after UTXT_Release, or when
 * the file generation has changed. Texts given in by WTXT_Add are numbered from 20000 and live
 * outside the loaded map, so a reload does not touch them. Pointers handed out lead to the
 * built-in table or to the set of kept strings, and so outlive a reload.
 */
#include "engine/core/texts.h"

#include <algorithm>
#include <charconv>
#include <cstring>
#include <map>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/log.h"
#include "engine/core/text_table.h"
#include "engine/core/utf8.h"
#include "engine/files/of_files.h"
#include "engine/files/paths.h"

namespace {

constexpr u32 LAST_NUMBER = 19999;

struct s_Text {
  const char16_t* text = u"";
  // False marks a number that was asked for and not found.
  bool exists = false;
  bool has_recipient = false;
  u32 recipient[3] = {};  // side, group, member
};

struct s_Table {
  std::set<std::u16string> kept;  // never shrinks: callers keep the pointers
  std::vector<const char16_t*> added;
  bool show_numbers = false;
};
// Never destroyed, so the pointers given out hold even while the program shuts down.
s_Table& g_table = *new s_Table;

struct s_Read {
  std::map<u32, s_Text> texts;
  bool loaded = false;
  u32 generation = 0;
};
auto& g_read = *new FS_OfFiles<s_Read>;

// Equal texts give the same pointer, which WTXT_Add relies on. A std::set does not move its
// elements when it grows.
const char16_t* Keep(const std::u16string& text) { return g_table.kept.insert(text).first->c_str(); }

// What the conversions of a format take, in order, in the letters of the built-in table.
std::string ArgsOf(std::u16string_view format) {
  std::string args;
  for (size_t i = 0; i < format.size(); i++) {
    if (format[i] != u'%') continue;
    // Skips flags, width and precision to reach the letter: "%5.1f of %d" gives "fd". For "%%" it
    // lands on the second sign, which adds nothing and is not taken for a new start.
    i = format.find_first_not_of(u"0123456789.+- #", i + 1);
    if (i == format.npos) break;
    if (format[i] == u's' || format[i] == u'S') args += 's';
    if (std::u16string_view(u"diuxXc").find(format[i]) != format.npos) args += 'd';
    if (std::u16string_view(u"fge").find(format[i]) != format.npos) args += 'f';
  }
  return args;
}

// People copy texts out of the built-in table, which writes these so.
void ReplaceEscapes(std::string* text) {
  constexpr std::pair<std::string_view, char> ESCAPES[] = {{"\\n", '\n'}, {"\\t", '\t'}, {"\\\"", '"'}};
  for (const auto& [written, meant] : ESCAPES)
    for (size_t at = text->find(written); at != text->npos; at = text->find(written, at + 1))
      text->replace(at, written.size(), 1, meant);
}

bool ReadNumber(std::string_view* text, u32* number) {
  const auto result = std::from_chars(text->data(), text->data() + text->size(), *number);
  if (result.ec != std::errc()) return false;
  // What was read is cut off only on success; a number too large for u32 fails and leaves the text
  // as it was.
  text->remove_prefix(static_cast<size_t>(result.ptr - text->data()));
  return true;
}

// Text of nothing but blanks gives npos, which the minimum turns into its whole length.
void CutBlanks(std::string_view* text) { text->remove_prefix(std::min(text->find_first_not_of(" \t"), text->size())); }

// "@side,group,member" in front of the text.
bool ReadRecipient(std::string_view* text, s_Text* out) {
  text->remove_prefix(1);
  for (int i = 0; i < 3; i++) {
    if (i > 0 && (text->empty() || text->front() != ',')) return false;
    if (i > 0) text->remove_prefix(1);
    if (!ReadNumber(text, &out->recipient[i])) return false;
  }
  out->has_recipient = true;
  CutBlanks(text);
  return true;
}

// Returns null when the line is accepted, else the reason for the log. The entry is stored at the
// very end, so a refused line changes no text.
const char* ReadLine(std::string_view line, u32* number) {
  // "12 Hi", "12@1,2,3 Hi" and a bare "12" pass, "12abc" does not.
  const bool is_number = ReadNumber(&line, number) && (line.empty() || strchr(" \t@", line[0]));
  if (!is_number) return "no text number in front";
  if (*number == 0 || *number > LAST_NUMBER) return "texts have the numbers 1 to 19999";
  CutBlanks(&line);
  s_Text entry;
  entry.exists = true;
  if (line.starts_with('@') && !ReadRecipient(&line, &entry)) return "no side, group and member behind \"@\"";
  // Stores nothing, so the wording loaded before stays in use.
  if (line.empty()) return nullptr;  // not translated yet
  std::string text(line);
  ReplaceEscapes(&text);
  const std::u16string wide = TXT_FromUtf8(text);
  // Callers fill in their values by the built-in order. A row with "sd" refuses a translation that
  // puts %d before %s, as each value would then be read as the wrong kind.
  for (const s_TXT_Row& row : TXT_BuiltIn())
    if (row.number == *number && *row.args && ArgsOf(wide) != row.args)
      return "its placeholders are not those of the game";
  entry.text = Keep(wide);
  g_read.texts[*number] = entry;
  return nullptr;
}

void ReadFile(const s_FS_Copy& file) {
  std::string_view text = TXT_SkipMark({reinterpret_cast<const char*>(file.bytes.data()), file.bytes.size()});
  std::map<u32, int> lines;  // of each text
  for (int at = 1; !text.empty(); at++) {
    std::string_view line = text.substr(0, text.find('\n'));
    // The last line may lack its line feed; the minimum keeps the cut within the text.
    text.remove_prefix(std::min(line.size() + 1, text.size()));
    if (line.ends_with('\r')) line.remove_suffix(1);
    if (line.empty() || line[0] == ';' || line.starts_with("//")) continue;
    u32 number = 0;
    // By the time a repeat is noticed, ReadLine has already stored it, so the later wording wins
    // unless it was empty.
    if (const char* const error = ReadLine(line, &number))
      LG(LOG_ERROR, "%s, line %d: %s", file.name, at, error);
    else if (const auto [first, is_new] = lines.try_emplace(number, at); !is_new)
      LG(LOG_WARNING, "%s, line %d: text %u stands in line %d already", file.name, at, number, first->second);
  }
}

void ReadForeign(const s_FS_Copy& file) {
  constexpr size_t MOST = 64 << 10;  // bytes: they are kept
  // Holds for the whole function, so a file full of bad lines cannot flood the log.
  const c_LOG_Brevity brief(true);
  if (file.bytes.size() > MOST) return LG(LOG_ERROR, "%s is not read, it has more than 64 KB", file.name);
  ReadFile(file);
}

// Later ones replace earlier ones: a user map only adds, a translation has the last word and may be incomplete.
void Load() {
  if (g_read.loaded && g_read.generation == FS_Generation()) return;
  g_read.loaded = true;
  g_read.generation = FS_Generation();
  // Also forgets the numbers marked as missing, so each may be reported once more after a reload.
  g_read.texts.clear();
  const std::vector<s_FS_Copy> files = FS_ReadEach(TXT_FILE);
  for (const s_FS_Copy& file : files)
    if (file.is_foreign) ReadForeign(file);
  for (const s_TXT_Row& row : TXT_BuiltIn()) g_read.texts[row.number] = {row.text, true, false, {}};
  for (const s_FS_Copy& file : files)
    if (!file.is_foreign) ReadFile(file);
}

const s_Text* Find(u32 number) {
  Load();
  const auto found = g_read.texts.find(number);
  // The pointer leads into the map and is good only until the next load.
  return found == g_read.texts.end() || !found->second.exists ? nullptr : &found->second;
}

}  // namespace

u32 WTXT_Add(const char* text) {
  const char16_t* const kept = Keep(TXT_FromUtf8(text));
  // Compares pointers, not characters. A text added twice gets its old number back; the first one
  // is 20000, the second 20001.
  const auto found = std::ranges::find(g_table.added, kept);
  const size_t place = static_cast<size_t>(found - g_table.added.begin());
  if (found == g_table.added.end()) g_table.added.push_back(kept);
  return LAST_NUMBER + 1 + static_cast<u32>(place);
}

const char16_t* WTXT_Get(u32 number) {
  // The first test keeps the subtraction from wrapping. With one added text, 20000 gives 1 and so
  // index 0.
  if (number > LAST_NUMBER && number - LAST_NUMBER <= g_table.added.size())
    return g_table.added[number - LAST_NUMBER - 1];
  const s_Text* const found = Find(number);
  // Find has loaded just before, so the mark set here lasts until the next load. Number 0 gives ""
  // without a warning.
  if (!found) {
    // Remembered as missing, so that it is told only once.
    if (number != 0 && g_read.texts.emplace(number, s_Text()).second) LG(LOG_WARNING, "There is no text %u", number);
    return u"";
  }
  if (!g_table.show_numbers) return found->text;
  const std::string prefix = FMT_Text("%u ", number);
  // Text 12 reads "12 Hello". The joined string must be kept too, since the caller gets only a
  // pointer.
  return Keep(std::u16string(prefix.begin(), prefix.end()) + found->text);
}

const char16_t* WTXT_GetEnglish(u32 number) {
  const auto row = std::ranges::find(TXT_BuiltIn(), number, &s_TXT_Row::number);
  return row == TXT_BuiltIn().end() ? u"" : row->text;
}

bool UTXT_GetSayTo(u32 number, u32* side, u32* group, u32* member) {
  const s_Text* const found = Find(number);
  // The three outputs stay untouched when there is no recipient.
  if (!found || !found->has_recipient) return false;
  *side = found->recipient[0];
  *group = found->recipient[1];
  *member = found->recipient[2];
  return true;
}

void UTXT_SetNrWrite(bool on) { g_table.show_numbers = on; }
// Only asks for a fresh load at the next lookup; pointers given out earlier stay valid.
void UTXT_Release() { g_read.loaded = false; }
