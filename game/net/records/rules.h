// Messages about the rules of a game whose length varies: map, settings, sides, respawn groups, objectives, votes.
#pragma once

#include <bitset>

#include "game/core/messages/layouts.h"
#include "game/core/script/globals.h"
#include "game/core/settings/settings.h"
#include "game/net/rules/mode_script.h"
#include "game/net/rules/respawn_groups.h"

struct s_MSG_LoadMap {
  u32 is_user_map = 0, user_map = 0;  // in older recordings, with the number of the mode; now all stands in the path
  std::string path{};                 // see s_GM_MP_PlayedMap
  u32 mode = 0;
};
template <class IO>
void Layout(IO& io, s_MSG_LoadMap& m) {
  io.Bits(m.is_user_map, 1);
  if (m.is_user_map)
    io.Bits(m.user_map, 32);
  else
    LayoutText<256>(io, m.path);
  io.Bits(m.mode, 8);
}

// Only the values travel: they are read into a copy of the receiver's settings.
struct s_MSG_Settings {
  u32 table = 0, whole = 0;
  u32 index = 0;         // of the only setting, when it is not the whole table
  s_OPT_Table values{};  // all settings, or that one
  bool with_secrets = true;
};
template <class IO>
void Layout(IO& io, s_MSG_Settings& m);

template <class IO>
void Layout(IO& io, s_GM_MP_RespGroup& g) {
  io.Bits(g.id, 8);
  io.Bits(g.has_centre, 1);
  if (g.has_centre) {
    io.Packed(g.centre.x);
    io.Packed(g.centre.y);
  }
  io.Bits(g.side, 8);
  io.Bits(g.is_default, 1);
}

struct s_MSG_RespGroups {
  std::vector<s_GM_MP_RespGroup> groups{};
};
template <class IO>
void Layout(IO& io, s_MSG_RespGroups& m) {
  LayoutCounted(io, m.groups, 8, [&](auto& group) { Layout(io, group); });
}

struct s_MSG_RespGroupChange {
  enum e_Change : u32 { ADDED = 0, REMOVED = 1, SIDE = 2, DEFAULT = 3 };
  u32 change = ADDED;
  u32 id = 0, side = 0;
  s_GM_MP_RespGroup added{};
};
template <class IO>
void Layout(IO& io, s_MSG_RespGroupChange& m) {
  io.Bits(m.change, 4);
  io.Require(m.change <= m.DEFAULT);
  if (m.change == m.ADDED) return Layout(io, m.added);
  io.Bits(m.id, 8);
  if (m.change != m.REMOVED) io.Bits(m.side, 8);
}

struct s_MSG_Objectives {
  struct s_Objective {
    u32 id = 0, reached = 0;
  };
  std::vector<s_Objective> objectives{};
};
template <class IO>
void Layout(IO& io, s_MSG_Objectives& m) {
  LayoutEnded(io, m.objectives, 8, [&](auto& objective) { io.Bits(objective.reached, 1); });
}

struct s_MSG_Vote {
  u32 counts = 0;  // 0: a vote starts
  u32 cast = 0, yes = 0;
  u32 kind = 0, initiator = 0;
  std::vector<u8> data{};
};
template <class IO>
void Layout(IO& io, s_MSG_Vote& m) {
  io.Bits(m.counts, 1);
  if (m.counts) {
    io.Bits(m.cast, 8);
    return io.Bits(m.yes, 8);
  }
  io.Bits(m.kind, 3);
  io.Bits(m.initiator, 12);
  LayoutBytes(io, m.data, 8);
}

struct s_MSG_SynchroRequest {
  static constexpr u32 NUMBERS = 0xFFFF0000;  // in place of a block; behind it stand the blocks of the shared numbers
  u32 block = 0;
  std::bitset<SC_GLOBALS> numbers{};  // which of them
};
template <class IO>
void Layout(IO& io, s_MSG_SynchroRequest& m) {
  io.Value(m.block);
  for (u32 id = 0; m.block == m.NUMBERS && id < SC_GLOBALS; id++) {
    u32 is_wanted = m.numbers[id];
    io.Bits(is_wanted, 1);
    m.numbers[id] = is_wanted;
  }
}

struct s_MSG_Synchro {  // a stretch of a block that the mode's scripts share
  u32 block = 0;
  u8 first = 0, last = 0;
  u8 bytes[MP_SYNCH_LENGTH] = {};
};
template <class IO>
void Layout(IO& io, s_MSG_Synchro& m) {
  io.Value(m.block);
  io.Value(m.first);
  io.Value(m.last);
  io.Require(m.first <= m.last);
  if (m.first <= m.last) io.Block(m.bytes, m.last - m.first + 1u);
}
