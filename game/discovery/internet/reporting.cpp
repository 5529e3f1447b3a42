#include "game/discovery/internet/reporting.h"

#include <algorithm>
#include <memory>
#include <string_view>

#include "base/bytes.h"
#include "base/format.h"
#include "base/random.h"
#include "engine/desktop/system.h"
#include "engine/online/ciphers.h"
#include "game/discovery/internet/socket.h"
#include "game/discovery/listener.h"

namespace {

constexpr size_t PACKET_SIZE = 1400;
constexpr u8 ALL_KEYS = 255;
enum e_Packet : u8 { QUERY, CHALLENGE, ECHO, HEARTBEAT, ADD_ERROR, ECHO_REPLY, MESSAGE, MESSAGE_ACK, KEEP_ALIVE };
enum e_Change : u32 { PERIODIC = 0, CLOSING = 2, CHALLENGE_RETRY = 3 };

// A packet under construction; what does not fit is cut.
struct s_GSQR_Buffer : s_ByteWriter {
  s_GSQR_Buffer() = default;
  s_GSQR_Buffer(e_Packet type, u32 key) { U8(type), U32(key); }

  size_t Free() const { return PACKET_SIZE - bytes.size(); }
  void Add(std::string_view text, char end = 0) {
    if (!Free()) return;
    Block(text.data(), std::min(text.size(), Free() - 1));
    U8(static_cast<u8>(end));
  }
  void Pair(std::string_view name, std::string_view value) { Add(name), Add(value); }
};

std::string NameOf(u8 key) {
  const std::string& name = ServerEnumeration::GridseekKeyRegistry::NameById(key);
  return name.empty() ? "unknown" : name;
}

struct s_Request {  // for one kind of keys
  bool all = false;
  std::vector<u8> keys;
};

}  // namespace

struct s_GSQR_Record {
  c_GSU_Socket socket;
  u16 port = 0;
  std::string game, secret;
  c_GSQR_Source* source = nullptr;
  std::optional<ws::s_Address> master;
  u32 instance = 0;                             // known to the master alone
  u32 last_heartbeat = 0, last_keep_alive = 0;  // milliseconds; 0 = never
  i32 listed = 1;  // above 0: heartbeats sent while waiting for the challenge, plus 1; -1: refused
  ServerEnumeration::ReplyLimit limit;

  e_GSQR_Result OpenSocket(const char* address, u16 first_port);
  void TellMaster();
  void SendHeartbeat(e_Change change);
  void Handle(std::span<const u8> datagram, const ws::s_Address& from);
  void AnswerQuery(s_ByteReader* in, u32 key, const ws::s_Address& to);
  void AnswerSplit(u32 key, const ws::s_Address& to);
  void AnswerText(const ws::s_Address& to);
  void WriteSection(e_GSQR_KeyKind kind, const s_Request& request, s_GSQR_Buffer* out);
};

e_GSQR_Result s_GSQR_Record::OpenSocket(const char* address, u16 first_port) {
  constexpr u16 ports = 100;
  if (!socket.Open(ws::k_datagram)) return GSQR_NO_SOCKET;
  ws::s_Address place = GSU_Resolve(address ? address : "", 0).value_or(ws::s_Address{});
  if (place.ip == ws::inet_addr("127.0.0.1")) place.ip = 0;
  for (u16 tried = 0; tried < ports; tried++) {
    place.port = ws::htons(static_cast<u16>(first_port + tried));
    int size = sizeof place;
    if (ws::bind(socket.handle, &place, size) || ws::getsockname(socket.handle, &place, &size)) continue;
    port = ws::ntohs(place.port);
    return GSQR_OK;
  }
  return GSQR_NO_PORT;
}

void s_GSQR_Record::WriteSection(e_GSQR_KeyKind kind, const s_Request& request, s_GSQR_Buffer* out) {
  if (!request.all && request.keys.empty()) return;
  const bool of_server = kind == GSQR_SERVER_KEY;
  if (!of_server && out->Free() >= 2) out->U16(0);  // items
  for (const u8 key : request.all ? source->KeylistCallback(kind) : request.keys) {
    if (request.all) out->Add(NameOf(key));
    if (of_server) out->Add(source->ServerKeyCallback(key));
  }
  if (request.all) out->Add("");
}

void s_GSQR_Record::SendHeartbeat(e_Change change) {
  constexpr size_t most_addresses = 5;
  s_GSQR_Buffer out(HEARTBEAT, instance);
  const std::vector<u32> own = GSU_LocalHost();
  for (size_t i = 0; i < std::min(own.size(), most_addresses); i++)
    out.Pair(FMT_Text("localip%d", i), ws::inet_ntoa(own[i]));
  out.Pair("localport", std::to_string(port));
  out.Pair("natneg", "0");
  if (change != PERIODIC) out.Pair("statechanged", std::to_string(change));
  out.Pair("gamename", game);
  if (change == CLOSING)
    out.Add("");
  else
    for (const auto kind : {GSQR_SERVER_KEY, GSQR_PLAYER_KEY, GSQR_TEAM_KEY}) WriteSection(kind, {true, {}}, &out);
  socket.SendTo(out.bytes, *master);
  last_heartbeat = last_keep_alive = GetTickCount();
}

void s_GSQR_Record::TellMaster() {
  constexpr u32 retry_ms = 10000, heartbeat_ms = 60000, keep_alive_ms = 20000;
  constexpr i32 retries = 3, no_challenge = 5;
  const u32 silent = GetTickCount() - last_heartbeat;
  if (listed > 0 && silent > retry_ms) {
    if (listed++ <= retries) return SendHeartbeat(CHALLENGE_RETRY);
    listed = 0;
    return source->AddErrorCallback(no_challenge, "No challenge value was received from the master server.");
  }
  if (silent > heartbeat_ms || !last_heartbeat) return SendHeartbeat(PERIODIC);
  if (GetTickCount() - last_keep_alive <= keep_alive_ms) return;
  socket.SendTo(s_GSQR_Buffer(KEEP_ALIVE, instance).bytes, *master);
  last_keep_alive = GetTickCount();
}

// Everything, in up to eight numbered packets. A key that fills one packet comes again in the next.
void s_GSQR_Record::AnswerSplit(u32 key, const ws::s_Address& to) {
  constexpr u8 packets = 8, final_packet = 0x80;
  constexpr size_t room_for_section = 100;
  u8 kind = GSQR_SERVER_KEY;
  std::vector<u8> keys = source->KeylistCallback(GSQR_SERVER_KEY);
  size_t next = 0;
  for (u8 number = 0; number < packets && kind < GSQR_KEY_KINDS; number++) {
    s_GSQR_Buffer out(QUERY, key);
    out.Add("splitnum");
    const size_t number_at = out.bytes.size();
    out.U8(number);
    while (kind < GSQR_KEY_KINDS && out.Free() >= room_for_section) {
      out.U8(kind);
      for (; next < keys.size(); next++) {
        out.Add(NameOf(keys[next]));
        if (kind == GSQR_SERVER_KEY)
          out.Add(source->ServerKeyCallback(keys[next]));
        else
          out.Pair("", "");  // from item 0 on, no values
        if (!out.Free()) break;
      }
      if (next < keys.size()) break;
      out.Add("");
      next = 0;
      if (++kind < GSQR_KEY_KINDS) keys = source->KeylistCallback(static_cast<e_GSQR_KeyKind>(kind));
    }
    if (kind == GSQR_KEY_KINDS) out.bytes[number_at] |= final_packet;
    socket.SendTo(out.bytes, to);
  }
}

void s_GSQR_Record::AnswerQuery(s_ByteReader* in, u32 key, const ws::s_Address& to) {
  constexpr u8 may_split = 1;
  s_Request requests[GSQR_KEY_KINDS];
  for (s_Request& request : requests) {
    const u8 count = in->U8();
    request.all = count == ALL_KEYS;
    request.keys.resize(request.all ? 0 : count);
    in->Block(request.keys.data(), request.keys.size());
  }
  if (in->failed) return;
  if (in->U8() & may_split) return AnswerSplit(key, to);
  s_GSQR_Buffer out(QUERY, key);
  for (const auto kind : {GSQR_SERVER_KEY, GSQR_PLAYER_KEY, GSQR_TEAM_KEY}) WriteSection(kind, requests[kind], &out);
  socket.SendTo(out.bytes, to);
}

void s_GSQR_Record::AnswerText(const ws::s_Address& to) {
  constexpr std::string_view end = "final\\\\queryid\\1.1";
  s_GSQR_Buffer out;
  out.U8('\\');
  for (const u8 key : source->KeylistCallback(GSQR_SERVER_KEY)) {
    std::string value = source->ServerKeyCallback(key);
    std::replace(value.begin(), value.end(), '\\', '/');
    out.Add(NameOf(key), '\\'), out.Add(value, '\\');
  }
  out.bytes.resize(std::min(out.bytes.size(), PACKET_SIZE - end.size()));  // the end tells an answer from a query
  out.Block(end.data(), end.size());
  socket.SendTo(out.bytes, to);
}

void s_GSQR_Record::Handle(std::span<const u8> datagram, const ws::s_Address& from) {
  constexpr u16 mark = 0xFDFE;
  constexpr size_t longest_challenge = 65, longest_echo = 32;
  const std::string_view text(reinterpret_cast<const char*>(datagram.data()), datagram.size());
  if (text.starts_with('\\') && text.find("queryid") == text.npos && limit.Allows(from.ip)) return AnswerText(from);
  s_ByteReader in(datagram.data(), datagram.size());
  const u16 start = in.U16();
  const u8 type = in.U8();
  const u32 key = in.U32();
  if (in.failed || start != mark || !limit.Allows(from.ip)) return;
  listed = std::min(listed, 0);
  const std::string_view data = text.substr(in.position);
  if (type == QUERY) {
    AnswerQuery(&in, key, from);
  } else if (type == CHALLENGE) {
    s_GSQR_Buffer out(CHALLENGE, key);
    if (data.size() <= longest_challenge && data.ends_with('\0'))
      out.Add(GSU_ChallengeResponse(std::string(data.substr(0, data.size() - 1)), secret));
    socket.SendTo(out.bytes, from);
  } else if (type == ECHO) {
    s_GSQR_Buffer out(ECHO_REPLY, key);
    out.Block(data.data(), std::min(data.size(), longest_echo));
    socket.SendTo(out.bytes, from);
  } else if (type == ADD_ERROR && key == instance && listed != -1 && data.size() >= 2) {
    listed = -1;
    source->AddErrorCallback(static_cast<i8>(data[0]), std::string(data.substr(1, data.find('\0', 1) - 1)));
  } else if (type == MESSAGE && key == instance && data.size() >= 4) {  // the game has no use for it
    s_GSQR_Buffer out(MESSAGE_ACK, key);
    out.U32(in.U32());
    socket.SendTo(out.bytes, from);
  }
}

e_GSQR_Result GSQR_Init(s_GSQR_Record** out, const char* address, u16 port, const std::string& game,
                        const std::string& secret, c_GSQR_Source* source) {
  auto record = std::make_unique<s_GSQR_Record>();
  if (const e_GSQR_Result result = record->OpenSocket(address, port)) return result;
  record->game = game, record->secret = secret, record->source = source;
  GetSystemRandom(&record->instance, sizeof record->instance);
  record->master = GSU_Resolve(GSU_ServiceHost(GS_SVC_MASTER, 0), k_GS_master_port);
  *out = record.release();
  return (*out)->master ? GSQR_OK : GSQR_NO_MASTER;
}

void GSQR_Think(s_GSQR_Record* record) {
  if (record->master) record->TellMaster();
  for (u32 i = 0; i < ServerEnumeration::DATAGRAMS_A_BEAT && record->socket.CanRead(); i++) {
    u8 room[255];
    ws::s_Address from;
    const std::span<const u8> datagram = record->socket.ReceiveFrom(room, &from);
    record->Handle(datagram, from);
  }
}

void GSQR_Shutdown(s_GSQR_Record* record) {
  if (record->master) record->SendHeartbeat(CLOSING);
  delete record;
}
