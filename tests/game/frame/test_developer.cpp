// Tools and testers of those who make content.
#include "engine/core/messages.h"
#include "engine/files/folders.h"
#include "engine/render/particles.h"
#include "game/characters/player.h"
#include "game/core/frame_time.h"
#include "game/core/level_folder.h"
#include "game/core/module.h"
#include "game/core/view_modes.h"
#include "game/editor/selection/journal.h"
#include "game/editor_tools/particle_editor.h"
#include "game/frame/developer/testers.h"
#include "game/frame/developer/tools.h"
#include "game/frame/level_start.h"
#include "game/frame/menu_slots.h"
#include "game/players/who_plays.h"
#include "game/scene/scenes.h"
#include "game/script/functions/players.h"
#include "game/weapons/vehicles/vehicle.h"
#include "tests/game/frame/game_files.h"

using Tools = c_GameWithFiles;

// Prepares the answer to a dialog that has not been opened yet, so it must be called before the
// tool that opens it. The list is captured by value because the handler runs after this function
// has returned. A failed click reports the id of its control.
static void ClickIn(const char* dialog, std::vector<int> controls) {
  desk::OnDialog(dialog, [=](s_WND* window) {
    for (const int id : controls) EXPECT_TRUE(desk::Click(window, id)) << id;
  });
}

TEST_F(Tools, ParticleEditorKeepsItsChoices) {
  ASSERT_TRUE(Start());
  GM_menus.CloseMain();
  GAM_InitParticleEditor();
  std::string chosen;
  // The row is read before it is chosen, so the text can later be compared with what the editor
  // holds. The dialog is closed with IDCANCEL, and the choice must be kept even so.
  desk::OnDialog("IDD_CHOOSETEFF", [&](s_WND* dialog) {
    chosen = desk::Rows(dialog, 1014).at(2);
    desk::Choose(dialog, 1014, 2);
    desk::Click(dialog, IDCANCEL);
  });
  for (const u32 key : {28, 3, 27, 39, 57}) TST_Press(key);  // chooser, one sub-effect, faster, value down, start
  // The editor is started twice more before anything is checked, so the checks are about choices
  // that outlive a new start.
  GAM_InitParticleEditor();
  GAM_InitParticleEditor();
  const s_GAM_ParticleEditor& editor = GAM_particle_editor;
  EXPECT_EQ(chosen, FMT_Text("%d) %s", editor.effect, teff[editor.effect].name));
  EXPECT_EQ(editor.mode, PTCED_SUB_EFFECT);
  EXPECT_EQ(editor.speed, 1.2f);
  // The value is unsigned and a key has lowered it, so a step below zero would show here as a huge
  // number.
  EXPECT_EQ(editor.value, 0u);
}

TEST_F(Tools, TheEditorShowsProfilerMapSoundsAndModels) {
  ASSERT_TRUE(Start({"--editor", TEST_LEVEL}));
  // Two frames follow each step, so that the checks see its effect on the screen and in the state.
  const auto run = [this](const char* step) {
    Do(step);
    Frames(2);
  };
  // The same keys open the profiler and close it again, hence the two opposite checks.
  run("press Ctrl+I");
  EXPECT_TRUE(Screen().HasText("NoSorted items"));
  run("press Ctrl+I");
  EXPECT_FALSE(Screen().HasText("CPU usage"));

  run("menu Fit the map to the level");
  EXPECT_GT(ED_scene_state.bitmap_scale, 1);
  // The map stays on from here until the same menu item is run again. Both the screenshot and the
  // save with Ctrl+S fall in between, and the camera check at the end of the test depends on that.
  run("menu Map of the level");
  run("menu Screenshot");
  run("press Ctrl+S");
  run("menu Map of the level");
  EXPECT_TRUE(Has("levels/test/data/test/level.bmp"));

  // The tool starts from the number typed here, and key B moves on by one: 6000 becomes 6001.
  desk::OnDialog("#228", [](s_WND* box) {
    desk::Type(box, 1363, "6000");
    desk::Click(box, IDOK);
  });
  run("menu Sound test");
  run("key B");
  EXPECT_STREQ(OSI_Get(), "Play sound: 6001");
  // The command on the left of the comma writes the log and only then is the file read, so each
  // call sees the sounds of that moment.
  const auto sounds = [this] { return TST_Command("dbg.logsnds"), Get("dev/logs/snds_state.txt"); };
  EXPECT_PRED2(Holds, sounds(), " 6001\tplaying=1");
  run("press F8");
  EXPECT_STREQ(OSI_Get(), "F8 plays the scene once this tool is closed");
  run("menu Sound test");
  EXPECT_FALSE(Holds(sounds(), " 6001")) << "an engine runs for ever";

  // The answer and the file name are laid ready before the menu command that will ask for them.
  run("answer no");
  run("file levels\\camp\\hut.bes");
  run("menu View a model");
  EXPECT_EQ(GAM_loaded_file, "") << "the model must not be saved over the scene";
  run("menus");
  run("menu levels\\test\\test.sco");
  EXPECT_EQ(GAM_loaded_file, TEST_LEVEL);
  EXPECT_LT(ED_scene_state.camera.z, 100) << "it was saved while the map was shown, from far above";
}

TEST_F(Tools, StayShutForWhoPlaysWithTheirKeys) {
  ASSERT_TRUE(StartLevel());
  GAM_controls.ctl[CTL_FORWARD] = {INP_DEV_KEYBOARD, 0, KEY_I, 0};
  Do("press Ctrl+I");
  Frames(2);
  EXPECT_FALSE(Screen().HasText("CPU usage")) << "the left-handed strike and walk";
}

TEST_F(Tools, ScreenshotsOfAGameLeaveEarlierOnesAlone) {
  // The first number is taken by a file with known content, so the new picture has to go to number
  // 2 and leave this one as it is.
  Put("screens/screen_1.jpg", "old");
  ASSERT_TRUE(StartLevel());
  Do("menu Screenshot");
  Frames(2);
  EXPECT_EQ(Get("screens/screen_1.jpg"), "old");
  // A JPEG file begins with the bytes FF D8, so this shows that a picture was really written.
  EXPECT_TRUE(Get("screens/screen_2.jpg").starts_with("\xFF\xD8"));
}

TEST_F(Tools, ALevelGoesOnAfterReloadingAndForgetsTheChosenPlayer) {
  // Four little-endian 32-bit values, each 1. The length 16 is given because the text contains
  // zero bytes and would otherwise end at the first of them. The click on 1035 turns the second
  // value to 0, which the check after the reload reads back.
  Put("cfg/dev_reload.cfg", std::string("\1\0\0\0\1\0\0\0\1\0\0\0\1\0\0\0", 16));
  ASSERT_TRUE(StartLevel());
  ClickIn("IDD_RELOAD_WIZARD", {1035, IDOK});
  GAM_ReloadFiles();
  EXPECT_EQ(Get("cfg/dev_reload.cfg"), std::string("\1\0\0\0\0\0\0\0\1\0\0\0\1\0\0\0", 16));
  ClickIn("IDD_RELOAD_WIZARD", {1034, IDOK});
  GAM_ReloadFiles();
  Seconds(0.5f);

  // The first OK comes with nothing chosen: it must say so and leave the dialog open, since the
  // same handler goes on to choose a row and press OK again.
  desk::OnDialog("#184", [](s_WND* dialog) {
    desk::Click(dialog, IDOK);
    EXPECT_EQ(Told("No player selected"), 1);
    desk::Choose(dialog, 1244, 0);
    EXPECT_EQ(desk::Rows(dialog, 1265).size(), 2u);
    desk::Click(dialog, IDOK);
  });
  GM_PLSINFO_SelectPlayerProps();
  EXPECT_EQ(GM_debug_player, GNT_players->local_character);
  EXPECT_EQ(GAM_options.GetViewMode(), GAM_VIEW_FREE);
  // The debug pointer refers to a character of this game, so it has to be cleared when the game is
  // left.
  GAM_LeaveGame();
  EXPECT_EQ(GM_debug_player, nullptr);
}

TEST_F(Tools, ADriveIsNotLostUntilItIsSavedAndThenPlays) {
  // A file below this path makes blocked.va a folder, so no drive can be written under that name.
  Put("vehanm/blocked.va/by a folder", "");
  ASSERT_TRUE(StartLevel("levels\\ford\\ford.sco"));
  Seconds(0.2f);
  c_GM_vehicle* const jeep = GM_vehicles.Get(0);
  GNT_players->local_character->link.EnterVehicle(jeep, 0, 0);
  GAM_VAR_Start();
  Seconds(0.5f);
  // An empty list stands for a file dialog that was cancelled. The recording must survive this and
  // the No that follows, because the stops below still have to save it.
  desk::PickFile({});
  desk::Answer(IDNO);
  GAM_VAR_Stop();
  // The first name cannot be written and the second can. Recording is not started again in
  // between, so drive.va can only come from the drive that was kept after the failure.
  for (const char* file : {"vehanm\\blocked.va", "vehanm\\drive.va"}) {
    desk::PickFile({file});
    GAM_VAR_Stop();
  }
  EXPECT_TRUE(Has("vehanm/drive.va.manm"));

  desk::PickFile({"vehanm\\drive.va"});
  ClickIn("#240", {IDOK});
  GAM_VAP_Start();
  // The recording ran for half a second, and its playback must be as long, give or take 0.05.
  EXPECT_NEAR(jeep->GetAnimLength(), 0.5f, 0.05f);

  GAM_VAR_Start();
  Seconds(0.2f);
  // Two rounds of answers are queued: Yes with a cancelled file dialog, then Yes with last.va.
  // Leaving the game must use up both before the second, unsaved drive is written.
  for (const char* file : {"", "vehanm\\last.va"}) {  // he thinks better of it, and is asked again
    desk::Answer(IDYES);
    desk::PickFile(*file ? std::vector<std::string>{file} : std::vector<std::string>());
  }
  GAM_LeaveGame();
  EXPECT_TRUE(Has("vehanm/last.va"));
}

TEST_F(Tools, MotionFilesAreConvertedOnceThereIsASkeleton) {
  // A motion of one joint with one channel and two frames is enough for the converter.
  Put("g/weapons/a/Step.bvh",
      "HIERARCHY\nROOT Pelvis\n{\n OFFSET 0 0 0\n CHANNELS 1 Yposition\n}\nMOTION\nFrames: 2\nFrame Time: 1\n90\n91\n");
  ASSERT_TRUE(Start());
  GAM_ConvertBVHtoSTG();
  EXPECT_GT(Told("Failed to load default skeleton"), 0);
  // A character's model is copied to the place of the default skeleton. The same conversion that
  // has just failed must then succeed without a restart.
  ASSERT_TRUE(COM_CopyFile("g\\characters\\cup_sol01\\cup_sol01.bes", "g\\anims\\default_skelet.bes"));
  GAM_ConvertBVHtoSTG();
  EXPECT_TRUE(Has("g/weapons/a/step.stg"));
}

TEST_F(Tools, TextureOptimiserDeletesOnlyWhatIsRedundantOrMisplaced) {
  // Each path is paired with whether it must still exist after a Yes. twin.tga goes because its
  // dds lies beside it, stray.bmp because it lies directly in the level's folder. shared.tga
  // stays, since its dds is only in g.
  const std::pair<const char*, bool> stays[] = {
      {"levels/a/tex/twin.tga", false},       {"levels/a/tex/twin.dds", true},
      {"levels/a/tex/shared.tga", true},      {"g/shared.dds", true},
      {"levels/a/stray.bmp", false},          {"levels/a/data/b/level.tga", true},
      {"levels/a/data/b/tex/only.jpg", true}, {"levels/a/data/b/level.bmp", true}};
  for (const auto& file : stays) Put(file.first, "x");
  ASSERT_TRUE(Start());
  // The files are checked at the start of each round. The second check therefore proves that the
  // No of the first round deleted nothing.
  for (const int answer : {IDNO, IDYES}) {
    for (const auto& file : stays) EXPECT_TRUE(Has(file.first)) << file.first << " went without a Yes";
    ClickIn("IDD_GAM_TEXOPTIM", {1185, 1186, 1187});
    desk::Answer(answer);
    GAM_TexOptim();
  }
  EXPECT_EQ(Told("levels\\a\\stray.bmp\nlevels\\a\\tex\\twin.tga\n\nDelete these pictures?"), 2);
  for (const auto& [file, expected] : stays) EXPECT_EQ(Has(file), expected) << file;
  EXPECT_PRED2(Holds, Get("TexOptim_info.txt"), "DELETED: levels\\a\\tex\\twin.tga  (levels\\a\\tex\\twin.dds found)");
  EXPECT_PRED2(Holds, Get("TexOptim_errors.txt"), "dds not found: levels\\a\\tex\\shared.tga");
}

TEST_F(Tools, PatchHoldsWhatDiffersAndTellsWhatItLacks) {
  // The two versions of last.bin have the same size and differ only in their final byte, after
  // 1500000 equal ones. A comparison that stopped early would miss the change.
  const std::string large(1500000, 'a');
  Put("same.bin", large);
  Put("new/same.bin", large);
  Put("sub/last.bin", large + "1");
  Put("new/sub/last.bin", large + "2");
  Put("new/blocked", "x");
  // This turns out/blocked into a folder, so the new file of that name cannot be copied there.
  Put("out/blocked/by a folder", "");
  ASSERT_TRUE(Start());
  desk::OnDialog("IDD_PATCHER", [&](s_WND* dialog) {
    // The path climbs out of the written folder and comes back into it by name, so a source given
    // with dots has to work as well.
    desk::Type(dialog, 1193, ("..\\" + written.substr(written.rfind('/') + 1) + "\\new").c_str());
    desk::Type(dialog, 1057, "out");
    desk::Click(dialog, IDOK);
    // The three files under new are all checked, but same.bin is equal and blocked fails, which
    // leaves one copied.
    EXPECT_EQ(desk::Text(dialog, 1192), "copied / checked / total files :   1 / 3 / 3");
    desk::Click(dialog, IDCANCEL);
  });
  GAM_PatchDataCreate();
  EXPECT_EQ(Told("Not copied:\nblocked"), 1);
  EXPECT_FALSE(Has("out/same.bin"));
  // Compared inside EXPECT_TRUE so that a failure does not print one and a half million characters
  // twice.
  EXPECT_TRUE(Get("out/sub/last.bin") == large + "2");
}

TEST_F(Tools, ScriptsAreCompiledPastABrokenOneAndThenCleanedAway) {
  // The broken script stands beside a good one, whose compiled file must exist in the end. The
  // clean-up then removes the source b.c but has to keep b.scr.
  Put("ini/a.c", "this is no script");
  Put("ini/b.c", "int OnEvent(int* event) { return 1; }");
  ASSERT_TRUE(Start());
  GAM_RecompileAllScripts();
  EXPECT_EQ(Told("ini\\a.c("), 1);
  GAM_DeleteAll_SCC_MAX_PSD_C_SDB();
  EXPECT_FALSE(Has("ini/b.c"));
  EXPECT_TRUE(Has("ini/b.scr"));
}

TEST_F(Tools, CollisionsCalculatorGoesPastMissingScenes) {
  // The missing scene comes first, so the second is reached only if the calculator goes on after a
  // failure.
  Put("collist.txt", FMT_Text("COMP = levels\\gone.sco\nCOMP = %s\n", TEST_LEVEL));
  Put("levels/test/data/test/ldt/old.lcp", "x");
  Put("levels/test/data/test/scripts/level.c", "int OnEvent(int* event) { SC_message(\"played\"); return 1; }");
  ASSERT_TRUE(Start());
  GAM_RecompileAllScripts();
  desk::Answer(IDYES);
  GAM_CollisionsCalculator();
  EXPECT_EQ(Told("played"), 0);
  EXPECT_FALSE(Has("levels/test/data/test/ldt/old.lcp"));
  EXPECT_EQ(GAM_state, GAM_STATE_EDITOR);
  // Opening the scene normally makes the script speak. That gives the zero above its meaning: the
  // script works but was not run during the calculation.
  ASSERT_TRUE(ED_SCN_Init(TEST_LEVEL, 1, 0));
  EXPECT_GT(Told("played"), 0);  // it is the level's script
}

TEST_F(Tools, CollisionsCalculatorAsksForUnsavedWork) {
  ASSERT_TRUE(Start({"--editor", TEST_LEVEL}));
  ED_scene.MarkChanged();
  GAM_CollisionsCalculator();
  EXPECT_EQ(Told("collist.txt names no scene"), 1);
  Put("collist.txt", FMT_Text("COMP = %s\n", TEST_LEVEL));
  // Yes is for the first question and Cancel for the second. After that the scene must still be
  // open and still count as changed.
  for (const int answer : {IDYES, IDCANCEL}) desk::Answer(answer);
  GAM_CollisionsCalculator();
  EXPECT_EQ(GAM_loaded_file, TEST_LEVEL);
  EXPECT_TRUE(ED_SCN_ChangedFromSave());
}

TEST_F(Tools, RespawnPointsOfTheSampleMapAreFreeInGameAndEditor) {
  for (const char* task : {"--level", "--editor"}) {
    ASSERT_TRUE(Start({task, "levels\\ford\\ford.sco"}));
    Frames(5);
    ClickIn("IDD_GAM_WPTEST", {1039, IDCANCEL});
    GAM_AiArrayTester();
    // A run that tested nothing would also report no errors, so this check has to come with the
    // next one.
    EXPECT_FALSE(Holds(Get("mprespawns.txt"), "Tested respawns: 0")) << task;
    EXPECT_PRED2(Holds, Get("mprespawns.txt"), "Errors found: 0\n") << task;
    Stop();
  }
}

TEST_F(Tools, TheEdgeTestWantsOneAiBesideThePlayer) {
  ASSERT_TRUE(StartLevel());
  ClickIn("IDD_GAM_WPTEST", {1036, IDCANCEL});
  GAM_AiArrayTester();
  EXPECT_EQ(Told("Only 1 AI player"), 1);

  // A second character joins the local player, which gives the edge test the one it asked for
  // above.
  GM_CreateDefaultPlayer(0, 0);
  Seconds(0.2f);
  desk::OnDialog("IDD_GAM_WPTEST", [](s_WND* dialog) {
    desk::Click(dialog, 1036);
    EXPECT_EQ(desk::Text(dialog, 1181), "Testing finished, 4 edges tested");
    desk::Click(dialog, IDCANCEL);
  });
  GAM_AiArrayTester();
  EXPECT_EQ(Get("aiarraytest.txt"), "");
}

TEST_F(Tools, TheEdgeTestHasTimeForLongEdgesAndDoorsDoNotStopIt) {
  for (const char* level : {"levels\\ford\\ford.sco", "levels\\outpost\\outpost.sco"}) {
    ASSERT_TRUE(Start({"--level", level}));
    GM_CreateDefaultPlayer(0, 0);
    Seconds(0.2f);
    ClickIn("IDD_GAM_WPTEST", {1036, IDCANCEL});
    GAM_AiArrayTester();
    // Shows that the test really began; a refusal would also leave the report without a reason in
    // it.
    EXPECT_EQ(Told("Only 1 AI player"), 0);
    EXPECT_FALSE(Holds(Get("aiarraytest.txt"), "reason: 0")) << level;  // he was still under way
    Stop();
  }
}

TEST_F(Tools, FrameRatesAreStoredWithTheLevel) {
  const std::string path = "levels/test/data/test/fpstester.dat";
  ASSERT_TRUE(StartLevel());
  desk::OnDialog("IDD_GAM_FPSTEST", [](s_WND* dialog) {
    // A critical rate of 60 is refused as higher than the ok rate. The dialog stays open, 20 is
    // accepted, and 20 is the number that has to come back from the file.
    desk::Type(dialog, 1122, "17");
    desk::Type(dialog, 1123, "60");
    desk::Click(dialog, 1465);
    EXPECT_EQ(Told("critical > ok"), 1);
    desk::Type(dialog, 1123, "20");
    desk::Click(dialog, 1465);
  });
  GAM_FPS_Tester();
  ClickIn("IDD_GAM_FPSRESULT", {1467});
  EXPECT_TRUE(Until([] { return !GAM_FPSTEST_IsRunning(); }, 100));
  const size_t points = GAM_fps_test.points.size();
  const std::string stored = Get(path);
  ASSERT_GT(points, 0u);
  // The file has 316 fixed bytes and 36 for each point, so ten points would make 676.
  EXPECT_EQ(stored.size(), 316 + points * 36);
  ASSERT_TRUE(GAM_FPSTEST_Load());
  EXPECT_EQ(GAM_fps_test.critical, 20);
  EXPECT_FALSE(GAM_fps_test.visible);  // in a later game, until they are asked for
  GAM_fps_test.visible = 1;
  Frames(1);

  // This second run is broken off with Esc. It must neither open a menu nor replace the points of
  // the finished run.
  ClickIn("IDD_GAM_FPSTEST", {1465});
  GAM_FPS_Tester();
  Frames(2);
  Do("key Esc 0.1");
  Frames(2);
  EXPECT_FALSE(GAM_FPSTEST_IsRunning() || GM_menus.IsAnyOpen());
  EXPECT_EQ(GAM_fps_test.points.size(), points);

  // Twenty points of six rates make 120 values. The single 5 is 1 of 120, shown as less than one
  // percent; the twenty values of 5000 are 16.7 percent, shown as 16.
  GAM_fps_test.points.assign(20, {{}, {55, 55, 55, 55, 55, 5000}});
  GAM_fps_test.points[3].fps[0] = 5;
  EXPECT_PRED2(Holds, GAM_FPSTEST_Report(), "0-10fps: <1%\n10-20fps: 0%\n");
  EXPECT_PRED2(Holds, GAM_FPSTEST_Report(), "140 and more: 16%\n");

  // One file is a byte too short, the other has a changed first byte. Both must be refused, and
  // the critical rate then is 30, not the 20 of the good file.
  for (const std::string& bad : {stored.substr(0, stored.size() - 1), "\3" + stored.substr(1)}) {
    Put(path, bad);
    EXPECT_FALSE(GAM_FPSTEST_Load());
    EXPECT_EQ(GAM_fps_test.critical, 30);
  }
}

TEST_F(Tools, AKeyEndsTheLogosAndTheMainMenuFollows) {
  ASSERT_TRUE(Start({"--logos"}));
  Seconds(2);
  EXPECT_FALSE(GM_menus.IsMainOpen());
  Do("key Space");
  EXPECT_TRUE(Until([] { return GM_menus.IsMainOpen(); }, 1));
}

TEST_F(Tools, LogosFollowTheirScheduleAndEndEarly) {
  // An uncompressed TGA of one pixel: 18 bytes of header and 3 of colour. The length is explicit
  // because of the zero bytes.
  const std::string one_pixel("\0\0\2\0\0\0\0\0\0\0\0\0\1\0\1\0\x18\0abc", 21);
  for (int i = 0; i < 5; i++) Put(FMT_Text("g/textures/logo/logo%d.tga", i), one_pixel);
  ASSERT_TRUE(Start());
  GAM_LGS_init_info area = {0, 0, 800, 600};
  ASSERT_EQ(GAM_LGS_Init(&area), 0);
  GAM_LGS_DoTick(12);
  // The log already holds earlier drawing, so only what this one render adds is counted.
  const size_t before = Screen().Log().size();
  GAM_LGS_Render();
  EXPECT_EQ(Screen().Log().size() - before, 4u);
  EXPECT_FALSE(GAM_LGS_WholeDone());
  GAM_LGS_SetBreak(0);
  // The end is read after one more render, not straight after the break.
  GAM_LGS_Render();
  EXPECT_TRUE(GAM_LGS_WholeDone());
  GAM_LGS_Release();
}
