/*
 * Queues blasts for the current level, carries them out on the server and shows them to the local
 * player. AddEffect fills the queue and ProcessPendingExplosions empties it through Explode, which
 * on the server sends the blast to the others, pushes objects, hurts characters and then calls
 * ShowExplosion. On a client ShowExplosion itself pushes the loose objects, which the server
 * leaves to it. Damage and pushes rest on GetSight, which tells how much of a blast gets past what
 * stands in between. A record needs ComputeDirs before IsInCone, which compares with the derived
 * directions and cosines and not with the angles.
 */
#include "game/ai/alerts.h"
#include "game/ai/level_ai.h"
#include "game/core/messages/sending.h"
#include "game/core/running_game.h"
#include "game/core/settings/known_settings.h"
#include "game/players/player.h"
#include "game/players/referee.h"
#include "game/players/who_plays.h"
#include "game/weapons/explosion.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "base/numbers.h"
#include "base/random.h"
#include "engine/physics/bodies.h"
#include "engine/physics/geometry.h"
#include "engine/physics/water.h"
#include "engine/render/particles.h"
#include "engine/render/scene_draw.h"
#include "engine/scene/node.h"
#include "engine/scene/search.h"
#include "engine/sound/controls.h"
#include "engine/sound/players.h"
#include "engine/sound/sounds.h"
#include "game/characters/player.h"
#include "game/characters/record/one_life.h"
#include "game/core/game_flow.h"
#include "game/core/messages/layouts.h"
#include "game/core/spans.h"
#include "game/level/ground_effects.h"
#include "game/level/level.h"
#include "game/level/object_scripts.h"
#include "game/level/physics/glass.h"
#include "game/level/physics/line_collide.h"
#include "game/scene/level_info.h"
#include "game/weapons/weapon_system.h"

namespace {

constexpr float NO_CONE = 0.01f;   // radians; narrower ones count as none
constexpr u32 BLAST_MISSILE = 26;  // its group decides what a blast passes
constexpr u32 SIGHT_FLAGS = COLF_GEOMETRY | COLF_PHYSICS | COLF_PHYSICS_SYNC | COLF_PHYSICS_SHAPE;
constexpr u32 OBJECTS = 128, PLAYERS = 64, POINTS = 32;
constexpr u32 SOUND_FLAGS = SNDS_PLACED | SNDS_PRIO_BLAST;
constexpr float HEARD_FAR = 40;       // times its radius
constexpr float FOREIGN_SCORCH = 50;  // metres from which others' scorches are shown

}  // namespace

// ---- the record ----

void s_GM_explosion::ComputeDirs() {
  // The cosines are thresholds for the dot products in IsInCone. Heading 0 points along +y and a
  // quarter turn along +x. Elevation 0 is level and positive angles point down; its direction lies
  // in a plane where y stands for the horizontal distance.
  heading_cos = std::cos(heading_half);
  elevation_cos = std::cos(elevation_half);
  heading_dir = {std::sin(heading), std::cos(heading), 0};
  elevation_dir = {0, std::cos(elevation), -std::sin(elevation)};
}

bool s_GM_explosion::IsInCone(const c_Vector3& offset) const {
  // The centre itself has no direction to compare, so it counts as inside.
  if (offset.Length2() == 0) return true;
  if (heading_half > NO_CONE) {
    c_Vector3 flat(offset.x, offset.y, 0);
    flat.Normalize();
    // A larger angle has a smaller cosine: with a half angle of 30 degrees the limit is 0.866, so
    // an offset 45 degrees aside gives 0.707 and is out.
    if (flat.Dot(heading_dir) < heading_cos) return false;
  }
  if (elevation_half > NO_CONE) {
    c_Vector3 way = offset;
    way.Normalize();
    // Turns the offset around the vertical axis into the y-z plane, so that the heading has no
    // influence here: (3, 4, 0) becomes (0, 1, 0).
    if (c_Vector3(0, std::hypot(way.x, way.y), way.z).Dot(elevation_dir) < elevation_cos) return false;
  }
  return true;
}

namespace {
// One bit tells whether a cone follows. Without it neither value is touched on reading, so both
// must be 0 beforehand. An angle without a half angle is not sent.
template <class IO>
void LayoutCone(IO& io, float& half, float& angle) {
  u32 there = half > 0;
  io.Bits(there, 1);
  if (there) {
    io.Packed(half);
    io.Packed(angle);
  }
}
}  // namespace

// Serves both writing and reading, so the order and the widths here are the format on the wire and
// both ends must agree on them. The widths are also limits: 12 bits hold player ids up to 4095, 8
// bits weapons up to 255, and the 5 bits of the flags are used up by EXPL_NO_SCORCH.
template <class IO>
void Layout(IO& io, s_GM_explosion& e) {
  io.Bits(e.flags, 5);
  io.Bits(e.player, 12);
  io.Value(e.center);
  io.Packed(e.radius);
  io.Packed(e.damage);
  io.Packed(e.impulse);
  io.Packed(e.budget);
  io.Bits(e.weapon, 8);
  io.Bits(e.particles, 13);
  io.Bits(e.script_value, 6);
  io.Bits(e.sound, 14);
  LayoutCone(io, e.elevation_half, e.elevation);
  LayoutCone(io, e.heading_half, e.heading);
  // The falloff divides by the radius, so a record without a positive one is refused.
  io.Require(e.radius > 0);
  // The directions are not sent; the receiver makes them again from the angles.
  if constexpr (IO::reading) e.ComputeDirs();
}
GNT_LAYOUT_OF(s_GM_explosion);

void s_GM_explosion::WriteBits(s_GNT_BitStream* stream) const { GNT_Write(stream, *this); }

// Starts from a blank record, otherwise a cone from an earlier use would survive a message that
// has none.
bool s_GM_explosion::ReadBits(s_GNT_BitStream* stream) {
  *this = {};
  return GNT_Read(stream, this);
}

float s_GM_explosion::GetSight(const c_Vector3& offset, const void* ignore, u32 max_hits) const {
  const s_GM_MissileType* const blast = GM_weapons.GetMissileType(BLAST_MISSILE);
  s_COM_COL_info_col hits[POINTS];
  s_GAM_COL_LineCollide query;
  query.flags = SIGHT_FLAGS;
  query.start = &center;
  query.segment = &offset;
  query.ignore = ignore;
  query.missile_group = blast ? blast->group : -1;
  query.budget = budget;  // without any, the line meets nothing: such a blast goes through walls
  query.results = hits;
  // The caller's limit is cut to the places in `hits`.
  query.capacity = std::min(max_hits, POINTS);
  if (!GAM_COL_GetLineCollide(&query)) return 1;
  // The last hit decides: if it does not let the blast pass, nothing arrives. Otherwise the result
  // is the share of the budget that is left, so 40 of 100 gives 0.4.
  return hits[query.count - 1].passes ? Ratio(query.budget, budget, 0) : 0;
}

// ---- carrying it out ----

struct s_Pending {
  std::vector<s_GM_explosion> explosions;
};
static GM_OfLevel<s_Pending, GM_Saved<"blasts">> pending;  // what has caused them may be gone by now

// The saved form has its own list of fields, apart from the one for the network. A new field must
// be added to both, unless ComputeDirs derives it.
void Layout(const auto& io, s_Pending& saved) {
  io.Each(NAMED(saved.explosions), [&](s_GM_explosion& e) {
    io(NAMED(e.flags, e.player, e.center, e.radius, e.damage, e.impulse, e.budget, e.weapon, e.particles, e.sound));
    io(NAMED(e.script_value, e.elevation, e.elevation_half, e.heading, e.heading_half));
    e.ComputeDirs();
  });
}

// A full queue or a centre that is not finite drops the blast without notice.
void c_GM_WeapSystem::AddEffect(const s_GM_explosion& explosion) {
  if (pending.explosions.size() < WEAP_PENDING_EXPLOSIONS && IsFinite(explosion.center))
    pending.explosions.push_back(explosion);
}

// Scripts may answer a blast with further ones, which then belong to this frame.
void c_GM_WeapSystem::ProcessPendingExplosions() {
  // Goes by index and asks for the size again on each turn, since Explode may lead to AddEffect
  // and so to a longer, reallocated vector. Entries already done stay until the end and still
  // count towards WEAP_PENDING_EXPLOSIONS, which bounds a chain of blasts within one call.
  for (size_t i = 0; i < pending.explosions.size(); i++) {
    // A copy, because a reference into the vector would dangle once it grows.
    const s_GM_explosion explosion = pending.explosions[i];
    Explode(explosion);
  }
  pending.explosions.clear();
}

void c_GM_WeapSystem::ForgetPendingExplosions() { pending.explosions.clear(); }

void c_GM_WeapSystem::Explode(const s_GM_explosion& explosion) {
  if (!GNT_game.IsServer()) return;
  if (explosion.player) GNT_CountFor(explosion.player, "explscaused", true);
  GNT_SendToClients(GNT_Others(), SRV_EXPLOSION, explosion);
  GM_AI_OnLoudShot(explosion.center, GNT_players->FindGMPlayer(explosion.player), 1);
  // A dedicated server leaves loose objects alone; one with a local player pushes them here as
  // well. ShowExplosion does not push on a server, so nothing is pushed twice.
  if (!(explosion.flags & EXPL_NO_IMPULSES))
    PushPhysicsObjects(explosion, GNT_game.dedicated ? u32{PUSH_SYNC} : PUSH_SYNC | PUSH_LOOSE);
  DamagePlayers(explosion);
  ShowExplosion(explosion);
}

namespace {

// `size` is the length of `impulse`, kept so that PushObject can add up the pushes without
// computing it again.
struct s_Push {
  c_Vector3 impulse, point;
  float size = 0;
};

// What a blast does to one object.
struct s_Blasted {
  s_NOD* object = nullptr;
  float weight = 0;  // of all sample points
  u32 points = 0, reached = 0;
  float falloff = 0;  // summed over those that were reached
  std::vector<s_Push> pushes;
};

// Points are nearer to each other on small objects, but never so far apart that the blast falls between them.
float GetSampleSpacing(const s_bound& box, float radius) {
  // With a radius of 5, an object 1 long gets a spacing of 0.53 and one 4 long 1.38. Below 0.5 the
  // 10 gives way to half the radius, here 2.5.
  const float size = std::max({box.max_x - box.min_x, box.max_y - box.min_y, box.max_z - box.min_z});
  const float spacing = size < 0.5f ? 10 : size < 2 ? size * 0.5263158f : size * 0.34482756f;
  return std::min(spacing, radius * 0.5f);
}

bool IsPane(const s_NOD* object) { return object->phs && !object->phs->glass.empty(); }

void SamplePoints(const s_GM_explosion& explosion, s_Blasted* out) {
  s_bound box;
  // Without a box `points` and `reached` stay 0, so the object is neither pushed nor reported to a
  // script.
  if (!COM_Tesmor_GetObjectWorldSpaceBBox(out->object, &box)) return;
  const s_sphere sphere{explosion.center, explosion.radius};
  const float spacing = GetSampleSpacing(box, explosion.radius);
  c_Vector3 points[POINTS];
  out->points =
      COM_Tesmor_ComputeNodExplosionPoints(out->object, &sphere, spacing, spacing * 0.5f, POINTS, points, &out->weight);
  // A pane may have no mass and still needs pushes, as they are what breaks it. Points are counted
  // even if nothing moves, because scripts want the damage.
  const bool moves = explosion.impulse > 0 && (out->object->phs->mass > 0 || IsPane(out->object));
  for (u32 i = 0; i < out->points; i++) {
    c_Vector3 way = points[i] - explosion.center;
    if (!explosion.IsInCone(way)) continue;
    // The object is ignored in its own test, or it would shield its own points.
    const float sight = explosion.flags & EXPL_THROUGH_WALLS ? 1 : explosion.GetSight(way, out->object, POINTS);
    // Falls in a straight line to 0 at the radius: 4 away of 10, with half the blast getting
    // through, gives 0.5 * 0.6 = 0.3.
    const float falloff = sight * (1 - way.Length() / explosion.radius);
    if (!(falloff > 0)) continue;
    out->reached++;
    out->falloff += falloff;
    // The points share the impulse: 100 with a weight of 0.5, 4 points and a falloff of 0.3 makes
    // 3.75 for this one.
    const float size = falloff * explosion.impulse * out->weight / static_cast<float>(out->points);
    if (!moves || !(size > 0)) continue;
    // A point right at the centre has no direction, so it is pushed up.
    if (way.Length2() == 0) way = {0, 0, 1};
    way.Normalize();
    out->pushes.push_back({way * size, points[i], size});
  }
}

void BreakObject(s_NOD* object, const s_Push& push, bool pane) {
  if (!GM_level.destructibles) return;
  s_GAM_DSTR_Event event;
  event.point = push.point;
  event.push = push.impulse;
  event.knock_out_radius = 2;
  event.drop_radius = 1.75f;
  event.hit_impulse = pane ? 0.01f : 0.35f;
  event.other_impulse = 0.05f;
  event.fragment = object;
  COM_Tesmor_GetState(object, &event.state);
  // A pane raises two events: first its own break, with the object as the fragment, then the
  // general hit, which names it as the pane instead.
  if (pane) {
    event.kind = DSTR_BREAK_PANE;
    GM_level.destructibles->AddEvent(event);
    event.pane = object;
    event.fragment = nullptr;
  }
  event.kind = DSTR_HIT_ALL;
  GM_level.destructibles->AddEvent(event);
}

void PushObject(s_Blasted* blasted) {
  s_NOD* const object = blasted->object;
  const float mass = object->phs->mass;
  float sum = 0;
  for (const s_Push& push : blasted->pushes) sum += push.size;
  // Limits the summed impulse to 20 per unit of mass, which bounds the change of speed; massless
  // panes get a fixed limit. With mass 5 and a sum of 400 the limit is 100, so each push is scaled
  // by 0.25.
  const float most = mass > 0 ? mass * 20 : 60;
  const float factor = std::min(Ratio(most, sum, 1), 1.0f);
  for (s_Push& push : blasted->pushes) {
    push.impulse *= factor;
    // Glass is broken at each pushed point instead of being moved.
    if (GAM_DSTR_IsGlass(object)) {
      BreakObject(object, push, IsPane(object));
      continue;
    }
    // Comes after the limit, so the upward part is not bound by it: -10 becomes 30.
    push.impulse.z = std::fabs(push.impulse.z) * 3;  // a blast always lifts
    COM_Tesmor_ApplyExternalImpulse(object, &push.impulse, &push.point);
  }
}

void TellScript(const s_GM_explosion& explosion, const s_Blasted& blasted) {
  s_NOD* const scripted = BES_NOD_FindParentScript(blasted.object);
  if (!blasted.reached || !scripted || !(scripted->obj_script->flags & OSF_EXPLOSION_HITS)) return;
  s_GAM_ExplosionHit hit;
  const float reached = static_cast<float>(blasted.reached);
  hit.scripted = scripted;
  hit.nod = blasted.object;
  // The mean over the points that were reached, so covered points do not lower it: a sum of 1.2
  // over 3 points at damage 200 gives 80. They show in `reached_weight` instead, where 3 of 4
  // points with a weight of 2 make 1.5.
  hit.damage = blasted.falloff * explosion.damage / reached;
  hit.weight = blasted.weight;
  hit.reached_weight = reached * blasted.weight / static_cast<float>(blasted.points);
  hit.owner = GNT_players->FindPlayer(explosion.player);
  hit.value = explosion.script_value;
  hit.weapon = explosion.weapon;
  GAM_obj_events.AddExplosionHit(hit);
}

}  // namespace

void c_GM_WeapSystem::PushPhysicsObjects(const s_GM_explosion& explosion, u32 which) {
  const s_sphere sphere{explosion.center, explosion.radius};
  s_NOD* objects[OBJECTS];
  const u32 count = std::min(COM_Tesmor_EnumerateObjectsInSphere(&sphere, objects, OBJECTS), OBJECTS);
  for (u32 i = 0; i < count; i++) {
    if (!objects[i]->phs) continue;
    const bool synchronised = objects[i]->phs->flags & PHS_SYNC;
    // Objects that are synchronised or kept by the server answer to PUSH_SYNC alone, the others to
    // PUSH_LOOSE and only near the camera.
    const bool wanted = synchronised || GAM_DSTR_IsKeptByServer(objects[i])
                            ? (which & PUSH_SYNC) != 0
                            : (which & PUSH_LOOSE) && IsNearCamera(objects[i], NEAR_EXPLOSION);
    if (!wanted) continue;
    s_Blasted blasted;
    blasted.object = objects[i];
    SamplePoints(explosion, &blasted);
    if (!blasted.pushes.empty()) PushObject(&blasted);
    // Also without pushes, since a blast without impulse can still do damage.
    TellScript(explosion, blasted);
  }
}

void c_GM_WeapSystem::DamagePlayers(const s_GM_explosion& explosion) {
  const s_sphere sphere{explosion.center, explosion.radius};
  c_GM_player* found[PLAYERS];
  c_GM_pl_life near[PLAYERS];  // one's death may take another out of the game, or elsewhere
  const u32 count = GNT_players->GetPlayersInSphere(found, PLAYERS, GNT_F_IN_PLAY, &sphere);
  // The handles are all made before the first damage is dealt, and each is resolved again just
  // before its turn.
  std::transform(found, found + count, near, [](c_GM_player* character) { return c_GM_pl_life(character); });
  for (u32 i = 0; i < count; i++)
    if (c_GM_player* const character = near[i].Get()) character->ApplyExplosion(&explosion);
}

// ---- what everybody sees ----

namespace {

// The local player is shaken, and a near blast leaves a whistle in his ears.
void ShakeLocalPlayer(const s_GM_explosion& explosion) {
  c_GM_player* const local = GNT_players->local_character;
  if (!local || local->GetPhase() == e_GM_pl_phase::dead) return;
  c_Vector3 eye;
  local->GetSightPos(&eye);
  const float distance = eye.Dist(explosion.center), radius = explosion.radius;
  // Full within the radius, then fading to 0 at five times the radius: with radius 4 and distance
  // 12 it is 1 - 8 / 16 = 0.5, which shakes by 0.075 for 0.3 seconds.
  const float strength = distance < radius ? 1 : 1 - (distance - radius) / (4 * radius);
  if (!(strength > 0)) return;
  const float size = 0.15f * strength, seconds = (strength + 1) * 0.2f;
  local->view.shake.Start({size, size, size}, seconds, 0.02f);
  if (strength > 0.5f) GM_flow->SetShockTime(seconds - 0.05f);
  const i32 whistle = OPT_GetInt("opt.gen.explwhistle");
  // Needs a strength above about 0.83, which means nearer than some 1.67 times the radius. An
  // option of 0 turns the whistle off.
  if (0.6f * strength > 0.5f && whistle) COM_SndExt_MakeEarWheeze(8 * std::max(0.75f, 0.6f * strength), 1, whistle);
}

// How deep the blast lies in water, 0 = outside; `surface` is above it.
float GetDepthInWater(const c_Vector3& center, c_Vector3* surface) {
  const float deepest = GAM_LevelWaterDepth;
  if (!(deepest > 0)) return 0;
  // The sphere stands on the centre and reaches up by the greatest water depth of the level, so it
  // finds surfaces above the blast.
  const s_sphere sphere{center + c_Vector3(0, 0, deepest * 0.5f), deepest * 0.5f};
  const c_cface* faces[100];
  const u32 count = std::min<u32>(WAT_OCT_GetFaces(&sphere, faces, std::size(faces)), std::size(faces));
  for (u32 i = 0; i < count; i++) {
    const c_Vector3 line(0.001f, 0, faces[i]->mat ? faces[i]->mat->water[WAT_DEPTH] : 0);
    float t = 0;
    // The first face met ends the search. `surface` is written only then, so callers must look at
    // the result before using it.
    if (!CALC_InterLineCface(&center, &line, faces[i], &t)) continue;
    *surface = center + line * t;
    return deepest * t;
  }
  return 0;
}

}  // namespace

void c_GM_WeapSystem::ShowExplosion(const s_GM_explosion& explosion) {
  const I3D_CameraProp& camera = *REN_Get_REN_camera();
  c_Vector3 surface;
  if (!GNT_game.dedicated && !(explosion.flags & EXPL_NO_SCORCH) && !GetDepthInWater(explosion.center, &surface)) {
    const c_GNT_player* const local = GNT_players->GetLocalNetPlayer();
    const bool own = local && explosion.player == local->id;
    // One's own scorches show as far as the camera sees, those of others at most 50 metres away.
    const float reach = own ? camera.far_ : std::min(camera.far_, FOREIGN_SCORCH);
    if (camera.pos.Dist2(explosion.center) < reach * reach) AddScorch(explosion.center, explosion.radius * 0.3f);
  }
  ExplosionSoundAndWater(explosion);
  // On a server Explode has already pushed the objects.
  if (!GNT_game.IsServer()) PushPhysicsObjects(explosion, PUSH_LOOSE);
  // A radius of 5 alerts enemies up to 200 away.
  const s_sphere heard{explosion.center, explosion.radius * HEARD_FAR};
  AlertEnemiesInSphere(GNT_NOISE_BLAST, &heard, GNT_players->FindGMPlayer(explosion.player), nullptr);
  ShakeLocalPlayer(explosion);
}

void c_GM_WeapSystem::ExplosionSoundAndWater(const s_GM_explosion& explosion) {
  if (explosion.sound)
    SNDS_PlaySound(nullptr, explosion.sound, COM_SndCtrl_Create(&explosion.center, SND_CTRL_POS, 0), SND_CTRL_POS,
                   nullptr, SOUND_FLAGS, nullptr, 0);
  c_Vector3 surface;
  const float depth = GetDepthInWater(explosion.center, &surface);
  if (depth > 0) GAM_geff[1].Make(surface, nullptr, nullptr);
  // From a depth of 0.8 on the particles are left out and just the effect on the surface remains.
  if (explosion.particles && depth < 0.8f) PTC_Create_Static(explosion.particles, explosion.center, 1, 1);
}
