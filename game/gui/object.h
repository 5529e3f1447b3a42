// The base of everything on screen: a tree of rectangles that draw, take input and tell their owners.
// Only the user causes messages; whatever code sets is silent.
#pragma once
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "game/gui/painter.h"

class c_GUI_BasicObject;
class c_GUI_Root;

using GUI_PARAM = std::int64_t;  // wide enough for a pointer

// What a control tells its owner.
enum e_GUI_AppMsg : u32 {
  GUI_APP_BUTTON = 257,
  GUI_APP_CHECKBOX = 513,   // new state: 0, 1, 2
  GUI_APP_LISTSEL = 1281,   // the row's item data
  GUI_APP_LISTPICK = 1282,  // Enter or a double click; the row's item data
  GUI_APP_COMBOSEL = 1793,  // item index
  GUI_APP_EDIT = 2050,
  GUI_APP_NUMBER = 3329,      // new value
  GUI_APP_SLIDER = 3585,      // new value, the bits of a float
  GUI_APP_MSGBOX = 0x500000,  // e_GUI_MsgBoxButton
  GMENU_APP_FILTER = 0x80000701,
  GMENU_APP_BACK = 0x80000A00,
  GMENU_APP_DONE = 0x80000A01,
  GMENU_APP_PWDOK = 0x80000B00,
  GMENU_APP_PWDCANCEL = 0x80000B01,
};

enum e_GUI_Msg : u32 { GUI_MSG_TIMER = 37 };  // to panels every tick; first parameter: milliseconds since the last

enum e_GUI_Flag : u32 {
  GUI_FLAG_FOCUSED = 4,
  GUI_FLAG_DISABLED = 0x40,
  GUI_FLAG_HIDDEN = 0x80,
  GUI_FLAG_TAKES_FOCUS = 0x100,
  GUI_FLAG_HOVERED = 0x200,
  GUI_FLAG_MODAL = 0x400,  // above everything else, and alone to get input
  GUI_FLAG_DIMS = 0x800,   // what lies behind a modal object gets darker
};

// Texts are copied.
struct s_GUI_CreateInfo {
  c_GUI_BasicObject* parent = nullptr;
  s_GUI_Rect rect = {};                // in the parent
  const c_GUI_Style* style = nullptr;  // null: the parent's
  const char16_t* text = nullptr;
  const char16_t* hint = nullptr;
  const char* name = nullptr;  // stable, for whoever drives the menus ("sp_continue")
};

class c_GUI_AppMsgCallback {
 public:
  virtual ~c_GUI_AppMsgCallback() = default;
  virtual bool Invoke(c_GUI_BasicObject* sender, u32 msg, GUI_PARAM p1, GUI_PARAM p2) = 0;  // true = taken
};
using GUI_CALLBACK = std::shared_ptr<c_GUI_AppMsgCallback>;

enum e_GUI_VirtualKey : u32 {
  GUI_KEY_BACKSPACE = 8,
  GUI_KEY_TAB = 9,
  GUI_KEY_ENTER = 13,
  GUI_KEY_ESCAPE = 27,
  GUI_KEY_SPACE = 32,
  GUI_KEY_PAGE_UP,
  GUI_KEY_PAGE_DOWN,
  GUI_KEY_END,
  GUI_KEY_HOME,
  GUI_KEY_LEFT,
  GUI_KEY_UP,
  GUI_KEY_RIGHT,
  GUI_KEY_DOWN,
  GUI_KEY_DELETE = 46,
};
enum e_GUI_KeyMod : u32 { GUI_MOD_SHIFT = 1, GUI_MOD_CONTROL = 2 };

struct s_GUI_Key {
  u32 key = 0;  // virtual key
  u32 mods = 0;
};

struct s_GUI_Mouse {
  enum e_Action { DOWN, DRAG, UP } action = DOWN;
  i32 x = 0, y = 0;  // in the object
  u32 mods = 0;
  bool twice = false;  // the second press of a double click
};

class c_GUI_EVENT_KeyPressed {
 public:
  virtual ~c_GUI_EVENT_KeyPressed() = default;
  virtual bool Invoke(const s_GUI_Key& key) = 0;  // true = taken
};

class c_GUI_BasicObject {
 public:
  explicit c_GUI_BasicObject(const s_GUI_CreateInfo& info);  // joins the parent; the last child is on top
  virtual ~c_GUI_BasicObject();                              // frees the subtree
  c_GUI_BasicObject(const c_GUI_BasicObject&) = delete;
  c_GUI_BasicObject& operator=(const c_GUI_BasicObject&) = delete;

  // Leaves the tree at once and is freed when no event is being handled: an object may close itself in its own handler.
  void Release();
  c_GUI_BasicObject* GetParent() const { return parent; }
  c_GUI_BasicObject* Find(std::string_view wanted);  // among what is shown, the topmost first
  const std::string& GetName() const { return name; }
  void SetHint(const char16_t* text) { hint = text; }
  u32 GetFlags() const { return flags; }
  bool IsEnabled() const { return !IsBelowFlag(GUI_FLAG_DISABLED); }
  bool HasFocus() const { return flags & GUI_FLAG_FOCUSED; }

  void GetSize(u32* width, u32* height) const;
  s_GUI_Rect GetArea() const { return {0, 0, rect.w, rect.h}; }
  s_GUI_Rect GetCanvasRect() const;

  void Enable(bool on) { SetFlag(GUI_FLAG_DISABLED, !on); }
  void Show(bool on) { SetFlag(GUI_FLAG_HIDDEN, !on); }
  void SetFocus();
  virtual void SetText(const char16_t* new_text);
  const char16_t* GetText() const { return text.c_str(); }
  const c_GUI_Style& GetStyle() const { return style; }
  void SetStyle(const c_GUI_Style* new_style);
  void SetColor(u32 colour) { SetStyleColour(GUI_ST_BACK, colour); }
  void SetTextColor(u32 colour) { SetStyleColour(GUI_ST_TEXT, colour); }
  u32 GetTextColor() const { return style.Colour(GUI_ST_TEXT); }
  void DropBackBuffer();  // the object looks different now and is drawn again

  // Calls the object's own callback; false when it has none. Never travels to parents.
  bool NotifyApp(u32 msg, GUI_PARAM p1, GUI_PARAM p2);
  void SetAppCallbackHolder(GUI_CALLBACK holder) { callback = std::move(holder); }
  void On(u32 msg, std::function<void()> action);  // takes that message; others go to the callback so far

 protected:
  virtual void Paint(const c_GUI_Painter&) {}
  // Each answers whether it took the event; else the parent is asked.
  virtual bool OnKey(const s_GUI_Key&) { return false; }
  virtual bool OnChar(char16_t) { return false; }
  virtual bool OnWheel(i32 /*steps down*/) { return false; }
  virtual void OnMouse(const s_GUI_Mouse&) {}
  virtual void OnClickOutside() {}  // of a modal object
  virtual void OnFocusLost() {}
  virtual void Reveal(const s_GUI_Rect& /*on the canvas*/) {}  // something inside has got the focus
  virtual void OnFitted(i32 /*from*/, i32 /*to*/) {}           // it has grown as `to` to `from`, and its children too

  // What the user did: to the own callback, then to the panels above until one takes it.
  void Report(u32 msg, GUI_PARAM p1 = 0);
  void BeginModal(u32 more_flags);  // ends with the object
  void SetFlag(u32 flag, bool on);
  void DeleteChildren();
  u32 TextColour() const { return style.Colour(IsEnabled() ? GUI_ST_TEXT : GUI_ST_DISABLED); }
  void PaintField(const c_GUI_Painter& painter, u32 back = GUI_ST_FIELD) const;  // its frame shows the focus

  c_GUI_Root* root = nullptr;
  s_GUI_Rect rect;
  i32 scroll_y = 0;  // moves the children up
  c_GUI_Style style;
  std::u16string text;

 private:
  friend class c_GUI_Root;
  friend bool GUI_EventList_Add(c_GUI_BasicObject*, c_GUI_EVENT_KeyPressed*);
  bool IsBelowFlag(u32 flag) const;
  void SetStyleColour(u32 property, u32 colour);
  void LeaveTree();
  void Fit(i32 from, i32 to);

  struct s_Made {  // when the menu had that size
    s_GUI_Rect rect;
    c_GUI_Style style;
    i32 size;
  };

  c_GUI_BasicObject* parent = nullptr;
  std::vector<c_GUI_BasicObject*> children;  // owned
  u32 flags = 0;
  std::u16string hint;
  std::string name;
  GUI_CALLBACK callback;
  std::vector<std::unique_ptr<c_GUI_EVENT_KeyPressed>> key_handlers;
  std::unique_ptr<s_Made> made;  // once it has another size
};

// The control owns the handler, which sees a key before the control does.
bool GUI_EventList_Add(c_GUI_BasicObject* control, c_GUI_EVENT_KeyPressed* handler);
void GUI_OnKey(c_GUI_BasicObject* control, u32 key, std::function<void()> action);  // a handler for that key

// Base of every panel: hears what its controls report when their own callbacks don't take it.
class c_GUI_AppObject : public c_GUI_BasicObject {
 public:
  using c_GUI_BasicObject::c_GUI_BasicObject;
  virtual bool OnChildMessage(c_GUI_BasicObject* /*child*/, u32 /*msg*/, GUI_PARAM, GUI_PARAM) { return false; }
  virtual void OnGuiMessage(u32 /*msg*/, GUI_PARAM, GUI_PARAM) {}
};
