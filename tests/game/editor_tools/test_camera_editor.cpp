/*
 * Drives the camera path editor of a running game through its window, simulated mouse and keys,
 * then checks the path data, the view and the files that come of it. The fixture starts the editor
 * on a test level, opens the window and makes a path named "first" that has no keys yet. Input
 * goes to the window or one of its pages, and frames or messages have to run before its effects
 * are read. Tests and editor share global state such as CAM_editor, CAM_lines and GAM_free_camera,
 * so the tests move the free camera before they make a path or look through the view.
 */
#include "engine/core/messages.h"
#include "engine/desktop/controls.h"
#include "engine/files/archive.h"
#include "engine/files/folders.h"
#include "engine/files/safe_file.h"
#include "engine/render/scene_draw.h"
#include "engine/scene/search.h"
#include "engine/sound/sounds.h"
#include "game/characters/camera/camera.h"
#include "game/core/host_menu.h"
#include "game/core/level_folder.h"
#include "game/editor/selection/entity_commands.h"
#include "game/editor_tools/camera_editor/editor.h"
#include "game/scene/entity_list.h"
#include "game/script/functions/nodes.h"
#include "tests/drive/played_game.h"

namespace {

using t_Rows = std::vector<std::string>;
constexpr int ENTER = 13, DELETE = 46, LEFT_SHIFT = 0xA0, LEFT_CTRL = 0xA2;

// The window handle is good only until the window closes. A test that sends WM_CLOSE has to call
// Open again before it uses the handle.
class CameraEditor : public c_PlayedGame {
 protected:
  void SetUp() override {
    ASSERT_TRUE(Start({"--editor", TEST_LEVEL}));
    // A new path begins where the free camera stands, so a key whose y and z are never typed lies
    // at y 0 and z 10. With yaw and pitch 0 the view runs along +y, which the expected directions
    // rely on.
    GAM_free_camera.position = {0, 0, 10};
    GAM_free_camera.yaw = GAM_free_camera.pitch = 0;
    Frames(2);
    Open();
    New("first");
  }
  void Open() {
    desk::MenuPick(HOST_CAMERA_EDITOR);
    Frames(1);
    window = desk::Find("#166");
  }
  void New(const char* name) {
    desk::Type(window, 1052, name);
    desk::Click(window, 1036);
  }
  // Turns to the tab before it hands back the page, so a call inside an argument list also brings
  // that page to the front.
  s_WND* Page(int page) {
    desk::Tab(window, 1327, page);
    return CAM_editor.pages[page];
  }
  // The frame bar has to move first, because the key is made at the frame it shows. The typed x
  // then goes to that new key, and counts only after Enter and once the waiting messages are
  // handled.
  void AddKey(i32 frame, const char* x) {
    desk::Slide(window, 1173, frame);
    desk::Click(Page(CAM_PAGE_KEYS), 1038);
    desk::Type(Page(CAM_PAGE_EDIT), 1052, x);
    desk::Press(ENTER);
    PumpMessages();
  }
  // The file name is set up ahead of the click, since the click is what asks for it.
  void Save(const char* path) {
    desk::PickFile({path});
    desk::Click(window, 1044);
  }
  // Takes client coordinates of the main window, while the simulated mouse wants those of the
  // screen. The frame after each change lets the game see every state, so a click takes separate
  // calls with the button up, down and up again.
  void Mouse(int x, int y, int buttons) {
    POINT at{x, y};
    ClientToScreen(Screen().MainWindow(), &at);
    desk::Mouse(at.x, at.y, buttons);
    Frames(1);
  }
  // The first move has no button down, so the press itself brings no movement. The drag is then
  // one jump with the button held, and the held key is let go only after the button. In these
  // tests 10 pixels move a key by 1 unit or turn it by 0.1 radian.
  void DragRight(int pixels, int held_key = 0) {
    if (held_key) desk::Key(held_key, true);
    Mouse(10, 10, 0);
    Mouse(10, 10, 1);
    Mouse(10 + pixels, 10, 1);
    Mouse(10 + pixels, 10, 0);
    if (held_key) desk::Key(held_key, false);
  }
  void Enter(int id, const char* text) {
    desk::Type(Page(CAM_PAGE_EDIT), id, text);
    desk::Press(ENTER);
    PumpMessages();
  }

  s_WND* window = nullptr;
};

// Takes one path through its whole life: edited, viewed, saved, lost with its window's lines,
// loaded, and at last read by the script functions in a started level.
TEST_F(CameraEditor, AFlightIsMadePlayedSavedAndLoaded) {
  AddKey(0, "0");
  AddKey(30, "6");
  desk::Type(Page(CAM_PAGE_EDIT), 1129, "wide");  // no number: the key keeps its own
  desk::Type(Page(CAM_PAGE_EDIT), 1053, "3");
  desk::Press(ENTER);
  PumpMessages();
  EXPECT_EQ(CAM_editor.edit_mode, CAM_EDIT_NONE);
  EXPECT_FALSE(desk::Slide(Page(CAM_PAGE_KEYS), 1241, 50)) << "nothing follows the last key";
  // The last key has no value at 1241 but takes one at 1092. After the click on 1039 the same 100
  // shows at 1241.
  desk::Slide(Page(CAM_PAGE_KEYS), 1092, 100);
  desk::Click(window, 1039);
  EXPECT_EQ(desk::State(Page(CAM_PAGE_KEYS), 1241), 100);

  desk::Click(Page(CAM_PAGE_TOOLS), 1050);
  desk::Click(window, 1043);
  // The path has 30 frames at 30 a second, so 1.2 seconds run past its end and the view has to
  // rest on the last key, at x 6 and y 3.
  Seconds(1.2f);
  I3D_CameraProp view;
  Screen().GetCamera(&view);
  EXPECT_EQ(view.pos, c_Vector3(6, 3, 10));
  EXPECT_GT(view.fov, 0.5f);
  EXPECT_NEAR(view.dir.y, 1, 1e-4f);

  const std::string beside = GAM_GetLevelSubDir() + std::string("\\flight.anm");  // a folder that nobody has made yet
  Save(beside.c_str());
  EXPECT_TRUE(BF_FileExist(beside.c_str()));
  // No extension is given here, yet the file is loaded below as flight.anm, so saving has to add
  // it.
  Save("levels\\flight");
  desk::PickFile({"g\\characters\\_heads\\hvm_001\\hvm_001.bes"});
  desk::Click(Page(CAM_PAGE_TOOLS), 1188);
  ASSERT_TRUE(CAM_GetCurrentLine()->object);
  Frames(1);
  SendMessage(window, WM_CLOSE, 0, 0);
  EXPECT_FALSE(desk::Find("#166"));
  Open();
  EXPECT_EQ(desk::Rows(window, 1171), t_Rows{"first"}) << "the paths are the scene's, not the window's";
  desk::Click(window, 1037);
  desk::PickFile({"levels\\flight.anm"});
  desk::Click(window, 1045);
  Frames(1);
  EXPECT_EQ(desk::Rows(window, 1171), t_Rows{"first"});
  EXPECT_FALSE(CAM_GetCurrentLine()->object);
  // The folder of the picked object outlives both the window and the line that held the object.
  EXPECT_EQ(CAM_editor.object_folder, "c:\\game\\g\\characters\\_heads\\hvm_001");
  // Stepping a chosen mark moves the key itself, here from frame 30 to 30 + 10 = 40.
  desk::Choose(window, 1173, 30);
  desk::Step(window, 1173, 10);
  EXPECT_EQ(CAM_GetCurrentAnim()->GetKeyFrame(1, CAM_SET_CAMERA), 40);

  ASSERT_EQ(Stop(), EXIT_GOOD);
  ASSERT_TRUE(StartLevel());
  c_Vector3 half_way;
  ASSERT_TRUE(SC_NOD_GetPosFromANM("levels\\flight.anm", 0.5f, &half_way));
  // The move to frame 40 was never saved, so the file still ends at frame 30 and 0.5 is its
  // middle. The 100 set on the slider is an exponent of 2.331, which gives 6 * 0.5^2.331, about
  // 1.19, instead of the 3 of an even flight.
  EXPECT_NEAR(half_way.x, 6 * std::pow(0.5f, 2.331f), 0.02f);
  s_NOD* const sky = BES_GetNodEntity(ED_ent_list.root_nod, "sky");
  SC_NOD_SetFromANM("levels\\flight.anm", 0.5f, sky);
  Frames(1);
  EXPECT_EQ(sky->pos->GetWorldMatrixPtr()->Row(3), half_way);
}

// Both rounds work at frame 20, so the second has to overwrite the first key and leave one key in
// the list. The reference to the current state is read afresh after each click.
TEST_F(CameraEditor, AFlownViewBecomesTheKeyOfTheChosenFrame) {
  const s_CAM_PosKey& shown = CAM_GetCurrentAnim()->current;
  for (const float y : {5.0f, 8.0f}) {  // the second in place of the first
    desk::Slide(window, 1173, 20);
    GAM_free_camera.position = {1, y, 12};
    Frames(2);
    desk::Click(Page(CAM_PAGE_KEYS), 1047);
    EXPECT_EQ(shown.pos, c_Vector3(1, y, 12));
  }
  EXPECT_EQ(CAM_GetCurrentAnim()->pos_keys.size(), 1u);
  EXPECT_EQ(CAM_GetCurrentAnim()->GetKeyFrame(0, CAM_SET_CAMERA), 20);
}

// The handlers are set before the clicks that open their dialogs. Start and end both count as
// frames: a start of 10 and a length of 20 give the end 10 + 20 - 1 = 29. The -5 shows up in none
// of the four values compared.
TEST_F(CameraEditor, SettingsKeepTheFramesConsistentAndRenamingKeepsTheLine) {
  New("second");
  desk::OnDialog("#168", [](s_WND* dlg) {
    desk::Step(dlg, 1003, 10);
    desk::Type(dlg, 1124, "20");
    desk::Press(ENTER);
    PumpMessages();
    EXPECT_EQ(desk::Text(dlg, 1122), "29");
    desk::Type(dlg, 1123, "-5");
    desk::Click(dlg, 1179);
  });
  desk::Click(window, 1175);
  // This is the path of "second". The click on 1037 below has to remove the renamed line and leave
  // this very object current, so the address is compared and not just the name.
  const c_CAM_Anim& anim = *CAM_GetCurrentAnim();
  EXPECT_EQ(std::tuple(anim.start_frame, anim.end_frame, anim.current.frame, anim.fps), std::tuple(10, 29, 10, 30.0f));

  desk::OnDialog("#198", [](s_WND* dlg) {
    desk::Type(dlg, 1004, "renamed");
    desk::Click(dlg, IDOK);
  });
  desk::DblClick(window, 1171, 0);
  EXPECT_EQ(desk::Rows(window, 1171), (t_Rows{"renamed", "second"}));
  desk::Click(window, 1037);
  EXPECT_EQ(CAM_GetCurrentAnim(), &anim);
}

TEST_F(CameraEditor, PathsAreSavedWithTheSceneAndTakenBackLikeAllElse) {
  constexpr char NAME[] = "the long way round the lake";  // longer than a path's own file can hold
  New(NAME);
  AddKey(0, "5");
  Frames(2);
  AddKey(20, "9");
  Frames(2);
  EXPECT_TRUE(ED_SCN_ChangedFromSave());
  // One undo has to take back the second key whole, both its making and its typed x, and leave the
  // key at frame 0. The redo brings back the frame on the bar as well.
  ED_Undo();
  ASSERT_EQ(CAM_lines.size(), 2u);
  EXPECT_EQ(CAM_lines[1].anim->pos_keys.size(), 1u);
  ED_Redo();
  EXPECT_EQ(CAM_GetFrame(), 20);
  desk::Slide(window, 1173, 7);
  ED_SCN_Save(TEST_LEVEL, 0);
  Frames(2);
  EXPECT_FALSE(ED_SCN_ChangedFromSave());
  desk::Slide(window, 1173, 3);
  Frames(2);
  EXPECT_FALSE(ED_SCN_ChangedFromSave()) << "to look at it changes nothing";

  SendMessage(window, WM_CLOSE, 0, 0);
  // The new scene empties the list, so the lines found after opening can come only from the saved
  // scene.
  ED_SCN_New(0);
  EXPECT_TRUE(CAM_lines.empty());
  ASSERT_TRUE(ED_SCN_Open(TEST_LEVEL));
  Open();
  EXPECT_EQ(desk::Rows(window, 1171), (t_Rows{"first", NAME}));
  EXPECT_EQ(CAM_lines[1].anim->GetPosAtFrame(20).pos.x, 9);
  EXPECT_FALSE(ED_SCN_ChangedFromSave());
}

// "first" has its key at (0, 0, 10), and the view from (0, -20, 10) looks straight at it through
// the pixel 400, 300. "second" stands nearer but 3 to the right, so it must not be picked although
// it is the current line.
TEST_F(CameraEditor, TheMousePicksACameraAndDragsItsKey) {
  AddKey(0, "0");
  GAM_free_camera.position = {3, -10, 10};
  Frames(2);
  New("second");
  GAM_free_camera.position = {0, -20, 10};
  Frames(2);
  desk::Click(Page(CAM_PAGE_TOOLS), 1059);
  Mouse(400, 300, 0);
  Mouse(400, 300, 1);
  EXPECT_STREQ(OSI_Get(), "Camera: first");
  Mouse(420, 290, 1);
  Mouse(420, 290, 0);
  Mouse(500, 290, 0);
  // The drag of 20 pixels to the right gives x 2, while its 10 pixels upwards change nothing. The
  // last move, made without a button, must not add to it. Frame 50 lies after the only key, whose
  // place holds from there on.
  EXPECT_TRUE(GAM_VEC_IsNear(CAM_GetCurrentAnim()->GetPosAtFrame(50).pos, {2, 0, 10}, 1e-4f));
}

// The same actions that edit a path in the editor must leave it alone once the test game runs, and
// the view through the path's camera must stop too.
TEST_F(CameraEditor, InATestGameMouseAndKeysAreThePlayers) {
  AddKey(0, "0");
  desk::Click(Page(CAM_PAGE_TOOLS), 1059);
  Mouse(400, 300, 0);
  Mouse(400, 300, 1);
  Mouse(400, 300, 0);
  const auto keys = [] {
    std::vector<c_Vector3> places;
    for (const s_CAM_PosKey& key : CAM_GetCurrentAnim()->pos_keys) places.push_back(key.pos);
    return places;
  };
  const std::vector<c_Vector3> before = keys();
  constexpr int VIEW_THROUGH = 1050;
  I3D_CameraProp view;
  desk::Click(Page(CAM_PAGE_TOOLS), VIEW_THROUGH);
  EXPECT_TRUE(CAM_GetViewCamera(&view));
  GAM_Manager_F8pressed();
  Seconds(1);
  ASSERT_TRUE(GAM_IsGameMode());
  // The only key is at frame 0, so a key made by Space at frame 9 would be a further one and show
  // up in the comparison.
  desk::Slide(window, 1173, 9);
  Do("key Space 0.1");
  DragRight(50);
  EXPECT_EQ(keys(), before);
  EXPECT_FALSE(CAM_GetViewCamera(&view)) << "the view, too";
  GAM_Manager_F8pressed();
}

TEST_F(CameraEditor, ADraggedTargetTurnsTheCameraAndTurningAllKeepsTheCentre) {
  desk::Click(window, 1037);
  desk::Click(window, 1070);
  New("aimed");
  AddKey(0, "-4");
  AddKey(10, "4");
  c_CAM_Anim& anim = *CAM_GetCurrentAnim();
  desk::Click(Page(CAM_PAGE_TOOLS), 1062);
  desk::Click(Page(CAM_PAGE_TOOLS), 1054);
  Mouse(10, 10, 0);
  Mouse(10, 10, 1);
  Mouse(167, 10, 1);  // a quarter turn
  Mouse(167, 10, 0);
  // The keys at x -4 and 4 turn about their centre at x 0, so a quarter turn puts each 4 away
  // along y. The sign is left open because it depends on the sense of the turn.
  EXPECT_NEAR(std::fabs(anim.GetPosAtFrame(0).pos.y), 4, 0.01f);
  EXPECT_TRUE(GAM_VEC_IsNear(anim.GetKeysCenter(), {0, 0, 10}, 1e-3f));

  desk::Click(Page(CAM_PAGE_TOOLS), 1059);
  Mouse(400, 300, 0);
  Mouse(400, 300, 1);
  EXPECT_STREQ(OSI_Get(), "Target: aimed");
  // The target is picked and the button still down when its key is made, so the drag of 50 pixels
  // then moves that key by 5.
  CAM_AddKeyAtFrame();
  Mouse(450, 300, 1);
  Mouse(450, 300, 0);
  desk::Slide(window, 1173, 0);
  EXPECT_TRUE(GAM_VEC_IsNear(anim.current_target.pos, {5, 1, 10}, 1e-3f));
  // The camera is now at y 4 or -4 and the target at (5, 1), so the direction's x is at least 5 /
  // sqrt(50), about 0.71.
  EXPECT_GT(anim.current.dir.x, 0.6f);

  New("new");
  // This direction has length 1, so the camera stands exactly 5 from the target and has it in the
  // middle of the view, under the pixel clicked.
  const c_Vector3 from_beside{0.6f, 0.8f, 0};
  GAM_free_camera.position = CAM_GetCurrentAnim()->current_target.pos - from_beside * 5.0f;
  GAM_FreeCam_LookAlong(from_beside);
  Frames(2);
  Mouse(400, 300, 0);
  Mouse(400, 300, 1);
  EXPECT_STREQ(OSI_Get(), "Target: new");
}

// Each leg counts one frame per whole unit flown: 7.5 gives 7 frames and the next 3.5 give 3, so
// the last key is at 10 and not at 11.
TEST_F(CameraEditor, FollowingCountsFramesByTheDistanceFlown) {
  desk::Click(Page(CAM_PAGE_TOOLS), 1051);
  for (const float y : {0.0f, 7.5f, 11.0f}) {
    GAM_free_camera.position.y = y;
    Frames(3);
    Do("key Space");
    Seconds(0.2f);
  }
  ASSERT_EQ(CAM_GetCurrentAnim()->pos_keys.size(), 3u);
  EXPECT_EQ(CAM_GetCurrentAnim()->GetPosAtFrame(7).pos.y, 7.5f);
  EXPECT_EQ(CAM_GetCurrentAnim()->GetKeyFrame(2, CAM_SET_CAMERA), 10);
}

// The dialog gets its file list first, then b.anm is saved again with a second key while the
// dialog is still open. Two keys after the move show that the file was read at the time of moving
// and not when it was listed.
TEST_F(CameraEditor, MovingFilesTakesThemAsTheyAreByThen) {
  AddKey(0, "1");
  Save("a.anm");
  Save("b.anm");
  // The three numbers are the shift in x, y and z, and 21 is the length of the text in bytes. The
  // key at (1, 0, 10) therefore ends at (11, 0, 8).
  ASSERT_TRUE(fwriteall_safe("scenemove.txt", "moved by\r\n10\r\n0\r\n-2\r\n", 21));
  desk::OnDialog("#178", [&](s_WND* dlg) {
    desk::PickFile({"a.anm", "b.anm"});
    desk::Click(dlg, 1001);
    desk::PickFile({"scenemove.txt"});
    desk::Click(dlg, 1037);
    CAM_GetCurrentAnim()->AddPosKey({.frame = 9}, nullptr);
    desk::PickFile({"b.anm"});
    CAM_ANM_Save(dlg, 0);
    desk::Click(dlg, 1006);
  });
  desk::Click(Page(CAM_PAGE_TOOLS), 1242);
  EXPECT_EQ(desk::TakeLog().back(), "Ok: All animations in list were moved.");
  const std::unique_ptr<c_CAM_Anim> moved(CAM_ANM_Load("b.anm"));
  ASSERT_TRUE(moved);
  EXPECT_EQ(moved->pos_keys.size(), 2u);
  EXPECT_EQ(moved->GetPosAtFrame(0).pos, c_Vector3(11, 0, 8));
}

// An unturned key looks along +y with +z up. Without a held key it rolls about its view, so only
// up changes; shift turns it about up, so only the direction changes; control tips it about x,
// which changes both. Each round drops the last path and makes a new one, so that no turn builds
// on another.
TEST_F(CameraEditor, TheMouseTurnsAKeyAboutTheAxisThatTheHeldKeyNames) {
  const struct {
    int held;
    c_Vector3 dir, up;
  } cases[] = {{0, {0, 1, 0}, {-1, 0, 0}}, {LEFT_SHIFT, {-1, 0, 0}, {0, 0, 1}}, {LEFT_CTRL, {0, 0, 1}, {0, -1, 0}}};
  desk::Click(Page(CAM_PAGE_TOOLS), 1054);
  for (const auto& c : cases) {
    desk::Click(window, 1037);
    New("turned");
    AddKey(0, "20");
    DragRight(157, c.held);  // a quarter turn
    const s_CAM_PosKey key = CAM_GetCurrentAnim()->GetPosAtFrame(0);
    EXPECT_TRUE(GAM_VEC_IsNear(key.dir, c.dir, 0.01f) && GAM_VEC_IsNear(key.up, c.up, 0.01f)) << c.held;
  }
}

TEST_F(CameraEditor, TypedValuesChangeOnlyWhatTheyName) {
  AddKey(0, "20");
  AddKey(20, "28");
  AddKey(10, "24");
  c_CAM_Anim& anim = *CAM_GetCurrentAnim();
  desk::Click(Page(CAM_PAGE_TOOLS), 1059);
  DragRight(10);
  // Typed places are those of the world and not offsets from the path's start: 3 gives z 3,
  // although the path began at z 10. The field of view is typed in degrees and kept in radians.
  Enter(1054, "3");
  Enter(1129, "45");
  EXPECT_TRUE(GAM_VEC_IsNear(anim.GetPosAtFrame(10).pos, {25, 0, 3}, 1e-3f)) << "the drag stays";
  EXPECT_NEAR(anim.GetPosAtFrame(10).fov, PI / 4, 1e-5f);

  desk::Click(Page(CAM_PAGE_KEYS), 1182);
  // The tangent is half the way between the neighbouring keys, (28 - 20) / 2 = 4, wherever the
  // middle key was dragged. The 0.05 typed next comes out as 0.1.
  EXPECT_EQ(desk::Text(Page(CAM_PAGE_EDIT), 1122), "4.000");
  Enter(1122, "0.05");
  EXPECT_TRUE(GAM_VEC_IsNear(anim.GetPathTangent(1, CAM_SET_CAMERA), {0.1f, 0, 0}, 1e-5f));
  desk::Click(Page(CAM_PAGE_KEYS), 1184);
  EXPECT_EQ(desk::Text(Page(CAM_PAGE_EDIT), 1122), "0.000");
}

// Camera and target keys share one frame bar, so each change has to reach the chosen set alone.
TEST_F(CameraEditor, TheBarAndThePagesWorkOnTheKeysThatTheyShow) {
  desk::Click(window, 1070);
  New("aimed");
  c_CAM_Anim& anim = *CAM_GetCurrentAnim();
  AddKey(0, "1");
  AddKey(10, "2");
  AddKey(20, "3");
  New("deleted");
  desk::Click(window, 1037);
  ASSERT_EQ(CAM_GetCurrentAnim(), &anim);
  EXPECT_TRUE(desk::Choose(window, 1173, 10, 0)) << "its marks are back";
  desk::Slide(window, 1173, 10);
  desk::Click(Page(CAM_PAGE_KEYS), 1046);  // not selected, the camera stays at 20
  // With the camera key at 10 gone, the one at 20 moves up to index 1.
  EXPECT_EQ(anim.GetKeyFrame(1, CAM_SET_CAMERA), 20);

  CAM_SelectLine(1, CAM_SET_TARGET);
  for (const i32 frame : {30, 50, 0}) {
    desk::Slide(window, 1173, frame);
    CAM_AddKeyAtFrame();
  }
  // The bar was left at 0, so the -40 belongs to the target key there. Moving the key at 30 to 35
  // must leave that value on the page.
  desk::Slide(Page(CAM_PAGE_KEYS), 1241, -40);
  desk::Choose(window, 1173, 30);
  desk::Step(window, 1173, 5);
  EXPECT_EQ(desk::State(Page(CAM_PAGE_KEYS), 1241), -40);
  desk::Slide(window, 1173, 50);
  desk::Press(DELETE);
  PumpMessages();
  ASSERT_EQ(anim.target_keys.size(), 2u);
  EXPECT_EQ(anim.target_keys[1].frame, 35);
  EXPECT_EQ(anim.pos_keys.size(), 2u);
}

// The event names its path without a folder, so the file has to lie in the level's own folder. The
// path runs along x from -30 to 10 at y 0 and z 10.
TEST_F(CameraEditor, ASoundRunsAlongASavedPathInTheGame) {
  constexpr u32 CALL = 8003;
  AddKey(0, "-30");
  AddKey(30, "10");
  COM_CreateDirectory(GAM_GetLevelSubDir());
  Save(FMT_Text("%s\\river", GAM_GetLevelSubDir()).c_str());
  desk::MenuPick(HOST_CAMERA_EDITOR);
  Frames(1);
  auto* event = static_cast<s_BES_Event*>(ED_ent_list.GetNod(ED_CreateEntity(ENT_SOUND_EVENT, 0, 0))->data);
  event->sound = CALL;
  event->path = "river.anm";
  GAM_free_camera.position = {0, -20, 10};
  event->nod->pos->SetPos({0, 0, 10});
  Frames(2);
  EXPECT_TRUE(std::ranges::count(Screen().Log(), 30u, &std::decay_t<decltype(Screen().Log()[0])>::prims))
      << "a line for each frame";
  GAM_Manager_F8pressed();
  c_Vector3 heard;
  EXPECT_TRUE(Until([&] {
    for (const s_PLT_Sound& sound : PLT_SND_Playing())
      if (sound.sound == CALL) heard = sound.pos;
    // The sound sits at the point of the path nearest to the listener. On a path along x that
    // point shares the camera's x, whatever the camera's y is.
    return GAM_VEC_IsNear(heard, {REN_Get_REN_camera()->pos.x, 0, 10}, 0.1f);
  })) << heard.x
      << " " << heard.y << " " << heard.z;
}

}  // namespace
