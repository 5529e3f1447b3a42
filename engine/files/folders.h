// Folders and copies in the write folder. No recursive walk enters a linked folder. True = done.
#pragma once

bool COM_CreateDirForFile(const char* file);  // every missing folder above the file
bool COM_CreateDirectory(const char* dir);    // the folder and all above it; an existing one is fine
// With contents, read-only files too. A missing one is fine, the root is refused.
bool COM_RemoveDirectory(const char* dir);
bool COM_CopyFile(const char* from, const char* to);  // the target is replaced
bool COM_CopyFolder(const char* from, const char* to, bool subfolders);
