// Using the box fills up the ammunition of the one in front. Soldiers name him with the trigger.
#include "events.h"

enum { SUPPLIES = 23 };

int OnEvent(s_SC_Weapscr_info *e) {
  unsigned long left, who = 0;
  if (e->code == WEAPON_TICK && e->input[1]) who = e->input[9];
  if (e->code == WEAPON_USE) who = SC_P_GetLookingAt(e->player, 2);
  if (!who) return 1;
  left = SC_AMMO_Get(e->player, SUPPLIES);
  if (!left || !SC_P_CouldAmmoBeRefilled(who)) return 1;
  SC_P_AmmoRefill(e->player, who);
  SC_AMMO_Set(e->player, SUPPLIES, left - 1);
  e->value = 1;
  return 1;
}
