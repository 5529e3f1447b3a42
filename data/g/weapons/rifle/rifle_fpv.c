// The rifle in the player's own hands.
#include "events.h"
#include "firearm.h"

#define HAND_AT_MUZZLE 0.7f  // seconds into fitting the bayonet or taking it off

int OnEvent(s_SC_Fpvscr_info *e) {
  if (e->code == OWN_VIEW_TICK) {
    int changes = IsAnimation(e, HANDS_BAYONET_ON) || IsAnimation(e, HANDS_BAYONET_OFF);
    ShowBayonet(e->nod, changes && e->time < HAND_AT_MUZZLE ? !e->bayonet : e->bayonet);
  }
  return OwnViewEvent(e, 2.4f, RELOAD_RIFLE);
}
