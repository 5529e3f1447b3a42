// The pistol in the player's own hands.
#include "events.h"
#include "firearm.h"

int OnEvent(s_SC_Fpvscr_info *e) { return OwnViewEvent(e, 1.8f, RELOAD_PISTOL); }
