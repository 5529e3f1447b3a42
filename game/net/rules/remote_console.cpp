/*
 * Lets one administrator at a time run console commands over the network and read the console's
 * output. OnJoinRequest checks version and password before a connection is made, and OnEvent then
 * makes the new client the admin. After that Receive takes in commands and ForwardConsole sends
 * the lines added since the last call. Start must have succeeded before either of them is called,
 * as they use the connection without a test.
 */
#include "game/net/rules/remote_console.h"

#include <algorithm>
#include <cstring>

#include "base/clock.h"
#include "engine/console/console.h"
#include "engine/core/utf8.h"
#include "engine/net/winsock.h"
#include "game/core/settings/known_settings.h"

namespace {

constexpr u8 VERSION = 1;
constexpr u32 MOST_TEXT = 29999;  // of a command
constexpr u64 LOCK_TIME = 600'000'000'000;
// The first byte of a message; a text length of four bytes and the text follow it.
enum e_Message : u8 { COMMAND = 1, CONSOLE_LINE = 2 };

const char* GetPassword() { return OPT_GetText("srv.adminpassword"); }

// Takes the address in host order, with the first part in the highest byte; Start converts it that
// way.
std::string Format(const s_NET_Address& a) {
  return FMT_Text("%d.%d.%d.%d:%d", a.ip >> 24, a.ip >> 16 & 255, a.ip >> 8 & 255, a.ip & 255, a.port);
}

}  // namespace

c_GNT_RemoteConsole::~c_GNT_RemoteConsole() {
  if (connection) connection->Release();
}

bool c_GNT_RemoteConsole::Start() {
  constexpr s_NET_Params TIMING{10000, 10000, 500};
  // Without a password the console doesn't open at all.
  if (!*GetPassword()) return false;
  const u32 ip = ws::ntohl(ws::inet_addr(OPT_GetText("srv.remconip")));
  const i32 port = OPT_GetInt("srv.remconport");
  // Address 0 is refused, so the setting has to name one address and can't mean all of them. The
  // port is tested while still signed, before the cast below would hide a negative one.
  if (!ip || ip == ws::BAD_ADDRESS || port < 0 || port > 0xFFFF) return false;
  connection = NET_NewServer();
  const s_NET_Address address{NET_ADR_IPV4, ip, static_cast<u32>(port)};
  // The connection keeps `this` for its callback, so the object must stay where it is until the
  // connection is released.
  const s_NET_SrvInit init{OnJoinRequest, this, &address, 1};
  if (!connection || connection->Init(&init)) return false;
  connection->SetParams(&TIMING);
  return true;
}

bool c_GNT_RemoteConsole::GetAdminAddress(std::string* out) {
  s_NET_Address address;
  out->clear();
  if (!admin || connection->GetClientAddress(admin, &address)) return false;
  *out = Format(address);
  return true;
}

// ---- log-in ----

u32 c_GNT_RemoteConsole::FindLoginRecord(u32 party) {
  const auto found =
      std::find_if(logins.begin(), logins.end(), [party](const s_GNT_RemconLogin& l) { return l.party == party; });
  if (found != logins.end()) return static_cast<u32>(found - logins.begin());
  if (logins.size() < GNT_REMCON_LOGINS) {
    logins.push_back({party});
    return static_cast<u32>(logins.size()) - 1;
  }
  // The table is full: `oldest` walks through it and wraps at the end, so the records are replaced
  // in turn.
  const u32 reused = oldest;
  oldest = (oldest + 1) % GNT_REMCON_LOGINS;
  logins[reused] = {party};
  return reused;
}

u32 c_GNT_RemoteConsole::CheckLogin(u32 party, const std::string& password) {
  s_GNT_RemconLogin& login = logins[FindLoginRecord(party)];
  u32 result = REMCON_LOCKED;
  // Counted from the last wrong password. Tries during the lock don't renew last_failed, so they
  // don't prolong it.
  if (clk::Now() - login.last_failed > LOCK_TIME) login.failed_in_row = 0;
  if (login.failed_in_row < GNT_REMCON_FAILURES) {
    // Reached only when not locked, so even the right password is refused during the lock.
    if (*GetPassword() && TXT_NarrowUtf8(password) == GetPassword()) {
      // `accepted` covers the gap between a granted request and the event that sets `admin`;
      // without it two could get in. Being turned away here is not a failure.
      if (admin || accepted) {
        CNS_AddTxt("remcon: join request failed - admin already connected");
        return REMCON_TAKEN;
      }
      CNS_AddTxt("remcon: join request ok");
      login.failed_in_row = 0;
      login.good++;
      return REMCON_OK;
    }
    CNS_AddTxt("remcon: join request failed - invalid password: ***");
    login.last_failed = clk::Now();
    result = REMCON_PASSWORD;
  }
  // Both a wrong password and a try during the lock come here.
  login.failed++;
  login.failed_in_row++;
  return result;
}

bool c_GNT_RemoteConsole::OnJoinRequest(u32 event, u32 party, s_NET_JoinData* io, void* user) {
  constexpr u32 JOIN = 1;
  if (event != JOIN) return true;
  c_GNT_RemoteConsole* const self = static_cast<c_GNT_RemoteConsole*>(user);
  const u8* const request = static_cast<const u8*>(io->data);
  const u32 length = io->length;
  if (!length || request[0] != VERSION) {
    CNS_AddTxt("remcon: join request failed - different versions");
    self->answer = REMCON_VERSION;
  } else {
    // Version, password length, password: 1, 3 and three letters make 5 bytes, which is whole. A
    // request that is cut short counts as an empty password and so as a failed try.
    const bool whole = length >= 2 && length >= 2u + request[1];
    const std::string password = whole ? std::string(reinterpret_cast<const char*>(request + 2), request[1]) : "";
    self->answer = static_cast<u8>(self->CheckLogin(party, password));
  }
  // The reply is read after this returns, so it has to be a member and not a local variable.
  io->data = &self->answer;
  io->length = 1;
  if (self->answer != REMCON_OK) return false;
  self->accepted = true;
  return true;
}

// ---- traffic ----

void c_GNT_RemoteConsole::OnEvent(const s_NET_SrvEvent& event) {
  if (event.code == NET_SRV_NEW_CLIENT) {
    admin = event.client;
    accepted = false;
    std::string address;
    GetAdminAddress(&address);
    CNS_AddTxt("remcon: new client: %d - %s", admin, address);
    // The admin gets what is printed from now on, not the earlier history.
    line = CNS_GetHistoryEnd();
  } else if (event.code == NET_SRV_CLIENT_LOST || event.code == NET_SRV_CLIENT_LEFT) {
    CNS_AddTxt(event.code == NET_SRV_CLIENT_LOST ? "remcon: client lost: %d" : "remcon: client disconnected: %d",
               event.client);
    if (admin == event.client) admin = 0;
  }
}

void c_GNT_RemoteConsole::OnMessage(u32 sender, const u8* message, u32 length) {
  constexpr u32 HEAD = 5;
  u32 size = 0;
  if (!admin || sender != admin || length < HEAD || message[0] != COMMAND) return;
  memcpy(&size, message + 1, 4);
  // The smallest of what is claimed, what has arrived and what is allowed: a claim of 100 in a
  // message of 25 bytes gives 20. The length test above keeps the subtraction from wrapping.
  size = std::min({size, length - HEAD, MOST_TEXT});
  const std::string text(reinterpret_cast<const char*>(message + HEAD), size);
  CNS_AddCmdTxt(CNS_TakeUtf8(text).c_str(), 0, nullptr);
}

bool c_GNT_RemoteConsole::Receive() {
  alignas(8) static u8 small[20000];
  std::vector<u64> large;
  for (;;) {
    u8* buffer = small;
    u32 kind = 0, size = sizeof small;
    int result = connection->Receive(&kind, buffer, &size);
    if (result == NET_TOO_SMALL) {
      // Whole words keep the buffer aligned for the event struct: 20001 bytes need 2501 words, or
      // 20008 bytes. The message is then received again, into the larger buffer.
      large.resize(size / 8 + 1);
      buffer = reinterpret_cast<u8*>(large.data());
      result = connection->Receive(&kind, buffer, &size);
    }
    if (result == NET_EMPTY) break;
    if (result != NET_OK) return false;
    // For a message `kind` is the id of the client that sent it.
    if (kind == NET_KIND_EVENT)
      OnEvent(*reinterpret_cast<const s_NET_SrvEvent*>(buffer));
    else
      OnMessage(kind, buffer, size);
  }
  connection->DoTick();
  return true;
}

bool c_GNT_RemoteConsole::ForwardConsole() {
  constexpr u32 HEAD = 5;
  for (const u32 end = CNS_GetHistoryEnd(); line < end; line++) {
    char shown[CNS_LINE_SIZE];
    // Without an admin the lines are passed over, but `line` still moves on, so nothing piles up.
    if (!admin || CNS_GetHistoryline(line, shown, sizeof shown) != 1) continue;
    const std::string text = TXT_NarrowUtf8(shown);
    u8 message[HEAD + CNS_LINE_SIZE] = {CONSOLE_LINE};
    const u32 length = static_cast<u32>(text.size());
    memcpy(message + 1, &length, 4);
    memcpy(message + HEAD, text.data(), length);
    // NET_COPY is needed because the message lies on the stack and is gone after this pass.
    const s_NET_Msg out{message, HEAD + length, NET_ORDERED | NET_COPY};
    // Leaves before `line` is advanced, so the same line comes first in the next call.
    if (connection->Send(&out, admin) != NET_OK) return false;
  }
  return true;
}
