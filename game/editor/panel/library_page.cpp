// The panel's Place page: the libraries, and the settings that stand beside them.
#include <algorithm>

#include "base/codepage.h"
#include "engine/core/messages.h"
#include "engine/core/utf8.h"
#include "engine/desktop/controls.h"
#include "engine/render/i3d_driver.h"
#include "game/editor/dialogs/dialog_fields.h"
#include "game/editor/dialogs/file_dialogs.h"
#include "game/editor/dialogs/small_dialogs.h"
#include "game/editor/panel/database.h"
#include "game/editor/panel/object_library.h"
#include "game/editor/panel/panel.h"
#include "game/editor/panel/panel_pages.h"
#include "game/editor/selection/selection_properties.h"
#include "game/editor/view/modes.h"

namespace {

// Command sorts by ranges of these numbers: 1036 to 1044 for the libraries and 1073 to 1075 for
// the resets. A new control inside a range is handled as one of that group.
enum : int {
  NEW_LIBRARY = 1036,
  ADD_FILES = 1037,
  REMOVE_FILES = 1038,
  MARK_ALL = 1039,
  MARK_NONE = 1040,
  INVERT_MARKS = 1041,
  DEFAULT_PROPS = 1042,
  PROPS_OF_SELECTION = 1043,
  DELETE_LIBRARY = 1044,
  SCENE_SWITCH = 1063,
  LIBRARIES = 1065,
  ITEMS = 1066,
  FIRST_RADIO = 1067,
  SECOND_RADIO = 1069,
  PREVIEW = 1072,
  RESET_ANGLES = 1073,
  RESET_SIZES = 1074,
  RESET_DISTANCE = 1075,
  PROPS_LABEL = 1154,
  GROUPS = 1312,
};

// ---- settings ----

struct s_PlaceSetting {
  int edit, check_box, reset_button;
  // The starting value follows from the reset button: 100 percent for sizes, 0 for angles and
  // distances. The button's number must be declared before this member, which is initialized from
  // it.
  float value = reset_button == RESET_SIZES ? 100 : 0;
  bool on = false;
};
s_PlaceSetting place_settings[] = {
    {1052, 1049, RESET_ANGLES}, {1053, 1050, RESET_ANGLES}, {1054, 1051, RESET_ANGLES}, {1055, 1056, RESET_SIZES},
    {1057, 1058, RESET_SIZES},  {1059, 1060, RESET_SIZES},  {1064, 1068, RESET_SIZES},  {1061, 1062, RESET_DISTANCE},
};
int radio_choice = FIRST_RADIO;

constexpr int SCENE_EDITS[] = {1124, 1123, 1125, 1126, 1122};
struct {
  float values[std::size(SCENE_EDITS)] = {0.1f, 1, 1, 0, 0.3f};
  bool on = false;
  // -1 is no group. The chooser shows that as its row 0, so rows are one higher than group
  // numbers.
  i32 group = -1;
} scene_values;

struct s_CreationProps {
  u32 flags = 0, cast = 0;
  c_Vector3 density;
  float ambient = 1, directional = 1;
};
std::optional<s_CreationProps> creation_props;  // none = the defaults

void ShowSettings(s_WND* page) {
  for (const s_PlaceSetting& setting : place_settings) {
    const char* format = setting.reset_button == RESET_ANGLES  ? "%2.1f\xB0"
                         : setting.reset_button == RESET_SIZES ? "%2.1f%%"
                                                               : "%2.1fm";
    ED_SetItemNumber(page, setting.edit, format, setting.value);
    CheckDlgButton(page, setting.check_box, setting.on);
  }
  for (const int id : {FIRST_RADIO, SECOND_RADIO}) CheckDlgButton(page, id, id == radio_choice);
  for (size_t i = 0; i < std::size(SCENE_EDITS); i++)
    ED_SetItemNumber(page, SCENE_EDITS[i], "%2.2f", scene_values.values[i]);
  CheckDlgButton(page, SCENE_SWITCH, scene_values.on);
  ED_FillGroupChooser(GetDlgItem(page, GROUPS), scene_values.group);
  SetDlgItemText(page, PROPS_LABEL, creation_props ? "Object properties : custom" : "Object properties : default");
}

void ReadSettings(s_WND* page) {
  for (s_PlaceSetting& setting : place_settings) {
    setting.value = ED_GetItemFloat(page, setting.edit);
    // A size below 1 percent either way counts as no size: 0.4 becomes 100, while -50 is kept.
    if (setting.reset_button == RESET_SIZES && std::fabs(setting.value) < 1) setting.value = 100;
    setting.on = IsDlgButtonChecked(page, setting.check_box);
  }
  radio_choice = IsDlgButtonChecked(page, SECOND_RADIO) ? SECOND_RADIO : FIRST_RADIO;
}

void TakeCreationProps() {
  // The values come from one object, so the selection must be a single entry, and that entry must
  // name a node of its own.
  if (ED_selection.entries.size() != 1) return COM_message("Only for single selection");
  const s_NOD* nod = ED_selection.entries[0].nod;
  if (!nod || nod->kind != NK_OBJECT || !nod->obj) return COM_message("Object (subentity) must be selected");
  const I3D_obj& obj = *nod->obj;
  // The order follows the members of s_CreationProps: lgt_b goes to `ambient` and lgt_a to
  // `directional`.
  creation_props = {obj.flags, obj.Cast(), {obj.density[0], obj.density[1], obj.density[2]}, obj.lgt_b, obj.lgt_a};
}

void SettingsButton(s_WND* page, int id) {
  // All fields are read first, because ShowSettings rewrites them and would lose what was typed.
  ReadSettings(page);
  for (s_PlaceSetting& setting : place_settings)
    if (setting.reset_button == id) setting = {setting.edit, setting.check_box, id};
  if (id == DEFAULT_PROPS) ED_LIB_ResetCreationProps();
  if (id == PROPS_OF_SELECTION) TakeCreationProps();
  ShowSettings(page);
}

void SceneValueCommand(s_WND* page, int id) {
  constexpr float SMALLEST = 0.01f;
  if (id == SCENE_SWITCH) scene_values.on = IsDlgButtonChecked(page, id);
  // Row 3 is group 2. Row 0 and no chosen row both give -1.
  if (id == GROUPS) scene_values.group = std::max(LST_Sel(GetDlgItem(page, id)), 0) - 1;
  for (size_t i = 0; i < std::size(SCENE_EDITS); i++) {
    float& value = scene_values.values[i];
    // A value is taken only if its text differs from what is displayed, so rounding costs nothing:
    // 0.3456 shows as 0.35 and stays 0.3456 until edited. Typed values below 0.01 become 0.01,
    // while a starting value of 0 remains until then.
    if (id == SCENE_EDITS[i] && ED_GetItemText(page, id) != FMT_Text("%2.2f", value))
      value = std::max(ED_GetItemFloat(page, id), SMALLEST);
  }
}

// ---- libraries ----

std::vector<std::string> libraries;  // the chooser's rows
std::string preview_file;            // empty = white

void UpdatePreview(s_WND* page) {
  const char* item = ED_lib.GetSingleMarked();
  // A built-in item, whose name begins with an asterisk, leaves the preview as it is.
  if (item && *item == '*') return;
  preview_file = item ? item : "";
  InvalidateRect(GetDlgItem(page, PREVIEW), nullptr, 0);
}

// Rows are added in the order of the items, and ReadMarks relies on that when it reads them back
// by number.
void ED_LIB_FillList(s_WND* page) {
  s_WND* list = GetDlgItem(page, ITEMS);
  LST_Clear(list);
  for (size_t i = 0; i < ED_lib.items.size(); i++)
    LST_Mark(list, LST_Add(list, ED_lib.MakeDisplayName(i).c_str()), ED_lib.items[i].marked);
  UpdatePreview(page);
}

void ReadMarks(s_WND* page) {
  for (size_t i = 0; i < ED_lib.items.size(); i++)
    ED_lib.items[i].marked = LST_IsMarked(GetDlgItem(page, ITEMS), static_cast<int>(i));
  UpdatePreview(page);
}

// A name that is not in the list gives libraries.size(), which callers test for.
size_t RowOf(const std::string& name) { return std::ranges::find(libraries, name) - libraries.begin(); }

void OpenLibrary(s_WND* page, size_t row) {
  s_WND* chooser = GetDlgItem(page, LIBRARIES);
  LST_Clear(chooser);
  for (const std::string& name : libraries) LST_Add(chooser, name.c_str());
  LST_SetSel(chooser, static_cast<int>(row));
  for (const int id : {ADD_FILES, REMOVE_FILES}) ED_EnableItem(page, id, !libraries.empty());
  // Cleared first, so that a row beyond the list leaves an empty library open.
  ED_lib.Clear();
  if (row < libraries.size()) ED_LIB_Load(libraries[row]);
}

bool MayChangeLibrary() { return RowOf(ED_lib.name) < libraries.size() && ED_lib.name != ED_DEFAULT_LIBRARY; }

void CreateLibrary(s_WND* page) {
  c_ED_lib made;
  if (!ED_AskName("Create new library", &made.name, page)) return;
  // Converted before the comparison, so that the question about overwriting is asked for the name
  // the file will really have.
  made.name = TXT_Lower(TXT_NarrowUtf8(made.name));  // a file's
  if (RowOf(made.name) < libraries.size() && !COM_question("Overwrite existing library? (%s)", made.name)) return;
  if (!made.Save()) return;
  // The list is read again instead of extended, so the new library's row has to be looked up.
  libraries = ED_LIB_List();
  OpenLibrary(page, RowOf(made.name));
}

// The open library must be in the list, which LibraryCommand has checked through MayChangeLibrary.
void DeleteLibrary(s_WND* page) {
  const size_t row = RowOf(ED_lib.name);
  ED_LIB_Delete(ED_lib.name);
  // The last name fills the gap: deleting b from a, b, c, d leaves a, d, c and opens d. Deleting
  // the last row opens the one before it.
  libraries[row] = std::string(libraries.back());
  libraries.pop_back();
  OpenLibrary(page, std::min(row, libraries.size() - 1));
}

// Whoever chooses things here wants to place them.
void BeginPlacing() {
  if (std::ranges::none_of(ED_lib.items, &c_ED_lib::s_Item::marked)) return;
  if (ED_mode.mode != MODE_PLACEATOR) ED_ChangeMode(MODE_PLACEATOR, true);
  // Asked again, because the mode may not have changed.
  if (ED_mode.mode == MODE_PLACEATOR) OSI_Set("Each click in the view places one of the marked models, in turn");
}

void AddFiles() {
  std::vector<std::string> files;
  // The dialog fills `files` through its address when the user finishes; after a cancel nothing is
  // added or saved.
  if (!ED_RunDialog("#197", ED_DB_BrowseDlgProc, &files)) return;
  for (const std::string& file : files) ED_lib.AddItem(file.c_str());
  ED_lib.Save();
  BeginPlacing();
}

void RemoveFiles() {
  if (!COM_question("Remove selected files?")) return;
  ED_lib.RemoveMarked();
  ED_lib.Save();
}

void LibraryCommand(s_WND* page, int id) {
  const size_t chosen = LST_Sel(GetDlgItem(page, LIBRARIES));
  // Choosing the library that is already open doesn't load it again, which would lose its marks.
  // With no row chosen the number is huge and fails the comparison.
  if (id == LIBRARIES && chosen < libraries.size() && libraries[chosen] != ED_lib.name) ED_LIB_Load(libraries[chosen]);
  const bool changes = id == DELETE_LIBRARY || id == ADD_FILES || id == REMOVE_FILES;
  if (changes && !MayChangeLibrary())
    return OSI_Set("This library is built in. \"New library\" makes one of your own.");
  if (id == NEW_LIBRARY) CreateLibrary(page);
  if (id == DELETE_LIBRARY) DeleteLibrary(page);
  if (id == ADD_FILES) AddFiles();
  if (id == REMOVE_FILES) RemoveFiles();
  if (id == MARK_ALL) ED_lib.MarkAll();
  if (id == MARK_NONE) ED_lib.UnmarkAll();
  if (id == INVERT_MARKS) ED_lib.InvertMarks();
  // The commands above change just ED_lib; the list and the preview follow here.
  ED_LIB_FillList(page);
}

// The library stays open while other pages show; its file is read anew, its marks come back.
void Open(s_WND* page) {
  ED_WIN_PlaceWindow(page);
  // Both steps come before the libraries are listed, so that the list reflects them.
  ED_LIB_SaveDefaultLib();
  ED_LIB_Delete("!waypoint");
  LST_SetExtent(GetDlgItem(page, ITEMS), 500);
  ShowSettings(page);
  libraries = ED_LIB_List();
  // A full copy, because OpenLibrary clears and reloads ED_lib.
  const c_ED_lib before = ED_lib;
  const bool same = RowOf(before.name) < libraries.size();
  OpenLibrary(page, same ? RowOf(before.name) : 0);
  // Marks return by position, up to the shorter of the two lists, and only for the same library.
  // They must be back before the list is filled from ED_lib.
  for (size_t i = 0; same && i < std::min(before.items.size(), ED_lib.items.size()); i++)
    ED_lib.items[i].marked = before.items[i].marked;
  ED_LIB_FillList(page);
  SetFocus(GetDlgItem(page, LIBRARIES));
}

void Command(s_WND* page, int id) {
  if (id == IDCANCEL) return ED_FocusView();
  if (id == ITEMS) {
    // The marks must reach ED_lib before BeginPlacing looks for one.
    ReadMarks(page);
    return BeginPlacing();
  }
  // Tested before the library range, because the numbers of the two property buttons lie inside
  // it.
  if (id == DEFAULT_PROPS || id == PROPS_OF_SELECTION || (id >= RESET_ANGLES && id <= RESET_DISTANCE))
    return SettingsButton(page, id);
  if (id == LIBRARIES || (id >= NEW_LIBRARY && id <= DELETE_LIBRARY)) return LibraryCommand(page, id);
  SceneValueCommand(page, id);
}

}  // namespace

// Changes just the stored values; an open page shows them at its next ShowSettings.
void ED_LIB_ResetCreationProps() { creation_props.reset(); }
void ED_LIB_ResetSceneValues() { scene_values = {}; }

iptr ED_LIB_DlgProc(s_WND* page, u32 msg, uptr w, iptr l) {
  constexpr u8 WHITE = 255;
  if (msg == WM_INITDIALOG) Open(page);
  // The placing fields are otherwise read only when a settings button is pressed, so this keeps
  // the last edits for the next opening.
  if (msg == WM_DESTROY) ReadSettings(page);
  if (msg == WM_DRAWITEM) ED_BESPREVIEW_Draw(reinterpret_cast<const s_DRAWITEM*>(l)->dc, preview_file.c_str(), WHITE);
  if (msg == WM_COMMAND) Command(page, LoWord(w));
  return 0;
}
