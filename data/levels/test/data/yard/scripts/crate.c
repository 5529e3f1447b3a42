// Logs what happens to the crate, and answers the level's greeting.
#include "events.h"
#include "yard.h"

int g_ticks;

int OnEvent(s_GAM_ObjScriptEvent *e) {
  e->interval = 0.25f;
  if (e->code == OBJECT_TICK)
    SC_sgi(CRATE_TICKS, ++g_ticks);
  else if (e->code == OBJECT_MOVES)
    SC_Log(3, "yard: crate %s", e->p1 ? "wakes" : "rests");
  else
    SC_Log(3, "yard: crate %d", e->code);
  if (e->code == OBJECT_INIT || e->code == OBJECT_RESTORED) SC_ObjScript_SetFlags(e->nod, WANTS_SHOTS | WANTS_MOVES);
  if (e->code == OBJECT_MESSAGE) SC_LevelScriptMsg(MSG_ANSWER, 0);
  return 1;
}
