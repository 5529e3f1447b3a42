// Glowing streaks that fly along the way of a shot.
#include <algorithm>

#include "engine/physics/geometry.h"
#include "engine/render/fading.h"
#include "engine/render/scene_draw.h"
#include "game/core/view_modes.h"
#include "game/weapons/weapon_system.h"

namespace {

constexpr u32 BUFFER = 1536, FULL = 1488;  // vertices

// A streak appears only some way from the muzzle: the path begins there, and its brightness rises.
bool FadeIn(s_GM_TracerPath* path) {
  if (!(path->fade_end > 0)) {
    std::fill_n(path->alpha, path->count, 1.0f);
    return path->count > 1;
  }
  s_GM_TracerPath out = *path;
  out.count = 0;
  const auto add = [&](const c_Vector3& point, float alpha) {
    if (out.count < s_GM_TracerPath::POINTS) {
      out.points[out.count] = point;
      out.alpha[out.count++] = alpha;
    }
  };
  float start = 0;  // of the segment, metres along the path
  for (u32 i = 0; i + 1 < path->count; i++) {
    const c_Vector3 way = path->points[i + 1] - path->points[i];
    const float length = way.Length(), end = start + length;
    if (!(length > 0)) continue;
    for (const float edge : {path->fade_start, path->fade_end})
      if (start <= edge && edge < end) add(path->points[i] + way * ((edge - start) / length), edge == path->fade_end);
    if (end > path->fade_start)
      add(path->points[i + 1], std::min((end - path->fade_start) / (path->fade_end - path->fade_start), 1.0f));
    start = end;
  }
  *path = out;
  return start >= path->fade_end && path->count >= 3;
}

}  // namespace

bool c_GM_WeapSystem::AddTracer(const s_GM_TracerPath& path) {
  if (tracers.size() >= WEAP_TRACERS || !(path.speed > 0) || !(path.length > 0) || !path.style) return false;
  s_GM_TracerPath faded = path;
  if (!FadeIn(&faded)) return false;
  s_GM_Tracer tracer;
  static_cast<s_GM_TracerPath&>(tracer) = faded;
  tracer.count = 1;
  float length = 0;
  for (u32 i = 1; i < faded.count; i++) {
    c_Vector3 way = faded.points[i] - tracer.points[tracer.count - 1];
    const float step = way.Length();
    if (!(step > 0)) continue;
    tracer.segments[tracer.count - 1] = {length, step, way * (1 / step)};
    tracer.points[tracer.count] = faded.points[i];
    tracer.alpha[tracer.count++] = faded.alpha[i];
    length += step;
  }
  if (tracer.count < 2) return false;
  tracer.end = length + tracer.length;
  tracers.push_back(tracer);
  return true;
}

void c_GM_WeapSystem::TickTracers(float dt) {
  for (size_t i = 0; i < tracers.size();) {
    tracers[i].head += dt * tracers[i].speed;
    if (tracers[i].head <= tracers[i].end) {
      i++;
      continue;
    }
    tracers[i] = tracers.back();
    tracers.pop_back();
  }
}

namespace {

// The part of the streak that lies on one segment, as a strip that faces the camera.
void AddStrip(const s_GM_Tracer& tracer, u32 index, const c_Vector3& camera, std::vector<s_I3D_VtxWT>* out) {
  const s_GM_Tracer::s_Segment& segment = tracer.segments[index];
  const float tail = tracer.head - tracer.length;
  const float from = std::max(tail, segment.start), to = std::min(tracer.head, segment.start + segment.length);
  if (from >= to) return;
  const c_Vector3 way = segment.direction * segment.length;
  c_Vector3 nearest;
  CALC_NearestPointLineSegment(&camera, &tracer.points[index], &way, &nearest);
  c_Vector3 side = nearest - camera;
  if (side.Length2() <= tracer.near_limit) return;
  side.Normalize();
  side = side.Cross(segment.direction) * tracer.half_width;
  const s_GM_TracerStyle& style = *tracer.style;
  s_I3D_VtxWT corners[4];
  for (u32 end = 0; end < 2; end++) {
    const float at = end ? to : from, share = (at - segment.start) / segment.length;
    const c_Vector3 point = tracer.points[index] + segment.direction * (at - segment.start);
    const float glow = tracer.alpha[index] + (tracer.alpha[index + 1] - tracer.alpha[index]) * share;
    const u32 argb = I3D_Faded(tracer.colour, glow);
    const float u = style.left + (at - tail) / tracer.length * style.width;
    corners[end * 2] = {point + side, argb, u, style.top};
    corners[end * 2 + 1] = {point - side, argb, u, style.bottom};
  }
  for (const u32 corner : {0, 1, 2, 2, 1, 3}) out->push_back(corners[corner]);
}

}  // namespace

void c_GM_WeapSystem::RenderTracers() {
  if (tracers.empty()) return;
  const c_Vector3& camera = REN_Get_REN_camera()->pos;
  const bool own_view = GAM_options.GetViewMode() == GAM_VIEW_FIRST_PERSON;
  static std::vector<s_I3D_VtxWT> strips;
  strips.reserve(BUFFER);
  const auto draw = [&] {
    if (!strips.empty())
      I3D_driver->Draw(strips.data(), static_cast<u32>(strips.size() / 3), I3D_FMT_WORLD_TEX, I3D_TRIS,
                       tracer_settings.texture, I3D_MODE_GLOW);
    strips.clear();
  };
  for (const s_GM_Tracer& tracer : tracers) {
    for (u32 i = own_view && tracer.own; i + 1 < tracer.count; i++) {
      AddStrip(tracer, i, camera, &strips);
      if (strips.size() > FULL) draw();
    }
  }
  draw();
}
