// Last side standing: who dies watches his comrades until the round is over.
#include "teams.h"

enum { PAUSE = 6 };  // seconds between two rounds
enum { TEXT_GOAL = 12114, TEXT_NEXT_ROUND = 12118, TEXT_WINS = 12145, TEXT_DRAW = 12146 };

int g_fought;   // both sides have stood in this round
int g_fallen;   // for whoever hosts
float g_pause;  // seconds until the next round; 0 while one runs

int IsStanding(unsigned long side) {
  unsigned long player;
  return SC_EnumPlayers(side, 0xFFFFFFFF, &player, 1, IN_PLAY | ALIVE) != 0;
}

// Nobody enters a round in which somebody has fallen. Until then there is time to choose a side.
void TellNextRound(unsigned long player) {
  if (!g_state.ended) Tell(player, TEXT_NEXT_ROUND, 0, NOBODY);
}

int HasWinner(void) {
  int limit = Setting("mode.roundlimit");
  return limit && (SC_MP_Side_GetPoints(0) >= limit || SC_MP_Side_GetPoints(1) >= limit);
}

void TickRound(float dt) {
  int blue = IsStanding(0), red = IsStanding(1);
  if (g_pause > 0) {
    g_pause -= dt;
    if (g_pause <= 0) SC_MP_RestartRound();
    return;
  }
  if (!g_fought) g_fallen = 0;  // for whoever hosts
  if (blue && red) g_fought = 1;
  if (!g_fought || (blue && red)) return;
  if (blue || red) SC_MP_Side_SetPoints(red, SC_MP_Side_GetPoints(red) + 1);
  Tell(EVERYBODY, blue || red ? TEXT_WINS : TEXT_DRAW, red, NOBODY);
  g_pause = PAUSE;
}

int OnEvent(s_GM_MP_ModeEvent *e) {
  switch (e->code) {
    case MODE_SETTINGS:
      SC_MP_ModeSettings_Add(e->w1, "ini\\mp\\modes\\rounds.ini");
      break;
    case MODE_INIT:
      InitTeams();
      break;
    case MODE_SERVER_TICK:
      if (!g_state.ended) TickRound(e->dt);
      TickClock(e->dt, HasWinner());
      break;
    case MODE_KILLED:
      if (!g_fought) break;
      g_fallen = 1;  // for whoever hosts
      TellVictim(e->w1, e->w2, e->w4);
      if (!e->w4) TellNextRound(e->w1);
      return 1;
    case MODE_WANTS_TO_PLAY:
      if (!e->w2) TellGoal(e->w1, TEXT_GOAL);  // on
    case MODE_FIRE_PRESSED:
    case MODE_DIED_IN_COMA:
      if (!g_fought) break;
      if (!g_fallen) break;  // for whoever hosts
      TellNextRound(e->w1);
      return 1;
    case MODE_RESTART_ROUND:       // the clock runs on
      if (g_state.ended) return 1;  // none follows the last one
      g_fought = 0;
      g_pause = 0;
      e->w1 = 1;
      return 1;
    case MODE_RESTART_MAP:
      g_fought = 0;
      g_pause = 0;
      break;
  }
  OnTeamEvent(e);
  return 1;
}
