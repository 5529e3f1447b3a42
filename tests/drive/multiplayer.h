// A dedicated server on the sample map, and what a player does to get into its game.
#pragma once

#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <string>

#include "engine/net/winsock.h"
#include "game/exports.h"
#include "game/net/core/network_game.h"
#include "game/net/rules/respawn_groups.h"
#include "game/players/classes.h"
#include "host/session.h"
#include "tests/drive/machine.h"
#include "tests/new_folder.h"

constexpr u32 TST_GAME_PORT = 19900, TST_CONSOLE_PORT = 19901;

// An address on the loopback that no other running program has. Host order.
inline u32 TST_OwnAddress() { return 0x7F400000 | (static_cast<u32>(getpid()) & 0x3FFFFF); }

// The program on one of several machines: a write folder of its own, exact frames, no pixels.
class c_TST_Program {
 public:
  // `settings`: further lines of the server's file. The rotation begins with `mode` and goes on with the other one.
  bool Serve(u32 address, const std::string& mode, const std::string& settings, u32 rate,
             const std::string& map = "ford") {
    const std::string ip = ws::inet_ntoa(ws::htonl(address));
    std::ofstream(MakeFolder() + "/test.srv")
        << "[ServerSettings]\nsrv.ip = " << ip << "\nsrv.remconip = " << ip << "\n"
        << settings << "\n[Map 1]\nmap = " << map << ".ini, " << mode << "\n[Map 2]\nmap = ford.ini, "
        << (mode == "dm" ? "flag" : "dm") << "\n";
    return Start({"--server", "test.srv"}, rate);
  }

  // Call it before the start: the file hides the sample game's one of that name.
  void Put(const std::string& file, const std::string& text) {
    const std::filesystem::path path = MakeFolder() + "/" + file;
    std::filesystem::create_directories(path.parent_path());
    std::ofstream(path) << text;
  }

  // A saved game of another machine.
  bool Load(const std::string& host_path, u32 rate) {
    std::filesystem::copy_file(host_path, MakeFolder() + "/brought.k3g");
    return Start({"--load", "brought.k3g"}, rate);
  }

  bool Start(std::vector<std::string> args, u32 rate) {
    ws::KeepBroadcastsHere(true);
    args.insert(args.end(),
                {"--write", MakeFolder(), "--rate", std::to_string(rate), "--seed", "1", "--frames", "100000000"});
    s_OPTIONS options;
    std::string error;
    if (!ReadOptions(args, &options, &error)) return false;
    session = std::make_unique<c_Session>(options);
    running = this;
    TST_end_machine = [] {
      if (running) running->Stop();
    };
    if (!session->Start()) return false;
    session->Driver()->SetRaster(0);
    return true;
  }

  bool Stop() {
    running = nullptr;
    const int code = session->Stop();
    session.reset();
    std::filesystem::remove_all(written);
    return code == EXIT_GOOD;
  }

  std::unique_ptr<c_Session> session;

 private:
  const std::string& MakeFolder() {
    if (written.empty()) written = TST_NewFolder();
    return written;
  }

  std::string written;
  static inline c_TST_Program* running = nullptr;
};

// What the menu asks for: one of the side's classes, counted from its first, with its usual weapons.
inline s_MSG_SideClassRequest TST_SideRequest(u32 player, u32 side, u32 nth_class = 0) {
  u32 index = 0;
  while (GM_MP_classes.classes[index].side != side) index++;
  index += nth_class;
  return {static_cast<u8>(side), static_cast<u8>(index), static_cast<u8>(GM_MP_resp_groups.GetDefaultForSide(side)),
          static_cast<u16>(player), GM_MP_classes.classes[index].GetSlotWeapons()};
}
