// The board creaks when it begins to swing; the sound goes with it.
#include "events.h"

enum { CREAK = 8008 };

int OnEvent(s_GAM_ObjScriptEvent *e) {
  if (e->code == OBJECT_INIT || e->code == OBJECT_RESTORED) SC_ObjScript_SetFlags(e->nod, WANTS_MOVES);
  if (e->code == OBJECT_MOVES && e->p1) SC_SND_PlaySound3Dlink(CREAK, e->param);
  return 1;
}
