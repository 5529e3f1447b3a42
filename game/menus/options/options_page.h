// The options: tabs at the left, each with a panel. Nothing holds before OK.
#pragma once
#include "game/menus/page.h"

class c_OPT_Panel : public c_GMENU_Panel {
 public:
  static constexpr s_GUI_Rect AREA{0, 0, 456, GMENU_CONTENT.h};
  using c_GMENU_Panel::c_GMENU_Panel;
  virtual void Store() = 0;
  virtual void Cancel() {}  // takes back what it has applied at once and not stored
};

c_OPT_Panel* GMENU_MakeControlsPanel(const s_GUI_CreateInfo& info, c_GMENU_Screen& screen);

class c_OPT_Pages : public c_GMENU_Page {
 public:
  explicit c_OPT_Pages(c_GMENU_Screen& screen);
  ~c_OPT_Pages() override;  // also when the game closes the menu

 private:
  c_GMENU_Tabs tabs;
  std::vector<c_OPT_Panel*> panels;
};
