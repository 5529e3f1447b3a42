/*
 * Tells the user things, asks yes or no, lets a number be edited and keeps one timed info line. A
 * message is formatted, checked against the limits on repeats and volume, and then goes to the
 * log, the desktop layer and the installed box, if there is one. A question passes no such limit,
 * as its caller needs an answer. The limits, the box function and the info line are shared state
 * without a lock, so calls that use them must not overlap.
 */
#include "engine/core/messages.h"

#include <algorithm>
#include <charconv>
#include <string>
#include <utility>
#include <vector>

#include "base/clock.h"
#include "engine/core/log.h"
#include "engine/desktop/driver.h"
#include "engine/desktop/windows.h"
#include "engine/render/i3d_driver.h"

namespace {

constexpr u64 REPEAT_TIME = clk::SECOND;
constexpr u32 MOST_PER_SECOND = 10;
constexpr size_t REMEMBERED = 32;

struct s_Shown {
  std::string text;
  // Time of the first showing. Repeats do not renew it, so a text that never stops is let through
  // again each second.
  u64 since = 0;
  u32 count = 0;
};
std::vector<s_Shown> g_shown;  // of the last second

bool (*g_message_box)(const char* text, bool is_question) = nullptr;

// A text that comes every frame must not fill log and memory.
bool IsTooOften(const std::string& text) {
  const u64 now = clk::Real();
  std::erase_if(g_shown, [&](const s_Shown& shown) {
    if (now - shown.since < REPEAT_TIME) return false;
    // The count includes the first showing: 25 calls leave "15 more times". The line is written
    // when a later message comes by, as nothing else looks at the list.
    if (shown.count > MOST_PER_SECOND) LG(LOG_WARNING, "%u more times: %s", shown.count - MOST_PER_SECOND, shown.text);
    return true;
  });
  const auto found = std::find_if(g_shown.begin(), g_shown.end(), [&](const s_Shown& s) { return s.text == text; });
  if (found != g_shown.end()) return ++found->count > MOST_PER_SECOND;
  // New texts go to the back, so the front is the oldest.
  if (g_shown.size() == REMEMBERED) g_shown.erase(g_shown.begin());
  g_shown.push_back({text, now, 1});
  return false;
}

// Different texts are not too often, and yet they must not fill the disk of a server that writes them to a file.
bool TakeRoom(std::string* text) {
  constexpr size_t A_SECOND = 64 << 10;
  static u64 second = 0;
  static size_t left = 0;
  if (const u64 now = clk::Real() / clk::SECOND; std::exchange(second, now) != now) left = A_SECOND;
  if (!left) return false;
  // Cutting leaves no room, so later calls stop above and this is told once a second. With 100
  // bytes left, a text of 300 is cut to 100.
  if (text->size() >= left) LG(LOG_WARNING, "Too many messages: the others of this second are left out");
  text->resize(std::min(text->size(), left));
  left -= text->size();
  return true;
}

constexpr int NUMBER_FIELD = 1363;

iptr NumberBoxProc(s_WND* dialog, u32 message, uptr w, iptr l) {
  if (message == WM_INITDIALOG) {
    SetUserData(dialog, l);
    SetDlgItemText(dialog, NUMBER_FIELD, FMT_Text("%u", *reinterpret_cast<u32*>(l)).c_str());
    return 1;
  }
  // For WM_COMMAND the upper half of w is the notification code, 0 for a click, so comparing the
  // whole value lets only clicks through.
  if (message != WM_COMMAND) return 0;
  if (w == IDCANCEL) EndDialog(dialog, 0);
  if (w != IDOK) return 0;
  char text[32];
  const int length = GetWindowText(GetDlgItem(dialog, NUMBER_FIELD), text, sizeof text);
  u32 value = 0;
  // The whole field must be one number: "12a", an empty field and 4294967296 all fail.
  const auto result = std::from_chars(text, text + length, value);
  if (result.ec != std::errc() || result.ptr != text + length) return 1;  // no number: the box stays
  *reinterpret_cast<u32*>(GetUserData(dialog)) = value;
  EndDialog(dialog, 1);
  return 1;
}

constexpr float INFO_SECONDS = 5;
std::string g_info;
float g_info_left = 0;

}  // namespace

void COM_SetMessageBox(bool (*show)(const char* text, bool is_question)) { g_message_box = show; }

void COM_messageV(const char* fmt, const s_FMT_Arg* args, u32 count) {
  std::string text = FMT_TextV(fmt, args, count);
  // Repeats are sorted out first, so they use up no room. TakeRoom may shorten the text for all
  // that follows.
  if (LOG_HasSaidEnough() || IsTooOften(text) || !TakeRoom(&text)) return;
  LG(LOG_ERROR, "%s", text);
  desk::Log(text);
  if (g_message_box) g_message_box(text.c_str(), false);
}

bool COM_questionV(const char* fmt, const s_FMT_Arg* args, u32 count) {
  const std::string text = FMT_TextV(fmt, args, count);
  const bool yes =
      g_message_box ? g_message_box(text.c_str(), true) : desk::TakeAnswer("", text, {IDYES, IDNO}) == IDYES;
  LG(LOG_INFO, "%s - %s", text, yes ? "yes" : "no");
  return yes;
}

bool COM_WIN_ChangeDword(u32* value) {
  u32 changed = *value;
  // The box edits a copy, so cancelling leaves the caller's value alone.
  if (DialogBoxParam(nullptr, "#228", nullptr, NumberBoxProc, reinterpret_cast<iptr>(&changed)) != 1) return false;
  *value = changed;
  return true;
}

void OSI_Init() { OSI_Release(); }

void OSI_Release() {
  g_info.clear();
  g_info_left = 0;
}

void OSI_DoTick(float dt) {
  if (g_info.empty()) return;
  g_info_left -= dt;
  // Written as a negation so that a NaN also ends the line.
  if (!(g_info_left > 0)) OSI_Release();
}

void OSI_SetV(const char* fmt, const s_FMT_Arg* args, u32 count) {
  g_info = FMT_TextV(fmt, args, count);
  std::ranges::replace(g_info, '\n', ' ');  // it has one line
  g_info_left = INFO_SECONDS;
}

// Points into g_info: good only until the line is next set or cleared.
const char* OSI_Get() { return g_info.c_str(); }

void OSI_Render() {
  if (!I3D_driver || g_info.empty()) return;
  constexpr float ABOVE_HEALTH = 0.78f;  // what a game shows in the corners below stays in sight
  const float y = static_cast<float>(I3D_driver->ScreenHeight()) * ABOVE_HEALTH - 2 * I3D_driver->FontHeight(1);
  I3D_driver->Text(10, y, 1, 1, 1, 0xFFFFFFFF, g_info.c_str());
}
