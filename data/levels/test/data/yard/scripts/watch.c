// A scripting helper that logs its events and counts the seconds.
#include "events.h"
#include "yard.h"

int g_ticks;

int OnEvent(s_GAM_ScriptHelperEvent *e) {
  if (e->code == HELPER_TICK)
    SC_sgi(WATCH_TICKS, ++g_ticks);
  else
    SC_Log(3, "yard: watch %d", e->code);
  return 1;
}
