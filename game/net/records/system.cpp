/*
 * Lays out the messages that carry several kinds behind one type: system notices of server and
 * client, and file transfers. One template body serves both directions, as IO::reading tells
 * whether fields are filled from the stream or written to it; the order of the calls is therefore
 * the format. The kind goes first and selects the fields behind it, and a kind without fields has
 * to pass the Require at the end.
 */
#include "game/net/records/system.h"

#include "game/net/rules/rules.h"
#include "game/net/rules/upload.h"

// The statistics' challenge or its answer: a length, then that many bytes with the zero.
template <class IO>
static void LayoutProof(IO& io, std::string& text) {
  constexpr size_t ROOM = 119;
  std::string bytes = text + '\0';
  LayoutBytes(io, bytes, 32);
  // The zero counts too, so the longest text has 118 characters. A writer has at least that zero;
  // an empty block can come only from reading.
  io.stream.failed |= bytes.empty() || bytes.size() > ROOM;
  if constexpr (IO::reading) text = bytes.c_str();
}

// The receiver's definition of a mutator tells which values follow its name.
template <class IO>
static void LayoutMutators(IO& io, s_MSG_SrvSystem& m) {
  u32 count = static_cast<u32>(m.mutators.size());
  io.Bits(count, 16);
  for (u32 i = 0; i < count && !io.stream.failed && !m.lacks_mutator; i++) {
    std::string name = IO::reading ? "" : m.mutators[i].definition->name;
    LayoutText<256>(io, name);
    if constexpr (IO::reading) {
      s_GM_MP_MutatorDef* const definition = GM_MP_main.mutators.Find(name.c_str());
      if (definition) m.mutators.push_back({definition, definition->settings});
      // The copy of the definition's settings has to be in the list before its values are read
      // into it. back() is reached only when the name was found, so it is the entry just pushed.
      m.lacks_mutator = !definition || !m.mutators.back().settings.ReadStream(&io.stream);
    } else {
      m.mutators[i].settings.WriteStream(&io.stream, true);
    }
  }
  // Without the definition the length of the values is unknown, so what follows cannot be told
  // apart and is skipped.
  if (IO::reading && m.lacks_mutator) io.stream.position = io.stream.size;
}

template <class IO>
void Layout(IO& io, s_MSG_SrvSystem& m) {
  using M = s_MSG_SrvSystem;
  io.Bits(m.kind, 8);
  switch (m.kind) {
    case M::CHALLENGE:
      return LayoutProof(io, m.challenge);
    case M::FORGIVEN:
      return io.Bits(m.player, 12);
    case M::PUNISHED:
      io.Bits(m.killer, 12);
      return io.Bits(m.player, 12);
    case M::SWAPPED:
      io.Bits(m.player, 12);
      return io.Bits(m.side, 4);
    case M::MUTATORS:
      return LayoutMutators(io, m);
    case M::RANK:
      io.Bits(m.player, 12);
      return io.Bits(m.rank, 5);
    case M::MOVED_BY_ADMIN:
      io.Bits(m.player, 12);
      return io.Bits(m.side, 1);
    // Two bits, where MOVED_BY_ADMIN has one, because UNLOCK is 2.
    case M::SIDE_LOCK:
      return io.Bits(m.side, 2);
  }
  io.Require(m.kind == M::NO_STATISTICS || m.kind == M::CLOSE_LIMBO);
}
GNT_LAYOUT_OF(s_MSG_SrvSystem);

template <class IO>
void Layout(IO& io, s_MSG_ClnSystem& m) {
  using M = s_MSG_ClnSystem;
  io.Bits(m.kind, 8);
  switch (m.kind) {
    case M::LOGIN:
      io.Value(m.profile);
      return LayoutProof(io, m.answer);
    case M::IDLE:
      return io.Value(m.minutes);
    case M::FORGIVE:
    case M::PUNISH:
      io.Bits(m.killer, 12);
      return io.Bits(m.victim, 12);
  }
  io.Require(m.kind == M::NO_PROFILE);
}
GNT_LAYOUT_OF(s_MSG_ClnSystem);

// ---- file transfers ----

template <class IO>
void Layout(IO& io, s_MSG_Transfer& m) {
  using M = s_MSG_Transfer;
  const auto word = [&](u32& value) { io.Value(value); };
  io.Bits(m.kind, 8);
  io.Bits(m.slot, 8);
  io.Require(m.slot < UPLOAD_MANAGERS);
  switch (m.kind) {
    case M::LIST:
      io.Value(m.title);
      LayoutCounted(io, m.arguments, 32, word);
      return LayoutCounted(io, m.files, 32, [&](M::s_File& file) {
        io.Value(file.size);
        LayoutBytes(io, file.source, 8);
        LayoutBytes(io, file.target, 8);
      });
    case M::DATA:
      return LayoutBytes(io, m.data, 32);
    case M::OFFSETS:
      return LayoutCounted(io, m.offsets, 8, word);
  }
  io.Require(m.kind == M::CANCELLED);
}
GNT_LAYOUT_OF(s_MSG_Transfer);

template <class IO>
void Layout(IO& io, s_MSG_TransferAnswer& m) {
  using M = s_MSG_TransferAnswer;
  io.Bits(m.kind, 8);
  io.Bits(m.slot, 8);
  io.Require(m.slot < UPLOAD_MANAGERS);
  if (m.kind != M::PARTS) return io.Require(m.kind == M::ACKNOWLEDGED || m.kind == M::CANCELLED);
  // No count is sent: a reader goes on until the bits run out or UPLOAD_MAX_FILES is reached, so
  // nothing may follow the parts.
  for (size_t i = 0; IO::reading ? io.stream.BitsLeft() && i < UPLOAD_MAX_FILES : i < m.parts.size(); i++) {
    M::s_Part& part = IO::reading ? m.parts.emplace_back() : m.parts[i];
    io.Value(part.size);
    // A part of size 0 has no hash but still travels, since its place in the list tells which file
    // is meant.
    if (part.size) io.Value(part.hash);
  }
}
GNT_LAYOUT_OF(s_MSG_TransferAnswer);
