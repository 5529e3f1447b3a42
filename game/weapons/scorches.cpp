// Burnt ground where something has exploded.
#include <utility>

#include "engine/physics/level_faces.h"
#include "engine/render/projector.h"
#include "engine/render/scene_draw.h"
#include "engine/render/scene_view.h"
#include "engine/render/sectors.h"
#include "game/weapons/weapon_system.h"

namespace {

constexpr float GRACE = 8;  // seconds that one stays while somebody looks at it

// A mark outside any sector, or in one without user data, takes the camera's fog; a room with its
// fog off gives an empty one.
s_I3D_Fog GetFog(const c_SPO_Sector* sector) {
  const s_GAM_SectorUserData* const room = sector ? sector->user : nullptr;
  if (!room) return REN_CameraFog();
  if (!room->fog_on) return {};
  // The first 0xFF is shifted up to the top byte: a colour of 1, 0.5, 0 becomes 0xFFFF7F00.
  u32 colour = 0xFF;
  for (int axis = 0; axis < 3; axis++) colour = colour << 8 | static_cast<u32>(room->fog_colour[axis] * 255);
  return {1, colour, room->fog_start, room->fog_end};
}

}  // namespace

void c_GM_WeapSystem::AddScorch(const c_Vector3& center, float radius) {
  if (scorches.size() >= WEAP_SCORCHES) return;
  s_sphere sphere{center, radius};
  c_Vector3 up;
  for (const c_cface* face : COM_TEXPROJ_GetFaces(sphere)) up += face->n;
  up.Normalize();
  // Moves the centre a little off the ground, along the summed normals of the faces around it.
  sphere.center += up * 0.1f;
  // Without burnt faces no mark is made, so each mark has the first vertex that TickScorches
  // reads.
  if (const u32 burnt = COM_ExplMapper_Init(&sphere)) {
    s_GM_ScorchMark& scorch = *scorches.emplace_back(std::make_unique<s_GM_ScorchMark>());
    scorch.vertices.resize(burnt * 3);
    COM_ExplMapper_FillFaces(scorch.vertices.data());
    scorch.sector = COM_SPO_FindSectorFromPoint(&sphere.center);
  }
  COM_ExplMapper_Release();
}

void c_GM_WeapSystem::TickScorches(float dt) {
  for (size_t i = 0; i < scorches.size();) {
    s_GM_ScorchMark& scorch = *scorches[i];
    scorch.life -= dt;
    const s_sphere sphere{scorch.vertices[0].p, 2};
    // A mark whose time runs out in view gets another eight seconds, so it goes only while nobody
    // sees it.
    if (scorch.life <= 0 && REN_sphere_visible(&sphere)) scorch.life = GRACE;
    if (scorch.life > 0) {
      i++;
      continue;
    }
    // The last mark takes the free place, and i stays so that this one gets its turn too.
    std::swap(scorches[i], scorches.back());
    scorches.pop_back();
  }
}

void c_GM_WeapSystem::RenderScorches() {
  for (const auto& scorch : scorches) {
    const s_I3D_Fog fog = GetFog(scorch->sector);
    I3D_driver->SetFog(&fog);
    I3D_driver->DrawMappedFaces(scorch->vertices.data(), static_cast<u32>(scorch->vertices.size() / 3));
  }
  if (scorches.empty()) return;
  const s_I3D_Fog fog = REN_CameraFog();
  I3D_driver->SetFog(&fog);
}
