// Whole placements of nodes, as the editor's tools copy, store and read them.
#pragma once

#include "base/placement.h"
#include "engine/scene/node.h"
#include "game/scene/nodes.h"

inline bool ED_NOD_HasTransform(const s_NOD* nod) { return nod && nod->pos && nod->pos->transform; }

// Does nothing for a node without a transform.
inline void ED_NOD_SetTransform(s_NOD* nod, const s_POS_Transform& place) {
  if (!ED_NOD_HasTransform(nod)) return;
  *nod->pos->transform = place;
  // Scale is replaced together with the rest, so both flags are raised.
  nod->pos->flags |= POS_FLAG_DIRTY | POS_FLAG_SCALE_DIRTY;
}

// Returned by value, because the identity is a local.
inline c_Matrix ED_NOD_WorldMatrix(const s_NOD* nod) {
  c_Matrix identity;
  return nod->pos ? *nod->pos->GetWorldMatrixPtr() : *GAM_MAT_Identity(&identity);
}

// Without a position the node's own space counts as that of the scene.
inline c_Vector3 ED_NOD_ToWorld(const s_NOD* nod, c_Vector3 point) {
  c_Vector3 world = point;
  return nod->pos ? *nod->pos->LocalToWorld(&world, point) : world;
}
