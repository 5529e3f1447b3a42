// Four numbers at once: a tree node's four boxes or four triangles are tested in one go. Only operations that give the
// same result on every processor (no approximate reciprocals).
#pragma once

#include "base/math.h"
#include "base/sse2.h"

using f4 = __m128;

// Whether a place or a way can belong to the game. Farther out squares overflow, and what is no number fails as well.
inline bool IsPlace(c_Vector3 v) { return v.Length2() < 1e14f; }

inline f4 Same(float v) { return _mm_set1_ps(v); }
inline f4 Load(const float* p) { return _mm_load_ps(p); }
inline void Store(float* p, f4 v) { _mm_store_ps(p, v); }
// A lane that is no number takes the second operand.
inline f4 Min(f4 a, f4 b) { return _mm_min_ps(a, b); }
inline f4 Max(f4 a, f4 b) { return _mm_max_ps(a, b); }
inline f4 Root(f4 a) { return _mm_sqrt_ps(a); }
inline f4 Less(f4 a, f4 b) { return _mm_cmplt_ps(a, b); }
inline f4 NotAbove(f4 a, f4 b) { return _mm_cmple_ps(a, b); }
inline f4 Both(f4 a, f4 b) { return _mm_and_ps(a, b); }
inline f4 Either(f4 a, f4 b) { return _mm_or_ps(a, b); }
inline f4 Select(f4 mask, f4 yes, f4 no) { return _mm_or_ps(_mm_and_ps(mask, yes), _mm_andnot_ps(mask, no)); }
inline int Bits(f4 mask) { return _mm_movemask_ps(mask); }
inline f4 Clamp01(f4 a) { return Min(Max(a, _mm_setzero_ps()), Same(1)); }

struct v4 {
  f4 x, y, z;
};
inline v4 Same(c_Vector3 v) { return {Same(v.x), Same(v.y), Same(v.z)}; }
inline v4 Load(const float (*p)[4]) { return {Load(p[0]), Load(p[1]), Load(p[2])}; }
inline v4 operator+(v4 a, v4 b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
inline v4 operator-(v4 a, v4 b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
inline v4 operator*(v4 a, f4 s) { return {a.x * s, a.y * s, a.z * s}; }
inline f4 Dot(v4 a, v4 b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
inline v4 Cross(v4 a, v4 b) { return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x}; }
