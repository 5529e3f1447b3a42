// What all vehicles share: their sound, and how they are damaged, repaired, wrecked and brought back.
#include "events.h"

enum { SEAT_GUNNER = 1, SEAT_DRIVER = 2, SEAT_GUN = 3 };
enum {  // flags of a seat
  ARMS_AWAY = 1,
  NO_WEAPONS = 2,
  SEES_HIMSELF = 4,
  HIDDEN = 0x10,
  FULL_CIRCLE = 0x20,
  ONLY_OUTSIDE = 0x40
};
enum { TEXT_DRIVER = 12085, TEXT_PASSENGER = 12086, TEXT_GUNNER = 12088 };
enum { MESSAGE_DAMAGE = 334 };  // p2: how much, of 100. The game sends it to what lies on its roof or under water.
enum { WRECK_STAYS = 20 };      // seconds, in a game of several players

float g_armour;  // what hits it is divided by this
int g_wrecked_for;

void CreateVehicle(unsigned long me, unsigned long name_text, float armour) {
  s_SC_VehicleInit car;
  g_armour = armour;
  SC_ObjScript_SetFlags(me, WANTS_SHOTS | WANTS_EXPLOSIONS);
  car.name_text = name_text;
  car.script_nod = me;
  car.root = SC_NOD_Get(me, "body");
  car.flag = SC_NOD_Get(me, "flag");
  car.anim_folder = "jeep";
  car.icon = "g\\mp\\icons\\map\\vehicle.tga";
  car.horn = 6006;
  car.shadow = 6;
  SC_VEH_Create(&car);
}

// Fills in all but the seat's nodes and its gun. Seen from outside, the camera is that far behind the node "cam3".
void DescribeSeat(s_SC_VehicleSeatInit *seat, unsigned long kind, float behind) {
  char *pose = kind == SEAT_DRIVER ? "drive" : "sit";
  seat->kind = kind;
  seat->flags = kind == SEAT_GUNNER ? 0 : ARMS_AWAY | NO_WEAPONS | SEES_HIMSELF;
  seat->name_text = kind == SEAT_DRIVER ? TEXT_DRIVER : kind == SEAT_GUN ? TEXT_GUNNER : TEXT_PASSENGER;
  seat->pitch_min = -0.8f;
  seat->pitch_max = 0.8f;
  seat->yaw_min = -1.6f;
  seat->yaw_max = 1.6f;
  seat->anim0 = "in";
  seat->anim1 = "out";
  seat->anim6 = "dead";
  seat->anim2 = pose;
  seat->anim3 = pose;
  seat->anim4 = pose;
  seat->anim5 = pose;
  seat->camera_nod = "cam3";
  seat->camera_eye.y = -behind;
  seat->camera_eye.z = behind / 4;
  seat->overturn = -0.2f;
}

// `pitch`: of its sound; 1 is a car's.
void DescribeEngine(s_SC_Vehicle_WheelControl *c, float pitch) {
  int i, k;
  c->rpm_max = 4500;
  c->rpm_idle = 800;
  c->rpm_fall = 2000;
  c->rpm_driving = 900;
  c->rpm_cutoff = 4400;
  c->rpm_overrev = 4600;
  c->overrev_brake = 100;
  for (k = 0; k < 2; k++) {
    c->sounds[k].sound = 6001 + k;  // idle and fast: one fades into the other
    c->sounds[k].pitch0 = 0.8f * pitch;
    c->sounds[k].rpm0 = 800;
    c->sounds[k].pitch1 = 1.5f * pitch;
    c->sounds[k].rpm1 = 4500;
    for (i = 0; i < 20; i++) {  // each stands for a thousand revolutions more
      float fast = i < 4.5f ? i / 4.5f : 1, level = k ? fast : 1 - fast;
      c->sounds[k].level_driving[i] = level;
      c->sounds[k].level_idle[i] = level * 0.7f;
    }
  }
  c->start_sound = 6003;
  c->stop_sound = 6004;
  c->start_rate = 1;
  c->stop_rate = 1;
}

void DescribeSteering(s_SC_Vehicle_WheelControl *c, unsigned long me) {
  int i;
  c->steering_nod = SC_NOD_Get(me, "steer");
  c->steering_turn = 3;
  c->steering_max = 0.55f;
  c->steering_speed = 1.6f;
  c->steering_return = 2.5f;
  for (i = 0; i < 11; i++) c->steering_curve[i] = i / 10.0f;
}

void ShowPartsUnlessWrecked(unsigned long me) {
  unsigned long body = SC_NOD_Get(me, "body");
  SC_DUMMY_Set_DoNotRenHier2(SC_NOD_Get(me, "parts"), SC_NOD_GetDSTR(body) != body);
}

void PlayBlast(unsigned long me) {
  c_Vector3 pos;
  SC_NOD_GetWorldPos(SC_NOD_Get(me, "body"), &pos);
  SC_SND_PlaySound3D(4030, &pos);
}

// The server decides; `by` and `weapon` get the credit for the crew.
void Hurt(unsigned long me, float damage, unsigned long by, unsigned long weapon) {
  s_SC_Expl_CreateInfo blast;
  float health = SC_VEH_GetHealthInfo(me);
  if (SC_IsMpClient() || health <= 0) return;
  health -= damage / 100;
  SC_VEH_SetHealthInfo(me, health);
  if (health > 0) return;
  SC_NOD_GetWorldPos(SC_NOD_Get(me, "body"), &blast.pos);
  blast.pos.z += 0.8f;  // the body would hold it in
  blast.player_id = by;
  blast.radius = 6;
  blast.damage = 120;
  blast.impulse = 3000;
  blast.weapon = 59;
  blast.particles = 3;
  SC_Explosion_Make(&blast);
  PlayBlast(me);
  SC_NOD_SetDSTR2(me, "body", "wreck", by, weapon);
  ShowPartsUnlessWrecked(me);
}

// A server calls this once a second.
void BringBack(unsigned long me) {
  s_sphere start;
  float distance;
  if (SC_VEH_GetHealthInfo(me) > 0 || ++g_wrecked_for < WRECK_STAYS) return;
  SC_NOD_GetWorldPos(me, &start.center);
  start.radius = 3;
  if (SC_GetNearestPlayer(&start, 8, &distance)) return;  // it would crush who stands there
  g_wrecked_for = 0;
  SC_NOD_Restore(me);
  SC_VEH_SetHealthInfo(me, 1);
  ShowPartsUnlessWrecked(me);
}

void OnVehicleEvent(s_GAM_ObjScriptEvent *e) {
  unsigned long me = e->nod;
  float health = SC_VEH_GetHealthInfo(me);
  if (e->interval < 0 && !SC_IsMpClient()) e->interval = 1;  // also in a saved game that knows of no ticks
  switch (e->code) {
    case OBJECT_STAGE_CHANGED:
      if (e->p2 && health <= 0) PlayBlast(me);  // on
    case OBJECT_RESTORED:
      ShowPartsUnlessWrecked(me);
      break;
    case OBJECT_END:
      SC_VEH_Remove(me);
      break;
    case OBJECT_TICK:
      if (SC_IsMpGame()) BringBack(me);
      ShowPartsUnlessWrecked(me);  // another script may have restored it
      break;
    case OBJECT_MESSAGE:
      if (e->p1 == MESSAGE_DAMAGE) Hurt(me, e->p2, 0, 0);
      break;
    case OBJECT_REPAIR:
      if (health > 0 && e->value > 0) SC_VEH_SetHealthInfo(me, health + e->value);
      break;
    case OBJECT_HIT:
      if (e->hit_kind == HIT_SHOT) Hurt(me, 1.5f / g_armour, SC_P_GetHandle(e->hit_player), 0);
      if (e->hit_kind == HIT_EXPLOSION) Hurt(me, 60 / g_armour, SC_P_GetHandle(e->expl_player), 59);
      break;
  }
}
