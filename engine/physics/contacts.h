// Where two shapes touch, or soon will.
#pragma once

#include "engine/physics/solid.h"

struct s_Touch {
  c_Vector3 at;      // on the surface of the second shape
  c_Vector3 normal;  // from the second shape to the first
  float gap = 0;     // below 0 = overlap
  const c_cface* face = nullptr;
};

// All touches of one pair. When there are more than `MOST`, those that lie farthest apart are kept.
struct s_Touches {
  static constexpr u32 ROOM = 64, MOST = 8;
  s_Touch touch[ROOM];
  u32 count = 0;

  void Add(const s_Touch& t) {
    if (count < ROOM) touch[count++] = t;
  }
  void Thin(u32 most, float size);
};

// `reach`: how far apart the shapes may still be.
void TouchSolids(const s_Solid& a, const s_Solid& b, float reach, s_Touches* out);

// Touches of a shape with level faces. Triangles are given one after the other, then `Finish` drops those touches that
// only come from the seams between triangles that lie in one plane.
class c_FaceTouches {
 public:
  c_FaceTouches(const s_Solid& shape, float distance, s_Touches* touches)
      : solid(shape), reach(distance), out(touches), first(touches->count) {}
  void Add(const c_cface& face);
  void Finish();

 private:
  void AddBall(const c_cface& face);
  const s_Solid& solid;
  float reach;
  s_Touches* out;
  u32 first;
  struct s_Plane {
    c_Vector3 n;
    float d;
  } planes[32];
  u32 num_planes = 0;
  u64 edges = 0;  // touches that are not along a triangle's normal, one bit each
};
