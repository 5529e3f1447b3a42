// What a bullet shows and sounds like: where it hits, and to those whom it passes.
#include <algorithm>
#include <cmath>

#include "base/random.h"
#include "engine/core/profiler.h"
#include "engine/physics/bodies.h"
#include "engine/physics/geometry.h"
#include "engine/physics/materials.h"
#include "engine/render/particles.h"
#include "engine/render/projector.h"
#include "engine/render/scene_draw.h"
#include "engine/render/sectors.h"
#include "engine/scene/node.h"
#include "engine/sound/controls.h"
#include "engine/sound/sectors.h"
#include "engine/sound/sounds.h"
#include "game/characters/player.h"
#include "game/core/play_rules.h"
#include "game/core/running_game.h"
#include "game/scene/preparation.h"
#include "game/weapons/weapon_system.h"

namespace {

// Turns hits and passing shots into dust, sounds, blood and marks. Each impact, hit on a player or
// near miss first looks up the entry for its missile group and the material struck, and without an
// entry nothing is shown or heard. Dust and sound come before the mark, so a refused mark costs
// the hit nothing else. Marks on the level and on objects are built in the one shared mark_buffer
// and then handed to AddMark. The explosion, the fly-by sound and the camera test use no such
// entries and work from the camera's position.
constexpr u32 SOUND_IMPACT = SNDS_PLACED | 0x800, SOUND_IMPACT_2 = SNDS_PLACED | 0x700,
              SOUND_FLESH = SNDS_PLACED | 0xB00, SOUND_FLYBY = SNDS_PLACED | SNDS_PRIO_FLYBY;
constexpr u32 SOUND_BULLET_PASSES = 10050;
// Compared with the dot product of view and face normal, which is -1 for a face seen squarely and
// 0 for one seen edge-on. A face passes up to this value, which is a tilt of about 67 degrees.
constexpr float FACING = -0.392699f;  // surfaces that look away more than this get no mark
constexpr float MARK_OFFSET = 0.001f;
constexpr u32 MARK_TRIANGLES = 50;

void PlayImpact(const s_COM_ColMat_MissileGroup& entry, const c_Vector3& at) {
  if (entry.sound) GAM_WEAP_PlaySound(entry.sound, at, SOUND_IMPACT);
  // About one hit in five gets the second sound, and the random number is drawn only when the
  // entry has one.
  if (!entry.sound2 || crt_rand() % 5 != 1) return;
  c_Vector3 beside = at;
  for (int axis = 0; axis < 3; axis++) beside[axis] += GAM_FRandSym(5);
  GAM_WEAP_PlaySound(entry.sound2, beside, SOUND_IMPACT_2);
}

void ThrowDust(u32 particles, const c_Vector3& at, c_Vector3 normal, float size, float size2) {
  if (!particles) return;
  // Flattens the normal so that only its heading counts. The tiny z keeps a floor's normal (0, 0,
  // 1) from becoming a zero vector, which has no direction to normalise.
  normal.z = 0.001f;
  normal.Normalize();
  PTC_Create_RotatedZ(particles, at, std::atan2(normal.x, normal.y), size, size2);
}

// Marks are made where they will be seen: near enough, and mostly on the screen.
bool IsMarkWorthwhile(const s_COM_ColMat_MissileGroup& entry, const s_GM_DropSprite& sprite, const c_Vector3& at) {
  if (sprite.size < 0.000001f) return false;
  const float reach = REN_GetVideoOpt()->mark_dist;
  // mark_reach scales the squared distance, so 4 doubles the reach: with a mark_dist of 30 the
  // limit is 3600, or 60 units.
  if (at.Dist2(REN_Get_REN_camera()->pos) > reach * reach * entry.mark_reach) return false;
  const s_sphere sphere{at, 0.1f};
  // An even number skips the visibility test, so about half of the marks out of view are still
  // made and are there when the camera turns.
  return !(crt_rand() & 1) || REN_sphere_visible(&sphere);
}

// The eye stands one normal's length off the surface and looks straight into it. The caller still
// has to set limit and vtx before the request can be used.
s_TPR_Request MakeRequest(const s_GM_DropSprite& sprite, const c_Vector3& at, const c_Vector3& normal) {
  s_TPR_Request request;
  request.eye = at + normal;
  request.target = at;
  request.size = sprite.size * (1 + GAM_FRandSym(0.1f));
  request.rotation = sprite.turn ? GAM_FRandSym(PI) : 0;
  request.facing = FACING;
  request.offset = MARK_OFFSET;
  return request;
}

}  // namespace

void GAM_WEAP_PlaySound(u32 sound, const c_Vector3& at, u32 flags, const void* owner, u32 repeat) {
  if (!sound) return;
  c_SNDEXT_SectorPtr* const sector = SNDEXT_CreateSectorPtrStatic(&at);
  SNDS_PlaySound(nullptr, sound, COM_SndCtrl_Create(&at, SND_CTRL_POS, 0), SND_CTRL_POS, owner, flags, sector, repeat);
  // Gives up the reference made above, which must last until the sound call has had the pointer.
  sector->Release();
}

// ---- impacts ----

void c_GM_WeapSystem::ImpactEffect(const c_Vector3& point, const s_GM_MissileType& missile, const c_cface* face) {
  if (!face || !face->mat) return;
  const s_COM_ColMat_MissileGroup* const entry =
      COM_ColMat_Get_MissileGroup(static_cast<u32>(missile.group), face->mat);
  if (!entry) return;
  // drop_ext is one above the index into the material's size tables, and 0 stands for no entry
  // there: 1 reads ptc_a[0], while 0 gives -1 and so the plain size 1.
  const i32 size = missile.drop_ext - 1;
  ThrowDust(entry->particle, point, face->n, size < 0 ? 1 : face->mat->ptc_a[size],
            size < 0 ? 1 : face->mat->ptc_b[size]);
  PlayImpact(*entry, point);
  const s_GM_DropSprite& sprite = GetDropSprite(entry->drop);
  // The worth of a mark is tested last, as it draws a random number and may test visibility. With
  // WEAP_MARKS marks on the level no more are added by this path.
  if (marks.size() >= WEAP_MARKS || mark_buffer.empty() || !IsMarkWorthwhile(*entry, sprite, point)) return;
  s_TPR_Request request = MakeRequest(sprite, point, face->n);
  request.limit = MARK_TRIANGLES;
  request.vtx = mark_buffer.data();
  COM_TPR_calculate(&request);
  if (request.made) AddMark(request.made, mark_buffer.data(), *entry, nullptr);
}

void c_GM_WeapSystem::ObjectImpactEffect(s_NOD* object, const c_Vector3& point, const s_GM_MissileType&,
                                         const c_Vector3& normal, const s_COM_ColMat_MissileGroup* entry) {
  if (!entry) return;
  ThrowDust(entry->particle, point, normal, 1, 1);
  PlayImpact(*entry, point);
  const s_GM_DropSprite& sprite = GetDropSprite(entry->drop);
  if (!object->pos || mark_buffer.empty() || !IsMarkWorthwhile(*entry, sprite, point)) return;
  // The mark moves with the object, so it is made in the object's own space.
  c_Matrix to_object;
  GAM_MAT_Inverse(*object->pos->GetWorldMatrixPtr(), &to_object);
  c_Vector3 local;
  GAM_MAT_TransformPoint(&local, point, to_object);
  c_Vector3 local_normal = GAM_MAT_TransformVector(normal, to_object);
  // In a scaled object the turned normal is no longer of length 1, and MakeRequest uses its length
  // as the distance of the eye.
  local_normal.Normalize();
  const s_sphere near{local, 0.5f};
  // Starts the walk over the faces near the hit, which GAM_WEAP_ProjectMarkOnFaces carries on.
  const c_cface* const first = COM_Tesmor_EnumObjectShootFacesLocalSpaceFirst(object, &near);
  if (!first) return;
  s_TPR_Request request = MakeRequest(sprite, local, local_normal);
  request.limit = WEAP_MARK_TRIANGLES;
  request.vtx = mark_buffer.data();
  GAM_WEAP_ProjectMarkOnFaces(&request, first);
  if (request.made) AddMark(request.made, mark_buffer.data(), *entry, object);
}

// Copies whole faces without clipping them, so texture coordinates may fall outside 0 to 1. vtx
// needs room for limit * 3 vertices. The face must be the first of a walk just begun, because the
// Next call takes no argument and goes on with whichever walk is current.
void GAM_WEAP_ProjectMarkOnFaces(s_TPR_Request* request, const c_cface* face) {
  request->made = 0;
  c_Vector3 view = request->target - request->eye;
  view.Normalize();
  // Crossing with the z axis would give almost nothing for a view straight up or down, so such
  // views use the y axis.
  c_Vector3 side = view.Cross(std::fabs(view.z) > 0.99f ? c_Vector3(0, 1, 0) : c_Vector3(0, 0, 1));
  side.Normalize();
  const c_Vector3 down = view.Cross(side);
  // size is half the width of the mark: with size 0.2 the scale is 2.5, and a point 0.2 along u
  // from the target lands at 0.5 + 0.5 = 1, the edge of the texture.
  const float scale = 0.5f / request->size, cosine = std::cos(request->rotation), sine = std::sin(request->rotation);
  const c_Vector3 u = (side * cosine + down * sine) * scale, v = (down * cosine - side * sine) * scale;
  for (; face && request->made < request->limit; face = COM_Tesmor_EnumObjectShootFacesLocalSpaceNext()) {
    // Keeps faces whose plane passes within 0.05 of the hit, so parallel surfaces behind or in
    // front get no copy.
    if (std::fabs((request->target - face->v[0]).Dot(face->n)) > 0.05f || view.Dot(face->n) > request->facing) continue;
    s_I3D_VtxWT* const out = request->vtx + request->made++ * 3;
    for (int i = 0; i < 3; i++) {
      const c_Vector3 to = face->v[i] - request->target;
      out[i] = {face->v[i] + face->n * request->offset, 0xFFFFFFFF, 0.5f + to.Dot(u), 0.5f + to.Dot(v)};
    }
  }
}

void c_GM_WeapSystem::PlayerHitEffect(const c_Vector3& point, u32 group, const c_GM_player* victim, u32 part,
                                      bool friendly) {
  const s_COM_ColMat_MissileGroup* const entry =
      COM_ColMat_Get_MissileGroup(group, COM_COLMAT_GetFromName(COLMAT_FLESH, true));
  if (entry) {
    // The effects for each part of the body, seen from near and from afar.
    static constexpr u32 BLOOD[PL_PARTS][2] = {{13, 14}, {6, 10}, {11, 12}, {11, 12}, {15, 12}, {15, 12}};
    // The local player sees no blood from hits on himself, but the sound below still plays. The
    // test of part also keeps the table index in range.
    if (!victim->IsLocalPlayer() && part < PL_PARTS && !(friendly && part == PL_PART_HEAD)) {
      const c_PROF3_Scope measured(PROF_HIT_PARTICLES);
      const I3D_CameraProp& camera = *REN_Get_REN_camera();
      // dist_scale stretches the distance, so at 0.5 the far effect starts 20 units away instead
      // of 10. The result is the column in BLOOD.
      const bool far = point.Dist(camera.pos) * camera.dist_scale >= 10;
      PTC_Create_Static(BLOOD[part][far], point, (entry->particle ? 1 : 0.4f) * (friendly ? 0.33f : 1),
                        friendly ? 1.5f : 1);
    }
    const c_PROF3_Scope measured(PROF_HIT_SOUNDS);
    if (entry->sound) GAM_WEAP_PlaySound(entry->sound, point, SOUND_FLESH);
  }
}

bool c_GM_WeapSystem::ImpactExplosion(const c_Vector3& point) {
  if (!GAM_impact_explosions || GNT_game.IsMultiplayer() || !GNT_game.IsServer()) return false;
  const c_Vector3 to_camera = REN_Get_REN_camera()->pos - point;
  const float distance = to_camera.Length();
  s_GM_explosion explosion;
  explosion.flags = EXPL_NO_SCORCH;
  // Moves the centre off the surface towards the camera, by one unit when the camera is more than
  // 2 away, else half the way, so that it never goes past the camera.
  explosion.center = point + to_camera * (distance > 2 ? 1 / distance : 0.5f);
  explosion.radius = 3;
  explosion.damage = 200;
  explosion.impulse = 500;
  explosion.particles = 51 + static_cast<u32>(crt_rand()) % 3;
  explosion.ComputeDirs();
  AddEffect(explosion);
  return true;
}

// ---- passing by ----

void c_GM_WeapSystem::FlyBySound(const c_Vector3& start, const c_Vector3& segment, const c_GM_player* shooter) {
  const c_Vector3& ear = REN_Get_REN_camera()->pos;
  // Short flights under 15 units and shots begun within 10 of the ear make no such sound, nor do
  // the local player's own.
  if ((shooter && shooter->IsLocalPlayer()) || segment.Length2() < 15 * 15 || start.Dist2(ear) < 10 * 10) return;
  c_Vector3 nearest;
  CALC_NearestPointLineSegment(&ear, &start, &segment, &nearest);
  if (nearest.Dist2(ear) >= 3 * 3) return;
  SNDS_PlaySound(nullptr, SOUND_BULLET_PASSES, COM_SndCtrl_Create(&nearest, SND_CTRL_POS, 0), SND_CTRL_POS, shooter,
                 SOUND_FLYBY, nullptr, 0);
}

void c_GM_WeapSystem::NearMissEffect(u32 group, const c_Vector3& start, const c_Vector3& end) {
  u32 count = 0;
  void** const spheres = GAM_GetEffectSpheres(&start, &end, &count);
  // Must come before the random pick, which divides by count.
  if (!count) return;
  const auto* const sphere = static_cast<const s_COM_EffSph*>(spheres[static_cast<u32>(crt_rand()) % count]);
  const s_COM_ColMat_MissileGroup* const entry = COM_ColMat_Get_MissileGroup(group, sphere->mat);
  if (!entry) return;
  const c_Vector3 way = end - start;
  c_Vector3 at;
  CALC_NearestPointLine(&sphere->pos, &start, &way, &at);
  if (entry->particle) PTC_Create_Static(entry->particle, at, 1, 1);
  if (entry->sound) GAM_WEAP_PlaySound(entry->sound, at, SOUND_IMPACT);
}

// Tells whether an effect on the object is worth making, and counts the answers: 0 for yes, 1 for
// too far, 2 for cut off from the camera. Objects without a shape or place are refused uncounted.
bool c_GM_WeapSystem::IsNearCamera(s_NOD* object, u32 form) {
  if (!GNT_game.IsRunning() || !object->phs || !object->phs->design || !object->pos) return false;
  u32(&counters)[3] = form == NEAR_SHOT ? unseen_missiles : unseen_explosions;
  c_Vector3 size, at;
  COM_Tesmor_GetBboxSize(object->phs->design, &size);
  // The side of a cube with the box's volume. A side of 0.5 gives a reach of 22.5 for a shot and
  // 35 otherwise.
  const float edge = std::clamp(std::cbrt(size.x * size.y * size.z), 0.1f, 1.0f);
  const float reach = form == NEAR_SHOT ? 25 * edge + 10 : 30 * edge + 20;
  object->pos->GetWorldPos(&at);
  const c_Vector3& eye = REN_Get_REN_camera()->pos;
  if (at.Dist2(eye) > reach * reach) {
    counters[1]++;
    return false;
  }
  const c_SPO_Walker* const walker = COM_Tesmor_GetObjectSPOWalker(object);
  c_SPO_Sector* const camera_sector = COM_SPO_GetSceneCameraSector();
  // Where a sector is unknown the test is skipped and distance alone decides.
  if (walker && walker->sector && camera_sector &&
      !COM_SPO_IsPointTouchableFromPoint(&eye, camera_sector, &at, walker->sector, reach)) {
    counters[2]++;
    return false;
  }
  counters[0]++;
  return true;
}
