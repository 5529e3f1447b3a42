// Builds a model from its text: nodes, shared geometry, physics set-ups, cameras.
#pragma once

#include <deque>
#include <memory>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "engine/render/i3d_driver.h"
#include "engine/scene/model_file.h"
#include "engine/scene/model_mesh.h"
#include "engine/scene/model_text.h"
#include "engine/scene/node.h"

struct s_ModelCamera {
  std::string name;
  I3D_CameraProp camera;
};

struct s_ModelShape {
  enum { BOX, BALL, HULL } kind = BOX;
  c_Vector3 size, centre;  // ball: size.x is its radius
};

class c_ModelReader {
 public:
  c_ModelReader(const char* path, std::string_view text, bool skeleton);
  ~c_ModelReader();  // what was not taken goes

  s_NOD* Read();  // null after a failure, which Error() describes
  const std::string& Error() const { return text_.Error(); }
  u32 Line() const { return text_.Line(); }

  std::vector<s_ModelCamera> cameras;

 private:
  struct s_Surface {
    s_I3D_Material* look = nullptr;
    c_COM_ColMat* surface = nullptr;
  };
  struct s_Open {  // a node between its first line and its end
    s_NOD* nod = nullptr;
    c_ModelMesh mesh;
    u32 object_flags = 0;
    bool collides = true;
    std::vector<float> lods;
    s_NOD* last_lod = nullptr;
    u32 lod_count = 0;
    std::vector<s_ModelShape> shapes;
    std::vector<std::pair<u32, u32>> links;  // glass fragments that touch
    std::vector<u32> held;
    u32 faces_paid = 0;
  };
  struct s_Statement {
    const char* word;
    void (c_ModelReader::*read)();
    bool in_node;
  };
  static const s_Statement statements[];

  void Statement();
  void TakeRoom(u64 bytes);
  bool Has(std::string_view word);  // takes it when it comes next
  c_Vector3 CentreIfGiven();
  s_BES_NodExtra& Extra();
  s_Open& Top() { return open_.back(); }
  s_NOD* Nod() { return open_.back().nod; }

  // Statements of the file.
  void Skip();
  void Camera();
  void Skeleton();
  void Material();
  // Nodes.
  void Node();
  void ReadPlace(s_NOD* nod, const std::string& name);
  void HangBelow(s_NOD* nod);
  void GiveId(s_NOD* nod, const std::string& name);
  void End();
  // Lines of a node.
  void Use();
  void Surface();
  void Box();
  void Plane();
  void Ball();
  void Vertex();
  void Face();
  void Flags();
  void ObjectFlags();
  void Clip();
  void Script();
  void Radius();
  void Light();
  void Prop();
  void Lods();
  void NoCollision();
  void Ladder();
  void Barrier();
  // Physics (model_physics.cpp).
  bool NeedsBody();
  void Body();
  void Shape();
  void Door();
  void Glass();
  void Link();
  void Held();
  void FinishBody();
  void FinishFragments();
  void FinishConstraint(s_NOD* nod);
  // These end a node or the whole file.
  void FinishMesh();
  void FinishObject();
  void FinishTree(s_NOD* nod, bool moves);

  c_ModelText text_;
  bool skeleton_ = false, foreign_ = false;
  s_NOD* root_ = nullptr;
  s_BES_Model* model_ = nullptr;  // owned by the root
  std::deque<s_Open> open_;
  std::unordered_map<u64, s_Surface> surfaces_;
  std::unordered_set<u64> ids_;
  c_COM_ColMat* default_surface_ = nullptr;
};

c_COM_ColMat* MODEL_FindSurface(std::string_view code);  // two letters; the default material for unknown ones
