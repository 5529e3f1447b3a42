// The game in a window, played from a real keyboard and mouse.
#include "game/characters/player.h"
#include "game/frame/frame.h"
#include "game/frame/menu_slots.h"
#include "game/menus/master_menu.h"
#include "game/script/objects.h"
#include "game/weapons/weapon.h"
#include "tests/drive/played_game.h"
#include "tests/window/display.h"

class Windowed : public c_PlayedGame {
 protected:
  void SetUp() override { ASSERT_TRUE(display.Open()) << "is Xvfb installed?"; }

  bool Open(std::vector<std::string> args) {
    args.insert(args.end(), {"--window", "--size", "800x600"});
    const bool opened = Start(args);
    if (opened) Screen().SetRaster(1);
    return opened;
  }
  void Click(const char* name) {
    const auto find = [=] { return GMENU_GetMasterMenu()->Find(name); };
    ASSERT_TRUE(Until(find)) << name;
    const s_GUI_Rect middle = find()->GetCanvasRect().Centred(0, 0);
    display.MoveTo(middle.x, middle.y);
    display.Click();
    Frames(3);
  }
  bool ShowsWhatWasPainted() {
    for (const auto& [x, y] : {std::pair{10, 10}, {400, 300}, {790, 590}, {200, 450}})
      if (display.Pixel(x, y) != (Screen().Pixel(x, y) & 0xFFFFFF)) return false;
    return true;
  }

  c_Display display;
};

TEST_F(Windowed, FromTheMenuIntoTheJungleAndOut) {
  ASSERT_TRUE(Open({}));
  ASSERT_TRUE(Until([] { return GM_menus.IsMainOpen(); }));
  Frames(3);
  EXPECT_TRUE(ShowsWhatWasPainted());
  Click("sp_new");
  Click("sp_start");
  ASSERT_TRUE(Until([] { return GM_CharacterInPlay(GM_LocalPlayer()) && !GAM_IsLevelLoading(); }, 120));
  c_GM_player* const me = GM_LocalCharacter();

  const c_Vector3 start = me->pos;
  display.Key(XK_w, true);
  EXPECT_TRUE(Until([&] { return me->pos.Dist(start) > 1; }));
  display.Key(XK_w, false);

  const float yaw = me->yaw;
  display.MoveBy(200, 0);
  EXPECT_TRUE(Until([&] { return std::fabs(me->yaw - yaw) > 0.2f; }));

  display.Button(1, true);
  EXPECT_TRUE(Until([&] { return me->GetCurWeapon()->shots_fired; }));
  display.Button(1, false);

  display.Press(XK_Escape);
  ASSERT_TRUE(Until([] { return GM_menus.IsAnyOpen(); }));
  Click("quit");
  display.Press(XK_Return);
}
