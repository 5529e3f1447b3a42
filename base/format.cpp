/*
 * Fills typed arguments into printf-style formats and reads decimal numbers from text. Run copies
 * plain characters, while Convert parses one conversion and hands it with its argument to
 * PutArgument. Texts go through PutField; numbers are printed by snprintf into a buffer and copied
 * from there. s_FixedOut drops what exceeds its room, s_StringOut grows. The kind of an argument
 * is checked before a text pointer is followed, so %s with a number prints a question mark.
 */
#include "base/format.h"

#include <algorithm>
#include <bit>
#include <cfloat>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <cstring>

#include "base/codepage.h"

namespace {

constexpr int MAX_WIDTH = 1000;     // wider fields come only from broken formats
constexpr int MAX_PRECISION = 100;  // digits; texts take any

template <class C>
struct s_FixedOut {
  C* at;
  u32 left;  // without the terminating zero
  void Put(C c) {
    if (left) {
      *at++ = c;
      left--;
    }
  }
};
struct s_StringOut {
  std::string text;
  void Put(char c) { text += c; }
};

struct s_Conversion {
  bool minus = false, plus = false, blank = false, alternate = false, zero = false;
  int width = 0, precision = -1;
  char letter = 0;
};

template <class Out, class C, class From>
void PutChar(Out& out, From c) {
  if constexpr (sizeof(C) == sizeof(From))
    out.Put(c);
  else if constexpr (sizeof(C) == 1)
    out.Put(TXT_Narrow(c));
  else
    out.Put(TXT_Widen(c));
}

template <class C, class Out, class From>
void PutField(Out& out, const s_Conversion& how, const From* text, int length) {
  for (int i = length; !how.minus && i < how.width; i++) out.Put(' ');
  for (int i = 0; i < length; i++) PutChar<Out, C>(out, text[i]);
  for (int i = length; how.minus && i < how.width; i++) out.Put(' ');
}

template <class From>
int TextLength(const From* text, int limit) {
  // The limit is tested before the character is read, so a text cut by a precision needs no
  // terminating zero: "%.3s" reads at most three characters.
  int n = 0;
  while ((limit < 0 || n < limit) && text[n]) n++;
  return n;
}

bool IsWhole(s_FMT_Arg::K k) { return k == s_FMT_Arg::I || k == s_FMT_Arg::U || k == s_FMT_Arg::RAW32; }

// The same conversion as a format of the C library, which gets width and precision as arguments.
struct s_LibraryFormat {
  // The longest case is the percent sign, five flags, "*.*" and three letters: 12 characters and
  // the zero.
  char text[16] = "%";

  s_LibraryFormat(const s_Conversion& how, const char* size_and_letter) {
    if (how.minus) strcat(text, "-");
    if (how.plus) strcat(text, "+");
    if (how.blank) strcat(text, " ");
    if (how.alternate) strcat(text, "#");
    if (how.zero) strcat(text, "0");
    strcat(text, "*.*");
    strcat(text, size_and_letter);
  }
};

// A precision of -1 passes through; the C library takes a negative one as not given.
int Digits(const s_Conversion& how) { return std::min(how.precision, MAX_PRECISION); }

// These print a number into `buffer` as the C library would; -1 when argument and conversion don't fit.
int PrintReal(char* buffer, size_t size, const s_Conversion& how, const s_FMT_Arg& arg) {
  // A raw word holds the bits of a float, so 0x3F800000 prints as 1 and not as 1065353216.
  double v = arg.f;
  if (arg.k == s_FMT_Arg::RAW32)
    v = std::bit_cast<float>(static_cast<u32>(arg.u));
  else if (arg.k != s_FMT_Arg::F)
    return -1;
  const char letter[] = {how.letter, 0};
  return snprintf(buffer, size, s_LibraryFormat(how, letter).text, how.width, Digits(how), v);
}

int PrintPointer(char* buffer, size_t size, const s_Conversion& how, const s_FMT_Arg& arg) {
  if (arg.k == s_FMT_Arg::F) return -1;
  // Passed as the precision, this fills up with zeros: the raw word 0x1F prints as 0000001F.
  const int digits = arg.k == s_FMT_Arg::RAW32 ? 8 : 16;
  return snprintf(buffer, size, s_LibraryFormat(how, "llX").text, how.width, digits, arg.i);
}

int PrintWhole(char* buffer, size_t size, const s_Conversion& how, const s_FMT_Arg& arg) {
  if (!IsWhole(arg.k)) return -1;
  i64 v = arg.i;
  const bool is_signed = how.letter == 'd' || how.letter == 'i';
  // The word was stored without sign: 0xFFFFFFFF has to become -1 here, or %d would print
  // 4294967295.
  if (arg.k == s_FMT_Arg::RAW32 && is_signed) v = static_cast<i32>(v);
  // A negative number shown without sign has 32 bits unless it needs more.
  if (arg.k == s_FMT_Arg::I && !is_signed && v < 0 && v >= INT32_MIN) v = static_cast<u32>(v);
  // Values from 2^63 on look negative when read through `i`; the letter u prints them as the large
  // numbers they are.
  const bool as_unsigned = arg.k == s_FMT_Arg::U && v < 0;
  const char letters[] = {'l', 'l', !is_signed ? how.letter : as_unsigned ? 'u' : 'd', 0};
  return snprintf(buffer, size, s_LibraryFormat(how, letters).text, how.width, Digits(how), v);
}

int PrintNumber(char* buffer, size_t size, const s_Conversion& how, const s_FMT_Arg& arg) {
  if (strchr("fFgGeE", how.letter)) return PrintReal(buffer, size, how, arg);
  return how.letter == 'p' ? PrintPointer(buffer, size, how, arg) : PrintWhole(buffer, size, how, arg);
}

template <class C, class Out>
void PutArgument(Out& out, const s_Conversion& how, const s_FMT_Arg& arg) {
  // A null text prints as "(null)", and so does a null pointer of another type. Numbers and raw
  // words end at "?" and are not used as addresses.
  if (how.letter == 's' || how.letter == 'S') {
    if (arg.k == s_FMT_Arg::T8 && arg.t8)
      PutField<C>(out, how, arg.t8, TextLength(arg.t8, how.precision));
    else if (arg.k == s_FMT_Arg::T16 && arg.t16)
      PutField<C>(out, how, arg.t16, TextLength(arg.t16, how.precision));
    else if (arg.k == s_FMT_Arg::T8 || arg.k == s_FMT_Arg::T16 || (arg.k == s_FMT_Arg::P && !arg.p))
      PutField<C>(out, how, "(null)", 6);
    else
      PutField<C>(out, how, "?", 1);
    return;
  }
  if (how.letter == 'c' && IsWhole(arg.k)) {
    const C c = static_cast<C>(arg.u);
    return PutField<C>(out, how, &c, 1);
  }
  // The width is at most 1000, and the longest real without padding has a sign, 309 digits, a
  // point and 100 decimals. So snprintf cuts nothing, and its result counts characters that are in
  // the buffer.
  char number[1500];
  const int length = how.letter == 'c' ? -1 : PrintNumber(number, sizeof number, how, arg);
  if (length < 0) return PutField<C>(out, how, "?", 1);
  for (int i = 0; i < length; i++) PutChar<Out, C>(out, number[i]);
}

// Goes through a format once and fills the arguments in.
template <class C, class Out>
class c_Formatting {
 public:
  c_Formatting(Out* to, const C* format, const s_FMT_Arg* list, u32 size)
      : out(*to), at(format), args(list), count(size) {}

  void Run() {
    while (at && *at) {
      if (*at == '%') {
        at++;
        Convert();
      } else {
        out.Put(*at++);
      }
    }
  }

 private:
  void Convert() {
    s_Conversion how;
    ReadFlags(&how);
    how.width = ReadNumber(0);
    if (how.width < 0) {
      // A negative width from an argument means left-aligned, as in the C library: -8 becomes the
      // minus flag and 8.
      how.minus = true;
      how.width = -how.width;
    }
    how.width = std::min(how.width, MAX_WIDTH);
    if (*at == '.') {
      at++;
      how.precision = ReadNumber(-1);
    }
    SkipSize();
    if (*at == '%') return out.Put(*at++);
    // A 16-bit code from 0x80 on would lose its upper half and could pass for a letter: 0x0164
    // would become "d".
    how.letter = *at < 0x80 ? static_cast<char>(*at) : 0;
    if (!how.letter || !strchr("ndiuxXcfFgGeEsSp", how.letter)) return;  // prints itself, as plain text
    at++;
    // The argument is used up even where nothing is printed, as for n, so that later conversions
    // still get their own.
    const u32 argument = next++;
    if (argument < count && how.letter != 'n') PutArgument<C>(out, how, args[argument]);
  }

  void ReadFlags(s_Conversion* how) {
    for (;; at++) {
      if (*at == '-')
        how->minus = true;
      else if (*at == '+')
        how->plus = true;
      else if (*at == ' ')
        how->blank = true;
      else if (*at == '#')
        how->alternate = true;
      else if (*at == '0')
        how->zero = true;
      else
        return;
    }
  }

  int ReadNumber(int otherwise) {
    if (*at == '*') {
      at++;
      if (next >= count) return otherwise;
      const s_FMT_Arg& a = args[next++];
      return IsWhole(a.k) ? static_cast<int>(std::clamp<i64>(a.i, -MAX_WIDTH, MAX_WIDTH)) : otherwise;
    }
    int n = 0;
    // The cap prevents overflow on long digit runs: ten times 2^20 plus 9 still fits an int.
    for (; *at >= '0' && *at <= '9'; at++) n = std::min(n * 10 + static_cast<int>(*at - '0'), 1 << 20);
    return n;
  }

  // The arguments know their size themselves.
  void SkipSize() {
    while (*at && *at < 0x80 && strchr("lhLqjzt", static_cast<char>(*at))) at++;
    // Each comparison runs only if the one before it held, so nothing behind the terminating zero
    // is read.
    if (at[0] == 'I' && at[1] == '6' && at[2] == '4') at += 3;
  }

  Out& out;
  const C* at;
  const s_FMT_Arg* args;
  // Stars and conversions share `next`: for "%*d" with 5 and 42, the width takes 5 and the number
  // 42.
  u32 count, next = 0;
};

template <class C>
int FormatFixed(C* out, u32 cap, const C* format, const s_FMT_Arg* args, u32 count) {
  if (!out || !cap) return 0;
  s_FixedOut<C> to{out, cap - 1};
  c_Formatting<C, s_FixedOut<C>>(&to, format, args, count).Run();
  *to.at = 0;
  return static_cast<int>(to.at - out);
}

bool IsBlank(char c) { return c == ' ' || (c >= '\t' && c <= '\r'); }
bool IsDigit(char c) { return c >= '0' && c <= '9'; }
const char* SkipBlanks(const char* p) {
  while (IsBlank(*p)) p++;
  return p;
}

}  // namespace

int FMT_8V(char* out, u32 cap, const char* format, const s_FMT_Arg* args, u32 count) {
  return FormatFixed(out, cap, format, args, count);
}
int FMT_16V(char16_t* out, u32 cap, const char16_t* format, const s_FMT_Arg* args, u32 count) {
  return FormatFixed(out, cap, format, args, count);
}
std::string FMT_TextV(const char* format, const s_FMT_Arg* args, u32 count) {
  s_StringOut out;
  c_Formatting<char, s_StringOut>(&out, format, args, count).Run();
  return std::move(out.text);
}

bool FMT_ReadFloat(const char* text, float* out) {
  *out = 0;
  if (!text) return false;
  const char* start = SkipBlanks(text);
  const bool negative = *start == '-';
  // std::from_chars accepts no plus sign, so the sign is taken off by hand. The digit test that
  // follows keeps out "nan" and "inf", which it would accept.
  if (*start == '-' || *start == '+') start++;
  if (!IsDigit(*start) && !(*start == '.' && IsDigit(start[1]))) return false;
  const char* last = start;
  while (IsDigit(*last) || strchr(".eE+-", *last)) {
    // strchr also finds the terminating zero; without this break the loop would run past the end.
    if (!*last) break;
    last++;
  }
  double v = 0;
  // The span may hold too much, since from_chars finds the end of the number itself: of "1.5e" it
  // takes 1.5, and the rest makes the result false.
  const auto [end, error] = std::from_chars(start, last, v);
  // Out of range is either too small, which is 0, or too large.
  if (error == std::errc::result_out_of_range) v = strtod(std::string(start, end).c_str(), nullptr);
  // The sign is still off, so one bound covers both ends: "1e39" leaves 0 in `out` and returns
  // false.
  if (!(v <= FLT_MAX)) return false;
  *out = static_cast<float>(negative ? -v : v);
  return *SkipBlanks(end) == 0;
}

bool FMT_ReadInt(const char* text, i32* out) {
  *out = 0;
  if (!text) return false;
  const char* at = SkipBlanks(text);
  const bool negative = *at == '-';
  if (*at == '-' || *at == '+') at++;
  if (!IsDigit(*at)) return false;
  i64 v = 0;
  // Held at 2^40, so v * 10 cannot overflow, yet far outside the 32-bit range: "3000000000" gives
  // 2147483647 and still counts as a number.
  for (; IsDigit(*at); at++) v = std::min<i64>(v * 10 + (*at - '0'), i64{1} << 40);
  *out = static_cast<i32>(std::clamp<i64>(negative ? -v : v, INT32_MIN, INT32_MAX));
  return *SkipBlanks(at) == 0;
}
