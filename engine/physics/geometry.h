// Geometry for everybody: lines, planes, spheres, distances, and a search tree over the caller's own spheres.
// A line is its start and the vector to its end, a ray has a unit direction. A line of length 0 counts as a point.
#pragma once

#include "engine/physics/shapes.h"

// Tree over records of any kind that hold an s_sphere. The records stay where they are until the next Build or Release.
struct c_OctTree;
c_OctTree* COM_SphTree_New();
void COM_SphTree_Release(c_OctTree*);
float COM_SphTree_GetRootRadius(const c_OctTree*);
void COM_SphTree_Build(c_OctTree*, void* records, u32 stride, u32 sphere_offset, u32 count);
// Pointers to the records whose sphere meets the query, in record order; count: room in, number out.
void COM_SphTree_Collide(c_OctTree*, const s_sphere*, void** out, u32* count);
void COM_SphTree_Collide(c_OctTree*, const c_Vector3* from, const c_Vector3* to, void** out, u32* count);

// From both sides; 0 <= t <= 1.
bool CALC_InterLineCface(const c_Vector3* start, const c_Vector3* seg, const c_cface*, float* t);
bool CALC_InterLineGlobe(const c_Vector3* a, const c_Vector3* b, const s_sphere*);  // segment a..b; inside counts
bool CALC_InterLineGlobeOpt(const c_Vector3* start, const c_Vector3* unit_dir, float len, const s_sphere*, float* t);
bool CALC_InterLineSphere(const c_Vector3* start, const c_Vector3* unit_dir, const s_sphere*, float* dist);
float CALC_DistPointPlane(const c_Vector3*, const c_cface*);
// Where on the line the nearest point lies: 0..1 on a segment, any value on an endless line.
float CALC_NearestPointLineSegment(const c_Vector3* p, const c_Vector3* a, const c_Vector3* seg, c_Vector3* out);
float CALC_NearestPointLine(const c_Vector3* p, const c_Vector3* a, const c_Vector3* dir, c_Vector3* out);
// False: the lines are parallel.
bool CALC_NearestLineLine(const c_Vector3* a0, const c_Vector3* a1, const c_Vector3* b0, const c_Vector3* b1, float* ta,
                          float* tb);
float CALC_LineSegLineSegDist2(const c_Vector3* a0, const c_Vector3* a1, const c_Vector3* b0, const c_Vector3* b1);

struct s_VtxUV {
  c_Vector3 pos;
  u32 colour = 0;
  float u = 0, v = 0;
};
// Cuts to u, v in 0..1. Result and `cap` count triangles; there are at most 5.
u32 CALC_CLIP_UV2D(const s_VtxUV tri[3], s_VtxUV* out, u32 cap);
// Distance along the unit direction, FLT_MAX = miss; hit may be null.
float COM_COL_RayFace(const c_Vector3* origin, const c_Vector3* dir, const c_Vector3 corners[3], const c_Vector3* n,
                      c_Vector3* hit);

// Spheres that dim the view: foliage, smoke. The game registers who finds those on a line; null ends it.
struct s_COM_EffSph {
  c_Vector3 pos;
  float radius = 0;
  c_COM_ColMat* mat = nullptr;
  u32 digit = 0;  // 0 clear .. 9 nearly opaque
};
void COM_Register_GAM_GetEffSph(void** (*)(const c_Vector3* from, const c_Vector3* to, u32* count));
