// A bridge without rails, on which people meet.
#include "bench/play/measure.h"

#include <cmath>

#include "base/format.h"
#include "game/script/functions/ai.h"

// Soldiers come from both sides.
static void Bridge(u32 seed) {
  // Four pairs start on opposite banks and are sent over at the same time, so that their ways
  // cross near the middle.
  c_Game game("bridge", seed);
  std::vector<c_GM_player*> men;
  for (int i = 0; i < 8; i++) {
    // Odd men take the bank at positive y, and i / 2 numbers the pairs. The pairs stand 1.2 apart
    // from -1.8 to 1.8, then the seed shifts them all by -2 to 2. With seed 0, men 0 and 1 both
    // have x = -3.8, at y -6 and 6.
    const float bank = i % 2 ? 1 : -1, x = (i / 2 - 1.5f) * 1.2f + float(seed % 5) - 2;
    men.push_back(Soldier(game, 1, {x, bank * (6 + seed % 3), 0}));
    Send(men.back(), {-x, -bank * 8, 0}, 2);
  }
  game.Seconds(40);
  for (const c_GM_player* man : men) Count("men who fall off a bridge on which they meet", man->pos.z < -1);
}

// The player runs straight over it, past comrades who stand there.
static void Run(u32 seed) {
  c_Game game("bridge", seed);
  for (u32 i = 0; i < 2; i++) Soldier(game, 0, {0.4f * (float((seed + i) % 4) - 1.5f), -1.5f + 3 * float(i), 0});
  c_GM_player& me = *GM_LocalCharacter();
  const float from = 0.15f * (float(seed % 7) - 3), to = 0.2f * (float(seed % 5) - 2);
  const c_Vector3 start{from, -3.6f, 0};
  const u32 stance = PL_STAND;
  // The sideways way comes first in atan2, so heading 0 points along y. The 7.2 is the way from y
  // = -3.6 to 3.6.
  const float heading = std::atan2(to - from, 7.2f);
  me.SetPos_FromScript(&start, &stance, &heading, 0);
  game.Seconds(0.5f);
  game.Do("key Left Shift 8");
  game.Do("key W 8");
  game.Until([&] { return me.pos.z < -0.5f || me.pos.y > 3.4f; }, 8);
  // Until also ends when its time is up, so both conditions are tested again: who is stuck before
  // 3.4 counts as well.
  Count("players who run past comrades on a bridge and fall or don't get over", me.pos.z < -0.5f || me.pos.y < 3.4f);
}

// His squad waits with him on it, or up on a tower.
static void Wait(u32 seed) {
  // Seven values of x and three of y make 21 places. Seeds 0 to 20 go through them on the bridge,
  // 21 to 41 on the tower.
  const bool is_tower = seed >= 21;
  c_Game game(is_tower ? "outpost" : "bridge", seed);
  const float x = float(seed % 7), y = float(seed / 7 % 3);
  const c_Vector3 at =
      is_tower ? c_Vector3{11.1f + 0.3f * x, 5.2f + 0.6f * y, 4} : c_Vector3{0.2f * x - 0.6f, 0.3f * y, 0};
  GM_LocalCharacter()->SetPos_FromScript(&at, nullptr, nullptr, 0);
  std::vector<c_GM_player*> men;
  for (int i = 0; i < 5; i++) {
    // They start at height 0 even when he stands at 4, so on the tower they have to find the way
    // up.
    men.push_back(Soldier(game, 0, {at.x + 1.2f * float(i) - 2, at.y - 8, 0}));
    SC_P_Ai_TeamCmds_Set(men[i]->gnt_player, 2);
    SC_P_Ai_TeamCmd_SetModeFollow(men[i]->gnt_player);
  }
  game.Seconds(45);
  // Each man is compared with all the others but himself, whose distance would be 0. Two who
  // overlap count as two.
  for (const c_GM_player* const man : men)
    Count(is_tower ? "men on a tower who stand in each other" : "men on a bridge who stand in each other",
          std::ranges::any_of(men, [&](auto* other) { return other != man && other->pos.Dist(man->pos) < 0.4f; }));
}

// His squad follows him over it, to and fro.
static void Follow(u32 seed) {
  c_Game game("bridge", seed);
  std::vector<c_GM_player*> men;
  for (u32 i = 0; i < 3 + seed % 3; i++) {
    men.push_back(Soldier(game, 0, {1.3f * float(i) - 2, -12, 0}));
    SC_P_Ai_TeamCmds_Set(men[i]->gnt_player, 2);
    SC_P_Ai_TeamCmd_SetModeFollow(men[i]->gnt_player);
  }
  for (u32 turn = 0; turn < 8; turn++) {
    // Steps of 5 modulo 13 give eight different x in the eight turns, from -6 to 6. The distance
    // goes through 6, 8, 10 and 12, and odd turns lead to the negative side: seed 0, turn 1 gives
    // -1,-8.
    const float x = float((seed * 7 + turn * 5) % 13) - 6, y = float(6 + (seed + turn) % 4 * 2);
    game.Do(FMT_Text("%s %.1f,%.1f,0 0.6", (seed + turn) % 2 ? "walk" : "run", x, turn % 2 ? -y : y));
    game.Seconds(10);
    for (size_t i = 0; i < men.size(); i++) {
      Count("men who fall off a bridge over which they follow", men[i]->pos.z < -1);
      const c_Vector3 bank{float(i) - 2, turn % 2 ? -9.0f : 9.0f, 0};
      // Who fell is put on the bank to which the player has just gone. Otherwise he would count
      // again in each later turn and follow no more.
      if (men[i]->pos.z < -1) men[i]->SetPos_FromScript(&bank, nullptr, nullptr, 0);
    }
  }
}

int main(int count, char** words) {
  return Measure(count, words, {{"bridge", 24, Bridge}, {"run", 24, Run}, {"wait", 42, Wait}, {"follow", 60, Follow}});
}
