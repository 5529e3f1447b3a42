/*
 * Quaternion arithmetic with the vector part in x, y, z and the scalar in w. Logarithm and
 * exponent serve to build control rotations between keys; Slerp blends two rotations, Squad nests
 * three Slerps into a curve, and SquadRev joins such curves for turns of a full circle or more.
 * Nothing is stored between calls. Angles are in radians, and the blends expect quaternions of
 * length 1.
 */
#include "game/characters/anim/quaternions.h"

#include "base/numbers.h"

static s_MANM_Quat Pure(const c_Vector3& v) { return {v.x, v.y, v.z, 0}; }
static c_Vector3 Imaginary(const s_MANM_Quat& q) { return {q.x, q.y, q.z}; }

s_MANM_Quat GAM_QUAT_Mul(const s_MANM_Quat& p, const s_MANM_Quat& q) {
  return {p.w * q.x + p.x * q.w + p.y * q.z - p.z * q.y, p.w * q.y + q.w * p.y + q.x * p.z - p.x * q.z,
          p.w * q.z + p.x * q.y + q.w * p.z - q.x * p.y, p.w * q.w - q.x * p.x - p.y * q.y - q.z * p.z};
}

s_MANM_Quat GAM_QUAT_Inverse(const s_MANM_Quat& q) {
  return s_MANM_Quat{-q.x, -q.y, -q.z, q.w} * Ratio(1, q.Dot(q), 1);
}

s_MANM_Quat GAM_QUAT_Log(const s_MANM_Quat& q) {
  const float r = Imaginary(q).Length();
  // The result holds the axis times half the angle: a half turn about x, (1, 0, 0, 0), gives PI /
  // 2 in x. Using atan2 makes the length of q irrelevant.
  return Pure(Imaginary(q) * Ratio(std::atan2(r, q.w), r, 0));
}

s_MANM_Quat GAM_QUAT_Exp(const s_MANM_Quat& q) {
  const float angle = Imaginary(q).Length();
  // Near zero the quotient tends to 1, and dividing would fail at zero itself.
  const float k = angle > 0.0001f ? std::sin(angle) / angle : 1;
  return {k * q.x, k * q.y, k * q.z, std::cos(angle)};
}

// Logarithm of the turn d for which p * d = q.
s_MANM_Quat GAM_QUAT_LnDif(const s_MANM_Quat& p, const s_MANM_Quat& q) {
  return GAM_QUAT_Log(GAM_QUAT_Mul(GAM_QUAT_Inverse(p), q));
}

s_MANM_Quat GAM_QUAT_FromAngleAxis(float angle, const c_Vector3& axis) {
  const c_Vector3 v = axis * std::sin(angle / 2);
  return {v.x, v.y, v.z, std::cos(angle / 2)};
}

// For an axis of length 1 this adds a half turn about it.
s_MANM_Quat GAM_QUAT_MulAxis(const s_MANM_Quat& q, const c_Vector3& axis) { return GAM_QUAT_Mul(q, Pure(axis)); }

void GAM_QUAT_Normalize(s_MANM_Quat* q) {
  const float length = std::sqrt(q->Dot(*q));
  *q = length > 0 ? *q * (1 / length) : s_MANM_Quat{};
}

void GAM_QUAT_Align(s_MANM_Quat* q, const s_MANM_Quat& reference) {
  // Both signs mean the same rotation, but Slerp takes a different way for each.
  if (q->Dot(reference) < 0) *q = *q * -1;
}

void GAM_VEC_NormalizeOrX(c_Vector3* v) {
  if (v->Length2() > 0) return v->Normalize();
  *v = {1, 0, 0};
}

s_MANM_Quat GAM_QUAT_Slerp(const s_MANM_Quat& p, const s_MANM_Quat& q, float t) {
  constexpr float TINY = 0.000001f;
  const float cosine = p.Dot(q);
  if (cosine + 1 <= TINY) {  // opposite: any way round will do
    // This is at right angles to p, so the blend runs from p over it to -p, which is q.
    const s_MANM_Quat across{-p.y, p.x, -p.w, p.z};
    return p * std::sin((1 - 2 * t) * PI / 2) + across * std::sin(t * PI);
  }
  // Nearly equal ones are mixed straight, as the sine below would be close to zero. Rounding can
  // also lift the cosine above 1, where acos has no answer.
  if (!(1 - cosine > TINY)) return p * (1 - t) + q * t;
  const float angle = std::acos(cosine), sine = std::sin(angle);
  return p * (std::sin((1 - t) * angle) / sine) + q * (std::sin(t * angle) / sine);
}

s_MANM_Quat GAM_QUAT_Squad(const s_MANM_Quat& p, const s_MANM_Quat& a, const s_MANM_Quat& b, const s_MANM_Quat& q,
                           float t) {
  // The last weight is 0 at both ends, so the curve meets p and q exactly, and 0.5 in the middle.
  return GAM_QUAT_Slerp(GAM_QUAT_Slerp(p, q, t), GAM_QUAT_Slerp(a, b, t), 2 * t * (1 - t));
}

s_MANM_Quat GAM_QUAT_Inner(const s_MANM_Quat& previous, const s_MANM_Quat& q, const s_MANM_Quat& next) {
  // With neighbours at equal turns on either side the logarithms cancel and the result is q
  // itself.
  return GAM_QUAT_Mul(q, GAM_QUAT_Exp((GAM_QUAT_LnDif(q, previous) + GAM_QUAT_LnDif(q, next)) * -0.25f));
}

// Counted in half turns: the first and the last are curved towards their keys, those between run evenly.
s_MANM_Quat GAM_QUAT_SquadRev(float angle, const c_Vector3& axis, const s_MANM_Quat& p, const s_MANM_Quat& a,
                              const s_MANM_Quat& b, const s_MANM_Quat& q, float t) {
  constexpr float NEARLY_PI = 3.1414928f;
  if (angle / 2 < NEARLY_PI) return GAM_QUAT_Squad(p, a, b, q, t);
  // An angle of 5 * PI gives 2 turns and a rest of PI / 2. Then `done` runs from 0 to 5: curved up
  // to 1, even up to 4, and curved again to the end.
  const float turns = std::ceil((angle / 2 - NEARLY_PI) / PI);
  const float rest = std::fmax(angle / 2 - turns * PI, 0.0f);
  const float done = angle * t / PI;
  const s_MANM_Quat half_turned = GAM_QUAT_MulAxis(p, axis);
  if (done < 1) return GAM_QUAT_Squad(p, a, half_turned, half_turned, done);
  const float of_last = done + 1 - 2 * (turns + rest / PI);
  if (of_last <= 0) return GAM_QUAT_Slerp(p, half_turned, Wrap(done, 2));
  // Half a turn before q, as the negated axis undoes a half turn.
  const s_MANM_Quat before_end = GAM_QUAT_MulAxis(q, axis) * -1;
  return GAM_QUAT_Squad(before_end, before_end, b, q, of_last);
}
