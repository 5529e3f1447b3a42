/*
 * Computes hashes of names and of blocks of bytes. In c_Sha256, Add collects 64-byte blocks for
 * Round, and Finish pads through Add before it reads out the state. Md5 pads a copy of the whole
 * input instead, and SipHash reads its input in place, eight bytes at a time. Both copy words as
 * they lie in memory, which gives the standard values on a little-endian machine; SHA-256 puts its
 * words together byte by byte.
 */
#include "base/hash.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <vector>

u64 COM_HashString(const char* text) {
  u64 h = 0xcbf29ce484222325;
  // The cast stops bytes from 0x80 on from being sign-extended, which would change the hash. Null
  // gives the same value as an empty text.
  for (; text && *text; text++) h = (h ^ static_cast<u8>(*text)) * 0x100000001b3;
  return h ? h : 1;
}

static constexpr u32 SHA256[64] = {
    0x428a2f98, 0x71374491, 0xb5c0fbcf, 0xe9b5dba5, 0x3956c25b, 0x59f111f1, 0x923f82a4, 0xab1c5ed5,
    0xd807aa98, 0x12835b01, 0x243185be, 0x550c7dc3, 0x72be5d74, 0x80deb1fe, 0x9bdc06a7, 0xc19bf174,
    0xe49b69c1, 0xefbe4786, 0x0fc19dc6, 0x240ca1cc, 0x2de92c6f, 0x4a7484aa, 0x5cb0a9dc, 0x76f988da,
    0x983e5152, 0xa831c66d, 0xb00327c8, 0xbf597fc7, 0xc6e00bf3, 0xd5a79147, 0x06ca6351, 0x14292967,
    0x27b70a85, 0x2e1b2138, 0x4d2c6dfc, 0x53380d13, 0x650a7354, 0x766a0abb, 0x81c2c92e, 0x92722c85,
    0xa2bfe8a1, 0xa81a664b, 0xc24b8b70, 0xc76c51a3, 0xd192e819, 0xd6990624, 0xf40e3585, 0x106aa070,
    0x19a4c116, 0x1e376c08, 0x2748774c, 0x34b0bcb5, 0x391c0cb3, 0x4ed8aa4a, 0x5b9cca4f, 0x682e6ff3,
    0x748f82ee, 0x78a5636f, 0x84c87814, 0x8cc70208, 0x90befffa, 0xa4506ceb, 0xbef9a3f7, 0xc67178f2};

void c_Sha256::Round(const u8* block) {
  u32 w[64];
  for (int i = 0; i < 16; i++)
    w[i] = u32{block[i * 4]} << 24 | u32{block[i * 4 + 1]} << 16 | u32{block[i * 4 + 2]} << 8 | block[i * 4 + 3];
  for (int i = 16; i < 64; i++) {
    const u32 a = w[i - 15], b = w[i - 2];
    w[i] = w[i - 16] + (std::rotr(a, 7) ^ std::rotr(a, 18) ^ a >> 3) + w[i - 7] +
           (std::rotr(b, 17) ^ std::rotr(b, 19) ^ b >> 10);
  }
  // This copies the state: the old values stay in place until the mixed ones are added to them
  // below.
  auto [a, b, c, d, e, f, g, h] = state;
  for (int i = 0; i < 64; i++) {
    const u32 t1 =
        h + (std::rotr(e, 6) ^ std::rotr(e, 11) ^ std::rotr(e, 25)) + ((e & f) ^ (~e & g)) + SHA256[i] + w[i];
    const u32 t2 = (std::rotr(a, 2) ^ std::rotr(a, 13) ^ std::rotr(a, 22)) + ((a & b) ^ (a & c) ^ (b & c));
    h = g;
    g = f;
    f = e;
    e = d + t1;
    d = c;
    c = b;
    b = a;
    a = t1 + t2;
  }
  const u32 add[8] = {a, b, c, d, e, f, g, h};
  for (int i = 0; i < 8; i++) state[i] += add[i];
}

void c_Sha256::Add(const void* data, size_t size) {
  const u8* at = static_cast<const u8*>(data);
  while (size) {
    // `total` also tells how full `pending` is. Of 100 bytes added to a fresh object, 64 go
    // straight to Round and 36 wait in `pending`.
    const size_t filled = total % 64, take = std::min(size, 64 - filled);
    if (take == 64) {
      Round(at);
    } else {
      memcpy(pending + filled, at, take);
      if (filled + take == 64) Round(pending);
    }
    at += take;
    size -= take;
    total += take;
  }
}

// Padding goes into the same state, so this is called once, after the last Add. The bit count is
// taken first because Add counts the padding too.
std::array<u8, 32> c_Sha256::Finish() {
  const u64 bits = total * 8;
  const u8 end = 0x80, zero = 0;
  // After a 3-byte message this mark makes 4 bytes, 52 zeros make 56, and the length completes the
  // block of 64.
  Add(&end, 1);
  while (total % 64 != 56) Add(&zero, 1);
  u8 length[8];
  for (int i = 0; i < 8; i++) length[i] = static_cast<u8>(bits >> (56 - 8 * i));
  Add(length, 8);
  std::array<u8, 32> out;
  for (int i = 0; i < 32; i++) out[i] = static_cast<u8>(state[i / 4] >> (24 - 8 * (i % 4)));
  return out;
}

std::array<u8, 32> Sha256(const void* data, size_t size) {
  c_Sha256 h;
  h.Add(data, size);
  return h.Finish();
}

std::array<u8, 16> Md5(const void* data, size_t size) {
  static constexpr int TURN[4][4] = {{7, 12, 17, 22}, {5, 9, 14, 20}, {4, 11, 16, 23}, {6, 10, 15, 21}};
  static const auto SINE = [] {
    std::array<u32, 64> t;
    for (int i = 0; i < 64; i++) t[i] = static_cast<u32>(std::floor(std::fabs(std::sin(i + 1.0)) * 4294967296.0));
    return t;
  }();
  std::vector<u8> text(static_cast<const u8*>(data), static_cast<const u8*>(data) + size);
  text.push_back(0x80);
  // Rounds up to whole blocks with 8 bytes free for the length: 55 bytes of data fit one block, 56
  // need two.
  text.resize((text.size() + 8 + 63) / 64 * 64);
  const u64 bits = u64{size} * 8;
  memcpy(text.data() + text.size() - 8, &bits, 8);
  u32 state[4] = {0x67452301, 0xefcdab89, 0x98badcfe, 0x10325476};
  for (size_t start = 0; start < text.size(); start += 64) {
    u32 w[16];
    memcpy(w, text.data() + start, 64);
    u32 a = state[0], b = state[1], c = state[2], d = state[3];
    for (int i = 0; i < 64; i++) {
      const int round = i / 16;
      const u32 mixed = round == 0   ? (b & c) | (~b & d)
                        : round == 1 ? (d & b) | (~d & c)
                        : round == 2 ? b ^ c ^ d
                                     : c ^ (b | ~d);
      // Each round takes the 16 words in its own order; round 1 begins with words 1, 6 and 11.
      const int word = round == 0 ? i : round == 1 ? (5 * i + 1) % 16 : round == 2 ? (3 * i + 5) % 16 : 7 * i % 16;
      const u32 turned = std::rotl(a + mixed + SINE[i] + w[word], TURN[round][i % 4]);
      a = d;
      d = c;
      c = b;
      b += turned;
    }
    state[0] += a;
    state[1] += b;
    state[2] += c;
    state[3] += d;
  }
  std::array<u8, 16> out;
  memcpy(out.data(), state, 16);
  return out;
}

u64 SipHash(const void* data, size_t size, const std::array<u8, 16>& key) {
  u64 k0, k1;
  memcpy(&k0, key.data(), 8);
  memcpy(&k1, key.data() + 8, 8);
  u64 v0 = k0 ^ 0x736f6d6570736575, v1 = k1 ^ 0x646f72616e646f6d, v2 = k0 ^ 0x6c7967656e657261,
      v3 = k1 ^ 0x7465646279746573;
  const auto rounds = [&](int n) {
    while (n--) {
      v0 += v1;
      v1 = std::rotl(v1, 13) ^ v0;
      v0 = std::rotl(v0, 32);
      v2 += v3;
      v3 = std::rotl(v3, 16) ^ v2;
      v0 += v3;
      v3 = std::rotl(v3, 21) ^ v0;
      v2 += v1;
      v1 = std::rotl(v1, 17) ^ v2;
      v2 = std::rotl(v2, 32);
    }
  };
  const auto add = [&](u64 word) {
    v3 ^= word;
    rounds(2);
    v0 ^= word;
  };
  const u8* at = static_cast<const u8*>(data);
  for (size_t left = size; left >= 8; left -= 8, at += 8) {
    u64 word;
    memcpy(&word, at, 8);
    add(word);
  }
  // The top byte holds the size modulo 256, the lower ones the 0 to 7 bytes left over. For 10
  // bytes these are bytes 8 and 9, with the number 10 on top. The word is added even when nothing
  // is left over.
  u64 last = u64{size} << 56;
  if (size % 8) memcpy(&last, at, size % 8);
  add(last);
  v2 ^= 0xff;
  rounds(4);
  return v0 ^ v1 ^ v2 ^ v3;
}
