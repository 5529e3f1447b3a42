// The modes show the ford's map unless a level has its own.
#include "events.h"

int OnEvent(s_GAM_LevelScriptEvent *e) {
  s_SC_MP_Map_Init map;
  if (e->code != LEVEL_SHOWS || !SC_IsMpGame()) return 1;
  map.picture = "g\\mp\\icons\\map\\lakeside.tga";
  map.calibration = "levels\\lakeside\\lakeside.cal";
  SC_MP_Map_Init(&map);
  return 1;
}
