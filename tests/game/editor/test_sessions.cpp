// Whole pieces of work, by the menus and keys of the program, judged by what the scene file would hold.
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>

#include "engine/core/messages.h"
#include "engine/core/texts.h"
#include "engine/desktop/controls.h"
#include "engine/desktop/loop.h"
#include "engine/script/script.h"
#include "game/characters/camera/camera.h"
#include "game/characters/player.h"
#include "game/core/level_folder.h"
#include "game/editor/menu_entry.h"
#include "game/editor/panel/insertable.h"
#include "game/editor/save_as.h"
#include "game/editor/selection/selection_properties.h"
#include "game/editor/test_game.h"
#include "game/editor/unsaved.h"
#include "game/editor_tools/ai_array_commands.h"
#include "game/frame/level_start.h"
#include "game/frame/manager.h"
#include "game/frame/menu_slots.h"
#include "game/menus/single/campaigns.h"
#include "game/menus/single/own_levels.h"
#include "game/players/who_plays.h"
#include "game/scene/scenes.h"
#include "game/weapons/weapon_system.h"
#include "tests/game/editor/designer.h"

// The tests give the editor whole steps by name, such as a menu entry or keys, and often compare
// the scene's bytes before and after. Step lets one frame pass so that the editor can work the
// step off. Press hands the keys to the view first; where a field must keep them, or a click has
// to win them, the tests call Step directly. Files, questions and dialogs are answered ahead
// through desk, and a question without a prepared answer counts as cancelled.
class Sessions : public c_Designer {
 protected:
  void Step(const std::string& step) {
    Do(step);
    Frames(1);
  }
  // Googletest allows one capture of the output at a time, so nothing called within a step may
  // start another.
  std::string Said(const std::string& step) {
    testing::internal::CaptureStdout();
    Step(step);
    return testing::internal::GetCapturedStdout();
  }
  void Press(const char* keys) {
    ED_FocusView();
    Step(std::string("press ") + keys);
  }
  void TypeIntoTransformPage(int field, const char* text) {
    desk::Type(Page(TAB_TRANSFORM), field, text);
    SendMessage(ED_win.page, WM_COMMAND, IDOK, 0);
    Frames(1);
  }
};

TEST_F(Sessions, UndoAndRedoGiveTheVerySameSceneBack) {
  Insert("house.bes", HOUSE, {-6, 3, 0});
  ED_selection.SelMoveBy({});  // its sectors take in what stands there
  ED_CreateEntity(ENT_LIGHT, 0, 1);
  ED_InsertBuiltIn(*ED_FindInsertable("Corner"));
  Entity("bed").Command(EC_SET_ROT, nullptr, {0.3f, -0.7f, 2});
  Entity("bed").Command(EC_SET_SCALE, nullptr, {2, 2, 2});
  Entity("door").Command(EC_SET_PARENT, nullptr, Root("bed"));
  const std::vector<s_ED_SelItem> selections[] = {
      {{Index("crate")}},
      {{Index("house")}},
      {{Index("Light")}, {Index("corner")}},
      {{Index("door")}, {Index("bed")}, ED_SEL_EntryOf(Root("window")->children.at(0))}};
  const std::function<void()> changes[] = {
      [&] { DragIn(MODE_MOVE, 273, 31); },
      [&] { DragIn(MODE_MOVE, 3, -37, SHIFT | CTRL); },
      [&] { DragIn(MODE_SCALE, 33, 0); },
      [&] {
        Press("R");
        Press("Y");
        Drag({400, 300}, {557, 300});
      },
      [&] {
        Press("R");
        Press("Left Shift+X");
        Drag({400, 300}, {329, 300});
      },
      [&] {
        desk::Type(Page(TAB_TRANSFORM), 1045, "73");
        TypeIntoTransformPage(1040, "33.3");
      },
      [&] {
        desk::OnDialog("#196", [](s_WND* dlg) {
          desk::Type(dlg, 1052, "-0.3");
          desk::Click(dlg, IDOK);
        });
        Press("T");
      },
  };
  for (const auto& selection : selections) {
    ED_selection.DeselectAll();
    for (const s_ED_SelItem& entry : selection) ED_selection.Select(entry);
    Frames(1);
    std::vector<std::string> scenes{SceneBytes()};
    for (const auto& change : changes) {
      change();
      // A change without effect must leave no undo step either, or the number of key presses below
      // would no longer match the scenes.
      if (SceneBytes() != scenes.back()) scenes.push_back(SceneBytes());
    }
    SCOPED_TRACE(Selected()[0]);
    EXPECT_GE(scenes.size(), std::size(changes));  // a drop may find no ground
    // The test of i also lowers it, so the first round compares with the last scene but one: one
    // undo back from the present.
    for (size_t i = scenes.size() - 1; i-- > 0;) {
      Press("Ctrl+Z");
      ASSERT_TRUE(SceneIs(scenes[i])) << "undone to " << i;
    }
    for (size_t i = 1; i < scenes.size(); i++) {
      Press("Ctrl+Y");
      ASSERT_TRUE(SceneIs(scenes[i])) << "redone to " << i;
    }
  }
}

TEST_F(Sessions, UndoTakesBackOnlyItsOwnShareOfWhatWasMovedOtherwiseSince) {
  Select({"crate"});
  TypeIntoTransformPage(1037, "4");
  {
    // While this object lives, moves make no undo step. Undo therefore takes back its own 2 along
    // x, from 4 to 2, and leaves the y of 6; redo adds the same 2 again.
    const s_ED_Unrecorded as_snapping_does;
    ED_selection.SelMoveBy({0, 1, 0});
  }
  ED_Undo();
  EXPECT_TRUE(IsNear(Place("crate"), {2, 6, 0}));
  ED_Redo();
  EXPECT_TRUE(IsNear(Place("crate"), {4, 6, 0}));
}

TEST_F(Sessions, NoPlaceIsSavedThatCouldNotBeOpenedAgain) {
  Select({"crate"});
  TypeIntoTransformPage(1037, "5000000");
  EXPECT_TRUE(IsNear(Place("crate"), CRATE));
  Entity("crate").Command(EC_SET_POS, nullptr, {1e5f, 0, 0});
  // A place of 100000 is accepted by itself. Kept under a parent with a scale of 0.01 along x it
  // would be about 100000 / 0.01 = 10 million in the parent's measure, more than the 5 million
  // refused above.
  Entity("bed").Command(EC_SET_SCALE, nullptr, {0.01f, 1, 1});
  ED_selection.SetParentOfSelected(static_cast<i32>(Index("bed")));
  Press("Ctrl+S");
  EXPECT_TRUE(ED_SCN_Open(YARD));
}

TEST_F(Sessions, ATestGamePlaysTheSceneAsItIsNowAndLeavesItSo) {
  for (const char* height : {"0", "-3"}) {
    Select({"floor"});
    TypeIntoTransformPage(1039, height);
    // The scene is only marked as saved, not written, so the file still has the old floor. On the
    // floor at -3 the crate has to fall by 3, which shows that the game runs with the scene as it
    // is in the editor.
    ED_scene.MarkSaved();
    const std::string before = SceneBytes();
    Press("M");
    Press("F8");
    EXPECT_STREQ(OSI_Get(), "") << "the editor's words are not the game's";
    Seconds(3);
    ASSERT_TRUE(GAM_IsGameMode());
    EXPECT_FALSE(desk::SeesCursor()) << "the mouse turns the player";
    EXPECT_NEAR(ED_NOD_WorldPos(Root("crate")->children.at(0)).z, atof(height) + 0.4, 0.1);
    // From here to the second F8 the game is disturbed in ways that must not reach the scene: a
    // moved node, another camera, a hidden node, a refused menu entry and a text that was never
    // confirmed.
    Root("bed")->pos->SetPos(1, 2, 3);  // as a script may
    const c_Vector3 eye = std::exchange(GAM_free_camera.position, {1, 2, 3});
    Root("window")->flags |= NF_NOT_RENDERED;
    Step("menu New scene");  // refused now
    ASSERT_TRUE(Root("crate"));
    desk::Type(Page(TAB_SCENE), 1059, "120");
    Page(TAB_WATER);
    Page(TAB_SCENE);
    Press("F8");
    EXPECT_TRUE(SceneIs(before));
    EXPECT_NE(desk::Text(ED_win.page, 1059), "120");
    EXPECT_FALSE(ED_SCN_ChangedFromSave());
    EXPECT_TRUE(IsNear(GAM_free_camera.position, eye)) << "the editor shows the same view again";
  }
}

TEST_F(Sessions, APageThatWasOpenedInATestGameGoesOnWithTheScene) {
  ED_InsertModel("g\\objects\\water.bes");
  Press("F8");
  Seconds(3);
  // The page is opened while the game runs and stays open when it ends; its list then has to name
  // the water of the scene.
  Page(TAB_WATER);
  Press("F8");
  EXPECT_EQ(desk::Rows(ED_win.page, 1445), t_Names{"WA"});
}

// Whoever dies in it has not saved before.
TEST_F(Sessions, ATestGameBeginsAnewWithTheSceneAndNotWithItsFile) {
  // Makes the scene differ from its file, so that the two can be told apart after the restart. The
  // undo at the end shows that the steps from before the game are still there.
  Step("menu Dummy");
  const std::string before = SceneBytes();
  Press("F8");
  Seconds(3);
  Root("bed")->pos->SetPos(1, 2, 3);
  GM_manager.RestartMission();
  Seconds(3);
  ASSERT_TRUE(GAM_IsGameMode() && GAM_HasLocalPlayer());
  EXPECT_FALSE(IsNear(Place("bed"), {1, 2, 3}));
  Press("F8");
  EXPECT_TRUE(SceneIs(before));
  Press("Ctrl+Z");
  EXPECT_FALSE(SceneIs(before));
}

TEST_F(Sessions, UnsavedWorkLiesInAFileOfItsOwnUntilItIsSaved) {
  const char* const kept = "levels\\test\\yard_unsaved.sco";
  Step("menu Dummy");
  Seconds(70);
  EXPECT_TRUE(FS_FileExists(kept));
  Press("Ctrl+S");
  EXPECT_FALSE(FS_FileExists(kept));
  EXPECT_EQ(ED_UNSAVED_GetNews(), "");
}

// SetUp does nothing here, so that no editor is running when the test forks; each process opens
// its own.
class KilledEditor : public c_Designer {
  void SetUp() override {}
};

TEST_F(KilledEditor, LosesOnlyTheLastMinuteAndNothingToAnotherOne) {
  int at_work[2];
  ASSERT_EQ(pipe(at_work), 0);
  const pid_t designer = fork();
  if (!designer) {
    Open();
    Do("menu Dummy");
    Frames(1);
    // Noted before the wait, so it is the state that the kept copy holds. The second Dummy comes
    // after the copy and is the part that may be lost.
    WriteFile("before.bin", SceneBytes());
    Seconds(70);
    Do("menu Dummy");
    // An empty string still has its terminating zero, and that one byte tells the parent that the
    // child is ready. The child then waits for good, as it must neither return into the test
    // runner nor tidy up before it is killed.
    EXPECT_EQ(write(at_work[1], "", 1), 1);
    for (;;) pause();
  }
  // With its own writing end closed, the parent's read returns 0 if the child ends early, instead
  // of waiting forever.
  close(at_work[1]);
  char begun = 0;
  ASSERT_EQ(read(at_work[0], &begun, 1), 1);
  // A yes is ready, but nothing may come of it: the kept work belongs to the editor that is still
  // running.
  desk::Answer(IDYES);
  Open();  // beside the first one, who needs what he has kept
  EXPECT_FALSE(ED_SCN_ChangedFromSave());
  EXPECT_EQ(Stop(), EXIT_GOOD);

  kill(designer, SIGKILL);
  int status = 0;
  ASSERT_TRUE(waitpid(designer, &status, 0) == designer && WIFSIGNALED(status));
  Open();  // and is ended before he has answered
  EXPECT_EQ(Stop(), EXIT_GOOD);
  desk::Answer(IDYES);  // to go on with it
  Open();
  EXPECT_TRUE(SceneIs(ReadFile("before.bin")));
  // The work comes back under the name of its scene and still counts as unsaved, since the scene
  // file doesn't have it.
  EXPECT_EQ(GAM_loaded_file, YARD);
  EXPECT_TRUE(ED_SCN_ChangedFromSave());
}

TEST_F(Sessions, ATestGameHasItsPlayerAndWhoeverACommonScriptMakes) {
  ED_CreateEntity(ENT_PLAYER, 0, 0);
  ED_selection.ComSel_SetPL_Script("guard");  // the level has none of that name
  Press("F8");
  Seconds(3);
  EXPECT_EQ(GNT_players->players.size(), 2u);
  EXPECT_TRUE(GAM_HasLocalPlayer());
  Press("F8");
}

TEST_F(Sessions, ALevelWithoutAPlayerBeginsWhereTheEditorLookedWhenItWasSaved) {
  const c_Vector3 eye{-7, -9, 3};
  ED_menu_name = "Yard";
  Select({"player"});
  Press("Delete");
  ED_CreateEntity(ENT_PLAYER, 0, 0);
  ED_selection.ComSel_SetPL_Script("guard");  // whose place is his own
  // The place of this camera is saved with the scene. The level is then played after a new start,
  // as one of the own campaigns, and the player begins at the camera's x and y but at height 0.
  GAM_free_camera.position = eye;
  Frames(2);
  Press("Ctrl+S");
  ASSERT_EQ(Stop(), EXIT_GOOD);

  ASSERT_TRUE(Start());
  s_GMENU_Campaigns campaigns;
  campaigns.Load();
  const auto own = std::ranges::find_if(campaigns.all, [](const c_GM_Campaign& campaign) { return campaign.is_own; });
  ASSERT_NE(own, campaigns.all.end());
  GM_manager.StartCampaign(*own, 0, true);
  ASSERT_TRUE(Until([] { return GNT_players->local_character != nullptr; }));
  EXPECT_TRUE(IsNear(GNT_players->local_character->pos, {eye.x, eye.y, 0}, 0.1f));
}

TEST_F(Sessions, ListsSelectAndHideByName) {
  desk::OnDialog("IDD_SELECT", [](s_WND* dlg) {
    for (const char* part : {"DOO", "bed", "lamp"}) {
      desk::Type(dlg, 1052, part);
      desk::Click(dlg, 1039);
    }
    desk::Choose(dlg, 1244, 0, false);  // not the lamp
    desk::Click(dlg, IDOK);
  });
  Press("Home");
  EXPECT_EQ(Selected(), (t_Names{"bed", "door"}));
  desk::OnDialog("IDD_SELECT", [](s_WND* dlg) {
    desk::Type(dlg, 1052, "lamp");
    EXPECT_EQ(desk::Rows(dlg, 1244), (t_Names{"lamp", "bed", "door"})) << "what is marked stays in sight";
    // Confirmed with a name still typed, the list gives what matches it, and the marks on bed and
    // door are dropped.
    desk::Click(dlg, IDOK);
  });
  Press("Home");
  EXPECT_EQ(Selected(), t_Names{"lamp"});

  // The lamp and the shower are hidden by their kind, the crate by its name. Saving and opening
  // again shows that the file remembers both; what is hidden counts as locked.
  desk::OnDialog("IDD_HIDE", [](s_WND* dlg) {
    for (const char* kind : {"lights", "rain"}) desk::Choose(dlg, 1244, LST_Find(GetDlgItem(dlg, 1244), kind), 0);
    desk::Choose(dlg, 1245, LST_Find(GetDlgItem(dlg, 1245), "crate"));
    desk::Click(dlg, IDOK);
  });
  Press("Ctrl+H");
  Press("Ctrl+S");
  Step("menu New scene");
  desk::PickFile({YARD});
  Press("Ctrl+O");
  for (const char* name : {"lamp", "shower", "crate", "door"})
    EXPECT_EQ(Entity(name).IsLocked(nullptr), name != std::string("door")) << name;
}

TEST_F(Sessions, NoWorkIsDroppedWithoutAQuestion) {
  Step("menu Dummy");
  Step("menu New scene");  // nobody answers: cancelled
  EXPECT_TRUE(Root("crate"));
  Step("menu Quit");  // likewise
  EXPECT_TRUE(PumpMessages());
  desk::Answer(IDNO);
  Step("menu New scene");
  EXPECT_FALSE(Root("crate"));

  desk::PickFile({"g\\objects\\crate.bes"});
  Step("menu Model");
  // Yes leads to the choice of a file, and choosing none has to call off the new scene as well, or
  // the crate would be lost.
  desk::Answer(IDYES);
  desk::PickFile({});
  Step("menu New scene");  // to be saved, but under no name
  desk::PickFile({"levels\\test\\mine"});
  Press("Ctrl+S");
  Step("menu Dummy");
  desk::Type(Page(TAB_PROPERTIES), 1088, "mark");
  Step("menu Save scene");  // it has its name now; what was just typed counts
  ASSERT_TRUE(ED_SCN_Open("levels\\test\\mine.sco"));
  EXPECT_TRUE(Root("crate") && Root("mark"));
}

TEST_F(Sessions, ASceneIsSavedAsAnotherLevelWithAllThatBelongsToItOrNotAtAll) {
  Step("menu Dummy");
  const std::string before = SceneBytes();
  WriteFile("levels\\dale", "a file where a folder would have to be");
  WriteFile("levels\\cave\\cave.sco\\a", "a folder where the scene would have to be");
  // After a refusal the loaded file, the level's name and its folder must all still be those of
  // the yard; a partly changed state would send the next save elsewhere.
  for (const char* place : {"levels\\dale\\dale", "levels\\cave", "/tmp/mine", "..\\mine", "mine\\mine", "c:\\mine"}) {
    desk::PickFile({place});
    const std::string said = Said("menu Save scene as...");
    EXPECT_TRUE(said.find("Cannot save scene") != said.npos || said.find("no place for a scene") != said.npos ||
                said.find("not among the game's files") != said.npos)
        << place << ": " << said;
    EXPECT_EQ(GAM_loaded_file, YARD);
    EXPECT_EQ(GAM_sub_level, "yard");
    EXPECT_EQ(GAM_LF_Get()[0], YARD);
    EXPECT_TRUE(SceneIs(before) && ED_SCN_ChangedFromSave());
  }
  Press("Ctrl+S");
  EXPECT_FALSE(ED_SCN_ChangedFromSave()) << "it can still be saved where it belongs";

  ED_CreateEntity(ENT_SCRIPT_HELPER, 0, 0);
  // Looks the node up anew each time, because saving, a test game or a redo may put another object
  // in its place.
  const auto area = [] { return static_cast<s_BES_ScrHelper*>(Root(Selected().at(0).c_str())->data); };
  area()->script = "levels\\test\\data\\yard\\scripts\\level.c";
  desk::PickFile({"levels\\hill"});
  Step("menu Save scene as...");
  const std::string its_own = "levels\\hill\\data\\hill\\scripts\\level.c";
  EXPECT_EQ(area()->script, its_own);
  const std::string script = "levels\\hill\\data\\hill\\scripts\\level.", program = ReadFile((script + "scr").c_str());
  EXPECT_EQ(program, ReadFile("levels\\test\\data\\yard\\scripts\\level.scr"));
  Press("F8");
  Seconds(2);
  Press("F8");
  EXPECT_EQ(area()->script, its_own) << "after a test game";
  const std::string name = Selected().at(0);
  // The step was recorded with the path in the yard's folder. Redo makes the helper again and has
  // to give it the path in the new level.
  Press("Ctrl+Z");
  EXPECT_FALSE(Root(name.c_str()));
  Press("Ctrl+Y");
  EXPECT_EQ(area()->script, its_own) << "a step from before";
  EXPECT_EQ(GAM_sub_level, "hill");
  Press("Ctrl+S");
  ASSERT_TRUE(ED_SCN_Open("levels\\hill\\hill.sco"));
  EXPECT_EQ(GAM_sub_level, "hill");

  desk::PickFile({"levels\\hill 1.2"});
  Step("menu Save scene as...");
  EXPECT_EQ(GAM_loaded_file, "levels\\hill 1.2\\hill 1.2.sco");

  // Over another level, whose belongings are kept like its scene, and stay where it can't be replaced.
  for (const char* text : {"first", "second", "third", "fourth"}) {
    WriteFile("levels\\dell\\data\\dell\\scripts\\level.scr", text);
    WriteFile("levels\\dell\\data\\dell\\scripts\\dell.scr", text);
    ASSERT_TRUE(ED_SCN_Open("levels\\hill\\hill.sco"));
    desk::Answer(IDYES);
    EXPECT_TRUE(ED_SCN_SaveAs("levels\\dell\\dell.sco"));
    EXPECT_EQ(ReadFile("levels\\dell\\data\\dell\\scripts\\level.scr"), ReadFile((script + "scr").c_str()));
    EXPECT_FALSE(FS_FileExists("levels\\dell\\data\\dell\\scripts\\dell.scr")) << "it would run there";
  }
  // The copies are numbered by age, and the newest has no number: after four saves the second text
  // has moved on to data3.
  for (const auto& [copy, text] : {std::pair("data", "fourth"), {"data2", "third"}, {"data3", "second"}})
    EXPECT_EQ(ReadFile(FMT_Text("levels\\dell\\backup\\dell\\%s\\scripts\\level.scr", copy).c_str()), text) << copy;
  ASSERT_TRUE(ED_SCN_Open("levels\\hill\\hill.sco"));
  WriteFile("levels\\cave\\data\\cave\\scripts\\level.scr", "another script");
  desk::Answer(IDYES);
  // The folder named cave.sco still stands in the way, so the save fails and must leave the
  // scripts that were there.
  EXPECT_FALSE(ED_SCN_SaveAs("levels\\cave\\cave.sco"));
  EXPECT_EQ(ReadFile("levels\\cave\\data\\cave\\scripts\\level.scr"), "another script");

  // The level's scripts are its own now, and the running editor takes over what changes in them.
  WriteFile((script + "c").c_str(), "int OnEvent(int *e) { return 1; }\n");
  Step("call GAM_RecompileAllScripts");
  EXPECT_NE(ReadFile((script + "scr").c_str()), program);
  EXPECT_TRUE(SCR_IsScriptCompiled((script + "scr").c_str()));
  WriteFile((script + "c").c_str(), "int OnEvent(int *e) { return x; }\n");
  EXPECT_NE(Said("call GAM_RecompileAllScripts").find("level.c(1,"), std::string::npos);
}

TEST_F(Sessions, ATestGameHasWeaponsAndTextsAsTheyAreNow) {
  constexpr u32 RIFLE = 22;
  const char* const source = "g\\weapons\\rifle\\rifle_script_3pv.c";
  c_tweap* const rifle = GM_weapons.GetTweap(RIFLE);
  rifle->Preload(false, false);
  WriteFile(source, ReadFile(source) + "int g_more;\n");
  EXPECT_TRUE(rifle->HasChangedScript());
  EXPECT_EQ(WTXT_Get(19999), std::u16string());
  WriteFile(TXT_FILE, "19999 Halt!\n");
  Press("F8");
  EXPECT_EQ(WTXT_Get(19999), std::u16string(u"Halt!"));
  EXPECT_FALSE(rifle->HasChangedScript());
  // A value other than 0 shows that the changed source was compiled and loaded, not merely
  // dropped.
  EXPECT_NE(rifle->script_3pv, 0u);
  Press("F8");
}

TEST_F(Sessions, KeysMoveTheToolbarAndEscCallsAToolOff) {
  s_WND* buttons = GetDlgItem(desk::Find("IDD_ED_TOOLBAR"), 134);
  Select({"crate"});
  Press("R");
  EXPECT_TRUE(TB_IsChecked(buttons, 40204));
  Press("Left Shift+Z");
  EXPECT_EQ(desk::Rows(ED_MainWindow(), 0).at(0), "RotateLZ");
  // Esc and a second Ctrl+A return to the mode before aligning, here rotation; M goes to its own
  // mode. M has to come last, because it leaves the rotation that the other two expect.
  const std::pair<const char*, i32> ways_out[] = {{"Esc", MODE_ROTATE}, {"Ctrl+A", MODE_ROTATE}, {"M", MODE_MOVE}};
  for (const auto& [way_out, mode] : ways_out) {
    Press("Ctrl+A");
    EXPECT_EQ(ED_mode.mode, MODE_ALIGN);
    Press(way_out);
    EXPECT_EQ(ED_mode.mode, mode);
    EXPECT_FALSE(GM_menus.IsAnyOpen());
  }
  GAM_ED_AIARRAY_Manager(AIA_COMMAND_CREATE_POLY, nullptr, nullptr);
  Press("M");
  EXPECT_EQ(Selected(), t_Names{"crate"}) << "a polygon without corners takes nothing along";
}

TEST_F(Sessions, TheTitleNamesTheSceneAndSaysWhatIsUnsaved) {
  Step("menu Dummy");
  EXPECT_EQ(std::string(Screen().Caption()).find("yard.sco * - "), 0u);
  Press("F8");
  Seconds(3);
  Press("F8");
  EXPECT_EQ(std::string(Screen().Caption()).find("yard.sco * - "), 0u) << "as before the test game";
  Step("call GAM_RecompileAllScripts");
  EXPECT_EQ(std::string(Screen().Caption()).find("yard.sco * - "), 0u) << "tools give it back";
  desk::Type(Page(TAB_PROPERTIES), 1088, "mark");
  Step("press Ctrl+S");  // while the field has the keys
  EXPECT_EQ(std::string(Screen().Caption()).find("yard.sco - "), 0u);
  EXPECT_TRUE(Root("mark"));
}

TEST_F(Sessions, AnOpenedBackupTakesThePlaceOfItsScene) {
  ED_menu_name = "The yard";
  Press("Ctrl+S");
  const std::string before = SceneBytes();
  Step("menu Dummy");
  // Saves without a change must not push older backups along: the first backup has to stay the
  // scene from before Dummy.
  for (int i = 0; i < 5; i++) Press("Ctrl+S");  // all but the first without a change
  for (const char* copy : {"levels\\test\\backup\\yard\\ks2_save_backup1.sco", "levels\\test\\yard_unsaved2.sco"}) {
    SCOPED_TRACE(copy);
    ASSERT_TRUE(FS_FileExists(copy) || ED_SCN_SaveCopy(copy));
    ASSERT_TRUE(ED_SCN_Open(copy));
    Frames(1);
    EXPECT_EQ(std::string(Screen().Caption()).find("yard.sco * - "), 0u);
    EXPECT_TRUE(SceneIs(before));
    Press("Ctrl+S");
    // Saving removes a copy of unsaved work, as the scene file now has it, but a backup stays.
    EXPECT_EQ(FS_FileExists(copy), std::string(copy).find("unsaved") == std::string::npos);
    EXPECT_EQ(GMENU_FindOwnLevel(YARD).name, "The yard") << "it stays in the game's menus";
    ASSERT_TRUE(ED_SCN_Open(YARD));
    EXPECT_TRUE(SceneIs(before));
  }
}

TEST_F(Sessions, ABackupKnowsWhichOfTheScenesInItsFolderItWas) {
  const std::string other = "levels\\test\\other.sco", yard = ReadFile(YARD);
  WriteFile(other.c_str(), yard);  // as a file manager copies it
  // Both scenes share the backup folder named yard. Two saves of the copied scene fill the two
  // newest backups with it, so opening the second and saving must write to other.sco and leave
  // yard.sco alone.
  for (int save = 0; save < 2; save++) {
    ASSERT_TRUE(ED_SCN_Open(other.c_str()));
    Step("menu Dummy");
    Press("Ctrl+S");
    EXPECT_EQ(ED_SCN_SceneOfCopy("levels\\test\\backup\\yard\\ks2_save_backup1.sco"), other);
  }
  ASSERT_TRUE(ED_SCN_Open("levels\\test\\backup\\yard\\ks2_save_backup2.sco"));
  Press("Ctrl+S");
  EXPECT_EQ(GAM_loaded_file, other);
  EXPECT_EQ(ReadFile(YARD), yard);
}

TEST_F(Sessions, TheViewHasTheMouseAndTakesTheKeysWithAClick) {
  const auto point = [&](POINT at, int buttons) {
    ClientToScreen(ED_MainWindow(), &at);
    desk::Mouse(at.x, at.y, buttons);
    Frames(1);
  };
  // Typing leaves the keys with this field. The click on the lamp has to take them, or the M below
  // would only be typed into it.
  desk::Type(Page(TAB_DATABASE), 1122, "tree");
  for (const int buttons : {1, 0}) point(Pixel(Place("lamp")), buttons);
  EXPECT_EQ(Selected(), t_Names{"lamp"});
  Step("press M");
  point({150, 100}, 1);
  // The drag ends outside the view. The release there must still count, or the lamp would follow
  // the mouse again when it comes back without a button.
  point({1000, 100}, 1);
  point({1000, 100}, 0);  // over the toolbar
  const c_Vector3 dropped = Place("lamp");
  point({400, 300}, 0);
  EXPECT_TRUE(dropped.x > 10 && IsNear(Place("lamp"), dropped));

  constexpr int SHIFT_KEY = 0x10, COLOUR = 1036;
  Screen().SetRaster(1);
  desk::Key(SHIFT_KEY, true);
  // With Shift held, the colour button starts a pick in the view; the sky then gives the light
  // more blue than red.
  desk::Click(Page(TAB_PROPERTIES), COLOUR);
  desk::Key(SHIFT_KEY, false);
  for (const int buttons : {0, 1, 0}) point({400, 50}, buttons);  // the sky
  EXPECT_GT(ED_selection.ComSel_GetLight_ColorB(), ED_selection.ComSel_GetLight_ColorR());
}
