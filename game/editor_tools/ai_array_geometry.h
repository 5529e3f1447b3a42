// The shape of an AI polygon: a ring of points, judged as seen from above.
#pragma once

#include <array>
#include <vector>

#include "game/editor_tools/ai_array_commands.h"

using t_AIA_Ring = std::vector<c_Vector3>;
using t_AIA_Triangle = std::array<c_Vector3, 3>;

int ED_AIARRAY_Orientation2D(c_Vector3 a, c_Vector3 b, c_Vector3 c);  // 1 counter-clockwise, -1 clockwise, 0 a line
bool ED_AIARRAY_PointInTriangle2D(c_Vector3 point, const t_AIA_Triangle&);  // edges count
int ED_AIARRAY_PolyWinding(const t_AIA_Ring&);                              // as the orientation
std::vector<t_AIA_Triangle> ED_AIARRAY_Triangulate(t_AIA_Ring);  // of a ring that crosses itself, as far as it goes
float ED_AIARRAY_RayTriangle(c_Vector3 origin, c_Vector3 direction, const t_AIA_Triangle&);  // AIA_NO_HIT = missed
void ED_AIARRAY_RayPolygon(const t_AIA_Ring&, s_AIA_RayTest*);
c_Vector3 ED_AIARRAY_ClosestPointOnSegment(c_Vector3 point, c_Vector3 from, c_Vector3 to);
