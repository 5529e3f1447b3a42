// Scripts against the Lua of this machine, side by side: calls, loops, arrays. Skipped where lua5.4 is not installed.
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <string>

#include "engine/script/script.h"

namespace {

// Runs the same small programs in the engine's script language and in Lua and prints the best
// processor time of each, then in Small the cost of single steps between game and script. Load
// compiles a text and ends the program on an error, RunScript times one event, and RunLua starts a
// separate process that times itself. main lifts the script budget before anything runs, since the
// long loops depend on it.
struct s_Case {
  const char* name;
  const char* script;  // body of OnEvent and what it needs
  const char* lua;
};

// The Lua texts are put between single quotes on a command line, so they must not contain any.
// Another statement is added behind them.
constexpr s_Case CASES[] = {
    {"fib(35)",
     "int fib(int n) { if (n < 2) return n; return fib(n - 1) + fib(n - 2); }"
     "int OnEvent(int *e) { return fib(35); }",
     "local function fib(n) if n < 2 then return n end return fib(n - 1) + fib(n - 2) end print(fib(35))"},
    {"sum of 40 million", "int OnEvent(int *e) { int i, s = 0; for (i = 0; i < 40000000; i++) s += i; return s; }",
     "local s = 0 for i = 0, 39999999 do s = s + i end print(s)"},
    {"20 million rounds of whole numbers",
     "int OnEvent(int *e) { int i = 0, s = 0; while (i < 20000000) { s += (i & 7) * 3; i++; } return s; }",
     "local i, s = 0, 0 while i < 20000000 do s = s + (i & 7) * 3 i = i + 1 end print(s)"},
    {"20 million rounds of real numbers",
     "int OnEvent(int *e) { int i; float x = 0; for (i = 0; i < 20000000; i++) x = x * 0.5f + 1.5f; return x; }",
     "local x = 0.0 for i = 1, 20000000 do x = x * 0.5 + 1.5 end print(x)"},
    {"20 million array entries",
     "int a[1000]; int OnEvent(int *e) { int i, j, s = 0; for (i = 0; i < 1000; i++) a[i] = i;"
     "for (j = 0; j < 20000; j++) for (i = 0; i < 1000; i++) s += a[i]; return s; }",
     "local a = {} for i = 0, 999 do a[i] = i end local s = 0 for j = 1, 20000 do for i = 0, 999 do s = s + a[i] end "
     "end "
     "print(s)"},
};

// Time of the processor, as Lua's own clock: others may be at work here too.
double Now() { return static_cast<double>(clock()) / CLOCKS_PER_SEC; }

u32 Load(const char* text) {
  std::vector<u8> code;
  if (const char* wrong = SCR_CompileText("bench.c", text, &code)) {
    fputs(wrong, stderr);
    exit(1);
  }
  return SCR_LoadMem(code.data(), static_cast<u32>(code.size()), "bench.c");
}

// Compiling is already over when this is called, so only the execution counts. A run-time error is
// printed, but the time so far is still returned.
double RunScript(u32 h) {
  u32 event[2] = {};
  const double start = Now();
  SCR_ExecScriptN(h, event, sizeof event);
  const double time = Now() - start;
  if (*SCR_GetExecError(h)) puts(SCR_GetExecError(h));
  return time;
}

// The time is taken inside of Lua, so that its start does not count.
double RunLua(const std::string& program) {
  const std::string command = "lua5.4 -e 'local t = os.clock() " + program + " print(os.clock() - t)'";
  FILE* pipe = popen(command.c_str(), "r");
  // Each line read replaces the one before, so the program's own result is dropped and the last
  // line, the time, remains. Without any output the result is 0.
  char line[64] = "0";
  while (pipe && fgets(line, sizeof line, pipe)) {}
  if (pipe) pclose(pipe);
  return atof(line);
}

// The unnamed real number is unused but must still be passed, so the measured call carries both
// kinds of argument.
int Plain(int a, int b, float) { return a + b; }

void Small() {
  constexpr int ROUNDS = 1000000;
  const u32 empty = Load("int OnEvent(int *e) { return 1; }");
  u32 event[9] = {};
  double start = Now();
  for (int i = 0; i < ROUNDS; ++i) SCR_ExecScriptN(empty, event, sizeof event);
  printf("%-36s %7.0f ns\n", "empty event", (Now() - start) / ROUNDS * 1e9);

  // Static, so that the row outlives this function, as its address is handed to the script system.
  static const s_SCR_Row row = SCR_ROW("Plain(int,int,float)int", Plain);
  // Has to come before the next Load, whose script calls Plain and needs it declared to compile.
  SCR_SetApi({.rows = {&row, 1}});
  const u32 calls =
      Load("int OnEvent(int *e) { int i, s = 0; for (i = 0; i < 1000000; i++) s = Plain(s, i, 1.0f); return s; }");
  SCR_EnableRows(calls, &row, 1);
  // The script's own loop makes 1,000,000 calls, which must equal ROUNDS. A run of 0.05 s then
  // means 50 ns for each call, with the loop's share included.
  printf("%-36s %7.0f ns\n", "function of the game", RunScript(calls) / ROUNDS * 1e9);

  start = Now();
  // Each instance is deleted before the next is made, so the figure covers making and deleting
  // one.
  for (int i = 0; i < 100000; ++i) SCR_DeleteScript(SCR_LoadScript2(empty));
  printf("%-36s %7.0f ns\n", "another instance", (Now() - start) / 100000 * 1e9);
}

}  // namespace

int main() {
  // The largest possible value, so that the long loops are not cut short.
  SCR_SetBudget(~0u);
  const bool lua = system("command -v lua5.4 > /dev/null") == 0;
  for (const s_Case& c : CASES) {
    // The best of some runs in turn: what else the machine does can only slow one down.
    double ours = 1e9, theirs = 1e9;
    for (int run = 0; run < 5; ++run) {
      // Load finishes before RunScript starts its clock, and each run gets a freshly loaded
      // script.
      ours = std::min(ours, RunScript(Load(c.script)));
      if (lua) theirs = std::min(theirs, RunLua(c.lua));
    }
    printf("%-36s %7.3f s", c.name, ours);
    // Above 1 the engine's scripts are faster: 0.9 s for Lua against 0.3 s gives 3.0.
    if (lua) printf("   lua5.4 %7.3f s   %.1f times as fast", theirs, theirs / ours);
    puts("");
  }
  Small();
}
