// Search tree over boxes that don't move: four children per node, up to four entries per leaf.
#pragma once

#include <algorithm>
#include <vector>

#include "base/types.h"
#include "engine/physics/lanes.h"

struct s_TreeBox {
  c_Vector3 lo, hi;
};

struct s_TreeItem;  // while a tree is built

class c_BoxTree {
 public:
  static constexpr u32 NONE = ~0u;

  void Build(const s_TreeBox* boxes, u32 count);
  u32 NumLeaves() const { return u32(entries.size() / 4); }
  // The four entries of a leaf; unused places hold NONE.
  const u32* Entries(u32 leaf) const { return &entries[leaf * 4]; }
  const s_TreeBox& Bound() const { return bound; }

  // Visits the leaves whose box, grown by `grow`, the line meets before `limit`, nearest first. `leaf(index, limit)`
  // may lower the limit and ends the walk with true.
  template <class Leaf>
  void Line(c_Vector3 start, c_Vector3 seg, float grow, float limit, Leaf&& leaf) const;
  // Visits the leaves with a box that touches the sphere or the box.
  template <class Leaf>
  void Sphere(c_Vector3 center, float radius, Leaf&& leaf) const;
  template <class Leaf>
  void Box(const s_TreeBox& box, Leaf&& leaf) const;

 private:
  static constexpr u32 LEAF = 0x80000000;
  static constexpr u32 STACK = 192;  // Build keeps the depth below 64
  struct alignas(64) s_Node {
    float bound[6][4];  // min x y z, max x y z of the four children
    u32 child[4];       // node, or leaf with the LEAF bit; unused ones have an empty box
  };
  template <class Test, class Leaf>
  void Walk(Test&& test, Leaf&& leaf) const;
  u32 BuildNode(s_TreeItem* items, u32 count, u32 depth);
  u32 MakeLeaf(const s_TreeItem* items, u32 count);

  std::vector<s_Node> nodes;
  std::vector<u32> entries;
  s_TreeBox bound;
};

template <class Leaf>
void c_BoxTree::Line(c_Vector3 start, c_Vector3 seg, float grow, float limit, Leaf&& leaf) const {
  if (nodes.empty()) return;
  const int back[3] = {seg.x < 0, seg.y < 0, seg.z < 0};
  f4 inverse[3], near_start[3], far_start[3];
  for (int a = 0; a < 3; a++) {
    const float d = std::fabs(seg[a]) > 1e-18f ? seg[a] : back[a] ? -1e-18f : 1e-18f;
    const float side = back[a] ? -grow : grow;
    inverse[a] = Same(1 / d);
    near_start[a] = Same(start[a] + side);
    far_start[a] = Same(start[a] - side);
  }
  struct s_Entry {
    float t;
    u32 child;
  } stack[STACK];
  u32 size = 0;
  stack[size++] = {0, 0};
  while (size) {
    const s_Entry entry = stack[--size];
    if (entry.t > limit) continue;
    if (entry.child & LEAF) {
      if (leaf(entry.child & ~LEAF, limit)) return;
      continue;
    }
    const s_Node& node = nodes[entry.child];
    f4 in = _mm_setzero_ps(), out = Same(limit);
    for (int a = 0; a < 3; a++) {
      in = Max((Load(node.bound[a + back[a] * 3]) - near_start[a]) * inverse[a], in);
      out = Min((Load(node.bound[a + 3 - back[a] * 3]) - far_start[a]) * inverse[a], out);
    }
    // The tiny extra keeps rounding from losing boxes without thickness.
    int hits = Bits(NotAbove(in, out * Same(1.000001f)));
    if (!hits) continue;
    alignas(16) float t[4];
    Store(t, in);
    const u32 first = size;
    for (; hits; hits &= hits - 1) {
      const int i = __builtin_ctz(hits);
      u32 place = size++;
      for (; place > first && stack[place - 1].t < t[i]; place--) stack[place] = stack[place - 1];
      stack[place] = {t[i], node.child[i]};
    }
  }
}

template <class Test, class Leaf>
void c_BoxTree::Walk(Test&& test, Leaf&& leaf) const {
  if (nodes.empty()) return;
  u32 stack[STACK], size = 0;
  stack[size++] = 0;
  while (size) {
    const u32 child = stack[--size];
    if (child & LEAF) {
      if (leaf(child & ~LEAF)) return;
      continue;
    }
    const s_Node& node = nodes[child];
    for (int hits = test(node); hits; hits &= hits - 1) stack[size++] = node.child[__builtin_ctz(hits)];
  }
}

template <class Leaf>
void c_BoxTree::Sphere(c_Vector3 center, float radius, Leaf&& leaf) const {
  const v4 c = Same(center);
  const f4 reach = Same(radius * radius), zero = _mm_setzero_ps();
  Walk(
      [&](const s_Node& n) {
        const f4 x = Max(Max(Load(n.bound[0]) - c.x, c.x - Load(n.bound[3])), zero);
        const f4 y = Max(Max(Load(n.bound[1]) - c.y, c.y - Load(n.bound[4])), zero);
        const f4 z = Max(Max(Load(n.bound[2]) - c.z, c.z - Load(n.bound[5])), zero);
        return Bits(NotAbove(x * x + y * y + z * z, reach));
      },
      leaf);
}

template <class Leaf>
void c_BoxTree::Box(const s_TreeBox& box, Leaf&& leaf) const {
  const v4 lo = Same(box.lo), hi = Same(box.hi);
  Walk(
      [&](const s_Node& n) {
        const f4 x = Both(NotAbove(Load(n.bound[0]), hi.x), NotAbove(lo.x, Load(n.bound[3])));
        const f4 y = Both(NotAbove(Load(n.bound[1]), hi.y), NotAbove(lo.y, Load(n.bound[4])));
        const f4 z = Both(NotAbove(Load(n.bound[2]), hi.z), NotAbove(lo.z, Load(n.bound[5])));
        return Bits(Both(Both(x, y), z));
      },
      leaf);
}
