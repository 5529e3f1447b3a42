// Search tree over boxes that move: each entry sits in a box somewhat larger than itself, so that small moves cost
// nothing.
#pragma once

#include <vector>

#include "engine/physics/box_tree.h"

struct TesmorBody;

class c_BodyTree {
 public:
  static constexpr u32 NONE = ~0u;

  u32 Insert(const s_TreeBox& box, TesmorBody* body);
  void Remove(u32 leaf);
  void Move(u32 leaf, const s_TreeBox& box);
  void Clear() { nodes.clear(), root = free = NONE; }

  // `found(body)` for each whose large box meets the query.
  template <class Found>
  void Box(const s_TreeBox& box, Found&& found) const;
  template <class Found>
  void Line(c_Vector3 start, c_Vector3 seg, float grow, Found&& found) const;

 private:
  struct s_Node {
    s_TreeBox box;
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
    if (n.body)
      found(n.body);
    else
      stack[size++] = n.child[1], stack[size++] = n.child[0];
  }
}

template <class Found>
void c_BodyTree::Box(const s_TreeBox& box, Found&& found) const {
  Walk([&](const s_TreeBox& b) { return Meets(b, box); }, found);
}

template <class Found>
void c_BodyTree::Line(c_Vector3 start, c_Vector3 seg, float grow, Found&& found) const {
  // Separating axes of a line and a box: the three axes and their products with the line.
  const c_Vector3 middle = start + seg * 0.5f, half = seg * 0.5f;
  const c_Vector3 reach{std::fabs(half.x), std::fabs(half.y), std::fabs(half.z)};
  Walk(
      [&](const s_TreeBox& b) {
        const c_Vector3 size = (b.hi - b.lo) * 0.5f + c_Vector3(grow, grow, grow);
        const c_Vector3 to = middle - (b.hi + b.lo) * 0.5f;
        if (std::fabs(to.x) > size.x + reach.x || std::fabs(to.y) > size.y + reach.y ||
            std::fabs(to.z) > size.z + reach.z)
          return false;
        const float tiny = 1e-4f;
        return std::fabs(to.y * half.z - to.z * half.y) <= size.y * reach.z + size.z * reach.y + tiny &&
               std::fabs(to.z * half.x - to.x * half.z) <= size.z * reach.x + size.x * reach.z + tiny &&
               std::fabs(to.x * half.y - to.y * half.x) <= size.x * reach.y + size.y * reach.x + tiny;
      },
      found);
}
