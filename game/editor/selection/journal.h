// The editor's journal: what was changed since the scene was saved, and how to take it back.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "base/math.h"
#include "base/types.h"
#include "engine/desktop/windows.h"
#include "engine/scene/node.h"
#include "game/editor/selection/scene_memory.h"

// The kinds of records: how a step reads. Whoever does anything else calls c_ED_scene::MarkChanged, and it becomes a
// JT_SETTINGS.
enum e_ED_JournalType : u32 {
  JT_SELECT = 4,
  JT_DESELECT = 5,
  JT_SELECT_SUB = 6,
  JT_DESELECT_SUB = 7,
  JT_SET_POS = 10,  // from here to 17 and from 30 to 37: the odd number is the same for a node inside the entity
  JT_SET_POS_SUB = 11,
  JT_MOVE = 12,
  JT_MOVE_SUB = 13,
  JT_SET_SCALE = 14,
  JT_SET_SCALE_SUB = 15,
  JT_MULT_SCALE = 16,
  JT_MULT_SCALE_SUB = 17,
  JT_SEL_ROTATE_AROUND = 19,
  JT_SEL_MOVE = 20,
  JT_SEL_ROTATE = 21,
  JT_SEL_MULT_SCALE = 22,
  JT_SET_ROT = 30,
  JT_SET_ROT_SUB = 31,
  JT_ROTATE = 32,
  JT_ROTATE_SUB = 33,
  JT_ROTATE_AROUND = 34,
  JT_ROTATE_AROUND_SUB = 35,
  JT_ROTATE_AROUND_LOCAL = 36,
  JT_ROTATE_AROUND_LOCAL_SUB = 37,
  JT_SEL_WORLD_ROT = 85,
  JT_SEL_LOCAL_ROT = 86,
  JT_SEL_ROTATE_AROUND_LOCAL = 107,
  JT_MADE = 200,
  JT_DELETED = 201,
  JT_SETTINGS = 202,  // whatever else a scene file stores
};
bool ED_IsJournalledType(u32 type);
bool ED_IsSelectionWideType(u32 type);

struct s_ED_JournalRecord {
  u32 type = 0;
  c_Vector3 vector{}, pivot{};
  s_NodRef node{};  // of records for one entity or node
};

// What is done and undone at once: all that one frame, or one hold of the mouse button in the view, has changed.
struct s_ED_Step {
  std::vector<s_ED_JournalRecord> records{};
  std::vector<s_ED_StateChange> changes{};
  std::vector<s_NodRef> selected_before{}, selected_after{};
};

enum e_ED_JournalFlag : u32 { JF_UI_CHANGED = 1, JF_MODIFIED = 2 };

class c_ED_scene {
 public:
  u32 flags = 0;
  std::vector<s_ED_Step> steps;
  size_t cursor = 0;    // the steps from here on were undone
  u32 changes = 0;      // how often anything was changed
  s_ED_Step under_way;  // has no changes yet
  // What the files of computed light held after each change, the first time before any. No scene file has it.
  std::vector<std::map<std::string, std::vector<u8>>> light_states;
  u32 light_state = 0;                   // the present one
  u32 saved_light = 0;                   // that of the scene's file
  std::string light_folder;              // of the last change
  std::vector<std::string> left_data;    // folders that the scene has had
  std::vector<std::string> former_data;  // those until it was last saved as another level

  // Adds to the step under way. Returns the new flags, 0 for a type that is not kept. Selecting changes no scene.
  u32 Add(const s_ED_JournalRecord&);
  void RecordSettings();  // ends the step, if anything was done; drops what was undone
  void Clear();
  void Reset();  // a scene was opened or begun
  void ClearUiChanged();
  void MarkSaved();
  void MarkChanged();     // after whatever a scene file stores
  void ForgetSettings();  // the scene became another one by itself: nothing of that is a step
  void TakeBack();        // whatever a scene file stores is as it was after the last step
  bool ChangedFromSave() const;

  void Undo();
  void Redo();
  bool TakeBackPull();                           // of a number that the hand held until now; false: there is none
  bool GetUndoName(std::string* caption) const;  // false = nothing to name
  bool GetRedoName(std::string* caption) const;

 private:
  void RememberScene();
  void Go(const s_ED_Step&, bool back);

  u64 clean_hash = 0;
  std::optional<t_ED_SceneMemory> memory;  // of the scene after the last step; none = it is another one now
  std::vector<s_NodRef> selected;          // then
  bool has_changed = false;                // since then
  // The number that the hand changes by pulling, now and at the last step: that is one step.
  const s_WND *pulls = nullptr, *pulled = nullptr;
  bool was_modified = false;  // before that
};
extern c_ED_scene ED_scene;
extern u32 ED_ReplayDepth;  // above 0 nothing is recorded

// Nothing is recorded while one of these lives.
struct s_ED_Unrecorded {
  s_ED_Unrecorded() { ED_ReplayDepth++; }
  ~s_ED_Unrecorded() { ED_ReplayDepth--; }
  s_ED_Unrecorded(const s_ED_Unrecorded&) = delete;
  s_ED_Unrecorded& operator=(const s_ED_Unrecorded&) = delete;
};

u64 ED_SCN_GetCleanStateHash();  // of the scene's lighting
std::string ED_HISTORY_Text(const s_ED_JournalRecord&);

bool ED_SCN_ChangedFromSave();
