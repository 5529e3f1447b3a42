// Vectors and matrices. World: z up, +y forward, +x right; metres and radians; points are row vectors (p' = p * M).
#pragma once
#include <cmath>

constexpr float PI = 3.1415927f;
constexpr float DEGREE = PI / 180;  // in radians
constexpr float TWO_PI = 6.2831855f;

struct c_Vector3 {
  float x = 0, y = 0, z = 0;

  constexpr c_Vector3() = default;
  constexpr c_Vector3(float px, float py, float pz) : x(px), y(py), z(pz) {}

  constexpr c_Vector3& operator+=(c_Vector3 v) {
    x += v.x;
    y += v.y;
    z += v.z;
    return *this;
  }
  constexpr c_Vector3& operator-=(c_Vector3 v) {
    x -= v.x;
    y -= v.y;
    z -= v.z;
    return *this;
  }
  constexpr c_Vector3& operator*=(float s) {
    x *= s;
    y *= s;
    z *= s;
    return *this;
  }
  constexpr float& operator[](int axis) { return axis == 0 ? x : axis == 1 ? y : z; }
  constexpr float operator[](int axis) const { return axis == 0 ? x : axis == 1 ? y : z; }
  constexpr bool operator==(const c_Vector3&) const = default;

  void Add(c_Vector3 v) { *this += v; }
  void Mul(float s) { *this *= s; }
  void Div(float s) { *this *= 1.0f / s; }
  c_Vector3 DivBy(float s) const { return {x * (1.0f / s), y * (1.0f / s), z * (1.0f / s)}; }
  c_Vector3 Plus(const c_Vector3& v) const { return {x + v.x, y + v.y, z + v.z}; }
  c_Vector3 Minus(c_Vector3 v) const { return {x - v.x, y - v.y, z - v.z}; }
  c_Vector3 Negate() const { return {-x, -y, -z}; }
  c_Vector3 Cross(c_Vector3 v) const { return {y * v.z - z * v.y, z * v.x - x * v.z, x * v.y - y * v.x}; }
  constexpr float Dot(c_Vector3 v) const { return x * v.x + y * v.y + z * v.z; }
  float Length2() const { return Dot(*this); }
  float Length() const { return std::sqrt(Length2()); }
  // A zero vector stays as it is.
  void Normalize() {
    const float length = Length();
    if (length > 0) *this *= 1.0f / length;
  }
  float Dist2(c_Vector3 p) const { return Minus(p).Length2(); }
  float Dist(c_Vector3 p) const { return std::sqrt(Dist2(p)); }
  float DistXY(c_Vector3 p) const { return std::sqrt((x - p.x) * (x - p.x) + (y - p.y) * (y - p.y)); }
};

constexpr c_Vector3 operator+(c_Vector3 a, c_Vector3 b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
constexpr c_Vector3 operator-(c_Vector3 a, c_Vector3 b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
constexpr c_Vector3 operator-(c_Vector3 a) { return {-a.x, -a.y, -a.z}; }
constexpr c_Vector3 operator*(c_Vector3 a, float s) { return {a.x * s, a.y * s, a.z * s}; }
constexpr c_Vector3 operator*(float s, c_Vector3 a) { return a * s; }

inline c_Vector3 GAM_VEC_MulFloatVec(float s, const c_Vector3& v) { return v * s; }
inline c_Vector3 GAM_VEC_MulVecFloat(const c_Vector3& v, float s) { return v * s; }
inline float GAM_VEC_Dist(c_Vector3 a, c_Vector3 b) { return a.Dist(b); }
// True when every component differs by less than the tolerance.
inline bool GAM_VEC_IsNear(const c_Vector3& a, const c_Vector3& b, float tolerance) {
  return std::fabs(a.x - b.x) < tolerance && std::fabs(a.y - b.y) < tolerance && std::fabs(a.z - b.z) < tolerance;
}

// Rows 0 to 2 are the turned and scaled axes, row 3 the translation; A * B applies A first.
struct c_Matrix {
  float m[4][4] = {};

  void SetIdentity();
  void MulAssign(const c_Matrix& b);
  void Mul(const c_Matrix& b, c_Matrix* out) const;
  void Translate(float x, float y, float z);
  // The second operand is applied first: b * a.
  static c_Matrix Product(c_Matrix a, c_Matrix b);

  c_Vector3 Row(int i) const { return {m[i][0], m[i][1], m[i][2]}; }
  void SetRow(int i, c_Vector3 v) {
    m[i][0] = v.x;
    m[i][1] = v.y;
    m[i][2] = v.z;
  }
  bool operator==(const c_Matrix&) const = default;
};

// A direction turned by the matrix, without its translation.
inline c_Vector3 GAM_MAT_TransformVector(c_Vector3 v, const c_Matrix& m) {
  return m.Row(0) * v.x + m.Row(1) * v.y + m.Row(2) * v.z;
}

c_Matrix* GAM_MAT_Identity(c_Matrix* out);
void GAM_MAT_RotationZ(c_Matrix* out, float angle);
void GAM_MAT_FromEuler(c_Matrix* out, float ax, float ay, float az);
void GAM_MAT_FromEulerPos(c_Matrix* out, float ax, float ay, float az, float px, float py, float pz);
void GAM_MAT_FromPosRotScale(c_Matrix* out, float ax, float ay, float az, float sx, float sy, float sz, float px,
                             float py, float pz);
void GAM_MAT_FromAxes(const c_Vector3& a, const c_Vector3& b, const c_Vector3& c, c_Matrix* out);
void GAM_MAT_FromTwoAxes(const c_Vector3& a, const c_Vector3& b, c_Matrix* out);
c_Vector3* GAM_MAT_GetPos(c_Vector3* out, const c_Matrix* m);
c_Vector3* GAM_MAT_TransformPoint(c_Vector3* out, const c_Vector3& p, const c_Matrix& m);
// Also takes a null matrix (the point stays) and a point that the matrix sends to infinity.
c_Vector3* GAM_MAT_TransformPointSafe(c_Vector3* out, const c_Vector3& p, const c_Matrix* m);
c_Matrix* GAM_MAT_Inverse(const c_Matrix& m, c_Matrix* out);
// Angles of a pure rotation; the order differs from that of GAM_MAT_FromEuler.
void GAM_MAT_ToEulerAngles(const c_Matrix& m, float* ax, float* ay, float* az);
void GAM_MAT_LUDecompose(c_Matrix* a, int index[4], float* sign);
void GAM_MAT_LUBackSubst(const c_Matrix& a, const int index[4], float b[4]);
// Angles, scales and position that rebuild the matrix through GAM_MAT_FromPosRotScale.
void GAM_MAT_Decompose(const c_Matrix& m, float* ax, float* ay, float* az, float* sx, float* sy, float* sz, float* px,
                       float* py, float* pz);
