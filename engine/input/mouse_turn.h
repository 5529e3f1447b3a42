// How far the mouse turns a view.
#pragma once

// Hundredths of a radian for each count at sensitivity 1: a full turn takes about 5,000 counts at the usual one.
constexpr float INP_TURN_PER_COUNT = 0.21f;
