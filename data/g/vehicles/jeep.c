// How the jeep drives and who sits in it. The game turns the driver's keys into the work of its wheels.
#include "vehicle.h"

void AddSeats(unsigned long me) {
  s_SC_VehicleSeatInit seat;
  DescribeSeat(&seat, SEAT_DRIVER, 6);
  seat.view_nod = "eye1";
  seat.exit_nod = "exit1";
  seat.aim_nod = "eye1";
  SC_VEH_AddSeat(me, &seat);
  DescribeSeat(&seat, SEAT_GUNNER, 6);
  seat.view_nod = "eye2";
  seat.exit_nod = "exit2";
  seat.aim_nod = "eye2";
  SC_VEH_AddSeat(me, &seat);
}

void AddWheels(unsigned long me, s_SC_Vehicle_Wheel *wheel) {
  char name[8];
  int i;
  for (i = 0; i < 4; i++) {
    int front = i < 2;
    sprintf(name, "wheel%d", i + 1);
    wheel[i].nod = SC_NOD_Get(me, name);
    wheel[i].pos.x = i & 1 ? 0.72f : -0.72f;
    wheel[i].pos.y = front ? 1.25f : -1.2f;
    wheel[i].pos.z = 0.02f;
    wheel[i].suspension.z = -1;
    wheel[i].rest_length = 0.35f;
    wheel[i].radius = 0.38f;
    wheel[i].torque = front ? 0.5f : 1;
    wheel[i].torque_back = -wheel[i].torque;
    wheel[i].brake_foot = 700;
    wheel[i].brake_hand = front ? 1 : 1500;  // a wheel that brakes, however little, is not driven
    wheel[i].brake_empty = 1500;
    wheel[i].brake_rolling = 300;  // it stops by itself before one has found the brake
    wheel[i].steering = front;
  }
}

void AddGearbox(s_SC_Vehicle_WheelControl *c) {
  float torque[5] = {300, 420, 450, 440, 380};
  float gears[6] = {-0.3f, 0.16f, 0.33f, 0.5f, 0.75f, 1};  // back, then 1 to 5
  int i;
  for (i = 0; i < 5; i++) c->torque[i] = torque[i];
  for (i = 0; i < 6; i++) c->gears[i] = gears[i];
  c->shift_delay = 0.4f;
  c->gear_count = 5;
  c->final_drive = 5;
  for (i = 0; i < 10; i++) {
    c->shift_up[i] = 3800;
    c->shift_down[i] = 1700;
  }
  // The first one climbs steep banks from standstill. It ends soon, or a tap on the gas would kill who is near.
  c->shift_up[1] = 900;
  c->shift_down[1] = 700;
  c->drag[0] = 0.025f;
  c->drag[1] = 0.008f;
  c->drag[2] = 0.0005f;  // speed lost in a second
}

void Make(unsigned long me) {
  s_SC_Vehicle_WheelControl control;
  s_SC_Vehicle_Wheel wheels[4];
  CreateVehicle(me, 12087, 1);
  AddSeats(me);
  AddWheels(me, wheels);
  control.vehicle = me;
  control.wheel_count = 4;
  control.wheels = wheels;
  DescribeSteering(&control, me);
  DescribeEngine(&control, 1);
  AddGearbox(&control);
  SC_VEH_WheelControlInit(&control);
}

int OnEvent(s_GAM_ObjScriptEvent *e) {
  if (e->code == OBJECT_INIT) Make(e->nod);
  OnVehicleEvent(e);
  return 1;
}
