/*
 * Sends key queries to servers over one UDP socket and turns their replies into keys and a ping.
 * GSBR_AddQuery sends at once while fewer than `most_pending` are out, and otherwise lets the
 * server wait. GSBR_EngineThink reads replies, gives up on servers that were silent too long and
 * fills the free places from the waiting list. Both ways out go through EndQuery, which removes
 * the server from the lists before it calls `on_end`. The pending bits in a server's state decide
 * which query is sent and how its reply is read.
 */
#include "game/discovery/internet/queries.h"

#include <algorithm>

#include "base/bytes.h"
#include "engine/desktop/system.h"
#include "game/discovery/internet/keys.h"

namespace {

constexpr u32 QUERY_PATIENCE_MS = 2500;
constexpr u8 ALL_PACKETS = 0xFF;

// A server behind our own router is reached by its private address.
const ws::s_Address& AddressOf(const s_GSBR_QueryEngine& engine, const s_GSBR_Server& server) {
  const bool near = server.address.ip == engine.public_address && server.entry & GSBR_PRIVATE_ADDRESS;
  return near ? server.private_address : server.address;
}

void SendQuery(s_GSBR_QueryEngine* engine, const t_GSBR_Server& server) {
  const bool basic = server->state & GSBR_BASIC_PENDING;
  s_ByteWriter query;
  if (engine->version != GSBR_BINARY_QUERIES) {
    const std::string_view text = basic ? "\\basic\\\\info\\" : "\\status\\";
    query.Block(text.data(), text.size());
  } else {
    query.U16(0xFDFE);
    query.U8(0);
    // This number comes back in the reply, where ReadBinaryReply skips it; replies are matched by
    // their sender instead.
    query.U32(server->time);
    if (basic) {
      query.U8(static_cast<u8>(engine->basic_keys.size()));
      query.Block(engine->basic_keys.data(), engine->basic_keys.size());
      // No keys of players and none of teams.
      query.U16(0);
    } else {
      query.U32(0x01FFFFFF);  // all keys of server, players and teams; the answer may be split
    }
  }
  engine->socket.SendTo(query.bytes, AddressOf(*engine, *server));
  // Holds the time of sending until EndQuery turns it into the ping. Pushing at the back keeps
  // `pending` in the order of sending, on which the timeout relies.
  server->time = GetTickCount();
  engine->pending.push_back(server);
}

// Calls `take` with each text up to an empty one.
template <class F>
void ReadList(s_ByteReader* in, F take) {
  for (std::string text; !(text = in->TextZ()).empty();) take(text);
}

void ReadValue(s_ByteReader* in, const std::string& key, s_GSBR_Server* server) {
  // A value that was cut off is dropped, not stored in part.
  if (const std::string value = in->TextZ(); !in->failed) GSBR_ServerSetKey(server, key, value);
}

void ReadWhole(s_ByteReader* in, s_GSBR_Server* server) {
  constexpr size_t LONGEST_NAME = 99;
  ReadList(in, [&](const std::string& key) { ReadValue(in, key, server); });
  for (int section = GSQR_PLAYER_KEY; section < GSQR_KEY_KINDS && in->Left() > 1; section++) {
    const u32 items = ws::ntohs(in->U16());
    std::vector<std::string> keys;
    ReadList(in, [&](const std::string& key) { keys.push_back(key); });
    if (std::ranges::any_of(keys, [](const std::string& key) { return key.size() > LONGEST_NAME; })) return;
    // The count comes from the reply and may be up to 65535, so the loop also stops when the data
    // ends. Values are stored by item: "score_" of item 2 becomes "score_2".
    for (u32 item = 0; item < items && !in->failed; item++)
      for (const std::string& key : keys) ReadValue(in, key + std::to_string(item), server);
  }
}

void ReadSplit(s_ByteReader* in, s_GSBR_Server* server) {
  const u8 word = in->U8(), number = word & 0x7F;
  if (in->failed || number > 7) return;
  // Marks the packets that have come, in whatever order. The last one also marks the numbers above
  // its own, which will not come: packets 0 and 1 give 0x01 and 0x02, a last packet 2 gives 0xFC,
  // together 0xFF.
  server->packets |= static_cast<u8>((word & 0x80 ? ALL_PACKETS : 1) << number);
  while (in->Left()) {
    const u8 section = in->U8();
    if (section >= GSQR_KEY_KINDS) return;
    ReadList(in, [&](const std::string& key) {
      if (section == GSQR_SERVER_KEY) return ReadValue(in, key, server);
      // A column may go on from an earlier packet, so it names its first item. If that packet
      // ended with a cut value, the whole one overwrites it here.
      u32 item = in->U8();
      ReadList(in, [&](const std::string& value) { GSBR_ServerSetKey(server, key + std::to_string(item++), value); });
    });
  }
}

// Both are true when the answer is complete.
bool ReadTextReply(std::string_view reply, s_GSBR_Server* server) {
  std::string_view rest = reply;
  const auto next = [&rest] {
    rest.remove_prefix(!rest.empty());  // the backslash
    const std::string word(rest.substr(0, rest.find('\\')));
    rest.remove_prefix(word.size());
    return word;
  };
  // Takes names and values in turn: "\hostname\A\final\" gives hostname = A and then "final" with
  // an empty value. An empty name ends the loop, as does the end of the text.
  for (std::string key; !(key = next()).empty();) {
    const std::string value = next();
    if (key != "queryid" && key != "final") GSBR_ServerSetKey(server, key, value);
  }
  return reply.find("\\final\\") != reply.npos;
}

bool ReadBinaryReply(const s_GSBR_QueryEngine& engine, s_ByteReader in, s_GSBR_Server* server) {
  const u8 type = in.U8();
  in.Skip(4);
  if (type != 0 || in.failed) return false;
  if (server->state & GSBR_BASIC_PENDING) {
    // A basic reply holds only values, in the order asked, so `basic_keys` must not change while
    // such a query is out.
    for (const u8 key : engine.basic_keys) ReadValue(&in, GSQR_KeyName(key), server);
    return true;
  }
  // An unsplit reply begins directly with its first key, so the test reads from a copy and `in`
  // stays at the start for ReadWhole.
  s_ByteReader split = in;
  if (split.TextZ() != "splitnum") {
    ReadWhole(&in, server);
    return true;
  }
  ReadSplit(&split, server);
  return server->packets == ALL_PACKETS;
}

// Takes the server by value: the callers pass an element of `pending`, which GSBR_RemoveQuery
// erases.
void EndQuery(s_GSBR_QueryEngine* engine, t_GSBR_Server server, bool answered) {
  const bool full = server->state & GSBR_FULL_PENDING;
  if (answered && full) server->state |= GSBR_FULL_KEYS;
  // A full binary reply includes the basic keys, while a full text reply does not count as having
  // them.
  if (answered && (!full || engine->version == GSBR_BINARY_QUERIES)) server->state |= GSBR_BASIC_KEYS;
  server->state |= answered ? GSBR_VALID_PING : GSBR_FAILED;
  server->time = answered ? GetTickCount() - server->time : QUERY_PATIENCE_MS;
  // Clears the pending bits, so `full` had to be read before. It comes before `on_end`, which may
  // queue the same server again.
  GSBR_RemoveQuery(engine, server);
  engine->on_end(server, answered);
}

void ReadAnswers(s_GSBR_QueryEngine* engine) {
  constexpr u32 MOST_DATAGRAMS = 100;
  for (u32 i = 0; i < MOST_DATAGRAMS && engine->socket.CanRead(); i++) {
    u8 room[2047];
    ws::s_Address from;
    const std::span<const u8> reply = engine->socket.ReceiveFrom(room, &from);
    // A near server was asked at its private address but may answer from either one.
    const auto asked = std::find_if(engine->pending.begin(), engine->pending.end(), [&](const t_GSBR_Server& server) {
      return GSU_SameAddress(from, server->address) || GSU_SameAddress(from, AddressOf(*engine, *server));
    });
    if (asked == engine->pending.end()) continue;
    const std::string_view text(reinterpret_cast<const char*>(reply.data()), reply.size());
    if (engine->version == GSBR_BINARY_QUERIES ? ReadBinaryReply(*engine, {reply.data(), reply.size()}, asked->get())
                                               : ReadTextReply(text.substr(0, text.find('\0')), asked->get()))
      EndQuery(engine, *asked, true);
  }
}

}  // namespace

// All who are asked may answer between two frames, each with eight packets.
bool GSBR_OpenEngine(s_GSBR_QueryEngine* engine, e_GSBR_QueryVersion version, u32 most_pending) {
  constexpr u32 LONGEST_ANSWER = 8 * 1400;
  if (!engine->socket.Open(ws::DATAGRAM)) return false;
  engine->version = version;
  engine->most_pending = most_pending;
  // With 20 queries at once this is 20 * 11200 = 224000 bytes; a larger buffer is left as it is.
  const int room = static_cast<int>(most_pending * LONGEST_ANSWER);
  if (GSU_GetRecvBufferSize(engine->socket.handle) < room) GSU_SetRecvBufferSize(engine->socket.handle, room);
  return true;
}

void GSBR_AddQuery(s_GSBR_QueryEngine* engine, const t_GSBR_Server& server, bool at_front, e_GSBR_QueryKind kind) {
  server->state &= static_cast<u8>(~(GSBR_PENDING | GSBR_FAILED));
  server->state |= kind == GSBR_FULL_QUERY ? GSBR_FULL_PENDING : GSBR_BASIC_PENDING;
  server->packets = 0;
  if (engine->pending.size() < engine->most_pending) return SendQuery(engine, server);
  engine->waiting.insert(at_front ? engine->waiting.begin() : engine->waiting.end(), server);
}

void GSBR_RemoveQuery(s_GSBR_QueryEngine* engine, const t_GSBR_Server& server) {
  server->state &= static_cast<u8>(~GSBR_PENDING);
  std::erase(engine->pending, server);
  std::erase(engine->waiting, server);
}

void GSBR_EngineThink(s_GSBR_QueryEngine* engine) {
  ReadAnswers(engine);
  // The oldest is in front, so the rest need no look once it is in time. The front is fetched anew
  // each round because EndQuery and `on_end` change the list. Replies were read first, so one that
  // is already here still counts.
  while (!engine->pending.empty() && GetTickCount() - engine->pending.front()->time > QUERY_PATIENCE_MS)
    EndQuery(engine, engine->pending.front(), false);
  for (; engine->pending.size() < engine->most_pending && !engine->waiting.empty(); engine->waiting.pop_front())
    SendQuery(engine, engine->waiting.front());
}
