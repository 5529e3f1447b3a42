#include "engine/physics/contacts.h"

#include <cfloat>

#include "engine/physics/geometry.h"

namespace {
constexpr float FACE_FIRST = 0.01f;      // an edge must separate better than a face by this much to count
constexpr float TRIANGLE_FIRST = 0.02f;  // the same for anything but the triangle's own normal

struct s_Polygon {
  c_Vector3 p[12];
  int count = 0;
};

// Keeps what lies below the plane n . p = d.
void Cut(s_Polygon& poly, c_Vector3 n, float d) {
  s_Polygon kept;
  for (int i = 0; i < poly.count; i++) {
    const c_Vector3 a = poly.p[i], b = poly.p[(i + 1) % poly.count];
    const float da = n.Dot(a) - d, db = n.Dot(b) - d;
    if (da <= 0 && kept.count < 12) kept.p[kept.count++] = a;
    if ((da <= 0) != (db <= 0) && kept.count < 12) kept.p[kept.count++] = a + (b - a) * (da / (da - db));
  }
  poly = kept;
}

// The face of a box that looks most along `dir`.
s_Polygon FaceTowards(const s_Solid& box, c_Vector3 dir) {
  const c_Vector3 d = box.axes.ToBody(dir);
  int a = 0;
  for (int i = 1; i < 3; i++)
    if (std::fabs(d[i]) > std::fabs(d[a])) a = i;
  const int b = (a + 1) % 3, c = (a + 2) % 3;
  const c_Vector3 middle = box.center + box.axes[a] * (d[a] < 0 ? -box.half[a] : box.half[a]);
  const c_Vector3 u = box.axes[b] * box.half[b], v = box.axes[c] * box.half[c];
  return {{middle + u + v, middle - u + v, middle - u - v, middle + u - v}, 4};
}

// Cuts a polygon to the column above a box's face with the axis `a`.
void CutToColumn(s_Polygon& poly, const s_Solid& box, int a) {
  for (int i = 1; i < 3; i++) {
    const c_Vector3 side = box.axes[(a + i) % 3];
    const float middle = side.Dot(box.center), half = box.half[(a + i) % 3];
    Cut(poly, side, middle + half);
    Cut(poly, -side, half - middle);
  }
}

// The edge of a box with direction `a` that lies farthest along `dir`.
c_Vector3 EdgeTowards(const s_Solid& box, int a, c_Vector3 dir) {
  c_Vector3 p = box.center;
  for (int i = 1; i < 3; i++) {
    const int b = (a + i) % 3;
    p += box.axes[b] * (box.axes[b].Dot(dir) < 0 ? -box.half[b] : box.half[b]);
  }
  return p;
}

float Reach(const s_Solid& box, c_Vector3 dir) {
  return std::fabs(box.axes.x.Dot(dir)) * box.half.x + std::fabs(box.axes.y.Dot(dir)) * box.half.y +
         std::fabs(box.axes.z.Dot(dir)) * box.half.z;
}

bool IsBall(const s_Solid& s) { return s.half.x + s.half.y + s.half.z <= 0; }

// Whether the origin lies above or below the triangle itself, not beside it. Then only the triangle's normal leads out,
// however deep a thin thing sticks in the ground.
bool IsAbove(const c_Vector3 v[3], c_Vector3 n) {
  for (int i = 0; i < 3; i++)
    if ((v[(i + 1) % 3] - v[i]).Cross(n).Dot(v[i]) < 0) return false;
  return true;
}

// The direction in which two things are farthest apart, or overlap least.
struct s_Parting {
  float gap = -FLT_MAX;
  int number = -1;  // of the axis, or of the pair of edges whose cross product it is
  c_Vector3 normal;
};

class c_TwoBoxes {
 public:
  c_TwoBoxes(const s_Solid& one, const s_Solid& other, float distance)
      : a(one), b(other), reach(distance), to(a.center - b.center), to_a(a.axes.ToBody(to)), to_b(b.axes.ToBody(to)) {
    for (int i = 0; i < 3; i++)
      for (int k = 0; k < 3; k++) {
        turn[i][k] = a.axes[i].Dot(b.axes[k]);
        size[i][k] = std::fabs(turn[i][k]);
      }
  }

  void Touch(s_Touches* out) const {
    s_Parting face, edge;
    if (!PartByFaces(&face) || !PartByEdges(&edge)) return;
    edge.number >= 0 && edge.gap > face.gap + FACE_FIRST ? AddEdges(edge, out) : AddFace(face.number, out);
  }

 private:
  // These two are false when the boxes are out of reach.
  bool PartByFaces(s_Parting* best) const {
    for (int i = 0; i < 6; i++) {
      const int k = i % 3;
      const float other = i < 3 ? a.half.x * size[0][k] + a.half.y * size[1][k] + a.half.z * size[2][k]
                                : b.half.x * size[k][0] + b.half.y * size[k][1] + b.half.z * size[k][2];
      const float gap = i < 3 ? std::fabs(to_b[k]) - b.half[k] - other : std::fabs(to_a[k]) - a.half[k] - other;
      if (gap > reach) return false;
      if (gap > best->gap + (i == 3 ? 1e-3f : 0)) {
        best->gap = gap;
        best->number = i;
      }
    }
    return true;
  }

  bool PartByEdges(s_Parting* best) const {
    for (int i = 0; i < 9; i++) {  // the axis is a.axes[of_a] x b.axes[of_b]
      const int of_a = i / 3, a1 = (of_a + 1) % 3, a2 = (of_a + 2) % 3;
      const int of_b = i % 3, b1 = (of_b + 1) % 3, b2 = (of_b + 2) % 3;
      const float length2 = turn[a1][of_b] * turn[a1][of_b] + turn[a2][of_b] * turn[a2][of_b];
      if (length2 < 1e-6f) continue;
      const float dist = to_a[a2] * turn[a1][of_b] - to_a[a1] * turn[a2][of_b];
      const float both = a.half[a1] * size[a2][of_b] + a.half[a2] * size[a1][of_b] + b.half[b1] * size[of_a][b2] +
                         b.half[b2] * size[of_a][b1];
      const float gap = (std::fabs(dist) - both) / std::sqrt(length2);
      if (gap > reach) return false;
      if (gap > best->gap) {
        best->gap = gap;
        best->number = i;
      }
    }
    return true;
  }

  void AddEdges(const s_Parting& edge, s_Touches* out) const {
    const c_Vector3 along_a = a.axes[edge.number / 3], along_b = b.axes[edge.number % 3];
    c_Vector3 normal = along_a.Cross(along_b);
    normal.Normalize();
    if (normal.Dot(to) < 0) normal = -normal;
    const c_Vector3 pa = EdgeTowards(a, edge.number / 3, -normal), a1 = pa + along_a;
    const c_Vector3 pb = EdgeTowards(b, edge.number % 3, normal), b1 = pb + along_b;
    float ta, tb;
    if (CALC_NearestLineLine(&pa, &a1, &pb, &b1, &ta, &tb)) out->Add({pb + along_b * tb, normal, edge.gap, nullptr});
  }

  // Cuts the other box's face to this one's column and keeps what is near enough.
  void AddFace(int number, s_Touches* out) const {
    const bool on_b = number < 3;
    const s_Solid &ref = on_b ? b : a, &other = on_b ? a : b;
    const c_Vector3 axis = ref.axes[number % 3], normal = axis.Dot(to) < 0 ? -axis : axis;
    const c_Vector3 up = on_b ? normal : -normal;
    s_Polygon poly = FaceTowards(other, -up);
    CutToColumn(poly, ref, number % 3);
    const float top = up.Dot(ref.center) + ref.half[number % 3];
    for (int i = 0; i < poly.count; i++) {
      const float gap = up.Dot(poly.p[i]) - top;
      if (gap <= reach) out->Add({on_b ? poly.p[i] - up * gap : poly.p[i], normal, gap, nullptr});
    }
  }

  const s_Solid &a, &b;
  const float reach;
  const c_Vector3 to, to_a, to_b;
  float turn[3][3], size[3][3];  // each axis of `a` along each one of `b`
};

// Where a triangle, given from the middle of a box, lies along a direction seen from there.
s_Parting PartAlong(const c_Vector3 v[3], c_Vector3 d, float half, int number) {
  const float p0 = d.Dot(v[0]), p1 = d.Dot(v[1]), p2 = d.Dot(v[2]);
  const float above = std::min({p0, p1, p2}) - half, below = -std::max({p0, p1, p2}) - half;
  return {std::max(above, below), number, above > below ? -d : d};
}

// Looks for the widest gap along the box's own axes; false: the triangle is out of reach. PartByEdges does the same
// along the cross products of their edges.
bool PartByFaces(const s_Solid& box, const c_Vector3 v[3], float reach, s_Parting* best) {
  for (int a = 0; a < 3; a++) {
    const s_Parting one = PartAlong(v, box.axes[a], box.half[a], a);
    if (one.gap > reach) return false;
    if (one.gap > best->gap) *best = one;
  }
  return true;
}

bool PartByEdges(const s_Solid& box, const c_Vector3 v[3], float reach, s_Parting* best) {
  for (int i = 0; i < 9; i++) {
    c_Vector3 d = box.axes[i / 3].Cross(v[(i + 1) % 3] - v[i % 3]);
    const float length = d.Length();
    if (length < 1e-4f) continue;
    d *= 1 / length;
    const s_Parting one = PartAlong(v, d, Reach(box, d), i);
    if (one.gap > reach) return false;
    if (one.gap > best->gap) *best = one;
  }
  return true;
}

// The side of the box that lies on the triangle.
void AddOnTriangle(const s_Solid& box, const c_cface& face, c_Vector3 up, float reach, s_Touches* out) {
  s_Polygon poly = FaceTowards(box, -up);
  for (int i = 0; i < 3; i++) {
    const c_Vector3 a = face.v[i], along = face.v[(i + 1) % 3] - a;
    const c_Vector3 outwards = along.Cross(face.n);
    Cut(poly, outwards, outwards.Dot(a));
  }
  const float plane = up.Dot(face.v[0]);
  for (int i = 0; i < poly.count; i++) {
    const float gap = up.Dot(poly.p[i]) - plane;
    if (gap <= reach) out->Add({poly.p[i] - up * gap, up, gap, &face});
  }
}

void AddOnEdge(const s_Solid& box, const c_cface& face, const s_Parting& edge, s_Touches* out) {
  const int a = edge.number / 3, e = edge.number % 3;
  const c_Vector3 p = EdgeTowards(box, a, -edge.normal), p1 = p + box.axes[a];
  float tp, te;
  if (CALC_NearestLineLine(&p, &p1, &face.v[e], &face.v[(e + 1) % 3], &tp, &te) && te >= 0 && te <= 1)
    out->Add({face.v[e] + (face.v[(e + 1) % 3] - face.v[e]) * te, edge.normal, edge.gap, &face});
}

// The triangle that lies on a side of the box.
void AddOnBox(const s_Solid& box, const c_cface& face, const s_Parting& side, float reach, s_Touches* out) {
  s_Polygon poly{{face.v[0], face.v[1], face.v[2]}, 3};
  CutToColumn(poly, box, side.number);
  const float surface = -side.normal.Dot(box.center) + box.half[side.number];
  for (int i = 0; i < poly.count; i++) {
    const float gap = -side.normal.Dot(poly.p[i]) - surface;
    if (gap <= reach) out->Add({poly.p[i], side.normal, gap, &face});
  }
}
}  // namespace

void s_Touches::Thin(u32 most, float size) {
  if (count <= most) return;
  // The deepest first, then always the one that differs most in place or direction from those taken.
  u32 next = 0;
  for (u32 i = 1; i < count; i++)
    if (touch[i].gap < touch[next].gap) next = i;
  float apart[ROOM];
  std::fill(apart, apart + count, FLT_MAX);
  for (u32 taken = 0; taken < most; taken++) {
    std::swap(touch[taken], touch[next]);
    std::swap(apart[taken], apart[next]);
    next = taken + 1;
    for (u32 i = taken + 1; i < count; i++) {
      const float turn = 1 - touch[i].normal.Dot(touch[taken].normal);
      apart[i] = std::min(apart[i], touch[i].at.Dist2(touch[taken].at) + turn * size * size * 4);
      if (apart[i] > apart[next]) next = i;
    }
  }
  count = most;
}

void TouchSolids(const s_Solid& a, const s_Solid& b, float reach, s_Touches* out) {
  if (!IsBall(a) && !IsBall(b)) return c_TwoBoxes(a, b, reach).Touch(out);
  c_Vector3 n;
  if (IsBall(a)) {
    const float gap = b.Distance(a.center, &n) - a.radius;
    if (gap <= reach) out->Add({a.center - n * (a.radius + gap), n, gap, nullptr});
  } else {
    const float gap = a.Distance(b.center, &n) - b.radius;
    if (gap <= reach) out->Add({b.center - n * b.radius, -n, gap, nullptr});
  }
}

void c_FaceTouches::AddBall(const c_cface& face) {
  s_FacePacket p;
  p.Set(0, face, 0);
  p.Clear(1);
  p.Clear(2);
  p.Clear(3);
  const v4 from = PacketAway(p, Same(solid.center) - Load(p.corner));
  const c_Vector3 away{from.x[0], from.y[0], from.z[0]};
  const float dist = away.Length();
  if (dist - solid.radius > reach) return;
  const c_Vector3 n = dist > 1e-6f ? away * (1 / dist) : face.n;
  // A seam between two triangles gives two touches at one place, which Thin can't tell from a wide base.
  for (u32 i = first; i < out->count; i++)
    if (out->touch[i].normal.Dot(n) > 0.999f) return;
  out->Add({solid.center - away, n, dist - solid.radius, &face});
}

void c_FaceTouches::Add(const c_cface& face) {
  if (IsBall(solid)) return AddBall(face);
  const c_Vector3 v[3] = {face.v[0] - solid.center, face.v[1] - solid.center, face.v[2] - solid.center};
  const float side = -face.n.Dot(v[0]);
  const c_Vector3 up = side < 0 ? -face.n : face.n;
  const float face_gap = std::fabs(side) - Reach(solid, up);
  if (face_gap > reach) return;
  s_Parting side_of_box, edge;
  if (!PartByFaces(solid, v, reach, &side_of_box) || !PartByEdges(solid, v, reach, &edge)) return;
  const u32 before = out->count;
  if (std::max(side_of_box.gap, edge.gap) <= face_gap + TRIANGLE_FIRST || IsAbove(v, face.n)) {
    AddOnTriangle(solid, face, up, reach, out);
    if (out->count > before && num_planes < 32) planes[num_planes++] = {up, up.Dot(face.v[0])};
    return;
  }
  if (edge.number >= 0 && edge.gap > side_of_box.gap + FACE_FIRST)
    AddOnEdge(solid, face, edge, out);
  else
    AddOnBox(solid, face, side_of_box, reach, out);
  for (u32 i = before; i < out->count; i++) edges |= u64(1) << i;
}

void c_FaceTouches::Finish() {
  u32 kept = first;
  for (u32 i = first; i < out->count; i++) {
    const s_Touch& t = out->touch[i];
    bool seam = false;
    if (edges >> i & 1)
      for (u32 p = 0; p < num_planes && !seam; p++)
        seam = std::fabs(planes[p].n.Dot(t.at) - planes[p].d) < 0.02f && planes[p].n.Dot(t.normal) < 0.95f;
    if (!seam) out->touch[kept++] = t;
  }
  out->count = kept;
}
