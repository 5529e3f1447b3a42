// The recruit, the lookout, and the sergeant, who hands out what the recruit asks for.
#include "events.h"
#include "soldiers.h"
#include "training.h"

enum { PLAYER = 'p', SERGEANT = 's' };  // the first letter of his place
enum { SHOTGUN = 11 };
enum { SHELLS = 5, DRESSINGS = 22 };
enum { FIRST_REQUEST = 12210, FOR_DUTY = 0, FOR_AMMUNITION = 1, FOR_DRESSING = 2, REQUESTS = 3 };
enum { SHOTGUN_MODEL = 1, ON_HIS_BACK = 0 };  // a preloaded model, a slot of equipment

unsigned long g_me;
int g_role, g_handed_over;

void Create(unsigned long script) {
  unsigned long recruits[2] = {KNIFE, PISTOL}, rifle = RIFLE;
  s_SC_P_RespawnPos place;
  s_SC_Plscr_info info;
  s_SC_P_Create who;

  SC_PlScr_GetInfo(script, &info);
  g_role = *SC_NOD_GetName(info.nod);
  Describe(&who, script, 0, &place);
  who.kind = g_role == PLAYER ? THE_PLAYER : A_SOLDIER;
  who.flags = WALKED_AROUND;
  who.group = g_role != PLAYER;
  who.name_text = g_role == SERGEANT ? 12034 : 12060;
  who.voice = "va";
  if (g_role == SERGEANT)
    who.head_equipment = "goggles.bes";
  else
    who.equipment = "g\\equipments\\field_kit.ini";
  who.weapon_count = g_role == PLAYER ? 2 : 1;
  who.weapons = g_role == PLAYER ? recruits : &rifle;
  who.selected_weapon = g_role == PLAYER ? PISTOL : RIFLE;
  SC_P_Create(&who);
}

// The first request is what the use key asks for; whoever has reported needs that no more.
void OfferRequests(void) {
  s_SC_P_Interaction talk;
  int i;
  talk.range = 3;
  talk.count = REQUESTS - g_handed_over;
  for (i = 0; i < talk.count; i++) talk.texts[i] = FIRST_REQUEST + g_handed_over + i;
  SC_P_SetInteraction(g_me, &talk);
}

void Appeared(void) {
  if (g_role == PLAYER) return;
  SC_P_Ai_SetScriptMode(g_me, 1);  // he does nothing but what he is told here
  if (g_role != SERGEANT) return;
  SC_PreloadBES(SHOTGUN_MODEL, "g/items/shotgun.bes");
  SC_P_Eqp3pv_Add(g_me, ON_HIS_BACK, SHOTGUN_MODEL, "g/equipments/slung.eqp");
  OfferRequests();
}

// In the eye: who is told to watch a player looks at his feet, and bows deeply to somebody close by.
void WatchRecruit(void) {
  s_SC_P_AI_WatchShoot order;
  order.time = 2;
  if (SC_P_GetHeadPos(SC_PC_Get(), &order.point)) SC_P_Ai_SetWatchShoot(g_me, &order);
}

void FillUp(unsigned long recruit, int ammo) {
  unsigned long missing = SC_AMMO_GetMax(recruit, ammo) - SC_AMMO_Get(recruit, ammo);
  if (missing) SC_P_PickupAmmo(recruit, ammo, missing);
}

void Answer(unsigned long recruit, int request) {
  SC_P_Grimace_Set(g_me, "happy", 0.2f, 2);
  if (request == FOR_DRESSING) {
    SC_P_PickupAmmo(recruit, DRESSINGS, 1);  // he may put it on himself
    return;
  }
  if (request == FOR_DUTY) {
    g_handed_over = 1;
    OfferRequests();
    SC_P_Eqp3pv_Remove(g_me, ON_HIS_BACK);
    SC_P_PickupWeapon(recruit, SHOTGUN, 0);
    SC_LevelScriptMsg(MSG_REPORTED, 0);
  }
  FillUp(recruit, PISTOL_ROUNDS);
  FillUp(recruit, SHELLS);
  FillUp(recruit, GRENADES);
}

int OnEvent(s_GAM_PlScriptEvent *e) {
  if (e->player) g_me = e->player;
  if (e->code == PERSON_INIT) Create(e->script);
  if (e->code == PERSON_RESPAWNED) Appeared();
  if (e->code == PERSON_TICK && g_role != PLAYER) WatchRecruit();
  if (e->code == PERSON_ADDRESSED) Answer(e->p1, e->p2 + g_handed_over);
  e->interval = 0.2f;
  return 1;
}
