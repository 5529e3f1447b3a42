// The nodes that scripts name as parts of guns and vehicles. Any of them may be missing: it then stands at the origin,
// and moving it does nothing.
#pragma once

#include "base/math.h"
#include "base/placement.h"
#include "engine/scene/node.h"

enum e_GM_Axis : int { AXIS_X = 0, AXIS_Y = 1, AXIS_Z = 2 };

inline c_Matrix GM_PartMatrix(const s_NOD* nod) {
  c_Matrix world;
  nod && nod->pos ? nod->pos->CopyWorldMatrix(&world) : world.SetIdentity();
  return world;
}
inline c_Vector3 GM_PartPos(const s_NOD* nod) { return GM_PartMatrix(nod).Row(3); }
// Direction in the world, unit length.
inline c_Vector3 GM_PartAxis(const s_NOD* nod, e_GM_Axis axis) {
  c_Vector3 direction = GM_PartMatrix(nod).Row(axis);
  direction.Normalize();
  return direction;
}
inline float GM_PartHeading(const s_NOD* nod) {
  const c_Vector3 forward = GM_PartAxis(nod, AXIS_Y);
  return std::atan2(forward.x, forward.y);
}

// Where the part is in its parent's space.
inline s_POS_Transform GM_PartPlace(const s_NOD* nod) {
  return nod && nod->pos && nod->pos->transform ? *nod->pos->transform : s_POS_Transform{};
}
inline void GM_SetPartPlace(s_NOD* nod, const s_POS_Transform& place) {
  if (!nod || !nod->pos || !nod->pos->transform) return;
  nod->pos->SetPos(place.position);
  nod->pos->SetRot(place.rotation);
  if (place.scale != nod->pos->transform->scale) nod->pos->SetScale(place.scale.x, place.scale.y, place.scale.z);
}
inline void GM_TurnPart(s_NOD* nod, e_GM_Axis axis, float angle) {
  s_POS_Transform place = GM_PartPlace(nod);
  place.rotation[axis] = angle;
  GM_SetPartPlace(nod, place);
}
