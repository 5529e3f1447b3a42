// The base of everything on screen: a tree of rectangles that draw, take input and tell their owners.
// Only the user causes messages; whatever code sets is silent.
#pragma once
#include <memory>
#include <string>
#include <vector>

#include "base/types.h"
#include "game/gui/style.h"

class c_GUI_BasicObject;
class c_GUIB_Bitmap;

using GUI_PARAM = std::int64_t;  // wide enough for a pointer

struct s_GUI_Rect {
  i32 x = 0, y = 0, w = 0, h = 0;  // pixels, relative to the parent
};

// From a control to its owner.
enum e_GUI_AppMsg : u32 {
  GUI_APP_BUTTON = 257,
  GUI_APP_CHECKBOX = 513,  // new state: 0, 1, 2
  GUI_APP_LISTSEL = 1281,  // the row's item data
  GUI_APP_COMBOSEL = 1793,  // item index
  GUI_APP_EDIT = 2050,
  GUI_APP_NUMBER = 3329,      // new value
  GUI_APP_SLIDER = 3585,      // new value, the bits of a float
  GUI_APP_MSGBOX = 0x500000,  // e_GUI_MsgBoxButton
  GMENU_APP_FILTER = 0x80000701,
  GMENU_APP_BACK = 0x80000A00,  // profiles panel
  GMENU_APP_DONE = 0x80000A01,
  GMENU_APP_PWDOK = 0x80000B00,
  GMENU_APP_PWDCANCEL = 0x80000B01,
};

enum e_GUI_Msg : u32 { GUI_MSG_TIMER = 37 };  // to panels every tick; first parameter: milliseconds since the last

enum e_GUI_Flag : u32 { GUI_FLAG_FOCUSED = 4, GUI_FLAG_DISABLED = 0x40, GUI_FLAG_HIDDEN = 0x80 };

// Texts are copied.
struct s_GUI_CreateInfo {
  c_GUI_BasicObject* parent = nullptr;
  s_GUI_Rect rect;
  const c_GUI_Style* style = nullptr;  // null: the parent's
  const char16_t* text = nullptr;
  const char16_t* hint = nullptr;
  const char* name = nullptr;  // stable, for whoever drives the menus ("sp_continue")
};

class c_GUI_AppMsgCallback {
 public:
  virtual ~c_GUI_AppMsgCallback() = default;
  virtual int Invoke(c_GUI_BasicObject* sender, u32 msg, GUI_PARAM p1, GUI_PARAM p2) = 0;  // 1 = taken
};
using GUI_CALLBACK = std::shared_ptr<c_GUI_AppMsgCallback>;

struct s_GUI_Key {
  u32 key = 0;  // virtual key
  u32 mods = 0;
};

class c_GUI_EVENT_KeyPressed {
 public:
  virtual ~c_GUI_EVENT_KeyPressed() = default;
  virtual int Invoke(const s_GUI_Key& key) = 0;  // 1 = taken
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
  u32 GetFlags() const { return flags; }
  void GetSize(u32* width, u32* height) const;
  void Enable(int on);
  void SetFocus();
  void Show(int on);
  void SetStyle(const c_GUI_Style* new_style);
  void SetColor(u32 colour);
  void SetTextColor(u32 colour);
  u32 GetTextColor() const;
  void DropBackBuffer();  // it looks different now and is drawn again
  // Calls the object's own callback; 0 when it has none. Never travels to parents.
  int NotifyApp(u32 msg, GUI_PARAM p1, GUI_PARAM p2);
  void SetAppCallbackHolder(GUI_CALLBACK holder) { callback = std::move(holder); }

 protected:
  c_GUI_BasicObject* parent = nullptr;
  std::vector<c_GUI_BasicObject*> children;  // owned
  s_GUI_Rect rect;
  u32 flags = 0;
  c_GUI_Style style;
  std::u16string text, hint;
  std::string name;
  GUI_CALLBACK callback;
  std::vector<std::unique_ptr<c_GUI_EVENT_KeyPressed>> key_handlers;
  friend int GUI_EventList_Add(c_GUI_BasicObject*, c_GUI_EVENT_KeyPressed*);
};

// The control owns the handler, which sees a key before the control does.
int GUI_EventList_Add(c_GUI_BasicObject* control, c_GUI_EVENT_KeyPressed* handler);

// Base of every panel: hears what its controls report when their own callbacks don't take it.
class c_GUI_AppObject : public c_GUI_BasicObject {
 public:
  explicit c_GUI_AppObject(const s_GUI_CreateInfo& info);
  ~c_GUI_AppObject() override;
  virtual int OnChildMessage(c_GUI_BasicObject* child, u32 msg, GUI_PARAM p1, GUI_PARAM p2);
  virtual void OnGuiMessage(u32 msg, GUI_PARAM p1, GUI_PARAM p2);
};

enum e_GUI_MsgBoxButton : u32 { GUI_MB_OK = 1, GUI_MB_YES = 2, GUI_MB_NO = 4 };
using GUI_MSGBOX_FN = int (*)(c_GUI_BasicObject* box, u32 msg, GUI_PARAM answer, GUI_PARAM);
class c_GUI_MessageBox;
// Returns at once; while the box is up only it gets input. The answer goes to `fn` and to the box's own callback.
c_GUI_MessageBox* GUI_MessageBoxW(c_GUI_BasicObject* parent, const char16_t* title, const char16_t* text, u32 buttons,
                                  GUI_MSGBOX_FN fn);
