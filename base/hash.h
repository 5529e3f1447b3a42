// Hashes: names (FNV-1a), contents (SHA-256, MD5) and keyed checks against forged input (SipHash).
#pragma once
#include <array>
#include <string_view>

#include "base/types.h"

// 64-bit FNV-1a of the exact bytes, never 0. Node ids in files and messages: must never change.
u64 COM_HashString(const char* text);

// 32-bit FNV-1a, also while compiling. Saved games name their fields by it: must never change.
constexpr u32 Fnv32(std::string_view bytes) {
  u32 hash = 2166136261;
  for (const char c : bytes) hash = (hash ^ static_cast<u8>(c)) * 16777619;
  return hash;
}

class c_Sha256 {
 public:
  void Add(const void* data, size_t size);
  std::array<u8, 32> Finish();

 private:
  void Round(const u8* block);
  std::array<u32, 8> state = {0x6a09e667, 0xbb67ae85, 0x3c6ef372, 0xa54ff53a,
                              0x510e527f, 0x9b05688c, 0x1f83d9ab, 0x5be0cd19};
  u8 pending[64] = {};
  u64 total = 0;
};
std::array<u8, 32> Sha256(const void* data, size_t size);
std::array<u8, 16> Md5(const void* data, size_t size);
// SipHash-2-4.
u64 SipHash(const void* data, size_t size, const std::array<u8, 16>& key);
