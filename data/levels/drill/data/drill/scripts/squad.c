// Everybody in the drill. Who he is follows from the first letter of his place in the scene.
#include "events.h"
#include "tasks.h"

enum { PLAYER = 'p', BEN = 'b', MEDIC = 'm', CARRIER = 'c', ENEMY = 'e' };
enum { PISTOL = 2, RIFLE = 22, MEDICAL_KIT = 60, AMMUNITION_BOX = 61 };
enum { PISTOL_ROUNDS = 1, RIFLE_ROUNDS = 2, DRESSINGS = 22, SUPPLIES = 23 };
enum { WALKED_AROUND = 2, FAINTS = 4, NEVER_BLEEDS_OUT = 0x20 };
enum { JOINS_WHEN_ASKED = 1, HOLDS_FIRE = 16 };
enum { ENEMY_DEAD = 1, ENEMY_FIGHTS = 2, FIGHT = 1, ORDERED = 2 };  // messages to and from the level's script
enum { SEES_AT_FIRST = 25, SEES_IN_THE_FIGHT = 45 };  // metres: both sides, so the squad has to be led there

unsigned long g_me;
int g_role;

void Create(unsigned long script) {
  unsigned long weapons[3] = {PISTOL, RIFLE, 0};
  s_SC_P_AmmoRedefine ammo[3];
  s_SC_P_RespawnPos place;
  s_SC_Plscr_info info;
  s_SC_P_Create who;

  SC_PlScr_GetInfo(script, &info);
  g_role = *SC_NOD_GetName(info.nod);
  who.script = script;
  who.kind = g_role == PLAYER ? THE_PLAYER : A_SOLDIER;
  who.side = g_role == ENEMY;
  who.flags = WALKED_AROUND;
  if (g_role != ENEMY && g_role != PLAYER) who.flags |= FAINTS | NEVER_BLEEDS_OUT;  // he lies there until he is healed
  who.member = 256;                                                                 // the next that is free
  who.name_text = g_role == BEN ? 12030 : g_role == MEDIC ? 12032 : g_role == CARRIER ? 12033 : 12060 + who.side;
  who.definition = who.side ? "arv" : "sol";
  who.head = who.side ? "hvm_001" : "hwm_012";
  who.voice = who.side ? "vb" : "va";
  if (!who.side) who.health = 300;
  SC_NOD_FillRespawnPos(info.nod, &place);
  who.start = &place;

  weapons[2] = g_role == CARRIER ? AMMUNITION_BOX : MEDICAL_KIT;
  ammo[0].ammo = PISTOL_ROUNDS;
  ammo[0].most = 24;
  ammo[1].ammo = RIFLE_ROUNDS;
  ammo[1].most = 200;
  ammo[2].ammo = g_role == CARRIER ? SUPPLIES : DRESSINGS;
  ammo[2].most = 5;
  who.weapon_count = who.ammo_count = g_role == BEN || g_role == ENEMY ? 2 : 3;
  who.weapons = weapons;
  who.selected_weapon = RIFLE;
  who.ammo = ammo;
  SC_P_Create(&who);
}

void SetSight(float metres) {
  s_SC_P_AI_props props;
  SC_P_Ai_GetProps(g_me, &props);
  props.sightRange = metres;
  SC_P_Ai_SetProps(g_me, &props);
}

// Until the player orders an attack his men don't fire, or they would win without him.
void SetHoldsFire(int holds) {
  s_SC_P_AI_props props;
  SC_P_Ai_GetProps(g_me, &props);
  props.flags &= ~HOLDS_FIRE;
  if (holds) props.flags |= HOLDS_FIRE;
  SC_P_Ai_SetProps(g_me, &props);
}

void Ordered(int order) {
  g_is_at_it = g_follows = order == ORDER_FOLLOW;
  if (order == ORDER_COVER_FIRE || order == ORDER_CHARGE) SetHoldsFire(0);
}

// Coming into play gives him a fresh mind, so all is set here.
void Appeared(void) {
  s_SC_P_AI_MoveStyle style;
  if (g_role == PLAYER) return;
  SetSight(SEES_AT_FIRST);
  style.mode[0].flags = 4;  // in peace nobody crouches on his way
  SC_P_Ai_SetMoveStyle(g_me, &style);
  if (g_role == ENEMY) return;
  SC_P_Ai_TeamCmds_Set(g_me, JOINS_WHEN_ASKED);
  SetHoldsFire(1);
}

int KnowsEnemies(void) {
  s_SC_P_AI_status status;
  return SC_P_Ai_GetStatus(g_me, &status) && status.knownCount;
}

int OnEvent(s_GAM_PlScriptEvent *e) {
  if (e->player) g_me = e->player;
  switch (e->code) {
    case PERSON_INIT:
      Create(e->script);
      break;
    case PERSON_RESPAWNED:
      Appeared();
      break;
    case PERSON_REVIVED:  // he follows whoever commands him
      g_is_at_it = g_follows = 1;
      break;
    case PERSON_ALARMED:
      if (!e->p2) SC_P_Ai_SetScriptMode(g_me, 0);
      break;  // nobody poses beside a grenade
    case PERSON_MAY_FOLLOW:
      e->p1 = 1;
      break;
    case PERSON_MESSAGE:
      if (e->p1 == FIGHT) SetSight(SEES_IN_THE_FIGHT);
      if (e->p1 == ORDERED) Ordered(e->p2);
      break;
    case PERSON_TICK:
      if (g_follows) WatchTask(g_me, e->elapsed, 0);
      if (g_role == ENEMY && KnowsEnemies()) SC_LevelScriptMsg(ENEMY_FIGHTS, 0);
      break;
    case PERSON_HIT:
      if (g_follows) LeaveTask(g_me, 5);
      if (g_role == ENEMY) SC_LevelScriptMsg(ENEMY_FIGHTS, 0);
      break;
    case PERSON_KILLED:
      if (g_role == ENEMY) SC_LevelScriptMsg(ENEMY_DEAD, 0);
      if (g_role == PLAYER) SC_MissionEnd(MISSION_FAILED);
      break;
  }
  e->interval = 1;
  return 1;
}
