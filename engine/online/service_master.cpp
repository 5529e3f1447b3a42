#include "engine/online/service_master.h"

#include <algorithm>

#include "base/bytes.h"
#include "base/random.h"
#include "engine/online/ciphers.h"
#include "engine/online/service_hosts.h"

namespace {

constexpr u64 k_second = 1'000'000;
constexpr u64 k_silent = 150 * k_second, k_unproven = 30 * k_second;
constexpr size_t k_servers_most = 4096, k_servers_of_address_most = 64;
constexpr u16 k_default_port = 19967;
constexpr size_t k_answer_most = 1400;

enum : u8 { k_challenge_answer = 1, k_heartbeat = 3, k_keep_alive = 8, k_availability = 9 };
enum : u8 { k_all_keys = 255 };

// Names behind the numbers of a direct query.
constexpr const char* k_standard_keys[] = {
    "",           "hostname",  "gamename",     "gamever",  "hostport", "mapname",   "gametype",      "gamevariant",
    "numplayers", "numteams",  "maxplayers",   "gamemode", "teamplay", "fraglimit", "teamfraglimit", "timeelapsed",
    "timelimit",  "roundtime", "roundelapsed", "password", "groupid"};
constexpr const char* k_own_keys[] = {"dedic", "uver",      "vietnam",     "extinfo",
                                      "linux", "usermapid", "usermapdesc", "usermapauthor"};
constexpr u32 k_first_own = 51, k_first_pid = 59, k_last_pid = 122;

std::string KeyName(u8 id) {
  if (id < std::size(k_standard_keys)) return k_standard_keys[id];
  if (id >= k_first_pid && id <= k_last_pid) return "pid" + std::to_string(id - k_first_pid);
  if (id >= k_first_own && id < k_first_pid) return k_own_keys[id - k_first_own];
  return "";
}

std::string Value(const t_GSL_Keys& keys, const std::string& name) {
  const auto found = keys.find(name);
  return found == keys.end() ? "" : found->second;
}

std::string Text(const s_ByteWriter& w) { return {w.bytes.begin(), w.bytes.end()}; }

void BigEndian16(s_ByteWriter* w, u16 v) { w->U16((u16)(v << 8 | v >> 8)); }
void BigEndian32(s_ByteWriter* w, u32 v) { BigEndian16(w, (u16)(v >> 16)), BigEndian16(w, (u16)v); }

std::string Challenge() {
  std::string text(10, '\0');
  GetSystemRandom(text.data(), text.size());
  for (char& c : text) c = (char)('0' + (u8)c % 75);  // printable
  return text;
}

}  // namespace

c_GSL_Master::s_Server* c_GSL_Master::Find(const s_NET_Peer& address) {
  const auto found =
      std::find_if(servers.begin(), servers.end(), [&](const s_Server& s) { return s.address == address; });
  return found == servers.end() ? nullptr : &*found;
}

void c_GSL_Master::Forget(u64 now) {
  std::erase_if(servers,
                [&](const s_Server& s) { return !s.fake && s.heard + (s.listed ? k_silent : k_unproven) < now; });
}

// Anybody can announce servers that don't exist: the oldest of those that have not answered yet gives way.
bool c_GSL_Master::MakeRoom(u32 ip) {
  const auto has_room = [&](size_t most, auto counts) {
    if (std::ranges::count_if(servers, counts) < (std::ptrdiff_t)most) return true;
    const auto oldest = std::ranges::find_if(servers, [&](const s_Server& s) { return !s.listed && counts(s); });
    if (oldest == servers.end()) return false;
    servers.erase(oldest);
    return true;
  };
  return has_room(k_servers_of_address_most, [ip](const s_Server& s) { return !s.fake && s.address.ip == ip; }) &&
         has_room(k_servers_most, [](const s_Server&) { return true; });
}

std::string c_GSL_Master::TakeDatagram(const s_NET_Peer& from, const std::string& data, u64 now) {
  Forget(now);
  if (data.size() < 5) return "";
  if (data[0] == k_heartbeat) return TakeHeartbeat(from, data, now);
  if (data[0] == k_challenge_answer) return TakeResponse(from, data, now);
  if (data[0] == k_keep_alive) {
    s_ByteReader r(data.data() + 1, data.size() - 1);
    s_Server* s = Find(from);
    if (s && s->instance == r.U32()) s->heard = now;
  }
  if (data[0] == k_availability && data.substr(5, sizeof(k_GS_game_name)) == std::string(k_GS_game_name) + '\0') {
    return std::string("\xFE\xFD\x09\0\0\0", 6) + (char)availability;
  }
  return "";
}

std::string c_GSL_Master::TakeHeartbeat(const s_NET_Peer& from, const std::string& data, u64 now) {
  s_ByteReader r(data.data() + 1, data.size() - 1);
  const u32 instance = r.U32();
  t_GSL_Keys keys;
  for (std::string name = r.TextZ(); !name.empty() && !r.failed; name = r.TextZ()) keys[name] = r.TextZ();
  if (Value(keys, "gamename") != k_GS_game_name) return "";

  const std::string change = Value(keys, "statechanged");
  s_Server* s = Find(from);
  if (change == "2") {
    if (s && s->instance == instance) servers.erase(servers.begin() + (s - servers.data()));
    return "";
  }
  if (s && s->instance != instance) *s = {.address = from, .challenge = Challenge()};
  if (!s) {
    if (!MakeRoom(from.ip)) return "";
    s = &servers.emplace_back(s_Server{.address = from, .challenge = Challenge()});
  }
  s->instance = instance;
  s->keys = std::move(keys);
  s->heard = now;
  if (s->listed && change != "3") return "";  // 3: it has not heard from us yet
  s_ByteWriter w;
  w.Block("\xFE\xFD\x01", 3), w.U32(instance), w.TextZ(s->challenge);
  return Text(w);
}

std::string c_GSL_Master::TakeResponse(const s_NET_Peer& from, const std::string& data, u64 now) {
  s_ByteReader r(data.data() + 1, data.size() - 1);
  const u32 instance = r.U32();
  const std::string response = r.TextZ();
  s_Server* s = Find(from);
  if (!s || r.failed || s->instance != instance) return "";
  if (response != GSU_ChallengeResponse(s->challenge, GSU_ServiceKey())) return "";
  s->listed = true;
  s->heard = now;
  return "";
}

std::string c_GSL_Master::TakeListRequest(const s_NET_Peer& from, const std::string& data, size_t* used, u64 now) {
  *used = 0;
  if (data.size() < 2) return "";
  const size_t size = (size_t)(u8)data[0] << 8 | (u8)data[1];
  if (size > data.size()) return "";
  *used = std::max<size_t>(size, 2);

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
  if (!known || r.failed) return "";

  Forget(now);
  std::string list = List(from, game, keys);
  u8 salt[14];
  GetSystemRandom(salt, sizeof(salt));
  c_GSU_ListCipher cipher;
  cipher.Init(challenge, salt, sizeof(salt), GSU_ServiceKey());
  cipher.Encipher(reinterpret_cast<u8*>(list.data()), (u32)list.size());
  s_ByteWriter w;
  w.U8(0xEC), w.U8((u8)(0xEA ^ sizeof(salt))), w.Block(salt, sizeof(salt));
  return Text(w) + list;
}

std::string c_GSL_Master::List(const s_NET_Peer& asker, const std::string& game, const std::string& keys) {
  s_ByteWriter w;
  BigEndian32(&w, asker.ip);
  if (game != k_GS_game_name) {
    BigEndian16(&w, 0xFFFF);
    w.TextZ("There is no such game here");
    return Text(w);
  }
  BigEndian16(&w, k_default_port);

  std::vector<std::string> names;
  for (size_t at = 0; at < keys.size() && names.size() < 255;) {
    const size_t end = std::min(keys.find('\\', at + 1), keys.size());
    const std::string name = keys.substr(at + 1, end - at - 1);
    if (std::ranges::find(names, name) == names.end()) names.push_back(name);
    at = end;
  }
  w.U8((u8)names.size());
  for (const std::string& name : names) w.U8(0), w.TextZ(name);
  w.U8(0);  // values that many servers share are not listed apart

  constexpr u8 k_answers_port_values = 0x51, k_text_follows = 0xFF;
  for (const s_Server& s : servers) {
    if (!s.listed) continue;
    w.U8(k_answers_port_values);
    BigEndian32(&w, s.address.ip), BigEndian16(&w, s.address.port);
    for (const std::string& name : names) w.U8(k_text_follows), w.TextZ(Value(s.keys, name));
  }
  w.U8(0), w.U32(0xFFFFFFFF);
  return Text(w);
}

void c_GSL_Master::AddFake(const s_NET_Peer& address, const t_GSL_Keys& keys) {
  servers.push_back({.address = address, .keys = keys, .listed = true, .fake = true});
}

std::string c_GSL_Master::TakeFakeQuery(u16 port, const std::string& data) const {
  const auto s =
      std::find_if(servers.begin(), servers.end(), [&](const s_Server& f) { return f.fake && f.address.port == port; });
  if (s == servers.end() || data.size() < 8 || data.compare(0, 3, std::string("\xFE\xFD\0", 3))) return "";
  s_ByteReader r(data.data() + 7, data.size() - 7);
  s_ByteWriter w;
  w.U8(0), w.Block(data.data() + 3, 4);
  const u8 count = r.U8();
  if (count == k_all_keys) {
    for (const auto& [name, value] : s->keys) {
      if (w.bytes.size() + name.size() + value.size() + 3 <= k_answer_most) w.TextZ(name), w.TextZ(value);
    }
    w.U8(0);
  } else {
    for (u8 i = 0; i < count && r.Left(); ++i) w.TextZ(Value(s->keys, KeyName(r.U8())));
  }
  return Text(w);
}

std::vector<const t_GSL_Keys*> c_GSL_Master::Listed(u64 now) {
  Forget(now);
  std::vector<const t_GSL_Keys*> all;
  for (const s_Server& s : servers) {
    if (s.listed) all.push_back(&s.keys);
  }
  return all;
}
