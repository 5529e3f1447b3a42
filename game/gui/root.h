// The top of a tree of objects: hands input to them, keeps the focus and draws what has changed.
#pragma once
#include "game/gui/object.h"

class c_GUI_Root : public c_GUI_BasicObject {
 public:
  c_GUI_Root(i32 width, i32 height, const c_GUI_Style& style);
  ~c_GUI_Root() override;

  // Places are on the canvas.
  bool PressKey(const s_GUI_Key& key);  // false: nobody wanted it
  void TypeChar(char16_t typed);        // see TXT_Typed
  void MoveMouse(i32 x, i32 y);
  void PressMouse(i32 x, i32 y, u32 mods);
  void ReleaseMouse(i32 x, i32 y);
  void TurnWheel(i32 steps_down);

  void Tick(u32 ms);
  bool Settle();  // after events: frees what was released (true when there was something), mends the focus
  s_GUI_Rect Draw(c_GUIB_Bitmap* canvas);  // what it has drawn anew
  // Lays out everything anew for a canvas of that size, `to` / `from` as large and in its middle.
  void FitTo(i32 width, i32 height, i32 from, i32 to);
  void Invalidate(const s_GUI_Rect& area) { dirty = dirty.Joined(area.Common(GetArea())); }

  c_GUI_BasicObject* GetFocus() const { return focus; }
  const char16_t* GetHint() const;  // of what the user last pointed at or went to
  bool IsCaretShown() const { return caret_ms % (2 * BLINK_MS) < BLINK_MS; }
  bool HasModal() const { return !modals.empty(); }

 private:
  friend class c_GUI_BasicObject;
  static constexpr u32 BLINK_MS = 500;
  struct s_Modal {
    c_GUI_BasicObject *object, *focus_before;
  };

  void Forget(const c_GUI_BasicObject* gone);  // with everything below it
  void AddModal(c_GUI_BasicObject* object);
  void MoveFocusTo(c_GUI_BasicObject* object);
  void StepFocus(i32 direction);
  void MendFocus();
  bool CanFocus(const c_GUI_BasicObject* object);
  c_GUI_BasicObject* GetScope() { return modals.empty() ? this : modals.back().object; }
  c_GUI_BasicObject* HitTest(i32 x, i32 y);
  void SendMouse(s_GUI_Mouse mouse);
  template <class F>
  bool Bubble(c_GUI_BasicObject* first, F takes);
  static void Collect(c_GUI_BasicObject* object, std::vector<c_GUI_BasicObject*>* out);
  static void DrawTree(c_GUI_BasicObject* object, const c_GUI_Painter& painter);

  c_GUI_BasicObject *focus = nullptr, *hovered = nullptr, *pressed = nullptr;
  std::vector<s_Modal> modals;
  std::vector<std::unique_ptr<c_GUI_BasicObject>> released;
  s_GUI_Rect dirty;
  bool mouse_came_last = false;
  u32 caret_ms = 0;
  struct {
    c_GUI_BasicObject* object = nullptr;
    i32 x = -1, y = -1;
    u32 age_ms = 0;
  } last_click;
};
