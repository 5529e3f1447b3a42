// The ford: cross the river, take the camp, hold it until nobody comes any more.
#include "events.h"
#include "camp.h"

enum { TO_THE_RIVER, TO_THE_CAMP, AT_THE_RADIO, WAIT_FOR_WAVE, HOLD, WON };
enum { TALK_END = 1 };
enum { SEEN_AT_RIVER = 1, SHOTS_IN_CAMP = 1 };

int g_phase, g_guards, g_wave, g_alarm;
float g_clock;
unsigned long g_door, g_radio;

void FindObjects(void) {
  g_door = SC_NOD_Get(0, "door01");
  g_radio = SC_NOD_Get(0, "radio01");
}

void Phase(int phase, char *what) {
  g_phase = phase;
  g_clock = 0;
  SC_Log(1, "mission phase %d: %s", phase + 1, what);
}

void ShowObjectives(int reached) {  // all up to this one, those before it done
  s_SC_SP_Objective list[3];
  int i;
  for (i = 0; i <= reached; i++) {
    list[i].kind = i < reached;
    list[i].text_id = 12010 + i;
  }
  SC_SP_SetObjectives(reached + 1, list);
}

void Say(unsigned long who, int text, int notice) {
  s_SC_SpeechAdd speech;
  speech.player = who;
  speech.text_id = text;
  speech.name_text = 12030;
  speech.notice = notice;
  speech.pause = 0.3f;
  SC_Speech_Add(&speech);
}
void BuddySays(int text, int notice) { Say(SC_P_GetByEntityName("buddy"), text, notice); }

void Save(int number, int text) {
  s_SC_MissionSave save;
  save.number = number;
  save.text = text;
  SC_MissionSave(&save);
}

void WatchRiver(void) {
  s_SC_Area area;
  c_BoxOriented box;
  unsigned long place = SC_GetScriptHelper("river_area", 0, &box);
  if (!place) return;
  area.nBoxes = 1;
  area.boxes = &box;
  SC_PlDet_Create(SC_PC_Get(), &area, SEEN_AT_RIVER);
}

void HearShotsInCamp(void) {
  s_SC_Area area;
  s_sphere around;
  around.center.x = 64;
  around.radius = 25;
  area.nSpheres = 1;
  area.spheres = &around;
  SC_LoudShot_Add(&area, SHOTS_IN_CAMP);
}

void WakeCamp(void) {
  s_SC_AI_FakeDanger danger;
  if (g_alarm) return;
  g_alarm = 1;
  danger.name = "hide2";
  danger.time = 20;
  SC_AI_FakeDanger_Add(THEIR_SIDE, GUARDS, &danger);
}

void SendWave(void) {
  int i;
  char name[16];
  for (i = 1; i <= WAVE_SIZE; i++) {
    s_SC_P_RespawnPos place;
    unsigned long who;
    sprintf(name, "wave0%d", i);
    who = SC_P_GetByEntityName(name);
    if (!who) continue;
    SC_NOD_FillRespawnPos(SC_NOD_Get(0, name), &place);
    SC_P_Respawn(who, &place);
    SC_P_ScriptMessage(who, ORDER_ATTACK, 0);
  }
}

void Tick(float dt) {
  g_clock += dt;
  if (g_phase == WAIT_FOR_WAVE && g_clock > 10) {
    SendWave();
    Phase(HOLD, "the counter-attack has begun");
  }
}

void GuardDied(void) {
  if (++g_guards < 4) return;
  SC_Door_SetState(g_door, 0);
  SC_ActiveObj_Create(g_radio, 1.5f, 12070);
  BuddySays(12023, 0);
  Phase(AT_THE_RADIO, "the camp is taken, the hut is open");
}

void RadioUsed(void) {
  if (g_phase != AT_THE_RADIO) return;
  SC_ActiveObj_Remove(g_radio);
  ShowObjectives(2);
  BuddySays(12024, 0);
  Save(2, 12006);
  Phase(WAIT_FOR_WAVE, "the radio was used");
}

void WaveDied(void) {
  if (++g_wave < WAVE_SIZE) return;
  BuddySays(12025, TALK_END);
  Phase(WON, "nobody is left");
}

void Message(s_GAM_LevelScriptEvent *e) {
  switch (e->p1) {
    case MSG_GUARD_DEAD: GuardDied(); break;
    case MSG_RADIO_USED: RadioUsed(); break;
    case MSG_WAVE_DEAD: WaveDied(); break;
  }
}

void Start(void) {
  FindObjects();
  SC_Door_SetState(g_door, 1);  // locked
  HearShotsInCamp();
  ShowObjectives(0);
  Phase(TO_THE_RIVER, "at the jeep");
}

void Shows(void) {
  SC_FadeTo(0, 0.8f);
  SC_Speech_BatchBegin(0);
  BuddySays(12020, 0);
  BuddySays(12021, 0);
  SC_Speech_BatchEnd();
  WatchRiver();
}

void AtTheRiver(void) {
  Save(1, 12005);
  ShowObjectives(1);
  BuddySays(12022, 0);
  Phase(TO_THE_CAMP, "at the river");
}

int OnEvent(s_GAM_LevelScriptEvent *e) {
  switch (e->code) {
    case LEVEL_START: Start(); break;
    case LEVEL_RESTORED: FindObjects(); break;
    case LEVEL_SHOWS: Shows(); break;
    case LEVEL_TICK: Tick(e->elapsed); break;
    case LEVEL_MESSAGE: Message(e); break;
    case LEVEL_SHOT_HEARD: WakeCamp(); break;
    case LEVEL_DETECTOR: AtTheRiver(); break;
    case LEVEL_SPEECH_ENDED:
      if (e->p1 == TALK_END) SC_MissionEnd(2);
      break;
  }
  e->interval = 0.2f;
  return 1;
}
