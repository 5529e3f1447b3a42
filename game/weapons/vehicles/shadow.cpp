/*
 * Projects a vehicle's shadow straight down and draws it as textured triangles. The constructor
 * sizes a projector by the body's box; Draw leaves out distant vehicles and calls Project when the
 * vehicle has moved or turned since the last projection. Project keeps the triangles and their
 * alpha, so a parked vehicle is drawn from the stored vertices. These are coloured anew when the
 * alpha differs from the last one used.
 */
#include "game/weapons/vehicles/shadow.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/numbers.h"
#include "engine/physics/bodies.h"
#include "engine/render/projector.h"
#include "engine/render/scene_draw.h"
#include "game/weapons/moving_parts.h"

namespace {
constexpr float SEEN_FROM = 50, MARGIN = 0.15f;  // metres
constexpr float MOVED2 = 0.0001f;
constexpr u32 FACES = 50;

float GetFogFade(float distance2) {
  s_I3D_Fog fog;
  if (!I3D_driver->GetFog(&fog)) return 1;
  const float start2 = fog.start * fog.start, end2 = fog.end * fog.end;
  // Works on squares and so needs no root. With fog from 10 to 50, a distance of 30 gives 1 - 800
  // / 2400, about 0.67, where a linear fade would give 0.5.
  return distance2 <= start2 ? 1 : std::clamp(1 - Ratio(distance2 - start2, end2 - start2, 1), 0.0f, 1.0f);
}

// Leaves out the bush ahead, and the water above a sunken vehicle.
bool LiesBelow(const s_TP_Tri* t, const c_Vector3& vehicle) {
  constexpr float DRAUGHT = 0.3f, STEEPEST = 0.3f;
  const c_Vector3 a = *COM_TEXPROJ_GetVertex_A(t);
  c_Vector3 normal = (*COM_TEXPROJ_GetVertex_B(t) - a).Cross(*COM_TEXPROJ_GetVertex_C(t) - a);
  normal.Normalize();
  // Refuses faces steeper than about 72 degrees, and thereby keeps the division below away from
  // zero. The absolute value makes the winding irrelevant.
  if (std::fabs(normal.z) < STEEPEST) return false;
  const c_Vector3 aside = vehicle - a;
  // This is the height of the triangle's plane at the vehicle's x and y, not of the triangle
  // itself. A level face at 2.0 is kept for a vehicle at 1.8, as 2.0 < 2.1, and left out for one
  // at 1.6.
  return a.z - (normal.x * aside.x + normal.y * aside.y) / normal.z < vehicle.z + DRAUGHT;
}
}  // namespace

c_GM_veh_shadow::c_GM_veh_shadow(s_NOD* vehicle, float height)
    : root(vehicle), reach(height), projector(COM_TEXPROJ_CteateTextureProjector()) {
  c_Vector3 size;
  if (root->phs && root->phs->design) COM_Tesmor_GetBboxSize(root->phs->design, &size);
  COM_TEXPROJ_DisableSortingAndTriangleClipping(projector);
  COM_TEXPROJ_EnableOrtogonalProjection(projector);
  COM_TEXPROJ_DisableLimitAngle(projector);
  COM_TEXPROJ_DisableNearPlaneClipping(projector);
  // Half the box to each side of the centre: a body 2 m wide gives 1 + 0.15.
  COM_TEXPROJ_SetProjectorFov(projector, size.x / 2 + MARGIN, size.y / 2 + MARGIN);
  COM_TEXPROJ_EnableOthoDistaiceSoftAlphaBlending(projector);
  COM_TEXPROJ_SetAlphaDistance(projector, 0);
  COM_TEXPROJ_SetProjectorMaxProjectionDistance(projector, reach);
  COM_TEXPROJ_SetMaxProjectFaces(projector, FACES);
}

c_GM_veh_shadow::~c_GM_veh_shadow() { COM_TEXPROJ_DestroyTextureProjector(projector); }

void c_GM_veh_shadow::Project(const c_Vector3& pos, const c_Vector3& direction) {
  constexpr c_Vector3 DOWN{0, 0, -1};
  last_pos = pos;
  last_direction = direction;
  // Lies outside the normal range of alpha, so Draw sees a change and colours the new vertices,
  // which are added with colour 0.
  last_alpha = 1000;
  c_Matrix space;
  GAM_MAT_FromAxes(direction.Cross(DOWN), direction, DOWN, &space);
  space.SetRow(3, pos);
  COM_TEXPROJ_SetProjectorSpace(projector, &space);
  COM_TEXPROJ_Run(projector);
  vertices.clear();
  texel_alpha.clear();
  const auto add = [this](const c_Vector3* vertex, const float* texel) {
    vertices.push_back({*vertex, 0, texel[0], texel[1]});
    texel_alpha.push_back(texel[2]);
  };
  for (const s_TP_Tri* t = COM_TEXPROJ_GetFirstProjectedTriangle(projector); t;
       t = COM_TEXPROJ_GetNextProjectedTriangle(projector)) {
    // The position passed in is raised by the reach; the test needs that of the vehicle itself.
    if (!LiesBelow(t, pos - c_Vector3(0, 0, reach))) continue;
    // The first two corners change places, which reverses the winding.
    add(COM_TEXPROJ_GetVertex_B(t), COM_TEXPROJ_GetTexel_b(t));
    add(COM_TEXPROJ_GetVertex_A(t), COM_TEXPROJ_GetTexel_a(t));
    add(COM_TEXPROJ_GetVertex_C(t), COM_TEXPROJ_GetTexel_c(t));
  }
}

void c_GM_veh_shadow::Draw(I3D_TEX texture, float alpha) {
  const c_Vector3 pos = GM_PartPos(root);
  const float distance2 = pos.Dist2(REN_Get_REN_camera()->pos);
  if (distance2 > SEEN_FROM * SEEN_FROM) return;
  c_Vector3 direction = GM_PartAxis(root, AXIS_Y);
  // On a slope the shadow keeps to the heading alone, since the projection is vertical.
  direction.z = 0;
  direction.Normalize();
  const c_Vector3 above = pos + c_Vector3(0, 0, reach);
  if (above.Dist2(last_pos) > MOVED2 || direction.Dist2(last_direction) > MOVED2) Project(above, direction);
  alpha *= GetFogFade(distance2);
  if (vertices.empty() || alpha <= 0) return;
  if (std::exchange(last_alpha, alpha) != alpha)
    for (size_t i = 0; i < vertices.size(); i++)
      vertices[i].argb = 0xFFFFFF | static_cast<u32>(std::clamp(alpha * texel_alpha[i], 0.0f, 1.0f) * 255) << 24;
  I3D_driver->Draw(vertices.data(), static_cast<u32>(vertices.size() / 3), I3D_FMT_WORLD_TEX, I3D_TRIS, texture,
                   I3D_MODE_GROUND);
}
