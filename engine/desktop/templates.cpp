/*
 * Turns the text templates of dialogs into control definitions. ParseTemplate cuts a template into
 * lines, and ParseControl eats each line from the front: plus sign, kind, id, range, then words.
 * RowName, Name and Hint split the words only when asked. The definitions hold views into the
 * template's text, which must therefore outlive them. The templates themselves gather in one deque
 * that s_DialogRows objects fill and FindDialog searches.
 */
#include "engine/desktop/templates.h"

#include <strings.h>

#include <algorithm>
#include <charconv>

namespace {

struct s_KIND {
  const char* word;
  s_CTL_DEF def;
};
// ParseControl copies a whole definition from here, so whatever it reads from the line must be
// stored after that copy. A word that is not in the table leaves the kind at none.
constexpr s_KIND KINDS[] = {
    {"text", {.kind = e_CTL::text}},
    {"note", {.kind = e_CTL::text}},  // for the reader; it has no id
    {"value", {.kind = e_CTL::text, .number = true}},
    {"group", {.kind = e_CTL::group}},
    {"edit", {.kind = e_CTL::edit}},
    {"edit-utf8", {.kind = e_CTL::edit, .utf8 = true}},
    {"number", {.kind = e_CTL::edit, .number = true}},
    {"edit-lines", {.kind = e_CTL::edit, .lines = true}},
    {"find", {.kind = e_CTL::edit, .finds = true}},
    {"find-utf8", {.kind = e_CTL::edit, .finds = true, .utf8 = true}},
    {"button", {.kind = e_CTL::button}},
    {"check", {.kind = e_CTL::check}},
    {"check-three", {.kind = e_CTL::check, .three = true}},
    {"radio", {.kind = e_CTL::radio, .radio_group = 1}},
    {"radio-second", {.kind = e_CTL::radio, .radio_group = 2}},
    {"list", {.kind = e_CTL::list}},
    {"list-log", {.kind = e_CTL::list, .log = true}},
    {"list-sorted", {.kind = e_CTL::list, .sorted = true}},
    {"list-multi", {.kind = e_CTL::list, .multiple = true}},
    {"list-sorted-multi", {.kind = e_CTL::list, .sorted = true, .multiple = true}},
    {"combo", {.kind = e_CTL::combo}},
    {"picture", {.kind = e_CTL::picture}},
    {"picture-button", {.kind = e_CTL::picture, .is_button = true}},
    {"track", {.kind = e_CTL::track}},
    {"updown", {.kind = e_CTL::updown}},
    {"tree", {.kind = e_CTL::tree}},
    {"tabs", {.kind = e_CTL::tab}},
    {"frame-bar", {.kind = e_CTL::frame_bar}},
    {"colour", {.kind = e_CTL::colour}},
    {"title", {.kind = e_CTL::title}},
    {"panel", {.kind = e_CTL::panel}},
};

std::string_view Trim(std::string_view text) {
  // On blank text the search returns npos; without the clamp, remove_prefix would run past the
  // end.
  text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
  // When nothing but blanks was there, npos + 1 wraps to 0 and the result is empty.
  return text.substr(0, text.find_last_not_of(' ') + 1);
}

// Takes from `text` what stands before the next `end`, without the blanks in front.
std::string_view TakeUntil(std::string_view& text, char end) {
  text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
  const std::string_view taken = text.substr(0, text.find(end));
  // The end sign goes too, if there was one: "list 12 Names" cut at a blank yields "list" and
  // leaves "12 Names".
  text.remove_prefix(std::min(taken.size() + 1, text.size()));
  return taken;
}

int ToNumber(std::string_view text) {
  int number = 0;
  // Reading stops at the first sign that is no digit, so "0..255" gives 0. Text without a number,
  // or with one too big for an int, leaves 0 as well.
  std::from_chars(text.data(), text.data() + text.size(), number);
  return number;
}

s_CTL_DEF ParseControl(std::string_view line) {
  const bool beside = line.starts_with('+');
  line.remove_prefix(beside);
  const std::string_view kind = TakeUntil(line, ' ');
  s_CTL_DEF def;
  for (const s_KIND& k : KINDS)
    if (kind == k.word) def = k.def;
  def.beside = beside;
  // A note has no id. It must leave here, or the first word of its text would be eaten as one.
  if (kind == "note") {
    def.nothing = Trim(line);
    return def;
  }
  // Titles and panels have no id either, so their words start right behind the kind.
  if (def.kind != e_CTL::title && def.kind != e_CTL::panel) def.id = ToNumber(TakeUntil(line, ' '));
  line.remove_prefix(std::min(line.find_first_not_of(' '), line.size()));
  const std::string_view range = line.substr(0, line.find(' '));
  // Only kinds with `number` set have a range; elsewhere "1..5" stays part of the words. From
  // "number 7 0..255 Red" come lo 0, hi 255 and the purpose "Red".
  if (const size_t dots = range.find(".."); def.number && dots != std::string_view::npos) {
    def.lo = ToNumber(range);
    def.hi = ToNumber(range.substr(dots + 2));
    TakeUntil(line, ' ');
  }
  const size_t end = std::min(line.find("| "), line.size());
  def.purpose = Trim(line.substr(0, end));
  // Not trimmed, unlike the purpose: blanks in the shown text are kept.
  if (end < line.size()) def.nothing = line.substr(end + 2);
  return def;
}

}  // namespace

static size_t RowNameEnd(std::string_view words) {
  // The search ends at the first "; ", so a colon inside the hint does not make a row name: "x;
  // unit: metres" has none.
  const size_t end = words.substr(0, words.find("; ")).find(": ");
  return end == std::string_view::npos ? 0 : end;
}

std::string_view s_CTL_DEF::RowName() const { return Trim(purpose.substr(0, RowNameEnd(purpose))); }
std::string_view s_CTL_DEF::Name() const {
  const size_t end = RowNameEnd(purpose), begin = end ? end + 2 : 0;
  const size_t hint = std::min(purpose.find("; "), purpose.size());
  return Trim(purpose.substr(begin, hint - begin));
}
std::string_view s_CTL_DEF::Hint() const {
  const size_t hint = purpose.find("; ");
  return hint == std::string_view::npos ? std::string_view() : Trim(purpose.substr(hint + 2));
}

// Static objects in different sources are built in no fixed order; a local static exists from the
// first call on, whichever comes first.
static std::deque<s_TEMPLATE>& Dialogs() {  // made by the first static object that adds some
  static std::deque<s_TEMPLATE> dialogs;
  return dialogs;
}

// Adding at the end of a deque leaves its elements where they are, so pointers from FindDialog
// stay good when more rows follow.
s_DialogRows::s_DialogRows(std::initializer_list<s_TEMPLATE> rows) { Dialogs().insert(Dialogs().end(), rows); }

const std::deque<s_TEMPLATE>& AllDialogs() { return Dialogs(); }

const s_TEMPLATE* FindDialog(const char* templ) {
  for (const s_TEMPLATE& t : Dialogs())
    if (templ && !strcasecmp(t.name, templ)) return &t;
  return nullptr;
}

std::vector<s_CTL_DEF> ParseTemplate(const char* controls) {
  std::vector<s_CTL_DEF> made;
  // `controls` must not be null. Blank lines are dropped, and a last line needs no line break.
  for (std::string_view rest = controls; !rest.empty();)
    if (const std::string_view line = TakeUntil(rest, '\n'); !line.empty()) made.push_back(ParseControl(line));
  return made;
}
