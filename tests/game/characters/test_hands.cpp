// Weapons in the player's hands: a blocked barrel, choosing, dropping and taking.
#include "game/characters/hud/hud.h"
#include "game/core/module.h"
#include "game/weapons/weapon.h"
#include "tests/game/characters/course.h"

class Hands : public c_Course {
 protected:
  void SetUp() override { ASSERT_TRUE(Enter()); }
  // 0 stands for empty hands.
  static u32 Held() { return Me().GetCurWeapon() ? Me().GetCurWeapon()->type->id : 0; }
};

TEST_F(Hands, AWeaponThatAWallBlockedIsFreeAgainAfterCrawlingAway) {
  Put({0, 2, 0});
  Hold("X", 1.5f);
  Hold("W", 3);
  // `Do` doesn't wait: the button stays down for 1 second, and the check after 0.8 still finds it
  // pressed. The second aim below relies on the same timing.
  Do("button 2 1");
  Seconds(0.8f);
  ASSERT_TRUE(Me().gun_block.IsBlocked());
  Hold("S", 4);
  Do("button 2 1");
  Seconds(0.8f);
  EXPECT_FALSE(Me().gun_block.IsBlocked());
  EXPECT_EQ(Me().aim.weight, 1);
}

TEST_F(Hands, ADroppedWeaponComesBackWithItsRounds) {
  ASSERT_EQ(Held(), RIFLE);
  // A count that differs from the full 20 shows that the same rounds come back and not a fresh
  // magazine.
  Me().GetCurWeapon()->rounds[0] = 7;
  ASSERT_TRUE(Me().inventory.DropWeapon(0));
  Seconds(3);
  ASSERT_FALSE(Me().inventory.HasWeapon(RIFLE));
  // Lowers the view by 0.05 a frame until the hint for the weapon on the ground shows. The bound
  // of 1.3 ends the search if none does, and the check of the held weapon then fails.
  for (Me().view.pitch = 0.3f; !GM_hud.action_hint.shown && Me().view.pitch < 1.3f; Me().view.pitch += 0.05f) Frames(1);
  Hold("F", 0.1f);
  Seconds(2);
  ASSERT_EQ(Held(), RIFLE);
  EXPECT_EQ(Me().GetCurWeapon()->rounds[0], 7u);
}

TEST_F(Hands, TheListChoosesWithoutAShotAndOutlivesItsWeapons) {
  GAM_controls.ctl[CTL_WEAPON_PREV] = {INP_DEV_MOUSE, 0, INP_MOUSE_WHEEL_UP, 0};
  Do("wheel 1");
  Frames(2);
  ASSERT_TRUE(GM_hud.IsWeaponListOpen());
  const u32 chosen = GM_hud.weapon_list.selected;
  ASSERT_NE(chosen, RIFLE);
  Do("button 1 0.1");
  Seconds(2);
  EXPECT_EQ(Held(), chosen);
  // Still 20 rounds: the click that chose from the list didn't also fire the rifle.
  EXPECT_EQ(Me().inventory.GetWeapon(RIFLE)->rounds[0], 20u);

  Do("wheel 1");
  Frames(2);
  ASSERT_TRUE(GM_hud.IsWeaponListOpen());
  Seconds(4);
  EXPECT_FALSE(GM_hud.IsWeaponListOpen()) << "who turns the wheel by accident has his keys back";

  TST_Command("opt.gen.aimswitch 1");
  Do("wheel 1");
  Frames(2);
  Do("button 2 0.1");
  Seconds(0.5f);
  EXPECT_FALSE(GM_hud.IsWeaponListOpen());
  EXPECT_EQ(Me().aim.weight, 0) << "the click was for the list";

  Do("wheel 1");
  Frames(2);
  // The weapons go while the list is open, so the turn and the click that follow act on a list
  // whose entries he has lost.
  Me().inventory.RemoveAllWeapons();
  Frames(2);
  Do("wheel 1");
  Frames(2);
  Do("button 1 0.1");
  Seconds(2);
  EXPECT_EQ(Held(), 0u) << "what he no longer has can't be chosen";
  EXPECT_FALSE(GM_hud.IsWeaponListOpen());
}
