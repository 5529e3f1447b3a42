// Walking the journal back and forth, and how it reads in the menu and on the History page.
#include <algorithm>
#include <utility>

#include "base/format.h"
#include "base/numbers.h"
#include "engine/core/log.h"
#include "engine/desktop/controls.h"
#include "game/editor/panel/panel.h"
#include "game/editor/panel/panel_pages.h"
#include "game/editor/selection/entity_commands.h"
#include "game/editor/selection/journal.h"
#include "game/editor/selection/selection.h"
#include "game/editor/selection/selection_properties.h"
#include "game/editor/test_game.h"
#include "game/editor/view/modes.h"
#include "game/scene/entity_list.h"

namespace {

enum e_Inverse {
  NONE,      // a place that was set stays
  OPPOSITE,  // of selecting and deselecting
  NEGATED,
  RECIPROCAL,
};
enum e_Form { ENTITY, SUB, SELECTION };
constexpr u32 SELECT = 1000, DESELECT = 1001;  // stand beside the entity commands

struct s_Kind {
  u32 type;
  e_Form form;
  u32 command;
  e_Inverse inverse;
  bool ends_undo;  // what is older in its step stays done
  const char *caption, *history;
};
constexpr u32 NO_COMMAND = 1002;
constexpr const char* CHOOSING = "Selection / deselection";
constexpr s_Kind KINDS[] = {
    {JT_SELECT, ENTITY, SELECT, OPPOSITE, false, CHOOSING, "Select entity: %s"},
    {JT_DESELECT, ENTITY, DESELECT, OPPOSITE, false, CHOOSING, "Deselect entity: %s"},
    {JT_SELECT_SUB, SUB, SELECT, OPPOSITE, false, CHOOSING, "Select sub-entity: %s : %d"},
    {JT_DESELECT_SUB, SUB, DESELECT, OPPOSITE, false, CHOOSING, "Deselect sub-entity: %s : %d"},
    {JT_SET_POS, ENTITY, EC_SET_POS, NONE, false, "Set pos", "Set pos %s (%1.2f,%1.2f,%1.2f)"},
    {JT_SET_POS_SUB, SUB, EC_SET_POS, NONE, true, "Set pos", "Set pos %s : %d (%1.2f,%1.2f,%1.2f)"},
    {JT_MOVE, ENTITY, EC_MOVE_BY, NEGATED, false, "Change pos", "Change pos %s (%1.2f,%1.2f,%1.2f)"},
    {JT_MOVE_SUB, SUB, EC_MOVE_BY, NEGATED, false, "Change pos", "Change pos %s : %d (%1.2f,%1.2f,%1.2f)"},
    {JT_SET_SCALE, ENTITY, EC_SET_SCALE, NONE, true, nullptr, "Set scale %s (%1.2f,%1.2f,%1.2f)"},
    {JT_SET_SCALE_SUB, SUB, EC_SET_SCALE, NONE, true, nullptr, "Set scale %s : %d (%1.2f,%1.2f,%1.2f)"},
    {JT_MULT_SCALE, ENTITY, EC_MULT_SCALE, RECIPROCAL, false, "Mult scale", "Mult scale %s (%1.2f,%1.2f,%1.2f)"},
    {JT_MULT_SCALE_SUB, SUB, EC_MULT_SCALE, RECIPROCAL, false, "Mult scale", "Mult scale %s : %d (%1.2f,%1.2f,%1.2f)"},
    {JT_SET_ROT, ENTITY, EC_SET_ROT, NONE, true, nullptr, "Set rot %s (%1.2f,%1.2f,%1.2f)"},
    {JT_SET_ROT_SUB, SUB, EC_SET_ROT, NONE, true, nullptr, "Set rot %s : %d (%1.2f,%1.2f,%1.2f)"},
    {JT_ROTATE, ENTITY, EC_ROTATE_BY, NEGATED, false, "Change rot", "Change rot %s (%1.2f,%1.2f,%1.2f)"},
    {JT_ROTATE_SUB, SUB, EC_ROTATE_BY, NEGATED, false, "Change rot", "Change rot %s : %d (%1.2f,%1.2f,%1.2f)"},
    {JT_ROTATE_AROUND, ENTITY, EC_ROTATE_AROUND, NEGATED, true, "Rotate around", "Rotate around"},
    {JT_ROTATE_AROUND_SUB, SUB, EC_ROTATE_AROUND, NEGATED, true, "Rotate around", "Rotate around"},
    {JT_ROTATE_AROUND_LOCAL, ENTITY, EC_ROTATE_AROUND_LOCAL, NEGATED, true, "Local Rotate around",
     "Local Rotate around"},
    {JT_ROTATE_AROUND_LOCAL_SUB, SUB, EC_ROTATE_AROUND_LOCAL, NEGATED, true, "Local Rotate around",
     "Local Rotate around"},
    {JT_SEL_ROTATE_AROUND, SELECTION, EC_ROTATE_AROUND, NEGATED, false, "Selected rot around", "Sel rot around"},
    {JT_SEL_ROTATE_AROUND_LOCAL, SELECTION, EC_ROTATE_AROUND_LOCAL, NEGATED, false, "Selected loc rot around",
     "Sel loc rot around"},
    {JT_SEL_MOVE, SELECTION, EC_MOVE_BY, NEGATED, false, "Selected change pos",
     "Selected change pos (%1.2f,%1.2f,%1.2f)"},
    {JT_SEL_ROTATE, SELECTION, EC_ROTATE_BY, NEGATED, false, "Selected change rot",
     "Selected change rot (%1.2f,%1.2f,%1.2f)"},
    {JT_SEL_MULT_SCALE, SELECTION, EC_MULT_SCALE, RECIPROCAL, false, "Selected mult scale",
     "Selected mult scale (%1.2f,%1.2f,%1.2f)"},
    {JT_SEL_WORLD_ROT, SELECTION, EC_WORLD_ROT, NEGATED, false, "Change world rot",
     "Change world rot (%1.2f,%1.2f,%1.2f)"},
    {JT_SEL_LOCAL_ROT, SELECTION, EC_LOCAL_ROT, NEGATED, false, "Change local rot",
     "Change local rot (%1.2f,%1.2f,%1.2f)"},
    {JT_MADE, SELECTION, NO_COMMAND, NONE, false, "Create", "Create"},
    {JT_DELETED, SELECTION, NO_COMMAND, NONE, false, "Delete", "Delete"},
    {JT_SETTINGS, ENTITY, NO_COMMAND, NONE, false, "Settings", "Settings %s"},
};

const s_Kind* KindOf(u32 type) {
  const s_Kind* kind = std::ranges::find(KINDS, type, &s_Kind::type);
  return kind == std::end(KINDS) ? nullptr : kind;
}

std::vector<s_ED_SelItem> TargetsOf(const s_ED_JournalRecord& record, const s_Kind& kind) {
  if (kind.form == SELECTION) return ED_SEL_GetMovable();
  const s_ED_SelItem entry = ED_SEL_Find(record.node);
  return entry.entity ? std::vector{entry} : std::vector<s_ED_SelItem>();
}

// Nodes that still stand as `from` get `to`. Returns the others: something that is not recorded has moved them since,
// so they take the command.
std::vector<s_ED_SelItem> PutUntouched(const std::vector<s_ED_Change>& changes, s_ED_Stand s_ED_Change::*from,
                                       s_ED_Stand s_ED_Change::*to) {
  std::vector<s_ED_SelItem> touched;
  c_ED_SectorChanges sectors;
  for (const s_ED_Change& change : changes) {
    const s_ED_SelItem entry = ED_SEL_Find(change.name);
    if (!entry.entity) continue;
    if (ED_NOD_GetStand(entry.Node()) == change.*to) continue;
    if (ED_NOD_GetStand(entry.Node()) != change.*from) {
      touched.push_back(entry);
      continue;
    }
    sectors.Collect(entry.Root());
    ED_NOD_SetStand(entry.Node(), change.*to);
    ED_TESTGAME_Forget(entry.Node());
    ED_ent_list.Get(entry.entity)->UpdateBounds();
    sectors.Collect(entry.Root());
  }
  sectors.Update();
  return touched;
}

void Run(const std::vector<s_ED_SelItem>& entries, u32 command, const s_ED_Turn& values) {
  const s_ED_Unrecorded unrecorded;
  const s_ED_Unlocked unlocked;  // what was hidden since must not fall out of step
  if (command != SELECT && command != DESELECT) return ED_ENT_CommandAll(entries, command, values);
  for (const s_ED_SelItem& entry : entries)
    command == SELECT ? ED_selection.Select(entry) : ED_selection.Deselect(entry);
}

void TakeBack(const s_ED_JournalRecord& record, const s_Kind& kind) {
  if (kind.inverse == NONE) return;
  const std::vector<s_ED_SelItem> entries =
      record.changes ? PutUntouched(*record.changes, &s_ED_Change::after, &s_ED_Change::before)
                     : TargetsOf(record, kind);
  const c_Vector3 v = record.vector;
  switch (kind.inverse) {
    case NONE:
      break;
    case OPPOSITE:
      return Run(entries, kind.command == SELECT ? DESELECT : SELECT, {});
    case RECIPROCAL:
      return Run(entries, kind.command, {{}, {Ratio(1, v.x, 1), Ratio(1, v.y, 1), Ratio(1, v.z, 1)}});
    case NEGATED:
      if (kind.command == EC_MOVE_BY || kind.command == EC_ROTATE_BY || kind.command == EC_ROTATE_AROUND)
        return Run(entries, kind.command, {record.pivot, -v});
      // Turns about one axis after another come off in the opposite order.
      for (int axis = 2; axis >= 0; axis--) {
        c_Vector3 one;
        one[axis] = -v[axis];
        if (one[axis] != 0) Run(entries, kind.command, {record.pivot, one});
      }
  }
}

void Restore(const std::vector<s_ED_StateChange>& changes, s_ED_State s_ED_StateChange::*to) {
  const s_ED_Unlocked unlocked;
  for (const s_ED_StateChange& change : changes) ED_MEMORY_Restore(change.entity, change.*to);
  ED_selection.SelectionChanged();  // what is drawn of it depends on its settings
}

// Brings a record's entities into the scene or takes them out of it, or gives them back their settings; false for
// records of another kind.
bool ChangeEntities(s_ED_JournalRecord* record, bool undo) {
  if (record->type < JT_MADE || record->type > JT_SETTINGS) return false;
  const s_ED_Unrecorded unrecorded;
  if (record->type == JT_SETTINGS) {
    Restore(record->settings, undo ? &s_ED_StateChange::before : &s_ED_StateChange::after);
    return true;
  }
  if ((record->type == JT_DELETED) == undo) {
    record->entities = ED_PARCEL_Unpack(std::exchange(record->parcel, {}));
    for (const u32 index : record->entities) ED_selection.Select({index, nullptr});
  } else {
    record->parcel = ED_PARCEL_Pack(record->entities);
    ED_ENT_Delete(record->entities);
  }
  return true;
}

int CaptionOf(const s_ED_JournalRecord& record, std::string* caption) {
  const char* text = KindOf(record.type)->caption;
  if (text) *caption = text;
  return text != nullptr;
}

}  // namespace

void ED_ExecuteJournalRecord(const s_ED_JournalRecord& record) {
  const s_Kind* kind = KindOf(record.type);
  if (!kind) return;
  const std::vector<s_ED_SelItem> entries =
      record.changes ? PutUntouched(*record.changes, &s_ED_Change::before, &s_ED_Change::after)
                     : TargetsOf(record, *kind);
  if (entries.empty() && kind->form == SUB && kind->inverse == OPPOSITE)
    LG(LOG_ERROR, "Sub-entity not found: %d in %d", static_cast<i32>(record.node.id),
       static_cast<i32>(record.node.id >> 32));
  Run(entries, kind->command, {record.pivot, record.vector});
}

void c_ED_scene::Undo() {
  RecordSettings();
  if (!cursor) return;
  const u32 group = records[cursor - 1].group;
  const c_ED_SelectingMany many;
  for (bool applies = true; cursor && records[cursor - 1].group == group;) {
    if (ChangeEntities(&records[--cursor], true)) continue;
    const s_ED_JournalRecord record = records[cursor];
    const s_Kind& kind = *KindOf(record.type);
    if (applies) TakeBack(record, kind);
    if (kind.ends_undo) applies = false;
  }
  MarkChanged();
  RememberSettings();
}

void c_ED_scene::Redo() {
  RecordSettings();
  if (cursor == records.size()) return;
  const u32 group = records[cursor].group;
  const c_ED_SelectingMany many;
  while (cursor < records.size() && records[cursor].group == group) {
    s_ED_JournalRecord& record = records[cursor++];
    if (!ChangeEntities(&record, false)) ED_ExecuteJournalRecord(record);
  }
  MarkChanged();
  RememberSettings();
}

void ED_Undo() {
  ED_MOUSE_EndDrag();
  ED_scene.Undo();
  ED_WIN_FollowScene();
  ED_WIN_RefreshPage();
}

void ED_Redo() {
  ED_MOUSE_EndDrag();
  ED_scene.Redo();
  ED_WIN_FollowScene();
  ED_WIN_RefreshPage();
}

// A step goes by the name of its first record.
int c_ED_scene::GetUndoName(std::string* caption) const {
  if (!cursor) return 0;
  size_t first = cursor - 1;
  while (first && records[first - 1].group == records[first].group) first--;
  return CaptionOf(records[first], caption);
}

int c_ED_scene::GetRedoName(std::string* caption) const {
  return cursor < records.size() && CaptionOf(records[cursor], caption);
}

// ---- the History page ----

constexpr int HISTORY_LIST = 1050;

std::string ED_HISTORY_Text(const s_ED_JournalRecord& record) {
  const s_Kind* kind = KindOf(record.type);
  if (!kind) return FMT_Text("Unknown Command : %d", record.type);
  const s_NOD* root = ED_ent_list.GetNod(record.node.entity);
  const bool of_scene = record.type == JT_SETTINGS && !record.node.entity;
  const char* name = root ? root->dev_name : of_scene ? "of the scene" : "_not_loaded_";
  const c_Vector3 v = record.vector;
  if (kind->form == SELECTION) return FMT_Text(kind->history, v.x, v.y, v.z);
  if (kind->form == ENTITY) return FMT_Text(kind->history, name, v.x, v.y, v.z);
  return FMT_Text(kind->history, name, static_cast<i32>(record.node.id), v.x, v.y, v.z);
}

static void FillHistory(s_WND* page) {
  s_WND* list = GetDlgItem(page, HISTORY_LIST);
  LST_Clear(list);
  for (size_t i = 0; i < ED_scene.records.size(); i++) {
    if (i == ED_scene.cursor) LST_Add(list, ""), LST_Add(list, "===== Redo =====");
    LST_Add(list, ED_HISTORY_Text(ED_scene.records[i]).c_str());
  }
}

void ED_HISTORY_FillList() { FillHistory(ED_win.page); }

iptr ED_HISTORY_DlgProc(s_WND* page, u32 msg, uptr w, iptr) {
  switch (msg) {
    case WM_INITDIALOG:
      ED_WIN_PlaceWindow(page);
      FillHistory(page);
      SetFocus(GetDlgItem(page, HISTORY_LIST));
      break;
    case WM_SIZE: {
      RECT client;
      GetClientRect(page, &client);
      MoveWindow(GetDlgItem(page, HISTORY_LIST), 0, 0, client.right, client.bottom);
      break;
    }
    case WM_COMMAND:
      if (LoWord(w) == IDCANCEL) ED_FocusView();
      break;
  }
  return 0;
}
