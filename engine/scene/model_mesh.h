// Geometry of one node of a text model while it is read, and what is made of it: mesh and hit faces.
#pragma once

#include <memory>
#include <vector>

#include "base/math.h"
#include "base/types.h"

struct I3D_mesh;
struct c_COM_ColMat;
struct c_cface;
struct s_I3D_Material;

struct s_ModelVertex {
  c_Vector3 pos;
  float u = 0, v = 0;
};

struct s_ModelFace {
  u32 vertex[3] = {};
  s_I3D_Material* look = nullptr;
  c_COM_ColMat* surface = nullptr;
};

class c_ModelMesh {
 public:
  // What the geometry that follows is made of.
  s_I3D_Material* look = nullptr;
  c_COM_ColMat* surface = nullptr;

  void Box(c_Vector3 size, c_Vector3 centre);
  void Plane(float width, float depth, c_Vector3 centre);  // faces +z
  void Ball(float radius, c_Vector3 centre);
  void Vertex(const s_ModelVertex& v) { numbered_.push_back(Add(v)); }
  bool Face(const u64* numbers, u32 count);  // 3 or 4 corners, numbers of Vertex; false = no such vertex

  bool Empty() const { return faces_.empty(); }
  u32 FaceCount() const { return static_cast<u32>(faces_.size()); }
  std::unique_ptr<I3D_mesh> MakeMesh(const char* name) const;
  std::shared_ptr<std::vector<c_cface>> MakeHitFaces(u32 set) const;  // without triangles that have no area

 private:
  u32 Add(const s_ModelVertex& v);
  void Triangle(u32 a, u32 b, u32 c);
  void Quad(c_Vector3 middle, c_Vector3 half_u, c_Vector3 half_v);  // faces half_u x half_v
  std::vector<c_Vector3> SmoothNormals() const;

  std::vector<s_ModelVertex> vertices_;
  std::vector<u32> numbered_;
  std::vector<s_ModelFace> faces_;
};
