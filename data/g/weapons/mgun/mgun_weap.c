// The fire mode key sets the carried machine gun down on its tripod. There the same key takes it up again.
#include "events.h"

enum { CARRIED = 37, FIRE_MODE_PRESSED = 3, PRONE = 2, NO_WATER = 2, LEVEL = 1 };

// A vehicle or a lift would leave the gun behind in the air.
int IsFirm(c_Vector3 *place) {
  s_SC_TestCollisions ground;
  ground.flags = NO_WATER;
  ground.start = *place;
  ground.start.z += 0.4f;
  ground.segment.x = ground.segment.y = 0;
  ground.segment.z = -0.8f;
  return SC_TestCollisions(&ground) && ground.hit == LEVEL;
}

void SetDown(unsigned long who) {
  s_SC_P_status he;
  if (!SC_P_GetStatus(who, &he) || he.stance == PRONE || he.velocity.z || SC_P_IsUsingVehicle(who, NULL)) return;
  he.pos.x += 0.8f * sin(he.heading);
  he.pos.y += 0.8f * cos(he.heading);
  if (!IsFirm(&he.pos)) return;
  SC_P_CurWeapon_Release(who);
  SC_MWP_PlaceIngame("tripod.bes", &he.pos, he.heading, who, CARRIED);
}

int OnEvent(s_SC_Weapscr_info *e) {
  if (e->code == WEAPON_TICK && e->weapon == CARRIED && e->is_local && e->input[FIRE_MODE_PRESSED]) SetDown(e->player);
  return 1;
}
