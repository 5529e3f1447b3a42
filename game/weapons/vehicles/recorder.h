// Records how a vehicle moves, and plays such recordings (".va") back.
#pragma once

#include <string>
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
  c_GM_VehRecorder() = default;
  ~c_GM_VehRecorder();
  c_GM_VehRecorder(const c_GM_VehRecorder&) = delete;
  c_GM_VehRecorder& operator=(const c_GM_VehRecorder&) = delete;

  void Init(c_GM_vehicle* recorded);  // one records at a time
  void AddFrame(float time);
  bool SaveVa(const char* path) const;    // true = written
  bool SaveManm(const char* path) const;  // for the animation tools
  void FreeFrames() { frames.clear(); }

  c_GM_vehicle* vehicle = nullptr;  // null once it is removed: the recording has ended, and can still be saved
  std::string name;                 // of its body
  std::vector<s_GM_veh_frame> frames;
};

class c_GM_VehAnim {
 public:
  bool Load(c_GM_vehicle* driven, const char* path);  // false: nothing to play
  bool Apply(float time);                             // false: it is over
  void ApplyFrame(size_t index);
  float GetLength() const { return frames.empty() ? 0 : frames.back().time; }

  c_GM_vehicle* vehicle = nullptr;
  std::vector<s_GM_veh_frame> frames;
  size_t current = 0;
};
