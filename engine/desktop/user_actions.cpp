// What a user does with controls: the state changes first, then the dialog hears of it in the order that it relies on.
#include <algorithm>
#include <utility>
#include <vector>

#include "engine/desktop/driver.h"
#include "engine/desktop/window_data.h"

namespace {

constexpr uptr SB_THUMBTRACK = 5, SB_ENDSCROLL = 8;

// The user's hand moves to the control first.
bool Reach(s_WND* c) {
  // Hidden or disabled controls are refused before the focus moves. The change of focus may cost
  // the control its life, so it is checked again afterwards.
  if (!IsWindow(c) || !c->enabled || !IsShown(c)) return false;
  SetFocus(c);
  return IsWindow(c);
}

// False means that the dialog's answer destroyed the control; the caller must not touch it any
// more.
bool Tell(s_WND* c, u32 code) {
  Command(c, code);
  return IsWindow(c);
}

// Marks of the frame bar: a click selects the one at that frame.
bool SelectMark(s_WND* bar, i32 frame, bool on) {
  for (s_FRAMEMARK& m : bar->marks)
    if (m.frame == frame) {
      m.selected = on;
      return true;
    }
  return false;
}

// Moves the selected marks, unless one would leave the bar or land on another; the dialog moves its keys after them.
bool DragMarks(s_WND* bar, i32 delta) {
  // The dialog can refuse by answering 0.
  if (!SendMessage(bar->parent, FBN_HASANIMATION, 0, 0) || !IsWindow(bar)) return false;
  std::vector<s_FRAMEBAR_DRAG> drags;
  for (const s_FRAMEMARK& m : bar->marks) {
    if (!m.selected) continue;
    // In 64 bits, so that a large delta cannot overflow before the range check.
    const i64 to = i64(m.frame) + delta;
    // Selected marks do not block each other, as they move together: with 10 and 12 selected and a
    // delta of 2, 10 may go to 12 because 12 goes to 14.
    const auto taken = [&](const s_FRAMEMARK& other) { return !other.selected && other.frame == to; };
    // One mark that cannot move stops them all, and nothing has changed yet at this point.
    if (to < bar->lo || to > bar->hi || std::any_of(bar->marks.begin(), bar->marks.end(), taken)) return false;
    drags.push_back({static_cast<i32>(to), 0, m.frame});
  }
  if (drags.empty()) return false;
  for (s_FRAMEMARK& m : bar->marks)
    if (m.selected) m.frame += delta;
  // The pointers are taken only now that `drags` is complete; while it grew, its elements could
  // still move.
  std::vector<s_FRAMEBAR_DRAG*> items;
  for (s_FRAMEBAR_DRAG& d : drags) items.push_back(&d);
  const u32 count = static_cast<u32>(items.size());
  // The list points to locals, so it is good only until SendMessage returns.
  s_FRAMEBAR_DRAGS list = {items.data(), count, count};
  SendMessage(bar->parent, FBN_MARKSDRAGGED, reinterpret_cast<uptr>(&list), 0);
  return true;
}

}  // namespace

bool UserClick(s_WND* c) {
  const c_Running running;
  if (!IsWindow(c)) return false;
  const e_CTL kind = c->def.kind;
  const bool clickable = kind == e_CTL::button || kind == e_CTL::check || kind == e_CTL::radio ||
                         (kind == e_CTL::picture && c->def.is_button);
  // Other kinds are refused before Reach, so they do not take the focus.
  if (!clickable || !Reach(c)) return false;
  // 0 becomes 1, and any other state, an indeterminate one too, becomes 0.
  if (kind == e_CTL::check) c->check = c->check == 0;
  if (kind == e_CTL::radio) {
    // Clears the whole group, this button included, and sets it afterwards. Groups count only
    // among children of the same parent.
    for (s_WND* other : c->parent->children)
      if (other->def.kind == e_CTL::radio && other->def.radio_group == c->def.radio_group) other->check = 0;
    c->check = 1;
  }
  Command(c, BN_CLICKED);
  return true;
}

bool UserChoose(s_WND* c, int row, bool on) {
  const c_Running running;
  // For a frame bar `row` is a frame number, so this must come before the check against the row
  // count. The dialog gets no message about the mark.
  if (IsWindow(c) && c->def.kind == e_CTL::frame_bar) return Reach(c) && SelectMark(c, row, on);
  if (!IsWindow(c) || row < 0 || row >= LST_Count(c) || !Reach(c)) return false;
  if (c->def.kind == e_CTL::combo) {
    LST_SetSel(c, row);
    // The order matters: a dialog that answers the first code may put the old selection back on the second.
    if (Tell(c, CBN_SELENDOK)) Tell(c, CBN_SELCHANGE);
    return true;
  }
  // Only lists with several marks heed `on`; elsewhere the row is simply selected.
  if (c->def.multiple)
    LST_Mark(c, row, on);
  else
    LST_SetSel(c, row);
  LST_SetCaret(c, row);
  Tell(c, LBN_SELCHANGE);
  return true;
}

bool UserDouble(s_WND* c, int row) {
  const c_Running running;
  // The dialog hears of the selection first, so it knows the row when the double click comes. It
  // may also close on the first message, hence the check that follows.
  if (!IsWindow(c) || c->def.kind != e_CTL::list || !UserChoose(c, row, true)) return false;
  if (IsWindow(c)) Tell(c, LBN_DBLCLK);
  return true;
}

bool UserSlide(s_WND* c, int pos) {
  const c_Running running;
  if (!IsWindow(c) || (c->def.kind != e_CTL::track && c->def.kind != e_CTL::frame_bar) || !Reach(c)) return false;
  // What follows reads c->pos, the position that the control has now, not the argument.
  RNG_SetPos(c, pos);
  if (c->def.kind == e_CTL::frame_bar) {
    SendMessage(c->parent, FBN_MOVED, c->pos, 0);
    return true;
  }
  const iptr bar = reinterpret_cast<iptr>(c);
  // The code is in the low word and the position in the high one: 300 gives 0x012C0005. Only 16
  // bits of the position fit.
  SendMessage(c->parent, WM_HSCROLL, SB_THUMBTRACK | uptr(c->pos & 0xFFFF) << 16, bar);
  // Each of these messages may close the dialog, so the control is checked before the next one.
  if (IsWindow(c)) Notify(c, {.code = NM_CUSTOMDRAW});
  if (IsWindow(c)) Notify(c, {.code = NM_RELEASEDCAPTURE});
  if (IsWindow(c)) SendMessage(c->parent, WM_HSCROLL, SB_ENDSCROLL, bar);
  return true;
}

// A non-zero answer of the dialog refuses the step.
bool UserStep(s_WND* c, int delta) {
  const c_Running running;
  if (IsWindow(c) && c->def.kind == e_CTL::frame_bar) return Reach(c) && DragMarks(c, delta);
  // Does not go through Reach, so the focus stays where it was.
  if (!IsWindow(c) || c->def.kind != e_CTL::updown || !c->enabled || !IsShown(c)) return false;
  // Here the dialog is asked before the state changes, and it sees the old position with the
  // wanted delta. True is returned even if it refuses.
  if (!Notify(c, {.code = UDN_DELTAPOS, .pos = c->pos, .delta = delta}) && IsWindow(c)) RNG_SetPos(c, c->pos + delta);
  return true;
}

bool UserTab(s_WND* c, int index) {
  const c_Running running;
  if (!IsWindow(c) || c->def.kind != e_CTL::tab || index < 0 || index >= static_cast<int>(c->rows.size()) || !Reach(c))
    return false;
  // Must be read before TAB_SetSel changes it. A click on the tab that is already open succeeds
  // without a message.
  const bool changed = c->sel != index;
  TAB_SetSel(c, index);
  if (changed) Notify(c, {.code = TCN_SELCHANGE});
  return true;
}

bool UserTree(s_WND* c, s_TVITEM* item, int how) {
  const c_Running running;
  if (!item || !Reach(c)) return false;
  // A right click leaves the selection alone.
  if (how == desk::TREE_RIGHT) {
    Notify(c, {.code = NM_RCLICK});
    return true;
  }
  s_TVITEM* old = TV_Sel(c);
  TV_SetSel(c, item);
  // Sent only when the selection changes, and before the double click, which acts on the selected
  // item.
  if (old != item) Notify(c, {.code = TVN_SELCHANGED, .old_item = old, .new_item = item});
  if (how == desk::TREE_DOUBLE && IsWindow(c)) Notify(c, {.code = NM_DBLCLK});
  return true;
}

bool UserTool(s_WND* c, int command) {
  const c_Running running;
  // A tool button does not take the focus from the control that has it.
  if (!IsWindow(c) || !IsShown(c)) return false;
  for (const s_TOOLBUTTON& b : c->buttons) {
    // The search goes on behind a disabled button, as another one may carry the same command.
    if (b.def.command != command || b.def.style == TB_SEPARATOR || !b.enabled) continue;
    // A plain check button switches over; one of a group is always pressed in, even when it was
    // already.
    if (b.def.style == TB_CHECK || b.def.style == TB_CHECKGROUP)
      TB_Check(c, command, b.def.style == TB_CHECKGROUP || !b.checked);
    // The loop must end after this message, because the dialog may have destroyed the bar with its
    // buttons.
    SendMessage(c->parent, WM_COMMAND, command & 0xFFFF, reinterpret_cast<iptr>(c));
    return true;
  }
  return false;
}

// Replaces the text. An edit with a procedure of its own gets it letter by letter.
bool UserType(s_WND* c, const char* text) {
  const c_Running running;
  if (!IsWindow(c) || c->def.kind != e_CTL::edit || !text || !Reach(c)) return false;
  if (c->proc == ControlProc) {
    SetEditText(c, text);
    return true;
  }
  // With everything selected, the first letter replaces the old text. Empty text has no first
  // letter, so a backspace deletes the selection instead.
  EDIT_Select(c, 0, -1);
  if (!*text) SendMessage(c, WM_CHAR, '\b', 0);
  // The cast keeps letters above 127 from turning negative. The procedure may close the dialog at
  // any letter, so the control is checked before each.
  for (; *text && IsWindow(c); text++) SendMessage(c, WM_CHAR, static_cast<u8>(*text), 0);
  return true;
}

void UserEnter(s_WND* c, const char* text, bool dragging) {
  const c_Running running;
  // The old value is put back at the end, so that a call from within another one does not clear
  // the flag too early.
  const bool before = std::exchange(desktop.dragging, dragging);
  if (UserType(c, text) && IsWindow(c)) {
    s_WND* const page = DialogOf(c);
    s_WND* const button = GetDlgItem(page, IDOK);
    // Enter presses OK: a disabled button blocks it, while a page without one still gets the
    // command.
    if (!button || button->enabled) SendMessage(page, WM_COMMAND, IDOK, reinterpret_cast<iptr>(button));
  }
  desktop.dragging = before;
}
