/*
 * Draws and drags a scroll bar, and uses it for a panel that shifts its children by pixels and for
 * a text that picks the wrapped lines to paint. Both keep their position in bar.first, which
 * MoveTo holds between 0 and total - shown, so these two must be up to date before it is called.
 * The panel also has to copy the position to scroll_y after each change, which FollowBar does; the
 * text reads it straight from the bar.
 */
#include "game/gui/scrolling.h"

#include "game/gui/text.h"

void s_GUI_ScrollBar::Paint(const c_GUI_Painter& painter, const s_GUI_Rect& area, const c_GUI_Style& style) const {
  // Past this test total - shown is above 0, so the division for `top` cannot be by zero.
  if (!IsNeeded()) return;
  const i32 width = GetWidth(style), gap = 3 * style.Stroke();
  const s_GUI_Rect track = s_GUI_Rect{area.Right() - width, area.y, width, area.h}.Inset(gap, gap);
  // The slider covers the same share of the track as is visible of the whole, but is never shorter
  // than the bar is wide. With a track of 200, 25 of 100 shown and a narrow bar it is 50 long; at
  // the last position, first 75, `top` is 150 and it ends with the track. The products are 64 bits
  // wide so that long contents do not overflow.
  const i32 length = std::max(static_cast<i32>(i64{track.h} * shown / total), width);
  const i32 top = static_cast<i32>(i64{track.h - length} * first / (total - shown));
  painter.Fill(track, GUI_WithAlpha(style.Colour(GUI_ST_FRAME), 0x80));
  painter.Fill({track.x, track.y + top, track.w, length}, style.Colour(GUI_ST_NOTE));
}

bool s_GUI_ScrollBar::OnMouse(const s_GUI_Mouse& mouse, const s_GUI_Rect& area, const c_GUI_Style& style) {
  // Only a DOWN decides whether the bar is meant. `dragged` then holds until the next DOWN, so a
  // drag goes on when the pointer slips off the bar.
  if (mouse.action == s_GUI_Mouse::DOWN) dragged = IsNeeded() && mouse.x >= area.Right() - GetWidth(style);
  // Puts the middle of what is shown at the pointer: halfway down an area of 200 with 20 of 100
  // shown gives 50 - 10 = 40.
  if (dragged && area.h > 0) MoveTo(static_cast<i32>(i64{mouse.y - area.y} * total / area.h) - shown / 2);
  return dragged;
}

// ---- panel ----

void c_GUI_ScrollPanel::SetContentHeight(i32 height) {
  bar.total = height;
  bar.shown = rect.h;
  // Looks idle but clamps the old position to the new height: with 200 shown, a position of 250
  // becomes 100 when the content shrinks to 300.
  bar.MoveTo(bar.first);
  FollowBar();
}

void c_GUI_ScrollPanel::FollowBar() {
  scroll_y = bar.first;
  DropBackBuffer();
}

bool c_GUI_ScrollPanel::OnWheel(i32 steps) {
  bar.MoveTo(bar.first + steps * 2 * style.Line());
  FollowBar();
  // Taken even at either end, so the wheel does not go on to a panel further out.
  return true;
}

void c_GUI_ScrollPanel::OnMouse(const s_GUI_Mouse& mouse) {
  if (bar.OnMouse(mouse, GetArea(), style)) FollowBar();
}

void c_GUI_ScrollPanel::Reveal(const s_GUI_Rect& place) {
  // Turns a place on the canvas into one in the content: y 150 in a panel at 100 that is scrolled
  // by 40 is 90. If the place is taller than the panel, the bar's Reveal prefers its top.
  const i32 top = place.y - GetCanvasRect().y + scroll_y;
  bar.Reveal(top, top + place.h);
  if (bar.first != scroll_y) FollowBar();
}

void c_GUI_ScrollPanel::OnFitted(i32 from, i32 to) {
  // Scaled before the height, because SetContentHeight clamps the position against the new total.
  bar.first = bar.first * to / from;
  SetContentHeight(bar.total * to / from);
}

// ---- long text ----

namespace GMenuGui {

c_TextView::c_TextView(const s_GUI_CreateInfo& info) : c_GUI_BasicObject(info) { Wrap(); }

void c_TextView::SetText(const char16_t* new_text) {
  // The same text again keeps its scroll position, which Wrap would reset.
  if (new_text && text == new_text) return;
  c_GUI_BasicObject::SetText(new_text);
  Wrap();
}

// The inset at the sides equals the width of the bar, half a line, so the bar does not cover the
// letters.
s_GUI_Rect c_TextView::GetInside() const { return GetArea().Inset(style.Line() / 2, style.Margin()); }

void c_TextView::Wrap() {
  lines = GUI_Wrap(text, GetInside().w / style.Get(GUI_ST_FONTW));
  // A fresh bar, so the view returns to the top and a drag ends. At least one line counts as
  // shown, even in a field lower than a line.
  bar = {.shown = std::max(GetInside().h / style.TextLine(), 1), .total = static_cast<i32>(lines.size())};
  SetFlag(GUI_FLAG_TAKES_FOCUS, bar.IsNeeded());
}

void c_TextView::Paint(const c_GUI_Painter& painter) {
  const s_GUI_Rect inside = GetInside();
  const i32 step = style.TextLine();
  PaintField(painter, GUI_ST_BACK);
  // The second test matters when the text is shorter than the field, where bar.shown exceeds the
  // number of lines.
  for (i32 i = 0; i < bar.shown && bar.first + i < bar.total; i++)
    painter.Text({inside.x, inside.y + i * step, inside.w, step}, lines[bar.first + i], style, TextColour());
  bar.Paint(painter, GetArea(), style);
}

bool c_TextView::OnKey(const s_GUI_Key& key) {
  const i32 before = bar.first;
  if (key.key == GUI_KEY_UP || key.key == GUI_KEY_DOWN) bar.MoveTo(before + (key.key == GUI_KEY_UP ? -1 : 1));
  if (key.key == GUI_KEY_PAGE_UP) bar.MoveTo(before - bar.shown);
  if (key.key == GUI_KEY_PAGE_DOWN) bar.MoveTo(before + bar.shown);
  DropBackBuffer();
  // False when nothing moved, so an arrow key at the first or last line goes on to PressKey, which
  // steps the focus out of the text.
  return bar.first != before;
}

bool c_TextView::OnWheel(i32 steps) {
  bar.MoveTo(bar.first + 3 * steps);
  DropBackBuffer();
  return true;
}

void c_TextView::OnMouse(const s_GUI_Mouse& mouse) {
  if (bar.OnMouse(mouse, GetArea(), style)) DropBackBuffer();
}

}  // namespace GMenuGui
