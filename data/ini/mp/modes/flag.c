// Hold the flag: it belongs to the side that stands alone beside it for the capture time, and earns that side a point
// every ten seconds. Its players may enter at the ford meanwhile.
#include "teams.h"

enum { OWNER = 0 };                // in the state's values: side + 1, 0 = nobody
enum { FLAG_TAKEN = 1 };           // objective
enum { FORD = 3, NO_SIDE = 255 };  // respawn group, and its side while nobody has the flag
enum { TEXT_GOAL = 12113, TEXT_FLAG = 12107, TEXT_HOLDS = 12108, TEXT_TAKE_IT = 12143, TEXT_TAKEN = 12144 };
enum { TEXT_TAKES = 12133, SURE_AFTER = 1 };  // seconds: nobody hears of those who only run past

c_Vector3 g_flag;
int g_taker;     // side + 1
float g_taking;  // seconds that it has stood there alone
float g_held;    // seconds since the owner's last point

void Init(void) {
  s_SC_MP_Map_Objective objective;
  s_SC_MP_Map_Item item;
  s_SC_MP_RespawnGroupCreate group;
  InitTeams();
  objective.id = FLAG_TAKEN;
  objective.text_id = TEXT_TAKE_IT;
  SC_MP_Map_AddObjective(&objective);
  SC_NOD_GetWorldPos(SC_NOD_GetNoMessage_Entity("flag_place"), &g_flag);
  item.pos = g_flag;
  item.objective = FLAG_TAKEN;
  item.picture = "g\\mp\\icons\\map\\flag.tga";
  item.picture_reached = "g\\mp\\icons\\map\\flag_taken.tga";
  SC_MP_Map_AddItem(&item);
  group.id = FORD;
  group.name = "ford";
  group.has_center = 1;
  SC_MP_RespawnGroup_Create(&group);
}

// The cloth has the owner's colour.
void ShowFlag(void) {
  unsigned long flag = SC_NOD_Get(0, "flag0");
  int owner = g_state.value[OWNER];
  SC_NOD_Hide(SC_NOD_Get(flag, "nobodys"), owner != 0);
  SC_NOD_Hide(SC_NOD_Get(flag, "blue"), owner != 1);
  SC_NOD_Hide(SC_NOD_Get(flag, "red"), owner != 2);
}

// The server calls this.
void SetOwner(int owner) {
  g_state.value[OWNER] = owner;
  ShowFlag();  // for whoever hosts
  SC_MP_Map_ChangeObjectiveStatus(FLAG_TAKEN, owner != 0);
  SC_MP_RespawnGroup_SetSide(FORD, owner ? owner - 1 : NO_SIDE);
  if (owner) Tell(EVERYBODY, TEXT_TAKEN, owner - 1, NOBODY);
}

int IsAtFlag(unsigned long side) {
  unsigned long players[64];
  int i, count = SC_EnumPlayers(side, 0xFFFFFFFF, players, 64, IN_PLAY | ALIVE);
  for (i = 0; i < count; i++)
    if (SC_P_GetDistancePos(players[i], &g_flag) < 6) return 1;
  return 0;
}

void TickFlag(float dt) {
  int blue = IsAtFlag(0), red = IsAtFlag(1);
  int alone = blue == red ? 0 : blue ? 1 : 2;
  int owner = g_state.value[OWNER];
  if (alone != g_taker) {
    g_taker = alone;
    g_taking = 0;
  }
  if (alone && alone != owner && g_taking < SURE_AFTER && g_taking + dt >= SURE_AFTER)
    Tell(EVERYBODY, TEXT_TAKES, alone - 1, NOBODY);
  g_taking += dt;
  g_held += dt;
  if (alone && alone != owner && g_taking >= Setting("mode.capturetime")) {
    SetOwner(owner = alone);
    g_held = 10;
  }
  if (!owner || g_held < 10) return;
  g_held = 0;
  SC_MP_Side_SetPoints(owner - 1, SC_MP_Side_GetPoints(owner - 1) + 1);
}

void TellOwner(s_GM_MP_ModeEvent *e) {
  int owner = g_state.value[OWNER];
  if (!owner) return;
  swprintf((unsigned short *)e->w2, SC_Wtxt(TEXT_FLAG));
  swprintf((unsigned short *)e->w3, SC_Wtxt(TEXT_BLUE + owner - 1));
}

int OnEvent(s_GM_MP_ModeEvent *e) {
  switch (e->code) {
    case MODE_SETTINGS:
      SC_MP_ModeSettings_Add(e->w1, "ini\\mp\\modes\\flag.ini");
      break;
    case MODE_INIT:
      Init();
      break;
    case MODE_SERVER_TICK:
      if (!g_state.ended) TickFlag(e->dt);
      TickClock(e->dt, 0);
      break;
    case MODE_STATE_CHANGED:
      ShowFlag();
      break;
    case MODE_WANTS_TO_PLAY:
      if (!e->w2) TellGoal(e->w1, TEXT_GOAL);
      break;
    case MODE_SHORT_INFO:
      if (e->w1 == 1) TellOwner(e);
      break;
    case MODE_SIDE_INFO:
      if (g_state.value[OWNER] == e->w1 + 1) swprintf((unsigned short *)e->w2, SC_Wtxt(TEXT_HOLDS));
      break;
    case MODE_RESTART_MAP:
    case MODE_RESTART_ROUND:
      SetOwner(0);
      break;
  }
  OnTeamEvent(e);
  return 1;
}
