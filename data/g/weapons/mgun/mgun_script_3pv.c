// The machine gun as others see it.
#include "events.h"
#include "firearm.h"

int OnEvent(s_SC_3pvscr_info *e) { return OtherViewEvent(e, RELOAD_MGUN); }
