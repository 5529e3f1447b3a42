// The boat moves by this script's own pushes: the water bears it at three places, and there it is driven too.
#include "vehicle.h"

#define MASS 800.0f
#define STEP 0.04f  // seconds between two questions of the game
enum { FLOATS = 3 };
enum { NO_BODIES = 4, WATER = 2 };  // what a line shall not meet, and what it has met

float g_level;  // of its middle, afloat
c_Vector3 g_push[FLOATS], g_place[FLOATS];
int g_calm;  // questions since it moved

void AddGun(unsigned long me) {
  s_SC_MWP_Create gun;
  gun.weapon = 62;
  gun.on_vehicle = 1;
  gun.nod = gun.base = SC_NOD_Get(me, "post");
  gun.yaw = SC_NOD_Get(me, "yaw");
  gun.pitch = gun.direction = gun.barrel = SC_NOD_Get(me, "pitch");
  gun.camera = SC_NOD_Get(me, "cam");
  gun.entry = SC_NOD_Get(me, "entry");
  gun.barrel_length = 0.9f;
  gun.yaw_min = -1.1f;
  gun.yaw_max = 1.1f;
  gun.pitch_min = -0.3f;
  gun.pitch_max = 0.3f;
  gun.sensitivity = 1;
  gun.anim_folder = "mgun";
  gun.heat_per_shot = 0.012f;
  gun.cooling = 0.12f;
  SC_MWP_Create(&gun);
}

void AddSeats(unsigned long me) {
  s_SC_VehicleSeatInit seat;
  DescribeSeat(&seat, SEAT_DRIVER, 7);
  seat.view_nod = "eye1";
  seat.exit_nod = "exit1";
  seat.aim_nod = "eye1";
  SC_VEH_AddSeat(me, &seat);
  DescribeSeat(&seat, SEAT_GUN, 7);
  seat.flags |= 1;  // his own weapon is put away
  seat.mwp = SC_NOD_Get(me, "post");
  seat.view_nod = "eye2";
  seat.exit_nod = "exit2";
  seat.aim_nod = "eye2";
  SC_VEH_AddSeat(me, &seat);
}

// Its one wheel is a keel that nobody sees: only what has wheels has the sound of an engine.
void AddDrive(unsigned long me) {
  s_SC_Vehicle_WheelControl control;
  s_SC_Vehicle_Wheel keel;
  keel.suspension.z = -1;
  keel.pos.z = -0.1f;
  keel.rest_length = 0.05f;
  keel.radius = 0.05f;
  control.vehicle = me;
  control.scripted_control = control.scripted_physics = 1;
  control.wheel_count = 1;
  control.wheels = &keel;
  DescribeSteering(&control, me);
  DescribeEngine(&control, 1.3f);
  SC_VEH_WheelControlInit(&control);
}

void Add(c_Vector3 *to, c_Vector3 *what, float times) {
  to->x += what->x * times;
  to->y += what->y * times;
  to->z += what->z * times;
}

void GetAxis(unsigned long body, float x, float y, c_Vector3 *out) {
  c_Vector3 local, middle;
  local.x = x;
  local.y = y;
  SC_NOD_TransformToWorldSpace(body, &local, out);
  SC_NOD_GetWorldPos(body, &middle);
  Add(out, &middle, -1);
}

int MeetsWater(s_SC_TestCollisions *below) {
  below->segment.z = -2;
  below->flags = NO_BODIES;
  return SC_TestCollisions(below) && below->hit == WATER;
}

// Whoever goes back from a shore, on which it may lie with all but its stern, shoves it off.
int IsShovedOff(s_GAM_ObjScriptEvent *e) {
  s_SC_TestCollisions below;
  c_Vector3 stern;
  if (!e->control[DRIVE_BACK] || absr(e->control[DRIVE_SPEED]) > 2) return 0;
  stern.y = -2.3f;
  stern.z = 0.5f;
  SC_NOD_TransformToWorldSpace(e->param, &stern, &below.start);
  return MeetsWater(&below);
}

// Moves one float: the water lifts it, brakes its motion and its spin, and the motor pushes it.
void Push(int i, s_GAM_ObjScriptEvent *e, s_SC_TesmorObjState *now, int shoved) {
  float ahead = e->control[DRIVE_FORWARD] - (shoved ? 2 : 0.4f) * e->control[DRIVE_BACK];
  float turn = e->control[DRIVE_RIGHT] - e->control[DRIVE_LEFT];
  c_Vector3 *push = &g_push[i], *spin = &now->ang_momentum;
  c_Vector3 arm, forward, right;
  float depth, drift;
  GetAxis(e->param, i == 0 ? 0 : i == 1 ? -1.2f : 1.2f, i == 0 ? 2 : -1, &arm);
  GetAxis(e->param, 0, 1, &forward);
  GetAxis(e->param, 1, 0, &right);
  g_place[i] = now->pos;
  Add(&g_place[i], &arm, 1);
  SC_ZeroMem(push, sizeof(c_Vector3));
  depth = 1 + (g_level - g_place[i].z) / 0.2f;  // 1 bears its weight
  if (depth > 0 || shoved) Add(push, &forward, ahead * MASS * 3 * STEP / FLOATS);
  if (depth <= 0) return;
  push->x -= 0.02f * (spin->y * arm.z - spin->z * arm.y);
  push->y -= 0.02f * (spin->z * arm.x - spin->x * arm.z);
  push->z -= 0.02f * (spin->x * arm.y - spin->y * arm.x);
  push->z += (MASS * 9.81f * (depth < 3 ? depth : 3) - 5 * now->lin_momentum.z) * STEP / FLOATS;
  drift = now->lin_momentum.x * right.x + now->lin_momentum.y * right.y;
  Add(push, &now->lin_momentum, -0.4f * STEP / FLOATS);
  Add(push, &right, -2 * drift * STEP / FLOATS);
  Add(push, &right, (i == 0 ? 2 : -1) * turn * MASS * 0.4f * STEP);
}

void Float(s_GAM_ObjScriptEvent *e) {
  s_SC_TesmorObjState now;
  float *revs = (float *)&e->state[0];
  int i, shoved, driven = e->control[DRIVE_FORWARD] || e->control[DRIVE_BACK];
  *revs = driven ? 0.4f + absr(e->control[DRIVE_SPEED]) / 15 : 0;
  e->state[1] = driven;
  e->vec_count = 0;
  if (!driven && !e->control[DRIVE_SPEED] && !e->control[DRIVE_TURNING]) return;  // a push would wake it
  g_calm = driven || absr(e->control[DRIVE_SPEED]) > 0.2f || e->control[DRIVE_TURNING] > 0.2f ? 0 : g_calm + 1;
  if (g_calm > 2 / STEP) {  // the pushes would keep it awake for ever
    g_calm = 0;             // who pushes it off has as long to get it going
    SC_Tesmor_FallAsleep(e->param);
    return;
  }
  SC_Tesmor_GetState(e->param, &now);
  shoved = IsShovedOff(e);
  for (i = 0; i < FLOATS; i++) Push(i, e, &now, shoved);
  e->vec_count = FLOATS;
  e->vec_from = (unsigned long)g_push;
  e->vec_to = (unsigned long)g_place;
}

int OnEvent(s_GAM_ObjScriptEvent *e) {
  unsigned long me = e->nod;
  s_SC_TestCollisions below;
  switch (e->code) {
    case OBJECT_DRIVE_BODY:
      Float(e);
      return 1;
    case OBJECT_DRIVE_WHEEL:  // on a shore the keel holds it, or it would glide far up
      e->answer[WHEEL_BRAKE] = e->control[DRIVE_BACK] ? 0 : 1500;
      return 1;
    case OBJECT_END:
      SC_MWP_Remove(SC_NOD_Get(me, "post"));
      break;
    case OBJECT_INIT:
      SC_NOD_GetWorldPos(me, &below.start);
      g_level = below.start.z + 0.1f;
      below.start.z += 1;
      // A new one that the editor sets on the water still stands on its screw there.
      if (MeetsWater(&below)) g_level = below.start.z + below.distance * below.segment.z + 0.15f;
      CreateVehicle(me, 12090, 1);
      AddGun(me);
      AddSeats(me);
      AddDrive(me);
      break;
  }
  OnVehicleEvent(e);
  return 1;
}
