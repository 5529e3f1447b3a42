/*
 * Fetches a server list over one TCP stream and can go on taking changes from it. Request starts
 * the connection, and Think then moves `step` on through name lookup, request, cipher head,
 * address, tables, servers and pushes. Receive deciphers the new bytes and has ReadPiece take them
 * apart piece by piece; an incomplete piece stays in `received` until more arrives. Results are
 * kept in `servers` and queued in `news`, which the owner has to empty.
 */
#include "game/discovery/internet/list.h"

#include <algorithm>

#include "base/random.h"
#include "engine/desktop/system.h"
#include "engine/online/service_hosts.h"

namespace {

constexpr size_t BUFFER_SIZE = 4096, MOST_SERVERS = 20000;
constexpr u32 PATIENCE_MS = 5000;
enum e_Push : u8 { PUSH_KEYS = 1, PUSH_SERVER, PUSH_KEEP_ALIVE, PUSH_DELETE, PUSH_MAP_LOOPED, PUSH_PLAYERS_FOUND };

u32 ListServerOf(const std::string& game) {
  constexpr u32 LIST_SERVERS = 20;
  u32 hash = 0;
  for (const char c : game)
    hash = static_cast<u32>(c >= 'A' && c <= 'Z' ? c + 32 : static_cast<i8>(c)) - hash * 0x63306CE7;
  return hash % LIST_SERVERS;
}

}  // namespace

void c_GSBR_List::Clear() {
  socket.Close();
  step = CONNECTING;
  received.clear();
  servers.clear();
  news.clear();
}

// The news item has no server; the text is left in `error`. With the socket closed and `step` back
// at CONNECTING, IsOver becomes true, and the servers found so far are kept.
void c_GSBR_List::Fail(const std::string& why) {
  error = why;
  news.push_back({s_GSBR_ListNews::ERROR, nullptr});
  socket.Close();
  step = CONNECTING;
}

e_GSBR_Result c_GSBR_List::Request(const s_GSBR_Search& wanted, const std::string& key_names) {
  constexpr size_t LONGEST = 256;
  if (wanted.filter.size() > LONGEST || key_names.size() > LONGEST) return GSBR_TOO_LONG;
  if (const e_GSBR_Result result = Connect()) return result;
  search = wanted;
  GetSystemRandom(challenge.data(), challenge.size());
  // Turns each random byte into one of the 94 printable characters from '!' to '~': 200 gives 200
  // % 94 = 12 and so '-'.
  for (u8& c : challenge) c = '!' + c % ('~' - '!' + 1);
  WriteRequest(key_names);
  // Bytes and a half-read table of an earlier connection must not run into the new answer.
  received.clear();
  announced.reset();
  // Patience starts here and not when the connection stands, so a slow name lookup uses it up too.
  last_heard = GetTickCount();
  return GSBR_OK;
}

// While the service's name is being looked up, the next Think tries again.
e_GSBR_Result c_GSBR_List::Connect() {
  bool asking = false;
  const auto host = GSU_Resolve(GSU_ServiceHost(GS_SVC_LIST, ListServerOf(setup.for_game)), GS_LIST_PORT, &asking);
  step = asking ? NAMING : CONNECTING;
  if (!host) return asking ? GSBR_OK : GSBR_NO_HOST;
  if (!socket.Open(ws::STREAM)) return GSBR_NO_SOCKET;
  // The socket does not block: WSAEWOULDBLOCK means that the connection is under way, and
  // SendRequest waits until it can be written to.
  if (!ws::connect(socket.handle, &*host, sizeof *host) || ws::WSAGetLastError() == ws::WSAEWOULDBLOCK) return GSBR_OK;
  socket.Close();
  return GSBR_NO_CONNECTION;
}

void c_GSBR_List::WriteRequest(const std::string& key_names) {
  constexpr u8 LIST_REQUEST = 0, PROTOCOL = 1, ENCODING = 3;
  s_ByteWriter out;
  out.U16(0);  // the length
  out.U8(LIST_REQUEST);
  out.U8(PROTOCOL);
  out.U8(ENCODING);
  out.U32(setup.from_version);
  out.TextZ(setup.for_game);
  out.TextZ(setup.from_game);
  out.Block(challenge.data(), challenge.size());
  out.TextZ(search.filter);
  out.TextZ(key_names);
  out.U32(ws::htonl(search.options));
  // These fields have no marks of their own; the option bits tell that they follow, so their order
  // is fixed.
  if (search.options & GSBR_OTHER_SOURCE) out.U32(0);
  if (search.options & GSBR_LIMITED) out.U32(search.most_results);
  request = std::move(out.bytes);
  // The length goes high byte first and counts its own two bytes: a request of 300 bytes begins
  // with 1 and 44.
  request[0] = static_cast<u8>(request.size() >> 8);
  request[1] = static_cast<u8>(request.size());
}

void c_GSBR_List::SendRequest() {
  int writable = 0, failed = 0;
  // Still connecting: the next Think asks again, until the patience runs out.
  if (GSU_Select(socket.handle, nullptr, &writable, &failed) == 0) return;
  const int size = static_cast<int>(request.size());
  if (failed || ws::send(socket.handle, request.data(), size, 0) != size) return Fail("no connection");
  step = CIPHER;
}

void c_GSBR_List::Think() {
  constexpr int MOST_READS = 64;  // one would let a long list take a frame for each of its servers
  if (step == NAMING && Connect()) return Fail("no connection");
  if (socket.IsOpen() && step == CONNECTING) SendRequest();
  // Relies on the order of e_Step: everything after CONNECTING has sent its request. Fail sets
  // `step` back and so ends the loop.
  for (int reads = 0; reads < MOST_READS && step > CONNECTING && socket.CanRead(); reads++) Receive();
  // IsOver is true during the pushes, so a quiet connection is not given up once the list has
  // come.
  if (!IsOver() && GetTickCount() - last_heard > PATIENCE_MS) Fail("no answer");
}

// Reads behind what was left over from the last call. A single piece that fills the whole buffer
// without being complete counts as the end of the connection, since `got` is then 0.
void c_GSBR_List::Receive() {
  const size_t had = received.size();
  received.resize(BUFFER_SIZE);
  const int got =
      had < BUFFER_SIZE ? ws::recv(socket.handle, &received[had], static_cast<int>(BUFFER_SIZE - had), 0) : 0;
  received.resize(had + static_cast<size_t>(std::max(got, 0)));
  if (got <= 0) {
    constexpr std::string_view REFUSAL = "Query Error: ";
    const std::string left(received.begin(), received.end());
    // A refusal comes as plain text in place of the cipher head. Its 'Q' (0x51 ^ 0xEC = 189) asks
    // ReadCipher to skip 189 bytes, so a short text stays unread in `received` until the
    // connection ends.
    return left.starts_with(REFUSAL) ? Fail(left.c_str() + REFUSAL.size()) : socket.Close();
  }
  last_heard = GetTickCount();
  // The cipher runs on from byte to byte, so only new bytes may go through it, and only once.
  // During CIPHER the head is still plain, and ReadCipher deciphers what follows it.
  if (step != CIPHER) cipher.Decipher(&received[had], static_cast<u32>(got));
  s_ByteReader in(received);
  while (socket.IsOpen()) {
    // Works on a copy, so that a failed piece leaves `in` at its beginning to be read again. Both
    // point into `received`, which must not change its size inside this loop.
    s_ByteReader piece = in;
    ReadPiece(&piece);
    if (piece.failed) break;
    in = piece;
    if (step == PUSHES && search.ends_with_list) socket.Close();
  }
  received.erase(received.begin(), received.begin() + static_cast<std::ptrdiff_t>(in.position));
}

void c_GSBR_List::ReadPiece(s_ByteReader* in) {
  switch (step) {
    case NAMING:
    case CONNECTING:
    case CIPHER:
      return ReadCipher(in);
    case ADDRESS:
      return ReadAddress(in);
    case KEYS:
      return ReadTable(in, &keys, ReadKey, POPULAR_VALUES);
    case POPULAR_VALUES:
      return ReadTable(in, &popular_values, &s_ByteReader::TextZ, SERVERS);
    case SERVERS:
      return ReadServer(in);
    case PUSHES:
      return ReadPush(in);
  }
}

void c_GSBR_List::ReadCipher(s_ByteReader* in) {
  in->Skip(in->U8() ^ 0xEC);
  const u8 salt_size = in->U8() ^ 0xEA;
  const u8* const salt = in->data + in->position;
  in->Skip(salt_size);
  // Must come before Init and Decipher: an incomplete head is read again from its start, and
  // deciphering in place cannot be repeated.
  if (in->failed) return;
  cipher.Init(challenge, salt, salt_size, setup.secret);
  cipher.Decipher(received.data() + in->position, static_cast<u32>(in->Left()));
  step = ADDRESS;
}

void c_GSBR_List::ReadAddress(s_ByteReader* in) {
  // Reads the same in either byte order, so the port needs no conversion before the comparison.
  constexpr u16 REFUSED = 0xFFFF;
  const u32 address = in->U32();
  const u16 port = in->U16();
  const std::string why = port == REFUSED ? in->TextZ() : "";
  if (in->failed) return;
  if (port == REFUSED) return Fail(why);
  public_address = address;
  default_port = port;
  step = search.options & GSBR_NO_LIST ? PUSHES : KEYS;
}

// Reads a count and then one row at a time: the whole may be longer than the buffer.
template <class T, class F>
void c_GSBR_List::ReadTable(s_ByteReader* in, std::vector<T>* table, F read_row, e_Step next) {
  // The first call takes only the count, which has to outlive the call because Receive erases the
  // bytes that were read. Later calls take one row each; a count of 0 moves on at once.
  if (!announced) {
    const u8 count = in->U8();
    if (in->failed) return;
    announced = count;
    table->clear();
  } else if (T row = std::invoke(read_row, in); !in->failed) {
    table->push_back(std::move(row));
  }
  if (table->size() == *announced) {
    announced.reset();
    step = next;
  }
}

std::string c_GSBR_List::ReadValue(s_ByteReader* in, u8 type) const {
  constexpr u8 TEXT_FOLLOWS = 0xFF;
  if (type == KEY_BYTE) return std::to_string(in->U8());
  if (type == KEY_SHORT) return std::to_string(ws::ntohs(in->U16()));
  in->failed |= type != KEY_TEXT;
  // Text in the list is an index into the popular values, or 0xFF with the text behind it. A
  // pushed server has no index byte.
  const u8 popular = step == PUSHES ? TEXT_FOLLOWS : in->U8();
  return popular == TEXT_FOLLOWS ? in->TextZ() : popular < popular_values.size() ? popular_values[popular] : "";
}

s_GSBR_Server c_GSBR_List::ReadEntry(s_ByteReader* in) const {
  s_GSBR_Server server;
  server.entry = in->U8();
  server.address.ip = in->U32();
  // This address ends the list, and nothing else of the entry follows.
  if (server.address.ip == ws::BAD_ADDRESS) return server;
  server.address.port = server.entry & GSBR_PORT ? in->U16() : default_port;
  if (server.entry & GSBR_PRIVATE_ADDRESS) server.private_address.ip = in->U32();
  server.private_address.port = server.entry & GSBR_PRIVATE_PORT ? in->U16() : default_port;
  if (server.entry & GSBR_ICMP_ADDRESS) in->Skip(4);
  if (server.entry & GSBR_VALUES) {
    // The values come without names, in the order of the key table.
    for (const s_Key& key : keys) GSBR_ServerSetKey(&server, key.name, ReadValue(in, key.type));
    server.state |= GSBR_BASIC_KEYS;
  }
  if (server.entry & GSBR_RULES) {
    for (std::string key; !(key = in->TextZ()).empty();) GSBR_ServerSetKey(&server, key, in->TextZ());
    server.state |= GSBR_FULL_KEYS;
  }
  return server;
}

void c_GSBR_List::Add(s_GSBR_Server server) {
  if (servers.size() == MOST_SERVERS) return Fail("too many servers");
  servers.push_back(std::make_shared<s_GSBR_Server>(std::move(server)));
  news.push_back({s_GSBR_ListNews::ADDED, servers.back()});
}

t_GSBR_Server c_GSBR_List::Find(const ws::s_Address& address) const {
  for (const t_GSBR_Server& server : servers)
    if (GSU_SameAddress(server->address, address)) return server;
  return nullptr;
}

void c_GSBR_List::ReadServer(s_ByteReader* in) {
  s_GSBR_Server server = ReadEntry(in);
  if (in->failed) return;
  if (server.address.ip != ws::BAD_ADDRESS) return Add(std::move(server));
  step = PUSHES;
}

void c_GSBR_List::ReadPush(s_ByteReader* in) {
  constexpr size_t HEAD = 3;
  const u8* const message = in->data + in->position;
  const size_t size = ws::ntohs(in->U16());
  // Size counts the two length bytes and the type, so 3 is the least. A message above the buffer
  // size could never become complete, so it fails now instead of being waited for.
  if (!in->failed && (size < HEAD || size > BUFFER_SIZE)) return Fail("broken message");
  in->Skip(size - 2);
  if (in->failed) return;
  if (message[2] == PUSH_KEEP_ALIVE) return void(ws::send(socket.handle, message, static_cast<int>(size), 0));
  s_ByteReader data(message + HEAD, size - HEAD);
  TakePush(message[2], &data);
  // The whole message is here, so running out of data means that it is broken, not that more will
  // come.
  if (data.failed) Fail("broken message");
}

void c_GSBR_List::TakePush(u8 type, s_ByteReader* data) {
  constexpr size_t SHORTEST_MAP_LOOP = 11, SHORTEST_PLAYER_SEARCH = 2;
  switch (type) {
    case PUSH_KEYS:
      keys.resize(data->U8());
      for (s_Key& key : keys) key = ReadKey(data);
      return;
    case PUSH_SERVER:
      return TakePushedServer(data);
    case PUSH_DELETE: {
      ws::s_Address address;
      address.ip = data->U32();
      address.port = data->U16();
      const t_GSBR_Server server = data->failed ? nullptr : Find(address);
      // After a failed read or for an unknown address `server` is null; the list holds no nulls,
      // so nothing is erased or reported. Otherwise the news keeps the erased server alive.
      if (std::erase(servers, server)) news.push_back({s_GSBR_ListNews::DELETED, server});
      return;
    }
    case PUSH_MAP_LOOPED:
      // Only checks that the message is long enough; its content is not used.
      return data->Skip(SHORTEST_MAP_LOOP);
    case PUSH_PLAYERS_FOUND:
      return data->Skip(SHORTEST_PLAYER_SEARCH);
  }
}

void c_GSBR_List::TakePushedServer(s_ByteReader* data) {
  const s_GSBR_Server pushed = ReadEntry(data);
  data->failed |= pushed.address.ip == ws::BAD_ADDRESS;
  if (data->failed) return;
  if (!Find(pushed.address)) Add(pushed);
  // Looks again because Add may have failed at the limit of servers. A new server gives two pieces
  // of news, ADDED and then PUSHED.
  const t_GSBR_Server server = Find(pushed.address);
  if (!server) return;
  server->entry = pushed.entry;
  server->private_address = pushed.private_address;
  server->state |= pushed.state;
  for (const auto& [key, value] : pushed.keys) GSBR_ServerSetKey(server.get(), key, *value);
  news.push_back({s_GSBR_ListNews::PUSHED, server});
}
