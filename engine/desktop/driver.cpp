/*
 * Plays prepared user actions and answers into the desktop. Steps wait by the template name of
 * their dialog; answers, files and colours are taken front first, and when none is left the matter
 * goes to a watching person or, in strict mode, is reported. Keys, mouse and wheel go two ways:
 * into the engine's input as state, and into desktop.posted as messages that run later. Actions on
 * controls look the control up by its id and hand it to the User functions. GetKeyState reads the
 * same state, so dialogs and engine agree on what is held.
 */
#include "engine/desktop/driver.h"

#include <algorithm>
#include <deque>
#include <map>
#include <stdexcept>
#include <string_view>
#include <utility>

#include "engine/core/text_helpers.h"
#include "engine/core/utf8.h"
#include "engine/desktop/answers.h"
#include "engine/desktop/input_state.h"
#include "engine/desktop/keys.h"
#include "engine/desktop/loop.h"
#include "engine/desktop/window_data.h"
#include "engine/input/input.h"

s_HANDS hands;

namespace {

constexpr size_t MAX_LOG = 10000;

// A step runs once, for the first modal dialog made from this template that asks.
struct s_Steps {
  std::string templ;
  std::function<void(s_WND*)> run;
};
// Reset assigns a fresh value, so a member added here needs a default that means "nothing
// prepared".
struct s_Driver {
  std::deque<s_Steps> steps;
  std::function<bool()> idle;
  std::deque<int> answers;
  std::deque<std::vector<std::string>> files;
  std::deque<u32> colours;
  std::vector<std::string> log;
  bool strict = false;
  std::function<void(const std::string&)> unanswered;
};
s_Driver driver;

// Outside strict mode this is silent. With a handler it returns, and the caller goes on with its
// default; without one it throws.
void ReportUnanswered(const std::string& text) {
  if (!driver.strict) return;
  if (!driver.unanswered) throw std::runtime_error("nobody answered: " + text);
  driver.unanswered(text);
}

template <class T>
bool Take(std::deque<T>& queue, T* out) {
  // On an empty queue *out keeps its value; TakeAnswer relies on that for its default.
  if (queue.empty()) return false;
  *out = std::move(queue.front());
  queue.pop_front();
  return true;
}

// A toolbar inside the dialog that has this command.
s_WND* ToolbarWith(s_WND* dlg, int command) {
  // A button's command is no control id, so GetDlgItem cannot find it. The search covers the
  // dialog's direct children.
  if (!IsWindow(dlg)) return nullptr;
  for (s_WND* child : dlg->children)
    for (const s_TOOLBUTTON& b : child->buttons)
      if (b.def.style != TB_SEPARATOR && b.def.command == command) return child;
  return nullptr;
}

s_TVITEM* FindTreeItem(s_WND* tree, const std::string& path) {
  s_TVITEM* at = nullptr;
  // For "Package\g\a.bes" begin runs 0, 8, 10 and then 16, which is past the size of 15 and ends
  // the walk. Of siblings with the same name the first is taken.
  for (size_t begin = 0; begin <= path.size();) {
    const size_t end = std::min(path.find('\\', begin), path.size());
    const std::string name = path.substr(begin, end - begin);
    s_TVITEM* item = TV_Child(tree, at);
    while (item && !COM_TXT_strings_same(item->text.c_str(), name.c_str())) item = TV_Next(tree, item);
    if (!item) return nullptr;
    at = item;
    begin = end + 1;
  }
  return at;
}

// Packed as Windows does it, x in the low word and y in the high one: 300, 200 gives 200 * 65536 +
// 300 = 13107500.
iptr MousePlace() { return (hands.cursor.x & 0xFFFF) | iptr(hands.cursor.y & 0xFFFF) << 16; }

// Bits from VK_SHIFT on: Shift, Ctrl, Alt.
int Modifiers() {
  // Left and right keys count as one. Shift with Alt gives 1 | 4 = 5.
  const auto either = [](u32 a, u32 b) { return INP_HostIsDown(a) || INP_HostIsDown(b); };
  return either(KEY_LSHIFT, KEY_RSHIFT) | either(KEY_LCTRL, KEY_RCTRL) << 1 | either(KEY_LALT, KEY_RALT) << 2;
}

// The modifiers are recorded now because the message runs later, when the keys may be up again, as
// after Press.
void PostInput(u32 msg, uptr w, iptr l) { desktop.posted.push_back({nullptr, msg, w, l, Modifiers()}); }

}  // namespace

bool RunDialogStep(s_WND* dlg) {
  const auto waits = [&](const s_Steps& s) { return COM_TXT_strings_same(s.templ.c_str(), dlg->templ.c_str()); };
  const auto next = std::find_if(driver.steps.begin(), driver.steps.end(), waits);
  if (next == driver.steps.end()) return false;
  // Taken out of the queue before it runs: the step may open another dialog or queue further
  // steps, which would change the deque under the iterator.
  const auto run = std::move(next->run);
  driver.steps.erase(next);
  run(dlg);
  return true;
}

bool RunIdleStep() { return driver.idle && driver.idle(); }

bool TakeFiles(const std::string& title, std::vector<std::string>* paths) {
  // True with an empty list is a prepared cancel; false means that nothing was prepared. With a
  // watcher there is no report, since he can still be asked.
  if (Take(driver.files, paths)) return true;
  if (!desktop.find) ReportUnanswered(title);
  return false;
}

bool TakeColour(u32* colour) {
  if (Take(driver.colours, colour)) return true;
  if (!desktop.find) ReportUnanswered("choose a colour");
  return false;
}

// Shared with the engine's input: one state of keys. A procedure that runs for an input message sees the modifiers as
// they were when the user made it.
i16 GetKeyState(int vk) {
  // Negative as i16, so the high bit is set, which is where callers of GetKeyState look for a key
  // that is down.
  constexpr i16 DOWN = -128;
  // The codes of the mouse buttons are also their bits in hands.buttons: 1, 2 and 4.
  if (vk == VK_LBUTTON || vk == VK_RBUTTON || vk == VK_MBUTTON) return hands.buttons & vk ? DOWN : 0;
  if (vk >= VK_SHIFT && vk <= VK_MENU) {
    // A negative modifiers_then means that no recorded state applies, and the keys as they are now
    // count. With Ctrl held the value is 2, and VK_CONTROL shifts it by 1 to reach its bit.
    const int now = hands.modifiers_then < 0 ? Modifiers() : hands.modifiers_then;
    return now >> (vk - VK_SHIFT) & 1 ? DOWN : 0;
  }
  return INP_HostIsDown(INP_ScanFromVk(vk)) ? DOWN : 0;
}

namespace desk {

void OnDialog(const char* templ, std::function<void(s_WND*)> step) {
  driver.steps.push_back({templ ? templ : "", std::move(step)});
}
void OnIdle(std::function<bool()> step) { driver.idle = std::move(step); }

std::vector<s_WND*> Open() {
  std::vector<s_WND*> open;
  for (s_WND* wnd : desktop.order)
    if (wnd->is_dialog) open.push_back(wnd);
  return open;
}

s_WND* Find(const char* templ) {
  const std::vector<s_WND*> open = Open();
  // From the end, so of two dialogs made from one template the newer is found.
  for (size_t i = open.size(); i-- > 0;)
    if (templ && COM_TXT_strings_same(open[i]->templ.c_str(), templ)) return open[i];
  return nullptr;
}

// The newest dialog that stands by itself; pages inside another dialog are passed over.
s_WND* Top() {
  const std::vector<s_WND*> open = Open();
  for (size_t i = open.size(); i-- > 0;)
    if (!open[i]->is_child) return open[i];
  return nullptr;
}

std::string Name(s_WND* dlg) { return IsWindow(dlg) ? dlg->templ : ""; }

std::vector<int> Controls(s_WND* dlg) {
  std::vector<int> ids;
  for (const s_WND* child : IsWindow(dlg) ? dlg->children : std::vector<s_WND*>())
    if (child->def.kind != e_CTL::none) ids.push_back(child->def.id);
  return ids;
}

bool Type(s_WND* dlg, int id, const char* text) { return UserType(GetDlgItem(dlg, id), text); }
bool Choose(s_WND* dlg, int id, int row, bool on) { return UserChoose(GetDlgItem(dlg, id), row, on); }
bool DblClick(s_WND* dlg, int id, int row) { return UserDouble(GetDlgItem(dlg, id), row); }
bool Slide(s_WND* dlg, int id, int pos) { return UserSlide(GetDlgItem(dlg, id), pos); }
bool Step(s_WND* dlg, int id, int delta) { return UserStep(GetDlgItem(dlg, id), delta); }

bool Click(s_WND* dlg, int id) {
  s_WND* control = GetDlgItem(dlg, id);
  // An id without a control may be the command of a toolbar button.
  return control ? UserClick(control) : UserTool(ToolbarWith(dlg, id), id);
}

bool Tab(s_WND* dlg, int id, int index, bool right) {
  s_WND* tab = GetDlgItem(dlg, id);
  if (!right) return UserTab(tab, index);
  if (!IsWindow(tab) || tab->def.kind != e_CTL::tab || index < 0 || index >= static_cast<int>(tab->rows.size()))
    return false;
  const POINT o = ClientOrigin(tab);
  // The notice names no tab, so the cursor has to tell which one is meant. Tab 2 is hit two and a
  // half tab widths from the left, in the middle of its height.
  SetCursorPos(o.x + index * TAB_W + TAB_W / 2, o.y + TAB_H / 2);
  Notify(tab, {.code = NM_RCLICK});
  return true;
}

bool Tree(s_WND* dlg, int id, const char* path, int how) {
  s_WND* tree = GetDlgItem(dlg, id);
  s_TVITEM* item = path && tree ? FindTreeItem(tree, path) : nullptr;
  if (!item) return false;
  // With the item scrolled to the first row, half a row below the origin lies on it, so the cursor
  // needs no search for its place.
  TV_ShowFirst(tree, item);
  tree->scrolls_to_first = false;  // on a screen he has it before him, and a second click goes to the same place
  const POINT o = ClientOrigin(tree);
  SetCursorPos(o.x + 8, o.y + ROW_H / 2);
  return UserTree(tree, item, how);
}

void Key(int vk, bool down) {
  // The state changes before the message is posted, so the message for Shift itself already
  // records Shift as held. A release changes the state and posts nothing.
  INP_HostKey(INP_ScanFromVk(vk), down);
  if (!down) return;
  PostInput(WM_KEYDOWN, vk, 0);
  constexpr int SHIFT = 1;
  // With Ctrl or Alt held the key makes no letter, just the WM_KEYDOWN.
  if (Modifiers() & ~SHIFT) return;  // a command
  if (const u32 ch = INP_CharFromVk(vk, Modifiers() & SHIFT)) PostInput(WM_CHAR, ch, 0);
}

void KeyAt(u32 scan, int vk, bool down) {
  INP_HostKey(scan, down);
  // A key without a name in the layout still counts by its place, as state without a message.
  if (!down || !vk) return;
  PostInput(WM_KEYDOWN, vk, 0);
  // Printable letters arrive through Char; posting them here too would type them twice.
  if (const u32 ch = INP_CharFromVk(vk, false); ch && ch < ' ') PostInput(WM_CHAR, ch, 0);  // Enter, Backspace and such
}

void Char(char16_t letter) { PostInput(WM_CHAR, TXT_Typed(letter), 0); }

void Press(int vk) {
  Key(vk, true);
  Key(vk, false);
}

bool Strike(char16_t letter) {
  bool shift = false;
  // A letter outside ASCII is not looked up and gives false, so the caller can send it through
  // Char instead.
  const int vk = letter < 0x80 ? static_cast<int>(INP_VkFromChar(letter, &shift)) : 0;
  if (!vk) return false;
  if (shift) Key(VK_LSHIFT, true);
  Press(vk);
  if (shift) Key(VK_LSHIFT, false);
  return true;
}

void Mouse(int x, int y, int buttons) {
  // The middle button has no messages; it reaches the engine's input alone.
  static constexpr struct {
    int bit;
    u32 n, down, up;
  } BUTTONS[] = {{1, 0, WM_LBUTTONDOWN, WM_LBUTTONUP}, {2, 1, WM_RBUTTONDOWN, WM_RBUTTONUP}, {4, 2, 0, 0}};
  const POINT old = hands.cursor;
  SetCursorPos(x, y);
  // The distance is taken from where the cursor ended up, not from x and y. The move is posted
  // before hands.buttons changes, so it carries the buttons held on the way.
  if (hands.cursor.x != old.x || hands.cursor.y != old.y) {
    INP_HostMouse(hands.cursor.x - old.x, hands.cursor.y - old.y);
    PostInput(WM_MOUSEMOVE, hands.buttons, MousePlace());
  }
  // The bits that differ: from 1 to 3 gives 2, so the right button goes down and the left one,
  // still held, sends nothing.
  const int changed = buttons ^ hands.buttons;
  if (!hands.buttons && buttons) INP_HostFocus(true);  // the way to the place where it is pressed moves nothing
  hands.buttons = buttons & 7;
  for (const auto& b : BUTTONS) {
    if (!(changed & b.bit)) continue;
    const bool down = buttons & b.bit;
    INP_HostButton(b.n, down);
    if (const u32 msg = down ? b.down : b.up) PostInput(msg, hands.buttons, MousePlace());
  }
}

void Wheel(int delta) {
  INP_HostWheel(delta);
  // The step sits in the high word as a signed 16-bit number: -120 becomes 0xFF88 there.
  PostInput(WM_MOUSEWHEEL, uptr(delta & 0xFFFF) << 16, MousePlace());
}

bool MenuPick(u32 command) { return PickFromMenus(command); }

// Returns what a control shows; for a toolbar button that is its tooltip.
std::string Text(s_WND* dlg, int id) {
  s_WND* control = GetDlgItem(dlg, id);
  if (control) return control->def.kind == e_CTL::combo ? ListText(control, control->sel) : control->text;
  s_WND* bar = ToolbarWith(dlg, id);
  if (!bar) return "";
  // The dialog supplies a button's tooltip on request, so it is asked the way a tooltip would ask;
  // the text stays null if it does not answer.
  s_NOTIFY note;
  note.from = bar;
  note.id = static_cast<u32>(id);
  note.code = TTN_NEEDTEXT;
  SendMessage(dlg, WM_NOTIFY, note.id, reinterpret_cast<iptr>(&note));
  return note.text ? note.text : "";
}

std::vector<std::string> Rows(s_WND* dlg, int id) {
  std::vector<std::string> rows;
  const s_WND* control = GetDlgItem(dlg, id);
  if (!control) return rows;
  for (const s_LISTROW& row : control->rows) rows.push_back(row.text);
  // Items are listed parent first with their full path, such as "g" and then "g\a.bes", the form
  // that Tree accepts.
  const auto walk = [&](const auto& self, const s_TVITEM& parent, const std::string& path) -> void {
    for (const auto& child : parent.children) {
      rows.push_back(path + child->text);
      // rows.back() is the path just added. The prefix is a new string, so it survives when deeper
      // calls make the vector grow.
      self(self, *child, rows.back() + "\\");
    }
  };
  walk(walk, control->root, "");
  return rows;
}

int State(s_WND* dlg, int id) {
  s_WND* control = GetDlgItem(dlg, id);
  if (!control) return TB_IsChecked(ToolbarWith(dlg, id), id);
  switch (control->def.kind) {
    case e_CTL::list:
    case e_CTL::combo:
      return LST_Sel(control);
    case e_CTL::tab:
      return control->sel;
    case e_CTL::track:
    case e_CTL::updown:
    case e_CTL::frame_bar:
      return control->pos;
    default:
      return control->check;
  }
}

const s_BMP* Picture(s_WND* dlg, int id) {
  s_WND* control = GetDlgItem(dlg, id);
  // Painting that is still due has to happen first, or the picture would show an earlier state.
  UpdateWindow(control);
  return control ? control->picture : nullptr;
}

void Answer(int id) { driver.answers.push_back(id); }
void PickFile(std::vector<std::string> paths) { driver.files.push_back(std::move(paths)); }
void PickColour(u32 bgr) { driver.colours.push_back(bgr); }

int TakeAnswer(const std::string& caption, const std::string& text, const std::vector<int>& offered) {
  // offered must not be empty. A prepared answer that is not on offer is used up all the same and
  // counts as the last one: with 6 and 7 offered, 1 becomes 7.
  int answer = offered.back();
  if (Take(driver.answers, &answer)) return std::ranges::count(offered, answer) ? answer : offered.back();
  if (desktop.find) return AskByHand(caption, text, offered);
  ReportUnanswered(caption.empty() ? text : caption + ": " + text);
  return answer;
}

void Log(const std::string& line) {
  // Once the log is full, further lines are dropped until TakeLog empties it.
  if (driver.log.size() < MAX_LOG) driver.log.push_back(line);
}
std::vector<std::string> TakeLog() { return std::exchange(driver.log, {}); }

void Watch(std::function<s_WND*(POINT)> find) { desktop.find = std::move(find); }

void Strict(bool on) { driver.strict = on; }
void OnUnanswered(std::function<void(const std::string&)> handler) { driver.unanswered = std::move(handler); }

void Reset() {
  while (!desktop.order.empty()) DestroyWindow(desktop.order.front());
  // Closing windows may post, log or ask once more, so the queues are emptied after it.
  // desktop.find is left alone: a watcher stays through a reset.
  desktop.posted.clear();
  desktop.quit = false;
  desktop.popup = {};
  driver = {};
  hands = {};
  INP_Clear();
}

}  // namespace desk
