/*
 * Carries frames of texts over a non-blocking TCP connection, with helpers for hashing, covering
 * and numbers. Connect or Adopt provides the socket; Send only fills `outgoing`, Think moves bytes
 * both ways, and Next cuts frames from `incoming`. `taken` counts the bytes already handed out,
 * which the next Read drops. Think has to be called again and again, as it also finishes lookups
 * and connects.
 */
#include "engine/online/channel.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <utility>

#include "base/bytes.h"
#include "base/clock.h"
#include "base/hash.h"
#include "base/random.h"
#include "engine/online/service_hosts.h"
#include "engine/online/socket_calls.h"

namespace {

constexpr size_t OUTGOING_MOST = 4 << 20;
constexpr int READS_OF_THINK = 16;  // of 16 KB: who sends without end doesn't hold us up

}  // namespace

bool c_GSU_Channel::Connect(const char* its_host, u16 its_port) {
  Close();
  host = its_host;
  port = its_port;
  return Begin();
}

// False: there is no such host.
bool c_GSU_Channel::Begin() {
  const std::optional<ws::s_Address> service = GSU_Resolve(host.c_str(), port, &asking);
  // While the lookup is still going on this is true, and Think calls Begin again.
  if (!service) return asking;
  loopback = GSU_IsLoopback(service->ip);
  socket = ws::socket(ws::INET, ws::STREAM, ws::TCP);
  if (socket < 0) return false;
  GSU_SetBlocking(socket, false);
  connecting = true;
  if (ws::connect(socket, &*service, sizeof *service) != 0 && ws::WSAGetLastError() != ws::WSAEWOULDBLOCK) Close();
  return true;
}

void c_GSU_Channel::Adopt(int connected) {
  Close();
  socket = connected;
  GSU_SetBlocking(socket, false);
}

void c_GSU_Channel::Close() {
  if (socket >= 0) ws::closesocket(socket);
  socket = -1;
  asking = connecting = false;
  outgoing.clear();
  incoming.clear();
  taken = 0;
}

bool c_GSU_Channel::HasArrived() const { return outgoing.empty() && (socket < 0 || !ws::CountUnconfirmed(socket)); }

void c_GSU_Channel::Discard() {
  if (socket >= 0) ws::Discard(socket);
  // ws::Discard has closed it already; Close must not do so again.
  socket = -1;
  Close();
}

void c_GSU_Channel::Send(const t_GSU_Frame& frame) {
  u32 size = 0;
  // Closing zeros count, the size field itself doesn't: the texts "ab" and "c" give 5 and take 9
  // bytes. Without a socket, as during the lookup, the frame is dropped.
  for (const std::string& text : frame) size += (u32)text.size() + 1;
  if (socket < 0 || size > GSU_FRAME_MOST) return;
  outgoing.append(reinterpret_cast<const char*>(&size), sizeof(size));
  for (const std::string& text : frame) outgoing.append(text.c_str(), text.size() + 1);
  if (outgoing.size() > OUTGOING_MOST) Close();
}

void c_GSU_Channel::Think() {
  if (asking) Begin();
  if (socket < 0 || (connecting && !FinishConnect())) return;
  // Write goes first, since Read may close the socket.
  Write();
  Read();
}

bool c_GSU_Channel::FinishConnect() {
  int ready = 0, failed = 0, error = 0, size = sizeof(error);
  GSU_Select(socket, nullptr, &ready, &failed);
  if (!ready && !failed) return false;
  ws::getsockopt(socket, ws::SOCKET_LEVEL, ws::ERROR, &error, &size);
  if (failed || error) {
    Close();
    return false;
  }
  connecting = false;
  return true;
}

void c_GSU_Channel::Write() {
  while (!outgoing.empty()) {
    const int sent = ws::send(socket, outgoing.data(), (int)outgoing.size(), 0);
    if (sent <= 0) return;  // a broken connection shows when reading
    outgoing.erase(0, sent);
  }
}

void c_GSU_Channel::Read() {
  incoming.erase(0, std::exchange(taken, 0));  // once for all frames: there may be thousands
  char buf[16384];
  // Once more than two of the largest frames wait here, further bytes stay with the system until
  // Next has taken some.
  for (int i = 0; i < READS_OF_THINK && incoming.size() <= 2 * GSU_FRAME_MOST; i++) {
    const int got = ws::recv(socket, buf, sizeof(buf), 0);
    if (got > 0) {
      incoming.append(buf, got);
      continue;
    }
    if (got < 0 && ws::WSAGetLastError() == ws::WSAEWOULDBLOCK) return;
    // Close empties `incoming`, but frames that came before the end must still reach Next.
    const std::string rest = std::move(incoming);
    Close();
    incoming = rest;
    return;
  }
}

bool c_GSU_Channel::Next(t_GSU_Frame* out) {
  s_ByteReader head(incoming.data() + taken, incoming.size() - taken);
  const u32 size = head.U32();
  if (!head.failed && size > GSU_FRAME_MOST) {
    // After a wrong size nobody can tell where the next frame begins, so the connection ends.
    Close();
    return false;
  }
  if (head.failed || size > head.Left()) return false;
  s_ByteReader texts(incoming.data() + taken + sizeof(size), size);
  out->clear();
  while (texts.Left() && !texts.failed) out->push_back(texts.TextZ());
  taken += sizeof(size) + size;
  // A frame without texts, or without its last zero, becomes one empty text: after true, `out` has
  // a first element.
  if (texts.failed || out->empty()) out->assign(1, "");
  return true;
}

bool c_GSU_Patience::IsOver(u64 now) {
  constexpr u64 LONGEST_LOOK = clk::SECOND / 4;
  // A pause between two looks costs at most a quarter of a second, even if the program stood still
  // for ten. The first look costs nothing.
  if (looked) left -= std::min({left, now - looked, LONGEST_LOOK});
  looked = now;
  return !left;
}

std::string GSU_MD5Text(const std::string& text) {
  char hex[33];
  GSU_MD5Hex(text.data(), (u32)text.size(), hex);
  return hex;
}

std::string GSU_Cover(const std::string& text, const std::string& nonce) {
  std::string out = text;
  std::array<u8, 32> pad{};
  // The pad changes every 32 bytes, with 0, 32, 64 and so on in its seed. Covering again with the
  // same nonce gives the text back.
  for (size_t i = 0; i < out.size(); i++) {
    if (i % pad.size() == 0) {
      const std::string seed = GSU_ServiceKey() + (" " + nonce) + " " + std::to_string(i);
      pad = Sha256(seed.data(), seed.size());
    }
    out[i] = (char)((u8)out[i] ^ pad[i % pad.size()]);
  }
  return out;
}

std::string GSU_RandomText() {
  char bytes[32];
  GetSystemRandom(bytes, sizeof(bytes));
  return GSU_MD5Text({bytes, sizeof(bytes)});
}

i64 GSU_Number(const std::string& text) {
  // Stays 0 if the text doesn't begin with a number or that is too large; "12ab" gives 12.
  i64 value = 0;
  std::from_chars(text.data(), text.data() + text.size(), value);
  return value;
}
