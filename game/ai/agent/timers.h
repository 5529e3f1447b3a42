// Values of a mind's timers that count nothing.
#pragma once

constexpr float AI_NEVER = 77777776.0f;
constexpr float AI_NOT_STARTED = -1;  // of the timers of talk
