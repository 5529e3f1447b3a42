// The archive file system: one view of loose files and packed ones, search through both, mounting.
#pragma once
#include <string>
#include <vector>

#include "base/types.h"

struct s_BF_File;  // open file for reading (loose or packed) or writing

struct s_BF_FindFile {  // search record, lives on the caller's stack
  std::vector<std::string> names;
  size_t next = 0;
};

bool BF_FileExist(const char* path);                     // true for a file, false for a folder or a missing one
s_BF_File* BF_FileOpen(const char* path, u32 mode = 0);  // mode 0 or 0x80000000: read; null on failure
s_BF_File* BF_FileCreate(const char* path);              // create or replace, folders made; null on failure
u32 BF_FileRead(s_BF_File* file, void* buf, u32 size);   // bytes read, short at the end
u32 BF_FileWrite(s_BF_File* file, const void* buf, u32 size);
i64 BF_FileSize(s_BF_File* file);
i64 BF_FileSeek(s_BF_File* file, i64 offset, u32 origin);  // origin 0 the start, 1 the current position; new position
void BF_FileClose(s_BF_File* file);                        // null allowed

// Found names are game paths from the root, files only, each once, sorted by lower-case path. `subfolders` searches
// the mask's folder and everything below it. "*.*" matches every file.
const char* BF_FindFirstFile(const char* mask, bool subfolders, s_BF_FindFile* find);    // name or null
const char* BF_FindFirstFileBF(const char* mask, bool subfolders, s_BF_FindFile* find);  // archives only
const char* BF_FindNextFile(s_BF_FindFile* find);                                        // null at the end
void BF_FindFileStop(s_BF_FindFile* find);

enum : int {  // results of BF_LoadBF and BF_UnloadBF
  BF_DONE = 0,
  BF_NO_FILE = 1,
  BF_BAD_FORMAT = 2,
  BF_UNSAFE_NAME = 3,
  BF_NOT_MOUNTED = 4,
};
enum : u32 { BF_MOUNT_USER_MAP = 2 };  // mode: may add files, never replace the game's

int BF_LoadBF(const char* archive, u32 mode);  // mount; a second mount of the same archive is counted as done
int BF_UnloadBF(const char* archive);
// A mounted archive is read as it was when it was mounted, also itself. True: its file has been replaced by
// another whole one since.
bool BF_IsReplaced(const char* archive);

// Takes one file out of an archive that need not be mounted. True = extracted; false also when it is longer than
// `most`.
bool COM_LgToF(const char* archive, const char* inner, const char* out_file, u64 most = ~0ull);
bool COM_LgToF(const char* archive, const char* inner, void* buf, u32 cap, u32* got);

struct s_BF_PackEntry {
  std::string name;  // game path inside the archive
  std::vector<u8> data;
};
// The archive's bytes, as BF_LoadBF reads them. False when a name is unsafe, comes twice or there are too many.
bool BF_Pack(const std::vector<s_BF_PackEntry>& entries, std::vector<u8>* out, std::string* error);
