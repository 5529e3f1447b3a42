// The rifle as others see it, also where it lies on the ground.
#include "events.h"
#include "firearm.h"

int g_ticked;  // a loaded game and a joining player hear of no fitting: the first tick looks

int OnEvent(s_SC_3pvscr_info *e) {
  if (e->code == OTHER_VIEW_BAYONET || e->code == OTHER_VIEW_TICK && !g_ticked) ShowBayonet(e->nod, e->bayonet);
  if (e->code == OTHER_VIEW_TICK) g_ticked = 1;
  return OtherViewEvent(e, RELOAD_RIFLE);
}
