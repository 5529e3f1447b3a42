// Pieces of layouts whose length varies: lists, texts, blocks of bytes. A list grows only by what was really read.
#pragma once

#include <string>
#include <vector>

#include "game/core/messages/messages.h"

// Stands behind a layout that is written in a source file, when the header only declares it.
#define GNT_LAYOUT_OF(record)                   \
  template void Layout(s_GNT_Reader&, record&); \
  template void Layout(s_GNT_Writer&, record&)

// The next entry that is read; null when the message has failed, or fails now because the list is full.
template <class L>
auto* GNT_NextEntry(s_GNT_Reader& io, L& list) {
  io.Require(list.size() < list.max_size());
  return io.stream.failed ? nullptr : &list.emplace_back();
}

// A list: the number of entries in `bits`, then each as `entry` lays it out. One that is too long is not sent.
template <class IO, class L, class F>
void LayoutCounted(IO& io, L& list, u32 bits, F entry) {
  u32 count = static_cast<u32>(list.size());
  io.Bits(count, bits);
  if constexpr (IO::reading) {
    for (; count; count--) {
      auto* const next = GNT_NextEntry(io, list);
      if (!next) return;
      entry(*next);
    }
  } else {
    io.stream.failed |= u64{count} >> bits != 0;
    for (auto& next : list) entry(next);
  }
}

// A list whose entries begin with their `id` in `bits`; the id 0 ends it.
template <class IO, class L, class F>
void LayoutEnded(IO& io, L& list, u32 bits, F rest) {
  if constexpr (IO::reading) {
    while (const u32 id = io.stream.ReadBits(bits)) {
      auto* const next = GNT_NextEntry(io, list);
      if (!next) return;
      next->id = id;
      rest(*next);
    }
  } else {
    for (auto& next : list)
      if (next.id) {
        io.Bits(next.id, bits);
        rest(next);
      }
    io.Bits(0, bits);
  }
}

// A vector or string: its length in `bits`, then its bytes.
template <class IO, class B>
void LayoutBytes(IO& io, B& bytes, u32 bits) {
  u32 length = static_cast<u32>(bytes.size());
  io.Bits(length, bits);
  if constexpr (IO::reading) {
    io.Require(length <= io.stream.BitsLeft() / 8);
    bytes.resize(io.stream.failed ? 0 : length);
  }
  if (!bytes.empty()) io.Block(bytes.data(), length);
}

// A text; what does not fit into `ROOM` with its zero is cut.
template <u32 ROOM, class IO>
void LayoutText(IO& io, std::string& text) {
  char room[ROOM] = {};
  text.copy(room, ROOM - 1);
  io.Text(room);
  if constexpr (IO::reading) text = room;
}
