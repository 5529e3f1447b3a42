// Drawing and mending the AI's polygons.
#include "engine/core/messages.h"
#include "game/editor/dialogs/new_scene_wizard.h"
#include "game/editor/selection/clipboard.h"
#include "game/editor/selection/selection_properties.h"
#include "game/editor/selection/transform_operation.h"
#include "game/editor/settings.h"
#include "game/editor_tools/ai_array_polygons.h"
#include "tests/game/editor_tools/pages.h"

// The winding is 1 for a counter-clockwise ring, -1 for a clockwise one and 0 for corners on one
// line or none at all. The notched ring is a 2 by 2 square without a 1 by 1 corner, so its
// triangles must add up to 3.
TEST(AiPolygon, IsCutIntoTrianglesThatCoverItExactly) {
  const struct {
    t_AIA_Ring ring;
    int winding;
    float area;
  } cases[] = {{{{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}}, 1, 4},
               {{{1, 2, 0}, {2, 2, 0}, {2, 0, 0}, {0, 0, 0}, {0, 1, 0}, {1, 1, 0}}, -1, 3},  // starts at the notch
               {{{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}}, 1, 4},
               // Two corners were clicked twice.
               {{{1, 2, 0}, {2, 2, 0}, {2, 0, 0}, {2, 0, 0}, {0, 0, 0}, {0, 1, 0}, {1, 1, 0}, {1, 2, 0}}, -1, 3},
               {{{0, 0, 0}, {1, 1, 0}, {2, 2, 0}}, 0, 0},
               {{}, 0, 0}};
  for (const auto& [ring, winding, area] : cases) {
    float sum = 0;
    // Half the length of the cross product is a triangle's area. A gap lowers the sum and an
    // overlap raises it, but a triangle turned the wrong way round isn't noticed, as a length has
    // no sign.
    for (const t_AIA_Triangle& t : ED_AIARRAY_Triangulate(ring)) sum += (t[1] - t[0]).Cross(t[2] - t[0]).Length() / 2;
    EXPECT_EQ(ED_AIARRAY_PolyWinding(ring), winding) << ring.size();
    EXPECT_FLOAT_EQ(sum, area) << ring.size();
  }
}

class AiArray : public c_PageUser {
 protected:
  void SetUp() override {
    Open();
    Select({"floor_1"});
    ED_ent_list.DeleteEntity(Root("floor_1")->parent->entity);
    ED_scene.Reset();
    ED_WIN_ShowPage(TAB_AI_ARRAY);
  }

  // Goes by rising entity number and passes over slots without a node, so front() is the vertex
  // with the lowest number. The drawing tests take that for the first corner clicked.
  static std::vector<s_NOD*> All(u32 kind) {
    std::vector<s_NOD*> nodes;
    for (u32 i = 1; i < ED_ent_list.ent.size(); i++)
      if (s_NOD* nod = ED_ent_list.GetNod(i); nod && nod->kind == kind) nodes.push_back(nod);
    return nodes;
  }
  static const std::vector<u32>& Vertices(const s_NOD* poly) { return ED_AIARRAY_GetPoly(poly)->vertices; }
  static t_AIA_Ring Ring(const s_NOD* poly) { return ED_AIARRAY_GetRing(Vertices(poly)); }
  // The new polygon is left selected, and that is how its node is found. Each call makes its own
  // vertices, even at places that already have some.
  static s_NOD* MakePoly(const t_AIA_Ring& ring) {
    std::vector<u32> vertices;
    for (const c_Vector3& corner : ring) vertices.push_back(ED_AIARRAY_CreateVertex(corner));
    ED_AIARRAY_CreatePoly(AIA_WALKABLE, vertices);
    return ED_selection.GetFirstNode();
  }
  // Counter-clockwise from the corner with the lowest x and y, with sides of 2.
  const t_AIA_Ring square = {{-1, -3, 0.05f}, {1, -3, 0.05f}, {1, -1, 0.05f}, {-1, -1, 0.05f}};
};

TEST_F(AiArray, ClicksDrawAPolygonAboveTheGroundThatIsSavedWithTheScene) {
  Press(1050);
  EXPECT_EQ(ED_mode.mode, MODE_AI_MODIFIER);
  for (const c_Vector3& corner : square) ClickAt({corner.x, corner.y, 0});
  // A click on the first vertex closes the ring into a polygon.
  ClickAt(ED_NOD_WorldPos(All(UDK_AIA_VERTEX).front()));
  ClickAt({2, -2, 0});  // too few for another one
  Press(1050);
  EXPECT_EQ(ED_mode.mode, MODE_SELECT);
  // Ten steps are enough to take back the whole drawing. The rest of the test then works on the
  // polygon that redo brought back.
  for (int i = 0; i < 10; i++) ED_Undo();
  EXPECT_TRUE(All(UDK_AIA_POLY).empty() && All(UDK_AIA_VERTEX).empty());
  for (int i = 0; i < 10; i++) ED_Redo();
  Select({"AIA hole"});
  ED_WIN_ShowPage(TAB_PROPERTIES);
  EXPECT_FALSE(IsEnabled(1243));
  Press(1245);

  SaveAndOpen();
  ASSERT_EQ(All(UDK_AIA_VERTEX).size(), 4u);
  // The clicks were at height 0 and the corners are expected at 0.05 + 0.05 = 0.1. With a
  // tolerance of 0.04, a corner at 0.05 would already fail.
  for (size_t i = 0; i < 4; i++)
    EXPECT_TRUE(IsNear(Ring(Root("AIA hole"))[i], square[i] + c_Vector3(0, 0, 0.05f), 0.04f));
  EXPECT_EQ(Data<s_AIA_PolyData>("AIA hole").flags, 2u);
}

TEST_F(AiArray, VerticesAreInsertedMovedOntoOthersAndWelded) {
  s_NOD* const poly = MakePoly(square);
  Press(1053);
  // This is 0.1 beside the edge at x = -1, which runs from the last corner to the first. The
  // vertex is put on the edge itself, at (-1, -2), and becomes number 0 of the ring.
  ClickAt({-0.9f, -2, 0.05f});
  ClickAt({0, -2, 0.05f});  // too far from any edge
  ASSERT_EQ(Vertices(poly).size(), 5u);
  EXPECT_TRUE(IsNear(Ring(poly)[0], {-1, -2, 0.05f}, 0.04f));
  Press(1052);  // the new vertex is still selected
  EXPECT_EQ(State(1053), 0);
  // Moving the new vertex onto a corner merges the two, so five become four, and the tool switches
  // itself off.
  ClickAt(square[0]);
  EXPECT_EQ(Vertices(poly).size(), 4u);
  EXPECT_EQ(State(1052), 0);

  ED_selection.Select({poly->entity, nullptr});
  Press(1055);
  ASSERT_EQ(Selected().size(), 4u);
  // Keeps two neighbouring corners, (-1, -3) and (1, -3). They are 2 apart, within the 2.1 typed
  // below, and are welded at their midpoint (0, -3).
  ED_selection.entries.resize(2);
  Enter(1122, "2.1");
  Press(1051);
  EXPECT_EQ(Vertices(poly).size(), 3u);
  EXPECT_TRUE(IsNear(Ring(poly)[0], {0, -3, 0.05f}));

  ED_selection.Select({poly->entity, nullptr});
  Press(1055);
  // All remaining corners lie within this distance and become one, which is too few for a polygon.
  Enter(1122, "100");
  Press(1051);  // the polygon goes while it is scanned
  EXPECT_TRUE(All(UDK_AIA_POLY).empty() && All(UDK_AIA_VERTEX).empty());
}

TEST_F(AiArray, EscapeDiscardsTheClicksAndVerticesInOnePlaceAreSelectedTogether) {
  for (int i = 0; i < 2; i++) MakePoly(square);
  Press(1049);
  // The squared term keeps the three corners off a common line, so they could have made a polygon.
  for (float x : {2.0f, 2.5f, 3.0f}) ClickAt({x, x * x / 3, 0});
  // The key has to reach the view, not the page whose button was just pressed.
  ED_FocusView();
  Do("key Esc 0.1");
  Frames(3);
  EXPECT_EQ(All(UDK_AIA_VERTEX).size(), 8u);
  // Both polygons have a vertex of their own here, and one click takes the two. After 1059 is
  // pressed it takes just one, and the second press puts the setting back.
  Click(square[0]);
  EXPECT_EQ(Selected().size(), 2u);
  Press(1059);
  Click(square[1]);
  EXPECT_EQ(Selected().size(), 1u);
  Press(1059);
}

TEST_F(AiArray, EscapeLeavesEachTool) {
  for (const int tool : {1049, 1050, 1052, 1053}) {
    Press(tool);
    ED_FocusView();
    Do("key Esc 0.1");
    Frames(3);
    EXPECT_EQ(ED_mode.mode, MODE_SELECT) << tool;
    EXPECT_EQ(State(tool), 0) << tool;
  }
}

TEST_F(AiArray, AnAreaComesBackFromUnderAnotherOnesDrawing) {
  s_NOD* const poly = MakePoly(square);
  // The node goes with the deletion below, but undo brings it back under the same number, so the
  // number is kept to find it later.
  const u32 number = poly->entity;
  // With a parent, undo has to restore the link as well as the polygon and its corners.
  ED_ent_list.Get(number)->Command(EC_SET_PARENT, nullptr, Root("bed"));
  Frames(1);
  const std::string before = SceneBytes();
  Select({"AIA poly"});
  ED_selection.DeleteSelected();
  Frames(1);
  Press(1049);
  for (float x : {2.0f, 2.5f}) ClickAt({x, x * x / 3, 0});
  for (int i = 0; i < 4; i++) ED_Undo();  // each corner, the deletion, and choosing it was a step, too
  EXPECT_TRUE(SceneIs(before));

  ED_ChangeMode(MODE_SELECT, 1);
  Select({ED_ent_list.GetNod(Vertices(ED_ent_list.GetNod(number))[1])->dev_name});
  ED_TRANSFORM_AddOperation(JT_SEL_MOVE, {0.5f, 0, 0});
  ED_TRANSFORM_RecordOperation();
  Frames(1);
  ED_Undo();
  EXPECT_TRUE(SceneIs(before)) << "a moved corner";

  Select({"AIA poly"});
  ED_Cut();
  EXPECT_TRUE(All(UDK_AIA_POLY).empty());
  ED_Paste();
  ASSERT_EQ(All(UDK_AIA_POLY).size(), 1u);
  const t_AIA_Ring pasted = Ring(All(UDK_AIA_POLY)[0]);  // under the cursor
  // The paste lands under the cursor, so the corners are compared by their distance from the first
  // one and not by position.
  for (size_t i = 1; i < 4; i++) EXPECT_TRUE(IsNear(pasted[i] - pasted[0], square[i] - square[0]));
  Select({All(UDK_AIA_VERTEX)[0]->dev_name});
  ED_Cut();
  EXPECT_EQ(All(UDK_AIA_VERTEX).size(), 4u) << "a corner alone can't be copied";

  Press(1049);
  // One click of an unfinished polygon adds a fifth vertex, which the save must leave out.
  ClickAt({2, 1, 0});
  EXPECT_EQ(All(UDK_AIA_VERTEX).size(), 5u);
  ED_SCN_Save(YARD, 0);
  ASSERT_TRUE(ED_SCN_Open(YARD));
  EXPECT_EQ(All(UDK_AIA_VERTEX).size(), 4u) << "no lonely corners in the file";
}

// Each case interrupts a drawing after three of its four corners. The fourth click and the closing
// one must then still give a single polygon with all four.
TEST_F(AiArray, AnAreaIsDrawnOnAfterWhatComesBetween) {
  const auto has_area = [](const char* file) { return ReadFile(file).find("AIA poly") != std::string::npos; };
  const struct {
    const char* name;
    std::function<void()> run;
  } all[] = {{"a test game",
              [&] {
                GAM_Manager_F8pressed();
                Seconds(2);
                ASSERT_TRUE(GAM_IsGameMode());
                EXPECT_TRUE(All(UDK_AIA_POLY).empty() && All(UDK_AIA_VERTEX).empty());
                GAM_Manager_F8pressed();
              }},
             {"redo",
              [&] {
                ED_Redo();
                EXPECT_TRUE(Root("Dummy"));
              }},
             {"its safety copy",
              [&] {
                // Long enough for the editor to write its safety copy by itself. Unlike a real
                // save, the copy does contain the unfinished polygon.
                Seconds(70);
                EXPECT_TRUE(has_area("levels\\test\\yard_unsaved.sco")) << "as far as it was drawn";
              }},
             {"a save", [&] {
                // The unfinished polygon stays out of the file, so the scene must still count as
                // changed after the save, or the drawing could be lost without a question.
                ED_SCN_Save(YARD, 0);
                EXPECT_FALSE(has_area(YARD));
                EXPECT_TRUE(ED_SCN_ChangedFromSave());
                Frames(2);
                EXPECT_STREQ(OSI_Get(), "Scene saved ...");
              }}};
  for (const auto& [name, run] : all) {
    SCOPED_TRACE(name);
    // Leaves one undone step behind for the redo case. It has to survive the three corners drawn
    // after it.
    ED_CreateEntity(ENT_DUMMY, 0, 0);
    Frames(1);
    ED_Undo();
    Press(1049);
    for (const c_Vector3& corner : {square[0], square[1], square[2]}) ClickAt(corner);
    run();
    Frames(2);
    ClickAt(square[3]);
    ClickAt(ED_NOD_WorldPos(All(UDK_AIA_VERTEX).front()));
    ASSERT_EQ(All(UDK_AIA_POLY).size(), 1u);
    EXPECT_EQ(Ring(All(UDK_AIA_POLY)[0]).size(), 4u);
    Press(1049);
    Select({All(UDK_AIA_POLY)[0]->dev_name});
    // The next case counts polygons and looks for the first vertex, so nothing of this one may
    // remain.
    ED_selection.DeleteSelected();
    Frames(1);
  }
}

TEST_F(AiArray, ACopyHasVerticesOfItsOwn) {
  s_NOD* const poly = MakePoly(square);
  ED_selection.DuplicateSelected(1, {5, 0, 0});
  s_NOD* const copy = ED_selection.GetFirstNode();
  EXPECT_TRUE(IsNear(Ring(copy)[1], square[1] + c_Vector3(5, 0, 0)));
  Press(1049);  // also while another polygon is being drawn
  // Had the copy shared its vertices, the original would lose a corner too.
  ED_ent_list.DeleteEntity(Vertices(copy)[0]);
  EXPECT_EQ(Vertices(copy).size(), 3u);
  EXPECT_EQ(Vertices(poly).size(), 4u);
  // Two corners are too few, so the copy disappears with its last vertices and the original's four
  // remain. The copy's node must not be used after this.
  ED_ent_list.DeleteEntity(Vertices(copy)[0]);
  EXPECT_EQ(All(UDK_AIA_VERTEX).size(), 4u);
}

TEST_F(AiArray, ARectangleTakesHolesAndLeavesTheGround) {
  const s_NOD* const area = MakePoly(square);
  // The same polygon is tried as both kinds under a rectangle meant to cover the whole view. It
  // must be found once as a hole and not at all as walkable ground.
  for (const u32 kind : {AIA_WALKABLE, AIA_HOLE}) {
    ED_AIARRAY_GetPoly(area)->kind = kind;
    const auto found = ED_selection.PickRectangle(0, 0, 10000, 10000);
    EXPECT_EQ(std::ranges::count(found, s_ED_SelItem{area->entity, nullptr}), kind == AIA_HOLE);
  }
}

TEST_F(AiArray, AToolNeedsRightsAndOutlivesNoScene) {
  MakePoly(square);
  Press(1049);
  for (float x : {2.0f, 2.5f, 3.0f}) ClickAt({x, x, 0});
  // The scene goes while three corners wait to be closed, so the tool must drop them and give up
  // its mode.
  ED_SCN_New(0);
  Frames(2);
  EXPECT_TRUE(All(UDK_AIA_POLY).empty());
  EXPECT_NE(ED_mode.mode, MODE_AI_MODIFIER);
  // Without rights the button only brings the message, and it must not stay pressed.
  std::fill_n(ED_settings.rights, 4, 0);
  Press(1049);
  EXPECT_TRUE(WasTold("NOT valid rights"));
  EXPECT_EQ(State(1049), 0);
}
