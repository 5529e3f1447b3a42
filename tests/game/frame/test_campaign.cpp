// The game manager in single player: campaigns, mission ends, quick saves.
#include "game/core/frame_time.h"
#include "game/core/module.h"
#include "game/core/play_rules.h"
#include "game/frame/frame.h"
#include "game/frame/manager.h"
#include "game/frame/menu_slots.h"
#include "game/core/movie.h"
#include "tests/game/frame/game_files.h"

class Campaign : public c_GameWithFiles {
 protected:
  void Begin(u32 difficulty) {
    Put("two.txt",
        FMT_Text("[Campaign]\nname = two\n0 = 1, 2, %s, 1, p\n5 = 1, 2, %s, 1, p\n", TEST_LEVEL, TEST_LEVEL));
    ASSERT_TRUE(Start());
    GM_menus.CloseMain();
    GM_rules.difficulty = difficulty;
    ASSERT_TRUE(GM_manager.StartCampaign("two.txt", 0, 0));
    AwaitLevel();
    GM_CreateDefaultPlayer(1, 0);
    Frames(5);
  }
  void AwaitLevel() {
    Frames(3);
    ASSERT_TRUE(Until([] { return GAM_IsGameMode() && !GAM_IsLevelLoading(); }));
    Frames(5);
  }
  void End(e_GM_EndType type) {
    s_GM_MissionEnd end;
    end.type = type;
    GM_manager.EndMission(end);
  }
  void Press(e_GAM_CTL control, const char* key) {
    GAM_controls.ctl[control] = {INP_DEV_KEYBOARD, 0, static_cast<u8>(INP_ScanFromName(key)), 0};
    TST_Press(INP_ScanFromName(key));
  }
  void QuickSave() { Press(CTL_QUICK_SAVE, "F5"), Seconds(0.4f); }

  const std::string saves = "profiles/hidden/saves/two/";
};

TEST_F(Campaign, GoesFromLevelToLevelAndRemembersHowFar) {
  Begin(2);
  EXPECT_FALSE(Has(saves + "p.dat"));
  End(GM_END_AT_ONCE);
  End(GM_END_FAILED);  // too late
  AwaitLevel();
  EXPECT_EQ(GM_manager.position, 1u);
  EXPECT_EQ(Get(saves + "p.dat"), std::string("\5\0\0\0\2\0\0\0", 8));

  End(GM_END_SHORT);
  EXPECT_TRUE(Until([] { return GM_movie.Stop(), GM_manager.mode == GM_MODE_IDLE; }));
  EXPECT_FALSE(GAM_IsGameMode());
  EXPECT_EQ(Get(saves + "pm.dat")[0], 99);
}

TEST_F(Campaign, OnlyWrittenQuickSavesCount) {
  Begin(2);
  Put(saves + "qs0.k3g/in the way", "");
  QuickSave();
  EXPECT_EQ(GM_manager.quick_saves_left, 3);
  std::filesystem::remove_all(written + "/" + saves + "qs0.k3g");
  Seconds(2);
  for (int i = 0; i < 4; i++) QuickSave();
  EXPECT_EQ(GM_manager.quick_saves_left, 0);
  EXPECT_TRUE(Has(saves + "qs2.k3g"));
}

TEST_F(Campaign, ALostMissionOffersTheLastSaveOrARestart) {
  Begin(1);
  QuickSave();
  for (const e_GAM_CTL control : {CTL_FIRE, CTL_USE}) {
    GM_manager.friendly_fire = 0.9f;
    End(GM_END_FAILED);
    Seconds(3.5f);
    EXPECT_EQ(GM_manager.quick_load_offer, 1);
    Press(control, control == CTL_FIRE ? "K" : "L");
    AwaitLevel();
    EXPECT_EQ(GM_manager.end_type, GM_END_NONE);
    EXPECT_EQ(GM_manager.friendly_fire, 0);
    EXPECT_EQ(GM_manager.quick_saves_left, 9);
  }
}

TEST_F(Campaign, BrokenDefinitionsStartNothing) {
  const std::string level = "\n0 = 1, 2, levels\\gone.sco, 1, p\n";
  const std::string broken[] = {"[Campaign", "[Campaign]\nname = a\n0 = 1, 2\n", "[Campaign]\nname = .." + level};
  for (size_t i = 0; i < std::size(broken); i++) Put(FMT_Text("c%d.txt", i), broken[i]);
  Put("gone.txt", "[Campaign]\nname = a" + level);
  ASSERT_TRUE(Start());
  for (size_t i = 0; i < std::size(broken); i++) {
    const std::string file = FMT_Text("c%d.txt", i);
    EXPECT_FALSE(GM_manager.StartCampaign(file.c_str(), 0, 0));
    EXPECT_EQ(Told(file), 1) << broken[i];
  }
  ASSERT_TRUE(GM_manager.StartCampaign("gone.txt", 0, 0));
  Frames(3);
  EXPECT_EQ(GM_manager.mode, GM_MODE_IDLE);
}
