// A chunk of a scene file, read within its own length: fields that come at its end harm no level, whichever of the two
// games is the older one.
#pragma once

#include "base/bytes.h"

struct s_SCO_ChunkReader : s_ByteReader {
  using s_ByteReader::s_ByteReader;

  // What the chunk doesn't reach stays as it is in a new entity.
  template <class T>
  void Value(T& out) {
    if (Left()) s_ByteReader::Value(out);
  }
  u32 Count(size_t entry_size) { return Left() ? s_ByteReader::Count(entry_size) : 0; }
};

inline u32 SCO_PeekTag(s_ByteReader file) { return file.U32(); }

// Takes it off the file, and its tag and length off it.
inline s_SCO_ChunkReader SCO_TakeChunk(s_ByteReader& file) {
  constexpr u32 HEAD = 2 * sizeof(u32);
  file.U32();
  const u32 length = file.U32();
  const u8* const begin = file.data + file.position;
  if (length < HEAD) file.failed = true;
  if (!file.failed) file.Skip(length - HEAD);
  return file.failed ? s_SCO_ChunkReader() : s_SCO_ChunkReader(begin, length - HEAD);
}
