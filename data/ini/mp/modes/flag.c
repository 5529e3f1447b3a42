// Hold the flag: it belongs to the side that stands alone beside it for the capture time, and earns that side a point
// every ten seconds.
#include "mode.h"

enum { OWNER = 0 };  // in the state's values: side + 1, 0 = nobody
enum { IN_PLAY = 1, ALIVE = 8 };
enum { TEXT_BLUE = 12141, TEXT_FLAG = 12107, TEXT_HOLDS = 12108 };

c_Vector3 g_flag;
int g_taker;     // side + 1
float g_taking;  // seconds that it has stood there alone
float g_held;    // seconds since the owner's last point

void Init(void) {
  s_SC_MP_SideInfo sides[2];
  s_SC_MP_Map_Item item;
  sides[0].name_text = TEXT_BLUE, sides[0].short_name = "blue", sides[0].colour = 0x4060C0;
  sides[0].flag_bitmap = "g\\mp\\icons\\sides\\blue.tga";
  sides[1].side = 1, sides[1].name_text = TEXT_BLUE + 1, sides[1].short_name = "red", sides[1].colour = 0xC04040;
  sides[1].flag_bitmap = "g\\mp\\icons\\sides\\red.tga";
  SC_MP_InitSides(sides, 2);
  InitMode(1);
  SC_NOD_GetWorldPos(SC_NOD_GetNoMessage_Entity("flag_place"), &g_flag);
  item.pos = g_flag, item.picture = "g\\mp\\icons\\map\\flag.tga";
  SC_MP_Map_AddItem(&item);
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
  if (alone != g_taker) g_taker = alone, g_taking = 0;
  g_taking += dt, g_held += dt;
  if (alone && alone != owner && g_taking >= Setting("mode.capturetime")) {
    g_state.value[OWNER] = owner = alone;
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
  case MODE_SETTINGS: SC_MP_ModeSettings_Add(e->w1, "ini\\mp\\modes\\flag.ini"); break;
  case MODE_INIT: Init(); break;
  case MODE_SERVER_TICK:
    if (!g_state.ended) TickFlag(e->dt);
    TickClock(e->dt, 0);
    break;
  case MODE_SHORT_INFO: if (e->w1 == 1) TellOwner(e); break;
  case MODE_SIDE_INFO:
    if (g_state.value[OWNER] == e->w1 + 1) swprintf((unsigned short *)e->w2, SC_Wtxt(TEXT_HOLDS));
    break;
  case MODE_RESTART_MAP: SC_MP_Side_SetPoints(0, 0), SC_MP_Side_SetPoints(1, 0); break;
  }
  OnCommonEvent(e);
  return 1;
}
