// A blast throws the door open, although it is latched.
#include "events.h"

int OnEvent(s_GAM_ObjScriptEvent *e) {
  if (e->code == OBJECT_INIT || e->code == OBJECT_RESTORED) SC_ObjScript_SetFlags(e->nod, WANTS_EXPLOSIONS);
  if (e->code == OBJECT_HIT) SC_Door_Impulse(e->param, 4);
  return 1;
}
