// The shotgun in the player's own hands: a shot ends the loading, so each shell is heard when it is in.
#include "events.h"
#include "firearm.h"

int g_shells;

int OnEvent(s_SC_Fpvscr_info *e) {
  if (e->code == OWN_VIEW_TICK) {
    if (IsAnimation(e, HANDS_RELOAD) && e->rounds[0] > g_shells) SC_SND_PlaySound2D(LOAD_SHELL);
    g_shells = e->rounds[0];
  }
  return OwnViewEvent(e, 3, 0);
}
