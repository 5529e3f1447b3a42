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

int OnEvent(s_GM_MP_ModeEvent* e) {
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
    default:
      OnCommonEvent(e);
  }
  return 1;
}
