// The game in a window, played from a real keyboard and mouse.
#include <atomic>
#include <fstream>
#include <thread>

#include "base/drawn_aside.h"
#include "engine/desktop/clipboard.h"
#include "engine/desktop/driver.h"
#include "engine/desktop/window_data.h"
#include "game/characters/camera/camera.h"
#include "game/characters/player.h"
#include "game/core/frame_time.h"
#include "game/core/module.h"
#include "game/core/settings/settings.h"
#include "game/editor/panel/panel.h"
#include "game/editor/save_as.h"
#include "game/editor/selection/journal.h"
#include "game/editor/selection/selection.h"
#include "game/editor/selection/selection_properties.h"
#include "game/editor/settings.h"
#include "game/editor/view/modes.h"
#include "game/editor/view/view_rendering.h"
#include "game/editor_tools/ai_array_commands.h"
#include "game/exports.h"
#include "game/frame/frame.h"
#include "game/frame/menu_slots.h"
#include "game/menus/master_menu.h"
#include "game/menus/page.h"
#include "game/net/rules/maps.h"
#include "game/players/objects.h"
#include "game/scene/entity_list.h"
#include "game/scene/multiplayer_setup.h"
#include "game/scene/node_kinds.h"
#include "game/scene/nodes.h"
#include "game/weapons/weapon.h"
#include "tests/drive/played_game.h"
#include "tests/new_folder.h"
#include "tests/wait_for.h"
#include "tests/window/display.h"

// Plays the game on a display of the test's own: Open starts it with a window, Click and display
// send what hands would do, and Until or Frames let the game take it in. Sending alone changes
// nothing in the game, because the events wait until a frame reads them.
class Windowed : public c_PlayedGame {
 protected:
  void SetUp() override { ASSERT_TRUE(display.Open()) << "is Xvfb installed?"; }
  // The display is a member and would be gone before the base class is destroyed, so the game has
  // to be stopped here.
  void TearDown() override { EXPECT_EQ(Stop(), EXIT_GOOD); }  // while there is a display

  bool Open(std::vector<std::string> args, const char* size = "800x600") {
    args.insert(args.end(), {"--window", "--size", size});
    const bool opened = Start(args);
    if (opened) Screen().SetRaster(1);
    return opened;
  }
  void Click(const char* name) {
    // The item is looked up again for each try and once more after the two frames, so its place is
    // the one that holds when the click comes.
    const auto find = [=] { return GMENU_GetMasterMenu()->Find(name); };
    ASSERT_TRUE(Until([=] { return find() != nullptr; })) << name;
    Frames(2);
    const s_GUI_Rect middle = find()->GetCanvasRect().Centred(0, 0);
    display.MoveTo(middle.x, middle.y);
    display.Click();
  }
  bool ShowsWhatWasPainted() {
    // The four points fit a window of 800x600 and lie far apart, so a picture that is shifted or
    // drawn at another scale is likely to differ at one of them. The mask drops the top byte, as
    // Pixel does.
    for (const auto& [x, y] : {std::pair{10, 10}, {400, 300}, {790, 590}, {200, 450}})
      if (display.Pixel(x, y) != (Screen().Pixel(x, y) & 0xFFFFFF)) return false;
    return true;
  }
  // A character can be in play while the level still loads, so both are asked.
  static bool Plays() { return GM_CharacterInPlay(GM_LocalPlayer()) && !GAM_IsLevelLoading(); }

  c_Display display;
};

TEST_F(Windowed, FromTheMenuIntoTheJungleAndOut) {
  ASSERT_TRUE(Open({}));
  ASSERT_TRUE(Until([] { return GM_menus.IsMainOpen(); }));
  Frames(3);
  EXPECT_TRUE(ShowsWhatWasPainted());
  Click("sp_new");
  Click("sp_start");
  ASSERT_TRUE(Until([] { return GM_CharacterInPlay(GM_LocalPlayer()); }, 120));
  Frames(2);
  const c_GM_player& me = *GM_LocalCharacter();
  const u32 full = me.GetCurWeapon()->rounds[0];
  // The click is sent as soon as there is a character, before the test has waited for the loading
  // to end. The rounds are compared only after that wait.
  display.Click();
  ASSERT_TRUE(Until(Plays, 120));
  EXPECT_EQ(me.GetCurWeapon()->rounds[0], full) << "a click on the loading picture is no shot";

  const c_Vector3 start = me.pos;
  display.Key(XK_w, true);
  EXPECT_TRUE(Until([&] { return me.pos.Dist(start) > 1; }));
  display.Key(XK_w, false);

  const float yaw = me.view.yaw;
  display.MoveBy(250, 0);
  EXPECT_TRUE(Until([&] { return std::fabs(me.view.yaw - yaw) > 0.25f; }));
  // A full turn takes 5000 pixels, so 250 of them turn by 0.314. Either direction is accepted.
  EXPECT_NEAR(std::fabs(me.view.yaw - yaw), TWO_PI * 250 / 5000, 0.02f);

  const u32 loaded = me.GetCurWeapon()->rounds[0];
  display.Button(1, true);
  EXPECT_TRUE(Until([&] { return me.GetCurWeapon()->rounds[0] < loaded; }));
  display.Button(1, false);
  display.Button(3, true);
  EXPECT_TRUE(Until([&] { return me.aim.weight == 1; })) << "the right one aims";
  display.Button(3, false);
  EXPECT_TRUE(Until([&] { return me.aim.weight == 0; }));
  const c_weap* const held = me.GetCurWeapon();
  // Button 5 is one step of the wheel downwards in X. The two frames let the step be read before
  // the click that confirms the choice.
  display.Click(5);
  Frames(2);
  display.Click();
  EXPECT_TRUE(Until([&] { return me.GetCurWeapon() != held; })) << "the wheel chooses another weapon";
  Frames(2);
  EXPECT_TRUE(ShowsWhatWasPainted());

  display.Press(XK_Escape);
  ASSERT_TRUE(Until([] { return GM_menus.IsMainOpen(); }));
  Click("quit");
  Click("box_yes");
  bool goes_on = true;
  // Frame gives false once the game wants to end. The bound of 100 keeps the test from running on
  // if that does not happen.
  for (int i = 0; i < 100 && goes_on; i++) goes_on = session->Frame();
  EXPECT_FALSE(goes_on);
}

TEST_F(Windowed, WhoDoesNotAwaitALevelIsInTheMenu) {
  ASSERT_TRUE(Open({}));
  ASSERT_TRUE(Until([] { return GM_menus.IsMainOpen(); }));
  GM_menus.CloseMain();
  // The three presses are sent without a frame after them, so they are still waiting when the
  // level is asked for and fall into its loading.
  for (int impatient = 0; impatient < 3; impatient++) display.Press(XK_Escape);
  EXPECT_TRUE(GAM_PlayLevel(TEST_LEVEL));
  ASSERT_TRUE(Until([] { return GM_menus.IsMainOpen() && !GAM_IsLevelLoading(); }));
  Frames(5);
  EXPECT_FALSE(GMENU_GetMasterMenu()->Find("box_text")) << "nobody asks whether he wants to quit, too";
}

TEST_F(Windowed, ChanceIsNotTheSameEachEvening) {
  s_OPTIONS options;
  std::string error;
  ASSERT_TRUE(ReadOptions({"--window", "--write", written}, &options, &error));
  const auto begin = [&] {
    // Each evening is a whole session with the same options, stopped before the next begins, so
    // the difference has to come from what Start does and not from the settings.
    c_Session evening(options);
    EXPECT_TRUE(evening.Start());
    const u32 chance = crt_GetState();
    EXPECT_EQ(evening.Stop(), EXIT_GOOD);
    return chance;
  };
  EXPECT_NE(begin(), begin());
}

TEST_F(Windowed, WaitsWhileAnotherWindowHasTheKeys) {
  ASSERT_TRUE(Open({"--level", TEST_LEVEL}));
  ASSERT_TRUE(Until(Plays));
  const c_GM_player& me = *GM_LocalCharacter();
  const auto moves = [&] {
    const c_Vector3 before = me.pos;
    // The limit is short because the test also expects this to fail, and then all of it is waited
    // out.
    return Until([&] { return me.pos.Dist(before) > 0.3f; }, 2);
  };
  display.Key(XK_w, true);
  EXPECT_TRUE(moves());
  // W is still down when the window loses the keys, so this shows that the game stops and not
  // merely that no new key comes.
  display.Focus(false);
  Frames(3);
  EXPECT_FALSE(moves());
  EXPECT_EQ(GAM_time.dt, 0);
  display.Key(XK_w, false);  // which only the other window hears
  display.Focus(true);
  EXPECT_TRUE(Until([] { return GAM_time.dt > 0; }));
  // The release did not reach the game, so it must have let go of W by itself; otherwise the
  // character would walk on now.
  EXPECT_FALSE(moves());

  const u32 loaded = me.GetCurWeapon()->rounds[0];
  display.Focus(false);
  Frames(3);
  display.Focus(true);
  display.Click();  // the click that brings it back
  Frames(10);
  EXPECT_EQ(me.GetCurWeapon()->rounds[0], loaded);
}

// The keyboard's layout has A where others have Q.
TEST_F(Windowed, KeysGoByPlaceAndLettersByLayout) {
  ASSERT_TRUE(Open({"--level", TEST_LEVEL}));
  ASSERT_TRUE(Until(Plays));
  // The place has to be looked up while the key still has its name; after Rename it no longer
  // answers to W.
  const KeyCode place = XKeysymToKeycode(display.x, XK_w);
  display.Rename(place, XK_z);
  char16_t name[8];
  const auto forward_is = [&](const std::u16string& wanted) {
    return INP_UC_GetNameW(&GAM_controls.ctl[CTL_FORWARD], name, 8) && name == wanted;
  };
  // Asked again and again, because the new name reaches the game only with a later frame.
  EXPECT_TRUE(Until([&] { return forward_is(u"Z"); }));
  const c_Vector3 before = GM_LocalCharacter()->pos;
  display.Key(XK_z, true);
  EXPECT_TRUE(Until([&] { return GM_LocalCharacter()->pos.Dist(before) > 0.3f; }));
  display.Key(XK_z, false);
  display.Press(XK_grave);
  ASSERT_TRUE(Until([] { return CNS_IsOpen(); }));
  for (const KeySym letter : {XK_z, XK_z, XK_Return}) display.Press(letter);
  // The keys have been sent but no frame has run since, so this is the index of the line that the
  // Return will print.
  const u32 printed = CNS_GetHistoryEnd();
  char line[CNS_LINE_SIZE];
  EXPECT_TRUE(Until([&] { return CNS_GetHistoryline(printed, line, sizeof line) == 1; }));
  EXPECT_NE(std::string(line).find("zz"), std::string::npos) << line;
}

// On German keyboards an accent lies below Esc, which waits for its letter.
TEST_F(Windowed, TheConsolesKeyLeavesNoAccent) {
  ASSERT_TRUE(Open({"--level", TEST_LEVEL}));
  ASSERT_TRUE(Until(Plays));
  const KeyCode place = XKeysymToKeycode(display.x, XK_grave);
  display.Rename(place, XK_dead_circumflex);
  display.Press(XK_dead_circumflex);
  ASSERT_TRUE(Until([] { return CNS_IsOpen(); }));
  for (const KeySym letter : {XK_o, XK_p, XK_t, XK_Return}) display.Press(letter);
  const u32 printed = CNS_GetHistoryEnd();
  char line[CNS_LINE_SIZE];
  ASSERT_TRUE(Until([&] { return CNS_GetHistoryline(printed, line, sizeof line) == 1; }));
  // An accent left waiting would join the first letter and make it ô, so the line is compared as a
  // whole.
  EXPECT_STREQ(line, "> opt");
}

TEST_F(Windowed, ThePictureTakesTheWindowsShape) {
  ASSERT_TRUE(Open({"--level", TEST_LEVEL}));
  ASSERT_TRUE(Until(Plays));
  // A point straight ahead and a little above the middle. In a picture 1200 wide its x has to be
  // 600, half the width, and its y has to stay, because the height is 600 before and after.
  const c_Vector3 above = GAM_last_camera.pos + GAM_last_camera.dir * 10 + GAM_last_camera.up * 2;
  float x = 0, y = 0, old_y = 0;
  ASSERT_TRUE(I3D_driver->ProjectPoint(above, &x, &old_y));
  XResizeWindow(display.x, display.Shown(), 1200, 600);
  XSync(display.x, False);
  ASSERT_TRUE(Until([&] { return Screen().Width() == 1200; }));
  Frames(2);
  EXPECT_TRUE(ShowsWhatWasPainted());
  ASSERT_TRUE(I3D_driver->ProjectPoint(above, &x, &y));
  EXPECT_NEAR(x, 600, 1);
  EXPECT_NEAR(y, old_y, 1) << "a wider picture shows more at its sides and nothing smaller";
}

// There is no window manager here who would see to it.
TEST_F(Windowed, AllOfTheWindowStaysOnTheDisplay) {
  ASSERT_TRUE(Open({}));
  ASSERT_TRUE(Until([] { return GM_menus.IsMainOpen(); }));
  const auto set = [](const char* name, int value) {
    const t_OPT_Value wanted{.i = value};
    g_OPT_VideoSettings.Find(name)->SetValues(&wanted);
  };
  const auto stands = [&](int x, int y, int width, int height) {
    return Until([&] {
      XWindowAttributes is = {};
      XGetWindowAttributes(display.x, display.Shown(), &is);
      return is.x == x && is.y == y && is.width == width && is.height == height;
    });
  };
  constexpr int OF_800 = 1, OF_1920 = 7;
  // The window begins in the middle of the display of 1280x960: (1280 - 800) / 2 is 240 and (960 -
  // 600) / 2 is 180.
  EXPECT_TRUE(stands(240, 180, 800, 600));
  set("opt.gfx.fullscreen", 1);
  EXPECT_TRUE(stands(0, 0, 1280, 960));
  set("opt.gfx.fullscreen", 0);
  EXPECT_TRUE(stands(240, 180, 800, 600));
  set("opt.gfx.resolution", OF_1920);
  // This size is larger than the display, so the window is held to 1280x960 and stands at 0, 0.
  // Going back to 800x600 then changes only the size and leaves the corner where it is.
  EXPECT_TRUE(stands(0, 0, 1280, 960));
  set("opt.gfx.resolution", OF_800);
  EXPECT_TRUE(stands(0, 0, 800, 600));
}

TEST_F(Windowed, ASlipInTheListOfResolutionsLeavesRoomForTheMenu) {
  const std::filesystem::path settings = written + "/ini/opt_gfx.ini";
  std::filesystem::create_directories(settings.parent_path());
  // The file is written before Start, so that the game meets it while opening. No size is given on
  // the command line either, and the window falls back to 1280x720.
  std::ofstream(settings) << "[opt.gfx.resolution]\nparam0 = combo 800x600\n";
  ASSERT_TRUE(Start({"--window"}));
  XWindowAttributes is = {};
  XGetWindowAttributes(display.x, display.Shown(), &is);
  EXPECT_EQ((std::pair{is.width, is.height}), (std::pair{1280, 720}));
}

// A page with a loop of its own, then the console.
TEST_F(Windowed, AServerIsSetUpAndSteered) {
  const std::string folder = written + "/profiles/hidden/cfg";
  std::filesystem::create_directories(folder);
  std::ofstream(folder + "/host.srv") << "[ServerSettings]\nsrv.ip = 127.0.0.1\nsrv.port = 0\nsrv.remconport = 0\n"
                                         "[Map 1]\nmap = ford.ini, dm\n";
  std::atomic<bool> runs = false;
  // Start does not return while the page is open, so the hands need a thread of their own, and
  // with it a connection of their own. Shift+Tab and Return are repeated every tenth of a second,
  // because nothing tells the thread when the page is ready.
  std::thread owner([&] {
    c_Display hands;
    hands.x = XOpenDisplay(nullptr);
    for (; !runs; usleep(100000)) {  // until the window is there
      hands.Key(XK_Shift_L, true);
      hands.Press(XK_Tab);
      hands.Key(XK_Shift_L, false);
      hands.Press(XK_Return);
    }
  });
  const bool started = Start({"--dedicated", "--window"});
  // The thread ends only when it sees this, so it is set even after a failed start. The check on
  // started comes after the join, because leaving the test with a thread not joined would end the
  // whole program.
  runs = true;
  owner.join();
  ASSERT_TRUE(started);
  Frames(20);
  const auto runs_map = [](const char* name) { return GM_MP_running.GetMap() && GM_MP_running.GetMap()->name == name; };
  EXPECT_TRUE(runs_map("ford"));
  constexpr int SUGGESTIONS = 1004, COMMAND_LINE = 1052;
  s_WND* const window = GAM_DEDSRV_GetWindowHandle();
  const auto paste = [this](const char* text) {
    CLP_Copy(text);
    display.Key(XK_Control_L, true);
    display.Press(XK_v);
    display.Key(XK_Control_L, false);
  };
  for (const KeySym key : {XK_m, XK_r, XK_o}) display.Press(key);
  // Were the Latin part of it taken, the line would read mrot.t after the next key. Left out as a
  // whole, it lets mro and t make mrot.
  paste("t.мост");  // whole or not at all
  display.Press(XK_t);
  ASSERT_TRUE(Until([&] { return desk::Text(window, COMMAND_LINE) == "mrot"; })) << desk::Text(window, COMMAND_LINE);
  paste(".");
  ASSERT_TRUE(Until([&] {
    const auto rows = desk::Rows(window, SUGGESTIONS);
    return rows.size() > 1 && rows[0] == "mrot.changemap";
  }));
  // Tab completes the command that c begins, and the map and its mode follow as they would be
  // typed.
  for (const KeySym key :
       {XK_c, XK_Tab, XK_space, XK_l, XK_a, XK_k, XK_e, XK_s, XK_i, XK_d, XK_e, XK_space, XK_d, XK_m, XK_Return})
    display.Press(key);
  EXPECT_TRUE(Until([&] { return runs_map("lakeside"); })) << desk::Text(window, COMMAND_LINE);
}

// Closing the window asks first, and no console hides the question.
TEST_F(Windowed, AMissionIsNotClosedUnasked) {
  ASSERT_TRUE(Open({"--level", TEST_LEVEL}));
  ASSERT_TRUE(Until(Plays));
  display.Press(XK_grave);
  ASSERT_TRUE(Until([] { return CNS_IsOpen(); }));
  display.AskToClose();
  EXPECT_TRUE(Until([] { return GMENU_GetMasterMenu()->Find("box_no"); }));
  EXPECT_FALSE(CNS_IsOpen());
}

// Works the editor through its window: the helpers find a node by its name, turn its place in the
// scene into one on the display, and click there or in a field of a dialog. A scene with a node
// named supply01 has to be open before a test clicks on the crate.
class EditedByHand : public Windowed {
 protected:
  static constexpr const char* CRATE = "supply01";

  static s_NOD* Find(const char* name) {
    // Entry 0 is passed over, and an entry may have no node, as after a creation that was undone.
    // The first node with the name is returned.
    for (u32 i = 1; i < ED_ent_list.count; i++)
      if (s_NOD* nod = ED_ent_list.GetNod(i); nod && !strcmp(nod->dev_name, name)) return nod;
    return nullptr;
  }
  // Gives 0 while the crate is missing, as it may be between two scenes, so a wait can ask for it
  // at any time.
  static float CrateX() { return Find(CRATE) ? Find(CRATE)->pos->transform->position.x : 0; }
  // The view lies below the menu bar and the toolbar: where the window shows what was painted.
  int ViewTop() {
    constexpr int LINE = 300;
    // Row 300 of the picture is sought in the window from row 300 to row 499, by ten points from x
    // = 0 to 360. The first row where all ten agree gives the height of what lies above: found at
    // row 350, it is 50.
    for (int top = 0; top < 200; top++) {
      bool same = true;
      for (int x = 0; x < 400 && same; x += 40)
        same = display.Pixel(x, top + LINE) == (Screen().Pixel(x, LINE) & 0xFFFFFF);
      if (same) return top;
    }
    ADD_FAILURE() << "the view is not in the window";
    return 0;
  }
  void ClickOn(s_NOD* nod) {
    s_bound box;
    float x = 0, y = 0;
    ASSERT_TRUE(ED_SEL_GetBox(ED_SEL_EntryOf(nod), &box));
    c_Vector3 middle = c_Vector3(box.min_x + box.max_x, box.min_y + box.max_y, box.min_z + box.max_z) * 0.5f;
    // The box is in the node's own space. The input is handed over as a copy, because the result
    // is written into the same variable.
    nod->pos->LocalToWorld(&middle, c_Vector3(middle));
    ASSERT_TRUE(I3D_driver->ProjectPoint(middle, &x, &y));
    // ProjectPoint counts from the top of the picture and the click from the top of the window,
    // hence ViewTop.
    display.MoveTo(static_cast<int>(x), static_cast<int>(y) + ViewTop());
    display.Click();
  }
  void Type(s_WND* field, std::initializer_list<KeySym> text) {
    ASSERT_TRUE(field);
    display.MoveTo((field->seen.left + field->seen.right) / 2, (field->seen.top + field->seen.bottom) / 2);
    display.Click();
    // The click gets its frames before the first key comes, and each key gets two before the next
    // one is sent.
    Frames(5);
    for (const KeySym key : text) {
      display.Press(key);
      Frames(2);
    }
  }
  void Command(KeySym letter) {
    display.Key(XK_Control_L, true);
    display.Press(letter);
    display.Key(XK_Control_L, false);
  }
};

TEST_F(EditedByHand, ACrateIsMovedSavedAndFoundThere) {
  ASSERT_TRUE(Open({"--editor", "levels/camp/camp.sco"}, "1280x720"));
  Frames(5);
  const float before = CrateX();
  ClickOn(Find(CRATE));
  ASSERT_TRUE(Until([] { return ED_selection.GetFirstNode() == Find(CRATE); }));
  Frames(2);
  constexpr int POSITION_X = 1037;
  Type(GetDlgItem(ED_GetDialogHwnd(), POSITION_X), {XK_minus, XK_6, XK_0, XK_period, XK_5, XK_Return});
  // A float holds -60.5 exactly, so the comparison needs no tolerance.
  EXPECT_TRUE(Until([] { return CrateX() == -60.5f; })) << CrateX();
  Command(XK_z);
  EXPECT_TRUE(Until([&] { return CrateX() == before; })) << "the keys are the view's again";
  Command(XK_y);
  EXPECT_TRUE(Until([] { return CrateX() == -60.5f; }));
  Command(XK_s);
  ASSERT_TRUE(Until([] { return !ED_SCN_ChangedFromSave(); }));
  // The path has the single byte D6 for the Ö, while the title is compared as UTF-8, where the
  // same letter takes two.
  ASSERT_TRUE(ED_SCN_SaveAs("levels\\\xD6l\\\xD6l.sco"));
  EXPECT_TRUE(Until([&] { return display.Title().starts_with("\u00D6l.sco - "); })) << display.Title();

  // The chooser waits for the hands; what they do comes while it does.
  desk::OnDialog("file chooser", [&](s_WND*) {
    for (const KeySym key : {XK_c, XK_a, XK_m, XK_p, XK_slash, XK_c, XK_a, XK_m, XK_p, XK_Return}) display.Press(key);
  });
  ED_selection.DeselectAll();
  Command(XK_o);
  ASSERT_TRUE(Until([] { return !desk::Find("file chooser") && Find(CRATE) && ED_selection.entries.empty(); }));
  // The scene opened here is the one saved with Ctrl+S before it got its second name, so the crate
  // at -60.5 shows that the save reached the file.
  EXPECT_EQ(CrateX(), -60.5f);
}

// Where the layout has no Latin letters, the keys' places count.
TEST_F(EditedByHand, ARussianKeyboardHasTheCommands) {
  ASSERT_TRUE(Open({"--editor", "levels/camp/camp.sco"}, "1280x720"));
  Frames(5);
  ClickOn(Find(CRATE));
  // Each key keeps its place and gets the letter it has on a Russian keyboard. The presses below
  // are then sent by these new names, as the old ones no longer lead to the keys.
  for (const auto& [latin, russian] :
       {std::pair{XK_m, XK_Cyrillic_softsign}, {XK_a, XK_Cyrillic_ef}, {XK_c, XK_Cyrillic_es}, {XK_v, XK_Cyrillic_em}})
    display.Rename(XKeysymToKeycode(display.x, latin), russian);
  Frames(5);
  display.Press(XK_Cyrillic_softsign);
  EXPECT_TRUE(Until([] { return ED_mode.mode == MODE_MOVE; }));

  constexpr int POSITION_X = 1037;
  // No Return follows, so the field still has the keys when select all, copy and paste arrive; 6
  // behind 6 reads 66.
  Type(GetDlgItem(ED_GetDialogHwnd(), POSITION_X), {XK_6});
  Command(XK_Cyrillic_ef);  // all of it is copied, and comes a second time behind itself
  Command(XK_Cyrillic_es);
  display.Press(XK_End);
  Command(XK_Cyrillic_em);
  display.Press(XK_Return);
  EXPECT_TRUE(Until([] { return CrateX() == 66; })) << CrateX();
  Type(GetDlgItem(ED_GetDialogHwnd(), POSITION_X), {XK_6, XK_comma, XK_5, XK_Return});  // as its keypad has it
  EXPECT_TRUE(Until([] { return CrateX() == 6.5f; })) << CrateX();

  constexpr int NAME = 1088;
  ED_WIN_ShowPage(TAB_PROPERTIES);
  Frames(5);
  // The two keys that copied and pasted with Ctrl now have to write their Cyrillic letters.
  Type(GetDlgItem(ED_GetDialogHwnd(), NAME), {XK_Cyrillic_es, XK_Cyrillic_em, XK_1, XK_Return});
  EXPECT_TRUE(Until([] { return Find("см1") != nullptr; })) << ED_selection.GetFirstName();
}

TEST_F(EditedByHand, MenusAreWorkedByKeys) {
  ASSERT_TRUE(Open({"--editor", "levels/camp/camp.sco"}, "1280x720"));
  Frames(5);
  ClickOn(Find(CRATE));
  Frames(3);
  // A new node goes to the end of the list, so the old count is its index. The undo and redo below
  // are judged by whether that index has a node.
  const u32 before = ED_ent_list.count;
  display.Key(XK_Alt_L, true);
  display.Press(XK_c);  // Create: a model, an empty one, a dummy
  display.Key(XK_Alt_L, false);
  // The menu opens on its first entry, so two steps down reach the third, the dummy.
  for (const KeySym key : {XK_Down, XK_Down, XK_Return}) display.Press(key);  // between two frames
  ASSERT_TRUE(Until([&] { return ED_ent_list.count == before + 1; }));
  EXPECT_EQ(ED_ent_list.GetNod(before)->kind, NK_DUMMY);
  EXPECT_TRUE(Find(CRATE));
  Command(XK_z);
  EXPECT_TRUE(Until([&] { return !ED_ent_list.GetNod(before); }));
  // Shift held around Ctrl+Z makes it a redo, and the node comes back under the same index.
  display.Key(XK_Shift_L, true);
  Command(XK_z);
  display.Key(XK_Shift_L, false);
  EXPECT_TRUE(Until([&] { return ED_ent_list.GetNod(before) != nullptr; }));

  display.MoveTo(22, 10);
  display.Click();
  Frames(3);
  display.MoveTo(60, 97);  // File, Last scenes
  Frames(5);
  display.Press(XK_Escape);
  Frames(3);
  display.Press(XK_m);
  EXPECT_TRUE(Until([] { return ED_mode.mode == MODE_MOVE; })) << "Esc leaves no submenu that keeps the keys";
}

TEST_F(EditedByHand, WhatIsDraggedMovesAtOnceAndGoesBackInOneStep) {
  ASSERT_TRUE(Open({"--editor", "levels/camp/camp.sco"}, "1280x720"));
  Frames(5);
  const c_Vector3 place = Find(CRATE)->pos->transform->position;
  const auto moved = [&] { return Find(CRATE)->pos->transform->position.Dist(place); };
  const auto drag = [&](int right) {
    display.Button(1, true);
    Frames(2);
    // Ten moves with a frame after each give the drag ten steps, and a single undo has to take
    // them all back.
    for (int i = 0; i < 10; i++) {
      display.MoveBy(right, 2);
      Frames(1);
    }
    EXPECT_GT(moved(), 0.1f) << "while the button is held";
    display.Button(1, false);
    Frames(2);
  };
  ClickOn(Find(CRATE));
  Frames(3);
  constexpr int POSITION_X = 1037;
  const RECT field = GetDlgItem(ED_GetDialogHwnd(), POSITION_X)->seen;
  display.MoveTo((field.left + field.right) / 2, (field.top + field.bottom) / 2);
  drag(4);
  Command(XK_z);
  EXPECT_TRUE(Until([&] { return moved() == 0; }));

  // From here the scene counts as saved, so the check further down can tell whether a drag that
  // was called off leaves a change behind.
  ED_scene.MarkSaved();
  const RECT other = GetDlgItem(ED_GetDialogHwnd(), POSITION_X + 1)->seen;  // two clicks on one would be a double click
  display.MoveTo((other.left + other.right) / 2, (other.top + other.bottom) / 2);
  display.Button(1, true);
  Frames(2);
  display.MoveBy(30, 0);
  EXPECT_TRUE(Until([&] { return moved() > 0; }));
  display.Press(XK_Escape);
  EXPECT_TRUE(Until([&] { return moved() == 0; }));
  // The button is still down: the mouse has to move on without taking the crate along again.
  display.MoveBy(30, 0);
  Frames(2);
  display.Button(1, false);
  Frames(2);
  EXPECT_EQ(moved(), 0) << "Esc calls it off";
  EXPECT_EQ(ED_selection.entries.size(), 1u);
  EXPECT_FALSE(ED_SCN_ChangedFromSave());

  for (const KeySym key : {XK_m, XK_n}) {  // snaps while it moves
    display.Press(key);
    Frames(2);
  }
  float x = 0, y = 0;
  ASSERT_TRUE(I3D_driver->ProjectPoint(ED_NOD_WorldPos(Find(CRATE)), &x, &y));
  display.MoveTo(static_cast<int>(x), static_cast<int>(y) + ViewTop());
  drag(8);
  Command(XK_z);
  EXPECT_TRUE(Until([&] { return moved() == 0; }));
}

// One long move turns as far as several short ones.
TEST_F(EditedByHand, TheRightButtonTurnsTheViewAndLettersFlyMeanwhile) {
  ASSERT_TRUE(Open({"--editor", "levels/camp/camp.sco"}, "1280x720"));
  Frames(5);
  const s_GAM_FreeCamera& eye = GAM_free_camera;
  display.MoveTo(400, 400);
  Frames(2);
  // The same 60 pixels come once as one move and once as six of 10. Both have to turn by 0.24,
  // which is 0.004 a pixel.
  for (const int moves : {1, 6}) {
    const float before = eye.yaw;
    display.Button(3, true);
    for (int i = 0; i < moves; i++) {
      display.MoveBy(60 / moves, 0);
      // The single move gets no frame before the button is released, so it must count even when
      // both arrive together.
      if (moves > 1) Frames(1);
    }
    display.Button(3, false);
    Frames(3);
    EXPECT_NEAR(before - eye.yaw, 0.24f, 0.005f) << moves << " moves";
  }
  display.Button(3, true);
  Frames(2);
  const c_Vector3 place = eye.position;
  display.Key(XK_w, true);
  EXPECT_TRUE(Until([&] { return eye.position.Dist(place) > 1; }));
  display.Key(XK_w, false);
  display.Button(3, false);
  Frames(2);
  const float yaw = eye.yaw;
  display.MoveBy(50, 0);
  Frames(2);
  EXPECT_EQ(eye.yaw, yaw) << "the mouse is free again";
}

TEST_F(EditedByHand, ATestGameEndsWhateverTheHandsHold) {
  ASSERT_TRUE(Open({"--editor", "levels/camp/camp.sco"}, "1280x720"));
  Frames(5);
  // Runs a test game while something in the editor is held or half done, then returns with F8. The
  // buttons are released while the game runs, so the editor has to end by itself what was begun
  // with them.
  const auto plays_in_between = [&](const char* held) {
    SCOPED_TRACE(held);
    display.Press(XK_F8);
    ASSERT_TRUE(Until([] { return Plays() && GAM_IsGameMode(); }, 60));
    display.Button(1, false);
    display.Button(3, false);
    for (const KeySym key : {XK_w, XK_a, XK_1}) display.Press(key);
    Frames(3);
    display.Press(XK_F8);
    ASSERT_TRUE(Until([] { return !GAM_IsGameMode() && !GAM_IsLevelLoading(); }, 60));
    Frames(3);
  };
  const auto place = [] { return Find(CRATE)->pos->transform->position; };
  ClickOn(Find(CRATE));
  Frames(3);
  const c_Vector3 before = place();
  constexpr int POSITION_X = 1037;
  Type(GetDlgItem(ED_GetDialogHwnd(), POSITION_X), {XK_minus, XK_6, XK_0});
  plays_in_between("typing");
  // No Return was pressed: starting the game takes the number over as it stands. The 9 that
  // follows must not be added to it, which would make -609.
  EXPECT_EQ(CrateX(), -60);
  display.Press(XK_9);
  Frames(3);
  EXPECT_EQ(CrateX(), -60);
  Command(XK_z);
  EXPECT_TRUE(Until([&] { return place() == before; }));

  display.Press(XK_m);
  Frames(2);
  float x = 0, y = 0;
  ASSERT_TRUE(I3D_driver->ProjectPoint(ED_NOD_WorldPos(Find(CRATE)), &x, &y));
  // The button stays down, so that what comes after the call decides how the drag ends.
  const auto drag = [&] {
    display.MoveTo(static_cast<int>(x), static_cast<int>(y) + ViewTop());
    display.Button(1, true);
    Frames(2);
    for (int i = 0; i < 5; i++) {
      display.MoveBy(10, 0);
      Frames(1);
    }
  };
  drag();
  const c_Vector3 dragged = place();
  EXPECT_GT(dragged.Dist(before), 0.1f);
  plays_in_between("a drag");
  display.MoveBy(40, 0);
  Frames(2);
  EXPECT_EQ(place(), dragged) << "it no longer sticks to the mouse";
  Command(XK_z);
  EXPECT_TRUE(Until([&] { return place() == before; }));

  ED_scene.MarkSaved();
  drag();
  display.Press(XK_Escape);
  display.Button(1, false);
  Frames(2);
  EXPECT_EQ(place(), before) << "Esc calls it off";
  EXPECT_FALSE(ED_SCN_ChangedFromSave());

  display.Press(XK_s);
  display.MoveTo(300, 300);
  display.Button(1, true);
  Frames(1);
  display.MoveBy(200, 100);
  Frames(1);
  // Without a rectangle begun the next steps would prove nothing, so the test stops here if there
  // is none.
  ASSERT_TRUE(ED_rubber_band.active);
  plays_in_between("a rectangle");
  EXPECT_FALSE(ED_rubber_band.active);

  display.Button(3, true);
  Frames(2);
  const float yaw = GAM_free_camera.yaw;
  plays_in_between("the view");
  display.MoveBy(50, 0);
  Frames(2);
  EXPECT_EQ(GAM_free_camera.yaw, yaw);

  GAM_ED_AIARRAY_Manager(AIA_COMMAND_CREATE_POLY, nullptr, nullptr);
  // Counts the corners in the whole scene, passing over empty entries. The scene may have some
  // already, so the checks compare with the count from before.
  const auto corners = [] {
    return std::ranges::count_if(ED_ent_list.ent,
                                 [](const auto& e) { return e && e->nod && e->nod->kind == UDK_AIA_VERTEX; });
  };
  const auto before_area = corners();
  for (const auto& [corner_x, corner_y] : {std::pair{300, 500}, {500, 500}, {500, 600}}) {
    display.MoveTo(corner_x, corner_y);
    Frames(1);
    display.Click();
    Frames(2);
  }
  EXPECT_EQ(corners(), before_area + 3);
  // Of the three corners one is taken back, and the game in between must neither drop the area nor
  // add to it: two remain.
  Command(XK_z);
  EXPECT_TRUE(Until([&] { return corners() == before_area + 2; })) << "one corner is taken back";
  plays_in_between("an area");
  EXPECT_EQ(corners(), before_area + 2) << "it is drawn on";
}

TEST_F(EditedByHand, TypingEndsWithEscTabAndCommands) {
  ASSERT_TRUE(Open({"--editor", "levels/camp/camp.sco"}, "1280x720"));
  Frames(5);
  ClickOn(Find(CRATE));
  Frames(3);
  constexpr int POSITION_X = 1037;
  const float before = CrateX();
  // Types -6 and one more key without a Return, so each use can try another way to end the typing.
  const auto type = [&](KeySym last) { Type(GetDlgItem(ED_GetDialogHwnd(), POSITION_X), {XK_minus, XK_6, last}); };
  type(XK_m);
  EXPECT_EQ(ED_mode.mode, MODE_SELECT) << "letters are no commands meanwhile";
  display.Press(XK_Escape);
  Frames(4);
  EXPECT_EQ(CrateX(), before);
  EXPECT_FALSE(ED_selection.entries.empty());
  type(XK_1);
  display.Press(XK_Tab);
  EXPECT_TRUE(Until([] { return CrateX() == -61; }));
  display.Press(XK_Escape);
  Frames(4);
  // Type clicks once more at the same place, which makes it a double click, and the -61 in the
  // field gives way to -63.
  display.Click();  // with the one that begins the typing, two
  type(XK_3);
  display.Press(XK_Return);
  EXPECT_TRUE(Until([] { return CrateX() == -63; })) << CrateX() << ": a double click takes the whole number";

  // All of it between two frames, as on a machine that is slow for once.
  const RECT field = GetDlgItem(ED_GetDialogHwnd(), POSITION_X)->seen;
  display.MoveTo((field.left + field.right) / 2, (field.top + field.bottom) / 2);
  display.Click();
  // -65 loses its 5 and gets a 2. The -62 has to be in the crate before Ctrl+S saves, since a
  // number taken over later would leave the scene changed.
  for (const KeySym key : {XK_minus, XK_6, XK_5, XK_BackSpace, XK_2}) display.Press(key);
  Command(XK_s);
  EXPECT_TRUE(Until([] { return CrateX() == -62 && !ED_SCN_ChangedFromSave(); })) << CrateX();

  display.Click();  // two again
  type(XK_4);
  // The answer is laid down before the window is asked to close, because the question comes up
  // within a later frame. Cancel keeps the editor open, and the frames at the end let it go on.
  desk::Answer(IDCANCEL);  // there is something to save
  display.AskToClose();
  EXPECT_TRUE(Until([] { return CrateX() == -64; })) << CrateX();
  Frames(3);
}

TEST_F(EditedByHand, DialogsTakeWhatTheHandsDo) {
  ASSERT_TRUE(Open({"--editor", "levels/camp/camp.sco"}, "1280x720"));
  Frames(5);
  // The test chooses entry 0, so it proves something only if another value was set before.
  ASSERT_NE(ED_settings.difficulty, 0u);
  constexpr int ROW_HEIGHT = 20;
  std::thread hand;  // that sees what it does, while the dialog waits for it
  desk::OnDialog("IDD_ED_PROPS", [&](s_WND* dialog) {
    constexpr int DIFFICULTY = 1189;
    // The dialog can paint and open its list only once this handler has returned, so the clicks
    // come from a thread. Before its clicks the thread waits for what the window shows.
    hand = std::thread([this, combo = GetDlgItem(dialog, DIFFICULTY)] {
      const auto middle = [=] { return POINT{(combo->seen.left + combo->seen.right) / 2, combo->seen.bottom - 6}; };
      TST_WaitFor([&] {  // until its plain ground is there
        // The x is 0 until the field has its place. After that, two points of the field with the
        // same colour tell that it is painted.
        const POINT at = middle();
        return at.x && display.Pixel(at.x, at.y) == display.Pixel(at.x + 30, at.y - 8);
      });
      const auto [x, y] = middle();
      // The list opens below the field, so its first row is 20 pixels down. The colour there is
      // noted before the click, and a change shows that the list is open.
      const int row = y + ROW_HEIGHT;
      const auto colour = display.Pixel(x, row);
      display.MoveTo(x, y);
      display.Click();
      TST_WaitFor([&] { return display.Pixel(x, row) != colour; });
      display.MoveTo(x, row);
      display.Click();
      TST_WaitFor([=] { return combo->sel == 0; });
      display.Press(XK_Return);
    });
  });
  ED_EditorProperties();
  // The thread still presses Return after its last wait, so it is joined before the value is read.
  hand.join();
  EXPECT_EQ(ED_settings.difficulty, 0u) << "the list of a dialog opens";

  constexpr int ADD = 1017;
  desk::OnDialog("#236", [&](s_WND* groups) {
    // The answer to the inner dialog has to be laid down before the click on ADD opens it. Escape
    // then goes to the outer one, and the new group stays all the same.
    desk::OnDialog("#237", [&](s_WND*) {
      for (const KeySym key : {XK_w, XK_e, XK_s, XK_t, XK_Tab, XK_8, XK_Return}) display.Press(key);
    });
    desk::Click(groups, ADD);
    display.Press(XK_Escape);
  });
  GAM_ED_StartRespawnPointGroupsEditor();
  ASSERT_EQ(std::ranges::distance(ED_respawn_groups), 1);
  EXPECT_EQ(ED_respawn_groups[0].name, "west");
  EXPECT_EQ(ED_respawn_groups[0].limit, 8);

  // Both clicks between two frames, on the row below the one that was found.
  constexpr int MODELS = 1270, SEARCH = 1122, FIND = 1039, ABOVE = 5;  // the found row has a fifth of the list above it
  ED_WIN_ShowPage(TAB_DATABASE);
  desk::Type(ED_GetDialogHwnd(), SEARCH, "hut_door");
  desk::Click(ED_GetDialogHwnd(), FIND);
  // The selection is emptied, so that what is in it later comes from the two clicks and not from
  // the search.
  ED_selection.DeselectAll();
  Frames(5);
  const RECT list = GetDlgItem(ED_GetDialogHwnd(), MODELS)->seen;
  // The row that was found begins a fifth of the way down the list. Three halves of 20 are 30
  // pixels more, which is the middle of the row below it.
  display.MoveTo((list.left + list.right) / 2, list.top + (list.bottom - list.top) / ABOVE + ROW_HEIGHT * 3 / 2);
  Frames(2);
  display.Click();
  display.Click();
  ASSERT_TRUE(Until([] { return !ED_selection.entries.empty(); }));
  EXPECT_EQ(std::string(ED_selection.entries[0].Root()->dev_name).substr(0, 4), "mast");
}

TEST(WithoutDisplay, TheGameSaysSo) {
  // Both variables are cleared, because either one could lead the game to a display of the
  // machine.
  unsetenv("DISPLAY");
  unsetenv("WAYLAND_DISPLAY");
  s_OPTIONS options;
  std::string error;
  const std::string folder = TST_NewFolder();
  ASSERT_TRUE(ReadOptions({"--window", "--write", folder}, &options, &error));
  c_Session session(options);
  // Capturing begins before Run, and the text is compared as a whole, so nothing else may be
  // printed to the error stream either.
  testing::internal::CaptureStderr();
  EXPECT_EQ(session.Run(), EXIT_START);
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "game: no window: there is no display\n");
  std::filesystem::remove_all(folder);
}
