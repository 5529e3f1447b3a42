/*
 * Finds the value of an animated vector or rotation between two neighbouring keys, in four ways
 * that differ in how the path is shaped. Three of the interpolators work out tangents or control
 * rotations for the whole key list on the first Evaluate and keep them, so one object must be used
 * with one unchanging list. The vector curves with handles keep nothing: each call builds a Bezier
 * per axis and, where a handle has a length, solves a cubic to turn the share of time into the
 * curve's parameter.
 */
#include "game/characters/anim/splines.h"

#include <numbers>

#include "base/numbers.h"

// The speed rises evenly over the share `out`, holds, and falls evenly over the share `in`; k
// makes the whole way come to 1 and the pieces meet. With out = 0.5 and in = 0, k is 2/3 and u =
// 0.25 gives 0.083.
float GAM_MANM_Ease(float u, float out, float in) {
  const float sum = out + in;
  if (u == 0 || u == 1 || sum == 0) return u;
  // Shares that overlap are scaled to fill the segment exactly: 0.9 and 0.6 become 0.6 and 0.4,
  // with no even stretch left between them.
  if (sum > 1) {
    out /= sum;
    in /= sum;
  }
  const float k = 1 / (2 - out - in);
  if (u < out) return u * u * k / out;
  if (u < 1 - in) return k * (2 * u - out);
  return 1 - Ratio((1 - u) * (1 - u) * k, in, 0);
}

// Coefficients ascend, as in the cubic. A constant gives no root, even if it is zero, and a double
// root is written twice.
static u32 SolveQuadratic(const double c[3], double roots[2]) {
  if (c[2] == 0) {
    if (c[1] == 0) return 0;
    roots[0] = -c[0] / c[1];
    return 1;
  }
  const double discriminant = c[1] * c[1] - 4 * c[2] * c[0];
  if (discriminant < 0) return 0;
  roots[0] = (-c[1] + std::sqrt(discriminant)) / (2 * c[2]);
  roots[1] = (-c[1] - std::sqrt(discriminant)) / (2 * c[2]);
  return 2;
}

u32 GAM_MANM_SolveCubic(const double c[4], double roots[3]) {
  if (c[3] == 0) return SolveQuadratic(c, roots);
  constexpr double TINY = 1e-9, THIRD_OF_PI = std::numbers::pi / 3;
  const double a2 = c[2] / c[3], a1 = c[1] / c[3], a0 = c[0] / c[3];
  // Putting s = x - a2 / 3 removes the square term and leaves x3 + 3px + 2h = 0; `add` shifts each
  // root back.
  const double p = (a1 - a2 * a2 / 3) / 3, h = (a2 * a2 * a2 * 2 / 27 - a1 * a2 / 3 + a0) / 2;
  const double discriminant = p * p * p + h * h;
  u32 count = 0;
  const auto add = [&](double root) { roots[count++] = root - a2 / 3; };
  // A double root is reported once here: s3 - 3s + 2 has p = -1 and h = 1, so the discriminant is
  // 0 and the roots are -2 and 1.
  if (std::fabs(discriminant) < TINY) {
    if (std::fabs(h) < TINY) {
      add(0);
    } else {
      add(2 * std::cbrt(-h));
      add(-std::cbrt(-h));
    }
  } else if (discriminant < 0) {
    // A negative discriminant implies p < 0, so both square roots are taken of positive numbers.
    const double angle = std::acos(-h / std::sqrt(-p * p * p)) / 3, r = 2 * std::sqrt(-p);
    add(r * std::cos(angle));
    add(-r * std::cos(angle + THIRD_OF_PI));
    add(-r * std::cos(angle - THIRD_OF_PI));
  } else {
    add(std::cbrt(std::sqrt(discriminant) - h) - std::cbrt(h + std::sqrt(discriminant)));
  }
  return count;
}

// ---- tension, continuity, bias ----

namespace {

// How much the steps before and after a key count in its two tangents.
struct s_TcbWeights {
  float in_before, in_after, out_before, out_after;
};

template <class Key>
float TicksBetween(const Key& from, const Key& to) {
  // Widened before the subtraction, as the distance between two 32-bit ticks may not fit in 32
  // bits.
  return static_cast<float>(i64{to.tick} - from.tick);
}

// With tension, continuity and bias at 0 an evenly spaced key gets 0.5 throughout, so its tangent
// is the mean of both steps; tension 1 brings every weight to 0. The first and last key are not
// scaled for spacing.
template <class Key>
s_TcbWeights GetWeights(const std::vector<Key>& keys, u32 i) {
  const auto [tension, c, bias, ease_in, ease_out] = keys[i].tcb;
  float in = (1 - tension) / 2, out = in;
  if (i > 0 && i + 1 < keys.size()) {  // unevenly spaced keys keep their speed
    // Keys at ticks 0, 10 and 40 have a mean of 20, so the incoming weights are halved and the
    // outgoing ones multiplied by 1.5. Continuity of 1 or -1 turns both factors into 1.
    const float mean = TicksBetween(keys[i - 1], keys[i + 1]) / 2;
    const auto spacing = [mean, corner = std::fabs(c)](float ticks) {
      return mean == 0 ? 0 : corner + (1 - corner) * ticks / mean;
    };
    in *= spacing(TicksBetween(keys[i - 1], keys[i]));
    out *= spacing(TicksBetween(keys[i], keys[i + 1]));
  }
  return {in * (1 - c) * (1 + bias), in * (1 + c) * (1 - bias), out * (1 + c) * (1 + bias), out * (1 - c) * (1 - bias)};
}

template <class Key>
float Eased(const std::vector<Key>& keys, u32 a, u32 b, float u) {
  return a == b ? u : GAM_MANM_Ease(u, keys[a].tcb.ease_out, keys[b].tcb.ease_in);
}

}  // namespace

// Reads the keys on both sides of i, so it must not be called for the first or last key.
void TCBInterpolator::ComputeTangents(const std::vector<s_MANM_VecKey>& keys, u32 i) {
  const s_TcbWeights w = GetWeights(keys, i);
  const c_Vector3 before = keys[i].value - keys[i - 1].value, after = keys[i + 1].value - keys[i].value;
  tangents[i] = {before * w.in_before + after * w.in_after, before * w.out_before + after * w.out_after};
}

void TCBInterpolator::Prepare(const std::vector<s_MANM_VecKey>& keys) {
  tangents.resize(keys.size());
  if (keys.size() < 2) return;
  const u32 last = static_cast<u32>(keys.size()) - 1;
  for (u32 i = 1; i < last; i++) ComputeTangents(keys, i);
  c_Vector3 leaving = keys[1].value - keys[0].value, arriving = keys[last].value - keys[last - 1].value;
  if (last > 1) {
    // Makes the curve start and end without curvature: a step of 4 beside a tangent of 2 gives (12
    // - 2) / 2 = 5. This needs the inner tangents, hence the loop before it. With two keys the
    // plain step stays, which is a straight line.
    leaving = (3 * leaving - tangents[1].in) * 0.5f;
    arriving = (3 * arriving - tangents[last - 1].out) * 0.5f;
  }
  tangents[0].out = leaving * (1 - keys[0].tcb.tension);
  tangents[last].in = arriving * (1 - keys[last].tcb.tension);
}

c_Vector3 TCBInterpolator::Evaluate(const std::vector<s_MANM_VecKey>& keys, u32 a, u32 b, float u) {
  if (tangents.empty()) Prepare(keys);
  const float s = Eased(keys, a, b, u), s2 = s * s, s3 = s2 * s;
  return keys[a].value * (2 * s3 - 3 * s2 + 1) + keys[b].value * (3 * s2 - 2 * s3) +
         tangents[a].out * (s3 - 2 * s2 + s) + tangents[b].in * (s3 - s2);
}

// Reads the rotations of the neighbours too, so all turns must be filled in first. At either end
// the only step stands for both sides; with zero settings the two cancel out and the control
// rotation is the key's own.
void QuatTCBInterpolator::ComputeInnerQuats(const std::vector<s_MANM_RotKey>& keys, u32 i) {
  constexpr float NEARLY_A_TURN = 6.2831755f;
  // Returns the turn from key k - 1 to key k. A whole turn does not show in the rotations: only its axis tells the way.
  const auto step = [&](u32 k) {
    const s_Turn& to = turns[k];
    if (to.angle > NEARLY_A_TURN) return GAM_QUAT_Log({to.axis.x, to.axis.y, to.axis.z, 0});
    // A copy, so that aligning it for this step leaves the stored rotation alone.
    s_MANM_Quat from = turns[k - 1].rotation;
    GAM_QUAT_Align(&from, to.rotation);
    return GAM_QUAT_LnDif(from, to.rotation);
  };
  const u32 last = static_cast<u32>(keys.size()) - 1;
  const s_MANM_Quat before = last ? step(i ? i : 1) : s_MANM_Quat{};
  const s_MANM_Quat after = last ? step(i < last ? i + 1 : last) : s_MANM_Quat{};
  const s_TcbWeights w = GetWeights(keys, i);
  s_Turn& turn = turns[i];
  turn.out = GAM_QUAT_Mul(turn.rotation, GAM_QUAT_Exp((before * w.out_before + after * (w.out_after - 1)) * 0.5f));
  turn.in = GAM_QUAT_Mul(turn.rotation, GAM_QUAT_Exp((before * (1 - w.in_before) + after * -w.in_after) * 0.5f));
}

// A key's angle counts from the key before, so the rotations are multiplied up in key order;
// key.value is not read. A negative angle becomes a positive one about the opposite axis. The
// angle is kept beside the product because whole turns can't be read back from a rotation.
void QuatTCBInterpolator::Prepare(const std::vector<s_MANM_RotKey>& keys) {
  s_MANM_Quat rotation;
  for (const s_MANM_RotKey& key : keys) {
    s_Turn& turn = turns.emplace_back();
    turn.angle = std::fabs(key.angle);
    turn.axis = key.angle < 0 ? -key.axis : key.axis;
    GAM_VEC_NormalizeOrX(&turn.axis);
    turn.rotation = rotation = GAM_QUAT_Mul(rotation, GAM_QUAT_FromAngleAxis(turn.angle, turn.axis));
  }
  for (u32 i = 0; i < keys.size(); i++) ComputeInnerQuats(keys, i);
}

s_MANM_Quat QuatTCBInterpolator::Evaluate(const std::vector<s_MANM_RotKey>& keys, u32 a, u32 b, float u) {
  if (turns.empty()) Prepare(keys);
  const s_Turn &from = turns[a], &to = turns[b];
  // Angle and axis come from b, whose turn describes the way that leads to it.
  return GAM_QUAT_SquadRev(to.angle, to.axis, from.rotation, from.out, to.in, to.rotation, Eased(keys, a, b, u));
}

// ---- curves with handles ----

namespace {

struct s_Handle {  // from its key into the segment
  double ticks, value;
};

// One end of a segment, along one axis.
struct s_End {
  u32 type;  // e_MANM_Tangent
  float tangent;
  float length;
  bool in_frames;
  float own_ticks;  // to the neighbouring key on this side, 0 without one

  bool HasLength() const { return type == TANGENT_LENGTH || type == TANGENT_DEFAULT_LENGTH; }

  // `rise` leads from this end to the other.
  s_Handle GetHandle(double ticks, double rise, double ticks_per_frame) const {
    if (type == TANGENT_LINEAR) return {ticks / 3, ticks == 0 ? 0 : rise / 3};
    double along = ticks / 3;
    if (type == TANGENT_LENGTH) {
      // A length in frames is measured along the sloping handle, and the cosine takes its part in
      // time: 3 frames of 160 ticks at tangent 1 cover 339 ticks. A negative length leaves the
      // handle at a third of the segment.
      const double stored = in_frames ? length * ticks_per_frame * std::cos(std::atan(tangent)) : own_ticks * length;
      if (stored >= 0) along = stored;
    }
    return {along, along * tangent};
  }
};

// Where the curve through the ticks 0, x1, x2, x3 reaches the share u of the time.
double FindParameter(double x1, double x2, double x3, float u) {
  // The Bezier polynomial of time, less the time wanted. With x1 = 150, x2 = 200, x3 = 300 and u =
  // 0.5 the root is about 0.43.
  double c[4] = {-x3 * u, 3 * x1, 3 * (x2 - 2 * x1), x3 - 3 * x2 + 3 * x1};
  // What rounding leaves of a coefficient of zero would be divided by.
  for (const int i : {2, 3})
    if (std::fabs(c[i]) <= x3 * 1e-6) c[i] = 0;
  // Handles of exactly a third cancel the square and cubic terms; time then runs evenly and the
  // parameter is u itself.
  if ((c[3] == 0 && c[2] == 0) || u == 0 || u == 1) return u;
  double roots[3], best = -1;
  const u32 count = GAM_MANM_SolveCubic(c, roots);
  if (count == 1) return roots[0];
  for (u32 i = 0; i < count; i++)
    if (roots[i] >= 0 && roots[i] <= 1) best = std::fmax(best, roots[i]);
  return best;
}

double Bezier(double p0, double p1, double p2, double p3, double s) {
  const double r = 1 - s;
  return r * r * r * p0 + 3 * r * r * s * p1 + 3 * r * s * s * p2 + s * s * s * p3;
}

}  // namespace

// Each axis finds its own parameter, because handle lengths, and so the timing, may differ between
// axes. A step at either end holds the first value until u is exactly 1.
c_Vector3 HybridInterpolator::Evaluate(const std::vector<s_MANM_VecKey>& keys, i32 ticks_per_frame, u32 a, u32 b,
                                       float u) {
  const s_MANM_VecKey &from = keys[a], &to = keys[b];
  const u32 out_type = from.flags >> HYBRID_OUT_TYPE & 7, in_type = to.flags >> HYBRID_IN_TYPE & 7;
  if (out_type == TANGENT_STEP || in_type == TANGENT_STEP) return u == 1 ? to.value : from.value;
  const double ticks = TicksBetween(from, to);
  c_Vector3 result;
  for (int axis = 0; axis < 3; axis++) {
    const s_End start{out_type, from.out_tangent[axis], from.out_length[axis], (from.flags & HYBRID_FRAMES) != 0,
                      a + 1 < keys.size() ? TicksBetween(from, keys[a + 1]) : 0};
    const s_End end{in_type, to.in_tangent[axis], to.in_length[axis], (to.flags & HYBRID_FRAMES) != 0,
                    b ? TicksBetween(keys[b - 1], to) : 0};
    const double y0 = from.value[axis], y3 = to.value[axis];
    // Handles count away from their own key, so the incoming one runs backwards in time and its
    // tangent is the change of value per tick going back.
    s_Handle out{ticks / 3, ticks / 3 * start.tangent}, in{ticks / 3, ticks / 3 * end.tangent};
    double s = u;
    if (start.HasLength() || end.HasLength()) {
      out = start.GetHandle(ticks, y3 - y0, ticks_per_frame);
      in = end.GetHandle(ticks, y0 - y3, ticks_per_frame);
      s = FindParameter(out.ticks, ticks - in.ticks, ticks, u);
    }
    result[axis] = static_cast<float>(Bezier(y0, y0 + out.value, y3 + in.value, y3, s));
  }
  return result;
}

// Needs at least one key, or size() - 1 wraps round. The first and last key use their only
// neighbour for both sides.
void QuatHybridInterpolator::Prepare(const std::vector<s_MANM_RotKey>& keys) {
  for (const s_MANM_RotKey& key : keys) rotations.push_back(key.value);
  const size_t last = keys.size() - 1;
  for (size_t i = 0; i <= last; i++) {
    if (i) GAM_QUAT_Align(&rotations[i], rotations[i - 1]);
    const s_MANM_Quat previous = last ? rotations[i ? i - 1 : 1] : s_MANM_Quat{};
    const s_MANM_Quat next = i < last ? rotations[i + 1] : previous;
    inner.push_back(GAM_QUAT_Inner(previous, rotations[i], next));
  }
}

s_MANM_Quat QuatHybridInterpolator::Evaluate(const std::vector<s_MANM_RotKey>& keys, u32 a, u32 b, float u) {
  if (rotations.empty()) Prepare(keys);
  return GAM_QUAT_Squad(rotations[a], inner[a], inner[b], rotations[b], u);
}
