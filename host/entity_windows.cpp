/*
 * Fills two dialogs from the scene's entity list and applies what the user marks in them. For
 * selecting, ListChoices copies names and marks into `choices` before the dialog opens; SelectProc
 * works on that copy, and RunSelectWindow turns it into the selection after OK. For hiding there
 * is no copy: the lists are filled straight from the switches and flags, and HideAndShow writes
 * them back while the dialog still stands. Rows carry an index as their data, because a row's
 * number does not tell which entry it shows.
 */
#include "host/entity_windows.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "base/format.h"
#include "engine/desktop/controls.h"
#include "engine/desktop/window_data.h"
#include "game/editor/dialogs/small_dialogs.h"
#include "game/editor/selection/journal.h"
#include "game/editor/selection/selection_properties.h"
#include "game/editor/settings.h"
#include "game/scene/entity_list.h"

namespace {

bool IsOkOrCancel(u32 msg, uptr w) { return msg == WM_COMMAND && (LoWord(w) == IDOK || LoWord(w) == IDCANCEL); }

// ---- selecting ----

enum : int { MARK_ALL = 1039, MARK_NONE = 1040, INVERT_MARKS = 1041, FILTER = 1052, ENTRIES = 1244 };

// A null node in `entry` stands for the whole entity, otherwise it is one part of the entity with
// that number.
struct s_Choice {
  s_ED_SelItem entry;
  std::string name;
  bool marked = false;
};
std::vector<s_Choice> choices;  // a row's data is its place here; marks outlive the search
bool marks_changed = false;     // since the window opened or "Mark none"

// Children that are entities themselves are passed over with all below them. A part at any depth
// is named after the root alone: a wheel under the axle of a car reads "car : wheel".
void AddNodes(const s_NOD* root, const s_NOD* nod) {
  for (s_NOD* child : nod->children) {
    if (child->flags & NF_ENTITY) continue;
    choices.push_back({{root->entity, child}, FMT_Text("%s : %s", root->dev_name, child->dev_name)});
    AddNodes(root, child);
  }
}

void ListChoices() {
  choices.clear();
  marks_changed = false;
  for (u32 i = 1; i < ED_ent_list.count; i++) {
    const s_NOD* root = ED_ent_list.GetNod(i);
    if (!ED_NOD_MayChoose(root)) continue;
    choices.push_back({{i, nullptr}, root->dev_name});
    if (ED_sub_select) AddNodes(root, root);
  }
  for (s_Choice& choice : choices) choice.marked = ED_selection.IsSelected(choice.entry);
  // Whole entries move, so the marks set above go along. The places must not change after this
  // while the dialog is open, since its rows refer to them.
  std::ranges::stable_sort(choices, [](auto& a, auto& b) { return strcasecmp(a.name.c_str(), b.name.c_str()) < 0; });
}

// Letter case does not count, and an empty search finds everything. A part's text holds its root's
// name, so a search for the root finds its listed parts too.
bool IsFound(s_WND* dlg, const s_Choice& choice) {
  return strcasestr(choice.name.c_str(), ED_GetItemText(dlg, FILTER).c_str()) != nullptr;
}

// What the search finds, and below it what is marked besides: nothing is taken that one doesn't see.
void ShowChoices(s_WND* dlg) {
  s_WND* list = GetDlgItem(dlg, ENTRIES);
  LST_Clear(list);
  // First the found entries, marked or not, then the marked ones that were not found. With barn,
  // hill and a marked tank, the search "hi" gives the rows hill and tank, and barn is left out.
  for (const bool found : {true, false})
    for (iptr i = 0; i < std::ssize(choices); i++)
      if (IsFound(dlg, choices[i]) == found && (found || choices[i].marked))
        LST_Mark(list, LST_Add(list, choices[i].name.c_str(), i), choices[i].marked);
}

void ChangeMarks(s_WND* dlg, int command) {
  // "Mark none" also takes back that marks were changed, so a search followed by OK again means
  // all that it finds.
  marks_changed = command != MARK_NONE;
  s_WND* list = GetDlgItem(dlg, ENTRIES);
  for (int row = 0; row < LST_Count(list); row++) {
    const bool shown = LST_IsMarked(list, row);
    // After a click in the list, the row's own mark is the truth and is copied to the choice.
    // MARK_NONE matches none of the cases and comes out false.
    const bool marked = command == ENTRIES ? shown : command == INVERT_MARKS ? !shown : command == MARK_ALL;
    choices[LST_Data(list, row)].marked = marked;
    LST_Mark(list, row, marked);
  }
}

// Who looks for a name and changes no mark means all that have it.
void TakeFound(s_WND* dlg) {
  const auto is_found = [dlg](const s_Choice& choice) { return IsFound(dlg, choice); };
  if (marks_changed || ED_GetItemText(dlg, FILTER).empty() || std::ranges::none_of(choices, is_found)) return;
  // Replaces the old marks as well: with tank selected before, the search "hi" and OK take hill
  // alone.
  for (s_Choice& choice : choices) choice.marked = is_found(choice);
}

iptr SelectProc(s_WND* dlg, u32 msg, uptr w, iptr) {
  const int id = msg == WM_COMMAND ? LoWord(w) : 0;
  if (msg == WM_INITDIALOG || (id == FILTER && HiWord(w) == EN_CHANGE)) ShowChoices(dlg);
  if (id == ENTRIES || (id >= MARK_ALL && id <= INVERT_MARKS)) ChangeMarks(dlg, id);
  // Needs the search field, so it comes before EndDialog.
  if (IsOkOrCancel(msg, w) && id == IDOK) TakeFound(dlg);
  if (IsOkOrCancel(msg, w)) EndDialog(dlg, id);
  return msg == WM_INITDIALOG;
}

// ---- hiding ----

enum : int { SHOWN_KINDS = 1244, HIDDEN_ENTITIES = 1245 };

// What each show switch hides; null: nothing goes by it.
constexpr const char* KIND_NAMES[SHOW_SWITCHES] = {"models",
                                                   "dummies",
                                                   "lights",
                                                   "collisions",
                                                   "effects",
                                                   "hideouts",
                                                   "players",
                                                   "sectors and portals",
                                                   nullptr,
                                                   "occluders",
                                                   "effect spheres",
                                                   "sounds",
                                                   "collisions for walking",
                                                   "collisions for missiles",
                                                   nullptr,
                                                   "fauna",
                                                   nullptr,
                                                   "scripting helpers",
                                                   "MP helpers",
                                                   "respawn points",
                                                   "level items",
                                                   "spectator cameras",
                                                   "north",
                                                   "AI array: orange where soldiers walk, blue where they do not",
                                                   "corners",
                                                   "expected dangers",
                                                   "interest points",
                                                   "sound sectors and portals",
                                                   "sound dummies",
                                                   "sound occluders",
                                                   "sound includers",
                                                   "rain",
                                                   "sound space"};

// A mark means shown in the first list but hidden in the second. The row data is needed because
// null names are left out: occluders are switch 9, but only the ninth name to be added, which is
// place 8 counted from 0.
void ShowWhatIsHidden(s_WND* dlg) {
  s_WND *kinds = GetDlgItem(dlg, SHOWN_KINDS), *entities = GetDlgItem(dlg, HIDDEN_ENTITIES);
  for (u32 i = 0; i < SHOW_SWITCHES; i++)
    if (KIND_NAMES[i]) LST_Mark(kinds, LST_Add(kinds, KIND_NAMES[i], i), ED_show_switches.now[i] != 0);
  for (u32 i = 1; i < ED_ent_list.count; i++)
    if (const s_NOD* root = ED_ent_list.GetNod(i); ED_NOD_MayEdit(root) && root->kind != NK_BACKGROUND)
      LST_Mark(entities, LST_Add(entities, root->dev_name, i), (root->flags & NF_LOCKED) != 0);
}

// Goes down through the entity's own parts and stops at children that are entities themselves,
// which keep their flag.
void ShowEntity(s_NOD* nod) {
  nod->flags &= ~NF_LOCKED;
  for (s_NOD* child : nod->children)
    if (!(child->flags & NF_ENTITY)) ShowEntity(child);
}

void HideAndShow(s_WND* dlg) {
  s_WND *kinds = GetDlgItem(dlg, SHOWN_KINDS), *entities = GetDlgItem(dlg, HIDDEN_ENTITIES);
  for (int row = 0; row < LST_Count(kinds); row++) {
    const u32 shown = LST_IsMarked(kinds, row);
    if (std::exchange(ED_show_switches.now[LST_Data(kinds, row)], shown) != shown) ED_scene.MarkChanged();
  }
  for (int row = 0; row < LST_Count(entities); row++) {
    s_NOD* root = ED_ent_list.GetNod(static_cast<u32>(LST_Data(entities, row)));
    const bool hidden = LST_IsMarked(entities, row);
    // Entities whose mark still fits the flag are left alone. Otherwise ShowEntity would also
    // clear the flag on single parts below a root that was shown all along.
    if (hidden == ((root->flags & NF_LOCKED) != 0)) continue;
    if (hidden)
      ED_NOD_Hide(root, false);
    else
      ShowEntity(root);
    ED_scene.MarkChanged();
  }
}

iptr HideProc(s_WND* dlg, u32 msg, uptr w, iptr) {
  if (msg == WM_INITDIALOG) ShowWhatIsHidden(dlg);
  if (msg == WM_COMMAND && LoWord(w) == IDOK) HideAndShow(dlg);
  if (IsOkOrCancel(msg, w)) EndDialog(dlg, LoWord(w));
  return msg == WM_INITDIALOG;
}

}  // namespace

void RunSelectWindow() {
  ListChoices();
  // Anything but OK leaves the selection as it was.
  if (ED_RunDialog("IDD_SELECT", SelectProc) != IDOK) return;
  // Lives until the function returns, so it spans both the emptying and the refilling of the
  // selection.
  const c_ED_SelectingMany many;
  ED_selection.DeselectAll();
  for (const s_Choice& choice : choices)
    if (choice.marked) ED_selection.Select(choice.entry);
}

void RunHideWindow() { ED_RunDialog("IDD_HIDE", HideProc); }
