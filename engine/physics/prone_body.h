// A lying body: three spheres in a row that crawl, fall, follow slopes and stop at walls. Also used for the dead.
#pragma once

#include "engine/physics/carrier.h"
#include "engine/physics/character_move.h"

struct c_SNEAK2;

struct s_SNEAK2_ColInfo {
  bool touch_static = false, touch_body = false;
  u32 count = 0;
  c_Vector3 normal[8], pos[8];
};

c_SNEAK2* COM_SNEAK2_Create(const c_Vector3* pos, const c_Matrix* rot, s_COM_COL_sphdo* self);  // null: does not fit
c_SNEAK2* COM_SNEAK2_Create(const void* data, u32 size, s_COM_COL_sphdo* self);                 // from GetData
void COM_SNEAK2_Release(c_SNEAK2*);
u32 COM_SNEAK2_GetData(const c_SNEAK2*, void* buf, u32 cap);            // bytes written, 0 = no room
bool COM_SNEAK2_GetSphere(const c_SNEAK2*, u32 i, s_sphere*);           // 0 is the head, 1 the middle, 2 the feet
void COM_SNEAK2_Shift(c_SNEAK2*, const c_Vector3& middle, float turn);  // there at once; `turn`: to the right
void COM_SNEAK2_GetVelocity(const c_SNEAK2*, u32 i, c_Vector3*);
void COM_SNEAK2_GetLookVector(const c_SNEAK2*, c_Vector3*);  // unit, hips to head
// Speeds in m/s in the body's frame; `turn` in rad/s, positive to the left.
void COM_SNEAK2_DoTick(c_SNEAK2*, s_COM_COL_sphdo* self, float dt, float fwd, float side, float turn,
                       s_SNEAK2_ColInfo*);

// The dead and the unconscious ride on all that moves below them until it throws them off, also on what is simulated: a
// vehicle, a crate.
enum class e_COL_Lies { still, carried, falls };
// For each frame. `body` touches what he lies on, and is taken along; `turn`: to the right. He falls when the support
// has tipped or gone away.
e_COL_Lies COL_LieOnSupport(s_COL_Carrier*, s_sphere* body, float* turn);
void COL_RollOnSupport(s_COL_Carrier*, const s_sphere* body);  // instead, while physics moves him
bool COL_IsRiding(const s_COL_Carrier*);                       // it has carried him lately
// Takes a place along as his support has gone since then; another support leaves it where it is.
void COL_TakeAlong(const s_COL_Carrier& then, const s_COL_Carrier& now, c_Vector3* at);
// Other machines have a moving support elsewhere. The first makes his place in the world one on his support, and
// answers that (null: the level); the second lays him on it there, until it has come to where it belongs.
s_NOD* COL_GetPlaceOnSupport(const s_COL_Carrier*, c_Vector3* at, float* heading);
bool COL_LayOnSupport(s_COL_Carrier*, const s_NOD* support, c_Vector3* at, float* heading);
bool COL_GetSupportBelow(const c_Vector3* at, float depth, float* height);  // the highest one; false: only the level
