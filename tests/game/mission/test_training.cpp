// The basic training, played with keys and mouse: talking, binoculars, a broken-off reload, the weapon list, swimming.
#include "game/characters/hud/hud.h"
#include "game/characters/player.h"
#include "game/frame/manager.h"
#include "game/players/objects.h"
#include "game/weapons/weapon.h"
#include "tests/drive/played_game.h"

using Training = c_PlayedGame;

TEST_F(Training, IsWonLessonByLessonAndFadesOut) {
  constexpr u32 SHOTGUN = 11, SHELLS = 5;
  ASSERT_TRUE(Start({"--level", "levels\\training\\training.sco", "--rate", "25", "--story", "--desk",
                     "data/levels/training/training.steps"}));
  ASSERT_TRUE(Until([] { return GM_manager.end_type == GM_END_COMPLETED; }, 40));
  const c_GM_player& me = *GM_LocalCharacter();
  EXPECT_EQ(me.inventory.GetWeapon(SHOTGUN)->rounds[0], 2u)
      << "three were fired, and the last shot left time to load one";
  EXPECT_EQ(me.inventory.GetAmmo(SHELLS), 23u);

  ASSERT_TRUE(Until([] { return GM_manager.end_time > 1.5f; }));
  EXPECT_NEAR(GM_hud.opacity, 0.5f, 0.1f);
  EXPECT_EQ(GM_hud.fade.now, 0) << "the panels go first";
  ASSERT_TRUE(Until([] { return GM_manager.end_time > 4.8f; }));
  EXPECT_GT(GM_hud.fade.now, 0.6f);
}
