// Testers for level designers: ways of the AI, respawn points, frame rates over the level.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "base/math.h"
#include "game/core/system/time.h"

struct s_GAM_FpsPoint {  // 36 bytes in files
  c_Vector3 position;
  std::array<float, 6> fps{};  // for the headings 0, 60, ... 300 degrees
};

struct s_GAM_FpsTest {
  bool visible = true;  // the wedges are drawn
  std::vector<s_GAM_FpsPoint> points;
  s_W_Time date;
  u32 duration = 0;  // ms
  std::string computer;
  float step = 3;                              // metres between two points
  float value = 60;                            // kept for those who read the file
  float critical = 30, ok = 50, optimal = 70;  // frames per second
};
extern s_GAM_FpsTest GAM_fps_test;

bool GAM_FPSTEST_Load();  // true: the level has stored results
bool GAM_FPSTEST_IsRunning();
void GAM_FPSTEST_Tick();  // between two frames
void GAM_FPSTEST_Stop();
std::string GAM_FPSTEST_Report();
void GAM_FPSTEST_DrawWedges();
void GAM_AITEST_DrawMarks();
void GAM_AITEST_ClearMarks();
void GAM_ReleaseTesters();  // all of them, at the module's end
