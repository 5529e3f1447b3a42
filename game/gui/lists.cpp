/*
 * Shows rows in columns, scrolls them and lets the user choose by key or mouse, in a list that
 * stays open or in a box that drops one. Keys and presses on a table end in its Choose, which
 * moves selection and cursor and reports; SetSelected is the silent way for code. The scroll bar
 * holds which rows are visible, so a change in their number has to pass through OnRowsChanged. A
 * combo box keeps its own items and opens a modal list as its child, whose pick comes back into
 * the box's Choose.
 */
#include "game/gui/lists.h"

#include <numeric>

#include "game/gui/root.h"
#include "game/gui/text.h"

// ---- table ----

u32 c_GUI_Table::GetSelectedRow() const {
  // The cursor goes first because several rows may be selected. It may also stand on a row that
  // Control has switched off; then the topmost selected row counts.
  if (IsSelected(cursor)) return cursor;
  for (u32 row = 0; row < rows.size(); row++)
    if (rows[row].selected) return row;
  return GUI_NO_ROW;
}

void c_GUI_Table::SetSelected(u32 row, bool on) {
  if (row >= rows.size()) return;
  if (on && !(list_flags & GUI_LIST_MULTIPLE))
    for (s_GUI_Row& other : rows) other.selected = false;
  rows[row].selected = on;
  // Scrolls only when the cursor comes from another row.
  if (on && row != cursor) bar.Reveal(static_cast<i32>(row), static_cast<i32>(row) + 1);
  if (on) cursor = row;
  DropBackBuffer();
}

void c_GUI_Table::SetColumns(const u16* widths, u32 count) {
  // Shares that add up to 0 are ignored, since PaintColumns divides by their sum.
  if (std::accumulate(widths, widths + count, 0)) columns.assign(widths, widths + count);
  DropBackBuffer();
}

s_GUI_Rect c_GUI_Table::GetRowsArea() const {
  const s_GUI_Rect inside = GetArea().Inset(style.Stroke(), style.Stroke());
  const i32 heading = text.empty() ? 0 : style.Line();
  return {inside.x, inside.y + heading, inside.w, inside.h - heading};
}

void c_GUI_Table::OnRowsChanged() {
  bar.total = static_cast<i32>(rows.size());
  // At least 1, even in an area lower than a line: the page keys move by this number and would
  // stand still at 0.
  bar.shown = std::max(GetRowsArea().h / style.Line(), 1);
  bar.MoveTo(bar.first);
  DropBackBuffer();
}

// Columns of 1 and 3 in a width of 400 get 100 and 300; rounding down may leave a few pixels free
// on the right. `line` is a copy that is narrowed to each column in turn, so the full width is
// taken before the loop.
void c_GUI_Table::PaintColumns(const c_GUI_Painter& painter, s_GUI_Rect line, std::u16string_view cells,
                               u32 colour) const {
  const i32 shares = std::accumulate(columns.begin(), columns.end(), 0);
  const i32 width = line.w - style.Margin();
  for (const u16 share : columns) {
    const std::u16string_view cell = cells.substr(0, cells.find(u'\t'));
    line.w = width * share / shares;
    painter.Text({line.x + style.Margin(), line.y, line.w - style.Margin(), line.h}, cell, style, colour);
    line.x += line.w;
    // The last cell has no tab behind it, so the step must not go past the end. Columns without a
    // cell get an empty one.
    cells.remove_prefix(std::min(cell.size() + 1, cells.size()));
  }
}

void c_GUI_Table::Paint(const c_GUI_Painter& painter) {
  const s_GUI_Rect area = GetRowsArea();
  const u32 select = style.Colour(GUI_ST_SELECT);
  // Starts one line above the rows, where the heading goes; each row moves it down before drawing.
  s_GUI_Rect line{area.x, area.y - style.Line(), area.w - bar.GetWidth(style), style.Line()};
  PaintField(painter);
  if (!text.empty()) {
    painter.Fill({line.x, line.y, area.w, line.h}, style.Colour(GUI_ST_BUTTON));
    PaintColumns(painter, line, text, style.Colour(GUI_ST_NOTE));
  }
  for (i32 i = bar.first; i < std::min(bar.first + bar.shown, bar.total); i++) {
    const s_GUI_Row& row = rows[i];
    line.y += line.h;
    if (row.selected) painter.Fill(line, GUI_WithAlpha(select, HasFocus() ? 0x70 : 0x34));
    PaintColumns(painter, line, row.text, row.dimmed ? style.Colour(GUI_ST_DISABLED) : TextColour());
  }
  bar.Paint(painter, area, style);
}

// Shift adds this one row, not the range up to it, and Control switches it on or off; without
// GUI_LIST_MULTIPLE both are ignored. `row` must exist: OnKey clamps it and OnMouse checks it. A
// plain choice of the only selected row ends early and is not reported again.
void c_GUI_Table::Choose(u32 row, u32 mods) {
  const bool adds = list_flags & GUI_LIST_MULTIPLE && mods;
  const auto selected = std::count_if(rows.begin(), rows.end(), [](const s_GUI_Row& r) { return r.selected; });
  if (!adds && selected == 1 && rows[row].selected) return;
  if (!adds)
    for (s_GUI_Row& other : rows) other.selected = false;
  // Without a cursor SetSelected takes the row for a new one and reveals it. A row switched off
  // leaves the cursor unset, so it is set again below for the keys to go on from.
  cursor = GUI_NO_ROW;
  SetSelected(row, !(adds && mods & GUI_MOD_CONTROL && rows[row].selected));
  cursor = row;
  Report(GUI_APP_LISTSEL, rows[row].data);
}

bool c_GUI_Table::Pick() {
  const u32 row = GetSelectedRow();
  if (row != GUI_NO_ROW) Report(GUI_APP_LISTPICK, rows[row].data);
  return row != GUI_NO_ROW;
}

bool c_GUI_Table::OnKey(const s_GUI_Key& key) {
  if (rows.empty()) return false;
  if (key.key == GUI_KEY_ENTER) return Pick();
  // Without a cursor the start is -1, so Down reaches row 0. From row 3 with 10 shown, Page Up
  // aims at -7 and is clamped to 0. The clamp needs at least one row, hence the test at the top.
  const i32 now = cursor < rows.size() ? static_cast<i32>(cursor) : -1, last = bar.total - 1;
  const struct {
    u32 key;
    i32 to;
  } moves[] = {{GUI_KEY_UP, now - 1},
               {GUI_KEY_DOWN, now + 1},
               {GUI_KEY_PAGE_UP, now - bar.shown},
               {GUI_KEY_PAGE_DOWN, now + bar.shown},
               {GUI_KEY_HOME, 0},
               {GUI_KEY_END, last}};
  for (const auto& move : moves)
    if (move.key == key.key) {
      // Only Shift is passed on: Control with an arrow moves like the arrow alone.
      Choose(static_cast<u32>(std::clamp(move.to, 0, last)), key.mods & GUI_MOD_SHIFT);
      return true;
    }
  return false;
}

bool c_GUI_Table::OnWheel(i32 steps) {
  bar.MoveTo(bar.first + 3 * steps);
  DropBackBuffer();
  // A list that fits leaves the wheel to its parent.
  return bar.IsNeeded();
}

void c_GUI_Table::OnMouse(const s_GUI_Mouse& mouse) {
  const s_GUI_Rect area = GetRowsArea();
  if (bar.OnMouse(mouse, area, style)) return DropBackBuffer();
  const i32 line = (mouse.y - area.y) / style.Line(), row = bar.first + line;
  if (mouse.action != s_GUI_Mouse::DOWN || mouse.y < area.y || line >= bar.shown || row >= bar.total) return;
  Choose(static_cast<u32>(row), mouse.mods);
  if (mouse.twice || list_flags & GUI_LIST_CLICK_PICKS) Pick();
}

// ---- list box ----

i32 c_GUI_ListBox::AddItemA(const char* item) { return item ? AddItemW(GUI_Wide(item).c_str()) : -1; }

i32 c_GUI_ListBox::AddItemW(const char16_t* item) {
  if (!item) return -1;
  rows.push_back({item});
  OnRowsChanged();
  return static_cast<i32>(rows.size() - 1);
}

void c_GUI_ListBox::SetItemText(u32 row, const char16_t* item) {
  if (row >= rows.size() || rows[row].text == item) return;
  rows[row].text = item;
  DropBackBuffer();
}

void c_GUI_ListBox::SetItemData(u32 row, u32 data) {
  if (row < rows.size()) rows[row].data = data;
}

void c_GUI_ListBox::DimItem(u32 row, bool on) {
  if (row >= rows.size() || rows[row].dimmed == on) return;
  rows[row].dimmed = on;
  DropBackBuffer();
}

void c_GUI_ListBox::DeleteItem(u32 row) {
  if (row >= rows.size()) return;
  rows.erase(rows.begin() + row);
  // The cursor stays on its row: from 5 it goes to 4 when row 2 is deleted, and is lost when row 5
  // itself goes. GUI_NO_ROW is larger than any row and must not be counted down.
  if (cursor != GUI_NO_ROW && cursor >= row) cursor = cursor == row ? GUI_NO_ROW : cursor - 1;
  OnRowsChanged();
}

void c_GUI_ListBox::Clear() {
  rows.clear();
  // A cursor left from the old rows would keep SetSelected from revealing a new row of the same
  // number.
  cursor = GUI_NO_ROW;
  OnRowsChanged();
}

// ---- combo box ----

namespace {

class c_DroppedList : public c_GUI_ListBox {
 public:
  explicit c_DroppedList(const s_GUI_CreateInfo& info) : c_GUI_ListBox(info) {
    // Made opaque so that what lies below does not show through. The style is the list's own copy;
    // the box keeps its colour.
    style.Set(GUI_ST_FIELD, static_cast<i32>(GUI_WithAlpha(style.Colour(GUI_ST_FIELD), 255)));
    SetListFlags(GUI_LIST_CLICK_PICKS);
    BeginModal(0);
    SetFocus();
    On(GUI_APP_LISTSEL, [] {});  // is none of the panel's business
    GUI_OnKey(this, GUI_KEY_ESCAPE, [this] { Release(); });
  }

 protected:
  void OnClickOutside() override { Release(); }
};

}  // namespace

i32 c_GUI_ComboBox::AddItemA(const char* item) { return item ? AddItemW(GUI_Wide(item).c_str()) : -1; }

i32 c_GUI_ComboBox::AddItemW(const char16_t* item) {
  if (!item) return -1;
  items.push_back({item});
  return static_cast<i32>(items.size() - 1);
}

void c_GUI_ComboBox::Clear() {
  items.clear();
  Select(GUI_NO_ROW);
}

void c_GUI_ComboBox::SetItemData(u32 index, u32 data) {
  if (index < items.size()) items[index].data = data;
}

void c_GUI_ComboBox::Select(u32 index) {
  selected = index < items.size() ? index : GUI_NO_ROW;
  SetText(index < items.size() ? items[index].text.c_str() : nullptr);
}

// Drops indexes out of range, which its callers count on: OnKey steps past both ends, and a list
// without a selection gives GUI_NO_ROW. The item is selected before the report, so a handler
// already reads the new one.
void c_GUI_ComboBox::Choose(u32 index) {
  if (index >= items.size() || index == selected) return;
  Click();
  Select(index);
  Report(GUI_APP_COMBOSEL, index);
}

void c_GUI_ComboBox::Paint(const c_GUI_Painter& painter) {
  const i32 margin = style.Margin(), half = style.Line() / 5, middle = rect.w - margin - half;
  PaintField(painter);
  painter.Text({margin, 0, middle - half - margin, rect.h}, text, style, TextColour());
  // A triangle pointing down, one bar for each line of pixels: with half = 4 the widths are 8, 6,
  // 4 and 2.
  for (i32 i = 0; i < half; i++)
    painter.Fill({middle - half + i, (rect.h - half) / 2 + i, 2 * (half - i), 1},
                 style.Colour(IsEnabled() ? GUI_ST_NOTE : GUI_ST_FRAME));
}

bool c_GUI_ComboBox::OnKey(const s_GUI_Key& key) {
  if (key.key != GUI_KEY_LEFT && key.key != GUI_KEY_RIGHT) return c_GUI_Button::OnKey(key);
  // With nothing selected both keys take the first item. Left on item 0 wraps to the largest u32,
  // which Choose drops.
  Choose(selected == GUI_NO_ROW ? 0 : key.key == GUI_KEY_LEFT ? selected - 1 : selected + 1);
  return true;
}

// The list opens below the box, or above it where the screen ends.
void c_GUI_ComboBox::Activate() {
  if (items.empty()) return;
  Click();
  // 12 items with 8 drop rows, lines of 20 and a stroke of 1 make a height of 162.
  const i32 height = static_cast<i32>(std::min(GetCount(), drop_rows)) * style.Line() + 2 * style.Stroke();
  const bool below = GetCanvasRect().Bottom() + height <= root->GetArea().h;
  auto* const list = new c_DroppedList({.parent = this, .rect = {0, below ? rect.h : -height, rect.w, height}});
  for (const s_GUI_Row& item : items) list->AddItemW(item.text.c_str());
  // Has to follow the items, since a row that does not exist yet is ignored, as GUI_NO_ROW is.
  list->SetSelected(selected, true);
  list->On(GUI_APP_LISTPICK, [this, list] {
    // Release only takes the list out of the tree, so its selection can still be read. The list is
    // closed before a handler hears of the choice.
    list->Release();
    Choose(list->GetSelectedRow());
  });
}
