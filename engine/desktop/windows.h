// The desktop: windows, dialogs and their messages. It lives in memory, needs no screen and belongs to the game thread.
#pragma once

#include <string>

#include "base/types.h"

struct s_WND;
struct s_MENU;
struct s_TVITEM;
struct s_BMP;
struct s_DC;
using HWND = s_WND*;
using HMENU = s_MENU*;
using HBITMAP = s_BMP*;
using HDC = s_DC*;
using HINSTANCE = void*;

struct RECT {
  i32 left = 0, top = 0, right = 0, bottom = 0;
};
struct POINT {
  i32 x = 0, y = 0;
};

// Both message words are as wide as a pointer: texts and lists travel in them.
using DLGPROC = iptr (*)(s_WND* dlg, u32 msg, uptr w, iptr l);
using WNDPROC = DLGPROC;

// A picture: rows from top to bottom, padded to 4 bytes, 24 or 32 bits a pixel, blue first.
struct s_BMP {
  i32 w = 0, h = 0, bpp = 0, pitch = 0;
  u8* bits = nullptr;
};

// What WM_DRAWITEM paints into; ox, oy move the origin, nothing is painted outside the clip.
struct s_DC {
  s_BMP* target = nullptr;
  i32 ox = 0, oy = 0;
  RECT clip;
};

// lParam of WM_NOTIFY. A procedure that is asked for a tooltip answers in `text`.
struct s_NOTIFY {
  s_WND* from = nullptr;
  u32 id = 0;
  i32 code = 0;
  s_TVITEM *old_item = nullptr, *new_item = nullptr;
  i32 pos = 0, delta = 0;
  const char* text = nullptr;
};

// lParam of WM_DRAWITEM.
struct s_DRAWITEM {
  u32 id = 0;
  s_WND* wnd = nullptr;
  s_DC* dc = nullptr;
  RECT rc;
};

// A dialog: its name ("IDD_WEAPONS", "#228") and its controls as s_DialogRows takes them.
struct s_TEMPLATE {
  const char *name = nullptr, *controls = nullptr;
};

// Local or universal time, as its source says.
struct SYSTEMTIME {
  u16 year = 0, month = 0, day_of_week = 0, day = 0, hour = 0, minute = 0, second = 0, ms = 0;
  bool operator==(const SYSTEMTIME&) const = default;
};

enum e_WM : u32 {
  WM_DESTROY = 2,
  WM_MOVE = 3,
  WM_SIZE = 5,  // w: 1 when minimised
  WM_CLOSE = 0x10,
  WM_SETCURSOR = 0x20,
  WM_DRAWITEM = 0x2B,  // l: s_DRAWITEM*
  WM_NOTIFY = 0x4E,    // l: s_NOTIFY*
  WM_KEYDOWN = 0x100,  // w: virtual key
  WM_CHAR = 0x102,
  WM_INITDIALOG = 0x110,  // l: the creator's parameter
  WM_COMMAND = 0x111,     // w: id + code * 65536, l: the control or null
  WM_TIMER = 0x113,       // w: timer id
  WM_HSCROLL = 0x114,     // w: scroll code in the low word, l: the track bar
  WM_INITMENU = 0x116,    // to the main window, before one of its menu commands is chosen
  WM_MOUSEMOVE = 0x200,   // l: x + y * 65536 in client pixels
  WM_LBUTTONDOWN = 0x201,
  WM_LBUTTONUP = 0x202,
  WM_RBUTTONDOWN = 0x204,
  WM_RBUTTONUP = 0x205,
  WM_MOUSEWHEEL = 0x20A,  // w: distance in the high word, 120 a step
  WM_USER = 0x400,
  ED_WM_REFRESHPAGE = 1135,

  // Control messages that callers send by hand; each has a call in controls.h too.
  EM_SETSEL = 0xB1,
  LB_ADDSTRING = 0x180,
  LB_DELETESTRING = 0x182,
  LB_GETCURSEL = 0x188,
  LB_FINDSTRINGEXACT = 0x1A2,
  SB_SETTEXT = 1025,      // status window; w: part, l: text
  TB_CHECKBUTTON = 1026,  // w: command, l: on
  CDM_GETSPEC = 1124,     // file dialog; w: size, l: buffer
  FBM_SETRANGE = 0x8003,  // frame bar; w: first frame, l: last frame
  FBM_SETPOS = 0x8004,    // w: frame, l: 1 = tell the dialog
  FBM_GETEND = 0x8006,
  FBM_GETPOS = 0x8007,
  FBM_ADDMARK = 0x8008,       // w: frame
  FBM_REMOVEMARK = 0x8009,    // w: frame
  FBM_CLEAR = 0x800B,         // no marks; w: first frame, l: last frame
  FBM_GETSELMARKS = 0x800C,   // w: i32 array, l: its size; the number of frames written; 0, 0: how many there are
  FBN_MOVED = 0x800D,         // frame bar to its dialog; w: frame
  FBN_DELETEKEY = 0x800E,     // w: frame
  FBN_HASANIMATION = 0x800F,  // non-zero answer: there are keys to change
  FBN_MARKSDRAGGED = 0x8010,  // w: s_FRAMEBAR_DRAGS*
};

// High word of WM_COMMAND's w.
enum e_WM_COMMAND_CODE : u32 {
  BN_CLICKED = 0,
  LBN_SELCHANGE = 1,
  LBN_DBLCLK = 2,
  CBN_SELCHANGE = 1,
  CBN_SELENDOK = 9,
  EN_SETFOCUS = 0x100,
  EN_KILLFOCUS = 0x200,
  EN_CHANGE = 0x300,
  EN_UPDATE = 0x400,
};

// s_NOTIFY::code.
enum e_WM_NOTIFY_CODE : i32 {
  NM_DBLCLK = -3,
  NM_RCLICK = -5,
  NM_CUSTOMDRAW = -12,
  NM_RELEASEDCAPTURE = -16,
  TVN_SELCHANGED = -402,
  TTN_NEEDTEXT = -520,
  TCN_SELCHANGE = -551,
  CDN_SELCHANGE = -602,
  UDN_DELTAPOS = -722,
};

enum e_ID : int { IDOK = 1, IDCANCEL = 2, IDYES = 6, IDNO = 7 };
enum e_SW : int { SW_HIDE = 0, SW_SHOW = 5, SW_MINIMIZE = 6 };

inline u32 LoWord(uptr w) { return w & 0xFFFF; }
inline u32 HiWord(uptr w) { return w >> 16 & 0xFFFF; }

// Dialogs. A template is named by text or, as "#228", by number; `inst` is ignored: there is one table of templates.
iptr DialogBoxParam(void* inst, const char* templ, s_WND* owner, DLGPROC proc,
                    iptr param);  // modal; -1: unknown template
iptr DialogBoxParam(void* inst, int templ, s_WND* owner, DLGPROC proc, iptr param);
s_WND* CreateDialogParam(void* inst, const char* templ, s_WND* parent, DLGPROC proc,
                         iptr param);  // null: unknown template
s_WND* CreateDialogParam(void* inst, int templ, s_WND* parent, DLGPROC proc, iptr param);
s_WND* CreateDialogIndirectParam(void* inst, const s_TEMPLATE* templ, s_WND* parent, DLGPROC proc, iptr param);
const s_TEMPLATE* FindDialog(const char* templ);
const s_TEMPLATE* FindDialog(int templ);
void EndDialog(s_WND* dlg, iptr result);  // the dialog goes once the running message is done

// The host's own windows.
s_WND* CreateFrame(const char* caption, int w, int h, WNDPROC proc);
s_WND* CreateStatusWindow(s_WND* parent, int parts);

void DestroyWindow(s_WND* wnd);
bool IsWindow(s_WND* wnd);
iptr SendMessage(s_WND* wnd, u32 msg, uptr w, iptr l);
bool PostMessage(s_WND* wnd, u32 msg, uptr w, iptr l);
s_WND* GetDlgItem(s_WND* dlg, int id);
int GetDlgCtrlID(s_WND* wnd);
s_WND* GetParent(s_WND* wnd);

void SetWindowText(s_WND* wnd, const char* text);
int GetWindowText(s_WND* wnd, char* out, int size);  // size counts the terminating zero; the length written
int GetDlgItemInt(s_WND* dlg, int id, bool* ok, bool is_signed);
void SetDlgItemText(s_WND* dlg, int id, const char* text);
void CheckDlgButton(s_WND* dlg, int id, int state);
int IsDlgButtonChecked(s_WND* dlg, int id);  // 0, 1, 2 = indeterminate
void CheckRadioButton(s_WND* dlg, int first, int last, int id);

bool EnableWindow(s_WND* wnd, bool on);  // non-zero: it was disabled before
bool IsWindowEnabled(s_WND* wnd);
void ShowWindow(s_WND* wnd, int how);
s_WND* SetFocus(s_WND* wnd);  // the window that had it
s_WND* GetFocus();
void SetForegroundWindow(s_WND* wnd);

void MoveWindow(s_WND* wnd, int x, int y, int w, int h);  // children: in the parent's client pixels
void GetWindowRect(s_WND* wnd, RECT* out);                // in screen pixels
void GetClientRect(s_WND* wnd, RECT* out);
void ScreenToClient(s_WND* wnd, POINT* p);
void ClientToScreen(s_WND* wnd, POINT* p);
int GetSystemMetrics(int what);  // 0 screen width, 1 screen height
void InvalidateRect(s_WND* wnd, const RECT* rc, int erase);
void UpdateWindow(s_WND* wnd);

iptr GetUserData(s_WND* wnd);
void SetUserData(s_WND* wnd, iptr value);
WNDPROC SetWndProc(s_WND* wnd, WNDPROC proc);  // subclassing: the old procedure, for CallWindowProc
iptr CallWindowProc(WNDPROC proc, s_WND* wnd, u32 msg, uptr w, iptr l);
void SetCapture(s_WND* wnd);
void ReleaseCapture();
