// The game at its main menu, worked with the window's keys.
#pragma once
#include "engine/files/paths.h"
#include "engine/net/winsock.h"
#include "game/frame/menu_slots.h"
#include "game/menus/master_menu.h"
#include "game/menus/page.h"
#include "tests/drive/played_game.h"

class Menus : public c_PlayedGame {
 protected:
  // MENU_PICTURES=folder and MENU_SIZE=WxH make the tests leave pictures of the screens, for looking at them.
  void SetUp() override {
    ws::KeepBroadcastsHere(1);  // the list of servers begins with a search of the local network
    const char* const size = getenv("MENU_SIZE");
    ASSERT_TRUE(Start({"--size", size ? size : "640x480"}));
    ASSERT_TRUE(Until([] { return GM_menus.IsMainOpen(); }));
  }
  void Picture(const std::string& name) {
    if (!getenv("MENU_PICTURES")) return;
    Screen().SetRaster(1);
    Frames(1);
    Do("shot " + std::string(getenv("MENU_PICTURES")) + "/" + name + ".png");
    Screen().SetRaster(0);
  }

  static c_GMENU_MasterMenu& Master() { return *GMENU_GetMasterMenu(); }
  template <class T = c_GUI_BasicObject>
  static T* Find(const char* name) {
    return dynamic_cast<T*>(Master().Find(name));
  }
  static c_GMENU_Screen& MainScreen() { return dynamic_cast<c_GMENU_Screen&>(*GM_menus.Get(GM_SLOT_MAIN)); }
  static std::string Focus() {
    const c_GUI_Root* const root = Master().GetRoot();
    return root && root->GetFocus() ? root->GetFocus()->GetName() : "(none)";
  }

  void Press(u32 key, u32 times = 1) {
    while (times--) {
      desk::Press(static_cast<int>(key));
      Frames(2);
    }
  }
  void GoTo(const std::string& name) {
    for (int i = 0; i < 80 && Focus() != name; i++) {
      desk::Press(GUI_KEY_TAB);
      Frames(1);
    }
    ASSERT_EQ(Focus(), name);
  }
  void Use(std::initializer_list<const char*> names) {
    for (const char* const name : names) {
      GoTo(name);
      Press(GUI_KEY_ENTER);
    }
  }
  void Write(const char* name, const char* text) {
    GoTo(name);
    Find(name)->SetText(u"");
    TST_Type(text);
    Frames(1);
  }
};
