// What is longer than its place: the scroll bar, a panel of controls, a long text.
#pragma once
#include "game/gui/controls.h"

// Counts in whatever its owner scrolls by: rows, lines or pixels. It lies at the right edge of `area`.
struct s_GUI_ScrollBar {
  i32 first = 0, shown = 1, total = 0;
  bool dragged = false;

  bool IsNeeded() const { return total > shown; }
  i32 GetWidth(const c_GUI_Style& style) const { return IsNeeded() ? style.Line() / 2 : 0; }
  void MoveTo(i32 wanted) { first = std::clamp(wanted, 0, std::max(total - shown, 0)); }
  void Reveal(i32 begin, i32 end) { MoveTo(std::min(std::max(first, end - shown), begin)); }
  void Paint(const c_GUI_Painter& painter, const s_GUI_Rect& area, const c_GUI_Style& style) const;
  bool OnMouse(const s_GUI_Mouse& mouse, const s_GUI_Rect& area, const c_GUI_Style& style);  // true: meant for the bar
};

// Follows the focus. Children leave half a line free at its right.
class c_GUI_ScrollPanel : public c_GUI_AppObject {
 public:
  using c_GUI_AppObject::c_GUI_AppObject;
  void SetContentHeight(i32 height);

 protected:
  void Paint(const c_GUI_Painter& painter) override { bar.Paint(painter, GetArea(), style); }
  bool OnWheel(i32 steps) override;
  void OnMouse(const s_GUI_Mouse& mouse) override;
  void Reveal(const s_GUI_Rect& place) override;
  void OnFitted(i32 from, i32 to) override;

 private:
  void FollowBar();
  s_GUI_ScrollBar bar;
};

namespace GMenuGui {

// Takes the focus only while there is something to scroll.
class c_TextView : public c_GUI_BasicObject {
 public:
  explicit c_TextView(const s_GUI_CreateInfo& info);
  void SetText(const char16_t* new_text) override;

 protected:
  void Paint(const c_GUI_Painter& painter) override;
  bool OnKey(const s_GUI_Key& key) override;
  bool OnWheel(i32 steps) override;
  void OnMouse(const s_GUI_Mouse& mouse) override;
  void OnFitted(i32, i32) override { Wrap(); }

 private:
  void Wrap();
  s_GUI_Rect GetInside() const;

  std::vector<std::u16string> lines;
  s_GUI_ScrollBar bar;
};

}  // namespace GMenuGui
