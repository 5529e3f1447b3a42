// What polygon nodes of the AI's ground know.
#pragma once

#include <vector>

#include "base/math.h"
#include "base/types.h"

struct s_NOD;

enum e_AIA_PolyKind : u32 { AIA_WALKABLE = 0, AIA_HOLE = 1 };
enum e_AIA_PolyFlag : u32 {
  AIA_POLY_DOWNHILL_ONLY = 1,  // of walkable ones: a way may lead down through it, but not up
  AIA_POLY_BLOCKER = 2,        // of holes: left out of the ground until a script switches it on
};

struct s_AIA_PolyData {
  u32 kind = AIA_WALKABLE;
  std::vector<u32> vertices;  // entity indices of the vertex nodes, in ring order
  u32 flags = 0;
};

// Null for whatever is something else.
s_NOD* ED_AIARRAY_GetVertex(u32 entity);
s_AIA_PolyData* ED_AIARRAY_GetPoly(const s_NOD*);
s_AIA_PolyData* ED_AIARRAY_GetPolyOfVertex(const s_NOD* vertex);
u32 ED_AIARRAY_PolyIndexOf(const s_NOD* vertex);                              // its entity; 0 = none
std::vector<c_Vector3> ED_AIARRAY_GetRing(const std::vector<u32>& vertices);  // of those that exist
void ED_AIARRAY_Attach(u32 vertex, s_NOD* poly);

// Rings and vertices are kept in step.
void ED_AIARRAY_OnVertexDeleted(s_NOD*);
void ED_AIARRAY_OnPolyDeleted(s_NOD*);
void ED_AIARRAY_OnPolyDuplicated(const s_NOD* source, s_NOD* copy);
