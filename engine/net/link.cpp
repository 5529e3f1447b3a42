/*
 * Carries messages to and from one peer in numbered packets, with unreliable, guaranteed and
 * ordered delivery. Send cuts messages into frames and queues them; Tick looks for losses, drops
 * stale frames, adapts the rate and sends what the allowance permits. Receive takes the peer's
 * acknowledgements first, then puts complete messages into `arrived`. A lost packet is not
 * repeated as such: its guaranteed and ordered frames travel again under their old numbers in a
 * packet with a new one. Numbers have 16 bits and wrap, so they are compared through Ahead.
 */
#include "engine/net/link.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

namespace {

// As the largest time it loses against any real deadline in std::min.
constexpr u64 NEVER = ~0ull;
constexpr u64 ACK_DELAY = 20 * NET_MS;
constexpr u32 ACK_PACKETS = 16;
constexpr u64 SEND_DELAY = 20 * NET_MS;
constexpr u64 STALE = 250 * NET_MS;
constexpr u64 RESEND_FIRST = 300 * NET_MS, RESEND_LEAST = 50 * NET_MS, RESEND_MOST = 2 * NET_SECOND;
constexpr u32 REORDER = 3;
// In bytes per second. With BURST_SECONDS a new link may send about 26 KB at once.
constexpr double RATE_START = 256 << 10, RATE_LEAST = 16 << 10, RATE_MOST = 2 << 20, RATE_STEP = 16 << 10;
constexpr double BURST_SECONDS = 0.1;
constexpr u32 WAITING_BYTES_MOST = 8 << 20;
constexpr u32 UNREAD_MOST = 4 << 20;
constexpr u32 ROOM = NET_DATAGRAM - NET_DATA_HEAD;

// Signed distance across the wrap: Ahead(2, 65534) is 4 and Ahead(65534, 2) is -4. It holds while
// the two are less than 32768 apart.
i16 Ahead(u16 a, u16 b) { return (i16)(u16)(a - b); }

}  // namespace

c_NET_Link::c_NET_Link(int socket, const s_NET_Peer& peer, u64 token, u64 now)
    : socket(socket),
      peer(peer),
      token(token),
      born(now),
      heard(now),
      spoke(now),
      send_at(NEVER),
      rate(RATE_START),
      paid(now),
      second_start(now),
      ack_at(NEVER) {
  allowance = rate * BURST_SECONDS;
  // Unreliable frames are never repeated, so that class keeps no list of sent ones.
  for (const u32 frame_class : {NET_ORDERED, NET_GUARANTEED}) out[frame_class].sent.resize(WINDOW);
}

// --- messages in

c_NET_Link::s_Waiting c_NET_Link::c_Queue::Front() const {
  s_Waiting frame;
  // Copied because a header can start at any byte offset, where a direct read could be misaligned.
  memcpy(&frame, &bytes[first], sizeof frame);
  return frame;
}

// The queue must not be empty. The bytes stay in place, so the returned pointer holds until the
// next Push.
const u8* c_NET_Link::c_Queue::Pop() {
  const size_t data = first + sizeof(s_Waiting);
  first = data + Front().length;
  return bytes.data() + data;
}

void c_NET_Link::c_Queue::Push(const s_Waiting& frame, const u8* data) {
  // Used bytes are removed only when they fill more than half of the buffer, so that less is moved
  // than is freed.
  if (first > bytes.size() / 2) bytes.erase(bytes.begin(), bytes.begin() + (std::ptrdiff_t)std::exchange(first, 0));
  const u8* const head = reinterpret_cast<const u8*>(&frame);
  bytes.insert(bytes.end(), head, head + sizeof frame);
  bytes.insert(bytes.end(), data, data + frame.length);
}

int c_NET_Link::Send(const void* data, u32 length, u32 delivery, u64 now) {
  if (waiting_bytes + length > WAITING_BYTES_MOST) {
    // One message too many ends the whole link: IsLost reports it from now on.
    broken = true;
    return NET_QUEUE_FULL;
  }
  const u8* bytes = static_cast<const u8*>(data);
  // The parts of a long message can be joined only in sequence, so it goes ordered whatever the
  // caller asked for.
  const u32 frame_class = length > NET_FRAME_DATA ? (u32)NET_ORDERED : delivery;
  u8 first = NET_FRM_FIRST;
  u32 left = length;
  // The body runs at least once, so an empty message still gets one frame, marked both first and
  // last.
  do {
    const u32 part = std::min(left, NET_FRAME_DATA);
    left -= part;
    const u8 head = (u8)(frame_class | first | (left ? 0 : NET_FRM_LAST));
    out[frame_class].waiting.Push({now, (u16)part, head}, bytes);
    bytes += part;
    first = 0;
  } while (left);
  waiting_bytes += length;
  stats.sent_msgs++;
  stats.sent_bytes += length;
  // The earlier deadline stays, so a steady flow of messages can't put off sending.
  send_at = std::min(send_at, now + SEND_DELAY);
  return NET_OK;
}

// --- packets in

bool c_NET_Link::IsNewPacket(u16 number) const {
  const int ahead = Ahead(number, newest);
  if (ahead > 0) return true;
  // Bit 0 of `before` stands for the packet just before the newest. What lies more than 32 back
  // counts as a repeat, since it can no longer be told apart.
  return ahead < 0 && ahead >= -32 && !(before >> (-ahead - 1) & 1);
}

void c_NET_Link::MarkReceived(u16 number, u64 now) {
  const int ahead = Ahead(number, newest);
  if (ahead < 0) {
    before |= 1u << (-ahead - 1);
    return;
  }
  // The old newest packet becomes a bit as well: from 10 to 13 the history shifts by 3 and bit 2
  // stands for 10. The 64-bit shift keeps a distance of 32 defined.
  before = ahead > 32 ? 0 : (u32)(((u64)before << 1 | 1) << (ahead - 1));
  newest = number;
  newest_at = now;
}

// Frames behind a window are repeats of what has arrived; frames beyond it no honest sender can have sent.
bool c_NET_Link::FitsWindows(const s_NET_Data& packet) const {
  return std::none_of(packet.frames.begin(), packet.frames.end(), [&](const s_NET_Frame& f) {
    if (f.Class() == NET_UNRELIABLE) return false;
    return Ahead(f.number, f.Class() == NET_ORDERED ? next_ordered : next_guaranteed) >= WINDOW;
  });
}

bool c_NET_Link::Receive(const s_NET_Data& packet, u32 size, u64 now) {
  // Tested before anything changes, so a refused packet doesn't even count as a sign of life.
  if (!IsNewPacket(packet.number) || !FitsWindows(packet)) {
    CountDropped(size);
    return false;
  }
  heard = now;
  // Comes before the test for unread data, so that our own sending goes on while the game reads
  // nothing.
  TakeAcknowledgement(packet, now);
  // The game reads nothing: without an acknowledgement the packet comes again later.
  if (unread_bytes > UNREAD_MOST && !packet.frames.empty()) return true;

  MarkReceived(packet.number, now);
  stats.recv_packets++;
  for (const s_NET_Frame& f : packet.frames) TakeFrame(f);
  // Packets without frames ask for no acknowledgement, or two idle links would keep answering each
  // other.
  if (packet.frames.empty()) return true;
  ack_at = ++unacked_packets >= ACK_PACKETS ? now : std::min(ack_at, now + ACK_DELAY);
  return true;
}

void c_NET_Link::TakeFrame(const s_NET_Frame& f) {
  if (f.Class() == NET_ORDERED) {
    TakeOrdered(f);
    return;
  }
  if (f.Class() == NET_GUARANTEED) {
    // Guaranteed messages are delivered as they come; the bits only keep out repeats. If 6 and 7
    // are here and 5 arrives, the next number becomes 8 and the three bits are cleared for reuse.
    if (Ahead(f.number, next_guaranteed) < 0 || guaranteed_seen[f.number % WINDOW]) return;
    guaranteed_seen.set(f.number % WINDOW);
    while (guaranteed_seen[next_guaranteed % WINDOW]) guaranteed_seen.reset(next_guaranteed++ % WINDOW);
  }
  Deliver({f.data, f.data + f.length});
}

void c_NET_Link::TakeOrdered(const s_NET_Frame& f) {
  s_Part& part = parts[f.number % WINDOW];
  if (Ahead(f.number, next_ordered) < 0 || part.here) return;
  // A part that fills a gap releases all those waiting directly behind it, as far as the next gap.
  part = {{f.data, f.data + f.length}, f.head, true};
  while (!broken && parts[next_ordered % WINDOW].here) Assemble(parts[next_ordered++ % WINDOW]);
}

// Parts that don't form messages can't come from our sender, and nothing behind them could be delivered in order.
void c_NET_Link::Assemble(s_Part& part) {
  const bool first = part.head & NET_FRM_FIRST;
  // Equal means either a first part inside an unfinished message, or a later part without a
  // beginning.
  if (first == in_message || message.size() + part.data.size() > NET_MAX_MESSAGE) {
    broken = true;
    CountDropped((u32)part.data.size());
    return;
  }
  part.here = false;
  in_message = !(part.head & NET_FRM_LAST);
  if (first && !in_message) {
    Deliver(std::move(part.data));
    return;
  }
  message.insert(message.end(), part.data.begin(), part.data.end());
  part.data = {};
  if (!in_message) Deliver(std::exchange(message, {}));
}

void c_NET_Link::Deliver(std::vector<u8> complete) {
  stats.recv_msgs++;
  stats.recv_bytes += (u32)complete.size();
  arrived.push_back(std::move(complete));
}

// --- acknowledgements

void c_NET_Link::TakeAcknowledgement(const s_NET_Data& packet, u64 now) {
  // A number older than the first packet wraps to a large index: 99 against 100 gives 65535, which
  // the next test refuses.
  const int newest_index = (u16)(packet.newest - first_packet);
  if (newest_index >= (int)packets.size()) return;  // settled long ago, or never sent
  if (s_Packet& p = packets[newest_index]; p.carries && !p.acked && !p.lost) {
    // The time that the peer held its answer is not travel: 70 ms since sending with 20 ms held
    // make a trip of 50 ms.
    const u64 held = packet.held_ms * NET_MS;
    MeasureTrip(now - p.time > held ? now - p.time - held : 0);
  }
  Acknowledge(packets[newest_index]);
  for (int i = 0; i < 32 && i < newest_index; i++) {
    if (packet.before >> i & 1) Acknowledge(packets[newest_index - 1 - i]);
  }
  // Runs after all acknowledgements are in. Forgetting comes last, because it shifts the indexes
  // used up to here.
  FindLostByOrder(newest_index);
  ForgetSettled();
}

void c_NET_Link::Acknowledge(s_Packet& p) {
  if (p.acked) return;
  p.acked = true;
  backoff = 0;
  for (const s_FrameId id : p.frames) {
    s_Out& o = out[id.frame_class];
    // Already settled through another packet, and its place may now belong to a newer frame.
    if (Ahead(id.number, o.oldest) < 0) continue;
    s_Sent& frame = o.sent[id.number % WINDOW];
    // Once closed, `oldest` can move past it and any closed ones behind it, which makes room in
    // the window for new frames.
    frame.open = false;
    frame.data = {};
    while (o.oldest != o.next && !o.sent[o.oldest % WINDOW].open) o.oldest++;
  }
}

void c_NET_Link::MarkLost(s_Packet& p) {
  if (p.acked || p.lost || !p.carries) return;
  p.lost = true;
  second_lost++;
  lost_packets++;
  for (const s_FrameId id : p.frames) {
    s_Out& o = out[id.frame_class];
    if (Ahead(id.number, o.oldest) < 0) continue;
    s_Sent& frame = o.sent[id.number % WINDOW];
    // The flag keeps a frame from standing in `again` twice.
    if (!frame.open || frame.resend) continue;
    frame.resend = true;
    o.again.push_back(id.number);
  }
}

void c_NET_Link::FindLostByOrder(u32 newest_index) {
  u32 later = 0;
  // Goes from the newest to the oldest and counts acknowledged packets on the way. With 5, 6 and 7
  // acknowledged, 4 is lost; with just 6 and 7 it may merely be late.
  for (u32 i = newest_index + 1; i-- > 0;) {
    if (packets[i].acked) {
      later++;
    } else if (later >= REORDER) {
      MarkLost(packets[i]);
    }
  }
}

void c_NET_Link::FindLostByTime(u64 now) {
  if (packets.empty()) return;
  const u64 limit = ResendTime();
  bool any = false;
  for (s_Packet& p : packets) {
    // Packets stand in the order of sending, so the first one too young ends the search.
    if (p.time + limit > now) break;
    if (p.acked || p.lost || !p.carries) continue;
    MarkLost(p);
    any = true;
  }
  // Grows once for each round with losses, not for each packet, and falls back to 0 with the next
  // fresh acknowledgement.
  if (any) backoff = std::min(backoff + 1, 6u);
  ForgetSettled();
}

void c_NET_Link::ForgetSettled() {
  while (!packets.empty()) {
    const s_Packet& p = packets.front();
    // Only the front may go: a packet's number is `first_packet` plus its index, so settled ones
    // in the middle must wait.
    if (!p.acked && !p.lost && p.carries) return;
    packets.pop_front();
    first_packet++;
  }
}

void c_NET_Link::MeasureTrip(u64 trip) {
  const double t = (double)trip;
  if (trip_us == 0) {
    // At least 1, because 0 means that nothing was measured yet.
    trip_us = std::max(t, 1.0);
    deviation_us = t / 2;
    return;
  }
  // Uses the average from before this trip. With 100 ms and a deviation of 20, a trip of 140 gives
  // a deviation of 25 and an average of 105.
  deviation_us += (std::abs(t - trip_us) - deviation_us) / 4;
  trip_us += (t - trip_us) / 8;
}

u64 c_NET_Link::ResendTime() const {
  // ACK_DELAY is added because the peer may hold its acknowledgement that long. A trip of 100 ms
  // with a deviation of 10 gives 160 ms, and 640 ms with a backoff of 2.
  const u64 calm = trip_us == 0 ? RESEND_FIRST : (u64)(trip_us + 4 * deviation_us) + ACK_DELAY;
  return std::min(std::clamp(calm, RESEND_LEAST, RESEND_MOST) << backoff, RESEND_MOST);
}

// --- packets out

void c_NET_Link::Tick(const s_NET_Params& params, u64 now) {
  // Losses are found first, so that their frames can leave in this same tick; stale ones go before
  // they could be sent.
  FindLostByTime(now);
  DropStale(now);
  AdaptRate(now);
  const bool has_lost = !out[NET_GUARANTEED].again.empty() || !out[NET_ORDERED].again.empty();
  if (HasFrames() && (send_at <= now || has_lost)) SendWaiting(now);
  // Anything sent above has already carried the acknowledgement and set `spoke`, so an empty
  // packet follows only when one is due and nothing else went.
  if (ack_at > now && spoke + params.keep_ms * NET_MS > now) return;
  s_NET_Data nothing;
  SendPacket(&nothing, {}, now);
}

void c_NET_Link::DropStale(u64 now) {
  auto& waiting = out[NET_UNRELIABLE].waiting;
  // The front is the oldest, so the first one still fresh ends the loop.
  while (!waiting.IsEmpty() && waiting.Front().since + STALE < now) {
    const u32 size = waiting.Front().length;
    waiting_bytes -= size;
    CountDropped(size);
    waiting.Pop();
  }
}

void c_NET_Link::AdaptRate(u64 now) {
  // Unused allowance is capped at a tenth of a second, so a quiet link can't save up for a long
  // burst.
  allowance = std::min(allowance + rate * (double)(now - paid) / NET_SECOND, rate * BURST_SECONDS);
  paid = now;
  if (now - second_start < NET_SECOND) return;
  // More than a tenth lost cuts the rate by a quarter, no loss raises it, and anything between
  // leaves it. From 256 KB it would go to 192 or 320.
  if (second_lost * 10 > second_sent) {
    rate = std::max(rate * 3 / 4, RATE_LEAST);
  } else if (!second_lost) {
    rate = std::min(rate + std::max(RATE_STEP, rate / 4), RATE_MOST);
  }
  second_start = now;
  second_sent = 0;
  second_lost = 0;
}

bool c_NET_Link::HasFrames() const {
  return std::any_of(std::begin(out), std::end(out), [](const s_Out& o) {
    return !o.again.empty() || (!o.waiting.IsEmpty() && (u16)(o.next - o.oldest) < WINDOW);
  });
}

void c_NET_Link::SendWaiting(u64 now) {
  constexpr size_t USUAL_FRAMES = 32;
  s_NET_Data packet;
  packet.frames.reserve(USUAL_FRAMES);
  // The last packet may push the allowance below zero; later ticks pay that back before more is
  // sent.
  while (allowance > 0 && HasFrames()) {
    packet.frames.clear();
    s_Packet record;
    u32 room = ROOM;
    // The two take turns, so that neither a long transfer nor a flood of states holds up the other.
    const bool reliable_first = (first_packet + packets.size()) % 2 == 0;
    if (!reliable_first) AddUnreliable(&packet, &room);
    for (const u32 frame_class : {NET_ORDERED, NET_GUARANTEED}) {
      AddAgain(frame_class, &packet, &record, &room);
      AddFrames(frame_class, &packet, &record, &room);
    }
    if (reliable_first) AddUnreliable(&packet, &room);
    if (packet.frames.empty()) break;  // only frames that were acknowledged while they waited to be sent again
    // Also set for packets with only unreliable frames: their loss leaves nothing to repeat but
    // still counts for the rate.
    record.carries = true;
    second_sent++;
    allowance -= SendPacket(&packet, std::move(record), now);
  }
  const bool all_left = std::all_of(std::begin(out), std::end(out), [](const s_Out& o) { return o.waiting.IsEmpty(); });
  // With something left over the deadline stays in the past, so the next tick goes on without a
  // new delay.
  if (all_left) send_at = NEVER;
}

void c_NET_Link::AddAgain(u32 frame_class, s_NET_Data* packet, s_Packet* record, u32* room) {
  s_Out& o = out[frame_class];
  while (!o.again.empty()) {
    const u16 number = o.again.front();
    if (Ahead(number, o.oldest) < 0) {  // acknowledged meanwhile, and its place may hold a newer frame
      o.again.pop_front();
      continue;
    }
    s_Sent& frame = o.sent[number % WINDOW];
    const u32 size = NET_FrameSize(frame_class, (u32)frame.data.size());
    // A frame that doesn't fit stays in front for the next packet.
    if (frame.open && size > *room) return;
    o.again.pop_front();
    frame.resend = false;
    // Acknowledged, but an older frame is still open and keeps `oldest` from passing it.
    if (!frame.open) continue;
    *room -= size;
    stats.resent_bytes += (u32)frame.data.size();
    // The old number lets the receiver recognise the frame if the first copy arrived after all.
    packet->frames.push_back({frame.head, number, frame.data.data(), (u16)frame.data.size()});
    record->frames.push_back({(u8)frame_class, number});
  }
}

void c_NET_Link::AddFrames(u32 frame_class, s_NET_Data* packet, s_Packet* record, u32* room) {
  s_Out& o = out[frame_class];
  // A full window must stop here, as the next number would overwrite the place of a frame that is
  // still open.
  while (!o.waiting.IsEmpty() && (u16)(o.next - o.oldest) < WINDOW) {
    const s_Waiting first = o.waiting.Front();
    const u32 size = NET_FrameSize(frame_class, first.length);
    if (size > *room) return;
    *room -= size;
    waiting_bytes -= first.length;
    const u16 number = o.next++;
    s_Sent& frame = o.sent[number % WINDOW];
    const u8* const data = o.waiting.Pop();
    // Keeps its own copy for a repeat, since the bytes in the queue are gone with the next Push.
    frame = {{data, data + first.length}, first.head, true, false};
    packet->frames.push_back({frame.head, number, frame.data.data(), (u16)frame.data.size()});
    record->frames.push_back({(u8)frame_class, number});
  }
}

void c_NET_Link::AddUnreliable(s_NET_Data* packet, u32* room) {
  auto& waiting = out[NET_UNRELIABLE].waiting;
  while (!waiting.IsEmpty()) {
    const s_Waiting first = waiting.Front();
    const u32 size = NET_FrameSize(NET_UNRELIABLE, first.length);
    if (size > *room) return;
    *room -= size;
    waiting_bytes -= first.length;
    // Points straight into the queue, which is enough because the packet is written before
    // anything is pushed again. It isn't recorded, so it won't be repeated.
    packet->frames.push_back({first.head, 0, waiting.Pop(), first.length});
  }
}

u32 c_NET_Link::SendPacket(s_NET_Data* packet, s_Packet record, u64 now) {
  packet->held_ms = (u8)std::min<u64>((now - newest_at) / NET_MS, 255);
  // The number follows from the position, so every packet sent has to be appended exactly once,
  // even an empty one.
  packet->number = (u16)(first_packet + packets.size());
  packet->newest = newest;
  packet->before = before;
  packet->token = token;
  record.time = now;
  packets.push_back(std::move(record));
  const std::vector<u8> bytes = NET_WritePacket(*packet);
  NET_UdpSend(socket, peer, bytes.data(), (u32)bytes.size());
  stats.sent_packets++;
  spoke = now;
  // Every packet carries the acknowledgements, so none is owed any more.
  ack_at = NEVER;
  unacked_packets = 0;
  return (u32)bytes.size();
}

void c_NET_Link::Close(u8 reason, u64 now) {
  AdaptRate(now);
  // Sends only what the allowance still permits; what remains in the queues is not sent.
  SendWaiting(now);
  const std::vector<u8> bytes = NET_WritePacket(s_NET_Close{.reason = reason, .token = token});
  // Nobody acknowledges a close, so three copies make it likely that one gets through.
  for (int i = 0; i < 3; i++) NET_UdpSend(socket, peer, bytes.data(), (u32)bytes.size());
}

bool c_NET_Link::IsLost(const s_NET_Params& params, u64 now) const {
  // A link ends when it is broken or when no accepted packet came for `alive_ms`.
  return broken || heard + params.alive_ms * NET_MS < now;
}

void c_NET_Link::CountDropped(u32 bytes) {
  stats.drop_msgs++;
  stats.drop_bytes += bytes;
}

s_NET_Stats c_NET_Link::GetStats(u64 now) const {
  s_NET_Stats s = stats;
  s.ping_ms = (u32)std::lround(trip_us / NET_MS);
  s.ping_dev_ms = (u32)std::lround(deviation_us / NET_MS);
  for (const s_Out& o : out) {
    s.unacked_msgs += (u32)std::count_if(o.sent.begin(), o.sent.end(), [](const s_Sent& f) { return f.open; });
  }
  s.queued_bytes = waiting_bytes;
  s.seconds = (u32)((now - born) / NET_SECOND);
  return s;
}
