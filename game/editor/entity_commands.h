// Making entities and changing where they stand.
#pragma once

#include <vector>

#include "base/math.h"
#include "base/types.h"

struct s_ED_SelItem;
struct s_ED_Stand;
struct s_ED_Turn;
struct s_NOD;

// For c_ED_entity::Command, with what its argument points to.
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
  EC_DRAW_HIERARCHY = 50,
  EC_DRAW_SELECTED = 51,
  EC_SET_PARENT = 52,  // s_NOD, the new parent; the entity stays where it is in the world
  EC_DRAW_BOX = 53,    // u32 colour
  EC_DELETE = 99,      // null
  EC_RAY_PICK = 101,   // s_ED_RayPick
  EC_RECT_PICK = 102,  // s_ED_RectPick
};

extern u32 ED_SCE_Busy;  // above 0 locked entities take commands: selection files, undo and redo
extern u32 ED_DrawEventRadii;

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

// One placing command for all, whatever the rights, and the sectors follow. Its vector is `values.turn`.
void ED_ENT_CommandAll(const std::vector<s_ED_SelItem>&, u32 command, const s_ED_Turn& values);
void ED_ENT_RecordCommand(u32 index, u32 command, const s_NOD* sub, const void* argument, const s_ED_Stand& before);
c_Vector3 ED_NOD_OffsetInParent(const s_NOD*, c_Vector3 world_offset);  // what EC_MOVE_BY adds to the local position
c_Vector3 ED_NOD_OffsetInWorld(const s_NOD*, c_Vector3 local_offset);   // the other way round

// A new entity of that kind (e_ED_CreateEnt), ahead of the camera and selected; its index, 0 = it could not be made.
u32 ED_CreateEntity(u32 kind, u32 index, u32 extra);
u32 ED_OBJ_InsertOfKind(const char* file, u32 kind, u32 index, int ahead);
bool ED_ENT_MayAddNorthstar();  // a scene has one at most; a refusal is told
void ED_ENT_PlaceAheadOfCamera(u32 index);

void ED_ENT_Create(u32 kind);
u32 ED_OBJ_Insert(const char* file, u32 slot, int ahead);
