// What appears and vanishes gradually.
#pragma once

#include <algorithm>

struct s_HUD_Fade {
  bool shows = false;  // else it vanishes
  float now = 0;       // 0 to 1
  float rate = 0;      // per second; 0 = it has got there

  void Start(bool show, float per_second) {  // 0 = at once
    shows = show;
    rate = per_second;
    if (rate == 0) now = shows ? 1.0f : 0.0f;
  }
  void Tick(float dt) {
    if (!(rate > 0)) return;
    now = std::clamp(now + (shows ? rate : -rate) * dt, 0.0f, 1.0f);
    if (now == (shows ? 1.0f : 0.0f)) rate = 0;
  }
};
