/*
 * Cuts a text into lines and lines into words, which a caller then takes one by one. NextStatement
 * loads the next line that holds a word; Word and Take move through it, and the number readers
 * build on Word. The words are views, so the text must outlive the reader. The first failure stops
 * NextStatement until Forgive is called.
 */
#include "engine/scene/model_text.h"

#include <charconv>

#include "base/nearest.h"

constexpr float LARGEST = 1e9f;  // squares of lengths still fit into a float

static bool IsBlank(char c) { return c == ' ' || c == '\t' || c == '\r'; }

bool c_ModelText::Split(std::string_view line) {
  words_.clear();
  refused_.clear();
  next_ = 0;
  for (size_t i = 0; i < line.size();) {
    if (IsBlank(line[i])) {
      i++;
      continue;
    }
    // Ends a word too: "box;old" gives just "box". Inside quotation marks it is an ordinary
    // letter.
    if (line[i] == ';') break;
    if (line[i] == '"') {
      const size_t end = line.find('"', i + 1);
      if (end == line.npos) {
        Fail("a text has no closing quotation mark");
        return false;
      }
      words_.push_back(line.substr(i + 1, end - i - 1));
      i = end + 1;
      continue;
    }
    const size_t start = i;
    while (i < line.size() && !IsBlank(line[i]) && line[i] != ';') i++;
    words_.push_back(line.substr(start, i - start));
  }
  return !words_.empty();
}

bool c_ModelText::NextStatement() {
  while (!rest_.empty() && !Failed()) {
    const size_t end = rest_.find('\n');
    const std::string_view line = rest_.substr(0, end);
    rest_.remove_prefix(end == rest_.npos ? rest_.size() : end + 1);
    line_++;
    // False for a blank line as well as for a fault; the loop condition tells them apart.
    if (Split(line)) return true;
  }
  return false;
}

std::string_view c_ModelText::Word() {
  refused_.clear();
  if (More()) return words_[next_++];
  // Must come before Fail: only a first failure may set it, so that LacksWords speaks of the error
  // kept.
  lacks_words_ |= !Failed();
  Fail("something is missing at the end of the line");
  return {};
}

bool c_ModelText::Take(std::string_view word) {
  if (!More()) return false;
  if (words_[next_] != word) {
    // Gathers until a word is taken, so Unexpected can suggest the nearest one that was tried
    // here.
    refused_.push_back(word);
    return false;
  }
  next_++;
  refused_.clear();
  return true;
}

void c_ModelText::Unexpected() {
  c_Nearest nearest(words_[next_]);
  for (const std::string_view word : refused_) nearest.Look(word);
  Fail("\"%s\" has no place here%s", std::string(words_[next_]), nearest.Question());
}

static bool ReadNumber(std::string_view word, float* out) {
  const char* end = word.data() + word.size();
  const auto [stop, fault] = std::from_chars(word.data(), end, *out);
  // The whole word must be used up: "1.5x" fails. "inf" and "nan" can be parsed, but the
  // comparison turns them down.
  return fault == std::errc() && stop == end && std::fabs(*out) <= LARGEST;
}

bool c_ModelText::NumberFollows() const {
  float ignored;
  return More() && ReadNumber(words_[next_], &ignored);
}

float c_ModelText::Number() {
  float v = 0;
  const std::string_view word = Word();
  if (Failed() || ReadNumber(word, &v)) return v;
  Fail("\"%s\" is no number", std::string(word));
  return 0;
}

c_Vector3 c_ModelText::Vector() {
  c_Vector3 v;
  for (int i = 0; i < 3; i++) v[i] = Number();
  return v;
}

u64 c_ModelText::Whole(u64 limit) {
  std::string_view word = Word();
  if (Failed()) return 0;
  // "0x1F" is read from its third letter in base 16 and gives 31; "0x" alone and "-1" fail.
  const bool hex = word.starts_with("0x");
  const char* start = word.data() + (hex ? 2 : 0);
  const char* end = word.data() + word.size();
  u64 v = 0;
  const auto [stop, fault] = std::from_chars(start, end, v, hex ? 16 : 10);
  if (fault == std::errc() && stop == end && v <= limit) return v;
  Fail("\"%s\" is no whole number from 0 to %u", std::string(word), limit);
  return 0;
}
