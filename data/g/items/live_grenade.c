// A grenade that was thrown goes off when its fuse has burnt down.
#include "events.h"
#include "thrown.h"

void Explode(s_GAM_ObjScriptEvent *e, unsigned long owner) {
  s_SC_Expl_CreateInfo blast;
  SC_NOD_GetPivotWorld(SC_Item_GetTesmorNod(e->owner), &blast.pos);
  blast.player_id = owner;
  blast.radius = 8, blast.damage = 160, blast.impulse = 600;
  blast.weapon = 59, blast.particles = 3;
  SC_Explosion_Make(&blast);
  SC_SND_PlaySound3D(4030, &blast.pos);
  SC_Item_Release(e->owner);
}

int OnEvent(s_GAM_ObjScriptEvent *e) {
  s_Thrown thrown;
  unsigned long size = sizeof(thrown);
  e->interval = 0.1f;
  if (e->code != OBJECT_TICK) return 1;
  SC_Item_GetData(e->owner, (unsigned char *)&thrown, &size);
  thrown.fuse -= e->elapsed;
  SC_Item_SetData(e->owner, (unsigned char *)&thrown);
  if (thrown.fuse <= 0) Explode(e, thrown.owner);
  return 1;
}
