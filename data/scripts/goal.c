// An area that ends the mission well as soon as the player stands in it.
#include "events.h"

int g_reached;

int IsPlayerInside(char *area) {
  unsigned long found[8];
  c_BoxOriented box;
  s_sphere sphere;
  s_SC_Area where;
  unsigned long count, kind = SC_GetScriptHelper(area, &sphere, &box);
  if (kind == 1) {
    where.nSpheres = 1;
    where.spheres = &sphere;
  }
  if (kind == 2) {
    where.nBoxes = 1;
    where.boxes = &box;
  }
  count = SC_EnumPlayersArea(0, 0xFFFFFFFF, found, 8, 9, &where);  // the living
  while (count)
    if (found[--count] == SC_PC_Get()) return 1;
  return 0;
}

int OnEvent(s_GAM_ScriptHelperEvent *e) {
  e->interval = 0.5f;
  if (e->code == HELPER_TICK && !g_reached && IsPlayerInside((char *)e->name)) {
    g_reached = 1;
    SC_MissionEnd(MISSION_WON);
  }
  return 1;
}
