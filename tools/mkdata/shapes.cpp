/*
 * Turns boxes, rings, rows of corners and height profiles into vertices with texture coordinates
 * and faces of three or four corners. Flat faces, skins and sheets take their corner numbers from
 * the vertices already in the shape, so that they can be added one after another. Corners run
 * counter-clockwise for whoever looks at the front of a face, and code that swaps their order
 * turns the face around. Texture coordinates are lengths divided by the tile, so a picture keeps
 * its scale on shapes of different size.
 */
#include "tools/mkdata/shapes.h"

#include <algorithm>
#include <set>

namespace {

// The texture lies on the side that the face looks to most.
void LayTexture(const c_Vector3& normal, float tile, s_ShapeVertex* v) {
  // Only the sizes are compared, so the normal needs no unit length and its sign does not matter.
  // On a tie z wins over x and y, and x over y. A normal of (3, 0, 1) takes u from y and v from
  // -z.
  const c_Vector3 n(std::fabs(normal.x), std::fabs(normal.y), std::fabs(normal.z));
  if (n.z >= n.x && n.z >= n.y) {
    v->u = v->at.x;
    v->v = -v->at.y;
  } else if (n.x >= n.y) {
    v->u = v->at.y;
    v->v = -v->at.z;
  } else {
    v->u = v->at.x;
    v->v = -v->at.z;
  }
  v->u /= tile;
  v->v /= tile;
}

// The profile must not be empty. Beyond its ends the height of the nearest end holds; between two
// places it runs straight: with 0: 1 and 10: 5, x = 2.5 gives 1 + 4 * 2.5 / 10 = 2.
float HeightAt(const std::map<float, float>& profile, float x) {
  const auto after = profile.upper_bound(x);
  if (after == profile.begin()) return after->second;
  const auto before = std::prev(after);
  if (after == profile.end()) return before->second;
  return before->second + (after->second - before->second) * (x - before->first) / (after->first - before->first);
}

// Smooth waves without a visible order, between -1 and 1.
float Waves(float x, float y) {
  // The three sines reach at most 1 + 1 + 0.5, hence the division by 2.5.
  return (std::sin(x * 0.21f + std::sin(y * 0.13f) * 1.7f) + std::sin(y * 0.17f + std::sin(x * 0.11f) * 2.1f) +
          std::sin((x + y) * 0.41f) * 0.5f) /
         2.5f;
}

// Places of the profile become lines too, so that its bends lie on vertices. From 0 to 10 in steps
// of 4 with a bend at 5 gives 0, 4, 5, 8, 10. The step must be above 0, or the loop does not end.
std::set<float> GridLines(float from, float to, float step, const std::map<float, float>& profile) {
  std::set<float> lines = {from, to};
  for (float x = from; x < to; x += step) lines.insert(x);
  for (const auto& [place, height] : profile)
    if (place > from && place < to) lines.insert(place);
  return lines;
}

class c_Skin {
 public:
  c_Skin(s_Shape* to, const std::vector<s_Ring>& over, u32 corners, float picture)
      : out(*to), rings(over), sides(corners), tile(picture) {
    // Picks the two axes across the largest part of the way; x and y serve when that is z or on a
    // tie with z. There must be at least one ring.
    const c_Vector3 way = rings.back().middle - rings.front().middle;
    const c_Vector3 part(std::fabs(way.x), std::fabs(way.y), std::fabs(way.z));
    if (part.y > part.x && part.y > part.z) b = {0, 0, 1};
    if (part.x >= part.y && part.x > part.z) {
      a = {0, 1, 0};
      b = {0, 0, 1};
    }
    // For a way along +y the axes are x and z, whose cross product is -y, so this is false and the
    // faces are wound the other way to look outwards.
    is_forward = a.Cross(b).Dot(way) >= 0;
  }

  void Add() {
    AddSides();
    AddLid(rings.front(), !is_forward);
    AddLid(rings.back(), is_forward);
  }

 private:
  float Turn(u32 side) const { return TWO_PI * static_cast<float>(side) / static_cast<float>(sides); }
  c_Vector3 Point(const s_Ring& ring, u32 side) const {
    return ring.middle + a * (ring.a * std::cos(Turn(side))) + b * (ring.b * std::sin(Turn(side)));
  }

  void AddSides() {
    // One count of pictures for the whole skin, from its largest radius. Radius 1 and tile 0.5
    // give round(6.28) = 6 for each half of the way around.
    float largest = 0, along = 0;
    for (const s_Ring& ring : rings) largest = std::max({largest, ring.a, ring.b});
    // The picture runs there and back around the skin, so that it has no seam.
    const float around = std::max(1.0f, std::round(PI * largest / tile));
    u32 below = 0;
    for (size_t i = 0; i < rings.size(); i++) {
      if (i) along += (rings[i].middle - rings[i - 1].middle).Length();
      const u32 first = static_cast<u32>(out.vertices.size());
      for (u32 side = 0; side < sides; side++) {
        const float turned = static_cast<float>(side) / static_cast<float>(sides);
        // The second half mirrors the first: of 8 sides, 2 and 6 get the same u. The last side can
        // thus join the vertices of side 0 without doubles.
        out.Add(Point(rings[i], side), around * (turned < 0.5f ? turned : 1 - turned) * 2, -along / tile);
      }
      for (u32 side = 0; i && side < sides; side++) {
        const u32 next = (side + 1) % sides;
        if (is_forward)
          out.Face(below + side, below + next, first + next, first + side);
        else
          out.Face(first + side, first + next, below + next, below + side);
      }
      below = first;
    }
  }

  // A lid has edges of its own.
  void AddLid(const s_Ring& ring, bool faces_on) {
    constexpr float POINTED = 0.002f;
    // A ring drawn to a point needs no lid.
    if (ring.a < POINTED || ring.b < POINTED) return;
    const u32 middle = out.Add(ring.middle, 0.5f, 0.5f);
    for (u32 side = 0; side < sides; side++)
      out.Add(Point(ring, side), 0.5f + std::cos(Turn(side)) * ring.a / tile,
              0.5f + std::sin(Turn(side)) * ring.b / tile);
    for (u32 side = 0; side < sides; side++) {
      // The rim follows its middle directly, and the last corner wraps: of 6 sides, side 5 has q =
      // middle + 1.
      const u32 p = middle + 1 + side, q = middle + 1 + (side + 1) % sides;
      if (faces_on)
        out.Face(middle, p, q);
      else
        out.Face(middle, q, p);
    }
  }

  s_Shape& out;
  const std::vector<s_Ring>& rings;
  const u32 sides;
  const float tile;
  c_Vector3 a{1, 0, 0}, b{0, 1, 0};  // the plane of the rings
  bool is_forward = true;            // as a screw from `a` to `b` goes
};

}  // namespace

void SHAPE_Flat(s_Shape* out, const std::vector<c_Vector3>& corners, float tile) {
  // Takes three or four corners; the first three must not lie on one line, as they give the
  // normal.
  const c_Vector3 normal = (corners[1] - corners[0]).Cross(corners[2] - corners[0]);
  const u32 first = static_cast<u32>(out->vertices.size());
  for (const c_Vector3& at : corners) {
    s_ShapeVertex v{at};
    LayTexture(normal, tile, &v);
    out->vertices.push_back(v);
  }
  if (corners.size() == 3)
    out->Face(first, first + 1, first + 2);
  else
    out->Face(first, first + 1, first + 2, first + 3);
}

void SHAPE_Box(s_Shape* out, c_Vector3 size, c_Vector3 c, float tile) {
  const c_Vector3 h = size * 0.5f;
  const auto corner = [&](int x, int y, int z) {
    return c + c_Vector3(h.x * static_cast<float>(x), h.y * static_cast<float>(y), h.z * static_cast<float>(z));
  };
  // Each side has four vertices of its own, as the texture is laid differently on each direction.
  SHAPE_Flat(out, {corner(-1, -1, 1), corner(1, -1, 1), corner(1, 1, 1), corner(-1, 1, 1)}, tile);
  SHAPE_Flat(out, {corner(-1, 1, -1), corner(1, 1, -1), corner(1, -1, -1), corner(-1, -1, -1)}, tile);
  SHAPE_Flat(out, {corner(-1, -1, -1), corner(1, -1, -1), corner(1, -1, 1), corner(-1, -1, 1)}, tile);
  SHAPE_Flat(out, {corner(1, 1, -1), corner(-1, 1, -1), corner(-1, 1, 1), corner(1, 1, 1)}, tile);
  SHAPE_Flat(out, {corner(1, -1, -1), corner(1, 1, -1), corner(1, 1, 1), corner(1, -1, 1)}, tile);
  SHAPE_Flat(out, {corner(-1, 1, -1), corner(-1, -1, -1), corner(-1, -1, 1), corner(-1, 1, 1)}, tile);
}

void SHAPE_Skin(s_Shape* out, const std::vector<s_Ring>& rings, u32 sides, float tile) {
  c_Skin(out, rings, sides, tile).Add();
}

void SHAPE_Sheet(s_Shape* out, const std::vector<std::vector<c_Vector3>>& rows, float tile) {
  const size_t wide = rows[0].size();
  const u32 step = static_cast<u32>(wide);
  std::vector<float> down(wide);
  for (size_t row = 0; row < rows.size(); row++) {
    float along = 0;  // of the first row, so that the picture stands upright in all
    for (size_t i = 0; i < wide; i++) {
      if (i) along += (rows[0][i] - rows[0][i - 1]).Length();
      // Each column sums its own length downwards. Rows must therefore have as many corners as the
      // first.
      if (row) down[i] += (rows[row][i] - rows[row - 1][i]).Length();
      const u32 at = out->Add(rows[row][i], along / tile, down[i] / tile);
      if (i && row) out->Face(at - 1, at, at - step, at - step - 1);
    }
  }
}

void SHAPE_Hoop(s_Shape* out, float radius, float thickness, const c_Vector3& centre, float tile) {
  constexpr u32 LONG = 20, ROUND = 6;
  const auto part = [](u32 i, u32 of) { return static_cast<float>(i) / static_cast<float>(of); };
  // Both loops include the end, so the seams have vertices twice, once with texture coordinate 0
  // and once with the full length.
  for (u32 i = 0; i <= LONG; i++)
    for (u32 k = 0; k <= ROUND; k++) {
      const float along = part(i, LONG) * TWO_PI, round = part(k, ROUND) * TWO_PI;
      const float out_from = radius + thickness * std::cos(round);
      out->Add(centre + c_Vector3(out_from * std::cos(along), out_from * std::sin(along), thickness * std::sin(round)),
               along * radius / tile, round * thickness / tile);
    }
  for (u32 i = 0; i < LONG; i++)
    for (u32 k = 0; k < ROUND; k++) {
      // A ring has 7 vertices: i = 1 and k = 2 give a = 9, and b = 16 on the next ring.
      const u32 a = i * (ROUND + 1) + k, b = a + ROUND + 1;
      out->Face(a, b, b + 1, a + 1);
    }
}

void SHAPE_Ground(s_Shape* out, const s_Ground& ground, float x0, float y0, float x1, float y1, float step) {
  std::set<float> columns = GridLines(x0, x1, step, ground.along[0]), rows = GridLines(y0, y1, step, ground.along[1]);
  for (const s_Ground::s_Patch& p : ground.patches) {
    // Edges of patches become grid lines, so no square lies partly in a patch. They are not held
    // to the given range, so a patch beyond it widens the ground.
    columns.insert({p.x0, p.x1});
    rows.insert({p.y0, p.y1});
  }
  const auto height = [&](float x, float y) {
    float z = ground.along[0].empty() ? 0 : HeightAt(ground.along[0], x);
    if (!ground.along[1].empty()) z = std::max(z, HeightAt(ground.along[1], y));
    // Roughness acts on ground above 0 only: height 10 with rough 0.2 varies between 8 and 12.
    return z > 0 ? z * (1 + ground.rough * Waves(x, y)) : z;
  };
  for (const float y : rows)
    for (const float x : columns) out->Add({x, y, height(x, y)}, x / ground.tile, -y / ground.tile);
  const u32 wide = static_cast<u32>(columns.size());
  const std::vector<float> xs(columns.begin(), columns.end()), ys(rows.begin(), rows.end());
  for (u32 row = 0; row + 1 < ys.size(); row++)
    for (u32 column = 0; column + 1 < wide; column++) {
      const u32 a = row * wide + column;
      out->Face(a, a + 1, a + wide + 1, a + wide);
      s_ShapeFace& face = out->faces.back();
      // The middle of the square decides on its material, and patches come after the low material,
      // so they override it.
      const float x = (xs[column] + xs[column + 1]) / 2, y = (ys[row] + ys[row + 1]) / 2;
      if (ground.low_material >= 0 && height(x, y) < -0.05f) face.material = ground.low_material;
      for (const s_Ground::s_Patch& p : ground.patches)
        if (x > p.x0 && x < p.x1 && y > p.y0 && y < p.y1) face.material = p.material;
    }
}
