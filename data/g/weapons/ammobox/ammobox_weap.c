// Using the box fills up the ammunition of the one in front. Soldiers name him with the trigger.
// The trigger also repairs the vehicle in front.
#include "events.h"

enum { SUPPLIES = 23 };

void Repair(unsigned long player) {
  float distance = 0;
  unsigned long vehicle = SC_PC_IsWatchingVehicle(&distance), left = SC_AMMO_Get(player, SUPPLIES);
  if (!vehicle || distance > 3 || !left || SC_VEH_GetHealthInfo(vehicle) >= 1) return;
  SC_VEH_DoRepair(vehicle, 0.25f);
  SC_AMMO_Set(player, SUPPLIES, left - 1);
}

int OnEvent(s_SC_Weapscr_info *e) {
  unsigned long left, who = 0;
  if (e->code == WEAPON_TICK && e->input[1]) who = e->input[9];
  if (e->code == WEAPON_TICK && e->input[1] && e->player == SC_PC_Get()) Repair(e->player);
  if (e->code == WEAPON_USE) who = SC_P_GetLookingAt(e->player, 2);
  if (!who) return 1;
  left = SC_AMMO_Get(e->player, SUPPLIES);
  if (!left || !SC_P_CouldAmmoBeRefilled(who)) return 1;
  SC_P_AmmoRefill(e->player, who);
  SC_AMMO_Set(e->player, SUPPLIES, left - 1);
  e->value = 1;
  return 1;
}
