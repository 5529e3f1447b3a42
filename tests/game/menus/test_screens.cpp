/*
 * Plays through the menus with keys, typed text and the mouse, then compares what the screen shows
 * with what the game, the settings and the stored files hold. Nearly all tests build on the Menus
 * fixture: they walk to a control by name, work it, and let frames or seconds pass so that the
 * program can react before they look. Where a level has to start, they wait for a condition
 * instead of a fixed time. Some tests call Stop and then SetUp halfway, which starts the program
 * again over the files already written and so shows what was really stored. Others write files or
 * settings directly to set up a state that would take long to reach by play.
 */
#include <set>

#include "engine/desktop/clipboard.h"
#include "engine/files/folders.h"
#include "engine/files/safe_file.h"
#include "engine/render/i3d_driver.h"
#include "engine/sound/controls.h"
#include "engine/sound/heard.h"
#include "engine/sound/music.h"
#include "engine/sound/sounds.h"
#include "game/characters/player.h"
#include "game/characters/speech/speech.h"
#include "game/core/frame_time.h"
#include "game/core/level_folder.h"
#include "game/core/module.h"
#include "game/core/play_rules.h"
#include "game/core/script/sc_records.h"
#include "game/core/settings/known_settings.h"
#include "game/core/settings/profile_store.h"
#include "game/core/settings/profiles.h"
#include "game/frame/manager.h"
#include "game/frame/save_and_load.h"
#include "game/menus/options/stored.h"
#include "game/menus/single/campaigns.h"
#include "game/menus/single/own_copies.h"
#include "game/menus/single/own_levels.h"
#include "game/net/core/client.h"
#include "game/net/core/network_errors.h"
#include "game/net/rules/maps.h"
#include "game/net/rules/server_settings.h"
#include "game/players/player_props.h"
#include "game/players/who_plays.h"
#include "tests/game/menus/menus.h"

namespace {

// Each row gives the controls to use in turn, a control that proves the page is there, and the
// number of Esc presses back to the main menu. The focus must then be on the control the way began
// with: after mp_host and host_maps it is on mp_host.
TEST_F(Menus, EveryScreenIsReachedAndLeftByKeyboard) {
  const struct {
    std::vector<const char*> way;
    const char* shows;
    u32 escapes = 1;
  } screens[] = {
      {{"sp_new"}, "new_page"},
      {{"sp_new", "sp_difficulty"}, "new_page", 2},
      {{"sp_single"}, "single_page"},
      {{"sp_load"}, "load_page"},
      {{"mp_join"}, "ping"},
      {{"mp_join", "join_internet"}, "ping"},
      {{"mp_host"}, "srv.name"},
      {{"mp_host", "host_maps"}, "mode.timelimit"},
      {{"mp_host", "host_mutators", "host_mutator_add"}, "airstriketime.mult"},
      {{"options"}, "opt.gfx.gamma"},
      {{"options", "opt_general"}, "opt.gen.subtitles"},
      {{"options", "opt_audio"}, "audio_music"},
      {{"options", "opt_controls"}, "controls_list"},
      {{"options", "opt_inventory"}, "inventory_list"},
      {{"options", "opt_player"}, "player_name"},
      {{"options", "opt_account"}, "account_page", 2},
      {{"profiles"}, "profiles_page"},
      {{"quit"}, "box"},
  };
  Picture("main");
  for (const auto& screen : screens) {
    SCOPED_TRACE(screen.way.back());
    for (const char* const step : screen.way) Use({step});
    EXPECT_TRUE(Find(screen.shows));
    EXPECT_NE(Focus(), "(none)");
    Picture(screen.way.back());
    Press(GUI_KEY_ESCAPE, screen.escapes);
    ASSERT_TRUE(Find("main"));
    EXPECT_EQ(Focus(), screen.way.front());
  }
}

// A level counts as played once it has a character, no menu covers it, the countdown is over and
// more than 10 frames have passed since GAM_FRAME_SCENE_SHOWN. Keys sent after that reach the
// running game.
bool IsPlaying() {
  return GNT_players->local_character && !GM_menus.IsAnyOpen() && !GAM_time.countdown &&
         GAM_time.frames_of_level > GAM_FRAME_SCENE_SHOWN + 10;
}

// The level is started directly and not from a campaign, so the list has to go by what is being
// played. F5 makes the one save that it must show.
TEST_F(Menus, LoadGameOpensWithTheSavesOfWhatIsPlayed) {
  GM_menus.CloseMain();
  ASSERT_TRUE(GAM_PlayLevel("levels\\range\\range.sco"));
  ASSERT_TRUE(Until(IsPlaying));
  Do("key F5");
  Seconds(1);
  Press(GUI_KEY_ESCAPE);
  Use({"sp_load"});
  EXPECT_EQ(Find<c_GUI_ListBox>("sp_saves")->GetCount(), 1u);
}

TEST_F(Menus, ACampaignStartsPausesAndIsContinuedFromItsSavedGame) {
  EXPECT_FALSE(Find("sp_continue")->IsEnabled());
  Use({"sp_new"});
  // One Right on each of the two boxes picks the training and difficulty 2, which the level's path
  // and the rules confirm once play has begun.
  GoTo("sp_campaign");
  Press(GUI_KEY_RIGHT);
  GoTo("sp_difficulty");
  Press(GUI_KEY_RIGHT);
  Use({"sp_start"});
  ASSERT_TRUE(Until(IsPlaying));
  EXPECT_EQ(GAM_GetLevelPath(), "levels\\training\\training.sco");
  EXPECT_EQ(GM_rules.difficulty, 2u);
  Picture("game");
  Do("key F5");
  Seconds(1);

  Press(GUI_KEY_ESCAPE);
  ASSERT_TRUE(Find("resume")) << "the key that opens the menu must not close it";
  Picture("pause");
  // Asked twice because the answer no must leave the pause menu as it was, ready for the question
  // to come again.
  for (const char* const time : {"first", "second"}) {
    EXPECT_TRUE(GM_menus.AskToQuit()) << "the window is closed for the " << time << " time";
    Use({"box_no"});
    ASSERT_TRUE(Find("resume"));
  }
  Press(GUI_KEY_ESCAPE);
  EXPECT_FALSE(GM_menus.IsAnyOpen()) << "nor the key that closes it open it again";
  Press(GUI_KEY_ESCAPE);
  Use({"leave", "box_yes"});
  ASSERT_TRUE(Until([] { return Find("sp_continue"); }));

  Use({"sp_load"});
  EXPECT_EQ(Find<c_GUI_ListBox>("sp_saves")->GetCount(), 1u);
  Picture("saves");
  Press(GUI_KEY_ESCAPE);
  Use({"sp_continue"});
  ASSERT_TRUE(Until(IsPlaying));
  EXPECT_GT(GAM_ED_GetNumEntities(), 0u) << "the level that was left is loaded anew";

  // The level has just been continued from the save, so this is the saved place. Being back means
  // standing within 0.1 of it while the level is played.
  const c_Vector3 saved_at = GNT_players->local_character->pos;
  const auto is_back = [&] { return IsPlaying() && GNT_players->local_character->pos.Dist(saved_at) < 0.1f; };
  for (const bool by_menu : {true, false}) {
    // Half a second of walking takes the player away from the saved place. Without the check
    // below, a load that did nothing would pass, as he would still be standing there.
    Do("key W 0.5");
    Seconds(0.6f);
    ASSERT_FALSE(is_back());
    if (by_menu) {
      Press(GUI_KEY_ESCAPE);
      Use({"sp_load", "sp_start"});
    } else {
      Do("key F9");
    }
    ASSERT_TRUE(Until(is_back)) << by_menu;
  }

  const auto leave = [&] {
    Press(GUI_KEY_ESCAPE);
    Use({"leave", "box_yes"});
    ASSERT_TRUE(Until([] { return Find("sp_continue"); }));
  };
  leave();
  // Begins a second run at another difficulty while the save of the first is still there.
  // Continuing must start the new run: loading the old save would bring back difficulty 2.
  Use({"sp_training"});
  GoTo("sp_difficulty");
  Press(GUI_KEY_RIGHT, 2);
  Use({"sp_start", "box_yes"});
  ASSERT_TRUE(Until(IsPlaying));
  leave();
  Use({"sp_continue"});
  ASSERT_TRUE(Until(IsPlaying));
  EXPECT_EQ(GM_rules.difficulty, GM_REALISTIC) << "the saved game belongs to an earlier run";

  Press(GUI_KEY_ESCAPE);
  // Deleting the only save must empty the list and disable the start button, as nothing is left to
  // load.
  Use({"sp_load", "sp_delete", "box_yes"});
  EXPECT_EQ(Find<c_GUI_ListBox>("sp_saves")->GetCount(), 0u);
  EXPECT_FALSE(Find("sp_start")->IsEnabled());
}

TEST_F(Menus, TheStoryFollowsTheTraining) {
  s_GMENU_Campaigns campaigns;
  campaigns.Load();
  // Tried with a progress of one level and with the whole training unlocked: in both cases the new
  // game page has to suggest entry 0, whatever was reached in the training.
  for (const u32 progress : {1u, c_GM_Campaign::ALL_LEVELS}) {
    campaigns.FindTraining()->WriteProgress(progress, 1);
    Use({"sp_new"});
    EXPECT_EQ(Find<c_GUI_ComboBox>("sp_campaign")->GetSelected(), 0u) << progress;
    Press(GUI_KEY_ESCAPE);
  }
}

TEST_F(Menus, TrainingLeadsOnToTheDrillWhateverElseWasBegun) {
  s_GMENU_Campaigns campaigns;
  campaigns.Load();
  // The story gets a run of its own, which the training button must not follow. It goes by the
  // training's progress of 1 and so starts the drill.
  campaigns.FindStory()->WriteRun({1, {.year = 2020}});
  campaigns.FindTraining()->WriteProgress(1, 1);
  Use({"sp_training"});
  ASSERT_TRUE(Until(IsPlaying));
  EXPECT_EQ(GAM_GetLevelPath(), "levels\\drill\\drill.sco");
}

// The level and its map file are written after the menus have started, so both pages can show them
// only if they look again when they are opened.
TEST_F(Menus, ALevelThatAnEditorHasSavedMeanwhileCanBePlayedAndHosted) {
  constexpr const char* FILE = "ini\\mp\\maps\\yard.ini";
  const std::string map = "[MpMap]\nsco = levels\\test\\yard.sco\nname = yard\n\n[dm]\nscript = ini\\mp\\modes\\dm\n";
  ASSERT_TRUE(GMENU_SetOwnLevel("levels\\test\\yard.sco", {"The yard", "", ""}));
  ASSERT_TRUE(COM_CreateDirForFile(FILE) && fwriteall_safe(FILE, map.data(), map.size()));
  Use({"sp_single"});
  EXPECT_TRUE(Find("sp_start")->IsEnabled());
  Press(GUI_KEY_ESCAPE);
  Use({"mp_host"});
  EXPECT_TRUE(GM_MP_maps.FindByName("yard"));
}

TEST_F(Menus, ALevelThatHasGoneSinceItWasListedDoesNotStartAndNoOtherOneDoes) {
  std::vector<u8> scene;
  ASSERT_TRUE(FS_ReadAll("levels\\range\\range.sco", &scene));
  // The second level is a valid one that stands ready beside the first. If the start went by a
  // place in a refreshed list, it would run instead of the one that has gone.
  for (const char* const file : {"levels\\gone.sco", "levels\\next.sco"})
    ASSERT_TRUE(fwriteall_safe(file, scene.data(), scene.size()) && GMENU_SetOwnLevel(file, {file, "", ""}));
  Use({"sp_single"});
  ASSERT_TRUE(FS_Delete("levels\\gone.sco"));
  Use({"sp_start"});
  // Waits for either outcome, so that a level which starts by mistake fails the next line at once
  // instead of using up the waiting time.
  ASSERT_TRUE(Until([] { return Find("box_text") || IsPlaying(); }));
  ASSERT_TRUE(Find("box_text"));
  EXPECT_EQ(Find("box_text")->GetText(), std::u16string(u"levels\\gone.sco does not start: there is no such file."));
}

TEST_F(Menus, OnlyUnlockedMissionsCanBePlayedAlone) {
  Use({"sp_single"});
  EXPECT_FALSE(Find("sp_start")->IsEnabled());
  c_GM_Campaign campaign;
  campaign.Load("ini\\sp\\campaign1.txt");
  campaign.UnlockAll();
  // The page works out what is unlocked when it is opened, so it is left and entered again after
  // the unlocking.
  Press(GUI_KEY_ESCAPE);
  Use({"sp_single"});
  GoTo("sp_weapon1");
  Press(GUI_KEY_RIGHT);
  Picture("single");
  GoTo("sp_start");
  // Enter and a single poll stop right after the choice is made, while the screen still holds its
  // data. Further frames would let the game act on it first.
  Master().Press(GUI_KEY_ENTER);
  MainScreen().DoPoll();
  s_GMENU_ResSingle chosen;
  ASSERT_TRUE(MainScreen().GetData(GMENU_SINGLE, &chosen, sizeof chosen));
  EXPECT_EQ(chosen.campaign->name, campaign.name);
  // One Right has set the first weapon to 0, while the second, which was left alone, holds 255.
  EXPECT_EQ(chosen.weapon[0], 0u);
  EXPECT_EQ(chosen.weapon[1], 255u);
  ASSERT_TRUE(Until([] { return GNT_players->local_character != nullptr; }));
  EXPECT_EQ(GM_run.kind, GM_RUN_MISSION);
  EXPECT_FALSE(GM_menus.IsAnyOpen());
}

TEST_F(Menus, ALevelThatWasSavedInTheEditorGivesWayToTheGamesOwnWhenThatChanges) {
  c_GM_Campaign campaign;
  campaign.Load("ini\\sp\\campaign1.txt");
  const char* const scene = campaign.levels[0].file.c_str();
  // Takes the button that answers the question, or null if no question may come. With null the
  // start has to happen at once; with an answer it must wait for the box. The callback writes to a
  // local variable, so the box is answered before this returns.
  const auto starts = [&](const char* answer) {
    bool started = false;
    GMENU_StartAfterOwnCopies(Find<c_GMENU_Page>("main"), campaign.levels, [&] { started = true; });
    EXPECT_EQ(started, !answer);
    Frames(1);
    if (answer) Use({answer});
    return started;
  };
  EXPECT_TRUE(starts(nullptr));
  std::vector<u8> bytes;
  // Writing the scene back with the very same bytes is enough to make it the player's own copy: it
  // is then found as FS_OWN, and the question comes.
  ASSERT_TRUE(FS_ReadAll(scene, &bytes) && fwriteall_safe(scene, bytes.data(), bytes.size()));
  EXPECT_TRUE(starts("box_no"));
  EXPECT_TRUE(starts(nullptr)) << "he has said what he wants";
  EXPECT_EQ(FS_Find(scene), FS_OWN);
  GMENU_SaveDir_WriteInt("own_copies", scene, 1);  // the game's own was another one then
  // Yes lets the shipped scene be found again and keeps the player's version beside it as
  // camp_mine.sco, so his work is not lost.
  EXPECT_TRUE(starts("box_yes"));
  EXPECT_EQ(FS_Find(scene), FS_SHIPPED);
  EXPECT_TRUE(FS_FileExists("levels\\camp\\camp_mine.sco"));

  const char* const script = "levels\\camp\\data\\camp\\scripts\\level.scr";
  ASSERT_TRUE(FS_ReadAll(script, &bytes) && fwriteall_safe(script, bytes.data(), bytes.size()));
  ASSERT_EQ(FS_Find(script), FS_OWN);
  // Here the start goes through the manager and not through the page. The own script has to give
  // way on this path too, with no box to answer.
  GM_manager.StartCampaign("ini\\sp\\campaign1.txt", 0, true);
  ASSERT_TRUE(Until([] { return GNT_players->local_character != nullptr; }));
  EXPECT_EQ(FS_Find(script), FS_SHIPPED);

  // Loading a save enters the mission by another way than starting the campaign, so the script is
  // checked again after the mission was ended and loaded.
  ASSERT_TRUE(GAM_SAV_Save("before.k3g", nullptr));
  s_GM_MissionEnd won;
  won.type = GM_END_AT_ONCE;
  GM_manager.EndMission(won);
  ASSERT_TRUE(Until([] { return !GAM_IsGameMode(); }));
  ASSERT_TRUE(GAM_SAV_Load("before.k3g"));
  EXPECT_EQ(FS_Find(script), FS_SHIPPED);
}

TEST_F(Menus, OptionsHoldAfterOkAloneAndOutliveTheProgram) {
  const auto change = [this] {
    Use({"options", "opt.gfx.shotlight"});
    Use({"opt_player"});
    Write("player_name", "Ann Lee");
    Use({"opt_inventory", "inventory_down", "opt_audio"});
    GoTo("audio_music");
    Press(GUI_KEY_HOME);
  };
  // Puts four settings into one line. After the change it reads 0 'Ann Lee' 1 0: the light is off,
  // the name is new, the inventory has an order of its own and the music is at 0.
  const auto state = [] {
    u32 order[16], count = 16;
    s_GUI_OPT_AUDIO_Settings audio;
    GUI_OPT_AUDIO_GetSettings(&audio);
    return FMT_Text("%d '%s' %d %d", OPT_IsOn("opt.gfx.shotlight"), GAM_PROFILE_ReadPlayer(),
                    GAM_OPT_GetInventorySettings(order, &count), audio.music_volume);
  };
  const std::string before = state();
  change();
  // Esc drops the changes of all the pages visited, not just those of the last one. The comparison
  // is with the state read at the start, so it does not depend on particular defaults.
  Press(GUI_KEY_ESCAPE);
  EXPECT_EQ(state(), before);
  change();
  Use({"opt_ok"});
  EXPECT_EQ(state(), "0 'Ann Lee' 1 0");
  // A new start reads the settings from the files, so values that were held in memory alone would
  // be lost here.
  Stop();
  SetUp();
  EXPECT_EQ(state(), "0 'Ann Lee' 1 0");
}

TEST_F(Menus, AltEnterHoldsWhateverTheOptionsPageSays) {
  Use({"options", "opt.gfx.shotlight"});
  // Full screen is switched from outside while the page holds an unconfirmed change. The box has
  // to follow, or OK would write back the old value along with the new one for the light.
  TST_Command("opt.gfx.fullscreen 1");
  Frames(2);
  EXPECT_EQ(Find<c_GUI_CheckBox>("opt.gfx.fullscreen")->GetState(), c_GUI_CheckBox::ON);
  Use({"opt_ok"});
  EXPECT_TRUE(OPT_IsOn("opt.gfx.fullscreen") && !OPT_IsOn("opt.gfx.shotlight"));
}

TEST_F(Menus, VolumesAreHeardWhileTheyAreSet) {
  const auto music = [] {
    s_SNDS_OptionsParams options = {};
    SNDS_GetOptionsParams(&options);
    return options.music;
  };
  s_GUI_OPT_AUDIO_Settings stored;
  // 50 is the stored volume to return to. Home makes the music silent before OK is pressed, and
  // leaving without OK has to undo that, also when the game itself replaces the menu.
  stored.music_volume = 50;
  GAM_REG_StoreAudioSettings(stored);
  for (const bool closed_by_game : {false, true}) {
    Use({"options", "opt_audio"});
    GoTo("audio_music");
    Press(GUI_KEY_HOME);
    EXPECT_EQ(music(), 0u);
    if (closed_by_game)
      GM_menus.OpenMain(GMENU_MAIN_FRONT);
    else
      Press(GUI_KEY_ESCAPE);
    EXPECT_EQ(music(), 50u) << closed_by_game;
  }
}

TEST_F(Menus, LettersThatNamesLackAreTypedWithoutTheirAccents) {
  Use({"options", "opt_player"});
  Write("player_name", "");
  // The game's 8-bit letters have a place for Ž, so it stays and becomes the byte 8E in the stored
  // name. Ł, ą and ő have none and turn into L, a and o.
  for (const char16_t letter : std::u16string(u"Žofie Łąckaő")) desk::Char(letter);
  Frames(2);
  EXPECT_EQ(std::u16string(Find("player_name")->GetText()), u"Žofie Lackao");
  Use({"opt_ok"});
  EXPECT_EQ(GNT_GetPlayerName(), "\x8Eofie Lackao");
}

// Passwords and profiles that are all question marks would be the same.
TEST_F(Menus, WhatMustDifferTakesNoLettersThatTheGameLacks) {
  const struct {
    std::initializer_list<const char*> page;
    const char* box;
  } boxes[] = {{{"mp_host"}, "srv.adminpassword"},
               {{"options", "opt_account"}, "account_password"},
               {{"profiles"}, "profile_name"}};
  // The text ends in a space and a 1, which the boxes could take. They must still stay empty after
  // pasting: a text with letters that the game lacks is refused whole, not stripped down to the
  // rest.
  CLP_Copy("Олег 1");
  for (const auto& [page, box] : boxes) {
    Use(page);
    GoTo(box);
    for (const char16_t letter : std::u16string(u"секрет")) desk::Char(letter);
    Frames(2);
    Picture(box);
    EXPECT_EQ(std::u16string(Find(box)->GetText()), u"") << box << ", also where a name was suggested";
    desk::PressKeys("Ctrl+V");
    Frames(2);
    EXPECT_EQ(std::u16string(Find(box)->GetText()), u"") << box;
    while (!Find("main")) Press(GUI_KEY_ESCAPE);
  }
}

// Each round turns one slider down to its start and the other two up to their end, then plays a
// shot, a spoken line and music together. A sound's gain must be zero exactly when its type is the
// one turned off.
TEST_F(Menus, EachVolumeHoldsForItsOwnSounds) {
  constexpr u32 SHOT = 4001, LINE = 12020;
  constexpr std::pair<const char*, u32> sliders[] = {
      {"audio_music", PLT_MUSIC}, {"audio_effects", PLT_SOUND}, {"audio_speech", PLT_VOICE_OVER}};
  for (const auto& [off, silent] : sliders) {
    Use({"options", "opt_audio"});
    for (const auto& [slider, type] : sliders) {
      GoTo(slider);
      Press(type == silent ? GUI_KEY_HOME : GUI_KEY_END);
    }
    Use({"opt_ok"});
    // Sounds still running from the menu would be counted among those of this round.
    SNDS_StopAllSounds();
    SNDS_PlaySound(nullptr, SHOT, nullptr, SND_CTRL_GLOBAL, nullptr, 0, nullptr, 0);
    SNDS_PlayVoiceOver(nullptr, LINE, nullptr, SND_CTRL_GLOBAL, 0, 0, nullptr);
    COM_MusicMng_Play("ini\\sp\\failedmusic.ini", nullptr);
    Frames(2);
    std::set<u32> playing;
    for (const s_PLT_Sound& sound : PLT_SND_Playing()) {
      playing.insert(sound.type);
      EXPECT_EQ(sound.gain == 0, sound.type == silent) << off << " is off: " << sound.name << sound.sound;
    }
    // The loop above would pass with nothing playing at all. Three different types show that each
    // slider had a sound to act on.
    EXPECT_EQ(playing.size(), 3u);
  }
}

TEST_F(Menus, MouseAndSubtitlesFollowTheOptionsOfARunningGame) {
  Stop();
  ASSERT_TRUE(StartLevel());
  c_GM_player& me = *GNT_players->local_character;
  // Starts from a view of zero, moves the mouse by the same 20 and 20 each time, and returns the
  // turn as x and the tilt as y. Results from before and after the options can thus be compared
  // directly.
  const auto look = [&] {
    me.view.yaw = me.view.pitch = 0;
    Frames(2);
    TST_Look(20, 20);
    Frames(3);
    return c_Vector3(me.view.yaw, me.view.pitch, 0);
  };
  const auto shows_speech = [&] {
    s_SC_SpeechAdd line;
    line.player = me.gnt_player;
    line.text = u"Any news?!";
    GM_Speech.AddItem(&line);
    Seconds(0.5f);
    return Screen().HasText("Any news?!") != 0;
  };
  const c_Vector3 before = look();
  ASSERT_GT(before.x, 0);
  EXPECT_TRUE(shows_speech());
  Press(GUI_KEY_ESCAPE);
  Use({"options", "opt_general", "opt.gen.subtitles", "opt_controls", "controls_invert"});
  std::vector<s_SND_Heard> heard;
  PLT_SND_Hear(&heard);
  // Sounds that are held while the game is paused are dropped, which leaves those that can really
  // be heard.
  std::erase_if(heard, [](const s_SND_Heard& sound) { return !sound.is_running; });
  EXPECT_FALSE(heard.empty()) << "the game stands still, the menu's buttons click";
  for (const s_SND_Heard& sound : heard) EXPECT_EQ(*sound.file, "snd2\\menu_press.wav");
  GoTo("controls_mouse_speed");
  Press(GUI_KEY_END);
  Use({"opt_ok"});
  Press(GUI_KEY_ESCAPE);
  ASSERT_FALSE(GM_menus.IsAnyOpen());
  Seconds(3);
  const c_Vector3 after = look();
  EXPECT_GT(after.x, 1.3f * before.x) << "the mouse's sensitivity";
  // A negative product means that the same movement of the mouse now tilts the view the other way.
  EXPECT_LT(after.y * before.y, 0) << "the inverted mouse";
  EXPECT_FALSE(shows_speech()) << "subtitles are off";
}

TEST_F(Menus, AKeyIsBoundWithoutWorkingTheMenuAndLeavesItsOldAction) {
  // Using the list starts the waiting for a key on its first row, which is the action for walking
  // forward.
  Use({"options", "opt_controls", "controls_list"});
  Frames(3);
  Picture("binding");
  Do("key Esc");
  Seconds(0.3f);
  ASSERT_TRUE(Find("controls_list")) << "Esc only ends the waiting";
  // Keys of the console are not bound. They may open it instead, so the same key closes it again
  // before the next one is tried.
  for (const char* const of_console : {"key `", "key F12"}) {
    Press(GUI_KEY_ENTER);
    Frames(3);
    Do(of_console);
    Seconds(0.3f);
    EXPECT_FALSE(Find("box_ok")) << of_console;
    if (CNS_IsOpen()) Do(of_console);
    Seconds(0.3f);
  }
  Press(GUI_KEY_ENTER);
  Frames(3);
  Do("key Down");
  Seconds(0.3f);
  // Down was taken as the new key and did not also move the selection. The game keeps W until the
  // page is confirmed, as the page works on a copy.
  EXPECT_EQ(Find<c_GUI_ListBox>("controls_list")->GetSelectedRow(), 0u);
  EXPECT_EQ(GAM_controls.ctl[CTL_FORWARD].code, INP_ScanFromName("W"));
  Use({"box_ok", "opt_ok"});  // the first tells which action has lost its key
  EXPECT_EQ(GAM_controls.ctl[CTL_FORWARD].code, KEY_DOWN);
  // Down belonged to this action before. A key serves one action at a time, so this one is left
  // without a device.
  EXPECT_EQ(GAM_controls.ctl[CTL_KEY_PITCH_PLUS].device, INP_DEV_NONE);
}

TEST_F(Menus, OnesOwnKeysComeBackAfterAnotherSchemeWasStored) {
  s_OPT_Controls own;
  own.Bind(GAM_OPT_GetActions()[0].item, {INP_DEV_KEYBOARD, 0, KEY_ENTER, 0});
  own.Store();
  // Left goes from the player's own scheme to another and stores that, so Enter must no longer be
  // the key for forward. Right goes back, and Enter has to return although another scheme was
  // stored in between.
  for (const u32 key : {GUI_KEY_LEFT, GUI_KEY_RIGHT}) {
    Use({"options", "opt_controls"});
    GoTo("controls_scheme");
    Press(key);
    Use({"opt_ok"});
    EXPECT_EQ(GAM_controls.ctl[CTL_FORWARD].code == KEY_ENTER, key == GUI_KEY_RIGHT);
  }
}

// The profile was stored before the last action came to the game.
TEST_F(Menus, ANewActionGetsItsKeyBesidesOnesOwn) {
  // The action with the highest item number stands for the one added last. The maximum of a range
  // is returned by value, and the reference keeps that temporary alive until the end of the test.
  const s_OPT_Action& newest = std::ranges::max(GAM_OPT_GetActions(), {}, &s_OPT_Action::item);
  const s_INP_UniControl its_key = s_OPT_Controls()[newest.item].control;
  for (const bool is_taken : {false, true}) {
    s_OPT_Controls own;
    own.Bind(GAM_OPT_GetActions()[0].item, is_taken ? its_key : s_INP_UniControl{INP_DEV_KEYBOARD, 0, KEY_ENTER, 0});
    own.Store();
    std::vector<u32> words = GMENU_SaveDir_ReadWords("options", "controls");
    // Cuts off the entry at the newest item's index, so the store looks like one written when that
    // action did not exist. With item 40, entries 0 to 39 would remain.
    words.resize(newest.item);
    GMENU_SaveDir_WriteWords("options", "controls", words);
    s_OPT_Controls loaded;
    loaded.Load();
    // The new action gets its usual key if that is free. If the player has given it to another
    // action, his choice stands and the new one starts with code 0.
    EXPECT_EQ(loaded[newest.item].control.code, is_taken ? u8{0} : its_key.code);
    EXPECT_EQ(loaded[GAM_OPT_GetActions()[0].item].control.code, is_taken ? its_key.code : u8{KEY_ENTER});
  }
}

TEST(ControlSchemes, GiveEachActionAKeyOfItsOwn) {
  // The player's own scheme comes last and is left out, as its keys are his to choose.
  for (u32 scheme = 0; scheme < OPT_SCHEME_CUSTOM; scheme++) {
    s_OPT_Controls controls;
    controls.SetScheme(scheme);
    std::set<u32> used;
    for (const s_OPT_Action& action : GAM_OPT_GetActions()) {
      const s_INP_UniControl key = controls[action.item].control;
      // Device and code form one number, so the same code on two devices counts as two keys:
      // device 1 with code 30 gives 286, device 2 gives 542. A code of 0 means that the action has
      // no key and fails as well.
      EXPECT_TRUE(key.code && used.insert(key.device * 256u + key.code).second) << scheme << " " << action.item;
    }
  }
}

TEST_F(Menus, ProfilesKeepTheirStoresApart) {
  // Written while no profile is in use. The text marks that store: it must not show up under Ann
  // and has to be back once she is deleted.
  GMENU_SaveDir_WriteText("player\\online_profile", "nick", "of-hidden");
  Use({"profiles"});
  EXPECT_TRUE(Find("profile_create")->IsEnabled()) << "the first profile's name is suggested";
  for (const char* const name : {"hidden", "   "}) {
    Write("profile_name", name);
    EXPECT_FALSE(Find("profile_create")->IsEnabled()) << name;
  }
  // Two dots would lead out of the folder of profiles. The button accepts them, but creating ends
  // in a message and no profile.
  Write("profile_name", "..");
  Press(GUI_KEY_ENTER);
  Use({"box_ok"});
  // The spaces around the name are dropped. The folder is written in small letters, while the name
  // keeps its capital.
  Write("profile_name", " Ann ");
  Press(GUI_KEY_ENTER);
  Use({"box_no"});  // leaves there what was played without a profile
  EXPECT_EQ(GM_manager.GetProfileFolder(), "profiles\\ann\\") << "a new profile is in use at once";
  EXPECT_EQ(GAM_PROFILE_ReadPlayer(), "Ann") << "others see her under the name that she gave";
  EXPECT_EQ(GMENU_SaveDir_ReadText("player\\online_profile", "nick"), "");
  Use({"profiles"});
  EXPECT_EQ(GUI_Narrow(Find("profile_info")->GetText()).find("of-hidden"), std::string::npos);
  Picture("profile");

  // Opens the page of profiles by itself, without the main menu. Creating Bob from here must still
  // end in the main menu.
  GM_menus.CloseMain();
  GAM_MENUS_Profiles();
  Frames(1);
  Use({"profile_delete", "box_yes"});
  EXPECT_EQ(GAM_PROFILES_CurrentProfile()->name, PROFILE_HIDDEN);
  EXPECT_EQ(GMENU_SaveDir_ReadText("player\\online_profile", "nick"), "of-hidden");
  EXPECT_FALSE(std::filesystem::exists(written + "/profiles/ann"));
  Write("profile_name", "Bob");
  Press(GUI_KEY_ENTER);
  Use({"box_no"});
  EXPECT_TRUE(GM_menus.IsMainOpen());
}

TEST_F(Menus, ANewProfileTakesAlongWhatWasPlayedWithoutOneIfItsPlayerWants) {
  c_GM_Campaign campaign;
  ASSERT_TRUE(campaign.Load(GMENU_CAMPAIGN_FILES[0]));
  // One line with the profile's name, the campaign's progress, whether Enter is the key for
  // forward, and the strength of effects. My Bob: 2, 1, 0.25 thus means that progress, keys and
  // picture all came along.
  const auto state = [&] {
    return FMT_Text("%s: %d, %d, %.2f", GAM_PROFILES_CurrentProfile()->name, campaign.ReadProgress(GM_PROGRESS_PRESENT),
                    GAM_controls.ctl[CTL_FORWARD].code == KEY_ENTER, OPT_GetFloat("opt.gfx.effects"));
  };
  const auto create = [this](const char* name, std::initializer_list<const char*> answers) {
    Use({"profiles"});
    Write("profile_name", name);
    Press(GUI_KEY_ENTER);
    Use(answers);
  };
  s_OPT_Controls own;
  own.Bind(GAM_OPT_GetActions()[0].item, {INP_DEV_KEYBOARD, 0, KEY_ENTER, 0});
  own.Store();
  GAM_OPT_ApplyStoredControls();
  TST_Command("opt.gfx.effects 0.25");
  ASSERT_TRUE(campaign.WriteProgress(2, GM_HARD));

  create("Ann", {});
  // The question is still open, and Esc there calls off the whole creation, not just the taking
  // along.
  Press(GUI_KEY_ESCAPE);
  EXPECT_FALSE(GAM_PROFILES_CurrentProfile()->list.FindByName("Ann")) << "he has changed his mind";
  Use({"back"});
  create("Ann", {"box_no"});
  EXPECT_EQ(state(), "Ann: 0, 1, 0.25") << "a new profile takes over all options";
  // A folder that is not empty already stands where the new profile has to go, so the taking along
  // fails. Ann must stay in use with her settings unchanged.
  std::filesystem::create_directories(written + "/profiles/my-bob/in the way");
  create("My Bob", {"box_yes", "box_ok", "back"});
  EXPECT_EQ(state(), "Ann: 0, 1, 0.25");
  std::filesystem::remove_all(written + "/profiles/my-bob");
  // This changes the value in Ann's profile. My Bob still gets 0.25, as he takes over what belongs
  // to play without a profile and not what the current profile holds.
  TST_Command("opt.gfx.effects 0.5");
  create("My Bob", {"box_yes"});
  EXPECT_EQ(state(), "My Bob: 2, 1, 0.25");
  EXPECT_TRUE(Find("sp_continue")->IsEnabled());
  Stop();
  SetUp();
  EXPECT_EQ(state(), "My Bob: 2, 1, 0.25");

  Use({"profiles", "profile_delete", "box_yes", "back"});
  // The progress of 2 was moved to My Bob and not copied, so it is gone here, while the options
  // have stayed.
  EXPECT_EQ(state(), "hidden: 0, 1, 0.25") << "who plays without a profile begins anew";
  // Confirming the options and looking at the list of servers leave traces in the store. They must
  // not count as something played, or Eve's creation would stop at a question.
  Use({"options", "opt_ok"});
  Use({"mp_join", "join_internet", "back"});
  create("Eve", {});
  EXPECT_EQ(state(), "Eve: 0, 1, 0.25") << "nothing was there to be asked for";

  // Stores the default keys in Eve's profile and removes the file with Ann's picture options. Ann
  // must come back with Enter for forward, which shows that her keys are read from her own store.
  s_OPT_Controls().Store();
  std::filesystem::remove(written + "/profiles/ann/cfg/gfx.ini");
  GAM_PROFILES_SwitchTo(*GAM_PROFILES_CurrentProfile()->list.FindByName("Ann"));
  GAM_Manager_InitProfileFolder();
  EXPECT_EQ(state(), "Ann: 0, 1, 0.25") << "who resets the picture's options keeps his keys";
}

TEST_F(Menus, ANewProfileTakesAlongTheServerTheNameAndTheLookOfItsPlayer) {
  // Each case leaves behind just one thing: a server's settings, a player's name or the look of a
  // side. Each has to be enough by itself to bring up the question.
  const struct {
    const char* name;
    std::function<void()> set_up;
  } cases[] = {{"Ann",
                [] {
                  constexpr std::string_view HOST =
                      "[ServerSettings]\nsrv.password = river\n[Map 1]\nmap = ford.ini, dm\n";
                  const std::string path = GM_flow->GetProfileFolder() + "cfg\\host.srv";
                  COM_CreateDirForFile(path.c_str());
                  fwriteall_safe(path.c_str(), HOST.data(), HOST.size());
                }},
               {"Ben", [] { GAM_PROFILE_WritePlayer("Zoe"); }},
               {"Eve", [] { GAM_PROFILE_WriteSide(1, {.voice = "deep"}); }}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    c.set_up();
    Use({"profiles"});
    Write("profile_name", c.name);
    Press(GUI_KEY_ENTER);
    ASSERT_TRUE(Find("box_yes"));
    Use({"box_yes", "mp_host"});
    // The names are compared as pointers, which works because c refers to an element of this very
    // table. Only the first case wrote a password, so the others must find an empty box.
    EXPECT_EQ(Find("srv.password")->GetText(), std::u16string(c.set_up && c.name == cases[0].name ? u"river" : u""));
    Press(GUI_KEY_ESCAPE);
    // Deleting the profile goes back to play without one, where the next case sets up its own
    // state.
    Use({"profiles", "profile_delete", "box_yes", "back"});
  }
}

TEST_F(Menus, TwoProgramsShareTheStore) {
  c_GMENU_FileSystem other, later;
  other.SetDirectory("profiles\\hidden");
  GMENU_SaveDir_WriteText("a", "both", "first");
  GMENU_SaveDir_WriteText("a", "ours", "1");
  ASSERT_TRUE(GMENU_GetFileSystem()->Flush());
  other.Write("a", "both", "second");
  ASSERT_TRUE(other.Flush());
  // Our store still remembers "first" for the shared entry. Flushing must write just what was
  // changed since the last time, or it would overwrite the other program's "second".
  GMENU_SaveDir_WriteText("a", "ours", "2");
  ASSERT_TRUE(GMENU_GetFileSystem()->Flush());
  // A third store reads the file afresh, so the values come from the disk and not from what either
  // writer remembers.
  later.SetDirectory("profiles\\hidden");
  EXPECT_EQ(later.Read("a", "both"), "second");
  EXPECT_EQ(later.Read("a", "ours"), "2");
}

TEST_F(Menus, TheStoreIsPrivateAndABrokenOneIsEmpty) {
  namespace fs = std::filesystem;
  // The value has a zero byte in its middle. Reading back 3 characters shows that it was not cut
  // off there.
  GMENU_SaveDir_WriteText("a", "b", std::string("x\0y", 3));
  ASSERT_TRUE(GMENU_GetFileSystem()->Flush());
  const std::string path = written + "/profiles/hidden/cfg/menu.cbf";
  EXPECT_EQ(fs::status(path).permissions(), fs::perms::owner_read | fs::perms::owner_write);
  const auto whole = fs::file_size(path);
  // Goes from the full size down to 0, shortening the same file by one byte each time. The whole
  // file gives the value; whatever the cut hits, the store must read as empty and not return a
  // part.
  for (auto size = whole + 1; size-- > 0;) {
    fs::resize_file(path, size);
    c_GMENU_FileSystem store;
    store.SetDirectory("profiles\\hidden");
    EXPECT_EQ(store.Read("a", "b").value_or("").size(), size == whole ? 3u : 0u) << size;
  }
}

TEST_F(Menus, ALostServerIsToldAndLeadsToTheServerList) {
  Use({"options"});
  // The percent sign checks that the text is shown as it came and is not taken for a format, for
  // which no argument would be there.
  GM_menus.OpenMain(GMENU_MAIN_FRONT, GNT_MENU_LOST, u"title", std::u16string(u"lost, 100%s").c_str());
  Frames(1);
  EXPECT_EQ(GUI_Narrow(Find("box_text")->GetText()), "lost, 100%s");
  Press(GUI_KEY_ENTER);
  EXPECT_EQ(Focus(), "join_list");
  // The number passed at the end has to turn up in the box together with the text.
  GM_menus.OpenMain(GMENU_MAIN_FRONT, GNT_MENU_NO_USER_MAP, u"title", u"text", 4711);
  EXPECT_NE(GUI_Narrow(Find("box_text")->GetText()).find("4711"), std::string::npos);
}

// The player can fill the screen: an open page then looks as if it had been opened at that size.
TEST_F(Menus, AnOpenPageIsLaidOutAnewForAnotherWindow) {
  Use({"options", "opt_general"});
  Write("opt.gen.subtitles", "");
  // Four edges and the height of the letters, so a control that is in its place but has letters of
  // the old size is noticed too.
  const auto measure = [](const char* name) {
    const c_GUI_BasicObject* const control = Find(name);
    const s_GUI_Rect place = control->GetCanvasRect();
    return std::array{place.x, place.y, place.Right(), place.Bottom(), control->GetStyle().Get(GUI_ST_FONTH)};
  };
  const char* const names[] = {"opt_ok", "opt_general", "opt.gen.subtitles", "header"};
  // The open page goes through three sizes in a row. Leftovers of an earlier layout would add up
  // and show in the last one, which is measured below.
  for (const auto& [w, h] : {std::pair{1920u, 1080u}, {800u, 600u}, {2560u, 1080u}}) {
    Screen().Resize(w, h, 1);
    Frames(2);
  }
  EXPECT_EQ(Focus(), "opt.gen.subtitles");
  std::vector<std::array<i32, 5>> now;
  for (const char* const name : names) now.push_back(measure(name));
  // The page is opened anew at the last size, first in the same main menu and then in a fresh one.
  // Both must agree with the page that was resized while open, to within 6 units for rounding.
  for (const bool in_new_screen : {false, true}) {
    Press(GUI_KEY_ESCAPE);
    if (in_new_screen) GM_menus.OpenMain(GMENU_MAIN_FRONT);
    Frames(1);
    Use({"options", "opt_general"});
    for (size_t i = 0; i < now.size(); i++)
      for (size_t k = 0; k < now[i].size(); k++)
        EXPECT_NEAR(now[i][k], measure(names[i])[k], 6) << names[i] << " " << k << " " << in_new_screen;
  }
}

TEST_F(Menus, TheConsoleKeepsItsKeys) {
  Do("key `");
  Seconds(0.5f);
  ASSERT_TRUE(CNS_IsOpen());
  const std::string before = Focus();
  // With the console open, Down and Enter belong to it. If they reached the menu below, the focus
  // would move or a page would open.
  Press(GUI_KEY_DOWN);
  Press(GUI_KEY_ENTER);
  EXPECT_EQ(Focus(), before);
}

TEST_F(Menus, TheMouseWorksThroughTheWindow) {
  const s_GUI_Rect place = Find("options")->GetCanvasRect();
  Do(FMT_Text("tap %d %d", place.x + 4, place.y + 4));
  Frames(1);
  ASSERT_TRUE(Find("options_page"));

  const auto* const slider = Find<c_GUI_Slider>("opt.gfx.effects");
  const s_GUI_Rect middle = slider->GetCanvasRect().Centred(0, 0);
  Do(FMT_Text("tap %d %d", middle.x, middle.y));
  // The tap has left the cursor on the slider's middle, so its position gives the knob in the
  // coordinates that desk::Mouse takes.
  POINT knob;
  GetCursorPos(&knob);
  constexpr i32 BESIDE = 2000;
  // Presses on the knob, drags it far to the right of the window, lets go there and comes back
  // with no button down. If the release outside were missed, the knob would follow back to the
  // middle instead of staying at 1.
  for (const auto& [x, buttons] : {std::pair{knob.x, 1}, {BESIDE, 1}, {BESIDE, 0}, {knob.x, 0}}) {
    desk::Mouse(x, knob.y, buttons);
    Frames(1);
  }
  EXPECT_EQ(slider->GetValue(), 1) << "it was let go beside the window";

  Master().Click("back");
  Frames(1);
  EXPECT_TRUE(Find("main"));
}

}  // namespace
