// What light each vertex gets: scene light, sun and the lights that reach an object.
#pragma once

#include <span>
#include <vector>

#include "base/box.h"
#include "base/math.h"
#include "base/types.h"

class I3D_obj;
struct I3D_mesh;
struct c_SPO_Sector;
struct s_I3D_LightExt;
struct c_SPO_Walker;
struct s_lig_light;
struct s_lig_scene_lighting;

struct s_ShadeLight {                   // a light in world space
  const s_I3D_LightExt* ext = nullptr;  // its rooms; the light itself may be gone before the next frame
  c_Vector3 pos, dir;
  c_Vector3 colour;
  float radius = 0, constant = 1, linear = 0;
  float cos_outer = -1, cos_inner = -1;  // of the cone; -1 shines all around
  bool lasting = true;                   // unlike the lights of a moment
};

using t_Lamps = std::span<const s_ShadeLight* const>;

// The lights of this frame: those of the scene, then those of a moment.
void SHD_ClearLights();
void SHD_AddLight(const s_lig_light*, bool lasting);
void SHD_AddMomentLights();

s_sphere SHD_WorldSphere(const I3D_obj&, const c_Matrix& world);
// Which of the frame's lights reach the sphere; the first ones when there are more than `max`.
u32 SHD_Reaching(const s_sphere&, const I3D_obj*, const s_ShadeLight** out, u32 max);

c_Vector3 SHD_At(const s_ShadeLight&, const c_Vector3& point, const c_Vector3& normal);
// Leaves and dust have the colours of a day. Where less light falls on them than on a dull one, they are dimmer.
c_Vector3 SHD_ShareOfDay(const c_Vector3& point, t_Lamps reaching);
// What is drawn of an object: its own mesh and light, or finer ones.
struct s_ShownMesh {
  const I3D_mesh* mesh = nullptr;
  const std::vector<u32>* baked = nullptr;
};
// Light of every vertex, item after item, as the renderer takes it.
void SHD_Object(const I3D_obj&, const s_ShownMesh&, const c_Matrix& world, std::vector<u32>* out);
u32 SHD_Pack(const c_Vector3& light);
// Baked light says in its uppermost byte how much of the lamps' light is in it; the lamps add the rest.
constexpr u32 SHD_WITHOUT_LAMPS = 0x00FFFFFF;
s_lig_scene_lighting SHD_SceneLight(const c_SPO_Sector*);  // the sector's own light, else the scene's
s_lig_scene_lighting SHD_LightOn(const I3D_obj&, const s_lig_scene_lighting& outside);  // in its sector; unit direction
bool SHD_HelpLightOn();

// Light comes through open holes near by: up to half of it is that of the room behind, null for the open air.
struct s_LightFromBehind {
  const c_SPO_Sector* sector = nullptr;
  float share = 0;
};
u32 SHD_GetLightFromBehind(const c_SPO_Walker&, s_LightFromBehind* out, u32 most);
