#include "engine/files/hashes.h"

#include <algorithm>
#include <cstring>
#include <vector>

#include "base/hash.h"
#include "engine/files/paths.h"

int CRPT_GetHash(const void* data, u64 size, u8 out[20]) {
  memcpy(out, Sha256(data, size).data(), 20);
  return 1;
}

int CRPT_GetFileHash(const char* file, u64 first_bytes, u8 out[20]) {
  FILE* const in = FS_fopen(file, "rb");
  if (!in) return 0;
  c_Sha256 hash;
  std::vector<u8> block(256 * 1024);
  for (size_t got = 1; got > 0 && first_bytes > 0; first_bytes -= got) {
    got = fread(block.data(), 1, std::min<u64>(block.size(), first_bytes), in);
    hash.Add(block.data(), got);
  }
  const int complete = !ferror(in);
  fclose(in);
  memcpy(out, hash.Finish().data(), 20);
  return complete;
}
