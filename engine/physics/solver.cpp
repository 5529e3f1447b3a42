#include "engine/physics/solver.h"

#include <algorithm>
#include <cfloat>

namespace {
s_Motion level;  // never moves: every response towards it is zero

// How overlaps open: a damped spring that the step length can follow.
constexpr float SLOP = 0.005f;
constexpr float PUSH_SPEED = 3;  // m/s at most

void Give(s_Motion& m, const s_Motion& change, float impulse) {
  m.lin += change.lin * impulse;
  m.ang += change.ang * impulse;
}

float Speed(const s_Row& r) { return r.n.Dot(r.a->lin - r.b->lin) + r.ja.Dot(r.a->ang) - r.jb.Dot(r.b->ang); }
}  // namespace

u32 c_Solver::Add(TesmorBody& a, TesmorBody* b, c_Vector3 n, c_Vector3 ja, c_Vector3 jb, float impulse) {
  s_Row r{};
  r.a = &a.motion, r.b = b ? &b->motion : &level;
  r.n = n, r.ja = ja, r.jb = jb;
  r.from_a = Response(a, n, ja);
  if (b) r.from_b = Response(*b, -n, -jb);
  const float give = n.Dot(r.from_a.lin - r.from_b.lin) + ja.Dot(r.from_a.ang) - jb.Dot(r.from_b.ang);
  r.mass = give > 1e-12f ? 1 / give : 0;
  r.impulse = impulse;
  r.lo = 0, r.hi = FLT_MAX, r.normal_row = -1;
  rows.push_back(r);
  return u32(rows.size() - 1);
}

u32 c_Solver::AddPoint(TesmorBody& a, TesmorBody* b, c_Vector3 ra, c_Vector3 rb, c_Vector3 n, float impulse) {
  return Add(a, b, n, ra.Cross(n), rb.Cross(n), impulse);
}

u32 c_Solver::AddTurn(TesmorBody& a, TesmorBody* b, c_Vector3 axis, float impulse) {
  return Add(a, b, {}, axis, axis, impulse);
}

void c_Solver::StartWarm() {
  for (auto& r : rows) Give(*r.a, r.from_a, r.impulse), Give(*r.b, r.from_b, r.impulse);
}

void c_Solver::Solve(float dt, bool push_apart) {
  // Stiffness and damping of soft rows, for a spring of a quarter of the step rate and ten times critical damping.
  const float omega = 2 * k_pi * 0.25f / dt, a1 = 20 + dt * omega, a2 = dt * omega * a1, a3 = 1 / (1 + a2);
  const float open_rate = omega / a1;
  for (auto& r : rows) {
    float bias = 0, keep = 0, scale = 1;
    if (r.equal) {
      bias = push_apart ? std::clamp(r.gap * 0.2f / dt, -PUSH_SPEED, PUSH_SPEED) : 0;
    } else if (r.gap > 0) {
      bias = r.gap / dt;
    } else if (push_apart && r.gap < -SLOP) {
      bias = std::max((r.gap + SLOP) * open_rate, -PUSH_SPEED);
      if (r.soft) scale = a2 * a3, keep = a3;
    }
    float lo = r.lo, hi = r.hi;
    if (r.normal_row >= 0) hi *= rows[u32(r.normal_row)].impulse, lo = -hi;
    const float wanted = r.impulse - r.mass * scale * (Speed(r) + bias) - keep * r.impulse;
    const float impulse = std::clamp(wanted, lo, hi), change = impulse - r.impulse;
    r.impulse = impulse;
    Give(*r.a, r.from_a, change), Give(*r.b, r.from_b, change);
  }
}

void c_Solver::Bounce() {
  for (auto& r : rows) {
    if (r.bounce <= 0 || r.impulse <= 0) continue;
    const float change = std::max(-r.mass * (Speed(r) - r.bounce), -r.impulse);
    r.impulse += change;
    Give(*r.a, r.from_a, change), Give(*r.b, r.from_b, change);
  }
}
