// Lines and moving spheres against bodies, for sight, steps, wheels and shots.
#pragma once

#include "engine/physics/world.h"

struct s_BodyHit {
  TesmorBody* body = nullptr;
  float t = 1;
  c_Vector3 normal;  // towards the start
  const c_COM_ColMat* mat = nullptr;
  const c_cface* face = nullptr;  // in node space; null when the shape itself was hit
};

// Nearest point of one body on the line before hit->t. `by_shape`: box or balls instead of the shootable triangles.
bool LineBody(TesmorBody&, c_Vector3 start, c_Vector3 seg, bool by_shape, s_BodyHit* hit);
// The face that was hit, in world space; valid until the next call.
const c_cface* WorldFace(const s_BodyHit&, c_Vector3 at);

template <class Accept>
bool LineBodies(c_Vector3 start, c_Vector3 seg, Accept&& accept, s_BodyHit* hit) {
  TesmorBody* const before = hit->body;
  BodiesOnLine(start, seg, 0, [&](TesmorBody* b) {
    if (accept(*b)) LineBody(*b, start, seg, false, hit);
  });
  return hit->body != before;
}

template <class Accept>
void SweepBodies(const s_sphere& s, float slack, c_Vector3 move, s_SweepHit* hit, Accept&& accept) {
  BodiesOnLine(s.center, move, s.radius, [&](TesmorBody* b) {
    if (!accept(*b)) return;
    for (u32 i = 0; i < b->shape.size() && hit->t >= 0; i++) b->Solid(i).Sweep(s.center, s.radius, slack, move, hit);
  });
}

// `touch(body, normal, depth)` for each that overlaps the sphere; true ends the search.
template <class Accept, class Touch>
void TouchBodies(const s_sphere& s, Accept&& accept, Touch&& touch) {
  const c_Vector3 r{s.radius, s.radius, s.radius};
  bool done = false;
  physics.tree.Box({s.center - r, s.center + r}, [&](TesmorBody* b) {
    if (done || !accept(*b)) return;
    for (u32 i = 0; i < b->shape.size() && !done; i++) {
      c_Vector3 n;
      const float gap = b->Solid(i).Distance(s.center, &n) - s.radius;
      if (gap < 0) done = touch(*b, n, -gap);
    }
  });
}

// The one that carries whoever has such feet; null: the level does, or nothing.
template <class Accept>
const TesmorBody* BodyBelow(const s_sphere& feet, Accept&& accept) {
  constexpr float STEEPEST = 0.5f;  // z of the normal
  const TesmorBody* found = nullptr;
  float best = STEEPEST;
  if (IsPlace(feet.center))
    TouchBodies(feet, accept, [&](const TesmorBody& b, c_Vector3 normal, float) {
      if (normal.z > best) {
        best = normal.z;
        found = &b;
      }
      return false;
    });
  return found;
}
