// The frame of every menu: a screen shows a stack of pages, a page holds panels and controls.
#pragma once
#include "engine/core/texts.h"
#include "game/gui/dialog.h"
#include "game/gui/lists.h"
#include "game/gui/root.h"
#include "game/gui/text.h"
#include "game/gui/texts.h"
#include "game/menus/screens.h"
#include "game/menus/window.h"

struct s_GMENU_Text {  // by number or as it is
  const char16_t* text = nullptr;
  s_GMENU_Text() = default;
  s_GMENU_Text(u32 number) : text(WTXT_Get(number)) {}
  s_GMENU_Text(const char16_t* own) : text(own) {}
  s_GMENU_Text(const std::u16string& own) : text(own.c_str()) {}
};

template <class... A>
std::u16string GMENU_Format(u32 text_number, const A&... args) {
  return GUI_Format(WTXT_Get(text_number), args...);
}

// The measures that all pages keep to, on the grid.
constexpr s_GUI_Rect GMENU_CONTENT{24, 62, 592, 338};
constexpr i32 GMENU_ROW = 22, GMENU_GAP = 8;

// Places its children by the grid, counted from its own corner.
class c_GMENU_Panel : public c_GUI_AppObject {
 public:
  c_GMENU_Panel(const s_GUI_CreateInfo& info, c_GMENU_Window& metrics) : c_GUI_AppObject(info), window(metrics) {}

  s_GUI_CreateInfo Place(const char* child_name, const s_GUI_Rect& grid, s_GMENU_Text label = {},
                         s_GMENU_Text help = {}) {
    return {this, window.Scale(grid), nullptr, label.text, help.text, child_name};
  }
  template <class T>
  T* Add(const char* child_name, const s_GUI_Rect& grid, s_GMENU_Text label = {}, s_GMENU_Text help = {}) {
    return new T(Place(child_name, grid, label, help));
  }
  c_GUI_Button* AddButton(const char* child_name, const s_GUI_Rect& grid, s_GMENU_Text label, s_GMENU_Text help,
                          std::function<void()> action);
  c_GUI_StaticText* AddLabel(const s_GUI_Rect& grid, s_GMENU_Text label);
  // The label stands in front of the choice; `grid` is the place of both.
  c_GUI_ComboBox* AddChoice(const char* child_name, const s_GUI_Rect& grid, s_GMENU_Text label, s_GMENU_Text help = {});

 protected:
  c_GMENU_Window& window;
};

// Buttons of which each shows one panel.
class c_GMENU_Tabs {
 public:
  void Add(c_GUI_Button* button, c_GUI_BasicObject* panel);
  void Select(size_t index);

 private:
  std::vector<std::pair<c_GUI_Button*, c_GUI_BasicObject*>> tabs;
};

class c_GMENU_Screen;

// Header on top, buttons and the hint below. Esc leaves it.
class c_GMENU_Page : public c_GMENU_Panel {
 public:
  c_GMENU_Page(c_GMENU_Screen& screen, const char* page_name, s_GMENU_Text title);
  c_GMENU_Page(c_GMENU_Screen& screen, const char* page_name);  // without header
  void ShowHint(const char16_t* help) { hint_line->SetText(help); }
  virtual void OnUncovered() {}  // the page above it has gone
  void Ask(s_GMENU_Text title, s_GMENU_Text question, std::function<void()> on_yes, std::function<void()> on_no = {});

 protected:
  virtual void OnBack();  // leaves the page
  bool OnKey(const s_GUI_Key& key) override;

  // Places count from the right.
  c_GUI_Button* AddAction(i32 place, const char* child_name, s_GMENU_Text label, std::function<void()> action,
                          s_GMENU_Text help = {});
  c_GUI_Button* AddBack(s_GMENU_Text label = TXT_BACK, s_GMENU_Text help = {});  // at the left
  void Tell(s_GMENU_Text title, s_GMENU_Text message);

  c_GMENU_Screen& screen;
  GMenuGui::c_Header* header = nullptr;

 private:
  c_GUI_StaticText* hint_line;
};

// What the game opens. Leaving its first page ends it with the result given at its start.
class c_GMENU_Screen : public c_GM_CommonMenu {
 public:
  c_GMENU_Screen(c_GMENU_MasterMenu* master, const char* ini, int result_of_leaving);
  ~c_GMENU_Screen() override;

  bool DoTick(float dt) override;
  bool IsOpen() override { return shown; }
  void Show() override { shown = true; }
  void Hide() override { shown = false; }
  int GetResult() override { return result; }
  bool GetData(u32 code, void* out, u32 size) override;
  bool SetData(u32 code, const void* data, u32 size) override;
  void DoPoll() override;

  template <class T, class... A>
  T* Push(A&&... args) {
    Cover();
    T* const page = new T(*this, std::forward<A>(args)...);
    pages.push_back({page, nullptr});
    return page;
  }
  void Pop();
  bool IsUntouched() const { return pages.size() == 1 && !root->HasModal(); }

  void Finish(int code) {
    result = code;
    record.clear();
  }
  template <class T>
  void Finish(int code, const T& data) {
    result = code;
    record.assign(reinterpret_cast<const char*>(&data), sizeof data);
  }
  // The screen stands still until the game hands it the control that the player presses next.
  void CaptureControl(std::function<void(const s_GMENU_BoundControl&)> on_captured);

  c_GMENU_Window& GetWindow() { return window; }
  c_GUI_Root* GetRoot() { return root.get(); }

 private:
  struct s_Stacked {
    c_GMENU_Page* page;
    c_GUI_BasicObject* opener;  // had the focus when the next page came
  };
  void Cover();
  void Settle();
  void FitDisplay();

  const char* ini;
  c_GMENU_Window window;
  std::unique_ptr<c_GUI_Root> root;
  GMenuGui::c_MenuBackground* background;
  std::vector<s_Stacked> pages;
  bool shown = true;
  int result = GMENU_RUNNING, result_of_leaving;
  std::string record;  // of the result
  std::function<void(const s_GMENU_BoundControl&)> capture;
  u32 deaf_polls = 0;
  float spare_ms = 0;
};

constexpr const char* GMENU_MAIN_INI = "menu\\ini\\main.ini";

// Null without a master menu, or when the screen's own start says no.
template <class T, class... A>
c_GM_CommonMenu* GMENU_Start(bool (T::*start)(A...), std::type_identity_t<A>... args) {
  if (!GMENU_GetMasterMenu()) return nullptr;
  auto screen = std::make_unique<T>(GMENU_GetMasterMenu());
  return (*screen.*start)(args...) ? screen.release() : nullptr;
}
