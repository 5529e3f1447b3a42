/*
 * Keeps two lists, light flares and blood stains, each with its own add, tick and render steps. A
 * flare is found by its number; its tick tests whether the camera sees it and moves its strength,
 * which the render step then uses. A stain is projected onto the level once, when it is added, and
 * afterwards only ages and fades. Flares are saved and loaded here, stains are not.
 */
#include "engine/render/effects.h"

#include <algorithm>
#include <vector>

#include "engine/files/block_fields.h"
#include "engine/physics/level_faces.h"
#include "engine/render/billboards.h"
#include "engine/render/fading.h"
#include "engine/render/projector.h"
#include "engine/render/saved_effects.h"
#include "engine/render/scene_draw.h"
#include "engine/render/sprites.h"
#include "engine/script/script.h"
#include "engine/script/spend.h"

namespace {

constexpr float FLARE_FADE = 8;  // how much of its strength a flare gains or loses in a second

constexpr size_t MOST_FLARES = 4000;
struct s_Flare {
  u32 id = 0;
  s_COM_FlareInit init;
  float shown = 0;  // 0..1: comes and goes softly behind edges
  s_SCR_Maker maker{};
};
std::vector<s_Flare> flares;
u32 last_flare = 0;

constexpr size_t MOST_STAINS = 200;
struct s_Stain {
  std::vector<s_I3D_VtxWT> vertices;
  float left;
};
std::vector<s_Stain> stains;
float stain_distance = 40, stain_life = 60;

// Full strength when the range is empty, as with the default 0 and 0, which also avoids dividing
// by zero. From 20 to 60, a distance of 50 gives 0.25.
float FadeByDistance(const s_COM_FlareInit& f, float distance) {
  if (!(f.fade_end > f.fade_start)) return 1;
  return std::clamp((f.fade_end - distance) / (f.fade_end - f.fade_start), 0.0f, 1.0f);
}

}  // namespace

void COM_FLR_TypesRelease() { flares.clear(); }

u32 COM_FLR_Create(const s_COM_FlareInit* init) {
  if (!init || flares.size() >= MOST_FLARES) return 0;
  // The counter is not reset when the flares are cleared, so a number kept from before does not
  // soon hit a new flare. After an overflow it skips 0, which means none.
  if (++last_flare == 0) last_flare = 1;
  flares.push_back({last_flare, *init, 0});
  return last_flare;
}

void COM_FLR_Release(u32 id) {
  // The cost follows the whole list, because the erase visits each flare even when the number is
  // unknown.
  SCR_Spend(static_cast<u32>(flares.size() * sizeof(s_Flare)));
  std::erase_if(flares, [id](const s_Flare& f) { return f.id == id; });
}
void COM_FLRs_ReleaseAfterLevel() { flares.clear(); }
void COM_FLRs_ForgetEndedScripts() {
  std::erase_if(flares, [](const s_Flare& f) { return f.maker.HasEnded(); });
}

// Shared by saving and loading, so that both name the same fields. `spare` is not among them.
static void LayoutFlare(const auto& io, auto& flare) {
  io(NAMED(flare.type, flare.pos, flare.size, flare.argb, flare.fade_start, flare.fade_end));
}

void COM_FLRs_Save(const s_SAV_Writer& out) {
  out(NAMED(last_flare));
  out.Each(NAMED(flares), [&](const s_Flare& f) {
    out(NAMED(f.id));
    out.Record("flare", [&] { LayoutFlare(out, f.init); });
  });
}

static void LoadFlare(const s_SAV_Reader& in, s_Flare& f) {
  in(NAMED(f.id));
  if (in.Record("flare", [&] { LayoutFlare(in, f.init); })) return;
  in.Field("init", [&] {  // earlier saves hold its words in a row
    f.init.type = in.Word();
    in.Value(f.init.pos);
    in.Value(f.init.size);
    f.init.argb = in.Word();
    in.Value(f.init.fade_start);
    in.Value(f.init.fade_end);
  });
}

void COM_FLRs_Load(const s_SAV_Reader& in) {
  // Restored with the flares, so that new numbers go on after the saved ones.
  in(NAMED(last_flare));
  flares.clear();
  in.Each(
      NAMED(flares), [&](s_Flare& f) { LoadFlare(in, f); }, MOST_FLARES);
}

void COM_FLRs_DoTick(float dt) {
  const c_Vector3 eye = REN_Get_REN_camera()->pos;
  for (s_Flare& f : flares) {
    // Stops just short of the flare, so that a surface right at its place does not count as hiding
    // it.
    const c_Vector3 seg = (f.init.pos - eye) * 0.99f;
    const bool free = !COL_GetLineFirstCollision(&eye, &seg, nullptr, nullptr);
    // A full change takes 1/8 second; a tick of 0.05 s moves it by 0.4.
    f.shown = std::clamp(f.shown + (free ? dt : -dt) * FLARE_FADE, 0.0f, 1.0f);
  }
}

void COM_FLRs_Render() {
  if (!I3D_driver || flares.empty()) return;
  const I3D_TEX disc = SPR_Get(I3D_driver, e_Sprite::disc);
  const c_Vector3 eye = REN_Get_REN_camera()->pos;
  c_Billboards quads;
  for (const s_Flare& f : flares) {
    const float distance = eye.Dist(f.init.pos);
    const float strength = f.shown * FadeByDistance(f.init, distance);
    const s_sphere sphere{f.init.pos, f.init.size};
    if (strength <= 0.01f || !REN_sphere_visible(&sphere)) continue;
    // Its own lamp does not cut it, but people, shut doors and all else that stands before it hide it.
    const float nearer = std::max(1 - f.init.size / std::max(distance, 0.01f), 0.5f), size = f.init.size * nearer;
    // Moves the flare towards the eye by its own size, at most half the way, and shrinks it by the
    // same factor, so it looks as large as before. Size 1 at distance 10 is drawn at 9 with size
    // 0.9.
    const c_Vector3 pos = eye + (f.init.pos - eye) * nearer;
    quads.Add(pos, size, 0, I3D_Faded(f.init.argb, strength), disc, I3D_MODE_GLOW);
    quads.Add(pos, size * 0.35f, 0, I3D_Faded(0xFFFFFFFF, strength), disc, I3D_MODE_GLOW);
  }
  quads.Draw();
}

// A lifetime of 0 or less turns stains off, as Add then returns early.
void COM_BLOODMNG_Init(float fade_distance, float lifetime) {
  stains.clear();
  stain_distance = fade_distance;
  stain_life = lifetime;
}

void COM_BLOODMNG_Release() { stains.clear(); }

void COM_BLOODMNG_DoTick(float dt) {
  for (s_Stain& s : stains) s.left -= dt;
  std::erase_if(stains, [](const s_Stain& s) { return s.left <= 0; });
}

void COM_BLOODMNG_Add(const c_Vector3* pos, const c_Vector3* dir, float size, float reach, float angle) {
  // Written as a negation so that a NaN size is refused too.
  if (!pos || !dir || !(size > 0) || stain_life <= 0) return;
  c_Vector3 ahead = *dir;
  ahead.Normalize();
  const c_Vector3 seg = ahead * reach;
  float t = 0;
  const c_cface* face = nullptr;
  if (!COL_GetLineFirstCollision(pos, &seg, &t, &face) || !face) return;
  s_I3D_VtxWT made[3 * 24];
  s_TPR_Request mark;
  mark.target = *pos + seg * t;
  // The projection looks at the face along its normal, not along the flight of the blood, so a
  // slanting hit does not stretch the mark.
  mark.eye = mark.target + face->n;
  mark.size = size;
  mark.rotation = angle;
  mark.facing = -0.4f;
  mark.offset = 0.002f;
  mark.limit = std::size(made) / 3;
  mark.vtx = made;
  COM_TPR_calculate(&mark);
  // Rendering reads the first vertex of each stain, so one without triangles must not get into the
  // list.
  if (!mark.made) return;
  // New stains go to the end, so the first is the oldest and makes room.
  if (stains.size() >= MOST_STAINS) stains.erase(stains.begin());
  stains.push_back({{made, made + mark.made * 3}, stain_life});
}

void COM_BLOODMNG_Render() {
  if (!I3D_driver || stains.empty()) return;
  const c_Vector3 eye = REN_Get_REN_camera()->pos;
  std::vector<s_I3D_VtxWT> all;
  for (const s_Stain& s : stains) {
    // Full up to half the fade distance, then falling to nothing: with 40 it is 1 at 20, 0.5 at 30
    // and 0 at 40. The first vertex stands for the whole stain.
    const float near = std::clamp(2 - 2 * eye.Dist(s.vertices[0].p) / stain_distance, 0.0f, 1.0f);
    // Fades over the last five seconds, so 2 seconds left give 0.4.
    const float young = std::clamp(s.left / 5, 0.0f, 1.0f);
    const u32 argb = static_cast<u32>(near * young * 255) << 24 | 0xFFFFFF;
    // Alpha is cut to a whole number, so a stain with a share below 1/255 is skipped altogether.
    if (!(argb >> 24)) continue;
    for (s_I3D_VtxWT v : s.vertices) {
      v.argb = argb;
      all.push_back(v);
    }
  }
  if (!all.empty())
    I3D_driver->Draw(all.data(), static_cast<u32>(all.size() / 3), I3D_FMT_WORLD_TEX, I3D_TRIS,
                     SPR_Get(I3D_driver, e_Sprite::splat), I3D_MODE_GROUND);
}
