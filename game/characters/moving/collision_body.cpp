// The spheres that a character is for everything that collides with it.
#include <algorithm>

#include "engine/physics/geometry.h"
#include "engine/physics/prone_body.h"
#include "engine/skeleton/hit_volumes.h"
#include "game/characters/player.h"

namespace {
// Keeps two sets of three spheres: one with which the character itself moves, and one, in shape,
// that others run into. RestorePhysBody and EndCollisions switch the second on and off together
// with the physics body. Its spheres hold world positions, so UpdateColObject or MoveColBody has
// to take them along whenever the character moves. For hits, CacheBodySpheres keeps the spheres
// from before the tick and BodySpheresChanged compares them with the present ones.
constexpr u32 SLOT_TO_PART[3] = {1, 0, 2};  // the middle of a lying body comes first
}  // namespace

// The mover points to mover_spheres in this very object, so a plain copy of the struct would go on
// using the spheres of the first.
void s_GM_pl_collision::LoadColSpheres(u32 in_stance) {
  if (in_stance > PL_CROUCH) return;
  c_GM_pl_moveprops::GetColSphs(in_stance, mover_spheres);
  stance = static_cast<i32>(in_stance);
  mover.count = std::size(mover_spheres);
  mover.sph = mover_spheres;
}

void s_GM_pl_collision::CreateColData() {
  if (shape) return;
  shape = new s_COM_COL_sphdo;
  shape->owner = owner;
  shape->ai = owner->control == e_GM_pl_control::local_ai;
  shape->count = std::size(spheres);
  shape->sph = spheres;
  shape->mass = 80;
  for (const u32 in_stance : {PL_STAND, PL_CROUCH}) {
    s_sphere standard[3];
    c_GM_pl_moveprops::GetColSphs(in_stance, standard);
    Calculate_BSphere_spheres(standard, std::size(standard), &shape->stance[in_stance]);
  }
  shape->stance[PL_PRONE] = {{0, 0, COL_BODY_RADIUS}, 1.0f};
  // Needs the bounds set above, and comes before the shape is added so that its spheres are in
  // place by then.
  UpdateColObject();
  COM_COL_SphDO_Add(shape);
}

void s_GM_pl_collision::ReleaseColObject() {
  if (!shape) return;
  COM_COL_SphDO_Remove(shape);
  delete shape;
  shape = nullptr;
}

void s_GM_pl_collision::RestorePhysBody(const c_Vector3* at) {
  if (on || owner->state_flags & PL_NO_COLLISIONS) return;
  on = 1;
  CreateColData();
  owner->phys_body.shape_stance < i32(PL_PRONE) ? owner->phys_body.AddSingle() : owner->phys_body.AddParts();
  owner->phys_body.Update(at, owner->stance.now);
}

void s_GM_pl_collision::EndCollisions() {
  if (!on) return;
  on = 0;
  ReleaseColObject();
  owner->phys_body.Remove();
}

void s_GM_pl_collision::UpdateColObject() {
  if (!shape) return;
  if (!owner->lying.body && !owner->lying.remote) return MoveColBody(owner->pos, owner->stance.now);
  for (u32 slot = 0; slot < std::size(spheres); slot++) {
    if (owner->lying.body)
      COM_SNEAK2_GetSphere(owner->lying.body, SLOT_TO_PART[slot], &spheres[slot]);
    else
      spheres[slot] = {owner->lying.remote_pos[slot], COL_BODY_RADIUS};
  }
  // The bound is centred on slot 0, which is why the middle part has to come first.
  shape->bound = {spheres[0].center, shape->stance[PL_PRONE].radius};
}

void s_GM_pl_collision::MoveColBody(const c_Vector3& to, u32 in_stance) {
  if (!shape) return;
  in_stance = std::min<u32>(in_stance, PL_CROUCH);
  // The standard spheres are relative to the character's position and fetched anew each time, so
  // moves don't add up. A lying stance counts as crouching here.
  c_GM_pl_moveprops::GetColSphs(in_stance, spheres);
  for (s_sphere& sphere : spheres) sphere.center += to;
  shape->bound = shape->stance[in_stance];
  shape->bound.center += to;
}

bool s_GM_pl_collision::LineHitsBody(const c_Vector3& a, const c_Vector3& b) const {
  if (!shape) return false;
  return std::any_of(std::begin(spheres), std::end(spheres),
                     [&](const s_sphere& sphere) { return CALC_InterLineGlobe(&a, &b, &sphere); });
}

// The lying body is asked first, then the remote positions, and only then the shape, so a lying
// character can have spheres even while collisions are off.
bool s_GM_pl_collision::GetBodySphere(u32 index, s_sphere* out) const {
  if (index >= std::size(spheres)) return false;
  if (owner->lying.body) return COM_SNEAK2_GetSphere(owner->lying.body, index, out);
  if (owner->lying.remote) {
    *out = {owner->lying.remote_pos[index], COL_BODY_RADIUS};
    return true;
  }
  if (!shape) return false;
  *out = spheres[index];
  return true;
}

// One sphere that can't be had makes the whole set invalid, and BodySpheresChanged then returns 0
// without filling either array.
void s_GM_pl_collision::CacheBodySpheres() {
  hit_spheres_valid = true;
  for (u32 i = 0; i < std::size(hit_spheres); i++)
    if (!GetBodySphere(i, &hit_spheres[i])) hit_spheres_valid = false;
}

int s_GM_pl_collision::BodySpheresChanged(s_sphere before[3], s_sphere now[3]) const {
  if (!hit_spheres_valid) return 0;
  int changed = 0;
  for (u32 i = 0; i < std::size(hit_spheres); i++) {
    before[i] = now[i] = hit_spheres[i];
    GetBodySphere(i, &now[i]);
    if (!(now[i].center == before[i].center)) changed = 3;
  }
  return changed;
}

// --- hits ---

bool c_GM_player::IsHitTestOff() { return !link.IsBodyShown() || (state_flags & PL_NO_HIT_TESTS); }

bool c_GM_player::LineCollide(s_ISKE_LineQuery* query) {
  query->count = 0;
  return !IsHitTestOff() && ISKE_COL_LineCollideThru(model.skel, query);
}
