/*
 * Keeps bodies in a binary tree of boxes that stays balanced while they move. A body sits in a
 * leaf; an inner node has two children and a box around both. Insert and Move hang a leaf in with
 * Link, Remove and Move take it out with Unlink. Both then climb to the root, where Balance turns
 * a lopsided node and Refresh renews its box and height. Unused nodes form a chain through
 * `parent`, which Take uses up before the vector grows.
 */
#include "engine/physics/body_tree.h"

namespace {
constexpr float MARGIN = 0.1f;

s_WideBox Around(const s_WideBox& a, const s_WideBox& b) { return {Min(a.lo, b.lo), Max(a.hi, b.hi)}; }

// Half the surface, which is enough for comparing: 1 x 2 x 3 gives 2 + 6 + 3 = 11.
float Area(const s_WideBox& b) {
  const f4 s = b.hi - b.lo;
  return s[0] * s[1] + s[1] * s[2] + s[2] * s[0];
}

bool Holds(const s_WideBox& outer, const s_WideBox& b) {
  return Bits(Both(NotAbove(outer.lo, b.lo), NotAbove(b.hi, outer.hi))) == 15;
}

s_WideBox Grown(const s_TreeBox& b) {
  const c_Vector3 m{MARGIN, MARGIN, MARGIN};
  return s_WideBox({b.lo - m, b.hi + m});
}
}  // namespace

u32 c_BodyTree::Take() {
  if (free == NONE) {
    // This can move the whole vector, so no reference into `nodes` may be held across a call.
    nodes.emplace_back();
    return u32(nodes.size() - 1);
  }
  const u32 n = free;
  free = nodes[n].parent;
  nodes[n] = {};
  return n;
}

u32 c_BodyTree::Insert(const s_TreeBox& box, TesmorBody* body) {
  const u32 leaf = Take();
  nodes[leaf].box = Grown(box);
  nodes[leaf].body = body;
  Link(leaf);
  return leaf;
}

void c_BodyTree::Remove(u32 leaf) {
  Unlink(leaf);
  nodes[leaf] = {};
  nodes[leaf].parent = free;
  free = leaf;
}

void c_BodyTree::Move(u32 leaf, const s_TreeBox& box) {
  // A body may drift up to MARGIN from where its box was made before the tree changes. Its leaf
  // index stays the same even then.
  if (Holds(nodes[leaf].box, s_WideBox(box))) return;
  Unlink(leaf);
  nodes[leaf].box = Grown(box);
  Link(leaf);
}

void c_BodyTree::Refresh(u32 n) {
  s_Node& node = nodes[n];
  const s_Node &a = nodes[node.child[0]], &b = nodes[node.child[1]];
  node.box = Around(a.box, b.box);
  node.height = 1 + std::max(a.height, b.height);
}

void c_BodyTree::Link(u32 leaf) {
  if (root == NONE) {
    root = leaf;
    nodes[leaf].parent = NONE;
    return;
  }
  // The way leads down to where the tree grows least.
  u32 n = root;
  const s_WideBox box = nodes[leaf].box;
  while (!nodes[n].body) {
    // `price` is what going down costs: twice the growth of this box, plus the growth of the child
    // or, if that is a leaf, the whole box it would share.
    const float here = Area(Around(nodes[n].box, box)), extra = 2 * (here - Area(nodes[n].box));
    float price[2];
    for (int i = 0; i < 2; i++) {
      const s_Node& c = nodes[nodes[n].child[i]];
      price[i] = Area(Around(c.box, box)) - (c.body ? 0 : Area(c.box)) + extra;
    }
    if (2 * here < price[0] && 2 * here < price[1]) break;
    n = nodes[n].child[price[1] < price[0]];
  }
  const u32 above = nodes[n].parent, pair = Take();
  nodes[pair].parent = above;
  nodes[pair].child[0] = n;
  nodes[pair].child[1] = leaf;
  nodes[n].parent = nodes[leaf].parent = pair;
  if (above == NONE)
    root = pair;
  else
    nodes[above].child[nodes[above].child[1] == n] = pair;
  // From the bottom up, since Balance and Refresh read the heights of the children.
  for (u32 i = pair; i != NONE; i = nodes[i].parent) {
    i = Balance(i);
    Refresh(i);
  }
}

void c_BodyTree::Unlink(u32 leaf) {
  const u32 pair = nodes[leaf].parent;
  if (pair == NONE) {
    root = NONE;
    return;
  }
  const u32 above = nodes[pair].parent, other = nodes[pair].child[nodes[pair].child[0] == leaf];
  nodes[other].parent = above;
  if (above == NONE)
    root = other;
  else
    nodes[above].child[nodes[above].child[1] == pair] = other;
  nodes[pair] = {};
  nodes[pair].parent = free;
  free = pair;
  for (u32 i = above; i != NONE; i = nodes[i].parent) {
    i = Balance(i);
    Refresh(i);
  }
}

// Lifts the deeper grandchild when the sides differ by more than one level. Returns the node that stands here now.
u32 c_BodyTree::Balance(u32 n) {
  if (nodes[n].body) return n;
  // Say the left side has height 0 and the right 2, with grandchildren of 1 and 0: the right child
  // goes up and keeps the first, this node takes the second and gets height 1.
  const i32 lean = nodes[nodes[n].child[1]].height - nodes[nodes[n].child[0]].height;
  if (lean >= -1 && lean <= 1) return n;
  const int heavy = lean > 0;
  const u32 up = nodes[n].child[heavy], above = nodes[n].parent;
  const bool keep = nodes[nodes[up].child[1]].height > nodes[nodes[up].child[0]].height;
  const u32 moved = nodes[up].child[!keep];
  nodes[up].child[!keep] = n;
  nodes[up].parent = above;
  nodes[n].parent = up;
  nodes[n].child[heavy] = moved;
  nodes[moved].parent = n;
  if (above == NONE)
    root = up;
  else
    nodes[above].child[nodes[above].child[1] == n] = up;
  // Just the lowered node; the callers refresh the one that is returned.
  Refresh(n);
  return up;
}
