// The lift of the lookout, with a lever below and one above. The server moves it and everybody sees that: nothing but
// the lever's message is sent from here. Whoever stands on it goes along.
#include "events.h"

enum { TEXT_LEVER = 12170, CREAK = 8008, LIVING = 8 };

const float g_low = 0.08, g_high = 4.94;  // where the model has it, and level with the floor of the lookout
const float g_speed = 1.2;                // metres a second
const float g_shut = 5.95;                // the gate's height then

int g_up;  // where it is to go

// The lift waits for whoever stands below it.
int IsBlocked(unsigned long lift) {
  c_Vector3 place;
  s_SC_P_status who;
  s_sphere below;
  float distance, x, y;
  unsigned long player;
  SC_NOD_GetWorldPos(lift, &place);
  below.center = place;
  below.center.z -= 1.3;
  below.radius = 1.3;
  player = SC_GetNearestPlayer(&below, LIVING, &distance);
  if (!player || !SC_P_GetStatus(player, &who)) return 0;
  x = who.pos.x - place.x;
  y = who.pos.y - place.y;
  return x * x + y * y < 1 && who.pos.z < place.z;
}

void MoveTo(unsigned long body, float height) {
  s_SC_NOD_transform now;
  s_SC_TesmorObjState state;
  SC_NOD_GetTransform(body, &now);
  if (absr(height - now.pos.z) < 0.0001) return;
  SC_Tesmor_GetState(body, &state);
  state.pos.z += height - now.pos.z;
  SC_Tesmor_SetState(body, &state);
}

void Tick(unsigned long lift, float dt) {
  s_SC_NOD_transform now;
  float way = g_speed * dt;
  SC_NOD_GetTransform(lift, &now);
  if (g_up && now.pos.z < g_high - 0.001) MoveTo(lift, now.pos.z + way < g_high ? now.pos.z + way : g_high);
  if (!g_up && now.pos.z > g_low + 0.001 && !IsBlocked(lift))
    MoveTo(lift, now.pos.z - way > g_low ? now.pos.z - way : g_low);
}

// The stones go down as it goes up, and the gate in its last metre; each machine shows that by itself.
void Follow(unsigned long nod) {
  s_SC_NOD_transform lift, weight;
  float open;
  SC_NOD_GetTransform(SC_NOD_Get(nod, "lift"), &lift);
  SC_NOD_GetTransform(SC_NOD_Get(nod, "weight"), &weight);
  weight.pos.z = 6.5 - lift.pos.z;
  SC_NOD_SetTransform(SC_NOD_Get(nod, "weight"), &weight);
  open = lift.pos.z - (g_high - 1);
  MoveTo(SC_NOD_Get(nod, "gate"), g_shut - (open > 0 ? 1.25 * open : 0));
}

// Among several players a client asks the server, and that tells everybody.
void Pull(unsigned long nod) {
  if (SC_IsMpClient()) {
    SC_ObjectScriptMessage_NodToSRV(nod, 0, 0);
    return;
  }
  g_up = !g_up;
  SC_SND_PlaySound3Dlink(CREAK, SC_NOD_Get(nod, "lift"));
  SC_ObjectScriptMessage_NodToCLNs(nod, 0, 0);
}

int OnEvent(s_GAM_ObjScriptEvent *e) {
  switch (e->code) {
    case OBJECT_INIT:
      SC_ActiveObj_Create(SC_NOD_Get(e->nod, "lever below"), 2, TEXT_LEVER);
      SC_ActiveObj_Create(SC_NOD_Get(e->nod, "lever above"), 2, TEXT_LEVER);
      e->interval = 0;  // in every frame
      break;
    case OBJECT_END:  // a map that restarts keeps its bodies where they are
      SC_ActiveObj_Remove(SC_NOD_Get(e->nod, "lever below"));
      SC_ActiveObj_Remove(SC_NOD_Get(e->nod, "lever above"));
      if (!SC_IsMpClient()) MoveTo(SC_NOD_Get(e->nod, "lift"), g_low);
      g_up = 0;
      break;
    case OBJECT_TICK:
      if (!SC_IsMpClient()) Tick(SC_NOD_Get(e->nod, "lift"), e->elapsed);
      Follow(e->nod);
      break;
    case OBJECT_USED:
    case OBJECT_FROM_CLIENT:
      Pull(e->nod);
      break;
    case OBJECT_FROM_SERVER:
      SC_SND_PlaySound3Dlink(CREAK, SC_NOD_Get(e->nod, "lift"));
      break;
  }
  return 1;
}
