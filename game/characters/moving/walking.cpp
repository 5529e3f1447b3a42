// Steps, runs and jumps of standing and crouching characters: from keys or the AI's direction to a velocity.
#include <algorithm>

#include "engine/scene/barriers.h"
#include "game/ai/agent.h"
#include "game/characters/barrier_types.h"
#include "game/characters/moving/walls.h"
#include "game/characters/player.h"
#include "game/characters/record/input.h"
#include "game/players/player.h"
#include "game/weapons/weapon.h"

namespace {

// 0.92 is the cosine of about 23 degrees, so each main direction takes some 46 degrees and each
// diagonal the 44 between two of them.
constexpr float STRAIGHT = 0.92f;  // cosine up to which a direction counts as one of the four main ones
// Against GRAVITY this rises 6.51² / (2 * 25), about 0.85, in some 0.26 s.
constexpr float JUMP_SPEED = 6.51027f;
constexpr float GRAVITY = 25, GRAVITY_PRONE = 1.1f;

// Heading 0 looks along +y and grows towards +x; z stays 0, so pitch plays no part.
c_Vector3 Forward(float heading) { return {std::sin(heading), std::cos(heading), 0}; }
c_Vector3 Left(float heading) { return {-std::cos(heading), std::sin(heading), 0}; }

// Turns a world direction back into the keys that would lead there, so that speed limits and lean
// work alike for the AI. At heading 0 the way (1, 1, 0) has 0.71 forward and -0.71 left, which
// gives forward and right. Some key is set whatever the direction, so the caller must know that
// there is one.
u32 GetKeysOf(c_Vector3 dir, float heading) {
  dir.z = 0;
  dir.Normalize();
  const float forward = dir.Dot(Forward(heading)), left = dir.Dot(Left(heading));
  if (forward > STRAIGHT) return PL_KEY_FORWARD;
  if (forward < -STRAIGHT) return PL_KEY_BACK;
  if (left > STRAIGHT) return PL_KEY_LEFT;
  if (left < -STRAIGHT) return PL_KEY_RIGHT;
  return (forward > 0 ? PL_KEY_FORWARD : PL_KEY_BACK) | (left > 0 ? PL_KEY_LEFT : PL_KEY_RIGHT);
}

// In the air and on steep ground there is little to push off from. But a jump that began against something leads onto
// it as soon as the feet are high enough.
float GetGrip(const c_GM_player& player, bool jumps) {
  constexpr float CLIMBING = 1.5f;
  if (player.state_flags & PL_ON_GROUND) return 1;
  // Stands before the slope test, or the 0.01 there would keep him from getting onto what he
  // jumped against.
  if (jumps && std::hypot(player.vel.x, player.vel.y) < CLIMBING) return 1;
  if (player.state_flags & PL_ON_SLOPE) return 0.01f;
  return player.state_flags & PL_GROUND_NEAR ? 1 : 0.1f;
}

// Expects `dir` in the character's own frame for the local human and in world axes for others;
// only the former is turned by the yaw here.
void Accelerate(c_GM_player* player, c_Vector3 dir, float dt, bool jumps) {
  const bool running = player->gait.sprinting > 0.5f;
  dir.Normalize();
  dir *= player->move_props.speed[player->stance.now][running ? PL_ACCEL_RUN : PL_ACCEL_WALK] * dt;
  if (player->IsLocalHuman()) {
    dir *= GetGrip(*player, jumps);
    c_Matrix turned;
    GAM_MAT_RotationZ(&turned, player->view.yaw);
    dir = GAM_MAT_TransformVector(dir, turned);
  }
  const c_weap* const weapon = player->GetCurWeapon();
  float limit = player->move_props.GetSpeed(player->stance.now, running, player->aim.posture, player->gait.keys,
                                            weapon ? weapon->type : nullptr) *
                player->stun.speed_factor * (player->gnt_player ? player->gnt_player->info.speed : 1);

  c_Vector3& vel = player->vel;
  // The gain must already be cut by the grip: it decides how much of the old speed a wall takes
  // away.
  const float kept = GM_PL_KeptAtWall(*player, dir.Length(), limit);
  vel.x = vel.x * kept + dir.x;
  vel.y = vel.y * kept + dir.y;
  const float speed = std::hypot(vel.x, vel.y);

  if (player->ai) {
    bool at_end = false;
    limit = player->ai->move.GetSpeedLimit(limit, &at_end);
    if (at_end) {
      // `dir` was scaled to this tick's gain, so it needs unit length again before it carries the
      // whole speed. Old sideways speed is dropped here.
      dir.Normalize();
      vel = dir * speed;
    }
  }
  // One factor for both axes keeps the direction. The height speed stays out of it, so that
  // running neither brakes a fall nor cuts a jump.
  if (speed > limit) {
    vel.x *= limit / speed;
    vel.y *= limit / speed;
  }
}

// Which way the character wants to cross what is in front of it.
bool GetCrossingDir(c_GM_player* player, c_Vector3* dir) {
  // An AI without a target has no direction and so crosses nothing; everybody else goes by where
  // he looks.
  if (player->ai) {
    if (!player->ai->move.GetDirToTarget(dir)) return false;
  } else {
    c_Vector3 eye, angles;
    player->GetWorldViewPos(&eye, &angles);
    c_GM_player::GetDirFromAngles(angles, dir);
  }
  dir->z = 0;
  dir->Normalize();
  return true;
}

// Some barriers are nothing for the player, nor for an AI that may be shot at meanwhile.
bool IsBarrierRefused(const c_GM_player& player, const c_BARANIM& barrier, int point) {
  const s_GM_BarAnimType& type = GM_BarAnimTypes.Get(barrier.point[point].type);
  // The first variant alone decides, and a type without variants is refused to nobody.
  if (type.variants.empty() || !type.variants[0].restriction) return false;
  return player.ai ? player.ai->situation.CountEnemies() > 0 : player.IsHuman();
}

// True only when the move has really begun, so that the caller can still jump after any refusal.
bool CrossBarrier(c_GM_player* player) {
  c_Vector3 dir, target;
  if (player->stance.now > PL_CROUCH || !GetCrossingDir(player, &dir)) return false;
  const s_sphere near{player->pos, 0.5f};
  int point = 0;
  c_BARANIM* const barrier = COM_BARANIM_Get(&near, &point, &target, &dir, player->ai ? 0 : 0.4f);
  if (!barrier || IsBarrierRefused(*player, *barrier, point)) return false;
  return player->StartBarMove(barrier, u32(point), target, nullptr);
}

void Jump(c_GM_player* player) {
  const bool rises_from_prone = player->stance.change & PL_PRONE;
  // The stamina is asked last, so it isn't touched by a jump that another condition already rules
  // out.
  if (!(player->state_flags & (PL_ON_GROUND | PL_GROUND_NEAR)) || player->aim.posture >= 0.5f || rises_from_prone ||
      !player->stamina.UseJumpStamina())
    return;
  // Set and not added, so a jump is equally high whatever the vertical speed was before.
  player->vel.z = JUMP_SPEED;
  player->footing.landing_time = 0.2f;
  player->stamina.StartJump(player->pos.z);
}

}  // namespace

// Answers in the character's own frame, x to the right and y ahead, not normalized: forward with
// right gives (1, 1, 0). Opposite keys cancel out in the vector but both stay in `keys`, so keys
// don't promise a direction.
c_Vector3 GM_PL_ReadWay(const s_GM_pl_input& input, u32* keys) {
  *keys = input.forward * PL_KEY_FORWARD | input.backward * PL_KEY_BACK | input.strafe_left * PL_KEY_LEFT |
          input.strafe_right * PL_KEY_RIGHT;
  return {static_cast<float>(input.strafe_right) - static_cast<float>(input.strafe_left),
          static_cast<float>(input.forward) - static_cast<float>(input.backward), 0};
}

void c_GM_player::DoTick_Walk(float dt, const s_GM_pl_input& input) {
  c_Vector3 dir;
  gait.keys = 0;
  if (!ai) {
    dir = GM_PL_ReadWay(input, &gait.keys);
  } else if (input.forward) {
    // For the AI `forward` only says that it goes; where to is in `move_dir`, in world axes.
    dir = input.move_dir;
    gait.keys = GetKeysOf(dir, view.yaw);
  }
  UpdateLean(dt, gait.keys);

  if (gait.keys) {
    state_flags |= PL_MOVING;
    Accelerate(this, dir, dt, stamina.jump_clock > 0);
  } else {
    state_flags &= ~PL_MOVING;
  }

  // A human's jump key tries the barrier first and jumps only if none was crossed. The AI crosses
  // on `climb_over` alone, and `climb_over` never ends in a jump.
  const bool may_cross = input.climb_over || (input.jump_pressed && !ai);
  if (!(may_cross && CrossBarrier(this)) && input.jump_pressed && !input.climb_over) Jump(this);

  // Jump leaves PL_ON_GROUND set, so a jump from the ground keeps its full speed in this tick.
  if (!(state_flags & PL_ON_GROUND)) vel.z -= dt * (stance.now >= PL_PRONE ? GRAVITY_PRONE : GRAVITY);
  // GM_PL_KeptAtWall later takes the difference between `vel` and `move_dir` for what the move
  // lost, so this copy must follow every change made here, gravity included.
  move_dir = vel;
}
