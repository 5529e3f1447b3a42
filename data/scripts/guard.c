// A soldier of the other side, for every level. A guard named "guard" walks from the place "guard way" to its copies
// "guard way#1", "guard way#2" and so on, as the editor names them, and begins anew; a place that is missing or that he
// can't get to is left out, and without any he stands where he is put. He fights by himself, and sees farther once
// somebody shoots at him. Whom he has lost he looks for where he saw him last, and where he finds a dead comrade he
// looks for those who did it.
#include "events.h"
#include "soldiers.h"
#include "tasks.h"

enum { PATROL = 9001, SEARCH = 9002 };  // tasks; a level's script has numbers of its own
enum { STANDING = 0, WALKING = 1, THEIR_SIDE = 1, DEAD = 5, MOST_DEAD = 16 };
enum { MOST_MISSING = 8 };  // places of his round, one after the other

unsigned long g_me, g_place;
int g_next;
int g_has_no_round;
int g_is_posted;  // a level's script has sent him to his post
c_Vector3 g_post;
float g_stands;  // seconds since he last walked
int g_strolls;
unsigned long g_found[MOST_DEAD];  // his comrades, dead
int g_found_count;
c_Vector3 g_body;  // of the last one, or where he saw an enemy last; there he looks around
int g_looks;       // how often he still does
float g_look_time;
int g_saw;  // an enemy of whom he still knows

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
  who.side = THEIR_SIDE;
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

void GoTo(int id, c_Vector3 *place) {
  s_SC_P_Ai_MainTask task;
  task.pos = *place;
  task.id = id;
  task.flags = TASK_QUIET | TASK_ONLY_CALM;
  task.radius = 1.5f;
  task.percent = 100;
  task.waitMin = task.waitRand = 3;
  GiveTask(g_me, &task);
}

unsigned long NextPlace(void) {
  unsigned long place = 0;
  int end = g_next + MOST_MISSING;
  while (!place && g_next < end) place = Place(g_next++);
  if (!place) g_next = 0;
  return place;
}

void GoOn(void) {
  c_Vector3 pos;
  unsigned long place;
  g_stands = 0;
  if (g_is_posted) {
    GoTo(PATROL, &g_post);
    return;
  }
  place = NextPlace();
  if (!place) place = NextPlace();
  g_has_no_round = !place;
  SC_NOD_GetWorldPos(place ? place : g_place, &pos);
  GoTo(PATROL, &pos);
}

void Stroll(int on) {
  s_SC_P_AI_StandStyle stand;
  if (on == g_strolls) return;
  g_strolls = on;
  stand.flags = on;  // he stands upright
  SC_P_Ai_SetStandStyle(g_me, &stand);
  SC_P_SetMoveSpeed(g_me, STANDING, WALKING, on ? 1.7f : 0);  // 0: as fast as he can
}

int HasFound(unsigned long who) {
  int i;
  for (i = 0; i < g_found_count; i++)
    if (g_found[i] == who) return 1;
  return 0;
}

int FindsDeadComrade(void) {
  unsigned long dead[MOST_DEAD];
  s_SC_Area near;
  s_sphere around;
  int i, count;
  if (g_found_count == MOST_DEAD || !SC_P_GetHeadPos(g_me, &around.center)) return 0;
  around.radius = 12;
  near.nSpheres = 1;
  near.spheres = &around;
  count = SC_EnumPlayersArea(THEIR_SIDE, -1, dead, MOST_DEAD, DEAD, &near);
  for (i = 0; i < count; i++) {
    if (HasFound(dead[i]) || !SC_P_Ai_CanSeePlayer(g_me, dead[i], around.radius)) continue;
    g_found[g_found_count++] = dead[i];
    return SC_P_GetHeadPos(dead[i], &g_body);
  }
  return 0;
}

// To that place first, then here and there around it, and back to his round.
void LookAround(void) {
  c_Vector3 place = g_body;
  g_look_time = g_looks ? 7 : 0;
  if (!g_looks) {
    GoOn();
    return;
  }
  if (g_looks < 4) {
    place.x += frnd(14);
    place.y += frnd(14);
  }
  g_looks--;
  GoTo(SEARCH, &place);
}

void Search(void) {
  g_looks = 4;
  LookAround();
}

void WatchEnemies(void) {
  s_SC_P_AI_status mind;
  float distance;
  unsigned long enemy = SC_P_Ai_Situation_GetNearest(g_me, 1, 300, &distance);
  if (SC_P_Ai_GetStatus(g_me, &mind) && mind.suppression > 0.1f) SetSight(g_me, 250);  // under fire
  if (enemy && SC_P_Ai_CanSeePlayer(g_me, enemy, 300)) g_saw = SC_P_GetHeadPos(enemy, &g_body);
  if (enemy || !g_saw) return;
  g_saw = 0;
  Search();
}

// There may be no way to the place to which he should go: who has stood for longer than he ever waits tries the next.
void WatchRound(float dt) {
  s_SC_P_status body;
  int is_busy = g_fight > 0 || g_look_time > 0 || SC_P_Ai_GetScriptMode(g_me);
  if (g_has_no_round || !SC_P_GetStatus(g_me, &body)) return;
  g_stands = is_busy || body.velocity.x || body.velocity.y ? 0 : g_stands + dt;
  if (g_stands > 12) GoOn();
}

void Tick(float dt) {
  WatchEnemies();
  if (FindsDeadComrade()) {
    LeaveTask(g_me, 1);  // he stops short
    Search();
  }
  WatchTask(g_me, dt, 1);
  if (g_look_time > 0 && g_fight <= 0 && (g_look_time -= dt) <= 0) LookAround();
  WatchRound(dt);
  Stroll(g_fight <= 0 && g_look_time <= 0);
}

void TakePost(void) {
  s_SC_P_status body;
  if (!SC_P_GetStatus(g_me, &body)) return;
  SC_P_Ai_StopMoving(g_me);  // he may only have come by, on his round
  g_has_no_round = g_is_posted = 1;
  g_post = body.pos;
  GoOn();  // so that he comes back after a fight
}

void Appeared(void) {
  s_SC_P_AI_MoveStyle style;
  style.mode[0].flags = 1 | 4;  // in peace he neither runs nor crouches on his way
  SC_P_Ai_SetMoveStyle(g_me, &style);
  g_strolls = 0;  // coming into play has given him a fresh mind
  Stroll(1);
  g_next = g_is_posted = 0;
  GoOn();
}

int OnEvent(s_GAM_PlScriptEvent *e) {
  if (e->player) g_me = e->player;
  if (e->code == PERSON_INIT) Create(e->script);
  if (e->code == PERSON_RESPAWNED) Appeared();
  if (e->code == PERSON_TASK_DONE && e->p1 == PATROL && !g_has_no_round) GoOn();
  if (e->code == PERSON_TASK_DONE && e->p1 != g_task.id) TakePost();
  if (e->code == PERSON_HIT) LeaveTask(g_me, 10);
  if (e->code == PERSON_TICK) Tick(e->elapsed);
  e->interval = 0.5f;
  return 1;
}
