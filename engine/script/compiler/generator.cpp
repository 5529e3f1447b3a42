/*
 * Walks the typed trees of one function at a time and appends its byte code, line records and
 * imports to the shared program. Statements drive expressions, expressions hand back the number of
 * the register that holds their value, and places travel as an s_Where until Load, Store or
 * Address turns them into instructions. `top` and `frame` work as stacks that are saved and put
 * back around a construct, while `most` and `frame_most` keep their high marks. Jump distances and
 * frame offsets stay provisional while the body is generated, so Finish has to run after the last
 * instruction.
 */
#include "engine/script/compiler/generator.h"

#include <algorithm>

#include "engine/script/compiler/builder.h"
#include "engine/script/records.h"

namespace {

// Conditions are six instructions in a row: compare, compare with a constant, and four jumps.
constexpr u8 Jumping(u8 condition, bool when, bool constant) {
  // Depends on the order of the opcodes: +2 jumps when the condition holds, +3 when it does not,
  // +4 and +5 do the same against a constant. Jumping(OP_EQ, true, true) is therefore OP_EQ + 4.
  return static_cast<u8>(condition + 2 + (when ? 0 : 1) + (constant ? 2 : 0));
}

// For these four the next opcode is not a constant form, so Binary loads a constant divisor into a
// register instead of adding 1 to the code.
bool HasConstantForm(u8 code) { return code != OP_DIV && code != OP_MOD && code != OP_DIVU && code != OP_MODU; }

struct s_Access {
  u8 load, store;
};
// Loads widen to a full register and so depend on the sign; a store only drops the upper bits and
// needs one form per size. Sizes other than 1 and 2 count as a word.
s_Access AccessOf(const s_Type* type) {
  if (type->size == 1) return {static_cast<u8>(type->is_signed ? OP_L8 : OP_LU8), OP_S8};
  if (type->size == 2) return {static_cast<u8>(type->is_signed ? OP_L16 : OP_LU16), OP_S16};
  return {OP_L32, OP_S32};
}

// Searches the operands and the list recursively; a null operand ends a branch. It sees the
// variable only where the tree names it.
bool Mentions(const s_Expr* e, const s_Variable* var) {
  return e && (e->var == var || Mentions(e->a, var) || Mentions(e->b, var) || Mentions(e->c, var) ||
               std::ranges::any_of(e->list, [&](const s_Expr* part) { return Mentions(part, var); }));
}

}  // namespace

// ---- instructions, registers, frame ----

void c_Generator::Emit(u8 code, u32 a, u32 b, u32 c, u32 x) {
  const auto at = static_cast<u32>(program.code.size());
  // A line record is added only when the line or file changes, and holds for the instructions from
  // `at` up to the next record.
  if (here &&
      (program.lines.empty() || program.lines.back().line != here->line || program.lines.back().file != here->file)) {
    program.lines.push_back({at, here->file, static_cast<u16>(std::min(here->line, 0xffffu))});
  }
  program.code.push_back({code, static_cast<u8>(a), static_cast<u8>(b), static_cast<u8>(c), static_cast<i32>(x)});
}

void c_Generator::Jump(u8 code, u32 a, u32 b, u32 label) {
  // The position is taken before Emit, so `at` is the index of the jump itself. Operands must be
  // generated before this call, or `at` would point at their code.
  jumps.push_back({static_cast<u32>(program.code.size()), label, false});
  Emit(code, a, b, 0, 0);
}

void c_Generator::ShortJump(u8 code, u32 a, u32 constant, u32 label) {
  // `x` is taken by the constant here, so Finish puts the distance into `b` and `c`, which leaves
  // it only 16 bits.
  jumps.push_back({static_cast<u32>(program.code.size()), label, true});
  Emit(code, a, 0, 0, constant);
}

u32 c_Generator::Register() {
  // `top` is the next free register as well as the number in use. Stop leaves by an exception that
  // Function catches.
  if (top >= SCR_MAX_REGISTERS) report.Stop(here ? *here : function->token, "this is too long for one expression");
  most = std::max(most, top + 1);
  return top++;
}

u32 c_Generator::Frame(const s_Type* type) {
  // Offsets count up from the frame's start for now. With `frame` at 4, a type of 6 bytes gets
  // place 4 and `frame` moves on to 12.
  const u32 place = SCR_AlignUp(frame, 4);
  frame = SCR_AlignUp(place + type->size, 4);
  frame_most = std::max(frame_most, frame);
  if (frame > SCR_MAX_STACK)
    report.Stop(here ? *here : function->token, "the variables of '" + function->name + "' take too much of the stack");
  listing.Local(type, place);
  return place;
}

// The register for a result, given that those from `kept` on are free again.
u32 c_Generator::Result(u32 want, u32 kept) {
  // The result may land in a register that held an operand. That works because the operands are
  // already computed and the instruction reads them before it writes, so nothing else may be
  // emitted in between that still needs them.
  top = kept;
  return want == ANY ? Register() : want;
}

u32 c_Generator::Constant(u32 value, u32 want) {
  const u32 r = want == ANY ? Register() : want;
  Emit(OP_LDI, r, 0, 0, value);
  return r;
}

// ---- functions ----

void c_Generator::Place(s_Variable* var, u32 registers_needed) {
  // A register cannot be pointed to, so variables whose address is taken go to the frame, as do
  // blocks and whatever comes after the registers for variables have run out.
  if (var->type->IsScalar() && !var->addressed && top + registers_needed < VARIABLES) {
    var->place = e_Place::in_register;
    var->at = Register();
  } else {
    var->place = e_Place::in_frame;
    var->at = Frame(var->type);
  }
}

void c_Generator::Function(const s_Callable& f, c_Parser::s_Body* body) {
  function = &f;
  here = &f.token;
  // The state of the previous function is dropped here; only `program` and `listing` carry over
  // from one function to the next.
  top = most = frame = frame_most = 0;
  labels.clear();
  jumps.clear();
  leave.clear();
  again.clear();
  case_labels.clear();
  const auto first = static_cast<u32>(program.code.size());
  const bool block_answer = f.result->IsBlock();
  // The address for a block answer comes in ahead of the arguments, in register 0, which shifts
  // each argument up by one. Call lays out its registers the same way.
  if (block_answer) answer_place = Register();
  const u32 count = static_cast<u32>(f.arguments.size());
  for (u32 i = 0; i < count; i++) Register();
  s_SCR_Function& out = program.functions[f.index];
  out.first = first;
  out.arguments = static_cast<u16>(top);
  try {
    for (u32 i = 0; body && i < count; i++) {
      s_Variable* var = body->parameters[i];
      const u32 r = i + block_answer;
      if (var->type->IsBlock()) {  // its address; the caller has made the copy
        var->place = e_Place::behind_register;
        var->at = r;
      } else if (var->addressed) {
        var->place = e_Place::in_frame;
        var->at = Frame(var->type);
        Store({s_Where::in_frame, 0, 0, 0, var->at}, var->type, r);
      } else {
        var->at = r;
      }
    }
    if (body) Statement(body->block);
  } catch (const s_CompileError&) {}
  End();
  Finish(first, f.index);
}

// A function that ends without `return` answers 0, the script's entry 1.
void c_Generator::End() {
  if (function->result->kind != e_Kind::nothing) Emit(OP_LDI, 0, 0, 0, function->name == "OnEvent" ? 1 : 0);
  Emit(OP_RET, 0, 0, 0, 0);
}

// Sets jumps, and frame places, which count back from the frame's end.
void c_Generator::Finish(u32 first, u32 index) {
  for (const s_Jump& j : jumps) {
    // Distances count from the instruction after the jump: a jump at 10 to a label at 15 gets 4,
    // and one to itself gets -1.
    const auto by = static_cast<i32>(labels[j.label] - j.at - 1);
    s_SCR_Op& op = program.code[j.at];
    if (!j.is_short) {
      op.x = by;
      continue;
    }
    if (by != static_cast<i16>(by)) report.Error(function->token, "'" + function->name + "' is too long");
    // Low byte first: a distance of -3 becomes 0xfd in `b` and 0xff in `c`.
    op.b = static_cast<u8>(by);
    op.c = static_cast<u8>(by >> 8);
  }
  s_SCR_Function& out = program.functions[index];
  out.frame = frame_most;
  out.registers = static_cast<u16>(std::max(most, SCR_VECTOR_WORDS));
  // The frame's size is known only now that the whole body is generated. In a frame of 16 bytes,
  // offset 4 becomes -12. The loop starts at `first` because earlier functions have already been
  // converted with their own size.
  for (size_t i = first; i < program.code.size(); i++) {
    s_SCR_Op& op = program.code[i];
    if (op.op == OP_LF || op.op == OP_SF || op.op == OP_AF) op.x -= static_cast<i32>(frame_most);
  }
}

// ---- statements ----

void c_Generator::Statement(const s_Stmt* s) {
  here = s->at;
  const u32 registers = top, bytes = frame;
  switch (s->what) {
    case e_Stmt::nothing:
      break;
    case e_Stmt::expression:
      Effect(s->a);
      // Gives back the temporaries, and also the frame space that Call took for block arguments
      // and answers. Call cannot do that itself, since its answer may be an address in that space.
      top = registers;
      frame = bytes;
      break;
    case e_Stmt::variable:
      Variable(s);
      break;
    case e_Stmt::block: {
      for (const s_Stmt* part : s->list) Statement(part);
      // With `whole` set the variables declared inside keep their places after the block, so later
      // statements around it can still use them.
      if (!s->whole) {
        top = registers;
        frame = bytes;
      }
      break;
    }
    case e_Stmt::choice: {
      const u32 no = Label(), end = Label();
      JumpIf(s->a, false, no);
      top = registers;
      Statement(s->first);
      // Without an `else` the first branch simply falls through to `no`, which then stands at the
      // same spot as `end`.
      if (s->other) Jump(OP_JMP, 0, 0, end);
      Put(no);
      if (s->other) Statement(s->other);
      Put(end);
      break;
    }
    case e_Stmt::loop:
    case e_Stmt::loop_after:
      Loop(s);
      break;
    case e_Stmt::select:
      Select(s);
      break;
    case e_Stmt::label:
      // Select has to enter the label in the map before it generates the body in which this
      // statement stands.
      Put(case_labels[s]);
      break;
    case e_Stmt::leave:
      Jump(OP_JMP, 0, 0, leave.back());
      break;
    case e_Stmt::again:
      Jump(OP_JMP, 0, 0, again.back());
      break;
    case e_Stmt::answer:
      Answer(s);
      break;
  }
}

void c_Generator::Variable(const s_Stmt* s) {
  s_Variable* var = s->var;
  Place(var, 1);
  // Unless `whole` is set, the variable is cleared where its declaration stands, and so again in
  // each round of a loop. The statements in the list then run on top of the zeros.
  if (!s->whole) {
    const u32 kept = top;
    if (var->place == e_Place::in_register) {
      Emit(OP_LDI, var->at, 0, 0, 0);
    } else {
      const u32 r = Register();
      Emit(OP_AF, r, 0, 0, var->at);
      // Clears up to the next multiple of 4, which stays inside the variable's place because Frame
      // rounds sizes up the same way.
      Emit(OP_CLR, r, 0, 0, SCR_AlignUp(var->type->size, 4));
    }
    top = kept;
  }
  for (const s_Stmt* value : s->list) Statement(value);
}

// `i++` and `i < end` at the end of a loop are one instruction.
bool c_Generator::CountedLoop(const s_Stmt* s, u32 body) {
  const s_Expr* step = s->step;
  const s_Expr* test = s->a;
  if (!step || !test || step->what != e_Expr::update || test->what != e_Expr::compare || test->code != OP_LT ||
      test->is_opposite)
    return false;
  const s_Expr* var = step->a;
  const s_Expr* sum = step->b;
  const bool counts = var->what == e_Expr::variable && var->var->place == e_Place::in_register &&
                      var->type->size == 4 && sum->what == e_Expr::binary && sum->code == OP_ADD &&
                      sum->a->what == e_Expr::old && IsConstant(sum->b) && sum->b->value == 1;
  if (!counts || test->a->what != e_Expr::variable || test->a->var != var->var) return false;
  if (Mentions(test->b, var->var)) return false;  // the end is worked out before the step
  const u32 kept = top;
  if (IsConstant(test->b))
    ShortJump(OP_LOOP_I, var->var->at, test->b->value, body);
  else
    Jump(OP_LOOP, var->var->at, Value(test->b), body);
  top = kept;
  return true;
}

// The condition stands at the end, so that each round jumps once, and before the first round a second time.
void c_Generator::Loop(const s_Stmt* s) {
  const u32 registers = top, bytes = frame;
  const u32 body = Label(), next = Label(), end = Label();
  if (s->first) Statement(s->first);
  const bool endless = !s->a || (IsConstant(s->a) && s->a->value);
  // Only e_Stmt::loop tests before the first round; loop_after goes straight into the body. A
  // constant condition other than 0 needs no test at either end.
  if (s->what == e_Stmt::loop && !endless) JumpIf(s->a, false, end);
  leave.push_back(end);
  again.push_back(next);
  Put(body);
  Statement(s->other);
  // `again` leads here and not to `body`, so that the step and the test still run.
  Put(next);
  // The step and the test stand after the body in the code but belong to the loop's own line, so
  // the line records are pointed back to it.
  here = s->step ? s->step->at : s->a ? s->a->at : s->at;
  if (!CountedLoop(s, body)) {
    if (s->step) Effect(s->step);
    if (endless)
      Jump(OP_JMP, 0, 0, body);
    else
      JumpIf(s->a, true, body);
  }
  Put(end);
  leave.pop_back();
  again.pop_back();
  top = registers;
  frame = bytes;
}

// Emits the dispatch first and the body after it, as one run of code with the labels inside, so a
// case without a jump at its end falls into the next.
void c_Generator::Select(const s_Stmt* s) {
  const u32 registers = top;
  const u32 end = Label();
  u32 otherwise = end;
  std::vector<std::pair<i32, u32>> cases;
  for (const s_Stmt* label : s->list) {
    const u32 to = Label();
    case_labels[label] = to;
    if (label->is_default) otherwise = to;
    for (const u32 value : label->cases) cases.emplace_back(static_cast<i32>(value), to);
  }
  std::sort(cases.begin(), cases.end());
  const u32 value = Value(s->a);
  // Worked out in 64 bits, since the distance between the lowest and the highest i32 does not fit
  // in 32.
  const i64 range = cases.empty() ? 0 : i64{cases.back().first} - cases.front().first + 1;
  // A table pays only when the values lie close together. Cases 1, 2, 3 and 6 span 6, within 4 *
  // 3, and get six jumps, of which those for 4 and 5 go to `otherwise`. Cases 1, 2, 3 and 100 are
  // compared one by one.
  if (cases.size() >= 4 && range <= static_cast<i64>(cases.size()) * 3) {
    // A register of its own, because `value` may be the variable's own register, which the
    // subtraction must not change.
    const u32 r = Register();
    Emit(OP_SUB_I, r, value, 0, static_cast<u32>(cases.front().first));
    Emit(OP_JTAB, r, 0, 0, static_cast<u32>(range));
    i32 next = cases.front().first;
    for (const auto& [number, label] : cases) {
      for (; next < number; next++) Jump(OP_JMP, 0, 0, otherwise);
      Jump(OP_JMP, 0, 0, label);
      next++;
    }
  } else {
    for (const auto& [number, label] : cases) {
      ShortJump(Jumping(OP_EQ, true, true), value, static_cast<u32>(number), label);
    }
  }
  Jump(OP_JMP, 0, 0, otherwise);
  top = registers;
  // Only `leave` gets an entry: an `again` inside the body belongs to the loop around it.
  leave.push_back(end);
  Statement(s->other);
  leave.pop_back();
  Put(end);
}

void c_Generator::Answer(const s_Stmt* s) {
  const u32 kept = top;
  if (!s->a) return End();
  const u32 r = Value(s->a);
  if (function->result->IsBlock()) {
    // A block is copied to the place that the caller provided, since the function's own frame does
    // not outlast the call.
    Emit(OP_CPY, answer_place, r, 0, function->result->size);
    Emit(OP_RET, answer_place, 0, 0, 0);
  } else {
    Emit(OP_RET, r, 0, 0, 0);
  }
  top = kept;
}

// ---- places ----

c_Generator::s_Where c_Generator::Pointed(s_Expr* pointer) {
  s_Where w;
  if (IsConstant(pointer)) {
    // Unsigned on purpose: an address below SCR_ADR_OWN wraps to a huge number and fails the same
    // single comparison as one beyond the variables.
    const u32 offset = pointer->value - SCR_ADR_OWN;
    if (offset < program.variables) return {s_Where::in_variables, 0, 0, 0, offset};
    w.base = Constant(pointer->value, ANY);
    return w;
  }
  if (pointer->what == e_Expr::convert && pointer->a->type->size == 4) return Pointed(pointer->a);
  // Taking the address and going through it cancel out, so a variable reached this way keeps its
  // direct instructions.
  if (pointer->what == e_Expr::address) return Locate(pointer->a);
  if (pointer->what != e_Expr::moved) {
    w.base = Value(pointer);
    return w;
  }
  if (IsConstant(pointer->b)) {
    w = Pointed(pointer->a);
    // The product wraps in 32 bits, so negative steps work too: -1 with a step of 4 adds
    // 0xfffffffc, which takes 4 off.
    w.offset += pointer->b->value * pointer->value;
    return w;
  }
  // With a fixed array of words the address itself serves as the offset, and only the index needs
  // a register.
  if (IsConstant(pointer->a) && pointer->value == 4)
    return {s_Where::in_array, 0, Value(pointer->b), 4, pointer->a->value};
  w.base = Value(pointer->a);
  w.index = Value(pointer->b);
  w.scale = pointer->value;
  return w;
}

c_Generator::s_Where c_Generator::Locate(s_Expr* place) {
  if (place->what == e_Expr::part) {
    // A part is its owner's place plus a constant, so nested parts add up to one offset and cost
    // no instructions.
    s_Where w = Locate(place->a);
    w.offset += place->value;
    return w;
  }
  if (place->what == e_Expr::behind) return Pointed(place->a);
  if (place->what != e_Expr::variable) return {s_Where::memory, Value(place), 0, 0, 0};  // a block that a call answers
  const s_Variable& var = *place->var;
  switch (var.place) {
    case e_Place::in_register:
      return {s_Where::in_register, var.at, 0, 0, 0};
    case e_Place::in_frame:
      return {s_Where::in_frame, 0, 0, 0, var.at};
    case e_Place::in_variables:
      return {s_Where::in_variables, 0, 0, 0, var.at};
    case e_Place::behind_register:
      return {s_Where::memory, var.at, 0, 0, 0};
    default:
      return {s_Where::memory, Constant(SCR_ADR_LITERALS + var.at, ANY), 0, 0, 0};
  }
}

// Puts the address into a register. `kept` is where `top` may fall back to; a caller that still
// needs registers above that must pass its current `top` instead.
u32 c_Generator::Address(const s_Where& w, u32 want, u32 kept) {
  const u32 r = Result(want, kept);
  if (w.what == s_Where::in_frame) {
    // OP_AF gets only whole words inside the frame, the rest is added after it: offset 6 becomes 4
    // plus 2. An offset before the frame has wrapped to a huge number, so it starts from 0 and is
    // added in full.
    const u32 inside = w.offset < frame_most ? w.offset & ~3u : 0;
    Emit(OP_AF, r, 0, 0, inside);
    if (w.offset != inside) Emit(OP_ADD_I, r, r, 0, w.offset - inside);
  } else if (w.what == s_Where::in_variables) {
    Emit(OP_LDI, r, 0, 0, SCR_ADR_OWN + w.offset);
  } else if (w.what == s_Where::in_array) {
    Emit(OP_MUL_I, r, w.index, 0, w.scale);
    Emit(OP_ADD_I, r, r, 0, w.offset);
  } else if (w.scale) {
    // The result may be one of the two registers that make it up.
    u32 index = w.index;
    if (w.scale != 1) {
      // Result has lowered `top`, so base and index may now count as free. With base in 10, index
      // in 11 and `kept` at 10, the result is 10 and the scaled index must go to 12, or it would
      // overwrite an operand.
      top = std::max({top, w.base + 1, w.index + 1});
      index = Register();
      Emit(OP_MUL_I, index, w.index, 0, w.scale);
    }
    Emit(OP_ADD, r, w.base, index, 0);
    if (w.offset) Emit(OP_ADD_I, r, r, 0, w.offset);
    top = std::max(kept, want == ANY ? r + 1 : kept);
  } else if (w.offset) {
    Emit(OP_ADD_I, r, w.base, 0, w.offset);
  } else if (r != w.base) {
    Emit(OP_MOV, r, w.base, 0, 0);
  }
  return r;
}

// A whole word of the frame or the variables has instructions of its own. An index beyond the end has not.
bool c_Generator::IsWord(const s_Where& w, const s_Type* type) const {
  if (w.what != s_Where::in_frame && w.what != s_Where::in_variables) return false;
  const u32 end = w.what == s_Where::in_frame ? frame_most : program.variables;
  return type->size == 4 && w.offset % 4 == 0 && w.offset < end;
}

// A variable in a register is answered with that very register and no copy. The caller must not
// write to it, and must copy it if the variable may change before the value is used.
u32 c_Generator::Load(const s_Where& w, const s_Type* type, u32 want, u32 kept) {
  if (w.what == s_Where::in_register) {
    top = kept;
    if (want == ANY || want == w.base) return w.base;
    Emit(OP_MOV, want, w.base, 0, 0);
    return want;
  }
  if (IsWord(w, type)) {
    const u32 r = Result(want, kept);
    Emit(w.what == s_Where::in_frame ? OP_LF : OP_LG, r, 0, 0, w.offset);
    return r;
  }
  if (w.what == s_Where::in_array && type->size == 4) {
    const u32 r = Result(want, kept);
    Emit(OP_LA, r, w.index, 0, w.offset);
    return r;
  }
  const u8 code = AccessOf(type).load;
  // The indexed form is the next opcode and scales by the size of the access. An array of 12-byte
  // blocks read word by word does not fit it and goes through Address.
  if (w.what == s_Where::memory && (!w.scale || w.scale == type->size)) {
    const u32 r = Result(want, kept);
    Emit(static_cast<u8>(code + (w.scale != 0)), r, w.base, w.index, w.offset);
    return r;
  }
  const u32 address = Address(w, ANY, top);
  const u32 r = Result(want, kept);
  Emit(code, r, address, 0, 0);
  return r;
}

void c_Generator::Store(const s_Where& w, const s_Type* type, u32 value) {
  const u32 kept = top;
  if (w.what == s_Where::in_register) {
    if (w.base != value) Emit(OP_MOV, w.base, value, 0, 0);
    return;
  }
  if (IsWord(w, type)) {
    Emit(w.what == s_Where::in_frame ? OP_SF : OP_SG, value, 0, 0, w.offset);
    return;
  }
  if (w.what == s_Where::in_array && type->size == 4) {
    Emit(OP_SA, value, w.index, 0, w.offset);
    return;
  }
  const u8 code = AccessOf(type).store;
  if (w.what == s_Where::memory && (!w.scale || w.scale == type->size)) {
    Emit(static_cast<u8>(code + (w.scale != 0)), value, w.base, w.index, w.offset);
    return;
  }
  // The address is built above `top`, which keeps the register with the value intact.
  Emit(code, value, Address(w, ANY, top), 0, 0);
  top = kept;
}

// ---- expressions ----

// The register that holds the value: `want` when given, else the variable's own or the next free one. `want` is written
// last, so an expression may read the variable that it is for.
u32 c_Generator::Value(s_Expr* e, u32 want) {
  const u32 kept = top;
  switch (e->what) {
    case e_Expr::constant:
      return Constant(e->value, want);
    case e_Expr::variable:
    case e_Expr::part:
    case e_Expr::behind: {
      const s_Where w = Locate(e);
      // The value of a block is its address; copying is left to Set, Call and Answer.
      return e->type->IsBlock() ? Address(w, want, kept) : Load(w, e->type, want, kept);
    }
    case e_Expr::moved: {
      const s_Where w = Pointed(e);
      return Address(w, want, kept);
    }
    case e_Expr::address:
      return Address(Locate(e->a), want, kept);
    case e_Expr::unary: {
      const u32 a = Value(e->a);
      const u32 r = Result(want, kept);
      Emit(e->code, r, a, 0, 0);
      return r;
    }
    case e_Expr::binary:
      return Binary(e, want);
    case e_Expr::compare: {
      const u32 r = Binary(e, want);
      // A comparison answers 0 or 1, so flipping the lowest bit negates it.
      if (e->is_opposite) Emit(OP_XOR_I, r, r, 0, 1);
      return r;
    }
    case e_Expr::both:
    case e_Expr::either:
    case e_Expr::opposite:
      return Truth(e, want);
    case e_Expr::convert:
      return Convert(e, want);
    case e_Expr::assign:
      return Set(e, want, true);
    case e_Expr::update:
      return Update(e, want, true);
    // Emits no read: Update has stored the register number of the old value in this node.
    case e_Expr::old:
      if (want == ANY || want == e->value) return e->value;
      Emit(OP_MOV, want, e->value, 0, 0);
      return want;
    case e_Expr::choice:
      return Choice(e, want);
    case e_Expr::sequence:
      Effect(e->a);
      top = kept;
      return Value(e->b, want);
    case e_Expr::call:
      return Call(e, want, true);
  }
  return 0;
}

// Runs an expression only for what it changes. Set, Update and Call learn that no value is needed
// and leave out the copies for it; conversions are skipped altogether.
void c_Generator::Effect(s_Expr* e) {
  const u32 kept = top;
  if (e->what == e_Expr::assign) {
    Set(e, ANY, false);
  } else if (e->what == e_Expr::update) {
    Update(e, ANY, false);
  } else if (e->what == e_Expr::call) {
    Call(e, ANY, false);
  } else if (e->what == e_Expr::convert) {
    Effect(e->a);
  } else if (e->what == e_Expr::sequence) {
    Effect(e->a);
    Effect(e->b);
  } else {
    Value(e);
  }
  top = kept;
}

u32 c_Generator::Binary(s_Expr* e, u32 want) {
  const u32 kept = top;
  const u32 a = Value(e->a);
  if (IsConstant(e->b) && HasConstantForm(e->code)) {
    const u32 r = Result(want, kept);
    // The constant form follows its plain opcode directly and takes the constant in `x`. Only the
    // right operand is looked at, so a constant on the left goes into a register.
    Emit(static_cast<u8>(e->code + 1), r, a, 0, e->b->value);
    return r;
  }
  const u32 b = Value(e->b);
  const u32 r = Result(want, kept);
  Emit(e->code, r, a, b, 0);
  return r;
}

u32 c_Generator::Truth(s_Expr* e, u32 want) {
  const u32 kept = top;
  if (e->what == e_Expr::opposite) {
    const u32 a = Value(e->a);
    const u32 r = Result(want, kept);
    const bool real = e->a->type->kind == e_Kind::real;
    // Reals need their own comparison: -0.0 equals 0 but its bits do not.
    Emit(real ? OP_FEQ_I : OP_EQ_I, r, a, 0, 0);
    return r;
  }
  const u32 no = Label(), end = Label();
  JumpIf(e, false, no);
  // The result register is written only after the condition has been read, so `want` may be a
  // variable that occurs in it.
  const u32 r = Result(want, kept);
  Emit(OP_LDI, r, 0, 0, 1);
  Jump(OP_JMP, 0, 0, end);
  Put(no);
  Emit(OP_LDI, r, 0, 0, 0);
  Put(end);
  return r;
}

u32 c_Generator::Convert(s_Expr* e, u32 want) {
  const u32 kept = top;
  if (e->type->kind == e_Kind::nothing) {
    Effect(e->a);
    return Result(want, kept);
  }
  s_Step steps[2];
  const u32 n = ConversionSteps(e->a->type, e->type, steps);
  if (!n) return Value(e->a, want);
  u32 from = Value(e->a);
  const u32 r = Result(want, kept);
  // Two steps may not pass through a variable that the expression still reads.
  for (u32 i = 0; i < n; i++) {
    // The first step reads the source and a second one works on the result, so a variable's own
    // register is only read here.
    Emit(steps[i].code, r, from, 0, steps[i].constant);
    from = r;
  }
  return r;
}

u32 c_Generator::Set(s_Expr* e, u32 want, bool needed) {
  const u32 kept = top;
  const s_Type* type = e->type;
  if (type->IsBlock()) {
    const u32 from = Value(e->b);
    const s_Where w = Locate(e->a);
    const u32 to = Address(w, ANY, top);
    Emit(OP_CPY, to, from, 0, type->size);
    if (!needed) return 0;
    const u32 r = Result(want, kept);
    if (r != to) Emit(OP_MOV, r, to, 0, 0);
    return r;
  }
  // The place is worked out before the value, and its registers stay taken while the value is
  // computed above them.
  const s_Where w = Locate(e->a);
  u32 value = 0;
  if (w.what == s_Where::in_register) {
    // Assigns without a move, as Value writes the variable's register last. `a = b - a` still
    // reads the old `a`.
    value = Value(e->b, w.base);
  } else {
    value = Value(e->b);
    Store(w, type, value);
  }
  if (!needed) return 0;
  if (w.what == s_Where::in_register && want == ANY) {
    top = kept;
    return value;
  }
  const u32 r = Result(want, kept);
  if (r != value) Emit(OP_MOV, r, value, 0, 0);
  return r;
}

// The place is located once and serves both the load and the store, so side effects in it happen
// once. The new value's tree refers to the old value through the node `c`, which must be given its
// register before `b` is generated. For `i++` with `i` in register 3 and `top` at 7, this moves 3
// to 7, adds 1 to register 3 and answers 7.
u32 c_Generator::Update(s_Expr* e, u32 want, bool needed) {
  const u32 kept = top;
  const bool old_needed = needed && e->answers_old;
  // Taken first so that it is the register at `kept`; Result then hands out the same one and no
  // second move is needed.
  const u32 old_copy = old_needed ? Register() : 0;
  const s_Where w = Locate(e->a);
  const u32 old = Load(w, e->type, ANY, top);
  if (old_needed) Emit(OP_MOV, old_copy, old, 0, 0);
  e->c->value = old;
  u32 value = 0;
  if (w.what == s_Where::in_register) {
    value = Value(e->b, w.base);
  } else {
    value = Value(e->b);
    Store(w, e->type, value);
  }
  if (!needed) {
    top = kept;
    return 0;
  }
  const u32 from = old_needed ? old_copy : value;
  if (!old_needed && w.what == s_Where::in_register && want == ANY) {
    top = kept;
    return value;
  }
  const u32 r = Result(want, kept);
  if (r != from) Emit(OP_MOV, r, from, 0, 0);
  return r;
}

u32 c_Generator::Choice(s_Expr* e, u32 want) {
  const u32 kept = top;
  const u32 no = Label(), end = Label();
  JumpIf(e->a, false, no);
  // Chosen before either branch so that both leave their value in the same register, with their
  // temporaries above it.
  const u32 r = Result(want, kept);
  const u32 above = top;
  Value(e->b, r);
  top = above;
  Jump(OP_JMP, 0, 0, end);
  Put(no);
  Value(e->c, r);
  top = above;
  Put(end);
  return r;
}

// Jumps to the label if the truth of the expression equals `when` and falls through otherwise.
// Negation only flips `when`, so it costs no instruction.
void c_Generator::JumpIf(s_Expr* e, bool when, u32 label) {
  const u32 kept = top;
  if (IsConstant(e)) {
    if ((e->value != 0) == when) Jump(OP_JMP, 0, 0, label);
  } else if (e->what == e_Expr::opposite) {
    JumpIf(e->a, !when, label);
  } else if (e->what == e_Expr::both || e->what == e_Expr::either) {
    // `a && b` with `when` false jumps to the label from either operand. With `when` true a false
    // `a` must skip `b`, hence the extra label past it.
    if ((e->what == e_Expr::either) == when) {
      JumpIf(e->a, when, label);
      JumpIf(e->b, when, label);
    } else {
      const u32 past = Label();
      JumpIf(e->a, !when, past);
      JumpIf(e->b, when, label);
      Put(past);
    }
  } else if (e->what == e_Expr::compare) {
    const u32 a = Value(e->a);
    // Two negations cancel out: OP_LT with is_opposite set and `when` false jumps when the plain
    // OP_LT holds.
    const bool holds = when != e->is_opposite;
    if (IsConstant(e->b))
      ShortJump(Jumping(e->code, holds, true), a, e->b->value, label);
    else
      Jump(Jumping(e->code, holds, false), a, Value(e->b), label);
  } else {
    const bool real = e->type->kind == e_Kind::real;
    // Truth means not equal to 0, so the comparison with 0 has to hold exactly when `when` is
    // false.
    ShortJump(Jumping(real ? OP_FEQ : OP_EQ, !when, true), Value(e), 0, label);
  }
  top = kept;
}

// Arguments go into the registers where the called function finds them.
u32 c_Generator::Call(s_Expr* e, u32 want, bool needed) {
  const s_Callable& f = *e->function;
  const u32 kept = top;
  const bool block = f.result->IsBlock();
  // The answer lives in the caller's frame. A script function gets its address as a hidden first
  // argument, while a native one answers in registers that are stored there after the call.
  const u32 answer = block ? Frame(f.result) : 0;
  const u32 base = top;
  if (block && !f.native) Emit(OP_AF, Register(), 0, 0, answer);
  for (s_Expr* argument : e->list) {
    const u32 r = Register();
    if (argument->type->IsBlock()) {
      // Blocks are passed by value: the called function gets the address of a copy, so its changes
      // do not reach the original.
      const u32 copy = Frame(argument->type);
      const u32 from = Value(argument);
      Emit(OP_AF, r, 0, 0, copy);
      Emit(OP_CPY, r, from, 0, argument->type->size);
    } else {
      Value(argument, r);
    }
    // Drops the argument's temporaries so that the next argument lands in the very next register.
    // Calls nested in an argument start above the finished ones and leave them alone.
    top = r + 1;
  }
  while (top < base + SCR_VECTOR_WORDS) Register();  // room for the answer
  here = e->at;
  if (f.native)
    Native(e, base);
  else
    Emit(OP_CALL, base, 0, 0, f.index);
  top = kept;
  if (!needed || f.result->kind == e_Kind::nothing) return needed ? Result(want, kept) : 0;
  if (block && f.native) {
    // These registers are already free again, so they must be saved before anything else is
    // emitted.
    for (u32 i = 0; i < SCR_VECTOR_WORDS; i++) Emit(OP_SF, base + i, 0, 0, answer + i * 4);
  }
  const u32 r = Result(want, kept);
  if (block)
    Emit(OP_AF, r, 0, 0, answer);
  else if (r != base)
    Emit(OP_MOV, r, base, 0, 0);
  return r;
}

void c_Generator::Native(s_Expr* e, u32 base) {
  s_Callable& f = *e->function;
  // A native function is imported at its first use only; from then on `index` holds its number.
  // The signature goes into `names` with a closing zero, and the import keeps where it starts.
  if (f.index == ~0u) {
    f.index = static_cast<u32>(program.imports.size());
    s_SCR_Import import;
    import.sig = static_cast<u32>(program.names.size());
    program.names += f.sig + '\0';
    program.imports.push_back(import);
    for (const s_Type* argument : f.arguments) listing.Exchanged(argument);
    if (f.index >= SCR_MAX_IMPORTS) report.Stop(*e->at, "too many functions of the game are used");
  }
  if (!f.further) return Emit(OP_NAT, base, 0, 0, f.index);
  // The leading 1 marks where the tags begin, two bits for each further argument: after two of
  // them, four bits follow the 1. Fixed arguments get no tag.
  u32 tags = 1;
  for (size_t i = f.arguments.size(); i < e->list.size(); i++) {
    const s_Type* type = e->list[i]->type;
    u32 tag = type->kind == e_Kind::real ? TAG_FLOAT : TAG_NUMBER;
    if (type->kind == e_Kind::pointer && type->to->size == 1) tag = TAG_TEXT;
    if (type->kind == e_Kind::pointer && type->to->size == 2) tag = TAG_WIDE;
    tags = tags << 2 | tag;
  }
  // `x` holds the tags, so the index is split over two bytes: 0x123 becomes 0x23 in `b` and 0x01
  // in `c`.
  Emit(OP_NATV, base, f.index & 0xff, f.index >> 8, tags);
}
