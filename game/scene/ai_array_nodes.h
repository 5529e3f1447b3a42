// What polygon nodes of the AI's ground know.
#pragma once

#include <vector>

#include "base/types.h"

enum e_AIA_PolyKind : u32 { AIA_WALKABLE = 0, AIA_HOLE = 1 };
enum e_AIA_PolyFlag : u32 {
  AIA_POLY_DOWNHILL_ONLY = 1,  // of walkable ones
  AIA_POLY_BLOCKER = 2,        // of holes: the ground's builder leaves them to scripts
};

struct s_AIA_PolyData {
  u32 kind = AIA_WALKABLE;
  std::vector<u32> vertices;  // entity indices of the vertex nodes, in ring order
  u32 flags = 0;
};
