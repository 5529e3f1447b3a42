// The game itself makes the call; here is only what its owner reads.
#include "events.h"

enum { TEXT_HINT = 12129 };

int OnEvent(s_SC_Weapscr_info *e) {
  if (e->code == WEAPON_HINT) e->text = (unsigned long)SC_Wtxt(TEXT_HINT);
  return 1;
}
