/*
 * Simulates wheels as lines cast down from a body, without bodies of their own. In each step
 * Suspend finds the ground and applies the springs, Drive adds the motors and updates the wheels'
 * spin, and Grip then brakes and holds the body sideways. They share the wheel's load, contact
 * place and directions, which Suspend renews, so it must come first. Vehicles are kept in one list
 * and found by their root node; their body is looked up anew each time.
 */
#include "engine/physics/vehicles.h"

#include <algorithm>
#include <cfloat>

#include "base/numbers.h"
#include "engine/physics/body_search.h"
#include "engine/physics/level_search.h"
#include "engine/physics/materials.h"
#include "engine/scene/node.h"

namespace {
constexpr float GRIP = 0.9f;       // sideways and rolling force together, as a share of the load
constexpr float ROLLING = 0.015f;  // resistance of a free wheel, as a share of the load
constexpr int GRIP_PASSES = 4;     // wheels share one body: each pass evens out what they do to each other
constexpr float FREE_SPIN = 40;    // rad/s2 that a motor gives a wheel in the air

struct s_Wheel {
  s_Tesmor_wheel def;
  float motor = 0, brake = 0, speed = 0, angle = 0, compression = 0;
  float speed_limit = FLT_MAX, acceleration_limit = FLT_MAX;
  float steer[4] = {0.70710678f, 0, 0, 0.70710678f};  // straight ahead
  u32 dust = 0;
  bool dust_emits = false;

  // The rest holds within one step, while the wheel touches the ground.
  float load = 0;  // impulse of the spring
  // Grip subtracts this from the friction that is left for braking and holding.
  float push = 0;  // impulse of the motor
  c_Vector3 place, forward, side;
  // Sums over the passes of one step, so that a later pass can take back what an earlier one gave
  // too much.
  float given[2] = {0, 0};  // rolling, sideways
};

struct s_Vehicle {
  s_NOD* root;
  std::vector<s_Wheel> wheels;
};
std::vector<s_Vehicle> vehicles;

// Falls back to the body of `dstr` when the root has none itself; null when neither has one.
TesmorBody* BodyOfVehicle(const s_NOD* root) {
  TesmorBody* b = BodyOf(root);
  return b || !root ? b : BodyOf(root->dstr);
}

// Null for an unknown root or wheel number. The pointer leads into the vectors, so it must not be
// kept while vehicles are added or removed.
s_Wheel* Wheel(const s_NOD* root, u32 wheel) {
  for (auto& v : vehicles)
    if (v.root == root) return wheel < v.wheels.size() ? &v.wheels[wheel] : nullptr;
  return nullptr;
}

// NaN fails both comparisons and so gives `otherwise` too.
float Within(float v, float lo, float hi, float otherwise) { return v >= lo && v <= hi ? v : otherwise; }

// Values that would let the vehicle sink, jump or never come to rest are replaced.
void MakeStable(s_Tesmor_wheel& w, float mass, u32 count) {
  if (!IsPlace(w.attach)) w.attach = {};
  w.rest = Within(w.rest, 0.05f, 3, 0.3f);
  w.radius = Within(w.radius, 0.05f, 3, 0.4f);
  // The default spring yields by 0.3 of its rest length under the wheel's share of the mass. At
  // 1200 kg on four wheels each carries 300 kg, and a rest length of 0.3 sinks by 0.09. The order
  // matters: the spring needs the checked rest length, the damping the checked spring.
  const float share = std::max(mass, 1.0f) / float(count), spring = share * GRAVITY / (0.3f * w.rest);
  w.spring = Within(w.spring, 0.3f * spring, 3 * spring, spring);
  const float critical = 2 * std::sqrt(w.spring * share);
  w.damping = Within(w.damping, 0.2f * critical, critical, 0.5f * critical);
}

// The body must hang clear of the ground, else it would brake the wheels.
void RaiseBottom(TesmorBody& b, const std::vector<s_Wheel>& wheels) {
  // The highest limit of all wheels counts. A wheel attached at height 0 with rest length 0.3 and
  // radius 0.4 asks for a bottom at -0.35.
  float clear = -FLT_MAX;
  for (const auto& w : wheels)
    clear = std::max(clear, (w.def.attach.z - b.com.z) * b.scale.z - 0.5f * (w.def.rest + w.def.radius));
  for (auto& s : b.shape) {
    const float top = s.center.z + s.half.z, bottom = s.center.z - s.half.z;
    if (s.radius > 0 || bottom >= clear) continue;
    // Never above the old centre, so at least the upper half stays. A box from -0.5 to 0.5 with a
    // limit of -0.35 gets centre 0.075 and half height 0.425.
    const float raised = std::min(clear, s.center.z);
    s.center.z = (top + raised) * 0.5f;
    s.half.z = std::max((top - raised) * 0.5f, 0.05f);
  }
  SetPose(b, b.pos, b.rot);
}

void Push(TesmorBody& b, c_Vector3 impulse, c_Vector3 place) {
  const s_Motion m = Response(b, impulse, (place - b.pos).Cross(impulse));
  b.motion.lin += m.lin;
  b.motion.ang += m.ang;
}

// Impulse that changes the speed of a place by one.
float MassAt(const TesmorBody& b, c_Vector3 place, c_Vector3 dir) {
  const c_Vector3 r = place - b.pos;
  const s_Motion m = Response(b, dir, r.Cross(dir));
  // The speed that a unit impulse gives to this place, from the shift and the turning together;
  // its inverse is the mass felt there.
  const float give = dir.Dot(m.lin + m.ang.Cross(r));
  return give > 0 ? 1 / give : 0;
}

c_Vector3 TopOf(const s_Wheel& w, const TesmorBody& b) {
  const c_Vector3 local{(w.def.attach.x - b.com.x) * b.scale.x, (w.def.attach.y - b.com.y) * b.scale.y,
                        (w.def.attach.z - b.com.z) * b.scale.z};
  return b.pos + b.axes.ToWorld(local);
}

// Finds the ground under a wheel and lets its spring push the body up.
void Suspend(TesmorBody& b, s_Wheel& w, float dt) {
  const c_Vector3 top = TopOf(w, b), up = b.axes.z;
  const float length = w.def.rest + w.def.radius;
  // Cleared before any early return: a load of 0 is how Drive and Grip know that the wheel is in
  // the air.
  w.load = w.push = 0;
  w.given[0] = w.given[1] = 0;
  s_BodyHit hit;
  const u32 face = LevelTree().FirstOnLine(top, up * -length, CFACE_WALK, &hit.t, [](const c_cface&) { return true; });
  if (face != s_FacePacket::NONE) hit.normal = LevelFace(face).n;
  // Continues with the level's hit, so that a body in front of the ground can take its place. The
  // vehicle itself and characters don't carry wheels.
  LineBodies(
      top, up * -length,
      [&](const TesmorBody& o) { return &o != &b && GroupsMeet(b, o) && o.group != CHARACTER_GROUP; }, &hit);
  // Spring and radius together make the line: with a length of 0.7 and a hit at 0.8 of it, the
  // spring is pressed by 0.14.
  w.compression = hit.t < 1 ? std::clamp((1 - hit.t) * length, 0.0f, length) : 0;
  if (w.compression <= 0) return;

  w.place = top - up * (length * hit.t);
  const c_Vector3 normal = hit.normal.Dot(up) < 0 ? -hit.normal : hit.normal;
  // Speed of the attachment along the spring: rising weakens the force, sinking strengthens it.
  const float rising = up.Dot(b.VelocityAt(top - b.pos));
  const float force = w.def.spring * w.compression - w.def.damping * rising;
  // A spring only pushes. When damping outweighs it the wheel counts as unloaded, though its
  // compression stays.
  if (!(force > 0)) return;
  w.load = force * dt;
  Push(b, up * w.load, w.place);
  // The same impulse the other way, so that a vehicle also weighs on a loose body.
  if (hit.body && hit.body->Simulated()) GiveImpulse(*hit.body, up * -w.load, w.place);

  c_Vector3 rolls;
  COM_Tesmor_RotateVector(&(rolls = {1, 0, 0}), w.steer, &rolls);
  // Two cross products lay the steered direction into the plane of the ground, so that grip
  // doesn't lift the body on a slope.
  w.side = b.axes.ToWorld(rolls).Cross(normal);
  w.side.Normalize();
  w.forward = normal.Cross(w.side);
}

void Grip(TesmorBody& b, s_Wheel& w, float dt) {
  if (w.load <= 0) return;
  const float most = GRIP * w.load;
  const c_Vector3 v = b.VelocityAt(w.place - b.pos);
  // Rolling: the brake may take all speed away; the motor adds to it below the speed limit.
  const float rolling = v.Dot(w.forward);
  // Torque over radius is a force, and times the step an impulse. Rolling resistance comes on top,
  // so a free wheel slows down too.
  const float brake = std::min(w.brake / w.def.radius * dt + ROLLING * w.load, most);
  // The impulse that would stop the rolling, added to what was given before; the limit applies to
  // the sum, not to this pass's part.
  const float along = std::clamp(w.given[0] - rolling * MassAt(b, w.place, w.forward), -brake, brake);
  const float across = w.given[1] - v.Dot(w.side) * MassAt(b, w.place, w.side);
  // The tyre's whole force stays inside a circle: a track that pulls hard slips sideways, and so its vehicle can turn.
  const float left = std::sqrt(std::max(most * most - w.push * w.push, 0.0f));
  // Both parts shrink by the same factor, which keeps the direction of the force.
  const float sum = std::sqrt(along * along + across * across), scale = sum > left ? left / sum : 1;
  const float change[2] = {along * scale - w.given[0], across * scale - w.given[1]};
  w.given[0] += change[0];
  w.given[1] += change[1];
  Push(b, w.forward * change[0] + w.side * change[1], w.place);
}

void Drive(TesmorBody& b, s_Wheel& w, float dt) {
  // Speed is measured in the motor's direction, so a motor may work against a wheel that turns
  // fast the other way: at 30 forwards, a reversing motor sees -30.
  const bool can_drive = w.motor != 0 && w.speed * (w.motor < 0 ? -1.0f : 1.0f) < w.speed_limit;
  float wanted = w.speed;
  if (w.load > 0) {
    if (can_drive) {
      const float most = GRIP * w.load;
      // More torque than the grip can carry is lost, as the wheel doesn't build up slip.
      w.push = std::clamp(w.motor / w.def.radius * dt, -most, most);
      Push(b, w.forward * w.push, w.place);
    }
    // Read after the push, so the spin includes what this wheel's motor just did.
    const float rolling = b.VelocityAt(w.place - b.pos).Dot(w.forward) / w.def.radius;
    // A brake stronger than the grip stops the wheel while the body slides on.
    const bool locked = w.brake / w.def.radius * dt > GRIP * w.load;
    wanted = locked ? 0 : rolling;
  } else if (w.brake > 0) {
    wanted = 0;
  } else if (can_drive) {
    wanted = w.speed + std::copysign(FREE_SPIN * dt, w.motor);
  }
  const float most = w.acceleration_limit * dt;
  // The spin approaches its goal no faster than the limit allows; the default limit leaves it
  // practically free.
  w.speed += std::clamp(wanted - w.speed, -most, most);
  w.angle = Wrap(w.angle + w.speed * dt, TWO_PI);
}
}  // namespace

void DriveVehicles(float dt) {
  for (auto& vehicle : vehicles) {
    TesmorBody* b = BodyOfVehicle(vehicle.root);
    if (!b || !b->Simulated()) continue;
    // Separate loops: all springs have pushed before any wheel drives, and all motors before Grip
    // shares out the remaining friction.
    for (auto& w : vehicle.wheels) Suspend(*b, w, dt);
    for (auto& w : vehicle.wheels) Drive(*b, w, dt);
    for (int i = 0; i < GRIP_PASSES; i++)
      for (auto& w : vehicle.wheels) Grip(*b, w, dt);
  }
}

void AddVehiclesOn(TesmorBody& below, std::vector<TesmorBody*>* load) {
  for (const auto& vehicle : vehicles) {
    TesmorBody* const b = BodyOfVehicle(vehicle.root);
    // Held vehicles stay out, and so does a body already in the list, which keeps repeated calls
    // from adding it twice.
    if (!b || b->mode & TM_HELD || !GroupsMeet(*b, below) || std::ranges::find(*load, b) != load->end()) continue;
    // One wheel whose line meets the body is enough. The line is as long as in Suspend, so both
    // agree on what a wheel can reach.
    const bool stands = std::ranges::any_of(vehicle.wheels, [&](const s_Wheel& w) {
      s_BodyHit hit;
      return LineBody(below, TopOf(w, *b), b->axes.z * -(w.def.rest + w.def.radius), false, &hit);
    });
    if (!stands) continue;
    load->push_back(b);
    Wake(*b);
  }
}

void ForgetVehicle(s_NOD* root) {
  std::erase_if(vehicles, [root](const s_Vehicle& v) { return v.root == root; });
}

void ForgetAllVehicles() { vehicles.clear(); }

bool COM_Tesmor_AddVehicle(const s_Tesmor_vehicle* def) {
  TesmorBody* b = BodyOfVehicle(def->root);
  if (!b) return false;
  // A root has one vehicle at most; adding it again starts with fresh wheels, and motor, brake and
  // steering return to their defaults.
  ForgetVehicle(def->root);
  s_Vehicle v{def->root, {}};
  // Wheels beyond the limit are dropped, and the mass is shared among those that remain.
  const u32 count = std::min(def->num_wheels, VEHICLE_WHEELS);
  for (u32 i = 0; i < count; i++) {
    s_Wheel w;
    w.def = def->wheels[i];
    MakeStable(w.def, b->mass, count);
    v.wheels.push_back(w);
  }
  if (count) {
    // Comes before RaiseBottom, which changes the boxes of the shape in place. A vehicle without
    // wheels keeps its shape as it is.
    MakeShape(*b);
    RaiseBottom(*b, v.wheels);
  }
  vehicles.push_back(std::move(v));
  return true;
}

bool COM_Tesmor_DelVehicle(s_NOD* root) {
  const size_t before = vehicles.size();
  ForgetVehicle(root);
  return vehicles.size() < before;
}

u32 COM_Tesmor_GetMaterialIndexByMaterialName(const char* name) {
  // The first two characters form the key, low byte first: "ab" gives 0x6261. A single letter
  // takes the closing zero as its second byte.
  const c_COM_ColMat* mat =
      name && name[0] ? COM_COLMAT_GetFromName(u8(name[0]) | u32(u8(name[1])) << 8, true) : nullptr;
  return mat ? mat->code : 0;
}

// The accessors of the wheels' values.
#define WHEEL_VALUE(name, field)                                                 \
  void COM_Tesmor_SetVehicleWheel##name(s_NOD* root, u32 wheel, float v) {       \
    if (s_Wheel* w = Wheel(root, wheel); w && std::fabs(v) < 1e7f) w->field = v; \
  }                                                                              \
  float COM_Tesmor_GetVehicleWheel##name(s_NOD* root, u32 wheel) {               \
    const s_Wheel* w = Wheel(root, wheel);                                       \
    return w ? w->field : 0;                                                     \
  }
// Setters ignore NaN, infinity and sizes from 1e7 up, keeping the old value; getters give 0 for a
// wheel that doesn't exist.
WHEEL_VALUE(Motor, motor)
WHEEL_VALUE(Brake, brake)
WHEEL_VALUE(AngularSpeed, speed)
WHEEL_VALUE(Angle, angle)
WHEEL_VALUE(Compression, compression)
WHEEL_VALUE(AngularSpeedLimit, speed_limit)
WHEEL_VALUE(AngularAccelerationLimit, acceleration_limit)
#undef WHEEL_VALUE

void COM_Tesmor_SetVehicleWheelSteer(s_NOD* root, u32 wheel, const float rot[4]) {
  s_Wheel* w = Wheel(root, wheel);
  // A NaN or infinity in one part makes the sum not finite, and then the old steering stays.
  if (w && IsFinite(rot[0] + rot[1] + rot[2] + rot[3])) std::copy(rot, rot + 4, w->steer);
}

void COM_Tesmor_GetVehicleWheelSteer(s_NOD* root, u32 wheel, float rot[4]) {
  // An unknown wheel reads as straight ahead, the default of a new one, so `rot` is filled in
  // either case.
  const s_Wheel none, *w = Wheel(root, wheel);
  std::copy_n((w ? w : &none)->steer, 4, rot);
}

void COM_Tesmor_SetVehicleWheelPtcProps(s_NOD* root, u32 wheel, u32 kind, bool emit) {
  if (s_Wheel* w = Wheel(root, wheel)) {
    w->dust = kind;
    w->dust_emits = emit;
  }
}
