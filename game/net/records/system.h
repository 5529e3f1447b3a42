// Messages with several kinds behind one type: notices of the server, file transfers, the developers' tests.
#pragma once

#include <array>

#include "game/core/messages/layouts.h"
#include "game/net/rules/server_settings.h"

struct s_MSG_Command {
  enum e_Kind : u32 { KICK = 0, BAN = 1, JOIN = 2, LEAVE = 3 };
  u32 kind = KICK;
  u32 client = 0, player = 0, hours = 0, reason = 0;
  std::string name{};  // of who joins or leaves
};
template <class IO>
void Layout(IO& io, s_MSG_Command& m) {
  io.Bits(m.kind, 2);
  if (m.kind == m.JOIN || m.kind == m.LEAVE) return LayoutText<256>(io, m.name);
  io.Bits(m.client, 32);
  io.Bits(m.player, 12);
  if (m.kind == m.BAN) io.Bits(m.hours, 32);
  io.Bits(m.reason, m.kind == m.BAN ? 2 : 5);
}

struct s_MSG_SrvSystem {
  enum e_Kind : u32 {
    CHALLENGE = 1,  // of the statistics
    FORGIVEN = 3,
    PUNISHED = 4,
    SWAPPED = 5,  // to keep the teams even
    MUTATORS = 6,
    RANK = 8,
    NO_STATISTICS = 10,
    CLOSE_LIMBO = 11,
    MOVED_BY_ADMIN = 12,
    SIDE_LOCK = 13,
  };
  static constexpr u32 UNLOCK = 2;  // in place of a side, and what is above it
  u32 kind = 0;
  u32 player = 0;  // the victim, where a killer is forgiven or punished
  u32 killer = 0, side = 0, rank = 0;
  std::string challenge{};
  std::vector<s_GM_MP_Mutator> mutators{};
  u32 lacks_mutator = 0;  // the receiver does, and cannot read on
};
template <class IO>
void Layout(IO& io, s_MSG_SrvSystem& m);

struct s_MSG_ClnSystem {
  enum e_Kind : u32 { LOGIN = 1, IDLE = 3, FORGIVE = 4, PUNISH = 5, NO_PROFILE = 7 };
  u32 kind = 0;
  i32 profile = 0;
  std::string answer{};  // to the challenge
  u32 minutes = 0;
  u32 killer = 0, victim = 0;
};
template <class IO>
void Layout(IO& io, s_MSG_ClnSystem& m);

// ---- file transfers ----

struct s_MSG_Transfer {
  enum e_Kind : u32 { LIST = 1, DATA = 2, CANCELLED = 3, OFFSETS = 5 };
  struct s_File {
    u32 size = 0;
    std::string source, target;
  };
  u32 kind = 0, slot = 0;
  u32 title = 0;
  std::vector<u32> arguments{};
  std::vector<s_File> files{};
  std::vector<u32> offsets{};  // from where each file is sent
  std::vector<u8> data{};
};
template <class IO>
void Layout(IO& io, s_MSG_Transfer& m);

struct s_MSG_TransferAnswer {
  enum e_Kind : u32 { PARTS = 1, ACKNOWLEDGED = 2, CANCELLED = 3 };
  struct s_Part {  // what the client has of a file
    u32 size = 0;
    std::array<u8, 20> hash{};
  };
  u32 kind = 0, slot = 0;
  std::vector<s_Part> parts{};  // one for each file of the list; they fill the message
};
template <class IO>
void Layout(IO& io, s_MSG_TransferAnswer& m);

// ---- for developers ----

struct s_MSG_SoundStats {
  u32 a = 0, b = 0, microseconds = 0;
};
template <class IO>
void Layout(IO& io, s_MSG_SoundStats& m) {
  io.Value(m.a);
  io.Value(m.b);
  io.Value(m.microseconds);
}

struct s_MSG_VehicleTest {
  struct s_Vehicle {
    u32 id = 0;            // of its physics object
    c_Vector3 position{};  // on the server
  };
  u32 test = 0;
  std::vector<s_Vehicle> vehicles{};
};
template <class IO>
void Layout(IO& io, s_MSG_VehicleTest& m) {
  io.Value(m.test);
  LayoutEnded(io, m.vehicles, 32, [&](auto& vehicle) { io.Value(vehicle.position); });
}

struct s_MSG_VehicleTestAnswer {
  u32 is_log = 0, failure = 0, test = 0, object = 0;
  std::string text{};
  std::vector<u8> log{};
};
template <class IO>
void Layout(IO& io, s_MSG_VehicleTestAnswer& m) {
  io.Value(m.is_log);
  if (!m.is_log) io.Value(m.failure);
  io.Value(m.test);
  io.Value(m.object);
  if (m.is_log)
    LayoutBytes(io, m.log, 32);
  else
    LayoutText<1024>(io, m.text);
}
