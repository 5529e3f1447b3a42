// Nobody chooses empty hands who has a knife to take into them.
#include "events.h"

enum { KNIFE = 41 };

int OnEvent(s_SC_Weapscr_info *e) {
  if (e->code == WEAPON_CAN_SELECT) e->answer = SC_P_CanPickupWeapon(e->player, KNIFE, NULL) != 0;
  return 1;
}
