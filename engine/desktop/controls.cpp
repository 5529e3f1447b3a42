/*
 * Implements the dialog controls on top of s_WND, which holds the rows, text, range or buttons of
 * whatever kind def.kind names. Messages arrive in ControlProc, which passes them on by kind,
 * mostly to the same functions that the program may call directly. Those check the kind first and
 * do nothing, or give a neutral answer, for a wrong or missing control. News for the dialog goes
 * to the parent through Command and Notify. Its handlers run before these return and may destroy
 * the control, so code that goes on afterwards asks IsWindow again.
 */
#include "engine/desktop/controls.h"

#include <strings.h>

#include <algorithm>

#include "base/codepage.h"
#include "engine/core/utf8.h"
#include "engine/desktop/driver.h"
#include "engine/desktop/keys.h"
#include "engine/desktop/window_data.h"

namespace {

s_WND* As(s_WND* c, e_CTL a, e_CTL b = e_CTL::none) {
  // The second kind counts only when one is given; otherwise a control of kind none would match
  // every call with one kind.
  return IsWindow(c) && (c->def.kind == a || (b != e_CTL::none && c->def.kind == b)) ? c : nullptr;
}
s_WND* AsList(s_WND* c) { return As(c, e_CTL::list, e_CTL::combo); }
s_WND* AsTab(s_WND* c) { return As(c, e_CTL::tab); }

// Checks the row only, not the kind, so that tabs and status bars can use it as well.
bool HasRow(const s_WND* c, int i) { return c && i >= 0 && i < static_cast<int>(c->rows.size()); }

int InsertRow(s_WND* c, int at, const char* text, iptr data) {
  const int count = static_cast<int>(c->rows.size());
  // Any place outside the list means its end, so -1 appends.
  if (at < 0 || at > count) at = count;
  c->rows.insert(c->rows.begin() + at, {text ? text : "", data, false});
  // The selection stays with its row: with row 2 selected, an insertion at 1 or 2 makes it 3. No
  // selection is -1, which is below every place.
  if (c->sel >= at) c->sel++;
  return at;
}

// A selected row that goes takes the selection along.
void EraseRow(s_WND* c, int i) {
  // The row must exist; callers ask HasRow first.
  c->rows.erase(c->rows.begin() + i);
  if (c->sel == i)
    c->sel = -1;
  else if (c->sel > i)
    c->sel--;
  // Keeps the caret on a row: at 2 of three rows, it moves to 1 when one goes. An empty list
  // leaves it at 0.
  c->caret = std::clamp(c->caret, 0, std::max<int>(0, static_cast<int>(c->rows.size()) - 1));
}

s_TOOLBUTTON* FindTool(s_WND* c, int cmd) {
  if (!As(c, e_CTL::toolbar)) return nullptr;
  // The answer points into the button list, so it must not be kept across an insertion.
  for (s_TOOLBUTTON& b : c->buttons)
    if (b.def.style != TB_SEPARATOR && b.def.command == cmd) return &b;
  return nullptr;
}

// The frame bar's messages from its dialog.
iptr FrameBarMessage(s_WND* bar, u32 msg, uptr w, iptr l) {
  // For most messages w is a frame number. For WM_KEYDOWN it is a key and for FBM_GETSELMARKS an
  // address; those two cases leave `frame` and `mark` alone.
  const i32 frame = static_cast<i32>(w);
  auto& marks = bar->marks;
  const auto mark = std::find_if(marks.begin(), marks.end(), [&](const s_FRAMEMARK& m) { return m.frame == frame; });
  switch (msg) {
    case WM_KEYDOWN:
      // The first message may close the dialog, so the bar is checked again before its parent is
      // used.
      if (w == VK_DELETE && SendMessage(bar->parent, FBN_HASANIMATION, 0, 0) && IsWindow(bar))
        SendMessage(bar->parent, FBN_DELETEKEY, bar->pos, 0);
      return 0;
    case FBM_SETRANGE:
      RNG_SetRange(bar, frame, static_cast<i32>(l));
      return 0;
    case FBM_SETPOS:
      RNG_SetPos(bar, frame);
      // The dialog hears of a move only when the sender asks for it with 1, and it gets the
      // position after clamping, not the frame asked for.
      if (l == 1) SendMessage(bar->parent, FBN_MOVED, bar->pos, 0);
      return 0;
    case FBM_GETEND:
      return bar->hi;
    case FBM_GETPOS:
      return bar->pos;
    case FBM_ADDMARK:
      // A frame has one mark at most, so adding it again keeps the old one and its selection.
      if (mark == marks.end()) marks.push_back({frame, false});
      return 0;
    case FBM_REMOVEMARK:
      if (mark != marks.end()) marks.erase(mark);
      return 0;
    case FBM_CLEAR:
      marks.clear();
      RNG_SetRange(bar, frame, static_cast<i32>(l));
      return 0;
    // Without a buffer this counts the selected marks; with one it writes no more than l frames
    // and answers how many. Five selected marks and room for three give 3.
    case FBM_GETSELMARKS: {
      i32* out = reinterpret_cast<i32*>(w);
      iptr n = 0;
      for (const s_FRAMEMARK& m : marks) {
        if (!m.selected || (out && n >= l)) continue;
        if (out) out[n] = m.frame;
        n++;
      }
      return n;
    }
  }
  return 0;
}

iptr ListMessage(s_WND* list, u32 msg, uptr w, iptr l) {
  const char* text = reinterpret_cast<const char*>(l);
  switch (msg) {
    case LB_ADDSTRING:
      return LST_Add(list, text);
    case LB_DELETESTRING:
      return LST_Delete(list, static_cast<int>(w));
    case LB_GETCURSEL:
      return LST_Sel(list);
    case LB_FINDSTRINGEXACT:
      return LST_Find(list, text);
  }
  return 0;
}

std::string AsKept(const s_WND* edit, u32 typed) {  // see TXT_Typed
  // An 8-bit edit stores one byte for each letter, so what has no byte becomes "?".
  if (!edit->def.utf8) return {typed > 0xFF ? '?' : static_cast<char>(typed)};
  // Up to 0xFF the typed value is a byte of the code page, not yet a Unicode letter: 0x8A widens
  // to U+0160 and is stored as C5 A0.
  const char16_t letter = typed > 0xFF ? static_cast<char16_t>(typed) : TXT_Widen(static_cast<char>(typed));
  return TXT_ToUtf8({&letter, 1});
}

// Characters that the user types.
void TypeInto(s_WND* edit, u32 ch) {
  // Of the control characters only backspace is taken.
  if ((ch < ' ' && ch != '\b') || !edit->enabled) return;
  std::string text = edit->text;
  const int size = static_cast<int>(text.size());
  // A selection may run backwards, so its ends are sorted first, and both are kept within the
  // text.
  const int a = std::clamp(std::min(edit->sel_from, edit->sel_to), 0, size);
  const int b = std::clamp(std::max(edit->sel_from, edit->sel_to), 0, size);
  // With a selection, backspace only removes that; without one it takes the letter before the
  // caret.
  const bool backwards = ch == '\b' && a == b;
  if (backwards && !a) return;
  // In UTF-8 the start moves back to the first byte of the letter: behind C3 A9 the caret is 2, so
  // `from` goes from 1 to 0 and both bytes go.
  int from = a - backwards;
  while (backwards && from && edit->def.utf8 && (text[from] & 0xC0) == 0x80) from--;  // within a letter
  const std::string typed = ch == '\b' ? "" : AsKept(edit, ch);
  text.replace(from, b - from, typed);
  const int caret = from + static_cast<int>(typed.size());
  // SetEditText moves the caret to the front and tells the dialog, so the new caret is worked out
  // before and set after, if the edit still exists.
  SetEditText(edit, text);
  if (IsWindow(edit)) EDIT_Select(edit, caret, caret);
}

// The mouse on a control does what the user means with it.
void MouseUp(s_WND* c, POINT at) {
  switch (c->def.kind) {
    case e_CTL::tab:
      UserTab(c, TAB_Hit(c, at));
      return;
    case e_CTL::tree:
      UserTree(c, TV_Hit(c, at), desk::TREE_SELECT);
      return;
    case e_CTL::list:
      UserChoose(c, at.y / ROW_H, true);
      return;
    default:
      UserClick(c);
  }
}

}  // namespace

iptr Command(s_WND* control, u32 code) {
  // The id fills the low 16 bits and the code those above: id 5 with code 2 is sent as 0x20005.
  return SendMessage(control->parent, WM_COMMAND, (control->def.id & 0xFFFF) | uptr(code) << 16,
                     reinterpret_cast<iptr>(control));
}

iptr Notify(s_WND* control, s_NOTIFY note) {
  note.from = control;
  note.id = control->def.id;
  // The receiver gets the address of this local copy, which is good only until the call returns.
  return SendMessage(control->parent, WM_NOTIFY, note.id, reinterpret_cast<iptr>(&note));
}

iptr ControlProc(s_WND* c, u32 msg, uptr w, iptr l) {
  // Both halves are signed, so a mouse left of the control or above it gives negative places:
  // 0xFFFF is -1.
  const POINT at = {static_cast<i16>(l & 0xFFFF), static_cast<i16>(l >> 16 & 0xFFFF)};
  // Mouse messages are handled alike for all kinds, before the kind is looked at.
  switch (msg) {
    case WM_LBUTTONDOWN:
      SetFocus(c);
      return 0;
    case WM_LBUTTONUP:
      MouseUp(c, at);
      return 0;
    case WM_RBUTTONUP:
      return Notify(c, {.code = NM_RCLICK});
  }
  switch (c->def.kind) {
    case e_CTL::edit:
      if (msg == WM_CHAR) TypeInto(c, static_cast<u32>(w));
      if (msg == EM_SETSEL) EDIT_Select(c, static_cast<int>(w), static_cast<int>(l));
      return 0;
    case e_CTL::list:
    case e_CTL::combo:
      return ListMessage(c, msg, w, l);
    case e_CTL::frame_bar:
      return FrameBarMessage(c, msg, w, l);
    case e_CTL::toolbar:
      if (msg == TB_CHECKBUTTON) TB_Check(c, static_cast<int>(w), l != 0);
      return 0;
    case e_CTL::status:
      if (msg != SB_SETTEXT || !HasRow(c, static_cast<int>(w)) || !l) return 0;
      // Only a text that differs is stored and logged, so a program that repeats its status does
      // not flood the log. The answer is 1 either way.
      if (std::string& shown = c->rows[w].text; shown != reinterpret_cast<const char*>(l)) {
        shown = reinterpret_cast<const char*>(l);
        desk::Log("status: " + shown);
      }
      return 1;
    default:
      return 0;
  }
}

// Lists.

int LST_Insert(s_WND* c, int at, const char* text, iptr data) { return AsList(c) ? InsertRow(c, at, text, data) : -1; }

int LST_Add(s_WND* c, const char* text, iptr data) {
  if (!AsList(c)) return -1;
  if (!c->def.sorted) return InsertRow(c, -1, text, data);
  const auto before = [](const char* t, const s_LISTROW& row) { return strcasecmp(t, row.text.c_str()) < 0; };
  // The search ignores case and ends behind equal texts, so those keep the order in which they
  // came: "BETA" added to "Alpha", "beta" becomes row 2. It relies on rows that are already
  // sorted.
  const auto place = std::upper_bound(c->rows.begin(), c->rows.end(), text ? text : "", before);
  return InsertRow(c, static_cast<int>(place - c->rows.begin()), text, data);
}

int LST_Delete(s_WND* c, int i) {
  if (!AsList(c) || !HasRow(c, i)) return -1;
  EraseRow(c, i);
  // Answers how many rows are left, so 0 is a success and -1 a refusal.
  return LST_Count(c);
}

void LST_Clear(s_WND* c) {
  if (!AsList(c)) return;
  c->rows.clear();
  c->sel = -1;
  c->caret = 0;
}

int LST_Count(s_WND* c) { return AsList(c) ? static_cast<int>(c->rows.size()) : 0; }

// The pointer belongs to the row and must not be used after the row changes or goes.
const char* ListText(const s_WND* list, int row) { return HasRow(list, row) ? list->rows[row].text.c_str() : ""; }

int LST_Text(s_WND* c, int i, char* out, int size) {
  // Emptied first, so that a failed call leaves an empty text and not an old one.
  if (out && size > 0) *out = 0;
  if (!AsList(c) || !HasRow(c, i)) return 0;
  CopyOut(c->rows[i].text, out, size);
  // This is the whole length of the row's text, whatever the size of the buffer.
  return static_cast<int>(c->rows[i].text.size());
}

iptr LST_Data(s_WND* c, int i) { return AsList(c) && HasRow(c, i) ? c->rows[i].data : 0; }

int LST_Sel(s_WND* c) {
  if (!AsList(c)) return -1;
  // With multiple selection the rows carry marks of their own, and the caret stands for the
  // current row.
  return c->def.multiple ? LST_Caret(c) : c->sel;
}

void LST_SetSel(s_WND* c, int i) {
  if (!AsList(c)) return;
  // A row that does not exist clears the selection but leaves the caret where it was.
  c->sel = HasRow(c, i) ? i : -1;
  if (c->sel >= 0) c->caret = c->sel;
}

bool LST_IsMarked(s_WND* c, int i) { return AsList(c) && HasRow(c, i) && c->rows[i].marked; }

void LST_Mark(s_WND* c, int i, bool on) {
  if (AsList(c) && HasRow(c, i)) c->rows[i].marked = on;
}

// An empty list has no caret, although the field holds 0.
int LST_Caret(s_WND* c) { return AsList(c) && !c->rows.empty() ? c->caret : -1; }

void LST_SetCaret(s_WND* c, int i) {
  if (AsList(c) && HasRow(c, i)) c->caret = i;
}

int LST_Find(s_WND* c, const char* text) {
  // For anything but a list or combo the count is 0, so the loop ends at once.
  for (int i = 0; text && i < LST_Count(c); i++)
    if (!strcasecmp(c->rows[i].text.c_str(), text)) return i;
  return -1;
}

void LST_SetExtent(s_WND* c, int pixels) {
  if (AsList(c)) c->extent = pixels;
}

// Edits. Their dialog hears of every change before the call returns, also of the program's own.
void SetEditText(s_WND* edit, const std::string& text) {
  const c_Running running;
  edit->text = text;
  // Reset before the dialog hears of the change, since the old places may lie beyond the new text.
  edit->sel_from = 0;
  edit->sel_to = 0;
  Command(edit, EN_UPDATE);
  if (IsWindow(edit)) Command(edit, EN_CHANGE);
}

bool EDIT_IsDragged() { return desktop.dragging; }

void EDIT_Select(s_WND* c, int from, int to) {
  if (!As(c, e_CTL::edit)) return;
  const int size = static_cast<int>(c->text.size());
  c->sel_from = std::clamp(from, 0, size);
  // A negative end means the end of the text, so 0 and -1 select everything. The ends are not
  // sorted here; TypeInto does that.
  c->sel_to = to < 0 ? size : std::min(to, size);
}

// Ranges.

static s_WND* AsRange(s_WND* c) {
  s_WND* bar = As(c, e_CTL::track, e_CTL::updown);
  return bar ? bar : As(c, e_CTL::frame_bar);
}

void RNG_SetRange(s_WND* c, int lo, int hi) {
  if (!AsRange(c)) return;
  c->lo = lo;
  // A range turned round shrinks to `lo` alone, because std::clamp needs ordered limits. A
  // position of 50 in a new range from 0 to 20 becomes 20.
  c->hi = std::max(lo, hi);
  c->pos = std::clamp(c->pos, c->lo, c->hi);
}

int RNG_Pos(s_WND* c) { return AsRange(c) ? c->pos : 0; }

void RNG_SetPos(s_WND* c, int pos) {
  // The parent is not told; FBM_SETPOS does that where it is wanted.
  if (AsRange(c)) c->pos = std::clamp(pos, c->lo, c->hi);
}

// Tabs. The first one that comes is selected.

int TAB_Insert(s_WND* c, int at, const char* text) {
  if (!AsTab(c)) return -1;
  const int i = InsertRow(c, at, text, 0);
  // This also applies when the selected tab was deleted before: the next insertion selects the
  // first tab again.
  if (c->sel < 0) c->sel = 0;
  return i;
}

void TAB_Delete(s_WND* c, int i) {
  // Deleting the selected tab leaves none selected; no neighbour takes its place.
  if (AsTab(c) && HasRow(c, i)) EraseRow(c, i);
}

int TAB_Sel(s_WND* c) { return AsTab(c) ? c->sel : -1; }

void TAB_SetSel(s_WND* c, int i) {
  if (AsTab(c) && HasRow(c, i)) c->sel = i;
}

int TAB_Hit(s_WND* c, POINT at) {
  const int i = at.x / TAB_W;
  // The test for negative x is needed because the division rounds towards zero: x = -3 would hit
  // tab 0.
  return AsTab(c) && at.x >= 0 && at.y >= 0 && at.y < TAB_H && HasRow(c, i) ? i : -1;
}

void TAB_AdjustRect(s_WND* c, RECT* rc) {
  // Turns the control's outer rectangle into the room for a page: the row of tabs on top, 4 pixels
  // at each other side.
  if (AsTab(c)) *rc = {rc->left + 4, rc->top + TAB_H, rc->right - 4, rc->bottom - 4};
}

// Toolbars.

s_WND* CreateToolbarEx(s_WND* parent, int id, const s_TBBUTTON* buttons, int n, int w, int h) {
  if (!IsWindow(parent)) return nullptr;
  s_CTL_DEF def;
  def.kind = e_CTL::toolbar;
  def.id = id;
  s_WND* c = NewWindow(parent, def, {0, 0, n * w, h}, ControlProc);
  for (int i = 0; i < n; i++) c->buttons.push_back({.def = buttons[i]});
  return c;
}

void TB_InsertSeparator(s_WND* c, int at) {
  if (!As(c, e_CTL::toolbar)) return;
  // Places outside the bar move to its nearest end, unlike rows, which would be appended.
  at = std::clamp<int>(at, 0, static_cast<int>(c->buttons.size()));
  c->buttons.insert(c->buttons.begin() + at, {.def = {.style = TB_SEPARATOR}});
}

void TB_Enable(s_WND* c, int cmd, bool on) {
  if (s_TOOLBUTTON* b = FindTool(c, cmd)) b->enabled = on;
}

void TB_Check(s_WND* c, int cmd, bool on) {
  s_TOOLBUTTON* b = FindTool(c, cmd);
  if (!b) return;
  // A group is a run of such buttons; one of them is down.
  if (on && b->def.style == TB_CHECKGROUP) {
    // From the pressed button the search goes both ways until another style or the end of the bar.
    // The whole run is released, this button included, and the last line presses it again.
    // Releasing a button skips this, so a group may have none down.
    s_TOOLBUTTON *first = b, *last = b;
    while (first != &c->buttons.front() && first[-1].def.style == TB_CHECKGROUP) first--;
    while (last != &c->buttons.back() && last[1].def.style == TB_CHECKGROUP) last++;
    for (s_TOOLBUTTON* other = first; other <= last; other++) other->checked = false;
  }
  b->checked = on;
}

bool TB_IsChecked(s_WND* c, int cmd) {
  const s_TOOLBUTTON* b = FindTool(c, cmd);
  return b && b->checked;
}

// Image lists.

s_IMGLIST* ImageList_Create(int w, int h, int) { return w > 0 && h > 0 ? new s_IMGLIST{w, h, 0, {}} : nullptr; }

// Black in a mask shows the picture.
int ImageList_Add(s_IMGLIST* list, s_BMP* image, s_BMP* mask) {
  // The picture must hold at least one whole cell. What is left over at the right is ignored: 50
  // pixels with cells of 16 give three.
  if (!list || !image || image->h < list->h || image->w < list->w) return -1;
  const auto pixel = [](const s_BMP* from, int x, int y) {
    // Reads three bytes in the order blue, green, red, so the picture needs at least 24 bits per
    // pixel.
    const u8* bgr = from->bits + iptr(y) * from->pitch + x * (from->bpp / 8);
    return u32(bgr[2]) << 16 | u32(bgr[1]) << 8 | bgr[0];
  };
  const int first = list->count;
  for (int left = 0; left + list->w <= image->w; left += list->w)
    for (int y = 0; y < list->h; y++)
      for (int x = left; x < left + list->w; x++) {
        // One byte of the mask is enough, as it is grey; without a mask, or beyond its edges, the
        // picture shows fully.
        const u32 hidden = mask && x < mask->w && y < mask->h ? pixel(mask, x, y) & 0xFF : 0;
        // The top byte is the opacity: mask 0 gives 255, mask 255 gives 0. Cells lie one after the
        // other, each row by row.
        list->pixels.push_back((255 - hidden) << 24 | pixel(image, x, y));
      }
  list->count += image->w / list->w;
  return first;
}

void ImageList_Destroy(s_IMGLIST* list) {
  // Windows borrow the list, so those that still show it let go of it before it is deleted.
  for (auto& [key, wnd] : desktop.windows)
    if (wnd->images == list) wnd->images = nullptr;
  delete list;
}

void SetImages(s_WND* c, s_IMGLIST* list) {
  // Only the pointer is kept; the list stays the caller's to destroy.
  if (As(c, e_CTL::tree, e_CTL::toolbar)) c->images = list;
}
