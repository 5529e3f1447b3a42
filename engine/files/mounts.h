// The mounted archives, as the file system asks them. Paths are cleaned ones.
#pragma once
#include <cstdio>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/types.h"
#include "engine/files/paths.h"

class c_Archive;

struct s_PackedFile {
  std::shared_ptr<const c_Archive> archive;  // keeps the file open after unmounting
  u64 offset = 0;
  u64 size = 0;
  bool is_foreign = false;  // a user map has brought it
};

bool MNT_Find(const std::string& path, s_PackedFile* out);
std::vector<s_PackedFile> MNT_FindEach(const std::string& path);  // the one that MNT_Find answers is the last
// True: a mounted user map brings the level to which this belongs, and all its players have to read that alike.
bool MNT_IsOfPlayedMap(const std::string& path);
// True: a mounted archive has that path. `host` leads to its file as it was mounted.
bool MNT_FindArchive(const std::string& path, std::string* host);
bool MNT_HasFolder(const std::string& path);
void MNT_List(const std::string& folder, std::vector<s_FS_Entry>* out);
void MNT_Reset();
FILE* MNT_Open(const s_PackedFile& file);
bool MNT_Read(const s_PackedFile& file, void* out);  // the whole file
