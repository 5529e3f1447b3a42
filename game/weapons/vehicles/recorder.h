// Records how a vehicle moves, and plays such recordings (".va") back.
#pragma once

#include <vector>

#include "base/types.h"
#include "engine/physics/bodies.h"

class c_GM_vehicle;

struct s_GM_veh_drivestate {
  float rpm = 0, steering = 0;
  u8 drives = 0;
};
struct s_GM_veh_frame {
  s_Tesmor_obj_state state;
  float time = 0;  // seconds since the start
  s_GM_veh_drivestate drive;
};

class c_GM_VehRecorder {
 public:
  void Init(c_GM_vehicle* recorded) { vehicle = recorded, frames.clear(); }
  void AddFrame(float time);
  int SaveVa(const char* path) const;    // 1 = written
  int SaveManm(const char* path) const;  // for the animation tools
  void FreeFrames() { frames.clear(); }

  c_GM_vehicle* vehicle = nullptr;
  std::vector<s_GM_veh_frame> frames;
};

class c_GM_VehAnim {
 public:
  int Load(c_GM_vehicle* driven, const char* path);  // 0: nothing to play
  int Apply(float time);                             // 0: it is over
  void ApplyFrame(size_t index);
  float GetLength() const { return frames.empty() ? 0 : frames.back().time; }

  c_GM_vehicle* vehicle = nullptr;
  std::vector<s_GM_veh_frame> frames;
  size_t current = 0;
};
