#include "engine/physics/box_tree.h"

#include <cfloat>

namespace {
constexpr int BINS = 16;
constexpr u32 MEDIAN_DEPTH = 24;  // from here on halves, so that no input makes the tree deep

struct s_Bin {
  f4 lo = Same(FLT_MAX), hi = Same(-FLT_MAX);
  u32 count = 0;
  void Add(f4 l, f4 h) {
    lo = Min(lo, l);
    hi = Max(hi, h);
  }
};

float HalfArea(f4 lo, f4 hi) {
  alignas(16) float s[4];
  Store(s, hi - lo);
  return s[0] * s[1] + s[1] * s[2] + s[2] * s[0];
}

// A leaf tests four entries at the price of one.
float Price(u32 count) { return float((count + 3) / 4); }
}  // namespace

struct c_BoxTree::s_Item {
  f4 lo, hi;  // fourth lanes unused
  f4 Center() const { return lo + hi; }
  u32 index;
};

void c_BoxTree::Build(const s_TreeBox* boxes, u32 count) {
  nodes.clear();
  entries.clear();
  bound = {};
  if (!count) return;
  std::vector<s_Item> items(count);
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

u32 c_BoxTree::MakeLeaf(const s_Item* items, u32 count) {
  const u32 leaf = NumLeaves();
  for (u32 i = 0; i < 4; i++) entries.push_back(i < count ? items[i].index : NONE);
  return leaf | LEAF;
}

u32 c_BoxTree::BuildNode(s_Item* items, u32 count, u32 depth) {
  struct s_Part {
    s_Item* items;
    u32 count;
    f4 lo, hi;
  };
  const auto measure = [](s_Item* first, u32 n) {
    s_Bin all;
    for (u32 i = 0; i < n; i++) all.Add(first[i].lo, first[i].hi);
    return s_Part{first, n, all.lo, all.hi};
  };
  // Where to cut a part: the cheapest of the bins' borders on all three axes, else the middle.
  const auto cut = [&](s_Part& p) -> u32 {
    s_Bin centers;
    for (u32 i = 0; i < p.count; i++) centers.Add(p.items[i].Center(), p.items[i].Center());
    alignas(16) float size[4], scale[4];
    Store(size, centers.hi - centers.lo);
    for (int a = 0; a < 3; a++) scale[a] = size[a] > 0 ? (BINS - 0.01f) / size[a] : 0;
    scale[3] = 0;
    const f4 factor = Load(scale);
    const auto bins_of = [&](const s_Item& item, i32* bin) {
      _mm_store_si128(reinterpret_cast<__m128i*>(bin), _mm_cvttps_epi32((item.Center() - centers.lo) * factor));
    };
    alignas(16) i32 bin[4];
    float best = FLT_MAX;
    int best_axis = -1, best_bin = 0;
    if (depth < MEDIAN_DEPTH) {
      s_Bin bins[3][BINS];
      for (u32 i = 0; i < p.count; i++) {
        bins_of(p.items[i], bin);
        for (int a = 0; a < 3; a++) {
          s_Bin& b = bins[a][std::clamp(bin[a], 0, BINS - 1)];
          b.Add(p.items[i].lo, p.items[i].hi);
          b.count++;
        }
      }
      for (int a = 0; a < 3; a++) {
        if (!(size[a] > 0)) continue;
        float right[BINS];
        s_Bin sum;
        for (int i = BINS - 1; i > 0; i--) {
          sum.Add(bins[a][i].lo, bins[a][i].hi);
          sum.count += bins[a][i].count;
          right[i] = sum.count ? HalfArea(sum.lo, sum.hi) * Price(sum.count) : 0;
        }
        sum = {};
        for (int i = 0; i + 1 < BINS; i++) {
          sum.Add(bins[a][i].lo, bins[a][i].hi);
          sum.count += bins[a][i].count;
          if (!sum.count || sum.count == p.count) continue;
          const float price = HalfArea(sum.lo, sum.hi) * Price(sum.count) + right[i + 1];
          if (price < best) {
            best = price;
            best_axis = a;
            best_bin = i;
          }
        }
      }
    }
    if (best_axis < 0) {
      const int a = size[0] >= size[1] && size[0] >= size[2] ? 0 : size[1] >= size[2] ? 1 : 2;
      const auto by_center = [a](const s_Item& l, const s_Item& r) { return l.Center()[a] < r.Center()[a]; };
      std::nth_element(p.items, p.items + p.count / 2, p.items + p.count, by_center);
      return p.count / 2;
    }
    s_Item* middle = std::partition(p.items, p.items + p.count, [&](const s_Item& item) {
      bins_of(item, bin);
      return std::clamp(bin[best_axis], 0, BINS - 1) <= best_bin;
    });
    return u32(middle - p.items);
  };

  s_Part parts[4] = {measure(items, count)};
  u32 used = 1;
  while (used < 4) {
    int widest = -1;
    float area = -1;
    for (u32 i = 0; i < used; i++)
      if (parts[i].count > 4 && HalfArea(parts[i].lo, parts[i].hi) > area) {
        area = HalfArea(parts[i].lo, parts[i].hi);
        widest = int(i);
      }
    if (widest < 0) break;
    const s_Part whole = parts[widest];
    const u32 left = cut(parts[widest]);
    parts[widest] = measure(whole.items, left);
    parts[used++] = measure(whole.items + left, whole.count - left);
  }

  const u32 index = u32(nodes.size());
  nodes.emplace_back();
  for (u32 i = 0; i < 4; i++) {
    const bool is_used = i < used;
    alignas(16) float lo[4], hi[4];
    Store(lo, is_used ? parts[i].lo : Same(FLT_MAX));
    Store(hi, is_used ? parts[i].hi : Same(-FLT_MAX));
    const u32 child = !is_used              ? LEAF
                      : parts[i].count <= 4 ? MakeLeaf(parts[i].items, parts[i].count)
                                            : BuildNode(parts[i].items, parts[i].count, depth + 1);
    s_Node& node = nodes[index];
    for (int a = 0; a < 3; a++) {
      node.bound[a][i] = lo[a];
      node.bound[a + 3][i] = hi[a];
    }
    node.child[i] = child;
  }
  return index;
}
