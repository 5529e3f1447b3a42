// The grenades in the hand of a character, as others see them.
#include "events.h"

#define LET_GO 0.4f    // seconds into the throw
#define NEXT_ONE 1.2f  // is taken from the belt

float g_throw = NEXT_ONE;  // seconds since it began

int OnEvent(s_SC_3pvscr_info *e) {
  if (e->code == OTHER_VIEW_SHOT) g_throw = 0;
  if (e->code != OTHER_VIEW_TICK) return 0;
  g_throw += e->dt;
  SC_NOD_Hide(SC_NOD_GetNoMessage(e->nod, "grenade"), g_throw >= LET_GO && g_throw < NEXT_ONE);
  return 0;
}
