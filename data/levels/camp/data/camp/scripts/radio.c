// The radio in the hut tells the level that it was used.
#include "events.h"
#include "camp.h"

int OnEvent(s_GAM_ObjScriptEvent *e) {
  if (e->code == OBJECT_USED) SC_LevelScriptMsg(MSG_RADIO_USED, 0);
  e->interval = -1;
  return 1;
}
