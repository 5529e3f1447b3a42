/*
 * Proves knowledge of a shared key and covers list traffic with a byte stream made from it.
 * GSU_ChallengeResponse stands alone: it covers a challenge and writes the result as base64
 * digits. c_GSU_ListCipher keeps its state from call to call, so Init has to come first, and the
 * bytes must then pass once each and in order.
 */
#include "engine/online/ciphers.h"

#include <numeric>
#include <utility>

std::string GSU_ChallengeResponse(const std::string& challenge, const std::string& secret) {
  if (secret.empty()) return "";
  std::array<u8, 256> s;
  std::iota(s.begin(), s.end(), (u8)0);
  u8 j = 0;
  for (u32 i = 0; i < 256; i++) {
    j = (u8)(j + s[i] + (u8)secret[i % secret.size()]);
    std::swap(s[i], s[j]);
  }
  std::string covered = challenge;
  u8 i = 0;
  j = 0;
  for (char& byte : covered) {
    // The index moves by the plain character plus one, where RC4 moves by one, so the text itself
    // steers the stream.
    i = (u8)(i + (u8)byte + 1);
    j = (u8)(j + s[i]);
    std::swap(s[i], s[j]);
    byte = (char)((u8)byte ^ s[(u8)(s[i] + s[j])]);
  }

  constexpr char DIGITS[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
  // Filled up with zero bytes, and no '=' marks them: 7 characters become 9 and give 12 digits.
  covered.resize((covered.size() + 2) / 3 * 3);
  std::string out;
  for (size_t k = 0; k < covered.size(); k += 3) {
    const u32 group = (u32)(u8)covered[k] << 16 | (u32)(u8)covered[k + 1] << 8 | (u8)covered[k + 2];
    for (int shift = 18; shift >= 0; shift -= 6) out += DIGITS[group >> shift & 63];
  }
  return out;
}

bool c_GSU_ListCipher::Init(std::array<u8, 8> key, const u8* salt, u32 salt_size, const std::string& secret) {
  if (secret.empty()) return false;
  for (u32 i = 0; i < salt_size; i++) {
    u8& to = key[i * (u8)secret[i % secret.size()] % 8];
    to = (u8)(to ^ key[i % 8] ^ salt[i]);
  }

  std::iota(s.begin(), s.end(), (u8)0);
  u32 position = 0;
  u8 sum = 0;
  const auto pick = [&](u32 limit) -> u32 {
    if (!limit) return 0;
    u32 mask = 1;
    while (mask < limit) mask = mask * 2 + 1;
    // For a limit of 5 the mask is 7, and a 6 or 7 is drawn again. From the twelfth draw on the
    // remainder makes sure that the loop ends.
    for (int round = 1;; round++) {
      sum = (u8)(s[sum] + key[position++]);
      if (position >= key.size()) {
        position = 0;
        sum = (u8)(sum + key.size());
      }
      u32 value = sum & mask;
      if (round > 11) value %= limit;
      if (value <= limit) return value;
    }
  };
  for (u32 i = 256; i-- > 0;) std::swap(s[i], s[pick(i)]);
  a = s[1];
  b = s[3];
  c = s[5];
  d = s[7];
  e = s[sum];
  return true;
}

u8 c_GSU_ListCipher::Next() {
  b = (u8)(b + s[a++]);
  const u8 t = s[e];
  s[e] = s[b];
  s[b] = s[d];
  s[d] = s[a];
  s[a] = t;
  c = (u8)(c + s[t]);
  return (u8)(s[s[(u8)(s[d] + s[b] + s[e])]] ^ s[(u8)(s[c] + s[a])]);
}

// Both directions leave the plain byte in `d` and the covered one in `e`, which keeps the two ends
// in step.
void c_GSU_ListCipher::Decipher(u8* data, u32 size) {
  for (u32 i = 0; i < size; i++) {
    const u8 covered = data[i];
    data[i] ^= Next();
    d = data[i];
    e = covered;
  }
}

void c_GSU_ListCipher::Encipher(u8* data, u32 size) {
  for (u32 i = 0; i < size; i++) {
    const u8 plain = data[i];
    data[i] ^= Next();
    d = plain;
    e = data[i];
  }
}
