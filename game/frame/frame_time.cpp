// How long a frame took, and how much of that the game sees.
#include <algorithm>

#include "engine/desktop/system.h"
#include "engine/render/i3d_driver.h"
#include "game/core/frame_time.h"
#include "game/core/module.h"
#include "game/core/movie.h"
#include "game/core/view_modes.h"
#include "game/frame/frame.h"
#include "game/frame/menu_slots.h"
#include "game/net/core/network_game.h"
#include "game/net/events/replay.h"

namespace {

constexpr float LONGEST_STEP = 0.1f;

double SecondsSince(i64 reading, i64* now) {
  QueryPerformanceCounter(now);
  return static_cast<double>(*now - reading) / GAM_time.frequency;
}

// Real seconds since the previous frame; with a frame cap it waits until they are enough.
float MeasureFrame() {
  const float cap = GAM_properties.fps_cap;
  i64 now = 0;
  double passed = SecondsSince(GAM_time.reading, &now);
  while (cap > 0 && passed < 1 / static_cast<double>(cap)) passed = SecondsSince(GAM_time.reading, &now);
  GAM_time.reading = now;
  return static_cast<float>(passed);
}

bool IsPaused() { return GAM_options.pause || !GAM_time.advances || (GM_menus.IsPaused() && GM_menus.IsAnyOpen()); }

}  // namespace

void GAM_FrameTime_Update() {
  GAM_time.real_dt = MeasureFrame();
  float dt = GAM_time.real_dt * GAM_properties.time_scale;
  const bool waits = GNT_main.restart_pending && !GNT_IsReplaying();  // a film goes on to what it waits for
  if (waits || (GM_movie.IsPlaying() && !GNT_game.IsMultiplayer())) dt = 0;
  if (GNT_main.client) {
    const c_GNET_replay& replay = *GNT_main.client->replay;
    dt = dt * replay.GetSpeed() + replay.GetScreenshotStep();
  }
  GAM_time.menu_dt = dt;
  GAM_time.dt = GAM_time.scenery_dt = IsPaused() ? 0 : std::min(dt, LONGEST_STEP);
  I3D_driver->SetFrameTime(GAM_time.dt);
}

void GAM_FrameTime_FpsMeter() {
  GAM_time.meter_frames++;
  GAM_time.meter_seconds += GAM_time.real_dt;
  if (GAM_time.meter_seconds <= 1) return;
  GAM_time.fps = GAM_time.meter_frames / GAM_time.meter_seconds;
  GAM_time.meter_frames = GAM_time.meter_seconds = 0;
  GAM_fps.current = std::clamp(GAM_time.fps, 12.0f, 60.0f);
  GAM_fps.smoothed = 0.6f * GAM_fps.smoothed + 0.4f * GAM_fps.current;
}
