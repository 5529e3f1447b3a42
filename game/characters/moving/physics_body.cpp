/*
 * Gives a character bodies in the physics world: one while he stands or crouches, three when he
 * lies. Init makes all four nodes but adds none; AddSingle or AddParts does that, and Update then
 * moves them after the character and swaps them when his stance changes. The other way round,
 * PushByPhysics lets the single body move the character, for a few rounds after MarkContact.
 */
#include "game/characters/moving/physics_body.h"

#include <algorithm>
#include <array>

#include "engine/core/packed_values.h"
#include "engine/core/profiler.h"
#include "engine/physics/bodies.h"
#include "engine/physics/prone_body.h"
#include "engine/scene/node.h"
#include "game/ai/agent.h"
#include "game/characters/models.h"
#include "game/characters/player.h"
#include "game/level/physics/physics_objects.h"
#include "game/players/snapshot.h"

namespace {

constexpr u32 PART_GROUP = 16;  // of characters, in the table of what collides with what
constexpr float MASS = 80, PART_MASS = 1000;
constexpr float BODY_STEP2 =
    0.01f * 0.01f;                  // the bodies stay where they are until the character is that far away, squared
constexpr float PART_DROP = 0.42f;  // from a crawling sphere's centre to its body
constexpr float PART_LIFT = 0.7f;   // from there until the body is clear of what he lies on

s_NOD* CreateBody(const std::string& name, s_NOD* parent) {
  s_NOD* const nod = new s_NOD;
  nod->kind = NK_EVENT;
  name.copy(nod->dev_name, sizeof nod->dev_name - 1);
  nod->pos = new c_POS;
  nod->pos->Init(parent ? parent->pos : nullptr, POS_FLAG_DIRTY | POS_FLAG_SCALE_DIRTY);
  nod->phs = new s_BES_PHS_init;
  if (parent) BES_NOD_SetParent(nod, parent);
  return nod;
}

void SetShape(s_NOD* nod, c_GAM_PL_Common::e_Design shape, float mass) {
  s_collision_design* const design = GAM_PL_common.designs[shape];
  // The new reference is counted before the old design is given up, so that setting the same
  // design again can't use up its last reference in between.
  if (design) design->refs++;
  if (nod->phs->design) COM_Tesmor_DeleteColDesign(nod->phs->design);
  nod->phs->design = design;
  nod->phs->com = {};
  nod->phs->mass = mass;
}

void AddToWorld(s_NOD* nod) {
  nod->gflags |= NG_CHARACTER_BODY;
  s_Tesmor_insert insert;
  insert.nod = insert.owner = nod;
  insert.col_group = PART_GROUP;
  insert.event_flags = TE_CONTACT;
  insert.cb = GM_AIGA_OnTesmorState;
  insert.sound_id = COM_Tesmor_GetFreeSoundID();
  insert.mode = 1;
  COM_Tesmor_Add(&insert);
}

// Physics never moves it: it only stands in the way.
void Place(s_NOD* nod, const c_Vector3& at) {
  s_Tesmor_obj_state state;
  // The state is read first so that only the position changes; a node that has none is left alone.
  if (!COM_Tesmor_GetState(nod, &state)) return;
  state.pos = at;
  COM_Tesmor_SetState(nod, &state, true);
  COM_Tesmor_GoSleep(nod);
}

using t_PartPlaces = std::array<c_Vector3, 3>;  // about level with what he lies on

t_PartPlaces GetPartPlaces(const s_GNT_PlayerSnapshot& received) {
  t_PartPlaces places;
  // Only the first two parts have an offset, three signed bytes each. The third stays at the
  // received position itself, which relies on c_Vector3 starting as zero.
  for (u32 i = 0; i < 2; i++)
    COM_NormalChar3tocVec3(reinterpret_cast<const i8*>(received.crawl.direction) + 3 * i, &places[i]);
  for (c_Vector3& place : places) place += received.position;
  return places;
}

t_PartPlaces GetPartPlaces(const c_SNEAK2* crawl_body) {
  t_PartPlaces places;
  for (u32 i = 0; i < places.size(); i++) {
    s_sphere sphere;
    COM_SNEAK2_GetSphere(crawl_body, i, &sphere);
    places[i] = sphere.center - c_Vector3{0, 0, PART_DROP};
  }
  return places;
}

bool IsOnObject(const c_Vector3& place) {
  // The ray starts 0.42 above the place and ends 0.42 below it, so it finds a surface a little
  // higher or lower than expected.
  const c_Vector3 above = place + c_Vector3{0, 0, PART_DROP}, down{0, 0, -2 * PART_DROP};
  s_NOD* below = nullptr;
  return COM_Tesmor_Fire(&above, &down, nullptr, nullptr, FIRE_OTHERS | FIRE_SYNC | FIRE_SHAPE) &&
         COM_Tesmor_GetShot(0, nullptr, nullptr, nullptr, &below) && below->phs->flags & PHS_GROUP_2;
}

// The parts are half sunk into the ground. Sunk into a vehicle they would be thrown out of it with a deadly blow.
void PlaceParts(s_NOD* const* parts, const t_PartPlaces& places) {
  // One part on an object lifts all three, which keeps their heights against each other: a place
  // at 0.03 becomes 0.73.
  const c_Vector3 lift{0, 0, std::ranges::any_of(places, IsOnObject) ? PART_LIFT : 0};
  for (u32 i = 0; i < places.size(); i++) Place(parts[i], places[i] + lift);
}

}  // namespace

void s_GM_pl_physbody::Init(c_GM_player* player) {
  // Has to come before the reset below, which would lose the pointers to nodes that are still
  // owned and perhaps in the world.
  Release();
  *this = {};
  owner = player;
  body = CreateBody(player->name, nullptr);
  for (s_NOD*& part : prone_bodies) part = CreateBody(player->name, body);
  shape_stance = i32(player->stance.now);
  ApplyShape();
}

void s_GM_pl_physbody::Release() {
  Remove();
  if (body) BES_ReleaseNOD(body);  // with the parts
  body = nullptr;
  std::fill(std::begin(prone_bodies), std::end(prone_bodies), nullptr);
}

void s_GM_pl_physbody::ApplyShape() {
  if (!body) return;
  if (shape_stance < i32(PL_PRONE)) {
    SetShape(body, shape_stance == i32(PL_CROUCH) ? c_GAM_PL_Common::DESIGN_CROUCH : c_GAM_PL_Common::DESIGN_STAND,
             massless ? 0 : MASS);
    return;
  }
  for (s_NOD* part : prone_bodies) SetShape(part, c_GAM_PL_Common::DESIGN_SPHERE, PART_MASS);
}

void s_GM_pl_physbody::AddSingle() {
  if (!body || body_in) return;
  // Set again here because SetMassless changes only the flag, not the mass that ApplyShape has
  // stored.
  body->phs->mass = massless ? 0 : MASS;
  AddToWorld(body);
  body_in = force_update = true;
}

void s_GM_pl_physbody::AddParts() {
  if (!body || prone_in) return;
  for (s_NOD* part : prone_bodies) AddToWorld(part);
  prone_in = force_update = true;
}

void s_GM_pl_physbody::Remove() {
  if (body_in) COM_Tesmor_Del(body);
  if (prone_in)
    for (s_NOD* part : prone_bodies) COM_Tesmor_Del(part);
  body_in = prone_in = false;
}

void s_GM_pl_physbody::Update(const c_Vector3* pos, u32 stance, const s_GNT_PlayerSnapshot* received) {
  if (!body) return;
  PROF3_Begin(PROF_PLAYER_BODY_MOVED);
  if (!pos) {
    pos = &owner->pos;
    stance = owner->stance.now;
  }
  if (i32(stance) != shape_stance) {
    // Remembered before Remove clears both flags. A character whose bodies aren't in the world
    // gets new shapes only, and stays out of it.
    const bool in_world = body_in || prone_in;
    Remove();
    shape_stance = i32(stance);
    ApplyShape();
    if (in_world) stance < PL_PRONE ? AddSingle() : AddParts();
  }
  // Measured from the last placing, not the last update, so slow steps add up: after 0.6 cm the
  // body stays, after another 0.6 cm it follows.
  if (body_in && (force_update || last_pos.Dist2(*pos) > BODY_STEP2)) {
    last_pos = *pos;
    Place(body, last_pos);
    force_update = false;
  }
  // A received state goes before the character's own crawling body. Parts are placed at each
  // update, without the 1 cm threshold of the single body.
  if (prone_in && received) {
    PlaceParts(prone_bodies, GetPartPlaces(*received));
    force_update = false;
  } else if (prone_in && owner->lying.body) {
    PlaceParts(prone_bodies, GetPartPlaces(owner->lying.body));
  }
  PROF3_End(PROF_PLAYER_BODY_MOVED);
}

void s_GM_pl_physbody::SetMassless(bool on) {
  if (massless == on) return;
  massless = on;
  // If the body isn't in the world, the flag is enough, as AddSingle reads it later. Otherwise the
  // body is taken out and added again with the new mass, and Update puts it back at the character.
  if (!body_in) return;
  Remove();
  AddSingle();
  Update(nullptr);
}

// --- what physics does to the character ---

void s_GM_pl_physbody::MarkContact() { contact = 4; }

void s_GM_pl_physbody::SetIgnoredObject(u32 id) {
  pusher_id = id;
  pusher_time = 4;
}

bool s_GM_pl_physbody::Owns(const s_NOD* node) const {
  if (!node) return false;
  return (body_in && node == body) ||
         (prone_in && std::find(std::begin(prone_bodies), std::end(prone_bodies), node) != std::end(prone_bodies));
}

bool s_GM_pl_physbody::GetDisplacement(c_Vector3* out) const {
  s_Tesmor_obj_state state;
  if (!body_in || !COM_Tesmor_GetState(body, &state)) return false;
  *out = state.pos;
  return true;
}

void s_GM_pl_physbody::AddDisplacement(const c_Vector3& v) {
  push += v;
  push_given += v;
  push_pending = true;
}

void s_GM_pl_physbody::PushByPhysics() {
  if (!body_in || !contact) return;
  // MarkContact sets this to 4, so one contact lets physics move the character in four calls, and
  // a new contact starts the count afresh.
  contact--;
  s_Tesmor_obj_state state;
  if (!COM_Tesmor_GetState(body, &state)) return;
  owner->pos = state.pos;
  owner->collision.UpdateColObject();  // if he stands still, nothing else takes it along
  owner->vel += GetRecoil(state);
  if (owner->ai) owner->ai->move.CancelPosBlend();
}

// Doubles the level speed and keeps the vertical one: a body at (3, 0, 1) adds (6, 0, 1) to the
// character's speed.
c_Vector3 s_GM_pl_physbody::GetRecoil(const s_Tesmor_obj_state& state) {
  return {2 * state.lin_vel.x, 2 * state.lin_vel.y, state.lin_vel.z};
}
