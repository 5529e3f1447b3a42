// The player, and an unarmed figure of the other side that stands where it is put.
#include "events.h"
#include "soldiers.h"

// Runs once PERSON_INIT comes in: the first letter of the place's name decides, 't' for a target
// and anything else for the player, and only he gets weapons.
void Create(unsigned long script) {
  unsigned long weapons[3] = {PISTOL, RIFLE, GRENADE};
  s_SC_P_AmmoRedefine ammo[3];
  s_SC_P_RespawnPos place;
  s_SC_Plscr_info info;
  s_SC_P_Create who;
  int is_target;

  SC_PlScr_GetInfo(script, &info);
  is_target = *SC_NOD_GetName(info.nod) == 't';
  // The comparison gave 1 for a target or 0 for the player, and that number serves as the side.
  Describe(&who, script, is_target, &place);
  who.kind = is_target ? A_FIGURE : THE_PLAYER;
  who.name_text = is_target ? 12031 : 12030;
  if (!is_target) {
    who.weapon_count = 3;
    // Only a pointer to a local array, as with the ammo, so SC_P_Create must be called before this
    // function returns.
    who.weapons = weapons;
    who.selected_weapon = RIFLE;
    Pack(&ammo[0], PISTOL_ROUNDS, 24);
    Pack(&ammo[1], RIFLE_ROUNDS, 100);
    Pack(&ammo[2], GRENADES, 2);
    who.ammo_count = 3;
    who.ammo = ammo;
  }
  SC_P_Create(&who);
}

int OnEvent(s_GAM_PlScriptEvent *e) {
  if (e->code == PERSON_INIT) Create(e->script);
  e->interval = 1;
  return 1;
}
