/*
 * Lets a single player take, drop and find items, and checks what GM_items holds afterwards, often
 * across a saved game. After a load the tests look an item up again, by Lying or by its script
 * handle, instead of going on with a pointer from before. Scripts that write their events into
 * global variables show which events an item has told of. The last test leaves the world alone and
 * passes creation records through a bit stream.
 */
#include <cstring>

#include "engine/files/folders.h"
#include "engine/files/safe_file.h"
#include "engine/physics/bodies.h"
#include "engine/script/handles.h"
#include "game/core/bit_stream.h"
#include "game/core/script/globals.h"
#include "game/frame/level_start.h"
#include "game/net/core/network_game.h"
#include "game/weapons/items.h"
#include "tests/game/weapons/range.h"

namespace {

enum : u32 { RIFLE_ITEM = 1, PISTOL_ITEM = 2, MACHINE_GUN_ITEM = 3, ROUNDS_ITEM = 5 };

class Items : public c_Range {
 protected:
  // Looks within 30 of the origin and asks for one item at most, so it cannot tell two of the same
  // type apart. Null means that none lies there.
  static s_GM_item* Lying(u32 type) {
    s_GM_item* found = nullptr;
    GM_items.FindInSphere({{}, 30}, &type, 1, &found, 1);
    return found;
  }
  static s_GM_itemcreate Record(const c_Vector3& at, u32 flags = 0) {
    return {.flags = flags, .type = RIFLE_ITEM, .pos = at};
  }
};

TEST_F(Items, AreTakenByWalkingOverThemOrByHandAndStayTaken) {
  // Starting from 10, the 40 rounds of the item show as exactly 50.
  Me().inventory.SetAmmo(RIFLE_ROUNDS, 10, false);
  StandAt({-2, -6.3f, 0}, {0, 0, 1});
  EXPECT_TRUE(Until([] { return !Lying(ROUNDS_ITEM); }, 2));
  EXPECT_EQ(Me().inventory.GetAmmo(RIFLE_ROUNDS), 50u);

  s_Tesmor_obj_state lies;
  COM_Tesmor_GetState(Lying(MACHINE_GUN_ITEM)->body, &lies);
  const c_Vector3 beside = lies.pos + c_Vector3(0.05f, 0.2f, -0.1f);
  StandAt({2.6f, -6, 0}, beside);
  Hold(CTL_USE);
  Seconds(3);
  ASSERT_TRUE(Me().inventory.HasWeapon(MACHINE_GUN));
  EXPECT_EQ(Me().inventory.GetWeapon(MACHINE_GUN)->rounds[0], 100u);
  SaveAndLoad();
  EXPECT_EQ(Lying(ROUNDS_ITEM), nullptr);
  EXPECT_EQ(Lying(MACHINE_GUN_ITEM), nullptr);

  // The saved game matches the level's items by the names of their nodes. Renamed, the rounds fit
  // no record and appear afresh, while the machine gun, whose name is unchanged, stays taken.
  strcpy(Nod("rounds")->dev_name, "more rounds");
  ASSERT_TRUE(GAM_SAV_Load("range.k3g"));
  EXPECT_NE(Lying(ROUNDS_ITEM), nullptr) << "new in the level since";
  EXPECT_EQ(Lying(MACHINE_GUN_ITEM), nullptr);
  SaveAndLoad();
  EXPECT_NE(Lying(ROUNDS_ITEM), nullptr);
  StandAt({-2, -6.3f, 0}, {0, 0, 1});
  EXPECT_TRUE(Until([] { return !Lying(ROUNDS_ITEM); }, 2));
  SaveAndLoad();
  EXPECT_EQ(Lying(ROUNDS_ITEM), nullptr);
}

TEST_F(Items, KeepTheNumbersThatScriptsKnowThemByWhenTheLevelLosesOne) {
  std::vector<std::pair<u32, u32>> known;
  for (u32 i = 0; const s_GM_item* const item = GM_items.Get(i); i++) known.emplace_back(SCR_H(item), item->type);
  ASSERT_GT(known.size(), 1u);
  ASSERT_TRUE(GAM_SAV_Save("range.k3g", nullptr));
  // The saved game now holds a record whose item the level no longer has. Its handle must lead to
  // null and not to the neighbour that moved up in the list.
  strcpy(GM_items.Get(0)->nod->dev_name, "another");
  // The second load starts from a world that the first has already rebuilt, so numbers that shift
  // with each load would show.
  for (int times = 0; times < 2; times++) ASSERT_TRUE(GAM_SAV_Load("range.k3g"));
  EXPECT_EQ(SCR_P<s_GM_item>(known[0].first), nullptr);
  for (size_t i = 1; i < known.size(); i++) {
    const s_GM_item* const item = SCR_P<s_GM_item>(known[i].first);
    EXPECT_TRUE(item && item->type == known[i].second) << i;
  }
}

// Each event leaves its number as a digit.
TEST_F(Items, KeepTheirScriptsInSavedGames) {
  enum { OF_SCENE = 1, OF_TYPE };
  // Appending a digit keeps the order of events: 1 and then 4 reads as 14. Event 1 asks for a call
  // after half a second and event 4 puts the next one off by 60, so only a single 4 falls into the
  // waits below.
  constexpr std::string_view SCRIPT = R"(int OnEvent(s_GAM_ObjScriptEvent *e) {
      unsigned long of = e->owner ? 2 : 1;
      SC_sgi(of, SC_ggi(of) * 10 + e->code);
      if (e->code == 1) e->interval = 0.5f;
      if (e->code == 4) e->interval = 60;
      return 1;
    })";
  for (const char* const file : {"scripts\\thing.c", "g\\items\\live_grenade.c"}) {
    COM_CreateDirForFile(file);
    ASSERT_TRUE(fwriteall_safe(file, SCRIPT.data(), SCRIPT.size()));
  }
  Nod("rounds")->text = "thing";
  // The script is named by the node's text, so the game is started again for the level to set up
  // its items with it.
  GAM_LeaveGame();
  ASSERT_TRUE(GAM_StartGame(true, true, false));
  ASSERT_NE(GM_items.Create({.type = 10, .pos = {5, 0, 1}}, true), nullptr);
  Seconds(1.5f);
  ASSERT_EQ(SC_ggi(OF_SCENE), 14);
  ASSERT_EQ(SC_ggi(OF_TYPE), 14);
  SaveAndLoad();
  Seconds(1.5f);
  // The load adds a 3 but no further 4 within 1.5 seconds, so the interval of 60 came back with
  // the item.
  EXPECT_EQ(SC_ggi(OF_SCENE), 143);
  // This one gets event 1 a second time, which sets the interval to 0.5 again. As no 4 follows,
  // the saved interval must win over it.
  EXPECT_EQ(SC_ggi(OF_TYPE), 1413) << "it is made again";

  Me().inventory.SetAmmo(RIFLE_ROUNDS, 10, false);
  StandAt({-2, -6.3f, 0}, {0, 0, 1});
  ASSERT_TRUE(Until([] { return !Lying(ROUNDS_ITEM); }, 2));
  EXPECT_EQ(SC_ggi(OF_SCENE), 1432);
  SaveAndLoad();
  Seconds(1.5f);
  EXPECT_EQ(SC_ggi(OF_SCENE), 1432) << "it has ended already";

  ASSERT_EQ(SC_ggi(OF_TYPE), 141313);
  const u32 rifle = SCR_H(GM_items.Create({.type = RIFLE_ITEM, .pos = {4, 0, 1}}, true));
  ASSERT_NE(GM_items.Create({.type = PISTOL_ITEM, .pos = {3, 0, 1}}, true), nullptr);
  // The save happens while the removal is still waiting. The end has to be told once, as a single
  // 2, and the load must not bring the item back.
  GM_items.QueueRemoval(Lying(10));  // by a script, in the frame of the save
  SaveAndLoad();
  EXPECT_EQ(SC_ggi(OF_TYPE), 1413132) << "it has told of its end";
  const s_GM_item* const known = SCR_P<s_GM_item>(rifle);
  EXPECT_TRUE(known && known->type == RIFLE_ITEM);
}

TEST_F(Items, WhoeverFindsDressingsOrSuppliesCanUseThem) {
  constexpr struct { u32 item, weapon; } FOUND[] = {{6, 60}, {7, 61}};
  for (const auto& [item, weapon] : FOUND) {
    ASSERT_NE(GM_items.Create({.flags = ITEM_C_GROUND_TURNED, .type = item, .pos = {5, 0, 1}}, true), nullptr);
    // He first stands two units away and then on the spot itself. No key is pressed, so the item
    // is taken by contact alone.
    StandAt({3, 0, 0}, {5, 0, 0});
    StandAt({5, 0, 0}, {8, 0, 0});
    EXPECT_TRUE(Until([&] { return Me().inventory.HasWeapon(weapon); }, 2)) << item;
  }
}

TEST_F(Items, ADroppedWeaponKeepsItsRoundsItsPlaceAndItsTime) {
  // An unusual count, found again below in the first byte of the item's data.
  Me().GetCurWeapon()->rounds[0] = 7;
  ASSERT_TRUE(Me().inventory.DropWeapon(0));
  ASSERT_TRUE(Until([] { return Lying(RIFLE_ITEM) && COM_Tesmor_IsSleeping(Lying(RIFLE_ITEM)->body); }));
  EXPECT_FALSE(Me().inventory.HasWeapon(RIFLE));
  const c_Vector3 place = GM_PartPos(Lying(RIFLE_ITEM)->body);
  // The remaining life has to go on from 2 after the load. A life that began anew would outlast
  // the 3 seconds allowed below.
  Lying(RIFLE_ITEM)->life = 2;
  SaveAndLoad();
  ASSERT_NE(Lying(RIFLE_ITEM), nullptr);
  EXPECT_NE(Lying(ROUNDS_ITEM), nullptr);
  EXPECT_EQ(Lying(RIFLE_ITEM)->data[0], 7);
  EXPECT_LT(GM_PartPos(Lying(RIFLE_ITEM)->body).Dist(place), 0.01f);
  EXPECT_TRUE(Until([] { return !Lying(RIFLE_ITEM); }, 3));
}

TEST_F(Items, AWeaponFallsAlsoWhenTheGameWasSavedMeanwhile) {
  for (const auto& [weapon, item] : {std::pair<u32, u32>{RIFLE, RIFLE_ITEM}, {PISTOL, PISTOL_ITEM}}) {
    ASSERT_TRUE(Me().inventory.DropWeapon(weapon));
    // Two frames are too few for the weapon to have left his hands, so the save falls between the
    // wish to drop it and the fall. Afterwards the item must appear and the inventory must lose
    // the weapon.
    Frames(2);
    SaveAndLoad();
    EXPECT_TRUE(Until([&] { return Lying(item); }, 2)) << item;
    EXPECT_TRUE(Until([&] { return !Me().inventory.HasWeapon(weapon); }, 2)) << item;
    Seconds(1);
  }
}

TEST_F(Items, AWeaponThatIsNotInHisHandsFallsBesideItsOwner) {
  ASSERT_TRUE(Me().inventory.HasWeapon(PISTOL));
  // He is almost 13 from the origin, so an item left at a place of zeros would miss the limit of 2
  // below.
  StandAt({10, -8, 0}, {});
  ASSERT_TRUE(GNT_main.server->DropIntoWorld({0, PISTOL_ITEM, Me().GetNetID(), {}}, &Me()));
  EXPECT_LT(GM_PartPos(Lying(PISTOL_ITEM)->body).Dist(Me().pos), 2);
}

TEST_F(Items, AreMadeOnlyWhereTheyFitAndEndOnce) {
  const u32 before = GM_items.Count();
  EXPECT_EQ(GM_items.Create(Record({0, 12, 1}, ITEM_C_TEST), 1), nullptr);  // in the wall
  EXPECT_EQ(GM_items.Create({.type = 99}, 1), nullptr);
  EXPECT_EQ(GM_items.Create({.type = RIFLE_ITEM, .data = std::vector<u8>(ITEM_DATA + 1)}, 1), nullptr);
  s_GM_item* const placed = GM_items.Create(Record({5, 0, 1}, ITEM_C_GROUND_TURNED), 1);
  ASSERT_NE(placed, nullptr);
  // No frame has run since the creation at z 1, so the flag itself must have laid the item on the
  // ground, already at rest.
  EXPECT_TRUE(COM_Tesmor_IsSleeping(placed->body));
  EXPECT_LT(GM_PartPos(placed->body).z, 0.2f);

  s_GM_item* const second = GM_items.Create(Record({6, 0, 1}), 1);
  placed->life = 0.001f;
  // One item is queued twice and its life runs out in the same frame; the other is queued and then
  // removed at once. The count shows that each has ended just once.
  for (s_GM_item* const item : {placed, placed, second}) GM_items.QueueRemoval(item);
  GM_items.Remove(second, 0);
  Frames(1);
  EXPECT_EQ(GM_items.Count(), before);
}

TEST_F(Items, RequestsOfClientsAreChecked) {
  // The first record stands on the limits themselves, such as a speed of 200 or a force of -100,
  // and the refused ones lie one beyond, at 201 and -101. The path with ".." leads to the same
  // model as the accepted one, so the text of the path is judged and not only the file.
  const struct {
    const char* what;
    s_GM_itemcreate record;
    int accepted;
  } cases[] = {
      {"plain", {.type = 1, .velocity = {200, 0, 0}, .data = {1, 2}, .net = {7, 3, 1000000, -100}}, 1},
      {"model", {.model = "g\\items\\rifle.bes"}, 1},
      {"no model", {.model = "ini\\items.txt"}, 0},
      {"outside", {.model = "g\\..\\g\\items\\rifle.bes"}, 0},
      {"missing", {.model = "g\\items\\none.bes"}, 0},
      {"deep", {.pos = {0, 0, -400}}, 0},
      {"no place", {.pos = {NAN, 0, 0}}, 0},
      {"fast", {.velocity = {201, 0, 0}}, 0},
      {"spinning", {.spin = {0, 0, 201}}, 0},
      {"heavy", {.net = {ITEM_NET_MASS, 0, 1000001}}, 0},
      {"strong", {.net = {ITEM_NET_FORCE, 0, 0, -101}}, 0},
  };
  for (const auto& c : cases) {
    u8 bytes[256] = {};
    s_GNT_BitStream stream(bytes, sizeof bytes);
    s_GM_item::WriteCreate(&stream, c.record, 9);
    // Reading begins behind the head that WriteCreate puts first, since ReadCreate expects a
    // stream that is already past it.
    stream.position = 32;
    s_GM_itemcreate got;
    EXPECT_EQ(s_GM_item::ReadCreate(&stream, &got), c.accepted) << c.what;
    EXPECT_EQ(got.data, c.record.data) << c.what;
  }
}

}  // namespace
