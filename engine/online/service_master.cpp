/*
 * Keeps the list of game servers and hands it, enciphered, to those who ask. A heartbeat creates
 * an entry that stays unlisted until the server answers its challenge with the right key; where
 * another instance is listed at the same address, it must first acknowledge a message. The methods
 * that take datagrams return the reply to send, or an empty text for none. All share `servers`,
 * whose entries move when it grows or shrinks, so pointers into it last only until then.
 */
#include "engine/online/service_master.h"

#include <algorithm>

#include "base/bytes.h"
#include "base/random.h"
#include "engine/online/ciphers.h"
#include "engine/online/service_hosts.h"

namespace {

constexpr u64 SILENT = 150 * NET_SECOND, UNPROVEN = 30 * NET_SECOND;
constexpr size_t SERVERS_MOST = 4096, SERVERS_OF_ADDRESS_MOST = 64;
constexpr u16 DEFAULT_PORT = 19967;
constexpr size_t ANSWER_MOST = 1400;

enum : u8 { CHALLENGE = 1, HEARTBEAT = 3, MESSAGE = 6, MESSAGE_ACK = 7, KEEP_ALIVE = 8, AVAILABILITY = 9 };
enum : u8 { ALL_KEYS = 255 };

// Names behind the numbers of a direct query.
constexpr const char* STANDARD_KEYS[] = {
    "",           "hostname",  "gamename",     "gamever",  "hostport", "mapname",   "gametype",      "gamevariant",
    "numplayers", "numteams",  "maxplayers",   "gamemode", "teamplay", "fraglimit", "teamfraglimit", "timeelapsed",
    "timelimit",  "roundtime", "roundelapsed", "password", "groupid"};
constexpr const char* OWN_KEYS[] = {"dedic", "uver",      "vietnam",     "extinfo",
                                    "linux", "usermapid", "usermapdesc", "usermapauthor"};
// 51 to 58 are the eight own keys, 59 to 122 are pid0 to pid63.
constexpr u32 FIRST_OWN = 51, FIRST_PID = 59, LAST_PID = 122;

// 1 gives "hostname", 52 "uver" and 60 "pid1". Numbers in the gap from 21 to 50 or above 122 give
// "".
std::string KeyName(u8 id) {
  if (id < std::size(STANDARD_KEYS)) return STANDARD_KEYS[id];
  if (id >= FIRST_PID && id <= LAST_PID) return "pid" + std::to_string(id - FIRST_PID);
  if (id >= FIRST_OWN && id < FIRST_PID) return OWN_KEYS[id - FIRST_OWN];
  return "";
}

// A missing key looks the same as an empty value.
std::string Value(const t_GSL_Keys& keys, const std::string& name) {
  const auto found = keys.find(name);
  return found == keys.end() ? "" : found->second;
}

std::string Text(const s_ByteWriter& w) { return {w.bytes.begin(), w.bytes.end()}; }

// Swaps the bytes before U16 gets them: 0x1234 is passed on as 0x3412.
void BigEndian16(s_ByteWriter* w, u16 v) { w->U16((u16)(v << 8 | v >> 8)); }
void BigEndian32(s_ByteWriter* w, u32 v) {
  BigEndian16(w, (u16)(v >> 16));
  BigEndian16(w, (u16)v);
}

s_ByteWriter Question(u8 kind, u32 instance) {
  s_ByteWriter w;
  w.U8(0xFE);
  w.U8(0xFD);
  w.U8(kind);
  w.U32(instance);
  return w;
}

std::string Challenge() {
  std::string text(10, '\0');
  GetSystemRandom(text.data(), text.size());
  // Gives '0' to 'z': byte 200 leaves 50 and becomes 'b'. A zero can't occur, which would end the
  // text early in TextZ.
  for (char& c : text) c = (char)('0' + (u8)c % 75);  // printable
  return text;
}

}  // namespace

// Anybody can announce another server in the name of an address: the one that is listed there stays until the other has
// proved itself. A server answers every challenge, but messages only to its own instance, so that comes first.
c_GSL_Master::s_Server* c_GSL_Master::Find(const s_NET_Peer& address, u32 instance) {
  const auto found =
      std::ranges::find_if(servers, [&](const s_Server& s) { return s.address == address && s.instance == instance; });
  return found == servers.end() ? nullptr : &*found;
}

void c_GSL_Master::Forget(u64 now) {
  // The time is added to `heard` and not taken from `now`, which is unsigned and would wrap while
  // it is still small. Fake servers never expire.
  std::erase_if(servers, [&](const s_Server& s) { return !s.fake && s.heard + (s.listed ? SILENT : UNPROVEN) < now; });
}

// Anybody can announce servers that don't exist: the oldest of those that have not answered yet gives way.
bool c_GSL_Master::MakeRoom(u32 ip) {
  const auto has_room = [&](size_t most, auto counts) {
    if (std::ranges::count_if(servers, counts) < (std::ptrdiff_t)most) return true;
    // New entries are appended, so the first unlisted one is the oldest by arrival; later
    // heartbeats don't move it.
    const auto oldest = std::ranges::find_if(servers, [&](const s_Server& s) { return !s.listed && counts(s); });
    // Only listed servers are left, and they are not pushed out: the newcomer is turned away.
    if (oldest == servers.end()) return false;
    servers.erase(oldest);
    return true;
  };
  // The address comes first, so that one at its limit loses an entry of its own before the total
  // is looked at.
  return has_room(SERVERS_OF_ADDRESS_MOST, [ip](const s_Server& s) { return !s.fake && s.address.ip == ip; }) &&
         has_room(SERVERS_MOST, [](const s_Server&) { return true; });
}

std::string c_GSL_Master::TakeDatagram(const s_NET_Peer& from, const std::string& data, u64 now) {
  Forget(now);
  // One byte for the kind and four for the instance, which the handlers read without a further
  // check.
  if (data.size() < 5) return "";
  if (data[0] == HEARTBEAT) return TakeHeartbeat(from, data, now);
  if (data[0] == CHALLENGE) return TakeResponse(from, data, now);
  if (data[0] == MESSAGE_ACK) return TakeAcknowledgement(from, data);
  if (data[0] == KEEP_ALIVE) {
    s_ByteReader r(data.data() + 1, data.size() - 1);
    // Only prolongs an entry that exists; it neither creates nor lists one, and gets no reply.
    if (s_Server* const s = Find(from, r.U32())) s->heard = now;
  }
  // sizeof includes the closing zero, so the name must end there: a longer one that merely begins
  // like it doesn't match.
  if (data[0] == AVAILABILITY && data.substr(5, sizeof(GS_GAME_NAME)) == std::string(GS_GAME_NAME) + '\0') {
    // The length is given because the text contains zeros and would otherwise end at the first.
    return std::string("\xFE\xFD\x09\0\0\0", 6) + (char)availability;
  }
  return "";
}

std::string c_GSL_Master::TakeHeartbeat(const s_NET_Peer& from, const std::string& data, u64 now) {
  s_ByteReader r(data.data() + 1, data.size() - 1);
  const u32 instance = r.U32();
  t_GSL_Keys keys;
  // Pairs of name and value up to an empty name; `failed` also ends the loop when the data runs
  // out.
  for (std::string name = r.TextZ(); !name.empty() && !r.failed; name = r.TextZ()) keys[name] = r.TextZ();
  if (Value(keys, "gamename") != GS_GAME_NAME) return "";

  const std::string change = Value(keys, "statechanged");
  s_Server* s = Find(from, instance);
  // "2" means that the server leaves. It is removed without a reply, and an unknown one isn't
  // created first.
  if (change == "2") {
    if (s) servers.erase(servers.begin() + (s - servers.data()));
    return "";
  }
  if (!s) {
    // MakeRoom may erase entries, so the new pointer is taken only after it.
    if (!MakeRoom(from.ip)) return "";
    s = &servers.emplace_back(s_Server{.address = from, .instance = instance, .challenge = Challenge()});
  }
  s->keys = std::move(keys);
  s->heard = now;
  // A listed server has nothing more to prove, so its usual heartbeats only refresh keys and time.
  if (s->listed && change != "3") return "";  // 3: it has not heard from us yet
  const bool is_taken = !s->listed && std::ranges::any_of(servers, [&](const s_Server& other) {
    return other.listed && other.address == from;
  });
  return is_taken ? AskForInstance(s) : AskForKey(*s);
}

// The challenge stays the same as long as the entry lives, so a late response to an earlier
// question still fits.
std::string c_GSL_Master::AskForKey(const s_Server& server) {
  s_ByteWriter w = Question(CHALLENGE, server.instance);
  w.TextZ(server.challenge);
  return Text(w);
}

// Zero stands for "not asked yet", so it is drawn again until it differs. Repeated heartbeats then
// repeat the same question.
std::string c_GSL_Master::AskForInstance(s_Server* server) {
  while (!server->question) GetSystemRandom(&server->question, sizeof(server->question));
  s_ByteWriter w = Question(MESSAGE, server->instance);
  w.U32(server->question);
  return Text(w);
}

std::string c_GSL_Master::TakeAcknowledgement(const s_NET_Peer& from, const std::string& data) {
  s_ByteReader r(data.data() + 1, data.size() - 1);
  const s_Server* const s = Find(from, r.U32());
  const u32 question = r.U32();
  // Without the test for zero, an acknowledgement of 0 would pass for an entry that was never
  // asked.
  return s && question && question == s->question ? AskForKey(*s) : "";
}

std::string c_GSL_Master::TakeResponse(const s_NET_Peer& from, const std::string& data, u64 now) {
  s_ByteReader r(data.data() + 1, data.size() - 1);
  const u32 instance = r.U32();
  const std::string response = r.TextZ();
  s_Server* const s = Find(from, instance);
  if (!s || r.failed || response != GSU_ChallengeResponse(s->challenge, GSU_ServiceKey())) return "";
  s->listed = true;
  s->heard = now;
  // The proven instance replaces all others at its address, such as the one from before a restart.
  // This shifts the entries, so `s` must not be used afterwards.
  std::erase_if(servers, [&](const s_Server& other) { return other.address == from && other.instance != instance; });
  return "";
}

std::string c_GSL_Master::TakeListRequest(const s_NET_Peer& from, const std::string& data, size_t* used, u64 now) {
  *used = 0;
  if (data.size() < 2) return "";
  // The length is big-endian and includes its own two bytes: 0x01 0x20 means 288. Until that much
  // has arrived `used` stays 0, and the caller has to come again with more.
  const size_t size = (size_t)(u8)data[0] << 8 | (u8)data[1];
  if (size > data.size()) return "";
  *used = std::max<size_t>(size, 2);

  // `used` is at least 2 even if the length says 0 or 1, so this subtraction can't wrap and the
  // caller always moves on.
  s_ByteReader r(data.data() + 2, *used - 2);
  const bool known = r.U8() == 0 && r.U8() == 1 && r.U8() == 3;
  r.Skip(4);
  const std::string game = r.TextZ();
  r.TextZ();
  std::array<u8, 8> challenge{};
  r.Block(challenge.data(), challenge.size());
  r.TextZ();
  const std::string keys = r.TextZ();
  r.Skip(4);
  // The request counts as used nevertheless, so it isn't read again.
  if (!known || r.failed) return "";

  Forget(now);
  std::string list = List(from, game, keys);
  u8 salt[14];
  GetSystemRandom(salt, sizeof(salt));
  c_GSU_ListCipher cipher;
  cipher.Init(challenge, salt, sizeof(salt), GSU_ServiceKey());
  cipher.Encipher(reinterpret_cast<u8*>(list.data()), (u32)list.size());
  s_ByteWriter w;
  w.U8(0xEC);
  // The salt precedes the list in the clear, as the asker needs it to set up the same cipher. Its
  // length of 14 is sent as 0xEA ^ 14 = 0xE4.
  w.U8((u8)(0xEA ^ sizeof(salt)));
  w.Block(salt, sizeof(salt));
  return Text(w) + list;
}

std::string c_GSL_Master::List(const s_NET_Peer& asker, const std::string& game, const std::string& keys) {
  s_ByteWriter w;
  BigEndian32(&w, asker.ip);
  // An unknown game gets 0xFFFF in place of the port, then a text.
  if (game != GS_GAME_NAME) {
    BigEndian16(&w, 0xFFFF);
    w.TextZ("There is no such game here");
    return Text(w);
  }
  BigEndian16(&w, DEFAULT_PORT);

  std::vector<std::string> names;
  // Each name follows a backslash: in "\hostname\mapname" the first runs from 1 to 8, and `at`
  // moves on to 9. 255 is the most that the one-byte count can tell.
  for (size_t at = 0; at < keys.size() && names.size() < 255;) {
    const size_t end = std::min(keys.find('\\', at + 1), keys.size());
    const std::string name = keys.substr(at + 1, end - at - 1);
    if (std::ranges::find(names, name) == names.end()) names.push_back(name);
    at = end;
  }
  w.U8((u8)names.size());
  for (const std::string& name : names) {
    w.U8(0);
    w.TextZ(name);
  }
  w.U8(0);  // values that many servers share are not listed apart

  constexpr u8 ANSWERS_PORT_VALUES = 0x51, TEXT_FOLLOWS = 0xFF;
  for (const s_Server& s : servers) {
    if (!s.listed) continue;
    w.U8(ANSWERS_PORT_VALUES);
    BigEndian32(&w, s.address.ip);
    BigEndian16(&w, s.address.port);
    // In the order announced above; a missing value is sent as an empty text, so that the later
    // ones keep their places.
    for (const std::string& name : names) {
      w.U8(TEXT_FOLLOWS);
      w.TextZ(Value(s.keys, name));
    }
  }
  // No flags and an address of all ones end the list.
  w.U8(0);
  w.U32(0xFFFFFFFF);
  return Text(w);
}

void c_GSL_Master::AddFake(const s_NET_Peer& address, const t_GSL_Keys& keys) {
  // Listed without any proof; being listed also protects it from MakeRoom.
  servers.push_back({.address = address, .keys = keys, .listed = true, .fake = true});
}

std::string c_GSL_Master::TakeFakeQuery(u16 port, const std::string& data) const {
  const auto s =
      std::find_if(servers.begin(), servers.end(), [&](const s_Server& f) { return f.fake && f.address.port == port; });
  // Three bytes of header, four that are sent back to the asker, and at least the count of keys.
  if (s == servers.end() || data.size() < 8 || data.compare(0, 3, std::string("\xFE\xFD\0", 3))) return "";
  s_ByteReader r(data.data() + 7, data.size() - 7);
  s_ByteWriter w;
  w.U8(0);
  w.Block(data.data() + 3, 4);
  const u8 count = r.U8();
  if (count == ALL_KEYS) {
    for (const auto& [name, value] : s->keys) {
      // The 3 are the zeros after name and value and the one that ends the answer. A pair that
      // doesn't fit is skipped, but a shorter one after it may still go in.
      if (w.bytes.size() + name.size() + value.size() + 3 <= ANSWER_MOST) {
        w.TextZ(name);
        w.TextZ(value);
      }
    }
    w.U8(0);
  } else {
    // Values only, in the order asked. An unknown number gives an empty text, so the asker can
    // still tell which value is which.
    for (u8 i = 0; i < count && r.Left(); i++) w.TextZ(Value(s->keys, KeyName(r.U8())));
  }
  return Text(w);
}

// The pointers lead into `servers`: use them before the next call that can change it.
std::vector<const t_GSL_Keys*> c_GSL_Master::Listed(u64 now) {
  Forget(now);
  std::vector<const t_GSL_Keys*> all;
  for (const s_Server& s : servers) {
    if (s.listed) all.push_back(&s.keys);
  }
  return all;
}
