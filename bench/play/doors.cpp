// Soldiers at doors of every kind.
#include "bench/play/measure.h"

#include <cmath>

#include "game/characters/anim/animation_numbers.h"
#include "game/level/physics/doors.h"

// Alone and by four, out and in.
static void Pass(u32 seed) {
  // Each entry is a house with its middle. The name becomes part of the count's text, so the two
  // hinged doors count together.
  constexpr struct {
    const char* door;
    float x, y;
  } HOUSES[] = {{"a hinged door", -12, -9}, {"a hinged door", 0, -9},    {"a slide door", 12, -9},
                {"two leaves", -12, 9},     {"a wide slide door", 0, 9}, {"two slide leaves", 12, 9}};
  c_Game game("doors", seed);
  // The seed packs four choices: its lowest bit one man or four, the next in or out, seed / 4 the
  // direction outside, and from 8 on a corpse. Seed 13 means four men who go in, from heading 3.9,
  // past a corpse.
  const bool out = seed / 2 % 2;
  struct s_Man {
    c_GM_player* who;
    c_Vector3 to;
    std::string door;
  };
  std::vector<s_Man> men;
  for (const auto& [door, x, y] : HOUSES)
    for (u32 i = 0; i < (seed % 2 ? 4 : 1); i++) {
      const float heading = seed / 4 * 1.3f;
      // The four stand at the corners of a rectangle of 2 by 1.8 around the middle. Outside they
      // stand 1 apart, about 5 from it.
      const c_Vector3 in(x + (i % 2 ? 1.2f : -0.8f), y + (i / 2 ? 0.6f : -1.2f), 0);
      const c_Vector3 outside(x + 5 * std::sin(heading) + i % 2, y + 5 * std::cos(heading) + i / 2, 0);
      men.push_back({Soldier(game, 1, out ? in : outside), out ? outside : in, door});
    }
  for (const auto& [door, x, y] : HOUSES)
    if (seed >= 8) Soldier(game, 1, {x - 3.6f, y, 0})->Kill(nullptr, 0, 1e6f);  // a corpse lies before it
  for (const s_Man& man : men) Send(man.who, man.to);
  game.Seconds(40);
  for (const s_Man& man : men) Count("men who don't get through " + man.door, man.who->pos.Dist(man.to) > 2);
}

// Fourteen leave a hut whose door opens outwards.
static void Crowd(u32 seed) {
  c_Game game("crowd", seed);
  std::vector<c_GM_player*> men;
  // Rows of five, by whole division: man 13 stands at 8.7,-1.3.
  for (int i = 0; i < 14; i++) men.push_back(Soldier(game, 1, {6 + i % 5 * 0.9f, 0.9f - i / 5 * 1.1f, 0}));
  const float heading = seed * 0.6f;
  for (int i = 0; i < 14; i++) Send(men[i], {8 + 7 * std::sin(heading) + i % 4, 9 * std::cos(heading) + i / 4, 0}, 2);
  game.Seconds(60);
  // Asks only whether he is still within the walls' area around 8,0. Whether he reached his goal
  // doesn't matter.
  for (const c_GM_player* man : men)
    Count("men who stay in a crowded hut", std::fabs(man->pos.x - 8) < 3 && std::fabs(man->pos.y) < 2.5f);
}

// A script locks the door while he is about to open it.
static void Lock(u32 seed) {
  c_Game game("crowd", seed);
  c_GNT_Door& door = GNT_doors.doors[seed % 2];
  c_GM_player* const man = Soldier(game, 1, {seed % 2 ? 7.0f : -8.0f, 0, 0});
  Send(man, {0, 8, 0});
  // The script strikes once his AI has taken up the door, and then 0 to 1.65 seconds later,
  // depending on seed / 2.
  game.Until([&] { return man->ai->door.active; }, 10);
  game.Seconds(0.15f * (seed / 2));
  // If the leaf already moves, the lock comes too late to test anything, and the run counts
  // nothing.
  if (door.open > 0.01f) return;
  door.SetState(DOOR_LOCKED);
  // Until tells whether its condition came true, so here true is the bad outcome.
  Count("locked doors that a soldier opens", game.Until([&] { return door.open > 0.1f; }, 15));
}

// One stands before the leaf, one behind it, and somebody leans on it.
static void Lean(u32 seed) {
  c_Game game("crowd", seed);
  c_GNT_Door& door = GNT_doors.doors[0];
  // The leaf turns by up to 105 degrees. Seed 7 opens it by 0.55, which is 57.75 degrees, and puts
  // the nearer man 0.45 from the hinge.
  const float open = 0.35f + 0.1f * (seed % 5), turn = open * 105 * PI / 180, near = 0.35f + 0.1f * (seed / 5);
  // leaf points from the hinge along the door, towards -y when it is shut. side stands at right
  // angles to it, against the way in which it opens, so a positive factor is the side the leaf
  // comes from.
  const c_Vector3 hinge(-10.9f, 0.65f, 0), leaf(std::sin(turn), -std::cos(turn), 0), side(leaf.y, -leaf.x, 0);
  c_GM_player* const before = Soldier(game, 1, hinge + leaf * near + side * 0.12f);
  c_GM_player* const behind = Soldier(game, 1, hinge + leaf * (near + 0.62f) - side * 0.33f);
  before->ai->SetScriptMode(true);
  behind->ai->SetScriptMode(true);
  // Only now does the leaf come between the two, as their places were reckoned from this angle.
  door.SetOpenState(open);
  game.Seconds(0.2f);
  float fastest = 0;
  for (int frame = 0; frame < 8 * 25; frame++) {
    // Halfway, after 4 seconds, the man behind is released from script mode and walks off, while
    // the door is still pushed.
    if (frame == 4 * 25) {
      behind->ai->SetScriptMode(false);
      Send(behind, {-8, 1, 0});
    }
    // A steady push of 1.6 in each frame. From the fourth second on, every 25th frame gives a
    // shove of 4 instead.
    door.Impulse(frame % 25 || frame < 4 * 25 ? 1.6f : 4);
    game.Seconds(0.04f);
    // Speed is taken after each frame, since a jerk would be over by the end of the run.
    fastest = std::max({fastest, before->vel.Length(), behind->vel.Length()});
  }
  Count("men whom a door hurls away that somebody leans on", fastest > 6);
}

// Four stand at the hinge of an open door, and go out and in.
static void Hinge(u32 seed) {
  c_Game game("crowd", seed);
  std::vector<c_GM_player*> men;
  for (int i = 0; i < 4; i++) {
    // They stand a quarter turn apart, 0.15 from the hinge, so the leaf opened below passes
    // through their midst.
    const float heading = seed * 0.7f + i * PI / 2;
    men.push_back(Soldier(game, 1, {-10.9f + 0.15f * std::sin(heading), 0.65f + 0.15f * std::cos(heading), 0}));
  }
  GNT_doors.doors[0].SetOpenState(0.3f + 0.1f * (seed % 7));
  // Odd men go to one side of the wall and even ones to the other, whichever side they stand on.
  for (int i = 0; i < 4; i++) Send(men[i], {i % 2 ? -13.0f : -8.0f, 0, 0});
  float fastest = 0;
  for (int frame = 0; frame < 3 * 25; frame++) {
    game.Seconds(0.04f);
    for (const c_GM_player* man : men) fastest = std::max(fastest, man->vel.Length());
  }
  Count("men at a door's hinge whom the leaf hurls away", fastest > 6);
}

// A jeep has burnt out before the door; two go in and two come out.
static void Wreck(u32 seed) {
  c_Game game("wreck", seed);
  for (const char* jeep : {"jeep1", "jeep2"}) BurnOut(Vehicle(jeep));
  game.Seconds(4);
  std::vector<std::pair<c_GM_player*, c_Vector3>> men;
  for (int i = 0; i < 8; i++) {
    // Men 0 to 3 belong to the hut at -8, the others to the one at 8. In each, the odd two start
    // inside and the even two outside: man 5 starts at 9,-1 and goes out.
    const float hut = i / 4 ? 8 : -8, heading = seed * 0.7f + i;
    const c_Vector3 in(hut + i % 2, i % 4 / 2 - 1.0f, 0), out(hut + 7 * std::sin(heading), 7 * std::cos(heading), 0);
    men.push_back({Soldier(game, 1, i % 2 ? in : out), i % 2 ? out : in});
  }
  for (const auto& [who, to] : men) Send(who, to);
  game.Seconds(60);
  for (const auto& [who, to] : men) {
    // Who dies on the way is usually also far from his goal, so he can count in both lines.
    Count("men who don't get past a wreck before a door", who->pos.Dist(to) > 2);
    Count("men who die at a wreck before a door", who->GetPhase() != e_GM_pl_phase::alive);
  }
}

// He leaps out of a place to which six others run.
static void Leap(u32 seed) {
  c_Game game("crowd", seed);
  c_GM_player* const man = Soldier(game, 1, {0, -9, 0});
  for (int i = 0; i < 6; i++) {
    // Six men on a circle of 1.3, 60 degrees apart, all sent to the spot where he stands.
    const float heading = i * PI / 3 + seed * 0.1f;
    Send(Soldier(game, 1, {1.3f * std::sin(heading), -9 + 1.3f * std::cos(heading), 0}), {0, -9, 0}, 0.3f);
  }
  // A later leap finds them closer around him: 0.7 seconds after they set off with seed 0, 2.54
  // with seed 23.
  game.Seconds(0.7f + 0.08f * seed);
  man->StartSpecialMove(0, ANIM_DIVE, 0, {0, -5.5f, 0}, PL_STAND, {});
  float fastest = 0;
  for (int frame = 0; frame < 50; frame++) {
    game.Seconds(0.04f);
    // Only his own speed counts, not that of the six.
    fastest = std::max(fastest, man->vel.Length());
  }
  Count("men who leap and are hurled away by those behind them", fastest > 6);
}

int main(int count, char** words) {
  return Measure(count, words,
                 {{"pass", 16, Pass},
                  {"crowd", 12, Crowd},
                  {"wreck", 10, Wreck},
                  {"lock", 24, Lock},
                  {"lean", 20, Lean},
                  {"hinge", 48, Hinge},
                  {"leap", 24, Leap}});
}
