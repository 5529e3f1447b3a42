/*
 * Works out the direction of north from a marker node in the scene, found by its name or else by
 * its kind.
 */
#include "game/scene/level_bitmap.h"

#include <cmath>

#include "engine/core/angles.h"
#include "engine/scene/node.h"
#include "engine/scene/search.h"
#include "game/scene/entity_list.h"
#include "game/scene/node_kinds.h"
#include "game/scene/scene_queries.h"

s_GAM_LevelBitmap GAM_level_bitmap;

static s_NOD* FindNorthMarker() {
  if (s_NOD* const marker = BES_GetNod(ED_ent_list.root_nod, "!northstar!")) return marker;
  return ED_ENT_FindNextOfKind(0, UDK_NORTHSTAR);
}

float GAM_GetNorthAngle() {
  s_NOD* const marker = FindNorthMarker();
  if (!marker || !marker->pos) return 0;
  c_Vector3 position, pointer;
  marker->pos->GetWorldPos(&position);
  marker->pos->LocalToWorld(&pointer, {0, 1, 0});
  // A marker whose own y axis runs along the world's -y gives 0, one along -x gives pi / 2, and
  // one along +x wraps from -pi / 2 to 3 pi / 2.
  return COM_hlp_SetZero2Pi(std::atan2(position.x - pointer.x, position.y - pointer.y));
}
