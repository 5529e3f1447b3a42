// The game itself makes the call; here is only what its owner reads. Who plays alone has nobody to call.
#include "events.h"

enum { TEXT_HINT = 12129 };

int OnEvent(s_SC_Weapscr_info *e) {
  if (e->code == WEAPON_HINT && SC_IsMpGame()) e->text = (unsigned long)SC_Wtxt(TEXT_HINT);
  return 1;
}
