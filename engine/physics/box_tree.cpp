/*
 * Builds the four-way tree from the top down. BuildNode has CutInFour split its items into up to
 * four parts, makes leaves of those with four items or fewer and calls itself for the larger ones.
 * A c_Cutter looks for the cheapest border between bins of centres, with the median to fall back
 * on. Items are reordered in place, so that a part is just a range of one array, and leaves copy
 * the indices out of it.
 */
#include "engine/physics/box_tree.h"

#include <cfloat>
#include <span>

#include "engine/core/calling_off.h"

namespace {
constexpr int BINS = 16;
constexpr u32 MEDIAN_DEPTH = 24;  // from here on halves, so that no input makes the tree deep

struct s_Bin {
  f4 lo = Same(FLT_MAX), hi = Same(-FLT_MAX);
  u32 count = 0;
  // Leaves `count` alone: that changes when whole bins are added, so this one also serves where
  // just the bounds are wanted.
  void Add(f4 l, f4 h) {
    lo = Min(lo, l);
    hi = Max(hi, h);
  }
  void Add(const s_Bin& other) {
    Add(other.lo, other.hi);
    count += other.count;
  }
};

float HalfArea(f4 lo, f4 hi) {
  alignas(16) float s[4];
  Store(s, hi - lo);
  return s[0] * s[1] + s[1] * s[2] + s[2] * s[0];
}

// A leaf tests four entries at the price of one.
float Price(const s_Bin& bin) { return HalfArea(bin.lo, bin.hi) * float((bin.count + 3) / 4); }
}  // namespace

struct s_TreeItem {
  f4 lo, hi;  // fourth lanes unused
  // Twice the centre. Bins and medians compare these values with one another, so the factor drops
  // out.
  f4 Center() const { return lo + hi; }
  u32 index;
};

namespace {
struct s_Part {
  s_TreeItem* items = nullptr;
  u32 count = 0;
  f4 lo = Same(FLT_MAX), hi = Same(-FLT_MAX);
};

s_Part Measure(s_TreeItem* first, u32 count) {
  s_Bin all;
  for (u32 i = 0; i < count; i++) all.Add(first[i].lo, first[i].hi);
  return {first, count, all.lo, all.hi};
}

// Cuts a part in two: sorts its items and tells how many belong to the first half.
class c_Cutter {
 public:
  explicit c_Cutter(const s_Part& whole) : part(whole) {
    s_Bin centers;
    for (u32 i = 0; i < part.count; i++) centers.Add(part.items[i].Center(), part.items[i].Center());
    first = centers.lo;
    Store(size, centers.hi - centers.lo);
    alignas(16) float scale[4] = {};
    // Stretches the range of centres to just under BINS, so that the last one falls into bin 15.
    // With a range of 8, an offset of 4 gives 4 * 15.99 / 8 = 7.995, bin 7. An axis without extent
    // gets 0.
    for (int a = 0; a < 3; a++) scale[a] = size[a] > 0 ? (BINS - 0.01f) / size[a] : 0;
    factor = Load(scale);
  }

  // At the cheapest of the bins' borders on all three axes. 0: none of them parts anything.
  u32 CutAtBorder() const {
    const s_Border best = FindBorder();
    if (best.axis < 0) return 0;
    const s_TreeItem* const middle = std::partition(part.items, part.items + part.count, [&](const s_TreeItem& item) {
      return GetBins(item).of[best.axis] <= best.bin;
    });
    return u32(middle - part.items);
  }

  // Works where borders fail, as when the centres coincide: of 9 items 4 go left, whatever their
  // places.
  u32 CutInTheMiddle() const {
    const int a = size[0] >= size[1] && size[0] >= size[2] ? 0 : size[1] >= size[2] ? 1 : 2;
    const auto by_center = [a](const s_TreeItem& l, const s_TreeItem& r) { return l.Center()[a] < r.Center()[a]; };
    std::nth_element(part.items, part.items + part.count / 2, part.items + part.count, by_center);
    return part.count / 2;
  }

 private:
  struct s_Border {
    float price = FLT_MAX;
    int axis = -1, bin = 0;  // the last one before it
  };
  struct s_Bins {
    alignas(16) i32 of[4];
  };

  s_Bins GetBins(const s_TreeItem& item) const {
    s_Bins bins;
    _mm_store_si128(reinterpret_cast<__m128i*>(bins.of), _mm_cvttps_epi32((item.Center() - first) * factor));
    for (i32& bin : bins.of) bin = std::clamp(bin, 0, BINS - 1);
    return bins;
  }

  s_Border FindBorder() const {
    s_Bin bins[3][BINS];
    for (u32 i = 0; i < part.count; i++) {
      const s_TreeItem& item = part.items[i];
      const s_Bins place = GetBins(item);
      for (int a = 0; a < 3; a++) bins[a][place.of[a]].Add({item.lo, item.hi, 1});
    }
    s_Border best;
    for (int a = 0; a < 3; a++)
      if (size[a] > 0) TryBorders(a, bins[a], &best);
    return best;
  }

  // Sums up from the right first, so that right[i] is the price of bins i to 15, then from the
  // left, adding the two at each border. Borders with an empty side are passed over, as they part
  // nothing.
  void TryBorders(int axis, const s_Bin (&bins)[BINS], s_Border* best) const {
    float right[BINS];
    s_Bin sum;
    for (int i = BINS - 1; i > 0; i--) {
      sum.Add(bins[i]);
      right[i] = sum.count ? Price(sum) : 0;
    }
    sum = {};
    for (int i = 0; i + 1 < BINS; i++) {
      sum.Add(bins[i]);
      if (!sum.count || sum.count == part.count) continue;
      const float price = Price(sum) + right[i + 1];
      if (price < best->price) *best = {price, axis, i};
    }
  }

  const s_Part& part;
  f4 first, factor;
  alignas(16) float size[4];
};

// Cuts the widest part in two until there are four, or nothing is left to cut.
u32 CutInFour(s_Part (&parts)[4], u32 depth) {
  u32 used = 1;
  while (used < 4) {
    s_Part* widest = nullptr;
    for (s_Part& part : std::span(parts, used))
      if (part.count > 4 && (!widest || HalfArea(part.lo, part.hi) > HalfArea(widest->lo, widest->hi))) widest = &part;
    if (!widest) break;
    // A copy, because the cutter holds a reference to it and `*widest` is overwritten before the
    // second half is measured.
    const s_Part whole = *widest;
    const c_Cutter cutter(whole);
    // Halving brings a 32-bit count down to four in about 30 levels, which with the 24 before
    // stays under the depth that STACK allows for.
    u32 left = depth < MEDIAN_DEPTH ? cutter.CutAtBorder() : 0;
    if (!left) left = cutter.CutInTheMiddle();
    *widest = Measure(whole.items, left);
    parts[used++] = Measure(whole.items + left, whole.count - left);
  }
  return used;
}
}  // namespace

void c_BoxTree::Build(const s_TreeBox* boxes, u32 count) {
  nodes.clear();
  entries.clear();
  bound = {};
  if (!count) return;
  std::vector<s_TreeItem> items(count);
  s_Bin all;
  for (u32 i = 0; i < count; i++) {
    const auto& b = boxes[i];
    items[i] = {_mm_setr_ps(b.lo.x, b.lo.y, b.lo.z, 0), _mm_setr_ps(b.hi.x, b.hi.y, b.hi.z, 0), i};
    all.Add(items[i].lo, items[i].hi);
  }
  alignas(16) float lo[4], hi[4];
  Store(lo, all.lo);
  Store(hi, all.hi);
  bound = {{lo[0], lo[1], lo[2]}, {hi[0], hi[1], hi[2]}};
  nodes.reserve(count / 6 + 1);
  entries.reserve(count + count / 2);
  BuildNode(items.data(), count, 0);
}

u32 c_BoxTree::MakeLeaf(const s_TreeItem* items, u32 count) {
  const u32 leaf = NumLeaves();
  // Padded to four, so that a leaf's number times four is its place in `entries`.
  for (u32 i = 0; i < 4; i++) entries.push_back(i < count ? items[i].index : NONE);
  return leaf | LEAF;
}

u32 c_BoxTree::BuildNode(s_TreeItem* items, u32 count, u32 depth) {
  constexpr u32 MANY = 1024;
  if (count > MANY && COM_IsCalledOff()) return MakeLeaf(items, 0);  // nobody will ask this tree
  s_Part parts[4] = {Measure(items, count)};
  const u32 used = CutInFour(parts, depth);
  // Taken before the children are built, so that the root is node 0, where the queries start.
  const u32 index = u32(nodes.size());
  nodes.emplace_back();
  for (u32 i = 0; i < 4; i++) {
    const s_Part& part = parts[i];
    // An unused child names leaf 0, but the inverted box of its empty s_Part keeps queries away
    // from it.
    const u32 child = i >= used         ? LEAF
                      : part.count <= 4 ? MakeLeaf(part.items, part.count)
                                        : BuildNode(part.items, part.count, depth + 1);
    // Fetched after the child is built, because that can move `nodes`.
    s_Node& node = nodes[index];
    for (int a = 0; a < 3; a++) {
      node.bound[a][i] = part.lo[a];
      node.bound[a + 3][i] = part.hi[a];
    }
    node.child[i] = child;
  }
  return index;
}
