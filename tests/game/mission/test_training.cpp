// The basic training, played with keys and mouse: talking, binoculars, a broken-off reload, the weapon list, swimming.
#include "engine/render/scene_draw.h"
#include "game/characters/damage/hit.h"
#include "game/characters/hud/hud.h"
#include "game/characters/player.h"
#include "game/frame/manager.h"
#include "game/players/objects.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"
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

TEST_F(Training, ItsLossShowsWhoWasHitAlsoWhereHeLiesAtARail) {
  ASSERT_TRUE(StartLevel("levels\\training\\training.sco"));
  ASSERT_TRUE(Until([] { return GM_CharacterInPlay(GM_LocalPlayer()) && GNT_players->FindPlayerByName("lookout"); }));
  c_GM_player* const lookout = GNT_players->FindPlayerByName("lookout")->character;
  const c_Vector3 at_the_rail{-34, 41.1f, 4};
  lookout->SetPos_FromScript(&at_the_rail, nullptr, nullptr, 0);
  lookout->view.yaw = PI;
  Frames(2);
  const s_GM_pl_hit hit{.attacker = GM_LocalCharacter(), .part = PL_PART_HEAD, .damage = 1e4f};
  lookout->ApplyDamage(&hit, PL_DAMAGE_WEAPON);
  ASSERT_EQ(GM_manager.end_type, GM_END_FAILED);
  Seconds(5);
  c_Vector3 hips;
  ASSERT_TRUE(lookout->GetWorldHipsPos(&hips));
  EXPECT_GT(REN_Get_REN_camera()->pos.Dist(hips), 1.5f);
}
