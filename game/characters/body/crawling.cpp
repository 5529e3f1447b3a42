// A lying character moves with a body of its own, which turns slowly and follows the ground.
#include <algorithm>

#include "base/numbers.h"
#include "engine/core/angles.h"
#include "engine/physics/prone_body.h"
#include "game/characters/player.h"
#include "game/characters/record/input.h"
#include "game/weapons/weapon.h"

namespace {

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

// Zero looks along +y and the angle grows to the right: a look of (1, 0) gives a quarter turn.
float GetHeading(const c_SNEAK2* body) {
  c_Vector3 look;
  COM_SNEAK2_GetLookVector(body, &look);
  return std::atan2(look.x, look.y);
}

// x: to the right, y: forward, in metres per second.
c_Vector3 ReadCrawl(c_GM_player* player, const s_GM_pl_input& input) {
  // Backward overrides forward and right overrides left, though the bits of both keys are kept. An
  // AI crawls only forward.
  c_Vector3 way;
  u32 keys = 0;
  if (input.forward) way.y = 1, keys |= PL_KEY_FORWARD;
  if (!player->ai) {
    if (input.backward) way.y = -1, keys |= PL_KEY_BACK;
    if (input.strafeLeft) way.x = -1, keys |= PL_KEY_LEFT;
    if (input.strafeRight) way.x = 1, keys |= PL_KEY_RIGHT;
  }
  player->moveKeys = keys;
  player->stateFlags = keys ? player->stateFlags | PL_MOVING : player->stateFlags & ~PL_MOVING;
  if (!keys) return {};
  const c_weap* const weapon = player->GetCurWeapon();
  // Makes a diagonal crawl no faster than a straight one: (1, 1) becomes about (0.71, 0.71).
  way.Normalize();
  return way * player->moveProps.GetSpeed(player->stance, i32(input.sprint), player->aimPosture, keys,
                                          weapon ? weapon->type : nullptr);
}

}  // namespace

void c_GM_player::DoTick_Crawl(float dt, const s_GM_pl_input& input, c_Vector3* velocity) {
  *velocity = GetFastestPart(crawlBody);

  const float rate = 0.01f * input.lookRate * speedFactor * speedFactor;
  ClampPitch(input.centreView ? 0 : pitch + (input.lookDown - input.lookUp) * rate);
  // With proneYaw at 0.7 and 0.2 more to the right, wanted is 0.9, the neck stops at 0.785 and the
  // body owes 0.115.
  const float wanted = proneYaw + (input.turnRight - input.turnLeft) * rate;
  proneYaw = std::clamp(wanted, -NECK_LIMIT, NECK_LIMIT);
  float excess = wanted - proneYaw;  // the body has to turn by that, to the right

  const c_Vector3 way = ReadCrawl(this, input);
  // ReadCrawl has just set moveKeys, so it must run before this.
  const bool follows_view = moveKeys && proneYaw != 0;
  if (follows_view) excess += std::clamp(proneYaw, -TURN_RATE * dt, TURN_RATE * dt);
  float turn = std::clamp(-Ratio(excess, dt, 0), -TURN_RATE, TURN_RATE);
  // Slows the body as the neck straightens, so it doesn't swing past: at proneYaw 0.01 a turn of
  // -1.6 becomes -0.8.
  const float gentle = -80 * proneYaw;
  if (gentle * turn > 0 && std::fabs(gentle) < std::fabs(turn)) turn = gentle;
  if (turn == 0 && way.y != 0 && way.x == 0 && velocity->Length2() < 2 * 2) turn = 0.001f;

  const float before = GetHeading(crawlBody);
  s_SNEAK2_ColInfo contacts;
  COM_SNEAK2_DoTick(crawlBody, colData, dt, way.y, way.x, turn, &contacts);
  const float heading = GetHeading(crawlBody);
  // Subtracts what the body really turned, which contacts may have changed, so the view keeps its
  // direction while the body comes round.
  if (follows_view) proneYaw -= COM_hlp_GetAnglesDiff(before, heading);

  SmoothGroundNormal(dt, contacts);
  s_sphere middle;
  COM_SNEAK2_GetSphere(crawlBody, 1, &middle);
  // The position is the lowest point of the middle sphere, as for feet on the ground.
  pos = middle.center - c_Vector3{0, 0, middle.radius};
  const float turned = COM_hlp_GetAnglesDiff(yaw, heading);
  TurnOnTheSpot(dt, moveKeys ? 0 : -turned);
  // Adding the difference keeps yaw continuous where the heading jumps from one end of its range
  // to the other.
  yaw += turned;
  bodyYaw = legYaw = yaw;
  // Has to follow the body's tick, or others would collide with last frame's spheres.
  UpdateColObject();
  if (!contacts.touchStatic && !contacts.touchBody) *velocity = {};
}
