/*
 * Plays through the animation editor and its window of faces by working their controls. A test
 * queues the file or the answer that a dialog will want, then clicks the button that opens it. The
 * results are read from the list rows, from the editor's own state, from the event file on disk or
 * from the sounds of a test game. Closing the editor makes its window handle stale, so a test that
 * opens it again has to find the window anew.
 */
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "engine/render/i3d_driver.h"
#include "engine/scene/barriers.h"
#include "engine/skeleton/attached_nodes.h"
#include "engine/skeleton/face_sets.h"
#include "engine/sound/sounds.h"
#include "game/characters/camera/camera.h"
#include "game/characters/player.h"
#include "game/editor/selection/journal.h"
#include "game/editor_tools/animation_editor/editor.h"
#include "game/players/objects.h"
#include "host/main_window.h"
#include "tests/drive/played_game.h"

namespace {

using t_Rows = std::vector<std::string>;

class AnimationEditor : public c_PlayedGame {
 protected:
  void SetUp() override {
    ASSERT_TRUE(Start({"--editor", TEST_LEVEL}));
    GAM_SwitchToAnimEditor();
    window = desk::Find("IDD_ED_ANIMEDITOR");
    ASSERT_TRUE(window);
    Frames(2);
  }
  void AddAnimation() {
    desk::PickFile({"g\\anims\\specials\\s040.stg"});  // 3 seconds
    desk::Click(window, 1041);
  }
  // The handler is set before the click, because the dialog opens within it. It works on copies of
  // the arguments. The bone is a row of the dialog's list: 0 is the left foot and 1 the right.
  void AddStep(const char* time, int bone, int button = IDOK) {
    desk::OnDialog("IDD_ED_ANIMED_EVENTPROPS", [=](s_WND* dlg) {
      desk::Choose(dlg, 1056, 1);
      desk::Choose(dlg, 1055, 1);
      desk::Choose(dlg, 1133, bone);
      desk::Type(dlg, 1053, time);
      desk::Click(dlg, button);
    });
    desk::Click(window, 1046);
  }
  void Delete(int answer) {
    desk::Answer(answer);
    desk::Click(window, 1047);
  }
  // Loads the file into a table of its own, so it shows what was really saved and not what the
  // window holds.
  static std::vector<s_ED_AnmEvent> StoredEvents() {
    c_ED_ANM_stg table;
    table.LoadEvents("g\\anims\\specials\\s040.sto");
    return table.events;
  }
  // Looks through the sound buffers for one in use with the step's sound. It tells only about this
  // moment, so tests poll it.
  static bool StepSounds() {
    u32 count = 0;
    const s_SNDS_BufferInfo* list = nullptr;
    SNDS_Debug_GetBufferInfo(&count, &list);
    return std::any_of(list, list + count, [](const auto& buffer) { return buffer.used && buffer.sound == 5001; });
  }
  s_WND* OpenFaces() {
    desk::Click(window, 1074);
    return desk::Find("#244");
  }

  s_WND* window = nullptr;
};

TEST_F(AnimationEditor, EventsAreSavedAtEachEditAndCanBeReverted) {
  AddAnimation();
  // Adding the same animation again must not give a second row.
  AddAnimation();
  EXPECT_EQ(desk::Rows(window, 1124), t_Rows{"s040.stg [0] * !"});
  AddStep("1", 0);
  AddStep("2", 0, IDCANCEL);
  // The animation lasts 3 seconds, so 99 is cut down to its end, as the stored time shows below.
  // The step before was cancelled and leaves no event.
  AddStep("99", 1);
  EXPECT_EQ(desk::Rows(window, 1126), (t_Rows{"step | step | left foot", "step | step | right foot"}));
  const std::vector<s_ED_AnmEvent> stored = StoredEvents();
  ASSERT_EQ(stored.size(), 2u);
  EXPECT_EQ(std::tuple(stored[0].surface, stored[1].surface, stored[1].bone), std::tuple(1u, 2u, 36u));
  EXPECT_NEAR(stored[1].time, 3, 0.05f);

  desk::Click(window, 1056);
  AddAnimation();
  EXPECT_EQ(desk::Rows(window, 1124), t_Rows{"s040.stg [2]"});
  desk::Choose(window, 1126, 1);
  Delete(IDNO);
  EXPECT_EQ(StoredEvents().size(), 2u) << "it would be gone from all levels";
  Delete(IDYES);
  // The second deletion works without choosing a row again.
  Delete(IDYES);
  EXPECT_TRUE(StoredEvents().empty()) << "the last deletion counts too";
  desk::Click(window, 1055);
  EXPECT_EQ(StoredEvents().size(), 2u);

  desk::Choose(window, 1126, 0);
  desk::Click(window, 1051);
  // The window is closed right after the typing, with no button to confirm the time, and 1.5 must
  // still reach the file.
  desk::Type(window, 1052, "1.5");
  Frames(1);
  desk::Click(window, IDCANCEL);
  EXPECT_FALSE(desk::Find("IDD_ED_ANIMEDITOR"));
  EXPECT_EQ(StoredEvents()[0].time, 1.5f);

  GAM_SwitchToAnimEditor();
  window = desk::Find("IDD_ED_ANIMEDITOR");
  AddAnimation();
  // Going back to the game's own events asks first. It leaves none, and the revert below brings
  // back the two.
  desk::Answer(IDYES);
  desk::Click(window, 1060);
  EXPECT_EQ(desk::Rows(window, 1124), t_Rows{"s040.stg [0] * !"}) << "the game's own";
  desk::Click(window, 1055);
  EXPECT_EQ(StoredEvents().size(), 2u) << "also that can be taken back";
}

TEST_F(AnimationEditor, PlaybackLoopsSoundsEventsAndPosesTheCharacter) {
  AddAnimation();
  AddStep("0.1", 0);
  // Playing starts 0.1 before the end and the event lies 0.1 after the start, so 0.2 seconds of
  // animation pass until it sounds. At half speed that takes 0.4 seconds: silence at 0.3, and the
  // step before 0.6.
  desk::Type(window, 1052, "2.9");
  desk::Type(window, 1053, "50");
  desk::Click(window, 1036);
  Seconds(0.3f);
  EXPECT_FALSE(StepSounds());
  EXPECT_TRUE(Until(StepSounds, 0.3f));
  EXPECT_EQ(desk::State(window, 1126), 0);

  desk::Click(window, 1049);
  desk::Click(window, 1038);
  // If it were still playing, half a second would move the time away from 0.
  Seconds(0.5f);
  EXPECT_EQ(ED_animed.time, 0);
  EXPECT_EQ(desk::State(window, 1126), -1);

  desk::Click(window, 1037);
  desk::Slide(window, 1092, 500);
  desk::PickFile({"g\\characters\\cup_arvn01\\cup_arvn01.bes"});
  desk::Click(window, 1042);
  Frames(2);
  c_Vector3 pelvis;
  // The low pelvis proves that the body loaded just now takes the pose of the animation.
  ASSERT_TRUE(SKE_GetBoneEndLoc(ED_animed.body.iske->skelet, SKE_PELVIS, &pelvis));
  EXPECT_LT(pelvis.z, 0.7f) << "he kneels";
  EXPECT_EQ(ED_animed.body.iske->attached.size(), 1u) << "the new body holds the weapon";
}

TEST_F(AnimationEditor, AChangedFaceGoesIntoTheSetThatWasShown) {
  s_WND* const faces = OpenFaces();
  const t_Rows names = desk::Rows(faces, 1011);
  ASSERT_GT(names.size(), 2u);
  // The slider counts in thousandths, so 1500 is a weight of 1.5.
  desk::Slide(faces, 1007, 1500);
  desk::Click(faces, 1019);
  EXPECT_EQ(desk::Text(faces, 1494), "1.500");
  EXPECT_EQ(ED_animed.body.iske->xic->weight[1], 1.5f);
  // Cancel keeps the first set shown. With Yes the change is stored under that set's name, not
  // under the one being chosen, and the set moves to the end of the list.
  desk::Answer(IDCANCEL);
  desk::Choose(faces, 1011, 2);
  EXPECT_EQ(desk::State(faces, 1011), 0);
  desk::Answer(IDYES);
  desk::Choose(faces, 1011, 2);
  EXPECT_EQ(desk::Text(faces, 1134), names[2]);
  EXPECT_EQ(desk::Rows(faces, 1011).back(), names[0]);

  desk::Click(window, IDCANCEL);  // the faces stay without a character
  desk::Click(faces, 1014);
  // The sets have unsaved changes, so closing the program has to ask, and Cancel must keep it
  // running even though the editor's window is already closed.
  desk::Answer(IDCANCEL);
  SendMessage(I3D_driver->MainWindow(), WM_CLOSE, 0, 0);
  ASSERT_TRUE(session->Frame()) << "the program ends, and nobody has asked";
  desk::Click(faces, 1015);
  // The name is given without an extension, and the file gets .dat.
  desk::PickFile({"copy"});
  desk::Click(faces, 1508);
  EXPECT_TRUE(FS_FileExists("copy.dat"));
  EXPECT_FALSE(FACE_FindSet(names[2].c_str()));
  EXPECT_EQ(FACE_FindSet(names[0].c_str())->weights[1], 1.5f);
  EXPECT_EQ(FACE_FindSet(names[0].c_str())->flags, 4u);
}

TEST_F(AnimationEditor, TheSceneCanBeSavedOnTheWayOut) {
  // Without a change there would be nothing to ask about, and the Yes would prove nothing.
  ED_scene.MarkChanged();
  desk::Answer(IDYES);
  EXPECT_TRUE(MayGiveUpScene());
  EXPECT_FALSE(ED_SCN_ChangedFromSave());
}

TEST_F(AnimationEditor, ABrokenFaceFileCostsNoWork) {
  s_WND* const faces = OpenFaces();
  desk::Type(faces, 1134, "wink");
  desk::Click(faces, 1485);
  std::vector<u8> cut = FACE_WriteSets({{"one"}, {"two"}});
  // One byte short, so that the file can't be read to its end.
  ASSERT_TRUE(fwriteall_safe("cut.dat", cut.data(), cut.size() - 1));
  // No gives up the unsaved set for the file, but the file turns out to be broken, so the set must
  // still be there afterwards.
  desk::Answer(IDNO);
  desk::PickFile({"cut.dat"});
  desk::Click(faces, 1507);
  EXPECT_EQ(desk::Rows(faces, 1011).back(), "wink");
  // Cancel must leave the window open, with the set still unsaved.
  desk::Answer(IDCANCEL);
  SendMessage(faces, WM_CLOSE, 0, 0);
  ASSERT_TRUE(desk::Find("#244"));
  desk::Answer(IDYES);
  desk::Click(faces, 1016);  // still asks, and saves to the file it had
  EXPECT_TRUE(FACE_FindSet("wink"));
}

TEST_F(AnimationEditor, EachOfTwoEventsAtOneTimeCanBeEditedAndDeleted) {
  AddAnimation();
  // With equal times an event can't be told apart by its time, only by its place in the list.
  AddStep("1.23456", 0);
  AddStep("1.23456", 1);
  AddStep("1.23456", 2);
  desk::Choose(window, 1126, 1);
  // The frames give the editor the chance to move the choice to another event of the same time,
  // which it must not do.
  Frames(2);
  desk::OnDialog("IDD_ED_ANIMED_EVENTPROPS", [](s_WND* dlg) {
    desk::Choose(dlg, 1055, 0);
    desk::Click(dlg, IDOK);
  });
  desk::Click(window, 1048);
  desk::Choose(window, 1126, 2);
  Frames(2);
  Delete(IDYES);
  EXPECT_EQ(desk::Rows(window, 1126), (t_Rows{"step | step | left foot", "step | none | right foot"}));
}

TEST_F(AnimationEditor, AnEventMadeHereSoundsInTheNextTestGame) {
  static constexpr u32 STEP = 5001;
  // Leaves the editor, lets a player stand for five seconds of a test game and counts his steps,
  // then opens the editor again. The history is emptied first, so sounds from his arrival don't
  // count, and the window is looked up anew because the old one was closed.
  const auto steps_while_standing = [this] {
    GAM_SwitchToAnimEditor();
    GAM_Manager_F8pressed();
    Seconds(2);
    GM_CreateDefaultPlayer(1, 0);
    Seconds(0.5f);
    PLT_SND_TakeHistory();
    Seconds(5);
    const auto steps = std::ranges::count(PLT_SND_TakeHistory(), STEP, &s_PLT_Sound::sound);
    GAM_Manager_F8pressed();
    Frames(2);
    GAM_SwitchToAnimEditor();
    window = desk::Find("IDD_ED_ANIMEDITOR");
    return steps;
  };
  // Standing makes no steps of its own, so those counted at the end can only come from the new
  // event.
  EXPECT_EQ(steps_while_standing(), 0);
  desk::Click(window, 1050);
  const size_t all = desk::Rows(window, 1124).size();
  desk::Click(window, 1040);
  EXPECT_EQ(desk::Rows(window, 1124).size(), all - 1);
  desk::PickFile({"g\\anims\\system\\a000_stand.stg"});
  desk::Click(window, 1041);
  AddStep("0.5", 0);
  EXPECT_GT(steps_while_standing(), 0);
}

TEST_F(AnimationEditor, WhatIsGivenToTheClimbingOfAFenceIsHeard) {
  desk::PickFile({"g\\anims\\baranims\\low_wall.stg"});
  desk::Click(window, 1041);
  AddStep("0.5", 0);
  GAM_SwitchToAnimEditor();
  ASSERT_TRUE(ED_SCN_Open("levels\\ford\\ford.sco"));
  GAM_Manager_F8pressed();
  Seconds(1);
  GM_CreateDefaultPlayer(1, 0);
  Frames(5);
  const s_sphere near{{-18, 9, 0}, 3};
  const c_Vector3 east{1, 0, 0};
  int side = 0;
  c_Vector3 target;
  // Searches within 3 of the given point for something to climb towards the east. The side and the
  // target it fills in are what the move needs to start.
  c_BARANIM* const fence = COM_BARANIM_Get(&near, &side, &target, &east, 0.5f);
  ASSERT_TRUE(fence && GM_LocalCharacter()->StartBarMove(fence, static_cast<u32>(side), target, nullptr));
  PLT_SND_TakeHistory();
  Seconds(1);
  // The event at 0.5 seconds falls into the one second played, and it must sound once and not
  // again in later frames.
  EXPECT_EQ(std::ranges::count(PLT_SND_TakeHistory(), 5001u, &s_PLT_Sound::sound), 1);
  GAM_Manager_F8pressed();
}

TEST_F(AnimationEditor, TheCharacterDressesSpeaksAndPullsFaces) {
  desk::PickFile({"g\\equipments\\belt.ini"});
  desk::Click(window, 1058);
  Frames(1);
  EXPECT_EQ(ED_animed.body.iske->attached.size(), 2u) << "pouch and weapon";
  // An empty choice takes the belt off, and the 0 typed below takes the weapon, so nothing stays
  // attached.
  desk::PickFile({});
  desk::Click(window, 1058);
  desk::Type(window, 1127, "0");
  Frames(1);
  EXPECT_TRUE(ED_animed.body.iske->attached.empty());

  // Half a unit in front of him at the height of his head, turned round to look at his face.
  GAM_free_camera.position = ED_animed.place + c_Vector3(0, 0.5f, 1.64f);
  GAM_free_camera.yaw = PI;
  GAM_free_camera.pitch = 0;
  // Pictures are compared byte by byte, so anything else that moved in view would count as a
  // difference too.
  const auto picture = [this] {
    Screen().SetRaster(1);
    Frames(1);
    Screen().SetRaster(0);
    std::vector<u8> bytes;
    EXPECT_TRUE(Screen().SaveScreenshot("face.bmp") && FS_ReadAll("face.bmp", &bytes));
    return bytes;
  };
  s_WND* const faces = OpenFaces();
  Frames(2);
  const std::vector<u8> calm = picture();
  desk::Slide(faces, 1009, 1000);
  EXPECT_TRUE(picture() != calm) << "he winks";
  desk::Click(faces, 1100);
  // Proves that a face at rest gives the same picture again. Without that, the differences found
  // before and after would mean nothing.
  ASSERT_TRUE(picture() == calm);
  desk::Click(window, 1075);
  Seconds(0.2f);
  EXPECT_TRUE(picture() != calm) << "he speaks";
}

}  // namespace
