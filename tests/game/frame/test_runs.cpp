// Each kind of run, and where each road out of a mission leads.
#include <span>

#include "engine/core/calling_off.h"
#include "engine/files/folders.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "game/characters/hud/notices.h"
#include "game/characters/player.h"
#include "game/core/frame_time.h"
#include "game/core/module.h"
#include "game/core/movie.h"
#include "game/core/play_rules.h"
#include "game/core/script/globals.h"
#include "game/exports.h"
#include "game/frame/frame.h"
#include "game/frame/manager.h"
#include "game/frame/menu_slots.h"
#include "game/frame/quick_save.h"
#include "game/frame/save_and_load.h"
#include "game/gui/text.h"
#include "game/level/save_format.h"
#include "game/menus/master_menu.h"
#include "game/menus/single/campaigns.h"
#include "game/net/core/network_game.h"
#include "game/players/objects.h"
#include "game/scene/ai_array_nodes.h"
#include "game/scene/entity_list.h"
#include "tests/game/frame/game_files.h"

namespace {

constexpr const char* RANGE = "levels\\range\\range.sco";
constexpr u32 MARK = 900;  // a script's variable, by which a moment is known again

// Starts the program with two small campaigns and follows a run by the script variable MARK. Save
// stores a number in it and then overwrites it with 99, so a 7 found later must come from the
// save, and a 0 from a mission that began anew.
class Runs : public c_GameWithFiles {
 protected:
  // The first campaign has two missions, under the keys 1 and 5, and the second is a training of
  // one. Missions are started by position, not by key: position 1 is the one with key 5.
  void SetUp() override {
    const std::string level = TEST_LEVEL;
    Put("ini/sp/campaign1.txt",
        "[Campaign]\nname = one\n1 = 1, 2, " + level + ", 1, p\n5 = 1, 2, " + level + ", 1, p\n");
    Put("ini/sp/campaign2.txt", "[Campaign]\nname = two\ntraining = 1\n1 = 1, 2, " + level + ", 1, p\n");
    ASSERT_TRUE(Start());
  }
  // The three frames let a start or load that was only requested begin; without them the old game
  // could pass for the new one. Then it waits for the end of loading, and after that for the
  // player's character.
  bool Plays() {
    Frames(3);
    if (!Until([] { return GAM_IsGameMode() && !GAM_IsLevelLoading(); })) return false;
    return Until([] { return GM_LocalCharacter() != nullptr; });
  }
  // Binds the control before pressing, so the tests do not depend on the default keys. The binding
  // stays for the rest of the test.
  void Press(e_GAM_CTL control, const char* key) {
    GAM_controls.ctl[control] = {INP_DEV_KEYBOARD, 0, static_cast<u8>(INP_ScanFromName(key)), 0};
    TST_Press(INP_ScanFromName(key));
  }
  void End(e_GM_EndType type) {
    s_GM_MissionEnd end;
    end.type = type;
    GM_manager.EndMission(end);
  }
  // The key only asks for a save, which is written a little later. The mark may be overwritten
  // only after the wait, or 99 would be saved instead.
  void Save(u32 mark) {
    GAM_script_globals[MARK] = mark;
    Press(CTL_QUICK_SAVE, "F5");
    Seconds(0.4f);
    GAM_script_globals[MARK] = 99;
  }
  // In the files, and in the scene that is loaded.
  void CrossGround() {
    // The corners are looked for as the raw bytes of three floats each, and those twelve bytes are
    // exchanged. The projection turns std::byte into u8 so that both sides can be compared.
    constexpr float FIRST[] = {-18, -18, 0}, SECOND[] = {18, -18, 0};
    std::vector<u8> scene;
    FS_ReadAll(TEST_LEVEL, &scene);
    const auto a = std::ranges::search(scene, std::as_bytes(std::span(FIRST)), {}, {}, [](auto b) { return u8(b); });
    const auto b = std::ranges::search(scene, std::as_bytes(std::span(SECOND)), {}, {}, [](auto b) { return u8(b); });
    // Ends only this helper when a corner is not found; the calling test goes on.
    ASSERT_FALSE(a.empty() || b.empty());
    std::swap_ranges(a.begin(), a.end(), b.begin());
    // Both paths get the same changed scene, so every way of starting below meets it, whichever
    // level it names.
    for (const char* const file : {TEST_LEVEL, RANGE}) {
      COM_CreateDirForFile(file);
      ASSERT_TRUE(fwriteall_safe(file, scene.data(), scene.size()));
    }
    // The loaded scene is changed as well, so a start that does not read the file again meets the
    // same ground.
    for (u32 i = 1; i < ED_ent_list.count; i++)
      if (s_AIA_PolyData* const ground = ED_AIARRAY_GetPoly(ED_ent_list.GetNod(i)))
        std::swap(ground->vertices[0], ground->vertices[1]);
  }
  // Only saves are counted, not other files such as run.dat. The folder must exist, because the
  // iterator throws otherwise.
  u32 Saves(const std::string& folder) {
    u32 count = 0;
    for (const auto& file : std::filesystem::directory_iterator(written + "/profiles/hidden/saves/" + folder))
      count += file.path().extension() == ".k3g";
    return count;
  }
  // The game is asked about first, so a menu that is open over a running game still counts as the
  // game.
  static std::string Place() {
    if (GAM_IsGameMode()) return "game";
    return GM_menus.IsMainOpen() ? "main menu" : "editor";
  }
  // Loads the campaigns afresh on each call, so the answer reflects the files as they are now.
  // KINDS is indexed by the kind, and its order must follow that enumeration.
  static std::string WayOn() {
    s_GMENU_Campaigns campaigns;
    campaigns.Load();
    const s_GMENU_WayOn way = campaigns.FindWayOn();
    constexpr const char* KINDS[] = {"nowhere", "campaign ", "save of ", "new campaign ", "missions of "};
    return KINDS[way.kind] + (way.campaign ? way.campaign->name : "");
  }
};

TEST_F(Runs, LeadWhereTheirPlayerExpects) {
  // The last argument plays the mission by itself: winning it leads to the main menu instead of
  // the next mission.
  const auto campaign = [](const char* file, bool alone) { return GM_manager.StartCampaign(file, 0, alone); };
  const struct {
    const char* name;
    std::function<bool()> begin;
    // The folder of the saves, where a victory leads, where leaving leads, and what is offered to
    // continue with afterwards.
    const char *saves, *won, *left, *way_on;
    // Whether a second start of the same row still finds the saves of the first. This holds only
    // for F8 from the editor; the other rows begin a new run.
    bool knows_earlier_saves;
  } rows[] = {
      {"training", [&] { return campaign("ini\\sp\\campaign2.txt", false); }, "two", "main menu", "main menu",
       "campaign two", false},
      {"story", [&] { return campaign("ini\\sp\\campaign1.txt", false); }, "one", "game", "main menu", "campaign one",
       false},
      {"mission", [&] { return campaign("ini\\sp\\campaign1.txt", true); }, "one", "main menu", "main menu",
       "campaign one", false},
      {"--level", [&] { return GAM_PlayLevel(RANGE); }, "F8", "main menu", "main menu", "campaign one", false},
      {"F8",
       [&] {
         // The scene is opened only if no game is running, and F8 then starts it from the editor.
         GM_run.ends_in_editor = true;
         if (!GAM_IsGameMode() && !ED_SCN_Open(RANGE)) return false;
         GAM_Manager_F8pressed();
         return GAM_IsGameMode();
       },
       "F8", "editor", "editor", "campaign one", true},
  };
  // The rows share one program and one profile, so their order matters. A lone mission or a single
  // level is followed by "campaign one" only because the story row has begun that campaign before.
  for (const auto& row : rows) {
    SCOPED_TRACE(row.name);
    GM_menus.CloseMain();
    ASSERT_TRUE(row.begin() && Plays());
    // The folder may not exist before the first save, and it may already hold saves of an earlier
    // row: --level and F8 share one. Hence the count is compared with the one before.
    const u32 saves_before = Has(std::string("profiles/hidden/saves/") + row.saves) ? Saves(row.saves) : 0;
    const e_GM_RunKind kind = GM_run.kind;

    Save(7);
    EXPECT_EQ(Saves(row.saves), saves_before + 1) << "F5";
    Press(CTL_QUICK_LOAD, "F9");
    ASSERT_TRUE(Plays());
    EXPECT_EQ(GAM_script_globals[MARK], 7u) << "F9";

    // Set again, because the F9 above has just brought back the 7 that the load after death must
    // bring back too.
    GAM_script_globals[MARK] = 99;
    GM_LocalCharacter()->Kill(nullptr, 0, 1000);
    Seconds(3.5f);
    EXPECT_EQ(GM_manager.quick_load_offer, 1) << "death";
    Press(CTL_FIRE, "K");
    ASSERT_TRUE(Plays());
    EXPECT_EQ(GAM_script_globals[MARK], 7u) << "death";
    EXPECT_EQ(GM_run.kind, kind);

    // A failed mission is restarted with the use key. The script variables are then cleared, but
    // it remains the same run, so F9 must still find the save made before the restart.
    End(GM_END_FAILED);
    Seconds(3.5f);
    Press(CTL_USE, "L");
    ASSERT_TRUE(Plays());
    EXPECT_EQ(GAM_script_globals[MARK], 0u) << "restart";
    EXPECT_EQ(GM_run.kind, kind);
    Press(CTL_QUICK_LOAD, "F9");
    ASSERT_TRUE(Plays());
    EXPECT_EQ(GAM_script_globals[MARK], 7u) << "the restarted mission is the same run";

    End(GM_END_AT_ONCE);
    Frames(4);
    EXPECT_EQ(Place(), row.won) << "victory";
    // Only the story goes on in a game, at position 1, its second mission. The other rows are
    // started again to see whether the new run knows the saves of the old one.
    if (Place() == "game") {
      ASSERT_TRUE(Plays());
      EXPECT_EQ(GM_manager.position, 1u);
    } else {
      GM_menus.CloseMain();
      ASSERT_TRUE(row.begin() && Plays());
      std::string found;
      EXPECT_EQ(GM_manager.FindNewestQuickSave(&found), row.knows_earlier_saves) << "a run that begins anew";
      EXPECT_EQ(GM_manager.FindNewestSave(&found, true), row.knows_earlier_saves);
    }

    TST_Press(INP_ScanFromName("Escape"));
    Frames(2);
    ASSERT_TRUE(GM_menus.IsMainOpen());
    GM_menus.CloseMain();
    // A run from the editor is left with F8, the others with the error code that stands for
    // leaving.
    if (GM_run.ends_in_editor)
      GAM_Manager_F8pressed();
    else
      GNT_main.SetNetError(GNT_ERR_LEFT, 0);
    Frames(3);
    EXPECT_EQ(Place(), row.left) << "leave";
    EXPECT_EQ(WayOn(), row.way_on) << "continue";
  }
}

// Esc while the level loads, or two corners of its ground have changed places.
TEST_F(Runs, AreLeftLikeFromTheMenuWhileTheyLoadOrSayWhyTheyDoNotStart) {
  // Static, so that the callback without captures can read them. The first is what the callback
  // answers at this moment, the second what the round is about; they differ while the player is
  // dying.
  static bool leaves, will_leave;
  constexpr const char* SAVE = "profiles\\hidden\\saves\\one\\qs0.k3g";
  const auto campaign = [](bool alone) { return GM_manager.StartCampaign("ini\\sp\\campaign1.txt", 1, alone); };
  const struct {
    const char* name;
    std::function<void()> load;
  } rows[] = {
      {"the next mission", [&] { EXPECT_TRUE(campaign(false)); }},
      {"a mission", [&] { EXPECT_TRUE(campaign(true)); }},
      {"--level", [] { EXPECT_EQ(GAM_PlayLevel(RANGE), leaves) << "who leaves has not failed"; }},
      {"restart", [] { GM_manager.RestartMission(); }},
      {"a saved game", [&] { EXPECT_TRUE(GAM_SAV_Load(SAVE)) << "it is whole"; }},
      {"F9", [&] { Press(CTL_QUICK_LOAD, "F9"); }},
      {"fire after death",
       [&] {
         // Esc is held back while he dies and the offer appears, and given back just before the
         // load that it is meant to interrupt.
         leaves = false;
         GM_LocalCharacter()->Kill(nullptr, 0, 1000);
         Seconds(3.5f);
         leaves = will_leave;
         Press(CTL_FIRE, "K");
       }},
  };
  GM_menus.CloseMain();
  ASSERT_TRUE(GM_manager.StartCampaign("ini\\sp\\campaign1.txt", 0, false) && Plays());
  Save(7);
  const std::string saved = Get("profiles/hidden/saves/one/qs0.k3g");
  // Asked during long work, this answers as if Esc were pressed, and only while the round wants
  // it.
  COM_OnLongWork([](e_COM_WayOut way_out) { return leaves && way_out == COM_BY_ESCAPE; });
  // Each row takes two rounds, first with impossible ground and then with Esc. For example, i = 4
  // and i = 5 are both row 2, --level.
  for (size_t i = 0; i < 2 * std::size(rows); i++) {
    const auto& row = rows[i / 2];
    will_leave = i % 2;
    SCOPED_TRACE(FMT_Text("%s, %s", row.name, will_leave ? "Esc" : "impossible ground"));
    desk::TakeLog();
    leaves = will_leave;
    if (!will_leave) CrossGround();
    row.load();
    // Every failure and every Esc must end in the main menu with nothing still loading.
    EXPECT_TRUE(Until([] { return GM_menus.IsMainOpen() && !GAM_IsLevelLoading(); }));
    leaves = false;
    Frames(2);
    EXPECT_EQ(Place(), "main menu");
    // There may be no box at all, which counts as an empty text; after Esc that is just what is
    // expected.
    const c_GUI_BasicObject* const box = GMENU_GetMasterMenu()->Find("box_text");
    const std::string told = box ? GUI_Narrow(box->GetText()) : "";
    if (will_leave) {
      EXPECT_EQ(told, "") << "nothing has gone wrong";
      EXPECT_EQ(Told("does not start") + Told("damaged"), 0);
    } else {
      EXPECT_TRUE(Holds(told, ".sco does not start: AI polygon \"floor\"")) << told;
      // Without this the load at the end of the round would meet the changed ground again.
      for (const char* const file : {TEST_LEVEL, RANGE}) FS_Delete(file);
    }
    EXPECT_EQ(GM_notices.lists[HUD_LIST_MESSAGES].lines.size(), 0u);
    // The quick save must be the same byte for byte after each round, and the load below shows
    // that it can still be played.
    EXPECT_EQ(Get("profiles/hidden/saves/one/qs0.k3g"), saved);
    GM_menus.CloseMain();
    ASSERT_TRUE(GAM_SAV_Load(SAVE) && Plays());
    EXPECT_EQ(GAM_script_globals[MARK], 7u);
  }
}

// "Who must live has gone" is no news of what comes next, nor is "nobody is left" a victory.
TEST_F(Runs, HearNothingOfTheLevelThatTheyLeave) {
  constexpr u32 KIND = 901, TOUCHED = 902;  // shared variables of its script
  // At its end the level tries to end the mission, forbid quick saves and raise the difficulty,
  // and then sets variable 902 as a sign that it ran. The first two must not reach whatever
  // follows.
  Put("levels/test/data/test/scripts/level.c", R"(#include "events.h"
int OnEvent(s_GAM_LevelScriptEvent *e) {
  if (e->code != LEVEL_END) return 1;
  SC_MissionEnd(SC_ggi(901));
  SC_QuickSaveEnable(0);
  SC_SetDifficulty(2);
  SC_sgi(902, 1);
  return 1;
})");
  const auto start = [&] {
    GM_menus.CloseMain();
    ASSERT_TRUE(GM_manager.StartCampaign("ini\\sp\\campaign1.txt", 0, false) && Plays());
  };
  // Made before the campaign starts, for the last row, which loads a game on another level.
  ASSERT_TRUE(GAM_PlayLevel(RANGE) && Plays() && GAM_SAV_Save("range.k3g", nullptr));
  start();
  Save(7);
  const struct {
    const char* name;
    std::function<void()> leave;
    // What may remain of the script's work. A load replaces both values with those of the save, a
    // restart clears the variables but keeps the difficulty, and the next mission inherits both.
    u32 touched, difficulty;
  } rows[] = {
      {"F9", [&] { Press(CTL_QUICK_LOAD, "F9"); }, 0, GM_NORMAL},
      {"restart", [&] { GM_manager.RestartMission(); }, 0, GM_HARD},
      {"the next mission",
       [&] {
         // A save is requested and the mission won before it can be written. The count after the
         // loop shows that the request was dropped.
         Press(CTL_QUICK_SAVE, "F5");
         End(GM_END_AT_ONCE);
       },
       1, GM_HARD},
      {"a game on another level", [] { EXPECT_TRUE(GAM_SAV_Load("range.k3g")); }, 0, GM_NORMAL},
  };
  for (const auto& row : rows) {
    SCOPED_TRACE(row.name);
    // Set before each way of leaving, since loads and restarts replace the variables. If the
    // script's call were heard, the new mission would count as failed.
    GAM_script_globals[KIND] = GM_END_FAILED;
    row.leave();
    ASSERT_TRUE(Plays());
    EXPECT_EQ(GM_manager.end_type, GM_END_NONE);
    EXPECT_TRUE(GM_rules.quick_saves_enabled);
    EXPECT_EQ(GAM_script_globals[TOUCHED], row.touched);
    EXPECT_EQ(GM_rules.difficulty, row.difficulty);
  }
  EXPECT_EQ(Saves("one"), 1u) << "what was won is not saved as the mission after it";

  GNT_main.SetNetError(GNT_ERR_LEFT, 0);
  Frames(3);
  start();
  // Now the script claims a victory while the player leaves. The progress read below must still be
  // that of a mission which was left.
  GAM_script_globals[KIND] = GM_END_COMPLETED;
  GNT_main.SetNetError(GNT_ERR_LEFT, 0);
  Frames(3);
  c_GM_Campaign campaign;
  ASSERT_TRUE(campaign.Init("ini\\sp\\campaign1.txt"));
  EXPECT_EQ(campaign.ReadProgress(GM_PROGRESS_PRESENT, nullptr), 1u) << "he has left it";
}

TEST_F(Runs, ArePausedByNoKeyThatWasMeantForWhatIsOver) {
  // Tells whether one press of Esc opens the main menu within two frames.
  const auto escape = [] {
    TST_Press(KEY_ESCAPE);
    TST_Frames(2);
    return GM_menus.IsMainOpen();
  };
  GM_menus.CloseMain();
  ASSERT_TRUE(GM_manager.StartCampaign("ini\\sp\\campaign1.txt", 0, false));
  // Plays() is not used here, because the first Esc has to fall while the loading screen is still
  // shown.
  ASSERT_TRUE(Until([] { return GAM_IsGameMode() && !GAM_time.countdown; }));
  EXPECT_FALSE(escape()) << "the loading screen";
  ASSERT_TRUE(Plays() && GM_movie.Play("fmv\\jt2_credits_rest.bik"));
  // This Esc ends the film and must not open the menu as well. The next one, straight after it, is
  // ignored too; after a second Esc works as usual.
  EXPECT_FALSE(escape() || GM_movie.IsPlaying());
  EXPECT_FALSE(escape()) << "a second tap on the film";
  Seconds(1);
  EXPECT_TRUE(escape());
}

TEST_F(Runs, SayWhyNothingIsSavedOrLoadedOnceTheyAreLost) {
  GM_menus.CloseMain();
  ASSERT_TRUE(GM_manager.StartCampaign("ini\\sp\\campaign1.txt", 0, false) && Plays());
  End(GM_END_FAILED);
  Seconds(3.5f);
  const auto reads = [this](const char* text) {
    // The top byte of the colour is its opacity, so a text drawn fully transparent does not count
    // as readable.
    return std::ranges::any_of(Screen().Log(), [=](const s_DrawRec& r) { return Holds(r.text, text) && r.argb >> 24; });
  };
  // The lost mission refuses the save and says so. As none was made before either, F9 has nothing
  // to load and must give its own reason.
  Press(CTL_QUICK_SAVE, "F5");
  EXPECT_TRUE(reads("can't be saved now"));
  Press(CTL_QUICK_LOAD, "F9");
  EXPECT_TRUE(reads("no quick save of this mission"));
}

TEST_F(Runs, NobodyIsOfferedTheSavesOfAMissionThatHadToBeginAnew) {
  // All four combinations: a mission alone or in a campaign, begun anew as soon as he is asked or
  // only later.
  for (const auto& [alone, at_once] : {std::pair(true, true), {true, false}, {false, true}, {false, false}}) {
    SCOPED_TRACE(FMT_Text("%s, %s", alone ? "alone" : "campaign", at_once ? "when he is asked" : "later"));
    GM_menus.CloseMain();
    ASSERT_TRUE(GM_manager.StartCampaign("ini\\sp\\campaign1.txt", 0, alone) && Plays());
    Save(7);
    // Loads the save and sets the state that brings up the question, then waits for its box. The
    // mark shows that the save itself was loaded. An assertion that fails here leaves only the
    // lambda, not the test.
    const auto load_changed = [&] {
      Press(CTL_QUICK_LOAD, "F9");
      ASSERT_TRUE(Plays());
      GM_loaded_story = s_GM_LoadedStory{STORY_IN_PARTS, false};
      ASSERT_TRUE(Until([] { return GM_menus.IsMainOpen(); }));
      EXPECT_EQ(GAM_script_globals[MARK], 7u);
    };
    load_changed();
    GMENU_GetMasterMenu()->Click("box_no");
    ASSERT_TRUE(Until([] { return !GM_menus.IsMainOpen(); }) && Plays());
    EXPECT_EQ(GAM_script_globals[MARK], 7u) << "he goes on";

    if (at_once) {
      load_changed();
      GMENU_GetMasterMenu()->Click("box_yes");
    } else {
      // He has refused once and saves again. Loading that newer save must not repeat the question,
      // and the mission then begins anew by an ordinary restart.
      Save(8);
      Press(CTL_QUICK_LOAD, "F9");
      ASSERT_TRUE(Plays());
      Frames(3);
      EXPECT_FALSE(GM_menus.IsMainOpen()) << "he has been asked";
      GM_manager.RestartMission();
    }
    // The zero is the sign that the new start has happened; Plays() alone could be satisfied by
    // the old game.
    ASSERT_TRUE(Until([] { return GAM_script_globals[MARK] == 0; }) && Plays());
    std::string found;
    EXPECT_FALSE(GM_manager.FindNewestQuickSave(&found));
    // Even after a death the older saves must not be offered.
    GM_LocalCharacter()->Kill(nullptr, 0, 1000);
    Seconds(3.5f);
    EXPECT_EQ(GM_manager.quick_load_offer, 0);
    GNT_main.SetNetError(GNT_ERR_LEFT, 0);
    Frames(3);
    EXPECT_EQ(WayOn(), alone ? "nowhere" : "campaign one");
  }
  c_GM_Campaign campaign;
  ASSERT_TRUE(campaign.Init("ini\\sp\\campaign1.txt"));
  // The files of the saves are still there, yet none of them belongs to the present run.
  EXPECT_FALSE(campaign.saves.empty() || campaign.GetNewestOfRun()) << "the mission begins there";
}

TEST_F(Runs, NobodyIsLedBackIntoAMissionThatHeHasWonAlone) {
  GM_menus.CloseMain();
  ASSERT_TRUE(GM_manager.StartCampaign("ini\\sp\\campaign1.txt", 0, true) && Plays());
  Save(7);
  // The save of a lone mission is offered until that mission is won, as the last check shows.
  EXPECT_EQ(WayOn(), "save of one");
  End(GM_END_AT_ONCE);
  Frames(4);
  EXPECT_EQ(WayOn(), "nowhere");
}

TEST_F(Runs, AMissionThatWasSavedAloneWaitsWhileOthersAreWon) {
  // The two missions get different levels here, so the level of a save tells which mission it
  // belongs to.
  Put("ini/sp/campaign1.txt",
      FMT_Text("[Campaign]\nname = one\n1 = 1, 2, %s, 1, p\n5 = 1, 2, %s, 1, p\n", TEST_LEVEL, RANGE));
  const char* const run_file = "profiles/hidden/saves/one/run.dat";
  // Both missions are played alone and saved once. Only the second, which is running when the loop
  // ends, is won, so the save of the first has to remain on offer.
  for (const u32 position : {0, 1}) {
    GM_menus.CloseMain();
    ASSERT_TRUE(GM_manager.StartCampaign("ini\\sp\\campaign1.txt", position, true) && Plays());
    Save(7);
  }
  End(GM_END_AT_ONCE);
  Frames(4);
  s_GMENU_Campaigns campaigns;
  campaigns.Load();
  const s_GMENU_WayOn way = campaigns.FindWayOn();
  ASSERT_EQ(way.kind, s_GMENU_WayOn::SAVE);
  EXPECT_EQ(way.campaign->GetSave(way.save)->level, TEST_LEVEL);
  // The new run is given the very stamp of save 0, the limiting case: a save with an equal stamp
  // counts as left behind.
  ASSERT_TRUE(way.campaign->BeginRun(GM_HARD, way.campaign->GetSave(0)->run.saved));
  EXPECT_TRUE(way.campaign->ReadRun().HasLeft(*way.campaign->GetSave(0))) << "whatever is begun next";

  // LEFT is 60 bytes and WHOLE 88. The byte at 61 is the second of a little-endian value at 60,
  // which makes it 100 * 256 = 25600. Read in this layout, the file must count both saves as left.
  constexpr size_t LEFT = 4 * (1 + 7 + 7), WHOLE = LEFT + 4 * 7;  // as an earlier version kept one time for all
  std::string earlier(WHOLE, 0);
  earlier[LEFT + 1] = 100;
  Put(run_file, earlier);
  EXPECT_EQ(WayOn(), "nowhere");
}

TEST_F(Runs, AQuickSaveWaitsWhileAMissionMakesItsOwn) {
  GM_menus.CloseMain();
  ASSERT_TRUE(GM_manager.StartCampaign("ini\\sp\\campaign1.txt", 0, false) && Plays());
  // The mission's own save is requested first. The quick save has to wait for it: nothing is
  // written when Save returns, and a second later both files exist.
  GM_manager.mission_save = {.number = 3};
  Frames(2);
  Save(7);
  EXPECT_EQ(Saves("one"), 0u);
  Seconds(1);
  EXPECT_TRUE(Has("profiles/hidden/saves/one/3.k3g") && Has("profiles/hidden/saves/one/qs0.k3g"));
  EXPECT_EQ(Saves("one"), 2u);
}

TEST_F(Runs, ASaveThatWasAskedForIsMadeWhenTheProgramEnds) {
  GM_menus.CloseMain();
  ASSERT_TRUE(GAM_PlayLevel(RANGE) && Plays());
  Press(CTL_QUICK_SAVE, "F5");
  Frames(3);
  // Proves that the save is still pending, so the file found after Stop() was written while the
  // program ended.
  EXPECT_FALSE(Has("profiles/hidden/saves/F8/qs0.k3g"));
  ASSERT_EQ(Stop(), EXIT_GOOD);
  EXPECT_TRUE(Has("profiles/hidden/saves/F8/qs0.k3g"));
}

TEST_F(Runs, KnowTheirNewestSaveAfterTheClockWasPutBack) {
  const auto file = [](int slot) { return FMT_Text("profiles/hidden/saves/one/qs%d.k3g", slot); };
  const auto load = [&](const std::string& path) {
    EXPECT_TRUE(GAM_SAV_Load(path.c_str()) && Plays());
    return GAM_script_globals[MARK];
  };
  GM_menus.CloseMain();
  ASSERT_TRUE(GM_manager.StartCampaign("ini\\sp\\campaign1.txt", 0, false) && Plays());
  Save(1);
  // The first save now looks far newer than those that follow, as if the clock had been put back
  // after it.
  SetYear(file(0), 2999);
  // Three slots are used in turn: 1 went to slot 0, 2 and 3 go to slots 1 and 2, and 4 replaces
  // the 1 in slot 0. The future date must not keep the oldest save from being replaced.
  for (const u32 mark : {2, 3, 4}) Save(mark);
  Press(CTL_QUICK_LOAD, "F9");
  ASSERT_TRUE(Plays());
  EXPECT_EQ(GAM_script_globals[MARK], 4u);
  EXPECT_EQ(load(file(0)), 4u) << "in place of the oldest one";
  EXPECT_EQ(load(file(1)), 2u);
  c_GM_Campaign campaign;
  ASSERT_TRUE(campaign.Init("ini\\sp\\campaign1.txt"));
  // Slot 1 was the last to be loaded, but the newest save of the run is still the one with mark 4
  // in slot 0.
  EXPECT_EQ(campaign.GetNewestOfRun()->file, "qs0.k3g") << "where one continues";
}

}  // namespace
