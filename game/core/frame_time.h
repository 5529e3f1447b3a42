// The program state, and the time of its frames.
#pragma once

#include "base/types.h"
#include "game/core/spans.h"

enum e_GAM_State : u32 {
  GAM_STATE_EDITOR = 1,
  GAM_STATE_GAME = 2,
  GAM_STATE_PARTICLE_EDITOR = 3,
  GAM_STATE_SOUND_TEST = 4,
  GAM_STATE_ANIM_EDITOR = 6,
  GAM_STATE_RELEASING = 18,
};
extern e_GAM_State GAM_state;

// A new level runs unseen for a while: first the countdown, in which time stands still, then the frames after it.
constexpr u32 GAM_START_COUNTDOWN = 10;
constexpr u32 GAM_FRAME_SCENE_SHOWN = 46;
constexpr u32 GAM_FRAME_SOUND_STARTS = 50;

struct s_GAM_LevelTime {
  u32 countdown = 0;                                 // frames until a new level's first tick, 0 = none starts
  bool from_save = false;                            // the last level was built from a saved game
  u32 frames_of_level = GAM_FRAME_SOUND_STARTS + 1;  // since the countdown ended
};

struct s_GAM_FrameTime : GM_OfLevel<s_GAM_LevelTime, GM_NotSaved<"each start of a level counts anew">> {
  double frequency = 1;   // counter readings per second
  i64 reading = 0;        // of the counter, when the previous frame was measured
  float real_dt = 0;      // seconds since the previous frame, neither scaled nor limited
  float dt = 0;           // game time of this frame: scaled, 0 while paused, at most 0.1
  float scenery_dt = 0;   // as dt, but rain and smoke fill a saved game's first picture while the rest waits for it
  float menu_dt = 0;      // scaled, but neither paused nor limited
  u32 frame = 0;          // frames since the program started
  bool advances = false;  // game time passes in this frame
  float meter_frames = 0, meter_seconds = 0, fps = 0;
};
extern s_GAM_FrameTime GAM_time;

// Thins out effects at low rates.
struct s_GAM_FpsStat {
  float current = 30;  // frames per second, 12..60
  float smoothed = 30;
};
extern s_GAM_FpsStat GAM_fps;

bool GAM_IsGameMode();
