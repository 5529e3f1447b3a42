// Everybody for himself: whoever has the points first, or most of them when the time is over, has won.
#include "mode.h"

enum { TEXT_GOAL = 12115 };

void Init(void) {
  s_SC_MP_SideInfo side;
  side.name_text = 12140;
  side.short_name = "players";
  side.colour = 0x4060C0;
  side.flag_bitmap = "g\\mp\\icons\\sides\\blue.tga";
  SC_MP_InitSides(&side, 1);
  InitMode(0);
}

int HasWinner(void) {
  unsigned long best = 0;
  int points = 0, limit = Setting("mode.pointlimit");
  return limit && SC_MP_GetHighestPointsPlayer(&best, &points) && points >= limit;
}

// Maps that name their places otherwise have no free camp: there everybody enters where he has chosen.
int IsFree(unsigned long camp) {
  unsigned long players[64], point;
  c_Vector3 place;
  char name[16];
  int i, count = SC_EnumPlayers(0, 0xFFFFFFFF, players, 64, IN_PLAY | ALIVE);
  sprintf(name, "point%d1", camp);
  point = SC_NOD_GetNoMessage_Entity(name);
  if (!point) return 0;
  SC_NOD_GetWorldPos(point, &place);
  for (i = 0; i < count; i++)
    if (SC_P_GetDistancePos(players[i], &place) < 20) return 0;
  return 1;
}

// Chooses the other camp when somebody stands at the chosen one: he would shoot at once.
void EnterApart(unsigned long player) {
  unsigned long camp = SC_MP_RespawnGroup_GetFromPlayer(player), other = WEST + EAST - camp;
  EnterAt(player, !IsFree(camp) && IsFree(other) ? other : camp);
}

int OnEvent(s_GM_MP_ModeEvent *e) {
  switch (e->code) {
    case MODE_SETTINGS:
      SC_MP_ModeSettings_Add(e->w1, "ini\\mp\\modes\\dm.ini");
      break;
    case MODE_INIT:
      Init();
      break;
    case MODE_SERVER_TICK:
      TickClock(e->dt, HasWinner());
      break;
    case MODE_WANTS_TO_PLAY:
      if (!e->w2) TellGoal(e->w1, TEXT_GOAL);  // on
    case MODE_FIRE_PRESSED:
      EnterApart(e->w1);
      break;
    default:
      OnCommonEvent(e);
  }
  return 1;
}
