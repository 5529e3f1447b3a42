// What all screens share: the picture that they draw into, the way to the display, and the window's input.
#pragma once
#include <deque>
#include <functional>

#include "engine/desktop/windows.h"
#include "game/gui/bitmap.h"
#include "game/gui/root.h"

class c_GMENU_Display {
 public:
  virtual ~c_GMENU_Display() = default;
  virtual s_WND* GetWindow() = 0;  // whose messages are the input; may be null
  virtual s_GUI_Rect GetArea() = 0;
  // Where the window shows a screen that was laid out so large; its mouse messages count there.
  virtual s_GUI_Rect GetPlace(i32, i32) { return GetArea(); }
  virtual bool Present(const c_GUIB_Bitmap& canvas, const s_GUI_Rect& dirty) = 0;
};
std::unique_ptr<c_GMENU_Display> GMENU_MakeRendererDisplay();
std::unique_ptr<c_GMENU_Display> GMENU_MakeWindowDisplay();

class c_GMENU_MasterMenu {
 public:
  explicit c_GMENU_MasterMenu(std::unique_ptr<c_GMENU_Display> display);
  ~c_GMENU_MasterMenu();
  s_GUI_Rect GetArea() const { return display->GetArea(); }

  // The screen that gets the input from now on; the key that opened it is not among it.
  void Attach(c_GUI_Root* screen);
  void Detach(const c_GUI_Root* screen);
  void DropInput() { input.clear(); }
  bool DispatchNext();  // false: nothing was waiting
  void Present();

  // These drive the menus by program. They queue ordinary messages, for the next poll.
  c_GUI_BasicObject* Find(const char* name) const { return active ? active->Find(name) : nullptr; }
  bool Click(const char* name);  // false: not shown
  void Type(const char* text);
  void Press(u32 virtual_key, u32 mods = 0) { Queue({WM_KEYDOWN, virtual_key, 0, mods}); }
  c_GUI_Root* GetRoot() const { return active; }

 private:
  struct s_Input {
    u32 msg;
    uptr w;
    iptr l;
    u32 mods;
  };
  static iptr WindowProc(s_WND* window, u32 msg, uptr w, iptr l);
  void Queue(const s_Input& message);
  void Dispatch(const s_Input& message);

  std::unique_ptr<c_GMENU_Display> display;
  WNDPROC window_proc = nullptr;  // the window's own
  t_GUIB_BitmapRef canvas;
  c_GUI_Root* active = nullptr;
  std::deque<s_Input> input;
  bool space_was_used = false;  // the key pressed a button; its character must not land in what that opened
};

void GMENU_SetPollHook(std::function<void()> hook);  // runs before every poll of a screen
void GMENU_RunPollHook();
