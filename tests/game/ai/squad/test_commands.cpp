// The player's side of commanding: keys, the weapon that he puts away for it, the cards, what is said.
#include <set>

#include "game/characters/damage/hit.h"
#include "game/characters/hud/hud.h"
#include "game/characters/speech/generated_speech.h"
#include "game/net/core/network_game.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/vehicles/vehicle.h"
#include "game/weapons/weapon.h"
#include "tests/game/ai/squad/drill.h"

namespace {

// Plays the part of a player who commands a squad: keys are pressed for him, and the checks read
// the orders, the bodies, the speech and the last drawn frame. A test usually places people with
// Put, gives a command by key or straight through team_cmd, and then lets game time run with Wait,
// Frames or Within until the outcome can be read. Game objects are reached through globals, so
// what one step changes is still there for the next, and many checks first assert the state from
// which the real question starts. The helpers below shorten the common steps: asking what he
// holds, bringing somebody down, counting drawn heads.
c_GM_player_pc_teamcmd& Orders() { return Person("player").team_cmd; }
// Empty hands give 0, so that callers can compare with a weapon's id without testing for null.
u32 InHand() { return Person("player").GetCurWeapon() ? Person("player").GetCurWeapon()->type->id : 0; }

// The damage is taken from the health he has at this moment, one point above it: with 40 left the
// hit is 41. One call is therefore enough for a wounded man as well as for one at full health.
void Shoot(const char* victim) {
  s_GM_pl_hit hit;
  hit.damage = Person(victim).health.Now() + 1;
  Person(victim).ApplyDamage(&hit, PL_DAMAGE_WEAPON);
}

// Heads of that size in the last frame: 64 on a card, 20 in the row beside the health.
long CountHeads(const c_SoftDriver& screen, float size) {
  // Edges are floats, so the width may be off by anything below one: 63.5 still counts as 64. The
  // texture's name is needed too, as other things may be drawn just as wide.
  return std::ranges::count_if(screen.Log(), [size](const s_DrawRec& drawn) {
    return drawn.texture.find("_icon") != std::string::npos && std::fabs(drawn.right - drawn.left - size) < 1;
  });
}

TEST_F(Drill, PointingFindsPlacesAndEnemiesAndTheWeaponComesBack) {
  EXPECT_TRUE(Within(3, [this] { return Screen().HasText("point at the ground"); })) << "the first lesson";
  // The key is let go after three different times, to catch the rifle in different stages of being
  // put away. Whenever that happens, it has to be back in his hands two seconds later.
  for (const float held : {0.2f, 0.36f, 1.5f}) {
    Press(CTL_TEAM_COMMAND, held);
    Wait(2);
    EXPECT_EQ(InHand(), RIFLE) << held;
  }
  Put("enemy1", {0, -20, 0});
  Put("enemy2", {10, 8, 0});
  // Ben stands on the line x = 0, five metres nearer than enemy1, so the first view below has to
  // pass him to find the enemy.
  Put("ben", {0, -25, 0});
  Hold(CTL_AIM, 1);
  Frames(2);
  Hold(CTL_TEAM_COMMAND, 1);
  Wait(1);
  // Enemy2 stands at x = 10 and the point lies at x = 10.5: pointing need not be exact to pick an
  // enemy.
  const c_Vector3 through_ben{0, -20, 1.2f}, half_a_metre_beside_him{10.5f, 8, 1.4f}, beyond_the_ground{-41, -45, 0};
  // The third and fourth views are only about a metre apart on the ground, yet one is a place to
  // go to and the other is not. The last looks into the sky, where there is nothing to pick.
  const std::pair<c_Vector3, u32> views[] = {{through_ben, TEAMTARGET_ENEMY},
                                             {half_a_metre_beside_him, TEAMTARGET_ENEMY},
                                             {{1, -28.5f, 0}, TEAMTARGET_PLACE},
                                             {{0, -29.5f, 0}, TEAMTARGET_UNREACHABLE},
                                             {beyond_the_ground, TEAMTARGET_UNREACHABLE},
                                             {{0, 0, 30}, TEAMTARGET_NONE}};
  for (const auto& [point, kind] : views) {
    LookAt(point);
    Frames(3);
    // Three frames have passed since the first look, so the view is set once more. The frame whose
    // result is read then starts with the view on the point.
    LookAt(point);
    Frames(1);
    EXPECT_EQ(Orders().target_kind, kind) << point.x << " " << point.y;
  }
  // The player was aiming before he began to point: that is no order.
  EXPECT_TRUE(WholeSquad([](const c_GM_pl_ai& ai) { return ai.team_cmd.mode == AI_TEAM_ASKS; }));
  Hold(CTL_AIM, 0);
  Hold(CTL_TEAM_COMMAND, 0);
  Wait(1);

  // The fire key gives the order below. The count is kept to show at the end that this press has
  // not fired the rifle as well.
  const u32 rounds = Person("player").inventory.GetWeapon(RIFLE)->rounds[0];
  // Enemy1 stood at y = -20 on the line x = 0, before the spot that is ordered next. He is moved
  // behind it, so that the order is for a place and not for him.
  Put("enemy1", {0, 30, 0});
  Order(CTL_FIRE, {0, -9.5f, 0});
  EXPECT_GT(Person("player").speech.busy_time, 0);
  EXPECT_TRUE(HasOrder(TEAMCMD_MOVE));
  // The null is in the set from the start, so an insertion fails in both bad cases: a member
  // without a hideout, and two members who were given the same one.
  std::set<const c_GM_Hideout*> places{nullptr};
  for (const char* member : SQUAD) EXPECT_TRUE(places.insert(Mind(member).team_cmd.hideout).second) << member;
  // The negation asks for at least one member who speaks, not for all of them.
  EXPECT_TRUE(Within(2, [] { return !WholeSquad([](auto& ai) { return ai.player->speech.busy_time <= 0; }); }));
  EXPECT_TRUE(Within(3, [] { return InHand() == RIFLE; }));
  EXPECT_EQ(Person("player").inventory.GetWeapon(RIFLE)->rounds[0], rounds);
}

TEST_F(Drill, WhoIsSentWhereNobodyCanStandGoesAsNearAsHeCan) {
  Put("player", {20, 0, 0});
  // They keep their spacing in y and are only shifted, so that nobody is put into somebody else.
  for (const char* member : SQUAD) Put(member, {18, Person(member).pos.y + 25, 0});
  Order(CTL_FIRE, {43, 0, -1.3f});  // in the river
  ASSERT_TRUE(HasOrder(TEAMCMD_MOVE));
  // They start at x = 18, so passing 29 proves at least eleven metres of way towards a point that
  // none of them can reach.
  EXPECT_TRUE(Within(20, [] { return WholeSquad([](auto& ai) { return ai.player->pos.x > 29; }); }));
}

TEST_F(Drill, WhoIsToChargeSomebodyAcrossTheRiverGoesToItsBank) {
  for (const char* member : SQUAD) Put(member, {18, Person(member).pos.y + 25, 0});
  Put("enemy1", {54, 0, 0});
  // The charge is given straight to the command, without pointing, so that the test does not
  // depend on what can be picked across the river.
  Orders()._Cmd(TEAMCMD_CHARGE, nullptr, &Person("enemy1"));
  // A charge that cannot reach its enemy has to turn into holding; the position checked next tells
  // that they went to the water first and did not give up where they started.
  EXPECT_TRUE(Within(30, [] { return HasOrder(TEAMCMD_HOLD); }));
  EXPECT_TRUE(WholeSquad([](auto& ai) { return ai.player->pos.x > 35; }));
}

TEST_F(Drill, WhoChargesStaysWhereHeIsOnceHisEnemyIsGone) {
  const auto remove = [](const char* enemy) { GNT_main.client->RemovePlayer(Person(enemy).gnt_player, 0); };
  // The two enemies end differently: enemy1 is removed from the game altogether, enemy2 is shot.
  // The charge must cope with both, as each member's order refers to that enemy.
  for (const auto& [enemy, end] :
       {std::pair<const char*, void (*)(const char*)>{"enemy1", remove}, {"enemy2", Shoot}}) {
    Orders()._Cmd(TEAMCMD_CHARGE, nullptr, &Person(enemy));
    Wait(2);
    end(enemy);
    ASSERT_TRUE(Within(4, [] { return WholeSquad([](auto& ai) { return ai.team_cmd.type == TEAMCMD_HOLD; }); }));
    Wait(0.2f);
    // His place is read a moment after the order has changed to holding. Six metres of drift are
    // allowed for slowing down and for finding a stand; running on to where the enemy was would
    // exceed that.
    const float there = Person("medic").pos.y;
    Wait(4);
    EXPECT_LT(Person("medic").pos.y, there + 6) << enemy;
    // Holding is itself a main task, so an id of 0 would mean that he was left with nothing to do.
    EXPECT_TRUE(WholeSquad([](auto& ai) { return ai.main_task.id != 0; })) << enemy;
  }
}

TEST_F(Drill, WhoIsInTheRiverFindsBackToTheLand) {
  Put("ben", {43, 0, -1.3f});
  CallToFollow();
  // Ben starts at x = 43 in the water, so a value below 38 means that he has climbed out on the
  // near side.
  EXPECT_TRUE(Within(20, [] { return Person("ben").pos.x < 38; }));
}

TEST_F(Drill, TheSquadLeavesTheEnemyInPeaceUntilTheFightBegins) {
  // Each entry is a way in which a fight can start. They run in turn on a fresh level, because a
  // fight once begun would make the quiet part of the next entry fail.
  const std::pair<const char*, std::function<void()>> beginnings[] = {
      {"an order",
       [this] {
         // The point is 1.2 metres above the spot where enemy1 is put, so it lies on his body and
         // not on the ground.
         Order(CTL_FIRE, {0, -12, 1.2f});
       }},
      {"a wound",
       [] {
         const s_GM_pl_hit hit{.damage = 1};
         Person("enemy1").ApplyDamage(&hit, PL_DAMAGE_WEAPON);
       }},
  };
  for (const auto& [name, begin] : beginnings) {
    c_GM_player& enemy = Person("enemy1");
    // So much health keeps him alive through all the shooting, and Restore then fills it up to the
    // new maximum.
    enemy.health.SetFull(100000);
    enemy.health.Restore();
    Put("enemy1", {0, -12, 0});
    for (const char* member : SQUAD) {
      // They can see and already know of him, so their silence during the eight seconds is
      // restraint and not ignorance.
      Mind(member).props.flags &= ~AI_PROP_NO_SIGHT;
      Mind(member).situation.UpdateEnemy(enemy.gnt_player);
    }
    // The wound that starts the second fight takes one point itself. From 100000 it leaves 99999,
    // which is not below the limit, so only further damage counts as the squad's fire.
    const auto suffers = [&] { return enemy.health.Now() < enemy.health.Full() - 1; };
    EXPECT_FALSE(Within(8, suffers)) << name;
    begin();
    EXPECT_TRUE(Within(20, suffers)) << name;
    ASSERT_EQ(Stop(), EXIT_GOOD);
    SetUp();
  }
}

TEST_F(Drill, HeReadsHowToAttackAsSoonAsTheFightBegins) {
  // The first lesson has to be on the screen before the wound; otherwise the change to the next
  // one would not be shown.
  ASSERT_TRUE(Within(3, [this] { return Screen().HasText("point at the ground"); }));
  const s_GM_pl_hit hit{.damage = 1};
  Person("enemy1").ApplyDamage(&hit, PL_DAMAGE_WEAPON);
  EXPECT_TRUE(Within(3, [this] { return Screen().HasText("cover fire"); }));
}

TEST_F(Drill, AFewStepsToCoverEndInHoldingIt) {
  Put("ben", {-3, -15, 0});
  Put("medic", {0, -16, 0});
  Put("carrier", {4, -15.3f, 0});
  Order(CTL_FIRE, {0, -9.5f, 0});
  ASSERT_TRUE(HasOrder(TEAMCMD_MOVE));
  EXPECT_TRUE(Within(10, [] { return HasOrder(TEAMCMD_HOLD); }));
  // The hideout he moved to must be the very one named in his order, so turning to holding has not
  // made him choose another.
  EXPECT_TRUE(WholeSquad([](const c_GM_pl_ai& ai) { return ai.move.hideout == ai.team_cmd.hideout; }));
}

TEST_F(Drill, WhoFollowsLeavesRoomForTheOthers) {
  Put("player", {-30, -5, 0});  // far from all cover
  // They start side by side, a metre apart and equally far away, so they arrive nearly together
  // and would crowd the same spot.
  const c_Vector3 places[] = {{-31, 10, 0}, {-30, 10, 0}, {-29, 10, 0}};
  for (u32 i = 0; i < 3; i++) Put(SQUAD[i], places[i]);
  CallToFollow();
  const c_GM_player& me = Person("player");
  ASSERT_TRUE(Within(
      15, [&] { return WholeSquad([&](auto& ai) { return ai.move.IsIdle() && ai.player->pos.Dist(me.pos) < 5; }); }));
  // The remainder closes the circle: 0 with 1, 1 with 2, 2 with 0. Every pair is compared once.
  for (u32 i = 0; i < 3; i++) EXPECT_GT(Person(SQUAD[i]).pos.Dist(Person(SQUAD[(i + 1) % 3]).pos), 1) << SQUAD[i];
}

TEST_F(Drill, TheSquadComesToWhoStandsBehindAWall) {
  const c_Vector3 in_the_hut{-13.5f, -23.6f, 0.1f};  // two metres from them lies the wall
  Put("player", in_the_hut);
  // They stand at y = -10, -8 and -6, more than thirteen metres from him, so none of them is near
  // enough at the start to pass by standing still.
  for (u32 i = 0; i < 3; i++) Put(SQUAD[i], {-13.5f, -10 + 2 * static_cast<float>(i), 0});
  CallToFollow();
  EXPECT_TRUE(Within(30, [&] { return WholeSquad([&](auto& ai) { return ai.player->pos.Dist(in_the_hut) < 6; }); }));
}

TEST_F(Drill, WhoHoldsAPlaceReturnsToItFromABodyUnlessAScriptPutsHimElsewhere) {
  const c_GM_player& ben = Person("ben");
  const c_Vector3 place{-20, 0, 0}, elsewhere{20, 12, 0};
  Put("ben", place);
  Mind("ben").team_cmd.SetMode(AI_TEAM_JOINED);
  Wait(2);
  c_GM_player& body = Person("enemy1");
  Put("enemy1", {-20, 12, 0});
  Wait(0.2f);
  body.Kill(nullptr, 0, 1000);
  // Starts every round from the same state: ben is back at his place, and the body counts as not
  // yet searched, without which it would not draw him again. The body lies at y = 12 and his place
  // at y = 0, so y above 10 means he has come to it.
  const auto goes_to_body = [&] {
    Put("ben", place);
    body.pl_flags &= ~PL_SEARCHED;
    return Within(30, [&] { return ben.pos.y > 10; });
  };
  // On success this lasts the full ten seconds, since it waits for a departure that must not
  // happen. Up to four metres of shuffling are allowed.
  const auto stays = [&] {
    const c_Vector3 here = ben.pos;
    return !Within(10, [&] { return ben.pos.Dist(here) > 4; });
  };
  ASSERT_TRUE(goes_to_body());
  Put("ben", elsewhere);
  EXPECT_TRUE(stays());
  ASSERT_TRUE(goes_to_body());
  // Halfway back is enough here, and it leaves him still walking, which the next Put needs: it
  // moves him in the middle of his return.
  EXPECT_TRUE(Within(30, [&] { return ben.pos.y < 6; }));
  Put("ben", elsewhere);
  EXPECT_TRUE(stays()) << "though he was on his way back";
  ASSERT_TRUE(goes_to_body());
  const c_Vector3 sent_to{-30, 12, 0};
  Mind("ben").script_move.FromScript_MoveAt(&sent_to, nullptr, 0);
  EXPECT_TRUE(Within(20, [&] { return ben.pos.Dist(sent_to) < 1; }));
  EXPECT_TRUE(stays()) << "where a script has sent him";
  ASSERT_TRUE(goes_to_body());
  // Being linked to a vehicle and leaving it is another way for a script to move him. The place
  // where he gets out has to replace the old one he would return to.
  SC_P_Vehicle_Link(ben.gnt_player, Thing("jeep"), 1);
  Wait(4);
  SC_P_Vehicle_Leave(ben.gnt_player);
  Wait(4);
  ASSERT_TRUE(ben.IsFreeToMove());
  EXPECT_TRUE(stays()) << "where he got out";

  // The area is drawn around the spot where the player stands now, so the leader is at its centre
  // when the task is given. He is moved off only after ben has gone to the body, and ben must not
  // follow him.
  const s_sphere around{Person("player").pos, 5};
  const s_SC_Area area{.nSpheres = 1, .spheres = &around};
  const s_SC_P_Ai_MainTask led_there{.id = 7, .flags = AI_MAIN_KEEP, .player = GM_LocalPlayer(), .area = &area};
  Mind("ben").main_task.SetMainTask(&led_there);
  ASSERT_TRUE(goes_to_body());
  Put("player", {20, -10, 0});
  EXPECT_TRUE(stays()) << "his leader has led him to the end";
}

TEST_F(Drill, AShortClickOfTheKeyThatTogglesTheAimIsAnOrderToo) {
  // With this option a press of the aim key switches aiming on until the next press, so a short
  // click has two possible meanings while he points.
  TST_Command("opt.gen.aimswitch 1");
  Order(CTL_AIM, {0, -9.5f, 0});
  EXPECT_TRUE(HasOrder(TEAMCMD_SPRINT));
  Wait(2);
  // The click was used up by the order and must not have left him aiming.
  EXPECT_EQ(Person("player").aim.weight, 0);
}

TEST_F(Drill, AManInASeatGetsOutForAnOrderAndKeepsNobodyFromIt) {
  std::vector<c_GM_player*> squad;
  Orders().GetSquad(1, &squad);
  // He is seated directly, without walking there, so that the order finds him in the jeep for
  // certain.
  squad[0]->link.EnterVehicle(GM_vehicles.FindById(Thing("jeep")), 1, 1);
  Wait(2);
  Order(CTL_AIM, {0, -9.5f, 0});
  EXPECT_TRUE(HasOrder(TEAMCMD_SPRINT));
  EXPECT_TRUE(Within(20, [] { return HasOrder(TEAMCMD_HOLD); }));
}

TEST_F(Drill, InfoIconsPileUpwardsAndRunOut) {
  // Nine icons are added, and only the first gets a time of one second. Each shows its own number,
  // by which it is found again.
  for (i32 i = 0; i <= 8; i++) GM_hud.InfoIcon_Add(100 + static_cast<u32>(i), 0xFFFFFF, i ? 0 : 1, &i);
  // Gives the height above the lower edge of a screen of 600, or 0 if the number is not drawn. The
  // column x = 80 keeps out the same digit drawn elsewhere.
  const auto height_of = [&](const char* value) {
    const auto text = std::ranges::find_if(Screen().Log(), [&](const auto& d) { return d.text == value && d.x == 80; });
    return text == Screen().Log().end() ? 0 : 600 - text->y;
  };
  Frames(1);
  EXPECT_EQ(height_of("1"), 245);
  EXPECT_EQ(height_of("8"), 0);
  Wait(1.1f);
  // Icon 0 has run out, so number 1 sinks by one step, from 245 to 180.
  EXPECT_EQ(height_of("1"), 180);
}

TEST_F(Drill, CardsShowWhileHePointsAndWhenSomebodyFalls) {
  // Without the carrier two members remain, hence two heads in the row and later two cards.
  Mind("carrier").team_cmd.SetMode(AI_TEAM_NONE);
  Frames(1);
  EXPECT_EQ(CountHeads(Screen(), 20), 2);
  EXPECT_EQ(CountHeads(Screen(), 64), 0);
  Hold(CTL_TEAM_COMMAND, 1);
  Wait(1);
  EXPECT_EQ(CountHeads(Screen(), 64), 2);
  Hold(CTL_TEAM_COMMAND, 0);
  Wait(1);
  EXPECT_EQ(CountHeads(Screen(), 64), 0);

  Mind("medic").errand.medic_timer = 100;
  // Ben belongs to the squad, the carrier has just left it, and enemy1 never did. Only ben's fall
  // may bring up a card, so more than one would be wrong.
  for (const char* victim : {"ben", "carrier", "enemy1"}) Shoot(victim);
  Wait(6);
  EXPECT_EQ(CountHeads(Screen(), 20), 1);
  EXPECT_EQ(CountHeads(Screen(), 64), 1);
  // The card still shows six seconds after the fall and has to be gone at 7.2.
  Wait(1.2f);
  EXPECT_EQ(CountHeads(Screen(), 64), 0);
}

TEST_F(Drill, HintsStayClearOfTheSquadsHeads) {
  Put("player", {9.7f, -30, 0});
  Wait(0.2f);
  LookAt({12, -30, 0.9f});
  ASSERT_TRUE(Within(2, [this] { return Screen().HasText("hold for other seats"); }));
  // This refers to the log itself, and the hint found below points into it. No frame may run
  // before the last check.
  const auto& drawn = Screen().Log();
  const auto hint =
      std::ranges::find_if(drawn, [](const s_DrawRec& d) { return d.text.find("other seats") != d.text.npos; });
  // The y axis points down, so the text ends at its top plus the height of its font. A head whose
  // top lies above that line would overlap or stand higher.
  const float end = hint->y + I3D_driver->FontHeight(hint->font);
  EXPECT_TRUE(std::ranges::none_of(
      drawn, [&](const s_DrawRec& d) { return d.texture.find("_icon") != d.texture.npos && d.top < end; }));
}

TEST_F(Drill, AGunnerObeysScriptsSparesFriendsAndMakesRoomForThePlayer) {
  c_GM_mwp* const gun = GM_mwps.FindByNod(Thing("gun"));
  c_GM_pl_ai& ben = Mind("ben");
  // The heat is set to zero first, so that only a shot fired from now on can raise it. When he
  // holds his fire the call lasts two seconds.
  const auto fires = [&] {
    gun->heat = 0;
    return Within(2, [&] { return gun->heat > 0; });
  };
  Put("ben", {14, -11, 0});
  ben.errand.SpecTask_EnterMwp(gun);
  // The claim must be visible to others at once, while ben is still walking, or two men would set
  // off for the same gun.
  EXPECT_TRUE(Mind("medic").errand.IsMwpClaimed(gun));
  ASSERT_TRUE(Within(10, [&] { return gun->GetUser() == ben.player; }));

  // He cannot see enemies himself now, so any shot would come from the script's order.
  ben.props.flags = AI_PROP_NO_SIGHT;
  s_SC_P_AI_WatchShoot order{.point = {24, 10, 1}, .time = 10};
  ben.SetWatchShoot(&order);
  EXPECT_FALSE(fires());
  // A product of 0.999 between unit vectors means less than three degrees between the barrel and
  // the ordered point: without the shooting flag he aims but does not fire.
  EXPECT_GT(gun->GetAimDir().Dot(AI_Unit(order.point - gun->GetMuzzlePos())), 0.999f);
  order.flags = AI_ORDER_SHOOT;
  ben.SetWatchShoot(&order);
  EXPECT_TRUE(fires());
  ben.SetWatchShoot(nullptr);

  Put("enemy1", {14, 10, 0});
  // The medic stands between the gun at about y = -11 and the enemy at y = 10. Script mode keeps
  // him from walking out of the line by himself.
  Put("medic", {14, -2, 0});
  Mind("medic").SetScriptMode(true);
  Person("enemy1").health.SetFull(100000);
  Person("enemy1").health.Restore();
  ben.props.flags = 0;
  ben.situation.UpdateEnemy(Person("enemy1").gnt_player);
  Wait(0.5f);
  EXPECT_FALSE(fires());
  // Six metres aside clears the line, and the same gunner with the same enemy has to fire.
  Put("medic", {8, -2, 0});
  EXPECT_TRUE(fires());
  ben.SetScriptMode(true);
  Wait(0.5f);
  EXPECT_FALSE(fires());
  ben.SetScriptMode(false);
  ben.props.mwpRange = 25;

  Put("player", {14.3f, -10, 0});
  Wait(0.3f);
  LookAt(ben.player->pos + c_Vector3{0, 0, 1});
  Wait(0.3f);
  Press(CTL_USE);
  EXPECT_TRUE(Within(1, [&] { return !gun->GetUser(); }));
  EXPECT_EQ(ben.move.name, "_DoTick_CheckMwpLeave_MoveAway");
  Put("player", {0, -30, 0});
  // The gun has to stay empty for nine seconds after he made room, whoever might want it; only
  // then may somebody man it again.
  EXPECT_FALSE(Within(9, [&] { return gun->GetUser(); }));
  EXPECT_TRUE(Within(20, [&] { return gun->GetUser(); }));
}

TEST_F(Drill, TheMedicWakesAComradeWhoThenFollowsAndHealsHimself) {
  c_GM_player &ben = Person("ben"), &medic = Person("medic");
  Shoot("ben");
  // The coma is awaited first, because before it sets in he still counts as alive and the next
  // check would pass at once.
  ASSERT_TRUE(Within(1, [&] { return ben.GetPhase() == e_GM_pl_phase::coma; }));
  ASSERT_TRUE(Within(30, [&] { return ben.GetPhase() == e_GM_pl_phase::alive; }));
  EXPECT_EQ(ben.ai->team_cmd.type, TEAMCMD_FOLLOW);
  // His fall must neither drop him from the group nor enter him twice.
  EXPECT_EQ(Group(0).members.size(), 4u);

  medic.health.Set(medic.health.Full() / 4);
  EXPECT_TRUE(Within(20, [&] { return medic.health.Now() > medic.health.Full() / 2; }));
}

TEST_F(Drill, TheMedicReachesUpToWhoLiesOnAJeep) {
  c_GM_player& ben = Person("ben");
  Put("ben", {12, -31.4f, 1.9f});
  Wait(0.5f);
  // If he had slid to the ground, the rest would pass without showing any reach upwards.
  ASSERT_GT(ben.pos.z, 0.8f) << "on the bonnet";
  Shoot("ben");
  ASSERT_TRUE(Within(1, [&] { return ben.GetPhase() == e_GM_pl_phase::coma; }));
  EXPECT_TRUE(Within(40, [&] { return ben.GetPhase() == e_GM_pl_phase::alive; }));
}

TEST_F(Drill, AMedicInComaTakesAsLongToHelpHimselfTheSecondTime) {
  c_GM_player& medic = Person("medic");
  // The phase turns to alive before he has finished getting up, so the remaining time is asked for
  // as well.
  const auto is_up = [&] { return medic.GetPhase() == e_GM_pl_phase::alive && medic.fallen.stand_up_time <= 0; };
  for (const char* const time : {"first", "second"}) {
    SCOPED_TRACE(time);
    Shoot("medic");
    ASSERT_EQ(medic.GetPhase(), e_GM_pl_phase::coma);
    // If time from the first coma were carried over, he would be up too early in the second round.
    EXPECT_FALSE(Within(12, is_up));
    medic.Heal(true);
    ASSERT_TRUE(Within(5, is_up));
  }
}

TEST_F(Drill, TheMenuOfCallsBeginsWithOneThatHelps) {
  constexpr u32 MEDIC = 0, AMMUNITION = 1, RIFLE_ROUNDS = 2;
  c_GM_player& me = Person("player");
  for (const u32 wanted : {MEDIC, AMMUNITION}) {
    // Only one need exists in each round: half his health first, then full health with few rounds
    // left.
    me.health.Set(wanted == MEDIC ? me.health.Full() / 2 : me.health.Full());
    if (wanted == AMMUNITION) me.inventory.ammo[RIFLE_ROUNDS] = 20;
    Press(CTL_COMMAND_MENU);
    // The 9 is neither of the wanted calls, so a call that was never filled in cannot pass for the
    // right one.
    u32 index, call = 9;
    EXPECT_TRUE(GM_hud.menus[HUD_MENU_COMMANDS].GetHighlighted(&index, &call));
    EXPECT_EQ(call, wanted);
    GM_hud.CloseCommandMenu();
  }
}

TEST_F(Drill, WhoCallsReadsThatNobodyComesUnlessSomebodyDoes) {
  constexpr u32 RIFLE_ROUNDS = 2, SUPPLIES = 23;
  c_GM_player &me = Person("player"), &carrier = Person("carrier");
  const auto reads_after = [&](u32 call) {
    // Old messages are removed, so that a line found afterwards belongs to this call.
    GM_notices.lists[HUD_LIST_MESSAGES].lines.clear();
    Press(call);
    return !GM_notices.lists[HUD_LIST_MESSAGES].lines.empty();
  };
  me.health.Set(me.health.Full() / 2);
  me.inventory.ammo[RIFLE_ROUNDS] = 20;
  EXPECT_FALSE(reads_after(CTL_MEDIC));
  EXPECT_EQ(Mind("medic").errand.task, AI_TASK_HEAL);
  EXPECT_FALSE(reads_after(CTL_MEDIC));  // he is on his way

  // Takes the supplies away and remembers them in one step; they are given back below, so that the
  // later refusals cannot be due to an empty carrier.
  const u32 carried = std::exchange(carrier.inventory.ammo[SUPPLIES], 0);
  EXPECT_TRUE(reads_after(CTL_AMMO));
  carrier.inventory.ammo[SUPPLIES] = carried;
  me.link.EnterVehicle(GM_vehicles.FindById(Thing("jeep")), 0, 1);
  Wait(2);
  EXPECT_TRUE(reads_after(CTL_AMMO));
  me.link.LeaveVehicle(nullptr, 0);
  Wait(2);
  // The menu is read, changed and written back, so that nothing but its flags differs.
  s_SC_PC_CmdMenu calls;
  GM_level.GetCommandMenu(&calls);
  calls.flags = 0;
  GM_level.SetCommandMenu(&calls);
  EXPECT_TRUE(reads_after(CTL_AMMO));
  // None of the three refused calls may have sent him off.
  EXPECT_EQ(Mind("carrier").errand.task, AI_TASK_NONE);
}

TEST_F(Drill, CallsPauseAreAnsweredAndDieWithTheSpeaker) {
  constexpr u32 ANSWERED = 137, OUCH = 1, FIRST_CLASS = 1;
  c_GM_player &ben = Person("ben"), &medic = Person("medic"), &carrier = Person("carrier");
  const auto talks = [](c_GM_player& who) { return [&who] { return who.speech.busy_time > 0; }; };
  GM_GenSpeech.BeginAnew();
  // A result of 0 means that nothing was said. Ben then speaks, and the two refusals after him
  // differ: he is busy himself, while the carrier would repeat a call that has just been made.
  EXPECT_FALSE(GM_GenSpeech.Play(ANSWERED, &Person("player")));
  EXPECT_FLOAT_EQ(GM_GenSpeech.Play(ANSWERED, &ben), 0.8f);
  EXPECT_FALSE(GM_GenSpeech.Play(OUCH, &ben));
  EXPECT_FALSE(GM_GenSpeech.Play(ANSWERED, &carrier));
  // The two waits bracket the answer: it comes later than one second and not later than one and a
  // half.
  EXPECT_FALSE(Within(1, talks(medic)));
  EXPECT_TRUE(Within(0.5f, talks(medic)));  // he is nearest

  carrier.speech.mask = FIRST_CLASS;
  EXPECT_FALSE(GM_GenSpeech.Play(OUCH, &carrier));
  GM_GenSpeech.PlayLater(ANSWERED, &carrier, 3);
  GM_GenSpeech.PlayLater(OUCH, &ben, 1, &carrier);
  GNT_main.client->RemovePlayer(ben.gnt_player, 0);
  // The carrier's call is due after three seconds, between 2.8 and 3.2. Ben is removed while his
  // own is still waiting.
  EXPECT_FALSE(Within(2.8f, talks(carrier)));
  EXPECT_TRUE(Within(0.4f, talks(carrier)));
}

}  // namespace
