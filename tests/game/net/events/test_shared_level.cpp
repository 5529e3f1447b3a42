// What moves in a level is the same on all machines, also for who comes late or watches a recording.
#include <sys/resource.h>

#include <csignal>

#include "engine/console/console.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "engine/physics/bodies.h"
#include "engine/physics/doors.h"
#include "engine/scene/node.h"
#include "engine/sound/heard.h"
#include "engine/sound/sounds.h"
#include "game/characters/damage/hit.h"
#include "game/characters/hud/hud.h"
#include "game/core/settings/known_settings.h"
#include "game/level/level.h"
#include "game/level/physics/doors.h"
#include "game/level/physics/tesmor.h"
#include "game/net/events/replay.h"
#include "game/net/rules/rules.h"
#include "game/script/functions/nodes.h"
#include "game/weapons/items.h"
#include "game/weapons/weapon_system.h"
#include "tests/game/net/network_game.h"

namespace {

// Runs a server and up to two clients, Ann and Ben, through one game per test and checks that
// crates, jeeps, doors, weapons, bodies and recordings end up alike on them. Most tests serve a
// mode, join a client, change something on one machine, let frames pass and then ask the other
// machines. The globals named inside a Do or Await lambda are those of the machine that runs it,
// so values travel between machines only as captures and return values. Objects are found by an id
// that holds on all machines; PlaceOf needs an object that exists, as it follows the lookup's
// result unchecked.
c_Vector3 PlaceOf(u32 object) {
  c_Vector3 place;
  c_GNT_Tesmor& list = GNT_tesmor;
  list.FindById(object)->current->pos->GetWorldPos(&place);
  return place;
}

}  // namespace

// The second push starts the numbering of states anew.
TEST_F(NetworkGame, ObjectsComeToRestWhereTheServerHasThem) {
  constexpr u32 crate = 2;  // after the door
  Serve("dm");
  Join(ann);
  for (u32 push = 0; push < 2; push++) {
    const c_Vector3 before = server.Do([] { return PlaceOf(crate); });
    server.Do([before] {
      const c_Vector3 impulse(0, -150, 150);
      COM_Tesmor_ApplyExternalImpulse(GNT_tesmor.FindById(crate)->current, &impulse, &before);
    });
    // These frames must pass before the wait for rest. Otherwise the wait could find the crate
    // still at rest from before the push and end at once, and the place taken next would be the
    // old one.
    Play(10);
    Await(server, "rest", [] { return !(GNT_tesmor.FindById(crate)->flags & TESMOR_ACTIVE); });
    const c_Vector3 after = server.Do([] { return PlaceOf(crate); });
    EXPECT_GT(after.Dist(before), 1);
    // The crate has moved by more than 1 on the server and Ann may be off by less than 0.01, so a
    // place she kept from before the push cannot pass.
    Await(
        ann, "the crate's place", [after] { return PlaceOf(crate).Dist(after) < 0.01f; }, 50);
  }
  // Ben has seen neither push, so he can have the right place only from what reaches him on
  // joining.
  Join(ben);
  const c_Vector3 place = server.Do([] { return PlaceOf(crate); });
  Await(
      ben, "the crate's place", [place] { return PlaceOf(crate).Dist(place) < 0.01f; }, 50);
}

TEST_F(NetworkGame, AClientsShotMovesAThingForEverybody) {
  Serve("dm");
  Join(ann);
  Enter(ann, 0);
  Join(ben);
  const u32 rifle = server.Do([] { return GM_items.Create({.type = 1, .pos = {-25, 3, 0.3f}}, 1)->net_object->id; });
  Play(10);
  Await(server, "rest", [=] { return !(GNT_tesmor.FindById(rifle)->flags & TESMOR_ACTIVE); });
  Play(20);
  const c_Vector3 before = ben.Do([=] { return PlaceOf(rifle); });
  // The direction has length 1, since 0.96² + 0.28² = 0.9216 + 0.0784. Multiplied by 5.8 it is
  // therefore a distance of 5.8: the shot starts 5.568 back along x and 1.624 above the rifle.
  const c_Vector3 way(0.96f, 0, -0.28f);
  Put(ann, {before.x - way.x * 5.8f, before.y, 0}, PI / 2);
  Play(5);
  ann.Do([=] { GM_weapons.SendShot({2, Own()->character, before - way * 5.8f, way}); });  // from her eyes
  // Ann is asked too: she sends the shot, but the rifle must also move on her own machine.
  for (s_Player* machine : {&server, &ann, &ben})
    Await(
        *machine, "the push", [=] { return PlaceOf(rifle).Dist(before) > 0.005f; }, 50);
}

TEST_F(NetworkGame, AJeepDrivesForEverybody) {
  const auto jeep = [] { return PlaceOf(GM_vehicles.Get(0)->net_object); };
  Serve("dm");
  Join(ann);
  Enter(ann, 0);
  Seat(ann);
  Join(ben);
  // Ann sat down before Ben joined, so he never saw her get in and must learn who drives from the
  // state he is given.
  EXPECT_TRUE(ben.Do([a = ann.id] { return GM_vehicles.Get(0)->GetDriver() == Character(a); }));
  const c_Vector3 before = server.Do(jeep);
  ann.Do([] { Walk(1); });
  for (s_Player* player : {&ann, &ben}) Await(*player, "the drive", [=] { return jeep().Dist(before) > 6; });
  ann.Do([] { Walk(0); });
  Press(ann, CTL_USE);
  Await(ben, "Ann getting out", [a = ann.id] { return Character(a)->link.type != PL_LINK_VEHICLE; });
  // The place is taken only once the jeep sleeps on the server. While it still rolled, Ben would
  // be compared with a place that the jeep had already left.
  Await(server, "rest",
        [] { return COM_Tesmor_IsSleeping(GNT_tesmor.FindById(GM_vehicles.Get(0)->net_object)->current); });
  const c_Vector3 after = server.Do(jeep);
  Await(
      ben, "the jeep's place", [=] { return jeep().Dist(after) < 0.1f; }, 50);
}

TEST_F(NetworkGame, AJeepRollsOutWhoseDriversProgramHasDied) {
  const auto accelerates = [] { return GM_vehicles.Get(0)->controls[VC_FORWARD] != 0; };
  Serve("dm");
  Join(ann);
  Enter(ann, 0);
  Seat(ann);
  ann.Do([] { Walk(1); });
  Await(server, "the drive", [] { return GM_vehicles.Get(0)->GetVelocity().Length() > 3; });
  // She never lets go of the key, so the last thing the server has heard from her is a pressed
  // pedal.
  ann.started = false;
  Play(RATE / 2);
  EXPECT_TRUE(server.Do(accelerates)) << "a short gap on her line";
  // The silence now adds up to 1.5 * RATE frames. The server has to keep her input at the first
  // check, after half a RATE, and drop it before this one.
  Play(RATE);
  EXPECT_FALSE(server.Do(accelerates));
  // No key is pressed anew here. The Walk(1) from before the gap still holds and must reach the
  // server again by itself.
  ann.started = true;
  Await(server, "her foot on the pedal again", accelerates, RATE);
}

// The jeep's script plays the blast where the health is gone when the wreck appears.
TEST_F(NetworkGame, AJeepThatWasHitWhileItDroveBlowsUpForEverybody) {
  constexpr u32 DAMAGE = 334;
  // The damage goes through the jeep's script as a message, not straight into its health, so that
  // the script's own handling of a hit is part of the test.
  const auto hit = [](u32 damage) {
    GM_level.ObjScr_Message(GM_vehicles.Get(0)->script_nod, DAMAGE, damage, 0, nullptr);
  };
  Serve("dm");
  Join(ann);
  Enter(ann, 0);
  Seat(ann);
  Join(ben);
  ann.Do([] { Walk(1); });
  Play(2 * RATE);
  // The two hits, 40 and then 80, come three frames apart while Ann still has the pedal down.
  server.Do([=] { hit(40); });
  Play(3);
  server.Do([=] { hit(80); });
  Await(
      ben, "the wreck", [] { return GM_vehicles.Get(0)->destroyed != 0; }, 25);
  EXPECT_EQ(server.Do([a = ann.id] { return SC_MP_RespawnPlayer_Vehicle(a, GM_vehicles.Get(0)->script_nod, 0); }), 0)
      << "no mode brings her into a wreck";
  // Leaving and joining again makes Ann a latecomer, who must be told of a health of 0 without
  // having been there for the end of the jeep.
  ann.Do([] { GAM_LeaveGame(); });
  Join(ann);
  EXPECT_EQ(ann.Do([] { return GM_vehicles.Get(0)->health; }), 0) << "she has come late";
  // Ben is asked in each of RATE frames, because a health that came back for only a frame or two
  // could slip past a single look at the end.
  for (u32 frame = 0; frame < RATE; frame++, Play(1)) ASSERT_EQ(ben.Do([] { return GM_vehicles.Get(0)->health; }), 0);
}

TEST_F(NetworkGame, AVehicleThatTheServerTakesAwayLeavesItsRiderOnHisFeet) {
  Serve("dm");
  Join(ann);
  Enter(ann, 0);
  Seat(ann);
  // Without this check the last expectation would also hold if she had never sat in the jeep at
  // all.
  ASSERT_TRUE(ann.Do([] { return Own()->character->link.GetSeat() != nullptr; }));
  server.Do([] { c_GM_vehicle::Remove(GM_vehicles.Get(0)->script_nod); });
  Play(5);
  EXPECT_FALSE(ann.Do([] { return Own()->character->link.GetSeat() != nullptr; }));
}

TEST_F(NetworkGame, WhoJoinsLateSeesADeadDriverInHisSeat) {
  Serve("dm");
  Join(ann);
  Enter(ann, 0);
  Seat(ann);
  server.Do([a = ann.id] { Character(a)->Kill(nullptr, 0, 1000); });
  Play(RATE);
  Join(ben);
  Play(5);
  for (s_Player* machine : {&server, &ann, &ben})
    EXPECT_TRUE(machine->Do([a = ann.id] {
      // A dead driver stays linked to his seat, but the seat no longer counts him as its occupant.
      // Latecomers must get both halves of this, not just a body in the right place.
      const s_GM_pl_link& link = Character(a)->link;
      return link.GetSeat() && link.state == PL_SEAT_DEAD && !link.GetSeat()->GetOccupant();
    }));
}

TEST_F(NetworkGame, WhoJoinsLateSeesTheDeadWhereABlastHasThrownThem) {
  Serve("dm");
  Join(ann);
  Enter(ann, 0);
  Put(ann, {-34, 4, 0}, 0);
  server.Do([a = ann.id] {
    s_GM_pl_hit hit;
    hit.damage = 300;
    hit.force = 1500;
    hit.dir = {0, 0.8f, 0.4f};
    Character(a)->ApplyDamage(&hit, PL_DAMAGE_FORCED);
  });
  Play(3 * RATE);
  Join(ben);
  Play(5);
  const auto body = [a = ann.id] { return Character(a)->GetPos(); };
  const c_Vector3 own = ann.Do(body);
  // She stood at y = 4, so a body beyond 8 has really been thrown. Without this, bodies that had
  // all stayed where they fell would agree just as well.
  EXPECT_GT(own.y, 8);
  for (s_Player* machine : {&server, &ben}) EXPECT_LT(machine->Do(body).Dist(own), 2);  // each body falls by itself
}

// Ann has let go of the weapon, or the news of that is still on its way, when her next life begins.
TEST_F(NetworkGame, AWeaponDroppedInTheLastLifeStaysInThisOne) {
  constexpr u32 rifle = 22;
  Serve("dm");
  JoinFromAfar(ann, 3);
  Enter(ann, 0);
  // With 0 no frame lies between the drop and the next life; with 5 a few do. The two passes thus
  // try both orders in which the drop and the new life can meet.
  for (const u32 frames : {0, 5}) {
    Put(ann, {-20, 0, 0}, 0);
    Play(2 * RATE);
    ASSERT_TRUE(ann.Do([] { return Own()->character->inventory.DropWeapon(rifle); }));
    Play(frames);
    Put(ann, {-20, 4, 0}, 0);
    Play(3 * RATE);
    // Both halves are needed: a rifle left on the ground would be a second one, and an empty hand
    // would mean that the late drop had taken the new one.
    for (s_Player* machine : {&server, &ann})
      EXPECT_TRUE(machine->Do([a = ann.id] { return !GM_items.Count() && Character(a)->inventory.HasWeapon(rifle); }))
          << frames;
  }
}

// She is struck down in the very frame in which the next round begins.
TEST_F(NetworkGame, AWeaponThatFellAsTheRoundEndedIsBackInTheNext) {
  constexpr u32 rifle = 22;
  Serve("dm");
  Join(ann);
  Enter(ann, 0);
  Play(2 * RATE);
  // No frame is played between this blow and the restart command, which is what brings both into
  // the same frame.
  server.Do([a = ann.id] {
    s_GM_pl_hit hit;
    hit.damage = 300;
    Character(a)->ApplyDamage(&hit, PL_DAMAGE_WEAPON);
  });
  Type(server, "mrot.restartround");
  Play(2);
  Await(server, "her next life", [a = ann.id] { return IsAlive(a); });
  Play(RATE);
  for (s_Player* machine : {&server, &ann})
    EXPECT_TRUE(machine->Do([a = ann.id] { return Character(a)->inventory.HasWeapon(rifle); }));
}

TEST_F(NetworkGame, DoorsAndDroppedWeaponsAreShared) {
  constexpr u32 rifle = 22;
  Serve("dm");
  Join(ann);
  Enter(ann, 0);
  Put(ann, {-34.2f, 14, 0}, PI / 2);
  Play(20);
  Press(ann, CTL_USE);
  Await(ann, "the open door", [] { return GNT_doors.doors.at(0).open > 0.3f; });
  server.Do([] { GNT_doors.doors.at(0).SetState(DOOR_LOCKED); });
  Await(ann, "the locked door", [] { return GNT_doors.doors[0].state == DOOR_LOCKED; });
  Play(20);
  // The opening is read from the door's node and not from the open field, so a door that is shut
  // in the list but still stands open in the scene is noticed. It was open by more than 0.3 when
  // the lock came, so locking has to shut it.
  for (auto* machine : {&server, &ann})
    EXPECT_EQ(machine->Do([] { return COM_Tesmor_GetDoorsOpenState(GNT_doors.doors.at(0).nod); }), 0);

  Put(ann, {-20, 0, 0}, 0);
  // The condition itself drops the weapon. It is tried again until DropWeapon says yes, since it
  // may refuse at first.
  Await(ann, "a free hand", [] { return Own()->character->inventory.DropWeapon(rifle); });
  Await(ann, "the rifle on the ground",
        [] { return GM_items.Count() == 1 && !Own()->character->inventory.HasWeapon(rifle); });
  Join(ben);
  EXPECT_TRUE(ben.Do([a = ann.id] {
    return GM_items.Count() == 1 && !Character(a)->inventory.HasWeapon(rifle) &&
           GNT_doors.doors.at(0).state == DOOR_LOCKED;
  }));
  ann.Do([] {
    // The request is sent as a bare message, so the test depends neither on where Ann stands nor
    // on a key press.
    GNT_main.client->Send(CLN_ITEM_PICKUP_REQUEST,
                          s_MSG_ItemPickup{Own()->id, GM_items.Get(0)->net_object->id, PL_ITEM_WEAPON, 1});
  });
  Await(ben, "the rifle in her hands",
        [a = ann.id] { return !GM_items.Count() && Character(a)->inventory.HasWeapon(rifle); });
}

// Both reach for the same rounds, and find others later.
TEST_F(NetworkGame, WhoLosesARaceForAmmunitionTakesTheNext) {
  constexpr u32 MAGAZINES = 5, ROUNDS = 2, MOST = 80;
  const auto lay = [&](float x, float y) {
    server.Do([=] { GM_items.Create({.type = MAGAZINES, .pos = {x, y, 0.3f}}, true); });
    Play(RATE);
  };
  Serve("dm");
  for (s_Player* player : {&ann, &ben}) {
    Join(*player);
    Enter(*player, 0);
    Put(*player, {player == &ann ? -20.0f : -24.0f, 0, 0}, 0);
    // Both start with 40 of the 80 rounds they can carry, so that each has room for more.
    player->Do([] { Own()->character->inventory.SetAmmo(ROUNDS, MOST / 2, false); });
  }
  // At x = -22 the magazines lie halfway between Ann at -20 and Ben at -24.
  lay(-22, 0);
  // No frame passes between the two requests, so both are made while the magazines still lie there
  // on either machine, and only one can have them.
  for (s_Player* player : {&ann, &ben})
    player->Do([] { Own()->character->inventory.RequestItem(GM_items.Get(0), PL_ITEM_AMMO, true); });
  Play(RATE);
  lay(-20, 1.5f);
  lay(-24, 1.5f);
  // The new magazines lie 1.5 ahead of each player, who now walks over them. It doesn't matter who
  // lost the race: both must end with 80, so a refused request must not keep the loser from taking
  // more.
  for (s_Player* player : {&ann, &ben}) player->Do([] { program.session->AddStep("key W 1"); });
  for (s_Player* player : {&ann, &ben})
    Await(*player, "all that can be carried", [] { return Own()->character->inventory.GetAmmo(ROUNDS) == MOST; });
}

TEST_F(NetworkGame, ADoorThatStoodOpenWhenTheRoundBeganAnewOpensAgain) {
  Serve("dm");
  Join(ann);
  Enter(ann, 0);
  const auto open = [&] {
    Put(ann, {-34.2f, 14, 0}, PI / 2);
    Play(20);
    Press(ann, CTL_USE);
    Play(2 * RATE);
    return server.Do([] { return GNT_doors.doors.at(0).open; });
  };
  const float first = open();
  server.Do([] { GNT_doors.doors.at(0).SetOpenState(0.95f); });
  Play(5);
  Type(server, "mrot.restartround");
  Play(5);
  // The test stops here if the restart has not shut the door, since the next press would then meet
  // an open door and its result would say nothing.
  ASSERT_EQ(server.Do([] { return GNT_doors.doors.at(0).open; }), 0);
  // Half of the first opening is enough; what matters is that the door opens again, not that it
  // swings exactly as far.
  EXPECT_GT(open(), first / 2);
}

// The last change is over before she hears that the door moves.
TEST_F(NetworkGame, WhatAScriptDoesToAStillDoorReachesEverybody) {
  const auto opening = [] { return COM_Tesmor_GetDoorsOpenState(GNT_doors.doors.at(0).nod); };
  Serve("dm");
  Join(ann);
  Enter(ann, 0);
  Put(ann, {-34.2f, 14, 0}, PI / 2);
  for (const auto& [state, open] :
       {std::pair{DOOR_FREE, 0.5f}, {DOOR_FREE, 0.9f}, {DOOR_LOCKED, 0.0f}, {DOOR_FREE, 0.9f}, {DOOR_FREE, 0.0f}}) {
    server.Do([state, open] {
      c_GNT_Door& door = GNT_doors.doors.at(0);
      // The state is set only when it changes, so a step such as 0.5 to 0.9 alters nothing but the
      // opening. For the locked step no opening is set: the lock alone must bring the door from
      // 0.9 to 0.
      if (door.state != state) door.SetState(state);
      if (state == DOOR_FREE) door.SetOpenState(open);
    });
    Play(2 * RATE);
    EXPECT_NEAR(ann.Do(opening), open, 0.01f) << state;
  }
  Press(ann, CTL_USE);
  Play(RATE);
  EXPECT_GT(server.Do(opening), 0.3f) << "she takes it for open and pulls";
}

TEST_F(NetworkGame, ADoorThatIsTakenAwayIsGoneForAllUntilItComesBack) {
  Serve("dm");
  Join(ann);
  // A door that has been taken away reads as open here, even while its state is locked; the waits
  // for the doorway rely on that.
  const auto stands_open = [] { return GNT_doors.doors.at(0).open > 0.3f; };
  // In the first pass a script puts the door back and Ben joins while it is gone. In the second a
  // new round does so, and Ben is there when it vanishes.
  for (const bool by_script : {true, false}) {
    SCOPED_TRACE(by_script);
    server.Do([] {
      c_GNT_Door& door = GNT_doors.doors.at(0);
      SC_NOD_SetDSTR(door.nod->parent, door.nod->dev_name, nullptr);
      door.SetState(DOOR_LOCKED);
    });
    Await(ann, "the doorway", stands_open);
    if (by_script) Join(ben);
    Await(ben, "the doorway", stands_open);
    // The script must restore the node and also free the door, which was locked above. The restart
    // has to undo both by itself.
    if (by_script)
      server.Do([] {
        SC_NOD_Restore(GNT_doors.doors.at(0).nod);
        GNT_doors.doors.at(0).SetState(DOOR_FREE);
      });
    else
      Type(server, "mrot.restartround");
    Play(RATE);
    for (s_Player* machine : {&server, &ann, &ben}) EXPECT_FALSE(machine->Do(stands_open));
    if (by_script) Enter(ben, 0);
    Put(ben, {-34.2f, 14, 0}, PI / 2);
    Play(20);
    Press(ben, CTL_USE);
    for (s_Player* machine : {&server, &ann, &ben}) Await(*machine, "the open door", stands_open);
  }
}

// There are no doors yet when the scripts of the first round begin.
TEST_F(NetworkGame, WhatAScriptBeginsWithLocksADoorInNoRound) {
  // Both programs get the script before the server starts, so that it is in place when the level's
  // objects begin.
  for (s_Player* machine : {&server, &ann})
    machine->Do([] {
      program.Put("g/objects/crate.c", R"(
        #include "events.h"
        int OnEvent(s_GAM_ObjScriptEvent *e) {
          if (e->code == OBJECT_INIT) SC_Door_SetState(SC_NOD_Get(SC_NOD_Get(0, "door01"), "door"), 1);
          return 1;
        })");
    });
  Serve("dm");
  Join(ann);
  // By the second round the doors exist, so the same script call could find one to lock. The state
  // is therefore checked again after a restart.
  for (const char* const restart : {"", "mrot.restartround"}) {
    Type(server, restart);
    Play(5);
    for (s_Player* machine : {&server, &ann})
      EXPECT_EQ(machine->Do([] { return GNT_doors.doors.at(0).state; }), u32{DOOR_FREE}) << restart;
  }
}

TEST_F(NetworkGame, ASpectatorRecordsAndPlaysBack) {
  constexpr u32 rifle = 22;
  static constexpr u32 planes = 8010;
  const auto weapon = [] { return PlaceOf(GM_items.Get(0)->net_object->id); };
  // He is an administrator, but whoever plays his film needn't be.
  const auto password = [] { return std::string(OPT_GetText("srv.adminpassword")); };
  Serve("dm", "srv.adminpassword = hush");
  Join(ann);
  Enter(ann, 0);
  Put(ann, {-30, 0, 0}, PI / 2);
  Join(ben);
  Type(ben, "admin.start hush");
  Await(ben, "his rights", [=] { return password() == "hush"; });
  const u32 a = ann.id;
  Await(ann, "a free hand", [] { return Own()->character->inventory.DropWeapon(rifle); });
  Await(ben, "the rifle on the ground", [] { return GM_items.Count() == 1; });
  Play(3 * RATE);
  const c_Vector3 dropped = ben.Do(weapon);
  // With 8 s left and the sound due 6 s before the bomb, the planes are first heard 2 s from here
  // and not at once.
  server.Do([a] {  // its planes are heard 6 s before the first bomb
    c_GM_MP_Airstrike& strikes = GM_MP_main.airstrike;
    strikes.Start(a, 0, 0, {40, 40, 0}, GNT_main.server->FindClientOfPlayer(a), 0);
    strikes.FindRun(a)->time_left = 8;
  });
  Play(RATE);
  Type(ben, "rep.start walk");
  // Ann stands still for the first 30 frames of the recording, so that the replay can later be
  // caught at its start by her place near x = -30.
  Play(30);
  ann.Do([] { Walk(1); });
  Await(ben, "Ann walking", [a] { return Character(a)->pos.x > -25; });
  Type(ben, "rep.end");
  Type(ben, "rep.start until he leaves");
  Play(1);
  // The first name belongs to no film. The second does, but a recording is still running, so the
  // first request only asks him; the same line typed again below starts the film.
  for (const char* const line : {"rep.play wlak", "rep.play walk"}) {
    Type(ben, line);
    Play(2);
    EXPECT_FALSE(ben.Do([] { return GNT_IsReplaying(); })) << "there is none, or he was not asked";
  }
  Type(ben, "rep.play walk");
  // She was past x = -25 when the recording ended, so a place below -29 shows that the film has
  // gone back to its beginning.
  Await(ben, "the replay's start",
        [a] { return GNT_main.client->replay->IsPlaying() && IsAlive(a) && Character(a)->pos.x < -29; });
  Await(
      ben, "the rifle's old place", [=] { return GM_items.Count() == 1 && weapon().Dist(dropped) < 0.05f; }, 25);
  // Only the first recording was ended by command. The second one was saved because he left the
  // game for the replay.
  EXPECT_EQ(ben.Do([] { return CountPrinted("Replay saved"); }), 2);
  EXPECT_NE(ben.Do(password), "hush");
  EXPECT_TRUE(ben.Do([] { return !GNT_main.client->replay->GetWarning(); })) << "by the same game, in the same level";
  EXPECT_GT(ben.Do([] { return GNT_main.client->replay->GetLength(); }), 1) << "although his camera has never moved";
  // The count must be exactly 1: the film has to play the sound of the planes, but not twice over.
  Await(
      ben, "the planes", [] { return std::ranges::count(PLT_SND_Playing(), planes, &s_PLT_Sound::sound) == 1; },
      2 * RATE);
  Type(ben, "rep.savescreens film 25");
  Await(
      ben, "the pictures", [] { return FS_FileExists("replay\\film\\00003.jpg"); }, 5);
  ben.Do([] { program.session->AddStep("key Enter"); });
  Await(
      ben, "their end", [] { return GNT_main.client->replay->GetScreenshotStep() == 0; }, 5);
  Await(ben, "Ann walking again", [a] { return Character(a)->pos.x > -26; });
  Type(ben, "rep.savescreens rest 15");
  Await(
      ben, "pictures of the rest", [] { return FS_FileExists("replay\\rest\\00002.jpg"); }, 5);
  // An ordinary file takes the name that the folder of pictures would need, so no picture can be
  // created beneath it.
  ben.Do([] { fwriteall_safe("replay\\full", "", 0); });  // where no picture can lie, as on a full disk
  Type(ben, "rep.savescreens full 15");
  Await(
      ben, "word of it", [] { return CNS_IsOpen() && GNT_main.client->replay->GetScreenshotStep() == 0; }, 5);
  ben.Do([] { CNS_Close(false); });
  // This series is not stopped by a key. It is still being taken when the film runs out and has to
  // end with it.
  Type(ben, "rep.savescreens rest 15");
  Await(ben, "the film's end, and theirs", [] { return GNT_main.client->replay->GetScreenshotStep() == 0; });
  ben.Do([] { program.session->AddStep("key Escape"); });
  Await(
      ben, "the main menu", [] { return GM_menus.IsMainOpen() && !GAM_IsGameMode(); }, 5);
}

// A program that dies, a full disk and the next map each leave what was recorded until then.
TEST_F(NetworkGame, ARecordingIsKeptAndPlaysToItsEnd) {
  const auto shows = [](const char16_t* words) {
    return std::ranges::any_of(GM_hud.lists[HUD_LIST_MESSAGES].lines,
                               [=](const auto& line) { return line.text.find(words) != std::u16string::npos; });
  };
  const c_Vector3 grave(-30, 0, 0);
  Serve("dm");
  Join(ann);
  Enter(ann, 0);
  Put(ann, grave, 0);
  // Ann is dead before Ben joins and before he records, so the film must hold her body from its
  // first moment and cannot rely on showing her die.
  server.Do([a = ann.id] { Character(a)->Kill(nullptr, 0, 1000); });
  Play(3 * RATE);
  Join(ben);
  Type(ben, "rep.start film");
  Play(4 * RATE);
  // The two restart messages are handed straight to Ben's client, one frame apart. The server
  // itself begins no new round.
  ben.Do([] {
    GNT_main.client->_ProcessMsg(GNT_Pack(SRV_RESTART_PRE, s_MSG_Empty{}).buffer, 1);
    GNT_main.restart_pending = false;  // what comes during a frame holds up the next one
  });
  Play(1);  // the two come apart where the delay varies
  ben.Do([] { GNT_main.client->_ProcessMsg(GNT_Pack(SRV_RESTART, s_MSG_Byte{0}).buffer, 2); });
  Play(RATE);
  // The recording is still running, so the copy holds only what has reached the disk so far and
  // lacks a proper end.
  ben.Do([] {  // as a program that dies would leave it
    std::vector<u8> bytes;
    FS_ReadAll("replay\\film.jt2r", &bytes);
    fwriteall_safe("replay\\cut off.jt2r", bytes.data(), bytes.size());
  });

  // Starting the same name again ends the running film and leaves its file alone: the new one
  // becomes film-2, and the next film-3.
  Type(ben, "rep.start film");
  Play(2);
  ben.Do([] {
    std::vector<u8> bytes;
    FS_ReadAll("replay\\film-2.jt2r", &bytes);
    // By default this signal ends a process that writes past its file size limit. When it is
    // ignored, the write fails instead, much as on a full disk.
    signal(SIGXFSZ, SIG_IGN);
    // Only 100 more bytes fit into the file. The hard limit stays unlimited so that the soft one
    // can be raised again afterwards.
    const rlimit full = {bytes.size() + 100, RLIM_INFINITY};
    setrlimit(RLIMIT_FSIZE, &full);
  });
  Await(
      ben, "word of the full disk", [=] { return shows(u"film-2 ends since the disk is full"); }, 2 * RATE);
  ben.Do([] {
    const rlimit free = {RLIM_INFINITY, RLIM_INFINITY};
    setrlimit(RLIMIT_FSIZE, &free);
  });

  Type(ben, "rep.start film");
  Play(RATE);
  Type(server, "mrot.next");
  Await(ben, "the next map", [] { return GAM_IsLevelLoading(); });
  AwaitOwnPlayer(ben);
  Await(
      ben, "word of the film's end", [=] { return shows(u"film-3 ends with its map"); }, 2);
  for (const char* const name : {"film", "film-2", "film-3"})
    EXPECT_TRUE(ben.Do([=] {
      s_GNET_Film film;
      return c_GNET_replay::Read(name, &film) && !film.cameras.bytes.empty() && film.origin.scene;
    })) << name;

  // The first request only brings up the question whether to leave the running game; the second
  // one is the answer.
  for (int twice = 0; twice < 2; twice++, Play(2)) Type(ben, "rep.play cut off");
  Await(ben, "the film", [] { return GNT_IsReplaying() && !GAM_IsLevelLoading(); });
  EXPECT_TRUE(ben.Do([=, a = ann.id] {
    const c_GM_player* const fallen = Character(a);
    return fallen->gnt_player->IsInPlay() && fallen->GetPhase() == e_GM_pl_phase::dead &&
           fallen->GetPos().DistXY(grave) < 1;
  })) << "who lies there when it begins";
  EXPECT_GT(ben.Do([] { return GNT_main.client->replay->GetLength(); }), 3);
  ben.Do([] { program.session->AddStep("key Page Down"); });  // at half the speed no frame is as it was
  Await(
      ben, "its end", [] { return GNT_main.client->replay->IsOver(); }, 12 * RATE);
  Play(2);
  EXPECT_FALSE(ben.Do([] {
    std::vector<s_SND_Heard> sounds;
    PLT_SND_Hear(&sounds);
    return std::ranges::any_of(sounds, &s_SND_Heard::is_running);
  })) << "its last picture stands still";
  Type(ben, "rep.play film-3");
  // The film before this one is longer than 3, so a length below 3 shows that film-3 has taken its
  // place.
  Await(ben, "the other film", [] { return !GAM_IsLevelLoading() && GNT_main.client->replay->GetLength() < 3; });
  Await(
      ben, "its end", [] { return GNT_main.client->replay->IsOver(); }, 5 * RATE);
  EXPECT_TRUE(ben.Do([a = ann.id] { return Character(a)->gnt_player->IsInPlay(); })) << "nobody leaves its last picture";
}

TEST_F(NetworkGame, WhoIsWokenInARecordingWalksOn) {
  Serve("flag");
  Join(ann);
  Enter(ann, 0);
  Put(ann, {-30, 0, 0}, 0);
  Join(ben);
  Play(2 * RATE);
  const u32 a = ann.id;
  // The character is checked first, because there may be none while the film is being loaded. She
  // starts at y = 0, so 1 is reached only by walking.
  const auto walks = [a] { return Character(a) && Character(a)->pos.y > 1; };
  server.Do([a] {
    s_GM_pl_hit hit;
    hit.damage = 110;
    Character(a)->ApplyDamage(&hit, PL_DAMAGE_FORCED);
  });
  Await(ben, "her fall", [a] { return Character(a)->GetPhase() == e_GM_pl_phase::coma; });
  // The recording starts while she lies in a coma, so her waking falls inside the film and is not
  // part of its opening state.
  Type(ben, "rep.start film");
  Play(RATE);
  // The help is entered directly on the server, so no second player has to stand beside her.
  server.Do([a] { GNT_main.server->FindSrvPlayer(a)->heal = {0.1f, true}; });
  Await(ann, "help", [a] { return IsAlive(a); });
  ann.Do([] { Walk(1); });
  Await(ben, "her steps", walks);
  Play(RATE);
  Type(ben, "rep.end");
  for (int twice = 0; twice < 2; twice++, Play(2)) Type(ben, "rep.play film");
  // In the running game she is already up, so finding her down again also shows that the film is
  // being seen from its start.
  Await(ben, "the film", [a] { return GNT_IsReplaying() && Character(a) && !IsAlive(a); });
  Await(ben, "her steps in the film", walks);
}
