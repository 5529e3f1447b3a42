// The dialogs for a level's name as a mission and for the game types that it offers. Each works on a copy.
#include <algorithm>
#include <utility>

#include "engine/core/messages.h"
#include "engine/desktop/controls.h"
#include "engine/desktop/pictures.h"
#include "engine/desktop/system.h"
#include "game/core/dialog.h"
#include "game/core/level_folder.h"
#include "game/editor/dialogs/dialog_fields.h"
#include "game/editor/dialogs/editor_files.h"
#include "game/editor/dialogs/small_dialogs.h"
#include "game/editor/selection/journal.h"
#include "game/editor_tools/property_page.h"
#include "game/scene/multiplayer_setup.h"

namespace {

// Control numbers are shared between dialogs: EDIT_NAME serves both the mission and the game type,
// LIST both the scripts and the game types.
enum : int {
  EDIT_NAME = 1004,
  LIST = 1244,
  BUTTON_ADD = 1037,
  BUTTON_DELETE = 1038,
  BUTTON_EDIT = 1039,
  EDIT_NUMBER = 1126,
  EDIT_SCRIPT = 1136,
  COMBO_SCRIPT = 1342,
};

// Turns an empty field into no text at all, which is what both FindFlaw functions test for. Longer
// input is cut to 511 characters.
t_ED_Text TextOrNone(const std::string& text) {
  constexpr size_t LONGEST = 511;
  return text.empty() ? t_ED_Text() : text.substr(0, LONGEST);
}

// Gives -1 when the caret is not on a real row, as in an empty list, so callers can test for a row
// before they read it.
int RowAtCaret(s_WND* dialog) {
  s_WND* const list = GetDlgItem(dialog, LIST);
  return LST_Caret(list) < LST_Count(list) ? LST_Caret(list) : -1;
}

// ---- the level's own scripts ----

iptr ED_MP_ScriptListDlgProc(s_WND* dialog, u32 message, uptr w, iptr l) {
  std::string* const path = GAM_DialogState<std::string>(dialog, message, l);  // in: the folder; out: the file
  s_WND* const list = GetDlgItem(dialog, LIST);
  if (message == WM_INITDIALOG)
    ED_WalkFilesByExtension(path->c_str(), "*.c", [&](const char* folder, const s_FINDDATA& file) {
      // Rows show the path below the starting folder. For "a\scripts", 9 characters, the cut after
      // 10 turns "a\scripts\x\b.c" into "x\b.c"; OK puts the two halves together again.
      LST_Add(list, FMT_Text("%s\\%s", folder, file.name).substr(path->size() + 1).c_str());
    });
  if (GAM_Clicked(message, w) == IDCANCEL) EndDialog(dialog, 0);
  if (GAM_Clicked(message, w) != IDOK) return 0;
  // Without a marked row the dialog stays open and the path is still the bare folder.
  if (RowAtCaret(dialog) < 0) {
    ED_ErrorBox(dialog, "ERROR: No script file is marked.");
    return 0;
  }
  *path += "\\" + ED_ListText(list, RowAtCaret(dialog));
  EndDialog(dialog, IDOK);
  return 0;
}

// ---- one game type ----

using t_Type = s_ED_MpGameType;

// Row numbers of the combo box are used as places in this table, so its rows must stay in this
// order. Row 0 stands for a script from the level's own folder.
constexpr const char* KNOWN_SCRIPTS[] = {
    "--Custom--", "atg_killall_u.c", "atg_pilot_u.c", "atg_usbomb_u.c", "atg_vcbomb_u.c",
    "ctf_u.c",    "dm_u.c",          "rw_u.c",        "tdm_u.c",        ""};
// Ties each edit field to its member. Both StartType, which fills the fields, and OnTypeEdit,
// which reads them, go through this table, so a new text needs just a new row.
constexpr struct {
  int id;
  t_ED_Text t_Type::*text;
} TEXTS[] = {{EDIT_NAME, &t_Type::name}, {1122, &t_Type::text1}, {1123, &t_Type::text2}, {1124, &t_Type::text3}};
// Each ending has a check box and three edit fields with consecutive numbers: 1127 to 1129, 1130
// to 1132 and 1133 to 1135. The ranges must not overlap, or one edit would change two endings.
constexpr struct {
  int box, first_edit;
  u32 t_Type::*on;
  float (t_Type::*values)[3];
} ENDINGS[] = {{1049, 1127, &t_Type::end1_on, &t_Type::end1_values},
               {1050, 1130, &t_Type::end2_on, &t_Type::end2_values},
               {1051, 1133, &t_Type::end3_on, &t_Type::end3_values}};

// State of the dialog for one game type. The type is a copy that EditType writes back on OK, so
// Cancel needs no undo.
struct s_TypeEditor {
  t_Type type;
  std::string folder;
  c_ED_PropertyPage page{};
};

std::string KnownScript(int row) { return FMT_Text("ini\\multiplayer\\scripts\\%s", KNOWN_SCRIPTS[row]); }

// Sets boxes and fields from the record. Switching an ending off disables its fields but leaves
// their values in the record, so they are there again when it is switched on.
void ShowEndings(s_TypeEditor& editor) {
  for (const auto& ending : ENDINGS) {
    CheckDlgButton(editor.page.window, ending.box, editor.type.*ending.on != 0);
    for (int i = 0; i < 3; i++) ED_EnableItem(editor.page.window, ending.first_edit + i, editor.type.*ending.on);
  }
}

// Without a script no row is selected. A script that equals a known path selects that row; one
// that equals none of them is the level's own and selects row 0.
void ShowScript(s_TypeEditor& editor) {
  int chosen = editor.type.script ? 0 : -1;
  for (int row = 1; row < std::ssize(KNOWN_SCRIPTS); row++)
    if (editor.type.script == KnownScript(row)) chosen = row;
  LST_SetSel(editor.page.Control(COMBO_SCRIPT), chosen);
  editor.page.Show(EDIT_SCRIPT, editor.type.script.value_or(""));
}

// The page must be open before anything is shown through it, and the combo box must hold its rows
// before ShowScript can select one.
void StartType(s_TypeEditor& editor, s_WND* dialog) {
  editor.page.Open(dialog);
  for (const auto& row : TEXTS) editor.page.Show(row.id, (editor.type.*row.text).value_or(""));
  ED_EnableItem(dialog, EDIT_SCRIPT, false);  // only shows what was chosen
  editor.page.Show(EDIT_NUMBER, std::to_string(editor.type.number));
  for (const auto& ending : ENDINGS)
    for (int i = 0; i < 3; i++)
      editor.page.Show(ending.first_edit + i, FMT_Text("%.0f", std::trunc((editor.type.*ending.values)[i])));
  for (const char* script : KNOWN_SCRIPTS) LST_Add(editor.page.Control(COMBO_SCRIPT), script);
  ShowEndings(editor);
  ShowScript(editor);
  SetFocus(editor.page.Control(EDIT_NAME));
}

// A known row sets its path at once, and row 0 asks for a file. With no row selected the script
// stays as it is.
void ChooseScript(s_TypeEditor& editor) {
  const int row = LST_Sel(editor.page.Control(COMBO_SCRIPT));
  if (row > 0) editor.type.script = KnownScript(row);
  // The path goes into the dialog as the folder to search and comes back as the chosen file.
  // Cancelling leaves the type without a script, and ShowScript then clears the selection.
  if (std::string path = editor.folder + "\\scripts"; row == 0)
    editor.type.script =
        ED_RunDialog("#213", ED_MP_ScriptListDlgProc, &path, editor.page.window) == IDOK ? path : t_ED_Text();
  ShowScript(editor);
}

void OnTypeEdit(s_TypeEditor& editor, int id, const std::string& text) {
  // Read for every field but used just for the numeric ones. GetDlgItemInt gives 0 for text that
  // is not a number, and its last argument asks for an unsigned reading.
  const u32 number = static_cast<u32>(GetDlgItemInt(editor.page.window, id, nullptr, false));
  if (id == EDIT_NUMBER) editor.type.number = number;
  for (const auto& row : TEXTS)
    if (row.id == id) editor.type.*row.text = TextOrNone(text);
  for (const auto& ending : ENDINGS)
    if (id >= ending.first_edit && id < ending.first_edit + 3)
      (editor.type.*ending.values)[id - ending.first_edit] = static_cast<float>(number);
}

// Ends the dialog, or says what is still wrong with what was entered.
void EndUnlessFlawed(s_WND* dialog, const char* flaw) {
  if (flaw)
    ED_ErrorBox(dialog, flaw);
  else
    EndDialog(dialog, IDOK);
}

// Reports the first thing missing, or null when the type has a name, a script and at least one
// ending switched on. The dialog closes on null alone.
const char* FindFlaw(const t_Type& type) {
  if (!type.name) return "ERROR: Expected game type name.";
  if (!type.script) return "ERROR: Expected game type script.";
  return type.end1_on || type.end2_on || type.end3_on ? nullptr : "ERROR: Expected game type ending condition.";
}

iptr ED_MP_GameTypeDlgProc(s_WND* dialog, u32 message, uptr w, iptr l) {
  s_TypeEditor& editor = *GAM_DialogState<s_TypeEditor>(dialog, message, l);
  if (message == WM_INITDIALOG) StartType(editor, dialog);
  if (message != WM_COMMAND) return 0;
  const int id = static_cast<int>(LoWord(w));
  if (const auto text = editor.page.TakeChange(id)) OnTypeEdit(editor, id, *text);
  if (GAM_SelectionChanged(message, w, COMBO_SCRIPT)) ChooseScript(editor);
  for (const auto& ending : ENDINGS)
    if (ending.box == id) {
      // The record is flipped first and the box is then checked from it, so the two can't drift
      // apart.
      editor.type.*ending.on = !(editor.type.*ending.on);
      ShowEndings(editor);
    }
  if (id == IDOK) EndUnlessFlawed(dialog, FindFlaw(editor.type));
  if (id == IDCANCEL) EndDialog(dialog, 0);
  return 0;
}

// ---- the mission ----

t_Type ED_MP_NewGameType() { return {}; }

std::unique_ptr<s_ED_MpGameTypes> ED_MP_NewGameTypes(const std::string& folder) {
  return std::make_unique<s_ED_MpGameTypes>(s_ED_MpGameTypes{{}, folder, folder + "\\thumb.bmp", {}});
}

// The copy is for `folder`: the scene may have been saved as another sub-level since the record was made.
std::unique_ptr<s_ED_MpGameTypes> ED_MP_CopyGameTypes(const s_ED_MpGameTypes& source, const std::string& folder) {
  auto copy = ED_MP_NewGameTypes(folder);
  copy->game_name = source.game_name;
  copy->types = source.types;
  return copy;
}

// The type changes just when the dialog ends with OK. The mission's folder must be set, as
// ED_MP_NewGameTypes does, because it is read here without a test.
bool EditType(s_WND* owner, const s_ED_MpGameTypes& mission, t_Type* type) {
  s_TypeEditor editor{*type, *mission.folder};
  if (ED_RunDialog("#212", ED_MP_GameTypeDlgProc, &editor, owner) != IDOK) return false;
  *type = editor.type;
  return true;
}

// The rows carry places in `types`.
void ListTypes(s_WND* list, const std::vector<t_Type>& types) {
  LST_Clear(list);
  // The pointer difference is the place in the vector: the third type carries 2. A type without a
  // name still gets a row.
  for (const t_Type& type : types) LST_Add(list, type.name.value_or("").c_str(), &type - types.data());
}

// Adds, edits or deletes, then rebuilds the list from the vector and puts the caret back. Editing
// and deleting need a marked row; adding works on an empty list too.
void ChangeTypes(s_WND* dialog, s_ED_MpGameTypes& mission, int button) {
  s_WND* const list = GetDlgItem(dialog, LIST);
  int caret = RowAtCaret(dialog);
  if (button != BUTTON_ADD && caret < 0) return ED_ErrorBox(dialog, "ERROR: No game type found.");
  // A new type goes in at the front, so its place is 0 before the dialog has even run. For the
  // other buttons the row says which type it stands for.
  iptr place = button == BUTTON_ADD ? 0 : LST_Data(list, caret);
  if (t_Type type = ED_MP_NewGameType(); button == BUTTON_ADD && EditType(dialog, mission, &type))
    mission.types.insert(mission.types.begin(), type);
  if (button == BUTTON_EDIT) EditType(dialog, mission, &mission.types[static_cast<size_t>(place)]);
  if (button == BUTTON_DELETE) {
    // The exchange gives the old place to erase and leaves -1, which no row carries, so the search
    // below does not move the caret. It goes one row up instead: from 3 to 2, and from 0 it stays
    // at 0.
    mission.types.erase(mission.types.begin() + std::exchange(place, -1));
    caret = std::max(caret - 1, 0);
  }
  ListTypes(list, mission.types);
  // Looks for the type by the place its row carries, not by the row number, so this holds even if
  // the list orders its rows differently from the vector.
  for (int row = 0; row < LST_Count(list); row++)
    if (LST_Data(list, row) == place) caret = row;
  SetFocus(list);
  LST_SetCaret(list, caret);
}

// The name must be present before it is searched for blanks and tabs; the order of the tests
// matters.
const char* FindFlaw(const s_ED_MpGameTypes& mission) {
  if (!mission.game_name) return "ERROR: Expected game name.";
  if (mission.game_name->find_first_of(" \t") != std::string::npos)
    return "ERROR: Mission name contains white characters.";
  return mission.types.empty() ? "ERROR: Expected any game type." : nullptr;
}

// The grey goes on first, so it is what remains when the picture can't be loaded. The bitmap is
// loaded for each paint and must be deleted here, or every redraw would leak one.
void PaintPreview(const s_DRAWITEM& item, const std::string& file) {
  constexpr u32 DARK_GREY = 0x404040;
  FillRect(item.dc, &item.rc, DARK_GREY);
  s_BMP* const picture = LoadBitmapFile(file.c_str());
  if (!picture) return;
  StretchBlt(item.dc, &item.rc, picture);
  DeleteObject(picture);
}

iptr ED_MP_GameNameDlgProc(s_WND* dialog, u32 message, uptr w, iptr l) {
  s_ED_MpGameTypes& mission = *GAM_DialogState<s_ED_MpGameTypes>(dialog, message, l);
  const int button = GAM_Clicked(message, w);
  if (message == WM_INITDIALOG) {
    SetDlgItemText(dialog, EDIT_NAME, mission.game_name.value_or("").c_str());
    ListTypes(GetDlgItem(dialog, LIST), mission.types);
    SetFocus(GetDlgItem(dialog, EDIT_NAME));
  }
  // For this message l points to the drawing data; the same parameter means something else in
  // others, so the cast must stay behind the test.
  if (message == WM_DRAWITEM) PaintPreview(*reinterpret_cast<const s_DRAWITEM*>(l), *mission.preview);
  if (button == BUTTON_ADD || button == BUTTON_EDIT || button == BUTTON_DELETE) ChangeTypes(dialog, mission, button);
  if (button == IDCANCEL) EndDialog(dialog, 0);
  if (button != IDOK) return 0;
  // The name is taken from its field on OK, before the check. If a flaw keeps the dialog open, the
  // name is already in the working copy, which the scene does not see yet.
  mission.game_name = TextOrNone(ED_GetItemText(dialog, EDIT_NAME));
  EndUnlessFlawed(dialog, FindFlaw(mission));
  return 0;
}

}  // namespace

// The dialog works on a fresh or copied record that belongs to this function. Just OK moves it
// into the scene and marks the scene as changed; otherwise the copy is dropped on return.
void GAM_ED_StartMpEditor() {
  // The record's folder and preview path come from the level's folder, so a level without a
  // sub-level name is turned away first.
  if (GAM_sub_level.empty()) return COM_message("Level must be saved before you can edit its game types.");
  const std::string folder = GAM_GetLevelSubDir();
  auto mission = ED_mp_game_types ? ED_MP_CopyGameTypes(*ED_mp_game_types, folder) : ED_MP_NewGameTypes(folder);
  if (ED_RunDialog("#211", ED_MP_GameNameDlgProc, mission.get()) != IDOK) return;
  ED_mp_game_types = std::move(mission);
  ED_scene.MarkChanged();
}
