// The game manager in single player: campaigns, mission ends, quick saves.
#include "engine/core/texts.h"
#include "engine/render/scene_draw.h"
#include "engine/sound/active_sounds.h"
#include "engine/sound/music.h"
#include "game/characters/damage/hit.h"
#include "game/characters/hud/notices.h"
#include "game/characters/player.h"
#include "game/core/frame_time.h"
#include "game/core/module.h"
#include "game/core/movie.h"
#include "game/core/play_rules.h"
#include "game/core/script/globals.h"
#include "game/frame/frame.h"
#include "game/frame/level_start.h"
#include "game/frame/manager.h"
#include "game/frame/menu_slots.h"
#include "game/frame/quick_save.h"
#include "game/frame/save_and_load.h"
#include "game/gui/texts.h"
#include "game/level/save_format.h"
#include "game/level/script_camera.h"
#include "game/menus/single/campaigns.h"
#include "game/net/core/network_game.h"
#include "game/players/objects.h"
#include "game/script/functions/ai.h"
#include "game/script/functions/players.h"
#include "game/script/functions/sounds.h"
#include "game/weapons/weapon.h"
#include "tests/game/frame/game_files.h"

// Plays small campaigns written by the tests, and follows them through mission ends, restarts,
// quick saves and changed definitions. Begin starts the game and the first mission, End hands the
// manager a result as a script would, and AwaitLevel lets the following level load before anything
// is checked. Keys go through Press, so saving and loading take the way a player's key press
// takes. What is expected is read from the manager, from script variables, from messages on the
// screen and from the files in the profile's folder.
class Campaign : public c_GameWithFiles {
 protected:
  // The definition is written before the game starts, and the difficulty is set before the
  // campaign, which writes it into its progress. An ASSERT that fails in here ends just this
  // helper, not the test that called it.
  void Begin(u32 difficulty) {
    // Both missions use the same level, but have the numbers 0 and 5. So the second one has
    // position 1 and number 5, and a mix-up of the two shows.
    Put("two.txt",
        FMT_Text("[Campaign]\nname = two\n0 = 1, 2, %s, 1, p\n5 = 1, 2, %s, 1, p\n", TEST_LEVEL, TEST_LEVEL));
    ASSERT_TRUE(Start());
    GM_menus.CloseMain();
    GM_rules.difficulty = difficulty;
    ASSERT_TRUE(GM_manager.StartCampaign("two.txt", 0, 0));
    AwaitLevel();
    Frames(5);
  }
  void AwaitLevel() {
    // Gives a change of level time to begin. Without these frames the level that is being left
    // could still pass for the one awaited.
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
    // Binds the control to the key first, so a test doesn't depend on the keys of the profile.
    GAM_controls.ctl[control] = {INP_DEV_KEYBOARD, 0, static_cast<u8>(INP_ScanFromName(key)), 0};
    TST_Press(INP_ScanFromName(key));
  }
  void QuickSave() {
    Press(CTL_QUICK_SAVE, "F5");
    // The save isn't written in the frame of the key press, so its file is there only after a
    // short wait.
    Seconds(0.4f);
  }

  c_GM_player* AddSoldier(u32 side) {
    const s_SC_P_RespawnPos start{{5, 5, 0}};
    s_SC_P_Create who{};
    who.kind = static_cast<u32>(e_GM_pl_control::local_ai);
    who.side = side;
    who.member = GNT_MEMBER_ANY;
    who.definition = "default_AIUS";
    who.start = &start;
    SC_P_Create(&who);
    Frames(5);
    // Takes the front of the client's list for the new man. If that one has another side or is the
    // player himself, the answer is null, which callers have to check.
    const c_GNT_player* const made = GNT_main.client->players.front();
    return made->info.side == side && made->character != GM_LocalCharacter() ? made->character : nullptr;
  }

  // Relative to the write folder, as Put, Get and Has want it. The last folder is the campaign's
  // name from its definition.
  const std::string saves = "profiles/hidden/saves/two/";
};

TEST_F(Campaign, GoesFromLevelToLevelAndRemembersHowFar) {
  Begin(2);
  EXPECT_FALSE(Has(saves + "p.dat"));
  GAM_script_globals[900] = 7;
  const auto pace = [] {
    s_SC_AI_props props;
    SC_AI_GetProps(&props);
    return props.battleRate;
  };
  // Kept from before the change, to compare with when a new campaign has begun.
  const float usual_pace = pace();
  const s_SC_AI_props slow{5, 5};
  SC_AI_SetProps(&slow);
  GM_rules.quick_saves_enabled = 0;
  // The first end counts: the failure that follows at once doesn't keep the campaign from going on
  // to position 1.
  End(GM_END_AT_ONCE);
  End(GM_END_FAILED);  // too late
  EXPECT_TRUE(Has(saves + "p.dat")) << "won also for who quits now";
  AwaitLevel();
  EXPECT_EQ(GM_manager.position, 1u);
  EXPECT_EQ(GAM_script_globals[900], 7u);
  EXPECT_FLOAT_EQ(pace(), 5);
  EXPECT_TRUE(GM_rules.quick_saves_enabled) << "only the last level's script forbade them";
  // Two numbers of four bytes, lowest byte first: 5 for the mission reached and 2 for the
  // difficulty from Begin. The length is given because the text would otherwise end at its first
  // zero.
  EXPECT_EQ(Get(saves + "p.dat"), std::string("\5\0\0\0\2\0\0\0", 8));

  const auto is_over = [this] {
    // Runs again and again until the manager is idle. A repeated end must do no harm, and films
    // are stopped so that the test needn't sit through them.
    if (GM_manager.mode == GM_MODE_SINGLE) End(GM_END_SHORT);  // as a script that says it in every tick
    GM_movie.Stop();
    return GM_manager.mode == GM_MODE_IDLE;
  };
  EXPECT_TRUE(Until(is_over));
  EXPECT_FALSE(GAM_IsGameMode());
  EXPECT_EQ(Get(saves + "pm.dat")[0], 99);
  Frames(2);
  std::vector<s_PLT_Sound> music;
  MUS_AddPlaying(&music);
  ASSERT_EQ(music.size(), 1u);
  EXPECT_EQ(music[0].name, "snd2\\music\\menu.wav");

  // Beginning at position 0 is a new run: script variables and the pace of the fights go back, and
  // the progress file is gone until a mission is won.
  ASSERT_TRUE(GM_manager.StartCampaign("two.txt", 0, 0));
  AwaitLevel();
  EXPECT_EQ(GAM_script_globals[900], 0u) << "a new campaign knows nothing of the last one";
  EXPECT_FALSE(Has(saves + "p.dat")) << "and goes on from its own missions";
  EXPECT_EQ(pace(), usual_pace);
}

// Each go_on leaves the game and enters the campaign at a position. The first one comes right
// after the win, before the second mission has loaded, so the 7 can come only from what was stored
// at the mission's end.
TEST_F(Campaign, WhatScriptsTakeAlongIsThereForWhoQuitsBeforeHeSaves) {
  constexpr u32 TAKEN = 900;
  Begin(GM_REALISTIC);
  GAM_script_globals[TAKEN] = 7;
  End(GM_END_AT_ONCE);
  const auto go_on = [&](u32 position) {
    GNT_main.SetNetError(GNT_ERR_LEFT, 0);
    Frames(3);
    GM_menus.CloseMain();
    EXPECT_TRUE(GM_manager.StartCampaign("two.txt", position, false));
    AwaitLevel();
    return GAM_script_globals[TAKEN];
  };
  EXPECT_EQ(go_on(1), 7u) << "at once";
  GAM_script_globals[TAKEN] = 99;
  // The 99 was set during a mission that wasn't won, so the value from its beginning comes back.
  EXPECT_EQ(go_on(1), 7u) << "as the mission began";
  EXPECT_EQ(go_on(0), 0u);
  // Going on at position 0 began a new run and dropped the stored 7, so there is nothing left for
  // position 1.
  EXPECT_EQ(go_on(1), 0u) << "he hasn't come so far in this run";
}

TEST_F(Campaign, SavesAndProgressFindTheirMissionAfterAnUpdate) {
  constexpr const char* OTHER = "levels\\range\\range.sco";
  // Writes the definition anew while the game runs, as pairs of mission number and level.
  const auto update = [this](const std::vector<std::pair<u32, const char*>>& levels) {
    std::string text = "[Campaign]\nname = two\n";
    for (const auto& [number, level] : levels) text += FMT_Text("%d = 1, 2, %s, 1, p\n", number, level);
    Put("two.txt", text);
  };
  Begin(GM_EASY);
  QuickSave();
  const auto load = [] { ASSERT_TRUE(GAM_SAV_Load("profiles\\hidden\\saves\\two\\qs0.k3g")); };
  // The save was made in mission 0, which is another level now. It is found by its level instead,
  // at number 3, which is position 1.
  update({{0, OTHER}, {3, TEST_LEVEL}, {5, OTHER}});
  load();
  EXPECT_EQ(GM_manager.position, 1u);
  update({{0, OTHER}, {5, OTHER}});
  load();
  EXPECT_EQ(GM_run.kind, GM_RUN_MISSION) << "it leads to none of the others";

  update({{0, OTHER}, {3, TEST_LEVEL}});
  load();
  c_GM_Campaign campaign;
  u32 next = 0;
  // Reads the definition and the progress afresh, as the menus would after an update. Answers the
  // level to go on with, or "won".
  const auto reached = [&] {
    EXPECT_TRUE(campaign.Load("two.txt") && campaign.FindLevel(campaign.ReadProgress(GM_PROGRESS_PRESENT), &next));
    return campaign.IsWon() ? "won" : campaign.levels[next].file;
  };
  GM_manager.ContinueHere();
  update({{0, OTHER}, {3, OTHER}, {4, TEST_LEVEL}});
  EXPECT_EQ(reached(), TEST_LEVEL) << "numbered anew";
  update({{0, OTHER}, {3, TEST_LEVEL}});
  // Number 3 was the last mission, so this wins the campaign. That holds when the mission becomes
  // number 4, but ends when a number 8 is added behind it: then position 2 is next.
  End(GM_END_AT_ONCE);
  EXPECT_EQ(reached(), "won");
  update({{0, OTHER}, {3, OTHER}, {4, TEST_LEVEL}});
  EXPECT_EQ(reached(), "won");
  update({{0, OTHER}, {3, TEST_LEVEL}, {8, OTHER}});
  EXPECT_EQ(reached(), OTHER);
  EXPECT_EQ(next, 2u);

  std::filesystem::remove(written + "/" + saves + "variables.dat");  // as an earlier version leaves it
  update({{4, OTHER}, {6, TEST_LEVEL}});
  EXPECT_TRUE(campaign.Init("two.txt"));
  // The quick save from the beginning of this test lies in TEST_LEVEL, which has the number 6 by
  // now.
  EXPECT_EQ(campaign.ReadProgress(GM_PROGRESS_PRESENT), 6u) << "where the newest save is";

  const auto begin_anew = [this] {
    ASSERT_TRUE(GM_manager.StartCampaign("two.txt", 0, false));
    AwaitLevel();
  };
  update({{1, TEST_LEVEL}});
  begin_anew();
  update({{1, OTHER}, {2, TEST_LEVEL}});
  EXPECT_EQ(reached(), TEST_LEVEL);
  // Position 0 is OTHER by now. The old saves in TEST_LEVEL must not draw the progress back there.
  begin_anew();
  EXPECT_EQ(reached(), OTHER) << "the way before is over";
}

TEST_F(Campaign, AMissionThatBeginsWithAFilmMayBringItsPlayerAfterThat) {
  Begin(GM_NORMAL);
  ASSERT_TRUE(GAM_HasLocalPlayer()) << "else the game brings one";
  GNT_main.client->RemovePlayer(GNT_players->GetLocalNetPlayer(), 0);
  // Longer than the 2.5 seconds after which a player has come below, so a missing player alone
  // doesn't make the game bring one.
  Seconds(3);
  EXPECT_FALSE(GAM_HasLocalPlayer()) << "a script has taken him away";

  const std::pair<const char*, std::function<void()>> openings[] = {
      {"film",
       [] {
         // Starts the film again should it end early, so the opening lasts through the hundred
         // frames.
         if (!GM_movie.IsPlaying()) GM_movie.Play("fmv\\jt2_credits_rest.bik");
       }},
      {"script's camera", [] {
         // A script sets it in its ticks.
         if (GAM_time.frames_of_level < GAM_FRAME_SOUND_STARTS) return;
         c_Matrix anywhere;
         anywhere.SetIdentity();
         GAM_script_camera.SetFromMatrix(anywhere, 1);
       }}};
  for (const auto& [name, show] : openings) {
    SCOPED_TRACE(name);
    ASSERT_TRUE(GM_manager.StartCampaign("two.txt", 0, 0));
    // The new start has to take hold first, else the loop below would look at the frame count of
    // the level before.
    Frames(3);
    while (GAM_time.countdown || GAM_time.frames_of_level + 1 < GAM_FRAME_SOUND_STARTS) Frames(1);
    for (int frame = 0; frame < 100; frame++) {  // from when LEVEL_SHOWN comes
      show();
      Frames(1);
    }
    GM_movie.Stop();
    // The player comes between 1.5 and 2.5 seconds after the opening: the two checks enclose that
    // moment. The camera of the second opening isn't stopped, it is merely set no more.
    Seconds(1.5f);
    EXPECT_FALSE(GAM_HasLocalPlayer());
    Seconds(1);
    EXPECT_TRUE(GAM_HasLocalPlayer());
  }
}

TEST_F(Campaign, TheWeaponsThatWereChosenForAMissionComeBackWithItsRestart) {
  constexpr u32 MACHINE_GUN = 37;
  const auto appears_with = [this](u32 weapon) {
    // The level has to be there anew before the weapon is looked at, else the soldier from before
    // the restart, who holds the same one, would do.
    AwaitLevel();
    return Until([=] {
      const c_GM_player* const he = GM_LocalCharacter();
      return he && he->GetCurWeapon() && he->GetCurWeapon()->type->id == weapon;
    });
  };
  Begin(0);
  // The other starts in these tests pass false or 0 as the last argument. The choice follows
  // before any frame has run, thus before the level brings the player.
  ASSERT_TRUE(GM_manager.StartCampaign("two.txt", 0, true));
  GM_manager.weapon_choice = {0, MACHINE_GUN};
  EXPECT_TRUE(appears_with(MACHINE_GUN));
  GM_manager.RestartMission();
  EXPECT_TRUE(appears_with(MACHINE_GUN));
  QuickSave();
  Press(CTL_QUICK_LOAD, "F9");
  AwaitLevel();
  // This restart follows a loaded save, so the choice has to come back with the save for the
  // weapon to appear.
  GM_manager.RestartMission();
  EXPECT_TRUE(appears_with(MACHINE_GUN)) << "after loading a save";
}

TEST_F(Campaign, OnlyAStoryEndsWithItsFilms) {
  ASSERT_TRUE(Start());
  for (const int training : {0, 1}) {
    SCOPED_TRACE(training);
    Put("one.txt", FMT_Text("[Campaign]\nname = one\ntraining = %d\n0 = 1, 2, %s, 1, p\n", training, TEST_LEVEL));
    GM_menus.CloseMain();
    ASSERT_TRUE(GM_manager.StartCampaign("one.txt", 0, 0));
    AwaitLevel();
    End(GM_END_AT_ONCE);
    bool showed_film = false;
    const auto is_over = [&] {
      // Looked at before the film is stopped, else it would go unnoticed.
      showed_film |= GM_movie.IsPlaying();
      GM_movie.Stop();
      return GM_manager.mode == GM_MODE_IDLE;
    };
    ASSERT_TRUE(Until(is_over));
    EXPECT_EQ(showed_film, !training);
  }
}

TEST_F(Campaign, ATrainingThatIsOverLeavesTheWayToTheStory) {
  ASSERT_TRUE(Start());
  Put("ini/sp/campaign1.txt",
      FMT_Text("[Campaign]\nname = one\n0 = 1, 2, %s, 1, p\n5 = 1, 2, %s, 1, p\n", TEST_LEVEL, TEST_LEVEL));
  s_GMENU_Campaigns campaigns;
  campaigns.Load();
  const c_GM_Campaign &story = campaigns.all[0], &training = *campaigns.FindTraining();
  training.WriteProgress(c_GM_Campaign::ALL_LEVELS, 1);
  training.WriteRun({1, {.year = 2021}});
  EXPECT_EQ(campaigns.FindLastPlayed(), &training);
  story.WriteProgress(5, 1);
  // The story was played a year before the training, 2020 against 2021. It still comes first,
  // since the training is through and the story has its mission 5 open.
  story.WriteRun({1, {.year = 2020}});
  EXPECT_EQ(campaigns.FindLastPlayed(), &story);
}

TEST_F(Campaign, KeepsTheSavedGamesOfTheWayBefore) {
  Begin(1);
  QuickSave();
  const std::string earlier = Get(saves + "qs0.k3g");
  ASSERT_TRUE(GM_manager.StartCampaign("two.txt", 0, 0));
  AwaitLevel();
  Frames(5);
  // The new run leaves qs0 alone and fills qs1 to qs3 with the first three saves. The fourth has
  // to replace one of its own, so that none beyond them appears.
  for (int i = 0; i < 4; i++) QuickSave();
  EXPECT_EQ(Get(saves + "qs0.k3g"), earlier) << "what was saved on the way before stays";
  EXPECT_FALSE(Has(saves + "qs4.k3g")) << "three take turns";
  c_GM_Campaign campaign;
  ASSERT_TRUE(campaign.Init("two.txt"));
  EXPECT_EQ(campaign.GetNewestOfRun(), campaign.GetSave(0));
}

TEST_F(Campaign, ALevelOutsideOfItIsCalledLikeItsFile) {
  ASSERT_TRUE(Start());
  // Folder and ending fall away, and the byte E9 of the path becomes the letter U+00E9 of the
  // title.
  EXPECT_EQ(GAM_GetLevelTitle("levels\\caf\xe9\\caf\xe9 2.sco"), u"caf\u00e9 2");
}

TEST_F(Campaign, ALostMissionBeginsAnewWithTheVariablesOfItsFirstStart) {
  Begin(1);
  GAM_script_globals[900] = 7;
  End(GM_END_FAILED);
  Seconds(4);
  // Nothing was saved in this run, and this control asks for the restart. The 7 set during the
  // lost mission is gone with it.
  Press(CTL_USE, "E");
  AwaitLevel();
  EXPECT_EQ(GAM_script_globals[900], 0u);
}

TEST_F(Campaign, OnlyWrittenQuickSavesCount) {
  Begin(2);
  // Put makes a folder with the name of the save, so the file can't be written there. The failed
  // save must not use up one of the three.
  Put(saves + "qs0.k3g/in the way", "");
  QuickSave();
  EXPECT_EQ(GM_manager.quick_saves_left, 3);
  EXPECT_EQ(GM_notices.lists[HUD_LIST_MESSAGES].lines.back().text, WTXT_Get(TXT_NOT_SAVED));
  std::filesystem::remove_all(written + "/" + saves + "qs0.k3g");
  Seconds(2);
  // One more than are left: the fourth is refused and the count stays at 0. The files qs0 to qs2
  // are there.
  for (int i = 0; i < 4; i++) QuickSave();
  EXPECT_EQ(GM_manager.quick_saves_left, 0);
  EXPECT_TRUE(Has(saves + "qs2.k3g"));

  GM_manager.quick_saves_left = 1;
  GM_rules.quick_saves_enabled = 0;
  QuickSave();
  EXPECT_EQ(GM_manager.quick_saves_left, 1);
  EXPECT_EQ(GM_notices.lists[HUD_LIST_MESSAGES].lines.back().text, u"The game can't be saved now");
}

TEST_F(Campaign, TellsThatItsProgressCantBeWritten) {
  Begin(0);
  // A folder stands where the progress file should go. The message has to outlast the change of
  // level, as it is looked for in the next mission.
  Put(saves + "p.dat/in the way", "");
  End(GM_END_AT_ONCE);
  AwaitLevel();
  const auto& lines = GM_notices.lists[HUD_LIST_MESSAGES].lines;
  ASSERT_FALSE(lines.empty());
  EXPECT_EQ(lines.back().text, WTXT_Get(TXT_NOT_SAVED));
}

TEST_F(Campaign, WhatIsDueIsSavedBeforeTheGameStandsStillOrEnds) {
  Begin(0);
  // Without the wait of QuickSave: the save is still due when Escape opens the menu, and it has to
  // be on the disk before the game stands still.
  Press(CTL_QUICK_SAVE, "F5");
  EXPECT_FALSE(Has(saves + "qs0.k3g"));
  TST_Press(INP_ScanFromName("Escape"));
  EXPECT_TRUE(Has(saves + "qs0.k3g"));
  GM_menus.CloseMain();
  Frames(2);
  // The same for leaving: the save asked for here must be there once the game has ended.
  GM_manager.RequestMissionSave({3, 0, 0});
  Frames(2);
  GNT_main.SetNetError(GNT_ERR_LEFT, 0);
  Frames(2);
  EXPECT_TRUE(Has(saves + "3.k3g"));
}

TEST_F(Campaign, TheNewestQuickSaveIsLoadedAndTheOldestGivesWay) {
  Begin(1);
  constexpr u32 MARK = 900, FIRST_YEAR = 2002;
  const std::string slots[] = {saves + "qs0.k3g", saves + "qs1.k3g", saves + "qs2.k3g"};
  const auto save = [&](u32 mark) {
    GAM_script_globals[MARK] = mark;
    QuickSave();
  };
  for (u32 slot = 0; slot < 3; slot++) {
    save(slot);
    ASSERT_GT(Get(slots[slot]).size(), sizeof(s_GAM_SAV_Header));
    // The slots get the years 2004, 2002 and 2003. So slot 0 is the newest and slot 1 the oldest,
    // and neither follows from the order in which they were written.
    SetYear(slots[slot], FIRST_YEAR + (slot + 2) % 3);  // the second is the oldest
  }
  const std::string before[] = {Get(slots[0]), Get(slots[1]), Get(slots[2])};
  const auto load = [&] {
    // A mark that no save holds, so a load that does nothing can't pass for one that worked.
    GAM_script_globals[MARK] = 99;
    Press(CTL_QUICK_LOAD, "F9");
    AwaitLevel();
    return GAM_script_globals[MARK];
  };
  EXPECT_EQ(load(), 0u) << "the newest quick save is the one that is loaded";
  std::string other = before[0];
  // Makes the newest save one of another level. Of the two left, slot 2 from 2003 is newer than
  // slot 1 from 2002, so the mark is 2.
  other[offsetof(s_GAM_SAV_Header, level)] = 'x';
  Put(slots[0], other);
  EXPECT_EQ(load(), 2u) << "of this level, not of another";
  Put(slots[0], before[0]);
  save(7);
  // Both sides are compared as truths: slots 0 and 2 must equal their old bytes, slot 1 must
  // differ.
  for (u32 slot = 0; slot < 3; slot++)
    EXPECT_EQ(Get(slots[slot]) == before[slot], slot != 1) << "the oldest quick save gives way, not number " << slot;
  EXPECT_EQ(load(), 7u) << "the newest quick save is the one that is loaded";
}

TEST_F(Campaign, WhatSoundsEndsWithAQuickSaveThatIsLoadedAndNotWithADamagedOne) {
  constexpr u32 RIVER = 8001;
  Begin(1);
  QuickSave();
  const std::string good = Get(saves + "qs0.k3g");
  SC_SND_Ambient_Play(RIVER);
  const u32 music = COM_MusicMng_Play("ini\\sp\\failedmusic.ini", nullptr);
  const auto plays = [] {
    return std::ranges::any_of(PLT_SND_Playing(), [](const s_PLT_Sound& sound) {
      return sound.sound == RIVER && sound.state == PLT_SOUND_PLAYING;
    });
  };
  // The damaged save comes first because a good one ends the sounds for good. It lacks its last
  // byte: true counts as 1 in the subtraction.
  for (const bool damaged : {true, false}) {
    Put(saves + "qs0.k3g", good.substr(0, good.size() - damaged));
    Press(CTL_QUICK_LOAD, "F9");
    AwaitLevel();
    EXPECT_EQ(plays(), damaged);
    EXPECT_EQ(COM_MusicMng_IsPlaying(music), damaged);
  }
}

TEST_F(Campaign, IsLostWhenThePlayerShootsHisOwnMen) {
  Begin(1);
  const struct {
    const char* what;
    u32 side;
    std::vector<float> wounds;  // each of another man, in shares of his health
    u32 end;
  } cases[] = {{"one is wounded", 0, {0.6f}, GM_END_NONE},
               {"several are wounded", 0, {0.6f, 0.6f}, GM_END_FAILED},
               {"one is killed", 0, {2}, GM_END_FAILED},
               {"enemies are killed", 1, {2, 2}, GM_END_NONE}};
  for (const auto& c : cases) {
    // The cases share one mission, so the end, its text and the sum of wounds are set back before
    // each.
    GM_manager.end_type = GM_END_NONE;
    GM_manager.friendly_fire = 0;
    GM_manager.end = {};
    for (const float wound : c.wounds) {
      c_GM_player* const man = AddSoldier(c.side);
      ASSERT_TRUE(man);
      s_GM_pl_hit hit;
      hit.attacker = GM_LocalCharacter();
      hit.part = PL_PART_LEG;
      // One man at 0.6 of his health is forgiven, two at 0.6 each lose the mission, and 2 is twice
      // what a man has and kills him.
      hit.damage = wound * man->health.Full();
      man->ApplyDamage(&hit, PL_DAMAGE_WEAPON);
    }
    // This end carries no text. That the text isn't empty below shows that the first end, with its
    // reason, has stayed.
    if (c.end != GM_END_NONE) End(GM_END_FAILED);  // a script's, as he falls then himself
    EXPECT_EQ(GM_manager.end_type, c.end) << c.what;
    EXPECT_EQ(GAM_WhyNoQuickSave() == 0, c.end == GM_END_NONE) << "a lost mission takes no good save's place";
    EXPECT_EQ(GM_manager.end.text.empty(), c.end == GM_END_NONE) << "the player is told why";
  }
}

TEST_F(Campaign, ALostMissionOffersTheLastSaveOrARestart) {
  Begin(1);
  QuickSave();
  for (const e_GAM_CTL control : {CTL_FIRE, CTL_USE}) {
    // A value the new attempt has to forget: both the loaded save and the restart must set it back
    // to 0.
    GM_manager.friendly_fire = 0.9f;
    End(GM_END_FAILED);
    Seconds(3.5f);
    EXPECT_EQ(GM_manager.quick_load_offer, 1);
    const c_GM_player* const me = GM_LocalCharacter();
    EXPECT_TRUE(!me || REN_Get_REN_camera()->pos.Dist(me->pos) < 10) << "the camera stays with the player";
    Press(control, control == CTL_FIRE ? "K" : "L");
    AwaitLevel();
    EXPECT_EQ(GM_manager.end_type, GM_END_NONE);
    EXPECT_EQ(GM_manager.friendly_fire, 0);
    // The run has ten quick saves. Firing loads the one made above, which leaves 9, and the other
    // control restarts the mission with all 10.
    EXPECT_EQ(GM_manager.quick_saves_left, control == CTL_FIRE ? 9 : 10);
  }
  GM_rules.difficulty = GM_REALISTIC;
  End(GM_END_FAILED);
  Seconds(3.5f);
  EXPECT_EQ(GM_manager.quick_load_offer, 0) << "that is the save of an easier game";
}

TEST_F(Campaign, BrokenDefinitionsStartNothing) {
  const std::string level = "\n0 = 1, 2, levels\\gone.sco, 1, p\n";
  // The first lacks its closing bracket, the second has a mission with too few values, and the
  // third has a name that can't serve as a folder of its own.
  const std::string broken[] = {"[Campaign", "[Campaign]\nname = a\n0 = 1, 2\n", "[Campaign]\nname = .." + level};
  for (size_t i = 0; i < std::size(broken); i++) Put(FMT_Text("c%d.txt", i), broken[i]);
  Put("gone.txt", "[Campaign]\nname = a" + level);
  ASSERT_TRUE(Start());
  for (size_t i = 0; i < std::size(broken); i++) {
    const std::string file = FMT_Text("c%d.txt", i);
    EXPECT_FALSE(GM_manager.StartCampaign(file.c_str(), 0, 0));
    // The log is emptied by each call, so this counts the boxes of this one start: a broken
    // definition is told once.
    EXPECT_EQ(Told(file), 1) << broken[i];
  }
  // This definition is in order, but its level doesn't exist. So the start succeeds and the
  // manager falls back to idle within a few frames.
  ASSERT_TRUE(GM_manager.StartCampaign("gone.txt", 0, 0));
  Frames(3);
  EXPECT_EQ(GM_manager.mode, GM_MODE_IDLE);
}
