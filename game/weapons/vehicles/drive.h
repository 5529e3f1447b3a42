// What makes a vehicle move: engine, gearbox, steering, wheels and tracks, as its script describes them.
#pragma once

#include <span>
#include <vector>

#include "base/math.h"
#include "base/types.h"

struct s_NOD;

constexpr u32 VEH_WHEELS = 16, VEH_SOUNDS = 3, VEH_GEARS = 10, VEH_CURVE = 20;

enum e_GM_veh_control : u32 {
  VC_FORWARD = 0,
  VC_BACK = 1,
  VC_HANDBRAKE = 2,
  VC_LEFT = 3,
  VC_RIGHT = 4,
  VC_GEARBOX = 5,  // requests: stay until the gearbox has answered them
  VC_SHIFT_UP = 6,
  VC_SHIFT_DOWN = 7,
  VEH_CONTROLS = 11,
};

struct s_GM_veh_sound {  // of the running engine
  u32 sound = 0;
  c_Vector3 pos;  // in the vehicle's space
  float pitch0 = 0, rpm0 = 0, pitch1 = 0, rpm1 = 0;
  float level_driving[VEH_CURVE] = {}, level_idle[VEH_CURVE] = {};  // at 0, 1000, ... rpm
};

struct s_GM_veh_engine {
  float rpm_max = 0, rpm_idle = 0;
  float rpm_fall = 0;  // per second, while all wheels brake
  float rpm_driving = 0, rpm_cutoff = 0, rpm_overrev = 0, overrev_brake = 0;
  s_GM_veh_sound sounds[VEH_SOUNDS];
  float torque[VEH_CURVE] = {};
  float shift_delay = 0;
  u32 gear_count = 0;
  float final_drive = 0;
  float gears[VEH_GEARS] = {};  // the first one is reverse
  float shift_up[VEH_GEARS] = {}, shift_down[VEH_GEARS] = {};
  float drag[3] = {};  // constant, linear, quadratic
  u32 start_sound = 0, stop_sound = 0;
  float start_rate = 0, stop_rate = 0;  // per second

  u32 manual = 0;
  u32 gear = 0;
  float rpm = 0, rpm_smooth = 0, rpm_wheels = 0;
  u32 all_brake = 0, drives = 0, reverse = 0, was_back = 0;
  float shift_timer = 0;
  u32 last_gear = 0;
  float level = 0;  // 0 off, 1 running
  u32 playing[VEH_SOUNDS] = {};
  float sound_level[VEH_SOUNDS] = {};
  c_Vector3 direction;  // of travel, unit vector
  float speed = 0;

  float GetRatio() const { return gears[gear < VEH_GEARS ? gear : 0]; }
  float GetTorque() const;  // for all wheels together
  void Gearbox(float dt, u32 (&controls)[VEH_CONTROLS], float wheel_rpm);
  float GetSoundLevel(u32 layer) const;  // where it would settle
  void FollowWithSounds(float dt);

 private:
  void DecideReverse(const u32 (&controls)[VEH_CONTROLS]);
  void ChooseGear(float raw_rpm);
};

float GAM_VEH_GetCurve(std::span<const float> curve, float place);  // between its values, cut to its ends

struct s_GM_veh_steering {
  s_NOD* nod = nullptr;  // steering wheel
  float turn = 0;        // radians of it in full lock
  float max_angle = 0;
  float speed = 0, return_speed = 0;
  float curve[11] = {};
  float value = 0;  // -1 left .. 1 right
};

struct s_GM_veh_wheel {
  s_NOD* nod = nullptr;
  c_Vector3 pos, suspension;
  float physics_value = 0;
  float rest_length = 0, radius = 0;
  float torque = 0, torque_back = 0, torque_left = 0, torque_right = 0;  // shares
  float brake_foot = 0, brake_hand = 0, brake_empty = 0, brake_rolling = 0;
  float steering = 0;              // 0: not steered, negative: the other way
  c_Vector3 first_pos, first_rot;  // of the node, put back at the end
  float now_torque = 0, now_brake = 0;
  bool by_track = false;  // a track turns it
};

struct s_GM_veh_track {
  struct s_DriveWheel {
    s_NOD* nod = nullptr;
    float radius = 0, angle = 0;
  };
  struct s_Segment {
    s_NOD *nod = nullptr, *wheel1 = nullptr, *wheel2 = nullptr;
    u32 index1 = 0, index2 = 0;                 // of the wheels, in `wheels`
    float height = 0, rotation = 0, scale = 1;  // at rest
    float angle = 0, length = 0, dy = 0, dz = 0;
  };
  struct s_Wheel {
    s_NOD* nod = nullptr;
    u32 wheel = 0;  // of the vehicle
    float angle = 0, height = 0;
  };
  std::vector<s_DriveWheel> drive_wheels;
  std::vector<s_Segment> segments;
  std::vector<s_Wheel> wheels;
  float scroll = 0;  // of the texture, per metre
  float speed = 0;
  u32 spare = 0;
  float phase[2] = {};  // the second one moves the texture; materials point here
};

// State of a vehicle in messages: five steps of the controls, the rest as it was at the first of them.
struct s_GM_veh_netstate {
  static constexpr u32 STEPS = 5;
  float health = 0;
  u32 controls[STEPS] = {};  // bits: forward, back, left, right, handbrake
  float steering = 0, rpm = 0;
  bool with_wheels = false;
  u32 wheel_count = 0;
  float wheel_speed[VEH_WHEELS] = {};
  u32 gear = 0;
  bool manual = false, all_brake = false, drives = false, reverse = false, was_back = false;
};
template <class IO>
void Layout(IO& io, s_GM_veh_netstate& s);
