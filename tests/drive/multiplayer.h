// A dedicated server on the sample map, and what a player does to get into its game. The module must be started.
#pragma once

#include <unistd.h>

#include <string>

#include "engine/files/folders.h"
#include "engine/files/safe_file.h"
#include "engine/net/winsock.h"
#include "game/exports.h"
#include "game/net/core/network_game.h"
#include "game/net/rules/classes.h"
#include "game/net/rules/respawn_groups.h"

constexpr u32 TST_GAME_PORT = 19900, TST_CONSOLE_PORT = 19901;

// On the loopback, and no other running program's. Host order.
inline u32 TST_OwnAddress() { return 0x7F400000 | (static_cast<u32>(getpid()) & 0x3FFFFF); }

// `settings`: further lines of the server's file. The rotation begins with `mode` and goes on with the other one.
inline int TST_StartServer(u32 address, const std::string& mode, const std::string& settings) {
  constexpr const char* file = "ini\\mp\\test.srv";
  const std::string ip = ws::inet_ntoa(ws::htonl(address));
  const std::string text = "[ServerSettings]\nsrv.ip = " + ip + "\nsrv.remconip = " + ip + "\n" + settings +
                           "\n[Map 1]\nmap = ford.ini, " + mode + "\n[Map 2]\nmap = ford.ini, " +
                           (mode == "dm" ? "flag" : "dm") + "\n";
  COM_CreateDirForFile(file);
  return fwriteall_safe(file, text.data(), text.size()) && GM_MPDED_ReleaseStart(file);
}

// What the menu asks for: the side's first class with its usual weapons.
inline s_MSG_SideClassRequest TST_SideRequest(u32 player, u32 side) {
  u32 index = 0;
  while (GM_MP_classes.classes[index].side != side) index++;
  return {static_cast<u8>(side), static_cast<u8>(index), static_cast<u8>(GM_MP_resp_groups.GetDefaultForSide(side)),
          static_cast<u16>(player), GM_MP_classes.classes[index].GetSlotWeapons()};
}
