/*
 * Runs the console: a text history, a line to edit, a queue of commands and the panel that shows
 * them. Lines typed here or sent by clients go through CNS_AddCmdTxt into the queue, and
 * CNS_GetCommand runs them; what no callback handles it hands out one at a time, to be given back
 * to CNS_RelCommand. The functions share the one `console` state, which no lock guards. Commands
 * are accepted only between CNS_Init and CNS_Release, while text can be added before and after.
 */
#include "engine/console/console.h"

#include <strings.h>

#include <algorithm>
#include <cctype>
#include <cstring>
#include <ctime>
#include <deque>
#include <map>

#include "base/clock.h"
#include "engine/console/commands.h"
#include "engine/core/text_helpers.h"
#include "engine/core/utf8.h"
#include "engine/desktop/clipboard.h"
#include "engine/desktop/keys.h"
#include "engine/render/i3d_driver.h"

namespace {

constexpr size_t KEPT_LINES = 4096, KEPT_COMMANDS = 100, MAX_WAITING = 256;
// Leaves a byte for the closing zero in a buffer of CNS_LINE_SIZE.
constexpr size_t LINE_CHARS = CNS_LINE_SIZE - 1;
constexpr u32 FONT = 2;
constexpr float MARGIN = 4;
constexpr u32 CLIENT_LINES_A_SECOND = 10;

enum e_CHAR : u32 { BACKSPACE = '\b', TAB = '\t', ENTER = '\r', ESCAPE = 27, CONSOLE_KEY = '`' };

// A line on its way to Run. Client 0 means that it was entered here and not sent by a client.
struct s_Waiting {
  std::string line, prefix;
  u32 client;
};

struct s_Console {
  s_CNS_init_info info;
  bool started = false, open = false, ingame = false;
  float slid = 0;  // pixels of it that show

  // The text history outlives start and release: its indices count from the start of the program.
  std::deque<std::string> lines;
  // The index of lines[0]. After 4100 lines the oldest 4 are gone, this is 4, and the indices 4 to
  // 4099 can still be read.
  u32 first_line = 0;
  u32 scrolled = 0;

  std::string typed;
  size_t caret = 0;
  std::deque<std::string> history;
  size_t history_at = 0;  // history.size(): the empty line behind the newest

  c_CNS_Commands commands;
  std::deque<s_Waiting> waiting;
  std::deque<std::unique_ptr<s_CNS_Call>> unhandled;
  std::map<u32, u32> lines_of_client;  // since `counted_from`
  u64 counted_from = 0;
  size_t listed = 0;  // where CNS_GetNextCommandByString goes on
};
s_Console console;

void AddLine(std::string line) {
  console.lines.push_back(std::move(line));
  if (console.lines.size() <= KEPT_LINES) return;
  console.lines.pop_front();
  console.first_line++;
}

// Long lines go on in the next one.
void AddWrapped(std::string_view text) {
  while (text.size() > LINE_CHARS) {
    const size_t fits = TXT_FitUtf8(text, LINE_CHARS);
    AddLine(std::string(text.substr(0, fits)));
    text.remove_prefix(fits);
  }
  AddLine(std::string(text));
}

// A repeated line moves to the end instead of standing there twice. The cursor goes behind the
// newest, so that the next step back finds this line.
void Remember(const std::string& line) {
  auto& history = console.history;
  history.erase(std::remove(history.begin(), history.end(), line), history.end());
  history.push_back(line);
  if (history.size() > KEPT_COMMANDS) history.pop_front();
  console.history_at = history.size();
}

// No client may crowd out the others' commands.
bool HasTalkedEnough(u32 client) {
  // The clients share the window of one second, but each has a count of its own. The 10th line in
  // it passes, the 11th is refused, and refused ones are counted too.
  if (const u64 now = clk::Now(); now - console.counted_from >= clk::SECOND) {
    console.counted_from = now;
    console.lines_of_client.clear();
  }
  return ++console.lines_of_client[client] > CLIENT_LINES_A_SECOND;
}

// Takes out line ends, with which a client could print lines that look like the server's own.
std::string WithoutControls(std::string text) {
  std::replace_if(
      text.begin(), text.end(), [](char c) { return static_cast<u8>(c) < ' '; }, ' ');
  return text;
}

void Explain(const std::string& line, u32 client) {
  const auto say = [=](const std::string& text) {
    if (client && console.info.answer)
      console.info.answer(client, text.c_str());
    else
      CNS_AddTxt("%s", text);
  };
  const std::string name = CNS_FirstWord(line);
  const auto named = console.commands.Named(name);
  if (named.empty()) say("Unknown command: " + name);
  for (const s_CNS_Entry* entry : named) say(entry->Usage());
}

// Echoes the line, then calls the command that takes it. If the callback returns false, or there
// is none, the call is kept for CNS_GetCommand to hand out.
void Run(const s_Waiting& what) {
  CNS_AddTxt("%s%s", what.prefix, console.commands.Shown(what.line));
  auto call = std::make_unique<s_CNS_Call>();
  const s_CNS_Entry* entry = console.commands.Match(what.line, call.get());
  if (!entry) return Explain(what.line, what.client);
  call->client = what.client;
  // The callback may remove its own command.
  const auto callback = entry->command.callback;
  const uptr context = entry->command.context;
  if (callback && callback(call.get(), context)) return;
  // Unhandled commands leave one a frame, and other machines can send more than that.
  if (console.unhandled.size() < MAX_WAITING) console.unhandled.push_back(std::move(call));
}

void SetTyped(std::string text) {
  console.typed = std::move(text);
  console.caret = console.typed.size();
}

// Fills in what all matching names have in common. With "net.start" and "net.stop", "net." becomes
// "net.st"; the next time nothing can be added, and both names are listed instead. A single match
// is completed with a space, ready for its arguments.
void Complete() {
  std::vector<std::string> names;
  for (const char* n = CNS_GetFirstCommandByString(console.typed.c_str()); n;
       n = CNS_GetNextCommandByString(console.typed.c_str()))
    if (names.empty() || names.back() != n) names.push_back(n);
  if (names.empty()) return;
  if (names.size() == 1) return SetTyped(names[0] + " ");
  size_t common = names[0].size();
  for (const std::string& n : names) {
    size_t i = 0;
    while (i < std::min(common, n.size()) && tolower(n[i]) == tolower(names[0][i])) i++;
    common = i;
  }
  if (common > console.typed.size()) return SetTyped(names[0].substr(0, common));
  for (const std::string& n : names) CNS_AddTxt("%s", n);
}

// Leaves in `listed` the place behind the match, where the next search begins. That is a position
// in the sorted list, so adding or removing commands between two calls shifts it. The result
// points into the entry and lasts only as long as that does.
const char* FindCommand(const char* start, size_t from) {
  const auto& all = console.commands.All();
  if (!start) start = "";
  for (size_t i = from; i < all.size(); i++) {
    if (all[i]->Hidden() || strncasecmp(all[i]->name.c_str(), start, strlen(start))) continue;
    console.listed = i + 1;
    return all[i]->name.c_str();
  }
  console.listed = all.size();
  return nullptr;
}

void MoveInHistory(bool moved) {
  char line[1024];
  if (moved && CNS_GetCmdCrsHistoryLine(line, sizeof line)) SetTyped(line);
}

}  // namespace

void CNS_Init(const s_CNS_init_info* info) {
  if (info) console.info = *info;
  console.started = true;
}

// The commands go and have to be added again after the next CNS_Init. The text history, the
// remembered commands and the settings stay.
void CNS_Release() {
  console.started = false;
  console.open = false;
  console.slid = 0;
  console.commands.Clear();
  console.waiting.clear();
  console.unhandled.clear();
  console.counted_from = 0;
  SetTyped("");
}

void CNS_Open(bool ingame) {
  if (!console.started) return;
  console.open = true;
  console.ingame = ingame;
}

// Without `quiet` the panel is still drawn for a while: CNS_Render slides it out step by step.
void CNS_Close(bool quiet) {
  console.open = false;
  if (quiet) console.slid = 0;
}

bool CNS_IsOpen() { return console.open; }
bool CNS_IsIngame() { return console.ingame; }

void CNS_Render(float dt) {
  if (!console.started || !I3D_driver) return;
  const float line_height = I3D_driver->FontHeight(FONT);
  // One line more than the setting says, for the line being typed.
  const float height = line_height * static_cast<float>(console.info.lines + 1);
  const float step = dt * console.info.speed;
  // Runs on after closing, until nothing shows. The clamp also shortens the panel when the font or
  // the number of lines becomes smaller.
  console.slid = std::clamp(console.slid + (console.open ? step : -step), 0.0f, height);
  if (console.slid <= 0) return;

  const float width = static_cast<float>(I3D_driver->ScreenWidth()), bottom = console.slid;
  const u32 dark = 0xC0101810;
  const s_I3D_VtxSC quad[4] = {
      {0, 0, 0, 1, dark}, {width, 0, 0, 1, dark}, {0, bottom, 0, 1, dark}, {width, bottom, 0, 1, dark}};
  I3D_driver->Draw(quad, 2, I3D_FMT_SCREEN, I3D_TRISTRIP, 0, I3D_MODE_PLAIN);

  // What is wider than the screen goes on below.
  const size_t fit = std::max(1.0f, (width - 2 * MARGIN) / I3D_driver->TextWidth(FONT, 1, "M"));
  float y = bottom;
  const auto write = [&](const std::string& text, u32 colour) {
    const std::u16string line = TXT_FromUtf8(text);
    // Goes from the last row to the first, since y moves upwards. With a fit of 80, 200 letters
    // take (200 + 79) / 80 = 3 rows; an empty line still takes one.
    for (size_t row = line.empty() ? 1 : (line.size() + fit - 1) / fit; row-- > 0;) {
      y -= line_height;
      I3D_driver->Text(MARGIN, y, FONT, 1, 1, colour, line.substr(row * fit, fit).c_str());
    }
  };
  write("> " + console.typed.substr(0, console.caret) + "_" + console.typed.substr(console.caret), 0xFFFFFFFF);
  // Scrolling back by 10 leaves out the newest 10 lines. The smaller of both is taken, as the
  // difference is unsigned and would wrap around.
  const size_t newest = console.lines.size() - std::min<size_t>(console.scrolled, console.lines.size());
  for (size_t i = newest; i-- > 0 && y >= line_height;) write(console.lines[i], 0xFFC0D0C0);
}

// Nothing is marked here: the line is taken whole, and what is pasted whole or not at all.
static void UseClipboard(e_CLP_COMMAND command) {
  if (command == e_CLP_COMMAND::paste) {
    const std::u16string line = CLP_GetLine();
    if (!std::ranges::all_of(line, CNS_TakesLetter)) return;
    // Goes the way of typed letters, so that the caret and the limit on the length are respected.
    for (const char16_t letter : line) CNS_KeyPressed(letter);
  } else if (!console.typed.empty()) {
    CLP_Copy(console.typed);
  }
  // Comes after the copying, which needs the line.
  if (command == e_CLP_COMMAND::cut) SetTyped("");
}

void CNS_KeyDown(u32 virtual_key) {
  if (const e_CLP_COMMAND command = CLP_CommandOf(virtual_key); command != e_CLP_COMMAND::none)
    return UseClipboard(command);
  switch (virtual_key) {
    case VK_PAGE_UP:
      console.scrolled = std::min<u32>(console.scrolled + 10, console.lines.size());
      break;
    case VK_PAGE_DOWN:
      // An unsigned count: taking 10 from 4 would wrap around instead of stopping at the newest
      // line.
      console.scrolled -= std::min<u32>(console.scrolled, 10);
      break;
    case VK_END:
      console.caret = console.typed.size();
      break;
    case VK_HOME:
      console.caret = 0;
      break;
    case VK_LEFT:
      console.caret -= console.caret > 0;
      break;
    case VK_RIGHT:
      console.caret += console.caret < console.typed.size();
      break;
    case VK_UP:
      MoveInHistory(CNS_HistoryCmdCrsBack());
      break;
    case VK_DOWN:
      MoveInHistory(CNS_HistoryCmdCrsNext());
      break;
    case VK_DELETE:
      if (console.caret < console.typed.size()) console.typed.erase(console.caret, 1);
      break;
  }
}

void CNS_KeyPressed(u32 character) {
  switch (character) {
    case CONSOLE_KEY:
      return;  // this key opens and closes the console; its character arrives all the same
    case BACKSPACE:
      if (console.caret) console.typed.erase(--console.caret, 1);
      return;
    case TAB:
      return Complete();
    case ESCAPE:
      return SetTyped("");
    case ENTER:
      // This only queues the line; it runs with the next CNS_GetCommand. An empty one is dropped
      // there, but the view returns to the newest text all the same.
      CNS_AddCmdTxt(console.typed.c_str(), 0, nullptr);
      console.scrolled = 0;
      return SetTyped("");
  }
  if (character < ' ' || !CNS_TakesLetter(character) || console.typed.size() >= console.info.columns) return;
  // One byte for each letter, which is why the caret can move by single bytes. CNS_TakesLetter has
  // refused all above 0xFF.
  console.typed.insert(console.caret++, 1, static_cast<char>(character));
}

bool CNS_TakesLetter(u32 typed) {
  constexpr const char* WHY = "The game has no such letters";
  if (typed <= 0xFF) return true;
  // A refusal is explained in the history, but not twice in a row when several letters are refused
  // one after the other.
  if (console.lines.empty() || console.lines.back() != WHY) CNS_AddTxt(WHY);
  return false;
}

// One letter that can't be taken refuses the whole line, and the result is then empty.
std::string CNS_TakeUtf8(const std::string& line) {
  for (const char16_t letter : TXT_FromUtf8(line))
    if (!CNS_TakesLetter(TXT_Typed(letter))) return "";
  return TXT_NarrowUtf8(line);
}

// Control characters could disturb whoever reads the history.
void CNS_AddLines(const char* text) {
  if (!text) return;
  std::string line;
  for (; *text; text++) {
    if (*text == '\n') {
      AddWrapped(line);
      line.clear();
      // A line end at the very end opens no further line: "a\n" gives one line, "a\n\nb" gives
      // three with an empty one in the middle.
      if (!text[1]) return;
      continue;
    }
    if (*text != '\r') line += static_cast<u8>(*text) < ' ' ? ' ' : *text;
  }
  AddWrapped(line);
}

void CNS_AddLinesSysTime(const char* text) {
  if (!text) return;
  const time_t now = time(nullptr);
  tm local = {};
  localtime_r(&now, &local);
  CNS_AddTxt("%02d:%02d:%02d %s", local.tm_hour, local.tm_min, local.tm_sec, text);
}

// For readers that keep an index of their own: 0 means that there is no such line yet, -1 that it
// has been dropped already. Who gets -1 has to go on at a later index.
int CNS_GetHistoryline(u32 index, char* out, u32 size) {
  if (index >= CNS_GetHistoryEnd()) return 0;
  if (index < console.first_line) return -1;
  return COM_TXT_CopyOut(console.lines[index - console.first_line], out, size);
}

u32 CNS_GetHistoryEnd() { return console.first_line + static_cast<u32>(console.lines.size()); }

bool CNS_AddCommand(const s_CNS_command* command) {
  if (!console.started || !command || !command->name || !*command->name) return false;
  // Match fills arg without looking at its size, so a command with more parameters must not get
  // into the list.
  if (command->count > std::size(s_CNS_exec{}.arg) || (command->count && !command->param)) return false;
  console.commands.Add(*command);
  return true;
}

bool CNS_DelCommand(const s_CNS_command* command) {
  return console.started && command && command->name && console.commands.Remove(*command);
}

// Lists the commands in groups that begin with the same word. A setting stands there once, with the value it takes.
void CNS_ListCommands() {
  std::string group;
  for (const auto& entry : console.commands.All()) {
    if (entry->Hidden() || (entry->params.empty() && console.commands.Named(entry->name).size() > 1)) continue;
    // The groups rely on the alphabetical order, which keeps names with the same beginning
    // together. A name without a dot gets no heading.
    const size_t dot = entry->name.find('.');
    if (dot != entry->name.npos && entry->name.substr(0, dot) != group) {
      group = entry->name.substr(0, dot);
      CNS_AddTxt("--- %s", group);
    }
    CNS_AddTxt("%s", entry->Usage());
  }
}

const char* CNS_GetFirstCommandByString(const char* start) { return FindCommand(start, 0); }
const char* CNS_GetNextCommandByString(const char* start) { return FindCommand(start, console.listed); }

// Matches the name and reads the arguments just as Run does, but calls nothing.
bool CNS_CanRun(const char* line) {
  s_CNS_Call call;
  return line && console.commands.Match(line, &call) != nullptr;
}

void CNS_AddCmdTxt(const char* line, u32 client, const char* prefix) {
  if (!console.started || !line || CNS_FirstWord(line).empty()) return;
  // Done before the limits below, so a line typed here is remembered even when the queue is full.
  // It is remembered as shown: a secret command comes back with *** in place of its words.
  if (!client) Remember(console.commands.Shown(line));
  if (console.waiting.size() >= MAX_WAITING || (client && HasTalkedEnough(client))) return;
  console.waiting.push_back({WithoutControls(line), WithoutControls(prefix ? prefix : "> "), client});
}

// What the commands themselves add waits for the next frame.
const s_CNS_exec* CNS_GetCommand() {
  // Callbacks may add lines while the loop runs, and that would upset a walk through `waiting`
  // itself.
  std::deque<s_Waiting> now;
  now.swap(console.waiting);
  // Asked again before each line, since a command may release the console.
  for (const s_Waiting& what : now)
    if (console.started) Run(what);
  if (console.unhandled.empty()) return nullptr;
  // From here on the caller owns the call, and CNS_Release no longer frees it.
  const s_CNS_exec* first = console.unhandled.front().release();
  console.unhandled.pop_front();
  return first;
}

// What CNS_GetCommand hands out is in truth an s_CNS_Call; deleting it as such frees its texts
// too.
void CNS_RelCommand(const s_CNS_exec* command) { delete static_cast<const s_CNS_Call*>(command); }

bool CNS_HistoryCmdCrsBack() {
  if (!console.history_at) return false;
  console.history_at--;
  return true;
}

// The cursor may go one step past the newest command, to the empty line, but no further.
bool CNS_HistoryCmdCrsNext() {
  if (console.history_at >= console.history.size()) return false;
  console.history_at++;
  return true;
}

bool CNS_GetCmdCrsHistoryLine(char* out, u32 size) {
  return COM_TXT_CopyOut(console.history_at < console.history.size() ? console.history[console.history_at] : "", out,
                         size);
}
