// Compiled scripts: instructions, the program as it is run, and the ".scr" file, which is verified whole when it is
// read. After that the machine trusts registers, jumps, indices and argument counts, and checks only what depends on
// values.
#pragma once

#include <bit>
#include <string>
#include <vector>

#include "base/types.h"
#include "engine/script/exchange.h"

// Memory as scripts see it. What lies below or between is never valid; from 0x80000000 on are object handles.
constexpr u32 SCR_ADR_OWN = 0x10000;          // the instance's variables, then its stack
constexpr u32 SCR_ADR_LITERALS = 0x20000000;  // texts and constants of the program, read only
constexpr u32 SCR_ADR_TEXTS = 0x40000000;     // texts that native functions returned, read only
constexpr u32 SCR_ADR_LENT = 0x60000000;      // native memory lent for one run

constexpr u32 SCR_MAX_FILE = 4 << 20;
constexpr u32 SCR_MAX_FUNCTIONS = 4096;
constexpr u32 SCR_MAX_IMPORTS = 1024;
constexpr u32 SCR_MAX_VARIABLES = 1 << 20;
constexpr u32 SCR_MIN_STACK = 1 << 10;
constexpr u32 SCR_MAX_STACK = 256 << 10;
constexpr u32 SCR_STACK = 16 << 10;
constexpr u32 SCR_MAX_REGISTERS = 250;
constexpr u32 SCR_VECTOR_WORDS = 3;  // a native function may answer a vector in its first three registers
// A step of the budget pays for 32 instructions, so that long loops and functions cannot stretch it into hours.
constexpr u32 SCR_STEP_SHIFT = 5;

struct s_SCR_Op {
  u8 op = 0, a = 0, b = 0, c = 0;
  i32 x = 0;
};

inline float SCR_F(u32 bits) { return std::bit_cast<float>(bits); }
inline u32 SCR_Bits(float f) { return std::bit_cast<u32>(f); }

// Each of these is two instructions: NAME a b c with register c, and NAME_I a b x with a constant.
#define SCR_WHOLE(X)    \
  X(ADD, B + C)         \
  X(SUB, B - C)         \
  X(MUL, B* C)          \
  X(AND, B& C)          \
  X(OR, B | C)          \
  X(XOR, B ^ C)         \
  X(SHL, B << (C & 31)) \
  X(SHR, B >> (C & 31)) \
  X(SAR, static_cast<u32>(static_cast<i32>(B) >> (C & 31)))
#define SCR_REAL(X) X(FADD, +) X(FSUB, -) X(FMUL, *) X(FDIV, /)
#define SCR_BINARY(X) SCR_WHOLE(X) SCR_REAL(X)

// Conditions: NAME a b c and NAME_I a b x answer 0 or 1. J_NAME a b x and JN_NAME a b x jump by x when it holds, or
// does not (a number that is none makes that a difference); J_NAME_I and JN_NAME_I compare r[a] with x and jump by b
// and c.
#define SCR_CONDITIONS(X)                           \
  X(EQ, B == C)                                     \
  X(LT, static_cast<i32>(B) < static_cast<i32>(C))  \
  X(LE, static_cast<i32>(B) <= static_cast<i32>(C)) \
  X(LTU, B < C)                                     \
  X(LEU, B <= C)                                    \
  X(FEQ, SCR_F(B) == SCR_F(C))                      \
  X(FLT, SCR_F(B) < SCR_F(C))                       \
  X(FLE, SCR_F(B) <= SCR_F(C))                      \
  X(FGT, SCR_F(B) > SCR_F(C))                       \
  X(FGE, SCR_F(B) >= SCR_F(C))

// Loads and stores: NAME a b x at address r[b] + x, NAME_X a b c x at r[b] + r[c] * size + x.
#define SCR_LOADS(X) X(L8, i8) X(LU8, u8) X(L16, i16) X(LU16, u16) X(L32, u32)
#define SCR_STORES(X) X(S8, u8) X(S16, u16) X(S32, u32)

#define SCR_UNARY(X)                                         \
  X(MOV, B)                                                  \
  X(NEG, 0u - B)                                             \
  X(NOT, ~B)                                                 \
  X(EXT8, static_cast<u32>(static_cast<i8>(B)))              \
  X(EXT16, static_cast<u32>(static_cast<i16>(B)))            \
  X(FNEG, SCR_Bits(-SCR_F(B)))                               \
  X(ITOF, SCR_Bits(static_cast<float>(static_cast<i32>(B)))) \
  X(UTOF, SCR_Bits(static_cast<float>(B)))                   \
  X(FTOI, SCR_ToWhole(SCR_F(B)))                             \
  X(FTOU, SCR_ToUnsigned(SCR_F(B)))

// The rest with its operands: a b c registers, x constant, j jump, s short jump in b and c, l frame word (counted back
// from the frame's end), g variable word, z size of a block.
#define SCR_OTHERS(X)                                                                                           \
  X(LDI, "ax")                                                                                                  \
  X(DIV, "abc")                                                                                                 \
  X(MOD, "abc")                                                                                                 \
  X(DIVU, "abc")                                                                                                \
  X(MODU, "abc")                                                                                                \
  X(JMP, "j")                                                                                                   \
  X(LOOP, "abj")   /* counts r[a] up by one and jumps while it is below r[b] */                                 \
  X(LOOP_I, "axs") /* or below x */                                                                             \
  X(JTAB, "at")    /* x + 1 jumps follow: for r[a] = 0 .. x - 1, then for all others */                         \
  X(LG, "ag")                                                                                                   \
  X(SG, "ag")                                                                                                   \
  X(LF, "al")                                                                                                   \
  X(SF, "al")                                                                                                   \
  X(AF, "al")   /* address of a frame word */                                                                   \
  X(CPY, "abz") /* x bytes from address r[b] to address r[a] */                                                 \
  X(CLR, "az")                                                                                                  \
  X(CALL, "af")                                                                                                 \
  X(NAT, "an")                                                                                                  \
  X(NATV, "av") /* import in b and c; x: a one, then two bits for each further argument, the last one lowest */ \
  X(RET, "a")                                                                                                   \
  X(LA, "abx") /* word r[b] of an array at the address x */                                                     \
  X(SA, "abx")

enum e_SCR_Op : u8 {
#define X(name, ...) OP_##name, OP_##name##_I,
  SCR_BINARY(X)
#undef X
#define X(name, ...) OP_##name, OP_##name##_I, OP_J_##name, OP_JN_##name, OP_J_##name##_I, OP_JN_##name##_I,
      SCR_CONDITIONS(X)
#undef X
#define X(name, ...) OP_##name, OP_##name##_X,
          SCR_LOADS(X) SCR_STORES(X)
#undef X
#define X(name, ...) OP_##name,
              SCR_UNARY(X) SCR_OTHERS(X)
#undef X
                  OP_COUNT
};

enum e_SCR_Tag : u32 { TAG_NUMBER, TAG_FLOAT, TAG_TEXT, TAG_WIDE };  // further arguments of NATV
constexpr u32 SCR_MAX_FURTHER = 15;

// Drops the fraction. What is too large becomes the nearest number that fits, NaN becomes 0.
inline u32 SCR_ToWhole(float f) {
  if (!(f >= -2147483648.0f)) return f < 0 ? 0x80000000u : 0;
  return f >= 2147483648.0f ? 0x7fffffffu : static_cast<u32>(static_cast<i32>(f));
}
inline u32 SCR_ToUnsigned(float f) {
  if (!(f > -1.0f)) return f < 0 ? SCR_ToWhole(f) : 0;
  return f >= 4294967296.0f ? 0xffffffffu : static_cast<u32>(f);
}

struct s_SCR_Function {
  u32 first = 0;  // instruction; functions follow each other
  u16 registers = 0;
  u16 arguments = 0;
  u32 frame = 0;  // bytes on the stack
  u32 name = 0;
  u32 steps = 0;  // what a call costs; not stored, it follows from the length
};

struct s_SCR_Import {
  u32 sig = 0;
  u32 arguments = 0;  // without further ones
  bool further = false;
};

struct s_SCR_Line {
  u32 first = 0;
  u16 file = 0;
  u16 line = 0;
};

// A variable, or a value on its way into a function, on the stack. Its place is good from one instruction on, until a
// later one takes it.
struct s_SCR_Local {
  u32 first = 0;
  u32 place = 0;  // from the start of its function's frame
  u32 type = 0;
};

struct s_SCR_Source {
  u32 name = 0;
  u64 hash = 0;
};

struct s_SCR_Program {
  std::vector<s_SCR_Function> functions;
  std::vector<s_SCR_Import> imports;
  std::vector<s_SCR_Op> code;
  std::vector<s_SCR_Line> lines;
  std::vector<u8> literals;
  std::vector<u8> start;  // first bytes of the variables; the rest starts as 0
  std::vector<s_SCR_Source> sources;
  std::string names;  // texts with their zeros; others name them by offset
  u32 variables = 0;  // bytes
  u32 stack = SCR_STACK;
  u32 entry = 0;
  u32 fingerprint = 0;  // of the variables' names, types and places
  s_SCR_Types types;
  u32 list = 0;                     // type of all variables together; 0 = compiled by a version that told none
  std::vector<s_SCR_Local> locals;  // in the order of their instructions
  std::vector<s_SCR_Exchanged> records;

  const char* Name(u32 offset) const { return names.c_str() + offset; }
  u32 EndOf(u32 function) const;  // the instruction behind its last
  u32 FunctionAt(u32 instruction) const;
  const s_SCR_Line* LineAt(u32 instruction) const;
  // What lies so many bytes into the frame of the function that is at an instruction.
  bool FindLocal(u32 instruction, u32 at, u32* type, u32* offset) const;
};

u64 SCR_ContentHash(const void* data, size_t size);
u32 SCR_FileChecksum(const void* file, size_t size);  // as its header has to hold it; `size` is at least the header's
void SCR_WriteProgram(const s_SCR_Program& program, std::vector<u8>* out);
// Null = read and safe to run, else what is wrong with it.
const char* SCR_ReadProgram(const void* data, size_t size, s_SCR_Program* out);
