// Statements of a text model: words separated by blanks, one statement a line, names with blanks in double quotes.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/format.h"
#include "base/math.h"
#include "base/types.h"
#include "engine/core/utf8.h"

class c_ModelText {
 public:
  explicit c_ModelText(std::string_view text) : rest_(TXT_SkipMark(text)) {}

  // Goes to the next line that holds something; false at the end and after a failure.
  bool NextStatement();

  // Words of the statement, in order. What is missing or wrong fails and gives nothing.
  bool More() const { return next_ < words_.size(); }
  std::string_view Word();
  bool Take(std::string_view word);  // true and passed when it is the next one
  void Unexpected();                 // fails at the next one, which is none of those that could be taken
  bool NumberFollows() const;
  float Number();
  c_Vector3 Vector();
  u64 Whole(u64 limit);  // decimal or 0x..., at most `limit`

  template <class... A>
  void Fail(const char* fmt, const A&... args) {
    if (error_.empty()) error_ = FMT_Text(fmt, args...);  // the first fault is the one to mend
  }
  bool Failed() const { return !error_.empty(); }
  bool LacksWords() const { return lacks_words_; }  // that is why it has failed
  void Forgive() {                                  // the next statements are read all the same
    error_.clear();
    lacks_words_ = false;
  }
  const std::string& Error() const { return error_; }
  u32 Line() const { return line_; }

 private:
  bool Split(std::string_view line);

  std::string_view rest_;
  std::vector<std::string_view> words_;
  size_t next_ = 0;
  std::vector<std::string_view> refused_;  // what could have stood there
  u32 line_ = 0;
  bool lacks_words_ = false;
  std::string error_;
};
