// What is left of a polygon when others are cut out of it. They may overlap, touch and share edges.
#pragma once

#include "game/ai/navigation/convex_partition.h"

namespace outline {

// All rings are counter-clockwise. Where a cutter meets the edge of the ground, the height is that of the ground.
s_Region Subtract(t_Points ground, std::span<const t_Points> cutters);

}  // namespace outline
