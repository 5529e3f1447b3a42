// Game messages between server and clients: a type byte, then the payload.
#pragma once

#include "game/core/bit_stream.h"

// Machines with another number refuse each other, and a recording counts as made by another version. Raised by one when
// the messages change; tests/game/net/test_message_bytes.cpp tells when that is due.
constexpr u32 GNT_MESSAGES_NUMBER = 1628497537;

enum e_GNT_MsgType : u8 {
#define SRV_MSG(number, name, ...) SRV_##name = number,
#define CLN_MSG(number, name, ...) CLN_##name = number,
#include "game/core/messages/messages.def"
#undef SRV_MSG
#undef CLN_MSG
};

enum e_GNT_Delivery : u32 {
  GNT_DELIVERY_DEFAULT = 0,  // as the table of messages says
  GNT_DELIVERY_ORDERED = 1,
  GNT_DELIVERY_GUARANTEED = 2,
  GNT_DELIVERY_UNRELIABLE = 3,
};

e_GNT_Delivery GNT_GetSrvDelivery(u8 type);
e_GNT_Delivery GNT_GetClnDelivery(u8 type);

// Who gets a message of the server: a client, or all but a few.
struct s_GNT_To {
  u32 client = 1;  // 1 = all
  u32 skip[2] = {};
  u32 skips = 0;

  static s_GNT_To All() { return {}; }
  static s_GNT_To Client(u32 id) { return {id, {}, 0}; }
  static s_GNT_To AllBut(u32 id) { return {1, {id}, 1}; }
  static s_GNT_To AllBut(u32 a, u32 b) { return {1, {a, b}, a == b ? 1u : 2u}; }
};

// A message under construction: starts with its type, goes out through Send of server or client.
template <u32 N>
struct s_GNT_Message : s_GNT_BitStream {
  explicit s_GNT_Message(e_GNT_MsgType type) : s_GNT_BitStream(bytes, N) { WriteBits(type, 8); }
  s_GNT_Message(const s_GNT_Message&) = delete;
  s_GNT_Message& operator=(const s_GNT_Message&) = delete;

 private:
  u8 bytes[N] = {};
};

// Both directions of a record's one `template <class IO> void Layout(IO& io, T& record)`.
struct s_GNT_Writer {
  static constexpr bool reading = false;
  s_GNT_BitStream& stream;

  template <class T>
  void Bits(const T& v, u32 bits) {
    stream.WriteBits(static_cast<u32>(v), bits);
  }
  template <class T>
  void Value(const T& v) {  // in its own form in memory
    stream.WriteData(&v, sizeof(T) * 8);
  }
  void Packed(const float& v) { stream.WritePackedFloat(v); }
  void Packed(const c_Vector3& v) { stream.WritePackedVector(v); }
  void Block(const void* data, u32 bytes) { stream.WriteData(data, bytes * 8); }
  template <u32 N>
  void Text(const char (&text)[N]) {
    stream.WriteString(text);
  }
  void Require(bool) {}
};

struct s_GNT_Reader {
  static constexpr bool reading = true;
  s_GNT_BitStream& stream;

  template <class T>
  void Bits(T& v, u32 bits) {
    v = static_cast<T>(stream.ReadBits(bits));
  }
  template <class T>
  void Value(T& v) {
    stream.ReadData(&v, sizeof(T) * 8);
  }
  void Value(float& v) { v = stream.ReadFloat(); }
  void Value(c_Vector3& v) { v = stream.ReadVector(); }
  void Packed(float& v) { v = stream.ReadPackedFloat(); }
  void Packed(c_Vector3& v) { v = stream.ReadPackedVector(); }
  void Block(void* data, u32 bytes) { stream.ReadData(data, bytes * 8); }
  template <u32 N>
  void Text(char (&text)[N]) {
    stream.ReadString(text, N);
  }
  void Require(bool holds) { stream.failed |= !holds; }  // what comes from outside must keep to it
};

template <class T>
void GNT_Write(s_GNT_BitStream* stream, const T& record) {
  s_GNT_Writer io{*stream};
  Layout(io, const_cast<T&>(record));
}
// The whole message, in a buffer that the next call uses again.
s_GNT_BitStream GNT_BeginMessage(e_GNT_MsgType type);
template <class T>
s_GNT_BitStream GNT_Pack(e_GNT_MsgType type, const T& record) {
  s_GNT_BitStream message = GNT_BeginMessage(type);
  GNT_Write(&message, record);
  message.WriteBits(0, message.GetByteLength() * 8 - message.position);  // nothing of the last one stays in it
  return message;
}
// False: cut off or refused by the layout.
template <class T>
bool GNT_Read(s_GNT_BitStream* stream, T* record) {
  s_GNT_Reader io{*stream};
  Layout(io, *record);
  return !stream->failed;
}
// The same for a record that fills the rest of its message.
template <class T>
bool GNT_ReadLast(s_GNT_BitStream* stream, T* record) {
  return GNT_Read(stream, record) && stream->BitsLeft() < 8;
}

// A message that names something that does not exist counts as dropped, also where its handler goes on because somebody
// waits for an answer, or the rest is true all the same (a death, a kick, a list).
extern u32 GNT_unknown_names;  // so many came in messages since the program started
inline void GNT_DropMessage() { GNT_unknown_names++; }
template <class T>
T* GNT_Named(T* found) {
  if (!found) GNT_DropMessage();
  return found;
}
