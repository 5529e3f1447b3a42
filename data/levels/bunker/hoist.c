// The lever drops the block, and brings it back up when it is used again.
#include "events.h"

enum { TEXT_LEVER = 12170, PARTICLES_DUST = 1, HARD_BLOW = 1000 };

int g_dropped;

void Set(unsigned long hoist, int dropped) {
  unsigned long rope = SC_NOD_Get(hoist, "rope");
  g_dropped = dropped;
  if (dropped) {
    SC_Tesmor_IkJoint_Remove(rope);
    return;
  }
  SC_NOD_Restore(hoist);
  SC_Tesmor_IkJoint_Add(rope);
}

// Among several players a client asks the server, and that tells everybody.
void Toggle(unsigned long hoist) {
  if (SC_IsMpClient()) {
    SC_ObjectScriptMessage_NodToSRV(hoist, 0, 0);
    return;
  }
  Set(hoist, !g_dropped);
  SC_ObjectScriptMessage_NodToCLNs(hoist, &g_dropped, sizeof(g_dropped));
}

int OnEvent(s_GAM_ObjScriptEvent *e) {
  switch (e->code) {
    case OBJECT_INIT:
      SC_ObjScript_SetFlags(e->nod, WANTS_TOUCHES);
      SC_ActiveObj_Create(SC_NOD_Get(e->nod, "lever"), 2, TEXT_LEVER);
      break;
    case OBJECT_END:  // a map that restarts keeps its bodies and joints
      SC_ActiveObj_Remove(SC_NOD_Get(e->nod, "lever"));
      if (g_dropped) Set(e->nod, 0);
      break;
    case OBJECT_RESTORED:  // a saved game starts with all joints of the model
      SC_ObjScript_SetFlags(e->nod, WANTS_TOUCHES);
      if (g_dropped) SC_Tesmor_IkJoint_Remove(SC_NOD_Get(e->nod, "rope"));
      break;
    case OBJECT_USED:
    case OBJECT_FROM_CLIENT: Toggle(e->nod); break;
    case OBJECT_FROM_SERVER: Set(e->nod, *(int *)e->data); break;
    case OBJECT_HIT:
      if (e->contact_value > HARD_BLOW) SC_CreatePtc(PARTICLES_DUST, &e->contact_a);
      break;
  }
  return 1;
}
