/*
 * Gathers the triangles of one node and turns them into a mesh to draw and faces to hit. Shapes
 * and numbered corners feed the same vertex list, and each triangle takes along the look and
 * surface set at that moment, so these must be set before the geometry they are meant for. The two
 * Make methods only read what has been gathered and may be called in either order.
 */
#include "engine/scene/model_mesh.h"

#include <cstring>

#include "engine/physics/shapes.h"
#include "engine/render/i3d_driver.h"

constexpr u32 BALL_SLICES = 12, BALL_RINGS = 6;

u32 c_ModelMesh::Add(const s_ModelVertex& v) {
  vertices_.push_back(v);
  return static_cast<u32>(vertices_.size() - 1);
}

void c_ModelMesh::Triangle(u32 a, u32 b, u32 c) { faces_.push_back({{a, b, c}, look, surface}); }

// Gives each quad four corners of its own, so SmoothNormals leaves the edges of a box sharp. The
// numbers a + 1 to a + 3 rely on the four Add calls following each other.
void c_ModelMesh::Quad(c_Vector3 middle, c_Vector3 half_u, c_Vector3 half_v) {
  const u32 a = Add({middle - half_u - half_v, 0, 1});
  Add({middle + half_u - half_v, 1, 1});
  Add({middle + half_u + half_v, 1, 0});
  Add({middle - half_u + half_v, 0, 0});
  Triangle(a, a + 1, a + 2);
  Triangle(a, a + 2, a + 3);
}

void c_ModelMesh::Box(c_Vector3 size, c_Vector3 centre) {
  const c_Vector3 x(size.x / 2, 0, 0), y(0, size.y / 2, 0), z(0, 0, size.z / 2);
  // The half axes are signed so that their cross product points out of the box: for the bottom, -x
  // cross y is -z.
  Quad(centre + z, x, y);
  Quad(centre - z, -x, y);
  Quad(centre - y, x, z);
  Quad(centre + y, -x, z);
  Quad(centre + x, y, z);
  Quad(centre - x, -y, z);
}

void c_ModelMesh::Plane(float width, float depth, c_Vector3 centre) {
  Quad(centre, {width / 2, 0, 0}, {0, depth / 2, 0});
}

void c_ModelMesh::Ball(float radius, c_Vector3 centre) {
  const u32 first = static_cast<u32>(vertices_.size());
  for (u32 ring = 0; ring <= BALL_RINGS; ring++) {
    const float down = PI * ring / BALL_RINGS;
    // Slice 12 lies where slice 0 does but has u = 1 instead of 0, so a ring has 13 vertices.
    for (u32 slice = 0; slice <= BALL_SLICES; slice++) {
      const float round = TWO_PI * slice / BALL_SLICES;
      const c_Vector3 out(std::sin(down) * std::cos(round), std::sin(down) * std::sin(round), std::cos(down));
      Add({centre + out * radius, float(slice) / BALL_SLICES, float(ring) / BALL_RINGS});
    }
  }
  for (u32 ring = 0; ring < BALL_RINGS; ring++) {
    for (u32 slice = 0; slice < BALL_SLICES; slice++) {
      const u32 a = first + ring * (BALL_SLICES + 1) + slice, below = a + BALL_SLICES + 1;
      // At the poles a whole ring falls on one point, so one triangle of each pair would have no
      // area.
      if (ring > 0) Triangle(a, below, a + 1);
      if (ring + 1 < BALL_RINGS) Triangle(a + 1, below, below + 1);
    }
  }
}

bool c_ModelMesh::Face(const u64* numbers, u32 count) {
  u32 corner[4] = {};
  for (u32 i = 0; i < count; i++) {
    // Numbers count Vertex calls from 0, not places in vertices_: a box in between adds 24
    // vertices without shifting them.
    if (numbers[i] >= numbered_.size()) return false;
    corner[i] = numbered_[numbers[i]];
  }
  Triangle(corner[0], corner[1], corner[2]);
  if (count == 4) Triangle(corner[0], corner[2], corner[3]);
  return true;
}

// The length is twice the triangle's area, so large triangles weigh more in SmoothNormals, and
// zero means no area.
static c_Vector3 Across(c_Vector3 a, c_Vector3 b, c_Vector3 c) { return (b - a).Cross(c - a); }

std::vector<c_Vector3> c_ModelMesh::SmoothNormals() const {
  std::vector<c_Vector3> normals(vertices_.size());
  for (const auto& [v, look, surface] : faces_) {
    const c_Vector3 n = Across(vertices_[v[0]].pos, vertices_[v[1]].pos, vertices_[v[2]].pos);
    for (u32 corner : v) normals[corner] += n;
  }
  for (c_Vector3& n : normals) n.Normalize();
  return normals;
}

std::unique_ptr<I3D_mesh> c_ModelMesh::MakeMesh(const char* name) const {
  constexpr u32 NOT_THERE = ~0u, MOST = 65535;  // triangles hold 16-bit numbers
  auto mesh = std::make_unique<I3D_mesh>();
  const std::vector<c_Vector3> normals = SmoothNormals();
  std::vector<u32> place(vertices_.size());
  std::vector<bool> done(faces_.size());
  size_t first = 0;
  // Each round fills one item with triangles of one look. When three more corners might not fit
  // within 65535, the rest waits for another item of the same look.
  while (true) {
    while (first < faces_.size() && done[first]) first++;
    if (first == faces_.size()) break;
    s_I3D_Item& item = mesh->items.emplace_back();
    strncpy(item.name, name, sizeof item.name - 1);
    item.mat = faces_[first].look;
    item.nch = 1;
    // Corner numbers start at 0 in each item.
    std::fill(place.begin(), place.end(), NOT_THERE);
    for (size_t i = first; i < faces_.size() && item.pos.size() + 3 <= MOST; i++) {
      if (done[i] || faces_[i].look != item.mat) continue;
      done[i] = true;
      for (u32 v : faces_[i].vertex) {
        if (place[v] == NOT_THERE) {
          place[v] = static_cast<u32>(item.pos.size());
          item.pos.push_back(vertices_[v].pos);
          item.nrm.push_back(normals[v]);
          item.uv[0].push_back(vertices_[v].u);
          item.uv[0].push_back(vertices_[v].v);
        }
        item.idx.push_back(static_cast<u16>(place[v]));
      }
    }
  }
  I3D_UpdateBounds(mesh.get());
  return mesh;
}

std::shared_ptr<std::vector<c_cface>> c_ModelMesh::MakeHitFaces(u32 set) const {
  auto faces = std::make_shared<std::vector<c_cface>>();
  faces->reserve(faces_.size());
  for (const auto& [v, look, surface] : faces_) {
    c_cface face;
    for (int i = 0; i < 3; i++) face.v[i] = vertices_[v[i]].pos;
    face.n = Across(face.v[0], face.v[1], face.v[2]);
    // Written this way round to drop NaN as well as zero.
    if (!(face.n.Length2() > 0)) continue;
    face.n.Normalize();
    face.mat = surface;
    face.set = set;
    faces->push_back(face);
  }
  return faces;
}
