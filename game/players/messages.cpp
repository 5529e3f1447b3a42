/*
 * Gives the wire form of player messages whose reading takes more than listing their fields. One
 * template serves both directions and branches on IO::reading where they differ. For the three
 * messages that carry only changes, reading first loads what this machine already knows of the
 * player, then lays the received changes over it.
 */
#include "game/players/messages.h"

#include "game/net/core/network_game.h"
#include "game/players/who_plays.h"

static const c_GNT_player* FindPlayer(u32 id) { return GNT_players->FindPlayer(id); }

// The info has a length in front.
template <class IO>
void Layout(IO& io, s_MSG_Announced& m) {
  io.Bits(m.player, 12);
  io.Bits(m.rank, 5);
  std::vector<u8> bytes;
  if constexpr (IO::reading) {
    m.score.Read(&io.stream);
    LayoutBytes(io, bytes, 16);
    s_GNT_BitStream packed(bytes.data(), static_cast<u32>(bytes.size()));
    u32 local_id = 0;
    // The info must use up its bytes except for padding: 8 or more bits left over refuse the
    // message, as do player 0 and a length above GNT_INFO_SIZE.
    io.Require(m.player && bytes.size() <= GNT_INFO_SIZE && m.info.Read(&packed, &local_id) && packed.BitsLeft() < 8);
  } else {
    m.score.Write(&io.stream, true);
    bytes.resize(GNT_INFO_SIZE);
    s_GNT_BitStream packed(bytes.data(), GNT_INFO_SIZE);
    m.info.Write(&packed, GNT_LOCAL_ID_NONE);
    io.stream.failed |= packed.failed;
    bytes.resize(packed.GetByteLength());
    LayoutBytes(io, bytes, 16);
  }
}
GNT_LAYOUT_OF(s_MSG_Announced);

template <class IO>
void Layout(IO& io, s_MSG_Score& m) {
  io.Bits(m.player, 12);
  if constexpr (IO::reading) {
    // For an unknown player the changes are still read, onto a default score, so that the stream
    // moves on.
    if (const c_GNT_player* const player = FindPlayer(m.player)) m.score = player->score;
    m.score.Read(&io.stream);
  } else {
    m.score.Write(&io.stream, false);
  }
}
GNT_LAYOUT_OF(s_MSG_Score);

template <class IO>
void Layout(IO& io, s_MSG_OwnStatus& m) {
  io.Bits(m.player, 12);
  if constexpr (IO::reading) {
    const s_GNT_SrvPlayer* const player = GNT_main.server ? GNT_main.server->FindSrvPlayer(m.player) : nullptr;
    if (player && player->replication) m.state = player->replication->state;
    m.state.Read(&io.stream, nullptr);
  } else {
    m.state.Write(&io.stream, 0);
  }
}
GNT_LAYOUT_OF(s_MSG_OwnStatus);

template <class IO>
void Layout(IO& io, s_MSG_Status& m) {
  io.Bits(m.player, 12);
  if constexpr (IO::reading) {
    const c_GNT_player* const player = FindPlayer(m.player);
    if (player && player->remote) m.state = player->remote->later;
    m.state.Read(&io.stream, &m.time_jump);
  } else {
    m.state.Write(&io.stream, m.time_jump);
  }
}
GNT_LAYOUT_OF(s_MSG_Status);
