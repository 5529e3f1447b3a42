// Folders and copies in the write folder. No recursive walk enters a linked folder. True = done.
#pragma once
#include <string>

bool COM_CreateDirForFile(const char* file);  // every missing folder above the file
bool COM_CreateDirectory(const char* dir);    // the folder and all above it; an existing one is fine
// With contents, read-only files too. A missing one is fine, the root is refused.
bool COM_RemoveDirectory(const char* dir);
bool COM_CopyFile(const char* from, const char* to);  // the target is replaced
// A file, or a folder with all that lies in it, at once. Only a file or an empty folder gives way to its like.
bool COM_Rename(const char* from, const char* to);
bool COM_CopyFolder(const char* from, const char* to, bool subfolders);
// Makes way for a new file where the old one can't be read: ranks.dat becomes ranks.old.dat, the next one
// ranks.old2.dat. The path that it has now; empty: it could not be moved.
std::string FS_PutAside(const char* file);
