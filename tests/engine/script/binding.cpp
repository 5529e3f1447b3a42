/*
 * Checks how scripts call C++ functions and how arguments, results and records change their form
 * on the way. The rows tie the text of a signature to a function, and the record layouts tell
 * where each field lies on the C++ side. Most tests use a fixture that installs both, compiles a
 * short body into an entry function, runs it with an event and compares the answer. The functions
 * therefore return numbers in which a wrongly carried value would show. Door, lamp and the list of
 * places are shared by all tests here.
 */
#include <cstring>

#include "engine/script/byte_code.h"
#include "engine/script/place.h"
#include "tests/engine/script/helpers.h"

namespace {

// Door and lamp have the same shape but are two types, so a handle can only be refused by its kind
// and not by what it points to.
struct s_Door {
  int open = 0;
};
struct s_Lamp {
  int lit = 0;
};
s_Door door;
s_Lamp lamp;

// A record with every kind of field that is carried over.
struct s_SC_Note {
  // Counts the entries behind `spheres`. The layout below ties the two together, so the length of
  // the array can be checked before the call.
  u32 count = 0;
  const s_sphere* spheres = nullptr;
  const char* text = nullptr;
  s_Door* door = nullptr;
  const char16_t* wide = nullptr;
  float value = 0;
};

// One without pointers, which is also an event.
struct s_SC_Tally {
  u32 code = 0;
  float share = 0;
  u32 answer = 0;
};

}  // namespace

// The unnamed namespace is closed for this, since a specialization has to stand in a namespace
// around its template. It must also come before the rows, which make use of it.
template <>
struct t_SCR_Data<s_SC_Tally> {
  static constexpr std::string_view name = "s_SC_Tally";
  static constexpr s_SCR_Field fields[] = {{e_SCR_Field::plain, 4, 1, offsetof(s_SC_Tally, code), 4},
                                           {e_SCR_Field::plain, 4, 1, offsetof(s_SC_Tally, share), 4},
                                           {e_SCR_Field::plain, 4, 1, offsetof(s_SC_Tally, answer), 4}};
  // Three fields of 4 bytes make the 12 bytes that a script uses, next to the size that C++ uses.
  static constexpr s_SCR_Record layout{"s_SC_Tally", 12, sizeof(s_SC_Tally), fields, 3, true};
  static constexpr const s_SCR_Record* record = &layout;
};

template <>
struct t_SCR_Data<s_SC_Note> {
  // Must be the name that stands in the signatures and in the script's declaration of the record.
  static constexpr std::string_view name = "s_SC_Note";
  // A script keeps each field in 4 bytes, while pointers in C++ can be wider, so the offsets come
  // from offsetof and are not counted by hand. The array also names the field with its count and
  // the size of one entry, and the object names the kind of handle that it accepts.
  static constexpr s_SCR_Field fields[] = {
      {e_SCR_Field::plain, 4, 1, offsetof(s_SC_Note, count), 4},
      {e_SCR_Field::array, 4, 1, offsetof(s_SC_Note, spheres), 4, offsetof(s_SC_Note, count), sizeof(s_sphere)},
      {e_SCR_Field::text, 4, 1, offsetof(s_SC_Note, text), 4},
      {e_SCR_Field::object, 4, 1, offsetof(s_SC_Note, door), 4, SCR_ONE, 0, SCR_KindOf<s_Door>()},
      {e_SCR_Field::wide, 4, 1, offsetof(s_SC_Note, wide), 4},
      {e_SCR_Field::plain, 4, 1, offsetof(s_SC_Note, value), 4},
  };
  static constexpr s_SCR_Record layout{"s_SC_Note", 24, sizeof(s_SC_Note), fields, 6, false};
  static constexpr const s_SCR_Record* record = &layout;
};

namespace {

s_Door* GetDoor() { return &door; }
s_Lamp* GetLamp() { return &lamp; }
int IsDoor(s_Door* d) { return d == &door; }
// The float is cut before it is added: -5, 2.9 and 0 give -3.
int Add(int a, float b, u32 c) { return a + static_cast<int>(b) + static_cast<int>(c); }
// The three overloads answer 1, 2 and 3, which shows which one the compiler chose for the type of
// the argument.
int Kind(u32) { return 1; }
int KindReal(float) { return 2; }
int KindText(const char*) { return 3; }
// Gives the same constant on each call, so a script that asks twice must get equal pointers.
const char* GetName(s_Door* d) { return d ? "oak door" : nullptr; }
// Returns a pointer that came from the script, which must arrive there as the same address again.
char16_t* Same(const char*, char16_t* out) { return out; }
// Stands in two rows, once with no result and once with the vector as result. It changes the
// vector in place and must bear null.
void Normalize(c_Vector3* v) {
  if (v) v->Normalize();
}
int Sum4(const float* q) { return static_cast<int>(q[0] + q[1] + q[2] + q[3]); }
// Writes no further than the room left behind `out`, and never more than 100, whatever the format
// asks for.
int Print(char* out, const char* format, s_SCR_Var more) {
  return out && format ? FMT_8V(out, std::min(SCR_Room(out), 100u), format, more.a, more.n) : 0;
}
// Reads every field and then changes three, so both directions are tested. With the value 0.5 and
// the radii 1 and 2 the sum is 3.5, and 3 is returned. A null record gives -1, a field that
// arrived wrongly gives 0.
int Note(s_SC_Note* n) {
  if (!n) return -1;
  float sum = n->value;
  for (u32 i = 0; i < n->count; ++i) sum += n->spheres[i].radius;
  if (n->door != &door || strcmp(n->text, "hello") || std::u16string(n->wide) != u"wide") return 0;
  n->text = "changed";
  n->value = 7;
  n->door = nullptr;
  return static_cast<int>(sum);
}
// The entries lie in the script's form, so they are taken with Get and not by stepping a C++
// pointer over them.
int Notes(t_SCR_Arr<s_SC_Note> notes, u32 count) {
  float sum = 0;
  for (u32 i = 0; i < count; ++i) sum += notes.Get(i).value;
  return static_cast<int>(sum);
}
// Used with scripts whose records lack `wide` and `value`. Such fields have to arrive as null and
// zero, and what is written to them has no place in the script to go to.
int Fill(s_SC_Tally* t, s_SC_Note* n) {
  const int sum = static_cast<int>(t->code + n->count + n->value) + static_cast<int>(n->spheres[1].radius);
  t->answer = 50;
  n->text = "changed";
  n->value = 7;
  return n->wide ? -1 : sum;
}
// Runs a script from within a script. The new event carries 0 in `a`, so the inner run does not
// learn its own handle from it.
int Raise(u32 script, u32 code) {
  s_TestEvent event{code, 0, 0, 0};
  return SCR_ExecScript(script, &event);
}
std::string places;
// Notes the place after the inner run, so it tells whether the outer place was restored. Script 0
// runs nothing and ends the chain.
int RaiseAndTell(u32 script, u32 code) {
  const int answer = script ? Raise(script, code) : 0;
  places += SCR_Place() + " ";
  return answer;
}
int DeleteMe() { return SCR_DeleteScript(SCR_Current()); }
int Lasts(void* p, u32 bytes) { return SCR_IsLasting(p, bytes); }

// Each text is the name, the types of the parameters without spaces, and the result. A pointer has
// its star in front, and an object is an unsignedlong, as scripts see handles only.
const s_SCR_Row ROWS[] = {
    SCR_ROW("GetDoor(void)unsignedlong", GetDoor),
    SCR_ROW("GetLamp(void)unsignedlong", GetLamp),
    SCR_ROW("IsDoor(unsignedlong)int", IsDoor),
    SCR_ROW("Add(int,float,unsignedlong)int", Add),
    SCR_ROW("Kind(unsignedlong)int", Kind),
    SCR_ROW("Kind(float)int", KindReal),
    SCR_ROW("Kind(*char)int", KindText),
    SCR_ROW("GetName(unsignedlong)*char", GetName),
    SCR_ROW("Same(*char,*unsignedshort)*unsignedshort", Same),
    SCR_ROW("Normalize(*c_Vector3)void", Normalize),
    SCR_ROW("Normalize(*c_Vector3)c_Vector3", Normalize),
    SCR_ROW("Sum4([4]float)int", Sum4),
    SCR_ROW("Print(*char,*constchar,...)int", Print),
    SCR_ROW("Note(*s_SC_Note)int", Note),
    SCR_ROW("Notes(*s_SC_Note,unsignedlong)int", Notes),
    SCR_ROW("Fill(*s_SC_Tally,*s_SC_Note)int", Fill),
    SCR_ROW("Raise(unsignedlong,unsignedlong)int", Raise),
    SCR_ROW("RaiseAndTell(unsignedlong,unsignedlong)int", RaiseAndTell),
    SCR_ROW("DeleteMe(void)int", DeleteMe),
    SCR_ROW("Lasts(*void,unsignedlong)int", Lasts),
};
// The same records as scripts see them. Order and types of the fields must fit the layouts above,
// with a handle where C++ has an object.
constexpr const char* RECORDS =
    "struct s_SC_Note { unsigned long count; s_sphere *spheres; char *text; unsigned long door; unsigned short *wide; "
    "float value; };"
    "struct s_SC_Tally { unsigned long code; float share; unsigned long answer; };";

class ScriptBinding : public testing::Test {
 protected:
  // The API belongs to the whole process, so it is emptied after each test to keep these rows from
  // others.
  void SetUp() override { SCR_SetApi({.rows = ROWS, .records = RECORDS}); }
  void TearDown() override { SCR_SetApi({}); }

  // Without `error` a failed run fails the test. With `handle` the script stays loaded and belongs
  // to the caller, otherwise it is deleted here.
  static int Run(const std::string& body, std::string* error = nullptr, u32* handle = nullptr) {
    const u32 h = Load(std::string(EVENT) +
                       "char g_text[40]; unsigned short g_wide[4]; s_sphere g_spheres[2] = {{{0}, 1}, {{0}, 2}};\n"
                       "int OnEvent(event *e) {\n" +
                       body + "\n}");
    SCR_EnableRows(h, ROWS, std::size(ROWS));
    // The script finds its own handle in e->a, which lets it raise or delete itself.
    s_TestEvent event{0, h, 0, 0};
    const int answer = SCR_ExecScript(h, &event);
    // The text of the failure is asked for before the script is deleted, since it is found by the
    // handle.
    if (error)
      *error = SCR_GetExecError(h);
    else
      EXPECT_STREQ(SCR_GetExecError(h), "") << body;
    if (handle)
      *handle = h;
    else
      SCR_DeleteScript(h);
    return answer;
  }
};

}  // namespace

TEST_F(ScriptBinding, CarriesArgumentsAndResults) {
  struct s_Case {
    const char* body;
    int answer;
  };
  // Several results are packed into one number. Normalizing (0, 3, 4) gives (0, 0.6, 0.8) and thus
  // 6 + 80 = 86. The printed text "-5|ab|2.5|cd|7" has 14 characters, and '-' and '5' add 45 + 53.
  // A count of 2 with a NULL array reaches Note as 0, so only the value 5 is summed, while the
  // script still has its 2 afterwards.
  const s_Case cases[] = {
      {"return IsDoor(GetDoor()) * 10 + IsDoor(GetLamp()) + IsDoor(0) + IsDoor(12345);", 10},
      {"return Add(1, 2, 3) + Add(-5, 2.9f, 0);", 3},
      {"unsigned long u = 1; return Kind(u) * 100 + Kind(1.5f) * 10 + Kind(\"x\");", 123},
      {"char *n = GetName(GetDoor()); return n[0] + (GetName(0) == 0) + (n == GetName(GetDoor()));", 'o' + 2},
      {"return Same(\"\", g_wide) == g_wide;", 1},
      {"c_Vector3 v = {0, 3, 4}, w = Normalize(&v); Normalize(NULL); return v.y * 10 + w.z * 100;", 86},
      {"float q[4] = {1, 2, 3, 4}; return Sum4(q);", 10},
      {"return Print(g_text, \"%d|%s|%.1f|%S|%u\", -5, \"ab\", 2.5f, L\"cd\", 7) * 1000 + g_text[0] + g_text[1];",
       14098},
      {"s_SC_Note n = {2, g_spheres, \"hello\", 0, L\"wide\", 0.5f}; n.door = GetDoor(); int s = Note(&n);"
       "return s * 1000 + n.value * 100 + n.text[0] + n.door;",
       3000 + 700 + 'c'},
      {"s_SC_Note n = {2, NULL, \"hello\", 0, L\"wide\", 5}; n.door = GetDoor(); return Note(&n) * 10 + n.count;", 52},
      {"s_SC_Note n[3]; n[0].value = 1; n[2].value = 4; return Notes(n, 3) * 10 + Note(0);", 49},
      {"int local; return Lasts(g_text, 40) * 10 + Lasts(&local, 4) + Lasts(g_text, 4000);", 10},
  };
  for (const s_Case& c : cases) EXPECT_EQ(Run(c.body), c.answer) << c.body;
}

TEST_F(ScriptBinding, RefusesBadArgumentsBeforeTheCall) {
  struct s_Case {
    const char* body;
    const char* error;
  };
  // Wrong in turn: memory that is not the script's, an odd address for floats, a constant to write
  // into, a number used as a text, and two counts that go beyond the memory behind them. Values
  // behind the dots are counted on, so the text for %s is argument 3.
  const s_Case cases[] = {
      {"Normalize((c_Vector3 *)0x20000);", "bad argument 1 of Normalize(*c_Vector3)"},
      {"Normalize((c_Vector3 *)(g_text + 1));", "bad argument 1 of Normalize"},
      {"Print(\"constant\", \"x\");", "bad argument 1 of Print"},
      {"Print(g_text, \"%s\", (char *)5);", "bad argument 3 of Print"},
      {"s_SC_Note n = {3000000, g_spheres}; Note(&n);", "bad argument 1 of Note"},
      {"s_SC_Note n; Notes(&n, 100000);", "bad argument 1 of Notes"},
  };
  for (const s_Case& c : cases) {
    std::string error;
    EXPECT_EQ(Run(c.body, &error), 0);
    EXPECT_NE(error.find(c.error), error.npos) << error;
  }
}

TEST_F(ScriptBinding, FailsOnlyWhenAMissingFunctionIsCalled) {
  const u32 h = Load(std::string(EVENT) + "int OnEvent(event *e) { if (e->code) return Add(1, 2, 3); return 4; }");
  s_TestEvent event;
  // Code 0 goes past the call, so the missing function does no harm.
  EXPECT_EQ(SCR_ExecScript(h, &event), 4);
  event.code = 1;
  EXPECT_EQ(SCR_ExecScript(h, &event), 0);
  EXPECT_NE(std::string(SCR_GetExecError(h)).find("function not available: Add(int,float,unsignedlong)int"),
            std::string::npos);
  EXPECT_FALSE(SCR_EnableFnToScript(h, "Add(int)int", Add)) << "text and function differ";
  EXPECT_TRUE(SCR_EnableFnToScript(h, "Add(int,float,unsignedlong)int", Add));
  // The same instance runs again after its failure, and now 1 + 2 + 3 is answered.
  EXPECT_EQ(SCR_ExecScript(h, &event), 6);
  const u32 copy = SCR_LoadScript2(h);
  EXPECT_EQ(SCR_ExecScript(copy, &event), 6) << "instances take the bindings over";
  SCR_DeleteScript(h);
  SCR_DeleteScript(copy);
}

// A packed map brings no source, and the game's records go on changing.
TEST_F(ScriptBinding, AScriptKeepsTheRecordsThatItWasCompiledWith) {
  // Other order, a field `lost` that is gone today, and no `share`, `wide` or `value`.
  constexpr const char* EARLIER =
      "struct s_SC_Note { char *text; unsigned long lost, count; s_sphere *spheres; unsigned long door; };"
      "struct s_SC_Tally { unsigned long lost, answer, code; };";
  SCR_SetApi({.rows = ROWS, .records = EARLIER});
  const std::vector<u8> told = Compiled(
      "s_sphere g_spheres[2] = {{{0}, 1}, {{0}, 2}};\n"
      "int OnEvent(s_SC_Tally *e) {\n"
      "  s_SC_Tally t = {77, 0, 5}; s_SC_Note n = {\"hello\", 88, 2, g_spheres, GetDoor()};\n"
      "  int sum = Fill(&t, &n);\n"
      "  e->answer = e->code * 100 + sum;\n"
      "  return t.lost == 77 && t.answer == 50 && n.lost == 88 && n.text[0] == 'c' && IsDoor(n.door);\n"
      "}");
  s_SCR_Program program;
  ASSERT_EQ(SCR_ReadProgram(told.data(), told.size(), &program), nullptr);
  // Takes out what the file says about its records, so that the loader has to rely on
  // first_records.
  program.records.clear();
  program.list = 0;
  std::vector<u8> silent;  // from before files told which records they know
  SCR_WriteProgram(program, &silent);

  SCR_SetApi({.rows = ROWS, .records = RECORDS, .first_records = EARLIER});
  // Both files must act alike, whether the old layout is read from the file or taken from the API.
  for (const std::vector<u8>& file : {told, silent}) {
    const u32 h = SCR_LoadMem(file.data(), static_cast<u32>(file.size()), "t");
    SCR_EnableRows(h, ROWS, std::size(ROWS));
    s_SC_Tally event{3, 0.5f, 0};
    EXPECT_EQ(SCR_ExecScript(h, &event), 1) << SCR_GetExecError(h);
    // Fill sees code 5, count 2, no value and the radius 2, together 9. The event brings code 3,
    // so 3 * 100 + 9 is written back to it.
    EXPECT_EQ(event.answer, 309u);
    // The script does not know `share`, so the write back must leave it as it was.
    EXPECT_EQ(event.share, 0.5f);
    SCR_DeleteScript(h);
  }
}

TEST_F(ScriptBinding, ScriptsRunInsideOfScripts) {
  // The inner run returns 30, and the 5 that the outer one kept in a local variable must outlive
  // it.
  EXPECT_EQ(Run("int kept = 5; if (e->code == 3) return 30; return Raise(e->a, 3) + kept;"), 35);
  EXPECT_EQ(Run("if (e->code) return 1 / (e->code - 1); Raise(e->a, 1); return 8;"), 8)
      << "the inner failure stays inside";

  // The same script over and over: ends at the 32nd run instead of using up the stack.
  const u32 h = Load(std::string(EVENT) +
                     "int g_runs; unsigned long g_self; int OnEvent(event *e) { if (e->a) g_self = e->a; g_runs++; "
                     "Raise(g_self, 0); return g_runs; }");
  SCR_EnableRows(h, ROWS, std::size(ROWS));
  s_TestEvent event{0, h, 0, 0};
  // All runs share g_runs, and each returns it after the runs inside have ended, so the outermost
  // already reads 32. The handle is kept in g_self because the inner events do not bring it.
  EXPECT_EQ(SCR_ExecScript(h, &event), 32);
  SCR_DeleteScript(h);
}

TEST_F(ScriptBinding, KnowsWhereAScriptCallsTheGameAlsoAfterAnotherRanInside) {
  // The list is shared and may hold places from an earlier run.
  places.clear();
  Run("if (e->code) return RaiseAndTell(0, 0);\nreturn RaiseAndTell(e->a, 1);");
  EXPECT_EQ(places, "t.c(4) t.c(5) ");
  EXPECT_EQ(SCR_Place(), "");
}

TEST_F(ScriptBinding, AScriptMayDeleteItself) {
  u32 h = 0;
  std::string error;
  // Locals and globals must stay usable until the run ends. The first deletion answers 1, the
  // global adds 4, and the second deletion adds 0.
  EXPECT_EQ(Run("int a[100]; a[99] = DeleteMe(); g_text[0] = 4; return a[99] + g_text[0] + DeleteMe();", &error, &h),
            5);
  EXPECT_EQ(error, "") << "its last run is still told";
  s_TestEvent event;
  EXPECT_EQ(SCR_ExecScript(h, &event), 0);
  EXPECT_STREQ(SCR_GetExecError(h), "no script");
}

TEST(ScriptHandles, NameAnObjectWhileItLives) {
  s_Door a, b;
  // An object keeps one handle as long as it is known. The handle has its top bit set and is found
  // only with the right type.
  const u32 h = SCR_H(&a);
  EXPECT_EQ(SCR_H(&a), h);
  EXPECT_NE(SCR_H(&b), h);
  EXPECT_GE(h, 0x80000000u);
  EXPECT_EQ(SCR_P<s_Door>(h), &a);
  EXPECT_EQ(SCR_P<s_Lamp>(h), nullptr);
  EXPECT_EQ(SCR_P<s_Door>(h + (1u << 20)), nullptr);
  SCR_Drop(&a);
  EXPECT_EQ(SCR_P<s_Door>(h), nullptr);
  // The address is the same, but the new handle differs, so one that was kept from before cannot
  // reach the object by chance.
  const u32 again = SCR_H(&a);
  EXPECT_NE(again, h);
  EXPECT_EQ(SCR_P<s_Door>(again), &a);
  EXPECT_EQ(SCR_H<s_Door>(nullptr), 0u);
  EXPECT_EQ(SCR_P<s_Door>(SCR_NOBODY), nullptr);
  // Both objects end with this function, so their addresses must leave the table before that.
  SCR_Drop(&a);
  SCR_Drop(&b);
}
