// Compiles and runs small scripts for the tests.
#pragma once

#include <gtest/gtest.h>

#include <string>

#include "engine/script/script.h"

inline std::vector<u8> Compiled(const std::string& text, const char* name = "t.c") {
  std::vector<u8> code;
  const char* wrong = SCR_CompileText(name, text.c_str(), &code);
  EXPECT_EQ(wrong, nullptr) << (wrong ? wrong : "") << text;
  return code;
}

inline u32 Load(const std::string& text) {
  const std::vector<u8> code = Compiled(text);
  return code.empty() ? 0 : SCR_LoadMem(code.data(), static_cast<u32>(code.size()), "t");
}

// Scripts of the same path and text are one program.
inline u32 LoadAs(const std::string& name, const std::string& text) {
  const std::vector<u8> code = Compiled(text, name.c_str());
  return code.empty() ? 0 : SCR_LoadMem(code.data(), static_cast<u32>(code.size()), name.c_str());
}

struct s_TestEvent {
  u32 code = 0;
  u32 a = 0, b = 0;
  float f = 0;
};
constexpr const char* EVENT = "struct event { unsigned long code, a, b; float f; };\n";

// What the script answers to one event; the text of a failure goes to `error`.
inline int RunText(const std::string& text, std::string* error = nullptr) {
  const u32 h = Load(EVENT + text);
  s_TestEvent event;
  const int answer = SCR_ExecScript(h, &event);
  if (error)
    *error = SCR_GetExecError(h);
  else
    EXPECT_STREQ(SCR_GetExecError(h), "") << text;
  SCR_DeleteScript(h);
  return answer;
}
