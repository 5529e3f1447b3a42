// Files that matter (saves, settings, scenes) are written beside the old file and renamed over it when every write
// succeeded and the disk has it (placing.h): a full disk, a killed process or a power cut leaves the old file whole.
#pragma once
#include <cstdio>

#include "base/types.h"

// Modes "wb" and "wt" write safely; every other mode is FS_fopen. Null when somebody else is writing the same file.
FILE* fopen_safe(const char* path, const char* mode);
// For who reads the old file, changes some of it and writes it all: waits while another program does the same.
FILE* fopen_update(const char* path);
void FS_MakePrivate(FILE* file);                           // nobody but its owner may read it, also in its place
bool fwrite_safe(const void* data, u32 size, FILE* file);  // true = all written
bool fclose_safe(FILE* file);                              // true = complete; false = the old file stays
void fcancel_safe(FILE* file);                             // closes it and leaves the old file
bool fwriteall_safe(const char* path, const void* data, size_t size);  // all of that; a read-only file is replaced, too
