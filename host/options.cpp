/*
 * Turns the words of the command line into s_OPTIONS by way of one table. A row holds an option's
 * name, the form of its value, its help text and the function that reads the value, so parsing,
 * the help and the guess at a mistyped name all draw on Rows(). ReadOptions goes through the words
 * in order, stops at the first bad one and checks afterwards which options go together. It also
 * writes the options out again as one line for the game's own reader.
 */
#include "host/options.h"

#include <arpa/inet.h>

#include <algorithm>
#include <functional>
#include <utility>

#include "base/format.h"
#include "base/nearest.h"
#include "engine/core/utf8.h"
#include "engine/files/folder_cache.h"
#include "engine/net/connections.h"

namespace {

// A row without `take` is a heading in the help and matches no option. A row with `take` but no
// `help` works and is not listed.
struct s_ROW {
  const char* name;
  const char* value;  // what follows it; null: nothing
  const char* help;
  std::function<bool(s_OPTIONS*, const std::string&)> take;  // false: not that kind of value
};

auto Task(e_TASK task) {
  return [task](s_OPTIONS* o, const std::string& value) {
    o->task = task;
    o->target = value;
    return true;
  };
}

// A string keeps the last value given, a vector gathers them all, which is what lets an option be
// repeated.
template <class T>
auto Text(T s_OPTIONS::*field) {
  return [field](s_OPTIONS* o, const std::string& value) {
    if constexpr (std::is_same_v<T, std::string>)
      o->*field = value;
    else
      (o->*field).push_back(value);
    return !value.empty();
  };
}

// Zero is refused because these fields use it for "not given". The field is written even when the
// value is refused, but ReadOptions then fails as a whole.
auto Number(double s_OPTIONS::*field, double most) {
  return [field, most](s_OPTIONS* o, const std::string& text) {
    float value = 0;
    const bool read = FMT_ReadFloat(text.c_str(), &value);
    o->*field = value;
    return read && value > 0 && value <= most;
  };
}

// The number is read as signed, so no limit above 0x7FFFFFFF could be reached. `out` is written
// before the range is checked.
bool Whole(const std::string& text, u32 least, u32 most, u32* out) {
  i32 value = 0;
  if (!FMT_ReadInt(text.c_str(), &value) || value < 0) return false;
  *out = static_cast<u32>(value);
  return *out >= least && *out <= most;
}

auto Switch(bool s_OPTIONS::*field) {
  return [field](s_OPTIONS* o, const std::string&) {
    o->*field = true;
    return true;
  };
}

// The value is checked for nothing here; it reaches the game through `line` alone.
bool LeaveToGame(s_OPTIONS*, const std::string&) { return true; }

bool TakeSize(s_OPTIONS* o, const std::string& text) {
  // A missing x gives the text's length: "800" yields 3, which is its size, and is refused, while
  // "800x600" splits at 3.
  const size_t x = std::min(text.find('x'), text.size());
  return x < text.size() && Whole(text.substr(0, x), 64, 8192, &o->width) &&
         Whole(text.substr(x + 1), 64, 8192, &o->height);
}

bool TakeJoin(s_OPTIONS* o, const std::string& text) {
  // Only the first two colons divide. "localhost:5000:a:b" gives first 9 and second 14, so port
  // 5000 and the password "a:b".
  const size_t first = std::min(text.find(':'), text.size());
  const size_t second = std::min(text.find(':', first + 1), text.size());
  const std::string host = text.substr(0, first) == "localhost" ? "127.0.0.1" : text.substr(0, first);
  in_addr address = {};
  if (inet_pton(AF_INET, host.c_str(), &address) != 1) return false;
  o->address = ntohl(address.s_addr);
  o->port = NET_USUAL_PORT;
  if (first < text.size() && !Whole(text.substr(first + 1, second - first - 1), 1, 65535, &o->port)) return false;
  if (second < text.size()) o->password = text.substr(second + 1);
  o->task = e_TASK::join;
  // The target ends before the password, so that is not part of it.
  o->target = text.substr(0, second);
  // Counted after narrowing, so the limit of 31 is in the game's own characters and not in UTF-8
  // bytes.
  return TXT_NarrowUtf8(o->password).size() < 32;
}

// FILE.png or FILE.png@FRAME
bool TakeShot(s_OPTIONS* o, const std::string& text) {
  s_SHOT shot;
  const size_t at = text.rfind('@');
  shot.file = text.substr(0, at);
  // Frame 0 cannot be asked for, as it stands for the last one.
  if (at != std::string::npos && !Whole(text.substr(at + 1), 1, 1 << 30, &shot.frame)) return false;
  // More than four characters are asked for, so a bare ".png" is no name. Capital letters in the
  // ending are not accepted.
  const std::string kind = shot.file.size() > 4 ? shot.file.substr(shot.file.size() - 4) : "";
  o->shots.push_back(shot);
  return kind == ".png" || kind == ".bmp" || kind == ".jpg";
}

bool TakeSound(s_OPTIONS* o, const std::string& text) {
  o->sound = text;
  return text.size() > 4 && text.ends_with(".wav");
}

// Built at the first call and kept. The order of the rows is the order of the help, and a heading
// covers what follows it up to the next one.
const std::vector<s_ROW>& Rows() {
  static const std::vector<s_ROW> rows = {
      {"What to do", nullptr, nullptr, nullptr},
      {"menu", nullptr, "open the main menu, as with no task at all", Task(e_TASK::none)},
      {"level", "FILE.sco", "play a level alone", Task(e_TASK::level)},
      {"load", "FILE.k3g", "go on with a saved game", Task(e_TASK::load)},
      {"server", "FILE.srv", "run a dedicated server until it is stopped", Task(e_TASK::server)},
      {"dedicated", nullptr, "the same, set up on a page; without --window steps work it, and Shift+Tab leads to Start",
       LeaveToGame},
      {"join", "IP[:PORT[:PASSWORD]]", "join a server", TakeJoin},
      {"editor", "FILE.sco", "open a scene in the editor", Task(e_TASK::editor)},
      {"check", nullptr, "start everything, run five frames, end", Task(e_TASK::check)},
      {"logos", nullptr, "the logos, then the main menu; a key ends them early", Task(e_TASK::logos)},
      {"For how long", nullptr, nullptr, nullptr},
      {"seconds", "N", "from the moment that it shows", Number(&s_OPTIONS::seconds, 1e7)},
      {"frames", "N", "from the start; 60 when nothing is said",
       [](s_OPTIONS* o, const std::string& v) { return Whole(v, 1, 1 << 30, &o->frames); }},
      {"And meanwhile, each as often as you like", nullptr, nullptr, nullptr},
      {"do", "STEP", "\"at 2 key W 1.5\", \"click 1\"; --help-steps lists all", Text(&s_OPTIONS::steps)},
      {"desk", "FILE", "such steps from a file, - from standard input", Text(&s_OPTIONS::step_files)},
      {"console", "TEXT", "a console line, once it shows", Text(&s_OPTIONS::console)},
      {"call", "NAME[,ARG...]", "a function of the game, once it shows", Text(&s_OPTIONS::calls)},
      {"shot", "FILE.png[@FRAME]", "save a picture of that frame, else of the last; also .bmp, .jpg", TakeShot},
      {"pictures", "DIR", "for the step \"picture\"; no other frame is painted", Text(&s_OPTIONS::pictures)},
      {"story", nullptr, "tell what happens in the level, in place of the console's lines", Switch(&s_OPTIONS::story)},
      {"save", "FILE.sco", "save the editor's scene at the end", Text(&s_OPTIONS::save)},
      {"Where and how", nullptr, nullptr, nullptr},
      {"data", "DIR", "the game's files", Text(&s_OPTIONS::data)},
      {"addon", "FILE", "an archive among them that adds more", LeaveToGame},
      {"write", "DIR", "profiles, saves, own levels, all it writes; without it ~/.local/share/juntrava2",
       [](s_OPTIONS* o, const std::string& v) {
         o->write_given = true;
         o->write = v;
         return !v.empty();
       }},
      {"window", nullptr, "show it in a window and let keyboard and mouse play it, until that is closed",
       Switch(&s_OPTIONS::window)},
      {"silent", nullptr, "no sound with the window", Switch(&s_OPTIONS::silent)},
      {"sound", "FILE.wav", "write what one would hear, with or without a window", TakeSound},
      {"size", "WxH", "of the picture, 800x600; a window's else comes from the options page", TakeSize},
      {"rate", "FPS", "exact frames as fast as they can be made, not in real time", Number(&s_OPTIONS::rate, 10000)},
      {"seed", "N", "for the random numbers",
       [](s_OPTIONS* o, const std::string& v) {
         // Kept apart from the number, since 0 is a seed like others.
         o->has_seed = true;
         return Whole(v, 0, 0x7FFFFFFF, &o->seed);
       }},
      {"strict", nullptr, "a question that no step answers is a failure", Switch(&s_OPTIONS::strict)},
      {"help", nullptr, nullptr, Switch(&s_OPTIONS::help)},
      {"help-steps", nullptr, nullptr, Switch(&s_OPTIONS::help_steps)},
  };
  return rows;
}

// Gives the tail of an error message, with its own punctuation in front.
std::string Nearest(const std::string& name) {
  c_Nearest nearest(name);
  for (const s_ROW& row : Rows())
    if (row.take) nearest.Look(row.name);
  return nearest.Found().empty() ? "; --help lists them" : "; did you mean --" + nearest.Found() + "?";
}

std::string Form(const s_ROW& row) {
  return std::string("--") + row.name + (row.value ? std::string(" ") + row.value : "");
}

}  // namespace

// `error` must be empty on entry, since the result at the end is whether it still is. After a
// failure `out` keeps what was read up to there.
bool ReadOptions(const std::vector<std::string>& args, s_OPTIONS* out, std::string* error) {
  int tasks = 0;
  for (size_t i = 0; i < args.size(); i++) {
    const std::string& word = args[i];
    if (word.size() < 2 || word[0] != '-') {
      *error = "\"" + word + "\" belongs to no option; --help lists them";
      return false;
    }
    // --name VALUE or --name=VALUE
    std::string name = word.substr(word.find_first_not_of('-') == std::string::npos ? 0 : word.find_first_not_of('-'));
    const size_t equals = name.find('=');
    // The first = divides, so --call=NAME,a=b keeps "NAME,a=b" whole.
    const bool inside = equals != std::string::npos;
    std::string value = inside ? name.substr(equals + 1) : "";
    name = name.substr(0, equals);
    const auto row =
        std::find_if(Rows().begin(), Rows().end(), [&](const s_ROW& r) { return r.take && name == r.name; });
    if (row == Rows().end()) {
      *error = "no such option: --" + name + Nearest(name);
      return false;
    }
    // The next word is taken whatever it looks like, which lets "--desk -" mean standard input.
    // Without a next word the value stays empty and is refused below.
    if (row->value && !inside && i + 1 < args.size()) value = args[++i];
    // The task is emptied first to see whether `take` sets one. If so it counts, else the earlier
    // one is put back. --level and --join together make 2, and so does --level given twice.
    const e_TASK before = std::exchange(out->task, e_TASK::none);
    // A value must not be empty, and an option without one refuses an = after its name, as in
    // --window=1.
    const bool taken = (row->value ? !value.empty() : !inside) && row->take(out, value);
    if (out->task == e_TASK::none)
      out->task = before;
    else
      tasks++;
    if (!taken) {
      *error = "the form is: " + Form(*row) + (row->help ? std::string("   ") + row->help : "");
      return false;
    }
    // The value goes between double quotes in `line`, so one inside it would end it early.
    // --size=800x600 is added as --size "800x600".
    std::ranges::replace(value, '"', '\'');
    out->line += " --" + name + (row->value ? " \"" + value + "\"" : "");
  }
  // The checks from here on do not return, so when several fail the last message is the one told.
  if (tasks > 1) *error = "one of --level, --load, --server, --join, --editor, --check and --logos at a time";
  if (out->window && !out->pictures.empty()) *error = "--window does not go with --pictures, which paints few frames";
  if (!out->sound.empty() && (out->silent || out->task == e_TASK::server))
    *error = "--sound goes neither with --silent nor with --server, which hears nothing";
  // Only the reason for a refusal matters here; the converted name is dropped.
  std::string name;
  for (const std::string& file : {out->target, out->save})
    if (const std::string why = FS_FromHostName(file, &name); !why.empty()) *error = why;
  if (!TXT_HasLetters(out->password) && TXT_NarrowUtf8(out->password).find_first_not_of('?') == std::string::npos)
    *error = "--join: the game has no such letters for a password";
  if (!out->save.empty() && out->task != e_TASK::editor) *error = "--save needs --editor FILE.sco";
  return error->empty();
}

std::string OptionsHelp() {
  std::string text;
  for (const s_ROW& row : Rows()) {
    // A heading has no help, so it gets this line alone; --help and --help-steps get none.
    if (!row.take) text += std::string(row.name) + ":\n";
    if (row.help) text += FMT_Text("  %-27s %s\n", Form(row), row.help);
  }
  return text;
}
