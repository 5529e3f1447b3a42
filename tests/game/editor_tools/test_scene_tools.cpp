// Lightmaps, water, contour lines, collector, duplication, checks and exports.
#include "base/bytes.h"
#include "engine/core/log.h"
#include "engine/desktop/controls.h"
#include "engine/files/archive.h"
#include "engine/physics/shapes.h"
#include "engine/render/scene_draw.h"
#include "engine/scene/waypoints.h"
#include "game/core/level_folder.h"
#include "game/editor/dialogs/new_scene_wizard.h"
#include "game/editor/save_as.h"
#include "game/editor/selection/selection_properties.h"
#include "game/editor/unsaved.h"
#include "game/scene/lighting.h"
#include "game/scene/scenes.h"
#include "game/scene/water_types.h"
#include "tests/game/editor/designer.h"

// Runs the editor's tools on a small test scene and checks what they leave behind in nodes, files,
// messages and undo steps. The texts below describe models whose corners, shadows and levels of
// detail bring out particular cases, and Insert puts them into the scene. Answers to questions,
// dialogs and pickers are laid out before the tool is started, because it asks while it runs.
// Frames lets the editor take up what has changed as a step, so where it stands between two
// changes an undo takes back the later one alone.
class SceneTools : public c_Designer {
 protected:
  static constexpr const char* CUBE = "node object \"cube\"\nuse 0\nbox 1 1 1\nend\n";
  // The two distances, the ball with its far box and the flat walkcol of two faces are what the
  // report test later looks for by line.
  static constexpr const char* TREE =
      "node object \"near\"\nuse 0\nball 1\nlods 30 inf\nnode lod \"far\"\nuse 0\nbox 1 1 1\nend\nend\n"
      "node walkcol \"roots\"\nuse 0\nplane 2 2\nend\n";
  // The plane's corners are at 25 from its middle, inside the banks, which reach from 24 to 26.
  // Light taken at the corners alone would make the whole open field dark.
  static constexpr const char* FIELD =
      "node object \"field\"\nuse 0\nplane 50 50\nend\n"
      "node object \"banks\"\nuse 0\nbox 52 2 2  0 -25 0\nbox 52 2 2  0 25 0\nend\n";
  // The wall reaches from 0 to 3. Its lower edge is buried in the floor slab, which goes up to
  // 0.2, and its upper edge touches the roof's underside at 3.0, so the lit part lies between its
  // edges.
  static constexpr const char* HOUSE =
      "node object \"ground\"\nuse 0\nplane 50 50\nend\nnode object \"wall\"\nuse 0\nbox 6 6 3  0 0 1.5\nend\n"
      "node object \"roof and floor\"\nuse 0\nbox 7 7 0.2  0 0 3.1\nbox 9 9 0.4\nend\n";
  // The wall fills the gap from 0 to 2 between floor and roof, with the bulb halfway up and in
  // front of it, so its light falls between the edges.
  static constexpr const char* LAMPLIT =
      "node object \"wall\"\nuse 0\nbox 1 0.2 2  0 0 1\nend\n"
      "node object \"roof and floor\"\nuse 0\nbox 9 9 0.2  0 0 2.1\nbox 9 9 0.2  0 0 -0.1\nend\n"
      "node light \"bulb\" at 0 -1 1\nlight 1 1 1 12\nend\n";
  static bool Holds(const std::string& text, const char* part) { return text.find(part) != std::string::npos; }
  // Types the texts, clicks the buttons and confirms.
  static void OnDialog(const char* templ, std::map<int, const char*> texts, std::vector<int> clicks = {}) {
    // The handler runs after this function has returned, so it holds copies. Those of the texts
    // are bare pointers, and a caller's string has to live until the dialog has run.
    desk::OnDialog(templ, [=](s_WND* dlg) {
      for (const auto& [id, text] : texts) desk::Type(dlg, id, text);
      for (const int id : clicks) desk::Click(dlg, id);
      desk::Click(dlg, IDOK);
    });
  }
};

TEST_F(SceneTools, LightmapsHaveShadowsAndOnlyTheChosenOnesGo) {
  enum { COMPUTE_SELECTED = 1036, COMPUTE_ALL = 1037, DELETE_SELECTED = 1039, SHADOW_MAPS = 1043, BY_NUMBERS = 1045 };
  s_NOD* sunny = Insert("g\\cube.bes", CUBE, {10, -10, 1})->children[0];
  s_NOD* shaded = Insert("g\\cube.bes", CUBE, {-10, -10, 1})->children[0];
  // The roof covers x from -16 to -4 and so the second cube, while the first at x 10 stays in the
  // open.
  Insert("g\\roof.bes", "node object \"roof\"\nuse 0\nbox 12 12 0.2\nend\n", {-10, -10, 3});
  const s_NOD* field = Insert("g\\field.bes", FIELD, {100, 0, 0})->children[0];
  const s_NOD* house = Insert("g\\house.bes", HOUSE, {100, 100, 0});
  const s_NOD *ground = house->children[0], *wall = house->children[1];
  const s_NOD* lamplit = Insert("g\\lamplit.bes", LAMPLIT, {100, -100, 0})->children[0];
  s_WND* page = Page(TAB_LIGHTMAPS);
  Select({"shower"});
  desk::Click(page, COMPUTE_SELECTED);
  EXPECT_TRUE(WasTold("No valid object selected"));
  desk::Click(page, COMPUTE_ALL);
  ASSERT_FALSE(sunny->obj->baked.empty() || shaded->obj->baked.empty());
  EXPECT_GT(std::ranges::max(sunny->obj->baked), std::ranges::max(shaded->obj->baked));
  EXPECT_GT(std::ranges::min(field->obj->baked), std::ranges::max(shaded->obj->baked)) << "its corners alone are";
  EXPECT_GT(std::ranges::max(wall->obj->baked), std::ranges::max(shaded->obj->baked)) << "only its edges are";
  EXPECT_EQ(std::ranges::min(ground->obj->baked), std::ranges::max(ground->obj->baked))
      << "all its corners lie in the sun";
  EXPECT_GT(std::ranges::max(lamplit->obj->baked), std::ranges::max(shaded->obj->baked)) << "it stands between them";
  EXPECT_FALSE(FS_FileExists("levels\\test\\data\\yard\\col.oct"));  // by which a game start knows of changes

  // The dialog takes both numbers in hexadecimal. The strings are named so that they outlive the
  // click that opens it.
  const std::string index = FMT_Text("%x", shaded->parent->entity), id = FMT_Text("%x", shaded->id);
  OnDialog("#179", {{1052, index.c_str()}, {1122, id.c_str()}});
  desk::Click(page, BY_NUMBERS);
  ASSERT_EQ(ED_selection.GetFirstNode(), shaded);
  Frames(1);
  desk::Answer(IDYES);
  desk::Click(page, DELETE_SELECTED);
  EXPECT_TRUE(shaded->obj->baked.empty() && !sunny->obj->baked.empty());
  ED_Undo();
  EXPECT_FALSE(shaded->obj->baked.empty());
  ED_Redo();
  EXPECT_TRUE(shaded->obj->baked.empty() && !sunny->obj->baked.empty());

  desk::Click(page, SHADOW_MAPS);
  // Put in after the button was pressed and outside the roof's shadow, the post must come out
  // fully lit like the sunny cube.
  s_NOD* standing =
      Insert("g\\post.bes", "node object \"post\"\nuse 0\nbox 1 1 2 0 0 1\nend\n", {10, 10, 0})->children[0];
  for (s_NOD* nod : {sunny, shaded}) ED_selection.Select({nod->parent->entity, nullptr});
  ED_FillDirMultFromSHM();
  EXPECT_EQ(sunny->obj->lgt_a, 1);
  EXPECT_EQ(standing->obj->lgt_a, 1);
  EXPECT_EQ(shaded->obj->lgt_a, 0);
}

// A light file must outlive the opening of a state that lacks its object, since the saved scene or
// the kept unsaved work still needs it.
TEST_F(SceneTools, OtherStatesOfTheSceneKeepTheirLight) {
  constexpr int COMPUTE_ALL = 1037;
  const auto light_new_cube = [&] {
    const s_NOD* const cube = Insert("g\\cube.bes", CUBE, {10, -10, 1})->children[0];
    desk::Click(Page(TAB_LIGHTMAPS), COMPUTE_ALL);
    // A light file is named by entity and node in hexadecimal, filled up with zeros: entity 26 and
    // node 5 give 0000001a_0000000000000005.ldt.
    return FMT_Text("levels\\test\\data\\yard\\ldt\\%08x_%016x.ldt", cube->parent->entity, cube->id);
  };
  const std::string saved = light_new_cube();
  ED_SCN_Save(YARD, 0);
  ASSERT_TRUE(FS_FileExists(saved.c_str()));
  ASSERT_TRUE(ED_SCN_Open(ED_SCN_FindBackup(YARD).c_str()));  // which lacks the cube
  EXPECT_TRUE(FS_FileExists(saved.c_str()));

  ASSERT_TRUE(ED_SCN_Open(YARD));
  const std::string unsaved = light_new_cube();
  ED_UNSAVED_Keep();
  EXPECT_EQ(Stop(), EXIT_GOOD);
  desk::Answer(IDYES);  // to go on with it
  Open();
  EXPECT_TRUE(FS_FileExists(unsaved.c_str()));
}

TEST_F(SceneTools, WhoDoesNotSaveKeepsTheLightOfTheLastSaving) {
  constexpr int COMPUTE_ALL = 1037;
  // Names and contents go into one string, so a file that is added, missing or altered makes two
  // readings differ.
  const auto light = [](const std::string& level = "levels\\test\\data\\yard") {
    std::string all;
    std::vector<s_FS_Entry> files;
    FS_List((level + "\\ldt").c_str(), &files);
    for (const s_FS_Entry& file : files) all += file.name + ReadFile((level + "\\ldt\\" + file.name).c_str());
    return all;
  };
  Insert("g\\cube.bes", CUBE, {10, -10, 1});
  desk::Click(Page(TAB_LIGHTMAPS), COMPUTE_ALL);
  ED_SCN_Save(YARD, 0);
  const std::string saved = light();
  // Puts a roof over the cube and computes anew. The frames on both sides keep this a step of its
  // own, which the undo after saving elsewhere needs.
  const auto change = [&] {
    Frames(1);
    Insert("g\\roof.bes", "node object \"roof\"\nuse 0\nbox 12 12 0.2\nend\n", {10, -10, 3});
    desk::Click(Page(TAB_LIGHTMAPS), COMPUTE_ALL);
    Frames(1);
    return light();
  };

  const std::string changed = change();
  EXPECT_FALSE(changed == saved);
  // He declines to save but then picks no file, so the scene stays open and its light must not go
  // back to the saved one.
  desk::Answer(IDNO);
  desk::PickFile({});
  Do("menu Open scene...");
  Frames(1);
  EXPECT_TRUE(light() == changed) << "he has thought better of it, and goes on";
  // Another level is run and left again. The edited scene was not given up by that, so its unsaved
  // light has to be there on the return.
  ASSERT_TRUE(ED_SCN_Init("levels\\range\\range.sco", 1, 0));
  Seconds(2);
  GAM_Manager_F8pressed();
  Frames(2);
  EXPECT_EQ(GAM_loaded_file, YARD);
  EXPECT_TRUE(light() == changed) << "he is back in it";
  ASSERT_TRUE(ED_SCN_Open(YARD));
  EXPECT_TRUE(light() == saved);

  change();
  ED_SCN_New(0);
  EXPECT_TRUE(light() == saved);

  ASSERT_TRUE(ED_SCN_Open(YARD));
  const std::string moved = change();
  // Saving under another name takes the new light along and gives the old level back the light of
  // its last saving.
  ASSERT_TRUE(ED_SCN_SaveAs("levels\\dell\\dell.sco"));
  EXPECT_TRUE(light() == saved && light("levels\\dell\\data\\dell") == moved);
  ED_Undo();
  EXPECT_FALSE(light("levels\\dell\\data\\dell") == moved);
  ASSERT_TRUE(ED_SCN_Open(YARD));
  EXPECT_TRUE(light() == saved && light("levels\\dell\\data\\dell") == moved);
  change();
  EXPECT_EQ(Stop(), EXIT_GOOD);
  Open();
  EXPECT_TRUE(light() == saved);

  const std::string kept = change();
  ED_UNSAVED_Keep();
  EXPECT_EQ(Stop(), EXIT_GOOD);
  desk::Answer(IDYES);  // to go on with it
  Open();
  EXPECT_TRUE(light() == kept);
}

TEST_F(SceneTools, LightAndWaterMadeHereAreThereInTheGame) {
  enum { COMPUTE_ALL = 1037, LIGHT_PLANTS = 1038, RED = 1448 };
  const char* const plants = "levels\\test\\data\\yard\\grow.dat";
  // Counts where the four bytes of this number stand in the file, at any offset, so other data can
  // match by chance.
  const auto plant_lights = [&](float light) {
    const std::string file = ReadFile(plants), word(reinterpret_cast<const char*>(&light), sizeof light);
    size_t count = 0;
    for (size_t at = 0; (at = file.find(word, at)) != file.npos; at += word.size()) count++;
    return count;
  };
  Insert("g\\roof.bes", "node object \"roof\"\nuse 0\nbox 8 16 0.2\nend\n", {-14, 10, 2});
  Insert("g\\flood.bes", "material 1 \"g\\textures\\water\" WA\nnode object \"flood\"\nuse 1\nplane 8 8\nend\n",
         {0, 0, 3});
  ED_scene.MarkSaved();
  s_WND* const waters = Page(TAB_WATER);
  EXPECT_FALSE(ED_SCN_ChangedFromSave());
  EXPECT_EQ(desk::Text(waters, 1460), "0.00") << "no fog where there was none";
  desk::Type(waters, RED, "7");
  GAM_Manager_F8pressed();  // sows the plants
  Seconds(1.5f);
  GAM_Manager_F8pressed();
  Frames(2);
  // Plants without light yet are counted by their -1. The ones found before lighting are other
  // data and are taken off the later count; of 100 plants, 30 to 70 may then be lit.
  const size_t sown = plant_lights(-1), other_ones = plant_lights(1);
  desk::Click(Page(TAB_LIGHTMAPS), LIGHT_PLANTS);
  EXPECT_TRUE(WasTold("Grow.dat updated"));
  EXPECT_NEAR(plant_lights(1) - other_ones, sown * 0.5, sown * 0.2) << "the roof covers half of the bed";
  desk::Click(Page(TAB_LIGHTMAPS), COMPUTE_ALL);
  ED_SCN_Save(YARD, 0);

  ASSERT_EQ(Stop(), EXIT_GOOD);
  ASSERT_TRUE(StartLevel(YARD));
  EXPECT_FALSE(Root("floor")->children[0]->obj->baked.empty());
  EXPECT_TRUE(Root("crate")->children[0]->obj->baked.empty()) << "it can be pushed into the shade";
  const auto* water = static_cast<const c_COM_ColMat*>(REN_Get_REN_camera()->water);
  ASSERT_TRUE(water);
  // Seven is the red that was typed, in the highest of the three bytes; the other two kept what
  // they had.
  EXPECT_EQ(water->fog_colour, 0x07BEBEu);
}

TEST_F(SceneTools, WaterTypesFollowTheSceneAndTakeOnlyWhatIsTyped) {
  enum { TYPES = 1445, RED = 1448, SWATCH = 1451, EXPORT = 1452, IMPORT = 1453, FIRST = 1459, REFRESH = 1464 };
  s_WND* page = Page(TAB_WATER);
  for (const int id : {SWATCH, EXPORT, IMPORT}) desk::Click(page, id);
  EXPECT_TRUE(desk::TakeLog().empty());
  ED_OBJ_Insert("levels\\camp\\river.bes", 0, 0);
  Frames(1);
  WriteFile("levels\\test\\data\\yard\\level.ini", "WATER_fog = WA, 60, 80, 70, 0.5, 4, 3, 10, 5\n");
  desk::Click(page, REFRESH);
  ASSERT_EQ(desk::Rows(page, TYPES), t_Names{"WA"});
  EXPECT_EQ(desk::Text(page, RED) + " " + desk::Text(page, FIRST), "60 0.50") << "what the level's own file says";
  // The list has to follow undo by itself, with no refresh asked for.
  ED_Undo();
  EXPECT_TRUE(ED_water_types.empty());
  ED_Redo();

  // Shown with two decimals this is 0.00. Refreshing the page and leaving the field untouched must
  // not write the shown text back over the finer value.
  ED_water_types[0].values[0] = 0.004f;
  desk::Click(page, REFRESH);
  ED_scene.MarkSaved();
  SetFocus(GetDlgItem(page, FIRST));
  ED_FocusView();
  EXPECT_FALSE(ED_SCN_ChangedFromSave());
  desk::PickColour(0x0000C8);
  desk::Click(page, SWATCH);
  desk::PickFile({"sea"});
  desk::Click(page, EXPORT);
  EXPECT_EQ(ReadFile("sea.wat").size(), 31u);
  // Both values are spoilt after the export, so what is read later can come from the file alone.
  desk::Type(page, RED, "1");
  desk::Type(page, FIRST, "7");
  EXPECT_EQ(ED_water_types[0].values[0], 7);
  desk::PickFile({"sea"});
  desk::Click(page, IMPORT);
  EXPECT_EQ(ED_water_types[0].values[0], 0.004f);
  EXPECT_EQ(desk::Text(page, RED), "200");

  ED_selection.DeleteSelected();
  desk::Click(page, REFRESH);
  EXPECT_TRUE(ED_water_types.empty());
}

TEST_F(SceneTools, ContoursCutAtWholeStepsAboveTheLowestPoint) {
  // From the lowest point at 1, steps of 2 cut at 3, 5 and 7. The cut at 7 meets just the tip and
  // gives no line, so two lines remain, counted twice each: 4. A step of 0.001 would mean 6000
  // cuts and yields none.
  Insert("g\\sail.bes", "node object \"sail\"\nuse 0\nv 0 0 1\nv 3 0 3\nv 0 0 7\nf 0 1 2\nend\n");
  const auto drawn_lines = [this] {
    const size_t before = Screen().Log().size();
    GAM_ED_MAP_ContourLinesManager(0);
    return Screen().Log().size() == before ? 0 : Screen().Log().back().prims;
  };
  for (const auto& [step, lines] :
       {std::pair("0.001", 0u), {"2", 4u}}) {  // through a corner, below the top; each twice
    OnDialog("#177", {{1052, step}});
    GAM_ED_MAP_ContourLinesManager(1);
    EXPECT_EQ(drawn_lines(), lines);
  }
  // With lines present the same call removes them and opens no dialog, so none is prepared here.
  GAM_ED_MAP_ContourLinesManager(1);
  EXPECT_EQ(drawn_lines(), 0u);

  OnDialog("#177", {{1052, "2"}});
  GAM_ED_MAP_ContourLinesManager(1);
  ED_SCN_New(false);
  EXPECT_EQ(drawn_lines(), 0u) << "the next scene has none yet";
}

TEST_F(SceneTools, CollectorCopiesWhatTheSelectionUsesAndStaysInItsFolder) {
  // A path with a step upwards is refused for the copy, even though this one would end up in the
  // same folder.
  Insert("g\\..\\g\\odd.bes", CUBE);
  ED_selection.Select({Index("crate"), nullptr});
  WriteFile("g\\objects\\crate.c", "script");
  OnDialog("IDD_ED_COLLECTOR", {}, {1053, 1051});
  ED_RunCollector();
  EXPECT_EQ(ReadFile("Collect\\g\\objects\\crate.bes"), ReadFile("g\\objects\\crate.bes"));
  EXPECT_EQ(ReadFile("Collect\\g\\objects\\crate.c"), "script");
  EXPECT_TRUE(FS_FileExists("Collect\\g\\textures\\straw.tga"));
  EXPECT_FALSE(FS_FileExists("Collect\\g\\textures\\sky.tga") || FS_FileExists("Collect\\g\\sky\\day.bes"));
  EXPECT_TRUE(Holds(ReadFile("Collect\\max_collect_info.txt"), "Not found: g\\objects\\crate.max\n"));
  EXPECT_TRUE(WasTold("Cannot save: Collect\\g\\.."));
}

TEST_F(SceneTools, DuplicateGetsADataFolderOfItsOwn) {
  // The data folder night is taken, though the scene file can still be called night, so the copy
  // gets night1 and this file must stay as it is.
  WriteFile("levels\\test\\data\\night\\level.ini", "another's");
  WriteFile("levels\\test\\data\\yard\\paths\\river.anm", "a path");
  desk::OnDialog("#218", [](s_WND* dlg) {
    desk::Choose(dlg, 1244, LST_Find(GetDlgItem(dlg, 1244), "test"));
    desk::Choose(dlg, 1203, LST_Find(GetDlgItem(dlg, 1203), "yard"));
    // TEST differs from a name in use by its case alone, and the other leads out of the folder.
    // The dialog has to stay open after both.
    for (const auto& [name, refusal] :
         {std::pair("TEST", "Name conflict detected."), {"..\\x", "No destination name"}}) {
      desk::Type(dlg, 1052, name);
      desk::Click(dlg, IDOK);
      EXPECT_TRUE(WasTold(refusal));
    }
    desk::Type(dlg, 1052, "night");
    desk::Click(dlg, IDOK);
  });
  GAM_DuplicateScene();
  EXPECT_EQ(GAM_sub_level, "night1");
  EXPECT_TRUE(GAM_loaded_file.ends_with("night.sco") && Root("crate"));
  EXPECT_TRUE(FS_FileExists("levels\\test\\data\\night1\\scripts\\watch.scr"));
  EXPECT_EQ(ReadFile("levels\\test\\data\\night1\\paths\\river.anm"), "a path");
  EXPECT_EQ(ReadFile("levels\\test\\data\\night\\level.ini"), "another's");
}

TEST_F(SceneTools, ReportsTellWhatTheSceneHolds) {
  // Two copies count as two instances, but faces and vertices are those of one box: 12 triangles,
  // and 6 sides of 4 corners.
  for (int copy = 0; copy < 2; copy++) Insert("g\\old.bes", "node object \"*box\"\nuse 0\nbox 1 1 1\nend\n");
  ED_LogSceneInfo();
  EXPECT_TRUE(Holds(LOG_F_GetLogText(0), " insts: 2   faces: 12   vertices: 24  [g\\old.bes]"));
  ED_SearchForHvezdickaCollisions();
  EXPECT_TRUE(WasTold("2 *objects found"));
  EXPECT_TRUE(Holds(ReadFile("oldcol.txt"), "BES: g\\old.bes\n"));

  std::string report;
  desk::OnDialog("#195", [&](s_WND* dlg) {
    report = desk::Text(dlg, 1052);
    desk::Click(dlg, IDOK);
  });
  GAM_ED_ShowBESinfo();
  EXPECT_TRUE(report.starts_with("  Col. Mats: WO\r\n+Entity name: old\r\n")) << report;
  EXPECT_TRUE(
      Holds(report, "\r\n  +Subentity name: *box\r\n    Clip dist.: 0.00 (no clipping)\r\n    Node Type: Object\r\n"));

  Insert("g\\tree.bes", TREE);
  desk::OnDialog("#195", [&](s_WND* dlg) {
    report = desk::Text(dlg, 1052);
    desk::Click(dlg, IDOK);
  });
  GAM_ED_ShowBESinfo();
  for (const char* line : {"LOD[0] Dist.: 30.00\r", "LOD[1] Dist.: Infinity\r", "NumFaces: 2\r"})
    EXPECT_TRUE(Holds(report, line)) << line;

  WriteFile("g\\torn.dds", "DDS ");
  GAM_ED_CheckDDSfiles();
  EXPECT_TRUE(Holds(ReadFile("checkdds.txt"), "with errors: 1\n"));
}

TEST_F(SceneTools, MendingToolsChangeWhatTheyName) {
  const auto event = [](i32 sound) {
    const s_NOD* nod = ED_ent_list.GetNod(ED_CreateEntity(ENT_SOUND_EVENT, 0, 0));
    static_cast<s_BES_Event*>(nod->data)->sound = sound;
    return std::string(nod->dev_name);
  };
  const std::string wanted = event(7);
  event(8);
  OnDialog("IDD_ED_EVENTSELECTATOR", {{1052, "7"}});
  ED_EventsSelectator();
  EXPECT_EQ(Selected(), t_Names{wanted});

  // The scene moves as a whole so that the window comes to stand over the origin. With these
  // answers the height stays, and (2, -5, 0) is added, which takes the bed from (-10, 10, 0) to
  // (-8, 5, 0).
  Entity("window").Command(EC_SET_PARENT, nullptr, Root("crate"));
  Select({"window"});
  desk::Answer(IDYES);
  desk::Answer(IDNO);
  ED_SceneCentrator();
  EXPECT_TRUE(IsNear(Place("window"), {0, 0, 1.5f}));
  EXPECT_TRUE(IsNear(Place("bed"), {-8, 5, 0}));
  EXPECT_EQ(ReadFile("levels\\test\\data\\yard\\scenemove.txt"), "Scene moved by:\n2.00\n-5.00\n0.00");

  I3D_obj *moving = Root("crate")->children[0]->obj, *fixed = Root("floor")->children[0]->obj;
  moving->flags = fixed->flags = I3D_OBJ_LIGHTMAPS | I3D_OBJ_DYNAMIC;
  const s_NOD* near = Insert("g\\tree.bes", TREE)->children[0];
  near->obj->flags = I3D_OBJ_VERTEX_COLOURS;
  // These must give way to the vertex colours of the near object, as a level of detail is drawn in
  // its place.
  near->children[0]->obj->flags = I3D_OBJ_LIGHTMAPS | I3D_OBJ_SHADOW;
  GAM_ED_ResetPropsForSceneObjects();
  EXPECT_EQ(near->children[0]->obj->flags, I3D_OBJ_VERTEX_COLOURS | I3D_OBJ_DYNAMIC);
  EXPECT_EQ(moving->flags, I3D_OBJ_DYNAMIC | I3D_OBJ_NO_LIGHTING);
  EXPECT_EQ(fixed->flags, I3D_OBJ_LIGHTMAPS);
}

TEST_F(SceneTools, WaypointsTravelAndDamagedFilesMakeNone) {
  for (int i = 0; i < 3; i++) ED_CreateEntity(ENT_WAYPOINT, 0, 10 + i);
  COM_WP_Get(10)->link[COM_WP_Get(10)->nlinks++] = 12;
  // The link from 10 leads to the one waypoint placed here, which makes it recognisable once the
  // import has numbered them anew from 1.
  COM_WP_Get(12)->nod->pos->SetPos(CRATE);
  desk::PickFile({"ways"});
  ED_WPS_Export();
  ED_WPS_Import();
  EXPECT_TRUE(WasTold("Delete all Waypoints before import"));

  ED_SCN_New(0);
  const std::string whole = ReadFile("ways.wpe");
  constexpr size_t LINK_COUNT = 8 + 104;
  // One byte short, a count of seven links, and a link to 4 where the file has three waypoints:
  // none may leave a part of the set behind.
  for (const std::string& bad : {whole.substr(0, whole.size() - 1), std::string(whole).replace(LINK_COUNT, 1, "\7"),
                                 std::string(whole).replace(LINK_COUNT + 2, 1, "\4")}) {
    WriteFile("bad.wpe", bad);
    desk::PickFile({"bad"});
    ED_WPS_Import();
    EXPECT_EQ(COM_WP_CountNr(), 0);
  }
  desk::PickFile({"ways"});
  ED_WPS_Import();
  ASSERT_EQ(COM_WP_CountNr(), 3);
  EXPECT_TRUE(IsNear(ED_NOD_WorldPos(COM_WP_Get(COM_WP_Get(1)->link[0])->nod), CRATE));
}

TEST_F(SceneTools, WhatChangesMuchOfTheSceneIsOneStep) {
  ED_CreateEntity(ENT_WAYPOINT, 0, 10);
  desk::PickFile({"ways"});
  ED_WPS_Export();
  // An import is refused while waypoints exist, so the exported one has to go first.
  ED_selection.DeleteSelected();
  Select({"crate", "window"});
  const std::pair<const char*, std::function<void()>> tools[] = {
      {"centre",
       [] {
         desk::Answer(IDYES);
         desk::Answer(IDYES);
         ED_SceneCentrator();
       }},
      {"waypoints",
       [] {
         desk::PickFile({"ways"});
         ED_WPS_Import();
       }},
      {"reset", GAM_ED_ResetPropsForSceneObjects},
      {"reload", [] { ED_SelectBESTypesReload(1); }},
      {"replace", [] { ED_SelectBESesReplace(1, "levels\\test\\bed.bes"); }},
      {"export and import", [] {
         desk::PickFile({"part"});
         GAM_ED_SCN2_Export();
         desk::PickFile({"part"});
         GAM_ED_SCN2_Import();
       }}};
  for (const auto& [name, run] : tools) {
    SCOPED_TRACE(name);
    const std::string before = SceneBytes();
    const size_t steps = ED_scene.cursor;
    run();
    Frames(2);
    const std::string after = SceneBytes();
    // A tool that did nothing would pass the undo checks below without proving anything.
    EXPECT_NE(before, after);
    EXPECT_EQ(ED_scene.cursor, steps + 1);
    ED_Undo();
    EXPECT_TRUE(SceneIs(before));
    ED_Redo();
    EXPECT_TRUE(SceneIs(after));
  }
}

TEST_F(SceneTools, PlacementsOfTheSelectionAreWrittenInWorldTerms) {
  Insert("g\\cube.bes", CUBE, CRATE);
  desk::OnDialog("#238", [](s_WND* dlg) { desk::Click(dlg, 1049); });
  desk::PickFile({"places"});
  ASSERT_TRUE(GAM_ED_ExportBst());
  const std::string file = ReadFile("places.bst");
  s_ByteReader in(file.data(), file.size());
  in.Skip(8);
  EXPECT_EQ(in.U64(), 1u);
  // The model comes first as kind 1, then its node as kind 0, with the world place in the matrix
  // of both.
  for (const auto& [kind, name] : {std::pair(1u, "g\\cube.bes"), {0u, "cube"}}) {
    EXPECT_EQ(in.U32(), kind);
    EXPECT_EQ(in.TextZ(), name);
    c_Matrix world;
    in.Block(&world, sizeof world);
    EXPECT_TRUE(IsNear(world.Row(3), CRATE));
  }
  EXPECT_FALSE(in.Left() || in.failed);
}

TEST_F(SceneTools, ChosenTexturesAreTakenOutOfArchives) {
  const std::string picture = ReadFile("g\\textures\\straw.tga");
  std::vector<u8> archive;
  std::string error;
  ASSERT_TRUE(BF_Pack({{"g\\a.dds", {picture.begin(), picture.end()}}, {"g\\b.dds", {2}}}, &archive, &error));
  WriteFile("more.cbf", {archive.begin(), archive.end()});
  BF_LoadBF("more.cbf", 0);
  desk::OnDialog("#209", [](s_WND* dlg) {
    // The folder adds nothing and the second click on a.dds no second row. That leaves b.dds as
    // row 0, which the double click further down takes out.
    for (const char* item : {"g\\b.dds", "g", "g\\a.dds", "g\\a.dds"}) desk::Tree(dlg, 1276, item, desk::TREE_DOUBLE);
    EXPECT_TRUE(desk::Text(dlg, 1341).starts_with("Preview - ") && desk::Picture(dlg, 1036));
    desk::DblClick(dlg, 1340, 0);
    EXPECT_EQ(desk::Rows(dlg, 1340), t_Names{"g\\a.dds"});
    desk::Click(dlg, IDOK);
  });
  GAM_ED_CBFDDS_Export();
  EXPECT_EQ(ReadFile("ddsfromcbf\\g\\a.dds"), picture);
  EXPECT_FALSE(FS_FileExists("ddsfromcbf\\g\\b.dds"));
}

TEST_F(SceneTools, SlidersKeepTheirValues) {
  for (int position = 0; position <= 1000; position += 7) {
    // Times 3 and divided by 3 can shift the last bit. A slider position that is cut off and not
    // rounded would then come out one step lower.
    s_ED_DamageDialogData data{1, {position * 0.001f * 3 / 3, 0, 1}};
    OnDialog("#233", {});
    ASSERT_TRUE(GAM_ED_DamageDialog(&data));
    EXPECT_EQ(data.value[0], position * 0.001f);
  }
  desk::OnDialog("#245", [](s_WND* dlg) {
    desk::Slide(dlg, 1097, 2);
    desk::Click(dlg, IDOK);
  });
  GAM_ED_SysmemTexScaler();
  Stop();
  Open();
  s_I3D_TexScaler scaler;
  I3D_driver->GetTexScaler(&scaler);
  EXPECT_EQ(scaler.steps[2], 2u);
  // A file of the wrong size must be refused and removed.
  WriteFile("ini\\tex_sysmem_scaler.dat", "other size");
  EXPECT_FALSE(GAM_ED_LoadSysmemTexScaler());
  EXPECT_FALSE(FS_FileExists("ini\\tex_sysmem_scaler.dat"));
}
