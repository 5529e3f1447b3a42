#include <algorithm>
#include <cstring>

#include "base/format.h"
#include "engine/script/binding.h"
#include "engine/script/compiler/parser.h"

bool c_Parser::TakeSign(std::string_view sign) {
  if (!IsSign(sign)) return false;
  Take();
  return true;
}

bool c_Parser::TakeWord(std::string_view word) {
  if (!IsWord(word)) return false;
  Take();
  return true;
}

const s_Token& c_Parser::Need(std::string_view sign) {
  if (!IsSign(sign)) report.Stop(Gap(), "'" + std::string(sign) + "' is missing here");
  return Take();
}

const s_Token& c_Parser::NeedName() {
  if (Now().what != e_Token::name) {
    names_lost = true;
    report.Stop(Now(), "a name is missing here");
  }
  return Take();
}

bool c_Parser::OnNewLine() const {
  const s_Token& last = list[at ? at - 1 : 0];
  return last.line != Now().line || last.file != Now().file;
}

// Where something is missing between the last token and this one: what a line lacks is told in that line.
s_Token c_Parser::Gap() const {
  if (!OnNewLine()) return Now();
  s_Token place = list[at - 1];
  const bool ended = place.what == e_Token::sign && std::string_view(";:{}").find(static_cast<char>(place.value)) < 4;
  if (ended) return Now();
  place.column = place.behind;
  return place;
}

// A semicolon that is missing at the end of a line, or was mistyped there, hides nothing behind it.
void c_Parser::EndStatement() {
  if (TakeSign(";")) return;
  report.Error(Gap(), "';' is missing here");
  if (OnNewLine() || IsSign("}")) return;
  const bool mistyped = (IsSign(":") || IsSign(",") || IsSign(".")) && After(1).line != Now().line;
  if (!mistyped) throw s_CompileError{};
  Take();
}

// Whether a declaration goes on with another name. A comma before a new type was meant to end it.
bool c_Parser::NextName() {
  if (!TakeSign(",")) return false;
  if (!OnNewLine() || !IsType()) return true;
  report.Error(list[at - 1], "';' belongs here");
  list[--at].value = ';';
  return false;
}

// Skips to behind the next semicolon, or to the bracket that closes the block around it. Names that the statement from
// `from` on may have declared are no errors later.
void c_Parser::SkipStatement(u32 from) {
  for (u32 open = 0; Now().what != e_Token::end; Take()) {
    if (!open && IsSign(";")) {
      Take();
      break;
    }
    if (IsSign("{")) open++;
    if (!IsSign("}")) continue;
    if (!open) break;
    if (--open == 0) {
      Take();
      TakeSign(";");
      break;
    }
  }
  for (u32 i = from; i < at; i++) {
    if (list[i].what == e_Token::name) doubtful.insert(list[i].text);
  }
}

void c_Parser::SkipBody() {
  const s_Token& start = Now();
  for (u32 open = 1; open; Take()) {
    if (Now().what == e_Token::end) report.Stop(start, "the block that begins here has no end");
    if (IsSign("{")) open++;
    if (IsSign("}")) open--;
  }
}

u32 c_Parser::Literal(const void* data, u32 size, u32 align) {
  const std::string key = std::string(static_cast<const char*>(data), size) + static_cast<char>(align);
  if (const auto known = literals.find(key); known != literals.end()) return known->second;
  program.literals.resize(SCR_AlignUp(static_cast<u32>(program.literals.size()), align));
  const auto place = static_cast<u32>(program.literals.size());
  const auto* bytes = static_cast<const u8*>(data);
  program.literals.insert(program.literals.end(), bytes, bytes + size);
  literals[key] = place;
  return place;
}

// ---- functions of the game ----

const s_Type* c_Parser::SignatureType(std::string_view word) {
  if (!word.empty() && word[0] == '*') return types.Pointer(SignatureType(word.substr(1)));
  if (!word.empty() && word[0] == '[') return types.Pointer(SignatureType(word.substr(word.find(']') + 1)));
  const std::pair<std::string_view, const s_Type*> known[] = {
      {"void", types.nothing},    {"char", types.i_8},          {"constchar", types.Constant(types.i_8)},
      {"int", types.i_32},        {"BOOL", types.i_32},         {"float", types.real},
      {"short", types.i_16},      {"unsignedlong", types.u_32}, {"unsignedshort", types.u_16},
      {"unsignedchar", types.u_8}};
  for (const auto& [name, type] : known) {
    if (word == name) return type;
  }
  s_Type*& record = record_names[std::string(word)];
  if (!record) record = types.Record(std::string(word));  // its fields may stay unknown
  return record;
}

void c_Parser::AddNative(const char* sig) {
  s_Callable& f = all_callables.emplace_back();
  f.native = true;
  f.sig = sig;
  f.name = f.sig.substr(0, f.sig.find('('));
  f.result = SignatureType(SCR_SigResult(sig));
  for (u32 i = 0; i < SCR_SigCount(sig); i++) {
    const std::string_view word = SCR_SigWord(sig, i);
    if (word == "...")
      f.further = true;
    else
      f.arguments.push_back(SignatureType(word));
  }
  callables[f.name].push_back(&f);
}

// ---- types ----

bool c_Parser::IsType() const {
  if (Now().what != e_Token::name) return false;
  static const std::set<std::string> words = {"void", "char",     "short",  "int",   "long",   "float", "double",
                                              "BOOL", "unsigned", "signed", "const", "struct", "enum",  "static"};
  if (words.count(Now().text)) return true;
  return !Find(Now().text) && (type_names.count(Now().text) || record_names.count(Now().text));
}

const s_Type* c_Parser::ReadNumberType() {
  bool is_signed = true;
  std::string base;
  for (; Now().what == e_Token::name; Take()) {
    const std::string& word = Now().text;
    if (word == "unsigned" || word == "signed")
      is_signed = word == "signed";
    else if (word == "char" || word == "short")
      base = word;
    else if (word == "int" || word == "long")
      base = base.empty() ? "int" : base;
    else
      break;
  }
  if (base == "char") return is_signed ? types.i_8 : types.u_8;
  if (base == "short") return is_signed ? types.i_16 : types.u_16;
  return is_signed ? types.i_32 : types.u_32;
}

// Reads on as if the type existed, unless this looks like no declaration.
const s_Type* c_Parser::UnknownType() {
  if (Now().what != e_Token::name) report.Stop(Now(), "a type is missing here");
  const s_Token& next = After(1);
  const bool forgotten = next.what == e_Token::sign && next.value != '*';
  if (forgotten)
    report.Error(Now(), "the type of '" + Now().text + "' is missing here");
  else
    Unknown(Take(), "type");
  return types.unknown;
}

const s_Type* c_Parser::ReadType() {
  bool constant = false;
  while (IsWord("const") || IsWord("static")) constant |= Take().text == "const";
  const s_Type* type = nullptr;
  if (TakeWord("struct")) {
    const s_Token& name = NeedName();
    s_Type*& record = record_names[name.text];
    if (!record) record = types.Record(name.text);
    if (IsSign("{")) ReadRecord(name);
    type = record_names[name.text];
  } else if (TakeWord("enum")) {
    if (Now().what == e_Token::name) Take();
    if (IsSign("{")) ReadEnum();
    type = types.i_32;
  } else if (TakeWord("void")) {
    type = types.nothing;
  } else if (TakeWord("float") || TakeWord("double")) {
    type = types.real;
  } else if (TakeWord("BOOL")) {
    type = types.i_32;
  } else if (const auto named = type_names.find(Now().text); named != type_names.end()) {
    type = named->second;
    Take();
  } else if (const auto record = record_names.find(Now().text); record != record_names.end()) {
    type = record->second;
    Take();
  } else if (IsType()) {
    type = ReadNumberType();
  } else {
    type = UnknownType();
  }
  while (TakeWord("const")) constant = true;
  return constant ? types.Constant(type) : type;
}

const s_Type* c_Parser::ReadPointers(const s_Type* type) {
  while (TakeSign("*")) {
    type = types.Pointer(type);
    while (TakeWord("const")) type = types.Constant(type);
  }
  return type;
}

// Where two names follow each other, the first is a word too many or a misspelt part of the type.
const s_Token& c_Parser::OnlyName() {
  const s_Token* name = &NeedName();
  for (; Now().what == e_Token::name && Now().line == name->line; name = &Take()) {
    doubtful.insert(name->text);
    c_Nearest nearest(name->text);
    for (const char* word : {"long", "int", "short", "char", "const", "float"}) nearest.Look(word);
    report.Error(*name, "one name too many" + nearest.Question());
  }
  return *name;
}

c_Parser::s_Declared c_Parser::ReadDeclarator(const s_Type* base) {
  s_Declared d;
  d.type = ReadPointers(base);
  d.name = &OnlyName();
  std::vector<u32> counts;
  while (IsSign("[")) {
    const s_Token& open = Take();
    if (IsSign("]") && counts.empty()) {
      d.open = true;
      counts.push_back(1);
    } else {
      const u32 count = ConstantNumber("the size of an array");
      if (!count || count > SCR_MAX_VARIABLES) report.Stop(open, FMT_Text("an array cannot have %d entries", count));
      counts.push_back(count);
    }
    Need("]");
  }
  for (size_t i = counts.size(); i; i--) {
    if (!d.type->size) report.Stop(*d.name, "'" + d.type->name + "' has no size");
    if (u64{d.type->size} * counts[i - 1] > SCR_MAX_VARIABLES)
      report.Stop(*d.name, "'" + d.name->text + "' is too large");
    d.type = types.Array(d.type, counts[i - 1]);
  }
  return d;
}

void c_Parser::ReadRecord(const s_Token& name) {
  s_Type* type = record_names[name.text];
  if (type->record->complete) report.Stop(name, "'" + name.text + "' exists already");
  Need("{");
  std::vector<s_Field> fields;
  u64 size = 0;
  while (!TakeSign("}")) {
    const s_Type* base = ReadType();
    do {
      const s_Declared d = ReadDeclarator(base);
      if (!d.type->size || d.open) report.Stop(*d.name, "field '" + d.name->text + "' has no size");
      const auto same = [&](const s_Field& f) { return f.name == d.name->text; };
      if (std::any_of(fields.begin(), fields.end(), same))
        report.Stop(*d.name, "field '" + d.name->text + "' exists already");
      size += d.type->size + 4;
      if (size > SCR_MAX_VARIABLES) report.Stop(*d.name, "'" + name.text + "' is too large");
      fields.push_back({d.name->text, d.type, 0, false});
      if (TakeSign("|")) {  // the game's records give some words two names
        const s_Declared second = ReadDeclarator(ReadType());
        if (second.type->size != d.type->size) report.Stop(*second.name, "two names for one place need the same size");
        fields.push_back({second.name->text, second.type, 0, true});
      }
    } while (TakeSign(","));
    EndStatement();
  }
  if (fields.empty()) report.Stop(name, "'" + name.text + "' has no fields");
  types.Complete(type, std::move(fields));
}

void c_Parser::ReadEnum() {
  Need("{");
  u32 value = 0;
  while (!TakeSign("}")) {
    const s_Token& name = NeedName();
    CheckNew(name);
    if (TakeSign("=")) value = ConstantNumber("the value of a name");
    constants[name.text] = value++;
    if (!TakeSign(",") && !IsSign("}")) report.Stop(Now(), "',' or '}' is missing here");
  }
}

// ---- file level ----

void c_Parser::CheckNew(const s_Token& name) {
  const auto functions_there = callables.find(name.text);
  const bool function = functions_there != callables.end() && !functions_there->second[0]->native;
  if (scopes[0].count(name.text) || constants.count(name.text) || type_names.count(name.text) || function) {
    report.Stop(name, "'" + name.text + "' exists already");
  }
}

void c_Parser::Declarations() {
  at = 0;
  while (Now().what != e_Token::end) {
    const u32 before = at;
    try {
      TopLevel();
    } catch (const s_CompileError&) {
      if (report.IsFull()) return;
      SkipStatement(before);
      if (IsSign("}")) Take();
    }
    if (at == before) Take();
  }
}

void c_Parser::ListRecords() {
  for (const auto& [name, type] : record_names) listing.Exchanged(type);
}

void c_Parser::TopLevel() {
  if (TakeSign(";")) return;
  const bool names_type = TakeWord("typedef");
  const u32 first = at;
  const s_Type* base = ReadType();
  const bool has_fields = at > first && list[at - 1].what == e_Token::sign;  // ends with a bracket
  if (!names_type && (IsSign(";") || (has_fields && OnNewLine()))) return EndStatement();
  do {
    const s_Declared d = ReadDeclarator(base);
    if (names_type) {
      const auto known = type_names.find(d.name->text);
      if (known == type_names.end() || known->second != d.type) CheckNew(*d.name);
      type_names[d.name->text] = d.type;
    } else if (IsSign("(")) {
      ReadFunction(d);
      if (!IsSign(",") && !IsSign(";")) return;  // the function had a body
    } else {
      ReadGlobal(d);
    }
  } while (NextName());
  EndStatement();
}

void c_Parser::ReadParameters(s_Callable* f) {
  Need("(");
  if (IsWord("void") && After(1).what == e_Token::sign && After(1).value == ')') Take();
  while (!TakeSign(")")) {
    const s_Type* type = ReadPointers(ReadType());
    std::string name;
    if (Now().what == e_Token::name) name = OnlyName().text;
    while (TakeSign("[")) {
      if (!IsSign("]")) ConstantNumber("the size of an array");
      Need("]");
      type = types.Pointer(type);
    }
    if (!type->size) report.Stop(Now(), "a parameter cannot be '" + type->name + "'");
    f->arguments.push_back(type);
    f->names.push_back(name);
    if (!TakeSign(",") && !IsSign(")")) report.Stop(Now(), "',' or ')' is missing here");
  }
  if (f->arguments.size() > SCR_MAX_PARAMETERS) report.Stop(f->token, "too many parameters");
}

// Adds a function of the script, or gives one that was only declared its body.
void c_Parser::Declare(const s_Callable& f) {
  const auto forms = callables.find(f.name);
  s_Callable* known = forms != callables.end() && !forms->second[0]->native ? forms->second[0] : nullptr;
  if (!known) {
    CheckNew(f.token);
    known = &all_callables.emplace_back(f);
    known->index = static_cast<u32>(functions.size());
    functions.push_back(known);
    callables[f.name] = {known};  // one of its own hides those of the game
  } else if (known->result != f.result || known->arguments != f.arguments || (known->has_body && f.has_body)) {
    report.Stop(f.token, "'" + f.name + "' exists already");
  } else if (f.has_body) {
    const u32 index = known->index;
    *known = f;
    known->index = index;
  }
}

void c_Parser::ReadFunction(const s_Declared& d) {
  s_Callable f;
  f.name = d.name->text;
  f.token = *d.name;
  f.result = d.type;
  if (d.type->kind == e_Kind::array) report.Stop(*d.name, "a function cannot answer an array");
  ReadParameters(&f);
  f.has_body = TakeSign("{");
  f.body = at;
  Declare(f);
  if (f.has_body) SkipBody();
}

// Constants lie with the texts. The others have a place in each instance.
void c_Parser::PlaceGlobal(s_Variable* var, const std::vector<u8>& start) {
  if (var->type->is_constant) {
    var->place = e_Place::in_literals;
    program.literals.resize(SCR_AlignUp(static_cast<u32>(program.literals.size()), 4));
    var->at = static_cast<u32>(program.literals.size());
    program.literals.insert(program.literals.end(), start.begin(), start.end());
    return;
  }
  var->at = SCR_AlignUp(program.variables, 4);
  if (var->at + u64{var->type->size} > SCR_MAX_VARIABLES)
    report.Stop(var->token, "the variables take more than a megabyte");
  program.variables = SCR_AlignUp(var->at + var->type->size, 4);
  if (std::any_of(start.begin(), start.end(), [](u8 b) { return b != 0; })) {
    program.start.resize(var->at);
    program.start.insert(program.start.end(), start.begin(), start.end());
  }
  listing.Global(*var);
  const std::string place = FMT_Text("%s %s %u;", var->type->name, var->name, var->at);
  program.fingerprint = program.fingerprint * 31 + static_cast<u32>(SCR_ContentHash(place.data(), place.size()));
}

void c_Parser::ReadGlobal(s_Declared d) {
  CheckNew(*d.name);
  s_Variable& var = variables.emplace_back();
  var.name = d.name->text;
  var.type = d.type;
  var.token = *d.name;
  var.used = true;
  var.place = e_Place::in_variables;
  scopes[0][var.name] = &var;  // also when its start value is wrong: one error is enough for it
  s_Start start;
  const bool has_start = TakeSign("=");
  if (has_start) start = ReadStart();
  SizeFromStart(&d, start);
  if (!d.type->size) report.Stop(*d.name, "'" + d.name->text + "' has no size");
  std::vector<u8> bytes(d.type->size);
  if (has_start) {
    Spread(start, d.type, 0,
           [&](const s_Type* type, u32 offset, s_Expr* value) { StoreConstant(&bytes, type, offset, value); });
  }
  var.type = d.type;
  PlaceGlobal(&var, bytes);
}

// ---- start values ----

c_Parser::s_Start c_Parser::ReadStart() {
  const s_Deeper deeper(nesting, report, Now());
  s_Start start;
  start.at = &Now();
  if (!TakeSign("{")) {
    start.value = Assignment();
    return start;
  }
  while (!TakeSign("}")) {
    start.list.push_back(ReadStart());
    if (!TakeSign(",") && !IsSign("}")) report.Stop(Now(), "',' or '}' is missing here");
  }
  return start;
}

void c_Parser::SizeFromStart(s_Declared* d, const s_Start& start) {
  if (!d->open) return;
  u32 count = static_cast<u32>(start.list.size());
  const bool text =
      start.value && start.value->type->kind == e_Kind::array && start.value->type->to->plain == d->type->to->plain;
  if (text) count = start.value->type->count;
  if (!count) report.Stop(*d->name, "the size of '" + d->name->text + "' is missing");
  if (u64{count} * d->type->to->size > SCR_MAX_VARIABLES) report.Stop(*d->name, "'" + d->name->text + "' is too large");
  d->type = types.Array(d->type->to, count);
}

// Hands each single value to `store`; what no value is given for stays 0.
void c_Parser::Spread(const s_Start& start, const s_Type* type, u32 offset, const t_Store& store) {
  if (start.value) {
    if (type->kind != e_Kind::array) return store(type, offset, start.value);
    const s_Type* text = start.value->type;
    if (text->kind != e_Kind::array || text->to->plain != type->to->plain)
      report.Stop(*start.at, "an array needs values in { }");
    if (text->size > type->size) report.Stop(*start.at, "the text is longer than its array");
    return store(text, offset, start.value);
  }
  // {0} means all, also where a record or an array comes first.
  if (start.list.size() == 1 && start.list[0].value && IsNull(start.list[0].value)) return;
  if (type->kind == e_Kind::array) {
    if (start.list.size() > type->count)
      report.Stop(*start.list[type->count].at, "more values than the array has entries");
    for (u32 i = 0; i < start.list.size(); i++) Spread(start.list[i], type->to, offset + i * type->to->size, store);
  } else if (type->kind == e_Kind::record) {
    const std::vector<s_Field>& fields = type->record->fields;
    if (start.list.size() > fields.size())
      report.Stop(*start.list[fields.size()].at, "more values than '" + type->name + "' has fields");
    for (u32 i = 0; i < start.list.size(); i++) Spread(start.list[i], fields[i].type, offset + fields[i].offset, store);
  } else if (start.list.size() == 1) {
    Spread(start.list[0], type, offset, store);
  } else {
    report.Stop(*start.at, "one value is needed here");
  }
}

void c_Parser::StoreConstant(std::vector<u8>* to, const s_Type* type, u32 offset, s_Expr* value) {
  if (type->kind == e_Kind::array) {  // a text
    const s_Expr* text = build.Value(value);
    const u32 place = text->value - SCR_ADR_LITERALS;
    const bool known = text->what == e_Expr::constant && u64{place} + type->size <= program.literals.size();
    if (!known) report.Stop(*value->at, "a start value must be known while compiling");
    memcpy(to->data() + offset, program.literals.data() + place, type->size);
    return;
  }
  value = build.Convert(value, type, value->at);
  if (value->what != e_Expr::constant) report.Stop(*value->at, "a start value must be known while compiling");
  memcpy(to->data() + offset, &value->value, type->size);
}
