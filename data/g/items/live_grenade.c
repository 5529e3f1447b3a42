// A grenade that was thrown goes off when its fuse has burnt down.
#include "events.h"
#include "thrown.h"

enum { SAY_GRENADE = 71 };  // a group of the voices
enum { BLAST = 4030 };      // a sound
enum { REACH = 8 };         // metres
#define LATE 1.0f           // seconds that a client's fuse may be behind the server's

void PlayBlast(s_GAM_ObjScriptEvent *e) {
  c_Vector3 pos;
  SC_NOD_GetPivotWorld(SC_Item_GetTesmorNod(e->owner), &pos);
  SC_SND_PlaySound3D(BLAST, &pos);
}

// Among several players the server decides, and takes the grenade away.
void Explode(s_GAM_ObjScriptEvent *e, unsigned long owner) {
  s_SC_Expl_CreateInfo blast;
  if (SC_IsMpClient()) return;
  SC_NOD_GetPivotWorld(SC_Item_GetTesmorNod(e->owner), &blast.pos);
  blast.player_id = owner;
  blast.radius = REACH;
  blast.damage = 35;  // at each of six points of a body: it kills up to some 4 metres
  blast.impulse = 600;
  blast.weapon = 59;
  blast.particles = 3;
  SC_Explosion_Make(&blast);
  PlayBlast(e);
  SC_Item_Release(e->owner);
}

// Soldiers who see it run from where it is.
unsigned long Warn(s_GAM_ObjScriptEvent *e, unsigned long id) {
  s_SC_AI_MovingPeril peril;
  float *life = (float *)&peril.values[0];
  peril.flags = 2;  // not through walls
  peril.side = 16;  // nobody's friend
  peril.nod = SC_Item_GetTesmorNod(e->owner);
  SC_NOD_GetPivotWorld(peril.nod, &peril.start);
  peril.start.z += 0.1f;  // it may lie in the grass
  peril.radius = REACH;
  peril.reach[0] = 20;
  peril.reach[1] = 5;
  *life = 0.5f;
  peril.values[1] = SAY_GRENADE;
  if (!id) return SC_AI_MovingPeril_Create(&peril);
  SC_AI_MovingPeril_Update(id, &peril);
  return id;
}

int OnEvent(s_GAM_ObjScriptEvent *e) {
  s_Thrown thrown;
  unsigned long size = sizeof(thrown);
  e->interval = 0.1f;
  if (e->code != OBJECT_TICK && e->code != OBJECT_END) return 1;
  SC_Item_GetData(e->owner, (unsigned char *)&thrown, &size);
  if (e->code == OBJECT_END) {
    if (SC_IsMpClient() && thrown.fuse < LATE) PlayBlast(e);
    return 1;
  }
  thrown.fuse -= e->elapsed;
  thrown.peril = Warn(e, thrown.peril);
  SC_Item_SetData(e->owner, (unsigned char *)&thrown);
  if (thrown.fuse <= 0) Explode(e, thrown.owner);
  return 1;
}
