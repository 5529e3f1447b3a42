// A lying character moves with a body of its own, which turns slowly and follows the ground.
#include <algorithm>
#include <optional>
#include <utility>

#include "base/numbers.h"
#include "engine/core/angles.h"
#include "engine/physics/level_faces.h"
#include "engine/physics/prone_body.h"
#include "game/characters/moving/aside.h"
#include "game/characters/moving/panes.h"
#include "game/characters/player.h"
#include "game/characters/record/input.h"
#include "game/weapons/weapon.h"

namespace {

constexpr float NECK_LIMIT = 0.7853982f;  // how far the view turns before the body has to
constexpr float TURN_RATE = 1.6f;         // radians per second

// Starts from zero, so a body at rest gives a zero vector.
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

// Follows the contact that points up the most, if its z is above 0.6, which is a slope of less
// than about 53 degrees; else straight up. Half of the difference goes per second at whatever tick
// length: two ticks of 0.5 s leave 0.71 * 0.71 = 0.5 of it.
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

// Positive when the head points down, as with the pitch of the view.
float s_GM_pl_lying::GetPitch() const {
  if (!body) return 0;
  c_Vector3 look;
  COM_SNEAK2_GetLookVector(body, &look);
  return -std::atan2(look.z, std::hypot(look.x, look.y));
}

// Tries a level body first and a tilted one only if that doesn't fit. Null means that there is no
// room. `up` is written in either case and must not be null.
c_SNEAK2* GM_PL_CreateLyingBody(const c_Vector3& at, float heading, s_COM_COL_sphdo* own, c_Vector3* up) {
  constexpr float LENGTH = 1.32f, MOST_RISE = 0.7f, MOST_BEND = 0.2f;  // metres
  c_Vector3 middle = at + c_Vector3(0, 0, 0.34f);
  c_Matrix turned;
  GAM_MAT_RotationZ(&turned, heading);
  *up = {0, 0, 1};
  if (c_SNEAK2* const level = COM_SNEAK2_Create(&middle, &turned, own)) return level;

  // Its head and its feet come down onto what is below them: a slope, stairs, the foot of a hill.
  const c_Vector3 feet_to_head = turned.Row(1) * LENGTH;
  // How far the ground lifts or lowers that end. The sphere starts 0.7 above and sweeps 1.4 down:
  // stopped at 0 of the way gives 0.7, at half 0, at the end -0.7.
  const auto get_rise = [&](float along) {
    const s_sphere end{middle + feet_to_head * along + c_Vector3(0, 0, MOST_RISE), COL_BODY_RADIUS};
    const c_Vector3 down(0, 0, -2 * MOST_RISE);
    float way;
    COL_MoveSphere(&end, &down, &way, nullptr);
    return MOST_RISE * (1 - 2 * way);
  };
  const float head = get_rise(0.5f), feet = get_rise(-0.5f), bend = (head + feet) / 2;
  // With head 0.3 and feet -0.1 the bend is 0.1: the middle rises by 0.15 and the body tilts by
  // about 0.29. With both at 0.3 it would have to bend too much in the middle, so it is refused.
  if (std::fabs(bend) > MOST_BEND) return nullptr;
  middle.z += std::max(bend, 0.0f) + 0.05f;
  GAM_MAT_FromEuler(&turned, std::atan2(feet - head, LENGTH), 0, heading);
  *up = turned.Row(2);
  return COM_SNEAK2_Create(&middle, &turned, own);
}

bool c_GM_player::CreateCrawlBody(const c_Vector3& at, float heading, bool keep_pitch) {
  if (lying.body) return true;
  lying.body = GM_PL_CreateLyingBody(at, heading, collision.shape, &lying.normal);
  // From here on the pitch is relative to the body: 0.3 on a body tilted by 0.2 becomes 0.1.
  // ReleaseCrawlBody adds it back while the body still exists. If none was made, GetPitch is 0 and
  // the view stays.
  if (!keep_pitch) view.pitch -= lying.GetPitch();
  lying.yaw = 0;
  return lying.body;
}

void c_GM_player::ReleaseCrawlBody(bool keep_pitch) {
  if (!lying.body) return;
  if (!keep_pitch) {
    view.pitch += lying.GetPitch();
    view.yaw += std::exchange(lying.yaw, 0);  // he goes on looking there
    vel = {};
  }
  COM_SNEAK2_Release(lying.body);
  lying.body = nullptr;
}

// The neck takes up turns of the view until its limit, and the body turns by what is left.
// Afterwards position and heading are read back from the body, because collisions may have kept it
// from going where it was told.
void c_GM_player::DoTick_Crawl(float dt, const s_GM_pl_input& input, c_Vector3* velocity) {
  *velocity = GetFastestPart(lying.body);
  UpdateLean(dt, 0);

  const float rate = 0.01f * input.look_rate * stun.speed_factor * stun.speed_factor;
  ClampPitch(input.centre_view ? 0 : view.pitch + (input.look_down - input.look_up) * rate);
  const float wanted = lying.yaw + (input.turn_right - input.turn_left) * rate;
  const float neck_limit = ai ? 0 : NECK_LIMIT;  // a soldier's mind knows only where his body points
  // With the neck at 0.75 and a turn of 0.1, the neck stops at 0.785 and 0.065 is left for the
  // body. What the body can't turn in this tick is dropped, not saved up.
  lying.yaw = std::clamp(wanted, -neck_limit, neck_limit);
  float excess = wanted - lying.yaw;  // the body has to turn by that, to the right

  const c_Vector3 way = ReadCrawl(this, input);
  const bool follows_view = gait.keys && lying.yaw != 0;
  // While he crawls, the body also turns towards where he looks, until the neck is straight.
  if (follows_view) excess += std::clamp(lying.yaw, -TURN_RATE * dt, TURN_RATE * dt);
  float turn = std::clamp(-Ratio(excess, dt, 0), -TURN_RATE, TURN_RATE);
  // Slows the turn when the neck is nearly straight, so that the body doesn't swing past the view:
  // at 0.01 the rate is at most 0.8 instead of 1.6. A soldier's neck is always at 0, so this
  // doesn't touch him.
  const float gentle = -80 * lying.yaw;
  if (gentle * turn > 0 && std::fabs(gentle) < std::fabs(turn)) turn = gentle;
  if (turn == 0 && way.y != 0 && way.x == 0 && velocity->Length2() < 2 * 2) turn = 0.001f;

  const float before = GetHeading(lying.body);
  s_SNEAK2_ColInfo contacts;
  // Whoever walks over him would shove him along; only from one who stays there he parts.
  const auto passes = [](const c_GM_player* other) {
    return other->gait.moving > 0 || other->contacts.through_time > 0;
  };
  std::optional<c_GM_pl_aside> passers;
  if (!gait.keys) passers.emplace(s_sphere{pos, 2}, passes);
  COM_SNEAK2_DoTick(lying.body, collision.shape, dt, way.y, way.x, turn, &contacts);
  // Ended right after the body's tick, so the others are set aside for that tick alone.
  passers.reset();
  const float heading = GetHeading(lying.body);
  // Less by what the body has really turned, not by what was asked, so that he goes on looking at
  // the same place.
  if (follows_view) lying.yaw -= COM_hlp_GetAnglesDiff(before, heading);

  SmoothGroundNormal(&lying.normal, dt, contacts);
  s_sphere middle;
  COM_SNEAK2_GetSphere(lying.body, 1, &middle);
  const c_Vector3 left = pos;
  // The character's position is the lowest point of the middle sphere.
  pos = middle.center - c_Vector3{0, 0, middle.radius};
  const float turned = COM_hlp_GetAnglesDiff(view.yaw, heading);
  TurnOnTheSpot(dt, gait.keys ? 0 : -turned);
  view.yaw += turned;
  gait.body_yaw = gait.leg_yaw = view.yaw;
  collision.UpdateColObject();
  GM_PL_BreakPanes(*this, pos - left);
  // The speed was taken before the tick; the caller gets it only if the body touched something in
  // the tick.
  if (!contacts.touch_static && !contacts.touch_body) *velocity = {};
}
