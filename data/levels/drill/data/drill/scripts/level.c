// The drill's lessons: each is over when its order has been given. The last one's begins the fight, which ends with the
// last enemy. Who goes north, is seen or opens fire before is taught only that one.
#include "events.h"

enum e_Lesson { MOVE, FOLLOW, CALL, ATTACK, LESSONS };
enum { ENEMIES = 3, WELL_DONE = 12164, TASK = 12165, GO = 12166, TALK_END = 1 };
enum { MAY_CALL_MEDIC = 1, MAY_CALL_FOR_AMMUNITION = 2 };
enum { ENEMY_DEAD = 1, ENEMY_FIGHTS = 2, FIGHT = 1, ORDERED = 2, WATCH = 3 };  // messages from and to squad.c
enum { REMIND_SECONDS = 25, READ_SECONDS = 2, RIFLE_ROUNDS = 2, FEW = 40 };

int g_lesson = -1, g_dead, g_fight, g_north;
float g_clock;  // seconds since the lesson was told

void Say(int text, float delay, int notice) {  // when all has been said that came before
  s_SC_Speech_Author radio;
  s_SC_SpeechAdd speech;
  radio.player = speech.player = -1;  // nobody: heard everywhere
  speech.text_id = text;
  speech.name_text = 12058;
  speech.delay = SC_Speech_GetTalkTime(&radio) + delay;
  speech.notice = notice;
  SC_Speech_Add(&speech);
}

void AllowCalls(void) {
  s_SC_PC_CmdMenu menu;
  menu.flags = MAY_CALL_MEDIC | MAY_CALL_FOR_AMMUNITION;
  menu.medic_range = menu.ammo_range = 60;
  SC_PC_SetCommandMenu(&menu);
}

void ShowSquadOnRadar(void) {
  s_SC_AI_GroupProps props;
  props.flags = 2;
  SC_AI_SetGroupProps(0, 0, &props);
}

void ShowObjective(int done) {
  s_SC_SP_Objective task;
  task.kind = done;
  task.text_id = TASK;
  SC_SP_SetObjectives(1, &task);
}

void Teach(void) {
  int texts[LESSONS] = {12160, 12162, 12163, 12161};
  g_clock = 0;
  Say(texts[g_lesson], g_north ? 0 : 0.5f, 0);  // there he has to know at once
}

void TellAll(int message, int value) {
  char *names[6] = {"ben", "medic", "carrier", "enemy1", "enemy2", "enemy3"};
  int i;
  for (i = 0; i < 6; i++) SC_P_ScriptMessage(SC_P_GetByEntityName(names[i]), message, value);
}

int GoesNorth(void) {
  s_SC_P_status player;
  return SC_P_GetStatus(SC_PC_Get(), &player) && player.pos.y > -9;  // past the sandbags
}

void Begin(int lesson) {
  if (lesson <= g_lesson) return;
  g_lesson = lesson;
  if (lesson == CALL && SC_AMMO_Get(SC_PC_Get(), RIFLE_ROUNDS) > FEW) SC_AMMO_Set(SC_PC_Get(), RIFLE_ROUNDS, FEW);
  if (g_fight || GoesNorth())
    SC_Speech_RemoveAll(1);  // or he would read of cover fire when all is over
  else if (lesson == ATTACK)
    Say(GO, 0.5f, 0);
  Teach();
}

void Fight(void) {
  if (g_fight) return;
  g_fight = 1;
  TellAll(FIGHT, 0);
  Begin(ATTACK);
}

int Helps(char *name) {
  unsigned long who = SC_P_GetByEntityName(name);
  return who && SC_P_Ai_GetSpecTask(who);
}

int IsLost(void) {
  s_SC_P_status player;
  return SC_P_GetStatus(SC_PC_Get(), &player) && player.hp <= 0;
}

void Tick(float dt) {
  if (g_lesson < 0 || g_lesson == LESSONS || IsLost()) return;
  g_clock += dt;
  if (g_lesson == CALL && (Helps("medic") || Helps("carrier"))) Begin(ATTACK);
  if (!g_north && GoesNorth()) {  // who stays at the sandbags may give his order in peace
    g_north = 1;
    Begin(ATTACK);
  } else if (g_north == 1 && g_clock > READ_SECONDS) {
    g_north = 2;
    TellAll(WATCH, 0);
  }
  if (g_clock > REMIND_SECONDS) Teach();
}

void Ordered(int order) {
  TellAll(ORDERED, order);
  if (g_lesson == MOVE && (order == ORDER_MOVE || order == ORDER_HURRY)) Begin(FOLLOW);
  if (g_lesson == FOLLOW && order == ORDER_FOLLOW) Begin(CALL);
  if (order != ORDER_COVER_FIRE && order != ORDER_CHARGE) return;
  g_lesson = LESSONS;
  Fight();
}

void Message(int message) {
  if (IsLost()) return;
  if (message == ENEMY_FIGHTS) Fight();
  if (message != ENEMY_DEAD || ++g_dead < ENEMIES) return;
  g_lesson = LESSONS;
  ShowObjective(1);
  Say(WELL_DONE, 2, TALK_END);
}

int OnEvent(s_GAM_LevelScriptEvent *e) {
  switch (e->code) {
    case LEVEL_START:
      AllowCalls();
      ShowSquadOnRadar();
      ShowObjective(0);
      break;
    case LEVEL_SHOWS:
      SC_FadeTo(0, 0.5f);
      Begin(MOVE);
      break;
    case LEVEL_TICK:
      Tick(e->elapsed);
      break;
    case LEVEL_ORDER:
      Ordered(e->p1);
      break;
    case LEVEL_MESSAGE:
      Message(e->p1);
      break;
    case LEVEL_SPEECH_ENDED:
      if (e->p1 == TALK_END) SC_MissionEnd(MISSION_WON);
      break;
  }
  e->interval = 0.25f;
  return 1;
}
