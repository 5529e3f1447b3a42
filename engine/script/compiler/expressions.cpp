#include <algorithm>
#include <cstring>

#include "base/format.h"
#include "engine/core/utf8.h"
#include "engine/script/compiler/parser.h"

namespace {

// Weakest first.
constexpr std::string_view LEVELS[][4] = {
    {"||"},       {"&&"},     {"|"},          {"^"}, {"&"}, {"==", "!="}, {"<", "<=", ">", ">="},
    {"<<", ">>"}, {"+", "-"}, {"*", "/", "%"}};

constexpr std::string_view UPDATES[] = {"+=", "-=", "*=", "/=", "%=", "&=", "|=", "^=", "<<=", ">>="};

}  // namespace

s_Variable* c_Parser::Find(const std::string& name) const {
  for (auto scope = scopes.rbegin(); scope != scopes.rend(); scope++) {
    if (const auto found = scope->find(name); found != scope->end()) return found->second;
  }
  return nullptr;
}

u32 c_Parser::ConstantNumber(const char* what) {
  s_Expr* e = build.Value(Conditional());
  if (e->what != e_Expr::constant || e->type->kind != e_Kind::whole) {
    report.Stop(*e->at, std::string(what) + " must be a whole number known while compiling");
  }
  return e->value;
}

s_Expr* c_Parser::Expression() {
  s_Expr* e = Assignment();
  for (u32 length = 0; IsSign(","); length++) {
    const s_Token& comma = Take();
    if (length > SCR_MAX_IN_A_ROW) report.Stop(comma, "too many operators in a row");
    e = build.Sequence(e, Assignment(), &comma);
  }
  return e;
}

s_Expr* c_Parser::Assignment() {
  const s_Deeper deeper(nesting, report, Now());
  s_Expr* e = Conditional();
  const s_Token& sign = Now();
  if (TakeSign("=")) return build.Assign(e, Assignment(), &sign);
  for (const std::string_view update : UPDATES) {
    if (TakeSign(update)) return build.Update(Sign(update.substr(0, update.size() - 1)), e, Assignment(), &sign, false);
  }
  return e;
}

s_Expr* c_Parser::Conditional() {
  s_Expr* e = BinaryFrom(0);
  const s_Token& sign = Now();
  if (!TakeSign("?")) return e;
  s_Expr* yes = Expression();
  Need(":");
  const s_Deeper deeper(nesting, report, Now());
  return build.Choice(e, yes, Conditional(), &sign);
}

s_Expr* c_Parser::BinaryFrom(u32 level) {
  if (level == std::size(LEVELS)) return Prefix();
  s_Expr* e = BinaryFrom(level + 1);
  for (u32 length = 0;;) {
    const s_Token& sign = Now();
    const auto& signs = LEVELS[level];
    const bool here =
        std::any_of(std::begin(signs), std::end(signs), [&](std::string_view s) { return !s.empty() && IsSign(s); });
    if (!here) return e;
    if (++length > SCR_MAX_IN_A_ROW) report.Stop(sign, "too many operators in a row");
    Take();
    e = build.Binary(sign.value, e, BinaryFrom(level + 1), &sign);
  }
}

const s_Type* c_Parser::TypeInBrackets() {
  Need("(");
  const s_Type* type = ReadPointers(ReadType());
  while (TakeSign("[")) {
    const u32 count = ConstantNumber("the size of an array");
    if (u64{type->size} * count > SCR_MAX_VARIABLES) report.Stop(Now(), "this array is too large");
    type = types.Array(type, count);
    Need("]");
  }
  Need(")");
  return type;
}

s_Expr* c_Parser::SizeOf() {
  const s_Token& word = Take();
  bool type_follows = false;
  if (IsSign("(")) {
    Take();
    type_follows = IsType();
    at--;
  }
  const s_Type* type = type_follows ? TypeInBrackets() : Prefix()->type;
  if (!type->size) report.Stop(word, "'" + type->name + "' has no size");
  return build.Constant(type->size, types.u_32, &word);
}

s_Expr* c_Parser::Prefix() {
  const s_Deeper deeper(nesting, report, Now());
  const s_Token& sign = Now();
  if (IsWord("sizeof")) return SizeOf();
  if (sign.what != e_Token::sign) return Postfix();
  if (TakeSign("++") || TakeSign("--")) {
    return build.Update(sign.value == Sign("++") ? '+' : '-', Prefix(), build.Constant(1, types.i_32, &sign), &sign,
                        false);
  }
  for (const char c : std::string_view("-!~*&+")) {
    if (TakeSign(std::string_view(&c, 1))) return build.Unary(static_cast<u32>(c), Prefix(), &sign);
  }
  if (IsSign("(")) {
    Take();
    const bool cast = IsType();
    at--;
    if (cast) {
      const s_Type* type = TypeInBrackets();
      return build.Cast(Prefix(), type, &sign);
    }
  }
  return Postfix();
}

s_Expr* c_Parser::Postfix() {
  const bool address = at && list[at - 1].what == e_Token::sign && list[at - 1].value == '&';
  s_Expr* e = Primary();
  for (u32 length = 0;; length++) {
    const s_Token& sign = Now();
    if (length > SCR_MAX_NESTING) report.Stop(sign, "nested too deep");
    if (TakeSign("[")) {
      s_Expr* index = Expression();
      Need("]");
      CheckIndex(e, index, address);
      e = build.Behind(build.Binary('+', e, index, &sign), &sign);
    } else if (TakeSign(".")) {
      e = build.Member(e, NeedName());
    } else if (TakeSign("->")) {
      const s_Token& name = NeedName();
      e = build.Member(build.Behind(e, &sign), name);
    } else if (TakeSign("++") || TakeSign("--")) {
      e = build.Update(sign.value == Sign("++") ? '+' : '-', e, build.Constant(1, types.i_32, &sign), &sign, true);
    } else {
      return e;
    }
  }
}

// An address may lie behind the last entry.
void c_Parser::CheckIndex(const s_Expr* array, const s_Expr* index, bool address_only) {
  if (array->type->kind != e_Kind::array || index->what != e_Expr::constant) return;
  const u32 count = array->type->count;
  if (index->value < count + address_only) return;
  report.Warn(*index->at, FMT_Text("entry %d of an array that has 0 to %u", static_cast<i32>(index->value), count - 1));
}

// Texts with % and what they are filled with: sprintf, SC_Log and the like.
void c_Parser::CheckFormat(const s_Expr* call) {
  const s_Callable& f = *call->function;
  if (!f.native || !f.further || f.arguments.empty()) return;
  const s_Expr* text = call->list[f.arguments.size() - 1];
  const u32 unit = text->type->kind == e_Kind::pointer ? text->type->to->size : 0;
  const u32 place = text->value - SCR_ADR_LITERALS;
  if (text->what != e_Expr::constant || !unit || unit > 2 || place >= program.literals.size()) return;
  size_t given = f.arguments.size();
  const u8* end = program.literals.data() + program.literals.size();
  for (const u8* c = program.literals.data() + place; c < end && *c; c += unit) {
    if (*c != '%') continue;
    c += unit;
    while (c < end && *c && strchr("0123456789.-+ #lh", *c)) c += unit;
    if (c >= end || !*c) break;
    if (*c == '%') continue;
    if (given >= call->list.size()) return report.Warn(*text->at, "a value is missing for a '%' of this text");
    const s_Expr* value = call->list[given++];
    const char* const kind = *c == 's' || *c == 'S' ? "text" : strchr("fgeFGE", *c) ? "float" : "whole number";
    const char* const is = value->type->kind == e_Kind::pointer ? "text"
                           : value->type->kind == e_Kind::real  ? "float"
                                                                : "whole number";
    if (strcmp(kind, is) != 0) report.Warn(*value->at, FMT_Text("'%%%c' needs a %s, not a %s", *c, kind, is));
  }
  if (given < call->list.size()) report.Warn(*call->list[given]->at, "the text has no '%' for this value");
}

std::vector<s_Expr*> c_Parser::Arguments() {
  std::vector<s_Expr*> arguments;
  Need("(");
  while (!TakeSign(")")) {
    arguments.push_back(Assignment());
    if (!TakeSign(",") && !IsSign(")")) report.Stop(Now(), "',' or ')' is missing here");
  }
  return arguments;
}

// Texts that follow each other are one. The wide ones are for players: authors write them in UTF-8. The others stay as
// they are, since they name things of text scenes and models, which keep their bytes, too.
s_Expr* c_Parser::TextLiteral() {
  const s_Token& first = Now();
  const bool wide = first.what == e_Token::wide;
  std::string text;
  while (Now().what == first.what) text += Take().text;
  const std::u16string units = TXT_FromUtf8(text);
  const auto count = static_cast<u32>((wide ? units.size() : text.size()) + 1);
  s_Variable& var = variables.emplace_back();
  var.place = e_Place::in_literals;
  var.type = types.Array(wide ? types.u_16 : types.i_8, count);
  var.at = wide ? Literal(units.c_str(), count * 2, 2) : Literal(text.c_str(), count, 1);
  return build.Variable(&var, &first);
}

s_Expr* c_Parser::Name(const s_Token& name) {
  if (s_Variable* var = Find(name.text)) {
    if (IsSign("(")) report.Stop(name, "'" + name.text + "' is a variable, no function");
    var->used = true;
    if (types.IsUnknown(var->type)) report.StopQuietly();
    return build.Variable(var, &name);
  }
  if (const auto value = constants.find(name.text); value != constants.end())
    return build.Constant(value->second, types.i_32, &name);
  const auto forms = callables.find(name.text);
  if (forms == callables.end()) {
    Unknown(name, IsSign("(") ? "function" : "name");
    throw s_CompileError{};
  }
  if (!IsSign("(")) report.Stop(name, "'" + name.text + "' is a function: write () to call it");
  if (!current) report.Stop(name, "functions cannot be called here");
  const std::vector<s_Expr*> arguments = Arguments();
  for (const s_Callable* form : forms->second) {
    const auto unknown = [&](const s_Type* type) { return types.IsUnknown(type); };
    if (unknown(form->result) || std::any_of(form->arguments.begin(), form->arguments.end(), unknown))
      report.StopQuietly();
  }
  s_Expr* call = build.Call(forms->second, arguments, &name);
  CheckFormat(call);
  return call;
}

s_Expr* c_Parser::Primary() {
  const s_Token& token = Now();
  switch (token.what) {
    case e_Token::whole:
      return build.Constant(Take().value, token.is_unsigned ? types.u_32 : types.i_32, &token);
    case e_Token::character:
      return build.Constant(Take().value, types.i_32, &token);
    case e_Token::real:
      return build.Constant(Take().value, types.real, &token);
    case e_Token::text:
    case e_Token::wide:
      return TextLiteral();
    case e_Token::name:
      return Name(Take());
    default:
      break;
  }
  if (!TakeSign("(")) report.Stop(Gap(), "a value is missing here");
  s_Expr* e = Expression();
  Need(")");
  return e;
}
