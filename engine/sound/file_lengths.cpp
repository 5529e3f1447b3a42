/*
 * Works out how long a recording lasts from a few bytes of a WAV or Ogg Vorbis file, without
 * decoding it. PLT_SND_FileLength measures a path on first request, asking the handwritten length
 * file before the header, and keeps the answer in a table until that is cleared. Failures are kept
 * as 0 too, so a bad file is logged once and not at each request. c_AD_File reads the header
 * directly and uses neither the table nor the length file.
 */
#include "engine/sound/file_lengths.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "base/bytes.h"
#include "base/codepage.h"
#include "engine/files/archive.h"
#include "engine/files/of_files.h"
#include "engine/files/paths.h"
#include "engine/files/text_lines.h"
#include "engine/sound/active_sounds.h"

namespace {

FS_OfFiles<std::unordered_map<std::string, u32>> g_lengths;  // by lower-case path

struct s_Close {
  void operator()(s_BF_File* file) const { BF_FileClose(file); }
};
using t_File = std::unique_ptr<s_BF_File, s_Close>;

// The result is shorter than asked where the file ends, so callers check its size or the reader's
// failed flag.
std::vector<u8> ReadAt(s_BF_File* file, i64 offset, u32 size) {
  std::vector<u8> bytes(size);
  BF_FileSeek(file, offset, 0);
  bytes.resize(BF_FileRead(file, bytes.data(), size));
  return bytes;
}

// 88200 bytes at 44100 per second give 2000 ms. A zero rate, or a count whose product would
// overflow, gives 0, and longer times stop at the largest u32.
u32 ToMs(u64 count, u64 rate) {
  if (!rate || count > ~0ull / 1000) return 0;
  return static_cast<u32>(std::min<u64>(count * 1000 / rate, 0xFFFFFFFF));
}

bool ReadWav(s_BF_File* file, i64 size, s_AD_SampleHeader* out) {
  constexpr u32 MOST_PIECES = 1000;  // millions of empty ones would take seconds
  u32 bytes_per_second = 0, pieces = 0;
  for (i64 at = 12; at + 8 <= size && pieces < MOST_PIECES; pieces++) {
    const std::vector<u8> head = ReadAt(file, at, 24);
    s_ByteReader in(head);
    const u32 name = in.U32(), length = in.U32();
    if (length > size - at - 8) return false;  // claims more than the file holds
    if (!memcmp(&name, "fmt ", 4)) {
      in.U16();
      out->channels = in.U16();
      out->sample_rate = in.U32();
      bytes_per_second = in.U32();
      in.U16();
      out->bits = 0;
      if (length >= 16) {
        // The sample width lies behind the 8 bytes of piece header and 14 bytes of format fields.
        const std::vector<u8> bits = ReadAt(file, at + 22, 2);
        out->bits = s_ByteReader(bits).U16();
      }
      if (in.failed) return false;
    }
    if (!memcmp(&name, "data", 4)) {
      // The format piece has to come before the data: without its byte rate the length cannot be
      // worked out and the file is refused.
      out->length_ms = ToMs(length, bytes_per_second);
      return bytes_per_second && out->channels;
    }
    // Pieces are padded to an even length: one of 5 bytes moves on by 8 + 5 + 1 = 14.
    at += 8 + static_cast<i64>(length) + (length & 1);
  }
  return false;
}

bool ReadOgg(s_BF_File* file, i64 size, s_AD_SampleHeader* out) {
  const std::vector<u8> start = ReadAt(file, 0, 27 + 255 + 16);
  s_ByteReader in(start);
  // Byte 26 of an Ogg page holds the number of segment sizes, one byte each, that stand before the
  // first packet.
  in.Skip(26);
  in.Skip(in.U8());
  char mark[7];
  in.Block(mark, sizeof mark);
  in.U32();
  out->channels = in.U8();
  out->sample_rate = in.U32();
  out->bits = 16;
  if (in.failed || memcmp(mark, "\x01vorbis", sizeof mark) || !out->channels || !out->sample_rate) return false;
  const u32 tail_size = static_cast<u32>(std::min<i64>(size, 65536));
  const std::vector<u8> tail = ReadAt(file, size - tail_size, tail_size);
  // Searches backwards for the last page, whose position field counts all samples up to there. A
  // page is shorter than 64 KiB, so the tail holds its start. The first index tried is size - 14,
  // which leaves room for the 6 bytes before the field and its 8 bytes.
  for (size_t i = tail.size() < 14 ? 0 : tail.size() - 13; i-- > 0;) {
    if (memcmp(&tail[i], "OggS", 4)) continue;
    u64 samples = 0;
    memcpy(&samples, &tail[i + 6], sizeof samples);
    out->length_ms = ToMs(samples, out->sample_rate);
    return true;
  }
  return false;
}

bool ReadHeader(const char* path, s_AD_SampleHeader* out) {
  *out = {};
  const t_File file(BF_FileOpen(path));
  if (!file) return false;
  const i64 size = BF_FileSize(file.get());
  const std::vector<u8> mark = ReadAt(file.get(), 0, 12);
  if (mark.size() == 12 && !memcmp(mark.data(), "RIFF", 4) && !memcmp(&mark[8], "WAVE", 4))
    return ReadWav(file.get(), size, out);
  return mark.size() == 12 && !memcmp(mark.data(), "OggS", 4) && ReadOgg(file.get(), size, out);
}

// A length written by hand wins over the recording, and stands in for a missing one.
bool ReadLengthFile(const std::string& path, u32* out) {
  // A dot counts only behind the last folder: "a.b\shot" becomes "a.b\shot.len", and "a\shot.wav"
  // becomes "a\shot.len".
  const size_t dot = path.rfind('.'), folder = path.find_last_of("\\/");
  const bool has_extension = dot != std::string::npos && (folder == std::string::npos || dot > folder);
  const std::string name = path.substr(0, has_extension ? dot : path.size()) + ".len";
  std::vector<u8> bytes;
  if (FS_FindFirst({name, path}) != name || !FS_ReadAll(name.c_str(), &bytes)) return false;
  c_TextLines line(std::move(bytes));
  if (line.Next() && line.Number(0, 0x7FFFFFFF, out)) return true;
  LOG_BadFile(name.c_str(), "no length in milliseconds");
  return false;
}

u32 Measure(const std::string& path) {
  u32 length = 0;
  if (ReadLengthFile(path, &length)) return length;
  s_AD_SampleHeader header;
  if (ReadHeader(path.c_str(), &header)) return header.length_ms;
  LOG_BadFile(path.c_str(), "missing or unreadable recording, its length is 0");
  return 0;
}

}  // namespace

bool c_AD_File::Open(const char* path) {
  open = path && ReadHeader(path, &header);
  return open;
}

bool c_AD_File::GetHeader(s_AD_SampleHeader* out) {
  if (!open || !out) return false;
  *out = header;
  return true;
}

void c_AD_File::Close() { open = false; }

u32 PLT_SND_FileLength(const char* path) {
  if (!path || !*path) return 0;
  const std::string name = TXT_Lower(path);
  const auto [known, added] = g_lengths.try_emplace(name);
  if (added) known->second = Measure(name);
  return known->second;
}

void SND_ForgetLengths() { g_lengths.clear(); }
