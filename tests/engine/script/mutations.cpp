// Scripts of user maps hold whatever their maker likes. Here instructions, arguments, files and sources are changed at
// random: each result is refused or runs without harm. SCRIPT_MUTATIONS=2000000 test_engine_script looks longer.
#include <cstdlib>
#include <cstring>
#include <random>

#include "engine/script/byte_code.h"
#include "tests/engine/script/helpers.h"

namespace {

struct s_Thing {
  int value = 7;
};
s_Thing thing;

// The host's form of the record, with real pointers. A script sees six members of 4 bytes each
// instead, so the two forms can differ in size and need the field table below to be converted.
struct s_SC_Parcel {
  u32 count = 0;
  const c_Vector3* points = nullptr;
  const char* text = nullptr;
  const char16_t* wide = nullptr;
  s_Thing* thing = nullptr;
  float value = 0;
};

}  // namespace

// Ties the host type to its script name, which must match the one in the function rows and in
// MUTATED_RECORDS. The layout is defined later, after the fields it points to.
template <>
struct t_SCR_Data<s_SC_Parcel> {
  static constexpr std::string_view name = "s_SC_Parcel";
  static const s_SCR_Record layout;
  static constexpr const s_SCR_Record* record = &layout;
};
namespace {
// One entry per member, in the order of the script's struct. The array of points takes its length
// from count: with count 4, four c_Vector3 are expected behind the address.
constexpr s_SCR_Field FIELDS[] = {
    {e_SCR_Field::plain, 4, 1, offsetof(s_SC_Parcel, count), 4},
    {e_SCR_Field::array, 4, 1, offsetof(s_SC_Parcel, points), 4, offsetof(s_SC_Parcel, count), sizeof(c_Vector3)},
    {e_SCR_Field::text, 4, 1, offsetof(s_SC_Parcel, text), 4},
    {e_SCR_Field::wide, 4, 1, offsetof(s_SC_Parcel, wide), 4},
    {e_SCR_Field::object, 4, 1, offsetof(s_SC_Parcel, thing), 4, SCR_ONE, 0, SCR_KindOf<s_Thing>()},
    {e_SCR_Field::plain, 4, 1, offsetof(s_SC_Parcel, value), 4},
};
}  // namespace
// 24 is the size in script memory, six times 4 bytes; sizeof is the size on the host. A new member
// changes the 24, the 6 and the table together.
constexpr s_SCR_Record t_SCR_Data<s_SC_Parcel>::layout{"s_SC_Parcel", 24, sizeof(s_SC_Parcel), FIELDS, 6, false};

namespace {

u32 seen = 0;  // keeps the reads below from being left out

// Reads up to the closing zero, so a text passed on without one would be read beyond its end.
void Look(const char* text) {
  while (text && *text) seen += static_cast<u8>(*text++);
}
void LookWide(const char16_t* text) {
  while (text && *text) seen += *text++;
}

s_Thing* GetThing() { return &thing; }
int ValueOf(s_Thing* t) { return t ? t->value : 0; }
// Touches each member and then changes three, so that the way back into script memory is tried
// too. Afterwards count is one more than the points that were passed.
int Send(s_SC_Parcel* p) {
  if (!p) return 0;
  float sum = 0;
  for (u32 i = 0; p->points && i < p->count; ++i) sum += p->points[i].x;
  Look(p->text);
  LookWide(p->wide);
  p->value = sum;
  p->text = "sent";
  p->count++;
  return ValueOf(p->thing);
}
// The count comes from the script and may be any number; the cap of 50 keeps a changed one from
// costing minutes.
int SendAll(t_SCR_Arr<s_SC_Parcel> parcels, u32 count) {
  int sum = 0;
  for (u32 i = 0; i < std::min(count, 50u); ++i) sum += ValueOf(parcels.Get(i).thing);
  return sum;
}
int Write(char* out, const char* format, s_SCR_Var more) {
  return out && format ? FMT_8V(out, std::min(SCR_Room(out), 1000u), format, more.a, more.n) : 0;
}
char16_t* Widen(const char* text, char16_t* out) {
  // Room is counted in bytes, hence the half. The test i + 1 < room also holds for a room of 0,
  // where room - 1 would wrap to a huge number.
  const u32 room = std::min(SCR_Room(out) / 2, 1000u);
  for (u32 i = 0; text && out && i + 1 < room; ++i) {
    out[i] = static_cast<u8>(text[i]);
    if (!text[i]) break;
  }
  return out;
}
// Clips to the room behind the address but writes no closing zero, so it can fill a text to its
// last byte.
void FillBytes(void* out, u32 bytes) {
  if (out) memset(out, 0x41, std::min(SCR_Room(out), bytes));
}
void Turn(c_Vector3* v, const float* q) {
  if (v && q) v->x += q[0] * q[3];
}
// The text must still end somewhere when the inner run has written over its end.
int RaiseFrom(const char* text, u32 code) {
  // Starts the running script again from within. With code 40 the second source fills all 40 bytes
  // of its text, which is then read here.
  s_TestEvent event{code, 0, 0, 0};
  const int answer = SCR_ExecScript(SCR_Current(), &event);
  Look(text);
  return answer;
}
// With 77 the script is deleted while it runs, and through Raise even while an outer run of it has
// yet to go on.
int Leave(u32 code) { return code == 77 ? SCR_DeleteScript(SCR_Current()) : 0; }

// Things travel as plain unsigned longs, so a changed script can pass any number where a s_Thing
// is wanted.
const s_SCR_Row MUTATED_ROWS[] = {
    SCR_ROW("GetThing(void)unsignedlong", GetThing),
    SCR_ROW("ValueOf(unsignedlong)int", ValueOf),
    SCR_ROW("Send(*s_SC_Parcel)int", Send),
    SCR_ROW("SendAll(*s_SC_Parcel,unsignedlong)int", SendAll),
    SCR_ROW("Write(*char,*constchar,...)int", Write),
    SCR_ROW("Widen(*char,*unsignedshort)*unsignedshort", Widen),
    SCR_ROW("Fill(*void,unsignedlong)void", FillBytes),
    SCR_ROW("Turn(*c_Vector3,[4]float)void", Turn),
    SCR_ROW("Raise(*char,unsignedlong)int", RaiseFrom),
    SCR_ROW("Leave(unsignedlong)int", Leave),
};
constexpr const char* MUTATED_RECORDS =
    "struct s_SC_Parcel { unsigned long count; c_Vector3 *points; char *text; unsigned short *wide; unsigned long "
    "thing; "
    "float value; };";

// The first source keeps to the machine itself: switch, recursion, structs by value, small integer
// types. The second calls the functions above and, through Raise, itself.
constexpr const char* SOURCES[] = {
    "int g[8]; short s[4]; char c[6]; struct p { int a; float b[3]; };\n"
    "struct p Make(int n) { struct p x; x.b[n & 1] = n; return x; }\n"
    "int Deep(int n, int *sum) { int a[4]; a[n & 3] = n; *sum += a[1]; return n < 1 ? 0 : Deep(n - 1, sum) + 1; }\n"
    "int OnEvent(event *e) { int i, t = 0; for (i = 0; i < 9; i++) switch (i) { case 1: t += g[i & 7]; case 2: case 3: "
    "t++; case 5: g[t & 7] = Make(i).b[1] * 2; s[i & 3] = -i; c[i % 6] = i; }\n"
    "while (i-- > 0) t += s[i & 3] / (i + 1) + c[i % 6] % 3 + Deep(i, &t); return t >> 1; }",

    "char text[40] = \"a text\"; unsigned short wide[20]; c_Vector3 points[4]; s_SC_Parcel parcels[3];\n"
    "int OnEvent(event *e) { s_SC_Parcel p = {4, points, text, L\"wide\"}; c_Vector3 v = {1, 2, 3}; float q[4] = {1};\n"
    "if (e->code) { text[39] = 1; Fill(text, e->code); return Leave(e->code); }\n"
    "p.thing = GetThing(); parcels[1] = p; Turn(&v, q); Write(text, \"%d %s %.2f %S\", 5, p.text, v.x, p.wide);\n"
    "Widen(text, wide); return Send(&p) + SendAll(parcels, 3) + Raise(text, 40) + ValueOf(p.thing) + Raise(\"\", 77); "
    "}",
};

// Makes its changes from one seed, so that a failing round can be repeated by its number.
class c_Mutator {
 public:
  explicit c_Mutator(u32 seed) : random(seed) {}

  // Makes one to four changes. Code and functions must not be empty, since Below(0) would divide
  // by zero.
  void Change(s_SCR_Program* p) {
    for (u32 n = 1 + Below(4); n; --n) {
      s_SCR_Op& op = p->code[Below(static_cast<u32>(p->code.size()))];
      s_SCR_Function& f = p->functions[Below(static_cast<u32>(p->functions.size()))];
      switch (Below(9)) {
        case 0:
          op.op = static_cast<u8>(Below(OP_COUNT));
          break;
        case 1:
          op.a = static_cast<u8>(Below(12));
          break;
        case 2:
          op.b = static_cast<u8>(Below(12));
          break;
        case 3:
          op.c = static_cast<u8>(Below(12));
          break;
        case 4:
          op.x = static_cast<i32>(Value());
          break;
        case 5:
          // Moves the operand by -4 to 4. The sum is unsigned, so it wraps at the ends instead of
          // overflowing a signed number.
          op.x = static_cast<i32>(static_cast<u32>(op.x) + Below(9) - 4);
          break;
        case 6:
          op = p->code[Below(static_cast<u32>(p->code.size()))];
          break;
        case 7:
          // Whatever the value, the frame stays a multiple of 4: 0x7fffffff becomes 0x7ffffffc.
          f.frame = Value() & ~3u;
          break;
        default:
          f.registers = static_cast<u16>(f.registers + Below(5) - 2);
          break;
      }
    }
  }

  // Any word of the file, also counts and names; the checksum is made to fit.
  void Change(std::vector<u8>* file) {
    constexpr u32 CHECKSUM_AT = 12, BODY_AT = 16;
    for (u32 n = 1 + Below(2); n; --n) {
      const u32 value = Value();
      // Three times in four any place of the body, else one of its first 100 bytes. The 3 keeps a
      // write of 4 bytes inside the file; the other way needs a file of at least 119 bytes.
      const u32 at = BODY_AT + Below(Below(4) ? static_cast<u32>(file->size()) - BODY_AT - 3 : 100);
      memcpy(file->data() + at, &value, 1 + Below(4));
    }
    const u32 checksum = SCR_FileChecksum(file->data(), file->size());
    memcpy(file->data() + CHECKSUM_AT, &checksum, 4);
  }

  void Change(std::string* text) {
    for (u32 n = 1 + Below(3); n; --n) {
      const u32 size = static_cast<u32>(text->size());
      const u32 from = Below(size), to = Below(size), bytes = std::min(Below(12), size - from);
      // The two coin throws below leave this part alone, delete it, double it or move it. A
      // deletion may shorten the text to less than "to", hence the min there.
      const std::string part = text->substr(from, bytes);
      if (Below(2)) text->erase(from, bytes);
      if (Below(2)) text->insert(std::min<size_t>(to, text->size()), part);
    }
  }

 private:
  std::mt19937 random;

  u32 Below(u32 end) { return static_cast<u32>(random() % end); }
  u32 Value() {
    constexpr u32 VALUES[] = {0,      1,       4,          8,          0xffffffff, 0x80000000, 0x7fffffff, 0x10000,
                              0xfffc, 0x12000, 0x20000000, 0x2000fffc, 0x40000000, 0x60000000, 0x3f800000, 0x7fc00000};
    // Mostly a listed value moved by up to 4 either way, so that limits are hit and just missed: 0
    // can become 0xfffffffc.
    return Below(4) ? VALUES[Below(std::size(VALUES))] + Below(9) - 4 : static_cast<u32>(random());
  }
};

// Whether it was accepted.
bool Runs(const std::vector<u8>& file) {
  // The answer rests on the load alone: a run that fails, or a script that deletes itself, still
  // counts as accepted.
  const u32 h = SCR_LoadMem(file.data(), static_cast<u32>(file.size()), "changed");
  SCR_EnableRows(h, MUTATED_ROWS, std::size(MUTATED_ROWS));
  s_TestEvent event{0, 2, 3, 4};
  if (h) SCR_ExecScript(h, &event);
  SCR_DeleteScript(h);
  return h != 0;
}

}  // namespace

TEST(ScriptMachine, ChangedProgramsDoNoHarm) {
  SCR_SetApi({.rows = MUTATED_ROWS, .records = MUTATED_RECORDS});
  SCR_SetBudget(2000);
  const char* wanted = getenv("SCRIPT_MUTATIONS");
  const u32 rounds = wanted ? static_cast<u32>(strtoul(wanted, nullptr, 10)) : 4000;
  // By default the seeds start at 1 and each run tries the same changes. A longer search starts
  // anywhere, and the trace names the seed.
  const u32 first = wanted ? std::random_device{}() : 1;
  std::vector<s_SCR_Program> programs;
  for (const char* source : SOURCES) {
    const std::vector<u8> file = Compiled(std::string(EVENT) + source);
    ASSERT_TRUE(Runs(file));
    ASSERT_EQ(SCR_ReadProgram(file.data(), file.size(), &programs.emplace_back()), nullptr);
  }
  u32 accepted = 0, compiled = 0;
  for (u32 i = 0; i < rounds; ++i) {
    c_Mutator mutator(first + i);
    SCOPED_TRACE(first + i);
    std::vector<u8> file;
    // Of eight rounds one changes a source, five a program and two the bytes of a file: 500, 2500
    // and 1000 of the usual 4000.
    if (i % 8) {
      // A copy, so that changes do not pile up from round to round.
      s_SCR_Program p = programs[i % 2];
      const bool as_bytes = i % 8 > 5;
      if (!as_bytes) mutator.Change(&p);
      SCR_WriteProgram(p, &file);
      if (as_bytes) mutator.Change(&file);
      accepted += Runs(file);
    } else {
      std::string text = std::string(EVENT) + SOURCES[i / 8 % 2];
      mutator.Change(&text);
      // Most damage to a source may end here as a compile error. What does compile must also be
      // accepted by the loader.
      if (SCR_CompileText("t.c", text.c_str(), &file)) continue;
      ++compiled;
      EXPECT_TRUE(Runs(file)) << text;
    }
  }
  SCR_ReturnWarnings();
  EXPECT_GT(accepted, rounds / 8) << "hardly anything gets as far as the machine";
  if (wanted) printf("%u of %u accepted, %u sources compiled\n", accepted, rounds, compiled);
  SCR_SetBudget(0);
  SCR_SetApi({});
}
