// Our small hand-written data files: one statement a line, words separated by blanks, ';' starts a comment.
#pragma once
#include <string>
#include <vector>

#include "base/types.h"

class c_TextLines {
 public:
  explicit c_TextLines(std::vector<u8> bytes);
  bool Next();  // goes to the next line that holds a word
  size_t Count() const { return words_.size(); }
  const char* Word(size_t i) const { return i < words_.size() ? words_[i] : ""; }
  bool Is(size_t i, const char* word) const;         // without case
  bool Number(size_t i, float* out) const;           // false and unchanged when the word is no number
  bool Number(size_t i, u32 limit, u32* out) const;  // whole, 0..limit
  u32 Line() const { return line_; }

 private:
  std::vector<char> text_;  // zeros end its words
  size_t position_ = 0;
  u32 line_ = 0;
  std::vector<const char*> words_;
};

// A missing or broken data file: one line in the log, however often somebody asks for it.
void LOG_BadFile(const char* path, const std::string& why);
