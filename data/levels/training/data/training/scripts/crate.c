// A crate breaks at the first hit. Those behind the far sandbags need a blast: the second one counts for long throws.
#include "events.h"
#include "training.h"

int g_broken;

int OnEvent(s_GAM_ObjScriptEvent *e) {
  int in_bunker = *SC_NOD_GetName(e->nod) == 'b';
  e->interval = -1;
  if (e->code == OBJECT_INIT || e->code == OBJECT_RESTORED)
    SC_ObjScript_SetFlags(e->nod, in_bunker ? WANTS_EXPLOSIONS : WANTS_EXPLOSIONS | WANTS_SHOTS);
  if (e->code != OBJECT_HIT || g_broken) return 1;
  g_broken = 1;
  SC_NOD_SetDSTR(e->nod, "crate", "crate_broken");
  SC_LevelScriptMsg(in_bunker ? MSG_BUNKER_BLOWN_UP : MSG_CRATE_BROKEN, 0);
  return 1;
}
