// Quaternions of key-frame animations: spherical blends and curves through several rotations.
#pragma once

#include "base/math.h"

struct s_MANM_Quat {
  float x = 0, y = 0, z = 0, w = 1;

  float Dot(const s_MANM_Quat& q) const { return x * q.x + y * q.y + z * q.z + w * q.w; }
};
inline s_MANM_Quat operator+(const s_MANM_Quat& a, const s_MANM_Quat& b) {
  return {a.x + b.x, a.y + b.y, a.z + b.z, a.w + b.w};
}
inline s_MANM_Quat operator*(const s_MANM_Quat& q, float s) { return {q.x * s, q.y * s, q.z * s, q.w * s}; }

s_MANM_Quat GAM_QUAT_Mul(const s_MANM_Quat& p, const s_MANM_Quat& q);
s_MANM_Quat GAM_QUAT_Inverse(const s_MANM_Quat& q);
s_MANM_Quat GAM_QUAT_Log(const s_MANM_Quat& q);
s_MANM_Quat GAM_QUAT_Exp(const s_MANM_Quat& q);
s_MANM_Quat GAM_QUAT_LnDif(const s_MANM_Quat& p, const s_MANM_Quat& q);
s_MANM_Quat GAM_QUAT_FromAngleAxis(float angle, const c_Vector3& axis);
s_MANM_Quat GAM_QUAT_MulAxis(const s_MANM_Quat& q, const c_Vector3& axis);
void GAM_QUAT_Normalize(s_MANM_Quat* q);                            // a zero one becomes the identity
void GAM_QUAT_Align(s_MANM_Quat* q, const s_MANM_Quat& reference);  // onto its side
void GAM_VEC_NormalizeOrX(c_Vector3* v);                            // a zero one becomes (1, 0, 0)

// Takes the way that the signs give, also the long one: align first where that matters.
s_MANM_Quat GAM_QUAT_Slerp(const s_MANM_Quat& p, const s_MANM_Quat& q, float t);
s_MANM_Quat GAM_QUAT_Squad(const s_MANM_Quat& p, const s_MANM_Quat& a, const s_MANM_Quat& b, const s_MANM_Quat& q,
                           float t);
// Control rotation of a key between its neighbours.
s_MANM_Quat GAM_QUAT_Inner(const s_MANM_Quat& previous, const s_MANM_Quat& q, const s_MANM_Quat& next);
// The same curve for a turn of more than half a circle: `angle` about `axis` leads from p to q.
s_MANM_Quat GAM_QUAT_SquadRev(float angle, const c_Vector3& axis, const s_MANM_Quat& p, const s_MANM_Quat& a,
                              const s_MANM_Quat& b, const s_MANM_Quat& q, float t);
