// Geometry that model sources describe in words, as the vertices and faces that model files hold.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "base/math.h"
#include "base/types.h"

struct s_ShapeVertex {
  c_Vector3 at;
  float u = 0, v = 0;
};
struct s_ShapeFace {
  u32 corner[4];
  u32 corners;
  i32 material = -1;  // -1: the one that is in use
};
struct s_Shape {
  std::vector<s_ShapeVertex> vertices;
  std::vector<s_ShapeFace> faces;

  u32 Add(c_Vector3 at, float u, float v) {
    vertices.push_back({at, u, v});
    return static_cast<u32>(vertices.size()) - 1;
  }
  void Face(u32 a, u32 b, u32 c) { faces.push_back({{a, b, c, 0}, 3}); }
  void Face(u32 a, u32 b, u32 c, u32 d) { faces.push_back({{a, b, c, d}, 4}); }
};

// A flat face of its own, its texture laid on in metres: `tile` of them for one picture.
void SHAPE_Flat(s_Shape*, const std::vector<c_Vector3>& corners, float tile);
void SHAPE_Box(s_Shape*, c_Vector3 size, c_Vector3 centre, float tile);

struct s_Ring {  // an ellipse across the way of a skin
  c_Vector3 middle;
  float a, b;
};
// A round skin over the rings, closed at both ends. Rings lie across the main direction from the first to the last.
void SHAPE_Skin(s_Shape*, const std::vector<s_Ring>& rings, u32 sides, float tile);
// A skin over rows of equally many corners: from the top down, each from left to right for who sees it.
void SHAPE_Sheet(s_Shape*, const std::vector<std::vector<c_Vector3>>& rows, float tile);
// A bent tube, closed to a circle that lies flat.
void SHAPE_Hoop(s_Shape*, float radius, float thickness, const c_Vector3& centre, float tile);

// Ground: heights that run along x and along y, of which the larger counts, on a grid of squares.
struct s_Ground {
  std::map<float, float> along[2];  // place: height
  float rough = 0;                  // hills and dips, as a part of the height
  float tile = 8;
  struct s_Patch {
    i32 material;
    float x0, y0, x1, y1;
  };
  std::vector<s_Patch> patches;  // the last that fits holds
  i32 low_material = -1;         // where the ground lies below 0
};
void SHAPE_Ground(s_Shape*, const s_Ground&, float x0, float y0, float x1, float y1, float step);
