/*
 * Solves contacts and joints by sequential impulses. Clear comes first; then rows are added, which
 * copies each body's speeds into a slot on first use, and Schedule puts the rows in an order that
 * StartWarm, Pass and Bounce follow. Prepare turns gaps into wanted speeds and must run before the
 * passes that use them. In between only the copied speeds change, until Store writes them back to
 * the simulated bodies.
 */
#include "engine/physics/solver.h"

#include <algorithm>

namespace {
// How overlaps open: a damped spring that the step length can follow.
constexpr float SLOP = 0.005f;
constexpr float PUSH_SPEED = 3;  // m/s at most

f4 Wide(c_Vector3 v) { return _mm_setr_ps(v.x, v.y, v.z, 0); }
c_Vector3 Narrow(f4 v) { return {v[0], v[1], v[2]}; }

// Adds all four lanes, so the fourth must be 0, as Wide makes it: (1, 2, 3, 0) gives the pairs 4
// and 2, then 6.
float Sum(f4 v) {
  const f4 pairs = v + _mm_movehl_ps(v, v);
  return _mm_cvtss_f32(_mm_add_ss(pairs, _mm_shuffle_ps(pairs, pairs, 1)));
}
}  // namespace

void c_Solver::Clear() {
  rows.clear();
  speeds.assign(1, {_mm_setzero_ps(), _mm_setzero_ps()});
  bodies.assign(1, nullptr);
}

u32 c_Solver::Slot(TesmorBody* body) {
  if (!body) return 0;
  // Clear leaves old slot numbers in the bodies, so a number counts only if the list holds this
  // very body there. Slot 0 holds null and never matches.
  if (body->slot < bodies.size() && bodies[body->slot] == body) return body->slot;
  body->slot = u32(bodies.size());
  bodies.push_back(body);
  speeds.push_back({Wide(body->motion.lin), Wide(body->motion.ang)});
  return body->slot;
}

u32 c_Solver::Add(TesmorBody& a, TesmorBody* b, c_Vector3 n, c_Vector3 turn_a, c_Vector3 turn_b, float impulse) {
  // The second body's response is taken for the opposite impulse, so Give can add on both sides.
  const s_Motion from_a = Response(a, n, turn_a), from_b = b ? Response(*b, -n, -turn_b) : s_Motion();
  const float give = n.Dot(from_a.lin - from_b.lin) + turn_a.Dot(from_a.ang) - turn_b.Dot(from_b.ang);
  s_Row r;
  r.n = Wide(n);
  r.turn_a = Wide(turn_a);
  r.turn_b = Wide(turn_b);
  r.lin_a = Wide(from_a.lin);
  r.ang_a = Wide(from_a.ang);
  r.lin_b = Wide(from_b.lin);
  r.ang_b = Wide(from_b.ang);
  r.a = Slot(&a);
  r.b = Slot(b);
  // When neither side can give way the mass is 0, and the passes then compute no correction from
  // speed.
  r.mass = give > 1e-12f ? 1 / give : 0;
  r.impulse = impulse;
  rows.push_back(r);
  return u32(rows.size() - 1);
}

u32 c_Solver::AddPoint(TesmorBody& a, TesmorBody* b, c_Vector3 ra, c_Vector3 rb, c_Vector3 n, float impulse) {
  return Add(a, b, n, ra.Cross(n), rb.Cross(n), impulse);
}

u32 c_Solver::AddTurn(TesmorBody& a, TesmorBody* b, c_Vector3 axis, float impulse) {
  return Add(a, b, {}, axis, axis, impulse);
}

inline float c_Solver::SpeedOf(const s_Row& r) const {
  const s_Speed &a = speeds[r.a], &b = speeds[r.b];
  return Sum(r.n * (a.lin - b.lin) + r.turn_a * a.ang - r.turn_b * b.ang);
}

inline void c_Solver::Give(const s_Row& r, float impulse) {
  const f4 i = Same(impulse);
  s_Speed &a = speeds[r.a], &b = speeds[r.b];
  a.lin += r.lin_a * i;
  a.ang += r.ang_a * i;
  b.lin += r.lin_b * i;
  b.ang += r.ang_b * i;
}

void c_Solver::Schedule() {
  // A row's turn comes one after the last turn of both its bodies.
  turn_of_row.resize(rows.size());
  next_turn.assign(bodies.size(), 0);
  rows_before.clear();
  for (size_t i = 0; i < rows.size(); i++) {
    const s_Row& r = rows[i];
    u32& turn = turn_of_row[i];
    turn = std::max(next_turn[r.a], next_turn[r.b]);
    next_turn[r.a] = turn + 1;
    if (r.b) next_turn[r.b] = turn + 1;  // the level doesn't move, so nobody waits for it
    // Counting sort by turn. Rows between bodies 1-2, 3-level and 2-3 get turns 0, 0 and 1; the
    // counts 0, 2, 1 add up to the starts 0, 2, 3, and each start moves on as its rows are placed.
    if (rows_before.size() < turn + 2) rows_before.resize(turn + 2);
    rows_before[turn + 1]++;
  }
  for (size_t i = 1; i < rows_before.size(); i++) rows_before[i] += rows_before[i - 1];
  order.resize(rows.size());
  for (size_t i = 0; i < rows.size(); i++) order[rows_before[turn_of_row[i]]++] = u32(i);
}

void c_Solver::StartWarm() {
  for (const u32 i : order) Give(rows[i], rows[i].impulse);
}

void c_Solver::Prepare(float dt, bool push_apart) {
  // Stiffness and damping of soft rows, for a spring of a quarter of the step rate and ten times critical damping.
  const float omega = 2 * PI * 0.25f / dt, a1 = 20 + dt * omega, a2 = dt * omega * a1, a3 = 1 / (1 + a2);
  // `dt * omega` is about 1.57 at any step length, so each step aims to open about 7% of the
  // overlap beyond SLOP.
  const float open_rate = omega / a1;
  for (auto& r : rows) {
    r.bias = r.keep = 0;
    r.pull = r.mass;
    if (r.equal) {
      r.bias = push_apart ? std::clamp(r.gap * 0.2f / dt, -PUSH_SPEED, PUSH_SPEED) : 0;
    } else if (r.gap > 0) {
      // With a gap of 0.01 and a step of 0.01 the bodies may approach at 1 m/s before the row
      // resists.
      r.bias = r.gap / dt;
    } else if (push_apart && r.gap < -SLOP) {
      r.bias = std::max((r.gap + SLOP) * open_rate, -PUSH_SPEED);
      if (r.soft) {
        r.pull = r.mass * (a2 * a3);
        r.keep = a3;
      }
    }
  }
}

void c_Solver::Pass() {
  for (const u32 i : order) {
    s_Row& r = rows[i];
    float lo = r.lo, hi = r.hi;
    if (r.normal_row >= 0) {
      // The limit follows the normal row's impulse of this moment: 4 with a `hi` of 0.5 allows -2
      // to 2.
      hi *= rows[u32(r.normal_row)].impulse;
      lo = -hi;
    }
    const float wanted = r.impulse - r.pull * (SpeedOf(r) + r.bias) - r.keep * r.impulse;
    // NaN becomes the lower limit in this order: a broken body does not spoil those that it touches.
    const float impulse = std::min(hi, std::max(lo, wanted)), change = impulse - r.impulse;
    r.impulse = impulse;
    Give(r, change);
  }
}

void c_Solver::Bounce() {
  for (const u32 i : order) {
    s_Row& r = rows[i];
    if (r.bounce <= 0 || r.impulse <= 0) continue;
    // The sum may fall to 0 but not below, as a contact can't pull. Mass 2, speed 0.5 and wanted
    // speed 3 add an impulse of 5.
    const float change = std::max(-r.mass * (SpeedOf(r) - r.bounce), -r.impulse);
    r.impulse += change;
    Give(r, change);
  }
}

void c_Solver::Store() {
  for (size_t i = 1; i < bodies.size(); i++)
    if (bodies[i]->Simulated()) bodies[i]->motion = {Narrow(speeds[i].lin), Narrow(speeds[i].ang)};
}
