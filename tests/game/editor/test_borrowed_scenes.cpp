// Each way to start a game from the editor and each way to end it: the designer has the same scene afterwards, unsaved
// changes and undo steps included.
#include "engine/core/calling_off.h"
#include "engine/desktop/controls.h"
#include "engine/net/winsock.h"
#include "engine/scene/scene_events.h"
#include "game/characters/camera/camera.h"
#include "game/core/frame_time.h"
#include "game/core/level_folder.h"
#include "game/core/running_game.h"
#include "game/frame/frame.h"
#include "game/frame/level_start.h"
#include "game/frame/manager.h"
#include "game/frame/menu_slots.h"
#include "game/frame/save_and_load.h"
#include "game/level/save_format.h"
#include "game/menus/screens.h"
#include "game/net/core/network_game.h"
#include "game/players/who_plays.h"
#include "game/scene/ai_array_nodes.h"
#include "tests/drive/machine.h"
#include "tests/drive/multiplayer.h"
#include "tests/game/editor/designer.h"

// Leaves the yard for a game, or for a load that fails or is called off, and compares the
// SceneBytes taken beforehand with what the editor holds afterwards. Plays is the condition
// awaited after a start; the end of a game is awaited as the editor state with no load running.
// The saved games have to be made by MakeSaves before Load can use them, and SpoilAreas turns the
// open level into one that is refused. LeftForAServer adds a second machine, for leaving the yard
// by joining a game there.
class BorrowedScenes : public c_Designer {
 protected:
  static constexpr const char *OF_YARD = "saves\\yard.k3g", *OF_RANGE = "saves\\range.k3g";
  struct s_Way {
    const char* name;
    std::function<void()> go;
  };

  static bool Plays() { return GAM_IsGameMode() && !GAM_IsLevelLoading() && GAM_ED_GetNumEntities() > 0; }
  void Press(const char* keys) {
    ED_FocusView();
    Do(std::string("press ") + keys);
    Frames(1);
  }
  // Begins and ends in the editor. The range is loaded from within the game of the yard, so the
  // last F8 has to lead back past the range to the yard.
  void MakeSaves() {
    Press("F8");
    ASSERT_TRUE(Until(Plays));
    Frames(5);
    ASSERT_TRUE(GAM_SAV_Save(OF_YARD, nullptr));
    ASSERT_TRUE(ED_SCN_Init("levels\\range\\range.sco", 1, 0));
    ASSERT_TRUE(Until(Plays));
    Frames(5);
    ASSERT_TRUE(GAM_SAV_Save(OF_RANGE, nullptr));
    Press("F8");
    ASSERT_TRUE(Until([] { return GAM_state == GAM_STATE_EDITOR && !GAM_IsLevelLoading(); }));
  }
  // Swapping the first two corners makes an area cross itself: a square A B C D becomes B A C D,
  // whose sides A C and D B intersect.
  static void SpoilAreas() {
    for (u32 i = 1; i < ED_ent_list.count; i++)
      if (s_AIA_PolyData* const area = ED_AIARRAY_GetPoly(ED_ent_list.GetNod(i)))
        std::swap(area->vertices[0], area->vertices[1]);
  }
  static void Load(const char* save) {
    desk::PickFile({save});
    GAM_SAV_DoLoad();
  }
};

TEST_F(BorrowedScenes, AreAsTheyWereSavedWhenTheirUnsavedStateIsGone) {
  // Taken before the dummy is made: once the file of the unsaved state is deleted during the game,
  // the scene as saved is what comes back, without the dummy.
  const std::string saved = SceneBytes();
  Do("menu Dummy");
  Frames(1);
  ASSERT_TRUE(ED_SCN_Init("levels\\range\\range.sco", 1, 0));
  ASSERT_TRUE(Until(Plays) && FS_Delete("levels\\test\\yard_unsaved.sco"));
  Press("F8");
  Frames(2);
  EXPECT_EQ(GAM_loaded_file, YARD);
  EXPECT_TRUE(SceneIs(saved));
}

TEST_F(BorrowedScenes, ShowTheAreaThatKeepsThemFromStarting) {
  SpoilAreas();
  testing::internal::CaptureStdout();
  Press("F8");
  Frames(3);
  const std::string told = testing::internal::GetCapturedStdout();
  EXPECT_NE(told.find("yard.sco does not start: AI polygon \"floor\""), told.npos) << told;
  EXPECT_EQ(GAM_state, GAM_STATE_EDITOR);
  EXPECT_EQ(Selected(), t_Names{"floor"});
}

TEST_F(BorrowedScenes, ShowNothingWhereASavedGameOfAnotherLevelDoesNotStart) {
  // The saved game has to be made while the range still starts; spoiling and saving the level
  // afterwards is what makes loading it fail.
  MakeSaves();
  ASSERT_TRUE(ED_SCN_Open("levels\\range\\range.sco"));
  SpoilAreas();
  ASSERT_TRUE(ED_SCN_Save(GAM_loaded_file.c_str(), 0) && ED_SCN_Open(YARD));
  testing::internal::CaptureStdout();
  Load(OF_RANGE);
  Frames(3);
  const std::string told = testing::internal::GetCapturedStdout();
  EXPECT_NE(told.find("range.sco does not start: AI polygon"), told.npos) << told;
  EXPECT_EQ(GAM_loaded_file, YARD);
  // The faulty area belongs to the range, so nothing of the yard may be selected for it.
  EXPECT_EQ(Selected(), t_Names{});
}

TEST_F(BorrowedScenes, AreWhatIsSavedWhenTheWindowIsClosedWhileAnotherLevelLoads) {
  Do("menu Dummy");
  Frames(2);
  const std::string before = SceneBytes();
  // Returning true calls the load off, which is why ED_SCN_Init fails in the next line.
  COM_OnLongWork([](e_COM_WayOut way_out) { return way_out != COM_STAYS; });
  EXPECT_FALSE(ED_SCN_Init("levels\\range\\range.sco", 1, 0));
  // SendMessage returns when the window has dealt with the close, so the answer to its question
  // must lie ready beforehand.
  desk::Answer(IDYES);
  SendMessage(I3D_driver->MainWindow(), WM_CLOSE, 0, 0);
  EXPECT_EQ(GAM_loaded_file, YARD);
  EXPECT_TRUE(SceneIs(before));
  EXPECT_FALSE(ED_SCN_ChangedFromSave());
}

TEST_F(BorrowedScenes, ComeBackAsTheyWere) {
  WriteFile("ini\\mp\\settings\\mp_server.ini",
            FMT_Text("[srv.ip]\nparam0 = str, %s\n[srv.port]\nparam0 = int, 0, 65535, 19950\n",
                     ws::inet_ntoa(ws::htonl(TST_OwnAddress()))));
  Do("menu Dummy");
  Frames(2);
  // Taken with the dummy unsaved, so the comparisons below also show that this change survives.
  const std::string before = SceneBytes();
  MakeSaves();
  ASSERT_TRUE(SceneIs(before));
  const c_Vector3 eye = GAM_free_camera.position = {1, -9, 3};

  const s_Way starts[] = {
      {"F8", [&] { Press("F8"); }},
      {"a saved game of the scene", [] { Load(OF_YARD); }},
      {"a saved game of another level", [] { Load(OF_RANGE); }},
      {"a campaign", [] { GM_manager.StartCampaign("ini\\sp\\campaign1.txt", 0, false); }},
      {"several players",
       [] {
         desk::OnDialog("IDD_GM_MP2", [](s_WND* dialog) {
           desk::Choose(dialog, 1379, LST_Find(GetDlgItem(dialog, 1379), "ford - dm"));
           desk::Click(dialog, IDOK);
         });
         GM_MP_DebugStart(true);
       }},
  };
  const s_Way ends[] = {
      {"F8", [&] { Press("F8"); }},
      {"the mission is won", [] { GM_manager.EndMission({.type = GM_END_AT_ONCE}); }},
      {"a network error", [] { GNT_main.SetNetError(GNT_ERR_LEFT, 0); }},
      {"a saved game of another level, then F8",
       [&] {
         GAM_SAV_Load(OF_RANGE);
         Until(Plays);
         Press("F8");
       }},
  };
  const auto expect_scene = [&] {
    ASSERT_TRUE(Until([] { return GAM_state == GAM_STATE_EDITOR && !GAM_IsLevelLoading(); }, 60));
    Frames(2);
    EXPECT_FALSE(GM_menus.IsAnyOpen());
    EXPECT_TRUE(SceneIs(before));
    EXPECT_TRUE(IsNear(GAM_free_camera.position, eye));
    EXPECT_TRUE(ED_SCN_ChangedFromSave());
    EXPECT_EQ(GAM_loaded_file, YARD);
  };
  static bool leaves;  // by Esc while a level loads
  COM_OnLongWork([](e_COM_WayOut way_out) { return leaves && way_out == COM_BY_ESCAPE; });
  for (const s_Way& start : starts) {
    SCOPED_TRACE(start.name);
    desk::TakeLog();
    leaves = true;
    start.go();
    Frames(5);
    // Switched off before the wait, so that a load which brings the yard back is not broken off as
    // well.
    leaves = false;
    expect_scene();
    EXPECT_FALSE(WasTold("can't be opened") || WasTold("does not start"));
  }
  // Five starts by four ends, less the pair skipped below, make 19 games, one after the other from
  // the same unsaved yard.
  for (const s_Way& start : starts)
    for (const s_Way& end : ends) {
      SCOPED_TRACE(FMT_Text("%s, %s", start.name, end.name));
      // These names are compared as pointers to entries of the same arrays, so the several players
      // must stay at index 4 and the won mission at index 1.
      const bool several = start.name == starts[4].name;
      if (several && end.name == ends[1].name) continue;  // they have no mission
      start.go();
      ASSERT_TRUE(Until(Plays, 60));
      // Changed during the game to prove that neither change reaches the scene; a level without a
      // bed or a shower is passed over.
      if (s_NOD* const bed = Root("bed")) bed->pos->SetPos(1, 2, 3);
      if (s_BES_Event* const rain = COM_EVLIST_Find("shower")) rain->least_pause = FLT_MAX;  // as its script may
      Frames(5);
      EXPECT_TRUE(ED_SCN_ChangedFromSave()) << "who quits now is asked";
      end.go();
      expect_scene();
    }
  Press("Ctrl+Z");
  EXPECT_FALSE(SceneIs(before)) << "what was done before can still be taken back";
}

// Global, so that separate calls of server.Do work on the same program without capturing it.
static c_TST_Program served;  // on the other machine

class LeftForAServer : public BorrowedScenes {
 protected:
  c_TST_Machine server;
};

TEST_F(LeftForAServer, ComeBackWithTheirView) {
  ASSERT_TRUE(server.Do([ip = TST_OwnAddress()] { return served.Serve(ip, "dm", "", 50); }));
  const c_Vector3 eye = GAM_free_camera.position = {1, -9, 3};
  GAM_CmdLineJoin(TST_OwnAddress(), TST_GAME_PORT, "");
  EXPECT_TRUE(Until(
      [&] {
        // The server gets a frame at each poll, so that it can answer while this side waits.
        server.Do([] { served.session->Frame(); });
        return GAM_loaded_file != YARD && Plays();
      },
      60));
  Press("F8");
  EXPECT_EQ(GAM_loaded_file, YARD);
  EXPECT_TRUE(IsNear(GAM_free_camera.position, eye));
  EXPECT_TRUE(server.Do([] { return served.Stop(); }));
}
