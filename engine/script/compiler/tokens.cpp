/*
 * Cuts source texts into one flat list of tokens for the parser and gathers the messages about
 * them. Add takes a text and File runs through it: Next cuts off a token, Directive handles lines
 * that begin with '#', and Put appends the rest, with defined names replaced. An #include calls
 * File again, so the tokens of a header land where it is named. Definitions carry over from text
 * to text, so the order of Add counts. Errors are thrown to File, which goes on behind them.
 */
#include "engine/script/compiler/tokens.h"

#include <algorithm>
#include <bit>
#include <charconv>
#include <cstring>
#include <utility>

#include "base/format.h"

namespace {

bool IsName(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_'; }
bool IsDigit(char c) { return c >= '0' && c <= '9'; }

std::string FolderOf(const std::string& path) {
  const size_t slash = path.find_last_of("\\/");
  return slash == path.npos ? "" : path.substr(0, slash + 1);
}

// Longest first.
constexpr std::string_view SIGNS[] = {"<<=", ">>=", "...", "->", "++", "--", "<<", ">>", "<=", ">=", "==",
                                      "!=",  "&&",  "||",  "+=", "-=", "*=", "/=", "%=", "&=", "|=", "^="};

}  // namespace

std::string c_Report::Place(const s_Token& at, const std::string& text) const {
  if (!sources || at.file >= sources->size()) return text + "\n";
  const s_SourceText& source = (*sources)[at.file];
  std::string out = FMT_Text("%s(%u,%u): %s\n", source.name, at.line, at.column, text);
  size_t start = 0;
  for (u32 n = 1; n < at.line && start != source.text.npos; n++) {
    start = source.text.find('\n', start);
    if (start != source.text.npos) start++;
  }
  // A place without a line, or behind the last one, is told without quoting the source.
  if (!at.line || start >= source.text.size()) return out;
  std::string line = source.text.substr(start, source.text.find_first_of("\r\n", start) - start);
  out += "    " + line + "\n    ";
  line.resize(std::min<size_t>(line.size(), at.column - 1));
  // Tabs are kept as tabs, so the mark stands under its column however wide they are shown. For
  // column 5 four characters come before it.
  for (const char c : line) out += c == '\t' ? '\t' : ' ';
  return out + "^\n";
}

void c_Report::Error(const s_Token& at, const std::string& text) {
  // Counts every error, also those not told, because others compare this number to see whether
  // something failed.
  count++;
  // One message for each line is enough: further errors in it are mostly consequences of the
  // first.
  if (told >= MOST_TOLD || !lines.insert({at.file, at.line}).second) return;
  told++;
  errors += Place(at, text);
}

// Leaves count alone, so a warning doesn't make a program fail.
void c_Report::Warn(const s_Token& at, const std::string& text) { warnings += Place(at, text); }

// Text that a condition leaves out may hold anything.
void c_Tokens::Stop(const s_Token& at, const std::string& text) {
  // In a part that is left out the error is not told, but it is thrown all the same, as the caller
  // can't go on.
  if (Active()) report.Error(at, text);
  throw s_CompileError{};
}

void c_Tokens::Add(const std::string& name, const std::string& text) {
  // Each Add leaves one end token behind; removing the older one keeps a single end for the whole
  // list.
  if (!list.empty()) list.pop_back();  // the end of the text before
  const auto file = static_cast<u16>(sources.size());
  sources.push_back({name, text});
  File(file);
  if (!conditions.empty()) report.Error(conditions.back().at, "#endif is missing");
  // An open condition must not reach into the next text.
  conditions.clear();
  s_Token end;
  end.file = file;
  end.line = static_cast<u32>(std::count(text.begin(), text.end(), '\n')) + 1;
  end.column = 1;
  list.push_back(end);
}

void c_Tokens::File(u16 file) {
  s_Cursor c;
  c.text = &sources[file].text;
  c.file = file;
  if (c.text->starts_with("\xef\xbb\xbf")) c.at = c.line_start = 3;  // a byte order mark
  while (!report.IsFull()) {  // or headers that include each other would go on and on
    // Inside the loop, so an error costs a token or a directive and not the text. Whatever throws
    // has moved the cursor before, so the loop gets on.
    try {
      const s_Token token = Next(c, false);
      if (token.what == e_Token::end) break;
      if (token.what == e_Token::sign && token.value == '#') {
        Directive(c);
      } else if (Active()) {
        Put(token);
      }
    } catch (const s_CompileError&) {}
  }
  // What has been defined in it meanwhile, as a default, is no reason to read it again.
  std::erase_if(c.left_out, [this](const auto& name) { return defined.count(name) != 0; });
  sources[file].left_out = std::move(c.left_out);
}

// Names given with #define are replaced here, except inside their own replacement.
void c_Tokens::Put(const s_Token& token) {
  const auto known = token.what == e_Token::name ? defined.find(token.text) : defined.end();
  if (known == defined.end() || replacing.count(token.text)) {
    list.push_back(token);
    return;
  }
  if (list.size() > 1'000'000) Stop(token, "too much text after replacing names");
  // With `#define a b` and `#define b a`, an `a` becomes `b` and then `a` again, which is in this
  // set and stays as it is.
  replacing.insert(token.text);
  // Works on copies that get the place of the replaced name, so errors point to where it is used
  // and not to its #define.
  for (s_Token part : known->second) {
    part.file = token.file;
    part.line = token.line;
    part.column = token.column;
    part.behind = token.behind;
    Put(part);
  }
  replacing.erase(token.text);
}

void c_Tokens::Directive(s_Cursor& c) {
  const s_Token word = Next(c, true);
  // Followed in parts left out too, or the #endif of an inner condition would close the outer one.
  if (word.text == "ifdef" || word.text == "ifndef" || word.text == "else" || word.text == "endif") {
    Condition(word.text, word, c);
  } else if (!Active()) {
    // skipped with the rest
  } else if (word.text == "include") {
    Include(c, word);
    return;
  } else if (word.text == "define") {
    // Reads its line to the end itself, so there is nothing left to skip.
    Define(c);
    return;
  } else if (word.text == "pragma") {
    if (Next(c, true).text == "stack") {
      const s_Token size = Next(c, true);
      if (size.what != e_Token::whole) Stop(size, "#pragma stack needs a number of bytes");
      stack = size.value;
    }
  } else {
    report.Error(word, "unknown directive '#" + word.text + "'");
  }
  // With same_line set, Next answers an end token at the line's end.
  while (Next(c, true).what != e_Token::end) {}
}

void c_Tokens::Condition(const std::string& word, const s_Token& at, s_Cursor& c) {
  if (word == "ifdef" || word == "ifndef") {
    const std::string name = Next(c, true).text;
    const bool known = defined.count(name) != 0;
    // Remembered because the text would yield more once this name is defined; Include then reads
    // it again.
    if (!known && word == "ifdef" && Active()) c.left_out.insert(name);
    // The first value is whether this part counts: for #ifdef when the name is known, for #ifndef
    // when it is not. The second keeps whether the text around it counts.
    conditions.push_back({known == (word == "ifdef"), Active(), false, at, known ? "" : name});
    return;
  }
  if (conditions.empty()) Stop(at, "#" + word + " without #ifdef");
  if (word == "endif") {
    conditions.pop_back();
    return;
  }
  if (conditions.back().has_else) Stop(at, "second #else");
  // The first part was active, so the #else part is the one left out. Behind an #ifndef with an
  // unknown name, a later definition would bring it in.
  if (Active()) c.left_out.insert(conditions.back().unknown);
  conditions.back().has_else = true;
  conditions.back().taken = !conditions.back().taken;
}

void c_Tokens::Include(s_Cursor& c, const s_Token& at) {
  const s_Token name = Next(c, true);
  if (name.what != e_Token::text) Stop(name, "#include needs a name in quotes");
  const std::string file = name.text.c_str(), bare = file.substr(file.find_last_of("\\/") + 1);
  const std::string shared = include_folder.empty() ? "" : include_folder + "\\";
  std::string path, text;
  // Sets path at each try, so it ends as the place where the file was found.
  const auto reads = [&](const std::string& place) { return read(path = place, &text); };
  // A shared header is also found by a script that names another folder for it.
  if (!reads(FolderOf(sources[c.file].name) + file) && !reads(shared + file) && !reads(shared + bare)) {
    names_lost = true;
    Stop(name, "file '" + file + "' not found");
  }
  if (depth >= 32) Stop(at, "files include each other: is a '}' missing before?");
  bool is_there = false, has_more = false;
  for (s_SourceText& known : sources) {
    // Compared by content, so a header reached by two paths counts as one.
    if (known.text != text) continue;
    is_there = true;
    // The names are removed when they are found defined, so each causes only one more reading. All
    // sources are gone through for that, without stopping at the first hit.
    has_more |= std::erase_if(known.left_out, [this](const auto& name) { return defined.count(name) != 0; }) > 0;
  }
  sources.push_back({path, std::move(text)});
  // Headers have headers in them. A list of values, which stands in brackets, may be wanted several times.
  i32 open = 0;
  for (const s_Token& t : list)
    if (t.what == e_Token::sign) open += (t.value == '{') - (t.value == '}');
  if (is_there && !has_more && !open) return;
  depth++;
  File(static_cast<u16>(sources.size() - 1));
  depth--;
}

void c_Tokens::Define(s_Cursor& c) {
  const s_Token name = Next(c, true);
  if (name.what != e_Token::name) Stop(name, "#define needs a name");
  // Only a bracket right behind the name means arguments; in `#define A (1)` the blank makes it
  // part of the value.
  if (c.at < c.text->size() && (*c.text)[c.at] == '(') Stop(name, "#define takes no arguments");
  std::vector<s_Token> value;
  // Stored without replacing names, which happens on use, so a value may hold names that are
  // defined later.
  for (s_Token t = Next(c, true); t.what != e_Token::end; t = Next(c, true)) value.push_back(t);
  const auto same = [](const s_Token& a, const s_Token& b) {
    return a.what == b.what && a.value == b.value && a.text == b.text;
  };
  const auto known = defined.find(name.text);
  // The same definition again is allowed, since a header can be read more than once.
  if (known != defined.end() &&
      !std::equal(value.begin(), value.end(), known->second.begin(), known->second.end(), same)) {
    Stop(name, "'" + name.text + "' is defined already, as something else");
  }
  defined[name.text] = std::move(value);
}

// Goes on behind a comment that lasts until */.
void c_Tokens::SkipComment(s_Cursor& c) {
  const std::string& t = *c.text;
  const size_t end = t.find("*/", c.at + 2);
  if (end == t.npos) {
    s_Token at;
    at.file = c.file;
    at.line = c.line;
    at.column = c.Column();
    // Nothing behind an open comment can be read, so the cursor goes to the end, where File stops.
    c.at = t.size();
    Stop(at, "comment without end");
  }
  while (c.at < end) {
    if (t[c.at] == '\n')
      c.NextLine();
    else
      c.at++;
  }
  c.at = end + 2;
}

// False at the end of the text, or of the line when that is all we look at.
bool c_Tokens::SkipBlanks(s_Cursor& c, bool same_line) {
  const std::string& t = *c.text;
  while (c.at < t.size()) {
    const char ch = t[c.at];
    if (ch == '\n') {
      // The line break is not taken, so asking again gives the same answer, and the next ordinary
      // call still sees that a line begins.
      if (same_line) return false;
      c.NextLine();
      c.fresh = true;
    } else if (ch == ' ' || ch == '\t' || ch == '\r' || ch == '\f' || ch == 0x1a) {
      c.at++;
    } else if (ch == '\\' && (t.compare(c.at, 2, "\\\n") == 0 || t.compare(c.at, 3, "\\\r\n") == 0)) {
      // A backslash at the line's end joins the next line to this one: a #define goes on there,
      // and a '#' there starts no directive.
      c.at = t.find('\n', c.at);
      c.NextLine();
    } else if (t.compare(c.at, 2, "//") == 0) {
      // Stops before the line break, which still has to end a directive.
      c.at = std::min(t.find('\n', c.at), t.size());
    } else if (t.compare(c.at, 2, "/*") == 0) {
      SkipComment(c);
    } else {
      return true;
    }
  }
  return false;
}

s_Token c_Tokens::Next(s_Cursor& c, bool same_line) {
  const bool more = SkipBlanks(c, same_line);
  s_Token token;
  token.file = c.file;
  token.line = c.line;
  token.column = c.Column();
  if (!more) return token;
  const std::string& t = *c.text;
  const char ch = t[c.at];
  // Any token uses this up, so a '#' is a directive only as the first token of its line.
  const bool fresh = std::exchange(c.fresh, false);
  // A point begins a number only with a digit behind it: `.5` is one, `.x` is a sign and a name.
  if (IsDigit(ch) || (ch == '.' && c.at + 1 < t.size() && IsDigit(t[c.at + 1]))) {
    Number(c, token);
  } else if (ch == '"' || ch == '\'') {
    Quoted(c, token, ch);
  } else if (ch == 'L' && c.at + 1 < t.size() && (t[c.at + 1] == '"' || t[c.at + 1] == '\'')) {
    c.at++;
    Quoted(c, token, t[c.at]);
    // Only texts become wide; a single character with an L stays a plain one.
    if (token.what == e_Token::text) token.what = e_Token::wide;
  } else if (IsName(ch)) {
    const size_t start = c.at;
    while (c.at < t.size() && IsName(t[c.at])) c.at++;
    token.what = e_Token::name;
    token.text = t.substr(start, c.at - start);
  } else if (ch == '#' && fresh) {
    token.what = e_Token::sign;
    token.value = '#';
    c.at++;
  } else {
    OperatorSign(c, token);
  }
  token.behind = c.Column();
  return token;
}

static bool IsHex(std::string_view number) {
  // Setting the bit 0x20 makes an X small. A bare `0x` is too short to count, is read as 0 and
  // then refused for the x left over.
  return number.size() > 2 && number[0] == '0' && (number[1] | 0x20) == 'x';
}

// These two answer where the number ends; null when it is out of range.
static const char* ReadReal(std::string_view number, s_Token* token) {
  const char* const end = number.data() + number.size();
  float value = 0;
  const auto result = std::from_chars(number.data(), end, value);
  if (result.ec != std::errc()) return nullptr;
  token->what = e_Token::real;
  // The bits of the float are kept, not its rounded value: 1.0 becomes 0x3f800000.
  token->value = std::bit_cast<u32>(value);
  return result.ptr + (result.ptr < end && (*result.ptr | 0x20) == 'f');
}

static const char* ReadWhole(std::string_view number, bool hex, s_Token* token) {
  const char* const end = number.data() + number.size();
  // A leading zero before another digit means octal: 010 is 8, and 08 stops at the 8 and is
  // refused as no number.
  const bool octal = !hex && number.size() > 1 && number[0] == '0' && IsDigit(number[1]);
  const auto result = std::from_chars(number.data() + (hex ? 2 : 0), end, token->value, hex ? 16 : octal ? 8 : 10);
  if (result.ec != std::errc()) return nullptr;
  token->what = e_Token::whole;
  // What doesn't fit into a signed number is unsigned without a suffix: 2147483648 is, 2147483647
  // is not.
  token->is_unsigned = token->value > 0x7fffffff;
  const char* rest = result.ptr;
  for (; rest < end && ((*rest | 0x20) == 'u' || (*rest | 0x20) == 'l'); rest++)
    if ((*rest | 0x20) == 'u') token->is_unsigned = true;
  return rest;
}

// Letters, digits and points, and the sign of an exponent.
static std::string_view TakeNumber(const std::string& text, size_t* at) {
  const size_t start = *at;
  const bool hex = IsHex(std::string_view(text).substr(start));
  // In `1e-3` the minus belongs to the number; in `0x1e-3` the e is a digit, so the number ends
  // before the minus.
  const auto is_exponent = [&](size_t i) { return !hex && i > start && (text[i - 1] | 0x20) == 'e'; };
  while (*at < text.size()) {
    const char c = text[*at];
    const bool is_sign = c == '+' || c == '-';
    if (!IsName(c) && c != '.' && !(is_sign && is_exponent(*at))) break;
    (*at)++;
  }
  return std::string_view(text).substr(start, *at - start);
}

void c_Tokens::Number(s_Cursor& c, s_Token& token) {
  const std::string_view all = TakeNumber(*c.text, &c.at);
  const bool hex = IsHex(all);
  const bool real = !hex && all.find_first_of(".eE") != all.npos;
  const char* const rest = real ? ReadReal(all, &token) : ReadWhole(all, hex, &token);
  if (!rest) Stop(token, "number '" + std::string(all) + "' is out of range");
  // TakeNumber also takes letters that don't belong, so `12ab` is one wrong number and not a
  // number and a name.
  if (rest != all.data() + all.size()) Stop(token, "'" + std::string(all) + "' is no number");
}

u8 c_Tokens::Escape(s_Cursor& c, const s_Token& token) {
  const std::string& t = *c.text;
  const char ch = c.at < t.size() ? t[c.at++] : '\0';
  constexpr std::string_view FROM = "abfnrtv\\'\"?";
  constexpr std::string_view TO = "\a\b\f\n\r\t\v\\'\"?";
  // The two strings match by position: n is at index 3 in both, and gives a line break.
  if (const size_t known = FROM.find(ch); ch && known != FROM.npos) return static_cast<u8>(TO[known]);
  const bool hex = ch == 'x';
  if (!hex && (ch < '0' || ch > '7')) Stop(token, FMT_Text("unknown '\\%c' in a text", ch));
  // The first octal digit has been taken already and is part of the number.
  if (!hex) c.at--;
  const char* start = t.data() + c.at;
  u32 value = 0;
  const auto result = std::from_chars(start, std::min(start + (hex ? 2 : 3), t.data() + t.size()), value, hex ? 16 : 8);
  // Three octal digits can exceed a byte: `\101` is 65, but `\777` is 511 and refused.
  if (result.ec != std::errc() || value > 255) Stop(token, "bad character number in a text");
  c.at += static_cast<size_t>(result.ptr - start);
  return static_cast<u8>(value);
}

void c_Tokens::Quoted(s_Cursor& c, s_Token& token, char quote) {
  const std::string& t = *c.text;
  const size_t start = ++c.at;
  while (c.at < t.size() && t[c.at] != quote && t[c.at] != '\n') {
    const char ch = t[c.at++];
    token.text += ch == '\\' ? static_cast<char>(Escape(c, token)) : ch;
  }
  if (c.at < t.size() && t[c.at] == quote) {
    c.at++;
  } else {  // the signs at the line's end are taken for the script's own
    // Told but not thrown. The cursor then goes back over closing signs, so in `Say("hi);` the
    // bracket and the semicolon still end the call.
    if (Active()) report.Error(token, "text without its closing quote");
    while (c.at > start && strchr(" \t\r);,:{}", t[c.at - 1])) c.at--;
    // Length one, so that an open single quote passes the check below and is not told of twice.
    token.text.resize(1);
  }
  token.what = quote == '"' ? e_Token::text : e_Token::character;
  if (quote == '"') return;
  if (token.text.size() != 1) Stop(token, "one character belongs between single quotes");
  // The sign is extended: '\xff' becomes 0xffffffff, which is -1, while 'A' is 65.
  token.value = static_cast<u32>(static_cast<i8>(token.text[0]));
}

void c_Tokens::OperatorSign(s_Cursor& c, s_Token& token) {
  const std::string& t = *c.text;
  std::string_view found(&t[c.at], 1);
  for (const std::string_view sign : SIGNS) {
    // The first match wins, so `<<=` has to be tried before `<<`, or it would fall into two signs.
    if (t.compare(c.at, sign.size(), sign) == 0) {
      found = sign;
      break;
    }
  }
  constexpr std::string_view SINGLE = "+-*/%&|^~!<>=?:;,.()[]{}";
  if (found.size() == 1 && SINGLE.find(found[0]) == SINGLE.npos) {
    // Moved on before the error is thrown, or File would meet the same character without end.
    c.at++;
    Stop(token, FMT_Text("character '%c' does not belong here", found[0]));
  }
  c.at += found.size();
  token.what = e_Token::sign;
  token.value = Sign(found);
}
