// The rifle in the player's own hands.
#include "events.h"
#include "firearm.h"

#define HAND_AT_MUZZLE 0.7f  // seconds into fitting the bayonet or taking it off
#define PULLED_OUT 0.55f     // seconds into the reloading: the magazine leaves with the hand
#define PUSHED_IN 1.5f       // and the next one comes

int OnEvent(s_SC_Fpvscr_info *e) {
  if (e->code == OWN_VIEW_TICK) {
    int changes = IsAnimation(e, HANDS_BAYONET_ON) || IsAnimation(e, HANDS_BAYONET_OFF);
    int empty = IsAnimation(e, HANDS_RELOAD) && e->time > PULLED_OUT && e->time < PUSHED_IN;
    ShowBayonet(e->nod, changes && e->time < HAND_AT_MUZZLE ? !e->bayonet : e->bayonet);
    SC_NOD_Hide(SC_NOD_GetNoMessage(e->nod, "magazine"), empty);
  }
  return OwnViewEvent(e, 2.4f, RELOAD_RIFLE);
}
