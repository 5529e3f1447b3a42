// Using the box fills up the ammunition of the one in front.
#include "events.h"

int OnEvent(s_SC_Weapscr_info *e) {
  unsigned long ammo[2], who;
  if (e->code != WEAPON_USE) return 1;
  SC_WEAP_GetAmmo(e->weap, ammo);
  who = SC_P_GetLookingAt(e->player, 2);
  if (!ammo[0] || !who || !SC_P_CouldAmmoBeRefilled(who)) return 1;
  SC_P_AmmoRefill(e->player, who);
  ammo[0]--;
  SC_WEAP_SetAmmo(e->weap, ammo);
  e->value = 1;
  return 1;
}
