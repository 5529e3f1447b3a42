// The trigger fills up the ammunition of the comrade in front, or repairs the vehicle there.
#include "supplies.h"

enum { SUPPLIES = 23 };
enum { TEXT_HINT = 12128 };

// Leaves the ammunition check to Use. The vehicle is the one the local player watches, so only his
// own press may lead here.
void Repair(s_SC_Weapscr_info *e) {
  float distance = 0;
  unsigned long vehicle = SC_PC_IsWatchingVehicle(&distance);
  if (!vehicle || distance > 3 || SC_VEH_GetHealthInfo(vehicle) >= 1) return;
  SC_VEH_DoRepair(vehicle, 0.25f);
  Spend(e, SUPPLIES);
}

void Use(s_SC_Weapscr_info *e) {
  // Without the player's press the target comes from the event's input; 0 there means nothing
  // happens.
  unsigned long who = PlayerPresses(e) ? InFront(e) : e->input[NAMED];
  if (!SC_AMMO_Get(e->player, SUPPLIES)) return;
  if (who && SC_P_CouldAmmoBeRefilled(who)) {
    SC_P_AmmoRefill(e->player, who);
    Spend(e, SUPPLIES);
  } else if (PlayerPresses(e)) {
    // Also reached when the comrade in front can't be refilled, so he doesn't keep the vehicle
    // from repair.
    Repair(e);
  }
}

int OnEvent(s_SC_Weapscr_info *e) {
  switch (e->code) {
    case WEAPON_TICK:
      if (e->input[TRIGGER_PRESSED]) Use(e);
      break;
    case WEAPON_CHANGED:
      SC_AMMO_Set(e->player, SUPPLIES, e->change);
      break;
    case WEAPON_HINT:
      e->text = (unsigned long)SC_Wtxt(TEXT_HINT);
      break;
  }
  return 1;
}
