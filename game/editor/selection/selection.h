// What the editor's operations act on: chosen entities and chosen nodes inside entities.
#pragma once

#include <unordered_set>
#include <vector>

#include "base/box.h"
#include "base/math.h"
#include "base/types.h"

struct s_ED_Turn;
struct s_NOD;
struct s_NodRef;

// An entry leaves the selection when its node is released. Whoever keeps one longer keeps its name.
struct s_ED_SelItem {
  u32 entity = 0;
  s_NOD* nod = nullptr;  // null = the whole entity
  bool operator==(const s_ED_SelItem&) const = default;

  s_NOD* Node() const;  // `nod`, else the entity's root
  s_NOD* Root() const;
  s_NodRef Name() const;  // id 0 = the whole entity
};
s_ED_SelItem ED_SEL_Find(const s_NodRef& name);  // entity 0 = it is gone
s_ED_SelItem ED_SEL_EntryOf(s_NOD*);             // of the entity that owns the node; entity 0 = none does

enum e_ED_PickFilter : u32 { PICK_ALL = 0, PICK_SELECTED = 1, PICK_UNSELECTED = 2 };

class c_ED_Selection {
 public:
  std::vector<s_ED_SelItem> entries;
  u32 last_picked = 0;  // entity index of the last pick, 0 = nothing was hit
  s_ED_SelItem marked;  // what the mouse points at while a mode asks for a target
  float marked_weight = 0;

  void Select(s_ED_SelItem);
  void Deselect(s_ED_SelItem);
  void DeselectAll();
  void AddToSelection(u32 group);  // of ED_sel_groups
  void SelectOnly(u32 group);
  bool IsSelected(const s_ED_SelItem&) const;
  void RemoveEntityFromSelection(u32 index);  // not recorded
  void SelectionChanged();                    // after `entries` was written directly

  // These tell of the first entry; null or nothing for an empty selection. Placements are local.
  s_NOD* GetFirstNode() const;
  const char* GetFirstName() const;
  void GetFirstPosition(c_Vector3* out) const;
  void GetFirstRotation(c_Vector3* out) const;
  void GetFirstScale(c_Vector3* out) const;

  // These become one record for all entries, through ED_TRANSFORM_AddOperation.
  void SelRotateBy(c_Vector3 angles);
  void SelChangeWorldRot(c_Vector3 angles);
  void SelChangeLocalRot(c_Vector3 angles);
  void SelRotateAround(const s_ED_Turn&);
  void SelRotateAroundLocal(const s_ED_Turn&);
  void SelMoveBy(c_Vector3 offset);
  void SelMultScale(c_Vector3 factors);

  std::vector<s_ED_SelItem> CopySelectedEntities(c_Vector3 offset);  // the copies of what is selected
  u32 DuplicateSelected(u32 copies, c_Vector3 step);                 // how many are selected afterwards: the last round
  u32 DeleteSelected();                                              // how many entries were left undeleted
  void SetParentOfSelected(i32 index);                               // -1 = the scene root
  void HideSelected();
  void RenderSelection();

  // What lies below a pixel of the view; 0 = nothing. `filter`: e_ED_PickFilter.
  bool PickAtScreen(float x, float y, s_ED_SelItem* out, u32 filter = PICK_ALL);
  std::vector<s_ED_SelItem> PickAllAtScreen(float x, float y);  // the same one first, then those behind it
  bool PickScreenPoint(float x, float y, c_Vector3* point, c_Vector3* normal, u32 filter);  // `normal` may be null
  std::vector<s_ED_SelItem> PickRectangle(float x0, float y0, float x1, float y1);

 private:
  const std::unordered_set<const s_NOD*>& SelectedNodes() const;

  mutable std::unordered_set<const s_NOD*> nodes;
  mutable u32 nodes_serial = 0;  // of the selection that they belong to
  friend bool ED_SEL_IsNodeSelected(const s_NOD*);
};

extern u32 ED_selection_serial;  // grows with every change
extern bool ED_sub_select;       // picks give nodes inside entities

// What follows the selection waits while one of these lives, for whoever selects many things one by one.
class c_ED_SelectingMany {
 public:
  c_ED_SelectingMany();
  ~c_ED_SelectingMany();
  c_ED_SelectingMany(const c_ED_SelectingMany&) = delete;
  c_ED_SelectingMany& operator=(const c_ED_SelectingMany&) = delete;
};

// Entities that are made anew in their slots while one of these lives stay selected, with those of their nodes that
// still exist.
class c_ED_KeepSelection {
 public:
  c_ED_KeepSelection();
  ~c_ED_KeepSelection();
  c_ED_KeepSelection(const c_ED_KeepSelection&) = delete;
  c_ED_KeepSelection& operator=(const c_ED_KeepSelection&) = delete;

 private:
  std::vector<s_NodRef> names;
};
std::vector<s_NodRef> ED_SEL_Names();
std::vector<s_ED_SelItem> ED_SEL_GetMovable();  // what rights and locks let a command change, each once
std::vector<u32> ED_SEL_GetWhole();             // the entities, with all that hangs on chosen dummies

// These deselect what an operation must not touch.
void ED_SEL_DropPortalEntries();
void ED_SEL_DropTopSectorEntries();
void ED_SEL_DropBackgroundEntries();
void ED_SEL_DropVariantEntries();
void ED_SEL_DropUnplaceable();  // the first two

u32 ED_SEL_GetKindMask();                  // e_ED_KindMask that all entries share
bool ED_SEL_IsNodeSelected(const s_NOD*);  // itself or a node above it
void ED_SEL_SelectLightsOfSelection();
void ED_SEL_ForgetNode(s_NOD*);                         // the node is being released
void ED_SEL_ForgetScene();                              // all of it is
bool ED_SEL_GetBox(const s_ED_SelItem&, s_bound* out);  // in the frame of its node; false = it has none
c_Vector3 ED_SEL_GetPivot();                            // the middle of the selected nodes' places

void Sel_mode(bool update_toolbar);
