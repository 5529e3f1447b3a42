#include "engine/desktop/templates.h"

#include <strings.h>

#include <algorithm>
#include <charconv>

namespace {

struct s_KIND {
  const char* word;
  s_CTL_DEF def;
};
constexpr s_KIND KINDS[] = {
    {"text", {.kind = e_CTL::text}},
    {"group", {.kind = e_CTL::group}},
    {"edit", {.kind = e_CTL::edit}},
    {"edit-lines", {.kind = e_CTL::edit, .lines = true}},
    {"button", {.kind = e_CTL::button}},
    {"check", {.kind = e_CTL::check}},
    {"check-three", {.kind = e_CTL::check, .three = true}},
    {"radio", {.kind = e_CTL::radio, .radio_group = 1}},
    {"radio-second", {.kind = e_CTL::radio, .radio_group = 2}},
    {"list", {.kind = e_CTL::list}},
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
};

// Takes from `text` what stands before the next `end`, without the blanks in front.
std::string_view TakeUntil(std::string_view& text, char end) {
  text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
  const std::string_view taken = text.substr(0, text.find(end));
  text.remove_prefix(std::min(taken.size() + 1, text.size()));
  return taken;
}

s_CTL_DEF ParseControl(std::string_view line) {
  const std::string_view kind = TakeUntil(line, ' '), id = TakeUntil(line, ' ');
  s_CTL_DEF def;
  for (const s_KIND& k : KINDS)
    if (kind == k.word) def = k.def;
  std::from_chars(id.data(), id.data() + id.size(), def.id);
  def.purpose = line;
  return def;
}

}  // namespace

static std::deque<s_TEMPLATE>& Dialogs() {  // made by the first static object that adds some
  static std::deque<s_TEMPLATE> dialogs;
  return dialogs;
}

s_DialogRows::s_DialogRows(std::initializer_list<s_TEMPLATE> rows) { Dialogs().insert(Dialogs().end(), rows); }

const std::deque<s_TEMPLATE>& AllDialogs() { return Dialogs(); }

const s_TEMPLATE* FindDialog(const char* templ) {
  for (const s_TEMPLATE& t : Dialogs())
    if (templ && !strcasecmp(t.name, templ)) return &t;
  return nullptr;
}

std::vector<s_CTL_DEF> ParseTemplate(const char* controls) {
  std::vector<s_CTL_DEF> made;
  for (std::string_view rest = controls; !rest.empty();)
    if (const std::string_view line = TakeUntil(rest, '\n'); !line.empty()) made.push_back(ParseControl(line));
  return made;
}
