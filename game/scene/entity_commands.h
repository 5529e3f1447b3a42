// Making entities and changing where they stand.
#pragma once

#include <vector>

#include "base/math.h"
#include "base/types.h"

struct s_NOD;

// What c_ED_entity::Command can do, and what its argument points to.
enum e_ED_EntCommand : u32 {
  EC_ROTATE_X = 3,  // float
  EC_ROTATE_Y = 4,
  EC_ROTATE_Z = 5,
  EC_ROTATE_BY = 6,  // c_Vector3, as all below 50 that say nothing else
  EC_SET_ROT = 7,
  EC_ROTATE_AROUND = 8,        // s_ED_Turn
  EC_ROTATE_AROUND_LOCAL = 9,  // s_ED_Turn
  EC_MOVE_BY = 10,             // in world axes
  EC_SET_POS = 11,
  EC_SET_SCALE = 12,
  EC_MULT_SCALE = 15,
  EC_WORLD_ROT = 16,
  EC_LOCAL_ROT = 17,
  EC_SET_PARENT = 52,  // s_NOD, the new parent; the entity stays where it is in the world
  EC_DELETE = 99,      // null
};

struct s_ED_Turn {
  c_Vector3 pivot;
  c_Vector3 turn;  // world axes: the axis, as long as the angle; own axes: three angles
};

// All that a placing command can change of one node.
struct s_ED_Stand {
  c_Vector3 position, rotation, scale, light_direction;
  bool operator==(const s_ED_Stand&) const = default;
};
s_ED_Stand ED_NOD_GetStand(const s_NOD*);
void ED_NOD_SetStand(s_NOD*, const s_ED_Stand&);
c_Vector3 ED_NOD_OffsetInParent(const s_NOD*, c_Vector3 world_offset);  // what EC_MOVE_BY adds to the local position
c_Vector3 ED_NOD_OffsetInWorld(const s_NOD*, c_Vector3 local_offset);   // the other way round

extern u32 ED_SCE_Busy;  // above 0 locked entities take commands: selection files, undo and redo

// Locked entities take commands while one of these lives.
struct s_ED_Unlocked {
  s_ED_Unlocked() { ED_SCE_Busy++; }
  ~s_ED_Unlocked() { ED_SCE_Busy--; }
  s_ED_Unlocked(const s_ED_Unlocked&) = delete;
  s_ED_Unlocked& operator=(const s_ED_Unlocked&) = delete;
};

// Sectors that move: collect their nodes before and after, then update what stands in them, once.
class c_ED_SectorChanges {
 public:
  void Collect(s_NOD*);
  void Update();

 private:
  std::vector<c_Vector3> centres;
  std::vector<float> radii;
};

// Creates an entity like c_ED_entity::Create, in a free slot for index 0. 0 = failed.
u32 ED_ENT_Make(u32 kind, u32 index, const char* file, u32 parameter);
u32 ED_ENT_MakeFromFile(u32 kind, u32 index, const char* file);  // tells when it is missing
bool ED_ENT_MayAddNorthstar();                                   // a scene has one at most; a refusal is told
