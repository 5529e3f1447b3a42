// Allows so much at once, and from then on no more than comes back with time.
#pragma once

#include <algorithm>

struct s_GNT_Budget {
  float spent = 0;

  void Tick(float gain) { spent = std::max(spent - gain, 0.0f); }
  bool Take(float cost, float most) {
    const bool is_allowed = spent + cost <= most;
    if (is_allowed) spent += cost;
    return is_allowed;
  }
};
