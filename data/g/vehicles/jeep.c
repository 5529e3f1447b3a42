// How the jeep drives, who sits in it, and what it withstands.
#include "events.h"

float g_health;

void AddSeats(unsigned long me) {
  s_SC_VehicleSeatInit seat;
  seat.kind = 2, seat.flags = 2;  // the driver
  seat.name_text = 12085;
  seat.view_nod = "eye1", seat.exit_nod = "exit1", seat.aim_nod = "eye1";
  seat.pitch_min = -0.8f, seat.pitch_max = 0.8f;
  seat.yaw_min = -1.6f, seat.yaw_max = 1.6f;
  seat.anim0 = "in", seat.anim1 = "out";
  seat.anim2 = "drive", seat.anim3 = "drive", seat.anim4 = "drive", seat.anim5 = "drive";
  seat.anim6 = "dead";
  seat.camera_nod = "cam3";
  seat.overturn = -0.2f;
  SC_VEH_AddSeat(me, &seat);
  seat.kind = 1, seat.flags = 0;
  seat.name_text = 12086;
  seat.view_nod = "eye2", seat.exit_nod = "exit2", seat.aim_nod = "eye2";
  seat.anim2 = "sit", seat.anim3 = "sit", seat.anim4 = "sit", seat.anim5 = "sit";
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
    wheel[i].brake_hand = front ? 0 : 1500;
    wheel[i].brake_empty = 1500;
    wheel[i].brake_rolling = 15;
    wheel[i].steering = front;
  }
}

void AddEngine(s_SC_Vehicle_WheelControl *c) {
  float torque[5] = {300, 420, 450, 440, 380};
  float gears[5] = {-0.3f, 0.28f, 0.5f, 0.75f, 1};  // back, then 1 to 4
  int i;
  c->rpm_max = 4500, c->rpm_idle = 800, c->rpm_fall = 2000, c->rpm_driving = 900;
  c->rpm_cutoff = 4400, c->rpm_overrev = 4600, c->overrev_brake = 100;
  for (i = 0; i < 5; i++) c->torque[i] = torque[i], c->gears[i] = gears[i];
  c->shift_delay = 0.4f;
  c->gear_count = 4;
  c->final_drive = 5;
  for (i = 0; i < 10; i++) {
    c->shift_up[i] = 3800;
    c->shift_down[i] = i > 1 ? 1700 : 0;
  }
  c->drag[0] = 0.025f, c->drag[1] = 0.008f, c->drag[2] = 0.0005f;  // speed lost in a second
}

void AddSounds(s_SC_Vehicle_WheelControl *c) {
  int i, k;
  for (k = 0; k < 2; k++) {
    c->sounds[k].sound = 6001 + k;  // idle and fast: one fades into the other
    c->sounds[k].pitch0 = 0.8f, c->sounds[k].rpm0 = 800;
    c->sounds[k].pitch1 = 1.5f, c->sounds[k].rpm1 = 4500;
    for (i = 0; i < 20; i++) {
      float level = k ? i / 20.0f : 1 - i / 20.0f;
      c->sounds[k].level_driving[i] = level;
      c->sounds[k].level_idle[i] = level * 0.7f;
    }
  }
  c->start_sound = 6003, c->stop_sound = 6004;
  c->start_rate = 1, c->stop_rate = 1;
}

void Make(unsigned long me) {
  s_SC_VehicleInit car;
  s_SC_Vehicle_WheelControl control;
  s_SC_Vehicle_Wheel wheels[4];
  int i;
  g_health = 100;
  SC_ObjScript_SetFlags(me, 3);  // it hears of shots and blasts
  car.name_text = 12087;
  car.script_nod = me;
  car.root = SC_NOD_Get(me, "body");
  car.flag = SC_NOD_Get(me, "flag");
  car.anim_folder = "jeep";
  car.horn = 6006;
  car.shadow = 6;
  SC_VEH_Create(&car);
  AddSeats(me);
  AddWheels(me, wheels);
  control.vehicle = me;
  control.wheel_count = 4;
  control.wheels = wheels;
  control.steering_nod = SC_NOD_Get(me, "steer");
  control.steering_turn = 3;
  control.steering_max = 0.55f;
  control.steering_speed = 1.6f, control.steering_return = 2.5f;
  for (i = 0; i < 11; i++) control.steering_curve[i] = i / 10.0f;
  AddEngine(&control);
  AddSounds(&control);
  SC_VEH_WheelControlInit(&control);
}

void Hurt(s_GAM_ObjScriptEvent *e) {
  s_SC_Expl_CreateInfo blast;
  if (g_health <= 0) return;
  g_health -= e->hit_kind == HIT_EXPLOSION ? 60 : e->hit_kind == HIT_SHOT ? 1.5f : 0;
  SC_VEH_SetHealthInfo(e->nod, g_health / 100);
  if (g_health > 0) return;
  SC_NOD_GetWorldPos(e->nod, &blast.pos);
  blast.radius = 6, blast.damage = 120, blast.impulse = 3000;
  blast.weapon = 59, blast.particles = 3;
  SC_Explosion_Make(&blast);
  SC_SND_PlaySound3D(4030, &blast.pos);
  SC_NOD_SetDSTR(e->nod, "body", "wreck");
}

int OnEvent(s_GAM_ObjScriptEvent *e) {
  switch (e->code) {
    case OBJECT_INIT: Make(e->nod); break;
    case OBJECT_END: SC_VEH_Remove(e->nod); break;
    case OBJECT_HIT: Hurt(e); break;
  }
  e->interval = -1;
  return 1;
}
