/*
 * Helpers for tool windows: they store and restore a window's place, fit a page into a tab
 * control, take paths apart and write a file.
 */
#include "game/editor_tools/tool_windows.h"

#include "engine/core/text_helpers.h"
#include "engine/desktop/controls.h"
#include "engine/files/registry.h"
#include "engine/files/safe_file.h"

void ED_RestoreWindowPlace(s_WND* window, u32 slot) {
  i32 place[4];
  // A stored corner of 0, 0 counts as no place.
  if (!COM_WPOS_Get(slot, place) || (!place[0] && !place[1])) return;
  RECT now;
  GetWindowRect(window, &now);
  MoveWindow(window, place[0], place[1], now.right - now.left, now.bottom - now.top);
}

void ED_StoreWindowPlace(s_WND* window, u32 slot) {
  RECT now;
  GetWindowRect(window, &now);
  const i32 place[4] = {now.left, now.top, now.right, now.bottom};
  COM_WPOS_Set(slot, place);
}

s_WND* ED_CreateTabPage(s_WND* tabs, int templ, DLGPROC proc) {
  RECT area;
  GetClientRect(tabs, &area);
  TAB_AdjustRect(tabs, &area);
  s_WND* const page = CreateDialogParam(nullptr, templ, tabs, proc, 0);
  MoveWindow(page, area.left, area.top, area.right - area.left, area.bottom - area.top);
  ShowWindow(page, SW_SHOW);
  return page;
}

std::string ED_FolderOf(std::string path) {
  COM_TXT_CutFilename(path.data());
  // The cut happens inside the buffer, so the string's own length is out of date; going through
  // c_str() takes only what is left.
  return path.c_str();
}

std::string ED_FileNameOf(std::string path) {
  COM_TXT_leave_filename(path.data());
  return path.c_str();
}

std::string ED_WithExtension(std::string path, const char* extension) {
  COM_TXT_CutFilenameExtension(path.data());
  return path.c_str() + std::string(extension);
}

bool ED_WriteFile(const std::string& path, const std::vector<u8>& bytes) {
  FILE* const file = fopen_safe(path.c_str(), "wb");
  if (file) fwrite_safe(bytes.data(), static_cast<u32>(bytes.size()), file);
  // Success is known only after closing, so the result of fclose_safe is the answer.
  return file && fclose_safe(file);
}
