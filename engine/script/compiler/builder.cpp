/*
 * Builds the nodes of an expression from the operands up, giving each node its type and the token
 * where errors are told. Operators first turn arrays into pointers where a value is needed, then
 * settle a common type, cast both sides to it and hand the node to Fold, which replaces it by a
 * constant if its operands are constant. Implicit conversions pass through Fit and Convert,
 * written casts go straight to Cast. The builder owns the nodes, and the code behind a call of
 * report.Stop relies on that call not coming back.
 */
#include "engine/script/compiler/builder.h"

#include <algorithm>

#include "base/format.h"
#include "base/nearest.h"
#include "engine/script/byte_code.h"

namespace {

// Instructions that need no memory, worked out while compiling; false for a division by zero.
bool Evaluate(u8 code, u32 B, u32 C, u32* out) {
  // An instruction not listed here gives false too, and then `out` is left as it was.
  switch (code) {
#define X(name, result) \
  case OP_##name:       \
  case OP_##name##_I:   \
    *out = result;      \
    return true;
    SCR_WHOLE(X)
#undef X
#define X(name, sign)                        \
  case OP_##name:                            \
  case OP_##name##_I:                        \
    *out = SCR_Bits(SCR_F(B) sign SCR_F(C)); \
    return true;
    SCR_REAL(X)
#undef X
#define X(name, holds) \
  case OP_##name:      \
    *out = holds;      \
    return true;
    SCR_CONDITIONS(X)
#undef X
#define X(name, result) \
  case OP_##name:       \
    *out = result;      \
    return true;
    SCR_UNARY(X)
#undef X
    case OP_DIV:
    case OP_MOD:
      if (!C) return false;
      // The lowest number divided by -1 doesn't fit into 32 bits, which C++ leaves undefined for
      // signed numbers. Subtracting unsigned wraps instead: 0x80000000 stays 0x80000000, and the
      // remainder is 0.
      if (C == ~0u) {
        *out = code == OP_DIV ? 0u - B : 0;
        return true;
      }
      *out = static_cast<u32>(code == OP_DIV ? static_cast<i32>(B) / static_cast<i32>(C)
                                             : static_cast<i32>(B) % static_cast<i32>(C));
      return true;
    case OP_DIVU:
    case OP_MODU:
      if (!C) return false;
      *out = code == OP_DIVU ? B / C : B % C;
      return true;
    default:
      return false;
  }
}

// Whole, unsigned and real form of each operator.
struct s_Operator {
  u32 sign;
  u8 whole, is_unsigned, real;
};
// OP_COUNT stands where an operator has no real form, and Arithmetic refuses it. Where signed and
// unsigned share an instruction the low 32 bits come out the same; quotients, remainders and
// shifts to the right differ.
constexpr s_Operator ARITHMETIC[] = {
    {Sign("+"), OP_ADD, OP_ADD, OP_FADD},   {Sign("-"), OP_SUB, OP_SUB, OP_FSUB},
    {Sign("*"), OP_MUL, OP_MUL, OP_FMUL},   {Sign("/"), OP_DIV, OP_DIVU, OP_FDIV},
    {Sign("%"), OP_MOD, OP_MODU, OP_COUNT}, {Sign("&"), OP_AND, OP_AND, OP_COUNT},
    {Sign("|"), OP_OR, OP_OR, OP_COUNT},    {Sign("^"), OP_XOR, OP_XOR, OP_COUNT},
    {Sign("<<"), OP_SHL, OP_SHL, OP_COUNT}, {Sign(">>"), OP_SAR, OP_SHR, OP_COUNT},
};

// "Greater" of whole numbers is the opposite of "less or equal"; numbers that are none forbid that for real ones.
struct s_Comparison {
  u32 sign, mirrored;
  u8 whole, is_unsigned, real;
  bool whole_opposite, real_opposite;
};
// 5 > 3 in whole numbers runs OP_LE, which gives 0, and is then turned into 1. `mirrored` is the
// sign for swapped operands, so 3 < x becomes x > 3; it is not the opposite.
constexpr s_Comparison COMPARISONS[] = {
    {Sign("=="), Sign("=="), OP_EQ, OP_EQ, OP_FEQ, false, false},
    {Sign("!="), Sign("!="), OP_EQ, OP_EQ, OP_FEQ, true, true},
    {Sign("<"), Sign(">"), OP_LT, OP_LTU, OP_FLT, false, false},
    {Sign("<="), Sign(">="), OP_LE, OP_LEU, OP_FLE, false, false},
    {Sign(">"), Sign("<"), OP_LE, OP_LEU, OP_FGT, true, false},
    {Sign(">="), Sign("<="), OP_LT, OP_LTU, OP_FGE, true, false},
};

// Null tells Binary that the sign is no comparison. Compare uses the answer unchecked, so it must
// be given one of these signs.
const s_Comparison* FindComparison(u32 sign) {
  const auto* found =
      std::find_if(std::begin(COMPARISONS), std::end(COMPARISONS), [&](const auto& c) { return c.sign == sign; });
  return found == std::end(COMPARISONS) ? nullptr : found;
}

std::string SignText(u32 sign) {
  std::string text;
  // The characters lie in the sign with the last one in the lowest byte: 0x3c3c has an empty byte
  // on top, which is skipped, and gives "<<".
  for (int shift = 16; shift >= 0; shift -= 8) {
    if (const char c = static_cast<char>(sign >> shift)) text += c;
  }
  return text;
}

}  // namespace

// `out` needs room for two steps: real to a signed byte takes OP_FTOI and then OP_EXT8. No step at
// all means that the 32 bits can stay as they are.
u32 ConversionSteps(const s_Type* from, const s_Type* to, s_Step out[2]) {
  u32 n = 0;
  if (to->kind == e_Kind::real) {
    if (from->kind == e_Kind::real) return 0;
    out[n++] = {static_cast<u8>(from->size == 4 && !from->is_signed ? OP_UTOF : OP_ITOF), 0};
    return n;
  }
  if (from->kind == e_Kind::real) out[n++] = {static_cast<u8>(to->size == 4 && !to->is_signed ? OP_FTOU : OP_FTOI), 0};
  // Whether each value of the old type is also one of the new type. An unsigned byte fits into a
  // signed 16-bit number, but a signed byte does not fit into an unsigned one: -1 has to be masked
  // to 0xffff.
  const bool inside = from->kind == e_Kind::whole &&
                      (from->size < to->size ? to->is_signed || !from->is_signed
                                             : from->size == to->size && from->is_signed == to->is_signed);
  if (to->size == 4 || inside) return n;
  if (to->is_signed) {
    out[n++] = {static_cast<u8>(to->size == 1 ? OP_EXT8 : OP_EXT16), 0};
  } else {
    out[n++] = {OP_AND_I, to->size == 1 ? 0xffu : 0xffffu};
  }
  return n;
}

s_Expr* c_Builder::New(e_Expr what, const s_Type* type, const s_Token* at) {
  // A deque doesn't move its elements when it grows at the end, so pointers to nodes stay good as
  // long as the builder lives. A vector would break them.
  s_Expr& e = all.emplace_back();
  e.what = what;
  e.type = type;
  e.at = at;
  return &e;
}

s_Expr* c_Builder::Constant(u32 value, const s_Type* type, const s_Token* at) {
  s_Expr* e = New(e_Expr::constant, type, at);
  // Raw bits; for a real type these are the bits of the number, read back with SCR_F.
  e->value = value;
  return e;
}

s_Expr* c_Builder::Variable(s_Variable* var, const s_Token* at) {
  s_Expr* e = New(e_Expr::variable, var->type, at);
  e->var = var;
  return e;
}

bool c_Builder::IsPlace(const s_Expr* e) {
  // A part is only as changeable as the block around it, so a field of a call's result is no
  // place.
  return e->what == e_Expr::variable || e->what == e_Expr::behind || (e->what == e_Expr::part && IsPlace(e->a));
}

s_Expr* c_Builder::Part(s_Expr* block, const s_Type* type, u32 offset, const s_Token* at) {
  // A field of a constant record is constant too, and so is each part taken from it in turn.
  s_Expr* e = New(e_Expr::part, block->type->is_constant ? types.Constant(type) : type, at);
  e->a = block;
  e->value = offset;
  return e;
}

s_Expr* c_Builder::Member(s_Expr* block, const s_Token& name) {
  if (block->type->kind != e_Kind::record) {
    report.Stop(name, FMT_Text("'%s' has no fields%s", block->type->name,
                               block->type->kind == e_Kind::pointer ? ": write -> behind a pointer" : ""));
  }
  const s_RecordType& record = *block->type->record;
  if (!record.complete) report.Stop(name, "the fields of '" + record.name + "' are not known here");
  for (const s_Field& f : record.fields) {
    if (f.name == name.text) return Part(block, f.type, f.offset, &name);
  }
  c_Nearest nearest(name.text);
  for (const s_Field& f : record.fields) nearest.Look(f.name);
  report.Stop(name, "'" + record.name + "' has no field '" + name.text + "'" + nearest.Question());
}

s_Expr* c_Builder::Value(s_Expr* e) {
  if (e->type->kind != e_Kind::array) return e;
  s_Expr* pointer = Address(e, e->at);
  // Address gives a pointer to the whole array; here it becomes one to the first element, at the
  // same address. Setting the type is harmless to other nodes since each way out of Address makes
  // a new one. Constancy of the array passes to its elements.
  pointer->type = types.Pointer(e->type->is_constant ? types.Constant(e->type->to) : e->type->to);
  return pointer;
}

s_Expr* c_Builder::Behind(s_Expr* pointer, const s_Token* at) {
  pointer = Value(pointer);
  if (pointer->type->kind != e_Kind::pointer) report.Stop(*at, "'" + pointer->type->name + "' is no pointer");
  const s_Type* to = pointer->type->to;
  // Size 0 leaves nothing to read or count by.
  if (!to->size) report.Stop(*at, "nothing is known of what '" + pointer->type->name + "' points to");
  s_Expr* e = New(e_Expr::behind, to, at);
  e->a = pointer;
  return e;
}

s_Expr* c_Builder::Address(s_Expr* place, const s_Token* at) {
  const s_Type* type = types.Pointer(place->type);
  // &*p is p with its type set anew, so nothing is read from memory.
  if (place->what == e_Expr::behind) {
    s_Expr* e = New(e_Expr::convert, type, at);
    e->a = place->a;
    return IsConstant(place->a) ? Constant(place->a->value, type, at) : e;
  }
  if (!IsPlace(place) && !place->type->IsBlock()) report.Stop(*at, "only variables have an address");
  u32 offset = 0;
  s_Expr* root = place;
  // Nested parts add up: a part at 4 inside a part at 8 lies 12 bytes behind the root.
  for (; root->what == e_Expr::part; root = root->a) offset += root->value;
  if (root->what == e_Expr::variable) {
    s_Variable& var = *root->var;
    // Also set when an array becomes a pointer, since Value comes through here.
    var.addressed = true;
    if (var.place == e_Place::in_variables) return Constant(SCR_ADR_OWN + var.at + offset, type, at);
    if (var.place == e_Place::in_literals) return Constant(SCR_ADR_LITERALS + var.at + offset, type, at);
  }
  // A field at offset 8 behind the constant pointer 0 has the constant address 8.
  if (root->what == e_Expr::behind && IsConstant(root->a)) return Constant(root->a->value + offset, type, at);
  // The place is kept with its parts, so `offset` is not stored here.
  s_Expr* e = New(e_Expr::address, type, at);
  e->a = place;
  return e;
}

const s_Type* c_Builder::Common(const s_Type* a, const s_Type* b) const {
  a = Promoted(a);
  b = Promoted(b);
  if (a->kind == e_Kind::real || b->kind == e_Kind::real) return types.real;
  // Small numbers are promoted to signed ones before this, so two unsigned bytes add up as i_32.
  // One u_32 makes both sides unsigned: -1 counts as 0xffffffff there.
  return a == types.u_32 || b == types.u_32 ? types.u_32 : types.i_32;
}

s_Expr* c_Builder::Fold(s_Expr* e) {
  if (!IsConstant(e->a) || (e->b && !IsConstant(e->b))) return e;
  u32 value = 0;
  if (!Evaluate(e->code, e->a->value, e->b ? e->b->value : 0, &value)) report.Stop(*e->at, "division by zero");
  // Comparisons yield 0 or 1, and is_opposite flips that bit, so the constant matches what the
  // node stood for.
  return Constant(value ^ u32{e->is_opposite}, e->type, e->at);
}

c_Builder::e_Fit c_Builder::Fit(s_Expr* e, const s_Type* to) const {
  const s_Type* from = e->type;
  to = to->plain;
  if (from->plain == to) return e_Fit::exact;
  if (from->IsNumber() && to->IsNumber()) return e_Fit::converted;
  if (to->kind != e_Kind::pointer) return e_Fit::none;
  // Has to come before the test for pointers: a constant 0 is a whole number, yet fits any
  // pointer.
  if (IsNull(e)) return e_Fit::converted;
  if (from->kind != e_Kind::pointer && from->kind != e_Kind::array) return e_Fit::none;
  // Pointers to the same plain type count as exact, and one side pointing to nothing makes it a
  // conversion. Choose counts the difference.
  if (from->to->plain == to->to->plain) return e_Fit::exact;
  const bool any = from->to->kind == e_Kind::nothing || to->to->kind == e_Kind::nothing;
  return any ? e_Fit::converted : e_Fit::none;
}

s_Expr* c_Builder::Convert(s_Expr* e, const s_Type* type, const s_Token* at, const std::string& what) {
  if (Fit(e, type) == e_Fit::none) {
    const auto letters = [](const s_Type* t, u32 bytes) {
      return (t->kind == e_Kind::pointer || t->kind == e_Kind::array) && t->to->kind == e_Kind::whole &&
             t->to->size == bytes;
    };
    // Tells a text of bytes given where 16-bit letters are wanted, which a cast would hide rather
    // than cure.
    const bool is_wide = letters(type, 2) && letters(e->type, 1);
    const bool cast = e->type->IsScalar() && type->IsScalar();
    report.Stop(
        *at, FMT_Text("%sneeds '%s', not '%s'%s", what.empty() ? "this " : what + " ", type->plain->name, e->type->name,
                      is_wide ? ": a text of wide letters is written L\"...\""
                      : cast  ? ": write a cast if you mean it"
                              : ""));
  }
  return Cast(e, type, at);
}

s_Expr* c_Builder::Cast(s_Expr* e, const s_Type* type, const s_Token* at) {
  e = Value(e);
  type = type->plain;
  if (e->type->plain == type) return e;
  s_Expr* out = New(e_Expr::convert, type, at);
  out->a = e;
  // Anything may be cast to nothing. This has to leave before the scalar test below, which would
  // refuse it.
  if (type->kind == e_Kind::nothing) return out;
  const bool pointer_and_real = (e->type->kind == e_Kind::pointer && type->kind == e_Kind::real) ||
                                (e->type->kind == e_Kind::real && type->kind == e_Kind::pointer);
  if (!e->type->IsScalar() || !type->IsScalar() || pointer_and_real) {
    report.Stop(*at, "'" + e->type->name + "' cannot become '" + type->name + "'");
  }
  if (!IsConstant(e)) return out;
  s_Step steps[2];
  const u32 n = ConversionSteps(e->type, type, steps);
  u32 value = e->value;
  // The same steps as for a value that isn't constant, run now: 300 cast to an unsigned byte is
  // masked with 0xff and gives 44.
  for (u32 i = 0; i < n; i++) Evaluate(steps[i].code, value, steps[i].constant, &value);
  return Constant(value, type, at);
}

s_Expr* c_Builder::Condition(s_Expr* e) {
  e = Value(e);
  if (!e->type->IsScalar()) report.Stop(*e->at, "'" + e->type->name + "' is neither true nor false");
  // Callers test a constant condition by its bits, and -0.0 has its sign bit set. Comparing as a
  // real number first makes it false.
  if (IsConstant(e) && e->type->kind == e_Kind::real) return Constant(SCR_F(e->value) != 0, types.i_32, e->at);  // -0.0
  return e;
}

s_Expr* c_Builder::Moved(s_Expr* pointer, s_Expr* count, bool back, const s_Token* at) {
  if (!pointer->type->to->size) report.Stop(*at, "'" + pointer->type->name + "' cannot be counted on");
  if (count->type->kind != e_Kind::whole) report.Stop(*at, "a pointer moves by whole numbers only");
  s_Expr* e = New(e_Expr::moved, pointer->type->plain, at);
  e->a = pointer;
  e->b = count;
  // Bytes per step, with going back as a wrapped negative. For elements of 4 bytes, 100 moved back
  // by 3 is 100 + 3 * 0xfffffffc, which wraps to 88.
  e->value = back ? 0u - pointer->type->to->size : pointer->type->to->size;
  if (IsConstant(pointer) && IsConstant(count)) return Constant(pointer->value + count->value * e->value, e->type, at);
  return e;
}

s_Expr* c_Builder::Arithmetic(u32 sign, s_Expr* a, s_Expr* b, const s_Token* at) {
  const bool pa = a->type->kind == e_Kind::pointer, pb = b->type->kind == e_Kind::pointer;
  const bool plus = sign == Sign("+"), minus = sign == Sign("-");
  if (pa && !pb && (plus || minus)) return Moved(a, b, minus, at);
  if (pb && !pa && plus) return Moved(b, a, false, at);
  if (pa && pb && minus && a->type->to->plain == b->type->to->plain && a->type->to->size) {
    // Addresses 112 and 100 with elements of 4 bytes are 12 bytes and so 3 elements apart. Both
    // sides are whole numbers by now, so the nested calls don't come back here.
    s_Expr* bytes = Arithmetic(sign, Cast(a, types.i_32, at), Cast(b, types.i_32, at), at);
    return Arithmetic(Sign("/"), bytes, Constant(a->type->to->size, types.i_32, at), at);
  }
  // `op` is used as found, so the sign must be one from ARITHMETIC.
  const auto* op =
      std::find_if(std::begin(ARITHMETIC), std::end(ARITHMETIC), [&](const auto& o) { return o.sign == sign; });
  const bool numbers = a->type->IsNumber() && b->type->IsNumber();
  const bool shift = sign == Sign("<<") || sign == Sign(">>");
  // A shift takes its type from the left side alone: a signed number shifted by an unsigned count
  // stays signed. A real count falls through to Common, gives a real type and is refused below, as
  // shifts have no real form.
  const s_Type* type = !numbers                                  ? nullptr
                       : shift && b->type->kind == e_Kind::whole ? Promoted(a->type)
                                                                 : Common(a->type, b->type);
  if (!type || (type->kind == e_Kind::real && op->real == OP_COUNT)) {
    report.Stop(*at, FMT_Text("'%s' does not work on '%s' and '%s'", SignText(sign), a->type->name, b->type->name));
  }
  s_Expr* e = New(e_Expr::binary, type, at);
  e->code = type->kind == e_Kind::real ? op->real : type->is_signed ? op->whole : op->is_unsigned;
  e->a = Cast(a, type, at);
  e->b = Cast(b, shift ? Promoted(b->type) : type, at);
  const bool either_way = e->code == OP_ADD || e->code == OP_MUL || e->code == OP_AND || e->code == OP_OR ||
                          e->code == OP_XOR || e->code == OP_FADD || e->code == OP_FMUL;
  // Puts a lone constant into `b`, so 5 + x is built as x + 5. Only for operators where the order
  // of operands doesn't change the result.
  if (either_way && IsConstant(e->a)) std::swap(e->a, e->b);
  return Fold(e);
}

s_Expr* c_Builder::Compare(u32 sign, s_Expr* a, s_Expr* b, const s_Token* at) {
  // A lone constant goes to the right here as well, with the sign mirrored so that the meaning
  // stays.
  if (IsConstant(a) && !IsConstant(b)) {
    std::swap(a, b);
    sign = FindComparison(sign)->mirrored;
  }
  const s_Comparison& c = *FindComparison(sign);
  // Pointers are compared as unsigned addresses. One side fitting the other is enough, so a
  // pointer can be compared with 0 from either side.
  const s_Type* type = types.u_32;
  if (a->type->IsNumber() && b->type->IsNumber()) {
    type = Common(a->type, b->type);
  } else if ((a->type->kind != e_Kind::pointer || Fit(b, a->type) == e_Fit::none) &&
             (b->type->kind != e_Kind::pointer || Fit(a, b->type) == e_Fit::none)) {
    report.Stop(*at, FMT_Text("'%s' and '%s' cannot be compared", a->type->name, b->type->name));
  }
  s_Expr* e = New(e_Expr::compare, types.i_32, at);
  const bool real = type->kind == e_Kind::real;
  e->code = real ? c.real : type->is_signed ? c.whole : c.is_unsigned;
  e->is_opposite = real ? c.real_opposite : c.whole_opposite;
  e->a = Cast(a, type, at);
  e->b = Cast(b, type, at);
  return Fold(e);
}

static bool IsText(const s_Expr* e) { return e->type->kind == e_Kind::array && e->at && e->at->what == e_Token::text; }

s_Expr* c_Builder::Binary(u32 sign, s_Expr* a, s_Expr* b, const s_Token* at) {
  if (sign == Sign("&&") || sign == Sign("||")) {
    s_Expr* e = New(sign == Sign("&&") ? e_Expr::both : e_Expr::either, types.i_32, at);
    e->a = Condition(a);
    e->b = Condition(b);
    // A constant on one side only is not enough to fold: in 0 && f() the call stays in the tree.
    if (!IsConstant(e->a) || !IsConstant(e->b)) return e;
    const bool x = e->a->value != 0, y = e->b->value != 0;
    return Constant(sign == Sign("&&") ? x && y : x || y, types.i_32, at);
  }
  // Has to be asked before Value, which turns the array that IsText looks for into a pointer.
  if (FindComparison(sign) && (IsText(a) || IsText(b)))
    report.Warn(*at, "this compares where the texts lie; strcmp compares texts");
  a = Value(a);
  b = Value(b);
  return FindComparison(sign) ? Compare(sign, a, b, at) : Arithmetic(sign, a, b, at);
}

s_Expr* c_Builder::Unary(u32 sign, s_Expr* a, const s_Token* at) {
  if (sign == '*') return Behind(a, at);
  // Taken before Value below: & needs the place itself, and of an array it gives a pointer to the
  // whole array.
  if (sign == '&') return Address(a, at);
  if (sign == '!') {
    s_Expr* e = New(e_Expr::opposite, types.i_32, at);
    e->a = Condition(a);
    return IsConstant(e->a) ? Constant(!e->a->value, types.i_32, at) : e;
  }
  a = Value(a);
  if (!a->type->IsNumber() || (sign == '~' && a->type->kind == e_Kind::real)) {
    report.Stop(*at, FMT_Text("'%s' does not work on '%s'", SignText(sign), a->type->name));
  }
  a = Cast(a, Promoted(a->type), at);
  if (sign == '+') return a;
  s_Expr* e = New(e_Expr::unary, a->type, at);
  e->code = sign == '~' ? OP_NOT : a->type->kind == e_Kind::real ? OP_FNEG : OP_NEG;
  e->a = a;
  return Fold(e);
}

void c_Builder::CheckPlace(const s_Expr* e, const s_Token* at) {
  if (!IsPlace(e)) report.Stop(*at, "this cannot be changed");
  if (e->type->is_constant) report.Stop(*at, "this is constant");
  if (e->type->kind == e_Kind::array) report.Stop(*at, "an array cannot be changed as a whole");
}

s_Expr* c_Builder::Assign(s_Expr* place, s_Expr* value, const s_Token* at, bool first) {
  // The first value of a variable may go into a constant one, so only later changes are checked.
  if (!first) CheckPlace(place, at);
  s_Expr* e = New(e_Expr::assign, place->type->plain, at);
  e->a = place;
  e->b = Convert(value, place->type, value->at);
  return e;
}

s_Expr* c_Builder::Update(u32 sign, s_Expr* place, s_Expr* value, const s_Token* at, bool answer_old) {
  CheckPlace(place, at);
  s_Expr* e = New(e_Expr::update, place->type->plain, at);
  e->a = place;
  // Stands for the value before the change, so the place appears once in the tree and not again as
  // an operand. An unsigned byte holding 255 and raised by 1 is 256 as i_32, and converting it
  // back masks it to 0.
  e->c = New(e_Expr::old, place->type->plain, at);
  e->b = Convert(Binary(sign, e->c, value, at), place->type, at);
  e->answers_old = answer_old;
  return e;
}

s_Expr* c_Builder::Choice(s_Expr* condition, s_Expr* a, s_Expr* b, const s_Token* at) {
  condition = Condition(condition);
  a = Value(a);
  b = Value(b);
  // Unless both are numbers or `a` is a plain 0, the second answer has to fit the type of the
  // first.
  const s_Type* type = a->type->plain;
  if (a->type->IsNumber() && b->type->IsNumber())
    type = Common(a->type, b->type);
  else if (IsNull(a))
    type = b->type->plain;
  a = Convert(a, type, at);
  b = Convert(b, type, at);
  // Picked only after both answers were converted, so 1 ? 2 : 3.0 is the real number 2.0 and
  // errors in the unused answer are still told.
  if (IsConstant(condition)) return condition->value ? a : b;
  s_Expr* e = New(e_Expr::choice, type, at);
  e->a = condition;
  e->b = a;
  e->c = b;
  return e;
}

s_Expr* c_Builder::Sequence(s_Expr* a, s_Expr* b, const s_Token* at) {
  b = Value(b);
  s_Expr* e = New(e_Expr::sequence, b->type, at);
  e->a = a;
  e->b = b;
  return e;
}

// Chooses the form with the fewest conversions among those that take these arguments. Two that differ only in their
// result are one for the caller: the one that answers something.
s_Callable* c_Builder::Choose(const std::vector<s_Callable*>& forms, const std::vector<s_Expr*>& list,
                              const s_Token* at) {
  s_Callable* best = nullptr;
  // ~0u as a count of conversions means that a form doesn't fit; as the start value it lets the
  // first fitting form win.
  u32 least = ~0u;
  bool equal = false;
  for (s_Callable* form : forms) {
    const size_t wanted = form->arguments.size();
    if (list.size() < wanted || (list.size() > wanted && !form->further)) continue;
    u32 conversions = 0;
    for (size_t i = 0; i < wanted && conversions != ~0u; i++) {
      const e_Fit fit = Fit(list[i], form->arguments[i]);
      conversions = fit == e_Fit::none ? ~0u : conversions + (fit == e_Fit::converted);
    }
    if (conversions == ~0u || conversions > least) continue;
    const bool same = best && conversions == least && best->arguments == form->arguments;
    // A form with fewer conversions clears an earlier tie. For a byte, forms taking i_32 and real
    // need one conversion each and tie; for an i_32 the first needs none and wins.
    equal = best && conversions == least && !same;
    if (!same || best->result->kind == e_Kind::nothing) best = form;
    least = conversions;
  }
  if (equal) report.Stop(*at, "two forms of '" + at->text + "' fit equally well: write casts");
  return best;
}

s_Expr* c_Builder::Call(const std::vector<s_Callable*>& forms, std::vector<s_Expr*> list, const s_Token* at) {
  for (s_Expr*& e : list) e = Value(e);
  s_Callable* f = Choose(forms, list, at);
  if (!f && forms.size() > 1) report.Stop(*at, "no form of '" + at->text + "' takes these arguments");
  // With a single form a failed choice goes on with it, so that the checks below can name the
  // argument or the count that is wrong. `forms` must not be empty.
  if (!f) f = forms[0];
  if (list.size() < f->arguments.size() || (list.size() > f->arguments.size() && !f->further)) {
    report.Stop(*at, FMT_Text("'%s' takes %u argument%s, not %u", at->text, f->arguments.size(),
                              f->arguments.size() == 1 ? "" : "s", list.size()));
  }
  s_Expr* e = New(e_Expr::call, f->result, at);
  e->function = f;
  for (size_t i = 0; i < list.size(); i++) {
    if (i < f->arguments.size()) {
      list[i] = Convert(list[i], f->arguments[i], list[i]->at, FMT_Text("argument %u of '%s'", i + 1, at->text));
    } else if (!list[i]->type->IsScalar()) {
      report.Stop(*list[i]->at, "only numbers and texts can be given here");
    } else if (list[i]->type->IsNumber()) {
      // Further arguments have no declared type, so small whole numbers are widened to i_32;
      // pointers go as they are.
      list[i] = Cast(list[i], Promoted(list[i]->type), list[i]->at);
    }
  }
  if (list.size() > f->arguments.size() + SCR_MAX_FURTHER) report.Stop(*at, "too many arguments");
  // Last use of `list`, as moving empties it; the counts above need it whole.
  e->list = std::move(list);
  return e;
}
