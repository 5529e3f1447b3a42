/*
 * Builds, multiplies, inverts and takes apart 4x4 matrices for row vectors: row 3 holds the
 * position, and in a product the left factor acts first. The Euler builders end in
 * GAM_MAT_FromEulerPos, which turns about x, then y, then z. GAM_MAT_Inverse decomposes once and
 * then solves for one column at a time. GAM_MAT_Decompose chooses a formula by the first row,
 * folds negative scales, rebuilds the matrix as a test and falls back to row lengths if that
 * fails.
 */
#include "base/math.h"

#include <algorithm>
#include <cstring>

void c_Matrix::SetIdentity() { GAM_MAT_Identity(this); }

void c_Matrix::Mul(const c_Matrix& b, c_Matrix* out) const {
  // The product is collected apart because `out` may be one of the factors, as in MulAssign.
  c_Matrix r;
  for (int i = 0; i < 4; i++)
    for (int j = 0; j < 4; j++)
      r.m[i][j] = m[i][0] * b.m[0][j] + m[i][1] * b.m[1][j] + m[i][2] * b.m[2][j] + m[i][3] * b.m[3][j];
  *out = r;
}

void c_Matrix::MulAssign(const c_Matrix& b) { Mul(b, this); }

void c_Matrix::Translate(float x, float y, float z) {
  // Equals a multiplication by a translation matrix on the right. When the last column is 0, 0, 0,
  // 1, only row 3 changes.
  for (auto& row : m) {
    row[0] += row[3] * x;
    row[1] += row[3] * y;
    row[2] += row[3] * z;
  }
}

c_Matrix c_Matrix::Product(c_Matrix a, c_Matrix b) {
  // The result is b * a, so b acts first on a row vector. Both are copies; the caller's matrices
  // stay as they are.
  b.MulAssign(a);
  return b;
}

c_Matrix* GAM_MAT_Identity(c_Matrix* out) {
  *out = {};
  for (int i = 0; i < 4; i++) out->m[i][i] = 1;
  return out;
}

void GAM_MAT_RotationZ(c_Matrix* out, float angle) { GAM_MAT_FromEuler(out, 0, 0, angle); }

void GAM_MAT_FromEuler(c_Matrix* out, float ax, float ay, float az) { GAM_MAT_FromEulerPos(out, ax, ay, az, 0, 0, 0); }

void GAM_MAT_FromEulerPos(c_Matrix* out, float ax, float ay, float az, float px, float py, float pz) {
  const float ca = std::cos(ax), sa = std::sin(ax), cb = std::cos(ay), sb = std::sin(ay), cc = std::cos(az),
              sc = std::sin(az);
  *out = {{{cb * cc, -cb * sc, sb, 0},
           {cc * sa * sb + ca * sc, ca * cc - sa * sb * sc, -cb * sa, 0},
           {sa * sc - ca * cc * sb, ca * sb * sc + cc * sa, ca * cb, 0},
           {px, py, pz, 1}}};
}

void GAM_MAT_FromPosRotScale(c_Matrix* out, float ax, float ay, float az, float sx, float sy, float sz, float px,
                             float py, float pz) {
  GAM_MAT_FromEulerPos(out, ax, ay, az, px, py, pz);
  const float scale[3] = {sx, sy, sz};
  // Scaling the rows makes the scale act before the turn, along the unturned axes. Row 3, the
  // position, is left out.
  for (int i = 0; i < 3; i++) out->SetRow(i, out->Row(i) * scale[i]);
}

void GAM_MAT_FromAxes(const c_Vector3& a, const c_Vector3& b, const c_Vector3& c, c_Matrix* out) {
  *out = {{{a.x, a.y, a.z, 0}, {b.x, b.y, b.z, 0}, {c.x, c.y, c.z, 0}, {0, 0, 0, 1}}};
}

void GAM_MAT_FromTwoAxes(const c_Vector3& a, const c_Vector3& b, c_Matrix* out) {
  GAM_MAT_FromAxes(a.Cross(b), a, b, out);
}

c_Vector3* GAM_MAT_GetPos(c_Vector3* out, const c_Matrix* m) {
  *out = m ? m->Row(3) * (1.0f / m->m[3][3]) : c_Vector3();
  return out;
}

static float Projected(c_Vector3 p, const c_Matrix& m) {
  return p.x * m.m[0][3] + p.y * m.m[1][3] + p.z * m.m[2][3] + m.m[3][3];
}

c_Vector3* GAM_MAT_TransformPoint(c_Vector3* out, const c_Vector3& p, const c_Matrix& m) {
  *out = (GAM_MAT_TransformVector(p, m) + m.Row(3)) * (1.0f / Projected(p, m));
  return out;
}

c_Vector3* GAM_MAT_TransformPointSafe(c_Vector3* out, const c_Vector3& p, const c_Matrix* m) {
  if (!m) {
    *out = p;
    return out;
  }
  // The fourth coordinate is the divisor in GAM_MAT_TransformPoint; where it is zero, the position
  // of the matrix stands in for the point.
  if (Projected(p, *m) == 0) return GAM_MAT_GetPos(out, m);
  return GAM_MAT_TransformPoint(out, p, *m);
}

// Splits the matrix in place into a lower factor, whose diagonal of ones is not stored, and an
// upper one. index[j] names the row swapped with row j in step j, which GAM_MAT_LUBackSubst needs;
// `sign` flips with each swap.
void GAM_MAT_LUDecompose(c_Matrix* matrix, int index[4], float* sign) {
  auto& a = matrix->m;
  float scale[4];
  *sign = 1;
  for (int i = 0; i < 4; i++) {
    float largest = 0;
    for (float v : a[i]) largest = std::max(largest, std::fabs(v));
    scale[i] = 1.0f / largest;
  }
  for (int j = 0; j < 4; j++) {
    for (int i = 0; i < j; i++)
      for (int k = 0; k < i; k++) a[i][j] -= a[i][k] * a[k][j];
    int pivot = j;
    float best = 0;
    for (int i = j; i < 4; i++) {
      for (int k = 0; k < j; k++) a[i][j] -= a[i][k] * a[k][j];
      // Candidates are weighed against the largest entry of their row: a 2 in a row that reaches
      // 100 counts 0.02 and loses to a 1 in a row that reaches 1.
      const float weight = scale[i] * std::fabs(a[i][j]);
      if (weight >= best) {
        best = weight;
        pivot = i;
      }
    }
    if (pivot != j) {
      std::swap(a[pivot], a[j]);
      *sign = -*sign;
      scale[pivot] = scale[j];
    }
    index[j] = pivot;
    // Keeps a zero pivot from being a divisor here and in the back substitution. A singular matrix
    // therefore passes without any signal.
    if (a[j][j] == 0) a[j][j] = 1e-20f;
    for (int i = j + 1; i < 4; i++) a[i][j] *= 1.0f / a[j][j];
  }
}

void GAM_MAT_LUBackSubst(const c_Matrix& matrix, const int index[4], float b[4]) {
  const auto& a = matrix.m;
  int first = -1;  // the first row with a value; the sums before it are zero
  for (int i = 0; i < 4; i++) {
    // Repeats the recorded row swaps on the right side while solving downwards; the second loop
    // then solves upwards.
    float sum = b[index[i]];
    b[index[i]] = b[i];
    if (first >= 0) {
      for (int k = first; k < i; k++) sum -= a[i][k] * b[k];
    } else if (sum != 0) {
      first = i;
    }
    b[i] = sum;
  }
  for (int i = 3; i >= 0; i--) {
    float sum = b[i];
    for (int k = i + 1; k < 4; k++) sum -= a[i][k] * b[k];
    b[i] = sum / a[i][i];
  }
}

// Expects a matrix without scale, turned about x, then z, then y, an order other than that of
// GAM_MAT_FromEuler. The clamp keeps a rounded sine just above 1 from giving NaN.
void GAM_MAT_ToEulerAngles(const c_Matrix& m, float* ax, float* ay, float* az) {
  *ax = std::atan2(m.m[2][1], m.m[1][1]);
  *ay = std::atan2(m.m[0][2], m.m[0][0]);
  *az = std::asin(std::clamp(-m.m[0][1], -1.0f, 1.0f));
}

c_Matrix* GAM_MAT_Inverse(const c_Matrix& m, c_Matrix* out) {
  c_Matrix lu = m, result;
  int index[4];
  float sign;
  GAM_MAT_LUDecompose(&lu, index, &sign);
  for (int c = 0; c < 4; c++) {
    float unit[4] = {};
    // Solving for unit vector c yields column c of the inverse.
    unit[c] = 1;
    GAM_MAT_LUBackSubst(lu, index, unit);
    for (int r = 0; r < 4; r++) result.m[r][c] = unit[r];
  }
  *out = result;
  return out;
}

namespace {
constexpr float EPSILON = 1e-6f;

struct s_Parts {
  c_Vector3 angle, scale;
};

bool IsUsable(float divisor) { return std::fabs(divisor) > EPSILON; }

// The first quotient whose divisor is usable, else 1.
float FirstQuotient(const float (&pairs)[3][2]) {
  // Each pair is a matrix entry and the sines and cosines it contains besides the scale. Several
  // entries yield the same scale, so one with a divisor near zero can be passed over.
  for (auto& p : pairs)
    if (IsUsable(p[1])) return p[0] / p[1];
  return 1;
}

s_Parts DecomposeWithoutZ(const float (&m)[4][4]) {
  s_Parts r;
  // Without a z turn the first row is scale.x * (cb, 0, sb), which gives ay directly.
  const float ay = std::atan2(m[0][2], m[0][0]), cb = std::cos(ay), sb = std::sin(ay);
  float ax;
  if (std::fabs(ay) > EPSILON) {
    r.scale.x = IsUsable(cb) ? m[0][0] / cb : m[0][2] / sb;
    ax = std::atan2(m[1][0], sb * m[1][1]);
    const float ca = std::cos(ax), sa = std::sin(ax);
    if (IsUsable(ca)) {
      r.scale.y = m[1][1] / ca;
      r.scale.z = IsUsable(m[2][0]) && IsUsable(sb) ? -m[2][0] / (sb * ca) : m[2][2] / (cb * ca);
    } else {
      r.scale.z = m[2][1] / sa;
      r.scale.y = IsUsable(m[1][0]) && IsUsable(sb) ? m[1][0] / (sb * sa) : -m[1][2] / (sa * cb);
    }
  } else {
    r.scale.x = m[0][0];
    ax = std::atan2(-m[1][2], m[1][1]);
    const float ca = std::cos(ax), sa = std::sin(ax);
    const bool flat = std::fabs(ca) < EPSILON;
    r.scale.y = flat ? -m[1][2] / sa : m[1][1] / ca;
    r.scale.z = flat ? m[2][1] / sa : m[2][2] / ca;
  }
  r.angle = {ax, ay, 0};
  return r;
}

s_Parts DecomposeSideways(const float (&m)[4][4]) {
  s_Parts r;
  // Here the z turn is a quarter, so the first row is scale.x * (0, -cb, sb), up to sign.
  const float ay = std::atan2(-m[0][2], m[0][1]), cb = std::cos(ay), sb = std::sin(ay);
  float ax;
  if (std::fabs(cb) < EPSILON) {
    r.scale.x = m[0][2] / sb;
    ax = std::atan2(m[1][1], sb * m[1][0]);
  } else {
    r.scale.x = -m[0][1] / cb;
    ax = std::atan2(-m[1][2], cb * m[1][0]);
  }
  const float az =
      std::fabs(m[0][0]) < EPSILON ? std::asin(-m[0][1] / (cb * r.scale.x)) : std::acos(m[0][0] / (cb * r.scale.x));
  const float ca = std::cos(ax), sa = std::sin(ax);
  r.scale.y = std::fabs(ca) >= EPSILON            ? m[1][0] / ca
              : IsUsable(m[1][1]) && IsUsable(sb) ? -m[1][1] / (sa * sb)
                                                  : -m[1][2] / (sa * cb);
  r.scale.z = IsUsable(sa) ? m[2][0] / sa : IsUsable(sb) ? m[2][1] / (ca * sb) : m[2][2] / (ca * cb);
  r.angle = {ax, ay, az};
  return r;
}

s_Parts DecomposeGeneral(const float (&m)[4][4]) {
  s_Parts r;
  const float az = std::atan2(-m[0][1], m[0][0]), cc = std::cos(az), sc = std::sin(az);
  const float estimate = std::atan2(-(m[0][2] / m[0][1]) * sc, 1.0f), cb = std::cos(estimate), sb = std::sin(estimate);
  // Put in terms of the angles, the arguments come to scale.z * sc * sa and scale.z * sc * ca. The
  // common factor cancels in the quotient, so ax is found before the scale is known.
  const float ax = std::atan2(-(m[0][2] / m[0][1]) * sc * m[2][2] * cc + m[2][0], sc * m[2][2] / cb);
  const float ca = std::cos(ax), sa = std::sin(ax);
  r.scale.x = FirstQuotient({{m[0][2], sb}, {m[0][0], cc * cb}, {m[0][1], -sc * cb}});
  const float u = IsUsable(cc) ? m[0][0] / (cc * r.scale.x) : -m[0][1] / (r.scale.x * sc);
  r.scale.y =
      FirstQuotient({{-m[1][2], sa * cb}, {m[1][0], cc * sa * sb + sc * ca}, {m[1][1], cc * ca - sb * sc * sa}});
  r.scale.z = FirstQuotient({{m[2][2], cb * ca}, {m[2][0], sc * sa - sb * cc * ca}, {m[2][1], cc * sa + sb * sc * ca}});
  r.angle = {ax, std::atan2(m[0][2] / r.scale.x, u), az};
  return r;
}

// Two negative scales are a half turn.
void FoldNegativeScales(s_Parts& p) {
  auto& [a, s] = p;
  // Negating two rows is a half turn about the third axis, made before the others. Moving it past
  // the turns about other axes flips their signs: scales (-2, -3, 1) become (2, 3, 1) with a.z +
  // PI. At most one negative scale is left at the end.
  if (s.x < 0 && s.y < 0) {
    s.x = -s.x;
    s.y = -s.y;
    a = {-a.x, -a.y, a.z + PI};
  } else if (s.x < 0 && s.z < 0) {
    s.x = -s.x;
    s.z = -s.z;
    a = {-a.x, a.y + PI, a.z};
  }
  if (s.y < 0 && s.z < 0) {
    s.y = -s.y;
    s.z = -s.z;
    a.x += PI;
  }
}

bool Rebuilds(const s_Parts& p, const c_Matrix& m) {
  c_Matrix back;
  GAM_MAT_FromPosRotScale(&back, p.angle.x, p.angle.y, p.angle.z, p.scale.x, p.scale.y, p.scale.z, 0, 0, 0);
  float largest = 0, error = 0;
  for (int i = 0; i < 3; i++)
    for (int j = 0; j < 3; j++) {
      largest = std::max(largest, std::fabs(m.m[i][j]));
      const float off = std::fabs(back.m[i][j] - m.m[i][j]);
      // std::max would drop a NaN given as its second argument, and a failed formula would pass.
      if (std::isnan(off)) return false;
      error = std::max(error, off);
    }
  return error <= 0.001f * largest;
}

// Takes scales from the lengths of the rows; a mirrored matrix gets a negative third one.
s_Parts DecomposeByRows(const c_Matrix& m) {
  s_Parts r;
  c_Vector3 row[3];
  for (int i = 0; i < 3; i++) {
    row[i] = m.Row(i);
    r.scale[i] = row[i].Length();
    row[i].Normalize();
  }
  // Lengths cannot show a mirroring; a negative triple product of the rows does. Turning the third
  // row round leaves a pure rotation for the angles.
  if (row[0].Cross(row[1]).Dot(row[2]) < 0) {
    r.scale.z = -r.scale.z;
    row[2] = -row[2];
  }
  const float sine = std::clamp(row[0].z, -1.0f, 1.0f);
  r.angle.y = std::asin(sine);
  if (std::fabs(sine) < 1) {
    r.angle.z = std::atan2(-row[0].y, row[0].x);
    r.angle.x = std::atan2(-row[1].z, row[2].z);
  } else {
    // With y at a quarter turn, x and z turn about the same line, so the whole turn is given to x.
    r.angle.x = std::atan2(row[2].y, row[1].y);
  }
  return r;
}
}  // namespace

void GAM_MAT_Decompose(const c_Matrix& m, float* ax, float* ay, float* az, float* sx, float* sy, float* sz, float* px,
                       float* py, float* pz) {
  // The order of the cases matters: DecomposeGeneral divides by m[0][1], so a value near zero
  // there has to be caught first.
  const bool no_y = std::fabs(m.m[0][1]) < EPSILON;
  s_Parts p = no_y && m.m[0][0] != 0                   ? DecomposeWithoutZ(m.m)
              : no_y || std::fabs(m.m[0][0]) < EPSILON ? DecomposeSideways(m.m)
                                                       : DecomposeGeneral(m.m);
  FoldNegativeScales(p);
  // A sheared matrix has no exact parts and fails the test; the row lengths then give an
  // approximation that is not tested again.
  if (!Rebuilds(p, m)) p = DecomposeByRows(m);
  *ax = p.angle.x;
  *ay = p.angle.y;
  *az = p.angle.z;
  *sx = p.scale.x;
  *sy = p.scale.y;
  *sz = p.scale.z;
  *px = m.m[3][0];
  *py = m.m[3][1];
  *pz = m.m[3][2];
}
