// Swimming and wading, and how long one holds his breath.
#include "game/characters/moving/water.h"

#include <algorithm>

#include "engine/physics/geometry.h"
#include "engine/physics/water.h"
#include "engine/render/scene_draw.h"
#include "engine/sound/controls.h"
#include "engine/sound/players.h"
#include "engine/sound/sounds.h"
#include "game/characters/body/body_sounds.h"
#include "game/characters/moving/walls.h"
#include "game/characters/player.h"
#include "game/characters/record/input.h"
#include "game/core/messages/sending.h"
#include "game/core/view_modes.h"
#include "game/players/player.h"
#include "game/scene/level_info.h"
#include "game/weapons/weapon.h"

namespace {

constexpr float PAUSE = 0.15f;  // seconds between two tests of somebody else than the player
// Longer than PAUSE, so that the time doesn't run out between two tests of a remote swimmer.
constexpr float HOLD = 0.4f;    // seconds that one still swims after leaving the water
constexpr u32 CHOKING = 10130, DROWNING = 10131;
constexpr float BREATH_SOUNDS = 0.25f;

// Of the eyes.
float GetDepth(c_GM_player* player) {
  c_Vector3 eye;
  player->GetWorldViewPos(&eye);
  // Measured 0.2 below the eyes: with them up to 0.2 above the surface he still counts as in
  // water, and all depths kept in `water.depth` are from this lower point.
  return GM_GetWaterDepth(eye - c_Vector3(0, 0, 0.2f));
}

}  // namespace

// Looks up from the point for a water surface and answers the distance to it. With water 3 deep
// and the surface 1.2 above, the line is hit at t = 0.4, and 3 * 0.4 = 1.2. From 3.5 below, the
// line ends under the surface and that water doesn't count.
float GM_GetWaterDepth(const c_Vector3& at) {
  const float deepest = GAM_LevelWaterDepth;
  if (!(deepest > 0)) return -1;
  const c_Vector3 up{0.01f, 0, deepest};
  const c_cface* faces[100];
  const u32 count = WAT_OCT_GetFacesLine(&at, &up, faces, std::size(faces));
  // The search went as far up as the level's deepest water; here each face is tested again with
  // its own depth, so shallow water doesn't reach further down than it should. The first hit wins.
  for (u32 i = 0; i < count; i++) {
    const float depth = faces[i]->mat ? faces[i]->mat->water[WAT_DEPTH] : 0;
    const c_Vector3 seg{0.001f, 0, depth};
    float t;
    if (depth > 0 && CALC_InterLineCface(&at, &seg, faces[i], &t)) return depth * t;
  }
  return -1;
}

bool c_GM_player::DoTick_Water(float dt, bool remote) {
  bool swims = state_flags & PL_SWIMMING;
  water.test_time -= dt;
  // Remote characters keep their last answer between tests, while the others are tested in every
  // tick.
  if (remote && water.test_time > 0) {
    water.swim_time -= dt;
  } else {
    water.test_time = PAUSE;
    // One who lies prone never swims, however deep the place is.
    const float depth = stance.now == PL_PRONE ? -1 : GetDepth(this);
    swims = depth >= 0;
    if (swims) {
      state_flags |= PL_SWIMMING;
      water.swim_time = HOLD;
      water.depth = depth;
    } else {
      state_flags &= ~PL_SWIMMING;
      water.swim_time -= dt;
    }
  }
  const float target = water.swim_time > 0 ? 1 : 0;
  // At most 3 per second, so a full change takes a third of a second. `dt` must not be negative,
  // or the bounds of the clamp would be swapped.
  water.blend += std::clamp(target - water.blend, -3 * dt, 3 * dt);
  return swims;
}

// The player's head is in water when he swims. The computer's soldiers walk on the bed or lie there, and others sit in
// what has sunk.
bool c_GM_player::IsHeadInWater(float dt) {
  constexpr float DEEP = 0.4f;
  // DoTick_Water leaves the old depth standing when he gets out, so the depth means something only
  // together with the flag. 0.4 here puts the eyes 0.2 under water.
  if (!ai && link.type == PL_LINK_NONE) return state_flags & PL_SWIMMING && water.depth > DEEP;
  water.test_time -= dt;
  if (water.test_time <= 0) {
    water.test_time = PAUSE;
    water.depth = GetDepth(this);
  }
  return water.depth > DEEP;
}

void c_GM_player::TickBreath(float dt) {
  const bool eyes_in_water =
      IsLocalHuman() && GAM_options.GetViewMode() == GAM_VIEW_FIRST_PERSON && REN_Get_REN_camera()->water;
  breath.under = IsHeadInWater(dt) || eyes_in_water;
  if (!breath.under) {
    breath.held = 0;
    return;
  }
  // `held` isn't in seconds: it takes 5 s to reach 1, another 4 s to reach 2, and from there runs
  // in real time, so the first damage comes after about 10 s.
  breath.held += dt * (breath.held < 1 ? 0.2f : breath.held < 2 ? 0.25f : 1);
  if (breath.held < 1) return;
  breath.choke_time -= dt;
  if (breath.choke_time <= 0 && IsLocalHuman()) {
    breath.choke_time = BREATH_SOUNDS;
    SNDS_PlaySound(COM_SndExt_GetPlayer(SND_BODY), breath.held < 2 ? CHOKING : DROWNING,
                   COM_SndCtrl_Create(nullptr, SND_CTRL_GLOBAL, 0), SND_CTRL_GLOBAL, this, SNDS_PRIO_OWN_HEAD, nullptr,
                   0);
  }
  if (breath.held <= 3) return;
  // Back to just above 2, not to 0: the drowning goes on, with the next damage about a second
  // later.
  breath.held = 2.001f;
  GNT_SendToServer(CLN_DAMAGEBYDRAWNING, s_MSG_Player{static_cast<u16>(GetNetID())});
}

void c_GM_player::TickWading(float dt) {
  constexpr u32 WADE_SOUND = 10015, WADE_FAST_SOUND = 10004;
  footing.wading_time += dt;
  // The clock isn't reset while something holds him, so the test comes at once when he is free
  // again.
  if (footing.wading_time < 0.3f || !IsFreeToMove()) return;
  footing.wading_time = 0;
  const float speed = vel.Length();
  if (speed < 1 || REN_Get_REN_camera()->pos.Dist2(pos) > 6 * 6) return;
  const c_Vector3 start = pos - c_Vector3(0, 0, 0.1f), up{0.01f, 0, 1.7f};
  const c_cface* faces[100];
  const u32 count = WAT_OCT_GetFacesLine(&start, &up, faces, std::size(faces));
  for (u32 i = 0; i < count; i++) {
    float t;
    if (!CALC_InterLineCface(&start, &up, faces[i], &t)) continue;
    // The line starts 0.1 below the feet and is 1.7 long, so this t is 0.5 along it: water up to
    // 0.4 above the feet sounds slow at any speed.
    const u32 sound = t < 0.29411763f || speed < 3 ? WADE_SOUND : WADE_FAST_SOUND;
    return GM_PL_PlaySound(*this, sound, start + up * t, PL_SOUND_PLACED);
  }
}

void c_GM_player::Swim(float dt, const s_GM_pl_input& input) {
  c_Vector3 dir = GM_PL_ReadWay(input, &gait.keys);
  if (input.jump_held) {
    dir.z = 1;
    // Swimming up alone must count as a key, or the branch below would take him for idle.
    gait.keys |= PL_KEY_FORWARD;
  }
  UpdateLean(dt, gait.keys);
  if (!gait.keys) {
    state_flags &= ~PL_MOVING;
    // Once his dive has ended he drifts up, until his eyes are out.
    constexpr float AFLOAT = 0.1f, RISES = 0.8f;  // metres, m/s
    // A dive faster than 0.8 downwards isn't broken off. The depth of 0.1 is taken 0.2 below the
    // eyes, so he stops rising with them about 0.1 above the water.
    if (water.depth > AFLOAT && vel.z > -RISES && !(pl_flags & PL_HELD)) vel.z = RISES + PL_FRICTION * dt;
    move_dir = vel;
    return;
  }
  state_flags |= PL_MOVING;
  const u32 in_stance = std::min<u32>(stance.now, PL_PRONE);
  const bool running = gait.sprinting > 0.5f;
  dir.Normalize();
  dir *= dt * move_props.speed[in_stance][running ? PL_ACCEL_RUN : PL_ACCEL_WALK];
  if (IsLocalHuman()) {
    c_Matrix turned;
    // Unlike on foot the pitch counts too: he swims where he looks, and the jump key pushes along
    // the view's own up.
    GAM_MAT_FromEuler(&turned, view.pitch, 0, view.yaw);
    dir = GAM_MAT_TransformVector(dir * 0.5f, turned);
  }
  const c_weap* weapon = GetCurWeapon();
  const float limit = 0.5f *
                      move_props.GetSpeed(in_stance, running, aim.posture, gait.keys, weapon ? weapon->type : nullptr) *
                      (gnt_player ? gnt_player->info.speed : 1);
  // Wall, gain and limit act on all three axes here, since rising and sinking are part of the
  // stroke.
  vel = vel * GM_PL_KeptAtWall(*this, dir.Length(), limit) + dir;
  if (const float speed = vel.Length(); speed > limit) vel *= limit / speed;
  move_dir = vel;
}
