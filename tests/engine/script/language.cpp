#include <gtest/gtest.h>

#include "engine/script/script.h"

TEST(ScriptLanguage, First) {
  std::vector<u8> code;
  const char* wrong = SCR_CompileText("t.c", "int fib(int n) { if (n < 2) return n; return fib(n - 1) + fib(n - 2); }"
     "int OnEvent(int *e) { return fib(20); }", &code);
  ASSERT_EQ(wrong, nullptr) << wrong;
  const u32 h = SCR_LoadMem(code.data(), code.size(), "t");
  u32 e[2] = {};
  EXPECT_EQ(SCR_ExecScriptN(h, e, 8), 6765);
  EXPECT_STREQ(SCR_GetExecError(h), "");
}
