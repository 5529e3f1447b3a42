// Large triangles get more corners where a lamp shines on them, since light is computed for each corner.
#pragma once

#include <vector>

#include "engine/render/shading.h"

struct s_I3D_Item;

// The object's own mesh, or a finer one that is valid until the next call.
s_ShownMesh LDE_Refine(const I3D_obj&, const c_Matrix& world);
// Which corners of a part belong to faces that are too large to hold the light of these lamps at their corners alone.
std::vector<bool> LDE_CoarseCorners(const s_I3D_Item&, const c_Matrix& world, t_Lamps);
