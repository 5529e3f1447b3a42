// Items, guns and vehicles as a dedicated server and its clients see them.
#include "game/weapons/items.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/moving_parts.h"
#include "game/weapons/vehicles/vehicle.h"
#include "game/weapons/weapon.h"
#include "tests/game/net/network_game.h"

namespace {

using Shared = NetworkGame;

// Dereferences the answer unchecked, so a condition that may run while the map restarts has to
// test GM_vehicles.Count() first.
c_GM_vehicle& Car() { return *GM_vehicles.Get(0); }
c_Vector3 CarPlace() { return GM_PartPos(Car().root); }
// The first item of the list, or null when there is none. The waits use that null as the sign that
// an item was taken or cleared.
s_GM_item* Loose() { return GM_items.Get(0); }
// Tests Loose() first, so it is false rather than a read through null while the item has not
// arrived yet.
bool Lies(const c_Vector3& at, float within) { return Loose() && GM_PartPos(Loose()->body).Dist(at) < within; }

TEST_F(Shared, AClientDrivesAndALateComerSeesHerInTheSeat) {
  Serve("dm");
  Join(ann);
  Enter(ann, 0);
  Put(ann, {-28, -10, 0}, PI);
  const c_Vector3 start = server.Do([] { return CarPlace(); });
  ann.Do([] { Own()->character->link.EnterVehicle(&Car(), 0, 1); });
  Await(ann, "her seat", [] { return Car().HasDriver(); });
  ann.Do([] { Hold(CTL_FORWARD, 1); });
  Await(ann, "the drive", [start] { return CarPlace().Dist(start) > 4; });
  ann.Do([] {
    Hold(CTL_FORWARD, 0);
    Hold(CTL_BACK, 1);
  });
  // The body must be asleep on the server before its place is read, or a car still rolling would
  // leave both clients compared with an outdated spot.
  Await(server, "the halt", [] { return COM_Tesmor_IsSleeping(Car().root); });
  const c_Vector3 end = server.Do([] {
    Car().SetHealth(0.5f);
    return CarPlace();
  });
  // Ben joins only after the drive and the damage, so driver, place and health have to reach him
  // as a state and not as events that he witnessed.
  Join(ben);
  for (s_Player* player : {&ann, &ben})
    Await(*player, "the jeep as it is", [end, a = ann.id] {
      return CarPlace().Dist(end) < 0.05f && Car().GetDriver() == Character(a) && Car().health < 0.51f;
    });

  Type(server, "mrot.restartmap");
  for (s_Player* machine : {&server, &ann, &ben})
    Await(*machine, "the jeep at its start",
          [start] { return GM_vehicles.Count() == 1 && Car().IsEmpty() && CarPlace().Dist(start) < 0.3f; });
}

TEST_F(Shared, ItemsAreDroppedTakenThrownAndClearedByARestart) {
  Serve("dm");
  Join(ann);
  Enter(ann, 0);
  Put(ann, {-30, 0, 0}, 0);
  Play(40);
  // The id is read right after the drop is asked for, while the falling weapon is still the
  // current one.
  const u32 weapon = ann.Do([] {
    Own()->character->inventory.DropWeapon(0);
    return Own()->character->GetCurWeapon()->type->id;
  });
  Await(server, "its rest", [] { return Loose() && COM_Tesmor_IsSleeping(Loose()->body); });
  const c_Vector3 place = server.Do([] { return GM_PartPos(Loose()->body); });
  Join(ben);
  for (s_Player* player : {&ann, &ben})
    Await(*player, "the dropped weapon", [=, a = ann.id] {
      return Lies(place, 0.01f) && Loose()->data.size() == 6 && !Character(a)->inventory.HasWeapon(weapon);
    });
  ann.Do([] { Own()->character->inventory.RequestItem(Loose(), PL_ITEM_WEAPON, 0); });
  for (s_Player* machine : {&server, &ann, &ben})
    Await(*machine, "its taking", [=, a = ann.id] { return !Loose() && Character(a)->inventory.HasWeapon(weapon); });

  // A client knows the item that it has made ahead of the server.
  ann.Do([] {
    s_GM_itemcreate grenade{.flags = ITEM_C_AT_ONCE, .type = 10, .pos = {-25, 0, 1}, .data = std::vector<u8>(8)};
    // The fuse is the float at byte 4 of the eight; a long one keeps the grenade lying there until
    // the restart.
    const float fuse = 100;
    memcpy(grenade.data.data() + 4, &fuse, sizeof fuse);
    GM_items.ClientCreate(grenade);
  });
  // Her own item must be bound to the server's object. A second entry would mean that the answer
  // was added beside it.
  Await(ann, "the server's answer", [] { return Loose()->net_object && !GM_items.Get(1); });
  // It was made at z 1 and is compared with z 0, so at first the distance is 1 and only a grenade
  // that has fallen passes.
  Await(ben, "the grenade", [] { return Lies({-25, 0, 0}, 0.5f); });

  Type(server, "mrot.restartmap");
  for (s_Player* machine : {&server, &ann, &ben}) Await(*machine, "a map without items", [] { return !Loose(); });
}

TEST_F(Shared, OthersSeeTheArmThatThrows) {
  Serve("dm");
  Join(ann);
  Enter(ann, 0);
  Join(ben);
  Press(ann, CTL_WEAPON_SLOT + 3);
  Play(60);
  const auto moves = [a = ann.id] { return Character(a)->anims.action_count + Character(a)->anims.overlay_count != 0; };
  // Has to be false before the throw, or the wait below could end without one.
  EXPECT_FALSE(ben.Do(moves));
  ann.Do([] { Trigger(1); });
  Await(ben, "her arm", moves, 20);
  Await(
      ben, "the grenade", [] { return Loose() != nullptr; }, 50);
}

TEST_F(Shared, GunsThatNobodyServesGiveWayToTheLimit) {
  Serve("dm", "srv.mwplimit = 1");
  Join(ann);
  Enter(ann, 0);
  Put(ann, {-30, 0, 0}, 0);
  server.Do([a = ann.id] {
    GM_mwps.Create("tripod.bes", {-34, 0, 0}, 0, 1, 0, 0, 0);
    Character(a)->inventory.AddWeapon(37);  // to set down
  });
  ann.Do([] { GM_mwps.Create("tripod.bes", Own()->character->pos + c_Vector3(0, 1, 0.1f), 0, 1, Own()->id, 0, 37); });
  Await(ann, "her gun", [] { return GM_mwps.Count() == 2 && Own()->character->link.gun; });
  Join(ben);
  Await(ben, "both guns", [a = ann.id] { return GM_mwps.Count() == 2 && Character(a) && Character(a)->link.gun; });
  // Two guns stand against a limit of 1. The tripod at x -34 was made with user 0, so it has to
  // go, and the one left must have ann as its user.
  server.Do([] { GM_mwps.DoTick(16); });
  for (s_Player* machine : {&server, &ann, &ben})
    Await(*machine, "the idle one to go", [a = ann.id] { return GM_mwps.Count() == 1 && GM_mwps.Get(0)->user == a; });
  ann.Do([] { GM_mwps.Remove(GM_mwps.Get(0)->id, 1); });
  for (s_Player* machine : {&server, &ann, &ben})
    Await(*machine, "her gun in her hands",
          [a = ann.id] { return !GM_mwps.Count() && Character(a)->inventory.HasWeapon(37); });
}

}  // namespace
