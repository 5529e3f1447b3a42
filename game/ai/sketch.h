// Lines, faces and markers in the world with which the editor shows what the AI knows. Drawn at the latest when it
// goes.
#pragma once

#include <span>
#include <vector>

#include "engine/render/i3d_driver.h"

class c_GM_AiSketch {
 public:
  explicit c_GM_AiSketch(float above = 0) : lift(0, 0, above) {}
  c_GM_AiSketch(const c_GM_AiSketch&) = delete;
  c_GM_AiSketch& operator=(const c_GM_AiSketch&) = delete;
  ~c_GM_AiSketch() { Flush(); }

  void Line(const c_Vector3& a, const c_Vector3& b, u32 colour) { Line(a, b, colour, colour); }
  void Line(const c_Vector3& a, const c_Vector3& b, u32 colour_a, u32 colour_b);
  void Triangle(const c_Vector3& a, const c_Vector3& b, const c_Vector3& c, u32 colour);
  void Polygon(std::span<const c_Vector3> points, u32 fill, u32 outline);  // convex
  void Marker(const c_Vector3& at, u32 colour, float size) const;

 private:
  void Flush();

  c_Vector3 lift;
  std::vector<s_I3D_VtxW> triangles, lines;
};
