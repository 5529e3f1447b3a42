// Reads and writes little-endian records of files and messages. What lies beyond the end reads as zero and is
// remembered in `failed`, so a record can be read in one go and judged once.
#pragma once
#include <bit>
#include <cstring>
#include <string>
#include <type_traits>
#include <vector>

#include "base/math.h"
#include "base/types.h"

static_assert(std::endian::native == std::endian::little);

// One layout function can serve both directions: `Value`, `Text` and `Block` exist on reader and writer alike.
struct s_ByteReader {
  const u8* data = nullptr;
  size_t size = 0;
  size_t position = 0;
  bool failed = false;

  s_ByteReader() = default;
  s_ByteReader(const void* bytes, size_t count) : data(static_cast<const u8*>(bytes)), size(count) {}
  explicit s_ByteReader(const std::vector<u8>& bytes) : s_ByteReader(bytes.data(), bytes.size()) {}

  size_t Left() const { return size - position; }

  void Block(void* out, size_t count) {
    if (count > Left()) {
      failed = true;
      position = size;
      if (count) memset(out, 0, count);
      return;
    }
    if (count) memcpy(out, data + position, count);
    position += count;
  }
  template <class T>
  void Value(T& out) {
    if constexpr (std::is_same_v<T, c_Vector3>) {
      Value(out.x);
      Value(out.y);
      Value(out.z);
    } else if constexpr (std::is_same_v<T, bool>) {
      out = Get<u8>() != 0;
    } else {
      static_assert(std::is_arithmetic_v<T> || std::is_enum_v<T>);
      Block(&out, sizeof out);
    }
  }
  template <class T>
  T Get() {
    T v{};
    Value(v);
    return v;
  }
  u8 U8() { return Get<u8>(); }
  u16 U16() { return Get<u16>(); }
  u32 U32() { return Get<u32>(); }
  u64 U64() { return Get<u64>(); }
  i32 I32() { return Get<i32>(); }
  float F32() { return Get<float>(); }
  c_Vector3 Vec3() { return Get<c_Vector3>(); }

  // A stored number of entries that take at least `entry_size` bytes each; more than can follow is a failure and 0.
  u32 Count(size_t entry_size) {
    const u32 n = U32();
    if (!entry_size || n <= Left() / entry_size) return n;
    failed = true;
    position = size;
    return 0;
  }
  void Skip(size_t count) {
    if (count > Left()) {
      failed = true;
      count = Left();
    }
    position += count;
  }
  // A field of fixed size, with or without a terminating zero.
  void Text(std::string& out, size_t field) {
    const size_t count = field < Left() ? field : Left();
    const char* start = reinterpret_cast<const char*>(data) + position;
    out.assign(start, count ? strnlen(start, count) : 0);
    Skip(field);
  }
  // Reads a text up to its terminating zero, which it takes but leaves out; a text that never ends is a failure.
  std::string TextZ() {
    const char* start = reinterpret_cast<const char*>(data) + position;
    const size_t length = Left() ? strnlen(start, Left()) : 0;
    if (length == Left()) {
      failed = true;
      position = size;
      return std::string();
    }
    position += length + 1;
    return {start, length};
  }
};

struct s_ByteWriter {
  std::vector<u8> bytes;

  void Block(const void* in, size_t count) {
    const auto* b = static_cast<const u8*>(in);
    bytes.insert(bytes.end(), b, b + count);
  }
  template <class T>
  void Value(const T& v) {
    if constexpr (std::is_same_v<T, c_Vector3>) {
      Value(v.x);
      Value(v.y);
      Value(v.z);
    } else {
      static_assert(std::is_arithmetic_v<T> || std::is_enum_v<T>);
      Block(&v, sizeof v);
    }
  }
  void U8(u8 v) { Value(v); }
  void U16(u16 v) { Value(v); }
  void U32(u32 v) { Value(v); }
  void U64(u64 v) { Value(v); }
  void I32(i32 v) { Value(v); }
  void F32(float v) { Value(v); }
  void Vec3(const c_Vector3& v) { Value(v); }
  // A field of fixed size, filled up with zeros; whoever calls refuses texts that are too long.
  void Text(const std::string& text, size_t field) {
    const size_t count = text.size() < field ? text.size() : field;
    Block(text.data(), count);
    bytes.resize(bytes.size() + field - count);
  }
  void TextZ(const std::string& text) { Block(text.c_str(), text.size() + 1); }
};
