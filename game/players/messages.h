// Messages about players whose length varies: who they are, how they move, what they carry, what hurts them.
#pragma once

#include "game/characters/hud/command_menu.h"
#include "game/characters/record/move_properties.h"
#include "game/core/messages/fixed_list.h"
#include "game/core/messages/layouts.h"
#include "game/players/player_info.h"
#include "game/players/score.h"
#include "game/players/snapshot.h"

struct s_MSG_NewPlayer {  // a client asks for an id
  u32 local_id = 0;
  s_GNT_PlayerInfo info{};

  void Refuse(u32 client) const;  // it waits for an answer, even to a request that could not be read
};
template <class IO>
void Layout(IO& io, s_MSG_NewPlayer& m);

struct s_MSG_Announced {
  u32 player = 0, rank = 0;
  s_GNT_Score score{};
  s_GNT_PlayerInfo info{};
};
template <class IO>
void Layout(IO& io, s_MSG_Announced& m);

// Only changes travel in these three. Once read they hold what the receiver knew of the player, with the changes.
struct s_MSG_Score {
  u32 player = 0;
  s_GNT_Score score{};
};
template <class IO>
void Layout(IO& io, s_MSG_Score& m);

struct s_MSG_OwnStatus {  // to the server
  u32 player = 0;
  s_GNT_PlayerSnapshot state{};
};
template <class IO>
void Layout(IO& io, s_MSG_OwnStatus& m);

struct s_MSG_Status {  // from there to the others
  u32 player = 0;
  s_GNT_PlayerSnapshot state{};
  float time_jump = 0;  // 0: none
};
template <class IO>
void Layout(IO& io, s_MSG_Status& m);

struct s_MSG_StartStatus {  // of a character that was there before the client
  struct s_Weapon {
    u32 id = 0, bayonet = 0;
  };
  struct s_Animation {
    u32 anim_class = 0, number = 0;
    std::string file{};
  };
  u32 player = 0;
  float health = 0;
  std::vector<s_Weapon> weapons{};
  u32 held = 0;
  std::vector<s_Animation> animations{};
  u32 has_speeds = 0;
  decltype(c_GM_pl_moveprops::speed) speeds = {};
};
template <class IO>
void Layout(IO& io, s_MSG_StartStatus& m) {
  io.Bits(m.player, 12);
  io.Value(m.health);
  LayoutEnded(io, m.weapons, 8, [&](auto& weapon) { io.Bits(weapon.bayonet, 1); });
  io.Bits(m.held, 8);
  LayoutCounted(io, m.animations, 4, [&](auto& a) {
    io.Bits(a.anim_class, 4);
    io.Bits(a.number, 10);
    LayoutText<256>(io, a.file);
  });
  io.Bits(m.has_speeds, 1);
  if (!m.has_speeds) return;
  for (auto& stance : m.speeds)
    for (float& speed : stance) io.Packed(speed);
}

struct s_MSG_Damage {
  u32 player = 0;
  float health = 0;
  u32 killed = 0;  // by this hit; only then the rest travels
  u32 excused = 0, killer = 0, weapon = 0, part = 0, zone = 0;
  c_Vector3 push{};
  i32 score = 0;
};
template <class IO>
void Layout(IO& io, s_MSG_Damage& m) {
  io.Bits(m.player, 12);
  io.Value(m.health);
  io.Bits(m.killed, 1);
  if (!m.killed) return;
  io.Bits(m.excused, 1);
  io.Bits(m.killer, 12);
  io.Bits(m.weapon, 8);
  io.Bits(m.part, 3);
  io.Bits(m.zone, 3);
  io.Packed(m.push);
  io.Bits(m.score, 32);
}

struct s_MSG_DamageExt {  // for those who look through the victim's eyes
  static constexpr float WAY_STEPS = 127;
  s_MSG_Damage damage{};
  float amount = 0;
  u8 way[2] = {};  // of a hit that does not kill: x and y, from -1 on
};
template <class IO>
void Layout(IO& io, s_MSG_DamageExt& m) {
  Layout(io, m.damage);
  io.Packed(m.amount);
  if (!m.damage.killed) io.Value(m.way);
}

struct s_MSG_Pings {
  struct s_Ping {
    u32 id = 0, ms = 0;
  };
  c_GNT_FixedList<s_Ping, 255> players;
};
template <class IO>
void Layout(IO& io, s_MSG_Pings& m) {
  LayoutEnded(io, m.players, 12, [&](auto& player) { io.Bits(player.ms, 10); });
}

struct s_MSG_CmdMenuItem {
  u32 player = 0;
  s_GM_cmdmenu_item item{};
};
template <class IO>
void Layout(IO& io, s_MSG_CmdMenuItem& m) {
  io.Bits(m.player, 12);
  if constexpr (IO::reading)
    m.item.ReadFromStream(&io.stream);
  else
    m.item.Write(&io.stream);
}

struct s_MSG_Results {
  u32 best = 0;  // 0: nobody has done anything
  i32 score = 0;
  u32 kills = 0, deaths = 0;
};
template <class IO>
void Layout(IO& io, s_MSG_Results& m) {
  io.Bits(m.best, 12);
  if (m.best) {
    io.Bits(m.score, 32);
    io.Bits(m.kills, 16);
    io.Bits(m.deaths, 16);
  }
}

struct s_MSG_Classes {
  struct s_Side {
    i32 points = 0;
    u32 locked = 0;
  };
  std::vector<u32> limits{};  // of each class
  std::vector<s_Side> sides{};
};
template <class IO>
void Layout(IO& io, s_MSG_Classes& m) {
  LayoutCounted(io, m.limits, 8, [&](u32& limit) { io.Bits(limit, 8); });
  LayoutCounted(io, m.sides, 4, [&](auto& side) {
    io.Bits(side.points, 32);
    io.Bits(side.locked, 1);
  });
}

struct s_MSG_SidePoints {
  u32 index = 0;
  i32 points = 0;
  u32 other_kind = 0;  // carries nothing
};
template <class IO>
void Layout(IO& io, s_MSG_SidePoints& m) {
  io.Bits(m.other_kind, 1);
  if (!m.other_kind) {
    io.Bits(m.index, 4);
    io.Bits(m.points, 32);
  }
}
