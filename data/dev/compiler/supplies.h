// What the kits share: whom their owner means, and a stock that all machines know.
#include "events.h"

enum { TRIGGER_PRESSED = 1, NAMED = 9 };  // in the input; the computer's soldiers name whom they mean

int PlayerPresses(s_SC_Weapscr_info *e) {
  return e->code == WEAPON_TICK && e->input[TRIGGER_PRESSED] && e->player == SC_PC_Get();
}

unsigned long FindComrade(s_SC_Weapscr_info *e, float metres) {
  unsigned long who = SC_P_GetLookingAt(e->player, metres);
  return who && SC_P_IsAlly(e->player, who) ? who : 0;
}

// Three metres are far enough for one who lies on the ground.
unsigned long InFront(s_SC_Weapscr_info *e) { return FindComrade(e, 3); }

// The other machines hear of it as WEAPON_CHANGED.
void Spend(s_SC_Weapscr_info *e, unsigned long ammo) {
  unsigned long left = SC_AMMO_Get(e->player, ammo) - 1;
  SC_AMMO_Set(e->player, ammo, left);
  SC_WEAP_SendMpChange(e->weap, left);
}
