// The menus' store: small named files of a profile, kept in memory and in its cfg\menu.cbf.
#pragma once
#include <map>
#include <string>
#include <vector>

#include "base/types.h"

class c_FS_BF;
struct s_W_CfgTree;

class c_GMENU_FileSystem {
 public:
  // Writes the old store when it changed and loads the profile's.
  int SetDirectory(const char* profile_folder);
  int Flush();

 private:
  std::string file;
  std::map<std::string, std::vector<u8>> files;  // "directory\name"
  bool changed = false;
  friend int GMENU_SaveDir_Write(const char*, const char*, const void*, u32);
  friend struct s_GMENU_SaveFile* GMENU_SaveDir_Open(const char*, const char*);
};

struct s_GMENU_SaveFile {
  u32 length;
  u8 bytes[1];  // length + 1 bytes, the last one 0
};

c_GMENU_FileSystem* GMENU_GetFileSystem();
int GMENU_SaveDir_Write(const char* dir, const char* name, const void* data, u32 length);
s_GMENU_SaveFile* GMENU_SaveDir_Open(const char* dir, const char* name);  // freed with W_MEM_Free; null when missing
std::string GMENU_SaveDir_ReadText(const char* dir, const char* name);    // "" when missing
// The whole file parsed, or null; freed with W_CFG_Release and W_MEM_Free.
s_W_CfgTree* GMENU_ReadConfigFile(c_FS_BF* fs, const char* path);
