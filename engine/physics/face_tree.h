// Search tree over triangles: what a line meets, what a sphere touches, what a moving sphere hits first.
#pragma once

#include <cfloat>

#include "engine/physics/box_tree.h"
#include "engine/physics/shapes.h"

// Four triangles side by side: a corner and the two edges from it.
struct alignas(16) s_FacePacket {
  float corner[3][4], edge1[3][4], edge2[3][4];
  u32 face[4];  // index into the faces, above it who collides with the face: CFACE_WALK, CFACE_MISSILE
  static constexpr u32 INDEX = 0x3fffffff, SETS = 30;
  static constexpr u32 NONE = INDEX;  // empty place

  u32 Face(int lane) const { return face[lane] & INDEX; }
  int Lanes(u32 sets) const;  // the lanes of these sets
  void Set(int lane, const c_cface& f, u32 index);
  void Clear(int lane);
  void CopyLane(int lane, const s_FacePacket& from, int from_lane);
};

inline int s_FacePacket::Lanes(u32 sets) const {
  const __m128i wanted = _mm_set1_epi32(i32(sets << SETS));
  const __m128i all = _mm_load_si128(reinterpret_cast<const __m128i*>(face));
  const __m128i none = _mm_cmpeq_epi32(_mm_and_si128(all, wanted), _mm_setzero_si128());
  return ~_mm_movemask_ps(_mm_castsi128_ps(none)) & 15;
}

// The lanes that the line meets before `limit`; t gets the factors. Both sides of a face count.
inline int PacketLine(const s_FacePacket& p, v4 start, v4 seg, float limit, f4& t) {
  const v4 e1 = Load(p.edge1), e2 = Load(p.edge2), from = start - Load(p.corner);
  const v4 a = Cross(seg, e2);
  const f4 scale = Same(1) / Dot(e1, a);
  const f4 u = Dot(from, a) * scale;
  const v4 b = Cross(from, e1);
  const f4 v = Dot(seg, b) * scale;
  t = Dot(e2, b) * scale;
  // Slightly wider than the triangle, so that no line slips through between two neighbours.
  const f4 inside = Both(Both(NotAbove(Same(-1e-5f), u), NotAbove(Same(-1e-5f), v)), NotAbove(u + v, Same(1.00001f)));
  return Bits(Both(inside, Both(NotAbove(_mm_setzero_ps(), t), NotAbove(t, Same(limit)))));
}

// Returns the way from the nearest point of each triangle to the point that lies `from` away from its corner.
inline v4 PacketAway(const s_FacePacket& p, v4 from) {
  const v4 e1 = Load(p.edge1), e2 = Load(p.edge2);
  const f4 tiny = Same(1e-30f);
  const f4 e11 = Dot(e1, e1), e12 = Dot(e1, e2), e22 = Dot(e2, e2), d1 = Dot(from, e1), d2 = Dot(from, e2);
  // Inside: the foot on the plane.
  const f4 area = e11 * e22 - e12 * e12;
  const f4 u = e22 * d1 - e12 * d2, v = e11 * d2 - e12 * d1;
  const f4 zero = _mm_setzero_ps();
  const f4 inside = Both(Both(NotAbove(zero, u), NotAbove(zero, v)), Both(NotAbove(u + v, area), Less(tiny, area)));
  const f4 scale = Same(1) / Max(area, tiny);
  // Outside: the nearest of the three edges.
  const f4 on1 = Clamp01(d1 / Max(e11, tiny)), on2 = Clamp01(d2 / Max(e22, tiny));
  const f4 on3 = Clamp01((d2 - d1 + e11 - e12) / Max(e11 - e12 - e12 + e22, tiny));
  const v4 away1 = from - e1 * on1, away2 = from - e2 * on2;
  const v4 away3 = from - e1 * (Same(1) - on3) - e2 * on3;
  const f4 dist1 = Dot(away1, away1), dist2 = Dot(away2, away2), dist3 = Dot(away3, away3);
  const f4 second = Less(dist2, dist1), third = Less(dist3, Min(dist1, dist2));
  const v4 foot = from - e1 * (u * scale) - e2 * (v * scale);
  const auto choose = [&](f4 a1, f4 a2, f4 a3, f4 f) {
    return Select(inside, f, Select(third, a3, Select(second, a2, a1)));
  };
  return {choose(away1.x, away2.x, away3.x, foot.x), choose(away1.y, away2.y, away3.y, foot.y),
          choose(away1.z, away2.z, away3.z, foot.z)};
}

struct s_SweepHit {
  float t = 1;       // free part of the move; negative = overlap at the start
  c_Vector3 normal;  // from the obstacle to the sphere
  u32 face = s_FacePacket::NONE;
};

// Moves a sphere against four triangles. It may start up to `slack` inside them: then only a move further in counts as
// a hit. `lanes` are those to test. The lane that improved `hit`, or -1.
int PacketSweep(const s_FacePacket&, int lanes, c_Vector3 center, float radius, float slack, c_Vector3 move,
                s_SweepHit* hit);

class c_FaceTree {
 public:
  std::vector<c_cface> faces;

  void Build(std::vector<c_cface>&& all);
  void Clear() { Build({}); }
  const s_TreeBox& Bound() const { return tree.Bound(); }

  // `sets` says which faces count; `accept(face)` decides about each of them that is met. The nearest one's index or
  // NONE.
  template <class Accept>
  u32 FirstOnLine(c_Vector3 start, c_Vector3 seg, u32 sets, float* t, Accept&& accept) const;
  template <class Accept>
  bool AnyOnLine(c_Vector3 start, c_Vector3 seg, u32 sets, Accept&& accept) const;
  // `hit(face index, t, limit)` for each face on the line, roughly from near to far; it may lower the limit, true ends
  // it.
  template <class Hit>
  void AllOnLine(c_Vector3 start, c_Vector3 seg, u32 sets, float limit, Hit&& hit) const;
  // `touch(face index, away)` for each face in the sphere, away = from its nearest point to the centre; true ends it.
  template <class Touch>
  void InSphere(c_Vector3 center, float radius, u32 sets, Touch&& touch) const;
  // `found(packet, lanes)` for the faces whose own box touches the box.
  template <class Found>
  void InBox(const s_TreeBox& box, u32 sets, Found&& found) const;
  template <class Accept>
  void Sweep(c_Vector3 center, float radius, float slack, c_Vector3 move, u32 sets, s_SweepHit* hit,
             Accept&& accept) const;

 private:
  c_BoxTree tree;
  std::vector<s_FacePacket> packets;  // one per leaf
};

template <class Hit>
void c_FaceTree::AllOnLine(c_Vector3 start, c_Vector3 seg, u32 sets, float limit, Hit&& hit) const {
  const v4 s = Same(start), d = Same(seg);
  tree.Line(start, seg, 0, limit, [&](u32 leaf, float& nearest) {
    const s_FacePacket& p = packets[leaf];
    f4 factors;
    int lanes = PacketLine(p, s, d, nearest, factors);
    if (!lanes) return false;
    alignas(16) float t[4];
    Store(t, factors);
    for (lanes &= p.Lanes(sets); lanes; lanes &= lanes - 1) {
      const int i = __builtin_ctz(lanes);
      if (t[i] <= nearest && hit(p.Face(i), t[i], nearest)) return true;
    }
    return false;
  });
}

template <class Accept>
u32 c_FaceTree::FirstOnLine(c_Vector3 start, c_Vector3 seg, u32 sets, float* t, Accept&& accept) const {
  u32 found = s_FacePacket::NONE;
  AllOnLine(start, seg, sets, *t, [&](u32 face, float at, float& limit) {
    // Where two faces lie at one place, the lower index counts, whatever the tree looks like.
    if ((at == limit && found < face) || !accept(faces[face])) return false;
    found = face;
    limit = *t = at;
    return false;
  });
  return found;
}

template <class Accept>
bool c_FaceTree::AnyOnLine(c_Vector3 start, c_Vector3 seg, u32 sets, Accept&& accept) const {
  bool found = false;
  AllOnLine(start, seg, sets, 1, [&](u32 face, float, float&) { return found = accept(faces[face]); });
  return found;
}

template <class Touch>
void c_FaceTree::InSphere(c_Vector3 center, float radius, u32 sets, Touch&& touch) const {
  const v4 c = Same(center);
  const f4 reach = Same(radius * radius);
  tree.Sphere(center, radius, [&](u32 leaf) {
    const s_FacePacket& p = packets[leaf];
    const v4 away = PacketAway(p, c - Load(p.corner));
    int lanes = Bits(NotAbove(Dot(away, away), reach));
    if (!lanes) return false;
    for (lanes &= p.Lanes(sets); lanes; lanes &= lanes - 1) {
      const int i = __builtin_ctz(lanes);
      if (touch(p.Face(i), c_Vector3(away.x[i], away.y[i], away.z[i]))) return true;
    }
    return false;
  });
}

template <class Found>
void c_FaceTree::InBox(const s_TreeBox& box, u32 sets, Found&& found) const {
  const v4 lo = Same(box.lo), hi = Same(box.hi);
  tree.Box(box, [&](u32 leaf) {
    const s_FacePacket& p = packets[leaf];
    const v4 a = Load(p.corner), b = a + Load(p.edge1), c = a + Load(p.edge2);
    const auto meets = [](f4 p1, f4 p2, f4 p3, f4 l, f4 h) {
      return Both(NotAbove(Min(p1, Min(p2, p3)), h), NotAbove(l, Max(p1, Max(p2, p3))));
    };
    const int lanes = Bits(Both(Both(meets(a.x, b.x, c.x, lo.x, hi.x), meets(a.y, b.y, c.y, lo.y, hi.y)),
                                meets(a.z, b.z, c.z, lo.z, hi.z))) &
                      p.Lanes(sets);
    if (lanes) found(p, lanes);
    return false;
  });
}

template <class Accept>
void c_FaceTree::Sweep(c_Vector3 center, float radius, float slack, c_Vector3 move, u32 sets, s_SweepHit* hit,
                       Accept&& accept) const {
  tree.Line(center, move, radius, hit->t, [&](u32 leaf, float& limit) {
    const s_FacePacket& p = packets[leaf];
    for (int lanes = p.Lanes(sets); lanes;) {
      s_SweepHit found = *hit;
      const int lane = PacketSweep(p, lanes, center, radius, slack, move, &found);
      if (lane < 0) break;
      if (accept(faces[found.face])) {
        *hit = found;
        limit = found.t;
        break;
      }
      lanes &= ~(1 << lane);
    }
    return hit->t < 0;
  });
}
