// The player, and an unarmed figure of the other side that stands where it is put.
#include "events.h"

void Create(unsigned long script) {
  unsigned long weapons[3] = {2, 22, 59};  // pistol, rifle, grenades
  s_SC_P_AmmoRedefine ammo[3];
  s_SC_P_RespawnPos place;
  s_SC_Plscr_info info;
  s_SC_P_Create who;
  int is_target;

  SC_PlScr_GetInfo(script, &info);
  is_target = *SC_NOD_GetName(info.nod) == 't';
  who.script = script;
  who.kind = is_target ? A_FIGURE : THE_PLAYER;
  who.side = is_target;
  who.member = 256;
  who.name_text = is_target ? 12031 : 12030;
  who.definition = is_target ? "arv" : "sol";
  who.head = is_target ? "hvm_001" : "hwm_012";
  SC_NOD_FillRespawnPos(info.nod, &place);
  who.start = &place;
  if (!is_target) {
    who.weapon_count = 3;
    who.weapons = weapons;
    who.selected_weapon = 22;
    ammo[0].ammo = 1;
    ammo[0].most = 24;
    ammo[1].ammo = 2;
    ammo[1].most = 100;
    ammo[2].ammo = 4;
    ammo[2].most = 2;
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
