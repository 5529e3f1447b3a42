// The tree of models that can be placed: a page of the panel, and the dialog that collects files for a library.
#include <algorithm>
#include <optional>
#include <utility>

#include "engine/core/messages.h"
#include "engine/desktop/controls.h"
#include "engine/desktop/loop.h"
#include "engine/desktop/menus.h"
#include "engine/desktop/pictures.h"
#include "engine/files/paths.h"
#include "engine/scene/model_file.h"
#include "game/core/host_menu.h"
#include "game/core/level_folder.h"
#include "game/editor/dialogs/model_picture.h"
#include "game/editor/dialogs/small_dialogs.h"
#include "game/editor/panel/database.h"
#include "game/editor/panel/insertable.h"
#include "game/editor/panel/panel.h"
#include "game/editor/panel/panel_pages.h"
#include "game/editor/selection/selection_properties.h"
#include "game/scene/entity_list.h"

namespace {

// These texts are both labels and keys. BuiltIn and File compare the first name of an item's path
// with them to learn which folder the row stands for, and the saved open state and the saved
// selection hold them too, so a changed label no longer matches what was saved.
constexpr const char *ROOT = "G", *LEVEL_ITEM = "current level", *SPECIAL_ITEM = "special objects";
constexpr const char *LEVELS = "levels", *LEVELS_ITEM = "all levels";

// What page and dialog share: the tree, and a preview of its current model.
struct s_Browser {
  const char *cache_file, *open_file;
  bool special_objects;
  int tree_id, picture_id, text_ids[3];

  s_WND *window = nullptr, *tree = nullptr;
  s_IMGLIST* images = nullptr;
  s_TVITEM* current = nullptr;
  // Holds a value only while the current item leads to a model that could be read. Paint and the
  // text fields take an empty one as nothing to show.
  std::optional<s_BES_Info> info{};

  // Fill comes last because it needs the tree, and its final Show writes to controls of `window`.
  void Open(s_WND* dlg) {
    window = dlg;
    tree = GetDlgItem(dlg, tree_id);
    images = ED_DB_CreateImages();
    SetImages(tree, images);
    Fill();
  }
  // The open state is read from the tree itself, so this must run while the control still exists.
  // The pointers are reset because the same browser object serves the next opening.
  void Close() {
    SaveOpenState();
    ImageList_Destroy(images);
    images = nullptr;
    current = nullptr;
    info.reset();
  }
  // Filling removes the old items, so the open state is applied by name, and Show(nullptr) drops
  // `current`, which pointed at one of them.
  void Fill() {
    ED_DB_FillTree(tree, cache_file, ROOT, special_objects);
    ED_DB_ApplyOpenState(tree, ED_DB_LoadOpenState(open_file));
    Show(nullptr);
  }
  void SaveOpenState() const { ED_DB_SaveOpenState(open_file, ED_DB_CollectOpenState(tree)); }
  // Without its cache file the tree is scanned from disk again. The open state is saved first,
  // since Fill puts back what the file says.
  void Rescan() {
    SaveOpenState();
    FS_Delete(cache_file);
    Fill();
  }

  const s_ED_Insertable* BuiltIn() const;  // the current item's; null for others
  std::string File() const;                // likewise; empty for others
  void Show(s_TVITEM*);
  bool ShowItemAtCursor();
  void Paint(const s_DRAWITEM&) const;
};

// Needs exactly two names, the top row and a kind below it: "special objects", "light" finds the
// light. With no current item the list of names is empty and the result is null.
const s_ED_Insertable* s_Browser::BuiltIn() const {
  const std::vector<std::string> names = ED_DB_ItemNames(tree, current);
  return names.size() == 2 && names[0] == SPECIAL_ITEM ? ED_FindInsertable(names[1].c_str()) : nullptr;
}

std::string s_Browser::File() const {
  const std::vector<std::string> names = ED_DB_ItemNames(tree, current);
  // A row with children counts as a folder and has no file.
  if (names.size() < 2 || names[0] == SPECIAL_ITEM || TV_Child(tree, current)) return "";
  const std::string folder = names[0] == LEVEL_ITEM ? GAM_level_dir : names[0] == LEVELS_ITEM ? LEVELS : ROOT;
  // The label at the front is exchanged for the real folder: "Package\guns\a.bes" loses its first
  // 7 characters and becomes "G\guns\a.bes".
  return folder + ED_DB_ItemPath(tree, current).substr(names[0].size());
}

void s_Browser::Show(s_TVITEM* item) {
  current = item;
  TV_SetSel(tree, item);
  const s_ED_Insertable* kind = BuiltIn();
  // Built-in kinds that are placed as plain models preview their model, such as "Corner". "level
  // item" also has a model but another entity kind, so it shows nothing.
  const std::string file = kind && kind->entity_kind == ENT_BES ? kind->model : File();
  // emplace starts from a fresh record, and a failed read discards it again. An empty path skips
  // the read but still clears the preview of the item before.
  if (file.empty() || !BES_ReadInfo(file.c_str(), &info.emplace())) info.reset();
  if (info) ED_PaintModel(file.c_str(), &*info);
  const std::string texts[3] = {info ? info->text1 : "", info ? std::to_string(info->number) : "",
                                info ? info->text2 : ""};
  for (int i = 0; i < 3; i++) SetDlgItemText(window, text_ids[i], texts[i].c_str());
  InvalidateRect(GetDlgItem(window, picture_id), nullptr, 1);
}

// Makes the item under the mouse the current one, so that a right click acts on what it points at.
// Over empty space it returns false and leaves the current item alone.
bool s_Browser::ShowItemAtCursor() {
  POINT cursor;
  GetCursorPos(&cursor);
  ScreenToClient(tree, &cursor);
  s_TVITEM* item = TV_Hit(tree, cursor);
  if (item) Show(item);
  return item;
}

void s_Browser::Paint(const s_DRAWITEM& item) const {
  if (!info || info->bgr.empty()) return;
  // A bitmap's rows must fill a multiple of 4 bytes, while the stored ones are packed. A width of
  // 5 gives 15 bytes of pixels and a pitch of 16; a width of 4 gives 12 for both.
  const size_t row = info->w * 3, pitch = (row + 3) / 4 * 4;
  std::vector<u8> padded(pitch * info->h);
  for (u32 y = 0; y < info->h; y++) std::copy_n(&info->bgr[y * row], row, &padded[y * pitch]);
  // The picture is stretched over the control's whole rectangle, whatever its own proportions are.
  StretchDIBits(item.dc, 0, 0, item.rc.right - item.rc.left, item.rc.bottom - item.rc.top, padded.data(), info->w,
                info->h, 1);
}

// ---- the page ----

enum : u32 {
  // Shares the number of the default button, so Enter arrives as this command too. PageCommand
  // tells the two uses apart by the focus.
  INSERT = IDOK,
  RESCAN = 1036,
  TEXTURE_DATABASE = 1038,
  FIND = 1039,
  SEARCH_TEXT = 1122,
  REPLACE_SELECTED = 1234,
  REPLACE_TYPES = 2345
};
constexpr const char* LAST_ITEM_FILE = "CFG\\ed_besdb_lsi.tmp";

// The initializers follow the order of the members: cache file, open-state file, special objects,
// tree, picture, texts.
s_Browser page{"CFG\\ed_besdb_ff.tmp", "CFG\\ed_besdb_osf.tmp", true, 1270, 1037, {1329, 1330, 1052}};

void OpenContextMenu() {
  s_MENU* menu = CreatePopupMenu();
  InsertMenuItem(menu, -1, INSERT, "Insert");
  // Replacing needs something selected in the scene and a model file as the current item. For
  // folders and built-in kinds the menu offers Insert alone.
  if (!ED_selection.entries.empty() && !page.File().empty()) {
    InsertMenuItem(menu, -1, REPLACE_SELECTED, "Replace selected only");
    InsertMenuItem(menu, -1, REPLACE_TYPES, "Replace all of same type as selected");
  }
  POINT cursor;
  GetCursorPos(&cursor);
  // The chosen entry comes back to the page as WM_COMMAND and runs through PageCommand, like a
  // button.
  TrackPopupMenu(menu, cursor.x, cursor.y, page.window);
  DestroyMenu(menu);
}

void Find() {
  const std::string text = ED_GetItemText(page.window, SEARCH_TEXT);
  // The search begins behind the current item and wraps round, so repeating it steps from hit to
  // hit. An empty text matches any name and simply moves on by one item.
  s_TVITEM* hit = ED_DB_FindItem(page.tree, page.current, text.c_str());
  if (!hit) return OSI_Set("No model has \"%s\" in its name", text);
  TV_ShowFirst(page.tree, hit);
  page.Show(hit);
  // With the focus in the tree, the next Enter inserts the hit instead of searching again.
  SetFocus(page.tree);
}

void PageCommand(u32 id) {
  // Enter in the search field, or leaving it for the button, which then has nothing more to do.
  static bool has_found = false;
  // The first test of GetFocus keeps two nulls, no focus and no such control, from counting as a
  // match.
  if (id == INSERT && GetFocus() && GetFocus() == GetDlgItem(page.window, SEARCH_TEXT)) {
    has_found = true;
    return Find();
  }
  // exchange clears the mark whatever the command is, so just a FIND that comes directly after the
  // search from the field is dropped.
  if (std::exchange(has_found, false) && id == FIND) return;
  const std::string file = page.File();
  // BuiltIn and File exclude each other by the top row's name, so one INSERT places at most one
  // thing, and on a folder it places nothing.
  if (id == INSERT && page.BuiltIn()) ED_InsertBuiltIn(*page.BuiltIn());
  if (id == INSERT && !file.empty()) ED_InsertModel(file.c_str());
  if ((id == REPLACE_SELECTED || id == REPLACE_TYPES) && !file.empty())
    ED_SelectBESesReplace(id == REPLACE_TYPES, file.c_str());
  if (id == RESCAN) page.Rescan();
  if (id == TEXTURE_DATABASE) SendMessage(ED_MainWindow(), WM_COMMAND, HOST_TEXTURE_DATABASE, 0);
  if (id == FIND) Find();
  if (id == IDCANCEL) ED_FocusView();
}

// After an undo, a redo or for another level: what is open and chosen stays.
void RefillPage() {
  page.SaveOpenState();
  // Filling replaces the items, so the choice has to travel as a path. Both saves must come before
  // Fill, which ends with no current item.
  ED_DB_SaveSelectedItem(LAST_ITEM_FILE, page.tree, page.current);
  page.Fill();
  page.Show(ED_DB_SelectSavedItem(LAST_ITEM_FILE, page.tree));
}

void PageNotice(const s_NOTIFY& note) {
  if (note.code == TVN_SELCHANGED) page.Show(note.new_item);
  if (note.code == NM_DBLCLK) PageCommand(INSERT);
  // The item is made current before the menu opens, because the menu's entries depend on
  // page.File().
  if (note.code == NM_RCLICK && page.ShowItemAtCursor()) OpenContextMenu();
}

// ---- the dialog ----

enum : u32 { BROWSE_RESCAN = 3, CHOSEN_LIST = 1244, DONE = 1328 };

// Has its own cache and open-state files, so the dialog and the page don't overwrite each other's
// state. Special objects are left out, as the dialog collects files.
s_Browser dialog{"CFG\\ed_libadd_ff.tmp", "CFG\\ed_libadd_osf.tmp", false, 1276, 1334, {1331, 1332, 1333}};
// Kept in step with the list control: index and row are the same number, which RemoveRow relies
// on.
std::vector<std::string> chosen;  // the files of the list's rows

// An item without a file also gives -1, because ChooseCurrent never stores an empty path.
int RowOfCurrent() {
  const auto at = std::ranges::find(chosen, dialog.File());
  return at == chosen.end() ? -1 : static_cast<int>(at - chosen.begin());
}

void ChooseCurrent() {
  if (dialog.File().empty() || RowOfCurrent() >= 0) return;
  chosen.push_back(dialog.File());
  const std::string row = FMT_Text("%s    (%s)", ED_DB_ItemNames(dialog.tree, dialog.current).back(), chosen.back());
  LST_Add(GetDlgItem(dialog.window, CHOSEN_LIST), row.c_str());
}

void RemoveRow(int row) {
  // The control decides first: a row of -1, from no selection or an item that was not chosen,
  // fails there and leaves the vector untouched.
  if (LST_Delete(GetDlgItem(dialog.window, CHOSEN_LIST), row) >= 0) chosen.erase(chosen.begin() + row);
}

void DialogCommand(s_WND* dlg, u32 id, u32 code) {
  // Enter and the default button add the current file and keep the dialog open; DONE is what
  // accepts the list.
  if (id == IDOK) ChooseCurrent();
  if (id == BROWSE_RESCAN) dialog.Rescan();
  if (id == CHOSEN_LIST && code == LBN_DBLCLK) RemoveRow(LST_Sel(GetDlgItem(dlg, CHOSEN_LIST)));
  // The caller's vector is written here alone, so cancelling leaves it as it was.
  if (id == DONE) *reinterpret_cast<std::vector<std::string>*>(GetUserData(dlg)) = chosen;
  if (id == DONE || id == IDCANCEL) EndDialog(dlg, id == DONE ? IDOK : 0);
}

void DialogNotice(const s_NOTIFY& note) {
  if (note.code == TVN_SELCHANGED) dialog.Show(note.new_item);
  if (note.code == NM_DBLCLK) ChooseCurrent();
  if (note.code == NM_RCLICK && dialog.ShowItemAtCursor()) RemoveRow(RowOfCurrent());
}

}  // namespace

void ED_DB_FillTree(s_WND* tree, const char* cache, const char* root, bool special_objects) {
  TV_Clear(tree);
  t_ED_DbFiles files;
  if (!ED_DB_LoadTreeState(cache, &files)) {
    files = {{"Package", true, false, ED_DB_BuildFileTree(root, "*.bes")},
             {"Progress", true, false, ED_DB_ScanFolder(root, "*.*", ".BES")}};
    // Roots without models are dropped before saving, so the cache doesn't bring back empty rows.
    std::erase_if(files, [](const s_ED_DbFileNode& top) { return top.children.empty(); });
    ED_DB_SaveTreeState(cache, files);
  }
  ED_DB_InsertTreeItems(files, tree, nullptr);
  // Level folders are scanned at each filling and never cached, so new models there appear without
  // a rescan. A folder with no models gets no row.
  const auto add_folder = [tree](const char* folder, const char* name, s_TVITEM* after) {
    const t_ED_DbFiles found = ED_DB_ScanFolder(folder, "*.*", ".BES");
    if (!found.empty()) ED_DB_InsertTreeItems(found, tree, TV_Insert(tree, nullptr, after, name, DBI_LEVEL));
  };
  add_folder(LEVELS, LEVELS_ITEM, TV_LAST);
  if (special_objects) {
    s_TVITEM* top = TV_Insert(tree, nullptr, TV_FIRST, SPECIAL_ITEM, DBI_SPECIAL);
    for (const s_ED_Insertable& kind : ED_GetInsertables()) TV_Insert(tree, top, TV_SORT, kind.name, kind.image);
  }
  // Inserted last but at the front, which gives the order current level, special objects, Package,
  // Progress, all levels.
  if (!GAM_level_dir.empty()) add_folder(GAM_level_dir.c_str(), LEVEL_ITEM, TV_FIRST);
}

iptr ED_DB_DlgProc(s_WND* dlg, u32 msg, uptr w, iptr l) {
  if (msg == WM_INITDIALOG) {
    ED_WIN_PlaceWindow(dlg);
    page.Open(dlg);
    SetFocus(page.tree);
    // Must follow Open, whose Fill ends with nothing selected.
    page.Show(ED_DB_SelectSavedItem(LAST_ITEM_FILE, page.tree));
    TV_ShowFirst(page.tree, page.current);
  } else if (msg == WM_DESTROY) {
    // Must precede Close, which sets the current item to null.
    ED_DB_SaveSelectedItem(LAST_ITEM_FILE, page.tree, page.current);
    page.Close();
  }
  if (msg == ED_WM_REFRESHPAGE) RefillPage();
  if (msg == WM_DRAWITEM) page.Paint(*reinterpret_cast<const s_DRAWITEM*>(l));
  if (msg == WM_NOTIFY) PageNotice(*reinterpret_cast<const s_NOTIFY*>(l));
  if (msg == WM_COMMAND) PageCommand(LoWord(w));
  return 0;
}

iptr ED_DB_BrowseDlgProc(s_WND* dlg, u32 msg, uptr w, iptr l) {
  if (msg == WM_INITDIALOG) {
    // `l` is the address of the caller's vector, kept with the window until DONE fills it.
    SetUserData(dlg, l);
    // The list outlives the dialog, so the rows of the last opening have to go.
    chosen.clear();
    LST_SetExtent(GetDlgItem(dlg, CHOSEN_LIST), 1000);
    dialog.Open(dlg);
    return 1;
  }
  if (msg == WM_DESTROY) dialog.Close();
  if (msg == WM_DRAWITEM) dialog.Paint(*reinterpret_cast<const s_DRAWITEM*>(l));
  if (msg == WM_NOTIFY) DialogNotice(*reinterpret_cast<const s_NOTIFY*>(l));
  if (msg == WM_COMMAND) DialogCommand(dlg, LoWord(w), HiWord(w));
  return 0;
}
