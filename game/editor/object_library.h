// Libraries of objects and the page that places them.
#pragma once

#include "base/math.h"

void ED_LIB_ResetCreationProps();
void ED_LIB_Release();  // empties the library and deletes library files without items
void ED_LIB_PlaceMarked(c_Vector3 point, c_Vector3 normal);  // a click of the Placeator
