// A machine gun that stands on the ground: whoever stands behind it can use it.
#include "events.h"

void Make(unsigned long me) {
  s_SC_MWP_Create gun;
  s_SC_NodeEntry barrel;
  gun.weapon = 62;
  gun.nod = me;
  gun.base = SC_NOD_Get(me, "base");
  gun.yaw = SC_NOD_Get(me, "yaw");
  gun.pitch = SC_NOD_Get(me, "pitch");
  gun.direction = SC_NOD_Get(me, "barrel");
  gun.barrel = gun.direction;
  gun.camera = SC_NOD_Get(me, "cam");
  gun.use = SC_NOD_Get(me, "use");
  gun.entry = SC_NOD_Get(me, "entry");
  barrel.nod = gun.barrel;
  gun.barrel_count = 1;
  gun.barrels = &barrel;
  gun.use_radius = 1;
  gun.use_distance = 3;
  gun.use_cosine = 0;
  // In radians: it swings some 63 degrees to either side, so whoever stands behind it cannot turn
  // it right round.
  gun.yaw_min = -1.1f;
  gun.yaw_max = 1.1f;
  gun.pitch_min = -0.3f;
  gun.pitch_max = 0.45f;
  gun.sensitivity = 1;
  gun.pitch_speed = 2;
  gun.yaw_speed = 2;
  gun.anim_folder = "mgun";
  gun.heat_per_shot = 0.012f;
  gun.cooling = 0.12f;
  gun.barrel_length = 0.9f;
  SC_MWP_Create(&gun);
}

int OnEvent(s_GAM_ObjScriptEvent *e) {
  if (e->code == OBJECT_INIT) Make(e->nod);
  // Make gave the gun the object's own node, so the same node takes it away.
  if (e->code == OBJECT_END) SC_MWP_Remove(e->nod);
  // Below zero stands for no ticks: between its making and its end the gun needs nothing from this
  // script.
  e->interval = -1;
  return 1;
}
