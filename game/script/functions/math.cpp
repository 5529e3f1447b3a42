/*
 * Gives scripts arithmetic, vector geometry, tests against boxes, spheres and areas, a look at the
 * camera, and a line test against the level. The functions keep no state of their own: they read
 * what the script points at, and the camera and collision ones ask the engine. Null pointers are
 * answered with 0 or leave the output alone. SC_TestCollisions is the longest path: it turns the
 * script's record into an engine query and lets Tell translate the first hit back. SC_MathRows
 * lists everything for the script binding.
 */
#include "game/script/functions/math.h"

#include <algorithm>
#include <cmath>

#include "base/random.h"
#include "engine/physics/bodies.h"
#include "engine/physics/geometry.h"
#include "engine/render/scene_draw.h"
#include "engine/scene/node.h"
#include "engine/script/script.h"
#include "game/characters/camera/camera.h"
#include "game/level/physics/line_collide.h"
#include "game/script/functions/rows.h"

int SC_rand() { return crt_rand(); }
float SC_frnd(float range) { return GAM_FRandSym(range); }
float SC_sqrt(float x) { return std::sqrt(x); }
float SC_fmod(float x, float y) { return std::fmod(x, y); }
float SC_absr(float x) { return std::fabs(x); }
float SC_sin(float x) { return std::sin(x); }
float SC_cos(float x) { return std::cos(x); }
float SC_atan2(float y, float x) { return std::atan2(y, x); }

// ---- vectors; a missing one makes the answer 0 ----

float SC_GetLineDist(const c_Vector3* point, const c_Vector3* a, const c_Vector3* b) {
  if (!point || !a || !b) return 0;
  // The helper wants the segment as a start and a vector, not as two end points. For a line from
  // (0,0,0) to (10,0,0) and the point (5,3,0), the nearest point is (5,0,0) and the distance 3.
  const c_Vector3 segment = *b - *a;
  c_Vector3 nearest;
  CALC_NearestPointLineSegment(point, a, &segment, &nearest);
  return (*point - nearest).Length();
}

float SC_GetLineDistXY(const c_Vector3* point, const c_Vector3* a, const c_Vector3* b) {
  if (!point || !a || !b) return 0;
  // All three heights become 0, so only the distance on the map is left: a point 100 above the
  // line and 3 beside it is 3 away. The pointers are read here, so the null test has to come
  // first.
  const c_Vector3 flat[] = {{point->x, point->y, 0}, {a->x, a->y, 0}, {b->x, b->y, 0}};
  return SC_GetLineDist(&flat[0], &flat[1], &flat[2]);
}

float SC_GetLineSegLineSegDist2(const c_Vector3* a1, const c_Vector3* a2, const c_Vector3* b1, const c_Vector3* b2) {
  // A missing end point gives 0, which looks the same as two segments that touch.
  return a1 && a2 && b1 && b2 ? CALC_LineSegLineSegDist2(a1, a2, b1, b2) : 0;
}

int SC_IsNear2D(const c_Vector3* a, const c_Vector3* b, float distance) {
  if (!a || !b) return 0;
  const float dx = a->x - b->x, dy = a->y - b->y;
  // Squares are compared to spare the root. The limit itself is not near: 3 and 4 apart with a
  // distance of 5 gives 25 < 25, which is false. Height plays no part, unlike in SC_IsNear3D.
  return dx * dx + dy * dy < distance * distance;
}
int SC_IsNear3D(const c_Vector3* a, const c_Vector3* b, float distance) {
  return a && b && (*a - *b).Length2() < distance * distance;
}

float SC_2VectorsDist(const c_Vector3* a, const c_Vector3* b) { return a && b ? (*a - *b).Length() : 0; }
float SC_VectorLen(const c_Vector3* vector) { return vector ? vector->Length() : 0; }
float SC_VectorLen2(const c_Vector3* vector) { return vector ? vector->Length2() : 0; }

void SC_VectorNormalize(c_Vector3* vector) {
  const float length = SC_VectorLen(vector);
  // Does two jobs: it avoids dividing by 0, and since SC_VectorLen answers 0 for null, it also
  // keeps a missing vector from being written. (3,0,4) has length 5 and becomes (0.6,0,0.8).
  if (length > 0) *vector = *vector * (1 / length);
}

void SC_Math_RotateVector(const c_Vector3* vector, const float* quaternion, c_Vector3* out) {
  // The script's signature says only *float, which promises no length, so all 16 bytes are checked
  // for. SC_Math_EulerToQuaternion has the 4 in its signature.
  const bool whole = quaternion && SCR_Room(quaternion) >= 4 * sizeof(float);
  if (vector && whole && out) COM_Tesmor_RotateVector(vector, quaternion, out);
}

void SC_Math_EulerToQuaternion(const c_Vector3* angles, float* quaternion) {
  if (angles && quaternion) COM_Tesmor_EulerXYZAnglesToQuaternion(angles->x, angles->y, angles->z, quaternion);
}

// ---- boxes and areas ----

int SC_BoxOriented_ColPoint(const c_BoxOriented* box, const c_Vector3* point) {
  return box && point && box->ColPoint(*point);
}
int SC_BoxOriented_ColLine(const c_BoxOriented* box, const c_Vector3* from, const c_Vector3* to) {
  return box && from && to && box->ColLine(*from, *to);
}
int SC_BoxOriented_ColSphere(const c_BoxOriented* box, const s_sphere* sphere) {
  return box && sphere && box->ColSphere(*sphere);
}

// An area is the union of its spheres and boxes: one that holds the point is enough, and the
// search stops there. A missing list is skipped, so an area may have only spheres or only boxes. A
// point exactly on a sphere's surface is outside.
int SC_Area_IsPointInside(const s_SC_Area* area, const c_Vector3* point) {
  if (!area || !point) return 0;
  const auto in_sphere = [&](const s_sphere& s) { return (*point - s.center).Length2() < s.radius * s.radius; };
  const auto in_box = [&](const c_BoxOriented& box) { return box.ColPoint(*point); };
  return (area->spheres && std::any_of(area->spheres, area->spheres + area->nSpheres, in_sphere)) ||
         (area->boxes && std::any_of(area->boxes, area->boxes + area->nBoxes, in_box));
}

// ---- camera ----

void SC_GetCameraPos(c_Vector3* out) {
  // Without a driver `out` keeps its old value, whereas SC_GetScreenRes writes 0 in that case.
  if (!out || !I3D_driver) return;
  I3D_CameraProp camera;
  I3D_driver->GetCamera(&camera);
  *out = camera.pos;
}

int SC_SphereIsVisible(const s_sphere* sphere) { return sphere && REN_sphere_visible(sphere); }
// This and SC_GetPCZoom read the camera last stored in GAM_last_camera, not the driver's, which
// SC_GetCameraPos asks.
float SC_GetVisibility() { return GAM_last_camera.far_; }
float SC_GetPCZoom() { return GAM_last_camera.dist_scale; }

// ---- what a line hits ----

enum : u32 { TEST_NO_GEOMETRY = 1, TEST_NO_WATER = 2, TEST_NO_PHYSICS = 4 };
// Scripts see these as the numbers 0 to 3 in `hit`, so the order must not change.
enum : u32 { HIT_NOTHING, HIT_GEOMETRY, HIT_WATER, HIT_PHYSICS };

static u32 MaterialCode(const c_COM_ColMat* material) { return material ? material->code : 0; }

// False: nothing that a script is told of.
static bool Tell(const s_COM_COL_info_col& hit, s_SC_TestCollisions* out) {
  // Translates the engine's kind of hit into the script's. Node and mass are filled in for physics
  // alone; for other hits they keep what the script had there.
  switch (hit.kind) {
    case GAM_COL_HIT_GEOMETRY:
    case GAM_COL_HIT_WATER:
      out->hit = hit.kind == GAM_COL_HIT_WATER ? HIT_WATER : HIT_GEOMETRY;
      out->material = hit.face ? MaterialCode(hit.face->mat) : 0;
      break;
    case GAM_COL_HIT_SPHERE:
      // Scripts have no kind of their own for spheres, so they pass as geometry. The material
      // stays at the 0 that SC_TestCollisions has set.
      out->hit = HIT_GEOMETRY;
      break;
    case GAM_COL_HIT_PHYSICS:
      out->hit = HIT_PHYSICS;
      out->nod = hit.nod;
      out->mass = hit.nod && hit.nod->phs ? hit.nod->phs->mass : 0;
      // A material begins with its groups.
      out->material = MaterialCode(reinterpret_cast<const c_COM_ColMat*>(hit.groups));
      break;
    default:
      // The record's `hit` is not touched, so it still says HIT_NOTHING.
      return false;
  }
  // The engine's factor is handed over as it is, not multiplied by the segment's length.
  out->distance = hit.factor;
  return true;
}

// The first hit counts alone; characters let the line pass.
int SC_TestCollisions(s_SC_TestCollisions* test) {
  if (!test) return 0;
  constexpr u32 RESULTS = 64;
  s_COM_COL_info_col results[RESULTS];
  s_GAM_COL_LineCollide query;
  // The script's flags say what to leave out and the query's say what to include, hence the
  // negations. Flags 0 tests everything; flags 3, without geometry and water, leaves only physics.
  if (!(test->flags & TEST_NO_GEOMETRY)) query.flags |= COLF_GEOMETRY;
  if (!(test->flags & TEST_NO_WATER)) query.flags |= COLF_WATER;
  if (!(test->flags & TEST_NO_PHYSICS)) query.flags |= COLF_PHYSICS | COLF_PHYSICS_SYNC;
  // The query points into the script's own record, so start and segment must not change until it
  // has run.
  query.start = &test->start;
  query.segment = &test->segment;
  query.capacity = RESULTS;
  query.player_tolerance = 0;
  query.budget = 30;
  query.results = results;
  // Cleared before the query, so that a script which uses its record again does not read the last
  // answer when nothing is hit.
  test->material = 0;
  test->hit = HIT_NOTHING;
  // The order matters: results[0] holds something only if the query succeeded and counted at least
  // one hit.
  return GAM_COL_GetLineCollide(&query) && query.count && Tell(results[0], test);
}

t_SC_Rows SC_MathRows() {
  // rand, sqrt, sin and their like go by their plain names in scripts. SC_VectorNormalize stands
  // here under two signatures that lead to the same function, which changes the vector in place.
  static const s_SCR_Row rows[] = {
      SCR_ROW("SC_GetLineDist(*c_Vector3,*c_Vector3,*c_Vector3)float", SC_GetLineDist),
      SCR_ROW("SC_GetLineDistXY(*c_Vector3,*c_Vector3,*c_Vector3)float", SC_GetLineDistXY),
      SCR_ROW("SC_IsNear2D(*c_Vector3,*c_Vector3,float)int", SC_IsNear2D),
      SCR_ROW("SC_IsNear3D(*c_Vector3,*c_Vector3,float)int", SC_IsNear3D),
      SCR_ROW("SC_2VectorsDist(*c_Vector3,*c_Vector3)float", SC_2VectorsDist),
      SCR_ROW("SC_VectorLen(*c_Vector3)float", SC_VectorLen),
      SCR_ROW("SC_VectorLen2(*c_Vector3)float", SC_VectorLen2),
      SCR_ROW("SC_VectorNormalize(*c_Vector3)void", SC_VectorNormalize),
      SCR_ROW("SC_GetLineSegLineSegDist2(*c_Vector3,*c_Vector3,*c_Vector3,*c_Vector3)float", SC_GetLineSegLineSegDist2),
      SCR_ROW("SC_VectorNormalize(*c_Vector3)c_Vector3", SC_VectorNormalize),
      SCR_ROW("rand(void)int", SC_rand),
      SCR_ROW("frnd(float)float", SC_frnd),
      SCR_ROW("sqrt(float)float", SC_sqrt),
      SCR_ROW("fmod(float,float)float", SC_fmod),
      SCR_ROW("absr(float)float", SC_absr),
      SCR_ROW("sin(float)float", SC_sin),
      SCR_ROW("cos(float)float", SC_cos),
      SCR_ROW("atan2(float,float)float", SC_atan2),
      SCR_ROW("SC_Math_RotateVector(*c_Vector3,*float,*c_Vector3)void", SC_Math_RotateVector),
      SCR_ROW("SC_Math_EulerToQuaternion(*c_Vector3,[4]float)void", SC_Math_EulerToQuaternion),
      SCR_ROW("SC_GetCameraPos(*c_Vector3)void", SC_GetCameraPos),
      SCR_ROW("SC_BoxOriented_ColPoint(*c_BoxOriented,*c_Vector3)int", SC_BoxOriented_ColPoint),
      SCR_ROW("SC_BoxOriented_ColLine(*c_BoxOriented,*c_Vector3,*c_Vector3)int", SC_BoxOriented_ColLine),
      SCR_ROW("SC_BoxOriented_ColSphere(*c_BoxOriented,*s_sphere)int", SC_BoxOriented_ColSphere),
      SCR_ROW("SC_Area_IsPointInside(*s_SC_Area,*c_Vector3)int", SC_Area_IsPointInside),
      SCR_ROW("SC_SphereIsVisible(*s_sphere)int", SC_SphereIsVisible),
      SCR_ROW("SC_GetVisibility(void)float", SC_GetVisibility),
      SCR_ROW("SC_GetPCZoom(void)float", SC_GetPCZoom),
      SCR_ROW("SC_TestCollisions(*s_SC_TestCollisions)int", SC_TestCollisions),
  };
  return rows;
}
