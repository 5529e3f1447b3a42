/*
 * Looks through the game's cameras and checks where they stand, what they draw and what is heard
 * there. The tests steer by keys, mouse or direct settings, let frames pass, and then read the
 * last camera or the log of what was drawn. At yaw 0 he faces along y with x at his right, and
 * from there the expected places follow. Several tests watch every frame of a movement, as a jerk
 * in the middle would not show at its end.
 */
#include <algorithm>
#include <cmath>
#include "engine/physics/materials.h"
#include "engine/render/lighting.h"
#include "engine/render/scene_draw.h"
#include "engine/scene/ladders.h"
#include "engine/scene/node.h"
#include "engine/scene/search.h"
#include "engine/sound/controls.h"
#include "engine/sound/players.h"
#include "game/characters/camera/camera.h"
#include "game/characters/camera/third_person.h"
#include "game/characters/damage/hit.h"
#include "game/characters/hud/hud.h"
#include "game/core/module.h"
#include "game/core/view_modes.h"
#include "game/level/script_camera.h"
#include "game/script/functions/nodes.h"
#include "game/weapons/weapon.h"
#include "tests/game/characters/course.h"

class Views : public c_Course {
 protected:
  void SetUp() override { ASSERT_TRUE(Enter()); }
  static const I3D_CameraProp& Camera() { return GAM_last_camera; }
  // The strongest alpha with which this frame drew from that texture; 0 = not at all.
  u32 Drawn(const char* texture) {
    u32 alpha = 0;
    for (const s_DrawRec& drawn : Screen().Log())
      if (drawn.texture.find(texture) != std::string::npos) alpha = std::max(alpha, drawn.argb >> 24);
    return alpha;
  }
};

TEST_F(Views, HisOwnEyesTurnLeanAndZoom) {
  EXPECT_LT(Camera().pos.Dist({0, 0, 1.66f}), 0.03f);
  Do("look 300 200");
  Frames(5);
  EXPECT_GT(Camera().dir.x, 0.05f);
  EXPECT_LT(Camera().dir.z, -0.05f);

  Put({0, 0, 0});
  Hold("Right", 1);
  // One second of the key makes a quarter turn, starting from the yaw of 0 that Put has just given
  // him.
  EXPECT_NEAR(Me().view.yaw, PI / 2, 0.08f) << "by seconds, not by frames";

  Put({0, 0, 0});
  Do("key E 1");
  Seconds(0.5f);
  EXPECT_NEAR(Camera().pos.x, 0.35f, 0.02f);
  EXPECT_GT(Camera().up.x, 0.1f);
  // Turned by PI he has his right towards smaller x. A full lean of 0.35 would take the eye from
  // 1.8 to 1.45, past the wall's end at 1.5, so it has to stop short at 1.65 or more.
  Put({1.8f, 4.2f, 0}, PI);  // the end of the wall is at his right
  Do("key E 1");
  Seconds(0.5f);
  EXPECT_GT(Camera().pos.x, 1.5f + 0.15f);

  const float fov = Camera().fov;
  Do("button 2 1");
  Seconds(0.5f);
  EXPECT_LT(Camera().fov, fov);
}

TEST_F(Views, WhoHasTurnedRoundAndRoundLiesDownAndGetsUpWithoutASpin) {
  // All three lie outside -PI to PI: 4 is the same direction as -2.28, 9 as 2.72 and -5 as 1.28. A
  // turn reckoned from the bare numbers would go the long way round.
  for (const float heading : {4.0f, 9.0f, -5.0f}) {
    Put({0, 0, 0}, heading);
    c_Vector3 look = Camera().dir;
    for (const u32 stance : {PL_PRONE, PL_STAND}) {
      Me().stance.wanted = stance;
      for (int frame = 0; frame < 100; frame++) {
        Frames(1);
        // The view may stray by about 26 degrees at most in any frame of the change.
        ASSERT_GT(Camera().dir.Dot(look), 0.9f) << heading << " to stance " << stance << ", frame " << frame;
      }
      ASSERT_EQ(Me().stance.now, stance);
      Do("look 500 0");  // lying he turns the neck alone
      Seconds(0.5f);
      // Makes sure that the mouse has turned him by at least some 30 degrees, so that getting up
      // starts from another direction than lying down did.
      ASSERT_LT(Camera().dir.Dot(look), 0.87f);
      look = Camera().dir;
    }
  }
}

TEST_F(Views, HisLookStaysLevelWhileHeLiesDownOnASlopeAndGetsUp) {
  for (const float heading : {0.0f, PI / 2, PI}) {
    // Here the ground slopes. The headings take him one way, across it and back the other way.
    Put({32, 0, 0.1f}, heading);
    for (const u32 stance : {PL_PRONE, PL_STAND}) {
      Me().stance.wanted = stance;
      for (int frame = 0; frame < 50; frame++) {
        Frames(1);
        // A z of 0.1 is a tilt of about 6 degrees.
        ASSERT_NEAR(Camera().dir.z, 0, 0.1f) << heading << " to stance " << stance << ", frame " << frame;
      }
      ASSERT_EQ(Me().stance.now, stance);
    }
  }
}

TEST_F(Views, TheLowerOneIsTheSteadierTheBinoculars) {
  // Each stance has to stay below the one before it, and the first below 1.
  float before = 1;
  for (const u32 stance : {PL_STAND, PL_CROUCH, PL_PRONE}) {
    Me().stance.now = stance;
    // A fresh sway for each stance, so nothing is carried over from the last.
    s_GM_pl_idlesway sway;
    double wandered = 0;
    // At 60 ticks a second this is 500 s, long enough for chance to even out. As each distance is
    // divided by the number of ticks, the sum is the mean.
    constexpr int TICKS = 30000;
    for (int i = 0; i < TICKS; i++) {
      sway.Tick(1 / 60.0f, &Me());
      wandered += std::hypot(sway.pos[0], sway.pos[1]) / TICKS;
    }
    EXPECT_LT(wandered, before) << stance;
    before = static_cast<float>(wandered);
  }
}

TEST_F(Views, ThePictureTurnsInTheFrameOfTheMouse) {
  const float yaw = Me().view.yaw;
  INP_HostMouse(300, 100);
  INP_Check(0.02f, INP_MODE_GAME);
  // Turns only the picture by what the mouse has done so far. TurnBack has to undo it fully,
  // because the next tick turns the man himself by the mouse, and a rest left here would be added
  // to that.
  GAM_Camera_TurnAhead();
  const c_Vector3 painted = REN_Get_REN_camera()->dir;
  GAM_Camera_TurnBack();
  EXPECT_EQ(Me().view.yaw, yaw);
  // The same movement again, this time through a whole frame, which must end where the painted
  // picture looked.
  INP_HostMouse(300, 100);
  Frames(1);
  EXPECT_GT(Camera().dir.x, 0.3f);
  EXPECT_LT(Camera().dir.Dist(painted), 0.003f) << "he looks where the picture did";
}

TEST_F(Views, TheMouseTurnsAsFarAfterAStepThatTurned) {
  const auto turn = [this] {
    const float before = Me().view.yaw;
    Do("look 200 0");
    Frames(2);
    return Me().view.yaw - before;
  };
  const float usual = turn();
  // Something other than the mouse turns him here. The same 200 must then give the same angle as
  // before.
  Do("face 10,10,1");
  Seconds(2);
  EXPECT_NEAR(turn(), usual, 0.001f);
}

TEST_F(Views, OtherCamerasShowHisBodyAndItsShadow) {
  EXPECT_FALSE(Drawn("stin64"));
  GAM_options.SetViewMode(GAM_VIEW_THIRD_PERSON);
  // With this set two frames are enough to have the camera at its place, about 1.9 m behind him.
  GAM_camera_snap = 1;
  Frames(2);
  EXPECT_NEAR(Camera().pos.y, -1.9f, 0.1f);
  EXPECT_TRUE(Drawn("stin64"));
  // With the sky gone the corner of the picture shows the bare background. The raster is switched
  // on for this one frame only, and the mask leaves the alpha out of the comparison.
  SC_DUMMY_Set_DoNotRenHier("sky", 1);
  Screen().SetRaster(1);
  Frames(1);
  EXPECT_EQ(Screen().Pixel(0, 0) & 0xFFFFFF, COM_REN_GetBackgroudFogColor() & 0xFFFFFF) << "as his own eyes see it";
  Screen().SetRaster(0);
  // Turned round, he has the camera on the side of larger y, where 1.9 m would put it at 4.9. The
  // wall at 4 must hold it 0.2 m before itself.
  Put({0, 3, 0}, PI);  // the wall is 1 m behind him
  Seconds(1);
  EXPECT_NEAR(Camera().pos.y, 4 - 0.2f, 0.05f);

  // The arrows fly the free camera, and the body stays.
  GAM_options.SetViewMode(GAM_VIEW_FREE);
  GAM_free_camera = {.position = {0, -9, 2}};
  // W is held down while the camera flies and must not move him from y 3. The camera covers 4 m in
  // the half second, from -9 to -5.
  Do("key W 0.5");
  Hold("Up", 0.5f);
  EXPECT_NEAR(Camera().pos.y, -5, 0.3f);
  EXPECT_NEAR(Me().pos.y, 3, 0.01f);

  GAM_options.SetViewMode(GAM_VIEW_FIRST_PERSON);
  c_Matrix place;
  GAM_MAT_FromEulerPos(&place, 0, 0, 0, 7, 8, 90);
  // The script camera is set before each frame that is to use it. Two frames without a new setting
  // bring his own eyes back, as the height of 1.66 below shows.
  for (int frame = 0; frame < 2; frame++) {
    GAM_script_camera.SetFromMatrix(place, 1);
    Frames(1);
  }
  EXPECT_EQ(Camera().pos, c_Vector3(7, 8, 90));
  EXPECT_FALSE(Drawn("hud_01"));
  EXPECT_TRUE(Me().model.skel->replace_nod);
  Frames(2);
  EXPECT_NEAR(Camera().pos.z, 1.66f, 0.03f);
  Me().AttachLadder(COM_LADDER_Get(0), false);
  Seconds(1);
  EXPECT_FALSE(Me().model.skel->replace_nod) << "he sees his own hands, not the figure that is drawn from afar";
}

TEST_F(Views, TheHudShowsRoundsAndHitsAndGoesWithHisLife) {
  Seconds(2);
  EXPECT_TRUE(Screen().HasText("20"));
  // The reserve of 777 may be seen only with the second value at 0.
  for (const u32 random : {0, 1}) {
    Me().GetCurWeapon()->hud_reserve = {1, random, 777};
    Frames(1);
    EXPECT_EQ(Screen().HasText("777"), !random);
  }
  EXPECT_EQ(GM_hud.values[HUD_VALUE_HEALTH].Steady(1), 170);
  s_GM_pl_hit hit;
  hit.dir = {1, 0, 0};
  hit.damage = 40;
  Me().ApplyDamage(&hit, PL_DAMAGE_WEAPON);
  Frames(2);
  EXPECT_TRUE(Drawn("vysec"));
  EXPECT_LT(Me().stun.speed_factor, 0.8f);

  // Taken before he dies, to check that the spectator's camera is on him and not on another.
  const u32 id = Me().GetNetID();
  Me().Kill(nullptr, 0, 1000);
  Frames(3);
  EXPECT_EQ(GAM_options.GetViewMode(), GAM_VIEW_SPECTATOR);
  EXPECT_EQ(GAM_options.spectator_target, id);
  EXPECT_FALSE(Drawn("hud_01"));
}

TEST_F(Views, NoTextLiesOnAnother) {
  const auto expect_free = [&](const char* when) {
    std::vector<s_DrawRec> texts;
    std::ranges::copy_if(Screen().Log(), std::back_inserter(texts),
                         [](const s_DrawRec& r) { return r.kind == s_DrawRec::e_Kind::text && !r.text.empty(); });
    // Shows that the screen is really crowded; with few texts the rest would pass for nothing.
    EXPECT_GT(texts.size(), 20u);
    EXPECT_LE(std::ranges::max(texts, {}, &s_DrawRec::right).right, static_cast<float>(Screen().ScreenWidth())) << when;
    // Comparing addresses takes each pair once and no text with itself. Two texts collide if they
    // overlap both ways, but one pixel of height is allowed: a row ending at 20 and the next
    // starting at 19 still pass.
    for (const s_DrawRec& a : texts)
      for (const s_DrawRec& b : texts)
        EXPECT_FALSE(&a < &b && a.left < b.right && b.left < a.right && a.top < b.bottom - 1 && b.top < a.bottom - 1)
            << when << ": " << a.text << " | " << b.text;
  };
  const std::u16string words = u"somebody says something that is rather long, and then goes on and on, to the end";
  for (u32 list = 0; list < HUD_LISTS; list++)
    for (int i = 0; i < 10; i++) GM_notices.AddMessage(list, words.c_str(), 99, 0xFFFFFFFF);
  GM_notices.AddStateText(u"the flag is taken", 99, 99, 0xFFFFFF, 0);
  GM_hud.SetScriptHint((u"press {jump}: \n" + words).c_str());
  const std::u16string orders = words + u": " + words;
  s_SC_TextLine briefing{orders.c_str()};
  const s_SC_ScreenInfo info{1, &briefing, 1e6f, 99};
  GM_hud.SetScreenInfo(&info);
  GM_hud.OpenCommandMenu(&Me(), 0);
  Frames(2);
  expect_free("menu");
  EXPECT_TRUE(Screen().HasText("press [Space]: "));
  EXPECT_FALSE(Screen().HasText("\nsomebody")) << "a new line begins";
  // The hint is not set again, so the key's name has to be looked up when it is drawn.
  GAM_controls.ctl[CTL_JUMP] = {INP_DEV_KEYBOARD, 0, static_cast<u8>(INP_ScanFromName("J")), 0};
  Frames(2);
  EXPECT_TRUE(Screen().HasText("press [J]: "));
  // Closed before the objectives are opened, so the second check sees those among the same
  // messages.
  GM_hud.CloseCommandMenu();
  const s_SC_SP_Objective objectives[] = {{0, 0, u"cross the river"}, {1, 0, u"take the camp"}, {2, 0, u"hold it"}};
  GM_hud.SetObjectives(3, objectives);
  Do("key Tab 1");
  Frames(3);
  EXPECT_TRUE(Screen().HasText("hold it"));
  expect_free("objectives");
}

TEST_F(Views, TheWaterAroundTheEarIsHeardOnceAndFades) {
  c_COM_ColMat river;
  river.water_sound = 8007;
  // Runs the two calls of a frame in steps of 0.05 s. A null for the water means that the ear is
  // out of it.
  const auto dive = [](const void* water, float seconds) {
    for (; seconds > 0; seconds -= 0.05f) {
      GAM_Camera_UnderwaterSound(water, 0.05f);
      COM_SndExt_RenderFramePlayers(0.05f);
    }
  };
  const auto count_loops = [] {
    return std::ranges::count(PLT_SND_Playing(), SND_CTRL_GLOBAL_VOLUME, &s_PLT_Sound::kind);
  };
  const auto room = [] {
    s_SNDS_Environment now;
    SNDS_GetEnvironment(&now);
    return now.a;
  };
  SNDS_SetEnvironment(5, 5, 1);
  dive(&river, 0.5f);
  EXPECT_EQ(count_loops(), 1);
  // Shorter than the fade, so the loop is still there. Diving again must take it up rather than
  // start a second one beside it.
  dive(nullptr, 0.15f);
  EXPECT_EQ(count_loops(), 1) << "it fades";
  dive(&river, 0.5f);
  EXPECT_EQ(count_loops(), 1);
  EXPECT_EQ(room(), 22u);
  // The surroundings change while he is under water, yet he must go on hearing the water's own.
  // Only once he is out does the 8 count, and not the 5 with which he went in.
  SNDS_SetEnvironment(8, 8, 1);  // he swims into a cave
  dive(&river, 0.1f);
  EXPECT_EQ(room(), 22u);
  dive(nullptr, 1);
  EXPECT_EQ(count_loops(), 0);
  EXPECT_EQ(room(), 8u);
}

TEST_F(Views, FromAfarOthersStillDuckAndWearTheirOwnClothes) {
  c_GM_player* const enemy = Add({6, 0, 0}, 1, "arv", "hvm_001");
  ASSERT_TRUE(enemy);
  const auto from_afar = [](const c_GM_player& who, u32 stance) -> const I3D_mesh& {
    return *BES_GetNod(who.model.far[stance], "man")->obj->mesh;
  };
  for (const c_GM_player* who : {&Me(), enemy}) {
    EXPECT_NEAR(from_afar(*who, PL_STAND).max.z, 1.85f, 0.1f);
    EXPECT_NEAR(from_afar(*who, PL_CROUCH).max.z, 1.2f, 0.1f);
  }
  // The two figures may have the same shape, so their clothes are told apart by the first texture.
  const auto cloth = [&](const c_GM_player& who) { return from_afar(who, PL_STAND).items[0].mat->tex[0]; };
  EXPECT_NE(cloth(Me()), cloth(*enemy));
}
