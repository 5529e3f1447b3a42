// What a window is made of and the state of the whole desktop. Only the desktop's own sources look in here, and what
// draws it for a person.
#pragma once

#include <deque>
#include <functional>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/desktop/controls.h"
#include "engine/desktop/templates.h"

constexpr i32 FRAME_SIDE = 4, FRAME_TOP = 24, FRAME_BOTTOM = 4;
constexpr i32 SCREEN_W = 1920, SCREEN_H = 1080;
constexpr i32 TAB_W = 60, TAB_H = 24, ROW_H = 16;  // places of tabs and of tree rows

struct s_LISTROW {
  std::string text;
  iptr data = 0;
  bool marked = false;
  bool unmarked = false;  // lists with marks: this row never has one
};

struct s_TVITEM {
  std::string text;
  int image = -1;
  bool expanded = false;
  s_TVITEM* parent = nullptr;
  std::vector<std::unique_ptr<s_TVITEM>> children;
};

struct s_TOOLBUTTON {
  s_TBBUTTON def;
  bool enabled = true, checked = false;
};

struct s_FRAMEMARK {
  i32 frame = 0;
  bool selected = false;
};

struct s_MENUITEM {
  u32 id = 0;
  std::string text;
  bool enabled = true, checked = false;
  s_MENU* sub = nullptr;  // owned
};
struct s_MENU {
  std::vector<s_MENUITEM> items;
  int wanted = -1;  // of them: a key asks to open it
  ~s_MENU();
};

// Pictures of one size below each other, 0xAARRGGBB.
struct s_IMGLIST {
  int w = 0, h = 0, count = 0;
  std::vector<u32> pixels;
};

struct s_WND {
  s_CTL_DEF def;
  std::string text;
  std::string templ;  // of a dialog
  s_WND* parent = nullptr;
  std::vector<s_WND*> children;
  std::unordered_map<int, s_WND*> by_id;

  RECT rc;    // with its frame; of a child in the parent's client pixels, else on the screen
  RECT seen;  // where a person sees it in the program's window
  bool is_dialog = false, is_child = false, framed = false, beside_view = false;
  bool shown = true, enabled = true, minimised = false, stale = false, ending = false;
  WNDPROC proc = nullptr;
  DLGPROC dlg_proc = nullptr;
  iptr user = 0;
  bool modal = false, ended = false;
  iptr result = 0;

  int check = 0;                // check boxes, radio buttons
  std::vector<s_LISTROW> rows;  // lists, tabs, parts of a status window
  int sel = -1, caret = 0;
  int extent = 0;
  int lo = 0, hi = 100, pos = 0;  // track bars, up-downs, frame bar
  int sel_from = 0, sel_to = 0;   // edits
  std::vector<s_FRAMEMARK> marks;
  s_TVITEM root;
  s_TVITEM *item = nullptr, *first_item = nullptr;
  bool scrolls_to_first = false;  // until a screen has shown it
  std::vector<s_TOOLBUTTON> buttons;
  s_IMGLIST* images = nullptr;
  s_BMP* picture = nullptr;
  std::unique_ptr<s_MENU> menu;

  ~s_WND();
};

struct s_POSTED {
  s_WND* wnd;  // null: input, for whoever has the focus by then
  u32 msg;
  uptr w;
  iptr l;
  int modifiers = 0;  // of input: as they were when it was made
};
struct s_TIMER {
  s_WND* wnd;
  uptr id;
  u64 period, due;
};

// The pop-up menu that was opened last; its owner may destroy the original at once.
struct s_POPUP {
  s_WND* owner = nullptr;
  std::unique_ptr<s_MENU> menu;  // null: one has been chosen from it
  POINT place;
  u32 number = 0;  // counts them
};

struct s_DESKTOP {
  std::unordered_map<const s_WND*, std::unique_ptr<s_WND>> windows;
  std::vector<s_WND*> order;                 // the newest last
  std::vector<std::unique_ptr<s_WND>> gone;  // destroyed while messages run that still know them
  int running = 0;
  s_WND *main = nullptr, *focus = nullptr, *capture = nullptr;
  std::deque<s_POSTED> posted;
  std::vector<s_TIMER> timers;
  std::vector<s_WND*> stale;
  bool quit = false;
  s_POPUP popup;
  std::function<s_WND*(POINT)> find;  // null: nobody looks
  bool dragging = false;              // while a dialog hears of a value that the hand still moves
};
extern s_DESKTOP desktop;

// While one of these lives, destroyed windows keep their memory.
struct c_Running {
  c_Running() { desktop.running++; }
  ~c_Running() {
    if (--desktop.running == 0) desktop.gone.clear();
  }
  c_Running(const c_Running&) = delete;
};

s_WND* NewWindow(s_WND* parent, const s_CTL_DEF& def, const RECT& rc, WNDPROC proc);
void Unmark(s_WND* wnd);         // forgets it wherever the desktop keeps windows
bool IsShown(const s_WND* wnd);  // it and all that it lies in
RECT ScreenRect(const s_WND* wnd);
POINT ClientOrigin(const s_WND* wnd);
s_WND* DialogOf(s_WND* wnd);  // itself or the dialog that it lies in
s_WND* ModalDialog();         // the one that all else waits for; null: none
s_WND* ControlAt(s_WND* wnd, POINT screen);
void CopyOut(const std::string& text, char* out, int size);

iptr Command(s_WND* control, u32 code);  // WM_COMMAND to the control's dialog
iptr Notify(s_WND* control, s_NOTIFY note);
iptr ControlProc(s_WND* control, u32 msg, uptr w, iptr l);
void SetEditText(s_WND* edit, const std::string& text);
const char* ListText(const s_WND* list, int row);
void Paint(s_WND* picture);

int PumpPosted();                 // messages delivered
bool PickFromMenus(u32 command);  // false: no open menu offers it

// What a user does with a control. False: it cannot be used now.
bool UserClick(s_WND* control);
bool UserChoose(s_WND* list, int row, bool on);
bool UserDouble(s_WND* list, int row);
bool UserSlide(s_WND* bar, int pos);
bool UserStep(s_WND* updown, int delta);
bool UserTab(s_WND* tab, int index);
bool UserTree(s_WND* tree, s_TVITEM* item, int how);
bool UserTool(s_WND* toolbar, int command);
bool UserType(s_WND* edit, const char* text);
void UserEnter(s_WND* edit, const char* text, bool dragging);  // and the page takes it

// Steps that wait for a modal dialog; false: none.
bool RunDialogStep(s_WND* dlg);
bool RunIdleStep();
