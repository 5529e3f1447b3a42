// Splits a region into convex polygons. They use only its own points, so that neighbours share whole edges.
#pragma once

#include "base/types.h"
#include "game/ai/navigation/outline.h"

namespace outline {

struct s_Edge {
  u32 from = 0, to = 0;  // points
  auto operator<=>(const s_Edge&) const = default;
};
struct s_Region {
  t_Ring points;
  std::vector<s_Edge> edges;  // of outlines and holes in any order, the region to their left
};

std::vector<t_Ring> DecomposeWithHoles(const s_Region& region);
std::vector<t_Ring> DecomposeRing(t_Points ring);  // of either orientation; nothing comes of a degenerate one

}  // namespace outline
