/*
 * Walks once through the tokens of a script and copies them to a second list, adding, swapping or
 * dropping brackets that don't match. A stack of open brackets refers to that list by index, so a
 * bracket already copied can still change its kind. Counts over the whole script, taken
 * beforehand, steer the rules for curly brackets, while line breaks and columns tell where a mend
 * goes. The caller's list is replaced when the walk is over.
 */
#include "engine/script/compiler/brackets.h"

#include <algorithm>

namespace {

bool IsSign(const s_Token& t, char sign) { return t.what == e_Token::sign && t.value == static_cast<u32>(sign); }
bool IsWord(const s_Token& t, std::string_view word) { return t.what == e_Token::name && t.text == word; }
// Tokens of two files can have the same line number, so the file has to match as well.
bool SameLine(const s_Token& a, const s_Token& b) { return a.line == b.line && a.file == b.file; }

class c_Mender {
 public:
  c_Mender(c_Report& r, const std::vector<s_Token>& tokens) : report(r), list(tokens) {
    for (const s_Token& t : list) {
      too_many += IsSign(t, '{') - IsSign(t, '}');
      round_too_many += IsSign(t, '(') - IsSign(t, ')');
    }
  }

  bool declaration_lost = false;
  std::vector<s_Token> Mend() {
    for (const s_Token& t : list) {
      if (t.what == e_Token::end)
        End(t);
      else
        Take(t);
    }
    // Moving empties `out`, so a mender serves for one run.
    return std::move(out);
  }

 private:
  struct s_Open {
    char sign;
    size_t at;           // in `out`
    // Column of the first token in that line, not of the bracket itself.
    u32 indent;          // of its line
    u32 parts_left = 0;  // semicolons that a loop still has
  };

  c_Report& report;
  const std::vector<s_Token>& list;
  std::vector<s_Token> out;
  std::vector<s_Open> open;
  // Starts as the count over the whole script and is adjusted as curly brackets are mended. With
  // one { too many it is 1; once the } is added it is 0 and LookAtLayout no longer acts.
  i32 too_many = 0;        // more { than }
  // Unlike too_many this keeps its first value. Square brackets are not counted.
  i32 round_too_many = 0;  // more ( than )
  u32 indent = 1;

  static char Closing(char sign) { return sign == '(' ? ')' : sign == '[' ? ']' : '}'; }
  bool IsRoundOpen() const { return !open.empty() && open.back().sign != '{'; }
  bool IsBlockOpen() const { return !open.empty() && open.back().sign == '{'; }

  s_Token Made(char sign, s_Token place) const {
    place.what = e_Token::sign;
    place.value = static_cast<u32>(sign);
    place.text.clear();
    return place;
  }
  // Needs a token in `out`. That holds while a bracket is open, since the bracket itself is there.
  s_Token BehindLast() const {
    s_Token place = out.back();
    place.column = place.behind;
    return place;
  }

  // Closes the bracket that was opened last, before the next token.
  void Close() {
    out.push_back(Made(Closing(open.back().sign), BehindLast()));
    open.pop_back();
  }
  void CloseRound() {
    while (IsRoundOpen()) {
      report.Error(BehindLast(), std::string("'") + Closing(open.back().sign) + "' is missing here");
      Close();
    }
  }
  void CloseBlock() {
    report.Error(out[open.back().at], "the block that begins here has no end");
    Close();
    too_many--;
  }
  void Push(char sign, const s_Token& t) {
    // The index is taken before the token is copied, so it is that of the bracket itself.
    s_Open o{sign, out.size(), indent};
    if (sign == '(' && !out.empty() && IsWord(out.back(), "for")) o.parts_left = 2;
    open.push_back(o);
    out.push_back(t);
  }

  void Take(const s_Token& t) {
    const bool fresh = out.empty() || !SameLine(out.back(), t);
    if (fresh) {
      indent = t.column;
      LookAtLayout(t);
      // In "if (Ready(a)" with "Go();" on the next line, the ) closed the inner bracket only. A
      // name that begins a line behind a ) therefore closes what is still open.
      if (t.what == e_Token::name && round_too_many > 0 && IsRoundOpen() && IsSign(out.back(), ')')) CloseRound();
    }
    if (t.what != e_Token::sign) {
      out.push_back(t);
      return;
    }
    switch (t.value) {
      case '(':
      case '[':
        return Push(static_cast<char>(t.value), t);
      case '{':
        // With a { too many, "Foo(Bar{a" has its { read as (. Behind a ) it stays a block, as in
        // "if (Ready() {", where the round bracket is closed instead.
        if (IsRoundOpen() && too_many > 0 && SameLine(out[open.back().at], t) && !IsSign(out.back(), ')')) {
          report.Error(t, "'(' belongs here");
          too_many--;
          return Push('(', Made('(', t));
        }
        if (!IsRoundOpen() || !BecomesBlock(&open.back())) CloseRound();
        return Push('{', t);
      case ';':
        return Semicolon(t);
      case ')':
      case ']':
        return CloseWithRound(t, fresh);
      case '}':
        return CloseWithCurly(t, fresh);
      default:
        break;
    }
    out.push_back(t);
  }

  // Where curly brackets don't add up, the layout tells which block was meant to end.
  void LookAtLayout(const s_Token& t) {
    if (too_many <= 0 || IsSign(t, '{') || IsWord(t, "case") || IsWord(t, "default")) return;
    const bool ends = IsSign(t, '}') || IsSign(t, ')');
    while (too_many > 0 && !open.empty()) {
      const auto block = std::find_if(open.rbegin(), open.rend(), [](const s_Open& o) { return o.sign == '{'; });
      // A closing bracket in the column of the block's line still belongs to that block, any other
      // token there is already outside. For a block at column 5, a name at column 5 ends it but a
      // } only does so from column 4 down.
      if (block == open.rend() || (ends ? t.column >= block->indent : t.column > block->indent)) return;
      CloseRound();
      CloseBlock();
    }
  }

  void Semicolon(const s_Token& t) {
    while (IsRoundOpen()) {
      s_Open& o = open.back();
      // "for (i = 0; i < n; i++)" uses up both parts, 2 to 1 to 0. Any further semicolon means
      // that the bracket was never closed.
      if (o.parts_left) {
        o.parts_left--;
        break;
      }
      if (BecomesBlock(&o)) break;
      CloseRound();
    }
    out.push_back(t);
  }

  // A round bracket at the end of its line in place of the one that opens a block.
  bool BecomesBlock(s_Open* o) {
    // While the bracket is still the last token in `out` it is compared with itself, which counts
    // as the same line, so nothing changes before a token of a later line has been copied.
    if (too_many >= 0 || o->sign != '(' || SameLine(out[o->at], out[std::min(o->at + 1, out.size() - 1)])) return false;
    report.Error(out[o->at], "'{' belongs here");
    out[o->at].value = '{';
    o->sign = '{';
    too_many++;
    return true;
  }

  void CloseWithRound(const s_Token& t, bool fresh) {
    const char sign = static_cast<char>(t.value);
    if (IsRoundOpen() && Closing(open.back().sign) == sign) {
      open.pop_back();
      out.push_back(t);
    } else if (IsRoundOpen()) {
      // In "[(1]" the ] fits the bracket one further out, so a ) is added and both are closed. In
      // "(1]" nothing further out fits, so the ) takes the place of the ].
      const bool one_missing = open.size() > 1 && Closing(open[open.size() - 2].sign) == sign;
      const char right = Closing(open.back().sign);
      report.Error(t, std::string("'") + right + (one_missing ? "' is missing here" : "' belongs here"));
      Close();
      if (!one_missing) return;
      open.pop_back();
      out.push_back(t);
    } else if (IsBlockOpen() && too_many > 0 && (fresh || SameLine(out[open.back().at], t))) {
      // "Foo{a)" gets its { turned into (, while "= {1, 2)" gets its ) turned into }. Both take
      // one { off the surplus.
      const bool round_meant = !fresh && out[open.back().at].what == e_Token::sign && !IsBlockStart(open.back().at);
      report.Error(round_meant ? out[open.back().at] : t, round_meant ? "'(' belongs here" : "'}' belongs here");
      if (round_meant) out[open.back().at].value = '(';
      out.push_back(Made(round_meant ? ')' : '}', t));
      open.pop_back();
      too_many--;
    } else {
      report.Error(t, std::string("this '") + sign + "' closes nothing");
      declaration_lost |= open.empty();
    }
  }

  // Whether a { stands where one is usual: behind ), =, a comma, another one or the name of a type.
  bool IsBlockStart(size_t at) const {
    if (!at) return true;
    const s_Token& before = out[at - 1];
    if (before.what == e_Token::sign) return true;
    return IsWord(before, "else") || IsWord(before, "do") || IsWord(before, "enum") ||
           (at > 1 && (IsWord(out[at - 2], "enum") || IsWord(out[at - 2], "struct")));
  }

  void CloseWithCurly(const s_Token& t, bool fresh) {
    if (IsRoundOpen() && too_many < 0 && !fresh && SameLine(out[open.back().at], t)) {
      report.Error(t, std::string("'") + Closing(open.back().sign) + "' belongs here");
      Close();
      too_many++;
      return;
    }
    CloseRound();
    // A } that begins a line fits if it stands no further right than the block's line; one within
    // a line fits only a { of the same line.
    const bool fits = IsBlockOpen() && (fresh ? open.back().indent >= t.column : SameLine(out[open.back().at], t));
    if (too_many < 0 && !fits) {
      // Counted whether a { is added or this } is dropped, as either settles one } too many.
      too_many++;
      if (!OpenBefore(t, fresh)) {
        report.Error(t, "this '}' closes nothing");
        return;
      }
    } else if (!IsBlockOpen()) {
      report.Error(t, "this '}' closes nothing");
      return;
    } else {
      open.pop_back();
    }
    out.push_back(t);
  }

  // Puts the { that `t` closes behind the line that begins in the same column, or into the line where `t` stands.
  bool OpenBefore(const s_Token& t, bool fresh) {
    // Searching only behind the innermost open bracket keeps the indices in `open` valid when a
    // token is inserted. The new { isn't put on that stack, because `t` closes it at once.
    const size_t first = open.empty() ? 0 : open.back().at + 1;
    for (size_t i = out.size(); i > first; i--) {
      const s_Token& last = out[i - 1];
      if (!fresh && !SameLine(last, t)) return false;
      const bool place = fresh ? (i == out.size() || !SameLine(last, out[i])) && IndentAt(i - 1) == t.column
                               : IsSign(last, ')') || IsSign(last, '=') || IsWord(last, "enum");
      if (!place) continue;
      // A line that ends like this is a finished statement or has its own bracket, so it cannot be
      // the head of a block.
      if (fresh && (IsSign(last, ';') || IsSign(last, '}') || IsSign(last, '{'))) return false;
      s_Token here = last;
      here.column = here.behind;
      report.Error(here, "'{' is missing here");
      out.insert(out.begin() + static_cast<std::ptrdiff_t>(i), Made('{', here));
      return true;
    }
    return false;
  }
  u32 IndentAt(size_t i) const {
    while (i && SameLine(out[i - 1], out[i])) i--;
    return out[i].column;
  }

  void End(const s_Token& t) {
    CloseRound();
    while (!open.empty()) CloseBlock();
    out.push_back(t);
  }
};

}  // namespace

bool SCR_MendBrackets(c_Report& report, std::vector<s_Token>* tokens) {
  c_Mender mender(report, *tokens);
  *tokens = mender.Mend();
  return mender.declaration_lost;
}
