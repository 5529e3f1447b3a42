// The trigger treats the comrade in front if he is hurt, else the one who holds the kit. The use key
// wakes a comrade from coma, and hands a dressing to others.
#include "supplies.h"

enum { MEDICAL = 22, IN_COMA = 1, DEAD = 2 };
enum { TEXT_HINT = 12126, TEXT_HAND_OVER = 12127, TEXT_REVIVE = 12132, TEXT_TOO_FAR = 12134 };
enum { IN_SIGHT = 20 };  // metres

struct s_Entry {
  int value, disabled, hotkey;
  unsigned short *text;
};
struct s_Menu {
  unsigned long object;
  unsigned short *title;
  unsigned long count;
  struct s_Entry *entries;
  unsigned long initial;
};

struct s_Entry g_entry;
struct s_Menu g_menu;
unsigned long g_patient;  // a soldier's trigger stays down for some frames

int IsHurt(unsigned long who) {
  s_SC_P_status he;
  return SC_P_GetStatus(who, &he) && he.phase != DEAD && he.hp < he.hp_max;
}

int IsBusy(unsigned long who) {
  s_SC_P_status he;
  return SC_P_GetStatus(who, &he) && he.busy > 0;
}

void Treat(s_SC_Weapscr_info *e, unsigned long who) {
  if (!SC_AMMO_Get(e->player, MEDICAL)) return;
  SC_P_Healing(e->player, who, 1);
  Spend(e, MEDICAL);
}

void Tick(s_SC_Weapscr_info *e) {
  unsigned long who = e->input[NAMED];
  if (who && who != g_patient) Treat(e, who);
  g_patient = who;
  if (!PlayerPresses(e) || IsBusy(e->player)) return;
  who = InFront(e);
  if (!IsHurt(who)) who = e->player;
  if (IsHurt(who)) {
    Treat(e, who);
    return;
  }
  who = FindComrade(e, IN_SIGHT);
  if (who && who != InFront(e) && IsHurt(who)) SC_HUD_AddStateText(SC_Wtxt(TEXT_TOO_FAR), 2, 3, 0xFFFFFF, 0);
}

// Finds somebody alive who has no dressing yet, while there is one to spare.
unsigned long FindTaker(s_SC_Weapscr_info *e) {
  s_SC_P_status he;
  unsigned long who = SC_AMMO_Get(e->player, MEDICAL) ? InFront(e) : 0;
  return who && SC_P_GetStatus(who, &he) && he.phase != DEAD && !SC_AMMO_Get(who, MEDICAL) ? who : 0;
}

unsigned long FindFallen(s_SC_Weapscr_info *e) {
  s_SC_P_status he;
  unsigned long who = SC_AMMO_Get(e->player, MEDICAL) ? InFront(e) : 0;
  return who && SC_P_GetStatus(who, &he) && he.phase == IN_COMA ? who : 0;
}

void OfferMenu(s_SC_Weapscr_info *e) {
  int revives = FindFallen(e) != 0;
  if (!revives && !FindTaker(e)) return;
  g_entry.text = SC_Wtxt(revives ? TEXT_REVIVE : TEXT_HAND_OVER);
  g_menu.count = 1;
  g_menu.entries = &g_entry;
  e->menu = (unsigned long)&g_menu;
}

void Use(s_SC_Weapscr_info *e) {
  unsigned long who = FindFallen(e);
  if (who) {
    if (!IsBusy(e->player)) Treat(e, who);
    return;
  }
  who = FindTaker(e);
  if (who) {
    SC_P_GiveMedkit(e->player, who);
    Spend(e, MEDICAL);
  }
}

int OnEvent(s_SC_Weapscr_info *e) {
  switch (e->code) {
    case WEAPON_TICK:
      Tick(e);
      break;
    case WEAPON_CHANGED:
      SC_AMMO_Set(e->player, MEDICAL, e->change);
      break;
    case WEAPON_USE_MENU:
      OfferMenu(e);
      break;
    case WEAPON_HINT:
      e->text = (unsigned long)SC_Wtxt(TEXT_HINT);
      break;
    case WEAPON_USE:
      Use(e);
      break;
  }
  return 1;
}
