// Two players on a dedicated server.
#include "engine/physics/bodies.h"
#include "engine/scene/node.h"
#include "game/frame/settings/console_commands.h"
#include "game/net/events/replay.h"
#include "game/net/events/tesmor.h"
#include "game/net/rules/maps.h"
#include "game/net/rules/rules.h"
#include "game/net/rules/voting.h"
#include "game/scene/physics/doors.h"
#include "game/weapons/items.h"
#include "tests/game/net/network_game.h"

namespace {

c_Vector3 PlaceOf(u32 object) {
  c_Vector3 place;
  c_GNT_Tesmor& list = GNT_main.server ? *GNT_main.server->tesmor : *GNT_main.client->tesmor;
  list.FindById(object)->current->pos->GetWorldPos(&place);
  return place;
}

}  // namespace

TEST_F(NetworkGame, PlayersSeeEachOtherWalkAndShootEachOther) {
  Serve("dm");
  Join(ann), Enter(ann, 0);
  Join(ben), Enter(ben, 0);
  const u32 a = ann.id, b = ben.id;
  EXPECT_EQ(ben.Do([a] { return std::string(Character(a)->GetName()); }), "*Ann") << "she was there before him";
  Put(ann, {-30, 0, 0}, k_pi / 2), Put(ben, {-18, 0, 0}, -k_pi / 2);
  Play(30);

  ann.Do([] { Walk(1); });
  Await(ben, "Ann coming", [a] { return Character(a)->pos.x > -26; });
  ann.Do([] { Walk(0); });
  Play(30);
  const auto ann_stands = [a] { return Character(a)->pos; };
  EXPECT_LT(ben.Do(ann_stands).Dist(ann.Do(ann_stands)), 0.1f);
  EXPECT_LT(server.Do(ann_stands).Dist(ann.Do(ann_stands)), 0.1f);

  for (u32 shots = 0; shots < 30 && server.Do([b] { return IsAlive(b); }); shots++) {
    ann.Do([] { Trigger(1); }), Play(3);
    ann.Do([] { Trigger(0); }), Play(8);
  }
  for (s_Player* machine : {&server, &ann, &ben})
    Await(*machine, "Ben's death and its score", [a, b] {
      const s_GNT_Score &killer = GNT_main.client->FindPlayer(a)->score,
                        &victim = GNT_main.client->FindPlayer(b)->score;
      return !IsAlive(b) && killer.kills == 1 && killer.score == 1 && victim.deaths == 1;
    });

  Await(ben, "the request to press fire", [] { return GNT_main.client->local.press_fire != 0; });
  ben.Do([] { Trigger(1); }), Play(2), ben.Do([] { Trigger(0); });
  Await(ann, "Ben coming back", [b] { return IsAlive(b); });
  EXPECT_EQ(server.Do([] { return GNT_main.server->dropped_messages; }), 0u);

  ben.Do([] { GAM_LeaveGame(); });
  Await(ann, "Ben leaving", [b] { return !GNT_main.client->FindPlayer(b); });
}

TEST_F(NetworkGame, TheFlagEarnsPointsAndTheNextMapTakesEverybodyAlong) {
  Serve("flag");
  Join(ann), Enter(ann, 1);
  EXPECT_GT(ann.Do([] { return Own()->character->pos.x; }), 30) << "red enters in the east";
  Type(server, "mode.capturetime 1");
  Put(ann, {5, 0, 0}, 0);
  Await(ann, "a point", [] { return GM_MP_classes.GetSidePoints(1) == 1; });
  Join(ben);
  Await(ben, "who holds the flag", [] {
    char16_t text[MP_TEXT_LENGTH];
    GM_MP_main.mode_script._Call_GetSide_Stats(1, text);
    return *text && GM_MP_classes.GetSidePoints(1) > 0;
  });

  Type(server, "mrot.restartmap");
  Await(ben, "the restart",
        [a = ann.id] { return !GM_MP_classes.GetSidePoints(1) && IsAlive(a) && Character(a)->pos.x > 30; });

  Type(server, "mrot.next");
  for (s_Player* player : {&ann, &ben}) {
    Await(*player, "the next map", [] { return GM_manager.GetMode()->name == "dm"; });
    AwaitOwnPlayer(*player), Enter(*player, 0);
  }
  Await(ann, "Ben on the next map", [b = ben.id] { return IsAlive(b); });
}

// The second push starts the numbering of states anew.
TEST_F(NetworkGame, ObjectsComeToRestWhereTheServerHasThem) {
  constexpr u32 crate = 1;
  Serve("dm");
  Join(ann);
  for (u32 push = 0; push < 2; push++) {
    const c_Vector3 before = server.Do([] { return PlaceOf(crate); });
    server.Do([before] {
      const c_Vector3 impulse(0, -150, 150);
      COM_Tesmor_ApplyExternalImpulse(GNT_main.server->tesmor->FindById(crate)->current, &impulse, &before);
    });
    Play(10);
    Await(server, "rest", [] { return !(GNT_main.server->tesmor->FindById(crate)->flags & TESMOR_ACTIVE); });
    const c_Vector3 after = server.Do([] { return PlaceOf(crate); });
    EXPECT_GT(after.Dist(before), 1);
    Await(
        ann, "the crate's place", [after] { return PlaceOf(crate).Dist(after) < 0.01f; }, 50);
  }
  Join(ben);
  const c_Vector3 place = server.Do([] { return PlaceOf(crate); });
  Await(
      ben, "the crate's place", [place] { return PlaceOf(crate).Dist(place) < 0.01f; }, 50);
}

TEST_F(NetworkGame, AJeepDrivesForEverybody) {
  const auto jeep = [] { return PlaceOf(GM_vehicles.Get(0)->net_object); };
  Serve("dm");
  Join(ann), Enter(ann, 0), Seat(ann);
  Join(ben);
  EXPECT_TRUE(ben.Do([a = ann.id] { return GM_vehicles.Get(0)->GetDriver() == Character(a); }));
  const c_Vector3 before = server.Do(jeep);
  ann.Do([] { Walk(1); });
  for (s_Player* player : {&ann, &ben}) Await(*player, "the drive", [=] { return jeep().Dist(before) > 6; });
  ann.Do([] { Walk(0); });
  Press(ann, CTL_USE);
  Await(ben, "Ann getting out", [a = ann.id] { return Character(a)->link.type != PL_LINK_VEHICLE; });
  Await(server, "rest", [] {
    return COM_Tesmor_IsSleeping(GNT_main.server->tesmor->FindById(GM_vehicles.Get(0)->net_object)->current);
  });
  const c_Vector3 after = server.Do(jeep);
  Await(
      ben, "the jeep's place", [=] { return jeep().Dist(after) < 0.1f; }, 50);
}

TEST_F(NetworkGame, DoorsAndDroppedWeaponsAreShared) {
  constexpr u32 rifle = 22;
  Serve("dm");
  Join(ann), Enter(ann, 0), Put(ann, {-34.2f, 14, 0}, k_pi / 2);
  Play(20);
  Press(ann, CTL_USE);
  Await(ann, "the open door", [] { return GNT_main.doors->doors.at(0).open > 0.3f; });
  server.Do([] { GNT_main.doors->doors.at(0).SetState(DOOR_LOCKED); });
  Await(ann, "the locked door", [] { return GNT_main.doors->doors[0].state == DOOR_LOCKED; });

  Put(ann, {-20, 0, 0}, 0);
  Await(ann, "a free hand", [] { return Own()->character->DropWeapon(rifle); });
  Await(ann, "the rifle on the ground", [] { return GM_items.Count() == 1 && !Own()->character->HasWeapon(rifle); });
  Join(ben);
  EXPECT_TRUE(ben.Do([a = ann.id] {
    return GM_items.Count() == 1 && !Character(a)->HasWeapon(rifle) && GNT_main.doors->doors.at(0).state == DOOR_LOCKED;
  }));
  ann.Do([] {
    GNT_main.client->Send(CLN_ITEM_PICKUP_REQUEST,
                          s_MSG_ItemPickup{Own()->id, GM_items.Get(0)->net_object->id, PL_ITEM_WEAPON, 1});
  });
  Await(ben, "the rifle in her hands", [a = ann.id] { return !GM_items.Count() && Character(a)->HasWeapon(rifle); });
}

TEST_F(NetworkGame, PlayersChatVoteAndAreBanned) {
  Serve("flag", "srv.chatspectator = 0\nsrv.adminpassword = key");
  Join(ann), Join(ben), Enter(ann, 0);
  for (s_Player* player : {&ann, &ben}) player->Do([] { GAM_chat_to_console = 1; });
  ben.Do([] { GNT_main.client->SendChat(Own()->id, "behind the hut", 0); });
  Play(5);
  ann.Do([] { GNT_main.client->SendChat(Own()->id, " 100%s fair ", 0); });
  Await(ben, "Ann's line", [] { return HasPrinted("*Ann : 100%s fair"); });
  EXPECT_FALSE(ann.Do([] { return HasPrinted("behind the hut"); })) << "spectators tell no tales";

  Type(ann, "pl.ban " + std::to_string(ben.id) + " 2");
  Await(ben, "the vote", [] { return GM_MP_voting.kind == VOTE_BAN; });
  ann.Do([] {
    for (u32 i = 0; i < 3; i++) GNT_main.client->Send(CLN_VOTING, s_MSG_Byte{VOTE_YES});
  });
  ben.Do([] { program.session->AddStep("key F2"); });
  Await(ann, "one choice of each", [] { return GM_MP_voting.cast == 2 && GM_MP_voting.yes == 1; });
  Await(ben, "the end of his game", [] { return !GNT_main.client; });
  EXPECT_EQ(server.Do([] { return GNT_main.server->bans.entries.at(0).minutes_left; }), 120u);
  Connect(ben);
  Await(server, "the refusal", [] { return HasPrinted("[Ben] failed - banned"); });
  Await(ben, "the refusal", [] { return GM_manager.mode == GM_MODE_IDLE; });

  Type(ann, "admin.start key");
  Await(ann, "her rights", [] { return GNT_main.client->admin != 0; });
  Type(ann, "ban.clear 0");
  Await(server, "the empty list", [] { return GNT_main.server->bans.entries.empty(); });
  Join(ben);
}

TEST_F(NetworkGame, ASpectatorRecordsAndPlaysBack) {
  Serve("dm");
  Join(ann), Enter(ann, 0), Put(ann, {-30, 0, 0}, k_pi / 2);
  Join(ben);
  const u32 a = ann.id;
  Type(ben, "rep.start walk");
  Play(30);
  ann.Do([] { Walk(1); });
  Await(ben, "Ann walking", [a] { return Character(a)->pos.x > -25; });
  Type(ben, "rep.end");
  Play(1);
  Type(ben, "rep.play walk");
  Await(ben, "the replay's start",
        [a] { return GNT_main.client->replay->IsPlaying() && IsAlive(a) && Character(a)->pos.x < -29; });
  Await(ben, "Ann walking again", [a] { return Character(a)->pos.x > -26; });
}
