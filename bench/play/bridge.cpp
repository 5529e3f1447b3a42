// Soldiers who come from both sides to a bridge without rails.
#include "bench/play/measure.h"

static void Bridge(u32 seed) {
  c_Game game("bridge", seed);
  std::vector<c_GM_player*> men;
  for (int i = 0; i < 8; i++) {
    const float bank = i % 2 ? 1 : -1, x = (i / 2 - 1.5f) * 1.2f + float(seed % 5) - 2;
    men.push_back(Soldier(game, 1, {x, bank * (6 + seed % 3), 0}));
    Send(men.back(), {-x, -bank * 8, 0}, 2);
  }
  game.Seconds(40);
  for (const c_GM_player* man : men) Count("men who fall off a bridge on which they meet", man->pos.z < -1);
}

int main(int count, char** words) { return Measure(count, words, {{"bridge", 24, Bridge}}); }
