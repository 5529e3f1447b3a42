// Controls that choose among rows.
#pragma once
#include "game/gui/scrolling.h"

constexpr u32 GUI_NO_ROW = 0xEEEEEEEE;
enum e_GUI_ListFlag : u32 {
  GUI_LIST_MULTIPLE = 1,     // Shift and Control select more rows
  GUI_LIST_CLICK_PICKS = 2,  // one click does what Enter does
};

struct s_GUI_Row {
  std::u16string text;  // a tab starts the next column
  u32 data = 0;
  bool selected = false;
  bool dimmed = false;
};

// Rows in columns, below a heading when it has a text of its own.
class c_GUI_Table : public c_GUI_Control {
 public:
  using c_GUI_Control::c_GUI_Control;
  u32 GetCount() const { return static_cast<u32>(rows.size()); }
  u32 GetSelectedRow() const;  // GUI_NO_ROW when none
  bool IsSelected(u32 row) const { return row < rows.size() && rows[row].selected; }
  void SetSelected(u32 row, bool on);
  void SetListFlags(u32 new_flags) { list_flags = new_flags; }
  void SetColumns(const u16* widths, u32 count);  // shares of the width

 protected:
  void Paint(const c_GUI_Painter& painter) override;
  bool OnKey(const s_GUI_Key& key) override;
  bool OnWheel(i32 steps) override;
  void OnMouse(const s_GUI_Mouse& mouse) override;
  void OnFitted(i32, i32) override { OnRowsChanged(); }
  void OnRowsChanged();

  std::vector<s_GUI_Row> rows;
  u32 cursor = GUI_NO_ROW;  // where the keys go on from

 private:
  s_GUI_Rect GetRowsArea() const;
  void PaintColumns(const c_GUI_Painter& painter, s_GUI_Rect line, std::u16string_view cells, u32 colour) const;
  void Choose(u32 row, u32 mods);
  bool Pick();

  u32 list_flags = 0;
  std::vector<u16> columns = {1};
  s_GUI_ScrollBar bar;
};

class c_GUI_ListBox : public c_GUI_Table {
 public:
  using c_GUI_Table::c_GUI_Table;
  i32 AddItemA(const char* item);  // its row, -1 when refused
  i32 AddItemW(const char16_t* item);
  void SetItemText(u32 row, const char16_t* item);
  const char16_t* GetItemText(u32 row) const { return row < rows.size() ? rows[row].text.c_str() : u""; }
  void SetItemData(u32 row, u32 data);
  u32 GetItemData(u32 row) const { return row < rows.size() ? rows[row].data : 0; }
  void DimItem(u32 row, bool on);
  void DeleteItem(u32 row);
  void Clear();
};

// Left and right step through the items; Enter or a click drops their list.
class c_GUI_ComboBox : public c_GUI_Button {
 public:
  using c_GUI_Button::c_GUI_Button;
  i32 AddItemA(const char* item);  // its index
  i32 AddItemW(const char16_t* item);
  void Clear();
  u32 GetCount() const { return static_cast<u32>(items.size()); }
  void SetItemData(u32 index, u32 data);
  u32 GetItemData(u32 index) const { return index < items.size() ? items[index].data : 0; }
  void Select(u32 index);  // out of range: nothing is selected
  u32 GetSelected() const { return selected; }
  void SetDropRows(u32 count) { drop_rows = std::max(count, 1u); }

 protected:
  void Paint(const c_GUI_Painter& painter) override;
  bool OnKey(const s_GUI_Key& key) override;
  void Activate() override;

 private:
  void Choose(u32 index);

  std::vector<s_GUI_Row> items;
  u32 selected = GUI_NO_ROW, drop_rows = 8;
};
