// What all characters share: their models, loaded once and copied for each, the tables of heads and bodies, the shapes
// that physics gives to a body.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "base/types.h"
#include "game/characters/equipment/equipment.h"
#include "game/core/spans.h"

struct c_ISKE;
struct s_COM_IFB;
struct s_collision_design;
struct s_MSHDEF_XData;
struct s_NOD;
struct s_I3D_Item;

constexpr u32 PL_LODS = 16;
struct s_GM_pl_lods {  // distances in metres at which a character's next level of detail begins
  u32 count = 0;
  float distance[PL_LODS] = {};
};

class c_GAM_PL_LoadedBES_list {
 public:
  static constexpr u32 CAPACITY = 514;
  struct s_Model {
    std::string path;
    s_NOD* nod = nullptr;        // never drawn itself
    c_ISKE* skeleton = nullptr;  // the model's own; null for models loaded without
    std::shared_ptr<s_MSHDEF_XData> extra;
  };

  // A copy of the model, owned by the caller. With `skeleton` it has one of its own, which shows the face of
  // `skeleton_name`; `extra` is shared by all copies. On failure all of it is null.
  s_NOD* LoadBES(const char* path, c_ISKE** skeleton, const s_GM_pl_lods* lods, std::shared_ptr<s_MSHDEF_XData>* extra,
                 const char* skeleton_name);
  void ReleaseAll();
  u32 GetCount() const { return u32(models.size()); }

 private:
  const s_Model* Find(const std::string& path, bool skeleton) const;
  const s_Model* Load(const std::string& path, bool skeleton);

  std::vector<std::unique_ptr<s_Model>> models;
};

class c_GAM_PL_Common {
 public:
  struct s_Head {
    std::string name, hand_texture;
  };
  struct s_HeadGroup {
    std::string name;
    std::vector<std::string> heads;
  };
  struct s_Body {
    std::string name;
    i32 head_group = -1;
  };
  enum e_Design : u32 { DESIGN_STAND, DESIGN_CROUCH, DESIGN_SPHERE, DESIGNS };

  c_GAM_PL_LoadedBES_list models;
  s_collision_design* designs[DESIGNS] = {};
  std::vector<s_Head> heads;
  std::vector<s_HeadGroup> head_groups;
  std::vector<s_Body> bodies;
  GM_OfFiles<s_GM_pl_modelcache> equipment;
  s_GM_eqp_ammo equipment_ammo;

  void ReadHeads(const char* path);
  void ReadBodies(const char* path);  // after the heads
  void CreateColDesigns();
  void ReleaseColDesigns();
  i32 FindHeadGroup(const char* name) const;               // -1 = none
  i32 GetBodyHeadGroup(const char* body) const;            // -1 = none
  const char* GetRandomHead(u32 group) const;              // null = no such group
  const char* GetHeadHandTexture(const char* head) const;  // names are lower case; null = unknown
  void ReleaseHeadGroup(u32 group);
  void ReleaseNameTables();
};
extern c_GAM_PL_Common GAM_PL_common;

void GAM_PL_InitCharacterData();                            // at start-up, and again when developers reload
void GAM_PL_ReleaseCharacterData();                         // at the module's end, with the player scripts
bool GAM_PL_LoadLods(const char* path, s_GM_pl_lods* out);  // false = none
// Folder of the model and the voice set ("" when the file names none). False: no folder.
bool GAM_PL_ReadModelGroup(const s_COM_IFB* ini, std::string* folder, std::string* voice);
s_I3D_Item* GAM_PL_FindModelItem(s_NOD* nod, const char* name);  // null = none
