// A soldier of the other side, for every level. A guard named "guard" walks from the place "guard way" to its copies
// "guard way#1", "guard way#2" and so on, as the editor names them, and begins anew; without them he stands where he
// is. He fights by himself, and where he finds a dead comrade he looks for those who did it.
#include "events.h"
#include "tasks.h"

enum { PATROL = 1, STANDING = 0, WALKING = 1, DEAD = 4 };

unsigned long g_me, g_place;
int g_next;
int g_strolls;
unsigned long g_mourned;  // the last one whom he found dead

void Create(unsigned long script) {
  unsigned long weapons[2] = {22, 41};  // rifle, knife
  s_SC_P_AmmoRedefine ammo[1];
  s_SC_P_RespawnPos place;
  s_SC_Plscr_info info;
  s_SC_P_Create who;

  SC_PlScr_GetInfo(script, &info);
  g_place = info.nod;
  who.script = script;
  who.kind = A_SOLDIER;
  who.flags = 2;  // others walk around him
  who.side = 1;
  who.member = 256;  // the next that is free
  who.name_text = 12031;
  who.definition = "arv";
  who.head = "hvm_001";
  who.voice = "vb";
  SC_NOD_FillRespawnPos(info.nod, &place);
  who.start = &place;
  who.weapon_count = 2;
  who.weapons = weapons;
  who.selected_weapon = 22;
  ammo[0].ammo = 2;
  ammo[0].most = 100;
  who.ammo_count = 1;
  who.ammo = ammo;
  SC_P_Create(&who);
}

unsigned long Place(int number) {
  char name[80];
  if (number)
    sprintf(name, "%s way#%d", SC_NOD_GetName(g_place), number);
  else
    sprintf(name, "%s way", SC_NOD_GetName(g_place));
  return SC_NOD_GetNoMessage(0, name);
}

void GoOn(void) {
  s_SC_P_Ai_MainTask task;
  unsigned long place = Place(g_next);
  if (!place) place = Place(g_next = 0);
  if (!place) return;
  g_next++;
  SC_NOD_GetWorldPos(place, &task.pos);
  task.id = PATROL;
  task.flags = TASK_QUIET | TASK_ONLY_CALM;
  task.radius = 1.5f;
  task.percent = 100;
  task.waitMin = task.waitRand = 3;
  GiveTask(g_me, &task);
}

void Stroll(int on) {
  s_SC_P_AI_StandStyle stand;
  if (on == g_strolls) return;
  g_strolls = on;
  stand.flags = on;  // he stands upright
  SC_P_Ai_SetStandStyle(g_me, &stand);
  SC_P_SetMoveSpeed(g_me, STANDING, WALKING, on ? 1.7f : 0);  // 0: as fast as he can
}

int FindsDeadComrade(void) {
  s_sphere around;
  float distance;
  unsigned long who;
  if (!SC_P_GetHeadPos(g_me, &around.center)) return 0;
  around.radius = 12;
  who = SC_GetNearestPlayer(&around, DEAD, &distance);
  if (!who || who == g_mourned || !SC_P_IsAlly(g_me, who) || !SC_P_Ai_CanSeePlayer(g_me, who, 12)) return 0;
  g_mourned = who;
  return 1;
}

void Tick(float dt) {
  if (FindsDeadComrade()) LeaveTask(g_me, 20);
  WatchTask(g_me, dt, 1);
  Stroll(g_fight <= 0);
}

void Appeared(void) {
  s_SC_P_AI_MoveStyle style;
  style.mode[0].flags = 1 | 4;  // in peace he neither runs nor crouches on his way
  SC_P_Ai_SetMoveStyle(g_me, &style);
  g_strolls = 0;  // coming into play has given him a fresh mind
  Stroll(1);
  g_next = 0;
  GoOn();
}

int OnEvent(s_GAM_PlScriptEvent *e) {
  if (e->player) g_me = e->player;
  if (e->code == PERSON_INIT) Create(e->script);
  if (e->code == PERSON_RESPAWNED) Appeared();
  if (e->code == PERSON_TASK_DONE && e->p1 == PATROL) GoOn();
  if (e->code == PERSON_HIT) LeaveTask(g_me, 10);
  if (e->code == PERSON_TICK) Tick(e->elapsed);
  e->interval = 0.5f;
  return 1;
}
