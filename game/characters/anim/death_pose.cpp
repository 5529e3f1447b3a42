// How a character falls: the animation and heading whose body finds ground below it, or a ragdoll.
#include <algorithm>
#include <vector>

#include "base/random.h"
#include "engine/physics/character_move.h"
#include "engine/physics/level_faces.h"
#include "engine/render/scene_draw.h"
#include "engine/skeleton/pose.h"
#include "engine/skeleton/ragdoll.h"
#include "game/characters/anim/state_machine.h"
#include "game/characters/player.h"

namespace {

constexpr u32 RAGDOLL = 1;                    // chosen in place of an animation
constexpr u32 RAGDOLL_ANIM = ANIM_DIE_FRONT;  // what the states show then
// Radians added to the heading: straight on, then 30 degrees to either side.
constexpr float TURNS[3] = {0, 0.5235988f, -0.5235988f};
constexpr float GOOD_SCORE = 0.6f;  // the body ends this near to the ground, in metres

constexpr u32 STANDING[] = {ANIM_DIE_BACK,        ANIM_DIE_FRONT,   ANIM_DIE_SPREAD,
                            ANIM_DIE_REACHING,    ANIM_DIE_DOUBLED, ANIM_DIE_TWISTED,
                            ANIM_DIE_DOUBLED_881, ANIM_DIE_ON_SIDE, ANIM_DIE_DOUBLED_884};
constexpr u32 CROUCHING[] = {ANIM_CROUCH_DIE_BACK,        ANIM_CROUCH_DIE_FRONT,   ANIM_CROUCH_DIE_SPREAD,
                             ANIM_CROUCH_DIE_REACHING,    ANIM_CROUCH_DIE_ON_SIDE, ANIM_CROUCH_DIE_FRONT_885,
                             ANIM_CROUCH_DIE_TWISTED,     ANIM_CROUCH_DIE_DOUBLED, ANIM_CROUCH_DIE_ON_SIDE_888,
                             ANIM_CROUCH_DIE_REACHING_889};

// Trial poses are made with the character's own skeleton; whoever asks for a bone later must not find one of them.
class c_KeepPose {
 public:
  explicit c_KeepPose(c_ISKE* skeleton)
      : ske(skeleton), pos(ske->pos), rot(ske->rot), count(ske->phase_count), ready(ske->skelet->ready) {
    std::copy_n(ske->skelet->world, SKE_MAX_BONES, world);
    // Only the phases in use are copied, and the destructor puts back the same number of them.
    std::copy_n(ske->phase, count, phase);
  }
  ~c_KeepPose() {
    ske->pos = pos;
    ske->rot = rot;
    ske->phase_count = count;
    ske->skelet->ready = ready;
    std::copy_n(world, SKE_MAX_BONES, ske->skelet->world);
    std::copy_n(phase, count, ske->phase);
  }

 private:
  // Must stay the first member: the others are initialised from it, and members are initialised in
  // the order they are declared.
  c_ISKE* ske;
  c_Vector3 pos, rot;
  u32 count;
  bool ready;
  c_Matrix world[SKE_MAX_BONES];
  s_ISKE_Phase phase[SKE_MAX_PHASES];
};

}  // namespace

float GAM_ANIM_DropFraction(const s_sphere* spheres, u32 count) {
  constexpr c_Vector3 WAY{0, 0.001f, -1};
  // The sphere with the longest way down decides, as a body with its neck on a ledge and its
  // pelvis over a drop isn't lying. Ways of 0.05 and 0.3 give 0.3, two of 0.05 give the floor of
  // 0.1, and a sphere that meets nothing counts as 1.
  float most = 0.1f;
  for (u32 i = 0; i < count; i++) {
    float t;
    most = std::max(most, COL_MoveSphere(&spheres[i], &WAY, &t, nullptr) ? t : 1);
  }
  return most;
}

// Leaves the skeleton in the tried pose, so whoever calls this has to save and restore it, as
// ChooseDeathAnim() does with c_KeepPose.
u32 c_GM_pl_anims::TestDeathPose(u32 number, s_sphere out[2], const c_Vector3& pos, float heading) {
  c_ISKE* const ske = owner->model.skel;
  c_ske_stream* const stream = GetAnim(0, number);
  ske->phase_count = 1;
  // One phase alone, set to the time of the last frame, gives the pose in which the body comes to
  // rest.
  ske->phase[0] = {0, stream, GAM_ANIM_PlayLength(stream), 1, {}, {}};
  ske->pos = pos;
  ske->rot = {0, 0, heading};
  std::fill(std::begin(ske->bone_angles), std::end(ske->bone_angles), c_Vector3{});
  ISKE_Skelet_Set(ske);
  u32 count = 0;
  for (u32 bone : {SKE_NECK, SKE_PELVIS}) {
    c_Vector3 at;
    // Raised by 0.5 with a radius of 0.4, a sphere ends 0.1 above its bone, so the ground the bone
    // lies on doesn't count as a hit. A bone that isn't found is left out, which makes the count 0
    // to 2.
    if (owner->GetWorldBonePos(bone, &at)) out[count++] = {at + c_Vector3{0, 0, 0.5f}, 0.4f};
  }
  return count;
}

// True when the body, as the skeleton lies now, reaches through a wall.
static bool ReachesThroughWall(const c_GM_player& player, const c_Vector3& from) {
  return std::ranges::any_of(SKE_BODY_ENDS, [&](u32 bone) {
    c_Vector3 end;
    return player.GetWorldBonePos(bone, &end) && SKE_GetWayOutOfWall(from, end) != c_Vector3{};
  });
}

// 0.1 lies on the ground .. 1 hangs a metre above it; 2 does not fit.
static float ScoreDeathPose(c_GM_player* player, u32 number, float heading) {
  s_sphere sphere[2];
  const u32 count = player->anims.TestDeathPose(number, sphere, player->pos, heading);
  s_COL_obj body;
  body.count = count;
  body.sph = sphere;
  // Without a single bone there is nothing to judge, so the pose counts as one that doesn't fit.
  if (!count || !COL_OBJ_NoCollideStatic(&body, 0, COL_MASK_STATIC, player->collision.shape)) return 2;
  const s_sphere chest{player->pos + c_Vector3{0, 0, player->stance.now == PL_STAND ? 1.0f : 0.6f}, 0.1f};
  // The way from the standing or crouching body to the first bone found, normally the neck, must
  // be free, or the body would end up behind a wall.
  const c_Vector3 way = sphere[0].center - chest.center;
  if (COL_MoveSphereCollide(&chest, &way)) return 2;
  if (ReachesThroughWall(*player, player->pos + c_Vector3{0, 0, 0.2f})) return 1;  // only if nothing is better
  // The full size was for the test of fit. With a radius of 0.2 about the same centre, a sphere
  // falls past edges on which the wider one would stay hanging.
  for (s_sphere& s : sphere) s.radius *= 0.5f;
  return GAM_ANIM_DropFraction(sphere, count);
}

u32 c_GM_pl_anims::ChooseDeathAnim(float* heading) {
  if (owner->stance.now == PL_PRONE) return ANIM_PRONE_DIE;
  std::vector<u32> row;
  const auto take = [&](const auto& numbers) {
    // Only animations that exist count: a death without one would leave the dead standing.
    std::copy_if(std::begin(numbers), std::end(numbers), std::back_inserter(row), [&](u32 n) { return GetAnim(0, n); });
    // Keeps the row from being empty, since the count below is used as a divisor.
    if (row.empty()) row.assign(std::begin(numbers), std::end(numbers));
  };
  owner->stance.now == PL_STAND ? take(STANDING) : take(CROUCHING);
  const u32 count = u32(row.size());

  // The pick for when no trial wins. It is below `count`, so it stands for an animation with no
  // turn.
  u32 best = u32(crt_rand()) % count;
  if (!owner->model.skel || !owner->model.skel->IsValid()) return row[best];
  // At 1.1 a pose that scores 1 can still win, but one that doesn't fit, with 2, can't. If all of
  // them fail, `kept_score` stays at 2 and opens the way to the ragdoll.
  float best_score = 1.1f, kept_score = 2;
  std::vector<u32> good;
  {
    // The block ends before the choice is made, so the skeleton has its own pose back by then.
    const c_KeepPose keep(owner->model.skel);
    // One number stands for both animation and turn. With 9 animations, 20 means the third of the
    // row (20 % 9 = 2) with the third turn (20 / 9 = 2).
    for (u32 i = 0; i < 3 * count; i++) {
      const float score = ScoreDeathPose(owner, row[i % count], *heading + TURNS[i / count]);
      if (score < GOOD_SCORE) good.push_back(i);
      if (score < best_score) {
        best = i;
        best_score = kept_score = score;
      }
    }
  }
  // Any of the good poses may be drawn, not just the best, so deaths on open ground vary. Without
  // a good one, a best score of 0.7 still plays its animation; the ragdoll needs more than 0.9 and
  // the video option.
  if (!good.empty())
    best = good[u32(crt_rand()) % good.size()];
  else if (REN_GetVideoOpt()->ragdoll > 0 && kept_score > 0.9f)
    return RAGDOLL;
  *heading += TURNS[best / count];
  return row[best % count];
}

u32 c_GM_pl_anims::GetDeathAnim() {
  // The first call decides and later ones repeat its answer, so the character isn't turned a
  // second time.
  if (death_anim) return death_anim == RAGDOLL ? RAGDOLL_ANIM : death_anim;
  c_ske_skelet* const skelet = owner->model.skel ? owner->model.skel->skelet : nullptr;
  if (skelet && skelet->flags & SKE_PHYSICS) return RAGDOLL_ANIM;
  float heading = owner->view.yaw;
  death_anim = ChooseDeathAnim(&heading);
  // This answer comes only after ChooseDeathAnim() has found a valid skeleton.
  if (death_anim == RAGDOLL) {
    SKE_DieNow(skelet, nullptr);
    return RAGDOLL_ANIM;
  }
  // View, body and legs all take the heading that was tested; otherwise the body would fall where
  // nobody looked for ground.
  owner->view.yaw = owner->gait.body_yaw = owner->gait.leg_yaw = heading;
  return death_anim;
}
