// Who notices whom, who gets away with hiding, and who fights where it isn't easy: in water, on ladders, at guns.
#include "bench/play/measure.h"

#include <cmath>
#include <fstream>

#include "game/ai/combat/situation.h"
#include "game/core/play_rules.h"
#include "game/frame/manager.h"
#include "game/script/functions/ai.h"
#include "game/script/functions/objects.h"
#include "game/script/functions/world.h"
#include "game/weapons/items.h"
#include "game/weapons/moving_parts.h"

// Puts the player and soldiers into small levels, lets frames pass until something happens or time
// runs out, and hands the outcome to Count. The game's number seeds the game and also shifts
// places, distances or moments, so a row is looked at under several conditions. Where a game has
// several turns, its soldiers are released at the end of a turn, lest they meddle in the next.
// SC_P_Ai_Situation_UpdateEnemy is used where a fight is to begin without anybody having to notice
// first.
constexpr float SOUTH = PI;

static bool Knows(const c_GM_player* who, const c_GM_player* whom) { return who->ai->situation.FindEntry(whom); }

static c_GM_player* PutMe(c_Game& game, c_Vector3 at, u32 stance = PL_STAND) {
  c_GM_player* const me = GM_LocalCharacter();
  // Health is filled up at every call, so that wounds from one turn don't count in the next. The
  // two seconds at the end let him take his stance before a soldier is made who might see him.
  Toughen(*me);
  me->SetPos_FromScript(&at, nullptr, nullptr, 0);
  me->stance.wanted = stance;
  game.Seconds(2);
  return me;
}

// ---- noticing ----

// A soldier looks north in peace, and somebody stands or lies there.
static void Notice(u32 i) {
  static const struct {
    const char* what;
    float x, distance;
    u32 stance;
    float seconds, fog;
    bool is_right;
  } kinds[] = {
      {"guards who don't see who stands before them", -40, 10, PL_STAND, 20, 1, true},
      {"guards who don't see who stands before them", -40, 40, PL_STAND, 40, 1, true},
      {"guards who see through fog", -40, 40, PL_STAND, 20, 0.05f, false},
      {"guards who find who lies in tall grass 30 m away", 45, 30, PL_PRONE, 20, 1, false},
  };
  // The kinds take turns: games 2, 6 and 10 are those in fog. The first two kinds share their text
  // and so end up in one row.
  const auto& kind = kinds[i % std::size(kinds)];
  c_Game game("wade", i);
  SC_SetSceneVisibilityMult(1, kind.fog, kind.fog);
  for (int turn = 0; turn < 4; turn++) {
    const float x = kind.x + 2.5f * float(turn);
    const c_GM_player* const me = PutMe(game, {x, -85 + kind.distance, 0}, kind.stance);
    const c_GM_player* const guard = Soldier(game, 1, {x + 1, -85, 0});
    guard->ai->SetScriptMode(true);  // else he looks about, and away
    const bool sees = game.Until([&] { return Knows(guard, me); }, kind.seconds);
    // Wrong is whatever differs from is_right. In fog is_right is false, so a guard who sees
    // within 20 s counts as wrong; at 10 m in clear air it is the one who doesn't.
    Count(kind.what, sees != kind.is_right);
    SC_P_Release(guard->gnt_player);
  }
}

// Crouched, from 12 m away.
static void Sneak(u32 i) {
  c_Game game("wade", i);
  for (int turn = 0; turn < 3; turn++) {
    const c_Vector3 at{-40 + 5.0f * float(turn), -70, 0};
    // The guard looks north from y = -70, so y = -82 is behind him; i % 3 shifts the start by -1,
    // 0 or 1 m sideways.
    const c_GM_player* const me = PutMe(game, at - c_Vector3{float(i % 3) - 1, 12, 0}, PL_CROUCH);
    const c_GM_player* const guard = Soldier(game, 1, at);
    game.Do("walk " + std::to_string(at.x) + "," + std::to_string(at.y) + " 1.3");
    // Coming within 1.5 m ends the turn as well. Whoever gets there unnoticed counts as a success
    // for the one who creeps.
    game.Until([&] { return Knows(guard, me) || me->pos.DistXY(guard->pos) < 1.5f; }, 25);
    Count("guards who notice who creeps up from behind", Knows(guard, me));
    SC_P_Release(guard->gnt_player);
  }
}

// ---- under fire ----

// He stands still in the open, 30 m away.
static void Aim(u32 i) {
  c_Game game("wade", i);
  for (int turn = 0; turn < 4; turn++) {
    const c_GM_player* const me = PutMe(game, {5.0f * float(turn) - 50, -55, 0});
    const c_GM_player* const man = Soldier(game, 1, {5.0f * float(turn) - 48, -85, 0});
    SC_P_Ai_Situation_UpdateEnemy(man->gnt_player, me->gnt_player);
    const float health = me->health.Now();
    // Toughen gives him far more health than usual, so he doesn't really fall. A loss of 100 since
    // the start of the turn stands for it.
    const auto falls = [&] { return health - me->health.Now() >= 100; };
    const bool at_once = game.Until(falls, 3);
    Count("players in the open who fall within 3 s", at_once);
    // If he fell at once, the && stops there: no further time is played and the row gets a zero.
    // Otherwise the soldier has another 30 s.
    Count("soldiers who don't hit who stands in the open", !at_once && !game.Until(falls, 30));
    SC_P_Release(man->gnt_player);
  }
}

// Three fire at him; he ducks behind sandbags and stays there.
static void Duck(u32 i) {
  c_Game game("wade", i);
  for (int turn = 0; turn < 3; turn++) {
    c_GM_player* const me = PutMe(game, {0.4f * float(turn), -60.9f, 0});
    std::vector<c_GM_player*> men;
    for (int k = 0; k < 3; k++) {
      men.push_back(Soldier(game, 1, {4.0f * float(k) - 4, -35, 0}, SOUTH));
      SC_P_Ai_Situation_UpdateEnemy(men.back()->gnt_player, me->gnt_player);
    }
    // He stays upright until one of them has fired, so that they are in the fight before he
    // disappears.
    game.Until([&] { return std::ranges::any_of(men, [](auto* man) { return HasFired(*man); }); }, 10);
    me->stance.wanted = PL_CROUCH;
    game.Seconds(1);
    // Health is taken a second after he ducks. What hit him while he stood or went down is left
    // out, and just the 20 s behind the sandbags count.
    const float health = me->health.Now();
    game.Seconds(20);
    Count("players who duck behind sandbags and die all the same", health - me->health.Now() >= 100);
    for (const c_GM_player* man : men) SC_P_Release(man->gnt_player);
    game.Seconds(0.2f);
  }
}

static void Flank(u32 i) {
  c_Game game("wade", i);
  c_GM_player* const me = PutMe(game, {0, -60.9f, 0}, PL_CROUCH);
  std::vector<c_GM_player*> men;
  for (int k = 0; k < 4; k++) {
    men.push_back(Soldier(game, 1, {3.0f * float(k) - 4, -30, 0}, SOUTH));
    SC_P_Ai_Situation_UpdateEnemy(men.back()->gnt_player, me->gnt_player);
    const s_SC_P_Ai_MainTask attack{.id = 1,
                                    .flags = AI_MAIN_ANY_COVER | AI_MAIN_APPROACH | AI_MAIN_TOWARDS_ENEMIES,
                                    .pos = me->pos,
                                    .stepDist = 14,
                                    .radius = 2,
                                    .percent = 100};
    SC_P_Ai_SetMainTask(men.back()->gnt_player, &attack);
  }
  // It is enough that one of the four gets to see him within 60 s; they needn't hit him.
  const auto sees_me = [&](c_GM_player* man) { return SC_P_Ai_CanSeePlayer(man->gnt_player, me->gnt_player, 100); };
  Count("groups that leave who hides behind a wall alone",
        !game.Until([&] { return std::ranges::any_of(men, sees_me); }, 60));
}

// ---- a guards' post ----

static std::vector<c_GM_player*> Guards() {
  // The names are looked up anew at each call, because Person gives null for whoever is no longer
  // in play. The list may thus be shorter than four, or empty, and then any_of is false.
  std::vector<c_GM_player*> guards;
  for (const char* name : {"guard", "guard#1", "guard#2", "guard#3"})
    if (c_GM_player* const guard = Person(name)) guards.push_back(guard);
  return guards;
}

// They know him, and then he is gone.
static void Lost(u32 i) {
  c_Game game("post", i);
  const c_Vector3 place{float(i % 5) * 4 - 8, 25, 0};
  const c_GM_player* const me = PutMe(game, place);
  game.Until([&] { return std::ranges::any_of(Guards(), [&](auto* guard) { return Knows(guard, me); }); }, 60);
  game.Seconds(3);
  PutMe(game, {-103, -103, 0}, PL_CROUCH);
  // The spot where he was known counts, not where he is now. PutMe has meanwhile moved him to a
  // far corner, so a guard within 6 m of the old place has gone there to look.
  const auto is_there = [&](const c_GM_player* guard) { return guard->pos.DistXY(place) < 6; };
  Count("posts where nobody looks for whom they have lost",
        !game.Until([&] { return std::ranges::any_of(Guards(), is_there); }, 60));
}

static void Far(u32 i) {
  c_Game game("post", i);
  PutMe(game, {float(i) * 3 - 10, 110, 0});
  // HasFired turns false again on reloading, which is why Until asks in every frame and not once
  // at the end. A guard who fired and then died doesn't count.
  const auto fires = [](const c_GM_player* guard) { return IsAlive(guard) && HasFired(*guard); };
  bool fire_back = false;
  // Up to eight times he shoots and waits 5 s for an answer; the first answer ends the loop.
  for (int shot = 0; shot < 8 && !fire_back; shot++) {
    game.Do("fight 1 200");
    fire_back = game.Until([&] { return std::ranges::any_of(Guards(), fires); }, 5);
  }
  Count("posts that let themselves be shot from 110 m", !fire_back);
}

// ---- fights ----

static void Groups(u32 i) {
  c_Game game("wade", i);
  BefriendPlayer();
  std::vector<c_GM_player*> men;
  for (int k = 0; k < 8; k++) {
    const float x = 3 * float(k / 2) - 24;
    // Even k are side 1 in the south, odd k side 2 in the north. With i % 4 the gap shrinks from
    // 60 m over 54 and 48 to 42 m.
    men.push_back(k % 2 ? Soldier(game, 2, {x, -24, 0}, SOUTH) : Soldier(game, 1, {x, -84 + 6 * float(i % 4), 0}));
  }
  const auto is_over = [&] {
    bool up[2] = {};
    // up[0] stands for side 1 and up[1] for side 2; a side is beaten once none of its four is
    // alive.
    for (int k = 0; k < 8; k++) up[k % 2] |= IsAlive(men[k]);
    return !up[0] || !up[1];
  };
  Count("fights of four against four that nobody wins", !game.Until(is_over, 180));
}

// One stands in the river, one on its bank.
static void Ford(u32 i) {
  c_Game game("wade", i);
  BefriendPlayer();
  for (int turn = 0; turn < 3; turn++) {
    const float x = 6 * float(turn) - 30;
    const c_GM_player* const wader = Soldier(game, 1, {x, float(i % 3) - 1, -1.6f});
    const c_GM_player* const other = Soldier(game, 2, {x + 1, 18, 0}, SOUTH);
    bool drowns = false;
    game.Until(
        [&] {
          // This is kept from frame to frame inside the condition, since the air may have come
          // back by the time the fight ends.
          drowns |= wader->breath.AirLeft() <= 0;
          return !IsAlive(wader) || !IsAlive(other);
        },
        40);
    Count("soldiers who drown as they fight in a ford", drowns);
    SC_P_Release(wader->gnt_player);
    SC_P_Release(other->gnt_player);
  }
}

// Somebody shoots at him as he climbs.
static void Ladder(u32 i) {
  c_Game game("outpost", i);
  BefriendPlayer();
  c_GM_player* const man = Soldier(game, 1, {12, 0, 0});
  Send(man, {12, 6, 4});
  game.Until([&] { return man->ladder.ladder != nullptr; }, 15);
  // A wait of 0 to 4.2 s lets the shooting begin at different heights of the climb.
  game.Seconds(0.6f * float(i % 8));
  c_GM_player* const enemy = Soldier(game, 2, {12.0f - float(i % 5) * 3, -14, 0});
  SC_P_Ai_Situation_UpdateEnemy(enemy->gnt_player, man->gnt_player);
  // He has to survive the 20 s, or his death would hide whether he can still get off the ladder.
  Toughen(*man);
  game.Seconds(20);
  Count("soldiers whom a fight leaves hanging on a ladder", man->ladder.ladder != nullptr);
}

static void Grenade(u32 i) {
  // Odd games are played in the hut and even ones in the open, and each of the two fills a row of
  // its own.
  const bool in_hut = i % 2;
  c_Game game("crowd", i);
  BefriendPlayer();
  std::vector<c_GM_player*> men;
  const c_Vector3 middle = in_hut ? c_Vector3{8, 0, 0} : c_Vector3{0, -10, 0};
  for (int k = 0; k < 3; k++)
    men.push_back(Soldier(game, 1, middle + c_Vector3{1.5f * float(k) - 1.5f, float(k % 2), 0}));
  struct {
    u32 owner = 0;
    float fuse = 3.5f;
    u32 peril = 0;
  } thrown;
  s_SC_ItemCreate grenade{};
  grenade.type = 10;
  grenade.pos = middle + c_Vector3{0.3f * float(i % 5) - 0.6f, -0.8f, 1};
  grenade.data = reinterpret_cast<u8*>(&thrown);
  grenade.data_size = sizeof thrown;
  const s_NOD* const body = SC_Item_Create(&grenade)->body;
  // The fuse is 3.5 s. At 3.3 s the grenade still lies there, so distances to it can be taken; one
  // second later it has burst and the dead can be counted.
  game.Seconds(3.3f);
  for (const c_GM_player* man : men)
    if (in_hut) Count("soldiers in a hut who stay beside a grenade", man->pos.DistXY(GM_PartPos(body)) < 2);
  game.Seconds(1);
  for (const c_GM_player* man : men)
    if (!in_hut) Count("soldiers in the open whom a grenade kills", !IsAlive(man));
}

static void Gun(u32 i) {
  c_Game game("squad", i);
  BefriendPlayer();
  s_NOD* const gun = Thing("gun");
  c_GM_player* const man = Soldier(game, 1, {30, -41 + float(i % 3), 0});
  SC_P_Ai_EnterMwp(man->gnt_player, gun);
  // The enemy is made after the man has taken the gun, or after 15 s, so that he isn't drawn into
  // a fight on his way.
  game.Until([&] { return man->link.type == PL_LINK_GUN; }, 15);
  // From -0.3 to 0.3 in five steps. For i = 4 the enemy stands 25 m from (35, -35) at 0.3, which
  // is about (42.4, -11.1).
  const float angle = 0.15f * (float(i % 5) - 2);
  c_GM_player* const enemy = Soldier(game, 2, {35 + 25 * std::sin(angle), -35 + 25 * std::cos(angle), 0}, SOUTH);
  enemy->ai->SetScriptMode(true);
  // The enemy isn't toughened and nobody else fires at him, so any loss of health shows a hit.
  Count("soldiers at mounted guns who don't hit who stands before them",
        !game.Until([&] { return enemy->health.Now() < enemy->health.Full(); }, 20));
}

// ---- the mission, by its recorded steps ----

// At the river of "The ford" the player fires at the camp and waits, or has Ben fire at it.
static void River(u32 i) {
  const bool orders = i % 3 == 0;
  c_Game game("camp", i);
  c_GM_player& me = *Person("player");
  Toughen(me);
  game.Seconds(5);
  game.Do(i % 2 ? "run 29,0" : "run 22,1");
  // The mark lies one metre short of where he runs, so that stopping a little early still counts
  // as arriving: 28 for 29, 21 for 22.
  game.Until([&] { return me.pos.x > (i % 2 ? 28 : 21); }, 60);
  game.Do("hold crouch 0.1");
  game.Seconds(3);
  if (orders)
    me.team_cmd._Cmd(TEAMCMD_COVER_FIRE, nullptr, Person("guard01"));
  else
    game.Do("fight 1.5 60");
  // If the player himself hasn't fired in 20 s, there was no fight for Ben to join, and the game
  // adds no row.
  if (!orders && !game.Until([&] { return HasFired(me); }, 20)) return;
  const auto helps = [] { return IsAlive(Person("buddy")) && HasFired(*Person("buddy")); };
  Count(orders ? "orders for cover fire at the river that Ben doesn't carry out"
               : "fights at the river in which Ben doesn't fire",
        !game.Until(helps, 25));
}

static void Mission(u32 i) {
  const std::string steps = std::filesystem::temp_directory_path() / ("steps_" + std::to_string(getpid()));
  std::ifstream recorded("data/levels/camp/ford.steps");
  std::ofstream unseen(steps);
  unseen << "pause 3\n";
  for (std::string line; std::getline(recorded, line);) {
    // Pictures aren't needed here, and without "quit" the game goes on after the last step until
    // the mission ends.
    if (line.starts_with("picture") || line == "quit") continue;
    if (line == "until \"walk their round\" 20")  // the fight hangs on where they are at its first shot
      unseen << "pause " << 0.3f * float(i) << '\n';
    unseen << line << '\n';
  }
  // The steps must be wholly on disk before the game below reads them.
  unseen.close();
  const bool easy = i % 6 == 0;
  c_Game game("camp", 20 + i, {"--desk", steps, "--story"});
  GM_rules.difficulty = easy ? GM_EASY : GM_REALISTIC;
  GM_manager.RestartMission();  // its people are made for that
  game.Seconds(1);
  game.Until([] { return !IsAlive(GM_LocalCharacter()) || GM_manager.end_type != GM_END_NONE; }, 300);
  // Staying alive isn't enough: the mission must also have come to an end beyond GM_END_FAILED.
  const bool is_won = IsAlive(GM_LocalCharacter()) && GM_manager.end_type > GM_END_FAILED;
  Count(easy ? "easy missions that a quick player loses" : "realistic missions that a quick player loses", !is_won);
  std::filesystem::remove(steps);
}

int main(int count, char** words) {
  // The numbers of games go with the variations: 12 of "notice" play each of four kinds three
  // times, 10 of "gun" each of five angles twice, and 16 of "grenade" give eight in the hut and
  // eight outside.
  return Measure(count, words,
                 {{"mission", 72, Mission},
                  {"river", 36, River},
                  {"groups", 8, Groups},
                  {"notice", 12, Notice},
                  {"sneak", 6, Sneak},
                  {"aim", 8, Aim},
                  {"duck", 8, Duck},
                  {"flank", 6, Flank},
                  {"lost", 6, Lost},
                  {"far", 6, Far},
                  {"ford", 8, Ford},
                  {"ladder", 12, Ladder},
                  {"grenade", 16, Grenade},
                  {"gun", 10, Gun}});
}
