// Soldiers who go from place to place among houses.
#include "bench/play/measure.h"

#include <cmath>
#include <random>

// A dozen in a town whose houses stand close, in and out and upstairs.
static void Town(u32 seed) {
  const c_Vector3 places[] = {
      {-16, -9, 0},    {16, -9, 0}, {0, -9, 0},      {-10, -8, 0}, {8, -9.5f, 0}, {-17, -17, 0}, {17, -17, 0},
      {-13, -4, 0},    {-7, -4, 0}, {-1, -4, 0},     {5, -4, 0},   {11, -4, 0},   {-12, -14, 0}, {-6, -14, 0},
      {-0.5f, -14, 0}, {5, -14, 0}, {11.5f, -14, 0}, {1, 2, 0},    {8, 3, 0},     {1, 3, 3},     {6, 2, 3}};
  c_Game game("town", seed);
  std::mt19937 random(seed);
  struct s_Man {
    c_GM_player* who;
    // This default reads who, so who has to be declared before it.
    c_Vector3 to = who->pos;
    bool fast = false, late = false;
  };
  std::vector<s_Man> men;
  for (int i = 0; i < 12; i++) men.push_back({Soldier(game, 1, places[i])});
  for (int way = 0; way < 3; way++) {
    // Two men may draw the same place. The draw follows from the seed, so a game can be played
    // again just as it was.
    for (s_Man& man : men) Send(man.who, man.to = places[random() % std::size(places)], 1.5f);
    for (int frame = 0; frame < 50 * 25; frame++) {
      game.Seconds(0.04f);
      // Speed is looked at in every frame, because a man who is hurled may be slow again long
      // before his 50 s are over.
      for (s_Man& man : men) man.fast |= man.who->vel.Length() > 12;
    }
    for (s_Man& man : men) man.late |= man.who->pos.Dist(man.to) > 3;
  }
  for (const s_Man& man : men) {
    Count("men in a crowded town who don't get where they are sent", man.late);
    Count("men in a crowded town who are hurled away", man.fast);
    // All twelve are of one side and no enemy is made, so a death comes from the town itself.
    Count("men in a crowded town who die by nobody's hand", man.who->GetPhase() != e_GM_pl_phase::alive);
  }
}

// Six who are to cross two huts that the level's walkable area knows nothing of.
static void NoHole(u32 seed) {
  c_Game game("nohole", seed);
  std::vector<std::pair<c_GM_player*, c_Vector3>> men;
  for (int i = 0; i < 6; i++) {
    // Neighbours start a third of PI apart and take the two huts in turn. With seed 0 the first
    // goes from (-6, 6) to (-6, -6), straight through the hut at (-6, 0).
    const float heading = seed * 0.5f + i * PI / 3;
    const c_Vector3 hut(i % 2 ? 6 : -6, 0, 0), side(6 * std::sin(heading), 6 * std::cos(heading), 0);
    men.push_back({Soldier(game, 1, hut + side), hut - side});
  }
  for (const auto& [who, to] : men) Send(who, to, 1.5f);
  game.Seconds(60);
  for (const auto& [who, to] : men) Count("men who don't get round a house that has no hole", who->pos.Dist(to) > 3);
}

int main(int count, char** words) { return Measure(count, words, {{"town", 12, Town}, {"nohole", 16, NoHole}}); }
