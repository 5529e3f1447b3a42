// The panel's page that follows the log.
#include <algorithm>
#include <string_view>

#include "engine/core/log.h"
#include "engine/desktop/controls.h"
#include "engine/desktop/loop.h"
#include "game/editor/dialogs/dialog_fields.h"
#include "game/editor/panel/panel.h"
#include "game/editor/panel/panel_pages.h"

namespace {

enum : u32 { CLASS_INFO = 1, CLASS_WARNING = 2, CLASS_ERROR = 4, CLASS_ALL = 7 };
enum : int { LINES = 1244, FOLLOW = 1049, PERIOD = 1052, FIRST_FILTER = 1053, LAST_FILTER = 1056 };
constexpr u32 FILTERS[] = {CLASS_ALL, CLASS_ERROR, CLASS_WARNING, CLASS_INFO};
constexpr uptr TIMER = 100;
constexpr i32 SHORTEST_PERIOD = 100;
constexpr size_t LONGEST_LINE = 999;

struct {
  i32 period = 500;  // milliseconds
  bool follow = true;
  int filter = FIRST_FILTER;
  size_t read = 0;  // characters of the log that the list has seen, with those that are gone
} tab;

// Lines read "<tick>: <class> : text"; 0 for all others.
u32 ED_LOG_ClassifyLine(std::string_view line) {
  // For "12: WARNING : text" the colons are at 2 and 12, so the word between them is " WARNING "
  // until the blanks are cut off.
  const size_t first = line.find(':'), second = first == line.npos ? first : line.find(':', first + 1);
  if (second == line.npos) return 0;
  std::string_view word = line.substr(first + 1, second - first - 1);
  // With nothing but blanks between the colons the search gives npos; min turns that into the
  // whole length, the word becomes empty and matches no class.
  word.remove_prefix(std::min(word.find_first_not_of(" \t"), word.size()));
  word = word.substr(0, word.find_last_not_of(" \t") + 1);
  if (word == "Info") return CLASS_INFO;
  if (word == "WARNING") return CLASS_WARNING;
  if (word == "ERROR") return CLASS_ERROR;
  return 0;
}

void Follow(s_WND* page) {
  s_WND* list = GetDlgItem(page, LINES);
  if (tab.follow) LST_SetSel(list, LST_Count(list) - 1);
}

void ED_LOG_Fill(s_WND* page) {
  size_t gone = 0;
  const char* const text = LOG_F_GetLogText(false, &gone);  // others read the log, too
  if (!text) return;
  const std::string_view log = text;
  // Turns the running count into an index into the text still held: read 5000 with 1200 gone
  // starts at 3800. If more has gone than was read, max makes it 0 instead of letting the unsigned
  // difference wrap.
  size_t at = std::max(tab.read, gone) - gone;
  while (at < log.size()) {
    // A last line without a newline gives npos; min then makes end the length of the log, so the
    // loop still ends.
    const size_t end = std::min(log.find('\n', at), log.size() - 1) + 1;
    // The cut shortens only what the list shows; at moves on by the whole line.
    std::string_view line = log.substr(at, std::min(end - at, LONGEST_LINE));
    line = line.substr(0, line.find_last_not_of("\r\n") + 1);
    // Filter 1054 picks FILTERS[1], the errors. A line without a class gives 0 and so is left out
    // even under CLASS_ALL.
    if (ED_LOG_ClassifyLine(line) & FILTERS[tab.filter - FIRST_FILTER])
      LST_Add(GetDlgItem(page, LINES), std::string(line).c_str());
    at = end;
  }
  tab.read = gone + at;
  Follow(page);
}

bool Refill(s_WND* page) {
  LST_Clear(GetDlgItem(page, LINES));
  // Reading restarts at the oldest text still held. If there is no log text, read stays 0, which
  // tells Open to disable the controls.
  tab.read = 0;
  ED_LOG_Fill(page);
  return tab.read > 0;
}

void Open(s_WND* page) {
  ED_WIN_PlaceWindow(page);
  LST_SetExtent(GetDlgItem(page, LINES), 2000);
  if (Refill(page)) {
    CheckDlgButton(page, FOLLOW, tab.follow);
    ED_SetItemNumber(page, PERIOD, "%d", tab.period);  // starts the timer
    CheckRadioButton(page, FIRST_FILTER, LAST_FILTER, tab.filter);
  } else {
    for (const int id : {LINES, FOLLOW, PERIOD}) ED_EnableItem(page, id, false);
    for (int id = FIRST_FILTER; id <= LAST_FILTER; id++) ED_EnableItem(page, id, false);
  }
  SetFocus(GetDlgItem(page, LINES));
}

void Command(s_WND* page, int id) {
  if (id == PERIOD) {
    // The shortest period holds for the timer, not for the field: 20 typed there stays visible
    // while the timer runs at 100.
    tab.period = std::max(ED_GetItemInt(page, PERIOD), SHORTEST_PERIOD);
    SetTimer(page, TIMER, tab.period);
  } else if (id == FOLLOW) {
    tab.follow = IsDlgButtonChecked(page, FOLLOW);
    Follow(page);
  } else if (id >= FIRST_FILTER && id <= LAST_FILTER) {
    tab.filter = id;
    Refill(page);
  } else if (id == IDCANCEL) {
    ED_FocusView();
  }
}

}  // namespace

iptr ED_LOG_DlgProc(s_WND* page, u32 msg, uptr w, iptr) {
  if (msg == WM_INITDIALOG) Open(page);
  if (msg == WM_COMMAND) Command(page, LoWord(w));
  if (msg == WM_TIMER) ED_LOG_Fill(page);
  if (msg == WM_DESTROY) KillTimer(page, TIMER);
  return 0;
}
