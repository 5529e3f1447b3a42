// Walking the journal back and forth, and how it reads in the menu and on the History page.
#include <algorithm>

#include "base/format.h"
#include "engine/desktop/controls.h"
#include "game/editor/panel/panel.h"
#include "game/editor/panel/panel_pages.h"
#include "game/editor/save_as.h"
#include "game/editor/selection/journal.h"
#include "game/editor/selection/selection.h"
#include "game/editor/selection/selection_properties.h"
#include "game/editor/test_game.h"
#include "game/editor/view/modes.h"
#include "game/editor_tools/ai_array_commands.h"
#include "game/scene/entity_list.h"

namespace {

// Decides which arguments the history text gets: the name, the name and the number of the part, or
// the vector alone.
enum e_Form { ENTITY, SUB, SELECTION };
struct s_Kind {
  u32 type;
  e_Form form;
  // The caption is for the menu; the other is a format whose fields must follow the order of
  // arguments in ED_HISTORY_Text.
  const char *caption, *history;
};
constexpr const char* CHOOSING = "Selection / deselection";
constexpr s_Kind KINDS[] = {
    {JT_SELECT, ENTITY, CHOOSING, "Select entity: %s"},
    {JT_DESELECT, ENTITY, CHOOSING, "Deselect entity: %s"},
    {JT_SELECT_SUB, SUB, CHOOSING, "Select sub-entity: %s : %d"},
    {JT_DESELECT_SUB, SUB, CHOOSING, "Deselect sub-entity: %s : %d"},
    {JT_SET_POS, ENTITY, "Set pos", "Set pos %s (%1.2f,%1.2f,%1.2f)"},
    {JT_SET_POS_SUB, SUB, "Set pos", "Set pos %s : %d (%1.2f,%1.2f,%1.2f)"},
    {JT_MOVE, ENTITY, "Change pos", "Change pos %s (%1.2f,%1.2f,%1.2f)"},
    {JT_MOVE_SUB, SUB, "Change pos", "Change pos %s : %d (%1.2f,%1.2f,%1.2f)"},
    {JT_SET_SCALE, ENTITY, "Set scale", "Set scale %s (%1.2f,%1.2f,%1.2f)"},
    {JT_SET_SCALE_SUB, SUB, "Set scale", "Set scale %s : %d (%1.2f,%1.2f,%1.2f)"},
    {JT_MULT_SCALE, ENTITY, "Mult scale", "Mult scale %s (%1.2f,%1.2f,%1.2f)"},
    {JT_MULT_SCALE_SUB, SUB, "Mult scale", "Mult scale %s : %d (%1.2f,%1.2f,%1.2f)"},
    {JT_SET_ROT, ENTITY, "Set rot", "Set rot %s (%1.2f,%1.2f,%1.2f)"},
    {JT_SET_ROT_SUB, SUB, "Set rot", "Set rot %s : %d (%1.2f,%1.2f,%1.2f)"},
    {JT_ROTATE, ENTITY, "Change rot", "Change rot %s (%1.2f,%1.2f,%1.2f)"},
    {JT_ROTATE_SUB, SUB, "Change rot", "Change rot %s : %d (%1.2f,%1.2f,%1.2f)"},
    {JT_ROTATE_AROUND, ENTITY, "Rotate around", "Rotate around"},
    {JT_ROTATE_AROUND_SUB, SUB, "Rotate around", "Rotate around"},
    {JT_ROTATE_AROUND_LOCAL, ENTITY, "Local Rotate around", "Local Rotate around"},
    {JT_ROTATE_AROUND_LOCAL_SUB, SUB, "Local Rotate around", "Local Rotate around"},
    {JT_SEL_ROTATE_AROUND, SELECTION, "Selected rot around", "Sel rot around"},
    {JT_SEL_ROTATE_AROUND_LOCAL, SELECTION, "Selected loc rot around", "Sel loc rot around"},
    {JT_SEL_MOVE, SELECTION, "Selected change pos", "Selected change pos (%1.2f,%1.2f,%1.2f)"},
    {JT_SEL_ROTATE, SELECTION, "Selected change rot", "Selected change rot (%1.2f,%1.2f,%1.2f)"},
    {JT_SEL_MULT_SCALE, SELECTION, "Selected mult scale", "Selected mult scale (%1.2f,%1.2f,%1.2f)"},
    {JT_SEL_WORLD_ROT, SELECTION, "Change world rot", "Change world rot (%1.2f,%1.2f,%1.2f)"},
    {JT_SEL_LOCAL_ROT, SELECTION, "Change local rot", "Change local rot (%1.2f,%1.2f,%1.2f)"},
    {JT_MADE, SELECTION, "Create", "Create"},
    {JT_DELETED, SELECTION, "Delete", "Delete"},
    {JT_SETTINGS, ENTITY, "Settings", "Settings %s"},
};

// Null for a type that the table lacks. A new type of record needs a row here to have a name.
const s_Kind* KindOf(u32 type) {
  const s_Kind* kind = std::ranges::find(KINDS, type, &s_Kind::type);
  return kind == std::end(KINDS) ? nullptr : kind;
}

// Names a step after what was done; selecting may have come before it.
bool CaptionOf(const s_ED_Step& step, std::string* caption) {
  for (const s_ED_JournalRecord& record : step.records) {
    *caption = KindOf(record.type)->caption;
    // Goes on while the records just select, so the first real change names the step: two
    // selections and a move read "Change pos". A step of nothing but selections keeps their common
    // caption.
    if (*caption != CHOOSING) break;
  }
  return true;
}

// Fills the entries directly and reports the change once at the end. Names that no longer lead to
// an entity are left out.
void Select(const std::vector<s_NodRef>& names) {
  ED_selection.entries.clear();
  for (const s_NodRef& name : names)
    if (const s_ED_SelItem entry = ED_SEL_Find(name); entry.entity) ED_selection.entries.push_back(entry);
  ED_selection.SelectionChanged();
}

}  // namespace

// Walks over one step in either direction; the callers move the cursor. Both guards last to the
// end, so they span the restoring as well as the selecting.
void c_ED_scene::Go(const s_ED_Step& step, bool back) {
  const s_ED_Unrecorded unrecorded;
  const c_ED_SelectingMany many;
  // A step that only selected something has no changes; walking over it does not mark the scene as
  // changed.
  if (!step.changes.empty()) {
    constexpr auto BEFORE = &s_ED_StateChange::before, AFTER = &s_ED_StateChange::after;
    // The first member is the state to leave, the second the state to reach. Going back leaves
    // `after` for `before`, going forward the reverse.
    ED_MEMORY_Restore(step.changes, back ? AFTER : BEFORE, back ? BEFORE : AFTER, &*memory);
    ED_SCN_StayMoved();
    MarkChanged();
    RememberScene();
  }
  // Comes after the restoring, because names are looked up among the nodes and a deleted one has
  // to be back to be found.
  Select(back ? step.selected_before : step.selected_after);
  // Read from the selection itself and not copied from the step, since names that were not found
  // are missing from it.
  selected = ED_SEL_Names();
}

void c_ED_scene::Undo() {
  // Has to come before the cursor is read: settings that were still open may become a step, and
  // that step is then the first to be undone.
  RecordSettings();
  // The cursor counts the steps that are in force. At 3 this takes back steps[2] and leaves 2; at
  // 0 there is nothing to do.
  if (cursor) Go(steps[--cursor], true);
}

void c_ED_scene::Redo() {
  RecordSettings();
  // Mirrors Undo: at 2 it applies steps[2] and leaves 3. A cursor equal to the size means that
  // nothing is left to redo.
  if (cursor < steps.size()) Go(steps[cursor++], false);
}

// Returns false, with nothing touched, when there is no pull to take back.
bool c_ED_scene::TakeBackPull() {
  if (!pulls && !pulled) return false;
  // Noted before the settings are recorded, so that a step added there is undone as well. With a
  // finished pull and the cursor at 5, the goal is 4; one more step makes it 6, and the loop
  // undoes two.
  const size_t before = pulled ? cursor - 1 : cursor;
  RecordSettings();  // its field has lost the focus, so the last bit is a step of its own
  while (cursor > before) Undo();
  // Undoing marks the scene as changed; the mark goes again if the scene was unmodified before the
  // pull.
  if (!was_modified) flags &= ~u32{JF_MODIFIED};
  return true;
}

// The frame around both directions: ends whatever would get in the way, takes the step, then
// brings the windows up to date.
static void Walk(void (c_ED_scene::*step)()) {
  // Must be first. It may put back ED_scene itself, journal and cursor included, and the step has
  // to work on that one.
  ED_TESTGAME_RestoreScene();
  ED_MOUSE_EndDrag();
  const std::vector<c_Vector3> begun_area = ED_AIARRAY_TakeBegun();  // may have numbers of what comes back
  (ED_scene.*step)();
  ED_AIARRAY_GoOn(begun_area);
  ED_WIN_FollowScene();
  ED_WIN_RefreshPage();
}

void ED_Undo() {
  // A corner of an area just begun is taken back before any step of the journal; the journal stays
  // as it is then.
  if (!ED_AIARRAY_TakeBackCorner()) Walk(&c_ED_scene::Undo);
}
void ED_Redo() { Walk(&c_ED_scene::Redo); }

// False when there is nothing to undo, and the caption is left alone.
bool c_ED_scene::GetUndoName(std::string* caption) const { return cursor && CaptionOf(steps[cursor - 1], caption); }

bool c_ED_scene::GetRedoName(std::string* caption) const {
  return cursor < steps.size() && CaptionOf(steps[cursor], caption);
}

// ---- the History page ----

constexpr int HISTORY_LIST = 1050;

std::string ED_HISTORY_Text(const s_ED_JournalRecord& record) {
  const s_Kind* kind = KindOf(record.type);
  if (!kind) return FMT_Text("Unknown Command : %d", record.type);
  const s_NOD* root = ED_ent_list.GetNod(record.node.entity);
  // Settings without an entity belong to the scene, so a missing root does not mean that something
  // failed to load.
  const bool of_scene = record.type == JT_SETTINGS && !record.node.entity;
  const char* name = root ? root->dev_name : of_scene ? "of the scene" : "_not_loaded_";
  const c_Vector3 v = record.vector;
  // Formats with fewer fields, such as "Select entity: %s", leave the trailing numbers unused.
  if (kind->form == SELECTION) return FMT_Text(kind->history, v.x, v.y, v.z);
  if (kind->form == ENTITY) return FMT_Text(kind->history, name, v.x, v.y, v.z);
  return FMT_Text(kind->history, name, static_cast<i32>(record.node.id), v.x, v.y, v.z);
}

static void FillHistory(s_WND* page) {
  s_WND* list = GetDlgItem(page, HISTORY_LIST);
  LST_Clear(list);
  const auto add = [list](const s_ED_Step& step) {
    for (const s_ED_JournalRecord& record : step.records) LST_Add(list, ED_HISTORY_Text(record).c_str());
  };
  for (size_t i = 0; i < ED_scene.cursor; i++) add(ED_scene.steps[i]);
  add(ED_scene.under_way);
  // The redo part is left out while a step is still under way, and when the cursor has reached the
  // end.
  if (!ED_scene.under_way.records.empty() || ED_scene.cursor == ED_scene.steps.size()) return;
  LST_Add(list, "");
  LST_Add(list, "===== Redo =====");
  for (size_t i = ED_scene.cursor; i < ED_scene.steps.size(); i++) add(ED_scene.steps[i]);
}

void ED_HISTORY_FillList() { FillHistory(ED_win.page); }

iptr ED_HISTORY_DlgProc(s_WND* page, u32 msg, uptr w, iptr) {
  switch (msg) {
    case WM_INITDIALOG:
      ED_WIN_PlaceWindow(page);
      // Passes its own handle, as ED_win.page need not be set while the page is still being
      // created.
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
      // Escape arrives as IDCANCEL. The page stays open and the keyboard goes back to the view.
      if (LoWord(w) == IDCANCEL) ED_FocusView();
      break;
  }
  // Zero for WM_INITDIALOG tells Windows to keep the focus that was set on the list.
  return 0;
}
