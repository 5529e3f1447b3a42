// Two players on a dedicated server.
#include "game/characters/hud/hud.h"
#include "game/players/who_plays.h"
#include "tests/game/net/network_game.h"

// Each step is done on one machine and looked for on another, so it passes only if the server has
// handed it on.
TEST_F(NetworkGame, PlayersSeeEachOtherWalkAndShootEachOther) {
  Serve("dm");
  Join(ann);
  Enter(ann, 0);
  Join(ben);
  Enter(ben, 0);
  const u32 a = ann.id, b = ben.id;
  EXPECT_EQ(ben.Do([a] { return std::string(Character(a)->GetName()); }), "*Ann") << "she was there before him";
  Put(ann, {-30, 0, 0}, PI / 2);
  Put(ben, {-18, 0, 0}, -PI / 2);
  Play(30);

  ann.Do([] { Walk(1); });
  Await(ben, "Ann coming", [a] { return Character(a)->pos.x > -26; });
  ann.Do([] { Walk(0); });
  Play(30);
  const auto ann_stands = [a] { return Character(a)->pos; };
  // Ann has stopped and 30 frames have passed, so the three machines should agree on her place to
  // within 0.1.
  EXPECT_LT(ben.Do(ann_stands).Dist(ann.Do(ann_stands)), 0.1f);
  EXPECT_LT(server.Do(ann_stands).Dist(ann.Do(ann_stands)), 0.1f);

  // The trigger is let go between shots, so each pull is a new one. The limit of 30 ends the loop
  // if Ben cannot be hit.
  for (u32 shots = 0; shots < 30 && server.Do([b] { return IsAlive(b); }); shots++) {
    ann.Do([] { Trigger(1); });
    Play(3);
    ann.Do([] { Trigger(0); });
    Play(8);
  }
  // The death and both scores have to reach all three machines, not just the server that decides
  // them.
  for (s_Player* machine : {&server, &ann, &ben})
    Await(*machine, "Ben's death and its score", [a, b] {
      const s_GNT_Score &killer = GNT_players->FindPlayer(a)->score, &victim = GNT_players->FindPlayer(b)->score;
      return !IsAlive(b) && killer.kills == 1 && killer.score == 1 && victim.deaths == 1;
    });
  EXPECT_EQ(ann.Do([] { return GM_hud.lists[HUD_LIST_KILLS].lines.size(); }), 1u);

  Await(ben, "the request to press fire", [] { return GNT_main.client->local.press_fire != 0; });
  ben.Do([] { Trigger(1); });
  Play(2);
  ben.Do([] { Trigger(0); });
  Await(ann, "Ben coming back", [b] { return IsAlive(b); });
  // Ordinary play must not produce a single message that the server refuses.
  EXPECT_EQ(server.Do([] { return GNT_main.server->dropped_messages; }), 0u);

  ben.Do([] { GAM_LeaveGame(); });
  Await(ann, "Ben leaving", [b] { return !GNT_players->FindPlayer(b); });
}
