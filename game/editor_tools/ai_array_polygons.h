// AI polygons in the scene: making and changing them, and keeping rings and vertices in step.
#pragma once

#include <optional>

#include "game/editor_tools/ai_array_geometry.h"
#include "game/scene/ai_array_nodes.h"

struct s_NOD;

u32 ED_AIARRAY_CreateVertex(c_Vector3 at);                               // 0 = failed
bool ED_AIARRAY_CreatePoly(u32 kind, const std::vector<u32>& vertices);  // which become its children

struct s_AIA_EdgePoint {
  c_Vector3 point;
  size_t end = 0;  // place of the edge's end in the ring
};
std::optional<s_AIA_EdgePoint> ED_AIARRAY_FindEdgePoint(const s_NOD* poly, c_Vector3 near, float reach2);
void ED_AIARRAY_InsertVertexOnEdge(s_NOD* poly, const s_AIA_EdgePoint&);

// These leave the selection empty.
void ED_AIARRAY_WeldSelected(float reach2);
void ED_AIARRAY_MoveSelectedTo(c_Vector3 target);
void ED_AIARRAY_RemoveDuplicateVertices();

void ED_AIARRAY_SelectNear(c_Vector3 point, float reach2);
void ED_AIARRAY_SelectPolysOfVertices();
void ED_AIARRAY_SelectVerticesOfPolys();
void ED_AIARRAY_KeepVerticesOfSelectedPolys();
