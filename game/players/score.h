// Kills, deaths, points and ranks of a network player.
#pragma once

#include "base/types.h"

struct s_GNT_BitStream;

enum e_GNT_ScoreChange : u32 {
  GNT_SCORE_KILLS = 1,
  GNT_SCORE_DEATHS = 2,
  GNT_SCORE_POINTS = 4,
  GNT_SCORE_RANK_POINTS = 8,
  GNT_SCORE_RANK = 16,
  GNT_SCORE_ALL = 31,
};
// What ResetPlayerScores and ResetScores clear.
enum e_GNT_ScoreGroup : u32 { GNT_RESET_POINTS = 1, GNT_RESET_KILLS = 2 };

struct s_GNT_Score {
  u32 changes = 0;  // e_GNT_ScoreChange, not yet sent
  u16 kills = 0, deaths = 0;
  i32 score = 0;
  float fraction = 0;  // of a point
  i32 rank_points = 0;
  u32 rank = 0;

  void Write(s_GNT_BitStream* stream, bool complete) const;
  void Read(s_GNT_BitStream* stream);
  void Reset(u32 groups);

  bool HasRankFor(u32 class_index) const;
  // Order of the score table; the positions decide what is equal otherwise. No strict order: for insertion only.
  bool IsBefore(const s_GNT_Score& other, u32 position, u32 other_position) const;
  float RankProgress() const;  // 0 to 1 on the way to the next rank
};

constexpr u32 GNT_ONLINE_RANKS = 18;
u32 GNT_GetOnlineRank(i32 points);  // 0 to GNT_ONLINE_RANKS
