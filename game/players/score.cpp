/*
 * Packs a player's score for the network and compares scores and ranks. A mask at the front tells
 * which values follow, so a message can carry only what has changed. Write works on a copy and
 * leaves the mask of the original set; clearing it is up to the caller.
 */
#include "game/players/score.h"

#include <algorithm>

#include "game/core/messages/messages.h"
#include "game/players/classes.h"

// ---- packed: only what has changed ----

template <class IO>
static void Layout(IO& io, s_GNT_Score& s) {
  io.Bits(s.changes, 7);
  if (s.changes & GNT_SCORE_KILLS) io.Bits(s.kills, 16);
  if (s.changes & GNT_SCORE_DEATHS) io.Bits(s.deaths, 16);
  if (s.changes & GNT_SCORE_POINTS) io.Bits(s.score, 32);
  if (s.changes & GNT_SCORE_RANK_POINTS) io.Bits(s.rank_points, 32);
  if (s.changes & GNT_SCORE_RANK) io.Bits(s.rank, 8);
}

void s_GNT_Score::Write(s_GNT_BitStream* stream, bool complete) const {
  s_GNT_Score sent = *this;
  if (complete) sent.changes = GNT_SCORE_ALL;
  GNT_Write(stream, sent);
}

void s_GNT_Score::Read(s_GNT_BitStream* stream) {
  // Values whose bits are missing stay as they were, so messages build on each other. The mask is
  // cleared afterwards because it marks what is still to be sent from here.
  GNT_Read(stream, this);
  changes = 0;
}

void s_GNT_Score::Reset(u32 groups) {
  if (groups & GNT_RESET_KILLS) kills = deaths = 0;
  if (groups & GNT_RESET_POINTS) {
    score = 0;
    fraction = 0;
  }
}

// ---- ranks and order ----

bool s_GNT_Score::HasRankFor(u32 class_index) const {
  const s_GM_MP_Class* const c = GM_MP_classes.GetClass(class_index);
  return c && rank >= c->required_rank;
}

bool s_GNT_Score::IsBefore(const s_GNT_Score& other, u32 position, u32 other_position) const {
  if (score != other.score) return score > other.score;
  if (kills != other.kills) return kills > other.kills;
  if (deaths != other.deaths) return deaths < other.deaths;
  return rank_points >= other.rank_points && position < other_position;
}

float s_GNT_Score::RankProgress() const {
  const u32 now = GM_MP_classes.GetRankLevel(rank), next = GM_MP_classes.GetRankLevel(rank + 1);
  // With levels 100 and 300, 150 points give 50 / 200 = 0.25. Levels that do not rise would mean
  // dividing by zero or less.
  if (next == MP_NO_RANK || next <= now) return 0;
  return std::max((static_cast<float>(rank_points) - static_cast<float>(now)) / static_cast<float>(next - now), 0.f);
}

u32 GNT_GetOnlineRank(i32 points) {
  constexpr i32 THRESHOLDS[GNT_ONLINE_RANKS] = {1,    24,   72,   144,  240,  384,  540,  720,  960,
                                                1320, 1800, 2520, 3480, 4800, 6240, 7800, 9840, 12000};
  if (points == -1) points = 1;
  // Counts the thresholds that the points have reached: 0 gives 0, 24 gives 2, and 12000 or more
  // gives 18.
  return static_cast<u32>(std::upper_bound(std::begin(THRESHOLDS), std::end(THRESHOLDS), points) -
                          std::begin(THRESHOLDS));
}
