// Logs its events, greets the crate and the watch, and pushes the door when it is asked to.
#include "events.h"
#include "yard.h"

int g_ticks;

int OnEvent(s_GAM_LevelScriptEvent *e) {
  e->interval = 0.5f;
  if (e->code == LEVEL_TICK) {
    SC_sgi(LEVEL_TICKS, ++g_ticks);
    return 1;
  }
  SC_Log(3, "yard: level %d", e->code);
  if (e->code == LEVEL_START) SC_LevelScriptMsg(MSG_HELLO, 0);
  if (e->code != LEVEL_MESSAGE) return 1;
  if (e->p1 == MSG_HELLO) {
    SC_ObjectScriptMessage(SC_NOD_GetNoMessage_Entity("crate"), MSG_HELLO, 0);
    SC_ScriptHelperMsg("watch", MSG_HELLO, 0);
  }
  if (e->p1 == MSG_OPEN_DOOR) SC_Door_Impulse(SC_NOD_Get(SC_NOD_GetNoMessage_Entity("door"), "door"), 2);
  return 1;
}
