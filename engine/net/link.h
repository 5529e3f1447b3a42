// One connection between two machines: delivers messages over datagrams that get lost, doubled and reordered.
#pragma once

#include <array>
#include <bitset>
#include <deque>
#include <vector>

#include "engine/net/wire.h"

class c_NET_Link {
 public:
  c_NET_Link(int socket, const s_NET_Peer& peer, u64 token, u64 now);

  // Queues a copy; it leaves with the next Flush, or soon by itself.
  int Send(const void* data, u32 length, u32 delivery, u64 now);
  void Flush(u64 now) { send_at = now; }

  // Takes what arrived into `arrived`. False: dropped whole.
  bool Receive(const s_NET_Data& packet, u32 size, u64 now);
  void Tick(const s_NET_Params& params, u64 now);  // sends, resends, acknowledges, keeps alive
  void Close(u8 reason, u64 now);
  bool IsLost(const s_NET_Params& params, u64 now) const;

  void CountDropped(u32 bytes);
  s_NET_Stats GetStats(u64 now) const;
  u32 CountLost() const { return lost_packets; }  // that the other side has never told of
  bool IsFrom(const s_NET_Peer& sender, u64 with_token) const { return sender == peer && with_token == token; }
  const s_NET_Peer& Peer() const { return peer; }

  std::vector<std::vector<u8>> arrived;  // complete messages, for the owner to take
  u32 unread_bytes = 0;                  // taken by the owner, not yet by the game

 private:
  static constexpr u16 WINDOW = 256;  // unacknowledged frames of a class

  struct s_Waiting {
    u64 since = 0;
    u16 length = 0;
    u8 head = 0;
  };

  // Frames that wait for their packet, each followed by its data. A server queues a thousand small ones in a frame.
  class c_Queue {
   public:
    bool IsEmpty() const { return first == bytes.size(); }
    s_Waiting Front() const;
    const u8* Pop();  // the data of the first, good until the next Push
    void Push(const s_Waiting& frame, const u8* data);

   private:
    std::vector<u8> bytes;
    size_t first = 0;
  };

  struct s_Sent {
    std::vector<u8> data;
    u8 head = 0;
    bool open = false;    // not acknowledged
    bool resend = false;  // stands in `again`
  };

  // Sending side of a class. The unreliable one uses `waiting` only.
  struct s_Out {
    c_Queue waiting;
    u16 oldest = 0, next = 0;
    std::deque<u16> again;
    std::vector<s_Sent> sent;  // by number in the window
  };

  struct s_FrameId {
    u8 frame_class;
    u16 number;
  };

  struct s_Packet {
    u64 time = 0;
    std::vector<s_FrameId> frames;
    bool carries = false;  // has frames of any class, so the other side acknowledges it
    bool acked = false, lost = false;
  };

  struct s_Part {
    std::vector<u8> data;
    u8 head = 0;
    bool here = false;
  };

  bool IsNewPacket(u16 number) const;
  bool FitsWindows(const s_NET_Data& packet) const;
  void MarkReceived(u16 number, u64 now);
  void TakeAcknowledgement(const s_NET_Data& packet, u64 now);
  void Acknowledge(s_Packet& packet);
  void MarkLost(s_Packet& packet);
  void FindLostByOrder(u32 newest_index);
  void FindLostByTime(u64 now);
  void ForgetSettled();
  void MeasureTrip(u64 trip);
  u64 ResendTime() const;

  void TakeFrame(const s_NET_Frame& frame);
  void TakeOrdered(const s_NET_Frame& frame);
  void Assemble(s_Part& part);
  void Deliver(std::vector<u8> message);

  void DropStale(u64 now);
  void AdaptRate(u64 now);
  void SendWaiting(u64 now);
  bool HasFrames() const;
  void AddFrames(u32 frame_class, s_NET_Data* packet, s_Packet* record, u32* room);
  void AddAgain(u32 frame_class, s_NET_Data* packet, s_Packet* record, u32* room);
  void AddUnreliable(s_NET_Data* packet, u32* room);
  u32 SendPacket(s_NET_Data* packet, s_Packet record, u64 now);

  int socket;
  s_NET_Peer peer;
  u64 token;
  u64 born, heard, spoke;
  u64 send_at;  // when waiting messages leave without a Flush
  bool broken = false;

  s_Out out[4];  // by class; 2 is unused
  std::deque<s_Packet> packets;
  u16 first_packet = 0;  // number of packets.front()
  u32 waiting_bytes = 0;
  double allowance = 0;  // bytes that may leave now
  double rate;           // bytes a second
  u64 paid = 0, second_start = 0;
  u32 second_sent = 0, second_lost = 0, lost_packets = 0;
  double trip_us = 0, deviation_us = 0;
  u32 backoff = 0;

  u16 newest = 0xFFFF;  // received packets, as the acknowledgement tells them
  u32 before = 0;
  u64 newest_at = 0;
  u32 unacked_packets = 0;
  u64 ack_at;
  std::array<s_Part, WINDOW> parts;  // ordered frames that came early
  u16 next_ordered = 0;
  std::vector<u8> message;  // being assembled
  bool in_message = false;
  std::bitset<WINDOW> guaranteed_seen;
  u16 next_guaranteed = 0;

  s_NET_Stats stats;
};
