// Two players use their keys and read their screens: talk, help, quarrels, rounds, accidents.
#include "game/characters/camera/camera.h"
#include "game/characters/damage/hit.h"
#include "game/characters/hud/hud.h"
#include "game/core/view_modes.h"
#include "game/level/physics/doors.h"
#include "game/net/rules/maps.h"
#include "game/script/functions/player_weapons.h"
#include "game/script/functions/players.h"
#include "tests/game/net/network_game.h"

namespace {

// Plays whole scenes on a server and the machines of two guests, Ann and Ben, and compares what
// they show. A test sets its scene with Serve, Join and Enter, or with Meet for two on one side,
// then acts through keys (Steps) or damage dealt on the server (Hurt). Play and Await let time
// pass before a result is read, since news has to travel between machines. Code given to Do works
// on the state of the machine it is called for, so players are handed over as ids and looked up
// there.
constexpr u32 RIFLE_ROUNDS = 2, DRESSINGS = 22;
// Damage adds up: the coma test deals 10 and then 110 - 10 = 100 to make her fall.
constexpr float TO_COMA = 110, TO_DEATH = 300;

class TeamPlay : public NetworkGame {
 protected:
  // Ann is a rifleman, and her comrade stands right in front of her.
  void Meet(e_Class comrade) {
    Serve("flag");
    Join(ann);
    Enter(ann, 0);
    Join(ben);
    Enter(ben, 0, comrade);
    // They are 1.2 apart, at x -20 and -18.8, and face each other: PI / 2 looks towards larger x,
    // -PI / 2 towards smaller.
    Put(ann, {-20, 0, 0}, PI / 2);
    Put(ben, {-18.8f, 0, 0}, -PI / 2);
    Play(5);
  }

  void Steps(s_Player& player, std::initializer_list<const char*> steps) {
    for (const char* step : steps) {
      // The pause after a step lets the game take in one key before the next, so that a chat line
      // is open before text is written to it.
      player.Do([step] { program.session->AddStep(step); });
      Play(4);
    }
  }

  void Hurt(s_Player& victim, float damage, const s_Player* attacker = nullptr) {
    // The server deals the damage, and the others learn of it during the Play below. Without an
    // attacker the id is 0. The ids become characters inside the lambda, because the hit needs the
    // server's own.
    server.Do([damage, id = victim.id, by = attacker ? attacker->id : 0] {
      s_GM_pl_hit hit;
      hit.damage = damage;
      hit.attacker = Character(by);
      Character(id)->ApplyDamage(&hit, PL_DAMAGE_WEAPON);
    });
    Play(4);
  }

  void AwaitText(s_Player& player, const char* text) {
    Await(
        player, text, [text] { return program.session->Driver()->HasText(text); }, 300);
  }
};

}  // namespace

TEST_F(TeamPlay, ComradesTalkSupplyEachOtherAndSettleAQuarrel) {
  Meet(RADIOMAN);
  const u32 a = ann.id, b = ben.id;
  Steps(ann, {"key T", "write Hello"});
  AwaitText(ann, " Hello");  // without the letter that opened the line
  Steps(ann, {"key Enter"});
  AwaitText(ben, "Hello");
  Steps(ann, {"key V", "key F1", "key 1"});
  AwaitText(ben, "Yes");

  // Changes her rifle rounds on her own machine. After her call and Ben's click that same machine
  // has to count 80.
  ann.Do([] { Own()->character->inventory.TakeAmmo(RIFLE_ROUNDS, 40, 1); });
  Steps(ben, {"key 5"});
  Steps(ann, {"key J"});
  AwaitText(ben, "Ammunition!");
  Play(20);
  Steps(ben, {"button 1"});
  EXPECT_EQ(ann.Do([] { return Own()->character->inventory.GetAmmo(RIFLE_ROUNDS); }), 80u);

  Hurt(ann, TO_DEATH, &ben);
  // One notch of the wheel picks forgiving, two pick punishing. The click that confirms must not
  // also start her next life, so she is still dead afterwards and needs a second click before she
  // can be hurt again.
  Steps(ann, {"wheel -1", "button 1"});
  AwaitText(ben, "forgave you");
  EXPECT_FALSE(server.Do([a] { return IsAlive(a); })) << "her click was for the menu";
  Steps(ann, {"button 1"});
  Hurt(ann, TO_DEATH, &ben);
  Steps(ann, {"wheel -2", "button 1"});
  AwaitText(ben, "punished");
  EXPECT_FALSE(ann.Do([b] { return IsAlive(b); }));
}

TEST_F(TeamPlay, WhoLiesInComaIsBroughtBackOrGivesUp) {
  Meet(MEDIC);
  const u32 a = ann.id, b = ben.id;
  Steps(ben, {"key 5"});
  // A scratch is enough to let her open the menu. She keeps the key down while she falls, to show
  // that neither this nor F at that moment ends her life.
  Hurt(ann, 10);
  ann.Do([] { Hold(CTL_USE, 1); });
  Play(2);
  EXPECT_TRUE(ann.Do([] { return GM_hud.menus[HUD_MENU_USE].IsOpen(); })) << "she may call the medic";
  Hurt(ann, TO_COMA - 10);
  ann.Do([] { Hold(CTL_USE, 0); });
  Steps(ann, {"key F"});  // as she falls neither is how she gives up
  // A further hit on a body that lies already must not add a second line to the list of kills.
  Hurt(ann, 1);
  EXPECT_EQ(ben.Do([] { return GM_hud.lists[HUD_LIST_KILLS].lines.size(); }), 1u) << "she fell once";
  // Ben has to look down at her, as she lies at his feet.
  ben.Do([] { Own()->character->view.pitch = 0.9f; });
  Play(35);
  Steps(ben, {"button 1"});
  // Being alive isn't enough: she must also have finished standing up before she can walk away
  // below.
  Await(ann, "her waking", [a] { return IsAlive(a) && Own()->character->fallen.stand_up_time <= 0; });
  // One of his six dressings is spent, and Ann's copy of Ben knows it too.
  EXPECT_EQ(ann.Do([b] { return Character(b)->inventory.GetAmmo(DRESSINGS); }), 5u);
  EXPECT_EQ(ben.Do([] { return Own()->score.score; }), 1);

  Steps(ann, {"key S 1.5"});
  Play(50);
  // Others see her walk by her position, while the body is drawn from the hips. Were it left where
  // she fell, the two would lie apart by the way she has walked.
  for (s_Player* machine : {&ben, &server})
    EXPECT_LT(machine->Do([a] {
      c_Vector3 hips;
      Character(a)->GetWorldHipsPos(&hips);
      return hips.DistXY(Character(a)->pos);
    }),
              0.3f)
        << "her body goes with her";

  Hurt(ann, TO_COMA);
  server.Do([a] {
    constexpr c_Vector3 THERE(-14, -8, 0);
    // She is moved while she lies, so the new place has to reach the fallen body on all three
    // machines and not just her position.
    SC_P_SetPos(GNT_players->FindPlayer(a), &THERE, nullptr, nullptr);
  });
  Play(2 * RATE);  // she lies
  for (s_Player* machine : {&server, &ann, &ben})
    EXPECT_LT(machine->Do([a] {
      return Character(a)->GetPos().DistXY({-14, -8, 0});
    }),
              1.5f)
        << "a script has put her there";
  Steps(ann, {"key F"});
  // Beyond x -30 she has started anew: waking where she lay would leave her near x -14.
  Await(
      ben, "her next life", [a] { return IsAlive(a) && Character(a)->pos.x < -30; }, 25);
}

TEST_F(TeamPlay, WhoWatchesHasNoMenuOfHisLastLifeAndGoesOnWhileHeTypes) {
  Meet(MEDIC);
  Hurt(ann, 10);
  ann.Do([] { Hold(CTL_USE, 1); });  // she may call the medic
  Play(2);
  Hurt(ann, TO_DEATH);
  EXPECT_FALSE(ann.Do([] { return GM_hud.menus[HUD_MENU_USE].IsOpen(); }));
  ann.Do([] { GNT_main.client->RequestSideClass(GNT_SIDE_NONE, 0, 0, 0); });
  Play(5);
  Steps(ann, {"key Enter", "key Enter", "key T"});  // through his eyes
  EXPECT_EQ(ann.Do([] { return GAM_options.GetViewMode(); }), GAM_VIEW_FIRST_PERSON);
  // She has a chat line open when the man she watches dies. The view must still leave his eyes.
  Hurt(ben, TO_DEATH);
  EXPECT_EQ(ann.Do([] { return GAM_options.GetViewMode(); }), GAM_VIEW_SPECTATOR);
}

TEST_F(TeamPlay, AMedicReadsWhyHisKitDoesNothing) {
  Meet(MEDIC);
  // Six away from Ann at x -20, which is out of his reach. The 20 damage gives him something to
  // treat.
  Put(ben, {-14, 0, 0}, -PI / 2);
  Hurt(ann, 20);
  Steps(ben, {"key 5"});
  Play(35);
  Steps(ben, {"button 1"});
  AwaitText(ben, "Too far away");

  Put(ben, {-18.8f, 0, 0}, -PI / 2);
  Hurt(ann, TO_DEATH);
  Steps(ben, {"key 5"});
  ben.Do([] { Own()->character->view.pitch = 0.9f; });
  Play(35);
  Steps(ben, {"key F"});
  Play(5);
  // The count is still the six he came with, so trying it on a dead comrade costs nothing.
  EXPECT_EQ(ben.Do([] { return Own()->character->inventory.GetAmmo(DRESSINGS); }), 6u) << "none for the dead";
}

// As a kit of one's own does it.
TEST_F(TeamPlay, AScriptOfTheServerHealsGuests) {
  Meet(MEDIC);
  Hurt(ann, 60);
  // Both lambdas carry her id alone, so the same one can run on any of the machines and ask that
  // machine's copy of her.
  const auto health = [a = ann.id] { return Character(a)->health.Now(); };
  const auto heal = [a = ann.id] { return SC_P_SetHp(GNT_players->FindPlayer(a), 70); };
  EXPECT_EQ(ann.Do(heal), 0) << "her bar would show what she hasn't got";
  Play(2);
  EXPECT_LT(ann.Do(health), 70);
  EXPECT_EQ(server.Do(heal), 1);
  Play(2);
  for (s_Player* machine : {&server, &ann, &ben}) EXPECT_EQ(machine->Do(health), 70);

  // From 70 health this takes her below zero, where the same call on the server may not lift her
  // again.
  Hurt(ann, TO_COMA);
  server.Do(heal);
  Play(2);
  for (s_Player* machine : {&server, &ann, &ben}) EXPECT_LE(machine->Do(health), 0) << "only a medic wakes her";
}

// They reach who lies beside their ground from its edge.
TEST_F(TeamPlay, SoldiersOfTheServerTreatFromAfar) {
  constexpr u32 MEDICS = 5;  // their group
  Serve("flag");
  Join(ann);
  Enter(ann, 0);
  Put(ann, {-20, 0, 0}, 0);
  server.Do([] { AddFigure(MEDICS, {-20, 5.4f, 0}); });
  // Looked up anew at each use, and null until the figure has come into play, which is why the
  // wait tests the pointer first.
  const auto medic = [] { return GNT_players->FindPlayerBySideGroup(0, MEDICS, 0); };
  Await(server, "the medic", [=] { return medic() && medic()->IsInPlay(); });
  Hurt(ann, 30);
  server.Do([=, a = ann.id] { SC_P_Healing(medic(), GNT_players->FindPlayer(a), 0); });
  Await(
      server, "her health", [a = ann.id] { return Character(a)->health.Now() == Character(a)->health.Full(); }, 100);
}

TEST_F(TeamPlay, RoundsAreWonUntilTheResultsShowAndTheNextMapComes) {
  Serve("rounds");
  // The second round won has to end the map.
  Type(server, "mode.roundlimit 2");
  Join(ann);
  Play(1);
  EXPECT_LT(ann.Do([] { return GAM_last_camera.pos; }).Dist({-20, -20, 6}), 0.1f) << "the level's camera";
  Enter(ann, 0);
  Join(ben);
  Enter(ben, 1);
  Play(2);
  const u32 a = ann.id, b = ben.id;

  // Ann is alone on her side, so her coma already decides the round.
  Hurt(ann, TO_COMA, &ben);
  AwaitText(ann, "Red wins the round");
  Await(ben, "the next round", [a] { return IsAlive(a) && GM_MP_classes.GetSidePoints(1) == 1; });
  Play(2);
  Hurt(ann, TO_DEATH, &ben);
  AwaitText(ann, "Best player: *Ben");
  EXPECT_TRUE(
      ann.Do([b] { return GAM_options.GetViewMode() == GAM_VIEW_SPECTATOR && GAM_options.spectator_target == b; }));

  // There may be no mode while maps change, so the pointer is tested before its name.
  Await(ann, "the next map", [] { return GM_MP_running.GetMode() && GM_MP_running.GetMode()->name == "dm"; });
  AwaitOwnPlayer(ann);
  Enter(ann, 0);
  EXPECT_FALSE(ann.Do([] { return GM_hud.IsRoundEndShown(); }));
  for (s_Player* machine : {&server, &ann, &ben}) EXPECT_FALSE(machine->Do([] { return HasPrinted("not respawned"); }));
}

TEST_F(TeamPlay, AComradeInTheDoorwayLetsHerOutAndAnEnemyDoesNot) {
  Meet(RIFLEMAN);
  // With the doors open, Ben alone can bar the way.
  server.Do([] {
    for (c_GNT_Door& door : GNT_doors.doors) door.SetOpenState(1);
  });
  // In the first pass Ben is still the comrade from Meet, in the second he enters again as an
  // enemy.
  for (const u32 side : {0u, 1u}) {
    if (side) Enter(ben, side);
    Put(ben, {-32.9f, 14, 0.05f}, PI / 2);
    Put(ann, {-31.5f, 14, 0.05f}, -PI / 2);
    EXPECT_EQ(server.Do([a = ann.id] {
      c_Vector3 reached;
      return Character(a)->CanMoveTo({-31.5f, 14, 0.05f}, {-34.5f, 14, 0.05f}, 0.1f, &reached);
    }),
              side == 0);
    ann.Do([] { Walk(1); });
    Play(2 * RATE);
    ann.Do([] { Walk(0); });
    Play(5);
    // Ann starts at x -31.5 with Ben at -32.9. Being past -34 means that she went through him,
    // which has to be true for side 0 and false for side 1 on all machines.
    for (s_Player* machine : {&server, &ann, &ben})
      EXPECT_EQ(machine->Do([a = ann.id] { return Character(a)->pos.x; }) < -34, side == 0) << side;
  }
}

TEST_F(TeamPlay, ASlowJeepShovesAndAFastOneKills) {
  Serve("flag");
  Join(ann);
  Enter(ann, 0);
  Join(ben);
  Enter(ben, 1);
  const u32 b = ben.id;
  Seat(ann);
  Put(ben, {-25, -12, 0}, 0);
  Play(25);
  Steps(ann, {"key W 0.9"});
  Play(80);
  // He stood at x -25, so adding 25 gives the way he was pushed: an end at -23 makes 2, within the
  // 0.5 to 5 allowed.
  const float shoved = ben.Do([] { return Own()->character->pos.x; }) + 25;
  EXPECT_TRUE(shoved > 0.5f && shoved < 5) << shoved;
  EXPECT_TRUE(server.Do([b] { return IsAlive(b); }));

  Put(ben, {-12, -12, 0}, 0);
  Steps(ann, {"key W 5"});
  AwaitText(ann, "*Ann killed *Ben");
  // Put at x -12, he may lie less than 4 further on, not be carried along by the jeep.
  EXPECT_LT(ben.Do([] { return Own()->character->pos.x; }), -8) << "where he was hit";
}
