// A lying character moves with a body of its own, which turns slowly and follows the ground.
#include <algorithm>

#include "base/numbers.h"
#include "engine/core/angles.h"
#include "engine/physics/prone_body.h"
#include "game/characters/player.h"
#include "game/characters/record/input.h"
#include "game/weapons/weapon.h"

namespace {

// Runs one tick of a lying character: input becomes a crawl speed and a turn rate, physics moves
// the lying body, and position and headings are read back from it. The view is split in two:
// view.yaw follows the body's heading, and lying.yaw is how far the head is turned from it. The
// heading is therefore read both before and after the body's tick, to settle how much of a turn
// belongs to which.
constexpr float NECK_LIMIT = 0.7853982f;  // how far the view turns before the body has to
constexpr float TURN_RATE = 1.6f;         // radians per second

c_Vector3 GetFastestPart(const c_SNEAK2* body) {
  c_Vector3 fastest;
  for (u32 i = 0; i < 3; i++) {
    c_Vector3 vel;
    COM_SNEAK2_GetVelocity(body, i, &vel);
    if (vel.Length2() > fastest.Length2()) fastest = vel;
  }
  return fastest;
}

float GetHeading(const c_SNEAK2* body) {
  c_Vector3 look;
  COM_SNEAK2_GetLookVector(body, &look);
  return std::atan2(look.x, look.y);
}

// x: to the right, y: forward, in metres per second.
c_Vector3 ReadCrawl(c_GM_player* player, const s_GM_pl_input& input) {
  u32 keys = 0;
  c_Vector3 way = GM_PL_ReadWay(input, &keys);
  player->gait.keys = keys;
  player->state_flags = keys ? player->state_flags | PL_MOVING : player->state_flags & ~PL_MOVING;
  if (!keys) return {};
  const c_weap* const weapon = player->GetCurWeapon();
  way.Normalize();
  return way * player->move_props.GetSpeed(player->stance.now, input.sprint, player->aim.posture, keys,
                                           weapon ? weapon->type : nullptr);
}

// Only contacts with a z above 0.6 count as ground, and the most upright wins; with none the
// target is straight up. The blend closes half the gap per second at any frame rate.
void SmoothGroundNormal(c_Vector3* normal, float dt, const s_SNEAK2_ColInfo& contacts) {
  c_Vector3 target{0, 0, 1};
  float best = 0.6f;
  for (u32 i = 0; i < contacts.count; i++) {
    if (contacts.normal[i].z <= best) continue;
    best = contacts.normal[i].z;
    target = contacts.normal[i];
  }
  *normal += (target - *normal) * (1 - std::pow(0.5f, dt));
  normal->Normalize();
}

}  // namespace

void c_GM_player::DoTick_Crawl(float dt, const s_GM_pl_input& input, c_Vector3* velocity) {
  *velocity = GetFastestPart(lying.body);

  const float rate = 0.01f * input.look_rate * stun.speed_factor * stun.speed_factor;
  ClampPitch(input.centre_view ? 0 : view.pitch + (input.look_down - input.look_up) * rate);
  const float wanted = lying.yaw + (input.turn_right - input.turn_left) * rate;
  lying.yaw = std::clamp(wanted, -NECK_LIMIT, NECK_LIMIT);
  // With lying.yaw at 0.75 and 0.1 more wanted, the neck stops at 0.785 and 0.065 is left. At a dt
  // of 0.02 that asks for 3.2 radians per second, which is cut to 1.6.
  float excess = wanted - lying.yaw;  // the body has to turn by that, to the right

  const c_Vector3 way = ReadCrawl(this, input);
  const bool follows_view = gait.keys && lying.yaw != 0;
  if (follows_view) excess += std::clamp(lying.yaw, -TURN_RATE * dt, TURN_RATE * dt);
  float turn = std::clamp(-Ratio(excess, dt, 0), -TURN_RATE, TURN_RATE);
  // Slows the turn as body and view come into line, so that the body doesn't swing past: it takes
  // effect below 0.02 radians, and at 0.01 the rate is 0.8.
  const float gentle = -80 * lying.yaw;
  if (gentle * turn > 0 && std::fabs(gentle) < std::fabs(turn)) turn = gentle;
  if (turn == 0 && way.y != 0 && way.x == 0 && velocity->Length2() < 2 * 2) turn = 0.001f;

  const float before = GetHeading(lying.body);
  s_SNEAK2_ColInfo contacts;
  COM_SNEAK2_DoTick(lying.body, collision.shape, dt, way.y, way.x, turn, &contacts);
  const float heading = GetHeading(lying.body);
  // What the body has turned towards the view is taken off the neck, so the player keeps looking
  // the same way.
  if (follows_view) lying.yaw -= COM_hlp_GetAnglesDiff(before, heading);

  SmoothGroundNormal(&lying.normal, dt, contacts);
  s_sphere middle;
  COM_SNEAK2_GetSphere(lying.body, 1, &middle);
  pos = middle.center - c_Vector3{0, 0, middle.radius};
  const float turned = COM_hlp_GetAnglesDiff(view.yaw, heading);
  TurnOnTheSpot(dt, gait.keys ? 0 : -turned);
  view.yaw += turned;
  gait.body_yaw = gait.leg_yaw = view.yaw;
  collision.UpdateColObject();
  if (!contacts.touch_static && !contacts.touch_body) *velocity = {};
}
