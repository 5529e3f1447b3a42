/*
 * Compiles short script texts, runs their OnEvent on the script machine and checks the answer, the
 * error text and what is left in the event record. The first tests end runs by division, bad
 * addresses, a full stack or a spent budget; later ones follow variables, lent memory and damaged
 * files. The ScriptWork tests register game functions and watch how their steps are charged to
 * scripts over events, frames and levels. Budget, API and long-work handler outlive a single test,
 * so whoever sets one puts it back at the end.
 */
#include <chrono>
#include <cstring>
#include <thread>

#include "engine/core/calling_off.h"
#include "engine/script/byte_code.h"
#include "tests/engine/script/helpers.h"

// Each text must answer 0, and its error must contain the given words, so a case can name just the
// part it is about. Lines count one more than in the text itself: "return *p" is the third line of
// its case and is reported as 4. In "Deep < OnEvent" the innermost function comes first.
TEST(ScriptMachine, EndsBadRunsWithWhatAndWhere) {
  struct s_Case {
    const char* text;
    const char* error;
  };
  const s_Case cases[] = {
      {"int Deep(int n) { return 5 / n; } int OnEvent(event *e) {\n return Deep(0); }",
       "division by zero at t.c(2) (Deep < OnEvent), t"},
      {"int OnEvent(event *e) {\n int *p = 0;\n return *p; }", "bad address 00000000 at t.c(4) (OnEvent), t"},
      {"int OnEvent(event *e) { return *(int *)0x30000000; }", "bad address 30000000"},
      {"int OnEvent(event *e) { int *p = (int *)e; p[100000] = 1; }", "bad address"},
      {"int g[2]; int OnEvent(event *e) { int i = -200000; g[i] = 1; }", "bad address"},
      {"int OnEvent(event *e) { char *t = \"abc\"; t[1] = 0; }", "write to constant"},
      {"const int k[2] = {1}; int OnEvent(event *e) { int *p = k; *p = 4; }", "write to constant"},
      {"int OnEvent(event *e) { while (1); }", "ran too long"},
      {"int OnEvent(event *e) { for (;;) {} }", "ran too long"},
      {"int Again(int n) { return Again(n + 1) + 1; } int OnEvent(event *e) { return Again(0); }", "stack full"},
      {"int Big(int n) { int a[3000]; a[n] = 1; return Big(n); } int OnEvent(event *e) { return Big(0); }",
       "stack full"},
      {"int OnEvent(event *e) { int a[5000]; a[5] = 1; }", "stack full"},
  };
  // Small enough to end the endless loops quickly, yet large enough that the endless recursions
  // fill the stack before it is spent.
  SCR_SetBudget(100000);
  for (const s_Case& c : cases) {
    std::string error;
    EXPECT_EQ(RunText(c.text, &error), 0);
    EXPECT_NE(error.find(c.error), error.npos) << error << "\n" << c.text;
  }
  SCR_SetBudget(0);
  EXPECT_EQ(RunText("#pragma stack 65536\nint OnEvent(event *e) { int a[10000]; a[9999] = 7; return a[9999]; }"), 7);
}

// Few rounds and few calls, but each of them long.
TEST(ScriptMachine, LongCodeDoesNotStretchTheBudget) {
  const auto often = [](const std::string& text, int times) {
    std::string all;
    while (times--) all += text;
    return all;
  };
  // One round is a thousand statements, so 500 rounds make 500000. Counting rounds or calls alone
  // would stay far below the budget of 10000. The last case has just ten statements, but each
  // copies 200000 bytes.
  const std::string work = often("e->b += e->a;", 1000);
  const std::string cases[] = {
      "int OnEvent(event *e) { int i; for (i = 0; i < 500; i++) {" + work + "} }",
      "int OnEvent(event *e) { int i = 500; while (i--) {" + work + "} }",
      "void Work(event *e) {" + work + "} int OnEvent(event *e) {" + often("Work(e);", 500) + "}",
      "struct s { int a[50000]; }; struct s a, b; int OnEvent(event *e) {" + often("a = b;", 10) + "}",
  };
  for (const std::string& text : cases) {
    std::string error;
    SCR_SetBudget(10000);
    EXPECT_EQ(RunText(text.c_str(), &error), 0);
    EXPECT_NE(error.find("ran too long"), error.npos) << error << text.substr(0, 60);
    // Without the small limit the same text must come to its end, which proves that it was long
    // and not endless.
    SCR_SetBudget(0);
    EXPECT_EQ(RunText(text.c_str()), 1) << text.substr(0, 60);
  }
}

TEST(ScriptMachine, GivesTheRecordBackAlsoAfterAFailure) {
  // The code picks the way out: 1 answers 5, 0 runs off the end, 2 divides by 2 - 2. f and b are
  // set before that choice, so they must reach the host's record even when the run fails
  // afterwards. In the first run f is 5 * 0.5 = 2.5.
  const u32 h = Load(std::string(EVENT) +
                     "int OnEvent(event *e) { e->f = e->a * 0.5f; e->b = 9; if (e->code == 2) return 1 / (e->code - "
                     "2); if (e->code) return 5; }");
  s_TestEvent event{1, 5, 0, 0};
  EXPECT_EQ(SCR_ExecScript(h, &event), 5);
  EXPECT_EQ(event.f, 2.5f);
  event = {0, 3, 0, 0};
  EXPECT_EQ(SCR_ExecScript(h, &event), 1) << "an entry that answers nothing says 1";
  event = {2, 8, 0, 0};
  EXPECT_EQ(SCR_ExecScript(h, &event), 0);
  EXPECT_EQ(event.b, 9u);
  // The label takes the place of the name at the end of the error text; file and line before it
  // stay as compiled.
  SCR_MakeException(SCR_EXC_LABEL, h, "levels\\x - level.c");
  SCR_ExecScript(h, &event);
  EXPECT_STREQ(SCR_GetExecError(h), "division by zero at t.c(2) (OnEvent), levels\\x - level.c");
  // A run that ends well must clear the error of the run before.
  event.code = 1;
  SCR_ExecScript(h, &event);
  EXPECT_STREQ(SCR_GetExecError(h), "");
  EXPECT_TRUE(SCR_DeleteScript(h));
  EXPECT_FALSE(SCR_DeleteScript(h));
  EXPECT_FALSE(SCR_MakeException(SCR_EXC_LABEL, h, "gone"));
  EXPECT_EQ(SCR_ExecScript(h, &event), 0);
  EXPECT_STREQ(SCR_GetExecError(h), "no script");
  EXPECT_EQ(SCR_ExecScript(0, &event), 0);
  EXPECT_STREQ(SCR_GetExecError(0), "no script");
}

TEST(ScriptMachine, InstancesHaveTheirOwnVariables) {
  const u32 first = Load(std::string(EVENT) + "int g = 5; int OnEvent(event *e) { return ++g; }");
  s_TestEvent event;
  EXPECT_EQ(SCR_ExecScript(first, &event), 6);
  // The second instance begins with g = 5 again; had it taken over the 6 of the first, it would
  // answer 7. It also has to keep working after the first one is deleted.
  const u32 second = SCR_LoadScript2(first);
  ASSERT_NE(second, 0u);
  SCR_DeleteScript(first);
  EXPECT_EQ(SCR_ExecScript(second, &event), 6);
  EXPECT_EQ(SCR_LoadScript2(first), 0u);
  EXPECT_EQ(SCR_LoadScript2(0), 0u);
  SCR_DeleteScript(second);
}

TEST(ScriptMachine, SavesAndRestoresVariables) {
  const std::string text = std::string(EVENT) +
                           "int g; float f[3]; const int k = 4; int OnEvent(event *e) { if (e->a) { g = e->a; f[2] = "
                           "0.5f; } return g * k + f[2] * 2; }";
  const u32 h = Load(text);
  s_TestEvent event{0, 10, 0, 0};
  // 10 * 4 + 0.5 * 2 = 41.
  EXPECT_EQ(SCR_ExecScript(h, &event), 41);
  u8 saved[100];
  // Too few for the 40 bytes needed. The failed call sets size to 0, so it must be filled in again
  // before the next try.
  u32 size = 20;
  EXPECT_FALSE(SCR_SaveScriptGlobals(h, saved, &size));
  EXPECT_EQ(size, 0u);
  size = sizeof saved;
  EXPECT_TRUE(SCR_SaveScriptGlobals(h, saved, &size));
  // The 16 bytes are g and the three floats; the constant k is not among them.
  EXPECT_EQ(size, 24u + 16u);

  const u32 other = Load(text);
  // With a at 0 the script sets nothing itself, so its answer shows what its variables hold: 0
  // while fresh, 41 once restored. The refused load in between must leave them untouched.
  event.a = 0;
  EXPECT_EQ(SCR_ExecScript(other, &event), 0);
  EXPECT_EQ(SCR_LoadScriptGlobals(other, saved, size - 1), -1) << "cut off";
  EXPECT_EQ(SCR_ExecScript(other, &event), 0);
  EXPECT_EQ(SCR_LoadScriptGlobals(other, saved), 40);
  EXPECT_EQ(SCR_ExecScript(other, &event), 41);

  // These variables take 4 and 12 bytes just like the saved ones, so comparing sizes alone would
  // let the wrong data in.
  const u32 changed = Load(std::string(EVENT) + "int g; float h[3]; int OnEvent(event *e) { return g; }");
  EXPECT_EQ(SCR_LoadScriptGlobals(changed, saved, size), -1) << "of a script that nobody knows";
  const u32 none = Load(std::string(EVENT) + "int OnEvent(event *e) { return 1; }");
  size = sizeof saved;
  EXPECT_TRUE(SCR_SaveScriptGlobals(none, saved, &size));
  EXPECT_EQ(size, 0u);
  for (const u32 script : {h, other, changed, none}) SCR_DeleteScript(script);
}

TEST(ScriptMachine, LentMemoryIsGoneAfterTheRun) {
  const u32 h =
      Load(std::string(EVENT) +
           "unsigned long kept; int OnEvent(event *e) { unsigned char *p = (unsigned char *)(e->a ? e->a : kept);"
           "kept = e->a; if (e->b) p[1] = 9; return p[1]; }");
  u8 bytes[4] = {1, 2, 3, 4};
  // The last argument decides whether the script may write: 1 here, 0 further down, where the same
  // write must fail.
  s_TestEvent event{0, SCR_Share(bytes, 4, 1), 1, 0};
  EXPECT_EQ(SCR_ExecScript(h, &event), 9);
  EXPECT_EQ(bytes[1], 9);
  // With a at 0 the script falls back on the address it kept from the first run. b is 0 too, so it
  // is the read that must fail.
  event = {0, 0, 0, 0};
  EXPECT_EQ(SCR_ExecScript(h, &event), 0);
  EXPECT_NE(std::string(SCR_GetExecError(h)).find("bad address 6"), std::string::npos) << SCR_GetExecError(h);
  event = {0, SCR_Share(bytes, 4, 0), 1, 0};
  EXPECT_EQ(SCR_ExecScript(h, &event), 0);
  EXPECT_NE(std::string(SCR_GetExecError(h)).find("write to constant"), std::string::npos);
  SCR_DeleteScript(h);
}

// What a function of the game does for the script counts as if it had done that itself.
static void Work(int million_steps) { SCR_Spend(static_cast<u32>(million_steps) << 24); }
class ScriptWork : public testing::Test {
 protected:
  static constexpr s_SCR_Row ROW = SCR_ROW("Work(int)void", Work);
  ScriptWork() { SCR_SetApi({.rows = {&ROW, 1}}); }
  // The new level at the end lifts the stops, so that none of them reaches into the next test.
  ~ScriptWork() override {
    SCR_SetApi({});
    for (const u32 script : scripts) SCR_DeleteScript(script);
    SCR_BeginLevel();
  }
  u32 Add(const std::string& name) {
    scripts.push_back(LoadAs(name, std::string(EVENT) + "int OnEvent(event *e) {\n Work(e->a);\n return 5; }"));
    SCR_EnableRows(scripts.back(), &ROW, 1);
    return scripts.back();
  }
  // One unit is 2^24 steps, so 40 units are 671088640. Values must stay below 256, where the shift
  // would push bits out of the u32.
  static int Run(u32 script, u32 million_steps) {
    s_TestEvent event{0, million_steps, 0, 0};
    return SCR_ExecScript(script, &event);
  }
  std::vector<u32> scripts;
};

TEST_F(ScriptWork, AnEventHasAnEnd) {
  const u32 script = Add("a.c");
  EXPECT_EQ(Run(script, 40), 5);
  EXPECT_EQ(Run(script, 60), 0);
  EXPECT_STREQ(SCR_GetExecError(script), "ran too long at a.c(3) (OnEvent), a.c");
}

// Whoever takes all in each frame is stopped, whoever comes after him.
TEST_F(ScriptWork, TheGreediestPaysForAll) {
  const u32 greedy = Add("greedy.c"), modest = Add("modest.c");
  SCR_BeginLevel();
  for (int i = 0; i < 10; i++) EXPECT_EQ(Run(greedy, 40), 5) << "much begins with a level";
  SCR_BeginFrame();
  EXPECT_EQ(Run(greedy, 40), 5) << "one long event is nothing bad";
  for (int frame = 0; frame < 10 && SCR_StoppedAt(greedy).empty(); frame++) {
    SCR_BeginFrame();
    // The answer is not checked, since the run that gets this script stopped may fail. The modest
    // one must answer in each frame, also in that one.
    Run(greedy, 40);
    EXPECT_EQ(Run(modest, 10), 5);
  }
  EXPECT_EQ(SCR_StoppedAt(greedy), "greedy.c(3)");
  EXPECT_EQ(SCR_StoppedAt(modest), "");
  // A stop is handed out once, but the script stays stopped: its next run answers 0 with an empty
  // error, until a new level begins.
  EXPECT_EQ(SCR_TakeStopped(), "greedy.c(3)");
  EXPECT_EQ(SCR_TakeStopped(), "");
  EXPECT_EQ(Run(greedy, 0), 0);
  EXPECT_STREQ(SCR_GetExecError(greedy), "");
  SCR_BeginLevel();
  EXPECT_EQ(Run(greedy, 0), 5);
}

// Whoever never ends is stopped, not whom he calls or who has called him.
static u32 called;
// Runs another script inside the run of the caller; the handle must be set before the caller
// starts.
static void Call() {
  s_TestEvent event;
  SCR_ExecScript(called, &event);
}
TEST_F(ScriptWork, WhoNeverEndsPaysAlsoForWhomHeCalls) {
  static constexpr s_SCR_Row CALL = SCR_ROW("Call()void", Call);
  // In the first case nearly all steps are spent in the called script, a thousand rounds per call,
  // yet the loop is the caller's. In the second the caller makes one call and never gets it back.
  const struct {
    const char *caller, *called;
    bool is_callers_fault;
  } cases[] = {
      {"while (1) Call();", "int i; for (i = 0; i < 1000; i++) {}", true},
      {"Call();", "while (1) {}", false},
  };
  SCR_SetApi({.rows = {&CALL, 1}});
  for (const auto& c : cases) {
    const auto add = [&](const char* name, const char* text) {
      scripts.push_back(LoadAs(name, EVENT + ("int OnEvent(event *e) {\n " + std::string(text) + "\n return 5; }")));
      SCR_EnableRows(scripts.back(), &CALL, 1);
      return scripts.back();
    };
    const u32 caller = add("caller.c", c.caller);
    called = add("called.c", c.called);
    SCR_BeginLevel();
    std::string stopped;
    for (int frame = 0; frame < 10 && stopped.empty(); frame++) {
      SCR_BeginFrame();
      Run(caller, 0);
      stopped = SCR_TakeStopped();
    }
    EXPECT_EQ(stopped, c.is_callers_fault ? "caller.c(3)" : "called.c(3)");
    EXPECT_EQ(SCR_StoppedAt(c.is_callers_fault ? called : caller), "");
  }
}

// Later arguments and inner variables of the caller lie where the called script was at work.
TEST_F(ScriptWork, ValuesOutlastCallsOfOtherScripts) {
  static constexpr s_SCR_Row CALL = SCR_ROW("Call()void", Call);
  SCR_SetApi({.rows = {&CALL, 1}});
  // The nine values are different powers of two, so the sum is 511 only if each survives, and a
  // wrong sum tells which was lost: 507 would mean that z, the 4, came out as 0.
  const std::string sum = "int Sum(int a, int b, int c, int d, int e) { return a + b + c + d + e; }";
  scripts = {Load(EVENT + sum +
                  "int OnEvent(event *e) { Call(); { int x = 1, y = 2, z = 4, last = 8;"
                  "return Sum(16, 32, 64, 128, 256) + x + y + z + last; } }"),
             Load(EVENT + sum + "int OnEvent(event *e) { return Sum(1, 1, 1, 1, 1); }")};
  SCR_EnableRows(scripts[0], &CALL, 1);
  called = scripts[1];
  EXPECT_EQ(Run(scripts[0], 0), 511);
}

// Else a level of a thousand such scripts would stand still for minutes.
TEST_F(ScriptWork, AllAreStoppedWhereOneAfterTheOtherTakesAll) {
  for (int i = 0; i < 12; i++) Add(FMT_Text("s%d.c", i));
  SCR_BeginLevel();
  SCR_BeginFrame();
  // Each script runs once, which would be allowed for one alone. It is the twelve together, 480
  // units in one frame, that must stop them all.
  for (const u32 script : scripts) Run(script, 40);
  EXPECT_NE(SCR_AllStoppedAt(), "");
  for (const u32 script : scripts) EXPECT_NE(SCR_StoppedAt(script), "");
}

// Whoever ends the program waits for one long call at most, also where it counts for nothing.
static void Sleep() { std::this_thread::sleep_for(std::chrono::milliseconds(60)); }
TEST_F(ScriptWork, IsCalledOffAfterALongCall) {
  static constexpr s_SCR_Row SLEEP = SCR_ROW("Sleep()void", Sleep);
  SCR_SetApi({.rows = {&SLEEP, 1}});
  // The loop counts its calls in e->a. Called off after the first sleep, it hands back 1; left
  // alone, it would go on to 9.
  const u32 script = LoadAs("sleeper.c", std::string(EVENT) + "int OnEvent(event *e) { while (++e->a < 9) Sleep(); }");
  scripts.push_back(script);
  SCR_EnableRows(script, &SLEEP, 1);
  COM_OnLongWork([](bool) { return true; });
  s_TestEvent event{0, 0, 0, 0};
  SCR_ExecScript(script, &event);
  COM_OnLongWork({});
  EXPECT_EQ(event.a, 1);
  EXPECT_STREQ(SCR_GetExecError(script), "") << "it has made no mistake";
}

// A game that is about to be saved would hold the half of it.
TEST_F(ScriptWork, IsDoneWholeWhereItIsShort) {
  const u32 script = Add("short.c");
  u32 whole = 0;
  COM_OnLongWork([](bool) { return true; });
  for (int i = 0; i < 5; i++) {  // on a busy machine one of them may take long
    // This time passes outside the script and must not get the short run after it called off.
    Sleep();
    whole += Run(script, 0) == 5;
  }
  COM_OnLongWork({});
  EXPECT_GT(whole, 0u);
}

// A file from a user map may hold anything: it is refused, or runs without harm.
TEST(ScriptMachine, DamagedFilesDoNoHarm) {
  const std::vector<u8> good = Compiled(
      std::string(EVENT) +
      "int g[8]; struct p { int a; float b[3]; }; struct p Make(int n) { struct p x; x.b[n & 1] = n; return x; }\n"
      "int OnEvent(event *e) { int i, s = 0; for (i = 0; i < 9; i++) switch (i) { case 1: s += g[i & 7]; case 2: case "
      "3: s++; "
      "case 5: g[s & 7] = Make(i).b[1] * 2; } return s; }");
  SCR_SetBudget(20000);
  // Takes the file by value, so the checksum at byte 12 is written into a copy. Without a fitting
  // checksum a changed file would be refused before its contents are looked at.
  const auto run = [](std::vector<u8> file) {
    const u32 checksum = SCR_FileChecksum(file.data(), file.size());
    memcpy(file.data() + 12, &checksum, 4);
    const u32 h = SCR_LoadMem(file.data(), static_cast<u32>(file.size()), "damaged");
    s_TestEvent event{1, 2, 3, 4};
    SCR_ExecScript(h, &event);
    SCR_DeleteScript(h);
    return h != 0;
  };
  ASSERT_TRUE(run(good));
  u32 accepted = 0;
  // Starts behind the checksum and flips the lowest bit, the highest or all: 0x05 becomes 0x04,
  // 0x85 or 0xfa.
  for (size_t at = 16; at < good.size(); ++at) {
    for (const u8 flip : {0x01, 0x80, 0xff}) {
      std::vector<u8> bad = good;
      bad[at] ^= flip;
      accepted += run(bad);
    }
  }
  EXPECT_GT(accepted, 0u) << "the checksum hides the verification from this test";
  std::vector<u8> bad = good;
  // The checksum stays as it was this time, so it alone has to give the change away.
  bad[20] ^= 1;
  EXPECT_EQ(SCR_LoadMem(bad.data(), static_cast<u32>(bad.size()), "damaged"), 0u) << "a wrong checksum";
  for (size_t size = 0; size < good.size(); size += 7)
    EXPECT_EQ(SCR_LoadMem(good.data(), static_cast<u32>(size), "cut"), 0u);
  SCR_SetBudget(0);
}
