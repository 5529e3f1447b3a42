// Honest players far away from the server: 300 ms there and back, and one packet in twenty gets lost. Whatever they do
// in the game, they are never refused. A long run: BAD_LINE_ROUNDS=20; with BAD_LINE_LOSS=60, of a hundred packets,
// they may be set back, but still not refused.
#include "engine/core/messages.h"
#include "engine/physics/bodies.h"
#include "engine/scene/node.h"
#include "engine/scene/search.h"
#include "game/core/script/sc_records.h"
#include "game/discovery/online/statistics.h"
#include "game/scene/entity_list.h"
#include "game/script/functions/physics.h"
#include "game/script/functions/player_weapons.h"
#include "tests/game/net/network_game.h"
#include "tests/game/weapons/lakeside.h"

namespace {

// Plays games between a server and one or two guests, usually on slow lines that lose packets, and
// checks how the server takes what the guests send: chiefly that its count of dropped messages
// stays at 0. Each machine has its own state, so a test reaches it through Do, which runs a lambda
// there, while Play lets time pass. The usual order is to serve, join, enter and place the
// players, act, and then read the counter. Several tests also count hits or compare places,
// because a game in which nothing happened would have no refused messages either.
struct s_Scene {
  u32 seconds;
  const char *ann, *ben;  // steps
};
struct s_Game {
  const char *map, *mode;
  std::vector<s_Scene> scenes;
};

class BadLines : public NetworkGame, public testing::WithParamInterface<s_Game> {};

}  // namespace

TEST_P(BadLines, HonestPlayersAreNeverRefused) {
  // Unset means one round. For a text without a number atoi gives 0, and then the loop below plays
  // nothing.
  const char* const wanted = getenv("BAD_LINE_ROUNDS");
  // Any mode but "dm" counts as one with teams here: Ben then enters on side 1 against Ann's side
  // 0. In "dm" both pass 0.
  const bool teams = strcmp(GetParam().mode, "dm") != 0;
  Serve(GetParam().mode, "srv.respinvulner = 0\nsrv.autobalance = 0", GetParam().map);
  for (s_Player* player : {&ann, &ben}) {
    JoinFromAfar(*player, 3, 1, 5);
    Enter(*player, teams && player == &ben);
  }
  const char* const loss = getenv("BAD_LINE_LOSS");
  // The loss is raised only after both have entered, so that joining still goes by what
  // JoinFromAfar was given.
  if (loss)
    for (s_Player* player : {&ann, &ben}) player->Do([percent = u32(atoi(loss))] { bad_line->loss_percent = percent; });
  for (i32 rounds = wanted ? atoi(wanted) : 1; rounds--;) {
    for (const s_Scene& scene : GetParam().scenes) {
      // Both steps are handed over before time goes on, so that they run side by side. A scene
      // starts where the one before it left the players, so the order of the scenes matters.
      ann.Do([step = scene.ann] { program.session->AddStep(step); });
      ben.Do([step = scene.ben] { program.session->AddStep(step); });
      Play(scene.seconds * RATE);
      // Reading the counter also sets it back to 0, so that a refusal is blamed on the scene in
      // which it happened and not on those after it.
      EXPECT_EQ(server.Do([] { return std::exchange(GNT_main.server->dropped_messages, 0); }), 0u)
          << scene.ann << " / " << scene.ben;
      // Being set back is a failure only while BAD_LINE_LOSS is unset. Any value, even 0, skips
      // this check, since only the variable's presence is tested.
      for (s_Player* player : {&ann, &ben})
        EXPECT_TRUE(loss || !player->Do([] { return strstr(OSI_Get(), "teleported") != nullptr; }))
            << scene.ann << " / " << scene.ben;
    }
    // The restart puts the map back for the next round. Both have to live again before it begins,
    // or its first steps would go to somebody dead.
    Type(server, "mrot.restartmap");
    Play(RATE);
    for (s_Player* player : {&ann, &ben}) Await(*player, "its next life", [id = player->id] { return IsAlive(id); });
  }
}

// Both players turn to each other in no time, shoot where they see each other, look away, run and change their weapons.
TEST_F(NetworkGame, HonestShotsHitWhoeverTheyHaveMet) {
  const char* const wanted = getenv("BAD_LINE_ROUNDS");
  Serve("flag", "srv.respinvulner = 0\nsrv.autobalance = 0");
  JoinFromAfar(ann, 3, 1, 5);
  Enter(ann, 0);
  JoinFromAfar(ben, 3, 1, 5);
  Enter(ben, 1);
  u32 hits = 0;
  for (i32 rounds = wanted ? atoi(wanted) : 1; rounds--;) {
    // The counter has already gone down when this is reached: a single round has rounds = 0 and 10
    // m, while four rounds go through 40, 30, 20 and 10 m.
    const float distance = 10.f + 10 * float(rounds % 4);
    Put(ann, {-20, 0, 0}, 0);
    Put(ben, {-20 + distance, 0, 0}, 0);
    for (u32 frame = 0; frame < 15 * RATE; frame++) {
      for (const auto& [player, enemy] : {std::pair{&ann, ben.id}, std::pair{&ben, ann.id}})
        player->Do([=, first = player == &ann] {
          c_GM_player& me = *Own()->character;
          c_Vector3 eye, way;
          me.GetSightPos(&eye);
          way = Character(enemy)->pos + c_Vector3(0, 0, 0.4f) - eye;  // his legs
          // Out of 25 frames each looks at the other for 15 and away for 10, with Ann 9 frames
          // ahead. In frames 0 to 5 both look, in 6 to 14 only Ben, in 15 neither, and in 16 to 24
          // only Ann. So each of them gets shot at from the front and from behind.
          const bool looks = (frame + 9 * first) % 25 < 15;
          // A yaw of 0 looks along +y, hence x before y in atan2. The view is written directly,
          // without any turning in between, and it aims at the place where this player's own
          // machine shows the enemy.
          me.view.yaw = std::atan2(way.x, way.y) + (looks ? 0 : PI);
          me.view.pitch = -std::atan2(way.z, std::hypot(way.x, way.y));
          // The trigger is let go in every fourth frame and while looking away, so that there are
          // new presses all the time and not one long burst.
          Trigger(looks && frame % 4);
          Hold(CTL_LEFT, frame / 20 % 2);
          Hold(CTL_RIGHT, frame / 20 % 2 == 0);
          // Frame 50 presses the first slot, frame 150 the second, frame 250 the first again. Two
          // frames later both are released, which saves keeping track of which one was down.
          if (frame % 100 == 50) Hold(CTL_WEAPON_SLOT + 1 + frame / 100 % 2, 1);
          if (frame % 100 == 52) {
            Hold(CTL_WEAPON_SLOT + 1, 0);
            Hold(CTL_WEAPON_SLOT + 2, 0);
          }
        });
      Play(1);
      // The server is asked, as its health values decide. Healing after each frame makes a wound
      // count once and keeps small wounds from adding up to a death; whoever is dead in that frame
      // isn't counted.
      hits += server.Do([a = ann.id, b = ben.id] {
        u32 hurt = 0;
        for (const u32 id : {a, b})
          if (IsAlive(id)) {
            hurt += Character(id)->health.Now() < Character(id)->health.Full();
            Character(id)->health.Heal();
          }
        return hurt;
      });
    }
    EXPECT_EQ(server.Do([] { return GNT_main.server->dropped_messages; }), 0u) << distance << " m";
  }
  // Without this the test would also pass if nobody ever fired or all shots missed. The hits of
  // all rounds are added up.
  EXPECT_GT(hits, 10u);
}

// Ann shoots with the turret of a vehicle.
TEST_F(NetworkGame, HonestGunnersHitWhomTheySee) {
  static constexpr u32 GUN_SEAT = 1;
  Serve("dm", "srv.respinvulner = 0", "lakeside");
  JoinFromAfar(ann, 3, 1, 5);
  Enter(ann, 0);
  Join(ben);
  Enter(ben, 0);
  server.Do([a = ann.id] { SC_MP_RespawnPlayer_Vehicle(a, Vehicle("carrier").script_nod, GUN_SEAT); });
  Play(RATE);
  u32 hits = 0;
  for (u32 frame = 0; frame < 10 * RATE; frame++) {
    // Once a second, from the first frame on, Ben gets a new life 12 m in front of the muzzle, in
    // the direction in which the server has the gun, but on the ground. That also brings him back
    // if he was shot dead.
    if (frame % RATE == 0)
      server.Do([b = ben.id] {
        const c_GM_mwp& gun = Turret();
        c_Vector3 place = gun.GetMuzzlePos() + gun.GetAimDir() * 12;
        place.z = 0;
        GNT_main.server->FindSrvPlayer(b)->Respawn({place, 0}, GNT_main.server->FindClientOfPlayer(b));
      });
    ann.Do([b = ben.id] {
      const c_Vector3 chest = Character(b)->pos + c_Vector3(0, 0, 1.2f);
      Turret().TurnToTarget(&chest, 1, nullptr, 0);
      Trigger(1);
    });
    Play(1);
    hits += server.Do([b = ben.id] {
      const bool hurt = IsAlive(b) && Character(b)->health.Now() < Character(b)->health.Full();
      Character(b)->health.Heal();
      return hurt;
    });
  }
  EXPECT_EQ(server.Do([] { return GNT_main.server->dropped_messages; }), 0u);
  EXPECT_GT(hits, 10u);
}

// Ann empties her rifle while others supply her, and throws whatever she has.
TEST_F(NetworkGame, AllRoundsThatSheWasGivenAreHers) {
  constexpr u32 RIFLE_ROUNDS = 2, GRENADES = 4;
  Serve("flag", "srv.respinvulner = 0");
  JoinFromAfar(ann, 3, 1, 5);
  Enter(ann, 0);
  for (u32 frame = 0; frame < 60 * RATE; frame++) {
    if (frame == 10 * RATE || frame == 25 * RATE)
      server.Do([a = ann.id] { SC_P_AmmoRefill(nullptr, GNT_players->FindPlayer(a)); });
    // The trigger is up for the first three frames of every two seconds and down for the rest, so
    // that a weapon which needs a new press gets one, also after a refill.
    ann.Do([frame] { Trigger(frame % (2 * RATE) > 2); });
    Play(1);
  }
  // Her own count has to reach 0 with both refills used up. Only then does the server's counter
  // below tell whether it allowed her every round that she thought she had.
  EXPECT_EQ(ann.Do([] { return Own()->character->inventory.GetAmmo(RIFLE_ROUNDS); }), 0u);
  ann.Do([] { program.session->AddStep("hold grenade"); });
  // The condition itself works the trigger: six frames up, four frames down. Its counter is static
  // because it has to outlive each single call.
  Await(ann, "her last throw", [] {
    static u32 frame;
    Trigger(frame++ % 10 > 5);
    return Own()->character->inventory.GetAmmo(GRENADES) == 0;
  });
  // Her last throw needs time to get to the server before the counter is read.
  Play(RATE);
  EXPECT_EQ(server.Do([] { return GNT_main.server->dropped_messages; }), 0u);
}

// Ann can repair as long as her supplies last.
TEST_F(NetworkGame, ARadiomanRepairsTheJeep) {
  constexpr u32 SUPPLIES = 23;
  Serve("dm");
  JoinFromAfar(ann, 3, 1, 5);
  Enter(ann, 0, RADIOMAN);
  Put(ann, {-25.5f, -12, 0}, 0);
  for (const char* step : {"key 5", "face -28,-12,0.6"}) {
    ann.Do([step] { program.session->AddStep(step); });
    Play(RATE);
  }
  // Runs once for each supply that she has; left is what should remain after the repair in hand,
  // down to 0 in the last pass.
  for (u32 left = ann.Do([] { return Own()->character->inventory.GetAmmo(SUPPLIES); }); left--;) {
    // Damaged afresh each time, so that every repair starts from the same value. The second after
    // it lets the news reach her before she acts.
    server.Do([] { GM_vehicles.Get(0)->SetHealth(0.2f); });
    Play(RATE);
    ann.Do([] { program.session->AddStep("button 1"); });
    Play(RATE);
    // One repair adds 0.25 to the 0.2 from above. None would leave 0.2, and two would give 0.7.
    EXPECT_FLOAT_EQ(server.Do([] { return GM_vehicles.Get(0)->health; }), 0.45f) << left << " left";
  }
  EXPECT_EQ(server.Do([] { return GNT_main.server->dropped_messages; }), 0u);
}

TEST_F(NetworkGame, WhatADriverSteersWhileHisDeathIsOnItsWayIsNoOffence) {
  Serve("dm");
  JoinFromAfar(ann, 3);
  Enter(ann, 0);
  Seat(ann);
  Play(RATE);
  for (u32 frame = 0; frame < RATE; frame++) {
    // He dies on the server first. Until Ann hears of it she goes on steering, and the key that
    // changes in every frame keeps giving her something new to tell.
    if (frame == 10) server.Do([a = ann.id] { Character(a)->Kill(nullptr, 0, 1000); });
    ann.Do([frame] { Hold(CTL_FORWARD, frame % 2); });
    Play(1);
  }
  EXPECT_EQ(server.Do([] { return GNT_main.server->dropped_messages; }), 0u);
}

static s_NOD* Lift() { return BES_GetNod(BES_GetNodEntity(ED_ent_list.root_nod, "lookout"), "lift"); }
// Heights in this test are those at which feet stand on the lift, 0.06 above its node. Whoever
// sets the node's place has to take the 0.06 off again, as the descent below does.
static float LiftHeight() { return Lift()->pos->GetWorldMatrixPtr()->Row(3).z + 0.06f; }

// Both are on the lift: one jumps, one gets on while it starts, and it comes down on whoever stands below.
TEST_F(NetworkGame, WhoRidesALiftIsNeverRefused) {
  constexpr float LOW = 0.14f, HIGH = 5;
  const char* const wanted = getenv("BAD_LINE_ROUNDS");
  Serve("dm", "srv.respinvulner = 0", "lakeside");
  for (s_Player* player : {&ann, &ben}) {
    JoinFromAfar(*player, 3, 1, 5);
    Enter(*player, 0);
  }
  // Gives both a step and checks after every single frame that neither has sunk below the ground
  // on their own machine. A failed ASSERT leaves only this lambda, and the test goes on with the
  // next ride.
  const auto play = [&](u32 frames, const char* anns, const char* bens) {
    ann.Do([anns] { program.session->AddStep(anns); });
    ben.Do([bens] { program.session->AddStep(bens); });
    for (u32 frame = 0; frame < frames; frame++) {
      Play(1);
      for (s_Player* player : {&ann, &ben})
        ASSERT_GT(player->Do([] { return Own()->character->pos.z; }), -0.1f) << anns << " / " << bens << frame;
    }
    ASSERT_EQ(server.Do([] { return GNT_main.server->dropped_messages; }), 0u) << anns << " / " << bens;
    for (s_Player* player : {&ann, &ben})
      ASSERT_FALSE(player->Do([] { return strstr(OSI_Get(), "teleported") != nullptr; })) << anns << " / " << bens;
  };
  const auto expect = [&](float anns, float bens) {
    EXPECT_NEAR(ann.Do([] { return Own()->character->pos.z; }), anns, 0.1f);
    EXPECT_NEAR(ben.Do([] { return Own()->character->pos.z; }), bens, 0.1f);
  };
  for (i32 rounds = wanted ? atoi(wanted) : 1; rounds--;) {
    Put(ann, {13.9f, 12.1f, LOW}, 0);
    Put(ben, {14.3f, 12.9f, LOW}, 0);
    play(2 * RATE, "face 13.06,12.5,1.2", "pause 1");
    play(7 * RATE, "hold use 0.2", "hold jump 1");
    expect(HIGH, HIGH);
    play(2 * RATE, "face 12.9,11.52,6.1", "face 14,20,6");
    play(8 * RATE, "hold use 0.2", "hold jump 3");
    expect(LOW, LOW);

    // Ann is still on the lift, while Ben starts beside it and walks on after she has used the
    // switch.
    Put(ben, {14, 13.8f, 0}, PI);
    play(2 * RATE, "face 13.06,12.5,1.2", "face 14,12.5,1.7");
    play(7 * RATE, "hold use 0.2", "hold forward 0.6");
    expect(HIGH, HIGH);

    Put(ben, {14.2f, 12.5f, 0}, 0);
    // The server lowers the lift itself, 0.04 a frame for some 122 frames, with Ann on top and Ben
    // underneath. Calling play for one frame at a time checks both after each bit of the way.
    for (float height = HIGH; height > LOW; height -= 0.04f) {
      server.Do([height] {
        s_SC_TesmorObjState state;
        SC_Tesmor_GetState(Lift(), &state);
        state.pos.z = height - 0.06f;
        SC_Tesmor_SetState(Lift(), &state);
      });
      play(1, "pause 0", "pause 0");
    }
    Type(server, "mrot.restartmap");
    Play(RATE);
    for (s_Player* player : {&ann, &ben}) Await(*player, "its next life", [id = player->id] { return IsAlive(id); });
    EXPECT_NEAR(ann.Do(LiftHeight), LOW, 0.01f);
  }
}

// Each map brings them new lives; on it they blow each other up and come back as somebody else.
TEST_F(NetworkGame, HonestPlayersChangeMapsAndClasses) {
  const char* const wanted = getenv("BAD_LINE_ROUNDS");
  Serve("dm", "srv.respinvulner = 0", "lakeside");
  for (s_Player* player : {&ann, &ben}) {
    JoinFromAfar(*player, 3, 1, 5);
    Enter(*player, 0);
  }
  for (i32 rounds = wanted ? atoi(wanted) : 1; rounds--;) {
    for (const e_Class role : {MEDIC, RADIOMAN, RIFLEMAN}) {
      Put(ann, {-14, -16, 0}, 0);
      Put(ben, {-13, -12, 0}, PI);
      for (s_Player* player : {&ann, &ben}) player->Do([] { program.session->AddStep("hold grenade"); });
      Play(7 * RATE);
      for (s_Player* player : {&ann, &ben}) {
        server.Do([id = player->id] { Character(id)->Kill(nullptr, 0, 1000); });
        Enter(*player, 0, role);
      }
      EXPECT_EQ(server.Do([] { return std::exchange(GNT_main.server->dropped_messages, 0); }), 0u) << role;
    }
    // A single round has rounds = 0 and goes to ford; of two rounds the first loads lakeside once
    // more and the second ford. So both a change and a reload of the same map occur.
    Type(server, rounds % 2 ? "mrot.changemap lakeside dm" : "mrot.changemap ford dm");
    Play(3 * RATE);
    for (s_Player* player : {&ann, &ben}) {
      AwaitOwnPlayer(*player);
      Enter(*player, 0);
    }
    EXPECT_EQ(server.Do([] { return std::exchange(GNT_main.server->dropped_messages, 0); }), 0u) << "the next map";
  }
}

// Ann runs through the hut and around it, while nothing arrives for seconds.
TEST_F(NetworkGame, WhoseLineIsDeadForSecondsIsSetBackAtMost) {
  const char* const wanted = getenv("BAD_LINE_ROUNDS");
  Serve("dm");
  JoinFromAfar(ann, 3, 1, 5);
  Enter(ann, 0);
  Put(ann, {-35, 8, 0}, 0);
  // At least four rounds, with rounds going 3, 2, 1, 0: the line is dead for 2, 4, 3 and 2
  // seconds, and she runs there, back, there and back.
  for (i32 rounds = 4 * (wanted ? atoi(wanted) : 1); rounds--;) {
    ann.Do([rounds] {
      bad_line->loss_percent = 100;
      program.session->AddStep(rounds % 2 ? "run -27,18" : "run -35,8");
    });
    Play((2 + rounds % 3) * RATE);
    ann.Do([] { bad_line->loss_percent = 5; });
    Play(4 * RATE);
  }
  Play(8 * RATE);  // until she has arrived
  EXPECT_EQ(server.Do([] { return GNT_main.server->dropped_messages; }), 0u);
  const c_Vector3 place = ann.Do([] { return Own()->character->pos; });
  // Being set back is allowed, but in the end she and the server have to agree on where she is, to
  // within a metre.
  EXPECT_LT(server.Do([a = ann.id] { return Character(a)->pos; }).Dist(place), 1);
}

TEST_F(NetworkGame, WhoSprintsIsNotHeldBackByASlowHost) {
  constexpr u32 SLOW = 5;  // frames a second
  // The server is started by hand because it needs a frame rate of its own, so the started flag
  // has to be set here too.
  server.started = server.Do([ip = address] { return program.Serve(ip, "dm", "srv.respinvulner = 0", SLOW); });
  ASSERT_TRUE(server.started);
  Join(ann);
  Enter(ann, 0);
  Put(ann, {-40, 24, 0}, 0);
  ann.Do([] {
    for (const char* const way : {"run -38,-24", "run -40,24"}) program.session->AddStep(way);
  });
  u32 times_thrown_back = 0;
  for (u32 frame = 0; frame < 15 * RATE; frame++) {
    times_thrown_back += ann.Do([] {
      const c_Vector3 before = Own()->character->pos;
      PlayFrame(1000 / RATE);
      return Own()->character->pos.Dist(before) > 0.5f;  // she makes 0.2 m
    });
    // The host plays one frame of 200 ms for every RATE / SLOW frames of hers. Both clocks keep
    // step only while RATE is a multiple of SLOW.
    if (frame % (RATE / SLOW) == 0) server.Do([] { PlayFrame(1000 / SLOW); });
  }
  EXPECT_EQ(times_thrown_back, 0u);
}

// A friend's rank that was told after he had come, and bodies that went down or got up while the line was dead and
// move no more.
TEST_F(NetworkGame, WhatGotLostOnTheWayIsToldAgain) {
  Serve("dm");
  JoinFromAfar(ann, 1);
  ann.Do([] { bad_line->loss_percent = 100; });
  Join(ben);
  ann.Do([] { bad_line->loss_percent = 0; });
  // Stands in for the answer of the rank service: the server finds a finished request and takes
  // the rank from it. The request belongs to the player's stats from here on.
  server.Do([b = ben.id] {
    auto answer = std::make_unique<c_GNT_GsRankRequest>();
    answer->state = answer->ANSWERED;
    answer->value = "24";
    GNT_main.server->FindSrvPlayer(b)->stats.request = std::move(answer);
  });
  Await(ann, "Ben", [b = ben.id] { return GNT_players->FindPlayer(b); });
  Play(RATE);
  EXPECT_EQ(ann.Do([b = ben.id] { return GNT_players->FindPlayer(b)->rank; }), 2u);
  Enter(ben, 0);
  Enter(ann, 0);
  Play(2 * RATE);
  // For a moment, and for almost as long as a line can be dead.
  for (const auto& [seconds, later, stance] : {std::tuple{2, 3, u32{PL_PRONE}}, {9, 12, u32{PL_STAND}}}) {
    // Key X toggles: the first pass lays both down, the second gets them up again. Ann's own
    // change has to reach the others and Ben's has to reach her, though nobody moves afterwards to
    // cause further news.
    ann.Do([] { bad_line->loss_percent = 100; });
    for (s_Player* player : {&ann, &ben}) player->Do([] { program.session->AddStep("key X"); });
    Play(seconds * RATE);
    ann.Do([] { bad_line->loss_percent = 0; });
    Play(later * RATE);
    for (s_Player* machine : {&ann, &server, &ben})
      for (const u32 id : {ann.id, ben.id})
        EXPECT_EQ(machine->Do([id] { return Character(id)->stance.now; }), stance) << seconds;
  }
}

// One round lasts 78 seconds on lakeside and 118 on ford, where Ben's ways largely mirror Ann's
// through the middle of the map. The map's name becomes the name of the test, so a second game on
// the same map would need another way of naming.
INSTANTIATE_TEST_SUITE_P(, BadLines,
                         testing::Values(s_Game{"lakeside",
                                                "dm",
                                                {{10, "run -1.8,-1.5", "run 19,-1"},
                                                 {5, "use jeep", "use boat"},
                                                 {5, "hold forward 3", "hold forward 3"},
                                                 {5, "hold forward left 2", "hold forward right 2"},
                                                 {10, "brake", "brake"},
                                                 {5, "hold use 0.5", "hold use 0.5"},
                                                 {10, "run -9,-7", "hold forward 4"},
                                                 {4, "hold use", "pause 3"},
                                                 {8, "run 14,6.8",
                                                  "pause 1"},  // up the lookout, and down where the lift is not
                                                 {2, "face 14,8.4,1.5", "pause 1"},
                                                 {3, "hold use", "pause 1"},
                                                 {6, "hold forward 6", "pause 1"},
                                                 {5, "hold forward 4", "pause 1"}}},
                                         s_Game{"ford",
                                                "flag",
                                                {{5, "run -34.7,14", "run 35,-14"},  // through the huts and around them
                                                 {1, "face -32.9,14,1.5", "face 30,-14,1.5"},
                                                 {3, "hold use", "hold forward 1"},
                                                 {2, "hold forward 1", "run 30,-14"},
                                                 {2, "face -34,14,1.5", "face 34,-14,1.5"},
                                                 {2, "hold forward 1.2", "hold forward 1"},
                                                 {5, "run -34,17.1", "run 33.4,-17"},
                                                 {5, "run -26.5,16", "run 26.5,-16"},
                                                 {8, "run -12.5,-8", "run 12.5,8"},  // over the crates
                                                 {1, "face -10,-8", "face 10,8"},
                                                 {1, "hold forward 0.8", "hold forward 0.8"},
                                                 {2, "hold forward jump 0.6", "hold forward jump 0.6"},
                                                 {8, "run -19.5,9", "run 19.5,-9"},  // over the fences
                                                 {1, "face -16,9,1", "face 16,-9,1"},
                                                 {1, "hold forward 0.8", "hold forward 0.8"},
                                                 {3, "hold jump", "hold jump"},
                                                 {9, "run -22,17", "run 10,0"},
                                                 {2, "face -22,20", "hold prone"},
                                                 {3, "hold use", "hold forward 3"},
                                                 {6, "hold forward 4", "hold prone"},
                                                 {12, "hold back 9", "hold jump"},
                                                 {14, "run -10,0", "hold reload"},
                                                 {2, "face 10,0,1", "face -10,0,1"},
                                                 {4, "hold fire 2", "hold crouch"},
                                                 {8, "hold grenade", "hold grenade"},
                                                 {8, "button 1 1", "button 1 1"}}}),
                         [](auto& p) { return std::string(p.param.map); });
