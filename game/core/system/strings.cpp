/*
 * Handles narrow and wide texts through a few shared templates: Length, Copy and Compare work for
 * both widths, Change for both letter cases, and many exported functions only choose the type or
 * the folding. Output buffers come without a size, so the caller must have room for the result and
 * its zero. Letter case means A to Z only; other characters pass unchanged.
 */
#include "game/core/system/strings.h"

#include <string_view>

namespace {

char LowerAZ(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c; }
char UpperAZ(char c) { return c >= 'a' && c <= 'z' ? static_cast<char>(c - 32) : c; }
char Same(char c) { return c; }

template <class T>
u32 Length(const T* text) {
  return text ? static_cast<u32>(std::char_traits<T>::length(text)) : 0;
}

template <class T>
u32 Copy(T* to, const T* from) {
  if (!to) return 0;
  const u32 length = Length(from);
  // memmove allows the two texts to overlap. With length 0 it is skipped, so a null `from` never
  // reaches it.
  if (length) memmove(to, from, length * sizeof(T));
  to[length] = 0;
  return length;
}

// `fold` brings together what counts as equal; the order is that of the raw characters.
template <class T, class F>
u32 Compare(const T* a, const T* b, i32 n, F fold) {
  // A null text is pointed at this lone zero, which spares the loop any null test.
  static const T nothing[1] = {};
  if (!a) a = nothing;
  if (!b) b = nothing;
  for (i32 i = 0; n < 0 || i < n; i++) {
    // The fold decides whether two characters differ, the raw values which is greater: "a" against
    // "B" without case gives 1, as 97 is above 66.
    if (fold(a[i]) != fold(b[i])) return a[i] > b[i] ? 1 : 2;
    // The characters matched, so a zero in one is a zero in both. With a negative n this is the
    // only way out for equal texts.
    if (!a[i]) break;
  }
  return 0;
}

template <class F>
u32 Change(char* text, F change) {
  const u32 length = Length(text);
  for (u32 i = 0; i < length; i++) text[i] = change(text[i]);
  return length;
}

int HexDigit(char c) {
  if (c >= '0' && c <= '9') return c - '0';
  c = LowerAZ(c);
  return c >= 'a' && c <= 'f' ? c - 'a' + 10 : -1;
}

// strchr also finds the set's own ending zero, so a zero character has to be ruled out first.
bool Contains(const char* set, char c) { return c && strchr(set, c); }

}  // namespace

u32 W_STR_Copy(char* to, const char* from) { return Copy(to, from); }
u32 W_STR_Length(const char* text) { return Length(text); }
u32 W_STR_CompareN(const char* a, const char* b, i32 n) { return Compare(a, b, n, Same); }
u32 W_STR_CompareNoCaseN(const char* a, const char* b, i32 n) { return Compare(a, b, n, LowerAZ); }
u32 W_STR_Upper(char* text) { return Change(text, UpperAZ); }
u32 W_STR_Lower(char* text) { return Change(text, LowerAZ); }

// Runs of separators give no empty parts: "a,,b" split at "," writes "a", zero, "b", zero and
// returns 2. No mark follows the last part, so a reader needs the returned count.
u32 W_STR_Split(char* out, const char* text, const char* separators) {
  u32 parts = 0;
  if (!text) text = "";
  if (!separators) separators = "";
  if (!*text) out[0] = out[1] = 0;
  while (*text) {
    while (Contains(separators, *text)) text++;
    if (!*text) break;
    while (*text && !Contains(separators, *text)) *out++ = *text++;
    *out++ = 0;
    parts++;
  }
  return parts;
}

// Each step divides by 1024 and drops the remainder. 2048 is below SHORT and gives "2.00 KB";
// 204800 is not, becomes 200 and gives "200 KB".
u32 W_STR_FormatSize(char* out, u64 bytes) {
  constexpr const char* UNITS[] = {"B", "KB", "MB", "GB", "TB"};
  constexpr u64 SHORT = 102400;  // shown with decimals of the next unit
  int unit = 0;
  for (; unit < 4 && bytes >= 1024; unit++, bytes >>= 10)
    if (bytes < SHORT)
      return static_cast<u32>(W_STR_Format(out, "%0.2f %s", static_cast<double>(bytes) / 1024, UNITS[unit + 1]));
  return static_cast<u32>(W_STR_Format(out, "%d %s", bytes, UNITS[unit]));
}

// "0x1F" gives 31 and "-12" gives -12. A failure leaves `*out` untouched.
u32 W_STR_ToInt(i32* out, const char* text) {
  if (!text || !*text) return W_EMPTY;
  const bool hex = text[0] == '0' && text[1] == 'x';
  const bool negative = !hex && *text == '-';
  const u32 base = hex ? 16 : 10;
  u32 value = 0;
  for (text += hex ? 2 : negative; *text; text++) {
    const int digit = HexDigit(*text);
    // HexDigit takes a to f in either base, so the comparison with `base` is what refuses "12a".
    if (digit < 0 || static_cast<u32>(digit) >= base) return W_BAD_ARGUMENT;
    value = value * base + static_cast<u32>(digit);
  }
  *out = static_cast<i32>(negative ? 0 - value : value);
  return W_SUCCESS;
}

u32 W_STR_ToFloat(float* out, const char* text) {
  *out = 0;
  FMT_ReadFloat(text ? text : "", out);
  // Anything but zero proves that a number was read. Zero may also mean that nothing was, so the
  // text itself is examined below: "0.0" passes, "abc" does not.
  if (*out != 0) return W_SUCCESS;
  text = text ? text + strspn(text, " \t\r\n") : "";
  if (!*text) return W_BAD_ARGUMENT;
  const char* const end = text + strspn(text, "+-.0123456789eE");
  return !*end || Contains(" \t\r\n", *end) ? W_SUCCESS : W_BAD_ARGUMENT;
}

u32 W_STR_StripComments(char* to, const char* from, u32* in_comment) {
  char* const start = to;
  const auto at = [&](const char* pair) { return from[0] == pair[0] && from[1] == pair[1]; };
  while (*from) {
    if (*in_comment ? at("*/") : at("/*")) {
      *in_comment = !*in_comment;
      from += 2;
    } else if (*in_comment) {
      from++;
    } else if (at("//")) {
      break;
    } else {
      *to++ = *from++;
    }
  }
  *to = 0;
  return static_cast<u32>(to - start);
}

u32 W_STR_FromWideN(char* to, const char16_t* from, u32 n) {
  u32 length = 0;
  // n is tested before the character is read, so `from` needs no zero within its first n
  // characters.
  for (; from && length < n && from[length]; length++)
    to[length] = from[length] < 256 ? static_cast<char>(from[length]) : '?';
  to[length] = 0;
  return length;
}
u32 W_STR_FromWide(char* to, const char16_t* from) { return W_STR_FromWideN(to, from, UINT32_MAX); }

u32 W_WSTR_Copy(char16_t* to, const char16_t* from) { return Copy(to, from); }
u32 W_WSTR_Length(const char16_t* text) { return Length(text); }
u32 W_WSTR_CompareN(const char16_t* a, const char16_t* b, i32 n) {
  return Compare(a, b, n, [](char16_t c) { return c; });
}

u32 W_WSTR_FromStr(char16_t* to, const char* from) {
  u32 length = 0;
  // The step through u8 stops sign extension: byte 0xE9 becomes 0x00E9, not 0xFFE9.
  for (; from && from[length]; length++) to[length] = static_cast<u8>(from[length]);
  to[length] = 0;
  return length;
}

u32 W_WSTR_ToFloat(float* out, const char16_t* text) {
  std::string narrow(Length(text) + 1, 0);
  W_STR_FromWide(narrow.data(), text);
  return W_STR_ToFloat(out, narrow.c_str());
}
