// The grenades in the player's own hands.
#include "events.h"
#include "hands.h"

#define LET_GO 0.4f    // seconds into the throw
#define NEXT_ONE 0.8f  // is taken from the belt, if there is one

int IsHandEmpty(s_SC_Fpvscr_info *e) {
  int throws = e->anim >= HANDS_SHOOT && e->anim < HANDS_TAKE;
  if (throws && e->time < LET_GO) return 0;
  return !e->reserve || throws && e->time < NEXT_ONE;
}

int OnEvent(s_SC_Fpvscr_info *e) {
  if (e->code == OWN_VIEW_TICK)
    SC_DUMMY_Set_DoNotRenHier2(SC_NOD_GetNoMessage(e->nod, "grenade"), IsHandEmpty(e));
  HearHands(e);
  return 0;
}
