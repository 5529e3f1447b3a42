/*
 * Hashes the beginning of a file with SHA-256 and gives the first 20 bytes of the result. The free
 * function reads from the start on each call, while the class keeps the running hash after each
 * 256 KiB piece, by file name, and goes on from there.
 */
#include "engine/files/hashes.h"

#include <sys/stat.h>

#include <algorithm>
#include <cstring>
#include <vector>

#include "base/hash.h"
#include "engine/files/paths.h"

bool CRPT_GetFileHash(const char* file, u64 first_bytes, u8 out[20]) {
  FILE* const in = FS_fopen(file, "rb");
  if (!in) return false;
  c_Sha256 hash;
  std::vector<u8> block(256 * 1024);
  for (size_t got = 1; got > 0 && first_bytes > 0; first_bytes -= got) {
    got = fread(block.data(), 1, std::min<u64>(block.size(), first_bytes), in);
    hash.Add(block.data(), got);
  }
  // A file shorter than first_bytes still counts as complete here, while Get answers false for it.
  const bool complete = !ferror(in);
  fclose(in);
  memcpy(out, hash.Finish().data(), 20);
  return complete;
}

bool c_CRPT_FileHashes::Get(const std::string& file, u64 first_bytes, u8 out[20]) {
  constexpr u64 PIECE = 256 * 1024;
  FILE* const in = FS_fopen(file.c_str(), "rb");
  if (!in) return false;
  struct stat info {};
  fstat(fileno(in), &info);
  const i64 changed = info.st_mtim.tv_sec * i64{1'000'000'000} + info.st_mtim.tv_nsec;
  s_Known& mark = marks[file];
  std::vector<c_Sha256>& states = mark.states;
  if (mark.file != info.st_ino || mark.changed != changed) mark = {info.st_ino, changed, {}};
  if (states.empty()) states.emplace_back();
  const u64 wanted = first_bytes / PIECE;
  const u64 known = std::min<u64>(wanted, states.size() - 1);
  // A copy, so that the stored state stays open for more bytes. With 600 KiB wanted and one piece
  // known, wanted is 2, known is 1 and reading starts at 256 KiB.
  c_Sha256 hash = states[known];
  std::vector<u8> block(PIECE);
  bool whole = !fseek(in, static_cast<long>(known * PIECE), SEEK_SET);
  for (u64 at = known * PIECE; whole && at < first_bytes; at += PIECE) {
    const size_t length = static_cast<size_t>(std::min(PIECE, first_bytes - at));
    whole = fread(block.data(), 1, length, in) == length;
    hash.Add(block.data(), length);
    // states[n] must cover exactly n whole pieces, so a tail or a short read is not kept.
    if (whole && length == PIECE) states.push_back(hash);
  }
  fclose(in);
  memcpy(out, hash.Finish().data(), 20);
  return whole;
}
