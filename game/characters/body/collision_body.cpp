// The spheres that a character is for everything that collides with it.
#include <algorithm>

#include "engine/physics/geometry.h"
#include "engine/physics/prone_body.h"
#include "game/characters/player.h"

namespace {
constexpr float k_lying_radius = 0.33f;
// UpdateColObject centres the bound on slot 0, so that slot has to take part 1 of the crawling
// body.
constexpr u32 k_slot_to_part[3] = {1, 0, 2};  // the middle of a lying body comes first
}  // namespace

// Any stance above PL_CROUCH leaves colObj and colStance as they were for the last upright stance.
void c_GM_player::LoadColSpheres(u32 in_stance) {
  if (in_stance > PL_CROUCH) return;
  c_GM_pl_moveprops::GetColSphs(in_stance, colSpheres);
  colStance = static_cast<i32>(in_stance);
  colObj.count = std::size(colSpheres);
  colObj.sph = colSpheres;
}

// Owns colData until ReleaseColObject deletes it; a second call changes nothing. The spheres are
// placed before the object is added, so it is never registered with stale positions.
void c_GM_player::CreateColData() {
  if (colData) return;
  colData = new s_COM_COL_sphdo;
  colData->owner = this;
  colData->ai = control == e_GM_pl_control::local_ai;
  colData->count = std::size(colDataSpheres);
  colData->sph = colDataSpheres;
  colData->mass = 80;
  for (const u32 in_stance : {PL_STAND, PL_CROUCH}) {
    s_sphere spheres[3];
    c_GM_pl_moveprops::GetColSphs(in_stance, spheres);
    Calculate_BSphere_spheres(spheres, std::size(spheres), 11, &colData->stance[in_stance]);
  }
  // UpdateColObject takes just the radius from this entry and puts the bound around the lying body
  // itself.
  colData->stance[PL_PRONE] = {{0, 0, 0.33f}, 1.0f};
  UpdateColObject();
  COM_COL_SphDO_Add(colData);
}

// The object leaves the collision list before it is deleted, and the null lets CreateColData build
// a new one.
void c_GM_player::ReleaseColObject() {
  if (!colData) return;
  COM_COL_SphDO_Remove(colData);
  delete colData;
  colData = nullptr;
}

// Acts only while physOn is set: it clears the flag and takes both the spheres and physBody out of
// collision.
void c_GM_player::EnableCollisions() {
  if (!physOn) return;
  physOn = 0;
  ReleaseColObject();
  physBody.Remove();
}

void c_GM_player::UpdateColObject() {
  if (!colData) return;
  if (!crawlBody && !remoteCrawl) return MoveColBody(pos, stance);
  for (u32 slot = 0; slot < std::size(colDataSpheres); slot++) {
    if (crawlBody)
      COM_SNEAK2_GetSphere(crawlBody, k_slot_to_part[slot], &colDataSpheres[slot]);
    else
      colDataSpheres[slot] = {remoteCrawlPos[slot], k_lying_radius};
  }
  colData->bound = {colDataSpheres[0].center, colData->stance[PL_PRONE].radius};
}

// The spheres are loaded afresh around the origin each time, so offsets don't add up. Prone counts
// as crouching here.
void c_GM_player::MoveColBody(const c_Vector3& to, u32 in_stance) {
  if (!colData) return;
  in_stance = std::min<u32>(in_stance, PL_CROUCH);
  c_GM_pl_moveprops::GetColSphs(in_stance, colDataSpheres);
  for (s_sphere& sphere : colDataSpheres) sphere.center += to;
  colData->bound = colData->stance[in_stance];
  colData->bound.center += to;
}

int c_GM_player::LineHitsBody(const c_Vector3& a, const c_Vector3& b) const {
  if (!colData) return 0;
  return std::any_of(std::begin(colDataSpheres), std::end(colDataSpheres),
                     [&](const s_sphere& sphere) { return CALC_InterLineGlobe(&a, &b, &sphere); });
}

// A lying body answers even without colData. An index of 3 or more gives 0 and leaves `out`
// untouched.
int c_GM_player::GetBodySphere(u32 index, s_sphere* out) const {
  if (index >= std::size(colDataSpheres)) return 0;
  if (crawlBody) return COM_SNEAK2_GetSphere(crawlBody, index, out);
  if (remoteCrawl) {
    *out = {remoteCrawlPos[index], k_lying_radius};
    return 1;
  }
  if (!colData) return 0;
  *out = colDataSpheres[index];
  return 1;
}

void c_GM_player::CacheBodySpheres() {
  hitSpheresValid = 1;
  for (u32 i = 0; i < std::size(hitSpheres); i++)
    if (!GetBodySphere(i, &hitSpheres[i])) hitSpheresValid = 0;
}

// Returns 3 as soon as one centre differs, not the number of moved spheres; a new radius alone
// doesn't count.
int c_GM_player::BodySpheresChanged(s_sphere before[3], s_sphere now[3]) const {
  if (!hitSpheresValid) return 0;
  int changed = 0;
  for (u32 i = 0; i < std::size(hitSpheres); i++) {
    // Both get the cached sphere first, so one that can't be read now counts as unmoved.
    before[i] = now[i] = hitSpheres[i];
    GetBodySphere(i, &now[i]);
    if (!(now[i].center == before[i].center)) changed = 3;
  }
  return changed;
}
