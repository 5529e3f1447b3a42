// Everybody in the mission. Who he is follows from the name of his place in the scene.
#include "camp.h"
#include "events.h"
#include "soldiers.h"
#include "tasks.h"

enum { PLAYER, BUDDY, GUARD, ATTACKER };
enum { PATROL = 1, ATTACK = 2, DEFEND = 3, SEEK = 4 };
enum { BUDDY_HEALTH = 3000 };
enum { GUNNER = 4 };                 // the guard who runs to the mounted gun
enum { STANDING = 0, WALKING = 1 };  // a stance and a pace
enum { IN_BATTLE = 3 };              // a mode of an AI

unsigned long g_me;
int g_role, g_number, g_next, g_reported;
unsigned long g_car;  // in which the player sat at the tick before
c_Vector3 g_car_was;
int g_trapped;
float g_patience;       // seconds until the buddy complains again about the player's shots
float g_support = -60;  // seconds that the buddy still aims well; below 0: since then

int Begins(char *text, char *with) {
  while (*with)
    if (*text++ != *with++) return 0;
  return 1;
}

void FindRole(char *name) {
  g_role = Begins(name, "guard") ? GUARD : Begins(name, "wave") ? ATTACKER : Begins(name, "buddy") ? BUDDY : PLAYER;
  if (g_role >= GUARD) {
    while (*name && (*name < '0' || *name > '9')) name++;
    while (*name) g_number = g_number * 10 + *name++ - '0';
  }
}

float ByDifficulty(float easy, float normal, float hard, float realistic) {
  int level = SC_GetDifficulty();
  return level == 0 ? easy : level == 1 ? normal : level == 2 ? hard : realistic;
}

void Create(unsigned long script) {
  unsigned long weapons[4] = {KNIFE, PISTOL, RIFLE, GRENADE};
  s_SC_P_AmmoRedefine ammo[3];
  s_SC_P_RespawnPos place;
  s_SC_Plscr_info info;
  s_SC_P_Create who;
  int ours;

  SC_PlScr_GetInfo(script, &info);
  FindRole(SC_NOD_GetName(info.nod));
  ours = g_role <= BUDDY;
  Describe(&who, script, ours ? OUR_SIDE : THEIR_SIDE, &place);
  who.kind = g_role == PLAYER ? THE_PLAYER : A_SOLDIER;
  who.flags = WALKED_AROUND;
  who.group = ours ? SQUAD_GROUP : g_role == ATTACKER ? WAVE : GUARDS;
  who.name_text = g_role == BUDDY ? 12030 : ours ? 12060 : 12031;
  if (ours) who.equipment = "g\\equipments\\field_kit.ini";
  who.voice = ours ? "va" : "vb";
  if (ours) who.health = g_role == BUDDY ? BUDDY_HEALTH : ByDifficulty(1600, 500, 400, 300);  // two against ten
  if (g_role == ATTACKER) who.start = NULL;                                                   // the wave waits
  who.weapon_count = 4;
  who.weapons = weapons;
  who.selected_weapon = RIFLE;
  Pack(&ammo[0], PISTOL_ROUNDS, 24);
  Pack(&ammo[1], RIFLE_ROUNDS, 100);
  Pack(&ammo[2], GRENADES, 2);
  who.ammo_count = 3;
  who.ammo = ammo;
  SC_P_Create(&who);
}

// Soldiers do every task crouching without this. Guards stroll; Ben keeps low when there is danger, but he keeps up.
void SetMoveStyle(void) {
  s_SC_P_AI_MoveStyle style;
  int mode;
  for (mode = 0; mode <= IN_BATTLE; mode++) {
    if (mode == 0 || g_role == ATTACKER) style.mode[mode].flags = DECIDES_SPRINT | DECIDES_CROUCH;
    if (mode > 0 && g_role == BUDDY) style.mode[mode].flags = DECIDES_SPRINT;
    style.mode[mode].sprintChance = g_role != GUARD;
  }
  SC_P_Ai_SetMoveStyle(g_me, &style);
}

void GoToPoint(int id, c_Vector3 *place, float wait) {
  s_SC_P_Ai_MainTask task;
  int attacks = id == ATTACK || id == SEEK;
  task.pos = *place;
  task.id = id;
  task.flags = TASK_QUIET | (attacks ? TASK_ANY_COVER | TASK_EVER_NEARER : TASK_ONLY_CALM);
  task.radius = id == PATROL ? 1.5f : id == DEFEND ? 6.0f : 9.0f;
  if (attacks) task.stepDist = 14;  // from cover to cover
  task.percent = 100;               // nobody waits for the others
  task.waitMin = wait;
  task.waitRand = wait;
  GiveTask(g_me, &task);
}

void GoTo(int id, char *place, float wait) {
  c_Vector3 pos;
  unsigned long nod = SC_NOD_Get(0, place);
  if (!nod) return;
  SC_NOD_GetWorldPos(nod, &pos);
  GoToPoint(id, &pos, wait);
}

void Patrol(void) {
  char place[8];
  if (g_role == GUARD && g_number > 2) return;  // the others stay where they are
  g_next = g_next % 5 + 1;
  sprintf(place, "w%d", g_next);
  if (g_role == ATTACKER && g_next == 3) sprintf(place, "radio01");  // they look into the hut too
  GoTo(PATROL, place, 4);
}

// The guards stroll until the alarm.
void SetWatchful(int on) {
  s_SC_P_AI_StandStyle style;
  SetSight(g_me, on ? AWAKE_SIGHT : SIGHT);
  if (g_role == GUARD) SC_P_SetMoveSpeed(g_me, STANDING, WALKING, on ? 0 : 1.7f);  // 0: as fast as he can
  style.flags = !on;                                                               // he stands upright
  SC_P_Ai_SetStandStyle(g_me, &style);
}

void SetAim(float aside, float above) {  // how many times as far off as a good shot
  s_SC_P_AI_props props;
  SC_P_Ai_GetProps(g_me, &props);
  props.aimErrorXY = 0.3f * aside;
  props.aimErrorZ = 0.1f * above;
  SC_P_Ai_SetProps(g_me, &props);
}

// The player decides the battle. Ben aims well as long as he fights, then he only keeps their heads down, and at last
// he waits for him in cover, where nobody heeds him: he can't die, and would draw their fire for ever. But whoever
// comes near has to do with him. He misses above and below: who shoots far aside holds his fire while the player is
// anywhere before him.
void Support(void) {
  float distance;
  int meets = SC_P_Ai_Situation_GetNearest(g_me, 1, 8, &distance) != 0;
  SetAim(1, g_support > 0 || meets && distance < 5 ? 9 : 40);
  SetMindFlags(g_me, HOLDS_FIRE | IS_NOT_NOTICED, g_support <= -20 && !meets);
}

// He takes the mounted gun by himself as long as it reaches his enemies and none of them gets him from the side.
void LookAfterGun(void) {
  s_SC_P_AI_props props;
  SC_P_Ai_GetProps(g_me, &props);
  props.mwpRange = 35;
  SC_P_Ai_SetProps(g_me, &props);
}

// From the bridge he takes cover on this side of the river, not among the guards.
void TakeCoverNearby(void) {
  s_SC_P_AI_props props;
  SC_P_Ai_GetProps(g_me, &props);
  props.coverSearchMax = 10;
  SC_P_Ai_SetProps(g_me, &props);
}

// Coming into play gives him a fresh mind, so all is set here.
void Appeared(void) {
  float scatter = ByDifficulty(6, 3.5f, 2, 1);  // the easier the game, the wider the other side shoots
  if (g_role == PLAYER) return;
  SetMoveStyle();
  if (g_role != ATTACKER) SetWatchful(0);
  if (g_role >= GUARD) SetAim(scatter, scatter);
  if (g_role == BUDDY) {
    TakeCoverNearby();
    Support();
    SC_P_Ai_TeamCmds_Set(g_me, 2);
    g_follows = 1;
    TakeUpTask(g_me);
  }
  if (g_role == GUARD) {
    g_next = g_number * 2 - 2;
    Patrol();
    if (g_number == GUNNER) LookAfterGun();
  }
  if (g_role == ATTACKER) GoTo(ATTACK, g_number % 2 ? "camp_area" : "hut", 4);
}

// Nobody keeps his seat in a car that stands in the fire, until it drives again.
int IsTrapped(unsigned long car, float dt) {
  s_SC_P_AI_status mind;
  c_Vector3 place;
  SC_NOD_GetWorldPos(SC_NOD_Get(car, "body"), &place);
  if (car != g_car) {  // just got in: it may have rolled since
    g_car_was = place;
    g_trapped = 0;
  }
  if (!SC_IsNear3D(&place, &g_car_was, 3 * dt)) g_trapped = 0;
  if (SC_IsNear3D(&place, &g_car_was, 0.3f * dt) && SC_P_Ai_GetStatus(g_me, &mind) &&
      (mind.knownCount || mind.suppression > 1))
    g_trapped = 1;
  g_car_was = place;
  return g_trapped;
}

// The buddy takes the seat beside the player whom he follows, and leaves it with him, or before him under fire.
void KeepWithPlayer(float dt) {
  unsigned long player = SC_PC_Get(), seat, car, mine;
  int trapped;
  if (!player) return;
  SC_P_SetHp(g_me, BUDDY_HEALTH);  // the story needs him
  if (!g_reported++) SC_LevelScriptMsg(MSG_BUDDY_READY, 0);
  car = SC_P_IsUsingVehicle(player, &seat);
  mine = SC_P_IsUsingVehicle(g_me, &seat);
  if (car && mine) SC_LevelScriptMsg(MSG_BUDDY_SEATED, 0);
  trapped = car && IsTrapped(car, dt);
  g_car = car;
  if (car && !mine && g_follows && !trapped && !SC_P_Ai_GetSpecTask(g_me)) SC_P_Ai_EnterVehicle(g_me, car, 1);
  if (mine && (!car || trapped)) SC_P_Vehicle_Leave(g_me);
}

void WatchForFight(void) {
  s_SC_P_AI_status status;
  if (g_reported || !SC_P_Ai_GetStatus(g_me, &status) || status.mode != IN_BATTLE) return;
  g_reported = 1;
  SC_LevelScriptMsg(MSG_GUARD_FIGHTS, g_number);
}

void WakeUp(void) {
  SetWatchful(1);
  if (g_support < 0) g_support = 0;
  if (g_role == GUARD && g_number != GUNNER) GoTo(DEFEND, "front", 4);
}

// Somebody shoots from farther away than they see: two go there, and all look farther.
void Seek(float x, float y, float z) {
  c_Vector3 place;
  place.x = x;
  place.y = y;
  place.z = z;
  SetSight(g_me, 150);
  if (g_number == 2 || g_number == 3) GoToPoint(SEEK, &place, 2);
}

void Hit(unsigned long by) {
  c_Vector3 place;
  LeaveTask(g_me, 5);
  if (g_role >= GUARD && by && !SC_P_IsAlly(g_me, by))
    SC_P_Ai_Situation_UpdateEnemy(g_me, by);  // he looks where it came from
  if (g_role == GUARD && SC_P_GetDistancePl(g_me, by) > AWAKE_SIGHT && SC_P_GetHeadPos(by, &place))
    SC_LevelScriptMsg(MSG_GUARD_HIT_FROM_AFAR, 0, 0, &place);
  if (g_role != BUDDY || by != SC_PC_Get() || g_patience > 0) return;
  g_patience = 6;
  SC_LevelScriptMsg(MSG_BUDDY_HIT, 0);
}

void Killed(void) {
  if (g_role == GUARD) SC_LevelScriptMsg(MSG_GUARD_DEAD, g_number);
  if (g_role == ATTACKER) SC_LevelScriptMsg(MSG_WAVE_DEAD, g_number);
  if (g_role == PLAYER) SC_MissionEnd(MISSION_FAILED);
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
    case PERSON_HIT:
      Hit(e->p1);
      break;
    case PERSON_KILLED:
      Killed();
      break;
    case PERSON_TASK_DONE:
      g_is_at_it = 0;
      if (e->p1 == SEEK) GoTo(DEFEND, "front", 4);
      if (e->p1 == ATTACK) Patrol();
      if (e->p1 != PATROL) break;
      SC_LevelScriptMsg(MSG_ROUND_WALKED, g_number);
      Patrol();
      break;
    case PERSON_MESSAGE:
      if (e->p1 == ORDER_ALARM) WakeUp();
      if (e->p1 == ORDER_SEEK) Seek(e->x, e->y, e->z);
      if (e->p1 == ORDER_OF_PLAYER) g_is_at_it = g_follows = e->p2 == ORDER_FOLLOW;
      if (e->p1 == ORDER_OF_PLAYER && e->p2 == ORDER_COVER_FIRE) g_support = 20;
      if (e->p1 == ORDER_SUPPORT) {
        if (g_support < 8) g_support = 8;
        Support();
      }
      break;
    case PERSON_MAY_FOLLOW:
      e->p1 = g_role == BUDDY;
      break;
    case PERSON_TICK:
      if (g_role != PLAYER) WatchTask(g_me, e->elapsed, g_role == GUARD && g_task.id != SEEK);
      if (g_role == BUDDY) {
        KeepWithPlayer(e->elapsed);
        g_support -= e->elapsed;
        g_patience -= e->elapsed;
        Support();
      }
      if (g_role == GUARD) WatchForFight();
      break;
  }
  e->interval = 0.5f;
  return 1;
}
