// What a camera's angle of view means on screens of other shapes.
#pragma once

#include <algorithm>

// The angle spans a picture of 4:3. What is wider shows more at its sides, not less above and below.
inline float I3D_SpannedWidth(float width, float height) { return std::min(width, height * 4 / 3); }
