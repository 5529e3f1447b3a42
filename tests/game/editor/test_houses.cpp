// Sectors and portals under the designer's hands, and long sessions of aimless work.
#include <random>
#include <set>

#include "engine/render/sectors.h"
#include "engine/scene/kind_data.h"
#include "game/characters/camera/camera.h"
#include "game/editor/selection/selection_properties.h"
#include "game/scene/selection_groups.h"
#include "tests/game/editor/designer.h"

// Puts house models with sectors and portals into the editor's scene and checks how they behave
// there: which sector lists an entity's object after a move, undo or redo, where new things come
// to stand, what a click reaches and what a portal refuses. The steps share the editor's one
// selection, so what is selected at a given moment decides what the next call works on. Where the
// view matters, the camera is set first and a frame passes before the step. The last test does
// random work instead, then saves, reopens and compares the entities.
class Houses : public c_Designer {
 protected:
  // The move acts on the selection, so this counts on the insertion leaving the new house
  // selected. The entity's index is returned, which callers pair with a part's node to select that
  // part alone.
  u32 InsertHouse(c_Vector3 at) {
    const u32 index = Insert("house.bes", HOUSE)->entity;
    ED_selection.SelMoveBy(at);
    Frames(1);
    return index;
  }
  // The search starts at the root of the scene, so with two houses the name alone does not tell
  // whose part comes back.
  static s_NOD* Part(const char* name) { return BES_GetNod(ED_ent_list.root_nod, name); }
  // Compares by the render object of the entity's first child, since that is what a sector lists.
  // An entity without children makes at(0) throw.
  static bool Holds(const char* sector, const char* entity) {
    return std::ranges::count(ED_NOD_GetSector(Part(sector))->items, Root(entity)->children.at(0)->obj);
  }
};

TEST_F(Houses, TakeInWhatTheyAreMovedOver) {
  const u32 house = InsertHouse({0, 12, 0});
  EXPECT_FALSE(Holds("east", "crate"));
  // Brings the house from y 12 to y 5, where its east sector takes in the crate.
  ED_selection.SelMoveBy({0, -7, 0});
  EXPECT_TRUE(Holds("east", "crate"));
  ED_Undo();
  EXPECT_FALSE(Holds("east", "crate"));
  // Puts the house back over the crate, which the selection by sector below relies on.
  ED_Redo();

  ED_selection.DeselectAll();
  ED_selection.Select({house, Part("east")});
  GAM_ED_SelectObjectsOfSelectedSector();
  // Exactly one also rules out that the crate is selected twice.
  EXPECT_EQ(std::ranges::count(Selected(), "crate"), 1);
  EXPECT_EQ(std::ranges::count(Selected(), "door"), 0);
  Select({"door"});
  // The door has to be selected before this mode is entered: the click that follows picks the
  // sector, and the selected door is what gets bound to it.
  ED_ChangeMode(MODE_SELECT_SECTOR, 1);
  Click({-3, 3, 2.5f});
  EXPECT_TRUE(Holds("west", "door"));

  // Here x 2 is on the east side of the house, as x -3 was on the west side for the click.
  GAM_free_camera.position = {2, 5, 2};
  Frames(1);
  GAM_ED_SelectCameraSector();
  EXPECT_EQ(Selected(), t_Names{"east"});
}

TEST_F(Houses, WhatIsMadeInsideStandsOnTheirFloor) {
  Insert("shed.bes", "node object floor\nbox 8 8 0.2 0 0 0.1\nend\nnode object roof\nbox 8 8 0.2 0 0 4\nend\n",
         {0, 20, 0});
  // The eye is inside the shed, which spans y 16 to 24, and under its roof at z 4. Looking down by
  // 0.5 from height 2, the view meets the floor's top at z 0.2 after 1.8 / tan 0.5, about 3.3, so
  // near y 19.8.
  GAM_free_camera.position = {0, 16.5f, 2};
  GAM_free_camera.yaw = 0;
  GAM_free_camera.pitch = 0.5f;
  Frames(1);
  const c_Vector3 place = ED_NOD_WorldPos(ED_ent_list.GetNod(ED_OBJ_Insert("g\\objects\\crate.bes", 0, 1)));
  EXPECT_TRUE(std::fabs(place.x) < 4 && std::fabs(place.y - 20) < 4) << place.x << " " << place.y;
  EXPECT_NEAR(place.z, 0.2f, 0.1f);

  // From height 12 with pitch 0.7 the view's centre meets the roof near y 19.4. A player still has
  // to come to z 0, so the first surface hit is not good enough for people.
  GAM_free_camera.position = {0, 10, 12};
  GAM_free_camera.pitch = 0.7f;
  Frames(1);
  ED_ENT_Create(ENT_PLAYER);
  EXPECT_NEAR(ED_NOD_WorldPos(ED_selection.GetFirstNode()).z, 0, 0.2f) << "not on the roof";
}

TEST_F(Houses, TheirPartsWithoutALookAreClickedWhenPartsAreSelected) {
  Insert("hut.bes",
         std::string("node object wall\nbox 0.1 4 3 0 0 1.5\nend\n") + HOUSE +
             "node light bulb at -2 -2 2\nlight 1 1 1 3\nend\nnode occluder hidden\nbox 1 0.1 1 1 -3 1\nend\n",
         {0, 12, 0});
  GAM_free_camera.position = {0, 4, 2};
  GAM_free_camera.yaw = GAM_free_camera.pitch = 0;
  Frames(1);
  // Clicks eight times on one spot, as things may lie behind each other there, and gathers the
  // first selected name after each click. A click may select nothing, and then there is no first
  // name to read.
  const auto clicked = [&](c_Vector3 at) {
    ED_selection.DeselectAll();
    std::set<std::string> names;
    for (int i = 0; i < 8; i++) {
      Click(at);
      if (!ED_selection.entries.empty()) names.insert(Selected()[0]);
    }
    return names;
  };
  // World places: the hut was moved by 12 along y, so the bulb at local y -2 is at 10 and the
  // occluder at local y -3 is at 9.
  const c_Vector3 bulb{-2, 10, 2}, hidden{1, 9, 1};
  EXPECT_FALSE(clicked(bulb).contains("bulb"));
  ED_sub_select = true;
  EXPECT_TRUE(clicked(bulb).contains("bulb"));
  EXPECT_TRUE(clicked(bulb).contains("west"));
  EXPECT_TRUE(clicked(hidden).contains("hidden"));
  // The portal stands at x 0 and would be seen edge-on from the former place, so the camera goes
  // to the west side and looks along x. The thin wall is at x 0 too, which is why one click may
  // not be enough.
  GAM_free_camera.position = {-6, 12, 1};
  GAM_free_camera.yaw = -PI / 2;
  Frames(1);
  EXPECT_TRUE(clicked({0, 12, 1}).contains("to_east"));
}

TEST_F(Houses, PeopleAreMadeOnTheGroundAndSideBySide) {
  GAM_free_camera.position = {0, -12, 4};
  GAM_free_camera.yaw = 0;
  GAM_free_camera.pitch = 0.5f;
  Frames(1);
  // The camera entity is put where the rays of the view begin, so the search for the ground must
  // not take it for something to stand on.
  const u32 view = ED_CreateEntity(ENT_SPECTATOR_CAMERA, 0, 0);
  ED_ent_list.Get(view)->Command(EC_SET_POS, nullptr, GAM_free_camera.position);  // around the eye
  c_Vector3 places[3];
  for (c_Vector3& place : places) {
    ED_ENT_Create(ENT_PLAYER);
    // Read at once, because the next creation changes the selection.
    place = ED_NOD_WorldPos(ED_selection.GetFirstNode());
    EXPECT_NEAR(place.z, 0, 0.2f);
    // From height 4 with pitch 0.5 the view meets the ground 4 / tan 0.5, about 7.3, ahead of y
    // -12, hence near y -5.
    EXPECT_LT(place.DistXY({0, -5, 0}), 4);
  }
  // The remainder closes the ring, so the pairs are 0-1, 1-2 and 2-0.
  for (int i = 0; i < 3; i++) EXPECT_GT(places[i].DistXY(places[(i + 1) % 3]), 1);
}

TEST_F(Houses, PortalsAreSetButNeitherMovedNorDeleted) {
  const u32 house = InsertHouse({0, 12, 0});
  ED_selection.DeselectAll();
  ED_selection.Select({house, Part("to_east")});
  GAM_ED_SelectAllWithSameProps();
  EXPECT_EQ(Selected(), (t_Names{"to_east", "to_west"}));
  ED_selection.ComSel_SetPortal_ClosingDist(30);
  ED_selection.ComSel_SetPortal_ItemsClosingDist(50);
  // 50 was asked for, but the distance for items is held down to the portal's own closing distance
  // of 30.
  EXPECT_FLOAT_EQ(ED_selection.ComSel_GetPortal_ItemsClosingDist(), 30);

  const u32 copy = ED_ent_list.Get(house)->Duplicate(0);
  // The copy's portal is looked up by entity index and node id, as a search by name could return
  // the node of the first house. The two portals selected before stay in the selection, which
  // makes three.
  ED_selection.Select(ED_SEL_Find({copy, Part("to_east")->id}));
  EXPECT_EQ(ED_selection.entries.size(), 3u);
  EXPECT_FLOAT_EQ(ED_selection.ComSel_GetPortal_ClosingDist(), 30);
  // The result counts what could not be deleted: three here, and 0 below for the loose portal that
  // does go.
  EXPECT_EQ(ED_selection.DeleteSelected(), 3u);
  ED_selection.Select({house, Part("to_east")});
  ED_selection.SelMoveBy({1, 0, 0});
  EXPECT_TRUE(IsNear(ED_NOD_WorldPos(Part("to_east")), {0, 12, 0}));

  // Only a portal of the world that leads nowhere can go.
  auto* loose = new s_NOD;
  // A portal hung directly under World, with no sector joined to it. Its kind, id and parent are
  // set before its data is made.
  loose->kind = NK_PORTAL;
  loose->id = 77;
  BES_NOD_SetParent(loose, Root("World"));
  NOD_CreateData(loose, 0);
  BES_NOD_CreateWorldSectorPortalNodData(loose);
  ED_selection.DeselectAll();
  ED_selection.Select(ED_SEL_EntryOf(loose));
  EXPECT_EQ(ED_selection.DeleteSelected(), 0u);
  EXPECT_TRUE(Root("World")->children.empty());
}

// Whatever is kept of a node after it has gone shows here, under the address checks.
TEST_F(Houses, AimlessWorkLeavesASceneThatOpensAgain) {
  // A fixed seed gives the same deeds on each run, so a failure can be repeated.
  std::mt19937 random(1);
  // The limit must not be 0, since it is the divisor.
  const auto below = [&](size_t limit) { return static_cast<u32>(random() % limit); };
  // Reaches from 0 up to and including count, so deeds also meet indices that name no entity.
  const auto any_entity = [&] { return below(ED_ent_list.count + 1); };
  const auto any_pixel = [&] { return POINT{static_cast<i32>(below(800)), static_cast<i32>(below(600))}; };
  // The tree is walked anew for each pick, so no node pointer is kept from one deed to the next.
  const auto select_a_node = [&] {
    std::vector<s_NOD*> all;
    ED_NOD_ForTree(ED_ent_list.root_nod, [&](s_NOD* nod) { all.push_back(nod); });
    ED_selection.Select(ED_SEL_EntryOf(all[below(all.size())]));
  };
  // An entry listed twice comes up twice as often: undo has 2 chances in 18, redo 1.
  const std::function<void()> deeds[] = {
      select_a_node,
      select_a_node,
      [&] {
        ED_selection.Select({any_entity(), nullptr});
      },
      [&] { ED_selection.DeleteSelected(); },
      [&] { ED_selection.SetParentOfSelected(static_cast<i32>(any_entity()) - 1); },
      [&] {
        ED_selection.DuplicateSelected(1, {1, 1, 0});
      },
      [&] {
        ED_ChangeMode(below(MODE_PIPETA), 1);
        Drag(any_pixel(), any_pixel(), below(4));
      },
      [&] { ED_CreateEntity(ENT_DUMMY + below(ENT_FAUNA), 0, 0); },
      [&] {
        InsertHouse({static_cast<float>(below(20)), 5, 0});
      },
      [&] {
        ED_ent_list.ChangeBES_File(any_entity(), below(2) ? "house.bes" : "levels\\camp\\hut_door.bes", false, false);
      },
      [&] { below(2) ? ED_HideSelected() : ED_UnhideSelected(); },
      [&] { below(2) ? void(ED_sel_groups.Add("group", ED_SEL_Names())) : ED_selection.SelectOnly(below(8)); },
      [&] { ED_WIN_ShowPage(below(2) ? TAB_PROPERTIES : 1 + below(TAB_HELP)); },
      [&] { Sel_mode(1); },
      GAM_ED_DoRandomSelection,
      ED_Undo,
      ED_Undo,
      ED_Redo,
  };
  for (int i = 0; i < 600; i++) {
    deeds[below(std::size(deeds))]();
    // Up to three deeds follow each other without a frame between them, so they also meet a scene
    // that has not been updated yet.
    if (i % 3 == 0) Frames(1);
  }
  // Each entity becomes a text of index, name and parent's index, so a lost link shows as well as
  // a lost entity. The set keeps them sorted, as the comparison below requires.
  const auto entities = [] {
    std::set<std::string> all;
    for (u32 i = 1; i < ED_ent_list.count; i++)
      if (const s_NOD* root = ED_ent_list.GetNod(i))
        all.insert(FMT_Text("%d %s below %d", i, root->dev_name, ED_GetEntityIndexOfNod(root->parent)));
    return all;
  };
  const auto before = entities();
  ED_SCN_Save(YARD, 0);
  ASSERT_TRUE(ED_SCN_Open(YARD));
  t_Names differing;
  // Collects what is on one side only, so a failure names the entities that differ.
  std::ranges::set_symmetric_difference(before, entities(), std::back_inserter(differing));
  EXPECT_EQ(differing, t_Names{});
  EXPECT_TRUE(ED_GetWorldSector());
}
