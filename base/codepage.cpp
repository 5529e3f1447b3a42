/*
 * Converts text between code page 1252 and UTF-16, and reduces it to 7-bit or lower-case letters.
 * Widening indexes the table HIGH and narrowing searches it. Each character is converted to
 * exactly one other, so the length of a text stays the same.
 */
#include "base/codepage.h"

#include "base/types.h"

// 0x80 to 0x9F; all other bytes are their own code point.
static constexpr char16_t HIGH[32] = {0x20AC, 0x81,   0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,
                                      0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0x8D,   0x017D, 0x8F,
                                      0x90,   0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,
                                      0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x9D,   0x017E, 0x0178};

char16_t TXT_Widen(char c) {
  const u8 b = static_cast<u8>(c);
  return b >= 0x80 && b < 0xA0 ? HIGH[b - 0x80] : b;
}

std::u16string TXT_WidenText(const std::string& text) {
  std::u16string wide;
  for (const char c : text) wide += TXT_Widen(c);
  return wide;
}

char TXT_Narrow(char16_t c) {
  // 0x80 to 0x9F is left to the search below: 0x20AC is found at index 0 and becomes 0x80.
  if (c < 0x80 || (c >= 0xA0 && c < 0x100)) return static_cast<char>(c);
  for (int i = 0; i < 32; i++)
    if (HIGH[i] == c) return static_cast<char>(0x80 + i);
  return '?';
}

char TXT_Plain(char c) {
  static constexpr char PLAIN[] =
      "E?,f\".++^%S<O?Z?"
      "?''\"\"*--~Ts>o?zY"
      " !cL*Y|S\"Ca<--R-"
      "o+23'uP.,1o>????"
      "AAAAAAACEEEEIIII"
      "DNOOOOOxOUUUUYTs"
      "aaaaaaaceeeeiiii"
      "dnooooo:ouuuuyty";
  // A byte from 0x80 on is negative as a signed char. Its low seven bits index the table, so 0xE9
  // reads entry 0x69, an "e".
  return c < 0 ? PLAIN[c & 0x7F] : c;
}

std::string TXT_Plain(std::string text) {
  for (char& c : text) c = TXT_Plain(c);
  return text;
}

std::string TXT_Lower(std::string text) {
  for (char& c : text)
    if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
  return text;
}
