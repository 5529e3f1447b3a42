/*
 * Splits a text into lines and words in place: Next overwrites blanks, comments and line ends with
 * zeros and collects pointers to the words, which the other methods then read by index.
 * Separately, LOG_BadFile reports a faulty file once per message.
 */
#include "engine/files/text_lines.h"

#include <mutex>
#include <unordered_set>

#include "base/format.h"
#include "base/numbers.h"
#include "engine/core/log.h"
#include "engine/core/text_helpers.h"

namespace {

bool IsBlank(char c) { return c == ' ' || c == '\t' || c == '\r' || c == 0; }

}  // namespace

// The added line break lets the loop in Next stop at the end of the text without a bounds check.
c_TextLines::c_TextLines(std::vector<u8> bytes) : text_(bytes.begin(), bytes.end()) { text_.push_back('\n'); }

bool c_TextLines::Next() {
  words_.clear();
  while (words_.empty() && position_ < text_.size()) {
    line_++;
    bool comment = false, inside = false;
    for (; text_[position_] != '\n'; position_++) {
      char& c = text_[position_];
      // Also ends a word directly before it: "a;b" gives "a".
      comment |= c == ';';
      if (comment || IsBlank(c)) {
        c = 0;
        inside = false;
        continue;
      }
      if (!inside) words_.push_back(&c);
      inside = true;
    }
    text_[position_++] = 0;
  }
  return !words_.empty();
}

bool c_TextLines::Is(size_t i, const char* word) const { return COM_TXT_strings_same(Word(i), word); }

bool c_TextLines::Number(size_t i, float* out) const {
  float value = 0;
  if (!FMT_ReadFloat(Word(i), &value) || !IsFinite(value)) return false;
  *out = value;
  return true;
}

bool c_TextLines::Number(size_t i, u32 limit, u32* out) const {
  i32 value = 0;
  if (!FMT_ReadInt(Word(i), &value) || value < 0 || static_cast<u32>(value) > limit) return false;
  *out = value;
  return true;
}

void LOG_BadFile(const char* path, const std::string& why) {
  static std::mutex mutex;
  static std::unordered_set<std::string> known;
  const std::string text = FMT_Text("%s: %s", path ? path : "", why);
  {
    std::lock_guard lock(mutex);
    // The reason is part of the text, so a second fault in the same file is still logged.
    if (!known.insert(text).second) return;
  }
  LG(LOG_WARNING, "%s", text);
}
