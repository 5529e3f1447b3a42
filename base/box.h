// Spheres, bounds and oriented boxes.
#pragma once
#include "base/math.h"

struct s_sphere {
  c_Vector3 center;
  float radius = 0;
};

struct s_bound {
  float min_x = 0, max_x = 0, min_y = 0, max_y = 0, min_z = 0, max_z = 0;
};

// Corner 0 to 7 of a box takes the upper x for bit 0, y for bit 1, z for bit 2.
inline c_Vector3 BoxCorner(const c_Vector3& lo, const c_Vector3& hi, int i) {
  return {i & 1 ? hi.x : lo.x, i & 2 ? hi.y : lo.y, i & 4 ? hi.z : lo.z};
}
inline c_Vector3 BoxCorner(const s_bound& b, int i) {
  return BoxCorner({b.min_x, b.min_y, b.min_z}, {b.max_x, b.max_y, b.max_z}, i);
}

// Tests use the second and third axis and their cross product; the first axis is only stored.
class c_BoxOriented {
 public:
  c_Vector3 center;
  c_Vector3 axis_x{1, 0, 0}, axis_y{0, 1, 0}, axis_z{0, 0, 1};
  float half_x = 0.5f, half_y = 0.5f, half_z = 0.5f;

  void Init() { *this = {}; }
  void SetCenter(const c_Vector3& v) { center = v; }
  void SetAxisX(const c_Vector3& v) { axis_x = v; }
  void SetAxisY(const c_Vector3& v) { axis_y = v; }
  void SetAxisZ(const c_Vector3& v) { axis_z = v; }
  void SetSizeX(float size) { half_x = size * 0.5f; }
  void SetSizeY(float size) { half_y = size * 0.5f; }
  void SetSizeZ(float size) { half_z = size * 0.5f; }
  float GetSizeX() const { return half_x * 2; }
  float GetSizeY() const { return half_y * 2; }
  float GetSizeZ() const { return half_z * 2; }
  void SetFromBounds(const s_bound& b);
  static void GetWorldToBoxMatrix(const c_Vector3& y, const c_Vector3& z, c_Matrix* out);
  bool ColPoint(const c_Vector3& point) const;
  // True when the segment crosses a face; one that lies wholly inside crosses none.
  bool ColLine(const c_Vector3& a, const c_Vector3& b) const;
  bool ColSphere(const s_sphere& sphere) const;

 private:
  c_Vector3 ToBox(c_Vector3 p) const;
  c_Vector3 Half() const { return {half_x, half_y, half_z}; }
};
