// The ford: cross the river, take the camp, hold it until nobody comes any more.
#include "camp.h"
#include "events.h"

// A player may leave some out: he need not take the jeep, and may shoot before he is at the river.
enum e_Phase { START = 1, SQUAD, JEEP, RIVER, PEACE, BATTLE, DOOR, RADIO, COUNTER_ATTACK, END };
enum { TALK_END = 1 };
enum { GESTURE_WITH_LINE = 1, GESTURE_BY_STANCE = 8 };
enum { RIFLE_ITEM = 1 };
enum { SAVE_RIVER = 1, SAVE_CAMP = 2 };
enum { BEN_STANDS = 3 };  // an actor of the ending
enum { SEEN_AT_RIVER = 1, SHOTS_IN_CAMP = 1, SHOTS_OF_PLAYER = 2 };
enum { ONLY_PLAYER = 1, EVERY_TIME = 2 };  // shots that are heard
enum { UNDERSTOOD = 12112 };               // says the radio
enum { BORDER = 85 };                      // metres from the middle: right before the bank
enum { EARSHOT = 15 };                     // metres from which Ben talks to the player
enum { NOBODY = -1 };                      // speaks: heard everywhere
enum { HINT_WALK = 12015, HINT_DRIVE = 12016, HINT_FIGHT = 12017, HINT_ORDERS = 12018, HINT_SECONDS = 10 };

// These come back with a saved game.
int g_phase, g_objectives, g_rounds, g_dead_guards, g_dead_wave, g_greeted, g_ending_shown;
float g_clock;  // seconds in this phase
int g_hint;     // what shows; 0: none
float g_hint_time;
unsigned long g_door, g_radio, g_music;
int g_save, g_save_text;  // waits for a safe moment; 0: none
int g_complaint;          // the player's shot has hit Ben
c_Vector3 g_ride;         // where the player was in his vehicle
float g_at_border;        // seconds that he has been there; below 0: Ben has said so already

void FindObjects(void) {
  g_door = SC_NOD_Get(SC_NOD_Get(0, "door01"), "door");
  g_radio = SC_NOD_Get(SC_NOD_Get(0, "radio01"), "radio");
}

unsigned long Opponent(char *kind, int number) {
  char name[16];
  sprintf(name, "%s0%d", kind, number);
  return SC_P_GetByEntityName(name);
}

int Enter(int phase, char *what) {  // 0: the mission is that far already
  if (phase <= g_phase) return 0;
  g_phase = phase;
  g_clock = 0;
  SC_Log(3, "phase %d: %s", phase, what);
  return 1;
}

void ShowObjectives(int count, int done) {
  s_SC_SP_Objective list[4];
  int i;
  if (count < g_objectives) return;
  g_objectives = count;
  for (i = 0; i < count; i++) {
    list[i].kind = i < done;
    list[i].text_id = 12010 + i;
  }
  SC_SP_SetObjectives(count, list);
}

void MarkOnRadar(char *place) {  // NULL: nothing
  c_Vector3 pos;
  if (place) SC_NOD_GetWorldPos(SC_NOD_Get(0, place), &pos);
  SC_Radar_SetTarget(place ? &pos : NULL);
}

void ShowHint(int text) {  // the keys that somebody needs now who plays for the first time; 0: none
  SC_HintSet(text ? SC_Wtxt(text) : NULL);
  g_hint = text;
  g_hint_time = HINT_SECONDS;
}

int IsAlive(unsigned long player) {
  s_SC_P_status status;
  return SC_P_GetStatus(player, &status) && status.hp > 0;
}

void BuddySays(int text, float delay, int notice) {  // when he is dead, the radio does
  s_SC_SpeechAdd speech;
  unsigned long buddy = SC_P_GetByEntityName("buddy");
  int lives = IsAlive(buddy);
  if (!IsAlive(SC_PC_Get())) return;
  speech.player = lives ? buddy : NOBODY;
  speech.text_id = text;
  speech.name_text = lives ? 12030 : 12058;
  speech.delay = delay;
  speech.notice = notice;
  speech.flags = GESTURE_WITH_LINE | GESTURE_BY_STANCE;
  SC_Speech_Add(&speech);
}

void Complain(void) {  // in the next tick: a grenade may have killed the player too
  s_SC_Speech_Author buddy;
  buddy.player = SC_P_GetByEntityName("buddy");
  if (g_complaint && IsAlive(SC_PC_Get()) && !SC_Speech_IsTalking(&buddy)) BuddySays(12026, 0, 0);
  g_complaint = 0;
}

void RadioSays(int text) {
  s_SC_SpeechAdd speech;
  speech.player = NOBODY;
  speech.text_id = text;
  speech.name_text = 12058;
  speech.delay = 0.3f;
  SC_Speech_Add(&speech);
}

int IsFighting(char *kind, int count) {
  s_SC_P_AI_status mind;
  unsigned long who;
  int i;
  for (i = 1; i <= count; i++) {
    who = Opponent(kind, i);
    if (IsAlive(who) && SC_P_Ai_GetStatus(who, &mind) && mind.knownCount) return 1;  // at the gun too
  }
  return 0;
}

int IsRolling(float dt) {  // in a vehicle, faster than a metre a second since the last tick
  c_Vector3 before = g_ride;
  unsigned long seat;
  if (!SC_P_IsUsingVehicle(SC_PC_Get(), &seat) || !SC_P_GetHeadPos(SC_PC_Get(), &g_ride)) return 0;
  return SC_2VectorsDist(&before, &g_ride) > dt;
}

int IsInSight(void) {  // a guard may notice the player at any moment
  int i;
  for (i = 1; i <= GUARD_COUNT; i++)
    if (IsAlive(Opponent("guard", i)) && SC_P_GetDistancePl(SC_PC_Get(), Opponent("guard", i)) < SIGHT + 5) return 1;
  return 0;
}

int IsSafe(float dt) {  // whoever loads the game here has time to look around
  if (IsRolling(dt) || IsInSight()) return 0;
  return !IsFighting("guard", GUARD_COUNT) && !IsFighting("wave", WAVE_SIZE);
}

// Who looks for a way out of the level learns from Ben, if he is near, that there is none.
void TurnBackFromBorder(float dt) {
  c_Vector3 head;
  int there = SC_P_GetHeadPos(SC_PC_Get(), &head) &&
              (head.x < -BORDER || head.x > BORDER || head.y < -BORDER || head.y > BORDER);
  if (there || g_at_border < 0) g_at_border += dt;
  if (!there && g_at_border > 0) g_at_border = 0;
  if (g_at_border < 4 || IsFighting("guard", GUARD_COUNT) || IsFighting("wave", WAVE_SIZE)) return;
  if (SC_P_GetDistancePl(SC_PC_Get(), SC_P_GetByEntityName("buddy")) > EARSHOT) return;
  g_at_border = -40;
  BuddySays(12027, 0, 0);
}

void Save(int number, int text) {  // as soon as it is safe
  g_save = number;
  g_save_text = text;
}

void SaveWhenSafe(float dt) {
  s_SC_MissionSave save;
  if (!g_save || !IsSafe(dt)) return;
  save.number = g_save;
  save.text = g_save_text;
  SC_MissionSave(&save);
  g_save = 0;
}

void WatchRiver(void) {
  s_SC_Area area;
  c_BoxOriented box;
  if (!SC_GetScriptHelper("river_area", 0, &box)) return;
  area.nBoxes = 1;
  area.boxes = &box;
  SC_PlDet_Create(SC_PC_Get(), &area, SEEN_AT_RIVER);
}

void HearShotsInCamp(void) {
  s_SC_Area area;
  s_sphere around;
  around.center.x = 64;
  around.radius = 35;
  area.nSpheres = 1;
  area.spheres = &around;
  SC_LoudShot_Add(&area, SHOTS_IN_CAMP);
}

// Ben fights with the player, not for him.
void HearPlayerShoot(void) {
  s_SC_Area area;
  s_sphere anywhere;
  anywhere.radius = 500;
  area.nSpheres = 1;
  area.spheres = &anywhere;
  SC_LoudShot_Remove(SHOTS_OF_PLAYER);  // a saved game has it already
  SC_LoudShot_AddEx(&area, SHOTS_OF_PLAYER, ONLY_PLAYER | EVERY_TIME);
}

void LayDownRifleWithBayonet(void) {
  unsigned char state[6] = {20, 0, 0, 0, 1, 0};  // rounds in two magazines, bayonet, fire mode
  s_SC_ItemCreate item;
  item.type = RIFLE_ITEM;
  item.pos.x = -65;
  item.pos.y = -10;
  item.pos.z = 0.2f;
  item.data = state;
  item.data_size = sizeof(state);
  SC_Item_Create(&item);
}

// ---- the phases ----

void Start(void) {
  s_SC_SpeechProps heard;
  SC_Speech_GetProps(&heard);
  heard.subtitle_range = 200;
  SC_Speech_SetProps(&heard);
  FindObjects();
  HearShotsInCamp();
  HearPlayerShoot();
  LayDownRifleWithBayonet();
  ShowObjectives(1, 0);
  MarkOnRadar("bridge");
  Enter(START, "cross the river");
}

void Shows(void) {
  SC_FadeTo(0, 0.8f);
  if (g_greeted) return;
  g_greeted = 1;
  SC_Door_SetState(g_door, 1);  // locked; there are no doors before the level shows
  SC_Speech_BatchBegin(0);
  BuddySays(12020, 0.5f, 0);
  BuddySays(12021, 3.7f, 0);
  SC_Speech_BatchEnd();
  ShowHint(HINT_WALK);
  WatchRiver();
}

void AtTheRiver(void) {
  if (g_objectives > 1) return;
  ShowObjectives(2, 0);
  MarkOnRadar("hut");
  Save(SAVE_RIVER, 12005);
  ShowHint(HINT_FIGHT);
  if (Enter(RIVER, "at the river; take the camp")) BuddySays(12022, 0, 0);
}

void PlayMusic(char *list) {  // NULL: none any more
  SC_Music_Stop(g_music, 4);
  g_music = list ? SC_Music_Play(list, NULL) : 0;
}

void WakeCamp(void) {
  s_SC_AI_FakeDanger danger;
  int i;
  if (!Enter(BATTLE, "the camp is awake")) return;
  PlayMusic("ini/sp/dangermusic.ini");
  danger.name = "crossing";
  danger.time = 20;
  SC_AI_FakeDanger_Add(THEIR_SIDE, GUARDS, &danger);
  SC_P_ScriptMessage(SC_P_GetByEntityName("buddy"), ORDER_ALARM, 0);
  for (i = 1; i <= GUARD_COUNT; i++) SC_P_ScriptMessage(Opponent("guard", i), ORDER_ALARM, 0);
}

void SeekShooter(c_Vector3 *place) {
  int i;
  WakeCamp();
  for (i = 1; i <= GUARD_COUNT; i++) SC_P_ScriptMessage(Opponent("guard", i), ORDER_SEEK, 0, 0, place);
}

void GuardDied(void) {
  if (!IsAlive(SC_PC_Get())) return;  // the mission is lost
  WakeCamp();
  if (++g_dead_guards < GUARD_COUNT) return;
  Enter(DOOR, "the camp is taken, the hut is open");
  if (g_save) Save(SAVE_CAMP, 12006);  // there was no quiet moment at the river
  PlayMusic(NULL);
  ShowObjectives(3, 2);
  MarkOnRadar("radio01");
  SC_P_SetHp(SC_PC_Get(), 5000);  // as much as he can have: there is time to dress his wounds
  SC_Door_SetState(g_door, 0);
  SC_ActiveObj_Create(g_radio, 6, 12070);  // also through the window, when a wreck shuts the door
  BuddySays(12023, 1, 0);
}

void RadioUsed(void) {
  if (!Enter(RADIO, "the radio was used; hold the camp")) return;
  SC_ActiveObj_Remove(g_radio);
  ShowObjectives(4, 3);
  MarkOnRadar("gun01");
  RadioSays(UNDERSTOOD);
  BuddySays(12024, 3, 0);
  Save(SAVE_CAMP, 12006);
}

void SendWave(void) {
  int i;
  Enter(COUNTER_ATTACK, "six come from the north");
  PlayMusic("ini/sp/dangermusic.ini");
  for (i = 1; i <= WAVE_SIZE; i++) {
    s_SC_P_RespawnPos place;
    char name[16];
    sprintf(name, "wave0%d", i);
    SC_NOD_FillRespawnPos(SC_NOD_Get(0, name), &place);
    SC_P_Respawn(Opponent("wave", i), &place);
  }
  SC_P_ScriptMessage(SC_P_GetByEntityName("buddy"), ORDER_SUPPORT, 0);
}

void WaveDied(void) {
  if (!IsAlive(SC_PC_Get())) return;
  if (++g_dead_wave < WAVE_SIZE) return;
  Enter(END, "nobody is left");
  PlayMusic("ini/sp/victorymusic.ini");
  ShowObjectives(4, 4);
  MarkOnRadar(NULL);
}

void ShowEnding(void) {
  g_ending_shown = 1;
  SC_CedMovie_Play("levels/camp/data/camp/ending.ced", "levels/camp/data/camp/ending.manm");
}

void DuringEnding(int what, int number) {
  if (what == CUTSCENE_ACTOR_STARTS && number == BEN_STANDS) BuddySays(12025, 1.5f, TALK_END);
  if (what == CUTSCENE_ENDS) SC_CedMovie_Stop();
}

// ---- events ----

#ifdef AUTOTEST
#include "autotest.h"
#endif

void Tick(float dt) {
  g_clock += dt;
  SaveWhenSafe(dt);
  Complain();
  TurnBackFromBorder(dt);
  if (g_hint && !IsAlive(SC_PC_Get())) ShowHint(0);
  if (g_hint && (g_hint_time -= dt) <= 0) ShowHint(g_hint == HINT_FIGHT ? HINT_ORDERS : 0);
  if (g_phase == RIVER && g_rounds) Enter(PEACE, "the guards walk their round");
  if (g_phase == RADIO && g_clock > 10) SendWave();
  if (g_phase == END && g_clock > 1.5f && !g_ending_shown && IsAlive(SC_PC_Get())) ShowEnding();
#ifdef AUTOTEST
  AutoTest();
#endif
}

void Message(int message, c_Vector3 *place) {
  switch (message) {
    case MSG_BUDDY_READY:
      Enter(SQUAD, "Ben takes orders");
      break;
    case MSG_BUDDY_SEATED:
      if (Enter(JEEP, "both are in the jeep")) ShowHint(HINT_DRIVE);
      break;
    case MSG_BUDDY_HIT:
      g_complaint = 1;
      break;
    case MSG_ROUND_WALKED:
      g_rounds++;
      break;
    case MSG_GUARD_FIGHTS:
      WakeCamp();
      break;
    case MSG_GUARD_HIT_FROM_AFAR:
      SeekShooter(place);
      break;
    case MSG_GUARD_DEAD:
      GuardDied();
      break;
    case MSG_RADIO_USED:
      RadioUsed();
      break;
    case MSG_WAVE_DEAD:
      WaveDied();
      break;
  }
}

int OnEvent(s_GAM_LevelScriptEvent *e) {
  switch (e->code) {
    case LEVEL_START:
      Start();
      break;
    case LEVEL_RESTORED:
      FindObjects();
      HearPlayerShoot();
      break;
    case LEVEL_SHOWS:
      Shows();
      break;
    case LEVEL_TICK:
      Tick(e->elapsed);
      break;
    case LEVEL_MESSAGE:
      Message(e->p1, &e->vec);
      break;
    case LEVEL_SHOT_HEARD:
      if (e->p1 == SHOTS_IN_CAMP) WakeCamp();
      if (e->p1 == SHOTS_OF_PLAYER) SC_P_ScriptMessage(SC_P_GetByEntityName("buddy"), ORDER_SUPPORT, 0);
      break;
    case LEVEL_ORDER:
      SC_P_ScriptMessage(SC_P_GetByEntityName("buddy"), ORDER_OF_PLAYER, e->p1);
      break;
    case LEVEL_DETECTOR:
      AtTheRiver();
      break;
    case LEVEL_CUTSCENE:
      DuringEnding(e->p1, e->p2);
      break;
    case LEVEL_SPEECH_ENDED:
      if (e->p1 == TALK_END) SC_MissionEnd(MISSION_WON);
      break;
  }
  e->interval = 0.2f;
  return 1;
}
