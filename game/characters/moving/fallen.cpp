/*
 * Makes and releases the physics body of a character that is down, starts its flight from a blast
 * and keeps the view of a dead passenger's seat. `body` is made once and stays until it is
 * released, while a new flight replaces the one before.
 */
#include "game/characters/moving/fallen.h"

#include "engine/physics/character_move.h"
#include "engine/physics/prone_body.h"
#include "engine/scene/node.h"
#include "game/characters/moving/lying.h"
#include "game/characters/player_kinds.h"
#include "game/characters/record/move_properties.h"

bool s_GM_pl_fallen::CreateCorpseBody(const c_Vector3& at, float heading, s_COM_COL_sphdo* own) {
  if (body) return true;
  struct s_Try {
    float turn, x, y;
  };
  static constexpr s_Try TRIES[] = {{0, 0, 0},    {PI / 4, 0, 0}, {-PI / 4, 0, 0}, {PI / 2, 0, 0}, {-PI / 2, 0, 0},
                                    {0, 0.5f, 0}, {0, -0.5f, 0},  {0, 0, 0.5f},    {0, 0, -0.5f}};
  // The wanted place comes first, then turns by 45 and 90 degrees, then shifts by half a metre.
  // `body` stays null if all fail.
  for (const s_Try& t : TRIES) {
    body = GM_PL_CreateLyingBody(at + c_Vector3{t.x, t.y, 0}, heading + t.turn, own, &normal);
    if (body) return true;
  }
  return false;
}

void s_GM_pl_fallen::ReleaseExtraColObject() {
  if (body) COM_SNEAK2_Release(body);
  body = nullptr;
}

void s_GM_pl_fallen::StartFallingBody(const c_Vector3& at, const c_Vector3& dir, float strength) {
  if (flying) COL_OBJ_Release(flying);
  flying = new s_COL_obj;
  flying->count = 3;
  flying->sph = new s_sphere[3];
  flying->own = 1;
  c_GM_pl_moveprops::GetColSphs(PL_CROUCH, flying->sph);
  flying->pos = at;
  flying->dir = dir * (std::min(strength, 700.0f) * 0.01f);
  // Thrown straight up with strength 1000: the cap of 700 gives 7, doubled 14, cut to 8.
  flying->dir.z = std::min(flying->dir.z * 2, 8.0f);
  fly_time = 0;
}

void s_GM_pl_fallen::StoreVehicleCamera(s_NOD* node) {
  seat_place = std::make_unique<c_Matrix>();
  node->pos->ComputeWorldMatrix(seat_place.get());
}
