// Every file access of the program goes through this resolver: game paths in, host paths out.
//
// A game path has backslashes or slashes, any case, and the root c:\game. Reading looks in the write folder, the data
// folder, then the archives; for the level of a played user map the first comes last. Only the first is written.
#pragma once
#include <cstdio>
#include <functional>
#include <string>
#include <vector>

#include "base/types.h"

enum : u32 {
  FS_READ = 0,
  FS_WRITE = 1,    // where to create or change the file
  FS_HOST = 2,     // may climb above the root (developer tools that compare two installations)
  FS_FOREIGN = 4,  // the path came from outside: ".." is refused
  FS_UPDATE = 8,   // with FS_WRITE: to change an existing file; one that only the data folder has is copied over first
};

// Host folders; write_root may equal data_root. Forgets mounted archives and cached listings. True = both folders
// usable.
bool FS_Init(const char* data_root, const char* write_root);
// True = `host` holds the host path. Reading: of an existing loose file or folder. Writing: of the place in the write
// folder; the folder above it is made there when the game has it elsewhere.
bool FS_Resolve(const char* game_path, u32 how, char* host, u32 cap);
// True = a safe relative path that stays below allowed_dir.
bool FS_CheckForeign(const char* path, const char* allowed_dir);
// True = usable as one component: not empty, no separators, wild cards, control bytes, blank or dot at its end.
bool FS_IsSafeName(const char* name);
// fopen for game paths; "t" is dropped. Reads packed files too. Read-only files are not opened for writing.
FILE* FS_fopen(const char* path, const char* mode);
// The virtual current folder, c:\game at start. True = the folder exists and is current now.
bool FS_SetCurrent(const char* dir);
const char* FS_GetCurrent();
// True = done. A read-only file is neither deleted nor replaced; FS_SetWritable takes that mark away.
bool FS_Delete(const char* path);
bool FS_SetWritable(const char* path);

// The path from the root as the resolver sees it: cleaned, backslashes, spelling kept; empty for the root itself.
// False when it is refused.
bool FS_Normalize(const char* path, u32 how, std::string* out);
bool FS_FileExists(const char* path);  // a file, loose or packed; not a folder
bool FS_IsForeign(const char* path);   // it comes from a user map: a stranger may have made it
// Where reading finds a file. In a program without a data folder the write folder's files are the shipped ones.
enum e_FS_Place : u32 { FS_NOWHERE, FS_OWN, FS_SHIPPED, FS_PACKED };
e_FS_Place FS_Find(const char* path);
// The first file that exists of several that stand for the same thing, as under other extensions; empty: none. One of a
// user map counts only where the game has none of them.
std::string FS_FindFirst(const std::vector<std::string>& paths);
// Whole file, loose or packed; false when it cannot be read.
bool FS_ReadAll(const char* path, std::vector<u8>* out);
// Every file that has this path, where each adds to those before it: packed ones, what ships, one's own.
struct s_FS_Copy {
  std::string name;  // as people find it
  std::vector<u8> bytes;
  bool is_foreign = false;  // see FS_IsForeign
};
std::vector<s_FS_Copy> FS_ReadEach(const char* path);
// What ships as a link into the project may have a copy beside it, with this behind its name. FS_ReadEach takes that
// where the link leads nowhere, or got lost on the way.
constexpr const char* FS_SPARE_END = ".spare";

// Host path of the write folder.
const std::string& FS_GetWriteRoot();
// Counts the calls of FS_Init: who keeps something that was read from files reads it again when this changes.
u32 FS_Generation();

// In this folder reading takes what the data folder has, whatever lies in the write folder, and no scripts but those
// that ship or are packed, compiled or not. Null: nowhere.
void FS_ReadShippedFirst(const char* folder);

struct s_FS_Entry {
  std::string name;  // as stored
  std::string host;  // empty for a packed one
  bool folder = false;
  bool link = false;  // a linked folder: no walk enters it
};
// What a folder holds, loose files of both folders and packed ones merged, each once, sorted by lower-case name.
// "" or c:\game is the root. False when there is no such folder.
bool FS_List(const char* folder, std::vector<s_FS_Entry>* out);
// What else lies there, with the reason. `counts`: of a name, and whether it is a folder's; null: all do.
std::vector<std::string> FS_ListNameless(const char* folder,
                                         const std::function<bool(const std::string&, bool)>& counts = nullptr);
