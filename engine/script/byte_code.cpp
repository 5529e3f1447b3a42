/*
 * Writes a compiled script to the bytes of its file, reads such bytes back, and finds the
 * function, line or stack variable that belongs to an instruction. Both directions share one walk
 * over the body, behind which tagged sections follow. Reading goes from the cheap checks to the
 * deep ones: header and checksum, sizes, body, sections, names, argument counts, and then the code
 * itself, where each step relies on what the ones before it have proved. The lookups are binary
 * searches or backward walks and need the ascending order that reading has checked.
 */
#include "engine/script/byte_code.h"

#include <algorithm>
#include <array>

#include "base/bytes.h"
#include "base/hash.h"
#include "engine/script/binding.h"

namespace {

constexpr u32 MAGIC = 0x31424353;  // "SCB1"
constexpr u32 VERSION = 2;
// Still read, but then nothing may follow the names, and types, locals and records keep their
// defaults.
constexpr u32 WITHOUT_SECTIONS = 1;

// Operands of every instruction, in the letters of SCR_OTHERS.
constexpr const char* OPERANDS[] = {
#define X(name, ...) "abc", "abx",
    SCR_BINARY(X)
#undef X
#define X(name, ...) "abc", "abx", "abj", "abj", "axs", "axs",
        SCR_CONDITIONS(X)
#undef X
#define X(name, ...) "abx", "abcx",
            SCR_LOADS(X) SCR_STORES(X)
#undef X
#define X(name, ...) "ab",
                SCR_UNARY(X)
#undef X
#define X(name, operands) operands,
                    SCR_OTHERS(X)
#undef X
};
// Catches a missing or extra entry, but not a swapped one: the table has to follow the order of
// e_SCR_Op, since an opcode is the index into it.
static_assert(std::size(OPERANDS) == OP_COUNT);

// The first four words lie outside the checksum, the other twelve inside it.
struct s_Header {
  u32 magic, version, file_size, checksum;
  u32 code_words, functions, imports, literal_bytes;
  u32 variable_bytes, start_bytes, stack_bytes, entry;
  u32 fingerprint, lines, sources, name_bytes;
};
static_assert(sizeof(s_Header) == 64);

// Checks the code by walking each function once, without running it. It needs an entry that is in
// range and imports whose arguments are already counted.
class c_Verifier {
 public:
  explicit c_Verifier(const s_SCR_Program& program) : p(program) {}

  bool Good() const {
    for (u32 i = 0; i < p.functions.size(); i++) {
      if (!GoodFunction(i)) return false;
    }
    const s_SCR_Function& entry = p.functions[p.entry];
    return entry.registers >= 1 && entry.arguments <= 1;
  }

 private:
  const s_SCR_Program& p;

  bool GoodFunction(u32 index) const {
    const s_SCR_Function& f = p.functions[index];
    const u32 end = p.EndOf(index);
    // The end is the next function's first instruction, so this also proves that no function is
    // empty and that their starts ascend, as FunctionAt needs.
    if (f.first >= end || end > p.code.size()) return false;
    if (f.registers < 1 || f.registers > SCR_MAX_REGISTERS || f.arguments > f.registers) return false;
    if (f.frame % 4 || f.frame > SCR_MAX_STACK) return false;
    // Any other instruction here, even a conditional jump, could go on into the next function's
    // code.
    const u8 last = p.code[end - 1].op;
    if (last != OP_JMP && last != OP_RET) return false;
    for (u32 i = f.first; i < end; i++) {
      if (!GoodInstruction(f, i, end)) return false;
    }
    return true;
  }

  bool GoodInstruction(const s_SCR_Function& f, u32 at, u32 end) const {
    const s_SCR_Op& i = p.code[at];
    // Has to come before the lookup in OPERANDS, which has no entry for such an opcode.
    if (i.op >= OP_COUNT) return false;
    // The machine takes a loop's distance off the budget: one that led forward would add to it.
    if ((i.op == OP_LOOP && i.x >= 0) || (i.op == OP_LOOP_I && static_cast<i16>(i.b | i.c << 8) >= 0)) return false;
    for (const char* operand = OPERANDS[i.op]; *operand; operand++) {
      if (!GoodOperand(*operand, f, i, at, end)) return false;
    }
    return true;
  }

  bool GoodOperand(char operand, const s_SCR_Function& f, const s_SCR_Op& i, u32 at, u32 end) const {
    switch (operand) {
      case 'a':
        return i.a < f.registers;
      case 'b':
        return i.b < f.registers;
      case 'c':
        return i.c < f.registers;
      case 'j':
        return GoodJump(f, at, i.x, end);
      case 's':
        // The low byte is in b, the high one in c, and the cast brings the sign back: b = 0xFE and
        // c = 0xFF give 0xFFFE, which is -2.
        return GoodJump(f, at, static_cast<i16>(i.b | i.c << 8), end);
      case 't':
        return GoodTable(i, at, end);
      case 'l':
        // With a frame of 16 bytes x may be -16, -12, -8 or -4. The frame is widened before it is
        // negated, as an unsigned 32-bit value would wrap around.
        return i.x % 4 == 0 && i.x < 0 && i.x >= -static_cast<i64>(f.frame);
      case 'g':
        // The sum is taken in 64 bits, so that an x near the largest i32 cannot overflow. With 8
        // bytes of variables only 0 and 4 pass.
        return i.x % 4 == 0 && i.x >= 0 && i.x + i64{4} <= p.variables;
      case 'z':
        return i.x >= 0 && i.x <= static_cast<i32>(SCR_MAX_VARIABLES);
      case 'f':
        // A negative x turns into a huge unsigned number, so one comparison covers both ends
        // before x is used as an index.
        return static_cast<u32>(i.x) < p.functions.size() && Fits(f, i, p.functions[i.x].arguments);
      case 'n':
        // An import with further arguments is refused here; NATV is the instruction that tells
        // their number.
        return static_cast<u32>(i.x) < p.imports.size() && !p.imports[i.x].further && FitsImport(f, i, i.x, 0);
      case 'v':
        return GoodFurther(f, i);
      default:
        // A plain constant may have any value; a letter unknown to this switch makes the program
        // fail.
        return operand == 'x';
    }
  }

  static bool GoodJump(const s_SCR_Function& f, u32 at, i32 by, u32 end) {
    // Jumps count from the instruction behind them: at 10, a distance of -2 leads to 9. The target
    // has to stay inside the same function, because registers and frame were checked against that
    // one.
    return at + i64{1} + by >= f.first && at + i64{1} + by < end;
  }

  // With x = 3 the four instructions behind this one have to be jumps inside the function. Where
  // they lead is checked when the walk reaches each of them.
  bool GoodTable(const s_SCR_Op& i, u32 at, u32 end) const {
    if (i.x < 0 || at + i64{1} + i.x >= end) return false;
    for (i32 k = 0; k <= i.x; k++) {
      if (p.code[at + 1 + k].op != OP_JMP) return false;
    }
    return true;
  }

  static bool Fits(const s_SCR_Function& f, const s_SCR_Op& i, u32 words) {
    // A call uses registers from a upward, and at least one even without arguments: a = 5 with 3
    // words needs 8 registers, 0 to 7.
    return i.a + std::max(words, 1u) <= f.registers;
  }
  bool FitsImport(const s_SCR_Function& f, const s_SCR_Op& i, u32 import, u32 further) const {
    // Room for a vector is asked for even if the import takes fewer arguments, since the answer
    // may fill three registers.
    return Fits(f, i, std::max(p.imports[import].arguments + further, SCR_VECTOR_WORDS));
  }
  bool GoodFurther(const s_SCR_Function& f, const s_SCR_Op& i) const {
    const u32 import = i.b | i.c << 8;
    // The leading one marks where the tags begin, so a valid width is odd: binary 10110 has 5 bits
    // and means two further arguments, a float and then a text. 0 has width 0 and a negative x has
    // width 32, so both fail, and 31 bits give the largest number, 15.
    const u32 bits = std::bit_width(static_cast<u32>(i.x));
    return import < p.imports.size() && p.imports[import].further && bits % 2 == 1 &&
           FitsImport(f, i, import, bits / 2);
  }
};

bool GoodNames(const s_SCR_Program& p) {
  // With a zero as the last byte, a text that starts at any offset inside the names also ends
  // inside them.
  if (p.names.empty() || p.names.back() != 0) return false;
  const auto bad = [&](u32 name) { return name >= p.names.size(); };
  for (const s_SCR_Function& f : p.functions) {
    if (bad(f.name)) return false;
  }
  for (const s_SCR_Source& s : p.sources) {
    if (bad(s.name)) return false;
  }
  return std::none_of(p.imports.begin(), p.imports.end(), [&](const s_SCR_Import& i) { return bad(i.sig); });
}

bool GoodLines(const s_SCR_Program& p) {
  u32 previous = 0;
  for (const s_SCR_Line& l : p.lines) {
    // Equal starts are allowed, descending ones are not, because LineAt searches by them.
    if (l.first < previous || l.file >= p.sources.size()) return false;
    previous = l.first;
  }
  return true;
}

bool GoodHeader(const s_Header& h) {
  // An instruction takes two words, hence the even count. The start values may be shorter than the
  // variables, but not longer.
  return h.functions >= 1 && h.functions <= SCR_MAX_FUNCTIONS && h.imports <= SCR_MAX_IMPORTS &&
         h.variable_bytes <= SCR_MAX_VARIABLES && h.variable_bytes % 4 == 0 && h.start_bytes <= h.variable_bytes &&
         h.stack_bytes >= SCR_MIN_STACK && h.stack_bytes <= SCR_MAX_STACK && h.stack_bytes % 4 == 0 &&
         h.entry < h.functions && h.code_words % 2 == 0;
}

// Every count is at most the file's size, so their sum cannot run over.
u64 BodySize(const s_Header& h) {
  return u64{h.functions} * 16 + u64{h.imports} * 4 + u64{h.code_words} * 4 + u64{h.lines} * 8 + h.literal_bytes +
         h.start_bytes + u64{h.sources} * 12 + h.name_bytes;
}

s_Header HeaderOf(const s_SCR_Program& p) {
  // The file's size and checksum stay 0 here; SCR_WriteProgram fills them in once the rest is
  // written.
  s_Header h{};
  h.magic = MAGIC;
  h.version = VERSION;
  h.code_words = static_cast<u32>(p.code.size() * 2);
  h.functions = static_cast<u32>(p.functions.size());
  h.imports = static_cast<u32>(p.imports.size());
  h.literal_bytes = static_cast<u32>(p.literals.size());
  h.variable_bytes = p.variables;
  h.start_bytes = static_cast<u32>(p.start.size());
  h.stack_bytes = p.stack;
  h.entry = p.entry;
  h.fingerprint = p.fingerprint;
  h.lines = static_cast<u32>(p.lines.size());
  h.sources = static_cast<u32>(p.sources.size());
  h.name_bytes = static_cast<u32>(p.names.size());
  return h;
}

// A program with room for what follows the header.
s_SCR_Program MakeRoom(const s_Header& h) {
  s_SCR_Program p;
  p.code.resize(h.code_words / 2);
  p.functions.resize(h.functions);
  p.imports.resize(h.imports);
  p.literals.resize(h.literal_bytes);
  p.variables = h.variable_bytes;
  p.start.resize(h.start_bytes);
  p.stack = h.stack_bytes;
  p.entry = h.entry;
  p.fingerprint = h.fingerprint;
  p.lines.resize(h.lines);
  p.sources.resize(h.sources);
  p.names.resize(h.name_bytes);
  return p;
}

// What follows the header, for reading and for writing.
void LayoutBody(auto& io, auto& program) {
  // The counts come from the containers, not from the stream, so a reader has to size them with
  // MakeRoom first. The order of these steps is the file format.
  for (auto& f : program.functions) {
    io.Value(f.first);
    io.Value(f.registers);
    io.Value(f.arguments);
    io.Value(f.frame);
    io.Value(f.name);
  }
  for (auto& i : program.imports) io.Value(i.sig);
  // Instructions go out as they lie in memory, which makes the field order of s_SCR_Op part of the
  // format.
  io.Block(program.code.data(), program.code.size() * sizeof(s_SCR_Op));
  for (auto& l : program.lines) {
    io.Value(l.first);
    io.Value(l.file);
    io.Value(l.line);
  }
  io.Block(program.literals.data(), program.literals.size());
  io.Block(program.start.data(), program.start.size());
  for (auto& s : program.sources) {
    io.Value(s.name);
    io.Value(s.hash);
  }
  io.Block(program.names.data(), program.names.size());
}

// ---- sections: what has come to a program's file behind its names. Whoever doesn't know one passes over it. ----

struct s_Section {
  u32 tag;
  // Writes the content alone; WriteSections puts tag and length before it.
  void (*write)(s_ByteWriter* w, const s_SCR_Program& p);
  bool (*read)(s_ByteReader* in, s_SCR_Program* p);  // false = damaged
};

// The first letter lands in the lowest byte: "VARS" gives 0x53524156.
constexpr u32 Tag(const char (&text)[5]) {
  u32 tag = 0;
  for (u32 i = 0; i < 4; i++) tag |= u32{static_cast<u8>(text[i])} << i * 8;
  return tag;
}

void WriteVariables(s_ByteWriter* w, const s_SCR_Program& p) {
  p.types.Write(w, static_cast<u32>(p.types.all.size()));
  w->U32(p.list);
  w->U32(static_cast<u32>(p.locals.size()));
  for (const s_SCR_Local& l : p.locals) {
    w->U32(l.first);
    w->U32(l.place);
    w->U32(l.type);
  }
}

bool ReadVariables(s_ByteReader* in, s_SCR_Program* p) {
  if (!p->types.Read(in)) return false;
  const auto known = static_cast<u32>(p->types.all.size());
  p->list = in->U32();
  // 0 means that there is no such type. Otherwise it has to be a known one from VALUES on that is
  // exactly as large as the variables.
  if (p->list && (p->list < VALUES || p->list >= known || p->types.all[p->list].size != p->variables)) return false;
  p->locals.resize(in->Count(sizeof(s_SCR_Local)));
  u32 previous = 0;
  for (s_SCR_Local& l : p->locals) {
    // Braces evaluate from left to right, so the three reads keep the order in which
    // WriteVariables wrote them. Arguments of an ordinary function call would not guarantee that.
    l = {in->U32(), in->U32(), in->U32()};
    // FindLocal relies on both: it searches by ascending starts and looks up the type without a
    // check of its own.
    if (l.first < previous || l.place > SCR_MAX_STACK || l.type >= known) return false;
    previous = l.first;
  }
  return !in->failed;
}

void WriteRecords(s_ByteWriter* w, const s_SCR_Program& p) {
  w->U32(static_cast<u32>(p.records.size()));
  for (const s_SCR_Exchanged& r : p.records) {
    w->TextZ(r.name);
    w->U32(r.type);
  }
}

bool ReadRecords(s_ByteReader* in, s_SCR_Program* p) {
  constexpr u32 SMALLEST = 5;
  p->records.resize(in->Count(SMALLEST));
  for (s_SCR_Exchanged& r : p->records) {
    r = {in->TextZ(), in->U32()};
    // Compares with the types that the VARS section brought, so that section has to stand before
    // this one.
    if (r.type < VALUES || r.type >= p->types.all.size()) return false;
  }
  return !in->failed;
}

constexpr s_Section SECTIONS[] = {{Tag("VARS"), WriteVariables, ReadVariables},  // with the types of the next one
                                  {Tag("RECS"), WriteRecords, ReadRecords}};

void WriteSections(s_ByteWriter* w, const s_SCR_Program& p) {
  for (const s_Section& section : SECTIONS) {
    // The content gets a writer of its own because its length has to stand before it.
    s_ByteWriter body;
    section.write(&body, p);
    w->U32(section.tag);
    w->U32(static_cast<u32>(body.bytes.size()));
    w->Block(body.bytes.data(), body.bytes.size());
  }
}

bool ReadSections(s_ByteReader* in, s_SCR_Program* p) {
  while (in->Left()) {
    const u32 tag = in->U32();
    const u32 size = in->Count(1);
    if (in->failed) return false;
    s_ByteReader body(in->data + in->position, size);
    // The outer reader moves on by the stated size, so the next section is found however much of
    // this one its reader takes.
    in->Skip(size);
    const s_Section* known = std::ranges::find(SECTIONS, tag, &s_Section::tag);
    if (known != std::end(SECTIONS) && !known->read(&body, p)) return false;
  }
  return true;
}

void CountArguments(const s_SCR_Program& p, s_SCR_Import* import) {
  // The names have to be checked before this. Three words with "..." as the last give 2 arguments
  // and set further.
  const char* sig = p.Name(import->sig);
  import->arguments = SCR_SigCount(sig);
  import->further = import->arguments && SCR_SigWord(sig, import->arguments - 1) == "...";
  import->arguments -= import->further;
}

}  // namespace

u32 s_SCR_Program::EndOf(u32 function) const {
  return function + 1 < functions.size() ? functions[function + 1].first : static_cast<u32>(code.size());
}

u32 s_SCR_Program::FunctionAt(u32 instruction) const {
  // Finds the first function that starts behind the instruction and steps back by one: with starts
  // 0, 10 and 25, instruction 12 belongs to function 1.
  const auto next = std::upper_bound(functions.begin(), functions.end(), instruction,
                                     [](u32 at, const s_SCR_Function& f) { return at < f.first; });
  return next == functions.begin() ? 0 : static_cast<u32>(next - functions.begin() - 1);
}

const s_SCR_Line* s_SCR_Program::LineAt(u32 instruction) const {
  // An entry holds until the next one starts. Before the first entry, or without any, the answer
  // is null.
  const auto next = std::upper_bound(lines.begin(), lines.end(), instruction,
                                     [](u32 at, const s_SCR_Line& l) { return at < l.first; });
  return next == lines.begin() ? nullptr : &next[-1];
}

// Of those that had the place one after the other, it is the last one that the instruction has behind it.
bool s_SCR_Program::FindLocal(u32 instruction, u32 at, u32* type, u32* offset) const {
  const u32 begin = functions[FunctionAt(instruction)].first;
  auto local = std::upper_bound(locals.begin(), locals.end(), instruction,
                                [](u32 now, const s_SCR_Local& l) { return now < l.first; });
  // Walks back from the latest local and stops at the function's start, as earlier entries belong
  // to other functions.
  while (local != locals.begin() && (--local)->first >= begin) {
    // The first comparison keeps the unsigned difference from wrapping around. A local at place 8
    // with size 12 covers 8 to 19, so at = 12 gives offset 4.
    if (at < local->place || at - local->place >= types.all[local->type].size) continue;
    *type = local->type;
    *offset = at - local->place;
    return true;
  }
  return false;
}

u64 SCR_ContentHash(const void* data, size_t size) { return SipHash(data, size, {}); }

u32 SCR_FileChecksum(const void* file, size_t size) {
  constexpr size_t BEFORE = 16;  // the first words, with the sum itself
  return static_cast<u32>(SCR_ContentHash(static_cast<const u8*>(file) + BEFORE, size - BEFORE));
}

void SCR_WriteProgram(const s_SCR_Program& p, std::vector<u8>* out) {
  s_ByteWriter w;
  s_Header h = HeaderOf(p);
  w.Block(&h, sizeof h);
  LayoutBody(w, p);
  WriteSections(&w, p);
  *out = std::move(w.bytes);
  // The size is known only now, so the header is copied over its first draft. The checksum comes
  // last and can be added afterwards, since it doesn't cover the word that holds it.
  h.file_size = static_cast<u32>(out->size());
  memcpy(out->data(), &h, sizeof h);
  h.checksum = SCR_FileChecksum(out->data(), out->size());
  memcpy(out->data(), &h, sizeof h);
}

const char* SCR_ReadProgram(const void* data, size_t size, s_SCR_Program* out) {
  s_ByteReader in(data, size);
  s_Header h{};
  in.Block(&h, sizeof h);
  if (in.failed || h.magic != MAGIC) return "not a compiled script";
  if (h.version != VERSION && h.version != WITHOUT_SECTIONS) return "compiled for another version";
  // The header has been read in full by now, so the data is long enough for SCR_FileChecksum to
  // leave out the first bytes.
  if (size > SCR_MAX_FILE || h.file_size != size || SCR_FileChecksum(data, size) != h.checksum) return "damaged";
  // Compares the stated counts with the bytes that are left before MakeRoom allocates for them.
  if (!GoodHeader(h) || BodySize(h) > in.Left()) return "damaged header";
  s_SCR_Program p = MakeRoom(h);
  LayoutBody(in, p);
  if (h.version == WITHOUT_SECTIONS ? in.Left() != 0 : !ReadSections(&in, &p)) return "damaged sections";
  if (!GoodNames(p) || !GoodLines(p)) return "damaged names";
  // Needs the checked names, and the verifier in turn needs these counts to see whether a call's
  // registers fit.
  for (s_SCR_Import& i : p.imports) CountArguments(p, &i);
  if (!c_Verifier(p).Good()) return "unsafe code";
  // Comes after the verifier, which has proved that no length is negative. A function of 100
  // instructions costs 1 + 3 = 4 steps, one of 31 costs 1.
  for (u32 i = 0; i < h.functions; i++)
    p.functions[i].steps = 1 + ((p.EndOf(i) - p.functions[i].first) >> SCR_STEP_SHIFT);
  *out = std::move(p);
  // The output is replaced only here, so a file that is turned down leaves it as it was.
  return nullptr;
}
