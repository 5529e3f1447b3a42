/*
 * Runs the server's dialog: a command line with suggestions, a copy of the console's output, and
 * three texts about load, players and map. Windows messages come in through DialogProc, which
 * passes them to the one global object; the command line has a procedure of its own that posts
 * private messages to the dialog. Console output is fetched by a window timer, while the texts are
 * renewed from the game's Tick. Both the dialog and the replaced edit procedure depend on the
 * order in which the window is set up and torn down.
 */
#include "game/net/rules/dedicated_window.h"

#include <algorithm>
#include <cstring>

#include "engine/console/console.h"
#include "engine/core/messages.h"
#include "engine/core/utf8.h"
#include "engine/desktop/controls.h"
#include "engine/desktop/keys.h"
#include "engine/desktop/loop.h"
#include "engine/render/i3d_driver.h"
#include "game/core/frame_time.h"
#include "game/core/module.h"
#include "game/core/running_game.h"
#include "game/core/settings/known_settings.h"
#include "game/level/physics/tesmor.h"
#include "game/net/core/network_game.h"
#include "game/net/rules/maps.h"
#include "game/net/rules/rules.h"
#include "game/players/who_plays.h"
#include "game/weapons/items.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/vehicles/vehicle.h"

c_GAM_DedicatedWindow GAM_dedicated_window;

namespace {

// These numbers must agree with those of IDD_GAM_DEDICATED among the dialog templates.
enum e_Control : int {
  SUGGESTIONS = 1004,
  REFRESH = 1017,
  COMMAND_LINE = 1052,
  OUTPUT = 1244,
  COUNTS = 1382,
  RATES = 1383,
  MAP = 1384,
};
// The order is that of the indices which RefreshTexts passes to SetText, and of the strings in
// shown.
constexpr int TEXTS[3] = {RATES, COUNTS, MAP};
// Private messages of this dialog, above WM_USER (1024) and so apart from the system's own.
enum e_Message : u32 {
  EXECUTE = 1025,
  HISTORY_BACK = 1026,
  HISTORY_NEXT = 1027,
  OUTPUT_UP = 1028,
  OUTPUT_DOWN = 1029,
  LINE_CHANGED = 1030,
};
constexpr uptr TIMER = 213;
constexpr int MOST_LINES = 99;

const char* GetServerName() { return OPT_GetText("srv.name"); }
const char* GetMapName() { return GM_MP_running.GetMap() ? GM_MP_running.GetMap()->name.c_str() : ""; }
const char* GetModeName() { return GM_MP_running.GetMode() ? GM_MP_running.GetMode()->name.c_str() : ""; }

u32 CountRemoteClients() {  // the first one is the server's own
  const u32 count = GNT_main.server ? GNT_main.server->CountClients() : 0;
  // The test for 0 keeps the unsigned subtraction from wrapping while no server runs.
  return count ? count - 1 : 0;
}

}  // namespace

void GM_ShowMpServerWindow() {
  if (!GNT_game.IsMpServer()) return COM_message("Valid on MP server only");
  if (!GAM_dedicated_window.GetHandle() && !GAM_dedicated_window.started_from_menu) GAM_dedicated_window.Open();
}

s_WND* GAM_DEDSRV_GetWindowHandle() { return GAM_dedicated_window.GetHandle(); }

void c_GAM_DedicatedWindow::Open() {
  // A new dialog starts with the template's texts. Old strings left here would make SetText take
  // an unchanged text for one already shown.
  for (std::string& text : shown) text.clear();
  refresh = 0;
  started_from_menu = false;
  // DialogProc gets WM_INITDIALOG during this call and stores the handle, which is why GetItem
  // works right after it.
  s_WND* const dialog = CreateDialogParam(GAM_instance, "IDD_GAM_DEDICATED", I3D_driver->MainWindow(), DialogProc, 0);
  ShowWindow(dialog, SW_SHOW);
  SetFocus(GetItem(COMMAND_LINE));
}

void c_GAM_DedicatedWindow::Close() {
  if (!window) return;
  s_WND* const closed = window;
  CNS_Close(true);
  // The handle is cleared after this call, not before: WM_DESTROY arrives within it, and
  // DialogProc passes on messages for the stored window alone.
  DestroyWindow(closed);
  window = nullptr;
}

void c_GAM_DedicatedWindow::Tick(float dt) {
  constexpr float PAUSE = 0.2f;
  // Time runs down only while the window exists, as the first test ends the condition.
  if (!window || (refresh -= dt) >= 0) return;
  refresh = PAUSE;
  RefreshTexts();
}

// ---- messages ----

iptr c_GAM_DedicatedWindow::DialogProc(s_WND* dialog, u32 message, uptr w, iptr) {
  // Init sets the handle that the next line compares with; messages that come earlier find no
  // match and are dropped.
  if (message == WM_INITDIALOG) GAM_dedicated_window.Init(dialog);
  if (dialog == GAM_dedicated_window.window) GAM_dedicated_window.OnMessage(message, w);
  return 0;
}

// The command line, whose own procedure stands in its user data.
iptr c_GAM_DedicatedWindow::EditProc(s_WND* edit, u32 message, uptr w, iptr l) {
  s_WND* const dialog = GetParent(edit);
  if (message == WM_KEYDOWN) {
    // Posted rather than sent, so the dialog acts after the edit control has finished with the
    // key.
    if (w == VK_PAGE_UP) PostMessage(dialog, OUTPUT_UP, 0, 0);
    if (w == VK_PAGE_DOWN) PostMessage(dialog, OUTPUT_DOWN, 0, 0);
    if (w == VK_UP || w == VK_DOWN) {
      PostMessage(dialog, w == VK_UP ? HISTORY_BACK : HISTORY_NEXT, 0, 0);
      LST_Clear(GetDlgItem(dialog, SUGGESTIONS));
    }
  }
  // Return and letters that the console refuses end here and do not reach the edit control. Return
  // runs a command through IDOK in OnCommand instead.
  if (message == WM_CHAR && (w == VK_RETURN || !CNS_TakesLetter(static_cast<u32>(w)))) return 0;
  const iptr answer = CallWindowProc(reinterpret_cast<WNDPROC>(GetUserData(edit)), edit, message, w, l);
  // By now the control has taken the letter in, so Suggest will read the changed line.
  if (message == WM_CHAR) PostMessage(dialog, LINE_CHANGED, 0, 0);
  return answer;
}

void c_GAM_DedicatedWindow::Init(s_WND* dialog) {
  window = dialog;
  s_WND* const edit = GetItem(COMMAND_LINE);
  // SetWndProc returns the replaced procedure. It is kept in the control's user data, where
  // EditProc finds it for each call and WM_DESTROY for putting it back.
  SetUserData(edit, reinterpret_cast<iptr>(SetWndProc(edit, EditProc)));
  LST_SetExtent(GetItem(OUTPUT), 800);
  SetWindowText(window, FMT_Text("Juntrava2 v%d.%02d : %s", 1, 0, GetServerName()).c_str());
  CNS_Open();
  FillOutput();
  // Every 100 ms the timer looks for new console lines.
  SetTimer(window, TIMER, 100);
  RefreshTexts();
}

void c_GAM_DedicatedWindow::OnMessage(u32 message, uptr w) {
  constexpr int PAGE = 10;
  if (message == WM_COMMAND && HiWord(w) == BN_CLICKED) OnCommand(LoWord(w));
  if (message == WM_TIMER && w == TIMER) AppendOutput();
  if (message == EXECUTE) Execute();
  if (message == HISTORY_BACK || message == HISTORY_NEXT) StepHistory(message == HISTORY_BACK);
  if (message == OUTPUT_UP || message == OUTPUT_DOWN) MoveSelection(message == OUTPUT_UP ? -PAGE : PAGE);
  if (message == LINE_CHANGED) Suggest();
  if (message == WM_DESTROY) {
    s_WND* const edit = GetItem(COMMAND_LINE);
    SetWndProc(edit, reinterpret_cast<WNDPROC>(GetUserData(edit)));
    KillTimer(window, TIMER);
  }
}

void c_GAM_DedicatedWindow::OnCommand(u32 id) {
  // What IDOK means depends on the focus. This test must stay before the next one: TakeSuggestion
  // moves the focus to the command line, and in the other order a chosen suggestion would be
  // executed at once.
  if (id == IDOK && GetFocus() == GetItem(COMMAND_LINE)) Execute();
  if (id == IDOK && GetFocus() == GetItem(SUGGESTIONS)) TakeSuggestion();
  if (id == REFRESH) RefreshTexts();
  if (id == IDCANCEL) Close();
}

// ---- console ----

s_WND* c_GAM_DedicatedWindow::GetItem(int id) const { return GetDlgItem(window, id); }

bool c_GAM_DedicatedWindow::AddNewLines() {
  const u32 first = next_line;
  // next_line moves on even past a line that cannot be fetched, so each is asked for once.
  for (const u32 end = CNS_GetHistoryEnd(); next_line < end; next_line++) {
    char line[CNS_LINE_SIZE];
    if (CNS_GetHistoryline(next_line, line, sizeof line) == 1) LST_Add(GetItem(OUTPUT), line);
  }
  return first != next_line;
}

void c_GAM_DedicatedWindow::FillOutput() {
  LST_Clear(GetItem(OUTPUT));
  next_line = 0;
  AppendOutput();
}

void c_GAM_DedicatedWindow::AppendOutput() {
  s_WND* const output = GetItem(OUTPUT);
  // With nothing new the selection is left alone, so the user can page through older output
  // between two lines.
  if (!AddNewLines()) return;
  while (LST_Count(output) > MOST_LINES) LST_Delete(output, 0);
  LST_SetSel(output, LST_Count(output) - 1);
}

void c_GAM_DedicatedWindow::SetLine(const char* text) {
  s_WND* const edit = GetItem(COMMAND_LINE);
  SetWindowText(edit, text);
  const int end = static_cast<int>(strlen(text));
  // Puts the caret at the end, so that typing continues the inserted text.
  EDIT_Select(edit, end, end);
}

void c_GAM_DedicatedWindow::Execute() {
  char line[CNS_LINE_SIZE];
  GetWindowText(GetItem(COMMAND_LINE), line, sizeof line);
  CNS_AddCmdTxt(line, 0, nullptr);
  SetLine("");
}

void c_GAM_DedicatedWindow::StepHistory(bool back) {
  char line[CNS_LINE_SIZE];
  // Past the newest command the line is emptied; past the oldest it stays as it is.
  if (back ? CNS_HistoryCmdCrsBack() : CNS_HistoryCmdCrsNext()) {
    if (CNS_GetCmdCrsHistoryLine(line, sizeof line)) SetLine(line);
  } else if (!back) {
    SetLine("");
  }
}

void c_GAM_DedicatedWindow::MoveSelection(int lines) {
  s_WND* const output = GetItem(OUTPUT);
  LST_SetSel(output, std::max(std::min(LST_Sel(output) + lines, LST_Count(output) - 1), 0));
}

void c_GAM_DedicatedWindow::Suggest() {
  char typed[CNS_LINE_SIZE];
  s_WND* const list = GetItem(SUGGESTIONS);
  LST_Clear(list);
  std::string last;
  // An empty line gets no suggestions, since GetWindowText then returns 0.
  if (GetWindowText(GetItem(COMMAND_LINE), typed, sizeof typed))
    for (const char* c = CNS_GetFirstCommandByString(typed); c; c = CNS_GetNextCommandByString(typed)) {
      // Skips a name equal to the one just before it; equal names further apart would both be
      // listed.
      if (last != c) LST_Add(list, c);
      last = c;
    }
  SetFocus(GetItem(COMMAND_LINE));
}

void c_GAM_DedicatedWindow::TakeSuggestion() {
  char command[CNS_LINE_SIZE];
  s_WND* const list = GetItem(SUGGESTIONS);
  if (LST_Sel(list) < 0 || !LST_Text(list, LST_Sel(list), command, sizeof command)) return;
  SetLine(command);
  SetFocus(GetItem(COMMAND_LINE));
}

// ---- texts ----

void c_GAM_DedicatedWindow::SetText(u32 index, const std::string& text) {
  // Writes to the control only on a change, which spares needless repainting five times a second.
  if (shown[index] == text) return;
  shown[index] = text;
  SetWindowText(GetItem(TEXTS[index]), text.c_str());
}

void c_GAM_DedicatedWindow::RefreshTexts() {
  SetText(0, GetRates());
  SetText(1, GetCounts());
  SetText(2, GetMapText());
}

std::string c_GAM_DedicatedWindow::GetRates() {
  // Runs through 0 to 5 dots, one step per refresh, so that the window visibly lives even when the
  // numbers stand still.
  dots = (dots + 1) % 6;
  return FMT_Text("fps: %2.1f cpu:%d%% ", GAM_time.fps, static_cast<i32>(cpu)) + std::string(dots, '.');
}

std::string c_GAM_DedicatedWindow::GetCounts() const {
  const s_GNT_PlayerCount players = GNT_players->CountPlayers();
  return FMT_Text(
      "Clients: %d\nPlayers: %d  In play: %d  Alive: %d\nSpectators: %d\nLoose objects: %d  Moving: %d\nItems: %d\n"
      "Vehicles: %d\nMounted guns: %d",
      CountRemoteClients(), players.players, players.in_play, players.alive, players.spectators,
      GNT_tesmor.objects.size(), GNT_tesmor.active.size(), GM_items.Count(), GM_vehicles.Count(), GM_mwps.Count());
}

std::string c_GAM_DedicatedWindow::GetMapText() const {
  std::string text = FMT_Text("%s %s\n", GetMapName(), GetModeName());
  char16_t first[MP_TEXT_LENGTH] = {}, second[MP_TEXT_LENGTH] = {};
  for (u32 side = 0; side < 2; side++) {
    // Emptied before each call, so that a side for which the script writes nothing does not repeat
    // the text of the one before.
    first[0] = 0;
    GM_MP_main.mode_script._Call_GetSide_Stats(side, first);
    if (*first) text += TXT_ToUtf8(first) + "\n";
  }
  for (u32 line = 0; line < 3; line++) {
    first[0] = second[0] = 0;
    GM_MP_main.mode_script._Call_GetMap_ShortInfo(line, first, second);
    if (*first) text += TXT_ToUtf8(first) + " ";
    if (*second) text += TXT_ToUtf8(second);
    // A line without either text leaves no blank row.
    if (*first || *second) text += "\n";
  }
  return text;
}
