// One kind of plant: its models, and its instances sorted into squares as wide as one can see them.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "base/box.h"
#include "base/bytes.h"
#include "engine/physics/geometry.h"
#include "engine/physics/shapes.h"
#include "engine/render/plants.h"
#include "engine/scene/node.h"

struct s_GAM_GROW_instance {
  c_Vector3 pos;
  float angle = 0;  // about the vertical
  u32 model = 0;
  float light = 1;  // 0 shade .. 1 sun

  void Place(s_NOD* model_nod) const;
};

struct c_GAM_GROW_sq {
  std::vector<s_GAM_GROW_instance> instances;
};

struct s_GAM_GROW_model {
  std::string file;
  std::unique_ptr<s_NOD, void (*)(s_NOD*)> nod{nullptr, BES_ReleaseNOD};  // moved to each instance in turn
  float radius = 0;
  std::vector<s_COM_EffSph> spheres;  // around the model's origin
};

enum class e_GAM_GROW_Read { loaded, build_anew, none };

class c_GAM_GROW_type {
 public:
  s_COM_GROW_type type;
  std::vector<s_GAM_GROW_model> models;
  s_bound bounds{};  // of the faces that it grows on
  u32 columns = 0, rows = 0;
  std::vector<c_GAM_GROW_sq> squares;

  void InitFromFiles();
  e_GAM_GROW_Read Read(s_ByteReader&);
  void Write(s_ByteWriter&, bool compute_light) const;
  i64 FindSquare(float x, float y) const;  // -1 = outside

 private:
  bool AddModel(const std::string& file);
  void _InitSqs();
  void Scatter(const c_cface&, float spacing);
  bool ReadSquares(s_ByteReader&);
};
