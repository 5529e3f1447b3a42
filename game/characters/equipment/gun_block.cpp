// A weapon is lowered when something is right before its barrel.
#include <algorithm>

#include "engine/physics/level_faces.h"
#include "engine/skeleton/hit_volumes.h"
#include "game/characters/player.h"
#include "game/players/who_plays.h"
#include "game/weapons/weapon.h"

namespace {

constexpr float PAUSE = 0.1f;  // seconds between two tests
constexpr float HOLD = 0.45f;  // a comrade has to be gone for that long

bool IsComradeInLine(c_GM_player* p, const c_Vector3& eye, const c_Vector3& way) {
  c_GM_player* near[8];
  const u32 count = GNT_players->GetPlayersNearLine(near, std::size(near), GNT_F_IN_PLAY, &eye, &way, 1.8f * 1.8f);
  return std::any_of(near, near + count, [&](c_GM_player* other) {
    if (other == p || p->IsEnemy(other) || other->pos.Dist2(p->pos) > 1.5f * 1.5f) return false;
    s_ISKE_LineQuery query;
    query.start = &eye;
    query.seg = &way;
    query.tolerance = 0.1f;
    return other->LineCollide(&query);
  });
}

}  // namespace

void c_GM_pl_gunblock::Test(c_GM_player* p, const c_weap& weapon) {
  if (hold > 0) return;
  c_Vector3 eye, dir;
  p->GetWorldViewPos(&eye);
  p->GetViewDir(&dir);
  if (p->stance.now != PL_PRONE && p->aim.posture == 0) eye.z -= 0.2f;
  const c_Vector3 way = dir * weapon.type->obstacle;
  blocked = COL_GetLineCollisionForMissile(&eye, &way);
  if (!blocked && IsComradeInLine(p, eye, way)) {
    blocked = true;
    hold = HOLD;
  }
}

void c_GM_pl_gunblock::DoTick_GunBlock(c_GM_player* p, float dt) {
  if (!p->IsLocalHuman()) return;
  const c_weap* const weapon = p->GetCurWeapon();
  // The posture counts, not the aim: a blocked weapon is never aimed, and would never be tested again.
  if (p->link.type != PL_LINK_NONE || !weapon || (p->stance.now == PL_PRONE && p->aim.posture == 0)) {
    blocked = false;
  } else {
    timer -= dt;
    hold -= dt;
    if (timer <= 0) {
      timer = PAUSE;
      Test(p, *weapon);
    }
  }
  blend = std::clamp(blend + (blocked ? 5 * dt : -5 * dt), 0.0f, 1.0f);
}
