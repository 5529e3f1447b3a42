// The drill explains the orders, lets the player call for the medic and for ammunition, and ends with the last enemy.
#include "events.h"

enum { ENEMIES = 3, FIRST_LESSON = 12160, LESSONS = 4, WELL_DONE = 12164, GO = 12166, TALK_END = 1 };
enum { TASK = 12165 };  // the only objective
enum { MAY_CALL_MEDIC = 1, MAY_CALL_FOR_AMMUNITION = 2 };

int g_explained, g_dead;

void Say(int text, float delay, int notice) {
  s_SC_SpeechAdd speech;
  speech.player = -1;  // nobody: heard everywhere
  speech.text_id = text;
  speech.name_text = 12058;
  speech.delay = delay;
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

void Explain(void) {
  int i;
  SC_FadeTo(0, 0.5f);
  if (g_explained) return;
  g_explained = 1;
  SC_Speech_BatchBegin(0);
  for (i = 0; i < LESSONS; i++) Say(FIRST_LESSON + i, 0.5f + 5 * i, 0);
  Say(GO, 0.5f + 5 * i, 0);
  SC_Speech_BatchEnd();
}

int OnEvent(s_GAM_LevelScriptEvent *e) {
  switch (e->code) {
    case LEVEL_START: AllowCalls(), ShowSquadOnRadar(), ShowObjective(0); break;
    case LEVEL_SHOWS: Explain(); break;
    case LEVEL_MESSAGE:
      if (++g_dead == ENEMIES) ShowObjective(1), Say(WELL_DONE, 2, TALK_END);
      break;
    case LEVEL_SPEECH_ENDED:
      if (e->p1 == TALK_END) SC_MissionEnd(MISSION_WON);
      break;
  }
  e->interval = 1;
  return 1;
}
