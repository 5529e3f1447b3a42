// Database, libraries, reloading, selection files, the log page and the wizard.
#include "base/bytes.h"
#include "engine/core/log.h"
#include "engine/core/messages.h"
#include "engine/desktop/controls.h"
#include "engine/files/archive.h"
#include "engine/render/sectors.h"
#include "engine/scene/model_file.h"
#include "engine/scene/waypoints.h"
#include "game/core/level_folder.h"
#include "game/editor/dialogs/model_picture.h"
#include "game/editor/dialogs/new_scene_wizard.h"
#include "game/editor/panel/insertable.h"
#include "game/editor/panel/object_library.h"
#include "game/editor/selection/selection_properties.h"
#include "game/editor/settings.h"
#include "game/scene/ai_array_nodes.h"
#include "game/scene/multiplayer_setup.h"
#include "game/scene/node_kinds.h"
#include "game/scene/scene_queries.h"
#include "game/scene/selection_groups.h"
#include "game/scene/special_objects.h"
#include "tests/game/editor/designer.h"

// Drives the editor's model tools through their pages and dialogs and checks the scene, the files
// and the messages that result. Answers to dialogs are registered before the click or call that
// opens them. Export and Import share one file, part.sce, and work on the selection, so many tests
// select, export, change the scene, import and then look at what is selected. Models are written
// as text files during the tests, so that reloading can meet a changed or broken one.
class ModelTools : public c_Designer {
 protected:
  enum { TREE = 1270 };
  // Yields a node without a file header. A test that writes the file itself has to put the header
  // and a material line in front, to which "use 0" refers.
  static std::string Cube(const char* name, float x = 0) {
    return FMT_Text("node object \"%s\" at %f 0 0\nuse 0\nbox 1 1 1\nend\n", name, x);
  }
  static s_NOD* Create(u32 kind) { return ED_ent_list.GetNod(ED_CreateEntity(kind, 0, 0)); }
  // Goes through the child's entity and its command rather than setting the pointer. The parent
  // may also be a part inside another entity.
  static void Link(s_NOD* child, s_NOD* parent) {
    ED_ent_list.Get(child->entity)->Command(EC_SET_PARENT, nullptr, parent);
  }
  static std::string SelectedFile() { return ED_ent_list.Get(ED_selection.entries.at(0).entity)->bes; }
  // Keeps the given order in the selection. A null node in an entry stands for the whole entity.
  static void SelectOnly(std::vector<s_NOD*> roots) {
    ED_selection.DeselectAll();
    for (const s_NOD* root : roots) ED_selection.Select({root->entity, nullptr});
  }
  // The old file is removed first, so that a failed export cannot pass by leaving the last one to
  // be read. Returns 0 on success.
  static int Export() {
    desk::PickFile({"part"});
    FS_Delete("part.sce");
    return GAM_ED_SCN2_Export();
  }
  // Returns 0 for a whole file and 1 for a damaged one; what was read is left selected.
  static int Import() {
    desk::PickFile({"part"});
    return GAM_ED_SCN2_Import();
  }
};

TEST_F(ModelTools, DatabaseFindsLooseAndPackedModels) {
  const std::string model = ReadFile("g\\objects\\crate.bes");
  std::vector<u8> archive, bytes(model.begin(), model.end());
  std::string error;
  // The last path lies in gfx, not in g, and must not turn up in the listing although it begins
  // with the same letter.
  ASSERT_TRUE(
      BF_Pack({{"g\\alpha.bes", bytes}, {"g\\Progress\\box.bes", bytes}, {"gfx\\other.bes", bytes}}, &archive, &error));
  WriteFile("more.cbf", {archive.begin(), archive.end()});
  ASSERT_EQ(BF_LoadBF("more.cbf", 0), BF_DONE);
  WriteFile("CFG\\ed_besdb_ff.tmp", "+Package\n<end>\n");  // damaged
  // Going to another page first makes the database page open anew, and so meet the damaged list
  // and rebuild it. The comma hands on the second page.
  s_WND* page = (Page(TAB_HELP), Page(TAB_DATABASE));
  EXPECT_TRUE(ReadFile("CFG\\ed_besdb_ff.tmp")
                  .starts_with("+Package\n  <begin>\n  +progress\n    <begin>\n    *box.bes\n    <end>\n  *alpha.bes\n "
                               " <end>\n+Progress\n"));

  // The tree's branches are not folders of the disk: "current level" leads to levels\test and the
  // top branch Progress to G\, while Progress below Package is a real folder.
  for (const auto& [item, file] : {std::pair("Package\\Progress\\box.bes", "G\\progress\\box.bes"),
                                   {"current level\\bed.bes", "levels\\test\\bed.bes"},
                                   {"Progress\\objects\\crate.bes", "G\\objects\\crate.bes"}}) {
    ASSERT_TRUE(desk::Tree(page, TREE, item, desk::TREE_DOUBLE)) << item;
    EXPECT_EQ(SelectedFile(), file);
  }
  desk::Type(page, 1122, "ALPHA");
  desk::Click(page, 1039);
  ED_Undo();  // which fills the page anew
  // The windows of the page are made anew, so both page and tree are fetched again before the
  // search result is looked for.
  page = (Page(TAB_HELP), Page(TAB_DATABASE));
  s_WND* tree = GetDlgItem(page, TREE);
  EXPECT_EQ(ED_DB_ItemPath(tree, TV_Sel(tree)), "Package\\alpha.bes");
  EXPECT_TRUE(TV_IsExpanded(tree, TV_Child(tree, nullptr)));

  Select({"door"});
  desk::Tree(page, TREE, "Package", desk::TREE_RIGHT);
  // A branch offers no such command, as it names no model to give to the selected door.
  EXPECT_FALSE(desk::MenuPick(1234));
  desk::Tree(page, TREE, "Package\\alpha.bes", desk::TREE_RIGHT);
  desk::MenuPick(1234);
  Frames(1);
  EXPECT_EQ(Entity("door").bes, "G\\alpha.bes");

  // Of levels of detail one sees the nearest, a cube that fills the picture.
  WriteFile("pole.bes", "bes 1\nmaterial 0 \"g\\textures\\metal\" ME\nnode lodnode levels\nlods 9 inf\n" +
                            Cube("near") + "node object far\nuse 0\nbox 1 1 9\nend\nend\n");
  s_BES_Info info;
  ASSERT_TRUE(ED_PaintModel("pole.bes", &info));
  // Three bytes to a pixel. With an even height, w * h / 2 is the start of the middle row, so this
  // is 16 pixels in from the left edge. The near cube reaches there; the tall thin far box would
  // leave it background, like the corner at index 0.
  const u8* const left = &info.bgr[(info.w * info.h / 2 + 16) * 3];
  EXPECT_NE(left[0], info.bgr[0]) << "not the background";
}

TEST_F(ModelTools, OpenStateThatPointsInCirclesIsIgnored) {
  s_ByteWriter out;
  // Words of four bytes each. The 8 in the fifth word, taken as an offset, leads back to the
  // third, so a reader that followed it without a check would go round forever.
  for (const u32 word : {0x12345678, 8, 24, 2, 8, 0, 0x61}) out.U32(word);
  WriteFile("open.tmp", {out.bytes.begin(), out.bytes.end()});
  EXPECT_TRUE(ED_DB_LoadOpenState("open.tmp").empty());
}

TEST_F(ModelTools, EveryBuiltInKindIsInsertedAndSurvivesASelectionFile) {
  s_WND* page = Page(TAB_DATABASE);
  // Inserting a light asks through this dialog, so it needs an answer before the loop reaches that
  // kind.
  desk::OnDialog("IDD_ED_CREATELIGHT", [](s_WND* dlg) {
    desk::Click(dlg, 1054);
    desk::Click(dlg, IDOK);
  });
  for (const s_ED_Insertable& kind : ED_GetInsertables()) {
    SCOPED_TRACE(kind.name);
    ED_selection.DeselectAll();
    desk::Tree(page, TREE, FMT_Text("special objects\\%s", kind.name).c_str(), desk::TREE_DOUBLE);
    // A sound portal comes as a pair of twins, so two entities are selected instead of one.
    const bool is_portal = kind.node_kind == ED_SOT_SOUND_PORTAL;
    ASSERT_EQ(Selected().size(), is_portal ? 2u : 1u);
    EXPECT_TRUE(!is_portal || ED_SNDSEC_FindTwinPortal(ED_selection.GetFirstNode()));
    Frames(1);
    ASSERT_EQ(Export(), 0);
    const std::string first = ReadFile("part.sce");
    ED_selection.DeleteSelected();
    ASSERT_EQ(Import(), 0);
    Export();
    // Compares lengths, not bytes, so values of the same width may differ after the round trip.
    EXPECT_EQ(ReadFile("part.sce").size(), first.size());
    // The special data is expected exactly for those kinds that are stored as models.
    EXPECT_EQ(ED_selection.GetFirstNode()->special != nullptr, kind.entity_kind == ENT_BES);
  }
  // With all rights withdrawn, creating must be refused with a message.
  std::ranges::fill(ED_settings.rights, 0);
  desk::Tree(page, TREE, "special objects\\effect", desk::TREE_DOUBLE);
  EXPECT_TRUE(WasTold("SORRY: You have NOT valid rights to create Effect."));
}

TEST_F(ModelTools, LibrariesAreMadeFilledPlacedAndEmptied) {
  enum { NEW = 1036, ADD = 1037, REMOVE = 1038, DELETE = 1044, LIBRARIES = 1065, ITEMS = 1066 };
  ED_ChangeMode(MODE_PLACEATOR, 1);
  // Entering the mode has opened the page that belongs to it.
  s_WND* page = ED_win.page;
  ASSERT_EQ(desk::Rows(page, ITEMS).size(), 16u);
  // The first name climbs out of the libraries' folder and must be refused with an error; the
  // second is accepted and listed in lower case.
  for (const char* name : {"..\\..\\ini\\evil", "Props"}) {
    desk::OnDialog("IDD_ED_NEWLIB", [=](s_WND* dlg) {
      desk::Type(dlg, 1052, name);
      desk::Click(dlg, IDOK);
    });
    desk::Click(page, NEW);
  }
  EXPECT_TRUE(WasTold("c_ED_lib::Save : "));
  EXPECT_EQ(desk::Rows(page, LIBRARIES), (t_Names{"!basics", "props"}));

  // A name with a blank and a bracket, like the bracket that the list puts before the folder.
  WriteFile("levels\\test\\box (old).bes", ReadFile("g\\objects\\crate.bes"));
  desk::OnDialog("#197", [](s_WND* dlg) {
    // The box is asked for twice and still gives one row. The right click on the bed takes it out
    // again, so the box alone remains.
    for (const char* item : {"current level\\box (old).bes", "current level\\bed.bes", "current level\\box (old).bes"})
      desk::Tree(dlg, 1276, item, desk::TREE_DOUBLE);
    desk::Tree(dlg, 1276, "current level\\bed.bes", desk::TREE_RIGHT);
    desk::Click(dlg, 1328);
  });
  desk::Click(page, ADD);
  page = (Page(TAB_HELP), Page(TAB_PLACE));
  EXPECT_EQ(desk::Rows(page, ITEMS), t_Names{"box (old).bes [ levels\\test ]"});
  Click({-1, 0, 0});
  EXPECT_EQ(SelectedFile(), "levels\\test\\box (old).bes");
  EXPECT_TRUE(IsNear(ED_NOD_WorldPos(ED_selection.GetFirstNode()), {-1, 0, 0}, 0.1f));

  desk::Answer(IDYES);
  // The removal asks first, so the answer is set before the click.
  desk::Click(page, REMOVE);
  EXPECT_EQ(ReadFile("dev\\libs\\props.ksl"), "");
  // A library file added from outside is found when the page opens anew, and comes third, after
  // !basics and props.
  WriteFile("dev\\libs\\trees.ksl", "palm.bes");
  page = (Page(TAB_HELP), Page(TAB_PLACE));
  // Row 0 is !basics, which must resist deletion. It therefore stays in the list, and row 2 is
  // still trees in the second round.
  for (const int row : {0, 2}) {
    desk::Choose(page, LIBRARIES, row);
    desk::Click(page, DELETE);
  }
  EXPECT_EQ(desk::Rows(page, LIBRARIES), (t_Names{"!basics", "props"}));
  EXPECT_EQ(desk::Text(page, LIBRARIES), "props");
  Stop();
  // An emptied library exists during the session, but its file is gone after the editor has
  // stopped.
  EXPECT_FALSE(std::filesystem::exists(written + "/dev/libs/props.ksl"));
}

TEST_F(ModelTools, ReloadKeepsLinksSettingsAndSelectionAndSparesBrokenFiles) {
  const u32 child = Insert("g\\kit.bes", Cube("stays") + Cube("goes"), {1, 0, 0})->entity;
  // A second kit from the same file serves as parent, so a reload of this type touches both ends
  // of the link.
  const u32 parent = ED_OBJ_Insert("g\\kit.bes", 0, 0);
  Link(ED_ent_list.GetNod(child), ED_ent_list.GetNod(parent));
  // Searches within the child alone, since the parent has parts of the same names, and searches
  // anew each time, since a reload replaces nodes.
  const auto part = [&](const char* name) { return BES_GetNodNoEntity(ED_ent_list.GetNod(child), name); };
  part("stays")->text = "script";
  part("stays")->obj->lgt_b = 0.25f;
  for (const char* name : {"stays", "goes"}) ED_selection.Select({child, part(name)});
  // One link hangs on a part that survives the reload and one on a part that does not.
  Link(Root("crate"), part("stays"));
  Link(Root("bed"), part("goes"));

  // A file that cannot be read must leave the old parts in place.
  WriteFile("g\\kit.bes", "no model");
  GAM_ED_ReloadSelectedTypesGeometry(0);
  EXPECT_TRUE(WasTold("ChangeBES_File failed"));
  ASSERT_TRUE(part("goes"));

  // The new model lacks "goes" and has "stays" at x 3.
  WriteFile("g\\kit.bes", "bes 1\nmaterial 0 \"g\\textures\\straw\"\n" + Cube("stays", 3));
  GAM_ED_ReloadSelectedTypesGeometry(0);
  EXPECT_FALSE(part("goes"));
  EXPECT_EQ(ED_ent_list.GetNod(child)->parent, ED_ent_list.GetNod(parent));
  EXPECT_EQ(Root("crate")->parent, part("stays"));
  // Its parent part is gone, so the bed falls back to the root of the same kit instead of being
  // lost with it.
  EXPECT_EQ(Root("bed")->parent, ED_ent_list.GetNod(child));
  // The kit stands at x 1 and the part at 3 within it, which makes 4.
  EXPECT_TRUE(IsNear(ED_NOD_WorldPos(part("stays")), {4, 0, 0}));
  EXPECT_EQ(part("stays")->text, "script");
  EXPECT_EQ(part("stays")->obj->lgt_b, 0.25f);
  EXPECT_EQ(Selected().size(), 2u);
  ED_SelectBESTypesReload(0);
  EXPECT_EQ(part("stays")->text, "script");
  EXPECT_EQ(part("stays")->obj->lgt_b, 0.25f);
  WriteFile("g\\kit.bes",
            "bes 1\nmaterial 0 \"g\\textures\\straw\"\nnode object stays\nuse 0\nbox 1 1 1\nphs mass 5\nshape box 1 1 "
            "1\nend\n");
  // With 0 the scene's own settings survive, yet what is new in the model, here its body, must
  // arrive too.
  ED_SelectBESTypesReload(0);
  EXPECT_TRUE(part("stays")->obj->flags & I3D_OBJ_DYNAMIC) << "a body that the model has got since then";
  EXPECT_EQ(part("stays")->obj->lgt_b, 0.25f);
  // With 1 the settings made in the scene are given up, so the value goes from 0.25 back to the
  // model's 1.
  ED_SelectBESTypesReload(1);
  EXPECT_EQ(part("stays")->obj->lgt_b, 1);
}

TEST_F(ModelTools, OnlyPartsWhosePlacesASceneKeepsAreMoved) {
  const std::string hook = "node constraint \"hook\" id 7\nprop type ball\nprop a seat\nend\n";
  const u32 swing = Insert("g\\swing.bes", Cube("seat") + hook)->entity;
  // The same drag is tried on both: the seat has to follow it, the hook has to stay.
  for (const bool moves : {true, false}) {
    s_NOD* const part = BES_GetNodNoEntity(ED_ent_list.GetNod(swing), moves ? "seat" : "hook");
    ASSERT_TRUE(part);
    const c_Vector3 before = ED_NOD_WorldPos(part);
    ED_selection.DeselectAll();
    ED_selection.Select({swing, part});
    DragIn(MODE_MOVE, 80, 0);
    EXPECT_EQ(ED_NOD_WorldPos(part).Dist(before) > 0.1f, moves);
  }
  // The refusal is told on the screen and names the part.
  EXPECT_NE(std::string(OSI_Get()).find("'hook'"), std::string::npos);
}

TEST_F(ModelTools, ObjectsAreBoundToTheSectorsThatTheyReachInto) {
  const u32 house = Insert("g\\house.bes", "node sector \"room\"\nuse 0\nbox 4 4 4\nend\n")->entity;
  ED_ent_list.Get(house)->Command(EC_SET_POS, nullptr, CRATE);
  // Looks up the sector on each call, because reloading the house replaces it.
  const auto in_room = [&](const char* name) {
    const c_SPO_Sector* room = static_cast<s_BES_Sector*>(BES_GetNod(ED_ent_list.GetNod(house), "room")->data)->spo;
    return std::ranges::count(room->items, Root(name)->children[0]->obj);
  };
  Select({"crate", "bed"});
  GAM_ED_BindSelectionToGraphicsSectors();
  EXPECT_TRUE(in_room("crate") && !in_room("bed"));
  // The room is 4 wide, so its side is 2 from the middle. Moved by 1.8, the crate sticks out
  // through it and has to be listed both in the room and in the world's sector.
  Entity("crate").Command(EC_MOVE_BY, nullptr, {1.8f, 0, 0});  // into the wall
  GAM_ED_BindSelectionToGraphicsSectors();
  EXPECT_TRUE(in_room("crate") && std::ranges::count(ED_GetWorldSector()->items, Root("crate")->children[0]->obj));
  SelectOnly({ED_ent_list.GetNod(house)});
  GAM_ED_ReloadSelectedTypesGeometry(1);
  // The reloaded house has a new sector, and the crate's binding has to be carried over to it.
  EXPECT_TRUE(in_room("crate") && !in_room("bed"));
}

TEST_F(ModelTools, SelectionFileKeepsHierarchyWaysPolygonsAndGroups) {
  s_NOD *first = Create(ENT_WAYPOINT), *second = Create(ENT_WAYPOINT), *third = Create(ENT_WAYPOINT),
        *left = Create(ENT_WAYPOINT);
  const auto way = [](const s_NOD* nod) { return COM_WP_Get(static_cast<u32>(nod->value)); };
  // Adds a link in one direction, at the end of the list, so the first waypoint leads to left and
  // then to second.
  const auto join = [&](s_NOD* from, s_NOD* to) { way(from)->link[way(from)->nlinks++] = way(to)->id; };
  join(first, left);
  join(first, second);
  Link(first, third);  // so the file's order is not the selection's
  // The crate is not exported, so the door must come back at its place in the world, without that
  // parent.
  Link(Root("door"), Root("crate"));
  s_NOD* point = Create(ENT_RESPAWN_POINT);
  ED_respawn_groups.Add("north", 0, 1);
  point->value = ED_respawn_groups[0].id;
  const s_NOD* polygon = ED_ENT_FindNextOfKind(1, UDK_AIA_POLY);
  // The polygon is named by one of its corners; the whole of it has to be exported. The waypoint
  // "left" is not among them, so the link to it must be dropped.
  SelectOnly({first, second, third, Root("door"), point, polygon->children[1]});
  Root("door")->text = "*disable automatic script";
  point->text = "*this:own";
  ASSERT_EQ(Export(), 0);

  // An empty scene, where neither the old ids nor the respawn group exist; both have to be made
  // and matched anew.
  ED_SCN_New(0);
  ASSERT_EQ(Import(), 0);
  EXPECT_EQ(Selected().size(), 10u);
  EXPECT_EQ(Root("door")->text, "*disable automatic script");
  EXPECT_EQ(ED_sel_groups.groups.at(0).name, "part import group");
  const std::vector<s_ED_SelItem> made = ED_selection.entries;
  // Parents come before their children: third is entry 0, second 1 and first 2.
  EXPECT_EQ(made[2].Root()->parent, made[0].Root());
  ASSERT_EQ(way(made[2].Root())->nlinks, 1);
  EXPECT_EQ(way(made[2].Root())->link[0], made[1].Root()->value);
  EXPECT_TRUE(IsNear(ED_NOD_WorldPos(made[3].Root()), {5, 0, 0.05f}));
  // The point must carry the id that its group got in this scene.
  EXPECT_EQ(made[4].Root()->value, static_cast<u32>(ED_respawn_groups.at(0).id));
  c_Vector3 corners[4];
  ASSERT_EQ(GAM_UDNOD_GetPolyVertexPositions(made[5].Root(), corners), 4u);
  EXPECT_TRUE(IsNear(corners[1], {18, -18, 0}));
}

TEST_F(ModelTools, ASelectionFileBringsNoSecondNorthstar) {
  s_NOD* north = Create(ENT_NORTHSTAR);
  // A chain of three, so that the refusal of its head tests what becomes of the rest.
  Link(Root("crate"), north);
  Link(Root("door"), Root("crate"));
  SelectOnly({north, Root("crate"), Root("door")});
  ASSERT_EQ(Export(), 0);
  ASSERT_EQ(Import(), 0);
  EXPECT_TRUE(WasTold("ERROR: Northstar already in scene."));
  const std::vector<s_ED_SelItem> made = ED_selection.entries;
  ASSERT_EQ(made.size(), 2u);
  // The crate loses the refused parent and goes to the root of the scene, while the door keeps the
  // crate.
  EXPECT_EQ(made[0].Root()->parent, ED_ent_list.root_nod);
  EXPECT_EQ(made[1].Root()->parent, made[0].Root());
  // After the first northstar is deleted none may be left, which shows that the import did not
  // leave one behind unselected.
  ED_ent_list.DeleteEntity(north->entity);
  EXPECT_FALSE(ED_ENT_FindNextOfKind(1, UDK_NORTHSTAR));
}

TEST_F(ModelTools, SelectionFilesOfOlderFormsAreRead) {
  s_ByteWriter out;
  const auto entity = [&](u32 kind, u16 version, const std::string& name, std::vector<u32> body) {
    out.U32(0);
    out.U32(kind);
    out.U16(version);
    // The length counts the closing zero of the text.
    out.U32(static_cast<u32>(name.size() + 1));
    out.TextZ(name);  // the head without mark and script
    // The first three are the place, which the test reads back from "start" as 7, 8, 9.
    for (const float value : {7, 8, 9, 0, 0, 0, 1, 1, 1, 0}) out.F32(value);
    for (const u32 word : body) out.U32(word);
    out.U32(5);  // no parent
  };
  out.U32(1);
  // The number of entities, which has to match the calls below.
  out.U32(4);
  entity(ENT_BES, 1, "frame", {});
  // The body is written as whole words, so the radius is passed as the bits of its float.
  entity(ENT_SCRIPT_HELPER, 1, "ball", {std::bit_cast<u32>(2.5f)});
  entity(ENT_RESPAWN_POINT, 1, "start", {3});
  std::vector<u32> event(18);
  event[1] = EV_SOUND;
  event[2] = 42;
  entity(ENT_EVENT, 1, "bird", event);
  WriteFile("part.sce", {out.bytes.begin(), out.bytes.end()});
  ASSERT_EQ(Import(), 0);
  EXPECT_EQ(Selected(), (t_Names{"frame", "ball", "start", "bird"}));
  EXPECT_TRUE(IsNear(Place("start"), {7, 8, 9}));
  EXPECT_EQ(static_cast<s_BES_ScrHelper*>(Root("ball")->data)->radius, 2.5f);
  EXPECT_EQ(static_cast<s_BES_Event*>(Root("bird")->data)->sound, 42);
}

TEST_F(ModelTools, AParentTravelsWithItsThingsAndTheyBelongTogether) {
  s_NOD* const post = Create(ENT_DUMMY);
  strcpy(post->dev_name, "post");
  for (const char* name : {"guard", "guard way"}) {
    s_NOD* const thing = Create(ENT_DUMMY);
    strcpy(thing->dev_name, name);
    Link(thing, post);
  }
  // Its things are not selected, and have to travel along with it all the same.
  SelectOnly({post});
  ASSERT_EQ(Export(), 0);
  ASSERT_EQ(Import(), 0);
  // The number goes behind the name that the things share, not at the end, so "guard way" becomes
  // "guard#1 way" and still belongs to "guard#1".
  ASSERT_TRUE(Root("guard#1 way"));
  EXPECT_EQ(Root("guard#1 way")->parent, Root("post#1"));
}

TEST_F(ModelTools, WhatStandsForAMissingModelIsCopiedWithItsPartsAndExported) {
  ED_SCN_Save("levels\\test\\copy.sco", 0);
  std::string scene = ReadFile("levels\\test\\copy.sco");
  // Both words have five letters, so the lengths stored in the file still hold.
  scene.replace(scene.find("crate.bes"), 5, "chest");
  WriteFile("levels\\test\\copy.sco", scene);
  ASSERT_TRUE(ED_SCN_Open("levels\\test\\copy.sco"));
  const size_t parts = Root("crate")->children.size();
  EXPECT_GT(parts, 1u);  // beside the marked box
  EXPECT_EQ(ED_ent_list.GetNod(Entity("crate").Duplicate(0))->children.size(), parts);
  Select({"crate"});
  EXPECT_EQ(Export(), 0);
  ED_selection.DeleteSelected();
  Frames(1);
  ED_Undo();
  EXPECT_EQ(Root("crate")->children.size(), parts);
  EXPECT_EQ(Import(), 0);
}

TEST_F(ModelTools, AWholeLevelSurvivesReloadingAndASelectionFile) {
  ASSERT_TRUE(ED_SCN_Open("levels\\camp\\camp.sco"));
  const auto select_all = [] {
    std::vector<s_NOD*> roots;
    for (u32 index = 1; index < ED_ent_list.count; index++)
      if (s_NOD* root = ED_ent_list.GetNod(index)) roots.push_back(root);
    SelectOnly(roots);
  };
  select_all();
  // The bytes of this first export are the measure for the reloading that follows.
  ASSERT_EQ(Export(), 0);
  const std::string before = ReadFile("part.sce");
  GAM_ED_ReloadSelectedTypesGeometry(1);
  Export();
  // Compared inside EXPECT_TRUE, so that a failure does not print two whole files.
  EXPECT_TRUE(ReadFile("part.sce") == before);
  ED_SCN_New(0);
  ASSERT_EQ(Import(), 0);
  Frames(1);
  EXPECT_GT(GAM_ED_GetNumBESes(), 500u);
}

TEST_F(ModelTools, DamagedSelectionFilesLeaveOnlyWholeEntities) {
  Select({"lamp", "watch", "player", "crate"});
  Export();
  const std::string whole = ReadFile("part.sce");
  const auto entities = [] {
    return std::ranges::count_if(ED_ent_list.ent, [](const auto& entity) { return entity != nullptr; });
  };
  const auto before = entities();
  std::string climbing = whole;
  // The replacement has six characters like "levels", so the file stays whole and only the path is
  // bad, as it climbs out of the folder.
  climbing.replace(climbing.find("levels\\test"), 6, "..\\..\\");
  std::vector<std::string> damaged{climbing};
  // Steps of 23 do not fit fields of two or four bytes, so the cuts fall at varying places, also
  // in the middle of a value.
  for (size_t size = 4; size < whole.size(); size += 23) damaged.push_back(whole.substr(0, size));
  for (const std::string& file : damaged) {
    WriteFile("part.sce", file);
    EXPECT_EQ(Import(), 1) << file.size();
    // Entities that were complete before the cut are imported and selected. Once they are deleted,
    // the count must be back to its start, or a half-read one has stayed.
    ED_selection.DeleteSelected();
    ASSERT_EQ(entities(), before);
  }
  EXPECT_TRUE(WasTold("is corrupt."));
  EXPECT_TRUE(ED_sel_groups.groups.empty());
}

TEST_F(ModelTools, LogPageFiltersAndFollows) {
  enum { LINES = 1244, PERIOD = 1052, ALL = 1053, WARNINGS = 1055 };
  s_WND* page = Page(TAB_LOG);
  desk::Click(page, WARNINGS);
  const size_t before = desk::Rows(page, LINES).size();
  desk::Type(page, PERIOD, "");
  // The text speaks of a warning but the line is of the info level, so the filter has to go by the
  // level.
  LG(LOG_INFO, "says: WARNING : nothing");
  LG(LOG_WARNING, "look out");
  Frames(2);
  // The page is not refreshed on each frame; the line appears after some tenths of a second.
  EXPECT_EQ(desk::Rows(page, LINES).size(), before);
  Seconds(0.3f);
  ASSERT_EQ(desk::Rows(page, LINES).size(), before + 1);
  EXPECT_TRUE(desk::Rows(page, LINES).back().ends_with("look out"));
  // Rows count from 0, so this is the new last row: the list has followed it.
  EXPECT_EQ(desk::State(page, LINES), static_cast<int>(before));
  desk::Click(page, ALL);
}

TEST_F(ModelTools, WizardBuildsASceneFromALevelsTerrainAndSky) {
  desk::OnDialog("#215", [](s_WND* dlg) {
    desk::Choose(dlg, 1244, LST_Find(GetDlgItem(dlg, 1244), "blank"));
    // A name that leads out of the level's folder is refused and the dialog stays open, so the
    // same handler can go on with a good one.
    desk::Type(dlg, 1344, "..\\x");
    desk::Click(dlg, IDOK);
    EXPECT_TRUE(WasTold("Sub-level name expected."));
    desk::Type(dlg, 1344, "dawn");
    desk::Click(dlg, IDOK);
    // The first OK after the good name leads to the sky dialog, which gets cancelled; this second
    // one opens it again for the next handler.
    desk::Click(dlg, IDOK);
  });
  desk::OnDialog("#216", [](s_WND* dlg) {
    LST_Clear(GetDlgItem(dlg, 1203));  // as for a level without any
    desk::Click(dlg, IDOK);
    EXPECT_TRUE(WasTold("No sky BES file selected."));
    desk::Click(dlg, IDCANCEL);
  });
  // Handlers for one dialog are used in the order they were registered, so this one answers the
  // second opening.
  desk::OnDialog("#216", [](s_WND* dlg) { desk::Click(dlg, IDOK); });  // the first of each is chosen
  // With 1 the wizard is run, where other tests pass 0 for a plain empty scene.
  ED_SCN_New(1);
  EXPECT_TRUE(FS_FileExists("levels\\blank\\dawn.sco"));
  EXPECT_EQ(GAM_sub_level, "dawn");
  // One model for the terrain and one for the sky.
  EXPECT_EQ(GAM_ED_GetNumBESes(), 2u);
}
