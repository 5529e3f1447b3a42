// The body of the one who plays: a hand that presses keys at random, and what has to work at the first try.
#include "bench/play/measure.h"

#include <cmath>
#include <random>

#include "base/format.h"
#include "engine/physics/level_faces.h"
#include "engine/render/scene_draw.h"
#include "game/script/functions/ai.h"
#include "game/weapons/moving_parts.h"

// Looks him up anew at each call instead of keeping a pointer. There must be a local character, as
// the result isn't tested.
static c_GM_player& Me() { return *GM_LocalCharacter(); }
static bool IsAlive() { return IsAlive(GM_LocalCharacter()); }

// Gives each trial the same start: standing, looking level, with full stamina and no stance left
// over from before. The 0.6 s at the end let him settle before anything is measured.
static void Put(c_Game& game, c_Vector3 at, float heading = 0) {
  const u32 stance = PL_STAND;
  Me().stance.wanted = PL_STAND;
  Me().view.pitch = 0;
  Me().stamina.Refill();
  Toughen(Me());
  Me().SetPos_FromScript(&at, &stance, &heading, 0);
  game.Seconds(0.6f);
}

// ---- a random hand ----

static bool Hits(const c_Vector3& from, const c_Vector3& way) {
  float share;
  const c_cface* face = nullptr;
  // A way of less than 0.1 mm counts as free without asking, since it has hardly any direction to
  // search along.
  return way.Length() > 1e-4f && COL_GetLineFirstCollision(&from, &way, &share, &face);
}

// Drops a line of 14 m from a random point above the middle, up to 300 times, until it meets
// ground on which he can stand. As the line starts at 0.5 to 9 m, floors under a roof can be found
// as well as the roof. When it returns false, `out` may hold a point that was refused.
static bool FindGround(std::mt19937& random, c_Vector3 middle, float reach, c_Vector3* out) {
  const auto in = [&](float least, float most) { return least + (most - least) * float(random() % 10000) / 1e4f; };
  for (int turn = 0; turn < 300; turn++) {
    const c_Vector3 top = middle + c_Vector3{in(-reach, reach), in(-reach, reach), in(0.5f, 9)}, down{0, 0, -14};
    float share;
    const c_cface* face = nullptr;
    // An n.z of 0.7 is a slope of about 45 degrees; steeper faces, walls and undersides are passed
    // over.
    if (!COL_GetLineFirstCollision(&top, &down, &share, &face) || !face || face->n.z < 0.7f) continue;
    *out = top + down * share + c_Vector3{0, 0, 0.03f};
    if (Me().CanStandAt(*out, 0, PL_STAND, PL_STAND_BODIES)) return true;
  }
  return false;
}

// What has gone wrong with him since he was put there.
struct s_Watch {
  bool passes_walls = false, is_thrown = false, is_hurt = false, looks_into_walls = false, moves_by_himself = false;
  // The starting values are read when the watch is made, so it has to be made after Put, or the
  // move to the new place would look like a step through walls.
  c_Vector3 last = Me().pos;
  float health = Me().health.Now(), top = last.z;
  u32 busy = 0;  // frames since a ladder, a barrier or a seat held him

  void Look() {
    const c_Vector3 now = Me().GetPos(), way = now - last;
    const bool is_held = Me().ladder.ladder || Me().bar_move.active || Me().link.type != PL_LINK_NONE;
    // Counts down 3, 2, 1, 0 once nothing holds him and stays at 0, as !!busy is then 0. These
    // frames are left out of the wall and speed tests, because getting on or off can move him
    // abruptly.
    busy = is_held ? 3 : busy - !!busy;
    const bool swims = Me().state_flags & PL_SWIMMING;
    // `top` follows him on the ground, in water or while he is held. In the air it keeps the
    // highest point, so top - now.z is how far he has fallen; a loss of health counts only while
    // that is under 3 m.
    if (busy || swims || Me().state_flags & PL_ON_GROUND) top = now.z;
    top = std::max(top, now.z);
    if (!busy) {
      // Tests the line between the last two places, 0.6 m above them: a face in between means that
      // he went through it. Someone lying down is lower than that, so he is left out.
      if (Me().stance.now != PL_PRONE) passes_walls |= Hits(last + c_Vector3{0, 0, 0.6f}, way);
      is_thrown |= Me().vel.z > 7.5f || std::hypot(Me().vel.x, Me().vel.y) > 9;
    }
    if (Me().health.Now() < health - 0.01f && top - now.z < 3 && !Me().breath.under) is_hurt = true;
    const s_sphere eye{REN_Get_REN_camera()->pos, 0.03f};
    looks_into_walls |= COM_COL_SphereCollide(&eye);
    health = Me().health.Now();
    last = now;
  }
};

// Tries to walk 1.2 m away, turning a bit further each time: 12 tries as he is, 12 standing with
// jumps, 12 lying down. A ladder or a seat also counts as getting away, and so does death, so that
// the dead aren't counted as stuck.
static bool GetsAway(c_Game& game) {
  const c_Vector3 here = Me().pos;
  for (int turn = 0; turn < 36 && IsAlive(); turn++) {
    if (Me().ladder.ladder || Me().link.type != PL_LINK_NONE) return true;
    if (turn == 12) Me().stance.wanted = PL_STAND;
    if (turn == 24) Me().stance.wanted = PL_PRONE;
    game.Do("look 417 0");
    game.Do("key W 0.9");
    if (turn >= 12 && turn < 24) game.Do("key Space 0.1");
    game.Seconds(1);
    if (Me().pos.Dist(here) > 1.2f) return true;
  }
  return !IsAlive();
}

static constexpr struct {
  const char* level;
  c_Vector3 middle;
  float reach;
} PLACES[] = {{"course", {0, 0, 0}, 13},     {"camp", {62, 0, 0}, 25},   {"village", {0, 0, 0}, 30},
              {"bunker", {0, 0, 0}, 13},     {"house", {4, 3, 0}, 9},    {"lakeside", {14, 5, 0}, 25},
              {"squad", {-22, -15, 0}, 18},  {"town", {0, -3, 0}, 14},   {"roofs", {5, 0, 0}, 25},
              {"vehicles", {-10, 0, 0}, 30}, {"outpost", {2, 0, 0}, 13}, {"camp", {0, 0, 0}, 40}};

// Half of the time with comrades around him, who are in his way.
static void Hand(u32 i) {
  // The number of the run picks the place and is the seed too. With 12 places, run 15 is the
  // bunker with four comrades, and run 3 is the bunker without them.
  const auto& [level, middle, reach] = PLACES[i % std::size(PLACES)];
  c_Game game(level, i);
  std::vector<c_GNT_player*> others;
  for (c_GNT_player* const one : GNT_players->players)
    if (one != GM_LocalPlayer()) others.push_back(one);
  // Released from a list of their own, so that the players' list isn't changed while it is being
  // walked.
  for (c_GNT_player* const one : others) SC_P_Release(one);
  std::vector<c_GM_player*> comrades;
  for (u32 k = 0; k < (i < std::size(PLACES) ? 0 : 4); k++) comrades.push_back(Soldier(game, 0, Me().pos));
  std::mt19937 random(i);
  // A key that is listed more often is pressed more often: W is 6 of the 18.
  static constexpr const char* KEYS[] = {"W",          "W", "W", "W", "W",     "W",     "S", "A", "D",
                                         "Left Shift", "F", "E", "Q", "Space", "Space", "C", "X", "Left Shift"};
  for (int life = 0; life < 12 && IsAlive(); life++) {
    c_Vector3 at;
    if (!FindGround(random, middle, reach, &at)) continue;
    Put(game, at, float(random() % 628) / 100);
    for (c_GM_player* const one : comrades) {
      const c_Vector3 beside = one->FindPlaceBeside(at, PL_STAND);
      one->SetPos_FromScript(&beside, nullptr, nullptr, 0);
      const s_SC_P_Ai_MainTask follow{
          .id = 7, .player = GM_LocalPlayer(), .pos = {}, .radius = 1, .arriveDist = 1, .percent = 100};
      SC_P_Ai_SetMainTask(one->gnt_player, &follow);
    }
    s_Watch watch;
    for (int move = 0; move < 12 && IsAlive() && Me().pos.DistXY(middle) < 1.5f * reach; move++) {
      const float seconds = 0.2f + float(random() % 14) / 10;
      // Starts at 0, 1 or 2 and so presses three, two or one keys at once. About a third of them
      // are only tapped for 0.1 s.
      for (u32 k = random() % 3; k < 3; k++)
        game.Do(FMT_Text("key %s %.2f", KEYS[random() % std::size(KEYS)], random() % 3 ? seconds : 0.1f));
      if (random() % 2) game.Do(FMT_Text("look %d %d", int(random() % 3000) - 1500, int(random() % 600) - 300));
      for (float left = seconds + 0.1f; left > 0 && IsAlive(); left -= 0.04f) {
        // One frame at a time, because the watch compares each frame with the one before. Longer
        // steps would cut corners and look like ways through walls.
        game.session->Frame();
        if (IsAlive()) watch.Look();
      }
    }
    if (IsAlive()) {
      game.Seconds(2);  // until no key is down
      const c_Vector3 still = Me().pos;
      game.Seconds(1);
      watch.moves_by_himself = Me().state_flags & PL_ON_GROUND && Me().pos.Dist(still) > 0.02f;
    }
    Count("players who get through a wall", watch.passes_walls);
    Count("players whom a jump or a wall hurls away", watch.is_thrown);
    Count("players who are hurt though nothing has happened", watch.is_hurt);
    Count("players who look into a wall", watch.looks_into_walls);
    Count("players who move without a key", watch.moves_by_himself);
    // Walks him about, so it comes after everything that the watch has recorded. The test for
    // falling follows it and covers these steps too.
    Count("players who get stuck", !GetsAway(game));
    Count("players who fall through the ground", Me().pos.z < -5 && Me().pos.DistXY(middle) < 1.5f * reach);
    if (Me().link.type != PL_LINK_NONE) {
      // The next life puts him elsewhere, so he has to leave the gun or vehicle first.
      Me().link.Break(false);
      game.Seconds(0.5f);
    }
  }
}

// ---- what has to work ----

static void Slope(u32 i) {
  c_Game game("course", i);
  for (const float x : {25.0f, 32.0f, 39.0f, 46.0f}) {
    // The eight runs turn him by 45 degrees each, so he lies down facing every way on each of the
    // four slopes.
    Put(game, {x, 0, 0.4f}, float(i) * PI / 4);
    game.Do("key X 0.1");
    game.Seconds(2);
    const c_Vector3 at = Me().pos;
    Count("slopes on which one can't lie down", Me().stance.now != PL_PRONE);
    game.Seconds(5);
    Count("players who slide as they lie on a slope", Me().pos.Dist(at) > 0.1f);
    Me().stance.wanted = PL_STAND;
    game.Seconds(2);
  }
}

static void Ladder(u32 i) {
  c_Game game("course", i);
  // Fifteen runs are five offsets from -0.2 to 0.2 m by three turns of -0.12, 0 and 0.12 rad. Run
  // 13 starts 0.1 m aside and is turned by 0.12.
  const float aside = 0.1f * (float(i % 5) - 2), turn = 0.12f * (float(i / 5) - 1);
  for (const bool up : {true, false}) {
    Put(game, up ? c_Vector3{-14 + aside, 3, 0} : c_Vector3{-14 + aside, 6, 4}, up ? turn : PI + turn);
    game.Do("key W 9");
    game.Seconds(9.5f);
    Count("players who don't get up a ladder or down again",
          Me().ladder.ladder || std::fabs(Me().pos.z - (up ? 4 : 0)) > 0.1f);
  }
}

static void Swim(u32 i) {
  c_Game game("squad", i);
  const float bank = i % 2 ? 1 : -1;
  // Odd runs swim towards +y and even ones towards -y, from the line y = 25, and each pair takes
  // another angle from -0.5 to 0.5 rad. Ashore means more than 5.5 m from that line on the chosen
  // side.
  Put(game, {23 - 5 * float(i), 25, -2}, (i % 2 ? 0 : PI) + 0.25f * (float(i / 2) - 2));
  game.Do("key W 16");
  const bool is_ashore = game.Until([&] { return (Me().pos.y - 25) * bank > 5.5f; }, 16);
  Count("swimmers who don't get ashore", !is_ashore);
}

static void Float(u32 i) {
  c_Game game("squad", i);
  Put(game, {15, 25 + 0.5f * (float(i) - 3), -2 - 0.1f * float(i)});
  game.Seconds(25);
  // Any health below TOUGH counts, so he needn't die within the 25 s.
  Count("players who press nothing in the water and drown", Me().health.Now() < TOUGH);
}

static void Gun(u32 i) {
  c_Game game("squad", i);
  // Eight places on an arc of 4 m around (35, -35), up to 1.2 rad to either side, each facing the
  // middle.
  const float from = PI + 0.35f * (float(i) - 3.5f);  // from behind it
  Put(game, {35 + 4 * std::sin(from), -35 + 4 * std::cos(from), 0}, from + PI);
  game.Do("use gun+0.7");
  game.Until([] { return Me().link.type == PL_LINK_GUN; }, 10);
  const bool serves = Me().link.type == PL_LINK_GUN;
  game.Do(FMT_Text("look %d 0", int(i % 3) * 700 - 700));
  game.Seconds(1);
  game.Do("hold use");
  game.Until([] { return Me().link.type == PL_LINK_NONE; }, 4);
  Count("players who don't get to a mounted gun or off it",
        !serves || Me().link.type != PL_LINK_NONE || !GetsAway(game));
}

// A jeep stands so close to a hut, on its one side or on the other.
static void BesideWall(u32 i) {
  c_Game game("squad", i);
  // Sixteen runs cover two headings, two values for the seat and four gaps from 0.1 to 0.85 m. Run
  // 13 has heading PI, seat 0 and the gap of 0.85.
  const float gap = 0.1f + 0.25f * float(i / 4 % 4), heading = i % 2 ? PI : 0;
  c_GM_vehicle& jeep = Vehicle("jeep");
  Put(game, {20, -28, 0});
  Me().link.EnterVehicle(&jeep, i / 2 % 2, false);
  game.Seconds(2);
  PutVehicle(jeep, {-17 + 0.85f + gap, -10, 0.8f}, heading);
  game.Seconds(2);
  // Undoes any harm from setting the jeep down, so that only what happens while getting out is
  // counted.
  Me().health.Restore();
  game.Do("hold use");
  game.Seconds(3);
  const bool is_hurt = !IsAlive() || Me().health.Now() < 0.999f * TOUGH, is_in_hut = Me().pos.x < -17;
  Count("players who don't get out of a jeep beside a wall, or hurt",
        is_hurt || is_in_hut || Me().link.type != PL_LINK_NONE || !GetsAway(game));
}

// Comrades walk to and fro over the player, or over a soldier.
static void Trampled(u32 i) {
  c_Game game("squad", i);
  const c_Vector3 at{-5, -15, 0};
  const float heading = 0.8f * float(i);
  c_GM_player* him = &Me();
  if (i % 2) {
    him = Soldier(game, 0, at, heading);
    him->ai->SetScriptMode(true);
    him->ai->wish.stance = PL_PRONE;
  } else {
    Put(game, at, heading);
    Me().stance.wanted = PL_PRONE;
  }
  game.Seconds(1.5f);
  const c_Vector3 lies = him->pos;
  std::vector<c_GM_player*> men;
  for (const float x : {-5.0f, -4.0f, 4.0f, 5.0f}) men.push_back(Soldier(game, 0, at + c_Vector3{x, x, 0}));
  for (int turn = 0; turn < 8; turn++) {
    for (c_GM_player* const man : men) {
      const c_Vector3 over = lies - man->pos;
      // The goal is 5 m beyond the one who lies there, on the line from the man through him, so
      // each turn leads over him and to the other side.
      Send(man, lies + over * (5 / over.Length()));
    }
    game.Seconds(5);
  }
  Count("people who lie and are shoved along by comrades who walk over them", him->pos.Dist(lies) > 0.3f);
}

// The number beside each name has to fit the way its function splits up i: fewer runs would leave
// out some of the angles, gaps or places.
int main(int count, char** words) {
  return Measure(count, words,
                 {{"hand", 24, Hand},
                  {"slope", 8, Slope},
                  {"ladder", 15, Ladder},
                  {"swim", 10, Swim},
                  {"float", 6, Float},
                  {"gun", 8, Gun},
                  {"beside_wall", 16, BesideWall},
                  {"trampled", 24, Trampled}});
}
