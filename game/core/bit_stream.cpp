/*
 * Packs values of any bit width into a byte buffer and gets them back. The stream's reads and
 * writes pass through Take, which checks the room before GNT_BITS_Write or GNT_BITS_Read moves the
 * shared position; those two check nothing themselves. The data holds neither widths nor types, so
 * a reader must ask for the same widths in the same order as the writer.
 */
#include "game/core/bit_stream.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "base/codepage.h"
#include "base/numbers.h"

u32 GNT_BITS_Write(u8* buffer, u32* position, const void* source, u32 bits) {
  const u8* from = static_cast<const u8*>(source);
  u32 at = *position;
  *position = at + bits;
  // From a byte boundary whole bytes are copied at once: 20 bits take two bytes here and leave 4
  // bits for the loop.
  if (at % 8 == 0 && bits) {
    memcpy(buffer + at / 8, from, bits / 8);
    at += bits & ~7u;
    from += bits / 8;
    bits %= 8;
  }
  for (; bits; from++) {
    const u32 take = std::min(bits, 8u);
    const u32 shift = at % 8;
    // Only masked bits change, so the neighbours survive. 5 bits at shift 6 give the mask 0x7C0:
    // two bits go into this byte, three into the next.
    const u32 mask = ((1u << take) - 1) << shift;
    const u32 value = static_cast<u32>(*from) << shift;
    u8* const to = buffer + at / 8;
    to[0] = static_cast<u8>((to[0] & ~mask) | (value & mask));
    if (mask > 0xFF) to[1] = static_cast<u8>((to[1] & ~(mask >> 8)) | ((value & mask) >> 8));
    at += take;
    bits -= take;
  }
  return (*position + 7) / 8;
}

void GNT_BITS_Read(const u8* buffer, u32* position, void* destination, u32 bits) {
  u8* to = static_cast<u8*>(destination);
  u32 at = *position;
  *position = at + bits;
  if (at % 8 == 0 && bits) {
    memcpy(to, buffer + at / 8, bits / 8);
    at += bits & ~7u;
    to += bits / 8;
    bits %= 8;
  }
  for (; bits; to++) {
    const u32 take = std::min(bits, 8u);
    const u32 shift = at % 8;
    u32 value = static_cast<u32>(buffer[at / 8]) >> shift;
    // The next byte is touched only when the piece reaches into it, so a read that ends with the
    // buffer stays within it.
    if (shift + take > 8) value |= static_cast<u32>(buffer[at / 8 + 1]) << (8 - shift);
    const u32 mask = (1u << take) - 1;
    *to = static_cast<u8>((*to & ~mask) | (value & mask));
    at += take;
    bits -= take;
  }
}

// An exponent that no number needs stands for 0.
static u32 PackedZero(u32 exponent_bits) { return 1 | ((1u << (exponent_bits - 1)) + 1) << 1; }

// From the lowest bit up: sign, exponent in two's complement, mantissa. With 5 and 16, 1.0 has the
// exponent 127 - 128 = -1, stored as 31, and packs to 62.
u32 GNT_BITS_PackFloat(float value, u32 exponent_bits, u32 mantissa_bits, u32* packed) {
  const u32 width = exponent_bits + mantissa_bits + 1;
  if (value == 0) {
    *packed = PackedZero(exponent_bits);
    return width;
  }
  u32 bits = 0;
  memcpy(&bits, &value, 4);
  const i32 lowest = -(1 << (exponent_bits - 1));
  const i32 exponent = std::max(static_cast<i32>(bits >> 23 & 0xFF) - 128, lowest);
  const u32 mantissa = (bits & 0x7FFFFF) >> (23 - mantissa_bits);
  *packed =
      bits >> 31 | (static_cast<u32>(exponent) & ((1u << exponent_bits) - 1)) << 1 | mantissa << (exponent_bits + 1);
  return width;
}

float GNT_BITS_UnpackFloat(u32 packed, u32 exponent_bits, u32 mantissa_bits) {
  packed &= (1u << (exponent_bits + mantissa_bits + 1)) - 1;
  if (packed == PackedZero(exponent_bits)) return 0;
  const u32 sign_bit = 1u << (exponent_bits - 1);
  const u32 field = packed >> 1 & ((1u << exponent_bits) - 1);
  // Extends the sign: for a field of 31 with 5 bits, 31 ^ 16 is 15, and 15 - 16 is -1.
  const i32 exponent = static_cast<i32>(field ^ sign_bit) - static_cast<i32>(sign_bit);
  const u32 mantissa = packed >> (exponent_bits + 1);
  const u32 bits = (packed & 1) << 31 | static_cast<u32>(exponent + 128) << 23 | mantissa << (23 - mantissa_bits);
  float value = 0;
  memcpy(&value, &bits, 4);
  return value;
}

bool s_GNT_BitStream::Take(u32 bits) {
  // The subtraction cannot wrap while the position stays within the size; a sum could for a huge
  // `bits`. A failure moves the position to the end, so that smaller requests after it fail too.
  if (bits <= size - position) return true;
  failed = true;
  position = size;
  return false;
}

u32 s_GNT_BitStream::WriteBits(u32 value, u32 bits) { return WriteData(&value, bits); }

u32 s_GNT_BitStream::WriteData(const void* data, u32 bits) {
  return Take(bits) ? GNT_BITS_Write(buffer, &position, data, bits) : GetByteLength();
}

void s_GNT_BitStream::WriteString(const char* text) {
  for (const char* c = text ? text : ""; *c; c++) WriteBits(static_cast<u8>(TXT_Plain(*c)), 7);
  WriteBits(0, 7);
}

u32 s_GNT_BitStream::WritePackedFloat(float value) {
  u32 packed = 0;
  const u32 width = GNT_BITS_PackFloat(value, 5, 16, &packed);
  return WriteBits(packed, width);
}

u32 s_GNT_BitStream::ReadBits(u32 bits) {
  // Starts at 0 because GNT_BITS_Read leaves the bits above the width alone.
  u32 value = 0;
  ReadData(&value, bits);
  return value;
}

void s_GNT_BitStream::ReadData(void* data, u32 bits) {
  if (Take(bits))
    GNT_BITS_Read(buffer, &position, data, bits);
  else
    memset(data, 0, (bits + 7) / 8);
}

// Needs a capacity of at least 1 for the closing zero. The loop ends even if the data has no
// terminator, since reads past the end give 0.
u32 s_GNT_BitStream::ReadString(char* out, u32 capacity) {
  u32 length = 0;
  for (;;) {
    const char c = static_cast<char>(ReadBits(7));
    if (!c) break;
    if (length + 1 < capacity) out[length++] = c;
  }
  out[length] = 0;
  return length;
}

float s_GNT_BitStream::ReadFloat() {
  float value = 0;
  ReadData(&value, 32);
  if (IsFinite(value)) return value;
  failed = true;
  return 0;
}

float s_GNT_BitStream::ReadPackedFloat() { return GNT_BITS_UnpackFloat(ReadBits(GNT_PACKED_FLOAT_BITS), 5, 16); }

c_Vector3 s_GNT_BitStream::ReadVector() {
  constexpr float FARTHEST = 131072;  // as packed ones; far beyond it sums overflow and metres are lost
  const float x = ReadFloat(), y = ReadFloat(), z = ReadFloat();
  // One component too far out discards all three.
  if (std::max({std::fabs(x), std::fabs(y), std::fabs(z)}) < FARTHEST) return {x, y, z};
  failed = true;
  return {};
}

c_Vector3 s_GNT_BitStream::ReadPackedVector() {
  const float x = ReadPackedFloat(), y = ReadPackedFloat(), z = ReadPackedFloat();
  return {x, y, z};
}
