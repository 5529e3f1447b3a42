// Engine and gearbox.
#include "game/weapons/vehicles/drive.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/numbers.h"
#include "engine/core/log.h"

namespace {
constexpr float RPM_STEP = 1000;                 // between the values of a curve
constexpr float ROLLS_FORWARD = 10, STANDS = 2;  // rpm of the wheels
}  // namespace

float GAM_VEH_GetCurve(std::span<const float> curve, float place) {
  if (!(place > 0)) return curve.front();
  if (place >= static_cast<float>(curve.size() - 1)) return curve.back();
  const auto index = static_cast<size_t>(place);
  return curve[index] + (curve[index + 1] - curve[index]) * (place - static_cast<float>(index));
}

float s_GM_veh_engine::GetTorque() const {
  if (rpm > rpm_cutoff || final_drive == 0) return 0;
  return Ratio(GAM_VEH_GetCurve(torque, std::fabs(rpm) / RPM_STEP), std::fabs(GetRatio()), 0);
}

void s_GM_veh_engine::Gearbox(float dt, u32 (&controls)[VEH_CONTROLS], float wheel_rpm) {
  rpm_wheels = wheel_rpm;
  const auto requested = [&](e_GM_veh_control control) { return std::exchange(controls[control], 0) != 0; };
  if (requested(VC_GEARBOX)) {
    manual = !manual;
    reverse = 0;  // by hand, each pedal keeps its meaning
  }
  const bool down = requested(VC_SHIFT_DOWN), up = requested(VC_SHIFT_UP);
  const float raw = wheel_rpm * final_drive;
  if (manual) {
    if (down && gear > 0) gear--;
    if (up && gear < gear_count) gear++;
  } else {
    DecideReverse(controls);
    shift_timer -= dt;
    ChooseGear(raw);
  }
  if (all_brake)
    rpm = std::max(rpm - dt * rpm_fall, rpm_idle);
  else
    rpm = std::max(Ratio(raw, GetRatio(), 0), drives ? rpm_driving : rpm_idle);
}

// The brake pedal, pressed anew while standing, drives backwards.
void s_GM_veh_engine::DecideReverse(const u32 (&controls)[VEH_CONTROLS]) {
  if (rpm_wheels > ROLLS_FORWARD) {
    if (std::exchange(reverse, 0)) LG(LOG_INFO, "Brake_Rev OFF ( revs>10.0f) wheels_revsmin: %2.2f", rpm_wheels);
  } else if (reverse && controls[VC_FORWARD] && speed < 1) {
    reverse = 0;
    LG(LOG_INFO, "Brake_Rev OFF (moving forward), wheels_revsmin: %2.2f", rpm_wheels);
  } else if (!reverse && controls[VC_BACK] && !was_back && rpm_wheels < STANDS) {
    reverse = 1;
    LG(LOG_INFO, "Brake_Rev ON");
  }
  was_back = controls[VC_BACK];
}

// Going back to the gear before waits for the shift delay, so that it doesn't swing between two.
void s_GM_veh_engine::ChooseGear(float raw) {
  if (reverse) {
    gear = 0;
    return;
  }
  if (!drives) {
    if (!gear && gear_count) gear = 1;  // or the first push after reversing would go backwards
    return;
  }
  u32 wanted = 1;
  while (wanted < gear_count &&
         !(Ratio(raw, gears[wanted], INFINITY) < (wanted < gear ? shift_down : shift_up)[wanted]))
    wanted++;
  if (wanted == gear || (wanted == last_gear && shift_timer > 0)) return;
  shift_timer = shift_delay;
  last_gear = std::exchange(gear, wanted);
}

float s_GM_veh_engine::GetSoundLevel(u32 layer) const {
  return GAM_VEH_GetCurve(drives ? sounds[layer].level_driving : sounds[layer].level_idle, rpm_smooth / RPM_STEP);
}

void s_GM_veh_engine::FollowWithSounds(float dt) {
  rpm_smooth = std::min(rpm_smooth + (rpm - rpm_smooth) * std::min(1.0f, 8 * dt), rpm_max);
  for (u32 i = 0; i < VEH_SOUNDS; i++) sound_level[i] += (GetSoundLevel(i) - sound_level[i]) * std::min(1.0f, 3 * dt);
}
