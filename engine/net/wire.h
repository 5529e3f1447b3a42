// Layout of every datagram of a game connection. The only place that knows it, for writing and reading.
#pragma once

#include <array>
#include <vector>

#include "base/types.h"
#include "engine/net/connections.h"
#include "engine/net/datagrams.h"

constexpr u16 NET_PROTOCOL = 1;
constexpr u32 NET_FRAME_DATA = 1150;  // longer messages are cut into frames of this size

enum e_NET_Packet : u8 {
  NET_PKT_HELLO = 0x11,
  NET_PKT_COOKIE = 0x12,
  NET_PKT_REQUEST = 0x13,
  NET_PKT_WAIT = 0x14,
  NET_PKT_ANSWER = 0x15,
  NET_PKT_DATA = 0x16,
  NET_PKT_CLOSE = 0x17
};

enum e_NET_CloseReason : u8 { NET_CLOSE_LEFT = 0, NET_CLOSE_SHUT_DOWN = 1 };

using t_NET_Identity = std::array<u8, NET_IDENTITY_SIZE>;

struct s_NET_Hello {
  static constexpr u8 kind = NET_PKT_HELLO;
  u16 protocol = NET_PROTOCOL;
  u64 nonce = 0;
};

struct s_NET_Cookie {
  static constexpr u8 kind = NET_PKT_COOKIE;
  u16 slot = 0;
  u64 nonce = 0, cookie = 0;
};

struct s_NET_Request {
  static constexpr u8 kind = NET_PKT_REQUEST;
  u16 slot = 0;
  u64 nonce = 0, cookie = 0;
  t_NET_Identity identity{};
  std::vector<u8> join{};
};

struct s_NET_Wait {
  static constexpr u8 kind = NET_PKT_WAIT;
  u64 nonce = 0;
};

struct s_NET_Answer {
  static constexpr u8 kind = NET_PKT_ANSWER;
  u8 accepted = 0;
  std::vector<u8> data{};
  u64 nonce = 0;
  u32 client = 0;
  u64 token = 0;
};

struct s_NET_Close {
  static constexpr u8 kind = NET_PKT_CLOSE;
  u8 reason = 0;
  u64 token = 0;
};

enum e_NET_FrameHead : u8 { NET_FRM_CLASS = 3, NET_FRM_FIRST = 4, NET_FRM_LAST = 8 };

struct s_NET_Frame {
  u8 head = 0;
  u16 number = 0;  // of reliable classes only
  const u8* data = nullptr;
  u16 length = 0;

  u32 Class() const { return head & NET_FRM_CLASS; }
};

struct s_NET_Data {
  static constexpr u8 kind = NET_PKT_DATA;
  u8 held_ms = 0;  // how long `newest` waited for this acknowledgement
  u16 number = 0;
  u16 newest = 0;  // newest packet received from the other side, and which of the 32 before it
  u32 before = 0;
  u64 token = 0;
  std::vector<s_NET_Frame> frames{};  // read: they point into the datagram
};

constexpr u32 NET_DATA_HEAD = 18;
constexpr u32 NET_FrameSize(u32 frame_class, u32 length) { return (frame_class ? 5 : 3) + length; }

// A datagram that is not exactly what its kind asks for reads as false.
template <class T>
bool NET_ReadPacket(const u8* data, u32 size, T* out);
template <class T>
std::vector<u8> NET_WritePacket(const T& packet);
