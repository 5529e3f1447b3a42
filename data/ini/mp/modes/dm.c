// Everybody for himself: whoever has the points first, or most of them when the time is over, has won.
enum { INIT = 1, SERVER_TICK = 3, READY = 8, KILLED = 9, SETTINGS = 13, MAP_INFO = 14, FIRE_TEXT = 15, FIRE = 16,
       RESTART_MAP = 17, RESTART_ROUND = 18 };

s_SC_MP_SideInfo g_side;
s_SC_MP_Props g_props;
s_SC_MP_RespawnGroupCreate g_group;
s_SC_MP_Map_Init g_map;
float g_seconds;

void Enter(unsigned long player) {
  SC_MP_RespawnPlayer(player, SC_MP_RespawnGroup_GetFromPlayer(player));
}

void Init(int server) {
  g_side.name = "Players";
  g_side.colour = 0xFF4060C0;
  SC_MP_InitSides(&g_side, 1);
  SC_MP_SetProps(&g_props);
  SC_MP_Classes_Init("ini\\mp\\modes\\classes.ini");
  SC_MP_RPG_Init("ini\\mp\\modes\\ranks.ini");
  SC_MP_Map_Init(&g_map);
  if (!server) return;
  g_group.id = 1;
  g_group.name = "West";
  SC_MP_RespawnGroup_Create(&g_group);
  g_group.id = 2;
  g_group.name = "East";
  SC_MP_RespawnGroup_Create(&g_group);
  SC_MP_RespawnGroup_SetSide(1, 0);
  SC_MP_RespawnGroup_SetSide(2, 0);
  SC_MP_RespawnGroup_SetAsDefaultForSide(1, 0);
}

int Limit(char *name) {
  unsigned long value = 0;
  SC_MP_ModeSettings_GetItem(name, &value);
  return value;
}

void Tick(float dt) {
  unsigned long best = 0;
  int points = 0, limit = Limit("mode.pointlimit"), minutes = Limit("mode.timelimit");
  g_seconds += dt;
  SC_MP_GetHighestPointsPlayer(&best, &points);
  if ((minutes && g_seconds > minutes * 60.0f) || (limit && points >= limit)) {
    g_seconds = 0;
    SC_MP_SwitchToNextMap();
  }
}

int OnEvent(s_GM_MP_ModeEvent *e) {
  switch (e->code) {
  case INIT: Init(e->w1); break;
  case SERVER_TICK: Tick(e->dt); break;
  case READY: Enter(e->w1); break;
  case KILLED: SC_MP_P_PressFireRequest(e->w1, 1); break;
  case SETTINGS: SC_MP_ModeSettings_Add(e->w1, "ini\\mp\\modes\\dm.ini"); break;
  case FIRE_TEXT: e->w3 = 12105; break;
  case FIRE: Enter(e->w1); break;
  case RESTART_MAP: case RESTART_ROUND: g_seconds = 0; e->w1 = 1; break;
  }
  return 1;
}
