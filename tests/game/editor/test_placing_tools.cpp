// Transform page, toolbar, align, drop, grid and snapping.
#include "engine/core/messages.h"
#include "engine/desktop/controls.h"
#include "engine/files/registry.h"
#include "engine/render/lighting.h"
#include "game/editor/panel/insertable.h"
#include "game/editor/selection/align.h"
#include "game/editor/selection/picking.h"
#include "game/editor/selection/selection_properties.h"
#include "game/editor/settings.h"
#include "game/editor/toolbar.h"
#include "game/editor/view/grid.h"
#include "game/level/start_options.h"
#include "game/scene/selection_groups.h"
#include "tests/game/editor/designer.h"

// The tests work the editor's windows, tools and mouse as a user would and then read from the
// nodes where things came to lie. Dialogs are answered ahead: desk::OnDialog is given the clicks
// before the call that opens the dialog. Enter confirms what was typed on the page that is open,
// so a test opens its page first. Point turns a pixel of the view into screen coordinates and lets
// one frame pass, so a press, a drag and a release need calls of their own.
class PlacingTools : public c_Designer {
 protected:
  enum { POSITION_X = 1037, ROTATION_Z = 1042, SCALE_X = 1043, LABEL = 1044, UNIFORM = 1049, FACTOR = 1050 };

  void Enter(int field, const char* text) {
    ASSERT_TRUE(desk::Type(ED_win.page, field, text));
    SendMessage(ED_win.page, WM_COMMAND, IDOK, 0);
    Frames(1);
  }
  static void Link(const char* child, const char* parent) {
    Entity(child).Command(EC_SET_PARENT, nullptr, Root(parent));
  }
  void AlignTo(c_Vector3 target, std::vector<int> clicks) {
    desk::OnDialog("#115", [=](s_WND* dlg) {
      for (const int id : clicks) desk::Click(dlg, id);
    });
    ED_TB_IconPressed(TOOL_ALIGN);
    Click(target);
  }
  void Point(POINT pixel, int buttons) {
    ClientToScreen(ED_MainWindow(), &pixel);
    desk::Mouse(pixel.x, pixel.y, buttons);
    Frames(1);
  }
};

TEST_F(PlacingTools, TypedPlacementIsAppliedOnceAndUndoneInOneStep) {
  s_WND* page = Page(TAB_TRANSFORM);
  const std::string hint = desk::Text(page, LABEL);  // nothing is selected
  Select({"crate"});
  EXPECT_EQ(desk::Text(page, ROTATION_Z) + desk::Text(page, LABEL), "25.0000Absolute");
  const size_t steps = ED_scene.steps.size();
  // None of these may make a step: 2.00005 differs from the crate's 2 by less than the four
  // decimals shown, an empty field holds no number, and 1e99 overflows a float. The valid 2 beside
  // the scale "wide" changes nothing either.
  for (const char* nothing : {"2.00005", "", "1e99"}) Enter(POSITION_X, nothing);
  desk::Type(page, POSITION_X, "2");
  Enter(SCALE_X, "wide");
  EXPECT_EQ(ED_scene.steps.size(), steps);

  // Both fields are confirmed together, 200 percent and x 5, and one undo has to take back both.
  // The cancel in between must not touch what was already applied.
  desk::Type(page, SCALE_X, "200");
  Enter(POSITION_X, "5");
  SendMessage(page, WM_COMMAND, IDCANCEL, 0);
  EXPECT_TRUE(IsNear(Place("crate"), {5, 5, 0}));
  EXPECT_TRUE(IsNear(Root("crate")->pos->transform->scale, {2, 1, 1}));
  ED_Undo();
  EXPECT_TRUE(IsNear(Root("crate")->pos->transform->scale, {1, 1, 1}));
  EXPECT_EQ(desk::Text(page, POSITION_X), "2.0000");
  Select({});
  EXPECT_EQ(desk::Text(page, LABEL), hint);

  Entity("crate").Command(EC_SET_SCALE, nullptr, {2, 2, 2});
  Link("door", "crate");  // which is turned, too
  Select({"door"});
  Enter(POSITION_X, "7");
  EXPECT_NEAR(Root("door")->pos->transform->position.x, 7, 0.001);
}

TEST_F(PlacingTools, SeveralEntitiesTakeOffsetsUnlessOneMayNotBeEdited) {
  s_WND* page = Page(TAB_TRANSFORM);
  Select({"crate", "bed"});
  desk::Click(page, UNIFORM);
  desk::Type(page, FACTOR, "50");
  // With two entities the number is an offset: each x grows by 1, so their sum goes from -8 to -6.
  // The 50 percent become a scale of 0.5 on all three axes. Afterwards the field is back at 0, so
  // confirming again would not move them further.
  Enter(POSITION_X, "1");
  EXPECT_TRUE(IsNear(Place("crate") + Place("bed"), {-6, 15, 0}));
  EXPECT_TRUE(IsNear(Root("bed")->pos->transform->scale, {0.5f, 0.5f, 0.5f}));
  EXPECT_EQ(desk::Text(page, POSITION_X) + desk::Text(page, LABEL), "0.0000Relative");
  desk::Click(page, UNIFORM);

  ED_settings.rights[0] = 0;
  EXPECT_FALSE(desk::Type(Page(TAB_HISTORY) ? Page(TAB_TRANSFORM) : nullptr, POSITION_X, "1"));
}

TEST_F(PlacingTools, ToolbarFollowsModeAndAxis) {
  if (!desk::Find("IDD_ED_TOOLBAR")) ED_TB_OpenClose();
  s_WND* frame = desk::Find("IDD_ED_TOOLBAR");
  ASSERT_TRUE(frame);
  RECT client;
  GetClientRect(frame, &client);
  EXPECT_EQ(client.right, 638);
  EXPECT_EQ(desk::Text(frame, 40212), "Parachute (T)");

  desk::Click(frame, 40205);
  desk::Click(frame, 40217);
  EXPECT_EQ(ED_mode.scale_axis, 2u);
  EXPECT_TRUE(TB_IsChecked(GetDlgItem(frame, 134), 40217));
  desk::Click(frame, 40204);
  EXPECT_FALSE(desk::Click(frame, 40219));  // nothing turns uniformly
  // The snap tool is only a switch beside the mode: while rotating it leaves the mode alone, but
  // then the move button leads to the snap mode, and a second click leads from there to plain
  // moving.
  desk::Click(frame, 40200 + TOOL_SNAP);
  EXPECT_EQ(ED_mode.mode, MODE_ROTATE);
  desk::Click(frame, 40203);
  EXPECT_EQ(ED_mode.mode, MODE_SNAP);
  desk::Click(frame, 40200 + TOOL_SNAP);
  EXPECT_EQ(ED_mode.mode, MODE_MOVE);

  MoveWindow(frame, 300, 700, 646, 54);
  ED_TB_OpenClose();
  ED_TB_OpenClose();
  GetWindowRect(desk::Find("IDD_ED_TOOLBAR"), &client);
  EXPECT_EQ(client.left + client.top, 1000);

  WriteFile("dev\\editor\\main_24.bmp", "no picture");
  GAM_ED_TB_SwitchIconSize();
  EXPECT_TRUE(WasTold("cannot load: dev\\editor\\main_24.bmp"));
  EXPECT_FALSE(desk::Find("IDD_ED_TOOLBAR"));
}

TEST_F(PlacingTools, AlignPreviewsKeepsAndCancels) {
  enum { KEEP = 3, ALONG_X = 1003, ALONG_Y = 1004, TURN_X = 1006, ITEM_PIVOT = 1085, TARGET_PIVOT = 1089 };
  const c_Vector3 on_crate = CRATE + c_Vector3(0, 0, 0.3f);
  EXPECT_EQ(ED_ALIGN_Run(ALIGN_START, nullptr), -1);
  Entity("bed").Command(EC_SET_ROT, nullptr, {0, 0, 1});
  Link("door", "bed");
  Select({"door"});
  ED_scene.MarkSaved();
  // Cancel goes back to the start, also behind what KEEP had fixed in between, and the scene
  // counts as unchanged.
  AlignTo(on_crate, {ALONG_X, KEEP, ALONG_Y, TURN_X, IDCANCEL});
  EXPECT_TRUE(IsNear(Place("door"), {5, 0, 0.05f}));
  EXPECT_FALSE(ED_SCN_ChangedFromSave());

  // Pivot goes to pivot along x alone: x becomes the crate's 2 while y and z stay. The turn takes
  // over the direction of the crate's x axis.
  AlignTo(on_crate, {ITEM_PIVOT, TARGET_PIVOT, ALONG_X, KEEP, ALONG_X, TURN_X, IDOK});
  EXPECT_TRUE(IsNear(Place("door"), {2, 0, 0.05f}));
  EXPECT_TRUE(IsNear(Axis("door", 0), Axis("crate", 0)));
  EXPECT_TRUE(ED_SCN_ChangedFromSave());
  EXPECT_EQ(ED_mode.mode, MODE_SELECT);
}

TEST_F(PlacingTools, DropLandsOnTheSceneOrOnOneGroup) {
  Select({"crate"});
  ED_sel_groups.Add("crates", ED_SEL_Names());
  Entity("door").Command(EC_SET_POS, nullptr, CRATE + c_Vector3(0, 0, 6));
  Select({"door", "window"});
  // Row 0 drops onto whatever lies below, row 1 only onto the members of the group. The door hangs
  // 6 above the crate and lands on its top; the window has no crate below and stays at 1.5.
  const auto drop = [&](int row, const char* offset) {
    desk::OnDialog("#196", [=](s_WND* dlg) {
      desk::Choose(dlg, 1313, row);
      desk::Type(dlg, 1052, offset);
      desk::Click(dlg, IDOK);
    });
    ED_TB_IconPressed(TOOL_PARACHUTE);
    Frames(1);
  };
  drop(1, "0");
  EXPECT_NEAR(Place("door").z, Entity("crate").bounds->max_z, 0.03);
  EXPECT_FLOAT_EQ(Place("window").z, 1.5f);
  drop(0, "0.5");
  EXPECT_NEAR(Place("window").z, 0.5, 0.03);
  ED_Undo();
  EXPECT_NEAR(Place("window").z, 1.5, 0.01);

  // The box is centred half a unit below its origin and so reaches from -1 to 0. Its lowest point
  // decides where it stops, which leaves the origin at 1.
  const char* const hanging = "node object \"bag\"\nphs mass 2\nuse 0\nbox 1 1 1  0 0 -0.5\nend\n";
  const s_NOD* const bag = Insert("g\\bag.bes", hanging, {1, -2, 3});
  Select({bag->dev_name});
  drop(0, "0");
  EXPECT_NEAR(ED_NOD_WorldPos(bag).z, 1, 0.03);  // nothing of it is in the ground
}

TEST_F(PlacingTools, ThingsStandOnEarthThatHasBushesButNotInTrees) {
  const struct {
    const char* model;
    bool carries;
  } cases[] = {{"g\\objects\\bank.bes", true}, {"g\\objects\\jungle.bes", true}, {"g\\plants\\tree.bes", false},
               {"g\\plants\\palm.bes", false}, {"g\\plants\\bamboo.bes", false}, {"g\\plants\\bush.bes", false}};
  for (const auto& [model, carries] : cases)
    for (const float turn : {0.0f, 0.7f}) {
      SCOPED_TRACE(model);
      const u32 index = ED_OBJ_Insert(model, 0, 0);
      ASSERT_TRUE(index);
      s_NOD* const nod = ED_ent_list.GetNod(index);
      nod->pos->SetPos({3, 8, 0});
      nod->pos->SetRot({0, 0, turn});
      // The second row of the matrix is the model's y axis, so the rays are shifted along the
      // model also when it is turned by 0.7. They run from z 30 to -30, and hits counts those that
      // stop at the model: 3 where things may stand, 0 where they fall through.
      const c_Vector3 back = nod->pos->GetWorldMatrixPtr()->Row(1);
      u32 hits = 0;
      for (const float way : {0.0f, 0.2f, 5.0f})
        hits += ED_GetEntityIndexOfNod(
                    ED_SEL_RayPickGround({.start = c_Vector3(3, 8, 30) + back * way, .segment = {0, 0, -60}}).nod) ==
                static_cast<i32>(index);
      EXPECT_EQ(hits, carries ? 3u : 0u);
      ED_ent_list.DeleteEntity(index);
    }
}

TEST_F(PlacingTools, SoldiersLookLevelAtANewInterestPoint) {
  ED_InsertBuiltIn(*ED_FindInsertable("Interest point"));
  EXPECT_NEAR(ED_NOD_WorldPos(BES_GetNod(ED_selection.GetFirstNode(), "Interest_array")).z, 1.6, 0.1);
}

TEST_F(PlacingTools, GridLiesAroundTheCursorAndSurvivesBadSettings) {
  c_ED_Grid grid;
  grid.settings.planes = GRID_XY;
  grid.view = {.position = {12.3f, -4.2f, 10}, .direction = {0, 0, -1}, .up = {0, 1, 0}};
  const std::vector<s_I3D_VtxW> lines = grid.BuildLines();
  // A field of 50 units has 51 lines in each of two directions, with 2 ends each: 204 points.
  // Centred on the view it would begin at 12.3 - 25 = -12.7 and -4.2 - 25 = -29.2; it begins at
  // the nearest tens, -10 and -30.
  ASSERT_EQ(lines.size(), 4 * 51u);
  EXPECT_TRUE(IsNear(lines[0].p, {-10, -30, 0}) && IsNear(lines.back().p, {40, 20, 0}));
  // With 2 points a line, index 2 belongs to the line at x -9, a minor one, and index 20 to the
  // one at x 0, which is an axis and has its own colour.
  EXPECT_EQ((std::vector{lines[0].argb, lines[2].argb, lines[20].argb}),
            (std::vector{0xFFA0A0A0, 0xFF808080, 0xFF00FF00}));
  grid.view.direction.z = 1;  // to the sky
  // Looking up from above the plane, the view never meets it, so there is nothing to draw or to
  // snap to.
  EXPECT_TRUE(grid.BuildLines().empty());
  EXPECT_FALSE(grid.SnapToGrid(10));

  COM_REG_SetDword("KSE_ED_PROP_GRID_CONST", 0);
  COM_REG_SetDword("KSE_ED_PROP_GRID_BLOCK", 0);
  COM_REG_SetDword("KSE_ED_PROP_GRID_FIELD", 30000);
  grid.ReadProps();
  EXPECT_EQ(grid.settings, (s_ED_GridSettings{.unit = 1, .block = 1, .field = 2000}));
  for (const u32 planes : {8, 11}) {
    GAM_ED_OnGridPlaneChange(3);
    EXPECT_EQ(ED_grid.settings.planes, planes);
  }
}

TEST_F(PlacingTools, SnapCarriesTheSelectionToGridPointsAndVertices) {
  const char* const cube = "node object \"cube\"\nuse 0\nbox 1 1 1  0.5 0.5 0.5\nend\n";
  Insert("g\\anvil.bes", cube, {-2.3f, -1.4f, 0});
  s_NOD* carried = Insert("g\\cube.bes", cube, {1.2f, -2.3f, 0});
  ED_ChangeMode(MODE_MOVE, 1);
  ED_TB_IconPressed(TOOL_SNAP);
  Frames(1);
  s_WND* dlg = desk::Find("#229");
  ASSERT_TRUE(dlg);
  desk::Click(dlg, 1006);
  ED_FocusView();
  ED_scene.MarkSaved();

  const c_Vector3 inwards{0.02f, 0, 0.02f};  // onto the front face
  // One drag serves both checks: near (0, -2, 0) the held corner jumps to the grid point, near
  // (-1.3, -1.4, 1) to the top corner of the other cube.
  Point(Pixel(ED_NOD_WorldPos(carried) + inwards), 0);
  Point(Pixel(ED_NOD_WorldPos(carried) + inwards), 1);
  Point(Pixel({0.03f, -1.97f, 0}), 1);
  EXPECT_TRUE(IsNear(ED_NOD_WorldPos(carried), {0, -2, 0}));
  Point(Pixel({-1.32f, -1.4f, 0.98f}), 1);
  // The button is released far from the last place, which must not carry the cube along.
  Point({}, 0);
  EXPECT_TRUE(IsNear(ED_NOD_WorldPos(carried), {-1.3f, -1.4f, 1}));
  EXPECT_TRUE(ED_SCN_ChangedFromSave());
  ED_TB_IconPressed(TOOL_SNAP);
}

TEST_F(PlacingTools, SnapCatchesEdgesAndFacesAndKeepsToTheAxesOfTheKeys) {
  enum { GRID = 1004, EDGE = 1007, FACE = 1008, AXIS_KEYS = 1010, SHIFT_KEY = 0x10, CTRL_KEY = 0x11 };
  const char* const cube = "node object \"cube\"\nuse 0\nbox 1 1 1  0.5 0.5 0.5\nend\n";
  Insert("g\\anvil.bes", cube, {-2, -2, 0});
  s_NOD* carried = Insert("g\\cube.bes", cube);
  const c_Vector3 start{1, -2, 0};  // held by that corner
  // The switches are clicked again after each case, so the next one starts from the same state.
  // GRID is turned off by its click: the cursor's 0.06 must not be pulled to 0, which the
  // tolerance of 0.045 would show. Shift leaves only x free, and Shift with Ctrl only z.
  const struct {
    std::vector<int> switches, keys;
    c_Vector3 cursor, wanted;
  } cases[] = {{{EDGE}, {}, {-1.4f, -2, 0.96f}, {-1.4f, -2, 1}},
               {{FACE}, {}, {-1.3f, -2, 0.4f}, {-1.3f, -2, 0.4f}},
               {{GRID}, {}, {0.06f, -1, 0}, {0.06f, -1, 0}},
               {{AXIS_KEYS}, {SHIFT_KEY}, {0, -1, 0}, {0, -2, 0}},
               {{AXIS_KEYS}, {SHIFT_KEY, CTRL_KEY}, {0.5f, -2, 0.96f}, {1, -2, 1}}};
  ED_ChangeMode(MODE_MOVE, 1);
  ED_TB_IconPressed(TOOL_SNAP);
  Frames(1);
  for (const auto& c : cases) {
    carried->pos->SetPos(start);
    for (const int id : c.switches) desk::Click(desk::Find("#229"), id);
    ED_FocusView();
    for (const int key : c.keys) desk::Key(key, true);
    for (const int button : {0, 1}) Point(Pixel(start), button);
    for (const int button : {1, 0}) Point(Pixel(c.cursor), button);
    EXPECT_TRUE(IsNear(ED_NOD_WorldPos(carried), c.wanted, 0.045f)) << &c - cases;
    for (const int key : c.keys) desk::Key(key, false);
    for (const int id : c.switches) desk::Click(desk::Find("#229"), id);
  }
  ED_TB_IconPressed(TOOL_SNAP);
}

TEST_F(PlacingTools, ASpotLightShinesWhereItIsTurned) {
  ED_CreateEntity(ENT_LIGHT, 0, 1);
  Entity("Light").Command(EC_SET_POS, nullptr, {0, -2, 1});
  ED_selection.ComSel_SetLight_Radius(20);
  // Draws the same view with the light almost without reach and then with radius 20. One colour
  // byte at the middle of the cube, at (y * 800 + x) * 3, must get brighter by more than 5, so
  // light from elsewhere doesn't count.
  const auto lights_the_cube = [&](s_NOD* root) {
    const c_Vector3 place = ED_NOD_WorldPos(root) + c_Vector3{0, 0, 0.5f};
    Screen().SetRaster(1);
    std::vector<u8> pictures[2];
    for (const int on : {0, 1}) {
      LIG_LIGHT_SetRadius(static_cast<s_lig_light*>(Root("Light")->data), on ? 20 : 0.1f);
      Frames(1);
      pictures[on].resize(800 * 600 * 3);
      Screen().GrabPicture(800, 600, pictures[on].data());
    }
    Screen().SetRaster(0);
    const size_t at = (Pixel(place).y * 800 + Pixel(place).x) * 3;
    return pictures[1][at] > pictures[0][at] + 5;
  };
  s_NOD* ahead = Insert("g\\cube.bes", "node object \"cube\"\nuse 0\nbox 1 1 1  0 0 0.5\nend\n", {0, 1, 0});
  ED_selection.SelMoveBy({});
  EXPECT_FALSE(lights_the_cube(ahead));
  Entity("Light").Command(EC_WORLD_ROT, nullptr, {0, 0, PI / 2});
  EXPECT_TRUE(lights_the_cube(ahead));
}

TEST_F(PlacingTools, PropertiesChangeNothingUntilConfirmed) {
  Select({"crate"});
  // The clicks toggle the boxes, so both runs must start from the same state; that holds only if
  // the cancelled run left nothing behind.
  const auto edit = [](int last_button) {
    desk::OnDialog("IDD_ED_PROPS", [=](s_WND* dlg) {
      EXPECT_FALSE(desk::Click(dlg, 1054));  // characters need their scripts
      for (const int box : {1052, 1054, 1049}) desk::Click(dlg, box);
      desk::Type(dlg, 1003, "2");
      desk::Type(dlg, 1013, "0");
      // Windows colours have red in the lowest byte, so 0x0000FF is red and is stored as
      // 0xFFFF0000. The 0 typed before it leaves no trace in the grid's settings.
      desk::PickColour(0x0000FF);
      desk::Click(dlg, 1036);
      desk::Click(dlg, last_button);
    });
    ED_EditorProperties();
  };
  edit(IDCANCEL);
  EXPECT_TRUE(GAM_start_options.use_scripts && GAM_start_options.create_players);
  EXPECT_EQ(ED_grid.settings, s_ED_GridSettings());
  edit(IDOK);
  EXPECT_FALSE(GAM_start_options.use_object_scripts || GAM_start_options.create_players);
  EXPECT_EQ(ED_grid.settings, (s_ED_GridSettings{.unit = 2, .major_colour = 0xFFFF0000}));
  EXPECT_TRUE(Selected().empty());

  // The master switch lets one choose everything, but make and change only what the classes allow.
  Select({"crate"});
  desk::OnDialog("IDD_ED_PROPS", [](s_WND* dlg) {
    desk::Click(dlg, 1059);
    desk::Click(dlg, IDOK);
  });
  ED_EditorProperties();
  EXPECT_EQ(Selected(), t_Names{"crate"});
  EXPECT_FALSE(ED_InsertModel("g\\objects\\crate.bes"));
}
