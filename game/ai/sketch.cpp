/*
 * Gathers coloured lines and triangles and passes them to the renderer in batches, all shifted by
 * `lift`. Line and Triangle flush both lists once their own grows past its limit; what is left
 * over waits for the next Flush. Marker bypasses the lists and draws at once.
 */
#include "game/ai/sketch.h"

#include "base/placement.h"
#include "engine/render/scene_draw.h"

constexpr size_t MAX_TRIANGLE_VERTICES = 900, MAX_LINE_VERTICES = 1900;  // of one call to the renderer

void c_GM_AiSketch::Line(const c_Vector3& a, const c_Vector3& b, u32 colour_a, u32 colour_b) {
  lines.insert(lines.end(), {{a + lift, colour_a}, {b + lift, colour_b}});
  if (lines.size() > MAX_LINE_VERTICES) Flush();
}

void c_GM_AiSketch::Triangle(const c_Vector3& a, const c_Vector3& b, const c_Vector3& c, u32 colour) {
  for (const c_Vector3& corner : {a, b, c}) triangles.push_back({corner + lift, colour});
  if (triangles.size() > MAX_TRIANGLE_VERTICES) Flush();
}

// The fan from the first corner needs a convex outline; five corners make three triangles and five
// lines.
void c_GM_AiSketch::Polygon(std::span<const c_Vector3> points, u32 fill, u32 outline) {
  for (size_t i = 2; i < points.size(); i++) Triangle(points[0], points[i - 1], points[i], fill);
  for (size_t i = 0; i < points.size(); i++) Line(points[i], points[(i + 1) % points.size()], outline);
}

void c_GM_AiSketch::Marker(const c_Vector3& at, u32 colour, float size) const {
  auto* const place = new c_POS;
  place->Init(nullptr, 0);
  place->SetPos(at + lift);
  BES_DoRenderDummy(place, colour, size, 0);
  place->ReleaseChild(nullptr);
}

void c_GM_AiSketch::Flush() {
  const auto draw = [](const std::vector<s_I3D_VtxW>& vertices, u32 each, u32 type) {
    const u32 count = static_cast<u32>(vertices.size()) / each;
    if (count) I3D_driver->Draw(vertices.data(), count, I3D_FMT_WORLD, type, 0, I3D_MODE_PLAIN);
  };
  if (I3D_driver) {
    // The driver keeps this state beyond the call, so the old value is put back after both draws.
    const u32 tested = I3D_driver->GetRenderState(I3D_RS_ZTEST);
    I3D_driver->SetRenderState(I3D_RS_ZTEST, 1);
    draw(triangles, 3, I3D_TRIS);
    draw(lines, 2, I3D_LINES);
    I3D_driver->SetRenderState(I3D_RS_ZTEST, tested);
  }
  // Emptied even without a driver, or the lists would grow with every shape.
  triangles.clear();
  lines.clear();
}
