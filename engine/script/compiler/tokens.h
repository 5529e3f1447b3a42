// Source texts as tokens: includes read, names replaced, conditions decided.
#pragma once

#include <deque>
#include <map>
#include <set>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "base/types.h"

enum class e_Token : u8 { end, name, whole, real, character, text, wide, sign };

// An operator or separator of up to three characters as one number.
constexpr u32 Sign(std::string_view s) {
  u32 code = 0;
  for (const char c : s) code = code << 8 | static_cast<u8>(c);
  return code;
}

struct s_Token {
  e_Token what = e_Token::end;
  bool is_unsigned = false;
  u16 file = 0;
  u32 line = 0;
  u32 column = 0;
  u32 behind = 0;    // the column after it
  u32 value = 0;     // number, bits of a real one, or sign
  std::string text;  // name, or the bytes of a text
};

struct s_SourceText {
  std::string name;
  std::string text;
  std::set<std::string> left_out = {};  // names that bring further lines of it once they are defined
};

// Thrown after an error has been noted; whoever can go on behind it catches it.
struct s_CompileError {};

// One mistake is told once: a line has one error, and a name that is unknown is so only the first time.
class c_Report {
 public:
  const std::deque<s_SourceText>* sources = nullptr;
  std::string errors;
  std::string warnings;
  u32 count = 0;  // also of those that are not told

  void Error(const s_Token& at, const std::string& text);
  void Warn(const s_Token& at, const std::string& text);
  [[noreturn]] void Stop(const s_Token& at, const std::string& text) {
    Error(at, text);
    throw s_CompileError{};
  }
  // Stops without a message, for what only follows from an error that has been told.
  [[noreturn]] void StopQuietly() {
    count++;
    throw s_CompileError{};
  }
  bool IsFull() const { return told >= MOST_TOLD || count > MOST_ERRORS; }

 private:
  static constexpr u32 MOST_TOLD = 20, MOST_ERRORS = 10000;
  u32 told = 0;
  std::set<std::pair<u16, u32>> lines;
  std::string Place(const s_Token& at, const std::string& text) const;
};

class c_Tokens {
 public:
  using t_Read = bool (*)(const std::string& path, std::string* text);

  c_Tokens(c_Report& r, t_Read reader, std::string folder)
      : report(r), read(reader), include_folder(std::move(folder)) {}

  // Appends the tokens of a text; names given with #define stay known for the next one.
  void Add(const std::string& name, const std::string& text);
  std::vector<s_Token> list;
  std::deque<s_SourceText> sources;
  u32 stack = 0;            // from #pragma stack, 0 without
  bool names_lost = false;  // with an included file or a declaration that could not be read

 private:
  struct s_Condition {
    bool taken;
    bool outer;
    bool has_else;
    s_Token at;
    std::string unknown;  // its name, unless that was defined
  };
  struct s_Cursor {
    const std::string* text;
    size_t at = 0;
    size_t line_start = 0;
    u16 file = 0;
    u32 line = 1;
    bool fresh = true;                    // nothing but blanks on this line yet
    std::set<std::string> left_out = {};  // as in s_SourceText

    u32 Column() const { return static_cast<u32>(at - line_start + 1); }
    void NextLine() {  // `at` stands on the end of this one
      at++;
      line++;
      line_start = at;
    }
  };

  c_Report& report;
  t_Read read;
  std::string include_folder;
  std::map<std::string, std::vector<s_Token>> defined;
  std::vector<s_Condition> conditions;
  std::set<std::string> replacing;
  u32 depth = 0;

  bool Active() const { return conditions.empty() || (conditions.back().taken && conditions.back().outer); }
  [[noreturn]] void Stop(const s_Token& at, const std::string& text);
  void Put(const s_Token& token);
  void File(u16 file);
  void Directive(s_Cursor& c);
  void Include(s_Cursor& c, const s_Token& at);
  void Define(s_Cursor& c);
  void Condition(const std::string& word, const s_Token& at, s_Cursor& c);
  s_Token Next(s_Cursor& c, bool same_line);
  bool SkipBlanks(s_Cursor& c, bool same_line);
  void SkipComment(s_Cursor& c);
  void Number(s_Cursor& c, s_Token& token);
  void Quoted(s_Cursor& c, s_Token& token, char quote);
  u8 Escape(s_Cursor& c, const s_Token& token);
  void OperatorSign(s_Cursor& c, s_Token& token);
};
