// Selecting, placing, copying and deleting, and taking it all back.
#include "engine/desktop/menus.h"
#include "engine/scene/waypoints.h"
#include "game/characters/camera/camera.h"
#include "game/core/host_menu.h"
#include "game/editor/dialogs/new_scene_wizard.h"
#include "game/editor/panel/insertable.h"
#include "game/editor/selection/clipboard.h"
#include "game/editor/selection/selection_properties.h"
#include "game/editor/settings.h"
#include "game/exports.h"
#include "game/scene/level_bitmap.h"
#include "game/scene/lighting.h"
#include "game/scene/multiplayer_setup.h"
#include "game/scene/node_kinds.h"
#include "game/scene/scene_queries.h"
#include "game/scene/scenes.h"
#include "game/scene/selection_groups.h"
#include "tests/game/editor/designer.h"

using Editing = c_Designer;

TEST_F(Editing, ClicksAndRectanglesSelect) {
  // Aims a little above the crate's foot, so that the click meets the crate and not the floor it
  // stands on.
  const c_Vector3 crate = CRATE + c_Vector3{0, 0, 0.2f};
  Click(crate);
  EXPECT_EQ(Selected(), t_Names{"crate"});
  EXPECT_EQ(desk::Text(ED_win.panel, 1046).find("Selected : crate ["), 0u);
  EXPECT_FALSE(ED_SCN_ChangedFromSave()) << "a click changes nothing";
  Click(Place("lamp"), CTRL);
  EXPECT_EQ(Selected(), (t_Names{"crate", "lamp"}));
  Click(crate, CTRL);
  EXPECT_EQ(Selected(), t_Names{"lamp"});
  // The corners are points of the world at the crate's depth, x 0.8 to 3.5 and z -1 to 2, so the
  // rectangle encloses the crate. No key is held, so it replaces the lamp instead of adding to it.
  Drag(Pixel({3.5f, 5, -1}), Pixel({0.8f, 5, 2}));
  EXPECT_EQ(Selected(), t_Names{"crate"});

  // Switches from whole entities to their parts; the same call further down switches back.
  // Meanwhile an entry carries the part in nod.
  Sel_mode(1);
  Click(crate);
  EXPECT_EQ(ED_selection.entries.at(0).nod, Root("crate")->children.at(0));
  Sel_mode(1);

  // What is hidden or beyond the designer's rights lets the click through.
  Select({"crate"});
  ED_HideSelected();
  Click(crate);
  EXPECT_EQ(Selected(), t_Names{"floor"});
  ED_UnhideSelected();
  ED_settings.rights[0] = 0;
  Click(crate);
  EXPECT_EQ(std::ranges::count(Selected(), "crate"), 0);
  ED_settings.all_rights = 1;
  Click(crate);
  DragIn(MODE_MOVE, 50, 0);
  EXPECT_EQ(Selected(), t_Names{"crate"});
  EXPECT_TRUE(IsNear(Place("crate"), CRATE));
}

TEST_F(Editing, TheMapIsWorkedOnAsAnyView) {
  const c_Vector3 eye = GAM_free_camera.position;
  // The same call with the same argument brings the map up here and takes it away below. The key
  // pressed in between pans the map and must leave the eye exactly where it was.
  GAM_SwitchToLevelBitmap(false);
  Frames(1);
  Click(CRATE + c_Vector3{0, 0, 0.2f});
  EXPECT_EQ(Selected(), t_Names{"crate"});
  ED_ENT_Create(ENT_DUMMY);
  EXPECT_NEAR(Place("Dummy").z, 0, 2) << "on the ground";
  TST_Press(KEY_UP, 10);
  EXPECT_GT(GAM_level_bitmap.pan.y, 1);
  GAM_SwitchToLevelBitmap(false);
  Frames(1);
  EXPECT_EQ(GAM_free_camera.position, eye);
}

TEST_F(Editing, AClickOnTheSameSpotTakesWhatLiesBehind) {
  const auto click = [&] {
    Click(CRATE + c_Vector3(0, 0, 0.3f));
    return Selected();
  };
  for (const e_ED_Mode mode : {MODE_SELECT, MODE_MOVE}) {
    Select({});
    ED_ChangeMode(mode, 1);
    // The two clicks run in the order they are written, so the second falls on the same spot with
    // the nearest thing already selected.
    const t_Names nearest = click(), behind = click();
    EXPECT_EQ(nearest, t_Names{"crate"});
    EXPECT_TRUE(behind.size() == 1 && behind != nearest);
    t_Names next = click();
    // How many things lie under the cursor is not fixed, so it clicks on until the first one
    // returns, for at most 12 clicks in a row.
    for (int more = 0; more < 9 && next != nearest; more++) next = click();
    EXPECT_EQ(next, nearest) << "it comes round";
    Select({"lamp"});
    EXPECT_EQ(click(), nearest) << "another selection begins anew";
  }
}

TEST_F(Editing, NobodyClicksTheMarkInWhichHeStands) {
  const u32 camera = ED_CreateEntity(ENT_SPECTATOR_CAMERA, 0, 0);
  // Standing exactly at the eye, this mark would be in front of whatever is clicked, unless
  // picking passes over it.
  ED_ent_list.GetNod(camera)->pos->SetPos(GAM_free_camera.position);
  Select({});
  Click(CRATE + c_Vector3(0, 0, 0.3f));
  EXPECT_EQ(Selected(), t_Names{"crate"});
  Drag(Pixel({3.5f, 5, -1}), Pixel({0.8f, 5, 2}));
  EXPECT_EQ(Selected(), t_Names{"crate"});
}

TEST_F(Editing, DeletingAndUndoingLeavesNamesAsTheyWere) {
  // strcpy bypasses the naming that keeps entities apart, so two of them share a name. Undoing the
  // deletion must bring back hut and not hut#1.
  for (int i = 0; i < 2; i++) strcpy(ED_ent_list.GetNod(ED_CreateEntity(ENT_DUMMY, 0, 0))->dev_name, "hut");
  Frames(1);
  const std::string before = SceneBytes();
  ED_selection.DeleteSelected();
  ED_Undo();
  EXPECT_TRUE(SceneIs(before));
}

TEST_F(Editing, EachDragIsOneStepOfUndoAndRedo) {
  const struct {
    e_ED_Mode mode;
    t_Names selection;
    // In these cases axes 0 and 2 stand for a turn about the world's axes, 3 and 4 for one about
    // the entity's own. The caption also depends on whether one thing is turned or two.
    u32 keys, axis;
    const char* caption;
  } cases[] = {{MODE_MOVE, {"crate"}, 0, 2, "Selected change pos"},
               {MODE_MOVE, {"crate"}, SHIFT | CTRL, 2, "Selected change pos"},
               {MODE_ROTATE, {"crate"}, 0, 0, "Change world rot"},
               {MODE_ROTATE, {"crate"}, 0, 4, "Change local rot"},
               {MODE_ROTATE, {"crate", "door"}, 0, 2, "Selected rot around"},
               {MODE_ROTATE, {"crate", "door"}, 0, 3, "Selected loc rot around"},
               {MODE_SCALE, {"crate"}, 0, 2, "Selected mult scale"}};
  // A point away from the origin: a turn or a scaling about the crate's own origin would leave
  // Place unchanged and prove nothing.
  const auto corner = [] {
    c_Vector3 at;
    return *Root("crate")->pos->LocalToWorld(&at, {1, 2, 3});
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.caption);
    Select(c.selection);
    ED_mode.rotate_axis = c.axis;
    const c_Vector3 before = corner();
    DragIn(c.mode, 70, -40, c.keys);
    const c_Vector3 after = corner();
    EXPECT_GT(before.Dist(after), 0.5f);
    std::string caption;
    ED_scene.GetUndoName(&caption);
    EXPECT_EQ(caption, c.caption);
    ED_Undo();
    EXPECT_TRUE(IsNear(corner(), before));
    EXPECT_EQ(Selected(), c.selection);
    // Selecting must neither drop the step to be redone nor redirect it to the window.
    Select({"window"});  // a look at something else in between
    ED_Redo();
    EXPECT_TRUE(IsNear(corner(), after));
    ED_Undo();
  }
}

TEST_F(Editing, WhatIsMovedFollowsTheCursor) {
  Select({"crate"});
  const POINT before = Pixel(CRATE);
  // SHIFT holds the move to x, so the 30 pixels upward have no effect. The check of the place
  // takes x from the result and so tests y and z alone.
  DragIn(MODE_MOVE, 80, -30, SHIFT);
  EXPECT_NEAR(Pixel(Place("crate")).x, before.x + 80, 2);
  EXPECT_TRUE(IsNear(Place("crate"), {Place("crate").x, 5, 0}));
  ED_Undo();
  DragIn(MODE_MOVE, -40, 60);
  EXPECT_NEAR(Pixel(Place("crate")).x, before.x - 40, 2);
  EXPECT_NEAR(Pixel(Place("crate")).y, before.y + 60, 2);
}

TEST_F(Editing, UndoFindsWhatWasChangedWhateverHappenedSince) {
  Select({"crate"});
  DragIn(MODE_MOVE, 100, 0);
  // The offset adds up from copy to copy, 10, 20 and 30, and the last copy is left as the
  // selection.
  ED_selection.DuplicateSelected(3, {10, 0, 0});
  const c_Vector3 moved = Place("crate");
  EXPECT_EQ(Selected(), t_Names{"crate#3"});
  EXPECT_TRUE(IsNear(Place("crate#3"), moved + c_Vector3{30, 0, 0}));
  // The crate is now hidden and no longer selected, and the undo of its move has to reach it all
  // the same.
  ED_NOD_Hide(Root("crate"), 0);
  ED_Undo();  // the copies
  ED_Undo();
  EXPECT_TRUE(IsNear(Place("crate"), CRATE));
  ED_UnhideSelected();

  // A new entity in the slot of a deleted one is not that one.
  Select({"crate"});
  // The group must know the crate by more than its slot: once a copy of the door sits there the
  // group selects nothing, and when undo brings the crate back it selects it again.
  ED_sel_groups.Add("old", ED_SEL_Names());
  DragIn(MODE_MOVE, 100, 0);
  const u32 slot = Index("crate");
  ED_selection.DeleteSelected();
  Frames(1);
  ASSERT_EQ(Entity("door").Duplicate(0), slot);
  ED_selection.SelectOnly(0);
  EXPECT_EQ(Selected(), t_Names{});
  while (!Root("crate")) ED_Undo();
  EXPECT_TRUE(!Root("door#1") && Index("crate") == slot);
  ED_selection.SelectOnly(0);
  EXPECT_EQ(Selected(), t_Names{"crate"});
}

TEST_F(Editing, TurnsGoAboutTheirAxesAlsoBelowATurnedParent) {
  Entity("bed").Command(EC_SET_ROT, nullptr, {0.3f, -0.7f, 2});
  Entity("crate").Command(EC_SET_PARENT, nullptr, Root("bed"));
  EXPECT_TRUE(IsNear(Place("crate"), CRATE));
  Entity("crate").Command(EC_MOVE_BY, nullptr, {1, 0, 0});
  EXPECT_TRUE(IsNear(Place("crate"), {3, 5, 0}));
  // Four quarter turns about x, then y, then z. i is the axis turned about, and j and k follow it
  // in a circle: quarter 5 has i = 1, j = 2, k = 0.
  for (int quarter = 0; quarter < 12; quarter++) {  // through the angles at which a matrix is hard to read
    const int i = quarter / 4, j = (i + 1) % 3, k = (i + 2) % 3;
    const c_Vector3 x = Axis("crate", 0), from = Place("crate") - c_Vector3{1, 1, 1};
    const auto turned = [&](c_Vector3 v) {
      // Takes (j, k) to (-k, j), a positive quarter turn about i. In the first round the crate at
      // (3, 5, 0) is (2, 4, -1) from the pivot, which becomes (2, 1, 4) and so the place (3, 2,
      // 5).
      v[k] = std::exchange(v[j], -v[k]);
      return v;
    };
    s_ED_Turn turn{{1, 1, 1}, {}};
    turn.turn[i] = PI / 2;
    Entity("crate").Command(EC_ROTATE_AROUND, nullptr, &turn);
    EXPECT_TRUE(IsNear(Place("crate"), turned(from) + turn.pivot)) << quarter;
    EXPECT_TRUE(IsNear(Axis("crate", 0), turned(x))) << quarter;

    // A local turn goes about the window's own axes wherever they point by now, so j must arrive
    // where k was, and k at the opposite of the old j.
    const c_Vector3 own = Axis("window", j), next = Axis("window", k);
    Entity("window").Command(EC_LOCAL_ROT, nullptr, turn.turn);
    EXPECT_TRUE(IsNear(Axis("window", j), next) && IsNear(Axis("window", k), -own)) << quarter;
  }

  const s_POS_Transform& door = *Root("door")->pos->transform;
  float right_angle = PI / 2;
  Entity("door").Command(EC_ROTATE_X, nullptr, &right_angle);
  EXPECT_FLOAT_EQ(door.rotation.x, 1.5711454f);
  // A factor of 0 leaves its axis alone, or the door would be flattened: from (1, 1, 1) the result
  // is (2, 1, 3).
  Entity("door").Command(EC_MULT_SCALE, nullptr, {2, 0, 3});
  EXPECT_TRUE(IsNear(door.scale, {2, 1, 3}));
}

TEST_F(Editing, LinkedEntitiesKeepTheirPlacesThroughCopiesNewModelsAndDeletion) {
  const c_Vector3 door = Place("door"), lamp = Place("lamp");
  Select({"door"});
  ED_ChangeMode(MODE_SET_PARENT, 1);
  Click(CRATE + c_Vector3{0, 0, 0.2f});
  ASSERT_EQ(Root("door")->parent, Root("crate"));
  Entity("lamp").Command(EC_SET_PARENT, nullptr, Root("door"));
  Select({"crate"});
  // The lamp hangs on the door and the door on the crate, so hanging the crate on the lamp would
  // close a ring. The crate must stay at the root.
  ED_selection.SetParentOfSelected(static_cast<i32>(Index("lamp")));
  EXPECT_EQ(Root("crate")->parent, ED_ent_list.root_nod);

  Select({"door", "lamp"});
  ED_selection.DuplicateSelected(1, {});
  EXPECT_TRUE(IsNear(Place("door#1"), door));
  EXPECT_TRUE(IsNear(Place("lamp#1"), lamp));

  Select({"door"});
  const s_NOD* before = Root("door");
  // A model that can't be loaded must leave the old node in place, down to the pointer. After a
  // successful change the selection, the parent, the child and the place have to be as before.
  EXPECT_FALSE(ED_ent_list.ChangeBES_File(Index("door"), "missing.bes", false, true));
  EXPECT_EQ(Root("door"), before);
  EXPECT_TRUE(ED_ent_list.ChangeBES_File(Index("door"), "g\\objects\\crate.bes", false, true));
  EXPECT_EQ(Selected(), t_Names{"door"});
  EXPECT_EQ(Root("door")->parent, Root("crate"));
  EXPECT_EQ(Root("lamp")->parent, Root("door"));
  EXPECT_TRUE(IsNear(Place("door"), door));

  // The door is still selected as a whole, so it goes together with one of its own parts and with
  // its parent. The lamp is not selected and must keep its place though what it hung on is gone.
  ED_selection.Select(ED_SEL_EntryOf(Root("door")->children.at(0)));
  ED_selection.Select({Index("crate"), nullptr});
  EXPECT_EQ(ED_selection.DeleteSelected(), 0u);
  EXPECT_FALSE(Root("crate") || Root("door"));
  EXPECT_TRUE(IsNear(Place("lamp"), lamp));
}

TEST_F(Editing, NewEntitiesStandAheadAreSelectedAndHaveNamesOfTheirOwn) {
  desk::OnDialog("IDD_ED_CREATELIGHT", [](s_WND* dlg) {
    desk::Click(dlg, 1054);
    desk::Click(dlg, IDOK);
  });
  for (u32 kind = ENT_DUMMY; kind <= ENT_NORTHSTAR; kind++) {
    if (kind == ENT_WORLD_SECTOR || kind == ENT_HIERARCHY_DUMMY || kind == ENT_VARIANT) continue;
    ED_selection.DeselectAll();
    ED_ENT_Create(kind);
    ASSERT_EQ(ED_selection.entries.size(), 1u) << kind;
    const s_NOD* made = ED_selection.GetFirstNode();
    EXPECT_EQ(Root(made->dev_name), made) << kind;
    const float away = ED_NOD_WorldPos(made).Dist(GAM_free_camera.position);
    EXPECT_LT(away, 15) << kind << " stands on the ground in the view, or hangs above it";
    EXPECT_EQ((ED_SEL_GetKindMask() & KM_SPOT_LIGHT) != 0, kind == ENT_LIGHT);
    Frames(1);
    // The result is 1 for a copy made and 0 for the north star, of which a second can't be created
    // either, as a check below shows.
    EXPECT_EQ(ED_selection.DuplicateSelected(1, {1, 0, 0}), u32{kind != ENT_NORTHSTAR}) << kind;
  }
  const s_NOD* water = ED_ent_list.GetNod(ED_OBJ_Insert("g\\objects\\water.bes", 0, 1));
  EXPECT_NEAR(ED_NOD_WorldPos(water).z, 0.06, 0.02) << "flat things would flicker in the ground, or in the bed on it";
  const auto place_dummy = [] { return ED_NOD_WorldPos(ED_ent_list.GetNod(ED_CreateEntity(ENT_DUMMY, 0, 0))); };
  const c_Vector3 ahead = place_dummy();
  ED_ent_list.Get(ED_OBJ_Insert("dev\\editor\\sndsector.bes", 0, 1))
      ->Command(EC_SET_POS, nullptr, ahead - c_Vector3(0, 0, 0.5f));
  EXPECT_TRUE(IsNear(place_dummy(), ahead)) << "nothing stands on a marker";
  EXPECT_EQ(ED_CreateEntity(ENT_NORTHSTAR, 0, 0), 0u);
  EXPECT_EQ(ED_OBJ_Insert("none.bes", 0, 1), 0u);
  EXPECT_TRUE(WasTold("ED_OBJ_Insert: none.bes not found"));

  Select({"crate", "window"});
  ED_ENT_Create(ENT_HIERARCHY_DUMMY);
  EXPECT_EQ(Root("window")->parent, ED_selection.GetFirstNode());
  EXPECT_TRUE(IsNear(ED_NOD_WorldPos(ED_selection.GetFirstNode()), {0, 5, 0.75f}));
  // Now just the new dummy is selected, and the editor asks for a number. With 7.5 the door comes
  // under the next dummy and the bed stays at the root.
  desk::OnDialog("#228", [](s_WND* dlg) {
    desk::Type(dlg, 1363, "7.5");
    desk::Click(dlg, IDOK);
  });
  ED_ENT_Create(ENT_HIERARCHY_DUMMY);
  EXPECT_EQ(Root("door")->parent, ED_selection.GetFirstNode());
  EXPECT_EQ(Root("bed")->parent, ED_ent_list.root_nod);
}

TEST_F(Editing, WhatHangsOnAnotherSelectedThingMovesOnce) {
  Select({"door"});
  ED_selection.SetParentOfSelected(static_cast<i32>(Index("crate")));
  Select({"crate", "door"});
  const c_Vector3 before = ED_NOD_WorldPos(Root("door"));
  // The crate carries the door along, so moving both entries by themselves would take the door 2
  // along x instead of 1.
  ED_selection.SelMoveBy({1, 0, 0});
  EXPECT_TRUE(IsNear(ED_NOD_WorldPos(Root("door")), before + c_Vector3(1, 0, 0)));
}

TEST_F(Editing, ANewSceneBeginsEmptyAndOneThatIsCalledOffChangesNothing) {
  GAM_SwitchToLevelBitmap(false);
  ED_respawn_groups.Add("west", 0, 9);
  // With 1 the command asks first, and cancelling must leave entities, respawn groups and the
  // shown map alone; with 0 it goes ahead and clears them.
  desk::OnDialog("#215", [](s_WND* dlg) { desk::Click(dlg, IDCANCEL); });
  ED_SCN_New(1);
  EXPECT_TRUE(Root("crate") && !ED_respawn_groups.empty() && GAM_level_bitmap.shown);
  ED_SCN_New(0);
  EXPECT_TRUE(!Root("crate") && ED_respawn_groups.empty() && !GAM_level_bitmap.shown);
}

TEST_F(Editing, NamesTakeTheFirstFreeNumber) {
  // Counting goes on from the name's own number, so the second tree#5 becomes tree#6; trees#6 has
  // another stem and doesn't take that number. A name that is free stays, even beside tree#2. In
  // the last case the digits exceed 32 bits and count as part of the name, so #1 is put after
  // them.
  const struct {
    t_Names names;  // the last one is made unique
    const char* wanted;
  } cases[] = {{{"tree", "tree"}, "tree#1"},
               {{"tree", "tree#1", "tree#3", "tree#1"}, "tree#2"},
               {{"tree#5", "trees#6", "tree#5"}, "tree#6"},
               {{"tree#2", "tree"}, "tree"},
               {{"t#99999999999", "t#99999999999"}, "t#99999999999#1"}};
  const s_ED_Unrecorded unrecorded;
  for (const auto& c : cases) {
    std::vector<u32> made;
    for (const std::string& name : c.names) {
      made.push_back(ED_CreateEntity(ENT_DUMMY, 0, 0));
      strcpy(ED_ent_list.GetNod(made.back())->dev_name, name.c_str());
    }
    ED_ent_list.MakeUniqueName(made.back());
    EXPECT_STREQ(ED_ent_list.GetNod(made.back())->dev_name, c.wanted);
    // Frees the names again, since the cases share one scene.
    for (u32 index : made) ED_ent_list.DeleteEntity(index);
  }
}

TEST_F(Editing, CopiesOfSeveralThingsBelongTogether) {
  for (const char* name : {"guard", "guard way", "guard way#1"})
    strcpy(ED_ent_list.GetNod(ED_CreateEntity(ENT_DUMMY, 0, 0))->dev_name, name);
  // The copy of guard becomes guard#1, and names that begin with guard follow it: guard way#1
  // turns into guard#1 way#1 and not into guard way#2.
  Select({"guard way#1", "guard way", "guard"});
  ED_selection.DuplicateSelected(1, {});
  EXPECT_EQ(Selected(), (t_Names{"guard#1 way#1", "guard#1 way", "guard#1"}));
  ED_ENT_Create(ENT_HIERARCHY_DUMMY);
  strcpy(ED_selection.entries.at(0).Root()->dev_name, "post");
  // What hangs on the post goes along, though the post alone is selected. Its children are the
  // guard#1 copies, so the paste makes guard#2 and the duplicate further down guard#3.
  ED_Copy();
  ED_Paste();
  EXPECT_EQ(Selected(), t_Names{"post#1"});
  Frames(1);
  ED_Undo();
  EXPECT_FALSE(Root("post#1") || Root("guard#2 way#1"));
  ED_Redo();
  EXPECT_EQ(Root("guard#2 way#1")->parent, Root("post#1"));
  Select({"post"});
  ED_selection.DuplicateSelected(1, {});
  EXPECT_EQ(Selected(), t_Names{"post#2"});
  EXPECT_EQ(Root("guard#3 way")->parent, Root("post#2"));

  s_NOD* const part = Root("crate")->children.at(0);
  // The lamp hangs on a part of the crate and not on its root, and comes before the crate in the
  // selection. Its copy must still end up on the same part of the new crate.
  Entity("lamp").Command(EC_SET_PARENT, nullptr, part);
  Select({"lamp", "crate"});
  ED_selection.DuplicateSelected(1, {});
  EXPECT_EQ(Root("lamp#1")->parent, Root("crate#1")->children.at(0));
  EXPECT_TRUE(IsNear(Place("lamp#1"), Place("lamp")));
  EXPECT_EQ(Selected(), (t_Names{"lamp#1", "crate#1"})) << "the next copy is of both, too";
  ED_Copy();
  ED_Paste();
  EXPECT_EQ(Selected(), (t_Names{"lamp#2", "crate#2"}));
}

TEST_F(Editing, PeopleArePastedOntoTheGroundTogetherWithWhatIsHigher) {
  const u32 person = ED_CreateEntity(ENT_PLAYER, 0, 0);
  ED_CreateEntity(ENT_DUMMY, 0, 0);
  ED_selection.Select({person, nullptr});
  ED_Copy();
  POINT cursor = Pixel({-2, -2, 0});
  // The mouse is placed in screen coordinates, while Pixel gives those of the window's client
  // area.
  ClientToScreen(ED_MainWindow(), &cursor);
  desk::Mouse(cursor.x, cursor.y, 0);
  ED_Paste();
  EXPECT_GT(Place("Player#2").Dist(Place("Player#1")), 1);
  // The person stands as high as the original, so the dummy in the selection has not lifted it off
  // the ground.
  EXPECT_NEAR(Place("Player#2").z, Place("Player#1").z, 0.01);
}

TEST_F(Editing, EveryChangeCountsAsUnsavedAndSavingKeepsIt) {
  EXPECT_FALSE(ED_SCN_ChangedFromSave());
  // NaN is unequal even to itself, which makes it a hard value for a comparison. Putting the old
  // value back must count as no change, so a mere mark that something was touched would not do.
  const float fog = std::exchange(ED_scene_light.fog.end, NAN);
  EXPECT_TRUE(ED_SCN_ChangedFromSave());
  ED_scene_light.fog.end = fog;
  EXPECT_FALSE(ED_SCN_ChangedFromSave());

  Select({"crate"});
  // The order matters, for a change works on the selection left by the ones before: crate#2 is
  // what gets the parent, goes into the group and is hidden. Undo and redo come last and cancel
  // out, so the window stays deleted.
  const std::function<void()> changes[] = {[] { ED_selection.ComSel_SetClipDist(30); },
                                           [] {
                                             ED_selection.DuplicateSelected(2, {0, 2, 0});
                                           },
                                           [] { ED_selection.SetParentOfSelected(static_cast<i32>(Index("bed"))); },
                                           [] { ED_sel_groups.Add("copies", ED_SEL_Names()); },
                                           [] { ED_HideSelected(); },
                                           [] { ED_UnhideSelected(); },
                                           [] {
                                             ED_selection.entries = {{Index("window"), nullptr}};
                                             ED_selection.SelectionChanged();
                                             ED_selection.DeleteSelected();
                                           },
                                           ED_Undo,
                                           ED_Redo};
  for (const auto& change : changes) {
    ED_scene.MarkSaved();
    change();
    EXPECT_TRUE(ED_SCN_ChangedFromSave()) << &change - changes;
  }
  ED_SCN_Save(YARD, 0);
  EXPECT_FALSE(ED_SCN_ChangedFromSave());
  Stop();
  Open();
  EXPECT_FALSE(Root("window"));
  EXPECT_EQ(Root("crate#2")->parent, Root("bed"));
  // The second copy is 2 * 2 along y from the crate's 5, and stays there although it now hangs on
  // the bed. Its clip distance of 30 came with the copying.
  EXPECT_TRUE(IsNear(Place("crate#2"), {2, 9, 0}));
  ED_selection.SelectOnly(0);
  EXPECT_EQ(Selected(), t_Names{"crate#2"});
  EXPECT_FLOAT_EQ(ED_selection.ComSel_GetClipDist(), 30);
}

TEST_F(Editing, ATestGameLeavesTheSelectionAndTheJournalUsable) {
  Select({"crate", "window"});
  ED_selection.Select(ED_SEL_EntryOf(Root("window")->children.at(0)));
  DragIn(MODE_MOVE, 60, 0);
  GAM_Manager_F8pressed();
  Frames(80);
  EXPECT_FALSE(GAM_CommandEnabled(HOST_OPEN_SCENE));
  GAM_Manager_F8pressed();
  Frames(2);
  EXPECT_TRUE(GAM_CommandEnabled(HOST_OPEN_SCENE));
  // The drag was recorded before the game; its undo must still reach the crate in the scene that
  // came back.
  ED_Undo();
  EXPECT_TRUE(IsNear(Place("crate"), CRATE));
}

TEST_F(Editing, AccessorsShowWhatAllShareAndWriteToAll) {
  const auto two = [](u32 kind, const std::function<void()>& only_first) {
    const u32 first = ED_CreateEntity(kind, 0, 0);
    // Runs before the second entity is made, so it changes the first alone; with both selected
    // afterwards they differ in what it has set.
    only_first();
    ED_CreateEntity(kind, 0, 0);
    ED_selection.Select({first, nullptr});
  };
  two(ENT_EVENT, [&] {
    ED_selection.ComSel_SetEvent_Value1(0.005f);
    ED_selection.ComSel_SetEvent_Value2(0.02f);
  });
  // Where the two differ, the getter gives a value that stands for mixed: 0 for Value1, -0.1 for
  // Value2, and further down -1 for a colour or a light flag.
  EXPECT_FLOAT_EQ(ED_selection.ComSel_GetEvent_Value1(), 0);
  EXPECT_FLOAT_EQ(ED_selection.ComSel_GetEvent_Value2(), -0.1f);
  EXPECT_EQ(ED_SEL_GetKindMask(), KM_EFFECT_EVENT | KM_COMMON);

  two(ENT_LIGHT, [&] {
    ED_selection.ComSel_SetLight_ColorG(0.5f);
    ED_selection.ComSel_SetLightLM(LLM_SET_10 | LLM_SET_40);
  });
  EXPECT_FLOAT_EQ(ED_selection.ComSel_GetLight_ColorG(), -1);
  // 10 is cleared and 20 set on both lights, so these read 0 and 0x20. 40 was set on the first
  // alone and stays mixed, because a change leaves the flags it doesn't name as they are.
  ED_selection.ComSel_SetLightLM(LLM_CLEAR_10 | LLM_SET_20);
  EXPECT_EQ(std::tuple(ED_selection.ComSel_GetLight_Flag10(), ED_selection.ComSel_GetLight_Flag20(),
                       ED_selection.ComSel_GetLight_Flag40()),
            std::tuple(0, 0x20, -1));

  two(ENT_FAUNA, [&] {
    ED_selection.ComSel_AddFaunaTypes(FAUNA_HEN);
    ED_selection.ComSel_SetFauna_Count(4);
  });
  ED_selection.ComSel_AddFaunaTypes(FAUNA_FLY);
  ED_selection.ComSel_SetFauna_Count(0);
  u32 all = 0, some = 0;
  i32 count = 77;
  // Both have flies and the first alone has hens, so flies come out in all and hens in some; what
  // all share is not repeated in some.
  ED_selection.ComSel_GetFaunaTypes(&all, &some);
  EXPECT_EQ(std::tuple(all, some), std::tuple(FAUNA_FLY, FAUNA_HEN));
  EXPECT_FALSE(ED_selection.ComSel_GetFauna_Count(&count));

  Select({"lamp"});
  for (const char* name : {"crate", "door"}) ED_selection.Select(ED_SEL_EntryOf(Root(name)->children.at(0)));
  ED_selection.ComSel_SetObj_DirMult(0.25f);
  ED_selection.ComSel_SetObj_DBType(3);
  EXPECT_FLOAT_EQ(ED_selection.ComSel_GetObj_DirMult(), 0.25f);
  EXPECT_EQ(ED_selection.ComSel_GetObj_DBType(), 3);
  ED_selection.ComSel_ChangeObjProp(OS_DYNAMIC);
  // Making a part dynamic also takes the lightmap flag off it, so of the two flags in the mask
  // just one may be left.
  EXPECT_EQ(Root("door")->children[0]->obj->flags & (I3D_OBJ_DYNAMIC | I3D_OBJ_LIGHTMAPS), I3D_OBJ_DYNAMIC);
  ED_selection.ComSel_SetClipDist(-5);
  EXPECT_FLOAT_EQ(ED_selection.ComSel_GetClipDist(), 0);
}

TEST_F(Editing, ALightingBoxChangesNothingElse) {
  const auto flags = [](const char* name) -> u32& { return Root(name)->children[0]->obj->flags; };
  // The two parts are made to differ in smoothing, which writing one part's whole flag word to
  // both would level out. The click on the shadow box must turn that one flag.
  flags("crate") |= I3D_OBJ_NO_SMOOTHING;
  flags("door") &= ~I3D_OBJ_NO_SMOOTHING;
  ED_selection.DeselectAll();
  for (const char* name : {"crate", "door"}) ED_selection.Select(ED_SEL_EntryOf(Root(name)->children[0]));
  constexpr int CASTS_SHADOW = 1061;
  const u32 shadow = flags("crate") & I3D_OBJ_SHADOW;
  ASSERT_TRUE(desk::Click(Page(TAB_PROPERTIES), CASTS_SHADOW));
  for (const char* name : {"crate", "door"}) EXPECT_NE(flags(name) & I3D_OBJ_SHADOW, shadow);
  EXPECT_TRUE(flags("crate") & I3D_OBJ_NO_SMOOTHING);
  EXPECT_FALSE(flags("door") & I3D_OBJ_NO_SMOOTHING);
}

TEST_F(Editing, CriteriaSelectAndTheCameraFindsTheResult) {
  ED_SelectObj_BESesMovePhs();
  EXPECT_TRUE(std::ranges::count(Selected(), "crate") && !std::ranges::count(Selected(), "floor"));
  for (const char* kind : {"Sound space", "Sound dummy"}) ED_InsertBuiltIn(*ED_FindInsertable(kind));
  GAM_ED_SelectSndsecEntities();
  EXPECT_EQ(Selected(), t_Names{"snddummy"});
  const auto selects_floor = [](void (*command)()) {
    command();
    return ED_SEL_IsNodeSelected(Root("floor")->children.at(0));
  };
  // The floor lacks a lightmap at first and has one after the click on the lightmap page, so the
  // two commands change roles.
  EXPECT_TRUE(selects_floor(ED_SelectObjForLM) && !selects_floor(ED_SelectObjWithLM));
  desk::Click(Page(TAB_LIGHTMAPS), 1037);
  EXPECT_TRUE(!selects_floor(ED_SelectObjForLM) && selects_floor(ED_SelectObjWithLM));
  Select({"floor"});
  ED_SEL_SelectLightsOfSelection();
  EXPECT_EQ(Selected(), t_Names{"lamp"});

  Entity("bed").Command(EC_SET_ROT, nullptr, {0, 0, PI});
  for (const char* name : {"bed", "player"}) {
    Select({name});
    // The 2 comes twice so that it is also tried from the eye that 3 has left.
    for (u32 how : {1, 2, 3, 2}) {
      ED_LocateSelected(how);
      Frames(2);
      s_ED_SelItem hit;
      ED_selection.PickAtScreen(400, 300, &hit, PICK_SELECTED);
      EXPECT_EQ(hit.Node(), Root(name)) << how;
    }
  }
  GAM_free_camera.position = {0, -30, 0};
  ED_LocateSelected(2);
  EXPECT_GT(GAM_free_camera.position.z, 0.1f) << "not in the ground";

  ED_SCN_New(0);
  s_bound box;
  ED_ENT_GetSceneBBox(&box);
  // An empty scene gives a box turned inside out, min above max, which users of the box must be
  // ready for.
  EXPECT_GT(box.min_x, box.max_x);
  ED_ent_list.Get(ED_OBJ_Insert("levels\\test\\floor.bes", 0, 0))->Command(EC_SET_ROT, nullptr, {0, 0, PI});
  ED_ENT_GetSceneBBox(&box);
  EXPECT_TRUE(box.min_x < -17 && box.max_x > 17 && box.min_y < -17 && box.max_y > 17);

  // An entity without a box must not stretch the map: the scale stays a tenth of the width
  // measured before it came, so a width of 34 gives 3.4.
  const u32 shapeless = ED_OBJ_Insert("levels\\test\\floor.bes", 0, 0);
  *ED_ent_list.Get(shapeless)->bounds = ED_NO_BOX;
  GAM_SCN_PROP_Set_LBM_scale();
  EXPECT_NEAR(ED_scene_state.bitmap_scale, 0.1f * (box.max_x - box.min_x), 0.01f) << "the map fits the level";
}

TEST_F(Editing, WhatWasDeletedOrMadeComesBackAsItWas) {
  const auto point = [](const char* name, c_Vector3 at) {
    const u32 index = ED_CreateEntity(ENT_WAYPOINT, 0, 0);
    strcpy(ED_ent_list.GetNod(index)->dev_name, name);
    ED_ent_list.GetNod(index)->pos->SetPos(at);
    // The node's value is the number of its waypoint, and the links below hold such numbers.
    return COM_WP_Get(static_cast<u32>(ED_ent_list.GetNod(index)->value));
  };
  c_COM_WP *first = point("first", {1, 2, 0}), *second = point("second", {4, 2, 0});
  first->link[first->nlinks++] = second->id;
  second->link[second->nlinks++] = first->id;
  Select({"window"});
  ED_selection.SetParentOfSelected(static_cast<i32>(Index("crate")));
  ED_Undo();
  EXPECT_EQ(Root("window")->parent, ED_ent_list.root_nod);
  ED_Redo();
  EXPECT_EQ(Root("window")->parent, Root("crate"));
  Entity("lamp").Command(EC_SET_PARENT, nullptr, Root("crate")->children.at(0));
  // The lamp's place is captured here, before the deletions, while the nodes are looked up at the
  // time of the call, because undo brings the crate back after a deletion.
  const auto hangs_on_the_part = [lamp = Place("lamp")] {
    return Root("lamp")->parent == Root("crate")->children.at(0) && IsNear(Place("lamp"), lamp);
  };
  const c_Vector3 window = Place("window");
  const u32 index = Index("crate");

  // The window hangs on the crate and the lamp on one of its parts, yet neither is selected: undo
  // must also hang them back on without moving them.
  Select({"crate", "second"});
  ED_selection.DeleteSelected();
  Frames(1);
  EXPECT_TRUE(!Root("crate") && !Root("second") && Selected().empty());
  // The second round works on what the first has brought back, so a step that held on to the old
  // nodes or waypoints would fail there.
  for (int round = 0; round < 2; round++) {
    ED_Undo();
    EXPECT_EQ(Index("crate"), index);
    EXPECT_TRUE(IsNear(Place("crate"), CRATE) && IsNear(Place("window"), window));
    EXPECT_EQ(Root("window")->parent, Root("crate"));
    EXPECT_TRUE(hangs_on_the_part());
    EXPECT_EQ(Selected().size(), 2u);
    // The waypoint may return under another number, so it is read again, and the link of the first
    // one has to lead to that number as well.
    const u32 back = static_cast<u32>(Root("second")->value);
    EXPECT_TRUE(first->nlinks == 1 && first->link[0] == back);
    EXPECT_TRUE(COM_WP_Get(back)->nlinks == 1 && COM_WP_Get(back)->link[0] == first->id);
    ED_Redo();
    EXPECT_TRUE(!Root("crate") && !Root("second"));
  }
  ED_Undo();
  Select({"lamp"});
  ED_selection.DeleteSelected();
  Frames(1);
  ED_Undo();
  EXPECT_TRUE(hangs_on_the_part());

  // A copy that is dragged away is one step.
  Select({"crate"});
  DragIn(MODE_DUPLICATE, 90, 0);
  const c_Vector3 copy = Place("crate#1");
  EXPECT_GT(copy.Dist(CRATE), 0.5f);
  ED_Undo();
  EXPECT_TRUE(!Root("crate#1") && IsNear(Place("crate"), CRATE));
  ED_Redo();
  EXPECT_TRUE(IsNear(Place("crate#1"), copy));

  Select({"crate", "window"});
  ED_Copy();
  ED_Paste();
  EXPECT_EQ(Root("window#1")->parent, Root("crate#2"));

  // A thing without a shape is pasted as near to the cursor as any other.
  const u32 shapeless = ED_CreateEntity(ENT_BES, 0, 0);
  ED_ent_list.GetNod(shapeless)->pos->SetPos(CRATE);
  Select({"crate"});
  ED_selection.Select({shapeless, nullptr});
  ED_Copy();
  POINT cursor = Pixel({-2, -2, 0});
  ClientToScreen(ED_MainWindow(), &cursor);
  desk::Mouse(cursor.x, cursor.y, 0);
  ED_Paste();
  EXPECT_TRUE(IsNear(Place(Selected()[0].c_str()), {-2, -2, 0}, 0.5f));

  // What it hung on is not in the next scene, whatever has its number there.
  const c_Vector3 hung = Place("window");
  Select({"window"});
  ED_Copy();
  ED_Paste();
  EXPECT_EQ(Root("window#2")->parent, Root("crate"));
  ED_SCN_New(0);
  // Fills the slots of the new scene until the crate's old number is taken, so that a paste going
  // by the number alone would hang the window on a dummy.
  while (ED_CreateEntity(ENT_DUMMY, 0, 0) < index) {}
  ED_Paste();
  EXPECT_EQ(Selected(), t_Names{"window"});
  EXPECT_TRUE(Root("window")->parent == ED_ent_list.root_nod && IsNear(Place("window"), hung));
}
