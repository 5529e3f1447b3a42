// Everybody in the drill. Who he is follows from the first letter of his place in the scene.
#include "events.h"
#include "soldiers.h"
#include "tasks.h"

enum { PLAYER = 'p', BEN = 'b', MEDIC = 'm', CARRIER = 'c', ENEMY = 'e' };
enum { MEDICAL_KIT = 60, AMMUNITION_BOX = 61 };
enum { DRESSINGS = 22, SUPPLIES = 23 };
enum { JOINS_WHEN_ASKED = 1 };
enum { ENEMY_DEAD = 1, ENEMY_FIGHTS = 2, FIGHT = 1, ORDERED = 2, WATCH = 3 };  // messages to and from the level's script
enum { SEES_AT_FIRST = 25, NOTICES = 10 };  // metres: so the squad has to be led there
enum { SQUAD_SEES = 55, ENEMY_SEES = 45 };  // in the fight; from behind the sandbags, too
enum { PLAYER_HEALTH = 500, SQUAD_HEALTH = 600, ENEMY_HEALTH = 400 };  // he leads, they fight
enum { AT_EASE = 1, UNDER_FIRE = 5 };  // metres by which an enemy may miss at 100, until a squad attacks and then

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
  Describe(&who, script, g_role == ENEMY, &place);
  who.kind = g_role == PLAYER ? THE_PLAYER : A_SOLDIER;
  who.flags = WALKED_AROUND;
  if (g_role != ENEMY && g_role != PLAYER) who.flags |= FAINTS | NEVER_BLEEDS_OUT;  // he lies there until he is healed
  who.name_text = g_role == BEN ? 12030 : g_role == MEDIC ? 12032 : g_role == CARRIER ? 12033 : 12060 + who.side;
  who.voice = who.side ? "vb" : "va";
  who.health = g_role == PLAYER ? PLAYER_HEALTH : who.side ? ENEMY_HEALTH : SQUAD_HEALTH;

  weapons[2] = g_role == CARRIER ? AMMUNITION_BOX : MEDICAL_KIT;
  Pack(&ammo[0], PISTOL_ROUNDS, 24);
  Pack(&ammo[1], RIFLE_ROUNDS, 200);
  Pack(&ammo[2], g_role == CARRIER ? SUPPLIES : DRESSINGS, 5);
  who.weapon_count = who.ammo_count = g_role == BEN || g_role == ENEMY ? 2 : 3;
  who.weapons = weapons;
  who.selected_weapon = RIFLE;
  who.ammo = ammo;
  SC_P_Create(&who);
}

void SetAim(float miss) {
  s_SC_P_AI_props props;
  SC_P_Ai_GetProps(g_me, &props);
  props.aimErrorXY = miss / 10;
  SC_P_Ai_SetProps(g_me, &props);
}

void Ordered(int order) {
  g_is_at_it = g_follows = order == ORDER_FOLLOW;
  if (order != ORDER_COVER_FIRE && order != ORDER_CHARGE) return;
  SetMindFlags(g_me, HOLDS_FIRE, 0);
  if (g_role == ENEMY) SetAim(UNDER_FIRE);
}

// An enemy notices at once who comes near, also from behind; when he expects somebody, all whom he sees.
void Watch(int expects) {
  s_SC_P_AI_props props;
  SC_P_Ai_GetProps(g_me, &props);
  props.viewCone[0].distance = NOTICES;
  props.viewCone[0].angle = 7;
  props.viewCone[0].sharpness = 0;
  if (expects) props.sightMult = 30;
  if (expects) props.sightRange = ENEMY_SEES;
  SC_P_Ai_SetProps(g_me, &props);
}

// Coming into play gives him a fresh mind, so all is set here.
void Appeared(void) {
  s_SC_P_AI_MoveStyle style;
  if (g_role == PLAYER) return;
  SetSight(g_me, SEES_AT_FIRST);
  style.mode[0].flags = DECIDES_CROUCH;  // in peace nobody crouches on his way
  SC_P_Ai_SetMoveStyle(g_me, &style);
  if (g_role == ENEMY) {
    Watch(0);
    SetAim(AT_EASE);
    return;
  }
  SC_P_Ai_TeamCmds_Set(g_me, JOINS_WHEN_ASKED);
  SetMindFlags(g_me, HOLDS_FIRE, 1);  // until the fight begins, or they would win without him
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
      if (e->p1 == FIGHT) {
        SetSight(g_me, g_role == ENEMY ? ENEMY_SEES : SQUAD_SEES);
        SetMindFlags(g_me, HOLDS_FIRE, 0);
      }
      if (e->p1 == ORDERED) Ordered(e->p2);
      if (e->p1 == WATCH && g_role == ENEMY) Watch(1);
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
