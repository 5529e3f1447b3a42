// A dedicated server and two players, each a process of its own, that meet on the loopback.
#pragma once

#include <gtest/gtest.h>

#include "engine/console/console.h"
#include "engine/files/folders.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "engine/skeleton/animation_file.h"
#include "game/characters/player.h"
#include "game/core/frame_time.h"
#include "game/core/module.h"
#include "game/frame/frame.h"
#include "game/frame/level_start.h"
#include "game/frame/manager.h"
#include "game/frame/menu_slots.h"
#include "game/net/core/network_game.h"
#include "game/players/who_plays.h"
#include "game/script/functions/multiplayer.h"
#include "game/script/functions/players.h"
#include "game/weapons/vehicles/vehicle.h"
#include "tests/drive/bad_line.h"
#include "tests/drive/machine.h"
#include "tests/drive/multiplayer.h"

// ---- on a machine ----

inline c_TST_Program program;
inline void (*before_frame)() = nullptr;  // what has arrived for it waits in the connections
inline std::unique_ptr<c_TST_BadLine> bad_line;

// The network's time is that of the frames, and nothing travels during one: the speed of the machine does not matter.
inline void PlayFrame(u32 ms) {
  NET_SimClock();
  NET_SimStep(ms / 2);
  if (bad_line) bad_line->PlayFrame();
  if (before_frame) before_frame();
  program.session->Frame();
  NET_SimStep(ms / 2);
}

inline void Hold(u32 control, int down) { INP_HostKey(GAM_controls.ctl[control].code, down); }
inline void Walk(int on) { Hold(CTL_FORWARD, on); }
inline void Trigger(int down) { INP_HostButton(0, down); }

inline c_GNT_player* Own() { return GNT_players->GetLocalNetPlayer(); }
inline c_GM_player* Character(u32 player) { return GNT_players->FindGMPlayer(player); }
inline bool IsAlive(u32 player) {
  const c_GM_player* const character = Character(player);
  return character && character->gnt_player->IsInPlay() && character->GetPhase() == e_GM_pl_phase::alive;
}
inline void AddFigure(u32 group, const c_Vector3& at) {  // whom nobody steers
  const s_SC_P_RespawnPos start{at};
  s_SC_P_Create who{};
  who.kind = 3;
  who.definition = "default_AIUS";
  who.start = &start;
  who.group = group;
  SC_P_Create(&who);
}
inline void Write(const char* path, const std::string& text) {
  COM_CreateDirForFile(path);
  fwriteall_safe(path, text.data(), text.size());
}
inline u32 CountPrinted(const char* words) {
  char line[CNS_LINE_SIZE];
  u32 count = 0;
  for (u32 i = 0; i < CNS_GetHistoryEnd(); i++)
    count += CNS_GetHistoryline(i, line, sizeof line) == 1 && strstr(line, words);
  return count;
}
inline bool HasPrinted(const char* words) { return CountPrinted(words) > 0; }

// Read before the machines are made, they are in the memory of each: reading them is a good part of a start.
inline void ShareAnimations() {
  static std::vector<c_ske_stream*>* kept = nullptr;
  if (kept) return;
  kept = new std::vector<c_ske_stream*>;
  const std::string data =
      (std::filesystem::read_symlink("/proc/self/exe").parent_path() / "../run").lexically_normal();
  if (!FS_Init(data.c_str(), data.c_str())) return;
  std::vector<s_FS_Entry> files;
  FS_List("g\\anims\\system", &files);
  for (const s_FS_Entry& file : files)
    if (file.name.ends_with(".stg")) kept->push_back(SKE_LoadAnimData(("g\\anims\\system\\" + file.name).c_str()));
}

class NetworkGame : public testing::Test {
 public:
  static void SetUpTestSuite() { ShareAnimations(); }

 protected:
  struct s_Player : c_TST_Machine {
    u32 id = 0;
    bool started = false;
  };

  enum e_Class : u32 { RIFLEMAN, MEDIC, RADIOMAN };  // of each side

  void TearDown() override {
    for (s_Player* machine : {&ann, &ben, &server}) {
      EXPECT_TRUE(!machine->started || machine->Do([] { return program.Stop(); }));
      EXPECT_TRUE(machine->End());
    }
  }

  void Start(s_Player& player) {
    if (std::exchange(player.started, true)) return;
    player.Do([name = &player == &ann ? "Ann" : "Ben"] {
      program.Start({}, RATE);
      NET_SimClock();  // before it asks anybody: no patience runs out while the others play
      GAM_MpPublic_SetNickName(name, "");
    });
  }

  void Serve(const char* mode, const char* settings = "srv.respinvulner = 0", const char* map = "ford") {
    server.started = server.Do([=, ip = address] { return program.Serve(ip, mode, settings, RATE, map); });
    if (!server.started) throw std::runtime_error("the server does not start");
  }

  void Connect(s_Player& player, const char* password = "") {
    Start(player);
    player.Do([=, ip = address] { GAM_CmdLineJoin(ip, TST_GAME_PORT, password); });
  }

  // The player joins as a spectator.
  void Join(s_Player& player, const char* password = "") {
    Connect(player, password);
    AwaitOwnPlayer(player);
  }
  // `delay`: frames that everything takes, there and back each.
  void JoinFromAfar(s_Player& player, u32 delay, u32 jitter = 0, u32 loss_percent = 0) {
    Start(player);
    player.Do([=, ip = address, port = static_cast<u16>(TST_GAME_PORT + (&player == &ann ? 10 : 11))] {
      bad_line.reset();
      bad_line = std::make_unique<c_TST_BadLine>(s_NET_Peer{ip, port}, s_NET_Peer{ip, TST_GAME_PORT}, delay, jitter,
                                                 loss_percent);
      GAM_CmdLineJoin(ip, port, "");
    });
    AwaitOwnPlayer(player);
  }
  void AwaitOwnPlayer(s_Player& player) {
    Await(player, "its own player", [] { return Own() && Own()->id && !GAM_IsLevelLoading(); });
    player.id = player.Do([] {
      GM_menus.CloseLimbo();
      return Own()->id;
    });
  }

  void Enter(s_Player& player, u32 side, e_Class role = RIFLEMAN) {
    player.Do([=] {
      const s_MSG_SideClassRequest r = TST_SideRequest(Own()->id, side, role);
      GNT_main.client->RequestSideClass(r.side, r.class_index, r.equipment, r.group);
    });
    Await(player, "its character", [side, id = player.id] {
      static bool fires;  // who comes out of a fight on the other side enters like the dead
      Trigger(fires = !fires && GNT_main.client->local.press_fire);
      return Own()->info.side == side && IsAlive(id);
    });
  }

  // The server brings the character there, as a mode's script would.
  void Put(s_Player& player, const c_Vector3& place, float heading) {
    server.Do([=, id = player.id] {
      s_GNT_SrvClient* client = nullptr;
      s_GNT_SrvPlayer* const record = GNT_main.server->FindSrvPlayer(id, &client);
      record->Respawn({place, heading}, client);
    });
    Await(player, "its new place", [=, id = player.id] { return Character(id)->pos.DistXY(place) < 0.5f; });
  }

  // Puts the player behind the jeep's wheel.
  void Seat(s_Player& player) {
    server.Do([id = player.id] { SC_MP_RespawnPlayer_Vehicle(id, GM_vehicles.Get(0)->script_nod, 0); });
    Play(5);
  }

  void Type(s_Player& machine, const std::string& line) {
    std::array<char, 100> text{};
    line.copy(text.data(), text.size() - 1);
    machine.Do([text] { CNS_AddCmdTxt(text.data(), 0, nullptr); });
  }

  void Press(s_Player& player, u32 control) {
    player.Do([control] { Hold(control, 1); });
    Play(2);
    player.Do([control] { Hold(control, 0); });
    Play(1);
  }

  void Play(u32 frames) {
    while (frames--)
      for (s_Player* machine : {&server, &ann, &ben})
        if (machine->started) machine->Do([] { PlayFrame(1000 / RATE); });
  }

  // Plays on until it holds on that machine. Frames are counted, not seconds: the loopback loses nothing.
  template <class F>
  void Await(s_Player& machine, const char* what, F holds, u32 frames = 1000) {
    for (; !machine.Do(holds); Play(1))
      if (!frames--) throw std::runtime_error(std::string("a machine waited in vain for ") + what);
  }

  static constexpr u32 RATE = 25;
  const u32 address = TST_OwnAddress();
  s_Player server, ann, ben;
};
