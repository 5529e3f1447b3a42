// Large triangles get more corners where a lamp shines on them, since light is computed for each corner.
#pragma once

#include "engine/render/shading.h"

// The object's own mesh, or a finer one that is valid until the next call.
s_ShownMesh LDE_Refine(const I3D_obj&, const c_Matrix& world);
