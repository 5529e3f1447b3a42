/*
 * Writes whole files from memory, creating the folder first; both public functions end in the same
 * helper.
 */
#include "game/editor_tools/tool_files.h"

#include "engine/core/messages.h"
#include "engine/files/folders.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"

static bool Write(const std::string& path, const void* data, size_t size) {
  return COM_CreateDirForFile(path.c_str()) && fwriteall_safe(path.c_str(), data, size);
}

bool ED_WriteTextFile(const std::string& path, const std::string& text) {
  if (Write(path, text.data(), text.size())) return true;
  COM_message("Cannot save: %s", path);
  return false;
}

bool ED_CopyFile(const std::string& source, const std::string& target) {
  // The source is read completely before the target is touched, so an unreadable source changes
  // nothing.
  std::vector<u8> bytes;
  return FS_ReadAll(source.c_str(), &bytes) && Write(target, bytes.data(), bytes.size());
}
