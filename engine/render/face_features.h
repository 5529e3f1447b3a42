// What a face's weights, lids and speech do to the parts of a head that are named "brow left", "eye right",
// "lip left" ... and "mouth".
#pragma once

#include "base/math.h"

struct c_xic_interface;

// Gives the move of one part of the face, in the part's own frame and about its origin. False: this part never moves.
bool FACE_GetFeatureMove(const c_xic_interface&, const char* part, c_Matrix* out);
