// Both directions of a record's one layout in a saved game: `io(a, b, c)` writes or reads the fields as they lie.
#pragma once

#include <cstdlib>
#include <string>
#include <type_traits>
#include <vector>

#include "base/numbers.h"
#include "engine/files/save_blocks.h"

void GAM_SAV_MarkFailed();  // what was read cannot be believed: the block is broken

struct s_SAV_Writer {
  static constexpr bool reading = false;

  template <class... T>
  void operator()(const T&... values) const {
    (Value(values), ...);
  }
  void Value(const std::string& text) const { GAM_SAV_ExtendStr(text.empty() ? nullptr : text.c_str()); }
  void Value(const std::u16string& text) const { GAM_SAV_ExtendStrU(text.empty() ? nullptr : text.c_str()); }
  template <class T>
  void Value(const T& value) const {
    static_assert(std::is_trivially_copyable_v<T> && !std::is_pointer_v<T>);
    GAM_SAV_Extend(&value, sizeof value);
  }
  // The length of a list, whose entries the caller lays out after it.
  template <class T>
  void Size(const std::vector<T>& list, u32) const {
    Value(static_cast<u32>(list.size()));
  }
  void Bytes(const std::vector<u8>& bytes) const {
    Size(bytes, 1);
    GAM_SAV_Extend(bytes.data(), static_cast<u32>(bytes.size()));
  }
};

inline constexpr s_SAV_Writer GAM_SAV_Put;

// Numbers that are not finite become 0.
struct s_SAV_Reader {
  static constexpr bool reading = true;
  const u8* data = nullptr;
  u32* position = nullptr;

  template <class... T>
  void operator()(T&... values) const {
    (Value(values), ...);
  }
  void Value(std::string& text) const { Take(text, GAM_SAV_GetStrAlloc(data, position)); }
  void Value(std::u16string& text) const { Take(text, GAM_SAV_GetStrUAlloc(data, position)); }
  template <class T>
  void Value(T& value) const {
    static_assert(std::is_trivially_copyable_v<T> && !std::is_pointer_v<T>);
    if constexpr (std::is_array_v<T>) {
      for (auto& element : value) Value(element);
    } else {
      GAM_SAV_Get(&value, data, position, sizeof value);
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
  // A count above `most` breaks the block, and is 0.
  u32 Count(u32 most) const {
    const u32 count = Word();
    if (count <= most) return count;
    GAM_SAV_MarkFailed();
    return 0;
  }
  // `least_bytes`: of one entry; more entries than can follow are a failure and none.
  template <class T>
  void Size(std::vector<T>& list, u32 least_bytes) const {
    list.clear();
    list.resize(GAM_SAV_GetCount(data, position, least_bytes));
  }
  void Bytes(std::vector<u8>& bytes) const {
    Size(bytes, 1);
    if (!bytes.empty()) GAM_SAV_Get(bytes.data(), data, position, static_cast<u32>(bytes.size()));
  }

 private:
  template <class C>
  static void Take(std::basic_string<C>& text, C* stored) {
    stored ? void(text = stored) : text.clear();
    free(stored);
  }
};
