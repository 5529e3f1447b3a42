// What a face's weights, lids and speech do to the parts of a head that are named "brow left", "eye right",
// "lip left" ... and "mouth".
#pragma once

#include "base/math.h"

struct c_xic_interface;

// In the part's own frame, about its origin. False: it is no such part, and stands still.
bool FACE_GetFeatureMove(const c_xic_interface&, const char* part, c_Matrix* out);
