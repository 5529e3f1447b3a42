// Reads and writes data packed bit by bit, least significant bit first: messages, join requests, records of files.
// Whole bytes in a row are therefore plain little-endian values. Beyond the end reads give zeros and writes do nothing;
// both are remembered in `failed`.
#pragma once

#include "base/math.h"
#include "base/types.h"

// Both answer the bytes now used. Reading leaves the upper bits of the last destination byte as they are.
u32 GNT_BITS_Write(u8* buffer, u32* position, const void* source, u32 bits);
void GNT_BITS_Read(const u8* buffer, u32* position, void* destination, u32 bits);

// Floats in exponent + mantissa + 1 bits. With 5 and 16: magnitudes from 2^-15 to below 2^17, cut to 16 bits of
// mantissa.
u32 GNT_BITS_PackFloat(float value, u32 exponent_bits, u32 mantissa_bits, u32* packed);  // the width
float GNT_BITS_UnpackFloat(u32 packed, u32 exponent_bits, u32 mantissa_bits);

constexpr u32 GNT_PACKED_FLOAT_BITS = 22;

struct s_GNT_BitStream {
  u8* buffer = nullptr;
  u32 position = 0;  // bits written or read so far
  u32 size = 0;      // bits that the buffer holds
  bool failed = false;

  s_GNT_BitStream() = default;
  s_GNT_BitStream(void* data, u32 bytes) { Init(data, bytes); }
  s_GNT_BitStream(const void* data, u32 bytes) { Init(const_cast<void*>(data), bytes); }  // for reading only
  void Init(void* data, u32 bytes) {
    *this = {};
    buffer = static_cast<u8*>(data);
    size = bytes * 8;
  }

  u32 WriteBits(u32 value, u32 bits);  // at most 32; writing answers the bytes now used
  u32 WriteData(const void* data, u32 bits);
  void WriteString(const char* text);  // 7 bits a character; null writes an empty text
  u32 WriteFloat(float value) { return WriteData(&value, 32); }
  u32 WritePackedFloat(float value);
  void WritePackedVector(const c_Vector3& v) {
    WritePackedFloat(v.x);
    WritePackedFloat(v.y);
    WritePackedFloat(v.z);
  }

  u32 ReadBits(u32 bits);
  u8 ReadByteBits(u32 bits) { return static_cast<u8>(ReadBits(bits)); }
  void ReadData(void* data, u32 bits);
  u32 ReadString(char* out, u32 capacity);  // its length; one that is too long is cut and skipped
  float ReadFloat();                        // one that is not finite fails
  float ReadPackedFloat();
  c_Vector3 ReadVector();
  c_Vector3 ReadPackedVector();

  u32 GetByteLength() const { return (position + 7) / 8; }
  u32 BitsLeft() const { return size - position; }

 private:
  bool Take(u32 bits);
};
