/*
 * Answers the program's message boxes and its choosers for files and colours. Queued answers come
 * first; a person is asked only when desktop.find is set. For files, ChooseFiles gathers the
 * paths, Locate splits each into folder and name below the virtual root, RunHook may show the
 * program's own controls for the first one, and WriteChosen packs the result into the caller's
 * buffer as the last step.
 */
#include "engine/desktop/choosers.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <vector>

#include "engine/desktop/answers.h"
#include "engine/desktop/driver.h"
#include "engine/desktop/window_data.h"
#include "engine/files/archive.h"
#include "engine/files/paths.h"

namespace {

// The answers a box offers; the last one changes least.
const std::vector<int>& Offered(u32 type) {
  // They are static because the function hands out references to them.
  static const std::vector<int> OK = {IDOK}, OKCANCEL = {IDOK, IDCANCEL}, YESNO = {IDYES, IDNO},
                                YESNOCANCEL = {IDYES, IDNO, IDCANCEL};
  // The low three bits tell the buttons; icon bits are masked away, so 0x24 counts as MB_YESNO.
  switch (type & 7) {
    case MB_OKCANCEL:
      return OKCANCEL;
    case MB_YESNO:
      return YESNO;
    case MB_YESNOCANCEL:
      return YESNOCANCEL;
    default:
      return OK;
  }
}

struct s_Chosen {
  std::string folder;  // "c:\game\levels", without a backslash at its end
  std::string name;
};

// Finds the whole path below the virtual root, as a person would pick it.
bool Locate(const std::string& path, const s_OPENFILE& what, bool open, s_Chosen* out) {
  const bool whole = path.size() > 1 && path[1] == ':';
  std::string clean;
  if (path.starts_with('/') || path.starts_with('\\')) return false;  // a place outside the game's files
  // A relative path is taken from c:\game, not from the current folder. The normalized form is
  // relative to that root: "levels\a.lev" gives the folder "c:\game\levels" and the name "a.lev".
  if (!FS_Normalize((whole ? path : "c:\\game\\" + path).c_str(), FS_READ, &clean)) return false;
  const size_t slash = clean.rfind('\\');
  out->folder = slash == std::string::npos ? "c:\\game" : "c:\\game\\" + clean.substr(0, slash);
  out->name = slash == std::string::npos ? clean : clean.substr(slash + 1);
  out->name += MissingEnding(out->folder + "\\" + out->name, what, open);
  return !out->name.empty();
}

// The chooser's window, as its hook sees it.
std::string chosen_name;
iptr ChooserProc(s_WND*, u32 msg, uptr w, iptr l) {
  if (msg != CDM_GETSPEC) return 0;
  // The size is capped so that it stays positive as an int.
  CopyOut(chosen_name, reinterpret_cast<char*>(l), static_cast<int>(std::min<uptr>(w, 1 << 20)));
  // The answer is the full length with its zero byte, whatever room the asker had.
  return static_cast<iptr>(chosen_name.size()) + 1;
}

// The hook finds the folder that the chooser shows as its current folder.
void RunHook(const s_OPENFILE& what, const s_Chosen& chosen) {
  const c_Running running;
  const std::string current = FS_GetCurrent();
  // Folder and name must be in place before the dialog is created, since its hook may ask for them
  // from its first message on. The old folder comes back at the end.
  FS_SetCurrent(chosen.folder.c_str());
  chosen_name = chosen.name;
  s_WND* chooser = NewWindow(IsWindow(what.owner) ? what.owner : nullptr, {}, {100, 100, 500, 400}, ChooserProc);
  chooser->is_dialog = true;
  chooser->framed = true;
  chooser->templ = "file chooser";
  if (s_WND* dlg = CreateDialogParam(nullptr, what.templ, chooser, what.hook, reinterpret_cast<iptr>(&what))) {
    // The dialog's pending steps run first; then it is told of the selection, as if a person had
    // clicked the file.
    while (RunDialogStep(dlg)) {}
    s_NOTIFY note;
    note.from = chooser;
    note.code = CDN_SELCHANGE;
    SendMessage(dlg, WM_NOTIFY, 0, reinterpret_cast<iptr>(&note));
    UpdateWindow(dlg);
  }
  DestroyWindow(chooser);
  FS_SetCurrent(current.c_str());
}

// One file: its whole path. Several: the folder and the names, each with its zero byte, and one more.
bool WriteChosen(s_OPENFILE* what, const std::vector<s_Chosen>& chosen) {
  // `chosen` must not be empty. For one file, "c:\game\levels\" makes the offset 15, where the
  // name begins.
  std::string text = chosen[0].folder + (chosen.size() == 1 ? '\\' : '\0');
  const size_t offset = text.size();
  for (const s_Chosen& c : chosen) text += c.name + '\0';
  text += '\0';
  // A single path needs just one zero byte, so the closing extra one is not counted. A buffer that
  // is too small fails before anything is written.
  const size_t needed = text.size() - (chosen.size() == 1);
  if (!what->file || needed > what->file_size) return false;
  memcpy(what->file, text.data(), needed);
  what->file_offset = static_cast<u16>(offset);
  return true;
}

bool ChooseFiles(s_OPENFILE* what, bool open) {
  if (!what) return false;
  const std::string title = what->title ? what->title : open ? "Open" : "Save";
  desk::Log("choose a file: " + title);
  std::vector<std::string> paths;
  // A queued answer counts even when its list is empty: that cancels the chooser and no dialog
  // opens.
  const bool by_hand = !TakeFiles(title, &paths) && desktop.find;
  if (by_hand) paths = ChooseFilesByHand(*what, title, open);
  std::vector<s_Chosen> chosen;
  for (const std::string& path : paths) {
    s_Chosen c;
    // One path that cannot be located refuses the whole choice, not just that file.
    if (!Locate(path, *what, open, &c)) {
      desk::Log(path + " is not among the game's files");
      return false;
    }
    if (open && (what->flags & OFN_FILEMUSTEXIST) && !BF_FileExist((c.folder + "\\" + c.name).c_str())) {
      desk::Log("no such file: " + c.folder + "\\" + c.name);
      return false;
    }
    // The result has room for one folder only, so files from other folders than the first are
    // dropped, as are further files without multiple selection.
    if (chosen.empty() || ((what->flags & OFN_ALLOWMULTISELECT) && c.folder == chosen[0].folder)) chosen.push_back(c);
  }
  if (chosen.empty()) return false;
  if (what->templ && what->hook && !by_hand) RunHook(*what, chosen[0]);
  return WriteChosen(what, chosen);
}

}  // namespace

int MessageBox(s_WND*, const char* text, const char* caption, u32 type) {
  const std::string title = caption ? caption : "", words = text ? text : "";
  desk::Log(title + ": " + words);
  const std::vector<int>& offered = Offered(type);
  // A box with a real choice goes to the driver; one with a single answer waits for a person only
  // if there is a desktop to show it.
  if (offered.size() > 1) return desk::TakeAnswer(title, words, offered);
  return desktop.find ? AskByHand(title, words, offered) : offered[0];
}

bool GetOpenFileName(s_OPENFILE* what) { return ChooseFiles(what, true); }
bool GetSaveFileName(s_OPENFILE* what) { return ChooseFiles(what, false); }

bool ChooseColor(s_WND*, u32* colour, u32*) {
  desk::Log("choose a colour");
  // Without a place for the result the queue is not touched.
  return colour && (TakeColour(colour) || (desktop.find && ChooseColourByHand(colour)));
}
