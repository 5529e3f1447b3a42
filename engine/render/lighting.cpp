/*
 * Keeps the light, fog and drawing switches of the scene, the records that the renderer holds
 * beside lights, and the lights that shine for a moment. A light finds its record by the number in
 * `intern`, and the record points back at it; both must agree before it is used. Moment lights are
 * copied in by COM_ExLight_Add, lose time in COM_ExLights_DoTick and are handed to the shading by
 * SHD_AddMomentLights. All this state belongs to the module, and only the moment lights and their
 * last number are saved here.
 */
#include "engine/render/lighting.h"

#include <algorithm>
#include <deque>

#include "engine/files/block_fields.h"
#include "engine/render/saved_effects.h"
#include "engine/render/shading.h"
#include "engine/scene/node.h"
#include "engine/script/script.h"

namespace {

s_lig_scene_lighting scene_lighting{{0.45f, 0.47f, 0.52f}, {0.4f, 0.5f, -0.77f}, {0.85f, 0.82f, 0.72f}};
s_COM_SceneLightFog scene_fog;
u32 background_fog = 0xFF8FA3B5;
bool help_light = false, all_sectors = false;

// A deque doesn't move its elements when it grows at the end, so pointers and references from
// LIG_MakeExt and LIG_GetExt stay good when more records are added.
std::deque<s_I3D_LightExt> extensions = std::deque<s_I3D_LightExt>(1);  // place 0 holds the defaults

constexpr size_t MOST_MOMENT_LIGHTS = 1000;
struct s_MomentLight {
  u32 id = 0;
  s_lig_light light;
  float left = 0;
  s_SCR_Maker maker{};
};
std::vector<s_MomentLight> moment_lights;
// Saved along with the lights, so that numbers given after loading go on from there and don't meet
// those of loaded lights.
u32 last_light_id = 0;

// Runs when a node is released. The record is reset only if it points back at this light, since a
// copied light carries the same number. The reset also makes the place free, because its `light`
// becomes null.
void ForgetLight(s_NOD* nod) {
  if (nod->kind != NK_LIGHT || !nod->data) return;
  auto* light = static_cast<s_lig_light*>(nod->data);
  if (light->intern < extensions.size() && extensions[light->intern].light == light) extensions[light->intern] = {};
}

float Get(const s_lig_light* light, float s_lig_light::*field) { return light ? light->*field : 0; }
// The setters of single values go through here so that each change also sets LF_CHANGED. A null
// light is ignored.
void Set(s_lig_light* light, float s_lig_light::*field, float v) {
  if (!light) return;
  light->*field = v;
  light->flags |= LF_CHANGED;
}

}  // namespace

void COM_REN_SetSceneLighting(const s_lig_scene_lighting* in) {
  if (in) scene_lighting = *in;
}
void COM_REN_GetSceneLighting(s_lig_scene_lighting* out) { *out = scene_lighting; }
void COM_REN_SetSceneLightFog(const s_COM_SceneLightFog* in) {
  if (in) scene_fog = *in;
}
void COM_REN_GetSceneLightFog(s_COM_SceneLightFog* out) { *out = scene_fog; }
void COM_REN_SetBackgroudFogColor(u32 colour) { background_fog = colour; }
u32 COM_REN_GetBackgroudFogColor() { return background_fog; }
// Gives the live value: what is written through the pointer counts at once, without the setter.
u32* COM_REN_GetBackgroudFogColorPtr() { return &background_fog; }
void COM_REN_SetHelpLight(bool on) { help_light = on; }
bool SHD_HelpLightOn() { return help_light; }
void COM_REN_DisableSectorOptimalizatin(bool on) { all_sectors = on; }
bool COM_REN_GetDisableSectorOptimalizatin() { return all_sectors; }
u32 COM_REN_GetLightIndex(const s_lig_light* light) { return light && light->flags & LF_SPOT ? 1 : 0; }

float LIG_LIGHT_GetColorR(const s_lig_light* l) { return l ? l->colour.x : 0; }
float LIG_LIGHT_GetColorG(const s_lig_light* l) { return l ? l->colour.y : 0; }
float LIG_LIGHT_GetColorB(const s_lig_light* l) { return l ? l->colour.z : 0; }
float LIG_LIGHT_GetRadius(const s_lig_light* l) { return Get(l, &s_lig_light::radius); }
float LIG_LIGHT_GetConstF(const s_lig_light* l) { return Get(l, &s_lig_light::const_f); }
float LIG_LIGHT_GetLinearF(const s_lig_light* l) { return Get(l, &s_lig_light::linear_f); }
float LIG_LIGHT_GetCosTheta(const s_lig_light* l) { return Get(l, &s_lig_light::cos_theta); }
float LIG_LIGHT_GetCosPhi(const s_lig_light* l) { return Get(l, &s_lig_light::cos_phi); }
float* LIG_LIGHT_GetColor(s_lig_light* l) { return l ? &l->colour.x : nullptr; }
void LIG_LIGHT_SetRadius(s_lig_light* l, float v) { Set(l, &s_lig_light::radius, v); }
void LIG_LIGHT_SetConstF(s_lig_light* l, float v) { Set(l, &s_lig_light::const_f, v); }
void LIG_LIGHT_SetLinearF(s_lig_light* l, float v) { Set(l, &s_lig_light::linear_f, v); }
void LIG_LIGHT_SetCosTheta(s_lig_light* l, float v) { Set(l, &s_lig_light::cos_theta, v); }
void LIG_LIGHT_SetCosPhi(s_lig_light* l, float v) { Set(l, &s_lig_light::cos_phi, v); }
void LIG_LIGHT_SetDirection(s_lig_light* l, const c_Vector3* dir) {
  if (!l || !dir) return;
  l->direction = *dir;
  l->flags |= LF_CHANGED;
}

// Falls back to the defaults if the record belongs to another light, as with a copied light that
// hasn't had LIG_MakeExt. Number 0 ends there too, because place 0 names no light.
const s_I3D_LightExt& LIG_GetExt(const s_lig_light* light) {
  if (!light || light->intern >= extensions.size()) return extensions[0];
  const s_I3D_LightExt& ext = extensions[light->intern];
  return ext.light == light ? ext : extensions[0];
}

// Needs a real light. The listener is what gives the place back when the light's node is released.
s_I3D_LightExt* LIG_MakeExt(s_lig_light* light) {
  BES_AddReleaseListener(ForgetLight);
  if (light->intern && light->intern < extensions.size() && extensions[light->intern].light == light)
    return &extensions[light->intern];
  // A copied light still names the place of the one it was copied from.
  size_t place = 1;
  while (place < extensions.size() && extensions[place].light) place++;
  // Free places are used first: with 1 and 3 taken out of four, the light gets 2. A freed place
  // was reset, so the new owner starts with defaults.
  if (place == extensions.size()) extensions.emplace_back();
  light->intern = static_cast<u32>(place);
  extensions[place].light = light;
  return &extensions[place];
}

// `sector_mode` stays as it is, so a light with hand-picked sectors that loses its last one shines
// nowhere rather than everywhere.
void LIG_ForgetSector(const c_SPO_Sector* sector) {
  for (s_I3D_LightExt& ext : extensions) std::erase(ext.sectors, sector);
}

u32 COM_ExLight_Add(const s_lig_light* light, float time) {
  // Written as !(time > 0) so that a time that is not a number is refused as well.
  if (!light || !(time > 0) || moment_lights.size() >= MOST_MOMENT_LIGHTS) return 0;
  // After the highest number the count wraps to 0, which means no light, and so moves on to 1.
  if (++last_light_id == 0) last_light_id = 1;
  moment_lights.push_back({last_light_id, *light, time});
  return last_light_id;
}

// Replaces the light and sets the time left anew rather than adding to it. With a time of 0 or
// less the light goes at the next tick.
void COM_ExLight_Update(u32 id, const s_lig_light* light, float time) {
  for (s_MomentLight& m : moment_lights)
    if (light && m.id == id) {
      m.light = *light;
      m.left = time;
    }
}

// Time is taken off before the test, so a light with 0.05 s left is gone after a tick of 0.1 s.
void COM_ExLights_DoTick(float dt) {
  for (s_MomentLight& m : moment_lights) m.left -= dt;
  std::erase_if(moment_lights, [](const s_MomentLight& m) { return m.left <= 0; });
}

void COM_ExLights_Release() { moment_lights.clear(); }
void COM_ExLights_ForgetEndedScripts() {
  std::erase_if(moment_lights, [](const s_MomentLight& m) { return m.maker.HasEnded(); });
}

// Saving and loading share this list, so the two can't drift apart. A field that isn't named here,
// such as the direction, is not saved.
static void LayoutMomentLight(const auto& io, auto& m) {
  auto& l = m.light;
  io(NAMED(m.id, m.left, l.colour, l.radius, l.const_f, l.linear_f, l.flags, l.position));
}

void COM_ExLights_Save(const s_SAV_Writer& out) {
  out(NAMED(last_light_id));
  out.Each("lights", moment_lights, [&](const s_MomentLight& m) { LayoutMomentLight(out, m); });
}

// The present lights are dropped first. The limit is the one COM_ExLight_Add keeps, so a damaged
// count in a file can't ask for more.
void COM_ExLights_Load(const s_SAV_Reader& in) {
  in(NAMED(last_light_id));
  moment_lights.clear();
  in.Each(
      "lights", moment_lights, [&](s_MomentLight& m) { LayoutMomentLight(in, m); }, MOST_MOMENT_LIGHTS);
}

void SHD_AddMomentLights() {
  // Passes false, where the lights of the scene tree are added with true.
  for (const s_MomentLight& m : moment_lights) SHD_AddLight(&m.light, false);
}
