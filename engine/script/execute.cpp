// The instructions at work. Threaded code: each jumps to the next one's body by itself, which the processor predicts
// far better than one common jump. What limits them then is how many of the processor's own instructions they take, so
// each operand comes the shortest way: b and c by reading them again, the others out of the word.
#include <algorithm>
#include <cstring>

#include "engine/script/machine.h"

// clang-format off
#define RA r[static_cast<u8>(w >> 8)]
// NEXT has already moved pc on, so the running instruction is at pc[-1]. A body must read b and c
// before it changes pc, while RA comes from w and stays valid.
#define RB r[pc[-1].b]
#define RC r[pc[-1].c]
#define CONSTANT static_cast<u32>(w >> 32)
// Jump distances count from the instruction behind the jump: 0 simply goes on, -1 is the jump
// itself.
#define FAR static_cast<i32>(w >> 32)
// For instructions whose upper half holds a constant to compare with; reaches from -32768 to 32767
// instructions.
#define NEAR static_cast<i16>(w >> 16)

#define NEXT                         \
  do {                               \
    memcpy(&w, pc++, sizeof w);      \
    goto *bodies[static_cast<u8>(w)]; \
  } while (0)

// Only jumps back cost steps, by their length. Mostly it is the same jump as last time: its target and price are
// remembered, so that a round of a loop neither works them out nor waits for them to come from memory.
#define JUMP_BACK(distance)          \
  do {                               \
    if (__builtin_expect(pc != loop_end, 0)) { \
      loop_end = pc;                 \
      loop_start = pc + (distance);  \
      loop_steps = -((distance) >> SCR_STEP_SHIFT); \
    }                                \
    if (__builtin_expect((left -= loop_steps) < 0, 0)) goto slice_over_in_loop; \
    pc = loop_start;                 \
  } while (0)

// Works out the distance once and charges only the way back, so code that runs forward has no step
// counting here.
#define JUMP(by)                     \
  do {                               \
    const i32 distance = by;         \
    if (distance < 0) {              \
      JUMP_BACK(distance);           \
    } else {                         \
      pc += distance;                \
    }                                \
  } while (0)

// The run's budget comes in slices: between them the machine looks whether the run may go on.
#define NEXT_SLICE()                 \
  do {                               \
    steps = left;                    \
    failure = NextSlice(s, pc - 1);  \
    left = steps;                    \
    if (failure) goto failed;        \
  } while (0)

// The place of a failure is taken from pc - 1, so pc must still stand behind the failing
// instruction.
#define FAIL(text)                   \
  do {                               \
    failure = text;                  \
    goto failed;                     \
  } while (0)

// The way of a real number through memory is slow, and an operand is mostly the result just before it. With a branch
// between them the processor goes on with the remembered one and checks later. The compiler must not see that both are
// equal, so their difference passes through an empty instruction.
static inline float Real(u32 bits, float recent) {
  // Compares bits, not numbers: 0 and -0 count as different and a NaN equals itself, so both ways
  // give the same operand.
  u32 differs = bits ^ SCR_Bits(recent);
  asm("" : "+r"(differs));
  if (!differs) return recent;
  asm volatile("");  // keeps it a branch
  return SCR_F(bits);
}

const char* c_SCR_Machine::Execute(s_SCR_Instance& s, u32* r, u32 sp) {
  // The opcode in the low byte of an instruction is the index here, so the lists must come in the
  // order in which the opcodes are numbered.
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
  // Catches an instruction without a body or a body too many, but not two that are swapped.
  static_assert(std::size(bodies) == OP_COUNT);

  const s_SCR_Program& program = s.loaded->program;
  const s_SCR_Op* const code = program.code.data();
  const s_SCR_Function* const functions = program.functions.data();
  u8* const own = s.memory.get();
  const u32 own_end = s.bytes;
  // With 1000 bytes this is 996, where four bytes just fit. A single byte at 999 takes the way
  // through Slow. Addresses below SCR_ADR_OWN wrap to large offsets and fail the same unsigned
  // comparison.
  const u32 own_last = own_end - 4;  // last place for the quick way
  // Frames below this one are not of this run; do_RET leaves Execute when it is back here.
  s_Frame* const first_frame = frame_top;
  s_Frame* const last_frame = frames.get() + FRAMES;
  s_Frame* frame = first_frame;
  // A local copy of `steps`, which has to be written back before anything outside looks at it and
  // read again afterwards. The entry function is paid here; if that is already too much, the next
  // instruction that charges steps notices.
  i64 left = steps - functions[program.entry].steps;
  // End of the registers that are ready for use, a copy of `clean` that must be renewed whenever
  // Clean or a native function may have moved it.
  u32* usable = clean;
  const char* failure = nullptr;
  const s_SCR_Op* pc = code + functions[program.entry].first;
  u64 w = 0;
  // Null never equals pc, so the first jump back fills all three. They stay right for as long as
  // pc matches, because the distance of a jump is fixed in its instruction.
  const s_SCR_Op* loop_end = nullptr;  // behind the last jump that led back
  const s_SCR_Op* loop_start = nullptr;
  // The right shift of a negative distance rounds down, so even a jump by -1 costs one step and no
  // loop is free.
  i64 loop_steps = 0;
  float recent = 0;  // result of the last instruction on real numbers

  sp += functions[program.entry].frame;
  if (sp > own_end) {
    // Nothing has been fetched yet; this makes pc - 1 the first instruction, as FAIL expects.
    pc++;
    FAIL("stack full");
  }
  NEXT;

#define X(name, result)                       \
  do_##name: {                                \
    const u32 B = RB, C = RC;                 \
    RA = result;                              \
    NEXT;                                     \
  }                                           \
  do_##name##_I: {                            \
    const u32 B = RB, C = CONSTANT;           \
    RA = result;                              \
    NEXT;                                     \
  }
  // Each entry gives two bodies, with a register or with the constant as C. Both operands are read
  // before RA is written, so the result may go into one of their registers.
  SCR_WHOLE(X)
#undef X

#define X(name, sign)                                       \
  do_##name:                                                \
    recent = Real(RB, recent) sign Real(RC, recent);        \
    RA = SCR_Bits(recent);                                  \
    NEXT;                                                   \
  do_##name##_I:                                            \
    recent = Real(RB, recent) sign SCR_F(CONSTANT);         \
    RA = SCR_Bits(recent);                                  \
    NEXT;
  SCR_REAL(X)
#undef X

#define X(name, holds)                        \
  do_##name: {                                \
    const u32 B = RB, C = RC;                 \
    RA = holds;                               \
    NEXT;                                     \
  }                                           \
  do_##name##_I: {                            \
    const u32 B = RB, C = CONSTANT;           \
    RA = holds;                               \
    NEXT;                                     \
  }                                           \
  do_J_##name: {                              \
    const u32 B = RA, C = RB;                 \
    if (holds) JUMP(FAR);                     \
    NEXT;                                     \
  }                                           \
  do_JN_##name: {                             \
    const u32 B = RA, C = RB;                 \
    if (!(holds)) JUMP(FAR);                  \
    NEXT;                                     \
  }                                           \
  do_J_##name##_I: {                          \
    const u32 B = RA, C = CONSTANT;           \
    if (holds) JUMP(NEAR);                    \
    NEXT;                                     \
  }                                           \
  do_JN_##name##_I: {                         \
    const u32 B = RA, C = CONSTANT;           \
    if (!(holds)) JUMP(NEAR);                 \
    NEXT;                                     \
  }
  SCR_CONDITIONS(X)
#undef X

#define LOAD(type, address)                                                   \
  {                                                                           \
    const u32 adr = address;                                                  \
    const u32 at = adr - SCR_ADR_OWN;                                         \
    const u8* from = own + at;                                                \
    if (__builtin_expect(at > own_last, 0)) {                                 \
      from = Slow(s, adr, sizeof(type), false);                               \
      if (!from) FAIL(BadAddress(s, adr, false));                             \
    }                                                                         \
    type value;                                                               \
    memcpy(&value, from, sizeof value);                                       \
    RA = static_cast<u32>(value);                                             \
    NEXT;                                                                     \
  }
#define X(name, type)                                                         \
  do_##name: LOAD(type, RB + CONSTANT)                                        \
  do_##name##_X: LOAD(type, RB + RC * static_cast<u32>(sizeof(type)) + CONSTANT)
  SCR_LOADS(X)
#undef X
do_LA: LOAD(u32, RB * 4 + CONSTANT)

#define STORE(type, address)                                                  \
  {                                                                           \
    const u32 adr = address;                                                  \
    const u32 at = adr - SCR_ADR_OWN;                                         \
    u8* to = own + at;                                                        \
    if (__builtin_expect(at > own_last, 0)) {                                 \
      to = Slow(s, adr, sizeof(type), true);                                  \
      if (!to) FAIL(BadAddress(s, adr, true));                                \
    }                                                                         \
    const type value = static_cast<type>(RA);                                 \
    memcpy(to, &value, sizeof value);                                         \
    NEXT;                                                                     \
  }
#define X(name, type)                                                         \
  do_##name: STORE(type, RB + CONSTANT)                                       \
  do_##name##_X: STORE(type, RB + RC * static_cast<u32>(sizeof(type)) + CONSTANT)
  SCR_STORES(X)
#undef X
do_SA: STORE(u32, RB * 4 + CONSTANT)

#define X(name, result)                       \
  do_##name: {                                \
    const u32 B = RB;                         \
    RA = result;                              \
    NEXT;                                     \
  }
  SCR_UNARY(X)
#undef X
  // clang-format on

do_LDI:
  RA = CONSTANT;
  NEXT;

// Divisions by -1 are done without the processor's, which traps on the smallest number.
do_DIV : {
  const u32 b = RB, c = RC;
  if (!c) goto by_zero;
  // The smallest number divided by -1 wraps to itself: 0 - 0x80000000 is 0x80000000 again.
  RA = c == ~0u ? 0u - b : static_cast<u32>(static_cast<i32>(b) / static_cast<i32>(c));
  NEXT;
}
do_MOD : {
  const u32 b = RB, c = RC;
  if (!c) goto by_zero;
  RA = c == ~0u ? 0u : static_cast<u32>(static_cast<i32>(b) % static_cast<i32>(c));
  NEXT;
}
do_DIVU:
  // Without signs no quotient can overflow, so zero is the only divisor to keep out.
  if (!RC) goto by_zero;
  RA = RB / RC;
  NEXT;
do_MODU:
  if (!RC) goto by_zero;
  RA = RB % RC;
  NEXT;

do_JMP:
  JUMP(FAR);
  NEXT;
do_LOOP:
  // Counts first and compares then: with a limit of 10, 8 becomes 9 and jumps, 9 becomes 10 and
  // goes on behind the loop. The distance must be negative, since JUMP_BACK would give steps back
  // for a positive one.
  if (static_cast<i32>(++RA) < static_cast<i32>(RB)) JUMP_BACK(FAR);
  NEXT;
do_LOOP_I:
  if (static_cast<i32>(++RA) < FAR) JUMP_BACK(NEAR);
  NEXT;
do_JTAB:
  // Values beyond the constant land on the last place: with 5, a register of 2 skips two
  // instructions, while 9 or -1, which is huge without a sign, skips five.
  pc += std::min(RA, CONSTANT);
  NEXT;

do_LG:
  // Offsets of variables are used without a check, so the program must only contain those within
  // its own memory.
  memcpy(&RA, own + CONSTANT, 4);
  NEXT;
do_SG:
  memcpy(own + CONSTANT, &RA, 4);
  NEXT;
do_LF:
  // sp is the end of the frame, so offsets into it are negative. The brackets keep the sum in 32
  // bits, where it wraps: 132 + 0xFFFFFFE0 is 100. Added to the pointer one by one, the constant
  // would lead 4 GB too far.
  memcpy(&RA, own + (sp + CONSTANT), 4);
  NEXT;
do_SF:
  memcpy(own + (sp + CONSTANT), &RA, 4);
  NEXT;
do_AF:
  // Gives a place in the frame as a script address, from which loads and stores subtract
  // SCR_ADR_OWN again.
  RA = SCR_ADR_OWN + sp + CONSTANT;
  NEXT;

do_CPY : {
  const u32 size = CONSTANT;
  const u8* from = Slow(s, RB, size, false);
  if (!from) FAIL(BadAddress(s, RB, false));
  // Both blocks are looked up in full before a byte moves, so a bad address leaves the target as
  // it was.
  u8* to = Slow(s, RA, size, true);
  if (!to) FAIL(BadAddress(s, RA, true));
  // The blocks may overlap, which memcpy doesn't allow.
  memmove(to, from, size);
  // One step for each full 64 bytes: 640 bytes cost 10, fewer than 64 nothing.
  if ((left -= size / 64) < 0) NEXT_SLICE();
  NEXT;
}
do_CLR : {
  const u32 size = CONSTANT;
  u8* to = Slow(s, RA, size, true);
  if (!to) FAIL(BadAddress(s, RA, true));
  memset(to, 0, size);
  if ((left -= size / 64) < 0) NEXT_SLICE();
  NEXT;
}

do_CALL : {
  const s_SCR_Function& f = functions[CONSTANT];
  // The number itself, not the register's content: how far the callee's registers begin above the
  // caller's. With 5, the caller's r[5] is the callee's r[0], so values pass in and the result
  // comes back without copying.
  const u32 window = static_cast<u8>(w >> 8);
  // The function's own steps are paid in advance, so its straight code needs no counting.
  if (__builtin_expect((left -= f.steps) < 0, 0)) NEXT_SLICE();
  r += window;
  sp += f.frame;
  // Joined with | to make one branch of three rare cases. Only the registers can still be helped,
  // by Clean; a full stack or frame list ends the run. Until pc changes below, a failure is
  // reported at the call.
  if (__builtin_expect((r + f.registers > usable) | (sp > own_end) | (frame == last_frame), 0)) {
    if (sp > own_end || frame == last_frame || !Clean(r + f.registers)) FAIL("stack full");
    usable = clean;
  }
  *frame++ = {pc, f.frame, window};
  pc = code + f.first;
  NEXT;
}
do_RET:
  // Written before r moves back, so it lands in the caller's register at `window`. For the entry
  // function it stays in the first register of the run.
  r[0] = RA;
  if (frame == first_frame) {
    steps = left;
    return nullptr;
  }
  // Takes back what do_CALL did: the frame holds the size and the window of the function that is
  // left, and the caller's pc.
  frame--;
  pc = frame->pc;
  sp -= frame->stack;
  r -= frame->window;
  NEXT;

do_NAT:
do_NATV:
  // What the run keeps in local variables goes into the members first, so that the native function
  // finds the registers, frames, stack and steps as they are now.
  steps = left - NATIVE_STEPS;
  register_top = &RA;
  frame_top = frame;
  calling = pc - 1;
  s.top = sp;
  // NAT has the number of the import in its constant. NATV has it in the 16 bits above a, which
  // leaves the constant free for the third argument.
  failure = static_cast<u8>(w) == OP_NAT ? Native(s, CONSTANT, 1) : Native(s, static_cast<u16>(w >> 16), CONSTANT);
  // Steps and clean registers may have changed during the call, so both copies are renewed, the
  // steps even before a failure is handled.
  left = steps;
  usable = clean;
  if (failure) goto failed;
  // Steps don't measure the time spent in native code, so a changed coarse time asks NextSlice
  // even when steps are left.
  if (__builtin_expect((left < 0) | (SCR_CoarseTime() != looked_coarsely), 0)) NEXT_SLICE();  // it may have taken long
  NEXT;

slice_over_in_loop:
  // pc still stands behind the jump, so NextSlice gets the jump's place. JUMP_BACK has set
  // loop_start before it charged the steps, so the jump can be completed here.
  NEXT_SLICE();
  pc = loop_start;
  NEXT;

by_zero:
  failure = "division by zero";
failed:
  steps = left;
  // The failure may already be the text in `error`, which then needs no copy. Where isn't handed
  // the text, so it has to be in `error` before the call.
  if (failure != error.c_str()) error = failure;
  error = Where(program, pc - 1, first_frame, frame);
  // The text belongs to the machine and holds only until `error` changes again.
  return error.c_str();
}
