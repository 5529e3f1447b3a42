// The panel and its own pages, modes, menus, prompts and the editor's files.
#include "base/bytes.h"
#include "engine/core/messages.h"
#include "engine/core/utf8.h"
#include "engine/desktop/menus.h"
#include "engine/desktop/system.h"
#include "engine/files/folders.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "game/core/host_menu.h"
#include "game/core/play_rules.h"
#include "game/editor/dialogs/editor_files.h"
#include "game/editor/dialogs/file_dialogs.h"
#include "game/editor/dialogs/small_dialogs.h"
#include "game/editor/settings.h"
#include "game/frame/manager.h"
#include "game/level/start_options.h"
#include "game/scene/scenes.h"
#include "game/scene/selection_groups.h"
#include "tests/game/editor/designer.h"

using Panel = c_Designer;

// A failed ASSERT_TRUE leaves only this helper, not the test that called it: the test is marked as
// failed and goes on without the file.
static void Write(const char* path, const std::string& text) {
  ASSERT_TRUE(fwriteall_safe(path, text.data(), text.size()));
}

TEST_F(Panel, TabsComeAndGoAndAreRemembered) {
  constexpr int TABS = 1034;
  EXPECT_EQ(desk::Rows(ED_win.panel, TABS), (t_Names{"Transform", "Properties", "Help", "Database", "Scene"}));
  desk::MenuPick(HOST_PAGE_HISTORY);
  Frames(1);
  EXPECT_EQ(desk::Name(ED_GetDialogHwnd()), "IDD_ED_TAB_HISTORY");
  desk::Tab(ED_win.panel, TABS, 2);
  EXPECT_EQ(desk::Name(ED_GetDialogHwnd()), "IDD_ED_TAB_HELP");
  desk::Tab(ED_win.panel, TABS, 3, 1);
  EXPECT_EQ(ED_win.open_kind, TAB_TRANSFORM);
  // Ending and opening the editor again shows what was stored. History was added last but comes
  // back second, so the restored pages have an order of their own.
  Stop();
  Open();
  EXPECT_EQ(desk::Rows(ED_win.panel, TABS), (t_Names{"Transform", "History", "Properties", "Help", "Scene"}));
  while (!ED_win.slots.empty()) desk::Tab(ED_win.panel, TABS, 0, 1);
  EXPECT_FALSE(ED_GetDialogHwnd());

  ED_WIN_OpenClose();
  ED_WIN_TAB_ShowHide(HOST_PAGE_HISTORY);  // a page needs its panel
  EXPECT_TRUE(ED_win.panel && ED_win.open_kind == TAB_HISTORY);
  ED_WIN_OpenClose();
  Stop();
  Open();
  EXPECT_FALSE(ED_win.panel);
  ED_ChangeMode(MODE_RULER, 1);
  EXPECT_EQ(ED_win.open_kind, TAB_HELP);
}

TEST_F(Panel, HistoryShowsWhatIsDoneAndUndone) {
  Select({"crate"});
  Entity("crate").Command(EC_MOVE_BY, nullptr, {1, 0, 0});
  ED_WIN_ShowPage(TAB_HISTORY);
  const char* moved = "Change pos crate (1.00,0.00,0.00)";
  EXPECT_EQ(desk::Rows(ED_win.page, 1050), (t_Names{"Select entity: crate", moved}));
  ED_Undo();
  const t_Names undone = {"Select entity: crate", "", "===== Redo =====", moved};
  EXPECT_EQ(desk::Rows(ED_win.page, 1050), undone);
  // Dropping the selection after an undo adds no row and must not cost the step that can still be
  // redone.
  Select({});
  EXPECT_EQ(desk::Rows(ED_win.page, 1050), undone);
  Entity("crate").Command(EC_MOVE_BY, nullptr, {0, 1, 0});
  Frames(1);
  EXPECT_EQ(desk::Rows(ED_win.page, 1050), (t_Names{"Select entity: crate", "Change pos crate (0.00,1.00,0.00)"}));
}

TEST_F(Panel, GroupsAreMadeRecalledAndDeleted) {
  enum { NEW = 1036, DELETE = 1037, ADD = 1039, LIST = 1155, DETAIL = 1362 };
  ED_WIN_ShowPage(TAB_HELP);
  s_WND* page = ED_win.page;
  desk::Click(page, NEW);
  EXPECT_TRUE(WasTold("Nothing selected"));
  const auto make = [&](const t_Names& members, std::string name) {
    Select(members);
    desk::OnDialog("IDD_ED_NEWLIB", [name](s_WND* dlg) {
      desk::Click(dlg, IDOK);  // without a name it stays open
      for (const char16_t letter : TXT_FromUtf8(name)) SendMessage(GetDlgItem(dlg, 1052), WM_CHAR, letter, 0);
      desk::Click(dlg, IDOK);
    });
    desk::Click(page, NEW);
  };
  make({"crate", "door"}, "Things");
  make({"lamp"}, "достопримечательности");
  // The first name is made lower-case. The second is cut between letters: of its 21 Cyrillic
  // letters 15 are kept, which take 30 bytes in UTF-8.
  EXPECT_EQ(desk::Rows(page, LIST), (t_Names{"things", "достопримечател"}));
  EXPECT_EQ(desk::State(page, DETAIL), -1);
  desk::Choose(page, DETAIL, 1);
  EXPECT_EQ(ED_sel_groups.groups[1].detail, 1u);
  ASSERT_TRUE(ED_SCN_Save("levels\\groups\\groups.sco", 0) && ED_SCN_Open("levels\\groups\\groups.sco"));
  EXPECT_EQ(ED_sel_groups.groups.at(0).detail, ED_GROUP_NO_DETAIL);
  EXPECT_EQ(ED_sel_groups.groups.at(1).detail, 1u);

  // The group was made with the door in it, so recalling it has to pass over the member that is
  // gone.
  ED_ent_list.DeleteEntity(Index("door"));
  desk::DblClick(page, LIST, 0);
  EXPECT_EQ(Selected(), t_Names{"crate"});
  desk::Choose(page, LIST, 1);
  desk::Click(page, ADD);
  EXPECT_EQ(Selected(), (t_Names{"crate", "lamp"}));
  for (int i = 0; i < 3; i++) desk::Click(page, DELETE);
  EXPECT_EQ(desk::Rows(page, LIST), t_Names{});
}

TEST_F(Panel, TheRulerAddsUpItsStretches) {
  ED_ChangeMode(MODE_RULER, 1);
  Click({-3, -2, 0});
  Click({0, -2, 0});
  const POINT end = Pixel({0, -4, 0});
  ED_MOUSE_Event(0, end.x, end.y, 0);
  // Takes the number behind the last blank of a reading. It works only while a number is there;
  // outside the ruler mode the label ends at its colon, as the last check shows.
  const auto value = [](int id) {
    const std::string text = desk::Text(ED_win.page, id);
    return std::stof(text.substr(text.rfind(' ')));
  };
  // The first stretch, from x -3 to 0, is 3 long. The second still follows the mouse, from y -2 to
  // -4: its length is 2, its difference along y -2, and the sum 3 + 2 = 5. The tolerance is for
  // places rounded to whole pixels.
  EXPECT_NEAR(value(1156), 2, 0.1f);
  EXPECT_NEAR(value(1158), -2, 0.1f);
  EXPECT_NEAR(value(1163), 5, 0.1f);
  ED_ChangeMode(MODE_SELECT, 1);
  Frames(1);
  EXPECT_EQ(desk::Text(ED_win.page, 1163), "SumDistance:");
}

TEST_F(Panel, APickTakesAColourOrIsCalledOff) {
  Screen().SetRaster(1);
  ED_WIN_ShowPage(TAB_HELP);
  ED_ChangeMode(MODE_ROTATE, 1);
  u32 colour = 0xAA000000;
  // Three ways to call a pick off: choosing a mode, turning to a page and selecting something.
  // Each must give the former mode back and leave the colour alone.
  const std::function<void()> ends[] = {[] { ED_ChangeMode(MODE_ROTATE, 1); }, [] { ED_WIN_OnSelChanged(TAB_HELP); },
                                        [this] { Select({"lamp"}); }};
  for (const auto& end : ends) {
    ASSERT_EQ(ED_PICK_StartOne(&colour, {}), 0);
    EXPECT_EQ(ED_PICK_StartOne(&colour, {}), -1);
    end();
    EXPECT_EQ(ED_mode.mode, MODE_ROTATE);
  }
  EXPECT_EQ(colour, 0xAA000000);
  ED_PICK_StartOne(&colour, {});
  Click(CRATE + c_Vector3{0, 0, 0.2f});
  EXPECT_GT(colour >> 16 & 255, colour & 255) << "wood is rather red than blue";
  // Only the lower 24 bits are replaced; the highest byte keeps the 0xAA it was started with.
  EXPECT_EQ(colour >> 24, 0xAAu);
  EXPECT_EQ(desk::Rows(ED_MainWindow(), 0).at(0), "RotateZ");
}

TEST_F(Panel, MenuSwitchesReachTheRendererAndShowTheirState) {
  s_I3D_ViewSettings view;
  for (u32 wanted : {1, 2, 0}) {
    ED_Menu_Pressed(HOST_WIRE_FRAME);
    I3D_driver->GetViewSettings(&view);
    EXPECT_EQ(view.draw_mode, wanted);
  }
  for (u32 on : {0, 1}) {
    ED_Menu_Pressed(HOST_FOG);
    // Opening the menu brings its check marks up to date, so it comes before the mark is read. The
    // renderer keeps the opposite, a switch for what is off.
    ED_EnterMenu();
    I3D_driver->GetViewSettings(&view);
    EXPECT_EQ(view.is_off[I3D_OFF_FOG], !on);
    EXPECT_EQ(IsMenuItemChecked(GetMenu(ED_MainWindow()), HOST_FOG), static_cast<int>(on));
  }
  // With snap switched on, asking for the move mode ends in the snap mode, and neither a progress
  // text nor the beginning of a frame undoes that.
  ED_mode.snap = 1;
  ED_ChangeMode(MODE_MOVE, 1);
  EXPECT_STREQ(OSI_Get(), "Mode: Snap");
  ED_STBAR_SetProgressText("working");
  ED_MODE_BeginFrame();
  EXPECT_EQ(ED_mode.mode, MODE_SNAP);
}

TEST_F(Panel, SettingsOfEveryVersionAreRead) {
  // The versions lay out their words differently, and what one lacks or holds out of range gets a
  // usable value. In version 6 the fourth word, 9, is no valid difficulty and is read as 1;
  // version 1 has only two words and gets 1 for difficulty, collision and level.
  const struct {
    u32 version;
    std::vector<u32> words;  // after the ten rights
    u32 scripts, difficulty, collision, level, shown;
  } cases[] = {{1, {1, 0xFE}, 1, 1, 1, 1, 0xFE},
               {4, {1, 0, 1, 3, 0xFD}, 0, 3, 1, 1, 0xFD},
               {6, {1, 1, 1, 9, 1, 5, 6, 0xFB}, 1, 1, 5, 6, 0xFB},
               {7, {1, 1, 1, 2, 1, 0xF7, 1, 5, 9}, 1, 2, 1, 1, 0xF7},
               {8, {1, 1, 1, 1, 0, 1, 5, 0xEF, 1, 5, 9}, 1, 0, 5, 1, 0xEF},
               {9, {1, 1, 0}, 0, 1, 1, 1, ~0u}};
  for (const auto& c : cases) {
    s_ByteWriter out;
    out.U32(c.version);
    out.Text(std::string(256, 'x'), 256);
    // The right of index 2 is withheld, and the check asks for it as a bit: 1 << 2 is the 4 given
    // to HasClassRights.
    for (int i = 0; i < 10; i++) out.U32(i != 2);
    for (u32 word : c.words) out.U32(word);
    Write("cfg\\edit.cfg", {out.bytes.begin(), out.bytes.end()});
    for (int round = 0; round < 2; round++) {  // the second as it was written again
      ED_CFG_Load();
      const s_ED_EditorSettings& s = ED_settings;
      EXPECT_EQ(
          std::tuple(GAM_start_options.use_object_scripts, GM_rules.difficulty, GAM_start_options.collision_option,
                     s.level_option, ED_GetShowHideMask(), ED_scene_state.low_detail, s.HasClassRights(4)),
          std::tuple(c.scripts, c.difficulty, c.collision, c.level, c.shown, 0u, 0))
          << c.version;
      ED_CFG_Save();
    }
  }
  std::vector<u8> bytes;
  FS_ReadAll("cfg\\edit.cfg", &bytes);
  EXPECT_EQ(bytes.size(), 348u);
  EXPECT_EQ(ED_BESDIR_Get(), "gfx\\scenes");
}

TEST_F(Panel, PromptsAndChoosersGiveWhatWasChosen) {
  // The two rows chosen become bits of the result: 1 << 6 is 0x40, 1 << 9 is 0x200, together
  // 0x240.
  desk::OnDialog("#172", [](s_WND* dlg) {
    desk::Choose(dlg, 1201, 6);
    desk::Choose(dlg, 1201, 9);
    desk::Click(dlg, IDOK);
  });
  EXPECT_EQ(ED_AskFaunaTypes(nullptr), 0x240u);
  std::vector<s_ED_SectorMark> sectors;
  desk::OnDialog("#175", [](s_WND* dlg) {
    desk::Choose(dlg, 1219, 0);
    desk::Click(dlg, 3);
  });
  EXPECT_EQ(ED_AskSectors(&sectors, nullptr), SECTORS_ALSO_THESE);
  EXPECT_TRUE(sectors.at(0).marked);

  desk::PickFile({"g\\objects\\crate.bes"});
  const std::string model = ED_SelectBESFileDialog(nullptr);
  EXPECT_EQ(ED_BESDIR_Get() + "\\crate.bes", model);
  COM_CreateDirectory("own");
  for (const t_Names& files : {t_Names{"own\\a.stg"}, t_Names{"own\\a.stg", "own\\b.stg"}}) {
    for (const std::string& file : files) Write(file.c_str(), "");
    desk::PickFile(files);
    const t_Names chosen = ED_ANIM_ChooseStgFile();
    ASSERT_EQ(chosen.size(), files.size());
    EXPECT_EQ(chosen.back(), "c:\\game\\" + files.back());
  }
}

TEST_F(Panel, ToolsReadTheirFiles) {
  for (const char* folder : {"dev\\editor", "own\\below"}) COM_CreateDirectory(folder);
  // A group is a name, a count and that many pairs: rifles has 2, so the item at index 1 is (2,
  // 20). The count in the second line is far beyond its one pair; loading reports failure but
  // keeps the group read before.
  Write("dev\\editor\\itemgrps.ini", "rifles 2  1 10  2 20\r\nhuge 2000000000 1 1\n");
  EXPECT_FALSE(ED_ITEMGRP_Load());
  ASSERT_EQ(ED_item_groups.size(), 1u);
  EXPECT_EQ(ED_item_groups[0].items.at(1), std::pair(2, 20));

  for (const char* file : {"own\\a.DDS", "own\\below\\b.dds", "own\\c.xdds", "own\\dds"}) Write(file, "");
  // The link leads from own\below back to own. A walk that followed it would find the same files
  // again, round after round.
  std::filesystem::create_directory_symlink("..", written + "/own/below/round");
  t_Names found;
  ED_WalkFilesByExtension("own", "*.dds", [&](const char* folder, const s_FINDDATA&) { found.push_back(folder); });
  EXPECT_EQ(found, (t_Names{"own", "own\\below"}));

  // A 64-bit number holds 16 hex digits, so the leading FF falls off the top and 0xA3F is left.
  // Digits of both cases count.
  u64 id = 0;
  EXPECT_TRUE(ED_ParseTrailingHex64("light_FF00000000000000A3f", &id));
  EXPECT_EQ(id, 0xA3Fu);
}
