// The camera editor's files: animations, preview objects, and moving stored animations along with their scene.
#include <sstream>

#include "base/format.h"
#include "engine/desktop/controls.h"
#include "engine/desktop/system.h"
#include "engine/files/folders.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "engine/scene/model_file.h"
#include "game/core/level_folder.h"
#include "game/editor/dialogs/dialog_fields.h"
#include "game/editor/dialogs/small_dialogs.h"
#include "game/editor_tools/camera_editor/editor.h"
#include "game/editor_tools/tool_windows.h"
#include "game/scene/camera_paths/camera_file.h"

namespace {

// Opens and saves animations, loads preview objects and runs a dialog that shifts stored animation
// files by an offset. In the dialog the list box itself holds the chosen paths: AddFiles fills it,
// ReadOffset can fill the three offset fields from a text file, and MoveListedFiles parses these
// fields and hands each row to MoveFile. Files are rewritten in place and the offset is added to
// what they hold then, so moving the same file twice shifts it twice. Loaded animations pass into
// the editor's list through CAM_AppendAnim.
constexpr char ANIMATION_FILTER[] = "Animation files (*.anm)\0*.anm\0All files (*.*)\0*.*\0";
constexpr char CANNOT_OPEN[] = "Can't open file:";

enum : int {
  ID_FILES = 1000,
  ID_ADD_FILES = 1001,
  ID_OFFSET_X = 1003,  // Y and Z follow
  ID_MOVE_ANIMATION = 1006,
  ID_REMOVE_FILE = 1007,
  ID_READ_OFFSET = 1037,
  ID_CLOSE = 1180,
};

// The request only points into `folder`, so that string has to outlive it. A temporary lasts
// through a chooser call in the same expression; CAM_ANM_Save uses its request over several
// statements and therefore keeps a named string.
s_OPENFILE Request(const char* title, const char* filter, const char* extension, const std::string& folder) {
  return {.title = title, .filter = filter, .dir = folder.empty() ? nullptr : folder.c_str(), .def_ext = extension};
}

// The folder that was used last; at first the one where the level's scripts look for them.
std::string AnimationFolder() { return CAM_editor.anim_folder.empty() ? GAM_GetLevelSubDir() : CAM_editor.anim_folder; }

void AddFiles(s_WND* dlg) {
  for (const std::string& path :
       ED_ChooseOpenFiles(Request("Open animation files...", ANIMATION_FILTER, "anm", AnimationFolder()))) {
    std::vector<u8> file;
    if (!FS_ReadAll(path.c_str(), &file))
      ED_ErrorBox(dlg, path.c_str(), CANNOT_OPEN);
    else if (CAM_ANM_HasHeader(file) && LST_Find(GetDlgItem(dlg, ID_FILES), path.c_str()) < 0)
      LST_Add(GetDlgItem(dlg, ID_FILES), path.c_str());
  }
}

// A heading and three lines of one number.
void ReadOffset(s_WND* dlg) {
  const std::string path = ED_ChooseOpenFile(Request(
      "Open scenemove.txt...", "scenemove files (scenemove.txt)\0scenemove.txt\0All files (*.*)\0*.*\0", "txt", ""));
  if (path.empty()) return;
  std::vector<u8> file;
  if (!FS_ReadAll(path.c_str(), &file)) return ED_ErrorBox(dlg, path.c_str(), CANNOT_OPEN);
  std::istringstream lines(std::string(file.begin(), file.end()));
  std::string line;
  if (!std::getline(lines, line)) return ED_ErrorBox(dlg, path.c_str(), "Can't read from file:");
  for (int axis = 0; axis < 3; axis++) {
    if (!std::getline(lines, line)) return ED_ErrorBox(dlg, path.c_str(), CANNOT_OPEN);
    // getline stops at the line feed, so a Windows line still ends in a carriage return: "12.5\r"
    // becomes "12.5". Without one, find gives npos and the whole line is kept. The text isn't
    // checked until the files are moved.
    SetDlgItemText(dlg, ID_OFFSET_X + axis, line.substr(0, line.find('\r')).c_str());
  }
}

// The file is read now: it may have been saved again since it was listed. False when it failed.
bool MoveFile(s_WND* dlg, const std::string& path, const c_Vector3& offset) {
  const std::vector<s_FINDDATA> found = FindFiles(path.c_str());
  // Declining to overwrite leaves the file as it is and returns true, since only errors count as
  // failure.
  if (!found.empty() && found[0].attributes & FILE_READONLY &&
      !ED_AskYesNo(dlg, FMT_Text("File %s is read-only, owerwrite?", path).c_str(), "Warning"))
    return true;
  std::vector<u8> file;
  // The shift is done in memory and each step runs only if the one before succeeded, so a file
  // that can't be read or shifted is never written.
  if (FS_ReadAll(path.c_str(), &file) && CAM_ANM_Shift(&file, offset) &&
      fwriteall_safe(path.c_str(), file.data(), file.size()))
    return true;
  ED_ErrorBox(dlg, path.c_str(), CANNOT_OPEN);
  return false;
}

void MoveListedFiles(s_WND* dlg) {
  c_Vector3 offset;
  // All three fields are parsed before any file is touched. A bad one leaves every file unmoved
  // and the dialog open; 'X' + 1 names the Y field in the message.
  for (int axis = 0; axis < 3; axis++) {
    const auto value = CAM_GetFloatField(dlg, ID_OFFSET_X + axis);
    if (!value) return ED_ErrorBox(dlg, FMT_Text("Bad argument in %c axis field!", 'X' + axis).c_str(), "Error wole:");
    offset[axis] = *value;
  }
  s_WND* const list = GetDlgItem(dlg, ID_FILES);
  bool all = true;
  // &= calls MoveFile for every row even after a failure; && would skip the rest of the list.
  for (int row = 0; row < LST_Count(list); row++) all &= MoveFile(dlg, ED_ListText(list, row), offset);
  EndDialog(dlg, 0);
  if (all) MessageBox(CAM_editor.window, "All animations in list were moved.", "Ok", MB_OK);
}

iptr CAM_SceneMoveDlgProc(s_WND* dlg, u32 message, uptr w, iptr) {
  // Only WM_INITDIALOG and the handled commands return nonzero; everything else is left to the
  // default handling.
  if (message != WM_COMMAND) return message == WM_INITDIALOG;
  switch (LoWord(w)) {
    case ID_ADD_FILES:
      AddFiles(dlg);
      return 1;
    case ID_REMOVE_FILE:
      LST_Delete(GetDlgItem(dlg, ID_FILES), LST_Sel(GetDlgItem(dlg, ID_FILES)));
      return 1;
    case ID_READ_OFFSET:
      ReadOffset(dlg);
      return 1;
    case ID_MOVE_ANIMATION:
      MoveListedFiles(dlg);
      return 1;
    case IDCANCEL:
    case ID_CLOSE:
      EndDialog(dlg, 0);
      return 1;
    default:
      return 0;
  }
}

}  // namespace

e_CAM_Result CAM_ANM_Save(s_WND* owner, int line) {
  // The cast turns a line of -1 into a huge number, so one comparison covers both ends of the
  // range.
  const bool exists = static_cast<size_t>(line) < CAM_lines.size();
  const std::string folder = AnimationFolder();
  COM_CreateDirectory(folder.c_str());  // the chooser begins there
  s_OPENFILE request = Request("Save...", "Animation files (*.anm)\0*.anm\0", "anm", folder);
  request.flags = OFN_OVERWRITEPROMPT;
  const std::string path = ED_ChooseSaveFile(request, exists ? CAM_lines[line].anim->name : "");
  if (path.empty()) return CAM_REFUSED;
  // The chooser has been shown by now even when there is no such line. Cancelling gives
  // CAM_REFUSED, and only a chosen path leads to CAM_NO_ANIMATION.
  if (!exists) return CAM_NO_ANIMATION;
  if (ED_WriteFile(path, CAM_ANM_Write(*CAM_lines[line].anim))) return CAM_DONE;
  ED_ErrorBox(owner, "Cannot save file!", "Error");
  return CAM_REFUSED;
}

void CAM_LoadAnim() {
  const std::string path = ED_ChooseOpenFile(Request("Load...", ANIMATION_FILTER, "anm", AnimationFolder()));
  if (path.empty()) return;
  // Remembered before the file is read, so the next chooser begins here even if this file turns
  // out to be unusable.
  CAM_editor.anim_folder = ED_FolderOf(path);
  std::vector<u8> file;
  if (!FS_ReadAll(path.c_str(), &file)) return;
  // A null result leaves the list as it was; otherwise the list takes ownership.
  if (auto anim = CAM_ANM_Read(file, true)) CAM_AppendAnim(std::move(anim));
}

e_CAM_Result CAM_LoadPreviewObject() {
  const std::string path = ED_ChooseOpenFile(
      Request("Load object...", "BES files (*.bes)\0*.bes\0All files (*.*)\0*.*\0", "bes", CAM_editor.object_folder));
  if (path.empty()) return CAM_REFUSED;
  CAM_editor.object_folder = ED_FolderOf(path);
  // The line lets go of its former object. Without a current line nothing is loaded, but the
  // folder is still remembered.
  if (s_CAM_Line* const line = CAM_GetCurrentLine()) line->object.reset(BES_Load(path.c_str(), 0));
  return CAM_DONE;
}

void CAM_MoveFiles() { ED_RunDialog("#178", CAM_SceneMoveDlgProc, nullptr, CAM_editor.window); }
