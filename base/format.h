// The one formatter. Arguments carry their type, so a format text that comes from data can do no harm.
#pragma once
#include <string>
#include <type_traits>

#include "base/types.h"

struct s_FMT_Arg {
  // RAW32 is a 32-bit word of a script, read as the conversion asks; it is never a text.
  enum K : u8 { I, U, F, T8, T16, P, RAW32 } k = U;
  union {
    i64 i;
    u64 u = 0;
    double f;
    const char* t8;
    const char16_t* t16;
    const void* p;
  };

  s_FMT_Arg() = default;
  template <class T>
  s_FMT_Arg(const T& v) {
    using D = std::decay_t<T>;
    if constexpr (std::is_same_v<D, std::string>) {
      k = T8;
      t8 = v.c_str();
    } else if constexpr (std::is_same_v<D, std::u16string>) {
      k = T16;
      t16 = v.c_str();
    } else if constexpr (std::is_floating_point_v<D>) {
      k = F;
      f = v;
    } else if constexpr (std::is_enum_v<D>) {
      k = I;
      i = static_cast<i64>(v);
    } else if constexpr (std::is_integral_v<D> && std::is_unsigned_v<D>) {
      k = U;
      u = v;
    } else if constexpr (std::is_integral_v<D>) {
      k = I;
      i = v;
    } else if constexpr (std::is_convertible_v<T, const char*>) {
      k = T8;
      t8 = v;
    } else if constexpr (std::is_convertible_v<T, const char16_t*>) {
      k = T16;
      t16 = v;
    } else {
      k = P;
      p = v;
    }
  }
  static s_FMT_Arg Raw32(u32 word) {
    s_FMT_Arg a;
    a.k = RAW32;
    a.u = word;
    return a;
  }
};

// Conversions d i u x X c f g e s S p % with flags, width and precision; %s and %S print whatever text the argument is.
// The result is always terminated and cut to `cap` characters with its zero; the length written is returned.
int FMT_8V(char* out, u32 cap, const char* format, const s_FMT_Arg* args, u32 count);
int FMT_16V(char16_t* out, u32 cap, const char16_t* format, const s_FMT_Arg* args, u32 count);
std::string FMT_TextV(const char* format, const s_FMT_Arg* args, u32 count);

template <class... A>
int FMT_8(char* out, u32 cap, const char* format, const A&... args) {
  const s_FMT_Arg list[sizeof...(A) + 1] = {s_FMT_Arg(args)...};
  return FMT_8V(out, cap, format, list, sizeof...(A));
}
template <class... A>
int FMT_16(char16_t* out, u32 cap, const char16_t* format, const A&... args) {
  const s_FMT_Arg list[sizeof...(A) + 1] = {s_FMT_Arg(args)...};
  return FMT_16V(out, cap, format, list, sizeof...(A));
}
// The same as a text of any length.
template <class... A>
std::string FMT_Text(const char* format, const A&... args) {
  const s_FMT_Arg list[sizeof...(A) + 1] = {s_FMT_Arg(args)...};
  return FMT_TextV(format, list, sizeof...(A));
}

// True when the text is one decimal number. `out` is the decimal number that the text begins with, else 0, whatever the
// result; "nan", "inf" and "0x1F" are no numbers. Whole numbers stop at the ends of their range.
bool FMT_ReadFloat(const char* text, float* out);
bool FMT_ReadInt(const char* text, i32* out);
