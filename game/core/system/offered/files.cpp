/*
 * Puts the engine's file system and the stdio streams behind handles and W_ error codes. Where no
 * code is chosen on the spot, the system's last error is translated by W_ErrorFromWin32, so it has
 * to be read before another call changes it. A file handle owns its stream until W_FILE_Close. A
 * search collects its matches at the start and then hands them out one by one through a single
 * entry in the handle.
 */
#include "game/core/system/offered/files.h"

#include <cerrno>
#include <cstring>
#include <vector>

#include "engine/desktop/system.h"
#include "engine/files/folders.h"
#include "engine/files/paths.h"
#include "game/core/system/strings.h"

struct s_W_FILE {
  FILE* file = nullptr;
};

// W_FIND_Next returns a pointer to entry: the next call overwrites it and W_FIND_Close frees it.
struct s_W_FindFile {
  std::vector<s_FINDDATA> found;
  size_t next = 0;
  s_W_Found entry;
};

namespace {

u32 LastError() { return W_ErrorFromWin32(GetLastError()); }

u32 ErrnoError(int error) {
  SetLastErrorFromErrno(error);
  return LastError();
}

const char* NameStart(const char* path) {
  const char* slash = strrchr(path, '\\');
  return slash ? slash + 1 : path;
}

bool Exists(const char* path) {
  char host[4096];
  return FS_Resolve(path, FS_READ, host, sizeof host);
}

// The path serves as a search pattern here, so only a single match counts as the answer.
bool IsReadOnly(const char* path) {
  const std::vector<s_FINDDATA> found = FindFiles(path);
  return found.size() == 1 && found[0].attributes & FILE_READONLY;
}

// Reading and writing may only change over with a seek between them.
void Turn(s_W_FILE* file) { fseek(file->file, 0, SEEK_CUR); }

}  // namespace

u32 W_ErrorFromWin32(u32 system_error) {
  constexpr struct {
    u32 system, own;
  } CODES[] = {{ERROR_NO_FILE, W_NOT_FOUND}, {ERROR_NO_FOLDER, W_NOT_FOUND},       {ERROR_DENIED, W_DENIED},
               {ERROR_BAD_HANDLE, W_FAILED}, {ERROR_BAD_ARGUMENT, W_BAD_ARGUMENT}, {ERROR_BEFORE_START, W_OUT_OF_RANGE},
               {ERROR_EXISTS, W_EXISTS}};
  for (const auto& c : CODES)
    if (c.system == system_error) return c.own;
  return W_OTHER;
}

u32 W_PATH_GetDir(char* out, const char* path) {
  const size_t length = path ? NameStart(path) - path : 0;
  memmove(out, path ? path : "", length);
  out[length] = 0;
  return static_cast<u32>(length);
}

u32 W_PATH_GetName(char* out, const char* path) { return W_STR_Copy(out, path ? NameStart(path) : nullptr); }

s_W_FILE* W_FILE_Open(const char* path, u32 flags) {
  // W_FILE_NEW wins over the other flags and empties an existing file; W_FILE_WRITE without it
  // needs one that exists. Both can read too.
  const char* mode = flags & W_FILE_NEW ? "w+b" : flags & W_FILE_WRITE ? "r+b" : "rb";
  FILE* const file = path ? FS_fopen(path, mode) : nullptr;
  return file ? new s_W_FILE{file} : nullptr;
}

s_W_FILE* W_FILE_Create(const char* path) { return W_FILE_Open(path, W_FILE_READ | W_FILE_WRITE | W_FILE_NEW); }

bool W_FILE_Close(s_W_FILE* file) {
  if (!file) return false;
  const bool closed = !fclose(file->file);
  delete file;
  return closed;
}

u32 W_FILE_Read(s_W_FILE* file, void* buffer, u32 size, u32* done) {
  if (!file) return W_FAILED;
  Turn(file);
  const size_t count = fread(buffer, 1, size, file->file);
  if (done) *done = static_cast<u32>(count);
  // Fewer bytes at the end of the file are a success: only done tells.
  if (count == size || !ferror(file->file)) return W_SUCCESS;
  clearerr(file->file);
  return ErrnoError(errno);
}

u32 W_FILE_Write(s_W_FILE* file, const void* buffer, u32 size, u32* done) {
  if (!file) return W_FAILED;
  Turn(file);
  const size_t count = fwrite(buffer, 1, size, file->file);
  // Flushing at once lets a write error show up in this call instead of a later one.
  const bool flushed = !fflush(file->file);
  if (done) *done = static_cast<u32>(count);
  if (count == size && flushed) return W_SUCCESS;
  clearerr(file->file);
  // Part of the bytes written, say 3 of 10, gives W_OUT_OF_RANGE; none at all, or a failed flush
  // after all of them, gives the system's reason.
  return count && count < size ? u32{W_OUT_OF_RANGE} : ErrnoError(errno);
}

u32 W_FILE_Seek(s_W_FILE* file, i32 distance, u32 origin, u32* position) {
  if (origin < W_SEEK_START || origin > W_SEEK_END) return W_BAD_ARGUMENT;
  if (!file) return W_FAILED;
  constexpr int ORIGINS[] = {SEEK_SET, SEEK_CUR, SEEK_END};
  if (fseek(file->file, distance, ORIGINS[origin - W_SEEK_START])) return W_OUT_OF_RANGE;
  if (position) *position = static_cast<u32>(ftell(file->file));
  return W_SUCCESS;
}

u32 W_FILE_GetSize(s_W_FILE* file, u32* size) {
  u32 here = 0;
  if (const u32 error = W_FILE_Seek(file, 0, W_SEEK_CURRENT, &here)) return error;
  if (const u32 error = W_FILE_Seek(file, 0, W_SEEK_END, size)) return error;
  // The size is the position at the end, so the old position has to be restored.
  return W_FILE_Seek(file, static_cast<i32>(here), W_SEEK_START);
}

u32 W_FILE_Delete(const char* path, int force) {
  if (!path) return W_BAD_ARGUMENT;
  if (FS_Delete(path)) return W_SUCCESS;
  // Both a missing file and a protected one fail above; this tells them apart.
  if (!Exists(path)) return W_NOT_FOUND;
  return force && FS_SetWritable(path) && FS_Delete(path) ? W_SUCCESS : W_DENIED;
}

u32 W_DIR_Create(const char* path) {
  if (!path || !*path) return W_BAD_ARGUMENT;
  if (COM_CreateDirectory(path)) return W_SUCCESS;
  return Exists(path) ? W_EXISTS : W_DENIED;  // a file has that name
}

u32 W_DIR_Remove(const char* path, u32 flags) {
  std::vector<s_FS_Entry> inside;
  if (!path || !FS_List(path, &inside)) return W_NOT_FOUND;
  if (!inside.empty()) return W_OTHER;
  if (!(flags & 1) && IsReadOnly(path)) return W_DENIED;
  return COM_RemoveDirectory(path) && !Exists(path) ? W_SUCCESS : W_DENIED;
}

u32 W_FIND_First(const char* pattern, s_W_FindFile** out) {
  std::vector<s_FINDDATA> found = FindFiles(pattern);
  // No match is no error: the handle is made with an empty list and the first W_FIND_Next returns
  // null.
  if (found.empty() && GetLastError() != ERROR_NO_FILE) return LastError();
  *out = new s_W_FindFile{std::move(found), 0, {}};
  return W_SUCCESS;
}

const s_W_Found* W_FIND_Next(s_W_FindFile* find) {
  if (!find || find->next >= find->found.size()) return nullptr;
  const s_FINDDATA& data = find->found[find->next++];
  const bool folder = data.attributes & FILE_FOLDER;
  find->entry.type = folder ? 0x20000 : 0x30000;
  find->entry.kind = folder ? W_FIND_FOLDER : W_FIND_FILE;
  find->entry.name = data.name;
  if (!folder) find->entry.size = data.size;
  find->entry.written = data.written;
  return &find->entry;
}

u32 W_FIND_Close(s_W_FindFile* find) {
  delete find;
  return W_SUCCESS;
}
