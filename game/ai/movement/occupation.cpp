// A character holds the hideout that it goes to from the first step, and the one it comes from until it has left it.
#include <utility>

#include "game/ai/hideout.h"
#include "game/ai/movement/controller.h"
#include "game/characters/player.h"

// Keeps a character's claims on two hideouts, the one it goes to and the one it leaves. OccHO_New
// shifts the current claim to prev_hideout, which is given up on arrival or once the player is
// more than 1.5 away. A failed search or an early stop can make it the current one again.
static bool IsAway(const c_GM_player& player, const c_Vector3& place) {
  constexpr float AT_THE_PLACE2 = 2.25f;
  return player.pos.Dist2(place) > AT_THE_PLACE2;
}

static void GiveUp(c_GM_Hideout** hideout, const c_GM_player& player) {
  if (*hideout) std::exchange(*hideout, nullptr)->Leave(&player);
}

void c_GM_pl_ai_move::OccHO_New(c_GM_Hideout* cover, const c_Vector3& pos) {
  GiveUp(&prev_hideout, Player());
  // The same hideout again keeps its claim; shifting it to prev_hideout would let the next tick
  // give it up.
  if (cover == hideout) return;
  prev_hideout = hideout;
  prev_hideout_pos = Player().pos;
  hideout = cover;
  hideout_pos = pos;
  if (cover) cover->SetOccupant(&Player());
}

void c_GM_pl_ai_move::OccHO_SearchWayFailed() {
  GiveUp(&hideout, Player());
  hideout = std::exchange(prev_hideout, nullptr);
  hideout_pos = prev_hideout_pos;
}

void c_GM_pl_ai_move::OccHO_MoveStopped() {
  // This must come first: the former hideout is taken back only when the new one is gone.
  if (IsAway(Player(), hideout_pos)) GiveUp(&hideout, Player());
  if (!hideout && prev_hideout) {
    hideout = std::exchange(prev_hideout, nullptr);
    hideout_pos = prev_hideout_pos;
  }
}

void c_GM_pl_ai_move::OccHO_MoveFinished() { GiveUp(&prev_hideout, Player()); }

void c_GM_pl_ai_move::OccHO_DoTick() {
  if (prev_hideout && IsAway(Player(), prev_hideout_pos)) GiveUp(&prev_hideout, Player());
}

void c_GM_pl_ai_move::OccHO_ForSetPos(c_GM_Hideout* cover) {
  OccHO_Release();
  hideout = cover;
  hideout_pos = Player().pos;
  cover->SetOccupant(&Player());
}

void c_GM_pl_ai_move::OccHO_Release() {
  GiveUp(&hideout, Player());
  GiveUp(&prev_hideout, Player());
}
