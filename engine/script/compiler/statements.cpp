/*
 * Reads function bodies into trees of statements and finds the entry function. ReadBody sets the
 * token position to one body, then Block, Statement and PlainStatement call each other down to the
 * single kinds of statement. They share that position, the scopes, the counts of loops and
 * switches and the innermost switch. A thrown s_CompileError is caught in Block, Body or
 * InBrackets, which cut the scopes back and go on behind the mistake, so one pass can tell of
 * several. ReadBody hands out a tree only if the error count has not grown meanwhile.
 */
#include <algorithm>

#include "base/format.h"
#include "engine/script/compiler/parser.h"

namespace {

// Whether a statement can be followed: nothing comes behind a return.
bool GoesOn(const s_Stmt* s) {
  switch (s->what) {
    case e_Stmt::answer:
      return false;
    case e_Stmt::block:
      for (const s_Stmt* part : s->list) {
        if (!GoesOn(part)) return false;
      }
      return true;
    case e_Stmt::choice:
      // Without an else the `if` can be passed by; with one, both branches have to end in a return
      // to stop here.
      return !s->other || GoesOn(s->first) || GoesOn(s->other);
    case e_Stmt::loop:
      // A loop without a condition, or with a constant one that is not zero, counts as endless. A
      // `break` in it is not looked for, which can only cost a warning.
      return s->a != nullptr && !(s->a->what == e_Expr::constant && s->a->value);
    case e_Stmt::select:
      return false;  // rather no warning than a wrong one
    default:
      return true;
  }
}

bool DoesSomething(const s_Expr* e) {
  switch (e->what) {
    case e_Expr::assign:
    case e_Expr::update:
    case e_Expr::call:
      return true;
    case e_Expr::convert:
      // A conversion to the kind `nothing` passes without a warning, whatever is converted; any
      // other is judged by what it converts.
      return e->type->kind == e_Kind::nothing || DoesSomething(e->a);
    case e_Expr::sequence:
    case e_Expr::both:
    case e_Expr::either:
      // Only the right side counts: `ready && Start()` does something because of the call,
      // `Start() && ready` does not.
      return DoesSomething(e->b);
    case e_Expr::choice:
      return DoesSomething(e->b) || DoesSomething(e->c);
    default:
      return false;
  }
}

}  // namespace

s_Stmt* c_Parser::NewStmt(e_Stmt what) {
  // A deque leaves its elements in place when it grows at the end, so the pointers between
  // statements stay valid.
  s_Stmt& s = statements.emplace_back();
  s.what = what;
  // The place is the token that is current now, so callers make the statement before they take its
  // first word.
  s.at = &Now();
  return &s;
}

// Warns of unused variables in the order of their names. Scopes that are cut off after an error
// don't come through here, so an unread rest of a block causes no false warnings.
void c_Parser::CloseScope() {
  for (const auto& [name, var] : scopes.back()) {
    if (!var->used && !var->parameter) report.Warn(var->token, "'" + name + "' is never used");
  }
  scopes.pop_back();
}

s_Callable* c_Parser::Entry() {
  const auto found = callables.find("OnEvent");
  s_Callable* entry = found == callables.end() ? nullptr : found->second[0];
  if (report.count) return nullptr;  // the entry may be among what could not be read
  if (!entry || entry->native || !entry->has_body) {
    c_Nearest nearest("OnEvent");
    // A function with a similar name is probably the misspelt entry, so the error is placed there,
    // otherwise at the end of the text.
    for (const s_Callable* f : functions) nearest.Look(f->name);
    const s_Token& place = nearest.Found().empty() ? list.back() : callables[nearest.Found()][0]->token;
    report.Error(place, "the entry 'int OnEvent(record *event)' is missing");
    return nullptr;
  }
  const bool has_event = entry->arguments.size() == 1;
  const s_Type* event = has_event ? entry->arguments[0] : nullptr;
  const bool fits = has_event && event->kind == e_Kind::pointer && event->to->kind != e_Kind::pointer;
  if (fits && entry->result == types.i_32) return entry;
  // The entry is returned in spite of this error, so a result that is not null doesn't mean that
  // it fits; report.count tells.
  report.Error(entry->token, "the entry must be 'int OnEvent(record *event)'");
  while (event && event->to) event = event->to;
  if (event && event->kind == e_Kind::record) entry->arguments[0] = types.Pointer(event);  // as it was meant
  return entry;
}

std::unique_ptr<c_Parser::s_Body> c_Parser::ReadBody(s_Callable& function) {
  auto body = std::make_unique<s_Body>();
  // Errors are compared with this count, so a mistake in one function does not spoil the next.
  const u32 errors = report.count;
  current = &function;
  body->function = &function;
  at = function.body;
  // Only the outermost scope stays; a body that was given up may have left others behind.
  scopes.resize(1);
  loops = selects = nesting = 0;
  select = nullptr;
  // Parameters and the body's outer block share this scope, as Block opens none itself. A local
  // variable there with the name of a parameter is therefore refused.
  OpenScope();
  for (size_t i = 0; i < function.arguments.size(); i++) {
    s_Variable& var = variables.emplace_back();
    var.name = function.names[i];
    var.type = function.arguments[i];
    var.token = function.token;
    var.parameter = true;
    body->parameters.push_back(&var);
    if (var.name.empty()) {
      names_lost = true;
      report.Error(function.token, "a parameter of '" + function.name + "' has no name");
    }
    if (!var.name.empty() && !scopes.back().emplace(var.name, &var).second)
      report.Error(function.token, "two parameters are called '" + var.name + "'");
  }
  try {
    body->block = Block();
  } catch (const s_CompileError&) {
    return nullptr;
  }
  CloseScope();
  const bool answers = function.result->kind != e_Kind::nothing && function.name != "OnEvent";
  // After an error the tree has gaps, where a return may have been lost, so the warning would be a
  // guess.
  if (answers && report.count == errors && GoesOn(body->block)) {
    report.Warn(function.token, "'" + function.name + "' can end without return");
  }
  current = nullptr;
  return report.count == errors ? std::move(body) : nullptr;
}

// Reads a block with its closing bracket.
s_Stmt* c_Parser::Block() {
  s_Stmt* block = NewStmt(e_Stmt::block);
  const size_t open = scopes.size();
  while (!TakeSign("}")) {
    if (Now().what == e_Token::end) report.Stop(Now(), "'}' is missing here");
    // Kept for two uses: where to start skipping after an error, and whether the round has moved
    // at all.
    const u32 before = at;
    try {
      MendWord();
      // Two names in a row, such as `Foo bar`, look like a declaration even if the first is
      // unknown. Local then reads it as a type instead of an expression.
      const bool unknown_type = Now().what == e_Token::name && After(1).what == e_Token::name && !IsKnown(Now().text);
      block->list.push_back(IsType() || unknown_type ? Local() : Statement());
    } catch (const s_CompileError&) {
      // At the end of the text or with a full report nothing is left to read, so the error goes on
      // up to ReadBody.
      if (report.IsFull() || Now().what == e_Token::end) throw;
      scopes.resize(open);
      SkipStatement(before);
    }
    // Without this a statement that took no token would be read again forever.
    if (at == before) Take();
  }
  return block;
}

s_Stmt* c_Parser::Statement() {
  // Every level of nested statements passes here, so this bounds the recursion; the count falls
  // again when `deeper` goes, also after an error.
  const s_Deeper deeper(nesting, report, Now());
  // Block sends declarations to Local, so one gets here only as the sole statement behind an `if`,
  // a loop, a `switch` or a stray `else`.
  if (IsType()) report.Stop(Now(), "a variable needs a block around it");
  return PlainStatement();
}

// What belongs to an `if` or a loop. An error in it leaves the `else` behind it in place.
s_Stmt* c_Parser::Body() {
  const u32 before = at;
  const size_t open = scopes.size();
  try {
    MendWord();
    return Statement();
  } catch (const s_CompileError&) {
    if (report.IsFull() || Now().what == e_Token::end) throw;
    scopes.resize(open);
    SkipStatement(before);
    // The caller gets a statement even now, so in a choice a null `other` keeps its one meaning:
    // there is no else.
    return NewStmt(e_Stmt::nothing);
  }
}

s_Stmt* c_Parser::PlainStatement() {
  if (IsSign("{")) {
    Take();
    OpenScope();
    s_Stmt* block = Block();
    CloseScope();
    return block;
  }
  if (IsWord("if")) return If();
  if (IsWord("while")) return While();
  if (IsWord("do")) return Do();
  if (IsWord("for")) return For();
  if (IsWord("switch")) return Switch();
  if (IsWord("case") || IsWord("default")) return Case();
  if (IsWord("return")) return Return();
  if (IsWord("goto")) report.Stop(Now(), "there is no goto");
  if (IsWord("else")) {
    report.Error(Now(), "this 'else' has no 'if'");
    Take();
    return Statement();
  }
  if (IsWord("break") || IsWord("continue")) {
    const bool again = IsWord("continue");
    // `continue` needs a loop, while `break` is content with a switch. In a switch inside a loop
    // both are allowed.
    if (again ? !loops : !loops && !selects) report.Stop(Now(), "'" + Now().text + "' outside of a loop");
    s_Stmt* s = NewStmt(again ? e_Stmt::again : e_Stmt::leave);
    Take();
    EndStatement();
    return s;
  }
  // Made before the expression is read, so that its place is the first token; it becomes an
  // expression statement below.
  s_Stmt* s = NewStmt(e_Stmt::nothing);
  if (TakeSign(";")) return s;
  s->a = Expression();
  s->what = e_Stmt::expression;
  if (!DoesSomething(s->a)) report.Warn(*s->a->at, "this does nothing");
  EndStatement();
  return s;
}

s_Stmt* c_Parser::Local() {
  if (IsWord("static")) report.Stop(Now(), "a static variable belongs outside of functions");
  s_Stmt* all = NewStmt(e_Stmt::block);
  all->whole = true;
  const s_Type* base = ReadType();
  do {
    s_Declared d = ReadDeclarator(base);
    // Only the innermost scope is asked, so a variable may hide one from further out.
    if (scopes.back().count(d.name->text)) report.Stop(*d.name, "'" + d.name->text + "' exists already");
    s_Variable& var = variables.emplace_back();
    var.name = d.name->text;
    var.type = d.type;
    var.token = *d.name;
    s_Start start;
    const bool has_start = TakeSign("=");
    try {
      // The variable is not in its scope yet: in `int a = a;` the second name is looked up among
      // the older ones.
      if (has_start) start = ReadStart();
      // The start value may settle the size of an open array, so the type is checked and given to
      // the variable only after this.
      SizeFromStart(&d, start);
      if (!d.type->size) report.Stop(*d.name, "'" + d.name->text + "' has no size");
    } catch (const s_CompileError&) {
      var.used = true;
      scopes.back()[var.name] = &var;  // one error is enough for it
      throw;
    }
    var.type = d.type;
    scopes.back()[var.name] = &var;
    s_Stmt* s = NewStmt(e_Stmt::variable);
    s->at = d.name;
    s->var = &var;
    all->list.push_back(s);
    if (has_start) LocalStart(&var, start, s);
  } while (NextName());
  EndStatement();
  return all;
}

void c_Parser::LocalStart(s_Variable* var, const s_Start& start, s_Stmt* out) {
  Spread(start, var->type, 0, [&](const s_Type* type, u32 offset, s_Expr* value) {
    s_Expr* place = build.Variable(var, start.at);
    // A value for the whole variable is stored in it directly, any other in a part. For the z of a
    // c_Vector3 that is the part at offset 8, behind two floats.
    if (type != var->type) place = build.Part(place, type, offset, start.at);
    s_Expr* set = nullptr;
    if (type->kind == e_Kind::array) {
      set = build.New(e_Expr::assign, type, start.at);
      set->a = place;
      set->b = value;
    } else {
      set = build.Assign(place, value, start.at, true);
    }
    s_Stmt* s = NewStmt(e_Stmt::expression);
    s->at = start.at;
    s->a = set;
    out->list.push_back(s);
  });
  // One value for the whole variable: it needs no zeros before.
  out->whole = start.value && var->type->kind != e_Kind::array;
}

// What stands in brackets behind `if` and the like. After an error there the statement itself still counts.
template <class T>
void c_Parser::InBrackets(T&& read) {
  const u32 start = at;
  const size_t scope = scopes.size();
  try {
    Need("(");
    read();
    Need(")");
  } catch (const s_CompileError&) {
    if (report.IsFull()) throw;
    // Drops scopes opened since, so that the CloseScope in For meets its own again.
    scopes.resize(scope);
    at = start;
    if (IsSign("(")) {
      i32 open = 0;
      do {
        // Finds the matching bracket from the start: in `(a + (b))` the count goes 1, 2, 1, 0. The
        // token is taken after counting, so the last bracket is gone too and the body comes next.
        open += IsSign("(") - IsSign(")");
        Take();
      } while (open && Now().what != e_Token::end);
    } else {  // only the first line is certain
      while (Now().line == list[start].line && !IsSign("{") && !IsSign(";") && Now().what != e_Token::end) Take();
    }
  }
}

s_Expr* c_Parser::Test() {
  // Stands in when the brackets can't be read, so the statement has a condition in any case.
  s_Expr* test = Always();
  InBrackets([&] {
    test = build.Condition(Expression());
    if (test->what == e_Expr::assign) report.Warn(*test->at, "'=' changes the variable; '==' compares");
  });
  return test;
}

// A row of else-ifs is read in one loop, so it may be longer than blocks may be nested.
s_Stmt* c_Parser::If() {
  s_Stmt* all = nullptr;
  // Points to where the next `if` is hung: first `all`, then `other` of the one before.
  s_Stmt** next = &all;
  for (u32 length = 0;; length++) {
    // The first `if` has length 0, so 1000 else-ifs pass and the next one is refused.
    if (length > SCR_MAX_IN_A_ROW) report.Stop(Now(), "too many 'else if' in a row");
    s_Stmt* s = NewStmt(e_Stmt::choice);
    *next = s;
    next = &s->other;
    Take();
    s->a = Test();
    if (IsSign(";")) report.Warn(Now(), "with this ';' the 'if' decides nothing");
    s->first = Body();
    MendWord("else");
    if (!TakeWord("else")) return all;
    if (IsWord("if")) continue;
    s->other = Body();
    return all;
  }
}

s_Stmt* c_Parser::While() {
  s_Stmt* s = NewStmt(e_Stmt::loop);
  Take();
  s->a = Test();
  loops++;
  s->other = Body();
  loops--;
  return s;
}

s_Stmt* c_Parser::Do() {
  s_Stmt* s = NewStmt(e_Stmt::loop_after);
  Take();
  loops++;
  s->other = Body();
  loops--;
  MendWord("while");
  if (!TakeWord("while")) report.Stop(Now(), "'while' is missing here");
  s->a = Test();
  EndStatement();
  return s;
}

// Else the mistake would be told of what stands behind it.
void c_Parser::NeedThreeParts() const {
  const auto is = [&](u32 n, const char* sign) {
    return After(n).what == e_Token::sign && After(n).value == Sign(sign);
  };
  // Begins behind the opening bracket and only looks ahead. `i = 0; i < 9; i++)` has two ';' and
  // so three parts. The bracket that ends it is met at depth 0, so depth can't fall below zero.
  u32 parts = 1, depth = 0;
  for (u32 n = 0; After(n).what != e_Token::end && (depth || !is(n, ")")) && !is(n, "{"); n++) {
    depth += is(n, "(") - is(n, ")");
    parts += is(n, ";");
  }
  if (parts != 3) report.Stop(Now(), "a 'for' has three parts with ';' between them");
}

s_Stmt* c_Parser::For() {
  s_Stmt* s = NewStmt(e_Stmt::loop);
  Take();
  // Opened before the brackets, so a variable from the first part lives through condition, step
  // and body.
  OpenScope();
  InBrackets([&] {
    NeedThreeParts();
    // Both of these take the first ';' themselves; the second is taken below.
    s->first = IsType() ? Local() : PlainStatement();
    // A condition left out stays null, which GoesOn reads as endless.
    if (!IsSign(";")) s->a = build.Condition(Expression());
    Need(";");
    if (!IsSign(")")) s->step = Expression();
  });
  loops++;
  s->other = Body();
  loops--;
  CloseScope();
  return s;
}

s_Stmt* c_Parser::Switch() {
  s_Stmt* s = NewStmt(e_Stmt::select);
  Take();
  s->a = Always();
  InBrackets([&] {
    s_Expr* value = build.Value(Expression());
    if (value->type->kind != e_Kind::whole) report.Stop(*value->at, "switch needs a whole number");
    s->a = build.Cast(value, types.i_32, value->at);
  });
  s_Stmt* const outer = select;
  select = s;
  selects++;
  s->other = Statement();
  selects--;
  select = outer;
  return s;
}

// Labels that follow each other are one statement.
s_Stmt* c_Parser::Case() {
  s_Stmt* s = NewStmt(e_Stmt::label);
  if (!select) report.Stop(Now(), "'" + Now().text + "' outside of a switch");
  // The row joins the switch's list only at the end, so values are compared both with earlier rows
  // and with this one.
  while (IsWord("case") || IsWord("default")) {
    const s_Token& word = Take();
    if (word.text == "default") {
      for (const s_Stmt* known : select->list) {
        if (known->is_default) report.Stop(word, "second 'default'");
      }
      s->is_default = true;
    } else {
      const u32 value = ConstantNumber("a case");
      for (const s_Stmt* known : select->list) {
        if (std::find(known->cases.begin(), known->cases.end(), value) != known->cases.end()) {
          report.Stop(word, FMT_Text("case %d exists already", static_cast<i32>(value)));
        }
      }
      if (std::find(s->cases.begin(), s->cases.end(), value) != s->cases.end())
        report.Stop(word, "this case exists already");
      s->cases.push_back(value);
    }
    if (TakeSign(":")) continue;
    // Only noted, not thrown: the label is clear enough to go on, and a ';' in place of the ':' is
    // taken away.
    report.Error(Gap(), "':' is missing here");
    TakeSign(";");
  }
  select->list.push_back(s);
  return s;
}

s_Stmt* c_Parser::Return() {
  s_Stmt* s = NewStmt(e_Stmt::answer);
  const s_Token& word = Take();
  if (TakeSign(";")) {
    // OnEvent may return without a value although its result is a number.
    const bool needs = current->result->kind != e_Kind::nothing && current->name != "OnEvent";
    if (needs) report.Stop(word, "'" + current->name + "' must answer '" + current->result->name + "'");
    return s;
  }
  s->a = Expression();
  if (current->result->kind == e_Kind::nothing) report.Stop(word, "'" + current->name + "' answers nothing");
  s->a = build.Convert(s->a, current->result, s->a->at, "return");
  EndStatement();
  return s;
}
