/*
 * Casts character shadows by projecting a texture onto the geometry near the feet, keeping the
 * resulting triangles and drawing them from there. Init must come first, since it makes the
 * projectors and textures that Release gives back. Draw handles two feet lit by the room's light,
 * DrawProne one blob from straight above. Both fade with fog and distance and store the intensity
 * last shown, by which Draw decides whether kept triangles need new colours.
 */
#include "game/characters/shadows.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "engine/physics/shapes.h"
#include "engine/physics/water.h"
#include "engine/render/projector.h"
#include "engine/render/scene_draw.h"
#include "engine/render/sectors.h"
#include "engine/skeleton/skeleton.h"
#include "game/characters/player.h"

namespace {
constexpr u32 FACES = 30;

s_TEXPROJ* MakeProjector() {
  s_TEXPROJ* projector = COM_TEXPROJ_CteateTextureProjector();
  COM_TEXPROJ_EnableOrtogonalProjection(projector);
  COM_TEXPROJ_DisableLimitAngle(projector);
  COM_TEXPROJ_SetMaxProjectFaces(projector, FACES);
  return projector;
}

// White with the opacity in the top byte; the clamp keeps it from running over. Intensity 1 and a
// third texel value of 0.5 give 127, hence 0x7FFFFFFF.
u32 GetColour(const float* texel, float intensity) {
  return 0xFFFFFF | static_cast<u32>(std::clamp(intensity * texel[2], 0.0f, 1.0f) * 255) << 24;
}

// Reads what the last COM_TEXPROJ_Run left in the projector, so a change of intensity needs no new
// projection. Corners go out as B, A, C, which reverses the winding of A, B, C.
void TakeTriangles(s_TEXPROJ* projector, float intensity, std::vector<s_I3D_VtxWT>* out) {
  out->clear();
  for (const s_TP_Tri* t = COM_TEXPROJ_GetFirstProjectedTriangle(projector); t;
       t = COM_TEXPROJ_GetNextProjectedTriangle(projector)) {
    const auto add = [&](const c_Vector3* vertex, const float* texel) {
      out->push_back({*vertex, GetColour(texel, intensity), texel[0], texel[1]});
    };
    add(COM_TEXPROJ_GetVertex_B(t), COM_TEXPROJ_GetTexel_b(t));
    add(COM_TEXPROJ_GetVertex_A(t), COM_TEXPROJ_GetTexel_a(t));
    add(COM_TEXPROJ_GetVertex_C(t), COM_TEXPROJ_GetTexel_c(t));
  }
}

c_Matrix MakeSpace(const c_Vector3& side, const c_Vector3& second, const c_Vector3& dir, const c_Vector3& origin) {
  c_Matrix space;
  space.SetIdentity();
  space.SetRow(0, side);
  space.SetRow(1, second);
  space.SetRow(2, dir);
  space.SetRow(3, origin);
  return space;
}

void DrawTriangles(const std::vector<s_I3D_VtxWT>& vertices, I3D_TEX texture) {
  if (!vertices.empty())
    I3D_driver->Draw(vertices.data(), static_cast<u32>(vertices.size() / 3), I3D_FMT_WORLD_TEX, I3D_TRIS, texture,
                     I3D_MODE_GROUND);
}

// What fog leaves of a shadow at that squared distance; 0 = nothing.
float GetFade(float distance2, float intensity) {
  // Without water or fog these stay, and their squares exceed the range of float and become
  // infinity: no finite distance reaches the far end, and the fade is 1.
  float nearest = 1e20f, farthest = 1e20f;
  s_I3D_Fog fog;
  if (const void* water = REN_Get_REN_camera()->water) {
    nearest = static_cast<const c_COM_ColMat*>(water)->water[WAT_FOG_START];
    farthest = static_cast<const c_COM_ColMat*>(water)->water[WAT_FOG_END];
  } else if (I3D_driver->GetFog(&fog)) {
    nearest = fog.start;
    farthest = fog.end;
  }
  const float near2 = nearest * nearest, far2 = farthest * farthest;
  if (distance2 >= far2) return 0;
  // Linear in the squared distance: with fog from 10 to 20, a shadow at 15 keeps 1 - (225 - 100) /
  // (400 - 100), about 0.58, of its intensity.
  const float fade = distance2 < near2 ? 1 : 1 - Ratio(distance2 - near2, far2 - near2, 0);
  return std::clamp(fade * intensity, 0.0f, 1.0f);
}

// Takes the light of the first visible room that the character touches, never flatter than a third of a right angle.
bool GetLight(const c_GM_player& player, c_Vector3* out) {
  if (!player.walkers.seen) return false;
  for (c_SPO_Sector* sector : player.walkers.seen->touched) {
    if (!COM_SPO_SectorInteriorIsVisible(sector)) continue;
    const s_GAM_SectorUserData* data = SPO_GetSectorUserData(sector);
    if (!data || !data->dir_on) continue;
    *out = data->dir;
    out->Normalize();
    // The level direction is brought to length 1 first, so the slope becomes 0.64 down for 1
    // along: (1, 0, 0) ends as about (0.84, 0, -0.54).
    if (out->z > -0.64f) {
      out->z = 0;
      out->Normalize();
      out->z = -0.64f;
      out->Normalize();
    }
    return true;
  }
  return false;
}

bool GetFoot(const c_GM_player& player, u32 foot_bone, u32 toe_bone, c_Vector3* out) {
  c_Vector3 foot, toe;
  if (!player.GetWorldBonePos(foot_bone, &foot) || !player.GetWorldBonePos(toe_bone, &toe)) return false;
  if (toe.z > REN_Get_REN_camera()->pos.z) return false;
  *out = {(foot.x + toe.x) * 0.5f, (foot.y + toe.y) * 0.5f, toe.z};
  return true;
}
}  // namespace

void s_GM_pl_shadow::Update(const c_Vector3* new_light, const c_Vector3* new_pos, float threshold, float intensity,
                            float height) {
  if (!new_light || !new_pos) return vertices.clear();
  // No new projection while light and foot have barely moved; the distances are squared, so 1e-6
  // means 0.001. The kept triangles still have their old intensity then, which Draw corrects by
  // SetIntensity.
  if (!vertices.empty() && light.Dist2(*new_light) < 1e-6f && pos.Dist2(*new_pos) < threshold) return;
  light = *new_light;
  pos = *new_pos;
  c_Vector3 second{0, 0, 1}, side;
  if (std::fabs(light.z) < 0.001f) {
    side = second.Cross(light);
  } else {
    side = {-light.y, light.x, 0};
    // Light from straight above leaves no sideways direction to normalise, so a level axis is set
    // instead.
    if (side.Length2() < 1e-8f) side = {1, 0, 0};
    side.Normalize();
    second = light.Cross(side);
  }
  const float size = std::max(height * std::hypot(light.x, light.y), 0.32f);
  const float reach = -height * light.z * 0.5f;
  const c_Vector3 origin = pos + c_Vector3(0, 0, height * 0.5f) - second * 0.1f;
  const c_Matrix space = MakeSpace(side, second, light, origin);
  COM_TEXPROJ_SetProjectorSpace(projector, &space);
  COM_TEXPROJ_SetProjectorFov(projector, 0.32f, size * 0.5f);
  COM_TEXPROJ_SetAlphaDistance(projector, 0);
  // With height 1.8 and light (0.6, 0, -0.8), size is 1.08 and reach 0.72, so the limit is 1.08 *
  // 1.08 / 1.44 + 0.2 + 0.72 = 1.73.
  COM_TEXPROJ_SetProjectorMaxProjectionDistance(projector, Ratio(size * size, 2 * reach, 0) + 0.2f + reach);
  COM_TEXPROJ_Run(projector);
  TakeTriangles(projector, intensity, &vertices);
}

void s_GM_pl_shadow::SetIntensity(float intensity) {
  if (!vertices.empty()) TakeTriangles(projector, intensity, &vertices);
}

// Projects on every call, without the test for movement that the feet have.
void s_GM_pl_shadow2::Update(const c_Vector3& pos, const c_Vector3& dir, float intensity) {
  const c_Vector3 down{0, 0, -1};
  const c_Matrix space = MakeSpace(dir, down.Cross(dir), down, pos);
  COM_TEXPROJ_SetProjectorSpace(projector, &space);
  COM_TEXPROJ_Run(projector);
  TakeTriangles(projector, intensity, &vertices);
}

void s_GM_pl_shadow2::SetIntensity(float intensity) {
  if (!vertices.empty()) TakeTriangles(projector, intensity, &vertices);
}

void s_GM_pl_shadows::Init(c_GM_player* player) {
  owner = player;
  for (s_GM_pl_shadow& shadow : foot) shadow.projector = MakeProjector();
  body.projector = MakeProjector();
  // The body's projector gets its angle and distance once, here; those of the feet depend on light
  // and height and are set in Update.
  COM_TEXPROJ_DisableNearPlaneClipping(body.projector);
  COM_TEXPROJ_SetProjectorFov(body.projector, 0.43f, 0.33f);
  COM_TEXPROJ_SetAlphaDistance(body.projector, 0);
  COM_TEXPROJ_SetProjectorMaxProjectionDistance(body.projector, 0.5f);
  blob = I3D_driver->LoadTexture("g\\textures\\shadows\\stin64.tga");
  foot_texture = I3D_driver->LoadTexture("g\\textures\\shadows\\stin64c.tga");
}

void s_GM_pl_shadows::Release() {
  for (s_GM_pl_shadow& shadow : foot) COM_TEXPROJ_DestroyTextureProjector(shadow.projector);
  COM_TEXPROJ_DestroyTextureProjector(body.projector);
  I3D_driver->ReleaseTexture(blob);
  I3D_driver->ReleaseTexture(foot_texture);
  *this = {};
}

void s_GM_pl_shadows::Draw(float new_intensity, float max_distance, float height) {
  if (!(max_distance > 0)) return;
  const float farthest2 = max_distance * max_distance;
  c_Vector3 place[2], light;
  if (!GetFoot(*owner, SKE_L_FOOT, SKE_L_TOE, &place[0]) || !GetFoot(*owner, SKE_R_FOOT, SKE_R_TOE, &place[1])) return;
  const c_Vector3 camera = REN_Get_REN_camera()->pos;
  const float distance2[2] = {camera.Dist2(place[0]), camera.Dist2(place[1])};
  // The farther foot decides whether anything is drawn, the nearer one how much the fog takes
  // away.
  if (std::max(distance2[0], distance2[1]) > farthest2) return;
  const float shown = GetFade(std::min(distance2[0], distance2[1]), new_intensity);
  if (shown <= 0 || !GetLight(*owner, &light)) return;
  for (u32 i = 0; i < 2; i++) {
    // The tolerance grows with the squared distance, from 0 at the camera to 0.1 at the farthest,
    // so distant feet are projected less often.
    foot[i].Update(&light, &place[i], distance2[i] * 0.1f / farthest2, shown, height);
    if (shown != intensity) foot[i].SetIntensity(shown);
    DrawTriangles(foot[i].vertices, foot_texture);
  }
  // Set after the loop, so that both feet are compared with the same earlier value.
  intensity = shown;
}

void s_GM_pl_shadows::DrawProne(float new_intensity, float max_distance) {
  c_Vector3 left, right;
  if (!(max_distance > 0) || !owner->GetWorldBonePos(SKE_L_FOOT, &left) || !owner->GetWorldBonePos(SKE_R_FOOT, &right))
    return;
  const c_Vector3 place = (left + right) * 0.5f, camera = REN_Get_REN_camera()->pos;
  const float distance2 = camera.Dist2(place);
  if (place.z > camera.z || distance2 > max_distance * max_distance) return;
  const float shown = GetFade(distance2, new_intensity);
  if (shown <= 0) return;
  // Needs no room light; the yaw of the legs just turns the blob.
  body.Update(place, {std::cos(owner->gait.leg_yaw), -std::sin(owner->gait.leg_yaw), 0}, shown);
  DrawTriangles(body.vertices, blob);
  intensity = shown;
}
