// What nobody simulates but a script or a message moves: a lift, a ferry. It takes along whoever stands on it, and
// gives a push to whoever stands in its way.
#pragma once

#include "engine/physics/shapes.h"

struct s_COL_obj;
struct s_COM_COL_sphdo;

struct s_COL_Carrier {  // of one character
  u32 body = 0;         // 0: the level, or nothing
  u32 seen = 0;         // when he stood on it
  c_Vector3 pos;        // and where it was
  float rot[4] = {1, 0, 0, 0};
  double bound = 0;  // until then he stays on it however far it goes
};

void COL_FindCarrier(const s_sphere* feet, s_COL_Carrier*);
// Tells how far the carrier has taken `at` with it since then; false = not at all.
bool COL_GetCarriedWay(const s_COL_Carrier*, const c_Vector3* at, c_Vector3* way);
bool COL_OBJ_Follow(s_COL_obj*, const s_COL_Carrier*, const s_COM_COL_sphdo* self);  // true = it has been carried
bool COL_OBJ_IsStruck(const s_COL_obj*);  // by something that has just been moved into its place
bool COL_GetMovingFloor(const c_Vector3* at, float reach, float* height);  // of one above or below; true = there is one
float COL_GetCarrierSpeed(const s_sphere*);                                // m/s, of the fastest one near there
