#include "engine/physics/prone_body.h"

#include <algorithm>
#include <array>

#include "base/bytes.h"
#include "base/numbers.h"
#include "engine/physics/body_search.h"
#include "engine/physics/sliding.h"

namespace {
constexpr float APART = 0.66f, GRAVITY = 9.81f;
constexpr float STEEPEST = 0.9f;       // z of the look vector: a body never stands up
constexpr float LONGEST_STEP = 0.05f;  // a long frame is cut, so that the spheres keep their line
constexpr float STANDSTILL = 0.0002f;  // only the first frames of a level are as short
constexpr float SHORTEST_FRAME = 0.001f;
constexpr int MOST_STEPS = 8, STRAIGHTEN = 4;
constexpr u32 MASK = COL_MASK_STATIC | COL_MASK_BODIES | COL_MASK_CHARACTERS;
constexpr u32 DATA_VERSION = 2;
constexpr s_sphere BALL{{}, COL_BODY_RADIUS};
}  // namespace

struct c_SNEAK2 {
  std::array<c_Vector3, 3> at;  // head, middle, feet
  c_Vector3 velocity[3];        // of the last tick
  float falling = 0;            // speed downwards
  c_Vector3 up{0, 0, 1};        // from the ground that carries it
  s_COL_Carrier carrier;
};

namespace {
template <class IO, class Body>
void Layout(IO& io, Body& b) {
  for (int i = 0; i < 3; i++) {
    io.Value(b.at[i]);
    io.Value(b.velocity[i]);
  }
  io.Value(b.falling);
}

c_Vector3 Look(const c_SNEAK2& b) {
  c_Vector3 dir = b.at[0] - b.at[2];
  dir.Normalize();
  return dir.Length2() > 0.5f ? dir : c_Vector3(0, 1, 0);
}

void Note(const s_Slide& slide, const s_COL_past_info& met, s_SNEAK2_ColInfo* info) {
  if (!info) return;
  info->touch_static |= met.touch_static;
  info->touch_body |= met.touch_body | met.touch_char;
  for (u32 i = 0; i < slide.normals && info->count < 8; i++) {
    info->normal[info->count] = slide.normal[i];
    info->pos[info->count++] = slide.place[i];
  }
}

// What the parts of a body meet in one step.
struct s_Met {
  int carried = 0;        // so many parts rest on something
  c_Vector3 up{0, 0, 1};  // away from that
  bool loose = false;     // a thing or somebody that can move
};

// Moves one sphere by `way` as far as it gets.
void MoveBall(c_Vector3& at, c_Vector3 way, float dt, const s_COM_COL_sphdo* self, s_SNEAK2_ColInfo* info,
              s_Met* out = nullptr) {
  s_COL_past_info met;
  const s_Slide slide = SlideSpheres(&BALL, 1, at, way * (1 / dt), dt, MASK, self, &met);
  at = slide.pos;
  Note(slide, met, info);
  if (!out) return;
  out->loose |= met.touch_body || met.touch_char;
  const c_Vector3* const end = slide.normal + slide.normals;
  const c_Vector3* const ground = std::find_if(slide.normal, end, [](c_Vector3 n) { return n.z > 0.5f; });
  if (ground == end) return;
  out->carried++;
  out->up = *ground;
}

// Pulls the spheres back into a line of the right length; each goes there by sliding, so none ends in a wall.
// `ahead`: where the line is to point, seen from above; null: wherever it does.
void Straighten(c_SNEAK2& b, const c_Vector3* ahead, float dt, const s_COM_COL_sphdo* self) {
  for (int i = 0; i < STRAIGHTEN; i++) {
    c_Vector3 dir = Look(b);
    if (ahead) dir = *ahead * std::sqrt(std::max(1 - dir.z * dir.z, 0.0f)) + c_Vector3(0, 0, dir.z);
    if (std::fabs(dir.z) > STEEPEST) {
      dir.z = std::copysign(STEEPEST, dir.z);
      const float flat = std::sqrt(dir.x * dir.x + dir.y * dir.y), want = std::sqrt(1 - STEEPEST * STEEPEST);
      if (flat > 1e-4f) {
        dir.x *= want / flat;
        dir.y *= want / flat;
      } else {
        dir.y = want;
      }
    }
    const c_Vector3 middle = (b.at[0] + b.at[1] + b.at[2]) * (1.0f / 3);
    float off = 0;
    for (int k = 0; k < 3; k++) {
      const c_Vector3 way = middle + dir * (APART * float(1 - k)) - b.at[k];
      off = std::max(off, way.Length());
      if (way.Length2() > 1e-8f) MoveBall(b.at[k], way, dt, self, nullptr);
    }
    if (off < 0.005f) return;
  }
}

bool InShape(const c_SNEAK2& b) {
  return std::fabs(b.at[0].Dist(b.at[1]) - APART) < 0.15f && std::fabs(b.at[1].Dist(b.at[2]) - APART) < 0.15f &&
         b.at[0].Dist(b.at[2]) > 1.5f * APART;
}

// Takes the body along with a lift.
void Follow(c_SNEAK2& b, const s_COM_COL_sphdo* self) {
  c_Vector3 way;
  for (c_Vector3& at : b.at)
    if (COL_GetCarriedWay(&b.carrier, &at, &way))
      at = SlideSpheres(&BALL, 1, at, way, 1, COL_MASK_STATIC, self, nullptr, b.carrier.body).pos;
  b.carrier = {};
  for (int i = 0; i < 3 && !b.carrier.body; i++) {
    const s_sphere below{b.at[i] - c_Vector3(0, 0, 0.05f), COL_BODY_RADIUS - 0.02f};
    COL_FindCarrier(&below, &b.carrier);
  }
}

void Crawl(c_SNEAK2& b, const s_COM_COL_sphdo* self, float dt, float fwd, float side, float turn,
           s_SNEAK2_ColInfo* info) {
  const c_SNEAK2 before = b;
  c_Vector3 ahead = Look(b);
  ahead.z = 0;
  ahead.Normalize();
  const c_Vector3 right{ahead.y, -ahead.x, 0};
  const c_Vector3 pace = ahead * fwd + right * side;
  b.falling += GRAVITY * dt;
  // Pressed straight down, whoever rests on a slope would slide down it.
  const c_Vector3 press = (pace.Length2() > 0 ? c_Vector3(0, 0, 1) : b.up) * (-b.falling * dt);
  s_Met met;
  for (int i = 0; i < 3; i++) {
    // Turning moves the ends sideways about the middle.
    const c_Vector3 arm = b.at[i] - b.at[1];
    const c_Vector3 turned = c_Vector3(-arm.y, arm.x, 0) * turn;
    MoveBall(b.at[i], (pace + turned) * dt + press, dt, self, info, &met);
  }
  b.up = met.up;
  // A wall that the head slides along doesn't turn him, unless he finds no room otherwise.
  const c_SNEAK2 moved = b;
  const c_Vector3 wanted = ahead * std::cos(turn * dt) - right * std::sin(turn * dt);
  Straighten(b, &wanted, dt, self);
  if (!InShape(b)) {
    b = moved;
    Straighten(b, nullptr, dt, self);
  }
  if (!InShape(b)) {  // wedged: it stays where it was
    b.at = before.at;
    met.carried = 3;
  }
  // Where the ground bends, two parts hold the third.
  const bool rests = met.carried > 1 && !met.loose && pace.Length2() == 0 && turn == 0;
  const auto is_near = [&](const c_Vector3& now, const c_Vector3& then) { return now.Dist2(then) <= press.Length2(); };
  if (rests && std::equal(b.at.begin(), b.at.end(), before.at.begin(), is_near)) b.at = before.at;
  // What carries the body takes its fall; a little stays, so that it keeps contact.
  if (met.carried) b.falling = std::min(b.falling, 0.5f);
}
}  // namespace

c_SNEAK2* COM_SNEAK2_Create(const c_Vector3* pos, const c_Matrix* rot, s_COM_COL_sphdo* self) {
  if (!IsPlace(*pos) || !IsFinite(*rot)) return nullptr;
  c_Vector3 dir = rot->Row(1);
  dir.Normalize();
  if (dir.Length2() < 0.5f) return nullptr;
  c_SNEAK2 b;
  for (int i = 0; i < 3; i++) {
    b.at[i] = *pos + dir * (APART * float(1 - i));
    if (!SpheresFit(&BALL, 1, b.at[i], MASK, self)) return nullptr;
  }
  return new c_SNEAK2(b);
}

c_SNEAK2* COM_SNEAK2_Create(const void* data, u32 size, s_COM_COL_sphdo*) {
  s_ByteReader in(data, size);
  c_SNEAK2 b;
  const u32 version = in.U32();
  Layout(in, b);
  float sum = b.falling;
  for (int i = 0; i < 3; i++) sum += b.at[i].Length2() + b.velocity[i].Length2();
  if (in.failed || version != DATA_VERSION || !IsFinite(sum) || !InShape(b)) return nullptr;
  return new c_SNEAK2(b);
}

void COM_SNEAK2_Release(c_SNEAK2* b) { delete b; }

u32 COM_SNEAK2_GetData(const c_SNEAK2* b, void* buf, u32 cap) {
  if (!b) return 0;
  s_ByteWriter out;
  out.U32(DATA_VERSION);
  Layout(out, *b);
  if (out.bytes.size() > cap) return 0;
  memcpy(buf, out.bytes.data(), out.bytes.size());
  return u32(out.bytes.size());
}

bool COM_SNEAK2_GetSphere(const c_SNEAK2* b, u32 i, s_sphere* out) {
  if (!b || i > 2) return false;
  *out = {b->at[i], COL_BODY_RADIUS};
  return true;
}

void COM_SNEAK2_Shift(c_SNEAK2* b, const c_Vector3& middle, float turn) {
  const c_Vector3 before = b->at[1];
  const float c = std::cos(turn), s = std::sin(turn);
  for (c_Vector3& at : b->at) {
    const c_Vector3 arm = at - before;
    at = middle + c_Vector3(arm.x * c + arm.y * s, arm.y * c - arm.x * s, arm.z);
  }
}

void COM_SNEAK2_GetVelocity(const c_SNEAK2* b, u32 i, c_Vector3* out) {
  *out = b && i < 3 ? b->velocity[i] : c_Vector3();
}

void COM_SNEAK2_GetLookVector(const c_SNEAK2* b, c_Vector3* out) { *out = b ? Look(*b) : c_Vector3(0, 1, 0); }

void COM_SNEAK2_DoTick(c_SNEAK2* b, s_COM_COL_sphdo* self, float dt, float fwd, float side, float turn,
                       s_SNEAK2_ColInfo* info) {
  if (info) *info = {};
  if (!b || !(dt > 0 && dt < 100) || !IsPlace({fwd, side, turn})) return;
  Follow(*b, self);
  const c_SNEAK2 before = *b;
  const int steps = std::clamp(int(std::ceil(dt / LONGEST_STEP)), 1, MOST_STEPS);
  const float part = std::min(dt / float(steps), LONGEST_STEP);
  for (int i = 0; i < steps; i++) Crawl(*b, self, part, fwd, side, turn, info);
  // What puts the body right is no speed: centimetres while a level begins and time stands still, later millimetres.
  const float rate = dt < STANDSTILL ? 0 : 1 / std::max(dt, SHORTEST_FRAME);
  for (int i = 0; i < 3; i++) b->velocity[i] = (b->at[i] - before.at[i]) * rate;
}

// ---- the dead and the unconscious ----

namespace {
bool Supports(const TesmorBody& b) { return InGroups(b, physics.helper[0]); }
float Heading(const s_Axes& axes) { return std::atan2(axes.y.x, axes.y.y); }
s_Axes AxesThen(const s_COL_Carrier& on) { return s_Axes(s_Quat{on.rot[0], on.rot[1], on.rot[2], on.rot[3]}); }

// As the picture has it, between two rounds.
struct s_Shown {
  c_Vector3 pos;
  s_Quat rot;

  explicit s_Shown(const TesmorBody& b) : pos(b.pos), rot(b.rot) {
    if (!b.Simulated()) return;
    const float part = physics.waiting / TESMOR_ROUND;
    pos = b.old_pos + (b.pos - b.old_pos) * part;
    rot = Between(b.old_rot, b.rot, part);
  }
};

// Answers the way there.
c_Vector3 Ride(const s_COL_Carrier& on, const s_Shown& now, const c_Vector3& at, float* turn) {
  const s_Axes before = AxesThen(on), axes(now.rot);
  *turn = std::remainder(Heading(axes) - Heading(before), TWO_PI);
  return now.pos + axes.ToWorld(before.ToBody(at - on.pos)) - at;
}

void Hold(s_COL_Carrier* on, const TesmorBody& support) {
  const s_Shown now(support);
  on->body = support.serial;
  on->pos = now.pos;
  now.rot.Store(on->rot);
}

const TesmorBody* FindSupport(s_COL_Carrier* on, const s_sphere& body) {
  const TesmorBody* const below = BodyBelow(body, Supports);
  on->body = 0;
  if (below) Hold(on, *below);
  return below;
}
}  // namespace

e_COL_Lies COL_LieOnSupport(s_COL_Carrier* on, s_sphere* body, float* turn) {
  constexpr float NOTHING = 1e-4f, FARTHEST = 5;  // metres in a frame; what goes farther leaves him behind
  *turn = 0;
  const bool lay = on->body != 0;
  const TesmorBody* const support = lay ? BodyOfSerial(on->body) : nullptr;
  bool rides = false;
  if (support) {
    const c_Vector3 way = Ride(*on, s_Shown(*support), body->center, turn);
    if (way.Length2() < NOTHING * NOTHING) return e_COL_Lies::still;
    rides = way.Length2() < FARTHEST * FARTHEST || physics.time < on->bound;
    if (rides) body->center += way;
  }
  if (rides) on->seen = physics.frames;
  if (!FindSupport(on, *body)) return lay ? e_COL_Lies::falls : e_COL_Lies::still;
  return rides ? e_COL_Lies::carried : e_COL_Lies::still;
}

void COL_RollOnSupport(s_COL_Carrier* on, const s_sphere* body) {
  constexpr float DRIVES = 0.5f;  // m/s
  const TesmorBody* const below = FindSupport(on, *body);
  if (below && below->motion.lin.Length2() > DRIVES * DRIVES) on->seen = physics.frames;
}

bool COL_IsRiding(const s_COL_Carrier* on) {
  constexpr u32 LATELY = 25;  // frames
  return physics.time < on->bound || (on->seen && physics.frames - on->seen < LATELY);
}

void COL_TakeAlong(const s_COL_Carrier& then, const s_COL_Carrier& now, c_Vector3* at) {
  if (now.body && now.body == then.body) *at = now.pos + AxesThen(now).ToWorld(AxesThen(then).ToBody(*at - then.pos));
}

s_NOD* COL_GetPlaceOnSupport(const s_COL_Carrier* on, c_Vector3* at, float* heading) {
  const TesmorBody* const support = on->body ? BodyOfSerial(on->body) : nullptr;
  if (!support) return nullptr;
  const s_Axes axes = AxesThen(*on);
  *at = axes.ToBody(*at - on->pos);
  *heading -= Heading(axes);
  return support->nod;
}

bool COL_LayOnSupport(s_COL_Carrier* on, const s_NOD* support, c_Vector3* at, float* heading) {
  constexpr double ARRIVES = 3;  // seconds
  const TesmorBody* const b = BodyOf(support);
  if (!b || !IsPlace(*at)) return false;
  Hold(on, *b);
  on->bound = physics.time + ARRIVES;
  const s_Axes axes = AxesThen(*on);
  *at = on->pos + axes.ToWorld(*at);
  *heading += Heading(axes);
  return true;
}

bool COL_GetSupportBelow(const c_Vector3* at, float depth, float* height) {
  if (!IsPlace(*at) || !(depth > 0 && depth < 1e6f)) return false;
  const c_Vector3 down(0, 0, -depth);
  s_BodyHit hit;
  BodiesOnLine(*at, down, 0, [&](TesmorBody* b) {
    s_BodyHit own;  // one that it starts in is not below
    if (Supports(*b) && LineBody(*b, *at, down, true, &own) && own.t > 0 && own.t < hit.t) hit = own;
  });
  if (!hit.body) return false;
  *height = at->z - depth * hit.t;
  return true;
}
