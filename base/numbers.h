// Numbers that came from files, messages and scripts, made safe to compute with.
#pragma once
#include "base/math.h"

inline bool IsFinite(float v) { return std::isfinite(v); }
inline bool IsFinite(const c_Vector3& v) { return IsFinite(v.x) && IsFinite(v.y) && IsFinite(v.z); }
inline bool IsFinite(const c_Matrix& m) {
  for (auto& row : m.m)
    for (float v : row)
      if (!IsFinite(v)) return false;
  return true;
}

inline float Ratio(float a, float b, float otherwise) {
  const float r = b == 0 ? INFINITY : a / b;
  return IsFinite(r) ? r : otherwise;
}

// The remainder in [0, length); 0 for a length that is not above 0 and for a time that is no number.
inline float Wrap(float t, float length) {
  if (!(length > 0) || !IsFinite(t)) return 0;
  const float r = std::fmod(t, length);
  const float wrapped = r < 0 ? r + length : r;
  return wrapped < length ? wrapped : 0;
}
