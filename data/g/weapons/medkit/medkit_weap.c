// Using the kit heals the one in front, else the one who holds it. Soldiers name their patient with the trigger.
#include "events.h"

enum { MEDICAL = 22 };

unsigned long g_patient;  // the trigger stays down for some frames

int OnEvent(s_SC_Weapscr_info *e) {
  unsigned long left, who = 0;
  if (e->code == WEAPON_TICK) {
    if (e->input[9] != g_patient) who = e->input[9];
    g_patient = e->input[9];
  }
  if (e->code != WEAPON_USE && !who) return 1;
  left = SC_AMMO_Get(e->player, MEDICAL);
  if (!left) return 1;
  if (!who) who = SC_P_GetLookingAt(e->player, 2);
  SC_P_Healing(e->player, who ? who : e->player, 1);
  SC_AMMO_Set(e->player, MEDICAL, left - 1);
  e->value = 1;
  return 1;
}
