#include "engine/script/machine.h"

#include <algorithm>
#include <cstring>

c_SCR_Machine& SCR_Machine() {
  static c_SCR_Machine* machine = new c_SCR_Machine;  // outlives whatever still drops handles at the end
  return *machine;
}

const char* c_SCR_Machine::Run(s_SCR_Instance& s, void* record, u32 bytes, u32* answer) {
  if (depth >= k_nested) return NotRun(), "nested too deep";
  const u32 place = SCR_AlignUp(s.top, 8);
  if (place + u64{bytes} > s.bytes) return NotRun(), "stack full";

  s_SCR_Instance* const outer = current;
  const u32 outer_top = s.top;
  u32* const first_register = register_top;
  s_Frame* const first_frame = frame_top;
  if (!depth) steps = budget;
  ++depth;
  current = &s;
  memcpy(s.memory.get() + place, record, bytes);

  clean = first_register;
  const char* failure = "stack full";
  if (Clean(first_register + SCR_MAX_REGISTERS)) {
    first_register[0] = SCR_ADR_OWN + place;
    failure = Execute(s, first_register, place + bytes);
    *answer = failure ? 0 : first_register[0];
  }

  memcpy(record, s.memory.get() + place, bytes);
  TakeBack(depth);
  register_top = clean = first_register;
  frame_top = first_frame;
  s.top = outer_top;
  current = outer;
  --depth;
  return failure;
}

// Makes registers up to `end` usable: zeroed, so that a run sees nothing of others.
bool c_SCR_Machine::Clean(u32* end) {
  u32* const last = registers.get() + k_registers;
  if (end > last) return false;
  u32* const until = std::min(end + 256, last);
  if (until > clean) std::fill(clean, until, 0u), clean = until;
  return true;
}

const char* c_SCR_Machine::Fail(const char* format, const s_FMT_Arg& a, const s_FMT_Arg& b) {
  const s_FMT_Arg args[] = {a, b};
  error = FMT_TextV(format, args, 2);
  return error.c_str();
}

const char* c_SCR_Machine::BadAddress(const s_SCR_Instance& s, u32 adr, bool write) {
  if (write && Memory(s, adr).left) return "write to constant";
  return Fail("bad address %08x", adr);
}

std::string c_SCR_Machine::Where(const s_SCR_Program& p, const s_SCR_Op* pc, const s_Frame* first,
                                 const s_Frame* last) const {
  const auto at = static_cast<u32>(pc - p.code.data());
  const s_SCR_Line* line = p.LineAt(at);
  std::string text = line ? FMT_Text("%s(%d): ", p.Name(p.sources[line->file].name), line->line) : "";
  text += error;
  text += FMT_Text(" (%s", p.Name(p.functions[p.FunctionAt(at)].name));
  constexpr int k_callers = 8;
  for (int n = 0; last > first; ++n) {
    --last;
    if (n == k_callers) {
      text += " < ...";
      break;
    }
    text += FMT_Text(" < %s", p.Name(p.functions[p.FunctionAt(static_cast<u32>(last->pc - p.code.data()) - 1)].name));
  }
  return text + ")";
}

// The address leaves the instance's own memory, or the last bytes of it are too few for the quick way.
u8* c_SCR_Machine::Slow(const s_SCR_Instance& s, u32 adr, u32 bytes, bool write) {
  const s_SCR_Piece piece = Memory(s, adr);
  return piece.left >= bytes && (piece.writable || !write) ? piece.start : nullptr;
}

// Reads the further arguments of a call as the compiler has marked them.
const char* c_SCR_Machine::FurtherArguments(const u32* words, u32 tags, s_FMT_Arg* out, u32* count, u32* bad) {
  *count = std::bit_width(tags) / 2;
  for (u32 i = 0; i < *count; ++i) {
    const u32 word = words[i];
    const u32 tag = tags >> (*count - 1 - i) * 2 & 3;
    if (tag == TAG_NUMBER) {
      out[i] = s_FMT_Arg::Raw32(word);
    } else if (tag == TAG_FLOAT) {
      out[i] = SCR_F(word);
    } else if (tag == TAG_TEXT) {
      const char* text = word ? Text8(Memory(word)) : nullptr;
      if (word && !text) return *bad = i + 1, "text";
      out[i] = text;
    } else {
      const char16_t* text = word ? Text16(Memory(word)) : nullptr;
      if (word && !text) return *bad = i + 1, "text";
      out[i] = text;
    }
  }
  return nullptr;
}

const char* c_SCR_Machine::Native(s_SCR_Instance& s, const s_SCR_Op& i, u32 import, u32 tags) {
  const s_SCR_Import& imported = s.loaded->program.imports[import];
  const char* sig = s.loaded->program.Name(imported.sig);
  const s_SCR_Row* row = s.bindings ? &(*s.bindings)[import] : nullptr;
  if (!row || !row->call) return Fail("function not available: %s", sig);

  u32* const r = register_top;
  c_SCR_Call call;
  call.r = r;
  call.fn = row->fn;
  call.sig = sig;
  s_FMT_Arg further[SCR_MAX_FURTHER];
  if (i.op == OP_NATV) {
    u32 bad = 0;
    if (FurtherArguments(r + imported.arguments, tags, further, &call.nvar, &bad)) {
      return Fail("bad argument %d of %s", imported.arguments + bad, sig);
    }
    call.var = further;
  }
  // A run that starts in there begins behind our arguments.
  register_top = r + std::max(imported.arguments + call.nvar, SCR_VECTOR_WORDS);
  const size_t kept = temporary.size();
  row->call(call);
  if (temporary.size() > kept) temporary.resize(kept);
  return call.ok ? nullptr : Fail("bad argument %d of %s", call.bad, sig);
}

// Threaded code: each instruction jumps to the next one's body by itself, which the processor predicts far better than
// one common jump.
const char* c_SCR_Machine::Execute(s_SCR_Instance& s, u32* r, u32 sp) {
  static const void* const bodies[] = {
#define X(name, ...) &&do_##name, &&do_##name##_I,
      SCR_BINARY(X)
#undef X
#define X(name, ...) &&do_##name, &&do_##name##_I, &&do_J_##name, &&do_JN_##name, &&do_J_##name##_I, &&do_JN_##name##_I,
          SCR_CONDITIONS(X)
#undef X
#define X(name, ...) &&do_##name, &&do_##name##_X,
              SCR_LOADS(X) SCR_STORES(X)
#undef X
#define X(name, ...) &&do_##name,
                  SCR_UNARY(X) SCR_OTHERS(X)
#undef X
  };
  static_assert(std::size(bodies) == OP_COUNT);

  const s_SCR_Program& program = s.loaded->program;
  const s_SCR_Op* const code = program.code.data();
  const s_SCR_Function* const functions = program.functions.data();
  u8* const own = s.memory.get();
  const u32 own_last = s.bytes - 4;  // last place for the quick way
  const u32 own_end = s.bytes;
  s_Frame* const first_frame = frame_top;
  s_Frame* const last_frame = frames.get() + k_frames;
  s_Frame* frame = first_frame;
  i64 left = steps;
  u32* usable = clean;
  const char* failure = nullptr;

  const s_SCR_Function& entry = functions[program.entry];
  const s_SCR_Op* pc = code + entry.first;
  s_SCR_Op i;
  sp += entry.frame;
  if (sp > own_end) {
    failure = "stack full";
    ++pc;
    goto failed;
  }

#define NEXT            \
  {                     \
    i = *pc++;          \
    goto* bodies[i.op]; \
  }
#define SHORT static_cast<u32>(static_cast<i32>(static_cast<i16>(i.b | i.c << 8)))
// Only backward jumps cost a step.
#define JUMP                                          \
  {                                                   \
    pc += i.x;                                        \
    left += i.x >> 31;                                \
    if (__builtin_expect(left < 0, 0)) goto too_long; \
  }
#define FAIL(text)  \
  {                 \
    failure = text; \
    goto failed;    \
  }

  NEXT

#define X(name, result)                              \
  do_##name : {                                      \
    const u32 B = r[i.b], C = r[i.c];                \
    r[i.a] = result;                                 \
  }                                                  \
  NEXT do_##name##_I : {                             \
    const u32 B = r[i.b], C = static_cast<u32>(i.x); \
    r[i.a] = result;                                 \
  }                                                  \
  NEXT
      SCR_BINARY(X)
#undef X

#define X(name, holds)                               \
  do_##name : {                                      \
    const u32 B = r[i.b], C = r[i.c];                \
    r[i.a] = holds;                                  \
  }                                                  \
  NEXT do_##name##_I : {                             \
    const u32 B = r[i.b], C = static_cast<u32>(i.x); \
    r[i.a] = holds;                                  \
  }                                                  \
  NEXT do_J_##name : {                               \
    const u32 B = r[i.a], C = r[i.b];                \
    if (holds) JUMP                                  \
  }                                                  \
  NEXT do_JN_##name : {                              \
    const u32 B = r[i.a], C = r[i.b];                \
    if (!(holds)) JUMP                               \
  }                                                  \
  NEXT do_J_##name##_I : {                           \
    const u32 B = r[i.a], C = SHORT;                 \
    if (holds) JUMP                                  \
  }                                                  \
  NEXT do_JN_##name##_I : {                          \
    const u32 B = r[i.a], C = SHORT;                 \
    if (!(holds)) JUMP                               \
  }                                                  \
  NEXT
          SCR_CONDITIONS(X)
#undef X

#define LOAD(type, address)                                                                \
  {                                                                                        \
    const u32 adr = address;                                                               \
    const u32 at = adr - SCR_ADR_OWN;                                                      \
    const u8* from = own + at;                                                             \
    if (__builtin_expect(at > own_last, 0) && !(from = Slow(s, adr, sizeof(type), false))) \
      FAIL(BadAddress(s, adr, false))                                                      \
    type value;                                                                            \
    memcpy(&value, from, sizeof value);                                                    \
    r[i.a] = static_cast<u32>(value);                                                      \
  }                                                                                        \
  NEXT
#define X(name, type)                                                  \
  do_##name : LOAD(type, r[i.b] + static_cast<u32>(i.x)) do_##name##_X \
      : LOAD(type, r[i.b] + r[i.c] * static_cast<u32>(sizeof(type)) + static_cast<u32>(i.x))
              SCR_LOADS(X)
#undef X

#define STORE(type, address)                                                                                           \
  {                                                                                                                    \
    const u32 adr = address;                                                                                           \
    const u32 at = adr - SCR_ADR_OWN;                                                                                  \
    u8* to = own + at;                                                                                                 \
    if (__builtin_expect(at > own_last, 0) && !(to = Slow(s, adr, sizeof(type), true))) FAIL(BadAddress(s, adr, true)) \
    const type value = static_cast<type>(r[i.a]);                                                                      \
    memcpy(to, &value, sizeof value);                                                                                  \
  }                                                                                                                    \
  NEXT
#define X(name, type)                                                   \
  do_##name : STORE(type, r[i.b] + static_cast<u32>(i.x)) do_##name##_X \
      : STORE(type, r[i.b] + r[i.c] * static_cast<u32>(sizeof(type)) + static_cast<u32>(i.x))
                  SCR_STORES(X)
#undef X

#define X(name, result)   \
  do_##name : {           \
    const u32 B = r[i.b]; \
    r[i.a] = result;      \
  }                       \
  NEXT
                      SCR_UNARY(X)
#undef X

                          do_LDI : r[i.a] = static_cast<u32>(i.x);
  NEXT

      // Divisions by -1 are done without the processor's, which traps on the smallest number.
      do_DIV : {
    const u32 B = r[i.b], C = r[i.c];
    if (!C) goto by_zero;
    r[i.a] = C == ~0u ? 0u - B : static_cast<u32>(static_cast<i32>(B) / static_cast<i32>(C));
  }
  NEXT do_MOD : {
    const u32 B = r[i.b], C = r[i.c];
    if (!C) goto by_zero;
    r[i.a] = C == ~0u ? 0u : static_cast<u32>(static_cast<i32>(B) % static_cast<i32>(C));
  }
  NEXT do_DIVU : if (!r[i.c]) goto by_zero;
  r[i.a] = r[i.b] / r[i.c];
  NEXT do_MODU : if (!r[i.c]) goto by_zero;
  r[i.a] = r[i.b] % r[i.c];
  NEXT

      do_JMP : JUMP NEXT do_JTAB : pc += std::min(r[i.a], static_cast<u32>(i.x));
  NEXT

      do_LG : memcpy(&r[i.a], own + i.x, 4);
  NEXT do_SG : memcpy(own + i.x, &r[i.a], 4);
  NEXT do_LF : memcpy(&r[i.a], own + (sp + i.x), 4);
  NEXT do_SF : memcpy(own + (sp + i.x), &r[i.a], 4);
  NEXT do_AF : r[i.a] = SCR_ADR_OWN + sp + static_cast<u32>(i.x);
  NEXT

      do_CPY : {
    const auto size = static_cast<u32>(i.x);
    const u8* from = Slow(s, r[i.b], size, false);
    u8* to = Slow(s, r[i.a], size, true);
    if (!from) FAIL(BadAddress(s, r[i.b], false))
    if (!to) FAIL(BadAddress(s, r[i.a], true))
    memmove(to, from, size);
    left -= size / 64;
  }
  NEXT do_CLR : {
    const auto size = static_cast<u32>(i.x);
    u8* to = Slow(s, r[i.a], size, true);
    if (!to) FAIL(BadAddress(s, r[i.a], true))
    memset(to, 0, size);
    left -= size / 64;
  }
  NEXT

      do_CALL : {
    const s_SCR_Function& f = functions[i.x];
    if (__builtin_expect(--left < 0, 0)) goto too_long;
    r += i.a;
    sp += f.frame;
    if (__builtin_expect((r + f.registers > usable) | (sp > own_end) | (frame == last_frame), 0)) {
      if (sp > own_end || frame == last_frame || !Clean(r + f.registers)) FAIL("stack full")
      usable = clean;
    }
    *frame++ = {pc, f.frame, i.a};
    pc = code + f.first;
  }
  NEXT do_RET : r[0] = r[i.a];
  if (frame == first_frame) {
    steps = left;
    return nullptr;
  }
  --frame;
  pc = frame->pc;
  sp -= frame->stack;
  r -= frame->window;
  NEXT

      do_NAT : do_NATV : steps = left - 1;
  register_top = r + i.a;
  frame_top = frame;
  s.top = sp;
  failure = Native(s, i, i.op == OP_NAT ? static_cast<u32>(i.x) : i.b | i.c << 8, static_cast<u32>(i.x));
  left = steps;
  usable = clean;
  if (failure) goto failed;
  if (__builtin_expect(left < 0, 0)) goto too_long;
  NEXT

      by_zero : FAIL("division by zero") too_long : failure = "ran too long";
failed:
  steps = left;
  if (failure != error.c_str()) error = failure;
  error = Where(program, pc - 1, first_frame, frame);
  return error.c_str();
}
