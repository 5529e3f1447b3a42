// The properties page, worked through its controls.
#include "engine/desktop/loop.h"
#include "engine/desktop/steps.h"
#include "engine/desktop/templates.h"
#include "engine/desktop/window_data.h"
#include "engine/render/lighting.h"
#include "engine/render/sectors.h"
#include "engine/scene/waypoints.h"
#include "game/editor/panel/insertable.h"
#include "game/editor/selection/clipboard.h"
#include "game/editor/selection/selection_properties.h"
#include "game/editor/settings.h"
#include "game/editor/view/modes.h"
#include "game/editor_tools/properties/layout.h"
#include "game/scene/lighting.h"
#include "game/scene/multiplayer_setup.h"
#include "game/scene/special_objects.h"
#include "game/weapons/items.h"
#include "game/weapons/moving_parts.h"
#include "tests/game/editor_tools/pages.h"

// Drives the editor's properties page as a user would, typing, clicking and choosing in controls
// found by their numeric ids, and then reads the scene data behind them. SetUp opens the test
// scene and brings the page to the front, so a test starts with a page that can follow the
// selection. Broad tests build one node of many kinds, set whatever control accepts input, and
// compare the page or the scene's bytes after saving, undoing, deleting or pasting. Narrower tests
// check single groups of controls with exact values. A frame often has to run between a change of
// selection and the next look at the page, because the page catches up there.
class Properties : public c_PageUser {
 protected:
  void SetUp() override {
    Open();
    ED_WIN_ShowPage(TAB_PROPERTIES);
  }

  // The two sectors meet at x = 0: S1 is centred at -2 and S10 at 2, both 4 wide, with a portal of
  // each on the border. With a width of 12, S1 reaches from -8 to 4 and covers S10 and the roof as
  // well. One sector name begins with the other, so a comparison by prefix would mix them up.
  static void WriteHouse(int width = 4, const std::string& on_shelf = "") {
    Write("g\\house.bes",
          "bes 1\n"
          "node object wall\nbox 1 1 1 -2 0 1\nlods 30 inf\nnode lod far\nbox 1 1 1 -2 0 1\nend\n"
          "node object shelf\nbox 1 1 1 -2 0 1\n" +
              on_shelf +
              "end\nend\n"
              "node object roof\nbox 1 1 1 2 0 1\nend\n"
              "node sector S1\nbox " +
              std::to_string(width) +
              " 4 3 -2 0 1.5\nnode portal east\nbox 0.1 1 2 0 0 1\nend\nend\n"
              "node sector S10\nbox 4 4 3 2 0 1.5\nnode portal west\nbox 0.1 1 2 0 0 1\nend\nend\n");
  }
  static void InsertHouse() {
    WriteHouse();
    Insert("g\\house.bes", "house");
  }
  // Searches the model anew at each call, so it also works after SaveAndOpen, when a pointer kept
  // from before would belong to the closed scene.
  static s_NOD* Part(const char* name) { return BES_GetNod(Root("house"), name); }
  // Replaces the selection by parts inside the house and runs one frame, so the page shows them
  // before the test reads or presses anything.
  void SelectParts(const t_Names& names) {
    ED_selection.DeselectAll();
    for (const std::string& name : names) ED_selection.Select({Index("house"), Part(name.c_str())});
    Frames(1);
  }
  static s_ED_SpecialObjData& Special(const char* name) { return *Root(name)->special; }

  // Returns references made of entity index and node id instead of pointers, because the tests use
  // them again after the scene has been reloaded.
  static std::vector<s_NodRef> OneOfEachKind() {
    InsertHouse();
    // The range stops before ENT_AIA_VERTEX and leaves out two kinds within it. The last argument
    // is 1 for lights and 0 for the rest.
    for (u32 kind = ENT_DUMMY; kind < ENT_AIA_VERTEX; kind++)
      if (kind != ENT_WORLD_SECTOR && kind != ENT_HIERARCHY_DUMMY) ED_CreateEntity(kind, 0, kind == ENT_LIGHT);
    for (const char* marker : {"corner", "expect_danger", "interest_point", "sndsector", "sndportal", "snddummy",
                               "sndocluder", "sndincluder", "scenebbox"})
      EXPECT_TRUE(ED_OBJ_Insert(FMT_Text("dev\\editor\\%s.bes", marker).c_str(), 0, 0)) << marker;
    std::vector<s_NodRef> all;
    // Counting starts at 1 and skips entries without a node. What the opened scene already held is
    // collected too, not just what was made above.
    for (u32 i = 1; i < ED_ent_list.ent.size(); i++)
      if (ED_ent_list.GetNod(i)) all.push_back({i, 0});
    // An object, a sector and a portal inside a model are added by their ids, since the loop above
    // yields whole entities with a node id of 0.
    for (const char* part : {"wall", "S1", "east"}) all.push_back({Index("house"), Part(part)->id});
    return all;
  }
  // Fills the selection directly and notifies both the selection and the page itself, so the page
  // is up to date without running a frame.
  static void ShowPageOf(const s_NodRef& node) {
    ED_selection.DeselectAll();
    ED_selection.entries = {ED_SEL_Find(node)};
    ED_selection.SelectionChanged();
    ED_WIN_OnSelChanged(TAB_PROPERTIES);
  }
  // Walks the dialog template and changes each edit, check box and combo that accepts it;
  // after_each runs only when a control took the input, so disabled or unseen ones leave no trace.
  static void SetEverything(const std::function<void()>& after_each) {
    constexpr int FORCED_LOD = 1049;  // of the view, not of the scene
    int number = 90;
    for (const s_CTL_DEF& control : ParseTemplate(FindDialog("IDD_ED_TAB_PROPS")->controls)) {
      const int id = control.id;
      int done = 0;
      if (control.kind == e_CTL::edit) {
        done = desk::Type(Page(), id, std::to_string(number).c_str());
        // Accepted edits get different numbers, 90, 87, 84 and so on, so two fields that were
        // swapped would show. A refused edit leaves the number for the next one.
        number -= 3 * done;
      }
      if (control.kind == e_CTL::check && id != FORCED_LOD) done = desk::Click(Page(), id);
      // Picks the last row; for an empty list that is row -1, which names no row.
      if (control.kind == e_CTL::combo) done = desk::Choose(Page(), id, static_cast<int>(Rows(id).size()) - 1);
      if (done) after_each();
    }
    // Takes the focus off the page, so the value typed last is applied as well.
    ED_FocusView();
  }
};

TEST_F(Properties, LookingAtAnyKindOfNodeChangesNothing) {
  const std::vector<s_NodRef> all = OneOfEachKind();
  // The page shows a radius with two decimals, so this one reads as 0.00. If the page wrote its
  // own text back, the light would end up with 0.
  Data<s_lig_light>("lamp").radius = 0.004f;
  for (const s_NodRef& node : all) {
    ShowPageOf(node);
    // Marked after the page is shown, so a difference found below comes from walking through the
    // controls or from the IDOK message.
    ED_scene.MarkSaved();
    // Moving the focus makes the control before it lose its focus, the moment at which a page
    // could apply text that nobody changed.
    for (int id : desk::Controls(Page())) SetFocus(GetDlgItem(Page(), id));
    SendMessage(Page(), WM_COMMAND, IDOK, 0);
    EXPECT_FALSE(ED_SCN_ChangedFromSave()) << Selected().front();
  }
  EXPECT_EQ(Data<s_lig_light>("lamp").radius, 0.004f);
}

TEST_F(Properties, WhateverIsSetOnAnyPageComesBackFromTheFile) {
  // Gives the respawn point's page a group to choose, with room for 9, so its combo has a row to
  // set.
  ED_respawn_groups.Add("west", 0, 9);
  const std::vector<s_NodRef> all = OneOfEachKind();
  for (const s_NodRef& node : all) {
    ShowPageOf(node);
    SetEverything([] {});
  }
  // Describes the page of each node in the order of the list, so two runs can be compared position
  // by position.
  const auto pages = [&] {
    t_Names texts;
    for (const s_NodRef& node : all) {
      ShowPageOf(node);
      texts.push_back(desk::Describe(Page()));
    }
    return texts;
  };
  const t_Names before = pages();
  SaveAndOpen();
  // The same references are used after loading, so the comparison also relies on entity indices
  // and node ids surviving the file.
  const t_Names after = pages();
  for (size_t i = 0; i < all.size(); i++) EXPECT_EQ(before[i], after[i]);
}

TEST_F(Properties, WhateverIsSetOnAnyPageIsTakenBackStepByStep) {
  ED_respawn_groups.Add("west", 0, 9);
  for (const s_NodRef& node : OneOfEachKind()) {
    std::vector<std::string> scenes;
    const auto end_step = [&] {  // as the next frame does
      ED_FocusView();
      SendMessage(Page(), WM_COMMAND, IDOK, 0);
      ED_scene.RecordSettings();
      // A control that leaves the bytes as they were adds no entry. The list then holds one state
      // per undo step, and the loops below can count on one ED_Undo between neighbours.
      if (const std::string now = SceneBytes(); scenes.empty() || now != scenes.back()) scenes.push_back(now);
    };
    ShowPageOf(node);
    ED_scene.Clear();
    // The list is empty here, so this call stores the state before any control is touched as
    // scenes[0].
    end_step();
    SCOPED_TRACE(Selected().front());
    SetEverything(end_step);
    // Begins at the state before the last: with four states it checks 2, 1 and 0. The list holds
    // at least the starting state, so the subtraction cannot wrap.
    for (size_t i = scenes.size() - 1; i-- > 0;) {
      ED_Undo();
      ASSERT_TRUE(SceneIs(scenes[i])) << "undone to " << i;
    }
    // Goes forward through the same states, which shows that undoing has kept the steps and that
    // they can be repeated in order.
    for (size_t i = 1; i < scenes.size(); i++) {
      ED_Redo();
      ASSERT_TRUE(SceneIs(scenes[i])) << "redone to " << i;
    }
  }
}

TEST_F(Properties, WhateverIsSetOnAnyPageComesBackWhenItWasDeletedOrCut) {
  ED_respawn_groups.Add("west", 0, 9);
  const std::vector<s_NodRef> all = OneOfEachKind();
  for (const s_NodRef& node : all) {
    ShowPageOf(node);
    SetEverything([] {});
  }
  u32 number = 0;
  // Alternates two script texts, the first node getting the disabling one, and writes them
  // straight into the nodes. The page text below has the node's text appended, so a lost script
  // shows up.
  for (const s_NodRef& node : all)
    ED_SEL_Find(node).Node()->text = ++number % 2 ? "*disable automatic script" : "*this:own\\script";
  const auto page = [](u32 index) {
    ShowPageOf({index, 0});
    std::string text = desk::Describe(Page()) + ED_ent_list.GetNod(index)->text;
    const size_t sectors = text.find("1215 group");  // found anew where it is pasted
    // Cuts from the heading of this group to the heading of the next. The heading found is 10
    // characters long, so searching from 12 on cannot find it again.
    if (sectors != text.npos) text.erase(sectors, text.find(" group ", sectors + 12) - sectors);
    return text;
  };
  const auto pages = [&] {
    std::map<std::string, std::string> texts;
    // Keyed by name, because an entity may have another index once it is pasted.
    for (u32 i = 1; i < ED_ent_list.ent.size(); i++)
      if (const s_NOD* root = ED_ent_list.GetNod(i)) texts[root->dev_name] = page(i);
    return texts;
  };
  const auto texts = pages();
  ED_scene.Reset();
  ED_scene.RecordSettings();
  // Both undo checks below must come back to exactly these bytes.
  const std::string before = SceneBytes();
  const auto select_all = [] {
    ED_selection.DeselectAll();
    for (u32 i = 1; i < ED_ent_list.ent.size(); i++) ED_selection.Select({i, nullptr});
  };
  select_all();
  // Deleting the whole selection has to be one step: a single undo must restore all of it.
  ED_selection.DeleteSelected();
  ED_Undo();
  ASSERT_TRUE(SceneIs(before));

  select_all();
  ED_Cut();
  ED_Paste();
  // A pasted node under a name unknown before makes at() throw, so a renamed copy fails the test
  // too.
  for (const auto& [name, text] : pages()) EXPECT_EQ(text, texts.at(name)) << name;
  // One undo takes back the cut and the paste together.
  ED_Undo();
  ASSERT_TRUE(SceneIs(before));
}

TEST_F(Properties, EveryControlHasAGroupAndOnlyThoseInSightAct) {
  // With all bits set the layout covers every group and returns the ids it knows; a control
  // missing from that list belongs to no group.
  const std::vector<int> known = ED_PROPTAB_LayoutPage(Page(), ~0u);
  for (int id : desk::Controls(Page())) EXPECT_TRUE(std::ranges::count(known, id)) << id;
  Select({"crate", "lamp"});
  RECT light, common;
  GetWindowRect(GetDlgItem(Page(), 1080), &light);
  GetWindowRect(GetDlgItem(Page(), 1108), &common);
  // Controls of a group that does not fit the selection are moved far to the side. The crate is no
  // light, so the light's control lies over 1000 pixels right of a common one.
  EXPECT_GT(light.left, common.left + 1000);
  EXPECT_FALSE(desk::Type(Page(), 1055, "3"));
  Enter(1071, "40");
  // The radius stays 6, since typing into the control out of sight was refused.
  EXPECT_EQ(Data<s_lig_light>("lamp").radius, 6);
  // The distance is stored squared: 40 typed gives 40 * 40 = 1600.
  EXPECT_EQ(Root("lamp")->clip2, 1600);

  // Without any of these rights, even a control that fits the selection is disabled.
  std::fill_n(ED_settings.rights, 4, 0);
  Select({"crate"});
  EXPECT_FALSE(IsEnabled(1071));
}

TEST_F(Properties, LightsShowWhatTheyShareAndTakeWhatIsTyped) {
  Make(ENT_LIGHT, "spot", 1);
  Select({"spot"});
  Enter(1058, "60");
  Press(1062);
  Select({"lamp", "spot"});
  EXPECT_EQ(Text(1052), "255");
  // The two radii differ, so the field is empty, while the value they share above is shown.
  EXPECT_EQ(Text(1055), "");
  EXPECT_EQ(State(1062), 0);
  Press(1062);
  Enter(1053, "51");
  SaveAndOpen();
  // The angle typed is the full cone and the cosine is taken of its half: cos(60 / 2 degrees) =
  // 0.866.
  EXPECT_NEAR(Data<s_lig_light>("spot").cos_theta, 0.866f, 0.001f);
  // 51 of 255 is 0.2. Red and blue keep the lamp's own values, because only the green field was
  // filled in.
  EXPECT_TRUE(IsNear(Data<s_lig_light>("lamp").colour, {1, 0.2f, 0.7f}));
  EXPECT_EQ(Data<s_lig_light>("lamp").radius, 6);
  EXPECT_TRUE(Data<s_lig_light>("lamp").flags & Data<s_lig_light>("spot").flags & 0x10);

  Select({"lamp"});
  // Windows keeps colours as blue, green, red from the high byte down, so 0x3366FF is red 255,
  // green 102 and blue 51, or 1, 0.4 and 0.2.
  desk::PickColour(0x3366FF);
  Press(1036);
  EXPECT_TRUE(IsNear(Data<s_lig_light>("lamp").colour, {1, 0.4f, 0.2f}));
  EXPECT_EQ(desk::Picture(Page(), 1036)->bits[1], 0x66);
}

TEST_F(Properties, AClickIntoTheViewAppliesWhatWasTypedAndAnswersThePipette) {
  constexpr int SHIFT_KEY = 0xA0;
  Select({"lamp"});
  // Typed without Enter, so the value is still pending when the click changes the selection. It
  // must reach the lamp and not the crate.
  desk::Type(Page(), 1055, "9");
  ClickAt(CRATE + c_Vector3(0, 0, 0.3f));
  EXPECT_EQ(Selected(), t_Names{"crate"});
  EXPECT_EQ(Data<s_lig_light>("lamp").radius, 9);

  Make(ENT_LIGHT, "other");
  Select({"lamp", "other"});
  Screen().SetRaster(1);
  desk::Key(SHIFT_KEY, true);
  // With shift held, the button waits for a click into the view and takes the colour found there.
  // That click must not select the crate, so both lights stay selected and both get the colour.
  Press(1036);
  desk::Key(SHIFT_KEY, false);
  Frames(1);
  ClickAt(CRATE + c_Vector3(0, 0, 0.3f));
  const c_Vector3 wood = Data<s_lig_light>("other").colour;
  EXPECT_TRUE(wood.x > wood.z && wood.x < 1);
  EXPECT_TRUE(IsNear(Data<s_lig_light>("lamp").colour, wood));
  EXPECT_EQ(Selected().size(), 2u);
}

TEST_F(Properties, APageBelongsToItsSelectionAndFollowsChangesMadeElsewhere) {
  Make(ENT_LIGHT, "other");
  Select({"lamp"});
  desk::Type(Page(), 1055, "77");
  // The selection changes while 77 is still pending for the lamp. The text must be dropped, or the
  // other light would lose its radius of 10.
  ED_selection.DeselectAll();
  ED_selection.Select({Index("other"), nullptr});
  ED_FocusView();
  Frames(1);
  EXPECT_EQ(Text(1055), "10.00");

  desk::Type(Page(), 1056, "unfinished");
  // A change in the scene refreshes the page, but the field being typed in keeps its text. The
  // radius field beside it does follow in the next check.
  ED_scene.MarkChanged();
  Frames(1);
  EXPECT_EQ(Text(1056), "unfinished");
  ED_selection.ComSel_SetLight_Radius(2);
  Frames(1);
  EXPECT_EQ(Text(1055), "2.00");
  // The name is taken by the first lamp, so a number is added to it.
  Enter(1088, "lamp");
  EXPECT_EQ(Text(1088), "lamp#1");
  ED_selection.DeleteSelected();
  // No expectation follows: the page still shows a deleted light, and the test is that typing
  // there does no harm.
  Enter(1055, "5");  // the page has not seen it yet
}

TEST_F(Properties, ANameInAnyLettersIsKeptAndFound) {
  desk::c_Steps steps({}, [](const desk::s_STEP& step, const std::string& why) { FAIL() << step.text << ": " << why; });
  std::string error;
  // One name comes twice on purpose; the second node gets #1 added, which is looked up below.
  const t_Names names = {"Wächter", "Żółw", "Вышка", "Tháp canh", "Вышка"};
  for (const std::string& name : names) {
    Make(ENT_DUMMY, "new");
    Select({"new"});
    EXPECT_TRUE(steps.Add("type 1088 " + name, 1, &error));
    while (steps.RunNext()) {}
    ED_FocusView();
    Frames(1);
  }
  // A single byte for the ü, as in Windows-1252, where the names above are UTF-8. After loading,
  // both spellings must find the node.
  Make(ENT_DUMMY, "H\xFCtte");  // as older editors have saved it
  SaveAndOpen();
  // One literal is split in two because a C++ hex escape takes in all hex digits that follow, and
  // the c of the name would be one.
  for (const char* name : {"Wächter",
                           "W\xE4"
                           "chter",
                           "Żółw", "Вышка", "Вышка#1", "Tháp canh", "Hütte", "h\xFCtte"})
    EXPECT_TRUE(Root(name)) << name;
  Select({"Вышка#1"});
  Enter(1088, (Text(1088) + "1").c_str());
  EXPECT_TRUE(Root("Вышка#11"));
}

TEST_F(Properties, ASwitchChangesItsOwnBitInEachEntry) {
  Root("crate")->flags |= NF_BILLBOARD;
  Select({"crate", "bed"});
  // The crate has the flag and the bed has not, so the box shows the third, undecided state.
  EXPECT_EQ(State(1075), 2);
  Press(1142);
  EXPECT_EQ(Root("crate")->flags & (NF_BILLBOARD | NF_NO_DISTANCE_LIMIT), NF_BILLBOARD | NF_NO_DISTANCE_LIMIT);
  EXPECT_EQ(Root("bed")->flags & (NF_BILLBOARD | NF_NO_DISTANCE_LIMIT), NF_NO_DISTANCE_LIMIT);

  InsertHouse();
  Part("wall")->obj->flags = I3D_OBJ_LIGHTMAPS | I3D_OBJ_SHADOW;
  Part("roof")->obj->flags = I3D_OBJ_NO_LIGHTING;
  SelectParts({"wall", "roof"});
  // The lighting flags of the two parts match no common row, so none is chosen. The press below
  // must still leave these differing flags alone.
  EXPECT_EQ(State(1060), -1);
  Press(1115);
  EXPECT_EQ(Part("wall")->obj->flags, I3D_OBJ_LIGHTMAPS | I3D_OBJ_SHADOW | I3D_OBJ_NO_SMOOTHING);
  EXPECT_EQ(Part("roof")->obj->flags, I3D_OBJ_NO_LIGHTING | I3D_OBJ_NO_SMOOTHING);

  for (const char* name : {"a", "b"}) Make(ENT_WAYPOINT, name);
  // Moves the top three bits down, so the results read as small numbers: 6 is binary 110 and 4 is
  // 100. The choice made for a alone is the 2, the press for both is the 4.
  const auto flags = [](const char* name) { return COM_WP_GetFlags(static_cast<u32>(Root(name)->value)) >> 29; };
  Select({"a"});
  EXPECT_FALSE(IsEnabled(1122));
  Choose(1138, 2);
  Select({"a", "b"});
  Press(1065);
  // A negative radius is refused, so the 3 entered before it stays.
  for (const char* radius : {"3", "-1"}) Enter(1122, radius);
  EXPECT_EQ(flags("a"), 6u);
  EXPECT_EQ(flags("b"), 4u);
  EXPECT_EQ(ED_selection.ComSel_GetWP_Radius(), 3);
}

TEST_F(Properties, ObjectsKeepTheirLightingAndLevelsOfDetail) {
  InsertHouse();
  SelectParts({"wall"});
  Choose(1060, 1);
  Enter(1072, "-5");
  // A negative input does not stay; the field falls back to 100.
  EXPECT_EQ(Text(1072), "100");
  Enter(1072, "40");
  Enter(1119, "7");
  Enter(1070, "4");
  Enter(1073, "2");
  // The second value cannot lie below the first: 2 entered after a 4 is raised to 4.
  EXPECT_EQ(Text(1073), "4.000");
  Choose(1118, 3);
  EXPECT_EQ(Rows(1090), (t_Names{"0: 30.00", "1: infinity"}));
  // The answer is prepared before the double click that opens the dialog. It serves one opening,
  // so the second double click finds none and is cancelled.
  desk::OnDialog("IDD_ED_LODEDIT", [](s_WND* dialog) {
    desk::Type(dialog, 1091, "12");
    desk::Click(dialog, IDOK);
  });
  desk::DblClick(Page(), 1090, 0);
  desk::DblClick(Page(), 1090, 1);  // cancelled
  Press(1049);
  Frames(1);
  EXPECT_EQ(Part("wall")->obj->lod->forced, 1);
  Select({"crate"});
  // Forcing a level ends with the selection: as soon as another node is selected, the wall returns
  // to -1.
  EXPECT_EQ(Part("wall")->obj->lod->forced, -1);

  SaveAndOpen();
  SelectParts({"wall"});
  Press(1049);
  EXPECT_EQ((t_Names{Text(1060), Text(1072), Text(1119), Text(1118)}),
            (t_Names{"Vertex colors", "40", "7", "Reflection"}));
  EXPECT_EQ(Rows(1090), (t_Names{"0: 12.00", "1: infinity"}));
}

TEST_F(Properties, SectorsAreLinkedAndUnlinkedByTheirWholeNames) {
  InsertHouse();
  Select({"lamp"});
  desk::OnDialog("#175", [](s_WND* dialog) {
    const t_Names rows = desk::Rows(dialog, 1219);
    // Chooses the rows that begin with S1, which are S1 and S10, and clears the others.
    for (size_t i = 0; i < rows.size(); i++) desk::Choose(dialog, 1219, static_cast<int>(i), rows[i].starts_with("S1"));
    desk::Click(dialog, 1218);
  });
  Press(1217);
  EXPECT_EQ(Rows(1216), (t_Names{"S1", "S10"}));
  ED_selection.Select({Make(ENT_LIGHT, "other"), nullptr});
  Select({"lamp", "other"});
  // Stars mark a sector that not all of the selection belongs to: the lamp is in S1 and S10, the
  // other light in World.
  EXPECT_EQ(Rows(1216), (t_Names{"*S1*", "*S10*", "*World*"}));  // the new one shines where it stands
  Choose(1216, 1);
  Press(1218);
  EXPECT_EQ(Rows(1216), (t_Names{"*S1*", "*World*"}));

  SelectParts({"roof"});
  ASSERT_EQ(Rows(1216), t_Names{"S10"});
  SelectParts({"wall"});
  ASSERT_EQ(Rows(1216), t_Names{"S1"});
  // The shelf lies below the wall and gets the sector too. Both stand at x = -2, outside S10, so
  // S10 can stay in their lists only as a choice made by hand.
  ED_selection.ComSel_AddToSector(Part("S10"));
  Part("shelf")->flags &= ~NF_CHOSEN_SECTORS;  // as an earlier version marked a part in place of those below it
  Select({"crate"});
  ED_selection.ComSel_AddToSector(Part("S10"));
  Frames(1);
  const auto move_crate = [this] {
    // Moves by the difference to the target, so the crate lands at x = -6 wherever it stood. That
    // is outside S1 while it is 4 wide, and inside once it is 12 wide.
    ED_selection.SelMoveBy(c_Vector3{-6, 0, 0} - Place("crate"));
    Frames(1);
  };
  move_crate();
  EXPECT_EQ(Rows(1216), t_Names{"World"});
  // Must bring back the place and the sector chosen by hand, which the move had replaced by World.
  ED_scene.Undo();
  // S1 now reaches x = 4 and takes in the roof at 2. The pot is new inside the shelf, so no saved
  // choice can exist for it.
  WriteHouse(12, "node object pot\nbox 1 1 1 -2 0 1\nend\n");
  SaveAndOpen();
  SelectParts({"roof"});
  EXPECT_EQ(Rows(1216), (t_Names{"S1", "S10"})) << "the model's room has grown since";
  for (const char* const part : {"wall", "shelf"}) {
    SelectParts({part});
    EXPECT_EQ(Rows(1216), (t_Names{"S1", "S10"})) << "what was chosen by hand stays";
  }
  SelectParts({"pot"});
  EXPECT_EQ(Rows(1216), t_Names{"S1"}) << "it is new";
  Select({"crate"});
  EXPECT_EQ(Rows(1216), (t_Names{"S10", "World"})) << "also once a move is taken back";

  move_crate();
  EXPECT_EQ(Rows(1216), t_Names{"S1"});
  Part("wall")->flags &= ~NF_CHOSEN_SECTORS;
  Root("house")->flags |= NF_CHOSEN_SECTORS;  // as an earlier version marked a model in place of its parts
  // Shrinks S1 to 4 again, so the crate at -6 is outside it. The roof at 2 is outside too, but the
  // mark on the whole house makes it keep both sectors.
  WriteHouse();
  SaveAndOpen();
  Select({"crate"});
  EXPECT_EQ(Rows(1216), t_Names{"World"}) << "it had found its room by itself, and that is gone";
  SelectParts({"roof"});
  EXPECT_EQ(Rows(1216), (t_Names{"S1", "S10"}));
}

// Models change between two openings, and only what was chosen by hand stays as it was saved.
TEST_F(Properties, ThingsAndTheirLampsStandInTheRoomsThatTheModelsHaveNow) {
  // Saved while the house has no sector, so the file cannot hold S1 for the lantern's parts.
  Write("g\\house.bes", "bes 1\nnode object wall\nbox 1 1 1 -2 0 1\nend\n");
  Insert("g\\house.bes", "house");
  Write("g\\lantern.bes",
        "bes 1\nnode object glass\nbox 0.2 0.2 0.2 -2 0 1\nend\n"
        "node light bulb at -2 0 1\nlight 1 1 1 1\nend\n");
  Insert("g\\lantern.bes", "lantern");
  ED_SCN_Save(YARD, 0);
  // The model gains a sector after the scene was saved. It spans x = -4 to 0, around the lantern's
  // parts at -2, so opening the scene has to find it anew.
  Write("g\\house.bes", "bes 1\nnode object wall\nbox 1 1 1 -2 0 1\nend\nnode sector S1\nbox 4 4 3 -2 0 1.5\nend\n");
  ED_SCN_New(0);
  ASSERT_TRUE(ED_SCN_Open(YARD));
  Frames(2);
  for (const char* part : {"glass", "bulb"}) {
    ED_selection.DeselectAll();
    ED_selection.Select({Index("lantern"), BES_GetNod(Root("lantern"), part)});
    Frames(1);
    EXPECT_EQ(Rows(1216), t_Names{"S1"}) << part;
  }
}

TEST_F(Properties, SectorsExchangeTheirLightThroughFilesOfTheirOwnKind) {
  InsertHouse();
  SelectParts({"S1"});
  Enter(1143, "51");
  Enter(1160, "7.5");
  Choose(4373, 2);
  // Given without an extension for saving and picked as cave.scs for loading, so the page has to
  // add it.
  desk::PickFile({"cave"});
  Press(1181);
  SelectParts({"S1", "S10"});
  EXPECT_EQ(Text(1160), "");
  desk::PickFile({"cave.scs"});
  Press(1180);
  EXPECT_EQ(Text(1160), "7.50");
  // The settings of S1 were loaded into S10, but the pointer back to its sector must still be
  // S10's own.
  EXPECT_EQ(ED_NOD_GetSector(Part("S10"))->user->sector, ED_NOD_GetSector(Part("S10")));
  // A file of the size ED_SCS_SIZE_2 picked for plain sectors must change nothing; the values read
  // after reopening are still those entered above.
  Write("scene.scs", std::string(ED_SCS_SIZE_2, 0));
  desk::PickFile({"scene.scs"});
  Press(1180);

  SaveAndOpen();
  SelectParts({"S1"});
  EXPECT_EQ((t_Names{Text(1143), Text(1160), Text(4373)}), (t_Names{"51", "7.50", "Legs"}));
  Select({ED_GetWorldSector()->nod->dev_name});
  Enter(1148, "0");
  s_lig_scene_lighting light;
  COM_REN_GetSceneLighting(&light);
  EXPECT_EQ(light.colour2.x, 0);
  Select({"Background"});
  Enter(1174, "300");
  // Only the low eight bits of the number arrive, 300 - 256 = 44, read here from the second byte
  // of the colour.
  EXPECT_EQ(COM_REN_GetBackgroudFogColor() >> 8 & 0xFF, 44u);
}

TEST_F(Properties, PortalsKeepTheirDistancesInOrderAndFindTheirDoublers) {
  InsertHouse();
  SelectParts({"east"});
  // The portals east and west lie at the same place in neighbouring sectors, so each is the
  // other's doubler.
  EXPECT_EQ(Text(1225), "Portal - west");
  Enter(1208, "5");
  Press(1043);  // the camera is farther away
  Enter(7747, "20");
  // Neither the camera's distance nor the 20 moves this value past the 5 entered in 1208.
  EXPECT_EQ(Text(1209), "5.00");
  Press(1227);
  Frames(1);
  EXPECT_EQ(Text(1203), "Portal - multiselection");
  SelectParts({"east"});
  Press(1226);
  Frames(1);
  Press(1237);
  // The page has moved on to the doubler, which now holds the 5 that was typed for east.
  EXPECT_EQ((t_Names{Text(1203), Text(1208)}), (t_Names{"Portal - west", "5.00"}));
}

TEST_F(Properties, EventsTakeEffectsAndSoundsFromTheirChoosers) {
  Make(ENT_SOUND_EVENT, "noise");
  Select({"noise"});
  desk::OnDialog("#220", [](s_WND* dialog) {
    // The first OK comes with a group but no sound chosen. The dialog must say so and stay open,
    // so the rest of the handler can finish the choice.
    desk::Choose(dialog, 1244, 1);
    desk::Click(dialog, IDOK);
    EXPECT_TRUE(WasTold("no sound of group selected"));
    desk::Choose(dialog, 1245, 0);
    EXPECT_EQ(desk::Text(dialog, 1434), "ID: 8001");
    desk::Click(dialog, IDOK);
  });
  Press(1257);
  // The chosen sound also renames the event to river, the name by which it is found below.
  EXPECT_EQ((t_Names{Text(1088), Text(1097), Text(1103), Text(1106)}), (t_Names{"river", "8001", "0.01", "0.00"}));
  Enter(1097, "8002");
  EXPECT_EQ(Text(1106), "10.00");
  // The distance follows a new sound until it is set by hand: 8002 brought 10, but after this 3
  // the sound 8003 leaves it alone.
  Enter(1106, "3");
  Enter(1097, "8003");
  EXPECT_EQ(Text(1106), "3.00");
  desk::PickFile({"levels\\test\\data\\yard\\flight"});
  Press(4522);
  // The folder is dropped and the extension added to what was picked.
  EXPECT_EQ(Data<s_BES_Event>("river").path, "flight.anm");

  Make(ENT_SOUND_EVENT, "bird");
  Select({"bird"});
  Enter(1097, "8002");
  EXPECT_EQ((t_Names{Text(1103), Text(1106)}), (t_Names{"5.00", "10.00"})) << "it is no loop";

  Make(ENT_EVENT, "smoke");
  Select({"smoke"});
  desk::OnDialog("IDD_CHOOSETEFF", [](s_WND* dialog) {
    desk::Choose(dialog, 1014, 1);
    desk::Click(dialog, IDOK);
  });
  Press(1253);
  EXPECT_GT(Data<s_BES_Event>("smoke").teff, 0);
  EXPECT_EQ(State(1067), 1) << "it still plays by itself";
}

TEST_F(Properties, FaunaOffersTheValuesThatItsCommonTypesUse) {
  for (const char* name : {"a", "b"}) Make(ENT_FAUNA, name);
  Data<s_GAM_FaunaNod>("a").types = FAUNA_FROG;
  Data<s_GAM_FaunaNod>("b").types = FAUNA_DRAGONFLY | FAUNA_FLY;
  Select({"a", "b"});
  EXPECT_FALSE(IsEnabled(1196));
  desk::OnDialog("#172", [](s_WND* dialog) {
    // Adds the dove to both nodes, so it is listed without stars. The other types belong to one
    // node each and keep theirs.
    desk::Choose(dialog, 1201, 6);
    desk::Click(dialog, IDOK);
  });
  Press(1040);
  EXPECT_EQ(Rows(1195), (t_Names{"Dove", "*Dragonfly*", "*Fly*", "*Frog*"}));
  EXPECT_FALSE(IsEnabled(1232));
  Enter(1223, "45");
  Choose(1195, 1);
  Press(1041);
  SaveAndOpen();
  // Removing the row of the dragonfly clears just its bit, and b keeps the fly and the added dove.
  EXPECT_EQ(Data<s_GAM_FaunaNod>("b").types, FAUNA_DOVE | FAUNA_FLY);
  EXPECT_EQ(Data<s_GAM_FaunaNod>("a").respawn_time, 45);
}

TEST_F(Properties, ScriptsAreChosenFromTheTreeAndMixedOnesStay) {
  Write("scripts\\current level\\grenade.c", "");
  Write("levels\\test\\data\\yard\\scripts\\ai\\guard.c", "");
  Write("levels\\test\\data\\yard\\scripts\\ai\\sentry.scr", "");  // came without its source
  Select({"bed"});
  // Pairs a path in the tree with the text stored. Both branches are called current level, but
  // scripts from the level's own folder get the prefix CurLev:, which keeps them apart.
  const std::pair<const char*, const char*> cases[] = {{"Progress\\current level\\grenade.c", "current level\\grenade"},
                                                       {"automatic script\\*enable", ""},
                                                       {"automatic script\\*disable", "*disable automatic script"},
                                                       {"current level\\ai\\guard.c", "CurLev:ai\\guard"},
                                                       {"current level\\ai\\sentry.c", "CurLev:ai\\sentry"}};
  for (const auto& [item, script] : cases) {
    desk::OnDialog("#234", [item](s_WND* dialog) { EXPECT_TRUE(desk::Tree(dialog, 1205, item, desk::TREE_DOUBLE)); });
    Press(7277);
    EXPECT_EQ(Root("bed")->text, script);
  }
  Select({"bed", "crate"});
  Enter(8943, "");
  // The two scripts differ, so the field was empty already; entering nothing must not erase them.
  EXPECT_EQ(Root("crate")->text, "CurLev:crate");

  Select({"player"});
  desk::PickFile({"levels\\test\\data\\yard\\scripts\\ai\\guard.c"});
  Press(1038);
  EXPECT_EQ(Text(1038), "Script: ai\\guard.c");
}

TEST_F(Properties, ALevelItemBecomesAnotherOfAnyGroup) {
  Root("crate")->flags |= NF_VARIANT;
  Root("crate")->item_type = 2;
  Select({"crate"});
  EXPECT_EQ(Text(1338), "weapons");
  EXPECT_EQ(State(1340), 1);
  EXPECT_FALSE(IsEnabled(1066));
  Choose(1338, 1);
  // Taken before the exchange, as the item gets another type and model, while its index and the
  // selection have to stay.
  const u32 index = Index("crate");
  Choose(1340, 0);
  EXPECT_EQ(ED_ent_list.GetNod(index)->item_type, 4u);
  EXPECT_EQ(ED_ent_list.Get(index)->bes, "g\\items\\grenades.bes");
  EXPECT_EQ(ED_selection.entries.size(), 1u);
}

TEST_F(Properties, AMadeLevelItemLiesInTheGame) {
  ED_InsertBuiltIn(*ED_FindInsertable("level item"));
  Frames(1);
  const u32 index = ED_selection.entries.at(0).entity;
  // Runs the game for two seconds and looks for an item of this type that belongs to the entity
  // and lies above z = 0, so one that fell through the ground does not count. The second key press
  // leaves the game before the page is used again.
  const auto lies_there = [this, index](u32 type) {
    GAM_Manager_F8pressed();
    Seconds(2);
    bool lies = false;
    for (u32 i = 0; i < GM_items.Count(); i++) {
      const s_GM_item& item = *GM_items.Get(i);
      lies |= item.type == type && item.nod == ED_ent_list.GetNod(index) && GM_PartPos(item.body).z > 0;
    }
    GAM_Manager_F8pressed();
    Frames(1);
    return lies;
  };
  EXPECT_TRUE(lies_there(1)) << "a new one is something at once";
  ED_selection.DeselectAll();
  ED_selection.Select({index, nullptr});
  Frames(1);
  Choose(1338, 1);
  Choose(1340, 2);
  const u32 medkit = 6;
  EXPECT_TRUE(lies_there(medkit));
  I3D_obj* const body = ED_ent_list.GetNod(index)->children.at(0)->obj;
  // Without the flag the body would not take part in the physics; opening the scene has to give it
  // back.
  body->flags &= ~I3D_OBJ_DYNAMIC;  // as in scenes that took it from them
  SaveAndOpen();
  EXPECT_TRUE(lies_there(medkit));
}

TEST_F(Properties, TheRadiusOfAVolumeIsDraggedAndStepped) {
  Select({"watch"});
  EXPECT_FALSE(IsEnabled(1164));
  Enter(1185, "9");
  Choose(1346, 0);
  Enter(1164, "2");
  s_WND* const arrows = GetDlgItem(Page(), 1274);
  SendMessage(arrows, WM_LBUTTONDOWN, 0, 0);
  // Drags upwards by 100 pixels, which takes the typed 2 to 2.101.
  for (int y : {300, 200}) {
    SetCursorPos(50, y);
    SendMessage(arrows, WM_MOUSEMOVE, 0, 0);
  }
  SendMessage(arrows, WM_LBUTTONUP, 0, 0);
  const auto& volume = Data<s_BES_ScrHelper>("watch");
  EXPECT_NEAR(volume.radius, 2.101f, 0.0001f);
  desk::Step(Page(), 1274, 2);
  // Two steps give 4.1 and not 4.101, which the tolerance would reject: the thousandth left by the
  // drag is gone.
  EXPECT_NEAR(volume.radius, 4.1f, 0.0001f);
  desk::Step(Page(), 1274, -5);
  // Five steps down from 4.1 would be negative, so the radius stops at 0.
  EXPECT_EQ(volume.radius, 0);
  // Closes the step, so the undo after the first pull leads back to 0 and not to an earlier
  // radius.
  ED_FocusView();
  Frames(1);

  const auto pull = [&] {
    for (const char* radius : {"3", "4", "5"}) {
      UserEnter(GetDlgItem(Page(), 1164), radius, true);
      Frames(1);
    }
    EXPECT_EQ(volume.radius, 5);
  };
  pull();
  ED_Undo();
  EXPECT_EQ(volume.radius, 0) << "a value that is dragged is one step";
  pull();
  ED_FocusView();
  // Calling off takes back the whole pull as well, although the focus has already left the page.
  EXPECT_TRUE(ED_MOUSE_CallOff());
  EXPECT_EQ(volume.radius, 0);
  // The 9 typed before the volume became a sphere is kept as half of it, 4.5.
  EXPECT_EQ(volume.half[1], 4.5f);
  EXPECT_EQ(volume.flags, SH_SPHERE);
}

TEST_F(Properties, SoundSectorsFollowTheirPresetUntilChangedByHand) {
  Write("ini\\soundsystem\\eax\\0130_cave.eax", "");
  Write("ini\\sndsecpre.ini", "[none]\nID=0\n[cave]\nID=7\neax_id=130\nloop_id=1\n");
  Insert("dev\\editor\\sndsector.bes", "room");
  Select({"room"});
  Choose(1409, 1);
  EXPECT_EQ((t_Names{Text(1410), Text(1411)}), (t_Names{"0130_cave", "river"}));
  EXPECT_EQ(State(3213), 1);  // the preset says nothing of it
  Choose(1411, 1);
  EXPECT_EQ(Text(1409), "cave");
  Choose(1412, 1);
  // A choice that departs from the preset sets it to none, while the one before left cave
  // standing.
  EXPECT_EQ(Text(1409), "none");

  for (const char* name : {"near", "twin"}) Insert("dev\\editor\\sndportal.bes", name);
  Entity("near").Command(EC_SET_PARENT, nullptr, Root("room"));
  Select({"near"});
  // One of the two portals has the room as its parent, so it counts 1 for the sector and 2 in
  // total.
  EXPECT_EQ(Text(1430), "Num. portals (Sector/Total): 1/2");
  Choose(1427, 1);
  Enter(1422, "5.0005");
  EXPECT_EQ((t_Names{Text(1427), Text(1424)}), (t_Names{"door", "60"}));
  Enter(1423, "15");
  Press(4232);
  EXPECT_EQ(Selected(), (t_Names{"near", "twin"}));
  Frames(1);
  Press(4423);
  EXPECT_EQ(Selected(), t_Names{"near"});

  SaveAndOpen();
  // The 130 is kept in a signed byte: 130 - 256 = -126.
  EXPECT_EQ(Special("room").sector.eax_id, -126);
  EXPECT_EQ(Special("near").portal.open_damping, 15);
  EXPECT_EQ(Special("near").portal.preset_id, 0);
}

TEST_F(Properties, ADangerChangesItsShapeWithoutGrowing) {
  Insert("dev\\editor\\expect_danger.bes", "danger");
  Root("danger")->pos->SetScale(3, 3, 3);
  s_NOD* const box = ED_SpecialObj_FindShape(Root("danger"), "Activation_box");
  s_NOD* const sphere = ED_SpecialObj_FindShape(Root("danger"), "Activation_sphere");
  box->pos->SetScale(1, 2, 1);
  Select({"danger"});
  Choose(1342, 1);
  // The sphere takes the box's largest scale, 2, in all directions. The danger's own scale of 3
  // must not be multiplied into it.
  EXPECT_EQ(sphere->pos->transform->scale, c_Vector3(2, 2, 2));
  EXPECT_EQ(Special("danger").shape_flags, 10u);
  // True when the box carries the flag and the sphere does not, so just the chosen shape is
  // active.
  EXPECT_TRUE(box->flags & ~sphere->flags & NF_INACTIVE_SHAPE);
  Select({});
  EXPECT_TRUE(sphere->flags & NF_INACTIVE_SHAPE);

  const struct {
    // The box takes any scale, the sphere a single factor for all axes, and the corner one factor
    // on x alone, here the 3 asked for on y.
    s_NOD* nod;
    c_Vector3 asked, given;
  } cases[] = {{box, {1.5f, 0.5f, 1}, {1.5f, 0.5f, 1}},
               {sphere, {1.5f, 0.5f, 1}, {0.5f, 0.5f, 0.5f}},
               {ED_ent_list.GetNod(Insert("dev\\editor\\corner.bes", "corner")), {1.2f, 3, 1}, {3, 1, 1}}};
  // The case is copied, so the call can rewrite the scale in place and leave the table as it is.
  for (auto [nod, scale, given] : cases) {
    ED_SpecialObj_ConstrainScale(nod, EC_MULT_SCALE, &scale);
    EXPECT_EQ(scale, given) << nod->dev_name;
  }
}

TEST_F(Properties, RainTravelsInFiles) {
  Insert("dev\\editor\\rain.bes", "drizzle");
  Select({"drizzle"});
  Enter(2257, "2.5");
  Enter(2267, "40");
  desk::PickFile({"levels\\thin"});
  Press(2242);
  Select({"shower", "drizzle"});
  // Saving takes one node and is refused for two, whereas the loading below fills both.
  Press(2242);
  EXPECT_TRUE(WasTold("only for single selection"));
  desk::PickFile({"levels\\thin.rin"});
  Press(2227);
  EXPECT_EQ(Text(2257), "2.5000");
  // Too short to hold the settings, so the values loaded before it must stay.
  Write("levels\\short.rin", std::string(6, 0));
  desk::PickFile({"levels\\short.rin"});
  Press(2227);
  SaveAndOpen();
  // Nothing was typed for the shower; its values came through the file saved from the drizzle.
  const s_ED_RainData& rain = Special("shower").rain;
  EXPECT_EQ((std::vector<float>{rain.values[0], rain.values[1], rain.values[2]}), (std::vector<float>{0, 1, 2.5f}));
  EXPECT_EQ(rain.colour[3], 40);
}

TEST_F(Properties, AFullClassTakesNobodyElse) {
  // The last number is the limit of a class. With 1 for vc, helper a takes the place and b must
  // stay without a class; the respawn group west has the same limit.
  Write("dev\\editor\\mp_helpers.ini", "[flags]\nus = null, us, 1\nvc = null, vc, 1\nspot = null, spot, 9\n");
  Write("dev\\editor\\spec_camera.ini", "[free]\nchar = F\ncount = 5\n[top]\nchar = T\ncount = 0\n");
  ED_respawn_groups.Add("west", 0, 1);
  for (const char* name : {"a", "b"}) {
    const bool fits = *name == 'a';
    Make(ENT_MP_HELPER, name);
    Frames(1);
    Choose(1315, 0);
    Choose(1314, 1);
    EXPECT_EQ(Text(1314), fits ? "vc" : "");
    EXPECT_EQ(Text(1322), "MP helper (1 / 1)");
    Make(ENT_RESPAWN_POINT, "point");
    Frames(1);
    Choose(1316, 0);
    EXPECT_EQ(Text(1324), fits ? "1 / 1" : "");
    EXPECT_EQ(State(1316), fits ? 0 : -1);
  }
  // Keys with limits of their own are counted alone.
  Write("dev\\editor\\mp_helpers.ini", "[general]\nflag = null, flag, 1\nspot = null, spot, 9\n");
  const std::pair<int, const char*> keys[] = {{1, "MP helper (2 / 9)"}, {0, "MP helper (1 / 1)"}};
  for (const auto& [key, count] : keys) {
    Make(ENT_MP_HELPER, "c");
    Frames(1);
    Choose(1315, 0);
    Choose(1314, key);
    EXPECT_EQ(Text(1322), count);
  }
  Make(ENT_SPECTATOR_CAMERA, "camera");
  Frames(1);
  // The row top has a count of 0, so the second choice is refused and the camera stays with free.
  for (int row : {0, 1}) Choose(1327, row);
  EXPECT_EQ((t_Names{Text(1327), Text(1328)}), (t_Names{"free", "Spectator camera (1 / 5)"}));
}
