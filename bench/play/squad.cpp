// The squad that follows the one who plays: places that are hard to follow to, and what he asks of it.
#include "bench/play/measure.h"

#include <cmath>

#include "base/format.h"
#include "game/level/physics/doors.h"
#include "game/script/functions/ai.h"

// Plays one case in a game of its own: the case's function builds a squad, lets the player walk,
// swim, ride or give orders, and hands Count a yes or no. The constructor places the player and
// his men, Go steers him by text commands, and CountWhoIsMissing gives the men time before it
// counts. The index i is the game's seed and also picks the start, the way, the number of men or
// the waits. The table in main ties a name and a number to each function.
class c_Squad : public c_Game {
 public:
  // The player stands at his place before the men, made around it, are told to follow him; the
  // second at the end lets them begin. With a count of 0 the loops do nothing and he is alone.
  c_Squad(u32 seed, const c_Vector3& at, u32 count = 3) : c_Game("squad", seed) {
    Seconds(0.2f);
    me = GM_LocalPlayer()->character;
    SC_P_SetPos(me->gnt_player, &at, nullptr, nullptr);
    // From -1 to -0.4. With seed 3 it is -0.7, so three men start at -0.7, 0.5 and 1.7 from his x,
    // and 2 m less in y.
    const float aside = 0.1f * static_cast<float>(seed % 7) - 1;  // no two games begin alike
    for (u32 i = 0; i < count; i++)
      men.push_back(Soldier(*this, 0, at + c_Vector3{1.2f * static_cast<float>(i) + aside, -2, 0}));
    s_SC_P_AI_MoveStyle upright{};
    upright.mode[0].flags = 4;  // as the levels' own squads go in peace
    for (const c_GM_player* const man : men) {
      SC_P_Ai_SetMoveStyle(man->gnt_player, &upright);
      SC_P_Ai_TeamCmds_Set(man->gnt_player, 2);
    }
    for (const c_GM_player* const man : men) SC_P_Ai_TeamCmd_SetModeFollow(man->gnt_player);
    Seconds(1);
  }

  // "walk" or "run" from place to place, each within the time; false: something keeps him from it.
  bool Go(const char* how, const std::vector<c_Vector3>& places, float seconds = 30) {
    // Stops at the first place he fails to reach, so later ones are not tried. The time runs anew
    // for each place.
    return std::ranges::all_of(places, [&](const c_Vector3& to) {
      Do(FMT_Text("%s %.2f,%.2f,%.2f 0.6", how, to.x, to.y, to.z));
      // Height counts too: below an upper floor at 3 m he has not arrived, even with the right x
      // and y.
      return Until([&] { return me->pos.DistXY(to) < 0.6f && std::fabs(me->pos.z - to.z) < 1; }, seconds);
    });
  }
  bool IsWithMe(const c_GM_player* man, float within) const {
    return man->pos.DistXY(me->pos) < within && std::fabs(man->pos.z - me->pos.z) < 2;
  }
  // Waits until all are near at the same moment or the time is up, then asks again man by man, so
  // that one who lags doesn't make the others count as missing.
  void CountWhoIsMissing(const char* what, float seconds, float within = 8) {
    Until([&] { return std::ranges::all_of(men, [&](auto* man) { return IsWithMe(man, within); }); }, seconds);
    for (const c_GM_player* const man : men) Count(what, !IsWithMe(man, within));
  }

  c_GM_player* me = nullptr;
  std::vector<c_GM_player*> men;
};

// ---- places ----

static const std::vector<c_Vector3> UPSTAIRS = {{1.7f, 2, 0}, {1.2f, 5.4f, 0}, {7.8f, 5.4f, 3}};

static void Follow(u32 i) {
  const struct {
    const char* what;
    c_Vector3 start;
    std::vector<c_Vector3> way;
    // The way through the door needs a smaller limit: with i 0 the third man starts at -24.6,-12,
    // about 6.8 m from its end, and within 8 he would count as a follower without a step.
    float within = 8;
  } ways[] = {
      {"comrades who don't follow through a door", {-26, -10, 0}, {{-20, -10, 0.1f}, {-17.8f, -11.8f, 0.1f}}, 5},
      {"comrades who don't come out of a hut again", {-20, -10, 0.1f}, {{-32, -10, 0}}},
      {"comrades who don't follow upstairs", {2, -5, 0}, UPSTAIRS},
      {"comrades who don't follow over a bridge", {-5, 14, 0}, {{3, 36, 0}}},
      {"comrades who don't follow round a house", {2, -6, 0}, {{-3, 3, 0}, {4, 10, 0}}},
  };
  const auto& [what, start, way, within] = ways[i % std::size(ways)];
  c_Squad squad(i, start);
  squad.Go("walk", way);
  squad.CountWhoIsMissing(what, 15, within);
}

// They can't swim: they go round by the bridge.
static void Swim(u32 i) {
  // The start moves along the bank in steps of 4 m: x -12 for i 0, 8 for i 5.
  c_Squad squad(i, {4 * static_cast<float>(i) - 12, 15, 0});
  squad.Do(FMT_Text("face %.1f,50,1", squad.me->pos.x));
  squad.Do("hold forward 9");
  squad.CountWhoIsMissing("comrades who don't come after a swim", 45);
}

static void Stairs(u32 i) {
  c_Squad squad(i, {2, -5, 0}, 2 + i % 3);
  std::vector<c_Vector3> way = UPSTAIRS;
  // Twelve places on the upper floor. With i 7 it is x 2 + 1.5 * 3 = 6.5 and y 1.5 + 1 = 2.5.
  way.push_back({2 + 1.5f * static_cast<float>(i % 4), 1.5f + static_cast<float>(i / 4 % 3), 3});
  const bool is_up = squad.Go("walk", way);
  squad.Seconds(3 + 2 * static_cast<float>(i % 5));
  // If he never got up, the way back isn't tried and the game counts as one where he is shut in.
  const bool gets_out = is_up && squad.Go("walk", {{7.8f, 5.4f, 3}, {1.2f, 5.4f, 0}, {1.7f, -3, 0}}, 12);
  Count("players whom the squad shuts in on the stairs", !gets_out);
}

static void Lift(u32 i) {
  c_Squad squad(i, {-30, -24, 0}, 2 + i % 3);
  squad.Go("walk", {{-30, -27.6f, 0.1f}}, 10);
  squad.Seconds(static_cast<float>(i % 4));
  squad.Do("use -30.94,-27.5,1.2");
  squad.Seconds(12);
  squad.Do("use -31.1,-28.5,6.1");
  squad.Seconds(12);
  // Go wants him within 1 m of the ground's height, so a player who is still up in the lift fails
  // here as well as one who is blocked.
  Count("players whom the squad shuts in a lift's shaft", !squad.Go("walk", {{-30, -23, 0}}, 10));
}

// An enemy stays where he stands. The door is open: before a shut one nobody would get through in time.
static void Enemy(u32 i) {
  c_Squad squad(i, {-20, -10, 0.1f}, 0);
  GNT_doors.doors[0].SetOpenState(1);
  // Between the player's start and his goal, from 0.3 m on one side of the middle line to 0.2 m on
  // the other as i goes from 0 to 5.
  Soldier(squad, 1, {-22.9f, -10 + 0.1f * (static_cast<float>(i) - 3), 0.1f})->ai->SetScriptMode(true);
  Count("players who get through an enemy in a doorway", squad.Go("walk", {{-26, -10, 0}}, 8));
}

static void Run(u32 i) {
  c_Squad squad(i, {-40, -40 + static_cast<float>(i), 0});
  squad.Go("run", {{20, -40, 0}, {40, -30, 0}, {40, 0, 0}});
  // Measured at the moment he stops, before anybody can catch up; the wait below then gives them
  // 20 s to do so.
  for (const c_GM_player* const man : squad.men)
    Count("comrades 20 m behind somebody who runs", man->pos.Dist(squad.me->pos) > 20);
  squad.CountWhoIsMissing("comrades who stay 8 m away when he stands", 20);
}

// Nobody can follow him onto the jeep beside which they all stand.
static void Bonnet(u32 i) {
  const float turn = static_cast<float>(i);
  c_Squad squad(i, {25 + 6 * std::sin(turn), -20 + 6 * std::cos(turn), 0});
  squad.Seconds(3);
  const c_Vector3 top{25, -20.5f, 1.5f};
  squad.me->SetPos_FromScript(&top, nullptr, nullptr, 0);
  squad.Seconds(30);
  for (const c_GM_player* const man : squad.men)
    Count("comrades who run away from who has climbed a jeep", man->pos.Dist(squad.me->pos) > 15);
}

// ---- orders ----

static void Sent(u32 i) {
  const float angle = static_cast<float>(i);
  c_Squad squad(i, {-10, -25, 0});
  const c_Vector3 place = squad.me->pos + c_Vector3{std::sin(angle), std::cos(angle), 0} * 12;
  squad.me->team_cmd._Cmd(TEAMCMD_MOVE, &place, nullptr);
  squad.Seconds(10);
  // Takes him about 40 m from the place, so a man who runs after him instead of staying ends far
  // beyond the 8 m allowed.
  squad.Go("run", {{30, -25, 0}});
  squad.Seconds(5);
  for (const c_GM_player* const man : squad.men)
    Count("comrades who don't stay where they were sent", man->pos.Dist(place) > 8);
}

// He stands among them and looks around.
static void Aim(u32 i) {
  c_Squad squad(i, {20, -35, 0});
  squad.Go("walk", {{20.0f - 2 * static_cast<float>(i), -25, 0}});
  squad.Seconds(6);
  for (int turn = 0; turn < 6; turn++) {
    const c_Vector3 way{std::sin(static_cast<float>(turn)), std::cos(static_cast<float>(turn)), 0};
    const c_Vector3 target = squad.me->pos + way * 30;
    squad.Do(FMT_Text("face %.2f,%.2f,1.6", target.x, target.y));
    squad.Seconds(1);
    squad.Do("hold aim 6");
    squad.Seconds(6);
    // As way has length 1, the dot product tells front from back and the cross product is the
    // distance from the line of fire. A man at 0.3,5 when way is 0,1 is 5 m ahead and 0.3 m aside:
    // he is in the way.
    const auto is_before_me = [&](const c_GM_player* man) {
      const c_Vector3 to = man->pos - squad.me->pos;
      return to.Dot(way) > 0 && std::fabs(to.x * way.y - to.y * way.x) < 0.4f;
    };
    Count("aims with a comrade before the muzzle after 6 s", std::ranges::any_of(squad.men, is_before_me));
  }
}

// ---- vehicles and guns ----

static void Jeep(u32 i) {
  c_Squad squad(i, {20, -28 + static_cast<float>(i), 0}, 1);
  const c_GM_player* const man = squad.men[0];
  squad.Do("use jeep+0.3");
  // The comrade is told to board only when the player sits, or when 15 s have gone by.
  squad.Until([&] { return squad.me->link.GetSeat() && squad.me->link.state == PL_SEAT_SEATED; }, 15);
  SC_P_Ai_EnterVehicle(man->gnt_player, Thing("jeep"), 1);
  Count("comrades who don't board the jeep", !squad.Until([&] { return man->link.type == PL_LINK_VEHICLE; }, 15));
  squad.Do("drive 25,0 6");
  squad.Until([&] { return squad.me->pos.y > -4; }, 20);
  squad.Do("brake");
  squad.Seconds(4);
  squad.Do("hold use");
  squad.Until([&] { return squad.me->link.type == PL_LINK_NONE; }, 5);
  squad.Go("walk", {{10, -5, 0}});
  squad.me->team_cmd._Cmd(TEAMCMD_FOLLOW, nullptr, squad.me);
  squad.CountWhoIsMissing("comrades who don't leave the jeep when he calls", 15);
}

// An enemy stands to one side of a parked jeep.
static void Rider(u32 i) {
  c_Squad squad(i, {0, -40, 0}, 1);
  c_GM_player* const man = squad.men[0];
  SC_P_Vehicle_Link(man->gnt_player, Thing("jeep"), 1);
  squad.Seconds(3);
  // Nine angles from -1.4 to 1.4, at 12, 18 and 24 m. With i 13 the remainder is 4 and the
  // quotient 1: straight ahead at 18 m.
  const float angle = 0.35f * (static_cast<float>(i % 9) - 4), distance = 12 + static_cast<float>(i / 9) * 6;
  c_GM_player* const enemy = Soldier(
      squad, 1, man->pos + c_Vector3{std::sin(angle), std::cos(angle), 0} * distance - c_Vector3{0, 0, man->pos.z});
  enemy->ai->props.flags = AI_PROP_NO_SIGHT | AI_PROP_DEAF | AI_PROP_NO_FIRE;
  enemy->ai->SetScriptMode(true);
  // Firing is told by a hit: nothing but a fall in the enemy's health ends the wait early.
  const bool fires = squad.Until([&] { return enemy->health.Now() < enemy->health.Full(); }, 15);
  // The angles go in steps of 0.35, so -0.35, 0 and 0.35 are ahead and the other six are at the
  // side.
  Count(std::fabs(angle) > 0.6f ? "riders who don't fire at who is at their side"
                                : "riders who don't fire at who is ahead",
        !fires);
}

// One of a group that is sent somewhere serves a gun.
static void Gunner(u32 i) {
  c_Squad squad(i, {35, -38, 0}, 4);
  SC_P_Mwp_Link(squad.men[i % 4]->gnt_player, Thing("gun"));
  for (const c_GM_player* const man : squad.men) {
    SC_P_Ai_TeamCmds_Set(man->gnt_player, 0);
    const s_SC_P_Ai_MainTask task{
        .id = 5, .pos = {35, -5, 0}, .stepDist = 10, .radius = 4, .percent = 20 * static_cast<float>(i % 5)};
    SC_P_Ai_SetMainTask(man->gnt_player, &task);
  }
  squad.Seconds(40);
  // They start at y -40 and are sent to y -5, so whoever is still below -20 has not come much more
  // than half the way. The man at the gun is left out by his link.
  for (const c_GM_player* const man : squad.men)
    if (man->link.type == PL_LINK_NONE) Count("soldiers who wait for a comrade at a gun", man->pos.y < -20);
}

// The numbers fit how the functions split i: 27 for rider is nine angles times three distances.
// Change both together.
int main(int count, char** words) {
  return Measure(count, words,
                 {{"follow", 30, Follow},
                  {"swim", 6, Swim},
                  {"stairs", 36, Stairs},
                  {"lift", 10, Lift},
                  {"enemy", 6, Enemy},
                  {"run", 6, Run},
                  {"bonnet", 12, Bonnet},
                  {"sent", 6, Sent},
                  {"aim", 8, Aim},
                  {"jeep", 8, Jeep},
                  {"rider", 27, Rider},
                  {"gunner", 10, Gunner}});
}
