// The tree of scripts that a node can be given.
#include "engine/core/messages.h"
#include "engine/desktop/controls.h"
#include "game/core/dialog.h"
#include "game/core/level_folder.h"
#include "game/editor/dialogs/small_dialogs.h"
#include "game/editor/panel/database.h"
#include "game/editor_tools/properties/choosers.h"

namespace {

enum : int { TREE = 1205, EDIT_FIND = 1344, BUTTON_FIND = 1036 };
// Loaded once the tree is filled and written when the dialog is destroyed, so the opened folders
// survive from one run to the next.
constexpr const char* OPEN_STATE_FILE = "CFG\\ed_nodscript_osf.tmp";
// FillTree writes these as row names and ScriptOf compares against them, so both must use the same
// texts. The first two also become part of the script's name.
constexpr const char *AUTOMATIC = "automatic script", *BESIDE_MODEL = "*this:", *LEVEL = "current level";
constexpr size_t LONGEST_SCRIPT = 255;

struct s_Choice {
  std::string model_folder, script{};
  s_IMGLIST* images = nullptr;
};

// Scripts may come without their sources, as the game's own do.
void NameAsSources(t_ED_DbFiles* programs) {
  // Only the last extension goes: "door.old.scr" becomes "door.old.c".
  for (s_ED_DbFileNode& node : *programs)
    if (node.folder)
      NameAsSources(&node.children);
    else
      node.name.replace(node.name.rfind('.'), std::string::npos, ".c");
}

void FillTree(s_WND* tree, const std::string& model_folder) {
  const auto add = [&](s_TVITEM* parent, const char* name, int image, const t_ED_DbFiles& files = {}) {
    s_TVITEM* const item = TV_Insert(tree, parent, TV_LAST, name, image);
    ED_DB_InsertTreeItems(files, tree, item);
    return item;
  };
  const auto sources = [](const std::string& folder) {
    t_ED_DbFiles found = ED_DB_ScanFolder(folder.c_str(), "*.*", ".c");
    t_ED_DbFiles programs = ED_DB_ScanFolder(folder.c_str(), "*.*", ".scr");
    // Must come before the merge, which can take door.c and door.scr for one script only when
    // their names agree.
    NameAsSources(&programs);
    ED_DB_MergeTrees(&found, std::move(programs));  // each once
    return found;
  };
  s_TVITEM* const automatic = add(nullptr, AUTOMATIC, DBI_SPECIAL);
  add(automatic, "*disable", DBI_NONE);
  add(automatic, "*enable", DBI_NONE);
  if (!model_folder.empty()) add(automatic, BESIDE_MODEL, DBI_FOLDER, sources(model_folder));
  add(nullptr, "Package", DBI_PACKAGE, ED_DB_BuildFileTree("scripts", "*.scr"));
  add(nullptr, "Progress", DBI_PROGRESS, sources("scripts"));
  if (!GAM_level_dir.empty()) add(nullptr, LEVEL, DBI_LEVEL, sources(FMT_Text("%s\\scripts", GAM_GetLevelSubDir())));
}

// `names`: from the top of the tree down. Empty for what is no script.
std::string ScriptOf(const std::vector<std::string>& names) {
  if (names.size() < 2) return "";
  const bool automatic = names[0] == AUTOMATIC;
  // "*disable" gives "*disable automatic script". The model's row is a folder and gives nothing,
  // even when it is empty and so looks like a leaf to Choose.
  if (automatic && names.size() == 2) return names[1] == BESIDE_MODEL ? "" : names[1] + " " + AUTOMATIC;
  std::string script = automatic ? BESIDE_MODEL : names[0] == LEVEL ? "CurLev:" : "";
  // The top row is left out: "Progress", "ai", "guard.c" gives "ai\guard", and the same below the
  // level's row gives "CurLev:ai\guard". Automatic scripts skip two rows, as their prefix stands
  // for both.
  for (size_t i = automatic ? 2 : 1; i + 1 < names.size(); i++) script += names[i] + "\\";
  const size_t dot = names.back().rfind('.');
  // A name that merely starts with its dot is kept whole, as is one without a dot.
  return script + names.back().substr(0, dot ? dot : std::string::npos);
}

void Choose(s_WND* dialog, s_WND* tree, s_Choice* choice) {
  // A row with children is a folder, so a double click on it chooses nothing.
  if (!TV_Sel(tree) || TV_Child(tree, TV_Sel(tree))) return;
  const std::string script = ScriptOf(ED_DB_ItemNames(tree, TV_Sel(tree)));
  if (script.size() > LONGEST_SCRIPT) return COM_message("The path of the script is too long: %s", script);
  choice->script = script;
  // An empty name keeps the dialog open, for example on a top row without scripts.
  if (!script.empty()) EndDialog(dialog, 1);
}

void Find(s_WND* dialog, s_WND* tree) {
  s_TVITEM* const item = ED_DB_FindItem(tree, TV_Sel(tree), ED_GetItemText(dialog, EDIT_FIND).c_str());
  if (!item) return;
  TV_ShowFirst(tree, item);
  TV_SetSel(tree, item);
  SetFocus(tree);
}

iptr ED_NODSCRIPT_DlgProc(s_WND* dialog, u32 message, uptr w, iptr l) {
  s_Choice* const choice = GAM_DialogState<s_Choice>(dialog, message, l);
  s_WND* const tree = GetDlgItem(dialog, TREE);
  const int button = GAM_Clicked(message, w);
  if (message == WM_INITDIALOG) {
    choice->images = ED_DB_CreateImages();
    SetImages(tree, choice->images);
    FillTree(tree, choice->model_folder);
    // The rows must exist before they can be opened.
    ED_DB_ApplyOpenState(tree, ED_DB_LoadOpenState(OPEN_STATE_FILE));
    SetFocus(tree);
  }
  if (button == IDOK || (message == WM_NOTIFY && reinterpret_cast<s_NOTIFY*>(l)->code == NM_DBLCLK))
    Choose(dialog, tree, choice);
  if (button == BUTTON_FIND) Find(dialog, tree);
  if (button == IDCANCEL) EndDialog(dialog, 0);
  if (message == WM_DESTROY) {
    // The tree window still exists during WM_DESTROY, so its state can be read here. It lets go of
    // the images before they are destroyed.
    ED_DB_SaveOpenState(OPEN_STATE_FILE, ED_DB_CollectOpenState(tree));
    SetImages(tree, nullptr);
    ImageList_Destroy(choice->images);
  }
  return 0;
}

}  // namespace

std::string ED_ChooseNodeScript(const char* model_folder) {
  // The folder must not be null; an empty one leaves out the model's row.
  s_Choice choice{model_folder};
  ED_RunDialog("#234", ED_NODSCRIPT_DlgProc, &choice);
  // Stays empty after a cancel, because Choose closes the dialog only with a script in hand.
  return choice.script;
}
