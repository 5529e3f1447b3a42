// Both directions of a record's one layout in a saved game: `io(a, b, c)` writes or reads the fields as they lie.
#pragma once
#include <cstdlib>
#include <string>
#include <type_traits>

#include "base/numbers.h"
#include "engine/files/save_blocks.h"

void GAM_SAV_MarkFailed();  // what was read cannot be believed: the block is broken

struct s_SAV_Writer {
  template <class... T>
  void operator()(const T&... values) const {
    (Value(values), ...);
  }
  void Value(const std::string& text) const { GAM_SAV_ExtendStr(text.empty() ? nullptr : text.c_str()); }
  template <class T>
  void Value(const T& value) const {
    static_assert(std::is_trivially_copyable_v<T> && !std::is_pointer_v<T>);
    GAM_SAV_Extend(&value, sizeof value);
  }
};

// Numbers that are not finite become 0.
struct s_SAV_Reader {
  const u8* data = nullptr;
  u32* position = nullptr;

  template <class... T>
  void operator()(T&... values) const {
    (Value(values), ...);
  }
  void Value(std::string& text) const {
    char* const stored = GAM_SAV_GetStrAlloc(data, position);
    text = stored ? stored : "";
    free(stored);
  }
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
  u32 Word() const {
    u32 word = 0;
    Value(word);
    return word;
  }
  // A count above `most` breaks the block, and is 0.
  u32 Count(u32 most) const {
    const u32 count = Word();
    if (count <= most) return count;
    GAM_SAV_MarkFailed();
    return 0;
  }
};
