// The spheres that a character is for everything that collides with it.
#include <algorithm>

#include "engine/physics/geometry.h"
#include "engine/physics/prone_body.h"
#include "game/characters/player.h"

namespace {
constexpr u32 SLOT_TO_PART[3] = {1, 0, 2};  // the middle of a lying body comes first
}  // namespace

void c_GM_player::LoadColSpheres(u32 in_stance) {
  if (in_stance > PL_CROUCH) return;
  c_GM_pl_moveprops::GetColSphs(in_stance, collision.mover_spheres);
  collision.stance = static_cast<i32>(in_stance);
  collision.mover.count = std::size(collision.mover_spheres);
  collision.mover.sph = collision.mover_spheres;
}

void c_GM_player::CreateColData() {
  if (collision.shape) return;
  collision.shape = new s_COM_COL_sphdo;
  collision.shape->owner = this;
  collision.shape->ai = control == e_GM_pl_control::local_ai;
  collision.shape->count = std::size(collision.spheres);
  collision.shape->sph = collision.spheres;
  collision.shape->mass = 80;
  for (const u32 in_stance : {PL_STAND, PL_CROUCH}) {
    s_sphere spheres[3];
    c_GM_pl_moveprops::GetColSphs(in_stance, spheres);
    Calculate_BSphere_spheres(spheres, std::size(spheres), 11, &collision.shape->stance[in_stance]);
  }
  collision.shape->stance[PL_PRONE] = {{0, 0, 0.33f}, 1.0f};
  UpdateColObject();
  COM_COL_SphDO_Add(collision.shape);
}

void c_GM_player::ReleaseColObject() {
  if (!collision.shape) return;
  COM_COL_SphDO_Remove(collision.shape);
  delete collision.shape;
  collision.shape = nullptr;
}

void c_GM_player::EndCollisions() {
  if (!collision.on) return;
  collision.on = 0;
  ReleaseColObject();
  phys_body.Remove();
}

void c_GM_player::UpdateColObject() {
  if (!collision.shape) return;
  if (!lying.body && !lying.remote) return MoveColBody(pos, stance.now);
  for (u32 slot = 0; slot < std::size(collision.spheres); slot++) {
    if (lying.body)
      COM_SNEAK2_GetSphere(lying.body, SLOT_TO_PART[slot], &collision.spheres[slot]);
    else
      collision.spheres[slot] = {lying.remote_pos[slot], PL_LYING_RADIUS};
  }
  collision.shape->bound = {collision.spheres[0].center, collision.shape->stance[PL_PRONE].radius};
}

void c_GM_player::MoveColBody(const c_Vector3& to, u32 in_stance) {
  if (!collision.shape) return;
  in_stance = std::min<u32>(in_stance, PL_CROUCH);
  c_GM_pl_moveprops::GetColSphs(in_stance, collision.spheres);
  for (s_sphere& sphere : collision.spheres) sphere.center += to;
  collision.shape->bound = collision.shape->stance[in_stance];
  collision.shape->bound.center += to;
}

bool c_GM_player::LineHitsBody(const c_Vector3& a, const c_Vector3& b) const {
  if (!collision.shape) return false;
  return std::any_of(std::begin(collision.spheres), std::end(collision.spheres),
                     [&](const s_sphere& sphere) { return CALC_InterLineGlobe(&a, &b, &sphere); });
}

bool c_GM_player::GetBodySphere(u32 index, s_sphere* out) const {
  if (index >= std::size(collision.spheres)) return false;
  if (lying.body) return COM_SNEAK2_GetSphere(lying.body, index, out);
  if (lying.remote) {
    *out = {lying.remote_pos[index], PL_LYING_RADIUS};
    return true;
  }
  if (!collision.shape) return false;
  *out = collision.spheres[index];
  return true;
}

void c_GM_player::CacheBodySpheres() {
  collision.hit_spheres_valid = true;
  for (u32 i = 0; i < std::size(collision.hit_spheres); i++)
    if (!GetBodySphere(i, &collision.hit_spheres[i])) collision.hit_spheres_valid = false;
}

int c_GM_player::BodySpheresChanged(s_sphere before[3], s_sphere now[3]) const {
  if (!collision.hit_spheres_valid) return 0;
  int changed = 0;
  for (u32 i = 0; i < std::size(collision.hit_spheres); i++) {
    before[i] = now[i] = collision.hit_spheres[i];
    GetBodySphere(i, &now[i]);
    if (!(now[i].center == before[i].center)) changed = 3;
  }
  return changed;
}
