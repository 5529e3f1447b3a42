// Using the kit heals the one in front, else the one who holds it.
#include "events.h"

int OnEvent(s_SC_Weapscr_info *e) {
  unsigned long ammo[2], who;
  if (e->code != WEAPON_USE) return 1;
  SC_WEAP_GetAmmo(e->weap, ammo);
  if (!ammo[0]) return 1;
  who = SC_P_GetLookingAt(e->player, 2);
  SC_P_Healing(e->player, who ? who : e->player, 1);
  ammo[0]--;
  SC_WEAP_SetAmmo(e->weap, ammo);
  e->value = 1;
  return 1;
}
