/*
 * Converts text between UTF-8, UTF-16 and the 8-bit code page. Decode checks one UTF-8 sequence at
 * a time, and the readers here advance by its answer or, when it refuses, by a single byte, so
 * they get through damaged input too. TXT_FromUtf8 is the common entrance: the functions that
 * narrow, test or repair a text widen it there first and then work letter by letter. TXT_Typed
 * decides what an 8-bit text can hold of a letter.
 */
#include "engine/core/utf8.h"

#include <algorithm>

#include "base/codepage.h"
#include "base/types.h"

namespace {

// Length of the UTF-8 sequence that `text` begins with, and its character; 0 when it is none.
size_t Decode(std::string_view text, u32* character) {
  // The first byte is read unchecked, so callers pass only text that is not empty.
  const u8 first = static_cast<u8>(text[0]);
  // C0 and C1 could only begin overlong forms, and F5 upwards would lie above 0x10FFFF, so none of
  // them begins a sequence.
  const size_t length = first < 0x80                    ? 1
                        : first >= 0xC2 && first < 0xE0 ? 2
                        : (first & 0xF0) == 0xE0        ? 3
                        : first >= 0xF0 && first < 0xF5 ? 4
                                                        : 0;
  if (length == 0 || length > text.size()) return 0;
  // The mask drops the length bits of the first byte: 0x1F for two bytes, 0x0F for three, 0x07 for
  // four.
  u32 value = length == 1 ? first : first & (0x7F >> length);
  for (size_t i = 1; i < length; i++) {
    const u8 next = static_cast<u8>(text[i]);
    if ((next & 0xC0) != 0x80) return 0;
    value = value << 6 | (next & 0x3F);
  }
  // Refuses characters written longer than needed, as E0 80 80 for zero, and the halves of UTF-16
  // pairs.
  constexpr u32 SMALLEST[5] = {0, 0, 0x80, 0x800, 0x10000};
  if (value < SMALLEST[length] || value > 0x10FFFF || (value >= 0xD800 && value < 0xE000)) return 0;
  *character = value;
  return length;
}

// The cast matters: where char is signed, these bytes are negative.
bool HasAccent(char c) { return static_cast<u8>(c) >= 0x80; }

// Czech and Slovak capitals like "ÍŽ" and "ÝŠ" are two letters of 8-bit texts that would be one in UTF-8: a rare one,
// that stands among others of its alphabet. `word` ends at the next plain letter.
bool Is8Bit(std::string_view word) {
  constexpr std::string_view FIRST = "\xC9\xCD\xD3\xD4\xDA\xDD", SECOND = "\x8A\x8E\x9A\x9E";  // ÉÍÓÔÚÝ, ŠŽšž
  for (u32 character = 0; !word.empty() && HasAccent(word[0]);) {
    const size_t length = std::max<size_t>(Decode(word, &character), 1);
    // CD 8E also decodes as U+034E, hence the suspicion. One proper sequence outside these pairs,
    // such as C3 A9, proves the whole run to be UTF-8.
    if (length > 1 && (FIRST.find(word[0]) == FIRST.npos || SECOND.find(word[1]) == SECOND.npos)) return false;
    word.remove_prefix(length);
  }
  return true;
}

}  // namespace

std::u16string TXT_FromUtf8(std::string_view text) {
  std::u16string out;
  out.reserve(text.size());
  bool among_accents = false, is_8_bit = false;
  while (!text.empty()) {
    // A run of accented bytes is judged once, where it begins, and the verdict holds until the
    // next plain byte.
    if (HasAccent(text[0]) != among_accents) {
      among_accents = !among_accents;
      is_8_bit = among_accents && Is8Bit(text);
    }
    u32 character = 0;
    const size_t length = is_8_bit ? 0 : Decode(text, &character);
    if (length == 0) {
      out += TXT_Widen(text[0]);
      text.remove_prefix(1);
      continue;
    }
    // Above 0xFFFF two units are needed: U+1F600 leaves 0xF600, which gives D83D and DE00.
    if (character >= 0x10000) {
      out += static_cast<char16_t>(0xD800 + ((character - 0x10000) >> 10));
      character = 0xDC00 + ((character - 0x10000) & 0x3FF);
    }
    out += static_cast<char16_t>(character);
    text.remove_prefix(length);
  }
  return out;
}

std::string TXT_ToUtf8(std::u16string_view text) {
  std::string out;
  out.reserve(text.size());
  for (size_t i = 0; i < text.size(); i++) {
    u32 c = text[i];
    const bool pair = c >= 0xD800 && c < 0xDC00 && i + 1 < text.size() && text[i + 1] >= 0xDC00 && text[i + 1] < 0xE000;
    if (pair) c = 0x10000 + ((c - 0xD800) << 10) + (text[++i] - 0xDC00);
    if (c < 0x80) {
      out += static_cast<char>(c);
      continue;
    }
    // The first byte carries the length, the others six bits each: U+00E9 becomes C3 A9, U+20AC
    // becomes E2 82 AC.
    if (c >= 0x10000) out += static_cast<char>(0xF0 | c >> 18);
    if (c >= 0x800) out += static_cast<char>(c >= 0x10000 ? 0x80 | (c >> 12 & 0x3F) : 0xE0 | c >> 12);
    out += static_cast<char>(c >= 0x800 ? 0x80 | (c >> 6 & 0x3F) : 0xC0 | c >> 6);
    out += static_cast<char>(0x80 | (c & 0x3F));
  }
  return out;
}

char16_t TXT_Typed(char16_t letter) {
  constexpr size_t FIRST = 0x100;
  constexpr std::string_view PLAIN =
      "AaAaAaCcCcCcCcDdDdEeEeEeEeEeGgGgGgGgHhHhIiIiIiIiIiIiJjKkkLlLlLlLlLlNnNnNnnNnOoOoOoOoRrRrRrSsSsSsSsTtTtTt"
      "UuUuUuUuUuUuWwYyYZzZzZzs";
  constexpr size_t FIRST_WITH_COMMA = 0x218;  // Romanian ones
  constexpr std::string_view PLAIN_OF_THOSE = "SsTt";
  const char narrow = TXT_Narrow(letter);
  // A "?" from TXT_Narrow means failure only from 0x100 upwards; below, it may be the typed
  // question mark itself.
  if (narrow != '?' || letter < FIRST) return static_cast<u8>(narrow);
  if (letter < FIRST + PLAIN.size()) return static_cast<char16_t>(PLAIN[letter - FIRST]);
  // For smaller letters this wraps to a huge number, which the comparison below rejects.
  const size_t place = letter - FIRST_WITH_COMMA;
  return place < PLAIN_OF_THOSE.size() ? static_cast<char16_t>(PLAIN_OF_THOSE[place]) : letter;
}

std::string TXT_NarrowUtf8(std::string_view text) {
  std::string out;
  for (const char16_t c : TXT_FromUtf8(text)) {
    const char16_t typed = TXT_Typed(c);
    out += TXT_IsKept(typed) ? static_cast<char>(typed) : '?';
  }
  return out;
}

bool TXT_HasLetters(std::string_view text) {
  // An empty text passes.
  return std::ranges::all_of(TXT_FromUtf8(text), [](char16_t c) { return TXT_IsKept(TXT_Typed(c)); });
}

std::string_view TXT_SkipMark(std::string_view file) {
  constexpr std::string_view MARK = "\xEF\xBB\xBF";
  return file.substr(file.starts_with(MARK) ? MARK.size() : 0);
}

size_t TXT_FitUtf8(std::string_view text, size_t bytes) {
  size_t fits = 0;
  for (u32 letter = 0; fits < text.size();) {
    const size_t length = std::max<size_t>(Decode(text.substr(fits), &letter), 1);
    // With two bytes of room, "a" and a two-byte letter give 1, not 2.
    if (fits + length > bytes) break;
    fits += length;
  }
  return fits;
}

std::string TXT_AsUtf8(std::string_view text) { return TXT_ToUtf8(TXT_FromUtf8(text)); }
