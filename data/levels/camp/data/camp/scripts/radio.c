// The radio in the hut tells the level that it was used.
#include "events.h"
#include "camp.h"

enum { RADIO_CLICKS = 4041 };

int OnEvent(s_GAM_ObjScriptEvent *e) {
  if (e->code == OBJECT_USED) {
    SC_SND_PlaySound3Dlink(RADIO_CLICKS, e->param);
    SC_LevelScriptMsg(MSG_RADIO_USED, 0);
  }
  e->interval = -1;
  return 1;
}
