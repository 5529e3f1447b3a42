// File fingerprints that must be equal on all machines.
#pragma once
#include <map>
#include <string>
#include <vector>

#include "base/hash.h"
#include "base/types.h"

bool CRPT_GetFileHash(const char* file, u64 first_bytes, u8 out[20]);  // of at most first_bytes; false = unreadable

// Keeps the fingerprints for whoever is asked for them by others: each file is read once, whatever lengths they name,
// and again when it has changed.
class c_CRPT_FileHashes {
 public:
  bool Get(const std::string& file, u64 first_bytes, u8 out[20]);

 private:
  struct s_Known {
    u64 file = 0;                  // on its disk
    i64 changed = 0;               // nanoseconds
    std::vector<c_Sha256> states;  // of the hash after each piece
  };
  std::map<std::string, s_Known> marks;
};
