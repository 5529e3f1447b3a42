/*
 * Runs a modeless dialog for editing face sets, with a live preview on the animation editor's
 * character. Window messages reach ED_XICHT_DlgProc, which hands them to the single `editor`
 * object, made once the window exists and dropped when it is destroyed. Sliders and zero buttons
 * change the working copy in `weights` and the character, while the stored sets change through
 * Store, Delete and loading. set_changed marks edits not yet stored, data_changed marks what still
 * has to go to the file, and Save passes pending edits to Set before writing.
 */
#include "game/editor_tools/face_editor.h"

#include <algorithm>
#include <list>

#include "engine/desktop/controls.h"
#include "engine/desktop/keys.h"
#include "engine/files/paths.h"
#include "engine/skeleton/face_sets.h"
#include "engine/skeleton/faces.h"
#include "game/editor/dialogs/dialog_fields.h"
#include "game/editor/dialogs/small_dialogs.h"
#include "game/editor_tools/animation_editor/editor.h"
#include "game/editor_tools/tool_windows.h"

namespace {

constexpr int TEMPLATE = 244;
// Sliders hold whole numbers, so a weight of 0.25 is position 250 and the range runs from -2000 to
// 2000.
constexpr float STEPS_PER_WEIGHT = 1000, LARGEST_WEIGHT = 2;
constexpr u32 SWITCHES = 4;
constexpr char FILTER[] = "Xichter sets (*.dat)\0*.dat\0All Files (*.*)\0*.*\0";

enum : int {
  ID_LIST = 1011,
  ID_SET = 1012,
  ID_DELETE = 1014,
  ID_SAVE = 1015,
  ID_LOAD = 1016,
  ID_FIRST_SWITCH = 1017,
  ID_NAME = 1134,
  ID_ADD = 1485,
  ID_ZERO_ALL = 1486,
  ID_LOAD_FROM = 1507,
  ID_SAVE_AS = 1508,
};

constexpr struct {
  int slider, field, zero;
} WEIGHTS[] = {{1006, 1492, 1506}, {1007, 1494, 1042}, {1008, 1495, 1074}, {1001, 1487, 1501}, {1002, 1488, 1502},
               {1003, 1489, 1503}, {1004, 1490, 1504}, {1005, 1491, 1505}, {1009, 1496, 1100}, {1010, 1497, 1045}};

class c_ED_XichtEditor {
 public:
  s_WND* const window;
  WNDPROC list_proc = nullptr;

  explicit c_ED_XichtEditor(s_WND* dlg);
  void SetFileName(const std::string& new_path);
  bool Load(const std::string& file);
  bool Command(int id);
  void Slide(s_WND* slider);
  void Delete();
  bool HasUnsaved() const { return data_changed; }
  bool OfferToSave();

 private:
  s_WND* List() const { return GetDlgItem(window, ID_LIST); }
  std::string TypedName() const { return ED_GetItemText(window, ID_NAME); }
  s_FACE_Set* SetAt(int row) const { return row < 0 ? nullptr : reinterpret_cast<s_FACE_Set*>(LST_Data(List(), row)); }
  int RowOf(const s_FACE_Set*) const;
  int Ask(const char* text, u32 buttons) const { return MessageBox(window, text, "Question", buttons); }

  void SetWeight(size_t index, float value);
  void WeightsEdited();
  void ApplyWeights() const;
  void Show(int row);
  void ShowClicked();
  int Append(s_FACE_Set);
  void Remove(int row);
  void Store(const s_FACE_Set* replaced_unasked);
  void Set();
  bool Save();
  void SaveAs();
  void LoadFrom();

  // A std::list keeps its elements in place when others come and go, so the addresses held by the
  // rows and by `shown` stay good.
  std::list<s_FACE_Set> sets;   // in the order of the list's rows, which point to them
  s_FACE_Set* shown = nullptr;  // the list's selection has moved on by the time a click is heard
  decltype(s_FACE_Set::weights) weights = {};
  std::string path;
  bool data_changed = false;  // the sets differ from the file
  bool set_changed = false;   // the controls differ from the shown set
};

std::unique_ptr<c_ED_XichtEditor> editor;

c_ED_XichtEditor::c_ED_XichtEditor(s_WND* dlg) : window(dlg) {
  constexpr int END = LARGEST_WEIGHT * STEPS_PER_WEIGHT;
  for (size_t i = 0; i < weights.size(); i++) {
    RNG_SetRange(GetDlgItem(dlg, WEIGHTS[i].slider), -END, END);
    SetWeight(i, 0);
  }
}

// Compares addresses without reading through them, so it also accepts a pointer to a set that has
// been erased meanwhile.
int c_ED_XichtEditor::RowOf(const s_FACE_Set* set) const {
  for (int row = 0; row < LST_Count(List()); row++)
    if (SetAt(row) == set) return row;
  return -1;
}

// Clamps the slider alone: a weight of 2.5 is kept and printed as 2.500 while the slider stops at
// 2000. The character is left to ApplyWeights, so ten changes need one update.
void c_ED_XichtEditor::SetWeight(size_t index, float value) {
  weights[index] = value;
  const float position = std::clamp(value, -LARGEST_WEIGHT, LARGEST_WEIGHT) * STEPS_PER_WEIGHT;
  RNG_SetPos(GetDlgItem(window, WEIGHTS[index].slider), static_cast<int>(std::lround(position)));
  ED_SetItemNumber(window, WEIGHTS[index].field, "%1.3f", value);
}

void c_ED_XichtEditor::ApplyWeights() const {
  if (ED_animed.body.iske) XIC_SetWeights(ED_animed.body.iske->xic, weights.data(), std::size(WEIGHTS));
}

void c_ED_XichtEditor::WeightsEdited() {
  data_changed = set_changed = true;
  ApplyWeights();
}

void c_ED_XichtEditor::Slide(s_WND* slider) {
  for (size_t i = 0; i < weights.size(); i++)
    if (WEIGHTS[i].slider == GetDlgCtrlID(slider)) SetWeight(i, RNG_Pos(slider) / STEPS_PER_WEIGHT);
  WeightsEdited();
}

// Copies a row's set into the controls and drops edits not yet stored. Row -1 clears the selection
// and `shown` but leaves the controls as they were.
void c_ED_XichtEditor::Show(int row) {
  LST_SetSel(List(), row);
  shown = SetAt(LST_Sel(List()));
  set_changed = false;
  if (!shown) return;
  for (u32 bit = 0; bit < SWITCHES; bit++) CheckDlgButton(window, ID_FIRST_SWITCH + bit, shown->flags >> bit & 1);
  for (size_t i = 0; i < weights.size(); i++) SetWeight(i, shown->weights[i]);
  SetDlgItemText(window, ID_NAME, shown->name.c_str());
  ApplyWeights();
}

// The list has already selected the clicked row, so Cancel must move the selection back to the set
// that the controls belong to.
void c_ED_XichtEditor::ShowClicked() {
  const s_FACE_Set* const clicked = SetAt(LST_Sel(List()));
  const int answer = set_changed ? Ask("Xicht is changed! Do I have to set it?", MB_YESNOCANCEL) : IDNO;
  if (answer == IDCANCEL) return LST_SetSel(List(), RowOf(shown));
  if (answer == IDYES) Set();
  Show(RowOf(clicked) < 0 ? RowOf(shown) : RowOf(clicked));  // storing may have replaced the clicked one
}

int c_ED_XichtEditor::Append(s_FACE_Set set) {
  s_FACE_Set& added = sets.emplace_back(std::move(set));
  return LST_Add(List(), added.name.c_str(), reinterpret_cast<iptr>(&added));
}

void c_ED_XichtEditor::Remove(int row) {
  if (SetAt(row) == shown) shown = nullptr;
  // The row number doubles as the position in `sets`, so rows and sets must be added and removed
  // together.
  sets.erase(std::next(sets.begin(), row));
  LST_Delete(List(), row);
  data_changed = true;
}

// What the controls show becomes the last set, in place of the one of that name.
void c_ED_XichtEditor::Store(const s_FACE_Set* replaced_unasked) {
  s_FACE_Set set{TypedName(), 0, weights};
  if (set.name.empty()) return;
  if (const int row = LST_Find(List(), set.name.c_str()); row >= 0) {
    // Set passes the shown set, so updating it under its own name needs no question; Add passes
    // null and asks about a taken name.
    if (SetAt(row) != replaced_unasked && Ask("Xicht exists, replace?", MB_YESNO) != IDYES) return;
    Remove(row);
  }
  for (u32 bit = 0; bit < SWITCHES; bit++) set.flags |= IsDlgButtonChecked(window, ID_FIRST_SWITCH + bit) << bit;
  Show(Append(std::move(set)));
  data_changed = true;
}

void c_ED_XichtEditor::Set() {
  if (!shown || TypedName().empty()) return;
  set_changed = false;
  Store(shown);
}

// Goes by the typed name, not the selected row. The set after the deleted one moves into its row
// and is shown: row 1 stays 1, row 4 of rows 0 to 4 gives min(4, 3) = 3, and the last remaining
// set gives -1, nothing shown.
void c_ED_XichtEditor::Delete() {
  if (TypedName().empty()) return;
  const int named = LST_Find(List(), TypedName().c_str()), row = named < 0 ? LST_Sel(List()) : named;
  if (named >= 0) Remove(named);
  Show(std::min(row, LST_Count(List()) - 1));
  data_changed = true;
}

void c_ED_XichtEditor::SetFileName(const std::string& new_path) {
  path = new_path;
  SetWindowText(window, ED_FileNameOf(path).c_str());
}

// On a failed write data_changed stays up, and the false result makes OfferToSave hold the sets
// back.
bool c_ED_XichtEditor::Save() {
  if (set_changed) Set();
  if (!ED_WriteFile(path, FACE_WriteSets({sets.begin(), sets.end()}))) {
    ED_ErrorBox(window, FMT_Text("%s\nRead only - try to check out. (or error creating file)", path).c_str(), "Error");
    return false;
  }
  data_changed = false;
  FACE_LoadSets();  // the next test game's people have them
  MessageBox(window, "Saved", "Info", MB_OK);
  return true;
}

void c_ED_XichtEditor::SaveAs() {
  std::string file = ED_ChooseSaveFile({.title = "Save File...", .filter = FILTER, .dir = ED_FolderOf(path).c_str()});
  if (file.empty()) return;
  // Looks for a dot before a three-letter extension: "smile" becomes "smile.dat", "smile.txt"
  // stays, "smile.x" becomes "smile.x.dat". The length test keeps size() - 4 from wrapping round.
  if (file.size() < 4 || file[file.size() - 4] != '.') file += ".dat";
  SetFileName(file);
  Save();
}

// False: the sets must stay.
bool c_ED_XichtEditor::OfferToSave() {
  // With nothing changed, the answer is No without asking and the caller goes on; Cancel and a
  // failed save both give false.
  const int answer = data_changed ? Ask("Data set changed! Do I have to save it?", MB_YESNOCANCEL) : IDNO;
  return answer == IDNO || (answer == IDYES && Save());
}

bool c_ED_XichtEditor::Load(const std::string& file) {
  std::vector<u8> bytes;
  std::vector<s_FACE_Set> loaded;
  // Reading and parsing come before clearing, so a file that fails either leaves the present sets
  // untouched.
  if (!FS_ReadAll(file.c_str(), &bytes) || !FACE_ReadSets(bytes, &loaded)) return false;
  LST_Clear(List());
  sets.clear();
  for (s_FACE_Set& set : loaded) Append(std::move(set));
  // Show also replaces `shown`, whose element clear() has just freed.
  Show(sets.empty() ? -1 : 0);
  data_changed = false;
  return true;
}

void c_ED_XichtEditor::LoadFrom() {
  if (!OfferToSave()) return;
  const std::string file = ED_ChooseOpenFile(
      {.title = "Load File...", .filter = FILTER, .dir = ED_FolderOf(path).c_str(), .flags = OFN_FILEMUSTEXIST});
  if (!file.empty() && Load(file)) SetFileName(file);
}

bool c_ED_XichtEditor::Command(int id) {
  switch (id) {
    case ID_LIST:
      ShowClicked();
      return true;
    case ID_ADD:
      Store(nullptr);
      return true;
    case ID_SET:
      Set();
      return true;
    case ID_DELETE:
      Delete();
      return true;
    case ID_SAVE:
      Save();
      return true;
    case ID_SAVE_AS:
      SaveAs();
      return true;
    case ID_LOAD:
      if (OfferToSave()) Load(path);
      return true;
    case ID_LOAD_FROM:
      LoadFrom();
      return true;
  }
  // Below ID_FIRST_SWITCH the difference wraps to a huge unsigned number, so one comparison
  // accepts 1017 to 1020 and nothing else.
  bool edited = static_cast<u32>(id - ID_FIRST_SWITCH) < SWITCHES;
  for (size_t i = 0; i < weights.size(); i++)
    if (id == ID_ZERO_ALL || id == WEIGHTS[i].zero) {
      SetWeight(i, 0);
      edited = true;
    }
  if (edited) WeightsEdited();
  return edited;
}

iptr ListProc(s_WND* list, u32 message, uptr w, iptr l) {
  // A dialog gets WM_DESTROY before its children do, so `editor` is already gone when the list's
  // own last messages arrive.
  if (!editor) return 0;
  if (message == WM_KEYDOWN && w == VK_DELETE) {
    editor->Delete();
    return 0;
  }
  return CallWindowProc(editor->list_proc, list, message, w, l);
}

iptr ED_XICHT_DlgProc(s_WND* dlg, u32 message, uptr w, iptr l) {
  // Messages sent while CreateDialogParam is still running come before `editor` is assigned.
  if (!editor) return 0;
  switch (message) {
    case WM_HSCROLL:
      editor->Slide(reinterpret_cast<s_WND*>(l));
      return 1;
    case WM_COMMAND:
      return HiWord(w) != LBN_DBLCLK && editor->Command(LoWord(w));
    case WM_CLOSE:
      if (editor->OfferToSave()) DestroyWindow(dlg);
      return 1;
    case WM_DESTROY:
      editor.reset();
      return 1;
    default:
      return 0;
  }
}

}  // namespace

bool ED_XICHT_HasUnsaved() { return editor && editor->HasUnsaved(); }
bool ED_XICHT_OfferToSave() { return !editor || editor->OfferToSave(); }

void ED_XICHT_Open() {
  if (editor) return SetForegroundWindow(editor->window);
  editor = std::make_unique<c_ED_XichtEditor>(CreateDialogParam(nullptr, TEMPLATE, nullptr, ED_XICHT_DlgProc, 0));
  // ListProc needs `editor` and its list_proc, so the list is hooked after the object exists.
  editor->list_proc = SetWndProc(GetDlgItem(editor->window, ID_LIST), ListProc);
  ShowWindow(editor->window, SW_SHOW);
  // Named before loading, so Save has a path to write to even if the load fails.
  editor->SetFileName(FACE_SETS_FILE);
  editor->Load(FACE_SETS_FILE);
}
