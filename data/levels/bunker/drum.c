// A drum bursts from shots, blasts, a hard fall or any message. After a while a new one stands at its place.
#include "events.h"

enum { SOUND_BLAST = 4030, PARTICLES_BLAST = 3, GROUND_RING = 2 };
enum { SHOTS_TO_BURST = 3, HARMLESS_BLAST = 20, HARMLESS_BLOW = 600, SECONDS_AWAY = 10 };

int g_shots, g_burst;

unsigned long Drum(s_GAM_ObjScriptEvent *e) { return SC_NOD_Get(e->nod, "drum"); }

void Show(unsigned long drum) {
  c_Vector3 place;
  SC_NOD_GetWorldPos(drum, &place);
  SC_SND_PlaySound3D(SOUND_BLAST, &place);
  place.z = 0;
  SC_Geff_Make(GROUND_RING, &place, 0, 0);
}

// Among several players the server decides; stage and blast reach the others by themselves.
void Burst(s_GAM_ObjScriptEvent *e) {
  s_SC_Expl_CreateInfo blast;
  if (g_burst || SC_IsMpClient()) return;
  g_burst = 1;
  e->interval = SECONDS_AWAY;
  SC_NOD_GetWorldPos(Drum(e), &blast.pos);
  blast.pos.z += 0.8f;  // on a client the drum is still there and would hold it in
  SC_NOD_SetDSTR(e->nod, "drum", "lid");
  blast.radius = 5;
  blast.damage = 120;
  blast.impulse = 60;
  blast.particles = PARTICLES_BLAST;
  SC_Explosion_Make(&blast);
  Show(Drum(e));
}

int IsTooMuch(s_GAM_ObjScriptEvent *e) {
  if (e->hit_kind == HIT_SHOT) return ++g_shots >= SHOTS_TO_BURST;
  return e->hit_kind == HIT_EXPLOSION ? e->expl_a > HARMLESS_BLAST : e->contact_value > HARMLESS_BLOW;
}

void Renew(s_GAM_ObjScriptEvent *e) {
  SC_NOD_Restore(e->nod);
  g_shots = g_burst = 0;
  e->interval = -1;
}

int OnEvent(s_GAM_ObjScriptEvent *e) {
  switch (e->code) {
    case OBJECT_INIT:
    case OBJECT_RESTORED:
      SC_ObjScript_SetFlags(e->nod, WANTS_SHOTS | WANTS_EXPLOSIONS | WANTS_TOUCHES);
      SC_Tesmor_GlassBreaker_Add(SC_NOD_Get(e->nod, "lid"));  // its group would pass through shards
      break;
    case OBJECT_END:
      SC_Tesmor_GlassBreaker_Remove(SC_NOD_Get(e->nod, "lid"));
      break;
    case OBJECT_HIT:
      if (IsTooMuch(e)) Burst(e);
      break;
    case OBJECT_STAGE_CHANGED:
      if (e->p2 && e->p1 != e->param) Show(e->param);
      break;
    case OBJECT_MESSAGE:
      Burst(e);
      break;
    case OBJECT_TICK:
      Renew(e);
      break;
  }
  return 1;
}
