// Vehicles: a body on wheels. Each wheel is a ray with a spring, a damper, a motor, a brake and a tyre.
#pragma once

#include "engine/physics/shapes.h"

constexpr u32 VEHICLE_WHEELS = 16;

struct s_Tesmor_wheel {
  c_Vector3 attach;  // root node's space
  float rot[4] = {1, 0, 0, 0};
  float rest = 0, radius = 0, damping = 0, spring = 0;
  u32 material = 0;
};

struct s_Tesmor_vehicle {
  s_NOD* root = nullptr;
  u32 num_wheels = 0;
  s_Tesmor_wheel* wheels = nullptr;
};

bool COM_Tesmor_AddVehicle(const s_Tesmor_vehicle*);  // copies the wheels; replaces an earlier vehicle of this root
bool COM_Tesmor_DelVehicle(s_NOD* root);
u32 COM_Tesmor_GetMaterialIndexByMaterialName(const char*);  // tyre material; unknown = 0

void COM_Tesmor_SetVehicleWheelMotor(s_NOD* root, u32 wheel, float torque);  // Nm, positive = forward, stays set
void COM_Tesmor_SetVehicleWheelBrake(s_NOD* root, u32 wheel, float torque);
void COM_Tesmor_SetVehicleWheelAngularSpeed(s_NOD* root, u32 wheel, float speed);  // rad/s
void COM_Tesmor_SetVehicleWheelAngle(s_NOD* root, u32 wheel, float angle);
void COM_Tesmor_SetVehicleWheelCompression(s_NOD* root, u32 wheel, float compression);  // metres; 0 = in the air
void COM_Tesmor_SetVehicleWheelAngularSpeedLimit(s_NOD* root, u32 wheel, float speed);  // bounds what the motor adds
void COM_Tesmor_SetVehicleWheelAngularAccelerationLimit(s_NOD* root, u32 wheel, float per_second);
float COM_Tesmor_GetVehicleWheelMotor(s_NOD* root, u32 wheel);
float COM_Tesmor_GetVehicleWheelBrake(s_NOD* root, u32 wheel);
float COM_Tesmor_GetVehicleWheelAngularSpeed(s_NOD* root, u32 wheel);
float COM_Tesmor_GetVehicleWheelAngle(s_NOD* root, u32 wheel);
float COM_Tesmor_GetVehicleWheelCompression(s_NOD* root, u32 wheel);
float COM_Tesmor_GetVehicleWheelAngularSpeedLimit(s_NOD* root, u32 wheel);
float COM_Tesmor_GetVehicleWheelAngularAccelerationLimit(s_NOD* root, u32 wheel);
// (1, 0, 0) turned by `rot` is the way the wheel rolls, in the root's space.
void COM_Tesmor_SetVehicleWheelSteer(s_NOD* root, u32 wheel, const float rot[4]);
void COM_Tesmor_GetVehicleWheelSteer(s_NOD* root, u32 wheel, float rot[4]);
void COM_Tesmor_SetVehicleWheelPtcProps(s_NOD* root, u32 wheel, u32 kind, bool emit);  // dust
