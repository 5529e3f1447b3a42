// What a player and the server see of another player's body.
#include <span>

#include "engine/scene/ladders.h"
#include "game/characters/damage/hit.h"
#include "game/characters/hud/hud.h"
#include "game/characters/hud/spectator.h"
#include "game/net/rules/maps.h"
#include "game/players/messages.h"
#include "game/players/remote_state.h"
#include "game/players/who_plays.h"
#include "game/script/functions/player_weapons.h"
#include "game/script/functions/players.h"
#include "game/weapons/items.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/moving_parts.h"
#include "game/weapons/weapon.h"
#include "tests/game/net/network_game.h"

namespace {
// Plays a server, alone or with two clients, and checks that the machines agree about a
// character's body, place and weapon. A test brings the character into some state, lets frames
// pass and puts the same question to the machines through Do, which runs a lambda in the process
// of that machine. Such lambdas capture by value, since another process cannot follow a reference
// into the test. No frame passes between two Do calls, so answers taken in a row belong to the
// same moment. LookAt turns a pose into numbers, and StatesOfAll leads the rows of STATES through
// a move, a death and a change of map.
struct s_Look {
  c_Vector3 feet;
  c_Vector3 head, hand, eye, obstacle;  // from the feet
  i32 animation = 0;
};

s_Look LookAt(u32 id) {
  c_GM_player& p = *Character(id);
  s_Look look{p.pos, {}, {}, {}, p.collision.shape->bound.center, p.anims.GetCurrentAnimId()};
  p.GetWorldHeadPos(&look.head);
  p.GetWorldBonePos(SKE_R_HAND, &look.hand);
  p.GetWorldViewPos(&look.eye);
  // Takes the place out of the pose. If she is at x -21 on one machine and at -20 on another, a
  // head right above the feet gives 0 on both, so a lag on the way does not look like a wrong
  // posture.
  for (c_Vector3* place : {&look.head, &look.hand, &look.eye, &look.obstacle}) *place -= p.pos;
  return look;
}
}  // namespace

TEST_F(NetworkGame, OthersShowThePoseThatHisOwnMachineShows) {
  Serve("dm");
  Join(ann);
  Enter(ann, 0);
  Join(ben);
  Enter(ben, 0);
  // The frames belong to the times of the keys. At 25 frames a second, 45 frames are 1.8 seconds,
  // so the runner is looked at while her keys, held for 2, are still down. Jumping and landing are
  // the same key, looked at after 11 and after 50 frames.
  const struct {
    const char* what;
    std::vector<const char*> steps;
    u32 frames;
    i32 animation;
  } cases[] = {
      {"stands", {}, 5, 0},
      {"walks sideways", {"key A 1.2"}, 25, 33},
      {"runs", {"key W 2", "key Left Shift 2"}, 45, 70},
      {"walks crouched", {"key C 1.3", "key W 1.3"}, 30, 230},
      {"jumps", {"key Space"}, 11, 790},
      {"has landed", {"key Space"}, 50, 0},
      {"leans", {"key Q 1.3"}, 25, 100},
      {"aims", {"button 2 1.3"}, 28, 8},
      {"crawls", {"key X", "key W 3"}, 70, 430},
  };
  Put(ben, {-20, -3.5f, 0}, 0);
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    Put(ann, {-21, 0, 0}, PI / 2);
    Play(15);
    for (const char* step : c.steps) ann.Do([step] { program.session->AddStep(step); });
    Play(c.frames);
    const auto look = [id = ann.id] { return LookAt(id); };
    const s_Look own = ann.Do(look);
    EXPECT_EQ(own.animation, c.animation);
    for (s_Player* machine : {&ben, &server}) {
      const s_Look seen = machine->Do(look);
      EXPECT_EQ(seen.animation, c.animation);
      // The place may lag by 2 units, while head, eye and obstacle may differ by a tenth of that.
      EXPECT_LT(seen.feet.Dist(own.feet), 2);
      EXPECT_LT(seen.head.Dist(own.head), 0.2f);
      EXPECT_LT(seen.hand.Dist(own.hand), 0.25f);  // it swings, and each machine has its own stride
      EXPECT_LT(seen.eye.Dist(own.eye), 0.2f);
      EXPECT_LT(seen.obstacle.Dist(own.obstacle), 0.2f);
    }
    // Lets the keys run out before the next case. The longest is held for 3 seconds, which are 75
    // frames, and 70 + 8 go past it.
    Play(8);
  }

  // Soldiers count their heading from north anew; nobody sees them spin.
  const float turned = ben.Do([id = ann.id] {
    // Nothing travels here: the news is handed straight to Ben's copy of her. He has her at 2 pi -
    // 0.1, about 6.18, and then hears 0.1. Across north that is a turn of +0.2, while plain
    // subtraction would give about -6.08.
    c_GNT_player* const player = GNT_players->FindPlayer(id);
    player->character->view.yaw = TWO_PI - 0.1f;
    s_MSG_Status news;
    // Capture comes first, as it would overwrite the time and the heading set below. The time lies
    // 0.1 after the newest state he has, so the news counts as newer.
    news.state.Capture(player->character);
    news.state.time = player->remote->later.time + 0.1f;
    news.state.yaw = 0.1f;
    player->ReceiveExtStatus(news);
    return player->remote->later.yaw - player->remote->earlier.yaw;
  });
  EXPECT_NEAR(turned, 0.2f, 0.01f);
}

TEST_F(NetworkGame, OthersSeeHerWalkOnAfterDaysInOneLife) {
  Serve("dm");
  Join(ann);
  Enter(ann, 0);
  Join(ben);
  Enter(ben, 0);
  // 0.99999 days are 86399.14 seconds, 0.86 short of a full day. The day is thus full after about
  // 22 frames, which falls into the 30 watched ones, as they begin after 10. 30.5 days are 2635200
  // seconds, a size at which a float moves in steps of 0.25, longer than six frames.
  for (const float days : {0.99999f, 30.5f}) {
    server.Do([a = ann.id] {
      const c_Vector3 meadow{-21, 0, 0};
      SC_P_SetPos(GNT_players->FindPlayer(a), &meadow, nullptr, nullptr);
    });
    Play(20);
    ann.Do([=] {
      Own()->sender->time = days * 24 * 3600;
      Own()->character->view.yaw = PI / 2;
      program.session->AddStep("key W 2");
    });
    Play(10);
    const auto place = [a = ann.id] { return Character(a)->pos; };
    c_Vector3 before = ben.Do(place);
    u32 standing = 0;
    for (u32 frame = 0; frame < 30; frame++) {
      Play(1);
      const c_Vector3 now = ben.Do(place);
      // `exchange` returns the last place and stores the new one, so this measures the step of one
      // frame. After the loop `before` holds the final place, which the last check compares with
      // hers.
      standing += now.Dist(std::exchange(before, now)) < 0.01f;
    }
    EXPECT_LT(standing, 3u) << days;
    EXPECT_LT(ann.Do(place).Dist(before), 1) << days;
  }
}

TEST_F(NetworkGame, EveryMachineKnowsWhereHeIs) {
  Serve("flag");
  JoinFromAfar(ann, 3);
  Enter(ann, 0);
  Join(ben);
  Enter(ben, 0);
  const auto place = [a = ann.id] { return Character(a)->GetPos(); };
  const auto expect_same = [&](const char* what) {
    const c_Vector3 own = ann.Do(place);
    EXPECT_LT(server.Do(place).Dist(own), 0.6f) << what << ", on the server";
    EXPECT_LT(ben.Do(place).Dist(own), 0.6f) << what << ", for others";
  };
  // Without `kills` it deals 110, with bleeding switched off so that she stays in coma; with it,
  // 300 for a death. The 100 frames let a falling or hurled body come to rest before places are
  // compared.
  const auto strike = [&](float force, int kills = 0) {
    server.Do([=, a = ann.id] {
      s_GM_pl_hit hit;
      hit.damage = kills ? 300 : 110;
      hit.force = force;
      hit.dir = {0, 1, 0};
      if (!kills) Character(a)->pl_flags |= PL_NO_BLEEDING;
      Character(a)->ApplyDamage(&hit, PL_DAMAGE_FORCED);
    });
    Play(100);
  };
  Put(ann, {-22, 17, 0}, 0);
  ann.Do([] { program.session->AddStep("key W 5"); });
  Await(ann, "her at the top", [] { return Own()->character->GetPos().z > 4.65f; });
  strike(0);
  expect_same("in coma as she steps off a ladder");

  Put(ann, {-21, 0, 0}, PI / 2);
  Play(15);
  // Lifted directly on each machine, so she is in the air on all three when the blow comes. Ben's
  // check for less than 0.4 shows that she has come down from 0.9 there.
  for (s_Player* machine : {&ann, &ben, &server}) machine->Do([a = ann.id] { Character(a)->pos.z += 0.9f; });
  strike(0);
  expect_same("in coma in a jump");
  EXPECT_LT(ben.Do(place).z, 0.4f);
  Put(ann, {-21, 0, 0}, PI / 2);
  Play(15);
  strike(2000);
  expect_same("in coma by a blast");

  Put(ann, {-21, 0, 0}, PI / 2);
  Play(15);
  ann.Do([] { program.session->AddStep("key X"); });
  Play(40);
  ASSERT_TRUE(ann.Do([] { return Own()->character->lying.body != nullptr; }));
  server.Do([a = ann.id] {
    s_GNT_SrvClient* client = nullptr;
    GNT_main.server->FindSrvPlayer(a, &client);
    // Goes to her client alone; expect_same then checks that the server and Ben arrive at the same
    // place. The check after it is needed as well, because three machines that had all ignored the
    // message would agree too.
    GNT_main.server->Send(s_GNT_To::Client(client->id), SRV_PLIMPROVEPOS, s_MSG_Position{a, {-21, 1.5f, 0}});
  });
  Play(20);
  expect_same("lying, set back");
  EXPECT_LT(ann.Do(place).DistXY({-21, 1.5f, 0}), 0.3f);

  server.Do([] { GM_mwps.Create("tripod.bes", {-34, 6, 0.1f}, 0, 1, 0, 0, 0); });
  Put(ann, {-34, 3.6f, 0}, 0);
  Play(15);
  ann.Do([] { program.session->AddStep("key W 0.7"); });
  Play(8);
  ann.Do([] { Own()->character->link.LinkMwp(GM_mwps.Get(0), 1); });
  Play(40);
  expect_same("at a gun");
  for (s_Player* machine : {&ann, &server, &ben})
    EXPECT_LT(machine->Do([a = ann.id] {
      // A body that gives no displacement counts as 100 away and so fails the limit of 0.1.
      c_Vector3 body;
      return Character(a)->phys_body.GetDisplacement(&body) ? body.Dist(Character(a)->pos) : 100;
    }),
              0.1f)
        << "what things bump into";

  Seat(ann);
  ann.Do([] { Walk(1); });
  Play(60);
  ann.Do([] { Walk(0); });
  Play(80);
  expect_same("in the jeep");
  const c_Vector3 jeep = server.Do([] { return GM_PartPos(GM_vehicles.Get(0)->root); });
  EXPECT_LT(server.Do(place).Dist(jeep), 2);

  Put(ben, {36, 3, 0}, PI / 2);
  Put(ann, {-30, 8, 0}, 0);
  ann.Do([] { program.session->AddStep("key W 1"); });
  Play(20);
  server.Do([a = ann.id] {
    const c_Vector3 meadow{-21, 0, 0};
    SC_P_SetPos(GNT_players->FindPlayer(a), &meadow, nullptr, nullptr);
  });
  Play(25);
  strike(0, 1);
  expect_same("dead far behind his back");
}

TEST_F(NetworkGame, WhatHasStruckHerWhileSheLayDoesNotHurlHerAwayWhenSheGetsUp) {
  constexpr c_Vector3 MEADOW{-21, 0, 0};
  Serve("dm");
  Join(ann);
  Enter(ann, 0);
  Put(ann, MEADOW, PI / 2);
  ann.Do([] { program.session->AddStep("key X"); });
  Play(40);
  ASSERT_TRUE(ann.Do([] { return Own()->character->lying.body != nullptr; }));
  // Shifts her physical body on the server while she lies. `lay` is read ten frames later, so the
  // test measures the getting up alone: a shift of 9 that was kept until then would break the
  // limit of 0.5.
  server.Do([a = ann.id] { Character(a)->phys_body.AddDisplacement({9, 0, 0}); });
  Play(10);
  const c_Vector3 lay = ann.Do([] { return Own()->character->pos; });
  ann.Do([] { program.session->AddStep("key Space"); });
  Play(60);
  ASSERT_TRUE(ann.Do([] { return Own()->character->stance.now == PL_STAND; }));
  EXPECT_LT(ann.Do([] { return Own()->character->pos; }).DistXY(lay), 0.5f);
}

TEST_F(NetworkGame, AMedicSeesWhoCallsHimAndAWatcherGetsHisOwnEyesBack) {
  Serve("flag");
  Join(ann);
  Enter(ann, 0);
  Join(ben);
  ben.Do([] { GM_hud_spectator.mode = WATCH_FROM_BEHIND; });
  Play(2);
  ben.Do([] { GM_hud_spectator.mode = WATCH_THROUGH_EYES; });
  Play(2);
  // While he watches, the local character is hers. Without this check, the one after Enter would
  // also pass if the view had not been switched to her at all.
  ASSERT_EQ(ben.Do([] { return GNT_players->local_character->GetNetID(); }), ann.id);
  Enter(ben, 0, MEDIC);
  Play(2);
  ASSERT_TRUE(ben.Do([] { return GNT_players->local_character == Own()->character; }));

  server.Do([id = ann.id] {
    s_GM_pl_hit hit;
    hit.damage = 30;
    Character(id)->ApplyDamage(&hit, PL_DAMAGE_FORCED);
  });
  ASSERT_TRUE(ben.Do([] { return Own()->character->HasMedicSupplies(0); }));
  Play(5);
  ann.Do([] { Own()->character->RequestMedic(); });
  Await(
      ben, "her mark on his map", [] { return GM_hud.radar.marks.size() == 1; }, 25);
}

// What a character can be in, and where one gets into it.
struct s_State {
  const char* what;
  c_Vector3 beside;
  void (*begin)(u32 player);  // on her machine, or on the server
  bool (*lasts)(u32 player);  // on any
  bool by_server = false;
};
// The order counts: one test takes the first three rows as things that carry her and STATES[3] as
// the ground. Put a new state at the end.
const s_State STATES[] = {
    {"seat",
     {-28, -10, 0},
     [](u32 id) { Character(id)->link.EnterVehicle(GM_vehicles.Get(0), 1, 1); },
     [](u32 id) { return GM_vehicles.Get(0)->seats[1].GetOccupantId() == id; }},
    {"gun",
     {-34, 4, 0},
     [](u32 id) { Character(id)->link.LinkMwp(GM_mwps.Get(0), 1); },
     [](u32 id) { return GM_mwps.Count() && GM_mwps.Get(0)->user == id; }},
    {"ladder",
     {-22, 18, 0},
     [](u32 id) { Character(id)->AttachLadder(COM_LADDER_Get(0), false); },
     [](u32 id) { return Character(id)->ladder.ladder != nullptr; }},
    {"ground",
     {-30, 0, 0},
     [](u32) { program.session->AddStep("key X"); },
     [](u32 id) { return Character(id)->stance.now == PL_PRONE; }},
    {"coma",
     {-30, 0, 0},
     [](u32 id) {
       s_GM_pl_hit hit;
       hit.damage = 110;
       Character(id)->pl_flags |= PL_COMA_ALLOWED | PL_NO_BLEEDING;
       Character(id)->ApplyDamage(&hit, PL_DAMAGE_FORCED);
     },
     [](u32 id) { return Character(id)->GetPhase() == e_GM_pl_phase::coma; },
     true},
};

class StatesOfAll : public NetworkGame {
 protected:
  void Begin(const s_State& state) {
    Put(ann, state.beside, 0);
    Play(RATE + 5);  // before that, states could be those of the last life
    (state.by_server ? server : ann).Do([begin = state.begin, a = ann.id] { begin(a); });
    for (s_Player* machine : {&server, &ann, &ben})
      Await(
          *machine, state.what, [lasts = state.lasts, a = ann.id] { return lasts(a); }, 100);
  }

  void AwaitFree(const s_State& state, const c_Vector3& place) {
    for (s_Player* machine : {&server, &ann, &ben})
      Await(
          *machine, "her on the meadow",
          [=, lasts = state.lasts, a = ann.id] {
            // The end of the state is not enough: she must be able to move, and her first
            // collision sphere must be at the place as well as her position. A body shown in the
            // right spot whose collision stayed behind fails here. `shape` is tested before the
            // spheres are read.
            const c_GM_player& she = *Character(a);
            return !lasts(a) && she.IsFreeToMove() && she.pos.DistXY(place) < 0.5f && she.collision.shape &&
                   she.collision.spheres[0].center.DistXY(place) < 0.5f;
          },
          100);
  }
  void AwaitWalk() {
    // Her own machine gives the start for all three. The key stays down while they are asked in
    // turn, each with up to 75 frames, and is released after the last.
    const c_Vector3 start = ann.Do([a = ann.id] { return Character(a)->pos; });
    ann.Do([] { Walk(1); });
    for (s_Player* machine : {&server, &ann, &ben})
      Await(
          *machine, "her walk", [=, a = ann.id] { return Character(a)->pos.DistXY(start) > 1.5f; }, 3 * RATE);
    ann.Do([] { Walk(0); });
  }
  void PlaceGun() {
    server.Do([] { GM_mwps.Create("tripod.bes", {-34, 6, 0.1f}, 0, 1, 0, 0, 0); });
  }

  // More than 5 units from each place where a state begins; the gun's is the nearest, 4 off along
  // x and 4 along y. With a limit of 0.5, she cannot pass AwaitFree by staying where she was.
  const c_Vector3 meadow{-30, 8, 0};
};

// The server's script takes her off whatever carries her, for everybody.
TEST_F(StatesOfAll, WhoIsPutElsewhereLeavesSeatGunAndLadderOnEveryMachine) {
  Serve("dm");
  PlaceGun();
  Join(ann);
  Enter(ann, 0);
  Join(ben);
  for (const s_State& state : std::span(STATES).first(3)) {
    SCOPED_TRACE(state.what);
    Begin(state);
    server.Do([at = meadow, a = ann.id] { SC_P_SetPos(GNT_players->FindPlayer(a), &at, nullptr, nullptr); });
    AwaitFree(state, meadow);
  }

  // Lying is no tie to a thing as seat, gun and ladder are, so here the move must not end the
  // state.
  const s_State& ground = STATES[3];
  Begin(ground);
  Play(10 * RATE);  // nobody is told of it any more
  server.Do([at = meadow, a = ann.id] { SC_P_SetPos(GNT_players->FindPlayer(a), &at, nullptr, nullptr); });
  Play(RATE);
  for (s_Player* machine : {&server, &ann, &ben})
    EXPECT_TRUE(machine->Do([lasts = ground.lasts, a = ann.id] { return lasts(a); })) << "who lies goes on lying";
}

// Whatever she dies in, she begins her next life on her feet.
TEST_F(StatesOfAll, EndWithTheLifeOnEveryMachine) {
  Serve("flag");
  PlaceGun();
  Join(ann);
  Enter(ann, 0);
  Join(ben);
  for (const s_State& state : STATES) {
    SCOPED_TRACE(state.what);
    Begin(state);
    server.Do([a = ann.id] { Character(a)->Kill(nullptr, 0, 1000); });
    // Death is awaited on all three before she enters again. Enter looks for the new life on her
    // machine alone, so a slower one could otherwise still be showing the old life during the
    // checks.
    for (s_Player* machine : {&server, &ann, &ben})
      Await(
          *machine, "her death", [a = ann.id] { return !IsAlive(a); }, 100);
    Enter(ann, 0);
    Play(5);
    AwaitFree(state, ann.Do([a = ann.id] { return Character(a)->pos; }));
    AwaitWalk();
  }
}

// Those who have joined come along to the next map, and nothing of the last one comes with them.
TEST_F(StatesOfAll, EndWithTheMapOnEveryMachine) {
  Serve("flag");
  Join(ann);
  Enter(ann, 0);
  Join(ben);
  const char* next = "dm";
  for (const s_State& state : STATES) {
    SCOPED_TRACE(state.what);
    PlaceGun();
    Begin(state);
    Type(server, "mrot.next");
    for (s_Player* player : {&ann, &ben}) {
      // The two modes alternate, beginning with the one not served, so this wait cannot end on the
      // old map. GetMode is tested for null before its name is read.
      Await(*player, "the next map",
            [next] { return GM_MP_running.GetMode() && GM_MP_running.GetMode()->name == next; });
      AwaitOwnPlayer(*player);
    }
    Enter(ann, 0);
    Put(ann, meadow, 0);
    AwaitFree(state, meadow);
    AwaitWalk();
    next = next == std::string("dm") ? "flag" : "dm";
  }
}

// Ann's own script takes her out, and on the server there is no room beside the jeep.
TEST_F(NetworkGame, WhoLeavesASeatByHerOwnScriptLeavesItOnEveryMachine) {
  Serve("dm");
  Join(ann);
  Enter(ann, 0);
  Seat(ann);
  Join(ben);
  const auto sits = [a = ann.id] { return Character(a)->link.type == PL_LINK_VEHICLE; };
  for (s_Player* machine : {&server, &ann, &ben}) Await(*machine, "her seat", sits, 100);
  server.Do([] {
    for (const s_GM_veh_seat& seat : GM_vehicles.Get(0)->seats) {
      // The exits go to a height of -50 on the server alone, so her machine still has them in
      // their old places and the two judge differently whether she can get out.
      s_POS_Transform underground = GM_PartPlace(seat.exit);
      underground.position.z = -50;
      GM_SetPartPlace(seat.exit, underground);
    }
  });
  // Her own wish to leave must be turned down: 20 frames later Ben still sees her seated. The
  // script's call below has to work although the exits are where they are.
  ann.Do([] { Own()->character->link.LeaveVehicle(nullptr, 0); });
  Play(20);
  EXPECT_TRUE(ben.Do(sits)) << "she may not leave by herself";
  ann.Do([] { SC_P_Vehicle_Unlink(Own()); });
  for (s_Player* machine : {&server, &ann, &ben})
    Await(
        *machine, "her feet", [=] { return !sits(); }, 100);
}

TEST_F(NetworkGame, OthersSeeWhatSheHasTakenIntoHerHand) {
  static constexpr u32 KNIFE = 41, GRENADE = 59, PISTOL = 2, GRENADES = 4;  // the last: ammunition and item
  static constexpr u32 RIFLE = 22, RIFLE_ITEM = 1;
  Serve("dm");
  Join(ann);
  Enter(ann, 0);
  Join(ben);
  Put(ann, {-30, 0, 0}, 0);
  const auto expect_in_hand = [&](u32 weapon) {
    for (s_Player* machine : {&ann, &server, &ben}) {
      const auto held = [a = ann.id] {
        const c_weap* const in_hand = Character(a)->GetCurWeapon();
        return in_hand ? in_hand->type->id : 0;
      };
      for (u32 frame = 0; frame < 60 && machine->Do(held) != weapon; frame++) Play(1);
      EXPECT_EQ(machine->Do(held), weapon) << (machine == &ann ? "hers" : machine == &ben ? "Ben's" : "the server's");
    }
  };
  for (s_Player* machine : {&ann, &server, &ben})
    machine->Do([a = ann.id] {
      Character(a)->inventory.RemoveWeapon(GRENADE);
      Character(a)->inventory.SetAmmo(GRENADES, 0, false);
    });
  ann.Do([] { Own()->character->inventory.SelectWeaponOfType(KNIFE, false); });
  expect_in_hand(KNIFE);
  server.Do([] { GM_items.Create({.type = GRENADES, .pos = {-30, 1, 0.2f}}, true); });
  Play(2 * RATE);  // until they lie still
  ann.Do([] { program.session->AddStep("key W 1"); });
  expect_in_hand(GRENADE);
  ann.Do([] { SC_P_SetSelectedWeapon(Own(), PISTOL, 1); });
  expect_in_hand(PISTOL);

  // What she takes up is next, whatever her hands are doing.
  const auto lay_rifle = [&](u8 bayonet) {
    server.Do([bayonet, a = ann.id] {
      const c_Vector3 beside = Character(a)->pos + c_Vector3(0, 1, 0.2f);
      GM_items.Create({.type = RIFLE_ITEM, .pos = beside, .data = {20, 0, 0, 0, bayonet, 0}}, true);
    });
    Play(5);
  };
  const auto take_rifle = [] {
    for (u32 i = 0; s_GM_item* const item = GM_items.Get(i); i++)
      if (item->type == RIFLE_ITEM) return Own()->character->inventory.RequestItem(item, PL_ITEM_WEAPON, false);
  };
  const struct {
    const char* name;
    void (*begin)();
    u8 bayonet;
  } cases[] = {
      {"with free hands", [] {}, 1},
      {"after the key of another weapon", [] { Own()->character->inventory.SelectWeaponOfType(KNIFE, false); }, 0},
      {"while her weapon falls", [] { EXPECT_TRUE(Own()->character->inventory.DropWeapon(0)); }, 1}};
  for (const auto& [name, begin, bayonet] : cases) {
    SCOPED_TRACE(name);
    for (s_Player* machine : {&ann, &server, &ben})
      machine->Do([a = ann.id] { Character(a)->inventory.RemoveWeapon(RIFLE); });
    ann.Do([] { SC_P_SetSelectedWeapon(Own(), PISTOL, 1); });
    expect_in_hand(PISTOL);
    lay_rifle(bayonet);
    // Both calls share one Do, so no frame passes between them and the rifle is asked for while
    // her hands are still busy.
    ann.Do([begin, take_rifle] {
      begin();
      take_rifle();
    });
    Play(2 * RATE);
    expect_in_hand(RIFLE);
    for (s_Player* machine : {&ann, &server, &ben})
      EXPECT_EQ(machine->Do([a = ann.id] { return Character(a)->inventory.GetWeapon(RIFLE)->bayonet; }), bayonet);
    if (bayonet) continue;  // she would stab
    ann.Do([] { Trigger(1); });
    Await(
        ben, "the flash of her shot", [a = ann.id] { return Character(a)->GetCurWeapon()->flash.time > 0; }, 20);
    ann.Do([] { Trigger(0); });
  }

  // She changes one rifle for another while Ben's machine stands still.
  lay_rifle(0);
  // Play skips a machine that is not marked as started, so Ben's stands still while she changes
  // rifles. When it goes on, the loss of the first and the gain of the second have both piled up
  // for it, and she must end with a rifle in her hand there too.
  ben.started = false;
  ASSERT_TRUE(ann.Do([] { return Own()->character->inventory.DropWeapon(RIFLE); }));
  Await(ann, "the end of hers", [] { return !Own()->character->inventory.HasWeapon(RIFLE); });
  ann.Do(take_rifle);
  Await(ann, "the other one", [] { return Own()->character->inventory.HasWeapon(RIFLE); });
  ben.started = true;
  Play(2 * RATE);
  expect_in_hand(RIFLE);
}

// What she has told before she heard of it brings her back on no machine.
TEST_F(NetworkGame, WhoIsPutElsewhereStaysThere) {
  constexpr u32 DELAY = 4;        // frames
  constexpr float HER_WAY = 2.5;  // metres, since then
  Serve("dm");
  JoinFromAfar(ann, DELAY);
  Enter(ann, 0);
  Join(ben);
  Enter(ben, 0);
  Put(ben, {-30, -15, 0}, 0);
  Put(ann, {-30, -4, 0}, 0);
  ann.Do([] { Walk(1); });
  Play(20);
  // These places lie 15 and 6 units apart, well over HER_WAY, so a jump back to the one before
  // would break the limit.
  for (const c_Vector3 there : {c_Vector3(-30, 12, 0), c_Vector3(-21, 0, 0), c_Vector3(-27, 0, 0)}) {
    server.Do([=, a = ann.id] { SC_P_SetPos(GNT_players->FindPlayer(a), &there, nullptr, nullptr); });
    for (u32 frame = 0; frame < 6 * DELAY; frame++) {
      Play(1);
      for (s_Player* machine : {&server, &ben}) {
        // Four frames each way make a round trip of 8, so Ben is judged from frame 9 on. The
        // server has moved her itself and is judged from frame 0.
        if (machine == &ben && frame <= 2 * DELAY) continue;  // he may hear of it a little later
        EXPECT_LT(machine->Do([a = ann.id] { return Character(a)->pos; }).DistXY(there), HER_WAY)
            << (machine == &ben ? "for Ben" : "on the server") << ", frame " << frame;
      }
    }
    // The key is still down, so she must have left the spot. Someone frozen there would satisfy
    // the limit above.
    EXPECT_GT(server.Do([a = ann.id] { return Character(a)->pos; }).DistXY(there), 0.3f) << "she walks on";
  }
}

// Its owner is the server's own client, who would hear of it and put it there again.
TEST_F(NetworkGame, AServerMovesDeadFiguresOfItsScriptsAndGoesOn) {
  constexpr u32 FIGURES = 5;  // their group
  const c_Vector3 there{-30, 12, 0};
  Serve("dm");
  server.Do([] { AddFigure(FIGURES, {-30, 8, 0}); });
  const auto find = [] { return GNT_players->FindPlayerBySideGroup(0, FIGURES, 0); };
  Await(server, "the figure", [=] { return find() && find()->IsInPlay(); });
  server.Do([=] {
    // Killed and moved in one Do, so no frame passes in between. The new place is 4 units from
    // where the figure was made, which the limit of 1 below can tell apart.
    find()->character->Kill(nullptr, 0, find()->character->health.Full());
    SC_P_SetPos(find(), &there, nullptr, nullptr);
  });
  Play(5);
  EXPECT_LT(server.Do([=] { return find()->character->pos; }).DistXY(there), 1);
}
