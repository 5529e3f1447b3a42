// Names that don't exist: told once, with the one that was meant or the file that has it.
#include "engine/script/compiler/unknown.h"

#include "engine/script/compiler/parser.h"

namespace {

constexpr std::string_view WORDS[] = {"if",      "else",   "while", "do",       "for",    "switch", "case",
                                      "default", "return", "break", "continue", "sizeof", "goto"};

// isalnum takes no negative values, which a plain char beyond ASCII may have.
bool IsPart(char c) { return isalnum(static_cast<u8>(c)) || c == '_'; }

}  // namespace

// Fields, parameters and what stands in functions belong to others; the names of an enum don't.
bool SCR_Declares(const std::string& text, const std::string& name) {
  // Counts round and curly brackets together: with "enum e { A }; int F(int x) { int y; }" the
  // names e, A and F are found, x and y are not.
  u32 depth = 0;
  bool in_enum = false;
  for (size_t at = 0; at < text.size();) {
    const char c = text[at];
    if (text.compare(at, 2, "//") == 0) {
      // Without a line end, find answers npos, which min turns into the end of the text.
      at = std::min(text.find('\n', at), text.size());
    } else if (text.compare(at, 2, "/*") == 0) {
      at = std::min(text.find("*/", at), text.size());
    } else if (IsPart(c)) {
      const size_t start = at;
      while (at < text.size() && IsPart(text[at])) at++;
      const std::string_view word = std::string_view(text).substr(start, at - start);
      if (word == name && (!depth || in_enum)) return true;
      if (!depth && word == "enum") in_enum = true;
    } else {
      if (c == ';' && !depth) in_enum = false;
      if (c == '(' || c == '{') depth++;
      // An extra closing bracket is passed over, as the unsigned depth would wrap below 0.
      if ((c == ')' || c == '}') && depth) depth--;
      at++;
    }
  }
  return false;
}

bool c_Parser::IsKnown(const std::string& name) const {
  return Find(name) || constants.count(name) || callables.count(name) || type_names.count(name) ||
         record_names.count(name) || std::find(std::begin(WORDS), std::end(WORDS), name) != std::end(WORDS);
}

// Types are not among these names; Unknown goes through them itself when a type is missing.
void c_Parser::LookAtNames(c_Nearest* nearest) const {
  for (const t_Scope& scope : scopes) {
    for (const auto& [name, var] : scope) nearest->Look(name);
  }
  for (const auto& [name, value] : constants) nearest->Look(name);
  for (const auto& [name, forms] : callables) nearest->Look(name);
}

void c_Parser::Unknown(const s_Token& name, const char* what) {
  // The name is noted even when names are lost already. Errors that are not told still count.
  if (!doubtful.insert(name.text).second || names_lost) {
    report.count++;
    return;
  }
  std::string text = "unknown " + std::string(what) + " '" + name.text + "'";
  if (const std::string file = where_known(name.text); !file.empty()) {
    // One missing #include explains many unknown names, so those that come after it are only
    // counted.
    names_lost = true;  // all that the file declares
    return report.Error(name, text + ": #include \"" + file + "\" is missing");
  }
  c_Nearest nearest(name.text);
  // Compared as a string_view, since two plain pointers would be compared by address.
  if (std::string_view(what) == "type") {
    for (const char* word : {"void", "char", "short", "int", "long", "float", "double", "BOOL", "unsigned", "const"})
      nearest.Look(word);
    for (const auto& [known, type] : type_names) nearest.Look(known);
    for (const auto& [known, type] : record_names) nearest.Look(known);
  } else {
    LookAtNames(&nearest);
  }
  report.Error(name, text + nearest.Question());
}

// A misspelt word at the beginning of a statement is read as what it was meant to be.
void c_Parser::MendWord(std::string_view only) {
  s_Token& word = list[at];
  if (word.what != e_Token::name || word.text.size() < 2 || IsKnown(word.text)) return;
  const s_Token& next = After(1);
  // Keywords are followed by one of these signs or by something that is no sign: "retrun 5" goes
  // on to be mended, "x = 5" is left alone.
  if (next.what == e_Token::sign && next.value != '(' && next.value != '{' && next.value != ';' && next.value != ':')
    return;
  if (next.what == e_Token::sign && next.value == '(' && After(2).what == e_Token::sign && After(2).value == ')')
    return;  // a call
  c_Nearest nearest(word.text);
  for (const std::string_view known : WORDS) nearest.Look(known);
  // With `only` given, no other keyword will do, even if it is nearer.
  if (nearest.Found().empty() || (!only.empty() && nearest.Found() != only)) return;
  report.Error(word, "unknown word '" + word.text + "'" + nearest.Question());
  // Changes the token in the list itself, so that whoever reads it next finds the keyword. The
  // message has to come first, as it quotes the old spelling.
  word.text = nearest.Found();
}
