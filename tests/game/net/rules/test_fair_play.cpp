// What keeps a server's game fair: who is thrown out, what a vote does, who hears and sees whom, what one may take.
#include "game/characters/damage/hit.h"
#include "game/characters/hud/hud.h"
#include "game/core/view_modes.h"
#include "game/gui/root.h"
#include "game/menus/multiplayer/limbo_map.h"
#include "game/menus/score_window.h"
#include "game/net/rules/chat_line.h"
#include "game/net/rules/voting.h"
#include "game/script/functions/player_weapons.h"
#include "game/weapons/explosion.h"
#include "game/weapons/items.h"
#include "game/weapons/moving_parts.h"
#include "game/weapons/weapon_system.h"
#include "tests/game/net/network_game.h"

namespace {

// The level from above, as players find it where they choose their class and place.
std::vector<u32> PaintMap(u32 side) {
  // Builds the map in a GUI root of its own, draws that once into a bitmap and returns a copy of
  // the pixels, so two paintings can be compared with !=. The copy is needed because the canvas
  // goes at the end of the function.
  constexpr i32 SIZE = 200;
  c_GUI_Root root(SIZE, SIZE, c_GUI_Style());
  auto* const map = new c_GMENU_LimboMap({.parent = &root, .rect = {0, 0, SIZE, SIZE}});
  map->ShowSide(side, 0);
  const t_GUIB_BitmapRef canvas(new c_GUIB_Bitmap(SIZE, SIZE));
  root.Draw(canvas.get());
  return {canvas->GetPixels(), canvas->GetPixels() + SIZE * SIZE};
}
std::vector<u32> maps[2];  // of both sides, painted before

// Adds to the network game what these tests do again and again: hurting, changing sides and asking
// for a vote. Each helper plays a few frames at its end, so that the other machines can learn of
// it before the test looks at them.
class FairPlay : public NetworkGame {
 protected:
  // The damage is dealt on the server, with the attacker's character as its cause, so that scores
  // and kicks are reckoned as in a fight. In these tests 110 leaves the victim in coma and 300
  // kills at once.
  void Hurt(const s_Player& victim, const s_Player& attacker, float damage) {
    server.Do([=, id = victim.id, by = attacker.id] {
      s_GM_pl_hit hit;
      hit.damage = damage;
      hit.attacker = Character(by);
      Character(id)->ApplyDamage(&hit, PL_DAMAGE_WEAPON);
    });
    Play(4);
  }
  void Kill(const s_Player& victim, const s_Player& killer) { Hurt(victim, killer, 300); }

  // Asks for a side as the player's own machine does. For GNT_SIDE_NONE, which means watching, the
  // class and equipment are made up as for side 0, but the request itself still names no side.
  void Choose(s_Player& player, u32 side) {
    player.Do([side] {
      const s_MSG_SideClassRequest r = TST_SideRequest(Own()->id, side == GNT_SIDE_NONE ? 0 : side);
      GNT_main.client->RequestSideClass(side, r.class_index, r.equipment, r.group);
    });
    Play(10);
  }

  // Ends a running vote first, so that a false result means that this player's new one was refused
  // and not that another stood in its way.
  bool StartsVote(s_Player& player) {
    server.Do([] { GM_MP_voting.End(); });
    Type(player, "mrot.next");
    Play(4);
    return server.Do([] { return GM_MP_voting.kind == VOTE_NEXT_MAP; });
  }
};

}  // namespace

// Her grenade still lies there when the balance or an administrator moves her to those at whom she has thrown it.
TEST_F(FairPlay, WhatSheThrewAtThemIsNoTeamKillOnceSheIsOnTheirSide) {
  Serve("flag", "srv.respinvulner = 0\nsrv.autobalance = 0");
  Join(ann);
  Join(ben);
  constexpr u32 GRENADES = 4;
  // In the first round she throws as an enemy and is moved to Ben's side while the grenade lies
  // there: his death must open no menu for punishing her. In the second she is his friend from the
  // start, and the menu must open. So the expected value is simply friends.
  for (const bool friends : {false, true}) {
    Enter(ann, friends);
    Enter(ben, 1);
    Put(ann, {-20, 0, 0}, 0);
    ann.Do([] { program.session->AddStep("hold grenade"); });
    Await(ann, "her throw", [] {
      static u32 frame;
      // The trigger is up for six frames and down for four, over and over, until one grenade is
      // left. A trigger held all the time would give no new press if the first came too early.
      Trigger(frame++ % 10 > 5);
      return Own()->character->inventory.GetAmmo(GRENADES) == 1;
    });
    ann.Do([] { Trigger(0); });
    Play(2 * RATE);
    // She is moved after the throw, as the side at that moment is what has to count.
    if (!friends) Type(server, FMT_Text("pl.changeside %d 1", ann.id));
    Play(3);
    Put(ben, server.Do([] {
      // The thrown grenade is the item that has both a client and a script on its node. Ben is put
      // right on it. Get() gives null behind the last item, which ends the search.
      for (u32 i = 0; const s_GM_item* const item = GM_items.Get(i); i++)
        if (item->client && item->nod->obj_script) return GM_PartPos(item->body);
      return c_Vector3();
    }),
        0);
    Await(
        ben, "his death", [b = ben.id] { return !IsAlive(b); }, 2 * RATE);
    Play(5);
    EXPECT_EQ(ben.Do([] { return GM_hud.menus[HUD_MENU_TEAMKILL].IsOpen(); }), friends) << "there is nothing to punish";
  }
}

TEST_F(FairPlay, WhoSpoilsTheGameIsThrownOut) {
  constexpr u32 FAR = 4;  // frames to the server
  Serve("flag", "srv.respinvulner = 0\nsrv.autobalance = 0");
  Join(ann);
  Enter(ann, 0);
  // Each case names the setting, the news that the others read, with Ben's number in place of %d,
  // and what he does to deserve it. The functions capture by reference because he joins anew for
  // each case, and ben.id may differ then.
  const struct {
    const char *setting, *news;
    std::function<void()> spoil;
  } cases[] = {
      {"srv.kickteamkill 4", "Ben (%d) kicked for team kills",
       [&] {
         const auto kill = [&] {
           Put(ann, {-20, 0, 0}, 0);
           // The first hit fells her, and the other two strike her as she lies. Together they are
           // still one kill.
           for (const float damage : {110.f, 20.f, 20.f}) Hurt(ann, ben, damage);  // also when she has fallen
         };
         Type(server, "srv.kickteamkill 0");  // off
         Play(3);
         // Three kills while the rule is off must not throw him out, but they are remembered: with
         // the limit back at 4, the next one is 3 + 1 = 4 and is enough.
         for (u32 kills = 0; kills < 3; kills++) kill();
         EXPECT_TRUE(ben.Do([] { return GNT_main.client != nullptr; }));
         Type(server, "srv.kickteamkill 4");
         Play(3);
         kill();
       }},
      {"srv.kickidle 1", "Ben (%d) kicked for being idle",
       [&] {
         // Starts a second short of the minute, so that two seconds of play take him past it: 59 +
         // 2 > 60.
         ben.Do([] { GNT_main.client->local.idle_time = 59; });
         Play(2 * RATE);
       }},
      {"srv.kickhighping 200", "Ben (%d) kicked for high ping",
       [&] {
         // The time with a high ping is set close to its end, which leaves twelve seconds to play.
         // The ping itself is real: it comes from the frames that FAR puts between him and the
         // server.
         server.Do([b = ben.id] { GNT_main.server->FindClientOfPlayer(b)->high_ping_time = 55; });
         Play(12 * RATE);
       }},
  };
  for (const auto& c : cases) {
    JoinFromAfar(ben, FAR);
    Enter(ben, 0);
    Type(server, c.setting);
    Play(3);
    EXPECT_TRUE(ben.Do([] { return GNT_main.client != nullptr; })) << "before he does anything";
    c.spoil();
    // What happens takes FAR frames to travel one way, so several times that must pass before his
    // machine can know that he is out.
    Play(5 * FAR);
    EXPECT_TRUE(ann.Do([news = c.news, b = ben.id] { return HasPrinted(FMT_Text(news, b).c_str()); }))
        << c.setting << " does nothing";
    EXPECT_FALSE(ben.Do([] { return GNT_main.client != nullptr; })) << c.setting << " does not throw him out";
    // Ann stands idle as well and must not be thrown out in the cases that follow. Then Ben leaves
    // whatever is left of his game, so that he can join again.
    Type(server, "srv.kickidle 0");
    ben.Do([] { GAM_LeaveGame(); });
  }
}

TEST_F(FairPlay, HalfOfTheVoicesDecideAndVotesHaveTheirPause) {
  Serve("flag", "srv.respinvulner = 0\nsrv.autobalance = 0\nsrv.voting.clninterval = 2");
  Join(ann);
  Join(ben);
  // With a pause of 2 seconds Ann gets her first vote and is refused the second. Ben, who has not
  // asked yet, is not held up by her pause, and after two seconds she may ask again.
  EXPECT_TRUE(StartsVote(ann));
  EXPECT_FALSE(StartsVote(ann)) << "no pause between two votes of one player";
  EXPECT_TRUE(StartsVote(ben)) << "the pause is each player's own";
  Play(2 * RATE);
  EXPECT_TRUE(StartsVote(ann)) << "the pause does not end";
  Type(server, "srv.voting.clninterval 60");
  Play(3);
  // Ben's last vote is two seconds old and was started under the old pause. Raising the setting to
  // 60 must not lengthen a pause that has begun.
  EXPECT_TRUE(StartsVote(ben));
  ben.Do([] { GAM_LeaveGame(); });
  Play(2 * RATE);
  // Ben has now left with a pause of 60 seconds, and both play from the same machine's address.
  // The pause must hold for him when he returns but not for Ann.
  EXPECT_TRUE(StartsVote(ann)) << "she waits for somebody else behind her address";
  Join(ben);
  EXPECT_FALSE(StartsVote(ben)) << "joining anew ends the pause";

  // Without any voice nothing is decided, 1 of 3 is less than half, and 1 of 2 is exactly half and
  // passes. The case that kicks him stands last, since he is on his way out after it.
  const struct {
    u32 yes, no;
    bool kicked;
  } cases[] = {{0, 0, false}, {1, 2, false}, {1, 1, true}};
  for (const auto& c : cases)
    EXPECT_EQ(server.Do([yes = c.yes, no = c.no, b = ben.id] {
      // A new number for each vote, counted on from 100, keeps the pause of one starter from
      // blocking the next case.
      static u32 starter = 100;  // no pause holds for him yet
      GM_MP_voting.End();
      GM_MP_voting.Start(starter++, b, VOTE_KICK, &b, sizeof b);
      for (u32 voice = 0; voice < yes + no; voice++)
        GM_MP_voting.OnClientChoice(100 + voice, {voice < yes ? u8{VOTE_YES} : u8{VOTE_NO}});
      // The first End() clears away what was there before; this one counts the voices and carries
      // out the result, which shows as a running kick timer.
      GM_MP_voting.End();
      return GNT_main.server->FindClientOfPlayer(b)->kick_timer > 0;
    }),
              c.kicked)
        << "a vote with " << c.yes << " for it and " << c.no << " against it";
}

TEST_F(FairPlay, EnemiesAndTheDeadLearnNothing) {
  Serve("flag", "srv.respinvulner = 0\nsrv.autobalance = 0\nsrv.chatdead = 0");
  Join(ann);
  Enter(ann, 0);
  Join(ben);
  ben.Do([] { GAM_chat_to_console = 1; });
  // Who hears a line depends on whether Ann lives, whether she writes to her team, and whether Ben
  // is on her side. The last two columns give the answer for Ben as friend and as enemy.
  const struct {
    const char* rule;
    bool dead, to_team, friend_hears, enemy_hears;
  } chat[] = {{"the living talk to all", false, false, true, true},
              {"team chat stays in the team", false, true, true, false},
              {"the dead don't talk to the living", true, false, false, false}};
  // Numbers the lines through both rounds, so that HasPrinted() can't take an earlier line for the
  // one just sent.
  u32 said = 0;
  for (const u32 side : {0, 1}) {  // of Ben
    const bool friends = side == 0;
    SCOPED_TRACE(friends ? "Ben is her friend" : "Ben is her enemy");
    Enter(ben, side);
    Put(ann, {-20, 0, 0}, PI / 2);
    Put(ben, {-10, 0, 0}, 0);
    Play(5);
    EXPECT_EQ(ann.Do([] { return GM_hud.radar.items.size(); }), friends ? 1u : 0u) << "the radar shows friends alone";
    // Both maps are painted while Ben stands at x = -10 and again when he is at x = 10. Nothing
    // else is moved in between, so a difference means that his place is shown.
    ann.Do([] {
      maps[0] = PaintMap(0);
      maps[1] = PaintMap(1);
    });
    Put(ben, {10, 0, 0}, 0);
    EXPECT_EQ(ann.Do([] { return PaintMap(0) != maps[0]; }), friends) << "the map shows friends alone";
    // As a friend he doesn't belong on the other side's map, and as an enemy he would belong there
    // but she must not learn it. So this holds in both rounds.
    EXPECT_FALSE(ann.Do([] { return PaintMap(1) != maps[1]; })) << "the enemy's map shows nobody";

    for (const auto& c : chat) {
      // She dies by her own hand, so that no score of Ben's is touched. It has to be the last row,
      // because the two before it need her alive, and the check on whom she watches follows from
      // it.
      if (c.dead) Kill(ann, ann);
      ann.Do([line = ++said, team = c.to_team] {
        GNT_main.client->SendChat(Own()->id, FMT_Text("line %d", line).c_str(), team);
      });
      Play(4);
      EXPECT_EQ(ben.Do([line = said] { return HasPrinted(FMT_Text("line %d", line).c_str()); }),
                friends ? c.friend_hears : c.enemy_hears)
          << c.rule;
    }

    Play(5 * RATE);
    ann.Do([] { Hold(CTL_LEFT, 1); });
    bool watches_ben = false;
    // The key may move her from one target to another, so it is enough that Ben is the target
    // after any of the three frames.
    for (u32 frame = 0; frame < 3; frame++) {
      Play(1);
      watches_ben |= ann.Do([b = ben.id] { return GAM_options.spectator_target == b; });
    }
    ann.Do([] { Hold(CTL_LEFT, 0); });
    EXPECT_EQ(watches_ben, friends) << "the dead watch friends alone";
  }
}

// The balance or an administrator moves her.
TEST_F(FairPlay, WhoWaitsForTheNextRoundWatchesHisSide) {
  Serve("rounds", "srv.respinvulner = 0\nsrv.autobalance = 0");
  // A living figure on side 0 gives Ann somebody to watch when she is sent back to a side that has
  // no other player.
  server.Do([] { AddFigure(0, {-21, 5, 0}); });
  // Ben comes first, on side 1, and then Ann on side 0.
  for (const u32 side : {1, 0}) {  // she enters, too, though both sides stand already
    s_Player& player = side ? ben : ann;
    Join(player);
    Enter(player, side);
  }
  const auto watches = [](u32 id) {
    return GAM_options.GetViewMode() == GAM_VIEW_SPECTATOR && GAM_options.spectator_target == id;
  };
  Play(5);
  Kill(ann, ann);
  Type(server, FMT_Text("pl.changeside %d 1", ann.id));
  Await(
      ann, "her new comrade", [=, b = ben.id] { return watches(b); }, RATE);
  Type(server, FMT_Text("pl.changeside %d 0", ann.id));
  // The second condition compares the target with itself, so what it adds is that she is still in
  // the spectator's view. Together they say that she watches, but no longer Ben.
  Await(
      ann, "the figure", [=, b = ben.id] { return !watches(b) && watches(GAM_options.spectator_target); }, 10);
  Await(
      ann, "her keys", [] { return GM_manager.CanSwitchSpectatorTarget(); }, 5 * RATE);
}

// Each of the two has supplies for the other.
TEST_F(FairPlay, SuppliesEarnOnePointAtMostNoneWithEnemiesAndComeToAnEnd) {
  constexpr u32 RIFLE = 22, SUPPLIES = 23;
  Serve("flag", "srv.respinvulner = 0\nsrv.autobalance = 0");
  for (s_Player* player : {&ann, &ben}) {
    Join(*player);
    Enter(*player, 0, RADIOMAN);
  }
  // Ben is her friend in the first round and her enemy in the second. The score must be 1 after
  // both: one point for the whole refill, and none more for helping an enemy.
  for (const u32 side : {0, 1}) {
    Enter(ben, side, RADIOMAN);
    Put(ann, {-20, 0, 0}, 0);
    Put(ben, {-20, 2, 0}, 0);
    server.Do([b = ben.id] {
      Character(b)->inventory.GiveWeapon(RIFLE, false);
      // Emptied after the weapon is given, so that every round he has later comes from her
      // supplies.
      std::ranges::fill(Character(b)->inventory.ammo, 0);
    });
    ann.Do([b = ben.id] { SC_P_AmmoRefill(Own(), GNT_players->FindPlayer(b)); });
    Play(5);
    EXPECT_EQ(server.Do([a = ann.id] { return GNT_main.server->FindSrvPlayer(a)->score.score; }), 1) << side;
    const auto ammo = server.Do([b = ben.id] { return std::to_array(Character(b)->inventory.ammo); });
    // More than one kind of ammunition must have come, and still it was one point. The enemy in
    // the second round is supplied too.
    EXPECT_GT(std::ranges::count_if(ammo, [](i32 rounds) { return rounds > 0; }), 1) << side;
    // Supplies don't refill supplies; otherwise two radiomen could keep each other going without
    // end.
    EXPECT_EQ(ammo[SUPPLIES], 0) << side;
  }
}

TEST_F(FairPlay, ClassesVehiclesAndPlacesAreForWhoMayHaveThem) {
  constexpr u32 RANK = 3;
  Serve("flag", "srv.respinvulner = 0\nsrv.autobalance = 0\nsrv.rpg = 1\nsrv.vehiclesdisabled = 1");
  Join(ann);
  Enter(ann, 0);
  Join(ben);
  Enter(ben, 0);
  server.Do([] { GM_MP_classes.classes[MEDIC].required_rank = RANK; });
  // One rank below the needed one, and then just that rank: 2 is refused and 3 accepted. She is
  // alive, so an accepted request shows as a wanted change.
  for (const u32 rank : {RANK - 1, RANK}) {
    server.Do([rank, a = ann.id] { GNT_main.server->FindSrvPlayer(a)->score.rank = rank; });
    Enter(ann, 0, MEDIC);
    Play(3);
    EXPECT_EQ(server.Do([a = ann.id] { return GNT_main.server->FindSrvPlayer(a)->change.wanted != 0; }), rank >= RANK)
        << "a class needs its rank, " << rank << " of " << RANK;
  }

  // Her own machine asks to enter in both rounds, and what counts is whether the server has let
  // her.
  for (const int forbidden : {1, 0}) {
    Type(server, FMT_Text("srv.vehiclesdisabled %d", forbidden));
    Play(3);
    ann.Do([] { Own()->character->link.EnterVehicle(GM_vehicles.Get(0), 0, 1); });
    Play(5);
    EXPECT_EQ(server.Do([a = ann.id] { return Character(a)->link.type == PL_LINK_VEHICLE; }), !forbidden)
        << "vehicles, forbidden: " << forbidden;
  }

  // The two stand at one end of the row and then at the other, so that a choice which merely
  // favours some place would fail in one of the rounds.
  for (const u32 beside : {0, 5}) {  // of the places in a row of six
    const auto place = [](u32 nth) { return GM_MP_resp_groups.groups.at(0)->points.at(nth); };
    Put(ann, server.Do([=] { return place(beside).position; }), 0);
    Put(ben, server.Do([=] { return place(beside).position + c_Vector3(2, 0, 0); }), 0);
    Play(5);
    EXPECT_GT(server.Do([] {
      float nearest = 100;
      // The choice may differ from call to call, so the worst of fifty is judged.
      for (u32 i = 0; i < 50; i++) {
        const s_GM_MP_RespPoint* const chosen = GM_MP_resp_groups.ChoosePoint(GM_MP_resp_groups.groups.at(0).get());
        nearest = std::min(nearest, GNT_main.server->GetNearestPlayerDistance(chosen->position));
      }
      return nearest;
    }),
              5)
        << "players appear far from others";
  }
  EXPECT_GT(server.Do([a = ann.id] {
    s_GM_MP_RespGroup crowded;
    for (u16 nth = 0; nth < 8; nth++) {
      // Place 0 is 30 away from her and the places 1 to 7 are as many units away as their number.
      // A result above 20 therefore means that place 0 was taken all fifty times.
      crowded.points.push_back({.position = Character(a)->GetPos() + c_Vector3(0, nth ? nth : 30.0f, 0)});
      for (std::vector<u16>& order : crowded.orders) order.push_back(nth);
    }
    float nearest = 100;
    for (u32 i = 0; i < 50; i++)
      nearest = std::min(nearest, GM_MP_resp_groups.ChoosePoint(&crowded)->position.Dist(Character(a)->GetPos()));
    return nearest;
  }),
            20)
      << "nobody appears beside others while one place is far away";

  // Each row lets the later rules speak against the winner: 5 points beat 4 in spite of 1 kill
  // against 9, and 2 kills beat 1 in spite of 9 deaths against none.
  const struct {
    const char* rule;
    s_GNT_Score ann, ben;
  } cases[] = {{"by points", {.kills = 1, .score = 5}, {.kills = 9, .score = 4}},
               {"then by kills", {.kills = 2, .deaths = 9, .score = 5}, {.kills = 1, .score = 5}},
               {"then by deaths", {.kills = 2, .deaths = 1, .score = 5}, {.kills = 2, .deaths = 2, .score = 5}}};
  for (const auto& c : cases)
    for (const bool ann_leads : {true, false})
      EXPECT_EQ(ann.Do([first = ann_leads ? c.ann : c.ben, second = ann_leads ? c.ben : c.ann, a = ann.id, b = ben.id] {
        GNT_main.client->FindPlayer(a)->score = first;
        GNT_main.client->FindPlayer(b)->score = second;
        c_GMENU_ScoreWindow window(600, 400);
        window.Render();
        return window.GetContent().tables.at(0).own_row;
      }),
                ann_leads ? 0u : 1u)
          << "the best stands first: " << c.rule;

  const auto shows = [&](const char* wanted) {
    for (s_Player* machine : {&server, &ann, &ben})
      EXPECT_EQ(machine->Do([b = ben.id] {
        const s_GNT_Score& score = GNT_main.client->FindPlayer(b)->score;
        return FMT_Text("%d points, %d kills, %d deaths", score.score, score.kills, score.deaths);
      }),
                wanted)
          << "a restart clears the scores";
  };
  // The second restart meets the 5 points, 4 kills and 3 deaths that the first round has given him
  // on the server, so it shows that real scores are cleared on all three machines.
  for (u32 round = 0; round < 2; round++) {
    Type(server, "mrot.restartmap");
    Play(10);
    shows("0 points, 0 kills, 0 deaths");
    server.Do([b = ben.id] {
      s_GNT_SrvPlayer* const player = GNT_main.server->FindSrvPlayer(b);
      player->AddScore(5);
      player->AddKills(4);
      player->AddDeaths(3);
    });
    Play(3);
    shows("5 points, 4 kills, 3 deaths");
  }
}

TEST_F(FairPlay, WhoLeavesAFightComesBackLikeTheDead) {
  const auto scores = [&] {
    std::string all;
    for (const s_Player* player : {&ann, &ben})
      all += server.Do([id = player->id] {
        const s_GNT_Score& score = GNT_main.server->FindSrvPlayer(id)->score;
        return FMT_Text("%d points, %d kills, %d deaths; ", score.score, score.kills, score.deaths);
      });
    return all;
  };
  // He asks for a side and must stay dead with the request to press fire standing under his own
  // number. Enter() then brings him back into play for what follows.
  const auto expect_fire_key = [&] {
    Choose(ben, 0);
    EXPECT_TRUE(ben.Do([id = ben.id] { return !IsAlive(id) && GNT_main.client->local.press_fire == id; }));
    Enter(ben, 0);
  };
  Serve("dm");
  Join(ann);
  Enter(ann, 0);
  Join(ben);
  Enter(ben, 0);
  Choose(ben, GNT_SIDE_NONE);
  EXPECT_EQ(scores(), "0 points, 0 kills, 0 deaths; 0 points, 0 kills, 0 deaths; ") << "unhurt he has only gone";
  expect_fire_key();

  // Ann has only wounded him, but as he leaves the game she gets the point and the kill and he the
  // death. It is read after he has joined again, so his death must also outlast the visit.
  Hurt(ben, ann, 10);
  ben.Do([] { GAM_LeaveGame(); });
  Play(5);
  Join(ben);
  EXPECT_EQ(scores(), "1 points, 1 kills, 0 deaths; 0 points, 0 kills, 1 deaths; ") << "she has hit him last";
  expect_fire_key();
}

// In this mode the dead get their next life at once, and nobody is asked to press fire.
TEST_F(FairPlay, WhoLeavesAFightComesBackAtOnceWhereTheDeadDo) {
  server.Do([] {
    // Replaces the mode's script before Serve() loads it. The && binds closer than the ||, so the
    // condition on w4 belongs to MODE_KILLED alone, and the other two events lead straight to a
    // new life.
    program.Put("ini/mp/modes/flag.c", R"(
      #include "teams.h"
      int OnEvent(s_GM_MP_ModeEvent *e) {
        if (e->code == MODE_INIT) InitTeams();
        if (e->code == MODE_KILLED && !e->w4 || e->code == MODE_DIED_IN_COMA || e->code == MODE_WANTS_TO_PLAY)
          SC_MP_RespawnPlayer(e->w1, SC_MP_RespawnGroup_GetFromPlayer(e->w1));
        return 1;
      }
    )");
  });
  Serve("flag", "srv.respinvulner = 0\nsrv.autobalance = 0");
  Join(ann);
  Enter(ann, 0);
  Join(ben);
  u32 side = 1;
  Enter(ben, side);
  for (const float damage : {0, 10, 110})  // unhurt, wounded, in coma
    for (const bool watches : {false, true}) {
      if (damage > 0) Hurt(ben, ann, damage);
      if (watches) Choose(ben, GNT_SIDE_NONE);
      // The side flips on each of the six passes, starting from 1: 0, 1, 0, 1, 0, 1. So he asks
      // for the enemy's side each time, whether he comes from the fight or from watching.
      Choose(ben, side = 1 - side);
      for (const int down : {1, 0}) {
        ben.Do([down] { Trigger(down); });
        Play(10);
      }
      EXPECT_TRUE(ben.Do([side, b = ben.id] { return IsAlive(b) && Own()->info.side == side; }))
          << "with " << damage << " of damage, " << (watches ? "after watching" : "straight to the enemy");
    }

  // Both are on side 0 now. With the balance switched on, his death is the moment at which he is
  // moved, which makes it one against one.
  Enter(ben, 0);
  Type(server, "srv.autobalance 1");
  Kill(ben, ann);
  Play(RATE);
  EXPECT_TRUE(ben.Do([b = ben.id] { return IsAlive(b) && Own()->info.side == 1; })) << "the sides are kept even";

  Choose(ben, GNT_SIDE_NONE);
  // The mode gives him a life while he has no side. The choice that follows must find him in play
  // and not leave him waiting for another event of the mode.
  server.Do([b = ben.id] { SC_MP_RespawnPlayer(b, GM_MP_resp_groups.GetDefaultForSide(1)); });
  Choose(ben, 1);
  EXPECT_TRUE(ben.Do([b = ben.id] { return IsAlive(b); })) << "the mode has let him in while he watched";
}

TEST_F(FairPlay, WhoLiesInComaAtTheEndOfARoundHasDied) {
  Serve("rounds", "srv.respinvulner = 0\nsrv.autobalance = 0");
  Join(ann);
  Enter(ann, 0);
  Join(ben);
  Enter(ben, 1);
  // Enough to fell her, but not a death yet: the score stays at 0 until the round ends without
  // help.
  Hurt(ann, ben, 110);
  const auto lists = [](u32 id) {
    const s_GNT_Score& score = GNT_main.server->FindSrvPlayer(id)->score;
    return FMT_Text("%d %d", score.kills, score.deaths);
  };
  EXPECT_EQ(server.Do([=, a = ann.id] { return lists(a); }), "0 0") << "a medic could help";
  server.Do([] {
    // A blast wide enough for everybody is queued in the last moment of the old round, with no
    // frame played before the restart. If it were carried over, both would be dead when the new
    // round is looked at.
    s_GM_explosion late;
    late.radius = 1000;
    late.damage = 10000;
    GM_weapons.AddEffect(late);
  });
  Type(server, "mrot.restartround");
  Play(3);
  // The restart turns her coma into a death for her and a kill for Ben.
  EXPECT_EQ(server.Do([=, a = ann.id, b = ben.id] { return lists(a) + ", " + lists(b); }), "0 1, 1 0");
  EXPECT_TRUE(server.Do([a = ann.id, b = ben.id] { return IsAlive(a) && IsAlive(b); }))
      << "the blast was the old one's";
}
