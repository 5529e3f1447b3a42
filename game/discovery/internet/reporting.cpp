/*
 * Makes this server known to the master and answers those who ask for its keys. GSQR_Init binds a
 * port and looks up the master; GSQR_Think then sends what is due to the master and passes
 * received datagrams to Handle, which picks the answer by their type. The keys and values come
 * from the source's callbacks, which write into a packet buffer of limited size. Binary queries
 * get one packet or a numbered series, text queries one packet with backslashes. GSQR_Shutdown
 * tells the master and frees the record.
 */
#include "game/discovery/internet/reporting.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <deque>
#include <memory>

#include "base/bytes.h"
#include "base/format.h"
#include "base/random.h"
#include "engine/desktop/system.h"
#include "engine/online/ciphers.h"
#include "engine/online/service_hosts.h"
#include "game/discovery/internet/socket.h"
#include "game/discovery/listener.h"

namespace {

constexpr size_t PACKET_SIZE = 1400;
constexpr u8 ALL_KEYS = 255;
constexpr e_GSQR_KeyKind KINDS[] = {GSQR_SERVER_KEY, GSQR_PLAYER_KEY, GSQR_TEAM_KEY};
enum e_Packet : u8 { QUERY, CHALLENGE, ECHO, HEARTBEAT, ADD_ERROR, ECHO_REPLY, MESSAGE, MESSAGE_ACK, KEEP_ALIVE };
// Sent as the number in "statechanged", except for PERIODIC, which leaves that pair out.
enum e_Change : u32 { PERIODIC = 0, CLOSING = 2, CHALLENGE_RETRY = 3 };

}  // namespace

// One outgoing packet. Only Add keeps to PACKET_SIZE; U8, U16, U32 and Block do not check it, so
// whoever calls them has to look at Free first where the packet may be nearly full.
struct s_GSQR_Buffer : s_ByteWriter {
  s_GSQR_Buffer() = default;
  s_GSQR_Buffer(e_Packet type, u32 key) {
    U8(type);
    U32(key);
  }

  size_t Free() const { return PACKET_SIZE - bytes.size(); }
  void Add(std::string_view text) { GSQR_BufferAdd(this, text); }
  void Pair(std::string_view name, std::string_view value) {
    Add(name);
    Add(value);
  }
};

bool GSQR_BufferAdd(s_GSQR_Buffer* out, std::string_view text) {
  if (!out->Free()) return false;
  // Cuts the text so that its closing zero still fits: with 5 bytes free, "hostname" becomes
  // "host" and a zero. That still returns true; false means that nothing was written.
  out->Block(text.data(), std::min(text.size(), out->Free() - 1));
  out->U8(0);
  return true;
}

bool GSQR_KeyBufferAdd(s_GSQR_KeyBuffer* out, u32 key) {
  // Id 0 stands for an unknown key and is refused. The return value also tells a source when the
  // list is full.
  if (!key || key > GSQR_KEY_IDS || out->keys.size() >= GSQR_KEY_IDS) return false;
  out->keys.push_back(static_cast<u8>(key));
  return true;
}

namespace {

// An empty name would end the list of names too early for the reader.
std::string NameOf(u8 key) { return GSQR_KeyName(key).empty() ? "unknown" : GSQR_KeyName(key); }

struct s_Request {  // for one kind of keys
  bool all = false;
  std::vector<u8> keys;
};

struct s_Split {  // how far a split answer has come
  u8 kind = GSQR_SERVER_KEY;
  std::optional<std::vector<u8>> keys;  // of that kind, once they were asked for
  u32 items = 0;
  size_t key = 0;
  u32 item = 0;
};

}  // namespace

// The state of one listening server, from GSQR_Init until GSQR_Shutdown deletes it. The source is
// only pointed to, so it has to live longer than the record.
struct s_GSQR_Record {
  c_GSU_Socket socket;
  s_GSQR_Setup setup;  // with the port that it got
  c_GSQR_Source* source = nullptr;
  std::string master_host;                      // empty: it is listed nowhere
  std::optional<ws::s_Address> master;          // none: it is not listed yet
  u32 instance = 0;                             // known to the master alone
  u32 last_heartbeat = 0, last_keep_alive = 0;  // milliseconds; 0 = never
  i32 listed = 1;                // above 0: heartbeats sent while waiting for the challenge, plus 1; -1: refused
  std::deque<u32> message_keys;  // the latest: the master repeats a message until it hears of it
  u32 public_address = 0;
  u16 public_port = 0;
  ServerEnumeration::ReplyLimit limit;

  e_GSQR_Result OpenSocket();

  std::vector<u8> KeysOf(e_GSQR_KeyKind kind) const;
  u32 CountOf(e_GSQR_KeyKind kind) const { return kind == GSQR_SERVER_KEY ? 1 : source->CountCallback(kind); }
  void WriteValue(e_GSQR_KeyKind kind, u8 key, u32 item, s_GSQR_Buffer* out) const;
  void WriteSection(e_GSQR_KeyKind kind, const s_Request& request, s_GSQR_Buffer* out) const;
  bool WriteSplitKey(s_Split* split, s_GSQR_Buffer* out) const;
  bool WriteSplitSection(s_Split* split, s_GSQR_Buffer* out) const;

  bool FindMaster();
  void TellMaster();
  void SendHeartbeat(e_Change change);

  void Handle(std::string_view datagram, const ws::s_Address& from);
  void AnswerQuery(s_ByteReader in, u32 key, const ws::s_Address& to);
  void AnswerSplit(u32 key, const ws::s_Address& to);
  void AnswerText(const ws::s_Address& to);
  void AnswerChallenge(std::string_view challenge, u32 key, const ws::s_Address& to);
  void LearnPublicAddress(std::string_view challenge);
  void TakeMessage(s_ByteReader in, const ws::s_Address& from);
};

// The master cannot be reached from 127.0.0.1.
e_GSQR_Result s_GSQR_Record::OpenSocket() {
  constexpr u16 PORTS = 100;
  if (!socket.Open(ws::DATAGRAM)) return GSQR_NO_SOCKET;
  ws::s_Address place = GSU_Resolve(setup.address ? setup.address : "", 0).value_or(ws::s_Address{});
  if (place.ip == ws::inet_addr("127.0.0.1")) place.ip = 0;
  for (u16 tried = 0; tried < PORTS; tried++) {
    // Tries up to 100 ports upwards from the wanted one. For port 0 the system chooses, and
    // getsockname then tells which port it was.
    place.port = ws::htons(static_cast<u16>(setup.port + tried));
    int size = sizeof place;
    if (ws::bind(socket.handle, &place, size) || ws::getsockname(socket.handle, &place, &size)) continue;
    setup.port = ws::ntohs(place.port);
    return GSQR_OK;
  }
  return GSQR_NO_PORT;
}

// ---- keys and values ----

std::vector<u8> s_GSQR_Record::KeysOf(e_GSQR_KeyKind kind) const {
  s_GSQR_KeyBuffer list;
  source->KeylistCallback(kind, &list);
  return list.keys;
}

void s_GSQR_Record::WriteValue(e_GSQR_KeyKind kind, u8 key, u32 item, s_GSQR_Buffer* out) const {
  const size_t before = out->bytes.size();
  if (kind == GSQR_SERVER_KEY) source->ServerKeyCallback(key, out);
  if (kind == GSQR_PLAYER_KEY) source->PlayerKeyCallback(key, item, out);
  if (kind == GSQR_TEAM_KEY) source->TeamKeyCallback(key, item, out);
  // A source that writes nothing for a key still has to give an empty value; otherwise the reader
  // would match the values after it to the wrong keys.
  if (out->bytes.size() == before) out->Add("");
}

// Writes names only if all keys were asked for, since whoever listed keys knows their order.
// Server keys then go as pairs of name and value. Players and teams go as a count, the names up to
// an empty one, and then the values item by item; with listed keys, the count and the values
// alone.
void s_GSQR_Record::WriteSection(e_GSQR_KeyKind kind, const s_Request& request, s_GSQR_Buffer* out) const {
  if (!request.all && request.keys.empty()) return;
  const bool of_server = kind == GSQR_SERVER_KEY;
  const u32 items = CountOf(kind);
  // U16 does not keep to the packet size by itself.
  if (!of_server && out->Free() >= 2) out->U16(ws::htons(static_cast<u16>(items)));
  const std::vector<u8> keys = request.all ? KeysOf(kind) : request.keys;
  if (request.all) {
    for (const u8 key : keys) {
      out->Add(NameOf(key));
      if (of_server) WriteValue(kind, key, 0, out);
    }
    out->Add("");
    // The server's values already stand beside their names.
    if (of_server) return;
  }
  for (u32 item = 0; item < items; item++)
    for (const u8 key : keys) WriteValue(kind, key, item, out);
}

// False: the packet is full. The value that filled it may be cut, so the next packet begins with it.
bool s_GSQR_Record::WriteSplitKey(s_Split* split, s_GSQR_Buffer* out) const {
  const auto kind = static_cast<e_GSQR_KeyKind>(split->kind);
  const u8 key = (*split->keys)[split->key];
  const std::string name = NameOf(key);
  // Room for the name, its zero and the item byte: a name is never cut, as the next packet would
  // continue under a wrong key.
  if (out->Free() < name.size() + 2) return false;
  out->Add(name);
  // Tells the reader at which item this packet goes on: a column cut at item 12 starts the next
  // packet with 12.
  if (kind != GSQR_SERVER_KEY) out->U8(static_cast<u8>(split->item));
  for (; split->item < split->items; split->item++) {
    WriteValue(kind, key, split->item, out);
    // Leaves `item` where it is, so that the next packet repeats this value whole.
    if (!out->Free()) return false;
  }
  if (kind != GSQR_SERVER_KEY) out->Add("");
  split->item = 0;
  return true;
}

bool s_GSQR_Record::WriteSplitSection(s_Split* split, s_GSQR_Buffer* out) const {
  constexpr size_t LEAST_ROOM = 100;
  const auto kind = static_cast<e_GSQR_KeyKind>(split->kind);
  // Asked for once in each section, so that the keys and the count stay the same when the section
  // runs over several packets.
  if (!split->keys) {
    split->keys = KeysOf(kind);
    split->items = CountOf(kind);
  }
  // A section is not begun in a small rest of the packet; it waits for the next one. On its return
  // it writes its kind again, as each packet is read by itself.
  if (out->Free() < LEAST_ROOM) return false;
  out->U8(kind);
  for (; split->key < split->keys->size(); split->key++)
    if (!WriteSplitKey(split, out)) return false;
  out->Add("");
  *split = {.kind = static_cast<u8>(kind + 1), .keys = {}};
  return true;
}

// ---- the master ----

void s_GSQR_Record::SendHeartbeat(e_Change change) {
  constexpr size_t MOST_ADDRESSES = 5;
  s_GSQR_Buffer out(HEARTBEAT, instance);
  const std::vector<u32> own = GSU_LocalHost();
  for (size_t i = 0; i < std::min(own.size(), MOST_ADDRESSES); i++)
    out.Pair(FMT_Text("localip%d", i), ws::inet_ntoa(own[i]));
  out.Pair("localport", std::to_string(setup.port));
  out.Pair("natneg", setup.negotiates ? "1" : "0");
  if (change != PERIODIC) out.Pair("statechanged", std::to_string(change));
  out.Pair("gamename", setup.game);
  if (setup.on_public_address) {
    // Sent as a signed number: an address above 0x7FFFFFFF goes out negative, 0xFFFFFFFE as -2.
    out.Pair("publicip", std::to_string(static_cast<i32>(public_address)));
    out.Pair("publicport", std::to_string(public_port));
  }
  // A closing server sends no keys, only the empty text that ends the pairs.
  if (change == CLOSING) {
    out.Add("");
  } else {
    const s_Request all{true, {}};
    WriteSection(GSQR_SERVER_KEY, all, &out);
    const size_t server_alone = out.bytes.size();
    WriteSection(GSQR_PLAYER_KEY, all, &out);
    WriteSection(GSQR_TEAM_KEY, all, &out);
    // A full packet may have cut the players or teams, so both are dropped and the server's keys
    // go alone.
    if (!out.Free()) out.bytes.resize(server_alone);
  }
  // Callers make sure that there is a master.
  socket.SendTo(out.bytes, *master);
  last_heartbeat = last_keep_alive = GetTickCount();
}

// Its name may have no address while the Internet is away, and another one afterwards.
bool s_GSQR_Record::FindMaster() {
  // A failed lookup keeps the address from before, so the result is true as soon as one was ever
  // found.
  if (const auto found = GSU_Resolve(master_host.c_str(), GS_MASTER_PORT)) master = found;
  return master.has_value();
}

void s_GSQR_Record::TellMaster() {
  constexpr u32 RETRY_MS = 10000, HEARTBEAT_MS = 60000, KEEP_ALIVE_MS = 20000;
  constexpr i32 RETRIES = 3, NO_CHALLENGE = 5;
  const u32 silent = GetTickCount() - last_heartbeat;
  if (listed > 0 && silent > RETRY_MS) {
    // `listed` starts at 1, so heartbeats go out at 1, 2 and 3, more than ten seconds apart. At 4
    // the source is told, once, because `listed` becomes 0. The periodic heartbeats below go on
    // all the same.
    if (listed++ <= RETRIES) return SendHeartbeat(CHALLENGE_RETRY);
    listed = 0;
    return source->AddErrorCallback(NO_CHALLENGE, "No challenge value was received from the master server.");
  }
  // The test for 0 sends the first heartbeat even if the system has been running for less than the
  // retry time.
  if (silent > HEARTBEAT_MS || !last_heartbeat) {
    FindMaster();
    return SendHeartbeat(PERIODIC);
  }
  if (GetTickCount() - last_keep_alive <= KEEP_ALIVE_MS) return;
  socket.SendTo(s_GSQR_Buffer(KEEP_ALIVE, instance).bytes, *master);
  last_keep_alive = GetTickCount();
}

void s_GSQR_Record::AnswerChallenge(std::string_view challenge, u32 key, const ws::s_Address& to) {
  constexpr size_t LONGEST = 64;
  s_GSQR_Buffer out(CHALLENGE, key);
  // A challenge without its closing zero, or with more than 64 characters, is answered with the
  // bare head.
  if (challenge.ends_with('\0')) {
    challenge.remove_suffix(1);
    LearnPublicAddress(challenge);
    if (challenge.size() <= LONGEST) out.Add(GSU_ChallengeResponse(std::string(challenge), setup.secret));
  }
  socket.SendTo(out.bytes, to);
}

// A challenge ends with the place where the master sees us, in hexadecimal digits.
void s_GSQR_Record::LearnPublicAddress(std::string_view challenge) {
  constexpr size_t ADDRESS_DIGITS = 8, PORT_DIGITS = 4;
  if (!setup.on_public_address || challenge.size() < ADDRESS_DIGITS + PORT_DIGITS) return;
  // The last 12 characters are 8 digits of address and 4 of port: an end of "6D38" is port 27960.
  // Digits that cannot be read leave a 0, which is ignored below.
  const char* const port_at = challenge.data() + challenge.size() - PORT_DIGITS;
  u32 address = 0;
  u16 port = 0;
  std::from_chars(port_at - ADDRESS_DIGITS, port_at, address, 16);
  std::from_chars(port_at, port_at + PORT_DIGITS, port, 16);
  // The digits begin with the highest byte, while addresses are kept in network order; the port
  // stays in host order.
  address = ws::htonl(address);
  // The callback runs only when the address or the port has changed.
  if (!address || !port || (address == public_address && port == public_port)) return;
  public_address = address;
  public_port = port;
  setup.on_public_address(address, port);
}

// What a player sends through the master.
void s_GSQR_Record::TakeMessage(s_ByteReader in, const ws::s_Address& from) {
  constexpr size_t REMEMBERED = 10;
  constexpr std::array<u8, 6> NEGOTIATION = {0xFD, 0xFC, 0x1E, 0x66, 0x6A, 0xB2};
  const u32 message_key = in.U32();
  if (in.failed) return;
  s_GSQR_Buffer out(MESSAGE_ACK, instance);
  out.U32(message_key);
  // Repeated messages are acknowledged too: the master sends them again because it may have missed
  // the first acknowledgement.
  socket.SendTo(out.bytes, from);
  if (std::ranges::count(message_keys, message_key)) return;
  if (message_keys.size() == REMEMBERED) message_keys.pop_front();
  message_keys.push_back(message_key);

  // Taken before the reads below move `in`, so it covers everything after the message key.
  const std::span<const u8> message(in.data + in.position, in.Left());
  std::array<u8, NEGOTIATION.size()> start;
  in.Block(start.data(), start.size());
  const u32 cookie = ws::ntohl(in.U32());
  // The test of `failed` has to come first: a message of fewer than 10 bytes leaves `start` or the
  // cookie unread and is an ordinary message. A negotiation that nobody handles is dropped, not
  // passed to `on_message`.
  if (!in.failed && start == NEGOTIATION) {
    if (setup.on_negotiation) setup.on_negotiation(cookie);
  } else if (setup.on_message) {
    setup.on_message(message);
  }
}

// ---- queries ----

// Everything, in up to eight numbered packets.
void s_GSQR_Record::AnswerSplit(u32 key, const ws::s_Address& to) {
  constexpr u8 PACKETS = 8, FINAL_PACKET = 0x80;
  s_Split split;
  for (u8 number = 0; number < PACKETS && split.kind < GSQR_KEY_KINDS; number++) {
    s_GSQR_Buffer out(QUERY, key);
    out.Add("splitnum");
    // Whether a packet is the last is known only once it is filled, so the place of its number is
    // kept. The third packet has number 2, or 0x82 if it is the last.
    const size_t number_at = out.bytes.size();
    out.U8(number);
    // Goes on with the next kind in the same packet until one does not fit. What is left after
    // eight packets is not sent, and then none carries the final mark.
    while (split.kind < GSQR_KEY_KINDS && WriteSplitSection(&split, &out)) {}
    if (split.kind == GSQR_KEY_KINDS) out.bytes[number_at] |= FINAL_PACKET;
    socket.SendTo(out.bytes, to);
  }
}

void s_GSQR_Record::AnswerQuery(s_ByteReader in, u32 key, const ws::s_Address& to) {
  constexpr u8 MAY_SPLIT = 1;
  s_Request requests[GSQR_KEY_KINDS];
  // Three lists, for server, players and teams, each with its count in front; 255 stands for all
  // keys and has no list behind it.
  for (s_Request& request : requests) {
    const u8 count = in.U8();
    request.all = count == ALL_KEYS;
    request.keys.resize(request.all ? 0 : count);
    in.Block(request.keys.data(), request.keys.size());
  }
  if (in.failed) return;
  // Read after the test of `failed`, so a query that ends without this byte is still answered. A
  // split answer holds everything, whatever the lists asked for.
  if (in.U8() & MAY_SPLIT) return AnswerSplit(key, to);
  s_GSQR_Buffer out(QUERY, key);
  for (const auto kind : KINDS) WriteSection(kind, requests[kind], &out);
  socket.SendTo(out.bytes, to);
}

// The same pairs with a backslash in place of each zero.
void s_GSQR_Record::AnswerText(const ws::s_Address& to) {
  constexpr std::string_view LAST_PART = "final\\\\queryid\\1.1";
  s_GSQR_Buffer out;
  // Becomes the backslash at the start of the answer.
  out.Add("");
  for (const auto kind : KINDS) {
    const u32 items = CountOf(kind);
    for (const u8 key : KeysOf(kind))
      for (u32 item = 0; item < items; item++) {
        out.Add(kind == GSQR_SERVER_KEY ? NameOf(key) : FMT_Text("%s%d", NameOf(key), item));
        WriteValue(kind, key, item, &out);
      }
  }
  out.bytes.resize(std::min(out.bytes.size(), PACKET_SIZE - LAST_PART.size()));  // the end tells an answer from a query
  // The cut may have hit the middle of a text. This zero becomes the backslash before "final".
  out.bytes.back() = 0;
  // Backslashes inside names and values become slashes first, as they would otherwise look like
  // separators.
  for (u8& c : out.bytes) c = c == '\\' ? '/' : c ? c : '\\';
  out.Block(LAST_PART.data(), LAST_PART.size());
  socket.SendTo(out.bytes, to);
}

void s_GSQR_Record::Handle(std::string_view datagram, const ws::s_Address& from) {
  constexpr u16 MARK = 0xFDFE;
  constexpr size_t LONGEST_ECHO = 32;
  // Our own text answers contain "queryid", so two servers cannot keep answering each other.
  const bool text_query = datagram.starts_with('\\') && datagram.find("queryid") == datagram.npos;
  if (text_query && limit.Allows(from.ip)) return AnswerText(from);
  s_ByteReader in(datagram.data(), datagram.size());
  const u16 start = in.U16();
  const u8 type = in.U8();
  const u32 key = in.U32();
  if (in.failed || start != MARK || !limit.Allows(from.ip)) return;
  // An accepted binary packet of whatever type ends the wait for the challenge; a refusal (-1)
  // stays.
  listed = std::min(listed, 0);
  const std::string_view data = datagram.substr(in.position);
  if (type == QUERY) return AnswerQuery(in, key, from);
  if (type == CHALLENGE) return AnswerChallenge(data, key, from);
  // Strangers do not know the instance number, so messages and refusals count only with it.
  if (type == MESSAGE && key == instance) return TakeMessage(in, from);
  if (type == ECHO) {
    s_GSQR_Buffer out(ECHO_REPLY, key);
    out.Block(data.data(), std::min(data.size(), LONGEST_ECHO));
    socket.SendTo(out.bytes, from);
  } else if (type == ADD_ERROR && key == instance && listed != -1 && data.size() >= 2) {
    listed = -1;
    source->AddErrorCallback(static_cast<i8>(data[0]), std::string(data.substr(1, data.find('\0', 1) - 1)));
  }
}

// ---- the record ----

e_GSQR_Result GSQR_Init(s_GSQR_Record** out, const s_GSQR_Setup& setup, c_GSQR_Source* source) {
  auto record = std::make_unique<s_GSQR_Record>();
  record->setup = setup;
  record->source = source;
  // On this failure `*out` stays untouched and the record is freed. GSQR_NO_MASTER, in contrast,
  // comes with a working record, which answers queries while GSQR_Think goes on looking for the
  // master.
  if (const e_GSQR_Result result = record->OpenSocket()) return result;
  GetSystemRandom(&record->instance, sizeof record->instance);
  if (setup.is_public) record->master_host = GSU_ServiceHost(GS_SVC_MASTER, 0);
  const bool found = record->FindMaster();
  *out = record.release();
  return found || !setup.is_public ? GSQR_OK : GSQR_NO_MASTER;
}

void GSQR_Think(s_GSQR_Record* record) {
  if (record->master || record->FindMaster()) record->TellMaster();
  // A limit for each call, so that a flood of datagrams cannot hold up the caller.
  for (u32 i = 0; i < ServerEnumeration::DATAGRAMS_A_BEAT && record->socket.CanRead(); i++) {
    u8 room[255];
    ws::s_Address from;
    const std::span<const u8> datagram = record->socket.ReceiveFrom(room, &from);
    record->Handle({reinterpret_cast<const char*>(datagram.data()), datagram.size()}, from);
  }
}

void GSQR_Shutdown(s_GSQR_Record* record) {
  // Without a known master there is nobody to tell, and SendHeartbeat needs its address.
  if (record->master) record->SendHeartbeat(CLOSING);
  delete record;
}
