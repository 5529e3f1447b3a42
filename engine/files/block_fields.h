// Both directions of a record's one layout in a saved game: `io(a, b, c)` writes or reads the fields as they lie.
#pragma once

#include <cstring>
#include <string>
#include <type_traits>
#include <vector>

#include "base/box.h"
#include "base/bytes.h"
#include "base/numbers.h"

struct s_NOD;

// Puts values at the end of a block. Its reader takes exactly what was written.
struct s_SAV_Writer {
  static constexpr bool reading = false;
  s_ByteWriter* bytes = nullptr;

  explicit s_SAV_Writer(s_ByteWriter& to) : bytes(&to) {}

  template <class... T>
  void operator()(const T&... values) const {
    (Value(values), ...);
  }
  // The number of characters with the terminating zero, then the characters; null writes 0.
  template <class C>
  void Text(const C* text) const {
    const size_t count = text ? std::char_traits<C>::length(text) + 1 : 0;
    Value(static_cast<u32>(count));
    Block(text, count * sizeof(C));
  }
  template <class C>
  void Value(const std::basic_string<C>& text) const {
    Text(text.empty() ? nullptr : text.c_str());
  }
  void Value(bool value) const { Value(u32{value}); }
  template <class T>
  void Value(const T& value) const {
    static_assert(std::is_trivially_copyable_v<T> && !std::is_pointer_v<T>);
    Block(&value, sizeof value);
  }
  void Block(const void* data, size_t size) const { bytes->Block(data, size); }  // as it lies
  // The length of a list, whose entries the caller lays out after it.
  template <class T>
  void Size(const std::vector<T>& list, u32) const {
    Value(static_cast<u32>(list.size()));
  }
  void Bytes(const std::vector<u8>& list) const {
    Size(list, 1);
    Block(list.data(), list.size());
  }
};

// The number of its entity, then its own id only when the entity has a number.
void GAM_SAV_ExtendNod(const s_SAV_Writer& out, s_NOD* nod);

// Looks at bytes that others hand down and judge when all is read: what lies beyond their end reads as 0. Numbers that
// are not finite become 0.
struct s_SAV_Reader {
  static constexpr bool reading = true;
  s_ByteReader* bytes = nullptr;

  explicit s_SAV_Reader(s_ByteReader& from) : bytes(&from) {}

  template <class... T>
  void operator()(T&... values) const {
    (Value(values), ...);
  }
  template <class C>
  void Value(std::basic_string<C>& text) const {
    text.clear();
    const size_t count = Word();
    const u8* const stored = Take(count * sizeof(C));
    if (!stored) return;
    text.resize(count);
    memcpy(text.data(), stored, count * sizeof(C));
    text.resize(std::char_traits<C>::length(text.c_str()));
  }
  void Value(c_BoxOriented& b) const { (*this)(b.center, b.axis_x, b.axis_y, b.axis_z, b.half_x, b.half_y, b.half_z); }
  void Value(bool& value) const { value = Word() != 0; }
  template <class T>
  void Value(T& value) const {
    static_assert(std::is_trivially_copyable_v<T> && !std::is_pointer_v<T>);
    if constexpr (std::is_array_v<T>) {
      for (auto& element : value) Value(element);
    } else {
      Block(&value, sizeof value);
      if constexpr (std::is_same_v<T, float> || std::is_same_v<T, c_Vector3>)
        if (!IsFinite(value)) value = {};
    }
  }
  template <class T>
  T Get() const {
    T value{};
    Value(value);
    return value;
  }
  u32 Word() const { return Get<u32>(); }
  size_t Left() const { return bytes->Left(); }
  void Block(void* out, size_t size) const { bytes->Block(out, size); }  // as it lies
  // Moves on and gives the bytes where they lie; null when they are not all there.
  const u8* Take(size_t size) const {
    const u8* const from = size <= Left() ? bytes->data + bytes->position : nullptr;
    bytes->Skip(size);
    return from;
  }
  // A count above `most` breaks the block, and is 0.
  u32 Count(u32 most) const {
    const u32 count = Word();
    if (count <= most) return count;
    Fail();
    return 0;
  }
  // The number of entries of at least `least_bytes` each; more than can follow is a failure and none.
  u32 Entries(u32 least_bytes) const { return bytes->Count(least_bytes); }
  template <class T>
  void Size(std::vector<T>& list, u32 least_bytes) const {
    list.clear();
    list.resize(Entries(least_bytes));
  }
  void Bytes(std::vector<u8>& list) const {
    Size(list, 1);
    Block(list.data(), list.size());
  }

  void Fail() const { bytes->failed = true; }  // what was read cannot be believed: the block is broken
  bool Failed() const { return bytes->failed; }
};
