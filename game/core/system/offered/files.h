// Files and folders of the game by plain handles and error codes. Like all in this folder it is there for others: the
// game itself calls none of it.
#pragma once

#include "game/core/system/errors.h"

struct s_W_FILE;

u32 W_PATH_GetDir(char* out, const char* path);   // with its last backslash; the length
u32 W_PATH_GetName(char* out, const char* path);  // what follows the last backslash

enum : u32 { W_FILE_READ = 1, W_FILE_WRITE = 2, W_FILE_NEW = 4 };
s_W_FILE* W_FILE_Open(const char* path, u32 flags);  // null on failure
s_W_FILE* W_FILE_Create(const char* path);           // for reading and writing
bool W_FILE_Close(s_W_FILE* file);                   // true = closed
u32 W_FILE_Read(s_W_FILE* file, void* buffer, u32 size, u32* done = nullptr);
u32 W_FILE_Write(s_W_FILE* file, const void* buffer, u32 size, u32* done = nullptr);
enum : u32 { W_SEEK_START = 1, W_SEEK_CURRENT = 2, W_SEEK_END = 3 };
u32 W_FILE_Seek(s_W_FILE* file, i32 distance, u32 origin, u32* position = nullptr);
u32 W_FILE_GetSize(s_W_FILE* file, u32* size);
u32 W_FILE_Delete(const char* path, int force);  // force: a read-only file too

u32 W_DIR_Create(const char* path);             // with all folders above it
u32 W_DIR_Remove(const char* path, u32 flags);  // an empty one; flag 1: a read-only one too

enum : u32 { W_FIND_FILE = 1, W_FIND_FOLDER = 2 };
struct s_W_Found {
  u32 type = 0;                // 0x30000 file, 0x20000 folder
  u32 kind = 0;                // W_FIND_*
  const char* name = nullptr;  // without path
  u64 size = 0;
  u64 written = 0;  // 100 ns since 1601
};
struct s_W_FindFile;
u32 W_FIND_First(const char* pattern, s_W_FindFile** out);  // also succeeds when nothing matches
const s_W_Found* W_FIND_Next(s_W_FindFile* find);           // null at the end; "." and ".." come too
u32 W_FIND_Close(s_W_FindFile* find);
