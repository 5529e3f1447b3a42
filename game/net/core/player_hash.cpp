/*
 * Turns a text or a raw identity into 20 bytes, and compares, copies or streams those bytes. Set
 * fills the whole record; SetIdentity spells the raw bytes as lower-case hexadecimal and goes
 * through it, so that the text is filled in as well. CopyBytes and Read replace the bytes alone
 * and leave valid and text as they were.
 */
#include "game/net/core/player_hash.h"

#include <algorithm>
#include <cstring>

#include "base/format.h"
#include "game/core/bit_stream.h"

static int DigitValue(char c) {
  if (c >= '0' && c <= '9') return c - '0';
  if (c >= 'A' && c <= 'F') return c - 'A' + 10;
  if (c >= 'a' && c <= 'f') return c - 'a' + 10;
  return -1;
}

void s_GNT_PlayerHash::Set(const char* digits) {
  const size_t length = strlen(digits);
  *this = {};
  valid = 1;
  // The record was zeroed above, so at most 39 characters leave a closing zero: of 40 digits the
  // last is missing here but counts in the bytes.
  memcpy(text, digits, std::min(length, sizeof text - 1));
  const size_t used = std::min(length, 2 * sizeof bytes);
  for (size_t i = 0; i < used; i++) {
    const int value = DigitValue(digits[i]);
    if (value < 0) {  // no digits: the text itself
      memset(bytes, 0, sizeof bytes);
      memcpy(bytes, digits, std::min(length, sizeof bytes));
      return;
    }
    // The first digit of a pair is the upper half: "a3" gives 10 << 4 | 3 = 0xa3.
    bytes[i / 2] |= static_cast<u8>(value << (i % 2 ? 0 : 4));
  }
}

void s_GNT_PlayerHash::SetIdentity(const u8* raw) {
  std::string digits;
  for (size_t i = 0; i < sizeof bytes; i++) digits += FMT_Text("%02x", raw[i]);
  Set(digits.c_str());
}

bool s_GNT_PlayerHash::IsEqual(const s_GNT_PlayerHash& other) const {
  return !memcmp(bytes, other.bytes, sizeof bytes);
}
void s_GNT_PlayerHash::CopyBytes(const s_GNT_PlayerHash& other) { memcpy(bytes, other.bytes, sizeof bytes); }
void s_GNT_PlayerHash::Write(s_GNT_BitStream* stream) const { stream->WriteData(bytes, sizeof bytes * 8); }
void s_GNT_PlayerHash::Read(s_GNT_BitStream* stream) { stream->ReadData(bytes, sizeof bytes * 8); }
