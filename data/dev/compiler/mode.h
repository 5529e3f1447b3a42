// What all game modes share: classes, the two camps, the clock, how players enter, and news for them.
#include "events.h"

// A mode with classes of its own defines this before it includes this file. Ranks belong to one file of classes: a mode
// that calls SC_MP_Classes_Init once more empties them each time that it begins.
#ifndef CLASSES
#define CLASSES "ini\\mp\\modes\\classes.ini"
#endif

enum { WEST = 1, EAST = 2, ANYWHERE = 3 };  // respawn groups
enum { STATE_BLOCK = 1 };
enum { RESULTS_AFTER = 2, NEXT_MAP_AFTER = 10 };  // seconds; the results freeze everybody, so the last one falls first
enum { TEXT_PRESS_FIRE = 12105, TEXT_TIME_LEFT = 12106, TEXT_OVER = 12148 };
enum { TEXT_BLUE = 12141 };  // Red follows
enum { TEXT_KILLED_YOU = 12116, TEXT_STRUCK_YOU_DOWN = 12117 };
enum { EVERYBODY = 0xFFFF, NOBODY = 0 };
enum { NOTICE = 678 };            // a sound
enum { COMA = 0, TEAMS = 1 };     // in the values of s_SC_MP_Props
enum { IN_PLAY = 1, ALIVE = 8 };  // whom SC_EnumPlayers lists

// The server decides it; clients get every change.
struct s_State {
  int seconds;  // since the map began
  int ended;    // the game is decided
  int value[6];
};

struct s_News {
  int text;  // may name the side or, where there is one, the player
  int side;
  unsigned long player;
};

struct s_State g_state;
float g_clock;      // the same seconds, on the server
float g_ended_for;  // seconds

int Setting(char* name) {
  unsigned long value = 0;
  SC_MP_ModeSettings_GetItem(name, &value);
  return value;
}

// Without a name it has all respawn points of the map.
void AddCamp(unsigned long id, char* name, unsigned long side) {
  s_SC_MP_RespawnGroupCreate group;
  group.id = id;
  group.name = name;
  group.has_center = name != NULL;
  SC_MP_RespawnGroup_Create(&group);
  SC_MP_RespawnGroup_SetAsDefaultForSide(id, side);
}

// Scripts are not told the map's name: they know it by what stands on it. Any other has no picture here.
void InitMap(void) {
  s_SC_MP_Map_Init map;
  SC_ZeroMem(&map, sizeof(map));
  if (SC_NOD_GetNoMessage_Entity("lake")) {
    map.picture = "g\\mp\\icons\\map\\lakeside.tga";
    map.calibration = "levels\\lakeside\\lakeside.cal";
  } else if (SC_NOD_GetNoMessage_Entity("flag_place")) {
    map.picture = "g\\mp\\icons\\map\\ford.tga";
    map.calibration = "levels\\ford\\ford.cal";
  }
  SC_MP_Map_Init(&map);
}

// Call it after setting the sides. The camps are made only on the server. Without teams everybody enters where the
// others are far away.
void InitMode(int teams) {
  s_SC_MP_Props props;
  props.value[COMA] = props.value[TEAMS] = teams;
  SC_MP_SetProps(&props);
  SC_MP_Classes_Init(CLASSES);
  SC_MP_RPG_Init("ini\\mp\\modes\\ranks.ini");
  InitMap();
  if (teams) {
    AddCamp(EAST, "east", 1);
    AddCamp(WEST, "west", 0);
  } else {
    AddCamp(ANYWHERE, NULL, 0);
  }
  SC_MP_Synch_Create(STATE_BLOCK, &g_state, sizeof(g_state));
}

void Reset(void) {
  g_clock = 0;
  g_ended_for = 0;
  SC_ZeroMem(&g_state, sizeof(g_state));
}

void EnterAt(unsigned long player, unsigned long camp) {
  if (g_state.ended) return;  // a new life would take the camera away from the results
  SC_MP_P_PressFireRequest(player, 0);
  SC_MP_RespawnPlayer(player, camp);
}

void Enter(unsigned long player) { EnterAt(player, SC_MP_RespawnGroup_GetFromPlayer(player)); }

// The server calls this. When the time is over or somebody has `won`, the results show; then the next map comes.
void TickClock(float dt, int won) {
  int minutes = Setting("mode.timelimit");
  if (g_state.ended) {
    if (g_ended_for < RESULTS_AFTER && g_ended_for + dt >= RESULTS_AFTER) SC_MP_EnableResultsMode(NULL);
    g_ended_for += dt;
    if (g_ended_for > NEXT_MAP_AFTER) SC_MP_SwitchToNextMap();
    return;
  }
  g_clock += dt;
  g_state.seconds = (int)g_clock;
  g_state.ended = won || (minutes && g_state.seconds >= minutes * 60);
  SC_MP_Synch_SendChanges(STATE_BLOCK, 0);
  if (g_state.ended) SC_MP_ModeScriptLocalMsg(0, 0, 0, 0);  // for whoever hosts
}

void TellTime(s_GM_MP_ModeEvent* e) {
  int left = Setting("mode.timelimit") * 60 - g_state.seconds;
  unsigned short format[16];
  if (left < 0) return;
  swprintf((unsigned short*)e->w2, SC_Wtxt(TEXT_TIME_LEFT));
  swprintf((unsigned short*)e->w3, SC_AnsiToUni("%d:%02d", format), left / 60, left % 60);
}

void ShowLarge(unsigned short* text) { SC_HUD_AddStateText(text, 2, 8, 0xFFFFFF, NOTICE); }

// The server calls this; each client words it in its own language.
void Tell(unsigned long whom, int text, int side, unsigned long player) {
  struct s_News news;
  if (whom != EVERYBODY && SC_P_IsAi(SC_P_GetByHandle(whom))) return;  // for whoever hosts
  news.text = text;
  news.side = side;
  news.player = player;
  SC_MP_MsgToCln(whom, &news, sizeof(news));
}

void ShowNews(struct s_News* news) {
  unsigned short line[192], name[64];
  if (news->player) SC_P_GetName(SC_P_GetByHandle(news->player), NULL, name);
  swprintf(line, SC_Wtxt(news->text), news->player ? name : SC_Wtxt(TEXT_BLUE + news->side));
  ShowLarge(line);
}

// Tells the player what he fights for, when he has chosen his side.
void TellGoal(unsigned long player, int text) {
  unsigned long side = 0;
  SC_P_GetSideGroupMemberId(SC_P_GetByHandle(player), &side, NULL, NULL);
  Tell(player, text, side, NOBODY);
}

void TellVictim(unsigned long victim, unsigned long killer, int in_coma) {
  if (killer && killer != victim) Tell(victim, in_coma ? TEXT_STRUCK_YOU_DOWN : TEXT_KILLED_YOU, 0, killer);
}

void OnCommonEvent(s_GM_MP_ModeEvent* e) {
  switch (e->code) {
    case MODE_WANTS_TO_PLAY:
    case MODE_FIRE_PRESSED:
      Enter(e->w1);
      break;
    case MODE_KILLED:
      TellVictim(e->w1, e->w2, e->w4);
      SC_MP_P_PressFireRequest(e->w1, !e->w4);
      break;
    case MODE_DIED_IN_COMA:
      SC_MP_P_PressFireRequest(e->w1, 1);
      break;
    case MODE_MESSAGE:
      if (e->w2 == sizeof(struct s_News)) ShowNews((struct s_News*)e->w3);
      break;
    case MODE_LOCAL_MESSAGE:  // for whoever hosts
    case MODE_STATE_CHANGED:
      if (g_state.ended) ShowLarge(SC_Wtxt(TEXT_OVER));
      break;
    case MODE_PRESS_FIRE_TEXT:
      swprintf((unsigned short*)e->w2, SC_Wtxt(TEXT_PRESS_FIRE));
      break;
    case MODE_SHORT_INFO:
      if (e->w1 == 0) TellTime(e);
      break;
    case MODE_RESTART_MAP:
      Reset();
      break;
    case MODE_RESTART_ROUND:
      Reset();
      e->w1 = 1;
      break;
  }
}
