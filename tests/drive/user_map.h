// The smallest user map: the sample game's ford under another name, with what it takes to be one.
#pragma once

#include "engine/files/archive.h"
#include "engine/files/folders.h"
#include "engine/files/safe_file.h"
#include "game/frame/settings/console_commands.h"

constexpr const char* TST_USER_MAP = "maps\\hill.jt2m";
constexpr u32 TST_USER_MAP_ID = 17;

// Puts it among this machine's own maps. `more`: a further file in it, so that sending it takes a while; `modes`: in
// front of its own one, with their `files`.
inline void TST_InstallUserMap(const std::string& more = "", const std::string& modes = "",
                               std::vector<s_BF_PackEntry> files = {}) {
  const auto bytes = [](const std::string& text) { return std::vector<u8>(text.begin(), text.end()); };
  const std::string ini =
      "[MpMap]\nsco = levels\\ford\\ford.sco\nname = hill\nusermapid = 17\nauthor = Zo\xC3\xAB\ndesc = H\xC3\xBCgel\n" +
      modes + "[dm]\nscript = ini\\mp\\modes\\dm\nlimitpl = 8, 0\n";
  std::vector<u8> archive;
  std::string error;
  files.insert(
      files.end(),
      {{"gev.dat", {1, 0, 0, 0}}, {"ver.dat", {1, 0, 0, 0}}, {"usermap.ini", bytes(ini)}, {"more.txt", bytes(more)}});
  BF_Pack(files, &archive, &error);
  COM_CreateDirForFile(TST_USER_MAP);
  fwriteall_safe(TST_USER_MAP, archive.data(), archive.size());
  GAM_CNS_Init(1);
}
