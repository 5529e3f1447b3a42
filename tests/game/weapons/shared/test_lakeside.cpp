// Crews, wrecks and the map's own items as a dedicated server and its clients see them.
#include <array>

#include "engine/physics/bodies.h"
#include "game/core/running_game.h"
#include "game/core/script/globals.h"
#include "game/level/level.h"
#include "game/script/functions/players.h"
#include "game/weapons/weapon.h"
#include "tests/game/net/network_game.h"
#include "tests/game/weapons/lakeside.h"

namespace {

// Runs a server and up to two clients, ann and ben, on the lakeside level and checks that they
// come to see the same crews, wrecks, cargo and items. A lambda given to Do runs on one machine,
// where helpers such as Vehicle and Own mean that machine's own copy. Typically one machine acts
// and AwaitEverywhere waits until the others show the same. In several tests ben joins late, so he
// has to learn the state as a newcomer, without the events that led to it.
class SharedLakeside : public NetworkGame {
 protected:
  void SetUp() override {
    Serve("dm", "srv.respinvulner = 0", "lakeside");
    Join(ann);
    Enter(ann, 0);
  }
  // The machines are asked one after the other, so each has to reach the state at some time, not
  // all at the same moment. One that isn't started is passed over, such as ben before he joins.
  template <class F>
  void AwaitEverywhere(const char* what, F holds) {
    for (s_Player* machine : {&server, &ann, &ben})
      if (machine->started) Await(*machine, what, holds);
  }
  // The server's record of where the player is gets set first, as the vehicle may be far away.
  // Then the client itself asks for the seat, and the wait ends when every started machine shows
  // the player's id in it.
  void Sit(s_Player& player, const char* vehicle, u32 seat) {
    server.Do([=, id = player.id] {  // as if he stood beside it
      GNT_main.server->FindSrvPlayer(id)->witness.Restart(PlaceOf(vehicle));
    });
    player.Do([=] { Own()->character->link.EnterVehicle(&Vehicle(vehicle), seat, 1); });
    AwaitEverywhere("a seat", [=, id = player.id] { return Vehicle(vehicle).seats[seat].GetOccupantId() == id; });
  }
};

TEST_F(SharedLakeside, OthersSeeAndHearWhatACrewDoes) {
  Sit(ann, "carrier", 1);
  ann.Do([] {
    Turret().yaw = -2;
    Turret().ApplyAngles();
  });
  // These frames let the angle reach the server. ben joins after them, so he must get the -2 with
  // the state he is given.
  Play(10);
  Join(ben);
  Enter(ben, 0);
  AwaitEverywhere("her turret", [a = ann.id] { return Turret().user == a && std::fabs(Turret().yaw + 2) < 0.02f; });
  ann.Do([] { Trigger(1); });
  for (const u32 barrel : {0, 1})
    Await(
        ben, "its flashes", [barrel] { return !(Turret().barrels[barrel].flash->flags & NF_NOT_RENDERED); }, 50);
  // The trigger is let go before she changes seats, because in the driver's seat the same trigger
  // sounds the horn.
  ann.Do([] {
    Trigger(0);
    Own()->character->link.SwitchSeat(0, 1);
  });
  AwaitEverywhere("the change", [] { return Vehicle("carrier").HasDriver() && !Turret().user; });
  EXPECT_TRUE(ben.Do([] { return !Vehicle("carrier").flag_nod->children.empty(); }));

  // A seat's gun can't be taken without the seat.
  ben.Do([] { Own()->character->link.LinkMwp(&Turret(), 1); });
  Play(5);
  EXPECT_EQ(server.Do([] { return Turret().user; }), 0u);
  Sit(ben, "boat", 0);
  ann.Do([] {
    Trigger(1);
    Walk(1);
    Hold(CTL_LEFT, 1);
  });
  ben.Do([] { Walk(1); });
  Await(
      ben, "her horn", [] { return Playing(SOUND_HORN) == 1; }, 20);
  Await(
      ben, "her turn", [] { return GM_PartHeading(Vehicle("carrier").root) < -0.5f; }, 100);
  Await(
      ann, "his boat", [] { return PlaceOf("boat").y > 5 && std::fabs(PlaceOf("boat").z + 0.25f) < 0.15f; }, 100);

  for (s_Player* machine : {&server, &ann, &ben})
    EXPECT_LT(machine->Do([a = ann.id] { return Character(a)->GetPos().Dist(PlaceOf("carrier")); }), 2.5f)
        << "unseen, she goes along";

  Sit(ann, "carrier", 1);
  ann.Do([] {
    Turret().yaw = 1.5f;
    Turret().ApplyAngles();
  });
  // The angle gets twelve frames to spread while she still sits at the gun; her leaving must not
  // turn it back.
  Play(12);
  Sit(ann, "jeep", 1);
  AwaitEverywhere("her old seat, empty", [] { return Vehicle("carrier").IsEmpty(); });
  AwaitEverywhere("the turret as she left it", [] { return std::fabs(Turret().yaw - 1.5f) < 0.01f; });
}

TEST_F(SharedLakeside, AJeepThatSinksLetsItsDriverGoAndComesBack) {
  Sit(ann, "jeep", 0);
  const c_Vector3 start = server.Do([] {
    s_Tesmor_obj_state state;
    const c_Vector3 before = PlaceOf("jeep");
    COM_Tesmor_GetState(Vehicle("jeep").root, &state);
    state.pos = {35, 10, -2};
    COM_Tesmor_SetState(Vehicle("jeep").root, &state, 1);
    COM_Tesmor_WakeUp(Vehicle("jeep").root);
    return before;
  });
  // An x above 30 means that she got out by the sunken jeep, which was put at 35, and not at its
  // start.
  AwaitEverywhere("her escape", [a = ann.id] { return Vehicle("jeep").IsEmpty() && Character(a)->pos.x > 30; });
  Put(ann, {-10, 0, 0}, 0);
  Await(server, "the wreck", [] { return Vehicle("jeep").destroyed; });
  Join(ben);
  AwaitEverywhere("the wreck", [] { return Vehicle("jeep").destroyed; });
  ann.Do([] { Own()->character->link.EnterVehicle(&Vehicle("jeep"), 0, 1); });
  Play(5);
  EXPECT_TRUE(server.Do([] { return Vehicle("jeep").IsEmpty(); }));

  // The script is handed 20 ticks of one second each at once, instead of 20 seconds of play for
  // every machine.
  server.Do([] {
    for (int second = 0; second < 20; second++) GM_level.ObjScr_Tick(Vehicle("jeep").script_nod, 1);
  });
  AwaitEverywhere("a new jeep", [start] {
    return !Vehicle("jeep").destroyed && Vehicle("jeep").health == 1 && PlaceOf("jeep").Dist(start) < 0.2f;
  });
  Sit(ann, "jeep", 0);
  ann.Do([] { Walk(1); });
  AwaitEverywhere("her drive", [] { return PlaceOf("jeep").y > 3; });
  server.Do([] { GM_level.ObjScr_Message(Vehicle("jeep").script_nod, 334, 100, 0, nullptr); });
  AwaitEverywhere("her end", [a = ann.id] { return Vehicle("jeep").destroyed && !IsAlive(a); });
  Type(server, "mrot.restartmap");
  AwaitEverywhere("the start", [start] {
    return !Vehicle("jeep").destroyed && Vehicle("jeep").health == 1 && PlaceOf("jeep").Dist(start) < 0.2f;
  });
}

TEST_F(SharedLakeside, WhatLaySunkAsAWreckComesBackForGoodWhereNobodyStands) {
  static constexpr const char* SUNKEN[] = {"boat", "jeep"};
  const std::array<c_Vector3, 2> starts = server.Do([] { return std::array{PlaceOf("boat"), PlaceOf("jeep")}; });
  server.Do([] {
    for (const char* name : SUNKEN) {
      s_Tesmor_obj_state state;
      COM_Tesmor_GetState(Vehicle(name).root, &state);
      state.pos = {name == SUNKEN[0] ? 35.0f : 45.0f, 10, -2};
      state.lin_vel = {0, -6, 0};
      COM_Tesmor_SetState(Vehicle(name).root, &state, 1);
    }
  });
  Play(10);
  server.Do([] {
    for (const char* name : SUNKEN) GM_level.ObjScr_Message(Vehicle(name).script_nod, 334, 100, 0, nullptr);
  });
  // She stands where the jeep would come back, which must hold back the jeep but not the boat.
  Put(ann, {1.8f, 1, 0}, 0);
  Play(22 * RATE);
  const auto expect_back = [&](u32 i) {
    const auto is_back = [=, start = starts[i]] {
      return !Vehicle(SUNKEN[i]).destroyed && PlaceOf(SUNKEN[i]).Dist(start) < 0.3f;
    };
    AwaitEverywhere(SUNKEN[i], is_back);
    // Being back once isn't enough: for another 3 * RATE frames the vehicle must stay whole and
    // within 0.3 of its start on both machines.
    for (u32 frame = 0; frame < 3 * RATE; frame++, Play(1))
      for (s_Player* machine : {&server, &ann}) ASSERT_TRUE(machine->Do(is_back)) << SUNKEN[i];
  };
  expect_back(0);
  EXPECT_TRUE(server.Do([a = ann.id] { return Vehicle("jeep").destroyed && IsAlive(a); }));
  Put(ann, {-10, 0, 0}, 0);
  expect_back(1);
}

TEST_F(SharedLakeside, WhoDiesOnAJeepRidesAndFallsOffItAtTheSamePlaceForEverybody) {
  server.Do([] {
    s_Tesmor_obj_state state;
    COM_Tesmor_GetState(Vehicle("jeep").root, &state);
    state.pos.y += 5;
    COM_Tesmor_SetState(Vehicle("jeep").root, &state, 1);
  });
  AwaitEverywhere("the jeep", [] { return PlaceOf("jeep").y > 4.9f; });
  server.Do([id = ann.id] {
    s_GNT_SrvClient* client = nullptr;
    GNT_main.server->FindSrvPlayer(id, &client)->Respawn({{0, 5.8f, 1.2f}, 0}, client);
  });
  Await(ann, "the roof", [] { return Own()->character->pos.z > 1; });
  server.Do([a = ann.id] { Character(a)->Kill(nullptr, 0, 1000); });
  Play(100);
  // ben joins after her death, so he has to be told where on the jeep the body lies.
  Join(ben);
  Enter(ben, 0);
  Sit(ben, "jeep", 0);
  const auto lies = [a = ann.id] { return Character(a)->pos; };
  const auto expect_same = [&](const char* when, float height) {
    const c_Vector3 place = server.Do(lies);
    EXPECT_NEAR(place.z, height, 0.15f) << when;
    for (s_Player* player : {&ann, &ben}) EXPECT_LT(player->Do(lies).Dist(place), 0.05f) << when;
  };
  ben.Do([] { Walk(1); });
  Play(60);
  ben.Do([] { Walk(0); });
  Play(100);
  EXPECT_GT(server.Do(lies).y, 8);
  expect_same("after the drive", 1.1f);
  // The lift and the spin throw the body off. It kept a height of about 1.1 during the drive and
  // now has to lie at 0, at the same place on each machine.
  server.Do([] {
    s_Tesmor_obj_state state;
    COM_Tesmor_GetState(Vehicle("jeep").root, &state);
    state.pos.z += 1.5f;
    state.ang_vel = {0, 4.5f, 0};
    COM_Tesmor_SetState(Vehicle("jeep").root, &state, 1);
  });
  Play(200);
  expect_same("after its fall", 0);
}

TEST_F(SharedLakeside, WhatLiesOnADrivingBoatIsInItsPlaceForEverybodyAlsoForWhoLoadsTheMapMeanwhile) {
  // The numbers go on from 7, so IN_COMA is 8, CRATE 9 and RIFLE 10. The first two also serve as
  // the members of the people, and `what < CRATE` tells people from things.
  enum : u32 { DEAD = 7, IN_COMA, CRATE, RIFLE };
  const auto find = [](u32 member) {
    c_GM_player* found = nullptr;
    GNT_players->ForEachGMPlayer([&](c_GM_player* p) { found = p->GetMember() == member ? p : found; });
    return found;
  };
  // The boat keeps moving and the machines needn't show it at the same point at one moment, so
  // places in the world could differ where places on the boat agree. This is a plain difference,
  // not turned with the boat's heading.
  const auto place_of = [=](u32 what) -> c_Vector3 {  // as seen from the boat
    if (what < CRATE) return find(what)->pos - PlaceOf("boat");
    s_NOD* const crate = BES_GetNod(BES_GetNodEntity(ED_ent_list.root_nod, "crate01"), "crate");
    return GM_PartPos(what == CRATE ? crate : ItemOfType(1)->body) - PlaceOf("boat");
  };
  server.Do([] {
    const auto put = [](s_NOD* nod, const c_Vector3& to) {
      s_Tesmor_obj_state state;
      COM_Tesmor_GetState(nod, &state);
      state.pos = to;
      COM_Tesmor_SetState(nod, &state, 1);
    };
    put(Vehicle("boat").root, {28, -40, -0.2f});
    put(BES_GetNod(BES_GetNodEntity(ED_ent_list.root_nod, "crate01"), "crate"), {28, -39.2f, 0.7f});
    put(ItemOfType(1)->body, {28.5f, -41.2f, 0.5f});
    for (const u32 member : {DEAD, IN_COMA}) {
      s_SC_P_RespawnPos start{};
      s_SC_P_Create who{};
      who.kind = static_cast<u32>(e_GM_pl_control::local_ai);
      if (member == IN_COMA) who.flags = GNT_INFO_NO_BLEEDING;
      who.side = 1;
      who.member = member;
      who.name = "other";
      who.definition = "sol";
      who.start = &start;
      SC_P_Create(&who);
    }
  });
  Play(20);
  server.Do([=] {
    for (const u32 member : {DEAD, IN_COMA}) {
      const c_Vector3 on = PlaceOf("boat") + c_Vector3(0.2f, member == DEAD ? -0.4f : -1, 0.45f);
      find(member)->SetPos_FromScript(&on, nullptr, nullptr, 0);
    }
  });
  Play(20);
  // Both take the same damage, 1.2 times their full health; what sets them apart is the flag
  // against bleeding given at their creation.
  server.Do([=] {
    for (const u32 member : {DEAD, IN_COMA}) find(member)->Kill(nullptr, 0, find(member)->health.Full() * 1.2f);
  });
  Play(100);
  Sit(ann, "boat", 0);
  ann.Do([] { Walk(1); });
  Play(60);
  Connect(ben);
  Await(ben, "the map", [] { return GAM_IsLevelLoading(); });
  ben.started = false;  // he loads it, the others play on
  // The boat goes on for 60 frames while he loads, so he has to end up with its cargo where it is
  // now, not where it was when he connected.
  Play(60);
  ben.started = true;
  AwaitOwnPlayer(ben);
  for (u32 i = 0; i < 10; i++, Play(5)) {
    for (const u32 what : {DEAD, IN_COMA, CRATE, RIFLE}) {
      const c_Vector3 place = server.Do([=] { return place_of(what); });
      EXPECT_GT(place.z, 0.3f) << what << " fell off the boat";
      for (s_Player* player : {&ann, &ben})  // the dead roll a little, everywhere in their own way
        EXPECT_LT(player->Do([=] { return place_of(what); }).Dist(place), what == DEAD ? 0.6f : 0.1f)
            << what << " " << i;
    }
  }

  const auto seen = [=] { return std::array{place_of(CRATE), place_of(RIFLE)}; };
  const auto live = ben.Do(seen);
  Type(ben, "rep.start ride");
  Play(40);
  Type(ben, "rep.end");
  // The second command comes two frames after the first, so the replay has to bear being started
  // again.
  for (int twice = 0; twice < 2; twice++, Play(2)) Type(ben, "rep.play ride");
  Await(ben, "the recording", [] { return GNT_IsReplaying() && !GAM_IsLevelLoading(); });
  Play(20);
  const auto recorded = ben.Do(seen);
  for (const u32 i : {0, 1}) EXPECT_LT(recorded[i].Dist(live[i]), 0.2f) << i;
  // With the 20 frames before, 80 have been played, more than the 40 that were recorded, so the
  // boat must stand still from here on.
  Play(60);
  const auto boat = [] { return PlaceOf("boat"); };
  const c_Vector3 end = ben.Do(boat);
  Play(10);
  EXPECT_EQ(ben.Do(boat), end) << "it has ended";
}

TEST_F(SharedLakeside, TheMapsGunIsTakenSetDownTakenUpAndBackAfterARestart) {
  constexpr u32 gun_item = 3, gun = 37;
  Put(ann, {-14, -6, 0}, 0);
  Play(40);
  ann.Do([] { Own()->character->inventory.RequestItem(ItemOfType(gun_item), PL_ITEM_WEAPON, 0); });
  Await(ann, "the gun",
        [] { return Own()->character->inventory.HasWeapon(gun) && !Own()->character->inventory.change; });
  // The 37 here is a count of rounds that happens to equal the weapon's number. It marks this gun,
  // so that it can be known again after it was set down and taken up.
  ann.Do([] { Own()->character->GetCurWeapon()->rounds[0] = 37; });
  Join(ben);
  AwaitEverywhere("its empty place", [] { return !ItemOfType(gun_item); });
  // The first press sets the gun down: it is gone from his inventory and he is linked to it. The
  // second press reverses both.
  for (const bool carried : {false, true}) {
    Press(ann, CTL_FIRE_MODE);
    AwaitEverywhere("the other use", [=, a = ann.id] {
      return !!Character(a)->inventory.HasWeapon(gun) == carried && !Character(a)->link.gun == carried;
    });
  }
  EXPECT_EQ(ann.Do([] { return Own()->character->inventory.GetWeapon(gun)->rounds[0]; }), 37u);
  Type(server, "mrot.restartmap");
  // data[0] is 100 and not the 37 left in the gun, so the restart brings it back as new, at rest
  // and visible.
  AwaitEverywhere("its return", [] {
    const s_GM_item* const item = ItemOfType(gun_item);
    return GM_items.Count() == 8 && item && item->data[0] == 100 && COM_Tesmor_IsSleeping(item->body) &&
           !(item->nod->flags & NF_HIERARCHY_OFF);
  });
}

TEST_F(SharedLakeside, AnItemsScriptTalksAcrossTheNetwork) {
  constexpr u32 talker = 9;
  // Each machine has its own item types and files, so the talker is set up on both before one is
  // created.
  for (s_Player* machine : {&server, &ann})
    ASSERT_EQ(machine->Do([] {
      GM_items.GetType(talker)->model_file = "g\\items\\rounds.bes";
      GM_items.GetType(talker)->script_file = "talker";
      return Compile("talker", R"(
        int OnEvent(s_GAM_ObjScriptEvent *e) {
          unsigned char data[2], *told = (unsigned char *)e->data;
          if (e->code == 13) {
            data[1] = *told + 1;
            SC_Item_SetData(e->owner, data);
            SC_Item_SynchroData(e->owner, 1, 1);
          }
          if (e->code == 14) SC_sgi(0, *told);
          return 1;
        })");
    }),
              "");
  server.Do([id = ann.id] {
    const c_Vector3 beside = GNT_players->FindGMPlayer(id)->pos + c_Vector3(1, 0, 1);
    GM_items.Create({.type = talker, .pos = beside, .data = {5, 6}}, 1);
  });
  Await(ann, "the item", [] { return ItemOfType(talker) != nullptr; });
  // The byte 0x29 is 41. Event 13 answers with 42 in data[1] and sends one byte from place 1,
  // which ann's script hears as event 14. Her data becomes {5, 42}: the first byte isn't sent, so
  // her 5 stays.
  ann.Do([] { ItemOfType(talker)->SendScriptMsg("\x29", 1); });
  Await(
      ann, "its answer",
      [] {
        return SC_ggi(0) == 42 && ItemOfType(talker)->data == std::vector<u8>{5, 42};
      },
      20);
}

}  // namespace
