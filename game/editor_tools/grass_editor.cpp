// The grass editor: ten types of grass with their models, and ranges for all. Its values live while it is open.
#include <algorithm>
#include <array>

#include "base/random.h"
#include "engine/desktop/controls.h"
#include "engine/desktop/pictures.h"
#include "engine/desktop/system.h"
#include "game/core/level_folder.h"
#include "game/editor/dialogs/dialog_fields.h"
#include "game/editor/dialogs/small_dialogs.h"
#include "game/editor_tools/tool_windows.h"

namespace {

constexpr int TYPES = 10, GROUPS = 5;
// Sent by the dialog to its open page; the number lies above WM_USER (1024), where private
// messages belong.
constexpr u32 WM_TYPE_CHANGED = 1246;
constexpr u32 DARK_GREY = 0x404040;

enum : int {
  ID_REMOVE_TYPE = 7,
  ID_TYPE = 1010,
  ID_GLOBAL_VALUE = 1028,
  ID_PICTURE = 1036,
  ID_GRASS_NAME = 1048,
  ID_TABS = 1327
};
// These ids count within the models page alone: 1024 is also the count field of the first range on
// the other page.
enum : int { ID_MODELS = 1004, ID_FILES = 1005, ID_ADD_MODELS = 1023, ID_REMOVE_MODELS = 1024 };

struct s_RangeFields {
  int count, low, high;
};
// Each group has two ranges of three fields and one button that randomizes both.
constexpr struct {
  s_RangeFields ranges[2];
  int random;
} FIELDS[GROUPS] = {{{{1024, 1038, 1042}, {1026, 1040, 1044}}, 1075},
                    {{{1020, 1030, 1034}, {1022, 1032, 1036}}, 1074},
                    {{{1088, 1092, 1096}, {1090, 1094, 1098}}, 1100},
                    {{{1114, 1118, 1122}, {1116, 1120, 1124}}, 1126},
                    {{{1366, 1368, 1370}, {1367, 1369, 1371}}, 1372}};

struct s_ED_GrassRange {
  i32 count = 100;
  float low = 0, high = 1;
};

struct s_ED_GrassType {
  std::string name;
  std::vector<std::string> models;
};

// Holds the values outside the windows, because a tab page is destroyed when another one opens and
// refills itself from here.
struct s_ED_GrassEditData {
  std::string folder;
  int current_type = 0;
  s_ED_GrassRange ranges[GROUPS][2];
  float global_value = 0.25f;
  std::array<s_ED_GrassType, TYPES> types;
  s_WND* page = nullptr;

  // Relies on current_type lying in 0 to 9; Command assigns it from a selected row, and the list
  // has one row per type.
  s_ED_GrassType& Type() { return types[current_type]; }
} grass;

// ---- "Global Fce" ----

// A copy is shown: filling an edit writes its rounded value back.
void ShowRange(s_WND* page, const s_RangeFields& fields, s_ED_GrassRange range) {
  ED_SetItemNumber(page, fields.count, "%d", range.count);
  ED_SetItemNumber(page, fields.low, "%.2f", range.low);
  ED_SetItemNumber(page, fields.high, "%.2f", range.high);
}

// Called for each range on every command of the page, and acts when the id is one of its own. Both
// ranges of a group see the same random button, so one press changes both; their counts stay.
void RangeCommand(s_WND* page, int id, int random_button, const s_RangeFields& fields, s_ED_GrassRange& range) {
  if (id == fields.count) range.count = ED_GetItemInt(page, id);
  if (id == fields.low) range.low = ED_GetItemFloat(page, id);
  if (id == fields.high) range.high = ED_GetItemFloat(page, id);
  if (id != random_button) return;
  // The remainder is 0 to 100, so a limit falls on a hundredth from 0 to 1: 37 gives 0.37, which
  // the two shown decimals hold in full.
  for (float* limit : {&range.low, &range.high}) *limit = crt_rand() % 101 * 0.01f;
  // The limits are drawn independently, so 0.80 and 0.25 must be swapped to give 0.25 to 0.80.
  if (range.low > range.high) std::swap(range.low, range.high);
  ShowRange(page, fields, range);
}

iptr ED_GRASS_GlobalPageProc(s_WND* page, u32 message, uptr w, iptr) {
  if (message != WM_INITDIALOG && message != WM_COMMAND) return 0;
  for (int group = 0; group < GROUPS; group++)
    for (int i = 0; i < 2; i++)
      if (message == WM_INITDIALOG)
        ShowRange(page, FIELDS[group].ranges[i], grass.ranges[group][i]);
      else
        RangeCommand(page, LoWord(w), FIELDS[group].random, FIELDS[group].ranges[i], grass.ranges[group][i]);
  return message == WM_COMMAND;
}

// ---- "Models" ----

void ShowModels(s_WND* page) {
  LST_Clear(GetDlgItem(page, ID_MODELS));
  for (const std::string& model : grass.Type().models) LST_Add(GetDlgItem(page, ID_MODELS), model.c_str());
}

// Runs once per opened page and so doesn't clear the list first; the files are the same for all
// types.
void ShowFiles(s_WND* page) {
  for (const s_FINDDATA& file : FindFiles(FMT_Text("%s\\%s", grass.folder, "*.bes").c_str()))
    if (file.name[0] != '.' && !(file.attributes & (FILE_FOLDER | FILE_LINKED_FOLDER)))
      LST_Add(GetDlgItem(page, ID_FILES), file.name);
}

void AddModels(s_WND* page) {
  s_WND *const files = GetDlgItem(page, ID_FILES), *const list = GetDlgItem(page, ID_MODELS);
  // Names the type already has are skipped, so its models stay free of duplicates and RemoveModels
  // can find them by name.
  for (int row = 0; row < LST_Count(files); row++) {
    const std::string name = ED_ListText(files, row);
    if (!LST_IsMarked(files, row) || LST_Find(list, name.c_str()) >= 0) continue;
    grass.Type().models.push_back(name);
    LST_Add(list, name.c_str());
  }
}

void RemoveModels(s_WND* page) {
  s_WND* const list = GetDlgItem(page, ID_MODELS);
  std::vector<std::string>& models = grass.Type().models;
  // Runs from the end because deleting a row shifts the rows after it.
  for (int row = LST_Count(list) - 1; row >= 0; row--) {
    if (!LST_IsMarked(list, row)) continue;
    // Swapping with the last element changes the order: removing a from a, b, c leaves c, b while
    // the list shows b, c. That is why the model is found by its name and not by its row.
    std::swap(*std::ranges::find(models, ED_ListText(list, row)), models.back());
    models.pop_back();
    LST_Delete(list, row);
  }
}

iptr ED_GRASS_ModelsPageProc(s_WND* page, u32 message, uptr w, iptr) {
  if (message == WM_INITDIALOG) {
    ShowFiles(page);
    ShowModels(page);
    return 0;
  }
  if (message == WM_TYPE_CHANGED) {
    ShowModels(page);
    return 1;
  }
  // Comparing the whole of w also requires a notification code of 0, which is a button's click.
  if (message == WM_COMMAND && w == ID_ADD_MODELS) {
    AddModels(page);
    return 1;
  }
  if (message == WM_COMMAND && w == ID_REMOVE_MODELS) {
    RemoveModels(page);
    return 1;
  }
  return 0;
}

// ---- the dialog ----

constexpr struct {
  // The order of the rows is the order of the tabs: Open inserts row i as tab i, and OpenPage
  // looks up the selected tab here.
  const char* title;
  int templ;
  DLGPROC proc;
} PAGES[] = {{"Global Fce", 102, ED_GRASS_GlobalPageProc}, {"Models", 103, ED_GRASS_ModelsPageProc}};

void OpenPage(s_WND* dlg) {
  s_WND* const tabs = GetDlgItem(dlg, ID_TABS);
  DestroyWindow(grass.page);
  grass.page = ED_CreateTabPage(tabs, PAGES[TAB_Sel(tabs)].templ, PAGES[TAB_Sel(tabs)].proc);
}

void ShowType(s_WND* dlg) {
  // Setting the text makes the edit report a change, and Command then writes to the very name
  // being shown; the copy keeps the source intact meanwhile.
  SetDlgItemText(dlg, ID_GRASS_NAME, std::string(grass.Type().name).c_str());
  SendMessage(grass.page, WM_TYPE_CHANGED, 0, 0);
}

void Open(s_WND* dlg) {
  for (int type = 0; type < TYPES; type++) LST_Add(GetDlgItem(dlg, ID_TYPE), FMT_Text("%d", type).c_str());
  LST_SetSel(GetDlgItem(dlg, ID_TYPE), grass.current_type);
  ED_SetItemNumber(dlg, ID_GLOBAL_VALUE, "%.2f", grass.global_value);
  for (int i = 0; i < std::ssize(PAGES); i++) TAB_Insert(GetDlgItem(dlg, ID_TABS), i, PAGES[i].title);
  TAB_SetSel(GetDlgItem(dlg, ID_TABS), 0);
  // Selecting a tab from code sends no TCN_SELCHANGE, so the first page has to be opened by hand.
  OpenPage(dlg);
  SetFocus(GetDlgItem(dlg, ID_TYPE));
}

bool Command(s_WND* dlg, int id, u32 code) {
  switch (id) {
    case ID_TYPE:
      // Other notifications and an empty selection stop here, so current_type can't become
      // negative.
      if (code != CBN_SELCHANGE || LST_Sel(GetDlgItem(dlg, id)) < 0) return false;
      grass.current_type = LST_Sel(GetDlgItem(dlg, id));
      ShowType(dlg);
      return true;
    case ID_GRASS_NAME:
      if (const std::string name = ED_GetItemText(dlg, id); !name.empty()) grass.Type().name = name;
      return true;
    case ID_GLOBAL_VALUE:
      grass.global_value = ED_GetItemFloat(dlg, id);
      return true;
    case ID_REMOVE_TYPE:
      // Empties the current type's name and models; its number stays in the list.
      grass.Type() = {};
      ShowType(dlg);
      return true;
    case IDOK:
    case IDCANCEL:
      EndDialog(dlg, id == IDOK);
      return true;
    default:
      return false;
  }
}

iptr ED_GRASS_DlgProc(s_WND* dlg, u32 message, uptr w, iptr l) {
  const auto* const draw = reinterpret_cast<const s_DRAWITEM*>(l);
  if (message == WM_INITDIALOG) {
    Open(dlg);
    // Zero tells Windows to keep the focus that Open has just set.
    return 0;
  }
  if (message == WM_NOTIFY && reinterpret_cast<const s_NOTIFY*>(l)->code == TCN_SELCHANGE) {
    OpenPage(dlg);
    return 1;
  }
  if (message == WM_DRAWITEM && draw->id == ID_PICTURE) {
    FillRect(draw->dc, &draw->rc, DARK_GREY);
    return 1;
  }
  return message == WM_COMMAND && Command(dlg, LoWord(w), HiWord(w));
}

}  // namespace

void GAM_ED_GrassEditor() {
  // Must be set before the dialog runs, since the models page lists this folder.
  grass.folder = FMT_Text("%s\\grass", GAM_GetLevelSubDir());
  ED_RunDialog("#104", ED_GRASS_DlgProc);
  grass = {};
}
