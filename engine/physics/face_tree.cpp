/*
 * Fills the packets that c_FaceTree searches four triangles at a time, and sweeps a sphere against
 * one such packet. Build takes over the faces, sets a box tree over them and lays out the four
 * entries of each leaf as the lanes of one packet, so a leaf's number is also its packet's.
 * PacketSweep is the last stage of c_FaceTree::Sweep, which hands it the best hit so far as the
 * limit to beat.
 */
#include "engine/physics/face_tree.h"

void s_FacePacket::Set(int lane, const c_cface& f, u32 index) {
  const c_Vector3 e1 = f.v[1] - f.v[0], e2 = f.v[2] - f.v[0];
  for (int a = 0; a < 3; a++) {
    corner[a][lane] = f.v[0][a];
    edge1[a][lane] = e1[a];
    edge2[a][lane] = e2[a];
  }
  // A face of neither set counts for both. Set 1 and index 5 give 0x40000005; the index must stay
  // below NONE.
  face[lane] = index | (f.set & 3 ? f.set : 3) << SETS;
}

// Far away, so that no query finds it.
void s_FacePacket::Clear(int lane) {
  for (int a = 0; a < 3; a++) {
    corner[a][lane] = 1e15f;
    edge1[a][lane] = edge2[a][lane] = 0;
  }
  // NONE has no set bits, so Lanes leaves the empty place out whatever sets are asked for.
  face[lane] = NONE;
}

void s_FacePacket::CopyLane(int lane, const s_FacePacket& from, int i) {
  for (int a = 0; a < 3; a++) {
    corner[a][lane] = from.corner[a][i];
    edge1[a][lane] = from.edge1[a][i];
    edge2[a][lane] = from.edge2[a][i];
  }
  face[lane] = from.face[i];
}

// The distance to a convex shape along a straight way is a convex function of the time, so Newton steps from the free
// side come up to the first touch and never pass it.
int PacketSweep(const s_FacePacket& p, int lanes, c_Vector3 center, float radius, float slack, c_Vector3 move,
                s_SweepHit* hit) {
  const v4 from = Same(center) - Load(p.corner), m = Same(move);
  const f4 r = Same(radius), limit = Same(hit->t), zero = _mm_setzero_ps();
  const f4 along = Same(-1e-4f * move.Length());  // slower than this towards the face counts as moving along it
  alignas(16) const u32 bit[4] = {lanes & 1 ? ~0u : 0, lanes & 2 ? ~0u : 0, lanes & 4 ? ~0u : 0, lanes & 8 ? ~0u : 0};
  f4 active = _mm_castsi128_ps(_mm_load_si128(reinterpret_cast<const __m128i*>(bit)));
  f4 t = zero, touched = zero;
  v4 normal = {zero, zero, zero};
  for (int step = 0; step < 24 && Bits(active); step++) {
    const v4 away = PacketAway(p, from + m * t);
    const f4 dist = Root(Dot(away, away));
    const v4 n = away * (Same(1) / Max(dist, Same(1e-12f)));
    const f4 gap = dist - r;
    if (step == 0) {
      const int deep = Bits(Both(active, Less(gap, Same(-slack))));
      if (deep) {
        const int i = __builtin_ctz(deep);
        *hit = {-1, {n.x[i], n.y[i], n.z[i]}, p.Face(i)};
        return i;
      }
    }
    const f4 speed = Dot(n, m);
    // Lanes that move away or along drop out, which lets a sphere that starts within `slack` leave
    // again.
    active = Both(active, Less(speed, along));
    const f4 here = Both(active, NotAbove(gap, Same(1e-4f)));
    touched = Either(touched, here);
    normal = {Select(here, n.x, normal.x), Select(here, n.y, normal.y), Select(here, n.z, normal.z)};
    active = _mm_andnot_ps(here, active);
    // Gap 2 at speed -4 per whole move adds 0.5 to t. The Min keeps lanes that no longer count
    // from dividing by 0.
    t = Select(active, t - gap / Min(speed, Same(-1e-30f)), t);
    active = Both(active, Less(t, limit));
  }
  int best = -1;
  for (int hits = Bits(touched); hits; hits &= hits - 1) {
    const int i = __builtin_ctz(hits);
    // At equal t the lower face index wins, so the result does not hang on the order in the tree.
    if (t[i] > hit->t || (t[i] == hit->t && p.Face(i) > hit->face)) continue;
    *hit = {t[i], {normal.x[i], normal.y[i], normal.z[i]}, p.Face(i)};
    best = i;
  }
  return best;
}

void c_FaceTree::Build(std::vector<c_cface>&& all) {
  faces = std::move(all);
  std::vector<s_TreeBox> boxes(faces.size());
  for (size_t i = 0; i < faces.size(); i++) {
    const auto& v = faces[i].v;
    for (int a = 0; a < 3; a++) {
      boxes[i].lo[a] = std::min({v[0][a], v[1][a], v[2][a]});
      boxes[i].hi[a] = std::max({v[0][a], v[1][a], v[2][a]});
    }
  }
  tree.Build(boxes.data(), u32(boxes.size()));
  packets.assign(tree.NumLeaves(), {});
  for (u32 leaf = 0; leaf < packets.size(); leaf++)
    for (int i = 0; i < 4; i++) {
      const u32 face = tree.Entries(leaf)[i];
      if (face == c_BoxTree::NONE)
        packets[leaf].Clear(i);
      else
        packets[leaf].Set(i, faces[face], face);
    }
}
