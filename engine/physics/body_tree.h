// Search tree over boxes that move: each entry sits in a box somewhat larger than itself, so that small moves cost
// nothing.
#pragma once

#include <vector>

#include "base/types.h"
#include "engine/physics/box_tree.h"

struct TesmorBody;

struct s_WideBox {  // fourth lanes 0
  f4 lo = _mm_setzero_ps(), hi = _mm_setzero_ps();

  s_WideBox() = default;
  s_WideBox(f4 l, f4 h) : lo(l), hi(h) {}
  explicit s_WideBox(const s_TreeBox& b)
      : lo(_mm_setr_ps(b.lo.x, b.lo.y, b.lo.z, 0)), hi(_mm_setr_ps(b.hi.x, b.hi.y, b.hi.z, 0)) {}
  bool Meets(const s_WideBox& b) const { return Bits(Both(NotAbove(lo, b.hi), NotAbove(b.lo, hi))) == 15; }
};

// Whether a line comes within `grow` of boxes: separating axes are the three axes and their products with the line.
struct s_LineTest {
  f4 middle, half, reach, grow;

  s_LineTest(c_Vector3 start, c_Vector3 seg, float distance) {
    const c_Vector3 h = seg * 0.5f, m = start + h;
    middle = _mm_setr_ps(m.x, m.y, m.z, 0);
    half = _mm_setr_ps(h.x, h.y, h.z, 0);
    reach = Size(half);
    grow = _mm_setr_ps(distance, distance, distance, 0);
  }
  static f4 Size(f4 v) { return _mm_andnot_ps(Same(-0.0f), v); }
  static f4 Next(f4 v) { return _mm_shuffle_ps(v, v, _MM_SHUFFLE(3, 0, 2, 1)); }  // y z x
  bool Meets(const s_WideBox& b) const {
    const f4 size = (b.hi - b.lo) * Same(0.5f) + grow, to = middle - (b.hi + b.lo) * Same(0.5f);
    const f4 apart = Less(size + reach, Size(to));
    const f4 across = Size(to * Next(half) - Next(to) * half);
    const f4 room = size * Next(reach) + Next(size) * reach + Same(1e-4f);
    return !Bits(Either(apart, Less(room, across)));
  }
};

class c_BodyTree {
 public:
  static constexpr u32 NONE = ~0u;

  u32 Insert(const s_TreeBox& box, TesmorBody* body);
  void Remove(u32 leaf);
  void Move(u32 leaf, const s_TreeBox& box);
  void Clear() {
    nodes.clear();
    root = free = NONE;
  }

  // `found(body)` for each whose large box meets the query.
  template <class Found>
  void Box(const s_TreeBox& box, Found&& found) const;
  template <class Found>
  void Line(c_Vector3 start, c_Vector3 seg, float grow, Found&& found) const;

 private:
  struct s_Node {
    s_WideBox box;
    u32 parent = NONE;  // the next free one for unused nodes
    u32 child[2] = {NONE, NONE};
    i32 height = 0;
    TesmorBody* body = nullptr;
  };
  u32 Take();
  void Link(u32 leaf);
  void Unlink(u32 leaf);
  void Refresh(u32 node);
  u32 Balance(u32 node);
  template <class Test, class Found>
  void Walk(Test&& test, Found&& found) const;

  std::vector<s_Node> nodes;
  u32 root = NONE, free = NONE;
};

inline bool Meets(const s_TreeBox& a, const s_TreeBox& b) {
  return a.lo.x <= b.hi.x && b.lo.x <= a.hi.x && a.lo.y <= b.hi.y && b.lo.y <= a.hi.y && a.lo.z <= b.hi.z &&
         b.lo.z <= a.hi.z;
}

template <class Test, class Found>
void c_BodyTree::Walk(Test&& test, Found&& found) const {
  if (root == NONE) return;
  u32 stack[128], size = 0;  // the tree is balanced: 128 is more than any number of bodies needs
  stack[size++] = root;
  while (size) {
    const s_Node& n = nodes[stack[--size]];
    if (!test(n.box)) continue;
    if (n.body) {
      found(n.body);
    } else {
      stack[size++] = n.child[1];
      stack[size++] = n.child[0];
    }
  }
}

template <class Found>
void c_BodyTree::Box(const s_TreeBox& box, Found&& found) const {
  const s_WideBox wide(box);
  Walk([&](const s_WideBox& b) { return b.Meets(wide); }, found);
}

template <class Found>
void c_BodyTree::Line(c_Vector3 start, c_Vector3 seg, float grow, Found&& found) const {
  const s_LineTest line(start, seg, grow);
  Walk([&](const s_WideBox& b) { return line.Meets(b); }, found);
}
