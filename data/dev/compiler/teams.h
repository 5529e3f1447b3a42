// What the modes of two sides share: Blue and Red, and points for helping a comrade.
#include "mode.h"

enum { TEXT_HAS_WON = 12119, TEXT_NOBODY_HAS_WON = 12149 };

void InitTeams(void) {
  s_SC_MP_SideInfo sides[2];
  sides[0].name_text = TEXT_BLUE;
  sides[0].short_name = "blue";
  sides[0].colour = 0x4060C0;
  sides[0].flag_bitmap = "g\\mp\\icons\\sides\\blue.tga";
  sides[1].side = 1;
  sides[1].name_text = TEXT_BLUE + 1;
  sides[1].short_name = "red";
  sides[1].colour = 0xC04040;
  sides[1].flag_bitmap = "g\\mp\\icons\\sides\\red.tga";
  SC_MP_InitSides(sides, 2);
  InitMode(1);
}

void ShowWinner(void) {
  int blue = SC_MP_Side_GetPoints(0), red = SC_MP_Side_GetPoints(1);
  struct s_News news;
  news.text = blue == red ? TEXT_NOBODY_HAS_WON : TEXT_HAS_WON;
  news.side = red > blue;
  news.player = NOBODY;
  ShowNews(&news);
}

// One point at most, however many things somebody lacked, and none for an enemy's.
void RewardSupplies(s_GM_MP_ModeEvent *e) {
  unsigned long side = 0, helped = 0;
  SC_P_GetSideGroupMemberId(SC_P_GetByHandle(e->w1), &side, NULL, NULL);
  SC_P_GetSideGroupMemberId(SC_P_GetByHandle(e->w2), &helped, NULL, NULL);
  if (side == helped) SC_MP_P_AddPointFloat(e->w1, e->w3 > 100 ? 1.0f : e->w3 / 100.0f);
}

void OnTeamEvent(s_GM_MP_ModeEvent *e) {
  switch (e->code) {
    case MODE_HEALED:
      SC_MP_P_AddPointFloat(e->w1, e->w3 / 100.0f);
      break;
    case MODE_SUPPLIED:
      RewardSupplies(e);
      break;
    case MODE_REVIVED:
      SC_MP_P_ChangePoint(e->w1, 1);
      break;
    case MODE_LOCAL_MESSAGE:  // for whoever hosts
    case MODE_STATE_CHANGED:
      if (g_state.ended) ShowWinner();
      return;
    case MODE_RESTART_MAP:
      SC_MP_Side_SetPoints(0, 0);
      SC_MP_Side_SetPoints(1, 0);
      break;
  }
  OnCommonEvent(e);
}
