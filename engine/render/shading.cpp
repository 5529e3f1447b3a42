/*
 * Turns the lights of a frame into one packed colour for each mesh corner. SHD_AddLight fills
 * frame_lights after SHD_ClearLights; SHD_Reaching then hands out pointers into that list, so
 * adding or clearing while they are in use leaves them dangling. SHD_Object joins the scene's
 * light, adjusted for the object's sector, with baked colours and the lamps in reach, and packs
 * the sum. Unlit objects that are dark at night go through SHD_ShareOfDay instead, which needs no
 * normals.
 */
#include "engine/render/shading.h"

#include <algorithm>
#include <array>

#include "engine/core/profiler.h"
#include "engine/render/i3d_driver.h"
#include "engine/render/lighting.h"
#include "engine/render/scene_draw.h"
#include "engine/render/sectors.h"
#include "engine/scene/node.h"

namespace {

std::vector<s_ShadeLight> frame_lights;
constexpr u32 MOST_LIGHTS = 12;  // for one object

// An object with neither sector links nor a walker cannot be placed in a room, so it takes light
// from everywhere. For the others, a light without rooms shines unless its mode is 1, and one with
// rooms needs a match with a linked sector or the walker's.
bool ShinesIn(const s_I3D_LightExt& light, const I3D_obj* obj) {
  if (!obj || (!obj->sectors && !obj->walker)) return true;
  const std::vector<c_SPO_Sector*>& rooms = light.sectors;
  if (rooms.empty()) return light.sector_mode != 1;
  const auto lit = [&](const c_SPO_Sector* s) { return std::find(rooms.begin(), rooms.end(), s) != rooms.end(); };
  for (const s_I3D_obj_seclink* link = obj->sectors; link; link = link->next)
    if (lit(link->sector)) return true;
  return obj->walker && lit(obj->walker->sector);
}

}  // namespace

void SHD_ClearLights() { frame_lights.clear(); }

void SHD_AddLight(const s_lig_light* light, bool lasting) {
  if (!light || !(light->radius > 0)) return;
  s_ShadeLight s;
  s.ext = &LIG_GetExt(light);
  s.lasting = lasting;
  s.pos = light->position;
  s.dir = light->direction;
  if (!(light->flags & LF_OWN_POSITION) && light->pos) {
    const c_Matrix* m = light->pos->GetWorldMatrixPtr();
    s.pos = m->Row(3);
    s.dir = m->Row(0);  // `direction` is in the world already, but does not follow a parent
  }
  s.dir.Normalize();
  s.colour = light->colour;
  s.radius = light->radius;
  s.constant = light->const_f;
  s.linear = light->linear_f;
  if (light->flags & LF_SPOT) {
    s.cos_outer = light->cos_phi;
    // Keeps the two cosines at least 0.001 apart, because SHD_At divides by their difference.
    s.cos_inner = std::max(light->cos_theta, light->cos_phi + 0.001f);
  }
  frame_lights.push_back(s);
}

s_sphere SHD_WorldSphere(const I3D_obj& obj, const c_Matrix& world) {
  s_sphere s;
  if (!obj.mesh) {
    s.center = world.Row(3);
    return s;
  }
  GAM_MAT_TransformPoint(&s.center, obj.mesh->centre, world);
  const float scale2 = std::max({world.Row(0).Length2(), world.Row(1).Length2(), world.Row(2).Length2()});
  s.radius = obj.mesh->radius * std::sqrt(scale2);
  return s;
}

u32 SHD_Reaching(const s_sphere& sphere, const I3D_obj* obj, const s_ShadeLight** out, u32 max) {
  const c_PROF3_SharedScope measured(PROF_DRAW_SECTORS);
  u32 n = 0;
  for (const s_ShadeLight& light : frame_lights) {
    // Tested before writing, so `out` needs room for just `max` entries. Lights beyond that are
    // passed over in the order they were added, not by strength.
    if (n == max) break;
    const float reach = light.radius + sphere.radius;
    if (light.pos.Dist2(sphere.center) < reach * reach && ShinesIn(*light.ext, obj)) out[n++] = &light;
  }
  return n;
}

// Light fades with the square of distance: at half the radius fade is 1 - 0.25 = 0.75, and its
// square leaves 0.5625 of the strength. At the radius it reaches 0, so no edge shows there.
c_Vector3 SHD_At(const s_ShadeLight& light, const c_Vector3& point, const c_Vector3& normal) {
  const c_Vector3 to = light.pos - point;
  const float dist2 = to.Length2(), far2 = light.radius * light.radius;
  if (dist2 >= far2) return {};
  // The small addition keeps the divisions below defined for a point exactly at the light.
  const float dist = std::sqrt(dist2) + 0.0001f;
  const float facing = std::max(to.Dot(normal) / dist * 0.8f + 0.2f, 0.0f);  // the air scatters a little around
  const float fade = 1 - dist2 / far2;
  float strength = facing * fade * fade / std::max(light.constant + light.linear * dist, 0.25f);
  if (light.cos_outer > -1) {
    const float along = -to.Dot(light.dir) / dist;
    // Between the cosines the light falls off evenly: with 0.5 for the outer and 0.9 for the inner
    // one, a point at 0.7 gets half.
    strength *= std::clamp((along - light.cos_outer) / (light.cos_inner - light.cos_outer), 0.0f, 1.0f);
  }
  return light.colour * strength;
}

u32 SHD_Pack(const c_Vector3& light) {
  const auto byte = [](float v) { return static_cast<u32>(std::clamp(v * 128, 0.0f, 255.0f)); };
  return 0xFF000000 | byte(light.x) << 16 | byte(light.y) << 8 | byte(light.z);
}

static c_Vector3 UnpackLight(u32 light) {
  const auto channel = [light](int shift) { return static_cast<float>(light >> shift & 255); };
  return c_Vector3(channel(16), channel(8), channel(0)) * (1.0f / 128);
}

// Takes the light by value and replaces only what the sector switches on. Ambient colour and
// directional light are chosen separately, so a sector may override one and keep the scene's
// other.
static s_lig_scene_lighting InSector(s_lig_scene_lighting light, const c_SPO_Sector* sector) {
  // The world around the rooms follows the scene's light, which the level can change at any time.
  if (!sector || !sector->has_box || !sector->user) return light;
  if (sector->user->light_on) light.colour1 = sector->user->colour1;
  if (sector->user->dir_on) {
    light.dir = sector->user->dir;
    light.colour2 = sector->user->colour2;
  }
  return light;
}

s_lig_scene_lighting SHD_SceneLight(const c_SPO_Sector* sector) {
  s_lig_scene_lighting light;
  COM_REN_GetSceneLighting(&light);
  return InSector(light, sector);
}

// Who walks through a door does not change his colour from one step to the next.
static s_lig_scene_lighting OnWalker(const c_SPO_Walker& walker, const s_lig_scene_lighting& outside) {
  const s_lig_scene_lighting own = InSector(outside, walker.sector);
  s_LightFromBehind holes[4];
  const u32 n = SHD_GetLightFromBehind(walker, holes, std::size(holes));
  // Shares that add up to more than 1 are scaled back: three holes of 0.5 weigh a third each, and
  // the own light cancels out. Below 1 the remainder stays with the walker's sector.
  float sum = 0;
  for (u32 i = 0; i < n; i++) sum += holes[i].share;
  s_lig_scene_lighting light = own;
  for (u32 i = 0; i < n; i++) {
    const s_lig_scene_lighting behind = InSector(outside, holes[i].sector);
    for (auto part : {&s_lig_scene_lighting::colour1, &s_lig_scene_lighting::dir, &s_lig_scene_lighting::colour2})
      light.*part += (behind.*part - own.*part) * (holes[i].share / std::max(sum, 1.0f));
  }
  return light;
}

// A walker goes before sector links, of which only the first counts here. Blending directions in
// OnWalker can shorten them, hence the normalising at the end.
s_lig_scene_lighting SHD_LightOn(const I3D_obj& obj, const s_lig_scene_lighting& outside) {
  s_lig_scene_lighting light =
      obj.walker ? OnWalker(*obj.walker, outside) : InSector(outside, obj.sectors ? obj.sectors->sector : nullptr);
  light.dir.Normalize();
  return light;
}

static c_Vector3 Brightness(const s_lig_scene_lighting& light) { return light.colour1 + light.colour2 * 0.75f; }

c_Vector3 SHD_ShareOfDay(const c_Vector3& point, t_Lamps reaching) {
  constexpr float DULL_DAY = 0.7f;
  const float help = SHD_HelpLightOn() ? 0.6f : 0;
  c_Vector3 light = Brightness(SHD_SceneLight(nullptr)) + c_Vector3(help, help, help);
  for (const s_ShadeLight* lamp : reaching) {
    c_Vector3 to = lamp->pos - point;
    to.Normalize();
    light += SHD_At(*lamp, point, to);
  }
  // An even 0.35 counts as half of a dull day (0.35 / 0.7), and anything from 0.7 up as a full
  // one.
  for (int i = 0; i < 3; i++) light[i] = std::min(light[i] / DULL_DAY, 1.0f);
  return light;
}

static void LightLeaves(const I3D_obj& obj, const I3D_mesh& mesh, const c_Matrix& world, std::vector<u32>* out) {
  std::array<const s_ShadeLight*, MOST_LIGHTS> reaching;
  const u32 n = SHD_Reaching(SHD_WorldSphere(obj, world), &obj, reaching.data(), MOST_LIGHTS);
  if (!n) return out->assign(mesh.CornerCount(), SHD_Pack(SHD_ShareOfDay({}, {})));
  out->clear();
  for (const s_I3D_Item& item : mesh.items)
    for (const c_Vector3& pos : item.pos) {
      c_Vector3 point;
      GAM_MAT_TransformPoint(&point, pos, world);
      out->push_back(SHD_Pack(SHD_ShareOfDay(point, {reaching.data(), n})));
    }
}

// A top byte of 255 means the lamps are baked in fully and gives 0; a top byte of 0 gives 255.
// Anything but 0 counts as true for any_of in SHD_Object.
static u32 MissingLamps(u32 baked) { return 255 - (baked >> 24); }

// How bright the light that a script has brought is beside the scene's own, to which computed light belongs.
static c_Vector3 ShareOfOwnLight(const I3D_obj& obj, const s_lig_scene_lighting& now) {
  constexpr float DARKEST = 0.01f;
  c_Vector3 share(1, 1, 1);
  const s_GAM_SectorUserData* const own = SPO_GetWorldUserData();
  if (!own) return share;
  // Goes through the same SHD_LightOn as `now`, so the sector's light and open holes affect both
  // sides. Where the scene still has the world's own light the quotient is exactly 1, which
  // SHD_Object relies on for its plain copy.
  const c_Vector3 before = Brightness(SHD_LightOn(obj, {own->colour1, own->dir, own->colour2}));
  for (int i = 0; i < 3; i++) share[i] = (Brightness(now)[i] + DARKEST) / (before[i] + DARKEST);
  return share;
}

void SHD_Object(const I3D_obj& obj, const s_ShownMesh& shown, const c_Matrix& world, std::vector<u32>* out) {
  const c_PROF3_SharedScope measured(PROF_DRAW_LIGHTS);
  const size_t total = shown.mesh->CornerCount();
  if (obj.flags & I3D_OBJ_NO_LIGHTING)
    return obj.flags & I3D_OBJ_DARK_AT_NIGHT ? LightLeaves(obj, *shown.mesh, world, out)
                                             : out->assign(total, 0xFF808080);
  out->resize(total);

  std::array<const s_ShadeLight*, MOST_LIGHTS> reaching;
  const s_sphere sphere = SHD_WorldSphere(obj, world);
  u32 n = SHD_Reaching(sphere, &obj, reaching.data(), MOST_LIGHTS);
  const bool baked = shown.baked->size() == total;
  const s_lig_scene_lighting scene = SHD_LightOn(obj, SHD_SceneLight(nullptr));
  const c_Vector3 share = baked ? ShareOfOwnLight(obj, scene) : c_Vector3(1, 1, 1);
  // Lasting lamps are skipped when each corner has them baked in fully. They are needed again
  // where the bake left some out, or where the scene has darkened and computed light is dimmed
  // with it.
  const bool lamps_shine = baked && (share.y < 1 || std::ranges::any_of(*shown.baked, MissingLamps));
  if (baked && !lamps_shine)
    n = static_cast<u32>(
        std::remove_if(reaching.begin(), reaching.begin() + n, [](const s_ShadeLight* l) { return l->lasting; }) -
        reaching.begin());
  if (baked && !lamps_shine && !n && share == c_Vector3(1, 1, 1)) {
    *out = *shown.baked;
    return;
  }

  const c_Vector3 ambient = scene.colour1 * obj.lgt_b, sun = scene.colour2 * obj.lgt_a;
  const c_Vector3 view = REN_Get_REN_camera()->dir;
  const float help = SHD_HelpLightOn() ? 0.6f : 0;
  // Normals are turned only: objects are rarely stretched enough to show it.
  c_Vector3 axis[3] = {world.Row(0), world.Row(1), world.Row(2)};
  for (c_Vector3& a : axis) a.Normalize();
  size_t at = 0;
  for (const s_I3D_Item& item : shown.mesh->items)
    for (size_t i = 0; i < item.pos.size(); i++, at++) {
      const c_Vector3 local = i < item.nrm.size() ? item.nrm[i] : c_Vector3{0, 0, 1};
      const c_Vector3 normal = axis[0] * local.x + axis[1] * local.y + axis[2] * local.z;
      // The sky lights what looks up, so that shaded sides keep their shape.
      c_Vector3 light = ambient * (0.85f + 0.25f * normal.z) + sun * std::max(-normal.Dot(scene.dir), 0.0f);
      if (baked) {
        // What a script takes away dims computed light; what it adds knows no shadows.
        const c_Vector3 computed = UnpackLight((*shown.baked)[at]);
        // At share 0.5 computed light is halved and nothing is added; at 2 it stays whole and half
        // of the fresh light joins it, since 1 - 1 / 2 = 0.5.
        for (int k = 0; k < 3; k++)
          light[k] = computed[k] * std::min(share[k], 1.0f) + light[k] * std::max(1 - 1 / share[k], 0.0f);
      }
      if (help > 0) light += c_Vector3(1, 1, 1) * (help * std::fabs(normal.Dot(view)));
      if (n) {
        c_Vector3 point;
        GAM_MAT_TransformPoint(&point, item.pos[i], world);
        // Lasting lamps fill in only what the bake lacks: a top byte of 255 with a green share of
        // 0.25 lets them in at 0.75. Meshes without baked light take them in full.
        const float missing =
            baked ? std::max(static_cast<float>(MissingLamps((*shown.baked)[at])) / 255, 1 - share.y) : 1;
        for (u32 k = 0; k < n; k++)
          light += SHD_At(*reaching[k], point, normal) * (reaching[k]->lasting ? missing : 1.0f);
      }
      (*out)[at] = SHD_Pack(light);
    }
}
