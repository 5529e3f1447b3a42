// The carrier steers by running its tracks apart: the game asks this script about every wheel.
#include "vehicle.h"

enum { PER_SIDE = 4 };  // wheels, from the front; those of the left side come first

// Numbers in names count from 1, so wheel i of an array is node i + 1. The finished name must fit
// 15 characters and the closing zero.
unsigned long Part(unsigned long me, char *format, int number) {
  char name[16];
  sprintf(name, format, number);
  return SC_NOD_Get(me, name);
}

void AddTurret(unsigned long me) {
  s_SC_MWP_Create gun;
  s_SC_NodeEntry barrels[2];
  gun.weapon = 62;
  gun.on_vehicle = 1;
  gun.flags = 1;  // it turns round and round
  // The gun goes by this node from now on: the gunner's seat and OBJECT_END find it as "turret".
  gun.nod = gun.base = gun.yaw = SC_NOD_Get(me, "turret");
  gun.pitch = gun.direction = SC_NOD_Get(me, "cradle");
  gun.camera = SC_NOD_Get(me, "sight");
  barrels[0].nod = SC_NOD_Get(me, "barrel1");
  barrels[1].nod = SC_NOD_Get(me, "barrel2");
  gun.barrel_count = 2;
  gun.barrels = barrels;
  gun.barrel_length = 1.3f;
  gun.yaw_min = -3.1416f;
  gun.yaw_max = 3.1416f;
  gun.pitch_min = -0.25f;
  gun.pitch_max = 0.25f;
  gun.sensitivity = 1;
  gun.pitch_speed = 1;
  gun.yaw_speed = 1.5f;
  gun.turn_sound = 6007;
  gun.heat_per_shot = 0.008f;
  gun.cooling = 0.12f;
  SC_MWP_Create(&gun);
}

void AddSeats(unsigned long me) {
  s_SC_VehicleSeatInit seat;
  DescribeSeat(&seat, SEAT_DRIVER, 8);
  seat.flags |= HIDDEN | ONLY_OUTSIDE;
  seat.dead_rule = 2;  // the dead stay inside
  seat.view_nod = "eye1";
  seat.exit_nod = "exit1";
  seat.aim_nod = "eye1";
  SC_VEH_AddSeat(me, &seat);
  // This sets the flags afresh, so ONLY_OUTSIDE is gone, but it leaves dead_rule alone: the 2
  // holds for the gunner too.
  DescribeSeat(&seat, SEAT_GUN, 8);
  seat.flags |= HIDDEN | FULL_CIRCLE;
  seat.mwp = SC_NOD_Get(me, "turret");
  seat.view_nod = "eye2";
  seat.exit_nod = "exit2";
  seat.aim_nod = "eye2";
  SC_VEH_AddSeat(me, &seat);
}

void AddDrive(unsigned long me) {
  s_SC_Vehicle_WheelControl control;
  s_SC_Vehicle_Wheel wheel[2 * PER_SIDE];
  int i;
  for (i = 0; i < 2 * PER_SIDE; i++) {
    wheel[i].nod = Part(me, "wheel%d", i + 1);
    wheel[i].pos.x = i < PER_SIDE ? -1.05f : 1.05f;
    wheel[i].pos.y = 1.5f - i % PER_SIDE;
    wheel[i].pos.z = -0.1f;
    wheel[i].suspension.z = -1;
    wheel[i].rest_length = 0.45f;
    wheel[i].radius = 0.35f;
  }
  control.vehicle = me;
  control.scripted_control = 1;
  control.wheel_count = 2 * PER_SIDE;
  control.wheels = wheel;
  DescribeEngine(&control, 0.6f);
  for (i = 0; i < 5; i++) control.torque[i] = 2000;
  control.gear_count = 1;
  // Unlike the jeep's, the gear for going back is not negative: the sign of the share that
  // DriveWheel answers gives the direction.
  control.gears[0] = control.gears[1] = 1;
  control.final_drive = 18;
  SC_VEH_WheelControlInit(&control);
}

// `first_wheel` counts from 1. Three pieces span four wheels, each between two neighbours: 5 takes
// track5 to track7 and wheel5 to wheel8.
void AddTrack(unsigned long me, int first_wheel, char *sprocket) {
  s_SC_Vehicle_TrackDefinition track;
  s_SC_Vehicle_TrackSegment piece[PER_SIDE - 1];
  s_SC_Vehicle_TrackWheel drive;
  int i;
  for (i = 0; i < PER_SIDE - 1; i++) {
    piece[i].nod = Part(me, "track%d", first_wheel + i);
    piece[i].wheel1 = Part(me, "wheel%d", first_wheel + i);
    piece[i].wheel2 = Part(me, "wheel%d", first_wheel + i + 1);
  }
  drive.nod = SC_NOD_Get(me, sprocket);
  drive.radius = 0.32f;
  track.vehicle = me;
  track.wheel_count = 1;
  track.wheels = &drive;
  track.segment_count = PER_SIDE - 1;
  track.segments = piece;
  track.scroll = 1;
  SC_VEH_AddTrack(&track);
}

void DriveWheel(s_GAM_ObjScriptEvent *e) {
  float ahead = e->control[DRIVE_FORWARD] - e->control[DRIVE_BACK];
  float turn = e->control[DRIVE_RIGHT] - e->control[DRIVE_LEFT];
  // With keys at 1, forward and right give the left wheels 0.4 + 1 = 1.4 and the right ones 0.4 -
  // 1 = -0.6; right alone gives 1 and -1, which turns it on the spot.
  float share = ahead * 0.4f + (e->wheel < PER_SIDE ? turn : -turn);
  // Opposite keys cancel out, so forward and back together brake it just as no key does.
  int brakes = e->control[DRIVE_HANDBRAKE] || (!ahead && !turn);
  // Once it turns this fast both tracks pull alike, or the turn would go on gathering speed.
  if (absr(e->control[DRIVE_TURNING]) > 0.8f) share = ahead * 0.4f;
  e->answer[WHEEL_SHARE] = brakes ? 0 : share;
  e->answer[WHEEL_BRAKE] = brakes ? 1500 : 0;
  e->answer[WHEEL_FASTEST] = 24;
}

int OnEvent(s_GAM_ObjScriptEvent *e) {
  unsigned long me = e->nod;
  switch (e->code) {
    case OBJECT_DRIVE_WHEEL:
      DriveWheel(e);
      return 1;
    case OBJECT_END:
      SC_MWP_Remove(SC_NOD_Get(me, "turret"));
      break;
    case OBJECT_INIT:
      // With armour 4 a shot takes 1.5 / 4 = 0.375 of 100 and an explosion 60 / 4 = 15, so from
      // full health the seventh explosion wrecks it.
      CreateVehicle(me, 12089, 4);
      AddTurret(me);
      AddSeats(me);
      AddDrive(me);
      AddTrack(me, 1, "sprocket_left");
      AddTrack(me, 1 + PER_SIDE, "sprocket_right");
      break;
  }
  OnVehicleEvent(e);
  return 1;
}
