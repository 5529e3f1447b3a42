// The shotgun as others see it.
#include "events.h"
#include "firearm.h"

int OnEvent(s_SC_3pvscr_info *e) { return OtherViewEvent(e, LOAD_SHELL); }
