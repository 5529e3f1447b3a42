// Where a profile leads after an update has changed the missions of its campaign.
#include "engine/files/paths.h"
#include "game/core/level_folder.h"
#include "game/core/module.h"
#include "game/core/play_rules.h"
#include "game/core/script/globals.h"
#include "game/frame/frame.h"
#include "game/frame/manager.h"
#include "game/frame/menu_slots.h"
#include "game/frame/save_and_load.h"
#include "game/gui/lists.h"
#include "game/menus/master_menu.h"
#include "game/menus/single/campaigns.h"
#include "game/net/core/network_game.h"
#include "game/players/objects.h"
#include "game/players/who_plays.h"
#include "tests/game/frame/game_files.h"

namespace {

// Brings a profile to different points of a campaign, changes the list of missions and looks where
// the menu's continue button leads. The levels a, b, c and n are copies of one scene, so the
// letter in the file name tells which mission runs. The two variables tell how it was reached: 5
// in TAKEN was left by an earlier mission, and 1 in SAVED comes from a loaded save. The large test
// keeps a copy of the saves folder for each point and goes through a table of updates with them.
constexpr u32 TAKEN = 900, SAVED = 901;  // script variables: what the first mission has left, and a save's mark

class CampaignUpdates : public c_GameWithFiles {
 protected:
  const std::string saves = "profiles/hidden/saves/", definition = "ini\\sp\\campaign1.txt";

  void SetUp() override {
    // The first definition is there before the game starts. The levels follow after that, because
    // the scene is read through the running game's files.
    Define("0a 1b 2c");
    ASSERT_TRUE(Start());
    std::vector<u8> scene;
    ASSERT_TRUE(FS_ReadAll(TEST_LEVEL, &scene));
    for (const char level : std::string("abcn"))
      Put(FMT_Text("levels/test/%s.sco", std::string(1, level)), {scene.begin(), scene.end()});
  }
  // Missions as number and level: "0a 1b".
  void Define(const std::string& missions, int campaign = 1, const char* name = "one") {
    std::string text = FMT_Text("[Campaign]\nname = %s\n", name), mission;
    // The first character is the number and the rest the level, so numbers have one digit: "1b"
    // gives "1 = 1, 2, levels\test\b.sco, 1, p".
    for (std::istringstream in(missions); in >> mission;)
      text += FMT_Text("%s = 1, 2, levels\\test\\%s.sco, 1, p\n", mission.substr(0, 1), mission.substr(1));
    Put(FMT_Text("ini/sp/campaign%d.txt", campaign), text);
  }
  bool Plays() {
    Frames(3);
    return Until([] { return GAM_IsGameMode() && !GAM_IsLevelLoading() && GM_LocalCharacter(); });
  }
  void Begin(u32 difficulty = GM_NORMAL) {
    GM_menus.CloseMain();
    GM_rules.difficulty = difficulty;
    ASSERT_TRUE(GM_manager.StartCampaign(definition.c_str(), 0, false) && Plays());
    // Set once the level runs, as its script would do. It reaches the next mission when this one
    // is won.
    GAM_script_globals[TAKEN] = 5;
  }
  void Win() {
    s_GM_MissionEnd end;
    end.type = GM_END_AT_ONCE;
    GM_manager.EndMission(end);
  }
  void Save() {
    // The mark is 1 just while the save is written and 0 again afterwards, so a 1 found later
    // proves that a save was loaded.
    GAM_script_globals[SAVED] = 1;
    ASSERT_TRUE(GAM_SAV_Save(GM_manager.GetQuickSaveSlot().c_str(), nullptr));
    GM_manager.ContinueHere();
    GAM_script_globals[SAVED] = 0;
  }
  void Leave() {
    GNT_main.SetNetError(GNT_ERR_LEFT, 0);
    Frames(3);
    GM_menus.CloseMain();
  }
  std::string InFolder(const std::string& file) { return written + "/" + saves + "one/" + file; }
  void Keep(const std::string& name) { Copy(saves, name); }
  void Restore(const std::string& name) { Copy(name, saves); }
  void Copy(const std::string& from, const std::string& to) {
    // Clears the target first, else files of an earlier state would mix with the copied ones.
    std::filesystem::remove_all(written + "/" + to);
    std::filesystem::copy(written + "/" + from, written + "/" + to, std::filesystem::copy_options::recursive);
  }

  // "b saved": in that mission from a save; "b taken": from its beginning, with what the first one has left.
  std::string Continue() {
    s_GMENU_Campaigns campaigns;
    campaigns.Load();
    // Asked before the menu is opened: without a mission to go on with there is nothing to click.
    if (campaigns.FindWayOn().kind != s_GMENU_WayOn::CAMPAIGN) return "over";
    GM_menus.OpenMain(GMENU_MAIN_FRONT);
    Frames(2);
    GMENU_GetMasterMenu()->Click("sp_continue");
    if (!Plays()) return "nothing starts";
    // Read before Leave ends the level. A save holds the 5 of TAKEN as well, which is why "saved"
    // is looked at first in the answer.
    const bool is_saved = GAM_script_globals[SAVED], is_taken = GAM_script_globals[TAKEN] == 5;
    std::string save;
    // The quick load key has to agree with the button: it finds a save exactly when the button has
    // led into one.
    EXPECT_EQ(GM_manager.FindNewestQuickSave(&save), is_saved) << "F9";
    const std::string level = GAM_GetLevelPath();
    Leave();
    // The fifth character from the end is the letter before ".sco".
    return level[level.size() - 5] + std::string(is_saved ? " saved" : is_taken ? " taken" : "");
  }
  std::string Unlocked() {
    c_GM_Campaign campaign;
    EXPECT_TRUE(campaign.Init(definition.c_str()));
    std::string levels;
    for (u32 i = 0; i < campaign.CountUnlocked(); i++)
      levels += campaign.levels[i].file[campaign.levels[i].file.size() - 5];
    return levels;
  }
};

TEST_F(CampaignUpdates, LeadOnFromWhereThePlayerStood) {
  Begin();
  Save();
  Leave();
  Keep("in a");
  ASSERT_EQ(Continue(), "a saved");
  Begin();
  Save();
  Win();
  ASSERT_TRUE(Plays());
  Save();
  Leave();
  Keep("in b");
  Begin(GM_REALISTIC);
  // Taken away while the first mission runs, so the folder holds just what the win and the next
  // mission write.
  std::filesystem::remove_all(written + "/" + saves);
  Win();
  ASSERT_TRUE(Plays());
  Leave();
  Keep("in b without saves");
  // The profile had already reached b, so a counts as unlocked though the new run stands at its
  // beginning.
  Begin(GM_REALISTIC);
  Leave();
  Keep("anew in a");
  Begin();
  for (int i = 0; i < 2; i++) {
    Win();
    ASSERT_TRUE(Plays());
  }
  Win();
  Frames(2);
  Leave();
  Keep("won");
  std::filesystem::remove_all(written + "/" + saves);
  // Level a comes twice and has a save from the first time. That save must not be taken for the
  // second mission, which is expected as "a taken".
  Define("0a 1a 2c");
  Begin();
  Save();
  Win();
  ASSERT_TRUE(Plays());
  Leave();
  Keep("in the second a");
  Restore("in b");
  // Without these two files the way on has to come from the progress and the saves that remain.
  for (const char* const file : {"variables.dat", "unlocked.dat"}) std::filesystem::remove(InFolder(file));
  Keep("in b, by an earlier version");
  Define("0a 1b 2c");
  Begin();
  Leave();
  Keep("anew in a, after an earlier version");
  Restore("in b");
  std::filesystem::remove(InFolder("unlocked.dat"));
  Define("0n 1a 2b 3c");
  Begin();
  Leave();
  Keep("anew in n, after an earlier version");
  Restore("in b without saves");
  ASSERT_TRUE(std::filesystem::remove(InFolder("p.dat")));
  Keep("in b, but the machine has stopped before the second file");

  // From "in b", the list "0a 1c" has lost b: its successor c is next, with what a has left. "0b
  // 1c" keeps b, but nothing comes before it, so no level is unlocked. "0a" has nothing after the
  // lost mission, and the campaign is over.
  const struct {
    const char *stood, *after, *way_on, *unlocked;
  } rows[] = {
      {"in a", "0a 1b 2c", "a saved", ""},
      {"in a", "1b 2c", "b", ""},
      {"in a", "0n 1b 2c", "n", ""},
      {"in a", "0n 1a 2b 3c", "a saved", "n"},
      {"in a", "0b 1a 2c", "a saved", "b"},
      {"in b", "0a 1b 2c", "b saved", "a"},
      {"in b", "1b 2c", "b saved", ""},
      {"in b", "0b 1c", "b saved", ""},
      {"in b", "0a 1c", "c taken", "a"},
      {"in b", "0a 1n 2c", "n taken", "a"},
      {"in b", "0n 1a 2b 3c", "b saved", "na"},
      {"in b", "0a 1n 2b 3c", "b saved", "an"},
      {"in b", "0a", "over", "a"},
      {"in b without saves", "0a 1b 2c", "b taken", "a"},
      {"in b without saves", "0a 2b 5c", "b taken", "a"},
      {"in b without saves", "0b 1c", "b", ""},
      {"in b without saves", "0a 2c", "c taken", "a"},
      {"in b without saves", "0n 1a 2b 3c", "b taken", "na"},
      {"anew in a", "0n 1a 2b 3c", "a", "na"},
      {"in b, by an earlier version", "0a 1b 2c", "b saved", "a"},
      {"in b, by an earlier version", "0b 1c", "b saved", "b"},
      {"in b, by an earlier version", "0n 1a 2b 3c", "b saved", "na"},
      {"anew in a, after an earlier version", "0n 1a 2b 3c", "a", "na"},
      {"anew in n, after an earlier version", "0n 1a 2b 3c", "n", "na"},
      {"in b, but the machine has stopped before the second file", "0a 1b 2c", "b taken", "a"},
      {"in the second a", "0a 1a 2c", "a taken", "a"},
      {"in the second a", "0a 1n 2a 3c", "a taken", "an"},
      {"won", "0a 1b 2c", "over", "abc"},
      {"won", "0a 1b", "over", "ab"},
      {"won", "0n 1a 2b 3c", "over", "nabc"},
      {"won", "0a 1b 2c 3n", "n taken", "abcn"},
  };
  for (const auto& row : rows) {
    SCOPED_TRACE(FMT_Text("%s, then %s", row.stood, row.after));
    Restore(row.stood);
    Define(row.after);
    // Checked before Continue, which plays and may write to the profile.
    EXPECT_EQ(Unlocked(), row.unlocked);
    EXPECT_EQ(Continue(), row.way_on);
    // Going on and leaving again must not move the player's place, so the second time leads to the
    // same.
    EXPECT_EQ(Continue(), row.way_on) << "once more";
  }
}

TEST_F(CampaignUpdates, AnotherCampaignOfThatNameGetsNothingThatScriptsTakeAlong) {
  Begin();
  Win();
  ASSERT_TRUE(Plays());
  Leave();
  // Has the name "one" like the first and so the same saves folder, but other missions. The 5 left
  // there must not reach it.
  Define("0c 1n", 2);
  ASSERT_TRUE(GM_manager.StartCampaign("ini\\sp\\campaign2.txt", 1, false) && Plays());
  EXPECT_EQ(GAM_script_globals[TAKEN], 0u);
}

TEST_F(CampaignUpdates, LoadGameShowsTheCampaignThatHasSomeWhenTheLastOneHasNone) {
  Begin();
  Save();
  Leave();
  Define("0a 1b", 2, "two");
  c_GM_Campaign other;
  // The year 2999 makes this campaign the one played last. It has progress but no save, so the
  // list has to show the single save of the first one.
  ASSERT_TRUE(other.Load("ini\\sp\\campaign2.txt") && other.WriteRun({GM_REALISTIC, {.year = 2999}}) &&
              other.WriteProgress(1, GM_REALISTIC));
  GM_menus.OpenMain(GMENU_MAIN_FRONT);
  Frames(2);
  GMENU_GetMasterMenu()->Click("sp_load");
  Frames(2);
  const auto* const list = dynamic_cast<c_GUI_ListBox*>(GMENU_GetMasterMenu()->Find("sp_saves"));
  EXPECT_EQ(list ? list->GetCount() : 0, 1u);
}

TEST_F(CampaignUpdates, ALoadedGameOfAnEarlierWayIsGoneOnWithOnceSomethingWasReachedThere) {
  constexpr const char* EARLIER = "profiles\\hidden\\saves\\one\\qs0.k3g";
  const auto load = [&] {
    ASSERT_TRUE(GAM_SAV_Load(EARLIER) && Plays());
    // Clears the mark that came with the save, so a later 1 can come only from what Continue
    // loads.
    GAM_script_globals[SAVED] = 0;
  };
  Begin();
  Save();
  // A second run, begun after the save and won nowhere. Loading the earlier save and leaving
  // therefore makes that one the way on.
  Begin();
  load();
  Leave();
  EXPECT_EQ(Continue(), "a saved") << "the way that was begun since has come nowhere";

  Begin();
  Win();
  ASSERT_TRUE(Plays());
  Win();
  ASSERT_TRUE(Plays());
  // Here the newer run has reached c. Loading the old save without winning or saving there doesn't
  // give that up.
  load();
  Leave();
  EXPECT_EQ(Continue(), "c taken") << "he has only looked";
  load();
  // A win in the loaded game makes the earlier way the present one, which now stands in b.
  Win();
  ASSERT_TRUE(Plays());
  Leave();
  EXPECT_EQ(Continue(), "b taken");
  Begin();
  Win();
  ASSERT_TRUE(Plays());
  load();
  // Saving in the loaded game is enough too: the newer run, which stood in b, is left for a.
  Save();
  Leave();
  EXPECT_EQ(Continue(), "a saved");
}

}  // namespace
