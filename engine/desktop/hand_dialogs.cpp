// Questions and choosers as dialogs like all others, for a person who looks on.
#include <strings.h>

#include <algorithm>
#include <cstring>

#include "engine/desktop/answers.h"
#include "engine/desktop/window_data.h"
#include "engine/files/archive.h"
#include "engine/files/paths.h"

namespace {

// The templates below repeat these ids as plain numbers, so both have to change together.
constexpr int TEXT = 1000, ROWS = 1001, NAME = 1002, COLOUR = 1003, TO_TOP = 1004;

// clang-format off
const s_DialogRows rows{
    {"question", R"(
      text   1000 question
      button    6 Yes
     +button    7 No
     +button    1 OK
     +button    2 Cancel)"},

    {"file chooser", R"(
      text   1000 folder
      list   1001 folders and files; a double click opens one | The folder is empty
      edit   1002 name
      button    1 OK
     +button    2 Cancel
     +button 1004 the game's files; the folder that holds all others)"},

    {"colour chooser", R"(
      title  Choose a colour
      colour 1003 colour
      button    1 OK
     +button    2 Cancel)"},
};
// clang-format on

struct s_Question {
  // Lives on the stack of AskByHand. The dialog keeps a pointer to it, which holds because the
  // call returns after the dialog is gone.
  std::string caption, text;
  std::vector<int> offered;
};

iptr QuestionProc(s_WND* dlg, u32 msg, uptr w, iptr l) {
  if (msg == WM_INITDIALOG) {
    const auto& question = *reinterpret_cast<const s_Question*>(l);
    SetUserData(dlg, l);
    SetWindowText(dlg, question.caption.empty() ? "Question" : question.caption.c_str());
    SetDlgItemText(dlg, TEXT, question.text.c_str());
    // The template has all four buttons; those not on offer are hidden.
    for (const int id : {IDOK, IDCANCEL, IDYES, IDNO})
      if (!std::ranges::count(question.offered, id)) ShowWindow(GetDlgItem(dlg, id), SW_HIDE);
    // The zero returned below leaves the focus here: Create moves it for a modal dialog when it is
    // not inside yet.
    SetFocus(GetDlgItem(dlg, question.offered.front()));
  } else if (msg == WM_COMMAND) {
    const auto& offered = reinterpret_cast<const s_Question*>(GetUserData(dlg))->offered;
    int answer = LoWord(w);
    // OK stands for the first answer and cancel for the last. With Yes and No offered, closing the
    // box arrives as IDCANCEL and answers No. A command that is still not on offer leaves the box
    // open.
    if (answer == IDOK) answer = offered.front();
    if (answer == IDCANCEL) answer = offered.back();
    if (std::ranges::count(offered, answer)) EndDialog(dlg, answer);
  }
  return 0;
}

// ---- files ----

struct s_FileChooser {
  // Borrowed from the caller of ChooseFilesByHand and used until the dialog ends.
  const s_OPENFILE* what;
  std::string title;
  bool open;
  std::string folder;  // without a backslash at its end
  std::string name{};
  s_WND* extra = nullptr;  // the caller's own controls
  // Full paths; still empty at the end means cancelled.
  std::vector<std::string> chosen{};
};

// "*.sco;*.scn" as two masks; the first kind of the filter counts.
std::vector<std::string> Masks(const char* filter) {
  std::vector<std::string> masks;
  // A filter is a label, a zero, then its masks, so the length plus one skips the label. Without a
  // filter the list stays empty, and Fits then accepts any name.
  std::string all = filter && *filter ? filter + strlen(filter) + 1 : "";
  for (size_t begin = 0; begin < all.size();) {
    const size_t end = std::min(all.find(';', begin), all.size());
    masks.push_back(all.substr(begin, end - begin));
    begin = end + 1;
  }
  return masks;
}

bool Fits(const std::string& name, const std::vector<std::string>& masks) {
  const auto fits = [&](const std::string& mask) {
    // What follows the last star is compared as an ending, without regard to case: "*.sco" asks
    // for ".sco". A mask without a star is an ending too, and "*.*" also takes names without a
    // dot.
    const size_t star = mask.rfind('*');
    const std::string end = star == std::string::npos ? mask : mask.substr(star + 1);
    return end == ".*" ||
           (name.size() >= end.size() && !strcasecmp(name.c_str() + name.size() - end.size(), end.c_str()));
  };
  return masks.empty() || std::ranges::any_of(masks, fits);
}

constexpr iptr FOLDER = 1;  // a row's data
constexpr char TOP[] = "c:\\game";

// Names a file as people do, without the folder that all of them lie in.
std::string BelowTop(const std::string& path) {
  // std::size counts the closing zero, which makes 8 for the 7 letters of TOP, just enough to skip
  // the backslash as well: "c:\game\a\b" becomes "a\b".
  return path.starts_with(TOP) && path.size() > std::size(TOP) ? path.substr(std::size(TOP)) : path;
}

// What would be shown if the game had its letters. The rows need the room more than a long list of that.
std::string TellNameless(const std::string& folder, const std::vector<std::string>& masks) {
  constexpr size_t MOST = 3;
  const std::vector<std::string> all = FS_ListNameless(
      folder.c_str(), [&](const std::string& name, bool is_folder) { return is_folder || Fits(name, masks); });
  std::string told;
  for (size_t i = 0; i < std::min(all.size(), MOST); i++) told += "\n" + all[i];
  // Five names give three lines and "and 2 more".
  if (all.size() > MOST) told += "\nand " + std::to_string(all.size() - MOST) + " more";
  return told;
}

// Fills heading and list from chooser.folder, so whoever changes the folder calls this next. The
// folder also becomes the current one; ChooseFilesByHand puts the old one back.
void ShowFolder(s_WND* dlg, s_FileChooser& chooser) {
  const bool is_top = chooser.folder == TOP;
  const std::vector<std::string> masks = Masks(chooser.what->filter);
  std::string folder = is_top ? "The game's files" : BelowTop(chooser.folder);
  for (const std::string& mask : masks)
    if (mask != "*.*") folder += (&mask == masks.data() ? ": " : ", ") + mask;
  folder += TellNameless(chooser.folder, masks);
  SetDlgItemText(dlg, TEXT, folder.c_str());
  FS_SetCurrent(chooser.folder.c_str());
  s_WND* const list = GetDlgItem(dlg, ROWS);
  LST_Clear(list);
  std::vector<s_FS_Entry> entries;
  FS_List(chooser.folder.c_str(), &entries);
  // Left out at the top, which keeps Enter from climbing above it.
  if (!is_top) LST_Add(list, "..", FOLDER);
  for (const s_FS_Entry& entry : entries)
    if (entry.folder) LST_Add(list, (entry.name + "\\").c_str(), FOLDER);
  // The list holds just the folder rows at this point; the files added below do not get the flag.
  for (s_LISTROW& row : list->rows) row.unmarked = true;
  for (const s_FS_Entry& entry : entries)
    if (!entry.folder && Fits(entry.name, masks)) LST_Add(list, entry.name.c_str());
}

bool IsFolder(const std::string& path) {
  std::vector<s_FS_Entry> entries;
  return FS_List(path.c_str(), &entries);
}

// A place as people and pages name it counts from the top, unless there is one below the folder that is shown.
std::string PathOf(const s_FileChooser& chooser, const std::string& name) {
  // A name with a drive is taken as it stands.
  if (name.size() > 1 && name[1] == ':') return name;
  const size_t slash = name.find_first_of("\\/");
  const std::string first = "\\" + name.substr(0, slash);
  // With "user" shown, "maps\a.sco" means "c:\game\maps\a.sco" if "maps" exists at the top and not
  // in "user". A name without a slash belongs to the folder shown.
  const bool from_top = slash != std::string::npos && !IsFolder(chooser.folder + first) && IsFolder(TOP + first);
  return (from_top ? TOP : chooser.folder) + "\\" + name;
}

// That folder, as far as it exists.
std::string FirstFolder(const char* wanted) {
  std::string clean;
  // A path without a drive counts from the top. The joined string is a temporary that lives until
  // the condition is decided, long enough for its c_str().
  if (wanted && !FS_Normalize(wanted[0] && wanted[1] == ':' ? wanted : ("c:\\game\\" + std::string(wanted)).c_str(),
                              FS_READ, &clean))
    clean.clear();
  while (!clean.empty() && clean.back() == '\\') clean.pop_back();
  const std::string folder = std::string(TOP) + "\\" + clean;  // the current one may be any
  // The result begins with TOP and has no backslash at its end, as the chooser's folder must.
  return clean.empty() || !IsFolder(folder) ? TOP : folder;
}

void Enter(s_WND* dlg, s_FileChooser& chooser, std::string name) {
  if (name == "..") {
    // From "c:\game\a" back to "c:\game". This needs a folder below the top, which holds because
    // ".." comes from a row that the top does not have.
    chooser.folder.erase(chooser.folder.rfind('\\'));
  } else {
    while (!name.empty() && name.back() == '\\') name.pop_back();
    chooser.folder += "\\" + name;
  }
  ShowFolder(dlg, chooser);
}

void TellExtra(s_WND* dlg, s_FileChooser& chooser) {
  if (!IsWindow(chooser.extra)) return;
  s_NOTIFY note;
  // The sender is the chooser itself, so the caller's page can ask it for the name with
  // CDM_GETSPEC.
  note.from = dlg;
  note.code = CDN_SELCHANGE;
  SendMessage(chooser.extra, WM_NOTIFY, 0, reinterpret_cast<iptr>(&note));
}

std::string NameIn(s_WND* dlg) {
  char text[1024];
  GetWindowText(GetDlgItem(dlg, NAME), text, sizeof text);
  return text;
}

void Refuse(const s_FileChooser& chooser, const std::string& why) { AskByHand(chooser.title, why, {IDOK}); }

// Ends the dialog when there is something to return; otherwise it stays open, in another folder or
// after a refusal. Marked files go before a typed name, and a typed name before the selected
// folder.
void Finish(s_WND* dlg, s_FileChooser& chooser) {
  s_WND* const list = GetDlgItem(dlg, ROWS);
  for (int row = 0; row < LST_Count(list); row++)
    if (LST_IsMarked(list, row) && !LST_Data(list, row))
      chooser.chosen.push_back(chooser.folder + "\\" + ListText(list, row));
  if (!chooser.chosen.empty()) return EndDialog(dlg, IDOK);
  std::string name = NameIn(dlg);
  // Without a selection the row is -1, whose data is not FOLDER, so nothing is entered.
  if (name.empty() && LST_Data(list, LST_Sel(list)) == FOLDER)
    return Enter(dlg, chooser, ListText(list, LST_Sel(list)));
  if (name.empty()) return;
  // When opening, the name of a folder leads into it. The name field is emptied, or the next OK
  // would look for that folder again inside itself.
  if (const std::string folder = PathOf(chooser, name); chooser.open && IsFolder(folder)) {
    SetDlgItemText(dlg, NAME, "");
    chooser.folder = FirstFolder(folder.c_str());
    return ShowFolder(dlg, chooser);
  }
  std::string path = PathOf(chooser, name), clean;
  path += MissingEnding(path, *chooser.what, chooser.open);
  // A second place to look when opening. If the file is not there either, path keeps the folder
  // shown, and the refusal below names that one.
  if (chooser.open && chooser.what->other_dir && !BF_FileExist(path.c_str())) {
    std::string other = std::string(TOP) + "\\" + chooser.what->other_dir + "\\" + name;
    other += MissingEnding(other, *chooser.what, true);
    if (BF_FileExist(other.c_str())) path = other;
  }
  if (name.starts_with('/') || name.starts_with('\\') || !FS_Normalize(path.c_str(), FS_READ, &clean))
    return Refuse(chooser, name +
                               " is not among the game's files.\nPossible is a name alone, for a file in the folder "
                               "that is shown.");
  const bool exists = BF_FileExist(path.c_str());
  // Without this flag the path of a missing file is returned like any other.
  if (!exists && chooser.open && chooser.what->flags & OFN_FILEMUSTEXIST)
    return Refuse(chooser, "There is no such file: " + BelowTop(path));
  const bool replaces = exists && !chooser.open && chooser.what->flags & OFN_OVERWRITEPROMPT;
  // Anything but Yes leaves the chooser open with the name still in place, so another can be
  // typed.
  if (replaces && AskByHand(chooser.title, BelowTop(path) + " exists. Overwrite it?", {IDYES, IDNO}) != IDYES) return;
  chooser.chosen = {path};
  EndDialog(dlg, IDOK);
}

void StartChooser(s_WND* dlg, s_FileChooser& chooser) {
  // FileProc ignores messages until this is set, so it comes before the calls that may send some.
  SetUserData(dlg, reinterpret_cast<iptr>(&chooser));
  SetWindowText(dlg, chooser.title.c_str());
  // Set before ShowFolder fills the list.
  GetDlgItem(dlg, ROWS)->def.multiple = chooser.what->flags & OFN_ALLOWMULTISELECT;
  ShowFolder(dlg, chooser);
  SetDlgItemText(dlg, NAME, chooser.name.c_str());
  SetFocus(GetDlgItem(dlg, NAME));
  // The caller's controls come last, so their procedure starts with folder and name already shown.
  // Having a dialog as parent makes them a page inside it.
  if (chooser.what->templ && chooser.what->hook)
    chooser.extra =
        CreateDialogParam(nullptr, chooser.what->templ, dlg, chooser.what->hook, reinterpret_cast<iptr>(chooser.what));
}

iptr FileProc(s_WND* dlg, u32 msg, uptr w, iptr l) {
  if (msg == WM_INITDIALOG) {
    StartChooser(dlg, *reinterpret_cast<s_FileChooser*>(l));
    return 0;
  }
  if (!GetUserData(dlg)) return 0;
  auto& chooser = *reinterpret_cast<s_FileChooser*>(GetUserData(dlg));
  if (msg == CDM_GETSPEC) {
    const std::string name = NameIn(dlg);
    // The size is capped before the cast so that a huge value cannot turn negative. The answer
    // counts the closing zero: a name of 8 letters gives 9.
    CopyOut(name, reinterpret_cast<char*>(l), static_cast<int>(std::min<uptr>(w, 1 << 20)));
    return static_cast<iptr>(name.size()) + 1;
  }
  if (msg != WM_COMMAND) return 0;
  s_WND* const list = GetDlgItem(dlg, ROWS);
  // Row and kind are read before the commands below, since some of them fill the list anew.
  const int row = LST_Sel(list);
  const bool is_folder = LST_Data(list, row) == FOLDER;
  if (LoWord(w) == IDCANCEL) EndDialog(dlg, IDCANCEL);
  if (LoWord(w) == IDOK) Finish(dlg, chooser);
  if (LoWord(w) == TO_TOP) {
    chooser.folder = TOP;
    ShowFolder(dlg, chooser);
  }
  // Selecting a folder leaves the name alone, so a name typed for saving survives the way through
  // the folders.
  if (LoWord(w) == ROWS && HiWord(w) == LBN_SELCHANGE && !is_folder) {
    SetDlgItemText(dlg, NAME, ListText(list, row));
    TellExtra(dlg, chooser);
  }
  if (LoWord(w) == ROWS && HiWord(w) == LBN_DBLCLK) {
    if (is_folder)
      Enter(dlg, chooser, ListText(list, row));
    else
      Finish(dlg, chooser);
  }
  return 0;
}

iptr ColourProc(s_WND* dlg, u32 msg, uptr w, iptr l) {
  if (msg == WM_INITDIALOG) {
    SetUserData(dlg, l);
    // The control keeps its colour in pos. The caller's value is written on OK alone and stays as
    // it was on cancel.
    GetDlgItem(dlg, COLOUR)->pos = static_cast<int>(*reinterpret_cast<u32*>(l));
  }
  if (msg != WM_COMMAND || (LoWord(w) != IDOK && LoWord(w) != IDCANCEL)) return 0;
  if (LoWord(w) == IDOK) *reinterpret_cast<u32*>(GetUserData(dlg)) = static_cast<u32>(GetDlgItem(dlg, COLOUR)->pos);
  EndDialog(dlg, LoWord(w));
  return 0;
}

}  // namespace

int AskByHand(const std::string& caption, const std::string& text, const std::vector<int>& offered) {
  s_Question question = {caption, text, offered};
  const int answer =
      static_cast<int>(DialogBoxParam(nullptr, "question", nullptr, QuestionProc, reinterpret_cast<iptr>(&question)));
  // A dialog that was given up returns 0 and a template that is not found gives -1; neither is on
  // offer, so the last answer holds.
  return std::ranges::count(offered, answer) ? answer : offered.back();
}

std::string MissingEnding(const std::string& path, const s_OPENFILE& what, bool open) {
  if (!what.def_ext || !*what.def_ext) return "";
  const std::string ending = std::string(".") + what.def_ext;
  // The dot is looked for behind the last slash, so the one in "v1.2\a" does not count as an
  // ending.
  const bool has_dot = path.find('.', path.find_last_of("\\/") + 1) != std::string::npos;
  // Saved as "before.bridge" alone, it would be missing where it is opened. That name finds it again, too.
  const bool is_whole = Fits(path, Masks(what.filter)) || (open && !BF_FileExist((path + ending).c_str()));
  // With "sco" and the mask "*.sco", "a" gets ".sco" and "a.sco" gets nothing. "before.bridge"
  // gets ".sco" when saving; when opening it does so if "before.bridge.sco" exists.
  return has_dot && is_whole ? "" : ending;
}

std::vector<std::string> ChooseFilesByHand(const s_OPENFILE& what, const std::string& title, bool open) {
  s_FileChooser chooser = {.what = &what, .title = title, .open = open, .folder = FirstFolder(what.dir)};
  if (what.file) chooser.name = what.file;
  // A preset name may carry a folder, which then replaces what.dir: "maps\a.sco" opens "maps" with
  // "a.sco" as the name.
  if (const size_t slash = chooser.name.rfind('\\'); slash != std::string::npos) {
    chooser.folder = FirstFolder(chooser.name.substr(0, slash).c_str());
    chooser.name.erase(0, slash + 1);
  }
  // Browsing changes the current folder, and the program's own relative paths depend on it, so it
  // is put back whether a file was chosen or not.
  const std::string current = FS_GetCurrent();
  DialogBoxParam(nullptr, "file chooser", what.owner, FileProc, reinterpret_cast<iptr>(&chooser));
  FS_SetCurrent(current.c_str());
  return chooser.chosen;
}

bool ChooseColourByHand(u32* colour) {
  return DialogBoxParam(nullptr, "colour chooser", nullptr, ColourProc, reinterpret_cast<iptr>(colour)) == IDOK;
}
