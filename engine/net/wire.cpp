/*
 * Turns each packet struct into the bytes of one datagram and back. A Layout lists its packet's
 * fields in wire order and runs with a writer or a reader, so both directions share that order;
 * overloads of Unused, Bytes and Frame cover what differs. The reader gathers errors in `failed`,
 * which NET_ReadPacket judges once at the end, together with bytes left over.
 */
#include "engine/net/wire.h"

#include "base/bytes.h"

namespace {

constexpr u32 HELLO_SIZE = 64;  // larger than its answer, so that nobody is flooded through us

// Fields that have no meaning yet: written as zeros, refused when they are not.
void Unused(s_ByteWriter& io, u32 count) { io.bytes.resize(io.bytes.size() + count); }
void Unused(s_ByteReader& io, u32 count) {
  while (count-- > 0) io.failed |= io.U8() != 0;
}

void Bytes(s_ByteWriter& io, const std::vector<u8>& bytes) { io.Block(bytes.data(), bytes.size()); }
// The length must be exactly what is left of the datagram, so this has to be a layout's last
// field. The check comes before resize: a false length reserves no memory.
void Bytes(s_ByteReader& io, std::vector<u8>& bytes, u16 length) {
  if (length != io.Left()) {
    io.failed = true;
    return;
  }
  bytes.resize(length);
  io.Block(bytes.data(), length);
}

template <class IO, class T>
void Layout(IO& io, T& p) requires std::is_same_v<std::remove_const_t<T>, s_NET_Hello> {
  Unused(io, 1);
  io.Value(p.protocol);
  io.Value(p.nonce);
  // Kind 1, unused 1, protocol 2 and nonce 8 make the 12 bytes laid out so far; 52 zeros fill up
  // the 64.
  Unused(io, HELLO_SIZE - 12);
}

template <class IO, class T>
void Layout(IO& io, T& p) requires std::is_same_v<std::remove_const_t<T>, s_NET_Cookie> {
  Unused(io, 1);
  io.Value(p.slot);
  io.Value(p.nonce);
  io.Value(p.cookie);
}

template <class IO, class T>
void Layout(IO& io, T& p) requires std::is_same_v<std::remove_const_t<T>, s_NET_Wait> {
  Unused(io, 3);
  io.Value(p.nonce);
}

template <class IO, class T>
void Layout(IO& io, T& p) requires std::is_same_v<std::remove_const_t<T>, s_NET_Close> {
  io.Value(p.reason);
  Unused(io, 2);
  io.Value(p.token);
}

template <class IO, class T>
void Layout(IO& io, T& p) requires std::is_same_v<std::remove_const_t<T>, s_NET_Request> {
  // When reading, this first value means nothing: io.Value(length) replaces it before Bytes gets
  // it.
  u16 length = (u16)p.join.size();
  Unused(io, 1);
  io.Value(p.slot);
  io.Value(p.nonce);
  io.Value(p.cookie);
  io.Block(p.identity.data(), p.identity.size());
  io.Value(length);
  if constexpr (std::is_same_v<IO, s_ByteReader>) {
    Bytes(io, p.join, length);
  } else {
    Bytes(io, p.join);
  }
}

template <class IO, class T>
void Layout(IO& io, T& p) requires std::is_same_v<std::remove_const_t<T>, s_NET_Answer> {
  u16 length = (u16)p.data.size();
  io.Value(p.accepted);
  io.Value(length);
  io.Value(p.nonce);
  io.Value(p.client);
  io.Value(p.token);
  if constexpr (std::is_same_v<IO, s_ByteReader>) {
    Bytes(io, p.data, length);
  } else {
    Bytes(io, p.data);
  }
}

// Reads or writes one frame; a read frame points into the datagram.
void Frame(s_ByteWriter& io, const s_NET_Frame& f) {
  io.Value(f.head);
  if (f.Class() != NET_UNRELIABLE) io.Value(f.number);
  io.Value(f.length);
  io.Block(f.data, f.length);
}

void Frame(s_ByteReader& io, s_NET_Frame& f) {
  constexpr u8 WHOLE = NET_FRM_FIRST | NET_FRM_LAST;
  io.Value(f.head);
  if (f.Class() != NET_UNRELIABLE) io.Value(f.number);
  io.Value(f.length);
  f.data = io.data + io.position;
  io.Skip(f.length);
  // Class 2 and bits above the lower four are refused: a head of 0x10 fails.
  const bool known = f.Class() != 2 && !(f.head & ~(NET_FRM_CLASS | WHOLE));
  // Only ordered messages travel in parts.
  if (!known || (f.Class() != NET_ORDERED && (f.head & WHOLE) != WHOLE)) io.failed = true;
}

template <class IO, class T>
void Layout(IO& io, T& p) requires std::is_same_v<std::remove_const_t<T>, s_NET_Data> {
  io.Value(p.held_ms);
  io.Value(p.number);
  io.Value(p.newest);
  io.Value(p.before);
  io.Value(p.token);
  if constexpr (std::is_same_v<IO, s_ByteReader>) {
    // Frames follow each other without a count. Even an empty one takes the 3 bytes of head and
    // length, so the loop moves on; the first failure ends it.
    p.frames.clear();
    while (io.Left() && !io.failed) Frame(io, p.frames.emplace_back());
  } else {
    for (const s_NET_Frame& f : p.frames) Frame(io, f);
  }
}

}  // namespace

// After false, `out` may be partly filled in.
template <class T>
bool NET_ReadPacket(const u8* data, u32 size, T* out) {
  s_ByteReader io(data, size);
  if (io.U8() != T::kind) return false;
  Layout(io, *out);
  return !io.failed && !io.Left();
}

template <class T>
std::vector<u8> NET_WritePacket(const T& packet) {
  s_ByteWriter io;
  io.bytes.reserve(NET_DATAGRAM);
  io.U8(T::kind);
  Layout(io, const_cast<T&>(packet));  // the writer only reads it
  return std::move(io.bytes);
}

#define PACKET(T)                                                 \
  template bool NET_ReadPacket(const u8* data, u32 size, T* out); \
  template std::vector<u8> NET_WritePacket(const T& packet);
// The templates' bodies are known only here: a new packet type needs its line in this list, or its
// callers won't link.
PACKET(s_NET_Hello)
PACKET(s_NET_Cookie)
PACKET(s_NET_Request)
PACKET(s_NET_Wait)
PACKET(s_NET_Answer)
PACKET(s_NET_Data)
PACKET(s_NET_Close)
#undef PACKET
