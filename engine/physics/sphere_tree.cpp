// The search tree over the callers' spheres.
#include "engine/physics/box_tree.h"
#include "engine/physics/geometry.h"

// Search tree over spheres that lie inside the caller's records. Only the address, stride and
// offset are kept, so the records must stay in place while queries run, and spheres that move need
// a new Build. Queries share `found`, so one tree serves one query at a time.
struct c_OctTree {
  c_BoxTree tree;
  u8* records = nullptr;
  u32 stride = 0, offset = 0;
  std::vector<u32> found;  // kept between queries, so that they need no memory

  const s_sphere& Sphere(u32 i) const {
    return *reinterpret_cast<const s_sphere*>(records + size_t(i) * stride + offset);
  }
  void Collect(u32 leaf, auto&& meets) {
    for (int i = 0; i < 4; i++) {
      const u32 record = tree.Entries(leaf)[i];
      if (record != c_BoxTree::NONE && meets(Sphere(record))) found.push_back(record);
    }
  }
  void Give(void** out, u32* count) {
    // In order of the records, whatever way the tree was walked. `count` comes in as the room in
    // `out` and leaves as the number written: records 7, 2, 5 with room for two give 2 and 5.
    std::sort(found.begin(), found.end());
    *count = std::min(*count, u32(found.size()));
    for (u32 i = 0; i < *count; i++) out[i] = records + size_t(found[i]) * stride;
  }
};

c_OctTree* COM_SphTree_New() { return new c_OctTree; }

void COM_SphTree_Release(c_OctTree* t) { delete t; }

float COM_SphTree_GetRootRadius(const c_OctTree* t) {
  return t ? (t->tree.Bound().hi - t->tree.Bound().lo).Length() * 0.5f : 0;
}

void COM_SphTree_Build(c_OctTree* t, void* records, u32 stride, u32 sphere_offset, u32 count) {
  if (!t) return;
  t->records = static_cast<u8*>(records);
  t->stride = stride;
  t->offset = sphere_offset;
  std::vector<s_TreeBox> boxes(count);
  for (u32 i = 0; i < count; i++) {
    const s_sphere& s = t->Sphere(i);
    // A negative radius would swap the box's corners.
    const float r = std::fabs(s.radius);
    boxes[i] = {s.center - c_Vector3(r, r, r), s.center + c_Vector3(r, r, r)};
    // One sum shows a NaN or infinity in any coordinate or the radius; values whose squares
    // overflow are put aside as well.
    const float size = (boxes[i].hi - boxes[i].lo).Length2() + s.center.Length2();
    // No query meets a sphere without a place; it must not reach the tree, whose boxes it would spoil.
    if (!std::isfinite(size)) boxes[i] = {{1e15f, 1e15f, 1e15f}, {1e15f, 1e15f, 1e15f}};
  }
  t->tree.Build(boxes.data(), count);
}

void COM_SphTree_Collide(c_OctTree* t, const s_sphere* s, void** out, u32* count) {
  if (!t) {
    *count = 0;
    return;
  }
  t->found.clear();
  t->tree.Sphere(s->center, s->radius, [&](u32 leaf) {
    t->Collect(leaf, [&](const s_sphere& o) {
      const float reach = o.radius + s->radius;
      // Spheres that just touch count: radii 1 and 2 with centres 3 apart compare 9 with 9.
      return o.center.Dist2(s->center) <= reach * reach;
    });
    return false;
  });
  t->Give(out, count);
}

void COM_SphTree_Collide(c_OctTree* t, const c_Vector3* from, const c_Vector3* to, void** out, u32* count) {
  if (!t) {
    *count = 0;
    return;
  }
  t->found.clear();
  t->tree.Line(*from, *to - *from, 0, 1, [&](u32 leaf, float&) {
    t->Collect(leaf, [&](const s_sphere& o) { return CALC_InterLineGlobe(from, to, &o); });
    return false;
  });
  t->Give(out, count);
}
